// The viewer: a report on the screen while the rest of it is still being written. It reads the spool file through a
// window of 250 lines, searches it, and sends pages of it elsewhere.
#include "internal.h"
#include "rec/screen.h"
#include "waiting_events.h"

using std::string, std::string_view;
namespace f = rec::screen;

namespace
{

constexpr i32 to_the_end = 2'000'000'000;

i32 screen_number(const PWS* pws, i32 field, u16 prompt) { return sbtol(fdget(pws->screenMMD, field, prompt)); }
void set_number(const PWS* pws, i32 field, u16 prompt, i32 value)
{
    fdputf(pws->screenMMD, field, prompt, sltob(value));
}

pcoord box_of(PWS* pws, u16 prompt)
{
    const AtPrompt here(pws, prompt, 1);
    pcoord label{}, value{};
    peekscreenarrays(&label, &value);
    return value;
}

void keep_rect(i32 (&to)[4], const pcoord& box, i32 sides, i32 below)
{
    to[0] = box.x + sides;
    to[1] = box.y;
    to[2] = box.x + box.w - sides;
    to[3] = box.y + box.d - below;
}

// Titles that stay take the upper part of the report's area; what is left shows so many lines.
void lay_out(PWS* pws, run_static& r)
{
    const u16 area = r.rsp_prompt, titles = r.rst_prompt;
    if (!*fdget(pws->screenMMD, f::saved_y, area))
        fdputf(pws->screenMMD, f::saved_y, area, string(ctext(fdget(pws->screenMMD, f::value_y, area)).line()).c_str());
    const i32 y = screen_number(pws, f::saved_y, area);
    if (!pws->x_adj || !pws->y_adj) pws->x_adj = pws->y_adj = 100;
    if (!r.dev_font_size) r.dev_font_size = 12;
    if (!r.lpi) r.lpi = 6;
    const i32 scale = pws->y_adj, line = r.dev_font_size * 16 / 14 + 10;
    const i32 block = r.title_lines ? r.title_lines * line * 100 / scale : 4;
    const bool grows = screen_number(pws, f::stretch, area) & f::STRETCH_GROW_VALUE;  // with the window
    const i32 grown = grows ? screen_number(pws, f::stretched, 1) * f::stretch_step : 0;
    i32 full = screen_number(pws, f::lines_max, area);
    if (full <= 0) set_number(pws, f::lines_max, area, full = screen_number(pws, f::value_d, area) - grown);
    full += grown;

    if (titles) {
        set_number(pws, f::value_y, titles, y);
        set_number(pws, f::value_x, titles, screen_number(pws, f::value_x, area));
        set_number(pws, f::value_d, titles, r.title_lines ? block + 1 : 4);
        set_number(pws, f::lines_shown, titles, r.title_lines);
    }
    set_number(pws, f::value_y, area, y + block);
    set_number(pws, f::caption_y, area, y + block);
    set_number(pws, f::value_d, area, full - block);
    const i32 dots = std::max<i32>(i32(screen_dots(pws, LOGPIXELSY)) / r.lpi, 1);
    const i32 inside =
        full - block - screen_number(pws, f::value_top, area) - screen_number(pws, f::value_bottom, area);
    r.view_rows = uchar(std::clamp(inside * scale / 100 / dots * 12 / r.dev_font_size, 1, 200));
    set_number(pws, f::lines_shown, area, r.view_rows);
    u64 action = u64(s8btd(fdget(pws->screenMMD, f::action, area)));
    action |= PA_LIST_ROW | PA_NO_CARET | PAH_REPORT_VIEW;  // measured like paper, and wider than its box
    action &= ~u64(PA_DISPLAY);                             // its links are there to be clicked
    uchar text[21] = {};
    fdputf(pws->screenMMD, f::action, area, s8dtb(doubleint(action), text, 20));
    for (const u16 prompt : {titles, area}) {
        if (!prompt) continue;
        const AtPrompt here(pws, prompt, 1);
        pokescreenarrays(pws->screenMMD);
    }
    const pcoord box = box_of(pws, area);
    if (titles) keep_rect(r.title_rect, box_of(pws, titles), 0, 0);
    keep_rect(r.area_rect, box, pws->x_adj / 20, 0);
    keep_rect(pws->view_rect, box, pws->x_adj / 20, scale / 50);
    pws->report_view_left = box.x;
    pws->report_view_right = box.x + box.w;
    pcoord in = box, row{};
    get_display_xywd(0, &in, r.view_rows, r.view_rows, &row);
    r.view_line_h = row.d;
    if (!r.dev_line) r.dev_line = row.d;
}

// A report is read like paper: black on white, whatever the screen's colours are.
class PaperColours
{
public:
    PaperColours(PWS* pws, COLORREF ground) : shown_(pws->G_mskd), current_(pws->G_mskp)
    {
        for (pcolor* set : {&pws->G_mskd, &pws->G_mskp}) {
            set->rgb_fill = set->rgb_bottom = set->rgb_top = set->rgb_mask = set->rgb_mask20 = ground;
            set->rgb_edit_fill = set->rgb_ro_fill = ground;
            set->rgb_text = set->rgb_text_hi = gbl->G_colors[0];
        }
    }

private:
    const Keep<pcolor> shown_, current_;
};

// Letters that leave room for the columns of these lines. Whatever else is painted has those from before.
struct NarrowLetters {
    NarrowLetters(Report& p, const pcoord& box, const std::vector<string>& lines, u32 before)
        : pitch(p.pws->G_printer_pitch),
          attributes(p.pws->G_printer_attributes),
          columns(narrow_letters_shown(p, box, lines, before))
    {
    }

