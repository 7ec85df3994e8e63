// Values through a mask. The mask is split into fields by the table of rules below; the report designer counts the
// fields of a mask by the same rules.
#include "text.h"
#include "guards.h"
#include <cstdarg>

namespace
{
enum field_kind { plain, number_field, right_text, left_text, cut_text, whole_text, unit_text };
struct field {
    field_kind kind;
    std::string_view mask;
};
}  // namespace

static bool is_number_sign(char c) { return memchr("#$*,.^", c, 6) != nullptr; }

// Length of the number field at the start of the mask, or 0 when there is none. After an optional
// $ or $$ a # must follow; the other signs cannot begin a number.
static size_t number_width(std::string_view mask)
{
    size_t start = mask.substr(0, 2) == "$$" ? 2 : mask[0] == '$' ? 1 : 0;
    if (start >= mask.size() || mask[start] != '#') return 0;
    size_t n = start;
    while (n < mask.size() && is_number_sign(mask[n])) ++n;
    // A comma or point at the end belongs to the surrounding text: "##." is the field "##" and a
    // plain point.
    if (mask[n - 1] == ',' || mask[n - 1] == '.') --n;
    // A minus belongs to the number unless another number sign follows. "##-##" is therefore two
    // fields with a dash between them.
    bool sign_behind = n < mask.size() && mask[n] == '-' && (n + 1 == mask.size() || !is_number_sign(mask[n + 1]));
    return sign_behind ? n + 1 : n;
}

// The field or plain piece at the start of the mask; `before` is the character in front of it.
static field next_field(std::string_view mask, char before)
{
    char c = mask[0];
    if (size_t width = number_width(mask)) return {number_field, mask.substr(0, width)};
    if (c == '\'' || c == '`') {
        size_t end = mask.find(c, 1);
        // A quote without its partner falls through to plain text, so the apostrophe in "Dan's"
        // prints as it is.
        if (end != mask.npos) return {c == '`' ? left_text : right_text, mask.substr(0, end + 1)};
    }
    if (mask.substr(0, 2) == "/-") {
        size_t end = mask.find('/', 2);
        if (end != mask.npos) return {cut_text, mask.substr(0, end + 1)};
    }
    if (mask.substr(0, 2) == "//") return {whole_text, mask.substr(0, 2)};
    if (c == '~') return {whole_text, mask.substr(0, 1)};
    // Only an exclamation mark standing alone between blanks or at the ends of the mask takes a
    // unit; one behind a word is punctuation.
    if (c == '!' && (before == ' ' || !before) && (mask.size() == 1 || mask[1] == ' '))
        return {unit_text, mask.substr(0, 1)};
    // Markup passes in one piece, so that a # inside it does not become a field.
    if (mask.substr(0, 2) == "{{") {
        size_t end = mask.find("}}", 2);
        if (end != mask.npos) return {plain, mask.substr(0, end + 2)};
    }
    return {plain, mask.substr(0, c == '\\' && mask.size() > 1 ? 2 : 1)};
}

// Pads but does not shorten: a text wider than the field comes back whole, and the caller has to
// deal with the length.
static std::string at_right(std::string text, size_t width, char filler = ' ')
{
    return text.size() < width ? std::string(width - text.size(), filler) + text : text;
}

// Digits before and behind the point; false when the text is no number.
static bool read_number(std::string_view text, bool& negative, std::string& whole, std::string& fraction)
{
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    negative = !text.empty() && text[0] == '-';
    if (negative) text.remove_prefix(1);
    size_t point = std::min(text.find('.'), text.size());
    whole = text.substr(0, point);
    fraction = text.substr(std::min(point + 1, text.size()));
    // A lone minus, a lone point and an empty text are no numbers, while "5." and ".5" are.
    return !(whole + fraction).empty() && (whole + fraction).find_first_not_of("0123456789") == std::string::npos;
}

// Rounds the digits to so many places behind the point, halves away from zero.
static void round_to(size_t places, std::string& whole, std::string& fraction)
{
    // 7.125 at two places looks at the third digit, a 5, so 712 becomes 713 and the result is
    // 7.13.
    bool up = fraction.size() > places && fraction[places] >= '5';
    fraction.resize(places, '0');
    std::string digits = whole + fraction;
    size_t i = digits.size();
    // The carry runs left through the nines. 9.999 at two places turns 999 into 000, and the 1 put
    // in front makes 10.00.
    while (up && i--) {
        up = digits[i] == '9';
        digits[i] = up ? '0' : char(digits[i] + 1);
    }
    if (up) digits.insert(0, "1");
    whole = digits.substr(0, digits.size() - places);
    fraction = digits.substr(digits.size() - places);
}

static std::string with_commas(const std::string& whole)
{
    std::string text = whole;
    // Works from the right: 1234567 becomes 1234,567 and then 1,234,567.
    for (size_t i = text.size(); i > 3;) text.insert(i -= 3, ",");
    return text;
}

