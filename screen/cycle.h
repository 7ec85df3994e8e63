// One prompt on its way to the screen: hidden or not, filled from its default, caption, value, enlarged when its
// text does not fit, and at last edited.
#pragma once
#include "painting/painting.h"
#include "rec/screen.h"

constexpr u16 CF_AS_CURRENT = CF_CURRENT | CF_INPUT | CF_BAR;
constexpr u16 CF_LIT_BAR = CF_CURRENT | CF_BAR;

constexpr u16 CF_REST = CF_TEXT_ONLY | CF_INPUT;  // keys and clicks are waited for where nothing can be typed

class Cycle
{
public:
    Cycle(PWS* pws, u16 flag) : pws(pws), flag(flag), row(pws->G_prompt), p(record_of(pws, row)) {}
    u16 run();

private:
    enum outcome : u16 { NOT_PAINTED = 0, PAINTED = 1, ENLARGED = 2, GO_ON = 0xFFFF };

    PWS* pws;
    u16 flag, row;
    prompt_c* p;
    u64 A = 0;  // the prompt's action word as this painting sees it
    u32 press_marks = 0;
    INP inp{};
    pcolor colours{};  // of the line that is painted or edited
    u16 free_length = 0;
    bool big_picture = false;  // the picture is that of the enlarged prompt
    uchar picture[600] = {}, text[2050] = {}, nothing[1] = {};

    // cycle.cpp
    bool on_page();
    bool hidden();
    void fill_in_default();
    void fill_in_dates();
    void set_options();
    void colour_markup(const uchar* text);
    outcome paint_label();
    void label_colours(pcolor& c, u16& lit, const uchar* name) const;
    u16 picture_type(bool list_member) const;
    outcome paint_value();
    void take_picture();
    void layout_text();
    void paint_box(u16 member, const prompt_c& m, u32 flags, u16 line, pcolor& c);
    void paint_lines(u16 member, prompt_c& m, const uchar* picture, u16 length);
    bool scroll_into_view();
    void calm_edges(pcolor& c) const;
    void repaint_list();
    void line_colours();
    outcome paint_line();
    u16 leader() const { return leader_of(pws, row); }
    bool in_list() const { return p->group && p->lines > 1; }  // a column: what is lit there is the cell
    bool is_drag() const { return pws->G_lbuttondown && pws->drag_prompt; }
    bool report() const { return pws->G_2control & GC2_REPORT_VIEW; }

    // enlarge.cpp
    bool has_big_form() const;
    outcome enlarge_label();
    void enlarge_value();
    outcome enlarge_for_input();

    // input.cpp
    struct Input;
    outcome input();
};
