// Outlines of what the pointer rests on, the touch line around the current value, and the lines between rows.
#include "painting.h"

namespace
{
constexpr u32 LIT_TOP = 0x20000, LIT_BOTTOM = 0x40000, LIT_LEFT = 0x80000, LIT_RIGHT = 0x100000;

struct Lines {
    u32 colour = 0;
    void take(COLORREF c)
    {
        colour = c;
        want_brush(c);
    }
    void operator()(i32 x1, i32 y1, i32 x2, i32 y2) const { draw_line(1, i16(x1), i16(y1), i16(x2), i16(y2)); }
};

struct Inner {  // beside the box's own line, or beside the button in a wide margin
    i32 left, top, right, bottom;
    explicit Inner(const pcoord& b)
        : left(b.x + inset(b.left_margin)),
          top(b.y + inset(b.top_margin)),
          right(b.x + b.w - inset(b.right_margin) - 1),
          bottom(b.y + b.d - inset(b.bottom_margin) - 1)
    {
    }
    static i32 inset(i32 margin) { return margin < 10 ? std::min(margin, 1) : margin; }
};
}  // namespace

// What the enlarged prompt covers of a box of its own group; false = all of it.
static bool beside_enlarged(const PWS* pws, u16 prompt, u16& x, u16& w)
{
    const prompt_c *big = record_of(pws, pws->big_prompt), *p = record_of(pws, prompt);
    if (!big || big == p || !p || !big->group || big->group != p->group) return true;
    const i32 from = big->value_box.x, to = from + big->value_box.w, end = x + w;
    if (x >= from && end <= to) return false;
    if (x < from && end > from) {
        w = u16(from - x);
    } else if (x >= from && x < to && end > to) {
        w = u16(end - to);
        x = u16(to);
    }
    return true;
}

static void relight_current(PWS* pws, u16 left)
{
    const prompt_c *current = record_of(pws, pws->G_prompt), *p = record_of(pws, left);
    const bool other = current && left != pws->G_prompt && (!current->group || !p || current->group != p->group);
    if (other && !(current->action & (PA_DISPLAY | PA_VANISHED))) prompt_mouse_turnon(8, pws->G_prompt);
    if (pws->G_menu_hilite) prompt_mouse_turnon(8, pws->G_menu_hilite);
}

// ---- push buttons: nothing is saved, their border is painted over in its normal colours

static void button_border(PWS* pws, u16 flg, u16 handle)
{
    button_c* b = handle < 1040 ? pws->buttons[handle - 1000] : nullptr;
    if (!b) return;
    const bool lit = flg & 0x1;
    if (b->btn_flags & BTN_DIRECTORY) {
        if (!(b->btn_flags & BTN_LIST) || b->btn_level != pws->level) return;
        pcolor* high = flg & 0x2 ? &gbl->G_mskrev : lit ? &pws->G_mskp : &pws->G_mskd;
        move_dir_line(&b->box, high, &pws->G_mskd, pws->mouse_button_row);
        b->btn_row = uchar(pws->mouse_button_row);
        return;
    }
    const i32 x = b->box.x, y = b->box.y, w = b->box.w, d = b->box.d;
    if (!w || !d || (pws->G_2control & GC2_NO_FRAMES)) return;
    const pcolor& c = lit ? pws->G_patp : pws->G_patd;
    const u32 A = low(b->box.attr_hi);
    Lines line;
    if (A & u32(BOX_BUTTON)) {
        line.take(lit ? c.rgb_top30 : c.rgb_bottom30);
        line(x, y + d - 2, x, y);
        line(x + 1, y, x + w - 1, y);
        line(x + w - 1, y + 1, x + w - 1, y + d - 1);
        line(x + w - 2, y + d - 1, x, y + d - 1);
    } else {
        const auto normal = [&](u32 light, u32 dark) -> const COLORREF* {
            return lit ? nullptr : A & light ? &c.rgb_top40 : A & dark ? &c.rgb_bottom40 : nullptr;
        };
        const COLORREF* left = A & LIT_LEFT ? &c.rgb_top30 : normal(0x880, 0x8000);
        const COLORREF* top = A & LIT_TOP ? &c.rgb_top30 : normal(0x220, 0x2000);
        const COLORREF* right = A & LIT_RIGHT ? &c.rgb_top30 : normal(0x10000, 0x1100);
        const COLORREF* bottom = A & LIT_BOTTOM ? &c.rgb_top30 : normal(0x4000, 0x440);
        if (left) line.take(*left), line(x, y + d - 1, x, y - 1 + (top != nullptr));
        if (top) line.take(*top), line(x, y, x + w - (right != nullptr), y);
        if (right) line.take(*right), line(x + w - 1, y, x + w - 1, y + d - (bottom != nullptr));
        if (bottom) line.take(*bottom), line(x + w - 1, y + d - 1, x - 1 + (left != nullptr), y + d - 1);
    }
    if (!(b->btn_flags & BTN_LIST) || (pws->G_2control & GC2_LABEL_PAINT)) return;
    line.take(c.rgb_top);
    line(x + 4, y + 4, x + w - 5, y + 4);
    line(x + w - 5, y + 4, x + w - 5, y + d - 5);
    line(x + w - 5, y + d - 5, x + 4, y + d - 5);
    line(x + 4, y + d - 5, x + 4, y + 4);
}

