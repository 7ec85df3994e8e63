// Pieces of a screen's window: kept while something lies over them, shown again, written on.
#include "corelink.h"

namespace
{

struct SavedPixels {
    HBITMAP picture;  // first: the buffer's handle deletes it
    i32 x, y, w, d;
};

struct Canvas {  // a memory context with a bitmap in it for the length of a block
    Canvas(HDC like, HBITMAP bitmap) : dc(CreateCompatibleDC(like)), before(SelectObject(dc, bitmap)) {}
    ~Canvas()
    {
        SelectObject(dc, before);
        DeleteDC(dc);
    }
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;
    HDC dc;
    HANDLE before;
};

MMD* save_pixels(PWS* pws, const SavedPixels& area)
{
    if (!pws->screenDC || area.w <= 0 || area.d <= 0) return nullptr;
    MMD* image = getmod(sizeof(SavedPixels));
    if (!image) return nullptr;
    DrawingLock lock(pws);
    auto* saved = reinterpret_cast<SavedPixels*>(image->MMD_buf);
    *saved = area;
    saved->picture = CreateCompatibleBitmap(pws->screenDC, area.w, area.d);
    if (!saved->picture) {
        fremod(image);
        return nullptr;
    }
    image->MMD_flag |= MMDF_DRAWING;
    const Canvas canvas(pws->screenDC, saved->picture);
    const HDC plain = pws->memDC ? pws->memDC : pws->screenDC;  // without the VOID mark, which comes back by itself
    BitBlt(canvas.dc, 0, 0, area.w, area.d, plain, area.x, area.y, SRCCOPY);
    return image;
}

void put_back(PWS* pws, const SavedPixels& saved)
{
    DrawingLock lock(pws);
    const Canvas canvas(pws->screenDC, saved.picture);
    for (const HDC target : {pws->screenDC, pws->memDC})
        if (target) BitBlt(target, saved.x, saved.y, saved.w, saved.d, canvas.dc, 0, 0, SRCCOPY);
}

thread_local i32 text_row, text_column;

}  // namespace

MMD* pshpop(u16 flag, MMD* image, i32 y, i32 x, i32 w, i32 d)
{
    constexpr u16 save = 0, save_under_button = 0x100, forget = 17;
    PWS* pws = krt_pws();
    if (flag == save || flag == save_under_button) return image ? nullptr : save_pixels(pws, {0, x, y, w, d});
    if (!image || !(image->MMD_flag & MMDF_DRAWING)) return nullptr;
    if (flag != forget) put_back(pws, *reinterpret_cast<const SavedPixels*>(image->MMD_buf));
    fremod(image);
    return nullptr;
}

void inval_rect(i32 x, i32 y, i32 w, i32 d)
{
    const RECT area{x, y, x + w, y + d};
    if (const HWND window = krt_pws()->app_handle) pf_window_touch(window, &area);
}

void TransBlt(HDC dc, i32 x, i32 y, i32 w, i32 d, const uchar* pixels, u32 colour)
{
    if (!pixels || w <= 0 || d <= 0) return;
    BITMAPINFO format{};
    format.bmiHeader = {sizeof(BITMAPINFOHEADER), w, d, 1, 24, 0, 0, 0, 0, 0, 0};
    void* rows = nullptr;
    const HBITMAP bitmap = CreateDIBSection(dc, &format, 0, &rows, 0, 0);
    if (!bitmap) return;
    std::memcpy(rows, pixels, size_t((w * 3 + 3) & ~3) * size_t(d));
    {
        const Canvas canvas(dc, bitmap);
        TransparentBlt(dc, x, y, w, d, canvas.dc, 0, 0, w, d, colour);
    }
    DeleteObject(bitmap);
}

// Row -1 stands for commands of the text cursor, which no window has.
void outpos(i32 row, i32 col)
{
    if (row < 0) return;
    text_row = row;
    text_column = col;
}

void outstr(ctext text)
{
    PWS* pws = krt_pws();
    const std::string_view line = text.line();
    if (!pws->screenDC || line.empty()) return;
    const i32 x = text_column * gbl->G_standard_col, y = text_row * gbl->G_standard_row;
    DrawingLock lock(pws);
    for (const HDC dc : {pws->screenDC, pws->memDC}) {
        if (!dc) continue;
        const HANDLE font = gbl->G_outtrm_font ? SelectObject(dc, gbl->G_outtrm_font) : 0;
        const COLORREF fore = SetTextColor(dc, gbl->G_outtrm_color_fg), back = SetBkColor(dc, gbl->G_outtrm_color_bg);
        const i32 mode = SetBkMode(dc, OPAQUE);
        TextOutA(dc, x, y, line.data(), i32(line.size()));
        SetBkMode(dc, mode);
        SetBkColor(dc, back);
        SetTextColor(dc, fore);
        if (font) SelectObject(dc, font);
    }
    text_column += i32(line.size());
}
