// Lines that buy: their items, and what they come to.
#include "bought_lines.h"
#include "../document/doubled_line.h"
#include "../document/proposals.h"
#include "invoices.h"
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
    for (const LineRun& run : whole_lines({bought_columns().run})) clear_line(run, line);
    go_to(m_.pws, m_.pws->G_prompt, most_);
    return true;
}

bool BoughtLines::refuses_lines()
{
    const u16 last = lines();
    if (last > most_) return refuse(m_, bought_columns().run.first, too_many_, most_);
    for (u16 line = 1; line <= last; ++line)
        if (lacks_item(m_, bought_columns().item, line)) return true;
    const BoughtColumns columns = bought_columns();
    return has_bare_quantity(m_, columns.run.first, columns.item, columns.words, columns.amount, last);
}

// Its functions run while it still stands.
void BoughtLines::take_out(u16 line)
{
    if (!begin_change(m_)) return;
    for (const u16 gone : {bought_columns().cost, bought_columns().amount}) set_line(gone, line, "");
    show_total();
}

void BoughtLines::double_line()
{
    const std::vector<LineRun> all = whole_lines({bought_columns().run});
    if (std::ranges::none_of(all, [this](const LineRun& run) { return wants_double(m_.pws, run); })) return;
    if (lines() >= most_) {
        message(MSGF_TIMED, too_many_);
    } else {
        for (const LineRun& run : all) double_columns(m_.block, run, m_.pws->G_fldlin);
        drop_machine(m_, bought_columns().item, u16(m_.pws->G_fldlin + 1));
    }
    show_total();
}

// ---- What is typed

void BoughtLines::show_amount(u16 line)
{
    if (is_blank(text_of(bought_columns().cost, line))) return set_line(bought_columns().amount, line, "");
    put_cents(bought_columns().amount, line, amount_of(bought_columns().cost, line, counted(line)), "0");
    note_proposed(bought_columns().amount, line);
}

// Goods that came free have no account on file: priced later, they still stand in stock.
GL BoughtLines::proposed_for(u16 line) const
{
    const Record item(rcredf(m_.dbcur, rlget(nullptr, bought_columns().item, line), gbl->invfile[m_.dbcur]));
    const GL stock = item ? account_of_goods(m_.dbcur, item, linked_goods(bought_columns().item, line)) : GL{};
    return stock.gl ? stock : usual_;
}

void BoughtLines::follow(u16 column, u16 line)
{
    const bool is_named = column == bought_columns().words && !is_blank(text_of(column, line));
    const Quantity quantity = counted(line);
    take_sign(bought_columns().amount, bought_columns().cost, line, quantity);
    const i64 amount = cents_at(bought_columns().amount, line);
    const bool counts = column == bought_columns().run.first || column == bought_columns().quantity;
    const bool has_price = column == bought_columns().cost || !is_blank(text_of(bought_columns().cost, line));
    const bool is_sum =
        column == bought_columns().amount || (counts && was_typed_before(bought_columns().amount, line));
    const bool tells_cost = amount && column != bought_columns().words && (is_sum || !has_price);
    const uchar* const ordered = text_of(bought_columns().run.first, line);
    if (tells_cost) put_price_for(bought_columns().cost, line, amount, paid_for(quantity, ordered));
    // An order keeps what one costs, not what they come to.
    if (column != bought_columns().words && (!tells_cost || is_ordered())) show_amount(line);
    const bool needs_account = is_named || cents_at(bought_columns().amount, line);
    if (needs_account && !rlget(nullptr, bought_columns().account, line))
        propose_account(bought_columns().account, line, proposed_for(line));
    if (m_.pws->G_action != EXIT_ENTER) return;
    if (is_named && is_blank(text_of(bought_columns().cost, line))) go_to(m_.pws, bought_columns().cost, line);
    if (column == bought_columns().cost && !cents_at(column, line)) go_to(m_.pws, bought_columns().amount, line);
}

void BoughtLines::enter_line()
{
    PWS* const pws = m_.pws;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return take_out(line);
    if (is_looked_for(m_, bought_columns().words, bought_columns().cost) || change_refused(m_)) return;
    if (column >= bought_columns().run.first && column <= bought_columns().run.last) {
        if (is_beyond_last(line)) return;
        typed(column, line);
        follow(column, line);
    }
    show_total();
    if (column != bought_columns().run.first || pws->G_action != EXIT_ENTER || !is_blank(pws->G_old_kout)) return;
    const Record item(rcredf(m_.dbcur, rlget(nullptr, bought_columns().item, line), gbl->invfile[m_.dbcur]));
    if (item) go_on_from_item(item, line);  // it was typed first
}

