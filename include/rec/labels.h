// Label definitions, one a line: singleton 8. Behind the name come the values of the label form from its prompts
// 70 73 74 75 78 79 76 77 80 81 91 93 94 95 96 102 103 104 105 106 92 107 86 87 88 84 82 83 85 47 48, in this
// order; line breaks are kept as byte 254.
#pragma once

namespace rec::labels
{
constexpr int name = 1;
constexpr int value = 2, last_value = 32;
}  // namespace rec::labels
