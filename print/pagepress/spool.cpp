// Finished pages wait in a file until the print thread has brought them to their destination, so that a report goes on
// while its first pages are printed.
#include "internal.h"
#include "waiting_events.h"

// Keeps each finished page as an image of fixed size in a file, which a second thread reads and
// prints in the same order. spool_page() starts that thread with the first page, writes the image,
// raises spool_pending and signals spool_ready; print_pages() lowers the count again. end_spool()
// sets spool_complete and waits for spool_done before it closes the events. Both sides share
// run_static, and once ptr_abort is set, further pages are dropped while the report's code runs
// on.
static constexpr u32 trace_print_thread = 204;
static constexpr u16 random_digits = 8;

static bool leaves(const PWS* pws) { return (pws->G_2control & (GC2_STOP | GC2_RESTART)) || gbl->quit == 3; }

// ---- the file: images of pages, one behind the other

static HANDLE create_spool(PWS* pws, run_static& r)
{
    uchar folder[260] = {};
    GetTempPathA(sizeof folder, folder);
    // Each of up to 20 random names is tried in the temp folder first, then in G_dbpath.
    for (int tries = 0; tries < 20; ++tries) {
        random_(random_digits, "00000", "99999");
        for (const ctext where : {ctext(folder), ctext(gbl->G_dbpath)}) {
            auto* path = reinterpret_cast<uchar*>(r.spool_path);
            *path = 0;
            cpcat(259, path, where, "varno_zel_", pws->random_scr, ".kav", nullptr);
            if (slookup(path)) continue;  // of another report
            const HANDLE file = open_file(path, 20);
            if (!is_open(file)) continue;
            // Opened before the name is deleted, as it can't be found by name afterwards. A handle
            // of its own gives the print thread its own reading position, wherever the report is
            // writing. start_printing() checks whether this worked.
            r.spool_in = open_file(path, 16);
            // Only this report reads it: without a name it is gone with the process, whatever ends that.
            delete_file(path);
            return file;
        }
    }
    r.spool_path[0] = 0;
    return 0;
}

static void close_spool(run_static& r)
{
    // A second call finds spool_out at 0 and does nothing.
    if (!is_open(r.spool_out)) return;
    close_file(r.spool_out);
    close_file(r.spool_in);
    r.spool_out = r.spool_in = 0;
}

// ---- the print thread

static bool read_page(run_static& r)
{
    // Nothing in the file marks where a page begins, so reader and writer must agree on the size:
    // 66 lines of 200 characters make 13200 bytes. A short read counts as a failure.
    const u32 size = r.pg_lines * r.pg_width;
    if (read_file(r.spool_in, r.rd_buf + 1, size) != i32(size)) return false;
    r.rd_buf[1 + size] = ' ';
    r.rpt_restart = 0;
    return true;
}

static void show_texts(run_static& r)
{
    const auto take = [](char* text, void (*show)(ctext)) {
        if (*text) show(text);
        *text = 0;
    };
    take(r.ptr_status, put_status);
    take(r.ptr_pageno_text, put_pageno);
}

static void print_pages(void* workspace)
{
    PWS* pws = static_cast<PWS*>(workspace);
    run_static& r = *pws->stt;
    const u16 dbcur = get_thread_dbcur();
    const Record scratch(rctmp());
    while (!leaves(pws)) {
        // The event resets itself, and two signals may fall together, so spool_pending tells how
        // many pages there are. The limit on the wait lets the loop look at leaves() even if
        // nobody signals.
        krt_wait(r.spool_ready, 1000);
        while (r.spool_pending > 0 && !r.ptr_abort && !leaves(pws)) {
            if (!read_page(r)) {
                message(MSGF_SERIOUS | MSGF_LOG, "?Can't read the report's pages; it was not printed to its end.");
                r.ptr_abort = abandoned_by_fault;
                break;
            }
            show_texts(r);
            const WithBits own_lines(pws->G_4control, GC4_TEXT_AT_TOP,
                                     (Report(pws).env.pg_flags & PG_OWN_LINES) && r.to_printer && pws->G_printerDC);
            print_page(dbcur, 0, scratch);
            // Lowered after the page is printed, because wait_for_pages() takes 0 to mean that
            // nothing is in work.
            --r.spool_pending;
        }
        // No pending page is not yet the end: the report may still be filling the next one. It
        // takes spool_complete as well, or an abort.
        if (!r.ptr_abort && !(r.spool_complete && r.spool_pending <= 0)) continue;
        r.last_page = 1;
        r.spooling = 0;
        r.spool_pending = 0;
        print_page(dbcur, 0, scratch);  // nothing is left: this closes the document, or the file
        break;
    }
}

static void give_up_document(void* workspace)
{
    Report p(static_cast<PWS*>(workspace));
    abandon_document(p);
}

