// Where the cursor goes. The way in which an input ended names a direction; prompts that cannot take the cursor
// are passed over by going on in the same direction. Arrows look at the screen, everything else at the numbers.
#include "internal.h"
#include "proposals.h"

constexpr u64 not_for_cursor = PA_DISPLAY | PA_LIST_ROW | PA_VANISHED;
constexpr int most_tries = 500, most_wraps = 5;

// A screen painted on the way must not move the cursor a second time.
static thread_local PWS* moving;

// The prompt's attributes as they hold now: what was hidden or shown since the screen was loaded counts.
static u64 word_of(const PWS* pws, u32 prompt)
{
    const prompt_c* p = record_of(pws, prompt);
    if (!p) return 0;
    return p->vanished == 1 ? p->action | PA_VANISHED : p->vanished == 255 ? p->action & ~u64(PA_VANISHED) : p->action;
}

static bool by_line(u64 word) { return (word & PA_BY_LINE) || is_coupled(word); }
// Texts of several lines that stand beside one another are left as any other field is.
static bool is_in_list(const prompt_c& p) { return p.group && (by_line(p.action) || p.action & PA_LIST_ROW); }
static bool is_ordinary(u64 word) { return !(word & (PA_DISPLAY | PA_CONTROL | PAH_SCROLL_BAR)); }
static u16 group_of(const PWS* pws, u32 prompt)
{
    const prompt_c* p = record_of(pws, prompt);
    return p ? p->group : 0;
}

static bool filled(i32 prompt, i32 line) { return line > 0 && has_words(fdget(nullptr, u16(prompt), u16(line))); }
// By somebody, or it is on file.
static bool is_typed(u16 prompt, u16 line)
{
    const u16 said = proposals_of(prompt);
    return fdget(nullptr, said, line)[0] == said_by_typing || rlget(nullptr, said, line);
}

static u16 lines_beside(const PWS* pws, u16 column)
{
    u16 lines = 0;
    for (u16 other = 1; other <= pws->maxprompt; ++other)
        if (group_of(pws, other) == group_of(pws, column)) lines = std::max(lines, fdlin(nullptr, other));
    return lines;
}

// Nobody has typed that cell of a list: it is empty, or holds what is proposed.
static bool is_waiting(const PWS* pws, u16 prompt, u16 line)
{
    const std::string text(ctext(fdget(nullptr, prompt, line)).line());
    const bool is_proposed = text == ctext(fdget(nullptr, proposals_of(prompt), line)).line();
    return group_of(pws, prompt) && (!filled(prompt, line) || is_proposed);
}

namespace
{
struct Place {
    i32 prompt, line;
};

class Move
{
public:
    explicit Move(PWS* pws)
        : pws(pws),
          start(pws->G_prompt ? pws->G_prompt : 1),
          start_line(pws->G_fldlin),
          here(start),
          here_line(start_line),
          code(pws->G_action)
    {
    }
    void run();

private:
    PWS* pws;
    const u16 start, start_line;
    i32 here, here_line;  // the prompt that a try starts from, and its line
    u16 code;             // how the input ended; a try may turn it into a plainer one
    i32 extra = 0;        // a wheel's notch moves two lines more
    bool controls_only = false, passed = false, redirect = true;

    void store(i32 prompt, i32 line)
    {
        pws->G_prompt = u16(prompt);
        pws->G_fldlin = u16(line);
    }
    u64 word(i32 prompt) const { return prompt > 0 ? word_of(pws, u32(prompt)) : 0; }
    u16 group(i32 prompt) const { return prompt > 0 ? group_of(pws, u32(prompt)) : 0; }
    u16 group() const { return group(here); }
    bool can_take(i32 prompt) const { return !(word(prompt) & not_for_cursor) && !is_bar(word(prompt)); }
    const prompt_c& counting() const { return *record_of(pws, leader_of(pws, u16(here))); }
    i32 most_lines() const { return u16(counting().maxlines); }
    i32 top_line() const { return counting().topline ? counting().topline : 1; }
    // Enter leaves such a field at once, as most addresses and telephones have one line: Up and Down reach the others.
    bool has_own_lines(i32 prompt) const { return !group(prompt) && record_of(pws, u32(prompt))->lines > 1; }
    bool row_filled(i32 line) const;
    bool has_more_lines() const;
    i32 behind_run(i32 prompt) const;
    i32 behind_list(i32 prompt) const;
    i32 first_for_cursor(i32 prompt) const;
    i32 named_by(i32 prompt) const;
    i32 led_on(i32 from, i32 next, bool on_same_line) const;
    bool turns_back(i32 from, i32 to) const;
    i32 tabbed_from(i32 prompt) const;
    i32 tabbed_to(i32 prompt) const;
    i32 longest() const;

