// What goods cost when they leave, come back or are missing.
#include "../runtime/record/company_fixture.h"
#include "items.h"
#include <random>

class Stock : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        PWS* pws = krt_pws();
        if (!pws->gets) pws->gets = static_cast<get_static*>(std::calloc(1, sizeof(get_static)));
        pws->G_dbapl = db;
        item = make("WIDGET");
    }
    DMA make(const char* number, u16 flags = 0)
    {
        MMD* record = rcalc(db, rec::inv::file);
        fdput(record, rec::inv::number, 1, number);
        fixput<u16>(record, rec::inv::flags, flags);
        return rcwrtd(db, record);
    }
    i64 move(i64 quantity, i64 cost, u16 flag = 0, DMA lot = 0, DMA location = 0)
    {
        DMA address = item, serial = 0;
        i64 change = quantity * 10000;
        EXPECT_EQ(
            invmod(flag, &address, &serial, &lot, &location, &change, nullptr, nullptr, &cost, nullptr, nullptr, 0),
            item);
        return cost;
    }
    // A document that moved the goods is corrected or ends.
    void take_back(i64 quantity, i64 cost) { move(-quantity, cost, STOCK_TAKEN_BACK); }
    DMA kit_of(DMA part, const char* quantity)
    {
        const DMA kit = make("KIT", rec::inv::f_no_stock);
        Record record(rcredl(db, kit));
        rlput(record, rec::inv::part, 1, part);
        fdput(record, rec::inv::part_quantity, 1, quantity);
        rcwrtd(db, record.release());
        return kit;
    }
    std::string stock() const
    {
        const Record record(rcred(db, item));
        std::string text;
        for (u16 line = 1; line <= fdlin(record, rec::inv::stock_quantity); ++line)
            text += std::to_string(stock_quantity(record, line) / 10000) + "@" +
                    reinterpret_cast<const char*>(sltob(sbtol(fdget(record, rec::inv::stock_cost, line)))) + " ";
        return text;
    }
    i64 worth() const
    {
        const Record record(rcred(db, item));
        i64 sum = 0;
        for (u16 line = 1; line <= fdlin(record, rec::inv::stock_quantity); ++line)
            sum += stock_quantity(record, line) * s8btd(fdget(record, rec::inv::stock_cost, line));
        return sum / 10000;
    }
    DMA item = 0;
};

TEST_F(Stock, IssuesTakeTheOldestFirstAndAnswerTheirCost)
{
    move(5, 400);
    move(5, 600);
    EXPECT_EQ(stock(), "5@400 5@600 ");
    EXPECT_EQ(move(-7, 0), 457);
    EXPECT_EQ(stock(), "3@600 ");
}

TEST_F(Stock, LastFirstAndShortages)
{
    move(5, 400);
    move(5, 600);
    EXPECT_EQ(move(-7, 0, rec::inv::f_last_first), 543);
    EXPECT_EQ(stock(), "3@400 ");
    move(-5, 0);
    EXPECT_EQ(stock(), "-2@400 ");
    move(2, 400);
    EXPECT_EQ(stock(), "");
}

TEST_F(Stock, MissingGoodsStandAtTheCostThatIsPosted)
{
    Record record(rcredl(db, item));
    fixput<i64>(record, rec::inv::cost, 500);
    rcwrtd(db, record.release());
    move(2, 100);
    EXPECT_EQ(move(-4, 0), 300);
    EXPECT_EQ(stock(), "-2@500 ");
}

TEST_F(Stock, WhatIsSoldForYearsAndNeverBoughtStaysShort)
{
    Record record(rcredl(db, item));
    fixput<i64>(record, rec::inv::cost, 400);
    rcwrtd(db, record.release());
    for (int sale = 0; sale < 1000; ++sale) EXPECT_EQ(move(-1, 0), 400);
    EXPECT_EQ(worth(), -1000 * 400);
    EXPECT_LE(fdlin(Record(rcred(db, item)), rec::inv::stock_quantity), 200);
    take_back(-1000, 400);
    EXPECT_EQ(stock(), "");
}

