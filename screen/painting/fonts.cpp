// Fonts live once per process and are found again by what was asked for. A workspace remembers which one it
// has selected into which of its contexts, so that most requests cost one comparison.
#include "painting.h"
#include "print.h"

static constexpr u16 most_fonts = 64;
static thread_local font_c selected_last;
static thread_local u16 selected_last_slot;
static uchar missing_fonts[340];  // faces that the system did not supply, so that nobody searches for them twice

namespace
{
struct Wanted {
    uchar face[40];
    i16 size;
    u16 width, height, weight;
    u32 attributes;
};

struct FaceSearch {
    const uchar* face;
    LOGFONTA found;
    bool hit;
};
}  // namespace

static bool same_face(const uchar* a, const uchar* b) { return cmpbcn(a, b, 32) == 0; }

static bool measures_printer(PWS* pws, HDC dc, uchar font_no)
{
    if (pws->hDC && pws->hDC == pws->G_printerDC) return true;
    if (dc == pws->measure_ptrDC || (pws->G_4control & GC4_FIT_PRINTER)) return true;
    return (pws->G_3control & GC3_PRINTER_METRICS) && font_no != 252 &&
           (pws->G_prompt == pws->G_p_RST || pws->G_prompt == pws->G_p_RSP);
}

static void screen_metrics(const PWS* pws, u16 size, Wanted& w)
{
    i32 points = size ? size - pws->font_size_adjust : 0;
    if (size && pws->font_size_adj) points = pws->font_size_adj * size / 100;
    i32 width = points * 40 / 100;
    i32 height = pws->font_height_adj * points / 100;
    if (!height) height = 4;
    width = pws->font_width_adj * width / 100;
    if (!width) width = 2;
    if (pws->font_height_adj) height = pws->font_height_adj * height / 100;
    w.width = u16(width);
    w.height = u16(height);
    w.weight = 0;
}

static void printer_metrics(PWS* pws, HDC dc, u16 size, Wanted& w)
{
    const u32 attributes = pws->G_printer_attributes;
    i32 dots_high = GetDeviceCaps(dc, LOGPIXELSY);
    if (!dots_high && dc == pws->hDC) {
        get_new_dc(pws);
        dc = pws->hDC;
        dots_high = GetDeviceCaps(dc, LOGPIXELSY);
    }
    if (attributes & PTR_PLAIN) {
        w.height = u16(dots_high / 6);
        w.width = 0;
        return;
    }
    w.attributes = attributes & (PTR_BOLD | PTR_UNDERLINE | PTR_ITALIC);
    const i32 dots_wide = GetDeviceCaps(dc, LOGPIXELSX);
    const i32 pitch = pws->G_printer_pitch, lines = pws->G_printer_lpi;
    i32 height, width;
    if ((attributes & PTR_FIXED) && size == 12) {
        height = dots_high / (attributes & PTR_LPI_8 ? 8 : attributes & PTR_LPI_10 ? 10 : lines > 6 ? lines : 6);
        width = dots_wide / (attributes & PTR_CPI_12   ? 12
                             : attributes & PTR_CPI_15 ? 15
                             : attributes & PTR_CPI_17 ? 17
                             : pitch && pitch != 10    ? pitch
                                                       : 10);
        if (pws->G_squeeze_text_h > 100) width = std::max(width * 100 / pws->G_squeeze_text_h, 2);
    } else {
        height = dots_high * 100 / 72 * size / 100;
        width = dots_wide * 100 / 72 * size / 400;
        if (attributes & PTR_LPI_8)
            height = height * 6 / 8;
        else if (attributes & PTR_LPI_10)
            height = height * 6 / 10;
        else if (lines > 6)
            height = height * 6 / lines;
        if (attributes & PTR_CPI_12)
            width = dots_wide / 12;
        else if (attributes & PTR_CPI_15)
            width = dots_wide / 15;
        else if (attributes & PTR_CPI_17)
            width = dots_wide / 17;
        else if (pitch && pitch != 10)
            width = dots_wide * 8 / pitch / 10;
        else
            width = std::max(width, dots_wide / 10);
        const i32 across = pws->G_squeeze_text_h, down = pws->G_squeeze_text_v;
        if (across && across != 100) width = std::max(width * 100 / across, 2);
        if (!across) width = std::min(width, height * 40 / 100);
        if (down && down != 100) height = std::max(height * 100 / down, 1);
        if (!pws->ptrs) ini_G_printers();
        const i32 wide = pws->ptrs ? pws->ptrs->font_width : 5;
        if (wide < 5)
            width = width * (15 * wide + 25) / 100;
        else if (wide > 5)
            width = width * (25 * wide - 25) / 100;
    }
    if (!pws->ptrs) ini_G_printers();
    if (pws->ptrs) w.weight = pws->ptrs->font_weight;
    w.height = u16(height);
    w.width = u16(width);
}

