// Locks and faults. A fault runs no destructors, so each thread lists what it has taken; pf_guard gives it back.
#include "thread.h"
#include <csetjmp>
#include <csignal>
#include <cxxabi.h>
#include <exception>
#include <malloc.h>
#include <mutex>
#include <new>
#include <pthread.h>
#include <sys/mman.h>
#include <ucontext.h>
#include <unistd.h>

namespace pf
{

constinit thread_local Thread self __attribute__((tls_model("initial-exec"))) = {};

struct Guard {
    sigjmp_buf jump;
    Guard* outer;
    u32 held;
    volatile u32 code;
    void* volatile place;       // the instruction that failed
    std::exception_ptr caught;  // what was being handled when the guard began
};

namespace
{

constexpr int fault_signals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL};
constexpr size_t alternate_size = 64 * 1024;
std::atomic<u32> traps_running = 0;

struct Fault {
    u32 code;
};

[[noreturn]] void jump_back(u32 code, void* place)
{
    // The fault may have left the allocator's or the database's locks taken: then nothing below can finish.
    ++traps_running;
    alarm(10);
    Guard* guard = self.guard;
    guard->code = code;
    guard->place = place;
    siglongjmp(guard->jump, 1);
}

u32 code_of(int signal, const siginfo_t* info)
{
    if (signal == SIGFPE) return FAULT_DIVISION_BY_ZERO;
    if (signal == SIGILL) return FAULT_BAD_INSTRUCTION;
    const char* address = static_cast<const char*>(info->si_addr);
    const bool below = self.stack_end && address >= self.stack_end - 65536 && address < self.stack_end + 8192;
    return below ? FAULT_STACK_OVERFLOW : FAULT_BAD_ADDRESS;
}

void* instruction_of([[maybe_unused]] const void* context)
{
#if defined(__x86_64__)
    return reinterpret_cast<void*>(static_cast<const ucontext_t*>(context)->uc_mcontext.gregs[REG_RIP]);
#elif defined(__aarch64__)
    return reinterpret_cast<void*>(static_cast<const ucontext_t*>(context)->uc_mcontext.pc);
#else
    return nullptr;
#endif
}

void on_fault(int signal, siginfo_t* info, void* context)
{
    if (self.guard) jump_back(code_of(signal, info), instruction_of(context));
    std::signal(signal, SIG_DFL);  // the instruction runs again and ends the process
}

void on_terminate()
{
    if (self.guard) {
        u32 code = FAULT_EXCEPTION;
        try {
            if (const auto thrown = std::current_exception()) std::rethrow_exception(thrown);
        } catch (const Fault& fault) {
            code = fault.code;
        } catch (const std::bad_alloc&) {
            code = FAULT_NO_MEMORY;
        } catch (...) {
        }
        jump_back(code, nullptr);
    }
    std::abort();
}

// A thread that overflowed its stack needs another one to say so.
struct AlternateStack {
    void* memory = MAP_FAILED;
    ~AlternateStack()
    {
        if (memory == MAP_FAILED) return;
        stack_t off{};
        off.ss_flags = SS_DISABLE;
        sigaltstack(&off, nullptr);
        munmap(memory, alternate_size);
        self.prepared = false;
    }
};

void find_stack_end()
{
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes)) return;
    void* low = nullptr;
    size_t size = 0;
    pthread_attr_getstack(&attributes, &low, &size);
    pthread_attr_destroy(&attributes);
    self.stack_end = static_cast<char*>(low);
}

void prepare_process()
{
    // Pictures of windows go back to the system when they are freed. Left to itself the allocator keeps them by and by.
    mallopt(M_MMAP_THRESHOLD, 256 * 1024);
    // What packing a printed page takes for a moment is kept for the next one.
    mallopt(M_TRIM_THRESHOLD, 2 * 1024 * 1024);
    std::set_terminate(on_terminate);
    struct sigaction action {
    };
    action.sa_sigaction = on_fault;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (const int signal : fault_signals) sigaction(signal, &action, nullptr);
}

