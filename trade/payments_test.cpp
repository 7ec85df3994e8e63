// What checks and receipts read of an invoice, in every edition.
#include "payments.h"
#include "../runtime/record/company_fixture.h"
#include "rec/broker_si.h"
#include "rec/gl.h"
#include "rec/hay_pi.h"
#include "rec/item_pi.h"
#include "rec/item_si.h"
#include "rec/tj.h"

using namespace trade;

namespace
{

struct Edition {
    const char* name;
    bool purchase;
    int number, total_line;  // 0: each of two vendors has an entry
    int paid;
};

class Invoices : public Company, public testing::WithParamInterface<Edition>
{
protected:
    Invoices() { edition = GetParam().name; }
    // Owed by the customer or to the vendor: a line of the entry, behind that of the goods.
    DMA post(MMD* invoice, i64 cents) const
    {
        MMD* account = rcalc(db, rec::gl::file);
        const DMA goods = rcwrtd(db, account);
        const i64 owed = GetParam().purchase ? -cents : cents;
        JournalMap map;
        map.add(-owed, {{goods}, 0, 0, 0, 0, 0});
        map.add(owed, {{goods}, 0, 0, 0, 0, 0});
        return map.file({db, 40000, TJ_SALES, 0, rcwrt(db, invoice)});
    }
};

}  // namespace

TEST_P(Invoices, SayWhatIsOwed)
{
    const Edition& is = GetParam();
    MMD* record = rcalc(db, is.purchase ? rec::item_pi::file : rec::item_si::file);
    fdput(record, is.number, 1, "7001");
    fixput<i64>(record, is.paid, 250);
    if (is.total_line) fdput(record, is.total_line, 1, "2");
    for (u16 line = 1; !is.total_line && line <= 2; ++line) fdput(record, rec::hay_pi::payable_entry, line, "2");
    rlput(record, POSTED_ENTRIES, 1, post(record, is.total_line ? 1000 : 700));
    if (!is.total_line) rlput(record, POSTED_ENTRIES, 2, post(record, 300));
    const DMA address = rcwrtd(db, record);
    krt_commit();
    const Invoice invoice = read_invoice(db, address);
    ASSERT_TRUE(invoice);
    EXPECT_EQ(invoice.number(), "7001");
    EXPECT_EQ(number_of(invoice), "7001");
    EXPECT_EQ(invoice.total(), 1000);
    EXPECT_EQ(invoice.paid(), 250);
    EXPECT_EQ(invoice.total_line(), 2);
    EXPECT_EQ(rllin(invoice.record, invoice.memos()), 0);
}
INSTANTIATE_TEST_SUITE_P(
    Each, Invoices,
    testing::Values(Edition{"STANDARD", false, rec::item_si::number, rec::item_si::total_line, rec::item_si::paid},
                    Edition{"SEED", true, rec::item_pi::number, rec::item_pi::total_line, rec::item_pi::paid},
                    Edition{"HAY", false, rec::item_si::number, rec::item_si::total_line, rec::item_si::paid},
                    Edition{"HAY", true, rec::hay_pi::number, 0, rec::hay_pi::paid},
                    Edition{"BROKERAGE", false, rec::broker_si::number, rec::broker_si::receivable_entry,
                            rec::broker_si::paid}));
