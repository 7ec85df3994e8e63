// Strains the screens of a real process from within: many of them at once, functions that fail, records that are
// damaged, and how long it all takes. "strain NAME" runs one of the trials at the end of this file; the exit code
// tells whether it held.
#include <cmath>
#include <filesystem>
#include <fstream>
#include <malloc.h>
#include <sqlite3.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>
#include "exports.h"
#include "keyentry.h"
#include "rec/dd.h"
#include "rec/screen.h"
#include "waiting_events.h"
#include "screen.h"
#include "strain/outside.h"

namespace fs = std::filesystem;

// ---- Functions that a screen can name, and that fail in every way there is

#define UNCHECKED __attribute__((no_sanitize("undefined", "address")))
// Volatile hides the zero from the compiler, which could otherwise work out the null address and
// the division by zero and replace or drop them. Both have to happen at run time.
static volatile i32 nought = 0;
// Writes to address 8, in the first page, which isn't mapped, so the write ends in a memory fault.
UNCHECKED static void crash() { *reinterpret_cast<volatile i32*>(std::uintptr_t(nought) + 8) = 1; }
UNCHECKED static void divide() { nought = 100 / nought; }
static void raise_exception() { throw std::string("nobody catches this"); }
// The depth counts up from 0, so the test for a negative one doesn't stop it before the stack is
// gone: at 4000 bytes a call, 8 MB last for about 2000 calls. Adding room[0] after the call keeps
// the compiler from turning the recursion into a loop.
static i32 overflow_by(i32 depth)
{
    volatile uchar room[4000];
    room[0] = uchar(depth);
    return depth < 0 ? 0 : overflow_by(depth + 1) + room[0];
}
static void overflow() { overflow_by(0); }
static i32 held_lock;
// Fails while the lock is in scope. failing_functions looks at the lowest bit of held_lock
// afterwards to see whether the lock was given back.
static void crash_with_lock()
{
    LockWord lock(held_lock);
    crash();
}
// More than a screen's buffer holds, by the only thread that could empty it
static void type_much()
{
    put_auto_data(nullptr, std::string(2000, 'x').c_str());
    // The trial presses nothing but F6 for this function, so this key is what closes the screen.
    // It comes behind 2000 letters and must not be lost with them.
    put_auto_spec_key(nullptr, KEY_ESC);
}
// The numbers are what open_with_function writes into the record. 1 to 5 fail, 6 comes back; the
// loop in failing_functions relies on that split.
static const krt_export table[] = {
    ENTRY(1, crash),    ENTRY(2, divide),          ENTRY(3, raise_exception),
    ENTRY(4, overflow), ENTRY(5, crash_with_lock), ENTRY(6, type_much),
};
// The name and the 180 have to agree with krt_library_named("faults") and with the tile that
// open_with_function writes.
EXPORTS("faults", 180, 0, table)

// ---- Helpers

static int failures = 0;
static bool strict = false;  // figures as a person would feel them, on a machine without other work
// Tells and counts a failure but doesn't stop the trial: a caller that can't go on without the
// thing must return by itself. NAN stands for "no figure", so a found value of 0 is still printed.
static void expect(bool holds, const char* what, double found = NAN)
{
    if (holds) return;
    std::printf("%s", what);
    if (!std::isnan(found)) std::printf(" (%.2f)", found);
    std::printf("\n");
    ++failures;
}

// Asks about once a millisecond and gives up with false after 20 seconds unless told otherwise.
// The condition is asked at least once and may be asked thousands of times. The unsigned
// difference stays right when the clock wraps: from 0xFFFFFFF0 to 0x10 it is 32 ms.
template <class Condition>
static bool wait_until(Condition&& condition, u32 ms = 20000)
{
    for (const u32 start = timeGetTime(); !condition(); Sleep(1))
        if (timeGetTime() - start > ms) return false;
    return true;
}

// Does what a key press does, from whatever thread: the event goes in under the lock, and the
// signal follows once the inner block has released it, so that the woken thread doesn't run
// straight into a taken lock.
static void press(PWS* pws, u16 key)
{
    {
        LockWord lock(pws->key_lock);
        add_event(pws, key);
    }
    SetEvent(pws->event_handle[0]);
}

