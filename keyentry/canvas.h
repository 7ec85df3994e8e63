// Where a field is painted. What goes to the window also goes to its back buffer, and to the pixels kept under a
// message box that lies over the field, so that taking the box away never shows old text.
#pragma once
#include "internal.h"

// The message box over the workspace's window, null = none.
const help_box* shown_box(const PWS* pws);

class Canvas
{
public:
    Canvas(PWS* pws, const INP* field);

    template <class Draw>  // draw(dc): settings that must stay alike
    void each(Draw&& draw) const
    {
        draw(dc);
        if (back) draw(back);
        if (under) draw(under);
    }
    template <class Draw>  // draw(dc, dx, dy): painting; the box's pixels have their own origin
    void paint(Draw&& draw) const
    {
        draw(dc, 0, 0);
        if (back) draw(back, 0, 0);
        if (under) draw(under, -box_->x, -box_->y);
    }
    void spacing(i32 pixels) const
    {
        each([&](HDC to) { SetTextCharacterExtra(to, pixels); });
    }
    void justify(i32 extra, i32 blanks) const
    {
        each([&](HDC to) { SetTextJustification(to, extra, blanks); });
    }
    i32 width(const uchar* text, i32 count) const;

    const HDC dc;
    HDC back = 0;   // the window's back buffer
    HDC under = 0;  // pixels under the message box

private:
    const help_box* box_;
};

// Bounds all painting of a field; null = no bounds. An open message box stays out of reach.
void clip_to(const PWS* pws, HDC dc, const RECT* area);

// Boxes of a report view begin left of or above the window while it is scrolled.
inline i32 left_of(const pcoord& box) { return i16(box.x); }
inline i32 top_of(const pcoord& box) { return i16(box.y); }
inline i32 right_of(const pcoord& box) { return left_of(box) + box.w; }
inline i32 bottom_of(const pcoord& box) { return top_of(box) + box.d; }

// Width of a text in exactly this font; measure_text fills in what its caller leaves open.
i32 measure_as(PWS* pws, u16 device, ctext text, u16 font, u16 size, u32 flags);

inline i32 scale_across(const PWS* pws) { return pws->x_adj ? pws->x_adj.load() : 100; }
inline i32 scale_down(const PWS* pws) { return pws->y_adj ? pws->y_adj.load() : 100; }
inline bool is_printer(const PWS* pws, HDC dc) { return dc && (dc == pws->G_printerDC || dc == pws->measure_ptrDC); }
inline bool is_report_prompt(const PWS* pws)
{
    return pws->G_prompt && (pws->G_prompt == pws->G_p_RSP || pws->G_prompt == pws->G_p_RST);
}

constexpr uchar MARK_SELECTION = 246;  // where a selection begins or ends; behind a backslash it is a character
constexpr uchar MARK_LIT_LINK = 247;   // stands for the first character of a lit link
constexpr uchar MARK_DONE = 254;       // a mark that has been painted
constexpr uchar MARK_CUT = 31;         // painted as three dots, where a text has no room for its end