TEST_F(Stock, SharedCost)
{
    Record record(rcredl(db, item));
    fixput<u16>(record, rec::inv::flags, rec::inv::f_average);
    rcwrtd(db, record.release());
    move(10, 100);
    move(10, 300);
    EXPECT_EQ(stock(), "10@200 10@200 ");
    EXPECT_EQ(move(-5, 0), 200);
}

TEST_F(Stock, APurchaseTakenBackLeavesTheAverageAsItWas)
{
    item = make("BOLTS", rec::inv::f_average);
    move(1000, 1200);
    move(1000, 2000);
    EXPECT_EQ(stock(), "1000@1600 1000@1600 ");
    take_back(1000, 2000);
    EXPECT_EQ(stock(), "1000@1200 ");
    EXPECT_EQ(move(-100, 0), 1200);
    take_back(-100, 1200);
    EXPECT_EQ(stock(), "1000@1200 ") << "sales leave it alone";
}

TEST_F(Stock, WhatIsTakenBackIsWhatTheDocumentMoved)
{
    move(5, 400);
    move(5, 600);
    move(5, 500);
    take_back(5, 600);
    EXPECT_EQ(stock(), "5@400 5@500 ") << "a purchase: its own goods, not the newest";
    EXPECT_EQ(move(-7, 0), 429);
    take_back(-7, 429);
    EXPECT_EQ(stock(), "7@429 3@500 ") << "a sale: at what they left at, to leave first again";
    EXPECT_EQ(move(-7, 0), 429);
    move(-5, 0);
    take_back(-5, 500);
    EXPECT_EQ(stock(), "3@500 ") << "what was never there does not come back";
}

TEST_F(Stock, ItsWorthIsWhatWasPosted)
{
    move(5, 400);
    move(30, 800);
    i64 posted = 5 * 400 + 30 * 800;
    posted -= 6 * move(-6, 0);
    take_back(5, 400);  // bought by mistake, and gone already
    posted -= 5 * 400;
    EXPECT_NEAR(double(worth()), double(posted), 30);
    const i64 cost = move(-40, 0);  // more than there are
    posted -= 40 * cost;
    move(20, 1000);
    posted += 20 * 1000;
    EXPECT_NEAR(double(worth()), double(posted), 60);
    take_back(-40, cost);
    EXPECT_NEAR(double(worth()), double(posted + 40 * cost), 90);
}

TEST_F(Stock, PartsThatAreMissingComeBackAtWhatWasPosted)
{
    Record record(rcredl(db, item));
    fixput<i64>(record, rec::inv::cost, 700);
    rcwrtd(db, record.release());
    move(-8, 0);
    record.reset(rcredl(db, item));
    fixput<i64>(record, rec::inv::cost, 500);
    rcwrtd(db, record.release());
    const DMA part = std::exchange(item, kit_of(item, "10000"));
    EXPECT_EQ(move(3, 0), 700);
    item = part;
    EXPECT_EQ(stock(), "-5@700 ");
}

// A vendor takes three back and gives nothing for them; that is void, and three are sold.
TEST_F(Stock, GoodsThatLeftForNothingComeBackForNothing)
{
    Record record(rcredl(db, item));
    fixput<i64>(record, rec::inv::cost, 650);
    rcwrtd(db, record.release());
    move(12, 600);
    take_back(3, 0);
    EXPECT_EQ(stock(), "9@800 ");
    take_back(-3, 0);
    EXPECT_EQ(stock(), "12@600 ");
    EXPECT_EQ(move(-3, 0), 600);
}

TEST_F(Stock, GoodsThatWereGivenAwayLeaveForNothing)
{
    Record record(rcredl(db, item));
    fixput<i64>(record, rec::inv::cost, 650);
    rcwrtd(db, record.release());
    take_back(-3, 0);
    EXPECT_EQ(move(-2, 0), 0) << "the account has nothing to give for them";
    move(4, 600);
    EXPECT_EQ(move(-3, 0), 400);
}

TEST_F(Stock, WhatLeavesAtTheItemsOwnCostLeavesTheRestWorthTheDifference)
{
    Record record(rcredl(db, item));
    fixput<u16>(record, rec::inv::flags, rec::inv::f_unit_cost);
    fixput<i64>(record, rec::inv::cost, 500);
    rcwrtd(db, record.release());
    move(11, 600);
    EXPECT_EQ(move(-1, 0), 500);
    EXPECT_EQ(stock(), "10@610 ");
}