// ---- From orders

void BoughtLines::drop_line(u16 line)
{
    for (const LineRun& run : whole_lines({bought_columns().run})) remove_line(run, line);
}

void BoughtLines::drop_lines()
{
    for (u16 line = lines(); line; --line) drop_line(line);
}

bool BoughtLines::brings_lines(MMD* named, ctext number, DMA& lines_of, const std::string& document)
{
    const BoughtColumns own = bought_columns();
    const auto drop = [this](u16 line) { drop_line(line); };
    return trade::brings_lines(named, number, lines_of, {lines(), own.item, own.words, 1, drop}, document);
}

// So many boxes of so many bunches are all that was ordered, and bills count them so. Of a rest nobody knows how it is
// packed; other orders only say how many boxes travel.
static bool is_packed_so(MMD* order, std::span<const int> factors, u16 line)
{
    namespace po = rec::item_po;
    i64 counted = one_piece;
    for (const int factor : factors) counted = share(counted, quantity_in(fdget(order, factor, line)), one_piece);
    return counted == quantity_in(fdget(order, po::ordered, line)) &&
           counted == quantity_in(fdget(order, po::open, line));
}

void BoughtLines::take_packing(MMD* order, u16 from, u16 line)
{
    constexpr int fields[] = {rec::item_po::case_a, rec::item_po::case_b, rec::item_po::case_c};
    if (!is_packed_so(order, fields, from)) return;
    for (size_t i = 0; i < bought_columns().packed.size(); ++i)
        if (on_screen(bought_columns().packed[i]))
            set_line(bought_columns().packed[i], line, text_in(order, fields[i], from).c_str());
}

void BoughtLines::forget_packing(u16 line)
{
    for (const u16 column : bought_columns().packed)
        if (on_screen(column)) set_line(column, line, "");
}

void BoughtLines::price_as_on(MMD* agreed, int costs, u16 from, u16 line)
{
    const BoughtColumns own = bought_columns();
    if (!from || was_typed(own.cost, line) || was_typed(own.amount, line)) return;
    put_exact_price(own.cost, line, filed_price(fdget(agreed, costs, from)));
    show_amount(line);
}

void BoughtLines::take_ordered_lines(MMD* order)
{
    namespace po = rec::item_po;
    const u16 count = lines_on(order, purchase_orders);
    u16 line = lines();
    for (u16 from = 1; from <= count && line < most_; ++from) {
        if (!is_to_come(order, purchase_orders, from)) continue;
        ++line;
        for (const u16 column : {bought_columns().run.first, bought_columns().quantity})
            set_line(column, line, text_in(order, po::open, from).c_str());
        take_packing(order, from, line);
        set_line(bought_columns().words, line, text_in(order, po::description, from).c_str());
        if (const uchar* cost = fdget(order, po::unit_cost, from); !is_blank(cost))
            put_exact_price(bought_columns().cost, line, filed_price(cost));
        const Record item = show_ordered_item(m_.dbcur, order, purchase_orders, from, bought_columns().item, line);
        show_amount(line);
        const GL agreed = ordered_account(order, purchase_orders, from);
        const GL of_goods = item ? account_of_goods(m_.dbcur, item, linked_goods(bought_columns().item, line)) : GL{};
        if (agreed.gl)
            set_account(bought_columns().account, line, agreed);
        else if (of_goods.gl || cents_at(bought_columns().amount, line))
            propose_account(bought_columns().account, line, of_goods.gl ? of_goods : usual_);
    }
}

// ---- Items

// What one costs as it is bought, on the account of such goods.
void BoughtLines::open_item(MMD* item, const Goods& goods, u16 line)
{
    set_line(bought_columns().words, line, fdget(item, rec::inv::description, 1));
    if (is_blank(text_of(bought_columns().cost, line))) {
        UnitPrice cost(fixget<i64>(item, rec::inv::cost));
        if (const i32 factor = fixget<i32>(item, rec::inv::unit_factor))
            cost = UnitPrice(share(cost, factor, one_piece));
        put_exact_price(bought_columns().cost, line, cost);
        show_amount(line);
    }
    if (rlget(nullptr, bought_columns().account, line)) return;
    propose_account(bought_columns().account, line, account_of_goods(m_.dbcur, item, goods));
}