    // True: the cursor has its place.
    bool click();
    bool stay();
    void prepare();
    Place next();
    Place enter();
    Place next_line(bool keep_line_move);
    Place down();
    Place down_in_list();
    Place up();
    Place previous_prompt();
    Place tab();
    Place back();
    Place first();
    Place page_up();
    Place page_down();
    Place arrow_up();
    Place arrow_down();
    bool passed_over(i32 prompt) const;
    bool beside_start(i32 prompt) const;
    void plainer_code();
    bool puts_right(u16 clicked) const;
    void note_press(u16 clicked);
    void come_back(i32& prompt, i32& line, bool by_code);
    void finish(i32 prompt, i32 line, bool by_code);
    i32 follow_next_prompt(i32 prompt, i32 line);
    void move_bar(i32 prompt);
};
}  // namespace

bool Move::row_filled(i32 line) const
{
    const u16 g = group();
    for (i32 i = g; i <= pws->maxprompt && group(i) == g; ++i)
        if (filled(i, line)) return true;
    return false;
}

// An empty line ends a list, but not one between others, as those that set a job's heading apart.
bool Move::has_more_lines() const
{
    for (i32 line = here_line, last = std::max(here_line, longest()); line <= last; ++line)
        if (row_filled(line)) return true;
    return false;
}

i32 Move::behind_run(i32 prompt) const
{
    const u16 g = group(prompt);
    while (prompt <= pws->maxprompt && group(prompt) == g) ++prompt;
    return prompt;
}

// The columns of a list may go on behind the numbers of other fields.
i32 Move::behind_list(i32 prompt) const
{
    const u16 g = group(prompt);
    i32 behind = behind_run(prompt);
    while (g && group(first_for_cursor(behind)) == g) behind = behind_run(first_for_cursor(behind));
    return behind;
}

i32 Move::first_for_cursor(i32 prompt) const
{
    while (prompt <= pws->maxprompt && !can_take(prompt)) ++prompt;
    return prompt;
}

// The last prompt that sends the cursor on to this one, 0 = none.
i32 Move::named_by(i32 prompt) const
{
    for (i32 i = pws->maxprompt; i > 0; --i)
        if (const prompt_c* p = record_of(pws, u32(i)); p && p->next_prompt == prompt) return i;
    return 0;
}

// The last column that the eye reads may have others behind its number, which it has read already.
bool Move::turns_back(i32 from, i32 to) const
{
    const prompt_c *last = record_of(pws, u32(from)), *first = record_of(pws, u32(to));
    if (!last || !first || !is_in_list(*last) || group(to) != last->group) return false;
    return last->next_prompt && group(last->next_prompt) != last->group && first->value_box.x < last->value_box.x;
}

// The screen's maker may say which prompt follows, whatever their numbers. Out of a list that is for its last column.
i32 Move::led_on(i32 from, i32 next, bool on_same_line) const
{
    const prompt_c& p = *record_of(pws, u32(from));
    const i32 named = p.next_prompt;
    if (!named || named > pws->maxprompt || !record_of(pws, u32(named)) || word(named) & PA_VANISHED) return next;
    const bool stays_in_list = is_in_list(p) && group(next) == p.group && group(named) != p.group;
    return stays_in_list && !(on_same_line && turns_back(from, next)) ? next : named;
}

