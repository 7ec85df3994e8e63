// Several processes on one company, processes that die, disks that are full, files that are damaged.
#include "company_fixture.h"
#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <random>
#include <sys/resource.h>
#include <sys/wait.h>
#include "rec/name.h"
#include "rec/item_si.h"
#include "rec/tj.h"

// Each process opens the company itself, so these tests begin with a closed one.
class Processes : public Company
{
protected:
    // Files four names and returns their addresses in the order written. It commits and closes
    // before it returns, so that the processes started afterwards find the names and open the
    // company for themselves.
    std::vector<DMA> four_names()
    {
        open();
        std::vector<DMA> names;
        for (const char* id : {"ANN", "BEN", "CAT", "DAN"}) {
            MMD* name = rcalc(db, rec::name::file);
            fdput(name, rec::name::id, 1, id);
            names.push_back(rcwrtd(db, name));
        }
        krt_commit();
        close();
        return names;
    }

    void SetUp() override
    {
        Company::SetUp();
        close();
    }
    // Runs the work in a child and returns its process number to the parent. The child leaves
    // through _exit, so it does not run on into the rest of the test or the parent's cleanup.
    template <class Work>
    static pid_t start(Work&& work)
    {
        const pid_t child = fork();
        if (child) return child;
        work();
        _exit(0);
    }
    // Waits for the child and returns the raw wait status. It is 0 only after a normal exit with
    // code 0; _exit(1) gives 256 on Linux, and a death by signal is not 0 either.
    static int end(pid_t child)
    {
        int status = 0;
        waitpid(child, &status, 0);
        return status;
    }
    // A server hears a moment later that a station let go, or died.
    void wait_for_news_of(DMA address) const
    {
        // TestLock gives 0 for a lock that can be had. Without a server the first half is true and
        // nothing is waited for.
        EXPECT_TRUE(!on_server || comes([&] { return !TestLock(db, address, 0, nullptr, 0, nullptr); }));
    }
    // Blocks until the other side has written, and so also serves as a signal between processes. A
    // pipe keeps no borders between messages, so the tests take turns: one tell, then one say. An
    // error or the end of the pipe gives an empty text.
    static std::string say(int from)
    {
        char text[100] = {};
        const auto size = read(from, text, sizeof text - 1);
        return {text, size_t(std::max<ssize_t>(size, 0))};
    }
    static void tell(int to, const std::string& text)
    {
        EXPECT_EQ(write(to, text.data(), text.size()), ssize_t(text.size()));
    }
};

// A lock address worked out from the file number, without a record being read: a file number of 19
// gives 19 * 8 + 1016 = 1168. Whoever gives out invoice numbers must use this same address.
static constexpr DMA invoice_numbers = rec::item_si::file * 8 + 1016;

TEST_F(Processes, LocksHoldAcrossProcessesAndEndWithThem)
{
    open();
    MMD* name = rcalc(db, rec::name::file);
    fdput(name, rec::name::id, 1, "SMITH");
    const DMA smith = rcwrtd(db, name);
    krt_commit();
    close();

    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t ann = start([&] {
        // The child has its own copy of the globals, so this names only the child. It is set
        // before the company is opened, and TestLock must report it to the parent below.
        std::strcpy(reinterpret_cast<char*>(KRT_get_global()->G_userID), "ANN");
        open();
        tell(ready[1], rcredl(db, smith) ? "locked" : "failed");
        // Keeps the lock held until the parent kills this process; it does not let go by itself.
        pause();
    });
    ASSERT_EQ(say(ready[0]), "locked");
    open();
    uchar user[20];
    EXPECT_NE(TestLock(db, smith, 1, user, sizeof user, nullptr), 0);
    EXPECT_STREQ(reinterpret_cast<char*>(user), "ANN");
    // SIGKILL cannot be caught, so the child has no chance to unlock. The lock has to end with the
    // process alone.
    kill(ann, SIGKILL);
    end(ann);
    wait_for_news_of(smith);
    // With a lock mode of 1 and a place for the record, a free lock is taken and the record handed
    // over, so it must be released again.
    MMD* free = nullptr;
    EXPECT_EQ(TestLock(db, smith, 1, user, sizeof user, &free), 0);
    krt_release(free);
}

