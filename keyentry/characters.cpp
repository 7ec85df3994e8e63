// Which characters a field takes. The rules of its kind come first (a number, a time, capitals), then the list of
// allowed characters and the slots of the picture.
#include "editing.h"
#include "../include/cut_decimals.h"
#include "months.h"
#include "ranges.h"
#include "rec/screen.h"

constexpr Action GO_ON = 200;  // the next rule decides

static bool is_digit(u16 c) { return c >= '0' && c <= '9'; }
static bool is_letter(u16 c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= 128 && c <= 154) || (c >= 160 && c <= 165) ||
           (c >= 224 && c <= 239);
}
static bool is_typed(u16 c) { return c == KEY_TAB || (c >= 32 && c <= 245) || (c >= 248 && c <= 253); }

static uchar other_case(uchar c, uchar* (*change)(uchar*))
{
    uchar text[2] = {c, 0};
    return *change(text);
}

static bool is_listed(const uchar* list, u16 c)
{
    for (; list && *list && *list < 254; ++list)
        if (*list == c) return true;
    return false;
}
static bool has_list(const uchar* list) { return list && *list && *list < 254; }
static bool is_allowed(const Edit& e, u16 c)
{
    return !has_list(e.f->allowed_chars) || is_listed(e.f->allowed_chars, c);
}

// ---- slots

static bool takes(uchar slot, uchar c)
{
    switch (slot & 7) {
        case 7:
            return true;
        case 4:
            return !is_digit(c) && !is_letter(c);
        case 3:
            return is_digit(c) || is_letter(c);
        case 2:
            return is_letter(c);
        case 1:
            return is_digit(c) || c == '-' || c == '.';
        default:
            return false;
    }
}

// A character typed into the middle pushes others into the next slots: they must fit there as well, unless they did
// not fit before.
static bool fits(const Edit& e, uchar c)
{
    const INP* f = e.f;
    if (e.is_free_text() || !f->slot_mask || !*f->slot_mask) return true;
    const int length = e.length(), at = std::clamp<int>(f->cursor, 1, length + 1) - 1;
    const bool pushes = !length || e.is(PA_INSERT) || at == length;
    const int grown = length + pushes;
    auto slot = [&](int column, int of) {
        const int position = e.at_right() ? std::max(0, int(f->max_chars) - of) + column : column;
        uchar last = 0;
        int n = 0;
        for (const uchar* mask = f->slot_mask; *mask; ++mask) {
            if (!(*mask & SLOT)) continue;
            last = *mask;
            if (n++ == position) break;
        }
        return last;
    };
    if (!takes(slot(at, grown), c)) return false;
    if (!pushes) return true;
    for (int i = 0; i < length; ++i) {
        const uchar old_slot = slot(i, length), new_slot = slot(i + (i >= at), grown);
        if (old_slot != new_slot && takes(old_slot, f->value[i]) && !takes(new_slot, f->value[i])) return false;
    }
    return true;
}

// ---- numbers: digits with implied decimals, a sign in front

int decimals_of(const INP* f)
{
    for (int i = 0; i < 5; ++i)
        if (f->options & (PA_DECIMALS_1 << i)) return i + 1;
    return f->options2 & u32(PAH_DECIMALS_6 >> 32) ? 6 : 0;
}

static bool is_zero(const Edit& e)
{
    return strspn(reinterpret_cast<const char*>(e.f->value), "0") == size_t(e.length());
}

static void put_zeros(Edit& e, int count, int cursor)
{
    memset(e.f->value, '0', size_t(count));
    e.f->value[count] = 0;
    put_cursor(e, cursor);
}

