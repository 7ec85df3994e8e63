// Which price a customer pays for seed.
#include "../../runtime/seedfind/stock_fixture.h"
#include "rec/lot.h"
#include "rec/seed_so.h"
#include "rec/variety.h"
#include "sold_seed.h"

using namespace seed;

static void put_lines(MMD* record, int field, std::initializer_list<const char*> lines)
{
    std::string text;
    for (const char* const line : lines) text += '\xFF' + std::string(line);
    fdput(record, field, 0, text.c_str() + 1);
}

class SoldSeed : public SeedCompany
{
protected:
    i64 price(DMA variety, DMA lot, const char* level, i64 pieces)
    {
        return price_of(db, {variety, lot}, level, pieces * 10000, {}).price;
    }
};

TEST_F(SoldSeed, PricesFollowLevelAndQuantityAndTheLotsOwnComeFirst)
{
    const DMA variety = make_variety("ALFALFA", 'L', "50LB"), plain = make_lot(variety, "A1", 'L', "50LB"),
              old = make_lot(variety, "A2", 'L', "50LB");
    change(variety, [](MMD* record) {
        put_lines(record, rec::variety::price, {"100", "90", "120"});
        put_lines(record, rec::variety::price_level, {"D", "D", "R"});
        put_lines(record, rec::variety::price_break, {"", "20", ""});
    });
    change(old, [](MMD* record) { fdput(record, rec::lot::price, 1, "50"); });
    const DMA substitute = make_variety("GREEN", 'L', "50LB");
    change(substitute, [variety](MMD* record) {
        rlput(record, rec::variety::master, 1, variety);
        fdput(record, rec::variety::price, 1, "7");  // as it was filed last
    });
    EXPECT_EQ(price(substitute, 0, "R", 1), 120);
    const struct {
        DMA lot;
        const char* level;
        i64 pieces, price;
    } cases[] = {{0, "D", 1, 100},     {0, "D", 20, 90},      {plain, "D", 19, 100}, {0, "R", 50, 120},
                 {plain, "X", 1, 100}, {0, "DEALER", 20, 90}, {old, "D", 1, 50},     {old, "R", 99, 50}};
    for (const auto& c : cases) EXPECT_EQ(price(variety, c.lot, c.level, c.pieces), c.price) << c.level << c.pieces;
    const DMA named = make_variety("RED", 'L', "50LB");
    change(named, [](MMD* record) {
        put_lines(record, rec::variety::price, {"150", "190"});
        put_lines(record, rec::variety::price_level, {"RESELL", "RETAIL"});
    });
    EXPECT_EQ(price(named, 0, "RETAIL", 1), 190) << "both begin alike";
}

TEST_F(SoldSeed, APriceOfHisLevelCountsBeforeThatForEverybody)
{
    const DMA variety = make_variety("ALFALFA", 'L', "50LB");
    change(variety, [](MMD* record) {
        put_lines(record, rec::variety::price, {"100", "80", "70", "75"});
        put_lines(record, rec::variety::price_level, {"", "D", "", "D"});
        put_lines(record, rec::variety::price_break, {"", "", "20", "20"});
    });
    EXPECT_EQ(price(variety, 0, "D", 1), 80);
    EXPECT_EQ(price(variety, 0, "R", 1), 100);
    EXPECT_EQ(price(variety, 0, "D", 20), 75);
    EXPECT_EQ(price(variety, 0, "R", 20), 70);

    change(variety, [](MMD* record) {
        put_lines(record, rec::variety::price, {"150", "180", "140"});
        put_lines(record, rec::variety::price_level, {"D", "", ""});
        put_lines(record, rec::variety::price_break, {"", "10", "50"});
    });
    EXPECT_EQ(price(variety, 0, "D", 10), 150) << "more of it is no dearer for him";
    EXPECT_EQ(price(variety, 0, "D", 50), 140);
    EXPECT_EQ(price(variety, 0, "R", 10), 180);
}

TEST_F(SoldSeed, SmallBagsHaveAPriceOfTheirOwn)
{
    const DMA variety = make_variety("ALFALFA", 'L', "50LB");
    change(variety, [](MMD* record) {
        put_lines(record, rec::variety::price, {"175", "90", "170", "85"});
        put_lines(record, rec::variety::price_unit, {"50LB", "25LB", "50LB", "25LB"});
        put_lines(record, rec::variety::price_break, {"", "", "10", "30"});
    });
    const struct {
        i64 quantity;
        Measure in;
        i64 price;
    } cases[] = {{1, {'U', "50LB"}, 175}, {10, {'U', "50LB"}, 170}, {1, {'U', "25LB"}, 90},
                 {20, {'U', "25LB"}, 90}, {30, {'U', "25LB"}, 85},  {1, {'L'}, 175}};
    for (const auto& c : cases)
        EXPECT_EQ(price_of(db, {variety}, "D", c.quantity * 10000, c.in).price, c.price) << c.quantity << c.in.package;
}

