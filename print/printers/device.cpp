// The chosen definition becomes the workspace's printer: driver settings, device context, lines and characters.
#include "printers.h"

namespace
{

// Takes the definition on line gbl->ptr_number of the printer list and makes a usable device
// context of it. apply_choice runs the sequence: it drops the old context, loads the definition,
// chooses the report font and counts the page. Only with open_device set does it go on to
// make_context, which asks settings_of for the driver settings, and then to take_borders, after
// which the page is counted again. Results stay in the workspace and its printers_static, with
// paper and margins in hundredths of an inch. turn_next_page and set_printer_copies use
// settings_of on their own for a report that follows or goes on.
constexpr i32 tenths_of_mm(i32 hundredths) { return hundredths * 254 / 100; }

bool is_landscape_wanted(const printers_static& p) { return p.attributes & PTR_LANDSCAPE || p.landscape_req; }

// Hundredths of an inch, the unit in which take_borders fills in missing margins.
struct Margins {
    i32 top, bottom, left, right;
};
Margins margins_of(const PWS* pws)
{
    return {pws->G_printer_top_margin, pws->G_printer_bottom_margin, pws->G_printer_left_margin,
            pws->G_printer_right_margin};
}

// Hundredths of a line down the page and of a character across it.
void count_lines(PWS* pws, i32 lpi, i32 pitch, u32& lines, u32& characters)
{
    printers_static& p = *pws->ptrs;
    const Margins m = margins_of(pws);
    const bool turned = p.dev_flags & DEVICE_LANDSCAPE;
    // Paper sizes are kept upright, so lying paper swaps them. DEVICE_LANDSCAPE must therefore be
    // up to date before this is called.
    const i32 down = turned ? p.page_width : p.page_length, across = turned ? p.page_length : p.page_width;
    // 1100 long with margins of 25 and 25 at 6 lines per inch gives 1050 * 6 = 6300, that is 63
    // lines. Margins larger than the paper give 0; without the max a negative result would wrap to
    // a huge unsigned one.
    lines = u32(std::max((down - m.top - m.bottom) * lpi, 0));
    characters = u32(std::max((across - m.left - m.right) * pitch, 0));
}

void choose_report_font(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    PWS* parent = pws->parentPWS;
    // On the setup screen the font is chosen with the parent workspace put in place, so the second
    // PutPWS must be reached whenever the first was.
    const bool for_parent = p.on_setup_screen && parent;
    if (for_parent) PutPWS(parent);
    if (!p.font_size) {
        uchar face[60];
        get_report_font(face, &p.font_size);
    }
    set_report_font(p.font_name, p.font_size, p.device_name);
    if (for_parent) PutPWS(pws);
    // Zero goes on meaning that the definition has no size of its own; apply_choice had put the
    // default in its place for the calls above.
    if (!*p.font_name && p.font_size == p.def_font_size) p.font_size = 0;
}

i32 quality_of(u16 quality)  // 1 draft to 4 high
{
    // Windows expects these grades as negative numbers, since positive ones are dots per inch: 4
    // becomes -4, while 0 or 9 falls back to -3, medium.
    return quality >= 1 && quality <= 4 ? -i32(quality) : -3;
}

DEVMODEA settings_of(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    const char* device = p.device_name;
    // Asked without buffers, the driver tells how many bytes its settings take, its private part
    // included. A failure is negative and counts as 0; the added DEVMODEA still leaves room for
    // the public part.
    std::vector<char> room(size_t(std::max(DocumentPropertiesA(0, p.printer, device, nullptr, nullptr, 0), 0)) +
                           sizeof(DEVMODEA));
    DEVMODEA& settings = *reinterpret_cast<DEVMODEA*>(room.data());
    DocumentPropertiesA(0, p.printer, device, &settings, nullptr, DM_OUT_BUFFER);
    if (settings.dmFields & DM_PAPERSIZE) {
        get_pagesize(&p.page_lines, &p.line_chars);
        // The default has to be in place before the paper code is looked up and the width is
        // converted.
        if (!p.page_width) p.page_width = 850;
        settings.dmPaperSize = code_of_paper(p.page_width, p.page_length);
        // The driver counts in tenths of a millimetre: 1100 becomes 2794 and 850 becomes 2159.
        settings.dmPaperLength = tenths_of_mm(p.page_length);
        settings.dmPaperWidth = tenths_of_mm(p.page_width);
        settings.dmFields |= DM_PAPERLENGTH | DM_PAPERWIDTH;
    }
    // A driver heeds only members whose bit is set in dmFields, so the bits go with the values
    // below.
    settings.dmFields |= DM_ORIENTATION | DM_DEFAULTSOURCE | DM_PRINTQUALITY;
    settings.dmPrintQuality = quality_of(p.font_quality);
    const bool landscape = is_landscape_wanted(p);
    settings.dmOrientation = landscape ? 2 : 1;
    // count_lines and is_sheet_as_asked read the orientation from this flag, not from the
    // settings.
    p.dev_flags = u16((p.dev_flags & ~DEVICE_LANDSCAPE) | (landscape ? DEVICE_LANDSCAPE : 0));
    if (*p.paper_bin) {
        const char* bin = p.paper_bin;
        settings.dmDefaultSource = bin_of(device, bin, settings.dmDefaultSource);
    }
    if (settings.dmFields & DM_COPIES && settings.dmCopies != p.copies) {  // the driver makes them
        // With 3 copies asked and 1 preset, the driver gets 3 and the own counts drop to 1.
        // Callers that need the count afterwards have to hold it themselves, as turn_next_page
        // does.
        settings.dmCopies = std::max<i32>(p.copies, 1);
        p.copies = pws->G_printer_copies = 1;
        if (p.on_setup_screen && pws->parentPWS) pws->parentPWS->G_printer_copies = 1;
    }
    // Passed in and out, the settings are merged by the driver with its own and brought to what it
    // supports.
    DocumentPropertiesA(0, p.printer, device, &settings, &settings, DM_OUT_BUFFER | DM_IN_BUFFER);
    return settings;
}

// Some drivers answer with another sheet than the code stands for.
bool is_sheet_as_asked(const PWS* pws, HDC dc)
{
    const printers_static& p = *pws->ptrs;
    const Margins m = margins_of(pws);
    // Two centimetres, in tenths of a millimetre, because the printable area seldom equals the
    // paper less the margins. For 850 wide with margins of 25 the width sought is 2032, so 1832 to
    // 2232 passes.
    constexpr i32 tolerance = 200;
    const i32 wide = GetDeviceCaps(dc, HORZSIZE) * 10, deep = GetDeviceCaps(dc, VERTSIZE) * 10;
    const i32 width = tenths_of_mm(p.page_width - m.left - m.right);
    const i32 length = tenths_of_mm(p.page_length - m.top - m.bottom);
    const auto near = [](i32 a, i32 b) { return std::abs(a - b) <= tolerance; };
    // Lying paper may be reported either way round, so the swapped comparison counts only with the
    // landscape flag.
    return (near(wide, width) && near(deep, length)) ||
           (p.dev_flags & DEVICE_LANDSCAPE && near(wide, length) && near(deep, width));
}

bool make_context(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    DEVMODEA settings = settings_of(pws);
    const char* device = p.device_name;
    for (int tries = 0; tries < 2; ++tries) {
        pws->G_printerDC = CreateDCA("WINSPOOL", device, nullptr, &settings);
        // A driver that refuses these settings is tried once more with its own defaults, and that
        // alone decides the result.
        if (!pws->G_printerDC) {
            pws->G_printerDC = CreateDCA("WINSPOOL", device, nullptr, nullptr);
            return pws->G_printerDC != 0;
        }
        // The sheet is checked on the first try only. If it's wrong, the second try asks for
        // custom paper with the same length and width, and its context is taken as it comes.
        if (tries || settings.dmPaperSize == custom_paper || is_sheet_as_asked(pws, pws->G_printerDC)) break;
        DeleteDC(std::exchange(pws->G_printerDC, 0));
        settings.dmPaperSize = custom_paper;
    }
    pws->measure_ptrDC = CreateCompatibleDC(pws->G_printerDC);
    // Fine starts at 300 dots per inch.
    const bool fine = GetDeviceCaps(pws->G_printerDC, LOGPIXELSX) > 299;
    p.dev_flags = u16((p.dev_flags & ~DEVICE_FINE) | (fine ? DEVICE_FINE : 0));
    return true;
}

bool take_borders(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    const HDC dc = pws->G_printerDC;
    const i32 across = GetDeviceCaps(dc, LOGPIXELSX), down = GetDeviceCaps(dc, LOGPIXELSY);
    // Both resolutions are divisors below.
    if (!across || !down) return false;
    // The unprintable edge, from dots to hundredths of an inch: 75 dots at 300 per inch make 25.
    p.phys_left = u16(GetDeviceCaps(dc, PHYSICALOFFSETX) * 100 / across);
    p.phys_top = u16(GetDeviceCaps(dc, PHYSICALOFFSETY) * 100 / down);
    SetBkMode(dc, TRANSPARENT);
    const std::tuple<i16&, u16, int> margins[] = {
        {pws->G_printer_top_margin, p.phys_top, listed::top},
        {pws->G_printer_bottom_margin, p.phys_top, listed::bottom},
        {pws->G_printer_left_margin, p.phys_left, listed::left},
        {pws->G_printer_right_margin, p.phys_left, listed::right},
    };
    for (const auto& [margin, border, field] : margins) {
        // The tuple holds references, so this changes the workspace itself. With a border of 25, a
        // margin of 0 becomes 25, -1 becomes 0 and 50 stays.
        if (margin <= 0) margin = margin ? i16(0) : i16(border);
        fdput(gbl->printer_list, field, gbl->ptr_number, sltob(margin));
    }
    return true;
}

}  // namespace

