// Purchase orders on their screens: an empty one, one from file, in lists, and what filing them does to others.
#include "purchase_orders.h"
#include "client_steps.h"
#include "orders.h"
#include "layouts.h"
#include "places.h"
#include "sales_orders.h"
#include "../document/unit_prices.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/job.h"
#include "rec/name.h"
#include "rec/so.h"

namespace trade
{

static constexpr Kind orders = {
    .screen = "PO",
    .file_name = "PO",
    .title = "Purchase Order",
    .menu_title = "Purch Ord",
    .number_word = "order",
    .forms = {{{'3', "iat173"}}},
    .right = rights::purchase_orders,
    .end_right = RIGHT_VOID | RIGHT_DELETE,
    .file = places::purchase_orders.file,
    .index = places::purchase_orders.index,
    .number = places::purchase_orders.number,
    .status = {.at = rec::item_po::status, .once = ~0u},
    .date = rec::item_po::date,
    .party = rec::item_po::vendor,
    .user = rec::item_po::user,
};

PurchaseOrder::PurchaseOrder(PWS* p)
    : On(orders, p), BoughtLines(*this, own_.expense, "Order can't have more than 500 lines")
{
}

BoughtColumns PurchaseOrder::bought_columns() const
{
    return {{p_.p_QO, u16(p_.p_AC + 5)}, p_.p_QO, p_.p_IN, p_.p_DS, p_.p_UC, p_.p_XC, p_.p_AC};
}

void start_purchase_orders(std::span<const Prompt> table, ctext version)
{
    PWS* const pws = krt_pws();
    buyorders_static& b = block_in(pws, &PWS::pos, version, "BUYORDERS");
    if (cmpb(get_screen_name(0), orders.screen) != 0) return;
    if (!start(pws, b, orders.right)) return;
    PurchaseOrder m(pws);
    map_prompts(m, table);
    b.owed.read(b.company_defaults);
    begin(m);
}

// ---- An empty one

void PurchaseOrder::put_defaults()
{
    set(p_.p_SD, own_.dateS);
    set(p_.p_TR, fdget(own_.company_defaults, rec::company::values, rec::company::l_vendor_terms));
    read_terms(head(), own_.terms);
    set_account(p_.p_TA, 0, own_.owed.of(own_.terms));
    own_.expense = usual_expense({}, own_.company_defaults);
    offer_ship_to(*this, head(), nullptr);
}

void PurchaseOrder::keep_copy()
{
    for (u16 line = 1, last = lines(); line <= last; ++line)
        set_line(p_.p_ND, line, text_in(nullptr, p_.p_QO, line).c_str());
}

// ---- From file

void PurchaseOrder::show_own()
{
    const Record vendor_name = linked(dbcur, own_.record, rec::item_po::vendor);
    if (!vendor_name) return;
    set(p_.p_POUND, address_line(vendor_name).c_str());
    const Record vendor = linked(dbcur, vendor_name, rec::name::vendor);
    offer_ship_to(*this, head(), vendor);
    if (!vendor) return;
    own_.expense = usual_expense(agreed_with(vendor), own_.company_defaults);
}

void PurchaseOrder::shown()
{
    const i32 code = fixget<i32>(own_.record, rec::item_po::terms_code);
    if (is_blank(text_of(p_.p_TR)) && code) set(p_.p_TR, termtb(u32(code)));
    read_terms(head(), own_.terms);
    for (u16 line = 1, last = lines(); line <= last; ++line) show_amount(line);
    if (const BrenholtSteps* own = brenholt_steps())
        own->display_brenholt();
    else
        show_total();
}

std::string PurchaseOrder::described_by() const { return name_on(p_.p_POUND); }

// ---- In lists

PickList PurchaseOrder::make_list() const
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"No.", COL_ID, 70},
                          {"Name", COL_TEXT, 150},
                          {"Description", COL_TEXT, 180},
                          {"Amount", COL_MONEY, 100}});
}

static i64 total_of(MMD* order)
{
    i64 total = 0;
    const u16 lines = std::max(fdlin(order, rec::item_po::ordered), fdlin(order, rec::item_po::unit_cost));
    for (u16 line = 1; line <= lines; ++line)
        total += price_of_all(filed_price(fdget(order, rec::item_po::unit_cost, line)),
                              quantity_in(fdget(order, rec::item_po::ordered, line)));
    return total;
}

