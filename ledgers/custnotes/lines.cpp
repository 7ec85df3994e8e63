// The lines of a customer's memo: at his prices, or as they stood on the invoice, with the cost of their goods.
#include "custnotes.h"
#include "../../document/proposals.h"
#include "../../trade/party_heads.h"
#include "../../trade/sold.h"
#include "rec/inv.h"

using namespace trade;

namespace custnotes
{

// ---- What is typed

// It says what one costs; the amount itself stays as it was typed.
void CustomerMemo::take_amount(u16 line)
{
    const Quantity quantity = counted(line);
    const UnitPrice price = price_of_one(cents_at(p_.p_XP, line), quantity ? quantity : one_piece);
    put_price(line, price, "");
    if (!price) set_line(p_.p_XP, line, "");
}

void CustomerMemo::drop_line()
{
    if (begin_change(*this)) take_out(pws->G_fldlin);
}

void CustomerMemo::enter_amount()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const bool on_line = column <= p_.p_TX, goes_on = pws->G_action == EXIT_ENTER;
    if (pws->G_action == EXIT_DELETE_LINE) return drop_line();
    if (on_line ? is_looked_for(*this, p_.p_DS, p_.p_UP) : is_looked_for(*this)) return;
    if (change_refused(*this) || (on_line && is_beyond_last(line))) return;
    if (column == p_.p_QO) quantity_typed(line);
    if (column == p_.p_XP && cents_at(column, line))
        take_amount(line);
    else if (column == p_.p_XP || ((column == p_.p_QO || column == p_.p_UP) && !is_blank(text_of(p_.p_UP, line))))
        show_amount(line);
    if (on_line && cents_at(p_.p_XP, line)) give_defaults(line);
    if (column == p_.p_CA) own_.cash_follows = 0;
    show_totals(column == p_.p_TA || column == p_.p_CA);
    if (column == p_.p_UP && !cents_at(column, line) && goes_on) go_to(pws, p_.p_XP, line);
    if (column == p_.p_TA && cents_at(column, 0) && goes_on) go_to(pws, p_.p_TC);
}

void CustomerMemo::enter_item()
{
    if (pws->G_action == EXIT_DELETE_LINE) return drop_line();
    if (enters_nothing(pws) || change_refused(*this)) return;
    PricedLines::enter_item(0);
}

// ---- Items

// What one of the goods costs, and the accounts between which that moves. A kit's parts have them, not the kit; work
// and services only where they name some.
void CustomerMemo::take_costs(MMD* item, u16 line)
{
    if (text_of(p_.p_KT, line)[0] == KIT)
        set_line(p_.p_HC, line, "");
    else
        put_cents(p_.p_HC, line, own_.is_debit ? cost_of(leaving(line)) : fixget<i64>(item, rec::inv::cost));
    take_cost_accounts(item, line);
}

void CustomerMemo::take_cost_accounts(MMD* item, u16 line)
{
    const bool is_kit = text_of(p_.p_KT, line)[0] == KIT,
               is_counted = !(fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock);
    const bool has_stock = is_counted || rlget(item, rec::inv::part, 1);
    for (const GoodsColumn& of : goods_columns()) {
        const bool has_account = !is_kit && (has_stock || rlget(item, rec::inv::accounts, of.of.of_item));
        put_account(of.column, line, has_account ? goods_account(item, of, line) : GL{});
    }
}

// Cost and stock go along when the sale is said to stand elsewhere.
void CustomerMemo::enter_account()
{
    const u16 line = pws->G_fldlin;
    const bool is_sale = pws->G_prompt == p_.p_AC;
    const GL before = account_at(p_.p_AC, line);
    Memo::enter_account();
    if (!is_sale) return;
    const GL now = account_at(p_.p_AC, line);
    put_account(p_.p_AC, line, before);
    tax_as_booked(line, [&] { put_income(line, now); });
}