// Documents post whole cents.
static i64 cents(i64 worth) { return (worth + 50) / 100; }

TEST_F(Stock, RoundedCostsDoNotAddUp)
{
    for (const u16 flags : {u16(0), u16(rec::inv::f_average)}) {
        item = make("BOLTS", flags);
        i64 posted = 0;
        for (i64 cost = 1234; cost < 1254; ++cost) {
            move(7, cost);
            posted += cents(7 * cost) - cents(3 * move(-3, 0));
            EXPECT_LT(std::abs(worth() - 100 * posted), 100) << flags;
        }
        while (worth() > 0) posted -= cents(move(-1, 0));
        EXPECT_LE(std::abs(posted), 1) << "one by one they leave nothing behind";
    }
}

// A vendor's bill and a sale with a markup say what a set costs: its parts share that.
TEST_F(Stock, TheWorthOfAKitIsWhatIsPostedForIt)
{
    const DMA hammer = make("HAMMER"), nails = make("NAILS"), kit = make("KIT", rec::inv::f_no_stock);
    Record record(rcredl(db, kit));
    for (u16 n = 1; const DMA part : {hammer, nails}) {
        rlput(record, rec::inv::part, n, part);
        fdput(record, rec::inv::part_quantity, n++, "10000");
    }
    fdput(record, rec::inv::markup, 1, "*50");
    rcwrtd(db, record.release());
    const auto worth_of = [this](DMA part) {
        item = part;
        return cents(worth());
    };
    for (const DMA part : {hammer, nails}) {
        item = part;
        move(10, part == hammer ? 60000 : 20000);
    }
    DMA sold = kit, none = 0;
    std::vector<Moved> moved;
    i64 change = 20000, cost = 100000;
    move_stock(0, &sold, &none, &none, &none, &change, &cost, nullptr, 0, 2000, moved);
    EXPECT_EQ(worth_of(hammer), 6000 + 1500) << "bought for 10.00 each";
    EXPECT_EQ(worth_of(nails), 2000 + 500);
    item = kit;
    move(-2, 100000, STOCK_TAKEN_BACK);
    EXPECT_EQ(worth_of(hammer), 6000);

    record.reset(rcredl(db, kit));
    fixput<u16>(record, rec::inv::flags, rec::inv::f_no_stock | rec::inv::f_markup);
    rcwrtd(db, record.release());
    item = kit;
    EXPECT_EQ(move(-1, 0), 120000);
    EXPECT_EQ(worth_of(hammer), 6000 - 900);
    EXPECT_EQ(worth_of(nails), 2000 - 300);
    item = kit;
    take_back(-1, 120000);
    EXPECT_EQ(worth_of(hammer), 6000);
    EXPECT_EQ(worth_of(nails), 2000);
}

TEST_F(Stock, WhatLeftWithAMarkupComesBackAtItsCost)
{
    Record record(rcredl(db, item));
    fixput<u16>(record, rec::inv::flags, rec::inv::f_markup);
    for (const char* const rule : {"*30", "/200", "100"}) {
        fdput(record, rec::inv::markup, 1, rule);
        rcwrtd(db, record.release());
        if (stock().empty()) move(10, 60000);
        const i64 posted = move(-2, 0);
        EXPECT_GT(posted, 60000) << rule;
        take_back(-2, posted);
        EXPECT_EQ(stock(), "2@60000 8@60000 ") << rule << ", to leave at the same again";
        record.reset(rcredl(db, item));
    }
}

TEST_F(Stock, WhatNobodyIsLeftToTakeWaitsForTheNextGoods)
{
    Record record(rcredl(db, item));
    fixput<u16>(record, rec::inv::flags, rec::inv::f_unit_cost);
    fixput<i64>(record, rec::inv::cost, 50000);
    rcwrtd(db, record.release());
    move(1, 60000);
    EXPECT_EQ(move(-1, 0), 50000);
    EXPECT_EQ(stock(), "");
    move(10, 60000);
    EXPECT_EQ(stock(), "10@61000 ") << "a dollar is still on the account";
}

