// Where the cursor goes. The way in which an input ended names a direction; prompts that cannot take the cursor
// are passed over by going on in the same direction. Arrows look at the screen, everything else at the numbers.
#include "internal.h"
#include "proposals.h"

constexpr u64 not_for_cursor = PA_DISPLAY | PA_LIST_ROW | PA_VANISHED;
constexpr int most_tries = 500, most_wraps = 5;

// A screen painted on the way must not move the cursor a second time.
static thread_local PWS* moving;

// Where the cursor waits for what is typed.
static thread_local struct {
    const PWS* on;
    u16 column, line;
    u16 next;        // to be typed on that line, also once he has gone past it, as from a truck's weight to its lot
    bool composes;   // nobody had typed that line when the cursor came there: who does goes along it
    bool is_typed;   // what stands there, so that it is put right
    bool is_open;    // he had typed it, and looked elsewhere before he pressed Enter
    bool is_filled;  // by the last input
    u16 passed;      // left empty by Enter, perhaps by a key too many
} waits;

// The same before a key led on to another line with nothing typed: whoever goes back there has pressed it once too often.
static thread_local decltype(waits) came_from;

// Where somebody had stopped typing when he went to look at something else, or to put it right. It is gone with the record.
static thread_local struct {
    const PWS* on;
    u16 column, line;
    bool is_filled;  // and not left by Enter yet
} left_off;
constexpr u16 left_off_mark = 1999;

static thread_local bool puts_right;  // the last input

// The cursor has come to what was typed already, and Enter follows by itself.
static thread_local bool goes_on_from_there;
static thread_local bool went_on;  // so did the last input

// Where the button was pressed, and the line to which that has led: what was typed before may have opened others.
static thread_local struct {
    u16 prompt, line, to;
    bool is_behind;  // below all lines of its list
} pressed;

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

// ---- Lines of goods and money

// Behind those that are there. One that has only numbers still waits for what is so many; one that has only what stands
// left of this column, as a farmer, for the rest.
static u16 free_line(const PWS* pws, const prompt_c& to)
{
    u16 last = 0;
    for (u16 column = 1; const prompt_c* p = record_of(pws, column); ++column)
        if (p->group == to.group && !(p->action & (PA_NUMBER | PA_VANISHED)) && p->value_box.x >= to.value_box.x)
            last = std::max(last, fdlin(nullptr, column));
    return u16(last + 1);
}

bool was_typed(u16 column, u16 line) { return fdget(nullptr, proposals_of(column), line)[0] == said_by_typing; }

// What was brought in, as by an order, is looked through from its first line on. Behind lines that somebody has typed, or
// that were on file already, the next one is typed.
u16 line_to_type(u16 prompt)
{
    const PWS* pws = krt_pws();
    const prompt_c* to = record_of(pws, prompt);
    bool has_numbers = false, has_typed = false;
    for (u16 column = 1; const prompt_c* p = to && to->group ? record_of(pws, column) : nullptr; ++column) {
        if (p->group != to->group) continue;
        has_numbers |= bool(p->action & PA_NUMBER);
        has_typed |= rllin(nullptr, proposals_of(column)) > 0;
        for (u16 line = 1; !(p->action & PA_NUMBER) && !has_typed && line <= fdlin(nullptr, column); ++line)
            has_typed = was_typed(column, line);
    }
    return has_numbers && has_typed ? free_line(pws, *to) : u16(1);
}

static bool has_text(u16 column, u16 line) { return has_words(fdget(nullptr, column, line)); }

template <class Holds>
static bool any_column(const PWS* pws, u16 list, Holds&& holds)
{
    for (u16 column = 1; const prompt_c* p = record_of(pws, column); ++column)
        if (p->group == list && holds(column)) return true;
    return false;
}

// As the eye reads.
template <class Holds>
static u16 first_column(const PWS* pws, u16 list, Holds&& holds)
{
    u16 first = 0;
    any_column(pws, list, [&](u16 column) {
        const u16 on_page = ck_whichpage(column);
        const bool takes_cursor = !(word_of(pws, column) & not_for_cursor) && (!on_page || on_page == pws->G_sc_page);
        if (takes_cursor && holds(column) &&
            (!first || record_of(pws, column)->value_box.x < record_of(pws, first)->value_box.x))
            first = column;
        return false;
    });
    return first;
}

static bool is_filed_line(const PWS* pws, u16 list, u16 line)
{
    return any_column(pws, list, [&](u16 column) { return rlget(nullptr, proposals_of(column), line) != 0; });
}

// Somebody has typed something there, or has it on file. What else stands there was brought in, and is looked through.
static bool is_typed_line(const PWS* pws, u16 list, u16 line)
{
    return any_column(pws, list, [&](u16 column) { return has_text(column, line); }) &&
           (any_column(pws, list, [&](u16 column) { return was_typed(column, line); }) ||
            is_filed_line(pws, list, line));
}

