// Which purchase orders are listed, their lines as they will be billed, and the invoices made of them.
#include "buypick.h"
#include "../../trade/bills.h"
#include "../../trade/deliveries.h"
#include "../../trade/freight.h"
#include "printing.h"
#include "rec/company.h"
#include "rec/name.h"

using namespace trade;

namespace buypick
{

static constexpr Prompt prompts[] = {
    {"ED", &Prompts::p_ED},    {"ID", &Prompts::p_ID},  {"SI", &Prompts::p_SI}, {"IV", &Prompts::p_IV},
    {"CC", &Prompts::p_CYCLE}, {"LD", &Prompts::p_LD},  {"NA", &Prompts::p_NA}, {"VN", &Prompts::p_VN},
    {"DE", &Prompts::p_DE},    {"IT", &Prompts::p_IT},  {"F1", &Prompts::p_F1}, {"F2", &Prompts::p_F2},
    {"PO", &Prompts::p_ORDER}, {"DA", &Prompts::p_DT},  {"VI", &Prompts::p_VI}, {"QO", &Prompts::p_QO},
    {"IN+3", &Prompts::p_IN},  {"DS", &Prompts::p_DS},  {"UC", &Prompts::p_UP}, {"LA", &Prompts::p_XP},
    {"AC+5", &Prompts::p_AC},  {"GT", &Prompts::p_GT},  {"A?", &Prompts::p_A},  {"B?", &Prompts::p_B},
    {"C?", &Prompts::p_C},     {"FA?", &Prompts::p_FA},
};
PROMPTS(prompts)

enum : int {  // texts of the list
    f_header = 50,
    f_quantities,
    f_words,
    f_costs,
    f_amounts,
    f_terms,
    f_date,
    f_invoice,
    f_total,
    f_vendor_number,
    f_number,
    f_open,
    f_version,
    f_boxes,
    f_bunches,
    f_stems
};
// Relations that no prompt has. Of each order: itself, and whom it is about; behind them, those of its lines.
static constexpr u16 heads[] = {50, 2}, first_link_of_lines = 53;

static constexpr PickKind purchases = {
    .screen = {.screen = "BUYPICK",
               .file_name = "PO",
               .title = "Purchase Orders to Invoices",
               .menu_title = "Purchase Orders",
               .right = rights::picked_purchases,
               .file = &GBL::pofile,
               .index = &GBL::poix3,
               .number = rec::item_po::number},
    .orders = purchase_orders,
    .type = rec::item_po::kind,
    .places = {.first_text = f_header,
               .last_text = f_stems,
               .date = f_date,
               .total = f_total,
               .number = f_number,
               .words = f_words,
               .open = f_open,
               .version = f_version,
               .heads = heads,
               .first_block = first_link_of_lines,
               .block = links_of_line},
    .invoices = places::purchase_invoices,
    .nobody = "This name is not a vendor.\nOnly a vendor name may be used.",
    .backordered = "Purchase Order contains backordered items",
};

Selection::Selection(PWS* p)
    : On(purchases, p), BoughtLines(*this, own_.expense, "Invoice can't have more than 500 lines")
{
}

BoughtColumns Selection::bought_columns() const
{
    return {{p_.p_QO, u16(p_.p_AC + 5)}, p_.p_QO, p_.p_IN, p_.p_DS, p_.p_UP, p_.p_XP, p_.p_AC, {},
            {p_.p_A, p_.p_B, p_.p_C}};
}

void ini_G_buypick()
{
    PWS* const pws = krt_pws();
    buypick_static& b = block_in(pws, &PWS::ppos, "8.2(A)", "BUYPICK");
    if (cmpb(get_screen_name(0), purchases.screen.screen) != 0) return;
    if (!start_picks(pws, b, purchases.screen.right)) return;
    Selection m(pws);
    map_prompts(m, prompts);
    begin_picks(m);
}

// ---- The list

std::vector<std::pair<u16, int>> Selection::columns() const
{
    return {{p_.p_QO, f_quantities}, {p_.p_DS, f_words},  {p_.p_UP, f_costs},
            {p_.p_XP, f_amounts},    {p_.p_DT, f_date},   {p_.p_VI, f_vendor_number},
            {p_.p_A, f_boxes},       {p_.p_B, f_bunches}, {p_.p_C, f_stems}};
}

std::vector<std::pair<u16, int>> Selection::list_columns() const { return {{p_.p_VN, f_invoice}}; }

std::vector<u16> Selection::links() const
{
    std::vector<u16> all = {p_.p_IN};
    for (u16 i = 0; i < 6; ++i) all.push_back(u16(p_.p_AC + i));
    for (u16 i = 1; i <= 3; ++i) all.push_back(u16(p_.p_IN + i));
    return all;
}

static Agreed agreed_for(u16 dbcur, MMD* order)
{
    return agreed_with(partner_of(dbcur, rlget(order, rec::item_po::vendor, 1), rec::name::vendor));
}

bool Selection::takes(MMD* order) const { return !billed_when_sent(dbcur, order); }

// Only a broker's orders have a trucker's; others may keep something of their own there.
i64 Selection::freight_of(MMD* order) const { return on_screen(p_.p_FA) ? freight_to_come(dbcur, order) : 0; }

i64 Selection::invoice_total(MMD* order) const
{
    i64 total = freight_of(order);
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_XP); ++line) total += cents_at(p_.p_XP, line);
    return total;
}