// Four dollars had stayed on the account of an empty shelf, and two were sold that weren't there.
TEST_F(Stock, WhatOthersLeftBehindIsNoWorthOfTheNextGoods)
{
    Record record(rcredl(db, item));
    fixput<i64>(record, rec::inv::cost, 50000);
    fixput<i64>(record, rec::inv::rest, 400 * 1000000);
    rcwrtd(db, record.release());
    DMA none = 0;
    i64 cost_of_sales = 0;
    for (i64 change : {-20000, 100000}) {
        std::vector<Moved> moved;
        i64 cost = 60000;
        move_stock(0, &item, &none, &none, &none, &change, &cost, nullptr, 0, {}, moved);
        cost_of_sales += moved[0].cost_of_sales;
    }
    EXPECT_EQ(stock(), "8@60000 ");
    EXPECT_EQ(cost_of_sales, 400 + 2 * 100) << "those two have cost a dollar more";
}

TEST_F(Stock, WhatThousandsOfPiecesAreRoundedByStaysInTheirWorth)
{
    move(150000, 123);
    move(100000, 137);
    EXPECT_EQ(move(-200000, 0), 127);
    EXPECT_EQ(worth(), 150000 * 123 + 100000 * 137 - 200000 * 127);
}

TEST_F(Stock, AKitMovesItsParts)
{
    const DMA part = item;
    move(10, 100);
    const DMA kit = kit_of(part, "15000");
    item = kit;
    move(-2, 0);
    item = part;
    EXPECT_EQ(stock(), "7@100 ");
    item = kit;
    move(2, 0);
    item = part;
    EXPECT_EQ(stock().substr(0, 2), "10");
}

TEST_F(Stock, ComputingOnlyChangesNothing)
{
    move(5, 400);
    {
        const WithBits compute(krt_pws()->G_1control, GC1_COST_ONLY);
        DMA address = item, location = 0;
        i64 change = -20000, cost = 0;
        EXPECT_EQ(
            invmod(0, &address, nullptr, nullptr, &location, &change, nullptr, nullptr, &cost, nullptr, nullptr, 0),
            0u);
        EXPECT_EQ(cost, 400);
    }
    EXPECT_EQ(stock(), "5@400 ");
}

TEST_F(Stock, AKitCostsWhatItsPartsCost)
{
    const DMA part = item;
    move(2, 100);
    move(10, 300);
    const DMA kit = item = kit_of(part, "20000");
    for (const i64 quantity : {-1, 1}) {
        const WithBits compute(krt_pws()->G_1control, GC1_COST_ONLY);
        DMA address = kit, location = 0;
        i64 change = quantity * 10000, cost = 0;
        invmod(0, &address, nullptr, nullptr, &location, &change, nullptr, nullptr, &cost, nullptr, nullptr, 0);
        EXPECT_EQ(cost, 200) << "when only asked";
    }
    EXPECT_EQ(move(-1, 0), 200);
    EXPECT_EQ(move(-1, 0), 600) << "not what the one before it cost";
    EXPECT_EQ(move(3, 50), 600) << "a received one, too";
    item = part;
    EXPECT_EQ(stock(), "14@300 ");

    item = kit;
    take_back(-1, 200);
    item = part;
    EXPECT_EQ(stock(), "2@100 14@300 ") << "its parts come back at what it left at";
}

// A customer returns a set while its parts stand there for nothing: what is posted for it is what they gain.
TEST_F(Stock, TheSamePartTwiceInAKitThatIsBoughtSharesItsPriceOnce)
{
    const DMA part = item;
    move(10, 100);
    DMA kit = kit_of(part, "10000"), none = 0;
    Record record(rcredl(db, kit));
    rlput(record, rec::inv::part, 2, part);
    fdput(record, rec::inv::part_quantity, 2, "10000");
    rcwrtd(db, record.release());
    std::vector<Moved> moved;
    i64 change = 20000, cost = 100000;
    move_stock(0, &kit, &none, &none, &none, &change, &cost, nullptr, 0, 2000, moved);
    item = part;
    EXPECT_EQ(stock(), "4@50000 10@100 ") << "the second is not worth more since the first came";
    EXPECT_EQ(fixget<i64>(Record(rcred(db, part)), rec::inv::kit_cost), 50000);
}

