// Texts and numbers of a running program, and how one becomes the other.
#include <cmath>
#include "machine.h"

namespace
{

// The table is filled once, so comparing two letters costs a look-up for each and no call of ucl.
struct LargeLetters {
    uchar of[256];
    LargeLetters()
    {
        for (int c = 0; c < 256; ++c) {
            // The second byte is 0 and closes the one-letter text for ucl.
            uchar letter[2] = {uchar(c)};
            of[c] = *ucl(letter);
        }
    }
};
const LargeLetters large;

}  // namespace

// Room comes from the current block; when the rest of it is too small, that rest stays unused.
// With 65,000 of 65,536 bytes taken, a request for 1,000 goes to the next block.
char* Texts::take(size_t size)
{
    constexpr size_t usual = 1 << 16;
    while (at_.block < blocks_.size() && at_.used + size > blocks_[at_.block].size) at_ = {at_.block + 1, 0};
    if (at_.block == blocks_.size()) {
        const size_t room = std::max(size, usual);
        blocks_.push_back({std::unique_ptr<char[]>(new char[room]), room});
    }
    char* taken = blocks_[at_.block].bytes.get() + at_.used;
    at_.used += size;
    return taken;
}

Value text_value(Run& run, std::string_view text)
{
    char* copy = run.texts.take(text.size() + 1);
    std::copy(text.begin(), text.end(), copy);
    copy[text.size()] = 0;
    Value value{};
    value.text = copy;
    value.size = u32(text.size());
    return value;
}

// "smith" is SMITH, as in the indexes and on every screen.
int order_of_texts(std::string_view a, std::string_view b)
{
    // For a text of blanks alone find_last_not_of gives npos, and npos + 1 is 0, so nothing is
    // left of it.
    a = a.substr(0, a.find_last_not_of(' ') + 1);
    b = b.substr(0, b.find_last_not_of(' ') + 1);
    const size_t shorter = std::min(a.size(), b.size());
    for (size_t i = 0; i < shorter; ++i)
        if (const int order = large.of[uchar(a[i])] - large.of[uchar(b[i])]) return order;
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

i64 whole_of(std::string_view text)
{
    size_t i = 0;
    while (i < text.size() && text[i] == ' ') ++i;
    const bool is_negative = i < text.size() && text[i] == '-';
    if (i < text.size() && (text[i] == '-' || text[i] == '+')) ++i;
    // Unsigned, so that too many digits wrap round instead of overflowing a signed number.
    u64 value = 0;
    for (; i < text.size() && text[i] >= '0' && text[i] <= '9'; ++i) value = value * 10 + u64(text[i] - '0');
    return i64(is_negative ? 0 - value : value);
}

double real_of(std::string_view text)
{
    // Cut before strtod sees it, which would read "1e5" as 100000; here it is 1.
    const std::string number(text.substr(0, text.find_first_not_of(" +-.0123456789")));
    return std::strtod(number.c_str(), nullptr);
}

std::string text_of(double value)
{
    if (!std::isfinite(value)) return "0";
    char text[340];
    std::snprintf(text, sizeof text, "%.6f", value);
    std::string result = text;
    // 2.500000 becomes 2.5, and 3.000000 becomes "3.", which then loses its point. The point
    // protects the zeros of 100.
    result.resize(result.find_last_not_of('0') + 1);
    if (result.back() == '.') result.pop_back();
    // -0.0000001 is printed as -0.000000 and would end as "-0".
    return result == "-0" ? "0" : result;
}

bool is_part(std::string_view part, std::string_view text)
{
    const auto same = [](char a, char b) { return large.of[uchar(a)] == large.of[uchar(b)]; };
    return !part.empty() && std::search(text.begin(), text.end(), part.begin(), part.end(), same) != text.end();
}