static Action toggle_in_front(Edit& e, uchar c)
{
    uchar* value = e.f->value;
    const int length = e.length(), cursor = e.f->cursor;
    if (*value == c) {
        memmove(value, value + 1, size_t(length));
        put_cursor(e, cursor - 1);
    } else if (length < std::min<int>(e.f->max_chars, KEYENTRY_TEXT)) {
        memmove(value + 1, value, size_t(length + 1));
        *value = c;
        put_cursor(e, cursor + 1);
    } else {
        return REFUSED;
    }
    return CHANGED;
}

static Action to_decimals(Edit& e, int decimals)
{
    put_cursor(e, e.length() - decimals + 1);
    e.f->options &= ~PA_INSERT;
    e.f->state |= ED_DECIMALS;
    return CHANGED;
}

// Digits typed so far were whole units: "12." is 12.00, with the cursor on the first decimal.
static Action point(Edit& e, int decimals)
{
    uchar* value = e.f->value;
    if (!decimals) return srhc(value, '.') ? REFUSED : GO_ON;  // the point is stored like a digit
    if (e.f->state & ED_DECIMALS) return REFUSED;
    const int length = e.length(), sign = *value && strchr("*+-/", *value) ? 1 : 0;
    if (e.f->cursor <= length && length - sign >= decimals && !is_zero(e)) return to_decimals(e, decimals);
    const int zeros = int(strspn(reinterpret_cast<char*>(value + sign), "0")), kept = length - zeros;
    if (kept + decimals > std::min<int>(e.f->max_chars, KEYENTRY_TEXT)) return REFUSED;
    memmove(value + sign, value + sign + zeros, size_t(kept - sign));
    memset(value + kept, '0', size_t(decimals));
    value[kept + decimals] = 0;
    return to_decimals(e, decimals);
}

// All decimals are there: one more digit would multiply the amount by ten.
bool has_all_decimals(const Edit& e) { return (e.f->state & ED_DECIMALS) && e.f->cursor > e.length(); }

// A sign, or another character of the field's list, stands in front of the number and goes when typed again.
static bool goes_in_front(const Edit& e, u16 c)
{
    return c == '-' ? is_allowed(e, c) : !is_digit(c) && is_listed(e.f->allowed_chars, c);
}

static void lead_with_zeros(Edit& e, int digits)
{
    uchar* value = e.f->value;
    const int sign = *value == '-', length = e.length(), missing = digits + sign - length;
    if (missing <= 0) return;
    memmove(value + sign + missing, value + sign, size_t(length - sign + 1));
    memset(value + sign, '0', size_t(missing));
    put_cursor(e, e.f->cursor + missing);
}

// Digits fill the whole units; the decimals wait for the point. Behind it each digit takes the place of one, and what
// stands there never becomes units.
static Action units_first(Edit& e, u16 c, int decimals)
{
    if (e.f->max_chars < decimals) return REFUSED;
    if (is_zero(e) && !(e.f->state & ED_DECIMALS)) {
        put_zeros(e, decimals, 1);
        e.f->options |= PA_INSERT;
    }
    lead_with_zeros(e, decimals);
    if (c == '.') return decimals ? to_decimals(e, decimals) : point(e, 0);
    if (goes_in_front(e, c)) return toggle_in_front(e, uchar(c));
    if (decimals && e.f->cursor > e.length() - decimals + 1) e.f->state |= ED_DECIMALS;
    if (has_all_decimals(e)) return REFUSED;
    if (e.f->state & ED_DECIMALS)
        e.f->options &= ~PA_INSERT;
    else if (!(e.pws->G_control & GC_OVERWRITE))
        e.f->options |= PA_INSERT;
    return GO_ON;
}

// Digits come in from the right, as on an adding machine.
static Action cents_first(Edit& e, u16 c, int decimals)
{
    if (c == '.') return point(e, decimals);
    const bool behind = e.f->state & ED_DECIMALS;
    if (!behind && is_zero(e)) put_zeros(e, decimals, decimals + 1);
    if (goes_in_front(e, c)) return toggle_in_front(e, uchar(c));
    if (!is_digit(c)) return GO_ON;
    if (behind) return has_all_decimals(e) ? REFUSED : GO_ON;
    if (e.f->value[0] == '-' && e.f->value[1] == '0' && e.f->cursor > 2) {
        memmove(e.f->value + 1, e.f->value + 2, size_t(e.length() - 1));
        put_cursor(e, e.f->cursor - 1);
    }
    return GO_ON;
}