TEST_F(Stock, AKitComesInForNothingWhenItsPartsAreFree)
{
    const DMA part = item;
    move(10, 0);
    const DMA kit = item = kit_of(part, "10000");
    Record record(rcredl(db, kit));
    fixput<i64>(record, rec::inv::cost, 800);
    fixput<u64>(record, rec::inv::base_price, ~u64(0));
    fdput(record, rec::inv::price_margin, 1, "5000");
    fdput(record, rec::inv::price, 1, "1600");
    rcwrtd(db, record.release());
    EXPECT_EQ(move(1, 0), 0) << "not what the last one had cost";
    EXPECT_EQ(text(Record(rcred(db, kit)), rec::inv::price, 1), "1600");
    item = part;
    EXPECT_EQ(stock(), "11@0 ");
}

TEST_F(Stock, APlaceThatRunsShortCountsOnlyWhatItHad)
{
    MMD* record = rcalc(db, rec::aux::file);
    fixput<u16>(record, rec::aux::flags, rec::aux::f_location);
    DMA place = rcwrtd(db, record);
    move(10, 100);
    move(3, 100, 0, 0, place);
    move(-5, 0, 0, 0, place);
    EXPECT_EQ(stock(), "8@100 ");
    EXPECT_EQ(parts_on_hand(Record(rcred(db, place))), 0) << "two came from elsewhere";
    DMA serial = 0, lot = 0;
    i64 change = 40000, cost = 3;
    std::vector<Moved> used_up = {{item, 0}};
    move_stock(STOCK_TAKEN_BACK, &item, &serial, &lot, &place, &change, &cost, nullptr, 0, {}, used_up);
    EXPECT_EQ(stock(), "8@100 ");
    EXPECT_EQ(parts_on_hand(Record(rcred(db, place))), 0) << "they never stood there";
}

TEST_F(Stock, WhatHelpedOutAPlaceGoesBackWhereItStood)
{
    MMD* record = rcalc(db, rec::aux::file);
    fixput<u16>(record, rec::aux::flags, rec::aux::f_location);
    DMA place = rcwrtd(db, record), lot = rcwrtd(db, rcalc(db, rec::aux::file)), serial = 0;
    move(3, 100, 0, lot, place);
    move(2, 100, 0, lot);
    move(10, 100);
    const auto stands = [&] {
        std::map<std::pair<DMA, DMA>, i64> all;
        const Record stock(rcred(db, item));
        for (u16 line = 1; line <= fdlin(stock, rec::inv::stock_quantity); ++line)
            all[{rlget(stock, rec::inv::stock_lot, line), rlget(stock, rec::inv::stock_location, line)}] +=
                stock_quantity(stock, line) / 10000;
        return all;
    };
    const auto before = stands();
    for (DMA sold : {item, kit_of(item, "10000")}) {
        std::vector<Moved> moved;
        i64 change = -90000, cost = 0;
        move_stock(0, &sold, &serial, &lot, &place, &change, &cost, nullptr, 0, {}, moved);
        ASSERT_EQ(moved.size(), 1u);
        EXPECT_EQ(moved[0].without_place, -20000);
        EXPECT_EQ(moved[0].without_lot, -40000);
        change = 90000;
        moved[0] = -moved[0];
        move_stock(STOCK_TAKEN_BACK, &sold, &serial, &lot, &place, &change, &cost, nullptr, 0, {}, moved);
        EXPECT_EQ(stands(), before) << (sold == item ? "by itself" : "in a set");
    }
}

