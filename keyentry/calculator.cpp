// While Ctrl is held, digits and operators reckon in the field: Ctrl with 1 2 + 3 = leaves 15. Each operator carries
// out the one before it and shows the result so far.
#include "editing.h"
#include <cmath>

constexpr i16 EQUALS = 187;
constexpr u32 most_hidden = 10;

// Keys as the host sends them while Ctrl is held. Digits become characters, operators their sign; 0 = another key.
static i16 reckoning_key(u16 key, bool shift, uchar& digit)
{
    digit = 0;
    if (key >= 0x60 && key <= 0x69) return digit = uchar(key - 0x60 + '0');
    if (key == '8' && shift) return '*';
    if (key >= '0' && key <= '9') return digit = uchar(key);
    switch (key) {
        case 0x6E:
        case 0xBE:
            return digit = '.';
        case 0x6B:
            return '+';
        case 0xBB:
            return shift ? i16('+') : EQUALS;
        case 0x6D:
        case 0xBD:
            return '-';
        case 0x6A:
            return '*';
        case 0x6F:
        case 0xBF:
            return '/';
        case KEY_ENTER:
            return EQUALS;
        default:
            return 0;
    }
}

// An amount shows two decimals, and a tax rate has more: 100 * 1.0825 is no 108.00. What the field has no place for
// stands behind the value that is kept for whoever starts over.
static uchar* hidden_decimals(const Edit& e)
{
    static uchar none[1];
    MMD* const kept = e.pws->G_calc_saveMMD;
    return kept ? kept->MMD_buf + KEYENTRY_TEXT + 1 : none;
}

static bool hides(const Edit& e, uchar digit)
{
    uchar* const hidden = hidden_decimals(e);
    if (!(e.f->state & ED_TOUCHED)) *hidden = 0;  // it begins a new number
    const int count = len(hidden);
    if (digit == '.' || !e.is(PA_NUMBER) || !e.pws->G_calc_saveMMD || !has_all_decimals(e)) return false;
    if (count < int(most_hidden)) hidden[count] = digit, hidden[count + 1] = 0;
    return true;
}

static void show_value(Edit& e, const uchar* text)
{
    cpn(text, e.f->value, KEYENTRY_TEXT);
    if (e.at_right())
        cursor_to_end(e);
    else
        put_cursor(e, e.length() + 1);
    if (!e.is_prompt_line()) return;
    fdputf(nullptr, e.pws->G_prompt, e.pws->G_fldlin, text);
    prompt(PF_CURRENT | PF_VALUE, e.pws->G_prompt);
}

static void begin_reckoning(Edit& e)
{
    if (e.own->calc_active) return;
    e.own->calc_active = 1;
    e.own->calc_op = 0;
    if (e.pws->G_calc_saveMMD) fremod(e.pws->G_calc_saveMMD);
    e.pws->G_calc_saveMMD = getmod(KEYENTRY_TEXT + 1 + most_hidden + 1);
    if (e.pws->G_calc_saveMMD) cpn(e.f->value, e.pws->G_calc_saveMMD->MMD_buf, KEYENTRY_TEXT);
    *hidden_decimals(e) = 0;
}

void end_reckoning(Edit& e)
{
    e.own->calc_active = e.own->calc_end = 0;
    e.own->calc_op = 0;
    if (e.pws->G_calc_saveMMD) fremod(std::exchange(e.pws->G_calc_saveMMD, nullptr));
}

// A name or a remark is nothing to reckon with, and must survive the attempt.
static bool holds_number(const Edit& e)
{
    const std::string_view text = ctext(e.f->value).line();
    return !e.is(PA_SECRET) && text.find_first_not_of("0123456789.-") == text.npos && text.find('-', 1) == text.npos &&
           text.find('.') == text.rfind('.');
}

static bool is_day(const Edit& e) { return e.is(PA_DATE) && !e.is(PA_NUMBER); }

static double number_in(Edit& e)
{
    if (is_day(e) && (!e.own->calc_op || e.own->calc_op == EQUALS)) {
        e.own->date_len = e.f->max_chars && e.f->max_chars < 7 ? 6 : 8;
        return *e.f->value ? dttos(e.f->value) : gbl->G_sys_date.load();  // 30 days from now
    }
    if (!e.is(PA_NUMBER)) return sbtof(e.f->value);
    const std::string hidden(ctext(hidden_decimals(e)).line()), digits(ctext(e.f->value).line());
    double number = sbtof((digits + hidden).c_str());
    for (int i = decimals_of(e.f) + int(hidden.length()); i > 0; --i) number /= 10.0;
    return number;
}

