// Records: filing, finding, locking, and steps that fail.
#include "company_fixture.h"
#include <thread>
#include "expects.h"
#include "rec/ar.h"
#include "rec/name.h"
#include "rec/tj.h"
#include "store.h"

static DMA file_name(u16 db, const char* id, const char* search = "")
{
    MMD* name = rcalc(db, rec::name::file);
    fdput(name, rec::name::id, 1, id);
    fdput(name, rec::name::search_names, 0, search);
    return rcwrtd(db, name);
}

TEST_F(Company, KeepsWhatWasFiled)
{
    const DMA address = file_name(db, "SMITH", "john\xFFsmith");
    ASSERT_TRUE(address);
    EXPECT_EQ(krt_commit(), 1);
    close();
    open();
    MMD* name = rcred(db, address);
    ASSERT_TRUE(name);
    EXPECT_EQ(text(name, rec::name::id), "SMITH");
    EXPECT_EQ(text(name, rec::name::search_names, 2), "smith");
    EXPECT_EQ(name->MMD_RCD->RCD_fl, rec::name::file);
    EXPECT_EQ(name->MMD_RCD->RCD_mlDMA, address);
    krt_release(name);
    EXPECT_EQ(rcredf(db, address, rec::ar::file), nullptr);
    EXPECT_EQ(rcred(db, address + 8), nullptr);
}

TEST_F(Company, FindsNamesByKey)
{
    GBL* gbl = KRT_get_global();
    file_name(db, "smith 2",
              "al\xFF"
              "bob");
    file_name(db, "ADAMS");
    const DMA jones = file_name(db, "Jones", "bob");
    for (bool committed : {false, true}) {
        if (committed) krt_commit();
        uchar key[64] = "adams";
        EXPECT_TRUE(ixexac(db, gbl->nameix1[db], key));
        EXPECT_EQ(ixexac(db, gbl->nameix1[db], "ADAM\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"), 0u);
        std::string order;
        std::memset(key, 0, sizeof key);
        while (const DMA address = ixstep(db, gbl->nameix1[db], key, 1)) {
            Record name(rcred(db, address));
            order += text(name, rec::name::id) + ",";
        }
        EXPECT_EQ(order, "ADAMS,Jones,smith 2,");
        std::memset(key, 0, sizeof key);
        order.clear();
        while (ixstep(db, gbl->nameix1[db], key, -1)) order += std::string(reinterpret_cast<char*>(key)) + ",";
        EXPECT_EQ(order, "SMITH2,JONES,ADAMS,");
        std::memset(key, 0, sizeof key);
        std::memcpy(key, "b", 1);
        EXPECT_TRUE(ixbest(db, gbl->nameix2[db], key));
        EXPECT_STREQ(reinterpret_cast<char*>(key), "BOB");
        EXPECT_FALSE(gbl->G_rckav & RES_EXACT);
        EXPECT_EQ(index_sub(gbl->nameix2[db], key), 1);
    }
    MMD* name = rcredl(db, jones);
    fdput(name, rec::name::id, 1, "ZELLER");
    rcwrtd(db, name);
    uchar key[64] = "JONES";
    EXPECT_EQ(ixexac(db, gbl->nameix1[db], key), 0u);
    std::memcpy(key, "ZELLER", 7);
    EXPECT_EQ(ixexac(db, gbl->nameix1[db], key), jones);
}

TEST_F(Company, ServicesWorkOnTheRecordOfTheScreen)
{
    const DMA address = file_name(db, "SMITH");
    krt_commit();
    MMD* shown = rcredl(db, address);
    fdput(shown, rec::name::city, 1, "Boise");
    MMD* twin = rcredl(db, address);  // a service adds a link while the screen is being filed
    ASSERT_TRUE(twin);
    rlput(twin, rec::name::customer, 1, 8000);
    EXPECT_TRUE(rcwrtd(db, twin));
    fdput(shown, rec::name::notes, 1, "x");
    EXPECT_EQ(rlget(shown, rec::name::customer, 1), 8000u);
    EXPECT_TRUE(rcwrtd(db, shown));
    krt_commit();
    Record name(rcred(db, address));
    EXPECT_EQ(rlget(name, rec::name::customer, 1), 8000u);
    EXPECT_EQ(text(name, rec::name::city), "Boise");

    Desk other;
    seated = other.pws;
    MMD* free = nullptr;
    EXPECT_EQ(TestLock(db, address, 1, nullptr, 0, &free), 0);  // no lock was left
    krt_release(free);
    seated = nullptr;
}

