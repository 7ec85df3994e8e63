// Texts with markup for everybody: painted in a box, or measured.
#include "canvas.h"
#include "print.h"

namespace
{

// A field that is only shown: what keyentry needs to paint a text and come back.
struct Shown {
    // The field points into this object, at its picture and colours, so a Shown must stay where it
    // was made and outlive the call that paints it. Text and box are borrowed from the caller.
    Shown(ctext text, pcoord* box)
    {
        f.picture = picture;
        f.value = const_cast<uchar*>(static_cast<const uchar*>(text));  // display-only: nothing is written to it
        f.options = PA_DISPLAY;
        f.xyz = box;
        f.rgb = &colours;
    }
    uchar picture[2] = {'~', 0};
    pcolor colours{};
    INP f{};
};

bool wants_printer(const PWS* pws, u16 device)
{
    // Device 2 is the printer, and 0 means wherever output goes at the moment; other numbers mean
    // the screen.
    return device == 2 || (!device && pws->hDC && pws->hDC == pws->G_printerDC);
}

HDC measuring_context(const PWS* pws, u16 device)
{
    const bool current = pws->G_9control & GC9_MEASURE_CURRENT;
    HDC dc = 0;
    // The contexts kept for measuring come first, unless GC9_MEASURE_CURRENT asks for those in
    // use.
    if (wants_printer(pws, device) && (pws->measure_ptrDC || pws->G_printerDC))
        dc = current || !pws->measure_ptrDC ? pws->G_printerDC : pws->measure_ptrDC;
    else
        dc = current || !pws->measure_scrDC ? pws->hDC : pws->measure_scrDC;
    if (dc) return dc;
    const PWS* parent = pws->parentPWS;
    if (parent && parent->hDC) return parent->hDC;
    // The own context can still be there: a forced printer measurement without a G_printerDC
    // arrives here with dc at zero.
    return pws->hDC ? pws->hDC : pws->G_printerDC;
}

i32 measure_marked(PWS* pws, HDC dc, ctext text, pcoord* box)
{
    // A selection must not take part in the measuring, and a rotation chosen by the text's codes
    // must not remain.
    const Keep selection(pws->G_drag_x1, i16(0)), turn(pws->G_rotate);
    const u16 font = pws->cur_font, size = pws->last_font_size;
    const COLORREF colour = pws->current_font_rgb;
    keyentry_static* own = block_of(pws);
    std::string_view rest = text.whole();
    i32 width = 0;
    while (!rest.empty()) {  // in pieces that the work areas hold
        // 5000 characters are measured as 2048, 2048 and 904, and their widths are added up.
        const std::string piece(rest.substr(0, 2048));
        rest.remove_prefix(piece.size());
        Shown shown(piece.c_str(), box);
        shown.f.measure_only = 1;
        shown.f.dc = dc;
        uchar area[sizeof own->work_area];
        // An input may be under way in the same block, and keyentry uses this area for the text it
        // measures.
        std::memcpy(area, own->work_area, sizeof area);
        keyentry(&shown.f);
        std::memcpy(own->work_area, area, sizeof area);
        width += shown.f.width_out;
    }
    // The text's codes chose fonts and colours, perhaps in the context in which a text is being painted right now.
    pws->cur_font = font;
    // Font 254 stands for the one now selected, so cur_font has to be put back first. The size
    // follows afterwards, as this call may set it.
    want_font(dc, colour, 254, 0, 0, 0);
    pws->last_font_size = size;
    return width;
}

// A brace, a tab or a carriage return needs the full painter; other texts are measured directly.
bool has_markup(ctext text) { return srhm(text, "{\t\r") != 0; }

i32 measure_plain(PWS* pws, HDC dc, ctext text, u8 font, u32 flags, u16 size)
{
    want_font(dc, pws->current_font_rgb, font, flags, size, 0);  // text may be on its way to the same context
    const i32 extra = pws->font_space_adj + (flags & 0x200 ? 3 : flags & 0x100 ? 1 : 0);
    SetTextCharacterExtra(dc, extra);
    std::string shown(text.whole());
    // "ab[[x]]cd" is measured as "abcd". The search continues at the same place, so a remark right
    // behind is found too; one without an end counts as text.
    for (size_t open = 0; (open = shown.find("[[", open)) != shown.npos;) {  // remarks take no room
        const size_t close = shown.find("]]", open);
        if (close == shown.npos) break;
        shown.erase(open, close + 2 - open);
    }
    SIZE measured{};
    GetTextExtentPoint32A(dc, shown.data(), i32(shown.size()), &measured);
    // Spacing belongs to the context and would otherwise spread to the texts painted next.
    if (extra != pws->font_space_adj) SetTextCharacterExtra(dc, pws->font_space_adj);
    // The flag 0x10000 asks for the height instead of the width.
    return flags & 0x10000 ? measured.cy : measured.cx;
}

}  // namespace

