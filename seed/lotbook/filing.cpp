// Filing a lot, and what changes along: its variety, the lot it came out of, and the documents that name it.
#include "lotbook.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "host.h"
#include "on_file.h"
#include "plain_text.h"
#include "../../trade/seed/codes.h"
#include "../../trade/seed/growers_paid.h"
#include "../../trade/seed/moving_average.h"
#include "../../trade/seed/seed_orders.h"
#include "../../trade/seed/sold_seed.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_si.h"
#include "rec/seed_so.h"
#include "rec/variety.h"
#include "walk.h"

using namespace document;

namespace lotbook
{

namespace rl = rec::lot;

// It may stand on the screen from which this lot was opened, held for change.
static void free_variety(DMA variety)
{
    using LetGo = void (*)(DMA);
    if (const auto let_go = reinterpret_cast<LetGo>(krt_find("varietybook", "IsVarietyLocked"))) let_go(variety);
}

// ---- What may be filed

static constexpr char substitute_has_none[] = "This variety is a substitute by now. Name its master";

// It may have become one while the lot was typed. Lots that are there already stay.
bool Lot::is_of_substitute() const
{
    const bool was_there = own_.record && rlget(own_.record, rl::variety, 1) == variety();
    return !was_there && seed::master_of(dbcur, variety()) != variety();
}

bool Lot::refuses()
{
    if (is_blank(text_of(p_.p_NO))) return refuse(*this, p_.p_NO, "Lot number error");
    if (!variety() || own_.bad_variety) return refuse(*this, p_.p_IN, "Variety number error");
    if (is_of_substitute()) return refuse(*this, p_.p_IN, substitute_has_none);
    if (own_.bad_contract) return refuse(*this, own_.bad_contract, "Production contract number error");
    u16 column = 0, line = 0;
    if (const std::string gone = deleted_lot(column, line); !gone.empty())
        return refuse(*this, column, gone.c_str(), line);
    if (has_wrong_master() || has_strange_measure() || lacks_count()) return true;
    if (CheckFlagString(text_of(p_.p_FL), "DRM") && cents_at(p_.p_OH, 1))
        return refuse(*this, p_.p_FL, "Remove quantity before flagging DORMANT");
    if (is_elsewhere()) {
        const std::string places = reinterpret_cast<const char*>(own_.settings.places);
        message(MSGF_TIMED, ("You are limited to location(s) " + places).c_str());
        pws->G_control |= GC_STAY;
        return true;
    }
    if (seed::refuses_words(*this, p_.p_FL)) return true;
    if (own_.is_coming && is_new() && cents_at(p_.p_OH, 1) &&
        !user_agrees(("What comes now is added when its bill or receiver is filed. Are these " +
                      trade::quantity_text(cents_at(p_.p_OH, 1)) + " in stock besides")
                         .c_str()))
        return refuse(*this, p_.p_OH, "Then leave \"On hand\" empty.");
    if (pays_ahead() || leaves_stock_behind()) return true;
    free_variety(variety());
    return false;
}

bool Lot::leaves_stock_behind()
{
    if (!own_.record || !has_typed(p_.p_G1) || !fixget<i64>(own_.record, rl::on_hand)) return false;
    const DMA typed = rlget(nullptr, p_.p_G1, 1);
    const Seed on_file{rlget(own_.record, rl::variety, 1), own_.address}, others{variety(), rlget(nullptr, p_.p_MS, 0)};
    const DMA before = account_of(dbcur, on_file, SeedAccount::stock).gl,
              now = typed ? typed : account_of(dbcur, others, SeedAccount::stock).gl;
    return trade::leaves_stock_behind(dbcur, before, now) && (go_to(pws, p_.p_G1), true);
}

// What it costs comes with its bill, or with what its growers get: typed before, it would count twice.
bool Lot::pays_ahead()
{
    const UnitPrice typed = cost_at(p_.p_PR, 1);
    if (!own_.record || !has_typed(p_.p_PR) || typed <= s8btd(fdget(own_.record, rl::cost_0, 1))) return false;
    const std::string why = seed::still_to_pay(dbcur, own_.address);
    return !why.empty() && !user_agrees((why + ",\rwhich adds its price. Is \"Price paid\" to come on top").c_str()) &&
           refuse(*this, p_.p_PR, "Then leave \"Price paid\" as it was.");
}

// It would lose where it came from, and what its master says. Of one that was gone before this lot was opened only the
// link is left.
std::string Lot::deleted_lot(u16& column, u16& line) const
{
    for (const u16 names : {p_.p_MS, p_.p_OL, p_.p_MPL, p_.p_FPL, p_.p_MOL, p_.p_BRL})
        for (u16 n = 1; on_screen(names) && n <= rllin(nullptr, names); ++n) {
            const DMA link = rlget(nullptr, names, n);
            const std::string number(ctext(text_of(names, n)).line());
            if (!link || number.empty() || krt_is_on_file(dbcur, link)) continue;
            column = names;
            line = n;
            return "Lot error: \"" + number + "\" names what was deleted meanwhile";
        }
    return "";
}

bool Lot::has_wrong_master()
{
    const DMA master = rlget(nullptr, p_.p_MS, 0);
    if (!master) return false;
    if (master == own_.address) return refuse(*this, p_.p_MS, "Master lot can't reference itself");
    if (const char* const why = why_no_sub_lot(master)) return refuse(*this, p_.p_MS, why);
    const Record record(rcredf(dbcur, master, file()));
    return record && rlget(record, rl::variety, 1) != variety() &&
           refuse(*this, p_.p_MS, "Master lot must be the same variety as this variety");
}

// A sub-lot finds what it doesn't say itself at its master, and no further. Old families stay as they are.
const char* Lot::why_no_sub_lot(DMA master) const
{
    if (!master || (own_.record && rlget(own_.record, rl::master, 1) == master)) return nullptr;
    const Record record(rcredf(dbcur, master, file()));
    if (record && rlget(record, rl::master, 1)) return "Master lot can't be another sublot";
    return !is_new() && !sub_lots().empty() ? "This lot has sub-lots, and can't be one itself" : nullptr;
}

// Whoever else changes the family has held its variety for that.
bool Lot::is_overtaken() const
{
    u16 column = 0, line = 0;
    std::string why = deleted_lot(column, line);
    const char* const wrong = is_of_substitute() ? substitute_has_none : why_no_sub_lot(rlget(nullptr, p_.p_MS, 0));
    if (wrong && why.empty()) why = wrong;
    if (!why.empty()) message(MSGF_TIMED, (why + ". Nothing was filed.").c_str());
    return !why.empty();
}

// A variety has on hand what its lots have, so each must be countable in its unit.
bool Lot::lacks_count()
{
    const Measure now = measure();
    if (std::isdigit(now.unit)) return refuse(*this, p_.p_UM, "No definition for that unit of measure");
    if (now.unit == 'H') return refuse(*this, p_.p_UM, "Hectares can't be kept. Count the lot in acres (A).");
    const Record lot = as_typed(now), of(rcredf(dbcur, variety(), gbl->invfile[dbcur]));
    constexpr i64 one = 10000;
    if (!of || converted(dbcur, lot, one, now, measure_of({variety(), 0}))) return false;
    if (now.unit == 'A' || measure_of({variety(), 0}).unit == 'A')
        return cents_at(p_.p_OH, 1) && refuse(*this, p_.p_UM, "This variety and its lots can't be counted together");
    return refuse(*this, p_.p_SC, "Seedcount is required");
}

// A price of a hundredweight would else be taken for that of a pound, and a bag for one.
bool Lot::has_strange_measure()
{
    if (const char* const why = seed::why_no_package(measure().package, measure().unit); why && has_typed(p_.p_HP))
        return refuse(*this, p_.p_HP, why);
    const i64 seeds = seeds_typed();
    if (has_typed(p_.p_SC) && (seeds < 0 || seeds > std::numeric_limits<u32>::max()))
        return refuse(*this, p_.p_SC, "So many seeds don't go into a pound");
    for (u16 line = 1; has_typed(p_.p_UP) && line <= fdlin(nullptr, p_.p_UP); ++line)
        if (!measure_typed(measure(), text_in(nullptr, p_.p_UP, line)))
            return refuse(*this, p_.p_UP, seed::no_measure, line);
    if (!has_typed(p_.p_CU)) return false;
    const Record lot = as_typed(measure());
    fdput(lot, rl::cost_basis, 1, text_of(p_.p_CU));
    return !says_cost_basis(dbcur, lot) && refuse(*this, p_.p_CU, seed::no_measure);
}

// Where the lot lies counts, not where he says that it does by now.
bool Lot::is_elsewhere() const
{
    uchar allowed[200], text[2050];
    ucl(rmvwhite(cpn(own_.settings.places, allowed, 199)));
    if (!allowed[0]) return false;
    const bool is_there = cents_at(p_.p_OH, 1) != 0;
    const int prompt_number = is_there ? p_.p_QD : p_.p_WA, field = is_there ? rl::sub_package : rl::warehouse;
    const Record lot = seed::whole_lot(dbcur, own_.address);  // a new one is what stands here
    const auto names = [&](const std::string& place) {
        for (u16 line = 1, at = u16(lot ? field : prompt_number); line <= fdlin(lot, at); ++line) {
            ucl(rmvwhite(cpn(fdget(lot, at, line), text, 2049)));
            if (srhs(text, ((is_there ? ":" : "") + place).c_str())) return true;
        }
        return false;
    };
    const std::string places = reinterpret_cast<char*>(allowed);
    for (size_t at = 0, end; at <= places.size(); at = end + 1) {
        end = std::min(places.find(',', at), places.size());
        const std::string place = places.substr(at, end - at);
        if (!place.empty() && names(place)) return false;
    }
    return true;
}

// ---- What changes along

void Lot::touches(Touched& t) const
{
    MMD* const lot = own_.record;  // null: there is none on file
    t.prompt(p_.p_IN);
    t.prompt(p_.p_MOL);
    t.prompt(p_.p_BRL);
    if (!lot) return;
    for (const u16 relation : {rl::variety, rl::mother, rl::children}) t.relation(lot, relation);
    const DMA stands_in = rlget(lot, rl::variety, 1);
    const bool leaves = stands_in != variety();
    if (leaves || counts_otherwise(lot)) Documents(dbcur, own_.address, stands_in).touch(t);
    if (!leaves && !packs_otherwise(lot)) return;
    for (const DMA sub_lot : seed::packed_as_told(dbcur, sub_lots())) t.address(sub_lot);
}

// ---- Writing

bool Lot::take_back(Fate fate)
{
    before_ = copy_of(own_.record);
    before_->MMD_dbID = own_.record->MMD_dbID;
    if (fate != Fate::deleted) return true;
    return follow_lot(dbcur, before_, nullptr) &&
           list_in(dbcur, rlget(before_, rl::variety, 1), rec::variety::lots, own_.address, false);
}

bool Lot::leave_others()
{
    const DMA mother = rlget(own_.record, rl::mother, 1);
    if (mother && !list_in(dbcur, mother, rl::children, own_.address, false)) return false;
    for (u16 line = 1; line <= rllin(own_.record, rl::children); ++line)
        if (!take_as_child(rlget(own_.record, rl::children, line), false)) return false;
    return true;
}

bool Lot::write_own()
{
    MMD* const lot = own_.record;
    // Those left behind in another variety would not be found when this one is packed anew there. Bags of which nobody
    // says how large they are count as a pound.
    const bool leaves = before_ && rlget(before_, rl::variety, 1) != variety();
    if (before_ && (leaves || packs_otherwise(before_)) && !seed::stay_packed(dbcur, sub_lots(), leaves ? "1LB" : ""))
        return false;
    write_measure(lot);
    write_tests(lot);
    write_links(lot);
    write_codes(lot);
    leave_to_master(lot);
    write_stock(lot);
    if (!join_family(lot) || !join_variety(lot)) return false;
    const DMA stood_in = before_ ? rlget(before_, rl::variety, 1) : 0;
    if (before_ && counts_otherwise(before_) && !Documents(dbcur, own_.address, stood_in).recount(before_, lot))
        return false;
    return !stood_in || stood_in == variety() || Documents(dbcur, own_.address, stood_in).move_to(variety());
}

// Than it did: in another unit or in other bags, also where its variety or master said how large they are.
bool Lot::counts_otherwise(MMD* lot) const
{
    constexpr i64 one = 1000000;
    return packs_otherwise(lot) || converted(dbcur, as_typed(measure()), one, measure_of(dbcur, lot), measure()) != one;
}

// What is counted in pounds may be packed anew, too.
bool Lot::packs_otherwise(MMD* lot) const
{
    return measure_of(dbcur, lot).package != measure_of(dbcur, as_typed(measure())).package;
}

void Lot::write_measure(MMD* lot) const
{
    const Measure now = measure();
    const bool is_shown_for_another = !is_blank(fdget(lot, rl::package_shown, 1));
    fdput(lot, is_shown_for_another ? rl::package_shown : rl::package, 1, now.package.c_str());
    fixput<u16>(lot, rl::unit, unit_word(now.unit));
    if (own_.settings.counts_grams && before_ && !has_typed(p_.p_SC)) return;  // a weight is rounded
    fixput<u32>(lot, rl::seed_count, u32(seeds_typed()));
}

static void put_link(MMD* lot, u16 relation, DMA link)
{
    empty_relation(lot, relation);
    if (link) rlput(lot, relation, 1, link);
}

void Lot::write_links(MMD* lot) const
{
    const std::pair<u16, u16> links[] = {{p_.p_IN, rl::variety},  {p_.p_OL, rl::other_lot}, {p_.p_MS, rl::master},
                                         {p_.p_MPL, rl::parent1}, {p_.p_FPL, rl::parent2},  {p_.p_MOL, rl::mother}};
    for (const auto& [prompt_number, relation] : links)
        if (on_screen(prompt_number)) put_link(lot, relation, rlget(nullptr, prompt_number, 0));
    empty_relation(lot, rl::account);
    empty_relation(lot, rl::pc1);
    for (u16 line = 1; line <= 3; ++line) {
        const GL account = account_at(account_prompt(p_, line), 1);
        if (account.gl) rlput(lot, rl::account, line, account.gl);
        if (account.gl && account.pc1) rlput(lot, rl::pc1, line, account.pc1);
    }
    fdput(lot, rl::history_text, 0, fdget(nullptr, p_.p_RE, 0));
    empty_relation(lot, rl::history);
    for (u16 line = 1; line <= rllin(nullptr, p_.p_RE); ++line)
        if (const DMA document = rlget(nullptr, p_.p_RE, line)) rlput(lot, rl::history, line, document);
    write_contracts(lot);
}

// Those that have a line of the lot: who types another one was told so.
void Lot::write_contracts(MMD* lot) const
{
    std::vector<DMA> contracts;
    const auto add = [&](DMA address) {
        const Record contract(address ? rcredf(dbcur, address, gbl->pofile[dbcur]) : nullptr);
        if (contract && names(contract, rec::seed_po::lot, own_.address) &&
            std::find(contracts.begin(), contracts.end(), address) == contracts.end())
            contracts.push_back(address);
    };
    for (u16 line = 1; line <= rllin(lot, rl::contracts); ++line) add(rlget(lot, rl::contracts, line));
    for (u16 line = 1; line <= rllin(nullptr, p_.p_GCT); ++line) add(rlget(nullptr, p_.p_GCT, line));
    empty_relation(lot, rl::contracts);
    for (size_t i = 0; i < contracts.size(); ++i) rlput(lot, rl::contracts, u16(i + 1), contracts[i]);
}

// What is coated, treated, certified or came out of another lot is found by its codes.
void Lot::write_codes(MMD* lot) const
{
    uchar codes[1000];
    cpn(fdget(lot, rl::codes, 1), codes, 999);
    const auto is_none = [](u16 prompt_number) { return seed::says_none(ctext(text_of(prompt_number)).line()); };
    const auto says = [&](u16 prompt_number) { return !is_blank(text_of(prompt_number)) && !is_none(prompt_number); };
    const auto mark = [&](const char* code, bool is_so, u16 said_at, u16 or_at) {
        if (is_so)
            SetFlagString(codes, 999, code);
        else if (has_typed(said_at) || has_typed(or_at))
            ClearFlagString(codes, code);  // it was said before, and is taken back
    };
    mark("CTD", says(p_.p_CZ) || (says(p_.p_CT) && !is_none(p_.p_CZ)), p_.p_CZ, p_.p_CT);
    mark("TRT", says(p_.p_TR), p_.p_TR, p_.p_TR);
    mark("CRT", says(p_.p_CE), p_.p_CE, p_.p_CE);
    if (CheckFlagString(codes, "FND")) ClearFlagString(codes, "CRT");
    if (rlget(lot, rl::mother, 1))
        SetFlagString(codes, 999, "BRN");
    else if (before_ && rlget(before_, rl::mother, 1))
        ClearFlagString(codes, "BRN");
    fdput(lot, rl::codes, 1, codes);
}

// What is on hand costs what it did; only what was typed changes that.
void Lot::write_stock(MMD* lot) const
{
    if (before_) recount_lot(dbcur, before_, lot);
    if (!before_ || has_typed(p_.p_OH)) put_on_hand(dbcur, lot, cents_at(p_.p_OH, 1));
    if (!before_ || has_typed(p_.p_QD) || has_typed(p_.p_LQ)) {
        std::vector<SeedPlace> places;
        for (u16 line = 1, last = std::max(fdlin(nullptr, p_.p_QD), fdlin(nullptr, p_.p_LQ)); line <= last; ++line)
            places.push_back({std::string(ctext(text_of(p_.p_QD, line)).line()), cents_at(p_.p_LQ, line)});
        put_places(dbcur, lot, places);
    }
    const bool all_anew = !before_ || has_typed(p_.p_CU);
    int element = 0;
    for (const auto& [prompt_number, field] : cost_prompts) {
        if (all_anew || has_typed(p_.*prompt_number)) put_cost(dbcur, lot, element, cost_at(p_.*prompt_number, 1));
        ++element;
    }
    if (!all_anew && !has_typed(p_.p_AC) && !has_typed(p_.p_AD)) return;
    UnitPrice others = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_AC); ++line) others += cost_at(p_.p_AC, line);
    put_cost(dbcur, lot, element, others);
    i64 kept = 0;  // a few pieces are worth so many cents, and can't cost a part of one more
    for (u16 line = 1; line <= fdlin(lot, rl::other_costs); ++line) kept += s8btd(fdget(lot, rl::other_costs, line));
    fdput(lot, rl::other_costs, 0, fdget(nullptr, p_.p_AC, 0));
    if (kept != others) fdput(lot, rl::other_costs, 1, std::to_string(cents_at(p_.p_AC, 1) + kept - others).c_str());
}

