// Users and groups, one a line: singleton 14 of the runtime's library database. Without it everybody may do
// everything.
#pragma once

namespace rec::users
{
constexpr int name = 1;
constexpr int kind = 2;      // U user, G group
constexpr int members = 3;   // of a group
constexpr int grants = 4;    // "area,function,bits" parted by 254; function "*" = every one
constexpr int password = 5;  // its hash
}  // namespace rec::users
