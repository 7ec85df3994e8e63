// Threads, events and the trap for faults.
#include "thread.h"
#include "handles.h"
#include "settings.h"
#include "waiting_events.h"
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <ctime>
#include <mutex>
#include <pthread.h>
#include <sched.h>

namespace pf
{

std::atomic<bool (*)()> message_waits = nullptr;
std::atomic<u32> display_thread = 0;

namespace
{

using Clock = std::chrono::steady_clock;

// Knows nothing of the thread it stands for. The thread runs detached, so closing the handle
// neither stops it nor waits for it.
struct ThreadHandle : Object {
    static constexpr Kind kind = Kind::thread;
};

// The mutex guards all fields but last_look. A manual event lets waiters through until it is
// reset, any other lets one through for each signal it holds.
struct Event : Object {
    static constexpr Kind kind = Kind::event;
    std::mutex mutex;
    std::condition_variable changed;
    bool manual = false, signalled = false, gone = false;
    u32 key_waits = 0;  // threads in MsgWaitForMultipleObjects
    // When pf_test_waits last found a thread waiting for a key. Atomic, because pf_is_seen reads
    // it without the mutex.
    std::atomic<u64> last_look = 0;

    // Wakes all waiters, whatever the kind of event: nobody can signal it once its handle is gone,
    // and an endless wait would never return.
    void closed() override
    {
        std::lock_guard guard(mutex);
        gone = true;
        changed.notify_all();
    }

    // The count changes under the mutex that the wait gives up while it sleeps, so pf_test_waits
    // cannot see a thread counted that has yet to look at the signal.
    u32 wait_for_key(u32 ms)
    {
        std::unique_lock lock(mutex);
        ++key_waits;
        const u32 answer = wait(ms, lock);
        --key_waits;
        return answer;
    }

    u32 wait(u32 ms)
    {
        std::unique_lock lock(mutex);
        return wait(ms, lock);
    }

private:
    // Needs the mutex locked and returns with it locked. The condition is tested before sleeping,
    // so 0 ms merely polls. The deadline is fixed at the start, and waking for nothing does not
    // prolong the wait.
    u32 wait(u32 ms, std::unique_lock<std::mutex>& lock)
    {
        const auto ready = [this] { return signalled || gone; };
        if (ms == INFINITE)
            changed.wait(lock, ready);
        else if (!changed.wait_until(lock, Clock::now() + std::chrono::milliseconds(ms), ready))
            return WAIT_TIMEOUT;
        // Comes before the signal: a closed event fails even if it was still signalled.
        if (gone) return WAIT_FAILED;
        // Uses up the signal while still locked, so that no second waiter gets the same one.
        if (!manual) signalled = false;
        return WAIT_SIGNALLED;
    }
};

// Handed from CreateThread to the new thread, which frees it; if no thread starts, CreateThread
// does.
struct Start {
    u32 (*routine)(void*);
    void* argument;
    u32 number;
};

std::atomic<u32> threads_begun = 0;
std::atomic<u32> tls_given = 0;
constexpr u32 tls_places = 64;
// Index 0 means none, so places 1 to 64 are used and the array has 65. A new thread finds null in
// all of them.
thread_local void* tls_values[tls_places + 1];

// Takes on the number CreateThread has already reported, before the routine can ask for it. What
// the routine returns is dropped.
void* run_thread(void* given)
{
    const Start start = *static_cast<Start*>(given);
    delete static_cast<Start*>(given);
    self.number = start.number;
    start.routine(start.argument);
    return nullptr;
}

}  // namespace
}  // namespace pf

using namespace pf;

HANDLE CreateThread(const void*, u64, u32 (*routine)(void*), void* argument, u32, u32* id)
{
    auto* start = new Start{routine, argument, ++threads_begun};
    // Copied now, because the new thread may have deleted start by the time pthread_create
    // returns.
    const u32 number = start->number;
    const HANDLE handle = add(std::make_shared<ThreadHandle>());
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    pthread_t thread;
    if (id) *id = number;  // before the thread can look
    // Without a handle no thread is started, and the error sends both failures through the same
    // clean-up.
    const int error = handle ? pthread_create(&thread, &attributes, run_thread, start) : EAGAIN;
    pthread_attr_destroy(&attributes);
    if (!error) return handle;
    delete start;
    if (handle) CloseHandle(handle);
    if (id) *id = 0;
    return HANDLE(fail(ERROR_NO_MEMORY));
}

// Threads that CreateThread did not start get their number here when first asked. Both kinds draw
// on one counter, so no two share a number; the lock words rely on that.
u32 GetCurrentThreadId()
{
    if (!self.number) self.number = ++threads_begun;
    return self.number;
}

HANDLE GetCurrentThread() { return 0x7FFFFFFE; }  // "this one", as the priority call takes it

// Ordinary users cannot raise a priority again once it was lowered, so it stays.
i32 SetThreadPriority(HANDLE, i32) { return 1; }

