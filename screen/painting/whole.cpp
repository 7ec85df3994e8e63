// Paints a whole screen: its window when there is none yet, the border, and every prompt of the page in the order of
// their numbers.
#include "../start.h"
#include "own_attributes.h"

namespace scr = rec::screen;

constexpr u16 most_painted = 510;  // as many as are built; the last two slots are scroll bars
enum : u16 {                       // flag word of a painting
    LABELS = 0x1,
    VALUES = 0x2,
    DEFAULTS = 0x4,
    AS_CURRENT = 0x8,
    CURRENT_LINE = 0x10,
    LAYOUT = 0x20,
    LAYOUT_LABELS = 0x200,
    AS_BAR = 0x800
};

namespace
{
class Painting
{
public:
    Painting(PWS* pws, u16 flags) : pws(pws), a(flags) {}
    u16 run();

private:
    PWS* pws;
    u16 a;
    u16 count = 0;              // prompts of the record
    u16 current = 0;            // the cursor's prompt before the painting
    bool printer_look = false;  // the report's list is measured like the printer
    u64 A = 0;                  // the action word of the prompt being painted, as it holds on this page
    u32 extra = 0;              // flags that its label adds for DisplayPrompt
    prompt_c* p = nullptr;
    uchar text[2050] = {};

    // window
    bool open_window();
    void window_text() const;
    void make_back_buffer();
    void border();

    // prompts
    bool paint_prompts();
    bool yield();
    bool outside_paint_rect() const;
    bool hidden();
    void fill_default(const uchar* preset);
    void label(const uchar* caption, const uchar* name, u64 attr);
    pcolor label_colours(const uchar* name, u64 attr);
    void value(const uchar* picture, const uchar* name);
    void one_line(const uchar* name);
    void lines();
    void layout_text(const uchar* picture, const uchar* name);
    void line_text(u16 line);
    void paint_text(pcolor& colours, u16 line, u16 of);
    void ended(bool whole);
    void light_row() const;
    bool stopped() const { return gbl->quit == 3 || has(pws->G_9control, GC9_TEARDOWN); }
    u16 prompt_no() const { return pws->G_prompt; }
};
}  // namespace

static bool begins(const uchar* name, uchar sign) { return has_words(name) && (name[0] == sign || name[1] == sign); }

// What the program said when it started; else the main menu knows what its screens are called, and any other window
// shows the title in its head or frame, or the screen's name.
void Painting::window_text() const
{
    if (*pws->menu_text) {
        cpn(pws->menu_text, gbl->menu_text, 59);
        empty(pws->menu_text);
        return;
    }
    uchar name[200], joined[200];
    cpn(get_screen_name(0), name, 199);
    rmvwhite(cpn(name, joined, 199));
    empty(gbl->menu_text);
    MMD* menu_record = gbl->menu_screenMMD;
    for (u16 line = 1; menu_record && *name; ++line) {
        const uchar* caption = fdget(menu_record, scr::caption, line);
        if (!has_words(caption)) break;
        std::string_view opens = ctext(fdget(menu_record, scr::opens, line)).line();
        if (opens.size() < 8) continue;
        opens.remove_prefix(8);
        if (opens.starts_with(')')) opens.remove_prefix(1);
        if (opens.starts_with(' ')) opens.remove_prefix(1);
        for (const uchar* wanted : {name, joined}) {
            const int length = len(wanted);
            if (int(opens.size()) < length || cmpbcn(reinterpret_cast<const uchar*>(opens.data()), wanted, length))
                continue;
            const std::string_view rest = opens.substr(size_t(length));
            if (!rest.empty() && !rest.starts_with('/') && !rest.starts_with(',') && !rest.starts_with(" /")) continue;
            cpn(caption, gbl->menu_text, 59);
            return;
        }
    }
    MMD* const record = pws->screenMMD;
    const u16 head = fdfnd(record, scr::label, "!");
    ctext title = cmpbn(name, "LOGIN") ? ctext(name) : ctext("Quenvale");
    if (head && has_words(fdget(record, scr::preset, head))) title = fdget(record, scr::preset, head);
    const uchar* frame = fdget(record, scr::caption, 2);  // a popup's title stands in its frame
    if ((pws->ScreenType & SCREEN_POPUP) && has_words(frame) && *frame != ' ') title = frame;
    cpn(title, gbl->menu_text, 59);
}