    const Keep<u16> pitch;
    const Keep<u32> attributes;
    const u32 columns;
};

class Viewer
{
public:
    Viewer(Report& p, MMD* scratch) : p(p), pws(p.pws), r(p.r), scratch_(scratch) {}

    void run()
    {
        if (!open()) return;
        fill();
        while (!leaving_ && !is_closed()) {  // also asked before: another screen may have taken the key that says so
            const u16 key = wait();
            if (const u16 meant = key_of_button(key); !is_closed() && !scroll(meant)) command(meant);
        }
        close();
    }

private:
    bool is_closed() const { return (pws->G_2control & (GC2_STOP | GC2_RESTART | GC2_CLOSE_ASKED)) || gbl->quit == 3; }

    bool open()
    {
        if (!r.rsp_prompt || !pws->screenMMD) {
            message(MSGF_WARNING, "This screen can't show a report. Print it to a printer or a file.");
            r.ptr_abort = abandoned_by_user;
            return false;
        }
        unhelp();
        r.too_long_said = 0;
        r.view_top = r.win_first = r.scan_line = r.hit_line = 0;
        r.view_col = 0;
        put_status("");
        measure_device(p);
        page(2);
        show_locked_title(1);
        measure_device(p);
        r.view_open = 1;
        r.view_cols = u16((r.area_rect[2] - r.area_rect[0]) * 100 / std::max<i32>(i32(pws->G_horz_pix_cvt), 1));
        pws->G_1control |= GC1_F1_IS_KEY;
        return true;
    }

    void close()
    {
        r.ptr_abort = abandoned_by_user;
        r.run_guard = 0;
        pws->view_action = pws->view_key = 0;
        pws->G_1control &= ~GC1_F1_IS_KEY;
        pws->G_screen_margin = 0;
        r.view_open = 0;
        if (leaving_) {
            page(1);
            directory_display();
        }
    }

    // A click on one of the buttons below means the key that stands on it.
    u16 key_of_button(u16 key)
    {
        const u16 button = pws->l_keyhit == MOUSE_RELEASE ? u16(is_hot_spot(nullptr)) : u16(0);
        if (!button || button > std::size(pws->pmtrec)) return key;
        pws->l_keyhit = 0;
        const u16 named = u16(sbtos(fdget(pws->screenMMD, rec::screen::key_map, button)));
        return named ? named : key;
    }

    u16 wait()
    {
        pws->view_action = 0;
        pws->G_want_mouse_msg = clicks_;  // questions and other screens want the mouse for themselves
        const u16 key = [&] {
            const NarrowLetters as_shown(p, {}, {}, letters_);  // for whatever is painted anew meanwhile
            return wait_for_key();
        }();
        if (!key && !pws->view_action) pause_ms(10);  // a macro types elsewhere
        if (key) pws->view_key = key;
        return key;
    }

    // ---- the window on the spool file

    u32 last_top() const { return r.spool_lines > r.view_rows ? r.spool_lines - r.view_rows : 0; }