i32 PurchaseOrder::search_own(const Filed& filed, u16)
{
    return KeyTest(own_.sr, dbcur).number(total_of(filed.document));
}

void PurchaseOrder::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const order = filed.document;
    list.add(address, {short_date(date_of(filed)).c_str(), fdget(order, rec::item_po::number, 1),
                       linked_name(dbcur, order, rec::item_po::vendor).c_str(),
                       fdget(order, rec::item_po::description, 1), listed_amount(total_of(order)).c_str()});
}

// ---- Filing

bool PurchaseOrder::refuses()
{
    const bool has_party = rlget(nullptr, p_.p_NM, 0) || !is_blank(text_of(p_.p_OO));
    if (is_blank(text_of(p_.p_NM)) || !has_party) return refuse(*this, p_.p_NM, "Name error: the vendor is missing");
    tell_of_cycle(*this, trade::purchase_orders);
    const bool voids = typed_status(*this) & ~status() & STATUS_VOID;
    if ((voids && leaves_bill("Make it void")) || refuses_lines()) return true;
    count_single(*this, {p_.p_QO, p_.p_ND}, p_.p_IN, p_.p_UC);
    return false;
}

// A broker has the bill as soon as the order goes to its nursery. Without the order he would still owe it, and once more
// when the goods are ordered again.
bool PurchaseOrder::leaves_bill(const char* verb) const
{
    if (!own_.record) return false;
    const std::string number = sale_behind(text_in(own_.record, rec::item_po::number));
    const Record sale(rcred(dbcur, find_text(dbcur, gbl->soix1[dbcur], number.c_str())));
    const std::vector<DMA> sent = sale ? orders_at_nurseries(dbcur, number) : std::vector<DMA>();
    if (std::ranges::find(sent, own_.address) == sent.end()) return false;
    const bool goes_on = !(document_status(dbcur, sale) & rec::so::f_closed);
    const std::string bills = bills_of_order(dbcur, own_.address, goes_on);
    return !bills.empty() && !user_agrees(("What was billed for it stays: " + bills + ". " + verb + " anyway").c_str());
}

// Boxes may have been typed where the goods belong.
const char* PurchaseOrder::says_nothing() const
{
    const u16 last = lines();
    for (u16 line = 1; line <= last; ++line)
        for (const u16 column : {p_.p_QO, p_.p_IN, p_.p_DS, p_.p_UC, p_.p_XC})
            if (!is_blank(text_of(column, line))) return nullptr;
    return last ? "No line orders anything" : "Order has no lines";
}

constexpr u16 parts_of_lines[] = {rec::item_po::serial, rec::item_po::lot, rec::item_po::location};

void PurchaseOrder::touches(Touched& t) const
{
    for (u16 i = 0; i < 4; ++i) t.prompt(u16(p_.p_IN + i));
    t.prompt(u16(p_.p_AC + 5));
    t.relation(own_.record, rec::item_po::item);
    for (const u16 relation : parts_of_lines) t.relation(own_.record, relation);
}

bool PurchaseOrder::write_own()
{
    drawn_.put(own_.record, trade::purchase_orders);
    rlput(own_.record, rec::item_po::total_account, 6, 0);  // what is owed belongs to no job
    if (!own_.altered && !sbtos(text_of(p_.p_NC))) fdput(own_.record, rec::item_po::invoices_left, 0, "-1");
    if (const BrenholtSteps* own = brenholt_steps()) {
        own->bldpo_brenholt();
        return true;
    }
    for (u16 line = 1; line <= rllin(own_.record, rec::item_po::line_job); ++line)
        if (!list_in(dbcur, rlget(own_.record, rec::item_po::line_job, line), rec::job::purchase_orders, own_.address,
                     true))
            return false;
    const bool is_open = !(status() & (rec::item_po::f_void | rec::item_po::f_closed));
    return list_in_goods(dbcur, own_.record, purchase_lists, is_open);
}