// The host makes the window on its own thread; nobody may hold the drawing lock meanwhile.
bool Painting::open_window()
{
    if (gbl->quit == 3 || !pws->screenMMD || !gbl->template_handle || pws->no_display) return false;
    if ((pws->ScreenType & SCREEN_POPUP) && pws->x_adj && pws->y_adj) {
        pws->window_original_w = u16((pws->popup_rect[2] - pws->popup_rect[0]) * 100 / pws->x_adj);
        pws->window_original_d = u16((pws->popup_rect[3] - pws->popup_rect[1]) * 100 / pws->y_adj);
    }
    clear(pws->G_7control, GC7_POPUP);
    if (fixget<u16>(pws->screenMMD, scr::flags) & SCRREC_POPUP) set(pws->G_7control, GC7_POPUP);
    DrawingPause drawing(pws);
    StartLock text_belongs_to_us;
    window_text();
    clear(pws->G_2control, GC2_WINDOW_READY);
    post_message(gbl->template_handle, pws, WM_COMMAND, HOST_CREATE, 0);
    while (!has(pws->G_2control, GC2_WINDOW_READY) && gbl->quit != 3) Sleep(1);
    while (gbl->changing_size && gbl->quit != 3) Sleep(1);
    return pws->app_handle;
}

void Painting::make_back_buffer()
{
    SetWindowLongA(pws->app_handle, GWL_USERDATA, i64(reinterpret_cast<std::intptr_t>(pws)));
    if (pws->memDC) return;
    RECT area{};
    GetClientRect(pws->app_handle, &area);
    pws->memDC = CreateCompatibleDC(pws->hDC);
    pws->back_bitmap = CreateCompatibleBitmap(pws->hDC, area.right, area.bottom);
    pws->back_bitmap_old = SelectObject(pws->memDC, pws->back_bitmap);
    for (HDC dc : {pws->hDC, pws->memDC}) SetBkMode(dc, TRANSPARENT);
    SetStretchBltMode(pws->memDC, COLORONCOLOR);
    zap_current_pen();  // the new context has none of the tools that the window's has
}

void Painting::border()
{
    RECT area{};
    GetClientRect(pws->app_handle, &area);
    const HBRUSH brush = want_brush(pws->G_patd.rgb_fill);
    const i32 w = area.right, h = area.bottom;
    const RECT strips[] = {{1, 0, w, 2}, {w - 2, 0, w, h}, {0, h - 2, w, h}};
    draw_twice(pws, [&](HDC dc) {
        if (has(pws->G_12control, GC12_START_BLANK)) FillRect(dc, &area, brush);
        for (const RECT& strip : strips) FillRect(dc, &strip, brush);
    });
    clear(pws->G_12control, GC12_START_BLANK);
}

bool Painting::outside_paint_rect() const
{
    const i32* r = pws->paint_rect;
    if ((!r[1] && !r[3]) || has(pws->G_9control, GC9_NO_PAINT_RECT)) return false;
    auto meets = [r](const pcoord& b) { return b.x < r[2] && b.x + b.w > r[0] && b.y < r[3] && b.y + b.d > r[1]; };
    if (!meets(p->label_box) && !meets(p->value_box)) return true;
    const HRGN region = CreateRectRgn(r[0], r[1], r[2], r[3]);
    SelectClipRgn(pws->hDC, region);
    DeleteObject(region);
    return false;
}