TEST_F(Company, NobodysChangeIsLost)
{
    std::strcpy(reinterpret_cast<char*>(KRT_get_global()->G_userID), "ANN");
    const DMA address = file_name(db, "SMITH");
    krt_commit();
    MMD* mine = rcred(db, address);  // without a lock
    Desk other;
    seated = other.pws;
    MMD* theirs = rcredl(db, address);
    seated = nullptr;
    uchar user[20];
    MMD* refused = mine;
    EXPECT_NE(TestLock(db, address, 1, user, sizeof user, &refused), 0);
    EXPECT_EQ(refused, nullptr);
    EXPECT_STREQ(reinterpret_cast<char*>(user), "ANN");
    refused = mine;
    EXPECT_NE(TestLock(db, address, 0, user, sizeof user, &refused), 0);  // a test alone takes no buffer away
    EXPECT_EQ(refused, mine);
    seated = other.pws;
    fdput(theirs, rec::name::city, 1, "Boise");
    rcwrtd(db, theirs);
    krt_commit();
    seated = nullptr;

    fdput(mine, rec::name::city, 1, "Twin Falls");
    const DMA half = file_name(db, "HALF");
    EXPECT_EQ(rcwrt(db, mine), 0u);
    EXPECT_EQ(told, "This record was changed meanwhile. Nothing was filed.");
    krt_rollback();
    EXPECT_EQ(rcred(db, half), nullptr);
    krt_release(mine);
    mine = rcred(db, address);
    EXPECT_EQ(text(mine, rec::name::city), "Boise");
    fdput(mine, rec::name::city, 1, "Twin Falls");
    EXPECT_EQ(rcwrtd(db, mine), address);
    krt_commit();
    EXPECT_EQ(TestLock(db, address, 0, user, sizeof user, nullptr), 0);
}

// In a company without users nobody has a name, and an empty one would tell that the record is gone.
TEST_F(Company, WhoHoldsARecordAlwaysHasAName)
{
    KRT_get_global()->G_userID[0] = 0;
    const DMA address = file_name(db, "SMITH");
    krt_commit();
    Desk other;
    other.pws->in_wait = 1;
    for (const bool filed : {true, false}) {
        seated = other.pws;
        MMD* theirs = filed ? rcredl(db, address) : rcalc(db, rec::name::file);
        const DMA held = filed ? address : rcwrt(db, theirs);
        seated = nullptr;
        EXPECT_EQ(rcredl(db, held), nullptr);
        EXPECT_NE(krt_locked_by()[0], 0);
        seated = other.pws;
        krt_release(theirs);
        krt_commit();
        seated = nullptr;
    }
}

TEST_F(Company, AFailedStepLeavesNothing)
{
    const DMA smith = file_name(db, "SMITH");
    krt_commit();
    MMD* shown = rcredl(db, smith);  // locked before the step that fails
    MMD* fresh = rcalc(db, rec::name::file);
    fdput(fresh, rec::name::id, 1, "NEW");
    {
        Step filing;
        rcdlok(db, rec::name::file * 8 + 1016);
        fdput(shown, rec::name::city, 1, "Boise");
        const Record of_service(rcredl(db, smith));
        EXPECT_TRUE(rcwrt(db, shown));
        EXPECT_TRUE(rcwrt(db, fresh));
        krt_rollback();
        EXPECT_EQ(file_name(db, "LATER"), 0u);
        EXPECT_EQ(rcwrt(db, shown), 0u);
    }
    Record stored(rcred(db, smith));
    EXPECT_EQ(text(stored, rec::name::city), "");
    uchar key[64] = "NEW";
    EXPECT_EQ(ixexac(db, KRT_get_global()->nameix1[db], key), 0u);

    Desk other;
    seated = other.pws;
    EXPECT_NE(TestLock(db, smith, 0, nullptr, 0, nullptr), 0);  // the screen keeps its document
    rcdlok(db, rec::name::file * 8 + 1016);                     // the numbers are free again
    rcdunlok(db, rec::name::file * 8 + 1016);
    seated = nullptr;

    // What is still on the screen can be filed again.
    EXPECT_EQ(rcwrtd(db, shown), smith);
    const DMA again = rcwrtd(db, fresh);
    EXPECT_TRUE(again);
    EXPECT_EQ(krt_commit(), 1);
    EXPECT_EQ(ixexac(db, KRT_get_global()->nameix1[db], key), again);
}

