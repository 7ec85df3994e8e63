#include "corelink.h"
#include <gtest/gtest.h>

TEST(Numbers, DecimalTexts)
{
    const struct {
        const char* text;
        doubleint value;
    } cases[] = {
        {"", 0},
        {"  12345", 12345},
        {"-7", -7},
        {"12.5", 12},
        {"12\xFF"
         "34",
         12},
        {"x", 0},
        {"9223372036854775807", INT64_MAX},
        {"-9223372036854775808", INT64_MIN},
        {"99999999999999999999999", INT64_MAX},
        {"-99999999999999999999999", INT64_MIN},
    };
    for (const auto& c : cases) EXPECT_EQ(s8btd(c.text), c.value) << c.text;
    uchar text[21];
    EXPECT_STREQ(reinterpret_cast<char*>(s8dtb(INT64_MIN, text, 20)), "-9223372036854775808");
    EXPECT_STREQ(reinterpret_cast<char*>(s8dtb(12345, text, 4)), "") << "a cut amount would be a wrong one";
}

TEST(Numbers, QuotientsRoundHalvesAway)
{
    const struct {
        doubleint value, divisor, quotient;
    } cases[] = {
        {5, 2, 3},
        {-5, 2, -3},
        {5, -2, -3},
        {4, 3, 1},
        {-4, 3, -1},
        {7, 0, 0},
        {INT64_MIN, -1, INT64_MAX},
        {INT64_MAX, INT64_MAX, 1},
        {1, INT64_MAX, 0},
        {INT64_MAX, 2, INT64_MAX / 2 + 1},
        {INT64_MIN, INT64_MIN, 1},
    };
    for (const auto& c : cases) {
        doubleint value = c.value;
        EXPECT_EQ(s8dvr(&value, c.divisor), c.quotient) << c.value << " / " << c.divisor;
        EXPECT_EQ(value, c.quotient);
    }
}

TEST(Libraries, FoundByNameAndTile)
{
    const krt_library* library = krt_library_of_tile(149);
    ASSERT_TRUE(library);
    EXPECT_STREQ(library->name, "string");
    EXPECT_EQ(krt_library_named("STRING"), library);
    EXPECT_EQ(gbl->exception_address[149], library);
    EXPECT_TRUE(krt_find("string", "CPBUF"));
    EXPECT_FALSE(krt_find("string", "nothing"));
    for (const char* name : {"../lib/libstring", "", "no such", "libstring.so"}) EXPECT_FALSE(krt_library_named(name));
}