// A new screen shows in the caller's childPWS, so the one before the call is kept to compare with.
// Null means that no screen came, or that it had no window or wasn't ready within 20 seconds. The
// calling thread needs a workspace of its own.
static PWS* open_screen(const char* name)
{
    PWS* pws = krt_pws();
    PWS* before = pws->childPWS;
    screen(SCREEN_BY_NAME, 1, 0, name);
    PWS* child = pws->childPWS;
    if (child == before) return nullptr;
    return wait_until([&] { return (child->G_10control & GC10_READY) && child->app_handle; }) ? child : nullptr;
}

// The missing window alone proves nothing, as a screen that is still opening has none either; the
// flag tells the two apart.
static bool has_ended(PWS* pws)
{
    return wait_until([&] { return !pws->app_handle && (pws->G_9control & GC9_TEARDOWN); });
}

// Walks the list without a lock, hence the exemption from the thread sanitizer. The count means
// something only while no screens come or go, so open_and_close takes it after let_time_pass.
__attribute__((no_sanitize("thread"))) static size_t workspaces()
{
    size_t n = 0;
    for (const PWS* p = gbl->firstPWS; p; p = p->nextPWS) ++n;
    return n;
}

// The clean-up lets ten passes go by, one in two seconds: here the clock runs ahead.
static void let_time_pass()
{
    wait_until([] { return gbl->threads_are_available + 1 >= gbl->thread_pool_count; });  // the first screen stays
    Sleep(100);
    std::atomic<bool> done = false;
    krt_thread(
        1, nullptr,
        [](void* done) {
            for (int i = 0; i < 14; ++i) {
                // Puts the last pass far into the past, or else the passes after the first would
                // come within the two seconds. Fourteen are more than the ten that have to go by.
                std::atomic_ref(gbl->last_cleanup_time).store(0);
                CleanupPWS();
            }
            *static_cast<std::atomic<bool>*>(done) = true;
        },
        &done);
    wait_until([&] { return done.load(); });
    Sleep(100);
}

#ifdef __SANITIZE_ADDRESS__
constexpr bool checked_build = true;  // slow, and keeps freed memory to find who still uses it
#else
constexpr bool checked_build = false;
#endif

// The second figure of statm counts resident pages: 25600 of 4096 bytes are 100 MB. A checked
// build answers 0, here and in allocated_mb, so that differences are 0 and the limits on them
// hold.
static double resident_mb()
{
    if (checked_build) return 0;
    std::ifstream stat("/proc/self/statm");
    long total = 0, resident = 0;
    stat >> total >> resident;
    return double(resident) * 4096 / 1048576;
}

// What the program has not freed: blocks in the heap plus those mapped on their own. Unlike the
// resident size this falls with every free, even when malloc keeps the pages.
static double allocated_mb()
{
    if (checked_build) return 0;
    const struct mallinfo2 info = mallinfo2();
    return double(info.uordblks + info.hblkhd) / 1048576;
}

// User and system time of all threads of the process together, so it includes the trial's own
// polling.
static double seconds_used()
{
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) +
           double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
}

// A copy of the test screen under another name.
static void copy_screen(const char* name, const std::function<void(MMD*)>& change)
{
    PWS* pws = krt_pws();
    // Loads the record into screenMMD without opening a screen. The exchange below takes it out
    // again, so that the workspace no longer names it.
    screen(SCREEN_BY_NAME | SCREEN_LOAD_ONLY, 0, 0, "TEST");
    MMD* copy = rcalc(gbl->G_kavlib, rec::dd::file);
    rccpy(std::exchange(pws->screenMMD, nullptr), copy);
    fdput(copy, rec::dd::name, 1, name);
    // The copy took over the number of TEST; without this both records would claim it.
    fixput<u16>(copy, rec::dd::number, 0);
    change(copy);
    rcwrtd(gbl->G_kavlib, copy);
    // The screens open on other threads, and damaged_records goes at the file through a connection
    // of its own, so the copy has to be committed first.
    krt_commit();
}

// ---- Trials

