// Product compositions.
#pragma once

namespace rec::registry
{
constexpr int file = 32;

// Fields
constexpr int key = 1, description = 2;             // "COMPOSE"; text of the product
constexpr int unit = 6, package = 7, quantity = 8;  // by line, one line an input; 4 implied decimals

// Relations
constexpr int inputs = 1, product = 2;  // by line, link; input varieties; the product
constexpr int made_by = 3;              // the process whose composition it is; none on older ones
}  // namespace rec::registry
