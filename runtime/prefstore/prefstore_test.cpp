// Settings, users, passwords and rights.
#include "../record/company_fixture.h"
#include "text.h"
#include "rec/company.h"
#include "rec/one.h"
#include "rec/users.h"
#include <fstream>
#include <sys/resource.h>
#include <thread>

// The company, and beside it the installation's own database.
class Preferences : public Company
{
protected:
    // The base class goes first, since folder and db come from it. G_kavlib must name the new
    // database before rights or settings are asked for, as users are read from there.
    void SetUp() override
    {
        Company::SetUp();
        GBL* gbl = KRT_get_global();
        const std::string library = "Z:" + (folder / "LIBRARY.APL").string();
        ASSERT_TRUE(krt_create_database(library.c_str(), edition));
        ASSERT_TRUE(dbopn(library.c_str(), &installation));
        gbl->G_kavlib = installation;
        setenv("KAV_SETTINGS", (folder / "kavren.ini").c_str(), 1);
        setenv("XDG_DATA_HOME", folder.c_str(), 1);
        cpn("BETTY", gbl->G_userID, 19);
        // 0xFF parts the settings and 0xFE the lines within one value. The literal is split before
        // "b" because the compiler would otherwise take that letter as another hex digit.
        settings(db,
                 "Lsv=Y\xFFLIST=a\xFE"
                 "b");
        settings(installation,
                 "LSV=N\xFFPIM = A1\xFF"
                 "BETTY/PHOTO FOLDER=C:\\Betty\xFFPHOTO FOLDER=C:\\All");
        krt_commit();
    }
    // Undone in reverse: the database is committed and closed and its number cleared before the
    // base class takes down the rest.
    void TearDown() override
    {
        krt_commit();
        dbcls(&installation);
        KRT_get_global()->G_kavlib = 0;
        unsetenv("KAV_SETTINGS");
        unsetenv("XDG_DATA_HOME");
        Company::TearDown();
    }
    static void settings(u16 where, const char* lines)
    {
        MMD* record = rconel(where, rec::one::company);
        fdput(record, rec::company::settings, 0, lines);
        ASSERT_TRUE(rcwrtd(where, record));
    }
    std::string of_company(const char* key)
    {
        const Record record(rcone(db, rec::one::company));
        uchar text[100];
        return std::string(ctext(get_pref(record, -1, key, text)).whole());
    }
    static std::string of_user(const char* key)
    {
        uchar text[100];
        return std::string(ctext(get_pref(nullptr, 0, key, text)).whole());
    }
    // The raw bytes of the file, to see whether a password stands there in plain text. A missing
    // file gives an empty string.
    std::string kept() const
    {
        std::ifstream in(folder / "secrets.ini");
        return {std::istreambuf_iterator<char>(in), {}};
    }
    void users(std::initializer_list<std::array<const char*, 4>> lines) const
    {
        MMD* record = rconel(installation, rec::one::users);
        u16 line = 0;
        for (auto& [name, kind, members, grants] : lines) {
            // The line advances here only, so the three calls below write beside this name.
            fdput(record, rec::users::name, ++line, name);
            fdput(record, rec::users::kind, line, kind);
            fdput(record, rec::users::members, line, members);
            fdput(record, rec::users::grants, line, grants);
        }
        ASSERT_TRUE(rcwrtd(installation, record));
        krt_commit();
    }
    u16 installation = 0;
};

// The first one: a process that has seen users no longer believes that there are none.
TEST_F(Preferences, WithoutUsersEverybodyMay)
{
    EXPECT_TRUE(priv_ok(4, 5, 1));
    // Without users the answer is whether bits are left after 0x100 is masked out: 1 leaves 1,
    // 0x100 leaves 0.
    EXPECT_FALSE(priv_ok(4, 5, 0x100));  // a limit is no right
    EXPECT_TRUE(user_password_ok("ANYBODY", ""));
}

