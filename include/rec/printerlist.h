// The lines of GBL printer_list: this station's printer definitions and the system's own printers.
#pragma once

namespace rec::listed
{
constexpr int description = 1, name = 2, device = 3, station = 6;
constexpr int attributes = 7;  // PTR_
constexpr int top = 8, left = 9, bottom = 10, right = 11, copies = 12, length = 13, width = 14, bin = 15;
constexpr int font = 16, font_size = 17, lines_per_inch = 18, pitch = 19;
constexpr int saved = 20;  // "1" = a definition, empty = a printer as the system has it
constexpr int state = 22;  // "0" = no printer of this machine, "1" or a handle = it is there
constexpr int context = 23;
constexpr int id = 24, quality = 25, font_width = 26, font_weight = 27;
constexpr int last = 27;
}  // namespace rec::listed
