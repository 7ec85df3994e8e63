// Help and message boxes, seen from the screen under them: asked for, taken away, put aside.
#include "canvas.h"
#include "rec/screen.h"

static i32 help_lock = 0;  // one thread at a time takes boxes away

MMD* help()
{
    PWS* pws = krt_pws();
    const ctext text(fdget(pws->screenMMD, rec::screen::help, pws->G_prompt));
    if (text.line().empty()) return nullptr;
    pws->G_1control &= ~GC1_F1_IS_KEY;
    MMD* box = errmsg(MSGF_PROMPT_HELP, nullptr);
    keyentry_static* own = block_of(pws);
    if (box) own->help_prompt = i16(pws->G_prompt);
    if (pws->G_1control.fetch_and(~GC1_F1_IS_KEY) & GC1_F1_IS_KEY) own->help_state = 2;
    pws->G_5control |= GC5_HELP_FOLLOWS;
    return box;
}

static void drop(HDC dc, HANDLE before, HBITMAP bitmap)
{
    SelectObject(dc, before);
    DeleteObject(bitmap);
}

static void copy_back(const PWS* pws, HDC from, i32 x, i32 y, i32 w, i32 d)
{
    for (const HDC to : {pws->screenDC, pws->memDC}) {
        if (to) BitBlt(to, x, y, w, d, from, 0, 0, SRCCOPY);
    }
}

static void remove_box(PWS* pws)
{
    const auto open_clips = [&] {
        for (const HDC dc : {pws->screenDC, pws->memDC}) {
            if (dc) SelectClipRgn(dc, 0);
        }
    };
    open_clips();
    const help_box box = *shown_box(pws);
    copy_back(pws, box.save_dc, box.x, box.y, box.w, box.d);
    pws->G_10control |= GC10_INPUT_SEEN;  // a VOID mark had lost its part under the box
    for (MMD* extra : box.extra) {
        if (extra) fremod(extra);
    }
    drop(box.save_dc, box.save_old, box.save_bitmap);
    if (box.save_dc == pws->under_hlpDC)
        pws->G_10control &= ~GC10_HELP_DC_LENT;
    else
        DeleteDC(box.save_dc);
    drop(box.box_dc, box.box_old, box.box_bitmap);
    DeleteDC(box.box_dc);
    pws->G_hlp_x = pws->G_hlp_y = pws->G_hlp_w = pws->G_hlp_d = 0;
    pws->G_control &= ~GC_BOX_SHOWN;
    pws->G_5control &= ~GC5_HELP_FOLLOWS;  // the next box may be the answer to what was typed
    pws->G_hlppmt = 0;
    if (pws->inps) pws->inps->help_prompt = 0;
    fremod(std::exchange(pws->G_hlpmsgMMD, nullptr));  // last: without it another thread may bring the next box
    if (!pws->app_handle) return;
    pws->G_6control &= ~GC6_HOT_TEXT;
    if (pws->G_help_hotdata) fremod(std::exchange(pws->G_help_hotdata, nullptr));
}

// False while another thread draws: it may need the box to go first, so this thread holds neither lock meanwhile.
static bool try_to_remove(PWS* pws, const MMD* only = nullptr, u32 number = 0)
{
    const LockWord removing(help_lock);
    if (!pws->G_hlpmsgMMD) return true;
    if (only && (pws->G_hlpmsgMMD != only || only->MMD_age != number)) return true;
    if (!shown_box(pws)) {
        fremod(std::exchange(pws->G_hlpmsgMMD, nullptr));
        pws->G_hlp_w = pws->G_hlp_d = 0;
        return true;
    }
    const i16 drawing = lock_DC(pws);
    if (drawing == 1) return false;
    // While the system ends the lock is not waited for: the box stays for whoever still paints around it.
    if (!drawing && pws->DC_lock_id != GetCurrentThreadId()) return true;
    remove_box(pws);
    if (!drawing && pws->DC_lock_id == GetCurrentThreadId()) {
        pws->DC_lock_id = 0;
        pf_lock_free(&pws->DC_lock);
    }
    return true;
}

void unhelp()
{
    PWS* pws = krt_pws();
    if (!pws || (pws->G_2control & GC2_KEEP_HELP) || !pws->inps) return;
    while (pws->G_hlpmsgMMD && !try_to_remove(pws)) pause_ms(1);
    pws->G_control &= ~GC_BOX_SHOWN;
    pws->G_hlppmt = 0;
    pws->inps->help_prompt = 0;
}

// The next box, which may be a question, can come at the very moment in which the time of a notice is up.
void unhelp_notice(const MMD* box, u32 number)
{
    PWS* pws = krt_pws();
    if (!pws || pws->G_2control & GC2_KEEP_HELP) return;
    while (pws->G_hlpmsgMMD == box && !try_to_remove(pws, box, number)) pause_ms(1);
}

void rehelp() {}

namespace
{
struct SavedPixels {
    HBITMAP bitmap;
    i32 x, y, w, d;
    char tag[8];
};
}  // namespace

MMD* savehelp()
{
    const PWS* pws = krt_pws();
    const help_box* box = shown_box(pws);
    if (!box) return nullptr;
    MMD* saved = getmod(sizeof(SavedPixels));
    if (!saved) return nullptr;
    const HBITMAP bitmap = CreateCompatibleBitmap(pws->screenDC, box->w, box->d);
    if (!bitmap) {
        fremod(saved);
        return nullptr;
    }
    const HANDLE before = SelectObject(gbl->G_pp_memDC, bitmap);
    BitBlt(gbl->G_pp_memDC, 0, 0, box->w, box->d, pws->screenDC, box->x, box->y, SRCCOPY);
    SelectObject(gbl->G_pp_memDC, before);
    *reinterpret_cast<SavedPixels*>(saved->MMD_buf) = {bitmap, box->x, box->y, box->w, box->d, "bitmap"};
    return saved;
}

void restorehelp(MMD* record)
{
    PWS* pws = krt_pws();
    if (record && record->MMD_buf) {
        const SavedPixels saved = *reinterpret_cast<SavedPixels*>(record->MMD_buf);
        const HANDLE before = SelectObject(gbl->G_pp_memDC, saved.bitmap);
        copy_back(pws, gbl->G_pp_memDC, saved.x, saved.y, saved.w, saved.d);
        drop(gbl->G_pp_memDC, before, saved.bitmap);
        fremod(record);
    }
    if ((pws->G_4control & GC4_HELP_CLIPS) && pws->G_hlp_w) {
        ExcludeClipRect(pws->screenDC, pws->G_hlp_x, pws->G_hlp_y, pws->G_hlp_x + pws->G_hlp_w,
                        pws->G_hlp_y + pws->G_hlp_d);
    }
}

// The help of the screen's first prompt, while the pointer rests on something that can be clicked.
void mousehelp()
{
    PWS* pws = krt_pws();
    if (!is_hot_spot(nullptr) || (pws->G_7control & GC7_TOOLTIP_PENDING)) return;
    const AtPrompt first(pws, 1, pws->G_fldlin);
    uchar line_edit[offsetof(PWS, l_date) + sizeof(PWS::l_date) - offsetof(PWS, l_beg)];
    std::memcpy(line_edit, &pws->l_beg, sizeof line_edit);
    help();
    std::memcpy(&pws->l_beg, line_edit, sizeof line_edit);
    {
        const Keep mouse_ends(pws->G_want_mouse_msg, u16(1));
        wait_for_key();
    }
    unhelp();
}
