// Seed as it is bought: units, packages, costs and what is alive in it.
#include "bought_seed.h"
#include <cmath>
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../goods.h"
#include "remeasured.h"
#include "seed_lines.h"
#include "seed_orders.h"
#include "rec/lot.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;
using trade::quantity_in;
using trade::quantity_text;
namespace po = rec::seed_po;

// A column that the screen does not have counts as empty, so callers can ask about optional
// columns such as the live mark without testing on_screen first.
static bool is_empty(u16 prompt, u16 line) { return !on_screen(prompt) || is_blank(text_of(prompt, line)); }

// ---- What one costs

Measure BoughtSeed::measure_on(u16 line) const
{
    // Reads what stands on the screen at this moment. Whoever needs the former measure must take
    // it before unit or package is overwritten, as describe and take_open_line do.
    return measure_in(nullptr, seed_columns().unit, seed_columns().package, line);
}

Measure BoughtSeed::quantity_measure(u16 line) const
{
    Measure in = measure_on(line);
    in.counts_live = !is_empty(seed_columns().live_mark, line);
    if (on_screen(seed_columns().live_factor)) in.live = s8btd(text_of(seed_columns().live_factor, line));
    return in;
}

// Asks one source after the other until one gives a cost: the standard cost of the lot, what was
// paid for the lot, then cost_of_others. The first two need a lot that can be read. 0 means that
// none of them knew a cost.
UnitPrice BoughtSeed::usual_cost(const Seed& seed, const Measure& wanted) const
{
    const Record lot(rcredf(m_.dbcur, seed.lot, rec::lot::file));
    UnitPrice cost = 0;
    // A standard cost is held per stock unit of the variety and becomes a whole number of
    // ten-thousandths: 0.3275 turns into 3275. If it cannot be converted to the wanted measure,
    // cost stays 0 and the next source is asked.
    if (double standard = 0; lot && GetStandardCost(seed.variety, seed.lot, &standard))
        cost = cost_in(seed, UnitPrice(std::llround(standard * 10000)), measure_of({seed.variety, 0}), wanted)
                   .value_or(cost);
    // If the document on the screen is filed and brought this lot itself, its own moves are handed
    // to cost_without, so that its own price is not taken for the usual one.
    const std::vector<SeedMove> own = filed_moves();
    const bool has_brought_it = std::ranges::count(own, seed.lot, [](const SeedMove& move) { return move.seed.lot; });
    if (lot && !cost)
        cost = has_brought_it ? cost_without(m_.dbcur, own, seed, wanted) : cost_paid(m_.dbcur, seed, wanted);
    return cost ? cost : cost_of_others(m_.dbcur, seed, wanted);
}

// Expects the price on the screen to be still for one in the former measure, though unit and
// package may already show the new one. That is why both measures are passed in and not read from
// the line.
void BoughtSeed::convert_cost(u16 line, const Measure& from, const Measure& to)
{
    const UnitPrice cost = price_at(seed_columns().price, line);
    const Seed seed = linked_seed(seed_columns().seed, line);
    const Remeasured price = Remeasured::price(seed, seed_columns().price, line, cost, from);
    // This must be known before show_cost writes the column. A proposed price that still equals
    // the usual cost is looked up anew in the new measure, not converted, so it carries no
    // rounding. Any other price is worked out by Remeasured, which also notes it for the next
    // change of measure.
    const bool is_proposed = was_proposed(seed_columns().price, line),
               is_usual = is_proposed && !price.was_converted() && cost == usual_cost(seed, from);
    if (cost && seed.variety) show_cost(line, is_usual ? usual_cost(seed, to) : UnitPrice(price.in_or_as_shown(to)));
    if (is_proposed) note_proposed(seed_columns().price, line);
    if (!is_usual) price.note();
}

// ---- What a line gets from its seed

bool BoughtSeed::has_usual_price(const Seed& seed, u16 line) const
{
    const UnitPrice price = price_at(seed_columns().price, line);
    return is_proposal(seed_columns().price, line, price == usual_cost(seed, measure_on(line)));
}