// ---- prompts: the pixels under the border are kept and put back

static void give_strips_back(MMD** strips)
{
    for (u16 i = 0; i < 4; ++i)
        if (strips[i]) pshpop(13, std::exchange(strips[i], nullptr), 0, 0, 0, 0);
}

static void light_box(const pcoord& box, const pcolor& c, MMD** strips, bool first, bool last, bool plain)
{
    const u32 A = low(box.attr_hi);
    const bool top = A & LIT_TOP, bottom = A & LIT_BOTTOM, left = (A & LIT_LEFT) && first,
               right = (A & LIT_RIGHT) && last;
    const i32 x = box.x, y = box.y, w = box.w, d = box.d;
    const auto save = [&](u16 i, i32 sy, i32 sx, i32 sw, i32 sd) {
        if (strips[i]) pshpop(17, strips[i], 0, 0, 0, 0);
        strips[i] = pshpop(0, nullptr, sy, sx, sw, sd);
    };
    if (left) save(0, y - 1, x, 1, d + 2);
    if (top) save(1, y, x, w + 2, 1);
    if (right) save(2, y - 1, x + w - 1, 1, d + 2);
    if (bottom) save(3, y + d - 1, x, w, 1);
    Lines line;
    line.take(c.rgb_top30);
    if (left) line(x, y + d - 1, x, y - 1 + top);
    if (top) line(x, y, x + w - right, y);
    if (right) line(x + w - 1, y, x + w - 1, y + d);
    if (bottom) line(x + w - right, y + d - 1, x, y + d - 1);
    if (plain || !(top || bottom) || (A & 0x4008000) != 0x4008000) return;
    line.take(c.rgb_bottom30);
    line(x + 1, y + d - ((A & 0x4000) != 0), x + 1, y + ((A & 0x2000) != 0));
}

static bool can_be_lit(const prompt_c* p)
{
    return p && !is_hidden(p) && !(p->action & PA_LIST_ROW) && !is_bar(p->action);
}

// The prompts that are outlined as one block; false = none.
static bool block_of(const PWS* pws, u16 prompt, u16& first, u16& last)
{
    const u16 group = pws->pmtrec[prompt]->group;
    first = last = prompt;
    if (!group) return true;
    while (record_of(pws, last + 1u) && last < pws->maxprompt && pws->pmtrec[last + 1]->group == group) ++last;
    for (first = group; first <= last && !can_be_lit(record_of(pws, first));) ++first;
    if (first > last) return false;
    while (last > first && !can_be_lit(record_of(pws, last))) --last;
    return true;
}

// The field editor frames the current cell of a list, and a text has its outer frame: lines inside would be too many.
// In the low fields of a small window they would wipe out what hangs down from the letters.
static bool is_quiet(const prompt_c& p)
{
    constexpr i32 room_for_two_frames = 18;
    return p.lines > 1 || p.value_box.d < room_for_two_frames;
}

