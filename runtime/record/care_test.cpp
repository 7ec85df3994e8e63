// What people and disks do to a company file while stations work with it.
#include "company_fixture.h"
#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <grp.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/name.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "walk.h"
#include "platform.h"
#include "reading.h"
#include "store.h"

namespace fs = std::filesystem;

// Copies, moves, deletes and damages a company file, lets stations crash or log in as others, and
// checks whether filing goes on or is refused with the right words in told. The fixture keeps one
// company open as db; tests that change it through SQLite close it first. Other stations are
// forked processes. They report by exit code, because their told and their failed expectations
// stay in their own memory. What really reached the disk is counted by names_in, which goes round
// the program.
class Care : public Company
{
protected:
    // Files one name and commits. 0 is a refusal, also when rcwrtd had given an address and the
    // commit failed.
    DMA file_name(const char* id)
    {
        MMD* name = rcalc(db, rec::name::file);
        fdput(name, rec::name::id, 1, id);
        const DMA address = rcwrtd(db, name);
        return krt_commit() ? address : 0;
    }
    static i64 names_in(const fs::path& file)
    {
        sqlite3* copy = nullptr;
        sqlite3_open(file.c_str(), &copy);
        // Stays -1 when the query fails, as on a file without the table. The callback's comma
        // expression ends in 0, since SQLite stops a query whose callback returns anything else.
        i64 count = -1;
        sqlite3_exec(
            copy, ("select count(*) from record where file = " + std::to_string(rec::name::file)).c_str(),
            [](void* to, int, char** text, char**) { return *static_cast<i64*>(to) = std::atoll(text[0]), 0; }, &count,
            nullptr);
        sqlite3_close(copy);
        return count;
    }
    // Call it while the company is closed here. A failed ASSERT leaves this function only; the
    // test itself goes on.
    void change(const char* sql)  // behind the program's back
    {
        sqlite3* file = nullptr;
        sqlite3_open(path.c_str(), &file);
        ASSERT_EQ(sqlite3_exec(file, sql, nullptr, nullptr, nullptr), SQLITE_OK) << sqlite3_errmsg(file);
        sqlite3_close(file);
    }
    // Another station, until the function returns.
    template <class Work>
    static int station(Work&& work)
    {
        const pid_t child = fork();
        // _exit spares the child the destructors and exit handlers that it inherited from the
        // test.
        if (!child) _exit(work());
        int status = 0;
        waitpid(child, &status, 0);
        // Death by a signal gives 100 plus the raw status, 109 for SIGKILL, so it can't pass for
        // success.
        return WIFEXITED(status) ? WEXITSTATUS(status) : 100 + status;
    }
};

TEST_F(Care, ACopyTakenWhileStationsWorkIsWholeSecondsAfterTheLastFiling)
{
    for (int i = 0; i < 5; ++i) ASSERT_TRUE(file_name(std::to_string(i).c_str()));
    const fs::path copy = folder / "COPY.APL";
    // The log is not copied along, so the count reaches 5 when the filings have been brought into
    // the file itself. A copy that can't be read counts -1 and is taken again.
    EXPECT_TRUE(comes([&] {
        fs::copy_file(path, copy, fs::copy_options::overwrite_existing);
        return names_in(copy) == 5;
    }));
    EXPECT_TRUE(file_name("on it goes"));
}

TEST_F(Care, AFileWithTwoNamesIsRefused)
{
    ASSERT_TRUE(file_name("SMITH"));
    close();
    // SQLite finds the log by the name of the file, so stations that come by two names would write
    // two logs for one file.
    fs::create_hard_link(path, folder / "OTHER.APL");
    EXPECT_FALSE(dbopn(name().c_str(), &db));
    EXPECT_NE(told.find("second name"), told.npos) << told;
    fs::remove(folder / "OTHER.APL");
    open();
    EXPECT_TRUE(file_name("JONES"));
}

