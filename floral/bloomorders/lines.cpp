// The lines of an order: what they come to, how many are still to be delivered, and where their goods come from.
#include "bloomorders.h"
#include "../../document/proposals.h"
#include "../../trade/invoices.h"
#include "../../trade/special_prices.h"
#include "layouts.h"
#include "rec/inv.h"

using namespace trade;

namespace bloomorders
{

void Order::show_total()
{
    const SalesTotals totals = screen_totals();
    const i64 tax = totals.tax(own_.terms.tax_rate);
    put_cents(p_.p_SU, 0, totals.sum, "0");
    put_cents(p_.p_SX, 0, tax);
    put_cents(p_.p_GT, 0, totals.sum + tax, "0");
    warn_of_limit();
}

// What has gone was billed, and is owed already.
i64 Order::still_to_bill() const
{
    SalesTotals open;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const i64 amount = price_of_all(price_at(line), quantity_in(text_of(p_.p_ND, line)));
        open.sum += amount;
        if (is_taxed(text_of(p_.p_TX, line))) open.taxable += amount;
    }
    return open.sum + open.tax(own_.terms.tax_rate);
}

// Once for each order.
void Order::warn_of_limit()
{
    const bool is_edited = own_.locked || (!own_.record && own_.changed);
    if (!is_edited || own_.credit_warned || !own_.credit_limit) return;
    if (still_to_bill() + own_.balance <= own_.credit_limit) return;
    if (!needs_credit(text_of(p_.p_TR))) return;
    own_.credit_warned = 1;
    message(MSGF_ATTENTION | MSGF_TIMED, "Customer exceeds credit limit. Redo as CASH sale");
}

// ---- Items

using Words = std::span<const char* const>;

static Record source_in(u16 dbcur, MMD* searched, Words words)
{
    for (u16 i = 1; i <= fdlin(searched, rec::inv::codes); ++i) {
        uchar text[200];
        ucl(cpn(fdget(searched, rec::inv::codes, i), text, 199));
        const std::string code = reinterpret_cast<char*>(text);
        if (std::ranges::none_of(words, [&code](const char* word) { return code.find(word) != code.npos; })) continue;
        if (Record source = linked(dbcur, searched, rec::inv::source, i)) return source;
    }
    return {};
}

// Items, or else the parts of a kit, say from whom they come: the first such line that names somebody decides.
static Record source_of(u16 dbcur, MMD* item, Words words)
{
    Record source = source_in(dbcur, item, words);
    for (u16 part = 1; !source && part <= rllin(item, rec::inv::part); ++part)
        if (const Record record = linked(dbcur, item, rec::inv::part, part)) source = source_in(dbcur, record, words);
    return source;
}

static constexpr const char *nurseries[] = {"NURSERY", "MAKE AT", "MAKEAT"}, *shippers[] = {"SHIP FROM", "SHIPFROM"},
                            *docks[] = {"X DOCK", "XDOCK"};

static std::array<std::pair<u16, Words>, 3> sources(const Prompts& p)
{
    return {{{p.p_MA, nurseries}, {p.p_SF, shippers}, {p.p_XD, docks}}};
}

void Order::find_sources(u16 line, MMD* item)
{
    for (const auto& [column, words] : sources(p_))
        if (const Record source = on_screen(column) ? source_of(dbcur, item, words) : Record())
            set_name(column, line, source);
}

// Who grows what was named by mistake doesn't grow this.
void Order::leave_sources(u16 line, DMA before)
{
    const Record wrong(before ? rcredf(dbcur, before, gbl->invfile[dbcur]) : nullptr), item = item_at(line);
    for (const auto& [column, words] : sources(p_)) {
        if (!wrong || !on_screen(column) || was_typed(column, line)) continue;
        const Record source = source_of(dbcur, wrong, words);
        const bool is_its = source && rlget(nullptr, column, line) == source->MMD_RCD->RCD_mlDMA;
        if (is_its && !(item && source_of(dbcur, item, words))) set_link(column, line, "", 0);
    }
}

