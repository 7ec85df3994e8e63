// Partners' files are read whatever they hold: what is wrong is told by its line, and nothing else happens.
#include <gtest/gtest.h>
#include <random>
#include "warehouse.h"
#include "x12.h"

using namespace partnerfeed;

static const std::string order =
    "GS*PO*ACMERTL*OURSEED*140301*1200*1*X*004010\n"
    ";TP=QUISTO\n"
    "ST*850*0001\n"
    "BEG*00*NE*PO1001**140301\n"
    "DTM*002*20140320\n"
    "PO1*1*40*CA*25.00**CB*RT-7*SK*ALF100\n"
    "SE*8*0001\n";

TEST(PartnersOrders, AreReadWithTheRulesOfWhoSendsThem)
{
    const std::vector<Transaction> all = read_x12(order);
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(all[0].fault, "");
    EXPECT_EQ(all[0].submitter, "ACMERTL");
    ASSERT_TRUE(all[0].partner);
    EXPECT_STREQ(all[0].partner->code, "QUISTO");
    // Segments begin with ST at index 0, which makes PO1 the fourth. It has two part numbers, RT-7
    // behind CB and ALF100 behind SK; for this partner ours is the latter.
    const Segment& line = all[0].segments[3];
    EXPECT_EQ(our_part(line, all[0].partner), "ALF100");
    EXPECT_EQ(date_shown("20131231"), "12/31/2013");
    EXPECT_EQ(date_shown("131231"), "12/31/13");
}

TEST(PartnersOrders, HaveOtherSeparatorsToo)
{
    // '\a' is a control character: a separator need not be printable.
    for (const char separator : {'^', '\a'}) {
        std::string text = order;
        std::ranges::replace(text, '*', separator);
        const std::vector<Transaction> all = read_x12(text);
        ASSERT_EQ(all.size(), 1u);
        EXPECT_EQ(our_part(all[0].segments[3], all[0].partner), "ALF100");
    }
}

TEST(PartnersOrders, AreCountedOneByOneInAGroup)
{
    // The copy starts at ST and has no GS of its own. The 997 is a transaction too, though no
    // order, so a sequence is the place among all transactions, counted from 1. create_orders
    // finds an order again by it.
    const std::string second = order.substr(order.find("ST*850"));
    const std::vector<Transaction> all = read_x12(order + second + "ST*997*2\nSE*2*2\n");
    ASSERT_EQ(all.size(), 3u);
    EXPECT_EQ(all[1].sequence, 2u);
    EXPECT_TRUE(all[1].is_order);
    EXPECT_FALSE(all[2].is_order);
}

TEST(PartnersOrders, SayWhichLineIsWrong)
{
    const struct {
        const char *from, *to, *fault;
    } cases[] = {
        {"*40*", "*4O*", "Line 6: \"4O\" is no quantity"},
        {"*40*", "*-40*", "Line 6: \"-40\" is no quantity"},
        {"25.00", "cheap", "Line 6: \"cheap\" is no price"},
        {"20140320", "tomorrow", "Line 5: \"tomorrow\" is no date"},
        {"PO1001", "", "Line 4: the customer's order number is missing"},
        {"SE*8*0001\n", "", "Line 6: the order that began on line 3 has no end"},
    };
    for (const auto& [from, to, fault] : cases) {
        std::string text = order;
        // The first match is replaced, so the text sought must not stand earlier. A bare 40 would
        // already hit 140301 in the GS line; "*40*" is the quantity in PO1.
        text.replace(text.find(from), std::strlen(from), to);
        const std::vector<Transaction> all = read_x12(text);
        ASSERT_EQ(all.size(), 1u);
        EXPECT_EQ(all[0].fault, fault);
    }
}

TEST(WarehouseFiles, AreReadByTheirColumns)
{
    const std::vector<Received> rows = read_received(
        "HEAD\nA\t\t\t\talf 900\tGreen\tW77\t\t\t\t\t\t\"1,000\"\t20.5\t\n\nA\t\t\t\tX1\t\t\t\t\t\t\t\t5\n");
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0].variety, "ALF900");
    EXPECT_EQ(rows[0].quantity, 10205000);
    EXPECT_EQ(rows[1].fault, "Line 4 names no lot");
    // A comma between thousands is one, any other no point.
    for (const auto& [text, quantity] :
         {std::pair{"1,234,567.5", i64(12345675000)}, {"1.200,50", 0}, {"20,5", 0}, {",500", 0}}) {
        // A quantity of 0 in the table marks a text that must be refused.
        const Received row = read_received(std::string("H\nA\t\t\t\tX\tN\tW7\t\t\t\t\t\t") + text)[0];
        EXPECT_EQ(row.quantity, quantity);
        EXPECT_EQ(row.fault, quantity ? "" : std::string("Line 2 says \"") + text + "\" where a quantity stands");
    }

    const std::vector<Shipped> shipped =
        read_shipped("O\tALF100\tx\t250000\tA1\nO\tALF100\tx\t5\tLot #\nO\tA\tx\tfive\tB\n");
    ASSERT_EQ(shipped.size(), 3u);
    EXPECT_EQ(shipped[0].quantity, 2500000000);  // more than 32 bits hold
    // "Lot #" in the lot column makes this row come back without a variety, although its second
    // column says ALF100.
    EXPECT_EQ(shipped[1].variety, "");
    EXPECT_EQ(shipped[2].fault, "Line 3 says \"five\" where a quantity stands");
    // A last line without a line feed is no fault in itself: the total passes, while a row that
    // stops before its quantity does not.
    EXPECT_EQ(read_shipped("O\tALF100\tx\t5\tA1\nTotal\t\t\t5")[1].fault, "");
    EXPECT_EQ(read_shipped("O\tALF100\tx\t5\tA1\nO\tALF1")[1].fault,
              "Line 2 breaks off: the file has not come in full");
    // Columns are counted from 1, and those short of the one asked for are filled in: setting
    // column 10 of a row with five adds four empty ones, 6 to 9.
    EXPECT_EQ(changed(shipped[0], {{4, "10"}, {6, "NORTH"}}), "O\tALF100\tx\t10\tA1\tNORTH");
    EXPECT_EQ(changed(shipped[0], {{10, "*"}}), "O\tALF100\tx\t250000\tA1\t\t\t\t\t*");
}