void BoughtLines::take_usual(const GL& usual, const GL& before)
{
    usual_ = usual;
    follow_expense(bought_columns().account, {bought_columns().item}, before, usual);
}

Quantity BoughtLines::counted(u16 line) const { return quantity_in(text_of(bought_columns().quantity, line)); }

// What was bought in words, also on an order or a bill on file, has only the vendor's usual account until somebody names
// the item.
bool BoughtLines::is_chosen_account(u16 line) const
{
    const GL usual = expense_of(m_.dbcur, vendor(), m_.block.company_defaults);
    return !is_usual_account(bought_columns().account, line, usual);
}

void BoughtLines::go_on_from_item(MMD* item, u16 line)
{
    PWS* const pws = m_.pws;
    const bool is_counted =
        !is_blank(text_of(bought_columns().run.first, line)) || !is_blank(text_of(bought_columns().quantity, line));
    if (!is_counted) return go_to(pws, bought_columns().run.first, line);  // how many
    const bool asks_cost = fixget<u16>(item, rec::inv::flags) & rec::inv::f_ask_cost;
    const bool asks_words = fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_ask_description;
    if (!cents_at(bought_columns().cost, line) || asks_cost) return go_to(pws, bought_columns().cost, line);
    if (is_blank(text_of(bought_columns().words, line)) || asks_words) return go_to(pws, bought_columns().words, line);
    if (rlget(nullptr, bought_columns().account, line)) return go_to(pws, bought_columns().run.first, u16(line + 1));
    if (line > 1) propose_account(bought_columns().account, line, account_at(bought_columns().account, u16(line - 1)));
    go_to(pws, bought_columns().account, line);
}

void BoughtLines::enter_item()
{
    PWS* const pws = m_.pws;
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return take_out(line);
    if (enters_nothing(pws) || change_refused(m_) || is_beyond_last(line)) return;
    const DMA before = m_.block.refused_item.stood_on(pws, rlget(nullptr, bought_columns().item, line));
    Goods goods;
    Record item;
    const u32 rules = is_ordered() ? LK_NO_RULES : 0;
    const Entry entry = trade::enter_item(pws, LK_EMPTY_OK | LK_NO_MARKUP_ITEMS | rules, 3, goods, item);
    if (entry == Entry::only_looked) return;
    m_.block.refused_item.note(pws, entry, before);
    if (entry == Entry::refused) return;
    const bool is_other = goods.item != before;
    const Record any(item && is_other ? rcredf(m_.dbcur, before, gbl->invfile[m_.dbcur]) : nullptr);
    // A bill or credit says what it costs, also once it is on file, or for any of the category. An order only asks for it.
    const bool is_cost_known =
        !is_ordered() && (was_typed(bought_columns().cost, line) || was_typed(bought_columns().amount, line) ||
                          (m_.block.record && line_on_file(bought_columns().item, line)) ||
                          (any && stands_for(any, item) && price_at(bought_columns().cost, line)));
    if (is_other) set_line(bought_columns().words, line, "");
    if (is_other && before && !is_cost_known)
        for (const u16 column : {bought_columns().cost, bought_columns().amount}) set_line(column, line, "");
    const GL account = account_at(bought_columns().account, line);
    // On file nobody knows who has said it: what isn't the former item's own was chosen, as for what the firm uses itself.
    const DMA usual = any ? account_of_goods(m_.dbcur, any, {}).gl : 0;
    const bool is_elsewhere = usual && account.gl && account.gl != usual;
    const bool has_own_account =
        before ? is_elsewhere || was_typed(bought_columns().account, line) : is_chosen_account(line);
    if (is_other && !has_own_account) set_account(bought_columns().account, line, {});
    if (item) {
        DMA parts[] = {goods.serial, goods.lot, goods.place};
        set_line(bought_columns().item, line, item_text(m_.dbcur, item, parts).c_str());
        if (!is_other && was_proposed(bought_columns().account, line)) {  // they come to another place
            set_account(bought_columns().account, line, {});
            propose_account(bought_columns().account, line, proposed_for(line));
        }
        if (is_blank(text_of(bought_columns().words, line))) open_item(item, goods, line);
        stay_with_job(bought_columns().account, line, account.job);
    }
    show_total();
    if (pws->G_action != EXIT_ENTER) return;
    if (item)
        go_on_from_item(item, line);
    else
        go_to(pws, bought_columns().words, line);
}

}  // namespace trade