// Whoever grows it in another one's place ships it, too, and who ties a bouquet has its flowers: the former nursery would
// be sent an order for them, at no price.
void Order::take_along(u16 column, u16 line, DMA former)
{
    const DMA now = rlget(nullptr, column, line);
    if (now == former) return;
    const std::string name = text_in(nullptr, column, line);
    const auto follows = [&](u16 other, u16 at) {
        if (rlget(nullptr, other, at) == former) set_link(other, at, name.c_str(), now);
    };
    const bool is_shipper = column == p_.p_MA && on_screen(p_.p_SF) && former && now;
    if (is_shipper && !was_typed(p_.p_SF, line)) follows(p_.p_SF, line);
    if (text_of(p_.p_KT, line)[0] != KIT) return;
    for (u16 part = u16(line + 1); is_kit_part(text_of(p_.p_KT, part)[0]); ++part) {
        if (!rlget(nullptr, p_.p_IN, part)) continue;
        follows(column, part);
        if (is_shipper && !was_typed(p_.p_SF, part)) follows(p_.p_SF, part);
    }
}

void Order::item_placed(u16 line, MMD* item, const PriceAnswer&)
{
    if (!is_priced_again_) find_sources(line, item);  // somebody may have chosen another one since
}

bool Order::has_gone(u16 line) const
{
    return quantity_in(text_of(p_.p_ND, line)) != quantity_in(text_of(p_.p_QO, line));
}

void Order::open_item_anew(u16 line)
{
    const auto code = [this](u16 at) { return text_of(p_.p_KT, at)[0]; };
    u16 kit = line;
    while (kit > 1 && is_kit_part(code(kit))) --kit;
    for (u16 at = line; at == line || (kit == line && is_kit_part(code(at))); ++at)
        open_anew(*this, sales_orders, {p_.p_QO, p_.p_ND, p_.p_IN}, at, at == kit ? u16(0) : kit);
}

void Order::enter_item()
{
    if (enters_nothing(pws) || change_refused(*this)) return;
    if (own_.sells_seed) return enter_ordered_seed();
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, p_.p_IN, line);
    const auto boxes = [this] { return std::ranges::count(ctext(fdget(nullptr, p_.p_KT, 0)).whole(), char(LINE_BOX)); };
    const auto boxes_before = boxes();
    if (!leaves_to_client(&TornelSteps::inventory_orderdesk_tornel))
        PricedLines::enter_item(LK_NO_FILTER_ITEMS | LK_NO_RULES);  // which serial number leaves is said later
    if (rlget(nullptr, p_.p_IN, line) == before) return;
    leave_sources(line, before);
    if (boxes() > boxes_before) return;  // what has gone went with its line, which another one may have taken
    if (!is_named_later(*this, sales_orders, {p_.p_QO, p_.p_ND, p_.p_IN}, line) || !is_blank(text_of(p_.p_KT, line)))
        open_item_anew(line);
    if (is_blank(text_of(p_.p_QO, line)) || has_gone(line)) return;
    if (!share_out_category(line, has_own_price(line) ? Shared::as_agreed : Shared::as_usual)) return;
    show_total();
    begin_next_line();
}

// ---- What is typed

// Nothing of the new line, or kit, has gone out yet.
void Order::double_line()
{
    const u16 line = pws->G_fldlin, before = lines();
    const bool opens_one = pws->G_action == EXIT_SPLIT_LINE;
    PricedLines::double_line();
    if (opens_one) return;
    const u16 copied = u16(lines() - before);
    for (u16 fresh = u16(line + copied); fresh < line + 2 * copied; ++fresh)
        set_line(p_.p_ND, fresh, text_in(nullptr, p_.p_QO, fresh).c_str());
}

// Of this customer alone: what he pays for any of a category he pays for each.
bool Order::has_own_price(u16 line) const
{
    const Record item = item_at(line), buyer = customer();
    return item && buyer && !special_price(buyer, item, dttos(text_of(p_.p_DT))).price.empty();
}

