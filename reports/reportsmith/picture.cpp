// The page as it will be printed, drawn on the form while the report is typed.
#include "designer.h"
#include "screen.h"

namespace
{

constexpr i32 cell = 8;  // pixels of a column
constexpr u32 most_columns = 4920;

// Columns of the page become pixels of the picture; what only paper knows is left out.
std::string for_screen(const std::string& printed, u32 column_offset)
{
    std::string shown;
    for (size_t i = 0; i < printed.size();) {
        if (printed.compare(i, 2, "{{") != 0) {
            shown += printed[i++];
            continue;
        }
        const size_t end = std::min(printed.find("}}", i), printed.size());
        std::string codes = printed.substr(i + 2, end - i - 2), kept;
        while (!codes.empty()) {
            const size_t comma = std::min(codes.find(','), codes.size());
            std::string code = codes.substr(0, comma);
            codes.erase(0, comma + 1);
            const size_t digits = code.find_first_of("-.0123456789");
            const std::string name = code.substr(0, digits);
            if (name == "y" || name == "" || code.starts_with("s=") || code.starts_with("f=")) continue;
            if (name == "x" || name == "r" || name == "cn" || name == "l" || name == "hl") {
                double value = std::strtod(code.c_str() + digits, nullptr);
                const bool is_place = name != "l" && name != "hl";
                if (is_place) value = std::max(value - column_offset + (name == "r"), 0.0);
                code = name + std::to_string(i32(value * cell));
                if (name == "hl") code = "v6," + code;
            }
            kept += (kept.empty() ? "" : ",") + code;
        }
        if (!kept.empty()) shown += "{{" + kept + "}}";
        i = end + 2;
    }
    return shown;
}

// Fields filled with letters, so that their width is seen.
std::string sampled(const std::string& mask)
{
    std::string text = mask;
    const auto fields = fields_of(mask);
    for (auto field = fields.rbegin(); field != fields.rend(); ++field) {
        std::string sample;
        switch (field->kind) {
            case '#':
                sample = mask.substr(field->from, field->width());
                for (char& c : sample) c = c == '#' || c == '*' || c == '$' ? '9' : c == '^' ? '.' : c;
                break;
            case '~':
                sample = std::string(12, 'x');
                break;
            default:
                sample = mask.substr(field->from, field->width());
                if (field->kind == '/') sample.assign(field->width(), 'x');
                for (char& c : sample) c = std::strchr("/-()", c) ? c : 'x';
        }
        text.replace(field->from, field->width(), sample);
    }
    return text;
}

std::string item(char justify, i32 column, const std::string& mask)
{
    if (const Rule rule = rule_in(mask); rule.length)
        return "{{x" + std::to_string(column - 1) + ",hl" + std::to_string(rule.length) + ",.05}}";
    return position_code(justify, column, mask) + with_markup(sampled(mask));
}

}  // namespace

std::vector<std::string> picture_of(const Definition& report, u32 row_offset, u32 column_offset, size_t rows)
{
    const Layout layout = layout_of(report);
    std::map<u32, std::string> lines;
    const i32 right = i32(std::max(layout.max_width, 1u));
    for (const HeaderItem& each : layout.header_items) {
        std::string mask = report.at(rgp_header_mask, each.line);
        if (const size_t place = mask.find('~');
            place != mask.npos && report.at(rgp_header_data, each.line) == "report_title()")
            mask.replace(place, 1, report.at(rgp_report_name));
        if (rule_in(mask).length || each.justify == 'A' || each.justify == 'L')
            lines[each.row] += item('L', i32(each.col), mask);
        else if (each.justify == 'R')
            lines[each.row] += "{{r" + std::to_string(right) + "}}" + with_markup(sampled(mask));
        else
            lines[each.row] += "{{cn" + std::to_string(right / 2) + "}}" + with_markup(sampled(mask));
    }
    u32 row = layout.title_row;
    for (const std::string& title : layout.titles)
        if (!title.empty()) lines[row++] += title;
    row = layout.first_body_row;
    for (size_t line = 1; line <= layout.pieces.size(); ++line)
        if (!layout.pieces[line - 1].empty())
            lines[row] += item(justification(report, rgp_data_justification, line),
                               number_in(report.at(rgp_body_column, line)), printed_mask(report, line));
    for (size_t n = 1; n <= report.subtotals.size(); ++n) {
        const Lines& subtotal = report.subtotals[n - 1];
        lines[++row] = "{{c=gray}}Subtotal " + std::to_string(n) + "{{c=}}";
        u32 last = row;
        for (size_t line = 1; line <= subtotal.count(rgp_sub_row); ++line) {
            const i32 own = number_in(subtotal.at(rgp_sub_row, line)),
                      column = number_in(subtotal.at(rgp_sub_col, line));
            if (own < 1 || own > 500 || column < 1) continue;
            lines[row + u32(own)] +=
                item(justification(subtotal, rgp_sub_justify, line), column, subtotal.at(rgp_sub_mask, line));
            last = std::max(last, row + u32(own));
        }
        row = last;
    }
    std::vector<std::string> shown;
    for (u32 at = row_offset + 1; shown.size() < rows; ++at) {
        const auto found = lines.find(at);
        shown.push_back(found == lines.end() ? "" : for_screen(found->second, column_offset));
    }
    return shown;
}

