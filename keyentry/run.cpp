// One run of plain text of a field: painted with its selection, relief and justification, or only measured. A run
// also knows where the caret of the field stands when it falls into it.
#include "canvas.h"
#include <span>

namespace
{

// Draws one run of text, or only measures it, and returns its width. draw_text_run collects the
// settings in a Run, fits or justifies the text, lets paint_pieces cut it at the selection marks
// and paint_piece draw each part, and then has place_caret see whether the cursor falls into it.
// State passes between runs in the INP: sel_state keeps a selection open, drawn_before counts the
// positions already handled and caret_placed ends the search, so runs must come in reading order.
// The last two functions shorten a text and find its first visible position.
constexpr u32 RELIEF_SUNKEN = 0x40, RELIEF_RAISED = 0x80, RELIEF = RELIEF_SUNKEN | RELIEF_RAISED;
constexpr u32 RELIEF_MEDIUM = 0x100, RELIEF_HEAVY = 0x200, RELIEF_OWN_COLOUR = 0x400;
// BEGINS means that the next piece is the first one inside. A selection still open at the end of a
// run goes back to BEGINS, so that the next run starts inside.
enum : uchar { SELECTION_NONE = 0, SELECTION_BEGINS = 1, SELECTION_ENDED = 2, SELECTION_INSIDE = 255 };

struct Run {
    PWS* pws;
    INP* f;
    keyentry_static* own;
    const Canvas canvas;
    u32 style;
    COLORREF colour;
    u16 font, size;
    // Pixels left for this and later runs, shared with the caller: null or 0 sets no limit, -1
    // means used up.
    i32* budget;
    pcoord* line;
    i32 stretch = 0, blanks = 0, blanks_done = 0;  // a justified run spreads this over its blanks

