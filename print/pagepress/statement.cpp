// The print statement: puts the values of a running report on its page, with headers and footers where they belong.
#include "internal.h"

namespace
{

// Takes a value from the report's code and operand stack and sets it in the page buffer, or passes
// it to place_in_file() for a file. rm_rprint() is the way in: it begins page and report where
// needed, then prints an item, ends a page or ends the report, as ff says. Full pages go to
// spool_page(). Headers, footers and the end section are code of the report, run by pt_header(),
// whose items come back through rm_rprint(); in_section, hdr_done and ftr_done keep a section from
// starting itself again.
enum : u32 {  // rpt_mode
    AT_COLUMN = 1,
    AT_PLACE = 2,
    CENTRED_ON_LINE = 3,
    CENTRED = 4,
    KIND = 7,
    ITEM_FROM_TABLE = 0x8,
    STAY_ON_LINE = 0x10,
    FIXED_WIDTH = 0x20,
};

// As page_header is 0, in_footer can't tell a header from the ordinary code; in_section does that.
enum : ushort { page_header = 0, page_footer = 1, ends_the_report = 2 };  // sections; in_footer holds the last two

bool has_no_more_headings(const run_static& r) { return r.fit_mode == heading_printed || r.fit_mode == lines_alone; }

// One value on its way to the page. The sections that may run before it is placed use the same data area.
struct Item {
    std::string text;
    u32 kind = 0, width = 0;
    i32 value[2] = {};
    bool is_fixed = false;
};

Item take_item(Report& p)
{
    run_static& r = p.r;
    const uchar* data = r.env_MMD->MMD_buf;
    // With the stack used up, an operand is 0, which stands for no operand: the text stays empty,
    // or the value 0.
    const auto next_operand = [&] { return r.arg_top < std::size(r.arg_ofs) ? r.arg_ofs[r.arg_top++] : 0; };
    Item item;
    item.kind = r.rpt_mode & KIND;
    item.is_fixed = r.rpt_mode & FIXED_WIDTH;
    u32 place = 0;
    if (r.rpt_mode & ITEM_FROM_TABLE) {
        place = next_operand();
        r.rpt_mode &= u16(~ITEM_FROM_TABLE);
    } else if (r.code) {
        // The order is fixed: first the item's place, then its width from the code, then the
        // operands. pc must end up behind all of them, since the program goes on there.
        place = r.code[r.pc++];
    }
    if (place) item.text = ctext(data + place).whole();
    if (item.is_fixed && r.code) item.width = r.code[r.pc++];
    // AT_PLACE takes a column and then a line, AT_COLUMN a column, CENTRED_ON_LINE a line; the
    // other kinds take none.
    const int values = item.kind == AT_PLACE ? 2 : item.kind == AT_COLUMN || item.kind == CENTRED_ON_LINE;
    for (int i = 0; i < values; ++i) {
        ushort word = 0;
        if (const u32 at = next_operand()) std::memcpy(&word, data + at, 2);
        item.value[i] = word;
    }
    return item;
}

void begin_page(Report& p)
{
    run_static& r = p.r;
    r.pg_empty = r.pg_new = r.pg_started = 1;
    // pg_buf needs size + 9 bytes: one before the first line, the lines with those below the page,
    // and eight zeros behind.
    const u32 size = r.pg_width * (r.pg_lines + lines_below);
    std::memset(r.pg_buf, ' ', size + 1);
    std::memset(r.pg_buf + size + 1, 0, 8);
}

// Chosen earlier but not opened, or none at all: a report never goes nowhere.
void open_destination(Report& p)
{
    run_static& r = p.r;
    PWS* pws = p.pws;
    if (r.to_printer || r.to_screen || r.to_file || !pws->screenMMD) return;
    ini_G_printers();
    pws->ptrs->open_device = 1;
    uchar name[201] = {};
    r.to_printer = ptr_select(name, 16, 0, 0);
    if (r.to_printer) return;
    const std::string gone = pws->ptrs->device_name;
    message(
        MSGF_SERIOUS | MSGF_LOG,
        (gone.empty() ? "No printer selected" : "The report was not printed. This printer can't be reached:\n" + gone)
            .c_str());
    // The item in hand still goes into the page buffer; spool_page() then drops the page.
    r.ptr_abort = abandoned_by_fault;
}

void begin_report(Report& p)
{
    run_static& r = p.r;
    r.rpt_started = 1;
    if (p.pws->inps) p.pws->inps->break_esc = 0;  // pressed before, it meant something else
    // A file still open is used again from its start. Both handles go back to 0, or the reader
    // would miss the first page.
    if (is_open(r.spool_out)) {
        lseek_file(r.spool_out, 0);
        truncate_file(r.spool_out);
        lseek_file(r.spool_in, 0);
    }
    r.spool_lines = 0;
    r.spool_pending = 0;
    r.spool_complete = 0;
    r.too_long_said = 0;
    forget_columns(r);
    r.zoom = p.env.pg_zoom && r.to_screen ? p.env.pg_zoom : 78;
    open_destination(p);
    refresh_layout(p.pws);
}

// Byte 0 of the buffer belongs to no line. The line number is not checked here, so callers keep it
// below pg_lines + lines_below.
uchar* line_of(const run_static& r, u32 line) { return r.pg_buf + 1 + line * r.pg_width; }

// The length up to the last character that is no blank, 0 for a blank line. With 5 characters in a
// width of 200 it goes back to 8 in steps of eight, then one by one to 5.
u32 used(const uchar* line, u32 width)
{
    static constexpr uchar blanks[] = "        ";
    while (width >= 8 && !std::memcmp(line + width - 8, blanks, 8)) width -= 8;
    while (width && line[width - 1] == ' ') --width;
    return width;
}

// Where the next text goes on.
u16 end_of_line(const run_static& r, u32 number)
{
    const uchar* line = line_of(r, number);
    const u32 size = used(line, r.pg_width);
    i32 end = 0;
    // For a file, the column that the texts reach counts, not the characters stored. They need not
    // stand in order, so the furthest end wins.
    if (r.to_file)
        for (const Text& text : texts_in({reinterpret_cast<const char*>(line), size})) end = std::max(end, text.end());
    return u16(end ? end : size);
}

void say_too_long(Report& p)
{
    // Said once in a report; begin_report() clears the mark.
    if (std::exchange(p.r.too_long_said, u16(1))) return;
    message(MSGF_TIMED, "Report line too long for page buffer!");
}

// A code that is cut would be printed as text.
void cut(std::string& text, size_t room)
{
    // The text must be longer than room, as resize() would otherwise fill it up with zeros.
    // "ab{{x12}}" cut to 6 is "ab{{x1", and the open code goes too, which leaves "ab".
    text.resize(room);
    const size_t open = text.rfind("{{");
    if (open != text.npos && text.find("}}", open) == text.npos) text.resize(open);
}

// Counts what is seen of a text: "{{x5}}Sum" gives 3. A single brace counts if a backslash stands
// before it.
size_t visible(std::string_view text)
{
    size_t count = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text.substr(i, 2) == "{{" && text.find("}}", i) != text.npos)
            i = text.find("}}", i) + 1;
        else if ((text[i] != '{' && text[i] != '}') || (i && text[i - 1] == '\\'))
            ++count;
    }
    return count;
}

