// Varieties and lots, as documents show them.
#include "varieties.h"
#include <cmath>
#include "../../document/links.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../goods.h"
#include "on_file.h"
#include "remeasured.h"
#include "sold_seed.h"
#include "waiting_events.h"
#include "plain_text.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;

Entry enter_seed(PWS* pws, u32 flags, ctext unit, Seed& seed, std::string& package)
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin, dbcur = get_thread_dbcur();
    const Seed before = linked_seed(column, line);
    const std::string text_before(ctext(pws->G_old_kout).line());
    const bool looks = only_looks(pws);
    take_star(pws);
    uchar chosen_package[100] = "";
    seed = before;
    {
        const WithBits may_add(pws->G_1control, GC1_NO_ADD_QUESTION, false);
        const std::string own_unit(unit.line());  // other lines may stand behind it
        getvarietybook(flags, &seed.variety, &seed.lot, own_unit.c_str(), 0, 0, chosen_package);
    }
    package = reinterpret_cast<char*>(chosen_package);
    hold_refused_entry(pws);
    if (looks && !seed.variety) {  // the list was left without a choice
        if (before.variety) set_line(column, line, text_before.c_str());
        return Entry::only_looked;
    }
    rlput(nullptr, column, line, seed.variety);
    rlput(nullptr, u16(column + 1), line, seed.lot);
    if (!seed.variety) return is_blank(text_of(column, line)) ? Entry::none : Entry::refused;
    const Record variety(rcredf(dbcur, seed.variety, rec::variety::file)), lot(rcredf(dbcur, seed.lot, rec::lot::file));
    set_line(column, line,
             (text_in(variety, rec::variety::number) + (lot ? "." + text_in(lot, rec::lot::number) : "")).c_str());
    return Entry::chosen;
}

void tell_seed_in_words(u16 seed_column, u16 words, u16 line)
{
    const std::string typed = text_in(nullptr, words, line);
    const u16 dbcur = get_thread_dbcur();
    if (typed.empty() || typed.find(' ') != typed.npos || rlget(nullptr, seed_column, line) ||
        !find_text(dbcur, gbl->invix1[dbcur], typed.substr(0, typed.find('.')).c_str()))
        return;
    message(MSGF_TIMED, (typed + " is only text in \"Description\": there is no seed on this line").c_str());
}

void show_variety(u16 prompt_number, MMD* variety)
{
    set_link(prompt_number, 1, variety ? fdget(variety, rec::variety::number, 1) : nullptr,
             variety ? variety->MMD_RCD->RCD_mlDMA : 0);
    set(u16(prompt_number + 1), variety ? described(krt_pws()->G_dbapl, variety).c_str() : "");
}

Record enter_variety(PWS* pws, u16 prompt_number)
{
    Seed seed;
    std::string package;
    const Entry entry = enter_seed(pws, LK_EMPTY_OK, "", seed, package);
    rlput(nullptr, u16(prompt_number + 1), pws->G_fldlin, 0);
    Record variety(rcredf(pws->G_dbapl, seed.variety, rec::variety::file));
    if (variety)
        show_variety(prompt_number, variety);
    else if (entry != Entry::only_looked)
        set(u16(prompt_number + 1), "");
    return variety;
}

i64 pure_live_of(DMA lot) { return lot ? std::llround(GetLotPLS(lot) * 10000) : 0; }

Seed linked_seed(u16 prompt_number, u16 line)
{
    const DMA variety = rlget(nullptr, prompt_number, line);
    return {variety, variety ? rlget(nullptr, u16(prompt_number + 1), line) : 0};
}

std::string described(const NamingOrder& order, MMD* variety)
{
    const std::string kind = text_in(variety, rec::variety::kind), name = text_in(variety, rec::variety::name);
    const std::string category = order.shows_category ? text_in(variety, rec::variety::category) : "";
    const auto joined = [](const std::string& first, const char* between, const std::string& second) {
        return first.empty() || second.empty() ? first + second : first + between + second;
    };
    const std::string what = order.category_last ? joined(kind, ", ", category) : joined(category, " ", kind);
    return (order.name_first ? joined(name, " ", what) : joined(what, ", ", name)).substr(0, 99);
}