    // A silent run still goes through the measuring and the caret, since these are what is wanted
    // of it.
    bool is_silent() const { return f->measure_only || (f->locate_only && !(pws->G_3control & GC3_DRAGGING)); }
};

bool is_mark(const uchar* text, i32 i) { return text[i] == MARK_SELECTION && (!i || text[i - 1] != '\\'); }

std::basic_string<uchar> without_marks(const uchar* text)
{
    std::basic_string<uchar> plain;
    for (i32 i = 0; text[i]; ++i) {
        if (!is_mark(text, i) && text[i] != MARK_DONE) plain += text[i];
    }
    return plain;
}

// ---- relief

COLORREF background_of(const Run& r, i32 x, i32 y)
{
    COLORREF seen[5];
    int n = 0;
    // The first colour seen twice wins, since a single pixel may lie on a letter or a line: A, B,
    // A gives A, and five different ones give the first.
    for (const i32 dx : {6, 0, 30, -10, 20}) {
        seen[n] = GetPixel(r.canvas.dc, x + dx, y + 6);
        if (!n && seen[0] == 0xFFFFFFFF) break;
        if (std::find(seen, seen + n, seen[n]) != seen + n) return seen[n];
        ++n;
    }
    if (n) return seen[0];
    RECT box{};  // outside the clip region: the nearest pixel that can be read
    GetClipBox(r.canvas.dc, &box);
    if (box.left >= box.right || box.top >= box.bottom) return r.f->rgb->rgb_bottom;
    const COLORREF near =
        GetPixel(r.canvas.dc, std::clamp(x + 12, box.left, box.right - 1), std::clamp(y + 6, box.top, box.bottom - 1));
    return near == 0xFFFFFFFF ? r.f->rgb->rgb_bottom : near;
}

void select_font(const Run& r, COLORREF colour)
{
    // A line of depth 20 with a bottom margin of 3 leaves 12. Below 0 the u16 would become huge,
    // so it stops there.
    const i32 depth = r.line->d - 2 * r.line->bottom_margin - 2;
    want_font(r.canvas.dc, colour, uchar(r.font), r.style & ~0x8000u, r.size, u16(std::max(depth, 0)));
}

i32 relief_spacing(const Run& r)
{
    return r.pws->font_space_adj + (r.style & RELIEF_HEAVY ? 3 : r.style & RELIEF_MEDIUM ? 1 : 0);
}

void text_out(const Run& r, i32 x, i32 y, const uchar* text, i32 count)
{
    r.canvas.paint([&](HDC to, i32 dx, i32 dy) {
        if (!TextOutA(to, x + dx, y + dy, text, count)) bpt(1);
    });
}

bool paint_relief(const Run& r, const uchar* text, i32 count, i32 x, i32 y, i32 width)
{
    struct Shadow {
        i32 dx, dy;
        bool dark;
    };
    // Painted from first to last over one another; the last entry puts the upper left copy back on
    // top of the others.
    static constexpr Shadow heavy[] = {{-1, 0, true}, {-1, -1, true}, {0, -1, true}, {1, 1, false}, {2, 1, false},
                                       {2, 2, false}, {1, 2, false},  {0, 2, false}, {-1, -1, true}};
    static constexpr Shadow medium[] = {{-1, 0, true}, {-1, -1, true}, {0, -1, true}, {1, 0, false},
                                        {1, 1, false}, {0, 1, false},  {-1, -1, true}};
    static constexpr Shadow up[] = {{0, -1, false}, {-1, -1, false}, {-1, 0, false}};
    static constexpr Shadow down[] = {{1, 0, false}, {1, 1, false}, {0, 1, false}};
    const bool is_heavy = r.style & RELIEF_HEAVY, is_medium = r.style & RELIEF_MEDIUM, sunken = r.style & RELIEF_SUNKEN;

    // A caption that does not fit with its shadow is left out rather than cut.
    if (!(r.pws->G_3control & GC3_PRINTER_METRICS) && r.f->xyz->x_center > 0) {
        const i32 edge = right_of(*r.line) + r.line->right_margin;
        const i32 needed = x + width + (is_heavy ? 1 : !is_medium && sunken ? -1 : 0);
        if (edge < needed) return false;
    }
    // Read before the first copy is painted, which would change the pixels.
    const COLORREF ground = background_of(r, x, y);
    COLORREF dark = rgb_adjust(ground, -35), light = rgb_adjust(ground, 35);
    // Sunken and raised share the same offsets; only the two colours change places.
    if ((is_heavy || is_medium) && sunken) std::swap(dark, light);
    const std::span<const Shadow> shadows = is_heavy    ? std::span<const Shadow>(heavy)
                                            : is_medium ? std::span<const Shadow>(medium)
                                            : sunken    ? std::span<const Shadow>(up)
                                                        : std::span<const Shadow>(down);
    // No colour yet, so the first copy selects its font; after that only a change of colour does:
    // three times for the nine copies of a heavy relief.
    COLORREF now = 0xFFFFFFFF;
    for (const Shadow& shadow : shadows) {
        const COLORREF wanted = shadow.dark ? dark : light;
        if (wanted != now) select_font(r, now = wanted);
        r.canvas.spacing(relief_spacing(r));
        text_out(r, x + shadow.dx, y + shadow.dy, text, count);
    }
    const pcolor& set = *r.f->rgb;
    // The letters themselves are painted by the caller, on top of the shadows and in the colour
    // selected here.
    select_font(r, r.style & RELIEF_OWN_COLOUR                ? r.colour
                   : r.style & (RELIEF_HEAVY | RELIEF_MEDIUM) ? set.rgb_bottom
                                                              : set.rgb_bottom40);
    r.canvas.spacing(relief_spacing(r));
    return true;
}

// ---- one piece between two selection marks

i32 paint_piece(Run& r, const uchar* text, i32 count, i32 x, i32 y)
{
    PWS* pws = r.pws;
    INP* f = r.f;
    if (r.blanks) {  // the piece gets its part of what the whole run spreads
        const i32 blanks = i32(std::count(text, text + count, uchar(' ')));
        // Shares are differences of running totals, so rounding loses nothing: 10 over 3 blanks,
        // one in the first piece and two in the second, gives 3 and then 10 - 3 = 7.
        const i64 before = i64(r.stretch) * r.blanks_done / r.blanks;
        r.blanks_done += blanks;
        r.canvas.justify(i32(i64(r.stretch) * r.blanks_done / r.blanks - before), blanks);
    }
    // Measured after the justification is set, so that the share of the blanks is in it. It is
    // returned even when nothing is painted, as the next piece starts behind it.
    const i32 width = r.canvas.width(text, count);
    const bool out_of_view = r.own->wide_report && (x + width < pws->report_view_left || x > pws->report_view_right);
    if (!count || r.is_silent() || out_of_view) return width;

    COLORREF restore = 0xFFFFFFFF;
    if (f->sel_state == SELECTION_INSIDE) {
        RECT lit{x, top_of(*r.line) + 1, x + width, bottom_of(*r.line) - 1};
        if (x <= left_of(*r.line)) lit.left = left_of(*r.line);
        const COLORREF accent = pws->G_mskp.rgb_top;  // of the one place where the cursor is
        const HBRUSH brush = CreateSolidBrush(accent == pws->G_mskp.rgb_bottom ? gbl->G_colors[0] : accent);
        for (const HDC to : {r.canvas.dc, r.canvas.back ? r.canvas.back : pws->memDC}) {
            if (to) FillRect(to, &lit, brush);
        }
        // The brush is a GDI object made for this piece and must go with it, or each selected
        // piece would leave one behind.
        DeleteObject(brush);
        r.canvas.each([&](HDC to) { restore = SetTextColor(to, gbl->G_colors[4]); });
    }
    if ((pws->G_4control & GC4_RUN_BACKGROUND) && (pws->G_2control & GC2_OVER_BOX)) {
        pcoord behind = *r.line;
        behind.x = u16(std::max(x, 0));
        behind.y = u16(behind.y + 2);
        behind.w = u16(width);
        behind.d = u16(std::max(behind.d - 2, 0));
        fill_field_box(pws, f, &behind, want_brush(f->rgb->rgb_bottom));
    }
    bool fits = true;
    if ((r.style & RELIEF) && !r.own->raw_markup) fits = paint_relief(r, text, count, x, y, width);

    const bool beside = !(pws->G_3control & GC3_PRINTER_METRICS) &&
                        (x + width < left_of(*r.line) || x > right_of(*r.line) + r.line->right_margin);
    if (fits && !beside) text_out(r, x, y, text, count);
    if (restore != 0xFFFFFFFF) r.canvas.each([&](HDC to) { SetTextColor(to, restore); });
    return width;
}

using Text = std::basic_string_view<uchar>;

// How wide a text is in letters of this part of their usual width, which are then those that it is painted in.
i32 width_in(const Run& r, Text text, i32 percent)
{
    const i32 usual = r.pws->font_width_adj;
    const Keep width(r.pws->font_width_adj, i16(usual * percent / 100));
    select_font(r, r.colour);
    return r.canvas.width(text.data(), i32(text.size()));
}

// What has no room gets narrower letters, as on paper, as far as they are still easy to read.
constexpr i32 narrowest = 68;
bool narrow(const Run& r, Text text, i32 room)
{
    // The widest letters that fit win, since the search stops at the first success. If none fit,
    // the narrowest font stays selected for what follows. A size of 0 isn't narrowed at all.
    return r.size && std::ranges::any_of(std::initializer_list<i32>{92, 84, 76, narrowest},
                                         [&](i32 percent) { return width_in(r, text, percent) <= room; });
}

// A figure that loses its first digits is a wrong one: where there is no room for it, it is painted smaller.
void fit_figure(Run& r, const uchar* run)
{
    if (r.f->measure_only || r.f->dc == r.pws->G_printerDC || !r.size) return;
    const auto plain = without_marks(run);
    // Leading blanks need no room of their own, only the digits do. For blanks alone the figure is
    // empty.
    const Text figure = Text(plain).substr(std::min(plain.find_first_not_of(' '), plain.size()));
    const i32 room = r.line->w - std::abs(r.f->xyz->x_center) - 2;
    if (r.canvas.width(figure.data(), i32(figure.size())) <= room || narrow(r, figure, room)) return;
    // Each step is measured in the narrowest letters. The smaller size stays in the Run, and at 8
    // it ends even if the figure is still too wide.
    while (r.size > 8) {
        --r.size;
        if (width_in(r, figure, narrowest) <= room) return;
    }
}

// Whoever reads "J1" must see that it isn't all: a text without the cursor in it tells that it goes on.
void mark_cut(const Run& r, uchar* run, i32 x)
{
    const INP* f = r.f;
    const bool is_value = f->max_chars && f->value && *f->value && f->options & PA_DISPLAY && !(f->options & PA_SECRET);
    if (!is_value || r.is_silent() || (r.budget && *r.budget) || r.own->wide_report || r.own->raw_markup ||
        r.canvas.dc == r.pws->G_printerDC || (r.pws->G_2control & GC2_REPORT_VIEW) || r.pws->G_rotate)
        return;
    while (*run == MARK_SELECTION) ++run;  // an empty selection stands in front
    std::basic_string<uchar> plain(run);
    if (plain.find(MARK_SELECTION) != plain.npos) return;
    // Blanks at the end aren't missed when they are cut. A text of blanks only becomes empty,
    // because npos + 1 is 0.
    plain.erase(plain.find_last_not_of(' ') + 1);
    const i32 room = right_of(*r.line) - x, length = i32(plain.size());
    if (room <= 0 || r.canvas.width(plain.data(), length) <= room || narrow(r, plain, room)) return;
    // Measured after narrow has failed, and so in the same letters as the text.
    const i32 dots = r.canvas.width(&MARK_CUT, 1);
    // One character stays in front of the mark even where both are too wide; a text of a single
    // one becomes the mark alone.
    i32 kept = std::min(length - 1, 1);
    for (i32 beyond = length; beyond - kept > 1;) {  // widths only grow, so halving finds the most that fit
        const i32 middle = (kept + beyond) / 2;
        (r.canvas.width(plain.data(), middle) + dots <= room ? kept : beyond) = middle;
    }
    plain.resize(size_t(kept));
    // kept is at most length - 1, so with the mark the text never outgrows the old one in the same
    // buffer.
    cpn((plain + MARK_CUT).c_str(), run, length);
}

// A value at the right ends as far from the edge as others begin behind theirs. Blanks in front of it take what is
// left of the line, so that text painted earlier is covered.
void begin_justification(Run& r, const uchar* run, i32& x)
{
    const auto plain = without_marks(run);
    r.canvas.justify(0, 0);
    const i32 width = r.canvas.width(plain.data(), i32(plain.size()));
    const i32 end = right_of(*r.line) - std::abs(r.f->xyz->x_center) - 1;
    r.blanks = i32(std::count(plain.begin(), plain.end(), uchar(' ')));
    // From x = 10 to end = 100 a text 40 wide has 50 to spread over its blanks. Without blanks it
    // begins at 60 instead.
    if (r.blanks) {
        r.stretch = end - x - width;
    } else {
        x = end - width;
    }
}

// Paints the run from mark to mark. The marks are gone afterwards.
i32 paint_pieces(Run& r, uchar* run, i32 x, i32 y)
{
    INP* f = r.f;
    // Take ab|cd|ef with | as the mark: ab is painted in NONE, the mark makes it BEGINS, cd is
    // INSIDE, and ef is ENDED, which becomes NONE behind the loop.
    i32 total = 0, from = 0;
    const i32 length = lenstr(run);
    bool still_open = false, marked = f->sel_state != SELECTION_NONE;
    for (;;) {
        i32 to = from;
        while (to < length && !is_mark(run, to)) ++to;
        const bool at_mark = to < length;
        marked |= at_mark;
        if (f->sel_state == SELECTION_BEGINS) {
            f->sel_state = SELECTION_INSIDE;
        } else if (f->sel_state == SELECTION_INSIDE && from) {
            f->sel_state = SELECTION_ENDED;
        }
        still_open = !at_mark && f->sel_state == SELECTION_INSIDE;

        std::basic_string<uchar> cut(run + from, size_t(to - from));
        if (r.budget && *r.budget) {
            cut += uchar(0);
            const i32 width = fit_text_to_width(cut.data(), r.pws, f, std::max(*r.budget, 0));
            cut.resize(size_t(lenstr(cut.data())));
            *r.budget -= width;
            if (*r.budget <= 0) *r.budget = -1;  // used up; 0 would mean no limit for the next run
        }
        total += paint_piece(r, cut.data(), i32(cut.size()), x + total, y);
        if (!at_mark) break;
        // Overwritten rather than removed, so that the indexes up to length stay valid until the
        // loop is over.
        run[to] = MARK_DONE;
        if (f->sel_state == SELECTION_NONE || f->sel_state == SELECTION_ENDED) f->sel_state = SELECTION_BEGINS;
        from = to + 1;
    }
    if (marked) {
        uchar* end = std::remove(run, run + length, MARK_DONE);
        *end = 0;
    }
    if (f->sel_state == SELECTION_ENDED) f->sel_state = SELECTION_NONE;
    if (still_open) f->sel_state = SELECTION_BEGINS;
    return total;
}

// ---- caret

// The number of characters whose right end is nearest to a distance.
i32 characters_at(const Run& r, const uchar* run, i32 count, i32 distance)
{
    i32 low = 0, high = count;
    while (low < high) {
        const i32 middle = (low + high) / 2;
        if (r.canvas.width(run, middle + 1) <= distance)
            low = middle + 1;
        else
            high = middle;
    }
    // With letters 10 wide a distance of 25 finds 2 and then counts as 3; 24 stays at 2.
    if (low < count && r.canvas.width(run, low + 1) - distance <= distance - r.canvas.width(run, low)) ++low;
    return low;
}

u16 value_place(const INP* f)  // the cursor in the value that belongs to slot_cursor
{
    i32 place = f->slot_cursor;
    if (!(f->state & ED_FREE_TEXT)) {
        // Counts the slots in front of slot_cursor, less the padding: position 9 with 7 slots in
        // front and 5 of padding is column 3.
        place = 1 - f->pad_before;
        for (i32 i = 0; i + 1 < f->slot_cursor && f->slot_mask[i]; ++i) place += (f->slot_mask[i] & SLOT) != 0;
    }
    return u16(std::clamp(place, 1, len(f->value) + 1));
}

i16 caret_top(const Run& r, i32 y)
{
    PWS* pws = r.pws;
    if ((pws->G_6control & GC6_PRINT_LINE) || (pws->G_4control & GC4_TEXT_AT_TOP)) return i16(y + 2);
    const i32 depth = r.line->d;
    i32 height = pws->caret_height;
    // Depth and height must both be even or both odd to leave the same space above and below:
    // depth 20 and height 15 give 16, with 2 at either side.
    if ((depth - height) & 1) ++height;
    pws->caret_height = u16(std::clamp(height, 0, std::max(depth - 2, 0)));
    return i16(std::max(top_of(*r.line) + depth / 2 - pws->caret_height / 2, 0));
}

// The field scrolls sideways when the caret would leave it; the layout then begins anew.
bool scroll_with_caret(const Run& r, i32 caret)
{
    INP* f = r.f;
    if (!f->text_limit || (f->state & ED_RIGHT) || (r.pws->G_8control & GC8_NO_SCROLL)) return false;
    const std::string_view shown = ctext(f->value).line();
    const size_t first = std::min<size_t>(std::max<int>(f->first_shown - 1, 0), shown.size());
    if (!r.own->raw_markup && shown.substr(first).starts_with("{{")) return false;  // half a code is none
    const i32 next =
        f->slot_cursor > f->max_chars ? 1 : 10;  // room for what is typed next: nothing behind a full field
    // One position per call. The test against first_shown stops the scrolling at the cursor
    // itself, even where the line is narrower than one character.
    if (caret >= right_of(*r.line) - next && f->slot_cursor > f->first_shown) {
        ++f->first_shown;
    } else if (caret <= left_of(*r.line) + r.line->left_margin && f->first_shown > 1 &&
               f->slot_cursor <= f->first_shown) {
        --f->first_shown;
    } else {
        return false;
    }
    f->state |= ED_SCROLLED;
    return true;
}

void place_caret(Run& r, const uchar* run, i32 count, i32 x, i32 y)
{
    PWS* pws = r.pws;
    INP* f = r.f;
    const bool dragging = pws->G_lbuttondown && pws->G_drag_prompt && (pws->G_3control & GC3_DRAGGING);
    if (f->measure_only || f->caret_placed) return;
    if ((f->options & PA_DISPLAY) && (r.own->wide_report || !(f->locate_only || dragging))) return;

    const i32 before = f->hidden_before + f->drawn_before;  // positions in front of this run
    i32 k;
    bool placed = true;
    if (pws->mouse_drag_x && (f->locate_only || dragging)) {
        const i32 target = pws->G_drag_x1 ? pws->G_mouse_x.load() : pws->mouse_drag_x;
        k = target <= x ? 0 : characters_at(r, run, count, target - x);
        placed = target > x && k < count;  // else a later run may be nearer
        f->slot_cursor = u16(f->first_shown + before + k);
        // A hit on the empty slots in front of a right-aligned value is moved behind them before
        // value_place derives the column.
        if ((f->state & ED_RIGHT) && f->slot_cursor <= f->lit_before + f->pad_before) {
            f->slot_cursor = u16(f->lit_before + f->pad_before + 1);
        }
        f->cursor = value_place(f);
    } else {
        // slot_cursor 8 with first_shown 1 and 5 positions in front gives k = 2, behind the second
        // character. A k beyond count belongs to a later run.
        k = f->slot_cursor - f->first_shown - before;
        placed = k <= count;
        k = std::clamp(k, 0, count);
    }
    const i32 caret = x + r.canvas.width(run, k);
    f->caret_placed = placed;
    if (r.own->wide_report) {
        if (pws->report_view_left > pws->report_view_right) {
            pws->G_screen_margin += pws->report_view_left - pws->report_view_right + 10;
            set_function(KEY_ALPHA_NAME);
        }
        return;
    }
    // No caret coordinates are stored then, since the text they belong to is about to shift.
    if (placed && scroll_with_caret(r, caret)) return;
    if (f->cursor > 1) f->state |= ED_TOUCHED;
    pws->G_caret_x = i16(caret - 1);
    pws->G_caret_y = caret_top(r, y);
    r.own->caret_slot_last = i16(f->slot_cursor);
    r.own->caret_y_last = i16(y);
    pws->G_2control &= ~(GC2_PRESS_OTHER | GC2_PRESS_SAME);
}

void widen_print_box(const Run& r, i32 x, i32 y, i32 width)
{
    auto& box = r.own->print_box;
    x = std::max(x, 0);
    if (x < box.x) {
        // The width grows by as much as x moves left, so the right edge stays: x 50 and w 100 with
        // a run at 20 become 20 and 130. A width of 0 means that nothing is in the box yet.
        if (box.w) box.w += box.x - x;
        box.x = x;
    }
    box.w = std::max(box.w, x + width - box.x);
    if (y < box.y) {
        if (box.d) box.d += box.y - y;
        box.y = y;
    }
    box.d = std::max<i32>(box.d, y + r.f->font_result - box.y);
}

}  // namespace