std::string with_decimals(i32 hundredths)
{
    char text[24];
    // The sign is written apart, because -50 / 100 is 0 and would lose it: -50 becomes "-0.50".
    std::snprintf(text, sizeof text, "%s%d.%02d", hundredths < 0 ? "-" : "", std::abs(hundredths) / 100,
                  std::abs(hundredths) % 100);
    return text;
}

std::string position(i32 hundredths)
{
    // 1250 becomes "{{x12.50}}", but 0 becomes "{{x0}}", the form that append() looks for at the
    // end of a text.
    return "{{x" + (hundredths ? with_decimals(hundredths) : std::string("0")) + "}}";
}

// Centred around the report's middle column. Unless characters are counted, the place depends on the font.
void centre(Report& p, Item& item)
{
    run_static& r = p.r;
    pg_env& env = p.env;
    const size_t first = item.text.find_first_not_of(' ');
    // Blanks at either end would push the text off the middle.
    item.text = first == item.text.npos ? "" : item.text.substr(first, item.text.find_last_not_of(' ') + 1 - first);
    if (r.text_layout || item.is_fixed) {
        // 11 visible characters around column 40 begin at 40 - 5 = 35.
        env.col = u16(std::max(env.mid_col - i32(visible(item.text) / 2), 0));
        return;
    }
    const bool on_paper = !r.to_screen && !r.to_file && p.pws->G_printerDC;
    i32 width;
    {
        const DrawingLock drawing(p.pws);
        const WithBits metrics(p.pws->G_3control, GC3_PRINTER_METRICS);
        // Widths are measured with the printer's context when the text goes to paper, and with the
        // workspace's own otherwise, as the same font may run wider on one than on the other.
        const Keep context(p.pws->hDC, on_paper ? p.pws->G_printerDC : p.pws->hDC);
        const AtPrompt area(p.pws, r.rsp_prompt ? r.rsp_prompt : p.pws->G_prompt, p.pws->G_fldlin);
        width = measure_text(on_paper ? 2 : 1, item.text.c_str(), env.pg_font, 0, env.pg_font_size, 0);
    }
    // Keeps the divisions below from dividing by 0.
    if (!r.ppi) r.ppi = 600;
    // Hundredths, of a column or of the report's unit.
    const i32 place = env.pg_flags & PG_INCHES ? env.mid_col - width * 100 / r.ppi / 2 + env.margin
                      : env.pg_flags & PG_MILLIMETRES
                          ? env.mid_col - width * 2540 / r.ppi / 2 + env.margin
                          : (env.mid_col + env.margin) * 100 - r.cpi * width * 100 / r.ppi / 2;
    // In columns, a width of 600 at 600 to the inch and 10 characters to the inch, around column
    // 40 without margin, gives 4000 - 500 = 3500, so "{{x35.00}}". A text too wide for its place
    // starts at 0.
    item.text = position(std::max(place, 0)) + item.text;
    // The place, margin included, now stands in the text itself.
    env.col = 0;
}

