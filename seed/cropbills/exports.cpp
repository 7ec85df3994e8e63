// What cropbills offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "cropbills.h"

using cropbills::ini;
using cropbills::SeedBill;
using Shared = PostedEntriesOf<SeedBill>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "invoice", Shared::run<&SeedBill::enter_number>),
    ENTRY_AS(12, "date", Shared::run<&SeedBill::enter_day>),
    ENTRY_AS(13, "name", Shared::run<&SeedBill::enter_name>),
    ENTRY_AS(14, "order", Shared::run<&SeedBill::enter_order>),
    ENTRY_AS(15, "quantity", Shared::run<&SeedBill::enter_line>),
    ENTRY_AS(16, "inventory", Shared::run<&SeedBill::enter_seed>),
    ENTRY_AS(17, "account", Shared::run<&SeedBill::enter_account>),
    ENTRY_AS(18, "terms", Shared::run<&SeedBill::enter_terms>),
    SHARED_ENTRY(19, savefile),
    ENTRY_AS(20, "flag", Shared::run<&SeedBill::enter_flags>),
    ENTRY_AS(21, "checksum", cropbills::does_nothing),
    ENTRY_AS(22, "vendorinvoice", Shared::run<&SeedBill::enter_vendor_number>),
    SERVICE_AS(23, "billdesk_mmd", Shared::next_record),
    SHARED_ENTRY(24, did_it_change),
    SHARED_ENTRY(25, superedit_tj),
    SHARED_ENTRY(26, say_void),
    ENTRY_AS(27, "ship_to_name", Shared::run<&SeedBill::enter_other_name>),
    SERVICE_AS(28, "VendAllocation", VendAllocation),
    ENTRY_AS(29, "show_inv", cropbills::show_seed),
    ENTRY_AS(30, "pls", Shared::run<&SeedBill::tick>),
    ENTRY_AS(31, "si", Shared::run<&SeedBill::enter_sales>),
    ENTRY_AS(32, "unit_of_measure", Shared::run<&SeedBill::enter_unit>),
    ENTRY_AS(33, "FixSeedCost", cropbills::fix_seed_cost),
    ENTRY_AS(34, "GetWeight", Shared::run<&SeedBill::enter_weight>),
    ENTRY_AS(35, "QuikAdd", cropbills::does_nothing),
    ENTRY_AS(36, "StoreCurrency", Shared::run<document::keep_currency>),
};
EXPORTS("cropbills", 113, 113, table)