// ---- The family

bool Lot::take_as_child(DMA address, bool is_one)
{
    Record child;
    if (!hold_other(dbcur, address, child)) return false;
    const DMA mother = child ? rlget(child, rl::mother, 1) : 0;
    if (!child || mother == (is_one ? own_.address : 0) || (mother && mother != own_.address)) return true;
    uchar codes[1000];
    cpn(fdget(child, rl::codes, 1), codes, 999);
    put_link(child, rl::mother, is_one ? own_.address : 0);
    if (is_one)
        SetFlagString(codes, 999, "BRN");
    else
        ClearFlagString(codes, "BRN");
    fdput(child, rl::codes, 1, codes);
    return rcwrt(dbcur, child);
}

// Mother and children name each other.
bool Lot::join_family(MMD* lot)
{
    const DMA mother = rlget(lot, rl::mother, 1), before = before_ ? rlget(before_, rl::mother, 1) : 0;
    if (before && before != mother && !list_in(dbcur, before, rl::children, own_.address, false)) return false;
    if (mother) return list_in(dbcur, mother, rl::children, own_.address, true);
    std::set<DMA> typed;
    for (u16 line = 1; line <= rllin(nullptr, p_.p_BRL); ++line)
        if (const DMA child = rlget(nullptr, p_.p_BRL, line)) typed.insert(child);
    for (u16 line = 1; before_ && line <= rllin(before_, rl::children); ++line)
        if (const DMA child = rlget(before_, rl::children, line); child && !typed.contains(child))
            if (!take_as_child(child, false)) return false;
    empty_relation(lot, rl::children);
    for (const DMA child : typed) {
        if (!take_as_child(child, true)) return false;
        const Record record(rcredf(dbcur, child, file()));
        if (record && rlget(record, rl::mother, 1) == own_.address)
            rlput(lot, rl::children, u16(rllin(lot, rl::children) + 1), child);
    }
    return true;
}

