// What moving goods does to their items: which stock lines they leave and come to, and what they cost.
#include "shelf.h"
#include "locked.h"
#include "on_file.h"
#include <map>
#include "rec/company.h"
#include "rec/one.h"

namespace
{

constexpr u16 NO_STOCK = rec::inv::f_no_stock, KEEP_COST = rec::inv::f_fixed_cost, AVERAGE = rec::inv::f_average,
              UNIT_COST = rec::inv::f_unit_cost, LAST_FIRST = rec::inv::f_last_first, MARKUP = rec::inv::f_markup;

i64 unit_cost(MMD* item) { return fixget<i64>(item, rec::inv::cost); }

// How goods are costed whose items don't say it themselves.
u16 usual_costing(u16 dbcur)
{
    constexpr u16 ways[] = {0, 0, LAST_FIRST, AVERAGE, UNIT_COST, KEEP_COST};
    const Record company(rcone(dbcur, rec::one::company));
    const i64 way = company ? s8btd(fdget(company, rec::company::values, rec::company::l_costing)) : 0;
    return way > 0 && way < i64(std::size(ways)) ? ways[way] : u16(0);
}

// "*50" adds half of the cost, "/50" twice the cost, "50" half a dollar.
i64 with_markup(MMD* item, i64 cost)
{
    const std::string rule(ctext(fdget(item, rec::inv::markup, 1)).line());
    const bool is_share = rule.starts_with('*') || rule.starts_with('/');
    const i64 number = s8btd(rule.c_str() + is_share);
    if (rule.starts_with('*')) return cost + product_by(cost, number, 100);
    if (rule.starts_with('/')) return cost + product_by(cost, 100, number);
    return cost + number * 100;
}

void follow_cost_with_prices(MMD* item, i64 cost)
{
    if (fixget<u64>(item, rec::inv::base_price) != ~u64(0)) return;
    for (u16 line = 1; line <= fdlin(item, rec::inv::price_margin); ++line) {
        const uchar* text = fdget(item, rec::inv::price_margin, line);
        const i64 margin = s8btd(text);
        if (ctext(text).line().empty() || margin >= whole_share) continue;  // no price earns the whole of itself
        fdput(item, rec::inv::price, line, std::to_string(product_by(cost, whole_share, whole_share - margin)).c_str());
    }
}

// A record that must change and is held by another user stops the whole filing: stock left wrong in silence is worse.
MMD* read_to_change(u16 dbcur, DMA address, u16 file)
{
    MMD* record = rcredlf(dbcur, address, file);
    const uchar* holder = krt_locked_by();
    if (record || !holder[0]) return record;
    message(MSGF_TIMED | MSGF_ATTENTION, locked_by(holder, "Nothing was filed.").c_str());
    krt_rollback();
    return nullptr;
}

// ---- What would move

constexpr u16 deepest_kit = 16;

struct Part {
    DMA item;
    i64 quantity;
    bool is_work;  // nobody counts it
    Worth worth = 0;
};

class Plan
{
public:
    explicit Plan(const ToMove& wanted, u16 only_part = 0);
    i64 make();  // answers what one costs

    Moves moves;
    std::vector<Part> parts;  // with what they cost
    bool is_endless = false;  // a kit is a part of itself

private:
    Shelf shelf_of(DMA item) const;
    void find_parts(DMA item, i64 quantity, u16 depth = 0);
    bool find_parts_moved_before();
    i64 cost_of_one(MMD* item, i64 own) const;
    void issue(Part& part);
    i64 issue_all(MMD* item);
    void weigh_parts();
    void receive(const Part& part, i64 cents);
    i64 receive_all();

