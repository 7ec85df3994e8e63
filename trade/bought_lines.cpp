// Lines that buy: their items, and what they come to.
#include "bought_lines.h"
#include "../document/doubled_line.h"
#include "../document/proposals.h"
#include "orders.h"
#include "priced_lines.h"
#include "../document/unit_prices.h"
#include "vendors.h"
#include "rec/aux.h"
#include "rec/company.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/pi.h"

namespace trade
{

// ---- Among others

bool BoughtLines::is_beyond_last(u16 line)
{
    if (line <= most_) return false;
    message(MSGF_TIMED, too_many_);
    clear_line(columns_.run, line);
    go_to(m_.pws, m_.pws->G_prompt, most_);
    return true;
}

bool BoughtLines::refuses_lines()
{
    const u16 last = lines();
    if (last > most_) return refuse(m_, columns_.run.first, too_many_, most_);
    for (u16 line = 1; line <= last; ++line)
        if (lacks_item(m_, columns_.item, line)) return true;
    return false;
}

// Its functions run while it still stands.
void BoughtLines::take_out(u16 line)
{
    if (!begin_change(m_)) return;
    for (const u16 gone : {columns_.cost, columns_.amount}) set_line(gone, line, "");
    show_total();
}

void BoughtLines::double_line()
{
    if (!wants_double(m_.pws, columns_.run)) return;
    if (lines() >= most_) {
        message(MSGF_TIMED, too_many_);
    } else {
        double_columns(m_.block, columns_.run, m_.pws->G_fldlin);
        drop_machine(m_, columns_.item, u16(m_.pws->G_fldlin + 1));
        for (const u16 column : {columns_.billed.date, columns_.billed.reference})
            if (on_screen(column)) open_line({column, column}, u16(m_.pws->G_fldlin + 1));
    }
    show_total();
}

// ---- What is typed

void BoughtLines::show_amount(u16 line)
{
    if (is_blank(text_of(columns_.cost, line))) return set_line(columns_.amount, line, "");
    put_cents(columns_.amount, line, amount_of(columns_.cost, line, counted(line)), "0");
    note_proposed(columns_.amount, line);
}

// Goods that came free have no account on file: priced later, they still stand in stock.
GL BoughtLines::proposed_for(u16 line) const
{
    const Record item(rcredf(m_.dbcur, rlget(nullptr, columns_.item, line), gbl->invfile[m_.dbcur]));
    const GL stock = item ? account_of_goods(m_.dbcur, item) : GL{};
    return stock.gl ? stock : usual_;
}

void BoughtLines::follow(u16 column, u16 line)
{
    const bool is_named = column == columns_.words && !is_blank(text_of(column, line));
    const i64 amount = cents_at(columns_.amount, line);
    const Quantity quantity = counted(line);
    const bool counts = column == columns_.run.first || column == columns_.quantity;
    const bool has_price = column == columns_.cost || !is_blank(text_of(columns_.cost, line));
    const bool is_sum = column == columns_.amount || (counts && was_typed_before(columns_.amount, line));
    const bool tells_cost = amount && column != columns_.words && (is_sum || !has_price);
    if (tells_cost) put_price_for(columns_.cost, line, amount, quantity ? quantity : one_piece);
    // An order keeps what one costs, not what they come to.
    if (column != columns_.words && (!tells_cost || is_ordered())) show_amount(line);
    const bool needs_account = is_named || cents_at(columns_.amount, line);
    if (needs_account && !rlget(nullptr, columns_.account, line))
        propose_account(columns_.account, line, proposed_for(line));
    if (m_.pws->G_action != EXIT_ENTER) return;
    if (is_named && is_blank(text_of(columns_.cost, line))) go_to(m_.pws, columns_.cost, line);
    if (column == columns_.cost && !cents_at(column, line)) go_to(m_.pws, columns_.amount, line);
}

void BoughtLines::enter_line()
{
    PWS* const pws = m_.pws;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return take_out(line);
    if (is_looked_for(m_, columns_.words, columns_.cost) || change_refused(m_)) return;
    if (column >= columns_.run.first && column <= columns_.run.last) {
        if (is_beyond_last(line)) return;
        typed(column, line);
        follow(column, line);
    }
    show_total();
    if (column != columns_.run.first || pws->G_action != EXIT_ENTER || !is_blank(pws->G_old_kout)) return;
    const Record item(rcredf(m_.dbcur, rlget(nullptr, columns_.item, line), gbl->invfile[m_.dbcur]));
    if (item) go_on_from_item(item, line);  // it was typed first
}

// ---- From orders

void BoughtLines::drop_lines()
{
    for (u16 line = lines(); line; --line) remove_line(columns_.run, line);
}

// So many boxes of so many bunches are all that was ordered. Of a rest nobody knows how it is packed.
void BoughtLines::take_packing(MMD* order, u16 from, u16 line)
{
    namespace po = rec::item_po;
    const bool is_whole = quantity_in(fdget(order, po::open, from)) == quantity_in(fdget(order, po::ordered, from));
    constexpr int fields[] = {po::case_a, po::case_b, po::case_c};
    for (size_t i = 0; i < columns_.packed.size(); ++i)
        if (is_whole && on_screen(columns_.packed[i]))
            set_line(columns_.packed[i], line, text_in(order, fields[i], from).c_str());
}

void BoughtLines::forget_packing(u16 line)
{
    for (const u16 column : columns_.packed)
        if (on_screen(column)) set_line(column, line, "");
}

void BoughtLines::take_ordered_lines(MMD* order)
{
    namespace po = rec::item_po;
    if (lines()) return;  // the clerk has begun otherwise
    const u16 count = std::max({rllin(order, po::item), fdlin(order, po::open), fdlin(order, po::description)});
    u16 line = 0;
    for (u16 from = 1; from <= count && line < most_; ++from) {
        if (!is_to_come(order, purchase_orders, from)) continue;
        ++line;
        for (const u16 column : {columns_.run.first, columns_.quantity})
            set_line(column, line, text_in(order, po::open, from).c_str());
        take_packing(order, from, line);
        set_line(columns_.words, line, text_in(order, po::description, from).c_str());
        if (const uchar* cost = fdget(order, po::unit_cost, from); !is_blank(cost))
            put_exact_price(columns_.cost, line, filed_price(cost));
        const Record item = show_ordered_item(m_.dbcur, order, purchase_orders, from, columns_.item, line);
        show_amount(line);
        const GL agreed = ordered_account(order, purchase_orders, from);
        const GL of_goods = item ? account_of_goods(m_.dbcur, item) : GL{};
        if (agreed.gl)
            set_account(columns_.account, line, agreed);
        else if (of_goods.gl || cents_at(columns_.amount, line))
            propose_account(columns_.account, line, of_goods.gl ? of_goods : usual_);
    }
}

// ---- Items

// What one costs as it is bought, on the item's own account; a serial number, lot or place may have a profit center.
void BoughtLines::open_item(MMD* item, std::span<const DMA> parts, u16 line)
{
    set_line(columns_.words, line, fdget(item, rec::inv::description, 1));
    UnitPrice cost(fixget<i64>(item, rec::inv::cost));
    if (const i32 factor = fixget<i32>(item, rec::inv::unit_factor)) cost = UnitPrice(share(cost, factor, one_piece));
    put_exact_price(columns_.cost, line, cost);
    show_amount(line);
    if (rlget(nullptr, columns_.account, line)) return;
    GL account = account_of_goods(m_.dbcur, item);
    const auto part = std::find_if(parts.begin(), parts.end(), [](DMA link) { return link != 0; });
    if (const Record record(part == parts.end() ? nullptr : rcred(m_.dbcur, *part)); record)
        if (const DMA centre = rlget(record, rec::aux::profit_centre, 1)) account.pc1 = centre;
    propose_account(columns_.account, line, account);
}

// What was proposed for lines without goods follows him; what the clerk has typed stays.
void BoughtLines::take_usual(const GL& usual)
{
    usual_ = usual;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (rlget(nullptr, columns_.account, line) && !rlget(nullptr, columns_.item, line))
            propose_account(columns_.account, line, usual_);
}

bool BoughtLines::is_chosen_account(u16 line) const { return !was_proposed(columns_.account, line); }

void BoughtLines::go_on_from_item(MMD* item, u16 line)
{
    PWS* const pws = m_.pws;
    const bool is_counted = !is_blank(text_of(columns_.run.first, line)) || !is_blank(text_of(columns_.quantity, line));
    if (!is_counted) return go_to(pws, columns_.run.first, line);  // how many
    const bool asks_cost = fixget<u16>(item, rec::inv::flags) & rec::inv::f_ask_cost;
    const bool asks_words = fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_ask_description;
    if (!cents_at(columns_.cost, line) || asks_cost) return go_to(pws, columns_.cost, line);
    if (is_blank(text_of(columns_.words, line)) || asks_words) return go_to(pws, columns_.words, line);
    if (rlget(nullptr, columns_.account, line)) return go_to(pws, columns_.run.first, u16(line + 1));
    if (line > 1) propose_account(columns_.account, line, account_at(columns_.account, u16(line - 1)));
    go_to(pws, columns_.account, line);
}

void BoughtLines::enter_item()
{
    PWS* const pws = m_.pws;
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return take_out(line);
    if (enters_nothing(pws) || change_refused(m_) || is_beyond_last(line)) return;
    const DMA before = m_.block.refused_item.stood_on(pws, rlget(nullptr, columns_.item, line));
    Goods goods;
    Record item;
    const u32 rules = is_ordered() ? LK_NO_RULES : 0;
    const Entry entry = trade::enter_item(pws, LK_EMPTY_OK | LK_NO_MARKUP_ITEMS | rules, 3, goods, item);
    if (entry == Entry::only_looked) return;
    m_.block.refused_item.note(pws, entry, before);
    if (entry == Entry::refused) return;
    const bool is_other = goods.item != before;
    const Record any(item && before && !is_ordered() ? rcredf(m_.dbcur, before, gbl->invfile[m_.dbcur]) : nullptr);
    const UnitPrice agreed = any && is_other && stands_for(any, item) ? price_at(columns_.cost, line) : UnitPrice();
    if (is_other)
        for (const u16 column : {columns_.words, columns_.cost, columns_.amount}) set_line(column, line, "");
    if (is_other && (before || !is_chosen_account(line))) set_account(columns_.account, line, {});
    if (item) {
        DMA parts[] = {goods.serial, goods.lot, goods.place};
        set_line(columns_.item, line, item_text(m_.dbcur, item, parts).c_str());
        if (is_blank(text_of(columns_.words, line))) open_item(item, parts, line);
        if (agreed) {  // for any of the category; these have come
            put_exact_price(columns_.cost, line, agreed);
            show_amount(line);
        }
    }
    show_total();
    if (pws->G_action != EXIT_ENTER) return;
    if (item)
        go_on_from_item(item, line);
    else
        go_to(pws, columns_.words, line);
}

}  // namespace trade