// Ten boxes of a hammer and two pounds of nails were sold, and are made of something else by now.
TEST_F(Stock, WhatLeftComesBackWhateverTheItemSaysByThen)
{
    const DMA hammer = make("HAMMER"), nails = make("NAILS"), saw = make("SAW"),
              box = make("BOX", rec::inv::f_no_stock);
    const auto say = [&](DMA of, u16 flags, std::vector<std::pair<DMA, const char*>> parts) {
        Record record(rcredl(db, of));
        fixput<u16>(record, rec::inv::flags, flags);
        for (u16 n = 1; const auto& [part, quantity] : parts) {
            rlput(record, rec::inv::part, n, part);
            fdput(record, rec::inv::part_quantity, n++, quantity);
        }
        rcwrtd(db, record.release());
    };
    const auto stocks = [&] {
        std::string all;
        for (const DMA one : {hammer, nails, saw, box}) {
            item = one;
            all += stock() + "| ";
        }
        return all;
    };
    for (const DMA part : {hammer, nails, saw}) {
        item = part;
        move(50, part == hammer ? 600 : 100);
    }
    const std::string before = stocks();
    const std::vector<std::pair<DMA, const char*>> then = {{hammer, "10000"}, {nails, "20000"}}, now = {{saw, "30000"}};
    DMA none = 0;
    i64 cost = 0;
    const auto exchange = [&](DMA sold, i64 change, std::vector<Moved>& moved, u16 flag = 0) {
        move_stock(flag, &sold, &none, &none, &none, &change, &cost, nullptr, 0, {}, moved);
    };
    const struct {
        DMA sold;
        u16 flags;
        std::vector<std::pair<DMA, const char*>> parts;
        u16 flags_now;
        const char* left;
    } cases[] = {{box, rec::inv::f_no_stock, then, rec::inv::f_no_stock, "40@600 | 30@100 | 50@100 | | "},
                 {box, rec::inv::f_no_stock, then, 0, "40@600 | 30@100 | 50@100 | | "},
                 {saw, 0, {}, rec::inv::f_no_stock, "50@600 | 50@100 | 40@100 | | "},
                 {saw, rec::inv::f_no_stock, {}, 0, "50@600 | 50@100 | 50@100 | | "}};
    for (const auto& c : cases) {
        say(c.sold, c.flags, c.parts);
        std::vector<Moved> moved;
        cost = 0;
        exchange(c.sold, -100000, moved);
        EXPECT_EQ(stocks(), c.left);
        say(c.sold, c.flags_now, c.sold == box ? now : c.parts);
        for (Moved& one : moved) one = -one;
        exchange(c.sold, 100000, moved, STOCK_TAKEN_BACK);
        EXPECT_EQ(stocks(), before);
    }
}

TEST_F(Stock, CountsOfPlacesHoldMoreThan32Bits)
{
    MMD* record = rcalc(db, rec::aux::file);
    fixput<u16>(record, rec::aux::flags, rec::aux::f_location);
    fixput<i32>(record, rec::aux::on_hand, 30000);  // as files of old have it
    const DMA place = rcwrtd(db, record);
    const auto count = [&] { return parts_on_hand(Record(rcred(db, place))); };
    EXPECT_EQ(count(), 30000);
    for (const i64 quantity : {400000, 400000}) move(quantity, 1, 0, 0, place);
    EXPECT_EQ(count(), 8000030000);
    move(-799999, 1, 0, 0, place);
    EXPECT_EQ(count(), 40000);
    record = rcredl(db, place);
    fixput<i32>(record, rec::aux::on_hand, 50000);
    rcwrtd(db, record);
    EXPECT_EQ(count(), 50000) << "corrected by who knows only the short count";
}

TEST_F(Stock, AKitThatContainsItselfIsRefused)
{
    item = make("LOOP", rec::inv::f_no_stock);
    Record record(rcredl(db, item));
    rlput(record, rec::inv::part, 1, item);
    fdput(record, rec::inv::part_quantity, 1, "10000");
    rcwrtd(db, record.release());
    krt_commit();
    DMA address = item, location = 0;
    i64 change = -10000, cost = 0;
    invmod(0, &address, nullptr, nullptr, &location, &change, nullptr, nullptr, &cost, nullptr, nullptr, 0);
    EXPECT_EQ(told, "Item LOOP is a part of itself. Nothing was filed.");
    EXPECT_EQ(krt_pws()->gets->composing, 0);
    krt_commit();
}