    ToMove wanted_;
    i64 posted_ = 0;  // cents that the account of the goods gains
    const u16 only_part_;
    const u16 dbcur_ = get_thread_dbcur();
};

// Gift certificates are kept as money, which comes when they are sold, and costs nothing.
Plan::Plan(const ToMove& wanted, u16 only_part) : wanted_(wanted), only_part_(only_part)
{
    const Record item(rcredf(dbcur_, wanted.item, gbl->invfile[dbcur_]));
    if (!item || !(fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount)) return;
    wanted_.quantity = -product_by(wanted.quantity, wanted.price, one_piece);
    wanted_.cents = 0;
    wanted_.moved_before = {};
}

Shelf Plan::shelf_of(DMA item) const
{
    const Record record(rcredf(dbcur_, item, gbl->invfile[dbcur_]));
    return Shelf(record, u16(stock_flags(dbcur_, record) | (item == wanted_.item ? wanted_.flags : 0)));
}

// Those of kits in kits, too.
void Plan::find_parts(DMA item, i64 quantity, u16 depth)
{
    const Record record(rcredf(dbcur_, item, gbl->invfile[dbcur_]));
    if (!record) return;
    const bool has_none = has_no_stock(record);
    if (!has_none || !rlget(record, rec::inv::part, 1)) {
        const auto same = std::ranges::find(parts, item, &Part::item);
        if (same == parts.end()) return parts.push_back({item, quantity, has_none});
        same->quantity += quantity;
        return;
    }
    is_endless |= depth > deepest_kit;
    for (u16 n = 1; n <= rllin(record, rec::inv::part) && !is_endless; ++n)
        if (depth || !only_part_ || n == only_part_)
            find_parts(rlget(record, rec::inv::part, n),
                       product_by(s8btd(fdget(record, rec::inv::part_quantity, n)), quantity, one_piece),
                       u16(depth + 1));
}

// What had moved for as many of them moves again, whatever the item says today.
bool Plan::find_parts_moved_before()
{
    if (wanted_.moved_before.empty() || !wanted_.quantity_before) return false;
    for (const Moved& one : wanted_.moved_before) {
        if (!one.quantity && (one.stock_line || one.item == wanted_.item)) continue;  // beside the goods
        auto part = std::ranges::find(parts, one.item, &Part::item);
        if (part == parts.end()) part = parts.insert(part, {one.item, 0, true});
        part->quantity += one.quantity;
        part->is_work &= !one.quantity;
        part->worth -= one_cent * one.cents;
    }
    for (Part& part : parts) {
        part.quantity = product_by(part.quantity, wanted_.quantity, wanted_.quantity_before);
        part.worth = part.worth * wanted_.quantity / wanted_.quantity_before;
        if (part.worth < 0) part.worth = -part.worth;
    }
    return true;
}

// Some items say it, or that it is a part of the price; else it is what those cost that leave.
i64 Plan::cost_of_one(MMD* item, i64 own) const
{
    const u32 second = fixget<u32>(item, rec::inv::flags2);
    const u16 flags = u16(stock_flags(dbcur_, item) | wanted_.flags);
    const bool is_kit = parts.empty() || parts[0].item != wanted_.item;
    i64 cost = 0;
    if (second & rec::inv::f2_by_count)
        cost = product_by(second >> 25, wanted_.price, 100);
    else if (!is_kit && flags & (UNIT_COST | KEEP_COST) && !(flags & AVERAGE))
        cost = unit_cost(item);
    if (!cost) cost = own;
    return flags & MARKUP ? with_markup(item, cost) : cost;
}

void Plan::issue(Part& part)
{
    Shelf shelf = shelf_of(part.item);
    if (part.is_work) {
        if (!part.worth) part.worth = -Worth(shelf.cost) * part.quantity;
        return moves.push_back({part.item, 0, 0, -in_cents(part.worth)});
    }
    part.worth = shelf.issue(wanted_, -part.quantity);
    moves.insert(moves.end(), shelf.moves.begin(), shelf.moves.end());
}

i64 Plan::issue_all(MMD* item)
{
    Worth worth = 0;
    i64 cents = 0;
    for (Part& part : parts) {
        issue(part);
        worth += part.worth;
        cents += in_cents(part.worth);
    }
    const i64 own = divided(worth, -wanted_.quantity), cost = cost_of_one(item, own);
    if (!wanted_.cents) posted_ = cost == own ? -cents : in_cents(Worth(cost) * wanted_.quantity);
    return cost;
}

// What they would cost if they left now. A vendor is paid for goods, not for the work in a kit.
void Plan::weigh_parts()
{
    Worth all = 0;
    for (Part& part : parts) {
        Shelf shelf = shelf_of(part.item);
        if (!part.worth)
            part.worth = part.is_work || part.item == wanted_.item
                             ? Worth(shelf.cost) * part.quantity
                             : shelf.issue({part.item, wanted_.at, -part.quantity}, part.quantity);
        if (part.worth < 0 || (part.is_work && wanted_.flags & STOCK_FROM_VENDOR)) part.worth = 0;
        all += part.worth;
    }
    for (Part& part : parts)
        if (!all) part.worth = std::max<i64>(part.quantity, 1);
}

void Plan::receive(const Part& part, i64 cents)
{
    if (part.is_work) return moves.push_back({part.item, 0, 0, cents});
    Shelf shelf = shelf_of(part.item);
    shelf.receive(wanted_, part.quantity, cents);
    moves.insert(moves.end(), shelf.moves.begin(), shelf.moves.end());
}

// The parts of a kit share what is posted for it.
i64 Plan::receive_all()
{
    if (parts.size() > 1 || !wanted_.cents) weigh_parts();
    Worth worth = 0;
    for (const Part& part : parts) worth += part.worth;
    if (!wanted_.cents) posted_ = in_cents(worth);
    i64 left = posted_;
    for (const Part& part : parts) {
        const i64 cents = worth ? i64(left * part.worth / worth) : left;
        worth -= part.worth;
        left -= cents;
        receive(part, cents);
    }
    return divided(posted_ * one_cent, wanted_.quantity);
}

i64 Plan::make()
{
    const Record item(rcredf(dbcur_, wanted_.item, gbl->invfile[dbcur_]));
    if (!find_parts_moved_before()) find_parts(wanted_.item, wanted_.quantity);
    if (is_endless || !item) return 0;
    if (parts.empty() || (parts[0].item == wanted_.item && parts[0].is_work)) {
        // Work, and what else nobody counts. Of gift certificates each counts what is left on it.
        const bool is_money = fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount;
        moves = {{wanted_.item, 0, is_money ? wanted_.quantity : 0, 0, wanted_.at}};
        return wanted_.cents ? divided(*wanted_.cents * one_cent, wanted_.quantity)
                             : cost_of_one(item, unit_cost(item));
    }
    posted_ = wanted_.cents.value_or(0);
    const i64 cost = wanted_.quantity < 0 ? issue_all(item) : receive_all();
    const i64 cost_of_sales = posted_ - cents_of(moves);
    if (cost_of_sales || moves.empty()) moves.push_back({wanted_.item, 0, 0, cost_of_sales});
    return cost;
}

// ---- What moves

// Whatever number money was sold under is a gift certificate from then on.
bool count_part(u16 dbcur, DMA address, i64 quantity, bool is_money)
{
    Record part(address ? read_to_change(dbcur, address, gbl->invauxfile[dbcur]) : nullptr);
    if (!part) return !address || !krt_locked_by()[0];
    u16 kind = fixget<u16>(part, rec::aux::flags);
    if (is_money && !(kind & (rec::aux::f_serial | rec::aux::f_location))) kind |= rec::aux::f_amount;
    const i64 count = parts_on_hand(part) + quantity;
    fixput<i32>(part, rec::aux::on_hand, short_count(count));
    fixput<i64>(part, rec::aux::long_on_hand, count);
    kind = u16(kind & ~rec::aux::f_dormant);
    if (count <= 0 && kind & rec::aux::f_serial) kind |= rec::aux::f_dormant;
    fixput<u16>(part, rec::aux::flags, kind);
    return rcwrtd(dbcur, part.release()) != 0;
}

// A kit costs what its parts do, and each of them keeps what it has cost in it.
bool note_cost_in_kit(u16 dbcur, DMA address, int field, i64 cost)
{
    Record item(read_to_change(dbcur, address, gbl->invfile[dbcur]));
    if (!item) return !krt_locked_by()[0];
    fixput<i64>(item, field, cost);
    if (!unit_cost(item)) fixput<i64>(item, rec::inv::cost, cost);
    return rcwrtd(dbcur, item.release()) != 0;
}

bool note_costs(const ToMove& wanted, const Plan& plan, i64 cost)
{
    const u16 dbcur = get_thread_dbcur();
    if (!plan.parts.empty() && plan.parts[0].item != wanted.item) {
        for (const Part& part : plan.parts)
            if (part.quantity &&
                !note_cost_in_kit(dbcur, part.item, rec::inv::kit_cost, std::abs(divided(part.worth, part.quantity))))
                return false;
        return note_cost_in_kit(dbcur, wanted.item, rec::inv::cost, cost);
    }
    if (wanted.quantity < 0) return true;
    Record item(read_to_change(dbcur, wanted.item, gbl->invfile[dbcur]));
    if (!item) return !krt_locked_by()[0];
    const std::vector<StockLine> lines = StockLines(item).lines;  // others have come since: they say what one costs
    const bool is_newest = lines.empty() || std::ranges::any_of(plan.moves, [&lines](const Moved& one) {
                               return one.stock_line >= lines.back().number;
                           });
    const bool keeps = !is_newest || (stock_flags(dbcur, item) | wanted.flags) & KEEP_COST;
    if (wanted.flags & STOCK_AS_BOUGHT && !keeps) fixput<i64>(item, rec::inv::cost, cost);
    const i64 usual = unit_cost(item) ? unit_cost(item) : cost;  // what came back says nothing about it
    if (usual) follow_cost_with_prices(item, usual);             // what was free is not sold for nothing
    return rcwrtd(dbcur, item.release()) != 0;
}

bool refuses_varieties()
{
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    return DatabaseIsSeedCompany();
}

// Scripts leave out what they don't know.
template <class Value>
Value value_of(const Value* given)
{
    return given ? *given : Value();
}

// As a document does, but for the moves, which nobody keeps. False: another user holds what must change.
bool adjust_stock(ToMove wanted, MMD* item, i64 more, i64& cost)
{
    const bool is_kit = has_no_stock(item) && rlget(item, rec::inv::part, 1);
    if (wanted.quantity > 0 && !is_kit) wanted.cents = divided(__int128(cost + more) * wanted.quantity, i64(one_cent));
    if (krt_pws()->G_1control & GC1_COST_ONLY) return plan_moves(wanted, cost), true;
    const i64 usual = cost;
    Moves moved;
    return move_stock(wanted, cost, moved) &&
           (wanted.quantity > 0 || unit_cost(item) ||
            note_cost_in_kit(get_thread_dbcur(), wanted.item, rec::inv::cost, usual));
}

DMA add_to_counts(DMA address, i64 in_transit, i64 committed)
{
    if (!in_transit && !committed) return address;
    const u16 dbcur = get_thread_dbcur();
    Record item(read_to_change(dbcur, address, gbl->invfile[dbcur]));
    if (!item) return 0;
    for (const auto& [slot, more] : {std::pair{rec::inv::in_transit, in_transit}, {rec::inv::committed, committed}})
        fixput<i32>(item, slot, i32(fixget<i32>(item, slot) + more));
    return rcwrtd(dbcur, item.release());
}

}  // namespace

