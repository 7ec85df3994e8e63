// A prompt whose text does not fit is shown larger over its neighbours while it is edited.
#include "../cycle.h"

namespace
{
// Swaps a prompt's normal boxes for larger ones while it is edited. enlarge_for_input decides
// whether to do so and displays the same prompt again with CF_ENLARGE. enlarge_label chooses the
// caption and saves the normal boxes, and enlarge_value needs those saved boxes to place the
// value. The state is kept in pws, where big_prompt is the enlarged row or 0.
struct Place {
    i32 x, y, w, d;
};
}  // namespace

static i32 number(const PWS* pws, i32 field, u16 prompt) { return sbtos(fdget(pws->screenMMD, field, prompt)); }

// Scales both edges and subtracts, so that neighbouring boxes still meet after rounding. At 150
// percent x 3 and w 5 give x 4, right edge 12 and w 8. Depth is measured to the last row inside,
// hence the 1 taken off and added again. A width or depth of 0 stays 0, which enlarge_label reads
// as not given.
static Place scaled(const PWS* pws, const Place& at)
{
    const i32 across = pws->x_adj, down = pws->y_adj;
    Place r{at.x * across / 100, at.y * down / 100, 0, 0};
    if (at.w) r.w = across * (at.x + at.w) / 100 - r.x;
    if (at.d) r.d = down * (at.y + at.d - 1) / 100 - r.y + 1;
    return r;
}

static Place big_caption_place(const PWS* pws, u16 p)
{
    return scaled(pws, {number(pws, rec::screen::big_caption_x, p), number(pws, rec::screen::big_caption_y, p),
                        number(pws, rec::screen::big_caption_w, p), number(pws, rec::screen::big_caption_d, p)});
}
static Place big_value_place(const PWS* pws, u16 p)
{
    return scaled(pws, {number(pws, rec::screen::big_value_x, p), number(pws, rec::screen::big_value_y, p),
                        number(pws, rec::screen::big_value_w, p), number(pws, rec::screen::big_value_d, p)});
}

static void put(pcoord& box, const Place& at)
{
    box.x = u16(at.x), box.y = u16(at.y), box.w = u16(at.w), box.d = u16(at.d);
}

bool Cycle::has_big_form() const { return has_words(fdget(pws->screenMMD, rec::screen::big_picture, row)); }

Cycle::outcome Cycle::enlarge_label()
{
    const uchar* caption = fdget(pws->screenMMD, rec::screen::big_caption, row);
    if (!has_words(caption) && !has_big_form()) return PAINTED;
    if (pws->big_prompt) {
        pws->G_big_pmtno = pws->G_is_big_pmt = 0;
    } else if (pws->big_last_prompt != row) {
        uchar line[2050];
        cpn(fdget(nullptr, row, pws->G_fldlin), line, 2049);
        if (measure_text_xyz(1, line, &p->value_box) <= p->hsize && !(pws->G_3control & GC3_ENLARGE)) {
            pws->G_is_big_pmt = p->hsize;
            pws->G_big_pmtno = row;
            pws->big_last_prompt = 0;
            return PAINTED;
        }
        pws->G_big_pmtno = pws->G_is_big_pmt = 0;
        pws->big_last_prompt = row;
        pws->G_topline = top_line_of(pws, row);
    }
    const prompt_c* first = record_of(pws, p->group);
    if (first && (flag & CF_AS_CURRENT) && !(first->action & PA_NO_BAR)) {
        WithBits cells(pws->G_7control, GC7_BAR_PAINT);
        hi_lo_bar(1, flag);
    }
    const bool own_caption = has_words(caption);
    cpn(own_caption ? caption : fdget(pws->screenMMD, rec::screen::caption, row), text, 2048);
    // The boxes were saved when the prompt was enlarged; saving them again would replace the
    // normal ones with the larger ones.
    if (pws->big_prompt) return GO_ON;

    pws->big_label_save = p->label_box;
    pws->big_value_save = p->value_box;
    Place area = big_value_place(pws, row);
    if (!area.x) area.x = p->value_box.x;
    if (!area.y) area.y = p->value_box.y;
    if (!area.w) area.w = p->value_box.w;
    if (!area.d) area.d = p->value_box.d;
    WithBits enlarging(pws->G_9control, GC9_ENLARGING);
    pws->big_prompt = pws->big_last_prompt = row;
    rehelp();
    pws->bigpatMMD = pshpop(0, nullptr, area.y, area.x, area.w, area.d);
    if (own_caption) {
        const Place at = big_caption_place(pws, row);
        if (!pws->bigpmtMMD && at.w && at.d) pws->bigpmtMMD = pshpop(0, nullptr, at.y, at.x, at.w, at.d);
        put(p->label_box, at);
    }
    pws->G_control &= ~GC_STAY;
    return GO_ON;
}

void Cycle::enlarge_value()
{
    const pcoord &caption = p->label_box, &before = pws->big_label_save, &value = pws->big_value_save;
    Place at = big_value_place(pws, row);
    // The normal distance from label to value. With a gap of 5, a caption at 170 and an enlarged
    // value from 50 to 150, the depth grows from 100 to 115 and the value ends at 165.
    const i32 gap = value.y - before.y - before.d;
    // A caption below its enlarged value keeps its distance.
    if (gap >= 0 && caption.y - (at.y + at.d) > gap) at.d = caption.y - at.y - gap;
    put(p->value_box, at);
}

Cycle::outcome Cycle::enlarge_for_input()
{
    if (pws->keep_out || !((flag & CF_INPUT) || (pws->G_3control & GC3_ENLARGE)) || pws->big_prompt == row ||
        !has_big_form()) {
        if (pws->big_prompt != row) pws->big_last_prompt = 0;
        return GO_ON;
    }
    shrink_big_prompt();
    // Kept so that the edit column can be put back when the nested display does not enlarge.
    const u16 column = pws->l_edit;
    pws->G_5control &= ~GC5_HELP_FOLLOWS;
    u16 result;
    {
        // Makes a nested call of this method leave at its first test instead of enlarging again.
        Keep<u16> alone(pws->keep_out, 1);
        const u32 clips = pws->G_4control & GC4_HELP_CLIPS;
        result = display_prompt(CF_LABEL | CF_VALUE | CF_CURRENT | CF_LINE_GIVEN | CF_ENLARGE);
        // Only puts the bit back if it was set before; it does not clear one set meanwhile.
        pws->G_4control |= clips;
    }
    if (result != ENLARGED) {
        pws->l_edit = column;
        return GO_ON;
    }
    if (!(flag & CF_INPUT)) return PAINTED;
    take_picture();
    pws->aux_inp.first_shown = 1;  // there is room for the beginning again
    return GO_ON;
}
