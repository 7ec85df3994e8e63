// Weeds named by purity tests.
#pragma once

namespace rec::weed
{
constexpr int file = 28;

constexpr int name = 1;
}  // namespace rec::weed
