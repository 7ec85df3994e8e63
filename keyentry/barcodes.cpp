// Bar codes are texts in fonts that draw characters as bars. This turns data into such texts.
#include "canvas.h"
#include "pdf417.h"

using Text = std::basic_string<uchar>;

namespace
{

// ---- Code 39, with pairs for everything outside capitals and digits

Text code39(const uchar* data)
{
    // The two strings go by position: the sign at an index in the first prints as % and the letter
    // at that index in the second, so both must keep the same length. '@' stands sixth and gives
    // %V.
    static constexpr std::string_view signs = ";<=>?@[\\]^_{|}~", pairs = "FGHIJVKLMNOPQRS";
    // The asterisk frames the symbol at both ends. One inside the data falls into the range '!' to
    // ',' and becomes /J, so it cannot be taken for the end.
    Text out = {'*'};
    for (; *data; ++data) {
        const uchar c = *data;
        if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || c == ' ' || c == '-' || c == '.') {
            out += c;
        } else if (c >= '!' && c <= ',') {
            // Adding 32 moves '!' to ',' onto A to L.
            out += {'/', uchar(c + 32)};
        } else if (c == '/') {
            out += {'/', 'O'};
        } else if (c == ':') {
            out += {'/', 'Z'};
        } else if (c >= 'a' && c <= 'z') {
            out += {'+', uchar(c - 32)};
        } else if (const size_t at = signs.find(char(c)); at != signs.npos) {
            // What no branch takes, such as control characters or bytes above 126, is left out of
            // the symbol.
            out += {'%', uchar(pairs[at])};
        }
    }
    return out + uchar('*');
}

// ---- UPC and EAN

constexpr uchar odd = '4', even = 'H', right = '>';  // first characters of the three sets of digits

// A view of the caller's text that copies nothing, so the text must outlive it. Positions count
// from 1 as in the printed numbers, and a missing digit is -1 throughout, which lets half-typed
// codes pass through the encoders.
class Digits
{
public:
    explicit Digits(const uchar* data) : data_(data), length_(size_t(lenstr(data))) {}
    int at(size_t i) const  // from 1; -1 = no digit there
    {
        // The length is tested before the byte is read. Position 0 is not caught and would read in
        // front of the text.
        return i <= length_ && data_[i - 1] >= '0' && data_[i - 1] <= '9' ? data_[i - 1] - '0' : -1;
    }
    // Weighs the digits 3 and 1 in turn and returns what is missing to the next ten; the flag says
    // whether even or odd positions count three times. 03600029145 with odd ones heavier: 14 * 3 +
    // 16 = 58, so 2.
    int check(size_t count, bool even_weigh_more) const
    {
        int sum = 0;
        // A digit not typed yet counts as 0 instead of taking 1 or 3 off the sum.
        for (size_t i = 1; i <= count; ++i) sum += std::max(at(i), 0) * ((i % 2 == 0) == even_weigh_more ? 3 : 1);
        // The second remainder turns 10 into 0 when the sum is already a multiple of ten.
        return (10 - sum % 10) % 10;
    }
    void put(Text& out, size_t from, size_t to, uchar set) const
    {
        for (size_t i = from; i <= to; ++i) put(out, at(i), set);
    }
    static void put(Text& out, int digit, uchar set)
    {
        // Each set holds its ten digits in a row, so the digit is an offset from the set's first
        // character: 3 is '7' in the odd set, 'K' in the even and 'A' in the right one.
        if (digit >= 0) out += uchar(set + digit);
    }
    std::string text(size_t count) const { return {data_, data_ + std::min(count, length_)}; }

private:
    const uchar* data_;
    size_t length_;
};

Text upc_a(const Digits& d)
{
    Text out;
    // The first digit has characters of its own: 't' for 0, and '!' to ')' for 1 to 9.
    if (const int first = d.at(1); first >= 0) out += first ? uchar('!' + first - 1) : uchar('t');
    d.put(out, 2, 6, odd);
    out += 'r';
    d.put(out, 7, 11, right);
    out += uchar('R' + d.check(11, false));
    return out;
}

