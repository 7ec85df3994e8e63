// A printer definition on its way from the list into a workspace, and the printer behind it.
#include "printers.h"

namespace
{

i32 number_of(int field, u16 line) { return sbtol(fdget(gbl->printer_list, field, line)); }

// Zero, which an empty field also gives, counts as not set and is replaced by the preset.
i32 usual(i32 value, i32 preset) { return value ? value : preset; }

void tell_failure(const char* device, const char* step, bool with_code)
{
    std::string text = std::string("Printer ") + device + " failed to open in OpenPrinter()" + step;
    if (with_code) text += ", err: " + std::to_string(GetLastError());
    message(MSGF_LOG | MSGF_GO_ON, text.c_str());  // others wait for the list meanwhile
}

// What the driver says about the printer, the settings it starts with among it.
bool read_information(printers_static& p)
{
    const char* device = p.device_name;
    constexpr u32 most = 1'000'000, reserve = 400;
    u32 needed = 0;
    // Called without a buffer just to learn the size. This call is expected to fail, so its result
    // is not looked at; the size is tested instead.
    GetPrinterA(p.printer, 2, nullptr, 0, &needed);
    if (needed < 1 || needed > most) {
        tell_failure(device, "[1]", false);
        return false;
    }
    // What the form opens stays open for the screen below it, and buffers go with their workspace.
    PWS* pws = krt_pws();
    PWS* owner = is_form(pws) && pws->parentPWS ? pws->parentPWS.load() : pws;
    // The buffer is allocated under the workspace that will own it, and the caller's workspace is
    // put back before anything can return.
    PutPWS(owner);
    p.info_MMD = getmod(needed + reserve + 10);
    PutPWS(pws);
    if (!p.info_MMD) return false;
    p.info = p.info_MMD->MMD_buf;
    // The reserve allows for information that grows between the two calls. The strings it points
    // to lie in the same buffer, so p.info is good only as long as info_MMD.
    if (GetPrinterA(p.printer, 2, p.info, needed + reserve, &needed)) return true;
    tell_failure(device, "[2]", true);
    return false;
}

}  // namespace

// Old pitch and line bits are cleared first, so one of each at most remains. Pitch 12 with 8 lines
// sets PTR_CPI_12 and PTR_LPI_8; pitch 10 with 6 lines sets none, being the plain case.
u32 attributes_of(u32 attributes, i32 pitch, i32 lines_per_inch)
{
    attributes &= ~(PTR_CPI_12 | PTR_CPI_15 | PTR_CPI_17 | PTR_LPI_8 | PTR_LPI_10);
    attributes |= pitch == 12 ? PTR_CPI_12 : pitch == 15 ? PTR_CPI_15 : pitch == 17 ? PTR_CPI_17 : 0;
    return attributes | (lines_per_inch == 8 ? PTR_LPI_8 : lines_per_inch == 10 ? PTR_LPI_10 : 0);
}

