// Units and packages, pure live seed, crop years and ship dates.
#include "../record/company_fixture.h"
#include "rec/company.h"
#include "rec/one.h"
#include "stock_fixture.h"

// Pins down how typed packages, measures and ship dates are read, and how quantities, costs and
// live shares are converted. The tests make varieties and lots through the fixture, change single
// fields on their records and compare what the library functions return. Quantities and costs are
// integers with four decimals, so 10000 is one. The tables hold the odd spellings and borderline
// sizes, and a new rule for reading packages or dates belongs there as one more row.
TEST_F(SeedCompany, NormalizesPackages)
{
    for (const auto& [typed, normal] :
         std::initializer_list<std::pair<const char*, const char*>>{{"50 lbs", "50LB"},
                                                                    {"50L", "50LB"},
                                                                    {"2,000 Pounds", "2000LB"},
                                                                    {"80 M seeds", "80M"},
                                                                    {"12.50 kilos:north", "12.5KG:NORTH"},
                                                                    {"10/50 lb", "10/50LB"},
                                                                    {"1/4 lb:row 1/2", "1/4LB:ROW1/2"},
                                                                    {"2 1/2 lb", "2.5LB"},
                                                                    {"6/2-1/2 lb:3 1/2", "6/2.5LB:31/2"},
                                                                    {"1L", "1LB"},
                                                                    {"Box", "BOX"},
                                                                    {":here", ":HERE"},
                                                                    {"", ""}}) {
        uchar text[100];
        cpn(typed, text, 99);
        EXPECT_STREQ(reinterpret_cast<char*>(NormalizeHowpak(text, nullptr)), normal);
        EXPECT_STREQ(reinterpret_cast<char*>(NormalizeHowpak(text, nullptr)), normal) << "once more";
    }
    // The letter comes from the size, not from the words or the place behind it, and a text
    // without any size counts as pounds.
    EXPECT_EQ(ParseHowpak("80M:NORTH"), 'M');
    EXPECT_EQ(ParseHowpak("50LB BAG"), 'L');
    EXPECT_EQ(ParseHowpak(""), 'L');
    uchar each[40];
    EXPECT_EQ(to_packages(0, "10/50lb", each), 10);
    EXPECT_STREQ(reinterpret_cast<char*>(each), "10/50LB");
    // A quarter pound is one package of that size, not one of four pounds, so the count 1 is put
    // in front of the fraction.
    EXPECT_EQ(to_packages(0, "1/4LB", each), 1);
    EXPECT_STREQ(reinterpret_cast<char*>(each), "1/1/4LB");
}

TEST_F(SeedCompany, ReadsWhatPeopleTypeAsAMeasure)
{
    const Measure own{'L', "50LB"};
    const struct {
        const char* typed;
        uchar unit;  // 0: nobody can say how much it is
        const char* package;
        bool is_package;
    } cases[] = {{"", 'L', "50LB", true},
                 {"K", 'K', "50LB", true},
                 {"U", 'U', "50LB", false},
                 {"each", 'E', "50LB", false},
                 {"EA", 'E', "50LB", false},
                 {"100L", 'U', "100L", true},
                 {"10/50 lb", 'U', "10/50 lb", true},
                 {"50LB bag:NORTH", 'U', "50LB bag:NORTH", true},
                 {"BAG", 0, "", false},
                 {"CS", 0, "", false},
                 {"CWT", 0, "", false},
                 {"1 TON", 0, "", false},
                 {"LB50", 0, "", false},
                 {"0LB", 0, "", false},
                 {"1,5KG", 0, "", false},
                 {"Q", 0, "", false}};
    for (const auto& c : cases) {
        const std::optional<Measure> in = measure_typed(own, c.typed);
        // An empty text keeps the whole measure, and a unit letter alone keeps the package that
        // was there. What has no readable size gives no measure at all, which shows here as 0 and
        // an empty package.
        EXPECT_EQ(in ? in->unit : 0, c.unit) << c.typed;
        EXPECT_EQ(in ? in->package : "", c.package) << c.typed;
        EXPECT_EQ(is_package(c.typed), c.is_package) << c.typed;
    }
}

