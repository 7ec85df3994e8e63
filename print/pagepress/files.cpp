// Lines of a report as a file has them: text in columns of characters, comma-separated values, or the rows of a table
// that spreadsheets and word processors open.
#include "internal.h"
#include "plain_text.h"
#include "utf8.h"
#include <deque>

using std::string, std::string_view;

// Mostly its name was not asked for.
void tell_pdf(const run_static& r) { message(MSGF_TIMED, ("The report is in\n" + found_at(r.out_path)).c_str()); }

// ---- text

static i32 number(string_view text) { return sbtol(string(text).c_str()); }

namespace
{

// Where the next text of a line goes.
struct Cursor {
    i32 column;
    size_t most = string_view::npos;  // characters of the next text
    Edge edge = Edge::left;

    void apply(string_view group, string_view behind)
    {
        most = string_view::npos;
        const i32 length = i32(behind.size());
        while (!group.empty()) {
            const size_t comma = std::min(group.find(','), group.size());
            string e(group.substr(0, comma));
            group.remove_prefix(std::min(comma + 1, group.size()));
            std::erase_if(e, [](char c) { return c == ' ' || c == '='; });
            for (char& c : e) c = char(c >= 'a' && c <= 'z' ? c - 32 : c);
            const string_view text = e;
            const auto is = [&](string_view letters) {
                return text.starts_with(letters) && text.size() > letters.size() &&
                       strchr("-.0123456789", text[letters.size()]);
            };
            if (is("D") || is("R"))
                edge = Edge::right;
            else if (is("") || is("X") || is("CN"))
                edge = is("CN") ? Edge::middle : Edge::left;
            if (is(""))
                column = number(text);
            else if (is("X"))
                column = number(text.substr(1));
            else if (is("CN"))
                column = std::max(number(text.substr(2)) - length / 2, 0);
            else if (is("D"))
                column = number(text.substr(1)) + 1 - i32(behind.find('.') == behind.npos ? 0 : behind.find('.') + 1);
            else if (is("R"))
                column = number(text.substr(1)) + 1 - length;
            else if (is("HL"))
                column += number(text.substr(2));
            else if (is("H"))
                column += number(text.substr(1));
            else if (is("L"))
                most = size_t(std::max(number(text.substr(1)), 0));
        }
    }
};

}  // namespace

// Font, colour and the like, which a file of text has not: "a=0,s=14", "z".
static bool is_style(string_view group)
{
    for (size_t at = 0; at < group.size(); at = std::min(group.find(',', at), group.size() - 1) + 1) {
        at = std::min(group.find_first_not_of(' ', at), group.size() - 1);
        const char letter = char(group[at] & ~0x20);
        if (!strchr("ABCFSWZ", letter) || (letter == 'C' && at + 1 < group.size() && (group[at + 1] & ~0x20) == 'N'))
            return false;
    }
    return !group.empty();
}

// What stands behind such codes.
static string_view without_styles(string_view text)
{
    for (size_t close; text.starts_with("{{") && (close = text.find("}}")) != text.npos;) {
        if (!is_style(text.substr(2, close - 2))) break;
        text.remove_prefix(close + 2);
    }
    return text;
}

// Lines of a report that was made for paper say where their texts stand.
string text_line(const Report& p, string line)
{
    if (has_marks(line)) return laid_out(texts_in(line));
    if (line.find('{') == line.npos) return line;
    const run_static& r = p.r;
    const size_t width = r.pg_width + 198u;
    std::deque<string> kept;
    std::vector<Text> texts;
    Joint joint = Joint::item;
    Cursor at{r.text_col};
    string_view rest = line;
    const auto write = [&](string_view text) {
        text = text.substr(0, at.most);
        if (at.most != text.npos) at.most -= text.size();
        const size_t first = std::min(text.find_first_not_of(' '), text.size());  // blanks cover no neighbour
        const i64 place = i64(r.text_indent) + at.column + 1 + i64(first);
        at.column += i32(text.size());
        text = text.substr(first, text.find_last_not_of(' ') + 1 - first);
        if (place < 0 || u64(place) >= width) return;
        texts.push_back({i32(place), kept.emplace_back(text), std::exchange(joint, Joint::goes_on),
                         std::exchange(at.edge, Edge::left)});
    };
    const auto plain_until_code = [](string_view text) {  // without single braces; those behind a backslash are text
        string plain;
        size_t i = 0;
        for (; i < text.size() && (text.substr(i, 2) != "{{" || text.find("}}", i) == text.npos); ++i) {
            const bool escaped = text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == '{' || text[i + 1] == '}');
            if (escaped)
                plain += text[++i];
            else if (text[i] != '{' && text[i] != '}')
                plain += text[i];
        }
        return std::pair(plain, i);
    };
    while (!(rest = without_styles(rest)).empty()) {
        if (rest.starts_with("{{") && rest.find("}}") != rest.npos) {
            const size_t close = rest.find("}}");
            const string_view group = rest.substr(2, close - 2);
            rest = without_styles(rest.substr(close + 2));
            if (!srhsn(string(group.substr(0, 2)).c_str(), "dd")) {
                at.apply(group, plain_until_code(rest).first);
                joint = Joint::own_place;
            }
            continue;
        }
        const auto [text, used] = plain_until_code(rest);
        write(text);
        rest.remove_prefix(used);
    }
    std::ranges::stable_sort(texts, {}, &Text::place);
    string made = laid_out(texts);
    made.resize(r.page_flags & PG_KEEP_BLANKS ? width : std::min(made.find_last_not_of(' ') + 1, width), ' ');
    return made;
}

