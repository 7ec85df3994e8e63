// Shares, days and titles of payments to growers.
#include "statement.h"
#include "rec/payreq.h"
#include "rec/seed_po.h"
#include "../../runtime/record/company_fixture.h"

using namespace settleup;
namespace po = rec::seed_po;

class Settlement : public Company
{
protected:
    Settlement() { edition = "SEED"; }
    void SetUp() override
    {
        Company::SetUp();
        contract.reset(rcalc(db, po::file));
        fdput(contract, po::number, 1, "G1");
    }
    void TearDown() override
    {
        contract.reset();
        Company::TearDown();
    }
    void share(u16 line, DMA name, const char* part)
    {
        rlput(contract, po::vendor, line, name);
        fdput(contract, po::share, line, part);
    }
    Record contract;
};

TEST_F(Settlement, PartsAreTheWholeToTheLastCent)
{
    share(1, 1000, "3333");
    share(2, 2000, "3333");
    share(3, 3000, "3334");
    for (const i64 whole : {i64(1), i64(2), i64(100), i64(99999), i64(-7)}) {
        i64 sum = 0;
        for (const DMA name : {DMA(1000), DMA(2000), DMA(3000)})
            sum += parts_of_payee(contract, name, "A TEST")[0].part(whole);
        EXPECT_EQ(sum, whole);
    }
}

TEST_F(Settlement, ContractsSayWhatIsWhose)
{
    share(1, 1000, "");
    ASSERT_EQ(parts_of_payee(contract, 1000, "A TEST").size(), 1u);
    EXPECT_EQ(parts_of_payee(contract, 1000, "A TEST")[0].share(), 10000) << "who is alone has all of it";
    share(2, 2000, "4000");
    EXPECT_TRUE(parts_of_payee(contract, 1000, "A TEST").empty()) << "the first of two without a share";
    EXPECT_TRUE(parts_of_payee(contract, 9000, "A TEST").empty()) << "a stranger";
    share(1, 2000, "6000");
    EXPECT_EQ(parts_of_payee(contract, 2000, "A TEST").size(), 2u) << "as grower, and as owner of the land";
    share(1, 2000, "6001");
    EXPECT_TRUE(parts_of_payee(contract, 2000, "A TEST").empty()) << "more than there is";
}

TEST_F(Settlement, DaysOfPaymentComeEachYear)
{
    const auto day = [](const char* text) { return dttos(text); };
    EXPECT_EQ(day_of_payment("1115", day("12012026")), day("11152027"));
    EXPECT_EQ(day_of_payment("1215", day("12012026")), day("12152026"));
    EXPECT_EQ(day_of_payment("1/15", day("12012026")), day("01152027"));
    for (const char* none : {"", "1301", "0229"})
        EXPECT_EQ(day_of_payment(none, day("12012026")), day("01012027")) << none;
}

TEST_F(Settlement, TitlesBeginWithWhatIsPaid)
{
    EXPECT_EQ(title_for(second_advance, ""), "Second Advance");
    EXPECT_EQ(title_for(second_advance, "Pool of 2026"), "Second Advance, Pool of 2026");
    EXPECT_EQ(title_for(members_settlement, "final settlement, alfalfa"), "final settlement, alfalfa");
}

TEST_F(Settlement, AnAdvanceIsTheWantedFraction)
{
    const Record request(rctmp());
    Payment p{};
    p.dbcur = db;
    p.request = request;
    p.kind = members_settlement;
    EXPECT_EQ(fraction_of(p), 10000);
    p.kind = second_advance;
    EXPECT_EQ(fraction_of(p), 7500) << "when nobody says otherwise";
    fdput(request, rec::payreq::advance, 1, "0.6");
    EXPECT_EQ(fraction_of(p), 6000);
}

TEST(GrowersPaid, ManyNamesLeaveRoomForOtherDoubts)
{
    std::string many = "P201 (Green Acres Farm) 3,276.00";
    while (many.size() < 5000) many += ", P202 (Helen Moore) 2,184.00";
    const std::string few = in_words({{"Never weighed empty: ", "R8016, R8017", ".\rWeigh them."}}),
                      all = in_words({{"No check yet: ", many, ""}, {"Never weighed empty: ", "R8016, R8017", "."}});
    EXPECT_EQ(few, "Never weighed empty: R8016, R8017.\rWeigh them.");
    EXPECT_TRUE(all.ends_with("(Helen Moore) 2,184.00 ...\rNever weighed empty: R8016, R8017.")) << all;
    EXPECT_LE(all.size(), 900u);
}
