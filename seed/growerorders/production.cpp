// The production contract of a line: agreed for several seasons, of which the order's crop year is one.
#include "growerorders.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "../../trade/seed/production.h"
#include "../../trade/seed/seasons.h"
#include "rec/crop.h"
#include "rec/land.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/variety.h"

namespace growerorders
{

using namespace document;
using trade::decimals_in;
using trade::quantity_in;
using trade::quantity_text;
namespace pc = rec::pcontract;

// Every doubt begins with a line break so that they can be strung together. Whoever shows them
// skips the first character.
static constexpr char runs_no_more[] = "\rAnnual contract season exceeds number\rof seasons on perennial contract";

// ---- Which one

Record SeedOrder::production_on(u16 line) const
{
    // Gives an empty record where the prompt isn't on the screen or the line names no contract, so
    // callers have only the record to test.
    return Record(rcredf(dbcur, on_screen(p_.p_PD) ? rlget(nullptr, p_.p_PD, line) : 0, pc::file));
}

// When another contract is chosen, what the old one had put there is taken away before the new one
// is read, because the new one mostly fills blanks. Without that, quantity and price of the wrong
// contract would remain.
void SeedOrder::enter_production_contract()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return enter_line();
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const Record before(rcredf(dbcur, link_left(*this), pc::file));
    const Record contract = seed::enter_production(*this, rlget(nullptr, p_.p_NM, 0), rlget(nullptr, p_.p_IN, line));
    if (!contract) return;
    if (before && before->MMD_RCD->RCD_mlDMA != contract->MMD_RCD->RCD_mlDMA) {
        leave_season(before, crop_year(), line);
        leave_growers(seed::growers_on(before, seed::production_growers));
        leave_variety(before, contract, line);
        leave_field_man(before, line);
    }
    // Asked after leave_season, which may have blanked the open quantity, and before take_line,
    // which fills it. Only the last line may draw further ones after it, since others would be
    // overwritten.
    const bool takes_all = lines() <= line && is_blank(text_of(p_.p_ND, line));
    std::string doubts = suits_line(contract, line);
    if (!take_line(contract, line)) doubts += runs_no_more;
    if (takes_all) take_further_lines(contract, line);
    show_total();
    if (!doubts.empty()) message(MSGF_TIMED, doubts.c_str() + 1);  // in one box: a second one would hide the first
}

void SeedOrder::take_further_lines(MMD* contract, u16 line)
{
    while (season_on(contract, crop_year(), ++line)) {
        suits_line(contract, line);
        take_line(contract, line);
    }
}

// It was put right once the contracts were named, or last year's is copied: they say what was agreed for this one. Lots
// that have come keep their price.
void SeedOrder::enter_crop_year()
{
    // The former year is only left in the text from before the typing. If that was blank, it is
    // the crop year of the order's date, as crop_year would have said then.
    if (is_looked_for(*this) || change_refused(*this) || !(pws->G_control & GC_CHANGED)) return;
    follow_crop_year(year_said(pws->G_old_kout));
}

// A contract that is copied once its harvest is over is for the next one. Vendors still sell seed of the last.
void SeedOrder::leave_last_crop()
{
    // Does nothing where the order is already for the current crop year or a later one. The prompt
    // must have the new year before follow_crop_year, which reads it from there.
    const u16 before = crop_year(), now = year_said(nullptr);
    if (!is_contract() || !on_screen(p_.p_PY) || before >= now) return;
    set(p_.p_PY, std::to_string(now).c_str());
    follow_crop_year(before);
}

// Two passes: first every contract line gives up what was agreed for the old year, then each takes
// the new one from the top. Lines that are parts of another are left alone in both.
void SeedOrder::follow_crop_year(u16 before)
{
    const u16 now = crop_year();
    if (before == now) return;
    for (u16 line = lines(); line; --line)
        if (const Record contract = production_on(line); contract && !is_part(line))
            leave_season(contract, before, line);
    bool runs = true;
    std::set<DMA> known;
    // lines() is asked anew each time because take_further_lines may add some at the end.
    for (u16 line = 1; line <= lines(); ++line) {
        const Record contract = production_on(line);
        if (!contract || is_part(line)) continue;
        const bool is_first = known.insert(contract->MMD_RCD->RCD_mlDMA).second,
                   takes_all = is_blank(text_of(p_.p_ND, line));
        // With three fields last year and two this year, the third line finds no season and stays
        // blank. The first line of a contract is taken in any case, so that a contract which has
        // run out is still reported.
        if (!is_first && takes_all && !season_on(contract, now, line)) continue;  // it grows in fewer fields
        runs &= take_season(contract, line);
        // A yield that somebody typed stays and changes the quantity; otherwise the quantity stays
        // and the yield is recomputed.
        if (!is_blank(text_of(p_.p_QO, line))) follow_factor(was_typed(p_.p_QA, line) ? p_.p_QA : p_.p_QO, line);
        if (takes_all && line == lines()) take_further_lines(contract, line);
    }
    show_total();
    if (!runs) message(MSGF_TIMED, runs_no_more + 1);
}

