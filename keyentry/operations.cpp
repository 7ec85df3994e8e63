// What keys do to the text of a field: characters and lines come and go.
#include "editing.h"
#include "../include/cut_decimals.h"

void beep(const Edit& e)
{
    if (!(gbl->G_environment & ENV_NO_BEEP) && !e.own->calc_active) MessageBeep(0);
}

// The field's own limit may be larger than the buffer, so the smaller of the two counts.
static int most_characters(const Edit& e) { return std::min<int>(e.f->max_chars, KEYENTRY_TEXT); }

// A picture makes room for more digits than it shows, as long as the first ones stay in sight.
static bool leaves_its_box(const Edit& e, int length)
{
    const INP* f = e.f;
    if (!e.is(PA_NUMBER) || !e.at_right()) return false;
    const std::string_view picture = ctext(f->picture).line();
    const auto shown =
        std::count(picture.begin(), picture.end(), '#') + std::count(picture.begin(), picture.end(), '*');
    // As long as fewer digits stand there than the picture has places, the next one fits and
    // measuring is spared.
    if (length < shown) return false;
    std::string longer(ctext(f->value).line());
    // A zero stands in for the digit to come, and the literals are measured too because they share
    // the box.
    longer += '0';
    longer += ctext(f->literals).line();
    SIZE size{};
    GetTextExtentPoint32A(f->dc, longer.data(), i32(longer.length()), &size);
    return size.cx > f->xyz->w - std::abs(f->xyz->x_center) - 2;
}

// 1-206-555-1234: no area code begins with the country's digit, which gives its place to the last one.
static bool begins_with_country(const Edit& e, int length)
{
    // With room for ten, 1206555123 is full; typing 4 drops the 1 and leaves 2065551234.
    return *e.f->value == '1' && length == most_characters(e) && is_phone(e);
}

// 12/15/2026, where a year has two digits: the last two are meant.
static bool ends_with_century(const Edit& e, int length)
{
    // 121520 is left alone until another digit comes: a 2 then cuts it to 1215 and makes 12152,
    // and a 6 completes 121526.
    const std::string_view typed = ctext(e.f->value).line();
    return e.is(PA_DATE) && length == 6 && length == most_characters(e) &&
           (typed.ends_with("20") || typed.ends_with("19"));
}

bool insert_character(Edit& e, uchar c)
{
    INP* f = e.f;
    // Typing replaces a selection in this prompt. It has to go before length and position are
    // read, as both change with it.
    if (selection_of(e.pws) && e.pws->G_drag_prompt == e.pws->G_prompt) {
        copy_to_clipboard(f, 2);
        e.own->emptied_above = 0;  // the character stands in this line
        settle(e);
    }
    // The cursor counts from 1, at from 0; a cursor far behind the text is drawn back to its end.
    int length = e.length(), at = std::min<int>(f->cursor, length + 1) - 1;
    const int count = c == KEY_TAB ? 4 : 1;
    if (!length || e.is(PA_INSERT) || at == length) {
        // Amounts grow to the left, and what was a leading zero gives its place to the new digit.
        const bool has_zero = (e.at_right() || decimals_of(f)) && length > 1 && *f->value == '0' && f->value[1] != '.';
        if (count == 1 && at > 0 && (has_zero || (at == length && begins_with_country(e, length)))) {
            // Moving length bytes brings the closing zero along; length and position then shrink
            // by one to match.
            memmove(f->value, f->value + 1, size_t(length));
            --length, --at;
        }
        if (at == length && ends_with_century(e, length)) f->value[at = length -= 2] = 0;
        // Tested after the corrections above, since these may just have made the room that is
        // needed.
        if (length + count > most_characters(e) || leaves_its_box(e, length)) return false;
        memmove(f->value + at + count, f->value + at, size_t(length - at + 1));
        memset(f->value + at, count == 4 ? ' ' : c, size_t(count));
    } else {
        f->value[at] = count == 4 ? ' ' : c;
        if (at + 1 == length) f->options |= PA_INSERT;
    }
    put_cursor(e, at + 1 + count);
    return true;
}

// ---- lines of a longer text

