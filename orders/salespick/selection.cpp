// Which sales orders are listed, and their lines as they will be invoiced.
#include "salespick.h"
#include "../../document/doubled_line.h"
#include "../../trade/invoices.h"
#include "../../trade/party_heads.h"
#include "../../trade/sold.h"
#include "layouts.h"
#include "printing.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/item_so.h"

using namespace trade;

namespace salespick
{

using namespace slots;

static constexpr Prompt prompts[] = {
    {"ED", &Prompts::p_ED},    {"DI", &Prompts::p_DI},   {"SI", &Prompts::p_SI},   {"IV", &Prompts::p_IV},
    {"CY", &Prompts::p_CYCLE}, {"LD", &Prompts::p_LD},   {"NA", &Prompts::p_NA},   {"DE", &Prompts::p_DE},
    {"TA", &Prompts::p_TA},    {"IT", &Prompts::p_IT},   {"F1", &Prompts::p_F1},   {"F2", &Prompts::p_F2},
    {"SO", &Prompts::p_ORDER}, {"LI", &Prompts::p_LI},   {"DA", &Prompts::p_DT},   {"QO", &Prompts::p_QO},
    {"IN+3", &Prompts::p_IN},  {"DS", &Prompts::p_DS},   {"CD", &Prompts::p_PC},   {"UP", &Prompts::p_UP},
    {"LA", &Prompts::p_XP},    {"AC+5", &Prompts::p_AC}, {"HC+5", &Prompts::p_HC}, {"HI+5", &Prompts::p_HI},
    {"KT", &Prompts::p_KT},    {"KP", &Prompts::p_KP},   {"TX", &Prompts::p_TX},   {"GT", &Prompts::p_GT},
};
PROMPTS(prompts)

// Relations that no prompt has: of each order as h_ says, and behind them those of its lines.
static constexpr u16 heads[] = {64, 2, 3, 4, 76, 77, 78, 79}, first_link_of_lines = 63;

static constexpr PickKind sales = {
    .screen = {.screen = "SALESPICK",
               .file_name = "SO",
               .title = "Sales Orders to Invoices",
               .menu_title = "Sales Orders",
               .right = rights::picked_sales,
               .file = &GBL::sofile,
               .index = &GBL::soix3,
               .number = rec::item_so::number},
    .orders = sales_orders,
    .type = rec::item_so::kind,
    .places = {.first_text = f_ship_via,
               .last_text = f_version,
               .date = f_date,
               .total = f_total,
               .number = f_number,
               .words = f_words,
               .open = f_open,
               .version = f_version,
               .heads = heads,
               .first_block = first_link_of_lines,
               .block = links_of_line},
    .invoices = places::sales_invoices,
    .nobody = "This name is not a customer.\nOnly a customer name may be used.",
    .backordered = "Sales Order contains backordered items",
};

Selection::Selection(PWS* p)
    : On(sales, p), PricedLines(*this, own_.pmt, own_.terms, "Invoice can't have more than 500 lines")
{
}

void ini_G_salespick()
{
    PWS* const pws = krt_pws();
    salespick_static& b = block_in(pws, &PWS::psos, "8.2(A)", "SALESPICK");
    if (cmpb(get_screen_name(0), sales.screen.screen) != 0) return;
    if (!start_picks(pws, b, sales.screen.right)) return;
    Selection m(pws);
    map_prompts(m, prompts);
    const std::pair<GL*, int> accounts[] = {{&b.receivable, rec::company::l_receivable},
                                            {&b.cash, rec::company::l_cash},
                                            {&b.card, rec::company::l_card},
                                            {&b.tax, rec::company::l_sales_tax}};
    for (const auto& [account, line] : accounts) *account = company_account(b.company_defaults, line);
    b.parts_told = 0;
    b.limit_salesman = sees_own_sales_only(b, sales.screen.right) || sees_own_sales_only(b, rights::sales_orders);
    begin_picks(m);
}

// ---- The list

std::vector<std::pair<u16, int>> Selection::columns() const
{
    return {{p_.p_QO, f_quantities}, {p_.p_DS, f_words},     {p_.p_PC, f_levels}, {p_.p_UP, f_prices},
            {p_.p_TX, f_taxable},    {p_.p_XP, f_amounts},   {p_.p_KT, f_codes},  {p_.p_KP, f_part_prices},
            {p_.p_DT, f_date},       {p_.p_LI, f_ordered_on}};
}

std::vector<std::pair<u16, int>> Selection::list_columns() const { return {{p_.p_TA, f_tax}}; }

std::vector<u16> Selection::links() const
{
    std::vector<u16> all = {p_.p_IN};
    for (const u16 account : {p_.p_AC, p_.p_HC, p_.p_HI})
        for (u16 i = 0; i < 6; ++i) all.push_back(u16(account + i));
    for (u16 i = 1; i <= 3; ++i) all.push_back(u16(p_.p_IN + i));
    return all;
}

bool Selection::takes(MMD* order) const
{
    namespace so = rec::item_so;
    if (fixget<u16>(order, so::status) & (so::f_void | so::f_closed | so::f_quote | so::f_keep_open)) return false;
    if (own_.limit_salesman && is_sold_by_others(dbcur, order, so::salesman)) return false;
    return !own_.item || names(order, so::item, own_.item);
}

void Selection::read_customer()
{
    own_.terms.put_usual(own_.company_defaults);
    own_.terms.read(dbcur, party(), customer());
}

Picked Selection::take_order(MMD* order)
{
    namespace so = rec::item_so;
    read_customer();
    set(p_.p_DT, text_of(p_.p_DI));
    take_ordered_lines(order);
    totals();  // what is left of a kit that is sold by its parts may cost less than a whole one
    if (!own_.parts_told && !lines_without_parts().empty()) {
        own_.parts_told = 1;
        message(MSGF_TIMED,
                "There are invoices which require serial numbers.\rEnter them as you edit the invoice lines.");
    }
    Picked picked = read_lines();
    const Record buyer = customer();
    MMD* const company = own_.company_defaults;
    std::string via = text_in(order, so::ship_via);
    if (via.empty() && buyer) via = text_in(buyer, rec::ar::ship_via);
    put_text(picked, f_ship_via, via.empty() ? text_in(company, rec::company::values, rec::company::l_ship_via) : via);
    const std::string terms = terms_of_sale(fdget(order, so::terms, 1));
    put_text(picked, f_terms, terms.empty() ? agreed_terms(buyer, company) : terms);
    put_text(picked, f_header, text_in(order, so::header));
    put_text(picked, f_customer_po, text_in(order, so::customer_po));
    put_text(picked, f_level, reinterpret_cast<const char*>(own_.terms.price_level));
    put_text(picked, f_tax_rate, std::to_string(own_.terms.tax_rate));
    uchar day[12];
    put_text(picked, f_ordered_on, reinterpret_cast<char*>(stodt2000(fixget<u16>(order, so::date), day)));
    put_picked_totals(picked);

    const auto link_of = [&](u16 of_order, u16 of_customer) {
        const DMA own = rlget(order, of_order, 1);
        return own || !buyer ? own : rlget(buyer, of_customer, 1);
    };
    picked.heads[h_salesman] = link_of(so::salesman, rec::ar::salesman);
    picked.heads[h_ship_to] = link_of(so::ship_to, rec::ar::ship_to);
    GL tax{};
    if (buyer) GetSubrelGL(0, buyer, rec::ar::tax_account, 1, &tax, nullptr);
    if (!tax.gl) tax = own_.tax;
    picked.heads[h_tax] = tax.gl;
    picked.heads[h_tax_centre] = tax.pc1;
    GL owed{};
    GetSubrelGL(0, order, so::total_account, 1, &owed, nullptr);
    if (!owed.gl) owed = agreed_account(buyer, rec::ar::receivable_account, {});
    picked.heads[h_receivable] = owed.gl;
    picked.heads[h_receivable_centre] = owed.pc1;
    return picked;
}

// ---- Lines

SalesTotals Selection::totals()
{
    SalesTotals all = screen_totals();  // kits that are sold by their parts cost what those do
    all.sum = all.taxable = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_XP); ++line) {
        const i64 amount = cents_at(p_.p_XP, line);
        all.sum += amount;
        if (is_taxed(text_of(p_.p_TX, line))) all.taxable += amount;
    }
    return all;
}

