// One pass over one line of marked-up text: it is painted, printed or measured on the way.
//
// A text holds codes ("{{c=red,v3}}"), groups ("{Enter}": highlighted words, the visible part of a link), tabs and
// line breaks. Codes change the text state for what follows them; what they draw waits for the next piece of text.
#pragma once
#include "canvas.h"

constexpr u32 ALIGN_RIGHT = 0x10, ALIGN_CENTRE = 0x20, UNDERLINED = 0x2, FIXED_PITCH = 0x8000;

class Markup
{
public:
    Markup(PWS* pws, INP* f, const uchar* text, i16 y, pcoord* line);
    void run();

private:
    using Text = std::basic_string<uchar>;
    enum class Kind { end, tab, code, group, group_end };
    struct Place {
        size_t at;
        Kind kind;
    };
    struct Rule {
        bool on = false;
        i32 length = 0, thickness = 0, alpha = 0;  // alpha 0 = solid
    };
    struct Box {
        bool on = false, measured = false;
        i32 width = 0, depth = 0, across = 0, down = 0;  // thickness of the horizontal and the vertical edges
    };
    struct Picture {
        bool on = false, x_given = false, y_given = false;
        std::string name, appended;
        u32 width = 0, depth = 0;
    };
    enum class Go { on, to, by, decimal, right, centre };
    enum class Lift { none, to, by };
    enum class Link { none, link, visited, hot };
    struct Fit {
        char kind = 0;  // F, M or S
        i32 width = 0, depth = 0;
    };
    struct Code {  // what one code asks of the text behind it
        Go go = Go::on;
        i32 place = 0;
        Lift lift = Lift::none;
        i32 rise = 0;
        bool barcode = false, stacked = false, colour_word = false;
        bool face = false, font = false;  // a face was named; the font must be requested anew
        int numbers = 0;                  // bare ones so far
        bool turned = false;
        i32 turn = 0;
        Fit fit;
    };

    // markup.cpp: the pass
    Place next_place(size_t from) const;
    size_t matching(size_t open, i32 depth) const;  // the "}" that brings the depth back to 0
    void insert_selection();
    void choose_whole_value();
    void mark_line();
    void paint_piece(size_t from, size_t to, bool last);
    void align(size_t from, size_t to);
    void centre_vertically();
    void paint_tabs();
    i32 paint_run(Text run);
    void paint_lines(Text piece);
    bool scrolls(size_t from, size_t to);
    void place_text(const Code& code, size_t from);
    void advance();  // behind the run painted last

    // markup_code.cpp: reading a code
    void read_code(const std::string& elements, size_t text_behind);
    size_t read_element(std::string_view rest, bool new_pair, Code& code, size_t text_behind);
    void apply_pair(char first, char second, std::string_view value, std::string_view& more, Code& code,
                    size_t text_behind);
    void apply_letter(char letter, std::string_view value, Code& code);
    void measure_fit(char kind, std::string_view value, std::string_view& more, Code& code);
    void box_sizes(std::string_view value, std::string_view& more, size_t text_behind);
    void bare_number(std::string_view value, bool new_pair, Code& code);
    void link(std::string_view element);
    void set_colour(std::string_view name);
    void background(i32 mode);
    void set_attributes(std::string_view value);
    void reset();
    void keep_start();
    i32 across(std::string_view number) const;
    i32 down(std::string_view number) const;
    i32 behind(std::string_view number) const;  // right alignment and centring count from the next position
    i32 line_size(std::string_view number, bool vertical) const;
    bool rule_sizes(std::string_view value, std::string_view& more, Rule& rule, bool vertical) const;

    // markup_graphics.cpp: lines, pictures, fits, barcodes, groups
    void draw_pending_lines();
    void draw_pending_picture();
    void open_clip() const;
    void close_clip() const;
    i32 measure_box(size_t text_behind) const;
    void fit_text(Code& code, size_t from);
    void fit_exactly(i32 width, const Text& text);
    void squeeze(i32 width, i32 depth, const Text& text, bool barcode);
    void fit_both(i32 width, i32 depth, const Text& text);
    void spread(i32 width, const Text& text, bool loosely);
    void end_fit();
    void make_barcode(std::string_view value, Code& code, size_t text_behind);
    void open_group(size_t at);
    void close_group();
    COLORREF hot_colour(size_t from, size_t to, size_t group_end);

    u16 request_font();
    void keep_proportions();
    i32 measure(const Text& text) const;
    i32 measure_height(const Text& text) const;
    bool colours_stay() const;
    bool plain_face() const { return font_ > 63; }  // a number that stands for the font now selected

    PWS* pws_;
    INP* f_;
    keyentry_static* own_;
    Text text_;
    pcoord* line_;
    const Canvas canvas_;
    const bool printer_, print_units_;  // paints on a printer; numbers in codes are its units

    // text state
    u16 font_, size_;
    u32 flags_;
    COLORREF colour_;
    COLORREF named_ = 0, read_as_ = 0;  // the last one named; letters may need a darker one to be read
    COLORREF colour_of_lines() const { return colour_ == read_as_ ? named_ : colour_; }
    i32 budget_ = 0;
    Link link_ = Link::none;
    struct {
        bool kept = false;
        uchar face[41] = {};
        u16 size = 0;
        u32 flags = 0;
        COLORREF colour = 0;
    } start_;

    // places, in pixels; x counts from the line's left edge
    i32 left_, offset_, x_, last_width_ = 0;
    const i32 first_y_;
    i32 y_, rise_, highlight_ = 0;
    i32 tabs_ = 0;
    bool y_given_ = false, first_piece_ = true, centred_whole_ = false, fitted_ = false, opaque_ = false;
    i32 lines_width_ = 0;  // of a piece with line breaks
    i32 text_x_ = 0, text_y_ = 0;
    size_t marks_before_ = 0;

    Rule across_, down_;
    Box box_;
    Picture picture_;

    size_t barcode_end_ = 0;
    size_t group_end_ = 0, shown_end_ = 0;  // of the group now open, 0 = none
    COLORREF colour_before_ = 0;
    bool underline_ends_ = false;  // with the group
};

void barcode_encode(const uchar* data, std::basic_string<uchar>& out, u16 flags, u16 type);
