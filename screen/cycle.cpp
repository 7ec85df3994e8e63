// One round of a running screen: defaults, the lit line, the cursor, the next event.
#include "cycle.h"
#include "print.h"
#include "own_attributes.h"

static uchar no_mask[] = "~";  // an empty value shows nothing, not the points and dashes of its picture

// The report viewer shows its lines in a prompt of its own, perhaps in its own colours.
static bool is_report_list(const PWS* pws, u16 prompt) { return pws->stt && pws->stt->list_prompt == prompt; }
static bool report_has_colours(const PWS* pws) { return pws->stt && pws->stt->own_colours; }

// The screen record keeps each property of the prompts as a field of its own, with the prompt
// number as the line number.
static const uchar* screen_line(const PWS* pws, i32 field, u16 prompt) { return fdget(pws->screenMMD, field, prompt); }

// ---- lists that are lit as a whole

namespace
{
// What painting a prompt means for the lit group. LEAVES first repaints the old group without its
// light; after LEAVES and ENTERS alike the group of the painted prompt, if it has one, is lit.
enum class Light { STAYS, LEAVES, ENTERS };
}

// Decides from the prompt and the flag alone, apart from marking G_still_lit when the prompt
// belongs to the group that is lit already.
static Light what_happens(PWS* pws, const prompt_c* p, u16 flag)
{
    const u16 group = p->group, coupled = pws->G_coupled_group;
    // This asks for both the bits of CF_LIT_BAR together, whereas the test for ENTERS is content
    // with any of them.
    const bool pair = (flag & CF_LIT_BAR) == CF_LIT_BAR;
    // A group goes by the number of a prompt, so its number also finds a record.
    const prompt_c* lit = record_of(pws, coupled);
    if (!group) return coupled && (flag & CF_CURRENT) && !(p->action & PA_LIST_ROW) ? Light::LEAVES : Light::STAYS;
    if (!coupled) return flag & CF_LIT_BAR ? Light::ENTERS : Light::STAYS;
    if (pair) return Light::LEAVES;
    if (group == coupled) {
        pws->G_still_lit = 1;
        return Light::STAYS;
    }
    // A lit group whose own prompt has both these marks keeps its light when the cursor moves to
    // another group.
    if (lit && (lit->action & PA_STARS) && (lit->action & PAH_JOIN_LINES)) return Light::STAYS;
    return (flag & CF_CURRENT) && !(p->action & PA_LIST_ROW) ? Light::LEAVES : Light::STAYS;
}

// Repaints the columns of the lit group without light. It runs Cycle directly and not
// display_prompt(), which would ask about the light again and come back here.
static void unlight(PWS* pws, u16 flag)
{
    const u16 coupled = pws->G_coupled_group;
    WithBits held(pws->G_2control, GC2_PAINT_OFF);
    WithBits marks(pws->G_2control, GC2_PRESS_OTHER | GC2_PRESS_SAME, false);
    AtPrompt place(pws, pws->G_prompt, pws->G_fldlin);
    // In a group pass the members are painted with the caller's flag less the bits 0x0818;
    // otherwise with caption and value.
    const u16 member_flag = flag & CF_GROUP_PASS ? flag & 0xF7E7 : CF_LABEL | CF_VALUE;
    if (!(flag & CF_GROUP_PASS)) {
        pws->G_still_lit = 0;
        pws->G_fldlin = 1;
    }
    const prompt_c* big = record_of(pws, pws->big_prompt);
    // An enlarged prompt of this group is shrunk first, since its columns are about to be painted
    // at their normal size.
    if (big && big->group == coupled) shrink_big_prompt();
    each_column(pws, coupled, [&](u16 i, const prompt_c& m) {
        if (is_bar(m.action)) return;
        pws->G_prompt = i;
        Cycle(pws, member_flag).run();
    });
}

// Lights the other columns of the group. The current one is left out because display_prompt()
// paints it afterwards with CF_LIT_BAR.
static void light(PWS* pws, u16 group, u16 flag)
{
    if (!(pws->G_9control & GC9_GROUP_WHOLE)) return;
    const u16 current = pws->G_prompt;
    const bool pair = (flag & CF_LIT_BAR) == CF_LIT_BAR;
    WithBits held(pws->G_2control, GC2_LABEL_PAINT | GC2_PAINT_OFF);
    WithBits marks(pws->G_2control, GC2_PRESS_OTHER | GC2_PRESS_SAME, false);
    WithBits lighting(pws->G_3control, GC3_GROUP_LIGHTING);
    WithBits bar(pws->G_9control, GC9_BAR_ALONE);
    AtPrompt place(pws, current, pws->G_fldlin);
    each_column(pws, group, [&](u16 i, const prompt_c& m) {
        if (i == current || is_bar(m.action)) return;
        pws->G_prompt = i;
        // Columns that only display are painted without the lit bits, so the light marks what can
        // be typed in.
        const u16 value = (m.action & PA_DISPLAY) || pair ? u16(CF_VALUE) : u16(CF_VALUE | CF_LIT_BAR);
        Cycle(pws, u16((flag & (CF_LINE_GIVEN | CF_GROUP_PASS)) | value)).run();
    });
}

