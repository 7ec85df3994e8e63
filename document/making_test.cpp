// Documents made without a screen.
#include "making.h"
#include "../runtime/record/company_fixture.h"
#include "rec/dd.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/item_si.h"
#include "rec/modification.h"
#include "rec/tj.h"

using namespace document;

// Invoices are made of orders, as a selection does it. The counter stands at 7001, and 7002 was typed by a clerk.
class Made : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        cash = make(rec::gl::file, "1000");
        income = make(rec::gl::file, "4000");
        item = make(rec::inv::file, "HAMMER");
        make(rec::item_si::file, "7002");
        MMD* counters = rcalc(db, rec::dd::file);
        fdput(counters, rec::dd::name, 1, "SI");
        fixput<u16>(counters, rec::dd::kind, rec::dd::k_modification);
        fdput(counters, rec::modification::label, 1, "SI");
        fdput(counters, rec::modification::counters, 1, "7001");
        ASSERT_TRUE(rcwrtd(db, counters));
        // A rollback in a test goes back no further than this, so the accounts, the item and the
        // counter stay.
        krt_commit();
    }
    DMA make(u16 file, const char* number)
    {
        MMD* record = rcalc(db, file);
        fdput(record, 1, 1, number);
        return rcwrtd(db, record);
    }
    // Changes a second record along with the invoice, as a real selection would. The item's
    // description takes the amount, which later shows whose change has lasted.
    bool sell(Making& invoice, i64 cents) const
    {
        const Record sold(rcredl(db, item));
        fdput(sold, rec::inv::description, 1, std::to_string(cents).c_str());
        if (!rcwrt(db, sold)) return false;
        JournalMap map;
        map.add(cents, {{cash}, 0, 0, 0, 0, 0});
        // The two amounts cancel out: 500 on cash stands against -500 on income.
        map.add(-cents, {{income}, 0, 0, 0, 0, 0});
        return invoice.post(map, {.day = 40000, .kind = TJ_SALES});
    }
    std::string description() const { return text(Record(rcred(db, item)), rec::inv::description); }
    // Goes through the whole file and not through an index, so it can also look for a document
    // that was left without a number.
    DMA numbered(u16 file, const char* number) const
    {
        for (DMA address = mlfirst(db, file); address; address = mlget(db, address))
            if (text(Record(rcred(db, address)), 1) == number) return address;
        return 0;
    }
    DMA cash = 0, income = 0, item = 0;
};

TEST_F(Made, EachDocumentStandsByItself)
{
    const Step selection;
    // The first invoice gets the counter's 7001. The second passes over 7002, which SetUp has
    // filed, and gets 7003.
    for (const char* const number : {"7001", "7003"}) {
        Making invoice(db, places::sales_invoices);
        ASSERT_TRUE(sell(invoice, 500));
        ASSERT_TRUE(invoice.commit());
        EXPECT_EQ(invoice.number(), number);
    }
    {
        // Posted but never committed: the end of this block destroys it, and that rolls back its
        // entry and the change to the item.
        Making broken_off(db, places::sales_invoices);
        ASSERT_TRUE(sell(broken_off, 900));
    }
    // Two invoices of 500 make 1000; the 900 of the third must not show up here, nor in the
    // description.
    EXPECT_EQ(krt_balance(db, cash), 1000);
    EXPECT_EQ(description(), "500");
    EXPECT_FALSE(numbered(rec::item_si::file, "7004"));
    // post writes an invoice before it has a number, so a remnant of the third would stand under
    // an empty one.
    EXPECT_FALSE(numbered(rec::item_si::file, ""));
    const DMA filed = numbered(rec::item_si::file, "7003");
    const Record entry(rcred(db, rlget(Record(rcred(db, filed)), rec::item_si::journal, 1)));
    ASSERT_TRUE(entry);
    // The links must agree both ways: the invoice lists the entry, and the entry names the invoice
    // by its address.
    EXPECT_EQ(rlget(entry, rec::tj::document, 1), filed);
    Making next(db, places::sales_invoices);
    // The rollback above has failed the step that selection holds open, so a later document is
    // refused too, though nothing is wrong with it.
    EXPECT_FALSE(next.commit());  // the step has failed
}

TEST_F(Made, QuotesHaveNumbersOfTheirOwn)
{
    MMD* quote = rcalc(db, rec::item_so::file);
    fdput(quote, rec::item_so::number, 1, "300");
    fixput<u16>(quote, rec::item_so::status, rec::item_so::f_quote);
    rcwrtd(db, quote);
    // Both orders wish for 300. The quote with that number doesn't stand in the way of the first,
    // but the first order does in the way of the second, which moves on to 301.
    for (const char* const number : {"300", "301"}) {
        Making order(db, places::sales_orders);
        ASSERT_TRUE(order.commit("300"));
        EXPECT_EQ(order.number(), number);
        const Record closed(rcredl(db, numbered(rec::item_so::file, number)));
        fixput<u16>(closed, rec::item_so::status, rec::item_so::f_closed);
        rcwrt(db, closed);
        krt_commit();
    }
}