// Six digits that stand for eleven. Only numbers with enough zeros in the middle have them.
bool short_form(const Digits& d, int (&six)[6])
{
    // Missing digits are -1 and thus not zero in the tests below, so a gap among the required
    // zeros rules a form out. Missing digits that land in the six are skipped later by put.
    const int system = d.at(1);
    const int m1 = d.at(2), m2 = d.at(3), m3 = d.at(4), m4 = d.at(5), m5 = d.at(6);
    const int p1 = d.at(7), p2 = d.at(8), p3 = d.at(9), p4 = d.at(10), p5 = d.at(11);
    const auto set = [&](int a, int b, int c, int e, int f, int g) {
        const int digits[6] = {a, b, c, e, f, g};
        std::copy_n(digits, 6, six);
        return true;
    };
    // Other number systems have no short form; they get six zeros and count as done, so no message
    // is told for them.
    if (system != 0 && system != 1) return set(0, 0, 0, 0, 0, 0);
    const bool small = !p1 && !p2 && !p3 && !p4;
    // The last of the six tells how to unfold the others, and the order of these tests decides
    // when several would fit. 04210000526 has 1 as its third product digit and gives 425261;
    // 01234500007 falls through to the last test and gives 123457.
    if (m3 >= 0 && m3 <= 2 && !m4 && !m5 && !p1 && !p2) return set(m1, m2, p3, p4, p5, m3);
    if (!m4 && !m5 && !p1 && !p2 && !p3) return set(m1, m2, m3, p4, p5, 3);
    if (!m5 && small) return set(m1, m2, m3, m4, p5, 4);
    if (m5 > 0 && small && p5 >= 5) return set(m1, m2, m3, m4, m5, p5);
    set(0, 0, 0, 0, 0, 0);
    return false;
}

// A screen paints its codes again and again, also while they are typed: a whole one without a short form is told once,
// whatever stands behind it then: a check digit, or the end of a selection.
void tell_too_long(const Digits& d)
{
    static thread_local std::string told;
    // Compares only the first eleven characters, so adding the check digit to a number already
    // told stays quiet.
    if (d.at(11) < 0 || d.text(11) == told) return;
    told = d.text(11);
    message(MSGF_NOTE | MSGF_LOG, "UPC-A code (product part) too long to print as UPC-E");
}

Text upc_e(const Digits& d)
{
    // The check digit has no bars of its own: it picks which of the six digits come from the even
    // set. Number system 1 uses the same table with even and odd exchanged.
    static constexpr const char* patterns[10] = {"eeeooo", "eeoeoo", "eeooeo", "eeoooe", "eoeeoo",
                                                 "eooeeo", "eoooee", "eoeoeo", "eoeooe", "eooeoe"};
    int six[6];
    if (!short_form(d, six)) tell_too_long(d);
    // The check digit is that of the eleven digits, not of the six. For 01234500007 it is 2, so
    // "eeooeo" applies and 123457 becomes IJ78M;.
    const int system = d.at(1), check = d.check(11, false);
    Text out = {system ? uchar('w') : uchar('v')};
    for (int i = 0; i < 6; ++i) {
        bool is_even = patterns[check][i] == 'e';
        if (system == 1) is_even = !is_even;
        if (system != 0 && system != 1) is_even = false;
        Digits::put(out, six[i], is_even ? even : odd);
    }
    // The characters for 0 to 6 end at '~'; 7 to 9 go on from 161.
    out += check < 7 ? uchar('x' + check) : uchar(161 + check - 7);
    return out;
}

Text ean_8(const Digits& d)
{
    Text out = {'u'};
    d.put(out, 1, 4, odd);
    out += 'r';
    d.put(out, 5, 7, right);
    // The check digit is drawn as one more digit of the right half.
    out += {uchar(right + d.check(7, false)), 'u'};
    return out;
}

Text ean_13(const Digits& d)
{
    static constexpr const char* patterns[10] = {"LLLLLL", "LLGLGG", "LLGGLG", "LLGGGL", "LGLLGG",
                                                 "LGGLLG", "LGGGLL", "LGLGLG", "LGLGGL", "LGGLGL"};
    // The first digit shows only in the choice of sets for the next six. 4 picks LGLLGG, so 006381
    // becomes 4H:7PI. While nothing is typed it counts as 0.
    const int first = std::max(d.at(1), 0);
    Text out = {uchar('*' + first)};
    for (size_t i = 0; i < 6; ++i) Digits::put(out, d.at(i + 2), patterns[first][i] == 'G' ? even : odd);
    out += 'r';
    d.put(out, 8, 12, right);
    out += {uchar(right + d.check(12, true)), 'u'};
    return out;
}

// ---- Code 128: digits in pairs where that is shorter

constexpr int CODE_C = 99, CODE_B = 100, START_B = 104, START_C = 105, STOP = 106;