// The way in for painting or reading the prompt in G_prompt. It settles which group is lit, then
// runs one Cycle. Returns 0 when there is no prompt or no record, or when the call just puts out a
// group's light.
u16 display_prompt(u16 flag)
{
    PWS* pws = krt_pws();
    if (!pws->G_prompt) return 0;
    DrawingLock drawing(pws);
    prompt_c* p = record_of(pws, pws->G_prompt);
    if (!p) return 0;
    if (pws->G_3control & GC3_LBX_ONLY) {  // the value may be half typed, and stays
        const u16 row = u16(std::max(pws->G_fldlin - top_line_of(pws, pws->G_prompt) + 1, 1));
        if (p->action & PA_LISTBOX) DisplayPrompt(CF_BAR, &p->value_box, &pws->G_mskp, "", pws->G_prompt, row);
        return 1;
    }
    if (!pws->in_hi_lo_bar && !(pws->G_9control & GC9_LINES_AS_ARE)) {
        const Light change = what_happens(pws, p, flag);
        if (change == Light::LEAVES) {
            unlight(pws, flag);
            // The full pair of bits on a grouped prompt asks for the light to go out, and that has
            // been done.
            if ((flag & CF_LIT_BAR) == CF_LIT_BAR && p->group) return 0;
        }
        if (change != Light::STAYS) {
            pws->G_coupled_group = p->group;
            if (p->group) {
                light(pws, p->group, flag);
                flag |= CF_LIT_BAR;
            }
        }
    }
    if (flag & CF_INPUT) {
        pws->G_2control &= ~GC2_PAINT_OFF;
        if (!pws->G_fldlin) pws->G_fldlin = 1;
    }
    const LikeItsPrompt measures(pws, p);
    const u16 result = Cycle(pws, flag).run();
    pws->G_2control &= ~GC2_LABEL_PAINT;
    return result;
}

// ---- one prompt

u16 Cycle::run()
{
    // NOT_PAINTED means there was nothing to paint. A prompt that is hidden returns PAINTED
    // further down, so callers can tell the two apart.
    if (!p || row > pws->maxprompt) return NOT_PAINTED;
    DrawingLock drawing(pws);
    const bool keeps_big = (pws->G_3control & (GC3_IDLE_OR_BAR | GC3_ENLARGE)) || pws->l_keyhit == MOUSE_DRAG;
    // Painting another prompt ends an enlargement, except while idle, while enlarging or during a
    // drag.
    if (!(flag & CF_ENLARGE) && pws->big_prompt && pws->big_prompt != row && !keeps_big) shrink_big_prompt();
    constexpr u32 marks = GC2_PRESS_OTHER | GC2_PRESS_SAME;
    // The press marks are taken out of the shared bits and kept for this round. They go back just
    // before the lit line is drawn, so captions and boxes painted earlier do not look pressed.
    press_marks = pws->G_2control.fetch_and(~marks) & marks;
    // A is this round's copy of the action bits. Changes to it end with the round, unless they are
    // written to p->action as well.
    A = p->action;
    if (hidden() || (pws->G_9control & GC9_PAINT_OFF)) return PAINTED;
    // Goes straight to input without painting: the prompt takes events but shows no caret and
    // accepts no changes.
    if ((flag & CF_REST) == CF_REST) {
        A = (A & ~u64(PA_DISPLAY)) | PA_READ_ONLY | PA_NO_CARET;
        return input();
    }
    // The line-move bit works once: reading it clears it. It lets this round's input into a prompt
    // that otherwise only displays.
    if ((flag & CF_INPUT) && (pws->G_control.fetch_and(~GC_LINE_MOVE) & GC_LINE_MOVE)) A &= ~u64(PA_DISPLAY);
    // Defaults come before dates, because a default may itself be a date expression that
    // fill_in_dates() has to work out.
    if ((flag & CF_DEFAULTS) && pws->G_fldlin == 1) fill_in_default();
    if (A & PA_DATE) fill_in_dates();
    // Reads A, so it must come after the changes to A above.
    set_options();
    outcome result = GO_ON;
    if (flag & CF_LABEL) result = paint_label();
    // A caption that ends with anything but GO_ON ends the round, and the value is not painted.
    if (result == GO_ON && (flag & CF_VALUE)) result = paint_value();
    return result == GO_ON ? u16(PAINTED) : u16(result);
}