// Goods of the invoice come back as they were sold. The same item may stand there more than once: in a kit, where it
// has no price of its own, or given away.
void CustomerMemo::take_from_invoice(const Invoice& invoice, u16 line)
{
    const DMA item = rlget(nullptr, p_.p_IN, line), serial = rlget(nullptr, u16(p_.p_IN + 1), line);
    const bool is_part = is_kit_part(text_of(p_.p_KT, line)[0]);
    u16 above = 0;
    for (u16 other = 1; other < line; ++other)
        above += rlget(nullptr, p_.p_IN, other) == item && is_kit_part(text_of(p_.p_KT, other)[0]) == is_part;
    const u16 sold = line_behind(item ? rllin(invoice.record, rec::item_si::item) : u16(0), above, [&](u16 at) {
        const bool same_kind = is_kit_part(fdget(invoice.record, rec::item_si::line_code, at)[0]) == is_part;
        if (rlget(invoice.record, rec::item_si::item, at) != item || (is_part && !same_kind)) return 0;
        return 1 + same_kind + 2 * (rlget(invoice.record, rec::item_si::serial, at) == serial);
    });
    if (!sold) return;
    comes_back_as_sold(p_.p_IN, line, invoice.record, sold);
    copy_line({invoice.record, invoice.entry}, sold, line);
    show_amount(line);
}

// Some of what an invoice sold is worth what it was sold at.
void CustomerMemo::follow_quantity(u16 line, i64 before, i64 now)
{
    if (!rlget(nullptr, p_.p_TO, 0)) PricedLines::follow_quantity(line, before, now);
}

u16 CustomerMemo::take_item(MMD* item, u16 line)
{
    const u16 last = PricedLines::take_item(item, line);
    const Invoice invoice = rlget(nullptr, p_.p_TO, 0) ? credited() : Invoice();
    for (u16 at = line; invoice && at <= last; ++at) take_from_invoice(invoice, at);
    if (invoice) keep_kit_price(line);
    return last;
}

// ---- From file, and from the invoice

UnitPrice CustomerMemo::cost_on(const Filed& filed, u16 line) const
{
    const uchar* const moved_at = fdget(filed.document, rec::item_si::moved_at, line);
    if (!is_blank(moved_at)) return UnitPrice(s8btd(moved_at));
    const Quantity quantity = quantity_in(fdget(filed.document, rec::item_si::shipped, line));
    return price_of_one(posted_amount(filed, rec::item_si::cost_line, line), quantity);
}

void CustomerMemo::show_line(const Filed& filed, u16 line)
{
    const bool is_known = !is_blank(fdget(filed.document, rec::item_si::moved_at, line));  // nothing is a cost, too
    put_cost(p_.p_HC, line, cost_on(filed, line), is_known ? "0" : "");
    show_posted_account(filed, rec::item_si::cost_line, line, p_.p_HC, false);
    show_posted_account(filed, rec::item_si::stock_line, line, p_.p_HI, false);
}

// Goods that were worth nothing were posted nowhere: more of them go on with the accounts of their item.
void CustomerMemo::shown()
{
    keep_cost_of_deleted(block.record, p_.p_IN, p_.p_KT, p_.p_HC);
    for (u16 line = 1; line <= rllin(nullptr, p_.p_IN); ++line)
        if (const Record item = rlget(nullptr, p_.p_HI, line) ? Record() : item_at(line))
            take_cost_accounts(item, line);
}

void CustomerMemo::keep_copy()
{
    forget_cost_of_deleted(p_.p_KT);
    const bool was_typed = copies_typed_tax(cents_at(p_.p_TA, 0));
    own_.terms.read_tax_of_copy(dbcur, rlget(nullptr, p_.p_NM, 0), 0, dttos(text_of(p_.p_DT)));
    show_totals(was_typed);
}

void CustomerMemo::copy_line(const Filed& invoice, u16 from, u16 to)
{
    // One line in place of many, and what takes it back: what is given back stands on the lines that they hide.
    const uchar* const marks = fdget(invoice.document, rec::item_si::markers, from);
    if (CheckFlagString(marks, "S") || CheckFlagString(marks, "R")) return empty_line(to);
    Memo::copy_line(invoice, from, to);
    set_line(p_.p_TX, to, fdget(invoice.document, rec::item_si::taxable, from));
    const Record item = linked(dbcur, invoice.document, rec::item_si::item, from);
    if (item) take_costs(item, to);
    if (text_of(p_.p_KT, to)[0] == KIT) return;
    if (const UnitPrice cost = cost_on(invoice, from)) put_cost(p_.p_HC, to, cost);
    if (const GL account = account_posted(invoice, rec::item_si::cost_line, from); account.gl)
        put_account(p_.p_HC, to, account);
    if (const GL account = account_posted(invoice, rec::item_si::stock_line, from); account.gl)
        put_account(p_.p_HI, to, account);
}