// A variety lists its lots, the newest first, but for those that sleep.
bool Lot::join_variety(MMD* lot)
{
    const DMA now = rlget(lot, rl::variety, 1), before = before_ ? rlget(before_, rl::variety, 1) : 0;
    const bool is_awake = !CheckFlagString(fdget(lot, rl::codes, 1), "DRM");
    return (!before || before == now || list_in(dbcur, before, rec::variety::lots, own_.address, false)) &&
           list_in(dbcur, now, rec::variety::lots, own_.address, is_awake, true) && follow_lot(dbcur, before_, lot);
}

void Lot::log_refiled(MMD* old_record, MMD*) const
{
    FileExceptionalEvent(old_record, own_.record, "SEED LOT", EVENT_FILED);
}
void Lot::log_ended(u16 event) const { FileExceptionalEvent(own_.record, nullptr, "SEED LOT", event); }

// ---- Deleting

static bool agrees(const char* question) { return noyes(MSGF_BOX | MSGF_QUESTION, question) & 0xFF; }

// Also in the variety that it has left.
std::vector<DMA> Lot::sub_lots() const
{
    std::vector<DMA> found;
    for (Walk parts(dbcur, gbl->lotix3[dbcur], own_.address); const DMA part : parts) found.push_back(part);
    return found;
}

