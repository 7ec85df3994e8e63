// The field editor: shows one line of a field in its box and lets the user edit it.
#include "editing.h"
#include "../include/cut_decimals.h"
#include "own_attributes.h"
#include "print.h"
#include "waiting_events.h"

keyentry_static* block_of(PWS* pws)
{
    if (!pws->inps) ini_G_keyentry();
    return pws->inps;
}

// While a text lies on a colour of the user's choice, its own colour is kept apart from the fill.
class Contrast
{
public:
    Contrast(const PWS* pws, INP* field) : first_(gbl->G_patd), second_(gbl->G_mskd)
    {
        const bool on_mark = field->options2 & u32(PAH_FIGURE >> 32),
                   barred = field->options2 & u32(PAH_PASSWORD >> 32);
        on_ = on_mark ? (pws->G_3control & GC3_HIDE_FIGURES) != 0 : (field->options & PA_CONTRAST) && !barred;
        if (!on_) {
            field->options &= ~PA_CONTRAST;
            return;
        }
        part(gbl->G_patd);
        part(gbl->G_mskd);
    }
    ~Contrast() { end(); }
    void end()
    {
        if (!std::exchange(on_, false)) return;
        put_back(first_, gbl->G_patd);
        put_back(second_, gbl->G_mskd);
    }

private:
    static void part(pcolor& c)
    {
        const COLORREF *colours = gbl->G_colors, text = c.rgb_text == colours[1] ? colours[0] : colours[1];
        if (text == colours[0])
            c.rgb_bottom = colours[1];
        else if (c.rgb_bottom == text)
            c.rgb_bottom = colours[0];
        c.rgb_text = text;
    }
    static void put_back(const pcolor& from, pcolor& to)
    {
        to.rgb_bottom = from.rgb_bottom;
        to.rgb_text = from.rgb_text;
        to.rgb_text_hi = from.rgb_text_hi;
    }
    const pcolor first_, second_;
    bool on_;
};

static void begin_at_current_prompt(const Edit& e)
{
    const PWS* pws = e.pws;
    INP* f = e.f;
    const bool elsewhere = f->last_prompt != i16(pws->G_prompt) || f->last_line != i16(pws->G_fldlin);
    if (elsewhere) f->first_shown = 1;  // how far the text before was scrolled
    if (elsewhere && !e.is(PA_DISPLAY)) {
        e.own->emptied_above = e.own->emptied_at = 0;
        forget_refused();  // of the field that was left
    }
    if (f->last_prompt && f->last_prompt != i16(pws->G_prompt)) f->cursor = f->slot_cursor = 0;
    if (f->last_line && !pws->G_drag_x1 && f->last_line != i16(pws->G_fldlin)) f->cursor = f->slot_cursor = 0;
    f->last_prompt = i16(pws->G_prompt);
    f->last_line = i16(pws->G_fldlin);
}

// The mouse is selecting a part of this value.
static bool is_dragging(const PWS* pws)
{
    return pws->G_lbuttondown && pws->drag_prompt && pws->G_drag_x1 && pws->G_drag_prompt == pws->G_prompt;
}

static void begin_state(Edit& e)
{
    INP* f = e.f;
    // The pointer pressed in a field that was being typed into: it goes on there.
    const bool goes_on = (f->state & ED_TOUCHED) && (e.pws->G_2control & GC2_PRESS_SAME) && !e.is(PA_DISPLAY);
    const u16 behind_point = f->state & ED_DECIMALS;
    f->state &= u16(~(ED_DECIMALS | ED_TOUCHED | ED_CUT_DECIMALS));
    if ((f->state & ED_MOUSE_IN) || goes_on) {
        f->state |= ED_TOUCHED;
        e.pws->G_drag_prompt = 0;
    } else if (is_dragging(e.pws) && !e.is(PA_DISPLAY)) {
        f->state |= ED_TOUCHED;
    }
    if (!e.is(PA_DISPLAY) && take(e.pws->G_control, GC_KEEP_COLUMN)) {
        f->options |= PA_KEEP_CURSOR;
        f->state |= behind_point;
    }
    if (e.pws->G_control & GC_OVERWRITE)
        f->options &= ~PA_INSERT;
    else
        f->options |= PA_INSERT;
    if (!e.is(PA_KEEP_CURSOR)) {
        if (f->state & ED_TOUCHED || e.is(PA_DISPLAY)) return;
        f->cursor = f->slot_cursor = 0;
        f->first_shown = 1;  // another value may stand there by now, as that of a record found
        return;
    }
    f->state |= ED_TOUCHED;
    f->cursor = u16(f->start_cursor);
    f->slot_cursor = std::max<u16>(f->slot_cursor, 1);
}