TEST_F(Preferences, TheNearestValueCounts)
{
    // The company's Y wins over the installation's N, although the key is written "Lsv" there.
    EXPECT_EQ(of_company("LSV"), "Y");
    EXPECT_EQ(of_company("pim"), "A1");  // the installation's, since the company has none
    EXPECT_EQ(of_company("LIST"),
              "a\xFF"
              "b");
    // The beginning of a key is not the key: "LS" must not find "LSV".
    EXPECT_EQ(of_company("LS"), "");
    EXPECT_EQ(of_user("PHOTO FOLDER"), "C:\\Betty");
    EXPECT_EQ(of_user("LSV"), "Y");
    // CARL has no line of his own, so the one without a user's name counts for him.
    cpn("CARL", KRT_get_global()->G_userID, 19);
    EXPECT_EQ(of_user("PHOTO FOLDER"), "C:\\All");
}

TEST_F(Preferences, PasswordsLeaveTheRecords)
{
    settings(db, "CC PASSWORD=sesame\xFFLSV=Y");
    krt_commit();
    // This reading is what moves the password out of the record; the lines below check that the
    // record has lost it and that it can still be read.
    EXPECT_EQ(of_company("CC PASSWORD"), "sesame");
    krt_commit();
    const Record record(rcone(db, rec::one::company));
    EXPECT_EQ(std::string(ctext(fdget(record, rec::company::settings, 0)).whole()), "LSV=Y");
    EXPECT_EQ(of_company("CC PASSWORD"), "sesame");
    // Changed in memory only and not written, so "barley" can come back only through
    // take_out_passwords.
    Record typed(rcone(db, rec::one::company));
    fdput(typed, rec::company::settings, 2, "CC Password = barley");
    EXPECT_TRUE(take_out_passwords(typed));
    EXPECT_EQ(std::string(ctext(fdget(typed, rec::company::settings, 0)).whole()), "LSV=Y");
    EXPECT_EQ(of_company("CC PASSWORD"), "barley");
    const auto rights = std::filesystem::status(folder / "secrets.ini").permissions();
    // Octal 077 covers group and others: only the owner may have access to the file.
    EXPECT_EQ(int(rights & std::filesystem::perms(077)), 0);
    EXPECT_EQ(kept().find("barley"), std::string::npos);

    // What was kept before passwords were sealed counts, and is sealed from then on.
    const std::string name = "Z:" + (folder / "secrets.ini").string();
    WritePrivateProfileStringA("installation", "OLD PASSWORD", "clover", name.c_str());
    EXPECT_EQ(of_company("OLD PASSWORD"), "clover");
    EXPECT_EQ(kept().find("clover"), std::string::npos);
    // Read again, because the first reading has replaced the plain text and this one must open the
    // sealed form.
    EXPECT_EQ(of_company("OLD PASSWORD"), "clover");
}

