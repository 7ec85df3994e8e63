// Shares of those who grow under one contract.
#include "growers.h"
#include "growers_paid.h"
#include "rec/name.h"
#include "rec/process.h"
#include "rec/seed_pi.h"
#include "rec/tj.h"
#include "../../runtime/record/company_fixture.h"

using namespace seed;
using document::set_line;

class Growers : public Company
{
protected:
    Growers() { edition = "SEED"; }
    void SetUp() override
    {
        Company::SetUp();
        krt_pws()->screenRCD = rctmp();
    }
    const GrowerPrompts prompts{2, 3, 4, 5, 6, 7, 8};
};

TEST_F(Growers, SharesAreTheWholeAndNoneIsBelowNothing)
{
    const struct {
        const char* typed;
        u16 line;
        const char* become;
    } cases[] = {{"6000\xFF"
                  "5000",
                  2,
                  "5000\xFF"
                  "5000\xFF"
                  "0"},
                 {"3000\xFF"
                  "3000",
                  2,
                  "3000\xFF"
                  "3000\xFF"
                  "4000"},
                 {"4000\xFF"
                  "6000",
                  1,
                  "4000\xFF"
                  "6000"},
                 {"1000\xFF"
                  "5000\xFF"
                  "9000",
                  3,
                  "0\xFF"
                  "5000\xFF"
                  "5000\xFF"
                  "0"},
                 {"12000", 1,
                  "10000\xFF"
                  "0"},
                 {"-5\xFF"
                  "10000",
                  1,
                  "0\xFF"
                  "10000"}};
    for (const auto& c : cases) {
        fdput(nullptr, prompts.share, 0, c.typed);
        spread_shares(prompts.share, c.line);
        EXPECT_EQ(std::string(ctext(fdget(nullptr, prompts.share, 0)).whole()), c.become) << c.typed;
    }
}

TEST_F(Growers, ContractsKeepThemAsTheScreenShowsThem)
{
    MMD* name = rcalc(db, rec::name::file);
    fdput(name, rec::name::id, 1, "GROW1");
    const DMA first = rcwrtd(db, name), second = rcwrtd(db, rcalc(db, rec::name::file));
    namespace po = rec::seed_po;
    const std::vector<GrowerShare> both{{first, 6000, po::f_member | po::f_grower | po::f_deferred},
                                        {second, 4000, po::f_contract_price | po::f_gn}};
    const Record contract(rctmp());
    for (const GrowerSlots& slots : {contract_growers, production_growers}) {
        store_growers(contract, both, slots);
        EXPECT_EQ(growers_on(contract, slots), both);
    }
    show_growers(db, both, prompts);
    EXPECT_EQ(text(nullptr, prompts.name), "GROW1");
    EXPECT_EQ(text(nullptr, prompts.grower, 2), "L");
    EXPECT_EQ(growers_typed(prompts), both);
}

TEST_F(Growers, SharesThatLeaveSomethingToNobodyAreTold)
{
    const auto doubt = [](std::vector<GrowerShare> growers) { return doubt_about_shares(growers); };
    EXPECT_EQ(doubt({{1, 0, 0}}), "") << "who is alone has all of it";
    EXPECT_EQ(doubt({{1, 6000, 0}, {2, 4000, 0}}), "");
    EXPECT_EQ(doubt({{1, 0, 0}, {2, 0, 0}}), "Who gets how much of this crop? Nobody has a share yet.");
    EXPECT_EQ(doubt({{1, 6000, 0}}), "The shares are 60 % together, not 100 %.") << "his landlord is gone";
}