static void adjust(PWS* pws, u16 size, Wanted& w)
{
    if (!size) w.width = 0;
    if (pws->G_10control & (GC10_FREE_ASPECT | GC10_ASPECT)) (size ? w.width : w.height) = 0;
    if (pws->G_10control & GC10_WIDTH_FREE) w.width = 0;
    if (pws->G_10control & GC10_QUARTER_HEIGHT) w.height = std::max<u16>(w.height / 4, 1);
    pws->last_font_size = size;
}

// The font's index, or -1; empty slots don't count among the live entries.
static i32 search(const PWS* pws, const Wanted& w, i32 first)
{
    const auto matches = [&](const font_c* f) {
        return f && f->size == w.size && f->height == w.height && f->width == w.width &&
               f->attributes == w.attributes && f->weight == w.weight && f->rotation == u16(pws->G_rotate) &&
               same_face(f->face, w.face);
    };
    if (first > 0 && first < most_fonts && matches(gbl->fonts[first])) return first;
    for (i32 i = 0, live = 0; i < most_fonts && live < gbl->max_fonts; ++i) {
        if (matches(gbl->fonts[i])) return i;
        if (gbl->fonts[i]) ++live;
    }
    return -1;
}

static void drop_oldest(PWS* pws)
{
    i32 oldest = 0;
    for (i32 i = 1; i < most_fonts; ++i)
        if (gbl->fonts[i] && (!oldest || gbl->fonts[i]->age < gbl->fonts[oldest]->age)) oldest = i;
    if (!oldest) return;
    const HANDLE stock = GetStockObject(13);
    for (HDC dc : {pws->screenDC, pws->memDC, pws->G_printerDC, pws->measure_scrDC, pws->measure_ptrDC})
        if (dc) SelectObject(dc, stock);
    // Contexts of other workspaces keep the face alive until they select another one.
    DeleteObject(gbl->fonts[oldest]->hfont);
    HeapFree(gbl->heap_handle, 0, gbl->fonts[oldest]);
    gbl->fonts[oldest] = nullptr;
    --gbl->max_fonts;
    pws->cur_font = pws->saved_font = 0;
    pws->screen_font = pws->printer_font = pws->measure_scr_font = pws->measure_ptr_font = 0;
}

static i32 find_family(const ENUMLOGFONTA* family, const TEXTMETRICA*, u32, i64 own)
{
    auto* search = reinterpret_cast<FaceSearch*>(own);
    if (cmpbn(reinterpret_cast<const uchar*>(family->elfLogFont.lfFaceName), search->face)) return 1;
    search->found = family->elfLogFont;
    search->hit = true;
    return 0;
}

// A face under its family's own description, when the system knows it but did not take it by name.
static void supply_face(PWS* pws, HDC dc, font_c* f)
{
    uchar got[41] = {};
    GetTextFaceA(dc, 40, got);
    if (!*f->face || cmpbn(got, f->face) == 0 || srhsn(missing_fonts, f->face)) return;
    FaceSearch search{f->face, {}, false};
    EnumFontFamiliesA(dc, nullptr, find_family, reinterpret_cast<i64>(&search));
    if (!search.hit) {
        cpcat(sizeof missing_fonts - 1, missing_fonts, " ", f->face, nullptr);
        return;
    }
    search.found.lfHeight = f->height;
    search.found.lfWidth = f->width;
    const HFONT better = CreateFontIndirectA(&search.found);
    if (!better) return;
    const HFONT worse = std::exchange(f->hfont, better);
    pws->screen_font = pws->printer_font = pws->measure_scr_font = pws->measure_ptr_font = 0;
    DeleteObject(worse);
}

