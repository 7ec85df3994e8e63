// The side bar with the main menu and the open screens. Everything here but build_menu and set_menu_text belongs to the
// message-loop thread.
#pragma once
#include "workspace.h"
#include "guards.h"

#pragma GCC visibility push(default)
i64 menu_window(HWND window, u32 message, u64 what, i64 value);
void contents_changed();  // the firm has one more list of its own, or one less, or its user another ID
i32 menu_width();      // on a display of this size: its letters grow with those of the screens
void menu_open_windows(const std::vector<HWND>& windows);  // the oldest first
void menu_key_pressed(u16 code);                           // while no screen takes the keys
bool menu_takes_keys();                                    // false while nobody is signed in
void menu_pointer_left();                                  // it is over another window now
void menu_empty();                                         // the session has ended
void menu_open(const std::string& screen);                 // any thread: as if the menu had an entry for it
// Any thread: what the entry called so runs, "" = none. Several: each on a line, with a tab and its name behind it.
ctext menu_task(ctext words);
bool menu_at_work();                                       // any thread: something chosen has not yet shown its screen
#pragma GCC visibility pop

namespace mainmenu
{

struct Called {
    std::string text, code;  // as menu and Task line call a screen
};
// Name or code count when they are whole, else the name, a code that begins so, and last a word within the name. From entry
// "first" on, in a circle; their count when there is none.
size_t entry_called(const std::vector<const Called*>& choices, const std::string& text, size_t first);

struct Entry : Called {
    std::string opens;
    u16 prompt;
    bool heading;
    bool shown = true;  // not what the user may not open; the Task line knows it, and its screen says why
    bool shows_code = true;
};
bool may_open(const Entry& entry);
constexpr u16 first_list = 0x8000;  // numbers of the firm's own lists, which no prompt of the menu names
void add_own_lists(std::vector<Entry>& entries);
struct Contents {
    std::string company, user;
    std::vector<Entry> entries;
    std::string unknown_task;  // what the Task line was asked for in vain, until something else is chosen
};
std::shared_ptr<const Contents> contents();  // never null
void choose(u16 prompt);                     // runs the entry's functions in a thread and workspace of its own
void run_task(const std::string& typed);     // in the same way, what the Task line would run
void sign_out_from_menu();                   // the screens are asked first, as when the frame closes

}  // namespace mainmenu