// Page 0 is on all pages. Page 255 looks its pages up in a list in the screen record; when the
// current page is not in it, 255 remains and does not match an ordinary page number.
bool Cycle::on_page()
{
    if (!p->page) return true;
    u16 page = p->page;
    if (page == 255) {
        const bool listed = CheckFlagString(screen_line(pws, rec::screen::page, row), sstob(pws->G_sc_page));
        if (listed) page = pws->G_sc_page;
    }
    // A side effect callers rely on little but must know: asking about a prompt also raises the
    // screen's highest page number.
    if (page != 255) pws->G_sc_maxpages = std::max<uchar>(pws->G_sc_maxpages, uchar(page));
    return page == pws->G_sc_page;
}

// p->vanished outlasts the round and beats the action bits: 1 is hidden, 255 is shown, and other
// values leave it to PA_VANISHED.
bool Cycle::hidden()
{
    if (p->vanished == 1)
        A |= PA_VANISHED;
    else if (p->vanished == 255)
        A &= ~u64(PA_VANISHED);
    else if (A & PA_VANISHED)
        p->vanished = 1;
    // An order to hide or show is remembered in the prompt and skips the question of pages.
    if (flag & CF_HIDE) {
        A |= PA_VANISHED;
        p->vanished = 1;
    } else if (flag & CF_SHOW) {
        A &= ~u64(PA_VANISHED);
        p->vanished = 255;
    } else if (p->page) {
        // Being on the right page does not bring back a prompt already marked as vanished; CF_SHOW
        // does.
        if (!on_page()) {
            A |= PA_VANISHED;
            p->vanished = 1;
        } else if (!(A & PA_VANISHED)) {
            p->vanished = 255;
        }
    }
    // With CF_HIDE the answer is false, so run() still goes through the painting this once, with
    // PA_VANISHED set in A.
    return (A & PA_VANISHED) && !(flag & CF_HIDE);
}

void Cycle::fill_in_default()
{
    const uchar* preset = screen_line(pws, rec::screen::preset, row);
    // A field that already holds something keeps it; the default is for empty ones.
    if (!has_words(preset) || *fdget(nullptr, row, 0)) return;
    replace(cpn(preset, text, 2048), 254, 255);
    fdput(nullptr, row, 0, text);
}

void Cycle::fill_in_dates()
{
    // An empty first line skips the whole field, even if later lines hold an expression.
    if (!has_words(fdget(nullptr, row, 1))) return;
    for (u16 i = 1, lines = fdlin(nullptr, row); i <= lines; ++i) {
        const ctext line = fdget(nullptr, row, i);
        // Lines without a bracket are dates already and stay untouched.
        if (srhc(line, '[')) fdput(nullptr, row, i, stodt2000(dtexptos(line)));
    }
}

void Cycle::set_options()
{
    // PA_DISPLAY is added whatever the prompt says, so that keyentry() draws the text and does not
    // wait for keys.
    inp.options = (low(A) & 0xB40A0804) | PA_DISPLAY;
    inp.options2 = high(A) & (0x8000A | high(PAH_CODE | PAH_YEAR));
    if ((A & PAH_FIGURE) && (pws->G_3control & GC3_HIDE_FIGURES)) {
        // Written to the prompt too, so a figure hidden once stays display-only after this round.
        p->action |= PA_DISPLAY;
        A |= PA_DISPLAY;
    }
}

void Cycle::colour_markup(const uchar* words)
{
    // Markup counts only at the very start of the text.
    if (cmpbcn(words, "{{co", 4) == 0) parse_color_attr(words, pws);
}

// ---- caption

void Cycle::label_colours(pcolor& c, u16& lit, const uchar* name) const
{
    // Picks the caption's colours and which lit bits it gets. The first condition that holds wins,
    // so the base and veneer settings beat the kind of prompt.
    const u32 attr = low(p->label_box.attr), attr_high = high(p->label_box.attr);
    const bool is_button = attr & u32(BOX_BUTTON);
    c = pws->G_4control & GC4_BASE_COLORS      ? gbl->G_base_patd
        : pws->G_4control & GC4_VENEER_COLORS  ? gbl->G_veneer_patd
        : is_bar(A)                            ? gbl->G_scrollbar_disp
        : is_button                            ? gbl->G_button_disp
        : attr_high & high(BOXH_TOOLBAR)       ? gbl->G_toolbar_disp
        : (flag & CF_AS_CURRENT) && !in_list() ? pws->G_patp
                                               : pws->G_patd;
    const u16 pressing = pws->G_mouse_pressing;
    // A press that is not tied to a prompt, G_mouse_pressing 0, counts for whichever prompt is
    // painted.
    const bool held_here = pws->G_lbuttondown && (!pressing || pressing == row);
    // Captions of list rows light up only in a mouse menu or while the button is held on them.
    lit = !(A & PA_LIST_ROW) || pws->G_mouse_menu || held_here ? flag & 0x1818 : 0;
    if ((flag & (CF_CURRENT | CF_INPUT)) && is_button) {
        // A button looks pressed only while the mouse is down and on it. Otherwise being current
        // shows in its top edge alone.
        if (!(pws->G_lbuttondown && pws->G_mouse_touching == row)) lit &= u16(~CF_CURRENT);
        c.rgb_top30 = pws->G_patp.rgb_top30;
    }
    if (!pws->G_mouse_menu) return;
    const bool plain_name = name[0] != '0' && name[0] != '!' && name[1] != '0' && name[1] != '!';
    // In a mouse menu these two names sink into the background, as do the edges of ordinary
    // entries that are not lit.
    if (cmpb(name, "!D") == 0 || cmpb(name, "!E") == 0)
        c.rgb_top = c.rgb_fill = c.rgb_bottom = gbl->G_base_patd.rgb_fill;
    else if (plain_name && !lit)
        c.rgb_top = c.rgb_fill = c.rgb_bottom = gbl->G_base_patd.rgb_bottom;
}

