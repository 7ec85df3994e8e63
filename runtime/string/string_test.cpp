// Texts: copying, comparing, finding, and numbers in them.
#include <gtest/gtest.h>
#include "text.h"

// A zeroed text to edit in place. The start text is limited to 199 characters so that a closing
// zero always remains, and the conversions let it stand wherever a uchar pointer is expected.
struct buffer {
    uchar text[200] = {};
    explicit buffer(const char* start = "") { cpc(start, text, 199); }
    operator uchar*() { return text; }
    operator const uchar*() const { return text; }
};

// Takes the whole text, not just its first line, so that expectations can show what stands behind
// a 255.
static std::string str(ctext text) { return std::string(text.whole()); }

TEST(Copy, EndsAtTheLineAndAtTheSize)
{
    buffer to;
    EXPECT_EQ(str(cpn("one\xFFtwo", to, 10)), "one");
    EXPECT_EQ(str(cpn("abcdef", to, 4)), "abcd");
    EXPECT_EQ(str(cpc("one\xFFtwo", to, 10)), "one\xFFtwo");
    EXPECT_EQ(str(cpn(nullptr, to, 10)), "");
    buffer same("abcdef");
    // Source and target overlap here; the copy has to come out right all the same.
    EXPECT_EQ(str(cpn(same.text + 2, same, 10)), "cdef");

    buffer whole("ab");
    // The limit covers the text already there: "ab", "cd" and "efg" make 7. Each part counts up to
    // its line end, so the one that starts with 255 adds nothing, and the null pointer closes the
    // list.
    EXPECT_EQ(str(cpcat(7, whole, "cd\xFFxx", "\xFF", "efghij", "kl", nullptr)), "abcdefg");
    EXPECT_EQ(str(_chars(to, '-', 500, 20)), std::string(20, '-'));
}

TEST(Copy, Pieces)
{
    EXPECT_EQ(str(sinstr("abcdef", 2, 4)), "bcd");
    // Negative places count from the end, with -1 for the last character.
    EXPECT_EQ(str(sinstr("abcdef", -2, -1)), "ef");
    EXPECT_EQ(str(sinstr("abc", 5, 9)), "");
    EXPECT_EQ(str(GetSeg("a,b,c", 3, ',')), "c");
    EXPECT_EQ(str(GetSeg("a,b,c", 4, ',')), "");
    // The literal is split because "b" is a hexadecimal digit and would otherwise be taken into
    // the escape before it.
    EXPECT_EQ(str(GetSeg("a\xFF"
                         "b",
                         2, 255)),
              "b");
    buffer word("abc"), none;
    // The answer points at the last character, not at the closing zero; for an empty text it is
    // the start.
    EXPECT_EQ(*fndend(word), 'c');
    EXPECT_EQ(fndend(none), none.text);
}

TEST(Compare, SignAndLetterCase)
{
    EXPECT_EQ(cmpb("abc", "abd"), -1);
    EXPECT_EQ(cmpb("abc", "ab"), 1);
    // Bytes compare as unsigned: 0x82 comes after "z", though as a signed char it would be
    // negative.
    EXPECT_EQ(cmpb("\x82", "z"), 1);
    EXPECT_EQ(cmpb("abc\xFFx", "abc\xFFy"), 0);
    // 0x81 and 0x9A are the small and capital form of one letter in the table of letter cases.
    EXPECT_EQ(cmpbn("M\x81LLER", "m\x9Aller"), 0);
    EXPECT_EQ(cmpbc("abcd", "abxx", 2), 0);
    EXPECT_EQ(cmpbcn("ABcd", "abxx", 3), -1);

    // A star stands for any rest, even none, and a question mark for exactly one character. Where
    // pattern and text differ, the sign tells which of them sorts first: "4?00" comes before
    // "4101" by its last digit.
    struct {
        const char *pattern, *text;
        int result;
    } cases[] = {
        {"4*", "4000", 0},  {"4?00", "4100", 0}, {"4?00", "4101", -1}, {"400", "4000", -1},
        {"4000", "400", 1}, {"5*", "4000", 1},   {"*", "", 0},         {"?", "", 1},
    };
    for (auto& c : cases) EXPECT_EQ(cmpbz(c.pattern, c.text), c.result) << c.pattern << " " << c.text;
}

TEST(Find, Positions)
{
    EXPECT_EQ(srhc("abcb", 'b'), 2);
    EXPECT_EQ(srhbc("abcb", 'b'), 4);
    EXPECT_EQ(srhc("ab\xFF"
                   "c",
                   255),
              3);
    EXPECT_EQ(srhc("ab", 255), 0);
    EXPECT_EQ(srhs("abcabc", "ca"), 3);
    EXPECT_EQ(srhs("abc", ""), 0);
    EXPECT_EQ(srhsn("Net 30 Days", "DAYS"), 8);
    // The set is not searched as a text: the first character that is in it counts, here "?" at
    // place 3.
    EXPECT_EQ(srhm("12?4", "*?"), 3);
    EXPECT_EQ(countch("a,b,c", ','), 2);
}