    // Moves the view by so many lines; what it shows then stands in the read buffer.
    void move(i64 lines)
    {
        const i64 top = std::clamp<i64>(i64(r.view_top) + lines, 0, last_top());
        r.view_top = u32(top);
        const u32 bottom = r.view_top + r.view_rows;
        if (loaded_ && r.view_top >= r.win_first && bottom <= r.win_first + loaded_) return;
        // Forwards the window begins with the page of the first line, backwards it ends with that of the last.
        const i64 next_page = i64(r.pg_lines) * (bottom / r.pg_lines + 1);
        i64 first = lines > 0 && lines < to_the_end ? i64(r.pg_lines) * (top / r.pg_lines) : next_page - window_lines;
        if (first + window_lines > i64(r.spool_lines)) first = i64(r.spool_lines) - window_lines;
        r.win_first = u32(std::clamp<i64>(first, 0, top));
        loaded_ = read(r.win_first, window_lines, r.rd_buf + 1);
    }

    u32 read(u32 first, u32 lines, uchar* to)
    {
        lines = std::min(lines, r.spool_lines > first ? r.spool_lines - first : 0);
        lseek_file(r.spool_in, i64(first) * r.pg_width);
        const i32 got = read_file(r.spool_in, to, lines * r.pg_width);
        return got > 0 ? u32(got) / r.pg_width : 0;
    }

    string line(u32 n) const
    {
        if (n < r.win_first || n >= r.win_first + loaded_) return "";
        const auto* start = reinterpret_cast<const char*>(r.rd_buf + 1 + (n - r.win_first) * r.pg_width);
        string text(start, strnlen(start, r.pg_width));
        text.resize(text.find_last_not_of(' ') + 1);
        return text;
    }

    // ---- what is on the screen

    void fill()
    {
        move(0);
        for (u32 row = 0; row < r.view_rows; ++row)
            fdputf(nullptr, r.rsp_prompt, u16(row + 1), line(r.view_top + row).c_str());
        paint();
        const u32 page_shown =
            (r.view_top + std::min<u32>(r.view_rows, std::max(r.spool_lines, 1u)) - 1) / r.pg_lines + 1;
        const bool shows_hit = r.hit_line > r.view_top && r.hit_line <= r.view_top + r.view_rows;
        if (!shows_hit) say(("Page " + std::to_string(page_shown)).c_str());
    }

    void paint()
    {
        ShowCaretKeyentry(0);  // that of a question stood here
        measure_units(p);
        pws->G_screen_margin = r.ppi * r.view_col / 10;
        {
            const DrawingLock drawing(pws);
            const PaperColours paper(pws, gbl->G_colors[4]);
            clear_area();
            const WithBits all_at_once(pws->G_2control, GC2_OVER_BOX);  // a tall line reaches into the next one
            put_topline(r.rsp_prompt, 1);
            const AtPrompt area(pws, r.rsp_prompt, 1);
            std::vector<string> lines;
            for (u32 row = 0; row < r.view_rows; ++row) lines.push_back(line(r.view_top + row));
            const NarrowLetters letters(p, box_of(pws, r.rsp_prompt), lines, letters_);
            letters_ = letters.columns;
            prompt(PAINT_VALUE, r.rsp_prompt);
        }
        set_scrollbar_range(u16(r.rsp_prompt + 2), i32(last_top()));
        set_thumb_position(u16(r.rsp_prompt + 2), i32(r.view_top), -1);
        set_scrollbar_range(u16(r.rsp_prompt + 1), columns_beside());
        set_thumb_position(u16(r.rsp_prompt + 1), r.view_col, -1);
    }

    void clear_area()
    {
        const RECT area{r.area_rect[0] - pws->x_adj / 20, r.area_rect[1], r.area_rect[2] + pws->x_adj / 20,
                        r.area_rect[3]};
        for (const HDC to : {pws->hDC, pws->memDC})
            if (to) FillRect(to, &area, want_brush(gbl->G_colors[4]));
    }

    // As far as the widest line seen by now: a page has room for codes that nobody reads.
    i32 columns_beside() const
    {
        const i64 end = i64(pws->G_max_report_width) + pws->G_screen_margin - r.area_rect[0];
        const i64 columns = end * 100 / std::max<i32>(i32(pws->G_horz_pix_cvt), 1) + 1;
        return i32(std::max<i64>(std::min<i64>(columns, r.pg_width) - r.view_cols, 0));
    }

