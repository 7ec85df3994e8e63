// Push buttons that a program puts on its screen while it runs.
#include "painting.h"

static constexpr u16 first_handle = 1000;
static constexpr u64 face_attributes = BOXH_GRADIENT | BOX_DEEP | BOX_BUTTON;

static button_c** slot_of(PWS* pws, u16 handle)
{
    const u32 slot = u32(handle) - first_handle;
    return slot < std::size(pws->buttons) ? &pws->buttons[slot] : nullptr;
}

static void describe(const PWS* pws, const BS& bs, button_c& b)
{
    const bool scaled = !(bs.flags & BTN_UNSCALED);
    const auto across = [&](u16 v) { return u16(scaled ? v * pws->x_adj / 100 : v); };
    const auto down = [&](u16 v) { return u16(scaled ? v * pws->y_adj / 100 : v); };
    const auto margin = [](u16 v) { return v ? v : u16(4); };
    b.box.x = across(bs.x);
    b.box.y = down(bs.y);
    b.box.w = across(bs.w);
    b.box.d = down(bs.d);
    b.box.top_margin = margin(down(bs.top_margin));
    b.box.bottom_margin = margin(down(bs.bottom_margin));
    b.box.left_margin = margin(across(bs.left_margin));
    b.box.right_margin = margin(across(bs.right_margin));
    b.box.font_size = uchar(bs.font_size ? bs.font_size : gbl->G_font_size);
    b.box.attr = bs.attr;
    b.box.attr_hi = bs.attr_hi;
    b.btn_key = bs.key;
    b.btn_level = pws->level;
    b.btn_rows = bs.rows;
    b.btn_row = 1;
    b.btn_state = uchar(bs.state);
    b.btn_flags = bs.flags;
}

static u16 create(PWS* pws, BS& bs)
{
    button_c** slot = std::find(pws->buttons, std::end(pws->buttons), nullptr);
    if (slot == std::end(pws->buttons)) {
        message(MSGF_SERIOUS | MSGF_LOG, "Out of BUTTON handles");
        return 0;
    }
    auto* b = static_cast<button_c*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(button_c)));
    if (!b) return 0;
    if (!bs.attr) bs.attr = face_attributes;
    if (!bs.attr_hi) bs.attr_hi = face_attributes;
    describe(pws, bs, *b);
    pws->G_tot_button_width = u16(pws->G_tot_button_width + b->box.w);
    b->btn_texts = rctmp();
    const u16 line = u16(slot - pws->buttons + 1);
    const uchar* texts[] = {bs.text, bs.text_alt, bs.text_pressed};
    for (u16 i = 0; i < 3; ++i) fdput(b->btn_texts, i + 1, line, ctext(texts[i]));
    *slot = b;
    return u16(first_handle + line - 1);
}

// The text of a state; a state without its own shows that of the next lower one.
static void state_text(const button_c& b, u16 line, u16 state, uchar* words)
{
    *words = 0;
    for (u16 s = std::min<u16>(state, 3); s && !*words; --s) cpn(fdget(b.btn_texts, s, line), words, 79);
}

static void paint_words(PWS* pws, button_c& b, pcolor& colours, uchar* words)
{
    const pcoord before = b.box;
    const i32 width = std::min<i32>(measure_text_xyz(1, words, &b.box), b.box.w);
    const i32 x = std::max((b.box.w - width) / 2 - b.box.left_margin + b.box.x - 1, 0);
    b.box.w = u16(b.box.w + (x - b.box.x));
    b.box.x = u16(x);
    if (pws->push_button_down) ++b.box.x_center, ++b.box.y_center, ++b.box.x, ++b.box.y;
    WithBits over(pws->G_2control, GC2_OVER_BOX);
    uchar none[1] = {};
    INP inp{};
    inp.picture = words;
    inp.value = none;
    inp.options = PA_DISPLAY;
    inp.xyz = &b.box;
    inp.rgb = &colours;
    keyentry(&inp);
    b.box = before;
}

