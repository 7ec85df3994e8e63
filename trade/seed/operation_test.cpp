// Codes of the plant, as it types them.
#include "operation.h"
#include <gtest/gtest.h>

using seed::Operation;

TEST(Operations, AreDescribedInOneOrder)
{
    const std::pair<const char*, const char*> cases[] = {
        {"1,6", "Clean,Receive"}, {"OUT,1", "Clean,Outbound"}, {"PD", "Product Development"}, {"K,T", ""}, {"", ""}};
    for (const auto& [codes, words] : cases) EXPECT_EQ(Operation::read(codes).described(), words) << codes;
}

TEST(Operations, TellWhichPartOfTheCostALineIs)
{
    const Operation cleaning = Operation::read("1,ROY");
    const std::pair<const char*, int> cases[] = {{"", 7}, {"M", 1}, {"TST, L", 0}, {"HND", 7}, {"F", 7}};
    for (const auto& [codes, element] : cases) EXPECT_EQ(cleaning.on_line(codes).element(), element) << codes;
    EXPECT_EQ(Operation::read("1").element(), -1);
    for (const char* const codes : {"T,ALC", "ALC,PKG", "ALC,HND", "ALC,MCA", "F,ALC"})
        EXPECT_EQ(Operation::read(codes).element(), 8) << codes;
    EXPECT_STREQ(seed::line_code("1,ROY,M"), "M");
    EXPECT_EQ(seed::with_code("1,K", "K"), "1,K");
}

TEST(Operations, ShareOutByLineOrOverAll)
{
    for (const char* const codes : {"1", "7", "8", "I", "4", "H"}) EXPECT_TRUE(Operation::read(codes).keeps_lines());
    for (const char* const codes : {"1,K", "CMP", "6,G", "PD", ""}) EXPECT_FALSE(Operation::read(codes).keeps_lines());
}
