// The part of the screen that a field may paint on, below a message box.
#include "canvas.h"

const help_box* shown_box(const PWS* pws)
{
    return pws->G_hlpmsgMMD ? reinterpret_cast<const help_box*>(pws->G_hlpmsgMMD->MMD_buf) : nullptr;
}

static bool touches(const help_box& box, const pcoord& field)
{
    return field.x <= box.x + box.w && field.x + field.w >= box.x && field.y <= box.y + box.d &&
           field.y + field.d >= box.y;
}

Canvas::Canvas(PWS* pws, const INP* field) : dc(field->dc), box_(shown_box(pws))
{
    if (dc != pws->screenDC) return;
    back = pws->memDC;
    if (box_ && field->xyz && !(pws->G_8control & GC8_HELP_UNPROTECTED) && touches(*box_, *field->xyz)) {
        under = box_->save_dc;
        SetBkMode(under, TRANSPARENT);
    }
}

i32 Canvas::width(const uchar* text, i32 count) const
{
    SIZE size{};
    GetTextExtentPoint32A(dc, text, count, &size);
    return size.cx;
}

void clip_to(const PWS* pws, HDC dc, const RECT* area)
{
    const HRGN region = area ? CreateRectRgn(area->left, area->top, area->right, area->bottom) : 0;
    for (const HDC to : {dc, dc == pws->screenDC ? pws->memDC : HDC(0)}) {
        if (!to) continue;
        SelectClipRgn(to, region);
        if (pws->G_hlpmsgMMD && pws->G_hlp_w && (to == pws->screenDC || to == pws->memDC)) {
            ExcludeClipRect(to, pws->G_hlp_x, pws->G_hlp_y, pws->G_hlp_x + pws->G_hlp_w, pws->G_hlp_y + pws->G_hlp_d);
        }
    }
    if (region) DeleteObject(region);
    if (const help_box* box = dc == pws->screenDC ? shown_box(pws) : nullptr) {  // its pixels have their own origin
        const HRGN inside =
            area ? CreateRectRgn(area->left - box->x, area->top - box->y, area->right - box->x, area->bottom - box->y)
                 : 0;
        SelectClipRgn(box->save_dc, inside);
        if (inside) DeleteObject(inside);
    }
}