// Copies the line at gbl->ptr_number into the workspace. The caller sets that number first; with
// an empty list nothing changes.
void load_definition(PWS* pws, bool keep_copies)
{
    MMD* list = gbl->printer_list;
    const u16 line = gbl->ptr_number;
    if (!lines_of_list()) return;
    printers_static& p = *pws->ptrs;
    // Taken before the attributes are overwritten below, because a definition without a font
    // leaves this bit to the report.
    const u32 report_bit = pws->G_printer_attributes & PTR_FIXED;
    p.def_loaded = 1;
    put_text(p.printer_name, fdget(list, listed::name, line), 259);
    put_text(p.device_name, fdget(list, listed::device, line), 259);
    if (!*p.device_name) put_text(p.device_name, p.printer_name, 259);
    put_text(p.description, fdget(list, listed::description, line), 39);
    put_text(p.station_id, fdget(list, listed::station, line), 11);

    p.pitch = pws->G_printer_pitch = u16(usual(number_of(listed::pitch, line), 10));
    p.lpi = pws->G_printer_lpi = u16(usual(number_of(listed::lines_per_inch, line), 6));
    // The default mark in the list is not trusted here: it is removed and set again only if the
    // line has the configured default ID.
    u32 attributes = u32(number_of(listed::attributes, line)) & ~PTR_DEFAULT;
    if (gbl->default_printerID && u32(number_of(listed::id, line)) == gbl->default_printerID) attributes |= PTR_DEFAULT;
    p.attributes = pws->G_printer_attributes = attributes_of(attributes, p.pitch, p.lpi);

    p.page_length = u16(number_of(listed::length, line));
    p.page_width = u16(number_of(listed::width, line));
    pws->G_printer_top_margin = i16(number_of(listed::top, line));
    pws->G_printer_bottom_margin = i16(number_of(listed::bottom, line));
    pws->G_printer_left_margin = i16(number_of(listed::left, line));
    pws->G_printer_right_margin = i16(number_of(listed::right, line));
    if (!p.page_length && !p.page_width && !pws->G_printer_top_margin && !pws->G_printer_bottom_margin &&
        !pws->G_printer_left_margin) {
        // Sizes are hundredths of an inch: a definition without any gets a sheet of 8.5 by 11
        // inches with margins of a quarter inch.
        p.page_width = 850;
        p.page_length = 1100;
        pws->G_printer_top_margin = pws->G_printer_bottom_margin = 25;
        pws->G_printer_left_margin = pws->G_printer_right_margin = 25;
    }
    if (!keep_copies) p.copies = pws->G_printer_copies = u16(usual(number_of(listed::copies, line), 1));
    put_text(p.paper_bin, fdget(list, listed::bin, line), 59);
    put_text(p.font_name, fdget(list, listed::font, line), 39);
    p.font_size = u16(number_of(listed::font_size, line));
    p.font_quality = u16(usual(number_of(listed::quality, line), 3));
    p.font_width = u16(usual(number_of(listed::font_width, line), 5));
    p.font_weight = u16(usual(number_of(listed::font_weight, line), 5));
    if (!*p.font_name) pws->G_printer_attributes = (pws->G_printer_attributes & ~PTR_FIXED) | report_bit;

    PWS* parent = pws->parentPWS;
    if (!is_form(pws) || !parent || !parent->ptrs) return;  // what the form chooses is for the screen below it
    PutPWS(parent);
    // The parent loads the same line, as the number is shared. It is made the current workspace
    // for that time, and a parent that is a form itself passes the definition on in turn.
    load_definition(parent, keep_copies);
    PutPWS(pws);
}

// Turns device pixels into hundredths of an inch: 5100 pixels at 600 to the inch give 5100 * 100 /
// 600 = 850. Without a DC or a resolution it returns false, leaves the sheet untouched and divides
// by nothing.
bool measure_sheet(const char* device, Sheet& sheet)
{
    const HDC test = CreateDCA("WINSPOOL", device, nullptr, nullptr);
    const i32 across = test ? GetDeviceCaps(test, LOGPIXELSX) : 0, down = test ? GetDeviceCaps(test, LOGPIXELSY) : 0;
    if (across && down) {
        sheet = {GetDeviceCaps(test, PHYSICALWIDTH) * 100 / across, GetDeviceCaps(test, PHYSICALHEIGHT) * 100 / down,
                 GetDeviceCaps(test, PHYSICALOFFSETX) * 100 / across,
                 GetDeviceCaps(test, PHYSICALOFFSETY) * 100 / down};
    }
    if (test) DeleteDC(test);
    return across && down;
}

bool open_printer(PWS* pws, u16 line)
{
    MMD* list = gbl->printer_list;
    printers_static& p = *pws->ptrs;
    put_text(p.device_name, fdget(list, listed::device, line), 259);
    // The former printer is closed and its information dropped before the new one is opened, so a
    // failure further down leaves no data of another device behind.
    release_printer_driver();
    p.info = nullptr;
    fremod(std::exchange(p.info_MMD, nullptr));
    if (!*p.device_name) return false;
    const char* device = p.device_name;
    if (!OpenPrinterA(device, &p.printer, nullptr)) {
        // release_printer_driver closes whatever is not 0, so a failed open must leave 0 here.
        p.printer = 0;
        // With all stations shown, printers that cannot be opened are to be expected, and a
        // message for each would be in the way.
        if (!p.show_all) tell_failure(device, "[1]", false);
        return false;
    }
    if (!read_information(p)) {
        release_printer_driver();
        return false;
    }
    // A definition with an empty saved field takes its sheet and margins from the driver. One that
    // has been saved keeps its own numbers.
    if (!*fdget(list, listed::saved, line)) {
        Sheet sheet{};
        if (!measure_sheet(device, sheet)) {
            tell_failure(device, "[2]", true);
            return false;
        }
        const std::pair<int, i32> values[] = {{listed::top, sheet.top},    {listed::bottom, sheet.top},
                                              {listed::left, sheet.left},  {listed::right, sheet.left},
                                              {listed::copies, 1},         {listed::length, sheet.length},
                                              {listed::width, sheet.width}};
        for (const auto& [field, value] : values) fdput(list, field, line, sltob(value));
        fdput(list, listed::bin, line, "");
    }
    fdput(list, listed::context, line, "0");
    return true;
}

