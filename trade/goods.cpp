// Goods on lines: entering them, and moving them in and out of stock.
#include "bills.h"
#include "checks.h"
#include "get.h"
#include "on_file.h"
#include "taken.h"
#include "../document/kept.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/one.h"
#include "rec/tj.h"

GBL* gbl = KRT_get_global();  // no load routine: nothing is exported by number here

namespace trade
{

static bool moved_none(const Goods& goods)
{
    return std::ranges::none_of(goods.moved, [](const Moved& one) { return one.quantity != 0; });
}

static bool moved_itself(const Goods& g)
{
    if (g.moved.size() != 1) return false;
    const Moved& one = g.moved[0];
    return one.item == g.item && one.quantity && !one.without_place && !one.without_lot;
}

namespace
{

// Work has no stock that remembers what an hour has cost.
bool forgets_cost(MMD* item)
{
    return fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock && !fixget<i32>(item, rec::inv::unit_factor);
}

// Unless a later bill has told another one since.
bool restore_cost(const Goods& g, UnitPrice mistaken)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(g.cost_before ? rcredlf(dbcur, g.item, gbl->invfile[dbcur]) : nullptr);
    if (!item || !forgets_cost(item) || fixget<i64>(item, rec::inv::cost) != mistaken) return true;
    fixput<i64>(item, rec::inv::cost, *g.cost_before);
    return rcwrt(dbcur, item) != 0;
}

// What the work in kits had cost moves nothing, and comes along. Cents, positive when they leave.
i64 take_work(std::vector<Moved>& moved, std::vector<Moved>& work)
{
    i64 cents = 0;
    for (const Moved& one : moved) {
        if (!one.is_work) continue;
        cents += one.cost_of_sales;
        work.push_back(one);
    }
    std::erase_if(moved, [](const Moved& one) { return one.is_work; });
    return cents;
}

// Answers what one cost. A lock that can't be had takes back all that was written, and says so.
std::optional<UnitPrice> move(u16 flags, Goods& g, i64 quantity, UnitPrice one, TakenBefore& before)
{
    if (!g.moves()) return one;
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, g.item, gbl->invfile[dbcur]));
    if (!item) return one;  // deleted since
    const i64 counted = quantity;
    i64 cost = one, price = g.price;
    const Quantity pieces(fixget<i32>(item, rec::inv::unit_factor)), today = pieces ? pieces : one_piece;
    if (g.as_bought && !g.pieces) g.pieces = today;
    if (g.as_bought && (flags & STOCK_TAKEN_BACK || g.pieces != today)) {  // kegs may be larger today
        quantity = share(quantity, g.pieces, one_piece);
        cost = share(cost, one_piece, g.pieces);
    } else if (g.as_bought) {
        flags |= g.bought_by && !g.is_outdated ? STOCK_AS_BOUGHT : u16(STOCK_AS_BOUGHT | STOCK_KEEPS_COST);
        if (g.bought_by && quantity > 0 && forgets_cost(item)) g.cost_before = fixget<i64>(item, rec::inv::cost);
    }
    if (g.comes_again) flags |= STOCK_COMES_AGAIN;
    if (g.sent_back) flags |= STOCK_SENT_BACK;
    // A kit that comes back is posted at what it had cost: its parts share that, whatever they cost today.
    const bool has_own_cost = quantity > 0 && cost > 0 && !(flags & STOCK_TAKEN_BACK) && rllin(item, rec::inv::part);
    std::optional<i64> posted = g.posted;
    if (!posted && has_own_cost && !follows_price(item)) {
        posted = price_of_all(UnitPrice(cost), Quantity(quantity));
        flags |= STOCK_GIVEN_BACK;
    }
    if (g.pays_work) flags |= STOCK_GIVEN_BACK;
    std::vector<Moved> work;
    const i64 of_work = take_work(g.moved, work);
    const bool is_said = posted || quantity > 0 || flags & STOCK_TAKEN_BACK;  // what all of it costs
    if (of_work && is_said) {
        posted = posted.value_or(price_of_all(UnitPrice(cost), Quantity(quantity))) + of_work;
        cost += price_of_one(of_work, Quantity(quantity));
    }
    const DMA moved = move_stock_again(flags, &g.item, &g.serial, &g.lot, g.place ? &g.place : nullptr, &quantity,
                                       &cost, &price, g.sent_back ? g.sent_back : g.bought_by, posted, g.moved, before);
    if (!moved) return {};
    if (of_work && is_said) {
        cost = abs(one);  // entries have a minus for what leaves
    } else if (of_work) {
        const i64 of_goods = moved_none(g) ? 0 : cost;
        cost = of_goods - price_of_one(of_work, Quantity(quantity));
        const auto all_at = [quantity](i64 each) { return price_of_all(UnitPrice(each), Quantity(quantity)); };
        work.back().cost_of_sales += all_at(of_goods) - all_at(cost) - of_work;  // each is posted in whole cents
    }
    take_work(g.moved, work);  // of kits that weren't sold before
    g.moved.insert(g.moved.end(), work.begin(), work.end());
    return UnitPrice(quantity == counted ? cost : share(cost, quantity, counted));  // of one as the document counts
}

// There is one machine of each serial number: it leaves from where it stands, and costs what it did, whatever lot and
// place were typed with it.
void leave_where_it_stands(Goods& g)
{
    const u16 dbcur = get_thread_dbcur();
    if (!g.serial || g.quantity >= 0) return;
    const Record item(rcredf(dbcur, g.item, gbl->invfile[dbcur]));
    DMA lot = 0, place = 0;
    bool stands = false;
    for (u16 line = item ? fdlin(item, rec::inv::stock_quantity) : u16(0); line; --line) {
        if (rlget(item, rec::inv::stock_serial, line) != g.serial) continue;
        if (s8btd(fdget(item, rec::inv::stock_quantity, line)) <= 0) continue;
        lot = rlget(item, rec::inv::stock_lot, line);
        place = rlget(item, rec::inv::stock_location, line);
        if (lot == g.lot && place == g.place) return;
        stands = true;
    }
    if (!stands) return;
    g.lot = lot;
    g.place = place;
}

}  // namespace

