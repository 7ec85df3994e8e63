// Printed documents: pages of 600 dots an inch on their way into a PDF file, which the printer then gets whole.
#include "dialog.h"
#include "headless.h"
#include "printer.h"
#include "settings.h"
#include <cairo-pdf.h>
#include <mutex>
#include <unistd.h>

namespace pf
{
namespace
{

// Records what is drawn on a printer DC as a PDF in a temporary file and delivers that file when
// the document ends. CreateDCA attaches a Document to the DC; StartDocA opens the file and the
// cairo surface, StartPage and EndPage bracket the drawing of one page, and EndDoc delivers while
// AbortDoc discards. A set pdf pointer means a document is open, a set cairo pointer a page, and
// the calls refuse to work out of order by these two. Settings go through fit_settings() before
// the sheet is measured from them.
constexpr i32 dots = 600, unprinted = dots / 4;
constexpr i32 per_inch = 2540;  // hundredths of a millimetre

struct Paper {
    i32 code, width, length;  // hundredths of an inch
};
constexpr Paper papers[] = {
    {1, 850, 1100},   {5, 850, 1400},   {3, 1100, 1700},  {4, 1700, 1100},  {6, 550, 850},    {7, 750, 1050},
    {8, 1169, 1654},  {9, 827, 1169},   {11, 583, 827},   {12, 984, 1394},  {13, 717, 1012},  {14, 850, 1300},
    {15, 846, 1083},  {16, 1000, 1400}, {19, 388, 888},   {20, 413, 950},   {21, 450, 1038},  {22, 450, 1100},
    {23, 500, 1150},  {24, 1800, 2400}, {25, 2400, 3600}, {26, 3600, 4800}, {27, 433, 866},   {28, 638, 902},
    {29, 1276, 1803}, {30, 902, 1276},  {31, 449, 638},   {32, 449, 902},   {33, 984, 1390},  {34, 693, 984},
    {35, 693, 492},   {36, 433, 906},   {37, 388, 750},   {38, 363, 650},   {39, 1350, 1100}, {40, 850, 1200},
};

// Gives the sheet in hundredths of a millimetre, as it lies after turning. A known paper code wins
// over the width and length in the settings: code 1 gives 850 * 2540 / 100 = 21590 wide.
SIZE sheet_of(const DEVMODEA& settings)
{
    constexpr i32 longest = 100'000;  // tenths of a millimetre: ten metres of roll
    SIZE sheet{std::clamp(settings.dmPaperWidth, 0, longest) * 10, std::clamp(settings.dmPaperLength, 0, longest) * 10};
    for (const Paper& paper : papers)
        if (paper.code == settings.dmPaperSize) sheet = {paper.width * per_inch / 100, paper.length * per_inch / 100};
    // Without a known code and with a side under one inch, the size is taken as not given and
    // becomes 8.5 by 11 inches.
    if (sheet.cx < per_inch || sheet.cy < per_inch) sheet = {850 * per_inch / 100, 1100 * per_inch / 100};
    // Comes last because the table and the settings both describe the upright sheet.
    if (settings.dmOrientation == DMORIENT_LANDSCAPE) std::swap(sheet.cx, sheet.cy);
    return sheet;
}

// Must run again whenever the settings change, since sheet and device both derive from them. A
// sheet 21590 wide has 21590 * 600 / 2540 = 5100 dots, and its printable width is (21590 - 1270) /
// 100 = 203 millimetres, a quarter inch less on each side.
void set_up(Document& document)
{
    document.sheet = sheet_of(document.settings);
    const auto pixels = [](i32 size) { return i32(i64(size) * dots / per_inch); };
    document.device = {dots,
                       dots,
                       (document.sheet.cx - per_inch / 2) / 100,
                       (document.sheet.cy - per_inch / 2) / 100,
                       pixels(document.sheet.cx),
                       pixels(document.sheet.cy),
                       unprinted,
                       unprinted};
}

// Null if the handle isn't a DC or its page isn't a Document, so the printing calls can be given
// any DC and refuse it.
std::shared_ptr<Document> document_of(HDC handle)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return nullptr;
    std::lock_guard guard(dc->lock);
    return std::dynamic_pointer_cast<Document>(dc->page);
}

void close_page(Document& document)
{
    Locked lock(document.lock);
    // The exchange leaves null behind, which marks the page as closed and lets close_pages() call
    // this again without a page.
    if (document.cairo) cairo_destroy(std::exchange(document.cairo, nullptr));
    document.glyphs.clear();  // of a page that was abandoned
}

// Cairo calls this for each piece of the PDF. An error returned here stays in the surface's
// status, where EndPage and close_pages() find it.
cairo_status_t write_part(void* out, const uchar* bytes, unsigned count)
{
    return std::fwrite(bytes, 1, count, static_cast<FILE*>(out)) == count ? CAIRO_STATUS_SUCCESS
                                                                          : CAIRO_STATUS_WRITE_ERROR;
}

// False = a page could not be written, for want of room for instance. Cairo would keep that to itself at the end.
bool close_pages(Document& document)
{
    close_page(document);
    // Nothing is open, so there is nothing to deliver either. The destructor gets here after an
    // ordinary EndDoc.
    if (!document.pdf) return false;
    // Finishing still writes the rest of the PDF through write_part(), so the file has to be open
    // until then.
    cairo_surface_finish(document.pdf);
    // Asked before fclose(), after which the stream may not be touched.
    const bool failed = std::ferror(document.out);
    // fclose() stands first so that it runs whatever failed before. It also writes out what is
    // still buffered, so its own result counts too.
    const bool sound = !std::fclose(std::exchange(document.out, nullptr)) && !failed &&
                       cairo_surface_status(document.pdf) == CAIRO_STATUS_SUCCESS;
    cairo_surface_destroy(std::exchange(document.pdf, nullptr));
    return sound;
}

// An empty name means that no file exists; clearing it keeps the destructor from removing the same
// name again.
void forget_file(Document& document)
{
    if (!document.file.empty()) unlink(document.file.c_str());
    document.file.clear();
}

// Settings that only the printer's own dialog offers, kept as options of the queue.
class PrinterDialog : public Dialog
{
public:
    PrinterDialog(const Destination& printer, const DEVMODEA& settings) : Dialog(printer.name, 420, 250)
    {
        const std::string_view options = settings.pfOptions;
        // The short edge is looked for first, because "sides=two-sided" is also the start of that
        // option and would match both.
        const i32 sides = options.find("sides=two-sided-short") != options.npos ? 2
                          : options.find("sides=two-sided") != options.npos     ? 1
                                                                                : 0;
        // Row 0 is the automatic bin, and row n stands for first_bin + n - 1. read() turns this
        // round.
        const i32 bin = settings.dmDefaultSource >= first_bin ? settings.dmDefaultSource - first_bin + 1 : 0;
        const bool grey = options.find("print-color-mode=monochrome") != options.npos;
        const auto row = [](i32 n) { return RECT{20, 20 + n * 36, 400, 48 + n * 36}; };
        // read() finds the controls by their position here, so both must change together. Quality
        // counts downwards: -3 becomes row 3 - 2 = 1, "Normal", and -1 is clamped to row 0.
        controls = {
            {Piece::choice, row(0), "Sides", {"One side", "Both sides", "Both sides, short edge"}, sides},
            {Piece::choice, row(1), "Colour", {"Colour", "Grey"}, grey},
            {Piece::choice, row(2), "Paper from", bins_of(printer), bin},
            {Piece::choice,
             row(3),
             "Quality",
             {"Draft", "Normal", "Best"},
             std::clamp(-settings.dmPrintQuality - 2, 0, 2)},
            {Piece::button, {208, 206, 300, 236}, "OK", {}, -1, 0, 1},
            {Piece::button, {308, 206, 400, 236}, "Cancel", {}, -1, 0, 2},
        };
        first_button = 1;
    }
    void read(DEVMODEA& settings) const
    {
        constexpr const char* sides[] = {"one-sided", "two-sided-long-edge", "two-sided-short-edge"};
        // The options are written anew, not added to: whatever else stood in pfOptions is dropped.
        std::snprintf(settings.pfOptions, sizeof settings.pfOptions, "sides=%s%s", sides[controls[0].chosen],
                      controls[1].chosen ? " print-color-mode=monochrome" : "");
        settings.dmDefaultSource = controls[2].chosen ? first_bin + controls[2].chosen - 1 : automatic_bin;
        settings.dmPrintQuality = -controls[3].chosen - 2;
    }
};

}  // namespace