// Whoever sells a kit takes its parts off their shelves: one that is bought comes to stand there.
bool has_no_stock(MMD* item)
{
    const u16 own = fixget<u16>(item, rec::inv::flags);
    return own & NO_STOCK || (own & rec::inv::f_kit && rlget(item, rec::inv::part, 1));
}

u16 stock_flags(u16 dbcur, MMD* item)
{
    const u16 own = u16(fixget<u16>(item, rec::inv::flags) | (has_no_stock(item) ? NO_STOCK : 0));
    return own & (LAST_FIRST | AVERAGE | UNIT_COST | KEEP_COST) ? own : u16(own | usual_costing(dbcur));
}

i64 worth_in_books(MMD* item) { return StockLines(item).cents(); }

Moves plan_moves(const ToMove& wanted, i64& cost)
{
    Plan plan(wanted);
    cost = plan.make();
    return plan.moves;
}

Moves plan_later_costs(DMA item)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcredf(dbcur, item, gbl->invfile[dbcur]));
    return Shelf(record, stock_flags(dbcur, record)).later_costs();
}

bool make_moves(const Moves& moves)
{
    const u16 dbcur = get_thread_dbcur();
    std::map<DMA, Moves> items;
    for (const Moved& one : moves)
        if (one.stock_line || one.quantity) items[one.item].push_back(one);
    for (const auto& [address, own] : items) {
        Record item(read_to_change(dbcur, address, gbl->invfile[dbcur]));
        if (!item && krt_locked_by()[0]) return false;
        if (!item) continue;  // deleted since
        const bool is_money = fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount;
        StockLines stock(item);
        for (const Moved& one : own)
            if (one.stock_line) stock.add(one);
        stock.store(item, stock_flags(dbcur, item) & AVERAGE);
        if (!rcwrtd(dbcur, item.release())) return false;
        for (const Moved& one : own)
            for (const DMA part : {one.at.serial, one.at.lot, one.at.location})
                if (one.quantity && !count_part(dbcur, part, one.quantity, is_money)) return false;
    }
    return true;
}

