// Selling seed.
#include "sold_seed.h"
#include "varieties.h"
#include <numeric>
#include <ranges>
#include <set>
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "loads.h"
#include "picklist.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/seed_po.h"
#include "rec/seed_si.h"
#include "rec/seed_so.h"
#include "rec/variety.h"
#include "walk.h"

namespace seed
{

using namespace document;
namespace so = rec::seed_so;
using trade::quantity_in;
using trade::quantity_text;

static Record variety_of(u16 dbcur, DMA variety) { return Record(rcredf(dbcur, variety, gbl->invfile[dbcur])); }
static Record lot_of(u16 dbcur, DMA lot) { return Record(rcredf(dbcur, lot, gbl->lotfile[dbcur])); }

i64 cost_of(const SeedMove& sold) { return -std::accumulate(sold.done.worth.begin(), sold.done.worth.end(), i64(0)); }

std::string seed_text(u16 dbcur, const Seed& seed)
{
    const Record variety = variety_of(dbcur, seed.variety), lot = lot_of(dbcur, seed.lot);
    const std::string text = variety ? text_in(variety, rec::variety::number) : "";
    return lot ? text + "." + text_in(lot, rec::lot::number) : text;
}

std::string words_for(u16 dbcur, const Seed& seed)
{
    const Record variety = variety_of(dbcur, seed.variety);
    if (!variety) return "";
    const std::string name = text_in(variety, rec::variety::name), kind = text_in(variety, rec::variety::kind);
    return name + (name.empty() || kind.empty() ? "" : ", ") + kind;
}

bool lacks_lot(u16 dbcur, const Seed& seed)
{
    const Record variety = seed.lot ? Record() : stocked_variety(dbcur, seed.variety);
    return variety && !CheckFlagString(fdget(variety, rec::variety::codes, 1), "NSD,NDP") &&
           rllin(variety, rec::variety::lots);
}

// ---- Prices

namespace
{

struct PriceTable {
    MMD* record;
    int price, level, from, unit;
    Measure own;            // of prices that say no unit; and how large a bag is where they say "U"
    MMD* master = nullptr;  // whose columns a sub-lot shares where it has none