// A program that takes "held by somebody" for "there is none" would file the rest.
TEST_F(Company, AFilingThatLacksWhatItChangesAlongIsDropped)
{
    const DMA smith = file_name(db, "SMITH"), jones = file_name(db, "JONES");
    krt_commit();
    Desk other;
    other.pws->in_wait = 1;
    seated = other.pws;
    MMD* const theirs = rcredl(db, smith);
    seated = nullptr;
    {
        Record mine(rcredl(db, jones));
        fdput(mine, rec::name::city, 1, "Boise");
        const OnePiece filing;
        EXPECT_TRUE(rcwrt(db, mine));
        EXPECT_EQ(rcredl(db, smith), nullptr);
    }
    EXPECT_EQ(krt_commit(), 0);
    EXPECT_EQ(text(Record(rcred(db, jones)), rec::name::city), "");
    seated = other.pws;
    krt_release(theirs);
    seated = nullptr;
    file_name(db, "NEXT");
    EXPECT_EQ(krt_commit(), 1);
}

// One screen's filing is refused while lists and reports of others read thousands of records.
// A service that can't get what it needs gives everything up; its callers may go on all the same.
TEST_F(Company, AFilingThatWasGivenUpHalfWayLandsNoneOfItsRest)
{
    {
        const OnePiece filing;
        krt_rollback();
        MMD* name = rcalc(db, rec::name::file);
        fdput(name, rec::name::id, 1, "REST");
        rcwrtd(db, name);
    }
    EXPECT_FALSE(krt_commit());
    EXPECT_FALSE(mlfirst(db, rec::name::file));
}

static i32 roll_back(u32, void*)
{
    krt_rollback();
    return 1;
}

// On a slow disk a filing behind the screen may hold its records for long. One that has ended by a fault holds none, and
// two that wait for each other don't wait for ever.
TEST_F(Company, OwnFilingsAreWaitedForAsLongAsTheyGoOn)
{
    const DMA smith = file_name(db, "SMITH"), jones = file_name(db, "JONES");
    krt_commit();
    std::atomic<u32> holding = 0;
    const auto file = [&](DMA address, std::function<void()> work) {
        return std::thread([&, address, work] {
            set_thread_dbcur(db);
            std::function<void()> whole = [&] {
                const Step step;
                const Record held(rcredl(db, address));
                const OnePiece filing;
                ++holding;
                work();
            };
            pf_guard([](void* given) { (*static_cast<std::function<void()>*>(given))(); }, &whole, roll_back);
            close_database();
        });
    };
    const auto wait_for = [&](u32 count) {
        while (holding < count) usleep(1000);
    };
    std::thread slow = file(smith, [] { usleep(5'500'000); });
    wait_for(1);
    uchar user[20];
    MMD* same = nullptr;
    EXPECT_TRUE(Record(rcredl(db, smith)));
    slow.join();

    std::thread faulty = file(smith, [] { raise(SIGSEGV); });
    faulty.join();
    EXPECT_EQ(TestLock(db, smith, 1, user, sizeof user, &same), 0);
    krt_release(same);

    std::atomic<u32> refused = 0;
    const auto other = [&](DMA wanted) {
        return [&, wanted] {
            wait_for(4);
            if (!Record(rcredl(db, wanted))) ++refused;
        };
    };
    std::thread one = file(smith, other(jones)), two = file(jones, other(smith));
    one.join();
    two.join();
    EXPECT_GE(refused, 1u);
}

// Else all that is filed on this screen from then on would seem to be on file, and be nowhere.
TEST_F(Company, AFaultInTheMiddleOfAFilingEndsWithItsStep)
{
    const auto file = [](void*) {
        const OnePiece filing;
        raise(SIGSEGV);
    };
    {
        const Step step;
        EXPECT_TRUE(pf_guard(file, nullptr, roll_back));
    }
    {
        const Step step;
        file_name(db, "NEXT");
    }
    EXPECT_EQ(krt_unwritten(), 0u);
    EXPECT_TRUE(mlfirst(db, rec::name::file));
}

