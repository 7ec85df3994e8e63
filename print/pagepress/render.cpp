// Brings a page from the spool file to paper or into a file, and ends the report behind the last one.
#include "internal.h"
#include "printing.h"

namespace
{

constexpr u32 longest_text = 2000;  // that one field shows

// The measures of a page that was made narrower to fit, as they were before.
struct FittedPage {
    explicit FittedPage(Report& p)
        : cpi(p.r.cpi),
          pitch(p.pws->G_printer_pitch),
          cvt(p.pws->G_horz_pix_cvt),
          attributes(p.pws->G_printer_attributes)
    {
    }

    // Keep puts these back when print_on_paper returns. Each page and each copy is then fitted
    // from the full measures, and not from those of a page that was already made narrower.
    const Keep<u16> cpi, pitch;
    const Keep<u32> cvt, attributes;
};

// The lines lie behind the first byte of rd_buf, each pg_width bytes long, and a full one has no
// terminator, hence strnlen. Blanks at the end are filling and go, unless the page keeps them. In
// a line of blanks alone nothing is found, and npos + 1 is 0, which leaves it empty.
std::string line_text(const run_static& r, u32 line)
{
    const auto* start = reinterpret_cast<const char*>(r.rd_buf + 1 + line * r.pg_width);
    std::string text(start, strnlen(start, r.pg_width));
    if (!(r.page_flags & PG_KEEP_BLANKS)) text.resize(text.find_last_not_of(' ') + 1);
    return text;
}

// The printer's own codes: "{<" and a digit stand for bytes of its definition.
void put_printer_codes(const PWS* pws, std::string& text)
{
    constexpr i32 code_lines = 9;
    for (size_t at = text.find("{<"); at != text.npos; at = text.find("{<", at)) {
        std::string bytes;
        const char digit = at + 2 < text.size() ? text[at + 2] : '0';
        const int line = digit >= 'A' && digit <= 'F'   ? digit - 'A' + 10
                         : digit >= '0' && digit <= '9' ? digit - '0'
                                                        : 0;
        if (pws->ptrs && pws->ptrs->cur_MMD && line) {
            std::string_view codes = ctext(fdget(pws->ptrs->cur_MMD, code_lines, u16(line))).line();
            while (!codes.empty()) {
                const size_t comma = std::min(codes.find(','), codes.size());
                // The numbers stand between commas, and each gives one byte. One that reads as 0
                // is left out, since the text is handed on as a C string and would end there.
                if (const int byte = sbtol(std::string(codes.substr(0, comma)).c_str())) bytes += char(byte);
                codes.remove_prefix(std::min(comma + 1, codes.size()));
            }
        }
        // A code such as "{<1>>" is five signs long; one at the end of a line may be shorter. The
        // search goes on behind the bytes put in, so they are not taken for codes themselves.
        text.replace(at, std::min<size_t>(5, text.size() - at), bytes);
        at += bytes.size();
    }
}

// ---- lines on paper

struct Paper {
    // The place and the look of the next line. draw_line moves box.y down, so each pass over a
    // page needs a new Paper to begin at the top again. It copies dev_line, which therefore has to
    // be final by now.
    explicit Paper(Report& p)
    {
        PWS* pws = p.pws;
        const run_static& r = p.r;
        box.x = u16(r.org_x);
        // Without an origin the page starts at 0, or at 1 when a line is a single dot high.
        box.y = u16(r.org_y ? r.org_y : r.dev_line == 1);
        box.w = u16(std::max(GetDeviceCaps(pws->G_printerDC, PHYSICALWIDTH) - r.org_x, 0));
        box.d = r.dev_line;
        box.text_dy = i16(pws->G_report_txt_y);
        box.font_size = uchar(font_size(p));
        box.font_no = add_font(r.dev_face[0] ? r.dev_face : "ARIAL");
        box.font_flags = (r.text_layout ? 0x8000u : 0u) | (pws->G_printer_attributes & 7);
        colours.rgb_text = gbl->G_colors[0];
        colours.rgb_bottom = colours.rgb_top = colours.rgb_fill = gbl->G_colors[4];
    }
    // The device's size goes before the report's, and both before one that follows from the lines
    // per inch. An inch has 72 points: 8 lines give 9 points. Up to 6 lines it is 12, which also
    // keeps a value of 0 out of the division.
    static u32 font_size(const Report& p)
    {
        const u32 a = p.pws->G_printer_attributes, lpi = p.pws->G_printer_lpi;
        if (p.r.dev_font_size) return p.r.dev_font_size;
        if (p.env.pg_font_size) return p.env.pg_font_size;
        return a & PTR_LPI_8 ? 9 : a & PTR_LPI_10 ? 7 : lpi > 6 ? 72 / lpi : 12;
    }
    pcoord box{};
    pcolor colours{};
};

// Paper is drawn by the same routine that shows a field on the screen, here display only and one
// line high. For that time the thread's drawing context is the printer's.
void draw(Report& p, Paper& paper, const char* text)
{
    PWS* pws = p.pws;
    uchar picture[] = "~";
    INP field{};
    field.picture = picture;
    field.value = reinterpret_cast<uchar*>(const_cast<char*>(text));  // shown only
    field.options = PA_DISPLAY;
    field.dc = pws->G_printerDC;
    field.xyz = &paper.box;
    field.rgb = &paper.colours;
    field.box_lines = field.box_line = 1;

    // Taken first and so released last: the screen's context is back in hDC before anybody else
    // may draw.
    const DrawingLock drawing(pws);
    const Keep context(pws->hDC, pws->G_printerDC);
    const Keep selected_from(pws->G_drag_x1, i16(0));  // what is marked on the screen is not marked on paper
    const WithBits metrics(pws->G_3control, GC3_PRINTER_METRICS), line(pws->G_6control, GC6_PRINT_LINE),
        white(pws->G_2control, GC2_OVER_BOX);
    keyentry(&field);
}

// A field takes so much text; longer lines go on at a place where one of their items begins.
void draw_line(Report& p, Paper& paper, std::string text)
{
    if (text.find("{<") != text.npos) put_printer_codes(p.pws, text);
    // A page with a text layout shows no markup. It is removed in place, with one byte more for
    // the terminator, and the string is then cut to what is left.
    if (p.r.text_layout) {
        text.resize(text.size() + 1);
        strip_markup(reinterpret_cast<uchar*>(text.data()));
        text.resize(strlen(text.c_str()));
    }
    while (text.size() > longest_text) {
        const size_t item = text.rfind("{{x", longest_text);
        // A "{{x" at the very start is no place to cut: the piece would be empty and the loop
        // would not end. Then, as when there is none at all, the line is cut after 2000 signs.
        const size_t end = item && item != text.npos ? item : longest_text;
        draw(p, paper, text.substr(0, end).c_str());
        text.erase(0, end);
    }
    if (!text.empty()) draw(p, paper, text.c_str());
    // Empty lines move down, too; they hold the place of what was not printed.
    if (!(p.pws->G_4control & GC4_TEXT_AT_TOP)) paper.box.y = u16(paper.box.y + p.r.dev_line);
}

// Amounts that end beside the paper, and columns that begin there, would be lost without a word.
bool is_wider_than_paper(const Report& p)
{
    const run_static& r = p.r;
    const HDC dc = p.pws->G_printerDC;
    const i32 room = GetDeviceCaps(dc, PHYSICALWIDTH) - 2 * GetDeviceCaps(dc, PHYSICALOFFSETX) - r.org_x;
    const i64 columns = i64(std::max(room, 0)) * 100 / std::max<u32>(p.pws->G_horz_pix_cvt, 1);
    for (u32 line = 0; line < r.pg_lines; ++line) {
        const auto* start = reinterpret_cast<const char*>(r.rd_buf + 1 + line * r.pg_width);
        const std::string_view text(start, strnlen(start, r.pg_width));
        for (size_t at = text.find("{{"); at != text.npos && at + 3 < text.size(); at = text.find("{{", at + 2)) {
            const char code = char(text[at + 2] | 0x20);
            i64 column = 0;
            // Reads whole columns only, so that 6.00 counts as 6.
            for (size_t i = at + 3; i < text.size() && isdigit(uchar(text[i])); ++i)
                column = column * 10 + text[i] - '0';
            if ((code == 'x' && column >= columns) || (code == 'r' && column + 1 > columns)) return true;
        }
    }
    return false;
}

void fit_to_page(Report& p, const Paper& paper)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    // Places given in inches or millimetres are meant for the sheet as it is, and are not
    // squeezed.
    if (r.page_flags & (PG_INCHES | PG_MILLIMETRES) || !(r.fit_page || is_wider_than_paper(p))) return;
    const i32 ppi = i32(printer_dots(pws, LOGPIXELSX)), sheet = GetDeviceCaps(pws->G_printerDC, PHYSICALWIDTH);
    // A printer can't reach the edge, however small the margins are.
    const auto margin = [&](i32 wanted) {
        return std::max(ppi * wanted / 100, GetDeviceCaps(pws->G_printerDC, PHYSICALOFFSETX));
    };
    const i32 room = sheet - margin(pws->G_printer_left_margin) - margin(pws->G_printer_right_margin);
    if (room <= 0) return;
    // Narrower letters make a line shorter, too: measured until the pitch stays.
    for (int tries = 0; tries < 4; ++tries) {
        i32 widest = 0;
        {
            const DrawingLock drawing(pws);
            const Keep context(pws->hDC, pws->G_printerDC);
            // Each try measures from the same base of ten columns to the inch, so the shares don't
            // multiply from one try to the next. Only the pitch is carried over.
            pws->G_horz_pix_cvt = r.ppi * 10u;
            for (u32 line = 0; line < std::min<u32>(r.pg_lines, 12); ++line) {
                pcoord box = paper.box;
                const std::string text = line_text(r, line);
                if (!text.empty()) widest = std::max(widest, measure_text_xyz(2, text.c_str(), &box));
            }
        }
        if (!widest) return measure_units(p);
        // The width as thousandths of the room. At 300 dots per inch a line of 3000 dots in a room
        // of 2400 gives 1250, and the column shrinks from 3000 to 2400 hundredths of a dot. The
        // pitch is rounded up from 12.5 to 13. A line narrower than the room gets wider columns,
        // but the pitch doesn't go below 10.
        const i64 share = (i64(widest) * 1000 + (widest < room ? room - 1 : 0)) / room;
        pws->G_horz_pix_cvt = u32(i64(r.ppi) * 10000 / std::max<i64>(share, 1));
        r.cpi = u16(std::max<i64>((i64(widest) * 10 + room - 1) / room, 10));
        if (std::exchange(pws->G_printer_pitch, r.cpi) == r.cpi) return;
    }
}

