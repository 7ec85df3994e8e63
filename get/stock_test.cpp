// What goods cost when they leave, come back or are missing.
#include "../runtime/record/company_fixture.h"
#include "items.h"
#include "moves.h"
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
    // As documents do, which keep their moves.
    Moves file(i64 quantity, std::optional<i64> cents = {}, DMA sold = 0)
    {
        ToMove wanted{sold ? sold : item, {}, quantity * 10000};
        wanted.cents = cents;
        Moves moved;
        i64 cost = 0;
        EXPECT_TRUE(move_stock(wanted, cost, moved));
        return moved;
    }
    void take_back(const Moves& moved)
    {
        Moves back;
        for (const Moved& one : moved) back.push_back(-one);
        EXPECT_TRUE(make_moves(back));
    }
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
    i64 worth() const { return worth_in_books(Record(rcred(db, item))); }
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

TEST_F(Stock, ADocumentGivesBackWhatItTook)
{
    file(5, 2000);
    const Moves bill = file(5, 3000);
    const std::string before = stock();
    const Moves sale = file(-7);
    EXPECT_EQ(stock(), "3@60000 ");
    take_back(sale);
    EXPECT_EQ(stock(), before);
    const Moves again = file(-7);
    take_back(bill);
    EXPECT_EQ(stock(), "-2@60000 ") << "two of it were sold";
    file(5, 2500);
    EXPECT_EQ(stock(), "3@50000 ") << "they are filled by others";
    EXPECT_EQ(worth(), 1500);
}

// Whatever was bought, sold, typed at another price or more than there was: without its documents nothing is left.
TEST_F(Stock, InAnyOrderNothingIsLeftOfNothing)
{
    std::mt19937 chance(7);
    const int ways[] = {0, rec::inv::f_last_first, rec::inv::f_average, rec::inv::f_unit_cost, rec::inv::f_fixed_cost};
    for (int trial = 0; trial < 200; ++trial) {
        item = make("LAMP", u16(ways[trial % 5]));
        const DMA kit = kit_of(item, "15000");
        std::vector<Moves> filed;
        i64 posted = 0;
        for (int n = 0; n < 20; ++n) {
            const i64 quantity = i64(chance() % 30) - 15;
            const DMA moves = chance() % 4 ? item : kit;
            std::optional<i64> cents;
            if (quantity > 0 || chance() % 5 == 0) cents = quantity * i64(chance() % 900);
            filed.push_back(file(quantity ? quantity : 1, cents, moves));
            for (const Moved& one : filed.back()) posted += one.stock_line ? one.cents : 0;
            ASSERT_EQ(worth(), posted) << stock();
        }
        std::shuffle(filed.begin(), filed.end(), chance);
        for (const Moves& one : filed) take_back(one);
        ASSERT_EQ(stock(), "") << trial;
    }
}

// Documents post whole cents.
TEST_F(Stock, OneByOneTheyLeaveNothingBehind)
{
    for (const u16 flags : {u16(0), u16(rec::inv::f_average)}) {
        item = make("SCREW", flags);
        file(300, 370);
        file(300, 410);
        i64 cents = 0;
        for (int n = 0; n < 600; ++n)
            for (const Moved& one : file(-1)) cents -= one.cents;
        EXPECT_EQ(cents, 780);
        EXPECT_EQ(stock(), "");
    }
}

// A vendor's bill says what a set costs: its parts share that by what they cost.
TEST_F(Stock, TheWorthOfAKitIsWhatIsPostedForIt)
{
    const DMA hammer = make("HAMMER"), nails = make("NAILS"), kit = make("KIT", rec::inv::f_no_stock);
    Record record(rcredl(db, kit));
    for (u16 n = 1; const DMA part : {hammer, nails}) {
        rlput(record, rec::inv::part, n, part);
        fdput(record, rec::inv::part_quantity, n++, "10000");
    }
    rcwrtd(db, record.release());
    const auto worth_of = [this](DMA part) {
        item = part;
        return worth();
    };
    for (const DMA part : {hammer, nails}) {
        item = part;
        file(10, part == hammer ? 6000 : 2000);
    }
    const Moves bill = file(2, 2000, kit);
    EXPECT_EQ(worth_of(hammer), 6000 + 1500) << "bought for 10.00 each";
    EXPECT_EQ(worth_of(nails), 2000 + 500);
    take_back(bill);
    EXPECT_EQ(worth_of(hammer), 6000);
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
    EXPECT_EQ(stock(), "7@100 3@100 ");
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

TEST_F(Stock, CountsOfPlacesHoldMoreThan32Bits)
{
    MMD* record = rcalc(db, rec::aux::file);
    fixput<u16>(record, rec::aux::flags, rec::aux::f_location);
    fixput<i32>(record, rec::aux::on_hand, 30000);  // by who knows only the short count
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
    EXPECT_EQ(count(), 50000) << "corrected like that";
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

TEST_F(Stock, APlaceThatRunsShortIsHelpedOutByWhatLiesNowhere)
{
    MMD* record = rcalc(db, rec::aux::file);
    fixput<u16>(record, rec::aux::flags, rec::aux::f_location);
    const DMA place = rcwrtd(db, record);
    move(10, 100);
    move(3, 100, 0, 0, place);
    const std::string before = stock();
    Moves moved;
    i64 cost = 0;
    EXPECT_TRUE(move_stock({item, {0, 0, place}, -50000}, cost, moved));
    EXPECT_EQ(stock(), "8@100 ");
    EXPECT_EQ(parts_on_hand(Record(rcred(db, place))), 0) << "two came from elsewhere";
    take_back(moved);
    EXPECT_EQ(stock(), before);
    EXPECT_EQ(parts_on_hand(Record(rcred(db, place))), 30000);
}
