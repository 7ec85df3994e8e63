// What receipts, invoices and orders draw on orders and contracts.
#include "seed_orders.h"
#include "../../runtime/record/company_fixture.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/seed_po.h"
#include "rec/variety.h"
#include <random>

using namespace seed;
namespace po = rec::seed_po;

class Contract : public Company
{
protected:
    Contract() { edition = "SEED"; }
    void SetUp() override
    {
        Company::SetUp();
        alfalfa = make_variety("ALF100", "RANGER");
        other = make_variety("ALF200", "VERNAL");
        lot = make(rec::lot::file, "A1", rec::lot::variety, alfalfa);
        second_lot = make(rec::lot::file, "A2", rec::lot::variety, alfalfa);
        order.reset(rcalc(db, po::file));
        fdput(order, po::number, 0, "C7");
    }
    void TearDown() override
    {
        order.reset();
        Company::TearDown();
    }
    DMA make(u16 file, const char* number, u16 relation = 0, DMA link = 0)
    {
        MMD* record = rcalc(db, file);
        fdput(record, 1, 1, number);
        if (relation) rlput(record, relation, 1, link);
        return rcwrtd(db, record);
    }
    DMA make_variety(const char* number, const char* name)
    {
        const DMA address = make(rec::variety::file, number);
        Record record(rcredl(db, address));
        fdput(record, rec::variety::kind, 1, "Alfalfa");
        fdput(record, rec::variety::name, 1, name);
        rcwrt(db, record);
        return address;
    }
    void add_line(DMA variety, DMA of_lot, const char* ordered, const char* open, const char* ship_date = "")
    {
        const u16 line = u16(rllin(order, po::variety) + 1);
        rlput(order, po::variety, line, variety);
        if (of_lot) rlput(order, po::lot, line, of_lot);
        fdput(order, po::ordered, line, ordered);
        fdput(order, po::open_quantity, line, open);
        fdput(order, po::description, line, "ALFALFA");
        fdput(order, po::line_ship_date, line, ship_date);
    }
    SeedDraw of(DMA variety, DMA of_lot, i64 quantity, u16 line = 0) const
    {
        return {{variety, of_lot}, quantity * 10000, {'L', ""}, "ALFALFA", "", line};
    }
    // Each with a document of its own, by its number.
    DrawResult draws(Draws by, const SeedDraw& line, const char* answers = "")
    {
        return draw(order, by, {&line, 1}, answers, true, ++documents);
    }
    DrawResult goes(Draws by, DMA document) { return draw(order, by, {}, "", true, document); }
    std::string lines() const  // ordered/open and lot
    {
        std::string text;
        for (u16 line = 1; line <= rllin(order, po::variety); ++line) {
            const DMA its = rlget(order, po::lot, line);
            text += (text.empty() ? "" : " ") + ::text(order, po::ordered, line) + "/" +
                    ::text(order, po::open_quantity, line) +
                    (its == lot          ? "a"
                     : its == second_lot ? "b"
                                         : "");
        }
        return text + (CheckFlagString(fdget(order, po::codes, 1), "1") ? " closed" : "");
    }
    void set(const char* setting)
    {
        Record company(rconel(db, rec::one::company));
        fdput(company, rec::company::settings, 1, setting);
        rcwrt(db, company);
    }

    DMA alfalfa = 0, other = 0, lot = 0, second_lot = 0, documents = 0;
    Record order;
};

TEST_F(Contract, MoreThanIsOpenCameBeyondTheFirstLineOfItsSeed)
{
    add_line(alfalfa, 0, "600", "600");
    add_line(alfalfa, 0, "800", "800");
    draws(Draws::receipt, of(alfalfa, 0, 1000));
    EXPECT_EQ(lines(), "600/0 800/400");
    goes(Draws::receipt, 1);
    EXPECT_EQ(lines(), "600/600 800/800");
    draws(Draws::receipt, of(alfalfa, lot, 2000));
    EXPECT_EQ(lines(), "600/0 800/0");
    EXPECT_EQ(text(order, po::beyond, 1), "600");
}

