// Files of a warehouse: lines of columns that are parted by tabs. Reading needs no company.
#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "types.h"

namespace partnerfeed
{

struct Row {
    u32 line = 0;  // of the file
    std::string text;
    std::vector<std::string> columns;
    std::string fault;                              // why it can't be read; empty = it can
    const std::string& operator[](size_t n) const;  // counted from 1; empty where there is none
};

struct Received : Row {
    std::string variety, lot;
    std::string package;  // of which it counts so many; empty: as the lot is packed
    i64 quantity = 0;     // 4 implied decimals
};
std::vector<Received> read_received(std::string_view text);

struct Shipped : Row {
    std::string variety, lot;  // without them it is no goods, and goes back as it came
    i64 quantity = 0;
};
std::vector<Shipped> read_shipped(std::string_view text);

// The line with other columns in place of its own.
std::string changed(const Row& row, std::initializer_list<std::pair<size_t, std::string>> columns);
// The same for files that say the same, whatever they are called and whoever has saved them.
std::string mark_of(const std::vector<Received>& lines);
std::string mark_of(const std::vector<Shipped>& lines);
std::string mark_of_line(const Received& row);
std::string mark_of_line(const Shipped& row);
std::string mark_of_load(const Received& row);  // whatever its quantity is: by that a corrected line is known
std::string mark_of_load(const Shipped& row);

}  // namespace partnerfeed
