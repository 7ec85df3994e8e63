// What goods on lines have moved in stock, what that cost, and how it is taken back.
#include "bills.h"
#include "checks.h"
#include "on_file.h"
#include "../document/making.h"
#include "rec/company.h"
#include "rec/inv.h"
#include "rec/one.h"

namespace trade
{

bool was_bought_for_use(u16 dbcur, const Goods& goods, DMA account)
{
    return goods.moved_at && moved_no_goods(goods.moved) && is_bought_for_use(dbcur, goods, account);
}

bool Goods::moves_like(const Goods& other) const
{
    return item == other.item && serial == other.serial && lot == other.lot && place == other.place &&
           quantity == other.quantity && is_used == other.is_used && corrects == other.corrects &&
           price == other.price && posted == other.posted &&
           (quantity < 0 || posted || cost == other.cost);  // what leaves costs what it did
}

// There is one machine of each serial number: it leaves from where it stands, and costs what it did, whatever lot and
// place were typed with it.
static void leave_where_it_stands(Goods& g)
{
    const u16 dbcur = get_thread_dbcur();
    if (!g.serial || g.quantity >= 0) return;
    const Record item(rcredf(dbcur, g.item, gbl->invfile[dbcur]));
    for (u16 line = item ? fdlin(item, rec::inv::stock_quantity) : u16(0); line; --line) {
        if (rlget(item, rec::inv::stock_serial, line) != g.serial) continue;
        if (s8btd(fdget(item, rec::inv::stock_quantity, line)) <= 0) continue;
        g.lot = rlget(item, rec::inv::stock_lot, line);
        g.place = rlget(item, rec::inv::stock_location, line);
    }
}

// Work has no stock to stay out of, and its cost is kept wherever it is posted. What was still counted when it was bought
// would move as it did then.
static bool stays_out_of_stock(const Goods& goods)
{
    if (!goods.is_used || !moved_no_goods(goods.moved_before)) return goods.is_used;
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, goods.item, gbl->invfile[dbcur]));
    return item && (!(fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock) || rllin(item, rec::inv::part));
}

static i64 pieces_of(const Goods& g, Quantity quantity)
{
    return g.as_bought && g.pieces ? share(quantity, g.pieces, one_piece) : i64(quantity);
}

static ToMove wanted_of(const Goods& g)
{
    ToMove wanted{g.item, {g.serial, g.lot, g.place, g.come_on}, pieces_of(g, g.quantity)};
    wanted.cents = g.posted;
    wanted.price = g.price;
    if (!g.posted && g.quantity > 0 && g.cost > 0) wanted.cents = price_of_all(g.cost, g.quantity);
    if (g.as_bought && g.come_on) wanted.flags = STOCK_AS_BOUGHT | STOCK_FROM_VENDOR;
    wanted.moved_before = g.moved_before;
    wanted.quantity_before = pieces_of(g, g.quantity_before);
    return wanted;
}

UnitPrice cost_of(const Goods& goods)
{
    Goods asked = goods;
    leave_where_it_stands(asked);
    if (asked.has_place && !asked.place) asked.place = gbl->G_default_location;
    i64 cost = 0;
    plan_moves(wanted_of(asked), cost);
    return UnitPrice(cost);
}

i64 cents_posted(const Goods& goods)
{
    const i64 cents = cents_of(goods.moved);
    return moved_no_goods(goods.moved) && !cents ? price_of_all(goods.moved_at.value_or(UnitPrice()), goods.quantity)
                                                 : cents;
}

// A cost of one has four decimals: for a hundred pieces that may be a cent.
static bool is_rounding(i64 cents, i64 quantity) { return std::abs(cents) <= 1 + std::abs(quantity) / 1000000; }