u16 Cycle::picture_type(bool list_member) const
{
    const bool touched = pws->G_touch_bitmap == row || (pws->G_4control & GC4_TOUCHED), lit = flag & CF_AS_CURRENT;
    // The order of the two states differs: a prompt both lit and touched gets 3 in a list and 2
    // elsewhere.
    const u16 type = list_member ? (lit ? 3 : touched ? 2 : 1) : (touched ? 2 : lit ? 3 : 1);
    return u16(type | (pws->l_hilite && (low(p->label_box.attr_hi) & PA_CONTROL) ? 0x1000 : 0));
}

Cycle::outcome Cycle::paint_label()
{
    const bool big = ((flag & CF_ENLARGE) || ((flag & CF_CURRENT) && (pws->G_3control & GC3_ENLARGE))) &&
                     !(pws->G_3control & GC3_GROUP_LIGHTING) && !(A & PA_DISPLAY);
    if (big) {
        const outcome result = enlarge_label();
        if (result != GO_ON) return result;
    } else {
        const bool group_input = (flag & CF_INPUT) && (flag & CF_GROUP_PASS);
        // The caption stays as it is while a group member takes input or the prompt is enlarged.
        // GO_ON lets the value follow.
        if ((group_input || pws->big_prompt == row) && !(pws->G_4control & GC4_TOUCHED)) return GO_ON;
        cpn(screen_line(pws, rec::screen::caption, row), text, 2048);
    }
    pcoord& box = p->label_box;
    // Without words and without a size there is no caption, which is no reason to skip the value.
    if (!*text && !box.w && !box.d) return GO_ON;

    const uchar* name = screen_line(pws, rec::screen::label, row);
    pcolor c;
    u16 lit;
    label_colours(c, lit, name);
    if (pws->G_mouse_menu) {
        if (pws->G_6control & GC6_MENU_LEAVE) flag |= CF_WHOLE;
    }
    // The mask takes the bits 0x0818 out of the flag, so they reach the box only if
    // label_colours() allowed them in lit.
    u32 flags = u32(lit) | (flag & 0xD7A7) | CF_LABEL;
    const bool heading = (low(box.attr) & 0x1E0000) == 0x1E0000 && (high(box.attr) & 0x40001) == 0x40001;
    if (!pws->G_mouse_menu && (name[0] == '!' || (name[0] && name[1] == '!') || heading)) flags |= DP_BASE;
    colour_markup(text);
    // Painted from the bottom up: box, wallpaper, the picture of a list row, then the words. Other
    // pictures come after the words and lie over them.
    DisplayPrompt(flags, &box, &c, nothing, row, 0);
    const bool on_wallpaper = lies_on_wallpaper(A);
    if (on_wallpaper) display_wallpaper(row, 0);

    const bool listed = A & PA_LIST_ROW, pictured = p->pmt_bitmap[0];
    const bool over_box =
        on_wallpaper || !pws->G_mouse_menu || (pws->G_6control & GC6_MENU_LEAVE) || (listed && pictured);
    WithBits over(pws->G_2control, over_box ? GC2_OVER_BOX : 0);
    // Must come before the pictures, because picture_type() reads l_hilite.
    if (!(pws->G_lbuttondown && (flag & CF_CURRENT))) pws->l_hilite = 0;
    if (pictured && listed) display_bitmap(row, picture_type(true));
    {
        // Works on a copy, since inp is still needed unchanged for the value.
        INP words = inp;
        words.picture = text;
        words.value = nothing;
        words.box_lines = words.box_line = 1;
        words.xyz = &box;
        words.rgb = &c;
        // The text gets the box less 4, but not less than 0, and a drag under way is set aside
        // while the caption is drawn.
        Keep<u16> drag(pws->G_drag_prompt, 0), width(pws->patch_text_width, u16(std::max(box.w - 4, 0)));
        Keep<const uchar*> caption(pws->patch_text, text);
        if (*text) keyentry(&words);
    }
    if (pictured && !listed) display_bitmap(row, picture_type(false));
    return GO_ON;
}

