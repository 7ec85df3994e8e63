// A crop and the production contract under which it grows say the same.
#include "seasons.h"
#include "rec/crop.h"
#include "rec/pcontract.h"
#include "../../runtime/record/company_fixture.h"

using namespace seed;
namespace rc = rec::crop;
namespace pc = rec::pcontract;

class Seasons : public Company
{
protected:
    Seasons() { edition = "SEED"; }
    void SetUp() override
    {
        Company::SetUp();
        crop.reset(rcalc(db, rc::file));
        contract.reset(rcalc(db, pc::file));
        fixput<u16>(contract, pc::first_season, 2027);
        fixput<u16>(contract, pc::seasons, 3);
        crop_at = rcwrt(db, crop);
        contract_at = rcwrt(db, contract);
    }
    void TearDown() override
    {
        crop.reset();
        contract.reset();
        Company::TearDown();
    }
    std::string whole(MMD* record, int field) const
    {
        std::string all;
        for (u16 line = 1; line <= fdlin(record, field); ++line)
            all += (line > 1 ? "|" : "") + text(record, field, line);
        return all;
    }
    Record crop, contract;
    DMA crop_at = 0, contract_at = 0;
};

TEST_F(Seasons, WhatWasAgreedBecomesWhatWasSown)
{
    for (u16 line = 1; line <= 3; ++line) {  // counted from the first season
        fdput(contract, pc::acres, line, "40");
        fdput(contract, pc::quantity, line, "24000");
    }
    const std::vector<Season> sown{{2028, 3850, 65000, contract_at}};
    EXPECT_TRUE(follow_crop(contract, crop_at, std::vector<Season>{{2028, 3850, 65000, crop_at}}));
    EXPECT_EQ(whole(contract, pc::season), "2027|2028|2029");
    EXPECT_EQ(whole(contract, pc::acres), "40|38.5|40");
    EXPECT_EQ(text(contract, pc::quantity, 2), "24000") << "as agreed";
    EXPECT_EQ(rlget(contract, pc::crop, 2), crop_at);
    EXPECT_FALSE(follow_crop(contract, crop_at, sown)) << "said twice";

    EXPECT_TRUE(follow_crop(contract, crop_at, {}));
    EXPECT_EQ(rlget(contract, pc::crop, 2), DMA(0));
    EXPECT_EQ(whole(contract, pc::season), "2027|2028|2029") << "agreed seasons stay";
}

TEST_F(Seasons, AnotherCropOfTheSeasonHasALineOfItsOwn)
{
    fdput(contract, pc::unit, 1, "B");  // of 60 pounds
    follow_crop(contract, crop_at, std::vector<Season>{{2027, 1000, 50000}});
    follow_crop(contract, crop_at + 8, std::vector<Season>{{2027, 500, 40000}});
    EXPECT_EQ(whole(contract, pc::acres), "10|5");
    EXPECT_EQ(whole(contract, pc::quantity), "83.3333|33.3333");
    EXPECT_EQ(agreed_in(contract, 2).unit, 'B') << "as the first";
}

TEST_F(Seasons, ACropLearnsWhatItLacksAndKeepsTheRest)
{
    follow_crop(contract, crop_at, std::vector<Season>{{2027, 1000, 50000}, {2028, 2000, 50000}, {2031, 300, 50000}});
    fdput(crop, rc::season, 1, "2027");
    fdput(crop, rc::acres, 1, "900");
    rlput(crop, rc::contract, 1, contract_at);
    fdput(crop, rc::acres, 2, "2000");
    rlput(crop, rc::contract, 2, contract_at);  // without its season
    EXPECT_TRUE(learn_seasons(crop, crop_at, contract));
    EXPECT_EQ(whole(crop, rc::season), "2027|2028") << "2031 is beyond the contract";
    EXPECT_EQ(whole(crop, rc::acres), "900|2000");
    EXPECT_FALSE(learn_seasons(crop, crop_at, contract)) << "or it grows with each showing";
}
