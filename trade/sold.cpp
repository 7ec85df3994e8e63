// Goods on the lines of sales invoices.
#include "sold.h"
#include "billed.h"
#include "on_file.h"
#include "priced_lines.h"
#include "rec/aux.h"
#include "rec/inv.h"
#include "rec/item_so.h"
#include "rec/name.h"

namespace trade
{

namespace si = rec::item_si;

// What one costs, by what left; without goods by what the clerk has said.
static i64 cost_on(const Goods& moved, i64 own)
{
    return moved.moves() ? -cents_posted(moved) : own;
}

void post_sold(JournalMap& map, MMD* invoice, std::span<const SoldLine> lines, const std::vector<Goods>& moved,
               const GL& centres)
{
    u16 number = 0;
    for (const SoldLine& line : lines) {
        const i64 cost = cost_on(number < moved.size() ? moved[number] : Goods(), line.own_cost);
        ++number;
        if (must_be_posted(invoice, number, line.amount, line.income))
            map.add(invoice, si::income_line, number, -line.amount, with_centres(centres, line.income));
        if (!cost) continue;
        map.add(invoice, si::cost_line, number, cost, with_centres(centres, line.cost));
        map.add(invoice, si::stock_line, number, -cost, with_centres(centres, line.stock));
    }
}

constexpr char cost_of_deleted[] = ",3D";  // begins as own_cost does

void keep_cost_of_deleted(MMD* invoice, u16 items, u16 codes, u16 costs)
{
    for (u16 line = 1; on_screen(codes) && line <= rllin(invoice, si::item); ++line) {
        const std::string code = text_in(nullptr, codes, line);
        if (rlget(invoice, si::item, line) && !rlget(nullptr, items, line) && cents_at(costs, line) &&
            code.find(own_cost) == code.npos)
            set_line(codes, line, (code + cost_of_deleted).c_str());
    }
}

void forget_cost_of_deleted(u16 codes)
{
    for (u16 line = 1; on_screen(codes) && line <= fdlin(nullptr, codes); ++line) {
        const std::string code = text_in(nullptr, codes, line);
        if (const size_t mark = code.find(cost_of_deleted); mark != code.npos)
            set_line(codes, line, code.substr(0, mark).c_str());
    }
}

static std::vector<Goods> goods_sold(MMD* invoice, bool stays)
{
    std::vector<Goods> all = goods_on(invoice, sold_slots);
    const u16 dbcur = get_thread_dbcur();
    for (u16 line = 1; line <= all.size(); ++line) {
        Goods& g = all[line - 1u];
        const Record item(g.item ? rcredf(dbcur, g.item, gbl->invfile[dbcur]) : nullptr);
        if (item && follows_price(item)) g.price = filed_price(fdget(invoice, si::unit_price, line));
        if (stays || fdget(invoice, si::line_code, line)[0] == KIT) g.quantity = 0;
    }
    return all;
}

std::vector<Goods> goods_sold(MMD* invoice)
{
    return goods_sold(invoice, fixget<u16>(invoice, si::status) & si::f_layaway);
}

std::vector<Goods> goods_put_by(MMD* layaway) { return goods_sold(layaway, false); }

bool is_put_by(u16 dbcur, DMA item)
{
    const Record layaways(ixopen(dbcur, gbl->sifile[dbcur], si::put_by));
    for (Walk waiting(dbcur, layaways, item); const DMA at : waiting) return at != 0;
    return false;
}

std::string put_by_for(u16 dbcur, DMA serial, DMA invoice)
{
    const Record part(rcredf(dbcur, serial, gbl->invauxfile[dbcur])),
        layaways(ixopen(dbcur, gbl->sifile[dbcur], si::put_by));
    for (Walk waiting(dbcur, layaways, part ? rlget(part, rec::aux::item, 1) : 0); const DMA at : waiting) {
        const Record layaway(at == invoice ? nullptr : rcredf(dbcur, at, gbl->sifile[dbcur]));
        if (!layaway || !names(layaway, si::serial, serial)) continue;
        const Record name = name_of(dbcur, entry_of(dbcur, layaway));
        return text_in(part, rec::aux::number) + " is put by for " +
               (name ? text_in(name, rec::name::id) : "somebody") + " on invoice " + text_in(layaway, si::number);
    }
    return "";
}

std::vector<Missing> missing_goods(const std::vector<Goods>& before, const std::vector<Goods>& now, bool counts_items)
{
    struct Wanted {
        i64 quantity = 0;
        std::map<DMA, i64> parts;
    };
    std::map<DMA, Wanted> items;
    const auto count = [&items](const Goods& g, i64 quantity) {
        if (!g.moves()) return;
        Wanted& wanted = items[g.item];
        wanted.quantity += quantity;
        for (const DMA part : {g.serial, g.lot, g.place})
            if (part) wanted.parts[part] += quantity;
    };
    for (const Goods& g : before) count(g, g.quantity);
    for (const Goods& g : now) count(g, -g.quantity);

    const u16 dbcur = get_thread_dbcur();
    std::vector<Missing> missing;
    for (const auto& [address, wanted] : items) {
        if (!counts_items && wanted.parts.empty()) continue;
        const Record item(rcredf(dbcur, address, gbl->invfile[dbcur]));
        if (!item || !may_run_out(item) || is_certificate(item)) continue;
        if (counts_items && wanted.quantity > std::max<i64>(pieces_in_stock(item), 0))
            missing.push_back({address, text_in(item, rec::inv::number), true, false});
        for (const auto& [part, quantity] : wanted.parts) {
            const Record record(rcredf(dbcur, part, gbl->invauxfile[dbcur]));
            if (!record) continue;
            const i64 there = parts_on_hand(record);
            const bool is_serial = fixget<u16>(record, rec::aux::flags) & rec::aux::f_serial,
                       is_there_twice = is_serial && quantity < 0 && there - quantity > one_piece;
            if (quantity > std::max<i64>(there, 0) || is_there_twice)
                missing.push_back({part, text_in(record, rec::aux::number), false, is_serial, is_there_twice});
        }
    }
    return missing;
}

std::string shortage_of(const Missing& one)
{
    return one.is_item ? "Insufficient quantity on hand of " + one.number
           : one.is_serial
               ? "Serial number " + one.number + (one.is_there_twice ? " is back already" : " is not in stock")
               : "Insufficient quantity of Lot/Location " + one.number;
}

bool user_goes_without(const std::vector<Goods>& came)
{
    return std::ranges::all_of(missing_goods(came, {}, stops_at_none()), [](const Missing& one) {
        return !(one.is_item || one.is_serial) || user_agrees(("?" + shortage_of(one) + " - continue").c_str());
    });
}

// Who has paid with it keeps the goods, and the money for it would go back; or it would pay once more.
bool user_spends_again(const std::vector<Goods>& before, const std::vector<Goods>& now)
{
    const u16 dbcur = get_thread_dbcur();
    std::map<DMA, i64> changes;  // of what they are worth
    const auto count = [&changes](const Goods& g, i64 times) {
        if (g.lot) changes[g.lot] -= times * share(g.quantity, g.price, one_piece);
    };
    for (const Goods& g : before) count(g, -1);
    for (const Goods& g : now) count(g, 1);
    for (const auto& [address, change] : changes) {
        const Record certificate(change < 0 ? rcredf(dbcur, address, gbl->invauxfile[dbcur]) : nullptr);
        if (!certificate || !(fixget<u16>(certificate, rec::aux::flags) & rec::aux::f_amount)) continue;
        const i64 missing = -(parts_on_hand(certificate) + change);
        if (missing <= 0) continue;
        const std::string question = "?$" + quantity_text(missing) + " of gift certificate " +
                                     text_in(certificate, rec::aux::number) + " are spent already - continue";
        if (!user_agrees(question.c_str())) return false;
    }
    return true;
}

bool stops_at_none()
{
    uchar wanted[100];
    return get_pref(nullptr, -1, "STOP NEGATIVE INVENTORY", wanted)[0] == 'Y';
}

bool keeps_rest(u16 dbcur, DMA order)
{
    const Record record(order ? rcredf(dbcur, order, gbl->sofile[dbcur]) : nullptr);
    return order && !(record && fixget<u16>(record, rec::item_so::status) & rec::item_so::f_quote);
}

std::map<DMA, i64> spoken_for(MMD* invoice)
{
    std::map<DMA, i64> items;
    if (DatabaseIsSeedCompany()) return items;
    const bool put_by = fixget<u16>(invoice, si::status) & si::f_layaway,
               is_to_come = !keeps_rest(get_thread_dbcur(), rlget(invoice, si::order, 1));
    for (u16 line = 1; line <= rllin(invoice, si::item); ++line) {
        const i64 shipped = quantity_in(fdget(invoice, si::shipped, line));
        const i64 ordered = quantity_in(fdget(invoice, si::ordered, line));
        i64 open = put_by ? shipped : 0;
        if (is_to_come) open += std::max<i64>(ordered - shipped, 0);
        if (const DMA item = rlget(invoice, si::item, line); item && open) items[item] += open;
    }
    return items;
}

bool speak_for(const std::map<DMA, i64>& before, const std::map<DMA, i64>& now)
{
    std::map<DMA, i64> changes = now;
    for (const auto& [item, quantity] : before) changes[item] -= quantity;
    return std::all_of(changes.begin(), changes.end(), [](const auto& change) {
        DMA item = change.first;
        i64 quantity = change.second;
        return !quantity || !krt_is_on_file(get_thread_dbcur(), item) ||
               invmod(0, &item, nullptr, nullptr, nullptr, nullptr, nullptr, &quantity, nullptr, nullptr, nullptr, 0);
    });
}

void comes_back_as_sold(u16 item, u16 line, MMD* invoice, u16 sold)
{
    const DMA machine = rlget(nullptr, u16(item + 1), line);
    if (!machine || rlget(invoice, si::serial, sold) != machine) return;
    for (const auto& [behind, relation] : {std::pair{2, si::lot}, {3, si::location}})
        if (const u16 part = u16(item + behind); !rlget(nullptr, part, line))
            rlput(nullptr, part, line, rlget(invoice, relation, sold));
}

}  // namespace trade