TEST(Edit, InPlace)
{
    // Every edit has the same signature, works in a fresh buffer and returns the text. For
    // rmvtrlz, zeros go only behind a point, so "5000" has to stay, and "7.00" loses its point as
    // well.
    struct {
        uchar* (*edit)(uchar*);
        const char *from, *to;
    } cases[] = {
        {ucl,
         "m\x81ller\xFF"
         "a",
         "M\x9ALLER\xFF"
         "A"},
        {lcs, "AB\x8E", "ab\x84"},
        {rmvwhite, " a b\t", "ab"},
        {rmvled, "  a b ", "a b "},
        {rmvtrl, " a b  ", " a b"},
        {rmvnan, "A-1 /b.", "A1b"},
        {rmvnnm, "(555) 12-3", "555123"},
        {rmvtrlz, "98.50", "98.5"},
        {rmvtrlz, "7.00", "7"},
        {rmvtrlz, "5000", "5000"},
    };
    for (auto& c : cases) {
        buffer text(c.from);
        EXPECT_EQ(str(c.edit(text)), c.to) << c.from;
    }
    buffer text("a-b-c");
    EXPECT_EQ(str(rmvchr(text, "-c")), "ab");
    EXPECT_EQ(str(scrnch(text, 5)), "");
    buffer date("11052013");
    // The hind slash goes in first; the other way round, the first one would shift the place of
    // the second.
    EXPECT_EQ(str(insert(insert(date, '/', 4), '/', 2)), "11/05/2013");
    // insert answers a new text and leaves its source alone.
    EXPECT_EQ(str(date), "11052013");
    EXPECT_EQ(str(insert("123", '-', 5)), "123");
}

TEST(Codes, OnlyWholeMembersCount)
{
    EXPECT_TRUE(CheckFlagString("PD, K,10", "K"));
    // "P" and "1" only begin members of the list, and that is no match.
    EXPECT_FALSE(CheckFlagString("PD,10,12", "P,1"));
    // Either side may be a list, and one common member is enough.
    EXPECT_TRUE(CheckFlagString("0", "0,1"));
    EXPECT_FALSE(CheckFlagString("a,b", ""));

    buffer list;
    EXPECT_TRUE(SetFlagString(list, 20, "6"));
    EXPECT_TRUE(SetFlagString(list, 20, "G"));
    // A member that is already there is not added again, and the answer is false.
    EXPECT_FALSE(SetFlagString(list, 20, "6"));
    EXPECT_EQ(str(list), "6,G");
    // "6,G,LONG" would exceed 4 characters. The list must stay as it was, not take a part of the
    // new member.
    EXPECT_FALSE(SetFlagString(list, 4, "LONG"));
    // "X" is not in the list, but removing "6" is enough for true.
    EXPECT_TRUE(ClearFlagString(list, "6,X"));
    EXPECT_EQ(str(list), "G");
    EXPECT_FALSE(ClearFlagString(list, "6"));
}

TEST(Numbers, FromAndToText)
{
    EXPECT_EQ(sbtol("  -12,5"), -12);
    EXPECT_EQ(sbtos("65535"), -1);
    EXPECT_EQ(u32(sbtol("2147483648")), 0x80000000u);
    EXPECT_EQ(sbtof("-12.5x"), -12.5);
    EXPECT_EQ(str(sdtob(-1234567890123)), "-1234567890123");
    buffer small;
    // Five digits do not fit into three, and "123" would be a wrong number, so the text is empty.
    EXPECT_EQ(str(sltob(12345, small, 3)), "");

    // Each value goes through sftobr and through sftob with its default decimals, which are too
    // few to show 0.00004. Infinity becomes "0" in both.
    struct {
        double value;
        const char *rounded, *text;
    } cases[] = {
        {100.5, "101", "100.5"}, {-0.4, "0", "-0.4"},  {1.005 * 100, "101", "100.5"},
        {0.125, "0", "0.125"},   {-2.5, "-3", "-2.5"}, {1.0 / 0.0, "0", "0"},
        {7, "7", "7"},           {0.00004, "0", "0"},  {1e15, "1000000000000000", "1000000000000000"},
    };
    for (auto& c : cases) {
        EXPECT_EQ(str(sftobr(c.value)), c.rounded);
        EXPECT_EQ(str(sftob(c.value)), c.text);
    }
}

TEST(Numbers, DecimalPointMoves)
{
    // The cases cover filling up with zeros, cutting digits off, a rest behind the new point and a
    // lost leading zero. An empty text must stay empty and not turn into 0.
    struct {
        const char* from;
        int n;
        const char* to;
    } shifts[] = {
        {"12.5", 4, "125000"}, {"1235", 2, "123500"},  {"-.5", 2, "-50"},     {"98.567", 2, "9856.7"},
        {"", 2, ""},           {"1250", -2, "12"},     {"0012", 0, "12"},     {"0", 2, "0"},
        {"0.0567", 2, "5.67"}, {"12.5000", 2, "1250"}, {"-0.001", 2, "-0.1"},
    };
    for (auto& c : shifts) EXPECT_EQ(str(rshift(c.from, c.n)), c.to) << c.from;

    struct {
        const char* from;
        int n;
        const char* to;
    } points[] = {
        {"9850", 2, "98.50"}, {"-5", 2, "-0.05"},      {"", 2, ""},
        {"0", 2, "0.00"},     {"9856.7", 2, "98.567"}, {"123456", 4, "12.3456"},
    };
    for (auto& c : points) EXPECT_EQ(str(decimal(c.from, c.n)), c.to) << c.from;

    EXPECT_EQ(str(negstring("12.5")), "-12.5");
    EXPECT_EQ(str(negstring("-12.5")), "12.5");
    EXPECT_EQ(str(negstring("0")), "0");
    EXPECT_EQ(str(negstring("")), "");
}

