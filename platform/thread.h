// What the platform layer keeps for each thread.
#pragma once
#include "platform.h"

namespace pf
{

struct Guard;

struct Held {
    void (*give_back)(void*);  // null = a lock word
    void* what;
};

struct Thread {
    u32 number;  // 0 until first asked for
    u32 held;
    Guard* guard;  // the innermost
    char* stack_end;
    bool prepared;  // has its alternate stack
    Held things[256];
};
extern constinit thread_local Thread self __attribute__((tls_model("initial-exec")));

// Ends the step under way: the innermost pf_guard answers this code. Destructors run.
[[noreturn]] void raise(u32 code);

// Whether a message waits for the display thread; the window section sets it.
extern std::atomic<bool (*)()> message_waits;
extern std::atomic<u32> display_thread;  // its number, set by pf_start

}  // namespace pf