TEST_F(Stock, PricesFollowTheCostAndSerialNumbersGoToSleep)
{
    Record record(rcredl(db, item));
    fixput<u64>(record, rec::inv::base_price, ~u64(0));
    for (u16 line = 1; const char* margin : {"2500", "5000", "10000"})
        fdput(record, rec::inv::price_margin, line++, margin);
    rcwrtd(db, record.release());
    MMD* part = rcalc(db, rec::aux::file);
    fixput<u16>(part, rec::aux::flags, rec::aux::f_serial);
    const DMA serial = rcwrtd(db, part);
    const auto dormant = [&] { return fixget<u16>(Record(rcred(db, serial)), rec::aux::flags) & rec::aux::f_dormant; };
    DMA address = item, number = serial, location = 0;
    for (const i64 quantity : {10000, -10000}) {
        i64 change = quantity, cost = 1000;
        invmod(0, &address, &number, nullptr, &location, &change, nullptr, nullptr, &cost, nullptr, nullptr, 0);
        EXPECT_EQ(dormant() != 0, quantity < 0);
    }
    const Record priced(rcred(db, item));
    EXPECT_EQ(text(priced, rec::inv::price, 1), "1333");
    EXPECT_EQ(text(priced, rec::inv::price, 2), "2000");
    EXPECT_EQ(text(priced, rec::inv::price, 3), "") << "no price earns the whole of itself";
}

// Bills at 5.00 that were mistyped, put right, void and back, with sales before, between and after them, also void and
// back: once all bills are right, all that is there is worth 5.00 each, whatever was sold meanwhile.
TEST_F(Stock, WhatIsThereIsWorthWhatItsBillsSayInTheEnd)
{
    struct Document {
        i64 quantity, price;
        DMA by;
        i64 moved_at;
        bool counts, in_kits;
        std::vector<Moved> moved;
        size_t sale = 0;  // of what a customer brings back, counted from 1
    };
    std::mt19937 chance(7);
    const auto one_of = [&chance](const std::vector<i64>& all) { return all[chance() % all.size()]; };
    for (int trial = 0; trial < 160; ++trial) {
        const int ways[] = {0, rec::inv::f_last_first, rec::inv::f_average, rec::inv::f_unit_cost};
        const u16 flags = u16(ways[trial % 4]);
        item = make("LAMP", flags);
        const DMA kit = kit_of(item, "10000");
        std::vector<Document> all;
        std::string story;
        const auto correct = [&all](const std::vector<Moved>& told) {
            for (const Moved& one : told)
                for (Document& bill : all)
                    if (one.told_by && bill.by == one.told_by) bill.moved[0].cost_of_sales -= one.cost_of_sales;
        };
        const auto file = [&](Document& one, bool counts) {
            DMA moves = one.in_kits ? kit : item, none = 0;
            i64 change = (counts ? one.quantity : -one.quantity) * 10000, cost = counts ? one.price : one.moved_at;
            std::vector<Moved> moved;
            if (!counts) moved = {-one.moved[0]};
            if (counts && one.sale) {  // as its sale: so much of each lot
                const Document& sale = all[one.sale - 1];
                moved = {{item, change, 0, 0, 0, 0, sale.moved[0].taken}};
                i64 left = change, there = -sale.quantity * 10000;
                for (Moved::Taken& lot : moved[0].taken) {
                    const i64 own = product_by(left, lot.quantity, there);
                    there -= std::exchange(lot.quantity, own);
                    left -= own;
                }
            }
            std::optional<i64> posted;  // for kits that come back
            if (counts && one.in_kits && one.sale) posted = one.quantity * one.price / 100;
            const u16 flag = !counts ? u16(STOCK_TAKEN_BACK | STOCK_ENDS) : one.by ? STOCK_AS_BOUGHT : u16(0);
            move_stock(flag, &moves, &none, &none, &none, &change, &cost, nullptr, one.by, posted, moved);
            one.counts = counts;
            one.moved_at = cost;
            correct(moved);
            std::erase_if(moved, [](const Moved& part) { return part.told_by != 0; });
            if (counts) one.moved = moved;
            story += (one.by             ? "bill "
                      : one.quantity > 0 ? "return "
                                         : "sale ") +
                     std::to_string(one.quantity) + "@" + std::to_string(cost) + (counts ? "; " : " ends; ");
        };
        for (int step = 0; step < 25; ++step) {
            const i64 what = all.empty() ? 0 : i64(chance() % 5);
            Document* one = what > 1 ? &all[chance() % all.size()] : nullptr;
            if (what == 0) {
                const DMA bill = rcwrtd(db, rcalc(db, rec::aux::file));
                one = &all.emplace_back(Document{one_of({5, 10, 20}), one_of({50000, 50000, 500000, 5000}), bill});
            } else if (what == 1) {
                const size_t sale = chance() % all.size();
                const bool returns = all[sale].quantity < -1 && all[sale].counts && !all[sale].sale;
                one = &all.emplace_back(Document{returns ? 2 : -one_of({3, 8, 12}), 0, 0, 0, false, chance() % 3 == 0});
                if (returns) {
                    one->in_kits = all[sale].in_kits;
                    one->price = all[sale].moved_at;
                    one->sale = sale + 1;
                    all[sale].sale = all.size();  // stays as it is
                }
            } else if (one->quantity < 0 && one->sale) {
                continue;
            }
            if (what > 1 && one->counts) {
                file(*one, false);
                const bool is_corrected = one->by && one->price != 50000;
                if (is_corrected) one->price = 50000;
                if (is_corrected) file(*one, true);
                std::vector<Moved> told;
                fill_from_others(db, item, one->by, told);
                correct(told);
            } else {
                file(*one, true);
            }
            i64 pieces = 0;
            for (const Document& d : all) pieces += d.counts ? d.quantity : 0;
            const auto is_right = [](const Document& d) { return !d.by || !d.counts || d.price == 50000; };
            if (pieces <= 0 || !std::ranges::all_of(all, is_right)) continue;
            ASSERT_NEAR(double(worth()), double(pieces * 50000), double(pieces * 50000) / 100)
                << flags << ": " << story << stock();
        }
    }
}

