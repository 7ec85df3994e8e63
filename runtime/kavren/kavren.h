// The host: the process with its frame, its message loop, and what stands between a screen's window and its thread.
#pragma once
#include "workspace.h"
#include "guards.h"
#include "screen.h"
#include <functional>

namespace host
{

constexpr u16 ending = 3;  // GBL quit

// globals.cpp
void fill_globals();
bool open_databases();  // those of the settings file; false = the user was told why
void fill_user(ctext user);
void keep_time();

// waiting.cpp
void show_waiting(const std::function<void()>& open);  // runs it; a window tells what an update makes anew meanwhile

// windows.cpp, message-loop thread
bool make_windows();
void lay_out();  // the frame has a new size
i64 screen_window(HWND window, u32 message, u64 what, i64 value);
PWS* workspace_of(HWND window);  // null = it has none now
HWND newest_screen();            // that the user sees, 0 = none is open
PWS* who_answers(PWS* pws);      // it, or the screen that it waits for
void ask_to_leave(HWND window);  // as if the user had closed it
void stop_screens();

// process.cpp
void close_frame();  // asked by the user, or after a session that nobody wants to follow
void end_session();  // asked by "GO": the screens are asked as when the frame closes, then somebody signs in
void restart_session();

// input.cpp, message-loop thread
void key_pressed(PWS* pws, u16 code, u16 bits);
void mouse_moved(PWS* pws, u16 code, i16 x, i16 y);
void modifiers_changed(PWS* pws, u16 bits);
void queue_key(PWS* pws, u16 code, u16 bits);

// typed_ahead.cpp, message-loop thread
void key_typed(PWS* pws, u16 code, u16 bits);  // into that screen, null = the menu, or into the one that comes
void screen_opened(PWS* pws);
void no_screen_opened(PWS* ended);  // null = by the menu
void menu_filled();
void give_up_late_screens();
void screen_closed(PWS* pws);
void next_in_front(PWS* closed);
void forget_openings(PWS* pws);  // the workspace is about to be freed

// session.cpp
void run_sessions(void*);  // sign-in, then the main menu, again and again

// printerlist.cpp
void list_printers(void*);

// probe.cpp: what a player of days asks
struct Front {
    PWS* pws = nullptr;
    HWND window = 0;
};
enum : u32 { HOST_FRONT = 240, HOST_SCREENS };  // commands: value points to the place of the answer
enum : u32 { HOST_NOT_OPENED = 250, HOST_NEXT_IN_FRONT };
i32 probe(TEXT line, BUF answer, u32 size);

}  // namespace host