// The result is false if the crop year lies outside the contract. The line is filled all the same,
// and the caller decides what to tell.
bool SeedOrder::take_line(MMD* contract, u16 line)
{
    set_link(p_.p_PD, line, fdget(contract, pc::number, 1), contract->MMD_RCD->RCD_mlDMA);
    take_agreed(contract, line);
    return take_season(contract, line);
}

// ---- Whether it is this grower's, and for this seed

std::string SeedOrder::suits_line(MMD* contract, u16 line)
{
    // Nothing is refused here: doubts are gathered and the contract is taken anyway. An order
    // without a vendor takes the contract's grower, and a line without seed takes its variety.
    std::string doubts;
    const DMA his = rlget(contract, pc::growers, 1), ours = rlget(nullptr, p_.p_NM, 0);
    if (ours && his != ours) {
        doubts = "\rContract does not belong to grower";
        // The vendor for whom this was said is noted, and the cursor goes back to the contract.
        own_.told_for = ours;
        go_to(pws, p_.p_PD, line);
    } else if (!ours && his) {
        take_party(his);
    }
    const DMA its = rlget(contract, pc::variety, 1), variety = rlget(nullptr, p_.p_IN, line);
    if (variety && !seed::is_same_variety(dbcur, its, variety)) doubts += "\rContract is for a different variety";
    // Only read where the line has no variety yet and the contract names one, so chosen seed isn't
    // replaced.
    const Record seed(!variety && its ? rcredf(dbcur, its, rec::variety::file) : nullptr);
    if (!seed) return doubts;
    set_link(p_.p_IN, line, fdget(seed, rec::variety::number, 1), its);
    set_line(p_.p_DS, line, seed::described(dbcur, seed).c_str());
    if (!rlget(nullptr, p_.p_AC, line)) set_account_of({its}, line);
    return doubts;
}

// ---- What it says for the season

static bool is_for(MMD* contract, u16 season, u16 year)
{
    return u16(sbtol(fdget(contract, pc::season, season))) == year;
}

// A blank or unreadable year counts as 0 and gives way to the crop year of the order's date, so
// callers don't get 0 from an empty prompt.
u16 SeedOrder::year_said(const uchar* text) const
{
    const auto typed = u16(sbtol(text));
    return typed ? typed : GetCropYear(dttos(text_of(p_.p_DT)));
}

u16 SeedOrder::crop_year() const { return year_said(on_screen(p_.p_PY) ? text_of(p_.p_PY) : nullptr); }

// A season that grows in several fields has a line for each: the next one that names the contract takes the next.
u16 SeedOrder::season_on(MMD* contract, u16 year, u16 line) const
{
    // Counts the lines above that name this contract and skips as many fields of the year. With
    // seasons 2026, 2027 and 2027 and one such line above, the second 2027 is taken, so the result
    // is 3. Parts don't count, as they belong to the field of their whole line. 0 means no field
    // is left.
    u16 before = 0;
    for (u16 other = 1; other < line; ++other)
        before = u16(before + (!is_part(other) && rlget(nullptr, p_.p_PD, other) == contract->MMD_RCD->RCD_mlDMA));
    for (u16 season = 1; season <= fdlin(contract, pc::season); ++season)
        if (is_for(contract, season, year) && !before--) return season;
    return 0;
}

// 0 where no field of the year has a price; agreed_for then turns to season 1.
static u16 first_priced(MMD* contract, u16 year)
{
    for (u16 season = 1; season <= fdlin(contract, pc::season); ++season)
        if (is_for(contract, season, year) && !is_blank(fdget(contract, pc::price, season))) return season;
    return 0;
}

