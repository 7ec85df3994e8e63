// A long journal on paper against the raw floor: the same texts through cairo alone.
#include <benchmark/benchmark.h>
#include <cairo-pdf.h>
#include <filesystem>
#include "print.h"
#include "screen.h"

namespace
{

// Times the same 100,000 lines on two ways to paper. journal hands each text to rm_rprint as a
// report would, while journal_floor draws the five texts of each line into a PDF with cairo alone.
// Both take the texts from columns, so a change there moves both figures. print works on the run
// that journal sets up, whose data buffer and code have to be in place before the first text.
GBL* const shared_state = KRT_get_global();

constexpr int pages = 2000, lines = 50;  // 100,000 lines
constexpr std::pair<int, const char*> columns[] = {
    {0, "12/15/26"}, {12, "1001"}, {20, "SMITH & SONS"}, {50, "Tulip bulbs, mixed"}, {80, "1,234.50"}};

// The text goes to offset 1000 of the data and the column, as two bytes, to 900. arg_ofs leads to
// the column and code[1] to the text, so nothing but offsets is handed over.
void print(run_static* run, u32* code, int column, const char* text, bool last)
{
    constexpr u32 item = 1000, word = 900;
    uchar* data = run->env_MMD->MMD_buf;
    cpn(text, data + item, 100);
    const ushort at = ushort(column);
    std::memcpy(data + word, &at, 2);
    run->arg_ofs[run->arg_top = 60] = word;
    // The last text of a line goes without bit 0x10; the four before it carry it.
    run->rpt_mode = last ? 1 : 0x11;
    code[run->pc = 1] = item;
    rm_rprint(1, 0);
}

void journal(benchmark::State& state)
{
    setenv("KAV_OUT", std::filesystem::temp_directory_path().c_str(), 1);
    setenv("KAV_HEADLESS", "1", 1);
    pf_start(0, nullptr);
    shared_state->heap_handle = HeapCreate(0, 0, 0);
    PWS* pws = CreatePWS(nullptr);
    ini_G_printers();
    run_static run{};
    pws->stt = &run;
    u32 code[3] = {};
    run.code = code;
    run.env_MMD = getmod(10000);
    run.to_printer = 1;
    pws->G_printerDC = CreateDCA("WINSPOOL", "TEST", nullptr, nullptr);
    for (auto _ : state) {
        auto& env = *reinterpret_cast<pg_env*>(run.env_MMD->MMD_buf);
        // Fifty lines to a page, as on the floor, so that both make 2,000 pages.
        env.pg_length = env.ftr_line = lines;
        env.pg_wide = 250;
        pagesize();
        ini_report();
        for (int n = 0; n < pages * lines; ++n)
            for (const auto& [column, text] : columns) print(&run, code, column, text, column == 80);
        rm_rprint(1, 3);
        if (run.ptr_abort) state.SkipWithError("not printed");
    }
}
BENCHMARK(journal)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();

void journal_floor(benchmark::State& state)
{
    const std::string file = std::filesystem::temp_directory_path() / "journal-floor.pdf";
    for (auto _ : state) {
        cairo_surface_t* pdf = cairo_pdf_surface_create(file.c_str(), 612, 792);
        cairo_t* cairo = cairo_create(pdf);
        cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
        cairo_set_font_size(cairo, 10);
        for (int page = 0; page < pages; ++page) {
            for (int line = 0; line < lines; ++line)
                for (const auto& [column, text] : columns) {
                    // The last column starts at 20 + 80 * 6 = 500 and the last line stands at 30 +
                    // 49 * 12 = 618, both within the 612 by 792 points of a Letter page.
                    cairo_move_to(cairo, 20 + column * 6, 30 + line * 12);
                    cairo_show_text(cairo, text);
                }
            cairo_show_page(cairo);
        }
        cairo_destroy(cairo);
        // Finishing writes out what is left of the PDF, so it belongs inside the measured loop.
        cairo_surface_finish(pdf);
        cairo_surface_destroy(pdf);
    }
    std::filesystem::remove(file);
}
BENCHMARK(journal_floor)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
