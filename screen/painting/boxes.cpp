// One box of a screen: caption, value, line of a value, push button, list-box button or part of a scroll bar.
// Its attribute word says which background, edges and frames it has; texts of prompts come later, from the
// field editor.
#include "painting.h"

namespace
{

class BoxPainter
{
public:
    BoxPainter(PWS* pws, u32 flags, pcoord* box, pcolor* colours, u16 prompt, u16 line)
        : pws(pws), flags(flags), box(box), prompt(prompt && prompt <= 999 ? prompt : 1), line(line)
    {
        record = record_of(pws, this->prompt);
        action = record ? record->action : 0;
        lines = record ? record->lines : 1;
        lit = flags & DP_ANY_LIT;
        pws->l_hilite = lit;
        L = low(lit ? box->attr_hi : box->attr);
        H = high(lit ? box->attr_hi : box->attr);
        bar = is_bar(action) || pws->painting_arrows;
        button = !bar && (L & u32(BOX_BUTTON));
        toolbar = !bar && !button && (H & high(BOXH_TOOLBAR));
        under_pointer = toolbar && u16(is_hot_spot(nullptr)) == prompt;
        set = bar                        ? gbl->G_scrollbar_disp
              : button                   ? gbl->G_button_disp
              : toolbar && under_pointer ? gbl->G_toolbar_pmt
              : toolbar                  ? gbl->G_toolbar_disp
                                         : *colours;
        if (bar) this->flags &= ~DP_WHOLE;
        arrow_box = pws->painting_arrows;
        pressed = (flags & DP_LIT) && (button || arrow_box);
    }

    void paint(const uchar* text)
    {
        if (!box->w || !box->d) return;
        const bool thumb = is_coupled(action) && !pws->painting_arrows && !(flags & DP_LABEL);
        if (thumb && shows_all_lines(pws, prompt)) return;
        const bool invisible = (L & 0x1 && L & u32(BOX_NO_HOVER)) || (H & 0x1);
        if (invisible && !(H & high(BOXH_TOOLBAR)) && !(flags & DP_GRADIENTS)) return;
        place();
        if (pws->G_3control & GC3_LBX_ONLY) {
            if (action & PA_LISTBOX) list_buttons();
            return;
        }
        if (!(flags & DP_LINE)) background();
        if (!(H & 0x1)) {
            if (L & u32(BOX_BUTTON)) button_frame();
            if (!(is_bar(action) && (flags & DP_LABEL))) frame_lines();
            if (is_bar(action) && !(pws->G_3control & GC3_BAR_PARTS)) bar_arrows();
            if (pws->push_button_down && !is_bar(action)) sunken();
            if (action & PA_LISTBOX && !(flags & DP_LABEL)) list_buttons();
            touch_frame();
            if (*text) words(text);
        }
        if (pressed) pws->push_button_down = 0;
    }

private:
    PWS* pws;
    u32 flags;
    pcoord* box;
    u16 prompt, line;
    prompt_c* record;
    u64 action;
    u16 lines;
    u32 L, H;
    bool lit, bar, button, toolbar, under_pointer, arrow_box, pressed;
    pcolor set;
    pcoord line_box{};
    i32 x = 0, y = 0, w = 0, d = 0, top = 0, bottom = 0, left = 0, right = 0;

    void fill(i32 fx, i32 fy, i32 fw, i32 fd, u32 brush_colour)
    {
        if (fw <= 0 || fd <= 0) return;
        const HBRUSH brush = want_brush(brush_colour);
        const RECT area{fx, fy, fx + fw, fy + fd};
        if (FillRect(pws->hDC, &area, brush)) return;
        get_new_dc(pws);
        FillRect(pws->hDC, &area, brush);
    }

    void wash(i32 fx, i32 fy, i32 fw, i32 fd)
    {
        if (pws->wash_color && fw > 0 && fd > 0)
            draw_line_transparent(i16(fd), i16(fx), i16(fy), i16(fx + fw), i16(fy), i16(pws->wash_trans),
                                  pws->wash_color);
    }

