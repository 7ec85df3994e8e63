// The box of one line: its background, and the font and picture that its text goes by.
#include "canvas.h"
#include "ranges.h"

// The caret lies over the window's picture and needs no care while a field is typed into. It goes when its field is
// painted as one that is only shown: the cursor has left.
static void hide_caret(PWS* pws, const INP* f, const RECT& area)
{
    if (!gbl->caret_on || gbl->caretPWS != pws || !(f->options & PA_DISPLAY) || f->dc != pws->screenDC) return;
    const i32 x = pws->G_caret_x, y = pws->G_caret_y;
    // The caret is taken as reaching from x to x + 1 and y to y + 1; right and bottom of the area
    // lie just outside it. A caret that does not touch the box stays.
    if (x + 1 < area.left || x >= area.right || y + 1 < area.top || y >= area.bottom) return;
    gbl->caret_on_off = 0;
    gbl->change_caret = 1;
    change_caret();
}

static COLORREF lightened(COLORREF colour)
{
    COLORREF result = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        // Each channel grows by 15 percent and stops at 255, or it would spill into the next one:
        // 200 becomes 230, while 240 would be 276 and becomes 255. Black stays black.
        result |= std::min<u32>((colour >> shift & 255) * 115 / 100, 255) << shift;
    }
    return result;
}

static void fill_flat(PWS* pws, const INP* f, const Canvas& canvas, RECT area, const pcoord& box, HBRUSH brush)
{
    if (!box.left_margin) ++area.left;
    // The PAH_ flags are defined for the upper half of 64 bits, and options2 holds that half by
    // itself, hence the shift.
    const bool later_line = f->box_line > 1,
               barred = (f->options & PA_CONTROL) && (f->options2 & u32(PAH_SCROLL_BAR >> 32));
    if ((pws->G_2control & GC2_REPORT_VIEW) && box.d) {
        if (later_line || (f->options & PA_DISPLAY) || barred || (pws->G_lbuttondown && pws->G_scroll_repeat)) {
            if (later_line) --area.top;
        } else {  // a rule under the first line of a field that can be typed into
            want_brush(gbl->G_colors[4]);
            draw_line(1, i16(area.left), i16(area.bottom - 1), i16(area.right), i16(area.bottom - 1));
            // The rule is already drawn, so the fill must stop above it or it would be painted
            // over.
            --area.bottom;
        }
    }
    canvas.paint([&](HDC to, i32 dx, i32 dy) {
        // The offsets carry the area over to each surface. On the one underneath, the fill ends
        // earlier by the right margin and two dots.
        const RECT there{area.left + dx, area.top + dy,
                         area.right + dx - (to == canvas.under ? box.right_margin + 2 : 0), area.bottom + dy};
        // A failed fill is tried once more after a short pause, and then given up.
        if (FillRect(to, &there, brush)) return;
        pause_ms(1);
        FillRect(to, &there, brush);
    });
    if (pws->G_7control & GC7_INVALIDATE) {
        inval_rect(area.left, area.top, area.right - area.left, area.bottom - area.top);
    }
}

static void fill_framed(PWS* pws, const INP* f, const Canvas& canvas, RECT area)
{
    // A field that can be typed into, or one with this state bit, gets the top colour as its
    // frame; others get the bottom colour.
    const bool edged = !(f->options & PA_DISPLAY) || (f->state & 0x100);
    want_pen(edged ? f->rgb->rgb_top : f->rgb->rgb_bottom, 1);
    if (canvas.dc == pws->memDC) --area.top;
    canvas.paint([&](HDC to, i32 dx, i32 dy) {
        const auto draw = [&] {
            // Rectangle draws the outline with the selected pen and fills with the selected brush,
            // so this way of painting needs no brush handed in.
            return Rectangle(to, area.left + dx, area.top + dy, area.right + dx, area.bottom + dy);
        };
        if (draw()) return;
        pause_ms(1);
        draw();
    });
    if (pws->G_7control & GC7_INVALIDATE) {
        inval_rect(area.left, area.top, area.right - area.left, area.bottom - area.top);
    }
}