Picked Selection::take_order(MMD* order)
{
    namespace po = rec::item_po;
    own_.expense = usual_expense(agreed_for(dbcur, order), own_.company_defaults);
    take_ordered_lines(order);
    Picked picked = read_lines();
    std::string terms = text_in(order, po::terms);
    if (const u32 code = fixget<u32>(order, po::terms_code); terms.empty() && code)
        terms = reinterpret_cast<const char*>(termtb(code));
    if (terms.empty()) terms = terms_of(agreed_for(dbcur, order), own_.company_defaults);
    put_text(picked, f_terms, terms);
    put_text(picked, f_header, text_in(order, po::header));
    if (const i64 total = invoice_total(order)) put_text(picked, f_total, std::to_string(total));
    return picked;
}

void Selection::propose_numbers(std::vector<Picked>& list) const
{
    uchar number[102];
    cpn(text_of(p_.p_SI), number, 60);
    for (Picked& picked : list) {
        put_text(picked, f_invoice, reinterpret_cast<char*>(number));
        if (number[0]) incdoc(number);
    }
}

// ---- Lines

void Selection::show_total()
{
    if (!own_.at) return;
    const Record order(rcredf(dbcur, rlget(nullptr, heads[0], own_.at), gbl->pofile[dbcur]));
    lines_changed(invoice_total(order));
}

void Selection::enter_amount()
{
    const u16 column = pws->G_prompt;
    if (!own_.at) return;
    own_.expense = expense_of(dbcur, own_.shown_party, own_.company_defaults);
    if (column == p_.p_DT || column == p_.p_VI) {
        own_.edited = 1;
        if (column == p_.p_DT) set_line(p_.p_LD, own_.at, text_of(column));
        if (column == p_.p_VI) warn_of_same_bill(dbcur, text_of(column), own_.shown_party);
        return;
    }
    if (pws->G_action != EXIT_DELETE_LINE) {
        if (column == p_.p_AC) return enter_account();
        if (column == p_.p_IN) return BoughtLines::enter_item();
        if (column == p_.p_QO) {
            take_quantity(pws->G_fldlin);
            forget_packing(pws->G_fldlin);
        }
    }
    BoughtLines::enter_line();
}

void Selection::take_account(u16 line, const GL& account)
{
    OrderPicks::take_account(line, account);
    warn_of_stock_for_job(dbcur, linked_goods(p_.p_IN, line, 0), account);
}

// ---- Invoices

static Goods goods_on(const Picked& picked, size_t line) { return picked.goods(l_parts, line); }

