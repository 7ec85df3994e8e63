// Shared by the files of the message library.
#pragma once
#include "workspace.h"
#include "guards.h"
#include "keyentry.h"
#include "screen.h"

struct error_static {  // made by ini_G_error
    const PWS* owner;  // a child workspace begins with a copy of its parent's
    u16 window;        // the compiler's message window, 0 = none yet
};

struct Choice {  // a button under a text
    u16 key;
    const char* caption;
};

// A text on its way to the screen.
struct Notice {
    u32 flags;
    std::string text;
    i32 x = -1, y = -1;        // -1 = in the middle
    bool keeps_aside = false;  // where it covers least of what stands on the screen, as near to x and y as it can
    bool is_plain = false;     // what people typed stands in it: braces are signs, not format codes
    std::vector<Choice> choices;
    u32 preset = 0;              // the choice that Enter takes
    u32 input_width = 0;         // characters of a place for typing behind the last line
    RECT input = {0, 0, 0, 0};   // where that place came to lie
    RECT around = {0, 0, 0, 0};  // the caller's own buttons, which the box is to hold
};

// Painters keep out of a box and save their texts under it. What belongs to the box itself is painted as if there
// were none.
class InsideBox
{
public:
    explicit InsideBox(PWS* pws) : lock_(pws), pws_(pws), box_(pws->G_hlpmsgMMD), width_(pws->G_hlp_w)
    {
        pws->G_hlpmsgMMD = nullptr;
        pws->G_hlp_w = 0;
    }
    ~InsideBox()
    {
        pws_->G_hlpmsgMMD = box_;
        pws_->G_hlp_w = width_;
    }
    InsideBox(const InsideBox&) = delete;
    InsideBox& operator=(const InsideBox&) = delete;

private:
    DrawingLock lock_;
    PWS* pws_;
    MMD* box_;
    u16 width_;
};

PWS* screen_of_thread();               // its workspace when that has a window; null = nobody could read a box
bool is_printing(const PWS* pws);      // this thread paints a page
bool is_quiet(const PWS* pws);         // GC_QUIET, or no one to see it
Notice notice(u32 flags, ctext text);  // breaks, leading "?" and "!" still in it
void place(PWS* pws, Notice& notice, u16 row, u16 col);
MMD* show_box(PWS* pws, Notice& notice);  // takes the place of any other box; null = could not be shown
std::vector<u16> add_buttons(PWS* pws, const MMD* record, const Notice& notice);  // handles, in the order of choices
// On the window, where nothing or the least stands. A question stays as near as it can, over fields without a value.
POINT free_place(const PWS* pws, i32 width, i32 depth, POINT near, bool asks);
void forget_painting();                                              // after a fault
void take_away_later(PWS* pws, u32 seconds, u32 ms_after_key = 0);

// Waits for the answer: the key of a choice, KEY_ESC, or with no choice any key.
u16 ask(PWS* pws, Notice& notice, ctext letters = nullptr);

bool is_heard(ctext text);  // by this thread itself: nothing is shown
std::string words_of(ctext text);  // without the "?" or "!" in front, which says how its box looks
void write_log(u32 flags, ctext text);
void tell_later(const std::string& text);  // on the screen in front then, or in the frame
