// PDF417, a stacked bar code: data become codewords of 0 to 928, those get error correction, and all of them rows.
#include "pdf417.h"
#include <cmath>

namespace
{

using Text = std::basic_string<uchar>;
// The limit covers the whole grid: length word, data, padding and correction.
constexpr int most_codewords = 928;

enum Mode { TEXT_MODE = 900, BYTE_MODE = 901, NUMBER_MODE = 902 };
// A run of bytes that is written in one way. The lengths add up to the whole text, since
// pdf417_encode finds each part by summing them.
struct Piece {
    Mode mode;
    size_t length;
};

Mode mode_of(uchar c)
{
    // Digits could be written as text too; they start out as numbers here, and split() decides
    // whether the run is long enough to stay so.
    if (c >= '0' && c <= '9') return NUMBER_MODE;
    return c == 9 || c == 10 || c == 13 || (c >= 32 && c <= 126) ? TEXT_MODE : BYTE_MODE;
}

Text line_breaks(const uchar* data)  // "\R" and "\N" in the data
{
    Text out;
    // The second character is read only behind a backslash, so a look ahead doesn't pass the
    // closing zero.
    const auto is = [](const uchar* p, char letter) { return p[0] == '\\' && std::toupper(p[1]) == letter; };
    for (; *data; ++data) {
        if (is(data, 'R')) {
            // "\R\N" together is one line break; either of them alone is one as well.
            if (is(data + 2, 'N')) data += 2;
        } else if (!is(data, 'N')) {
            out += *data;
            continue;
        }
        out += {13, 10};
        ++data;
    }
    return out;
}

// ---- which way of writing serves which part

void merge(std::vector<Piece>& pieces)
{
    for (size_t i = 1; i < pieces.size();) {
        // The index stays after a merge, because the piece that moved up may have the same mode
        // again.
        if (pieces[i - 1].mode != pieces[i].mode) {
            ++i;
            continue;
        }
        pieces[i - 1].length += pieces[i].length;
        pieces.erase(pieces.begin() + i64(i));
    }
}

std::vector<Piece> split(const Text& data)
{
    std::vector<Piece> pieces;
    // One piece for each byte at first; merging turns them into runs.
    for (const uchar c : data) pieces.push_back({mode_of(c), 1});
    merge(pieces);
    const size_t count = pieces.size();
    for (size_t k = 0; k < count && count > 1; ++k) {
        Piece& piece = pieces[k];
        if (piece.mode != NUMBER_MODE) continue;
        const size_t n = piece.length;
        // The mode before is the one already decided, so a short number that became text counts as
        // text for the next piece. The first piece has only the one behind it to go by.
        const Mode before = k ? pieces[k - 1].mode : pieces[1].mode;
        const Mode after = k + 1 < count ? pieces[k + 1].mode : before;
        if (!k || k + 1 == count) {  // at the edge only one neighbour counts
            // Changing modes costs codewords, so short numbers join their neighbour. Seven digits
            // at the end of a text stay a number; at its start they are written as text, and it
            // takes eight.
            if (before == TEXT_MODE && n < (k ? 7u : 8u)) piece.mode = TEXT_MODE;
            if (before == BYTE_MODE && n == 1) piece.mode = BYTE_MODE;
        } else if (before == BYTE_MODE && after == BYTE_MODE) {
            if (n < 4) piece.mode = BYTE_MODE;
        } else if (before == TEXT_MODE && after == BYTE_MODE) {
            if (n < 5) piece.mode = TEXT_MODE;
        } else if (before == TEXT_MODE && after == TEXT_MODE) {
            if (n < 8) piece.mode = TEXT_MODE;
        }
    }
    merge(pieces);
    // A single character behind bytes is written as a byte too, which spares the change to text.
    if (pieces.size() > 1 && pieces.back().mode == TEXT_MODE && pieces.back().length == 1 &&
        pieces[pieces.size() - 2].mode == BYTE_MODE) {
        pieces.back().mode = BYTE_MODE;
        merge(pieces);
    }
    return pieces;
}

// ---- text: two characters in a codeword, from one of four sets

enum : int { ALPHA = 1, LOWER = 2, MIXED = 4, PUNCTUATION = 8 };
// The sets are bits, as a character may be in several of them; the value is its place there.
struct Place {
    int sets, value;
};

Place place_of(uchar c)
{
    static constexpr std::string_view mixed = "0123456789&\r\t,:#-.$/+%*=^";
    static constexpr std::string_view punctuation = ";<>@[\\]_`~!\r\t,:\n-.$/\"|*()?{}'";
    if (c == ' ') return {ALPHA | LOWER | MIXED, 26};
    if (c >= 'A' && c <= 'Z') return {ALPHA, c - 'A'};
    if (c >= 'a' && c <= 'z') return {LOWER, c - 'a'};
    const size_t m = mixed.find(char(c)), p = punctuation.find(char(c));
    // One value is enough for both sets, because characters found in both strings stand at the
    // same position in each, such as the comma at 13. A change to either string has to keep that.
    return {(m != mixed.npos ? MIXED : 0) | (p != punctuation.npos ? PUNCTUATION : 0), int(m != mixed.npos ? m : p)};
}

void put_text(std::vector<int>& words, const uchar* data, size_t length)
{
    std::vector<int> values;
    // A text part begins with capitals: that is the start of the symbol, and later text parts
    // follow a TEXT_MODE codeword.
    int set = ALPHA;
    const auto latch = [&](int to) {
        // Old and new set form one number. The values pushed belong to the old set, so some
        // changes take two steps, by way of another set.
        switch (set << 4 | to) {
            case ALPHA << 4 | LOWER:
            case MIXED << 4 | LOWER:
                values.push_back(27);
                break;
            case ALPHA << 4 | MIXED:
            case LOWER << 4 | MIXED:
            case MIXED << 4 | ALPHA:
                values.push_back(28);
                break;
            case ALPHA << 4 | PUNCTUATION:
            case LOWER << 4 | PUNCTUATION:
                values.insert(values.end(), {28, 25});
                break;
            case LOWER << 4 | ALPHA:
                values.insert(values.end(), {28, 28});
                break;
            case MIXED << 4 | PUNCTUATION:
                values.push_back(25);
                break;
            case PUNCTUATION << 4 | ALPHA:
                values.push_back(29);
                break;
            case PUNCTUATION << 4 | LOWER:
                values.insert(values.end(), {29, 27});
                break;
            case PUNCTUATION << 4 | MIXED:
                values.insert(values.end(), {29, 28});
                break;
            default:
                break;
        }
        set = to;
    };
    for (size_t i = 0; i < length; ++i) {
        const Place here = place_of(data[i]);
        const int next = i + 1 < length ? place_of(data[i + 1]).sets : 0;
        if (!(here.sets & set)) {
            // A character that shares no set with the next one is worth only a shift, which leaves
            // the current set in force; otherwise the set is changed for good.
            const bool alone = !(here.sets & next);
            if (alone && set == LOWER && (here.sets & ALPHA)) {
                values.insert(values.end(), {27, here.value});
                continue;
            }
            if (alone && set != PUNCTUATION && (here.sets & PUNCTUATION)) {
                values.insert(values.end(), {29, here.value});
                continue;
            }
            const int wanted = here.sets & next ? here.sets & next : here.sets;
            // If several sets would do, the lowest bit wins: a comma followed by a colon goes to
            // MIXED, not PUNCTUATION.
            latch(wanted & -wanted);
        }
        values.push_back(here.value);
    }
    // Pairs are needed, so an odd count gets a filler. "Ab" becomes 0, 27, 1, 29 and thus the
    // codewords 27 and 59.
    if (values.size() % 2) values.push_back(29);
    for (size_t i = 0; i < values.size(); i += 2) words.push_back(values[i] * 30 + values[i + 1]);
}

// The shift for a single one is known among letters only, not behind digits.
void put_bytes(std::vector<int>& words, const uchar* data, size_t length, bool behind_digits)
{
    if (length == 1 && !behind_digits) {
        words.insert(words.end(), {913, *data});
        return;
    }
    // The opening codeword tells the reader whether bytes are left over behind the groups of six.
    words.push_back(length % 6 ? 901 : 924);
    for (; length >= 6; length -= 6, data += 6) {
        // Six bytes are 48 bits, which fit into five digits of base 900, highest first. Eight
        // bytes take eight codewords: the opening one, five for the group and two for the rest.
        u64 group = 0;
        for (int i = 0; i < 6; ++i) group = group << 8 | data[i];
        for (u64 power = 900ull * 900 * 900 * 900; power; power /= 900) words.push_back(int(group / power % 900));
    }
    words.insert(words.end(), data, data + length);
}

void put_digits(std::vector<int>& words, const uchar* data, size_t length)
{
    words.push_back(NUMBER_MODE);
    for (size_t from = 0; from < length; from += 44) {
        // The leading 1 preserves zeros at the front: "0900" is converted as 10900 and gives 12
        // and 100. With it, 44 digits still fit into 15 codewords.
        std::string dividend = "1";
        for (size_t i = from; i < std::min(from + 44, length); ++i) dividend += char(data[i]);
        std::vector<int> group;
        while (!dividend.empty()) {
            std::string quotient;
            int rest = 0;
            // Division by hand, as the number is too long for an integer type. Zeros in front of
            // the quotient are left out, so it ends up empty and stops the loop.
            for (const char digit : dividend) {
                rest = rest * 10 + (digit - '0');
                if (rest >= 900 || !quotient.empty()) quotient += char('0' + rest / 900);
                rest %= 900;
            }
            group.push_back(rest);
            dividend = quotient;
        }
        // The remainders came lowest first and are written in reverse.
        words.insert(words.end(), group.rbegin(), group.rend());
    }
}

// ---- error correction

void add_correction(std::vector<int>& words, int level)
{
    // Each level doubles the correction: level 2 adds 8 codewords, level 8 adds 512.
    const size_t k = size_t(2) << level;
    std::vector<int> factors = {1};  // product of (x - 3^i), highest power last
    for (size_t i = 1, power = 3; i <= k; ++i, power = power * 3 % 929) {
        // The new zero in front multiplies by x; the loop then subtracts the multiple of the root.
        // It runs upwards because it needs the next factor still unchanged.
        factors.insert(factors.begin(), 0);
        for (size_t j = 0; j + 1 < factors.size(); ++j) {
            factors[j] = int((size_t(factors[j]) + (929 - power) * size_t(factors[j + 1])) % 929);
        }
    }
    std::vector<int> rest(k);
    for (const int word : words) {
        const int t = (word + rest[k - 1]) % 929;
        // Runs downwards, since each place takes over the old value of the one below.
        for (size_t j = k - 1; j; --j) rest[j] = (rest[j - 1] + 929 - t * factors[j] % 929) % 929;
        rest[0] = (929 - t * factors[0] % 929) % 929;
    }
    // The negated remainder, highest power first; the last modulo turns 929 back into 0.
    for (size_t j = k; j--;) words.push_back((929 - rest[j]) % 929);
}

}  // namespace