// ---- value

void Cycle::take_picture()
{
    const uchar* big = screen_line(pws, rec::screen::big_picture, row);
    // The enlarged prompt has a picture of its own only if the screen record gives one; otherwise
    // it keeps the normal picture and length.
    big_picture = pws->big_prompt == row && has_words(big);
    cpn(big_picture ? big : screen_line(pws, rec::screen::picture, row), picture, 599);
    // The stored length is scaled by a percentage: 200 at an x_adj of 125 gives 250.
    free_length =
        big_picture ? u16(sbtos(screen_line(pws, rec::screen::big_length, row)) * pws->x_adj / 100) : p->hsize;
    if (big_picture && ((flag & CF_ENLARGE) || (pws->G_3control & GC3_ENLARGE))) enlarge_value();
    inp.picture = picture;
    inp.free_length = free_length;
    inp.fill_char = p->fill_char;
}

// The designer's view: which prompt this is, and what may be typed there.
void Cycle::layout_text()
{
    // The mark behind the name or number tells the kind of input: | for a free length, 9 for a
    // picture starting with > or #, X for the rest.
    const uchar mark[] = {p->hsize ? uchar('|') : *picture == '>' || *picture == '#' ? uchar('9') : uchar('X'), 0};
    cpn(flag & CF_NAMES ? ctext(screen_line(pws, rec::screen::label, row)) : ctext(sstob(i16(row))), text, 299);
    cpcat(300, text, mark, nullptr);
}

void Cycle::paint_box(u16 member, const prompt_c& m, u32 flags, u16 line, pcolor& c)
{
    // For its own prompt it uses the picture already taken, which may be the enlarged one; for
    // other columns it reads theirs from the screen record.
    colour_markup(member == row ? picture : screen_line(pws, rec::screen::picture, member));
    // DisplayPrompt gets a copy of the box, so the prompt's own measures stay as they are.
    pcoord box = m.value_box;
    DisplayPrompt(flags, &box, &c, nothing, member, line);
    if (lies_on_wallpaper(m.action)) display_wallpaper(member, 1);
}

// One column of a list looks like the next; only its current cell is framed.
void Cycle::calm_edges(pcolor& c) const
{
    const pcolor& shown = pws->G_mskd;
    c.rgb_bottom40 = shown.rgb_bottom40;
    c.rgb_top30 = shown.rgb_top30;
}

// The field's own colours: what may be typed over looks different from what is only shown.
static void shown_colours(pcolor& c, u64 action)
{
    const bool display_only = action & PA_DISPLAY;
    c.rgb_fill = display_only ? c.rgb_ro_fill : c.rgb_edit_fill;
    c.rgb_top = c.rgb_bottom = display_only ? c.rgb_mask20 : c.rgb_mask;
    // Bars and controls with joined lines have no field colour; their fill matches their edge.
    if (is_bar(action) || ((action & PA_CONTROL) && (action & PAH_JOIN_LINES))) c.rgb_fill = c.rgb_bottom;
}