// Where Tab leads from there, on the same line of a list.
i32 Move::tabbed_from(i32 prompt) const
{
    i32 next = prompt;
    for (i32 n = 0; n < pws->maxprompt; ++n) {
        next = next < pws->maxprompt ? next + 1 : 1;
        if (can_take(next)) break;
    }
    return record_of(pws, u32(prompt)) ? led_on(prompt, next, true) : next;
}

// From where Tab leads here.
i32 Move::tabbed_to(i32 prompt) const
{
    i32 at = prompt;
    for (i32 n = 0; n < pws->maxprompt; ++n) {
        const i32 next = tabbed_from(at);
        if (next == prompt) return at == prompt ? 0 : at;
        at = next;
    }
    for (i32 i = pws->maxprompt; i > 0; --i)
        if (i != prompt && can_take(i) && tabbed_from(i) == prompt) return i;
    return 0;
}

// Number of lines in use; in a list the last column does not count.
i32 Move::longest() const
{
    const u16 g = group();
    if (!g) return fdlin(nullptr, here);
    i32 most = 0;
    for (i32 i = g, end = behind_run(g) - 1; i < end; ++i) most = std::max<i32>(most, fdlin(nullptr, i));
    return most;
}

// Who clicks on a heading above the lines, or on a line that somebody has typed or has on file, puts something right. Lines that
// an order brings are only looked through.
bool Move::puts_right(u16 clicked) const
{
    const u16 list = group(clicked);
    const bool is_above = record_of(pws, clicked)->value_box.y < record_of(pws, start)->value_box.y;
    if (!list) return is_above && ck_whichpage(clicked) == ck_whichpage(start);
    if (!filled(clicked, here_line) && here_line >= start_line) return false;
    for (u16 column = 1; column <= pws->maxprompt; ++column)
        if (group(column) == list && is_typed(column, u16(here_line))) return true;
    return false;
}

void Move::note_press(u16 clicked)
{
    pws->pressed_prompt = clicked;
    pws->pressed_line = pws->G_last_mouse_line;
    pws->pressed_to = u16(here_line);
    if (!puts_right(clicked))
        pws->waiting_prompt = 0;
    else if (is_waiting(pws, start, start_line)) {
        pws->waiting_prompt = start;
        pws->waiting_behind = i16(lines_beside(pws, start) - start_line);
    }
}

bool Move::click()
{
    const u16 clicked = pws->G_mouse_prompt;
    const u64 w = word_of(pws, clicked);
    if (!record_of(pws, clicked)) return false;
    if (is_bar(w)) {  // of another list: the cursor goes there
        const u16 g = group(clicked);
        if (g && g != clicked && g != group()) here = std::min<i32>(first_for_cursor(g), pws->maxprompt);
        store(here, here_line);
        return true;
    }
    if (w & PA_LIST_ROW) {  // it is picked, and not typed in
        if (clicked == here && group()) {
            const u16 g = group();
            i32 i = g + 1;
            while (i <= pws->maxprompt && group(i) == g && !is_ordinary(word(i))) ++i;
            here = std::min<i32>(i, pws->maxprompt);
        }
        if (word(here) & PA_VANISHED) return false;
        store(here, here_line);
        return true;
    }
    here = clicked;
    if (!has(pws->G_control, GC_LINE_BACK)) here_line = pws->G_mouse_line;
    if (pws->G_action == EXIT_PRESS)
        note_press(clicked);
    else if (pws->pressed_to && clicked == pws->pressed_prompt && here_line == pws->pressed_line)
        here_line = std::exchange(pws->pressed_to, u16(0));  // the button comes up
    // Nobody counts the lines of an empty box: below its text a click leads to the next one, or names begin with none.
    if (has_own_lines(here)) here_line = std::min<i32>(here_line, fdlin(nullptr, here) + 1);
    pws->G_mouse_prompt = pws->G_mouse_line = 0;
    set(pws->G_control, GC_STAY);
    return false;
}

