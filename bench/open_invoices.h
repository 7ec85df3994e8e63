// Open invoices of many customers, for benchmarks that pay them: each receipt pays some of one customer.
#pragma once
#include "rec/item_si.h"
#include "station.h"

// Fills the open company with ten posted invoices per receipt and commits them together, so that a
// benchmark can pay them later by the numbers that invoice_number gives again.
constexpr u32 lines = 10;  // of a receipt

inline std::string invoice_number(u32 receipt, u32 line)
{
    return "T" + std::to_string(10000 + receipt * lines + line);
}

inline void add_invoices(u32 receipts)
{
    const std::vector<DMA> customers = names_with(rec::name::customer);
    const DMA receivable = account_numbered("1200"), income = account_numbered("4000");
    for (u32 n = 0; n < receipts * lines; ++n) {
        // The remainder is taken before 1000 is added, so n = 25 gives 30925 % 30000 + 1000 =
        // 1925.
        const i64 cents = 1000 + n * 1237 % 30000;
        Record invoice(rcalc(0, rec::item_si::file));
        fdput(invoice, rec::item_si::number, 1, invoice_number(n / lines, n % lines).c_str());
        fdput(invoice, rec::item_si::terms, 1, "NET 30");
        fdput(invoice, rec::item_si::income_line, 1, "1");
        fdput(invoice, rec::item_si::total_line, 1, "2");
        TMS_line posted[3]{};
        posted[0] = {-cents, GL{{income}, 0, 0, 0, 0, 0}};
        posted[1] = {cents, GL{{receivable}, 0, 0, 0, 0, 0}};
        // Ends the list after two entries that cancel each other.
        posted[2].account.gl = END_OF_MAP;
        TMS map{customers[n / lines % customers.size()],
                rcwrt(0, invoice),
                TJ_ORDINARY,
                kav_date(),
                TJ_SALES,
                0,
                posted,
                nullptr};
        // The map needs what rcwrt returns, so the invoice is written once before its journal link
        // exists and again with it.
        rlput(invoice, rec::item_si::journal, 1, trnfil(1, gbl->tjfile[1], &map));
        rcwrtd(0, invoice.release());
    }
    krt_commit();
}
