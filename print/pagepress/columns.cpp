// Values on their way into a file: in columns of characters, as cells between marks, or in the columns of a table.
#include "internal.h"
#include "plain_text.h"

namespace
{

using std::string, std::string_view;

enum : uchar { HEADER = 0x1, LEFT = 0x2, RIGHT = 0x4, CENTRE = 0x8, NUMBER = 0x20, ALIGNMENT = LEFT | RIGHT | CENTRE };

i32 number(string_view text) { return sbtol(string(text).c_str()); }
i32 hundredths(string_view text) { return i32(sbtof(string(text).c_str()) * 100); }

std::vector<string> elements_of(string_view group)
{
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
    size_t of(size_t blanks) const { return size_t(std::max(column + i32(blanks), 0)); }
};

void move(Report& p, string_view group, string_view behind, Place& place)
{
    const run_static& r = p.r;
    const bool units = p.env.pg_flags & (PG_INCHES | PG_MILLIMETRES);
    const i32 scale = std::max(r.dev_font_size / 12, 1);
    const i32 length = i32(behind.size());
    for (const string& e : elements_of(group)) {
        const auto value = [&](size_t letters) { return number(string_view(e).substr(letters)); };
        const auto across = [&](size_t letters) {
            return units ? hundredths(string_view(e).substr(letters)) * r.cpi / 100 : value(letters) * scale;
        };
        if (e.empty()) continue;
        if (is_digit(e[0]) || strchr("XCDRH", e[0])) place.joint = Joint::own_place;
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

void put(Report& p, const Place& place, string text)
{
    const run_static& r = p.r;
    if (place.line < 0 || place.line >= r.pg_lines) return;
    if (place.most && text.size() > place.most && !r.to_csv) text.resize(place.most);  // values have no width
    const size_t first = std::min(text.find_first_not_of(' '), text.size());           // blanks cover no neighbour
    text.erase(0, first);
    if (text.empty()) return;
    auto* line = reinterpret_cast<char*>(r.pg_buf + 1 + place.line * r.pg_width);
    const string_view there(line, r.pg_width);
    size_t at = place.of(first);
    const bool is_record = p.env.pg_flags & (PG_KEEP_BLANKS | PG_PLAIN) || text.starts_with("^^^^");
    const bool is_marked = !r.col_mode && (r.to_csv || !is_record);
    if (is_marked) text = with_marks({i32(at), r.to_csv ? trimmed(text) : text, place.joint});  // masks fill up
    const bool is_free =
        !is_marked && at < there.size() && there.substr(at, text.size()).find_first_not_of(' ') == there.npos;
    if (!is_free) at = there.find_last_not_of(' ') + 1;
    if (at + text.size() > there.size()) {
        const size_t room = there.size() - std::min(at, there.size());
        text.resize(room);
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

Cell describe(string_view group, string_view text, i32 before)
{
    Cell cell{before, u32(std::min<size_t>(text.size(), 10)), LEFT};
    bool placed = false;
    for (const string& e : elements_of(group)) {
        const auto take = [&](size_t letters, uchar kind) {
            if (placed) return;
            placed = true;
            cell.position = number(string_view(e).substr(letters));
            cell.kind = kind;
        };
        if (e.empty()) continue;
        if (is_digit(e[0]))
            take(0, LEFT);
        else if (e[0] == 'X' && has_number(e, 1))
            take(1, LEFT);
        else if ((e[0] == 'R' || e[0] == 'D') && has_number(e, 1))
            take(1, text.find('.') != text.npos ? RIGHT | NUMBER : RIGHT);
        else if (e.starts_with("CN"))
            take(2, CENTRE);
        else if (e[0] == 'L' && has_number(e, 1))
            cell.width = u32(std::clamp(number(string_view(e).substr(1)), 0, 20));
    }
    return cell;
}

// The column of the table that this cell belongs to; 101 = there are too many.
u32 column_of(run_static& r, Cell cell, bool is_empty)
{
    if (r.in_section && cell.kind & LEFT) cell.kind |= HEADER;
    const i32 wanted = cell.position + 1;
    for (u32 c = 1; c <= 100; ++c) {
        if (!r.col_pos[c]) {
            r.col_pos[c] = u16(std::max(wanted, 1));
            r.col_width[c] = u16(cell.width);
            if (!r.col_kind[c]) r.col_kind[c] = cell.kind;
            return c;
        }
        if (std::abs(r.col_pos[c] - wanted) > 1 || ((r.col_kind[c] ^ cell.kind) & ALIGNMENT)) continue;
        if (!r.in_section && (!is_empty || !r.col_kind[c])) r.col_kind[c] = cell.kind;
        if (!r.col_frozen) r.col_width[c] = u16(std::max<u32>(r.col_width[c], cell.width));
        return c;
    }
    return 101;
}

string with_column_marks(Report& p, string text)
{
    run_static& r = p.r;
    if (!text.starts_with('{')) text = "{{x" + std::to_string(p.env.margin + p.env.col) + "}}" + text;
    i32 before = 0;
    for (size_t open = text.find("{{"); open != text.npos; open = text.find("{{", open)) {
        const size_t close = text.find("}}", open);
        if (close == text.npos) break;
        const string_view behind = string_view(text).substr(close + 2);
        const string_view shown = behind.substr(0, behind.find("{{"));
        const Cell cell = describe(string_view(text).substr(open + 2, close - open - 2), shown, before);
        before = cell.position;
        string mark = "[[x]]";
        mark[2] = char(column_of(r, cell, shown.find_first_not_of(' ') == shown.npos));
        if (std::exchange(r.page_mark_due, u16(0))) mark[3] = 'P';
        text.replace(open, close + 2 - open, mark);
        open += mark.size();
    }
    return text;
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
            if (is_brace) out.pop_back();
            out += !is_brace ? text[i] : text[i] == '{' ? typed_open : typed_close;
        } else if (text.substr(i, 2) == "{{" && text.find("}}", i) != text.npos) {
            const size_t close = text.find("}}", i);
            string kept;
            bool numbers_of_drawing = false;
            for (const string& e : elements_of(text.substr(i + 2, close - i - 2))) {
                if (e.empty() || (numbers_of_drawing && is_digit(e[0]))) continue;
                numbers_of_drawing = is_drawing(e) && e != "X0";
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
    text = without_drawing(text);
    r.dev_font_size = std::max<u16>(env.pg_font_size, 12);
    Place place{env.margin + env.col, env.line};
    if (r.col_mode) return put(p, place, with_column_marks(p, std::move(text)));
    string_view rest = text;
    while (!rest.empty()) {
        if (rest.starts_with("{{")) {
            const size_t close = std::min(rest.find("}}"), rest.size() - 2);
            const string_view group = rest.substr(2, close - 2);
            rest.remove_prefix(close + 2);
            place.most = 0;
            move(p, group, rest.substr(0, rest.find("{{")), place);
            continue;
        }
        const string_view segment = rest.substr(0, rest.find("{{"));
        put(p, place, string(segment));
        place.column += i32(segment.size());
        place.joint = Joint::goes_on;
        rest.remove_prefix(segment.size());
    }
}

// Pages that were written for paper have no marks: each text with a place of its own is a cell.
string as_cells(Report& p, string line)
{
    const run_static& r = p.r;
    const bool marked = r.to_csv ? has_marks(line) : line.find("[[") != line.npos;
    if (marked || line.empty()) return line;
    if (!line.starts_with("{{")) line = "{{0}}" + line;
    line = without_drawing(line);
    for (size_t at = line.find("}}{{"); at != line.npos; at = line.find("}}{{")) {  // the last place counts
        const size_t open = line.rfind("{{", at) + 2, end = line.find("}}", at + 4);
        if (end == line.npos) break;
        const string before = line.substr(open, at - open), behind = line.substr(at + 4, end - at - 4);
        line.replace(open, end - open, r.to_csv ? before + "," + behind : behind + "," + before);
    }
    if (!r.to_csv) return with_column_marks(p, line);
    string cells;
    string_view rest = line;
    Place place{0, 0};
    while (!rest.empty()) {
        if (const size_t close = rest.find("}}"); rest.starts_with("{{") && close != rest.npos) {
            const string_view group = rest.substr(2, close - 2);
            rest.remove_prefix(close + 2);
            move(p, group, rest.substr(0, rest.find("{{")), place);
        }
        const string_view text = rest.substr(0, std::max<size_t>(rest.find("{{"), 1));
        if (const size_t first = text.find_first_not_of(' '); first != text.npos)
            cells += with_marks({i32(place.of(first)), trimmed(text)});
        rest.remove_prefix(text.size());
    }
    return cells;
}
