// The figures of a customer's history.
#include "../../runtime/record/company_fixture.h"
#include "custledger.h"
#include "rec/cr.h"
#include "rec/gl.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/tj.h"

class CustomerFigures : public Company
{
protected:
    struct Posting {
        DMA account;
        const char* cents;
    };

    void SetUp() override
    {
        Company::SetUp();
        KRT_get_global()->G_sys_date = 46000;
        receivable = account(rec::gl::f_receivable);
        other = account(0);
        customer = written(rec::name::file);
    }
    DMA written(int file) { return rcwrtd(db, rcalc(db, u16(file))); }
    DMA account(u32 type)
    {
        MMD* record = rcalc(db, rec::gl::file);
        fixput<u32>(record, rec::gl::type, type);
        return rcwrtd(db, record);
    }
    void post(u16 kind, DMA document, u16 day, std::initializer_list<Posting> lines, u16 flags = 0)
    {
        MMD* entry = rcalc(db, rec::tj::file);
        u16 line = 0;
        for (const Posting& posting : lines) {
            fdput(entry, rec::tj::amount, ++line, posting.cents);
            rlput(entry, rec::tj::account, line, posting.account);
        }
        rlput(entry, rec::tj::document, 1, document);
        rlput(entry, rec::tj::name, 1, customer);
        fixput<u16>(entry, rec::tj::kind, kind);
        fixput<u16>(entry, rec::tj::date, day);
        fixput<u16>(entry, rec::tj::flags, flags);
        rcwrtd(db, entry);
        krt_commit();
    }
    void invoice(u16 day, const char* total, const char* sales, const char* cost, u16 flags = 0)
    {
        MMD* document = rcalc(db, rec::item_si::file);
        fdput(document, rec::item_si::total_line, 1, "1");
        fdput(document, rec::item_si::income_line, 1, "2");
        fdput(document, rec::item_si::cost_line, 1, "3");
        post(rec::tj::k_sales, rcwrtd(db, document), day, {{receivable, total}, {other, sales}, {other, cost}}, flags);
    }
    void order(const char* quantity, const char* price, u16 day, u16 status)
    {
        MMD* record = rcalc(db, rec::item_so::file);
        fdput(record, rec::item_so::ordered, 1, quantity);
        fdput(record, rec::item_so::unit_price, 1, price);
        rlput(record, rec::item_so::customer, 1, customer);
        fixput<u16>(record, rec::item_so::date, day);
        fixput<u16>(record, rec::item_so::status, status);
        rcwrtd(db, record);
        krt_commit();
    }
    std::string figure(DMA name, u16 which) const
    {
        uchar text[21];
        return reinterpret_cast<char*>(RWSnapShot(db, name, which, text));
    }
    DMA receivable = 0, other = 0, customer = 0;
};

TEST_F(CustomerFigures, CountWhatIsInTheBooks)
{
    invoice(45900, "10000", "-10000", "6000");
    invoice(45910, "5000", "-5000", "3000");
    invoice(45920, "900000", "-900000", "1", rec::tj::f_void);
    post(rec::tj::k_receipt, written(rec::cr::file), 45930, {{other, "4000"}, {receivable, "-4000"}});
    order("2", "125000", 45990, 0);
    order("4", "10000", 45990, rec::item_so::f_quote);
    order("8", "10000", 45000, rec::item_so::f_quote);  // an old quote
    order("8", "10000", 45990, rec::item_so::f_closed);
    const struct {
        u16 which;
        const char* shown;
    } figures[] = {{3, "15000"}, {4, "10000"}, {5, "7500"}, {6, "2"}, {7, "3000"}, {8, "400"}, {19, "2900"}};
    for (const auto& f : figures) EXPECT_EQ(figure(customer, f.which), f.shown) << f.which;
    EXPECT_EQ(figure(customer, 13), reinterpret_cast<const char*>(stodt2000(45930)));

    const DMA newcomer = written(rec::name::file);  // nothing to divide by
    for (const u16 which : {0, 1, 2, 5, 7, 8, 10, 13, 14, 15, 16, 20}) EXPECT_EQ(figure(newcomer, which), "") << which;
    EXPECT_EQ(figure(newcomer, 6), "0");
    EXPECT_EQ(figure(0, 6), "");
}
