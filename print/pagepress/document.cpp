// The printer's document of a report: opened with the first page, ended or abandoned with the last.
#include "ini_values.h"
#include "internal.h"
#include "waiting_events.h"

namespace
{

void tell(const char* status, const std::string& text)
{
    put_status(status);
    message(MSGF_SERIOUS | MSGF_LOG, text.c_str());
}

std::string device_of(const PWS* pws) { return pws->ptrs ? pws->ptrs->device_name : ""; }

// The PDF printer looks up the name of its file when a document begins. Only for that moment it is ours, so that
// other programs' files, and a second report's, keep their own.
class PdfName
{
public:
    explicit PdfName(run_static& r) : lock_(in_use)
    {
        if (!r.to_pdf || !*r.out_path || pdf_ini_off) return;
        get_station_setting("PDF995 PATH", ini_, 259);
        if (!*ini_) cpn("c:\\pdf995\\res\\pdf995.ini", ini_, 259);
        named_ = true;
        for (int i = 0; i < 2; ++i) GetPrivateProfileStringA(section, keys[i], "", before_[i], sizeof before_[i], ini_);
        const bool is_title = !strcmp(r.doc_name, std::string(r.out_path).substr(0, sizeof r.doc_name - 1).c_str());
        claim_number(r);
        if (is_title) cpn(r.out_path, reinterpret_cast<uchar*>(r.doc_name), sizeof r.doc_name - 1);
        put(r.out_path, r.out_path);
    }
    ~PdfName()
    {
        if (named_) put(before_[0], before_[1]);
    }

private:
    void put(const char* output, const char* user)
    {
        const IniValue values[] = {{keys[0], output}, {keys[1], user}};
        pf_write_values(section, values, ini_);
    }
    static constexpr const char *section = "Parameters", *keys[] = {"Output File", "User File"};
    static inline i32 in_use = 0;
    const LockWord lock_;
    bool named_ = false;
    uchar ini_[260] = {};
    char before_[2][260] = {};
};

// The name that its document had taken is free again when no pages came.
void free_pdf_name(const run_static& r)
{
    if (!r.to_pdf || !*r.out_path || pdf_ini_off) return;
    const HANDLE file = open_file(r.out_path, 2);
    if (!is_open(file)) return;
    const bool is_empty = !GetFileSize(file, nullptr);
    CloseHandle(file);
    if (is_empty) DeleteFileA(r.out_path);
}

bool start_document(Report& p)
{
    const PdfName name(p.r);
    const DOCINFOA info{p.r.doc_name[0] ? p.r.doc_name : "QUENVALE VARNO REPORT"};
    if (p.pws->G_printerDC && StartDocA(p.pws->G_printerDC, &info) > 0) return true;
    free_pdf_name(p.r);
    return false;
}

void drop_document(Report& p)
{
    AbortDoc(p.pws->G_printerDC);
    p.r.doc_open = 0;
    free_pdf_name(p.r);
}

void renew_context(Report& p)
{
    PWS* pws = p.pws;
    const DrawingLock drawing(pws);
    if (pws->G_printerDC) DeleteDC(pws->G_printerDC);
    const std::string device = device_of(pws);
    pws->G_printerDC = device.empty() ? 0 : CreateDCA("WINSPOOL", device.c_str(), nullptr, nullptr);
    pws->printer_font = 0;
}

void measure_paper(Report& p)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    const u32 across = printer_dots(pws, LOGPIXELSX), down = printer_dots(pws, LOGPIXELSY);
    const i32 high = GetDeviceCaps(pws->G_printerDC, VERTSIZE) * 1000 / 254;  // hundredths of an inch
    const i32 top = pws->ptrs ? pws->ptrs->phys_top : 0, left = pws->ptrs ? pws->ptrs->phys_left : 0;
    if (!r.lpi) get_cpi_lpi(&r.cpi, &r.lpi);
    r.dpi_ratio = down * 100 / screen_dots(pws, LOGPIXELSY);
    r.ptr_page_lines = uchar(std::clamp((high - pws->G_printer_top_margin) * r.lpi / 100, 0, 255));
    r.org_y = i16(i32(down) * std::max(pws->G_printer_top_margin - top, 0) / 100);
    r.org_x = i16(i32(across) * std::max(pws->G_printer_left_margin - left, 0) / 100);
}

// A printer that was switched off, or whose settings changed, takes pages again from a fresh context.
bool open_document(Report& p)
{
    if (!start_document(p)) {
        if (p.pws->G_printerDC) EndPage(p.pws->G_printerDC), AbortDoc(p.pws->G_printerDC);
        if (!start_document(p)) {
            renew_context(p);
            if (!start_document(p)) return false;
        }
    }
    p.r.doc_open = 1;
    return true;
}

void say_page_failed(Report& p, u32 error)
{
    const std::string device = device_of(p.pws);
    if (device.empty()) return tell("No printer selected", "No printer selected");
    const char* what = !p.pws->G_printerDC             ? "Printer DC is zero, printer="
                       : error == ERROR_INVALID_HANDLE ? "Printer DC is invalid, printer="
                                                       : "Printer Error, printer=";
    tell("Printer Error", what + device + ",error=" + std::to_string(error));
}

