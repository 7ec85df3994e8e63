// Pens, brushes and lines, the lock around a workspace's drawing contexts, and the release of all of it.
#include "painting.h"
#include "print.h"

// Paints lines with cached GDI brushes and pens, and gives back a workspace's contexts and tools
// at its end. want_brush and want_pen look a tool up, create it if missing and select it;
// draw_line then fills a rectangle with whatever brush is selected, so the brush must be requested
// first. While a message box covers the window, tool and line also go to the context saved for
// what lies under it. The tables, the current tools and the lock live in the workspace, and its
// contexts let go of the tools before these are deleted.
static constexpr u32 hollow = 0x010101;

// Tries the lock once without waiting. 0 means it was free and now belongs to this thread, -1 that
// this thread already held it, so the outer holder is the one to free it, and 1 that another
// thread has it.
i16 lock_DC(PWS* pws)
{
    const u32 me = GetCurrentThreadId();
    if (!(pf_lock_try(&pws->DC_lock) & 1)) {
        pws->DC_lock_id = me;
        return 0;
    }
    if (pws->DC_lock_id == me) return -1;
    return gbl->quit == 3 ? 0 : 1;  // nobody waits for a painter while the system ends
}

// Gives the context that keeps what lies under an open message box, or 0 if there is no box, it is
// marked GC8_HELP_UNPROTECTED or its buffer is missing. Callers must test for 0 before drawing.
HDC box_context(const PWS* pws)
{
    if (!pws->G_hlpmsgMMD || (pws->G_8control & GC8_HELP_UNPROTECTED)) return 0;
    const auto* box = reinterpret_cast<const help_box*>(pws->G_hlpmsgMMD->MMD_buf);
    return box ? box->save_dc : 0;
}

void clear_clip(PWS* pws)
{
    for (HDC dc : {pws->hDC, pws->memDC})
        if (dc) SelectClipRgn(dc, 0);
}

void clip_out_box(PWS* pws)
{
    // A width of 0 means that no box is open. Only hDC is clipped here, not memDC.
    if (!pws->G_hlp_w) return;
    ExcludeClipRect(pws->hDC, pws->G_hlp_x, pws->G_hlp_y, pws->G_hlp_x + pws->G_hlp_w, pws->G_hlp_y + pws->G_hlp_d);
}

// Selected at every request, because other code selects its own objects in between.
static HANDLE select_tool(PWS* pws, HANDLE tool)
{
    const HANDLE before = SelectObject(pws->hDC, tool);
    // Painting on the window is repeated on the back buffer and under the message box, so these
    // need the same tool; any other hDC gets it alone.
    if (pws->hDC == pws->screenDC) {
        if (pws->memDC) SelectObject(pws->memDC, tool);
        if (HDC under = box_context(pws)) SelectObject(under, tool);
    }
    return before;
}

// GDI does not delete a pen or brush that a context still holds, so a stock object takes its place
// before a table is emptied.
static void let_go(PWS* pws, HANDLE stock)
{
    for (HDC dc : {pws->memDC, pws->screenDC, gbl->auxDC})
        if (dc) SelectObject(dc, stock);
}

// Every other pixel white: the track of a scroll bar.
static HBRUSH wash_brush(COLORREF colour)
{
    struct {
        BITMAPINFOHEADER header;
        u32 pixels[64];
    } pattern{};
    // COLORREF has red in its low byte and a 32 bit DIB pixel has blue there, so the two are
    // swapped: 0x0000FF becomes 0xFF0000.
    const auto turned = [](COLORREF c) { return (c & 0xff) << 16 | (c & 0xff00) | (c >> 16 & 0xff); };
    pattern.header.biSize = 40;
    pattern.header.biWidth = pattern.header.biHeight = 8;
    pattern.header.biPlanes = 1;
    pattern.header.biBitCount = 32;
    // Adding the row, i / 8, shifts the pattern by one pixel per row: pixel 0 takes colour, pixel
    // 1 takes G_colors[4], and so does pixel 8, the first of the next row, as 1 + 8 is odd.
    for (u32 i = 0; i < 64; ++i) pattern.pixels[i] = turned((i / 8 + i) % 2 ? gbl->G_colors[4] : colour);
    return CreateDIBPatternBrushPt(&pattern, 0);
}