// A function has put the cursor somewhere, or wants it to stay.
bool Move::stay()
{
    if (!has(pws->G_control, GC_REPAINT | GC_STAY)) return false;
    if (has(pws->G_control, GC_REPAINT)) {
        scrndspl(7);
        if (!has(pws->G_2control, GC2_REPORT_VIEW)) {
            pws->G_coupled_group = 0;
            display_prompt(CF_LABEL | CF_VALUE | CF_CURRENT | CF_LINE_GIVEN);
        }
        clear(pws->G_control, GC_REPAINT);
    }
    clear(pws->G_control, GC_STAY);
    if (!here_line) here_line = 1;
    const u16 on_page = ck_whichpage(u16(here));
    if (on_page && on_page != pws->G_sc_page) page(on_page);
    if (word(here) & PA_VANISHED) return false;
    set(pws->G_control, GC_LINE_MOVE);
    finish(here, here_line, false);
    return true;
}

void Move::prepare()
{
    switch (code) {
        case EXIT_UP:
        case EXIT_BACK:
        case EXIT_ALT_UP:
        case EXIT_ALT_DOWN:
        case EXIT_ALT_RIGHT:
        case EXIT_ALT_LEFT:
            redirect = false;
            [[fallthrough]];
        case EXIT_DOWN:
        case EXIT_NEXT:
        case EXIT_PGUP:
        case EXIT_PGDN:
        case EXIT_DELETE_LINE:
        case EXIT_SPLIT_LINE:
        case EXIT_CHAR:
        case EXIT_JOIN_LINE:
        case EXIT_NEXT_PAGE:
        case EXIT_PREV_PAGE:
        case EXIT_PRESS:
            set(pws->G_control, GC_LINE_MOVE);
            break;
        case EXIT_ESC:
        case EXIT_LAST:
        case EXIT_KEY:
        case EXIT_HELP:
            if (!has(pws->G_5control, GC5_JUST_FILED))
                set(pws->G_control, GC_LINE_MOVE);
            else if (!(word(here) & PA_SKIP))
                clear(pws->G_5control, GC5_JUST_FILED);
            break;
        default:
            break;
    }
    pws->actionflag = word(here);
}

// The next line of a prompt that stands alone, or the next prompt behind its last filled line.
Place Move::next_line(bool keep_line_move)
{
    set(pws->G_control, GC_LINE_MOVE);
    i32 line = word(start) & PA_BY_LINE ? here_line + 1 : here_line;
    line -= take(pws->G_control, GC_LINE_BACK);
    if (filled(here, here_line) && line <= most_lines()) return {here, line};
    if (!keep_line_move) clear(pws->G_control, GC_LINE_MOVE);
    return {here + 1, 1};
}

Place Move::enter()
{
    const u64 w = word(here);
    const bool typed_exit = code == EXIT_CHAR;
    if (typed_exit && pws->G_lastkey == KEY_F1) return {here, here_line};
    const u16 g = group();
    const bool is_hidden_column = (w & PA_VANISHED) && by_line(word(g));
    if (!by_line(w) && !is_hidden_column) return {here + 1, here_line};
    if (!g) {
        const bool is_left = ((w & PA_SKIP) && here_line == 1 && passed) || has(pws->G_control, GC_SKIP_TURN) ||
                             (w & (PA_VANISHED | PA_DISPLAY));
        return is_left && !typed_exit ? Place{here + 1, here_line} : next_line(typed_exit);
    }
    if (group(here + 1) == g && (here_line != start_line || !turns_back(start, first_for_cursor(here + 1))))
        return {here + 1, here_line};
    // Prompts of their own may stand among the numbers of a list: who comes from one, or is past it, goes on behind it.
    if (here_line + 1 <= most_lines() && (!passed || group(start) == g)) {
        if (has_more_lines()) return {g, here_line + 1};
        controls_only = false;
    }
    return {std::max(behind_list(g), behind_list(here)), 1};
}

Place Move::down_in_list()
{
    i32 examined = here_line + extra;
    if (examined + 1 <= most_lines() && (extra ? row_filled(examined) : has_more_lines())) return {here, examined + 1};
    if (extra && examined + 1 <= most_lines()) {
        do --examined;
        while (examined > 1 && !row_filled(examined));
        return {here, examined + 1};
    }
    return {first_for_cursor(behind_list(here)), 1};
}