// The first of many bills is put right, and one of an item that shared its average before anybody remembered its past.
TEST_F(Stock, BillsOfOldArePutRight)
{
    std::vector<DMA> bills;
    const auto bill = [&](i64 quantity, i64 cost, DMA by, u16 flag) {
        DMA moves = item, none = 0;
        i64 change = quantity * 10000;
        std::vector<Moved> moved;
        if (flag & STOCK_ENDS) moved = {{item, change}};
        move_stock(flag, &moves, &none, &none, &none, &change, &cost, nullptr, by, {}, moved);
    };
    const auto put_right = [&](DMA by) {
        bill(-10, 500000, by, STOCK_TAKEN_BACK | STOCK_ENDS);
        bill(10, 50000, by, STOCK_AS_BOUGHT);
    };
    for (const u16 flags : {rec::inv::f_average, rec::inv::f_unit_cost}) {
        item = make("LAMP", flags);
        for (int n = 0; n < 130; ++n) {
            bills.push_back(rcwrtd(db, rcalc(db, rec::aux::file)));
            bill(10, n ? 50000 : 500000, bills.back(), STOCK_AS_BOUGHT);
            move(-8, 0);
        }
        put_right(bills[bills.size() - 130]);
        EXPECT_NEAR(double(worth()), 260 * 50000, 2 * 450000) << flags << ": the two that were left of it at most";
    }
    for (const i64 others : {10, 5}) {  // of ten at 5.00, beside ten at 50.00
        item = make("LAMP", rec::inv::f_average);
        Record record(rcredl(db, item));
        fdput(record, rec::inv::stock_quantity, 0,
              (std::to_string(others * 10000) + "\xFF"
                                                "100000")
                  .c_str());
        fdput(record, rec::inv::stock_cost, 0,
              "275000\xFF"
              "275000");
        rlput(record, rec::inv::stock_source, 1, bills[0]);
        rlput(record, rec::inv::stock_source, 2, bills[1]);
        rcwrtd(db, record.release());
        put_right(bills[1]);
        EXPECT_EQ(worth(), (10 + others) * 50000) << stock();
    }
}

TEST_F(Stock, SalesAtTheLastCostLeaveFewLines)
{
    item = make("SCREW", rec::inv::f_unit_cost);
    move(20000, 500);
    move(1000, 700);
    for (int n = 0; n < 300; ++n) move(-3 - n % 5, 0);
    const Record record(rcred(db, item));
    EXPECT_LE(fdlin(record, rec::inv::stock_quantity), 4) << stock();
}