// ---- a page

bool ends_page(const run_static& r, u32 line)
{
    static constexpr uchar mark[] = {1, 1, 1, 1};
    return !std::memcmp(r.rd_buf + 1 + line * r.pg_width, mark, sizeof mark);
}

// Sheets that follow one another in a file have as many lines as are written on them.
u32 lines_of_page(const run_static& r)
{
    u32 lines = r.pg_lines;
    if (!r.to_file || r.fit_mode != sheets_joined) return lines;
    while (lines && line_text(r, lines - 1).empty()) --lines;
    return std::min<u32>(lines + 1, r.pg_lines);
}

// What was shown, or made for a longer sheet, may have more lines than this paper: they stand closer, and none is lost.
void fit_lines(Report& p)
{
    run_static& r = p.r;
    const HDC dc = p.pws->G_printerDC;
    const i32 room = GetDeviceCaps(dc, PHYSICALHEIGHT) - 2 * GetDeviceCaps(dc, PHYSICALOFFSETY) - r.org_y;
    if (r.text_layout || room <= 0 || r.pg_lines * r.dev_line <= room) return;
    u32 used = 0;
    for (u32 line = 0; line < r.pg_lines && !ends_page(r, line); ++line)
        if (!line_text(r, line).empty()) used = line + 1;
    if (!used || used * r.dev_line <= u32(room)) return;
    // Rounded down, so that the last line still fits: 84 lines in a room of 3150 dots get 37 each
    // and take 3108. The units are measured again because they depend on the height of a line.
    r.dev_line = u16(std::max(u32(room) / used, 1u));
    measure_units(p);
}