TEST_F(Care, AFileMovedOrReplacedWhileOpenTakesNothingMoreAndStaysAsItIs)
{
    const fs::path backup = folder / "BACKUP", away = folder / "AWAY";
    const struct {
        const char* what;
        std::function<void()> happens;
        i64 names;  // in the file that stands there then
    } cases[] = {
        {"copied over", [&] { fs::copy_file(backup, path, fs::copy_options::overwrite_existing); }, 1},
        {"another one in its place", [&] { fs::rename(path, away), fs::copy_file(backup, path); }, 1},
        {"moved", [&] { fs::rename(path, away); }, -1},
        {"its locks removed", [&] { fs::remove(folder / "TEST.locks"); }, 2},
        {"its log removed", [&] { fs::remove(folder / "TEST.APL-wal"); }, 2},
        {"the index of its log removed", [&] { fs::remove(folder / "TEST.APL-shm"); }, 2},
    };
    ASSERT_TRUE(file_name("SMITH"));
    close();
    fs::copy_file(path, backup);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // Each case begins with SMITH alone, and JONES is filed while the file is open. So 2 in
        // the table means that JONES outlived the case, and 1 that the backup stands there.
        fs::copy_file(backup, path, fs::copy_options::overwrite_existing);
        open();
        ASSERT_TRUE(file_name("JONES"));
        usleep(20000);  // files know the time of their last change to some milliseconds only
        c.happens();
        // Emptied here, because the text is compared as a whole below.
        told.clear();
        EXPECT_FALSE(file_name("LOST"));
        EXPECT_EQ(told,
                  "The company file was moved or replaced. Nothing was filed. Leave the program and start it again.");
        // The refusal lasts. A second try fails as well, and so do writes that file no record.
        EXPECT_FALSE(file_name("LOST"));
        EXPECT_FALSE(books::write_meta(db, "password", "lost"));
        EXPECT_FALSE(books::rebuild_index(db, rec::name::file, 1));
        close();
        if (c.names >= 0) {
            open();
            // Counted in two ways: by the program's own walk over the records, and after closing
            // by SQLite, then with AGAIN on top.
            int names = 0;
            for (DMA at = mlfirst(db, rec::name::file); at; at = mlget(db, at)) ++names;
            EXPECT_EQ(names, c.names);
            EXPECT_TRUE(file_name("AGAIN"));
            close();
            EXPECT_EQ(names_in(path), c.names + 1);
        }
        // Nothing of one case may be left for the next, or an old log would meet the fresh copy.
        for (const char* name : {"TEST.APL", "TEST.APL-wal", "TEST.APL-shm", "TEST.APL-wal-of-replaced-file", "AWAY"})
            fs::remove(folder / name);
    }
    fs::copy_file(backup, path);
    open();
}

// It looks like a leftover. What one station filed last and did not live to store, another has stored when it leaves.
TEST_F(Care, ADeletedLogIsWrittenBackByWhoStillHasIt)
{
    ASSERT_TRUE(file_name("SMITH"));
    // The station removes the log's name while this process still has the log open, and ends
    // without closing. It is up to close() below to write JONES back; the count of 3 is SMITH,
    // JONES and AGAIN.
    EXPECT_EQ(station([&] {
                  open();
                  if (!file_name("JONES")) return 1;
                  fs::remove(folder / "TEST.APL-wal");
                  _exit(0);
              }),
              0);
    close();
    open();
    EXPECT_TRUE(file_name("AGAIN")) << told;
    close();
    EXPECT_EQ(names_in(path), 3);
    open();
}

// Closing it once more would drop the locks that keep the stations apart.
TEST_F(Care, WhileItIsOpenNothingElseReadsOrReplacesIt)
{
    ASSERT_TRUE(file_name("SMITH"));
    const fs::path copy = folder / "COPY.APL";
    fs::copy_file(path, copy);
    const std::string free = "Z:" + copy.string();
    // The log and its index are tried like the file itself, for reading, overwriting and deleting.
    for (const std::string& taken : {name(), name() + "-shm", name() + "-wal"}) {
        SCOPED_TRACE(taken);
        EXPECT_EQ(CreateFileA(taken.c_str(), FILE_READ, 1, nullptr, FILE_MUST_EXIST, 0, 0), INVALID_HANDLE);
        EXPECT_FALSE(CopyFileA(free.c_str(), taken.c_str(), 0));
        EXPECT_FALSE(DeleteFileA(taken.c_str()));
    }
    EXPECT_TRUE(file_name("JONES")) << told;
    // The copy is open nowhere and can be deleted, so the refusals above come from the files being
    // in use.
    EXPECT_TRUE(DeleteFileA(free.c_str()));
}