Text code128(const uchar* all)
{
    Text data;  // characters that the code has none for are left out, as they would print as others
    for (; *all; ++all) {
        if (*all >= 32 && *all <= 127) data += *all;
    }
    const auto digits = [&](size_t from) {
        size_t n = 0;
        while (from + n < data.size() && data[from + n] >= '0' && data[from + n] <= '9') ++n;
        return n;
    };
    std::vector<int> values;
    size_t at = 0;
    const auto pairs = [&](size_t count) {
        // Moves the shared position along and leaves the last digit of an odd count unread, for
        // set B to take.
        for (; count >= 2; count -= 2, at += 2) values.push_back((data[at] - '0') * 10 + data[at + 1] - '0');
    };
    const size_t leading = digits(0);
    if (!data.empty() && leading == data.size()) {
        // An odd count puts its first digit in set B and pairs the rest. The full count may still
        // be passed to pairs: 5 digits, one used, make the same two pairs as 4.
        if (leading % 2) {
            values = {START_B, data[at++] - 32, CODE_C};
        } else {
            values = {START_C};
        }
        pairs(leading);
    } else {
        // Too few leading digits would not repay the switch back to set B. 12345A becomes 12 and
        // 34 as pairs, then 5 and A in set B.
        if (leading >= 4) {
            values = {START_C};
            pairs(leading);
            values.push_back(CODE_B);
        } else {
            values = {START_B};
        }
        while (at < data.size()) {
            const size_t run = digits(at);
            // Going to pairs and back costs two symbols, so shorter runs stay single.
            if (run < 4) {
                values.push_back(data[at++] - 32);
                continue;
            }
            values.push_back(CODE_C);
            pairs(run);
            if (at < data.size()) values.push_back(CODE_B);
        }
    }
    // The start value and the first value both weigh 1, the next ones 2, 3 and so on. For 1234
    // that is 105 + 12 + 2 * 34 = 185, and 185 % 103 = 82, drawn as 'r'.
    i64 sum = values[0];
    for (size_t i = 1; i < values.size(); ++i) sum += i64(i) * values[i];
    values.insert(values.end(), {int(sum % 103), STOP});
    Text out;
    // Value 0 would be a blank at 32, so it has 207 instead. Values from 95 on jump to 195 and
    // above, past the characters between.
    for (const int v : values) out += uchar(!v ? 207 : v < 95 ? v + 32 : v + 100);
    return out;
}

}  // namespace

// Kinds without an encoder write nothing; the code then leaves an empty place.
void barcode_encode(const uchar* data, Text& out, u16 flags, u16 type)
{
    out.clear();
    const Digits digits(data);
    switch (type) {
        case 1:
            out = code39(data);
            break;
        case 4:
            // The highest flag set wins, and without any of the four the text stays empty.
            out = flags & 0x80   ? upc_a(digits)
                  : flags & 0x40 ? upc_e(digits)
                  : flags & 0x20 ? ean_8(digits)
                  : flags & 0x10 ? ean_13(digits)
                                 : Text();
            break;
        case 7:
            out = code128(data);
            break;
        case 8:
            pdf417_encode(data, out, -1, -1, flags);
            break;
        default:
            break;
    }
}

void set_barcode_fonts()
{
    static constexpr struct {
        const char* key;
        barcode_kind kind;
    } settings[] = {{"UPC-A", UPC_A},           {"UPC-E", UPC_E},    {"EAN-8", EAN_8},
                    {"EAN-13", EAN_13},         {"CODE39", CODE39},  {"CODE128", CODE128},
                    {"CODEPDF417", CODEPDF417}, {"2OF5", CODE_2OF5}, {"POSTNET", POSTNET}};
    keyentry_static* own = block_of(krt_pws());
    const Record company(rcone(get_thread_dbcur(), 10));
    for (const auto& [key, kind] : settings) {
        uchar value[100] = {};
        get_pref(company, -1, key, value);
        // A preference that is not set leaves the slot as it is.
        if (!*value) continue;
        barcode_setting& slot = own->barcodes[kind];
        // A value reads "font,size". The position found counts from 1 and 0 means no comma, so
        // value + comma is the size and comma - 1 the comma itself. Without one the size is 24.
        const int comma = srhc(value, ',');
        cpn(comma ? value + comma : ctext("24"), slot.barcode_size, 3);
        // The comma must go before the font name is copied, or the name would carry the size
        // along.
        if (comma) value[comma - 1] = 0;
        cpn(value, slot.barcode_font, 29);
    }
}