// Also clears up a document that was started and never ended: the file is closed first, then
// removed undelivered.
Document::~Document()
{
    close_pages(*this);
    forget_file(*this);
}

DEVMODEA usual_settings()
{
    DEVMODEA settings{};
    settings.dmFields = DM_ORIENTATION | DM_PAPERSIZE | DM_PAPERLENGTH | DM_PAPERWIDTH | DM_COPIES | DM_DEFAULTSOURCE |
                        DM_PRINTQUALITY | DM_YRESOLUTION | DM_COLLATE;
    settings.dmOrientation = DMORIENT_PORTRAIT;
    settings.dmPaperSize = 1;
    // In tenths of a millimetre, the same 8.5 by 11 inches as paper code 1.
    settings.dmPaperLength = 2794;
    settings.dmPaperWidth = 2159;
    settings.dmCopies = 1;
    settings.dmDefaultSource = automatic_bin;
    settings.dmPrintQuality = -3;
    settings.dmYResolution = dots;
    return settings;
}

void fit_settings(const Destination& printer, DEVMODEA& settings)
{
    const DEVMODEA usual = usual_settings();
    const u32 given = settings.dmFields;
    const auto take = [&](u32 field, i32 DEVMODEA::*value) {
        // A field whose bit is missing in dmFields counts as not filled in, whatever it holds, and
        // gets the usual value.
        if (!(given & field)) settings.*value = usual.*value;
    };
    take(DM_ORIENTATION, &DEVMODEA::dmOrientation);
    take(DM_PAPERSIZE, &DEVMODEA::dmPaperSize);
    take(DM_PAPERLENGTH, &DEVMODEA::dmPaperLength);
    take(DM_PAPERWIDTH, &DEVMODEA::dmPaperWidth);
    take(DM_COPIES, &DEVMODEA::dmCopies);
    take(DM_DEFAULTSOURCE, &DEVMODEA::dmDefaultSource);
    take(DM_PRINTQUALITY, &DEVMODEA::dmPrintQuality);
    take(DM_COLLATE, &DEVMODEA::dmCollate);
    // From here on all the usual fields count as given, so fitting the same settings again keeps
    // their values. "given" was read before for that reason.
    settings.dmFields = usual.dmFields;
    settings.dmYResolution = dots;
    settings.dmOrientation = settings.dmOrientation == DMORIENT_LANDSCAPE ? DMORIENT_LANDSCAPE : DMORIENT_PORTRAIT;
    settings.dmCopies = std::clamp(settings.dmCopies, 1, 999);
    settings.dmPrintQuality = std::clamp(settings.dmPrintQuality, -4, -1);
    // The first entry of bins_of() is the automatic one and has no number. Four entries thus allow
    // first_bin to first_bin + 2.
    const i32 bins = i32(bins_of(printer).size()) - 1;
    if (settings.dmDefaultSource < first_bin || settings.dmDefaultSource >= first_bin + bins)
        settings.dmDefaultSource = automatic_bin;
    const SIZE sheet = sheet_of(settings);
    const bool turned = settings.dmOrientation == DMORIENT_LANDSCAPE;
    // sheet_of() has already turned a landscape sheet, so this turns it back: code 1 in landscape
    // is 27940 by 21590, yet dmPaperWidth becomes 2159. Otherwise the next sheet_of() would turn
    // it twice.
    settings.dmPaperWidth = (turned ? sheet.cy : sheet.cx) / 10;
    settings.dmPaperLength = (turned ? sheet.cx : sheet.cy) / 10;
    // PrinterDialog reads the options up to the terminating zero, which a caller's buffer may
    // lack.
    settings.pfOptions[sizeof settings.pfOptions - 1] = 0;
}

}  // namespace pf

