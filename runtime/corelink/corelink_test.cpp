// Libraries, the entries that run in them, and numbers as text.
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

namespace
{

class Running : public testing::Test  // a workspace, as every entry function has one
{
protected:
    void SetUp() override
    {
        if (!gbl->heap_handle) {
            gbl->heap_handle = HeapCreate(0, 0, 0);
            gbl->threadID[0] = 0xFFFFFFFF;
            gbl->tls_trace_handle = TlsAlloc();
        }
        pws = CreatePWS(nullptr);
    }
    PWS* pws = nullptr;
};

}  // namespace

TEST_F(Running, AFailedWorkerLeavesNothingBehind)
{
    static std::atomic<u64> seen;
    gbl->G_rcusr = 12345;
    for (void (*body)(void*) : {+[](void*) { seen = gbl->G_rcusr; }, +[](void*) { __builtin_trap(); }}) {
        ASSERT_TRUE(krt_thread(TRACE_FILING, pws, body, nullptr));
        for (int i = 0; i < 2000 && std::atomic_ref(pws->in_use).load(); ++i) Sleep(1);
        EXPECT_EQ(pws->in_use, 0);
        EXPECT_EQ(std::count(gbl->trace_table, std::end(gbl->trace_table), nullptr), std::ssize(gbl->trace_table));
    }
    EXPECT_EQ(seen, 12345u) << "a worker starts with its creator's result words";
    EXPECT_EQ(krt_pws(), pws);
}

TEST_F(Running, FilingIsWaitedForWhileAHundredScreensAreOpen)
{
    static std::atomic<bool> goes_on;
    static krt_trace screen;
    std::ranges::fill(gbl->trace_table, &screen);
    ASSERT_TRUE(krt_thread(
        TRACE_FILING, nullptr, [](void*) { goes_on.wait(false); }, nullptr));
    EXPECT_TRUE(krt_files_apart());
    goes_on = true;
    goes_on.notify_all();
    EXPECT_TRUE(krt_wait_for_files());
    EXPECT_FALSE(krt_files_apart());
    std::ranges::fill(gbl->trace_table, nullptr);
}

TEST_F(Running, EntriesRunByNameAndNumber)
{
    cpn("before", pws->G_arg, 20);
    EXPECT_EQ(entrypoint("Debug", "DEBUG_SETUP", "a/b"), 0);
    EXPECT_STREQ(reinterpret_cast<char*>(pws->G_arg), "before");
    EXPECT_EQ(entrypoint("debug", "", ""), 0) << "only makes sure that it is loaded";
    EXPECT_NE(entrypoint("debug", "nothing", ""), 0);
    EXPECT_NE(entrypoint("nothing", "ini", ""), 0);
    EXPECT_NE(entrypoint("string", "cpbuf", ""), 0) << "takes arguments: no one may call it by name alone";

    pws->G_tileno = 139;
    pws->G_entryno = 1;
    pws->tile_lock = 1;
    tile(pws);
    EXPECT_EQ(pws->tile_lock, 0) << "the entry may dispatch others";
    pws->G_entryno = 999;
    tile(pws);  // says so and returns
}

TEST_F(Running, WaitsEndWithTheProcess)
{
    const HANDLE never = CreateEventA(nullptr, 0, 0, nullptr);
    EXPECT_FALSE(krt_wait(never, 20));
    gbl->quit = 3;
    const u32 start = timeGetTime();
    EXPECT_FALSE(krt_wait(never, -1));
    pause_ms(60000);
    EXPECT_LT(timeGetTime() - start, 5000u);
    gbl->quit = 0;
    SetEvent(never);
    EXPECT_TRUE(krt_wait(never, -1));
    CloseHandle(never);
}