static void paint(PWS* pws, u16 handle, button_c& b, uchar* words)
{
    const bool list = b.btn_flags & BTN_LIST;
    pcolor colours = !list              ? gbl->G_button_disp
                     : b.btn_state == 3 ? gbl->G_mskrev
                     : b.btn_state == 2 ? pws->G_mskp
                                        : pws->G_mskd;
    if (list && b.btn_state < 2) colours.rgb_bottom = colours.rgb_mask;
    if (!(b.btn_flags & BTN_SAVE)) {
        b.btn_saved = nullptr;
    } else if (!b.btn_saved) {
        const i32 edge = (b.box.attr | b.box.attr_hi) & 1;
        b.btn_saved =
            pshpop(pws->push_button_down ? 0x100 : 0, nullptr, b.box.y, b.box.x, b.box.w + edge, b.box.d + edge);
    }
    u32 mode = b.btn_flags & BTN_MODE4 ? 0x4 : 0;
    if (b.btn_rows) {
        mode |= 0x2000;
        pws->vscroll = b.btn_rows;
    }
    if (b.btn_state == 3) mode |= 0x8;
    Keep<u16> drag(pws->G_drag_prompt, 0);
    for (HDC dc : {pws->screenDC, pws->memDC})
        if (dc) SelectClipRgn(dc, 0);
    DisplayPrompt(mode | 0x20, &b.box, &colours, "", handle, 0);
    pws->button_rect[0] = i16(b.box.x);
    pws->button_rect[1] = i16(b.box.y);
    pws->button_rect[2] = i16(b.box.x + b.box.w);
    pws->button_rect[3] = i16(b.box.y + b.box.d);
    if (*words) paint_words(pws, b, colours, words);
}

u16 button(BS* bs)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    const bool fresh = !bs->handle;
    if (!bs->state) bs->state = 1;
    const u16 handle = fresh ? create(pws, *bs) : bs->handle;
    if (!handle) return 0;
    button_c** slot = slot_of(pws, handle);
    if (!slot || !*slot || !(*slot)->box.w) {
        if (!fresh) message(MSGF_SERIOUS | MSGF_LOG, "Invalid handle sent to BUTTON");
        return 0;
    }
    button_c& b = **slot;
    if (!b.btn_texts) b.btn_texts = rctmp();
    uchar words[80];
    if (fresh) {
        cpn(bs->text, words, 79);
    } else {
        b.btn_state = uchar(bs->state);
        if (b.btn_flags & BTN_LIST) b.btn_row = uchar(pws->mouse_button_row);
        state_text(b, u16(handle - first_handle + 1), bs->state, words);
    }
    paint(pws, handle, b, words);
    if (!*slot) return 0;
    return fresh ? handle : b.btn_key;
}

void display_button(u16 handle, u16 state)
{
    PWS* pws = krt_pws();
    button_c** slot = slot_of(pws, handle);
    if (!slot || !*slot) return;
    if ((*slot)->btn_flags & BTN_HOT_SPOT) {
        if ((*slot)->btn_flags & BTN_LIST) prompt_mouse_turnon(8, handle);
        return;
    }
    {
        Keep<u16> down(pws->push_button_down, u16(state == 3));
        BS change{};
        change.handle = handle;
        change.state = state;
        button(&change);
    }
    pws->push_button_down = 0;
    if (pws->G_2control & GC2_PAINT_OFF) return;
    SelectClipRgn(pws->hDC, 0);
    if (pws->G_4control & GC4_HELP_CLIPS) clip_out_box(pws);
}

pcoord* get_button_xyz(u16 handle)
{
    button_c** slot = slot_of(krt_pws(), handle);
    return slot && *slot ? &(*slot)->box : nullptr;
}

void kill_button(u16 handle)
{
    PWS* pws = krt_pws();
    button_c** slot = slot_of(pws, handle);
    if (!slot) {
        message(MSGF_WARNING, "Invalid handle sent to KILL_BUTTON");
        return;
    }
    button_c* b = *slot;
    if (!b) return;
    DrawingLock drawing(pws);
    pws->G_tot_button_width = u16(pws->G_tot_button_width - std::min(pws->G_tot_button_width, b->box.w));
    b->box.w = 0;
    if (b->btn_saved) {
        unhelp();
        pshpop(1, std::exchange(b->btn_saved, nullptr), 0, 0, 0, 0);
    }
    fremod(std::exchange(b->btn_texts, nullptr));
    *slot = nullptr;
    if (!HeapFree(pws->heap_handle, 0, b)) message(MSGF_LOG, "HeapFree memory error.");
    pws->button_rect[2] = 0;
}
