// The figures of a vendor's history.
#include "../../runtime/record/company_fixture.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/item_pi.h"
#include "rec/tj.h"
#include "vendledger.h"

// What was agreed on for one invoice doesn't change how well the terms are kept.
TEST_F(Company, DaysLateAreReckonedFromTheTerms)
{
    KRT_get_global()->G_sys_date = 46000;
    const auto written = [&](int file) { return rcwrtd(db, rcalc(db, u16(file))); };
    const DMA vendor = written(rec::name::file), account = written(rec::gl::file);
    for (const char* terms : {"NET 10", "NET 60"}) {
        MMD* const invoice = rcalc(db, rec::item_pi::file);
        fdput(invoice, rec::item_pi::total_line, 1, "1");
        fdput(invoice, rec::item_pi::terms, 1, terms);
        MMD* const entry = rcalc(db, rec::tj::file);
        fdput(entry, rec::tj::amount, 1, "-5000");
        rlput(entry, rec::tj::account, 1, account);
        rlput(entry, rec::tj::document, 1, rcwrtd(db, invoice));
        rlput(entry, rec::tj::name, 1, vendor);
        fixput<u16>(entry, rec::tj::kind, rec::tj::k_purchase);
        fixput<u16>(entry, rec::tj::date, 45960);
        fixput<u16>(entry, rec::tj::due, 45970 + 50);
        rcwrtd(db, entry);
    }
    krt_commit();
    uchar text[32];
    EXPECT_STREQ(reinterpret_cast<char*>(RWVendorSnapshot(db, vendor, 6, text)), "2");
    EXPECT_STREQ(reinterpret_cast<char*>(RWVendorSnapshot(db, vendor, 14, text)), "4000");
    EXPECT_STREQ(reinterpret_cast<char*>(RWVendorSnapshot(db, vendor, 15, text)), "1500") << "30 days and none";
}
