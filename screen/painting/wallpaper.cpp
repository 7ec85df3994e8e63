// Two pictures that screens may lie on, tiled from the window's corner.
#include "painting.h"

namespace
{
constexpr u32 file_header = 14;
}

// Reads the slot's file and turns it into a bitmap that can be copied from.
static bool build(PWS* pws, u32 slot)
{
    const HANDLE file = gbl->wallpaper_file[slot];
    const u32 bytes = gbl->wallpaper_bytes[slot];
    if (!file || bytes < sizeof(BITMAPINFOHEADER)) return false;
    lseek_file(file, file_header);
    const Record data(getmod(bytes));
    if (!data) return false;
    for (u32 at = 0; at < bytes;) {
        const u32 piece = std::min(bytes - at, 0xFE00u);
        if (read_file(file, data->MMD_buf + at, piece) != i32(piece)) return false;
        at += piece;
    }
    if (!pf_dib_bytes(data->MMD_buf, bytes)) return false;
    const auto* header = reinterpret_cast<const BITMAPINFO*>(data->MMD_buf);
    const bool core = header->bmiHeader.biSize == sizeof(BITMAPCOREHEADER);
    const auto* old_header = reinterpret_cast<const BITMAPCOREHEADER*>(header);
    const i32 w = core ? old_header->bcWidth : header->bmiHeader.biWidth;
    const i32 d = core ? old_header->bcHeight : std::abs(header->bmiHeader.biHeight);
    const u16 bits = core ? old_header->bcBitCount : header->bmiHeader.biBitCount;
    if (bits == 8) {
        const uchar* table = data->MMD_buf + header->bmiHeader.biSize;
        const u32 colours = !core && header->bmiHeader.biClrUsed ? header->bmiHeader.biClrUsed : 256;
        if (!gbl->wallpaper_palette[slot])
            gbl->wallpaper_palette[slot] =
                change_palette(reinterpret_cast<const u32*>(table), colours, gbl->wallpaper_palette[1 - slot]);
        gbl->palette_realised = 1;
    } else if (bits == 24) {
        set_palette();
    }
    if (gbl->wallpaper_bitmap[slot]) DeleteObject(gbl->wallpaper_bitmap[slot]);
    const HBITMAP bitmap = gbl->wallpaper_bitmap[slot] = CreateCompatibleBitmap(pws->hDC, w, d);
    if (!bitmap) return false;
    gbl->wallpaper_wd[slot] = u32(w & 0xffff) | u32(d) << 16;
    gbl->wallpaper_bpp[slot] = bits;
    if (slot == 0 && gbl->wallpaper_file[1] && !gbl->wallpaper_bpp[1]) build(pws, 1);
    const HANDLE before = SelectObject(gbl->auxDC, bitmap);
    StretchDIBits(gbl->auxDC, 0, 0, w, d, 0, 0, w, d, pf_dib_pixels(header), header, 0, SRCCOPY);
    SelectObject(gbl->auxDC, before);
    return true;
}

static void tile(PWS* pws, u32 slot, i32 x, i32 y, i32 w, i32 d)
{
    const i32 width = i32(gbl->wallpaper_wd[slot] & 0xffff), depth = i32(gbl->wallpaper_wd[slot] >> 16);
    if (w <= 0 || d <= 0 || !width || !depth) return;
    const HANDLE before = SelectObject(gbl->auxDC, gbl->wallpaper_bitmap[slot]);
    gbl->wallpaper_on = 1;
    for (i32 py = y; py < y + d;) {
        const i32 from_y = py % depth, high = std::min(depth - from_y, y + d - py);
        for (i32 px = x; px < x + w;) {
            const i32 from_x = px % width, wide = std::min(width - from_x, x + w - px);
            draw_twice(pws, [&](HDC dc) { BitBlt(dc, px, py, wide, high, gbl->auxDC, from_x, from_y, SRCCOPY); });
            px += wide;
        }
        py += high;
    }
    SelectObject(gbl->auxDC, before);
}

void display_wallpaper(u16 pmt, u16 flags)
{
    PWS* pws = krt_pws();
    const prompt_c* p = record_of(pws, pmt);
    if (!p) return;
    const bool whole = flags & 0x8;
    u32 slot = (flags & 0x9) ? 1 : 0;
    if (!gbl->wallpaper_file[slot]) {
        if (whole) return;
        slot = 1 - slot;
    }
    if (!gbl->wallpaper_file[slot]) return;
    OwnerLock pictures(bitmap_lock);
    const bool stale = gbl->wallpaper_bpp[slot] == 8 && !gbl->palette_realised;
    if ((!gbl->wallpaper_bitmap[slot] || (flags & 0x4) || stale) && !build(pws, slot)) return;
    const auto cover = [&](const pcoord& b) {
        if (whole) return tile(pws, slot, b.x, b.y, b.w, b.d);
        tile(pws, slot, b.x + b.left_margin, b.y + b.top_margin, b.w - b.left_margin - b.right_margin,
             b.d - b.top_margin - b.bottom_margin);
    };
    cover(!whole && slot == 1 ? p->value_box : p->label_box);
    if (whole) cover(p->value_box);
}
