// What a company on a server lives through that a file does not. tests/on_server.sh starts the server.
#include "company_fixture.h"
#include <fstream>
#include <thread>
#include <sqlite3.h>
#include "rec/name.h"

class Server : public Company
{
protected:
    void SetUp() override
    {
        if (!on_server) GTEST_SKIP() << "needs tests/on_server.sh";
        Company::SetUp();
        told.clear();
    }
    void TearDown() override
    {
        if (on_server) Company::TearDown();
    }
    DMA file_name(const char* id, u16 company = 0)
    {
        MMD* name = rcalc(company ? company : db, rec::name::file);
        fdput(name, rec::name::id, 1, id);
        return rcwrtd(company ? company : db, name);
    }
    bool files(const char* id)  // or nothing, when the server is away
    {
        if (file_name(id) && krt_commit()) return true;
        krt_rollback();
        return false;
    }
    std::string names(u16 company = 0)
    {
        krt_end_read();
        std::string all;
        for (DMA at = mlfirst(company ? company : db, rec::name::file); at; at = mlget(company ? company : db, at))
            all += text(Record(rcred(company ? company : db, at)), rec::name::id) + " ";
        return all;
    }
    static void run(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }
    static void turn(const std::string& how)
    {
        run(std::string(std::getenv("KAV_SOURCE")) + "/tests/own_server.sh " + std::getenv("KAV_ON_SERVER") + " " +
            how);
    }
    static void ask(const std::string& sql)
    {
        run("psql -q -v ON_ERROR_STOP=1 'host=" + std::string(std::getenv("KAV_ON_SERVER")) +
            " user=books dbname=postgres' -c \"" + sql + "\" >/dev/null");
    }
    std::string database() const { return "t" + std::to_string(getpid()); }
};

TEST_F(Server, WhileItIsAwayPeopleReadAndNothingIsFiled)
{
    constexpr u32 one_wait = 3000;  // ms until the server counts as away
    file_name("ANN");
    ASSERT_TRUE(krt_commit());
    turn("stop");
    EXPECT_EQ(names(), "ANN ");
    const u32 since = timeGetTime();
    EXPECT_EQ(names(), "ANN ");
    EXPECT_LT(timeGetTime() - since, one_wait) << "every reading waits for the server";
    EXPECT_FALSE(file_name("BEN") && krt_commit());
    EXPECT_NE(told.find("The server does not answer"), told.npos) << told;
    const u32 asked = timeGetTime();
    rcdlok(db, 4096 * 8);
    EXPECT_LT(timeGetTime() - asked, one_wait) << "whoever numbers a document waits for the server";
    krt_rollback();
    turn("restart");
    EXPECT_TRUE(comes([&] { return files("CAT"); }));
    EXPECT_EQ(names(), "ANN CAT ");
}

// A login that may no longer read sees old books, and is told so instead of "locked by another station".
TEST_F(Server, WhoMayNotReadThereAnyMoreIsTold)
{
    file_name("ANN");
    ASSERT_TRUE(krt_commit());
    const auto as_boss = [this](const std::string& sql) {
        run("psql -q -v ON_ERROR_STOP=1 'host=" + std::string(std::getenv("KAV_ON_SERVER")) +
            " user=boss dbname=" + database() + "' -c '" + sql + "' >/dev/null");
    };
    ask("create role boss superuser login");
    as_boss("alter role books nosuperuser; revoke select on record from books, public");
    EXPECT_EQ(names(), "ANN ");
    EXPECT_TRUE(comes([] { return told.find("may not read the company") != told.npos; })) << told;
    as_boss("alter role books superuser");
    EXPECT_TRUE(comes([&] { return files("BEN"); }));
    EXPECT_EQ(names(), "ANN BEN ");
    ask("drop role boss");
}

// Administrators look for trouble there: each new customer had left two warnings.
TEST_F(Server, OrdinaryFilingsLeaveNoWarningsInItsLog)
{
    std::ifstream log(std::string(std::getenv("KAV_ON_SERVER")) + "/server.log", std::ios::ate);
    ASSERT_TRUE(log);
    const DMA ann = file_name("ANN");
    ASSERT_TRUE(krt_commit());
    const Record name(rcredl(db, ann));
    fdput(name, rec::name::id, 1, "BEN");
    rcwrt(db, name);
    file_name("CAT");
    ASSERT_TRUE(krt_commit());
    EXPECT_EQ(names(), "BEN CAT ");
    for (std::string line; std::getline(log, line);) EXPECT_EQ(line.find("WARNING"), line.npos) << line;
}