// One of these goods costs what their bill says, also when it was put right since: their stock line can't say it once the last
// of them is gone. Where the bill was deleted, or hadn't come when they left for nothing, their item says it.
static std::optional<UnitPrice> cost_by_now(const Moved& move)
{
    const u16 dbcur = get_thread_dbcur();
    const Record bill(move.at.source ? rcred(dbcur, move.at.source) : nullptr);
    if (!bill) {
        const Record item(move.at.source || !move.cents ? rcredf(dbcur, move.item, gbl->invfile[dbcur]) : nullptr);
        return item ? std::optional(UnitPrice(fixget<i64>(item, rec::inv::cost))) : std::nullopt;
    }
    const bool is_check = bill->MMD_RCD->RCD_fl != gbl->pifile[dbcur];
    const auto is_same = [&move](const Moved& one) {
        return one.item == move.item && one.stock_line == move.stock_line;
    };
    for (const Goods& g : goods_on(bill, is_check ? checks::bought_slots : received_slots))
        if (g.item == move.item && std::ranges::any_of(g.moved, is_same))
            return UnitPrice(share(*g.moved_at, one_piece, g.pieces));
    return {};
}

static i64 worth_by_now(const Moved& move)
{
    const std::optional<UnitPrice> cost = move.quantity && move.stock_line ? cost_by_now(move) : std::nullopt;
    const i64 now = cost ? price_of_all(*cost, Quantity(move.quantity)) : move.cents;
    return is_rounding(now - move.cents, move.quantity) ? move.cents : now;
}

i64 cost_of_taken(const Goods& goods, i64 quantity)
{
    i64 cents = 0;
    for (const Moved& one : goods.moved) cents -= worth_by_now(one);
    return share(cents, quantity, -goods.quantity);
}

// They come back to where they had left, unless somebody has typed another cost than theirs: then they lie apart.
static void come_back_as_sold(Goods& g)
{
    const i64 posted = g.posted.value_or(price_of_all(g.cost, g.quantity)),
              then = share(-cents_of(g.moved_before), g.quantity, -g.quantity_before);
    const bool cost_that = is_rounding(posted - then, g.quantity);
    for (Moved& one : g.moved_before) {
        if (cost_that)
            one.cents = worth_by_now(one);
        else
            one.stock_line = 0;
    }
}

static bool move_goods(Goods& g)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, g.item, gbl->invfile[dbcur]));
    g.moved_at = g.cost;
    g.moved = {{g.item}};
    if (!item || stays_out_of_stock(g)) return true;
    leave_where_it_stands(g);
    if (g.has_place && !g.place) g.place = gbl->G_default_location;
    if (g.as_bought && !g.pieces) g.pieces = Quantity(fixget<i32>(item, rec::inv::unit_factor));
    if (!g.pieces) g.pieces = one_piece;
    const bool forgets = has_no_stock(item);  // no stock remembers what an hour has cost
    if (forgets && g.as_bought && g.quantity > 0) g.cost_before = fixget<i64>(item, rec::inv::cost);
    if (g.quantity > 0 && g.quantity_before < 0) come_back_as_sold(g);
    i64 cost = 0;
    if (!move_stock(wanted_of(g), cost, g.moved)) return false;
    g.moved_at = g.posted ? abs(price_of_one(*g.posted, g.quantity)) : UnitPrice(cost);
    return true;
}

// What a mistyped bill has told its item.
static bool take_back_cost(const Goods& g)
{
    if (!g.as_bought || !g.come_on || g.quantity <= 0 || !g.moved_at) return true;
    return forget_cost(g.item, share(*g.moved_at, one_piece, g.pieces ? g.pieces : one_piece), g.cost_before);
}

// ---- What goods cost later. A document gives back just its moves. By now their goods may cost something else: their bill was
// put right since, or is gone. The stock is worth that at once, and a document of the journal posts the difference.

// Its lines name items, and move none.
bool says_later_cost(MMD* journal)
{
    return std::ranges::any_of(goods_on(journal, entered_slots), [](const Goods& g) { return g.item && !g.quantity; });
}