// What was typed, or agreed on an order that was filed, as the price of any of a category is that of each.
Order::Shared Order::terms_for_any(u16 line) const
{
    const Record item = item_at(line);
    const bool is_usual =
        !item || !leads_category(item) || (!own_.record && !has_own_price(line) && usual_lines()[line - 1u].price);
    return is_usual ? Shared::as_usual : Shared::as_agreed;
}

void Order::take_ordered(u16 line)
{
    if (own_.sells_seed) return take_ordered_seed(line);
    follow_ordered(*this, sales_orders, {p_.p_QO, p_.p_ND, p_.p_IN}, line);
    const bool is_drawn_on = has_gone(line);
    quantity_typed(line);
    if (!is_drawn_on) share_out_category(line, terms_for_any(line));  // else ordered anew
    leaves_to_client(&TornelSteps::inventory_orderdesk_tornel);
    if (rlget(nullptr, p_.p_IN, line) && !asks_behind_quantity(line)) begin_next_line();
}

// On the line below it would take the place of a kit's part, or of another one of a category.
void Order::begin_next_line()
{
    const prompt_c *count = pws->pmtrec[p_.p_QO], *item = pws->pmtrec[p_.p_IN];
    const bool begins_with_item = count && item && item->value_box.x < count->value_box.x;
    if (pws->G_action == EXIT_ENTER) go_to(pws, begins_with_item ? p_.p_IN : p_.p_QO, u16(lines() + 1));
}

void Order::follow_kit(u16 part, i64 before)
{
    follow_ordered(*this, sales_orders, {p_.p_QO, p_.p_ND, p_.p_IN}, part, before);
}

// The parts of a kit are to go as far as it is. What one lacked that has gone was paid with it, and is still to come.
void Order::take_open(u16 line)
{
    const i64 ordered = quantity_in(text_of(p_.p_QO, line));
    if (text_of(p_.p_KT, line)[0] != KIT || !ordered) return;
    const std::map<u16, i64> before = parts_with(line, decimals_in(pws->G_old_kout), ordered);
    for (const auto& [part, open] : parts_with(line, quantity_in(text_of(p_.p_ND, line)), ordered)) {
        const i64 lacking = std::max<i64>(decimals_in(text_of(p_.p_ND, part)) - before.at(part), 0);
        if (!is_blank(text_of(p_.p_ND, part))) set_line(p_.p_ND, part, quantity_text(open + lacking).c_str());
    }
}

void Order::take_column(u16 column, u16 line)
{
    if (column == p_.p_QO) return take_ordered(line);
    if (column == p_.p_ND) {
        if (refuses_open(*this, {p_.p_QO, p_.p_ND, p_.p_IN}, line)) return;
        take_open(line);
    }
    if (column == p_.p_XP) {
        take_amount(line);
        if (price_at(line)) give_defaults(line);
        return;
    }
    if (own_.sells_seed && (column == p_.p_UM || column == p_.p_HP)) {
        if (accepts_measure(column, line)) take_measure(line);
        return;
    }
    if (own_.sells_seed && column == p_.p_PC) return price_seed(line);
    if (column == p_.p_PC && !is_blank(text_of(column, line))) return price_again(line);
    const bool begins = column == p_.p_DS && is_blank(pws->G_old_kout) && !is_blank(text_of(column, line)) &&
                        !is_blank(text_of(p_.p_QO, line));
    if (((column == p_.p_UP || column == p_.p_TX) && price_at(line)) || begins) give_defaults(line);
    show_amount(line);
    if (column != p_.p_DS) return;
    tell_seed_in_words(line);
    go_on_from_words(line);
}

void Order::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {
        if (begin_change(*this)) take_out(line);
        return;
    }
    if (is_looked_for(*this, p_.p_DS, p_.p_UP) || change_refused(*this) || is_beyond_last(line)) return;
    take_column(column, line);
    show_total();
}

}  // namespace bloomorders