// Seeds are ordered by the thousand, and nobody has said how many are in a pound.
TEST_F(Contract, WhatNobodyCanCountThereLeavesItsLineOpen)
{
    add_line(alfalfa, 0, "50", "50");
    fdput(order, po::unit, 1, "M");
    for (const Draws by : {Draws::receipt, Draws::invoice, Draws::order}) {
        const DrawResult result = draws(by, of(alfalfa, 0, 211));
        EXPECT_EQ(lines(), "50/50");
        EXPECT_NE(result.tells.find("ALF100 is counted otherwise on C7"), std::string::npos) << result.tells;
    }
}

TEST_F(Contract, AReceiptThatIsTakenBackLeavesNoLotBehind)
{
    add_line(alfalfa, 0, "1000", "1000");
    set("SPLITPOLINE=Y");
    for (const int pounds : {300, 1000}) {
        draws(Draws::receipt, of(alfalfa, lot, pounds));
        goes(Draws::receipt, documents);
        EXPECT_EQ(text(order, po::ordered, 1) + " " + text(order, po::open_quantity, 1), "1000 1000");
        EXPECT_EQ(rllin(order, po::variety), 1);
        EXPECT_FALSE(rlget(order, po::lot, 1)) << "the same seed may come as another lot";
    }
}

// The second lot had found no line left for it.
TEST_F(Contract, ALotThatCameWhenAllWasFilledStandsForTheOneThatGoes)
{
    set("SPLITPOLINE=Y");
    add_line(alfalfa, 0, "1000", "1000");
    const SeedDraw first = of(alfalfa, lot, 1000), second = of(alfalfa, second_lot, 200);
    draw(order, Draws::receipt, {&first, 1}, "", true, 800);
    draw(order, Draws::receipt, {&second, 1}, "", true, 808);
    EXPECT_EQ(lines(), "1000/0a closed");
    goes(Draws::receipt, 800);
    EXPECT_EQ(lines(), "1000/800 closed");
}

// Documents of up to two lots come, are corrected and go, by chance.
TEST_F(Contract, WhatIsOpenFollowsFromWhatCameInWhateverOrder)
{
    std::mt19937 dice;
    for (int round = 0; round < 600; ++round) {
        set(round % 2 ? "SPLITPOLINE=Y" : "SPLITPOLINE=N");
        order.reset(rcalc(db, po::file));
        add_line(alfalfa, 0, "100", "100");
        std::map<DMA, std::vector<SeedDraw>> came;
        const Draws by = std::array{Draws::receipt, Draws::invoice, Draws::order}[size_t(round / 2 % 3)];
        std::string story;
        for (int step = 0; step < 12; ++step) {
            const DMA document = 800 + 8 * (dice() % 4);
            came[document].clear();
            for (const DMA its : {lot, second_lot})
                if (const i64 quantity = dice() % 8 * 10) came[document].push_back(of(alfalfa, its, quantity, 1));
            draw(order, by, came[document], "", true, document);
            i64 open = 100, is_open = 0;
            for (const auto& [at, lots] : came)
                for (const SeedDraw& one : lots) open -= one.quantity / 10000;
            for (u16 line = 1; line <= rllin(order, po::variety); ++line)
                is_open += s8btd(fdget(order, po::open_quantity, line));
            story += lines() + "\n";
            ASSERT_EQ(is_open, std::max<i64>(open, 0)) << "round " << round << "\n" << story;
        }
    }
}

TEST_F(Contract, APartThatWasReceivedBecomesALineOfItsOwn)
{
    add_line(alfalfa, 0, "1000", "1000");
    add_line(other, 0, "50", "50");
    for (const u16 line : {1, 2}) fdput(order, po::line_codes, line, line == 2 ? "X" : "");
    draws(Draws::receipt, of(alfalfa, lot, 300));
    EXPECT_EQ(lines(), "1000/700 50/50");
    goes(Draws::receipt, 1);
    set("SPLITPOLINE=Y");
    draws(Draws::receipt, of(alfalfa, lot, 300));
    EXPECT_EQ(lines(), "700/700 300/0a 50/50");
    EXPECT_EQ(text(order, po::line_codes, 3), "X");
    EXPECT_EQ(number_of(order, 2), 1);
    EXPECT_EQ(number_of(order, 3), 2);
    EXPECT_EQ(line_numbered(order, 2), 3);
    draws(Draws::receipt, of(alfalfa, second_lot, 700));
    EXPECT_EQ(lines(), "700/0b 300/0a 50/50");
    EXPECT_TRUE(draws(Draws::receipt, of(other, 0, 50)).closed);
    goes(Draws::receipt, 2);
    EXPECT_EQ(lines(), "1000/300 50/0 closed");
}