// A machine leaves from where it stands, whatever place was typed with its serial number.
static void add_places(MMD* item, std::set<DMA>& links)
{
    for (u16 line = 1; line <= rllin(item, rec::inv::stock_serial); ++line) {
        const DMA serial = rlget(item, rec::inv::stock_serial, line);
        if (!serial || !links.contains(serial)) continue;
        for (const u16 place : {rec::inv::stock_lot, rec::inv::stock_location})
            if (const DMA link = rlget(item, place, line)) links.insert(link);
    }
}

// Kits that are put together when they are sold move their parts.
void add_moved_along(u16 dbcur, std::set<DMA>& links)
{
    if (gbl->lotix1[dbcur]) return;  // a seed house keeps varieties there: what they name are its open orders
    std::vector<DMA> open(links.begin(), links.end());
    while (!open.empty()) {
        const Record item(rcredf(dbcur, open.back(), gbl->invfile[dbcur]));
        open.pop_back();
        if (item) add_places(item, links);
        for (u16 part = 1; item && part <= rllin(item, rec::inv::part); ++part)
            if (const DMA link = rlget(item, rec::inv::part, part); link && links.insert(link).second)
                open.push_back(link);
    }
}

bool was_bought(u16 dbcur, DMA item)
{
    std::set<DMA> along{item};
    add_moved_along(dbcur, along);
    return std::ranges::any_of(along, [&](DMA one) {
        const Record goods(rcredf(dbcur, one, gbl->invfile[dbcur]));
        if (!goods || !may_run_out(goods) || is_certificate(goods)) return false;
        const i64 cost = fixget<i64>(goods, rec::inv::cost);
        return cost ? cost > 0 : pieces_in_stock(goods) > Quantity();
    });
}

bool agrees_to_move(i64 quantity, const std::string& moves, const char* returns)
{
    const std::string more = quantity_text(quantity);
    return user_agrees(("?" + more + " more " + moves + ".\rWhat " + returns + " has a minus before its number: -" +
                        more + ".\rMoney back is typed without the item - file anyway")
                           .c_str());
}

bool Goods::moves_like(const Goods& other) const
{
    return item == other.item && serial == other.serial && lot == other.lot && place == other.place &&
           quantity == other.quantity && (other.is_back || is_used == other.is_used) &&
           (other.is_back || (price == other.price && posted == other.posted &&
                              ((quantity < 0 && !at_cost) || cost == other.cost)));  // what leaves costs what it did
}

bool is_certificate(MMD* item) { return item && fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount; }

bool may_run_out(MMD* item)
{
    return !(stock_flags(get_thread_dbcur(), item) & rec::inv::f_no_stock) &&
           !(fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_no_stock_check);
}

static bool is_counted(DMA item)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcredf(dbcur, item, gbl->invfile[dbcur]));
    return record && !(fixget<u16>(record, rec::inv::flags) & rec::inv::f_no_stock);
}

bool follows_price(MMD* item)
{
    return fixget<u32>(item, rec::inv::flags2) & (rec::inv::f2_amount | rec::inv::f2_by_count);
}

DMA centre_of_parts(const Goods& goods)
{
    const u16 dbcur = get_thread_dbcur();
    for (const DMA part : {goods.serial, goods.lot, goods.place})
        if (const Record record(part ? rcredf(dbcur, part, gbl->invauxfile[dbcur]) : nullptr); record)
            return rlget(record, rec::aux::profit_centre, 1);
    return 0;
}

GL account_of_item(MMD* item, const ItemAccount& which, MMD* company, const Goods& goods, const GL& sale)
{
    const GL usual = company_account(company, which.of_company);
    GL account{};
    account.gl = krt_link_on_file(item, rec::inv::accounts, which.of_item);
    if (which.of_item == stock_account.of_item) account.pc1 = centre_of_parts(goods);
    if (!account.pc1) account.pc1 = rlget(item, rec::inv::accounts, u16(which.of_item + 1));
    if (!account.gl) account.gl = usual.gl;
    if (!account.pc1) account = with_centres(sale, account);
    return account.pc1 ? account : with_centres(usual, account);
}

// It stands on no shelf, nor does a kit of nothing else.
static bool is_work(u16 dbcur, MMD* item, u16 depth = 0)
{
    constexpr u16 deepest_kit = 16;
    if (!(stock_flags(dbcur, item) & rec::inv::f_no_stock)) return false;
    for (u16 n = 1; n <= rllin(item, rec::inv::part) && depth < deepest_kit; ++n) {
        const Record part(rcredf(dbcur, rlget(item, rec::inv::part, n), gbl->invfile[dbcur]));
        if (part && !is_work(dbcur, part, u16(depth + 1))) return false;
    }
    return true;
}

GL account_of_goods(u16 dbcur, MMD* item, const Goods& goods)
{
    const Record company(rcone(dbcur, rec::one::company));
    if (!is_work(dbcur, item) || krt_link_on_file(item, rec::inv::accounts, 1))
        return account_of_item(item, stock_account, company, goods);
    GL centre{};
    centre.pc1 = centre_of_parts(goods);
    if (!centre.pc1) centre.pc1 = rlget(item, rec::inv::accounts, 2);
    return centre;
}

bool is_bought_for_use(u16 dbcur, const Goods& goods, DMA account)
{
    const Record item(goods.moves() && account ? rcredf(dbcur, goods.item, gbl->invfile[dbcur]) : nullptr);
    if (!item || account_type(dbcur, account) & rec::gl::f_inventory) return false;
    return account != account_of_item(item, stock_account, Record(rcone(dbcur, rec::one::company)), goods).gl;
}

