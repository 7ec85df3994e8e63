// The page as it will be printed, drawn on the form while the report is typed.
#include "designer.h"
#include "host.h"
#include "keyentry.h"
#include "screen.h"

namespace
{

// Turns the report as typed on the form into lines of text with "{{...}}" codes in pixels and
// shows them in the area of the current page. picture_of() collects what stands in each row, still
// in columns of the page, and for_screen() makes pixels of it. paint_picture() adds the numbers
// and the grid; paging, dragging, the full-screen view and the idle painting all go through it.
// They share the two offsets in the designer, which say how many columns and rows of the page lie
// before the visible part.
constexpr i32 cell = 8;    // pixels of a column
constexpr i32 ruler = 22;  // pixels in front of the first one, for the numbers of the rows
constexpr u32 most_columns = 4920;

// Columns of the page become pixels of the picture; what only paper knows is left out.
std::string for_screen(const std::string& printed, u32 column_offset)
{
    std::string shown;
    // Only a place code sets this anew, so text cut off on the left stays away until something is
    // placed on a visible column. Codes such as colours are kept meanwhile.
    bool is_left = false;  // of the picture: what follows begins on columns that are not shown
    for (size_t i = 0; i < printed.size();) {
        if (printed.compare(i, 2, "{{") != 0) {
            if (!is_left) shown += printed[i];
            ++i;
            continue;
        }
        const size_t end = std::min(printed.find("}}", i), printed.size());
        std::string codes = printed.substr(i + 2, end - i - 2), kept;
        // With an offset of 10, "{{x4,hl30,.05}}" begins 6 columns too far left: x becomes 22
        // pixels and the rule keeps 24 columns, 192 pixels, which gives "{{x22,v6,hl192}}". The
        // count lasts for one group of codes, so a rule has to follow its place within the same
        // braces.
        double hidden = 0;  // columns of a rule
        while (!codes.empty()) {
            const size_t comma = std::min(codes.find(','), codes.size());
            std::string code = codes.substr(0, comma);
            codes.erase(0, comma + 1);
            const size_t digits = code.find_first_of("-.0123456789");
            const std::string name = code.substr(0, digits);
            // The empty name is that of a code which is a bare number, like the .05 behind a rule.
            if (name == "y" || name == "" || code.starts_with("s=") || code.starts_with("f=")) continue;
            if (name == "x" || name == "r" || name == "cn" || name == "l" || name == "hl") {
                double value = std::strtod(code.c_str() + digits, nullptr);
                const bool is_place = name != "l" && name != "hl";
                if (is_place) {
                    value += (name == "r") - double(column_offset);
                    is_left = value < 0;
                    hidden = std::max(-value, 0.0);
                    value = std::max(value, 0.0);
                }
                if (name == "hl" && (value -= hidden) <= 0) continue;
                code = name + std::to_string(i32(value * cell) + (is_place ? ruler : 0));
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
    // From the last field to the first, because a sample may be longer or shorter than its field
    // and would shift the positions of those behind it.
    for (auto field = fields.rbegin(); field != fields.rend(); ++field) {
        std::string sample;
        switch (field->kind) {
            case '#':
                sample = mask.substr(field->from, field->width());
                // "###,###^##" becomes "999,999.99".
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
    // A rule has no width to justify, so it simply starts at its column; "x" counts from 0 where
    // columns count from 1.
    if (const Rule rule = rule_in(mask); rule.length)
        return "{{x" + std::to_string(column - 1) + ",hl" + std::to_string(rule.length) + ",.05}}";
    return position_code(justify, column, mask) + with_markup(sampled(mask));
}

}  // namespace

// "5", "10" and so on above their columns.
static std::string column_numbers(u32 column_offset, u32 columns)
{
    std::string text = "{{c=gray}}";
    // Starts at the first multiple of five behind the offset: with an offset of 12 that is 15,
    // centred at 22 + 2 * 8 + 4 = 42 pixels. These are pixels already and must not go through
    // for_screen().
    for (u32 column = column_offset / 5 * 5 + 5; column < column_offset + columns; column += 5)
        text += "{{cn" + std::to_string(ruler + i32(column - 1 - column_offset) * cell + cell / 2) + "}}" +
                std::to_string(column);
    return text + "{{c=}}";
}

static std::string row_number(u32 row)
{
    // Two digits are shown at most, so row 105 reads "05". The closing x code brings text without
    // a place of its own to the first column.
    const std::string digits = std::to_string(row % 100);
    return "{{x0,c=gray}}" + std::string(digits.size() < 2 ? "0" : "") + digits + "{{c=}}{{x" + std::to_string(ruler) +
           "}}";
}

std::vector<std::string> picture_of(const Definition& report, u32 row_offset, u32 column_offset, size_t rows)
{
    const Layout layout = layout_of(report);
    // By row of the page, counted from 1. Several items may share a row; each is appended with its
    // own place code, so their order does not matter for where they stand.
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
    // An empty title takes no row; the next one moves up.
    for (const std::string& title : layout.titles)
        if (!title.empty()) lines[row++] += title;
    row = layout.first_body_row;
    // A piece only tells whether the column is printed at all; what is drawn comes from the
    // column's own mask and place.
    for (size_t line = 1; line <= layout.pieces.size(); ++line)
        if (!layout.pieces[line - 1].empty())
            lines[row] += item(justification(report, rgp_data_justification, line),
                               number_in(report.at(rgp_body_column, line)), printed_mask(report, line));
    for (size_t n = 1; n <= report.subtotals.size(); ++n) {
        const Lines& subtotal = report.subtotals[n - 1];
        // Each subtotal gets a label row that the printed page does not have, and its own rows
        // count from there. With the label in row 8, items in rows 1 and 3 land in 9 and 11, and
        // the next label in 12.
        lines[++row] = "{{c=gray}}Subtotal " + std::to_string(n) + "{{c=}}";
        u32 last = row;
        for (size_t line = 1; line <= subtotal.count(rgp_sub_row); ++line) {
            const i32 own = number_in(subtotal.at(rgp_sub_row, line)),
                      column = number_in(subtotal.at(rgp_sub_col, line));
            // Half-typed or missing numbers are passed over, and the limit keeps a slip of the
            // finger from pushing the following subtotals far down.
            if (own < 1 || own > 500 || column < 1) continue;
            lines[row + u32(own)] +=
                item(justification(subtotal, rgp_sub_justify, line), column, subtotal.at(rgp_sub_mask, line));
            last = std::max(last, row + u32(own));
        }
        row = last;
    }
    std::vector<std::string> shown;
    // Gives exactly as many lines as were asked for, empty ones included, so that the row numbers
    // put in front of them stay right.
    for (u32 at = row_offset + 1; shown.size() < rows; ++at) {
        const auto found = lines.find(at);
        shown.push_back(found == lines.end() ? "" : for_screen(found->second, column_offset));
    }
    return shown;
}

// The area on the page that is shown, 0 = none.
static u16 picture_area()
{
    const Designer& form = designer();
    const u16 shown = page(0), area = shown == 2 || shown == 3 ? form.w1 : shown == 4 ? form.w2 : u16(0);
    return area > 1 && krt_pws()->pmtrec[area] ? area : u16(0);
}

// A thin line beside each column and below each row; every tenth and sixth one is darker.
static void draw_grid(const PWS* pws, const prompt_c& area, u32 column_offset, u32 row_offset)
{
    constexpr u32 pale = 0xDCDCDC, dark = 0xB4B4B4, faint = 40;
    const pcoord& box = area.value_box;
    // x_adj is a percentage; 0 counts as 100.
    const auto scaled = [pws](i32 pixels) { return pixels * (pws->x_adj ? pws->x_adj : 100) / 100; };
    const i32 left = box.x + box.left_margin, top = box.y + box.top_margin, right = box.x + box.w - box.right_margin,
              bottom = box.y + box.d - box.bottom_margin, row = (bottom - top) / std::max<i32>(area.lines, 1);
    for (u32 column = 0;; ++column) {
        const i32 x = left + scaled(ruler + i32(column) * cell);
        if (x >= right) break;
        // Starts one row down, as the first line of the area holds the column numbers. The dark
        // lines stand behind columns 10, 20 and so on of the page, whatever the offset.
        draw_line_transparent(1, i16(x), i16(top + row), i16(x), i16(bottom), faint,
                              (column + column_offset) % 10 ? pale : dark);
    }
    for (u32 n = 1; row > 0 && n < area.lines; ++n)
        draw_line_transparent(1, i16(left), i16(top + i32(n) * row), i16(right), i16(top + i32(n) * row), faint,
                              (n - 1 + row_offset) % 6 ? pale : dark);
}

void paint_picture()
{
    PWS* pws = krt_pws();
    const Designer& form = designer();
    const u16 area = picture_area();
    if (!area) return;
    const prompt_c& place = *pws->pmtrec[area];
    constexpr u32 columns = 110;
    std::string all = column_numbers(form.column_offset, columns) + "\xFF";
    u32 row = form.row_offset;
    // One line of the area is taken by the column numbers, so one row less is asked for, but at
    // least one.
    for (const std::string& line :
         picture_of(report_on_form(), form.row_offset, form.column_offset, std::max<u16>(place.lines, 2) - 1u))
        all += row_number(++row) + line + "\xFF";
    fdput(nullptr, area, 0, all.c_str());
    const AtPrompt here(pws, area, 1);
    prompt(PF_SCREEN | PF_VALUES, area);
    // After the text, so that the lines lie on top of it.
    draw_grid(pws, place, form.column_offset, form.row_offset);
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
    // A tab hands over its page number; anything that gives 0 is taken as a page key.
    const i32 number = number_in(std::string(ctext(pws->G_arg).line()));
    if (!number) return nextpage();
    page(u16(number));
    paint_picture();
}

// With the button held in the picture the page moves under it, by whole columns and rows.
void drag_page()
{
    PWS* pws = krt_pws();
    const u16 area = picture_area();
    if (!area) return;
    const pcoord& box = pws->pmtrec[area]->value_box;
    i32 from_x = pws->mouse_drag_x, from_y = pws->mouse_drag_y;
    if (from_x < box.x || from_x >= box.x + box.w || from_y < box.y || from_y >= box.y + box.d) return;
    const Keep mouse_comes_here(pws->G_want_mouse_msg, u16(2));
    pws->G_scroll_repeat = 0;  // no list turns under the pointer
    Designer& form = designer();
    // Pixels of a column and a row on this screen, at least 1 because they are divided by.
    const i32 across = std::max(cell * (pws->x_adj ? pws->x_adj : 100) / 100, 1),
              down = std::max<i32>(box.d / std::max<i32>(pws->pmtrec[area]->lines, 1), 1);
    do {
        const i32 columns = (pws->G_mouse_x - from_x) / across, rows = (pws->G_mouse_y - from_y) / down;
        // In this loop "continue" goes to the condition below, so it still waits for the next
        // event.
        if (!columns && !rows) continue;
        // Advances by whole columns only, so the rest is not lost: 19 pixels at 8 each move 2
        // columns, and 3 pixels count towards the next. It also advances when the offset is
        // stopped at its limit, so turning back takes effect at once.
        from_x += columns * across;
        from_y += rows * down;
        form.column_offset = u32(std::clamp<i64>(i64(form.column_offset) - columns, 0, most_columns));
        form.row_offset = u32(std::max<i64>(i64(form.row_offset) - rows, 0));
        paint_picture();
        pws->G_lbuttondown = 1;  // painting has forgotten it
    } while (wait_for_key() != MOUSE_RELEASE && pws->G_lbuttondown);
}

// The picture over the whole screen, until Esc.
void change_margins()
{
    PWS* pws = krt_pws();
    const u16 area = picture_area();
    if (!area) return;
    unhelp();
    prompt_c& place = *pws->pmtrec[area];
    // The area itself is borrowed and enlarged, since paint_picture() takes place and number of
    // lines from it. All of it has to be put back before the form is drawn again.
    const prompt_c before = place;
    constexpr u16 rows = 30, edge = 10;
    RECT window{};
    GetClientRect(pws->app_handle, &window);
    place.value_box.x = place.value_box.y = edge;
    place.value_box.w = u16(window.right - 2 * edge);
    place.value_box.d = u16(window.bottom - 2 * edge);
    place.lines = rows;
    const u16 last = std::min<u16>(pws->maxprompt, 512);
    std::vector<uchar> vanished(last + 1u);
    const auto hide_others = [&](bool hide) {
        // The former state is kept for each prompt, so that those hidden before stay hidden
        // afterwards.
        for (u16 n = 1; n <= last; ++n)
            if (prompt_c* const p = n == area ? nullptr : pws->pmtrec[n]; p && hide)
                vanished[n] = uchar(std::exchange(p->vanished, 1));
            else if (p)
                p->vanished = vanished[n];
    };
    hide_others(true);
    scrndspl(7);
    {
        const Keep mouse_comes_here(pws->G_want_mouse_msg, u16(2));
        paint_picture();
        errmsg(0x100c00, "[Esc] to Continue", 26, 80);
        // The key is tested before the first wait, so a button already held starts dragging at
        // once. A request to stop or close ends the view like Esc.
        for (u16 key = 0; key != KEY_ESC && !(pws->G_2control & (GC2_STOP | GC2_CLOSE_ASKED)); key = wait_for_key())
            if (pws->G_lbuttondown) drag_page();
        unhelp();
    }
    place = before;
    hide_others(false);
    scrndspl(7);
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
    if (prompt == rgp_launch_help) {
        const bool stays = pws->G_control & GC_STAY;
        paint_help();
        if (!stays) pws->G_control &= ~GC_STAY;
        return;
    }
    if (prompt < rgp_report_name || prompt > rgp_sub_justify) return;
    if (typed == form.last_typed && prompt == form.last_prompt) return;
    // On entering another field its text is only remembered; painting waits until something
    // changes there.
    const bool same_field = prompt == form.last_prompt;
    form.last_typed = typed;
    form.last_prompt = prompt;
    if (!same_field) return;
    const std::string stored = line_on_form(prompt, pws->G_fldlin);
    if (stored == typed) return;
    uchar kept[2050];
    // The picture is made from the form, so the unfinished text is put there for one painting and
    // the stored line put back after it. The entry buffer is saved around this, so that typing
    // goes on with what was in it.
    std::memcpy(kept, pws->G_kout, sizeof kept);
    fdputf(nullptr, prompt, pws->G_fldlin, typed.c_str());
    paint_picture();
    fdputf(nullptr, prompt, pws->G_fldlin, stored.c_str());
    std::memcpy(pws->G_kout, kept, sizeof kept);
}