// Paints the visible lines of one column, which may be a neighbour of this prompt. What concerns
// the current line therefore always asks for member == row as well.
void Cycle::paint_lines(u16 member, prompt_c& m, const uchar* member_picture, u16 length)
{
    const bool own_list = report() && ((pws->G_2control & GC2_OVER_BOX) || is_report_list(pws, member));
    // A group pass or a text-only paint leaves the box alone. A report paints it even then, unless
    // it takes input.
    const bool boxed = !(flag & (CF_GROUP_PASS | CF_TEXT_ONLY)) || (report() && !(flag & CF_INPUT));
    if (boxed && !((flag & CF_TEXT_ONLY) && (pws->G_2control & GC2_OVER_BOX))) {
        pcolor c = (flag & CF_AS_CURRENT) && member == row ? pws->G_mskp : pws->G_mskd;
        // The current column takes its edges from the cursor colours but its mask and fills from
        // the resting ones, so that the two stages of a field keep their look.
        c.rgb_mask = pws->G_mskd.rgb_mask;
        c.rgb_mask20 = pws->G_mskd.rgb_mask20;
        c.rgb_edit_fill = pws->G_mskd.rgb_edit_fill;
        c.rgb_ro_fill = pws->G_mskd.rgb_ro_fill;
        // shown_colours() overwrites the top colour, so it is saved here and put back for the
        // current column.
        const COLORREF touch = c.rgb_top;
        shown_colours(c, m.action);
        if (member == row && (flag & CF_AS_CURRENT)) c.rgb_top = touch;
        if (own_list) c.rgb_fill = c.rgb_bottom = gbl->G_colors[4];
        if (m.group) calm_edges(c);
        if (pws->G_7control & GC7_BAR_PAINT) c.rgb_fill = c.rgb_top40 = pws->G_mskd.rgb_separator;
        paint_box(member, m, u32(flag & ~(CF_LABEL | CF_LINE_GIVEN)) | DP_FIELD, 0, c);
    }
    const u16 top = top_line_of(pws, member);
    // G_topline is shared by the lists of the screen. It holds this column's top line while the
    // lines are drawn and then gets its old value back.
    Keep<u16> shown_top(pws->G_topline, top);
    WithBits at_top(pws->G_4control, m.action & PAH_TEXT_AT_TOP ? GC4_TEXT_AT_TOP : 0);
    WithBits wide(pws->G_2control, report() ? GC2_PAINT_OFF : 0);
    WithBits words_only(pws->G_2control, flag & CF_TEXT_ONLY ? GC2_TEXT_ONLY : 0);
    Keep<u16> drag(pws->G_drag_prompt, pws->G_drag_prompt == member ? member : u16(0));
    if (pws->dragging_thumb) drag_thumb(pws->dragging_thumb);

    uchar line_text[2050];
    for (u16 k = 1; k <= m.lines; ++k) {
        const u16 line = u16(top + k - 1);
        const bool layout = (flag & CF_LAYOUT) && member == row;
        // In the designer's view the first line shows the mark made by layout_text() and the
        // others stay empty.
        cpn(!layout ? ctext(fdget(nullptr, member, line)) : k == 1 ? ctext(text) : ctext(), line_text, 2048);
        if (!layout) say_in_words(pws, member, line_text);

        const bool lit =
            member == row && line == pws->G_fldlin && (flag & CF_LIT_BAR) && !(flag & CF_INPUT) && !report();
        pcolor c = !lit ? pws->G_mskd : flag & CF_CURRENT ? pws->G_mskp : gbl->G_mskrev;
        if (!lit) shown_colours(c, m.action);
        if (own_list) c.rgb_text = 0;
        // A lit line needs its own background and must not let the box show through.
        WithBits own_background(pws->G_2control, GC2_OVER_BOX, !lit && (pws->G_2control & GC2_OVER_BOX));
        if (lit) {
            // The light is used up here: clearing it in flag keeps the later lines, and whatever
            // is painted after them in this round, from being lit again.
            pws->G_2control |= press_marks;
            flag &= u16(~CF_LIT_BAR);
        }
        INP words = inp;
        // An empty line is drawn without its picture unless a fill character asks for the places
        // to be seen.
        words.picture = *line_text || m.fill_char ? const_cast<uchar*>(member_picture) : no_mask;
        words.value = line_text;
        words.free_length = length;
        words.fill_char = m.fill_char;
        words.options = (low(m.action) & 0xB40A0804) | PA_DISPLAY;
        words.options2 = high(m.action) & (0x28000A | high(PAH_CODE));
        words.xyz = &m.value_box;
        words.rgb = &c;
        words.box_lines = m.lines;
        words.box_line = k;
        words.first_shown = words.cursor = 1;
        keyentry(&words);
        pws->l_flag &= u16(~0x80);
    }
    if ((flag & CF_GROUP_PASS) && member == row)
        hot_spot_onoff(u16((flag & CF_AS_CURRENT) | 0x2000), &m.value_box,
                       flag & CF_AS_CURRENT ? &pws->G_mskp : &pws->G_mskd, member, 0, 0);
    if (!report()) pws->G_2control &= ~GC2_OVER_BOX;
}

// A list moves so that the current line is seen; its place is kept in the screen record too, where repaints and
// programs find it.
bool Cycle::scroll_into_view()
{
    // Returns false, with nothing moved, when the line is in view or there is none.
    const u16 line = pws->G_fldlin, top = top_line_of(pws, row);
    if (!line || (line >= top && line < top + p->lines)) return false;
    if (!(pws->G_3control & (GC3_IDLE_OR_BAR | GC3_ENLARGE))) shrink_big_prompt();
    const u16 moved = std::max<u16>(line >= top ? u16(line - p->lines + 1) : line, 1);
    // The top line is kept with the leader, so the columns of a list move together.
    const u16 list = leader();
    pws->pmtrec[list]->topline = pws->G_topline = moved;
    fdput(pws->screenMMD, rec::screen::top_line, list, sstob(i16(moved)));
    // While the thumb is dragged the bar leads and the list follows, so the bar must not be set
    // from here.
    if (!pws->dragging_thumb) connect_scrollbar();
    return true;
}

void Cycle::repaint_list()
{
    const prompt_c* big = record_of(pws, pws->big_prompt);
    each_column(pws, leader(), [&](u16 i, prompt_c& m) {
        const pcoord& box = m.value_box;
        // Columns that lie wholly under the enlarged prompt are left out, or they would be painted
        // over it.
        const bool covered = big && i != pws->big_prompt && box.x >= big->value_box.x &&
                             box.x + box.w <= big->value_box.x + big->value_box.w;
        const bool gone = is_hidden(&m) && !(flag & CF_HIDE);
        if (covered || gone || (m.action & PAH_SCROLL_BAR)) return;
        if (i == row) return paint_lines(i, m, picture, free_length);
        // Neighbours need a buffer of their own: picture belongs to this prompt and is still used
        // after the repaint.
        uchar own[600];
        paint_lines(i, m, cpn(screen_line(pws, rec::screen::picture, i), own, 599), m.hsize);
    });
}