std::string described(u16 dbcur, MMD* variety)
{
    if (!variety) return {};
    const Record company(rcone(dbcur, rec::one::company));
    uchar value[100];
    const auto setting = [&](const char* key) { return get_pref(company, -1, key, value); };
    const bool name_first = ctext(setting("VARIETYFIRST")).whole() == "Y";
    const bool shows_category = ucl(setting("SHOWCATEGORY"))[0] != 'N';
    return described({name_first, shows_category, ucl(setting("CATEGORYLAST"))[0] == 'Y'}, variety);
}

std::string squeezed(const std::string& words)
{
    std::string text(words.size() + 1, 0);
    std::copy(words.begin(), words.end(), text.begin());
    return reinterpret_cast<char*>(ucl(rmvwhite(reinterpret_cast<uchar*>(text.data()))));
}

void leave_account(u16 dbcur, u16 prompt_number, u16 line, const Seed& before)
{
    const GL own = account_at(prompt_number, line);
    const bool is_its = account_text(own) == account_text(account_of(dbcur, before, SeedAccount::stock));
    if (own.gl && is_proposal(prompt_number, line, is_its)) set_account(prompt_number, line, {});
}

GL variance_account(MMD* company)
{
    const GL account = account_set_by(company, {"INVENTORYCOSTVARIANCE"});
    return account.gl ? account : company_account(company, rec::company::l_clearing);
}

bool is_same_seed(u16 dbcur, DMA lot, DMA other)
{
    const auto is_part = [dbcur](DMA part, DMA whole) {
        const Record record(rcredf(dbcur, part, rec::lot::file));
        return record && rlget(record, rec::lot::master, 1) == whole;
    };
    return lot == other || (lot && other && (is_part(lot, other) || is_part(other, lot)));
}

Record stocked_variety(u16 dbcur, DMA variety)
{
    Record named(rcredf(dbcur, variety, rec::variety::file));
    const DMA master = named ? rlget(named, rec::variety::master, 1) : 0;
    return master ? Record(rcredf(dbcur, master, rec::variety::file)) : std::move(named);
}

bool is_same_variety(u16 dbcur, DMA one, DMA other)
{
    return one == other || (one && other && master_of(dbcur, one) == master_of(dbcur, other));
}

// Its seed, a price or its costs: what is "U" is as large as the package says.
static bool counts_in_bags(MMD* lot)
{
    const auto is_bag = [](const std::string& text) {
        const size_t letter = text.find_first_not_of("0123456789., ");
        return letter != text.npos && is_in_bags(text[letter]);
    };
    uchar unit[2] = {};
    cvtuom(fixget<u16>(lot, rec::lot::unit), unit);
    return is_bag(reinterpret_cast<char*>(unit)) || is_bag(text_in(lot, rec::lot::cost_basis)) ||
           std::ranges::any_of(texts_in(lot, rec::lot::price_unit), is_bag);
}

std::vector<DMA> packed_as_told(u16 dbcur, std::span<const DMA> lots)
{
    std::vector<DMA> found;
    for (const DMA address : lots) {
        const Record lot(rcredf(dbcur, address, rec::lot::file));
        if (!lot || !text_in(lot, rec::lot::package).empty()) continue;
        if (fdlin(lot, rec::lot::sub_package) || counts_in_bags(lot)) found.push_back(address);
    }
    return found;
}

bool stay_packed(u16 dbcur, std::span<const DMA> lots, const char* unsaid)
{
    return std::ranges::all_of(packed_as_told(dbcur, lots), [dbcur, unsaid](DMA address) {
        Record lot;
        if (!hold_other(dbcur, address, lot)) return false;
        if (!lot) return true;
        std::string package = measure_of({rlget(lot, rec::lot::variety, 1), address}).package;
        if (package.empty()) package = unsaid;
        if (package.empty()) return true;
        fdput(lot, rec::lot::package, 1, package.c_str());
        return rcwrt(dbcur, lot) != 0;
    });
}

// Costs, stock, codes and history are its own.
bool is_shared(int field)
{
    static constexpr std::pair<int, int> shared[] = {{2, 7},   {17, 31},  {37, 65},   {67, 71},   {73, 75},
                                                     {78, 79}, {83, 112}, {114, 122}, {129, 137}, {140, 141}};
    return std::any_of(std::begin(shared), std::end(shared),
                       [field](auto& range) { return field >= range.first && field <= range.second; });
}

