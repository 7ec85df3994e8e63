// What is filed of a variety beside its rows, and with whom: its master, its stock, and lots that nobody needs any more.
#include "varietybook.h"
#include "../../trade/seed/codes.h"
#include "../../trade/seed/recounting.h"
#include "../../trade/seed/seasons.h"
#include "../../trade/seed/varieties.h"
#include "../../trade/goods.h"
#include "plain_text.h"
#include "walk.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"

using namespace document;
namespace rv = rec::variety;
namespace rl = rec::lot;

namespace varietybook
{

// Decides whether a variety may be filed or deleted, and writes what changes along with it: stock,
// prices, documents, its master's list and its lots. refuses checks what was typed and leaves in
// own_.sweeps whether empty lots are to be flagged; touches names the other records concerned.
// take_back keeps the filed state in before_, and write_own compares that with own_.record to see
// what must be converted. So write_own relies on both having run when a filed variety is changed.
// A substitute has a master, whose stock and prices count, and many steps end early for it.
bool has_lots(u16 dbcur, DMA variety)
{
    Walk lots(dbcur, gbl->lotix2[dbcur], variety);
    // Asks the index, not the variety's own list, so dormant lots that sweep took off the list
    // count, too. Address 0 has no lots.
    return variety && *lots.begin();
}

// ---- What refuses, and what is asked

bool names(u16 dbcur, MMD* document, const std::function<bool(DMA)>& is_it)
{
    // The document's file decides in which of its lists the variety can stand. What is neither
    // sales nor purchase order is taken for a process, where it may go in or come out.
    const u16 file = document->MMD_RCD->RCD_fl;
    const auto stands_in = [&](int relation) {
        for (u16 line = rllin(document, u16(relation)); line; --line)
            if (is_it(rlget(document, u16(relation), line))) return true;
        return false;
    };
    if (file == gbl->sofile[dbcur]) return stands_in(rec::seed_so::variety);
    if (file == gbl->pofile[dbcur]) return stands_in(rec::seed_po::variety);
    return stands_in(rec::process::in_variety) || stands_in(rec::process::out_variety);
}

// Seed of a substitute is its master's. What was moved under one of the two names stays there.
static bool has_moved(u16 dbcur, DMA variety)
{
    // One line in one of the four indexes is enough; they are not read to the end.
    for (MMD* const index : {gbl->siix3[dbcur], gbl->piix3[dbcur], gbl->procix7[dbcur], gbl->gjix2[dbcur]}) {
        Walk lines(dbcur, index, variety);
        if (*lines.begin()) return true;
    }
    return false;
}

static constexpr char is_substitute[] = "This variety is a substitute itself. Name its master";

// Lots and orders stand in the lists of the master: they would be lost to those who look there.
const char* Variety::why_not_renamed(DMA master) const
{
    // A null result means that the change is allowed. A new variety has no record, so it counts as
    // having had no master.
    const DMA before = own_.record ? rlget(own_.record, rv::master, 1) : 0;
    if (master == before) return nullptr;
    // Masters go one level deep: who has a master can't be one. This holds for new varieties, too,
    // so it comes before the test for a record.
    if (const Record named(rcredf(dbcur, master, file())); named && rlget(named, rv::master, 1)) return is_substitute;
    if (!own_.record) return nullptr;
    if (!before) {
        // Only who had no master can have lists of its own. The substitutes among them keep the
        // other half of the one-level rule: a master can't become a substitute while others hang
        // on it.
        for (const int list : {rv::lots, rv::committing, rv::expecting, rv::substitutes})
            if (rllin(own_.record, u16(list))) return "It has lots, orders or substitutes of its own";
        if (fixget<i64>(own_.record, rv::on_hand)) return "There is seed on hand under this name";
    }
    // This counts both ways, on becoming a substitute and on leaving or changing a master.
    if (has_moved(dbcur, own_.address)) return "Documents have moved seed under this name";
    if (!before) return nullptr;
    const Record old_master(rcredf(dbcur, before, file()));
    // Orders for a substitute stand in its master's lists, so those are searched for documents
    // whose lines name this variety. One that names only the master doesn't hinder.
    for (const int list : {rv::committing, rv::expecting})
        for (u16 line = 1; old_master && line <= rllin(old_master, u16(list)); ++line)
            if (const Record document = linked(dbcur, old_master, u16(list), line);
                document && names(dbcur, document, [this](DMA variety) { return variety == own_.address; }))
                return "Orders name it: they are its master's";
    return nullptr;
}

// Others may have filed with it, or with its master, until both were held.
bool Variety::is_overtaken() const
{
    // Asks with the master on the screen what refuses asked before, as the books may have changed
    // between. The result is the pointer taken as a truth value: true when there is a reason,
    // which has then been told.
    const char* const why = why_not_renamed(rlget(nullptr, at_master, 1));
    if (why) message(MSGF_TIMED, (std::string(why) + ". Nothing was filed.").c_str());
    return why;
}

// The measures are compared as text, so another spelling of the same size also counts as a change.
// Callers convert after that, and an equal size then gives equal figures.
static bool counts_otherwise(MMD* before, MMD* now)
{
    constexpr int measures[] = {rv::package, rv::package2, rv::seed_count};
    return fixget<u16>(before, rv::unit) != fixget<u16>(now, rv::unit) ||
           std::any_of(std::begin(measures), std::end(measures),
                       [&](int field) { return text_in(before, field) != text_in(now, field); });
}

static void each_price(MMD* variety, const std::function<void(int field, u16 line)>& visit)
{
    // Lines at zero are passed over, so visitors get only costs and prices that are worth
    // converting.
    for (const int field : {rv::unit_cost, rv::standard_cost, rv::price})
        for (u16 line = 1; line <= fdlin(variety, field); ++line)
            if (s8btd(fdget(variety, field, line))) visit(field, line);
}

// The second package goes before the first, which counts only when the second is blank. Whatever
// converts between old and new measure starts from here, so both sides must use the same rule.
static Measure measure_in(MMD* variety)
{
    uchar letter[2] = {};
    cvtuom(fixget<u16>(variety, rv::unit), letter);
    const std::string package = text_in(variety, rv::package2);
    return {letter[0], package.empty() ? text_in(variety, rv::package) : package};
}

// Of what that is the cost or price: a bag is as large as those of the variety.
static Measure priced_in(MMD* variety, int field, u16 line)
{
    // Only prices have a unit for each line. Costs pass none and so go by the variety's measure.
    return seed::priced_in(measure_in(variety), field == rv::price ? text_in(variety, rv::price_unit, line) : "");
}

// A pound at 2.20 is a bag of fifty at 110.00. What was typed along with the new unit is meant for it.
static UnitPrice recounted(u16 dbcur, int field, u16 line, MMD* before, MMD* now)
{
    const std::string text = text_in(now, field, line);
    const UnitPrice price(s8btd(text.c_str()));
    // Typed means that the text differs from what was filed, or for a price that its unit does.
    // With a new unit, 2.20 changed to 2.30 stays 2.30, while an untouched 2.20 is converted.
    const bool is_typed =
        text != text_in(before, field, line) ||
        (field == rv::price && text_in(now, rv::price_unit, line) != text_in(before, rv::price_unit, line));
    if (is_typed) return price;
    // If there is no way to convert, the result is an empty price rather than the old number,
    // which would be wrong in the new measure.
    return cost_in(dbcur, now, price, priced_in(before, field, line), priced_in(now, field, line))
        .value_or(UnitPrice());
}

// Who had a better price from 500 pounds on has it from ten bags on.
static void recount_breaks(u16 dbcur, MMD* before, MMD* now)
{
    for (u16 line = 1; line <= fdlin(now, rv::price_break); ++line) {
        const std::string text = text_in(now, rv::price_break, line);
        const i64 from = s8btd(text.c_str());
        // A break that was typed just now, or whose price got another unit just now, is meant as
        // it stands. Zero and less begin nowhere and are left alone.
        if (from <= 0 || text != text_in(before, rv::price_break, line) ||
            text_in(now, rv::price_unit, line) != text_in(before, rv::price_unit, line))
            continue;
        const i64 now_from =
            seed::begins_in(dbcur, now, from, priced_in(before, rv::price, line), priced_in(now, rv::price, line));
        if (now_from != from) fdput(now, rv::price_break, line, std::to_string(now_from).c_str());
    }
}

// As it is on file, in the measure that was typed.
Record Variety::as_counted_now() const
{
    // A copy, so that own_.record stays as filed and the two can be compared. Only unit, packages
    // and seed count come from the screen; master and prices in the copy are still those on file.
    Record now = own_.record ? copy_of(own_.record) : Record(make_record());
    fixput<u16>(now, rv::unit, unit_word(text_of(at_unit)[0]));
    for (const auto& [prompt, field] :
         {std::pair{at_package, rv::package}, {at_package2, rv::package2}, {at_seed_count, rv::seed_count}})
        fdput(now, field, 1, text_of(prompt));
    return now;
}

// What stands in no lot was moved in the variety's own measure. What another name says has moved is its master's, also
// when it becomes one only now: then it has moved nothing itself.
std::set<DMA> Variety::documents_to_recount(MMD* before, MMD* now) const
{
    constexpr i64 one = 1000000;
    // Nothing is to be recounted for a new variety, for one that is or becomes a substitute, or
    // when the measure reads the same. The last test catches changes in the text alone: if one of
    // the old measure is still one of the new, the documents are right as they are.
    if (!before || rlget(before, rv::master, 1) || rlget(now, rv::master, 1) || !counts_otherwise(before, now) ||
        converted(dbcur, now, one, measure_in(before), {}) == one)
        return {};
    return seed::documents_with(dbcur, {own_.address});
}

// Enter leads from "Level" to "From", and the price was typed there.
bool Variety::lacks_price()
{
    for (u16 line = 1; block.typed_on[at_price_break] && line <= fdlin(nullptr, at_price_break); ++line) {
        if (is_blank(text_of(at_price_break, line)) || !is_blank(text_of(at_price, line))) continue;
        // Asked for each line with a break and no price. A yes goes on to the next line; a no puts
        // the cursor on the missing price and stops the filing.
        if (user_agrees("?A line of prices has none - file anyway")) continue;
        go_to(pws, at_price, line);
        return true;
    }
    return false;
}

// Nothing is lost in a unit that says nothing about what is there.
bool Variety::lacks_count()
{
    if (!is_blank(text_of(at_unit)) && !seed::unit_typed(text_in(nullptr, at_unit)))
        return refuse(*this, at_unit, "There is no such unit. F1 tells which there are.");
    // A new variety has nothing to convert yet, and what a substitute shows is its master's.
    if (!own_.record || rlget(own_.record, rv::master, 1)) return false;
    const Record now = as_counted_now();
    if (!counts_otherwise(own_.record, now)) return false;
    if (!can_recount_variety(dbcur, own_.record, now))
        return refuse(*this, at_unit, "What is on hand can't be counted so. Seeds need their number in a pound.");
    bool recounts = false;
    each_price(now, [&](int field, u16 line) {
        const UnitPrice price(s8btd(fdget(now, field, line)));
        // In the copy the prices are those on file, so none looks typed here and each is
        // converted. A pound at 2.20 that becomes 110.00 brings the remark, which informs and
        // doesn't refuse.
        recounts |= !rlget(nullptr, at_master, 1) && recounted(dbcur, field, line, own_.record, now) != price;
    });
    if (recounts) remark(*this, "Costs and prices of what counts otherwise now were converted, too.");
    return false;
}

// A price of a hundredweight would else be taken for that of a bag, and a bag for a pound.
bool Variety::has_strange_measure()
{
    for (const u16 package : {at_package2, at_package})
        if (const char* const why = seed::why_no_package(text_in(nullptr, package), text_of(at_unit)[0]);
            why && own_.typed_on[package])
            return refuse(*this, package, why);
    if (own_.typed_on[at_seed_count] && s8btd(text_of(at_seed_count)) < 0)
        return refuse(*this, at_seed_count, "So many seeds don't go into a pound");
    for (u16 line = 1; own_.typed_on[at_price_unit] && line <= fdlin(nullptr, at_price_unit); ++line)
        if (!measure_typed({}, text_in(nullptr, at_price_unit, line)))
            return refuse(*this, at_price_unit, seed::no_measure, line);
    const std::string rate = without_blanks(seed::with_decimals(text_in(nullptr, at_commission)));  // ".05/U", "1.5%"
    // A rate that stands on file like this is let through, even in a form that would be refused
    // now.
    if (own_.record && without_blanks(text_in(own_.record, rv::commission_rate)) == rate) return false;
    // With digits alone nothing is found, and the minimum turns that into the length, as substr
    // would throw beyond it. ".05/U" splits into ".05" and "/U", "1.5%" into "1.5" and "%", and
    // "2" leaves an empty rest, which is accepted.
    const size_t number = std::min(rate.find_first_not_of("0123456789."), rate.size());
    const std::string of = rate.substr(number);
    if (!of.empty() && of != "%" && of[0] != '/')
        return refuse(*this, at_commission, "Type a percentage, or a rate and its unit: .05/U");
    if (of.starts_with('/') && !measure_typed({}, of.substr(1))) return refuse(*this, at_commission, seed::no_measure);
    return false;
}

// Then pounds that are weighed in would count as bags.
bool Variety::has_bags_of_no_size() const
{
    const auto says_bags = [&](u16 column) {
        for (u16 line = 1; own_.typed_on[column] && line <= fdlin(nullptr, column); ++line)
            if (is_in_bags(seed::unit_typed(text_in(nullptr, column, line)))) return true;
        return false;
    };
    // One bag typed now is enough, as unit or as price unit, if neither package says its size.
    // With a master, the master's measure counts. The caller only remarks on it, so the variety
    // can still be filed.
    return (says_bags(at_unit) || says_bags(at_price_unit)) && is_blank(text_of(at_package)) &&
           is_blank(text_of(at_package2)) && !rlget(nullptr, at_master, 1) &&
           !CheckFlagString(text_of(at_codes), "NSD,NDP");
}

// Asks before the stock account changes while there is seed on hand that goes by the variety's
// account. A lot with an account of its own doesn't move with the variety, so it doesn't count.
bool Variety::leaves_stock_behind()
{
    if (!own_.record || !own_.typed_on[at_account1]) return false;
    const auto stands_on_it = [this](DMA address) {
        const Record lot(rcredf(dbcur, address, gbl->lotfile[dbcur]));
        return lot && fixget<i64>(lot, rl::on_hand) && !rlget(lot, rl::account, 1);
    };
    Walk lots(dbcur, gbl->lotix2[dbcur], own_.address);
    auto lot = lots.begin();
    // Without lots the variety's own figure tells what is there. With lots that figure is passed
    // over, and the loop looks for the first lot that matters.
    bool has_any = !(lot != Walk::End()) && fixget<i64>(own_.record, rv::on_hand);  // bags and chemicals stand in none
    for (; !has_any && lot != Walk::End(); ++lot) has_any = stands_on_it(*lot);
    if (!has_any) return false;
    const DMA before = account_of(dbcur, {own_.address, 0}, SeedAccount::stock).gl,
              typed = rlget(nullptr, at_account1, 1);
    const Record company(rcone(dbcur, rec::one::company));
    // A blank account means the company's inventory account, so clearing the field can be a
    // change, too.
    const DMA now = typed ? typed : company_account(company, rec::company::l_inventory).gl;
    // The comma makes the cursor move only when the answer is true, and then gives true itself.
    return trade::leaves_stock_behind(dbcur, before, now) && (go_to(pws, at_account1), true);
}

// Runs the checks in turn; the first that refuses ends them, so the question about empty lots
// comes last, when nothing else hinders. Remarks don't refuse. The answer stays in own_.sweeps for
// touches and write_own.
bool Variety::refuses()
{
    if (own_.comments_open) close_comments();  // what was written there belongs to the variety
    const std::string number(ctext(text_of(at_number)).line());
    if (number.empty() || number.find('.') != number.npos) return refuse(*this, at_number, "Number error");
    const DMA master = rlget(nullptr, at_master, 1);
    // write_codes sets or clears ALI by the master. Without this check, a typed ALI with no master
    // would just vanish.
    if (!master && CheckFlagString(text_of(at_codes), "ALI"))
        return refuse(*this, at_master, "Substitute varieties require a master variety");
    if (const char* const why = why_not_renamed(master)) return refuse(*this, at_master, why);
    if (has_strange_measure() || lacks_count() || lacks_price() || seed::refuses_words(*this, at_codes)) return true;
    if (leaves_stock_behind()) return true;
    if (changes_what_is_masters())
        remark(*this, "Prices, accounts and the like are those of " +
                          text_in(Record(rcredf(dbcur, master, file())), rv::number) + ". Change them there.");
    if (has_bags_of_no_size())
        remark(*this,
               "Nobody knows how much is in a bag of this, and a pound would count as one. Type 50LB or the like "
               "in \"Package\".");
    // Cleared first, so that a yes from an earlier filing doesn't count again. Ten empty lots
    // bring no question, eleven do.
    own_.sweeps = 0;
    constexpr u16 many = 10;
    if (own_.empty_lots > many)
        own_.sweeps = noyes(MSGF_BOX_STAYS | MSGF_QUESTION,
                            "There are more than 10 empty lots in this variety.\xFE"
                            "Do you want to flag them as dormant") &
                      0xFF;
    return false;
}

// The list is asked before the index: if the list is empty and the index still finds lots, they
// are dormant. The message is shown and logged, and the pointer becomes the answer.
bool Variety::objects(Fate)
{
    const char* const why = rllin(own_.record, rv::lots)          ? "Variety has lots - can't delete"
                            : has_lots(dbcur, own_.address)       ? "Variety has dormant lots - can't delete"
                            : rllin(own_.record, rv::substitutes) ? "Variety has substitutes - can't delete"
                                                                  : nullptr;
    if (why) message(MSGF_NOTE | MSGF_LOG, why);
    return why;
}

// Right and objections come before the question, so nobody confirms a deletion that can't happen.
// Null means that the variety stays.
const Ending* Variety::choose_ending()
{
    if (!may(kind.right, deletes.right) || objects(deletes.fate)) return nullptr;
    const bool is_sure = noyes(MSGF_QUESTION,
                               "If this variety has been used,\xFE"
                               "you SHOULD NOT DELETE IT!\xFE"
                               "Delete this record") &
                         0xFF;
    return is_sure ? &deletes : nullptr;
}

static constexpr char logged_as[] = "SEED INVENTORY";
void Variety::log_refiled(MMD* old_record, MMD*) const
{
    FileExceptionalEvent(old_record, own_.record, logged_as, EVENT_FILED);
}
void Variety::log_ended(u16 event) const { FileExceptionalEvent(own_.record, nullptr, logged_as, event); }

// ---- Who changes along

// Nothing there, nothing promised, and nothing on its way.
std::vector<DMA> Variety::empty_lots() const
{
    // Reads only the variety's own list, so dormant lots don't turn up again. Seed on hand is
    // looked at first, as that needs just the lot, while count_seed must gather what is committed
    // and expected over all years.
    std::vector<DMA> empty;
    for (u16 line = 1; line <= rllin(own_.record, rv::lots); ++line) {
        const DMA address = rlget(own_.record, rv::lots, line);
        const Record lot(rcredf(dbcur, address, gbl->lotfile[dbcur]));
        if (!lot || fixget<i64>(lot, rl::on_hand)) continue;
        const SeedCount count = count_seed(dbcur, {own_.address, address}, {.all_years = true});
        if (!count.committed && !count.expected) empty.push_back(address);
    }
    return empty;
}

// Its lots, when it is packed otherwise from now on.
std::vector<DMA> Variety::lots_to_keep() const
{
    std::vector<DMA> lots;
    const auto is_as_filed = [this](u16 prompt, int field) {
        // Compares the screen with the record, so it must run while own_.record is still as filed.
        // Afterwards both would agree and no lot would be found.
        return ctext(text_of(prompt)).line() == text_in(own_.record, field);
    };
    if (!own_.record || (is_as_filed(at_package, rv::package) && is_as_filed(at_package2, rv::package2))) return lots;
    // By the index, so dormant lots are included.
    for (Walk all(dbcur, gbl->lotix2[dbcur], own_.address); const DMA lot : all) lots.push_back(lot);
    return lots;
}

// Names the records that filing changes beside the variety: lots that keep their packing,
// documents to recount, the old and the new master, and lots to be flagged. What write_own or
// take_back newly writes to should be named here, too.
void Variety::touches(Touched& t) const
{
    for (const DMA lot : seed::packed_as_told(dbcur, lots_to_keep())) t.address(lot);
    if (own_.record)
        for (const DMA document : documents_to_recount(own_.record, as_counted_now())) t.address(document);
    const DMA before = own_.record ? rlget(own_.record, rv::master, 1) : 0, now = rlget(nullptr, at_master, 1);
    if (before != now) {
        t.address(before);
        t.address(now);
    }
    if (!own_.sweeps || !own_.record) return;
    for (const DMA lot : empty_lots()) t.address(lot);
}

// Deleting needs just the master, whose list of substitutes leave_others shortens.
void Variety::touches_when_deleted(Touched& t) const { t.relation(own_.record, rv::master); }

bool Variety::leave_others()
{
    const DMA master = rlget(own_.record, rv::master, 1);
    return !master || list_in(dbcur, master, rv::substitutes, own_.address, false);
}

bool Variety::take_back(Fate fate)
{
    if (fate != Fate::refiled) return true;
    // Must come before own_.record takes on what was typed: before_ is the only trace of the old
    // unit, cost and master for the steps that write.
    before_ = copy_of(own_.record);
    return seed::stay_packed(dbcur, lots_to_keep());
}

// ---- What the screen says

bool Variety::write_master()
{
    const DMA before = before_ ? rlget(before_, rv::master, 1) : 0, now = rlget(own_.record, rv::master, 1);
    if (before == now) return true;
    // Going from one master to another takes it off the first list and puts it on the second. A
    // failure on the first leaves the second alone.
    return (!before || list_in(dbcur, before, rv::substitutes, own_.address, false)) &&
           (!now || list_in(dbcur, now, rv::substitutes, own_.address, true));
}

// Another name that is let go keeps what its page has shown: its master's.
void Variety::recount_prices() const
{
    MMD* const record = own_.record;
    const Record master = linked(dbcur, before_, rv::master);
    // A former substitute showed its master's prices, so these are converted from the master's
    // measure, not from its own.
    MMD* const before = master ? master.get() : before_.get();
    if (!before || !counts_otherwise(before, record)) return;
    each_price(record, [&](int field, u16 line) {
        const UnitPrice price = recounted(dbcur, field, line, before, record);
        if (price != UnitPrice(s8btd(fdget(record, field, line))))
            fdput(record, field, line, price ? std::to_string(price).c_str() : "");
    });
    recount_breaks(dbcur, before, record);
}

// What is on hand follows from the lots. Only of seed that stands in none it can be typed, and what that costs.
void Variety::write_stock()
{
    MMD* const record = own_.record;
    const uchar letter = text_of(at_unit)[0];
    // Comes first, as the comparisons below read the new unit from the record.
    fixput<u16>(record, rv::unit, unit_word(letter));
    if (before_ && !rlget(before_, rv::master, 1) && counts_otherwise(before_, record))
        recount_variety(dbcur, before_, record);
    if (rlget(record, rv::master, 1)) return;
    const auto cost_of = [](MMD* variety) { return UnitPrice(s8btd(fdget(variety, rv::unit_cost, 1))); };
    // Asked before recount_prices: a cost that was merely converted, from 2.20 a pound to 110.00 a
    // bag, isn't a new one. The cost itself is read afterwards, so that it fits the new measure.
    const bool has_new_cost = cost_of(record) != (before_ ? cost_of(before_) : UnitPrice(0));
    recount_prices();
    const UnitPrice cost = cost_of(record);  // also of what is typed on hand
    if (own_.typed_on[at_on_hand] && may_type_on_hand(record)) put_on_hand(dbcur, record, s8btd(text_of(at_on_hand)));
    if (has_new_cost && !has_lots(dbcur, own_.address)) put_cost(dbcur, record, 0, cost);
}

// Keeps two codes in step with the fields they follow, ALI with the master and GMO with the trait.
// The other codes stay as they were typed.
static void write_codes(MMD* record)
{
    uchar codes[500];
    cpn(fdget(record, rv::codes, 1), codes, 499);
    const auto mark = [&codes](const char* code, bool on) {
        if (on)
            SetFlagString(codes, 499, code);
        else
            ClearFlagString(codes, code);
    };
    mark("ALI", rlget(record, rv::master, 1) != 0);
    mark("GMO", *fdget(record, rv::trait, 0) != 0);
    fdputf(record, rv::codes, 1, codes);
}

// The order counts: write_stock puts the new unit into the record, and documents_to_recount
// compares that with before_. The first step that fails gives false, and the rest is left undone.
bool Variety::write_own()
{
    write_codes(own_.record);
    store_accounts();
    write_stock();
    const std::set<DMA> documents = documents_to_recount(before_, own_.record);
    if (!documents.empty() && !seed::recount_moves(dbcur, documents, {own_.address}, measure_in(before_), own_.record))
        return false;
    return write_master() && (!own_.sweeps || sweep());
}

bool Variety::sweep()
{
    // The addresses are gathered before the loop, so taking lines off the list below doesn't
    // disturb it. They are looked up anew, as lots may have filled since the question.
    for (const DMA address : empty_lots()) {
        const Record lot(rcredlf(dbcur, address, gbl->lotfile[dbcur]));
        if (!lot) continue;  // deleted since
        uchar codes[500];
        cpn(fdget(lot, rl::codes, 1), codes, 499);
        SetFlagString(codes, 499, "DRM");
        fdputf(lot, rl::codes, 1, codes);
        if (!rcwrt(dbcur, lot)) return false;
        // From the last line down, so that a removed line doesn't shift those still to come.
        for (u16 line = rllin(own_.record, rv::lots); line; --line)
            if (rlget(own_.record, rv::lots, line) == address) rldel(own_.record, rv::lots, line);
    }
    return true;
}

}  // namespace varietybook