static i32 weight_of(const Wanted& w)
{
    static constexpr i32 weights[] = {0, 100, 200, 300, 400, 0, 500, 700, 800, 900};
    if (w.weight == 0 || w.weight == 5) return w.attributes & PTR_BOLD ? 700 : 0;
    return w.weight < std::size(weights) ? weights[w.weight] : 0;
}

static i32 create(PWS* pws, HDC dc, const Wanted& w, u32 flags)
{
    i32 slot = 0;
    while (slot < most_fonts - 1 && gbl->fonts[slot]) ++slot;
    auto* f = static_cast<font_c*>(HeapAlloc(gbl->heap_handle, 8, sizeof(font_c)));
    if (!f) return 0;
    cpn(w.face, f->face, 39);
    ucl(f->face);
    f->size = w.size;
    f->width = w.width;
    f->height = w.height;
    f->weight = w.weight;
    f->rotation = u16(pws->G_rotate);
    f->attributes = w.attributes;

    LOGFONTA description{};
    description.lfHeight = w.height;
    description.lfWidth = w.width;
    description.lfEscapement = description.lfOrientation = pws->G_rotate;
    description.lfWeight = weight_of(w);
    description.lfUnderline = (w.attributes & PTR_UNDERLINE) != 0;
    description.lfItalic = (w.attributes & PTR_ITALIC) != 0;
    const bool on_paper = dc == pws->G_printerDC || dc == pws->measure_ptrDC;
    const bool keep_face = pws->G_5control & GC5_KEEP_FACE;
    const bool fixed = (on_paper && (flags & 0x8000)) || keep_face;
    description.lfPitchAndFamily = fixed;
    if (!fixed || keep_face) cpn(f->face, reinterpret_cast<uchar*>(description.lfFaceName), 31);
    f->hfont = CreateFontIndirectA(&description);
    gbl->fonts[slot] = f;
    ++gbl->max_fonts;
    if (!fixed || keep_face) {
        // The test needs the face in a context, and the request's own may be one that nobody selects into.
        const HANDLE before = SelectObject(dc, f->hfont);
        supply_face(pws, dc, f);
        SelectObject(dc, before);
    }
    return slot;
}

static void select_into(PWS* pws, HDC dc, const font_c* f)
{
    const auto take = [&](HFONT& selected, std::initializer_list<HDC> contexts) {
        if (selected == f->hfont) return;
        selected = f->hfont;
        for (HDC context : contexts) {
            if (!context) continue;
            SelectObject(context, f->hfont);
            if (pws->font_space_adj) SetTextCharacterExtra(context, pws->font_space_adj);
        }
    };
    if (dc == pws->screenDC || dc == pws->memDC)
        return take(pws->screen_font, {pws->screenDC, pws->memDC, box_context(pws)});
    // These are made anew while the workspace lives, and a new context has no font yet.
    for (const auto& [context, selected] : {std::pair{pws->G_printerDC, &pws->printer_font},
                                            {pws->measure_scrDC, &pws->measure_scr_font},
                                            {pws->measure_ptrDC, &pws->measure_ptr_font}}) {
        if (dc != context) continue;
        *selected = 0;
        return take(*selected, {dc});
    }
}

static void measure_caret(PWS* pws, HDC dc, u16 depth)
{
    const bool again = depth && depth != pws->caret_depth && !(pws->G_3control & (GC3_PRINTER_METRICS | GC3_IN_PROMPT));
    if (pws->caret_height && !again) return;
    TEXTMETRICA metrics{};
    GetTextMetricsA(dc, &metrics);
    pws->caret_depth = depth;
    pws->caret_height = u16(metrics.tmAscent - metrics.tmInternalLeading - metrics.tmExternalLeading + 2);
}