// Screens open and close on several threads at once. Nothing may be left of them.
static void open_and_close()
{
    std::atomic<int> running = 0, wrong = 0;
    auto round = [&](int threads, int screens) {
        // A thread function can't capture, so everything it needs goes through one pointer. The
        // job lives on the stack of round, which therefore waits until the last thread is done
        // with it.
        struct Job {
            std::atomic<int>&running, &wrong;
            int screens;
        } job{running, wrong, screens};
        // Set to the full number before the first thread starts. Counted up one by one, it could
        // fall back to 0 while others were yet to start.
        running = threads;
        for (int t = 0; t < threads; ++t)
            krt_thread(
                1, nullptr,
                [](void* given) {
                    auto& job = *static_cast<Job*>(given);
                    for (int i = 0; i < job.screens; ++i) {
                        PWS* pws = open_screen("TEST");
                        if (!pws) {
                            ++job.wrong;
                            continue;
                        }
                        // Screens with an odd number close by F9, the others by ESC after a TAB,
                        // so both ways out are strained.
                        press(pws, i % 2 ? KEY_F9 : KEY_TAB);
                        if (i % 2 == 0) press(pws, KEY_ESC);
                        if (!has_ended(pws)) ++job.wrong;
                    }
                    close_database();
                    // Must stay the last use of job: once the count is 0, round may return and the
                    // job is gone.
                    --job.running;
                },
                &job);
        expect(wait_until([&] { return !running; }, 120000), "some screens never ended");
    };
    // The first round isn't measured. It fills the pools and caches that stay for good, which
    // would otherwise count as growth.
    round(5, 10);
    let_time_pass();
    const double memory = resident_mb();
    const size_t before = workspaces();
    double blocks = allocated_mb(), kept = 1000;  // each round; a window more may stay ready once
    // Keeps the smallest growth of three rounds. With 20, 20.5, 20.55 and 20.6 MB the growths are
    // 0.5, 0.05 and 0.05, and 0.05 counts: what is made once drops out, while a real leak shows in
    // every round. The limit of 0.15 MB comes to some 3 KB for each of the 50 screens of a round.
    for (int i = 0; i < 3; ++i) {
        round(5, 10);
        let_time_pass();
        const double last = std::exchange(blocks, allocated_mb());
        kept = std::min(kept, blocks - last);
    }
    expect(!wrong, "screens did not open or close", wrong);
    expect(workspaces() <= before, "workspaces were left behind", double(workspaces()) - double(before));
    expect(resident_mb() - memory < 4, "memory grew by MB", resident_mb() - memory);
    expect(kept < 0.15, "memory was not given back: MB", kept);
    // Four rounds have opened up to 200 screens by now, so a pool of 12 shows that threads serve
    // again and again.
    expect(gbl->thread_pool_count <= 12, "screen threads were not used again", gbl->thread_pool_count);
}

// Opens a screen whose F6 runs that function of the table.
static PWS* open_with_function(int n)
{
    const std::string name = "FAULT" + std::to_string(n);
    copy_screen(name.c_str(), [&](MMD* record) {
        fdput(record, rec::screen::sources, 0, "0");
        fdput(record, rec::screen::tiles, 0, "180");
        fdput(record, rec::screen::entries, 0, std::to_string(n).c_str());
        fdput(record, rec::screen::whens, 0, std::to_string(when_key(KEY_F6)).c_str());
    });
    PWS* pws = open_screen(name.c_str());
    expect(pws, "the screen did not open");
    return pws;
}