// Whatever ended the pages, nobody may wait for them any longer, and no file stays behind.
static void print_thread(void* workspace)
{
    PWS* pws = static_cast<PWS*>(workspace);
    run_static& r = *pws->stt;
    while (r.ptr_hold && !leaves(pws)) Sleep(1);
    r.ptr_thread_id = GetCurrentThreadId();
    // A fault in print_pages() comes back here as a nonzero result, so the steps below run either
    // way. Giving up the document has a guard of its own, since it may fault too.
    if (pf_guard(print_pages, pws, exception_trap)) {
        r.ptr_abort = abandoned_by_fault;
        free_drawing(pws);
        pf_guard(give_up_document, pws, exception_trap);
        close_output(r);
    }
    close_spool(r);
    r.spool_pending = 0;
    r.spooling = r.pdf_wait = 0;
    if (!r.keep_texts && pws->screenMMD && !leaves(pws)) {
        put_status("");
        put_pageno("");
    }
    reset_ctrlc();
    free_drawing(pws);
    pws->G_2control &= ~(GC2_SINGLE_CLICKS | GC2_HOME_END_LEAVE);
    r.pg_started = 0;
    close_database();
    pws->G_10control |= GC10_PRINT_ENDED;
    r.ptr_thread_id = 0;
    // Copied while r may still be read, as the event has to be set after ptr_thread_on is cleared.
    const HANDLE done = r.spool_done;
    r.ptr_thread_on = 0;  // from now on the report may be gone
    SetEvent(done);
}

static bool start_printing(PWS* pws, run_static& r)
{
    pws->random_seed = 0;
    r.spool_out = create_spool(pws, r);
    if (!r.spool_out) {
        message(MSGF_SERIOUS | MSGF_LOG, "?Can't create a file for the report's pages. The report was not printed.");
        return false;
    }
    r.spool_ready = CreateEventA(nullptr, 0, 0, nullptr);
    r.spool_done = CreateEventA(nullptr, 0, 0, nullptr);
    // Set before the thread starts: a quick thread could clear it before krt_thread() returns, and
    // a later 1 would then stay.
    r.ptr_thread_on = 1;
    if (is_open(r.spool_in) && krt_thread(trace_print_thread, pws, print_thread, pws)) return true;
    r.ptr_thread_on = 0;
    close_spool(r);
    close_file(r.spool_ready);
    close_file(r.spool_done);
    // With spool_ready at 0, end_spool() waits for no thread.
    r.spool_ready = r.spool_done = 0;
    message(MSGF_SERIOUS | MSGF_LOG, "The report can't be printed.");
    return false;
}

// ---- the report's side

static void finish_line(uchar* line, u32 width, u32 flags)
{
    // Done before the blanks are cut, so that carets at the end of a line go with them.
    if (flags & PG_CARET_BLANK) std::replace(line, line + width, uchar('^'), uchar(' '));
    if (flags & PG_KEEP_BLANKS) return;
    u32 end = width;
    while (end && line[end - 1] == ' ') --end;
    // The line keeps its width in the file; a 0 marks its end. A line filled to its last character
    // gets none.
    if (end < width) line[end] = 0;
}

// What stands below the last line goes along with it, so many lines further down.
static void join_lines_below(Report& p)
{
    run_static& r = p.r;
    if (!(p.env.pg_flags & PG_UNITS_DOWN)) return;
    const auto text_of = [&r](u32 line) {
        const auto* start = reinterpret_cast<const char*>(r.pg_buf + 1 + line * r.pg_width);
        const std::string_view text(start, r.pg_width);
        return std::string(text.substr(0, text.find_last_not_of(' ') + 1));
    };
    std::string last = text_of(r.pg_lines - 1u);
    const size_t before = last.size();
    for (u32 below = 1; below <= lines_below; ++below) {
        const std::string text = text_of(r.pg_lines - 1 + below);
        if (text.empty()) continue;
        char move[24];
        const bool units = p.env.pg_flags & (PG_INCHES | PG_MILLIMETRES);
        // At 6 lines to the inch, the second line below is 2 lines, 0.33 inches or 8.47
        // millimetres down.
        const double down = !units ? below : (p.env.pg_flags & PG_INCHES ? 1 : 25.4) * below / std::max<u32>(r.lpi, 1);
        std::snprintf(move, sizeof move, "{{v%.2f}}", down);
        // Skipping the three characters "{{v" leaves the number with its closing braces, so
        // "{{v0.33}}" is followed behind the text by "{{v-0.33}}". The next text then starts from
        // the height of the last line again.
        const std::string whole = move + text + "{{v-" + (move + 3);
        // A text that has no room is left out whole, so no code is cut in two; a shorter one from
        // further down may still fit.
        if (last.size() + whole.size() <= r.pg_width) last += whole;
    }
    if (last.size() > before) std::memcpy(r.pg_buf + 1 + (r.pg_lines - 1) * r.pg_width, last.data(), last.size());
}