// Serves both ways out: files get their lines through write_line, and paper through the Paper
// given here, which is null for files. An abort is looked for before each line, so a long page
// stops at once.
void render_lines(Report& p, Paper* paper, MMD* scratch)
{
    run_static& r = p.r;
    const u32 lines = lines_of_page(r);
    for (u32 i = 0; i < lines && !r.ptr_abort && !ends_page(r, i); ++i) {
        std::string text = line_text(r, i);
        // This mark ends the whole report and not just the page. It sets last_page, which lets
        // print_page finish the output once nothing is pending.
        if (text.starts_with("^^^^")) {
            if (r.to_file && is_open(r.out_file) && (r.page_flags & PG_KEEP_BLANKS)) {
                // Where blanks are kept, the last two bytes of the file, the line end, are taken
                // back before it closes.
                lseek_file(r.out_file, -2, 2);
                SetEndOfFile(r.out_file);
            }
            p.env.rpt_end = 1;
            r.last_page = 1;
            return;
        }
        if (r.to_file) write_line(p, text, scratch);
        if (paper && !r.to_file) draw_line(p, *paper, std::move(text));
    }
}

// Waits when memory runs short, so that the spooler can catch up. The table goes from the highest
// load down and the first match counts: 95 percent waits five seconds, and below 87 there is no
// wait.
void breathe()
{
    static constexpr struct {
        u32 load, ms;
    } pauses[] = {{97, 15000}, {96, 10000}, {95, 5000}, {94, 2000}, {93, 1000}, {91, 500}, {89, 250}, {87, 100}};
    MEMORYSTATUSEX status{};
    // Windows fills the structure only when its size, 64 bytes, is set beforehand.
    status.dwLength = 64;
    if (!GlobalMemoryStatusEx(&status)) return;
    for (const auto& [load, ms] : pauses)
        if (status.dwMemoryLoad >= load) return pause_ms(ms);
}