// Finds the season for a line and where its quantity, acres and price are written, since a
// contract may state each for one field, for a year or once for all. It changes nothing, so
// leave_season can ask it for the old year and take_season for the new.
SeedOrder::Agreed SeedOrder::agreed_for(MMD* contract, u16 year, u16 line) const
{
    const int first = fixget<u16>(contract, pc::first_season);
    const int seasons = fixget<u16>(contract, pc::seasons) + sbtol(fdget(contract, pc::more_seasons, 1));
    const u16 first_field = fdfnd(contract, pc::season, std::to_string(year).c_str());
    u16 season = season_on(contract, year, line);
    // With all fields of the year used up, the line falls back on the first. A contract that lists
    // no seasons is counted from its first year: if that is 2025, 2027 is season 3.
    if (!season) season = first_field;
    if (!season && !fdlin(contract, pc::season) && year >= first) season = u16(year - first + 1);
    const auto quantity_on = [contract](u16 at) { return at ? text_in(contract, pc::quantity, at) : ""; };
    std::string acres = season ? text_in(contract, pc::acres, season) : "";  // also where all years bring as much
    // A further field of the same year must not borrow the quantity of season 1, or the same seed
    // would be ordered twice.
    const bool is_further = first_field && season > first_field;
    // From here on the season is at least 1, so it can be used to read the contract even where the
    // year isn't listed.
    if (quantity_on(season).empty() && !is_further) season = 1;
    if (acres.empty()) acres = text_in(contract, pc::acres, season);
    std::string quantity = quantity_on(season);
    // The first field has all that was agreed, until another one says its part.
    if (quantity.empty() && !(quantity_on(first_field) + quantity_on(1)).empty()) quantity = "0";
    u16 priced = season;  // of its own, else of the year, else of all
    if (is_blank(fdget(contract, pc::price, priced))) priced = std::max<u16>(first_priced(contract, year), 1);
    // The end isn't included: first year 2025 with three seasons in all runs for 2025, 2026 and
    // 2027, and 2028 gives false.
    return {season, priced, quantity, acres, year >= first && year < first + seasons};
}

// The wrong contract stood there, or the wrong year: what only that had said goes with it.
void SeedOrder::leave_season(MMD* contract, u16 year, u16 line)
{
    // A value is taken as the contract's if it isn't typed and is the same number as agreed,
    // however it is written: 1000 and 1000.00 are alike.
    const auto [season, priced, quantity, acres, runs] = agreed_for(contract, year, line);
    const auto says = [&](u16 column, const std::string& agreed) {
        return !agreed.empty() && !is_blank(text_of(column, line)) && !was_typed(column, line) &&
               decimals_in(text_of(column, line)) == decimals_in(ctext(agreed.c_str()));
    };
    std::vector<u16> gone;
    // Ordered and open must both still be as agreed. Once part of it has come, the open quantity
    // differs and all the quantities stay.
    if (says(p_.p_QO, quantity) && says(p_.p_ND, quantity))
        gone.insert(gone.end(), {p_.p_QO, p_.p_ND, p_.p_OQ, p_.p_QA, p_.p_UM});
    if (on_screen(p_.p_AR) && says(p_.p_AR, acres)) gone.push_back(p_.p_AR);
    const std::string words = text_in(contract, pc::price, priced);
    // The agreed words are converted to the unit of the line before they are compared, just as
    // take_season did when it filled the cost.
    const bool is_its =
        !words.empty() && price_at(p_.p_UC, line) == price_said(words, seed::agreed_in(contract, priced), line);
    if (is_its && !was_typed(p_.p_UC, line) && !was_typed(p_.p_CP, line)) gone.insert(gone.end(), {p_.p_UC, p_.p_CP});
    for (const u16 column : gone)
        if (on_screen(column)) set_line(column, line, "");
}

// The variety goes only if it came from the old contract, has no lot, wasn't typed and doesn't
// suit the new one. suits_line then finds the line without seed and fills in the new variety.
void SeedOrder::leave_variety(MMD* before, MMD* now, u16 line)
{
    const Seed seed = seed::linked_seed(p_.p_IN, line);
    const DMA its = rlget(now, pc::variety, 1);
    if (!its || seed.lot || seed.variety != rlget(before, pc::variety, 1) || was_typed(p_.p_IN, line) ||
        seed::is_same_variety(dbcur, seed.variety, its))
        return;
    set_link(p_.p_IN, line, "", 0);
    if (!was_typed(p_.p_AC, line)) set_account(p_.p_AC, line, {});
}