// ---- tables

namespace
{

enum : uchar { HEADER = 0x1, LEFT = 0x2, RIGHT = 0x4, CENTRE = 0x8, RESERVED = 0x10, NUMBER = 0x20, MERGED = 0x40 };

struct Column {
    i32 start, width;
    uchar kind;
    u32 number;
    i32 shown = 0, least = 0;
};

// Room for every column, from left to right, so that no text runs into its neighbour's.
class Layout
{
public:
    explicit Layout(Report& p) : p_(p)
    {
        run_static& r = p.r;
        for (u32 c = 1; c <= 100 && r.col_pos[c]; ++c)
            columns_.push_back({r.col_pos[c], r.col_width[c], r.col_kind[c], c});
        for (Column& c : columns_) first_place(c), c.least = c.kind & RIGHT ? c.width : 1;
        for (Column& c : columns_) keep_behind(c);
        std::stable_sort(columns_.begin(), columns_.end(),
                         [](const Column& a, const Column& b) { return a.start < b.start; });
        for (int pass = 0; pass < 6; ++pass) {
            reserve();
            widths();
            make_room();
            const auto is_open = [](const Column& c) { return !c.width || !(c.kind & (LEFT | RESERVED)); };
            if (std::none_of(columns_.begin(), columns_.end(), is_open)) break;
        }
        for (u32 place = 1; place <= columns_.size(); ++place) {
            const Column& c = columns_[place - 1];
            r.col_width[place] = c.kind & MERGED ? u16(0) : u16(std::clamp(c.shown, c.least, 1000));
            r.col_start[c.number] = u16(std::max(c.start, 1));
            r.col_kind[c.number] = c.kind;
            r.col_rank[c.number] = uchar(place);
        }
    }

private:
    void first_place(Column& c)
    {
        if (c.kind & RIGHT) {
            if (!c.width) c.width = 10;
            c.start -= c.width - 1;
        } else if ((c.kind & CENTRE) && (c.kind & HEADER) && !c.width && c.start == p_.env.mid_col + 1) {
            c.width = 40;
            c.start -= 20;
            c.kind |= RESERVED;
        }
    }

    // Long amounts reach below the heading before theirs.
    void keep_behind(Column& c) const
    {
        const run_static& r = p_.r;
        for (u32 other = 1; c.kind & RIGHT && other <= 100 && r.col_pos[other]; ++other)
            if (r.col_kind[other] & RIGHT && r.col_pos[other] < r.col_pos[c.number])
                c.start = std::max<i32>(c.start, r.col_pos[other] + 1);
    }

    i32 distance(size_t i) const  // to the next column that begins further right
    {
        for (size_t next = i + 1; next < columns_.size() && next <= i + 2; ++next)
            if (const i32 room = columns_[next].start - columns_[i].start; room > 0) return room;
        return columns_[i].width;
    }

    void reserve()
    {
        for (size_t i = 0; i < columns_.size(); ++i) {
            Column& c = columns_[i];
            if (c.kind & (LEFT | RESERVED)) continue;
            if (!i) {
                c.start = 1;
                c.kind |= RESERVED;
                continue;
            }
            const Column& left = columns_[i - 1];
            if (!(left.kind & (LEFT | RESERVED))) continue;
            if (c.kind & HEADER) {
                c.start = left.start;
                c.kind |= MERGED | RESERVED;
            }
            if (!left.width) continue;
            c.kind |= RESERVED;
            if (!c.width) c.width = 10;
        }
    }