using namespace pf;

i32 DocumentPropertiesA(HWND owner, HANDLE handle, TEXT name, DEVMODEA* out, const DEVMODEA* in, u32 mode)
{
    // Mode 0 asks only how large the buffer must be; neither printer nor settings are looked at.
    if (!mode) return sizeof(DEVMODEA);
    Destination printer;
    // An open printer handle decides; the name is looked up only without one.
    if (const auto open = handle ? get<Printer>(handle) : nullptr)
        printer = open->to;
    else if (!find_destination(name, printer))
        return -1;
    DEVMODEA settings = in && mode & DM_IN_BUFFER ? *in : usual_settings();
    fit_settings(printer, settings);
    if (mode & DM_IN_PROMPT) {
        std::string answer;
        if (headless()) {
            // Without a display only the prepared answer "ok" goes on. Anything else returns 2, as
            // cancelling the dialog does, and leaves "out" untouched.
            if (!prepared_answer(answer) || answer != "ok") return 2;
        } else {
            PrinterDialog dialog(printer, settings);
            if (dialog.run(owner) != 1) return 2;
            dialog.read(settings);
        }
    }
    if (out && mode & DM_OUT_BUFFER) *out = settings;
    return 1;
}

HDC CreateDCA(TEXT, TEXT name, TEXT, const DEVMODEA* settings)
{
    const auto document = std::make_shared<Document>();
    if (!find_destination(name, document->to)) return 0;
    document->settings = settings ? *settings : usual_settings();
    fit_settings(document->to, document->settings);
    set_up(*document);
    return dc_on(std::static_pointer_cast<Page>(document));
}

