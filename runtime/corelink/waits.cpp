// Every wait lets the thread see what others have written meanwhile. A wait for a person or another thread also lands
// what this thread has written; a short pause between two looks at a lock must not cut a filing in two.
#include "corelink.h"

constexpr u16 ending = 3;  // GBL quit: the process ends, and no wait holds it up
constexpr u32 slice = 100;
constexpr u32 long_wait = 1000;

static void commit_when_waiting(u32 ms)
{
    static thread_local u32 waited, changes;
    const u32 now = krt_unwritten();
    if (now != changes) waited = 0;
    changes = now;
    waited = std::min(waited + ms, long_wait);
    if (now && waited == long_wait)
        krt_commit();
    else
        krt_end_read();
}

void pause_ms(u32 ms)
{
    commit_when_waiting(ms);
    for (; ms > slice && gbl->quit != ending; ms -= slice) Sleep(slice);
    Sleep(std::min(ms, slice));
}

void pause_(u32 hundredths) { pause_ms(hundredths * 10); }

void pause_ms_safe(u32 ms)
{
    if (GetCurrentThreadId() != gbl->base_threadID) return pause_ms(ms);
    commit_when_waiting(ms);
    pf_pump(ms);
}

bool krt_wait(HANDLE event, i32 ms)
{
    krt_commit();
    const u32 start = timeGetTime();
    for (;;) {
        const u32 gone = timeGetTime() - start;
        const u32 left = ms < 0 ? slice : u32(ms) > gone ? u32(ms) - gone : 0;
        const u32 answer = WaitForSingleObject(event, std::min(left, slice));
        if (answer != WAIT_TIMEOUT) return answer == WAIT_SIGNALLED;
        if (!left || gbl->quit == ending) return false;
    }
}