TEST_F(Contract, AnotherVarietyOfTheKindIsAskedAbout)
{
    add_line(other, 0, "500", "500");
    const DrawResult first = draws(Draws::receipt, of(alfalfa, 0, 100));
    EXPECT_NE(first.asks.find("ALFALFA (VERNAL)"), std::string::npos) << first.asks;
    EXPECT_FALSE(draws(Draws::receipt, of(alfalfa, 0, 100), "N").changed);
    EXPECT_TRUE(draws(Draws::receipt, of(alfalfa, 0, 100), "Y").changed);
    EXPECT_EQ(lines(), "500/400");
    EXPECT_EQ(goes(Draws::receipt, documents).asks, "");
    EXPECT_EQ(lines(), "500/500");
}

TEST_F(Contract, InvoicesKeepWhatCameBeyondTheOrder)
{
    add_line(alfalfa, 0, "600", "600");
    add_line(alfalfa, 0, "800", "800");
    draws(Draws::invoice, of(alfalfa, lot, 500, 2));
    EXPECT_EQ(lines(), "600/600 800/300");
    const DrawResult result = draws(Draws::invoice, of(alfalfa, lot, 1000));
    EXPECT_EQ(result.tells, "Quantity of Alfalfa, RANGER (Lot: A1)\ron invoice greater than on order C7");
    EXPECT_EQ(lines(), "600/0 800/0 closed");
    EXPECT_EQ(goes(Draws::invoice, 1).asks, reopens_orders);
    EXPECT_EQ(lines(), "600/0 800/400 closed");
    draws(Draws::invoice, of(alfalfa, lot, 10), "Y");
    EXPECT_EQ(text(order, po::codes), "3");
}

TEST_F(Contract, InvoicesWithoutAnOrderedLineSaySo)
{
    add_line(alfalfa, 0, "600", "600");
    fdput(order, po::line_codes, 1, "C");
    const DrawResult result = draws(Draws::invoice, of(alfalfa, 0, 5));
    EXPECT_EQ(result.tells, "Alfalfa, RANGER\rnot found on order C7");
    EXPECT_EQ(lines(), "600/600 closed");
}

TEST_F(Contract, OrdersTakeAllFromOneLineAndCloseIt)
{
    add_line(alfalfa, 0, "100", "100", "MAY");
    EXPECT_TRUE(draws(Draws::order, of(alfalfa, 0, 100, 1)).tells.empty());  // another ship date gives way
    EXPECT_EQ(lines(), "100/0 closed");
    EXPECT_EQ(draws(Draws::order, of(alfalfa, 0, 5, 1)).tells, "Quantity of ALF100 on order greater than contract");
    EXPECT_EQ(lines(), "100/0 closed");
    for (const DMA document : {2, 1}) goes(Draws::order, document);
    EXPECT_EQ(lines(), "100/100");
    EXPECT_EQ(text(order, po::codes), "3");
    const SeedDraw all = of(alfalfa, 0, 100, 1);
    EXPECT_FALSE(draw(document::copy_of(order), Draws::order, {&all, 1}, "", false).closed);
    add_line(alfalfa, 0, "60", "60");
    EXPECT_TRUE(draws(Draws::order, of(alfalfa, 0, 150, 1)).tells.empty());  // both lines together have that
    EXPECT_EQ(draws(Draws::order, of(alfalfa, 0, 20, 1)).tells, "Quantity of ALF100 on order greater than contract");
}

TEST_F(Contract, AnOrderOfALotPartsItFromTheContractUntilItGoes)
{
    set("SPLITPOLINE=Y");
    add_line(alfalfa, 0, "1000", "1000");
    add_line(other, 0, "50", "50");
    draws(Draws::order, of(alfalfa, lot, 300, 1));
    draws(Draws::order, of(other, 0, 10, 2));
    EXPECT_EQ(lines(), "700/700 300/0a 50/40");
    goes(Draws::order, 1);
    EXPECT_EQ(lines(), "1000/1000 50/40");
}

