// What bloomorders offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "bloomorders.h"

using bloomorders::ini;
using bloomorders::launch_ship;
using bloomorders::Order;
using Shared = KeptEntriesOf<bloomorders::Order>;

// A unit price as its prompt shows it, for programs that fill an order or a quote.
static uchar* orderdesk_putup(PWS*, ctext price)
{
    thread_local uchar text[32];
    cpn(price.line().data() ? price : ctext(""), text, 31);
    if (text[0] && document::shows_cents(pmtlbl("UP"))) s8dtb(document::share(s8btd(text), 1, 100), text, 31);
    return text;
}

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "order", Shared::run<&Order::enter_number>),
    ENTRY_AS(12, "date", Shared::run<&Order::enter_day>),
    ENTRY_AS(13, "name", Shared::run<&Order::enter_name>),
    ENTRY_AS(14, "inventory", Shared::run<&Order::enter_item>),
    ENTRY_AS(15, "account", Shared::run<&Order::enter_account>),
    ENTRY_AS(16, "terms", Shared::run<&Order::enter_terms>),
    ENTRY_AS(17, "quantity", Shared::run<&Order::enter_line>),
    ENTRY_AS(18, "interval", Shared::run<&Order::enter_interval>),
    SHARED_ENTRY(19, savescreen),
    SHARED_ENTRY(20, savefile),
    ENTRY_AS(21, "purchase_invoice", Shared::run<&Order::enter_customer_order>),
    SHARED_ENTRY(22, did_it_change),
    ENTRY(23, launch_ship),
    SERVICE_AS(24, "orderdesk_mmd", Shared::next_record),
    ENTRY_AS(25, "quote", Shared::run<&Order::enter_quote>),
    ENTRY_AS(26, "update_orderdesk_no", Shared::run<document::refresh_number>),
    ENTRY(27, version_info),
    ENTRY_AS(28, "PalletTag", Shared::run<&Order::enter_pallet>),
    ENTRY_AS(29, "box_list", Shared::run<&Order::choose_box>),
    SERVICE(30, orderdesk_putup),
};
EXPORTS("bloomorders", 85, 85, table)
