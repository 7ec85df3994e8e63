// Seasons, which stand twice: on the crop that a grower sows, and on the production contract under which he does. Each
// names the other on the line of the season, with the same acres; whichever is filed last is right.
#pragma once
#include <span>
#include "../../document/document.h"
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

struct Season {
    u16 year = 0;
    i64 acres = 0, rate = 0;  // hundredths of acres, and of pounds an acre
    DMA other = 0;            // on a crop its contract, on a contract its crop
    i64 pounds() const;       // rounded; a contract that has its own quantity keeps it
    bool operator==(const Season&) const = default;
};
std::vector<Season> seasons_of_crop(MMD* crop);
std::vector<Season> seasons_of_contract(MMD* contract);
std::vector<Season> seasons_with(std::vector<Season> all, DMA other);
bool runs_in(MMD* contract, u16 year);
// In what a season is counted, and its price: it may be so many bags. One that says nothing is as the first.
Measure agreed_in(MMD* contract, u16 season);
Measure agreed_in(MMD* contract, u16 season, int unit, int package);  // null: on the screen
std::string with_decimals(std::string words);
// "2.10", "$2.10/LB" or "MARKET, 2.10". Other words tell how it will be found: "MARKET NOV 15" is none of fifteen.
struct PriceSaid {
    UnitPrice price;  // 0: none yet
    Measure in;
};
PriceSaid price_said(const std::string& words, const Measure& in);
constexpr char no_price[] = "That names no price yet. 2.10 is one, and so is 210/100L for a hundred pounds.";

// The lines of one that name the other follow what that says about both; true when any has changed. Seasons stay on the
// contract as they were agreed when nothing grows in them any more.
bool follow_crop(MMD* contract, DMA crop, std::span<const Season> said);
bool follow_contract(MMD* crop, DMA contract, std::span<const Season> said);
// Of those filed before they knew one another: the crop takes what it lacks, and keeps the rest.
bool learn_seasons(MMD* crop, DMA crop_at, MMD* contract);

}  // namespace seed
#pragma GCC visibility pop
