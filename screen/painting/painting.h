// What the painting half of the screen engine shares among its files: fonts, pictures, buttons, the guards
// around the drawing context, and the questions that every painter asks about a prompt.
#pragma once
#include "screen.h"
#include "keyentry.h"

struct font_c {
    uchar face[40];
    i16 size;  // as asked for
    u16 width, height;
    u16 rotation, weight;
    u32 attributes, age;
    HFONT hfont;
};

struct bitmap_c {
    uchar name[40];
    uchar type, flags, format, opacity;
    i32 x_offset, y_offset, width, depth, show_width, show_depth, x_percent, y_percent, scaled_width, scaled_depth;
    COLORREF trans_color;
    MMD* pixels;
    u32 metafile, scaled_image, image;
};
enum : uchar { PICTURE_READY = 0x1, PICTURE_STRETCH = 0x2 };                // flags
enum : uchar { PICTURE_DIB = 0, PICTURE_IMAGE = 1, PICTURE_METAFILE = 3 };  // low bits of format
constexpr uchar PICTURE_DIRECT = 0x10;                                      // the scaled image is drawn as it is

// A lock word that its holder may take again. Only the outermost taker gives it back.
class OwnerLock
{
public:
    explicit OwnerLock(i32& word) : word_(&word)
    {
        const i32 mine = i32(GetCurrentThreadId() * 2 + 1);
        for (i32 holder; (holder = pf_lock_try(word_)) & 1; Sleep(1))
            if (holder == mine) return;
        took_ = true;
    }
    ~OwnerLock() { release(); }
    void release()
    {
        if (std::exchange(took_, false)) pf_lock_free(word_);
    }
    OwnerLock(const OwnerLock&) = delete;
    OwnerLock& operator=(const OwnerLock&) = delete;

private:
    i32* word_;
    bool took_ = false;
};

void draw_thin_lines(pcolor& shown, pcolor& lit, pcolor& lit_caption, COLORREF line);

inline bool is_report(const prompt_c* p) { return p && (p->action & PAH_REPORT_VIEW); }
inline bool is_horizontal(u64 action) { return action & PA_INSERT; }
inline bool is_coupled(u64 action) { return is_bar(action) && (action & PA_LIST_ROW); }
inline bool lies_on_wallpaper(u64 action) { return (action & PA_ON_WALLPAPER) == PA_ON_WALLPAPER; }
// A value without a frame that nobody types is part of the sheet: titles, modes, clocks.
inline bool is_on_sheet(const prompt_c* p) { return (p->action & (PA_DISPLAY | PA_READ_ONLY)) && !p->value_box.attr; }
bool is_range_at(u16 prompt, u16 line);  // an amount or date that is looked for
inline bool is_hidden(const prompt_c* p) { return p->vanished == 1 || (p->action & PA_VANISHED); }
inline bool has_words(const uchar* line) { return *line && *line != 255; }

// The prompt whose top line counts: the leader of the list, or the prompt itself.
inline u16 leader_of(const PWS* pws, u16 prompt)
{
    const prompt_c* p = record_of(pws, prompt);
    return p && record_of(pws, p->group) ? p->group : prompt;
}
inline u16 top_line_of(const PWS* pws, u16 prompt)
{
    const prompt_c* p = record_of(pws, leader_of(pws, prompt));
    return p && p->topline ? p->topline : 1;
}

// The columns of a list, from its leader on; other fields may have numbers between.
template <class Each>
void each_column(const PWS* pws, u16 leader, Each&& each)
{
    for (u16 i = 1; leader && i <= pws->maxprompt; ++i) {  // some are known by lower numbers
        prompt_c* column = record_of(pws, i);
        if (column && (i == leader || column->group == leader)) each(i, *column);
    }
}

inline i32 percent(i32 value, i32 of) { return value * of / 100; }
inline u32 low(u64 attributes) { return u32(attributes); }
inline u32 high(u64 attributes) { return u32(attributes >> 32); }

// What is painted or measured now belongs to this prompt: a report's lines have the measures of paper.
class LikeItsPrompt
{
public:
    LikeItsPrompt(PWS* pws, const prompt_c* p)
        : view_(pws->G_2control, is_report(p) ? GC2_REPORT_VIEW : 0),
          metrics_(pws->G_3control, is_report(p) ? GC3_PRINTER_METRICS : 0)
    {
    }

private:
    const WithBits view_, metrics_;
};

// Every drawing operation on the window is repeated in its back buffer.
template <class Draw>
void draw_twice(const PWS* pws, Draw&& draw)
{
    draw(pws->hDC);
    if (pws->hDC == pws->screenDC && pws->memDC) draw(pws->memDC);
}

// fonts.cpp, tools.cpp
void release_window_images(PWS* pws);  // its window is gone
HDC box_context(const PWS* pws);       // pixels under the message box, painted along so that they stay current
void clear_clip(PWS* pws);             // no clip region in window and back buffer
void clip_out_box(PWS* pws);           // keeps painting off an open message box

// boxes.cpp
void paint_prompt(u32 flags, pcoord* box, pcolor* colours, const uchar* text, u16 prompt, u16 line);
enum direction : u16 { POINTS_LEFT, POINTS_RIGHT, POINTS_UP, POINTS_DOWN };
void paint_arrow(HDC dc, direction way, i32 x, i32 y, i32 size, COLORREF colour);  // x, y: its middle

// colours.cpp
COLORREF lighter(COLORREF colour);  // by 15 per cent of itself

// scrollbars.cpp
bool shows_all_lines(const PWS* pws, u16 bar);  // of its list: there is nothing to scroll

// words.cpp: how the value of a prompt is read: "M" is a month, and the mode of the screen has a colour
void say_in_words(const PWS* pws, u16 prompt, uchar (&text)[2050]);

// listbutton.cpp: the arrow at the end of a field whose "*" lists what there is, while the cursor is in it
void show_list_arrow(PWS* pws, const INP& field, COLORREF ground);
bool is_on_list_arrow(const PWS* pws);

// services.cpp
constexpr u16 whole_screen = 0x1;  // of prompt(): everything that is on the page

// pictures.cpp
extern i32 bitmap_lock;
void free_picture(HANDLE heap, bitmap_c* picture);

// links.cpp
bool follow_links(PWS* pws, u16 prompt, u16 line);