// The field man stands in the head for the whole order, so he is given up only if is_only_link
// finds no other line that needs the contract.
void SeedOrder::leave_field_man(MMD* contract, u16 line)
{
    const Record man = on_screen(p_.p_FM) ? linked(dbcur, contract, pc::field_man) : Record();
    if (man && is_only_link(p_.p_PD, line))
        trade::leave_heads(*this, {trade::head_name(dbcur, p_.p_FM, contract, pc::field_man),
                                   {p_.p_OB, text_in(man, rec::name::full_name)}});
}

// Only a list that is still exactly the old contract's goes, with the same names and shares in the
// same order. The first grower is shown again without a share, which is the state in which
// take_growers accepts the new contract's list.
void SeedOrder::leave_growers(const std::vector<seed::GrowerShare>& of_contract)
{
    const std::vector<seed::GrowerShare> typed = seed::growers_typed(growers());
    const auto is_same = [](const seed::GrowerShare& a, const seed::GrowerShare& b) {
        return a.name == b.name && a.share == b.share;
    };
    if (!on_screen(p_.p_PA) || typed.empty() || !std::ranges::equal(typed, of_contract, is_same)) return;
    // From the last line up, so that removing one doesn't shift those still to go.
    for (u16 line = rllin(nullptr, p_.p_NM); line; --line)
        for (const u16 column : columns_of_list(p_.p_NM)) remove_line({column, column}, line);
    seed::show_growers(dbcur, std::vector<seed::GrowerShare>{{.name = typed[0].name}}, growers());
}

bool SeedOrder::take_season(MMD* contract, u16 line)
{
    const auto propose = [&](u16 column, const std::string& text) {
        if (on_screen(column) && !text.empty() && is_blank(text_of(column, line))) set_line(column, line, text.c_str());
    };
    const u16 year = crop_year();
    if (on_screen(p_.p_PY)) set(p_.p_PY, std::to_string(year).c_str());
    const auto [season, priced, quantity, acres, runs] = agreed_for(contract, year, line);
    const Measure in = seed::agreed_in(contract, season);
    // A blank open quantity means nothing was settled here, so ordered quantity and unit are
    // replaced even if something stands there. The unit must change along with the number, or the
    // same figure would mean another amount.
    if (is_blank(text_of(p_.p_ND, line))) {
        for (const u16 column : {p_.p_QO, p_.p_ND, p_.p_OQ}) {
            if (!on_screen(column)) continue;
            set_line(column, line, quantity.c_str());
            note_proposed(column, line);  // as much seed, however it is counted afterwards
        }
        set_line(p_.p_UM, line, std::string(1, char(in.unit)).c_str());
    }
    propose(p_.p_AR, acres);
    // Yield follows from quantity and acres: 2000 on 40 acres proposes 50. Without acres there is
    // nothing to divide by and it is left out.
    const i64 factor = decimals_in(ctext(acres.c_str()));
    if (factor && !quantity.empty())
        propose(p_.p_QA, quantity_text(share(quantity_in(text_of(p_.p_QO, line)), 10000, factor)));
    propose(p_.p_UM, std::string(1, char(in.unit)));
    const bool is_usual = was_proposed(p_.p_UC, line) && !was_typed(p_.p_CP, line);  // what such seed costs others
    const std::string words = text_in(contract, pc::price, priced);
    // A typed cost stays, and only the usual price gives way to the contract's. Without agreed
    // words the cost isn't touched at all.
    if ((!is_blank(text_of(p_.p_UC, line)) && !is_usual) || words.empty()) return runs;
    // The measure is that of the season the price was taken from, which may be another than the
    // one that gave the quantity.
    const UnitPrice price = price_said(words, seed::agreed_in(contract, priced), line);
    show_cost(line, price);
    // Words that give no price are shown as they are, in place of the zero that show_cost has just
    // written.
    if (!price && on_screen(p_.p_CP)) set_line(p_.p_CP, line, words.c_str());
    return runs;
}

// Of several crops each stands on its own.
std::string SeedOrder::land_on(MMD* contract, u16 line) const
{
    // The number for the whole contract serves when no field is found for the line, or when there
    // are fewer than two crops. Otherwise the land of the field's own crop is used, and the
    // contract's number again if that crop has none.
    const std::string of_all = text_in(contract, pc::land_number);
    const u16 season = season_on(contract, crop_year(), line);
    if (!season || (!of_all.empty() && seed::links_in(contract, pc::crop).size() < 2)) return of_all;
    const Record crop = linked(dbcur, contract, pc::crop, season),
                 land = crop ? linked(dbcur, crop, rec::crop::land) : Record();
    return land ? text_in(land, rec::land::number) : of_all;
}