// From that line on the first one that would not give way to what is typed there, while the list has room.
static u16 next_to_type(const PWS* pws, u16 list, u16 line)
{
    u16 next = line;
    while (is_typed_line(pws, list, next)) ++next;
    return next <= u16(record_of(pws, list)->maxlines) ? next : line;
}

// Where that line was begun.
static u16 first_typed(const PWS* pws, u16 list, u16 line)
{
    return first_column(pws, list, [&](u16 column) { return was_typed(column, line); });
}

static bool is_free(const PWS* pws, u16 column, u16 line)
{
    const u16 list = group_of(pws, column);
    return list && !is_typed_line(pws, list, line) && !has_text(column, line);
}

static u16 lines_in(const PWS* pws, u16 list)
{
    u16 last = 0;
    any_column(pws, list, [&](u16 column) {
        last = std::max(last, fdlin(nullptr, column));
        return false;
    });
    return last;
}

// Who has turned to another page goes on there.
static bool has_left_off(const PWS* pws)
{
    const u16 on_page = ck_whichpage(left_off.column);
    return left_off.on == pws && fdget(nullptr, left_off_mark, 0)[0] && (!on_page || on_page == pws->G_sc_page);
}

// As by an order: it begins with what nobody has typed here, and lacks nothing. A day is proposed on any line.
static bool is_brought_in(const PWS* pws, u16 list, u16 line)
{
    const u16 first =
        first_column(pws, list, [&](u16 column) { return !(word_of(pws, column) & (PA_SKIP | PA_DATE)); });
    return first && has_text(first, line) && !was_typed(first, line);
}

static bool is_amount(const PWS* pws, u16 column) { return word_of(pws, column) & (PA_NUMBER | PAH_TIME); }

// The line depends on that amount: Enter goes its usual way only once it is typed, or ends the line behind it.
static bool is_needed(const PWS* pws, u16 column)
{
    const auto last_function = [&](i32 field) {
        const std::string all(ctext(fdget(pws->screenMMD, field, column)).line());
        return all.substr(all.rfind('\xFE') + 1);
    };
    const u16 next = prompt_with_label(pws->screenMMD, last_function(rec::screen::p_args).c_str());
    return next && group_of(pws, next) == group_of(pws, column) &&
           (last_function(rec::screen::p_entries) == std::to_string(entry_go_on_filled) ||
            record_of(pws, next)->value_box.x < record_of(pws, column)->value_box.x);
}

// What he went past may stay empty, as an item that is only described, or where he has begun behind it. But a line of
// goods or money has an amount, and words that say what it is for.
static bool misses(const PWS* pws, u16 passed)
{
    const u16 line = waits.line, list = group_of(pws, passed);
    if (!list || passed == waits.column || !waits.composes || has_text(passed, line)) return false;
    const i32 there = record_of(pws, passed)->value_box.x;
    const auto was_begun = [&](u16 column) {
        return was_typed(column, line) &&
               (record_of(pws, column)->value_box.x < there || rlget(nullptr, column, line));  // it names goods
    };
    const auto has_amount = [&](i32 from) {
        return any_column(pws, list, [&](u16 column) {
            return is_amount(pws, column) && record_of(pws, column)->value_box.x >= from && was_typed(column, line);
        });
    };
    const bool is_begun = any_column(pws, list, was_begun);
    if (is_amount(pws, passed)) return is_begun && !has_amount(is_needed(pws, passed) ? there : 0);
    const auto says = [&](u16 column) { return !is_amount(pws, column) && has_text(column, line); };
    return has_amount(0) ? !any_column(pws, list, says) : is_begun;  // an account may be proposed
}

static void forget_place()
{
    left_off.on = nullptr;
    fdput(nullptr, left_off_mark, 0, "");
}

// By himself: a program that leads to what it refuses knows what follows.
static bool went_elsewhere(const PWS* pws)
{
    switch (pws->exit_key) {
        case EXIT_PRESS:
        case EXIT_UP:
        case EXIT_BACK:
        case EXIT_FIRST:
        case EXIT_PGUP:
        case EXIT_ALT_UP:
        case EXIT_ALT_LEFT:
            return true;
        default:
            return false;
    }
}

static bool left_off_in(const PWS* pws, u16 list)
{
    return has_left_off(pws) && list == group_of(pws, left_off.column);
}

static bool is_unfinished(const PWS* pws, u16 column, u16 line)
{
    return line == left_off.line && left_off_in(pws, group_of(pws, column));
}

// On the line that he had not finished he goes on to the right; what lies left of it is put right, or was forgotten.
static bool is_before_left_off(const PWS* pws)
{
    return is_unfinished(pws, waits.column, waits.line) &&
           record_of(pws, waits.column)->value_box.x < record_of(pws, left_off.column)->value_box.x;
}

