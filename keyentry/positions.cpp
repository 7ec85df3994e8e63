// Where the characters of a value stand among the literals of its picture.
#include "editing.h"

// Converts between a column of the value, from 1 to length + 1, and a display position, which also
// counts the literals of the picture and the empty slots in front of a right-aligned value. The
// field's cursor is a column; a move ends in settle, which clamps it and has count_positions
// derive lit_before, pad_before and slot_cursor anew. Key actions choose the new column, stepping
// over hidden markup, and ED_DECIMALS tells apart the two places around a decimal point.
static bool has_slots(const INP* f) { return !(f->state & ED_FREE_TEXT) && f->slot_mask && *f->slot_mask; }

// Display position of the n-th slot; behind the last one the positions go on without literals.
static int slot_position(const INP* f, int n)
{
    // With ##/## the slots stand at 1, 2, 4 and 5: n = 3 gives 4, and n = 5 gives 5 + 5 - 4 = 6.
    int slots = 0, last = 0;
    for (int i = 0; f->slot_mask[i]; ++i) {
        if (!(f->slot_mask[i] & SLOT)) continue;
        last = i + 1;
        if (++slots == n) return last;
    }
    return last + n - slots;
}

static int count_slots(const INP* f, int before)  // in front of a display position
{
    int slots = 0;
    for (int i = 0; f->slot_mask[i] && i + 1 < before; ++i) slots += (f->slot_mask[i] & SLOT) != 0;
    return slots;
}

// Slots in front of a value that is shown at the right.
static int padding(const INP* f, int length)
{
    return f->state & ED_RIGHT ? std::max(count_slots(f, KEYENTRY_TEXT + 1) - length, 0) : 0;
}

static u16 slots_behind_point(const INP* f)
{
    const uchar* shape = f->template_;
    int slots = 0;
    bool behind = false;
    // Each further point starts the count again, so only the slots behind the last one remain.
    for (int i = 0; shape && shape[i] && f->slot_mask[i]; ++i) {
        if (f->slot_mask[i] & SLOT)
            slots += behind;
        else if (shape[i] == '.')
            behind = true, slots = 0;
    }
    return u16(slots);
}

// In front of an amount's point and behind it the cursor stands in one column of the value; the state tells which.
static bool is_at_point(const PWS* pws, const INP* f)
{
    const int decimals = f->state & ED_RIGHT ? fixed_decimals(pws, f) : 0;
    return decimals && f->cursor == len(f->value) - decimals + 1;
}

void count_positions(PWS* pws, INP* f)
{
    const int length = len(f->value), cursor = std::clamp<int>(f->cursor, 1, length + 1);
    f->lit_before = f->pad_before = 0;
    if (has_slots(f)) {
        f->pad_before = u16(padding(f, length));
        // Take seven slots, a point and two slots, the value 1250 and the cursor at 3: pad_before
        // is 5, n is 8, its slot stands at 9, so lit_before is 1 and slot_cursor 9.
        const int n = cursor + f->pad_before;
        f->lit_before = u16(slot_position(f, n) - n);
        if (f->state & ED_RIGHT) f->decimals = slots_behind_point(f);
    }
    // In front of the point that literal isn't passed yet: the same cursor then shows at 8.
    if (f->lit_before && !(f->state & ED_DECIMALS) && is_at_point(pws, f)) --f->lit_before;
    if (f->cursor) f->slot_cursor = u16(cursor + f->lit_before + f->pad_before);
}

void settle(Edit& e)
{
    e.f->cursor = u16(std::clamp<int>(e.f->cursor, 1, e.length() + 1));
    count_positions(e.pws, e.f);
    e.pws->l_lenkout = u16(e.length());
}

void put_cursor(Edit& e, int cursor)
{
    // Clamped before it is narrowed, as a negative cursor would become a large u16 and land at the
    // end.
    e.f->cursor = u16(std::clamp(cursor, 1, e.length() + 1));
    settle(e);
}

void cursor_to_end(Edit& e) { put_cursor(e, e.length() + 1); }

int value_column(const Edit& e, int position, int length)
{
    // The way back from display_position: in the picture of ten positions, 9 has 7 slots in front;
    // less 5 of padding, plus 1, that is column 3. A position within the padding falls below 1 and
    // is clamped.
    if (has_slots(e.f)) position = count_slots(e.f, position) - padding(e.f, length) + 1;
    return std::clamp(position, 1, length + 1);
}

