// Fields that a customer's own screen adds to a record.
#include "../runtime/record/company_fixture.h"
#include "../document/named.h"
#include "rec/ar.h"
#include "rec/inv.h"
#include "tailorkit.h"

// A customer on his screen, whose further fields stand under fixed numbers.
class TornelCustomer : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        krt_pws()->screenRCD = rctmp();
        krt_pws()->G_dbapl = db;
        // The record is only in memory, and the tests fill it as they need. The block reaches the
        // code through ars, cast as customer_on_screen casts it back.
        customer.role = rcalc(db, rec::ar::file);
        krt_pws()->ars = reinterpret_cast<custledger_static*>(&customer);
        MMD* item = rcalc(db, rec::inv::file);
        fdput(item, rec::inv::number, 1, "CATEGORYBULBS");
        // Written to the file, because the list of categories holds addresses and the display
        // reads the item's number from there.
        bulbs = rcwrtd(db, item);
        krt_commit();
    }
    void TearDown() override
    {
        // The block is taken away before its record is freed, so that nothing can reach the freed
        // record through it.
        krt_pws()->ars = nullptr;
        fremod(customer.role);
        Company::TearDown();
    }
    document::named_static customer{};
    DMA bulbs = 0;
};

TEST_F(TornelCustomer, FurtherFieldsAndCategoriesStandOnTheScreen)
{
    fdput(customer.role, 33, 1, "Tuesdays");
    fdput(nullptr, 107, 1, "typed before");
    rlput(customer.role, 12, 1, bulbs);
    tailorkit::display_tornel();
    EXPECT_EQ(document::text_in(nullptr, 108), "Tuesdays");
    EXPECT_EQ(document::text_in(nullptr, 107), "typed before");  // an empty field leaves its prompt alone
    EXPECT_EQ(document::text_in(nullptr, 33), "CATEGORYBULBS");
    EXPECT_EQ(rlget(nullptr, 33, 1), bulbs);
}

// Prompt 108 is never filled here, so field 33 has to survive, while field 32 takes "North" from
// prompt 107.
TEST_F(TornelCustomer, AnEmptiedPromptKeepsWhatIsOnFile)
{
    fdput(customer.role, 33, 1, "Tuesdays");
    fdput(nullptr, 107, 1, "North");
    document::set_link(33, 1, "CATEGORYBULBS", bulbs);
    tailorkit::bldar_tornel();
    EXPECT_EQ(document::text_in(customer.role, 32), "North");
    EXPECT_EQ(document::text_in(customer.role, 33), "Tuesdays");
    EXPECT_EQ(rlget(customer.role, 12, 1), bulbs);
}

// Fall stands second on file and first on the screen. If levels stayed with their lines, it would
// end up with the "A" of bulbs.
TEST_F(TornelCustomer, WhatIsLeftOfHisCategoriesKeepsItsLevel)
{
    MMD* item = rcalc(db, rec::inv::file);
    fdput(item, rec::inv::number, 1, "CATEGORYFALL");
    const DMA fall = rcwrtd(db, item);
    krt_commit();
    rlput(customer.role, 12, 1, bulbs);
    rlput(customer.role, 12, 2, fall);
    fdput(customer.role, 15, 1, "A");
    fdput(customer.role, 15, 2, "B");
    document::set_link(33, 1, "CATEGORYFALL", fall);
    tailorkit::bldar_tornel();
    EXPECT_EQ(rllin(customer.role, 12), 1);
    EXPECT_EQ(rlget(customer.role, 12, 1), fall);
    EXPECT_EQ(document::text_in(customer.role, 15), "B");
}
