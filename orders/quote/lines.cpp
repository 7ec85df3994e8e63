// The lines of a quote: priced for its customer, kits with their parts, and what all of it comes to.
#include "quote.h"
#include "rec/inv.h"

using namespace document;

namespace quote
{

// ---- Adding up

Totals add_up(u16 lines, const std::function<LineValues(u16)>& at, const std::function<void(u16, i64)>& set_kit_price)
{
    Totals totals;
    for (u16 line = 1; line <= lines; ++line) {
        const LineValues own = at(line);
        i64 parts = 0;
        u16 last = line;
        while (own.kind == KIT && last < lines) {
            const LineValues part = at(u16(last + 1));
            if (part.kind != PART_PRICED) break;
            parts += share(part.part_price, part.quantity, one_piece);
            ++last;
        }
        if (last > line) {  // the quantities of the parts are those of all kits together
            const i64 price = share(parts, one_piece, own.quantity ? own.quantity : one_piece);
            if (set_kit_price) set_kit_price(line, price);
            totals.sum += price_of_all(price, own.quantity);
            line = last;
            continue;
        }
        const i64 amount = price_of_all(own.price, own.quantity);
        totals.sum += amount;
        if (own.is_taxed) totals.taxable += amount;
        totals.cost += price_of_all(own.cost, own.quantity);
    }
    return totals;
}

void Quote::show_total()
{
    const auto at = [this](u16 line) -> LineValues {
        return {quantity_in(text_of(p_.p_QO, line)),
                cents_at(p_.p_UP, line),
                cents_at(p_.p_UC, line),
                cents_at(p_.p_KP, line),
                text_of(p_.p_KT, line)[0],
                text_of(p_.p_TX, line)[0] != 'N'};
    };
    const Totals totals =
        add_up(line_count(p_.lines()), at, [this](u16 line, i64 price) { put_cents(p_.p_UP, line, price, "0"); });
    const i64 tax = totals.tax(own_.tax_rate);
    put_cents(p_.p_TP, 0, share(totals.sum - totals.cost, whole_share, totals.sum));
    put_cents(p_.p_TT, 0, tax);
    put_cents(p_.p_GT, 0, totals.sum + tax, "0");
}

// ---- Profit, as a share of the price

void Quote::show_profit(u16 line)
{
    const i64 price = cents_at(p_.p_UP, line), cost = cents_at(p_.p_UC, line);
    if (price)
        put_cents(p_.p_PP, line, share(price - cost, whole_share, price), "0");
    else
        set_line(p_.p_PP, line, "");
}

// The cost follows from the price when only that is known, else the price from the cost, in whole cents.
void Quote::take_profit(u16 line)
{
    constexpr i64 cent = 100;
    const i64 left = whole_share - cents_at(p_.p_PP, line), cost = cents_at(p_.p_UC, line);
    if (!cost)
        put_cents(p_.p_UC, line, share(cents_at(p_.p_UP, line), left, whole_share));
    else if (left > 0)  // no price earns the whole of itself
        put_cents(p_.p_UP, line, share(cost, whole_share, left * cent) * cent, "0");
    show_profit(line);
}

// ---- Prices

void Quote::place_price(u16 line, const PriceAnswer& answer)
{
    const uchar kind = text_of(p_.p_KT, line)[0];
    if (kind == PART_PRICED)
        put_cents(p_.p_KP, line, answer.price, "0");
    else if (kind == KIT && !answer.price && !answer.is_listed)
        set_line(p_.p_UP, line, "");  // its parts say what it costs
    else if (kind != PART_OF_WHOLE)
        put_cents(p_.p_UP, line, answer.price, "0");
}

Goods Quote::leaving(u16 line) const
{
    Goods goods;
    goods.item = rlget(nullptr, p_.p_IN, line);
    goods.serial = rlget(nullptr, u16(p_.p_IN + 1), line);
    goods.quantity = -quantity_in(text_of(p_.p_QO, line));
    return goods;
}

// The description, price, cost, account and tax of an item on a line. What was typed there by hand is replaced only
// when the item is new.
void Quote::price_line(u16 line, MMD* item, bool is_new)
{
    if (is_blank(text_of(p_.p_PC, line))) set_line(p_.p_PC, line, own_.price_level);
    const Record buyer = customer();
    const i64 quantity = quantity_in(text_of(p_.p_QO, line));
    const PriceAnswer answer = price_for({dbcur, item, buyer, reinterpret_cast<const char*>(text_of(p_.p_PC, line)),
                                          quantity, own_.after_discount, dttos(text_of(p_.p_DT))});
    if (answer.is_special && is_new) message(MSGF_TIMED, "Using Special Price for this customer.");
    set_line(p_.p_PC, line, answer.level.c_str());
    place_price(line, answer);

    const uchar kind = text_of(p_.p_KT, line)[0];
    const bool priced_with_kit = kind == PART_OF_WHOLE || kind == PART_PRICED;
    const i64 cost = kind == PART_OF_WHOLE ? 0 : cost_of(leaving(line));
    if (cost || (is_new && kind != PART_OF_WHOLE)) put_cents(p_.p_UC, line, cost, "0");
    if (!priced_with_kit && (is_new || !rlget(nullptr, p_.p_AC, line))) {
        GL income = answer.income.gl ? answer.income : own_.income;
        if (!income.pc1) income.pc1 = own_.income.pc1;
        set_account(p_.p_AC, line, income);
    }
    if (!priced_with_kit && (is_new || is_blank(text_of(p_.p_TX, line)))) {
        const uchar taxed[] = {own_.cust_taxable == 'N' ? uchar('N')
                               : answer.taxable         ? uchar(answer.taxable)
                                                        : uchar('Y'),
                               0};
        set_line(p_.p_TX, line, taxed);
    }
    show_profit(line);
    warn_of_shortage(item, quantity);
}

void Quote::price_again(u16 line)
{
    const DMA link = rlget(nullptr, p_.p_IN, line);
    const Record item(link ? rcredf(dbcur, link, gbl->invfile[dbcur]) : nullptr);
    if (item) price_line(line, item, false);
}

void Quote::warn_of_shortage(MMD* item, i64 quantity)
{
    if (!(gbl->G_environment & ENV_STOCK_CHECK) || fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock) return;
    i64 on_hand = 0;
    for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
        on_hand += s8btd(fdget(item, rec::inv::stock_quantity, line));
    if (quantity > on_hand) message(MSGF_ATTENTION | MSGF_TIMED, "Insufficient quantity on hand");
}

// ---- Kits

void Quote::insert_line(u16 line)
{
    open_line(p_.lines(), line);
    open_line(p_.kit_lines(), line);
}

// Those of an earlier choice; else they would be offered twice.
void Quote::remove_parts(u16 line)
{
    while (text_of(p_.p_KT, u16(line + 1))[0] > KIT) {
        remove_line(p_.lines(), u16(line + 1));
        remove_line(p_.kit_lines(), u16(line + 1));
    }
}

static std::string quantity_text(i64 quantity)
{
    std::string text = reinterpret_cast<const char*>(decimal(std::to_string(quantity).c_str(), 4));
    text.resize(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text;
}

// The parts stand below their kit. Answers the last line; the kit's own when it has no parts.
u16 Quote::expand_kit(MMD* kit, u16 header)
{
    const u16 parts =
        std::max({rllin(kit, rec::inv::part), fdlin(kit, rec::inv::part_quantity), fdlin(kit, rec::inv::part_text)});
    if (!parts) {
        message(MSGF_TIMED, "Not a kit");
        return header;
    }
    const uchar* const price = text_of(p_.p_UP, header);
    const uchar kind[] = {is_blank(price) ? PART_PRICED : cents_at(p_.p_UP, header) ? PART_OF_WHOLE : PART_OF_GIFT, 0};
    const i64 kits = quantity_in(text_of(p_.p_QO, header));
    i64 cost = 0;  // a kit has none but that of its parts
    u16 line = header;
    for (u16 part = 1; part <= parts && line < most_lines; ++part) {
        const DMA link = rlget(kit, rec::inv::part, part);
        const Record item(link ? rcredf(dbcur, link, gbl->invfile[dbcur]) : nullptr);
        const std::string text = text_in(kit, item ? rec::inv::number : rec::inv::part_text, item ? 1 : part);
        if (!item && text.empty()) continue;
        insert_line(++line);
        const i64 each = s8btd(fdget(kit, rec::inv::part_quantity, part));
        if (each) set_line(p_.p_QO, line, quantity_text(share(each, kits, one_piece)).c_str());
        set_line(p_.p_KT, line, kind);
        if (!item) {
            set_line(p_.p_DS, line, text.c_str());
            continue;
        }
        set_link(p_.p_IN, line, fdget(item, rec::inv::number, 1), link);
        set_line(p_.p_DS, line, fdget(item, rec::inv::description, 1));
        price_line(line, item, true);
        const Goods goods = leaving(line);
        cost += share(cost_of(goods), -goods.quantity, kits);
    }
    if (kind[0] == PART_OF_WHOLE) put_cents(p_.p_UC, header, cost, "0");
    show_profit(header);
    return line;
}

// ---- What is typed

bool Quote::is_beyond_last(u16 line)
{
    if (line <= most_lines) return false;
    message(MSGF_TIMED, "Quote can't have more than 500 lines");
    clear_line(p_.lines(), line);
    clear_line(p_.kit_lines(), line);
    go_to(pws, pws->G_prompt, most_lines);
    return true;
}

// A line of words has an account and a tax, too.
void Quote::give_defaults(u16 line)
{
    if (!rlget(nullptr, p_.p_AC, line) && own_.income.gl) set_account(p_.p_AC, line, own_.income);
    if (is_blank(text_of(p_.p_TX, line))) set_line(p_.p_TX, line, own_.cust_taxable == 'N' ? "N" : "Y");
}

void Quote::enter_account()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    if (document::enter_account(*this, account) == Entry::chosen) put_account(column, line, account);
}

void Quote::go_on_from_item(MMD* item, u16 line, u16 last)
{
    for (u16 open = 1; open <= last; ++open)  // the clerk chooses among what a kit may hold
        if (srhm(text_of(p_.p_IN, open), "*?")) return go_to(pws, p_.p_IN, open);
    const bool asks_price = fixget<u16>(item, rec::inv::flags) & rec::inv::f_ask_price;
    const bool has_price = cents_at(p_.p_UP, line) || text_of(p_.p_KT, line)[0];
    if (!has_price || asks_price) return go_to(pws, p_.p_UP, line);
    go_to(pws, p_.p_QO, u16(last + 1));
}

void Quote::enter_item()
{
    if (leads_elsewhere(pws) || pws->G_action == EXIT_ESC || pws->G_action == EXIT_BACK || change_refused(*this))
        return;
    if (pws->G_prompt != p_.p_IN) return enter_account();
    if (QuenvaleClient("TORNEL")) {
        entrypoint("tailorkit", "inventory_quote_tornel", "");
        return;
    }
    const u16 line = pws->G_fldlin;
    if (is_beyond_last(line)) return;
    DMA before[] = {rlget(nullptr, p_.p_IN, line), rlget(nullptr, u16(p_.p_IN + 1), line)};
    const bool looks = only_looks(pws) && before[0];
    Goods goods;
    const Record item = enter_goods(pws, LK_EMPTY_OK | LK_NO_FILTER_ITEMS, 1, goods);
    if (const Record kept(looks && !item ? rcred(dbcur, before[0]) : nullptr); kept) {  // left without a choice
        set_line(p_.p_IN, line, item_text(dbcur, kept, std::span(before + 1, 1)).c_str());
        for (u16 i = 0; i < 2; ++i) rlput(nullptr, u16(p_.p_IN + i), line, before[i]);
        return;
    }
    const bool goes_on = pws->G_action == EXIT_ENTER;
    if (!item) {
        if (!is_blank(text_of(p_.p_IN, line))) return;  // refused
        give_defaults(line);
        show_total();
        if (goes_on) go_to(pws, p_.p_DS, line);
        return;
    }
    set_line(p_.p_IN, line, item_text(dbcur, item, std::span(&goods.serial, 1)).c_str());
    u16 last = line;
    if (goods.item != before[0] || is_blank(text_of(p_.p_DS, line))) last = take_item(item, line);
    show_total();
    if (goes_on) go_on_from_item(item, line, last);
}

// Answers the last line that it fills.
u16 Quote::take_item(MMD* item, u16 line)
{
    const uchar kind = text_of(p_.p_KT, line)[0];
    set_line(p_.p_DS, line, fdget(item, rec::inv::description, 1));
    if (kind == PART_OF_WHOLE || kind == PART_BY_HAND) return line;
    const bool is_kit = fixget<u16>(item, rec::inv::flags) & rec::inv::f_kit;
    if (kind == KIT) {
        remove_parts(line);
        if (!is_kit) set_line(p_.p_KT, line, "");
    } else if (is_kit && !kind) {
        set_line(p_.p_KT, line, "1");
    }
    price_line(line, item, true);
    return is_kit ? expand_kit(item, line) : line;
}

void Quote::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {  // it still stands
        if (!begin_change(*this)) return;
        for (const u16 gone : {p_.p_QO, p_.p_UP, p_.p_UC, p_.p_KP}) set_line(gone, line, "");
        return show_total();
    }
    if (change_refused(*this)) return;
    if (column == p_.p_QO) {
        if (is_beyond_last(line)) return;
        const uchar* const next = text_of(p_.p_KT, u16(line + 1));
        if (is_blank(text_of(p_.p_KT, line)) && line > 1 && next[0] > KIT) set_line(p_.p_KT, line, next);
        if (!is_blank(text_of(p_.p_KT, line))) price_again(line);
    } else if (column == p_.p_PC) {
        if (!is_blank(text_of(column, line))) price_again(line);
    } else if (column == p_.p_UP && text_of(p_.p_KT, line)[0] == PART_PRICED) {
        set_line(p_.p_KP, line, text_of(column, line));
        set_line(column, line, "");
    } else if (column == p_.p_PP) {
        take_profit(line);
    }
    if (column != p_.p_TX) show_profit(line);
    show_total();
}

}  // namespace quote