// Who shares it, where nobody was typed but the one with whom it is.
void SeedOrder::take_growers(MMD* contract)
{
    // The contract's list is shown only if no name was typed, or just its own first grower without
    // a share. Any share or second name typed by hand keeps it away.
    const std::vector<seed::GrowerShare> typed = seed::growers_typed(growers());
    const bool is_his = typed.empty() || (typed[0].name == rlget(contract, pc::growers, 1) && !typed[0].share);
    if (on_screen(p_.p_PA) && typed.size() <= 1 && is_his)
        seed::show_growers(dbcur, seed::growers_on(contract, seed::production_growers), growers());
}

// The order of the three texts must match that of the fields in stay_with_contract_of, which pairs
// them by position.
SeedOrder::Delivery SeedOrder::delivery() const
{
    return {text_in(nullptr, p_.p_TR), text_in(nullptr, p_.p_SV), text_in(nullptr, p_.p_FO)};
}

// His contract was named before he was: how he delivers on it stays as that says, or as somebody has typed since.
void SeedOrder::stay_with_contract_of(DMA grower, const Delivery& before)
{
    // The first line whose contract is with this grower decides, and the rest aren't looked at.
    // Only fields that the contract itself settles are put back; for the others the new vendor's
    // stay. Without such a contract nothing is restored.
    const std::pair<u16, int> fields[] = {{p_.p_TR, pc::terms}, {p_.p_SV, pc::ship_via}, {p_.p_FO, pc::fob}};
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const Record contract = production_on(line);
        if (!contract || rlget(contract, pc::growers, 1) != grower) continue;
        for (size_t i = 0; i < before.size(); ++i)
            if (const auto [column, field] = fields[i]; on_screen(column) && !text_in(contract, field).empty())
                set(column, before[i].c_str());
        // The terms prompt may have been written again just now, so own_.terms is read from it
        // once more.
        trade::read_terms(head(), own_.terms);
        return take_growers(contract);
    }
}

// Most fields are overwritten, also with a blank where the contract says nothing, so nothing of
// another contract lingers. Terms, growers, p_CO and p_OB are different: what is already there is
// respected. Fields of the head are written at 1, the others on the line itself.
void SeedOrder::take_agreed(MMD* contract, u16 line)
{
    const auto take = [&](u16 prompt_number, int field, u16 at) {
        if (on_screen(prompt_number)) set_line(prompt_number, at, text_in(contract, field).c_str());
    };
    take_terms(text_in(contract, pc::terms));
    take_growers(contract);
    if (is_blank(text_of(p_.p_CO))) take(p_.p_CO, pc::t_pr, 1);
    take(p_.p_ZO, pc::zone, line);
    take(p_.p_CY, pc::t_cy, line);
    if (on_screen(p_.p_FI)) set_line(p_.p_FI, line, land_on(contract, line).c_str());
    take(p_.p_SV, pc::ship_via, 1);
    take(p_.p_FO, pc::fob, 1);
    take(p_.p_FH, pc::t_ce, line);
    take(p_.p_PF, pc::t_pf, line);
    take(p_.p_CTP, pc::t_ct, line);
    take(p_.p_PRB, pc::t_pb, line);
    // The package is copied first, as NormalizeHowpak is given a buffer of its own and not the
    // contract's text. Without a package in the contract the line keeps what it has.
    if (uchar package[40]; !is_blank(fdget(contract, pc::package, 1))) {
        cpn(fdget(contract, pc::package, 1), package, 39);
        set_line(p_.p_HP, line, NormalizeHowpak(package, nullptr));
    }
    if (const Record man = on_screen(p_.p_FM) ? linked(dbcur, contract, pc::field_man) : Record(); man) {
        set_name(p_.p_FM, 0, man);
        if (on_screen(p_.p_OB) && is_blank(text_of(p_.p_OB))) set(p_.p_OB, fdget(man, rec::name::full_name, 1));
    }
    // The contract's own remark comes first. Only if it is empty does the full name of the linked
    // person take its place, and with neither the line's remark is blanked.
    std::string remark = text_in(contract, pc::t_cf);
    if (const Record other = on_screen(p_.p_CL) ? linked(dbcur, contract, pc::t_cf_name) : Record(); other) {
        set_name(p_.p_CL, 0, other);
        if (remark.empty()) remark = text_in(other, rec::name::full_name);
    }
    if (on_screen(p_.p_CF)) set_line(p_.p_CF, line, remark.c_str());
}

}  // namespace growerorders