static void touch_line(PWS* pws, u16 flg, u16 prompt, const pcolor& c)
{
    const prompt_c& p = *pws->pmtrec[prompt];
    pcoord box = p.value_box;
    if (!box.w || !box.d || is_quiet(p) || (pws->G_2control & GC2_LABEL_PAINT) ||
        !beside_enlarged(pws, prompt, box.x, box.w))
        return;
    const bool on = flg & 0x8, framed = high(box.attr) & 0x2, chosen = flg & 0x2000;
    const Inner in(box);
    // Blue belongs to the cursor's place; what the pointer only rests on gets a second grey line.
    const COLORREF colour = on && prompt != pws->G_prompt ? pws->G_mskd.rgb_bottom40 : c.rgb_top;
    Lines line;
    line.take((framed || chosen) && !on ? c.rgb_mask : colour);
    line(in.left, in.top, in.right, in.top);
    line(in.left, in.bottom, in.left, in.top);
    line(in.right, in.top, in.right, in.bottom + 1);
    const bool here = on && (prompt == pws->G_prompt || prompt == pws->G_mouse_touching);
    i32 right = in.right;
    if ((!framed && (flg & 0x2008) != 0x2008) || here) {
        line.take(chosen && !(flg & 0x9) ? c.rgb_mask : colour);
    } else {
        line.take(lighter(c.rgb_fill));
        if (p.action & PAH_FRAME_OUT) ++right;
    }
    line(right, in.top, right, in.bottom + 1);
    line(in.right, in.bottom, in.left, in.bottom);
}

void prompt_mouse_turnon(u16 flg, u16 pmtno)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    const bool on = flg & 0x8;
    const prompt_c* p = record_of(pws, pmtno);
    if (!pmtno || (pmtno < 1000 && !p)) return;
    u32 H = 0, W = 0;
    if (p) {
        const bool lit = on || pmtno == pws->G_prompt;
        const u64 label = lit ? p->label_box.attr_hi : p->label_box.attr;
        H = high(label);
        W = low(label) | low(lit ? p->value_box.attr_hi : p->value_box.attr);
    }
    if (((pws->G_2control & GC2_FLAT) && !(H & high(BOXH_TOOLBAR))) || (W & u32(BOX_NO_HOVER))) return;
    if (p && (is_hidden(p) || ((p->action & PA_DISPLAY) && !(flg & 0x4)))) return;
    pws->G_10control |= GC10_INPUT_SEEN;

    if (!p) {
        button_border(pws, flg, pmtno);
    } else if (p->level == pws->level) {
        u16 first, last;
        if (!block_of(pws, pmtno, first, last)) return;
        const bool framed = !(pws->G_2control & GC2_NO_FRAMES);
        for (u16 i = first; framed && i <= last; ++i) {
            prompt_c* m = record_of(pws, i);
            if (!m || is_hidden(m)) continue;
            const bool tool = high(m->label_box.attr_hi) & high(BOXH_TOOLBAR);
            for (u16 part = 0; part < 2; ++part) {
                const pcoord& box = part ? m->value_box : m->label_box;
                MMD** strips = m->saved_images + 4 * part;
                if (!box.w || !box.d) continue;
                if (on)
                    light_box(box,
                              part   ? pws->G_mskp
                              : tool ? gbl->G_toolbar_pmt
                                     : pws->G_patp,
                              strips, i == first, i == last, flg & 0x1);
                else
                    give_strips_back(strips);
            }
        }
        if (framed) pws->border_lit = (flg & 0x3) != 0;
        touch_line(pws, flg, pmtno, on && framed ? pws->G_mskp : pws->G_mskd);
    }
    if (!(flg & 0xA)) relight_current(pws, pmtno);
}

// ---- frames of values and of single lines

// Rules or grooves between the lines of one value.
static void part_lines(const PWS* pws, Lines& line, u32 attributes, const pcolor& rgb, const pcoord& first, i32 lines)
{
    const bool single = attributes & u32(BOX_GAP_1), sunken = attributes & 0x1000000;
    if (!single && !(attributes & u32(BOX_GAP_2))) return;
    const i32 left = first.x, right = first.x + first.w - 1;
    for (i32 i = 1; i < lines; ++i) {
        const i32 y = first.y + i * first.d + (i - 1) * first.top_margin;
        line.take(single ? pws->G_mskd.rgb_separator : sunken ? rgb.rgb_bottom40 : rgb.rgb_top40);
        line(left, y, right, y);
        if (single) continue;
        line.take(sunken ? rgb.rgb_top40 : rgb.rgb_bottom40);
        line(left, y + 1, right, y + 1);
    }
}