bool is_left_out(ctext column) { return column.whole().find_first_not_of(" \xFF") == std::string_view::npos; }

std::string price_unit_of(const Measure& in)
{
    const bool is_packed = is_in_bags(in.unit) && !in.package.empty();
    return is_packed ? in.package : std::string{char(in.unit)};
}

// A word of which nobody can say how much it is means a bag.
Measure priced_in(const Measure& own, const std::string& unit)
{
    return measure_typed(own, unit).value_or(Measure{'U', own.package});
}

i64 begins_in(u16 dbcur, MMD* record, i64 pieces, const Measure& from, const Measure& to)
{
    const auto counted = converted(dbcur, record, pieces * one_piece, from, to);
    return counted ? std::max<i64>(share(*counted, 1, one_piece), 1) : pieces;
}

bool say_price_units(u16 dbcur, MMD* lot, const Measure& in, const PriceColumns& at)
{
    constexpr i64 one = 1000000;
    const bool counts_alike = converted(dbcur, lot, one, in, {}) == one;
    const bool bags_are_alike = in.package.empty() || converted(dbcur, lot, one, {'U', in.package}, {'U'}) == one;
    if (counts_alike && bags_are_alike) return false;
    const auto say = [&at](u16 line, const std::string& unit) {
        if (at.record)
            fdput(at.record, at.unit, line, unit.c_str());
        else
            set_line(at.unit, line, unit.c_str());
    };
    for (u16 line = 1; line <= fdlin(at.record, at.price); ++line) {
        if (is_blank(fdget(at.record, at.price, line))) continue;
        const std::string unit = text_in(at.record, at.unit, line);
        if (unit.empty() && !counts_alike) say(line, price_unit_of(in));
        if ((unit == "U" || unit == "E") && !bags_are_alike) say(line, in.package);
    }
    return true;
}

void say_price_units(u16 dbcur, MMD* lot, const Measure& in)
{
    say_price_units(dbcur, lot, in, {lot, rec::lot::price, rec::lot::price_unit});
}

void take_off_first(u16 dbcur, MMD* record, const PriceColumns& at, u16 line, i64 percent)
{
    const auto unit = [&](u16 of) { return on_screen(at.unit) ? text_in(nullptr, at.unit, of) : ""; };
    if (on_screen(at.unit) && unit(line).empty()) set_line(at.unit, line, unit(1).c_str());
    const Measure own = measure_of(dbcur, record);
    const UnitPrice first(s8btd(text_of(at.price)));
    const i64 whole =
        cost_in(dbcur, record, first, priced_in(own, unit(1)), priced_in(own, unit(line))).value_or(first);
    set_line(at.price, line, std::to_string(whole - share(whole, percent, 10000)).c_str());
}

std::string package_of(u16 dbcur, MMD* lot)
{
    const Record master = lot ? linked(dbcur, lot, rec::lot::master) : Record();
    for (MMD* const from : {lot, master.get()})
        for (const int field : {rec::lot::package_shown, rec::lot::package})
            if (std::string package = from ? text_in(from, field) : ""; !package.empty()) return package;
    return "";
}

std::string usual_package(u16 dbcur, const Seed& seed)
{
    const Record stocked = stocked_variety(dbcur, seed.variety), lot(rcredf(dbcur, seed.lot, rec::lot::file));
    std::string package = parted(package_of(dbcur, lot)).package;
    for (const int field : {rec::variety::package, rec::variety::package2})
        if (package.empty() && stocked) package = text_in(stocked, field);
    return package;
}

std::string usual_place(u16 dbcur, DMA lot)
{
    return parted(package_of(dbcur, Record(rcredf(dbcur, lot, rec::lot::file)))).place;
}

bool is_consigned(u16 dbcur, DMA address)
{
    const Record lot = whole_lot(dbcur, address);
    return lot && CheckFlagString(fdget(lot, rec::lot::codes, 1), "CNS,CTU");
}

