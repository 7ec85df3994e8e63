// The lines of GBL printer_list: this station's printer definitions and the system's own printers.
#pragma once
#include <utility>
#include "printers.h"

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

// What a line takes from a saved definition as it stands: to, from.
constexpr std::pair<int, int> copied[] = {{description, printers::description},
                                          {name, printers::device},
                                          {device, printers::device},
                                          {station, printers::station},
                                          {attributes, printers::attributes},
                                          {top, printers::top},
                                          {left, printers::left},
                                          {bottom, printers::bottom},
                                          {right, printers::right},
                                          {copies, printers::copies},
                                          {length, printers::length},
                                          {width, printers::width},
                                          {bin, printers::bin},
                                          {font, printers::font},
                                          {font_size, printers::font_size},
                                          {lines_per_inch, printers::lines_per_inch},
                                          {pitch, printers::pitch},
                                          {id, printers::id},
                                          {quality, printers::quality},
                                          {font_width, printers::font_width},
                                          {font_weight, printers::font_weight}};
}  // namespace rec::listed
