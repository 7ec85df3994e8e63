// Workspaces come and go with their threads.
#include "engine_fixture.h"
#include <thread>

struct Workspaces : painting_test::Painted {
    void SetUp() override
    {
        ready_process();
        own = CreatePWS(nullptr);
        raise_use(own);
    }
    void TearDown() override { lower_use(own); }
    PWS* own = nullptr;

    static size_t chain()
    {
        ChainLock lock;
        size_t n = 0;
        for (const PWS* p = gbl->firstPWS; p; p = p->nextPWS) ++n;
        return n;
    }
    static bool lives(const PWS* pws)
    {
        ChainLock lock;
        for (const PWS* p = gbl->firstPWS; p; p = p->nextPWS)
            if (p == pws) return true;
        return false;
    }
    static void clean(int passes)
    {
        for (int i = 0; i < passes; ++i) {
            gbl->time_seconds += 3;
            CleanupPWS();
        }
    }
};

TEST_F(Workspaces, EachThreadHasItsOwn)
{
    PWS* mine = krt_pws();
    EXPECT_EQ(krt_pws(), mine);
    PWS *theirs = nullptr, *again = nullptr, *shared_one = nullptr;
    std::thread([&] {
        theirs = krt_pws();
        again = krt_pws();
        PutPWS(mine);
        PutPWS(nullptr);
        PutPWS(reinterpret_cast<PWS*>(-1));
        shared_one = krt_pws();
    }).join();
    EXPECT_NE(theirs, mine);
    EXPECT_EQ(theirs, again);
    EXPECT_EQ(shared_one, mine);
    EXPECT_EQ(krt_pws(), mine);
    for (u32 i = 0; gbl->threadID[i] != 0xFFFFFFFF; ++i) EXPECT_EQ(gbl->threadID[i], GetCurrentThreadId());
}

TEST_F(Workspaces, IdleOnesAreFreedAfterTenPasses)
{
    PWS *parent = CreatePWS(nullptr), *child = CreatePWS(parent), *window = CreatePWS(nullptr),
        *used = CreatePWS(nullptr);
    PutPWS(own);
    window->app_handle = 7;
    raise_use(used);
    clean(10);
    EXPECT_TRUE(lives(child));
    clean(1);
    EXPECT_FALSE(lives(child));
    EXPECT_TRUE(lives(window));
    EXPECT_TRUE(lives(used));
    clean(1);
    EXPECT_FALSE(lives(parent));  // its child has gone
    CleanupPWS();                 // within two seconds: nothing happens
    window->app_handle = 0;
    lower_use(used);
    gbl->quit = 1;
    clean(15);
    EXPECT_TRUE(lives(window));
    gbl->quit = 0;
    clean(15);
    EXPECT_FALSE(lives(window) || lives(used));
    EXPECT_EQ(krt_pws(), own);
}

TEST_F(Workspaces, ManyClosedListsAreFreedAtOnce)
{
    clean(15);
    const size_t before = chain();
    PWS* newest = nullptr;
    for (int i = 0; i < 150; ++i) newest = CreatePWS(own);
    PutPWS(own);
    clean(1);  // a warning would wait for a key here
    EXPECT_EQ(chain(), before + 1);
    EXPECT_TRUE(lives(newest));
}

TEST_F(Workspaces, AWaitingParentKeepsItsChild)
{
    PWS *parent = CreatePWS(nullptr), *child = CreatePWS(parent);
    PutPWS(own);
    raise_use(parent);
    clean(15);
    EXPECT_TRUE(lives(child));
    lower_use(parent);
    clean(15);
    EXPECT_FALSE(lives(child) || lives(parent));
}

TEST_F(Workspaces, IdleOnesAreFreedAlsoAfterTheClockWasSetBack)
{
    clean(1);
    PWS* const idle = CreatePWS(nullptr);
    const i64 before = gbl->time_seconds.exchange(gbl->time_seconds - 86400);
    clean(15);
    EXPECT_FALSE(lives(idle));
    gbl->time_seconds = before + 100;
}

TEST_F(Workspaces, ManyThreadsComeAndGo)
{
    clean(15);
    const size_t before = chain();
    std::atomic<bool> wrong = false;
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&] {
            for (int i = 0; i < 30; ++i) {
                PWS* root = krt_pws();
                PWS* mine = CreatePWS(root);
                InUse use(mine);
                for (int k = 0; k < 200; ++k) wrong = wrong || krt_pws() != mine;
                gbl->time_seconds += 3;
                CleanupPWS();
                wrong = wrong || krt_pws() != mine;
                PutPWS(root);
            }
        });
    for (std::thread& t : threads) t.join();
    clean(30);
    EXPECT_FALSE(wrong);
    EXPECT_EQ(chain(), before);
    EXPECT_EQ(krt_pws(), own);
}
