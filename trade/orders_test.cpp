// What invoices take from orders and give back to them.
#include "../runtime/record/company_fixture.h"
#include "orders.h"
#include "rec/aux.h"
#include "rec/inv.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "rec/variety.h"

using namespace trade;

// Hammers are ordered on two lines, five and ten, and nails from lot L7 on a third.
class Ordered : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        hammer = make(rec::inv::file, "HAMMER");
        nail = make(rec::inv::file, "NAIL");
        lot = make(rec::aux::file, "L7");
        order = make(rec::item_po::file, "3101");
        Record record(rcredl(db, order));
        const char* const quantities[] = {"5", "10", "2.5"};
        for (u16 line = 1; line <= 3; ++line)
            for (const int field : {rec::item_po::ordered, rec::item_po::open})
                fdput(record, field, line, quantities[line - 1]);
        fdput(record, rec::item_po::invoices_left, 0, "-1");
        for (const u16 line : {1, 2}) rlput(record, rec::item_po::item, line, hammer);
        rlput(record, rec::item_po::item, 3, nail);
        rlput(record, rec::item_po::lot, 3, lot);
        rcwrt(db, record);
        ASSERT_TRUE(list_in_goods(db, record, purchase_lists, true));
        krt_commit();
    }
    DMA make(u16 file, const char* number)
    {
        MMD* record = rcalc(db, file);
        fdput(record, 1, 1, number);
        return rcwrtd(db, record);
    }
    void put(int field, const char* value)
    {
        Record record(rcredl(db, order));
        fdput(record, field, 0, value);
        rcwrtd(db, record.release());
    }
    Goods goods(DMA item, i64 quantity, DMA from_lot = 0) const
    {
        Goods g;
        g.item = item;
        g.quantity = Quantity(quantity);
        g.lot = from_lot;
        return g;
    }
    // Each has an invoice of its own.
    Drawn take(const std::vector<Goods>& lines)
    {
        InvoicedLines invoiced(lines);
        const Record invoice(rcred(db, invoices.emplace_back(make(rec::item_pi::file, "B"))));
        invoiced.record = invoice;
        return take_from_order(db, order, invoiced, 40000);
    }
    void give_back(size_t number) { EXPECT_TRUE(give_back_to_order(db, order, invoices[number - 1])); }
    std::string open() const
    {
        const Record record(rcred(db, order));
        std::string text;
        for (u16 line = 1; line <= 3; ++line) text += ::text(record, rec::item_po::open, line) + " ";
        return text + (fixget<u16>(record, rec::item_po::status) & rec::item_po::f_closed ? "closed" : "open");
    }
    bool is_listed(DMA in, u16 relation) const
    {
        const Record record(rcred(db, in));
        return rllin(record, relation) == 1 && rlget(record, relation, 1) == order;
    }
    DMA hammer = 0, nail = 0, lot = 0, order = 0;
    std::vector<DMA> invoices;
};

TEST_F(Ordered, GoodsAreTakenLineAfterLineAndGivenBack)
{
    EXPECT_EQ(take({goods(hammer, 120000)}), Drawn::partly);
    EXPECT_EQ(open(), "0 3 2.5 open");
    give_back(1);
    EXPECT_EQ(open(), "5 10 2.5 open");
    take({goods(hammer, 200000)});
    EXPECT_EQ(open(), "0 0 2.5 open");
    give_back(2);
    EXPECT_EQ(open(), "5 10 2.5 open");
}

TEST_F(Ordered, LinesOfTheSameGoodsKeepTheirOrder)
{
    take({goods(hammer, 20000), goods(hammer, 70000)});
    EXPECT_EQ(open(), "3 3 2.5 open");
    take({goods(hammer, 0), goods(hammer, 30000)});
    EXPECT_EQ(open(), "3 0 2.5 open");
    give_back(2);
    give_back(1);
    EXPECT_EQ(open(), "5 10 2.5 open");
}

TEST_F(Ordered, WhatCameBeyondItIsGivenBackFirst)
{
    take({goods(hammer, 100000)});
    take({goods(hammer, 70000)});
    EXPECT_EQ(open(), "0 0 2.5 open");
    give_back(2);  // five of them had been ordered
    take({goods(hammer, 50000)});
    EXPECT_EQ(open(), "0 0 2.5 open");
    take({goods(nail, 25000, lot)});
    take({goods(hammer, 10000)});
    give_back(5);
    EXPECT_EQ(open(), "0 0 0 closed");
}

TEST_F(Ordered, AnotherLotIsNotWhatWasOrdered)
{
    take({goods(nail, 10000), goods(hammer, 15000, lot)});
    EXPECT_EQ(open(), "3.5 10 2.5 open");
    take({goods(nail, 12500, lot)});
    EXPECT_EQ(open(), "3.5 10 1.25 open");
}

TEST_F(Ordered, IsClosedWithItsLastGoodsAndOpenAgainWithoutThem)
{
    const std::vector<Goods> all{goods(hammer, 150000), {}, goods(nail, 25000, lot)};
    EXPECT_TRUE(is_listed(hammer, rec::inv::orders_in));
    EXPECT_EQ(take(all), Drawn::wholly);
    EXPECT_EQ(open(), "0 0 0 closed");
    EXPECT_FALSE(is_listed(hammer, rec::inv::orders_in));
    EXPECT_FALSE(is_listed(lot, rec::aux::orders_in));
    give_back(1);
    EXPECT_EQ(open(), "5 10 2.5 open");
    EXPECT_TRUE(is_listed(hammer, rec::inv::orders_in));
    EXPECT_TRUE(is_listed(lot, rec::aux::orders_in));
}

TEST_F(Ordered, IsForSoManyInvoices)
{
    put(rec::item_po::invoices_left, "2");
    const std::vector<Goods> one{goods(hammer, 10000)};
    take(one);
    EXPECT_EQ(open(), "4 10 2.5 open");
    take(one);
    EXPECT_EQ(open(), "3 10 2.5 closed");
    give_back(2);
    EXPECT_EQ(open(), "4 10 2.5 open");
    EXPECT_EQ(text(Record(rcred(db, order)), rec::item_po::invoices_left), "1");
}

TEST_F(Ordered, AStandingOrderKeepsItsQuantities)
{
    put(rec::item_po::cycle, "M30");
    const std::vector<Goods> five{goods(hammer, 50000)};
    EXPECT_EQ(take(five), Drawn::wholly);  // nothing of it is missing
    EXPECT_EQ(open(), "5 10 2.5 open");
    give_back(1);
    EXPECT_EQ(open(), "5 10 2.5 open");
}

// Relations of an item that name its parts are those of a variety that name open orders, of all clerks.
TEST(Goods, VarietiesHaveNoParts)
{
    struct SeedHouse : Company {
        SeedHouse() { edition = "SEED"; }
        void TestBody() override {}
        void files()
        {
            SetUp();
            const auto make = [&](u16 file) { return rcwrtd(db, rcalc(db, file)); };
            const DMA order = make(rec::item_po::file);
            Record variety(rcalc(db, rec::variety::file));
            rlput(variety, rec::variety::expecting, 1, order);
            const DMA address = rcwrtd(db, variety.release());
            krt_commit();
            std::set<DMA> links{address};
            add_moved_along(db, links);
            EXPECT_EQ(links.size(), 1u);
            TearDown();
        }
    };
    SeedHouse().files();
}