bool leaves_stock_behind(u16 dbcur, DMA before, DMA now)
{
    if (!before || before == now) return false;
    const std::string number = text_in(Record(rcred(dbcur, before)), 1);
    return !user_agrees(
        ("?What is in stock stays on account " + number + " until an entry moves it - file anyway").c_str());
}

bool misses_stock_account(u16 dbcur, const Goods& goods, DMA account)
{
    return is_bought_for_use(dbcur, goods, account) &&
           !is_work(dbcur, Record(rcredf(dbcur, goods.item, gbl->invfile[dbcur])));
}

bool comes_into_stock(u16 dbcur, const Goods& goods, DMA account)
{
    const Record item(rcredf(dbcur, goods.item, gbl->invfile[dbcur]));
    Goods any = goods;
    any.quantity = one_piece;
    return item && !is_work(dbcur, item) && !is_bought_for_use(dbcur, any, account);
}

void warn_of_stock_for_job(u16 dbcur, const Goods& goods, const GL& account)
{
    if (!account.job || !comes_into_stock(dbcur, goods, account.gl)) return;
    const Record item(rcredf(dbcur, goods.item, gbl->invfile[dbcur]));
    GL used = account_of_item(item, cost_account, Record(rcone(dbcur, rec::one::company)), goods);
    used.job = account.job;
    const std::string text =
        "These come into stock, and their job pays for them, too. What it uses itself is bought on " +
        account_text(used) + ".";
    message(MSGF_TIMED, text.c_str());
}

// Work has no stock to stay out of, and its cost is kept wherever it is posted. What was still counted when it was bought
// would move as it did then.
static bool stays_out_of_stock(const Goods& goods)
{
    if (!goods.is_used || !moved_none(goods)) return goods.is_used;
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, goods.item, gbl->invfile[dbcur]));
    return item && (!(fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock) || rllin(item, rec::inv::part));
}

// Documents of old brought such goods into stock, too.
bool was_bought_for_use(u16 dbcur, const Goods& goods, DMA account)
{
    return goods.moved_at && moved_none(goods) && is_bought_for_use(dbcur, goods, account);
}

bool lacks_part(const Goods& goods)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(goods.item ? rcredf(dbcur, goods.item, gbl->invfile[dbcur]) : nullptr);
    return item && fixget<u16>(item, rec::inv::flags) & rec::inv::f_needs_part && !goods.serial && !goods.lot &&
           !goods.place;
}

std::string part_is_required(const Goods& goods, const char* refusal)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, goods.item, gbl->invfile[dbcur]));
    return refusal + ("\rType its serial number " + where_part_is_typed(text_in(item, rec::inv::number)));
}

bool lacks_certificate(const Goods& goods)
{
    const u16 dbcur = get_thread_dbcur();
    return goods.quantity && !goods.lot && is_certificate(Record(rcredf(dbcur, goods.item, gbl->invfile[dbcur])));
}

Quantity pieces_in_stock(MMD* item)
{
    Quantity pieces = 0;
    for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
        pieces += Quantity(s8btd(fdget(item, rec::inv::stock_quantity, line)));
    return pieces;
}

Entry enter_item(PWS* pws, u32 flags, u16 prompts_behind, Goods& goods, Record& item, ctext listed)
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin, dbcur = get_thread_dbcur();
    const auto put_links = [&](const std::array<DMA, 4>& links) {
        for (u16 i = 0; i <= prompts_behind; ++i) rlput(nullptr, u16(column + i), line, links[i]);
    };
    std::array<DMA, 4> before{};
    for (u16 i = 0; i <= prompts_behind; ++i) before[i] = rlget(nullptr, u16(column + i), line);
    const bool looks = only_looks(pws);
    const Record stood(looks ? rcredf(dbcur, before[0], gbl->invfile[dbcur]) : nullptr);
    if (listed.given() && looks) {
        cpn(listed, pws->G_kout, 2049);
        pws->l_flag |= ED_TOUCHED;  // as if it had been typed
    }
    take_star(pws);
    {
        const WithBits may_add(pws->G_1control, GC1_NO_ADD_QUESTION, false);
        goods.item = getinv(flags, &goods.item, &goods.serial, &goods.lot, &goods.place, nullptr);
    }
    hold_refused_entry(pws);
    if (!goods.item && stood) {  // the list was left without a choice
        set_line(column, line, item_text(dbcur, stood, std::span(before).subspan(1)).c_str());
        put_links(before);
        return Entry::only_looked;
    }
    if (!goods.item && looks && is_blank(text_of(column, line))) return Entry::only_looked;  // he still wants an item
    put_links({goods.item, goods.serial, goods.lot, goods.place});
    item.reset(rcredf(dbcur, goods.item, gbl->invfile[dbcur]));
    return item ? Entry::chosen : is_blank(text_of(column, line)) ? Entry::none : Entry::refused;
}

Goods linked_goods(u16 prompt_number, u16 line, u16 prompts_behind)
{
    Goods goods;
    if (DatabaseIsSeedCompany()) return goods;  // it names a variety and its lot, which others move
    DMA* const links[] = {&goods.item, &goods.serial, &goods.lot, &goods.place};
    for (u16 i = 0; i <= prompts_behind && (!i || goods.item); ++i)
        *links[i] = rlget(nullptr, u16(prompt_number + i), line);
    return goods;
}

bool drop_machine(const Kept& m, u16 prompt_number, u16 line)
{
    const u16 behind = m.links_behind(prompt_number);
    const Goods goods = behind ? linked_goods(prompt_number, line, behind) : Goods();
    const Record item(goods.serial ? rcredf(m.dbcur, goods.item, gbl->invfile[m.dbcur]) : nullptr);
    if (!item) return false;
    DMA parts[] = {0, goods.lot, goods.place};
    set_line(prompt_number, line, item_text(m.dbcur, item, parts).c_str());
    rlput(nullptr, u16(prompt_number + 1), line, 0);
    return true;
}

