// The order as a whole: its table of prompts, an empty one, one from file, and what filing it does to others.
#include "bloomorders.h"
#include "../../trade/billed.h"
#include "../../trade/payments.h"
#include "../../trade/sales_orders.h"
#include "places.h"
#include "printing.h"
#include "layouts.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/seed_so.h"
#include "walk.h"

using namespace trade;

namespace bloomorders
{

using namespace slots;
namespace so = rec::item_so;

static constexpr Prompt prompts[] = {
    {"SO:9", &Prompts::p_NO, text(so::number)},
    {"DT:10", &Prompts::p_DT, day(so::date)},
    {"NM:14", &Prompts::p_NM, name(so::customer)},
    {"FL:28", &Prompts::p_FL, status()},
    {"#", &Prompts::p_POUND},
    {"%?", &Prompts::p_PERCENT},
    {"PO:20", &Prompts::p_PO, text(so::customer_po)},
    {"OO", &Prompts::p_OO, text(so::one_time_address)},
    {"OB:21?", text(so::header)},
    {"SM:18?", &Prompts::p_SM, name(so::salesman)},
    {"ST:17?", &Prompts::p_ST, name(so::ship_to)},
    {"BR:19?", &Prompts::p_BR, name(so::broker)},
    {"SV:26", &Prompts::p_SV, text(so::ship_via)},
    {"TR:27", &Prompts::p_TR, text(so::terms)},
    {"SD:11", &Prompts::p_SD, once(day(so::ship_date))},
    {"CD:13?", &Prompts::p_CD, once(day(so::expires))},
    {"LI?", &Prompts::p_LI, once(day(so::last_invoice))},
    {"FR?", &Prompts::p_FR, text(so::kind)},
    {"NC?", &Prompts::p_NC, text(so::invoices_left)},
    {"CO?", text(so::co)},
    {"PA?", text(so::popup_answer)},  // of nurseries
    {"CY:24?", text(so::cycle)},
    {"FO:25?", text(so::fo)},
    {"TN:22?", text(so::tn)},
    {"TL?", text(so::tl)},
    {"SN?", text(so::sn)},
    {"QT?", &Prompts::p_QT, {As::nothing, Find::documents, so::made}},
    {"TA:30+5", &Prompts::p_TA, account(so::total_account)},

    {"IN:38+3", &Prompts::p_IN, item(so::item, so::serial, so::lot, so::location)},
    {"QO:42", &Prompts::p_QO, quantities(so::ordered)},
    {"ND:43", &Prompts::p_ND, quantities(so::open)},
    {"DS:44", &Prompts::p_DS, text(so::description)},
    {"PC:45", &Prompts::p_PC, text(so::price_level)},
    {"UP:46", &Prompts::p_UP, prices(so::unit_price)},
    {"XP", &Prompts::p_XP, own()},
    {"MA:53?", &Prompts::p_MA, {As::nothing, Find::names, so::nursery}},
    {"SF:54?", &Prompts::p_SF, {As::nothing, Find::names, so::ship_from}},
    {"XD:55?", &Prompts::p_XD, {As::nothing, Find::names, so::cross_dock}},
    {"S2:56?", &Prompts::p_S2, {As::nothing, Find::names, so::second_source}},
    {"BXP:49?", &Prompts::p_BOXED},
    {"BXN:52?", &Prompts::p_BOX},
    {"KT", &Prompts::p_KT, text(so::line_code)},
    {"KP", &Prompts::p_KP, numbers(so::part_price)},
    {"JBR?", &Prompts::p_JBR, once_a_line()},
    {"AC:60+5", &Prompts::p_AC, accounts(so::line_account, so::line_pc2, so::line_pc3, so::line_pc4, so::line_job)},
    {"TX:65", &Prompts::p_TX, text(so::taxable)},
    {"+-?", &Prompts::p_MARK, text(so::markers)},
    {"SH:47?", once_a_line(text(so::confirmed_a))},  // of brokers: what the nursery has reported
    {"BX1:73?", text(so::box)},
    {"BX2:74?", text(so::box_packed)},
    {"BX3:75?", text(so::box_shipped)},

    {"SU", &Prompts::p_SU},
    {"SX", &Prompts::p_SX},
    {"GT", &Prompts::p_GT, own()},
};
PROMPTS(prompts)

static constexpr Kind orders = {
    .screen = "SO",
    .file_name = "SO",
    .title = "Sales Order",
    .menu_title = "Sales Ord",
    .number_word = "order",
    .right = rights::sales_orders,
    .end_right = RIGHT_VOID | RIGHT_DELETE,
    .file = places::sales_orders.file,
    .index = places::sales_orders.index,
    .number = places::sales_orders.number,
    .status = {.at = so::status, .once = ~0u},
    .date = so::date,
    .party = so::customer,
    .state_mask = so::f_quote,
    .state_in_key = true,
    .user = so::user,
};

// A seed house keeps its orders in a layout of their own.
static constexpr Slot seed_accounts = [] {
    Slot slot = accounts(rec::seed_so::account, rec::seed_so::pc1, 0, 0, 0);
    slot.in_columns = true;
    return slot;
}();
static constexpr Prompt seed_prompts[] = {
    {"SO:9", &Prompts::p_NO, text(rec::seed_so::number)},
    {"DT:10", &Prompts::p_DT, day(rec::seed_so::date)},
    {"NM:14", &Prompts::p_NM, name(rec::seed_so::customer)},
    {"FL:28", &Prompts::p_FL, status()},
    {"#", &Prompts::p_POUND},
    {"PO:20", &Prompts::p_PO, own()},
    {"OO", &Prompts::p_OO},
    {"SM:18?", &Prompts::p_SM, name(rec::seed_so::salesman)},
    {"ST:17?", &Prompts::p_ST, name(rec::seed_so::ship_to)},
    {"SV:26", &Prompts::p_SV, text(rec::seed_so::ship_via)},
    {"TR:27", &Prompts::p_TR, text(rec::seed_so::terms)},
    {"SD:11", &Prompts::p_SD, once(day(rec::seed_so::ship_date))},
    {"CD:13?", &Prompts::p_CD, once(day(rec::seed_so::delivery_date))},
    {"LI?", &Prompts::p_LI, once()},
    {"NC?", &Prompts::p_NC},
    {"FR?", &Prompts::p_FR},
    {"CY:24?", text(rec::seed_so::crop_year)},
    {"TA:30+5", &Prompts::p_TA, account(rec::seed_so::receivable)},

    {"IN:38+3", &Prompts::p_IN, slots::seed(rec::seed_so::variety, rec::seed_so::lot)},
    {"QO:42", &Prompts::p_QO, quantities(rec::seed_so::first_ordered)},
    {"ND:43", &Prompts::p_ND, quantities(rec::seed_so::quantity)},
    {"UM:47", &Prompts::p_UM, text(rec::seed_so::unit)},
    {"HP:48", &Prompts::p_HP, text(rec::seed_so::package)},
    {"DS:44", &Prompts::p_DS, text(rec::seed_so::description)},
    {"PC:45", &Prompts::p_PC},
    {"UP:46", &Prompts::p_UP, prices(rec::seed_so::unit_price)},
    {"XP", &Prompts::p_XP, own()},
    {"KT", &Prompts::p_KT},
    {"KP", &Prompts::p_KP},
    {"AC:60+5", &Prompts::p_AC, seed_accounts},
    {"TX:65", &Prompts::p_TX, text(rec::seed_so::taxable)},

    {"SU", &Prompts::p_SU},
    {"SX", &Prompts::p_SX},
    {"GT", &Prompts::p_GT, own()},
};
static constexpr Kind seed_orders = [] {
    Kind kind = orders;
    kind.status.at = rec::seed_so::status;
    kind.date = rec::seed_so::date;
    kind.party = rec::seed_so::customer;
    kind.state_mask = rec::seed_so::f_quote;
    kind.state_in_key = false;
    kind.user = 0;
    return kind;
}();

Order::Order(PWS* p)
    : On(p->sos->sells_seed ? seed_orders : orders, p),
      PricedSeed(*this, own_.pmt, own_.terms, "Order can't have more than 500 lines")
{
}

void ini()
{
    PWS* pws = krt_pws();
    orderdesk_static& b = block_in(pws, &PWS::sos, "8.2(B)", "ORDERDESK");
    if (cmpb(get_screen_name(0), orders.screen) != 0) return;
    if (!start(pws, b, orders.right)) return;
    b.sells_seed = DatabaseIsSeedCompany();
    Order m(pws);
    b.sells_seed ? map_prompts(m, seed_prompts) : map_prompts(m, prompts);
    fit_price_decimals(m, b.pmt.p_UP);
    b.limit_salesman = sees_own_sales_only(b, orders.right);
    b.receivable = company_account(b.company_defaults, rec::company::l_receivable);
    begin(m);
}

// The weights of a shipment are asked on a screen of their own, which learns from this number who opened it.
void launch_ship()
{
    constexpr u16 from_order = 3;
    gbl->G_rcusr = from_order;
    screen(SCREEN_BY_NAME, 1, 0, "INVOICEWEIGHT");
}

// ---- Whose it is

const char* Order::taken_by(ctext number) const
{
    const DMA other = numbered(number);  // a quote may bear the same one
    return other && other != own_.address ? kind.taken_word : nullptr;
}

bool Order::is_hidden(MMD* order) const
{
    const u16 salesman = own_.sells_seed ? u16(rec::seed_so::salesman) : u16(so::salesman);
    return own_.limit_salesman && is_sold_by_others(dbcur, order, salesman);
}

// ---- An empty one

void Order::put_defaults()
{
    MMD* const company = own_.company_defaults;
    own_.terms.put_usual(company);
    own_.credit_limit = own_.balance = 0;
    own_.place = 0;
    own_.po_required = own_.credit_warned = own_.box_pricing = own_.written = 0;
    set(p_.p_SD, own_.dateS);
    set(p_.p_CD, own_.dateS);
    set(p_.p_SV, fdget(company, rec::company::values, rec::company::l_ship_via));
    set(p_.p_TR, fdget(company, rec::company::values, rec::company::l_customer_terms));
    set_account(p_.p_TA, 0, own_.receivable);
    offer_places(*this, p_.p_ST, nullptr, rec::ar::ship_to);
}

i32 Order::search_own(const Filed& filed, u16 prompt_number)
{
    if (prompt_number == p_.p_PO) {  // of a seed house: his number stands behind a comma
        const std::string number = text_in(filed.document, rec::seed_so::customer_po);
        const char* const plain = number.c_str() + number.starts_with(',');
        return KeyTest(own_.sr, dbcur).text(reinterpret_cast<const uchar*>(plain), 0);
    }
    if (prompt_number == p_.p_XP) {
        MMD* const order = filed.document;
        const DocumentSlots& at = document_slots(dbcur, file());
        return KeyTest::any_of(fdlin(order, at.price), [&](u16 line) {
            return KeyTest(own_.sr, dbcur)
                .number(price_of_all(filed_price(fdget(order, at.price, line)),
                                     quantity_in(fdget(order, ordered_of(at, order), line))));
        });
    }
    return KeyTest(own_.sr, dbcur).number(total_with_tax(*this, filed.document));
}

void Order::keep_copy()
{
    set(p_.p_SD, own_.dateS);
    for (u16 line = 1, last = lines(); line <= last; ++line)
        set_line(p_.p_ND, line, text_in(nullptr, p_.p_QO, line).c_str());
}

// ---- From file

void Order::show_own()
{
    const Record name = linked(dbcur, own_.record, so::customer);
    const Record customer = name ? linked(dbcur, name, rec::name::customer) : Record();
    own_.terms.put_usual(own_.company_defaults);
    own_.credit_warned = 0;
    own_.quote_as_taken = 0;
    read_customer(name, customer);
    offer_places(*this, p_.p_ST, customer, rec::ar::ship_to);
    if (own_.sells_seed) return show_seed_order();
    if (const Record quote = linked(dbcur, own_.record, so::made))
        set_link(p_.p_QT, 0, fdget(quote, so::number, 1), quote->MMD_RCD->RCD_mlDMA);
    show_sources(
        dbcur, own_.record,
        {{p_.p_MA, so::nursery}, {p_.p_SF, so::ship_from}, {p_.p_XD, so::cross_dock}, {p_.p_S2, so::second_source}});
}

void Order::shown()
{
    show_one_time_address(p_.p_OO, p_.p_POUND);
    if (!own_.sells_seed) show_bills(own_.record, p_.p_JBR);
    for (u16 line = 1, last = lines(); line <= last; ++line) show_amount(line);
    read_tax();
    show_total();
}

std::string Order::described_by() const { return name_on(p_.p_POUND); }

// ---- In lists

PickList Order::make_list() const { return list_of_sales_orders(pws, "Order No."); }
void Order::list_row(PickList& list, DMA address, const Filed& filed)
{
    list_sales_order(*this, list, address, filed.document);
}

// ---- Filing

bool Order::refuses()
{
    if (!rlget(nullptr, p_.p_NM, 0) && is_blank(text_of(p_.p_OO)))
        return refuse(*this, p_.p_NM, "Name error: the customer is missing");
    if (refuses_lines()) return true;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (lacks_item(*this, p_.p_IN, line)) return true;
    if (is_blank(text_of(p_.p_NO))) return refuse(*this, p_.p_NO, "Order number error");
    if (is_blank(text_of(p_.p_SD))) return refuse(*this, p_.p_SD, "Ship date error");
    const bool exceeds =
        own_.credit_limit && needs_credit(text_of(p_.p_TR)) && still_to_bill() + owed_now(*this) > own_.credit_limit;
    if (exceeds && !user_agrees("?Customer exceeds credit limit - file anyway")) return true;
    if (own_.po_required && is_blank(text_of(p_.p_PO)))
        return refuse(*this, p_.p_PO, "Customer requires a purchase order");
    if (own_.sells_seed) return refuses_strange_price();
    tell_of_cycle(*this, sales_orders);
    const bool voids = typed_status(*this) & ~status() & STATUS_VOID;
    return keeps_invoiced_bills(own_.record, p_.p_JBR) || (voids && stays_for_nurseries("Make it void")) ||
           refuses_order_drawn_on(dbcur, rlget(nullptr, p_.p_QT, 0), sales_orders, own_.quote_as_taken);
}

bool Order::is_overtaken() const
{
    return !own_.sells_seed &&
           refuses_overtaken_order(dbcur, rlget(nullptr, p_.p_QT, 0), sales_orders, own_.quote_as_taken);
}

// Nurseries go on growing what nobody wants any more, and are owed it, until somebody tells them. When all has gone, the
// order still says what they get of its customer's money.
bool Order::stays_for_nurseries(const char* verb) const
{
    const u16 flags = own_.record ? fixget<u16>(own_.record, so::status) : u16(so::f_quote);
    if (flags & so::f_quote) return false;
    std::string numbers;
    for (const DMA at : orders_at_nurseries(dbcur, text_in(own_.record, so::number)))
        if (!(flags & so::f_closed) || !bills_of_order(dbcur, at, false).empty())
            numbers += (numbers.empty() ? "" : ", ") + text_in(Record(rcred(dbcur, at)), rec::item_po::number);
    return !numbers.empty() &&
           !user_agrees(("Its orders at nurseries and their bills stay: " + numbers + ". " + verb + " anyway").c_str());
}

// What a job is charged counts as billed as long as the order that billed it is there.
bool Order::objects(Fate)
{
    if (own_.sells_seed) return false;
    if (stays_for_nurseries("Delete")) return true;
    bool is_invoiced = false;
    for (u16 line = 1; line <= fdlin(own_.record, so::open); ++line)
        is_invoiced |=
            quantity_in(fdget(own_.record, so::open, line)) != quantity_in(fdget(own_.record, so::ordered, line));
    return is_invoiced && rlget(own_.record, so::billing_job, 1) &&
           !user_agrees("This order was invoiced. Without it, its job bills the same again. Delete anyway");
}

void Order::touches(Touched& t) const
{
    for (u16 i = 0; i < 4; ++i) t.prompt(u16(p_.p_IN + i));
    if (own_.sells_seed) return seed::touch_committed(t, dbcur, own_.address);
    t.prompt(p_.p_QT);
    for (const u16 relation : {so::item, so::serial, so::lot, so::location, so::made})
        t.relation(own_.record, relation);
}

// A quote is done once an order was made from it, unless it is to be kept open.
bool Order::list_on_quote(bool listed)
{
    const DMA quote = rlget(own_.record, so::made, 1);
    if (!quote || !Record(rcredf(dbcur, quote, file()))) return true;
    if (!listed && !reopen_quote(dbcur, quote, own_.address)) return false;
    if (!list_in(dbcur, quote, so::made, own_.address, listed)) return false;
    if (!listed) return true;
    Record taken;
    if (!hold_other(dbcur, quote, taken)) return false;
    const u16 flags = taken ? fixget<u16>(taken, so::status) : u16(so::f_closed);
    if (flags & (so::f_closed | so::f_keep_open)) return true;
    fixput<u16>(taken, so::status, u16(flags | so::f_closed));
    return rcwrt(dbcur, taken) != 0;
}

bool Order::write_own()
{
    if (own_.sells_seed) return write_seed_order();
    MMD* const order = own_.record;
    drawn_.put(order, sales_orders);
    if (!own_.altered && !sbtos(text_of(p_.p_NC))) fdput(order, so::invoices_left, 0, "-1");
    u16 flags = status();
    if (text_of(p_.p_FR)[0] == 'E') flags |= so::f_no_backorder;
    kind.status.put(order, flags);
    store_sources(
        order,
        {{p_.p_MA, so::nursery}, {p_.p_SF, so::ship_from}, {p_.p_XD, so::cross_dock}, {p_.p_S2, so::second_source}});
    if (on_screen(p_.p_QT)) {
        empty_relation(order, so::made);
        if (const DMA quote = rlget(nullptr, p_.p_QT, 0)) rlput(order, so::made, 1, quote);
    }
    store_bills(order, p_.p_JBR);
    own_.written = 1;
    const bool is_open = !(flags & (so::f_void | so::f_closed));
    return (!is_open || list_in_goods(dbcur, order, sales_lists, true)) && list_on_quote(true);
}

bool Order::take_back(Fate)
{
    if (own_.sells_seed) {
        was_complete_ = seed::is_complete(own_.record);
        filed_seed_ = document::copy_of(own_.record);
        seed_lines_ = seed_lines_on_file();
        return seed::list_committed(dbcur, own_.record, false);
    }
    drawn_.keep(own_.record, sales_orders, p_.p_IN);
    return list_in_goods(dbcur, own_.record, sales_lists, false) && list_on_quote(false);
}

// ---- On paper. What was only looked at is not printed again, nor what is void, and a form that doesn't come up changes
// nothing.
void Order::after_filing()
{
    if (!std::exchange(own_.written, u16(0)) || typed_status(*this) & so::f_void) return;
    bool is_printed = false;
    for (const Form& form : {Form{'5', "iat185"}, Form{'6', "iat155", "O1"}, Form{'7', "iat155", "O2"}})
        is_printed |= print_if_wanted(*this, form);
    if (is_printed) entrypoint("dorvanelink", "nursery_so_to_si_setup", "");
}

}  // namespace bloomorders