// A typed price survives a change to another lot of the same variety, but not a change to another
// variety. Where no seed stood before, the price counts as belonging to the new one, so it may be
// typed first and the seed named later.
void BoughtSeed::leave_price(const Seed& before, const Seed& now, u16 line)
{
    const bool is_its = !before.variety || is_same_variety(m_.dbcur, before.variety, now.variety);
    if (!is_its || was_proposed(seed_columns().price, line)) set_line(seed_columns().price, line, "");
}

// Overwrites whatever price stands there, so the caller has to see to it that the line has none.
// Without a cost the line is left alone, unless a lot is named: then 0 is shown and noted as
// proposed.
void BoughtSeed::propose_price(const Seed& seed, u16 line)
{
    const UnitPrice cost = usual_cost(seed, measure_on(line));
    if (!cost && !seed.lot) return;
    show_cost(line, cost);
    note_proposed(seed_columns().price, line);
}

// The usual price must be given for one in the measure of the line. If it is 0 there is nothing to
// compare with and no price is refused. In bags a price is compared in both directions, in other
// units only when it is above the usual one.
bool BoughtSeed::refuses_strange_price(u16 line, UnitPrice usual) const
{
    const u16 column = seed_columns().price;
    const uchar unit = measure_on(line).unit;
    return usual && (is_in_bags(unit) || price_at(column, line) > usual) &&
           refuses_price(m_, column, line, usual, unit);
}

static std::string usual_unit(u16 dbcur, const Seed& seed)
{
    return stocked_variety(dbcur, seed.variety) ? std::string(1, char(measure_of(seed).unit)) : "";
}

// Who says none counts as it is kept in stock, as he does who sells it.
void BoughtSeed::propose_unit(const Seed& seed, u16 line)
{
    if (!is_empty(seed_columns().unit, line)) return;
    const uchar agreed = seed.variety ? unit_agreed(seed, line) : uchar(0);
    const std::string unit = agreed ? std::string(1, char(agreed)) : usual_unit(m_.dbcur, seed);
    propose(seed_columns().unit, line, unit.c_str());
}

// Screens without a column for the place have both in one: "50LB:SOUTH".
Packed BoughtSeed::packed_on(u16 line) const
{
    Packed packed = parted(text_in(nullptr, seed_columns().package, line));
    if (on_screen(seed_columns().place)) packed.place = text_in(nullptr, seed_columns().place, line);
    return packed;
}

// The counterpart of packed_on: whatever is written here must come back from there in the same two
// parts. With a column for the place an empty place clears that column; without one it leaves no
// colon behind, so "50LB" stays "50LB".
void BoughtSeed::show_packed(const Packed& packed, u16 line)
{
    const auto& [package, place] = packed;
    const bool has_column = on_screen(seed_columns().place);
    if (has_column) set_line(seed_columns().place, line, place.c_str());
    set_line(seed_columns().package, line, (has_column || place.empty() ? package : package + ":" + place).c_str());
}

// The price of a bag that stays is for one of the size that stands beside it, unless that was the size of other seed.
void BoughtSeed::forget_package(u16 line, bool is_others)
{
    const uchar unit = measure_on(line).unit;
    if (is_others || !is_in_bags(unit) || is_empty(seed_columns().price, line))
        show_packed({"", packed_on(line).place}, line);
}

// Where it goes stays, unless only the former lot has said so.
void BoughtSeed::forget_place(const Seed& before, bool is_its, u16 line)
{
    const Packed packed = packed_on(line);
    // Without a column of its own the place stands in the package column, so it is that column's
    // mark that tells whether the place was only proposed.
    const u16 column = on_screen(seed_columns().place) ? seed_columns().place : seed_columns().package;
    const bool is_usual = packed.place == usual_place(m_.dbcur, before.lot);
    if (!is_its || is_proposal(column, line, is_usual)) show_packed({packed.package, ""}, line);
}

