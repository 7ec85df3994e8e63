// Counters that number documents.
#include "../record/company_fixture.h"
#include <thread>
#include "text.h"
#include "rec/dd.h"
#include "rec/modification.h"

// Tries reading, changing, starting and locking of counters on records that SetUp files for the
// screens AR and CUSTNOTES. The tests read through next and write through PutModscreenCounter and
// BeginModscreenCounter. The last one has a second thread hold the record while the first tries to
// file.
class Counters : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        keep("AR",
             "ID\xFF"
             "CB",
             "1001\xFF"
             "9");
        keep("CUSTNOTES", "SI",
             "\xFE"
             "7001\xFE"
             "8001");
        // Committed, so that the rollback after a failed lock leaves these records standing.
        krt_commit();
    }
    void keep(const char* screen, const char* labels, const char* counters)
    {
        MMD* modification = rcalc(db, rec::dd::file);
        fdput(modification, rec::dd::name, 1, screen);
        fixput<u16>(modification, rec::dd::kind, rec::dd::k_modification);
        fdput(modification, rec::modification::label, 0, labels);
        fdput(modification, rec::modification::counters, 0, counters);
        ASSERT_TRUE(rcwrtd(db, modification));
    }
    std::string next(const char* screen, const char* label, int part = 0)
    {
        uchar text[40];
        return std::string(ctext(GetModscreenCounter(db, screen, label, part, text, 39)).whole());
    }
};

TEST_F(Counters, StandBesideTheLabelOfTheirScreen)
{
    // "CUSTLEDGER" reaches the record of AR through krt_screen_name. Empty results come from a
    // subfield past the last, an unknown label, a screen without a record, and the empty first
    // subfield of "SI".
    struct {
        const char *screen, *label;
        int part;
        const char* number;
    } cases[] = {
        {"ar", "id", 0, "1001"},
        {"CUSTLEDGER", "ID", 0, "1001"},
        {"AR", "CB", 0, "9"},
        {"AR", "ID", 1, ""},
        {"AR", "NM", 0, ""},
        {"AP", "ID", 0, ""},
        {"custnotes", "si", 0, ""},
        {"custnotes", "si", 1, "7001"},
        {"custnotes", "si", 2, "8001"},
    };
    for (auto& c : cases) EXPECT_EQ(next(c.screen, c.label, c.part), c.number) << c.screen << c.label << c.part;
}

TEST_F(Counters, OnlyKeptOnesMove)
{
    EXPECT_TRUE(PutModscreenCounter(db, "custnotes", "si", 2, "8002"));
    EXPECT_EQ(next("custnotes", "si", 1), "7001");
    EXPECT_EQ(next("custnotes", "si", 2), "8002");
    // Subfield 0 is empty and AP has no record yet, so both calls must refuse. Only after
    // BeginModscreenCounter does AP have a counter that can move.
    EXPECT_FALSE(PutModscreenCounter(db, "custnotes", "si", 0, "1"));
    EXPECT_FALSE(PutModscreenCounter(db, "AP", "ID", 0, "1"));
    EXPECT_EQ(next("AP", "ID"), "");
    EXPECT_TRUE(BeginModscreenCounter(db, "AP", "ID", "301"));
    EXPECT_TRUE(PutModscreenCounter(db, "AP", "ID", 0, "302"));
    EXPECT_EQ(next("AP", "ID"), "302");
}

// A new item starts with the last one's entry in "LF"; that is kept even when nothing was kept before.
TEST_F(Counters, APresetIsMadeWhenMissing)
{
    // No record of INVENTORY was filed in SetUp, so this call has to make the record, the label
    // and the value.
    EXPECT_TRUE(PutModscreenCounter(db, "inventory", "LF", 0, "Y"));
    EXPECT_EQ(next("INVENTORY", "lf"), "Y");
}

TEST_F(Counters, ALockedCounterFailsTheFiling)
{
    cpn("BETTY", KRT_get_global()->G_userID, 19);
    // Goes to 1 when the other thread has the record and to 2 when it may let go, so the first
    // attempt to file surely meets the lock.
    std::atomic<int> step = 0;
    std::thread other([&] {
        // The same key that find_modification builds, so both threads mean the same record.
        uchar key[64] = {};
        keytext("AR", key, 30);
        const u16 kind = rec::dd::k_modification;
        std::memcpy(key + 30, &kind, sizeof kind);
        set_thread_dbcur(db);
        MMD* held = rcredl(db, ixexac(db, KRT_get_global()->db_ix1[db], key));
        EXPECT_TRUE(held);
        step = 1;
        while (step == 1) pause_ms(1);
        fremod(held);
        krt_commit();
    });
    while (!step) pause_ms(1);
    EXPECT_FALSE(PutModscreenCounter(db, "AR", "ID", 0, "1002"));
    EXPECT_NE(told.find("User BETTY has the next numbers locked. Nothing was filed."), told.npos) << told;
    step = 2;
    other.join();
    // The failed attempt left the number as it was, and the same call succeeds once the other
    // thread has ended.
    EXPECT_EQ(next("AR", "ID"), "1001");
    EXPECT_TRUE(PutModscreenCounter(db, "AR", "ID", 0, "1002"));
}