    void place()
    {
        x = box->x, y = box->y, w = box->w, d = box->d;
        top = box->top_margin, bottom = box->bottom_margin, left = box->left_margin, right = box->right_margin;
        if (!(pws->G_3control & GC3_LBX_ONLY)) {
            const u16 count = prompt == 1 && pws->vscroll ? pws->vscroll : lines;
            get_display_xywd(0, box, count, flags & DP_LINE ? line : 1, &line_box);
        }
        if (pws->G_7control & GC7_INVALIDATE) inval_rect(x, y, w, d);
        if ((L & u32(BOX_BUTTON)) && (L & u32(BOX_DEEP))) {
            ++bottom, ++right;
            if (pressed) left += left > 1, top += top > 1;
        }
    }

    i32 inner_x() const { return x + left; }
    i32 inner_y() const { return y + top; }
    i32 inner_w() const { return w - left - right; }
    i32 inner_d() const { return d - top - bottom; }

    const pcolor& gradient() const
    {
        if (flags & DP_BASE) return gbl->G_base_patd;
        if (flags & DP_VENEER) return gbl->G_veneer_patd;
        if (bar) return gbl->G_scrollbar_disp;
        if (button) return gbl->G_button_disp;
        return lit ? gbl->G_patp : gbl->G_patd;
    }

    void background()
    {
        const bool shaded = ((H & high(BOXH_GRADIENT)) && !under_pointer) || (flags & DP_GRADIENTS);
        if (shaded && !(gbl->nosplash & 0x2)) {
            const pcolor& c = gradient();
            const auto corner = [](i32 cx, i32 cy, COLORREF rgb) {
                return TRIVERTEX{cx, cy, u16((rgb & 0xff) << 8), u16(rgb & 0xff00), u16(rgb >> 8 & 0xff00), 0};
            };
            const TRIVERTEX ends[2] = {corner(x, y, pressed ? c.rgb_bottom : c.rgb_top),
                                       corner(x + w, y + d, pressed ? c.rgb_top : c.rgb_bottom)};
            const GRADIENT_RECT whole{0, 1};
            if (!GradientFill(pws->hDC, ends, 2, &whole, 1, 1)) {
                get_new_dc(pws);
                GradientFill(pws->hDC, ends, 2, &whole, 1, 1);
            }
            wash(x, y, w, d);
            if (flags & DP_FIELD) fill(inner_x(), inner_y(), inner_w(), inner_d(), set.rgb_bottom);
            return;
        }
        u32 brush = set.rgb_fill;
        if (bar) brush = u32(-i32(set.rgb_fill ? set.rgb_fill : 0x010101));
        if (set.rgb_bottom != set.rgb_fill || (flags & DP_WHOLE) || (H & high(BOXH_BANNER)))
            field_background(brush);
        else
            fill_and_wash(brush, H & 0x1 && (L || H != 1));
    }

    void fill_and_wash(u32 brush, i32 inset)
    {
        fill(x + inset, y + inset, w - 2 * inset, d - 2 * inset, brush);
        wash(x + inset, y + inset, w - 2 * inset, d - 2 * inset);
    }

    void field_background(u32 brush)
    {
        if (H & high(BOXH_BANNER)) {
            COLORREF strip = 0;
            for (u32 shift : {0u, 8u, 16u}) {
                const u32 c = set.rgb_fill >> shift & 0xff;
                strip |= (c < 2 ? 0 : c * 24 / 32) << shift;
            }
            fill(x, y, w, top, strip);
            fill(x, y + top, w, d - top, brush);
        } else if (is_bar(action)) {
            const i32 start = is_horizontal(action) ? left : top, end = is_horizontal(action) ? right : bottom;
            is_horizontal(action) ? fill(x + start, y, w - start - end, d, brush)
                                  : fill(x, y + start, w, d - start - end, brush);
            return;
        } else if (const bool caption = (flags & DP_WHOLE) && (flags & DP_LABEL);
                   caption || (flags & DP_FIELD_COLOUR)) {
            fill(x, y, w, d, caption ? brush : set.rgb_bottom);
            wash(x, y, w, d);
            return;
        } else if (!(H & high(BOXH_TOOLBAR))) {
            const i32 strips[4][4] = {{x, y, w, top},
                                      {x, y + top, left, inner_d()},
                                      {x + w - right, y + top, right, inner_d()},
                                      {x, y + d - bottom, w, bottom}};
            for (const auto& s : strips) {
                fill(s[0], s[1], s[2], s[3], brush);
                wash(s[0], s[1], s[2], s[3]);
            }
        }
        // In a list the lines that are already there stay; the field editor fills its own.
        if (!(flags & DP_WHOLE) || lines < 2) fill(inner_x(), inner_y(), inner_w(), inner_d(), set.rgb_bottom);
    }