// Where the visible column of a line stands in its text, codes and all.
u32 place_of_column(const uchar* line, u32 width, u32 column)
{
    const std::string_view text(reinterpret_cast<const char*>(line), width);
    size_t i = 0;
    for (u32 seen = 0; i < width; ++i) {
        if (text.substr(i, 2) == "{{" && text.find("}}", i) != text.npos) {
            i = text.find("}}", i) + 1;
        } else if ((text[i] != '{' && text[i] != '}') || (i && text[i - 1] == '\\')) {
            // In "{{x5}}AB", column 1 is the B at index 7. Codes just before the wanted character
            // are passed over, and a column that isn't there gives width, which write_over() turns
            // away.
            if (seen++ == column) break;
        }
    }
    return u32(i);
}

void write_over(Report& p, const Item& item, u32 start)
{
    run_static& r = p.r;
    uchar* line = line_of(r, p.env.line);
    // Column 0 is taken as it is, so a text there goes in front of codes that begin the line.
    // Items of fixed width count stored characters, codes and all.
    if (!item.is_fixed && start) start = place_of_column(line, r.pg_width, start);
    if (start >= r.pg_width) return;
    std::string text = item.text;
    // Cut to its width but not filled up: behind a shorter text, what stood there stays.
    if (item.is_fixed) text.resize(std::min<size_t>(item.width, text.size()));
    if (text.size() > r.pg_width - start) {
        cut(text, r.pg_width - start);
        say_too_long(p);
    }
    // Codes that stand where the text goes move behind it, whole.
    std::string codes;
    const std::string_view there(reinterpret_cast<const char*>(line), r.pg_width);
    size_t end = start + text.size();
    for (size_t open = there.find("{{", start); open != there.npos && open < end; open = there.find("{{", open + 1)) {
        const size_t close = there.find("}}", open);
        if (close == there.npos) break;
        codes += there.substr(open, close + 2 - open);
        // A code may reach beyond the text, and its rest must not stay behind. "WXYZ" over
        // "AB{{x5}}CD" ends at 8, not 4, and gives "WXYZ{{x5}}CD".
        end = std::max(end, close + 2);
    }
    if (!codes.empty()) {
        std::string rest(there.substr(end));
        std::string whole = text + codes + rest;
        // What the codes push over the edge of the line is lost; a shorter line is filled with
        // blanks, so that nothing old shows behind it.
        whole.resize(r.pg_width - start, ' ');
        text = whole;
    }
    std::memcpy(line + start, text.data(), text.size());
}

// A backslash that ends a text, typed or left of a brace that was cut off, would turn the code behind it into text.
void free_codes(std::string& text)
{
    // Before three braces the backslash belongs to the first, and the code begins with the other
    // two, so it stays.
    for (size_t at = text.find("\\{{"); at != text.npos; at = text.find("\\{{", at + 1))
        if (at + 3 < text.size() && text[at + 3] != '{') text.erase(at, 1);
}

void append(Report& p, const Item& item, i32 start)
{
    run_static& r = p.r;
    const u32 flags = p.env.pg_flags;
    const bool needs_place = start || !(flags & PG_NO_PREFIX) || item.kind;
    const std::string_view text = item.text;
    const bool resets = text.size() > 5 && !text.ends_with("{{x0}}") && !(flags & (PG_PLAIN | PG_NO_PREFIX));
    // Column 12 with a margin of 3 gives "{{x15.00}}". Texts are stored in the order they are
    // printed, and this code, not their place in the line, says where they stand.
    std::string whole = needs_place ? position(start * 100) : std::string();
    whole += text;
    if (resets) whole += "{{z}}";
    free_codes(whole);
    uchar* line = line_of(r, p.env.line);
    // Blanks that end the text before are not counted, so the new one is written over them.
    const u32 from = used(line, r.pg_width);
    if (whole.size() > r.pg_width - from) {
        cut(whole, r.pg_width - from);
        say_too_long(p);
    }
    std::memcpy(line + from, whole.data(), whole.size());
}

