// Reading what a warehouse has received and shipped.
#include "warehouse.h"
#include <algorithm>
#include <cstdio>
#include "plain_text.h"
#include "x12.h"

namespace partnerfeed
{

// Turns the tab-parted text of a warehouse into rows, and rows into marks by which the same
// content is known again. read_rows splits the lines and hands each to the reader of its kind,
// which fills in variety, lot and quantity or a fault. changed puts a row together again from its
// raw text. For the marks, said writes a row in a form that doesn't depend on how a spreadsheet
// saved it, and mark_of_text hashes that.
const std::string& Row::operator[](size_t n) const
{
    static const std::string none;
    return n && n <= columns.size() ? columns[n - 1] : none;
}

// The last columns that tell what has come, and what has left.
constexpr size_t last_of_load = 26, last_shipped = 5;

// Splits the text into lines and columns, then lets read fill in what its kind of line needs. The
// number of the line is put before the fault after that call, so read words its faults without it,
// as in "names no lot".
template <class Line, class Read>
static std::vector<Line> read_rows(std::string_view text, size_t variety_column, size_t last, Read read)
{
    constexpr size_t longest = 999, columns_of_title = 4;
    std::vector<Line> rows;
    // The smallest number of columns so far among lines with more than four, and last at most. If
    // earlier lines of a load have 30 and 24 columns, it is 24, and a last line that stops without
    // a newline after 20 counts as cut off.
    size_t fewest = 0;  // some leave out empty ones at the end
    u32 number = 0;
    for (size_t from = 0; from < text.size();) {
        const size_t end = std::min(text.find('\n', from), text.size());
        std::string row(text.substr(from, end - from));
        from = end + 1;
        ++number;
        std::erase(row, '"');
        std::erase(row, '\r');
        Line line;
        line.line = number;
        line.text = row;
        // Runs once more when at equals the size, so a tab at the end gives an empty last column,
        // and an empty line gives one empty column.
        for (size_t at = 0; at <= row.size();) {
            const size_t tab = std::min(row.find('\t', at), row.size());
            line.columns.push_back(readable(std::string_view(row).substr(at, tab - at)));
            at = tab + 1;
        }
        if (row.size() > longest) line.fault = "has more than 999 characters";
        // Has to come before fewest is brought up to date: otherwise a cut line would lower it to
        // its own count and never be found out.
        if (end == text.size() && !line[variety_column].empty() && line.columns.size() < fewest)
            line.fault = "breaks off: the file has not come in full";
        if (line.columns.size() > columns_of_title) fewest = std::min(fewest ? fewest : last, line.columns.size());
        read(line);
        if (!line.fault.empty()) line.fault = "Line " + std::to_string(number) + " " + line.fault;
        rows.push_back(std::move(line));
    }
    return rows;
}

// An empty column counts as 0. One that is no number also gives 0 but marks the row, unless an
// earlier fault stands there already.
static i64 quantity_in(Row& row, size_t column)
{
    bool is_number = true;
    const i64 quantity = row[column].empty() ? 0 : decimal_in(row[column], is_number);
    if (!is_number && row.fault.empty()) row.fault = "says \"" + row[column] + "\" where a quantity stands";
    return quantity;
}

std::vector<Received> read_received(std::string_view text)
{
    std::vector<Received> rows = read_rows<Received>(text, 5, last_of_load, [](Received& row) {
        row.variety = capitals(without_blanks(row[5])).substr(0, 20);
        // Leaves before the quantities are read, so that the words of a title aren't taken for bad
        // numbers. These rows are dropped below; the others keep their line number of the file.
        if (row.variety.empty() || row.line == 1) return;
        row.lot = capitals(without_blanks(row[7])).substr(0, 40);
        row.package = row[26];
        // The quantity is the sum of three columns: "10", an empty one and "2.5" give 125000,
        // which is 12.5 with 4 implied decimals.
        for (const size_t column : {13, 14, 15}) row.quantity += quantity_in(row, column);
        if (row.lot.empty() && row.fault.empty()) row.fault = "names no lot";
        if (row.variety.find('.') != std::string::npos && row.fault.empty())
            row.fault = "has a point in the number of its variety";
    });
    std::erase_if(rows, [](const Received& row) { return row.line == 1 || row.variety.empty(); });
    return rows;
}

std::vector<Shipped> read_shipped(std::string_view text)
{
    return read_rows<Shipped>(text, 2, last_shipped, [](Shipped& row) {
        // Kept in locals until both are known to be there. A title or a line without goods then
        // stays in the list with variety and lot empty, by which mark_of_lines passes over it.
        const std::string variety = capitals(without_blanks(row[2])), lot = capitals(without_blanks(row[5]));
        if (variety.empty() || lot.empty() || capitals(row[5]).find("LOT #") != std::string::npos) return;
        row.variety = variety.substr(0, 20);
        row.lot = lot.substr(0, 40);
        row.quantity = quantity_in(row, 4);
        if (row.quantity < 0 && row.fault.empty()) row.fault = "ships less than nothing";
    });
}

std::string changed(const Row& row, std::initializer_list<std::pair<size_t, std::string>> columns)
{
    // Splits the raw text again and doesn't use row.columns, which readable has trimmed and
    // changed. Columns that aren't replaced so go back as they stand in row.text.
    std::vector<std::string> all;
    for (size_t at = 0; at <= row.text.size();) {
        const size_t tab = std::min(row.text.find('\t', at), row.text.size());
        all.push_back(row.text.substr(at, tab - at));
        at = tab + 1;
    }
    for (const auto& [column, text] : columns) {
        // Columns count from 1. Setting column 6 of a row that has 3 adds the empty columns 4 and
        // 5, so that the text lands in its place.
        if (all.size() < column) all.resize(column);
        all[column - 1] = text;
    }
    std::string line;
    for (const std::string& one : all) line += (&one == &all.front() ? "" : "\t") + one;
    return line;
}

static std::string mark_of_text(std::string_view text)
{
    // This is FNV-1a with 64 bits: first the exclusive or, then the multiplication, whose overflow
    // is meant to wrap. Another order or constant would change the marks, and none made earlier
    // would match. The result has 16 digits, with zeros in front.
    u64 mark = 0xCBF29CE484222325;
    // The cast keeps a byte above 7F from being widened as a negative number, which would change
    // the upper bits too.
    for (const char c : text) mark = (mark ^ uchar(c)) * 0x100000001B3;
    char digits[20];
    std::snprintf(digits, sizeof digits, "%016llX", static_cast<unsigned long long>(mark));
    return digits;
}

// Spreadsheets write 3/1/2026 for 03/01/2026, and 7 for 007.
static std::string as_anybody_saves(const std::string& column)
{
    const auto is_digit = [](char c) { return c >= '0' && c <= '9'; };
    std::string plain;
    const std::string text = capitals(without_blanks(column));
    for (size_t at = 0; at < text.size(); ++at) {
        // A zero goes when a digit follows it and neither a digit nor a point stands before it.
        // "03/01/2026" becomes "3/1/2026", where the 0 of the year stays behind its 2. "0.5" and
        // "1.05" stay as they are, and "00" becomes "0".
        const bool follows_figure = !plain.empty() && (is_digit(plain.back()) || plain.back() == '.');
        if (text[at] != '0' || follows_figure || at + 1 == text.size() || !is_digit(text[at + 1])) plain += text[at];
    }
    return plain;
}

// Empty columns are left out, so it makes no difference whether trailing ones were saved. The
// number of a column goes before its text, so that the same word in another column gives another
// mark. The columns in apart are passed over.
template <class Line>
static std::string said(const Line& row, bool with_quantity, size_t last, std::initializer_list<size_t> apart)
{
    std::string text = as_anybody_saves(row.variety) + "\t" + as_anybody_saves(row.lot) + "\t" +
                       (with_quantity ? std::to_string(row.quantity) : "");
    for (size_t n = 1; n <= last; ++n)
        if (!row[n].empty() && !std::ranges::count(apart, n))
            text += "\t" + std::to_string(n) + ":" + as_anybody_saves(row[n]);
    return text + "\n";
}

// How it is packed, and what describes the variety and a new lot, may be added later, as the result of a test.
static std::string said(const Received& row, bool with_quantity)
{
    // 5, 7 and 13 to 15 are told in front already, as variety, lot and quantity. If the quantity
    // columns weren't left out here, they would get into the mark of a load, which has to be free
    // of them. The package in column 26 is beyond the last one looked at.
    return said(row, with_quantity, last_of_load - 1, {1, 5, 6, 7, 13, 14, 15});
}

// The answer to the file names places, and marks what is missing.
static std::string said(const Shipped& row, bool with_quantity)
{
    // 2, 4 and 5 are the variety, the quantity and the lot, which said puts in front or leaves out
    // by itself.
    return said(row, with_quantity, row.columns.size(), {2, 4, 5, 6, 10});
}

template <class Line>
static std::string mark_of_lines(const std::vector<Line>& lines)
{
    // The order of the lines counts, but their numbers don't: a blank line more or a different
    // title leaves the mark as it is.
    std::string all;
    for (const Line& line : lines)
        if (!line.variety.empty()) all += said(line, true);
    return mark_of_text(all);
}

std::string mark_of(const std::vector<Received>& lines) { return mark_of_lines(lines); }
std::string mark_of(const std::vector<Shipped>& lines) { return mark_of_lines(lines); }
std::string mark_of_line(const Received& row) { return mark_of_text(said(row, true)); }
std::string mark_of_line(const Shipped& row) { return mark_of_text(said(row, true)); }
// If a quantity is corrected from 10 to 12, this mark stays the same while that of mark_of_line
// changes.
std::string mark_of_load(const Received& row) { return mark_of_text(said(row, false)); }
std::string mark_of_load(const Shipped& row) { return mark_of_text(said(row, false)); }

}  // namespace partnerfeed