// Lists show where a column and the list itself end.
static void paint_edges(const PWS* pws, const INP* f, const RECT& area, const pcoord& box)
{
    const u64 lines_shown = 1ull << 33;
    if (!(f->options & PA_DISPLAY) || !(f->xyz->attr & lines_shown) || (pws->G_9control & GC9_LINES_AS_ARE)) return;
    const bool last = f->box_line == f->box_lines;
    // Without a right margin of 2 there is no place for a column line. Only the last line goes on
    // then, if the margin below leaves room for the closing line.
    if (box.right_margin < 2 && !(f->xyz->bottom_margin >= 2 && last)) return;
    want_brush(lightened(f->rgb->rgb_fill));
    const i16 right = i16(area.right - 1);
    if (last) draw_line(1, i16(area.left), i16(area.bottom - 1), right, i16(area.bottom - 1));
    // In a field of several lines with this state bit the side line stands one dot further right,
    // just outside the box.
    const i16 side = f->box_lines > 1 && (f->state & 0x80) ? i16(area.right) : right;
    draw_line(1, side, i16(area.top), side, i16(area.bottom));
}

// Paints the background of one line before its text. The caret goes first, then the fill, flat or
// framed, and then the list lines on top, since the fill would cover them.
void fill_field_box(PWS* pws, INP* f, pcoord* box, HBRUSH brush)
{
    const Canvas canvas(pws, f);
    const bool open = (pws->G_8control & GC8_HELP_UNPROTECTED) && pws->G_hlpmsgMMD;
    // Clipping is lifted so that the whole box is painted, and is set again at the end.
    if (open) canvas.each([](HDC to) { SelectClipRgn(to, 0); });

    RECT area{left_of(*box), top_of(*box), right_of(*box), bottom_of(*box)};
    if (area.right <= area.left) area.right = right_of(*box);
    hide_caret(pws, f, area);
    const bool long_text = (f->options & PA_CONTROL) && (f->options2 & u32(PAH_JOIN_LINES >> 32));
    if (long_text) ++area.left, --area.right;  // its lines stand in one frame
    // Equal top and bottom colours leave no frame to show, so the plain fill does.
    const bool flat = long_text || f->rgb->rgb_bottom == f->rgb->rgb_top || (pws->G_2control & GC2_FLAT) ||
                      (pws->G_7control & GC7_BAR_PAINT);
    if (flat)
        fill_flat(pws, f, canvas, area, *box, brush);
    else
        fill_framed(pws, f, canvas, area);
    // The fills change only their own copy of the area, so the edges go by the box as it was
    // before.
    paint_edges(pws, f, area, *box);
    if (open) clip_to(pws, f->dc, nullptr);
}

// ---- pictures