void end_printed_page(Report& p)
{
    run_static& r = p.r;
    {
        const LockWord lock(r.doc_lock);
        if (!r.page_open || !r.doc_open) return;
        // Cleared before the call, so that a page whose end fails is not ended a second time.
        r.page_open = 0;
        if (EndPage(p.pws->G_printerDC) < 1) {
            // Read at once, before the messages make calls of their own that could change it.
            const u32 error = GetLastError();
            put_status("Printer Error");
            message(MSGF_SERIOUS | MSGF_LOG, ("Printer Error " + std::to_string(error) + job_of(p.pws)).c_str());
            r.ptr_abort = abandoned_by_fault;
            return;
        }
    }
    // Outside the block of the lock, as the wait can take 15 seconds and others need doc_lock
    // meanwhile.
    breathe();
}

void print_on_paper(Report& p)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    // May end without a device or with the report given up, so both are checked before anything is
    // measured. The order after that matters: the height of the lines, then the kept measures,
    // then the Paper, and the fitting of the width, which measures with that Paper.
    setup_printer(0);
    if (!pws->G_printerDC || r.ptr_abort) return;
    measure_device(p);
    fit_lines(p);
    const FittedPage fitted(p);
    pws->G_4control &= ~(GC4_SECOND_PASS_ASKED | GC4_TEXT_PASS);
    {
        Paper paper(p);
        fit_to_page(p, paper);
        narrow_letters(p, paper.box);
        zap_current_pen();
        render_lines(p, &paper, nullptr);
    }
    // Text goes over translucent areas, wherever on the page they were drawn.
    if (!r.attr_4000 && (pws->G_4control & GC4_SECOND_PASS_ASKED)) {
        // The whole page is drawn once more with this bit set, from the top, after the first pass
        // has put down all areas. The spacing that the first pass left in the device is reset for
        // it.
        const WithBits text(pws->G_4control, GC4_TEXT_PASS);
        SetTextCharacterExtra(pws->G_printerDC, 0);
        SetTextJustification(pws->G_printerDC, 0, 0);
        Paper paper(p);
        render_lines(p, &paper, nullptr);
    }
    // Cleared again, or the next page would get a second pass that it didn't ask for.
    pws->G_4control &= ~(GC4_SECOND_PASS_ASKED | GC4_TEXT_PASS);
    zap_current_pen();
    end_printed_page(p);
}

void say_progress(Report& p)
{
    const run_static& r = p.r;
    if ((r.page_flags & PG_QUIET) || r.reprint) return;
    const std::string text = "Page " + std::to_string(r.out_pageno) + (r.last_page ? "  DONE" : " Spooling");
    put_status(text.c_str());
}

}  // namespace

// Sets the text and then shows the prompts for status and page number again, so that it is seen at
// once. Prompt numbers below 2 are passed over. The lock is held for both prompts together.
void say(ctext text)
{
    put_status(text);
    const DrawingLock drawing(krt_pws());  // as put_status does
    for (const u16 place : {krt_pws()->status_pmt, krt_pws()->pageno_pmt}) {
        if (place < 2) continue;
        const AtPrompt here(krt_pws(), place, 1);
        prompt(PF_VALUES | PF_VALUE, place);
    }
}