void paint_picture()
{
    PWS* pws = krt_pws();
    const Designer& form = designer();
    const u16 shown = page(0);
    const u16 area = shown == 2 || shown == 3 ? form.w1 : shown == 4 ? form.w2 : u16(0);
    if (area < 2 || !pws->pmtrec[area]) return;
    Definition report = report_on_form();
    std::string all;
    for (const std::string& line :
         picture_of(report, form.row_offset, form.column_offset, std::max<u16>(pws->pmtrec[area]->lines, 1)))
        all += line + "\xFF";
    fdput(nullptr, area, 0, all.c_str());
    const AtPrompt here(pws, area, 1);
    prompt(PF_SCREEN | PF_VALUES, area);
}

void paint_page() { paint_picture(); }

void nextpage()
{
    const u16 shown = page(0);
    if (krt_pws()->G_action == EXIT_PGDN && shown < 10) page(u16(shown + 1));
    if (krt_pws()->G_action == EXIT_PGUP && shown > 1) page(u16(shown - 1));
    paint_picture();
}

// A tab was clicked, or the page keys.
void pg_updn()
{
    PWS* pws = krt_pws();
    const i32 number = number_in(std::string(ctext(pws->G_arg).line()));
    if (!number) return nextpage();
    page(u16(number));
    paint_picture();
}

// The picture moves over a page that is larger than it.
void change_margins()
{
    Designer& form = designer();
    const std::string way(ctext(krt_pws()->G_arg).line());
    constexpr u32 columns = 10, rows = 5;
    if (way == "R") form.column_offset = std::min(form.column_offset + columns, most_columns);
    if (way == "L") form.column_offset -= std::min(form.column_offset, columns);
    if (way == "D") form.row_offset += rows;
    if (way == "U") form.row_offset -= std::min(form.row_offset, rows);
    paint_picture();
}

// While nobody types, the picture follows what was typed last.
void idle_paint()
{
    PWS* pws = krt_pws();
    Designer& form = designer();
    if (const u16 shown = page(0); std::exchange(form.last_page, shown) != shown) paint_picture();
    const std::string typed(ctext(pws->G_kout).line());
    const u16 prompt = pws->G_prompt;
    if (prompt < rgp_report_name || prompt > rgp_sub_justify) return;
    if (typed == form.last_typed && prompt == form.last_prompt) return;
    const bool same_field = prompt == form.last_prompt;
    form.last_typed = typed;
    form.last_prompt = prompt;
    if (!same_field) return;
    const std::string stored = line_on_form(prompt, pws->G_fldlin);
    if (stored == typed) return;
    uchar kept[2050];
    std::memcpy(kept, pws->G_kout, sizeof kept);
    fdputf(nullptr, prompt, pws->G_fldlin, typed.c_str());
    paint_picture();
    fdputf(nullptr, prompt, pws->G_fldlin, stored.c_str());
    std::memcpy(pws->G_kout, kept, sizeof kept);
}