// A quantity has no fixed decimals, and up to 4 behind a point that is typed.
bool is_quantity(const Edit& e)
{
    return e.is(PA_NUMBER) && !decimals_of(e.f) && e.f->allowed_chars && srhc(e.f->allowed_chars, '.');
}

static std::string shown(const Edit& e, double number)
{
    uchar text[400];
    if (is_quantity(e)) {
        snprintf(reinterpret_cast<char*>(text), sizeof text, "%.4f", number);
        std::string quantity = reinterpret_cast<char*>(text);
        quantity.erase(quantity.find_last_not_of('0') + 1);
        if (quantity.ends_with('.')) quantity.pop_back();
        return quantity == "-0" ? "0" : quantity;
    }
    if (e.is(PA_NUMBER)) {
        for (int i = decimals_of(e.f); i > 0; --i) number *= 10.0;
        snprintf(reinterpret_cast<char*>(text), sizeof text, "%.0f", std::round(number));
        return strcmp(reinterpret_cast<char*>(text), "-0") ? reinterpret_cast<char*>(text) : "0";
    }
    if (is_day(e)) {
        const ushort day = number >= 1 && number < 65536 ? ushort(number) : ushort(0);
        return reinterpret_cast<char*>(e.own->date_len == 8 ? stodt2000(day, text) : stodt(day, text));
    }
    snprintf(reinterpret_cast<char*>(text), sizeof text, "%.15g", number);
    return reinterpret_cast<char*>(text);
}

static bool reckon(i16 operation, double& sum, double number, bool typed)
{
    switch (operation) {
        case 0:
            sum = number;
            break;
        case EQUALS:  // what is typed behind a result begins a new calculation
            if (typed) sum = number;
            break;
        case '+':
            sum += number;
            break;
        case '-':
            sum -= number;
            break;
        case '*':
            sum *= number;
            break;
        case '/':
            if (number == 0) return false;
            sum /= number;
            break;
        default:
            break;
    }
    return true;
}

// False = the result is none, or has no room: all stays as it was.
static bool carry_out(Edit& e, i16 operation)
{
    const i16 pending = e.own->calc_op;
    if (!holds_number(e)) return false;
    if (!pending && operation == EQUALS) return true;
    if (!pending && is_day(e) && !complete_date(e, false)) return false;
    double sum = e.pws->G_calc_accumulator;
    e.f->state &= u16(~ED_DECIMALS);
    if (!reckon(pending, sum, number_in(e), e.f->state & ED_TOUCHED)) return false;
    const std::string result = shown(e, sum);
    if (result.length() > std::min<size_t>(e.f->max_chars, KEYENTRY_TEXT)) return false;
    e.pws->G_calc_accumulator = sum;
    e.own->calc_op = operation;
    *hidden_decimals(e) = 0;
    if (pending && pending != EQUALS) {  // the first operator only takes note of the number
        e.pws->G_control |= GC_CHANGED;
        show_value(e, ctext(result.c_str()));
    }
    e.f->state &= u16(~ED_TOUCHED);  // the next digit begins a new number
    return true;
}

Calculated calculate(Edit& e, u16& key)
{
    const bool ends = e.own->calc_end;
    if ((!e.pws->G_control_down && !ends) || key == 16 || key == 17) return NOT_FOR_IT;
    if (e.is(PA_READ_ONLY | PA_DISPLAY) || (e.pws->kctrl & KCTRL_FUNCTION)) return NOT_FOR_IT;
    if (key == 3 && e.own->calc_active) {  // starts over, and copies as always
        e.pws->G_calc_accumulator = 0;
        e.own->calc_op = 0;
        *hidden_decimals(e) = 0;
        if (e.pws->G_calc_saveMMD) show_value(e, e.pws->G_calc_saveMMD->MMD_buf);
        return NOT_FOR_IT;
    }
    uchar digit;
    const i16 operation = reckoning_key(key, e.pws->G_shift_down, digit);
    if (!operation) return NOT_FOR_IT;
    const bool typed = e.f->state & ED_TOUCHED;
    if (e.own->calc_active || holds_number(e) || (digit && !typed && !e.is(PA_SECRET))) begin_reckoning(e);
    if (digit) {
        if (hides(e, digit)) return USED_UP;
        key = digit;
        return TYPE_IT;
    }
    // Letting go of Ctrl without a second number, as whoever wants larger letters does, changes nothing.
    const bool unfinished = ends && !typed;
    if (!unfinished && !carry_out(e, operation)) MessageBeep(0);
    if (!ends) return USED_UP;
    end_reckoning(e);
    return ENDED;
}
