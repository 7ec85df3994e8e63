// Flags, terms and document numbers.
#include <gtest/gtest.h>
#include "bookcommon.h"

// Makes a string of the result, so that EXPECT_EQ compares characters and not addresses.
static std::string str(const uchar* text) { return reinterpret_cast<const char*>(text); }

TEST(Flags, LettersAndBitsAreInverse)
{
    // Bits count from 0 and letters go on after 9: 0x401 is bits 0 and 10, hence "0,A", and the
    // highest bit, 31, is "V".
    const struct {
        u32 bits;
        const char* letters;
    } cases[] = {{0, ""}, {0x21, "0,5"}, {0x401, "0,A"}, {0x80000000, "V"}, {0x5, "0,2"}};
    for (const auto& c : cases) {
        EXPECT_EQ(str(flagtb(c.bits)), c.letters);
        EXPECT_EQ(btflag(c.letters), c.bits);
    }
    // Runs through 1, 10, 37 and on, which mixes the bits well. Once the 32-bit product wraps to
    // something no larger, the step gives 0 and the loop ends.
    for (u32 bits = 1; bits; bits = bits * 3 + 7 > bits ? bits * 3 + 7 : 0) EXPECT_EQ(btflag(flagtb(bits)), bits);
    // "w" lies beyond "V" and "&" is no letter, so both are passed over and only bit 10 of "a"
    // remains.
    EXPECT_EQ(btflag("w,&,a"), 0x400u);
    // The literal is split because "A" is a hex digit and would be read as part of the \xff before
    // it. Byte 255 ends the flags, so the "A" behind it must not count.
    EXPECT_EQ(btflag("0\xff"
                     "A"),
              0x1u);  // a line's own
}

TEST(Terms, TextComesBackFromItsParsedForm)
{
    // The discount is in hundredths of a percent: 1.5% is 150. A percentage that is no cash
    // discount, as in "50% down", or one too large to hold stays in the text and leaves both
    // discount numbers 0.
    const struct {
        const char *typed, *shown;
        u32 flags;
        u16 day_count, discount, discount_days;
    } cases[] = {
        {"net 30", "NET 30", TERMS_NET, 30, 0, 0},
        {"2% 10 NET 30", "2% 10 NET 30", TERMS_NET, 30, 200, 10},
        {"2 % 10 NET 30", "2% 10 NET 30", TERMS_NET, 30, 200, 10},
        {"1.5 % 10 net 30", "1.5% 10 NET 30", TERMS_NET, 30, 150, 10},
        {"due 12/25", "DUE 12/25", 0, 0, 0, 0},
        {"2/10, n/30", "2% 10 NET 30", TERMS_NET, 30, 200, 10},
        {"2%/10, net 30", "2% 10 NET 30", TERMS_NET, 30, 200, 10},
        {"NET30", "NET 30", TERMS_NET, 30, 0, 0},
        {"44444444444% 10 net 30", "NET 30 44444444444% 10", TERMS_NET, 30, 0, 0},
        {"1.5/15, n 45", "1.5% 15 NET 45", TERMS_NET, 45, 150, 15},
        {"60 days", "NET 60", TERMS_NET, 60, 0, 0},
        {"14", "NET 14", TERMS_NET, 14, 0, 0},
        {"COD", "COD", TERMS_ON_RECEIPT, 0, 0, 0},
        {"Due on receipt", "DUE ON RECEIPT", TERMS_ON_RECEIPT, 0, 0, 0},
        {"Cash on delivery", "COD", TERMS_ON_RECEIPT, 0, 0, 0},
        {"Cash in advance", "CASH IN ADVANCE", 0, 0, 0, 0},
        {"Net cash 30 days", "NET 30 DAYS", TERMS_NET, 30, 0, 0},
        {"2% cash discount within 10 days, net 30", "2% 10 NET 30", TERMS_NET, 30, 200, 10},
        {"50% down, rest net 30", "NET 30 50% DOWN REST", TERMS_NET, 30, 0, 0},
        {"1/3 down", "1/3 DOWN", 0, 0, 0, 0},
        {"Net 30, 1.5 % a month after", "NET 30 1.5% A MONTH AFTER", TERMS_NET, 30, 0, 0},
        {"Check", "CHECK", TERMS_CHECK | TERMS_CASH | TERMS_CASH_SALE, 0, 0, 0},
        {"cash,cc", "CASH,CC", TERMS_CASH | TERMS_CASH_SALE | TERMS_CARD, 0, 0, 0},
        {"Credit card", "CC", TERMS_CARD, 0, 0, 0},
        {"debit card", "DC", TERMS_DEBIT_CARD, 0, 0, 0},
        {"NET 30,CRMEMO", "NET 30,CRMEMO", TERMS_NET | TERMS_CREDIT_MEMO, 30, 0, 0},
        {"NET 30 on pickup;Yr 2018", "NET 30 ON PICKUP;Yr 2018", TERMS_NET, 30, 0, 0},
    };
    for (const auto& c : cases) {
        term_struct terms, again;
        uchar text[80];
        cvterms(0, c.typed, &terms, text, sizeof text);
        EXPECT_EQ(str(text), c.shown) << c.typed;
        EXPECT_EQ(terms.terms_flags, c.flags) << c.typed;
        EXPECT_EQ(terms.day_count, c.day_count) << c.typed;
        EXPECT_EQ(terms.discount, c.discount) << c.typed;
        EXPECT_EQ(terms.discount_days, c.discount_days) << c.typed;
        // The shown text is read again without asking for text back. It must give the same terms,
        // or they would change each time a record is shown and saved.
        cvterms(0, text, &again, nullptr, 0);
        // Compares the bytes of the whole struct, so cvterms has to fill all of it, whatever was
        // typed.
        EXPECT_EQ(std::memcmp(&terms, &again, sizeof terms), 0) << c.typed;
    }
    term_struct terms;
    uchar text[12];
    // There is room for 11 characters, which would end within "SOMETHING". The word must be
    // dropped whole and not cut.
    cvterms(0, "NET 30 SOMETHING LONG", &terms, text, sizeof text);
    EXPECT_EQ(str(text), "NET 30");
}