static void erase_box(const INP* f)
{
    const pcoord& box = *f->xyz;
    const RECT area{box.x, box.y, box.x + box.w, box.y + box.d};
    FillRect(f->dc, &area, gbl->G_wallpaper_brush);
}

// Help that comes by itself, unless the pointer has just pressed something in the toolbar above the prompts.
static void help_on_entry(Edit& e)
{
    PWS* pws = e.pws;
    if (e.is(PA_DISPLAY) || !e.is(PA_HELP) || pws->G_prompt == pws->G_hlppmt || (e.f->state & ED_BOX_CLOSED)) return;
    const i32 scale = pws->y_adj ? pws->y_adj.load() : 100;
    if (GetKeyState(VK_LBUTTON) && pws->G_mousedown_x && pws->G_mousedown_y <= (40 * scale + 50) / 100) return;
    KeptLineEdit kept(pws);
    help();
}

// Markup is shown as written only while it is edited, because its field or the user (Ctrl+Ins) wants it so. What is
// painted meanwhile, headings and boxes among it, shows it as meant. Code has none.
class MarkupAsWritten
{
public:
    explicit MarkupAsWritten(Edit& e) : e_(e), by_field_(e.own->raw_markup_by_field), raw_(e.own->raw_markup)
    {
        const bool is_shown = e.is(PA_DISPLAY), is_code = e.is_high(PAH_CODE);
        if (is_shown && !is_code ? raw_ : !raw_ && (is_code || e.is_high(PAH_MARKUP)))
            set(is_code || !is_shown, !is_shown);
    }
    ~MarkupAsWritten()
    {
        if (changed_) set(raw_, by_field_);
    }

private:
    void set(bool raw, bool by_field)
    {
        changed_ = true;
        e_.own->raw_markup = raw;
        e_.own->raw_markup_by_field = by_field;
        if (raw)
            e_.pws->G_3control |= GC3_RAW_MARKUP;
        else
            e_.pws->G_3control &= ~GC3_RAW_MARKUP;
    }
    Edit& e_;
    const bool by_field_, raw_;
    bool changed_ = false;
};

// A selection over several lines grows or shrinks with the mouse or the cursor: the lines between the old end and the
// new one change their look.
static void repaint_selected_lines(Edit& e)
{
    PWS* pws = e.pws;
    INP* f = e.f;
    if (f->dc == pws->G_printerDC) return;
    const Selection s = selection_of(pws);
    if (!s || s.prompt != pws->G_prompt || s.first_line == s.last_line || e.own->sel_repaint_guard) return;
    const bool by_mouse = pws->G_3control & GC3_DRAGGING;
    if ((!by_mouse && !pws->G_locked_in_field) || (pws->G_7control & GC7_PROMPT_LOOP)) return;
    const int top = std::max<int>(pws->G_topline, 1), bottom = top + std::max<int>(f->box_lines, 1) - 1;
    const int old_first = f->sel_first_line ? f->sel_first_line : s.first_line;
    const int old_last = f->sel_last_line ? f->sel_last_line : s.last_line;
    const int from = std::clamp(std::min<int>(old_first, s.first_line), top, bottom);
    const int to = std::clamp(std::max<int>(old_last, s.last_line), top, bottom);
    e.own->sel_repaint_guard = 1;
    const prompt_c* p = pws->pmtrec[pws->G_prompt];
    const u32 flags = p && p->group ? 0x402008 : 0x40200C;  // a text keeps its frame, a list its bar where it is
    for (int line = from; line <= to; ++line) {
        AtPrompt there(pws, pws->G_prompt, u16(line));
        prompt(flags, pws->G_prompt);
    }
    e.own->sel_repaint_guard = 0;
    f->sel_first_line = u16(s.first_line);
    f->sel_last_line = u16(s.last_line);
    pws->G_3control &= ~GC3_LBX_ONLY;
    if (by_mouse) pws->G_3control |= GC3_DRAGGING;
}

static void show(Edit& e)
{
    prepare_field(e.f, e.pws);
    if (!take(e.pws->G_7control, GC7_PREPARE_ONLY)) {
        const u16 touched = e.f->state & ED_TOUCHED;
        text_box(e.pws, e.f);
        e.f->state = u16((e.f->state & ~ED_TOUCHED) | touched | ED_PLACE_CARET);
    }
    repaint_selected_lines(e);
    if (e.pws->G_2control & GC2_REPORT_VIEW) e.f->first_shown = 1;
}