void Selection::put_picked_totals(Picked& picked)
{
    const SalesTotals all = totals();
    const i64 tax = all.tax(own_.terms.tax_rate);
    if (!all.sum && !tax) return;  // an exchange for something that is taxed may cost the tax only
    if (tax) put_text(picked, f_tax, std::to_string(tax));
    put_text(picked, f_total, std::to_string(all.sum + tax));
}

void Selection::show_total()
{
    if (!own_.at) return;
    const SalesTotals all = totals();
    const i64 tax = all.tax(own_.terms.tax_rate);
    put_cents(p_.p_TA, own_.at, tax);
    fdput(nullptr, f_tax, own_.at, text_of(p_.p_TA, own_.at));
    lines_changed(all.sum + tax);
}

void Selection::item_placed(u16 line, MMD* item, const PriceAnswer&)
{
    for (const GoodsColumn& of : goods_columns()) put_account(of.column, line, goods_account(item, of, line));
}

std::vector<u16> Selection::lines_without_parts() const
{
    std::vector<u16> found;
    for (u16 line = 1; line <= rllin(nullptr, p_.p_IN); ++line)
        if (lacks_part(line)) found.push_back(line);
    return found;
}

void Selection::order_opened()
{
    read_customer();
    if (lines_without_parts().empty()) return;
    light_order(own_.at);  // the question is about it
    if (!(yesno(MSGF_PLACED | MSGF_BOX | MSGF_QUESTION, "This invoice requires serial numbers. Select them now", 19,
                20) &
          0xFF))
        return;
    for (u16 line = 1; line <= rllin(nullptr, p_.p_IN); ++line)
        if (lacks_part(line)) choose_parts(line);
}

