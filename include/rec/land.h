// Fields of growers.
#pragma once

namespace rec::land
{
constexpr int file = 27;

// Fields
constexpr int number = 1;                   // 20 characters; land number
constexpr int location = 2, location2 = 3;  // lines, line 1 used; location lines
constexpr int comments = 10;                // lines; shown in the crop's information box
// lines; notes at the head of the crop's notes
constexpr int note_1 = 11, note_2 = 12, note_3 = 13, note_4 = 14, note_5 = 15, note_6 = 16, note_7 = 17, note_8 = 18;
constexpr int t_cy = 19;       // taken into contract "CY"
constexpr int crop_text = 21;  // default of crop::t_31

// Relations
constexpr int crops = 1;  // links, newest first; its crops
}  // namespace rec::land