// Where nothing is typed yet, nobody has left off. What comes out of the plant is begun with what goes in.
static bool has_begun(const PWS* pws, u16 column, u16 line)
{
    const u16 list = group_of(pws, column);
    for (u16 other = 1; const prompt_c* p = record_of(pws, other); ++other)
        if (p->group && (is_typed_line(pws, p->group, p->group == list ? line : u16(1)) ||
                         (p->group == list && line > 1 && has_text(other, u16(line - 1)))))
            return true;
    return false;
}

// The cursor waits. Whoever didn't come there by Enter or Tab has left off what he was to type next.
void note_place(PWS* pws)
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin, list = group_of(pws, column);
    const auto before = waits;
    const bool is_other_line = pws->exit_key == EXIT_DELETE_LINE || pws->exit_key == EXIT_SPLIT_LINE;
    if (before.on == pws && before.column == column && before.line == line && !has(pws->G_control, GC_CHANGED) &&
        !is_other_line)
        return;
    if (!went_elsewhere(pws) || before.is_filled || is_other_line)
        came_from =
            before.is_filled || is_other_line || before.line == line || has_left_off(pws) ? decltype(waits){} : before;
    if (went_elsewhere(pws) && came_from.on == pws && came_from.column == column && came_from.line == line) {
        waits = std::exchange(came_from, {});
        return forget_place();
    }
    const bool is_back = has_left_off(pws) && column == left_off.column && line == left_off.line;
    const bool is_by_himself = went_elsewhere(pws), is_empty = !has_text(column, line);
    const u16 left = before.on == pws ? group_of(pws, before.column) : u16(0);
    const bool is_same_line = left && left == list && before.line == line && !is_other_line;
    const auto was_typed_from_here = [&](u16 other) {
        return record_of(pws, other)->value_box.x >= record_of(pws, column)->value_box.x && was_typed(other, line);
    };
    // Who has only looked further right goes on from here.
    const bool has_only_looked = is_same_line && !any_column(pws, list, was_typed_from_here);
    const bool begins_it = is_same_line && !before.next &&  // further right, as with a truck's lot
                           record_of(pws, column)->value_box.x < record_of(pws, before.column)->value_box.x;
    const bool is_back_there = before.passed && before.column == before.passed && !has_text(before.column, before.line);
    const bool is_only_passed =
        before.passed && left && !is_typed_line(pws, left, before.line) && is_needed(pws, before.passed);
    const u16 stopped = is_only_passed                                               ? before.passed
                        : before.is_filled || before.next == column || is_back_there ? before.column
                                                                                     : before.next;
    if (is_by_himself && !is_back && !has_only_looked && !begins_it && left && stopped && before.composes &&
        !before.is_typed && !is_unfinished(pws, before.column, before.line) &&
        has_begun(pws, before.column, before.line)) {
        left_off = {pws, stopped, before.line, before.is_filled};
        fdput(nullptr, left_off_mark, 0, "1");
    }
    // What was brought in is looked through. The first cells of a line may have been filled in with the heading, as a bill's
    // farmer.
    const bool is_led_in = !is_by_himself && !is_same_line, is_begun = list && is_typed_line(pws, list, line);
    // A contract brings the seed, and no weights. Money that waits for its invoice lacks nothing.
    const auto is_lacking = [&](u16 other) {
        return is_amount(pws, other) && !has_text(other, line) && is_needed(pws, other);
    };
    const bool is_open = is_empty || (!is_brought_in(pws, list, line) && any_column(pws, list, is_lacking));
    // What a list below proposes, as what is paid for the goods, waits to be typed.
    const bool is_elsewhere = has_left_off(pws) && list != group_of(pws, left_off.column);
    const bool is_new = list && (is_led_in ? is_empty || !is_begun : (is_open || is_elsewhere) && !is_begun);
    const bool composes = is_back || is_new || (is_same_line && before.composes);
    const bool is_left_out = before.column == before.next && pws->exit_key == EXIT_ENTER;
    // Who has filled in what stands before it is led to what follows now.
    const auto is_led_on = [&] {
        return before.is_filled && !is_by_himself &&
               record_of(pws, before.column)->value_box.x < record_of(pws, before.next)->value_box.x;
    };
    const bool waits_still =
        is_same_line && before.next && !was_typed(before.next, line) && !is_left_out && !is_led_on();
    const u16 passed = !is_same_line ? u16(0) : is_left_out ? before.column : before.passed;
    const u16 next = waits_still ? before.next : is_by_himself && !is_back ? u16(0) : column;
    waits = {pws,   column, line, next, composes, list && was_typed(column, line), is_back && left_off.is_filled,
             false, passed};
    if (is_back) return forget_place();
    const bool goes_on_here = waits.composes && !waits.is_typed && !is_before_left_off(pws);
    const bool has_gone_on = left_off_in(pws, list) ? line >= left_off.line : before.is_filled && left == list;
    if (has_left_off(pws) && goes_on_here && has_gone_on) forget_place();
}