i32 pdf417_encode(const uchar* data, Text& out, i32 level, i32 columns, i32 aspect)
{
    const Text text = line_breaks(data);
    std::vector<int> words;
    size_t at = 0;
    Mode before = TEXT_MODE;
    for (const Piece& piece : split(text)) {
        const uchar* part = text.data() + at;
        if (piece.mode == TEXT_MODE) {
            // Text is the mode a symbol starts in, so the first part needs no codeword for it.
            if (at) words.push_back(TEXT_MODE);
            put_text(words, part, piece.length);
        } else if (piece.mode == BYTE_MODE) {
            put_bytes(words, part, piece.length, before == NUMBER_MODE);
        } else {
            put_digits(words, part, piece.length);
        }
        at += piece.length;
        before = piece.mode;
        if (words.size() >= most_codewords) return PDF417_TOO_LONG;
    }

    const int n = int(words.size());
    if (level < 0 || level > 8) level = n < 41 ? 2 : n < 161 ? 3 : n < 321 ? 4 : 5;
    // Reads level anew at each call, so it follows when the level is lowered below. The 1 is the
    // length word.
    const auto total = [&] { return n + (2 << level) + 1; };
    if (columns < 1) {
        // The width follows from the wanted proportions: 49 codewords with an aspect of 3 give
        // 2.07, so 2 columns.
        columns = std::max(int(std::lround((std::sqrt(204.0 * total() + 4761) - 69) * aspect / 76)), 1);
    }
    columns = std::min(columns, 30);
    i32 result = PDF417_DONE;
    int rows;
    for (;;) {
        rows = (total() + columns - 1) / columns;
        // Too large a grid gives up correction first, down to level 1, and the result reports it.
        // Too many rows are cured by more columns, which can round the grid up again, so both
        // tests are repeated.
        while (level > 1 && rows * columns > most_codewords) {
            --level;
            result = PDF417_LESS_SAFE;
            rows = (total() + columns - 1) / columns;
        }
        if (rows * columns > most_codewords) return PDF417_TOO_LONG;
        if (rows <= 90) break;
        if (++columns > 30) return PDF417_TOO_LONG;
    }
    rows = std::max(rows, 3);

    // Padding fills the grid exactly. With 40 data codewords, level 2 and 25 rows of 2, 41 places
    // remain besides correction and length, so one 900 is added.
    words.resize(size_t(rows * columns - (2 << level) - 1), 900);
    // The length counts itself and the padding but not the correction: 42 in that example. It goes
    // in first, because the correction covers it too.
    words.insert(words.begin(), int(words.size()) + 1);
    add_correction(words, level);
    for (int row = 0; row < rows; ++row) {
        const int x = row / 3 * 30;
        // Rows, level and columns are spread over three successive rows. The left edge shows them
        // in this order, the right edge two places on, so row 0 has the row count on the left and
        // the columns on the right.
        const int sizes[3] = {x + (rows - 1) / 3, x + 3 * level + (rows - 1) % 3, x + columns - 1};
        // Neighbouring rows use different patterns, in a cycle of three.
        const char* bars = pdf417_clusters[row % 3];
        const auto put = [&](int word) {
            // A codeword is three characters in the table, and an asterisk closes it.
            for (int i = 0; i < 3; ++i) out += uchar(bars[word * 3 + i]);
            out += '*';
        };
        out += {'+', '*'};
        put(sizes[row % 3]);
        for (int column = 0; column < columns; ++column) put(words[size_t(row * columns + column)]);
        put(sizes[(row % 3 + 2) % 3]);
        out += {'-', '\r', '\n'};
    }
    return result;
}