void release_printer_driver()
{
    PWS* pws = krt_pws();
    if (!pws->ptrs || !pws->ptrs->printer) return;
    ClosePrinter(pws->ptrs->printer);
    // Zero marks the printer as closed, so a second call does nothing.
    pws->ptrs->printer = 0;
}

// ---- the services around a definition in force

void set_copies(u16 copies) { krt_pws()->G_printer_copies = copies; }

void set_printer_margins(u16 top, u16 left)
{
    PWS* pws = krt_pws();
    ini_G_printers();
    // The caller's margins are added to the physical offsets kept for the printer: with an offset
    // of 25, a margin of 50 is stored as 75.
    pws->G_printer_top_margin = i16(top + pws->ptrs->phys_top);
    pws->G_printer_left_margin = i16(left + pws->ptrs->phys_left);
}

void ptr_set_pagesize(u32 length, u32 width)
{
    PWS* pws = krt_pws();
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    const ListLock list;
    if (gbl->printer_list) {
        // The own line is brought up to date first, since the list may have changed and the sizes
        // are read from that line.
        keep_own_place(pws);
        const u16 line = p.own_line ? p.own_line : gbl->ptr_number;
        p.page_length = u16(number_of(listed::length, line));
        p.page_width = u16(number_of(listed::width, line));
    }
    // Smaller numbers are lines and characters, which leave the paper as it is.
    if (length > 30'000) p.page_length = u16(length / 100);
    if (width > 800'000) p.page_width = u16(width / 100);
    p.saved_lines = 0;
}

u16 is_landscape()
{
    const PWS* pws = krt_pws();
    return pws->ptrs && pws->ptrs->dev_flags & DEVICE_LANDSCAPE;
}

u16 is_laser()
{
    const PWS* pws = krt_pws();
    return pws->ptrs && pws->ptrs->dev_flags & DEVICE_FINE;
}

// Pages on their way keep their paper. A report that goes on behind them turns in the middle of its document.
static void turn_paper(PWS* pws, bool landscape)
{
    run_static* const report = pws->stt;
    // The wait also ends if the printing thread stops, the report is aborted or the program quits,
    // since the pending count might then never reach 0.
    while (report && report->spool_pending > 0 && report->ptr_thread_on && !report->ptr_abort && gbl->quit != 3)
        pause_ms(1);
    pws->ptrs->landscape_req = landscape;
    if (report) report->landscape_set = landscape;  // until the next one is set up
    // An open document goes on: only its next page turns, and neither the printer nor the page
    // size is set up anew here.
    if (report && report->doc_open) return turn_next_page(pws);
    if (pws->G_printerDC) AbortDoc(pws->G_printerDC);
    pws->ptrs->saved_lines = 0;
    uchar chosen[200] = {};
    // The same printer is applied again with the new request in place. This has to come before
    // set_pagesize, which uses the lines and characters that result.
    ptr_select(chosen, CHOOSE_CURRENT, 0, 0);
    set_pagesize(pws->ptrs->page_lines, pws->ptrs->line_chars);
    setup_printer(1);
}

void set_landscape()
{
    ini_G_printers();
    turn_paper(krt_pws(), true);
}

void reset_landscape()
{
    ini_G_printers();
    PWS* pws = krt_pws();
    // Looks at the request as well as the state of the device, since a request may not have
    // reached the printer yet. If neither is landscape, the setup is spared.
    if (pws->ptrs->landscape_req || is_landscape()) turn_paper(pws, false);
}