// Before what was typed is taken: it may open other lines.
void note_entry(PWS* pws)
{
    const bool goes_on = pws->G_action == EXIT_ENTER;
    if (goes_on && waits.is_open) set(pws->G_control, GC_CHANGED);
    const bool is_changed = has(pws->G_control, GC_CHANGED);
    puts_right = is_changed && goes_on && group_of(pws, pws->G_prompt) && has_left_off(pws) &&
                 (!waits.composes || waits.is_typed || is_before_left_off(pws));
    waits.is_filled = is_changed && has_text(pws->G_prompt, pws->G_fldlin);
    if (pws->G_action == EXIT_DELETE_LINE)  // it is begun anew
        waits.next = first_typed(pws, group_of(pws, pws->G_prompt), pws->G_fldlin);
    if (pws->G_action != EXIT_PRESS) return;
    const u16 prompt = pws->G_mouse_prompt, line = pws->G_mouse_line, list = group_of(pws, prompt);
    // What an order's number brings is what he clicks on.
    const bool is_from_list = list && list == group_of(pws, pws->G_prompt);
    pressed = {prompt, line, 0, is_from_list && line > lines_in(pws, list)};
}

// Behind a line that was taken out, if none has come up in its place: an account isn't typed as an amount.
void begin_anew(PWS* pws)
{
    if (is_unfinished(pws, pws->G_prompt, pws->G_fldlin)) forget_place();
    if (waits.on == pws && is_free(pws, waits.next, pws->G_fldlin)) pws->G_prompt = waits.next;
}

bool puts_line_right() { return puts_right; }
u16 left_empty() { return waits.passed; }

void lines_moved(u16 column, u16 from, int by)
{
    PWS* const pws = krt_pws();
    const auto move = [&](u16 at, u16& line) {
        if (at == column && line >= from) line = u16(line + by);
    };
    move(pws->G_mouse_prompt, pws->G_mouse_line);
    if (left_off.on == pws) move(left_off.column, left_off.line);
    if (waits.on == pws) move(waits.column, waits.line);
}

// As if he had pressed Enter there before he went elsewhere.
bool goes_on_by_itself(PWS* pws)
{
    went_on = std::exchange(goes_on_from_there, false);
    if (!went_on) return false;
    cpn(pws->G_kout, pws->G_old_kout, 2049);
    set(pws->G_control, GC_CHANGED);
    pws->G_action = EXIT_ENTER;
    return true;
}

static void go_back(PWS* pws)
{
    const u16 column = left_off.column, list = group_of(pws, column);
    left_off.line = std::min(left_off.line, u16(lines_in(pws, list) + 1));
    pws->G_prompt = column;
    pws->G_fldlin = left_off.line;
    goes_on_from_there = left_off.is_filled;
}

// From above the lines to what stands below them.
static bool is_led_past(const PWS* pws, u16 column, u16 to)
{
    const auto top = [&](u16 prompt) { return record_of(pws, prompt)->value_box.y; };
    return ck_whichpage(to) == ck_whichpage(left_off.column) && top(column) < top(left_off.column) &&
           top(left_off.column) < top(to);
}

void begin_next_line(PWS* pws)
{
    const u16 list = group_of(pws, pws->G_prompt);
    if (const u16 first = first_typed(pws, list, pws->G_fldlin)) pws->G_prompt = first;
    pws->G_fldlin = next_to_type(pws, list, u16(pws->G_fldlin + 1));
}

// Who says on one line in how many boxes the goods come does so on the next one, too: only other figures lie between them
// and how many there are.
static void count_as_before(PWS* pws, u16 list, u16 line)
{
    const u16 to = pws->G_prompt, first = first_typed(pws, list, line);
    if (!first || !is_free(pws, first, pws->G_fldlin)) return;
    const auto edge = [&](u16 column) { return record_of(pws, column)->value_box.x; };
    const auto parts_them = [&](u16 column) {
        return edge(column) >= edge(first) && edge(column) <= edge(to) && !is_amount(pws, column);
    };
    if (edge(first) < edge(to) && !any_column(pws, list, parts_them)) pws->G_prompt = first;
}