    void aside(i32 columns)
    {
        const u16 before = r.view_col;
        r.view_col = u16(std::clamp(r.view_col + columns, 0, columns_beside()));
        if (r.view_col == before) return;
        pws->G_screen_margin = r.ppi * r.view_col / 10;
        if (r.title_lines) show_locked_title(0);
        paint();
    }

    void down(i64 lines)
    {
        const u32 before = r.view_top;
        move(lines);
        if (r.view_top != before) fill();
    }

    // To the last line with a text; below it the last page is empty paper.
    void to_last_line()
    {
        const u32 before = r.view_top;
        move(to_the_end);
        u32 empty = 0;
        while (empty < r.view_top && line(r.view_top + r.view_rows - 1 - empty).empty()) ++empty;
        move(-i64(empty));
        if (r.view_top != before) fill();
    }

    // Where only empty paper would follow, the last line stays in sight.
    void page_down()
    {
        down(r.view_rows);
        for (u32 n = r.view_top; n < r.view_top + r.view_rows; ++n)
            if (!line(n).empty()) return;
        if (r.spool_lines - r.view_top < r.pg_lines) to_last_line();
    }

    // Keys and what the mouse did to a bar. False = not a move.
    bool scroll(u16 key)
    {
        switch (key ? key : pws->view_action) {
            case KEY_ENTER:
            case KEY_PGDN:
            case EXIT_BAR_PGDN:
                return page_down(), true;
            case KEY_PGUP:
            case EXIT_BAR_PGUP:
                return down(-r.view_rows), true;
            case KEY_DOWN:
            case EXIT_BAR_DOWN:
                return down(1), true;
            case KEY_UP:
            case EXIT_BAR_UP:
                return down(-1), true;
            case MOUSE_WHEEL_DOWN:
            case EXIT_WHEEL_DOWN:
                return down(3), true;
            case MOUSE_WHEEL_UP:
            case EXIT_WHEEL_UP:
                return down(-3), true;
            case KEY_HOME:
            case KEY_CTRL_LEFT + 5:
                r.hit_line = r.scan_line = 0;
                return down(-i64(to_the_end)), true;
            case KEY_END:
            case KEY_CTRL_LEFT + 6:
                return to_last_line(), true;
            case KEY_TAB:
            case EXIT_BAR_PGRIGHT:
                return aside(r.view_step), true;
            case KEY_SHIFT_LEFT + 4:
            case EXIT_BAR_PGLEFT:
                return aside(-r.view_step), true;
            case KEY_RIGHT:
            case EXIT_BAR_RIGHT:
                return aside(1), true;
            case KEY_LEFT:
            case EXIT_BAR_LEFT:
                return aside(-1), true;
            case EXIT_THUMB:
            case EXIT_SNAP_BACK:
                return follow_thumb(), true;
            case KEY_481:
                return fill(), true;
            default:
                return !key;
        }
    }

    void follow_thumb()
    {
        if (pws->scrollbarprompt == r.rsp_prompt + 1) return aside(pws->scroll_position - r.view_col);
        down(i64(pws->scroll_position) - r.view_top);
    }

    // ---- commands

    void command(u16 key)
    {
        switch (key) {
            case KEY_ESC:
            case KEY_QUIT:
                leaving_ = true;
                return;
            case KEY_PRINT:
                return send_to("D");
            case KEY_ALPHA_NAME:
                return send_to("W");
            case KEY_F12:
                return send_to("E");
            case KEY_F13:
            case KEY_F12 + KEY_SHIFT:  // most keyboards end there
                return send_to("A");
            case KEY_TO_FILE:
                return send_to("F");
            case KEY_FILE:
                return run_into_spreadsheet();
            case KEY_PICKER:
                return set_up_printer();
            case KEY_CLEAR:
                return ask_search();
            case KEY_PRINT_NOW:
                return search(false);
            case KEY_DELETE:
                return search(true);
            default:
                if (key >= KEY_F1 && key <= 438) run_elsewhere(key);
        }
    }

    bool may_leave_the_screen()
    {
        if (!(r.page_flags & PG_ONE_PLACE)) return true;
        message(MSGF_QUESTION, "This document can't be redirected.");
        return false;
    }

    // Other keys typed meanwhile are for what follows.
    bool takes_esc()
    {
        const LockWord lock(pws->key_lock);
        for (u16 n = 0; n < pws->kput_ptr; ++n) {
            if (event_at(pws, n).code != KEY_ESC) continue;
            remove_event(pws, n);
            return true;
        }
        return false;
    }