// A function that fails ends its own screen. The others go on, and no lock stays taken.
static void failing_functions()
{
    krt_library_named("faults");
    // Stays open through all the failures, and is asked at the end whether it still works.
    PWS* bystander = open_screen("TEST");
    expect(bystander, "the first screen did not open");
    if (!bystander) return;
    for (int n = 1; n <= 5; ++n) {
        PWS* pws = open_with_function(n);
        if (!pws) return;
        press(pws, KEY_F6);
        // Gives the function time to fail and its message time to appear, since ENTER is meant for
        // that message and not for the prompt behind it.
        Sleep(300);
        press(pws, KEY_ENTER);  // the message
        expect(has_ended(pws), "the screen of a failed function stayed", n);
        expect(!(held_lock & 1), "a lock stayed taken");
    }
    if (PWS* pws = open_with_function(6)) {
        press(pws, KEY_F6);
        expect(has_ended(pws), "a screen that types into itself waits for itself");
    }
    press(bystander, 'Q');
    press(bystander, KEY_TAB);
    // The letter may land in either field, so text in one of them is enough.
    expect(wait_until([&] { return *fdget(bystander->screenRCD, 2, 1) || *fdget(bystander->screenRCD, 3, 1); }, 3000),
           "the other screen no longer takes keys");
    press(bystander, KEY_F9);
    expect(has_ended(bystander), "the other screen did not close");
}

// What stands in the database need not be sound.
static void damaged_records()
{
    // The image is an SQL expression over the stored bytes. TURNED puts bytes 400 and up before
    // bytes 30 to 399, so byte 30 stands there twice. HUGE replaces bytes 21 to 24, which as a
    // little-endian number then read 2147483647, and leaves the length as it was.
    const struct {
        const char *name, *image;
    } damages[] = {
        {"SHORT", "substr(image, 1, 40)"},
        {"NOTHING", "x''"},
        {"TURNED", "substr(image, 1, 30) || substr(image, 400) || substr(image, 30, 370)"},
        {"HUGE", "substr(image, 1, 20) || x'ffffff7f' || substr(image, 25)"},
    };
    for (const auto& d : damages) copy_screen(d.name, [](MMD*) {});
    copy_screen("WILD", [](MMD* record) {  // sound as a record, senseless as a screen
        for (i32 field : {9, 10, 14, 15, 33, 36, 37, 48, 49, 55, 60, 61, 100, 101})
            for (u16 line = 1; line <= 30; ++line)
                fdput(record, field, line, std::to_string(i64(line) * 7919 * field % 131071 - 30000).c_str());
        fixput<u16>(record, rec::screen::start, 60000);
    });
    // The file is changed below through another connection, so the runtime's own is closed first.
    close_database();
    sqlite3* db = nullptr;
    sqlite3_open((std::string(std::getenv("KAV_OUT")) + "/LIBRARY.APL").c_str(), &db);
    for (const auto& d : damages) {
        const std::string change = "update record set image = " + std::string(d.image) + " where instr(image, cast('" +
                                   d.name + "' as blob)) > 0";
        // The record is found by its name within the image, compared as bytes because of the cast.
        // Exactly one must change, so a new name in the table may not occur in other images.
        expect(!sqlite3_exec(db, change.c_str(), nullptr, nullptr, nullptr) && sqlite3_changes(db) == 1, d.name);
    }
    sqlite3_close(db);
    PWS* pws = krt_pws();
    for (const auto& d : damages) {
        PWS* before = pws->childPWS;
        screen(SCREEN_BY_NAME, 1, 0, d.name);
        // A damaged record must be refused, which shows as an unchanged childPWS.
        expect(pws->childPWS == before, d.name);
    }
    // This screen may open or be refused; both are fine. If it opens, it has to take keys and
    // close.
    if (PWS* wild = open_screen("WILD")) {
        for (u16 key : {KEY_TAB, KEY_DOWN, KEY_PGDN, KEY_ENTER}) press(wild, key);
        Sleep(200);
        press(wild, KEY_F9);
        expect(has_ended(wild), "the senseless screen did not close");
    }
    PWS* sound = open_screen("TEST");
    expect(sound, "a sound screen no longer opens");

    // Who can't sign in must read why: a start that fails says so, a session without a screen ends without a word.
    sqlite3_open((std::string(std::getenv("KAV_OUT")) + "/LIBRARY.APL").c_str(), &db);
    // From here on nobody can sign in with this library, so this part has to come last in the
    // trial.
    constexpr const char* no_sign_in = "update record set image = x'' where instr(image, cast('LOGIN' as blob)) > 0";
    expect(!sqlite3_exec(db, no_sign_in, nullptr, nullptr, nullptr) && sqlite3_changes(db), "there is no sign-in");
    sqlite3_close(db);
    const std::string station = fs::read_symlink("/proc/self/exe").parent_path() / "kavren";
    // The station inherits the KAV_ variables from main and so meets the same damaged library. The
    // quotes keep a path with blanks together. system() answers a wait status: a crash fails
    // WIFEXITED, and a normal end must carry code 1.
    const int ended = std::system(("'" + station + "'").c_str());
    expect(WIFEXITED(ended) && WEXITSTATUS(ended) == 1, "a station starts without a sign-in");
}