Record enter_goods(PWS* pws, u32 flags, u16 prompts_behind, Goods& goods)
{
    Record item;
    enter_item(pws, flags, prompts_behind, goods, item);
    return item;
}

UnitPrice cost_of(const Goods& goods)
{
    const WithBits only_cost(krt_pws()->G_1control, GC1_COST_ONLY);
    Goods asked = goods;
    leave_where_it_stands(asked);
    i64 quantity = goods.quantity, cost = 0, price = goods.price;
    std::vector<Moved> moved = moved_itself(goods) ? goods.moved : std::vector<Moved>();  // though nobody counts it now
    move_stock(0, &asked.item, &asked.serial, &asked.lot, goods.has_place ? &asked.place : nullptr, &quantity, &cost,
               &price, goods.bought_by, {}, moved);
    return UnitPrice(cost);
}

// As they left, by what one of them cost then.
static std::vector<Moved::Taken> taken_at(const Goods& goods, const Moved& one)
{
    if (!one.taken.empty()) return one.taken;
    return {{goods.moved_at.value_or(UnitPrice()), -one.quantity}};
}

i64 cost_of_taken(const Goods& goods, i64 quantity)
{
    const u16 dbcur = get_thread_dbcur();
    i64 all = -goods.posted.value_or(0);
    for (const Moved& one : goods.moved) {
        const Record item(one.quantity < 0 ? rcredf(dbcur, one.item, gbl->invfile[dbcur]) : nullptr);
        if (!item) continue;
        for (const Moved::Taken& lot : taken_at(goods, one))
            all += price_of_all(UnitPrice(cost_by_now(dbcur, item, lot.cost) - lot.cost), Quantity(lot.quantity));
    }
    return share(all, quantity, -goods.quantity);
}

static bool has_at_cost(MMD* item, i64 cost)
{
    for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
        if (s8btd(fdget(item, rec::inv::stock_quantity, line)) > 0 &&
            std::abs(s8btd(fdget(item, rec::inv::stock_cost, line)) - cost) <= 1)
            return true;
    return false;
}

// A vendor credits some at another price than any have cost: those that stay make up for the difference. Back again they
// stand at their own cost, and the others at theirs.
static void note_own_cost(Goods& goods)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, goods.item, gbl->invfile[dbcur]));
    constexpr u16 has_none = rec::inv::f_no_stock | rec::inv::f_average | rec::inv::f_unit_cost;
    if (!item || stock_flags(dbcur, item) & has_none || fixget<i32>(item, rec::inv::unit_factor)) return;
    if (has_at_cost(item, goods.cost)) return;
    if (const UnitPrice own = cost_of(goods); own > 0) goods.cost_before = own;
}

static std::vector<TMS_line> told_on(const Filed& bill, const GoodsSlots& slots, const std::vector<Goods>& lines)
{
    JournalMap map;
    post_cost_of_sales(map, get_thread_dbcur(), lines,
                       [&](u16 line) { return account_posted(bill, slots.line, line); });
    return added_lines(map, 0);
}

// What a bill has told stands last in its entry, as when it is filed again.
static void post_told(MMD* entry, const std::vector<TMS_line>& before, const std::vector<TMS_line>& now)
{
    const int others = fdlin(entry, rec::tj::amount) - int(before.size());
    const auto stands_there = [&](const TMS_line& one) {
        const u16 line = u16(others + (&one - before.data()) + 1);
        TMS_line posted{s8btd(fdget(entry, rec::tj::amount, line)), {}};
        GetRelGL(0, entry, rec::tj::account, line, &posted.account, nullptr);
        return !std::memcmp(&posted, &one, sizeof one);
    };
    if (others >= 0 && std::ranges::all_of(before, stands_there)) {
        for (int line = fdlin(entry, rec::tj::amount); line > others; --line) {
            const GL none{};
            PutRelGL(0, entry, rec::tj::account, u16(line), &none);
            fddel(entry, rec::tj::amount, u16(line));
        }
    } else {  // its items have other accounts by now
        for (TMS_line back : before) {
            back.amount = -back.amount;
            append(entry, back);
        }
    }
    for (const TMS_line& one : now) append(entry, one);
}

// Goods are back that had left before this bill told what they cost: that is no cost of sales any more. Where the bill
// is final, of an earlier period or the one that ends, it waits for the next goods.
static bool correct_bill(u16 dbcur, const Moved& back, DMA ended = 0)
{
    Record bill, entry, item;
    if (back.told_by != ended && !hold_other(dbcur, back.told_by, bill)) return false;
    if (bill && !hold_other(dbcur, rlget(bill, POSTED_ENTRIES, 1), entry)) return false;
    constexpr u16 is_final = rec::tj::f_void | rec::tj::f_exported;
    const bool may_change = entry && !(fixget<u16>(entry, rec::tj::flags) & is_final) &&
                            fixget<u16>(entry, rec::tj::date) >= GetPeriodDates(nullptr);
    const bool is_check = bill && bill->MMD_RCD->RCD_fl != gbl->pifile[dbcur];
    const GoodsSlots& slots = is_check ? checks::bought_slots : received_slots;
    std::vector<Goods> lines = may_change ? goods_on(bill, slots) : std::vector<Goods>();
    Moved* told = nullptr;
    for (Goods& line : lines)
        for (Moved& one : line.moved)
            if (one.item == back.item && one.quantity > 0 && (!told || (!told->cost_of_sales && one.cost_of_sales)))
                told = &one;
    if (told) {
        const std::vector<TMS_line> before = told_on({bill, entry}, slots, lines);
        told->cost_of_sales -= back.cost_of_sales;
        store_goods(bill, slots, lines);
        post_told(entry, before, told_on({bill, entry}, slots, lines));
        trnpost(dbcur, entry);
        return rcwrt(dbcur, bill) != 0;
    }
    if (!hold_other(dbcur, back.item, item) || !item) return false;
    fixput<i64>(item, rec::inv::rest, fixget<i64>(item, rec::inv::rest) - back.cost_of_sales * 1000000);
    return rcwrt(dbcur, item) != 0;
}