TEST_F(Processes, LocksTakenAheadStopAtTheFirstHeldOneAndEndWithTheCommit)
{
    const std::vector<DMA> names = four_names();

    int ready[2], go[2];
    ASSERT_EQ(pipe(ready), 0);
    ASSERT_EQ(pipe(go), 0);
    const pid_t other = start([&] {
        open();
        // Locked and let go without a commit. Nothing was changed, so this must not keep the
        // parent from locking the first name.
        krt_release(rcredl(db, names[0]));
        // Lives until the end of the work, so the third name stays locked through both looks.
        const Record held(rcredl(db, names[2]));
        tell(ready[1], "holds one");
        say(go[0]);
        std::string busy;
        for (const DMA name : names) busy += TestLock(db, name, 0, nullptr, 0, nullptr) ? '1' : '0';
        tell(ready[1], busy);
        say(go[0]);
        busy.clear();
        // All four are waited for before the text is built, or a late message from the server
        // could still show a 1.
        for (const DMA name : names) wait_for_news_of(name);
        for (const DMA name : names) busy += TestLock(db, name, 0, nullptr, 0, nullptr) ? '1' : '0';
        tell(ready[1], busy);
    });
    ASSERT_EQ(say(ready[0]), "holds one");
    open();
    // Takes the first and second name and stops at the third, which the child holds. The fourth is
    // not tried although it is free.
    krt_lock_ahead(db, names.data(), u32(names.size()));
    krt_release(rcredl(db, names[1]));  // read and let go: the lock stands all the same
    tell(go[1], "look");
    // Seen by the child: the first two are locked by the parent, the third is its own and so
    // counts as free, and the fourth was not reached.
    EXPECT_EQ(say(ready[0]), "1100");
    krt_commit();
    tell(go[1], "look");
    EXPECT_EQ(say(ready[0]), "0000");
    EXPECT_EQ(end(other), 0);
}

// One files what the other looks at, while that one waits for what changes along.
TEST_F(Processes, WhoWaitsForLocksKeepsNoneThatOthersWaitFor)
{
    const std::vector<DMA> names = four_names();
    int ready[2], go[2];
    ASSERT_EQ(pipe(ready), 0);
    ASSERT_EQ(pipe(go), 0);
    const pid_t other = start([&] {
        open();
        const Record held(rcredl(db, names[2]));
        tell(ready[1], "holds one");
        say(go[0]);
        // Gives the parent a tenth of a second to run into the lock on the third name and begin to
        // wait.
        usleep(100000);
        // Works only if the waiting parent has given back the first name; otherwise each would
        // wait for the other. Both records are released when the work ends, which lets the parent
        // go on.
        tell(ready[1], Record(rcredl(db, names[0])) ? "has both" : "has one");
    });
    ASSERT_EQ(say(ready[0]), "holds one");
    open();
    tell(go[1], "wait");
    krt_lock_ahead(db, names.data(), u32(names.size()));
    EXPECT_EQ(say(ready[0]), "has both");
    EXPECT_TRUE(Record(rcredl(db, names[2])));
    krt_commit();
    EXPECT_EQ(end(other), 0);
}

// A service may have worked on the new document, and let go of it, before it was filed.
TEST_F(Processes, ANewRecordStaysLockedWhileItsScreenHoldsIt)
{
    int ready[2], go[2];
    ASSERT_EQ(pipe(ready), 0);
    ASSERT_EQ(pipe(go), 0);
    const pid_t ann = start([&] {
        open();
        MMD* shown = rcalc(db, rec::name::file);
        // rcwrt files the record and leaves the buffer with the caller, while rcwrtd gives the
        // buffer up. So shown still holds the record after this line.
        const DMA address = rcwrt(db, shown);
        // A second buffer of the same record is read, written and given up. That must not take
        // away the lock that shown still needs.
        rcwrtd(db, rcredl(db, address));
        MMD* filed = rcalc(db, rec::name::file);
        const DMA second = rcwrtd(db, filed);
        // Here the first buffer is already gone, and the new record is read again before the
        // commit. Its lock must outlast the commit too.
        filed = rcredl(db, second);
        krt_commit();
        tell(ready[1], std::to_string(address));
        say(go[0]);
        krt_release(shown);
        krt_release(filed);
        tell(ready[1], "free");
        pause();
    });
    const DMA address = DMA(std::stoull(say(ready[0])));
    open();
    EXPECT_NE(TestLock(db, address, 0, nullptr, 0, nullptr), 0);
    // The second new record lies 8 further on, so only the first address is sent through the pipe.
    EXPECT_NE(TestLock(db, address + 8, 0, nullptr, 0, nullptr), 0);
    tell(go[1], "on");
    say(ready[0]);
    wait_for_news_of(address + 8);  // given back last
    EXPECT_EQ(TestLock(db, address, 0, nullptr, 0, nullptr), 0);
    EXPECT_EQ(TestLock(db, address + 8, 0, nullptr, 0, nullptr), 0);
    kill(ann, SIGKILL);
    end(ann);
}