    void widths()
    {
        for (size_t i = 0; i < columns_.size(); ++i) {
            Column& c = columns_[i];
            c.shown = distance(i);
            if (c.width) {
                c.width = std::max(c.width, c.shown);
            } else if (c.kind & LEFT) {
                const bool before_right =
                    i + 1 < columns_.size() && (columns_[i + 1].kind & RIGHT) && !(columns_[i + 1].kind & RESERVED);
                const i32 kept = before_right ? (columns_[i + 1].width ? columns_[i + 1].width : 10) : 0;
                c.width = std::max(c.shown - kept, 0);
            } else if ((c.kind & RIGHT) && !(c.kind & RESERVED)) {
                c.width = 10;
                c.start -= 10;
                c.kind |= RESERVED;
            }
        }
    }

    void make_room()
    {
        for (size_t i = 0; i < columns_.size(); ++i) {
            const Column& c = columns_[i];
            const bool is_figure = (c.kind & RIGHT) && (c.kind & NUMBER);
            if ((!is_figure && !(c.kind & CENTRE)) || (c.kind & MERGED)) continue;
            i32 overlap = 0;
            if (is_figure && i)
                overlap = columns_[i - 1].width + columns_[i - 1].start - c.start;
            else if (i + 1 < columns_.size())
                overlap = c.width + c.start - columns_[i + 1].start;
            if (overlap <= 0 || overlap > 200) continue;
            columns_[i].shown += overlap;
            for (size_t later = i + 1; later < columns_.size(); ++later) columns_[later].start += overlap;
        }
    }