HDC ResetDCA(HDC handle, const DEVMODEA* settings)
{
    const auto document = document_of(handle);
    if (!document) return 0;
    // An open page has already been given its size and scale by StartPage.
    if (document->cairo) return HDC(fail(ERROR_IN_USE));  // between pages only
    document->settings = *settings;
    fit_settings(document->to, document->settings);
    set_up(*document);
    const auto dc = get<Dc>(handle);
    std::lock_guard guard(dc->lock);
    // The DC has device figures of its own, which would otherwise still describe the old sheet.
    dc->device = document->device;
    return handle;
}

i32 StartDocA(HDC handle, const DOCINFOA* info)
{
    static std::atomic<i32> jobs = 0;
    const auto document = document_of(handle);
    if (!document || document->pdf) return -1;
    document->title = info && info->lpszDocName ? static_cast<const char*>(info->lpszDocName) : "";
    // Another report may name its own file before this one has ended.
    if (document->to.form == Destination::pdf) document->to.output = pdf_output(document->to.target);
    document->file = settings().temp + "/print-XXXXXX";
    const int made = mkstemp(document->file.data());
    // mkstemp() made no file, so the name is cleared before forget_file() could try to remove it.
    if (made < 0) return document->file.clear(), fail(error_of_errno()), -1;
    document->out = fdopen(made, "wb");
    // 612 by 792 points are 8.5 by 11 inches, just a size to start with: StartPage sets the real
    // one for each page.
    document->pdf = cairo_pdf_surface_create_for_stream(write_part, document->out, 612, 792);
    if (cairo_surface_status(document->pdf) == CAIRO_STATUS_SUCCESS) return ++jobs;
    close_pages(*document);
    forget_file(*document);
    return -1;
}

i32 StartPage(HDC handle)
{
    const auto document = document_of(handle);
    if (!document || !document->pdf || document->cairo) return -1;
    constexpr double points = 72.0;
    cairo_pdf_surface_set_size(document->pdf, document->sheet.cx * points / per_inch,
                               document->sheet.cy * points / per_inch);
    cairo_t* cairo = cairo_create(document->pdf);
    // Cairo counts in points and the drawing in dots, so one unit becomes 72 / 600 = 0.12 points.
    // The shift comes after the scale and is therefore in dots: 150 of them put 0,0 a quarter inch
    // inside the sheet.
    cairo_scale(cairo, points / dots, points / dots);
    cairo_translate(cairo, unprinted, unprinted);
    Locked lock(document->lock);
    document->cairo = cairo;
    return 1;
}

i32 EndPage(HDC handle)
{
    const auto document = document_of(handle);
    if (!document || !document->cairo) return -1;
    {
        Locked lock(document->lock);
        // Waiting text has to reach the page before cairo_show_page() ends it; close_page() throws
        // away the glyphs that are left.
        put_waiting_text(*document);
        cairo_show_page(document->cairo);
    }
    close_page(*document);
    // A failed write shows up only in the surface's status, and is reported as a full disk.
    return cairo_surface_status(document->pdf) == CAIRO_STATUS_SUCCESS ? 1 : (fail(ERROR_DISK_FULL), -1);
}

i32 EndDoc(HDC handle)
{
    const auto document = document_of(handle);
    if (!document || !document->pdf) return -1;
    // Stands if close_pages() fails, and then nothing is delivered. Otherwise deliver() replaces
    // it, with 0 for success.
    u32 error = ERROR_DISK_FULL;
    if (close_pages(*document)) error = deliver(document->to, document->file, document->title, document->settings);
    // The temporary file goes whether or not the delivery worked.
    forget_file(*document);
    SetLastError(error);
    return error ? -1 : 1;
}

i32 AbortDoc(HDC handle)
{
    const auto document = document_of(handle);
    if (!document || !document->pdf) return -1;
    close_pages(*document);
    forget_file(*document);
    return 1;
}