Place Move::down()
{
    const u64 w = word(here);
    if (passed && ((w & (PA_DISPLAY | PA_LIST_ROW)) || is_bar(w))) return tab();
    if (!by_line(w)) {
        if (extra) return {here, here_line};
        if (here == start && has_own_lines(here) && here_line < record_of(pws, start)->lines && filled(here, here_line))
            return {here, here_line + 1};
        return {group() ? first_for_cursor(behind_run(here)) : here + 1, here_line};
    }
    if (group()) return down_in_list();
    i32 line = here_line + 1 + extra;
    while (extra && line > 1 && !filled(here, line - 1)) --line;
    line -= take(pws->G_control, GC_LINE_BACK);
    if (extra || (filled(here, here_line) && line <= most_lines())) return {here, line};
    code = EXIT_ENTER;
    clear(pws->G_control, GC_LINE_MOVE);
    return {here + 1, 1};
}

Place Move::previous_prompt()
{
    if (!can_take(here)) return {here - 1, here_line};
    if (const i32 from = named_by(here)) return {from, here_line};
    if (extra) return {here, here_line};
    // What leads into the list stands above it, for all of its columns.
    for (i32 column = group(); column && group(column) == group(); ++column)
        if (const i32 from = named_by(column); from && group(from) != group()) return {from, here_line};
    i32 before = group() - 1;
    while (const u16 g = group(before)) {
        const i32 column = first_for_cursor(g);
        if (group(column) == g) return {column, here_line};
        before = std::min<i32>(before, g) - 1;  // a list of rows that are only picked
    }
    return {before, here_line};
}

Place Move::up()
{
    if (!by_line(word(here))) {
        if (group()) return previous_prompt();
        if (here == start && has_own_lines(here) && here_line > 1) return {here, here_line - 1};
        const i32 from = named_by(here);
        return {from ? from : here - 1, here_line};
    }
    i32 line = here_line - 1 - extra;
    if (extra) line = std::max(line, 1);
    if (line >= 1) return {here, line};
    if (!group()) return {here - 1, 1};
    return {previous_prompt().prompt, 1};
}

Place Move::tab()
{
    const bool same_list = group() && group(here + 1) == group();
    return {here + 1, by_line(word(here)) && !same_list ? 1 : here_line};
}

Place Move::back()
{
    const u16 g = group();
    const i32 leading = here == start ? tabbed_to(here) : 0, from = leading ? leading : here - 1;
    if (!g || group(from) == g) return {from, g ? here_line : 1};
    if (!by_line(word(here)) || here_line <= 1) return {from, 1};
    return {behind_run(here) - 1, here_line - 1};  // last column of the line above
}

Place Move::first()
{
    const u64 w = word(here);
    const u16 g = group();
    if (by_line(w) && here_line > 1) {
        const i32 top = counting().topline;
        return {here, !top || top == here_line ? 1 : top};
    }
    if (g && g != here) {
        const i32 column = first_for_cursor(g);
        if (column < here) return {column, here_line};
    } else if (g && !by_line(w))
        return {here, here_line};
    if (!g && by_line(w)) set(pws->G_control, GC_LINE_MOVE);
    return {first_for_cursor(1), here_line};
}

Place Move::page_up()
{
    if (!by_line(word(here))) return {here, here_line};
    const i32 top = counting().topline;
    const i32 line = group() && top < here_line ? top : here_line - record_of(pws, u32(here))->lines;
    return {here, std::max(line, 1)};
}

Place Move::page_down()
{
    if (!by_line(word(here))) return {here, here_line};
    const i32 shown = record_of(pws, u32(here))->lines, bottom = top_line() + shown - 1;
    const i32 line = group() && here_line < bottom ? bottom : here_line + shown;
    const i32 last = longest();
    return {here, last ? std::min({line, most_lines(), last}) : 1};
}

Place Move::arrow_up()
{
    if (by_line(word(here))) {
        set(pws->G_control, GC_LINE_MOVE);
        pws->G_topline = u16(top_line());
        if (here_line - 1 >= pws->G_topline) return {here, here_line - 1};
    }
    return {nearest_prompt_vert(pws, false), here_line};
}