    // A ring of one pixel: left and top in the first colour, right and bottom in the second.
    void outline(i32 rx, i32 ry, i32 rw, i32 rd, COLORREF first, COLORREF second)
    {
        if (rw < 2 || rd < 2) return;
        fill(rx, ry, rw, 1, first);
        fill(rx, ry + 1, 1, rd - 1, first);
        fill(rx + 1, ry + rd - 1, rw - 1, 1, second);
        fill(rx + rw - 1, ry + 1, 1, rd - 2, second);
    }

    void button_frame()
    {
        const COLORREF light[3] = {set.rgb_top40, set.rgb_top30, set.rgb_top20};
        const COLORREF dark[3] = {set.rgb_bottom40, set.rgb_bottom30, set.rgb_bottom20};
        const bool dull = (action & PA_DISPLAY) || bar || !(flags & 0x808);
        const auto rings = [&](i32 inset) {
            for (i32 ring = 0; ring < 3; ++ring) {
                COLORREF first = light[ring], second = dark[ring];
                if (ring == 2 && dull) first = dark[ring];
                if (pressed) std::swap(first, second);
                outline(x + inset + ring, y + inset + ring, w - 2 * (inset + ring), d - 2 * (inset + ring), first,
                        second);
            }
        };
        rings(0);
        if (L & u32(BOX_DEEP)) {
            fill(x + 1, y + d - 2, w - 2, 1, set.rgb_bottom20);
            fill(x + w - 2, y + 1, 1, d - 2, set.rgb_bottom20);
        } else if (lit) {
            pws->push_button_down = 1;
            outline(x + 1, y + 1, w - 2, d - 2, set.rgb_bottom40, set.rgb_top40);
        }
        if (flags & 0x10) outline(x, y, w, d, pws->G_patp.rgb_top30, pws->G_patp.rgb_top30);  // the cursor is here
        if ((flags & 0x4) && !(pws->G_2control & GC2_LABEL_PAINT) && !(L & u32(BOX_NO_HOVER))) rings(pressed ? 5 : 3);
    }

    enum side { TOP_SIDE, BOTTOM_SIDE, LEFT_SIDE, RIGHT_SIDE };
    void edge(side which, i32 inset, COLORREF colour)
    {
        switch (which) {
            case TOP_SIDE:
                fill(x + inset, y + inset, w - 2 * inset, 1, colour);
                break;
            case BOTTOM_SIDE:
                fill(x + inset, y + d - 1 - inset, w - 2 * inset, 1, colour);
                break;
            case LEFT_SIDE:
                fill(x + inset, y + inset, 1, d - 2 * inset, colour);
                break;
            case RIGHT_SIDE:
                fill(x + w - 1 - inset, y + inset, 1, d - 2 * inset, colour);
                break;
        }
    }

    void frame_lines()
    {
        if (L & u32(BOX_BUTTON)) return;
        relief_edges();
        const COLORREF black = gbl->G_colors[0], white = gbl->G_colors[4];
        const struct {
            u32 mask;
            bool high;
            side which;
            COLORREF colour;
        } edges[] = {{0x20000, false, TOP_SIDE, set.rgb_top30},
                     {0x40000, false, BOTTOM_SIDE, set.rgb_top30},
                     {0x80000, false, LEFT_SIDE, set.rgb_top30},
                     {0x100000, false, RIGHT_SIDE, set.rgb_top30},
                     {0x40, true, TOP_SIDE, black},
                     {0x80, true, BOTTOM_SIDE, black},
                     {0x100, true, LEFT_SIDE, black},
                     {0x200, true, RIGHT_SIDE, black},
                     {0x400, true, TOP_SIDE, white},
                     {0x800, true, BOTTOM_SIDE, white},
                     {0x1000, true, LEFT_SIDE, white},
                     {0x2000, true, RIGHT_SIDE, white}};
        for (const auto& e : edges)
            if ((e.high ? H : L) & e.mask) edge(e.which, 0, e.colour);
        field_frame();
        if (lines > 1 && !(flags & DP_LABEL) && right > 1)
            fill(x + w - right, y + top, 1, inner_d(), lighter(set.rgb_fill));
    }

