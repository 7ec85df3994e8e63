// Worker threads, and the record of where each thread is.
#include "corelink.h"

namespace
{

struct Work {
    u32 function;
    PWS* pws;
    void (*body)(void*);
    void* argument;
    u16 database;
    results words;
};

// The table of traces has no place for whoever begins while a hundred screens are open.
std::atomic<u32> working, filing;

void count(u32 function, bool begins)
{
    const u32 by = begins ? 1 : ~0u;
    working += by;
    if (function == TRACE_FILING) filing += by;
}

// Puts the thread's record among those that the log shows after a fault.
void list_trace(krt_trace* trace, krt_trace* instead_of)
{
    krt_lock_threads(1);
    const auto free = std::find(std::begin(gbl->trace_table), std::end(gbl->trace_table), instead_of);
    if (free != std::end(gbl->trace_table)) *free = trace;
    krt_lock_threads(0);
}

u32 run_work(void* given)
{
    const std::unique_ptr<Work> work(static_cast<Work*>(given));
    krt_trace trace{};
    trace.function[0] = u16(work->function);
    trace.depth = 1;
    trace.pws = work->pws;
    trace.marker = TRACE_WORKING;
    list_trace(&trace, nullptr);
    if (gbl->tls_trace_handle) TlsSetValue(gbl->tls_trace_handle, &trace);
    thread_results() = work->words;
    if (work->pws) PutPWS(work->pws);
    set_thread_dbcur(work->database);
    {
        Step step;
        pf_guard(work->body, work->argument, exception_trap);
    }
    if (gbl->tls_trace_handle) TlsSetValue(gbl->tls_trace_handle, nullptr);
    list_trace(nullptr, &trace);
    count(work->function, false);
    if (work->pws) lower_use(work->pws);
    return 0;
}

}  // namespace

krt_trace* trace_setup(u16 function)
{
    static thread_local krt_trace own;  // of threads that nobody listed
    auto* trace = static_cast<krt_trace*>(gbl->tls_trace_handle ? TlsGetValue(gbl->tls_trace_handle) : nullptr);
    if (!trace) trace = &own;
    if (trace->depth < std::size(trace->function)) {
        trace->function[trace->depth] = function;
        trace->position[trace->depth] = trace->marker;
    }
    ++trace->depth;
    return trace;
}

bool krt_thread(u32 function, PWS* pws, void (*body)(void*), void* argument)
{
    auto work = std::make_unique<Work>(Work{function, pws, body, argument, get_thread_dbcur(), thread_results()});
    if (pws) raise_use(pws);
    count(function, true);
    const HANDLE thread = CreateThread(nullptr, 0, run_work, work.get(), 0, nullptr);
    if (!thread) {
        count(function, false);
        if (pws) lower_use(pws);
        return false;
    }
    work.release();
    CloseHandle(thread);
    return true;
}

bool krt_files_apart() { return filing != 0; }

bool krt_wait_for_files()
{
    constexpr u32 patience_ms = 3000;
    u32 ms = 0;
    for (; ms < patience_ms && krt_files_apart(); ++ms) Sleep(1);
    return ms != 0;
}

bool krt_works_apart() { return working != 0; }

void krt_hand_over(PWS* pws)
{
    if (!pws) return;
    LockWord lock(pws->hand_lock);
    pws->handed = thread_results();
}
