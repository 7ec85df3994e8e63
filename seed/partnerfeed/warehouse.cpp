// Reading what a warehouse has received and shipped.
#include "warehouse.h"
#include <algorithm>
#include <cstdio>
#include "plain_text.h"
#include "x12.h"

namespace partnerfeed
{

const std::string& Row::operator[](size_t n) const
{
    static const std::string none;
    return n && n <= columns.size() ? columns[n - 1] : none;
}

template <class Line, class Read>
static std::vector<Line> read_rows(std::string_view text, Read read)
{
    constexpr size_t longest = 999;
    std::vector<Line> rows;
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
        for (size_t at = 0; at <= row.size();) {
            const size_t tab = std::min(row.find('\t', at), row.size());
            line.columns.push_back(readable(std::string_view(row).substr(at, tab - at)));
            at = tab + 1;
        }
        if (row.size() > longest) line.fault = "has more than 999 characters";
        read(line);
        if (!line.fault.empty()) line.fault = "Line " + std::to_string(number) + " " + line.fault;
        rows.push_back(std::move(line));
    }
    return rows;
}

static i64 quantity_in(Row& row, size_t column)
{
    bool is_number = true;
    const i64 quantity = row[column].empty() ? 0 : decimal_in(row[column], is_number);
    if (!is_number && row.fault.empty()) row.fault = "says \"" + row[column] + "\" where a quantity stands";
    return quantity;
}

std::vector<Received> read_received(std::string_view text)
{
    std::vector<Received> rows = read_rows<Received>(text, [](Received& row) {
        row.variety = capitals(without_blanks(row[5])).substr(0, 20);
        if (row.variety.empty() || row.line == 1) return;
        row.lot = capitals(without_blanks(row[7])).substr(0, 40);
        row.package = row[26];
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
    return read_rows<Shipped>(text, [](Shipped& row) {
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
    std::vector<std::string> all;
    for (size_t at = 0; at <= row.text.size();) {
        const size_t tab = std::min(row.text.find('\t', at), row.text.size());
        all.push_back(row.text.substr(at, tab - at));
        at = tab + 1;
    }
    for (const auto& [column, text] : columns) {
        if (all.size() < column) all.resize(column);
        all[column - 1] = text;
    }
    std::string line;
    for (const std::string& one : all) line += (&one == &all.front() ? "" : "\t") + one;
    return line;
}

static std::string digits_of(u64 mark)
{
    char digits[20];
    std::snprintf(digits, sizeof digits, "%016llX", static_cast<unsigned long long>(mark));
    return digits;
}

std::string first_mark_of(std::string_view text)
{
    u64 mark = 0xCBF29CE484222325;
    for (const char c : text)
        if (c != '\r') mark = (mark ^ uchar(c)) * 0x100000001B3;
    return digits_of(mark);
}

std::string mark_of_rows(std::span<const Row* const> rows)
{
    u64 mark = 0xCBF29CE484222325;
    const auto add = [&mark](char c) { mark = (mark ^ uchar(c)) * 0x100000001B3; };
    for (const Row* const row : rows) {
        size_t last = row->columns.size();
        while (last && row->columns[last - 1].empty()) --last;
        for (size_t n = 0; n < last; ++n) {
            std::ranges::for_each(row->columns[n], add);
            add('\t');
        }
        add('\n');
    }
    return digits_of(mark);
}

static std::string mark_without(Row row, std::initializer_list<size_t> columns)
{
    for (const size_t column : columns)
        if (column <= row.columns.size()) row.columns[column - 1].clear();
    return mark_of_line(row);
}

std::string mark_of_load(const Received& row) { return mark_without(row, {13, 14, 15}); }
std::string mark_of_load(const Shipped& row) { return mark_without(row, {4}); }

}  // namespace partnerfeed