bool Painting::hidden()
{
    if (!p->page) {
        if (p->vanished == 1) A |= PA_VANISHED;
        if (p->vanished == 255) A &= ~u64(PA_VANISHED);
        return A & PA_VANISHED;
    }
    const bool several = p->page == 255;
    if (!several) pws->G_sc_maxpages = std::max(pws->G_sc_maxpages, p->page);
    const bool here =
        several ? lists_page(fdget(pws->screenMMD, scr::page, prompt_no()), pws->G_sc_page) : p->page == pws->G_sc_page;
    if (!here) {
        A |= PA_VANISHED;
        p->vanished = 1;
    } else if (!(A & PA_VANISHED))
        p->vanished = 255;
    return A & PA_VANISHED;
}

void Painting::fill_default(const uchar* preset)
{
    if (!(a & DEFAULTS) || (A & PA_LISTBOX) || !has_words(preset) || is_reserved_default(preset)) return;
    if (*fdget(nullptr, prompt_no(), 0)) return;
    uchar first[1220];
    fdput(nullptr, prompt_no(), 0, replace(cpn(preset, first, 1219), 254, 255));
    if (A & PA_DATE) work_out_dates(prompt_no());
}

void Painting::paint_text(pcolor& colours, u16 line, u16 of)
{
    INP& field = pws->screen_inp;
    field.rgb = &colours;
    field.box_line = line;
    field.box_lines = of;
    field.cursor = field.first_shown = 1;
    keyentry(&field);
}

pcolor Painting::label_colours(const uchar* name, u64 attr)
{
    constexpr u64 framed = BOX_TOP | BOX_BOTTOM | BOX_LEFT | BOX_RIGHT;
    constexpr u64 heading = framed | BOXH_TOOLBAR | BOXH_NO_FRAME;
    const bool is_base = begins(name, '!') || (attr & heading) == heading;
    if (is_base) extra |= DP_BASE;
    if (begins(name, '^')) {
        extra |= DP_VENEER;
        pws->has_veneer = 1;
    }
    const bool in_group = current && (prompt_no() == current || (p->group && p->group == leader_of(pws, current)));
    const u16 lit = u16(a | (has(pws->G_9control, GC9_KEEP_CURRENT) && in_group ? AS_CURRENT : 0));
    pcolor c = attr & BOX_BUTTON        ? gbl->G_button_disp
               : is_base                ? gbl->G_base_patd
               : begins(name, '^')      ? gbl->G_veneer_patd
               : attr & BOXH_TOOLBAR    ? gbl->G_toolbar_disp
               : is_bar(p->action)      ? gbl->G_scrollbar_disp
               : (lit & 0x808) == 0x808 ? pws->G_patp
                                        : pws->G_patd;
    if (pws->G_mouse_menu && !begins(name, '0') && !begins(name, '!'))
        c.rgb_fill = c.rgb_bottom = gbl->G_base_patd.rgb_bottom;
    return c;
}

void Painting::label(const uchar* caption, const uchar* name, u64 attr)
{
    pcolor colours = label_colours(name, attr);
    {
        WithBits caption_box(pws->G_2control, GC2_LABEL_PAINT);
        DisplayPrompt(a | extra, &p->label_box, &colours, "", prompt_no(), 0);
    }
    if (lies_on_wallpaper(A)) display_wallpaper(prompt_no(), 0);
    if (A & PA_LIST_ROW) display_bitmap(prompt_no(), 1);
    INP& field = pws->screen_inp;
    uchar nothing[1] = {0};
    field.picture = cpn(caption, text, 2049);
    field.value = nothing;
    field.xyz = &p->label_box;
    field.free_length = 0;
    const Keep drag(pws->G_drag_prompt, u16(0));
    pws->patch_text = text;
    pws->patch_text_width = u16(std::max(p->label_box.w - 4, 0));
    {
        WithBits over(pws->G_2control, GC2_OVER_BOX);
        paint_text(colours, 1, 1);
    }
    pws->patch_text = nullptr;
    pws->patch_text_width = 0;
    field.value = field.picture = nullptr;
    if (!(A & PA_LIST_ROW)) display_bitmap(prompt_no(), 1);
}