TEST(Numbers, CodesAndWords)
{
    EXPECT_EQ(numval("P000123"), 123u);
    // Only the last nine digits are kept.
    EXPECT_EQ(numval("1234567890123"), 567890123u);
    struct {
        const char* text;
        // 27 is written in decimal, octal, hexadecimal and caret form.
        int code;
    } codes[] = {{"27", 27}, {"033", 27}, {"0x1B", 27}, {"^[", 27}, {"^c", 3}, {"A", 'A'}, {"", 0}};
    for (auto& c : codes) EXPECT_EQ(sbotos(c.text), c.code) << c.text;
    EXPECT_EQ(make_hash("a"), 0xE40C292Cu);

    struct {
        const char *amount, *words;
    } amounts[] = {
        {"1234.56", "One Thousand Two Hundred Thirty-Four and 56/100"},
        {"-100", "Minus One Hundred and 00/100"},
        {"0.05", "Zero and 05/100"},
        {"2000013.1", "Two Million Thirteen and 10/100"},
    };
    for (auto& c : amounts) EXPECT_EQ(str(numtowords(c.amount)), c.words);
}

TEST(Dates, TextsAndDayNumbers)
{
    // Day 1 is January 1, 1900, and 65535 is the last day that fits into 16 bits, so the day after
    // it gives 0. 0 also stands for no date, for days that do not exist such as February 31, and
    // for "5313", which has too few digits without separators.
    struct {
        const char* text;
        int day;
    } dates[] = {
        {"010100", 36525},   {"01011900", 1},     {"06052079", 65535}, {"06062079", 0}, {"023113", 0},
        {"5/3/2013", 41396}, {"05-03-13", 41396}, {"5313", 0},         {"", 0},         {"TODAY", 0},
    };
    for (auto& c : dates) EXPECT_EQ(dttos(c.text), c.day) << c.text;
    EXPECT_EQ(str(stodt(41396)), "050313");
    EXPECT_EQ(str(stodt2000(41396)), "05032013");
    EXPECT_EQ(str(stodt(0)), "");
    // The counter is an int because a ushort would wrap after 65535 and the loop would never end.
    for (int day = 1; day < 65536; day += 7) ASSERT_EQ(dttos(stodt2000(ushort(day))), day);
}

TEST(Dates, Expressions)
{
    // TODAY is read from the system date, so it has to be set before any expression is worked out.
    KRT_get_global()->G_sys_date = dttos("01312012");
    // Month and year steps stop at the last day of a shorter month: January 31 plus 1M is February
    // 29, 2012, and that day plus 1Y is February 28, 2013. Unfinished or unknown expressions give
    // an empty date.
    struct {
        const char *expression, *date;
    } cases[] = {
        {"TODAY", "01312012"},    {"[TODAY+30]", "03012012"},  {"TODAY+1M", "02292012"},
        {"BOM-1D", "12312011"},   {"EOM+1M", "02292012"},      {"EOY", "12312012"},
        {"boy + 2w", "01152012"}, {"02292012+1Y", "02282013"}, {"T+1", ""},
        {"TODAY+", ""},
    };
    for (auto& c : cases) EXPECT_EQ(str(stodt2000(dtexptos(c.expression))), c.date) << c.expression;
}

TEST(Times, TextsAndMinutes)
{
    // Midnight is 1440, since 0 means no time; 0030 and 1215a are still 30 and 15. An hour past 12
    // is not moved again by its "p": 1330p is 810.
    struct {
        const char* text;
        int minutes;
    } times[] = {
        {"0730a", 450}, {"1200p", 720},  {"1330p", 810}, {"P130", 810},     {"A730", 450},
        {"0030", 30},   {"1200a", 1440}, {"1215a", 15},  {"7:30 PM", 1170}, {"7", 420},
        {"730", 450},   {"2500", 0},     {"0760", 0},    {"", 0},           {"noon", 0},
    };
    for (auto& c : times) EXPECT_EQ(tmtos(c.text), c.minutes) << c.text;
    EXPECT_EQ(str(stotm(450)), "0730a");
    EXPECT_EQ(str(stotm(1440)), "1200a");
    EXPECT_EQ(str(stotm(0)), "");
    // Every minute of the day has to survive the way to text and back, midnight included.
    for (int minutes = 1; minutes <= 1440; ++minutes) ASSERT_EQ(tmtos(stotm(ushort(minutes))), minutes);
}
