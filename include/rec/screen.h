// Screens. "Per prompt": line k belongs to prompt k.
#pragma once

namespace rec::screen
{
constexpr int file = 1;

// Fields
constexpr int name = 1;           // line 1; line 2: "DLL: " and libraries it needs
constexpr int function_text = 2;  // lines; written form of the lists, "when (sn) run,basic/0"
constexpr int sources = 3, tiles = 4, entries = 5, args = 6, whens = 7;  // lines; screen-level function lists
// per prompt, entries parted by 254; the same for a prompt
constexpr int p_sources = 24, p_tiles = 25, p_entries = 26, p_args = 27, p_whens = 28;
constexpr int caption = 8, caption_y = 9, caption_x = 10;  // per prompt; label box
// per prompt; value box; number of prompts = longer of caption and picture, at most 510
constexpr int picture = 13, value_y = 14, value_x = 15;
constexpr int help = 18, help_y = 19, help_x = 20;     // per prompt; help text, lines parted by 254
constexpr int label = 22;                              // per prompt, 9 characters; upper case; what pmtlbl finds
constexpr int opens = 23;                              // per prompt; menu: 8 characters, ")", blank, screen name
constexpr int allowed = 29, exits = 30, key_map = 31;  // per prompt; characters of the field editor
// per prompt, parted by 254; default value or choice list "code; - {text}"; "CC" of CD lists the cash accounts with
// own check numbers
constexpr int preset = 32;
constexpr int group = 33;  // per prompt; leader prompt
// per prompt, 64-bit decimal; action word, bits PA_ and PAH_; action_seen copy taken at first load
constexpr int action = 34, action_seen = 103;
// per prompt; 0 = 1 line, no limit; byte 255 no fill
constexpr int text_width = 35, lines_shown = 36, lines_max = 37, fill = 38;
constexpr int page = 39;  // per prompt; "2,3" = several; in "CUSTOM MENU" L2 "1" merges it
// per prompt; enlarged prompt
constexpr int big_caption = 40, big_caption_y = 41, big_caption_x = 42, big_picture = 43, big_value_y = 44,
              big_value_x = 45, big_length = 46, big_caption_w = 76, big_caption_d = 77, big_value_w = 82,
              big_value_d = 83;
// per prompt; box sizes and margins. value_right "16" = pick list
constexpr int caption_w = 48, caption_d = 49, caption_top = 50, caption_bottom = 51, caption_left = 52,
              caption_right = 53, value_w = 60, value_d = 61, value_top = 62, value_bottom = 63, value_left = 64,
              value_right = 65;
// per prompt; sizes in sixteenths of the system font
constexpr int caption_font = 54, caption_size = 55, caption_attr = 56, caption_attr_lit = 57, caption_cx = 58,
              caption_cy = 59, value_font = 66, value_size = 67, value_attr = 68, value_attr_lit = 69, value_cx = 70,
              value_cy = 71;
// per prompt; font flags
constexpr int caption_style = 72, caption_style_lit = 73, value_style = 74, value_style_lit = 75;
constexpr int bitmap = 89, bitmap_x = 92, bitmap_y = 93, bitmap_w = 95, bitmap_d = 96;  // per prompt; picture
constexpr int next = 100, top_line = 101, vanished = 102;  // per prompt; "1" vanished, "-" or "0" shown
// per prompt, bits STRETCH_; where there is room for longer lists, what stands below them moves down. Line 1 of
// stretched: how many lines they have more than written here
constexpr int stretch = 107, stretched = 108;
constexpr int saved_y = 106;                               // per prompt; launch-screen designer

constexpr int STRETCH_MOVE_CAPTION = 1, STRETCH_GROW_CAPTION = 2, STRETCH_MOVE_VALUE = 4, STRETCH_GROW_VALUE = 8,
              STRETCH_LINES = 16;
constexpr int stretch_step = 18;  // pixels of a line

// Fixed values and their widths
constexpr int flags = -8, flags_w = 2;   // bits SCRREC_
constexpr int start = -10, start_w = 2;  // start prompt, 0 = 1
}  // namespace rec::screen
