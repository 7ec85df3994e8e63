// Pictures.
#pragma once

namespace rec::picture
{
constexpr int file = 1;

constexpr int name = 1;
constexpr int transparent = 2;  // line 1: colour that is left out
constexpr int image = 20;       // raw bytes, as many as size says

constexpr int scale_x = -18, scale_x_w = 2, scale_y = -20, scale_y_w = 2;  // per cent; 0 or above 200 = 100
constexpr int format = -22, format_w = 2;
constexpr int k_bitmap = 0;  // without file header
constexpr int k_file = 1;    // an image file
constexpr int k_metafile = 3;
constexpr int size = -26, size_w = 4;
constexpr int x = -28, x_w = 2, y = -30, y_w = 2;
}  // namespace rec::picture