    // The pages to come go along: whoever prints a report wants all of it.
    bool wait_for_the_rest()
    {
        while (!r.spool_complete && !r.ptr_abort && gbl->quit != 3 && !(pws->G_2control & GC2_STOP)) {
            put_status(("Page " + std::to_string(r.spool_pageno) + " Spooling").c_str());
            if (takes_esc()) return false;
            pause_ms(20);
        }
        return !r.ptr_abort;
    }

    void send_to(const char* where)
    {
        if (!may_leave_the_screen() || !wait_for_the_rest()) return fill();
        const u16 lines = r.pg_lines, width = r.pg_width;
        const pg_env page_before = p.env;
        const uchar fit = uchar(r.fit_mode);
        bool made_pdf = false;
        {
            const Keep key(pws->G_lastkey, i16(KEY_PRINT));  // the device is opened at once
            r.to_screen = 0;
            if (*where == 'F') {
                rpt_setup(where);
            } else {
                cpn(where, pws->G_arg, 99);
                rpt_setup_pf();
            }
        }
        r.pg_lines = lines, r.pg_width = width;
        if ((r.to_file ? is_open(r.out_file) : p.on_printer()) && !r.ptr_abort) {
            const std::vector<u32> printed = print_selection();
            static const auto tell = reinterpret_cast<void (*)(u32)>(krt_find("run", "krt_page_printed"));
            if (*where == 'D' && !r.ptr_abort && tell)
                for (const u32 page : printed) tell(page);
            made_pdf = r.to_pdf && *where != 'E' && !r.ptr_abort && !printed.empty();
        }
        p.env = page_before;  // a file has a font of its own
        back_to_screen();
        r.fit_mode = char(fit);
        if (made_pdf) tell_pdf(r);
    }

    std::vector<u32> print_selection()  // answers what it has printed
    {
        uchar answer[41] = "(ALL)";
        pws->query_coord_x = 0, pws->query_coord_y = 17;
        query(MSGF_TYPED | MSGF_PRESET,
              "Enter page numbers separated by commas, or enter a\npage range separated by a hyphen, in any "
              "combination.\nPress {[Esc]} to quit without printing.\nPage(s) to Print: ~                    ",
              0, 22, answer, 40, "");
        if (!*answer || pws->l_keyhit == KEY_ESC) return {};
        const std::vector<u32> pages = pages_of(reinterpret_cast<char*>(answer));
        if (pages.empty()) {
            message(MSGF_NOTE, "The report has no such page. Nothing was printed.");
            return {};
        }
        static const auto holds = reinterpret_cast<u16 (*)(u32)>(krt_find("run", "krt_page_holds"));
        if (r.to_printer && holds && !std::all_of(pages.begin(), pages.end(), holds)) {
            message(MSGF_NOTE,
                    "What these pages show was changed meanwhile. Nothing was printed.\n"
                    "Leave them with Esc, and show them again.");
            return {};
        }
        pws->inps->break_esc = 0;  // it has left a question before
        r.reprint = 1;
        r.out_pageno = 0;
        forget_columns(r);
        for (const u32 n : pages) {
            if (r.ptr_abort || read((n - 1) * r.pg_lines, r.pg_lines, r.rd_buf + 1) != r.pg_lines) break;
            put_status(("Page " + std::to_string(n)).c_str());
            render_page(p, scratch_);
        }
        finish_output(p);
        r.reprint = 0;
        return pages;
    }

    std::vector<u32> pages_of(string text) const
    {
        std::vector<u32> pages;
        std::erase(text, ' ');
        if (text == "(ALL)") text = "1-" + std::to_string(r.spool_pageno);
        while (!text.empty()) {
            const size_t comma = std::min(text.find(','), text.size()), hyphen = text.substr(0, comma).find('-');
            const i32 from = sbtol(text.substr(0, std::min(comma, hyphen)).c_str());
            const i32 to = hyphen == text.npos   ? from
                           : hyphen + 1 == comma ? i32(r.spool_pageno)  // "3-": all from there on
                                                 : sbtol(text.substr(hyphen + 1, comma - hyphen - 1).c_str());
            if (from > i32(r.spool_pageno)) break;
            for (i32 n = std::max(from, 1); from > 0 && n <= to && u32(n) <= r.spool_pageno; ++n)
                pages.push_back(u32(n));
            text.erase(0, comma + 1);
        }
        return pages;
    }