    // Light and dark edges that make a box stand out or sink in, up to three lines deep.
    void relief_edges()
    {
        const COLORREF black = gbl->G_colors[0];
        const auto deep = [&](side which, u32 count, COLORREF colour) {
            for (u32 i = 0; i < count; ++i) edge(which, i32(i), colour);
        };
        const auto bits = [](u32 word, u32 mask) { return u32(std::popcount(word & mask)); };
        const COLORREF raised = L & 0xA000 ? set.rgb_bottom40 : set.rgb_top40;
        deep(TOP_SIDE, std::min(bits(L, 0x2220) + bits(H, 0x4), 3u), raised);
        deep(LEFT_SIDE, std::min(bits(L, 0x8880) + bits(H, 0x10), 3u), raised);
        const COLORREF low_edge = L & 0x14000 ? set.rgb_top40 : (L & 0x400 || H & 0x8) ? black : set.rgb_bottom40;
        deep(BOTTOM_SIDE, std::min(bits(L, 0x4440) + bits(H, 0x8), 3u), low_edge);
        deep(RIGHT_SIDE, std::min(bits(L, 0x11100) + bits(H, 0x20), 3u),
             L & 0x10000 ? set.rgb_top40 : set.rgb_bottom40);
        if ((L & 0x1) && (L & 0x1100)) edge(RIGHT_SIDE, 1, set.rgb_bottom20);
        if ((L & 0x1) && (L & 0x440)) edge(BOTTOM_SIDE, 1, set.rgb_bottom20);
    }

    // Lines on the margins, just outside the area that a value fills.
    void field_frame()
    {
        const i32 ix = inner_x(), iy = inner_y(), iw = inner_w(), id = inner_d();
        if (iw <= 0 || id <= 0) return;
        if (L & 0x2) {
            const COLORREF colour = L & 0x4 ? set.rgb_top40 : set.rgb_bottom40;
            outline(ix - 1, iy - 1, iw + 2, id + 2, colour, colour);
            outline(ix - 2, iy - 2, iw + 4, id + 4, colour, colour);
            return;
        }
        if (!(L & 0xC) && !(H & 0x2)) return;
        COLORREF across = L & 0x4 ? set.rgb_top40 : set.rgb_bottom40, down = across;
        if (!(L & 0x4)) {
            if (lines > 1)
                down = rgb_adjust(down, -25);
            else if ((L & u32(BOX_DEEP)) && !(H & 0x2))
                across = down = set.rgb_bottom30;
        }
        fill(ix - 1, iy - 1, iw + 1, 1, across);
        fill(ix - 1, iy, 1, id, down);
        if (!(L & 0x14000010) || (H & 0x2)) return;
        const i32 out = L & 0x10000000 ? 3 : 2;
        fill(ix - out, iy - out, iw + 2 * out, 1, set.rgb_bottom20);
        fill(ix - out, iy - out, 1, id + 2 * out, set.rgb_bottom20);
        if (!(L & 0x10000000)) return;
        fill(ix - out, iy + id + out - 1, iw + 2 * out, 1, set.rgb_bottom20);
        fill(ix + iw + out - 1, iy - out, 1, id + 2 * out, set.rgb_bottom20);
    }

    void sunken() { outline(x + 1, y + 1, w - 2, d - 2, set.rgb_bottom40, set.rgb_top40); }

    // A picture of the library when it has one, else an arrow of our own.
    void arrow_picture(direction way, i32 middle_x, i32 middle_y, i32 breadth)
    {
        static constexpr i32 limits[] = {13, 17, 23, 29, 37, 47, 59};
        static constexpr i32 across[] = {2, 2, 3, 3, 5, 6, 8, 10}, along[] = {2, 3, 4, 6, 8, 11, 15, 19};
        static constexpr char letters[] = "lrud";
        const i32 k = i32(std::find_if(limits, std::end(limits), [&](i32 limit) { return breadth <= limit; }) - limits);
        const uchar name[] = {'a', 'r', 'r', 'w', '_', uchar(letters[way]), uchar('0' + k), 0};
        const bool sideways = way == POINTS_LEFT || way == POINTS_RIGHT;
        const i32 half_w = sideways ? across[k] : along[k], half_d = sideways ? along[k] : across[k];
        if (!own_picture(name, middle_x - half_w, middle_y - half_d))
            paint_arrow(pws->hDC, way, middle_x, middle_y, std::max(breadth / 5, 2), set.rgb_text);
    }