TEST_F(Company, AFailedStepLeavesOtherScreensAlone)
{
    const DMA smith = file_name(db, "SMITH");
    krt_commit();
    std::atomic<bool> done = false;
    std::vector<std::thread> readers;
    for (int i = 0; i < 4; ++i)
        readers.emplace_back([&] {
            while (!done) krt_release(rcred(db, smith));
            close_database();
        });
    for (int i = 0; i < 10000; ++i) {
        Step filing;
        const Record fresh(rcalc(db, rec::name::file));
        EXPECT_TRUE(rcwrt(db, fresh));
        krt_rollback();
    }
    done = true;
    for (std::thread& reader : readers) reader.join();
}

// Word that came later would end the lock of the next screen: two stations had given one document number.
TEST_F(Company, AServerHearsThatALockEndsBeforeOtherScreensCanTakeIt)
{
    constexpr DMA numbers = rec::name::file * 8 + 1016;
    books::LockFile& locks = books::open_database(db)->locks;
    const Desk other;
    std::string holder;
    bool is_told = false;
    const auto tell_server = std::exchange(locks.on_free, [&](const std::vector<u64>&) {
        is_told = true;
        EXPECT_FALSE(locks.take(numbers, other.pws, holder));
    });
    rcdlok(db, numbers);
    rcdunlok(db, numbers);
    EXPECT_TRUE(is_told);
    locks.on_free = tell_server;
    EXPECT_TRUE(locks.take(numbers, other.pws, holder));
    locks.free(&numbers, &other.pws, 1);
}

TEST_F(Company, DeletesOnlyWhatItHasLocked)
{
    const DMA smith = file_name(db, "SMITH"), jones = file_name(db, "JONES");
    krt_commit();
    rcdel(db, rcred(db, smith));
    rcdel(db, rcredl(db, jones));
    EXPECT_EQ(rcred(db, jones), nullptr);
    krt_commit();
    Record name(rcred(db, smith));
    EXPECT_TRUE(name);
    EXPECT_EQ(rcred(db, jones), nullptr);
    EXPECT_EQ(mlfirst(db, rec::name::file), smith);
    EXPECT_EQ(mlget(db, smith), 0u);
    uchar user[40];
    EXPECT_NE(TestLock(db, jones, 1, user, sizeof user, nullptr), 0);
    EXPECT_STREQ(reinterpret_cast<char*>(user), "[deleted]");
}

TEST_F(Company, SingletonsAreMadeWhenFirstChanged)
{
    EXPECT_EQ(rcone(db, 11), nullptr);
    MMD* first = rconel(db, 11);
    fdput(first, 10, 1, "laser");
    EXPECT_EQ(rcwrtd(db, first), 88u);
    krt_commit();
    Record one(rcone(db, 11));
    EXPECT_EQ(text(one, 10), "laser");
}

TEST_F(Company, BalancesFollowFromPostings)
{
    const POSTING rows[] = {{.account = 8000, .job = 9000, .line = 1, .kind = 1, .day = 10, .cents = 500},
                            {.account = 8008, .party = 8800, .line = 2, .kind = 1, .day = 10, .cents = -500}};
    const POSTING later = {.account = 8000, .line = 1, .kind = 1, .day = 20, .cents = 70};
    for (const bool committed : {false, true}) {
        krt_post(db, 5000, rows, 2);
        krt_post(db, 5008, &later, 1);
        if (committed) krt_commit();
        EXPECT_EQ(krt_balance(db, 8000), 570);
        EXPECT_EQ(krt_balance(db, 8800), -500);
        EXPECT_EQ(krt_balance_on(db, 8000, 10), 500);
        EXPECT_EQ(krt_balance_on(db, 8000, 20), 570);
        EXPECT_TRUE(krt_is_posted(db, 8008));
        POSTING found[4];
        ASSERT_EQ(krt_postings(db, 0, 9000, 0, found, 4), 1u);
        EXPECT_EQ(found[0].entry, 5000u);
        EXPECT_EQ(krt_postings(db, 5000, 0, 1, found, 4), 1u);
        krt_post(db, 5000, nullptr, 0);
        EXPECT_EQ(krt_balance(db, 8000), 70);
        EXPECT_EQ(krt_balance_on(db, 8000, 20), 70);
        EXPECT_FALSE(krt_is_posted(db, 8008));
        EXPECT_EQ(krt_postings(db, 0, 9000, 0, found, 4), 0u);
        krt_commit();
        EXPECT_EQ(krt_balance(db, 8000), 70);
    }
    krt_post(db, 0, nullptr, 0);
    EXPECT_EQ(krt_balance(db, 8000), 0);
    krt_commit();
    EXPECT_EQ(krt_balance(db, 8000), 0);
}
