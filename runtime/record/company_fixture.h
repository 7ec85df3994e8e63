// A company of its own for each test. The test's process stands in for the screen engine and the message boxes.
// On a server (tests/on_server.sh) each process is a computer of its own, with a copy of its own.
#pragma once
#include <gtest/gtest.h>
#include <filesystem>
#include <unistd.h>
#include "databases.h"

struct Desk {  // one workspace, and what its user was told
    PWS* pws = static_cast<PWS*>(std::calloc(1, sizeof(PWS)));
    ~Desk() { std::free(static_cast<void*>(pws)); }
};
inline thread_local PWS* seated = nullptr;
inline std::string told;
inline std::atomic<u32> times_told = 0;  // the keeper of a company tells, too, on a thread of its own
inline bool try_again = false;

extern "C" [[gnu::visibility("default"), gnu::weak]] PWS* krt_pws()
{
    static thread_local Desk own;
    return seated ? seated : own.pws;
}
extern "C" [[gnu::visibility("default"), gnu::weak]] u16 message(u32 flags, ctext text)
{
    told = text.whole();
    ++times_told;
    if (!(flags & (MSGF_TIMED | MSGF_GO_ON))) krt_commit();  // such a box waits for a key, and waiting commits
    return 0;
}
extern "C" [[gnu::visibility("default"), gnu::weak]] u16 noyes(u32, ctext text, u16, u16)
{
    told = text.whole();
    krt_release(rcone(0, 10));  // screens are painted while a question waits
    return std::exchange(try_again, false);
}
extern "C" [[gnu::visibility("default"), gnu::weak]] void message_window(u16, ctext) {}

class Company : public testing::Test
{
protected:
    void SetUp() override
    {
        folder = std::filesystem::temp_directory_path() / ("company" + std::to_string(getpid()));
        std::filesystem::create_directories(folder);
        path = folder / (on_server ? "T" + std::to_string(getpid()) + ".APL" : "TEST.APL");
        ASSERT_TRUE(krt_create_database(name().c_str(), edition));
        std::string why;
        const std::string there = "server:t" + std::to_string(getpid());
        ASSERT_TRUE(!on_server || books::copy_books(path, there, true, why)) << why;
        open();
    }
    void TearDown() override
    {
        krt_commit();
        while (db) close();
        std::filesystem::remove_all(folder);
    }
    void open()
    {
        if (on_server) {
            path = folder / std::to_string(getpid()) / path.filename();
            std::filesystem::create_directories(path.parent_path());
        }
        ASSERT_TRUE(dbopn(name().c_str(), &db)) << told;
        set_thread_dbcur(db);
    }
    void close() { dbcls(&db); }
    std::string name() const { return "Z:" + path.string(); }

    std::filesystem::path folder, path;
    const char* edition = "STANDARD";
    const bool on_server = std::getenv("KAV_ON_SERVER");
    u16 db = 0;
};

inline std::string text(MMD* record, i32 field, u16 line = 1)
{
    return std::string(ctext(fdget(record, field, line)).line());
}

// What another thread, station or server does comes a moment later, and on a busy machine after many.
template <class Test>
bool comes(Test&& holds)
{
    for (u32 tenths = 0; tenths < 600; ++tenths, usleep(100000))
        if (holds()) return true;
    return false;
}