// Enter has led the cursor there from that column, or its function has. What is typed next must not take the place of
// something good: whoever has put a line right, or is at its end, goes on where he left off, or with the next line. So
// does he who comes into the list from outside, by Tab, too, as from a customer who was put right.
static void lead_on(PWS* pws, u16 column, u16 line, bool by_function)
{
    const u16 to = pws->G_prompt, list = group_of(pws, column);
    const bool is_right = std::exchange(puts_right, false), is_in_list = list && group_of(pws, to) == list,
               is_in_line = is_in_list && pws->G_fldlin == line;
    // The heading may lead into another list first, which was finished before.
    const u16 into = group_of(pws, to);
    const bool is_past =
        !list && has_left_off(pws) && (into ? lines_in(pws, into) > 0 : !by_function && is_led_past(pws, column, to));
    if (!is_in_list && (is_past || left_off_in(pws, into))) return go_back(pws);
    if (!list || pws->G_action == EXIT_NEXT || (by_function && !is_in_list)) return;
    // Who has begun with a click, as with a truck's lot, or was led to where he had begun the line before, lacks what the next
    // line begins with. An account that no entry is filed without follows from the goods.
    const bool was_passed = waits.next && (waits.next != column || waits.passed);
    const u16 passed = was_passed || word_of(pws, to) & PA_REQUIRED ? waits.next : to;
    if (is_in_list && pws->G_fldlin > line && misses(pws, passed)) {
        pws->G_prompt = passed;
        pws->G_fldlin = line;
        return;
    }
    if (is_in_list && pws->G_fldlin > line) count_as_before(pws, list, line);
    const bool is_open = is_unfinished(pws, column, line);
    const auto waits_there = [&] {
        const u16 below = pws->G_fldlin;
        return has_text(to, below) ? !was_typed(to, below) : !is_typed_line(pws, list, below);
    };
    // It was refused, or others below wait for the same, as an order's seed for its lots.
    if (by_function && to == column && (is_in_line || waits_there())) return;
    // What he had left out is filled in: what he has typed behind it stays.
    const bool goes_right = record_of(pws, to)->value_box.x > record_of(pws, column)->value_box.x;
    if (is_in_line && !is_right && goes_right && (went_on || (waits.is_filled && !waits.is_typed)) &&
        was_typed(to, line)) {
        goes_on_from_there = true;
        return;
    }
    if (is_in_line ? !is_right || (by_function && (!has_text(to, line) || (is_open && !was_typed(to, line))))
                   : !is_right && !(is_in_list && is_typed_line(pws, list, pws->G_fldlin)))
        return;
    // What is left of the line that he had not finished may stay empty.
    const bool ends_it = by_function && is_open && pws->G_fldlin > line && !is_typed_line(pws, list, pws->G_fldlin);
    if (has_left_off(pws) && !ends_it) return go_back(pws);
    // Where another line was opened above it goes on to the next column of its own.
    if (is_in_list && pws->G_fldlin > line && !(by_function && goes_right))
        pws->G_fldlin = next_to_type(pws, list, pws->G_fldlin);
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
          P(start),
          L(start_line),
          code(pws->G_action)
    {
    }
    void run();

private:
    PWS* pws;
    const u16 start, start_line;
    i32 P, L;       // the prompt that a try starts from, and its line
    u16 code;       // how the input ended; a try may turn it into a plainer one
    i32 extra = 0;  // a wheel's notch moves two lines more
    bool controls_only = false, passed = false, redirect = true;

    void store(i32 prompt, i32 line)
    {
        pws->G_prompt = u16(prompt);
        pws->G_fldlin = u16(line);
    }
    u64 word(i32 prompt) const { return prompt > 0 ? word_of(pws, u32(prompt)) : 0; }
    u16 group(i32 prompt) const { return prompt > 0 ? group_of(pws, u32(prompt)) : 0; }
    u16 group() const { return group(P); }
    bool can_take(i32 prompt) const { return !(word(prompt) & not_for_cursor) && !is_bar(word(prompt)); }
    const prompt_c& counting() const { return *record_of(pws, leader_of(pws, u16(P))); }
    i32 most_lines() const { return u16(counting().maxlines); }
    i32 top_line() const { return counting().topline ? counting().topline : 1; }
    bool filled(i32 prompt, i32 line) const { return line > 0 && has_words(fdget(nullptr, prompt, u16(line))); }
    // Enter leaves such a field at once, as most addresses and telephones have one line: Up and Down reach the others.
    bool has_own_lines(i32 prompt) const { return !group(prompt) && record_of(pws, u32(prompt))->lines > 1; }
    bool row_filled(i32 line) const;
    bool goes_on() const;
    i32 behind_run(i32 prompt) const;
    i32 behind_list(i32 prompt) const;
    i32 first_for_cursor(i32 prompt) const;
    i32 named_by(i32 prompt) const;
    bool turns_back(i32 from, i32 to) const;
    i32 tabbed_from(i32 prompt) const;
    i32 tabbed_to(i32 prompt) const;
    i32 longest() const;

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
bool Move::goes_on() const
{
    for (i32 line = L, last = std::max(L, longest()); line <= last; ++line)
        if (row_filled(line)) return true;
    return false;
}

i32 Move::behind_run(i32 prompt) const
{
    const u16 g = group(prompt);
    while (prompt <= pws->maxprompt && group(prompt) == g) ++prompt;
    return prompt;
}

// Its columns may go on behind numbers of others.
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

// Where Tab leads from there, on the same line of a list.
i32 Move::tabbed_from(i32 prompt) const
{
    const prompt_c* p = record_of(pws, u32(prompt));
    i32 next = prompt;
    for (i32 n = 0; n < pws->maxprompt; ++n) {
        next = next < pws->maxprompt ? next + 1 : 1;
        if (can_take(next)) break;
    }
    const i32 named = p && p->next_prompt <= pws->maxprompt && record_of(pws, p->next_prompt) ? p->next_prompt : 0;
    if (!named || word(named) & PA_VANISHED) return next;
    const bool stays_in_list =
        is_in_list(*p) && group(next) == p->group && group(named) != p->group && !turns_back(prompt, next);
    return stays_in_list ? next : named;
}

// Back is the way that one came; for who came otherwise, from where Tab would have led here.
i32 Move::tabbed_to(i32 prompt) const
{
    const i32 before = pws->previous_prompt;
    if (before && before != prompt && can_take(before) && tabbed_from(before) == prompt) return before;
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
    if (!g) return fdlin(nullptr, P);
    i32 most = 0;
    for (i32 i = g, end = behind_run(g) - 1; i < end; ++i) most = std::max<i32>(most, fdlin(nullptr, i));
    return most;
}

bool Move::click()
{
    const u16 clicked = pws->G_mouse_prompt;
    const u64 w = word_of(pws, clicked);
    if (!record_of(pws, clicked)) return false;
    if (is_bar(w)) {
        const u16 g = group(clicked);
        if (g && g != clicked && g != group()) {
            P = g;
            while (P < pws->maxprompt && ((word(P) & not_for_cursor) || is_bar(word(P)))) ++P;
        }
        store(P, L);
        return true;
    }
    if (w & PA_LIST_ROW) {
        if (clicked == P && group()) {
            const u16 g = group();
            i32 i = g + 1;
            while (i <= pws->maxprompt && group(i) == g && !is_ordinary(word(i))) ++i;
            P = std::min<i32>(i, pws->maxprompt);
        }
        if (word(P) & PA_VANISHED) return false;
        store(P, L);
        return true;
    }
    P = clicked;
    if (!has(pws->G_control, GC_LINE_BACK)) L = pws->G_mouse_line;
    const bool is_press = pws->G_action == EXIT_PRESS, is_there = P == pressed.prompt && L == pressed.line;
    if (is_press && pressed.is_behind && is_brought_in(pws, group(P), u16(L))) L = lines_in(pws, group(P)) + 1;
    if (is_press)
        pressed.to = u16(L);
    else if (is_there && pressed.to)
        L = pressed.to;  // the button comes up
    // Nobody counts the lines of an empty box: below its text a click leads to the next one, or names begin with none.
    if (has_own_lines(P)) L = std::min<i32>(L, fdlin(nullptr, P) + 1);
    pws->G_mouse_prompt = pws->G_mouse_line = 0;
    set(pws->G_control, GC_STAY);
    return false;
}

static void turn_to(u16 prompt)
{
    const u16 on_page = ck_whichpage(prompt);
    if (on_page && on_page != krt_pws()->G_sc_page) page(on_page);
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
    if (!P) P = 1;
    if (!L) L = 1;
    turn_to(u16(P));
    if (word(P) & PA_VANISHED) return false;
    set(pws->G_control, GC_LINE_MOVE);
    finish(P, L, false);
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
            else if (!(word(P) & PA_SKIP))
                clear(pws->G_5control, GC5_JUST_FILED);
            break;
        default:
            break;
    }
    pws->actionflag = word(P);
}

