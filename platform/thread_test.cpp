// Threads, locks, events, memory and handles, also after a fault.
#include "thread.h"
#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>

namespace
{

// Written by trap and read by the tests once pf_guard has returned.
u32 trapped_code;
bool lock_was_free;
i32 lock_word;

// Looks at the lock from inside the trap, which shows that pf_guard gives things back before it
// calls the trap and not after. Returning 1 settles the fault, so pf_guard returns its code.
i32 trap(u32 code, void*)
{
    trapped_code = code;
    lock_was_free = lock_word == 0;
    return 1;
}

// Recurses until the stack is used up: room[0] is 1, so the next call goes on too. Adding room[0]
// after the call keeps the frame in use, or the compiler could turn the recursion into a loop.
int deeper(volatile char* above)
{
    volatile char room[4096];
    room[0] = 1;
    return *above ? deeper(room) + room[0] : 0;
}

// Volatile, so that the compiler cannot foresee the fault and drop or change the code that causes
// it.
volatile int zero = 0;
int* volatile nowhere = nullptr;

struct Fault {
    const char* name;
    u32 code;
    void (*strike)();
};

// The sanitizers would report these faults themselves before the signal handler under test sees
// them.
#define ON_PURPOSE __attribute__((no_sanitize("undefined", "address")))
ON_PURPOSE void write_nowhere() { *nowhere = 1; }
ON_PURPOSE void divide_by_nothing() { *const_cast<volatile int*>(&zero) = 1000 / zero; }
void throw_out() { throw std::runtime_error("x"); }
// The exception cannot leave, so std::terminate runs and the way back leads through on_terminate,
// not through the catch clauses of run_body.
void throw_through_noexcept() noexcept { throw_out(); }

// Covers the ways into a trap: signals, exceptions caught in run_body, std::terminate, and
// pf_room, which raises before the stack is touched. The heap is asked for 2 to the power of 62
// bytes, which no system can give.
const Fault faults[] = {
    {"bad address", FAULT_BAD_ADDRESS, write_nowhere},
    {"division", FAULT_DIVISION_BY_ZERO, divide_by_nothing},
    {"bad instruction", FAULT_BAD_INSTRUCTION, [] { __builtin_trap(); }},
    {"stack", FAULT_STACK_OVERFLOW, [] { deeper(const_cast<char*>("x")); }},
    {"thrown", FAULT_EXCEPTION, throw_out},
    {"terminate", FAULT_EXCEPTION, throw_through_noexcept},
    {"heap", FAULT_NO_MEMORY, [] { HeapAlloc(HeapCreate(HEAP_GENERATE_EXCEPTIONS, 0, 0), 8, u64(1) << 62); }},
    {"no room", FAULT_STACK_OVERFLOW, [] { pf_room(1u << 30); }},
};

}  // namespace

// A fault that left a lock taken would hang every other user of the company.
TEST(Thread, AfterAFaultEverythingHeldIsFree)
{
    // Taken before any guard begins, so it lies below the mark from which pf_guard gives things
    // back.
    static i32 outer = 0;
    ASSERT_EQ(pf_lock_try(&outer), 0);
    // The second round uses a fresh thread for each fault, which has no alternate stack until its
    // first pf_guard prepares one.
    for (int on_own_thread = 0; on_own_thread < 2; ++on_own_thread) {
        for (const Fault& fault : faults) {
            SCOPED_TRACE(fault.name);
            const auto run = [&fault] {
                // Static, because body must become a plain function pointer and so can capture
                // nothing.
                static bool given_back;
                given_back = false;
                const auto body = [](void* f) {
                    // Takes one lock word and one held thing, the two kinds of entry in the list,
                    // and leaves both to pf_guard.
                    pf_lock_try(&lock_word);
                    pf_hold([](void* flag) { *static_cast<bool*>(flag) = true; }, &given_back);
                    static_cast<const Fault*>(f)->strike();
                };
                trapped_code = 0;
                EXPECT_EQ(pf_guard(body, const_cast<Fault*>(&fault), trap), fault.code);
                EXPECT_EQ(trapped_code, fault.code);
                EXPECT_TRUE(lock_was_free);
                EXPECT_TRUE(given_back);
                // Leaving through std::terminate skips the end of the handler; an exception left
                // over here would count as being handled for the rest of the thread's life.
                EXPECT_FALSE(std::current_exception());
            };
            if (on_own_thread)
                std::thread(run).join();
            else
                run();
        }
    }
    // A taken word is odd: thread 3 writes 3 * 2 + 1 = 7.
    EXPECT_TRUE(outer & 1) << "taken before the guard, so it stays taken";
    pf_lock_free(&outer);
    // A body that ends normally gives 0, and the trap is not called.
    EXPECT_EQ(pf_guard([](void*) {}, nullptr, trap), 0u);
}

// The inner trap answers 0, so its pf_guard raises the same code again. This time it travels as an
// exception, and the outer guard must still report the first code.
TEST(Thread, AnInnerTrapCanPassTheFaultOn)
{
    const auto inner = [](void*) { pf_guard([](void*) { write_nowhere(); }, nullptr, [](u32, void*) { return 0; }); };
    EXPECT_EQ(pf_guard(inner, nullptr, trap), FAULT_BAD_ADDRESS);
}