void Cycle::line_colours()
{
    // While the bar is being painted, a current cell counts as part of the bar. The change to flag
    // holds for the rest of the round.
    if ((flag & CF_CURRENT) && (pws->G_7control & GC7_BAR_PAINT)) flag = u16((flag & ~CF_CURRENT) | CF_BAR);
    const bool base = pws->G_4control & GC4_BASE_COLORS, veneer = pws->G_4control & GC4_VENEER_COLORS;
    if (flag & CF_CURRENT) {
        const bool whole = pws->G_9control & GC9_GROUP_WHOLE;
        colours = base ? gbl->G_base_mskd : veneer ? gbl->G_veneer_mskd : pws->G_mskp;
        // The bar outside input and a group lit as a whole use the reversed colours, but keep the
        // text colour of the cursor so the current cell can be told apart.
        if (!base && !veneer && (((flag & CF_BAR) && !(flag & CF_INPUT)) || whole)) {
            colours = gbl->G_mskrev;
            colours.rgb_text = pws->G_mskp.rgb_text;
            colours.rgb_top = whole ? colours.rgb_bottom : pws->G_mskp.rgb_top;
            colours.rgb_top30 = pws->G_mskp.rgb_top30;
        }
        // A report replaces what was chosen above, except that its own bottom colour stays if it
        // brought one.
        if (report()) {
            if (!report_has_colours(pws)) colours.rgb_bottom = gbl->G_colors[4];
            colours.rgb_top = gbl->G_colors[4];
            colours.rgb_text = gbl->G_colors[0];
        }
        return;
    }
    if (is_bar(A))
        colours = gbl->G_scrollbar_disp;
    else if (flag & CF_BAR)
        colours = gbl->G_mskrev;
    else if (base || veneer || is_on_sheet(p))
        colours = !veneer ? gbl->G_base_mskd : gbl->G_veneer_mskd;
    else
        shown_colours(colours = pws->G_mskd, A);
}

Cycle::outcome Cycle::paint_value()
{
    inp.options2 |= high(A) & 0x200000;
    // Counts as painted, so that the caller does not take the bar for a prompt without a place on
    // the screen.
    if (is_bar(A) && (pws->G_8control & GC8_NO_CONTROLS)) return PAINTED;
    if (pws->drag_prompt) pws->G_3control |= GC3_DRAGGING;
    take_picture();
    if (!*picture && !p->value_box.w && !p->value_box.d) return NOT_PAINTED;
    constexpr u16 cell = CF_LINE_GIVEN | CF_GROUP_PASS;
    const bool one_cell = p->lines > 1 && (flag & cell) == cell;  // the others of its column may still be to paint
    // One bit per prompt says that it is still to be repainted: prompt 11 is bit 3 of byte 1.
    // Prompts beyond the table have no bit to clear.
    if (!one_cell && row < 8 * sizeof pws->redisplay_bits) pws->redisplay_bits[row / 8] &= uchar(~(1 << row % 8));
    if (p->lines < 2) pws->G_topline = 1;
    if (flag & CF_LAYOUT) layout_text();

    // bar_coupled can be negative, so only its size is compared with the group.
    const bool elsewhere = std::abs(pws->bar_coupled) != p->group || pws->bar_line != pws->G_fldlin;
    // The old bar is taken off before this line is painted, and the new one is put on further
    // down. The other way round the old one would be drawn over the new place.
    if (pws->bar_coupled && pws->G_fldlin && (flag & CF_AS_CURRENT) && elsewhere && !report() && !is_drag()) {
        WithBits enlarged(pws->G_3control, pws->big_prompt == row ? GC3_IDLE_OR_BAR : 0);
        WithBits cells(pws->G_7control, GC7_BAR_PAINT);
        hi_lo_bar(0, flag);
    }

    if (p->lines < 2) {
        if (pws->G_fldlin > 1) pws->G_fldlin = 1;
    } else {
        pws->G_topline = top_line_of(pws, row);
        if (!(flag & CF_ENLARGE) && !(pws->G_9control & GC9_LINES_AS_ARE)) {
            // When the list has moved, its other columns show the wrong lines too and are painted
            // along. Otherwise this column is enough, or even the one cell.
            if (scroll_into_view())
                repaint_list();
            else if (!one_cell)
                paint_lines(row, *p, picture, free_length);
        }
        if (!(pws->G_9control & GC9_LINES_AS_ARE)) {
            // A column that is not current is finished once its lines are painted; what follows
            // concerns the current line.
            if (!((flag & CF_AS_CURRENT) || one_cell) || !pws->G_fldlin) return PAINTED;
            // Enlarging skips scroll_into_view(), so the top line is brought to the current one
            // here.
            if (pws->G_fldlin < pws->G_topline) pws->G_topline = pws->G_fldlin;
            if (pws->G_fldlin >= pws->G_topline + p->lines) pws->G_topline = u16(pws->G_fldlin - p->lines + 1);
        }
    }
    line_colours();
    if (in_list()) calm_edges(colours);
    const outcome enlarged_now = enlarge_for_input();
    if (enlarged_now != GO_ON) return enlarged_now;

    const prompt_c* first = record_of(pws, p->group);
    const bool new_place = std::abs(pws->bar_coupled) != p->group || pws->bar_line != pws->G_fldlin;
    if (first && new_place && (flag & CF_AS_CURRENT) && !(first->action & PA_NO_BAR) && !report() && !is_drag() &&
        !(pws->G_9control & GC9_SHRINKING) && !(pws->G_7control & GC7_PROMPT_LOOP)) {
        // The new place is noted before the bar is painted, so that a prompt painted from within
        // hi_lo_bar() does not find a new place and start another bar.
        pws->bar_coupled = i16(p->group);
        pws->bar_line = pws->G_fldlin;
        pws->bar_on = 0;
        {
            WithBits cells(pws->G_7control, GC7_BAR_PAINT);
            hi_lo_bar(1, u16(flag | 0x1A00));
        }
        pws->l_edit = u16(pws->aux_inp.start_cursor);
    }
    constexpr u16 only_paint = CF_WHOLE | CF_NAMES;
    // Both bits together mean paint and do not read, even when input is asked for.
    if ((flag & CF_INPUT) && (flag & only_paint) != only_paint) return input();
    return paint_line();
}