int display_position(const Edit& e, int column)
{
    return has_slots(e.f) ? slot_position(e.f, column + padding(e.f, e.length())) : column;
}

// ---- markup is stepped over whole, unless it is edited as written

static bool hides_markup(const Edit& e) { return !e.own->raw_markup && !e.is(PA_SECRET); }

// A code without its closing braces is ordinary text and ends the stepping. In {{b}}x column 1
// becomes 6.
int behind_codes(const Edit& e, int column)
{
    if (!hides_markup(e)) return column;
    const char* text = reinterpret_cast<const char*>(e.f->value);
    for (const char* close; strncmp(text + column - 1, "{{", 2) == 0; column = int(close - text) + 3)
        if (!(close = strstr(text + column - 1, "}}"))) break;
    return column;
}

static int before_codes(const Edit& e, int column)
{
    const std::string_view text = ctext(e.f->value).line();
    // The shortest code has four characters, so column > 4 also keeps the unsigned subtractions
    // from wrapping.
    while (hides_markup(e) && column > 4 && text.substr(size_t(column) - 3, 2) == "}}") {
        const size_t open = text.rfind("{{", size_t(column) - 4);
        if (open == text.npos) break;
        column = int(open) + 1;
    }
    return column;
}

static int next_column(const Edit& e, int column)
{
    // In a{{b}}c this goes from 1 straight to 7, and previous_column goes the same way back.
    column = behind_codes(e, column);
    return column > e.length() ? column : behind_codes(e, column + 1);
}

int previous_column(const Edit& e, int column)
{
    column = before_codes(e, column);
    return std::max(column - 1, 1);
}

// ---- moves by keys

static Action moved(Edit& e, int cursor)
{
    put_cursor(e, cursor);
    e.f->state &= u16(~ED_DECIMALS);
    if (e.pws->G_locked_in_field) extend_selection(e);
    return MOVED;
}

bool cross_point(Edit& e, bool to_right)
{
    if (!is_at_point(e.pws, e.f) || bool(e.f->state & ED_DECIMALS) == to_right) return false;
    e.f->state ^= ED_DECIMALS;
    settle(e);
    if (e.pws->G_locked_in_field) extend_selection(e);
    return true;
}

Action right(Edit& e)
{
    if (cross_point(e, true)) return MOVED;
    if (e.f->cursor > e.length()) return e.pws->G_locked_in_field ? NOTHING_MORE : Action(EXIT_NEXT);
    return moved(e, next_column(e, e.f->cursor));
}

Action left(Edit& e)
{
    if (cross_point(e, false)) return MOVED;
    if (e.f->cursor <= 1) return e.pws->G_locked_in_field ? MOVED : Action(EXIT_BACK);
    moved(e, previous_column(e, e.f->cursor));
    cross_point(e, true);  // from a decimal it comes behind the point first
    return MOVED;
}

Action home(Edit& e)
{
    e.f->first_shown = 1;
    e.pws->G_1control |= GC1_HOME_END_HIT;
    return moved(e, 1);
}

Action end(Edit& e)
{
    e.pws->G_1control |= GC1_HOME_END_HIT;
    return moved(e, e.length() + 1);
}

// strchr also finds the closing zero of its list, so the end of the value is ruled out first.
static bool parts_words(uchar c) { return c && strchr(" ,.:;", c); }

Action word_left(Edit& e)
{
    if (e.own->calc_active) return left(e);
    // Separators go first, then the word: in "ab, cd" the cursor goes from 7 to 5 and then to 1.
    int column = e.f->cursor;
    auto before = [&] { return e.f->value[column - 2]; };
    while (column > 1 && parts_words(before())) --column;
    while (column > 1 && !parts_words(before())) --column;
    return column == e.f->cursor ? REFUSED : moved(e, column);
}

Action word_right(Edit& e)
{
    if (e.own->calc_active) return right(e);
    const int length = e.length();
    int column = e.f->cursor;
    auto here = [&] { return e.f->value[column - 1]; };
    while (column <= length && !parts_words(here())) ++column;
    while (column <= length && parts_words(here())) ++column;
    return column == e.f->cursor ? REFUSED : moved(e, column);
}