static bool joins_lines(const Edit& e)
{
    return e.is(PA_CONTROL) && e.is_high(PAH_JOIN_LINES) && e.is_prompt_line() && !e.is(PA_READ_ONLY);
}

static void line_gone(Edit& e, u16 line)
{
    fddel(nullptr, e.pws->G_prompt, line);
    e.pws->G_control |= GC_CHANGED;
    prompt(PF_VALUE, e.pws->G_prompt);
}

static Action join_next(Edit& e)
{
    PWS* pws = e.pws;
    // Both lines must fit together or the join is refused, so no text is cut off: 60 and 30
    // characters don't join where 80 are allowed.
    const u16 next = u16(pws->G_fldlin + 1);
    if (!joins_lines(e) || next > fdlin(nullptr, pws->G_prompt)) return REFUSED;
    const uchar* behind = fdget(nullptr, pws->G_prompt, next);
    if (e.length() + len(behind) > most_characters(e)) return REFUSED;
    cpcat(KEYENTRY_TEXT, e.f->value, behind, nullptr);
    // The joined text is stored before the line behind it is deleted.
    fdputf(nullptr, pws->G_prompt, pws->G_fldlin, e.f->value);
    line_gone(e, next);
    return CHANGED;
}

static Action join_previous(Edit& e)
{
    PWS* pws = e.pws;
    if (!joins_lines(e) || pws->G_fldlin < 2) return REFUSED;
    const u16 line = pws->G_fldlin;
    uchar joined[KEYENTRY_TEXT + 1];
    cpn(fdget(nullptr, pws->G_prompt, u16(line - 1)), joined, KEYENTRY_TEXT);
    // The upper line's length is also where the cursor goes: behind "abc" it lands in column 4, on
    // the first character that came up.
    const int join = len(joined);
    if (join + e.length() > most_characters(e)) return REFUSED;
    cpcat(KEYENTRY_TEXT, joined, e.f->value, nullptr);
    cpn(joined, e.f->value, KEYENTRY_TEXT);
    // The field now stands in the upper line; the old number is kept in line, which is deleted at
    // the end.
    pws->G_fldlin = u16(line - 1);
    fdputf(nullptr, pws->G_prompt, pws->G_fldlin, joined);
    // The cursor's row moves up inside the box, or, if it is the first row already, the view
    // scrolls up by a line.
    if (e.f->box_line > 1) {
        --e.f->box_line;
    } else {
        pws->G_topline = pws->G_fldlin;
        put_topline(pws->G_prompt, pws->G_fldlin);
    }
    put_cursor(e, join + 1);
    line_gone(e, line);
    return CHANGED;
}

Action split_line(Edit& e)
{
    PWS* pws = e.pws;
    const prompt_c* p = pws->G_prompt <= 512 ? pws->pmtrec[pws->G_prompt] : nullptr;
    // A maxlines of zero sets no limit.
    const bool full = p && p->maxlines > 0 && fdlin(nullptr, pws->G_prompt) >= p->maxlines;
    if (!joins_lines(e) || full || !e.length()) return EXIT_ENTER;  // Enter on an empty line leaves the text
    const int column = std::clamp<int>(e.f->cursor, 1, e.length() + 1);
    // The tail is stored as a new line before the value is cut, because it is read from that same
    // value. "hello world" split at column 7 leaves "hello " and puts "world" below.
    fdadda(nullptr, pws->G_prompt, pws->G_fldlin, e.f->value + column - 1);
    e.f->value[column - 1] = 0;
    fdputf(nullptr, pws->G_prompt, pws->G_fldlin, e.f->value);
    pws->G_control |= GC_CHANGED;
    put_cursor(e, 1);
    // Painting the prompt may change the field's state, which has to outlast it.
    const u16 state = e.f->state;
    prompt(PF_VALUE, pws->G_prompt);
    e.f->state = state;
    return EXIT_ENTER;
}

// ---- deleting

static bool delete_selection(Edit& e)
{
    // False tells the delete keys that they still have a single character to remove.
    if (!selection_of(e.pws) || e.pws->G_drag_prompt != e.pws->G_prompt) return false;
    copy_to_clipboard(e.f, 2);
    settle(e);
    return true;
}