// Clerks in three processes number their invoices under the numbering lock.
TEST_F(Processes, NoNumberIsGivenTwice)
{
    constexpr int clerks = 3, invoices = 150;
    std::vector<pid_t> children;
    for (int clerk = 0; clerk < clerks; ++clerk)
        children.push_back(start([&] {
            open();
            const MMD* index = KRT_get_global()->siix1[db];
            for (int i = 0; i < invoices; ++i) {
                Step filing;
                // Reading the last number, adding one and filing the invoice must all happen under
                // this lock. Otherwise two clerks could read the same last number and both file
                // the next one.
                rcdlok(db, invoice_numbers);
                uchar last[64] = {};
                // A step of -1 from an empty key goes to the last key. With no invoices yet the
                // buffer reads as 0 and the first number is 000001; after 000041 comes 000042.
                ixstep(db, const_cast<MMD*>(index), last, -1);
                char number[21];
                // The zeros in front make the order of the text the order of the numbers. Without
                // them 10 would sort before 9, and the last key would not be the highest number.
                std::snprintf(number, sizeof number, "%06d", std::atoi(reinterpret_cast<char*>(last)) + 1);
                MMD* invoice = rcalc(db, rec::item_si::file);
                fdput(invoice, rec::item_si::number, 1, number);
                rcwrtd(db, invoice);
                rcdunlok(db, invoice_numbers);
            }
            close();
        }));
    for (const pid_t child : children) EXPECT_EQ(end(child), 0);
    open();
    uchar key[64] = {};
    // Walks the index from its start. The first key must be 1, the second 2 and so on up to 3 *
    // 150 = 450, so a number given twice shows up as well as a gap.
    int count = 0;
    while (ixstep(db, KRT_get_global()->siix1[db], key, 1)) EXPECT_EQ(std::atoi(reinterpret_cast<char*>(key)), ++count);
    EXPECT_EQ(count, clerks * invoices);
}

// A document: an invoice, its journal entry with postings, and two names that link to it.
static void file_document(u16 db, u32 number, DMA first_name, DMA second_name)
{
    // The records point at each other, so the order matters: the invoice gets its address first,
    // then the entry, the postings and the names use it, and the invoice is completed last.
    Step filing;
    char text[21];
    std::snprintf(text, sizeof text, "%08u", number);
    rcdlok(db, invoice_numbers);
    MMD* invoice = rcalc(db, rec::item_si::file);
    // Written while still blank, only to get an address. The buffer is kept and filled in below.
    const DMA address = rcwrt(db, invoice);
    MMD* entry = rcalc(db, rec::tj::file);
    rlput(entry, rec::tj::document, 1, address);
    const DMA journal = rcwrtd(db, entry);
    // The two rows cancel out: document 5 posts 5 and -5. The number is widened before the minus,
    // as the negative of an unsigned 5 would be 4294967291.
    const POSTING rows[] = {{.account = first_name, .line = 1, .cents = number},
                            {.account = second_name, .line = 2, .cents = -i64(number)}};
    krt_post(db, journal, rows, 2);
    for (const DMA name : {first_name, second_name}) {
        MMD* master = rcredl(db, name);
        rladdb(master, 40, 1, address);
        rcwrtd(db, master);
    }
    fdput(invoice, rec::item_si::number, 1, text);
    // The journal's address is known only now, so the invoice is written a second time with its
    // number and this link.
    rlput(invoice, rec::item_si::journal, 1, journal);
    rcwrtd(db, invoice);
    rcdunlok(db, invoice_numbers);
}