// Layout view: the prompt's number, or its label, and a sign for the kind of picture.
void Painting::layout_text(const uchar* picture, const uchar* name)
{
    if (a & LAYOUT_LABELS)
        cpn(name, text, 290);
    else
        sstob(i16(prompt_no()), text, 20);
    const uchar sign = p->hsize ? '|' : *picture == '>' || *picture == '#' ? '9' : 'X';
    const int from = len(text);
    fill(text + from, 299 - from, sign);
    text[299] = 0;
}

void Painting::line_text(u16 line)
{
    if (a & LAYOUT) return;
    cpn(fdget(nullptr, prompt_no(), line), text, 2049);
    say_in_words(pws, prompt_no(), text);
}

void Painting::lines()
{
    const u16 leader = leader_of(pws, prompt_no());
    const u16 top = top_line_of(pws, prompt_no()), last = u16(top + p->lines - 1);
    const bool has_cursor = pws->repaint_prompt && leader_of(pws, pws->repaint_prompt) == leader;
    const u16 line_now = std::clamp<u16>(has_cursor ? pws->repaint_fldlin : 1, top, last);
    pcolor box = a & 0x818 ? pws->G_mskp : pws->G_mskd;
    if (has(pws->G_7control, GC7_BAR_PAINT)) box.rgb_top40 = pws->G_mskd.rgb_separator;
    DisplayPrompt(u32(a & ~LABELS) | extra | DP_FIELD, &p->value_box, &box, "", prompt_no(), 0);
    if (lies_on_wallpaper(A)) display_wallpaper(prompt_no(), 1);

    WithBits at_top(pws->G_4control, p->action & PAH_TEXT_AT_TOP ? GC4_TEXT_AT_TOP : 0);
    WithBits over(pws->G_2control, GC2_OVER_BOX);
    pcolor plain = pws->G_mskd;
    plain.rgb_top = plain.rgb_bottom;
    pcolor lit = a & AS_CURRENT ? pws->G_mskp : gbl->G_mskrev;
    for (u16 line = top; line <= last; ++line) {
        line_text(line);
        const bool is_now = line == line_now && (a & (AS_CURRENT | AS_BAR));
        if (*text || is_now) paint_text(is_now ? lit : plain, u16(line - top + 1), p->lines);
        if (a & LAYOUT) break;
    }
    if (!(a & CURRENT_LINE)) return;
    line_text(line_now);
    paint_text(a & (AS_CURRENT | AS_BAR) ? lit : plain, u16(line_now - top + 1), p->lines);
}

void Painting::one_line(const uchar* name)
{
    pcolor colours = begins(name, '!') || begins(name, '^') || is_on_sheet(p) ? gbl->G_base_mskd
                     : a & AS_CURRENT                                         ? pws->G_mskp
                     : a & AS_BAR                                             ? gbl->G_mskrev
                                                                              : pws->G_mskd;
    if (begins(name, '!')) extra |= DP_FIELD_COLOUR;
    if (begins(name, '^')) {
        extra |= DP_VENEER;
        pws->has_veneer = 1;
    }
    if (is_bar(p->action)) return set_thumb_position(prompt_no(), get_thumb_position(prompt_no()), -1);
    const u32 whole = begins(name, '%') ? 0u : u32(DP_WHOLE);
    DisplayPrompt(u32(a & ~LABELS) | whole | extra, &p->value_box, &colours, "", prompt_no(), 0);
    if (lies_on_wallpaper(A)) display_wallpaper(prompt_no(), 1);
    line_text(1);
    if (!*text && !p->fill_char) return;
    WithBits over(pws->G_2control, GC2_OVER_BOX);
    paint_text(colours, 1, 1);
}

