// Printer definitions, one a line: singleton 11. Sizes are hundredths of an inch.
#pragma once

namespace rec::printers
{
constexpr int device = 10;
constexpr int attributes = 11;  // PTR_
constexpr int top = 12, left = 13, description = 14, station = 15, copies = 16, length = 17, width = 18, bin = 19;
constexpr int font = 20, font_size = 21, lines_per_inch = 22, pitch = 23;
constexpr int id = 24;  // 32 bits; kept when the definition becomes the default
constexpr int computer = 25;
constexpr int bottom = 27, right = 28, quality = 29, font_width = 30, font_weight = 31;
constexpr int default_key = 40;  // user or station whose default printer is default_id
constexpr int default_id = 41, default_station = 42;
}  // namespace rec::printers