TEST_F(Processes, DocumentsAreWholeOrNotThereAfterAKill)
{
    open();
    DMA names[2];
    for (DMA& address : names) address = rcwrtd(db, rcalc(db, rec::name::file));
    krt_commit();
    close();
    // A fixed seed gives the same row of waiting times in each run.
    std::mt19937 random(1);
    u32 filed = 0;
    for (int round = 0; round < 200; ++round) {
        int ready[2];
        ASSERT_EQ(pipe(ready), 0);
        const pid_t child = start([&] {
            open();
            // Has no end of its own; the parent's kill stops it. Numbering goes on after the last
            // document found in the round before.
            for (u32 number = filed + 1;; ++number) {
                // In every fourth round the parent is told only after the first document is filed,
                // so the kill cannot come before it. In the others the clock starts at once and
                // may hit the very first one.
                const bool starts = number == filed + 1, waits = round % 4 == 0;  // a busy machine gets on, too
                if (starts && !waits) tell(ready[1], "go");
                file_document(db, number, names[0], names[1]);
                if (starts && waits) tell(ready[1], "go");
            }
        });
        say(ready[0]);
        // Up to 8 milliseconds, so that the kill falls at different points within a document.
        usleep(random() % 8000);
        kill(child, SIGKILL);
        end(child);
        ::close(ready[0]);
        ::close(ready[1]);

        open();
        uchar key[64] = {};
        ixstep(db, KRT_get_global()->siix1[db], key, -1);
        const u32 last = u32(std::atoi(reinterpret_cast<char*>(key)));
        // More documents than before are fine, as the child may have filed several. Fewer would
        // mean that one filed earlier was lost.
        ASSERT_GE(last, filed);
        filed = last;
        u32 invoices = 0, entries = 0;
        for (DMA at = mlfirst(db, rec::item_si::file); at; at = mlget(db, at)) {
            ++invoices;
            // The records are counted in each round, but read in full only in every twentieth, to
            // save time.
            if (round % 20) continue;
            Record invoice(rcred(db, at));
            // The walk meets the invoices in the order they were filed, so the third one must bear
            // number 3.
            ASSERT_EQ(std::atoi(text(invoice, rec::item_si::number).c_str()), int(invoices));
            Record entry(rcredf(db, rlget(invoice, rec::item_si::journal, 1), rec::tj::file));
            ASSERT_TRUE(entry);
            ASSERT_EQ(rlget(entry, rec::tj::document, 1), at);
        }
        for (DMA at = mlfirst(db, rec::tj::file); at; at = mlget(db, at)) ++entries;
        ASSERT_EQ(invoices, filed);
        ASSERT_EQ(entries, filed);
        // Document n posts n cents to the first name, so the balance is the sum of 1 to filed:
        // after 4 documents 4 * 5 / 2 = 10. A half-filed document would break it.
        ASSERT_EQ(krt_balance(db, names[0]), i64(filed) * (filed + 1) / 2);
        for (const DMA name : names) {
            MMD* master = nullptr;
            // Must succeed at once, as the killed child's locks have to be gone. It also hands
            // over the record, whose list has one link for each document.
            ASSERT_EQ(TestLock(db, name, 1, nullptr, 0, &master), 0);
            ASSERT_EQ(rllin(master, 40), filed);
            krt_release(master);
        }
        close();
    }
    // 50 of the 200 rounds wait for a whole document, so the count gets past 20 even on a slow
    // machine.
    EXPECT_GT(filed, 20u);
}

TEST_F(Processes, AFullDiskIsToldAndNothingIsLost)
{
    const pid_t child = start([&] {
        open();
        // By default this signal ends a process that writes beyond its limit. Ignored, it lets the
        // write fail with an error, much as on a full disk.
        signal(SIGXFSZ, SIG_IGN);
        DMA name = rcwrtd(db, rcalc(db, rec::name::file));
        krt_commit();
        rlimit room;
        getrlimit(RLIMIT_FSIZE, &room);
        // Keeps the old limit and sets 1 MB. Only the soft limit is lowered, so the process may
        // raise it again later.
        const rlim_t before = std::exchange(room.rlim_cur, 1 << 20);  // no file may grow beyond this
        setrlimit(RLIMIT_FSIZE, &room);
        const std::string much(200000, 'x');
        int filed = 0;
        i32 done = 1;
        try_again = true;  // once, in vain
        // Each pass adds a note of 200000 bytes; all twenty would be 4000000, far over the limit.
        // A failed commit gives 0, so it ends the loop and is not counted in filed.
        for (; done && filed < 20; filed += done) {
            Step filing;
            MMD* record = rcredl(db, name);
            fdput(record, rec::name::notes, u16(filed + 1), much.c_str());
            rcwrtd(db, record);
            done = krt_commit();
        }
        // Leaving the loop with done still set would mean that the limit was not reached. The
        // search gives 0 only if the message begins with these words.
        if (done || try_again || told.rfind("Data could not be written: the disk ", 0)) _exit(1);
        Record record(rcred(db, name));
        // The note of the failed commit must be gone, and all those before it must still be there.
        if (fdlin(record, rec::name::notes) != filed) _exit(2);
        room.rlim_cur = before;  // somebody makes room, and it goes on
        setrlimit(RLIMIT_FSIZE, &room);
        if (!rcwrtd(db, rcalc(db, rec::name::file)) || !krt_commit()) _exit(3);
        close();
    });
    // The exit code tells which check failed: 1 the message, 2 the notes, 3 the filing after room
    // was made.
    EXPECT_EQ(end(child), 0);
    open();
    // The first name must have another after it, the one filed once there was room again.
    EXPECT_TRUE(mlget(db, mlfirst(db, rec::name::file)));
}