bool fills_decimals(const PWS* pws)
{
    return (gbl->G_environment & ENV_DECIMAL_FILL) || (pws->G_12control & GC12_DECIMAL_FILL);
}

int fixed_decimals(const PWS* pws, const INP* f)
{
    const bool money = (f->options & PA_NUMBER) && !(f->options2 & u32(PAH_TIME >> 32)) && fills_decimals(pws);
    const int decimals = money && f->value ? decimals_of(f) : 0;
    return decimals && len(f->value) - (*f->value == '-') >= decimals ? decimals : 0;
}

// ---- "1/2" is no twelve, "1,5" no fifteen, 7:30 no 730, and "1.250,00" no 1.25

static int whole_digits(const Edit& e)
{
    std::string text(ctext(e.f->value).line());
    text.resize(std::min(text.find('.'), text.size()));
    text.resize(text.find_last_of("0123456789") + 1);  // 12T are tons
    const bool has_decimals = e.f->state & ED_DECIMALS || fills_decimals(e.pws);
    text.resize(text.size() - std::min(text.size(), size_t(has_decimals ? decimals_of(e.f) : 0)));
    const size_t first = text.find_first_of("123456789");
    return first == text.npos ? 0 : int(text.size() - first);
}

static thread_local struct {
    uchar sign;  // "," "/" or ":", which the number being typed doesn't take
    int before;  // so many whole digits stood in front of it
    bool ends_decimals;
} refused;

// "60 lb" would be sixty bags, the variety ALF200 two hundred, and 1e2 or 1O0 no hundred. A letter in front is a slip.
static thread_local struct {
    int in_front;
    bool between, behind;
} letters;
static thread_local u16 parted_at;    // the cursor behind 3@ or 100-, of which 12.50 and 8.25 are no further digits
static thread_local bool lacks_room;  // for a digit: 1200 tons would be 120

static bool has_decimals_typed(const Edit& e)
{
    return is_digit(e.pws->l_chr) && (e.f->state & ED_DECIMALS || srhc(e.f->value, '.'));
}

static bool has_figures(const Edit& e) { return whole_digits(e) || has_decimals_typed(e); }

static bool is_day(const Edit& e) { return e.is(PA_DATE) && !e.is(PA_NUMBER); }
static bool is_amount(const Edit& e) { return e.is(PA_NUMBER) && !e.is(PA_DATE) && !e.is_high(PAH_TIME); }

// Numbers are typed into amounts, and into texts that allow digits and a point beside letters of their own.
static bool takes_figures(const Edit& e)
{
    return is_amount(e) || (is_listed(e.f->allowed_chars, '0') && is_listed(e.f->allowed_chars, '.'));
}

// "60#" are pounds, and "-5%" of a price no five dollars. Percentages say so in their captions, or have no cents.
static bool is_unit_sign(const Edit& e, u16 c)
{
    return c == '#' || (c == '%' && decimals_of(e.f) && e.is_prompt_line() &&
                        !srhc(fdget(e.pws->screenMMD, rec::screen::caption, e.pws->G_prompt), '%'));
}

