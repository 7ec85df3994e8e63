// Measures the page of a report.
#include "layout.h"
#include "references.h"

namespace
{

// Works out where the parts of a report stand on the page and builds the masks that print them
// there. layout_of sets the printable width, measure_header then sorts the header items and finds
// the title row, and measure_body makes a positioned piece for each usable column, adds the titles
// and moves the first body row below them. They share one Layout, and the later steps need
// max_width and title_row from the earlier ones. Position, limit and style travel inside the masks
// as codes in double braces, which visible_length leaves out of its count.
constexpr std::string_view number_signs = "#$*,.^";

// "<<" ... ">>" in front of the place: how long that is.
size_t markup_at(std::string_view text, size_t at)
{
    // An opening without its closing gives 0, and callers then treat it as plain characters. In
    // "<<b>>x" the markup at place 0 is 5 long.
    for (const auto& [opening, closing] : {std::pair("<<", ">>"), std::pair("{{", "}}")})
        if (text.substr(at, 2) == opening) {
            const size_t end = text.find(closing, at);
            return end == text.npos ? 0 : end + 2 - at;
        }
    return 0;
}

// What a click opens stands in braces behind a "~"; codes never stand next to them.
std::string hot_mask(const std::string& limit, const std::string& mask)
{
    // Leading codes are kept in front and everything else goes into the braces: "{{b}}~" with the
    // limit "{{l19}}" becomes "{{b}}~{{l19}}{~}".
    size_t codes = 0;
    while (const size_t markup = markup_at(mask, codes)) codes += markup;
    return mask.substr(0, codes) + "~" + limit + "{" + mask.substr(codes) + "}";
}

}  // namespace

std::vector<MaskField> fields_of(std::string_view mask)
{
    // The mask is read once from left to right, and each field is kept with its start, the place
    // behind its end and its kind. "##/##/####" gives three number fields, because a slash opens a
    // field only before "-" or another slash. A quote or slash field that is never closed ends the
    // search, and nothing behind it is found.
    std::vector<MaskField> fields;
    for (size_t i = 0; i < mask.size();) {
        const char c = mask[i];
        size_t end = i + 1;
        if (const size_t markup = markup_at(mask, i)) {
            i += markup;
            continue;
        }
        // A backslash takes the next character with it, so an escaped "#" starts no field.
        if (c == '\\') {
            i += 2;
            continue;
        }
        if (c == '`' || c == '\'') {
            end = mask.find(c, i + 1);
            if (end == mask.npos) break;
            // The end is moved behind the closing quote, so both quotes count in the width.
            fields.push_back({i, ++end, c});
        } else if (c == '~') {
            fields.push_back({i, end, c});
        } else if (c == '/' && (mask.substr(i, 2) == "/-" || mask.substr(i, 2) == "//")) {
            end = mask.find('/', i + 1);
            if (end == mask.npos) break;
            fields.push_back({i, ++end, c});
        } else if (c == '#' || (c == '$' && (mask.substr(i, 2) == "$#" || mask.substr(i, 3) == "$$#"))) {
            // A comma or period at the end belongs to the sentence around the number: "#,###.##,"
            // ends its field before the last comma. The loop stops at the latest at the "#" or "$"
            // that began the field.
            end = std::min(mask.find_first_not_of(number_signs, i), mask.size());
            while (mask[end - 1] == ',' || mask[end - 1] == '.') --end;
            fields.push_back({i, end, '#'});
        }
        i = end;
    }
    return fields;
}

size_t visible_length(const std::string& mask)
{
    size_t length = 0;
    for (size_t i = 0; i < mask.size();)
        if (const size_t markup = markup_at(mask, i)) {
            i += markup;
        } else {
            ++length;
            ++i;
        }
    return length;
}