void say_finished(Report& p)
{
    if (!(p.r.page_flags & PG_QUIET)) say("Report Done");
}

void finish_output(Report& p)
{
    run_static& r = p.r;
    // Mail here means a PDF made by way of the printer; it is handed on like a file, though
    // to_file is off.
    const bool abandoned = r.ptr_abort, mails = r.to_email && r.to_pdf && r.to_printer && !r.to_file;
    if (r.doc_open) {
        if (abandoned)
            kill_print();
        else
            end_document(p);
    }
    if (r.to_file && is_open(r.out_file)) end_file(p);
    // Only a closed file is handed on. The flag is read again instead of using the value from
    // above, so that an error while closing stops this as well.
    if (!r.ptr_abort && (r.to_file || mails)) hand_on(p);
    // Done after an abort, too: the settings of the PDF printer must not stay changed.
    if (r.to_pdf) leave_pdf_printer(p);
    remove_cancel_button(p);
    if (!r.ptr_abort) say_finished(p);
    const bool is_watched = !(r.page_flags & PG_QUIET || r.reprint || p.pws->G_12control & GC12_BEHIND);
    if (!r.ptr_abort && r.to_pdf && !mails && is_watched) tell_pdf(r);
    r.pdf_wait = 0;
}

void render_page(Report& p, MMD* scratch)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    if (r.to_file) {
        ++r.out_pageno;
        say_progress(p);
        if (r.col_mode || r.to_csv) {
            // The columns are learned from the whole page before its first line is written, since
            // a heading may have fewer columns than the amounts below it.
            std::vector<std::string> lines;
            for (u32 i = 0; i < r.pg_lines && !ends_page(r, i); ++i) lines.push_back(line_text(r, i));
            learn_columns(p, lines);
        }
        if (r.reprint && r.to_word && r.out_pageno > 1) r.page_mark_due = 1;  // a sheet of paper each, as there
        render_lines(p, nullptr, scratch);
        // The next page begins at its own first row and column.
        r.text_row = r.text_col = 0;
        return;
    }
    if (!r.to_printer) return;
    // No copies asked for still means one. Each copy raises the page number, and a cancel is
    // noticed between two of them.
    for (u32 copy = std::max<u32>(pws->G_printer_copies, 1); copy && !is_cancelled(p); --copy) {
        ++r.out_pageno;
        say_progress(p);
        print_on_paper(p);
    }
}

// Called for each page that is ready. Once the last page is out, nothing is pending and the
// spooling is over, the call ends the report instead. A value of 0xFFFF for ff only takes over the
// flags and resets the width; a report for the screen goes to the viewer.
void print_page(ushort, ushort ff, MMD* scratch)
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    if (r.last_page && r.spool_pending <= 0 && r.spooling != 1) return finish_output(p);
    r.page_flags = p.env.pg_flags;
    pws->G_max_report_width = 0;
    if (ff == 0xFFFF) return;
    if (r.to_screen) return view_report(p, scratch);
    render_page(p, scratch);
}

// A report drops the page that it is building.
void RejectPage(ushort action)
{
    if (action)
        krt_pws()->G_7control |= GC7_REJECT_PAGE;
    else
        krt_pws()->G_7control &= ~GC7_REJECT_PAGE;
}

// Works in place: it reads from a copy and writes over the text, which never gets longer. Markup
// goes with all it holds and single braces go alone, so "{{x5}}ABC {b}" becomes "ABC b". A brace
// behind a backslash stays, and so does the backslash. If "{{" is never closed, the rest of the
// text is dropped.
void strip_markup(uchar* text)
{
    const std::string whole(ctext(text).whole());
    for (size_t i = 0; i < whole.size(); ++i) {
        const bool escaped = i && whole[i - 1] == '\\';
        if (!escaped && whole.compare(i, 2, "{{") == 0) {
            const size_t end = whole.find("}}", i);
            if (end == whole.npos) break;
            // On the second closing brace; the step of the loop then goes past it.
            i = end + 1;
        } else if (escaped || (whole[i] != '{' && whole[i] != '}')) {
            *text++ = uchar(whole[i]);
        }
    }
    *text = 0;
}
