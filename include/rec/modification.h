// What an installation changes on a screen. Line k changes the prompt whose label stands on line k;
// an empty text changes nothing, "Y" sets, "N" clears.
#pragma once

namespace rec::modification
{
constexpr int file = 1;

// Fields
constexpr int label = 2;
constexpr int preset = 3;  // unless it begins "[#" or has "]" third
// PA_SKIP PA_READ_ONLY PA_DISPLAY PA_VANISHED PA_HELP PA_LISTBOX, that and PA_OPENS_LIST, PA_REQUIRED PA_UPPER
constexpr int set_passed = 4, set_read_only = 5, set_display = 6, set_vanished = 8, set_help = 9, set_list = 10,
              set_auto_list = 11, set_required = 13, set_upper = 28;
constexpr int set_fixed = 7, set_password = 17;  // PAH_FIGURE, PAH_PASSWORD
constexpr int caption = 12, help = 14, help_y = 15, help_x = 16, page = 18;
constexpr int caption_y = 19, caption_x = 20, caption_w = 24, caption_d = 25;
// the enlarged box and the text width move along when they are set
constexpr int value_y = 21, value_x = 22, value_w = 26, value_d = 27;
constexpr int next_label = 23;  // next; on line 1 also the start prompt
constexpr int counters = 29;    // next numbers of the label, parted by 254; changes nothing on the screen
}  // namespace rec::modification