// One line for the shelf, and one for what is gone, of all that is worth more or less by now.
static bool file_later_costs(const Moves& later)
{
    const u16 dbcur = get_thread_dbcur();
    std::map<std::array<DMA, 4>, Moves> places;
    for (const Moved& one : later)
        if (one.cents) places[{one.item, one.at.serial, one.at.lot, one.at.location}].push_back(one);
    std::erase_if(places, [](const auto& place) { return !cents_of(place.second); });
    if (places.empty()) return true;
    const Record company(rcone(dbcur, rec::one::company));
    Making making(dbcur, places::journal_documents);
    std::vector<Goods> lines;
    JournalMap map;
    const auto post = [&](const char* words, const Goods& goods, i64 cents, const GL& account) {
        lines.push_back(goods);
        fdput(making.record(), rec::gj::description, u16(lines.size()), words);
        map.add(making.record(), rec::gj::line, u16(lines.size()), cents, account);
    };
    for (const auto& [place, moves] : places) {
        Goods own{place[0], place[1], place[2], place[3]};
        own.moved_at = UnitPrice();
        own.moved = moves;
        const Record item(rcredf(dbcur, own.item, gbl->invfile[dbcur]));
        post("Later cost", own, cents_of(moves), account_of_item(item, stock_account, company, own));
        post("Later cost of what is gone", {}, -cents_of(moves), account_of_item(item, cost_account, company, own));
    }
    store_goods(making.record(), entered_slots, lines);
    return making.post(map, {.day = today_in_period(), .kind = TJ_JOURNAL}) && making.keep();
}

// Goods that are back, or have left again, are worth what they cost by now. "later" says how much more that is.
static bool take_back(const Goods& g, Moves& later)
{
    Moves back;
    for (const Moved& one : g.moved) {
        const bool is_own = g.come_on && one.at.source == g.come_on;
        const i64 worth = is_own ? one.cents : worth_by_now(one);
        back.push_back({one.item, one.stock_line, -one.quantity, -worth, one.at});
        later.push_back({one.item, one.stock_line, 0, one.cents - worth, one.at});
    }
    return make_moves(back) && take_back_cost(g);
}

// Other goods of the same items may stand for those that are gone.
static bool settle_later_costs(Moves& later)
{
    std::erase_if(later, [](const Moved& one) { return !krt_is_on_file(get_thread_dbcur(), one.item); });
    std::set<DMA> items;
    for (const Moved& one : later) items.insert(one.item);
    for (const DMA item : items) {
        const Moves rest = plan_later_costs(item);
        if (!make_moves(rest)) return false;
        later.insert(later.end(), rest.begin(), rest.end());
    }
    return file_later_costs(later);
}

// ---- Documents that move goods

void MovingDocument::comes_back()
{
    if (const GoodsSlots* const slots = goods_slots()) goods = goods_on(block.record, *slots);
    for (Goods& g : goods) g.is_back = true;
}

// The inventory account would hold what nobody could tell the goods of, and nobody could sell a machine without its
// number. Null: all of them are there.
static const char* doubt_of_deleted(u16 dbcur, const std::vector<Goods>& goods)
{
    const auto is_gone = [dbcur](DMA one) { return one && !krt_is_on_file(dbcur, one); };
    const char* doubt = nullptr;
    for (const Goods& g : goods) {
        if (std::ranges::any_of(g.moved, [&](const Moved& one) { return one.quantity && is_gone(one.item); }))
            return "?An item on it was deleted. Its cost moves, and no stock - continue";
        if (g.moves() && !moved_no_goods(g.moved) && (is_gone(g.serial) || is_gone(g.lot) || is_gone(g.place)))
            doubt = "?A serial number, lot or location on it was deleted. Its goods move without it - continue";
    }
    return doubt;
}

const Ending* MovingDocument::choose_ending()
{
    const Ending* const ending = Posted::choose_ending();
    const GoodsSlots* const slots =
        ending && (has_effect() || ending->fate == Fate::unvoided) ? goods_slots() : nullptr;
    const char* const doubt = slots ? doubt_of_deleted(dbcur, goods_on(block.record, *slots)) : nullptr;
    return doubt && !user_agrees(doubt) ? nullptr : ending;
}

