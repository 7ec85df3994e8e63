// Comma-separated values. A value stands in the column of those above and below it, whether they begin or end together:
// so far as it is empty, a column gets an empty field.
#include "internal.h"

using std::string, std::string_view;

namespace
{

struct Value {
    i32 from, to;  // characters of the line, the last one not included
    string_view text;
    bool ends_there;  // in its column, whatever its length
    i32 shared_with(i32 first, i32 end) const { return std::min(to, end) - std::max(from, first); }  // below 0: apart
};

// A long one reaches to the next one, not over it: neither takes the other's edge.
std::vector<Value> values_of(string_view line)
{
    std::vector<Value> values;
    for (const Text& text : texts_in(line)) {
        const i32 from = text.column + 1;  // 0 is no column
        Value value{from, from + std::max(i32(text.text.size()), 1), text.text, text.edge == Edge::right};
        if (!values.empty() && value.from < values.back().to) {
            Value& before = values.back();
            if (value.ends_there && (before.ends_there || value.from <= before.from))
                value.from = std::min(before.to, value.to - 1);
            else if (value.from > before.from)
                before.to = value.from;
        }
        values.push_back(value);
    }
    return values;
}

constexpr size_t most_columns = std::size(decltype(run_static::csv_start){});

size_t columns_of(const run_static& r)
{
    return size_t(std::find(std::begin(r.csv_start), std::end(r.csv_start), 0) - std::begin(r.csv_start));
}

// The column that begins or ends with a value, as this stands in it, else the one that shares most with it, or the
// nearest. Behind the last one begins another. An address above a table lies across its columns, and stands in the one
// in which it begins.
size_t column_of(const run_static& r, const Value& value, size_t first, bool is_alone)
{
    const size_t count = columns_of(r);
    size_t best = count;
    i32 most = 0;
    for (size_t c = first; c < count; ++c) {
        const i32 start = r.csv_start[c], end = start + r.csv_width[c];
        constexpr i32 own_edge = 20'000, other_edge = 10'000;
        const i32 shared = value.shared_with(start, end) +
                           (value.from == start ? value.ends_there ? other_edge : own_edge : 0) +
                           (value.to == end ? value.ends_there ? own_edge : other_edge : 0);
        if (best != count && shared <= most) continue;
        best = c;
        most = shared;
    }
    const bool is_behind = count && value.from >= r.csv_start[count - 1] + r.csv_width[count - 1];
    if (is_alone && !is_behind)
        for (best = 0; best + 1 < count && r.csv_start[best + 1] <= value.from;) ++best;
    return is_behind ? count : best;
}

void put_column(run_static& r, size_t at, i32 from, i32 to)
{
    r.csv_start[at] = u16(from);
    r.csv_width[at] = u16(to - from);
}

void learn(run_static& r, const Value& value)
{
    const size_t count = columns_of(r);
    size_t only = count, shares = 0, at = 0;
    for (size_t c = 0; c < count; ++c) {
        if (value.shared_with(r.csv_start[c], r.csv_start[c] + r.csv_width[c]) > 0) only = c, ++shares;
        if (r.csv_start[c] < value.from) at = c + 1;
    }
    if (shares == 1) {
        const i32 end = r.csv_start[only] + r.csv_width[only];
        put_column(r, only, std::min<i32>(r.csv_start[only], value.from), std::max(end, value.to));
    } else if (!shares && count < most_columns) {
        std::copy_backward(r.csv_start + at, r.csv_start + count, r.csv_start + count + 1);
        std::copy_backward(r.csv_width + at, r.csv_width + count, r.csv_width + count + 1);
        put_column(r, at, value.from, value.to);
    }
}

// A customer's "=HYPERLINK(...)" would be run by the spreadsheet that opens the file: behind an apostrophe it is text.
// Figures stay figures, and a rule of "-" does nothing.
bool is_formula(string_view text)
{
    constexpr string_view of_figures = "0123456789.,$%";
    if (text.find_first_of("=+-@") != 0) return false;
    const bool is_figure = strchr("+-", text[0]) && text.find_first_not_of(of_figures, 1) == text.npos;
    return !is_figure && std::any_of(text.begin(), text.end(), [](char c) { return std::isalnum(uchar(c)); });
}

}  // namespace

// The line with most values tells the columns best; a title goes over several of them.
void learn_separated(run_static& r, const std::vector<string>& lines)
{
    std::vector<std::vector<Value>> all;
    for (const string& line : lines) all.push_back(values_of(line));
    std::stable_sort(all.begin(), all.end(), [](const auto& a, const auto& b) { return a.size() > b.size(); });
    for (const auto& values : all)
        for (const Value& value : values) learn(r, value);
}

string csv_line(run_static& r, string_view line)
{
    string out;
    size_t column = 0;
    const std::vector<Value> values = values_of(line);
    const bool is_alone = values.size() == 1 && texts_in(line)[0].edge == Edge::left;
    for (const Value& value : values) {
        const size_t wanted = std::max(column_of(r, value, std::min(column, columns_of(r)), is_alone), column);
        if (wanted == columns_of(r) && wanted < most_columns) put_column(r, wanted, value.from, value.to);
        for (; column < wanted; ++column) out += column ? ",\"\"" : "\"\"";
        out += column++ ? ",\"" : "\"";
        if (is_formula(value.text)) out += '\'';
        for (const char c : value.text) out += c == '"' ? "\"\"" : string(1, c);
        out += '"';
    }
    return out;
}