// The next line of a prompt that stands alone, or the next prompt behind its last filled line.
Place Move::next_line(bool keep_line_move)
{
    set(pws->G_control, GC_LINE_MOVE);
    i32 line = word(start) & PA_BY_LINE ? L + 1 : L;
    line -= take(pws->G_control, GC_LINE_BACK);
    if (filled(P, L) && line <= most_lines()) return {P, line};
    if (!keep_line_move) clear(pws->G_control, GC_LINE_MOVE);
    return {P + 1, 1};
}

Place Move::enter()
{
    const u64 w = word(P);
    const bool typed_exit = code == EXIT_CHAR;
    if (typed_exit && pws->G_lastkey == KEY_F1) return {P, L};
    const u16 g = group();
    const bool is_hidden_column = (w & PA_VANISHED) && by_line(word(g));
    if (!by_line(w) && !is_hidden_column) return {P + 1, L};
    if (!g) {
        const bool goes_on = ((w & PA_SKIP) && L == 1 && passed) || has(pws->G_control, GC_SKIP_TURN) ||
                             (w & (PA_VANISHED | PA_DISPLAY));
        return goes_on && !typed_exit ? Place{P + 1, L} : next_line(typed_exit);
    }
    if (group(P + 1) == g && (L != start_line || !turns_back(start, first_for_cursor(P + 1)))) return {P + 1, L};
    // Prompts of their own may stand among the numbers of a list: who comes from one, or is past it, goes on behind it.
    if (L + 1 <= most_lines() && (!passed || group(start) == g)) {
        if (goes_on()) return {g, L + 1};
        controls_only = false;
    }
    return {std::max(behind_list(g), behind_list(P)), 1};
}

