// Lays out one line of a field: background, the display text made from picture and value, and its clip region. The
// markup interpreter then paints or measures it.
#include "canvas.h"
#include "print.h"

// Turns one line of a field into text that can be painted or measured. text_box works out the
// line's box and the clip region, then loops: fill the background, build f->display, mark markup
// as hidden, place a first cursor, drop comments and hand the text to markup_text. The display is
// either the value as it stands or the value merged slot by slot into the picture. Position i of
// the display belongs to slot_mask[i] until comments are dropped, so the order of these steps
// matters. Results travel in INP, in PWS and in the block that block_of returns.
static i32 count_slots(const INP* f)
{
    i32 slots = 0;
    // A zero byte ends the mask, so fixed characters of the picture need a nonzero mask byte too.
    for (const uchar* mask = f->slot_mask; *mask; ++mask) slots += (*mask & SLOT) != 0;
    return slots;
}

// ---- the display text

static void show_free_text(INP* f)
{
    *f->display = 0;
    if (!f->value) return;
    if (f->cursor && f->cursor < f->first_shown) f->first_shown = f->cursor;
    // first_shown counts from 1. With a value of 3 characters, 4 still points at the terminator
    // and shows nothing, while 5 would point behind it and goes back to 1.
    if (f->first_shown > len(f->value) + 1) f->first_shown = 1;
    cpn(f->value + f->first_shown - 1, f->display, 2048);
}

// Amounts in cents are stored without a point: "5" is shown as "0.05".
static void fill_decimals(PWS* pws, INP* f)
{
    // The position found counts from 1, so picture + point is already the first '#' behind the
    // point.
    const int point = srhs(f->picture, ".##");
    if (!point) return;
    f->decimals = 0;
    for (const uchar* p = f->picture + point; *p == '#'; ++p) ++f->decimals;
    // The sign is no digit: with two decimals "-5" has one digit and one missing, and becomes
    // "-05". The value itself is changed, so its buffer needs room for the added zeros.
    const int sign = *f->value == '-', digits = len(f->value) - sign, missing = f->decimals - digits;
    if (digits <= 0 || missing <= 0) return;
    std::memmove(f->value + sign + missing, f->value + sign, size_t(digits) + 1);
    fill(f->value + sign, missing, '0');
    // The digits moved right by the zeros put in front, and the cursor moves with them. The
    // positions are counted again because the value has become longer.
    if (f->cursor) f->cursor = u16(f->cursor + missing);
    count_positions(pws, f);
}

// Walks the mask: a slot takes the next character of the value, any other position takes the
// template's. Right-aligned numbers first use up their empty slots with the fill character. With
// six slots, a soft comma in the middle and the value "-123", two fills and '-' come first, then
// the comma's place turns into a third fill with the sign behind it, giving "-123" at the right
// edge.
static void show_picture(PWS* pws, INP* f)
{
    *f->display = 0;
    if ((f->state & ED_RIGHT) && !f->overlay && (!f->value || !*f->value)) return;  // no number, no point either
    i32 empty = 0;
    if ((f->state & ED_RIGHT) && !f->overlay) {
        fill_decimals(pws, f);
        // Six slots and four characters leave 2 empty in front. A value longer than its slots
        // gives 0, not a negative count, which would pass as true below.
        empty = std::max(count_slots(f) - len(f->value), 0);
    } else if (f->overlay) {
        // The overlay shows up to ten slots of '1' and reads no character of the value, so the
        // text does not depend on the amount.
        empty = 10;
        pws->l_filchr = '1';
    }
    // The start is held at the terminator when first_shown lies behind the end of the value.
    const uchar* value = f->value ? f->value + std::min<int>(f->first_shown - 1, len(f->value)) : ctext();
    uchar* to = f->display;
    for (i32 i = 0; f->slot_mask[i] && i < 2048; ++i) {
        uchar& mask = f->slot_mask[i];
        // A mark from an earlier pass may no longer fit the new text; hide_markup sets the marks
        // afresh.
        mask &= uchar(~SLOT_HIDDEN);
        if (mask & SLOT) {
            if (empty) {
                --empty;
                *to++ = pws->l_filchr;
                // The value is not advanced here, so its first character lands in the first slot
                // behind the fills.
                continue;
            }
            // A byte of 255 ends the value just as the terminator does. What the picture has
            // behind this slot is not shown either.
            if (f->overlay || !*value || *value == 255) break;
            const uchar c = *value++;
            *to++ = f->options & PA_SECRET ? (f->options & PA_STARS ? '*' : ' ') : c;
        } else if ((mask & SLOT_SOFT) && !(f->state & ED_RIGHT) && f->options & PA_DISPLAY && !f->overlay &&
                   (!*value || *value == 255)) {
            break;  // no separator behind a short postal code
        } else if ((mask & SLOT_SOFT) && empty) {
            *to++ = pws->l_filchr;
        } else if ((mask & SLOT_SOFT) && (f->state & ED_RIGHT) && to > f->display &&
                   (to[-1] == '-' || to[-1] == pws->l_filchr)) {
            // No separator in front of the first digit; a sign moves up to it.
            const uchar before = std::exchange(to[-1], pws->l_filchr);
            *to++ = before;
        } else {
            *to++ = f->template_[i];
        }
    }
    *to = 0;
    // An opening brace at the very end has nothing to enclose, and is cut off before the markup is
    // read.
    if (to > f->display && to[-1] == '{') to[-1] = 0;
}

