// What the lines of a document do to lots and varieties when it is filed, filed again, void and back.
#include "../../runtime/seedfind/stock_fixture.h"
#include "seed_lines.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"

using namespace seed;

static const SeedSlots& bought = seed_bought;

class SeedLines : public SeedCompany
{
protected:
    void SetUp() override
    {
        SeedCompany::SetUp();
        variety = make_variety("ALFALFA", 'L', "");
        lot = make_lot(variety, "A1", 'L', "50LB");
        invoice = rcalc(db, rec::seed_pi::file);
        rcwrt(db, invoice);
    }
    void TearDown() override
    {
        fremod(invoice);
        SeedCompany::TearDown();
    }
    SeedMove line(const char* quantity, i64 cents, const char* package = "")
    {
        const u16 n = u16(rllin(invoice, bought.variety) + 1);
        rlput(invoice, bought.variety, n, variety);
        rlput(invoice, bought.lot, n, lot);
        fdput(invoice, bought.quantity, n, quantity);
        fdput(invoice, bought.unit, n, "L");
        fdput(invoice, bought.package, n, package);
        SeedMove move;
        move.seed = {variety, lot};
        move.quantity = fixed_point(quantity, 4);
        move.measure = {'L', package};
        move.posted = cents;
        return move;
    }
    void empty()
    {
        for (const u16 relation : {bought.variety, bought.lot})
            while (rllin(invoice, relation)) rldel(invoice, relation, 1);
        for (const int field : {bought.quantity, bought.unit, bought.package}) fdput(invoice, field, 0, "");
    }
    void file(std::vector<SeedMove> now)
    {
        ASSERT_TRUE(exchange_seed(db, before, now)) << told;
        store_seed(invoice, bought, now);
        rcwrt(db, invoice);
        before = seed_on(invoice, bought);
    }
    i64 on_hand() const { return fixget<i64>(Record(rcred(db, lot)), rec::lot::on_hand); }
    std::string cost() const { return field(lot, rec::lot::unit_cost); }
    std::vector<SeedMove> before;
    DMA variety = 0, lot = 0;
    MMD* invoice = nullptr;
};

TEST_F(SeedLines, FiledAgainOnlyTheDifferenceMoves)
{
    file({line("100", 10000), line("50.5", 6060, "25LB:NORTH")});
    EXPECT_EQ(on_hand(), 1505000);
    SeedMove sold;
    sold.seed = {variety, lot};
    sold.quantity = -500000;
    ASSERT_TRUE(move_seed(db, sold));
    const std::string was = cost();
    empty();
    file({line("50.5", 6060, "25LB:NORTH"), line("100", 10000)});
    EXPECT_EQ(cost(), was) << "turned round, they are the same";
    empty();
    file({line("100", 20000)});
    EXPECT_EQ(on_hand(), 500000);
    ASSERT_TRUE(take_back_all(db, before));
    EXPECT_EQ(on_hand(), -500000);
    ASSERT_TRUE(repeat_all(db, before));
    ASSERT_TRUE(take_back_seed(db, sold));
    EXPECT_EQ(on_hand(), 1000000);
    EXPECT_EQ(cost(), "20000");
}

TEST_F(SeedLines, WhatIsWorthMoreWithoutAnyQuantityGoesBack)
{
    file({line("10", 1000)});
    empty();
    file({line("10", 1000), line("0", -300)});
    EXPECT_EQ(worth_of(db, Record(rcred(db, lot)))[0], 700);
    EXPECT_EQ(on_hand(), 100000);
    ASSERT_TRUE(take_back_all(db, before));
    EXPECT_EQ(worth_of(db, Record(rcred(db, lot)))[0], 0);
}

TEST_F(SeedLines, WhatOthersDeletedOrMovedMeanwhileIsNotFiled)
{
    const DMA other = make_variety("CLOVER", 'L', ""), name = make_variety("LUCERNE", 'L', "");
    change(name, [this](MMD* record) { rlput(record, rec::variety::master, 1, variety); });
    std::vector<SeedMove> now{line("10", 1000)};
    now[0].seed.variety = name;
    EXPECT_TRUE(exchange_seed(db, {}, now)) << told;
    now[0].seed.variety = other;
    EXPECT_FALSE(exchange_seed(db, {}, now));
    EXPECT_EQ(told, "Lot A1 is not of CLOVER any more. Nothing was filed.");
    rcdel(db, rcredl(db, lot));
    now[0].seed.variety = variety;
    EXPECT_FALSE(exchange_seed(db, {}, now));
    EXPECT_EQ(told, "A lot of ALFALFA was deleted meanwhile. Nothing was filed.");
    now[0].done = {100000, {1000}};
    const std::vector<SeedMove> filed = now;
    now[0].posted = 2000;
    now[0].quantity *= 3;
    EXPECT_TRUE(exchange_seed(db, filed, now)) << "what is on file can still be corrected";
    EXPECT_EQ(now[0].done.quantity, 300000);
    EXPECT_EQ(now[0].done.worth[0], 2000) << "as much as is posted";
}

TEST_F(SeedLines, ImportedLinesDidWhatTheySay)
{
    change(lot, [this](MMD* record) {
        put_cost(db, record, 0, UnitPrice(10000));
        put_on_hand(db, record, 1000000);
    });
    line("40", 0);
    fdput(invoice, bought.cost, 1, "10000");
    before = seed_on(invoice, bought);
    ASSERT_TRUE(take_back_all(db, before));
    EXPECT_EQ(on_hand(), 600000);
    EXPECT_EQ(worth_of(db, Record(rcred(db, lot)))[0], 6000);
}

TEST_F(SeedLines, HistoryNamesEachDocumentOnce)
{
    const DMA document = invoice->MMD_RCD->RCD_mlDMA, other = variety;
    EXPECT_TRUE(in_history(db, lot, document, dttos("12012026"), "DO/17", true));
    EXPECT_TRUE(in_history(db, lot, other, dttos("12022026"), "DO/18", true));
    EXPECT_TRUE(in_history(db, lot, document, dttos("12032026"), "DO/17", true));
    EXPECT_EQ(field(lot, rec::lot::history_date), "12032026");
    EXPECT_EQ(field(lot, rec::lot::history_text, 3), "");
    EXPECT_TRUE(in_history(db, lot, document, 0, "", false));
    EXPECT_EQ(field(lot, rec::lot::history_text), "DO/18");
    EXPECT_EQ(rlget(Record(rcred(db, lot)), rec::lot::history, 1), other);
}