// What one cost, and its item said before; then each move: its stock line, quantity and cents, and five links.
static void store_moves(MMD* document, const GoodsSlots& slots, u16 line, const Goods& g, u16& links)
{
    std::string text = std::to_string(*g.moved_at) + " " + std::to_string(g.cost_before);
    for (const Moved& one : g.moved) {
        for (const i64 number : {one.stock_line, one.quantity, one.cents}) text += " " + std::to_string(number);
        for (const DMA link : {one.item, one.at.serial, one.at.lot, one.at.location, one.at.source})
            rlput(document, slots.moved, ++links, link);
    }
    fdput(document, slots.moved_at, line, text.c_str());
}

static void read_moves(MMD* document, const GoodsSlots& slots, u16 line, Goods& g, u16& links)
{
    const std::string numbers = text_in(document, slots.moved_at, line);
    const char* at = numbers.c_str();
    const auto read = [&at](i64& number) {
        char* end;
        number = std::strtoll(at, &end, 10);
        return std::exchange(at, end) != end;
    };
    i64 cost = 0, pieces = 0;
    if (!read(cost)) return;
    g.moved_at = UnitPrice(cost);
    read(g.cost_before);
    for (Moved one; read(one.stock_line) && read(one.quantity) && read(one.cents); g.moved.push_back(one)) {
        for (DMA* const to : {&one.item, &one.at.serial, &one.at.lot, &one.at.location, &one.at.source})
            *to = rlget(document, slots.moved, ++links);
        if (one.item == g.item) pieces += one.quantity;
    }
    g.pieces = Quantity(share(pieces, one_piece, g.quantity));
}

void move_as(Goods& goods, const Goods& others)
{
    goods.pieces = others.pieces;
    goods.moved_before = others.moved;
    goods.quantity_before = others.quantity;
}

std::vector<Goods> goods_on(MMD* document, const GoodsSlots& slots)
{
    if (DatabaseIsSeedCompany()) return {};
    std::vector<Goods> lines(std::max(rllin(document, slots.item), fdlin(document, slots.quantity)));
    u16 links = 0;
    for (u16 line = 1; line <= lines.size(); ++line) {
        Goods& g = lines[line - 1u];
        g.item = rlget(document, slots.item, line);
        g.serial = rlget(document, slots.serial, line);
        if (slots.lot) g.lot = rlget(document, slots.lot, line);
        if (slots.place) g.place = rlget(document, slots.place, line);
        g.has_place = slots.place;
        const uchar* const quantity = fdget(document, slots.quantity, line);
        g.quantity = Quantity(slots.typed ? slots.typed * quantity_in(quantity) : s8btd(quantity));
        read_moves(document, slots, line, g, links);
    }
    return lines;
}

void store_goods(MMD* document, const GoodsSlots& slots, const std::vector<Goods>& lines)
{
    u16 links = 0;
    for (u16 line = 1; line <= lines.size(); ++line) {
        const Goods& g = lines[line - 1u];
        uchar text[32];
        if (g.quantity && !slots.typed) fdput(document, slots.quantity, line, s8dtb(g.quantity, text, 31));
        if (g.moved_at) store_moves(document, slots, line, g, links);
        for (const auto& [relation, link] :
             {std::pair{slots.item, g.item}, {slots.serial, g.serial}, {slots.lot, g.lot}, {slots.place, g.place}})
            if (relation && link) rlput(document, relation, line, link);
    }
}