TEST(Thread, LockWordBelongsToOneThread)
{
    static i32 word = 0, sum = 0;
    const auto count = [] {
        for (int i = 0; i < 20000; ++i) {
            while (pf_lock_try(&word) & 1) Sleep(0);
            // A plain addition on purpose: if both threads were ever inside the lock together,
            // additions could get lost and the sum fall short of 40000.
            ++sum;
            pf_lock_free(&word);
        }
    };
    std::thread first(count), second(count);
    first.join();
    second.join();
    EXPECT_EQ(sum, 40000);
    // The list belongs to the thread, so this looks at the one running the test, not at the two
    // that were joined.
    EXPECT_EQ(pf::self.held, 0u);
}

TEST(Thread, EventsLetOneOrAllThrough)
{
    const HANDLE one = CreateEventA(nullptr, 0, 1, nullptr), all = CreateEventA(nullptr, 1, 0, nullptr);
    // The event starts signalled and this wait uses the signal up, so the next one runs out of
    // time. The manual event below passes two waits on one signal.
    EXPECT_EQ(WaitForSingleObject(one, 0), WAIT_SIGNALLED);
    EXPECT_EQ(WaitForSingleObject(one, 5), WAIT_TIMEOUT);
    SetEvent(all);
    EXPECT_EQ(WaitForSingleObject(all, INFINITE), WAIT_SIGNALLED);
    EXPECT_EQ(WaitForSingleObject(all, 0), WAIT_SIGNALLED);

    std::thread waiter([one] { EXPECT_EQ(WaitForSingleObject(one, INFINITE), WAIT_FAILED); });
    // Gives the waiter time to be asleep when the handle closes. Should it come late, it finds no
    // event and gets WAIT_FAILED as well.
    Sleep(20);
    EXPECT_TRUE(CloseHandle(one));
    waiter.join();
    EXPECT_FALSE(SetEvent(one));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
    CloseHandle(all);
}

// Compares the number CreateThread reports with the one the thread sees itself, and the numbers of
// two threads run one after the other.
TEST(Thread, NumbersAreNeverGivenTwice)
{
    static std::atomic<u32> seen[2];
    for (auto& number : seen) {
        u32 id = 0;
        const HANDLE done = CreateEventA(nullptr, 1, 0, nullptr);
        // Static, as the routine is a plain function pointer; it must be set before the thread
        // starts.
        static HANDLE signal;
        signal = done;
        const auto routine = [](void* place) -> u32 {
            // Stored before the event is signalled, so the number is there once the wait below
            // returns.
            static_cast<std::atomic<u32>*>(place)->store(GetCurrentThreadId());
            return SetEvent(signal);
        };
        const HANDLE thread = CreateThread(nullptr, 16000, routine, &number, 0, &id);
        ASSERT_TRUE(thread);
        EXPECT_EQ(WaitForSingleObject(done, 5000), WAIT_SIGNALLED);
        EXPECT_EQ(id, number.load());
        CloseHandle(thread);
        CloseHandle(done);
    }
    EXPECT_NE(seen[0].load(), seen[1].load());
}

TEST(Memory, HeapKnowsItsBlocks)
{
    const HANDLE heap = HeapCreate(HEAP_GENERATE_EXCEPTIONS, 5000, 0), other = HeapCreate(0, 0, 0);
    char* block = static_cast<char*>(HeapAlloc(heap, HEAP_ZERO_MEMORY, 100));
    EXPECT_EQ(block[99], 0);
    // The size is the 100 asked for, not rounded up.
    EXPECT_EQ(pf_heap_size(heap, block), 100u);
    // A block is freed by its own heap and just once; any other attempt is refused without harm to
    // the block. Null is accepted.
    EXPECT_FALSE(HeapFree(other, 0, block));
    EXPECT_TRUE(HeapFree(heap, 0, block));
    EXPECT_FALSE(HeapFree(heap, 0, block));
    EXPECT_TRUE(HeapFree(heap, 0, nullptr));
    // Left in place on purpose: a heap can be destroyed with blocks still in it.
    EXPECT_TRUE(HeapAlloc(heap, 0, 10));
    EXPECT_TRUE(HeapDestroy(heap));
    EXPECT_FALSE(HeapDestroy(heap));
    EXPECT_FALSE(HeapAlloc(heap, 0, 10)) << "a heap that is gone is recognised";
    HeapDestroy(other);
}

// Numbers of closed things go round among threads; none may ever reach what took its place.
TEST(Handles, StaleNumbersStayStale)
{
    // Counted here and checked after the threads are joined.
    std::atomic<u32> wrong = 0;
    const auto work = [&wrong] {
        std::vector<HANDLE> old;
        for (int i = 0; i < 3000; ++i) {
            const HANDLE event = CreateEventA(nullptr, 1, 1, nullptr);
            if (!event || WaitForSingleObject(event, 0) != WAIT_SIGNALLED || !CloseHandle(event)) ++wrong;
            old.push_back(event);
            // Entry i / 2 was closed up to 1500 rounds ago, time enough for its place to be taken
            // by a newer event, perhaps of another thread. Setting it must fail all the same. In
            // round 0 it is the event closed just above.
            if (SetEvent(old[size_t(i) / 2])) ++wrong;
        }
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back(work);
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(wrong, 0u);
}