void place_item(Report& p, Item& item)
{
    run_static& r = p.r;
    pg_env& env = p.env;
    const u16 line_before = env.line;
    if (item.kind == AT_COLUMN || item.kind == AT_PLACE) env.col = u16(item.value[0]);
    if (item.kind == AT_PLACE) env.line = u16(item.value[1]);
    if (item.kind == CENTRED_ON_LINE) env.line = u16(item.value[0]);
    if (item.kind >= CENTRED_ON_LINE) centre(p, item);

    // A negative margin can't take a text off the left edge.
    const i32 start = std::max(env.margin + env.col, 0);
    // With PG_UNITS_DOWN, a few lines below the page can be filled too; spooling joins them to the
    // last line.
    const u32 last = env.pg_flags & PG_UNITS_DOWN ? r.pg_lines + lines_below : r.pg_lines;
    // An item outside the page is left out, yet the line moves on below as if it had been printed.
    if (u32(start) < r.pg_width && env.line < last) {
        if (r.to_file)
            free_codes(item.text), place_in_file(p, item.text);
        else if (item.is_fixed || r.text_layout)
            write_over(p, item, u32(start));
        else
            append(p, item, start);
        // Cleared by a text that was placed, so end_page() spools no page that got none.
        r.pg_empty = 0;
    }
    r.item_done = 1;
    if (r.rpt_mode & STAY_ON_LINE) {
        env.col = env.line < last ? end_of_line(r, env.line) : u16(0);
        return;
    }
    env.col = 0;
    env.line = item.kind == AT_PLACE || item.kind == CENTRED_ON_LINE ? line_before : u16(env.line + 1);
}

void print_header(Report& p)
{
    // Marked as done before it runs, because the header's own items come through here as well.
    if (std::exchange(p.r.hdr_done, uchar(1))) return;
    if (!p.env.hdr_code) return;
    // What ends a report may begin a sheet, which says what it belongs to.
    const Keep section(p.r.in_section, uchar(0));
    // pt_header() would turn back with in_section set, and it clears in_footer when it ends. Both
    // have their old values again once the header is through.
    const Keep end(p.r.in_footer, u16(0));
    pt_header(page_header, 0);
}

void print_footer(Report& p)
{
    if (std::exchange(p.r.ftr_done, uchar(1))) return;
    if (!p.env.ftr_code) return;
    // pt_header() adds the lines of the footer to this one.
    p.env.line = p.r.pg_bottom;
    pt_header(page_footer, 1);
}

void print_item(Report& p)
{
    run_static& r = p.r;
    pg_env& env = p.env;
    // Taken before anything else runs, so pc and stack are past the item even if the page change
    // below gives up.
    Item item = take_item(p);
    const bool names_line = item.kind == AT_PLACE || item.kind == CENTRED_ON_LINE;
    // What ends a report may need one more page; a footer has only the room that was kept for it.
    while (!names_line &&
           (r.in_footer == ends_the_report ? env.line >= r.pg_lines : !r.in_section && env.line >= r.pg_bottom)) {
        if (!r.in_section) print_footer(p);
        spool_page(p.pws);
        if (r.ptr_abort) return;
        begin_page(p);
    }
    if (r.in_footer && !names_line) env.line = std::min(env.line, u16(r.pg_lines - 1));
    // After the change of page, so that the heading stands on the item's own page and moves the
    // item down below it.
    print_header(p);
    place_item(p, item);
}

void end_page(Report& p)
{
    run_static& r = p.r;
    // A page whose heading has not come yet gets no footer either.
    if (r.hdr_done && !r.ptr_abort) print_footer(p);
    if (p.env.rpt_end) {
        if (p.env.end_code && !r.ptr_abort) pt_header(ends_the_report, 1);
        r.last_page = 1;
        p.env.page = 1;
    }
    // Two page ends in a row leave no blank sheet between them.
    if (!r.pg_empty) spool_page(p.pws);
}

}  // namespace