// Rewrites "<<...>>" as "{{...}}" and adds one reset at the end: "<<b>>Total" becomes
// "{{b}}Total{{f=,a=,s=,c=}}". Both marks are two characters long, so places already found stay
// right. A text without "<<" pairs comes back unchanged, even when it has codes in braces.
std::string with_markup(std::string text)
{
    bool has_changed = false;
    for (size_t at = 0; (at = text.find("<<", at)) != text.npos; at += 2) {
        const size_t end = text.find(">>", at);
        if (end == text.npos) break;
        text.replace(end, 2, "}}");
        text.replace(at, 2, "{{");
        has_changed = true;
    }
    return has_changed ? text + "{{f=,a=,s=,c=}}" : text;
}

// 1250 is 12.5; with two decimals always: 12.50
std::string hundredths(i32 value, bool short_form)
{
    char text[32];
    // The sign is written apart because -50 / 100 is 0 and would lose it; -50 becomes "-0.50".
    std::snprintf(text, sizeof text, "%s%d.%02d", value < 0 ? "-" : "", std::abs(value) / 100, std::abs(value) % 100);
    std::string number = text;
    if (!short_form) return number;
    while (number.back() == '0') number.pop_back();
    // The period stops the loop above, so 10000 goes from "100.00" to "100." and then to "100",
    // keeping the zeros of the whole number.
    if (number.back() == '.') number.pop_back();
    return number;
}

Rule rule_in(const std::string& mask)
{
    // Case and spaces do not matter: "Double Line (40)" is a double rule of length 40. A missing
    // or zero length becomes 1, and a mask that names no rule gives an empty Rule.
    std::string text = capitals(mask);
    text.erase(std::remove(text.begin(), text.end(), ' '), text.end());
    for (const char* word : {"DOUBLELINE(", "SINGLELINE(", "LINE("})
        if (text.starts_with(word))
            return {u32(std::clamp(std::atoi(text.c_str() + std::strlen(word)), 1, 4000)), *word == 'D'};
    return {};
}

std::string rule_codes(const Rule& rule, const std::string& place)
{
    const auto line = [&](const char* height) {
        return "{{" + place + ",y" + height + ",hl" + std::to_string(rule.length) + ",.05}}";
    };
    // A double rule is two lines at .4 and .6, on either side of the .5 where a single one stands.
    return rule.is_double ? line(".4") + line(".6") : line(".5");
}

char justification(const Lines& lines, u16 prompt, size_t line)
{
    // Only the first letter counts, in either case, and whatever is not C or R, an empty entry
    // included, means left.
    const std::string& text = lines.at(prompt, line);
    const char letter = text.empty() ? 'L' : char(std::toupper(uchar(text[0])));
    return letter == 'C' || letter == 'R' ? letter : 'L';
}

std::string position_code(char justify, i32 column, const std::string& mask)
{
    // Only the visible length counts, since codes take no room. For column 10 and a mask of 5
    // characters, left gives x9, right gives r12 (5 + 10 - 3) and centred gives 1050 hundredths
    // (1000 - 200 + 250).
    const i32 length = i32(visible_length(mask));
    if (justify == 'C') return "{{cn" + hundredths(column * 100 - 200 + length * 50) + "}}";
    if (justify == 'R') return "{{r" + std::to_string(std::max(length + column - 3, 0)) + "}}";
    return "{{x" + std::to_string(column - 1) + "}}";
}

