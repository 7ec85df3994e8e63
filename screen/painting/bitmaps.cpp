// Pictures on the screen, on paper and on the frame: in texts, beside prompts, and behind whole screens.
#include <optional>
#include "painting.h"
#include "rec/screen.h"

namespace
{
// The tables of pictures and the shared contexts belong to one painter at a time; its own calls go on.
class PictureLock : OwnerLock
{
public:
    PictureLock() : OwnerLock(bitmap_lock) {}
};

struct Name {
    uchar text[300] = {}, transparent[20] = {};
    u16 format = 0, type = 1;

    explicit Name(ctext name)
    {
        ucl(cpn(name, text, 259));
        const auto cut = [&](int at) { text[at - 1] = 0; };
        if (const int t = srhs(text, "/T=")) {
            cpn(text + t + 2, transparent, 19);
            cut(t);
        }
        if (const int f = behind_name('[')) {
            format = u16(sbtos(text + f));
            cut(f);
        }
        if (const int k = behind_name('(')) {
            type = u16(sbtos(text + k));
            cut(k);
        }
    }

private:
    int behind_name(char bracket) const  // "FIELD (2).PNG" is a name
    {
        const std::string_view whole = reinterpret_cast<const char*>(text);
        const size_t dot = whole.rfind('.'), at = whole.find(bracket, dot == whole.npos ? 0 : dot);
        return at == whole.npos ? 0 : int(at) + 1;
    }
};
}  // namespace

static bool begins(const uchar* name, const char* with) { return cmpbcn(name, with, int(std::strlen(with))) == 0; }
static bool paintable(const bitmap_c* b) { return b && (b->image || b->pixels || b->metafile); }

static void fit(bitmap_c* b, i32 w, i32 d)
{
    if (!b->scaled_image || b->scaled_width != w || b->scaled_depth != d) scale_bitmap(b, u32(w), u32(d));
}

static void draw_image(PWS* pws, const bitmap_c* b, i32 x, i32 y, i32 w, i32 d)
{
    draw_twice(pws, [&](HDC dc) { image_draw(b->scaled_image, dc, x, y, w, d); });
}

// One colour of the picture is left out. What is clear already stays so, and what lies below shines through the rest.
static void draw_without(PWS* pws, const bitmap_c* b, i32 x, i32 y, i32 w, i32 d, COLORREF left_out)
{
    bitmap_c rest = *b;
    rest.scaled_image = image_create(w, d, 32);
    if (!rest.scaled_image) return;
    const i32 bytes = image_bits(b->scaled_image) / 8;
    for (i32 row = 0; row < d; ++row) {
        const uchar* from = image_pixels(b->scaled_image) + row * image_pitch(b->scaled_image);
        uchar* to = image_pixels(rest.scaled_image) + row * image_pitch(rest.scaled_image);
        for (i32 column = 0; column < w; ++column, from += bytes, to += 4) {
            std::copy_n(from, 3, to);
            const bool is_left_out = u32(from[2] | from[1] << 8 | from[0] << 16) == (left_out & 0xFFFFFF);
            to[3] = is_left_out ? uchar(0) : bytes == 4 ? from[3] : uchar(255);
        }
    }
    draw_image(pws, &rest, x, y, w, d);
    image_free(rest.scaled_image);
}

static void draw(PWS* pws, bitmap_c* b, i32 x, i32 y, i32 w, i32 d, const uchar* left_out)
{
    if (w <= 0 || d <= 0) return;
    if (b->metafile) {
        draw_twice(pws, [&](HDC dc) { pf_metafile_draw(b->metafile, dc, x, y, w, d); });
    } else if (b->image) {
        fit(b, w, d);
        if (!b->scaled_image) return;
        if (*left_out && !(b->format & PICTURE_DIRECT))
            draw_without(pws, b, x, y, w, d, trans_color(left_out));
        else
            draw_image(pws, b, x, y, w, d);
    } else if (b->pixels && w < 2000 && d < 2000) {
        const i32 pw = b->show_width, pd = b->show_depth;
        const COLORREF colour = *left_out ? trans_color(left_out) : b->trans_color;
        draw_twice(pws, [&](HDC dc) { TransBlt(dc, x, y, pw, pd, b->pixels->MMD_buf, colour); });
    }
}