// Jobs keep the orders that were made for them.
bool PurchaseOrder::take_back(Fate)
{
    drawn_.keep(own_.record, trade::purchase_orders, p_.p_IN);
    return list_in_goods(dbcur, own_.record, purchase_lists, false);
}

// ---- Lines

// A line shows what one costs also when none is ordered.
Quantity PurchaseOrder::counted(u16 line) const
{
    const Quantity quantity = quantity_in(text_of(p_.p_QO, line));
    return quantity ? quantity : one_piece;
}

void PurchaseOrder::typed(u16 column, u16 line)
{
    const OrderedColumns columns{p_.p_QO, p_.p_ND, p_.p_IN};
    if (column == p_.p_QO) follow_ordered(*this, trade::purchase_orders, columns, line);
    if (column == p_.p_ND) refuses_open(*this, columns, line);
}

void PurchaseOrder::enter_item()
{
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, p_.p_IN, line);
    BoughtLines::enter_item();
    const OrderedColumns columns{p_.p_QO, p_.p_ND, p_.p_IN};
    if (own_.record && rlget(nullptr, p_.p_IN, line) != before &&
        !is_named_later(*this, trade::purchase_orders, columns, line))
        open_anew(*this, trade::purchase_orders, columns, line);
}

// Nothing of the new line has come yet.
void PurchaseOrder::double_line()
{
    const u16 before = lines(), fresh = u16(pws->G_fldlin + 1);
    BoughtLines::double_line();
    if (lines() != before) set_line(p_.p_ND, fresh, text_in(nullptr, p_.p_QO, fresh).c_str());
}

void PurchaseOrder::show_total()
{
    i64 total = 0;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        total += amount_of(p_.p_UC, line, quantity_in(text_of(p_.p_QO, line)));
    put_cents(p_.p_GT, 0, total, "0");
}

// ---- Whom it goes to, on which terms, and on which account its total will be owed

void PurchaseOrder::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM || prompt_number == p_.p_ST) enter_name();
    if (prompt_number == p_.p_IN) enter_item();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_TA) enter_account();
}

// ---- The vendor

void PurchaseOrder::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt != p_.p_NM) {
        DMA chosen;
        document::enter_name(pws, LK_EMPTY_OK, 0, chosen);
        return;
    }
    const DMA before = rlget(nullptr, p_.p_NM, 0);
    Record name;
    const Record vendor = enter_partner(*this, rec::name::vendor, "vendor", p_.p_POUND, name);
    if (vendor) leave_address(*this, p_.p_OO);
    if (!vendor || (own_.record && name->MMD_RCD->RCD_mlDMA == before)) return;  // an order keeps what was agreed
    const Agreed agreed = take_vendor(*this, head(), before, vendor, own_.terms, own_.owed);
    take_usual(usual_expense(agreed, own_.company_defaults), expense_of(dbcur, before, own_.company_defaults));
}

// ---- Terms and the account of the total

void PurchaseOrder::enter_terms()
{
    if (!enters_terms(*this, p_.p_TR)) return;
    read_terms(head(), own_.terms);
    const DMA link = rlget(nullptr, p_.p_NM, 0);
    const Record name(link ? rcredf(dbcur, link, gbl->namefile[dbcur]) : nullptr);
    const Agreed agreed = agreed_with(name ? linked(dbcur, name, rec::name::vendor) : Record());
    show_owed(head(), agreed, own_.terms, own_.owed);
}

void PurchaseOrder::enter_account()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const bool of_total = column == p_.p_TA;
    GL account;
    if (document::enter_account(*this, account) != Entry::chosen) return;
    if (of_total && PayableAccounts::refuses(*this, own_.terms, account)) return;
    put_account(column, line, account);
    if (!of_total) {
        const Goods goods = linked_goods(p_.p_IN, line);
        const bool takes_off = takes_off_prepaid(Record(rcred(dbcur, account.gl)), cents_at(p_.p_XC, line));
        if (!takes_off && !comes_into_stock(dbcur, goods, account.gl)) own_.expense = account;
        warn_of_stock_for_job(dbcur, goods, account);
    } else if (!(own_.terms.terms_flags & TERMS_CARD))
        own_.owed.of(own_.terms) = account;
}

}  // namespace trade
