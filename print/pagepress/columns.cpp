// Values on their way into a file: in columns of characters, as cells between marks, or in the columns of a table.
#include "internal.h"
#include "plain_text.h"

namespace
{

using std::string, std::string_view;

// Turns texts with codes in double braces into lines that a file can hold. place_in_file strips
// the codes of drawing, each_text follows the others from place to place, and put writes the texts
// into the page buffer, bare or between marks. as_cells makes cells of a line that has no marks,
// and in col_mode in_columns puts the number of a table column before them. Those numbers come
// from col_pos and col_kind, which column_of extends until col_frozen is columns_known, so
// learn_columns has to see a page before that.
enum : uchar { HEADER = 0x1, LEFT = 0x2, RIGHT = 0x4, CENTRE = 0x8, NUMBER = 0x20, ALIGNMENT = LEFT | RIGHT | CENTRE };

i32 number(string_view text) { return sbtol(string(text).c_str()); }
i32 hundredths(string_view text) { return i32(sbtof(string(text).c_str()) * 100); }

std::vector<string> elements_of(string_view group)
{
    // The list begins with one empty element, so an empty group gives one too, which callers skip.
    // Case, blanks and equals signs don't matter: "x = 10, r5" gives X10 and R5.
    std::vector<string> list(1);
    for (const char c : capitals(group)) {
        if (c == ',')
            list.emplace_back();
        else if (c != ' ' && c != '=')
            list.back() += c;
    }
    return list;
}

bool is_digit(char c) { return (c >= '0' && c <= '9') || c == '-' || c == '.'; }
bool has_number(const string& element, size_t letters)
{
    return element.size() > letters && is_digit(element[letters]);
}

// ---- a file of text

struct Place {
    i32 column, line;  // a text that ends at the right may begin in front of its line, with blanks
    size_t most = 0;   // characters of the text that follows, 0 = all
    Joint joint = Joint::item;
    Edge edge = Edge::left;
    // Blanks in front of the text make up for a negative column: -3 with five blanks is column 2.
    // What would still lie left of the line is moved to 0.
    size_t of(size_t blanks) const { return size_t(std::max(column + i32(blanks), 0)); }
};

void move(Report& p, string_view group, string_view behind, Place& place)
{
    const run_static& r = p.r;
    // With either flag, numbers may have fractions and are multiplied by cpi: 2.5 with cpi 10 is
    // column 25. Otherwise they count characters, which a larger font stretches: at font size 24
    // the scale is 2, and 10 becomes 20.
    const bool units = p.env.pg_flags & (PG_INCHES | PG_MILLIMETRES);
    const i32 scale = std::max(r.dev_font_size / 12, 1);
    const i32 length = i32(behind.size());
    for (const string& e : elements_of(group)) {
        const auto value = [&](size_t letters) { return number(string_view(e).substr(letters)); };
        const auto across = [&](size_t letters) {
            return units ? hundredths(string_view(e).substr(letters)) * r.cpi / 100 : value(letters) * scale;
        };
        if (e.empty()) continue;
        if (is_digit(e[0]) || strchr("XCDRH", e[0])) {
            place.joint = Joint::own_place;
            place.edge = e[0] == 'C' ? Edge::middle : e[0] == 'D' || e[0] == 'R' ? Edge::right : Edge::left;
        }
        // The text that follows decides where aligned ones begin. At scale 1 and for 12.50, CN40
        // gives 40 - 5 / 2 = 38, D40 gives 38 so that the point stands at 40, and R40 gives 36 so
        // that the last digit does. With D, a number without a point ends just before that column.
        if (is_digit(e[0]))
            place.column = across(0);
        else if (e[0] == 'X' && has_number(e, 1))
            place.column = across(1);
        else if (e.starts_with("CN"))
            place.column = std::max(std::max(value(2), 0) * scale - length / 2, 0);
        else if (e[0] == 'D' && has_number(e, 1))
            place.column = value(1) * scale - i32(std::min(behind.find('.'), behind.size()));
        else if (e[0] == 'R' && has_number(e, 1))
            place.column = value(1) * scale - length + 1;
        else if (e.starts_with("HL"))
            place.column += value(2);
        else if (e[0] == 'H' && has_number(e, 1))
            place.column += value(1) * scale;
        else if (e[0] == 'L' && has_number(e, 1))
            place.most = size_t(std::max(units ? across(1) * 5 / 4 : value(1) * scale, 0));
        else if (e[0] == 'V' && has_number(e, 1))
            place.line += value(1);
        else if (e[0] == 'Y' && has_number(e, 1))
            place.line = units ? hundredths(string_view(e).substr(1)) * r.lpi / 100 : value(1);
    }
}

// Each text, and where it goes.
void each_text(Report& p, string_view rest, Place place, const auto& take)
{
    const auto shown_behind = [](string_view text) {  // more codes may stand in front of it
        while (text.starts_with("{{") && text.find("}}") != text.npos) text.remove_prefix(text.find("}}") + 2);
        return text.substr(0, text.find("{{"));
    };
    while (!rest.empty()) {
        if (rest.starts_with("{{")) {
            const size_t close = std::min(rest.find("}}"), rest.size() - 2);
            const string_view group = rest.substr(2, close - 2);
            rest.remove_prefix(close + 2);
            place.most = 0;
            move(p, group, shown_behind(rest), place);
            continue;
        }
        const string_view segment = rest.substr(0, rest.find("{{"));
        take(place, segment);
        place.column += i32(segment.size());
        place.joint = Joint::goes_on;
        place.edge = Edge::left;
        rest.remove_prefix(segment.size());
    }
}

bool has_cells(const run_static& r) { return r.to_csv || r.col_mode; }

// Blanks in front of it cover no neighbour, and masks fill up what they don't need.
Text cell_at(run_static& r, const Place& place, string_view text)
{
    const size_t first = std::min(text.find_first_not_of(' '), text.size());
    const string_view shown = text.substr(first, (has_cells(r) ? text.find_last_not_of(' ') + 1 : text.size()) - first);
    // Blanks cut off behind a right-aligned text go in front of it, so that it still ends in the
    // same column: "  12 " from column 5 becomes 12 at 8 and 9.
    const size_t behind = place.edge == Edge::right ? text.size() - first - shown.size() : 0;
    // The least width is that of the code L, up to 20, or else the length of the text with its
    // blanks, up to 10. In col_mode the first cell that isn't empty takes the mark of a new page
    // and clears it.
    return {i32(place.of(first + behind)),
            shown,
            place.joint,
            place.edge,
            uchar(place.most ? std::min<size_t>(place.most, 20) : std::min<size_t>(text.size(), 10)),
            r.in_section && !r.in_footer,
            r.col_mode && !shown.empty() && std::exchange(r.page_mark_due, u16(0))};
}

void put(Report& p, const Place& place, string_view segment)
{
    run_static& r = p.r;
    if (place.line < 0 || place.line >= r.pg_lines) return;
    if (place.most && !has_cells(r)) segment = segment.substr(0, place.most);  // values have no width
    const Text cell = cell_at(r, place, segment);
    if (cell.text.empty()) return;
    auto* line = reinterpret_cast<char*>(r.pg_buf + 1 + place.line * r.pg_width);
    const string_view there(line, r.pg_width);
    size_t at = size_t(cell.column);
    const bool is_record = p.env.pg_flags & (PG_KEEP_BLANKS | PG_PLAIN) || cell.text.starts_with("^^^^");
    const bool is_marked = has_cells(r) || !is_record;
    string text = is_marked ? with_marks(cell) : string(cell.text);
    // Bare text goes to its own column if nothing but blanks stands there. Otherwise, and for
    // marked cells, it is appended behind the last character, since marks carry the column with
    // them. On an empty line npos + 1 is 0.
    const bool is_free =
        !is_marked && at < there.size() && there.substr(at, text.size()).find_first_not_of(' ') == there.npos;
    if (!is_free) at = there.find_last_not_of(' ') + 1;
    if (at + text.size() > there.size()) {
        const size_t room = there.size() - std::min(at, there.size());
        text.resize(room);
        // The last character gives way to the end mark, so that the cell is still closed: room 20
        // leaves six characters of head, 13 of text and the mark.
        if (is_marked && room) text.back() = char(cell_end);
        if (!std::exchange(p.r.too_long_said, u16(1))) message(MSGF_TIMED, "Report line too long for page buffer!");
    }
    std::memcpy(line + std::min(at, there.size()), text.data(), text.size());
}

// ---- the columns of a table

struct Cell {
    i32 position = 0;
    u32 width = 0;
    uchar kind = LEFT;
};

Cell cell_of(const Text& text)
{
    const bool is_number = text.edge == Edge::right && text.text.find('.') != text.text.npos;
    const uchar kind = text.edge == Edge::left ? LEFT : text.edge == Edge::right ? RIGHT : CENTRE;
    return {text.place(), text.least_width,
            uchar(kind | (is_number ? NUMBER : 0) | (text.in_heading && kind == LEFT ? HEADER : 0))};
}

// The column of the table that this cell belongs to; 0 = a line further up has none there, 101 = there are too many.
u32 column_of(run_static& r, const Cell& cell, bool in_heading)
{
    // Positions are stored from 1, because 0 in col_pos means that the entry is free and ends the
    // search. Columns are numbered in the order found, not from left to right.
    const i32 wanted = cell.position + 1;
    for (u32 c = 1; c <= 100; ++c) {
        if (!r.col_pos[c]) {
            if (r.col_frozen == columns_known) return 0;
            r.col_pos[c] = u16(std::max(wanted, 1));
            r.col_width[c] = u16(cell.width);
            r.col_kind[c] = cell.kind;
            return c;
        }
        // One character off is the same column if the alignment agrees: with 11 stored, 12 fits
        // and 13 does not.
        if (std::abs(r.col_pos[c] - wanted) > 1 || ((r.col_kind[c] ^ cell.kind) & ALIGNMENT)) continue;
        if (r.col_frozen == columns_known) return c;
        if (!in_heading) r.col_kind[c] = cell.kind;
        r.col_width[c] = u16(std::max<u32>(r.col_width[c], cell.width));
        return c;
    }
    return 101;
}

// An address above a table lies across its columns, and stands in the one in which it begins. 0 = it has one of its own.
u32 column_below(const run_static& r, const Text& text)
{
    u32 best = 0;
    // col_pos counts from 1, so + 2 lets a column begin one character to the right of the text.
    // The rightmost that fits wins, and texts that aren't left-aligned get 0.
    for (u32 c = 1; text.edge == Edge::left && c <= 100 && r.col_pos[c]; ++c)
        if (r.col_kind[c] & LEFT && r.col_pos[c] <= text.place() + 2 && (!best || r.col_pos[c] > r.col_pos[best]))
            best = c;
    return best;
}

// Where nothing stands in this line.
u32 nearest_column(const run_static& r, const std::vector<u32>& taken, i32 place)
{
    u32 best = 101;
    for (u32 c = 1; c <= 100 && r.col_pos[c]; ++c) {
        if (std::find(taken.begin(), taken.end(), c) != taken.end()) continue;
        if (best > 100 || std::abs(r.col_pos[c] - 1 - place) < std::abs(r.col_pos[best] - 1 - place)) best = c;
    }
    return best;
}

string in_columns(run_static& r, string_view line)
{
    const std::vector<Text> texts = texts_in(line);
    std::vector<u32> columns;
    for (const Text& text : texts) {
        const u32 below = texts.size() == 1 ? column_below(r, text) : 0;
        columns.push_back(below ? below : column_of(r, cell_of(text), text.in_heading));
    }
    string out;
    for (size_t i = 0; i < texts.size(); ++i) {
        // By now the other texts have their columns, so this one can't take a column that a later
        // text owns, and what it gets is taken for the next.
        if (!columns[i]) columns[i] = nearest_column(r, columns, texts[i].place());
        const char mark[] = {'[', '[', char(columns[i]), texts[i].begins_sheet ? 'P' : ']', ']'};
        out += string(mark, sizeof mark) + string(texts[i].text);
    }
    return out;
}

// ---- codes that no file can carry

bool is_drawing(const string& e)
{
    return e == "Z" || e == "X0" || e.starts_with("DD") || e.starts_with("DO") || e.starts_with("BX") ||
           e.starts_with("BT") || e.starts_with("HL") || e.starts_with("VL") || e.starts_with("HT") ||
           e.starts_with("VT");
}

string without_drawing(string_view text)
{
    string out;
    for (size_t i = 0; i < text.size(); ++i) {
        if (i && text[i - 1] == '\\') {
            const bool is_brace = text[i] == '{' || text[i] == '}';
            // The backslash was copied in the round before and goes again. The brace becomes
            // typed_open or typed_close, so each_text doesn't take it for a code.
            if (is_brace) out.pop_back();
            out += !is_brace ? text[i] : text[i] == '{' ? typed_open : typed_close;
        } else if (text.substr(i, 2) == "{{" && text.find("}}", i) != text.npos) {
            const size_t close = text.find("}}", i);
            string kept;
            // Bare numbers behind a drawing code belong to it: BX,10,20,R5 keeps R5 alone. X0 is
            // dropped too, but a number behind it stays.
            bool numbers_of_drawing = false;
            for (const string& e : elements_of(text.substr(i + 2, close - i - 2))) {
                if (e.empty() || (numbers_of_drawing && is_digit(e[0]))) continue;
                numbers_of_drawing = is_drawing(e) && e != "X0";
                // Styles go as well; CN begins like one but is a place, so {{B,CN40}} becomes
                // {{CN40}}.
                const bool is_style = strchr("ABCFSW_", e[0]) && !e.starts_with("CN");
                if (!is_drawing(e) && !is_style) kept += (kept.empty() ? "" : ",") + e;
            }
            if (!kept.empty()) out += "{{" + kept + "}}";
            i = close + 1;
        } else if (text[i] != '{' && text[i] != '}') {
            out += text[i];
        }
    }
    return out;
}

}  // namespace