// Leaving without the entry, or a stop from outside, must work whatever stands in the field.
static bool gives_up(const Edit& e)
{
    const u16 exit = e.f->exit_code, key = u16(e.f->exit_detail);
    return exit == EXIT_ESC || (exit == EXIT_KEY && (key == KEY_QUIT || key == KEY_CLEAR)) ||
           (e.pws->G_2control & (GC2_STOP | GC2_CLOSE_ASKED)) || (e.pws->G_control & GC_LEAVE) || gbl->quit == 3;
}

static Typed complete(Edit& e, bool tells = true)
{
    if (const Typed typed = take_as_typed(e, tells); typed != Typed::whole) return typed;
    if (e.is_high(PAH_YEAR) && !e.is(PA_DATE)) complete_year(e);
    const bool is_whole = e.is(PA_DATE) ? complete_date(e, tells) : !e.is_high(PAH_TIME) || complete_time(e, tells);
    return is_whole ? Typed::whole : Typed::refused;
}

// Each event of the mouse ends an input, and the next one may go on in the same field: a hand that touches the wheel
// or the field in the middle of a date goes on with what it has typed, not with the day that was made of it. So does
// who gives the window another size.
struct Half {
    const PWS* pws = nullptr;
    u16 pmt = 0, line = 0;
    std::string typed, completed;
};
static thread_local Half half;

static std::string text_of(const Edit& e) { return std::string(ctext(e.f->value).line()); }

static bool go_on_with_half(const Edit& e)
{
    const Half last = std::exchange(half, {});
    if (last.pws != e.pws || last.pmt != e.pws->G_prompt || last.line != e.pws->G_fldlin || !e.is_prompt_line())
        return false;
    const bool is_same = !last.completed.empty() && text_of(e).starts_with(last.completed);  // 0700, or 0700a by now
    if (is_same) cpn(last.typed.c_str(), e.f->value, KEYENTRY_TEXT);
    return is_same;
}

// Whoever gives up may be asked, and stay: half a date would be filed as none.
static void leave_whole(Edit& e)
{
    if (complete(e, false) == Typed::whole || !e.is_prompt_line()) return;
    cpn(fdget(nullptr, e.pws->G_prompt, e.pws->G_fldlin), e.f->value, KEYENTRY_TEXT);
    if (complete(e, false) != Typed::whole) *e.f->value = 0;
    settle(e);
}

// A quantity typed and taken back in an empty field has changed nothing: programs would reckon with 0 from now on.
class StillEmpty
{
public:
    explicit StillEmpty(const Edit& e)
        : e_(e), was_empty_(e.is(PA_NUMBER | PA_DATE) && !*e.f->value && !(e.pws->G_control & GC_CHANGED))
    {
    }
    ~StillEmpty()
    {
        const u16 exit = e_.f->exit_code;
        const bool on_lines = exit == EXIT_DELETE_LINE || exit == EXIT_SPLIT_LINE || exit == EXIT_JOIN_LINE ||
                              exit == EXIT_COPY_ROW || exit == EXIT_COPY_LINE || exit == EXIT_CHAR;
        if (was_empty_ && !on_lines && e_.is_prompt_line() && !*e_.f->value) e_.pws->G_control &= ~GC_CHANGED;
    }
    StillEmpty(const StillEmpty&) = delete;

private:
    const Edit& e_;
    const bool was_empty_;
};

// What is scanned behind a date that is none waits for the right one: its figures would be that.
static thread_local std::vector<InputEvent> waiting_scan;

static void keep_scan(const Edit& e)
{
    const char lead = scan_lead_of(e.pws->ptrs);
    if (!lead || e.f->exit_code != EXIT_CHAR || e.f->exit_detail != uchar(lead)) return;
    waiting_scan.push_back({uchar(lead)});
    const std::vector<InputEvent> code = rest_of_code(e.pws);
    waiting_scan.insert(waiting_scan.end(), code.begin(), code.end());
}

// The box that says why something was refused. The pointer's way to the next field ends inputs, too, and it goes only
// when what it says is put right.
static thread_local const MMD* told = nullptr;

// With a click, or behind a day. Anything else may file.
static bool goes_to_field(const Edit& e)
{
    const PWS* const pws = e.pws;
    if (e.is(PA_DATE) && (e.f->exit_code == EXIT_ENTER || e.f->exit_code == EXIT_NEXT)) return true;
    const u16 spot = pws->l_keyhit == MOUSE_PRESS ? u16(is_hot_spot(nullptr)) : 0;
    const prompt_c* p = spot <= pws->maxprompt ? pws->pmtrec[spot] : nullptr;
    return p && p->value_box.w;  // buttons of a document are labels alone
}