// It had been called damaged, and could not be put back.
TEST_F(Processes, ABackupIsReadWhereNothingCanBeWritten)
{
    open();
    rcwrtd(db, rcalc(db, rec::name::file));
    ASSERT_TRUE(krt_commit());
    const std::string backup = (folder / "ALL 100%.APL").string();
    std::string why;
    ASSERT_TRUE(books::copy_books(path, backup, false, why)) << why;
    // Without these two the check has only the backup itself to read. Removing a file that isn't
    // there is no error.
    for (const char* const beside : {"-wal", "-shm"}) std::filesystem::remove(backup + beside);
    const pid_t child = start([&] {
        signal(SIGXFSZ, SIG_IGN);
        // With a limit of 0 no file can take a single byte. It holds for this child only, so the
        // parent can still write.
        const rlimit nothing{0, RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &nothing);
        _exit(books::check_books(backup).empty() ? 0 : 1);
    });
    EXPECT_EQ(end(child), 0);
}

TEST_F(Processes, FilesThatAreNoCompanyAreRefused)
{
    const auto refused = [&](const char* part) {
        told.clear();
        // Begins with a number other than 0, to show that a refused opening sets it to 0 itself.
        u16 number = 7;
        EXPECT_FALSE(dbopn(name().c_str(), &number));
        EXPECT_EQ(number, 0);
        EXPECT_NE(told.find(part), told.npos) << told;
    };
    const std::filesystem::path good = folder / "GOOD";
    std::filesystem::copy_file(path, good);
    std::filesystem::remove(path);
    refused("not found");
    // Looking for a company that is not there must not create one.
    EXPECT_FALSE(std::filesystem::exists(path));
    std::ofstream(path) << "This is a letter, not a company.";
    refused("damaged");
    std::filesystem::copy_file(good, path, std::filesystem::copy_options::overwrite_existing);
    open();
    // The good copy is back, so the company opens, and a layout number far ahead can be written
    // into it.
    books::write_meta(db, "layout", "999");
    close();
    refused("newer version");
}

// A file damaged in the middle is told and answers nothing wrong; it never ends the process.
TEST_F(Processes, DamageIsToldNotRead)
{
    open();
    std::vector<DMA> names;
    // Enough records, with 400000 bytes of notes alone, to give the random damage below many
    // places to land.
    for (int i = 0; i < 2000; ++i) {
        MMD* name = rcalc(db, rec::name::file);
        fdput(name, rec::name::id, 1, std::to_string(i).c_str());
        fdput(name, rec::name::notes, 1, std::string(200, 'n').c_str());
        names.push_back(rcwrtd(db, name));
    }
    krt_commit();
    close();
    std::mt19937 random(5);
    const auto size = std::filesystem::file_size(path);
    const std::filesystem::path good = folder / "GOOD";
    std::filesystem::copy_file(path, good);
    for (int round = 0; round < 12; ++round) {
        std::filesystem::copy_file(good, path, std::filesystem::copy_options::overwrite_existing);
        {
            // The inner block closes the stream, so the damage is in the file before it is cut or
            // a child opens it.
            std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
            for (int i = 0; i < 20; ++i) {
                // Leaves the first 4096 bytes as they are and stays clear of the end. Twenty
                // places of 50 bytes are overwritten.
                file.seekp(long(4096 + random() % (size - 8192)));
                for (int k = 0; k < 50; ++k) file.put(char(random()));
            }
        }
        // Rounds 3, 7 and 11 also lose the second half of the file.
        if (round % 4 == 3) std::filesystem::resize_file(path, size / 2);
        const pid_t child = start([&] {
            // Refusing the damaged file is a good answer too, and the child then ends with 0.
            if (!dbopn(name().c_str(), &db)) return;
            for (const DMA address : names)
                if (Record name(rcred(db, address)); name) fdget(name, rec::name::notes, 1);
            // What the reads, the walk and the write give back is not checked here. A crash would
            // show in the exit status, and a walk that went in circles would hang the test.
            uchar key[64] = {};
            while (ixstep(db, KRT_get_global()->nameix1[db], key, 1)) {}
            rcwrtd(db, rcalc(db, rec::name::file));
            krt_commit();
            close();
        });
        EXPECT_EQ(end(child), 0);
    }
    std::filesystem::copy_file(good, path, std::filesystem::copy_options::overwrite_existing);
}