std::string Selection::why_not(const Picked& picked) const
{
    // Whom the invoice's own screen refuses has no way around it.
    if (is_on_hold(dbcur, picked.party()) && !holds(rights::vendors, RIGHT_CHANGE))
        return "is from a vendor with a hold on all activity.";
    const std::vector<std::string> quantities = lines_of(text(picked, f_quantities));
    for (size_t line = 0; line < picked.links[l_item].size(); ++line) {
        const bool comes = line >= quantities.size() || quantity_in(ctext(quantities[line].c_str()));
        if (const Goods goods = goods_on(picked, line); comes && lacks_part(goods))
            return part_is_required(goods, "needs serial numbers.");
    }
    return {};
}

std::string Selection::doubt_about(const Picked& picked) const
{
    return same_bill(dbcur, text(picked, f_vendor_number).c_str(), picked.party());
}

bool Selection::make(const Picked& picked, Making& made)
{
    namespace pi = rec::item_pi;
    MMD* const bill = made.record();
    const Record order(rcredf(dbcur, picked.order(), gbl->pofile[dbcur]));
    const u16 day = day_of(picked);
    const std::pair<int, int> columns[] = {
        {pi::ordered, f_quantities}, {pi::received, f_quantities}, {pi::description, f_words},
        {pi::unit_cost, f_costs},    {pi::header, f_header},       {pi::vendor_number, f_vendor_number},
        {pi::boxes, f_boxes},        {pi::bunches, f_bunches},     {pi::stems, f_stems}};
    for (const auto& [field, from] : columns) store_text(bill, field, picked, from);
    const Agreed agreed = agreed_for(dbcur, order);
    const std::string via = text_in(order, rec::item_po::ship_via);
    fdput(bill, pi::ship_via, 0, (via.empty() ? agreed.ship_via : via).c_str());
    rlput(bill, pi::order, 1, picked.order());
    term_struct terms;
    uchar shown[101];
    cvterms(0, text(picked, f_terms).c_str(), &terms, shown, sizeof shown);
    fdput(bill, pi::terms, 1, ucl(shown));
    const DMA address = made.write();

    const std::vector<std::string> amounts = lines_of(text(picked, f_amounts)),
                                   quantities = lines_of(text(picked, f_quantities));
    std::vector<BillLine> bought;
    for (size_t line = 0; line < std::max(amounts.size(), picked.links[l_item].size()); ++line) {
        BillLine one{};
        one.goods = goods_on(picked, line);
        const std::string quantity = line < quantities.size() ? quantities[line] : "";
        one.goods.quantity = quantity_in(reinterpret_cast<const uchar*>(quantity.c_str()));
        one.amount = line < amounts.size() ? i64(s8btd(amounts[line].c_str())) : 0;
        one.account = picked.account(l_account, line);
        bought.push_back(one);
    }
    JournalMap map;
    GL centres{}, owed{};
    centres.pc1 = gbl->G_default_PC;
    if (!address || !post_bought(map, bill, bought, {}, centres)) return false;
    if (const i64 freight = freight_of(order))
        map.add(bill, pi::freight_line, 1, freight,
                with_centres(centres, company_account(own_.company_defaults, rec::company::l_freight)));
    const InvoicedLines received(bill, received_slots, pi::description, pi::unit_cost,
                                 [&](u16 line) { return picked.account(l_account, line - 1u).job; });
    const Drawn got = take_from_order(dbcur, picked.order(), received, day);
    if (got == Drawn::refused) return false;
    is_backordered |= got == Drawn::partly && lines_of(text(picked, f_quantities)) != lines_of(text(picked, f_open));
    GetSubrelGL(0, order, rec::item_po::total_account, 1, &owed, nullptr);
    PayableAccounts accounts;
    accounts.read(own_.company_defaults, agreed);
    const i64 total = map.sum();
    map.add(bill, pi::total_line, 1, -total, with_centres(centres, accounts.of_order(dbcur, terms, owed)));
    add_fund_lines(dbcur, map, own_.company_defaults, bill);
    post_cost_of_sales(map, bill, received_slots, centres);
    Heading heading{dbcur, day, TJ_PURCHASE, picked.party(), address};
    heading.flags = settle_bill(bill, terms, day, total, 0);
    return made.post(map, heading);
}

void Selection::print()
{
    if (is_printed_at_once('4') && !print_form("iat134"))
        tell_for_sure("The invoices are filed, but were not printed.");
}

}  // namespace buypick