static void measure_header(const Definition& report, Layout& layout)
{
    u32 largest = 0;
    bool has_title_bar = false;
    for (size_t line = 1; line <= std::max(report.count(rgp_header_mask), report.count(rgp_header_data)); ++line) {
        const std::string &row_text = report.at(rgp_header_row, line), &column = report.at(rgp_header_col, line);
        if (row_text.empty()) continue;
        const u32 row = u32(std::clamp(number_in(row_text), 1, 500));
        if (begins(report.at(rgp_header_data, line), "TITLE BAR") ||
            begins(report.at(rgp_header_mask, line), "TITLE BAR")) {
            has_title_bar = true;
            layout.title_row = row;
            // Keeps the title bar within 512 columns: with a max_width of 79 it may start at
            // column 434 at the latest, and 434 + 79 - 1 is 512. From a width of 512 on it starts
            // at column 1.
            const u32 most = layout.max_width < 512 ? 513 - layout.max_width : 1;
            layout.title_col = std::clamp(u32(std::max(number_in(column), 1)), 1u, most);
            // The title bar is no header item, and its row does not count towards the largest one.
            continue;
        }
        largest = std::max(largest, row);
        const char letter = column.empty() ? 'L' : char(std::toupper(uchar(column[0])));
        const u32 number = u32(std::clamp(number_in(column), 0, 4900));
        // A column with a number above zero is kept as 'A' at that place. Otherwise the letter
        // decides, and the column is only a 1 to sort by.
        if (number)
            layout.header_items.push_back({row, number, 'A', line});
        else
            layout.header_items.push_back({row, 1, letter == 'C' || letter == 'R' ? letter : 'L', line});
    }
    // Items end up in printing order, by row and then by column; equal ones keep their order on
    // the form.
    std::stable_sort(layout.header_items.begin(), layout.header_items.end(),
                     [](const HeaderItem& a, const HeaderItem& b) {
                         return std::tie(a.row, a.col, a.justify) < std::tie(b.row, b.col, b.justify);
                     });
    // Without a title bar the titles follow the last header row, or start in row 1 when there is
    // no header. A bar above other header rows does not pull the body up: title row 3 and largest
    // row 6 give first body row 7.
    if (!has_title_bar) layout.title_row = largest + 1;
    layout.first_body_row = std::max(layout.title_row, largest + 1);
}

std::string item_mask(const std::string& mask, bool is_hot, u32 width)
{
    std::string piece = mask == quantity_mask ? "~" : mask, limit;  // never cut
    for (const MaskField& field : fields_of(piece))
        if (field.kind == '/' || field.kind == '~') {
            // A slash field brings its own width as the limit, a "~" takes the width passed in,
            // and 0 means no limit. "/-----/" is 7 wide and becomes "{{l6}}~".
            const size_t room = field.kind == '/' ? field.width() : width;
            if (room) limit = "{{l" + std::to_string(std::max<size_t>(room, 2) - 1) + "}}";
            piece.replace(field.from, field.width(), "~");
            // The other fields still hold places of the mask before the replacement, so only the
            // first fitting one is changed.
            break;
        }
    return with_markup(is_hot ? hot_mask(limit, piece) : limit + piece);
}

// How much of a text of any length is printed, 0 = all. What ends at its column never runs over the edge.
static u32 room_of(char justify, const Layout& layout) { return justify == 'L' ? layout.max_width : 0; }

// Columns of the page up to the next one: so long may a text be whose mask nobody has changed. It never runs into that.
// 0 = its mask says how long it is.
static u32 room_of_text(const Lines& lines, u16 side, u16 mask, u16 place, u16 row, size_t line, i32 edge)
{
    if (justification(lines, side, line) != 'L' || lines.at(mask, line) != usual_mask(true)) return 0;
    const i32 column = number_in(lines.at(place, line));
    i32 next = 0;
    // Looks for the nearest column to the right, in any order of lines. With a row prompt only
    // items on the same row count; the body passes 0 because its columns share one row.
    for (size_t other = 1; other <= lines.count(place); ++other)
        if (const i32 at = number_in(lines.at(place, other));
            at > column && (!row || number_in(lines.at(row, other)) == number_in(lines.at(row, line))))
            next = next ? std::min(next, at) : at;
    if (!next && edge < column + 3) return 0;  // it stands beyond the page, and is read on the screen
    // item_mask takes one off this room, which leaves a gap: from column 10 to a next one at 31
    // the room is 21, the limit 20, and column 30 stays free.
    return u32(std::max((next ? next : edge) - column, 3));
}

static u32 room_of_text(const Definition& report, size_t line)
{
    // The 2 lets a text reach the page's last column: on a page of 80 a text at column 70 has room
    // 82 - 70 = 12, so its limit is 11 and it ends at 80.
    return room_of_text(report, rgp_data_justification, rgp_body_mask, rgp_body_column, 0, line,
                        number_in(report.at(rgp_page_width)) + 2);
}

