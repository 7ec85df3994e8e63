// Singletons: records of file 0, read with rcone by their number. 10 is there in every company; 10 and 14 of the
// runtime's library database hold what belongs to the installation.
#pragma once

namespace rec::one
{
constexpr int labels = 8;
constexpr int colours = 9;
constexpr int company = 10;
constexpr int printers = 11;
constexpr int rates = 12;
constexpr int charges = 13;
constexpr int users = 14;
constexpr int places = 15;
}  // namespace rec::one