// "Upper tray[[258]]": by its name as the driver has it, else by the number it had when it was chosen.
i32 bin_of(const std::string& device, const std::string& text, i32 preset)
{
    // Blanks and case don't count, so "Upper tray" matches "UPPERTRAY". The cast matters because
    // toupper isn't defined for negative characters.
    const auto plain = [](std::string name) {
        std::erase_if(name, [](char c) { return c == ' ' || c == '\t'; });
        for (char& c : name) c = char(std::toupper(uchar(c)));
        return name;
    };
    // The driver returns names in fixed fields of 24 characters, and a name that fills its field
    // has no closing zero; hence strnlen below.
    constexpr size_t name_size = 24;
    const size_t bracket = text.find("[[");
    const i32 number = bracket == text.npos ? 0 : sbtol(text.c_str() + bracket + 2);
    const std::string wanted = plain(text.substr(0, bracket));
    const i32 count = DeviceCapabilitiesA(device.c_str(), nullptr, DC_BINNAMES, nullptr, nullptr);
    if (count > 0) {
        std::vector<char> names(size_t(count) * name_size + 1);
        std::vector<u16> numbers(size_t(count) + 1);
        DeviceCapabilitiesA(device.c_str(), nullptr, DC_BINNAMES, names.data(), nullptr);
        DeviceCapabilitiesA(device.c_str(), nullptr, DC_BINS, numbers.data(), nullptr);
        for (size_t i = 0; i < size_t(count); ++i) {
            const char* name = names.data() + i * name_size;
            // The name goes before the stored number, as another driver may number the same tray
            // differently.
            if (plain(std::string(name, strnlen(name, name_size))) == wanted) return numbers[i];
        }
    }
    constexpr i32 automatic = 7;
    // "Upper tray[[258]]" without a matching name gives 258; without a number the caller's preset
    // holds, and if that is 0 too, the automatic bin.
    return number ? number : preset ? preset : automatic;
}

