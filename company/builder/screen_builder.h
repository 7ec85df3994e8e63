// A screen on its way from text to record. screens.cpp reads it, layout.cpp finds every box its place,
// screen_record.cpp writes it down.
#pragma once
#include <map>
#include "functions.h"
#include "screens.h"
#include "slots.h"

// The grid, in pixels of the design size. One type size: captions and values share it.
constexpr int screen_width = 960, screen_depth = 600;
constexpr int unit = 8;        // a character
constexpr int list_unit = 7;   // in a list, where room is short
constexpr int row_pitch = 23;  // a row with its gap
constexpr int box_depth = 20;
constexpr int line_depth = 18;  // within a list or a text of several lines
constexpr int header_depth = 40;
constexpr int first_row = header_depth + 10;
constexpr int status_row = 29, status_gap = 5, mode_width = 80;  // what goes on, under the title
constexpr int keys_depth = 24;
constexpr int tabs_depth = 22;
constexpr int bar_width = 17;
constexpr int value_indent = 3;  // a value keeps off the frame around it

struct box {
    int x = 0, y = 0, w = 0, d = 0, top = 0, bottom = 0, left = 0, right = 0;
    u64 attr = 0, attr_lit = 0;
    int size = 0;
    u32 style = 0;
    int indent = 0;  // of the text
    bool empty() const { return !w || !d; }
};

struct prompt_text {
    source_line at;
    int number = 0, order = 0;  // in which it was read
    std::string label, caption, picture, preset, help, page, opens, picture_name, allowed, exits, key_map;
    std::string next, enter;  // where the cursor goes, and where Enter takes it before its time
    std::string filled;       // and where it does so from a text only
    u64 action = 0;
    int group = 0, text_width = 0, lines = 1, most_lines = 0;
    bool is_bare = false, is_ticked = false;
    bool is_paired = false;   // its lines belong to those of a neighbour, though they are no list
    bool is_name = false;     // of a customer, a vendor, anybody
    bool is_account = false;  // which may need a profit center
    bool is_typed = false;    // the cursor comes here
    bool decoration = false;  // background, panels: others may lie on it
    box caption_box, value_box;
    std::vector<function_entry> functions;
};

// Frames: one thin line around a field, none around captions.
constexpr u64 field_frame = 0xA140, left_edge = 0x8000;
constexpr u64 thumb_frame = BOXH_GRADIENT | BOX_BUTTON | BOX_DEEP | BOX_NO_HOVER;
constexpr u64 button_frame = BOX_BUTTON, button_lit = BOX_BUTTON | 0x1E0000;  // all edges under the pointer
constexpr u32 align_right = 0x10;                                             // a style of texts
constexpr u64 dark_line_below = 0x88ull << 32;

// The keys that lead to the firm's own fields and back, shown with the first that has a name.
constexpr const char *more_fields = "#+", *first_page = "#-";

// About as wide as it is painted in the system's font.
int text_pixels(const std::string& text);
int picture_pixels(const std::string& picture);

class screen_builder
{
public:
    explicit screen_builder(const std::string& path) : lines_(read_screen(path)) {}
    built_screen build();

private:
    std::vector<source_line> lines_;
    std::map<int, prompt_text> prompts_;
    int given_ = 7;
    std::vector<function_entry> functions_;
    std::string name_, title_, needs_, start_;
    std::string program_;                          // behind it
    std::map<std::string, std::string> uses_;      // of prompts, as that says them
    const record_layout* shown_record_ = nullptr;  // of a screen whose prompts are the slots of a record
    u16 flags_ = 0;
    bool is_document_ = false;      // voided, not deleted
    bool has_second_page_ = false;  // with more than the firm's own fields
    bool is_merged_ = false, has_heading_ = false;
    int width_ = screen_width, depth_ = screen_depth;

    // Where the next prompt goes
    int column_ = 2, caption_width_ = 14;
    double row_ = 0;
    double below_list_ = 0;  // the first row there
    int top_ = first_row;  // of the first row on every page
    std::string page_;
    prompt_text* last_ = nullptr;

    // The list being laid out: its columns share their lines
    bool in_list_ = false;
    int list_x_ = 0, list_right_ = 0, list_y_ = 0, list_lines_ = 0, leader_ = 0;
    std::string led_by_;  // the column with the first number, where another one stands in front of it

    prompt_text& add(const source_line& at, int number);
    int next_number() { return ++given_; }  // behind all numbers that the text fixes
    void background(const source_line& at);
    void heading(const source_line& at);
    prompt_text& head_text(const source_line& at, int number, const char* label, box where, int size = 0);
    void status_line();
    void read_line(const source_line& line);
    void use_as_told(prompt_text& p);
    bool runs_as_told(const source_line& line) const;  // false: its program names the function
    void read_continuation(const source_line& line);
    void read_prompt(const source_line& line);
    void read_value(prompt_text& p, const std::string& word);
    void read_option(prompt_text& p, const std::string& word, int& shown, bool& beside);
    std::string slot_label(const source_line& at, const std::string& name) const;
    void place(prompt_text& p, bool beside);
    const prompt_text& neighbour_of(const prompt_text& p, bool may_be_button) const;
    void place_in_list(prompt_text& p);
    void turn_list();
    void reach_bar();
    void end_list(const source_line& at);
    bool lead_as_told();
    void share_deletion(int leader);
    int place_key(const source_line& at, const std::string& caption, int key, int x, bool right = false);
    void line_keys(const source_line& at);
    void page_keys(const source_line& at);
    void offer_deletion();
    void report_view(const source_line& at);
    void panel(const source_line& line);
    void button(const source_line& line);
    void menu_line(const source_line& line);
    void usual_keys(const source_line& line);
    void tabs(const source_line& line);
    void keys();
    void look_ahead();
    void explain_kinds();
    std::string target(const prompt_text& from, const std::string& label) const;
    void hide_if_unnamed(prompt_text& p) const;
    void check() const;
    std::string what_lacks(const std::string& label) const;  // that the program looks for; empty = it is there
    MMD* record();
    struct link_slot {
        source_line at;
        int number, group;
        std::string label;
        bool is_free = false;  // else it belongs to the column in front of it
    };
    std::vector<link_slot> slots_;
    void add_slots();
    std::map<int, int> order_of_cursor() const;
    std::map<int, int> how_to_stretch() const;
    std::vector<source_line> keys_;  // function keys shown at the bottom
};