Record whole_lot(u16 dbcur, DMA address)
{
    Record lot(rcredf(dbcur, address, rec::lot::file));
    const Record master = lot ? linked(dbcur, lot, rec::lot::master) : Record();
    if (!master) return lot;
    Record whole(rcalc(dbcur, rec::lot::file));
    rccpy(lot, whole);
    const bool has_masters_prices = !*fdget(lot, rec::lot::price, 0);
    constexpr int last_shared = 141;
    for (int field = 1; field <= last_shared; ++field) {
        if (!is_shared(field)) continue;
        const uchar* const own = fdget(whole, field, 0);
        if (!*own)
            fdput(whole, field, 0, fdget(master, field, 0));
        else if (is_left_out(own))
            fdput(whole, field, 0, "");
    }
    if (const i64 live = pure_live_of(address)) fdput(whole, rec::lot::pls, 1, std::to_string(live).c_str());
    if (!fixget<u32>(whole, rec::lot::seed_count))
        fixput<u32>(whole, rec::lot::seed_count, fixget<u32>(master, rec::lot::seed_count));
    if (has_masters_prices) say_price_units(dbcur, whole, measure_of(dbcur, master));
    return whole;
}

void show_numbers(u16 dbcur, MMD* record, u16 relation, u16 prompt_number)
{
    for (u16 line = 1; on_screen(prompt_number) && line <= rllin(record, relation); ++line)
        if (const Record other = linked(dbcur, record, relation, line))
            set_link(prompt_number, line, fdget(other, known_by, 1), other->MMD_RCD->RCD_mlDMA);
}

static std::string bags_in(const std::string& packed)
{
    uchar text[100];
    cpn(parted(packed).package.c_str(), text, 99);
    return reinterpret_cast<char*>(NormalizeHowpak(text, nullptr));
}

std::string other_bags_left(u16 dbcur, const Seed& seed)
{
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    const std::string usual = bags_in(usual_package(dbcur, seed));
    std::string left;
    i64 most = 0;
    for (u16 line = 1; lot && line <= fdlin(lot, rec::lot::sub_package); ++line) {
        const i64 there = s8btd(fdget(lot, rec::lot::sub_quantity, line));
        const std::string place = text_in(lot, rec::lot::sub_package, line), bags = bags_in(place);
        if (there > 0 && (bags.empty() || bags == usual)) return "";
        if (there <= most) continue;
        most = there;
        left = place;
    }
    return left;
}

// On their lot, places may call their bags by a word.
static bool calls_bags_so(const Seed& seed, const std::string& packed)
{
    const u16 dbcur = get_thread_dbcur();
    const std::string bags = bags_in(packed);
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    for (u16 line = 1; lot && line <= fdlin(lot, rec::lot::sub_package); ++line)
        if (bags_in(text_in(lot, rec::lot::sub_package, line)) == bags) return true;
    return seed.variety && bags_in(measure_of(seed).package) == bags;
}

static bool refuse_typed(PWS* pws, const char* why)
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    set_line(column, line, std::string(ctext(pws->G_old_kout).line()).c_str());
    if (!take_typed_ahead(pws).empty()) MessageBeep(0);  // it was for the fields behind
    message(MSGF_TIMED, why);
    go_to(pws, column, line);
    return false;
}

// "80K" of corn are as many thousand seeds, and no kilograms.
static bool means_thousands(const std::string& bag, uchar unit)
{
    const std::string word = squeezed(bag);
    const size_t k = word.find_first_not_of("0123456789./");
    const bool says_k = k && k != word.npos && (word.substr(k) == "K" || word.substr(k) == "KSEEDS");
    return says_k && counts_seeds(unit);
}
static constexpr char no_thousands[] = "Type 80M for 80 thousand seeds, or 80KG for kilograms.";

// Corn in bags of "80" has 80 thousand seeds in one, hardly 80 pounds.
const char* why_no_package(const std::string& typed, uchar unit)
{
    if (!is_package(typed)) return no_package;
    const std::string bag = parted(typed).package;
    if (means_thousands(bag, unit)) return no_thousands;
    const bool is_bare = !bag.empty() && bag.find_first_not_of("0123456789./, ") == bag.npos;
    return is_bare && std::string_view("MXCZSKGO").find(char(unit)) != std::string_view::npos
               ? "Type its unit, too: 80M for 80 thousand seeds, 25KG or 50LB."
               : nullptr;
}