static void edit(Edit& e)
{
    constexpr u32 slow_double_ms = 900;
    const StillEmpty empty(e);
    const u16 pmt = e.pws->G_prompt, line = e.pws->G_fldlin;
    u32 pressed_when = 0;
    bool refused = told && told == e.pws->G_hlpmsgMMD;
    if (refused) e.pws->G_hlppmt = pmt;  // he reads it here
    for (;;) {
        {
            WithBits editing(e.pws->G_8control, GC8_EDITING);
            ++e.own->editing;
            edit_field(e);
            --e.own->editing;
        }
        if (e.is(PA_READ_ONLY) || !e.f->exit_code || e.f->exit_code == EXIT_MOVED) return;
        told = nullptr;  // the next box may have its place in memory
        end_half_range(e);
        if (gives_up(e)) {
            put_in_front(e.pws, that_waited(std::exchange(waiting_scan, {})));
            return leave_whole(e);
        }
        const std::string typed = text_of(e);
        // The release of a click that was refused, or its second half: by now the old value stands there, and nobody
        // has read why.
        const bool goes_on = pressed_when && e.own->mouse_key && !(e.f->state & ED_TOUCHED);
        const bool is_refused_click =
            goes_on && (e.f->exit_code == EXIT_RELEASE || timeGetTime() - pressed_when < slow_double_ms);
        const Typed taken = is_refused_click ? Typed::refused : complete(e);
        // Where only a unit fell away the number counts, and who clicked another field reads it there.
        const bool reads_there = taken == Typed::to_read && goes_to_field(e);
        if (taken == Typed::whole || reads_there) {
            if ((e.own->mouse_key || e.pws->l_keyhit == KEY_480) && text_of(e) != typed)
                half = {e.pws, pmt, line, typed, text_of(e)};
            if (reads_there || (refused && e.f->exit_code == EXIT_RELEASE))
                told = e.pws->G_hlpmsgMMD;
            else if (refused)
                unhelp();
            return put_in_front(e.pws, std::exchange(waiting_scan, {}));
        }
        refused = true;
        told = e.pws->G_hlpmsgMMD;
        if (!is_refused_click) pressed_when = e.own->mouse_key ? timeGetTime() : 0;
        keep_scan(e);
        // No such day or hour: the cursor stays, also when a macro had sent it elsewhere.
        e.pws->G_prompt = pmt;
        e.pws->G_fldlin = line;
        e.pws->G_6control &= ~GC6_STAY_NEXT;
        e.f->exit_code = 0;
        e.f->state &= u16(~ED_TOUCHED);  // the next key begins it anew
        e.f->cursor = e.f->slot_cursor = 0;
        repaint(e);
    }
}

static bool needs_picture(const Edit& e)
{
    if (e.is(PA_DATE | PA_HELP | PA_KEEP_CURSOR)) return true;
    if (!e.is_high(PAH_TIME) || e.is_high(PAH_FIGURE)) return false;
    return !e.is_high(PAH_PLUS_POINT) || (selection_of(e.pws) && e.pws->G_drag_prompt == e.pws->G_prompt);
}

// A screen may have forgotten it: without any, the input would end at once, again and again.
static uchar* usual_picture(const Edit& e)
{
    static uchar date[] = "##/##/####", time[] = "##:##*", text[] = "~";
    return e.is(PA_DATE) ? date : e.is_high(PAH_TIME) ? time : text;
}

// Steps that a mouse event or an arrow handed back to the field leaves out: it is on the screen already.
static bool begin(Edit& e)
{
    PWS* pws = e.pws;
    INP* f = e.f;
    const bool has_half = !e.is(PA_DISPLAY) && f->value && go_on_with_half(e);
    const bool pressed = pws->G_2control & (GC2_PRESS_OTHER | GC2_PRESS_SAME);
    if ((pws->G_mouse_to_keyentry || pws->G_arrow_to_keyentry) && !e.is(PA_DISPLAY) && !pressed) {
        prepare_field(f, pws);
        pws->G_mouse_to_keyentry = 0;
        if (f->state & ED_PLACE_CURSOR) {
            f->state &= u16(~ED_PLACE_CURSOR);
            f->cursor = 0;
        }
        if (f->cursor) settle(e);
        if (f->state & ED_MOUSE_IN) show(e);  // after a quick click the caret is still to be placed
        return true;
    }
    if (e.is(PA_VANISHED)) {
        erase_box(f);
        if (!f->exit_code) f->exit_code = EXIT_ENTER;
        return false;
    }
    begin_at_current_prompt(e);
    Contrast contrast(pws, f);
    if (has_half && !pressed) {  // the wrong button, or beside all fields
        f->options |= PA_KEEP_CURSOR;
        f->start_cursor = i16(e.length() + 1);
    }
    begin_state(e);
    if (!e.is(PA_DISPLAY) && e.own->calc_active) end_reckoning(e);  // what was begun in another field
    if (e.is(PA_DATE) && f->value && len(f->value) >= 6) cpn(f->value, pws->l_date, 9);  // half a date has no year
    if (needs_picture(e) && (!f->picture || !*f->picture)) f->picture = usual_picture(e);
    help_on_entry(e);
    show(e);
    return true;
}