    // A printer that failed ends its document, not the view.
    void back_to_screen()
    {
        if (is_open(r.out_file)) r.ptr_abort = abandoned_by_user;  // left at the question for pages
        close_output(r);
        remove_cancel_button(p);
        if (r.to_pdf) leave_pdf_printer(p);
        r.to_file = r.to_printer = r.to_csv = r.col_mode = r.to_word = r.to_email = r.to_pdf = 0;
        r.to_screen = 1;
        r.ptr_abort = 0;
        cpn("Screen", reinterpret_cast<uchar*>(r.ptr_name), 63);
        measure_device(p);
        loaded_ = 0;
        r.view_top = 0;
        fill();
    }

    // A spreadsheet needs the values, not the printed page: the report runs again. This run waits meanwhile, with all
    // that belongs to it.
    void run_into_spreadsheet()
    {
        if (!may_leave_the_screen() || !wait_for_the_rest()) return fill();
        string argument;
        if (!find_start(argument)) return;
        auto* again = static_cast<run_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(run_static)));
        if (!again) return;
        std::memcpy(static_cast<void*>(again), &r, sizeof r);
        again->pg_MMD = again->rd_MMD = again->wk1_MMD = again->wk2_MMD = nullptr;
        again->pg_buf = again->rd_buf = nullptr;
        again->spool_in = again->spool_out = again->spool_ready = again->spool_done = 0;
        again->ptr_thread_on = again->rpt_started = again->spooling = again->last_page = 0;
        again->ptr_thread_id = 0;
        again->spool_pending = 0;
        again->spool_complete = 0;
        again->to_screen = 0;
        again->rerun_mark |= 1;
        const pg_env page_before = p.env;
        {
            const Keep across(pws->G_horz_pix_cvt);
            const Keep down(pws->G_vert_pix_cvt);
            const Keep context(pws->stt, again);  // the program sees by this that its first run still waits
            p.env.rpt_end = 0;
            entrypoint("pagepress", "rpt_setup_pf", "X");
            if (!again->ptr_abort) entrypoint("run", "basic", argument.c_str());
            for (MMD* block : {again->pg_MMD, again->rd_MMD, again->wk1_MMD, again->wk2_MMD}) fremod(block);
        }
        HeapFree(pws->heap_handle, 0, again);
        p.env = page_before;
        fill();
    }

    // The screen's list names what F2 runs.
    bool find_start(string& argument) const
    {
        const string_view whens = ctext(pws->scr_whens).whole(), args = ctext(pws->scr_args).whole();
        const string f2 = std::to_string(when_key(KEY_RUN));
        size_t entry = 1;
        for (size_t at = 0; at < whens.size(); ++entry) {
            const size_t end = std::min(whens.find(char(255), at), whens.size());
            if (whens.substr(at, end - at) == f2) {
                argument = string(ctext(GetSeg(string(args).c_str(), int(entry), 255)).line());
                return true;
            }
            at = end + 1;
        }
        return false;
    }

    void set_up_printer()
    {
        const WithBits asked(pws->G_6control, GC6_PRINTER_SETUP);
        ptr_setup();
        fill();
    }

    // Programs of the whole system work from here, too.
    void run_elsewhere(u16 key)
    {
        pws->G_1control &= ~GC1_F1_IS_KEY;
        vanish(i16(r.rsp_prompt), 1);
        if (key == KEY_TASK_LINE) {
            jmpscreen(0, 0, 0, 0);
        } else if (*gbl->G_sourceS) {
            u16 result = 0;
            const Keep last(pws->G_lastkey, i16(key));
            pmtfunc(gbl->G_sourceS, gbl->G_tileS, gbl->G_entryS, gbl->G_argsS, gbl->G_whenS, EXIT_KEY, &result);
        }
        pws->G_1control |= GC1_F1_IS_KEY;
        *pws->G_arg = 0;
        vanish(i16(r.rsp_prompt), -1);
        fill();
    }

    // ---- search

    void ask_search()
    {
        uchar text[100] = {};
        cpn(r.search_key, text, 60);
        query(MSGF_TYPED | MSGF_PRESET, "Search for? ~                              ", 9, 30, text, 60, "");
        fill();  // the question leaves its caret there
        if (pws->l_keyhit == KEY_ESC) return;
        cpn(text, reinterpret_cast<uchar*>(r.search_key), 99);
        r.scan_line = r.view_top;
        r.hit_line = 0;
        if (*text) search(false);
    }

    void search(bool back)
    {
        if (!*r.search_key) return say("No search key set.");
        i64 n = r.hit_line ? i64(r.hit_line) - 1 + (back ? -1 : 1) : back ? i64(r.spool_lines) - 1 : i64(r.scan_line);
        std::vector<uchar> text(size_t(r.pg_lines) * r.pg_width + 1);
        i64 held = -1;
        u32 shown_page = u32(std::clamp<i64>(n, 0, std::max<i64>(r.spool_lines, 1) - 1)) / r.pg_lines + 1;
        for (; n >= 0 && n < i64(r.spool_lines); n += back ? -1 : 1) {
            if (const i64 in = n / r.pg_lines; in != held) {
                held = in;
                shown_page = u32(in + 1);
                put_status(("Searching... Page " + std::to_string(shown_page)).c_str());
                std::fill(text.begin(), text.end(), uchar(0));
                read(u32(held * r.pg_lines), r.pg_lines, text.data());
            }
            const auto* start = reinterpret_cast<const char*>(text.data() + (n % r.pg_lines) * r.pg_width);
            string plain(start, strnlen(start, r.pg_width));
            plain += '\0';
            strip_markup(reinterpret_cast<uchar*>(plain.data()));
            if (srhsn(plain.c_str(), r.search_key)) return show_hit(u32(n), shown_page);
        }
        say(("Page " + std::to_string(shown_page) + ":No match!").c_str());
        r.hit_line = 0;
        r.scan_line = r.view_top;
    }

    void show_hit(u32 n, u32 on_page)
    {
        r.hit_line = n + 1;
        if (n < r.view_top || n >= r.view_top + r.view_rows) move(i64(n) + 1 - r.view_rows / 2 - r.view_top);
        fill();
        r.hit_row = n - r.view_top + 1;
        {  // the line that was found stands out
            const DrawingLock drawing(pws);
            const AtPrompt row(pws, r.rsp_prompt, u16(r.hit_row));
            const PaperColours marked(pws, gbl->G_colors[22]);
            const Keep own(r.own_colours, u16(1));
            const NarrowLetters letters(p, box_of(pws, r.rsp_prompt), {line(n)}, letters_);
            cpn(line(n).c_str(), pws->G_kout, 2048);
            display_prompt(PAINT_LINE);
        }
        say(("Page " + std::to_string(on_page) + ":Match found!").c_str());
    }

    static constexpr u32 PAINT_VALUE = 0x2002;
    static constexpr u16 PAINT_LINE = 0x2 | 0x8 | 0x40 | 0x4000;  // the value, one line of it, as the current one
    Report& p;
    PWS* pws;
    run_static& r;
    MMD* scratch_;
    const u16 clicks_ = pws->G_want_mouse_msg;
    u32 loaded_ = 0, letters_ = 0;  // lines in the window; pitch of the letters shown
    bool leaving_ = false;
};

}  // namespace

