// Selling seed.
#include "sold_seed.h"
#include "varieties.h"
#include <numeric>
#include <ranges>
#include <set>
#include "../../document/unit_prices.h"
#include "../goods.h"
#include "../order_rest.h"
#include "loads.h"
#include "seed_orders.h"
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

// ---- What invoices have of its lines

static i64 open_on(MMD* order, u16 line) { return quantity_in(fdget(order, so::quantity, line)); }

// Freight, fees and the like, and what was ordered in words.
static bool is_charge(MMD* order, u16 line)
{
    return !rlget(order, so::variety, line) && !is_blank(fdget(order, so::unit_price, line));
}

bool is_complete(MMD* order)
{
    const bool in_words = !rllin(order, so::variety);
    bool has_any = false;
    for (u16 line = 1; line <= (in_words ? fdlin(order, so::unit_price) : rllin(order, so::variety)); ++line) {
        if (in_words ? !is_charge(order, line) : !rlget(order, so::variety, line)) continue;
        if (open_on(order, line) > 0) return false;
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

i64 gone_of(MMD* order, u16 line)
{
    return trade::came_of(quantity_in(fdget(order, so::first_ordered, line)),
                          {open_on(order, line), trade::decimals_in(fdget(order, so::beyond, line))});
}

namespace
{

struct Shipped {
    Seed seed;  // none: work, freight and the like
    i64 rest;   // that no line of the order has yet; below nothing: it comes back
    Measure measure;
    UnitPrice price;
    std::string words, taxable;
    bool has_line = false;
};

std::vector<Shipped> shipped_on(MMD* invoice)
{
    namespace si = rec::seed_si;
    std::vector<Shipped> all;
    for (u16 line = 1; line <= std::max(rllin(invoice, si::variety), fdlin(invoice, si::unit_price)); ++line)
        if (const DMA variety = rlget(invoice, si::variety, line);
            variety || !is_blank(fdget(invoice, si::unit_price, line)))
            all.push_back({{variety, rlget(invoice, si::lot, line)},
                           quantity_in(fdget(invoice, si::quantity, line)),
                           measure_in(invoice, si::unit, si::package, line),
                           filed_price(fdget(invoice, si::unit_price, line)),
                           text_in(invoice, si::description, line),
                           text_in(invoice, si::taxable, line)});
    return all;
}

// What one invoice takes of an order, and gives back.
class Shipping
{
public:
    Shipping(u16 dbcur, MMD* order, DMA invoice) : dbcur_(dbcur), order_(order), invoice_(invoice) {}

    // What it had of each line, whatever stands there by now. before: the invoice as it was filed.
    void give_back(MMD* before)
    {
        const std::vector<Shipped> had = shipped_on(before);
        for (u16 line = 1; line <= fdlin(order_, so::drawn); ++line) {
            const trade::DrawnBy drawn = trade::drawn_by(order_, so::drawn, line);
            if (!drawn.contains(invoice_)) continue;
            draw_on(line, -drawn.at(invoice_));
            if (std::ranges::none_of(had, [&](const Shipped& one) { return is_named(one, line); }))
                renamed_.insert(line);
        }
    }

    // What comes back may go again, and another one in its place: so it comes first.
    void draw(std::vector<Shipped> all)
    {
        for (const bool comes_back : {true, false}) {
            const std::vector<Pair> pairs = paired(all, comes_back);
            for (const Pair& pair : pairs) draw_open(pair);
            for (const Pair& pair : pairs) draw_beyond(pair);
        }
    }

private:
    enum Lot { its_lot, same_seed, no_lot, other_lot };
    struct Rank {
        bool is_in_place;   // of another seed, or of other words
        bool is_other_lot;  // than the one that was ordered
        int words;          // "... for Store 15" says more
        bool is_other_name, is_taxed_otherwise, costs_otherwise;
        Lot lot;
        i64 off;  // in its price
        auto operator<=>(const Rank&) const = default;
    };
    struct Pair {
        Rank rank;
        Shipped* shipped;
        u16 line;
    };

    // The lines of the order that each may have, the best first.
    std::vector<Pair> paired(std::vector<Shipped>& all, bool comes_back) const
    {
        std::vector<Pair> pairs;
        const u16 last = std::max(rllin(order_, so::variety), fdlin(order_, so::unit_price));
        for (Shipped& shipped : all)
            for (u16 line = 1; line <= last && (shipped.rest < 0) == comes_back; ++line)
                if (may_be(shipped, line)) pairs.push_back({rank(shipped, line), &shipped, line});
        std::ranges::stable_sort(pairs, {}, &Pair::rank);
        return pairs;
    }

    bool is_named(const Shipped& shipped, u16 line) const
    {
        const DMA variety = rlget(order_, so::variety, line);
        return is_same_variety(dbcur_, variety, shipped.seed.variety) &&
               (variety || shipped.words == text_in(order_, so::description, line));
    }

    // Seed that was ordered in words alone is named on its invoice. Work is called otherwise there if it costs as much.
    bool may_be(const Shipped& shipped, u16 line) const
    {
        const bool is_seed = rlget(order_, so::variety, line);
        if (is_named(shipped, line) || (renamed_.contains(line) && is_seed == (shipped.seed.variety != 0))) return true;
        if (!is_charge(order_, line)) return false;
        if (shipped.seed.variety) return !rllin(order_, so::variety);
        return shipped.words.starts_with(text_in(order_, so::description, line)) ||
               filed_price(fdget(order_, so::unit_price, line)) == shipped.price;
    }

    Rank rank(const Shipped& shipped, u16 line) const
    {
        const Measure in = ordered_in(order_, line);
        const DMA variety = rlget(order_, so::variety, line), ordered = rlget(order_, so::lot, line);
        const Lot lot = ordered == shipped.seed.lot                       ? its_lot
                        : is_same_seed(dbcur_, shipped.seed.lot, ordered) ? same_seed
                        : ordered                                         ? other_lot
                                                                          : no_lot;
        const bool is_as_ordered = variety == shipped.seed.variety && in.unit == shipped.measure.unit &&
                                   parted(in.package).package == parted(shipped.measure.package).package;
        const UnitPrice filed = filed_price(fdget(order_, so::unit_price, line)),
                        agreed = is_as_ordered || !variety
                                     ? filed
                                     : cost_in(shipped.seed, filed, in, shipped.measure).value_or(UnitPrice());
        const i64 off = std::abs(shipped.price - agreed);
        const std::string words = text_in(order_, so::description, line);
        return {!is_named(shipped, line),
                lot == other_lot,
                shipped.words.starts_with(words) ? -int(words.size()) : 1,
                !is_as_ordered,
                shipped.taxable != text_in(order_, so::taxable, line),
                off != 0,
                lot,
                off};
    }

    i64 counted_there(const Shipped& shipped, u16 line) const
    {
        return rlget(order_, so::variety, line)
                   ? counted_in(shipped.seed, shipped.rest, shipped.measure, ordered_in(order_, line))
                   : shipped.rest;
    }

    // As much as is open, or of what comes back as much as has gone.
    void draw_open(const Pair& pair)
    {
        const auto& [rank, shipped, line] = pair;
        if (!shipped->rest || (rank.is_in_place && (shipped->has_line || had_.contains(line)))) return;
        const i64 open = open_on(order_, line), wanted = counted_there(*shipped, line);
        // Its last load was rounded, too: nothing is open any more.
        const bool is_last =
            rlget(order_, so::variety, line) &&
            takes_all(shipped->seed, open, ordered_in(order_, line), shipped->rest, shipped->measure, 1);
        const i64 there = wanted < 0 ? -std::max(gone_of(order_, line), std::max<i64>(-open, 0)) : open,
                  taken = is_last ? wanted : std::clamp(there, std::min<i64>(wanted, 0), std::max<i64>(wanted, 0));
        if (!taken) return;
        if (!rank.is_in_place) had_.insert(line);
        shipped->has_line = true;
        shipped->rest = left_of_load(shipped->rest, taken, wanted);
        draw_on(line, taken, is_last);
    }

    // More than was ordered is kept on the line that it fits best. What came back beyond it he had from elsewhere.
    void draw_beyond(const Pair& pair)
    {
        if (pair.shipped->rest <= 0 || pair.rank.is_in_place) return;
        draw_on(pair.line, counted_there(*pair.shipped, pair.line));
        pair.shipped->rest = 0;
    }

    void draw_on(u16 line, i64 quantity, bool is_last = false)
    {
        const i64 ordered = quantity_in(fdget(order_, so::first_ordered, line)),
                  gone = gone_of(order_, line) + quantity;
        const auto [open, beyond] = is_last ? trade::OrderRest{0, gone - ordered} : trade::rest_of(ordered, gone);
        fdput(order_, so::quantity, line, open ? quantity_text(open).c_str() : "0");
        fdput(order_, so::beyond, line, beyond ? quantity_text(beyond).c_str() : "");
        trade::DrawnBy drawn = trade::drawn_by(order_, so::drawn, line);
        if (!(drawn[invoice_] += quantity)) drawn.erase(invoice_);
        trade::put_drawn_by(order_, so::drawn, line, drawn);
    }

    const u16 dbcur_;
    MMD* const order_;
    const DMA invoice_;
    std::set<u16> renamed_;  // lines that the invoice had, and that are for something else by now
    std::set<u16> had_;      // lines that it has as they were ordered: nothing else stands for them
};

}  // namespace

// Who says that less has gone of a line, and as much more of another one for such seed, has moved it.
static void follow_moved(MMD* before, MMD* order, const std::vector<u16>& on_file)
{
    const auto more = [&](u16 line) {
        const u16 was = on_file[line - 1u];
        return was ? gone_of(order, line) - gone_of(before, was) : 0;
    };
    const auto seed = [order](u16 line) {
        const Measure in = ordered_in(order, line);
        return std::tuple(rlget(order, so::variety, line), in.unit, in.package);
    };
    for (u16 from = 1; from <= on_file.size(); ++from)
        for (u16 to = 1; to <= on_file.size(); ++to) {
            i64 moved = more(to);
            if (moved <= 0 || moved != -more(from) || seed(from) != seed(to)) continue;
            trade::DrawnBy left = trade::drawn_by(order, so::drawn, from), its = trade::drawn_by(order, so::drawn, to);
            for (auto& [invoice, quantity] : left) {
                const i64 goes = std::clamp<i64>(quantity, 0, moved);
                quantity -= goes;
                its[invoice] += goes;
                moved -= goes;
            }
            trade::put_drawn_by(order, so::drawn, from, left);
            trade::put_drawn_by(order, so::drawn, to, its);
        }
}

trade::DrawnBy gone_unordered(u16 dbcur, MMD* order, const Seed& seed, const Measure& in)
{
    trade::DrawnBy gone;
    const auto is_it = [&](DMA variety) { return is_same_variety(dbcur, variety, seed.variety); };
    if (!seed.variety || std::ranges::any_of(links_in(order, so::variety), is_it)) return gone;
    for (Walk invoices(dbcur, gbl->siix2[dbcur], order->MMD_RCD->RCD_mlDMA); const DMA at : invoices) {
        const Record invoice(rcred(dbcur, at));
        if (!invoice || fixget<u16>(invoice, rec::seed_si::status) & rec::doc::f_void) continue;
        for (const Shipped& one : shipped_on(invoice))
            if (is_it(one.seed.variety)) gone[at] += counted_in(one.seed, one.rest, one.measure, in);
    }
    return gone;
}

void follow_shipped(u16 dbcur, MMD* before, MMD* order, const std::vector<u16>& on_file)
{
    for (const int field : {so::beyond, so::drawn}) fdput(order, field, 0, "");
    for (u16 line = 1; line <= on_file.size(); ++line) {
        const Seed seed{rlget(order, so::variety, line), rlget(order, so::lot, line)};
        trade::DrawnBy drawn = gone_unordered(dbcur, before, seed, ordered_in(order, line));
        if (const u16 was = on_file[line - 1u]; was && drawn.empty()) drawn = trade::drawn_by(before, so::drawn, was);
        if (!drawn.empty()) trade::put_drawn_by(order, so::drawn, line, drawn);
        if (is_blank(fdget(order, so::quantity, line)))
            fdput(order, so::quantity, line, text_in(order, so::first_ordered, line).c_str());
    }
    follow_moved(before, order, on_file);
    follow_drawn(before, order, on_file,
                 {so::variety, so::lot, so::first_ordered, so::quantity, so::beyond, so::drawn, ordered_in});
}

bool ship_from_order(u16 dbcur, DMA address, MMD* before, MMD* now)
{
    Record order;
    if (!hold_other(dbcur, address, order)) return false;
    if (!order) return true;
    const bool was_complete = is_complete(order);
    Shipping shipping(dbcur, order, (now ? now : before)->MMD_RCD->RCD_mlDMA);
    if (before) shipping.give_back(before);
    if (now) shipping.draw(shipped_on(now));
    follow_rest(order, was_complete);
    return rcwrt(dbcur, order) && list_committed(dbcur, order, true);
}

Record order_without(u16 dbcur, DMA address, MMD* invoice)
{
    Record order(rcredf(dbcur, address, so::file));
    if (!order) return order;
    const bool was_complete = is_complete(order);
    Shipping(dbcur, order, invoice->MMD_RCD->RCD_mlDMA).give_back(invoice);
    follow_rest(order, was_complete);
    return order;
}

}  // namespace seed
