// What growerorders offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "growerorders.h"

using growerorders::ini;
using growerorders::SeedOrder;
using Shared = KeptEntriesOf<SeedOrder>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "order", Shared::run<&SeedOrder::enter_number>),
    ENTRY_AS(12, "date", Shared::run<&SeedOrder::enter_day>),
    ENTRY_AS(13, "name", Shared::run<&SeedOrder::enter_name>),
    ENTRY_AS(14, "inventory", Shared::run<&SeedOrder::enter_seed>),
    ENTRY_AS(15, "account", Shared::run<&SeedOrder::enter_account>),
    ENTRY_AS(16, "terms", Shared::run<&SeedOrder::enter_terms>),
    ENTRY_AS(17, "quantity", Shared::run<&SeedOrder::enter_line>),
    SHARED_ENTRY(18, savefile),
    SHARED_ENTRY(19, did_it_change),
    SERVICE_AS(20, "buyorders_mmd", growerorders::next_order),
    ENTRY_AS(21, "ship_to_name", Shared::run<&SeedOrder::enter_other_name>),
    ENTRY_AS(22, "unit_of_measure", Shared::run<&SeedOrder::enter_unit>),
    ENTRY_AS(23, "pls", Shared::run<&SeedOrder::tick>),
    ENTRY_AS(24, "alloc_by_grower", Shared::run<&SeedOrder::enter_share>),
    ENTRY_AS(25, "crop", Shared::run<&SeedOrder::enter_crop>),
    ENTRY_AS(26, "StockseedLot", Shared::run<&SeedOrder::enter_stock_seed>),
    ENTRY_AS(27, "pool_contract", Shared::run<&SeedOrder::enter_pool>),
    ENTRY_AS(28, "GetSalesContract", Shared::run<&SeedOrder::enter_sales_order>),
    ENTRY_AS(29, "GetWeight", Shared::run<&SeedOrder::enter_weight>),
    ENTRY_AS(30, "multicontract", Shared::run<&SeedOrder::enter_production_contract>),
    ENTRY_AS(31, "contract", Shared::run<&SeedOrder::enter_contract>),
    ENTRY_AS(32, "NextPage", growerorders::turn_page),
    ENTRY_AS(33, "show_inv", growerorders::show_seed),
    ENTRY_AS(34, "ShipDate", Shared::run<&SeedOrder::enter_ship_date>),
    ENTRY_AS(35, "say_void", Shared::run<&SeedOrder::say_void>),
    ENTRY_AS(36, "StoreCurrency", Shared::run<document::keep_currency>),
    ENTRY_AS(37, "crop_year", Shared::run<&SeedOrder::enter_crop_year>),
    ENTRY_AS(38, "PDF", Shared::run<&SeedOrder::enter_pdf>),
    SERVICE_AS(39, "SedPurgePO", growerorders::SedPurgePO),
};
EXPORTS("growerorders", 114, 114, table)