Place Move::down_in_list()
{
    i32 examined = L + extra;
    if (examined + 1 <= most_lines() && (extra ? row_filled(examined) : goes_on())) return {P, examined + 1};
    if (extra && examined + 1 <= most_lines()) {
        do --examined;
        while (examined > 1 && !row_filled(examined));
        return {P, examined + 1};
    }
    return {first_for_cursor(behind_list(P)), 1};
}

Place Move::down()
{
    const u64 w = word(P);
    if (passed && ((w & (PA_DISPLAY | PA_LIST_ROW)) || is_bar(w))) return tab();
    if (!by_line(w)) {
        if (extra) return {P, L};
        if (P == start && has_own_lines(P) && L < record_of(pws, start)->lines && filled(P, L)) return {P, L + 1};
        return {group() ? first_for_cursor(behind_run(P)) : P + 1, L};
    }
    if (group()) return down_in_list();
    i32 line = L + 1 + extra;
    while (extra && line > 1 && !filled(P, line - 1)) --line;
    line -= take(pws->G_control, GC_LINE_BACK);
    if (extra || (filled(P, L) && line <= most_lines())) return {P, line};
    code = EXIT_ENTER;
    clear(pws->G_control, GC_LINE_MOVE);
    return {P + 1, 1};
}

Place Move::previous_prompt()
{
    const u64 w = word(P);
    if ((w & not_for_cursor) || is_bar(w)) return {P - 1, L};
    if (const i32 from = named_by(P)) return {from, L};
    if (extra) return {P, L};
    // What leads into the list stands above it, for all of its columns.
    for (i32 column = group(); column && group(column) == group(); ++column)
        if (const i32 from = named_by(column); from && group(from) != group()) return {from, L};
    i32 before = group() - 1;
    while (const u16 g = group(before)) {
        const i32 column = first_for_cursor(g);
        if (group(column) == g) return {column, L};
        before = std::min<i32>(before, g) - 1;  // a list of rows that are only picked
    }
    return {before, L};
}

Place Move::up()
{
    if (!by_line(word(P))) {
        if (group()) return previous_prompt();
        if (P == start && has_own_lines(P) && L > 1) return {P, L - 1};
        const i32 from = named_by(P);
        return {from ? from : P - 1, L};
    }
    i32 line = L - 1 - extra;
    if (extra) line = std::max(line, 1);
    if (line >= 1) return {P, line};
    if (!group()) return {P - 1, 1};
    return {previous_prompt().prompt, 1};
}

Place Move::tab()
{
    const bool same_list = group() && group(P + 1) == group();
    return {P + 1, by_line(word(P)) && !same_list ? 1 : L};
}

Place Move::back()
{
    const u16 g = group();
    if (const i32 from = P == start ? tabbed_to(P) : 0) {
        if (!g || group(from) == g) return {from, g ? L : 1};
        if (!by_line(word(P)) || L <= 1) return {from, from == pws->previous_prompt ? pws->previous_fldlin : 1};
        return {behind_run(P) - 1, L - 1};  // last column of the line above
    }
    if (!by_line(word(P))) return {P - 1, L};
    if (!g) return {P - 1, 1};
    if (P != g) return {P - 1, L};
    if (L <= 1) return {P - 1, 1};
    return {behind_run(P) - 1, L - 1};  // last column of the line above
}

Place Move::first()
{
    const u64 w = word(P);
    const u16 g = group();
    if (by_line(w) && L > 1) {
        const i32 top = counting().topline;
        return {P, !top || top == L ? 1 : top};
    }
    if (g && g != P) {
        const i32 column = first_for_cursor(g);
        if (column < P) return {column, L};
    } else if (g && !by_line(w))
        return {P, L};
    if (!g && by_line(w)) set(pws->G_control, GC_LINE_MOVE);
    return {first_for_cursor(1), L};
}

Place Move::page_up()
{
    if (!by_line(word(P))) return {P, L};
    const i32 top = counting().topline;
    const i32 line = group() && top < L ? top : L - record_of(pws, u32(P))->lines;
    return {P, std::max(line, 1)};
}

Place Move::page_down()
{
    if (!by_line(word(P))) return {P, L};
    const i32 shown = record_of(pws, u32(P))->lines, bottom = top_line() + shown - 1;
    const i32 line = group() && L < bottom ? bottom : L + shown;
    const i32 last = longest();
    return {P, last ? std::min({line, most_lines(), last}) : 1};
}

Place Move::arrow_up()
{
    if (by_line(word(P))) {
        set(pws->G_control, GC_LINE_MOVE);
        pws->G_topline = u16(top_line());
        if (L - 1 >= pws->G_topline) return {P, L - 1};
    }
    return {nearest_prompt_vert(pws, false), L};
}