// The title that stays above the report is painted as it comes, and when the window has a new size.
void show_locked_title(ushort flag)
{
    PWS* pws = krt_pws();
    run_static* r = pws->stt;
    if (!r || !r->to_screen || !r->rsp_prompt || !pws->screenMMD) return;
    const DrawingLock drawing(pws);
    const u16 titles = r->rst_prompt;
    if (titles) {
        for (const auto& [field, value] :
             {std::pair(f::value_top, 3), std::pair(f::value_bottom, 0), std::pair(f::value_left, 3),
              std::pair(f::value_right, 3), std::pair(f::value_cx, 2), std::pair(f::value_cy, -1)})
            set_number(pws, field, titles, value);
    }
    if (flag == 1) lay_out(pws, *r);
    if (!titles || !r->title_lines) return;
    for (u16 i = 1; i <= std::min<u16>(r->title_lines, std::size(r->title_text)); ++i)
        fdputf(nullptr, titles, i, r->title_text[i - 1]);
    const Keep margin(pws->G_screen_margin, i32(r->view_col * r->ppi / 10));
    const AtPrompt here(pws, titles, 1);
    prompt(PF_VALUES | PF_VALUE, titles);
}

void view_report(Report& p, MMD* scratch) { Viewer(p, scratch).run(); }