bool move_stock(const ToMove& wanted, i64& cost, Moves& moved)
{
    Plan plan(wanted);
    cost = plan.make();
    moved = plan.moves;
    if (!plan.is_endless) return make_moves(moved) && note_costs(wanted, plan, cost);
    const u16 dbcur = get_thread_dbcur();
    const Record kit(rcredf(dbcur, wanted.item, gbl->invfile[dbcur]));
    krt_rollback();  // first: the box waits for a key, and waiting lands what was written
    message(MSGF_NOTE | MSGF_LOG, ("Item " + std::string(ctext(fdget(kit, rec::inv::number, 1)).line()) +
                                   " is a part of itself. Nothing was filed.")
                                      .c_str());
    return false;
}

bool forget_cost(DMA address, i64 told, i64 before)
{
    const u16 dbcur = get_thread_dbcur();
    Record item(read_to_change(dbcur, address, gbl->invfile[dbcur]));
    if (!item) return !krt_locked_by()[0];
    i64 now = has_no_stock(item) ? before : told;
    for (const StockLine& line : StockLines(item).lines)
        if (line.quantity > 0 && line.cents > 0) now = divided(line.cents * one_cent, line.quantity);
    if (now == told || std::abs(unit_cost(item) - told) > 1) return true;
    fixput<i64>(item, rec::inv::cost, now);
    follow_cost_with_prices(item, now);
    return rcwrtd(dbcur, item.release()) != 0;
}