// Fills only what is empty, so whatever belonged to former seed must be cleared before the call.
// Nothing is filled for a variety that cannot be read or is not stocked. The package is the one
// passed in, else that of the lot, else the usual one.
void BoughtSeed::fill(const Seed& seed, const std::string& package, u16 line)
{
    const Record variety(rcredf(m_.dbcur, seed.variety, rec::variety::file)),
        stocked = stocked_variety(m_.dbcur, seed.variety), lot(rcredf(m_.dbcur, seed.lot, rec::lot::file));
    if (!variety || !stocked) return;
    if (is_empty(seed_columns().words, line))
        set_line(seed_columns().words, line, described(m_.dbcur, variety).c_str());
    propose_unit(seed, line);
    const Packed packed = parted(package.empty() ? package_of(m_.dbcur, lot) : package);
    Packed now = packed_on(line);
    if (now.package.empty()) now.package = packed.package.empty() ? usual_package(m_.dbcur, seed) : packed.package;
    // The place of the lot is proposed only where it has its own column.
    if (now.place.empty() && on_screen(seed_columns().place)) now.place = packed.place;
    show_packed(now, line);
    propose_live_factor(line);
}

// Somebody had typed it in another measure.
bool BoughtSeed::was_converted(const Seed& seed, const Measure& now, u16 line) const
{
    const u16 price = seed_columns().price;
    return Remeasured::price(seed, price, line, price_at(price, line), now).was_converted() ||
           std::ranges::any_of(seed_columns().quantities, [&](u16 column) {
               return Remeasured::quantity(seed, column, line, quantity_in(text_of(column, line)), now).was_converted();
           });
}

// Ten bags stay as much seed, and are not ten pounds where the other lot is counted in pounds. Its bags may be others,
// unless somebody has said in which ones they came.
bool BoughtSeed::recount(const Seed& was, const Seed& seed, const Measure& before, u16 line, bool has_bags)
{
    // Here unit and package on the screen are already the new ones, while quantities and price
    // still count in the former measure. The factor for one piece decides: nothing happens if no
    // seed stood there before, if there is no way from one measure to the other, or if the unit is
    // the same, unless the bags count and differ in size.
    const Measure now = measure_on(line);
    const std::optional<i64> one = converted(seed, one_piece, before, now);
    if (!before.unit || !one || (now.unit == before.unit && (!has_bags || *one == one_piece))) return false;
    // What thousands of seeds weigh says nothing of others: as many were meant, unless that is what pounds had become.
    const bool is_other = !is_same_variety(m_.dbcur, was.variety, seed.variety);
    // Counted in seeds, the factor hangs on the variety. If it differs between the two, the number
    // is left as it stands, unless it had been converted from another measure: then what was typed
    // there is still known and can be counted anew.
    if (is_other && counts_seeds(before.unit) && converted(was, one_piece, before, now) != one &&
        !was_converted(was, before, line))
        return false;
    for (const u16 column : seed_columns().quantities) {
        if (is_empty(column, line)) continue;
        const i64 shown = quantity_in(text_of(column, line));
        // Remeasured starts from what was first typed, so going to another unit and back does not
        // pile up roundings. If it has nothing to offer, the shown number is converted; that
        // cannot fail here, since the same conversion has just given a value for one piece.
        const Remeasured said = Remeasured::quantity(was, column, line, shown, before);
        put_counted(column, line, said.of(seed, now).value_or(*converted(seed, shown, before, now)));
        said.note();
    }
    convert_cost(line, before, now);
    return true;
}

