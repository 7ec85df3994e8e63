// Texts and numbers.
#include "letters.h"
#include <cmath>

// A whole number; the first other character ends it. Too large ones keep their low bits.
static u64 whole_number(ctext text)
{
    const uchar* c = text;
    while (is_blank(*c)) ++c;
    bool negative = *c == '-';
    if (negative) ++c;
    u64 value = 0;
    // Unsigned arithmetic wraps without harm, and callers cut the result to their size: "65535"
    // read by sbtos becomes -1.
    for (; is_digit(*c); ++c) value = value * 10 + (*c - '0');
    return negative ? 0 - value : value;
}

i16 sbtos(ctext text) { return i16(whole_number(text)); }

i32 sbtol(ctext text) { return i32(whole_number(text)); }

double sbtof(ctext text)
{
    // Only a minus, digits and one point are handed to strtod, so it never sees an exponent or a
    // hexadecimal prefix: "1e5" reads as 1, and "1.2.3" as 1.2.
    std::string number;
    const uchar* c = text;
    while (is_blank(*c)) ++c;
    if (*c == '-') number += char(*c++);
    for (bool point = false; is_digit(*c) || (*c == '.' && !point); ++c) {
        point |= *c == '.';
        number += char(*c);
    }
    return strtod(number.c_str(), nullptr);
}

// Half a number is a wrong one, so what does not fit is left out.
static uchar* put_number(std::string_view number, uchar* buffer, int max)
{
    return put(number.size() > size_t(std::max(max, 0)) ? std::string_view() : number, buffer, max);
}

uchar* sdtob(doubleint value, uchar* buffer, int max) { return put_number(std::to_string(value), buffer, max); }

uchar* sltob(i32 value, uchar* buffer, int max) { return sdtob(value, buffer, max); }

uchar* sstob(i16 value, uchar* buffer, int max) { return sdtob(value, buffer, max); }

// 1.005 x 100 is a shade below 100.5 in binary; people expect 101. Large whole numbers stay as they are.
static double round_half_away(double value)
{
    // The shade grows with the value, because the error of a double does too, and stops at 0.001.
    // For 100.49999999999999 it is about 0.00000000000009, enough to reach 100.5 and round to 101.
    const double shade = std::min(std::fabs(value) * 4 * 2.220446049250313e-16, 0.001);
    return std::round(value + std::copysign(shade, value));
}

uchar* sftobr(double value, uchar* buffer, int max)
{
    if (!std::isfinite(value)) return put("0", buffer, max);
    // The largest double has 309 digits before the point, so 400 characters also hold the sign,
    // the point and 15 decimals.
    char text[400];
    // Rounding -0.4 gives a negative zero; adding 0.0 makes it a plain one, so no "-0" is written.
    snprintf(text, sizeof text, "%.0f", round_half_away(value) + 0.0);
    return put_number(strcmp(text, "-0") == 0 ? "0" : text, buffer, max);
}

uchar* sftob(double value, uchar* buffer, int max, int decimals)
{
    if (!std::isfinite(value)) return put("0", buffer, max);
    decimals = std::clamp(decimals, 0, 15);
    double scaled = value * std::pow(10.0, decimals);
    char text[400];
    // Below this limit a double holds every whole number exactly. The value is rounded as a whole
    // number and the point is put back in the text: 98.5 with two decimals becomes 9850, "98.50"
    // and, without trailing zeros, "98.5". Larger values are printed directly.
    if (std::fabs(scaled) < 9e15)
        cpn(decimal(sftobr(scaled), decimals), reinterpret_cast<uchar*>(text), 399);
    else
        snprintf(text, sizeof text, "%.*f", decimals, value);
    return put_number(ctext(rmvtrlz(reinterpret_cast<uchar*>(text))).line(), buffer, max);
}

constexpr int most_places = 30;

// Sign, digits before the point and digits behind it.
struct decimal_text {
    bool negative = false;
    std::string whole, fraction;
    explicit decimal_text(ctext text)
    {
        const uchar* c = text;
        while (is_blank(*c)) ++c;
        if (*c == '-') negative = true, ++c;
        while (is_digit(*c)) whole += char(*c++);
        // The first step skips the point itself, each further one a digit.
        if (*c == '.')
            while (is_digit(*++c)) fraction += char(*c);
    }
    // True for "", "-" and "." alike. is_zero also holds for these, so callers that must tell "no
    // number" from 0 ask here.
    bool empty() const { return whole.empty() && fraction.empty(); }
    bool is_zero() const { return (whole + fraction).find_first_not_of('0') == std::string::npos; }
};

static uchar* signed_text(bool negative, std::string digits)
{
    size_t first = digits.find_first_not_of('0');
    if (first == digits.npos) return put("0", nullptr, result_size);
    // One zero stays before a point. This needs a character in front of the point, which rshift
    // provides by starting its digits with "0".
    if (digits[first] == '.') --first;
    digits.erase(0, first);
    return put(negative ? "-" + digits : digits, nullptr, result_size);
}

uchar* rshift(ctext text, int n)
{
    decimal_text number(text);
    if (number.empty()) return put(text.line(), nullptr, result_size);
    if (n < 0) {
        // A negative n cuts digits off the end and drops the fraction, without rounding: "1250"
        // with -2 gives "12". Cutting more digits than there are leaves 0.
        number.whole.erase(number.whole.size() - std::min(number.whole.size(), size_t(-n)));
        return signed_text(number.negative, number.whole);
    }
    const size_t places = size_t(std::min(n, most_places));
    // Missing places are filled with zeros: "12.5" with 4 has the fraction "5000" and becomes
    // "125000".
    if (number.fraction.size() < places) number.fraction.append(places - number.fraction.size(), '0');
    std::string rest = number.fraction.substr(places);
    // Digits beyond the shift stay behind a new point, less their trailing zeros. If only zeros
    // are left, find_last_not_of answers npos, which plus 1 is 0, and the whole rest goes.
    rest.erase(rest.find_last_not_of('0') + 1);
    if (!rest.empty()) rest = "." + rest;
    return signed_text(number.negative, "0" + number.whole + number.fraction.substr(0, places) + rest);
}