i32 draw_text_run(INP* f, PWS* pws, uchar* run, i32 x, i32 y, u32 style, COLORREF colour, u16 font, u16 size,
                  i32* budget, pcoord* line)
{
    Run r{pws, f, block_of(pws), Canvas(pws, f), style, colour, font, size, budget, line};
    const bool open = (pws->G_8control & GC8_HELP_UNPROTECTED) && pws->G_hlpmsgMMD;
    if (open) {
        r.canvas.each([](HDC to) { SelectClipRgn(to, 0); });
    }

    i32 width = 0, count = 0;
    if (f->state & ED_RIGHT) {
        // The size must be settled first, as the justification is computed from the width that it
        // gives.
        fit_figure(r, run);
        begin_justification(r, run, x);
    } else if (*run) {
        mark_cut(r, run, x);
    }
    if (*run) {
        if (f->overlay && !f->measure_only) {  // figures that are not for everybody are painted over one another
            for (const auto& [from, to] : {std::pair<uchar, uchar>('1', '2'), {'2', '5'}}) {
                // Each pass spreads the whole stretch again, so the blanks are counted from 0.
                r.blanks_done = 0;
                auto copy = without_marks(run);
                paint_piece(r, copy.data(), i32(copy.size()), x, y);
                replace(run, from, to);
            }
            r.blanks_done = 0;
            f->overlay = 0;
        }
        width = paint_pieces(r, run, x, y);
        count = lenstr(run);
        // paint_piece left the share of the last piece set; the caret is measured over the whole
        // run, so it needs the whole stretch.
        if (r.blanks) r.canvas.justify(r.stretch, r.blanks);
    } else if (i32(f->cursor) - f->lit_before > 1) {
        f->state |= ED_TOUCHED;
    }
    place_caret(r, run, count, x, y);

    // Added only now, because place_caret takes it as the positions in front of this run.
    f->drawn_before = u16(std::max(f->drawn_before + count, 0));
    r.own->caret_prompt = i16(pws->G_prompt);
    r.own->caret_line = i16(pws->G_fldlin);
    if (count && (style & RELIEF)) r.canvas.spacing(pws->font_space_adj);
    if (f->state & ED_RIGHT) r.canvas.justify(0, 0);
    if (open) clip_to(pws, f->dc, nullptr);
    if (f->dc != pws->screenDC) widen_print_box(r, x, y, width);
    if ((f->options & PA_DISPLAY) && (pws->G_2control & GC2_TEXT_ONLY) &&
        !(pws->G_2control & (GC2_PRESS_OTHER | GC2_PRESS_SAME | GC2_PAINT_OFF))) {
        f->caret_placed = 1;
    }
    if (r.own->wide_report) pws->G_max_report_width = std::max<i32>(pws->G_max_report_width, x + width);
    return width;
}