void hot_spot_onoff(u16 flag, pcoord* xyz, pcolor* rgb, u16 pmt, u16 line_number, u16 last)
{
    PWS* pws = krt_pws();
    prompt_c* p = record_of(pws, pmt);
    if (!p || pmt > pws->maxprompt || (pws->G_2control & GC2_YESNO_SHOWN) || xyz->w < 4 || xyz->d < 4 ||
        (pws->G_3control & GC3_NO_HOT_FRAMES))
        return;
    DrawingLock drawing(pws);
    const u32 A = low(flag & 0x818 ? xyz->attr_hi : xyz->attr);
    const bool plain = (pws->G_2control & (GC2_LABEL_PAINT | GC2_FLAT)) || (A & u32(BOX_NO_HOVER)) || !pws->G_fldlin;
    const bool quiet = is_quiet(*p);
    const bool of_line = flag & 0x40, touch = flag & 0x2000, removed = i16(line_number) < 0;
    const i32 k = std::min<i32>(std::abs(i16(line_number)), p->lines);
    const i32 n = last == 0xFFFF ? 0 : last ? last : p->lines;
    const bool shown_set = rgb == &pws->G_mskd, lit_set = !shown_set && rgb->rgb_top == pws->G_mskp.rgb_top;

    pcoord box = *xyz, row{};
    get_display_xywd(0, xyz, u16(n), of_line && k ? u16(k) : u16(1), &row);
    if (!(flag & 0x20)) {
        if (!beside_enlarged(pws, pmt, box.x, box.w)) return;
        if (!beside_enlarged(pws, pmt, row.x, row.w)) return;
    }
    const Inner in(box);
    const i32 bx = row.x, by = row.y, bw = row.w, bd = row.d;
    Lines line;
    const auto separators = [&] {
        if (k != 1) line(bx + 1, by, bx + bw - 2, by);
        if (k != n) line(bx + 1, by + bd - 1, bx + bw - 2, by + bd - 1);
    };
    const auto whole_frame = [&](COLORREF colour) {
        line.take(colour);
        line(in.left, in.top, in.right, in.top);
        line(in.left, in.bottom, in.left, in.top);
        line(in.right, in.bottom, in.left, in.bottom);
        if (((high(xyz->attr) & 0x2) || touch) && !lit_set) line.take(lighter(colour));
        line(in.right, in.top, in.right, in.bottom + 1);
        if (!(flag & 0x8)) line(in.right, in.bottom, in.left, in.bottom);
    };

    if (!plain && touch && !quiet) {
        const COLORREF colour = shown_set ? rgb->rgb_mask : rgb->rgb_top;
        line.take(colour);
        if (!of_line) {
            line(in.left, in.top, in.right, in.top);
            line(in.left, in.bottom, in.left, in.top);
            line(in.right, in.top, in.right, in.bottom);
            if (k && n >= 2) {
                line.take(rgb->rgb_mask);
                separators();
            }
            return whole_frame(colour);
        }
        if (!removed) {
            if (n >= 2) {
                separators();
                return whole_frame(colour);
            }
            line(bx + 1, by, bx + bw - 3, by);
            line(bx + 1, by + bd - 1, bx + bw - 3, by + bd - 1);
        }
    }
    if (touch && !of_line) part_lines(pws, line, A, *rgb, row, n);
    if (plain || quiet || (rgb->rgb_top == rgb->rgb_bottom && rgb->rgb_top != gbl->G_colors[4])) return;

    const bool display_only = p->action & PA_DISPLAY;
    const COLORREF colour = display_only ? (rgb->rgb_mask20 ? rgb->rgb_mask20 : rgb->rgb_top)
                            : lit_set    ? rgb->rgb_top
                                         : rgb->rgb_bottom;
    if (!of_line) return whole_frame(colour);
    line.take(colour);
    line(bx, by, bx + bw - 1, by);
    line(bx + bw - 1, by + bd - 1, bx, by + bd - 1);
    line(bx, by + bd - 1, bx, by);
    if (p->lines > 1 && !lit_set && !display_only) line.take(lighter(colour));
    const prompt_c* current = record_of(pws, pws->G_prompt ? pws->G_prompt : pmt);
    const bool outside = !p->group || !current || current->group != p->group;
    const i32 right = bx + bw - 1 + outside;
    line(right, by, right, by + bd);
}