// Works in three steps: clear what only the former seed had brought, let fill put in what the new
// seed brings, then let recount convert the numbers from the former measure to the one that stands
// there now.
bool BoughtSeed::describe(const Seed& before, const Seed& now, const std::string& package, u16 line, bool is_ordered)
{
    // Must be read before the columns below are cleared, or the measure from which to convert
    // would be lost.
    const Measure counted_in = before.variety ? measure_on(line) : Measure();  // else he counts what he names now
    const bool other = now.variety != before.variety;
    if (other) set_line(seed_columns().words, line, "");
    if (other || now.lot != before.lot) {
        const u16 bags = seed_columns().package;
        const bool is_its = !before.variety || is_same_variety(m_.dbcur, before.variety, now.variety),
                   has_usual_bags = packed_on(line).package == usual_package(m_.dbcur, before),
                   are_proposed = is_proposal(bags, line, has_usual_bags);
        if (!is_its || are_proposed) forget_package(line, !is_its && are_proposed && !is_ordered);
        forget_place(before, is_its, line);
        // The unit is cleared after forget_package, which still reads it to learn whether the line
        // is counted in bags.
        const bool is_usual =
            before.variety && text_in(nullptr, seed_columns().unit, line) == usual_unit(m_.dbcur, before);
        if (!is_ordered && is_proposal(seed_columns().unit, line, is_usual)) set_line(seed_columns().unit, line, "");
    }
    fill(now, package, line);
    return recount(before, now, counted_in, line);
}

void BoughtSeed::show_packages(MMD* document, int field)
{
    for (u16 line = 1; line <= fdlin(document, field); ++line)
        show_packed(parted(text_in(document, field, line)), line);
}

// Joins package and place into the form that show_packages takes apart: "50LB" and "SOUTH" are
// filed as "50LB:SOUTH", a place without a package as ":SOUTH".
void BoughtSeed::store_packages(MMD* document, int field, u16 lines) const
{
    fdput(document, field, 0, "");
    for (u16 line = 1; line <= lines; ++line) {
        const std::string place = on_screen(seed_columns().place) ? text_in(nullptr, seed_columns().place, line) : "";
        const std::string package = text_in(nullptr, seed_columns().package, line) + (place.empty() ? "" : ":" + place);
        if (!package.empty()) fdput(document, field, line, package.c_str());
    }
}

// ---- From orders and contracts

DMA BoughtSeed::choose_open(DMA vendor, const char* price, const std::function<bool(MMD*)>& is_wanted, bool& any)
{
    const u16 dbcur = m_.dbcur;
    PickList list(
        m_.pws,
        {{"Order", COL_ID, 90}, {"Quantity", COL_TEXT, 90}, {"Description", COL_TEXT, 190}, {price, COL_TEXT, 90}});
    std::vector<DMA> orders;  // row by row: a list keeps one row for each value
    reset_ctrlc();
    constexpr u16 open = 0;
    // Each order gives one row for each line that is still open. An interrupt or an early choice
    // only ends the reading: what has been listed until then can still be chosen.
    for (Walk his(dbcur, gbl->poix2[dbcur], vendor, open); const DMA address : his) {
        if (ctrlc() || list.user_is_done()) break;
        const Record order(rcredf(dbcur, address, po::file));
        if (!order || !is_wanted(order)) continue;
        // Null until the first open line of an order is listed. That row shows the number, the
        // following ones a ditto mark.
        const char* number = nullptr;
        const bool is_contract = CheckFlagString(fdget(order, po::codes, 1), "5");
        const std::string first = text_in(order, po::number) + (is_contract ? " [Cnt]" : "");
        for (u16 line = 1; line <= fdlin(order, po::open_quantity); ++line) {
            const uchar* const quantity = fdget(order, po::open_quantity, line);
            if (is_blank(quantity) || quantity_in(quantity) <= 0 ||
                CheckFlagString(fdget(order, po::line_codes, line), "C"))
                continue;
            const std::string cost = quantity_text(filed_price(fdget(order, po::unit_cost, line)));
            const std::string open_now = text_in(order, po::open_quantity, line) + " " + text_in(order, po::unit, line);
            // Pushed before the row is added, so rows count from 1 and row n belongs to orders[n -
            // 1]. A choice of 0 stays free for none.
            orders.push_back(address);
            list.add(orders.size(), {number ? number : first.c_str(), open_now.c_str(),
                                     text_in(order, po::description, line).c_str(), cost.c_str()});
            number = "\" \"";
        }
    }
    any = !list.empty();
    const DMA row = list.empty() ? 0 : list.choice();
    return row ? orders[row - 1] : 0;
}