// Draws the current line, box first and words after, without taking input. The press marks return
// here so that this line can look pressed.
Cycle::outcome Cycle::paint_line()
{
    pws->G_2control |= press_marks;
    inp.options |= PA_DISPLAY;
    const u16 line = pws->G_fldlin;
    const bool as_typed = pws->G_9control & GC9_LINES_AS_ARE;
    // A half-typed value comes from the input buffer and is shown as typed, not turned into words.
    // In the designer's view text is already filled.
    if (!(flag & CF_LAYOUT)) cpn(as_typed ? ctext(pws->G_kout) : ctext(fdget(nullptr, row, line)), text, 2049);
    if (!as_typed) say_in_words(pws, row, text);
    inp.value = text;

    const bool listed = p->lines > 1 || p->group, boxed = !(flag & (CF_GROUP_PASS | CF_TEXT_ONLY));
    u32 extra = 0;
    if (listed) {
        if (boxed) paint_box(row, *p, (flag & 0xDFBEu) | CF_WHOLE, 0, colours);
        extra = boxed ? 0x2040 : flag & CF_GROUP_PASS ? 0x40 : 0;
    }
    const u16 top = top_line_of(pws, row);
    inp.box_lines = p->lines;
    inp.box_line = (flag & CF_LAYOUT) && (flag & CF_CURRENT) ? p->lines : u16(std::max(line - top + 1, 1));
    pws->G_topline = top;
    const bool flat = !(low(p->value_box.attr) & u32(BOX_BUTTON));
    if (!(flag & CF_TEXT_ONLY) && !as_typed) {
        WithBits parts(pws->G_3control, GC3_BAR_PARTS);
        paint_box(row, *p, (flag & 0xDFBEu) | extra | (flat ? CF_WHOLE : 0), inp.box_line, colours);
        pws->G_2control &= ~GC2_OVER_BOX;
    }
    // An empty value shows nothing but its box, where that is painted.
    const bool blank = !*text && !p->fill_char && !listed && !(flag & CF_TEXT_ONLY);
    if (!is_bar(A) && !blank && (line || !flat || as_typed)) {
        WithBits words_only(pws->G_2control, flag & CF_TEXT_ONLY ? GC2_TEXT_ONLY : 0);
        Keep<u16> drag(pws->G_drag_prompt);
        // A current prompt without a line has no cell to mark, so its words take the resting
        // colours.
        if ((flag & CF_CURRENT) && !line) shown_colours(colours = pws->G_mskd, A);
        inp.picture = *text || p->fill_char ? picture : no_mask;
        inp.xyz = &p->value_box;
        inp.rgb = &colours;
        inp.cursor = pws->aux_inp.cursor;
        // How far the text is scrolled sideways belongs to one prompt; others start at their first
        // character.
        inp.first_shown = pws->aux_inp.scrolled_prompt == row ? pws->aux_inp.first_shown : u16(1);
        keyentry(&inp);
    }
    pws->G_3control &= ~GC3_DRAGGING;
    return flag & CF_ENLARGE ? ENLARGED : PAINTED;
}
