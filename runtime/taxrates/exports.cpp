// Sales tax: the customer's own rate, else the company's.
#include "exports.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/one.h"

double GetTaxratesRate(u16 dbcur, DMA customer, DMA, u16, GL* account, u16* exempt, uchar* district, u16)
{
    if (account) *account = {};  // callers then take the customer's or the company's own account
    if (exempt) *exempt = 0;
    if (district) *district = 0;
    Record record(rcred(dbcur, customer));
    // The caller may pass a name instead of a customer. Its link to the customer is read before
    // reset replaces the name record.
    if (record && record->MMD_RCD->RCD_fl == gbl->namefile[dbcur])
        record.reset(rcredf(dbcur, rlget(record, rec::name::customer, 0), gbl->arfile[dbcur]));
    i64 rate = 0;
    bool has_own = false;  // 0 is one, too
    if (record) {
        const uchar* const own = fdget(record, rec::ar::tax_rate, 1);
        has_own = !ctext(own).line().empty();
        rate = s8btd(own);
        // A customer with any tax number on file counts as exempt; the rate is still returned, so
        // callers have to look at both.
        if (exempt) *exempt = !ctext(fdget(record, rec::ar::tax_number, 1)).line().empty();
    }
    if (!has_own) {
        const Record company(rcone(dbcur, rec::one::company));
        if (company) rate = s8btd(fdget(company, rec::company::values, rec::company::l_tax_rate));
    }
    // Rates are kept as whole millionths: 82500 gives 0.0825.
    return double(rate) / 1000000;
}

static const krt_export table[] = {SERVICE(101, GetTaxratesRate)};
EXPORTS("taxrates", 162, 162, table)