TEST(Terms, DueDateAndDiscount)
{
    term_struct terms;
    cvterms(0, "2% 10 NET 30", &terms, nullptr, 0);
    uchar date[9] = "01152026";
    // 30 days from January 15 are 16 to the end of the month and 14 more.
    EXPECT_EQ(str(get_duedate(&terms, date)), "02142026");
    double rate;
    // January 25 is the tenth day after the 15th and still earns the 2%; a day later the rate is
    // 0.
    calc_discount(&terms, "01152026", "01252026", &rate);
    EXPECT_DOUBLE_EQ(rate, 0.02);
    calc_discount(&terms, "01152026", "01262026", &rate);
    EXPECT_DOUBLE_EQ(rate, 0);
    // Terms may name a date in place of a number of days; the date of the document then doesn't
    // matter.
    cvterms(0, "NET 03/01/26", &terms, nullptr, 0);
    uchar fixed[9] = "01152026";
    EXPECT_EQ(str(get_duedate(&terms, fixed)), "03012026");
}

TEST(Numbers, TheNextDocumentNumber)
{
    // Only the last group of digits is raised, in "7A09" the "09". A group of nines grows by one
    // digit and moves what follows it, and a number without digits gets a 1 at its end.
    const char* cases[][2] = {{"P000123", "P000124"}, {"A9-B", "A10-B"}, {"999", "1000"}, {"X", "X1"}, {"", "1"},
                              {"7A09", "7A10"}};
    for (const auto& c : cases) {
        // incdoc writes in place and may add a character, so the buffer must be longer than the
        // number.
        uchar number[40];
        cpn(c[0], number, 39);
        EXPECT_EQ(str(incdoc(number)), c[1]);
    }
}
