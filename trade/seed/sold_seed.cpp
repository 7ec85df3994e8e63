// Selling seed.
#include "sold_seed.h"
#include "varieties.h"
#include <numeric>
#include <ranges>
#include "../../document/unit_prices.h"
#include "rec/lot.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;
namespace so = rec::seed_so;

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

// ---- Orders of it, sold or bought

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

}  // namespace seed