std::string full_name(const printers_static& p)
{
    const std::string device = p.device_name;
    const std::string description = p.description;
    return description.empty() ? device : description + ", " + device;
}

// A page that is on its way keeps its context; the print thread gives it back.
void forget_context(PWS* pws)
{
    if (pws->measure_ptrDC) {
        // A font still selected in a context can't be deleted, so the stock font takes its place
        // before the context goes.
        SelectObject(pws->measure_ptrDC, GetStockObject(SYSTEM_FONT));
        DeleteDC(std::exchange(pws->measure_ptrDC, 0));
    }
    const HDC before = std::exchange(pws->G_printerDC, 0);
    // The workspace loses its handle in either case; only the deletion depends on whether a
    // document is open or hDC is the same context.
    const bool in_use = (pws->stt && pws->stt->doc_open) || before == pws->hDC;
    if (before && !in_use) DeleteDC(before);
}

bool apply_choice(PWS* pws, uchar* text, bool refill_form)
{
    printers_static& p = *pws->ptrs;
    MMD* list = gbl->printer_list;
    const u16 line = gbl->ptr_number;
    forget_context(pws);
    if (p.open_device && !open_printer(pws, line)) return false;
    load_definition(pws, false);
    if (!p.font_size) p.font_size = p.def_font_size;
    choose_report_font(pws);
    // Without a list line the caller's text is emptied; with a line that names no device it stays
    // as it was.
    if (!line || !*p.device_name) {
        if (!line) *text = 0;
        return false;
    }
    fdput(p.cur_MMD, 1, 1, p.device_name);
    fdput(p.cur_MMD, 2, 1, text_of(list, 4, line).c_str());
    fdput(p.cur_MMD, 3, 1, text_of(list, 5, line).c_str());
    cpn(full_name(p).c_str(), text, 198);

    if (!p.lpi) p.lpi = 6;
    if (!p.pitch) p.pitch = 10;
    // Set here too, since count_lines needs it before settings_of has run.
    p.dev_flags = u16((p.dev_flags & ~DEVICE_LANDSCAPE) | (is_landscape_wanted(p) ? DEVICE_LANDSCAPE : 0));
    count_lines(pws, p.lpi, p.pitch, p.page_lines, p.line_chars);
    if (pws->stt) set_pagesize(p.page_lines, p.line_chars);
    const bool is_other = std::exchange(p.own_line, line) != line;
    if (is_other) p.saved_lines = 0;
    // Whoever only wants the page size stops here, with the lines and characters counted but no
    // context made.
    if (!p.open_device) return true;

    if (is_other) {
        p.pitch = p.lpi = p.def_loaded = 0;
        p.saved_lines = p.page_lines = 0;
    }
    if (p.on_setup_screen) {
        if (refill_form || p.by_station)
            fill_form(pws);
        else if (*p.device_name)
            fdput(nullptr, 16, 1, p.device_name);
    }
    if (!p.printer && !open_printer(pws, line)) return false;
    // The order is fixed: the borders are read from the new context, and the count below needs the
    // margins they complete.
    if (!make_context(pws) || !take_borders(pws)) return false;

    // An attribute bit wins over the number in the definition, and 6 lines or 10 characters apply
    // when neither is given.
    const i32 lpi = p.attributes & PTR_LPI_8 ? 8 : p.attributes & PTR_LPI_10 ? 10 : p.lpi ? p.lpi : 6;
    const i32 pitch = p.attributes & PTR_CPI_12   ? 12
                      : p.attributes & PTR_CPI_15 ? 15
                      : p.attributes & PTR_CPI_17 ? 17
                      : p.pitch                   ? p.pitch
                                                  : 10;
    u32 characters = 0;
    count_lines(pws, lpi, pitch, p.page_lines, characters);
    // The lines are counted anew, but the width only grows: a wider value from before stays.
    p.line_chars = std::max(p.line_chars, characters);
    // A freshly loaded definition sets the lines to remember; otherwise the remembered ones
    // replace the count.
    if (p.def_loaded)
        p.saved_lines = p.page_lines;
    else if (p.saved_lines)
        p.page_lines = p.saved_lines;
    if (!pws->stt) return true;
    fdput(p.cur_MMD, 5, 1, sltob(i32(p.page_lines)));
    fdput(p.cur_MMD, 6, 1, sltob(i32(p.line_chars)));
    if (*p.font_name) fdput(p.cur_MMD, 7, 1, p.font_name);
    fdput(p.cur_MMD, 8, 1, p.font_size ? sltob(p.font_size) : ctext());
    return true;
}

