// Quantities for scripts, and costs that are corrected behind their documents.
#include <numeric>
#include "rec/doc.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "seedfind.h"
#include "stock_fixture.h"

static std::string replies;
extern "C" {
[[gnu::visibility("default"), gnu::weak]] int priv_ok(u32, int, int) { return 1; }
[[gnu::visibility("default"), gnu::weak]] uchar* query(u32, ctext, u16, u16, uchar* reply, u32 size, ctext)
{
    return cpn(replies.c_str(), reply, int(size));
}
}

class Corrections : public SeedCompany
{
protected:
    void SetUp() override
    {
        SeedCompany::SetUp();
        if (!krt_pws()->Seedfind)
            krt_pws()->Seedfind = static_cast<SeedfindStatic*>(std::calloc(1, sizeof(SeedfindStatic)));
        krt_pws()->G_dbapl = db;
        variety = make_variety("ALFALFA", 'L', "");
        lot = make_lot(variety, "A1", 'L', "50LB");
    }
    SeedMove move(i64 quantity, std::optional<i64> posted = {}, const char* package = "")
    {
        SeedMove one;
        one.seed = {variety, lot};
        one.quantity = quantity;
        one.posted = posted;
        one.measure.package = package;
        EXPECT_TRUE(move_seed(db, one));
        return one;
    }
    i64 cents() const
    {
        const Worth all = worth_of(db, Record(rcred(db, lot)));
        return std::accumulate(all.begin(), all.end(), i64(0));
    }
    DMA entry(std::initializer_list<const char*> amounts, const char* day = "12012026")
    {
        MMD* record = rcalc(db, rec::tj::file);
        fixput<u16>(record, rec::tj::date, dttos(day));
        u16 line = 0;
        for (const char* amount : amounts) fdput(record, rec::tj::amount, ++line, amount);
        return rcwrtd(db, record);
    }
    DMA variety = 0, lot = 0;
};

TEST_F(Corrections, ElementsGrowWithTheLotsCost)
{
    change(lot, [this](MMD* record) {
        put_cost(db, record, 0, UnitPrice(600000));
        put_cost(db, record, 1, UnitPrice(300000));
        put_cost(db, record, 12, UnitPrice(100000));
        put_on_hand(db, record, 100000);
    });
    try_again = true;  // yes
    CorrectLot(lot, 110);
    EXPECT_EQ(told, "Change lot cost to 110.0000");
    EXPECT_EQ(field(lot, rec::lot::cost_0), "660000");
    EXPECT_EQ(field(lot, rec::lot::cost_1), "340000");
    EXPECT_EQ(field(lot, rec::lot::other_costs), "100000");
    EXPECT_EQ(field(lot, rec::lot::unit_cost), "1100000");
    EXPECT_EQ(cents(), 110000);
    replies = "12.5";
    CorrectLot(lot, 7);
    EXPECT_EQ(field(lot, rec::lot::unit_cost), "125000");
    replies = "";
    CorrectLot(lot, 7);
    EXPECT_EQ(field(lot, rec::lot::unit_cost), "125000");
    double cost = 0;
    GetLotCost(db, nullptr, lot, &cost, "U", "50LB");
    EXPECT_EQ(cost, 6250000);
}

TEST_F(Corrections, SoldSeedThatHadAnotherCost)
{
    move(1000000, 10000);
    const SeedMove sold = move(-400000, -4000);
    MMD* record = rcalc(db, rec::seed_si::file);
    rlput(record, rec::seed_si::journal, 1, entry({"-9000", "4000", "-4000", "9000"}));
    rlput(record, rec::seed_si::variety, 1, variety);
    rlput(record, rec::seed_si::lot, 1, lot);
    fdput(record, rec::seed_si::quantity, 1, "40");
    fdput(record, rec::seed_si::cost_line, 1, "2");
    fdput(record, rec::seed_si::stock_line, 1, "3");
    store_seed(record, seed_sold, {&sold, 1});
    const DMA invoice = rcwrtd(db, record);
    CorrectSI(invoice, 1, 15000);
    const Record now(rcred(db, invoice)), posted(rcred(db, rlget(now, rec::seed_si::journal, 1)));
    EXPECT_EQ(text(posted, rec::tj::amount, 2), "6000");
    EXPECT_EQ(text(posted, rec::tj::amount, 3), "-6000");
    EXPECT_FALSE(fixget<u16>(posted, rec::tj::flags) & rec::tj::f_void);
    EXPECT_EQ(cents(), 4000);
    EXPECT_TRUE(take_back_seed(db, seed_on(now, seed_sold)[0]));
    EXPECT_EQ(cents(), 10000);
}