std::string subtotal_mask(const Definition& report, const Lines& items, size_t line, bool is_hot, const Layout& layout)
{
    // Other items on the same row of the subtotal set the room. Without such a room the item's own
    // mask is used, cut at max_width only when it stands at the left.
    const u32 room = room_of_text(items, rgp_sub_justify, rgp_sub_mask, rgp_sub_col, rgp_sub_row, line,
                                  number_in(report.at(rgp_page_width)) + 2);
    return room ? item_mask("~", is_hot, room)
                : item_mask(items.at(rgp_sub_mask, line), is_hot,
                            room_of(justification(items, rgp_sub_justify, line), layout));
}

std::string printed_mask(const Definition& report, size_t line)
{
    const u32 room = room_of_text(report, line);
    // The blanks and two quotes together are room - 1 long, the same as the limit in item_mask:
    // room 21 gives 18 blanks and 20 characters. A room is at least 3 when it is not 0, so the
    // subtraction cannot go below zero.
    return room ? "`" + std::string(room - 3, ' ') + "`" : report.at(rgp_body_mask, line);
}

// Each column says itself where it stands, so that a long value never moves the next one.
static void measure_body(const Definition& report, Layout& layout)
{
    const size_t lines =
        std::max({report.count(rgp_body_mask), report.count(rgp_body_title), report.count(rgp_body_data)});
    // One piece for each line of the form; skipped lines keep an empty one, so line - 1 stays the
    // right index.
    layout.pieces.resize(lines);
    for (size_t line = 1; line <= lines; ++line) {
        const i32 column = number_in(report.at(rgp_body_column, line));
        // Without a usable column neither the value nor its title is printed.
        if (column < 1 || column > 4900) continue;
        const std::string& mask = report.at(rgp_body_mask, line);
        const bool is_hot = report.is_yes(rgp_body_hot_spot, line);
        const char side = justification(report, rgp_data_justification, line);
        const u32 room = room_of_text(report, line);
        const std::string data = position_code(side, column, mask) +
                                 (room ? item_mask("~", is_hot, room) : item_mask(mask, is_hot, room_of(side, layout)));
        // A line without a mask prints no value, but its title is still set below.
        layout.pieces[line - 1] = mask.empty() ? "" : data;
        layout.detail += layout.pieces[line - 1];

        std::string title = report.at(rgp_body_title, line);
        for (std::string& text : layout.titles) {
            // Each backslash starts the next title row: "Invoice\Date" puts "Invoice" in the first
            // and "Date" in the second. An empty part still uses up its row, and parts beyond the
            // rows of layout.titles are dropped.
            const size_t end = std::min(title.find('\\'), title.size());
            const std::string part = title.substr(0, end);
            title.erase(0, end + 1);
            if (trimmed(part).empty()) continue;
            const char justify = justification(report, rgp_title_justification, line);
            // A title stands over the values: their width counts when it ends or is centred with them.
            const std::string& measured = mask.empty() ? part : mask;
            text += position_code(justify, column, justify == 'L' ? part : measured) +
                    with_markup(with_braces(trimmed(part)));
        }
    }
    // Adds a row for each title row that has text: title row 5 and two such rows give 7. The
    // larger value wins, so header rows further down still push the body below them.
    u32 behind = layout.title_row;
    for (const std::string& text : layout.titles) behind += !text.empty();
    layout.first_body_row = std::max(layout.first_body_row, behind);
}

Layout layout_of(const Definition& report)
{
    Layout layout;
    // One less than the page width, so 80 gives 79. The clamp comes before the cast, or an empty
    // width would turn -1 into a huge number.
    layout.max_width = u32(std::clamp(number_in(report.at(rgp_page_width)) - 1, 0, 4000));
    measure_header(report, layout);
    measure_body(report, layout);
    return layout;
}
