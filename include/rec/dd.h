// Screens, their modifications, programs, pictures and reports: one file, found by name and kind in every open
// database. This is what they share.
#pragma once

namespace rec::dd
{
constexpr int file = 1;

constexpr int name = 1;  // line 1; 30 characters count, blanks and letter case don't

constexpr int kind = -2, kind_w = 2;
constexpr int k_screen = 1;
constexpr int k_report = 0x20;
constexpr int k_program = 0x80;
constexpr int k_picture = 0x800;
constexpr int k_modification = 0x1000;

// screen number, by which menus and function lists open it, 0 none; tile of a program; type 1 to 31 of a picture
constexpr int number = -4, number_w = 2;
}  // namespace rec::dd