// Finds the brush by its colour or creates it, then selects it. A negative value asks for the
// washed pattern: -0x0000FF gives a wash of 255, which is red alternating with G_colors[4]. A
// returned handle is good only until the table starts over, so callers ask again rather than keep
// it.
HBRUSH want_brush(u32 rgb)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    constexpr u16 room = std::size(decltype(pws->brush_handles){});
    const i32* known = std::find(pws->brush_colors, pws->brush_colors + pws->max_brushes, i32(rgb));
    const u32 i = u32(known - pws->brush_colors);
    HBRUSH brush = i < pws->max_brushes ? pws->brush_handles[i] : 0;
    if (!brush) {
        // No single entry is replaced: a full table is emptied as a whole, and the new brush takes
        // place 0.
        if (pws->max_brushes >= room) {
            let_go(pws, GetStockObject(4));
            for (HBRUSH old : pws->brush_handles) DeleteObject(old);
            pws->max_brushes = 0;
        }
        const i32 wash = -i32(rgb);
        brush = rgb == hollow ? GetStockObject(5) : wash > 0 ? wash_brush(u32(wash)) : CreateSolidBrush(rgb);
        // Colour and handle share one index, so the count may rise only with the second of them.
        pws->brush_colors[pws->max_brushes] = i32(rgb);
        pws->brush_handles[pws->max_brushes++] = brush;
    }
    pws->current_brush = brush;
    pws->brush_prev = select_tool(pws, brush);
    return brush;
}

// Pens are kept by colour and width together. A width of 0 makes a hatched brush instead, which is
// stored and selected in the same way.
HPEN want_pen(u32 rgb, u16 width)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    constexpr u16 room = std::size(decltype(pws->pen_handles){});
    HPEN pen = 0;
    for (u16 i = 0; i < pws->max_pens && !pen; ++i)
        if (pws->pen_colors[i] == rgb && pws->pen_widths[i] == width) pen = pws->pen_handles[i];
    if (!pen) {
        if (pws->max_pens >= room) {
            let_go(pws, GetStockObject(7));
            for (HPEN old : pws->pen_handles) DeleteObject(old);
            pws->max_pens = 0;
        }
        pen = width ? CreatePen(0, width, rgb) : CreateHatchBrush(1, rgb);
        pws->pen_colors[pws->max_pens] = rgb;
        pws->pen_widths[pws->max_pens] = uchar(width);
        pws->pen_handles[pws->max_pens++] = pen;
    }
    pws->current_pen = pen;
    pws->pen_prev = select_tool(pws, pen);
    return pen;
}

// Forgets which tools are current without deleting or deselecting them; the tables keep their
// handles.
void zap_current_pen()
{
    PWS* pws = krt_pws();
    pws->current_pen = 0;
    pws->current_brush = 0;
    pws->screen_font = 0;
    pws->current_font_rgb = 1;
}

// With 0 it notes the current pen, brush and font, otherwise it selects them again. There is one
// set of saved fields, so a second save overwrites the first.
void save_current_pen(u16 restore)
{
    PWS* pws = krt_pws();
    if (!restore) {
        pws->saved_pen = pws->current_pen;
        pws->saved_brush = pws->current_brush;
        pws->saved_font_handle = pws->screen_font;
        pws->saved_text_rgb = pws->current_font_rgb;
        pws->saved_cur_font = pws->cur_font;
        pws->saved_caret_depth = pws->caret_depth;
        return;
    }
    // A saved handle is looked up first, since its table may have started over and deleted it. If
    // it is not found, the index equals the count and the current tool stays.
    const auto at = [](const auto* handles, u16 count, HANDLE wanted) {
        return u16(std::find(handles, handles + count, wanted) - handles);
    };
    const u16 pen = at(pws->pen_handles, pws->max_pens, pws->saved_pen);
    if (pen < pws->max_pens) want_pen(pws->pen_colors[pen], pws->pen_widths[pen]);
    const u16 brush = at(pws->brush_handles, pws->max_brushes, pws->saved_brush);
    if (brush < pws->max_brushes) want_brush(u32(pws->brush_colors[brush]));
    for (const font_c* f : gbl->fonts) {
        if (!f || !pws->saved_font_handle || f->hfont != pws->saved_font_handle) continue;
        pws->cur_font = pws->saved_cur_font;
        want_font(pws->hDC, pws->saved_text_rgb, 254, 0, 0, pws->saved_caret_depth);
        break;
    }
}