TEST_F(Contract, OrdersTakeAnotherVarietyOnlyWhereThatIsWanted)
{
    add_line(other, 0, "500", "500");
    EXPECT_TRUE(draws(Draws::order, of(alfalfa, 0, 100)).asks.empty());
    EXPECT_EQ(lines(), "500/500");
    set("NOSPECIEMATCH=Y");
    EXPECT_FALSE(draws(Draws::order, of(alfalfa, 0, 100)).asks.empty());
    draws(Draws::order, of(alfalfa, 0, 100), "Y");
    EXPECT_EQ(lines(), "500/400");
}

// Who had refused it and says yes when the order goes would have given the contract what nobody took.
TEST_F(Contract, WhatWasAnsweredAboutAnotherVarietyHoldsWhenItGoesBack)
{
    set("NOSPECIEMATCH=Y");
    add_line(other, 0, "500", "400");
    const SeedDraw wanted[] = {of(alfalfa, 0, 100), of(alfalfa, 0, 50)};
    constexpr DMA first = 800, second = 8008;
    for (const Draws by : {Draws::order, Draws::receipt}) {
        draw(order, by, wanted, "NN", true, first);
        draw(order, by, wanted, "YY", true, second);
        EXPECT_EQ(lines(), "500/250");
        EXPECT_EQ(goes(by, first).asks, "");
        EXPECT_EQ(lines(), "500/250");
        EXPECT_EQ(goes(by, second).asks, "");
        EXPECT_EQ(lines(), "500/400");
        EXPECT_EQ(text(order, po::drawn, 1), "");
    }
}

// It had been for any lot, until the first one filled it.
TEST_F(Contract, WhatFoundNoLineGivesNothingBackToALaterOne)
{
    set("SPLITPOLINE=Y");
    add_line(alfalfa, 0, "1000", "1000");
    const SeedDraw first = of(alfalfa, lot, 1000), second = of(alfalfa, second_lot, 300);
    const auto draws_as = [&](DMA document, const SeedDraw& line) {
        draw(order, Draws::receipt, {&line, 1}, "", true, document);
    };
    draws_as(800, first);
    draws_as(808, second);
    add_line(alfalfa, second_lot, "500", "500");
    draws_as(816, second);
    EXPECT_EQ(lines(), "1000/0a 500/200b closed");
    goes(Draws::receipt, 808);
    EXPECT_EQ(lines(), "1000/0a 500/200b closed");
    goes(Draws::receipt, 816);
    goes(Draws::receipt, 800);
    EXPECT_EQ(lines(), "1000/1000 500/500b closed");
}

// Both lines were for any lot until the first load had filled one of them.
TEST_F(Contract, NoMoreIsOpenThanWasOrderedWhenAllHasGoneBack)
{
    set("SPLITPOLINE=Y");
    add_line(alfalfa, 0, "600", "600");
    add_line(alfalfa, 0, "800", "800");
    const SeedDraw first = of(alfalfa, lot, 1000), second = of(alfalfa, 0, 1300);
    draw(order, Draws::receipt, {&first, 1}, "", true, 800);
    draw(order, Draws::receipt, {&second, 1}, "", true, 808);
    goes(Draws::receipt, 800);
    goes(Draws::receipt, 808);
    EXPECT_EQ(lines(), "600/600 800/800");
}

// The second line was full already when more came beyond it as a lot.
TEST_F(Contract, ALotThatCameBeyondALineLeavesItWhenItGoes)
{
    set("SPLITPOLINE=Y");
    add_line(alfalfa, 0, "100", "100");
    add_line(alfalfa, 0, "200", "200");
    const SeedDraw loads[] = {of(alfalfa, 0, 300), of(alfalfa, 0, 300), of(alfalfa, lot, 10),
                              of(alfalfa, second_lot, 10)};
    const auto draws_as = [&](DMA document) {
        draw(order, Draws::receipt, {&loads[document - 1], 1}, "", true, document);
    };
    const auto void_one = [&](DMA document) { goes(Draws::receipt, document); };
    draws_as(1);
    draws_as(2);
    void_one(1);
    draws_as(3);
    draws_as(4);
    EXPECT_EQ(lines(), "100/0a 200/0b closed");
    for (const DMA document : {4, 3, 2}) void_one(document);
    EXPECT_EQ(lines(), "100/100 200/200 closed");
}