TEST_F(SoldSeed, ALotsPricesAndTheirBeginningsCountInItsOwnUnit)
{
    const DMA variety = make_variety("ALFALFA", 'L', "50LB"), lot = make_lot(variety, "A1", 'U', "50LB");
    change(lot, [](MMD* record) {
        put_lines(record, rec::lot::price, {"1800000", "1700000"});
        put_lines(record, rec::lot::price_break, {"", "10"});
    });
    const struct {
        i64 quantity;
        Measure in;
        i64 price;
    } cases[] = {{9, {'U'}, 1800000}, {10, {'U'}, 1700000}, {499, {'L'}, 1800000}, {500, {'L'}, 1700000}};
    for (const auto& c : cases) {
        const SeedPrice found = price_of(db, {variety, lot}, "D", c.quantity * 10000, c.in);
        EXPECT_EQ(found.price, c.price) << c.quantity;
        EXPECT_EQ(found.in.unit, 'U');
    }
}

TEST_F(SoldSeed, ASubLotSharesTheLevelsOfItsMaster)
{
    const DMA variety = make_variety("ALFALFA", 'L', "50LB"), lot = make_lot(variety, "A1", 'L', "50LB"),
              part = make_lot(variety, "A1S", 'L', "50LB");
    change(lot, [](MMD* record) {
        put_lines(record, rec::lot::price, {"100", "120"});
        put_lines(record, rec::lot::price_level, {"D", "R"});
    });
    change(part, [lot](MMD* record) {
        rlput(record, rec::lot::master, 1, lot);
        put_lines(record, rec::lot::price, {"100", "130"});
    });
    EXPECT_EQ(price(variety, part, "D", 1), 100);
    EXPECT_EQ(price(variety, part, "R", 1), 130);
}

TEST_F(SoldSeed, WhereNoPriceOfALotIsForHimItsMasterAndVarietySayOne)
{
    const DMA variety = make_variety("ALFALFA", 'L', "50LB"), lot = make_lot(variety, "A1", 'L', "50LB"),
              part = make_lot(variety, "A1S", 'L', "50LB");
    change(variety, [](MMD* record) { fdput(record, rec::variety::price, 1, "380"); });
    change(lot, [](MMD* record) {
        put_lines(record, rec::lot::price, {"300"});
        put_lines(record, rec::lot::price_level, {"R"});
    });
    change(part, [lot](MMD* record) {
        rlput(record, rec::lot::master, 1, lot);
        put_lines(record, rec::lot::price, {"250"});
        put_lines(record, rec::lot::price_break, {"500"});
    });
    EXPECT_EQ(price(variety, part, "R", 500), 250);
    EXPECT_EQ(price(variety, part, "R", 50), 300);
    EXPECT_EQ(price(variety, part, "D", 50), 380);
}

TEST_F(SoldSeed, TheVarietysPriceIsForItsOwnBags)
{
    const DMA variety = make_variety("ALFALFA", 'L', "50LB"), lot = make_lot(variety, "A1", 'U', "25LB");
    change(variety, [](MMD* record) {
        fdput(record, rec::variety::price, 1, "1900000");
        fdput(record, rec::variety::price_unit, 1, "U");
    });
    const Seed seed{variety, lot};
    const SeedPrice usual = price_of(db, seed, "D", 10000, {'U'});
    EXPECT_EQ(cost_in(seed, usual.price, usual.in, {'U'}), 950000);
}

TEST_F(SoldSeed, LinesFollowALotThatMovedWhileTheyWereTyped)
{
    const DMA variety = make_variety("ALFALFA", 'L', ""), other = make_variety("CLOVER", 'L', ""),
              name = make_variety("LUCERNE", 'L', ""), lot = make_lot(variety, "A1", 'L', "50LB");
    change(name, [variety](MMD* record) { rlput(record, rec::variety::master, 1, variety); });
    const Record order(rcalc(db, rec::seed_so::file));
    const DMA typed[][2] = {{other, lot}, {name, lot}, {other, 0}};
    for (u16 line = 1; line <= 3; ++line) {
        rlput(order, rec::seed_so::variety, line, typed[line - 1][0]);
        rlput(order, rec::seed_so::lot, line, typed[line - 1][1]);
        fdput(order, rec::seed_so::description, line, words_for(db, {typed[line - 1][0], 0}).c_str());
    }
    follow_lots(db, order, rec::seed_so::variety, rec::seed_so::lot);
    const DMA filed[] = {variety, name, other};
    for (u16 line = 1; line <= 3; ++line) {
        EXPECT_EQ(rlget(order, rec::seed_so::variety, line), filed[line - 1]);
        EXPECT_EQ(document::text_in(order, rec::seed_so::description, line), words_for(db, {filed[line - 1], 0}));
    }
}