// More than the server takes in one message goes there in parts, and still lands whole or not at all.
TEST_F(Server, AVeryLargeFilingIsOneAllTheSame)
{
    const std::string megabyte(1 << 20, 'x');
    std::vector<DMA> all;
    for (u32 i = 0; i < 70; ++i) {
        MMD* name = rcalc(db, rec::name::file);
        fdput(name, rec::name::id, 1, ("N" + std::to_string(i)).c_str());
        fdput(name, rec::name::notes, 1, megabyte.c_str());
        all.push_back(rcwrtd(db, name));
    }
    ASSERT_TRUE(krt_commit()) << told;
    krt_end_read();
    EXPECT_GE(ctext(fdget(Record(rcred(db, all.back())), rec::name::notes, 1)).whole().size(), megabyte.size());

    for (const DMA address : all) {
        const Record name(rcredl(db, address));
        ASSERT_TRUE(name);
        fdput(name, rec::name::id, 1, "CHANGED");
        rcwrt(db, name);
    }
    run("psql -q 'host=" + std::string(std::getenv("KAV_ON_SERVER")) + " user=books dbname=" + database() +
        "' -c 'update record set version = version + 1 where address = " + std::to_string(all.back()) + "' >/dev/null");
    EXPECT_FALSE(krt_commit());
    EXPECT_NE(told.find("changed meanwhile"), told.npos) << told;
    EXPECT_EQ(names().find("CHANGED"), std::string::npos);
    file_name("ANN");
    EXPECT_TRUE(krt_commit()) << told;
}

TEST_F(Server, ABackupPutBackThereIsWhatEverybodySees)
{
    file_name("ANN");
    ASSERT_TRUE(krt_commit());
    const auto alone = [&] {
        ask("alter database " + database() + " with allow_connections false");
        ask("select pg_terminate_backend(pid, 2000) from pg_stat_activity where datname = '" + database() + "'");
    };
    alone();
    ask("create database backup_" + database() + " template " + database());
    ask("alter database " + database() + " with allow_connections true");
    file_name("BEN");
    ASSERT_TRUE(krt_commit()) << told;
    EXPECT_EQ(names(), "ANN BEN ");
    alone();
    ask("drop database " + database());
    ask("create database " + database() + " template backup_" + database());
    EXPECT_TRUE(comes([&] { return names() == "ANN "; })) << names();
    file_name("CAT");
    EXPECT_TRUE(krt_commit()) << told;
    EXPECT_EQ(names(), "ANN CAT ");
}

// Links to a record that was deleted lead nowhere, also when the company has come home.
TEST_F(Server, ACompanyThatComesHomeGivesNoAddressTwice)
{
    file_name("ANN");
    const DMA ben = file_name("BEN");
    ASSERT_TRUE(krt_commit()) << told;
    rcdel(db, rcredl(db, ben));
    ASSERT_TRUE(krt_commit()) << told;
    const std::filesystem::path home = folder / "HOME.APL";
    std::string why;
    ASSERT_TRUE(books::copy_books("server:" + database(), home, false, why)) << why;
    u16 other = 0;
    ASSERT_TRUE(dbopn(("Z:" + home.string()).c_str(), &other)) << told;
    EXPECT_GT(file_name("CAT", other), ben);
    EXPECT_TRUE(krt_commit()) << told;
    dbcls(&other);
    for (const char* const time : {"first", "second"})  // a backup that was put back is a backup all the same
        EXPECT_TRUE(books::copy_books(home, "server:second" + std::to_string(getpid()), true, why)) << time << why;
}

// Whoever is cut off while he puts a backup back leaves the old company there, or the new one.
TEST_F(Server, ACompanyIsThereAllTheTimeWhileItIsReplaced)
{
    const std::filesystem::path home = folder / "HOME.APL";
    const std::string there = "second" + std::to_string(getpid());
    std::string why;
    ASSERT_TRUE(books::copy_books("server:" + database(), home, false, why)) << why;
    ASSERT_TRUE(books::copy_books(home, "server:" + there, true, why)) << why;
    std::thread watch([&] {
        ask("do 'begin for look in 1..1000 loop assert exists(select from pg_database where datname = ''" + there +
            "''); perform pg_sleep(0.001); end loop; end'");
    });
    for (int time = 0; time < 5; ++time) EXPECT_TRUE(books::copy_books(home, "server:" + there, true, why)) << why;
    watch.join();
}