std::vector<u16> BoughtSeed::open_lines_for(MMD* order, u16 line) const
{
    const Seed wanted = linked_seed(seed_columns().seed, line);
    // A package that was merely proposed must not narrow the search, so it counts only with a lot
    // or when it was typed.
    const bool has_bags = wanted.lot || was_typed(seed_columns().package, line);
    return lines_for(m_.dbcur, order, wanted, Lines::open, has_bags ? measure_on(line) : Measure());
}

std::string BoughtSeed::open_on(MMD* order, u16 from) const { return text_in(order, po::open_quantity, from); }

// Several prices come to the same in bulk. People agree on the roundest: 1.25, not 1.2501.
static i64 live_price(i64 bulk, i64 factor)
{
    // Undoes share(price, factor, 10000), so the factor must not be 0. From the coarsest step down
    // it takes the first round price that comes to the same in bulk. With bulk 4166 and factor
    // 3333 the nearest is 12499; 10000 and 12000 come to other amounts, but 12500 gives 4166 again
    // and is returned.
    const i64 nearest = share(bulk, 10000, factor);
    for (const i64 step : {10000, 1000, 100, 10})
        if (const i64 round = share(nearest, 1, step) * step; share(round, factor, 10000) == bulk) return round;
    return nearest;
}

// What was counted or agreed on before somebody names its order is what came.
void BoughtSeed::take_open_line(MMD* order, u16 from, u16 line)
{
    const auto take = [&](u16 column, int field) { set_line(column, line, text_in(order, field, from).c_str()); };
    // Settled is what was typed now, or what a filed document holds and nobody had merely
    // proposed. These answers and the former measure are taken first, because the steps below
    // overwrite the columns they come from.
    const auto is_settled = [&](u16 column) {
        const bool is_filed = m_.block.record && !was_proposed(column, line);
        return was_typed(column, line) || (is_filed && !is_empty(column, line));
    };
    const Measure before = measure_on(line);
    const bool is_counted = std::ranges::any_of(seed_columns().quantities, is_settled),
               has_price = is_settled(seed_columns().price), has_bags = is_settled(seed_columns().package);
    const bool has_place = on_screen(seed_columns().place) && (has_bags || is_settled(seed_columns().place));
    const std::string place = has_place ? text_in(nullptr, seed_columns().place, line) : "";
    const bool has_lot = linked_seed(seed_columns().seed, line).lot;  // then they came in its bags
    // Quantities and price go back to bulk while the old factor still stands there. With the mark
    // and factor of the order they are counted alive again further down.
    show_pure_live(line, false);
    take(seed_columns().unit, po::unit);
    const Measure as_ordered = order_measure(order, from);
    if (is_empty(seed_columns().unit, line) && rlget(order, po::variety, from))  // what came would count as in stock
        set_line(seed_columns().unit, line, std::string(1, char(as_ordered.unit)).c_str());
    take(seed_columns().words, po::description);
    show_packed({}, line);  // nobody has typed what the order says
    show_packed(parted(text_in(order, po::package, from)), line);
    if (!place.empty()) set_line(seed_columns().place, line, place.c_str());
    if (const Record variety = linked(m_.dbcur, order, po::variety, from)) {
        const Seed came = linked_seed(seed_columns().seed, line);
        const bool is_its = is_same_variety(m_.dbcur, came.variety, variety->MMD_RCD->RCD_mlDMA);
        const DMA ordered = rlget(order, po::lot, from);
        // The lot on the line is kept only if it is of the ordered variety, and then if the order
        // names no lot or somebody has settled on this one. Otherwise the lot of the order
        // replaces it, or the line is left with the variety alone.
        const bool stays = is_its && came.lot && (!ordered || is_settled(seed_columns().seed));
        const Record lot(rcredf(m_.dbcur, stays ? came.lot : ordered, rec::lot::file));
        const std::string text = text_in(variety, rec::variety::number) + (lot ? "." + text_in(lot, 1) : "");
        set_link(seed_columns().seed, line, text.c_str(), variety->MMD_RCD->RCD_mlDMA);
        rlput(nullptr, u16(seed_columns().seed + 1), line, lot ? lot->MMD_RCD->RCD_mlDMA : 0);
    }
    const Seed seed = linked_seed(seed_columns().seed, line);
    // The seed is the same on both sides; only the measure has changed to that of the order. Known
    // bags make a difference in size count even if the unit is the same.
    recount(seed, seed, before, line, has_bags || has_lot);
    if (on_screen(seed_columns().live_mark)) {
        // The factor of the order holds only for the lot it names. For another lot the column is
        // emptied, so that propose_live_factor can fetch the factor of the lot that came.
        const bool is_its_lot = rlget(order, po::lot, from) == linked_seed(seed_columns().seed, line).lot;
        set_line(seed_columns().live_mark, line, is_blank(fdget(order, po::pls_mark, from)) ? "" : seed::check_mark);
        if (on_screen(seed_columns().live_factor))
            set_line(seed_columns().live_factor, line, is_its_lot ? text_in(order, po::pls_factor, from).c_str() : "");
        propose_live_factor(line);
        show_pure_live(line, true);
    }
    const i64 live = as_ordered.counts_live ? 0 : pure_live(line);  // what the order says is in bulk
    if (!is_counted) {
        const std::string bulk = open_on(order, from),
                          open = live ? quantity_text(share(quantity_in(ctext(bulk.c_str())), live, 10000)) : bulk;
        for (const u16 quantity : seed_columns().quantities) {
            set_line(quantity, line, open.c_str());
            note_proposed(quantity, line);
        }
    }
    if (const uchar* const cost = fdget(order, po::unit_cost, from); !is_blank(cost) && !has_price) {
        const UnitPrice agreed = filed_price(cost);  // for what is alive, whichever lot comes
        // The factor of the order comes first, not that of the lot that came. If 2.00 was agreed
        // for live seed at 9602, 1.9204 is filed; divided by 9602 it is 2.00 again, while the 7960
        // of another lot would make it about 2.41.
        put_exact_price(seed_columns().price, line,
                        live ? UnitPrice(live_price(agreed, as_ordered.live ? as_ordered.live : live)) : agreed);
        forget_who_said(seed_columns().price, line);
        StoreBasePromptThenExchange(m_.dbcur, dttos(text_of(m_.pmt.p_DT)), seed_columns().price, line);
    }
}

