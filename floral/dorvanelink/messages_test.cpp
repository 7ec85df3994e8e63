// Bytes that come from outside.
#include "messages.h"
#include "order_page.h"
#include <gtest/gtest.h>
#include <random>
#include "freight.h"
#include "labels.h"
#include "partners.h"

using namespace partners;

namespace
{

std::string order_message()
{
    const Record fields(rctmp());
    fdput(fields, 1, 1, "DV1001-01");
    fdput(fields, 10, 0, "PEONY\xFFROSE");
    fdput(fields, 11, 0, "10\xFF\x1B[2J24");
    rlput(fields, 2, 1, 4711);  // an address in the sender's company
    return written(rec::message::k_order, fields);
}

}  // namespace

TEST(Messages, ArriveAsTheyWereWritten)
{
    const std::string bytes = order_message();
    Arrived order;
    ASSERT_TRUE(read(bytes, 0, order));
    EXPECT_EQ(order.kind, rec::message::k_order);
    EXPECT_EQ(order.text(10, 2), "ROSE");
    EXPECT_EQ(order.text(11, 2), "[2J24") << "no control characters";
    EXPECT_EQ(rlget(order.fields, 2, 1), 0u) << "no links";
    EXPECT_EQ(order.id.size(), 32u);

    Arrived reply;
    ASSERT_TRUE(read(written_reply("1234-07", 'A'), 0, reply));
    EXPECT_EQ(reply.order, "DV1234-07");
    EXPECT_EQ(reply.letter, 'A');
    EXPECT_EQ(written_reply("DV1234-07", 'A').size(), 32u);
}

// The same bytes sent once more, as another file, are wanted once more.
TEST(Messages, WithoutANumberAreKnownByBytesAndDate)
{
    std::string bytes = order_message();
    Arrived order;
    ASSERT_TRUE(read(bytes, 0, order));
    const size_t at = bytes.find(order.id);
    ASSERT_NE(at, bytes.npos);
    bytes.replace(at, order.id.size(), std::string(order.id.size(), 'x'));
    Arrived first, same, later;
    ASSERT_TRUE(read(bytes, 100, first) && read(bytes, 100, same) && read(bytes, 200, later));
    EXPECT_EQ(first.id, same.id);
    EXPECT_NE(first.id, later.id);
}

TEST(Messages, OfTwoOrdersNeverShareAName)
{
    EXPECT_EQ(order_part("DV1234-07"), "1234");
    std::set<std::string> names;
    for (const char* const number : {"4001-01", "4101-01", "DV4001-01", "B4001-01"}) names.insert(order_part(number));
    EXPECT_EQ(names.size(), 4u);
}

TEST(Messages, NothingDamagedIsRead)
{
    const std::string bytes = order_message();
    std::mt19937 dice(1);
    for (size_t length = 0; length < bytes.size(); ++length) {
        Arrived cut;
        EXPECT_FALSE(read(bytes.substr(0, length), 0, cut)) << length;
    }
    for (int n = 0; n < 20000; ++n) {  // must neither crash nor read beyond the end
        std::string changed = bytes;
        for (int k = 0; k < 4; ++k) changed[dice() % changed.size()] = char(dice());
        Arrived any;
        read(changed, 0, any);
    }
}

TEST(Messages, FileNamesComeFromNumbersAlone)
{
    EXPECT_EQ(order_part("DV1234-07"), "1234");
    EXPECT_EQ(order_part("DV1234"), "1234");
    EXPECT_EQ(order_part("DV..\\..\\x/1-07"), "x1");
    EXPECT_EQ(file_safe("../A-1 "), "A-1");
}

TEST(Partners, AddressLinesAreWrittenInManyWays)
{
    const struct {
        const char *line, *server, *user, *password;
    } lines[] = {{"FTP://host,me,secret", "host", "me", "secret"},
                 {"ftp:host/,me,secret", "host", "me", "secret"},
                 {"SFTP://host:22,me,a b", "sftp://host:22", "me", "a b"},
                 {"office@host.example", "", "", ""}};
    for (const auto& line : lines) {
        const Record name(rctmp());
        fdput(name, 22, 0, (std::string("first@host.example\xFF") + line.line).c_str());
        const Address address = address_of(name);
        EXPECT_EQ(address.server, line.server);
        EXPECT_EQ(address.user, line.user);
        EXPECT_EQ(address.password, line.password);
    }
}