bool takes_package(PWS* pws, const Seed& seed)
{
    const std::string typed = text_in(nullptr, pws->G_prompt, pws->G_fldlin);
    if (calls_bags_so(seed, typed)) return true;
    if (!is_package(typed)) return refuse_typed(pws, no_package);
    return !seed.variety || !means_thousands(parted(typed).package, measure_of(seed).unit) ||
           refuse_typed(pws, no_thousands);
}

std::string package_of_own_unit(MMD* company, std::string_view typed)
{
    if (typed.size() != 1 || !std::isdigit(uchar(typed[0]))) return "";
    uchar package[100];
    const std::string digit(typed);
    if (!get_pref(company, -1, ("UOM" + digit).c_str(), package)[0]) get_pref(company, -1, digit.c_str(), package);
    return reinterpret_cast<char*>(package);
}

uchar unit_typed(std::string_view text)
{
    const std::optional<Measure> typed = measure_typed({}, text);
    return typed && typed->package.empty() ? typed->unit : uchar(0);
}

// "b" is meant for bags, and "c" for a hundredweight.
static void tell_what_one_is(const Seed& seed, uchar unit)
{
    const bool is_slip = (unit == 'B' || unit == 'C') && measure_of(seed).unit != unit;
    const auto pounds = is_slip ? converted(seed, one_piece, {unit}, {'L'}) : std::nullopt;
    if (!pounds) return;
    const std::string name = unit == 'B' ? "a bushel" : "a hundred thousand seeds";
    message(MSGF_TIMED, ("1 " + std::string(1, char(unit)) + " is " + name + ", " + trade::quantity_text(*pounds) +
                         " L. U is for bags, L for pounds.")
                            .c_str());
}

bool takes_unit(PWS* pws, const Seed& seed, u16 price, const std::string& package)
{
    const u16 line = pws->G_fldlin;
    const std::string typed = text_in(nullptr, pws->G_prompt, line);
    if (!seed.variety || typed.empty()) return true;
    const char unit[] = {char(unit_typed(typed)), 0};
    if (!unit[0]) return refuse_typed(pws, no_unit);
    if (const uchar before = unit_typed(ctext(pws->G_old_kout).line()))
        if (Remeasured::price(seed, price, line, price_at(price, line), {before, package})
                .vanishes_in({uchar(unit[0]), package}))
            return refuse_typed(pws, costs_nothing);
    set_line(pws->G_prompt, line, unit);
    tell_what_one_is(seed, uchar(unit[0]));
    return true;
}

bool refuses_price(Kept& m, u16 column, u16 line, UnitPrice usual, uchar unit)
{
    constexpr i64 times = 20;
    const UnitPrice price = price_at(column, line);
    const i64 typed = std::abs(i64(price)), other = std::abs(i64(usual));
    if (!typed || !other || !was_typed(column, line) || (typed < other * times && other < typed * times)) return false;
    const auto shown = [](i64 one) { return trimmed(listed_amount(document::share(one, 1, cent))); };
    const std::string text = "?1 " + std::string(1, char(unit)) + " for " + shown(typed) + "? Usual is " + shown(other);
    if (user_agrees((text + " - file anyway").c_str())) return false;
    go_to(m.pws, column, line);
    return true;
}

bool refuses_pounds(Kept& m, u16 unit_column, u16 line, const Seed& seed, i64 quantity, const Measure& in,
                    std::span<const SeedMove> filed)
{
    const Record lot(is_in_bags(in.unit) ? rcredf(m.dbcur, seed.lot, rec::lot::file) : nullptr);
    if (!lot) return false;
    i64 there = fixget<i64>(lot, rec::lot::on_hand);
    for (const SeedMove& move : filed)
        if (move.seed.lot == seed.lot) there -= move.done.quantity;
    if (counted_in(seed, quantity, in, {}) <= there || quantity > counted_in(seed, there, {}, {'L'})) return false;
    const std::string text = "Only " + trade::quantity_text(counted_in(seed, there, {}, in)) + " " +
                             std::string(1, char(in.unit)) + " of " + seed_text(m.dbcur, seed) + " are there.\rIf " +
                             trade::quantity_text(quantity) +
                             " are pounds, type L as their unit, and then their number - file anyway";
    if (user_agrees(text.c_str())) return false;
    go_to(m.pws, unit_column, line);
    return true;
}

