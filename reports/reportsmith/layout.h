// Where everything of a report stands on its page: measured once for the picture in the designer and for the program.
#pragma once
#include "definition.h"

struct MaskField {
    size_t from, to;  // in the mask; "to" is behind it
    char kind;        // # number, ` or ' text, ~ text of any length, / text that goes on in further lines
    size_t width() const { return to - from; }
};
std::vector<MaskField> fields_of(std::string_view mask);
size_t visible_length(const std::string& mask);  // without its "<<...>>"
std::string with_markup(std::string text);       // "<<a=0>>" as "{{a=0}}", and what it changed put back
std::string item_mask(const std::string& mask, bool is_hot, u32 width);  // as the program prints it
std::string hundredths(i32 value, bool short_form = true);
struct Rule {
    u32 length = 0;  // 0 = the text is no rule
    bool is_double = false;
};
Rule rule_in(const std::string& mask);                               // LINE(30), DOUBLELINE(30)
std::string rule_codes(const Rule& rule, const std::string& place);  // as the program prints it, from "x12" or "r75"

struct HeaderItem {  // one that stands in a line of its own choice
    u32 row, col;
    char justify;  // A = at its column, otherwise C L R
    size_t line;
};

struct Layout {
    u32 max_width = 0;  // page width less 1
    u32 title_row = 0, title_col = 1, first_body_row = 1;
    std::vector<HeaderItem> header_items;
    std::string detail, titles[3];
    std::vector<std::string> pieces;  // the detail line's, by body column
};
Layout layout_of(const Definition& report);
std::string subtotal_mask(const Definition& report, const Lines& items, size_t line, bool is_hot, const Layout& layout);

std::string printed_mask(const Definition& report, size_t line);  // of a column, as wide as it prints
// Puts a value at its column, counted from 1.
std::string position_code(char justify, i32 column, const std::string& mask);
char justification(const Lines& lines, u16 prompt, size_t line);