// Of goods that are back. They are no matter of the document that brings them.
static bool tell_bills(Goods& goods, DMA ended = 0)
{
    const auto is_told = [](const Moved& one) { return one.told_by != 0; };
    for (const Moved& one : goods.moved)
        if (is_told(one) && one.cost_of_sales && !correct_bill(get_thread_dbcur(), one, ended)) return false;
    std::erase_if(goods.moved, is_told);
    return true;
}

static std::optional<UnitPrice> move_goods(Goods& goods, TakenBefore& before)
{
    if (stays_out_of_stock(goods)) {
        goods.moved = {{goods.item, 0}};
        return goods.moved_at = goods.cost;
    }
    leave_where_it_stands(goods);
    if (goods.has_place && !goods.place) goods.place = gbl->G_default_location;
    const bool is_exact = goods.at_cost && (goods.quantity < 0 || !goods.cost);  // else 0 means the item's own cost
    if (is_exact && goods.quantity < 0 && goods.cost) note_own_cost(goods);
    const u16 flags = is_exact ? STOCK_TAKEN_BACK : u16(0);
    goods.moved_at = move(flags, goods, goods.quantity, goods.cost, before);
    return goods.moved_at && tell_bills(goods) ? goods.moved_at : std::nullopt;
}

std::optional<UnitPrice> take_back_goods(const Goods& goods)
{
    if (stays_out_of_stock(goods)) return goods.cost;
    Goods back = goods;
    UnitPrice cost = goods.moved_at.value_or(abs(goods.cost));
    if (!cost && !goods.moved_at) {
        const u16 dbcur = get_thread_dbcur();
        cost = UnitPrice(fixget<i64>(Record(rcredf(dbcur, goods.item, gbl->invfile[dbcur])), rec::inv::cost));
    }
    if (back.posted) back.posted = -*back.posted;
    for (Moved& one : back.moved) one = -one;
    if (goods.cost_before && goods.quantity < 0) {
        if (!back.posted) back.posted = price_of_all(cost, Quantity(-goods.quantity));
        cost = UnitPrice(*goods.cost_before);
    }
    TakenBefore none;
    const std::optional<UnitPrice> moved = move(STOCK_TAKEN_BACK | STOCK_ENDS, back, -goods.quantity, cost, none);
    return moved && tell_bills(back, goods.bought_by) && restore_cost(goods, cost) ? moved : std::nullopt;
}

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
        if (g.moves() && !moved_none(g) && (is_gone(g.serial) || is_gone(g.lot) || is_gone(g.place)))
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

i64 decimals_in(const uchar* text) { return is_blank(text) ? 0 : s8btd(rshift(text, 4)); }
Quantity quantity_in(const uchar* text) { return is_blank(text) ? one_piece : Quantity(decimals_in(text)); }

Quantity paid_for(Quantity counted, const uchar* ordered)
{
    const Quantity all = counted ? counted : quantity_in(ordered);
    return all ? all : one_piece;
}

std::string quantity_text(i64 quantity)
{
    std::string text = std::to_string(std::abs(quantity) + one_piece);  // a piece more keeps the zeros behind the point
    const size_t point = text.size() - 4;
    const std::string whole = std::to_string(std::abs(quantity) / one_piece);
    std::string decimals = text.substr(point);
    decimals.erase(decimals.find_last_not_of('0') + 1);
    return (quantity < 0 ? "-" : "") + whole + (decimals.empty() ? "" : "." + decimals);
}

// Behind the cost, how many pieces one as bought had, and what moved: "60000*120000." the item itself, "60000 0,0,0"
// nothing, "60000 -10000,0,0 -20000,-5000,0" what is linked beside it, the last in part from elsewhere. What is cost of
// sales beside that follows in cents, and how much of it had waited: "60000.-8100", "60000 -10000,0,0,-8100,-5000".
// Documents of old say only what came from elsewhere: "60000 -5000,0". Work has what it cost before: "60000<10000 0,0,0".
// In kits that stands behind the others, in cents: "80000 -20000,0,0=60000 ~400".
// Goods that hadn't all cost the same say "=70000:20000=60000:10000" behind it, each cost with its quantity. The parts of a
// kit say so, too, or what one was posted at: "60000 -10000,0,0=30000 -20000,0,0=15000:10000=16000:10000".
constexpr char cost_mark = '<', taken_mark = '=', work_mark = '~';
static std::string moved_text(const Goods& g)
{
    std::string text = std::to_string(*g.moved_at);
    if (g.pieces) text += "*" + std::to_string(g.pieces);
    if (g.cost_before) text += cost_mark + std::to_string(*g.cost_before);
    const auto cost_of_sales = [](const char* mark, const Moved& one) {
        return (one.cost_of_sales || one.waited ? mark + std::to_string(one.cost_of_sales) : "") +
               (one.waited ? "," + std::to_string(one.waited) : "");
    };
    const auto taken = [](const Moved& moved) {
        std::string all;
        for (const Moved::Taken& one : moved.taken)
            all += taken_mark + std::to_string(one.cost) + ":" + std::to_string(one.quantity);
        return all;
    };
    if (moved_itself(g)) return text + taken(g.moved[0]) + "." + cost_of_sales("", g.moved[0]);
    for (const Moved& one : g.moved) {
        if (one.is_work) {
            text += std::string(" ") + work_mark + std::to_string(one.cost_of_sales);
            continue;
        }
        text += " " + (one.item ? std::to_string(one.quantity) + "," : "") + std::to_string(one.without_place) + "," +
                std::to_string(one.without_lot) + cost_of_sales(",", one) +
                (one.taken.size() == 1 ? taken_mark + std::to_string(one.taken[0].cost) : taken(one));
    }
    return text;
}

