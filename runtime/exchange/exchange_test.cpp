// Amounts in other currencies.
#include "../record/company_fixture.h"
#include "text.h"
#include "rec/one.h"
#include "rec/rates.h"
#include "rec/screen.h"

// A screen with two amounts and their twins: UP on 2 and 3, AM on 4 and 5; the date stands on 6.
class Exchange : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        MMD* rates = rconel(db, rec::one::rates);
        fdput(rates, rec::rates::name, 0,
              "DOLLAR\xFF"
              "EURO\xFFPESO");
        fdput(rates, rec::rates::symbol, 0,
              "$\xFF"
              "EUR\xFFP");
        fdput(rates, rec::rates::rates, 2,
              "01012025=1.10\xFE"
              "06012025=1.25");
        fdput(rates, rec::rates::rates, 3, "01012026=0.05");
        ASSERT_TRUE(rcwrtd(db, rates));
        krt_commit();
        pws = krt_pws();
        pws->screenMMD = rctmp();
        fdput(pws->screenMMD, rec::screen::label, 0,
              "!B\xFFUP\xFFUP$\xFF"
              "AM\xFF"
              "AM$\xFF"
              "DT\xFFNOTE");
        pws->screenRCD = rctmp();
        pws->DatePrompt = 6;
        pws->G_dbapl = db;
        cpn("EURO", pws->G_CurrentCurrency, 19);
        pws->G_6control |= GC6_FOREIGN_CURRENCY;
        pws->BaseCurrencyStored = 0;
        // Without a handle the text goes to the screen's own record, so screenRCD has to be set
        // before this line.
        fdput(nullptr, 6, 1, "07042025");
    }
    void TearDown() override
    {
        // The pointer is emptied before the record is released, so pws does not keep the address
        // of a released record.
        fremod(std::exchange(pws->screenMMD, nullptr));
        fremod(std::exchange(pws->screenRCD, nullptr));
        pws->G_6control = 0;
        Company::TearDown();
    }
    static std::string at(int prompt) { return std::string(ctext(fdget(nullptr, prompt, 0)).whole()); }
    PWS* pws = nullptr;
};

TEST_F(Exchange, RatesOfTheDay)
{
    // 10000 becomes 11000 at 1.10 on the last day of May and 12500 at 1.25 a day later. -3 gives
    // -3.75 and is rounded to -4. An empty currency means the current one, EURO. PESO has a symbol
    // but no rate yet, CROWN has neither, and both amounts stay as they are.
    struct {
        const char *day, *currency;
        i64 amount;
        int to_base;
        i64 result;
        const char* symbol;
    } cases[] = {
        {"05312025", "EURO", 10000, 1, 11000, "EUR"}, {"06012025", "EURO", 10000, 1, 12500, "EUR"},
        {"07042025", "EURO", 12500, 0, 10000, "EUR"}, {"07042025", "EURO", -3, 1, -4, "EUR"},
        {"07042025", "DOLLAR", 777, 1, 777, "$"},     {"07042025", "", 100, 1, 125, "EUR"},
        {"07042025", "PESO", 500, 1, 500, "P"},       {"07042025", "CROWN", 500, 1, 500, ""},
    };
    for (auto& c : cases) {
        doubleint amount = c.amount;
        uchar symbol[12];
        EXPECT_EQ(ExchangeCurrency(db, dttos(c.day), c.currency, &amount, symbol, c.to_base), c.result) << c.currency;
        EXPECT_EQ(amount, c.result);
        EXPECT_EQ(std::string(ctext(symbol).whole()), c.symbol);
    }
    // With the control bits cleared even EURO is left alone, and the caller may pass no symbol
    // buffer.
    pws->G_6control = 0;
    doubleint amount = 100;
    EXPECT_EQ(ExchangeCurrency(db, dttos("07042025"), "EURO", &amount, nullptr, 1), 100);
}

// Typed amounts come back from a filing exactly as they were typed, however often that happens.
TEST_F(Exchange, TypedAmountsDoNotDrift)
{
    fdput(nullptr, 4, 0,
          "333\xFF\xFF"
          "1");
    for (u16 line : {1, 2, 3}) StoreBasePrompt(db, 0, 4, line);
    EXPECT_EQ(at(5),
              "416250000\xFF\xFF"
              "1250000");
    // Each direction is called twice, since a second call must not convert again. The 1 becomes
    // 1.25, is shown as 1 and still returns as 1.
    for (int again = 0; again < 3; ++again) {
        ScreenToBaseCurrency();
        ScreenToBaseCurrency();
        EXPECT_EQ(at(4),
                  "416\xFF\xFF"
                  "1");
        FromBaseCurrency();
        FromBaseCurrency();
        EXPECT_EQ(at(4),
                  "333\xFF\xFF"
                  "1");
    }
}

TEST_F(Exchange, ALoadedDocumentIsShownConverted)
{
    // Prompt 2 has a twin and is divided by 1.25, while its twin keeps the loaded amount in
    // millionths. NOTE on 7 has no twin and stays untouched.
    fdput(nullptr, 2, 0, "12500");
    fdput(nullptr, 7, 0, "12500");
    FromBaseCurrency();
    EXPECT_EQ(at(2), "10000");
    EXPECT_EQ(at(3), "12500000000");
    EXPECT_EQ(at(7), "12500");
    fdput(nullptr, 4, 1, "2500");
    StoreBasePromptThenExchange(db, 0, 4, 1);
    EXPECT_EQ(at(4), "2000");
}

TEST_F(Exchange, NothingIsFiledWithoutARate)
{
    EXPECT_TRUE(CanWeFile(db));
    // EURO has a rate on the screen's date and may be filed; PESO has none before 2026, so the
    // refusal names currency and date.
    cpn("PESO", pws->G_CurrentCurrency, 19);
    EXPECT_FALSE(CanWeFile(db));
    EXPECT_EQ(told, "There is no exchange rate for PESO on 07/04/2025.");
}