// ---- Units and packages

// A digit stands for a unit that the company has named: so many in a package.
bool BoughtSeed::is_user_unit(std::string& package)
{
    // The caller has made sure that the unit is a digit, which serves as index here. A definition
    // is fetched under a key such as "UOM3" and then kept in user_units_. On failure the package
    // is emptied and the cursor goes back to the field.
    const std::string typed(ctext(m_.pws->G_kout).line());
    const bool is_one = typed.size() == 1;
    uchar* const text = user_units_[is_one ? typed[0] - '0' : 0];
    if (is_one && !text[0]) get_pref(m_.block.company_defaults, -1, ("UOM" + typed).c_str(), text, 99);
    package = is_one ? reinterpret_cast<char*>(text) : "";
    if (!package.empty()) return true;
    message(MSGF_ATTENTION | MSGF_TIMED, is_one ? "No definition for that unit of measure" : "Use 0 through 9");
    go_to(m_.pws, m_.pws->G_prompt, m_.pws->G_fldlin);
    return false;
}

// Who only goes through the packages, or says in which ones its pounds came, leaves the line as it is.
void BoughtSeed::count_in(u16 line, const Measure& before, const Measure& now)
{
    const Seed seed = linked_seed(seed_columns().seed, line);
    // Only a known factor of exactly one ends it here. Where no conversion is possible the line
    // still goes on to follow_measure.
    if (converted(seed, one_piece, before, now) == one_piece) return;
    follow_measure(m_, seed, seed_columns().quantities, line, is_of_order(line), before, now);
    convert_cost(line, before, now);
    follow_worth(line);
    show_total();
}