    void arrow_button(direction way, i32 ax, i32 ay, i32 aw, i32 ad)
    {
        if (aw <= 0 || ad <= 0) return;
        pcoord face{};
        face.x = u16(ax), face.y = u16(ay), face.w = u16(aw), face.d = u16(ad);
        face.top_margin = face.bottom_margin = u16(ad / 2);
        face.left_margin = face.right_margin = u16(aw / 2);
        face.attr = face.attr_hi = BOXH_GRADIENT | BOX_BUTTON | BOX_DEEP;
        static constexpr u16 exits[] = {EXIT_BAR_LEFT, EXIT_BAR_RIGHT, EXIT_BAR_UP, EXIT_BAR_DOWN};
        const bool held = pws->aux_inp.exit_code == exits[way] && pws->G_lbuttondown;
        paint_prompt(held ? u32(DP_LIT) : 0, &face, &gbl->G_scrollbar_disp, ctext(), prompt, 0);
        const bool sideways = way == POINTS_LEFT || way == POINTS_RIGHT;
        if (aw > 4 && ad > 4) arrow_picture(way, ax + aw / 2 + held, ay + ad / 2 + held, sideways ? ad : aw);
    }

    void bar_arrows()
    {
        const pcoord& whole = record->label_box;
        const i32 bx = whole.x, by = whole.y, bw = whole.w, bd = whole.d;
        Keep<u64> plain(record->action, record->action & ~(u64(PA_CONTROL) | PAH_SCROLL_BAR));
        Keep<u16> parts(pws->painting_arrows, 1);
        if (is_horizontal(action)) {
            arrow_button(POINTS_LEFT, bx, by, whole.left_margin, bd);
            arrow_button(POINTS_RIGHT, bx + bw - whole.right_margin, by, whole.right_margin, bd);
        } else {
            arrow_button(POINTS_UP, bx, by, bw, whole.top_margin);
            arrow_button(POINTS_DOWN, bx, by + bd - whole.bottom_margin, bw, whole.bottom_margin);
        }
    }

    // Where the list-box button of the value lies: in its right margin, else in its left one; no width = none.
    void list_button_place(i32& bx, i32& bw) const
    {
        const i32 least = pws->x_adj * 12 / 100;
        const auto neighbour = [&](i32 step) {
            for (i32 p = prompt + step; p > 0 && p <= pws->maxprompt; p += step)
                if (const prompt_c* other = record_of(pws, u32(p)); other && !is_hidden(other))
                    return record->group && other->group == record->group ? other : nullptr;
            return static_cast<const prompt_c*>(nullptr);
        };
        if (box->right_margin >= least && box->right_margin >= box->left_margin) {
            const prompt_c* next = neighbour(1);
            bx = x + w - box->right_margin;
            bw = box->right_margin - (next ? next->value_box.left_margin - 1 : 0);
        } else if (box->left_margin >= least) {
            const prompt_c* before = neighbour(-1);
            const i32 offset = before ? before->value_box.right_margin - 1 : 1;
            bx = x + offset;
            bw = box->left_margin - offset;
        } else {
            bw = 0;
        }
    }

    void list_buttons()
    {
        i32 bx = 0, bw = 0;
        list_button_place(bx, bw);
        if (bw < pws->x_adj / 10) return;
        const i32 count = std::max<i32>(lines, 1), depth = (d - box->top_margin - box->bottom_margin + 2) / count;
        const bool held = pws->G_lbuttondown && pws->G_drag_prompt == prompt;
        const bool raised = lit || held;
        const bool chosen =
            pws->aux_inp.exit_code == EXIT_LISTBOX && pws->G_lbuttondown && pws->G_listbox_prompt == prompt;
        const bool only_one = pws->G_3control & GC3_LBX_ONLY;
        const u64 before = std::exchange(record->action, record->action & ~u64(PA_LISTBOX));
        WithBits whole_faces(pws->G_3control, GC3_LBX_ONLY, false);
        for (i32 i = 1; i <= count; ++i) {
            if (only_one && i != std::max<i32>(line, 1)) continue;
            pcoord face{};
            face.x = u16(bx), face.w = u16(bw);
            face.y = u16(y + box->top_margin - 1 + (i - 1) * depth), face.d = u16(depth);
            face.top_margin = face.bottom_margin = u16(raised ? depth / 2 + 1 : 2);
            face.left_margin = face.right_margin = u16(raised ? bw / 2 + 1 : 2);
            face.attr = face.attr_hi = raised ? BOX_BUTTON | BOX_DEEP : 0xA140;
            pcolor flat = set;
            flat.rgb_bottom = flat.rgb_top;
            const bool down = only_one ? lit && (flags & DP_LIT) : chosen;
            paint_prompt(down ? u32(DP_LIT) : 0x20000, &face, &flat, ctext(), prompt, 0);
            list_button_picture(face, down);
        }
        record->action = before;
    }

