// What bloominvoice offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "bloominvoice.h"
#include "outline.h"

using namespace bloominvoice;
using Shared = PostedEntriesOf<Invoice>;

// Who scans has entered what he had typed before it, as with Enter.
template <auto Step>
static void typed()
{
    if (!Invoice::started()) return;
    Invoice m(krt_pws());
    const auto enter = [&m] { std::invoke(Step, m); };
    if (!m.hears_scanner()) return enter();
    m.begin_scan(!(krt_pws()->G_control & GC_CHANGED) || m.enter_before_scan(enter));
}

// Where nothing else waits for what is typed.
static void scanned()
{
    if (!Invoice::started()) return;
    if (Invoice m(krt_pws()); m.hears_scanner()) m.begin_scan();
}

static void quit()
{
    Shared::quit();
    if (Invoice::started() && krt_pws()->G_control & GC_LEAVE) Invoice(krt_pws()).till.show_idle_pole();
}
static void enter_marks(Invoice& m) { Outline(m).enter(); }
template <auto Step>
static void at_till(Invoice& m)
{
    std::invoke(Step, m.till);
}
template <auto Step>
static void by_card()
{
    Shared::run<[](Invoice& m) { std::invoke(Step, m.cards); }>();
}
static void nothing() {}

static const krt_export table[] = {
    ENTRY(1, ini),
    ENTRY(2, quit),
    ENTRY_AS(3, "invoice", typed<&Invoice::enter_number>),
    ENTRY_AS(4, "date", typed<&Invoice::enter_day>),
    ENTRY_AS(5, "name", typed<&Invoice::enter_name>),
    ENTRY_AS(6, "order", typed<&Invoice::enter_order>),
    ENTRY_AS(7, "quantity", typed<&Invoice::enter_line>),
    ENTRY_AS(8, "inventory", typed<&Invoice::enter_item>),
    ENTRY_AS(9, "account", typed<&Invoice::enter_account>),
    ENTRY_AS(10, "terms", typed<&Invoice::enter_terms>),
    ENTRY_AS(11, "show_cost", Shared::run<&Invoice::show_line_cost>),
    SHARED_ENTRY(12, savescreen),
    SHARED_ENTRY(13, savefile),
    ENTRY(14, launch_ship),
    SHARED_ENTRY(15, superedit_tj),
    ENTRY_AS(16, "update_invoicedesk_no", Shared::run<&Invoice::refresh_number>),
    SHARED_ENTRY(17, say_void),
    SHARED_ENTRY(18, next),
    SHARED_ENTRY(19, previous),
    SHARED_ENTRY(20, group),
    SHARED_ENTRY(21, setkey),
    SHARED_ENTRY(22, clear),
    SHARED_ENTRY(23, view),
    SHARED_ENTRY(24, delet),
    ENTRY_AS(25, "credit_invoice", Shared::run<&Invoice::enter_credited>),
    ENTRY_AS(26, "flag", typed<&Invoice::enter_flags>),
    ENTRY_AS(27, "purchase_invoice", typed<&Invoice::enter_customer_order>),
    SHARED_ENTRY(28, did_it_change),
    ENTRY_AS(29, "invoicedesk_serial", Shared::run<&Invoice::enter_parts>),
    ENTRY(30, serial_bar_code),
    ENTRY(31, serial_quit),
    ENTRY(32, serial_file),
    ENTRY(33, serial_ini),
    ENTRY_AS(34, "cost_price_cols", Shared::run<&Invoice::change_column>),
    SHARED_ENTRY(35, file),
    ENTRY_AS(36, "clippership", nothing),
    ENTRY_AS(37, "PalletTag", typed<&Invoice::enter_pallet>),
    SERVICE_AS(38, "invoicedesk_mmd", Shared::next_record),
    ENTRY_AS(39, "LineCode", Shared::run<enter_marks>),
    ENTRY_AS(40, "by", typed<at_till<&Till::enter_tender>>),
    ENTRY_AS(41, "operation", nothing),
    ENTRY_AS(42, "OpenDrawer", open_drawer_by_key),
    ENTRY_AS(43, "credit_sale", by_card<&CardDesk::credit_sale>),
    ENTRY_AS(44, "credit_return", by_card<&CardDesk::credit_return>),
    ENTRY_AS(45, "credit_void", by_card<&CardDesk::credit_void>),
    ENTRY_AS(46, "credit_adjust", by_card<&CardDesk::credit_adjust>),
    ENTRY_AS(47, "credit_authorize", by_card<&CardDesk::credit_authorize>),
    ENTRY_AS(48, "debit_sale", by_card<&CardDesk::debit_sale>),
    ENTRY_AS(49, "print", print_invoice),
    ENTRY_AS(50, "cc_setup", by_card<&CardDesk::set_up>),
    SERVICE(51, invoicedesk_getup),
    SERVICE(52, invoicedesk_putup),
    SERVICE(53, calc_line_invoicedesk),
    SERVICE(54, calc_screen_invoicedesk),
    ENTRY_AS(55, "box_list", Shared::run<&Invoice::choose_box>),
    ENTRY_AS(56, "invoicedesk_qty_totals", Shared::run<&Invoice::show_box_totals>),
    ENTRY_AS(57, "stay_in_cols", Shared::run<&Invoice::stay_in_line>),
    ENTRY_AS(58, "card_number", by_card<&CardDesk::enter_card>),
    ENTRY(59, scanned),
    ENTRY_AS(60, "stack", typed<&Invoice::enter_stack>),
    ENTRY_AS(61, "next_item", Shared::run<&Invoice::go_on_from_counted>),
};
EXPORTS("bloominvoice", 83, 83, table)