// All threads share the table: another one may have put its own font where the current one stood.
static bool was_replaced(const PWS* pws)
{
    const font_c* f = pws->cur_font < most_fonts ? gbl->fonts[pws->cur_font] : nullptr;
    return selected_last.hfont && pws->cur_font == selected_last_slot && (!f || f->hfont != selected_last.hfont);
}

// Face and attributes of a request by its font number; answers an index when it names a font outright.
static i32 resolve(PWS* pws, uchar font_no, u32 flags, Wanted& w)
{
    const auto entry = [](u32 i) { return i < most_fonts ? gbl->fonts[i] : nullptr; };
    if (font_no >= 253 && font_no < 255 && was_replaced(pws)) {
        cpn(selected_last.face, w.face, 39);
        if (font_no == 253) return -1;
        w.size = selected_last.size;
        w.width = selected_last.width;
        w.height = selected_last.height;
        w.weight = selected_last.weight;
        w.attributes = selected_last.attributes;
        return -1;
    }
    if (font_no == 254 && entry(pws->cur_font)) return pws->cur_font;
    if (font_no == 255 || font_no == 254) {
        const font_c* first = entry(0);
        cpn(first ? first->face : ctext("ARIAL"), w.face, 39);
        if (!first) return -1;
        if (!w.height && !flags) return 0;
        if (!w.height) w.height = first->height;
        return -1;
    }
    w.attributes |= flags & 0x800f;
    if (font_no == 253 && entry(pws->cur_font)) {
        cpn(entry(pws->cur_font)->face, w.face, 39);
    } else if (font_no == 252) {
        cpn(pws->saved_face, w.face, 39);
        w.height = pws->saved_face_height;
        w.width = pws->saved_face_width;
        w.attributes = pws->saved_font_flags;
    } else {
        uchar* name = pws->font_names[font_no < most_fonts ? font_no : 0];
        if (!*name) cpn(pws->font_names[0], name, 31);
        cpn(name, w.face, 39);
    }
    return -1;
}

u16 want_font(HDC dc, u32 rgb, uchar font_no, u32 flags, u16 size, u16 depth)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    LockWord table(gbl->font_lock);
    if (!pws->font_width_adj) pws->font_width_adj = pws->font_height_adj = pws->font_size_adj = 100;
    Keep<i16> scale(pws->font_size_adj);
    if (flags & 0x20000) pws->font_size_adj = 100;
    if (!dc) dc = pws->hDC;
    if (!dc) return 0;

    Wanted w{};
    w.size = i16(size);
    if (measures_printer(pws, dc, font_no))
        printer_metrics(pws, dc, size, w);
    else
        screen_metrics(pws, size, w);
    adjust(pws, size, w);

    i32 i = resolve(pws, font_no, flags, w);
    if (i < 0) i = search(pws, w, font_no == 255 ? 0 : pws->cur_font);
    if (i < 0) {
        if (gbl->max_fonts + 1 >= most_fonts) drop_oldest(pws);
        i = create(pws, dc, w, flags);
    }
    font_c* f = gbl->fonts[i];
    if (!f) return 0;
    select_into(pws, dc, f);
    f->age = ++gbl->font_age;
    measure_caret(pws, dc, depth);

    const COLORREF colour = pws->want_font_rgb ? pws->want_font_rgb : rgb;
    pws->current_font_rgb = colour;
    SetTextColor(dc, colour);
    if (dc == pws->screenDC) {
        if (pws->memDC) SetTextColor(pws->memDC, colour);
        if (HDC under = box_context(pws)) SetTextColor(under, colour);
    }
    pws->cur_font = pws->last_font = u16(i);
    selected_last = *f;
    selected_last_slot = u16(i);
    return pws->current_font_height = f->height;
}

static uchar add_name(PWS* pws, const uchar* name)
{
    uchar face[40];
    ucl(cpn(name, face, 31));
    for (u16 i = 0; i < most_fonts; ++i) {
        uchar* slot = pws->font_names[i];
        if (!*slot) cpn(face, slot, 31);
        if (cmpb(slot, face) == 0) return uchar(i);
    }
    message(0, "Only 64 fonts may be used at once.");
    return 0;
}

