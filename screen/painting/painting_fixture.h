// A workspace whose window is a bitmap, with prompts placed by the test. For the tests of the painting half.
#pragma once
#include <gtest/gtest.h>
#include "painting.h"
#include "rec/screen.h"

namespace painting_test
{

// Gives each test a fresh workspace that paints into bitmaps instead of a window. SetUp prepares
// the process-wide settings once, then creates the workspace with its contexts. A test places
// prompts with add(), moves the mouse with point(), calls the code under test and may read the
// result with pixel(). The contexts are deleted in TearDown.
struct Boxed {
    i32 x, y, w, d;
};

class Painted : public ::testing::Test
{
protected:
    static constexpr i32 width = 400, depth = 300;

    void SetUp() override
    {
        ready_process();
        pws = CreatePWS(nullptr);
        // At 100 per cent, sizes and positions in the tests are plain pixels.
        pws->x_adj = pws->y_adj = 100;
        // Both names stand for one context, which is the condition for draw_twice to paint memDC
        // too.
        pws->screenDC = pws->hDC = context();
        pws->memDC = context();
        pws->measure_scrDC = CreateCompatibleDC(pws->screenDC);
        pws->screenMMD = rctmp();
        pws->screenRCD = rctmp();
        pws->screen_painted = 1;
        pws->G_sc_page = 1;
        pws->G_fldlin = 1;
        cpn("ARIAL", pws->font_names[0], 31);
    }

    void TearDown() override
    {
        // hDC is left out of the list because it is the same context as screenDC and must not be
        // deleted twice.
        for (HDC dc : {pws->measure_scrDC, pws->memDC, pws->screenDC}) DeleteDC(dc);
        pws->screenDC = pws->hDC = pws->memDC = pws->measure_scrDC = 0;
        fremod(std::exchange(pws->screenMMD, nullptr));
        fremod(std::exchange(pws->screenRCD, nullptr));
    }

    static HDC context()
    {
        const HDC dc = CreateCompatibleDC(0);
        SelectObject(dc, CreateCompatibleBitmap(dc, width, depth));
        SetBkMode(dc, TRANSPARENT);
        return dc;
    }

    // What the host does before the first screen.
    static void ready_process()
    {
        // auxDC doubles as the sign that the settings are made, so later tests skip them.
        if (gbl->auxDC) return;
        for (u32 i = 0; i < 32; ++i) gbl->G_colors[i] = 0x010203 * (i + 1);
        gbl->G_colors[0] = 0;
        gbl->G_colors[4] = 0xFFFFFF;
        gbl->G_colors[13] = 0x0000C0;
        cpn("ARIAL", gbl->G_system_font, 31);
        cpn("ARIAL", gbl->G_system_mask_font, 31);
        gbl->G_font_size = gbl->G_mask_font_size = 16;
        gbl->auxDC = context();
        gbl->G_max_bitmaps_allowed = 120;
    }

    // Numbers start at 1, since the counter is raised before it is used. Slot 0 stays free: 0
    // means no prompt to the code under test. The record is zeroed, so margins, level and top line
    // are 0 until a test sets them.
    u16 add(Boxed label, Boxed value, u64 action = 0, u16 lines = 1, u16 group = 0)
    {
        auto* p = static_cast<prompt_c*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(prompt_c)));
        const auto put = [](pcoord& box, const Boxed& at) {
            box.x = u16(at.x), box.y = u16(at.y), box.w = u16(at.w), box.d = u16(at.d);
            box.font_size = 16;
        };
        put(p->label_box, label);
        put(p->value_box, value);
        p->action = action;
        p->lines = lines;
        p->group = group;
        p->maxlines = -1;
        pws->pmtrec[++pws->maxprompt] = p;
        return pws->maxprompt;
    }

    void point(i32 x, i32 y)
    {
        pws->G_mouse_x = i16(x);
        pws->G_mouse_y = i16(y);
    }

    // Reads the window's context, not the back buffer.
    COLORREF pixel(i32 x, i32 y) const { return GetPixel(pws->screenDC, x, y); }

    PWS* pws = nullptr;
};

}  // namespace painting_test