TEST_F(Contract, WhatCameGoesBackToALineWhoseVarietyWasCorrected)
{
    add_line(alfalfa, 0, "1000", "1000");
    const SeedDraw ordered = of(alfalfa, 0, 300);
    draw(order, Draws::order, {&ordered, 1}, "", true, 800);
    const Record before = document::copy_of(order);
    rlput(order, po::variety, 1, other);
    follow_lines(before, order, {1}, [](int number, bool is_link) {
        return is_link ? number == po::variety || number == po::lot : number <= po::open_quantity;
    });
    goes(Draws::order, 800);
    EXPECT_EQ(lines(), "1000/1000");
}

TEST_F(Contract, AHarvestOfLoadsGoesBackLoadByLoad)
{
    add_line(alfalfa, 0, "9000000", "9000000");
    const SeedDraw load = of(alfalfa, lot, 4000);
    constexpr DMA first = 12345680;
    constexpr DMA loads = 2000;
    for (DMA at = first; at < first + loads; ++at) draw(order, Draws::receipt, {&load, 1}, "", true, at);
    EXPECT_EQ(lines(), "9000000/1000000");
    for (DMA at = first; at < first + loads; ++at) goes(Draws::receipt, at);
    EXPECT_EQ(lines(), "9000000/9000000");
    EXPECT_EQ(text(order, po::drawn, 1) + text(order, po::drawers), "");
}

// Pounds are thirds of bushels, and each load is rounded.
TEST_F(Contract, LoadsThatAreAllOfItLeaveNothingOpen)
{
    fdput(order, po::unit, 1, "B");
    const struct {
        const char* bushels;
        std::vector<std::vector<int>> pounds;  // by document
    } cases[] = {
        {"1000", {{20000}, {20000}, {20000}}},
        {"1000", {{10000}, {10000}, {40000}}},
        {"30000", std::vector<std::vector<int>>(90, {20000})},
        {"30000", std::vector<std::vector<int>>(9, std::vector<int>(10, 20000))},
    };
    for (const auto& c : cases)
        for (const Draws by : {Draws::receipt, Draws::invoice, Draws::order}) {
            document::empty_relation(order, po::variety);
            fdput(order, po::codes, 0, "");
            add_line(alfalfa, 0, c.bushels, c.bushels);
            const auto loads_of = [&](DMA document) {
                std::vector<SeedDraw> loads;
                for (const int pounds : c.pounds[document - 1]) loads.push_back(of(alfalfa, 0, pounds));
                return loads;
            };
            const auto comes = [&](DMA document) {
                EXPECT_EQ(draw(order, by, loads_of(document), "", true, document).tells, "") << document;
            };
            const std::string ordered = std::string(c.bushels) + "/";
            for (DMA document = 1; document <= c.pounds.size(); ++document) {
                EXPECT_EQ(lines().find("closed"), std::string::npos) << document;
                comes(document);
            }
            EXPECT_EQ(lines(), ordered + "0 closed");
            for (const DMA document : {1, 3, 2}) {
                goes(by, document);
                EXPECT_NE(text(order, po::open_quantity, 1), "0");
                comes(document);
                EXPECT_EQ(text(order, po::open_quantity, 1) + text(order, po::beyond, 1), "0");
            }
            for (DMA document = 1; document <= c.pounds.size(); ++document) goes(by, document);
            EXPECT_EQ(text(order, po::open_quantity, 1) + text(order, po::beyond, 1), c.bushels);
        }
    // What is counted alike is exactly so much, however little.
    fdput(order, po::unit, 1, "L");
    fdput(order, po::ordered, 1, "0.0003");
    fdput(order, po::open_quantity, 1, "0.0003");
    SeedDraw least = of(alfalfa, 0, 0);
    least.quantity = 1;
    for (const char* const open : {"0.0002", "0.0001", "0"}) {
        draws(Draws::invoice, least);
        EXPECT_EQ(text(order, po::open_quantity, 1), open);
    }
}

TEST_F(Contract, VarietiesListItWhileTheirSeedIsToCome)
{
    add_line(alfalfa, 0, "100", "100");
    add_line(other, 0, "50", "0");
    const DMA own = rcwrt(db, order);
    const auto listed = [&](DMA variety) {
        return rlget(Record(rcred(db, variety)), rec::variety::expecting, 1) == own;
    };
    EXPECT_TRUE(list_expected(db, order));
    EXPECT_TRUE(listed(alfalfa));
    EXPECT_FALSE(listed(other));
    fdput(order, po::codes, 0, "5,1");
    EXPECT_TRUE(list_expected(db, order));
    EXPECT_FALSE(listed(alfalfa));
}