void rm_rprint(ushort, ushort ff)
{
    enum { item = 0, ends_page, begins_next, ends_report, finishes = 0xFFFF };
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    pg_env& env = p.env;
    // Where all lines have their places, the next sheet would be written into the last one.
    if (env.pg_flags & PG_SHEETS && (r.fit_mode == heading_once || (r.fit_mode == lines_alone && !env.hdr_code)))
        r.fit_mode = sheets_joined;
    const bool one_page = has_no_more_headings(r);
    r.pg_bottom = one_page || r.fit_mode == heading_once ? r.pg_lines : env.ftr_line;
    // A footer line of 0, or one beyond the page, leaves the whole page to the text.
    if (!r.pg_bottom || r.pg_bottom > r.pg_lines) r.pg_bottom = r.pg_lines;
    const bool ends = ff == ends_report || ff == finishes;
    // Without further headings, the report's own page ends are passed over until the page is full;
    // the end of the report still goes through.
    if (one_page && env.line < r.pg_bottom && ff && !ends && !env.rpt_end) return;
    if (!r.wk1_MMD ||
        (r.to_screen ? r.ptr_abort != 0
                     : is_cancelled(p))) {  // nothing more comes out, but the code goes on behind the item
        // Called for what it moves: pc and arg_top have to pass the item, or the program would
        // read its operands as the next code.
        if (ff == item) take_item(p);
        // Even a report that was given up waits for its print thread and resets its state.
        if (ends) end_spool(pws);
        return;
    }
    if (r.to_screen && (env.pg_flags & PG_NO_SCREEN)) rpt_setup("D");
    r.item_done = 0;
    if (!r.pg_started) begin_page(p);
    if (!r.rpt_started) begin_report(p);
    switch (ff) {
        case item:
            print_item(p);
            break;
        case ends_page:
        case begins_next:
            end_page(p);
            if (ff == begins_next && !r.ptr_abort) {
                if (!r.pg_started) begin_page(p);
                // This heading comes at once, even if no item follows on the page.
                print_header(p);
            }
            break;
        case ends_report:
        case finishes:
            r.last_page = 1;
            // Makes end_page() run the end section; end_spool() clears it for the next report.
            env.rpt_end = 1;
            end_page(p);
            end_spool(pws);
            break;
        default:
            // Starts the page afresh without spooling it: the next begin_page() blanks what it
            // held.
            env.line = env.col = 0;
            r.hdr_done = r.ftr_done = 0;
            r.pg_started = 0;
    }
    r.hdr_lines = 0;
}

// Runs a section of the report's program.
void pt_header(ushort type, ushort)
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    pg_env& env = p.env;
    // A page with its heading ends as the report does, with the sums of all.
    const bool ends_here = type == ends_the_report && r.fit_mode == heading_printed && !(env.pg_flags & PG_PLAIN);
    if (r.in_section || (has_no_more_headings(r) && !ends_here)) return;
    r.in_section = 1;
    const u16 line = env.line;
    {
        // The section runs on the same program counter and stacks as the report, which must find
        // them as they were when it goes on behind its print statement.
        const Keep pc(r.pc), top(r.arg_top), depth(r.run_depth);
        if (r.run_depth) r.run_stack[--r.run_depth] = 0;  // the return that brings the section back here
        const Keep mark(r.run_mark, u16(0)), mode(r.rpt_mode), selects(r.select_flags, u16(1));
        const Keep done(r.item_done);
        const u16 guard = r.run_guard;
        r.run_guard = 100;
        if (type == page_header) {
            r.pc = env.hdr_code;
            // The heading counts its own lines from 0; the report's line is added afterwards.
            env.line = 0;
            // From here on has_no_more_headings() holds, so no second heading or page footer runs.
            if (r.fit_mode == heading_once) r.fit_mode = heading_printed;
            if (r.to_word && env.page > 1) r.page_mark_due = 1;
        } else {
            r.pc = type == page_footer ? env.ftr_code : env.end_code;
            if (type == page_footer) env.line = env.ftr_line;
            r.in_footer = type;
        }
        runcode();
        r.in_footer = 0;
        if (r.run_guard) r.run_guard = guard;  // 0: the user has broken off the report meanwhile
    }
    if (type == page_header) r.hdr_lines = env.line;
    if (type == page_header) env.line = u16(env.line + line);
    // Adds what the footer printed: begun at 60 and ended at 62, it moves a line of 58 to 60.
    if (type == page_footer) env.line = u16(env.line + line - env.ftr_line);
    r.in_section = 0;
}

void clearline()
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    const Report p(pws);
    if (p.r.pg_buf && p.env.line && p.env.line < p.r.pg_lines + lines_below)
        std::memset(line_of(p.r, p.env.line), ' ', p.r.pg_width);
}