void prepare_thread()
{
    static std::once_flag process;
    std::call_once(process, prepare_process);
    thread_local AlternateStack alternate;
    find_stack_end();
    alternate.memory =
        mmap(nullptr, alternate_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
    if (alternate.memory != MAP_FAILED) {
        stack_t stack{};
        stack.ss_sp = alternate.memory;
        stack.ss_size = alternate_size;
        sigaltstack(&stack, nullptr);
    }
    self.prepared = true;
}

void give_back_since(u32 mark)
{
    while (self.held > mark) {
        const Held thing = self.things[--self.held];
        if (thing.give_back) {
            thing.give_back(thing.what);
            continue;
        }
        i32 mine = i32(GetCurrentThreadId() * 2 + 1);  // another thread may have freed and taken it meanwhile
        __atomic_compare_exchange_n(static_cast<i32*>(thing.what), &mine, 0, false, __ATOMIC_ACQ_REL, __ATOMIC_RELAXED);
    }
}

bool run_body(Guard& guard, void (*body)(void*), void* argument)
{
    try {
        body(argument);
        return true;
    } catch (const Fault& fault) {
        guard.code = fault.code;
    } catch (const std::bad_alloc&) {
        guard.code = FAULT_NO_MEMORY;
    } catch (...) {
        guard.code = FAULT_EXCEPTION;
    }
    ++traps_running;
    alarm(10);
    return false;
}

void clean_up_after(const Guard& guard)
{
    sigset_t faults;
    sigemptyset(&faults);
    for (const int signal : fault_signals) sigaddset(&faults, signal);
    pthread_sigmask(SIG_UNBLOCK, &faults, nullptr);
    void* volatile probe = std::malloc(4000);  // stops here when the allocator was hit
    std::free(probe);
    // An exception that ended in std::terminate still counts as being handled.
    while (std::current_exception() && std::current_exception() != guard.caught) abi::__cxa_end_catch();
    give_back_since(guard.held);
}

}  // namespace

void raise(u32 code) { throw Fault{code}; }

}  // namespace pf

using namespace pf;

i32 pf_lock_try(i32* word)
{
    const i32 mine = i32(GetCurrentThreadId() * 2 + 1);
    i32 old = __atomic_load_n(word, __ATOMIC_RELAXED);
    const u32 place = self.held;
    if (place < std::size(self.things))
        self.things[place] = {nullptr, word};  // listed first: a fault cannot come between
    do {
        if (old & 1) return old;
    } while (!__atomic_compare_exchange_n(word, &old, mine, true, __ATOMIC_ACQUIRE, __ATOMIC_RELAXED));
    if (place < std::size(self.things)) self.held = place + 1;
    return old;
}

void pf_lock_free(i32* word)
{
    pf_drop(word);
    __atomic_store_n(word, 0, __ATOMIC_RELEASE);
}

void pf_hold(void (*give_back)(void*), void* what)
{
    if (self.held == std::size(self.things)) return;
    self.things[self.held] = {give_back, what};
    ++self.held;
}

void pf_drop(void* what)
{
    for (u32 i = self.held; i-- > 0;) {
        if (self.things[i].what != what) continue;
        std::copy(self.things + i + 1, self.things + self.held, self.things + i);
        --self.held;
        return;
    }
}

u32 pf_guard(void (*body)(void*), void* argument, i32 (*trap)(u32 code, void* pointers))
{
    if (!self.prepared) prepare_thread();
    Guard guard;
    guard.outer = self.guard;
    guard.held = self.held;
    guard.code = 0;
    guard.place = nullptr;
    guard.caught = std::current_exception();
    self.guard = &guard;
    const bool done = !sigsetjmp(guard.jump, 0) && run_body(guard, body, argument);
    self.guard = guard.outer;
    if (done) return 0;

    clean_up_after(guard);
    const i32 verdict = trap(guard.code, guard.place);
    if (--traps_running == 0) alarm(0);
    if (verdict) return guard.code;
    if (!self.guard) std::abort();
    pf::raise(guard.code);
}

void pf_room(u32 bytes)
{
    if (!self.stack_end) find_stack_end();
    const char* here = static_cast<const char*>(__builtin_frame_address(0));
    if (here < self.stack_end + bytes) pf::raise(FAULT_STACK_OVERFLOW);
}
