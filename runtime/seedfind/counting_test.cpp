// How much seed there is, is promised and expected, today and back to any day.
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/one.h"
#include "rec/process.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"
#include "rec/seed_si.h"
#include "rec/item_si.h"
#include "rec/tj.h"
#include "seedfind.h"
#include "stock_fixture.h"

class Counts : public SeedCompany
{
protected:
    void SetUp() override
    {
        SeedCompany::SetUp();
        KRT_get_global()->G_sys_date = dttos("12222026");
        variety = make_variety("ALFALFA", 'L', "");
        substitute = make_variety("HOUSE", 'L', "");
        lot = make_lot(variety, "A1", 'L', "50LB");
        change(variety, [this](MMD* record) { rlput(record, rec::variety::substitutes, 1, substitute); });
        change(substitute, [this](MMD* record) { rlput(record, rec::variety::master, 1, variety); });
    }
    void settings(const char* lines)
    {
        MMD* record = rconel(db, rec::one::company);
        fdput(record, rec::company::settings, 0, lines);
        ASSERT_TRUE(rcwrtd(db, record));
        krt_commit();
    }
    struct Line {
        DMA variety, lot;
        const char *quantity, *unit = "L", *package = "";
    };
    DMA order(std::initializer_list<Line> lines, const std::function<void(MMD*)>& rest = nullptr)
    {
        using namespace rec::seed_so;
        MMD* record = rcalc(db, file);
        fixput<u16>(record, date, dttos("12012026"));
        u16 n = 0;
        for (const Line& line : lines) {
            rlput(record, rec::seed_so::variety, ++n, line.variety);
            rlput(record, rec::seed_so::lot, n, line.lot);
            fdput(record, quantity, n, line.quantity);
            fdput(record, unit, n, line.unit);
            fdput(record, package, n, line.package);
        }
        if (rest) rest(record);
        const DMA address = rcwrtd(db, record);
        for (const Line& line : lines) {
            list(line.variety, rec::variety::committing, address);
            if (line.lot) list(line.lot, rec::lot::committing, address);
        }
        return address;
    }
    void list(DMA in, u16 relation, DMA document)
    {
        change(in, [&](MMD* record) { rlput(record, relation, u16(rllin(record, relation) + 1), document); });
    }
    DMA purchase(DMA of, const char* quantity, const char* codes = "", const char* year = "")
    {
        using namespace rec::seed_po;
        MMD* record = rcalc(db, file);
        fixput<u16>(record, date, dttos("12012026"));
        fdput(record, rec::seed_po::codes, 1, codes);
        fdput(record, crop_year, 1, year);
        rlput(record, rec::seed_po::variety, 1, of);
        fdput(record, open_quantity, 1, quantity);
        fdput(record, unit, 1, "L");
        return rcwrtd(db, record);
    }
    SeedCount count(const Seed& seed, const Counting& how = {}) const { return count_seed(db, seed, how); }
    // An invoice with its entry; it moves what its lines say.
    DMA invoice(u16 file, const SeedSlots& slots, const char* day, i64 quantity)
    {
        MMD* entry = rcalc(db, rec::tj::file);
        fixput<u16>(entry, rec::tj::date, dttos(day));
        const DMA posted = rcwrtd(db, entry);
        MMD* record = rcalc(db, file);
        rlput(record, rec::item_si::journal, 1, posted);
        rlput(record, slots.variety, 1, variety);
        rlput(record, slots.lot, 1, lot);
        SeedMove move;
        move.seed = {variety, lot};
        move.quantity = quantity;
        EXPECT_TRUE(move_seed(db, move));
        store_seed(record, slots, {&move, 1});
        return rcwrtd(db, record);
    }
    DMA variety = 0, substitute = 0, lot = 0;
};

TEST_F(Counts, CommittedOnOrders)
{
    order({{variety, lot, "100"}, {variety, 0, "2", "U", "25LB"}, {substitute, 0, "7"}, {lot, 0, "999"}});
    order({{variety, lot, "50"}, {variety, lot, "30"}},
          [](MMD* record) { fdput(record, rec::seed_so::line_codes, 2, "C"); });
    order({{variety, lot, "1000"}},
          [](MMD* record) { fixput<u16>(record, rec::seed_so::status, rec::seed_so::f_closed); });
    order({{variety, lot, "80"}}, [](MMD* record) {
        fdput(record, rec::seed_so::pls_mark, 1, ".");
        fdput(record, rec::seed_so::pls_factor, 1, "8000");
    });
    order({{variety, lot, "500"}}, [](MMD* record) { fdput(record, rec::seed_so::crop_year, 1, "2027"); });
    EXPECT_EQ(count({variety}).committed, 3070000);
    EXPECT_EQ(count({variety}).committed_without_lot, 570000);
    EXPECT_EQ(count({substitute}).committed, 3070000) << "its seed is the master's";
    EXPECT_EQ(count({variety, lot}).committed, 2500000);
    EXPECT_EQ(count({variety, lot}, {.all_years = true}).committed, 7500000);
    settings("INCLUDEALLCOMMITTED=Y");
    EXPECT_EQ(count({variety, lot}).committed, 7500000);
    i64 sum = 0;
    each_use(db, {variety}, {}, [&sum](const SeedUse& use) { return (sum += use.quantity) != 0; });
    EXPECT_EQ(sum, count({variety}).committed) << "the list adds up";
}