static void note_refused(const Edit& e, u16 c)
{
    const bool is_touched = e.f->state & ED_TOUCHED;
    if (is_letter(c) && !is_touched && (is_amount(e) || is_day(e)))
        ++letters.in_front;  // of a month the last one is taken
    if (!takes_figures(e)) return;
    if (is_digit(c) && c != '0' && has_all_decimals(e)) e.f->state |= ED_CUT_DECIMALS;
    lacks_room |= c == '.' && decimals_of(e.f) && !(e.f->state & ED_DECIMALS);
    if ((is_letter(c) || is_unit_sign(e, c)) && is_touched && is_amount(e)) letters.behind = true;
    if (c == ',' || c == '/' || c == ':')
        refused = {uchar(c), is_touched ? whole_digits(e) : 0, is_touched && has_decimals_typed(e)};
    else if (!is_digit(c) && !is_letter(c) && c != ' ' && c != '.' && is_touched && has_figures(e))
        parted_at = e.f->cursor;
}

// Two that are longer than their field would be one. Shorter fields hold codes, of which the first letters say enough.
static bool is_number_of_record(const Edit& e)
{
    constexpr int shortest = 12;
    return e.is(PA_UPPER) && !e.is(PA_NUMBER | PA_DATE) && !e.is_free_text() && e.f->max_chars >= shortest;
}

// A digit too many counts, unless it is only a decimal more.
void note_lacking_room(const Edit& e)
{
    lacks_room |= is_phone(e) || is_number_of_record(e) ||
                  (is_amount(e) && !(e.f->state & ED_DECIMALS) && !srhc(e.f->value, '.'));
}

void note_unit(const Edit& e) { letters.behind |= is_amount(e); }

void forget_refused()
{
    refused = {};
    letters = {};
    parted_at = 0;
    lacks_room = false;
}

// The first key takes the place of what stands there. A sign or bracket with nothing behind it was meant for that.
static void put_behind_sign(Edit& e)
{
    const std::string typed(ctext(e.f->value).line());
    const bool is_sign =
        typed.starts_with('-') && typed.find_first_not_of('0', 1) == typed.npos && !is_digit(e.pws->l_chr);
    if (!is_sign || !is_amount(e) || !e.is_prompt_line()) return;
    const std::string stood(ctext(fdget(nullptr, e.pws->G_prompt, e.pws->G_fldlin)).line());
    if (stood.empty()) return;
    cpn((stood[0] == '-' ? stood.substr(1) : "-" + stood).c_str(), e.f->value, KEYENTRY_TEXT);
    settle(e);
}

// 12,5 and 1/2 are no 125 and 12: a sign that the number doesn't take stood between its digits.
static bool lost_a_sign(const Edit& e)
{
    const auto [sign, before, ends_decimals] = std::exchange(refused, {});
    const int behind = sign ? whole_digits(e) - before : 0;
    const bool has_cents_last = decimals_of(e.f) && !fills_decimals(e.pws);  // there 12,50 is what it says
    const bool is_thousands = sign == ',' && (has_cents_last || (before && behind % 3 == 0));
    return (ends_decimals && is_digit(e.pws->l_chr)) || (behind > 0 && !is_thousands);
}

static std::string room_in(const Edit& e)
{
    if (is_number_of_record(e)) return "?There is room for " + std::to_string(e.f->max_chars) + " signs";
    return is_phone(e) ? "?There is room for ten digits. An extension, or a number abroad, fits into a comment"
                       : "?There is no room here for so many digits";
}

Typed take_as_typed(Edit& e, bool tells)
{
    if (tells) put_behind_sign(e);
    const auto [in_front, between, at_end] = std::exchange(letters, {});
    if (is_day(e)) {
        if (in_front < 2 || !tells) return Typed::whole;
        errmsg(MSGF_BOX, "?Only a date is taken here");
        return Typed::refused;
    }
    const bool has_number = *e.f->value;
    if ((in_front > has_number || at_end) && tells && !between) {  // he has read it, and the number counts
        errmsg(MSGF_BOX, has_number ? "?Only the number is taken. A unit has its own column, if any"
                                    : "?Only a number is taken here");
        return has_number && !in_front ? Typed::to_read : Typed::refused;
    }
    const bool is_cut = std::exchange(lacks_room, false), is_parted = lost_a_sign(e);
    if (!is_cut && !between && !is_parted) return Typed::whole;
    cpn(e.is_prompt_line() ? fdget(nullptr, e.pws->G_prompt, e.pws->G_fldlin) : ctext(""), e.f->value, KEYENTRY_TEXT);
    e.f->first_shown = 1;  // what was typed had scrolled
    settle(e);
    const std::string why = is_cut    ? room_in(e)
                            : between ? "?Only a number is taken here"
                                      : "?Decimals stand behind a point. A half is .5";
    if (tells) errmsg(MSGF_BOX, why.c_str());
    return Typed::refused;
}