// ---- markup in the display text

static bool draws_lines(std::string_view code)  // its drawing would change if further elements joined it
{
    // These are found anywhere in the code, not only as whole elements.
    for (const std::string_view part : {"hl", "ht", "vl", "vt", "bx", "bt", "b=", "w=", "l=", "v-", "bc", "hot"}) {
        if (code.find(part) != code.npos) return true;
    }
    // An 'l' counts only with a digit right behind it: "l3" does, "left" does not.
    for (size_t at = code.find('l'); at != code.npos; at = code.find('l', at + 1)) {
        if (at + 1 < code.size() && code[at + 1] >= '0' && code[at + 1] <= '9') return true;
    }
    return false;
}

// Marks the positions of the display that are markup. Of a "{{...}}" code everything is hidden; of
// a "{...}" group only the two braces are, and its contents are looked at in turn. A brace behind
// a backslash, or one that is never closed, stays visible.
static void hide_markup(INP* f)
{
    uchar *text = f->display, *mask = f->slot_mask;
    const i32 length = lenstr(text), masked = lenstr(mask);
    const auto set = [&](i32 i, bool hidden) {
        // The text can be longer than the mask; writing there would go past the mask's terminator.
        if (i >= masked) return;
        if (hidden)
            mask[i] |= SLOT_HIDDEN;
        else
            mask[i] &= uchar(~SLOT_HIDDEN);
    };
    // A view, not a copy: codes joined below are seen by the later searches. The joining keeps the
    // length, so the view stays valid.
    const std::string_view whole(reinterpret_cast<const char*>(text), size_t(length));
    // Closing positions of the open groups, innermost last.
    std::vector<i32> group_ends;
    for (i32 i = 0; i < length; ++i) {
        const bool escaped = i && text[i - 1] == '\\';
        if (!group_ends.empty() && group_ends.back() == i) {
            set(i, true);
            group_ends.pop_back();
        } else if (text[i] != '{' || escaped) {
            set(i, false);
        } else if (text[i + 1] == '{') {
            const size_t end = whole.find("}}", size_t(i));
            if (end == whole.npos) {
                set(i, false);
                continue;
            }
            // The second of the two closing braces: in "{{b}}" the pair is found at 3 and close is
            // 4.
            i32 close = i32(end) + 1;
            // Codes that touch are joined into one: "{{b}}{{i}}" becomes "{{b,   i}}". Four
            // characters replace four, so the positions behind still match the mask.
            while (text[close + 1] == '{' && text[close + 2] == '{' && whole.find("}}", size_t(close)) != whole.npos) {
                const std::string_view next = whole.substr(size_t(close) + 3, 2);
                // A code that draws is left on its own, except that one beginning with "dd" may
                // still join it.
                if (draws_lines(whole.substr(size_t(i), size_t(close - i))) && next != "dd") break;
                if (whole.find("}}", size_t(close)) - size_t(i) > 300) break;  // only so much of one code is read
                std::memcpy(text + close - 1, ",   ", 4);
                close = i32(whole.find("}}", size_t(close))) + 1;
            }
            while (i < close) set(i++, true);
            set(i, true);
        } else {
            // Nested braces are counted so that the group ends at its own brace, not at that of an
            // inner group.
            i32 depth = 1, end = i + 1;
            for (; end < length; ++end) {
                depth += text[end] == '{' ? 1 : text[end] == '}' ? -1 : 0;
                if (!depth) break;
            }
            set(i, end < length);
            if (end < length) group_ends.push_back(end);
        }
    }
}