template <class NextLink>
static std::vector<Moved> moved_in(const std::string& text, const Goods& g, NextLink& next_link)
{
    if (const size_t itself = text.find('.'); itself != text.npos) {
        char* end = const_cast<char*>(text.c_str()) + itself + 1;
        Moved one{g.item, g.quantity, 0, 0, std::strtoll(end, &end, 10)};
        if (*end == ',') one.waited = std::strtoll(end + 1, nullptr, 10);
        for (size_t at = text.find(taken_mark); at != text.npos; at = text.find(taken_mark, at + 1))
            one.taken.push_back({s8btd(text.c_str() + at + 1), s8btd(text.c_str() + text.find(':', at) + 1)});
        return {one};
    }
    std::vector<Moved> all;
    for (size_t at = text.find(' '); at != text.npos; at = text.find(' ', at + 1)) {
        if (text[at + 1] == work_mark) {
            all.push_back({next_link(), 0, 0, 0, s8btd(text.c_str() + at + 2)});
            all.back().is_work = true;
            continue;
        }
        std::array<i64, 5> numbers{};
        size_t count = 0;
        char* end = const_cast<char*>(text.c_str()) + at;
        do numbers[count++] = std::strtoll(end + 1, &end, 10);
        while (*end == ',' && count < numbers.size());
        const auto [quantity, without_place, without_lot, cost_of_sales, waited] = numbers;
        if (count < 3)
            all.push_back({0, 0, quantity, without_place});
        else
            all.push_back(
                {quantity ? next_link() : g.item, quantity, without_place, without_lot, cost_of_sales, 0, {}, waited});
        while (*end == taken_mark) {
            const i64 cost = std::strtoll(end + 1, &end, 10);
            all.back().taken.push_back({cost, *end == ':' ? std::strtoll(end + 1, &end, 10) : std::abs(quantity)});
        }
    }
    return all;
}

void move_as(Goods& goods, const Goods& others)
{
    goods.pieces = others.pieces;
    goods.moved.clear();
    const UnitPrice cost = others.moved_at.value_or(UnitPrice());
    const i64 then = others.posted.value_or(price_of_all(cost, others.quantity)),
              now = goods.posted.value_or(
                  price_of_all(goods.quantity > 0 && goods.cost ? goods.cost : cost, goods.quantity));
    for (const Moved& part : others.moved) {
        if (!part.item) continue;
        Moved& own = goods.moved.emplace_back(part.item, share(part.quantity, goods.quantity, others.quantity));
        own.is_work = part.is_work;
        if (own.is_work) own.cost_of_sales = then ? share(part.cost_of_sales, now, then) : 0;  // of what is said now
        i64 there = std::abs(part.quantity), left = std::abs(own.quantity);
        for (const Moved::Taken& one : part.taken) {  // as much of each lot
            own.taken.push_back({one.cost, share(left, one.quantity, there)});
            there -= one.quantity;
            left -= own.taken.back().quantity;
        }
    }
}

std::vector<Goods> goods_on(MMD* document, const GoodsSlots& slots)
{
    if (DatabaseIsSeedCompany()) return {};
    std::vector<Goods> lines(std::max(rllin(document, slots.item), fdlin(document, slots.quantity)));
    u16 links = 0;
    const auto next_link = [&] { return rlget(document, slots.moved, ++links); };
    for (u16 line = 1; line <= lines.size(); ++line) {
        Goods& g = lines[line - 1u];
        g.item = rlget(document, slots.item, line);
        g.serial = rlget(document, slots.serial, line);
        if (slots.lot) g.lot = rlget(document, slots.lot, line);
        if (slots.place) g.place = rlget(document, slots.place, line);
        g.has_place = slots.place;
        const uchar* const quantity = fdget(document, slots.quantity, line);
        g.quantity = Quantity(slots.typed ? slots.typed * quantity_in(quantity) : s8btd(quantity));
        if (const std::string moved = text_in(document, slots.moved_at, line); !moved.empty()) {
            g.moved_at = UnitPrice(s8btd(moved.c_str()));
            if (const size_t pieces = moved.find('*'); pieces != moved.npos)
                g.pieces = Quantity(s8btd(moved.c_str() + pieces + 1));
            g.moved = moved_in(moved, g, next_link);
            if (const size_t before = moved.find(cost_mark); before != moved.npos)
                g.cost_before = s8btd(moved.c_str() + before + 1);
        } else if (g.has_place && !g.place) {  // documents of old don't name the usual one
            g.place = gbl->G_default_location;
        }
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
        if (g.moves() && g.moved_at) {
            fdput(document, slots.moved_at, line, moved_text(g).c_str());
            for (const Moved& one : g.moved)
                if (one.item && (one.quantity || one.is_work) && !moved_itself(g))
                    rlput(document, slots.moved, ++links, one.item);
        }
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
            const Record item(one.cost_of_sales ? rcredf(dbcur, one.item, gbl->invfile[dbcur]) : nullptr);
            if (!item) continue;
            const Record company(rcone(dbcur, rec::one::company));
            GL centres = where(line);
            centres.job = 0;  // it had nothing to do with what was sold
            const Record kit(one.is_work ? rcredf(dbcur, goods.item, gbl->invfile[dbcur]) : nullptr);
            map.add(one.cost_of_sales, kit ? account_of_item(kit, stock_account, company, goods, centres)
                                           : account_of_item(item, cost_account, company, goods, centres));
            map.add(-one.cost_of_sales, account_of_item(item, stock_account, company, goods, centres));
        }
    }
}