// "(50)" is -50, as it is when it is pasted, and so is "(-50)", also in front of what stands there.
static bool says_minus_again(const Edit& e, u16 c)
{
    if (*e.f->value != '-') return false;
    if (c == '-') return e.pws->l_chr == '(';
    const bool goes_around = (c == '(' && e.f->cursor <= 2) || (c == ')' && e.f->cursor > e.length());
    return goes_around && !is_listed(e.f->allowed_chars, c);
}

static Action number_key(Edit& e, u16 c)
{
    drop_selection(e.pws);
    if (says_minus_again(e, c)) return CHANGED;
    if (c == '(' && e.f->cursor <= 1 && !is_listed(e.f->allowed_chars, c)) c = '-';
    const uchar first = *e.f->value;
    if (e.f->cursor == 1 && first && first != '.' && !is_digit(first)) put_cursor(e, 2);  // the sign stays in front
    const int decimals = decimals_of(e.f);
    return fills_decimals(e.pws) ? units_first(e, c, decimals) : cents_first(e, c, decimals);
}

// ---- other kinds

// "A" and "P" stand where the picture has room for a letter: in front, or behind the digits.
static bool has_letter_behind(const Edit& e)
{
    const uchar* mask = e.f->slot_mask;
    if (e.at_right() || e.is_free_text() || !mask || !*mask) return false;
    const uchar* first =
        std::find_if(mask, mask + strlen(reinterpret_cast<const char*>(mask)), [](uchar m) { return m & SLOT; });
    return *first && !takes(*first, 'A');
}

static Action choose_half(Edit& e, uchar half)
{
    uchar* value = e.f->value;
    if (has_letter_behind(e)) {
        complete_time(e);
        const int length = e.length();
        if (!length) return REFUSED;
        const bool chosen = is_letter(value[length - 1]);
        const int digits = length - chosen;
        if (digits == e.f->max_chars) return REFUSED;
        const bool again = chosen && value[digits] == half;
        value[digits] = again ? uchar(0) : half;
        value[digits + 1] = 0;
    } else if (*value && (*value ^ half) == ('A' ^ 'P')) {
        *value = half;
    } else if (toggle_in_front(e, half) == REFUSED) {
        return REFUSED;
    }
    settle(e);
    e.pws->G_control |= GC_CHANGED;
    e.own->left_by_half = e.length() > 1 ? half : 0;
    return e.own->left_by_half ? EXIT_ENTER : EXIT_RELEASE;
}

static Action time_key(Edit& e, u16 c)
{
    if (c == ':' || c == ';' || c == '.') {
        e.pws->G_8control |= GC8_TIME_COLON | (c == '.' ? GC8_TIME_POINT : 0);
        if (!e.at_right() && e.length() < 3 && is_zero(e)) {  // 0:30 is half an hour after midnight
            put_zeros(e, 4, 1);
            return to_decimals(e, 2);
        }
        const Action action = point(e, 2);
        if (action == CHANGED && !e.at_right() && e.length() == 3) {  // the hour fills its two slots
            toggle_in_front(e, '0');
            to_decimals(e, 2);
        }
        return action;
    }
    const uchar half = uchar(c & ~0x20);
    if (half == 'A' || half == 'P') return choose_half(e, half);
    return has_all_decimals(e) ? REFUSED : GO_ON;
}