    Report& p_;
    std::vector<Column> columns_;
};

string html_text(string_view text)
{
    string out;
    for (const char c : text) out += c == '&' ? "&amp;" : c == '<' ? "&lt;" : c == '>' ? "&gt;" : string(1, c);
    return out;
}

string font_style(const Report& p, const char* indent)
{
    return html_text(p.env.pg_font) + ";\r" + indent + "font-size:" + std::to_string(p.env.pg_font_size) + ".0pt;\r";
}

string file_head(const Report& p)
{
    const run_static& r = p.r;
    string head =
        "<html xmlns:o=\"urn:schemas-microsoft-com:office:office\"\r"
        "xmlns:x=\"urn:schemas-microsoft-com:office:excel\">\r<head>\r"
        "<meta http-equiv=Content-Type content=\"text/html; charset=utf-8\">\r<style>\r<!--table\r"
        "\t{mso-displayed-decimal-separator:\"\\.\";\r\tmso-displayed-thousand-separator:\"\\,\";}\r"
        "@page\r\t{margin:1.0in .75in 1.0in .75in;\r\tmso-header-margin:.5in;\r\tmso-footer-margin:.5in;}\r"
        "tr\r\t{mso-height-source:auto;}\rcol\r\t{mso-width-source:auto;}\rbr\r\t{mso-data-placement:same-cell;}\r"
        ".pagebreak\r\t{page-break-before:always;}\r.style0\r\t{white-space:nowrap;\r\tfont-family:";
    head += font_style(p, "\t") +
            "\tmso-style-name:Normal;}\rtd\r\t{mso-style-parent:style0;\r\twhite-space:nowrap;\r\tfont-family:";
    head += font_style(p, "\t") + "\tvertical-align:bottom;}\r";
    constexpr std::pair<const char*, const char*> classes[] = {
        {"left-just-num", "text-align:left"},
        {"left-just-text", "text-align:left"},
        {"right-just-num", "mso-number-format:Fixed;\r\ttext-align:right"},
        {"right-just-text", "text-align:right"},
        {"center-just-text", "text-align:center"},
    };
    for (const auto& [name, style] : classes)
        head += string(".") + name + "\r\t{mso-style-parent:style0;\r\t" + style + ";}\r";
    head +=
        "-->\r</style>\r<!--[if gte mso 9]><xml>\r <x:ExcelWorkbook>\r  <x:ExcelWorksheets>\r   <x:ExcelWorksheet>\r";
    if (!r.to_word) head += "    <x:WorksheetOptions>\r     <x:Panes/>\r    </x:WorksheetOptions>\r";
    head +=
        "   </x:ExcelWorksheet>\r  </x:ExcelWorksheets>\r </x:ExcelWorkbook>\r</xml><![endif]-->\r</head>\r"
        "<body link=blue vlink=purple>\r";
    return head;
}

string table_head(const run_static& r)
{
    string head =
        "<table x:str border=0 cellpadding=0 cellspacing=0 style='border-collapse:collapse;table-layout:fixed'>\r";
    for (u32 place = 1; place <= 100 && r.col_pos[place]; ++place) {
        const u32 points = r.col_width[place] * 72u / 10;
        if (points)
            head += "\t<col width=" + std::to_string(points * 100 / 75) +
                    " style='mso-width-source:userset;width:" + std::to_string(points) + "pt'>\r";
    }
    return head;
}

// A cell holds a number when it reads "1,250.00" or "-3", and none when it is the heading above.
bool is_number(string_view text)
{
    return text.find_first_of("0123456789") != text.npos && text.find_first_not_of("0123456789,.-") == text.npos &&
           text.find_last_of('-') + 1 <= 1 && std::count(text.begin(), text.end(), '.') <= 1;
}

// A day, as spreadsheets count them; 0 = none. Ranges and headings are no days.
u32 day_of(string_view text)
{
    const bool is_date = (text.size() == 8 || text.size() == 10) && text[2] == '/' && text[5] == '/' &&
                         std::count_if(text.begin(), text.end(), [](char c) { return isdigit(uchar(c)); }) ==
                             std::ptrdiff_t(text.size() - 2);
    const u32 day = is_date ? dttos(string(text).c_str()) : 0;
    return day ? day + 1 : 0;  // they have a February 29, 1900
}

// What a value is. Without it "00123" loses its zeros and "=A1" becomes a formula in some programs.
string kind_of_value(string_view text, bool may_be_number)
{
    if (may_be_number && is_number(text)) return " x:num";
    if (const u32 day = day_of(text)) {
        const string serial = std::to_string(day), years = text.size() == 8 ? "yy" : "yyyy";
        return " x:num=\"" + serial + "\" sdval=\"" + serial + "\" sdnum=\"1033;0;mm/dd/" + years +
               "\" style='mso-number-format:\"mm\\/dd\\/" + years + "\"'";
    }
    return text.find_first_of("0123456789+-=.@") == 0 ? " sdnum=\"1033;0;@\"" : "";
}

string table_row(const run_static& r, string_view line)
{
    struct Cell {
        string text, style;
    };
    std::vector<Cell> cells;
    bool breaks_page = false;
    for (size_t at = line.find("[["); at != line.npos && at + 5 <= line.size();) {
        const size_t next = line.find("[[", at + 5);
        const u32 column = uchar(line[at + 2]);
        const string text = trimmed(line.substr(at + 5, std::min(next, line.size()) - at - 5));
        breaks_page |= line[at + 3] == 'P';
        size_t place = column <= 100 ? r.col_rank[column] : 0;
        if (!place) {  // one that the first line did not have
            const auto free = std::find_if(cells.begin(), cells.end(), [](const Cell& c) { return c.text.empty(); });
            place = size_t(free - cells.begin()) + 1;
        }
        while (place > 1 && place <= 100 && !r.col_width[place]) --place;  // merged into its neighbour
        cells.resize(std::max(cells.size(), place));
        Cell& cell = cells[place - 1];
        const uchar kind = column <= 100 ? r.col_kind[column] : uchar(LEFT);
        cell.text += (cell.text.empty() || text.empty() ? "" : " ") + text;
        cell.style = kind & LEFT    ? kind & NUMBER ? " class=left-just-num" : " class=left-just-text"
                     : kind & RIGHT ? kind & NUMBER ? " class=right-just-num" : " class=right-just-text"
                                    : " class=center-just-text";
        // An item's number at the left is a name, even when it has only digits.
        cell.style += kind_of_value(cell.text, kind & (RIGHT | NUMBER));
        at = next;
    }
    string row = breaks_page ? "<div class='pagebreak'>&nbsp;</div>\r\n<tr>" : "<tr>";
    for (size_t place = 1; place <= cells.size(); ++place) {
        if (place <= 100 && r.col_pos[place] && !r.col_width[place]) continue;
        row += "<td" + cells[place - 1].style + ">" + html_text(cells[place - 1].text) + "</td>";
    }
    return row + "</tr>";
}

// ---- writing

string beside(const run_static& r) { return string(r.out_path) + ".new"; }

bool exists(const string& path) { return GetFileAttributesA(path.c_str()) != u32(-1); }

bool offers_another_diskette(Report& p, const string& trouble)
{
    PWS* pws = p.pws;
    const Keep callback(pws->G_button_callback, &okcancel_buttons);
    const string text = trouble + "Diskette is full. Remove it and place a\nformatted diskette into drive " +
                        string(p.r.out_path, 2) + " *";
    uchar reply[2] = "O";
    p.r.query_key = 'O';
    query(MSGF_BUTTONS | MSGF_PIXELS | MSGF_PLACED | MSGF_PRESET, text.c_str(), 160, 160, reply, 1, "OC");
    return *reply == 'O';
}

void write_out(Report& p, const string& text)
{
    run_static& r = p.r;
    if (r.ptr_abort || !is_open(r.out_file)) return;
    const i64 place = lseek_file(r.out_file, 0, 1);
    if (write_file(r.out_file, text.data(), u32(text.size())) == i32(text.size())) return;
    lseek_file(r.out_file, place);
    SetEndOfFile(r.out_file);
    const bool leaves_part = place && !exists(beside(r));
    leaves_part ? void(close_file(r.out_file)) : drop_output(r);
    const char drive = r.out_path[0] & ~0x20;
    if ((drive == 'A' || drive == 'B') && r.out_path[1] == ':') {
        for (string trouble; offers_another_diskette(p, trouble); trouble = "Error creating file. ") {
            r.out_file = open_file(r.out_path, 4);
            if (is_open(r.out_file)) return write_out(p, text);
        }
    } else {
        message(MSGF_SERIOUS | MSGF_LOG,
                ("The disk is full. The report was not written to its end:\n" + found_at(r.out_path)).c_str());
    }
    r.ptr_abort = abandoned_by_user;
    r.run_guard = 0;
}

}  // namespace