    void list_button_picture(const pcoord& face, i32 down)
    {
        const i32 bw = face.w, across = (bw - pws->x_adj * 7 / 100) / 2, below = (face.d - pws->y_adj * 9 / 100) / 2;
        const bool own_size = pws->x_adj <= 120 && pws->y_adj <= 120;  // the pictures do not grow with the window
        const bool shown = !own_size                    ? false
                           : bw < pws->x_adj / 10       ? own_picture("lbxsmall", face.x + 1, face.y + 2)
                           : bw < pws->x_adj * 18 / 100 ? own_picture("lbxnorm", face.x + across, face.y + below)
                                                        : own_picture("lbxbig", face.x + 6, face.y + 6);
        if (!shown)
            paint_arrow(pws->hDC, POINTS_DOWN, face.x + bw / 2 + down, face.y + face.d / 2 + down, std::max(bw / 4, 2),
                        gbl->G_button_disp.rgb_text);
    }

    // Pictures that the engine itself asks for. A library without them is asked only once a process.
    bool own_picture(ctext name, i32 px, i32 py)
    {
        static std::atomic<bool> missing[3];
        const uchar* n = name;
        std::atomic<bool>& gone = missing[n[0] == 'a' ? 0 : n[3] == 's' ? 1 : 2];
        if (gone || px < 0 || py < 0) return false;
        if (paint_bitmap(name, u16(px), u16(py), 0, 0, 0x4)) return true;
        gone = true;
        return false;
    }

    void touch_frame()
    {
        if ((L & u32(BOX_BUTTON)) || pws->painting_arrows || (flags & DP_LABEL)) return;
        if (lit || (L & 0x3E00000)) hot_spot_onoff(u16(flags), box, &set, prompt, line, lines);
    }

    void words(const uchar* text)
    {
        const u32 style = flags & DP_LIT ? box->font_flags_hi : box->font_flags;
        const i32 height = want_font(pws->hDC, set.rgb_text, box->font_no, style, box->font_size, 0);
        i32 tx, ty;
        if ((flags & 0x2040) == 0x2040) {
            const i32 offset = std::max((line_box.d - height) / 2, 1);
            tx = line_box.x + offset, ty = line_box.y + offset;
        } else {
            const i32 offset = std::max((d - height - top - bottom) / 2, 1);
            tx = x + left + offset, ty = y + top + offset;
        }
        TextOutA(pws->hDC, tx + box->text_dx, ty + box->text_dy, text, len(text));
    }
};
}  // namespace

void paint_arrow(HDC dc, direction way, i32 x, i32 y, i32 size, COLORREF colour)
{
    const HBRUSH brush = want_brush(colour);
    const bool sideways = way == POINTS_LEFT || way == POINTS_RIGHT,
               towards_start = way == POINTS_LEFT || way == POINTS_UP;
    for (i32 i = 0; i < size; ++i) {
        const i32 half = towards_start ? i : size - 1 - i, at = i - size / 2;
        const RECT row = sideways ? RECT{x + at, y - half, x + at + 1, y + half + 1}
                                  : RECT{x - half, y + at, x + half + 1, y + at + 1};
        FillRect(dc, &row, brush);
    }
}

void paint_prompt(u32 flags, pcoord* box, pcolor* colours, const uchar* text, u16 prompt, u16 line)
{
    BoxPainter(krt_pws(), flags, box, colours, prompt, line).paint(text);
}

