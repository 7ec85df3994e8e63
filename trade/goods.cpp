// Goods on lines: how they are entered, and on which accounts they stand.
#include "get.h"
#include "goods.h"
#include "on_file.h"
#include "../document/kept.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/one.h"

GBL* gbl = KRT_get_global();  // no load routine: nothing is exported by number here

namespace trade
{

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

bool is_certificate(MMD* item) { return item && fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount; }

bool may_run_out(MMD* item)
{
    return !has_no_stock(item) && !(fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_no_stock_check);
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
    if (!has_no_stock(item)) return false;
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
    const DMA item = rlget(nullptr, prompt_number, line);
    if (!item || DatabaseIsSeedCompany()) return {};  // it names a variety and its lot, which others move
    Goods goods{.item = item};
    DMA* const links[] = {&goods.serial, &goods.lot, &goods.place};
    for (u16 i = 0; i < prompts_behind; ++i) *links[i] = rlget(nullptr, u16(prompt_number + 1 + i), line);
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

i64 decimals_in(const uchar* text) { return fixed_point(text, 4); }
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

}  // namespace trade