TEST(Freight, FollowsFromRatesAndDimensions)
{
    const Rates rates = rates_of({"Cube = 1.25, Box=3", "SURCHARGE=10"});
    EXPECT_EQ(rates.cube, 125);
    EXPECT_EQ(rates.box, 300);
    EXPECT_EQ(rates.bucket, 0);
    EXPECT_EQ(rates.surcharge, 1000);
    std::string missing;
    EXPECT_EQ(freight_of_box(rates, "24X12X12", missing), 250);
    EXPECT_EQ(freight_of_box(rates, "BOX", missing), 300);
    EXPECT_EQ(missing, "");
    EXPECT_EQ(freight_of_box(rates, "BUCKET", missing), 0);
    EXPECT_EQ(missing, "No freight rate for \"BUCKET\" for this trucker.");
    EXPECT_EQ(product(1200, 100, 100), 12);
    EXPECT_EQ(product(250, 100, 200), 5) << "fractions count to the end";
}

TEST(OrderPage, IsReadLineByLine)
{
    const std::string head =
        "PO NUMBER: 77123  X\r\nSHIP DATE REQUEST: 1/5/2027\r\nARRIVAL DATE REQUEST: 01/07/27\r\nCARRIER: OWN TRUCK\r\n"
        "ROUTING: Bay 4   SO Number\r\nSHIP TO: City Gardens, Fenworth\r\n80 Garden Street\r\nCUSTOMER: Store 12\r\n"
        "BILL TO:\r\n City Gardens\r\nFenworth\r\nVENDOR: 7\r\nSENT BY: Quorra\r\n";
    OrderPage page;
    EXPECT_FALSE(read_page(head, page)) << "no lines yet";
    EXPECT_FALSE(read_page("", page));
    ASSERT_TRUE(read_page(
        head + "Order Details\r\n---- ----\r\n"
               "CANCELED BY\r\nA QTY\r\n1,200  EA\r\nITEM/SKU\r\n40011 X\r\nUPC n/a MULTI CONS Peony (E), x\r\n"
               "COST PRICE $3.10 EA\r\n1 L/B\r\n"
               "CANCELED BY\r\nA QTY / OQ\r\n2.5 / 3\r\nITEM/SKU\r\n40012\r\nVEN PRICE 1.20\r\n1 L/B\r\n"
               "CANCELED BY\r\nA QTY\r\nnone\r\n1 L/B\r\nCANCELED BY nobody",
        page));
    EXPECT_EQ(page.their_number, "77123");
    EXPECT_EQ(page.ships, "01052027");
    EXPECT_EQ(page.arrives, "01072027");
    EXPECT_EQ(page.carrier, "OWN TRUCK");
    EXPECT_EQ(page.routing, "Bay 4");
    EXPECT_EQ(page.customer, "Store 12");
    EXPECT_EQ(page.bill_to.key, "CITYGARDEN");
    EXPECT_EQ(page.bill_to.words, "CITY GARDENS\rFENWORTH\r");
    ASSERT_EQ(page.lines.size(), 3u);
    EXPECT_EQ(page.lines[0].quantity, "1200");
    EXPECT_EQ(page.lines[0].code, "40011");
    EXPECT_EQ(page.lines[0].description, "Peony");
    EXPECT_EQ(page.lines[0].price, "3.10");
    EXPECT_EQ(page.lines[1].quantity, "2.5");
    EXPECT_EQ(page.lines[1].price, "1.20");
    EXPECT_EQ(page.lines[2].quantity, "");
}

TEST(OrderPage, IsReadWhateverItHolds)
{
    constexpr const char* words[] = {"SHIP TO:", "CUSTOMER:",   "SENT BY:",  "BILL TO:",      "Order Details",
                                     "----\r\n", "CANCELED BY", " QTY\r\n",  " QTY / OQ\r\n", "/SKU\r\n",
                                     " L/B\r\n", "COST PRICE",  "PO NUMBER", "1/2/3",         " n/a ",
                                     "  ",       "\r\n",        "7.5"};
    std::mt19937 dice(7);
    for (int n = 0; n < 20000; ++n) {
        std::string text = "SHIP TO:CUSTOMER:SENT BY:BILL TO:Order Details";
        for (int k = 0; k < 40; ++k) text.insert(dice() % (text.size() + 1), words[dice() % std::size(words)]);
        OrderPage page;
        read_page(text, page);
    }
}

TEST(Labels, AreAFewMoreThanThePieces)
{
    constexpr i64 counts[][2] = {{0, 1}, {12, 13}, {13, 15}, {48, 50}, {49, 52}, {96, 99}, {97, 101}};
    for (const auto& [pieces, printed] : counts) EXPECT_EQ(labels_for(pieces), printed);
    EXPECT_EQ(cd_code("Roses [CD 12345]"), "12345");
    EXPECT_EQ(cd_code("[CD 1234567890]"), "123456789");
    EXPECT_EQ(cd_code("Roses"), "");
}
