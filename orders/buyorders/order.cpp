// The order as a whole: its table of prompts, an empty one, one from file, and what filing it does to others.
#include "buyorders.h"
#include "../../document/orders.h"
#include "places.h"
#include "rec/ap.h"
#include "rec/aux.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/job.h"
#include "rec/name.h"

using namespace document;

namespace buyorders
{

using namespace slots;

static constexpr Prompt prompts[] = {
    {"PO:9", &Prompts::p_NO, text(rec::po::number)},
    {"DT:11", &Prompts::p_DT, day(rec::po::date)},
    {"NM:10", &Prompts::p_NM, name(rec::po::vendor)},
    {"#", &Prompts::p_POUND},
    {"ST:13", &Prompts::p_ST, name(rec::po::ship_to)},
    {"SD", &Prompts::p_SD, day(rec::po::sd)},
    {"CD", day(rec::po::cd)},
    {"LI", day(rec::po::last_invoice)},
    {"TR:20", &Prompts::p_TR, text(rec::po::terms)},
    {"SV:21", &Prompts::p_SV, text(rec::po::ship_via)},
    {"FL:23", &Prompts::p_FL, status()},
    {"QO:29", &Prompts::p_QO, quantities(rec::po::ordered)},
    {"ND:30", &Prompts::p_ND, quantities(rec::po::open)},
    {"IN:31+3", &Prompts::p_IN, item(rec::po::item, rec::po::serial, rec::po::lot, rec::po::location)},
    {"DS:35", &Prompts::p_DS, text(rec::po::description)},
    {"UC:36", &Prompts::p_UC, numbers(rec::po::unit_cost)},
    {"XC:37", &Prompts::p_XC},
    {"AC:38+5", &Prompts::p_AC,
     accounts(rec::po::line_account, rec::po::line_pc2, rec::po::line_pc3, rec::po::line_pc4, rec::po::line_job)},
    {"GT", &Prompts::p_GT},
    {"TA:22+5", &Prompts::p_TA, account(rec::po::total_account)},
    {"CO:26", text(rec::po::co)},
    {"OB:15", text(rec::po::header)},
    {"FR", text(rec::po::kind)},
    {"NC", &Prompts::p_NC, text(rec::po::invoices_left)},
    {"CC:24", text(rec::po::cycle)},
    {"OO:14", &Prompts::p_OO, text(rec::po::oo)},
};
PROMPTS(prompts)

static constexpr Kind orders = {
    .screen = "PO",
    .file_name = "PO",
    .title = "Purchase Order",
    .menu_title = "Purch Ord",
    .number_word = "order",
    .right = rights::purchase_orders,
    .end_right = RIGHT_VOID | RIGHT_DELETE,
    .file = places::purchase_orders.file,
    .index = places::purchase_orders.index,
    .number = places::purchase_orders.number,
    .status = {rec::po::status},
    .date = rec::po::date,
    .party = rec::po::vendor,
    .user = rec::po::user,
};

buyorders_static* started() { return krt_pws()->pos; }
Order order() { return Order(krt_pws()); }

Order::Order(PWS* pws) : Kept(orders, pws, pws->G_dbapl, *pws->pos, pws->pos->pmt), own_(*pws->pos), p_(pws->pos->pmt)
{
}

void ini()
{
    PWS* pws = krt_pws();
    if (!pws->pos) {
        pws->pos = static_cast<buyorders_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(buyorders_static)));
        version_error("9.0(A)", "BUYORDERS");
    }
    if (cmpb(get_screen_name(0), orders.screen) != 0) return;
    buyorders_static& b = *pws->pos;
    if (!start(pws, b, orders.right)) return;
    Order m(pws);
    map_prompts(m, prompts);
    b.payable = company_account(b.company_defaults, rec::company::l_payable);
    b.alternate = company_account(b.company_defaults, rec::company::l_payable_alt);
    b.cash = company_account(b.company_defaults, rec::company::l_cash);
    begin(m);
}

// ---- An empty one

void Order::put_defaults()
{
    set(p_.p_SD, own_.dateS);
    set(p_.p_TR, fdget(own_.company_defaults, rec::company::values, rec::company::l_vendor_terms));
    read_terms();
    set_account(p_.p_TA, 0, own_.payable);
    own_.expense = company_account(own_.company_defaults, rec::company::l_expense);
    offer_ship_to(nullptr, false);
}

void Order::keep_copy()
{
    set(p_.p_SD, "");
    set(p_.p_FL, "");
}