u16 paint_bitmap(ctext bitmap_name, u16 left, u16 top, u32 w, u32 d, u16 flag)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    PictureLock pictures;
    Name name(bitmap_name);
    if (!*name.text || ((pws->G_9control & GC9_DATABASE_PICTURES) && srhm(name.text, ".\\/"))) return 0;
    const bool inches = (flag & 3) == 3, unscaled = flag & 0x4, percentages = flag & 0x10;
    i32 x = left, y = top;
    if (pws->hDC && pws->hDC == pws->G_printerDC && !*name.transparent) {
        const i32 mode = SetStretchBltMode(pws->hDC, HALFTONE);
        load_bitmap(pws, name.text, name.format, u16(name.type | (unscaled ? 0x20 : 0)), i16(x), i16(y), w, d,
                    inches ? 0x5 : 0x1);
        SetStretchBltMode(pws->hDC, mode);
        return 0;
    }

    bitmap_c* b = nullptr;
    if (pws->G_6control & GC6_CENTRE_PICTURE) {
        const prompt_c* p = record_of(pws, pws->G_prompt);
        u16 nw = 0, nd = 0;
        b = bitmap_wd(name.text, name.format, name.type, &nw, &nd);
        if (!p || !b) return 0;
        if (percentages) {
            b->x_percent = i32(w);
            b->y_percent = i32(d);
        }
        if (!b->x_percent) b->x_percent = 100;
        if (!b->y_percent) b->y_percent = 100;
        const i64 sw = i64(pws->x_adj) * b->x_percent * nw, sd = i64(pws->y_adj) * b->y_percent * nd;
        const pcoord& v = p->value_box;
        x = i32(v.x + v.w / 2 - sw / 20000);
        y = i32(v.y + v.d / 2 - sd / 20000);
        w = u32(sw / 10000);
        d = u32(sd / 10000);
        if (!w && !d) w = nw, d = nd;
        if (!(b->format & 3)) b = nullptr;
    }
    if (!b) {
        const bool own = begins(name.text, "ARRW_") || begins(name.text, "RSCROL");
        const u16 bits = own || (unscaled && !begins(name.text, "BIGVOID")) ? 0x20 : 0;
        b = load_bitmap(pws, name.text, name.format, u16(name.type | bits), 0, 0, w, d, inches ? 0x4 : 0);
        if (!paintable(b)) return 0;
        if (b->show_width) w = u32(b->show_width);
        if (b->show_depth) d = u32(b->show_depth);
    }
    const auto fade = [&](uchar opacity) {
        if (b->opacity != opacity && b->scaled_image) image_free(std::exchange(b->scaled_image, 0));
        b->opacity = opacity;
    };
    const uchar usual = b->opacity;
    if (*name.transparent >= '0' && *name.transparent <= '9') {
        fade(uchar(std::clamp<i32>(sbtos(name.transparent), 0, 100)));
        *name.transparent = 0;
    }
    if (!(pws->G_2control & GC2_MEASURING)) draw(pws, b, x, y, i32(w), i32(d), name.transparent);
    fade(usual);  // others show the same picture
    return u16(w);
}

// ---- pictures of prompts

// Shown strip by strip, so that the eye follows the mark across the document.
static void reveal(PWS* pws, const bitmap_c* b, i32 x, i32 y, i32 w, i32 d)
{
    RECT client{};
    GetClientRect(pws->app_handle, &client);
    constexpr i32 strip = 4;
    for (i32 y1 = 0; y1 < client.bottom; y1 += strip) {
        const HRGN region = CreateRectRgn(0, y1, client.right, y1 + strip);
        SelectClipRgn(pws->hDC, region);
        DeleteObject(region);
        if (pws->G_hlpmsgMMD && pws->G_hlp_w)
            ExcludeClipRect(pws->hDC, pws->G_hlp_x, pws->G_hlp_y, pws->G_hlp_x + pws->G_hlp_w,
                            pws->G_hlp_y + pws->G_hlp_d);
        if (pws->memDC) BitBlt(pws->hDC, 0, y1, client.right, strip, pws->memDC, 0, y1, SRCCOPY);
        image_draw(b->scaled_image, pws->hDC, x, y, w, d);
    }
    SelectClipRgn(pws->hDC, 0);
}

void display_bitmap(u16 pmt, u16 type)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    PictureLock pictures;
    prompt_c* p = record_of(pws, pmt);
    if (gbl->quit == 3 || (pws->G_9control & GC9_TEARDOWN) || !p) return;
    const i32 pressed = type >> 12 & 1;
    bitmap_c* b = nullptr;
    for (i32 t = std::min(type & 0xEFFF, 3); t > 0 && !b; --t) b = p->pmt_bitmap[t - 1];
    if (!paintable(b)) return;
    const pcoord& box = p->label_box;
    const i32 x = box.x + box.left_margin + p->bitmap_words[0] + pressed;
    const i32 y = box.y + box.top_margin + p->bitmap_words[1] + pressed;
    i32 w = b->show_width, d = b->show_depth;
    if (b->image) {
        w = p->aux1 ? p->aux1 : i32(i64(pws->x_adj) * b->x_percent * b->width / 10000);
        d = p->aux2 ? p->aux2 : i32(i64(pws->y_adj) * b->y_percent * b->depth / 10000);
        if (w > 0 && d > 0 && (pws->G_10control & GC10_STRIP_REVEAL)) {
            fit(b, w, d);
            if (b->scaled_image) reveal(pws, b, x, y, w, d);
            return;
        }
    }
    draw(pws, b, x, y, w, d, ctext());
}

