// Warehouses that were called otherwise, one renaming a line: singleton 15.
#pragma once

namespace rec::places
{
constexpr int before = 1, now = 2;
}  // namespace rec::places