namespace
{

// Writes straight into the field's buffers. They lack their end marks and max_chars is stale until
// the destructor runs, so nothing may read them while a Compiler lives.
class Compiler  // of a picture: one byte a position in each of three buffers
{
public:
    explicit Compiler(INP* f) : f_(f) {}
    // More digits than the picture has: they stand in front, so that an amount is never cut. One more place stays
    // free for the digit or sign that may come.
    void make_room()
    {
        int first = 0, slots = 0;
        // Runs backwards so that first ends as the leftmost slot.
        for (int i = positions_ - 1; i >= 0; --i) {
            if (f_->slot_mask[i] & SLOT) ++slots, first = i;
        }
        const int length = len(f_->value);
        const bool stays = (f_->options & PA_FULL_ENDS) || f_->picture[1] == '$';
        // A value that just fills its slots asks for one place more, unless the picture is to stay
        // as it is. The upper bound keeps the buffers from overflowing.
        const int more = std::min(length - slots + !stays, KEYENTRY_TEXT - 2 - positions_);
        if (!slots || length < slots || more <= 0) return;
        const uchar digit = f_->slot_mask[first], shown = f_->template_[first];
        int in_group = 0;  // digits in front of the first comma, if that may be missing
        while (first + in_group < positions_ && f_->slot_mask[first + in_group] & SLOT) ++in_group;
        const int behind = first + in_group;
        // Groups are continued only if a soft comma follows the leading digits. With one digit
        // before the comma, six slots and a value of 8 digits, three digits are wanted: two
        // complete the group, then a comma and the third go in front, giving 0,000,000.00.
        const bool grouped = behind < positions_ && f_->slot_mask[behind] == SLOT_SOFT && f_->template_[behind] == ',';
        // Commas take places as well, so the room is checked again on each turn, with enough left
        // for a comma and a digit together.
        for (int added = 0; added < more && positions_ < KEYENTRY_TEXT - 3; ++added, ++in_group) {
            if (grouped && in_group == 3) {
                insert_at(first, SLOT_SOFT, ',');
                in_group = 0;
            }
            insert_at(first, digit, shown);
        }
    }
    ~Compiler()
    {
        // Ends all three buffers once the picture and any added places are in; add keeps room for
        // these marks.
        f_->slot_mask[positions_] = f_->template_[positions_] = f_->literals[literals_] = 0;
        f_->max_chars = u16(std::count_if(f_->slot_mask, f_->slot_mask + positions_, [](uchar m) { return m & SLOT; }));
    }
    void add(uchar mask, uchar shown)
    {
        // Whatever goes beyond the buffer is dropped, which also bounds the long run that '~' asks
        // for.
        if (positions_ >= KEYENTRY_TEXT - 2) return;
        f_->slot_mask[positions_] = mask;
        f_->template_[positions_++] = shown;
        // Everything that is not a slot, soft or fixed, is also collected in order as a literal.
        if (!(mask & SLOT)) f_->literals[literals_++] = shown;
    }

private:
    void insert_at(int place, uchar mask, uchar shown)
    {
        // Mask and template must move in step, as one index serves both. The count rises only
        // after both moves, because it gives their length.
        for (const auto& [buffer, value] : {std::pair{f_->slot_mask, mask}, {f_->template_, shown}}) {
            std::memmove(buffer + place + 1, buffer + place, size_t(positions_ - place));
            buffer[place] = value;
        }
        ++positions_;
    }

    INP* f_;
    int positions_ = 0, literals_ = 0;
};

}  // namespace

static void compile_picture(INP* f)
{
    // Both bits belong to the picture used before and would otherwise outlive it.
    f->state &= u16(~(ED_RIGHT | ED_FREE_TEXT));
    Compiler out(f);
    const uchar* p = f->picture;
    if (*p == '>') {
        f->state |= ED_RIGHT;
        ++p;
    }
    // A byte of 255 ends the picture just as 0 does.
    for (; *p && *p != 255; ++p) {
        switch (*p) {
            case '#':
                out.add(SLOT_DIGIT, '0');
                break;
            case '@':
                out.add(SLOT_LETTER, ' ');
                break;
            case '*':
                out.add(SLOT_ANY, 'X');
                break;
            case '~':
                // Open text is not aligned to the right, even behind '>', and so make_room is
                // skipped.
                f->state &= u16(~ED_RIGHT);
                for (int n = f->options & PA_DISPLAY ? 256 : 2048; n; --n) out.add(SLOT_ANY, ' ');
                break;
            case '\\':
            case '|':
                // A mark with nothing behind it is ignored. Otherwise the next character is taken
                // as it is, so \# shows a # and makes no slot.
                if (!p[1] || p[1] == 255) continue;
                out.add(*p == '|' ? SLOT_SOFT : 0x01, p[1]);
                ++p;
                break;
            default:
                out.add(0x01, *p);
        }
    }
    if (f->state & ED_RIGHT) out.make_room();
}