static void no_longer_behind_point(Edit& e)
{
    if (!e.is(PA_NUMBER)) return;
    e.f->state &= u16(~ED_DECIMALS);
    e.f->options |= PA_INSERT;
}

// Decimals close up and zeros follow them: an amount that is being corrected never moves across its point.
void remove_columns(Edit& e, int from, int to)
{
    forget_refused();
    e.f->state &= u16(~ED_CUT_DECIMALS);
    uchar* value = e.f->value;
    // Columns count from 1 and to is the first one that stays. The value holds no point, so with
    // two decimals 12345 means 123.45 and its decimals begin at column 4.
    const int length = e.length(), decimals = fixed_decimals(e.pws, e.f), first = length - decimals + 1;
    // A minus sign left in front still counts as deleting everything, so no zeros are filled in.
    const bool all = from <= 1 + (*value == '-') && to > length;
    // The length includes the closing zero.
    memmove(value + from - 1, value + to - 1, size_t(length - to + 2));
    if (!decimals) return;
    e.f->state &= u16(~ED_DECIMALS);
    if (all) return;
    // Only columns behind the point are filled up again. Deleting the 4 of 12345 gives 12350, that
    // is 123.50; deleting the 2 gives 1345, that is 13.45.
    const int lost = std::max(to - std::max(from, first), 0), rest = length - (to - from);
    memset(value + rest, '0', size_t(lost));
    value[rest + lost] = 0;
    if (from >= first)
        e.f->state |= ED_DECIMALS;
    else if (rest + lost == decimals && strspn(reinterpret_cast<char*>(value), "0") == size_t(decimals))
        *value = 0;  // 5 typed and taken back is nothing, not a price of .00
}

Action delete_key(Edit& e)
{
    // Ranges and the point come first: at the point the key only moves the cursor, and that must
    // be settled before the decimals mark is cleared below.
    if (!selection_of(e.pws) && delete_from_range(e, e.f->cursor)) return CHANGED;
    if (!selection_of(e.pws) && cross_point(e, true)) return MOVED;
    no_longer_behind_point(e);
    if (delete_selection(e)) return CHANGED;
    // Codes at the cursor are stepped over, so the key removes a character that can be seen; if
    // none is left, the next line comes up.
    const int column = behind_codes(e, e.f->cursor);
    if (column > e.length()) return join_next(e);
    remove_columns(e, column, column + 1);
    settle(e);
    return CHANGED;
}

Action backspace_key(Edit& e)
{
    if (!selection_of(e.pws) && delete_from_range(e, e.f->cursor - 1)) return CHANGED;
    if (!selection_of(e.pws) && cross_point(e, false)) return MOVED;
    no_longer_behind_point(e);
    if (delete_selection(e)) return CHANGED;
    if (e.f->cursor <= 1) return join_previous(e);
    const int length = e.length(), column = previous_column(e, e.f->cursor);
    if (behind_codes(e, column) > column) return join_previous(e);  // only a code stands in front
    // While overwriting inside a left-aligned text a blank takes the character's place, so that
    // what follows keeps its columns.
    if (e.is(PA_INSERT) || e.at_right() || column == length)
        remove_columns(e, column, column + 1);
    else
        e.f->value[column - 1] = ' ';
    put_cursor(e, column);
    return CHANGED;
}

Action delete_to_end(Edit& e)
{
    const int length = e.length(), column = std::clamp<int>(e.f->cursor, 1, length + 1);
    remove_columns(e, column, length + 1);
    put_cursor(e, column);
    return CHANGED;
}

// The choice lasts for the workspace.
Action toggle_overwrite(Edit& e)
{
    // Field and workspace can disagree, because other edits switch a single field to inserting. If
    // either one inserts, the key goes to overwriting for both.
    const bool inserts = e.is(PA_INSERT) || !(e.pws->G_control & GC_OVERWRITE);
    if (inserts) {
        e.pws->G_control |= GC_OVERWRITE;
        e.f->options &= ~PA_INSERT;
    } else {
        e.pws->G_control &= ~GC_OVERWRITE;
        e.f->options |= PA_INSERT;
    }
    beep(e);
    return NOTHING_MORE;
}