TEST_F(Counts, ExpectedOnOrdersAndFromProcessing)
{
    purchase(variety, "100");
    purchase(substitute, "");
    for (const char* codes : {"0", "1", "C"}) purchase(variety, "1000", codes);
    purchase(variety, "1000", "", "2027");
    purchase(variety, "40", "D");
    MMD* process = rcalc(db, rec::process::file);
    fixput<u16>(process, rec::process::status, rec::process::f_commits_only);
    rlput(process, rec::process::out_variety, 1, variety);
    rlput(process, rec::process::out_lot, 1, lot);
    fdput(process, rec::process::out_quantity, 1, "60000");
    fdput(process, rec::process::out_unit, 1, "L");
    list(variety, rec::variety::expecting, rcwrtd(db, process));
    EXPECT_EQ(count({variety}).expected, 1470000);
    EXPECT_EQ(count({variety}, {.all_kinds = false}).expected, 1410000);
    EXPECT_EQ(count({variety, lot}).expected, 60000);
    settings("NOPRODINEXPECTED=Y");
    EXPECT_EQ(count({variety}).expected, 1070000);
}

TEST_F(Counts, LotsByWhatTheyMayBeUsedFor)
{
    const auto stock = [this](const char* number, const char* codes, i64 quantity) {
        const DMA address = make_lot(variety, number, 'L', "");
        SeedMove move;
        move.seed = {variety, address};
        move.quantity = quantity;
        move.measure = {'L', "50LB:SOUTH"};
        EXPECT_TRUE(move_seed(db, move));
        change(address, [codes](MMD* record) { fdput(record, rec::lot::codes, 1, codes); });
    };
    stock("B1", "CNS,RJT", 10000);
    stock("B2", "RTN", 20000);
    stock("B3", "STK", 40000);
    stock("B4", "", 80000);
    stock("B5", "DRM,RJT", 160000);
    SeedCount all = count({variety});
    EXPECT_EQ(all.on_hand, 310000);
    EXPECT_EQ(all.consigned, 10000);
    EXPECT_EQ(all.rejected, 20000);
    EXPECT_EQ(all.not_for_sale, 40000);
    settings("STOPSALELOCATION=North,South");
    EXPECT_EQ(count({variety}).not_for_sale, 120000);
    EXPECT_EQ(count({variety}, {.all_kinds = false}).not_for_sale, 40000);
    EXPECT_EQ(count({variety}, {.in = {'L', "50LB"}, .only_package = true}).on_hand, 150000);
    EXPECT_EQ(count({variety}, {.in = {'L', ":NORTH"}, .only_package = true}).on_hand, 0);
}

TEST_F(Counts, BackToADay)
{
    invoice(rec::seed_pi::file, seed_bought, "06152026", 1000000);
    const DMA sale = invoice(rec::item_si::file, seed_sold, "07012026", -300000);
    const DMA second = invoice(rec::seed_pi::file, seed_bought, "08012026", 50000);
    change(second, [](MMD* record) { fixput<u16>(record, rec::seed_pi::received_on, dttos("06202026")); });
    const auto on = [this](const char* day) { return count({variety}, {.day = dttos(day)}).on_hand; };
    EXPECT_EQ(on("12222026"), 750000);
    EXPECT_EQ(on("07012026"), 750000);
    EXPECT_EQ(on("06302026"), 1050000);
    EXPECT_EQ(on("06192026"), 1000000);
    EXPECT_EQ(on("06142026"), 0);
    EXPECT_EQ(count({variety, lot}, {.in = {'U'}, .day = dttos("06302026")}).on_hand, 21000);
    EXPECT_TRUE(take_back_seed(db, seed_on(Record(rcred(db, sale)), seed_sold)[0]));
    change(sale, [](MMD* record) { fixput<u16>(record, rec::item_si::status, rec::doc::f_void); });
    EXPECT_EQ(on("06302026"), 1050000) << "a void sale has never moved anything";
}

TEST_F(Counts, PlacesThatMovedSinceADayOneByOne)
{
    const std::string package = "BAGSOFTHEOLDKINDWITHTHEREDLABEL50LB";
    const DMA bought = invoice(rec::seed_pi::file, seed_bought, "06152026", 1000000);
    change(bought, [&package](MMD* record) {
        rlput(record, seed_bought.lot, 1, 0);
        fdput(record, seed_bought.package, 1, package.c_str());
        fdput(record, seed_bought.quantity, 1, "100");
        fdput(record, seed_bought.unit, 1, "L");
        fdput(record, seed_bought.moved, 1, "");  // imported: it did what it says
    });
    SeedfindStatic block{};
    krt_pws()->Seedfind = &block;
    const u16 day = dttos("06012026");
    doubleint moved = 0;
    uchar place[100] = {};
    EXPECT_EQ(cutoff_date(1, day, 0, &moved, "L", variety, place), 1);
    EXPECT_EQ(moved, 1000000);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(place)), package + ":HER");
    EXPECT_EQ(cutoff_date(1, day, 0, &moved, "L", variety, place), 0) << "there is no other";
    krt_pws()->Seedfind = nullptr;
}
