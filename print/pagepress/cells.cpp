// The texts of a line on their way into a file. Large amounts and long names need more characters there than their
// columns have: they never run into each other, nor change their order.
#include "internal.h"

using std::string, std::string_view;

namespace
{

// Behind the first mark stand the column, in three letters, a byte that tells of the text, and the least width.
constexpr i32 letters = 26, most_column = letters * letters * letters - 1;
constexpr size_t head = 6;
enum : uchar { joint_bits = 0x3, edge_bits = 0xC, heading = 0x10, sheet = 0x20, always = 0x80 };

char told_of(const Text& text)
{
    return char(always | (text.begins_sheet ? sheet : 0) | (text.in_heading ? heading : 0) | uchar(text.edge) << 2 |
                uchar(text.joint));
}

}  // namespace

string with_marks(const Text& text)
{
    const i32 column = std::clamp(text.column, 0, most_column);
    const char place[] = {char(cell_begin),
                          char('A' + column / letters / letters),
                          char('A' + column / letters % letters),
                          char('A' + column % letters),
                          told_of(text),
                          char('A' + text.least_width)};
    return string(place, sizeof place) + string(text.text) + char(cell_end);
}

std::vector<Text> texts_in(string_view line)
{
    std::vector<Text> texts;
    for (size_t at = line.find(char(cell_begin)); at != line.npos; at = line.find(char(cell_begin), at + 1)) {
        const size_t end = std::min(line.find(char(cell_end), at), line.size());
        if (end < at + head) continue;
        i32 column = 0;
        for (size_t i = 1; i <= 3; ++i) column = column * letters + line[at + i] - 'A';
        const uchar told = uchar(line[at + 4]);
        texts.push_back({column, line.substr(at + head, end - at - head), Joint(told & joint_bits),
                         Edge((told & edge_bits) >> 2), uchar(line[at + 5] - 'A'), (told & heading) != 0,
                         (told & sheet) != 0});
    }
    std::ranges::stable_sort(texts, {}, &Text::place);
    return texts;
}

string laid_out(const std::vector<Text>& texts)
{
    string line;
    i32 moved = 0;  // the last text, to make room for the one before it
    for (const Text& text : texts) {
        const i32 end = i32(line.size());
        i32 at = text.column + (text.joint == Joint::goes_on ? moved : 0);
        const i32 first = end + (end && text.joint != Joint::goes_on && (at < end || text.joint == Joint::own_place));
        at = std::max(at, first);
        moved = at - text.column;
        line.resize(size_t(at), ' ');
        line += text.text.substr(0, text.text.find_last_not_of(' ') + 1);  // masks fill their columns up
    }
    return line;
}