static bool begins_word(const Edit& e) { return e.f->cursor <= 1 || strchr(" ,.:;", e.f->value[e.f->cursor - 2]); }

static bool begins_sentence(const Edit& e)
{
    int at = e.f->cursor - 2;
    while (at >= 0 && (e.f->value[at] == ' ' || e.f->value[at] == '\t')) --at;
    return at < 0 || (at < e.f->cursor - 2 && strchr(".!?", e.f->value[at]));
}

static u16 in_its_case(const Edit& e, u16 c, Source source)
{
    if (!is_letter(c)) return c;
    if (e.is(PA_UPPER)) return other_case(uchar(c), ucl);
    if (source == CLIPBOARD || (gbl->G_environment & ENV_NO_AUTO_CAPS)) return c;
    if ((e.is(PA_CAPITAL_WORDS) && begins_word(e)) || (e.is(PA_CAPITAL_SENTENCES) && begins_sentence(e)))
        return other_case(uchar(c), e.pws->G_shift_down ? lcs : ucl);
    return c;
}

static Action yes_no_key(Edit& e, u16& c)
{
    if (c == '1' || c == 'y') c = 'Y';
    if (c == '0' || c == 'n') c = 'N';
    if (c != 'Y' && c != 'N') return REFUSED;
    put_zeros(e, 0, 1);  // one answer takes the place of the other
    return GO_ON;
}

// "+" and "." jump behind the next one in the text; where there is none they are typed.
static Action jump_behind(Edit& e, u16 c)
{
    const char* from = reinterpret_cast<const char*>(e.f->value) + std::min<int>(e.f->cursor - 1, e.length());
    if (const char* next = strchr(from, c)) {
        put_cursor(e, int(next - reinterpret_cast<const char*>(e.f->value)) + 2);
        return CHANGED;
    }
    cursor_to_end(e);
    return GO_ON;
}

// A date has no signs of its own. But whoever types 1/5 means January 5, not the 15th: a month or day that was given
// with one digit gets its zero.
static Action end_of_date_part(Edit& e)
{
    const int length = e.length();
    if ((length != 1 && length != 3) || e.f->cursor <= length || e.f->max_chars <= length) return REFUSED;
    e.f->value[length] = std::exchange(e.f->value[length - 1], '0');
    e.f->value[length + 1] = 0;
    cursor_to_end(e);
    return CHANGED;
}

// "Jan 5, 2027" and "5 Jan", as people write a day: without its month it would be one of this month.
static std::optional<Action> type_month(Edit& e, u16 c)
{
    static thread_local std::string letters;  // the last ones, typed one after the other
    const std::string before = std::exchange(letters, "");
    if (c == ' ' && (!before.empty() || e.pws->l_chr == ',')) return CHANGED;
    if (c == '.' && !before.empty()) {
        letters = before;
        return CHANGED;
    }
    if (c == ',') return end_of_date_part(e);
    if (c > 127 || !std::isalpha(c)) return {};
    letters = before.substr(before.length() == 3) + char(c);
    std::string day(ctext(e.f->value).line());
    if (day.ends_with(RANGE_WORD)) day.resize(day.length() - RANGE_WORD.length());
    const int month = month_named(letters);
    if (!month || day.length() > 2 || e.f->max_chars < 4) return {};
    if (day.length() == 1) day.insert(0, "0");
    cpn(((month < 10 ? "0" : "") + std::to_string(month) + day).c_str(), e.f->value, KEYENTRY_TEXT);
    cursor_to_end(e);
    return CHANGED;
}