i32 measure_as(PWS* pws, u16 device, ctext text, u16 font, u16 size, u32 flags)
{
    const DrawingLock lock(pws);
    const WithBits measuring(pws->G_2control, GC2_MEASURING);
    const HDC dc = measuring_context(pws, device);
    if (!dc) return 0;
    if (!has_markup(text)) return measure_plain(pws, dc, text, u8(font), flags, size);
    pcoord box{};
    box.font_size = uchar(size);
    box.font_no = uchar(font);
    box.font_flags = flags;
    return measure_marked(pws, dc, text, &box);
}

i32 measure_text(u16 device, ctext text, ctext fontname, u16 fontnum, u16 size, u32 flags)
{
    PWS* pws = krt_pws();
    if (*fontname) fontnum = add_font(fontname);
    const prompt_c* first = pws->pmtrec[1];  // its caption sets the tone of the screen
    // Without a size, a named font takes that of the first prompt's caption or else the general
    // one; without a font either, the selected font is measured as it is.
    if (!size) {
        if (!fontnum)
            fontnum = 0xFFFE;  // the font now selected
        else
            size = first && first->label_box.font_size ? first->label_box.font_size : gbl->G_font_size;
    }
    if (!flags && first) flags = first->label_box.font_flags;
    return measure_as(pws, device, text, fontnum, size, flags);
}

i32 measure_text_xyz(u16 device, ctext text, pcoord* box)
{
    PWS* pws = krt_pws();
    const DrawingLock lock(pws);
    const WithBits measuring(pws->G_2control, GC2_MEASURING);
    // Unlike measure_as, this doesn't turn to the parent's context: if there is none here, the
    // width is 0.
    const HDC screen = pws->measure_scrDC ? pws->measure_scrDC : pws->hDC;  // made with the first change of size
    const HDC paper = pws->measure_ptrDC ? pws->measure_ptrDC : pws->G_printerDC;
    const HDC dc = wants_printer(pws, device) ? paper : screen;
    if (!dc) return 0;
    if (!has_markup(text)) return measure_plain(pws, dc, text, box->font_no, box->font_flags, box->font_size);
    return measure_marked(pws, dc, text, box);
}

i32 print_text_xyz(ctext text, COLORREF fore, COLORREF back, pcoord* box)
{
    PWS* pws = krt_pws();
    Shown shown(text, box);
    shown.colours.rgb_bottom = shown.colours.rgb_top = back;
    shown.colours.rgb_text = fore;
    // The text's codes may change the font, which whoever is painting gets back afterwards.
    save_font();
    {
        const Keep selection(pws->G_drag_x1, i16(0));
        keyentry(&shown.f);
    }
    restore_font();
    return shown.f.width_out;
}

i32 print_text(ctext text, u16 x, u16 y)
{
    pcoord box{};
    box.x = x;
    box.y = y;
    // The box is made from the text's own width at the size it is printed in, with three units to
    // spare.
    box.w = u16(measure_text(0, text, nullptr, 0, 12, 0) + 3);
    box.d = 14;
    box.font_size = 12;
    return print_text_xyz(text, gbl->G_outtrm_color_fg, gbl->G_outtrm_color_bg, &box);
}

void outcolor(u16 row, u16 col, uchar c, COLORREF fore, COLORREF back, u16 count)
{
    uchar text[200];
    outpos(row, col);
    const Keep text_colour(gbl->G_outtrm_color_fg, fore), ground(gbl->G_outtrm_color_bg, back);
    // 199 characters and the closing zero fill the buffer, so a larger count is cut.
    outstr(_chars(text, c, std::min<u16>(count, 199)));
}