uchar add_font(ctext name)
{
    PWS* pws = krt_pws();
    if (pws->G_3control.fetch_and(~GC3_REBUILD_FONTS) & GC3_REBUILD_FONTS) {
        if (*gbl->G_system_font) {
            *pws->font_names[0] = 0;
            add_name(pws, gbl->G_system_font);
        }
        if (*gbl->G_system_mask_font && cmpb(gbl->G_system_mask_font, gbl->G_system_font)) {
            *pws->font_names[1] = 0;
            add_name(pws, gbl->G_system_mask_font);
        }
    }
    return *name ? add_name(pws, name) : 0;
}

void save_font()
{
    PWS* pws = krt_pws();
    const auto current = [&] { return pws->cur_font < most_fonts ? gbl->fonts[pws->cur_font] : nullptr; };
    if (!current()) want_font(pws->hDC, gbl->G_colors[0], 0, 0, gbl->G_font_size, 0);
    const font_c* f = current();
    if (!f) return;
    // The table may drop the entry before it is wanted again, so its description is kept here.
    cpn(f->face, pws->saved_face, 39);
    pws->saved_face_height = f->height;
    pws->saved_face_width = f->width;
    pws->saved_font = pws->cur_font;
    pws->saved_font_flags = u16(f->attributes);
    pws->saved_font_size = u16(f->size);
    pws->G_rotate = i16(f->rotation);
    pws->saved_font_rgb = pws->current_font_rgb;
}

u16 restore_font()
{
    PWS* pws = krt_pws();
    return want_font(pws->hDC, pws->saved_font_rgb, 252, pws->saved_font_flags, pws->saved_font_size, 0);
}

void get_font_info(uchar* face, u16* font, u32* flags, u16* size, u32* rgb)
{
    PWS* pws = krt_pws();
    const font_c* f = pws->cur_font < most_fonts ? gbl->fonts[pws->cur_font] : nullptr;
    if (face) cpn(f ? f->face : nullptr, face, 40);
    if (font) *font = pws->last_font;
    if (flags) *flags = f ? f->attributes : 0;
    if (size) *size = pws->last_font_size;
    if (rgb) *rgb = pws->current_font_rgb;
}

HFONT set_outtrm_font() { return gbl->G_outtrm_font = krt_pws()->screen_font; }

void test_font_size() { krt_pws(); }

// Width of a date as text at the present scale: what keeps texts in proportion to their boxes.
static u16 date_width(PWS* pws)
{
    for (u16 tries = 0; tries < 100; ++tries) {
        const u16 width = measure_text(1, "00/00/0000", "ARIAL", 0, 16, 0);
        if (width) return width;
        get_new_dc(pws);
    }
    return 1;
}

// Texts grow with the narrower side of the window, so that they fit their boxes in both directions.
void font_adjust()
{
    PWS* pws = krt_pws();
    WithBits screen_measures(pws->G_3control, GC3_PRINTER_METRICS, false);
    i16& scale = pws->font_size_adj;
    pws->font_width_adj = pws->font_height_adj = scale = 100;
    pws->font_space_adj = 0;
    SetTextCharacterExtra(pws->hDC, 0);
    if (!pws->orig_length) pws->orig_length = date_width(pws);
    const u16 wanted = std::min<u16>(std::min(pws->x_adj, pws->y_adj), 1000);
    if (wanted == 100) return;

    static std::atomic<i16> fitted[1001];  // every trial makes a font: each size is fitted once a process
    if (const i16 known = fitted[wanted]) {
        scale = known;
        return;
    }
    const i32 goal = wanted * pws->orig_length / 100;
    for (i16 step : {10, 1}) {
        while (date_width(pws) > goal && scale > 1) scale = std::max<i16>(i16(scale - step), 1);
        while (date_width(pws) < goal && scale <= 1000) scale = i16(scale + step);
    }
    fitted[wanted] = scale = std::max<i16>(i16(scale - 1), 1);
}