// The computer that makes the backups may be one where nobody has worked since the morning.
TEST_F(Server, ABackupOfACopyHoldsWhatOthersHaveFiledSince)
{
    file_name("ANN");
    ASSERT_TRUE(krt_commit()) << told;
    const std::filesystem::path copy = folder / "other" / path.filename();
    std::filesystem::create_directories(copy.parent_path());
    u16 other = 0;
    ASSERT_TRUE(dbopn(("Z:" + copy.string()).c_str(), &other)) << told;
    dbcls(&other);
    file_name("BEN");
    ASSERT_TRUE(krt_commit()) << told;
    const auto backed_up = [&](const char* name) {
        const std::filesystem::path made = folder / name;
        std::string why, found;
        EXPECT_TRUE(books::copy_books(copy, made, false, why)) << why;
        EXPECT_TRUE(dbopn(("Z:" + made.string()).c_str(), &other)) << told;
        found = names(other);
        dbcls(&other);
        return found + (why.empty() ? "" : "as last seen");
    };
    EXPECT_EQ(backed_up("NIGHT.APL"), "ANN BEN ");
    turn("stop");
    EXPECT_EQ(backed_up("LOST.APL"), "ANN as last seen");
    turn("restart");
}

// What one step writes to several companies lands together.
TEST_F(Server, TwoCompaniesTakeAStepTogetherOrNotAtAll)
{
    const std::filesystem::path second = path.parent_path() / ("SECOND" + std::to_string(getpid()) + ".APL");
    std::string why;
    ASSERT_TRUE(krt_create_database(("Z:" + second.string()).c_str(), "STANDARD"));
    ASSERT_TRUE(books::copy_books(second, "server:second" + std::to_string(getpid()), true, why)) << why;
    u16 other = 0;
    ASSERT_TRUE(dbopn(("Z:" + second.string()).c_str(), &other)) << told;
    const DMA ann = file_name("ANN"), there = file_name("ANN", other);
    ASSERT_TRUE(krt_commit()) << told;
    EXPECT_EQ(names() + names(other), "ANN ANN ");

    const Record mine(rcredl(db, ann)), theirs(rcredl(other, there));
    ASSERT_TRUE(mine && theirs);
    fdput(mine, rec::name::id, 1, "BEN");
    fdput(theirs, rec::name::id, 1, "BEN");
    rcwrt(db, mine);
    rcwrt(other, theirs);
    run("psql -q 'host=" + std::string(std::getenv("KAV_ON_SERVER")) + " user=books dbname=second" +
        std::to_string(getpid()) + "' -c 'update record set version = version + 1' >/dev/null");
    EXPECT_FALSE(krt_commit());
    EXPECT_NE(told.find("changed meanwhile"), told.npos) << told;
    EXPECT_EQ(names() + names(other), "ANN ANN ");
    dbcls(&other);
}

TEST_F(Server, SettingsThatWouldGiveItsPasswordAwayAreRefused)
{
    const char* const settings = std::getenv("KAV_SETTINGS");
    std::string kept;
    std::getline(std::ifstream(settings), kept, '\0');
    const std::string at = "postgresql://books", place = folder / "ELSEWHERE.APL";
    const std::pair<std::string, const char*> cases[] = {
        {at + ":hunter2@server.example", "password in clear"},
        {at + "@server.example?sslmode=require", "others could read"},
        {at + "@server.example?sslmode=disable", "others could read"},
        {at + ":hunter2%zz@server.example", "is wrong"},
        {"", "name no server"},
    };
    for (const auto& [address, part] : cases) {
        std::ofstream(settings) << "[server]\naddress = " << address << "\n";
        std::string why;
        EXPECT_FALSE(books::copy_books("server:" + database(), place, false, why));
        EXPECT_NE(why.find(part), why.npos) << address << ": " << why;
        EXPECT_EQ(why.find("hunter2"), why.npos);
        EXPECT_FALSE(std::filesystem::exists(place));
    }
    std::ofstream(settings) << kept;
}