Place Move::arrow_down()
{
    if (by_line(word(here))) {
        set(pws->G_control, GC_LINE_MOVE);
        pws->G_topline = u16(top_line());
        if (here_line + 1 <= record_of(pws, u32(here))->lines + pws->G_topline - 1) return {here, here_line + 1};
    }
    const i32 below = nearest_prompt_vert(pws, true);
    return {below, below == here || group(below) == group() ? here_line : 1};
}

Place Move::next()
{
    switch (code) {
        case EXIT_ENTER:
        case EXIT_CHAR:
            return enter();
        case EXIT_DOWN:
            return down();
        case EXIT_UP:
            return up();
        case EXIT_NEXT:
        case EXIT_PRESS:
            return tab();
        case EXIT_BACK:
            return back();
        case EXIT_FIRST:
            return first();
        case EXIT_PGUP:
            return page_up();
        case EXIT_PGDN:
            return page_down();
        case EXIT_LAST:
            return {here, by_line(word(here)) ? std::min(longest() + 1, most_lines()) : here_line};
        case EXIT_ALT_UP:
            return arrow_up();
        case EXIT_ALT_DOWN:
            return arrow_down();
        case EXIT_ALT_RIGHT:
            return {nearest_prompt_horz(pws, true), here_line};
        case EXIT_ALT_LEFT:
            return {nearest_prompt_horz(pws, false), here_line};
        default:
            return {here, here_line};
    }
}

bool Move::passed_over(i32 prompt) const
{
    const u64 w = word(prompt);
    if (!can_take(prompt)) return true;
    if ((w & PA_SKIP) && !has(pws->G_control, GC_LINE_MOVE | GC_STAY)) return true;
    return has(pws->G_control, GC_SKIP_TURN) && !(controls_only && is_ordinary(w));
}

void Move::plainer_code()
{
    if (code == EXIT_NONE || code == EXIT_FIRST || code == EXIT_KEY || code == EXIT_IDLE) code = EXIT_ENTER;
}

i32 Move::follow_next_prompt(i32 prompt, i32 line)
{
    prompt_c* from = record_of(pws, start);
    const u16 g = from->group;
    const bool ends_list = is_in_list(*from) && group(prompt) != g && group(from->next_prompt) == g;
    if (redirect && (!ends_list || pws->G_action == EXIT_NEXT)) prompt = led_on(start, prompt, line == start_line);
    if (!is_in_list(*from)) return prompt;
    hot_spot_onoff(8, &from->value_box, &pws->G_mskd, start, 0xFFFF, 0);
    const prompt_c* leader = record_of(pws, g);
    if (group(prompt) == g && leader && leader->lines > 1 && (line == 1 || line == leader->lines))
        hot_spot_onoff(0x48, &from->value_box, &pws->G_mskp, start, u16(line), 0);
    return prompt;
}

void Move::move_bar(i32 prompt)
{
    if (!pws->bar_coupled || (word(prompt) & PA_LIST_ROW) || pws->G_lbuttondown || !pws->drag_prompt) return;
    WithBits bar(pws->G_7control, GC7_BAR_PAINT);
    if (group(prompt) == std::abs(pws->bar_coupled)) return hi_lo_bar(1, 0);
    hi_lo_bar(0, 0);
    pws->bar_coupled = 0;
}

// Lines run on where prompts stand side by side, as telephones behind labels; what stands below begins at its top.
bool Move::beside_start(i32 prompt) const
{
    const prompt_c* from = record_of(pws, start);
    return from && from->value_box.y == record_of(pws, u32(prompt))->value_box.y;
}