static void drop_comments(uchar* text)
{
    // Each pass removes one comment, until none is left or one has no end; the latter stays in the
    // text.
    for (int open; (open = srhs(text, "[[")) != 0;) {
        // Counted from the opening brackets: in "a[[b]]c" open is 2 and close is 4, so close + 1 =
        // 5 characters go and "ac" remains.
        const int close = srhs(text + open - 1, "]]");
        if (!close) return;
        scrnch(text + open - 1, close + 1);
    }
}

// ---- cursor and scroll

static void first_cursor(INP* f)
{
    // A cursor of 0 means that none has been set yet; one that is set is kept.
    if (f->cursor) {
        f->state &= u16(~ED_PLACE_CURSOR);
        return;
    }
    const i32 shown = lenstr(f->display);
    if (f->state & ED_RIGHT) {
        // Fixed characters behind the last slot are stepped over. For "12.50 %" with two of them,
        // 7 + 1 - 2 puts the cursor at 6, right behind the last digit.
        i32 behind = 0;
        for (i32 i = lenstr(f->slot_mask); i && !(f->slot_mask[i - 1] & SLOT); --i) ++behind;
        f->cursor = u16(len(f->value) + 1);
        f->slot_cursor = u16(std::max(shown + 1 - behind, 1));
        f->state |= ED_PLACE_CURSOR;
        return;
    }
    // Fixed characters in front take no input: with one "(" before the first slot, slot_cursor is
    // 2 while the cursor in the value is 1.
    i32 before = 0;
    while (f->slot_mask[before] && !(f->slot_mask[before] & SLOT)) ++before;
    f->lit_before = u16(before);
    f->slot_cursor = u16(before + 1);
    f->cursor = 1;
}

// Plain text scrolls before it is painted, so that no half-way state is ever seen.
static void scroll_to_cursor(const PWS* pws, INP* f, const pcoord& line)
{
    if ((f->options & PA_DISPLAY) || f->text_limit <= 0 || !(f->state & ED_FREE_TEXT) || srhc(f->value, '{')) return;
    const i32 room = line.w - 10, cursor = std::clamp<i32>(f->cursor, 1, len(f->value) + 1);
    // Width of the text from first up to, but not including, the character at the cursor, in the
    // font selected into f->dc.
    const auto width = [&](i32 first) {
        SIZE size{};
        GetTextExtentPoint32A(f->dc, f->value + first - 1, cursor - first, &size);
        return size.cx;
    };
    // Starts from the present scroll position, so the text moves only as far as needed. A cursor
    // in front of it pulls it back.
    i32 first = std::clamp<i32>(f->first_shown, 1, cursor);
    while (first < cursor && width(first) >= room) ++first;
    if (first == cursor && cursor > 1) --first;  // what was typed last stays in view
    if (first != f->first_shown && f == &pws->aux_inp) f->scrolled_prompt = i16(first > 1 ? pws->G_prompt : 0);
    f->first_shown = u16(first);
}

// ---- clip region

static void clip_field(PWS* pws, INP* f, const pcoord& line)
{
    keyentry_static* own = block_of(pws);
    pws->is_clip_region = 0;
    // A limit of -1 stands for no limit, as set for the printer and the report view.
    const bool scrolls = f->text_limit && f->text_limit != -1;
    if (f->measure_only || own->wide_report || f->dc == pws->G_printerDC || !line.w) return;
    const bool caption = !f->max_chars;  // may be longer than its box
    if (!(f->state & ED_FREE_TEXT) && !scrolls && caption) {
        if (pws->G_hlpmsgMMD) clip_to(pws, f->dc, nullptr);  // under the message, not over it
        return;
    }
    // The members are top, left, right, bottom, which is not the order of RECT; hence the copy
    // into area below.
    auto& clip = own->field_clip;
    if (pws->clip_w) {
        clip = {pws->clip_y, pws->clip_x, pws->clip_x + pws->clip_w, pws->clip_y + pws->clip_d};
    } else {
        clip = {top_of(*f->xyz) + f->xyz->top_margin, left_of(line), right_of(line),
                bottom_of(*f->xyz) - f->xyz->bottom_margin};
        // Margins larger than the box would leave an empty or inverted region.
        if (clip.bottom <= clip.top) clip.bottom = clip.top + 100;
        if (f->box_lines > 1 && line.d) {  // a bar code is higher than a line, and the lines around it keep their texts
            clip.top = std::max(clip.top, top_of(line));
            clip.bottom = std::min(clip.bottom, bottom_of(line));
        }
    }
    const RECT area{clip.left, clip.top, clip.right, clip.bottom};
    clip_to(pws, f->dc, &area);
    pws->is_clip_region = 1;
}