void Painting::value(const uchar* picture, const uchar* name)
{
    uchar own_picture[600];
    INP& field = pws->screen_inp;
    field.picture = cpn(picture, own_picture, 599);
    field.value = text;
    field.xyz = &p->value_box;
    field.fill_char = p->fill_char;
    field.free_length = p->hsize;
    if (a & LAYOUT) layout_text(picture, name);
    if (p->lines > 1)
        lines();
    else
        one_line(name);
    field.picture = field.value = nullptr;
}

// Another thread wants to paint: it gets the lock for a moment. False = it has done our work as well.
bool Painting::yield()
{
    pws->screen_painted = 1;
    if (a & DEFAULTS) set(pws->G_9control, GC9_PAINT_YIELDED);
    pws->G_prompt = 0;
    {
        DrawingPause drawing(pws);
        for (int i = 0; i < 11 && has(pws->G_9control, GC9_YIELD_PAINT); ++i) Sleep(10);
    }
    return take(pws->G_9control, GC9_YIELD_PAINT);
}

bool Painting::paint_prompts()
{
    auto copy = [this](i32 field) { return std::string(ctext(fdget(pws->screenMMD, field, 0)).whole()); };
    auto start = [](const std::string& text) { return Column(reinterpret_cast<const uchar*>(text.c_str())); };
    const std::string captions = copy(scr::caption), pictures = copy(scr::picture), presets = copy(scr::preset),
                      labels = copy(scr::label), attributes = copy(scr::caption_attr);
    Column caption = start(captions), picture = start(pictures), preset = start(presets), name = start(labels),
           attribute = start(attributes);
    if (labels.find('^') != labels.npos) pws->has_veneer = 1;
    const Keep colours(pws->G_mskd);
    const pcolor shown = pws->G_mskd;
    bool whole = true;
    for (u16 i = 1; i <= count && whole; ++i) {
        if (stopped()) return false;
        if (has(pws->G_9control, GC9_YIELD_PAINT) && !yield()) {
            whole = false;
            break;
        }
        p = record_of(pws, i);
        if (!p) {
            pws->maxprompt = u16(i - 1);
            break;
        }
        const uchar *caption_line = caption.next(), *picture_line = picture.next(), *preset_line = preset.next(),
                    *name_line = name.next(), *attribute_line = attribute.next();
        if (outside_paint_rect()) continue;
        if (printer_look && i == pws->G_p_RSP) continue;
        WithBits printer(pws->G_3control, GC3_PRINTER_METRICS, printer_look && i == pws->G_p_RST);
        pws->G_prompt = i;
        A = p->action;
        const bool read_only = A & PA_DISPLAY;
        extra = read_only ? 0x10000 : 0;
        pws->G_mskd.rgb_fill = read_only ? shown.rgb_ro_fill : shown.rgb_edit_fill;
        pws->G_mskd.rgb_bottom = read_only ? shown.rgb_mask20 : shown.rgb_mask;
        const bool off = hidden();
        if ((a & CURRENT_LINE) && take(pws->G_control, GC_LINE_MOVE)) A &= ~u64(PA_DISPLAY);
        fill_default(preset_line);
        if (off || ((a & (LABELS | VALUES)) != (LABELS | VALUES) && (A & PA_NO_REDISPLAY) && (A & PA_DISPLAY)))
            continue;
        INP& field = pws->screen_inp;
        field = {};
        field.options = u32(A & (PA_CONTRAST | PA_SECRET | PA_STARS)) | PA_DISPLAY;
        field.options2 = high(A) & (0x280008 | high(PAH_CODE));
        if ((a & LABELS) && has_words(caption_line)) label(caption_line, name_line, u64(s8btd(attribute_line)));
        if ((a & VALUES) && has_words(picture_line)) value(picture_line, name_line);
    }
    return whole;
}