// Who clicks on a wrong price while a cell of a list waits to be typed, and puts it right, comes back to that cell with Enter.
// Before that he types all lines of an address, and what a program asks for beside it, as how many of another item. The cell is
// counted from the end of its list: what he has typed may bring lines above it.
void Move::come_back(i32& prompt, i32& line, bool by_code)
{
    if (!pws->waiting_prompt || pws->G_action == EXIT_PRESS || pws->G_action == EXIT_NONE) return;
    const bool enters = pws->G_action == EXIT_ENTER, goes_on_there = prompt == pws->last_prompt,
               is_asked_for = !by_code && !filled(prompt, line),
               is_beside = group(prompt) == group(pws->last_prompt) && (!group(prompt) || line == pws->last_fldlin);
    if (enters && is_beside && (goes_on_there || is_asked_for)) return;
    const u16 waiting = std::exchange(pws->waiting_prompt, u16(0));
    const i32 behind = std::max(lines_beside(pws, waiting) - pws->waiting_behind, 1);
    if (!enters || !is_waiting(pws, waiting, u16(behind))) return;
    prompt = waiting;
    line = behind;
}

void Move::finish(i32 prompt, i32 line, bool by_code)
{
    if (by_code && prompt != start && record_of(pws, start)) {
        prompt = follow_next_prompt(prompt, line);
        // Columns may have gaps in their numbers: who goes on to the right stays on his line.
        const bool goes_right = record_of(pws, u32(prompt))->value_box.x > record_of(pws, start)->value_box.x;
        if (is_in_list(*record_of(pws, start)) && group(prompt) == group(start) &&
            (pws->G_action == EXIT_NEXT || (pws->G_action == EXIT_ENTER && goes_right)))
            line = start_line;
        hot_spot_onoff(0, &record_of(pws, u32(prompt))->value_box, &pws->G_mskp, u16(prompt), 0xFFFF, 0);
    }
    move_bar(prompt);
    if (prompt != start && (!group(prompt) || group(prompt) != group(start))) {
        pws->G_still_lit = 0;
        if (record_of(pws, u32(prompt))->lines <= 1 || (by_code && !beside_start(prompt))) line = 1;
    }
    come_back(prompt, line, by_code);
    store(prompt, line);
    if (prompt == start && line == start_line) return;
    pws->l_edit = 0;
    if (prompt == start) return;
    clear(pws->G_control, GC_LINE_BACK);  // it was meant for the prompt that is left
    pws->previous_prompt = start;
    pws->previous_fldlin = start_line;
}

void Move::run()
{
    if (here > pws->maxprompt || !record_of(pws, u32(here))) here = 1;
    if (!record_of(pws, 1) || moving == pws) return store(here, here_line);
    const Keep once(moving, pws);
    extra = take(pws->G_9control, GC9_WHEEL) ? 2 : 0;
    if (const u16 g = group()) {
        controls_only = true;
        for (i32 i = g + 1; i <= pws->maxprompt && group(i) == g; ++i) controls_only &= !is_ordinary(word(i));
    }
    if ((pws->G_mouse_prompt && click()) || stay()) return;

    int wraps = 0;
    for (int tries = 1; tries <= most_tries; ++tries) {
        prepare();
        auto [prompt, line] = next();
        if (prompt <= 0) prompt = pws->maxprompt;
        if (prompt > pws->maxprompt || !record_of(pws, u32(prompt))) {
            prompt = 1;
            if (++wraps == most_wraps) {  // nothing here takes the cursor
                set(pws->G_control, GC_LEAVE);
                return store(1, here_line);
            }
        }
        here_line = line;
        if (!passed_over(prompt)) {
            clear(pws->G_control, GC_LINE_MOVE);
            return finish(prompt, here_line, true);
        }
        // A wrong button or a new size of the window moves nobody, also not from where only a click leads.
        const bool rests = code == EXIT_NONE || (code > EXIT_PRESS && prompt == start);
        if (rests && (word(prompt) & PA_SKIP) && can_take(prompt)) return finish(prompt, here_line, true);
        plainer_code();
        if (prompt == here) code = EXIT_NEXT;  // it leads nowhere from here, and here the cursor can't stay
        clear(pws->G_control, GC_SKIP_TURN | GC_LINE_MOVE);
        passed = true;
        here = prompt;
    }
    set(pws->G_control, GC_LINE_MOVE);
    finish(start <= pws->maxprompt ? start : 1, here_line, true);
}

