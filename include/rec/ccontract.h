// Customer contracts of a production.
#pragma once

namespace rec::ccontract
{
constexpr int file = 30;

constexpr int number = 1;
constexpr int first_season = 18;  // number
constexpr int seasons = -6, seasons_w = 2;
}  // namespace rec::ccontract