// Fills a rectangle with the selected brush. A side without length takes the thickness, and the
// end point is left out: 50,20 to 90,20 with thickness 1 covers columns 50 to 89 of row 20. Equal
// points give a square of the thickness.
void draw_line(i16 thickness, i16 x1, i16 y1, i16 x2, i16 y2)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    const i32 w = std::abs(x1 - x2), h = std::abs(y1 - y2), x = std::min(x1, x2), y = std::min(y1, y2);
    const RECT line{x, y, x + (w ? w : thickness), y + (h ? h : thickness)};
    const auto paint = [&](RECT part) {
        if (part.left >= part.right || part.top >= part.bottom) return;
        draw_twice(pws, [&](HDC dc) {
            PatBlt(dc, part.left, part.top, part.right - part.left, part.bottom - part.top, PATCOPY);
        });
    };
    const HDC under = pws->hDC == pws->screenDC && pws->G_hlp_w ? box_context(pws) : 0;
    if (!under) return paint(line);
    // A message box covers its part of the line, which comes to light when the box goes.
    const auto& box = *reinterpret_cast<const help_box*>(pws->G_hlpmsgMMD->MMD_buf);
    // The line is cut into strips above, below, left and right of the box, and paint drops the
    // empty ones. With a box over x 100 to 200 and y 50 to 90, a line from x 60 to 250 at y 70 is
    // painted from 60 to 100 and from 200 to 250.
    const i32 top = std::max(line.top, i32(box.y)), bottom = std::min(line.bottom, i32(box.y + box.d));
    paint({line.left, line.top, line.right, std::min(line.bottom, i32(box.y))});
    paint({line.left, std::max(line.top, i32(box.y + box.d)), line.right, line.bottom});
    paint({line.left, top, std::min(line.right, i32(box.x)), bottom});
    paint({std::max(line.left, i32(box.x + box.w)), top, line.right, bottom});
    // The saved context has its origin at the box's corner, so the whole line is shifted by that:
    // in the same example to x -40, y 20.
    PatBlt(under, line.left - box.x, line.top - box.y, line.right - line.left, line.bottom - line.top, PATCOPY);
}

// An odd flag puts rgb_top40 on the upper line and rgb_bottom40 directly below it; an even flag
// swaps them. Each brush is requested just before its line, because draw_line takes no colour.
void h_3d_line(u16 flag, i16 x1, i16 y1, i16 x2, i16 y2)
{
    const pcolor& c = krt_pws()->G_patd;
    want_brush(flag & 1 ? c.rgb_top40 : c.rgb_bottom40);
    draw_line(1, x1, y1, x2, y2);
    want_brush(flag & 1 ? c.rgb_bottom40 : c.rgb_top40);
    draw_line(1, x1, i16(y1 + 1), x2, i16(y2 + 1));
}

// The same pair stood upright, with the second line one pixel to the right.
void v_3d_line(u16 flag, i16 x1, i16 y1, i16 x2, i16 y2)
{
    const pcolor& c = krt_pws()->G_patd;
    want_brush(flag & 1 ? c.rgb_top40 : c.rgb_bottom40);
    draw_line(1, x1, y1, x2, y2);
    want_brush(flag & 1 ? c.rgb_bottom40 : c.rgb_top40);
    draw_line(1, i16(x1 + 1), y1, i16(x2 + 1), y2);
}

