// Colour schemes, one a line: singleton 9.
#pragma once

namespace rec::colours
{
constexpr int name = 1;
constexpr int version = 2;                     // "V2", or the line is ignored
constexpr int element = 3, last_element = 28;  // colour text of the 26 elements
}  // namespace rec::colours