DMA invmod(ushort flag, DMA* item, DMA* serial, DMA* lot, DMA* location, doubleint* on_hand, doubleint* in_transit,
           doubleint* committed, doubleint* cost, doubleint* cost_adjustment, doubleint* price, DMA document)
{
    const u32 control = krt_pws()->G_1control;
    const u16 dbcur = get_thread_dbcur();
    if (refuses_varieties()) {
        message(MSGF_LOG,
                "Attempt to adjust a variety record with invmod(). Please report this to your software supplier.");
        if (cost) *cost = 0;
        return 0;
    }
    const Record record(value_of(item) ? rcredf(dbcur, *item, gbl->invfile[dbcur]) : nullptr);
    if (!record) return 0;
    if (location && !*location) *location = gbl->G_default_location;
    const i64 factor = flag & STOCK_AS_BOUGHT ? fixget<i32>(record, rec::inv::unit_factor) : 0;
    for (doubleint* const count : {on_hand, in_transit, committed})
        if (factor && count) *count = product_by(*count, factor, one_piece);
    const i64 quantity = value_of(on_hand), given = value_of(cost);
    i64 each = control & (GC1_COST_ONLY | GC1_KEEP_COST) || given <= 0 ? unit_cost(record)
               : factor                                                ? product_by(given, one_piece, factor)
                                                                       : given;
    ToMove wanted{*item, {value_of(serial), value_of(lot), value_of(location), document}, quantity};
    wanted.price = value_of(price);
    wanted.flags = flag;
    if (quantity && !adjust_stock(wanted, record, value_of(cost_adjustment), each)) return 0;
    if (factor && quantity < 0) each = product_by(each, factor, one_piece);
    if (cost) *cost = control & GC1_KEEP_COST && given ? given : each;
    return control & GC1_COST_ONLY ? 0 : add_to_counts(*item, value_of(in_transit), value_of(committed));
}

void invadd(ushort dbcur, ushort flag, doubleint* on_hand, doubleint* cost, doubleint* cost_adjustment, MMD* record,
            DMA*, DMA* serial, DMA* lot, DMA* location, DMA document)
{
    const i64 quantity = value_of(on_hand);
    *cost += value_of(cost_adjustment);
    if (krt_pws()->G_1control & GC1_COST_ONLY) return;
    if (flag & NO_STOCK) return void(compose(dbcur, on_hand, cost, record, nullptr, serial, lot, location, 0));
    StockLines stock(record);
    stock.add({0,
               stock.new_number(),
               quantity,
               divided(__int128(*cost) * quantity, i64(one_cent)),
               {value_of(serial), value_of(lot), value_of(location), document}});
    stock.store(record, flag & AVERAGE);
    if (flag & STOCK_AS_BOUGHT && !(flag & KEEP_COST)) fixput<i64>(record, rec::inv::cost, *cost);
    follow_cost_with_prices(record, *cost);
}

ushort compose(ushort, doubleint* on_hand, doubleint* cost, MMD* kit, DMA*, DMA* serial, DMA* lot, DMA* location,
               ushort line)
{
    if (!rlget(kit, rec::inv::part, line ? line : 1)) return 0;
    const ToMove wanted{kit->MMD_RCD->RCD_mlDMA, {value_of(serial), value_of(lot), value_of(location)}, *on_hand};
    Plan plan(wanted, line);
    *cost = plan.make();
    *on_hand = 0;
    return make_moves(plan.moves);
}