// A lot that was corrected below nothing takes money along when it is sold.
TEST_F(Corrections, SoldSeedThatWasWorthLessThanNothing)
{
    move(1000000, -10000);
    const SeedMove sold = move(-400000);
    MMD* record = rcalc(db, rec::seed_si::file);
    rlput(record, rec::seed_si::journal, 1, entry({"-4000", "4000"}));
    rlput(record, rec::seed_si::variety, 1, variety);
    rlput(record, rec::seed_si::lot, 1, lot);
    fdput(record, rec::seed_si::quantity, 1, "40");
    fdput(record, rec::seed_si::cost_line, 1, "1");
    fdput(record, rec::seed_si::stock_line, 1, "2");
    store_seed(record, seed_sold, {&sold, 1});
    const DMA invoice = rcwrtd(db, record);
    EXPECT_TRUE(add_worth(db, seed_on(Record(rcred(db, invoice)), seed_sold)[0], {5000}));
    const Record now(rcred(db, invoice)), posted(rcred(db, rlget(now, rec::seed_si::journal, 1)));
    EXPECT_EQ(text(posted, rec::tj::amount, 1), "1000");
    EXPECT_EQ(text(posted, rec::tj::amount, 2), "-1000");
    EXPECT_EQ(cents(), -11000);
}

TEST_F(Corrections, ProcessedSeedThatHadAnotherCost)
{
    const SeedMove made = move(100000, 1000);
    MMD* process = rcalc(db, rec::process::file);
    fdput(process, rec::process::number, 1, "77");
    rlput(process, rec::process::out_variety, 1, variety);
    rlput(process, rec::process::out_lot, 1, lot);
    fdput(process, rec::process::out_quantity, 1, "100000");
    store_seed(process, seed_made, {&made, 1});
    const DMA document = rcwrtd(db, process);
    const auto journal = [&](const char* number) {
        MMD* record = rcalc(db, rec::seed_gj::file);
        fdput(record, rec::seed_gj::number, 1, number);
        rlput(record, rec::seed_gj::tj, 1, entry({"1000", "-1000"}));
        rlput(record, rec::seed_gj::variety, 1, variety);
        fdput(record, rec::seed_gj::quantity, 1, "100000");
        fdput(record, rec::seed_gj::entry, 1, "1");
        fdput(record, rec::seed_gj::entry, 2, "2");
        return rcwrtd(db, record);
    };
    CorrectIC(db, journal("78"), 1, 25000);
    EXPECT_EQ(told, "Correct this entry on its own screen.");
    CorrectIC(db, journal("77"), 1, 25000);
    EXPECT_EQ(cents(), 2500);
    EXPECT_EQ(field(document, rec::process::out_cost), "25000");
}

TEST_F(Corrections, ScriptsCountTheSame)
{
    move(1000000, 10000, "50LB:NORTH");
    move(250000, 2500, "25LB:NORTH");
    change(lot, [](MMD* record) { fdput(record, rec::lot::codes, 1, "RJT,STK"); });
    double on_hand, not_for_sale, rejected, expected, committed, consigned;
    VarOhNsRjExCm(variety, &on_hand, &not_for_sale, &rejected, &expected, &committed);
    EXPECT_EQ(on_hand, 125);
    EXPECT_EQ(rejected, 125);
    EXPECT_EQ(not_for_sale, 0) << "it counts once";
    LotNsRjCn(variety, lot, &not_for_sale, &rejected, &consigned);
    EXPECT_EQ(not_for_sale, 125);
    i64 in_units = -1;
    get_inv_consigned(variety, nullptr, nullptr, nullptr, &in_units, nullptr, nullptr, nullptr, nullptr, nullptr, "K");
    EXPECT_EQ(in_units, 566991);
}

TEST_F(Corrections, WhatMovedSinceADayByPlace)
{
    for (const char* package : {"50LB:NORTH", "25LB:NORTH", "50LB:SOUTH"}) {
        const SeedMove sold = move(-100000, {}, package);
        MMD* record = rcalc(db, rec::seed_si::file);
        rlput(record, rec::seed_si::journal, 1, entry({}, "07012026"));
        rlput(record, rec::seed_si::variety, 1, variety);
        rlput(record, rec::seed_si::lot, 1, lot);
        fdput(record, rec::seed_si::quantity, 1, "10");
        store_seed(record, seed_sold, {&sold, 1});
        rcwrtd(db, record);
    }
    const u16 june = dttos("06302026");
    const auto moved = [&](const char* typed, u16 day) {
        uchar package[100];
        cpn(typed, package, 99);
        i64 quantity = -1;
        EXPECT_EQ(cutoff_date(0, day, lot, &quantity, "L", 0, package), 1);
        return quantity;
    };
    EXPECT_EQ(moved("", june), -300000);
    EXPECT_EQ(moved("50 lb", june), -200000);
    EXPECT_EQ(moved(":north", june), -200000);
    EXPECT_EQ(moved("", u16(june + 1)), 0);
    std::string places;
    uchar package[100] = {};
    for (i64 quantity; cutoff_date(1, june, lot, &quantity, "L", 0, package);)
        places += reinterpret_cast<char*>(package) + std::string(" ");
    EXPECT_EQ(places, "25LB:NORTH 50LB:NORTH 50LB:SOUTH ");
    i64 untouched = 5;
    EXPECT_EQ(cutoff_date(0, 0, 0, &untouched, "", 0, nullptr), 0);
    EXPECT_EQ(untouched, 5);
}