static bool write_page(Report& p)
{
    run_static& r = p.r;
    // Must come before finish_line(), whose 0 behind a text would count as part of it here.
    join_lines_below(p);
    for (u32 i = 0; i < r.pg_lines; ++i) finish_line(r.pg_buf + 1 + i * r.pg_width, r.pg_width, p.env.pg_flags);
    const u32 size = r.pg_lines * r.pg_width;
    // The third page of 66 lines by 200 starts at 132 * 200 = 26400. Each try seeks there again,
    // so a page written in part is written over.
    const i64 place = i64(r.spool_lines) * r.pg_width;
    for (int tries = 0; tries < 50; ++tries) {
        if (lseek_file(r.spool_out, place) == place && write_file(r.spool_out, r.pg_buf + 1, size) == i32(size))
            return true;
        Sleep(1);
    }
    message(MSGF_SERIOUS | MSGF_LOG, "?Disk full spooling report printer file");
    return false;
}

// The viewer on the print thread shows how much there is by now.
static void widen_scroll_range(PWS* pws, run_static& r)
{
    if (!r.to_screen || !r.rsp_prompt || !r.view_open || page(0) != 2) return;
    // The highest line that can stand at the top: 132 lines in a view of 40 give 92.
    const i32 most = i32(r.spool_lines) - r.view_rows;
    set_scrollbar_range(u16(r.rsp_prompt + 2), std::max(most, 0));
    const i16 lock = lock_DC(pws);
    if (lock > 0) return;
    set_thumb_position(u16(r.rsp_prompt + 2), i32(r.view_top), -1);
    if (!lock) free_drawing(pws);
}

static void next_page(Report& p)
{
    // Dropped pages come through here too, so the page number counts on. With pg_started at 0, the
    // next print statement begins a blank page.
    p.r.pg_started = 0;
    p.r.hdr_done = p.r.ftr_done = 0;
    ++p.env.page;
    p.env.line = 0;
}

void spool_page(PWS* pws)
{
    Report p(pws);
    run_static& r = p.r;
    const InUse in_use(pws);
    pws->G_10control &= ~GC10_BUSY;
    if (r.ptr_abort) return next_page(p);
    if (pws->G_7control & GC7_REJECT_PAGE) {
        // The request holds for one page.
        pws->G_7control &= ~GC7_REJECT_PAGE;
        return next_page(p);
    }
    if ((!r.spool_ready && !start_printing(pws, r)) || !write_page(p)) {
        r.ptr_abort = abandoned_by_fault;
        return next_page(p);
    }
    next_page(p);
    // Reckoned before spool_lines grows: 132 lines already there, 66 to a page, make this page 3.
    r.spool_pageno = r.spool_lines / r.pg_lines + 1;
    r.spool_lines += r.pg_lines;
    put_pageno(sltob(i32(r.spool_pageno)));
    widen_scroll_range(pws, r);
    // Raised once the page is in the file and before the signal, or the print thread could read a
    // page that isn't there yet.
    ++r.spool_pending;
    SetEvent(r.spool_ready);
}

void wait_for_pages(Report& p)
{
    // The print thread would wait for itself, since it is the one that lowers the count.
    if (p.is_print_thread()) return;
    free_drawing(p.pws);
    while (p.r.spool_pending > 0 && p.r.ptr_thread_on && gbl->quit != 3) pause_ms(1);
}

void end_spool(PWS* pws)
{
    Report p(pws);
    run_static& r = p.r;
    if (p.is_print_thread()) return;
    if (r.spool_ready) {
        // Set before the signal, so that the thread it wakes finds it.
        r.spool_complete = 1;
        SetEvent(r.spool_ready);
        // The last page may have come too soon behind others to be counted on the screen. The viewer's thread does it.
        if (r.to_screen && r.view_open) queue_event(pws, KEY_481);
        free_drawing(pws);
        const HANDLE done = r.spool_done;
        // When the program quits, the events stay open, because the thread may still signal them.
        while (!krt_wait(done, 1000))
            if (gbl->quit == 3) return;
        close_file(r.spool_ready);
        close_file(r.spool_done);
        r.spool_ready = r.spool_done = 0;
    }
    // Reached with an open document when the print thread left before its closing call.
    if (r.doc_open) r.ptr_abort ? abandon_document(p) : end_document(p);
    remove_cancel_button(p);  // also of a report that no printer took
    r.run_guard = 1000;
    r.rpt_started = r.spooling = r.pg_started = 0;
    r.hdr_done = r.ftr_done = 0;
    // The next report of this screen starts afresh.
    r.last_page = 0;
    r.spool_complete = 0;
    p.env.rpt_end = 0;
    p.env.line = p.env.col = 0;
    p.env.page = 1;
    if (r.to_file) back_to_printer(p);
}