TEST_F(SeedCompany, ConvertsOnceRounded)
{
    // The lot has 1500 seeds a pound, so 1.5 thousand seeds are one pound, and a thousand are
    // 0.66667 pounds, which gives 6667 after the one rounding.
    const DMA corn = make_variety("CORN", 'M', "80M"), lot = make_lot(corn, "A1", 'L', "50LB", 1500);
    const Seed seed{corn, lot};
    // The number before a slash is a count unless it makes a common fraction: "10/50LB" holds 500
    // pounds and "1/50LB" holds 50, but "1/4LB" is a quarter pound, and "12/1/2LB" is twelve
    // halves, 6 pounds.
    const struct {
        i64 quantity;
        Measure from, to;
        i64 result;
    } cases[] = {
        {10000000, {'L'}, {'K'}, 4535924},
        {10000, {'K'}, {'G'}, 10000000},
        {160000, {'O'}, {'L'}, 10000},
        {10000, {'B'}, {'L'}, 600000},
        {10000, {'L'}, {'S'}, 15000000},
        {15000, {'M'}, {'L'}, 10000},
        {20000, {'U'}, {'L'}, 1000000},
        {20000, {'U', "10/50LB:X"}, {'L'}, 10000000},
        {20000, {'U', "10/50LB"}, {'E'}, 200000},
        {100000, {'U', "1/4LB"}, {'L'}, 25000},
        {10000, {'E', "3/4OZ"}, {'O'}, 7500},
        {10000, {'U', "12/1/2LB"}, {'L'}, 60000},
        {10000, {'U', "1/50LB"}, {'L'}, 500000},
        {10000, {'U', "4/25LB"}, {'L'}, 1000000},
        {10000, {'U', "6/1LB"}, {'L'}, 60000},
        {10000, {'U', "1/2.5LB"}, {'L'}, 25000},
        {10000, {'U', "1,250 L"}, {'L'}, 12500000},
        {10000, {'U', "M"}, {'U', "L"}, 6667},
        {10000, {'U', "80M"}, {'Z'}, 800},
        {70000, {'A'}, {'A'}, 70000},
        {10000, {}, {'L'}, 10000},
    };
    for (const auto& c : cases)
        EXPECT_EQ(converted(seed, c.quantity, c.from, c.to), c.result) << c.from.unit << c.from.package << c.to.unit;
    EXPECT_EQ(cost_in(seed, UnitPrice(20000), {'L'}, {'U'}), 1000000);
    // An area has no weight, so it converts to itself but not to pounds.
    EXPECT_FALSE(converted(seed, 10000, {'A'}, {'L'}));
    EXPECT_FALSE(converted({corn}, 10000, {'M'}, {'L'})) << "it has no seed count";
}

TEST_F(SeedCompany, WhatCantBeConvertedIsToldAndStays)
{
    const DMA variety = make_variety("CLOVER", 'L', "");
    i64 quantity = 70000, price = 100;
    told = "";
    to_uom(&quantity, "M", "L", &price, variety, 0, nullptr, nullptr, nullptr, nullptr, 0);
    EXPECT_EQ(quantity, 70000);
    EXPECT_NE(told.find("no seed count"), std::string::npos) << told;
    told = "";
    // Switched off, the failure stays silent, and it must be switched on again so that later
    // conversions tell theirs.
    ConvertErrorOff();
    to_uom(&quantity, "M", "L", nullptr, variety, 0, nullptr, nullptr, nullptr, nullptr, 0);
    ConvertErrorOn();
    EXPECT_EQ(told, "");
    // With 500 seeds a pound handed in, 7 thousand seeds are 14 pounds. The price halves from 100
    // to 50, because 70000 x 100 is 140000 x 50.
    i64 count = 500;
    to_uom(&quantity, "M", "L", &price, variety, 0, nullptr, &count, nullptr, nullptr, 0);
    EXPECT_EQ(quantity, 140000);
    EXPECT_EQ(price, 50) << "quantity x price stays";
    double pounds = 100;
    // The package handed in is what gives a bag its size here, since the variety has none: 100
    // bags of 50 pounds are 5000, and the way back must end at 100.
    ToLotUOMf(&pounds, "U", nullptr, variety, 0, "50LB");
    EXPECT_EQ(pounds, 5000);
    FromLotUOMf(&pounds, "U", nullptr, variety, 0, "50LB");
    EXPECT_EQ(pounds, 100);
}

TEST_F(SeedCompany, PureLiveSeedIsPartOfTheBulk)
{
    const DMA variety = make_variety("ALFALFA", 'L', ""), lot = make_lot(variety, "A1", 'L', "");
    change(lot, [](MMD* record) { fdput(record, rec::lot::pls, 1, "8000"); });
    const DMA sub = make_lot(variety, "A1-B", 'L', "");
    // The sub-lot has no share of its own, so the 8000 of its master holds for it.
    change(sub, [lot](MMD* record) { rlput(record, rec::lot::master, 1, lot); });
    EXPECT_EQ(GetLotPLS(sub), 0.8);
    i64 quantity = 800000, price = 20000;
    // 80 live at a share of 0.8 are 100 of bulk, and the price falls from 2.0000 to 1.6000, so
    // that the amount stays 160.
    PureliveToBulk(sub, nullptr, &quantity, &price, 0);
    EXPECT_EQ(quantity, 1000000);
    EXPECT_EQ(price, 16000);
    // The share is given here instead of a lot: half of the 100 is live.
    BulkToPurelive(0, nullptr, &quantity, &price, 5000);
    EXPECT_EQ(quantity, 500000);
    double exact = 10;
    PureliveToBulkf(0, nullptr, &exact, nullptr, 0);
    EXPECT_EQ(exact, 10) << "nobody knows its share";
}