// Another date above the list is for all orders that had the former one, as another first number is.
void Selection::date_listed()
{
    const u16 before = dttos(pws->G_old_kout);
    const std::string now = text_in(nullptr, p_.p_DI);
    for (u16 number = 1; number <= own_.count; ++number) {
        if (dttos(text_of(p_.p_LD, number)) != before) continue;
        fdput(nullptr, f_date, number, now.c_str());
        set_line(p_.p_LD, number, now.c_str());
        if (number == own_.at) set(p_.p_DT, now.c_str());
    }
}

void Selection::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column == p_.p_DI) return date_listed();
    if (!own_.at) return;
    if (pws->G_action == EXIT_DELETE_LINE) return take_out(line);
    if (only_moves_lines(pws)) return show_total();
    if (column == p_.p_DT) {
        own_.edited = 1;
        return set_line(p_.p_LD, own_.at, text_of(column));
    }
    if (column == p_.p_AC) return enter_account();
    if (column == p_.p_IN) {
        if (enters_nothing(pws)) return;
        PricedLines::enter_item(LK_NO_FILTER_ITEMS | LK_NO_RULES);
        return ask_parts(line);
    }
    if (is_beyond_last(line)) return;
    if (column == p_.p_QO) {
        take_quantity(line);
        quantity_typed(line);
    }
    if (column == p_.p_PC && !is_blank(text_of(column, line))) price_again(line);
    if ((column == p_.p_UP || column == p_.p_TX) && price_at(line)) give_defaults(line);
    if (column == p_.p_UP) show_amount(line);
    if (column == p_.p_XP && cents_at(column, line)) {
        give_defaults(line);
        price_from_amount(line);
    } else if (column == p_.p_XP) {
        show_amount(line);  // the price still stands there
    }
    show_total();
}

// Orders wait for a machine before anybody knows its serial number.
void Selection::enter_wanted_item()
{
    Goods goods;
    Record item;
    const Entry entry = trade::enter_item(pws, LK_EMPTY_OK | LK_NO_RULES, 0, goods, item);
    if (entry == Entry::only_looked) return;
    own_.item = goods.item;
    if (entry != Entry::refused) return;
    pws->G_control |= GC_STAY;  // the orders of all items are not what was asked for
    hold_refused_entry(pws);
}

// ---- Invoices

// A gift certificate pays no more than is left of it, since this order, or one before it, may have spent it; nor more than
// the invoice comes to, since the next one of the order needs the rest.
std::string Selection::overspent_certificate(const Picked& picked) const
{
    const std::vector<std::string> amounts = lines_of(text(picked, f_amounts));
    std::map<DMA, i64> added;
    for (size_t line = 0; line < std::min(amounts.size(), picked.links[l_item].size()); ++line) {
        const Goods goods = picked.goods(l_parts, line);
        const Record item(goods.lot ? rcredf(dbcur, goods.item, gbl->invfile[dbcur]) : nullptr);
        if (is_certificate(item)) added[goods.lot] += s8btd(amounts[line].c_str()) * 100;
    }
    i64 paid = 0;
    for (const auto& [address, amount] : added) paid += std::max<i64>(-amount, 0);
    if (const i64 rest = -s8btd(text(picked, f_total).c_str()) * 100; rest > 0 && rest < paid)
        return "pays $" + quantity_text(rest) + " more with a gift certificate than it comes to.";
    for (const auto& [address, amount] : added) {
        const Record certificate(amount < 0 ? rcredf(dbcur, address, gbl->invauxfile[dbcur]) : nullptr);
        const i64 left = certificate ? std::max<i64>(parts_on_hand(certificate), 0) : 0;
        if (certificate && left < -amount)
            return "pays $" + quantity_text(-amount) + " with a gift certificate that has $" + quantity_text(left) +
                   " left.";
    }
    return {};
}