void Painting::ended(bool whole)
{
    if (pws->paint_rect[1] || pws->paint_rect[3]) SelectClipRgn(pws->hDC, 0);
    force_display(pws);
    if (!has(pws->G_6control, GC6_PAINT_STAYS_OFF)) clear(pws->G_2control, GC2_PAINT_OFF);
    clear(pws->G_2control, GC2_OVER_BOX);
    clear(pws->G_7control, GC7_PROMPT_LOOP);
    set(pws->G_9control, GC9_PAINTED_ONCE);
    pws->screen_painted = 1;
    clear(pws->G_10control, GC10_DRAW_TWICE);
    set(pws->G_10control, GC10_READY);
    if (!whole) pws->G_prompt = count;
    light_row();
}

// All lines were painted alike; that of the cursor is still lit.
void Painting::light_row() const
{
    if (!pws->bar_coupled) return;
    WithBits cells(pws->G_7control, GC7_BAR_PAINT);
    pws->bar_on = 0;
    hi_lo_bar(1, 0);
}

u16 Painting::run()
{
    if (stopped()) return 0;
    WithBits painting(pws->G_7control, GC7_PAINTING);
    clear(pws->G_9control, GC9_YIELD_PAINT);
    DrawingLock drawing(pws);
    pws->screen_painted = 0;
    pws->screen_inp.dc = 0;
    const bool is_new = !pws->app_handle;
    if (!is_new) {
        if (!cmpb(pws->ScreenName, "LOGIN")) post_message(pws->app_handle, pws, WM_COMMAND, HOST_FORWARD, 0);
    } else if (!open_window())
        return pws->maxprompt;
    if (!pws->hDC) pws->screenDC = pws->hDC = gbl->screenDC;
    make_back_buffer();
    pws->window_handle = pws->app_handle;
    if (!pws->screenMMD) return pws->maxprompt;
    if (is_new) setup_bitmaps(pws->screenMMD);  // pictures of prompts need a window to be scaled for

    count = std::min(std::max(fdlin(pws->screenMMD, scr::caption), fdlin(pws->screenMMD, scr::picture)), most_painted);
    if (has(pws->G_7control, GC7_PROMPT_LOOP)) return std::max(pws->maxprompt, count);
    font_adjust();
    border();
    clear(pws->G_3control, GC3_BAR_PARTS);
    set(pws->G_2control, GC2_PAINT_OFF);
    printer_look = take(pws->G_3control, GC3_PRINTER_METRICS);
    if (pws->big_prompt) shrink_big_prompt();
    pws->has_veneer = 0;
    if (stopped()) return 0;

    pws->G_fldlin = 1;
    set(pws->G_7control, GC7_PROMPT_LOOP);
    gbl->wallpaper_on = 0;
    current = pws->G_prompt;
    if (!has(pws->G_10control, GC10_KEEP_BUTTON) && !has(pws->G_control, GC_LEAVE)) pws->G_lbuttondown = 0;
    ended(paint_prompts());
    if (printer_look) set(pws->G_3control, GC3_PRINTER_METRICS);
    return std::max(pws->maxprompt, count);
}

ushort scr_disply(ushort flags) { return Painting(krt_pws(), flags).run(); }

void scrndspl(ushort flags)
{
    PWS* pws = krt_pws();
    if (pws->no_display) return;
    DrawingLock drawing(pws);
    want_font(pws->hDC, gbl->G_colors[0], 255, 0, 0, 0);
    if (!has(pws->G_8control, GC8_HOLD_LISTS)) nulls(pws->redisplay_bits, sizeof pws->redisplay_bits);
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin;
    pws->repaint_prompt = prompt;
    pws->repaint_fldlin = line;
    if (!has(pws->G_9control, GC9_KEEP_CURRENT)) pws->G_prompt = 1;
    pws->G_fldlin = 1;
    if (const u16 prompts = scr_disply(flags)) pws->maxprompt = prompts;
    set(pws->G_1control, GC1_PAINTED);
    pws->G_still_lit = 0;  // the current prompt's caption has its plain colour again
    pws->G_prompt = prompt;
    pws->G_fldlin = line;
    pws->repaint_prompt = pws->repaint_fldlin = 0;
    drawing.release();
    gbl->change_caret = 1;
}