TEST_F(Preferences, Rights)
{
    // A grant is area, function and bits, with 0xFE between grants. BETTY gets 1,3 by two steps:
    // she is in CLERKS, and ALL has "clerks" as a member, in small letters.
    users({{"BETTY", "U", "",
            "4,5,3\xFE"
            "2,*,1"},
           {"CLERKS", "G", "BETTY,CARL", "8,10,1"},
           {"ALL", "G", "clerks", "1,3,1"},
           {"ANNA", "U", "", "0x10000000,0,0x8000"},
           {"CARL", "U", "", "4,9,0x100"}});
    // BETTY's 3 covers bits 1 and 2 but not 4, her * covers function 26, and one common area is
    // enough for 1 | 4. ANNA's full rights give her 0x8000 in any area, yet not the limit 0x100.
    struct {
        const char* user;
        u32 area;
        int function, bits, allowed;
    } cases[] = {
        {"BETTY", 4, 5, 1, 1},       {"betty", 4, 5, 2, 1},    {"BETTY", 4, 5, 4, 0},    {"BETTY", 4, 9, 1, 0},
        {"BETTY", 2, 26, 1, 1},      {"BETTY", 2, 26, 2, 0},   {"BETTY", 8, 10, 1, 1},   {"BETTY", 1, 3, 1, 1},
        {"BETTY", 1 | 4, 5, 1, 1},   {"CARL", 8, 10, 1, 1},    {"CARL", 4, 9, 0x100, 1}, {"CARL", 4, 9, 1, 0},
        {"ANNA", 16, 14, 0x8000, 1}, {"ANNA", 4, 9, 0x100, 0}, {"NOBODY", 4, 5, 1, 0},
    };
    for (auto& c : cases) {
        cpn(c.user, KRT_get_global()->G_userID, 19);
        EXPECT_EQ(priv_ok(c.area, c.function, c.bits), c.allowed) << c.user << " " << c.area << "," << c.function;
    }
    // The refusals in the table have left their messages here. The user is still NOBODY, so both
    // questions below are refused, and only the notice differs.
    told.clear();
    krt_pws()->G_control |= GC_QUIET;
    EXPECT_FALSE(priv_ok(4, 5, 1));
    EXPECT_EQ(told, "");
    krt_pws()->G_control &= ~GC_QUIET;
    EXPECT_FALSE(priv_ok(4, 5, 1));
    EXPECT_EQ(told, "You have insufficient privileges for this function.");
}

// Each thread opens the file for itself, and the station may be short of open files.
TEST_F(Preferences, WhoseRightsCannotBeReadIsNotToldThatHeLacksThem)
{
    users({{"BETTY", "U", "", "4,5,1"}});
    // Also makes this process remember that there are users; without that, an unreadable record
    // would count as an installation open to everybody.
    EXPECT_TRUE(priv_ok(4, 5, 1));
    rlimit usual;
    getrlimit(RLIMIT_NOFILE, &usual);
    const auto allow = [&](rlim_t files) {
        const rlimit now{files, usual.rlim_max};
        setrlimit(RLIMIT_NOFILE, &now);
    };
    const auto asked_anew = [] {
        int may = 0;
        std::thread([&may] { may = priv_ok(4, 5, 1); }).join();
        return may;
    };
    // Three descriptors are 0, 1 and 2, so nothing new can be opened, while files already open go
    // on working.
    allow(3);
    EXPECT_FALSE(asked_anew());
    allow(usual.rlim_cur);
    EXPECT_EQ(told, "Your rights could not be read. Try again.");
    // Now the shortage ends after 100 ms, while the question is being asked. The answer can be yes
    // only if the reading waits or is tried again.
    allow(3);
    std::thread later([&] {
        Sleep(100);
        allow(usual.rlim_cur);
    });
    EXPECT_TRUE(asked_anew()) << told;
    // Joined before the test ends, because the thread uses allow and usual by reference.
    later.join();
}

TEST_F(Preferences, SigningIn)
{
    // The third line has neither name nor password but holds a grant; an empty name must not sign
    // in as it.
    users({{"BETTY", "U", "", ""}, {"CLERKS", "G", "BETTY", ""}, {"", "U", "", "1,3,1"}, {"CARL", "U", "", ""}});
    uchar hash[128];
    ASSERT_TRUE(pf_password_hash("sesame", hash, sizeof hash - 1));
    MMD* record = rconel(installation, rec::one::users);
    fdput(record, rec::users::password, 1, hash);
    ASSERT_TRUE(rcwrtd(installation, record));
    EXPECT_TRUE(user_password_ok("betty", "sesame"));
    EXPECT_TRUE(user_password_ok("CARL", ""));
    // A refused sign-in pauses for a second, so the three from here on take about three seconds.
    EXPECT_FALSE(user_password_ok("BETTY", "Sesame"));
    EXPECT_FALSE(user_password_ok("CLERKS", ""));
    EXPECT_FALSE(user_password_ok("", ""));
}