Place Move::arrow_down()
{
    if (by_line(word(P))) {
        set(pws->G_control, GC_LINE_MOVE);
        pws->G_topline = u16(top_line());
        if (L + 1 <= record_of(pws, u32(P))->lines + pws->G_topline - 1) return {P, L + 1};
    }
    const i32 below = nearest_prompt_vert(pws, true);
    return {below, below == P || group(below) == group() ? L : 1};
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
            return {P, by_line(word(P)) ? std::min(longest() + 1, most_lines()) : L};
        case EXIT_ALT_UP:
            return arrow_up();
        case EXIT_ALT_DOWN:
            return arrow_down();
        case EXIT_ALT_RIGHT:
            return {nearest_prompt_horz(pws, true), L};
        case EXIT_ALT_LEFT:
            return {nearest_prompt_horz(pws, false), L};
        default:
            return {P, L};
    }
}

bool Move::passed_over(i32 prompt) const
{
    const u64 w = word(prompt);
    if ((w & not_for_cursor) || is_bar(w)) return true;
    if ((w & PA_SKIP) && !has(pws->G_control, GC_LINE_MOVE | GC_STAY)) return true;
    return has(pws->G_control, GC_SKIP_TURN) && !(controls_only && is_ordinary(w));
}

void Move::plainer_code()
{
    if (code == EXIT_NONE || code == EXIT_FIRST || code == EXIT_KEY || code == EXIT_IDLE) code = EXIT_ENTER;
}

// A prompt may name the one that follows it, whatever their numbers.
i32 Move::follow_next_prompt(i32 prompt, i32 line)
{
    prompt_c* from = record_of(pws, start);
    const u16 g = from->group, named = from->next_prompt;
    const bool valid = redirect && record_of(pws, named) && named <= pws->maxprompt && !(word(named) & PA_VANISHED);
    if (!is_in_list(*from)) return valid ? named : prompt;
    const bool ends_list = group(prompt) != g && group(named) == g && pws->G_action != EXIT_NEXT;
    const bool is_read = line == start_line && turns_back(start, prompt);
    if (valid && !ends_list && (group(prompt) != g || group(named) == g || is_read)) prompt = named;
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
        if (by_code && (pws->G_action == EXIT_ENTER || pws->G_action == EXIT_NEXT)) line = line_to_type(u16(prompt));
    }
    store(prompt, line);
    if (pws->G_action == EXIT_ENTER || pws->G_action == EXIT_NEXT) {
        lead_on(pws, by_code ? start : waits.column, by_code ? start_line : waits.line, !by_code);
        prompt = pws->G_prompt;
        line = pws->G_fldlin;
        turn_to(u16(prompt));
    }
    if (prompt == start && line == start_line) return;
    pws->l_edit = 0;
    if (prompt == start) return;
    clear(pws->G_control, GC_LINE_BACK);  // it was meant for the prompt that is left
    pws->previous_prompt = start;
    pws->previous_fldlin = start_line;
}

void Move::run()
{
    if (P > pws->maxprompt || !record_of(pws, u32(P))) P = 1;
    if (!record_of(pws, 1) || moving == pws) return store(P, L);
    const Keep once(moving, pws);
    extra = take(pws->G_9control, GC9_WHEEL) ? 2 : 0;
    if (const u16 g = group()) {
        controls_only = true;
        for (i32 i = g + 1; i <= pws->maxprompt && group(i) == g; ++i) controls_only &= !is_ordinary(word(i));
    }
    if ((pws->G_mouse_prompt && click()) || stay()) return;

    int wraps = 0;
    for (int tries = 1; tries <= most_tries; ++tries) {
        const bool no_move = code == EXIT_NONE || code == EXIT_COPY_ROW || code == EXIT_COPY_LINE ||
                             code == EXIT_IDLE || code == EXIT_TASK || code > EXIT_PRESS;
        if (tries > 200 && no_move) code = EXIT_NEXT;
        if (!P) P = 1;
        prepare();
        auto [prompt, line] = next();
        if (prompt <= 0) prompt = pws->maxprompt;
        if (prompt > pws->maxprompt || !record_of(pws, u32(prompt))) {
            prompt = 1;
            if (++wraps == most_wraps) {  // nothing here takes the cursor
                set(pws->G_control, GC_LEAVE);
                return store(1, L);
            }
        }
        L = line;
        if (!passed_over(prompt)) {
            clear(pws->G_control, GC_LINE_MOVE);
            return finish(prompt, L, true);
        }
        const u64 w = word(prompt);
        // A wrong button or a new size of the window moves nobody, also not from where only a click leads.
        const bool rests = code == EXIT_NONE || (code > EXIT_PRESS && prompt == start);
        if (rests && (w & PA_SKIP) && !(w & not_for_cursor) && !is_bar(w)) return finish(prompt, L, true);
        plainer_code();
        if (prompt == P) code = EXIT_NEXT;  // it leads nowhere from here, and here the cursor can't stay
        clear(pws->G_control, GC_SKIP_TURN | GC_LINE_MOVE);
        passed = true;
        P = prompt;
    }
    set(pws->G_control, GC_LINE_MOVE);
    finish(start <= pws->maxprompt ? start : 1, L, true);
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