static bool is_free_text_picture(const PWS* pws, const INP* f)
{
    if (!f->measure_only && (pws->G_2control & GC2_LISTS_OFF)) return false;
    // A range such as a from-to entry does not fit the digit slots of a picture, so it is edited
    // as free text.
    if (f->value && is_range(f->value) && srhc(f->picture, '#')) return true;
    const ctext picture(f->picture);
    return !*picture || picture.line() == "~" || picture.line() == "~ ";
}

static void free_text(const PWS* pws, INP* f)
{
    int slots = 2048;
    if ((f->options & PA_DISPLAY) && !(pws->G_2control & GC2_REPORT_VIEW)) {
        // A field that is only shown gets slots for its text and no more, within limits: 30
        // characters give 100 slots, 5000 give 2048.
        slots = std::clamp(f->value ? len(f->value) : 0, 100, 2048);
    }
    f->state = u16((f->state & ~ED_RIGHT) | ED_FREE_TEXT);
    fill(f->slot_mask, slots, SLOT_ANY);
    // The mark may land at index 2048, so the mask needs one place beyond the largest count.
    f->slot_mask[slots] = 0;
    f->max_chars = u16(slots);
    *f->literals = 0;
    if (f->measure_only)
        cpn(f->value, f->template_, 2048);
    else
        *f->template_ = 0;
}

// Readies a field for painting or typing: font and its measures first, then the picture's buffers,
// then how far the text may run and where it starts.
void prepare_field(INP* f, PWS* pws)
{
    const bool handed_over = pws->G_mouse_to_keyentry || pws->G_arrow_to_keyentry;
    pcoord line{};
    get_display_xywd(64, f->xyz, f->box_lines, f->box_line, &line);
    // A field handed over by mouse or arrow keeps the font it has; it is chosen only if there is
    // none yet.
    if (!handed_over || !f->font_result) {
        // Margins larger than the line would go below zero and become a huge u16, so the depth
        // stops at 0.
        const i32 depth = f->measure_only ? 0 : std::max(line.d - 2 * line.bottom_margin - 2, 0);
        const u32 flags = f->options & PA_DISPLAY ? f->xyz->font_flags : f->xyz->font_flags_hi;
        f->font_result = i16(want_font(f->dc, f->rgb->rgb_text, f->xyz->font_no, flags, f->xyz->font_size, u16(depth)));
        TEXTMETRICA metrics{};
        // Reports on the font selected in the context, so it must follow want_font.
        GetTextMetricsA(f->dc, &metrics);
        f->char_width = i16(metrics.tmAveCharWidth);
        f->leading = i16(metrics.tmInternalLeading);
    }

    pws->l_filchr = f->fill_char ? f->fill_char : ' ';
    // The null test comes first, since the picture is searched by the function behind it.
    if (!f->picture || is_free_text_picture(pws, f))
        free_text(pws, f);
    else
        compile_picture(f);
    pws->l_lenkout = u16(f->value ? len(f->value) : 0);

    // Limits and scrolling stay as they were for a field that was handed over.
    if (handed_over) return;
    if (f->free_length && f->picture && srhc(f->picture, '~')) {
        f->text_limit = f->free_length;
        f->state &= u16(~ED_RIGHT);
        const bool left = (f->options & PA_DISPLAY) && !(pws->G_8control & GC8_EDITING);  // shown from its start again
        // Otherwise the text starts over only if the field has no cursor yet, and for the typed
        // field only when the prompt differs from the one it was scrolled for.
        if (left || (!f->cursor && (f != &pws->aux_inp || f->scrolled_prompt != i16(pws->G_prompt))))
            f->first_shown = 1;
        return;
    }
    if (!f->free_length || f->state & ED_RIGHT) f->first_shown = 1;  // a range that was begun there may have scrolled
    const bool is_typed = f == &pws->aux_inp && !(f->options & PA_DISPLAY);
    if (is_typed && !(f->state & ED_FREE_TEXT)) f->text_limit = line.w;  // that of the field before may be narrower
}
