// PDF417 symbols as text of a bar code font.
#pragma once
#include "internal.h"

extern const char* const pdf417_clusters[3];

enum : i32 { PDF417_DONE = 0, PDF417_TOO_LONG = 2, PDF417_LESS_SAFE = 10 };

// Rows of bars as text, each closed by a line break. Level -1 and columns below 1 are chosen here; aspect is how many
// modules deep the font's rows are. Less error correction than wanted is used rather than refusing the data.
i32 pdf417_encode(const uchar* data, std::basic_string<uchar>& out, i32 level, i32 columns, i32 aspect);