void draw_line_transparent(i16 width, i16 x1, i16 y1, i16 x2, i16 y2, i16 trans, u32 colour)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    // A level or upright line is moved by half its width across its direction: width 4 at y 20
    // runs at y 22. Slanted lines keep their points.
    if (y1 == y2)
        y1 = y2 = i16(y1 + width / 2);
    else if (x1 == x2)
        x1 = x2 = i16(x1 + width / 2);
    draw_twice(pws, [&](HDC dc) { pf_line_alpha(dc, width, x1, y1, x2, y2, u32(trans) & 0xff, colour); });
}

// Sets flags and counts nothing, so one start_painting ends any number of these calls.
void stop_painting()
{
    PWS* pws = krt_pws();
    pws->G_2control |= GC2_PAINT_OFF;
    pws->G_9control |= GC9_PAINT_OFF;
}

void start_painting()
{
    PWS* pws = krt_pws();
    pws->G_2control &= ~GC2_PAINT_OFF;
    pws->G_9control &= ~GC9_PAINT_OFF;
}

void paint_invalid() {}

static void give_back(HANDLE heap, void* block)
{
    if (!HeapFree(heap, 0, block)) message(MSGF_LOG, "HeapFree memory error.");
}

static void let_go_of_all(HDC dc)
{
    for (i32 stock : {7, 0, 13}) SelectObject(dc, GetStockObject(stock));
}

// Zeroes the caller's field through the reference, so a later release passes over it.
static void drop_context(HDC& dc)
{
    if (!dc) return;
    let_go_of_all(dc);
    if (dc != gbl->screenDC) DeleteDC(dc);  // a screen that never got a window of its own works on the shared one
    dc = 0;
}

void release_window_images(PWS* pws)
{
    if (pws->hDC) let_go_of_all(pws->hDC);
    // The back bitmap must be out of memDC before it can be deleted.
    if (pws->memDC && pws->back_bitmap_old) SelectObject(pws->memDC, pws->back_bitmap_old);
    drop_context(pws->memDC);
    DeleteObject(std::exchange(pws->back_bitmap, 0));
    pws->back_bitmap_old = 0;
    // This comparison has to come before screenDC is zeroed, or hDC would keep a deleted context.
    if (pws->hDC == pws->screenDC) pws->hDC = 0;
    for (HDC* dc : {&pws->screenDC, &pws->under_hlpDC}) drop_context(*dc);
}

void release_prompt_tools()
{
    PWS* pws = krt_pws();
    // Contexts go before pens and brushes, because a tool still selected in one of them would not
    // be deleted.
    release_window_images(pws);
    for (HDC* dc : {&pws->measure_scrDC, &pws->measure_ptrDC}) drop_context(*dc);
    CloseHandle(std::exchange(pws->event_handle[0], 0));
    release_printer_driver();

    for (u16 i = 0; i < pws->max_pens; ++i) DeleteObject(pws->pen_handles[i]);
    for (u16 i = 0; i < pws->max_brushes; ++i)
        if (pws->brush_handles[i] != GetStockObject(5)) DeleteObject(pws->brush_handles[i]);
    pws->max_pens = pws->max_brushes = 0;
    *pws->font_names[0] = 0;
    pws->cur_font = 0;
    release_bitmaps();

    for (button_c*& b : pws->buttons) {
        if (!b) continue;
        // Both blocks are reached only through the button record, so they go before it.
        fremod(b->btn_saved);
        fremod(b->btn_texts);
        give_back(pws->heap_handle, std::exchange(b, nullptr));
    }
    if (pws->G_3control & GC3_KEEP_PROMPTS) return;
    // Ends at the first empty place, which relies on records being numbered from 1 without gaps.
    for (u32 i = 1; i <= 512 && pws->pmtrec[i]; ++i)
        give_back(pws->heap_handle, std::exchange(pws->pmtrec[i], nullptr));
}