// Its parts would go for nothing.
std::string Selection::unpaid_kit(const Picked& picked) const
{
    const std::vector<std::string> quantities = lines_of(text(picked, f_quantities)),
                                   codes = lines_of(text(picked, f_codes)),
                                   prices = lines_of(text(picked, f_part_prices));
    const auto at = [](const std::vector<std::string>& texts, u16 line) {
        return ctext(line <= texts.size() ? texts[line - 1u].c_str() : "");
    };
    const u16 kit = trade::unpaid_kit(u16(codes.size()), [&](u16 line) -> LineValues {
        return {quantity_in(at(quantities, line)), 0,    0, UnitPrice(s8btd(at(prices, line))),
                code_in(at(codes, line)),          false};
    });
    const Record item(kit ? rcredf(dbcur, picked.link(l_item, kit - 1u), gbl->invfile[dbcur]) : nullptr);
    return item ? "sends parts of " + text_in(item, rec::inv::number) + ", but none of it that would be paid." : "";
}

// What the invoice's own screen demands or asks a supervisor. There it can still be billed.
std::string Selection::why_not_to_customer(const Picked& picked) const
{
    const Record buyer = partner_of(dbcur, picked.party(), rec::name::customer);
    if (!buyer) return {};
    const u16 flags = fixget<u16>(buyer, rec::ar::flags);
    if (flags & rec::ar::f_hold) return "is for a customer with a hold on all activity.";
    if (flags & rec::ar::f_po_required && text(picked, f_customer_po).empty())
        return "lacks the customer's own order number, which he requires.";
    if (!needs_credit(text(picked, f_terms).c_str())) return {};
    if (flags & rec::ar::f_cash_only) return "is on account, which its customer may not charge.";
    const i64 limit = s8btd(fdget(buyer, rec::ar::credit_limit, 1)), total = s8btd(text(picked, f_total).c_str());
    return limit && total > 0 && fixget<i64>(buyer, rec::ar::balance) + total >= limit
               ? "goes beyond the customer's credit limit."
               : "";
}

std::string Selection::why_not(const Picked& picked) const
{
    if (const std::string reason = why_not_to_customer(picked); !reason.empty()) return reason;
    std::vector<Goods> leaving;
    const std::vector<std::string> quantities = lines_of(text(picked, f_quantities)),
                                   codes = lines_of(text(picked, f_codes));
    for (size_t line = 0; line < picked.links[l_item].size(); ++line) {
        Goods goods = picked.goods(l_parts, line);
        goods.quantity = -quantity_in(ctext(line < quantities.size() ? quantities[line].c_str() : ""));
        if (goods.quantity && trade::lacks_part(goods)) return trade::part_is_required(goods, "needs serial numbers.");
        if (lacks_certificate(goods)) return "needs the number of its gift certificate.";
        if (line >= codes.size() || codes[line][0] != KIT) leaving.push_back(goods);
    }
    for (const Missing& one : missing_goods({}, leaving, stops_at_none()))
        if (one.is_item || one.is_serial) return "needs more of " + one.number + " than there is.";
    for (const Goods& goods : leaving)
        if (const std::string waits = goods.serial ? put_by_for(dbcur, goods.serial) : ""; !waits.empty())
            return "needs serial number " + waits + ".";
    const std::string unpaid = unpaid_kit(picked);
    return unpaid.empty() ? overspent_certificate(picked) : unpaid;
}

// A printer that takes nothing would be told of once an order: what follows is left out, too.
void Selection::print()
{
    std::string missing;
    if (is_printed_at_once('8') && !print_form("iat115")) missing = "the invoices";
    constexpr struct {
        char letter;
        const char *answers, *name;
    } lists[] = {{'9', "I1", "the pick lists"}, {'A', "I2", "the packing lists"}};
    for (const auto& [letter, answers, name] : lists) {
        if (!is_printed_at_once(letter)) continue;
        if (!missing.empty()) missing += std::string(", ") + name;
        for (size_t n = 0; n < packed_.size() && missing.empty(); ++n) {
            const Record record(rcredf(dbcur, packed_[n], gbl->sofile[dbcur]));
            if (!record) continue;
            const std::string number = text_in(record, rec::item_so::number);
            HotPrint invoices;
            invoices.keep(pws);
            set_hot_print(pws, number.c_str(), HOT_DOCUMENT, gbl->sofile[dbcur]);
            if (!print_form("iat155", answers)) missing = name + (n ? " from order " + number + " on" : std::string());
            invoices.put_back(pws);
        }
    }
    if (!missing.empty()) tell_for_sure("The invoices are filed. Not printed:\n" + missing + ".");
}

}  // namespace salespick