void BoughtSeed::enter_unit()
{
    PWS* const pws = m_.pws;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE || is_looked_for(m_) || change_refused(m_)) return;
    // Proposed before the measure is read, so a unit that was wiped out is counted as the one that
    // takes its place.
    if (column == seed_columns().unit) propose_unit(linked_seed(seed_columns().seed, line), line);
    const Measure now = measure_on(line);
    const std::string before(ctext(pws->G_old_kout).line());
    if (column == seed_columns().package) {
        if (!takes_package(pws, linked_seed(seed_columns().seed, line))) return;
        std::string package = now.package;
        // Without a colon this is the length of the text, so nothing is cut off. Otherwise what
        // follows the colon moves to the place column, and only the package before it goes into
        // the measure.
        const size_t colon = std::min(package.find(':'), package.size());
        if (colon < package.size() && on_screen(seed_columns().place)) {
            set_line(seed_columns().place, line, package.substr(colon + 1).c_str());
            package.resize(colon);
            set_line(seed_columns().package, line, package.c_str());
        }
        return count_in(line, {now.unit, before}, {now.unit, package});
    }
    if (!std::isdigit(now.unit) &&
        !takes_unit(pws, linked_seed(seed_columns().seed, line), seed_columns().price, now.package))
        return;
    Measure to = measure_on(line);
    if (std::isdigit(now.unit)) {
        // An undefined digit must not stay as a unit, so the former one is put back. A defined one
        // turns into unit E with the package that it stands for.
        if (!is_user_unit(to.package)) return set_line(column, line, before.c_str());
        to.unit = 'E';
        set_line(seed_columns().unit, line, "E");
        set_line(seed_columns().package, line, to.package.c_str());
    }
    // A line that had no unit was counted as L.
    const uchar from = before.empty() ? uchar('L') : uchar(std::toupper(uchar(before[0])));
    if (from != to.unit) count_in(line, {from, now.package}, to);
}

void BoughtSeed::enter_weight()
{
    constexpr u16 scale_key = 19;
    PWS* const pws = m_.pws;
    if (pws->G_lastkey != scale_key) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    uchar value[12] = "", unit[12] = "";
    get_weight(value, unit);
    if (is_blank(value)) return go_to(pws, column, line);
    const uchar from = is_blank(unit) ? uchar('L') : unit[0], typed = text_of(seed_columns().unit, line)[0];
    const i64 weight = quantity_in(value);
    const Seed seed = linked_seed(seed_columns().seed, line);
    const std::string package = text_in(nullptr, seed_columns().package, line);
    // The weight can be turned into the unit of the line only if that unit and the seed are known.
    // Otherwise it is entered as weighed, and the unit is set to that of the scale so that number
    // and unit agree.
    const std::optional<i64> wanted =
        is_blank(&typed) || !seed.variety ? std::nullopt : converted(seed, weight, {from, package}, {typed, package});
    const std::string text = quantity_text(wanted.value_or(weight));
    cpn(text.c_str(), pws->G_kout, 2049);
    set_line(column, line, text.c_str());
    if (!wanted) set_line(seed_columns().unit, line, std::string(1, char(from)).c_str());  // as the scale says it
    pws->G_control |= GC_CHANGED | GC_STAY;
}

// ---- Pure live seed: lines are filed in bulk and shown as they are priced

i64 BoughtSeed::pure_live(u16 line) const
{
    // The column after the seed holds the link to the lot. Without a lot, a mark or a factor this
    // is 0, and callers may divide by whatever else they get.
    if (is_empty(seed_columns().live_mark, line) || !rlget(nullptr, u16(seed_columns().seed + 1), line)) return 0;
    return s8btd(text_of(seed_columns().live_factor, line));
}

void BoughtSeed::show_pure_live(u16 line, bool on)
{
    if (const i64 factor = pure_live(line)) count_alive(line, factor, on);
}

void BoughtSeed::count_alive(u16 line, i64 factor, bool on)
{
    // Quantity and price move against each other, so the line comes to the same but for rounding:
    // at 9602, 100 bags at 1.9204 become 96.02 at 2.00. It does not look at the state of the line;
    // counting alive twice would apply the factor twice.
    const i64 times = on ? factor : 10000, by = on ? 10000 : factor;
    for (const u16 column : seed_columns().quantities)
        if (!is_blank(text_of(column, line)))
            put_counted(column, line, share(quantity_in(text_of(column, line)), times, by));
    if (is_blank(text_of(seed_columns().price, line))) return;
    const i64 price = price_at(seed_columns().price, line);
    show_cost(line, UnitPrice(on ? live_price(price, factor) : share(price, factor, 10000)));
}