// ---- From file

void Order::show_own()
{
    const Record vendor_name = linked(dbcur, own_.record, rec::po::vendor);
    if (!vendor_name) return;
    set(p_.p_POUND, address_line(vendor_name).c_str());
    const Record vendor = linked(dbcur, vendor_name, rec::name::vendor);
    offer_ship_to(vendor, false);
    if (!vendor) return;
    GL usual;
    GetSubrelGL(0, vendor, rec::ap::expense_account, 1, &usual, nullptr);
    if (usual.gl) own_.expense = usual;
}

void Order::shown()
{
    const i32 code = fixget<i32>(own_.record, rec::po::terms_code);
    if (is_blank(text_of(p_.p_TR)) && code) set(p_.p_TR, termtb(u32(code)));
    read_terms();
    // The next order is owed on the same account as the one that was looked at last.
    if (const GL total = account_at(p_.p_TA, 0); total.gl) {
        const bool is_cash = account_type(dbcur, total.gl) & rec::gl::f_cash;
        (own_.terms.terms_flags & TERMS_CARD ? own_.alternate : is_cash ? own_.cash : own_.payable) = total;
    }
    for (u16 line = 1; line <= line_count(p_.lines()); ++line) show_amount(line);
    show_total();
}

std::string Order::described_by() const
{
    const std::string address = reinterpret_cast<const char*>(text_of(p_.p_POUND));
    return address.substr(0, address.find(','));
}

// ---- In lists

PickList Order::make_list() const
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"No.", COL_ID, 70},
                          {"Name", COL_TEXT, 150},
                          {"Description", COL_TEXT, 180},
                          {"Amount", COL_MONEY, 100}});
}

void Order::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const filed_order = filed.document;
    const Record vendor = linked(dbcur, filed_order, rec::po::vendor);
    i64 total = 0;
    const u16 lines = std::max(fdlin(filed_order, rec::po::ordered), fdlin(filed_order, rec::po::unit_cost));
    for (u16 line = 1; line <= lines; ++line)
        total += price_of_all(s8btd(fdget(filed_order, rec::po::unit_cost, line)),
                              quantity_in(fdget(filed_order, rec::po::ordered, line)));
    uchar digits[32], amount[40];
    using_(39, "#########^##", amount, s8dtb(total, digits, 31), nullptr);
    list.add(address, {short_date(date_of(filed)).c_str(), fdget(filed_order, rec::po::number, 1),
                       vendor ? ctext(fdget(vendor, rec::name::full_name, 1)) : ctext(""),
                       fdget(filed_order, rec::po::description, 1), amount});
}

// ---- Filing

bool Order::refuses()
{
    const bool has_party = rlget(nullptr, p_.p_NM, 0) || !is_blank(text_of(p_.p_OO));
    if (is_blank(text_of(p_.p_NM)) || !has_party) return refuse(*this, p_.p_NM, "Name error: the vendor is missing");
    const u16 lines = line_count(p_.lines());
    if (lines > most_lines) return refuse(*this, p_.p_QO, "Order can't have more than 500 lines", most_lines);
    for (u16 line = 1; line <= lines; ++line)
        if (lacks_link(p_.p_IN, line)) return refuse(*this, p_.p_IN, "Inventory error", line);
    return false;
}

constexpr u16 parts_of_lines[] = {rec::po::serial, rec::po::lot, rec::po::location};

void Order::touches(Touched& t) const
{
    for (u16 i = 0; i < 4; ++i) t.prompt(u16(p_.p_IN + i));
    t.prompt(u16(p_.p_AC + 5));
    t.relation(own_.record, rec::po::item);
    for (const u16 relation : parts_of_lines) t.relation(own_.record, relation);
}

bool Order::write_own()
{
    rlput(own_.record, rec::po::total_account, 6, 0);  // what is owed belongs to no job
    if (!own_.altered && is_blank(text_of(p_.p_NC))) fdput(own_.record, rec::po::invoices_left, 0, "-1");
    for (u16 line = 1; line <= rllin(own_.record, rec::po::line_job); ++line)
        if (!list_in(dbcur, rlget(own_.record, rec::po::line_job, line), rec::job::purchase_orders, own_.address, true))
            return false;
    return list_in_goods(dbcur, own_.record, purchase_lists, true);
}

// Jobs keep the orders that were made for them.
bool Order::take_back(Fate) { return list_in_goods(dbcur, own_.record, purchase_lists, false); }

}  // namespace buyorders