static void outside_input() { failures += feed_outside_input(); }

// Runs something that waits for a screen, and closes that screen meanwhile.
static PWS* open_waiting(const std::function<void()>& open)
{
    PWS* pws = krt_pws();
    PWS* before = pws->childPWS;
    // The call to open may block until its screen is closed, so the closing has to come from a
    // second thread. This is what the two share.
    struct Closer {
        PWS *parent, *before;
        std::atomic<PWS*> closed = nullptr;
    } closer{pws, before};
    krt_thread(
        1, nullptr,
        [](void* given) {
            auto& c = *static_cast<Closer*>(given);
            PWS* child = nullptr;
            wait_until([&] { return (child = c.parent->childPWS) != c.before && (child->G_10control & GC10_READY); });
            Sleep(100);
            press(child, KEY_F9);
            // Stored last, because open_waiting may return as soon as it sees the value, and the
            // struct is on its stack.
            c.closed = child;
        },
        &closer);
    open();
    // The caller may be let go before the other thread has stored the screen, so this wait is
    // needed even after open has returned.
    wait_until([&] { return closer.closed.load(); });
    return closer.closed;
}

static void ways_to_open()
{
    PWS* pws = krt_pws();
    // Prompt 2 fills the popup from corner to corner with 300 by 100, so the size of the window
    // can be foretold below.
    copy_screen("SMALLBOX", [](MMD* record) {
        fixput<u16>(record, rec::screen::flags, SCRREC_POPUP | SCRREC_POPUP_MENU);
        for (i32 field : {rec::screen::caption_x, rec::screen::caption_y, rec::screen::value_x, rec::screen::value_y})
            fdput(record, field, 2, "0");
        fdput(record, rec::screen::caption_w, 2, "300");
        fdput(record, rec::screen::caption_d, 2, "100");
        fdput(record, rec::screen::label, 3, "");
        fdput(record, rec::screen::caption, 2, "Small box");
    });
    copy_screen("NEEDY", [](MMD* record) { fdput(record, rec::dd::name, 2, "DLL: string, nowhere"); });

    // By name, whatever its blanks and letters; the caller waits once when it asks for that.
    PWS* closed = open_waiting([] { screen(SCREEN_BY_NAME | SCREEN_WAIT, 1, 0, " te st"); });
    expect(!cmpb(closed->ScreenName, "TEST") && !closed->app_handle, "a waiting caller came back too early");
    // The same wish, made by a flag of the caller this time. It must be used up by one screen, or
    // the next would be waited for as well.
    pws->G_9control |= GC9_WAIT_CHILD;
    closed = open_waiting([] { screen(SCREEN_BY_NAME, 0, 0, "TEST"); });
    expect(!closed->app_handle && !(pws->G_9control & GC9_WAIT_CHILD), "the wish to wait was not heard, or stayed");

    // He waits for that screen alone, also while the one before it is still closing.
    for (u32 n = 0; n < 20; ++n) {
        // Doesn't wait for the end, so the next screen opens while this one is still closing.
        // Twenty rounds, since it depends on timing which of them ends first.
        press(open_screen("TEST"), KEY_F9);
        closed = open_waiting([] { screen(SCREEN_BY_NAME | SCREEN_WAIT, 1, 0, "TEST"); });
        expect(!closed->app_handle, "a caller was let go by the screen before", n);
    }

    // Only the record
    PWS* before = pws->childPWS;
    screen(SCREEN_BY_NAME | SCREEN_LOAD_ONLY, 0, 0, "TEST");
    expect(pws->screenMMD && pws->childPWS == before, "loading a record opened a screen");
    fremod(std::exchange(pws->screenMMD, nullptr));

    // A popup stands in the middle, without a frame and at its own size, which grows with the window that it stands on.
    for (const i32 size : {100, 150}) {
        pws->x_adj = pws->y_adj = u16(size);
        PWS* popup = open_screen("SMALLBOX");
        expect(popup, "the popup did not open");
        if (!popup) break;
        RECT area{};
        GetClientRect(popup->app_handle, &area);
        // 300 by 100 at the caller's percentage: 300 by 100 for 100, 450 by 150 for 150.
        expect(area.right == 3 * size && area.bottom == size, "the popup has another size", area.right);
        expect(popup->pmtrec[2]->label_box.w == area.right, "the popup does not fill its window");
        char title[80];
        GetWindowTextA(popup->app_handle, title, sizeof title);
        expect(!std::strcmp(title, "Small box"), title);
        press(popup, KEY_F9);
        expect(has_ended(popup), "the popup did not close");
    }
    pws->x_adj = pws->y_adj = 100;

    // A screen that asks for a client's own libraries opens all the same.
    PWS* needy = open_screen("NEEDY");
    expect(needy, "a screen without its libraries did not open");

    // After one screen the next, as if the caller had asked for both
    pws->G_1control |= GC1_FOLLOW_ON;
    cpn("TEST", pws->G_arg, 99);
    before = pws->childPWS;
    screen(SCREEN_BY_NAME, 0, 0, "TEST");
    // The new screen must also belong to this workspace, and not to the screen before it.
    expect(pws->childPWS != before && pws->childPWS->parentPWS == pws, "no screen followed");

    // In the caller's own workspace
    pws->G_7control |= GC7_IN_PLACE;
    prepare_thread_screen(pws);
    // Set on both sides of prepare_thread_screen, so that the call and the screen() below both
    // find it, whatever the first does with the flag.
    pws->G_7control |= GC7_IN_PLACE;
    struct {
        PWS* pws;
    } self{pws};
    krt_thread(
        1, nullptr,
        [](void* given) {
            // The struct begins with its only member, so a pointer to it can be read as a pointer
            // to that PWS*.
            PWS* own = *static_cast<PWS**>(given);
            wait_until([&] { return (own->G_10control & GC10_READY) && own->app_handle; });
            Sleep(100);
            press(own, KEY_F9);
        },
        &self);
    screen(SCREEN_BY_NAME, 0, 0, "TEST");
    expect(!pws->app_handle && !cmpb(pws->ScreenName, "TEST"), "the screen did not run in place");
    expect(!pws->memDC, "the next screen in place would paint over the pixels of this one");
}