// An open message box is lifted off the back buffer while something under it is painted.
namespace
{
class LiftedBox
{
public:
    LiftedBox(PWS* pws, const pcoord* area) : pws_(pws)
    {
        if (!pws->G_hlpmsgMMD || !pws->G_hlpmsgMMD->MMD_buf) return;
        auto* box = reinterpret_cast<help_box*>(pws->G_hlpmsgMMD->MMD_buf);
        const bool apart = area->x >= box->x + box->w || area->x + area->w <= box->x || area->y >= box->y + box->d ||
                           area->y + area->d <= box->y;
        if (apart || !box->save_dc) return;
        box_ = box;
        image_ = CreateCompatibleBitmap(pws->memDC, box->w, box->d);
        SelectClipRgn(pws->memDC, 0);
        with_image([&](HDC aside) { BitBlt(aside, 0, 0, box->w, box->d, pws->memDC, box->x, box->y, SRCCOPY); });
        BitBlt(pws->memDC, box->x, box->y, box->w, box->d, box->save_dc, 0, 0, SRCCOPY);
    }
    ~LiftedBox()
    {
        if (!box_) return;
        BitBlt(box_->save_dc, 0, 0, box_->w, box_->d, pws_->memDC, box_->x, box_->y, SRCCOPY);
        with_image([&](HDC aside) { BitBlt(pws_->memDC, box_->x, box_->y, box_->w, box_->d, aside, 0, 0, SRCCOPY); });
        DeleteObject(image_);
    }
    LiftedBox(const LiftedBox&) = delete;
    LiftedBox& operator=(const LiftedBox&) = delete;

private:
    template <class Use>
    void with_image(Use&& use)
    {
        const HDC aside = CreateCompatibleDC(pws_->memDC);
        const HANDLE before = SelectObject(aside, image_);
        use(aside);
        SelectObject(aside, before);
        DeleteDC(aside);
    }
    PWS* pws_;
    help_box* box_ = nullptr;
    HBITMAP image_ = 0;
};
}  // namespace

// The window is never painted directly: the box grows in the back buffer and is shown in one copy.
void DisplayPrompt(u32 flags, pcoord* box, pcolor* colours, ctext text, u16 prompt, u16 line)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    if (pws->hDC == pws->screenDC && pws->memDC) {
        LiftedBox lifted(pws, box);
        const HDC window = std::exchange(pws->hDC, pws->memDC);
        paint_prompt(flags, box, colours, text, prompt, line);
        pws->hDC = window;
    } else {
        paint_prompt(flags, box, colours, text, prompt, line);
    }
    if (pws->hDC == pws->screenDC && pws->memDC)
        BitBlt(pws->hDC, box->x, box->y, box->w, box->d, pws->memDC, box->x, box->y, SRCCOPY);
    pws->G_3control &= ~GC3_LBX_ONLY;
    pws->wash_color = 0;
}

void get_display_xywd(DMA, pcoord* in, u16 lines, u16 line, pcoord* out)
{
    const PWS* pws = krt_pws();
    const bool frame = lines == 0xFFFF;
    if (frame) {
        const prompt_c* current = record_of(pws, pws->G_prompt);
        lines = current ? current->lines : 1;
    }
    const pcoord box = *in;  // callers may hand the same box twice
    lines = std::max<u16>(lines, 1);
    if (!line && !(pws->G_9control & GC9_LINES_AS_ARE)) line = 1;
    const u32 spacing = low(box.attr) | low(box.attr_hi);
    const i32 gap = spacing & u32(BOX_GAP_2) ? 2 : spacing & u32(BOX_GAP_1) ? 1 : 0;
    const i32 depth = std::max((box.d - gap * (lines - 1) - box.bottom_margin - box.top_margin) / lines, 0);
    const i32 before = (line - 1) * (gap + depth);

    pcoord result{};
    result.top_margin = u16(gap);
    result.left_margin = box.left_margin;
    result.right_margin = box.right_margin;
    result.font_size = box.font_size;
    result.font_no = box.font_no;
    result.x = u16(box.x + box.left_margin);
    result.w = u16(std::max(box.w - box.left_margin - box.right_margin, 0));
    result.y = u16(box.y + box.top_margin + before);
    result.d = u16(depth);
    if (frame) {
        result.x = box.x;
        result.w = box.w;
        if (lines == 1) {
            result.y = box.y;
            result.d = box.d;
        } else if (line == lines) {
            result.d = u16(depth + box.bottom_margin + 1);
        } else if (line == 1) {
            result.y = u16(box.y + before);
            result.d = u16(depth + box.top_margin + 1);
        } else {
            result.d = u16(depth + 1);
        }
    }
    result.x_center = i16(result.x + result.w / 2);
    result.y_center = i16(result.y + result.d / 2);
    *out = result;
}