void place_in_file(Report& p, string text)
{
    run_static& r = p.r;
    pg_env& env = p.env;
    // move works out its scale from this, so it is set before the text is followed.
    r.dev_font_size = std::max<u16>(env.pg_font_size, 12);
    each_text(p, without_drawing(text), {env.margin + env.col, env.line},
              [&p](const Place& place, string_view segment) { put(p, place, segment); });
}

// Pages that were written for paper have no marks: each text with a place of its own is a cell.
static string with_cells(Report& p, const string& line)
{
    if (has_marks(line) || line.empty()) return line;
    string cells;
    each_text(p, without_drawing(line), {0, 0}, [&](const Place& place, string_view text) {
        if (const Text cell = cell_at(p.r, place, text); !cell.text.empty()) cells += with_marks(cell);
    });
    return cells;
}

string as_cells(Report& p, const string& line)
{
    return p.r.col_mode ? in_columns(p.r, with_cells(p, line)) : with_cells(p, line);
}

// ---- tables

// Where the columns of a page stand, as its heading has them: in the line with most texts. 0 = it has none. On paper a
// rule stands below it.
static u32 heads_of(const std::vector<string>& lines, size_t heading_of_paper)
{
    std::vector<Text> heads;
    for (size_t i = 0; i < lines.size(); ++i) {
        std::vector<Text> texts = texts_in(lines[i]);
        // Lines above the rule count with all their texts; from the rule on, or throughout when
        // there is none, just texts of a heading do.
        if (i >= heading_of_paper) std::erase_if(texts, [](const Text& text) { return !text.in_heading; });
        if (texts.size() > heads.size()) heads = std::move(texts);
    }
    u32 sum = 0;
    // Place and edge go into the sum, not the words, so a heading that repeats with other words is
    // the same table. Place 10 with an edge value of 2 goes in as 43.
    for (const Text& text : heads) sum = (sum ^ u32(text.place() * 4 + i32(text.edge) + 1)) * 16777619u;
    return sum;
}

// What stands in which column is known after a look at the whole page. A heading with other columns begins a new table.
void learn_columns(Report& p, const std::vector<string>& page)
{
    run_static& r = p.r;
    const auto rule = std::find_if(page.begin(), page.end(), [](const string& line) {
        return !has_marks(line) && (line.find("{{hl") != line.npos || line.find(",hl") != line.npos);
    });
    std::vector<string> lines;
    for (const string& line : page) lines.push_back(with_cells(p, line));
    const u32 heads = heads_of(lines, rule == page.end() ? 0 : size_t(rule - page.begin()));
    // csv_probe is cleared by being read, so one page counts as the first until it is set again.
    const bool is_first = r.to_csv ? std::exchange(r.csv_probe, u16(0)) : r.col_frozen == no_table;
    if (!is_first && (!heads || heads == r.table_heads)) return;
    if (!is_first) begin_table(r);
    r.table_heads = heads;
    if (r.to_csv) return learn_separated(r, lines);
    // The result is thrown away: column_of enters columns and widths as it looks them up, and that
    // is what is wanted here.
    for (const string& line : lines) in_columns(r, line);
}