void post_cost_of_sales(JournalMap& map, MMD* document, const GoodsSlots& slots, const GL& centres)
{
    std::vector<Goods> lines = goods_on(document, slots);
    const auto line_in_entry = [&](u16 line) { return sbtos(fdget(document, slots.line, line)); };
    for (u16 line = 1; line <= lines.size(); ++line)  // where only their number is corrected, no work was paid
        if (const i16 number = line_in_entry(line); number <= 0 || !map.line(u16(number)).amount)
            std::erase_if(lines[line - 1u].moved, [](const Moved& one) { return one.is_work; });
    post_cost_of_sales(map, get_thread_dbcur(), lines, [&](u16 line) {
        const i16 number = line_in_entry(line);
        return number > 0 ? with_centres(map.line(u16(number)).account, centres) : centres;
    });
}

void MovingDocument::post_further(JournalMap& map) const
{
    if (const GoodsSlots* const slots = goods_slots()) post_cost_of_sales(map, block.record, *slots, centres_of(*this));
}

// The last line first: what left first stands in front again.
static bool take_back_lines(const std::vector<Goods>& lines)
{
    return std::all_of(lines.rbegin(), lines.rend(), [](const Goods& g) { return take_back_goods(g).has_value(); });
}

// What was sold of goods that no bill has any more has cost what those of the others do.
static bool leave_to_others(const std::vector<Goods>& gone)
{
    const u16 dbcur = get_thread_dbcur();
    std::set<std::pair<DMA, DMA>> items;  // with the document that they had come on
    for (const Goods& g : gone)
        for (const Moved& one : g.moved)
            if (one.quantity) items.insert({one.item ? one.item : g.item, g.bought_by});
    std::vector<Moved> told;
    const auto fill = [&](const auto& one) { return fill_from_others(dbcur, one.first, one.second, told); };
    return std::ranges::all_of(items, fill) &&
           std::ranges::all_of(told, [dbcur](const Moved& one) { return correct_bill(dbcur, one); });
}

bool take_back_all(const std::vector<Goods>& lines) { return take_back_lines(lines) && leave_to_others(lines); }

// Another price or amount is no other goods: as much comes or goes again as with the line on file, and another number of
// kegs are those of that day.
static void move_as_corrected(Goods& g, const std::vector<Goods>& gone)
{
    if (!g.moved.empty() || g.pieces) return;  // as with an invoice that it corrects
    const auto is_repriced = [&g](const Goods& old) {
        return old.item == g.item && old.serial == g.serial && old.lot == g.lot && old.place == g.place &&
               old.quantity == g.quantity && old.is_used == g.is_used;
    };
    if (const auto old = std::ranges::find_if(gone, is_repriced); old != gone.end()) return move_as(g, *old);
    const auto old = std::ranges::find(gone, g.item, &Goods::item);
    if (g.as_bought && old != gone.end()) g.pieces = old->pieces;
}

// Where goods of a later day are still here, their bill tells what one costs.
static bool came_before_others(const Goods& g)
{
    const u16 dbcur = get_thread_dbcur();
    const auto came = [dbcur](DMA document) {  // of one day as they were typed
        const Record bill(document ? rcred(dbcur, document) : nullptr);
        const Record entry = bill ? entry_of(dbcur, bill) : Record();
        return std::pair(entry ? fixget<u16>(entry, rec::tj::date) : u16(0), document);
    };
    const Record item(rcredf(dbcur, g.item, gbl->invfile[dbcur]));
    const auto own = came(g.as_bought ? g.bought_by : 0);
    for (u16 line = 1; own.first && line <= rllin(item, rec::inv::stock_source); ++line)
        if (came(rlget(item, rec::inv::stock_source, line)) > own) return true;
    return false;
}

// In stock, where a bunch is so many flowers.
static UnitPrice cost_of_piece(const Goods& g, UnitPrice one)
{
    return g.pieces ? UnitPrice(share(one, one_piece, g.pieces)) : one;
}

// Of what is bought the last bill tells the cost, and with it the price: not an older one that is corrected.
static bool is_outdated(const Goods& g, const std::vector<Goods>& gone)
{
    const auto is_it = [&g](const Goods& old) { return old.item == g.item && old.quantity; };
    if (std::ranges::none_of(gone, is_it)) return false;  // as on whatever is new
    const u16 dbcur = get_thread_dbcur();
    const i64 cost = fixget<i64>(Record(rcredf(dbcur, g.item, gbl->invfile[dbcur])), rec::inv::cost);
    const auto tells = [cost](const Goods& old) {
        return std::abs(cost_of_piece(old, old.moved_at.value_or(UnitPrice())) - cost) <= 1;
    };
    return std::ranges::none_of(gone, [&](const Goods& old) { return is_it(old) && tells(old); }) ||
           came_before_others(g);
}

// Of goods that all leave at one cost.
static TakenBefore taken_before(const std::vector<Goods>& lines)
{
    const u16 dbcur = get_thread_dbcur();
    TakenBefore all;
    for (const Goods& g : lines)
        for (const Moved& one : g.moved) {
            const Record item(one.quantity < 0 && !g.at_cost ? rcredf(dbcur, one.item, gbl->invfile[dbcur]) : nullptr);
            if (!item || !(stock_flags(dbcur, item) & (rec::inv::f_average | rec::inv::f_unit_cost))) continue;
            for (Moved::Taken lot : taken_at(g, one)) {
                lot.cost = cost_by_now(dbcur, item, lot.cost);
                all[one.item].push_back(lot);
            }
        }
    return all;
}