bool repeats_stock(Kept& m, u16 column, u16 line, const Seed& seed, i64 comes)
{
    const Record lot(rcredf(m.dbcur, seed.lot, rec::lot::file));
    if (!lot || comes <= 0 || rllin(lot, rec::lot::history)) return false;
    const i64 there = fixget<i64>(lot, rec::lot::on_hand);
    i64 typed = there;  // some of it may have been sold by now
    each_move_since(m.dbcur, seed, 0, [&](const SeedMove& move) { typed -= move.done.quantity; });
    if (std::abs(typed - comes) > comes / 100) return false;
    const std::string name = "lot " + text_in(lot, rec::lot::number);
    if (user_agrees(
            ("\"On hand\" of " + name + " was typed as " + trade::quantity_text(typed) + ". Does as much come besides")
                .c_str()))
        return false;
    return refuse(m, column,
                  ("Then change \"On hand\" of " + name + " to " + trade::quantity_text(there - typed) +
                   " first: what comes is added.")
                      .c_str(),
                  line);
}

Packed parted(const std::string& packed)
{
    const size_t colon = std::min(packed.find(':'), packed.size());
    return {packed.substr(0, colon), packed.substr(std::min(colon + 1, packed.size()))};
}

Measure measure_in(MMD* record, int unit, int package, u16 line)
{
    const uchar letter = fdget(record, unit, line)[0];
    return {is_blank(&letter) ? uchar('L') : letter, text_in(record, package, line)};
}

void put_counted(u16 column, u16 line, i64 quantity)
{
    const bool is_proposed = was_proposed(column, line);
    set_line(column, line, trade::quantity_text(quantity).c_str());
    if (is_proposed) note_proposed(column, line);
}

void follow_measure(const Kept& m, const Seed& seed, std::span<const u16> quantities, u16 line, bool is_ordered,
                    const Measure& before, const Measure& now)
{
    const auto quantity_on = [&](u16 column) {
        return Remeasured::quantity(seed, column, line, trade::quantity_in(text_of(column, line)), before);
    };
    if (was_typed(quantities.front(), line) && !quantity_on(quantities.front()).was_converted()) return;
    const bool are_filed_bags = m.block.address && before.unit == now.unit;
    for (const u16 column : quantities) {
        if (!on_screen(column) || is_blank(text_of(column, line))) continue;
        const Remeasured ordered = quantity_on(column);
        const bool is_his = was_typed(column, line);  // and counted anew since
        if (is_his ? !ordered.was_converted() : !is_proposal(column, line, is_ordered && !are_filed_bags)) continue;
        set_line(column, line, trade::quantity_text(ordered.in_or_as_shown(now)).c_str());
        if (!is_his) note_proposed(column, line);
        ordered.note();
    }
}

GL account_in(MMD* record, u16 first, u16 line)
{
    GL account{};
    for (DMA GL::*const part : {&GL::gl, &GL::pc1, &GL::pc2, &GL::pc3, &GL::pc4, &GL::job})
        account.*part = krt_link_on_file(record, first++, line);
    return account;
}

std::set<DMA> links_in(MMD* record, u16 relation)
{
    std::set<DMA> links;
    for (u16 line = 1; line <= rllin(record, relation); ++line) links.insert(rlget(record, relation, line));
    links.erase(0);
    return links;
}

std::string told_if_open(u16 dbcur, MMD* order, u16 varieties, int open, const std::set<DMA>& on_document)
{
    std::set<DMA> masters;
    for (const DMA variety : on_document) masters.insert(master_of(dbcur, variety));
    for (u16 line = 1; line <= rllin(order, varieties); ++line)
        if (trade::quantity_in(fdget(order, open, line)) > 0 &&
            masters.contains(master_of(dbcur, rlget(order, varieties, line))))
            return ". Order " + text_in(order, rec::seed_po::number) + " is still open for the same";
    return {};
}

}  // namespace seed