const Ending* Lot::choose_ending()
{
    if (!may(kind.right, deletes.right)) return nullptr;
    if (!sub_lots().empty()) {  // they keep only what differs from it
        message(MSGF_NOTE | MSGF_LOG, "This lot has sub-lots, which would lose what it says for them.");
        return nullptr;
    }
    if (!Documents(dbcur, own_.address, rlget(own_.record, rl::variety, 1)).empty()) {
        std::string why = seed::still_to_pay(dbcur, own_.address);
        if (!why.empty())
            why += ":\rwhat is paid for it then would find no lot.";
        else
            why = "This lot has been used on documents!\rYou should remove it from all documents before deleting!";
        if (!agrees((why + "\rDelete lot anyway").c_str())) return nullptr;
    }
    const i64 worth = seed::sum(::worth_of(dbcur, own_.record));
    std::string question = "Delete this record";
    if (fixget<i64>(own_.record, rl::on_hand)) question = "Lot has a quantity. Delete lot anyway";
    if (worth) question = trimmed(listed_amount(worth)) + " of it stay on the stock account.\r" + question;
    if (!agrees(question.c_str())) return nullptr;
    free_variety(variety());
    return &deletes;
}

// ---- To who opened the screen

std::string Lot::handed_back() const
{
    return IsScreenName(0xFFFF, "INVENTORY", 0) ? Kept::handed_back() : printed_as();
}

// Several varieties may have a lot of that number.
std::string Lot::printed_as() const
{
    const std::string number = Kept::printed_as();
    return number.empty() ? number : std::string(ctext(text_of(p_.p_IN)).line()) + "." + number;
}

u16 Lot::link_handed_back() const { return IsScreenName(0xFFFF, "INVENTORY", 0) ? 0 : 1; }

}  // namespace lotbook