i32 fit_text_to_width(uchar* text, PWS* pws, INP* f, i32 width)
{
    // Marks are kept as places in the plain text and put back below; one behind the cut moves to
    // its end. With room for three letters, ab|cdef| becomes ab|c|.
    i32 marks[2] = {-1, -1};
    int found = 0;
    std::basic_string<uchar> plain;
    for (i32 i = 0; text[i]; ++i) {
        if (found < 2 && is_mark(text, i))
            marks[found++] = i32(plain.size());
        else
            plain += text[i];
    }
    const auto measure = [&](i32 count) {
        SIZE size{};
        GetTextExtentPoint32A(f->dc, plain.data(), count, &size);
        return size.cx;
    };
    i32 count = i32(plain.size()), fits = measure(count);
    if (!fits && plain.find_first_not_of(' ') != plain.npos) {  // the context was lost with its window
        get_new_dc(pws);
        f->dc = pws->hDC;
        fits = measure(count);
    }
    if (fits > width) {
        i32 low = 0;  // widths only grow, so halving finds the longest that fits
        while (low < count) {
            const i32 middle = (low + count) / 2;
            if (measure(middle + 1) <= width)
                low = middle + 1;
            else
                count = middle;
        }
        fits = count ? measure(count) : 0;
    }
    uchar* to = text;
    // Goes up to count itself, so that a mark at the very end is written too. The result is never
    // longer than what came in, so it fits the same buffer.
    for (i32 i = 0; i <= count; ++i) {
        for (const i32 mark : marks) {
            if (mark >= 0 && std::min(mark, count) == i) *to++ = MARK_SELECTION;
        }
        if (i < count) *to++ = plain[size_t(i)];
    }
    *to = 0;
    return fits;
}

u16 first_visible_slot(u16 start, INP* f)
{
    const uchar* mask = f->slot_mask;
    const i32 length = mask ? i32(strnlen(reinterpret_cast<const char*>(mask), KEYENTRY_TEXT)) : 0;
    i32 i = std::max<i32>(start, 1);
    // Answers false outside the mask, so the search below ends one position behind it at the
    // latest.
    const auto hidden = [&](i32 position) {
        return position >= 1 && position <= length && (mask[position - 1] & SLOT_HIDDEN);
    };
    while (hidden(i) && (i == 1 || hidden(i - 1))) ++i;
    f->hidden_before = 0;
    // The position returned counts too if it is hidden. With 1 to 3 hidden, a start of 1 gives 4
    // and hidden_before 3.
    for (i32 position = 1; position <= i; ++position) f->hidden_before = u16(f->hidden_before + hidden(position));
    return u16(i);
}