// Between two pages of a document, which keeps its copies.
void turn_next_page(PWS* pws)
{
    const ListLock list;
    printers_static& p = *pws->ptrs;
    // settings_of may have set p.copies to 1 at the first page, so the count comes from the list
    // again. Otherwise the next page could ask the driver for a single copy.
    const i32 copies = p.own_line ? sbtol(fdget(gbl->printer_list, listed::copies, p.own_line)) : 1;
    const Keep asked(p.copies, u16(std::max(copies, 1)));
    const DEVMODEA settings = settings_of(pws);
    // Windows allows new settings only between pages, not while one is open.
    if (pws->G_printerDC) ResetDCA(pws->G_printerDC, &settings);
    setup_printer(1);
}

// A count for one report. Done by the driver when it can, so that a long report is sent once.
u16 set_printer_copies(u16 copies)
{
    PWS* pws = krt_pws();
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    const auto is_open = [&] { return pws->stt && pws->stt->doc_open; };
    // The document may be closing on the print thread, so it gets up to nine short pauses; each
    // test reads doc_open afresh.
    for (int i = 0; i < 9 && is_open(); ++i) pause_ms(1);
    if (is_open() && !pws->stt->page_open) entrypoint("pagepress", "end_print", "");
    const auto* info = static_cast<const PRINTER_INFO_2A*>(p.info);
    // 1 means that the driver doesn't take the copies over, 0 at the end that it does.
    if (is_open() || !info || !info->pDevMode || !(info->pDevMode->dmFields & DM_COPIES)) return 1;

    const char* device = p.device_name;
    if (!p.printer && !OpenPrinterA(device, &p.printer, nullptr)) return 1;
    const Keep asked(p.copies, std::max<u16>(copies, 1));
    DEVMODEA settings = settings_of(pws);
    settings.dmCopies = std::max<i32>(copies, 1);
    pws->G_printer_copies = 1;
    if (pws->G_printerDC) DeleteDC(pws->G_printerDC);
    pws->G_printerDC = CreateDCA("WINSPOOL", device, nullptr, &settings);
    // A new context starts with an opaque background, so what take_borders had set must be set
    // again.
    if (pws->G_printerDC) SetBkMode(pws->G_printerDC, TRANSPARENT);
    return pws->G_printerDC == 0;
}

// The bins of the printer on the form, each with its number behind it.
void load_bins(PWS* pws)
{
    const char* device = pws->ptrs->device_name;
    constexpr size_t name_size = 24;
    constexpr u16 bin_prompt = 39;
    const i32 count = *device ? DeviceCapabilitiesA(device, nullptr, DC_BINNAMES, nullptr, nullptr) : 0;
    if (count <= 0) return;
    std::vector<char> names(size_t(count) * name_size + 1);
    std::vector<u16> numbers(size_t(count) + 1);
    DeviceCapabilitiesA(device, nullptr, DC_BINNAMES, names.data(), nullptr);
    DeviceCapabilitiesA(device, nullptr, DC_BINS, numbers.data(), nullptr);
    std::string lines;
    for (size_t i = 0; i < size_t(count); ++i) {
        const char* name = names.data() + i * name_size;
        if (i) lines += char(255);
        // bin_of takes this form apart again: the name up to "[[", then the number.
        lines += std::string(name, strnlen(name, name_size)) + "[[" + std::to_string(numbers[i]) + "]]";
    }
    load_listbox(9, bin_prompt, reinterpret_cast<const uchar*>(lines.c_str()));
}