bool BoughtSeed::follow_live_factor(const Seed& before, const Seed& now, u16 line)
{
    const u16 column = seed_columns().live_factor, mark = seed_columns().live_mark;
    if (!on_screen(column)) return false;
    // The column still shows the factor of the former lot, so it is overwritten only at the end.
    const i64 was = s8btd(text_of(column, line)), is = pure_live_of(now.lot);
    if (!before.lot || stays_live(line)) note_proposed(mark, line);
    const bool differs = was != is && !is_empty(mark, line) && !was_proposed(mark, line);
    const bool is_agreed_alive = was && is && !is_empty(seed_columns().price, line);
    const UnitPrice agreed = price_at(seed_columns().price, line);
    // Goes through bulk: 96.02 becomes 100 with the former factor, then 79.60 with 7960. The price
    // would move the other way, so the agreed one is put back when both lots were tested. If only
    // one was, the converted price stays and the line comes to as much as before.
    if (differs && was) count_alive(line, was, false);
    if (differs && is) count_alive(line, is, true);
    if (differs && is_agreed_alive) show_cost(line, agreed);
    set_line(column, line, is ? std::to_string(is).c_str() : "");
    return differs && !is_agreed_alive;
}

void BoughtSeed::propose_live_factor(u16 line)
{
    // Never replaces a factor. Whoever wants that of another lot has to empty the column first.
    if (!on_screen(seed_columns().live_factor) || !is_empty(seed_columns().live_factor, line)) return;
    if (const i64 factor = pure_live_of(rlget(nullptr, u16(seed_columns().seed + 1), line)))
        set_line(seed_columns().live_factor, line, std::to_string(factor).c_str());
}

void BoughtSeed::show_filed_live(u16 line)
{
    if (is_empty(seed_columns().live_mark, line)) return;
    // A dot marks a line that was filed as priced. Its numbers are already those to show, and
    // counting them alive would reduce them once more. On the screen both kinds get the same mark.
    const bool as_priced = text_of(seed_columns().live_mark, line)[0] == '.';
    set_line(seed_columns().live_mark, line, seed::check_mark);
    if (!as_priced) show_pure_live(line, true);
}

void BoughtSeed::store_bulk(MMD* document, MMD* before, u16 last_line) const
{
    for (u16 line = 1; line <= last_line; ++line) {
        // Lines that are not priced by live seed, or stay as shown, keep what the document already
        // holds.
        const i64 factor = stays_live(line) ? 0 : pure_live(line);
        if (!factor) continue;
        for (size_t i = 0; i < seed_columns().quantities.size(); ++i) {
            const int field = seed_columns().quantity_at[i];
            if (text_in(document, field, line).empty()) continue;
            const i64 quantity = quantity_in(text_of(seed_columns().quantities[i], line));
            // At factor 9300 a filed 7 is shown as 7, since 6.51 is rounded up. Dividing gives
            // 7.53 and would file 8, so the filed number is kept as long as it still leads to the
            // one on the screen.
            i64 bulk = share(quantity, 10000, factor);
            // Rounded there and back it would grow by each filing.
            if (before)
                if (const i64 filed = quantity_in(fdget(before, field, line)); share(filed, factor, 10000) == quantity)
                    bulk = filed;
            fdput(document, field, line, quantity_text(bulk).c_str());
        }
        if (is_empty(seed_columns().price, line)) continue;
        // The opposite of live_price: 2.00 at 9602 is filed as 19204, a whole number of
        // ten-thousandths.
        const i64 price = share(price_at(seed_columns().price, line), factor, 10000);
        fdput(document, seed_columns().price_at, line, std::to_string(price).c_str());
    }
}

}  // namespace seed