TEST_F(Care, NobodyOpensTheNewFileWhileOthersWorkWithTheOldOne)
{
    // Closed before the fork, so that the child alone works with the old file and this process
    // comes as a newcomer.
    close();
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t other = fork();
    if (!other) {
        open();
        // The byte says that the child has the company open; pause keeps it so until it is killed.
        _exit(write(ready[1], "x", 1) == 1 ? pause() : 1);
    }
    char got;
    ASSERT_EQ(read(ready[0], &got, 1), 1);
    fs::copy_file(path, folder / "NEW");
    // The name now leads to another file, while the child goes on with the old one, which has lost
    // its name.
    fs::rename(folder / "NEW", path);
    EXPECT_FALSE(dbopn(name().c_str(), &db));
    EXPECT_NE(told.find("moved or replaced"), told.npos) << told;
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
    open();
}

// After a crash the newest documents stand in the log. They belong to the file, unless that is another one by now.
TEST_F(Care, ALogLeftByACrashServesItsOwnFileOnly)
{
    ASSERT_TRUE(file_name("SMITH"));
    close();
    const fs::path backup = folder / "BACKUP";
    fs::copy_file(path, backup);
    // Leaves JONES in the log, because the station ends without closing. With writing it dies
    // inside write_company, after it has written the first byte of the file with the value it had:
    // the date changes, the content does not.
    const auto crash = [&](bool writing) {  // the company file itself
        return station([&] {
            open();
            const bool filed = file_name("JONES");
            if (!writing) return filed ? 0 : 1;
            books::open_database(db)->locks.write_company([&] {
                const int file = ::open(path.c_str(), O_RDWR);
                char first = 0;
                _exit(!filed || read(file, &first, 1) != 1 || pwrite(file, &first, 1, 0) != 1);
            });
            // Reached when write_company has not run the work, so this counts as a failure.
            return 1;
        });
    };
    const struct {
        bool writing, keeps_date, changes_owner;  // many copies have the date of what they copy
    } cases[] = {
        {false, false, false}, {false, true, false}, {true, true, false}, {false, true, true}, {false, false, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(::testing::Message() << c.writing << c.keeps_date << c.changes_owner);
        ASSERT_EQ(crash(c.writing), 0);
        ASSERT_GT(fs::file_size(folder / "TEST.APL-wal"), 0u);
        // Touches the file's status but neither its content nor the date of its last change. The
        // log still belongs to it, and JONES is found beside SMITH.
        fs::permissions(path, fs::perms::group_write, fs::perm_options::add);
        open();
        close();
        EXPECT_EQ(names_in(path), 2);
        ASSERT_EQ(crash(c.writing), 0);
        usleep(20000);
        // Overwrites in place, so the file may well look like the same one to the system. The log
        // is no longer its own all the same, and JONES must not come back: 1 name.
        fs::copy_file(backup, path, fs::copy_options::overwrite_existing);
        // The copy then looks older than the backup itself, so a newer date can't give it away.
        if (c.keeps_date) fs::last_write_time(path, fs::last_write_time(backup) - std::chrono::hours(1));
        if (c.changes_owner) fs::permissions(folder / "TEST.APL-wal", fs::perms::group_write, fs::perm_options::add);
        open();
        close();
        EXPECT_EQ(names_in(path), 1);
    }
    // So does a backup that is put back before anybody has opened the company again.
    ASSERT_EQ(crash(false), 0);
    std::string why;
    // The log of the crash still stands there. If it stayed beside the restored file, names_in
    // would read JONES from it and count 2.
    EXPECT_TRUE(books::copy_books(backup, path, true, why)) << why;
    EXPECT_EQ(names_in(path), 1);
    // A copy of both files, made while a station worked, comes back with its log.
    ASSERT_EQ(crash(false), 0);
    const fs::path log = folder / "TEST.APL-wal", log_backup = folder / "BACKUP-wal";
    fs::copy_file(path, backup, fs::copy_options::overwrite_existing);
    fs::copy_file(log, log_backup, fs::copy_options::overwrite_existing);
    // The log moves on after the pair was copied. The 2 below is SMITH and the JONES of the copied
    // log; the JONES filed here is gone with the newer one.
    ASSERT_EQ(crash(false), 0);
    usleep(20000);
    fs::copy_file(backup, path, fs::copy_options::overwrite_existing);
    fs::copy_file(log_backup, log, fs::copy_options::overwrite_existing);
    open();
    close();
    EXPECT_EQ(names_in(path), 2);
    open();
}

TEST_F(Care, WhatCannotBeReadIsNotMissingAndNothingMoreIsFiled)
{
    const DMA smith = file_name("SMITH"), jones = file_name("JONES");
    close();
    // The row and its address stay, but two bytes are left of the image, so the address is known
    // and the record can't be read.
    change(("update record set image = x'0102' where address = " + std::to_string(smith)).c_str());
    open();
    told.clear();
    {
        Step step;
        // Goes through because nothing has failed in this step yet. After the failed read the same
        // call is refused, and this record is not filed either.
        EXPECT_TRUE(rcwrtd(db, rcalc(db, rec::name::file)));
        EXPECT_FALSE(rcred(db, smith));
        EXPECT_TRUE(krt_read_failed());
        EXPECT_NE(told.find("cannot be read: the file is damaged"), told.npos) << told;
        EXPECT_FALSE(rcwrtd(db, rcalc(db, rec::name::file)));
    }
    told.clear();
    EXPECT_TRUE(Record(rcred(db, jones)));
    // The refusal outlasts the step, although other records can still be read. It ends when the
    // company is opened again.
    EXPECT_FALSE(file_name("LOST"));
    EXPECT_NE(told.find("Nothing was filed"), told.npos) << told;
    close();
    open();
    EXPECT_TRUE(file_name("NEW"));
    // SMITH, JONES and NEW. The damaged row still counts, while LOST and the two blank names of
    // the step are absent.
    EXPECT_EQ(names_in(path), 3);
}

// Whoever starts after a crash reads all of it. What it has beyond its usual length goes when a filing begins it anew.
TEST_F(Care, ALogThatStationsFillWithoutABreakDoesNotStayLong)
{
    close();
    pid_t stations[3];
    for (pid_t& other : stations) {
        other = fork();
        if (other) continue;
        open();
        // Three stations with 60 values of a million bytes write some 180 MB, nearly three times
        // the 64 allowed below. Each value differs from the one before.
        for (int n = 0; n < 60; ++n) books::write_meta(db, "much", std::string(1'000'000, char('0' + n)));
        // Killed, because the last connection that closes in order would bring the log into the
        // file and remove it.
        kill(getpid(), SIGKILL);
    }
    open();
    for (const pid_t other : stations) waitpid(other, nullptr, 0);
    const auto megabytes = [&] { return fs::file_size(folder / "TEST.APL-wal") / 1'000'000; };
    EXPECT_TRUE(comes([&] { return file_name("SMITH") && megabytes() <= 64; })) << told;
}

// Killed, or its power cut, in the middle of a checkpoint.
TEST_F(Care, AStationThatEndsWhileItWritesTheFileStopsNobody)
{
    EXPECT_EQ(station([&] {
                  open();
                  books::open_database(db)->locks.write_company([&] {
                      const int file = ::open(path.c_str(), O_RDWR);
                      char first = 0;
                      // The byte is written back as it was: the station has begun to write the
                      // file and is gone, but the content is whole.
                      _exit(read(file, &first, 1) != 1 || pwrite(file, &first, 1, 0) != 1);
                  });
                  return 1;
              }),
              0);
    // This process had the company open all the while, and the station below opens it afresh. What
    // the dead one left behind may hold up neither.
    EXPECT_TRUE(file_name("NEW")) << told;
    EXPECT_EQ(krt_commit(), 1) << told;
    EXPECT_EQ(station([&] {
                  open();
                  return 0;
              }),
              0);
}

// Each damage is made while the company is closed, and a new station has to be told of it after
// opening, without reading the damaged place itself. With both repaired, a last station is told
// nothing and finds "checked" filled in.
TEST_F(Care, DamageThatNobodyTouchesIsToldOnceADay)
{
    ASSERT_TRUE(file_name("SMITH"));
    close();
    // An index of other columns than it holds misses its rows, as one does whose page was lost.
    const auto index_by = [](const char* column) {
        // Only the definition is exchanged. The index keeps the entries of its old column, so it
        // no longer agrees with its table.
        return std::string(
                   "pragma writable_schema = on; update sqlite_schema set sql = 'create index record_file on ") +
               "record(" + column + ")' where name = 'record_file'";
    };
    const struct {
        std::string damage, repair;
        const char* words;
    } cases[] = {
        {"insert into posting(entry, line, account, party, kind, day, cents) values(5000, 1, 6000, 0, 0, 1, 100)",
         "delete from posting", "is damaged: journal entry 5000 does not add up to zero"},
        {index_by("address"), index_by("file"), "is damaged: the file is damaged"},
    };
    for (const auto& c : cases) {
        told.clear();
        change(c.damage.c_str());
        EXPECT_EQ(station([&] {
                      const u32 before = times_told;
                      // Taken before open(), because the check may speak before open() returns.
                      open();
                      // Both are looked at inside the station, whose told the parent can't see.
                      // True becomes exit code 1, a failure.
                      return !comes([&] { return times_told != before; }) || told.find(c.words) == told.npos;
                  }),
                  0)
            << c.words;
        change(c.repair.c_str());
    }
    EXPECT_EQ(station([&] {
                  open();
                  const bool is_checked = comes([&] {
                      // Ends the reading, so that the next read_meta can see what the check has
                      // filed meanwhile.
                      krt_end_read();
                      return !books::read_meta(db, "checked").empty();
                  });
                  return !told.empty() || !is_checked;
              }),
              0);
    open();
}

TEST_F(Care, TwoLoginsOfOneGroupShareACompany)
{
    if (geteuid()) GTEST_SKIP() << "needs root";
    constexpr gid_t shared = 54321;
    close();
    // Removed so that the first login creates it and not root, who runs the test.
    fs::remove(folder / "TEST.locks");
    ASSERT_EQ(chown(folder.c_str(), 0, shared), 0);
    ASSERT_EQ(chmod(folder.c_str(), 0770), 0);
    ASSERT_EQ(chown(path.c_str(), 50001, shared), 0);
    ASSERT_EQ(chmod(path.c_str(), 0660), 0);
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const auto log_in = [&](uid_t user) {
        // New files get no write permission for the group from the system, so the program has to
        // give it for the second login to get in.
        umask(022);
        // True means failure. The groups come first, because a process that has given up root with
        // setresuid may no longer change them.
        return setgroups(1, &shared) || setresgid(user, user, user) || setresuid(user, user, user);
    };
    const pid_t ann = fork();
    if (!ann) {
        const bool filed = !log_in(50001) && dbopn(name().c_str(), &db) && file_name("ANN");
        // An "n" is sent too: the parent holds a writing end of the pipe itself and would wait
        // forever for a child that ended in silence. Ann then stays in the company while Ben
        // comes.
        _exit(write(ready[1], filed ? "y" : "n", 1) == 1 ? pause() : 1);
    }
    char got = 0;
    ASSERT_EQ(read(ready[0], &got, 1), 1);
    EXPECT_EQ(got, 'y');
    EXPECT_EQ(station([&] {
                  if (!log_in(50002) && dbopn(name().c_str(), &db) && file_name("BEN")) return 0;
                  // Printed by the child, because its told is lost when it ends.
                  std::cerr << told << "\n";
                  return 1;
              }),
              0);
    kill(ann, SIGKILL);
    waitpid(ann, nullptr, 0);
    open();
}

TEST_F(Care, WhoStartsFirstKeepsNoOwnerOut)
{
    if (geteuid()) GTEST_SKIP() << "needs root";
    constexpr uid_t owner = 50001, guest = 50002;
    close();
    fs::remove(folder / "TEST.locks");
    // Anybody may create files in the folder and write to the company file. What remains to be
    // seen is whether the owner gets at the locks and the log that the guest has created.
    ASSERT_EQ(chmod(folder.c_str(), 0777), 0);
    ASSERT_EQ(chown(path.c_str(), owner, owner), 0);
    ASSERT_EQ(chmod(path.c_str(), 0666), 0);
    for (const uid_t user : {guest, owner})  // the guest can't give his files the owner's group
        EXPECT_EQ(station([&] {
                      umask(022);
                      if (setgroups(0, nullptr) || setresgid(user, user, user) || setresuid(user, user, user)) return 1;
                      if (dbopn(name().c_str(), &db) && file_name(user == owner ? "ANN" : "BEN")) return 0;
                      std::cerr << told << "\n";
                      return 1;
                  }),
                  0);
    open();
}

TEST_F(Care, AnOlderVersionFilesNothingOnceANewerOneHasChangedTheCompany)
{
    ASSERT_TRUE(file_name("SMITH"));
    // The company stays open from here to the end, so the layout has to be noticed when something
    // is filed and not just when the company is opened.
    books::write_meta(db, "layout", "999");
    EXPECT_FALSE(file_name("LOST"));
    EXPECT_NE(told.find("Another version of the program"), told.npos) << told;
    books::write_meta(db, "layout", std::to_string(books::layout_version));
    EXPECT_TRUE(file_name("JONES"));
}

// Files a name and an entry in today's layout, takes away what the first layout did not have, and
// opens the company again. The lookups then succeed only if opening has worked out balances and
// index entries from the records and postings that were left.
TEST_F(Care, ACompanyOfTheFirstLayoutGetsItsPastBalancesCentresAndFullNames)
{
    MMD* name = rcalc(db, rec::name::file);
    fdput(name, rec::name::full_name, 2, "Smith & Sons");
    const DMA smith = rcwrtd(db, name);
    MMD* entry = rcalc(db, rec::tj::file);
    const DMA account = 8192, centre = 8200;
    rlput(entry, rec::tj::pc + 2, 3, centre);
    rlput(entry, rec::tj::owner, 1, smith);
    const DMA address = rcwrtd(db, entry);
    // The rows add up to zero: 500 + 70 - 570. Up to day 40001 the account has the first row, 500;
    // day 40300 itself counts, which makes 570.
    const POSTING rows[] = {{.entry = address, .account = account, .line = 1, .day = 40000, .cents = 500},
                            {.entry = address, .account = account, .line = 2, .day = 40300, .cents = 70},
                            {.entry = address, .account = account + 8, .line = 3, .day = 40300, .cents = -570}};
    krt_post(db, address, rows, 3);
    ASSERT_TRUE(krt_commit());
    close();
    sqlite3* file;
    ASSERT_EQ(sqlite3_open(path.c_str(), &file), SQLITE_OK);
    // ix is the number of a file times 16 plus that of one of its indexes, so 14 * 16 + 4 = 228 is
    // index 4 of file 14. The records stay, and the lower layout number makes open() fill in the
    // rest.
    ASSERT_EQ(
        sqlite3_exec(
            file,
            "drop table stretch; delete from entry where ix in (14 * 16 + 4, 14 * 16 + 5, 4 * 16 + 4, 4 * 16 + 5); "
            "update meta set value = 1 where name = 'layout'",
            nullptr, nullptr, nullptr),
        SQLITE_OK);
    sqlite3_close(file);
    open();
    EXPECT_EQ(krt_balance_on(db, account, 40001), 500);
    EXPECT_EQ(krt_balance_on(db, account, 40300), 570);
    const Record index(ixopen(db, rec::tj::file, 4));
    uchar key[64] = {};
    std::memcpy(key, &centre, sizeof centre);
    EXPECT_EQ(ixexac(db, index, key), address);
    std::memcpy(key, &smith, sizeof smith);
    EXPECT_EQ(ixexac(db, gbl->tjix5[db], key), address);
    const Record names(ixopen(db, rec::name::file, 4));
    // "Smith & Sons" is found in capitals and without its blanks. Eleven bytes take the closing
    // zero along.
    std::memcpy(key, "SMITH&SONS", 11);
    EXPECT_EQ(ixexac(db, names, key), smith);
    const Record words(ixopen(db, rec::name::file, 5));
    // A later word of the name leads to it as well. Four letters and four zeros cover the first
    // eight bytes of the key before; those behind them stay as they were.
    std::memcpy(key, "SONS\0\0\0", 8);
    EXPECT_EQ(ixexac(db, words, key), smith);
}

class SeedCare : public Care
{
protected:
    // Set in the constructor, which GoogleTest runs before SetUp.
    SeedCare() { edition = "SEED"; }
};

// The same for five indexes of this edition: records are filed, their entries deleted, and opening
// has to make them again. Several records hold two values in a field, to show that each value gets
// an entry and not just the first.
TEST_F(SeedCare, RecordsOfAnOlderCompanyAreFoundByWhatItsIndexesLacked)
{
    constexpr DMA first = 8192, second = 8200;
    MMD* receipt = rcalc(db, rec::process::file);
    rlput(receipt, rec::process::contract, 1, first);
    rlput(receipt, rec::process::contract, 2, second);
    const DMA address = rcwrtd(db, receipt);
    MMD* invoice = rcalc(db, rec::item_si::file);
    fdput(invoice, rec::item_si::customer_po, 1, "X1");
    rlput(invoice, rec::seed_si::order, 1, first);
    const DMA invoiced = rcwrtd(db, invoice);
    MMD* contract_of_two = rcalc(db, rec::item_po::file);
    rlput(contract_of_two, rec::item_po::vendor, 1, first);
    rlput(contract_of_two, rec::item_po::vendor, 2, second);
    const DMA agreed = rcwrtd(db, contract_of_two);
    MMD* load = rcalc(db, rec::seed_gj::file);
    fdput(load, rec::seed_gj::file_mark, 1, "F0");
    fdput(load, rec::seed_gj::file_mark, 2, "A1/B2");
    const DMA loaded = rcwrtd(db, load);
    ASSERT_TRUE(krt_commit());
    close();
    // Each number is again file times 16 plus index. The five are those looked up below, by way of
    // procix4, siix2, siix4, poix6 and gjix4.
    change(
        "delete from entry where ix in (31 * 16 + 4, 19 * 16 + 2, 19 * 16 + 4, 22 * 16 + 6, 15 * 16 + 4); "
        "update meta set value = 6 where name = 'layout'");
    open();
    // In this index a zero byte stands before the customer's text.
    const uchar unpaid[64] = {0, 'X', '1'};
    EXPECT_EQ(ixexac(db, gbl->siix4[db], unpaid), invoiced);
    uchar order[64] = {};
    std::memcpy(order, &first, sizeof first);
    EXPECT_EQ(ixexac(db, gbl->siix2[db], order), invoiced);
    // F0 is a whole line and B2 the part behind the slash in another. Both lead to the one record.
    for (const char* const mark : {"F0", "B2"}) EXPECT_EQ(find_text(db, gbl->gjix4[db], mark), loaded);
    for (const DMA contract : {first, second}) {
        uchar key[64] = {};
        std::memcpy(key, &contract, sizeof contract);
        EXPECT_EQ(ixexac(db, gbl->procix4[db], key), address);
        std::memcpy(key, &contract, sizeof contract);
        EXPECT_EQ(ixexac(db, gbl->poix6[db], key), agreed);
    }
}

// The last filing of a dead station may have landed without being counted.
TEST_F(Care, TakingOverALockReadsAnew)
{
    const DMA smith = file_name("SMITH");
    close();
    int ready[2], go[2];
    ASSERT_EQ(pipe(ready), 0);
    ASSERT_EQ(pipe(go), 0);
    const pid_t other = fork();
    if (!other) {
        open();
        // Locked before the parent opens. The two pipes hold the child here until the parent has
        // read SMITH, so that the parent has an old state it could wrongly go on with.
        MMD* name = rcredl(db, smith);
        char at;
        if (write(ready[1], "x", 1) != 1 || read(go[0], &at, 1) != 1) _exit(1);
        fdput(name, rec::name::id, 1, "JONES");
        rcwrt(db, name);
        sqlite3* file = books::connection(db)->file;
        // SQLite keeps one hook of each kind for a connection, so these two take the place of any
        // set before. This one returns 0, which lets the commit pass.
        sqlite3_commit_hook(
            file, [](void*) { return 0; }, nullptr);
        sqlite3_wal_hook(  // committed, and not yet counted
            file, [](void*, sqlite3*, const char*, int) { return kill(getpid(), SIGKILL); }, nullptr);
        krt_commit();
        _exit(1);
    }
    char got;
    ASSERT_EQ(read(ready[0], &got, 1), 1);
    open();
    EXPECT_EQ(text(Record(rcred(db, smith)), rec::name::id), "SMITH");  // reading goes on from here
    ASSERT_EQ(write(go[1], "x", 1), 1);
    waitpid(other, nullptr, 0);
    // The owner of the lock is dead, so the lock is taken over. Nothing has announced a newer
    // filing, and still the record must be read from the file again: JONES and not the SMITH read
    // above.
    const Record locked(rcredl(db, smith));
    EXPECT_EQ(text(locked, rec::name::id), "JONES");
}

TEST_F(Care, AStoppedStationThatKeepsTheLocksIsTold)
{
    const int file = ::open((folder / "TEST.locks").c_str(), O_RDWR);
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_len = 1;
    // A lock of this kind belongs to the opened file and not to the process, so it stands against
    // locks that this same process takes through another descriptor. An ordinary fcntl lock would
    // not.
    ASSERT_EQ(fcntl(file, F_OFD_SETLK, &lock), 0);
    std::thread later([&] {
        // Long enough for the wait to be told. Closing the file then gives the lock up, and the
        // filing that waited goes through.
        sleep(11);
        ::close(file);
    });
    told.clear();
    EXPECT_TRUE(file_name("SMITH"));
    EXPECT_NE(told.find("Waiting for another station"), told.npos) << told;
    later.join();
}

// Whoever brings the log into the company file may wait for a commit that is under way, which asks meanwhile whether
// the file still stands: neither must wait for the other.
TEST_F(Care, ACommitDoesNotWaitForTheKeeperThatWaitsForIt)
{
    ASSERT_TRUE(file_name("SMITH"));
    struct stat now;
    ASSERT_EQ(stat(path.c_str(), &now), 0);
    // One second later than it was: to the commit the file looks changed, while the lock on the
    // second byte of TEST.locks is held by another. The keeper sets the old date again before it
    // lets go.
    const timespec as_it_was[] = {now.st_atim, now.st_mtim}, written[] = {now.st_atim, {now.st_mtim.tv_sec + 1, 0}};
    const int locks = ::open((folder / "TEST.locks").c_str(), O_RDWR);
    struct flock writing = {};
    writing.l_type = F_WRLCK;
    writing.l_start = writing.l_len = 1;
    ASSERT_EQ(fcntl(locks, F_OFD_SETLK, &writing), 0);
    utimensat(AT_FDCWD, path.c_str(), written, 0);
    // Starts as an error, so that a thread that never came to its statement can't pass.
    int code = SQLITE_ERROR;
    std::thread keeper([&] {
        usleep(200000);  // the commit has begun
        utimensat(AT_FDCWD, path.c_str(), as_it_was, 0);
        sqlite3* file = nullptr;
        sqlite3_open(path.c_str(), &file);
        sqlite3_busy_timeout(file, 3000);
        // Needs SQLite's write lock, while the lock in TEST.locks is given up only after this
        // line. A commit that held the one and waited for the other would keep it for the whole 3
        // seconds, and code would be SQLITE_BUSY.
        code = sqlite3_exec(file, "begin immediate; rollback", nullptr, nullptr, nullptr);
        sqlite3_close(file);
        ::close(locks);
    });
    EXPECT_TRUE(file_name("JONES"));
    keeper.join();
    EXPECT_EQ(code, SQLITE_OK);
}

// The number alone does not decide. 0x65735546 stands in three rows, accepted as fuseblk and
// refused as fuse.sshfs and virtiofs, so the name it is mounted as has to be looked at too.
TEST(Places, NetworkFoldersAreTold)
{
    const struct {
        u64 kind;
        const char* mounted_as;
        bool refused;
    } cases[] = {
        {0xEF53, "ext4", false},          {0x9123683E, "btrfs", false},   {0x6969, "nfs4", true},
        {0xFF534D42, "cifs", true},       {0x01021997, "9p", true},       {0x65735546, "fuseblk", false},
        {0x65735546, "fuse.sshfs", true}, {0x65735546, "virtiofs", true},
    };
    for (const auto& c : cases) EXPECT_EQ(books::ruins_companies(c.kind, c.mounted_as), c.refused) << c.mounted_as;
}
