// Reading one code: a list of elements parted by commas, each a letter or two and a value.
#include <cmath>
#include "markup.h"
#include "print.h"

namespace
{

// The whole part stops growing at 10,000,000, so four decimals still fit the i64, and the result
// is cut at 1,000,000,000 to fit an i32. Without a point the decimals are zeros: "12" with two
// decimals gives 1200, as does "12x".
i32 number(std::string_view text, int decimals)  // "1.25" with two decimals = 125; digits behind them are dropped
{
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    const bool negative = !text.empty() && text.front() == '-';
    if (!text.empty() && (text.front() == '-' || text.front() == '+')) text.remove_prefix(1);
    i64 value = 0;
    while (!text.empty() && text.front() >= '0' && text.front() <= '9') {
        value = std::min<i64>(value * 10 + (text.front() - '0'), 10'000'000);
        text.remove_prefix(1);
    }
    if (!text.empty() && text.front() == '.') text.remove_prefix(1);
    for (; decimals; --decimals) {
        value *= 10;
        if (!text.empty() && text.front() >= '0' && text.front() <= '9') {
            value += text.front() - '0';
            text.remove_prefix(1);
        } else {
            text = {};
        }
    }
    value = std::min<i64>(value, 1'000'000'000);
    return i32(negative ? -value : value);
}

// Anything behind the whole digits is dropped and the rest held to 16 bits: "2.9" gives 2, "70000"
// gives 32767, and a text without digits gives 0.
i32 whole(std::string_view text) { return std::clamp(number(text, 0), -32768, 32767); }

i32 scaled(i32 value, i32 percent)  // half up, also below 0: moving up and down again ends where it began
{
    const i64 sum = i64(value) * percent + 50;
    // Division in C++ cuts towards 0, so a negative sum is rounded down by hand. -3 at 75 percent:
    // the sum is -225 + 50 = -175, which gives -(274 / 100) = -2; plain division would give -1.
    return i32(sum >= 0 ? sum / 100 : -((-sum + 99) / 100));
}

// Counts in hundredths of a unit, and the factor is a hundred times the pixels of one unit: "1.25"
// with a factor of 6000 gives 125 * 6000 / 10000 = 75 pixels.
i32 units(std::string_view text, u32 factor)
{
    return i32(std::clamp<i64>(i64(number(text, 2)) * factor / 10000, -100'000, 100'000));
}

// Looks at the first character alone, so ".5", "-3" and "5 mm" all count as numbers.
bool is_number(std::string_view text) { return !text.empty() && strchr("0123456789.-+", text.front()); }

// Files may have brackets in their names: "b=C:\field (2).png". Behind those stands what is said about a picture.
size_t end_of_name(std::string_view element)
{
    // With the search for "(" begun at the last point, the bracket in "FIELD (2).PNG" is passed
    // over and one behind the ending still counts. 0 lets the search begin at the front for other
    // elements.
    const bool is_picture = element.size() > 1 && (element[0] | 0x20) == 'b' && element[1] == '=';
    const size_t dot = is_picture ? element.rfind('.') : element.npos;
    return dot == element.npos ? 0 : dot;
}

std::string_view next_element(std::string_view& rest)  // up to a comma; one in brackets belongs to the element
{
    size_t comma = std::min(rest.find(','), rest.size()), skip = 1;
    // In "BC(1,2) ,X5" the element runs to the closing bracket, and skip becomes 2 for the blank
    // and the comma, leaving "X5". If the bracket is not closed, the first comma ends the element
    // as usual.
    if (const size_t open = rest.find('(', end_of_name(rest.substr(0, comma))); open < comma) {
        size_t close = rest.find(')', open);
        if (close != rest.npos) {
            comma = ++close;
            while (close < rest.size() && rest[close] == ' ') ++close;
            skip = close - comma + (close < rest.size() && rest[close] == ',');
        }
    }
    const std::string_view element = rest.substr(0, comma);
    // Without a comma the element fills the whole rest, and comma + skip would lie one behind its
    // end, which remove_prefix() must not be given.
    rest.remove_prefix(std::min(comma + skip, rest.size()));
    return element;
}

std::string_view next_number(std::string_view& rest)  // a further value of the same element; "" = none
{
    std::string_view after = rest;
    while (!after.empty() && after.front() == ' ') after.remove_prefix(1);
    // Works on a copy, so what is no number stays for read_code(), blanks included. A sign does
    // not count here: in "HL100,-5" the -5 is left as an element of its own.
    if (after.empty() || !(after.front() == '.' || (after.front() >= '0' && after.front() <= '9'))) return {};
    const std::string_view value = next_element(after);
    rest = after;
    return value;
}

// The blank closes each entry, so a match cannot straddle two of them. The second letter must
// follow at once: "FD" is a pair, while "F=D..." is the letter F with a value.
bool is_pair(char a, char b)
{
    static constexpr std::string_view pairs = "CN FW FD FI MI SQ WP DP HL HT VL VT BX BT BC TL TT ";
    const char pair[] = {a, b, ' '};
    return pairs.find(std::string_view(pair, 3)) != pairs.npos;
}

}  // namespace

i32 Markup::across(std::string_view value) const
{
    // Screen values are whole pixels scaled by a percentage. Print units go through the conversion
    // factor and keep two decimals; where that factor is 0 the number is taken as pixels.
    if (!print_units_) return scaled(whole(value), scale_across(pws_));
    return pws_->G_horz_pix_cvt ? units(value, pws_->G_horz_pix_cvt) : whole(value);
}

i32 Markup::down(std::string_view value) const
{
    if (!print_units_) return scaled(whole(value), scale_down(pws_));
    return pws_->G_vert_pix_cvt ? units(value, pws_->G_vert_pix_cvt) : whole(value);
}

i32 Markup::behind(std::string_view value) const
{
    if (!print_units_ || !pws_->G_horz_pix_cvt) return across(value) + 1;
    const i32 one = pws_->G_4control & GC4_PRINT_UNITS ? 0 : 100;
    // The one added is a whole unit in hundredths: "5" with a factor of 6000 gives (500 + 100) *
    // 6000 / 10000 = 360 pixels, or 300 if GC4_PRINT_UNITS is set.
    return i32(std::clamp<i64>((i64(number(value, 2)) + one) * pws_->G_horz_pix_cvt / 10000, -100'000, 100'000));
}

i32 Markup::line_size(std::string_view value, bool vertical) const
{
    const bool unscaled = !print_units_ && (f_->options2 & 0x200000);
    // The lower limit of 1 keeps thin lines visible: ".05" has no whole digits but 0 and would
    // vanish on a screen. In print units with a factor of 6000 it is 3 pixels.
    return std::max(unscaled ? whole(value) : vertical ? down(value) : across(value), 1);
}

bool Markup::rule_sizes(std::string_view value, std::string_view& more, Rule& rule, bool vertical) const
{
    if (value.empty()) {  // as the line before
        // Length and thickness outlive the code they came from, since read_code() switches off
        // only the rule itself. The default steps in when no thickness has been set yet.
        if (!rule.thickness) rule.thickness = line_size(".05", !vertical);
        return true;
    }
    rule.length = line_size(value, vertical);
    const std::string_view thickness = next_number(more);
    // Thickness is measured at right angles to the length, hence the turned direction.
    rule.thickness = line_size(thickness.empty() ? ".05" : thickness, !vertical);
    // A third number is taken and dropped. Left in place, it would be read as a bare number and
    // move the text.
    next_number(more);
    return true;
}

// What the empty forms "f=", "s=", "c=", "a=" and the code "z" bring back.
void Markup::keep_start()
{
    // Once per object: a second call would store what earlier codes have changed, and "c=" would
    // then bring back the last colour instead of the first.
    if (start_.kept) return;
    start_.kept = true;
    u16 font = 0;
    u32 flags = 0;
    get_font_info(start_.face, &font, &flags, &start_.size, &start_.colour);
    start_.flags = flags_;
}

// The loop collects in code what concerns the text behind and changes lasting state on the way.
// Font, fit, position and height follow after the loop, in that order, so the order of elements
// matters only where one overrides or reinterprets another.
void Markup::read_code(const std::string& written, size_t text_behind)
{
    keep_start();
    std::string elements = written;
    // The cast is needed because toupper() is undefined for negative chars. Names of faces and
    // pictures are turned to capitals too.
    for (char& c : elements) c = char(std::toupper(uchar(c)));

    // Lines and boxes belong to a single code, so they are switched off here; their sizes stay for
    // the empty forms. The picture is left alone, and letters in later codes can still speak about
    // it.
    across_.on = down_.on = box_.on = false;
    across_.alpha = down_.alpha = 0;
    budget_ = 0;
    barcode_end_ = 0;
    if (fitted_) end_fit();
    Code code;
    std::string_view rest = elements;
    while (!rest.empty()) {
        size_t blanks = 0;
        while (blanks < rest.size() && rest[blanks] == ' ') ++blanks;
        rest.remove_prefix(blanks);
        if (rest.empty()) break;
        // Three blanks or more in front of an element start a new pair of bare numbers: "10,20,
        // 30,40" ends at 30 across and 40 down. Each call uses up at least one character, so the
        // loop ends.
        const size_t used = read_element(rest, blanks >= 3, code, text_behind);
        rest.remove_prefix(std::min(used, rest.size()));
    }

    // In tenths of a degree; the turn lies within 359 either way, so the product fits an i16.
    if (code.turned) pws_->G_rotate = i16(code.turn * 10);
    if (code.font) {
        if (code.stacked) pws_->G_10control |= GC10_WIDTH_FREE | GC10_QUARTER_HEIGHT;
        // 253 takes the place of a number above 63 unless this code chose a face: "f=" and "z" set
        // code.face, and their font number must then stand.
        const Keep number(font_, plain_face() && !code.face ? u16(253) : font_);
        if (pws_->G_10control & GC10_ASPECT) keep_proportions();
        request_font();
    }
    if (code.fit.kind) fit_text(code, text_behind);
    // Comes behind the fit, so that no spacing, justification or budget from this code is left to
    // stretch the bars.
    if (code.barcode) {
        canvas_.spacing(0);
        canvas_.justify(0, 0);
        budget_ = 0;
    }
    place_text(code, text_behind);
    // The two flags serve this code alone; left set, they would reach the fonts of later codes.
    if (code.stacked) pws_->G_10control &= ~(GC10_WIDTH_FREE | GC10_QUARTER_HEIGHT);
    if (code.lift == Lift::to) {
        y_given_ = true;
        // With the text at the top, the asked height goes into y_ and rise_ falls back to the
        // centre value; otherwise rise_ carries it all. Both replace earlier moves, whereas
        // Lift::by below adds to them.
        if (pws_->G_4control & GC4_TEXT_AT_TOP) {
            const i32 view = own_->wide_report && pws_->stt ? pws_->stt->view_y : 0;
            y_ = top_of(*f_->xyz) + f_->xyz->top_margin + code.rise + view;
            rise_ = f_->xyz->y_center;
        } else {
            rise_ = f_->xyz->y_center + code.rise;
        }
    } else if (code.lift == Lift::by) {
        rise_ += code.rise;
    }
}

// Returns the number of characters used, with the comma. Pairs may take further numbers out of
// rest, which is why the count is made at the end and not from the first element.
size_t Markup::read_element(std::string_view all, bool new_pair, Code& code, size_t text_behind)
{
    std::string_view rest = all;
    const auto used = [&] { return all.size() - rest.size(); };
    if (rest.starts_with("DDX=") || rest.starts_with("DD=")) {
        size_t end = 0;
        if (rest.starts_with("DD=DO")) {
            end = std::min(rest.find("   "), rest.size());
        } else {
            // Links hold commas of their own, so they are cut out before next_element() can split
            // them. "DD=12,34,X5" stops at the second comma and leaves "X5"; DDX keeps five parts.
            for (int commas = rest[2] == 'X' ? 5 : 2; commas && end < rest.size(); --commas) {
                end = std::min(rest.find(',', end + (end ? 1 : 0)), rest.size());
            }
        }
        link(rest.substr(0, end));
        return end + (end < rest.size() && rest[end] == ',');
    }
    std::string_view element = next_element(rest);
    // Counts as a word only at the end of a code. With more behind it, "HOT" is read as the letter
    // H, a move by 0.
    if (rest.empty() && element.substr(0, element.find_last_not_of(' ') + 1) == "HOT") {
        link_ = Link::hot;
        return used();
    }
    // Empty elements do not count as numbers: in ",20" the 20 is still the first and goes across.
    if (element.empty()) return used();
    if (is_number(element)) {
        bare_number(element, new_pair, code);
    } else if (element.front() == '_') {
        if (!code.colour_word) set_colour(element);
        code.font = true;
    } else if (element.starts_with("COLOR")) {
        // From here to the end of the code the colour elements "_", "C" and also "T" are passed
        // over.
        code.colour_word = true;
    } else if (element.front() >= 'A' && element.front() <= 'Z') {
        const char first = element.front();
        element.remove_prefix(1);
        char second = 0;
        const bool names_colour = first == 'T' && picture_.on;  // "tltgray" of a picture is no line
        if (!element.empty() && !names_colour && is_pair(first, element.front())) {
            second = element.front();
            element.remove_prefix(1);
        }
        while (!element.empty() && (element.front() == ' ' || element.front() == '=')) element.remove_prefix(1);
        if (second)
            apply_pair(first, second, element, rest, code, text_behind);
        else
            apply_letter(first, element, code);
    }
    return used();
}

void Markup::bare_number(std::string_view value, bool new_pair, Code& code)
{
    const auto scale = [&](i32 percent, u32 factor) {
        if (print_units_) return factor ? units(value, factor) : whole(value);
        // The fraction is cut off here, while across() and down() round it: 3 at 50 percent is 1
        // here and 2 there.
        return whole(value) * percent / 100;
    };
    if (new_pair) code.numbers = 0;
    switch (code.numbers++) {
        case 0:
            code.go = Go::to;
            code.place = scale(scale_across(pws_), pws_->G_horz_pix_cvt);
            // With a picture open, the numbers are also marked as given for it. A third number and
            // those behind it change nothing until a new pair begins.
            picture_.x_given = picture_.on;
            break;
        case 1:
            code.lift = Lift::to;
            code.rise = scale(scale_down(pws_), pws_->G_vert_pix_cvt);
            picture_.y_given = picture_.on;
            break;
        default:
            break;
    }
}

// From 0 for black to 1 for white. Red is the lowest byte of a COLORREF, and green weighs most, as
// it does for the eye.
static double brightness(COLORREF colour)
{
    const auto part = [colour](u32 shift) { return std::pow((colour >> shift & 0xFF) / 255.0, 2.2); };
    return .2126 * part(0) + .7152 * part(8) + .0722 * part(16);
}

// Gold and white mean something on whatever colour a field has: there they are darkened until one can read them.
static COLORREF readable(COLORREF colour, COLORREF ground)
{
    constexpr double least = 3;  // times as bright, as large figures need it
    constexpr u32 palette = 0x01000000;
    // With this bit set the low bytes are a palette index, not red, green and blue, so no
    // brightness can be told from them.
    if ((colour | ground) & palette) return colour;
    const double of_ground = brightness(ground) + .05;
    // Dark grounds are left alone. On those that pass, black reaches at least .5 / .05 = 10, so
    // the wanted 3 lies within reach of the darkening below.
    if (of_ground < .5 || of_ground / (brightness(colour) + .05) >= least) return colour;
    while (of_ground / (brightness(colour) + .05) < least)
        colour = (colour & 0xFF000000) | (rgb_adjust(colour, -5) & 0xFFFFFF);
    return colour;
}

void Markup::set_colour(std::string_view name)
{
    if (colours_stay()) return;
    if (name.empty()) {
        colour_ = start_.colour;
        return;
    }
    const std::string text = (name.front() == '_' ? "" : "_") + std::string(name);
    named_ = trans_color(text.c_str());
    const bool on_paper = printer_ || pws_->G_2control & GC2_REPORT_VIEW;  // may lie on a box of any colour
    // read_as_ remembers what the letters got. As long as colour_ still equals it,
    // colour_of_lines() hands out the undarkened named_, so lines keep the colour asked for.
    colour_ = read_as_ = on_paper ? named_ : readable(named_, f_->rgb->rgb_bottom);
}

void Markup::background(i32 mode)
{
    SetBkMode(canvas_.dc, mode);
    if (canvas_.back) SetBkMode(canvas_.back, mode);
    opaque_ = mode == OPAQUE;
}

void Markup::set_attributes(std::string_view value)
{
    if (value.empty()) {
        flags_ = start_.flags;
        background(TRANSPARENT);
        return;
    }
    // "O" wins if both letters occur, and either counts anywhere in the value.
    if (value.find('O') != value.npos)
        background(OPAQUE);
    else if (value.find('T') != value.npos)
        background(TRANSPARENT);
    const char sign = value.front();
    if (sign == '+' || sign == '-') value.remove_prefix(1);
    const u32 bits = btflag(std::string(value).c_str()) & 0xFFFF;
    // A sign adds or removes the named flags; without one they replace all of flags_, including
    // the bits above the lowest 16.
    flags_ = sign == '+' ? flags_ | bits : sign == '-' ? flags_ & ~bits : bits;
}

// Needs keep_start() to have run, as read_code() sees to. x_, the link and the picture stay as
// they are.
void Markup::reset()
{
    font_ = add_font(start_.face);
    size_ = start_.size;
    if (!colours_stay()) colour_ = start_.colour;
    set_attributes({});
    y_ = first_y_;
    y_given_ = false;
    rise_ = f_->measure_only ? 0 : f_->xyz->y_center;
}

void Markup::link(std::string_view element)
{
    // Set first, so the text is a link even when there is no run or no number to look up among the
    // visited ones.
    link_ = Link::link;
    const run_static* run = pws_->stt;
    if (!run) return;
    size_t at = element.starts_with("DD=DO") ? element.find("LINKID=") : element.find(',');
    if (at == element.npos) return;
    // Steps over the comma, or over the seven characters of "LINKID=": "DD=12,34" looks up 34.
    at += element[at] == ',' ? 1 : 7;
    const u64 number = u64(s8btd(std::string(element.substr(at)).c_str()));
    const u64* end = run->visited + std::min<u16>(run->visited_count, std::size(run->visited));
    if (std::find(run->visited, end, number) != end) link_ = Link::visited;
}

void Markup::measure_fit(char kind, std::string_view value, std::string_view& more, Code& code)
{
    // Taken for "M" as well, though its depth is then set to 0; otherwise the number would be read
    // as a position.
    const std::string_view depth = next_number(more);
    const auto size = [&](std::string_view text, u32 factor) {
        const i32 hundredths = number(text, 2);
        const i64 pixels = print_units_ && factor ? i64(hundredths) * factor / 10000 : hundredths / 100;
        return i32(std::clamp<i64>(pixels, 0, 30'000));
    };
    code.fit = {kind, size(value, pws_->G_horz_pix_cvt), kind == 'M' ? 0 : size(depth, pws_->G_vert_pix_cvt)};
    // An empty kind keeps read_code() from calling fit_text(). The font is requested anew all the
    // same.
    if (code.fit.width <= 0 && code.fit.depth <= 0) code.fit = {};  // nothing to fit into
    code.font = true;
}

void Markup::box_sizes(std::string_view value, std::string_view& more, size_t text_behind)
{
    box_.on = true;
    // An empty value repeats fixed sizes, but a box measured from its text is measured again,
    // because other text stands behind this code.
    if (value.empty() && box_.across && !box_.measured) return;
    box_.measured = value.empty() || !number(value, 2);
    box_.width = box_.measured ? measure_box(text_behind) : line_size(value, false);
    const std::string_view depth = next_number(more), top = next_number(more), side = next_number(more);
    next_number(more);
    box_.depth = line_size(depth.empty() ? "1" : depth, true);
    box_.across = line_size(top.empty() ? ".05" : top, true);
    box_.down = line_size(side.empty() ? ".05" : side, false);
}

void Markup::apply_pair(char first, char second, std::string_view value, std::string_view& more, Code& code,
                        size_t text_behind)
{
    const auto pair = [&](char a, char b) { return first == a && second == b; };

    if (pair('C', 'N')) {
        code.go = Go::centre;
        code.place = behind(value);
        return;
    }
    if (pair('F', 'W') || pair('F', 'D')) {
        if (picture_.on) pws_->G_10control |= second == 'W' ? GC10_FIT_WIDTH : GC10_FIT_DEPTH;
        return;
    }
    if (pair('F', 'I') || pair('S', 'Q') || pair('M', 'I')) return measure_fit(first, value, more, code);
    if (pair('W', 'P') || pair('D', 'P')) {
        if (!picture_.on) return;
        pws_->G_4control |= GC4_PIXEL_SIZES;
        // Sizes from WP and DP are scaled pixels, marked by GC4_PIXEL_SIZES. The letters W and D
        // store four decimals instead: "W=1.5" becomes 15000.
        const i32 pixels = std::max(scaled(whole(value), first == 'W' ? scale_across(pws_) : scale_down(pws_)), 0);
        (first == 'W' ? picture_.width : picture_.depth) = u32(pixels);
        return;
    }
    const bool see_through = second == 'T' && strchr("HVBT", first);
    if (see_through) {
        if (pws_->G_4control & GC4_TEXT_PASS) {
            // In the text pass a see-through element ends the reading: whatever stands behind it
            // in the same code is dropped too.
            more = {};
            return;
        }
        if (!printer_) pws_->G_4control |= GC4_SECOND_PASS_ASKED;  // paper keeps the text under it readable
    }
    if (pair('H', 'L') || pair('H', 'T') || pair('T', 'L') || pair('T', 'T')) {
        across_.on = rule_sizes(value, more, across_, false);
        return;
    }
    if (pair('V', 'L') || pair('V', 'T')) {
        down_.on = rule_sizes(value, more, down_, true);
        return;
    }
    if (pair('B', 'X') || pair('B', 'T')) return box_sizes(value, more, text_behind);
    if (pair('B', 'C')) make_barcode(value, code, text_behind);
}

void Markup::apply_letter(char letter, std::string_view value, Code& code)
{
    // One place per code: a later element replaces an earlier one, so "X5,R10" aligns to the
    // right.
    const auto go = [&](Go how, i32 place) {
        code.go = how;
        code.place = place;
    };
    switch (letter) {
        case 'X':
            return go(Go::to, across(value));
        case 'H':
            return go(Go::by, across(value));
        case 'R':
            return go(Go::right, behind(value));
        case 'Y':
            code.lift = Lift::to;
            code.rise = down(value);
            break;
        case 'V':  // from where the code has brought the text up to here: codes side by side are read as one
            // At full scale "Y10,V3" makes 13 and "V3,V4" a move by 7, while a Y behind a V starts
            // over.
            code.rise = (code.lift == Lift::none ? 0 : code.rise) + down(value);
            if (code.lift == Lift::none) code.lift = Lift::by;
            break;
        case 'T':
            // What T means depends on what was read before it: "HL100,T128" sets the alpha of the
            // line, "T128,HL100" moves the text by 128 and leaves the line solid.
            if (code.colour_word) break;
            if (picture_.on)
                picture_.appended = value.substr(0, 19);
            else if (across_.on)
                across_.alpha = std::clamp(whole(value), 0, 255);
            else if (down_.on)
                down_.alpha = std::clamp(whole(value), 0, 255);
            else
                go(Go::by, across(value));
            break;
        case 'D':
            if (picture_.on)
                picture_.depth = u32(std::max(number(value, 4), 0));
            else
                go(Go::decimal, across(value));
            break;
        case 'W':
            if (picture_.on) picture_.width = u32(std::max(number(value, 4), 0));
            break;
        case 'L':
            budget_ = std::max(across(value), 0);
            break;
        case 'F':
            code.font = code.face = true;
            if (value.empty()) size_ = start_.size;
            font_ = value.empty() ? add_font(start_.face) : add_font(std::string(value).c_str());
            break;
        case 'S':
            code.font = true;
            if (value.empty())
                size_ = start_.size;
            else
                size_ = u16(std::clamp(
                    value.front() == '+' || value.front() == '-' ? size_ + whole(value) : whole(value), 0, 255));
            break;
        case 'A':
            code.font = true;
            set_attributes(value);
            break;
        case 'C':
            if (code.colour_word) break;
            code.font = true;
            set_colour(value);
            break;
        case 'O':
            code.font = code.turned = true;
            // The remainder keeps the sign: 450 becomes 90, -90 stays -90.
            code.turn = whole(value) % 360;
            break;
        case 'Z':
            code.font = code.face = true;
            // Undoes colour, font and attributes set earlier in this code. A position or height
            // already asked for is kept in code and still applied after the loop.
            reset();
            budget_ = 0;
            code.barcode = false;
            break;
        case 'B':
            if (pws_->G_4control & GC4_TEXT_PASS) break;
            picture_ = {};
            // An empty name closes the picture, and T, D and bare numbers speak about text again.
            // The flags cleared below belonged to the picture before, so FW, FD, WP and DP must
            // stand behind "B=".
            picture_.on = !value.empty();
            picture_.name = value.substr(0, 259);
            pws_->G_4control &= ~GC4_PIXEL_SIZES;
            pws_->G_10control &= ~(GC10_FIT_WIDTH | GC10_FIT_DEPTH);
            break;
        default:
            break;
    }
}