void Sleep(u32 ms)
{
    if (!ms) {
        sched_yield();
        return;
    }
    timespec left{time_t(ms / 1000), long(ms % 1000) * 1000000};
    // A signal ends nanosleep early and leaves the remainder in left, so the loop sleeps on for
    // just that. 2500 ms starts as 2 s and 500000000 ns.
    while (nanosleep(&left, &left) && errno == EINTR) {}
}

// Hands out 1 to 64 and then fails. Places are not given back, so an index stays good for the life
// of the process.
u32 TlsAlloc()
{
    const u32 index = ++tls_given;
    return index <= tls_places ? index : u32(fail(ERROR_NO_MEMORY));
}

i32 TlsSetValue(u32 index, void* value)
{
    if (!index || index > tls_places || index > tls_given) return fail(ERROR_BAD_ARGUMENT);
    tls_values[index] = value;
    return 1;
}

// Place 0 is never written, as TlsSetValue refuses it, so index 0 reads null like a place not yet
// set.
void* TlsGetValue(u32 index) { return index <= tls_places ? tls_values[index] : nullptr; }

HANDLE CreateEventA(const void*, i32 manual, i32 signalled, TEXT)
{
    auto event = std::make_shared<Event>();
    event->manual = manual;
    event->signalled = signalled;
    return add(std::move(event));
}

// Signals are not counted: two calls before anybody waits let one waiter through an event that is
// not manual. One is woken there, since the first to wake takes the signal.
i32 SetEvent(HANDLE handle)
{
    const auto event = get<Event>(handle);
    if (!event) return 0;
    std::lock_guard guard(event->mutex);
    event->signalled = true;
    if (event->manual)
        event->changed.notify_all();
    else
        event->changed.notify_one();
    return 1;
}

i32 ResetEvent(HANDLE handle)
{
    const auto event = get<Event>(handle);
    if (!event) return 0;
    std::lock_guard guard(event->mutex);
    event->signalled = false;
    return 1;
}

u32 WaitForSingleObject(HANDLE handle, u32 ms)
{
    const auto event = get<Event>(handle);
    return event ? event->wait(ms) : WAIT_FAILED;
}

// A message for the display thread goes before the event and leaves its signal untouched. Other
// threads go straight to the wait, which is on the first handle.
u32 MsgWaitForMultipleObjects(u32, const HANDLE* events, i32, u32 ms, u32)
{
    const auto waits = message_waits.load();
    if (waits && GetCurrentThreadId() == display_thread && waits()) return WAIT_MESSAGE;
    const auto event = get<Event>(events[0]);
    return event ? event->wait_for_key(ms) : WAIT_FAILED;
}

u64 pf_moment() { return u64(std::chrono::nanoseconds(Clock::now().time_since_epoch()).count()); }

// In a headless run the answer is yes once pf_test_waits has found a thread waiting later than
// since. Otherwise, or without such an event, half a second must have passed. Take since from
// pf_moment: a later moment would wrap the unsigned difference.
i32 pf_is_seen(HANDLE handle, u64 since)
{
    constexpr u64 reaction = 500'000'000;
    const auto event = headless() ? std::static_pointer_cast<Event>(look(handle, Kind::event)) : nullptr;
    return event ? event->last_look > since : pf_moment() - since >= reaction;
}

// Who plays a day at the screen types on as soon as the screen waits for a key.
i32 pf_test_waits(HANDLE handle)
{
    const auto event = std::static_pointer_cast<Event>(look(handle, Kind::event));
    if (!event) return 0;
    std::lock_guard guard(event->mutex);
    // A signalled event does not count, as its waiter is about to leave.
    const bool waits = event->key_waits && !event->signalled;
    if (waits) event->last_look = pf_moment();
    return waits;
}

// Wraps to 0 after some 49.7 days, so compare two readings by their unsigned difference.
u32 timeGetTime()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return u32(u64(now.tv_sec) * 1000 + u64(now.tv_nsec) / 1000000);
}

// Tests and the companies they use have a date of their own (KAV_TODAY=2026-12-22), or a day that passes in one month
// would miss in the next. The time of day goes on.
static i64 on_given_day(i64 now)
{
    // Worked out once, at the first call; changing the variable later has no effect. 0 stands for
    // no usable date.
    static const i64 midnight = [] {
        const char* given = std::getenv("KAV_TODAY");
        tm day{};
        if (!given || !strptime(given, "%Y-%m-%d", &day)) return i64(0);
        // Lets mktime find out whether summer time holds on that day.
        day.tm_isdst = -1;
        return i64(mktime(&day));
    }();
    if (!midnight) return now;
    const time_t seconds = now;
    tm local{};
    localtime_r(&seconds, &local);
    // At 14:30:05 this adds 50400 + 1800 + 5 = 52205 seconds to the given midnight.
    return midnight + local.tm_hour * 3600 + local.tm_min * 60 + local.tm_sec;
}

i64 _time64(i64* seconds)
{
    const i64 now = on_given_day(time(nullptr));
    if (seconds) *seconds = now;
    return now;
}

i32 _ftime64_s(pf_timeb* result)
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    *result = {now.tv_sec, u16(now.tv_nsec / 1000000)};
    return 0;
}
