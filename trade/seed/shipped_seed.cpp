// Selling seed by orders.
#include "shipped_seed.h"
#include <ranges>
#include <set>
#include "../../document/unit_prices.h"
#include "../goods.h"
#include "loads.h"
#include "seed_orders.h"
#include "sold_seed.h"
#include "varieties.h"
#include "rec/doc.h"
#include "rec/lot.h"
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

// Lots and varieties, those of substitutes by their masters.
static std::set<std::pair<DMA, u16>> committed_by(u16 dbcur, MMD* order)
{
    std::set<std::pair<DMA, u16>> lists;
    for (u16 line = 1; line <= std::max(rllin(order, so::variety), rllin(order, so::lot)); ++line) {
        if (const DMA lot = rlget(order, so::lot, line)) lists.insert({lot, u16(rec::lot::committing)});
        const Record variety = linked(dbcur, order, so::variety, line);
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
        bool stands_in;     // for other seed, or for other words, than were ordered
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
        if (!shipped->rest || (rank.stands_in && (shipped->has_line || had_.contains(line)))) return;
        const i64 open = open_on(order_, line), wanted = counted_there(*shipped, line);
        // Its last load was rounded, too: nothing is open any more.
        const bool is_last =
            rlget(order_, so::variety, line) &&
            takes_all(shipped->seed, open, ordered_in(order_, line), shipped->rest, shipped->measure, 1);
        const i64 there = wanted < 0 ? -std::max(gone_of(order_, line), std::max<i64>(-open, 0)) : open,
                  taken = is_last ? wanted : std::clamp(there, std::min<i64>(wanted, 0), std::max<i64>(wanted, 0));
        if (!taken) return;
        if (!rank.stands_in) had_.insert(line);
        shipped->has_line = true;
        shipped->rest = left_of_load(shipped->rest, taken, wanted);
        draw_on(line, taken, is_last);
    }

    // More than was ordered is kept on the line that it fits best. What came back beyond it he had from elsewhere.
    void draw_beyond(const Pair& pair)
    {
        if (pair.shipped->rest <= 0 || pair.rank.stands_in) return;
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