// Cents that goods which leave had cost then, beyond what they cost by now.
static i64 cost_more_then(const Goods& g, UnitPrice then, const TakenBefore& before)
{
    const auto own = before.find(g.item);
    if (own == before.end()) {
        Goods pieces = g;
        if (g.pieces) pieces.quantity = Quantity(share(g.quantity, g.pieces, one_piece));
        return price_of_all(cost_of_piece(g, then) - cost_of(pieces), Quantity(-pieces.quantity));
    }
    i64 cents = 0, there = 0;
    for (const Moved::Taken& one : own->second) {
        cents += price_of_all(UnitPrice(one.cost), Quantity(one.quantity));
        there += one.quantity;
    }
    const i64 more = -*g.posted - share(cents, -g.quantity, there), rounding = i64(own->second.size());
    return std::abs(more) > rounding ? more : 0;
}

// What is posted for goods that leave, or are brought back, may be what one cost then, or nothing while nobody knew that.
// What they cost by now beyond it is cost of sales, and no matter of the others.
static bool move_for(Goods& g, UnitPrice then, TakenBefore& before)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, g.item, gbl->invfile[dbcur]));
    const bool is_there = g.at_cost && has_at_cost(item, cost_of_piece(g, then));
    const bool is_on_shelf = g.moved.empty() ? is_counted(g.item) || (item && rllin(item, rec::inv::part))
                                             : !moved_none(g);  // that day, though nobody counts it now
    const bool leaves = g.quantity < 0 && is_on_shelf;
    i64 more = g.posted && leaves && !is_there ? cost_more_then(g, then, before) : 0;
    if (more) {
        *g.posted += more;
        g.cost = price_of_one(*g.posted, g.quantity);
    }
    if (!move_goods(g, before)) return false;
    if (!more) return true;
    g.moved_at = then;
    for (Moved& one : g.moved) {  // of a kit each its own
        const Record part(moved_itself(g) ? nullptr : rcredf(dbcur, one.item, gbl->invfile[dbcur]));
        const i64 own =
            part ? price_of_all(UnitPrice(fixget<i64>(part, rec::inv::kit_cost)), Quantity(one.quantity)) : more;
        one.cost_of_sales -= &one == &g.moved.back() ? more : own;
        more -= own;
    }
    return true;
}

// A kit that was void, whose parts bills have told about since: the rest of what those cost by now is cost of sales.
static bool move_kit_again(Goods& g, TakenBefore& before)
{
    const u16 dbcur = get_thread_dbcur();
    std::map<DMA, i64> told;
    i64 all = 0;
    for (const Moved& one : g.moved) {
        const Record item(one.quantity < 0 && !one.taken.empty() ? rcredf(dbcur, one.item, gbl->invfile[dbcur])
                                                                 : nullptr);
        for (const Moved::Taken& lot : item ? one.taken : std::vector<Moved::Taken>()) {
            const i64 more =
                price_of_all(UnitPrice(cost_by_now(dbcur, item, lot.cost) - lot.cost), Quantity(lot.quantity));
            told[one.item] += more;
            all += more;
        }
    }
    if (all) {
        *g.posted -= all;
        g.cost = price_of_one(*g.posted, g.quantity);
    }
    if (!move_goods(g, before)) return false;
    for (Moved& one : g.moved)
        if (!one.is_work) one.cost_of_sales += std::exchange(told[one.item], 0);
    return true;
}

bool exchange_goods(const std::vector<Goods>& before, std::vector<Goods>& now)
{
    const auto has_moved = [](const Goods& g) { return g.moved_at.has_value(); };
    expects(std::none_of(now.begin(), now.end(), has_moved), "the new lines have moved nothing yet");
    std::vector<Goods> gone = before;
    for (Goods& old : gone)  // the screen shows no serial number that was deleted since
        for (DMA* const part : {&old.serial, &old.lot, &old.place})
            if (*part && !krt_is_on_file(get_thread_dbcur(), *part)) *part = 0;
    std::vector<Goods> taken;  // until now, and to be taken again
    std::vector<Goods*> come;
    std::set<const Goods*> kits_again;
    for (Goods& g : now) {
        if (!g.moves()) continue;
        const auto find_same = [&] {
            return std::find_if(gone.begin(), gone.end(), [&g](const Goods& old) { return g.moves_like(old); });
        };
        auto same = find_same();
        if (same == gone.end() && g.has_place && !g.place) {
            g.place = gbl->G_default_location;
            same = find_same();
        }
        if (same == gone.end()) {
            move_as_corrected(g, gone);
            come.push_back(&g);
            continue;
        }
        if (same->is_back) {
            taken.push_back(*same);
            move_as(g, *same);
            g.is_outdated = came_before_others(g);
            if (moved_itself(*same)) g.moved_at = UnitPrice(same->cost_before.value_or(*same->moved_at));
            if (!moved_itself(*same) && g.quantity < 0 && g.posted.value_or(0)) kits_again.insert(&g);
            come.push_back(&g);
        } else {
            g.moved_at = same->moved_at;
            g.pieces = same->pieces;
            g.moved = same->moved;
            g.cost_before = same->cost_before;
            if (!g.moved_at && same->cost) g.moved_at = abs(same->cost);
            if (g.moved.empty() && is_counted(g.item)) g.moved = {{g.item, g.quantity}};  // later it may say otherwise
        }
        gone.erase(same);
    }
    taken.insert(taken.end(), gone.begin(), gone.end());
    TakenBefore again = taken_before(taken);
    std::erase_if(gone, [](const Goods& g) { return g.is_back; });
    for (Goods* const g : come) {
        g->is_outdated |= g->as_bought && is_outdated(*g, gone);
        g->comes_again = !before.empty();
    }
    const auto comes = [&](Goods* g) {
        if (kits_again.contains(g)) return move_kit_again(*g, again);
        if (!g->posted.value_or(1) && !g->at_cost) g->moved_at = UnitPrice();
        return g->moved_at ? move_for(*g, *std::exchange(g->moved_at, {}), again) : move_goods(*g, again).has_value();
    };
    return take_back_lines(gone) && std::ranges::all_of(come, comes) && leave_to_others(gone);
}

}  // namespace trade
