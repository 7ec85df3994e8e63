// Crops.
#pragma once

namespace rec::crop
{
constexpr int file = 26;

// Fields
constexpr int number = 1;  // 20 characters; crop number
constexpr int place = 2;   // shown after the land's location
// lines; the crop's own notes, without the land's lines
constexpr int note_1 = 3, note_2 = 4, note_3 = 5, note_4 = 6, note_5 = 7, note_6 = 8, note_7 = 9, note_8 = 10;
constexpr int comments = 11;  // lines
constexpr int t_31 = 12;      // from land::crop_text when empty
// carried, by prompt number
constexpr int t_11 = 13, t_32 = 14, t_35 = 15, t_36 = 16, t_37 = 17, t_40 = 23, t_42 = 24, t_27 = 25;
constexpr int t_14 = 19;  // taken into contract "FD" when that is empty
constexpr int t_15 = 20;  // filled from pcontract::t_ce when empty
constexpr int t_23 = 21;  // taken into contract "SN"
// crop lines with contract: year, 2 implied decimals, number; quantity = acres x rate / 100. A line found
// on a contract but not here is shown, and stored only whole
constexpr int season = 27, acres = 18, rate = 22;

// Relations
constexpr int grower = 1;   // link NAME
constexpr int land = 2;     // links; land; line 1 is shown, and that land's grower lists the crop
constexpr int variety = 3;  // link
// by line; production contract of each crop line; filing a contract writes only the line of its season
constexpr int contract = 4;
constexpr int field_man = 5, t_41 = 6;  // link, links; field man's NAME; linked records

// Fixed values and their widths
constexpr int t_24 = -2, t_24_w = 2, t_25 = -8, t_25_w = 2;  // day number; carried dates
constexpr int status = -6, status_w = 2;
constexpr int f_closed = 0x1;  // found only when "/C" is typed behind the number
}  // namespace rec::crop
