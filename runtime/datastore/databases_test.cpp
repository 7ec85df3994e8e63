// Opening and closing companies.
#include "../record/company_fixture.h"
#include <fstream>
#include "rec/name.h"

// Exercises opening, sharing, creating and password checking of company databases through the
// fixture's own company, db. The first test opens that company a second time, gets the same number
// back, and shows that one dbcls leaves it open while the last close clears its entries in the
// global tables.
TEST_F(Company, IsOpenUntilTheLastCallerClosesIt)
{
    GBL* gbl = KRT_get_global();
    EXPECT_EQ(gbl->G_dbacc, db);
    EXPECT_EQ(krt_edition(db).whole(), "STANDARD");
    u16 again = 0;
    ASSERT_TRUE(dbopn(name().c_str(), &again));
    EXPECT_EQ(again, db);
    MMD* index = ixopen(db, rec::name::file, 1);
    dbcls(&again);
    EXPECT_EQ(again, 0);
    EXPECT_TRUE(gbl->nameix1[db]);
    // Kept apart so that the checks after close() can still ask for the slot by its number.
    const u16 number = db;
    close();
    EXPECT_FALSE(gbl->nameix1[number]);
    EXPECT_EQ(gbl->namefile[number], 0);
    EXPECT_EQ(gbl->G_dbacc, 0);
    uchar key[64] = {};
    EXPECT_EQ(ixstep(number, index, key, 1), 0u);  // a program may still hold it
    EXPECT_EQ(rcwrtd(number, rcalc(number, rec::name::file)), 0u);
    krt_release(index);
    dbcls(&again);  // already closed
}

TEST_F(Company, SeveralAreOpenSideBySide)
{
    const std::string other = "Z:" + (folder / "OTHER.APL").string();
    u16 second = 0;
    EXPECT_FALSE(dbopn(other.c_str(), &second));  // opening never makes one
    EXPECT_EQ(second, 0);
    EXPECT_NE(told.find("not found"), told.npos) << told;
    EXPECT_FALSE(std::filesystem::exists(folder / "OTHER.APL"));
    ASSERT_TRUE(krt_create_database(other.c_str(), "SEED"));
    EXPECT_FALSE(krt_create_database(other.c_str(), "SEED"));  // nor does making one replace another
    ASSERT_TRUE(dbopn(other.c_str(), &second));
    EXPECT_EQ(krt_edition(second).whole(), "SEED");
    EXPECT_EQ(KRT_get_global()->G_dbother, 1);

    const auto file_name = [](u16 where, const char* id) {
        MMD* name = rcalc(where, rec::name::file);
        fdput(name, rec::name::id, 1, id);
        return rcwrtd(where, name);
    };
    file_name(db, "HERE");
    file_name(second, "THERE");
    krt_commit();
    // The same key, padded with zero bytes, must be found in one company and missed in the other,
    // so neither index sees the other's names.
    EXPECT_TRUE(ixexac(db, KRT_get_global()->nameix1[db], "HERE\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"));
    EXPECT_FALSE(ixexac(second, KRT_get_global()->nameix1[second], "HERE\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"));
    dbcls(&second);
    EXPECT_EQ(KRT_get_global()->G_dbother, 0);
}

TEST_F(Company, AsksForItsPassword)
{
    ASSERT_TRUE(krt_set_password(db, "barley"));
    krt_commit();
    krt_pws()->G_dbapl = db;
    told.clear();
    EXPECT_EQ(open_database(name().c_str(), ""), 0);
    // A capital letter is enough to be refused: the password is compared with regard to case.
    EXPECT_EQ(open_database(name().c_str(), "Barley"), 0);
    EXPECT_NE(told.find("password"), told.npos);
    const u16 opened = open_database(name().c_str(), "barley");
    EXPECT_EQ(opened, db);
    close_all_databases();
    EXPECT_EQ(get_thread_dbcur(), db);
    // Reads the raw bytes of the company's file to show that the password does not stand there in
    // clear.
    std::ifstream file(path, std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    EXPECT_EQ(bytes.find("barley"), bytes.npos);
    // An empty password lifts the demand, so the next call gets in with "0".
    ASSERT_TRUE(krt_set_password(db, ""));
    EXPECT_EQ(open_database(name().c_str(), "0"), db);
    close_all_databases();
}