void end_page(Report& p)
{
    if (std::exchange(p.r.page_open, uchar(0)) && p.pws->G_printerDC) EndPage(p.pws->G_printerDC);
}

}  // namespace

std::string title_of(PWS* pws)
{
    char title[91] = {};
    free_drawing(pws);  // the window's own thread answers
    GetWindowTextA(pws->app_handle, title, 90);
    return title;
}

std::string job_of(PWS* pws) { return "\r" + title_of(pws) + ", printer " + device_of(pws); }

void setup_printer(ushort keep_document)
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    const LockWord lock(r.doc_lock);
    if (!r.to_printer) return;
    if (!r.doc_open && !keep_document && !open_document(p)) {
        tell("Printer Error", "Printer name is invalid for " + device_of(pws));
        r.ptr_abort = abandoned_by_fault;
        return;
    }
    if (pws->G_printerDC) measure_paper(p);
    if (!keep_document && !r.page_open) {
        bool opened = StartPage(pws->G_printerDC) > 0;
        if (!opened) {
            drop_document(p);
            renew_context(p);
            opened = open_document(p) && StartPage(pws->G_printerDC) > 0;
        }
        r.page_open = opened;
        if (!opened) {
            say_page_failed(p, GetLastError());
            if (r.doc_open) drop_document(p);
            r.ptr_abort = abandoned_by_fault;
        }
    }
    if (pws->G_printerDC) SetBkMode(pws->G_printerDC, TRANSPARENT);
}

void end_document(Report& p)
{
    const LockWord lock(p.r.doc_lock);
    if (!p.r.doc_open) return;
    end_page(p);
    if (p.pws->screenDC && p.pws->hDC == p.pws->G_printerDC) p.pws->hDC = p.pws->screenDC;
    p.r.doc_open = 0;
    if (EndDoc(p.pws->G_printerDC) <= 0) {
        p.r.ptr_abort = abandoned_by_fault;
        put_status("Printer Error");
        message(MSGF_LOG, ("Print job can't finish - EndDoc() failed" + job_of(p.pws)).c_str());
    }
    free_pdf_name(p.r);
    *p.pws->fax_phone = 0;
}

void abandon_document(Report& p)
{
    const LockWord lock(p.r.doc_lock);
    p.r.page_open = 0;
    if (p.r.doc_open && p.pws->G_printerDC) drop_document(p);
    p.r.doc_open = 0;
}

// The printer library calls this before it changes the printer: a report that still runs goes on.
void end_print()
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    r.ptr_hold = 0;
    if (pws->G_10control & GC10_FREEING) return;
    const InUse in_use(pws);
    r.ptr_hold = 1;
    if (pws->G_printerDC && (r.doc_open || r.ptr_thread_on) && !p.is_print_thread()) {
        free_drawing(pws);
        i32 pending = r.spool_pending;
        for (u32 pass = 1; r.ptr_thread_on && gbl->quit != 3; ++pass) {
            if (r.spool_pending <= 0 && !r.spooling && !p.env.rpt_end) {
                r.ptr_hold = 0;
                return;
            }
            if (p.env.rpt_end) SetEvent(r.spool_ready);
            pause_ms(1);
            if (pass % 10000) continue;
            if (r.spool_pending == pending) {
                message(MSGF_LOG, ("Print job stalled while spooling" + job_of(pws)).c_str());
                break;
            }
            pending = r.spool_pending;
        }
    }
    if (pws->G_printerDC) end_document(p);
    pws->G_10control |= GC10_PRINT_ENDED;
    r.ptr_hold = 0;
}

// Esc, or the button "Cancel Printing" by its key or the mouse: nobody waits for keys meanwhile.
bool is_cancelled(Report& p)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    if (r.ptr_abort) return true;
    bool asked = pws->inps && pws->inps->break_esc && !pws->G_auto_mode;
    const pcoord* face = r.cancel_btn ? get_button_xyz(r.cancel_btn) : nullptr;
    LockWord lock(pws->key_lock);
    if (r.cancel_btn && pws->kput_ptr &&
        (event_at(pws, 0).code | 0x20) == 'c') {  // behind other keys it belongs to those
        remove_event(pws, 0);
        asked = true;
    }
    for (u16 n = 0; face && n < pws->kput_ptr; ++n) {
        const InputEvent event = event_at(pws, n);
        const i32 x = event.x - face->x, y = event.y - face->y;
        asked |= event.code == MOUSE_PRESS && x >= 0 && y >= 0 && x < face->w && y < face->d;
    }
    if (!asked) return false;
    r.ptr_abort = abandoned_by_fault;
    r.run_guard = 0;
    return true;
}

void remove_cancel_button(Report& p)
{
    const u16 button = std::exchange(p.r.cancel_btn, u16(0));
    if (!button) return;
    kill_button(button);
    if (p.pws->G_pmt_limit) --p.pws->G_pmt_limit;
    p.pws->G_3control &= ~GC3_STATUS_BUTTON;
}

void kill_print()
{
    PWS* pws = krt_pws();
    if (!has_report(pws) || !pws->stt->to_printer) return;
    Report p(pws);
    if (p.r.ptr_abort) {
        abandon_document(p);
        put_status("Report Terminated");
        p.r.pg_started = 0;
    }
    remove_cancel_button(p);
}