TEST_F(SeedCompany, CostsAreThoseOfTheBasis)
{
    const DMA variety = make_variety("WHEAT", 'L', ""), lot = make_lot(variety, "A1", 'L', "");
    change(lot, [](MMD* record) {
        fdput(record, rec::lot::unit_cost, 1, "450000");
        fdput(record, rec::lot::cost_basis, 1, "100L");
    });
    // 45.0000 for a hundred pounds is 0.4500 for one, and 22.5000 for a bag of 50.
    EXPECT_EQ(unit_cost_of({variety, lot}, {'L'}), 4500);
    EXPECT_EQ(unit_cost_of({variety, lot}, {'U', "50LB"}), 225000);
    // Now the same 45.0000 is the cost of one bag of 50 pounds, which makes 0.9000 a pound.
    change(lot, [](MMD* record) {
        fdput(record, rec::lot::package, 1, "50LB");
        fdput(record, rec::lot::cost_basis, 1, "U");
    });
    EXPECT_EQ(unit_cost_of({variety, lot}, {'L'}), 9000);
    const DMA substitute = make_variety("WHEAT2", 'K', "");
    change(variety, [](MMD* record) { fdput(record, rec::variety::unit_cost, 1, "20000"); });
    // The substitute counts in kilos and its master in pounds. The cost asked for in pounds must
    // be the master's 2.0000 without any conversion from kilos.
    change(substitute, [variety](MMD* record) { rlput(record, rec::variety::master, 1, variety); });
    EXPECT_EQ(unit_cost_of({substitute}, {'L'}), 20000);
}

TEST_F(SeedCompany, CropYearsEndWithTheAllocationYear)
{
    EXPECT_EQ(GetCropYear(dttos("12312026")), 2026);
    Record company(rconel(db, rec::one::company));
    // Until here the year ended with December. The last day of the allocation still belongs to the
    // year that ends, and the next day opens 2027.
    fdput(company, rec::company::values, rec::company::l_allocation_end, "06302026");
    rcwrtd(db, company.release());
    EXPECT_EQ(GetCropYear(dttos("06302026")), 2026);
    EXPECT_EQ(GetCropYear(dttos("07012026")), 2027);
}

TEST_F(SeedCompany, ShipDates)
{
    // A date without a year is the next one from this day on: March falls in 2027, but December is
    // still that of 2026, and "12/20-1/5" runs over the end of the year.
    const u16 written = dttos("12012026");
    const struct {
        const char *typed, *first, *last, *stays;
    } cases[] = {
        {"12/31/2026", "12312026", "12312026", "123126"},
        {"010127-011527", "01012027", "01152027", nullptr},
        {"1-2-27 - 1-5-27", "01022027", "01052027", nullptr},
        {"March", "03012027", "03312027", nullptr},
        {"dec", "12012026", "12312026", nullptr},
        {"FEB 2028", "02012028", "02292028", nullptr},
        {"feb-28", "02012028", "02292028", nullptr},
        {"FEB 28", "02282027", "02282027", "022827"},
        {"3/15", "03152027", "03152027", "031527"},
        {"0315", "03152027", "03152027", "031527"},
        {"15th of March, 2028", "03152028", "03152028", "031528"},
        {"11/20", "11202026", "11202026", "112026"},
        {"12/20-1/5", "12202026", "01052027", nullptr},
        {"March 1-15", "03012027", "03152027", nullptr},
        {"mar - apr", "03012027", "04302027", nullptr},
        {"week 12", "12012026", "12012026", nullptr},
        {"asap", "12012026", "12012026", nullptr},
        {"", "12012026", "12012026", nullptr},
    };
    // A number behind a month is a year or a day by how it is written: "feb-28" is the whole month
    // in 2028, "FEB 28" one day in 2027. What can't be read as a date gives the day of writing
    // twice.
    for (const auto& c : cases) {
        uchar text[100];
        cpn(c.typed, text, 99);
        u16 from, to;
        InterpretShipdte(0, written, text, &from, &to, "");
        EXPECT_EQ(from, dttos(c.first)) << c.typed;
        EXPECT_EQ(to, dttos(c.last)) << c.typed;
        // The text is rewritten only where it names one single day; spans and unreadable words
        // stay as typed.
        EXPECT_STREQ(reinterpret_cast<char*>(text), c.stays ? c.stays : c.typed);
    }
    uchar marked[] = "{{c=red}}123126";
    // The colour mark before the date doesn't disturb the reading, and both places for the results
    // may be null.
    EXPECT_EQ(InterpretShipdte(2, written, marked, nullptr, nullptr, ""), dttos("12312026"));
}
