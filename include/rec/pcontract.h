// Perennial production contracts.
#pragma once

namespace rec::pcontract
{
constexpr int file = 29;

// Fields
constexpr int number = 1;    // 20 characters; contract number
constexpr int comments = 2;  // lines; "CO"
constexpr int t_ce = 3;      // into an order line's seed_po::t_fh and an empty crop::t_15
// contract conditions, defaults by variety from the screen record
constexpr int t_or = 4, t_pu = 7, t_oc = 8, t_in = 9, t_we = 10, t_ge = 11, t_en = 12;
constexpr int t_re = 13, t_pr = 15, terms = 16;  // t_pr fills an order's comments; terms its terms
constexpr int package = 14;
// season lines: year, decimal texts, unit letter, price. The line of a season is the one whose season
// holds it; without season the lines count from the first season. An empty price takes line 1's
constexpr int season = 33, acres = 5, quantity = 6, unit = 19, price = 31;
// lines, lines, 100 % = 10,000, number; grower lines: share, all lines 10000, none below 0; flags as
// seed_po::grower_flags
constexpr int share = 17, grower_flags = 18;
constexpr int t_cp = 20, t_ss = 28, t_ga = 29, t_lt = 30, t_sn = 32, t_st = 38, t_cn = 39, t_at = 40;  // carried
constexpr int location = 21, t_cy = 22, land_number = 23;                                              // from the land
// copied to the order line; zone cleaning zone
constexpr int ship_via = 24, fob = 25, t_cf = 26, zone = 27, t_pf = 35, t_ct = 36, t_pb = 37;
constexpr int more_seasons = 34;  // number; seasons beyond seasons

// Relations
constexpr int variety = 1;                   // link
constexpr int growers = 2;                   // links, packed; line 1 the contract's grower, then sub-contract growers
constexpr int orders = 3;                    // links; exactly the orders that name the contract
constexpr int customers = 4;                 // links, packed; customer contracts
constexpr int field_man = 5, t_cf_name = 8;  // link NAME; field man; name of "CF"
constexpr int crop = 6;                      // by line; crop of each season line

// Fixed values and their widths
constexpr int date = -2, date_w = 2, t_fp = -12, t_fp_w = 2;  // day number; contract date; "FP"
constexpr int status = -4, status_w = 2;
constexpr int f_complete = 0x1;
constexpr int f_growers = 0x100;  // sub-contract growers; 0x2 and 0x200 imply 0x1; a copy keeps the mask 0xff1a
// number; seasons run from first_season to first_season + seasons + more_seasons - 1
constexpr int seasons = -6, seasons_w = 2, first_season = -8, first_season_w = 2;
}  // namespace rec::pcontract