TEST(WarehouseFiles, AreKnownByWhatTheySay)
{
    const auto mark = [](const char* text) { return mark_of(read_received(text)); };
    // Quotes, carriage returns, tabs at the end of a line and a blank last line must leave the
    // mark as it is.
    const std::string sent = mark("HEAD\nA\t\t\t\tALF 900\tGreen\tW77\t\t\t\t\t\t100\n");
    EXPECT_EQ(mark("HEAD\t\r\nA\t\t\t\t\"ALF 900\"\tGreen\tW77\t\t\t\t\t\t\"100\"\t\t\r\n\r\n"), sent)
        << "a spreadsheet";
    EXPECT_NE(mark("HEAD\nA\t\t\t\tALF 900\tGreen\tW77\t\t\t\t\t\t101\n"), sent);
    // Values count, not their spelling: 03/01/2026 is 3/1/2026, Green is GREEN and 100 is 100.0.
    const std::string load = "HEAD\nA\t03/01/2026\t\t\tALF900\tGreen\tW77\t\t\t\t\t\t100";
    EXPECT_EQ(mark("HEAD\nA\t3/1/2026\t\t\tALF900\tGREEN\tW77\t\t\t\t\t\t100.0\n"), mark((load + "\n").c_str()));
    EXPECT_NE(mark("HEAD\nA\t3/10/2026\t\t\tALF900\tGREEN\tW77\t\t\t\t\t\t100\n"), mark((load + "\n").c_str()))
        << "another truck";
    // The load ends in column 13, so 13 tabs put 50LB in column 26, and the 93 added below lands
    // in column 32, which must not change the mark.
    const std::string whole = load + std::string(13, '\t') + "50LB\t";
    EXPECT_EQ(mark((whole + "\t\t\t\t\t93\n").c_str()), mark((whole + "\n").c_str())) << "tested since";
    EXPECT_EQ(read_received(whole + "\n" + load.substr(5))[1].fault,
              "Line 3 breaks off: the file has not come in full");
    // In ten-thousandths this would still fit into 64 bits; the reader's limit lies below that.
    EXPECT_EQ(read_received("H\nA\t\t\t\tX\tN\tW7\t\t\t\t\t\t9999999999999\n")[0].fault,
              "Line 2 says \"9999999999999\" where a quantity stands");
}

TEST(PartnersFiles, MayBeDamagedInAnyWay)
{
    const std::string goods = "H\nA\t\t\t\tALF900\tN\tW77\t\t\t\t\t\t100\t20\t0\nS4001\tALF100\tV\t30\tA1\t\n";
    // The seed is fixed, so a round that fails will fail again on the next run.
    std::mt19937 random(1);
    const auto any = [&random](size_t below) { return size_t(random() % below); };
    for (int i = 0; i < 20000; ++i) {
        std::string text = i % 2 ? order : goods;
        // One to six wounds a round. The place may be the very end of the text, and the length, 11
        // at most, is cut to what is left behind it.
        for (size_t wounds = 1 + any(6); wounds; --wounds) {
            const size_t at = any(text.size() + 1), length = std::min(any(12), text.size() - at);
            switch (any(5)) {
                case 0:
                    text.erase(at, length);
                    break;
                case 1:
                    text.insert(at, std::string(any(3) ? 1 + any(4) : 1200, char(any(256))));
                    break;
                case 2:
                    text.insert(at, text.substr(any(text.size() + 1), any(60)));
                    break;
                case 3:
                    text.resize(at);
                    break;
                default:
                    if (at < text.size()) text[at] = char(any(256));
            }
            if (text.empty()) text = "\n";
        }
        // No control character and no byte from 0xF0 up may reach an element, and our_part must
        // bear a last segment that has lost its part numbers.
        for (const Transaction& one : read_x12(text)) {
            for (const Segment& segment : one.segments)
                for (const std::string& element : segment.elements)
                    for (const char c : element) ASSERT_TRUE(uchar(c) >= ' ' && uchar(c) < 0xF0);
            if (!one.segments.empty()) our_part(one.segments.back(), one.partner);
        }
        for (const Received& row : read_received(text)) ASSERT_TRUE(!row.variety.empty());
        // A damaged row may have fewer than ten columns. The result isn't looked at; changed() has
        // to get through.
        for (const Shipped& row : read_shipped(text)) changed(row, {{4, "1"}, {10, "*"}});
    }
}