static void place_picture(const PWS* pws, MMD* screen, u16 i, prompt_c& p, const bitmap_c* b)
{
    const auto offset = [&](i32 field) { return i32(sbtos(fdget(screen, field, i))); };
    p.bitmap_words[0] = i16((offset(rec::screen::bitmap_x) + (b ? b->x_offset : 0)) * pws->x_adj / 100);
    p.bitmap_words[1] = i16((offset(rec::screen::bitmap_y) + (b ? b->y_offset : 0)) * pws->y_adj / 100);
}

void setup_bitmaps(MMD* screen)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);
    PictureLock pictures;
    for (u16 i = 1; i <= pws->maxprompt; ++i)
        if (prompt_c* p = record_of(pws, i)) std::fill_n(p->pmt_bitmap, 3, nullptr);
    if (!fdlin(screen, rec::screen::bitmap)) return;
    for (u16 i = 1; i <= pws->maxprompt; ++i) {
        prompt_c* p = record_of(pws, i);
        uchar name[300];
        cpn(fdget(screen, rec::screen::bitmap, i), name, 299);
        if (!p || !*name) continue;
        for (u16 type = 1; type <= 3; ++type) {
            bitmap_c* b = load_bitmap(pws, name, 0, type, 0, 0, p->aux1, p->aux2, 0);
            if (!paintable(b)) continue;
            p->pmt_bitmap[type - 1] = b;
            place_picture(pws, screen, i, *p, b);
        }
    }
}

void pokebitmaparrays(MMD* screen)
{
    const PWS* pws = krt_pws();
    prompt_c* p = record_of(pws, pws->G_prompt);
    if (!p) return;
    const bitmap_c* shown = nullptr;
    for (const bitmap_c* b : p->pmt_bitmap)
        if (b) shown = b;
    place_picture(pws, screen, pws->G_prompt, *p, shown);
}

void zap_bitmap()
{
    PWS* pws = krt_pws();
    MMD* saved = std::exchange(pws->touch_bitmapMMD, nullptr);
    if (saved && (saved->MMD_flag & MMDF_DRAWING)) fremod(saved);
    pws->G_touch_bitmap = 0;
}

u16 unhot_bitmap()
{
    PWS* pws = krt_pws();
    const prompt_c* p = record_of(pws, std::exchange(pws->G_touch_bitmap, 0));
    if (!p) return 0;
    MMD* saved = std::exchange(pws->touch_bitmapMMD, nullptr);
    if (saved && (saved->MMD_flag & MMDF_DRAWING)) pshpop(13, saved, 0, 0, 0, 0);
    return !(p->action & PA_LIST_ROW);
}

// ---- pictures behind screens and on the frame

template <class Paint>
static bool paint_behind(PWS* pws, ctext bitmap_name, u32 w, u32 d, Paint&& paint)
{
    PictureLock pictures;
    Keep<HDC> aside(gbl->auxDC, gbl->G_aux_frameDC), second(gbl->G_pp_memDC, gbl->G_pp_frameDC);
    WithBits pixels(pws->G_4control, GC4_PIXEL_SIZES);
    const Name name(bitmap_name);
    bitmap_c* b = *name.text ? load_bitmap(pws, name.text, name.format, name.type, 0, 0, w, d, 0) : nullptr;
    if (!b) return false;
    paint(b);
    return true;
}

static void paint_on(HDC dc, bitmap_c* b, i32 x, i32 y)
{
    if (b->metafile)
        pf_metafile_draw(b->metafile, dc, x, y, b->show_width, b->show_depth);
    else if (b->image)
        image_draw(b->image, dc, x, y, b->show_width, b->show_depth);
    else if (b->pixels)
        TransBlt(dc, x, y, b->show_width, b->show_depth, b->pixels->MMD_buf, b->trans_color);
}

u16 paint_background_bitmap(ctext bitmap_name, u16 x, u16 y, u32 w, u32 d)
{
    PWS* pws = krt_pws();
    SelectClipRgn(pws->hDC, 0);
    protect_screens(pws->hDC, pws->hDC);
    const bool painted = paint_behind(pws, bitmap_name, w + 1, d + 1, [&](bitmap_c* b) {
        const COLORREF left_out = std::exchange(b->trans_color, 0xFF000000);  // a background shows all its colours
        paint_on(pws->hDC, b, x, y);
        b->trans_color = left_out;
    });
    return painted ? u16(w + 1) : u16(0);
}

u16 paint_frame_bitmap(ctext bitmap_name, u16 x, u16 y, u32 w, u32 d)
{
    PWS* pws = krt_pws();
    Keep<HDC> target(pws->hDC, gbl->frameDC);
    return paint_behind(pws, bitmap_name, w, d, [&](bitmap_c* b) { paint_on(gbl->frameDC, b, x, y); }) ? u16(w)
                                                                                                       : u16(0);
}
