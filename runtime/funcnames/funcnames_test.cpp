// How the functions of a prompt are written.
#include "funcnames.h"
#include <gtest/gtest.h>

// Checks parse_when on lists of event codes and func_resolve on whole written functions, with both
// accepted and refused texts. The expected key numbers follow from 16 keys to a kind, counted from
// 0: "sf1" is 16 and "af16" is 3 * 16 + 15 = 63.
TEST(FunctionNames, WhenCodes)
{
    const struct {
        const char* codes;
        u32 when;
        bool sound = true;
    } cases[] = {
        {"fn2", 33562624},  // the entry that runs a report
        {"", 0},
        {" EN , tb", 0x9},
        {"sf1", WHEN_KEY | 16u << 25},
        {"af16,en", (WHEN_KEY | 63u << 25) + 1},
        {"sn", WHEN_KEY | 75u << 25},
        {"es", 0x20},
        {"fn1,fn2", 0, false},
        {"fn17", 0, false},
        {"xyz", 0, false},
    };
    for (const auto& c : cases) {
        u32 when = 0;
        EXPECT_EQ(parse_when(c.codes, when), c.sound) << c.codes;
        // Compared only for accepted lists, since a refused one may leave behind what was read
        // before the bad code: "fn1,fn2" fails with the first key already set.
        EXPECT_EQ(c.sound ? when : 0, c.when) << c.codes;
    }
}

TEST(FunctionNames, WrittenFunctions)
{
    if (!gbl->heap_handle) gbl->heap_handle = HeapCreate(0, 0, 0), gbl->threadID[0] = 0xFFFFFFFF;
    const struct {
        const char* text;
        i16 tile;
        u32 entry, when;
        const char* argument;
    } cases[] = {
        {"run CUSTOMER LIST", 130, 1, 0, "CUSTOMER LIST"},
        {"Debug, debug_setup / a/b", 139, 1, 0, "a/b"},
        {"when (sn,en) debug,debug_setup/7", 139, 1, WHEN_KEY | 75u << 25 | 1, "7"},
        {"ptr_setup", 66, 15, 0, ""},
        {"when (zz) debug,debug_setup", 0, 0, 0, nullptr},
        {"nothing at all", 0, 0, 0, nullptr},
        {"string,cpbuf", 0, 0, 0, nullptr},
        {"", 0, 0, 0, nullptr},
    };
    for (const auto& c : cases) {
        u16 source = 9;
        i16 tile = 0;
        u32 entry = 0, when = 0;
        // Zeroed like the other results, because func_resolve writes none of them when it fails. A
        // null argument in the table marks a text that must be refused.
        uchar argument[100] = {};
        EXPECT_EQ(func_resolve(c.text, &source, &tile, &entry, &when, argument, 0, 0), c.argument != nullptr) << c.text;
        EXPECT_EQ(tile, c.tile) << c.text;
        EXPECT_EQ(entry, c.entry) << c.text;
        EXPECT_EQ(when, c.when) << c.text;
        EXPECT_STREQ(reinterpret_cast<char*>(argument), c.argument ? c.argument : "");
    }
    // Blanks go and letters become capitals, which gives "CUSTLEDGER" and from the table "AR".
    // "TIMETICKET" is not in the table and stays.
    EXPECT_EQ(krt_screen_name("cust ledger").line(), "AR");
    EXPECT_EQ(krt_screen_name("time ticket").line(), "TIMETICKET");
}