void post_cost_of_sales(JournalMap& map, u16 dbcur, const std::vector<Goods>& lines,
                        const std::function<GL(u16 line)>& where)
{
    for (u16 line = 1; line <= lines.size(); ++line) {
        const Goods& goods = lines[line - 1u];
        for (const Moved& one : goods.moved) {
            const Record item(!one.stock_line && one.cents ? rcredf(dbcur, goods.item, gbl->invfile[dbcur]) : nullptr);
            if (!item) continue;
            const Record company(rcone(dbcur, rec::one::company)), own(rcredf(dbcur, one.item, gbl->invfile[dbcur]));
            GL centres = where(line);
            centres.job = 0;  // it had nothing to do with what was sold
            const bool is_work = one.item != goods.item && krt_link_on_file(own, rec::inv::accounts, 1);
            map.add(one.cents, account_of_item(own, is_work ? stock_account : cost_account, company, goods, centres));
            map.add(-one.cents, account_of_item(item, stock_account, company, goods, centres));
        }
    }
}

void post_cost_of_sales(JournalMap& map, MMD* document, const GoodsSlots& slots, const GL& centres)
{
    const std::vector<Goods> lines = goods_on(document, slots);
    const auto line_in_entry = [&](u16 line) { return sbtos(fdget(document, slots.line, line)); };
    post_cost_of_sales(map, get_thread_dbcur(), lines, [&](u16 line) {
        const i16 number = line_in_entry(line);
        return number > 0 ? map.line(u16(number)).account : centres;
    });
}

void MovingDocument::post_further(JournalMap& map) const
{
    if (const GoodsSlots* const slots = goods_slots()) post_cost_of_sales(map, block.record, *slots, centres_of(*this));
}

bool take_back_all(const std::vector<Goods>& lines)
{
    Moves later;
    for (const Goods& g : lines)
        if (!take_back(g, later)) return false;
    return settle_later_costs(later);
}

// A corrected line moves its goods as it had before, as many of them as it still has. Another number of kits is put together of
// the parts that they have today.
static bool is_corrected_to(const Goods& old, const Goods& now)
{
    const auto is_itself = [&now](const Moved& one) { return one.item == now.item && one.quantity; };
    return old.item == now.item && old.serial == now.serial && old.lot == now.lot && old.place == now.place &&
           old.corrects == now.corrects && old.is_used == now.is_used && (old.quantity < 0) == (now.quantity < 0) &&
           (old.quantity == now.quantity || (now.moved_before.empty() && std::ranges::any_of(old.moved, is_itself)));
}

// Lines that are the same as before keep their moves. Answers the others.
static std::vector<Goods*> keep_same(std::vector<Goods>& before, std::vector<Goods>& now)
{
    std::vector<Goods*> others;
    for (Goods& g : now) {
        if (!g.moves()) continue;
        const auto is_same = [&g](const Goods& old) { return !old.is_back && g.moves_like(old); };
        auto same = std::ranges::find_if(before, is_same);
        if (same == before.end() && g.has_place && !g.place) {
            g.place = gbl->G_default_location;
            same = std::ranges::find_if(before, is_same);
        }
        if (same == before.end()) {
            others.push_back(&g);
            continue;
        }
        g.moved_at = same->moved_at;
        g.cost_before = same->cost_before;
        g.pieces = same->pieces;
        g.moved = same->moved;
        before.erase(same);
    }
    return others;
}

bool exchange_goods(const std::vector<Goods>& before, std::vector<Goods>& now)
{
    std::vector<Goods> gone = before;
    for (Goods& old : gone)  // the screen shows no serial number that was deleted since
        for (DMA* const part : {&old.serial, &old.lot, &old.place})
            if (*part && !krt_is_on_file(get_thread_dbcur(), *part)) *part = 0;
    const std::vector<Goods*> come = keep_same(gone, now);
    Moves later;
    for (const Goods& old : gone)
        if (!old.is_back && !take_back(old, later)) return false;
    for (Goods* const g : come) {
        const auto former = std::ranges::find_if(gone, [g](const Goods& old) { return is_corrected_to(old, *g); });
        if (former != gone.end()) {
            if (!former->moved.empty()) move_as(*g, *former);
            gone.erase(former);
        }
        if (!move_goods(*g)) return false;
    }
    return settle_later_costs(later);
}

}  // namespace trade
