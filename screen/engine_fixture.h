// A screen made of a few lines of text, without a window. For the tests of the running half.
#pragma once
#include "painting/painting_fixture.h"
#include "internal.h"

namespace engine_test
{

struct Spec {
    const char* label = "";
    i32 x = 0, y = 0;
    u64 action = 0;
    i32 group = 0, lines = 1, most = 0, next = 0;
    const char* page = "";
};

inline const u64 bar_beside_list = PA_CONTROL | PAH_SCROLL_BAR | PA_LIST_ROW;

class Screen : public painting_test::Painted
{
protected:
    void SetUp() override
    {
        ready_process();
        pws = CreatePWS(nullptr);
        raise_use(pws);
        pws->x_adj = pws->y_adj = 100;
        pws->screenMMD = rctmp();
        pws->screenRCD = rctmp();
        pws->G_sc_page = 1;
        pws->G_fldlin = 1;
        fixput<u16>(pws->screenMMD, rec::screen::flags, SCRREC_POPUP_MENU);  // no bars of its own
    }

    void TearDown() override
    {
        fremod(std::exchange(pws->screenMMD, nullptr));
        fremod(std::exchange(pws->screenRCD, nullptr));
        lower_use(pws);
    }

    // Prompt 1 is the heading; the rest as told, 60 pixels wide and 20 deep a line.
    void build(const std::vector<Spec>& prompts)
    {
        put(1, {.label = "!", .action = PA_DISPLAY});
        for (size_t i = 0; i < prompts.size(); ++i) put(u16(i + 2), prompts[i]);
        nullscreenarrays(pws->screenMMD);
    }

    void put(u16 line, const Spec& s)
    {
        namespace f = rec::screen;
        set(f::label, line, s.label);
        set(f::picture, line, "~");
        set(f::caption_x, line, std::to_string(s.x));
        set(f::caption_y, line, std::to_string(s.y));
        set(f::value_x, line, std::to_string(s.x));
        set(f::value_y, line, std::to_string(s.y));
        set(f::value_w, line, "60");
        set(f::value_d, line, std::to_string(20 * s.lines));
        set(f::action, line, std::to_string(i64(s.action)));
        set(f::group, line, std::to_string(s.group));
        set(f::lines_shown, line, std::to_string(s.lines));
        set(f::lines_max, line, std::to_string(s.most));
        set(f::next, line, std::to_string(s.next));
        set(f::page, line, s.page);
    }

    void set(i32 field, u16 line, const std::string& text) { fdput(pws->screenMMD, field, line, text.c_str()); }
    void value(u16 prompt, u16 line, const char* text) { fdput(pws->screenRCD, prompt, line, text); }
    std::string value(u16 prompt, u16 line) const { return std::string(ctext(fdget(nullptr, prompt, line)).line()); }
};

}  // namespace engine_test