static Action by_kind(Edit& e, u16& c, Source source)
{
    if (source == KEYBOARD && e.is(PA_DATE) && !e.is(PA_NUMBER))
        if (const std::optional<Action> done = type_month(e, c)) return *done;
    if (source == KEYBOARD && (is_range(e.f->value) || !is_listed(e.f->allowed_chars, c)))
        if (const std::optional<Action> done = type_range(e, c)) return *done;
    if (e.is_high(PAH_PLUS_POINT) && (c == '+' || c == '.'))
        if (const Action done = jump_behind(e, c); done != GO_ON) return done;
    if (e.is(PA_DATE) && (c == '/' || c == '-' || (c == '.' && srhc(e.f->picture, '#')))) return end_of_date_part(e);
    if (e.is_high(PAH_TIME))
        if (const Action done = time_key(e, c); done != GO_ON) return done;
    c = in_its_case(e, c, source);
    if (e.is(PA_YES_NO)) return yes_no_key(e, c);
    if (e.is(PA_NUMBER) && !e.is_high(PAH_TIME)) return number_key(e, c);
    return GO_ON;
}

Unchanged::Unchanged(Edit& e)
    : e_(e), field_(*e.f), locked_(e.pws->G_locked_in_field), prompt_(e.pws->G_drag_prompt), x1_(e.pws->G_drag_x1)
{
    cpn(e.f->value, value_, KEYENTRY_TEXT);
}

void Unchanged::restore()
{
    *e_.f = field_;
    cpn(value_, e_.f->value, KEYENTRY_TEXT);
    e_.pws->G_locked_in_field = locked_;
    e_.pws->G_drag_prompt = prompt_;
    e_.pws->G_drag_x1 = x1_;
    settle(e_);
}

// The pointer was pressed on an amount, or in a column of a list, and slipped into the next row: no part of either is
// meant, and the row that the cursor has left keeps its item.
static bool slipped(const Edit& e)
{
    const Selection s = selection_of(e.pws);
    if (!s || s.prompt != e.pws->G_prompt || s.first_line == s.last_line) return false;
    const prompt_c* p = s.prompt <= 512 ? e.pws->pmtrec[s.prompt] : nullptr;
    return e.is(PA_NUMBER | PA_DATE) || (p && p->group && !e.is_high(PAH_JOIN_LINES));
}

// The rows are no longer lit.
static void show_unselected(Edit& e)
{
    e.f->sel_first_line = e.f->sel_last_line = 0;
    const Keep<u16> state(e.f->state);
    prompt(PF_CURRENT | PF_VALUE, e.pws->G_prompt);
}

Action type_character(Edit& e, u16 key, Source source)
{
    if (!is_typed(key)) return REFUSED;
    Unchanged before(e);
    const bool has_slipped = slipped(e);
    if (!(e.f->state & ED_TOUCHED) || has_slipped) {  // the first character replaces the whole value
        drop_selection(e.pws);
        if (has_slipped) show_unselected(e);
        put_zeros(e, 0, 1);
        parted_at = 0;
        lacks_room = letters.between = letters.behind = false;
        e.f->state = u16((e.f->state | ED_TOUCHED) & ~(ED_DECIMALS | ED_CUT_DECIMALS));
    } else {
        remove_selected_text(e);
    }
    const bool turns = key == '-' && is_amount(e) && has_figures(e);
    const bool is_parted = parted_at && parted_at == e.f->cursor;
    u16 c = key;
    Action action = by_kind(e, c, source);
    if (action == GO_ON) action = is_allowed(e, c) && fits(e, uchar(c)) ? TYPED : REFUSED;
    if (action != REFUSED && is_digit(c))  // decimals stay what they are
        letters.between |= std::exchange(letters.behind, false) && e.pws->l_chr != '.';
    if (action != REFUSED && (is_digit(c) || c == '.')) letters.between |= is_parted;
    if (action != REFUSED && turns) parted_at = e.f->cursor;
    if (action == REFUSED) {
        before.restore();
        if (source == KEYBOARD) note_refused(e, c);
    } else if (is_day(e) && c != ' ') {  // "next friday" is no day
        letters.in_front = 0;
    }
    e.pws->l_chr = uchar(c);
    return action;
}
