#include "delivered.h"
#include <set>
#include "rec/item_si.h"

namespace trade
{

namespace si = rec::item_si;
namespace so = rec::item_so;

namespace
{

constexpr int said_once[] = {so::number, so::customer_po, so::ship_via};
constexpr u16 named_once[] = {so::customer, so::ship_to};
constexpr int said_of_lines[] = {so::ordered,      so::description,   so::unit_price, so::agreed_freight,
                                 so::agreed_price, so::agreed_broker, so::line_code,  so::part_price};
constexpr u16 named_by_lines[] = {so::item, so::serial, so::lot, so::location, so::line_job, so::ship_from};

constexpr u16 kept(int of_order) { return u16(si::as_ordered + of_order); }
constexpr u16 kept_item = kept(so::item), kept_grower = kept(so::nursery);

void keep_line(MMD* invoice, u16 at, MMD* order, u16 line, DMA grower)
{
    for (const int field : said_of_lines) fdput(invoice, kept(field), at, text_in(order, field, line).c_str());
    for (const u16 relation : named_by_lines)
        if (const DMA named = rlget(order, relation, line)) rlput(invoice, kept(relation), at, named);
    if (grower) rlput(invoice, kept_grower, at, grower);
}

}  // namespace

bool has_deliveries(MMD* order)
{
    return is_standing(order, sales_orders) || !is_blank(fdget(order, so::came_again, 1));
}

DMA grower_of(u16 dbcur, MMD* order, u16 line)
{
    if (const DMA nursery = rlget(order, so::nursery, line)) return nursery;
    if (!order->MMD_RCD->RCD_mlDMA) return 0;  // of a delivery: its items were asked then
    const Record item(rcred(dbcur, rlget(order, so::item, line)));
    for (u16 n = 1; n <= fdlin(item, rec::inv::codes); ++n)
        if (!cmpbn(fdget(item, rec::inv::codes, n), "NURSERY")) return rlget(item, rec::inv::source, n);
    return 0;
}

std::vector<DMA> nurseries_of(u16 dbcur, MMD* order)
{
    std::vector<DMA> all;
    const auto add = [&](DMA nursery) {
        if (nursery && std::find(all.begin(), all.end(), nursery) == all.end()) all.push_back(nursery);
    };
    const u16 lines = rllin(order, so::item);
    for (u16 line = 1; line <= lines; ++line)
        if (rlget(order, so::item, line)) add(grower_of(dbcur, order, line));
    for (u16 line = 1; line <= lines; ++line)
        if (rlget(order, so::item, line)) add(rlget(order, so::ship_from, line));
    return all;
}

void keep_order_of_delivery(u16 dbcur, MMD* invoice, MMD* order)
{
    const u16 lines = std::max(rllin(order, so::item), fdlin(order, so::description));
    std::vector<DMA> growers;
    for (u16 line = 1; line <= lines; ++line)
        growers.push_back(rlget(order, so::item, line) ? grower_of(dbcur, order, line) : 0);
    if (std::ranges::all_of(growers, std::logical_not())) return;
    const u16 before = std::max(rllin(invoice, kept_item), fdlin(invoice, kept(so::description)));
    std::set<DMA> known;
    for (u16 line = 1; line <= before; ++line) known.insert(rlget(invoice, kept_item, line));
    u16 at = before;
    for (u16 line = 1; line <= lines; ++line) {
        const DMA item = rlget(order, so::item, line);
        if (!before || (names(invoice, si::item, item) && !known.contains(item)))
            keep_line(invoice, ++at, order, line, growers[line - 1u]);
    }
    if (before) return;
    for (const int field : said_once) fdput(invoice, kept(field), 0, fdget(order, field, 0));
    for (const u16 relation : named_once)
        if (const DMA named = rlget(order, relation, 1)) rlput(invoice, kept(relation), 1, named);
}

void forget_order_of_delivery(MMD* invoice)
{
    fdput(invoice, si::delivery, 0, "");
    for (const int field : said_once) fdput(invoice, kept(field), 0, "");
    for (const int field : said_of_lines) fdput(invoice, kept(field), 0, "");
    for (const u16 relation : named_once) empty_relation(invoice, kept(relation));
    for (const u16 relation : named_by_lines) empty_relation(invoice, kept(relation));
    empty_relation(invoice, kept_grower);
}

Record order_of_delivery(u16 dbcur, MMD* invoice)
{
    if (!invoice) return {};
    if (!rllin(invoice, kept_grower)) return Record(rcredf(dbcur, rlget(invoice, si::order, 1), so::file));
    Record order(rcalc(dbcur, so::file));
    const auto take = [&](int field) { fdput(order, field, 0, fdget(invoice, kept(field), 0)); };
    const auto take_names = [&](u16 relation) {
        for (u16 line = 1; line <= rllin(invoice, kept(relation)); ++line)
            if (const DMA named = rlget(invoice, kept(relation), line)) rlput(order, relation, line, named);
    };
    for (const int field : said_once) take(field);
    for (const int field : said_of_lines) take(field);
    for (const u16 relation : named_once) take_names(relation);
    for (const u16 relation : named_by_lines) take_names(relation);
    take_names(so::nursery);
    return order;
}

}  // namespace trade
