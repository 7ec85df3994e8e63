// Programs at work on screens that nobody sees, and on those that somebody looks at.
#pragma once
#include <functional>
#include <string>
#include <vector>
#include "types.h"
#include "text.h"

// What such a screen would tell its user and ask him, and how it is answered.
struct Hearing {
    std::string said;                 // messages, and what was asked and answered No; one a line
    std::string refused;              // the last question that was answered No
    std::vector<std::string> agreed;  // questions with these words are answered Yes, all others No
    char choice = 0;                  // 'V' void, 'U' unvoid, 'D' delete; 0 = none of them
};

// G_12control: the user is in a field of the screen itself, not on its Task line.
constexpr u32 GC12_IN_FIELD = 0x20;

#pragma GCC visibility push(default)
extern "C" {
void krt_hear(Hearing* hearing);    // on this thread; null = its screens show their boxes again
void krt_tell_user(ctext text);     // of a thread without a window: on the screen in front, or over the menu
void krt_tell_no_more(ctext text);  // what a thread without a window had to say and nobody has read yet
void krt_overhear(std::vector<std::string>* told);  // what this thread has to tell without a window; null = no more
Hearing* krt_hearing();                             // null = somebody can read boxes
// The screen's record and functions, no window, no loop. False: the program has not started there.
bool krt_open_unseen(PWS* pws, ctext name);
void krt_close_unseen(PWS* pws);
void krt_take_line_out(PWS* pws);  // that of its cursor, as Ctrl+Del does
// The screen's own thread does it between two keys of its user, while nothing is typed there; the caller waits. False:
// the screen was left before.
bool krt_at_screen(PWS* shown, const std::function<void()>& work);
bool krt_has_work(const PWS* pws);
u32 krt_commits();  // of this thread that wrote something
// What the next steps of this thread write lands together, by the first commit after they end; a refusal takes all back.
void krt_join_steps(bool on);
}
#pragma GCC visibility pop