// Widens the line to the left by the screen margin while its right edge stays, and puts the
// report's clip region in place of the field's. It must run before clip_field, which leaves the
// clipping alone once wide_report is set.
static void enter_report_view(PWS* pws, INP* f, pcoord& line)
{
    block_of(pws)->wide_report = 1;
    line.x = u16(line.x - pws->G_screen_margin);
    line.w = u16(line.w + pws->G_screen_margin);
    f->text_limit = -1;
    if (pws->G_7control & GC7_KEEP_REPORT_CLIP) return;
    if (pws->clip_region) DeleteObject(pws->clip_region);
    pws->clip_region = 0;
    set_clip_rgn_report();
    // Selecting a region copies it, so pws->clip_region stays ours to delete the next time.
    SelectClipRgn(f->dc, pws->clip_region);
    if (f->dc == pws->screenDC && pws->memDC) SelectClipRgn(pws->memDC, pws->clip_region);
    // The message is cut out after the region is selected, since selecting replaces the whole
    // clipping. The second context is null unless the field is painted on the screen.
    for (const HDC to : {f->dc, f->dc == pws->screenDC ? pws->memDC : HDC(0)}) {
        if (to && pws->G_hlpmsgMMD && pws->G_hlp_w && (to == pws->screenDC || to == pws->memDC)) {
            ExcludeClipRect(to, pws->G_hlp_x, pws->G_hlp_y, pws->G_hlp_x + pws->G_hlp_w, pws->G_hlp_y + pws->G_hlp_d);
        }
    }
}

// ---- selection with the mouse

static void follow_drag(PWS* pws, INP* f)
{
    const i32 top = std::max<i32>(pws->G_topline, 1);
    if (!pws->G_drag_prompt || !pws->G_lbuttondown || !(pws->G_3control & GC3_DRAGGING)) return;
    if (pws->G_fldlin - top + 1 != f->box_line || f->measure_only) return;
    const i16 line = i16(std::max<u16>(pws->G_fldlin, 1)), place = i16(f->slot_cursor);
    // No start column means that the selection has no anchor yet; the first place found becomes
    // it, and later calls move only the other end.
    if (!pws->G_drag_x1) {
        if (!place) return;
        pws->G_drag_x1 = place;
        pws->G_drag_line1 = line;
    }
    pws->G_drag_line2 = line;
    pws->G_drag_x2 = place;
    if (!f->sel_first_line) f->sel_first_line = f->sel_last_line = u16(pws->G_drag_line1);
}

// ---- the whole line

static void make_display(PWS* pws, INP* f, const pcoord& line, uchar& kept_fill)
{
    if (f->measure_only) {
        cpn(f->template_, f->display, 2048);
        return;
    }
    // An empty value has nothing to scroll, and a report is laid out from its first character.
    if (!f->value || !*f->value || block_of(pws)->wide_report) f->first_shown = 1;
    if (!*f->slot_mask) prepare_field(f, pws);
    i32 last = lenstr(f->slot_mask);
    while (last && !(f->slot_mask[last - 1] & SLOT)) --last;
    // 0xFFFF asks for the end of the text and is resolved in text_box once the display is known.
    // Any other cursor goes no further than right behind the last slot.
    if (f->cursor != 0xFFFF) f->cursor = std::min<u16>(f->cursor, u16(last + 1));
    f->first_shown = std::max<u16>(f->first_shown, 1);
    // options2 holds the upper 32 bits of the option set, so the constant is shifted down.
    if ((f->options2 & u32(PAH_FIGURE >> 32)) && (pws->G_3control & GC3_HIDE_FIGURES)) {
        f->overlay = 1;
        f->options |= PA_DISPLAY | PA_CONTRAST;
        kept_fill = pws->l_filchr;
    }
    // Secret and covered texts take the other branch even when free, because only show_picture
    // replaces their characters.
    if ((f->state & ED_FREE_TEXT) && !(f->options & PA_SECRET) && !f->overlay) {
        scroll_to_cursor(pws, f, line);
        show_free_text(f);
    } else {
        show_picture(pws, f);
    }
}