static void idle_screens()
{
    for (int i = 0; i < 50; ++i) expect(open_screen("TEST"), "a screen did not open", i);
    // Lets the last windows finish their painting, so that only idling is measured. Afterwards
    // 0.04 s of work in 4 s make 1 %.
    Sleep(1500);
    const double before = seconds_used();
    Sleep(4000);
    const double share = (seconds_used() - before) / 4 * 100;
    std::printf("50 idle screens use %.2f %% of a processor\n", share);
    expect(checked_build || share < (strict ? 1 : 5), "idle screens work", share);
}

// Opening a screen takes at most one frame. The suite counts processor time instead and allows three times as much.
static void speed()
{
    copy_screen("MANY", [](MMD* record) {
        namespace f = rec::screen;
        const u16 last = fdlin(record, f::picture);
        for (u16 i = last; i <= 200; ++i) {
            // Five columns, 150 apart, with rows 11 apart: prompt 7 falls in column 2 of row 1,
            // its caption at 305, 21 and its value at 360, 21.
            const i32 column = i % 5, row = i / 5;
            auto put = [&](i32 field, i32 value) { fdput(record, field, i, std::to_string(value).c_str()); };
            fdput(record, f::caption, i, "Caption");
            fdput(record, f::picture, i, "**********");
            fdput(record, f::page, i, "1");
            fdput(record, f::preset, i, "value");
            put(f::caption_x, 5 + column * 150), put(f::caption_y, 10 + row * 11), put(f::caption_w, 50),
                put(f::caption_d, 11);
            put(f::value_x, 60 + column * 150), put(f::value_y, 10 + row * 11), put(f::value_w, 80),
                put(f::value_d, 11);
            put(f::action, 0), put(f::group, 0), put(f::lines_shown, 1);
        }
    });
    // The best of 15 tries counts, as other work on the machine can only add to a figure.
    double opened = 1e9, worked = 1e9;
    for (int i = 0; i < 15; ++i) {
        const auto start = std::chrono::steady_clock::now();
        const double before = seconds_used();
        PWS* pws = krt_pws();
        screen(SCREEN_BY_NAME, 1, 0, "MANY");
        PWS* child = pws->childPWS;
        while (!(child->G_10control & GC10_READY)) usleep(50);
        worked = std::min(worked, (seconds_used() - before) * 1000);
        opened = std::min(opened,
                          std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
        Sleep(50);
        press(child, KEY_F9);
        expect(has_ended(child), "the screen did not close");
    }
    std::printf("a screen of 200 prompts is painted after %.1f ms, %.1f ms of work\n", opened, worked);
    expect(checked_build || (strict ? opened < 16 : worked < 48), "too slow");
}

static constexpr struct {
    const char* name;
    void (*run)();
} trials[] = {{"open_and_close", open_and_close},   {"failing_functions", failing_functions},
              {"damaged_records", damaged_records}, {"ways_to_open", ways_to_open},
              {"idle_screens", idle_screens},       {"speed", speed},
              {"outside_input", outside_input}};

// Runs the trial in a workspace of its own, as open_screen and the others need one. The argument
// is the index into trials, packed into the pointer.
static void drive(void* trial)
{
    if (!wait_until([] { return gbl->template_handle && gbl->cur_displayPWS; })) expect(false, "no first screen");
    static_cast<void (*)()>(trials[reinterpret_cast<std::uintptr_t>(trial)].run)();
    // _exit ends the process under screens that are still open, without destructors and without
    // writing out buffers, hence the flush first. The folder stays when something failed, so that
    // it can be looked at.
    std::fflush(nullptr);
    std::error_code still_written;  // by a screen that ends last
    if (!failures) fs::remove_all(std::getenv("KAV_OUT"), still_written);
    _exit(failures ? 1 : 0);
}

int main(int argc, char** argv)
{
    size_t trial = 0;
    while (trial < std::size(trials) && (argc < 2 || std::strcmp(argv[1], trials[trial].name))) ++trial;
    if (trial == std::size(trials)) return 2;
    strict = argc > 2 && !std::strcmp(argv[2], "strict");

    gbl = KRT_get_global();
    const fs::path build = fs::read_symlink("/proc/self/exe").parent_path();
    // The process number gives each run a folder of its own, so trials can run side by side.
    const fs::path folder = fs::temp_directory_path() / ("strain-" + std::to_string(getpid()));
    fs::create_directories(folder);
    if (std::system(("'" + (build / "builder").string() + "' '" + folder.string() + "' library").c_str())) return 3;
    // The stream is a temporary and closes at the end of the statement, so the settings are on
    // disk before the host starts.
    std::ofstream(folder / "kavren.ini") << "[drives]\nC = " << folder.string()
                                         << "\n[databases]\n25 = C:\\LIBRARY.APL\n";
    setenv("KAV_HEADLESS", "1", 1);
    setenv("KAV_SETTINGS", (folder / "kavren.ini").c_str(), 1);
    setenv("KAV_OUT", folder.c_str(), 1);
    // Static, so that the thread function can use it without a capture and after the variables of
    // main are out of reach.
    static std::uintptr_t chosen = trial;
    // The main thread goes to the host below, so another one has to wait until the runtime is up
    // and start the trial then.
    CreateThread(
        nullptr, 0,
        [](void*) -> u32 {
            wait_until([] { return gbl->template_handle != 0; });
            krt_thread(1, nullptr, drive, reinterpret_cast<void*>(chosen));
            return 0;
        },
        nullptr, 0, nullptr);
    return krt_host_start(argc, argv);
}