void write_line(Report& p, string line, MMD*)
{
    run_static& r = p.r;
    if (r.col_mode || r.to_csv) line = as_cells(p, line);
    if (r.col_mode) {
        if (r.col_frozen != columns_known && line.find("[[") != line.npos) {
            const bool is_first = std::exchange(r.col_frozen, u16(columns_known)) == no_table;
            Layout layout(p);
            write_out(p, (is_first ? file_head(p) : "</table>\r") + table_head(r));
        }
        if (r.col_frozen == columns_known) line = table_row(r, line);
    } else if (r.to_csv) {
        line = csv_line(r, line);
    } else {
        line = text_line(p, std::move(line));
    }
    std::replace(line.begin(), line.end(), typed_open, '{');
    std::replace(line.begin(), line.end(), typed_close, '}');
    const bool as_it_is = r.to_printer || (r.page_flags & PG_KEEP_BLANKS);  // a device, or records of fixed length
    write_out(p, (as_it_is ? line : pf_utf8(line)) + "\r\n");
}

void open_output(run_static& r)
{
    const bool replaces = exists(r.out_path);
    if (replaces) {  // nobody may write to a company's file, nor to what is open elsewhere
        r.out_file = CreateFileA(r.out_path, FILE_READ | FILE_WRITE, 0, nullptr, FILE_MUST_EXIST, 0, 0);
        if (!is_open(r.out_file)) return;
        close_file(r.out_file);
    }
    delete_file(beside(r).c_str());
    r.out_file = open_file(replaces ? beside(r).c_str() : r.out_path, 4);
    if (replaces && !is_open(r.out_file)) r.out_file = open_file(r.out_path, 4);  // a folder that takes no other file
}

void drop_output(run_static& r)
{
    close_file(r.out_file);
    delete_file(exists(beside(r)) ? beside(r).c_str() : r.out_path);
}

// Abandoned before its first line, a report leaves no file behind.
void close_output(run_static& r)
{
    if (!is_open(r.out_file)) return;
    const bool is_empty = !GetFileSize(r.out_file, nullptr), replaces = exists(beside(r));
    if (r.ptr_abort && (is_empty || replaces)) return drop_output(r);
    close_file(r.out_file);
    if (replaces) pf_replace(beside(r).c_str(), r.out_path);
}

// What is left of the last page would be records without anything in them to the program that reads them.
static void cut_empty_lines(const run_static& r)
{
    constexpr std::string_view two_ends = "\r\n\r\n";
    i64 end = lseek_file(r.out_file, 0, 2);
    for (char last[two_ends.size()]; end >= i64(two_ends.size()); end -= 2) {
        lseek_file(r.out_file, end - i64(two_ends.size()));
        if (read_file(r.out_file, last, sizeof last) != i32(sizeof last)) break;
        if (string_view(last, sizeof last) != two_ends) break;
    }
    lseek_file(r.out_file, end);
    SetEndOfFile(r.out_file);
}

void end_file(Report& p)
{
    if ((p.r.page_flags & PG_PLAIN || p.r.to_csv) && !p.r.to_printer && is_open(p.r.out_file))
        cut_empty_lines(p.r);
    else if (!(p.r.page_flags & PG_KEEP_BLANKS) && !p.r.col_mode && !p.r.to_csv)
        write_out(p, "\r\n");
    close_output(p.r);
}