static std::string format_number(std::string_view mask, std::string_view value)
{
    size_t width = mask.size();
    bool sign_behind = mask.back() == '-';
    if (sign_behind) mask.remove_suffix(1);
    // An empty value leaves the field blank, not 0, and keeps its width so that columns stay
    // aligned.
    if (value.empty()) return std::string(width, ' ');

    bool negative;
    std::string whole, fraction;
    if (!read_number(value, negative, whole, fraction)) return at_right(std::string(value), width);

    size_t point = mask.find_first_of(".^");
    size_t places = point == mask.npos ? 0 : mask.size() - point - 1;
    // A ^ stands for a point the value does not contain: its last digits become the fraction. With
    // "###^##" the value 5 is filled up to 05 and prints as 0.05; 123456 prints as 1234.56.
    if (point != mask.npos && mask[point] == '^') {
        round_to(0, whole, fraction);
        if (whole.size() < places) whole.insert(0, places - whole.size(), '0');
        fraction = whole.substr(whole.size() - places);
        whole.resize(whole.size() - places);
    } else {
        round_to(places, whole, fraction);
    }
    whole.erase(0, std::min(whole.find_first_not_of('0'), whole.size()));
    // Checked after rounding, so that -0.001 at two places prints 0.00 and not -0.00.
    negative = negative && (whole + fraction).find_first_not_of('0') != std::string::npos;
    if (whole.empty()) whole = "0";

    // A single $ stays at the left edge, as in "$ -5.00"; a double one moves up to the digits, as
    // in "-$5.00".
    bool dollar_stays = mask[0] == '$' && mask[1] != '$', dollar_moves = mask[0] == '$' && !dollar_stays;
    std::string sign = negative && !sign_behind ? "-" : "";
    auto number = [&](bool commas) {
        return sign + (dollar_moves ? "$" : "") + (commas ? with_commas(whole) : whole) + (places ? "." : "") +
               fraction;
    };
    size_t room = mask.size() - (dollar_stays ? 1 : 0);
    std::string text = number(mask.find(',') != mask.npos);
    // Digits matter more than commas. 1,234,567.89 needs 12 places where the mask "##,###^##" has
    // 9, so the commas go; what is still too wide is left whole.
    if (text.size() > room) text = number(false);
    text = at_right(text, room, mask.find('*') != mask.npos ? '*' : ' ');
    if (dollar_stays) text.insert(0, "$");
    // The place behind the number is filled either way, so positive and negative amounts line up.
    if (sign_behind) text += negative ? '-' : ' ';
    return text;
}

// Blanks, letters and the two quotes are places; other signs are printed between two filled places, an opening
// bracket before a filled one.
static std::string format_text(std::string_view mask, std::string_view value, bool right)
{
    // The quotes at both ends count as places too: "' /  / '" has six, which takes 110513 to
    // 11/05/13.
    auto is_place = [&](size_t i) {
        return i == 0 || i + 1 == mask.size() || mask[i] == ' ' || isalpha(uchar(mask[i]));
    };
    size_t places = 0;
    for (size_t i = 0; i < mask.size(); ++i) places += is_place(i);

    // A value that is too long loses its far end: right text keeps its last characters, left text
    // its first.
    if (value.size() > places) value = right ? value.substr(value.size() - places) : value.substr(0, places);
    size_t first = right ? places - value.size() : 0, end = first + value.size();
    std::string text;
    size_t place = 0;
    for (size_t i = 0; i < mask.size(); ++i) {
        bool filled = place >= first && place < end;
        if (is_place(i)) {
            text += filled ? value[place - first] : ' ';
            ++place;
        } else {
            bool opening = memchr("([{<", mask[i], 4) != nullptr;
            // A sign needs a filled place on both sides, an opening bracket just the one behind
            // it. Seven digits in a phone mask thus print without brackets but with the dash.
            text += filled && (opening || place > first) ? mask[i] : ' ';
        }
    }
    return text;
}

static std::string format(field f, std::string_view value)
{
    switch (f.kind) {
        case number_field:
            return format_number(f.mask, value);
        case right_text:
            return format_text(f.mask, value, true);
        case left_text:
            return format_text(f.mask, value, false);
        case cut_text: {
            // The slashes count towards the width: "/----/" shows six characters.
            std::string text(value.substr(0, f.mask.size()));
            text.resize(f.mask.size(), ' ');
            return text;
        }
        default:
            return std::string(value);
    }
}

// Walks through the mask, copying plain pieces and giving each field the next value. The list of
// values must end with a null pointer; fields beyond it are formatted as empty.
uchar* using_(int max, ctext mask, uchar* target, ctext value, ...)
{
    std::string result;
    std::string_view rest = mask.line();
    char before = 0;
    ctext next = value;
    va_list values;
    va_start(values, value);
    while (!rest.empty()) {
        field f = next_field(rest, before);
        if (f.kind == plain) {
            result += f.mask[0] == '\\' && f.mask.size() > 1 ? f.mask.substr(1) : f.mask;
        } else if (f.kind == unit_text && !next.given()) {
            // With no value left the mark prints itself, so "## !" with 5 alone gives " 5 !".
            result += f.mask;
        } else {
            std::string text = format(f, next.line());
            // An amount that lost digits would be a wrong one.
            if (f.kind == number_field && result.size() + text.size() > size_t(std::max(max, 0)))
                text.assign(text.size(), '*');
            result += text;
            // After the null nothing more may be read from the argument list, so next stays at the
            // missing value for the remaining fields.
            if (next.given()) next = va_arg(values, const uchar*);
        }
        // Taken from the mask and not from the output: whether ! is a unit must not depend on the
        // values.
        before = f.mask.back();
        rest.remove_prefix(f.mask.size());
    }
    va_end(values);
    // The limit of 4099 applies to the runtime's own result buffer. For a target the caller's max
    // alone decides, so it must fit that buffer.
    return cpc(result.c_str(), target ? target : krt_result_text(), target ? max : std::min(max, 4099));
}