    const uchar* at(int field, u16 line) const
    {
        return fdget(master && !*fdget(record, field, 0) ? master : record, field, line);
    }
    Measure measure(u16 line) const { return priced_in(own, std::string(ctext(at(unit, line)).line())); }
};

struct Sold {
    Seed seed;
    i64 quantity;
    Measure in;
};

bool has_level(const PriceTable& table, ctext level)
{
    for (u16 line = 1; table.record && line <= fdlin(table.record, table.price); ++line)
        if (!is_blank(table.at(table.level, line)) && !cmpb(table.at(table.level, line), level)) return true;
    return false;
}

// Of his level or of none, he has the line with the highest beginning that he reaches; where two begin alike, that of his
// level, and none that is for everybody and no cheaper than his own. Who buys small bags pays the price of small bags, if
// there is one, or that of so many pounds where it is less. 0: no line is for him.
u16 line_of_price(const PriceTable& table, ctext level, bool by_letter, const Sold& sold)
{
    struct Reached {
        i64 from;
        bool is_his, is_so_packed, is_weight;
        u16 line;
        __int128 costs;
    };
    std::vector<Reached> reached;
    for (u16 line = 1; line <= fdlin(table.record, table.price); ++line) {
        const uchar* const own = table.at(table.level, line);
        const bool is_for_all = is_blank(own) || own[0] == ' ';
        if (is_blank(fdget(table.record, table.price, line)) ||
            (!is_for_all && (by_letter ? own[0] != *level : cmpb(own, level) != 0)))
            continue;
        // From ten bags on is not from ten pounds on.
        const Measure in = table.measure(line);
        const i64 from = s8btd(table.at(table.from, line)) * one_piece;
        const std::optional<i64> bought = converted(sold.seed, sold.quantity, sold.in, in);
        if (!bought || from > *bought) continue;
        const bool is_so_packed = sold.in.unit && converted(sold.seed, one_piece, sold.in, in) == one_piece;
        reached.push_back({counted_in(sold.seed, from, in, sold.in), !is_for_all, is_so_packed,
                           in.unit != 'U' && in.unit != 'E', line,
                           __int128(s8btd(fdget(table.record, table.price, line))) * *bought});
    }
    for (const bool is_his : {false, true}) {
        const auto packed = std::ranges::max_element(reached, {}, [&](const Reached& one) {
            return one.is_his == is_his && one.is_so_packed ? one.from : i64(-1);
        });
        if (packed == reached.end() || packed->is_his != is_his || !packed->is_so_packed) continue;
        std::erase_if(reached, [&, costs = packed->costs](const Reached& one) {
            return one.is_his == is_his && !one.is_so_packed && (!one.is_weight || one.costs >= costs);
        });
    }
    const auto his = std::ranges::max_element(
        reached, {}, [](const Reached& one) { return std::tuple(one.is_his, one.from, one.is_so_packed); });
    if (his != reached.end() && his->is_his)
        std::erase_if(reached, [own = *his](const Reached& one) { return !one.is_his && one.costs >= own.costs; });
    const auto found = std::ranges::max_element(
        reached, {}, [](const Reached& one) { return std::tuple(one.from, one.is_his, one.is_so_packed); });
    return found != reached.end() ? found->line : u16(0);
}

}  // namespace

SeedPrice price_of(u16 dbcur, const Seed& seed, ctext level, i64 quantity, const Measure& in)
{
    const Record variety = stocked_variety(dbcur, seed.variety), lot = lot_of(dbcur, seed.lot),
                 master = lot ? lot_of(dbcur, rlget(lot, rec::lot::master, 1)) : Record();
    using namespace rec;
    const auto of_lot = [&seed](MMD* record, MMD* master_of_it) {
        return PriceTable{record,           lot::price,
                          lot::price_level, lot::price_break,
                          lot::price_unit,  record ? measure_of({seed.variety, record->MMD_RCD->RCD_mlDMA}) : Measure{},
                          master_of_it};
    };
    const PriceTable tables[] = {of_lot(lot, master),
                                 of_lot(master, nullptr),
                                 {variety, variety::price, variety::price_level, variety::price_break,
                                  variety::price_unit, measure_of({seed.variety, 0})}};
    const auto at = [](const PriceTable& table, u16 line) {
        return SeedPrice{UnitPrice(s8btd(fdget(table.record, table.price, line))), table.measure(line)};
    };
    // "D" stands for "DEALER" where nobody has named that.
    const bool by_letter = std::ranges::none_of(tables, [&](auto& table) { return has_level(table, level); });
    const Sold sold{seed, std::abs(quantity), in};
    for (const PriceTable& table : tables)
        if (const u16 line = table.record ? line_of_price(table, level, by_letter, sold) : u16(0); line)
            return at(table, line);
    // A level for which nobody has a price pays the first one, of the variety before that of the lot.
    for (const PriceTable& table : std::views::reverse(tables))
        for (u16 line = 1; table.record && line <= fdlin(table.record, table.price); ++line)
            if (!is_blank(fdget(table.record, table.price, line))) return at(table, line);
    return {};
}

// ---- Orders

// Lots and varieties, those of substitutes by their masters.
static std::set<std::pair<DMA, u16>> committed_by(u16 dbcur, MMD* order)
{
    std::set<std::pair<DMA, u16>> lists;
    for (u16 line = 1; line <= std::max(rllin(order, so::variety), rllin(order, so::lot)); ++line) {
        if (const DMA lot = rlget(order, so::lot, line)) lists.insert({lot, u16(rec::lot::committing)});
        const Record variety = variety_of(dbcur, rlget(order, so::variety, line));
        if (!variety) continue;
        const DMA master = rlget(variety, rec::variety::master, 1);
        lists.insert({master ? master : variety->MMD_RCD->RCD_mlDMA, u16(rec::variety::committing)});
    }
    return lists;
}

bool list_committed(u16 dbcur, MMD* order, bool stands)
{
    constexpr u16 ended = so::f_void | so::f_closed | so::f_quote;
    const bool listed = stands && !(fixget<u16>(order, so::status) & ended);
    for (const auto& [other, relation] : committed_by(dbcur, order))
        if (!list_in(dbcur, other, relation, order->MMD_RCD->RCD_mlDMA, listed)) return false;
    return true;
}

// What was ordered is billed in its words: where they are those of the variety, by its new name. Typed ones stay, and so
// do those of what has come, by which it finds its line again.
void follow_words(u16 dbcur, MMD* order, u16 line, DMA was)
{
    const bool is_sale = order->MMD_RCD->RCD_fl == so::file;
    const int words = is_sale ? so::description : rec::seed_po::description;
    const auto usual = [&](DMA variety) {
        return is_sale ? words_for(dbcur, {variety, 0})
                       : described(dbcur, Record(rcredf(dbcur, variety, rec::variety::file)));
    };
    const DMA is = rlget(order, is_sale ? so::variety : rec::seed_po::variety, line);
    const bool has_come = !is_sale && !is_blank(fdget(order, rec::seed_po::parted, line));
    if (was != is && !has_come && text_in(order, words, line) == usual(was))
        fdput(order, words, line, usual(is).c_str());
}

void follow_lots(u16 dbcur, MMD* order, u16 varieties, u16 lots)
{
    for (u16 line = 1; line <= rllin(order, lots); ++line) {
        const Record lot(rcredf(dbcur, rlget(order, lots, line), gbl->lotfile[dbcur]));
        const DMA variety = lot ? rlget(lot, rec::lot::variety, 1) : 0, was = rlget(order, varieties, line);
        if (!variety || master_of(dbcur, was) == variety) continue;
        rlput(order, varieties, line, variety);
        follow_words(dbcur, order, line, was);
    }
}

void touch_committed(Touched& t, u16 dbcur, DMA address)
{
    t.address(address);
    const Record order(address ? rcredf(dbcur, address, gbl->sofile[dbcur]) : nullptr);
    if (!order) return;
    for (const auto& [other, relation] : committed_by(dbcur, order)) t.address(other);
}

Measure ordered_in(MMD* order, u16 line)
{
    const std::string unit = text_in(order, so::unit, line);
    return {unit.empty() ? uchar(0) : uchar(unit[0]), text_in(order, so::package, line)};
}

// Seed that comes back on an invoice of the order is as if it had never gone: three bad bags, and three others in their
// place, leave as much open as before. What the order itself takes back is no less of what it sends, and neither is what
// comes back before anything has gone: he had that from elsewhere. Where all had gone that came back, it still had when
// the invoice is typed again on which it went.
static void set_off(u16 dbcur, MMD* order, std::vector<SeedMove>& shipped)
{
    std::vector<SeedMove> to_come_back;
    for (u16 at = 1; at <= fdlin(order, so::first_ordered); ++at)
        if (const i64 ordered = quantity_in(fdget(order, so::first_ordered, at)); ordered < 0)
            to_come_back.push_back({.seed = {rlget(order, so::variety, at), rlget(order, so::lot, at)},
                                    .quantity = ordered,
                                    .measure = ordered_in(order, at)});
    const auto had_gone = [order](DMA document) {
        return CheckFlagString(fdget(order, so::returned_on, 1), std::to_string(document).c_str());
    };
    struct Pair {
        std::tuple<bool, bool, bool, bool, i64> rank;
        SeedMove *back, *gone;
    };
    std::vector<Pair> pairs;
    for (SeedMove& back : shipped) {
        if (back.quantity <= 0) continue;
        const auto add = [&](SeedMove& gone, bool was_shipped) {
            const bool is_later = was_shipped && gone.of.document >= back.of.document;  // in the order of their filing
            const bool may_be_it = !is_later || had_gone(back.of.document);
            if (may_be_it && gone.quantity < 0 && is_same_variety(dbcur, gone.seed.variety, back.seed.variety))
                pairs.push_back({{is_later, was_shipped, gone.seed.lot != back.seed.lot, gone.words != back.words,
                                  std::abs(gone.price - back.price)},
                                 &back,
                                 &gone});
        };
        for (SeedMove& one : to_come_back) add(one, false);
        for (SeedMove& one : shipped) add(one, true);
    }
    std::ranges::stable_sort(pairs, {}, &Pair::rank);
    for (const auto& [rank, back, gone] : pairs) {
        const i64 all = counted_in(gone->seed, -gone->quantity, gone->measure, back->measure),
                  undone = std::min(all, back->quantity);
        if (undone <= 0) continue;
        gone->quantity += undone == all ? -gone->quantity : share(-gone->quantity, undone, all);
        back->quantity -= undone;
    }
}

static void note_returned(u16 dbcur, MMD* order, DMA invoice, std::vector<SeedMove> shipped)
{
    const auto comes_back = [invoice](const SeedMove& line) {
        return line.of.document == invoice && line.quantity > 0;
    };
    if (std::ranges::none_of(shipped, comes_back)) return;
    set_off(dbcur, order, shipped);
    const std::string own = std::to_string(invoice), known = text_in(order, so::returned_on);
    if (std::ranges::any_of(shipped, comes_back) || CheckFlagString(fdget(order, so::returned_on, 1), own.c_str()))
        return;
    fdput(order, so::returned_on, 1, (known + (known.empty() ? "" : ",") + own).c_str());
}

// What was shipped goes to order lines that it may serve, for its lot, its master's or sub-lots', or any: first to
// lines in its words, and of these to those with the same name and bags, taxed as it is, and at its price. What is for
// its own lot comes first only where all that is alike, then what is nearest to its price. The rest came in place of
// another lot. What goes beyond them all was not ordered. Answers what those from "own" on took. earlier: loads that
// went before.
static std::vector<i64> take(u16 dbcur, std::vector<i64>& open, MMD* order, std::vector<SeedMove>& shipped,
                             size_t own = 0, size_t earlier = 0)
{
    enum Lot { its_lot, same_seed, no_lot, other_lot };
    const auto lot_on = [&](u16 at, DMA lot) {
        const DMA ordered = rlget(order, so::lot, at);
        return ordered == lot ? its_lot : is_same_seed(dbcur, lot, ordered) ? same_seed : ordered ? other_lot : no_lot;
    };
    const auto unlike = [&](u16 at, const SeedMove& line) {
        const Measure in = ordered_in(order, at);
        const bool is_as_ordered = rlget(order, so::variety, at) == line.seed.variety && in.unit == line.measure.unit &&
                                   parted(in.package).package == parted(line.measure.package).package;
        const Lot lot = lot_on(at, line.seed.lot);
        const UnitPrice filed = filed_price(fdget(order, so::unit_price, at)),
                        agreed =
                            is_as_ordered ? filed : cost_in(line.seed, filed, in, line.measure).value_or(UnitPrice());
        const i64 off = std::abs(line.price - agreed);
        const std::string words = text_in(order, so::description, at);
        return std::tuple(lot == other_lot,
                          line.words.starts_with(words) ? -int(words.size()) : 1,  // "... for Store 15" says more
                          !is_as_ordered, line.taxable != text_in(order, so::taxable, at), off != 0, lot, off);
    };
    struct Pair {
        decltype(unlike(0, {})) rank;
        SeedMove* line;
        u16 at;
    };
    set_off(dbcur, order, shipped);
    std::vector<Pair> pairs;
    for (SeedMove& line : shipped)
        for (u16 at = 1; at <= open.size() && line.quantity < 0; ++at)
            if (open[at - 1u] > 0 && is_same_variety(dbcur, rlget(order, so::variety, at), line.seed.variety))
                pairs.push_back({unlike(at, line), &line, at});
    std::ranges::stable_sort(pairs, {}, &Pair::rank);
    std::vector<i64> loads(open.size(), i64(earlier)), taken_by_own(open.size());
    for (const auto& [rank, line, at] : pairs) {
        if (open[at - 1u] <= 0 || line->quantity >= 0) continue;
        const Measure in = ordered_in(order, at);
        const i64 rest = -line->quantity;
        const bool is_last = takes_all(line->seed, open[at - 1u], in, rest, line->measure, ++loads[at - 1u]);
        const i64 wanted = is_last ? open[at - 1u] : counted_in(line->seed, rest, line->measure, in),
                  taken = std::min(open[at - 1u], wanted);
        if (!wanted) continue;
        open[at - 1u] -= taken;
        if (line >= shipped.data() + own) taken_by_own[at - 1u] += taken;
        line->quantity = -left_of_load(rest, taken, wanted);
    }
    return taken_by_own;
}

static bool ships_from(MMD* invoice, DMA order)
{
    return rlget(invoice, rec::seed_si::order, 1) == order &&
           !(fixget<u16>(invoice, rec::seed_si::status) & rec::doc::f_void);
}

static void add_shipped(std::vector<SeedMove>& shipped, MMD* invoice, DMA order)
{
    if (!ships_from(invoice, order)) return;
    for (const SeedMove& line : seed_on(invoice, seed_sold))
        if (line.seed.variety) shipped.push_back(line);
}

static std::vector<SeedMove> shipped_on(u16 dbcur, MMD* order, const std::set<DMA>& without)
{
    std::vector<SeedMove> shipped;
    for (Walk invoices(dbcur, gbl->siix2[dbcur], order->MMD_RCD->RCD_mlDMA); const DMA at : invoices)
        if (const Record one(without.contains(at) ? nullptr : rcred(dbcur, at)); one)
            add_shipped(shipped, one, order->MMD_RCD->RCD_mlDMA);
    return shipped;
}

// Seed that was ordered in words alone may be named on its invoice.
static void add_charges(std::vector<SeedMove>& charges, MMD* invoice, MMD* order)
{
    namespace si = rec::seed_si;
    if (!invoice || !ships_from(invoice, order->MMD_RCD->RCD_mlDMA)) return;
    const bool in_words = !rllin(order, so::variety);
    const auto comes_back = [](const SeedMove& line) { return line.seed.variety && line.quantity > 0; };
    const bool stays = std::ranges::none_of(seed_on(invoice, seed_sold), comes_back);
    for (u16 line = 1; line <= fdlin(invoice, si::unit_price); ++line)
        if ((in_words || !rlget(invoice, si::variety, line)) && !is_blank(fdget(invoice, si::unit_price, line)))
            charges.push_back({.seed = {rlget(invoice, si::variety, line)},
                               .quantity = quantity_in(fdget(invoice, si::quantity, line)),
                               .measure = measure_in(invoice, si::unit, si::package, line),
                               .stays = stays,
                               .price = filed_price(fdget(invoice, si::unit_price, line)),
                               .words = text_in(invoice, si::description, line)});
}

static bool is_charge(MMD* order, u16 line)
{
    return !rlget(order, so::variety, line) && !is_blank(fdget(order, so::unit_price, line));
}

static std::vector<SeedMove> charges_of(u16 dbcur, MMD* order, const std::set<DMA>& without)
{
    std::vector<SeedMove> charges;
    bool has_any = false;
    for (u16 line = 1; line <= fdlin(order, so::unit_price); ++line) has_any |= is_charge(order, line);
    if (!has_any) return charges;
    for (Walk invoices(dbcur, gbl->siix2[dbcur], order->MMD_RCD->RCD_mlDMA); const DMA at : invoices)
        if (!without.contains(at)) add_charges(charges, Record(rcred(dbcur, at)), order);
    return charges;
}

// What is given back with its seed is charged again with what goes in place of that.
static void set_off_returned(std::vector<SeedMove>& charges)
{
    struct Pair {
        i64 off;
        SeedMove *back, *one;
    };
    std::vector<Pair> pairs;
    for (SeedMove& back : charges)
        for (SeedMove& one : charges)
            if (back.quantity < 0 && !back.stays && one.quantity > 0 && one.words == back.words)
                pairs.push_back({std::abs(one.price - back.price), &back, &one});
    std::ranges::stable_sort(pairs, {}, &Pair::off);
    for (const auto& [off, back, one] : pairs) {
        const i64 both = std::min(-back->quantity, one->quantity);
        back->quantity += both;
        one->quantity -= both;
    }
}

// First those that are called as on the order, each for the line whose price is nearest: each seed has its own tech fee.
// Work in other words went for a line that no invoice names, if it costs as much or its words only say more: freight that
// nobody had ordered is for none. An order in words alone may cost something else in the end; seed is for any of its lines.
static std::vector<i64> left_of(MMD* order, std::vector<SeedMove> charges)
{
    std::vector<i64> left(fdlin(order, so::unit_price));
    std::set<std::string> ordered, charged;
    const auto words_on = [order](u16 line) { return text_in(order, so::description, line); };
    for (const SeedMove& one : charges) charged.insert(one.words);
    for (u16 line = 1; line <= left.size(); ++line) {
        if (!is_charge(order, line)) continue;
        const int count = is_blank(fdget(order, so::first_ordered, line)) ? so::quantity : so::first_ordered;
        left[line - 1u] = quantity_in(fdget(order, count, line)) - trade::decimals_in(fdget(order, so::given_up, line));
        ordered.insert(words_on(line));
    }
    set_off_returned(charges);
    struct Pair {
        std::pair<bool, i64> rank;
        SeedMove* one;
        u16 line;
    };
    const bool in_words = !rllin(order, so::variety);
    std::vector<Pair> pairs;
    for (SeedMove& one : charges)
        for (u16 line = 1; line <= left.size(); ++line) {
            if (!is_charge(order, line)) continue;
            const std::string words = words_on(line);
            const i64 off = std::abs(filed_price(fdget(order, so::unit_price, line)) - one.price);
            const bool is_alike = !off || one.words.starts_with(words) || (in_words && one.quantity == left[line - 1u]);
            const bool is_named = words == one.words, is_reworded = is_alike && !charged.contains(words);
            if (is_named || (!ordered.contains(one.words) && (one.seed.variety || is_reworded)))
                pairs.push_back({{!is_named, off}, &one, line});
        }
    std::ranges::stable_sort(pairs, {}, &Pair::rank);
    for (const auto& [rank, one, line] : pairs) {
        i64& its = left[line - 1u];
        const uchar unit = ordered_in(order, line).unit;
        const i64 taken = unit && unit != one->measure.unit && one->quantity
                              ? its
                              : std::clamp(one->quantity, std::min<i64>(its, 0), std::max<i64>(its, 0));
        its -= taken;
        one->quantity -= taken;
    }
    return left;
}

std::vector<i64> left_to_charge(u16 dbcur, MMD* order) { return left_of(order, charges_of(dbcur, order, {})); }

static std::vector<i64> ordered_on(MMD* order)
{
    std::vector<i64> ordered(std::max(rllin(order, so::variety), fdlin(order, so::quantity)));
    for (u16 line = 1; line <= ordered.size(); ++line)
        if (rlget(order, so::variety, line)) ordered[line - 1u] = quantity_in(fdget(order, so::first_ordered, line));
    return ordered;
}

i64 shipped_beyond(u16 dbcur, MMD* order, DMA variety, const Measure& in)
{
    std::vector<SeedMove> shipped = shipped_on(dbcur, order, {});
    std::vector<i64> open = ordered_on(order);
    take(dbcur, open, order, shipped);
    i64 beyond = 0;
    for (const SeedMove& line : shipped)
        if (line.quantity < 0 && is_same_variety(dbcur, line.seed.variety, variety))
            beyond += counted_in(line.seed, -line.quantity, line.measure, in);
    return beyond;
}

bool is_complete(MMD* order)
{
    const bool in_words = !rllin(order, so::variety);
    bool has_any = false;
    for (u16 line = 1; line <= (in_words ? fdlin(order, so::unit_price) : rllin(order, so::variety)); ++line) {
        if (in_words ? !is_charge(order, line) : !rlget(order, so::variety, line)) continue;
        if (quantity_in(fdget(order, so::quantity, line)) > 0) return false;
        has_any = true;
    }
    return has_any;
}

void follow_rest(MMD* order, bool was_complete)
{
    const bool complete = is_complete(order);
    if (!complete && !was_complete) return;
    const u16 status = fixget<u16>(order, so::status);
    fixput<u16>(order, so::status, u16(complete ? status | so::f_closed : status & ~so::f_closed));
}

// Lots that have changed places on their order have as much to go as before, all in all.
static void cancel_out(MMD* order, std::vector<i64>& typed)
{
    const auto seed_on_line = [order](size_t at) {
        const Measure in = ordered_in(order, u16(at + 1));
        return std::tuple(rlget(order, so::variety, u16(at + 1)), in.unit, in.package);
    };
    for (size_t more = 0; more < typed.size(); ++more)
        for (size_t less = 0; less < typed.size(); ++less) {
            if (typed[more] <= 0 || typed[less] >= 0 || seed_on_line(more) != seed_on_line(less)) continue;
            const i64 both = std::min(typed[more], -typed[less]);
            typed[more] -= both;
            typed[less] += both;
        }
}

static void put_open(MMD* order, u16 line, i64 open)
{
    if (rlget(order, so::variety, line)) fdput(order, so::quantity, line, open ? quantity_text(open).c_str() : "0");
}

// Whose line on the order is for another variety by now still leaves what had gone off it. What went in place of something
// else is on the invoice still.
static void leave_reworded(MMD* order, std::span<SeedMove> lines, std::span<const SeedMove> now, std::vector<i64>& gone,
                           std::vector<i64>& back)
{
    const auto stays = [now](const SeedMove& line) {
        return std::ranges::any_of(now, [&](const SeedMove& one) { return one.seed.variety == line.seed.variety; });
    };
    for (SeedMove& line : lines)
        for (u16 at = 1; at <= gone.size() && line.quantity < 0 && !stays(line); ++at) {
            i64& its = gone[at - 1u];
            if (its <= 0 || counted_in(line.seed, -line.quantity, line.measure, ordered_in(order, at)) != its) continue;
            back[at - 1u] += std::exchange(its, 0);
            line.quantity = 0;
        }
}

// An invoice takes from what is open, and gives back to the lines off which it went: they may have other lots, words or
// prices by now. False: seed has come back, or somebody has typed that more is to go than its invoices leave.
static bool ship_alone(u16 dbcur, MMD* order, MMD* invoice, const std::vector<SeedMove>& others,
                       std::span<const SeedMove> before)
{
    std::vector<SeedMove> all = others, now;
    all.insert(all.end(), before.begin(), before.end());
    if (invoice) add_shipped(now, invoice, order->MMD_RCD->RCD_mlDMA);
    const auto comes_back = [](const SeedMove& line) { return line.quantity > 0; };
    std::vector<i64> open = ordered_on(order), gone = open;
    if (std::ranges::any_of(all, comes_back) || std::ranges::any_of(now, comes_back) ||
        std::ranges::any_of(open, [](i64 ordered) { return ordered < 0; }))
        return false;
    for (u16 line = 1; line <= open.size(); ++line) {
        open[line - 1u] = quantity_in(fdget(order, so::quantity, line));
        gone[line - 1u] -= open[line - 1u] + trade::decimals_in(fdget(order, so::given_up, line));
    }
    if (!before.empty()) {
        std::vector<i64> back = take(dbcur, gone, order, all, others.size());
        leave_reworded(order, std::span(all).subspan(others.size()), now, gone, back);
        if (std::ranges::any_of(all, [](const SeedMove& line) { return line.quantity < 0; })) return false;
        std::ranges::transform(open, back, open.begin(), std::plus());
    }
    take(dbcur, open, order, now, 0, others.size());
    for (u16 line = 1; line <= open.size(); ++line) put_open(order, line, open[line - 1u]);
    return true;
}

static void put_charge(MMD* order, u16 line, i64 open)
{
    if (is_charge(order, line)) fdput(order, so::quantity, line, open ? quantity_text(open).c_str() : "0");
}

void follow_charges(u16 dbcur, MMD* order)
{
    const std::vector<i64> left = left_to_charge(dbcur, order);
    for (u16 line = 1; line <= left.size(); ++line) {
        const uchar* const said = fdget(order, so::quantity, line);
        const i64 its = left[line - 1u], typed = quantity_in(said),
                  open = is_blank(said) || its < 0 ? its : std::clamp<i64>(typed, 0, its);
        if (open != typed) put_charge(order, line, open);
        if (open != its) fdput(order, so::given_up, line, quantity_text(its - open).c_str());
    }
}

static void ship(u16 dbcur, MMD* order, MMD* invoice, DMA gone, std::span<const SeedMove> before)
{
    const u16 all = std::max({rllin(order, so::variety), fdlin(order, so::quantity), fdlin(order, so::unit_price)});
    for (u16 line = 1; line <= all; ++line)
        if (is_blank(fdget(order, so::first_ordered, line))) {
            const std::string count = text_in(order, so::quantity, line);
            fdput(order, so::first_ordered, line, count.empty() && is_charge(order, line) ? "1" : count.c_str());
        }
    const bool was_complete = is_complete(order);
    const std::set<DMA> own{gone, invoice ? invoice->MMD_RCD->RCD_mlDMA : 0};
    std::vector<SeedMove> charges = charges_of(dbcur, order, own);
    add_charges(charges, invoice, order);
    const std::vector<i64> left = left_of(order, std::move(charges));
    for (u16 line = 1; line <= left.size(); ++line) put_charge(order, line, left[line - 1u]);
    if (!rllin(order, so::variety)) return follow_rest(order, was_complete);
    const u16 lines = std::max(rllin(order, so::variety), fdlin(order, so::quantity));
    std::vector<SeedMove> shipped = shipped_on(dbcur, order, own);
    if (ship_alone(dbcur, order, invoice, shipped, before)) return follow_rest(order, was_complete);
    std::vector<i64> ordered = ordered_on(order);
    const auto still_open = [&](std::vector<SeedMove> gone_by_now) {
        std::vector<i64> open = ordered;
        take(dbcur, open, order, gone_by_now);
        return open;
    };
    // Who gives up the rest of a line, or sends another variety for it, types how much is still to go. That stays.
    std::vector<SeedMove> shipped_before = shipped;
    shipped_before.insert(shipped_before.end(), before.begin(), before.end());
    const std::vector<i64> usual = still_open(std::move(shipped_before));
    std::vector<i64> typed(lines);
    for (u16 line = 1; line <= lines; ++line)
        if (ordered[line - 1u]) typed[line - 1u] = quantity_in(fdget(order, so::quantity, line)) - usual[line - 1u];
    cancel_out(order, typed);
    for (u16 line = 1; line <= lines; ++line) ordered[line - 1u] += typed[line - 1u];
    if (invoice) {
        add_shipped(shipped, invoice, order->MMD_RCD->RCD_mlDMA);
        note_returned(dbcur, order, invoice->MMD_RCD->RCD_mlDMA, shipped);
    }
    const std::vector<i64> open = still_open(std::move(shipped));
    for (u16 line = 1; line <= lines; ++line) {
        const i64 before = quantity_in(fdget(order, so::quantity, line));
        const i64 most = std::max<i64>(quantity_in(fdget(order, so::first_ordered, line)), before);
        put_open(order, line, std::min(open[line - 1u], most));
    }
    follow_rest(order, was_complete);
}

bool ship_from_order(u16 dbcur, DMA address, MMD* invoice, DMA gone, std::span<const SeedMove> before)
{
    Record order;
    if (!hold_other(dbcur, address, order)) return false;
    if (!order) return true;
    ship(dbcur, order, invoice, gone, before);
    return rcwrt(dbcur, order) && list_committed(dbcur, order, true);
}

Record order_without(u16 dbcur, DMA address, MMD* invoice)
{
    Record order(rcredf(dbcur, address, so::file));
    if (order) ship(dbcur, order, nullptr, invoice->MMD_RCD->RCD_mlDMA, seed_on(invoice, seed_sold));
    return order;
}

}  // namespace seed