void screen_keys(PWS* pws) { Move(pws).run(); }

static i32 line_depth(const prompt_c& p)
{
    const pcoord& b = p.value_box;
    return (b.d - b.bottom_margin - b.top_margin) / std::max<i32>(p.lines, 1);
}

static i32 top_of_line(const PWS* pws, const prompt_c& p)
{
    return p.value_box.y + p.value_box.top_margin + (pws->G_fldlin - top_line_of(pws, pws->G_prompt)) * line_depth(p);
}

// The nearest prompt by a measure of its own, the one with the highest number when several are equally near.
template <class Distance>
static u16 nearest(const PWS* pws, Distance&& distance)
{
    u16 best = pws->G_prompt;
    i32 shortest = 10000;
    for (u16 i = pws->maxprompt; i > 0; --i) {
        const prompt_c* p = record_of(pws, i);
        if (!p || (word_of(pws, i) & not_for_cursor) || is_bar(p->action)) continue;
        const i32 d = distance(*p);
        if (d < 0 || d >= shortest) continue;
        shortest = d;
        best = i;
    }
    return best;
}

u16 nearest_prompt_horz(PWS* pws, bool right)
{
    const prompt_c* from = record_of(pws, pws->G_prompt);
    if (!from) return pws->G_prompt;
    const i32 height = top_of_line(pws, *from) + line_depth(*from) / 2, x = from->value_box.x;
    return nearest(pws, [&](const prompt_c& p) {
        const pcoord& b = p.value_box;
        if (!b.x || (right ? b.x <= x : b.x >= x)) return -1;
        i32 off = b.y > height ? b.y - height : b.y + b.d < height ? height - b.y + b.d : 0;
        if (off > b.d) off *= 10;
        return 16 * off + std::abs(b.x - x);
    });
}

u16 nearest_prompt_vert(PWS* pws, bool down)
{
    const prompt_c* from = record_of(pws, pws->G_prompt);
    if (!from) return pws->G_prompt;
    const pcoord& own = from->value_box;
    const i32 y = down ? top_of_line(pws, *from) : own.y + own.top_margin, x = own.x + own.left_margin;
    return nearest(pws, [&](const prompt_c& p) {
        const pcoord& b = p.value_box;
        const i32 gap = down ? b.y + b.top_margin - y : y - (b.y + b.d - b.bottom_margin);
        return !b.y || gap <= 0 ? -1 : std::abs(x - b.x - b.left_margin) + 4 * gap;
    });
}

// Letters, digits and accented letters: what can be the first character of a caption.
static bool begins_caption(uchar c)
{
    return std::isalnum(c) || (c >= 128 && c <= 154) || (c >= 160 && c <= 165) || (c >= 224 && c <= 239);
}

static bool has_access_key(const uchar* caption, uchar letter)
{
    if (!letter) return false;
    const uchar braced[] = {'{', letter, '}', 0};
    if (srhs(caption, braced)) return true;
    while (has_words(caption) && !begins_caption(*caption)) ++caption;
    uchar first[] = {has_words(caption) ? *caption : uchar(0), 0};
    return *ucl(first) == letter;
}

void menu(void)
{
    PWS* pws = krt_pws();
    uchar letter[] = {pws->G_kout[0], 0};
    ucl(letter);
    fdput(nullptr, pws->G_prompt, 0, "");
    pws->G_kout[0] = 0;
    const u16 last = fdlin(pws->screenMMD, rec::screen::caption), from = pws->G_prompt;
    for (u16 n = 1, i = from; n < last; ++n) {
        i = i >= last ? 1 : u16(i + 1);
        if (i == from) break;
        const prompt_c* p = record_of(pws, i);
        if (!p || p->vanished == 1 || (p->action & (PA_CONTRAST | PA_LIST_ROW | PA_DISPLAY))) continue;
        if (!has_access_key(fdget(pws->screenMMD, rec::screen::caption, i), *letter)) continue;
        pws->G_prompt = i;
        pws->G_fldlin = 1;
        prompt(PF_CURRENT, i);
        break;
    }
    set(pws->G_control, GC_STAY);
}