// With measure_only or locate_only set, the same steps run without filling the background, and
// GC2_MEASURING stands until the end.
void text_box(PWS* pws, INP* f)
{
    const DrawingLock lock(pws);
    keyentry_static* own = block_of(pws);
    const bool tiny = f->xyz->w <= 3 || f->xyz->d <= 3;
    if ((!f->picture || !*f->picture) && tiny && !f->measure_only) {
        f->locate_only = 0;
        return;
    }
    if (pws->G_lbuttondown && pws->drag_prompt) f->cursor = pws->aux_inp.slot_cursor;
    count_positions(pws, f);
    f->overlay = 0;
    // While the mouse is dragged within the line that has the caret, only the place is looked up
    // and nothing is painted.
    if ((pws->G_2control & GC2_PRESS_SAME) && pws->G_lbuttondown && pws->l_keyhit == MOUSE_MOVE &&
        own->caret_prompt == i16(pws->G_prompt) && own->caret_line == i16(pws->G_fldlin)) {
        f->state &= u16(~ED_PLACE_CURSOR);
        f->locate_only = 1;
    }
    if (f->text_limit > 0 && f->text_limit <= f->char_width) f->text_limit = f->char_width + 1;
    if (!(pws->G_9control & GC9_LINES_AS_ARE)) {
        if (!f->box_line) f->box_line = 1;
        // The member is unsigned, so a negative line shows up as a large number: 0xFFFD is -3 and
        // becomes 3.
        if (i16(f->box_line) < 0) f->box_line = u16(-i16(f->box_line));
    }
    if (!f->box_lines) f->box_lines = 1;

    pcoord line{};
    get_display_xywd(64, f->xyz, f->box_lines, f->box_line, &line);
    const bool silent = f->measure_only || f->locate_only;
    HBRUSH brush = 0;
    if (silent)
        pws->G_2control |= GC2_MEASURING;
    else
        brush = want_brush(f->rgb->rgb_bottom);
    // Cleared for each line before enter_report_view may set it; clip_field and make_display read
    // it afterwards.
    own->wide_report = 0;
    if (!silent) {
        if ((pws->G_2control & GC2_REPORT_VIEW) && f->dc != pws->G_printerDC && is_report_prompt(pws))
            enter_report_view(pws, f, line);
        else if (f->dc == pws->G_printerDC)
            f->text_limit = -1;
    }
    // A field with a list has an arrow at its end while it is typed into.
    if (f == &pws->aux_inp && !(f->options & PA_DISPLAY)) line.w -= std::min(line.w, pws->G_keyentry_button_width);
    const i16 top = i16(top_of(line) - 1);
    // The subtractions above can wrap below zero: 0xFFFE reads as -2 and would otherwise be a huge
    // width.
    if (i16(line.w) < 0) line.w = 0;
    if (i16(line.d) < 0) line.d = 0;
    const bool paper = f->dc && f->dc == pws->G_printerDC;
    if (paper && !line.w) {  // centred and right-aligned texts need an edge: that of the printable area
        // The physical width includes the unprintable margin, taken off once for each side: 5000
        // with an offset of 100 leaves 4800. The clamp keeps the width positive when read as i16.
        const i32 edge = GetDeviceCaps(f->dc, PHYSICALWIDTH) - 2 * GetDeviceCaps(f->dc, PHYSICALOFFSETX);
        line.w = u16(std::clamp(edge - left_of(line), 0, 0x7FFF));
    }
    own->print_box = {left_of(line), top, line.w, line.d};
    clip_field(pws, f, line);

    uchar kept_fill = 0;
    for (int tries = 0; tries < 100; ++tries) {  // again when the caret made the text scroll
        // Filled on every try, or the text of the try before would show through.
        if (!(pws->G_2control & GC2_OVER_BOX) && !silent && !paper) fill_field_box(pws, f, &line, brush);
        make_display(pws, f, line, kept_fill);
        if (!own->raw_markup && srhc(f->display, '{')) hide_markup(f);
        // Must come before the comments are dropped, as it matches the display with the mask by
        // position.
        first_cursor(f);
        drop_comments(f->display);
        const i32 shown = lenstr(f->display);
        pws->l_lenkout = u16(std::max(shown - f->lit_before, 0));
        if (f->cursor == 0xFFFF) f->cursor = u16(shown);
        if (!(pws->G_2control & GC2_REPORT_VIEW) || f->first_shown < 2) {
            markup_text(pws, f, f->display, u16(line.x + line.w), top, &line);
        }
        if (!(f->state & ED_SCROLLED)) break;
        f->state &= u16(~ED_SCROLLED);
    }
    // Holds for one call only; the next one paints again unless it is asked anew.
    f->locate_only = 0;
    if (kept_fill) {
        f->overlay = 0;
        pws->l_filchr = kept_fill;
    }
    follow_drag(pws, f);
    if (!silent) clip_to(pws, f->dc, nullptr);
    pws->G_2control &= ~GC2_MEASURING;
}