// A kit that is sold by its parts costs what they do, unless something was given off: then it comes back as one.
void CustomerMemo::keep_kit_price(u16 kit)
{
    i64 parts = 0;  // price of them all, 4 decimals
    u16 last = kit;
    while (text_of(p_.p_KT, kit)[0] == KIT && text_of(p_.p_KT, u16(last + 1))[0] == PART_PRICED) {
        ++last;
        parts += share(cents_at(p_.p_KP, last), counted(last), one_piece);
    }
    const Quantity kits = counted(kit) ? counted(kit) : one_piece;
    const UnitPrice by_parts(share(parts, one_piece, kits));
    if (last == kit || price_of_all(by_parts, kits) == price_of_all(price_at(kit), kits)) return;
    const char code[] = {PART_OF_WHOLE, 0};
    for (u16 part = u16(kit + 1); part <= last; ++part) {
        set_line(p_.p_KT, part, code);
        set_line(p_.p_KP, part, "");
    }
}

// What was paid at once is given back at once, but nobody gets cash for what he still owes.
void CustomerMemo::copy_rest(const Filed& invoice, u16 last)
{
    drop_card_words();
    name_seller(*this, p_.p_SM, invoice.document);
    for (u16 line = 1; line <= last; ++line) keep_kit_price(line);
    const i64 in_cash = posted_amount(invoice, rec::item_si::cash_line, 1);
    const bool was_cash = own_.payment.terms_flags & TERMS_CASH;
    own_.terms.tax_rate = tax_rate_charged(invoice, own_.terms.tax_rate);
    put_cents(p_.p_TA, 0, -posted_amount(invoice, rec::item_si::tax_line, 1));
    show_posted_account(invoice, rec::item_si::tax_line, 1, p_.p_TC);
    own_.cash_follows = was_cash || in_cash;
    const auto charged = [](const Invoice& i) { return i.entry_amount(rec::item_si::total_line); };
    own_.on_account = was_cash ? 0 : std::max<i64>(left_by_memos(*this, credited(), charged), 0);
    if (in_cash || was_cash)
        show_posted_account(invoice, in_cash ? rec::item_si::cash_line : rec::item_si::total_line, 1, p_.p_CC);
    Memo::copy_rest(invoice, last);
}

// Goods that were typed first come back as they were sold, too. What was typed of them beside stays.
void CustomerMemo::follow_invoice(const Invoice& invoice)
{
    if (own_.record) return name_seller(*this, p_.p_SM, invoice.record);
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (was_typed(p_.p_UP, line) || was_typed(p_.p_XP, line)) continue;
        const std::string words = text_in(nullptr, p_.p_DS, line);
        const GL income = account_at(p_.p_AC, line);
        const bool has_own_words = was_typed(p_.p_DS, line), has_own_income = was_typed(p_.p_AC, line);
        take_from_invoice(invoice, line);
        if (has_own_words) set_line(p_.p_DS, line, words.c_str());
        if (has_own_income) set_account(p_.p_AC, line, income);
    }
    own_.payment = terms_in(fdget(invoice.record, rec::item_si::terms, 1));
    copy_rest({invoice.record, invoice.entry}, lines());
    show_totals();
}

// ---- Goods

// A kit is no piece of goods itself: its parts move.
Goods CustomerMemo::goods_at(u16 line) const
{
    Goods goods = Memo::goods_at(line);
    if (!goods.item) return goods;
    if (text_of(p_.p_KT, line)[0] == KIT) goods.quantity = 0;
    goods.cost = cost_at(p_.p_HC, line);
    const Record item(goods.moves() ? rcred(dbcur, goods.item) : nullptr);
    if (item && follows_price(item)) goods.price = price_at(line);
    if (item && is_blank(text_of(p_.p_HC, line))) goods.cost = UnitPrice(fixget<i64>(item, rec::inv::cost));
    return goods;
}

void CustomerMemo::post_goods(JournalMap& map, u16 line, const Goods& goods)
{
    if (goods.moves() ? !goods.moved_at : text_in(nullptr, p_.p_KT, line).find(own_cost) == std::string::npos) return;
    const GL cost_account = account_at(p_.p_HC, line), stock_account = account_at(p_.p_HI, line);
    if (!cost_account.gl || !stock_account.gl) return;
    const i64 cost =
        goods.moves() ? -cents_posted(goods) : stored() * price_of_all(cost_at(p_.p_HC, line), counted(line));
    const GL sale = account_at(p_.p_AC, sold_on(line));  // cost and stock stand where it does
    const auto placed = [&sale](const GL& account) { return account.pc1 ? account : with_centres(sale, account); };
    post(map, rec::item_si::cost_line, line, cost, placed(cost_account));
    post(map, rec::item_si::stock_line, line, -cost, placed(stock_account));
}

}  // namespace custnotes