void keyentry(INP* f)
{
    PWS* pws = krt_pws();
    if (!f || !f->xyz) return;
    krt_frame frame(TRACE_KEYENTRY);
    DrawingLock lock(pws);
    Edit e{pws, f, block_of(pws)};

    // Fields are painted while another one is edited; each leaves the other's slot mask as it was.
    uchar outer_mask[KEYENTRY_TEXT];
    const bool nested = e.own->editing;
    if (nested) memcpy(outer_mask, e.own->work_area, sizeof outer_mask);

    const HDC dc = pws->hDC, given = f->dc;
    if (given)
        pws->hDC = given;
    else
        f->dc = pws->hDC = dc ? dc : gbl->screenDC.load();

    uchar display[DISPLAY_ROOM], shape[KEYENTRY_TEXT + 1], literals[KEYENTRY_TEXT + 1];
    *display = *shape = *literals = 0;
    f->state = pws->l_flag;
    f->slot_mask = e.own->work_area;
    f->display = display;
    f->template_ = shape;
    f->literals = literals;

    uchar* const picture = f->picture;
    u16 touched = f->state & ED_TOUCHED;
    if (MarkupAsWritten markup(e); begin(e)) {
        if (e.is(PA_DISPLAY)) {
            f->state &= u16(~ED_PLACE_CARET);
            f->cursor = 1;
        } else {
            edit(e);
            touched = f->state & ED_TOUCHED;
        }
        // A click in the field ends one input and begins the next, which goes on where this one was.
        if (e.is(PA_KEEP_CURSOR) || (touched && !e.is(PA_DISPLAY))) f->start_cursor = i16(f->cursor);
    }

    f->picture = picture;
    // Clicks alone have typed nothing where nothing stands: who leaves its list is asked nothing, and stays.
    if (is_taken_whole(e) && !e.length() && !*pws->G_old_kout) touched = 0;
    pws->l_flag = u16((f->state & ~ED_TOUCHED) | touched);
    const bool column_waits = e.is(PA_DISPLAY) && (pws->G_control & GC_KEEP_COLUMN);  // for the next input
    if (!column_waits) pws->l_edit = f->cursor;
    pws->G_1control &= ~(GC1_ITEMS_BOX | GC1_RESERVED_400);
    f->display = f->template_ = f->literals = nullptr;
    if (given || !dc) pws->hDC = dc;  // else it may have been renewed meanwhile
    if (pws->hDC && pws->hDC == gbl->frameDC) pws->hDC = pws->screenDC;
    f->dc = given;
    if (nested) memcpy(e.own->work_area, outer_mask, sizeof outer_mask);
}

// ---- the workspace's own descriptor, put aside while another input uses it

void push_inp_vals(PWS* pws, uchar* picture, uchar* value, uchar* slot_mask, uchar* display)
{
    keyentry_static* own = block_of(pws);
    const INP& f = pws->aux_inp;
    own->saved_inp = f;
    own->saved_pws = pws;
    if (f.picture) cpc(f.picture, picture, KEYENTRY_TEXT);
    if (f.value) cpc(f.value, value, KEYENTRY_TEXT);
    if (f.slot_mask) cpc(f.slot_mask, slot_mask, KEYENTRY_TEXT);
    if (f.display) cpc(f.display, display, KEYENTRY_TEXT);
}

void pop_inp_vals(PWS* pws, uchar* picture, uchar* value, uchar* slot_mask, uchar* display)
{
    const keyentry_static* own = block_of(pws);
    if (own->saved_pws != pws) return;  // nothing was put aside here
    INP& f = pws->aux_inp;
    f = own->saved_inp;
    if (f.picture) cpc(picture, f.picture, KEYENTRY_TEXT);
    if (f.value) cpc(value, f.value, KEYENTRY_TEXT);
    if (f.slot_mask) cpc(slot_mask, f.slot_mask, KEYENTRY_TEXT);
    if (f.display) cpc(display, f.display, KEYENTRY_TEXT);
}

ushort put_message(u32 flags, ctext text) { return message(flags, text); }