i64 fixed_point(ctext text, int places) { return s8btd(rshift(text, places)); }

uchar* decimal(ctext text, int n)
{
    decimal_text number(text);
    if (number.empty() || n <= 0) return put(text.line(), nullptr, result_size);
    n = std::min(n, most_places);
    // At least one digit must stand before the point: "-5" with 2 is filled up to "005", split
    // after the first digit, and becomes "-0.05".
    if (number.whole.size() <= size_t(n)) number.whole.insert(0, size_t(n) + 1 - number.whole.size(), '0');
    size_t point = number.whole.size() - size_t(n);
    // Leading zeros are dropped up to the last digit before the point. For a number of zeros only,
    // npos is cut down to that same place.
    size_t zeros = std::min(number.whole.find_first_not_of('0'), point - 1);
    std::string digits = number.whole.substr(zeros, point - zeros) + "." + number.whole.substr(point) + number.fraction;
    return put(number.negative && !number.is_zero() ? "-" + digits : digits, nullptr, result_size);
}

uchar* negstring(ctext text, uchar* buffer)
{
    std::string line(text.line());
    // Zero and texts without a number stay as they are. Any other text has a digit on its line, so
    // the search for the first character that is not blank always succeeds.
    if (!decimal_text(text).is_zero()) {
        size_t start = line.find_first_not_of(" \t");
        if (line[start] == '-')
            line.erase(start, 1);
        else
            line.insert(start, "-");
    }
    return put(line, buffer, result_size);
}

u32 numval(ctext text)
{
    u64 value = 0;
    for (char c : text.line())
        if (is_digit(uchar(c))) value = (value * 10 + u64(c - '0')) % 1000000000;
    return u32(value);
}

int sbotos(ctext text)
{
    std::string code(text.line());
    if (code.empty()) return 0;
    // A caret names a control character: the low five bits of "[" are 27, those of "C" are 3.
    if (code.size() == 2 && code[0] == '^') return letters.upper[uchar(code[1])] & 0x1F;
    if (!is_digit(uchar(code[0]))) return uchar(code[0]);
    // A leading 0 means octal only if no 8 or 9 follows: "033" is 27, but "089" is decimal 89.
    bool octal = code.find_first_of("89") == code.npos;
    int base = code.size() > 1 && (code[1] == 'x' || code[1] == 'X') ? 16 : code[0] == '0' && octal ? 8 : 10;
    return int(strtoul(code.c_str(), nullptr, base)) & 255;
}

int sbxtos(ctext text) { return sbotos(text); }

u32 make_hash(ctext text)
{
    u32 hash = 2166136261u;
    // This is 32-bit FNV-1a: first the exclusive or, then the multiplication. Another order or a
    // wider type would change every hash.
    for (char c : text.whole()) hash = (hash ^ uchar(c)) * 16777619u;
    return hash;
}

// Takes 0 to 999; 0 gives an empty text, and numtowords skips such groups.
static std::string hundreds_in_words(int n)
{
    static const char* const small[] = {
        "",    "One",    "Two",    "Three",    "Four",     "Five",    "Six",     "Seven",     "Eight",    "Nine",
        "Ten", "Eleven", "Twelve", "Thirteen", "Fourteen", "Fifteen", "Sixteen", "Seventeen", "Eighteen", "Nineteen"};
    static const char* const tens[] = {"",      "",      "Twenty",  "Thirty", "Forty",
                                       "Fifty", "Sixty", "Seventy", "Eighty", "Ninety"};
    std::string words;
    if (n >= 100) words = std::string(small[n / 100]) + " Hundred";
    n %= 100;
    if (n && !words.empty()) words += ' ';
    if (n < 20) return words + small[n];
    words += tens[n / 10];
    return n % 10 ? words + "-" + small[n % 10] : words;
}

uchar* numtowords(ctext amount)
{
    static const char* const groups[] = {"", " Thousand", " Million", " Billion", " Trillion", " Quadrillion"};
    decimal_text number(amount);
    // Cents are cut or padded to two digits, never rounded: ".1" becomes 10, ".567" becomes 56.
    number.fraction.resize(2, '0');
    number.whole.erase(0, std::min(number.whole.find_first_not_of('0'), number.whole.size()));
    // Eighteen digits fill the six groups, and more would read past the table. Leading zeros were
    // removed first so that they do not count.
    if (number.whole.size() > 18) return put(amount.line(), nullptr, result_size);

    std::string words;
    u64 value = strtoull(number.whole.c_str(), nullptr, 10);
    for (int group = 0; value; ++group, value /= 1000) {
        int part = int(value % 1000);
        // Groups come lowest first, so each goes in front of the words so far: 2000013 yields 13,
        // 0 and 2, hence "Two Million Thirteen".
        if (part) words = hundreds_in_words(part) + groups[group] + (words.empty() ? "" : " ") + words;
    }
    if (words.empty()) words = "Zero";
    if (number.negative && !number.is_zero()) words.insert(0, "Minus ");
    return put(words + " and " + number.fraction + "/100", nullptr, result_size);
}
