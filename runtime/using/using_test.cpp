// Masks for amounts, and where lines break.
#include <gtest/gtest.h>
#include "text.h"

static std::string str(ctext text) { return std::string(text.whole()); }

TEST(Using, Masks)
{
    // A null pointer among the values ends the list for using_, so a case names just as many as
    // its mask needs.
    struct {
        const char *mask, *first, *second, *third, *result;
    } cases[] = {
        {"###,###,###^##", "123456", nullptr, nullptr, "      1,234.56"},
        {"$$###,###^##-", "-500", nullptr, nullptr, "       $5.00-"},
        {"$$###,###^##-", "500", nullptr, nullptr, "       $5.00 "},
        {"$###.##", "-5", nullptr, nullptr, "$ -5.00"},
        {"$$###.##", "-5", nullptr, nullptr, "  -$5.00"},
        {"###.##", "7.125", nullptr, nullptr, "  7.13"},
        {"###.##", "9.999", nullptr, nullptr, " 10.00"},
        {"###^##", "5", nullptr, nullptr, "  0.05"},
        {"$#****.##", "12.5", nullptr, nullptr, "$***12.50"},
        {"##,###^##", "123456789", nullptr, nullptr, "1234567.89"},
        {"###.##", "-0.001", nullptr, nullptr, "  0.00"},
        {"###.##", "", nullptr, nullptr, "      "},
        {"###.##", "n/a", nullptr, nullptr, "   n/a"},
        {"##.", "7", nullptr, nullptr, " 7."},
        {"##-##", "1", "2", nullptr, " 1- 2"},
        {"' /  / '", "110513", nullptr, nullptr, "11/05/13"},
        {"' /  /   '", "11052013", nullptr, nullptr, "11/05/2013"},
        {"' /  / '", "", nullptr, nullptr, "        "},
        {"'(   )   -   '", "5551234567", nullptr, nullptr, " (555)123-4567"},
        {"'(   )   -   '", "1234567", nullptr, nullptr, "      123-4567"},
        {"`    -   `", "123456789", nullptr, nullptr, "12345-6789"},
        {"`    -   `", "12345", nullptr, nullptr, "12345     "},
        {";Yr '  '", "11052018", nullptr, nullptr, ";Yr 2018"},
        {"' '' '", "1", "10", nullptr, "  1 10"},
        {"~###,###^#### !", "{{c=_red}}", "-15000", "L", "{{c=_red}}     -1.5000 L"},
        {"## !", "5", nullptr, nullptr, " 5 !"},
        {"/----/|//", "SMITHSON", "whole", nullptr, "SMITHS|whole"},
        {"Dan's \\#{{a=###}} ##", "1", nullptr, nullptr, "Dan's #{{a=###}}  1"},
    };
    // The limit of 60 is wider than any result in the table, so no amount turns into stars here;
    // the next test covers that.
    for (auto& c : cases)
        EXPECT_EQ(str(using_(60, c.mask, nullptr, c.first, c.second, c.third, nullptr)), c.result) << c.mask;
}

TEST(Using, NeverCutsAnAmount)
{
    // Eight characters and the end mark have to fit.
    uchar text[10];
    // The amount needs ten places and gets eight. Cut off, it would read as a different amount, so
    // it becomes stars, while the text below may simply lose its end.
    EXPECT_EQ(str(using_(8, "###,###^##", text, "123456", nullptr)), "********");
    EXPECT_EQ(str(using_(8, "//", text, "a long text", nullptr)), "a long t");
}

TEST(LineBreak, AtBlanksAndMarks)
{
    // The widths count shown characters: "{{c=red}}ab cd" at width 6 breaks at the blank because
    // its markup takes up no width but counts against the byte limit of 12.
    struct {
        const char* text;
        int width;
        std::vector<std::string> lines;
    } cases[] = {
        {"the quick brown fox", 10, {"the quick", "brown fox"}},
        {"the quickest way", 9, {"the", "quickest", "way"}},
        {"Donaudampfschiff", 6, {"Donaud", "ampfsc", "hiff"}},
        {"one\xFF\xFFtwo\xFEthree\rfour", 10, {"one", " ", "two", "three", "four"}},
        {"{{c=red}}ab cd", 6, {"{{c=red}}ab", "cd"}},
        {"", 5, {}},
    };
    for (auto& c : cases) {
        uchar rest[100], part[100];
        cpc(c.text, rest, 99);
        // The loop works as callers do: rest is both the source and the place for the remainder,
        // and an empty part ends it. That is why an empty line between two marks must come back as
        // one blank, and why an empty text gives no lines.
        std::vector<std::string> lines;
        while (*linebreakxc(1, rest, c.width, part, rest)) lines.push_back(str(part));
        EXPECT_EQ(lines, c.lines) << c.text;
    }
}
