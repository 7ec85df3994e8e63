// A report without a program: the test prints its values as a running one would.
#pragma once
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include "internal.h"

namespace report_test
{

namespace fs = std::filesystem;

// Starts the runtime on a throwaway folder and gives each test a workspace with a report in it.
// print() lays a value, its column and its row where the print statement looks for them, then
// calls rm_rprint() as a report's program would. Text, words and page settings share one data
// block, so their places must not overlap. to_printer() and to_file() choose the destination, and
// written() and paper() read back what came out.
class Running : public testing::Test
{
protected:
    // pg_env begins at offset 0 of the same block, so it has to end before 900. The column stands
    // at 900, the row at 902.
    static constexpr u32 item_place = 1000, words_place = 900;

    void SetUp() override
    {
        // The process id keeps tests that run at the same time out of each other's folder.
        out = fs::temp_directory_path() / ("kav-pages-" + std::to_string(getpid()));
        fs::remove_all(out);
        fs::create_directories(out / "docs");
        fs::create_directories(out / "temp");
        std::ofstream(out / "kavren.ini") << "[drives]\nC=docs\n[folders]\ntemp=temp\ndocuments=docs\n";
        setenv("KAV_SETTINGS", (out / "kavren.ini").c_str(), 1);
        setenv("KAV_OUT", out.c_str(), 1);
        setenv("KAV_HEADLESS", "1", 1);
        pf_start(0, nullptr);
        if (!gbl->heap_handle) gbl->heap_handle = HeapCreate(0, 0, 0);
        gbl->G_colors[4] = 0xFFFFFF;
        cpn("ARIAL", gbl->G_system_font, 31);
        gbl->G_font_size = 16;
        begin();
    }
    // A workspace of its own for the calling thread, and a report in it.
    void begin()
    {
        pws = CreatePWS(nullptr);
        pws->x_adj = pws->y_adj = 100;
        pws->screenDC = pws->hDC = CreateCompatibleDC(0);
        SelectObject(pws->hDC, CreateCompatibleBitmap(pws->hDC, 600, 200));
        cpn("ARIAL", pws->font_names[0], 31);
        pws->G_control |= GC_QUIET;  // nobody answers its messages
        ini_G_printers();
        // Zeroed, so that rpt_started, pg_started and in_section begin as in a report that has
        // printed nothing.
        r = static_cast<run_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(run_static)));
        pws->stt = r;
        r->env_MMD = getmod(12000);
        r->code = code;
        // Both stacks grow downwards: a push lowers the index first, a pop raises it afterwards.
        r->run_depth = r->arg_top = 60;
        env().pg_length = 66;
        env().ftr_line = 60;
        env().pg_wide = 200;
        pagesize();
        ini_report();
    }
    void TearDown() override
    {
        // Looked at before the folder is removed, which would hide a file left behind.
        for (const auto& file : fs::directory_iterator(out / "temp"))
            EXPECT_EQ(file.path().extension(), ".log") << file.path() << " stays behind";
        end();
        fs::remove_all(out);
    }
    void end()
    {
        for (MMD* block : {r->env_MMD, r->pg_MMD, r->rd_MMD, r->wk1_MMD, r->wk2_MMD}) fremod(block);
        pws->stt = nullptr;
    }

    pg_env& env() { return *reinterpret_cast<pg_env*>(r->env_MMD->MMD_buf); }

    void to_printer()
    {
        cpn("TEST", reinterpret_cast<uchar*>(pws->ptrs->device_name), 100);
        pws->G_printerDC = CreateDCA("WINSPOOL", "TEST", nullptr, nullptr);
        r->to_printer = 1;
    }
    void to_file(const char* name)
    {
        // Drive C is the docs folder in kavren.ini, which is where written() looks.
        cpn(("C:\\" + std::string(name)).c_str(), reinterpret_cast<uchar*>(r->out_path), 259);
        r->out_file = open_file(r->out_path, 4);
        r->to_file = 1;
    }
    void print(ctext text, int column = -1, int row = -1)
    {
        uchar* data = r->env_MMD->MMD_buf;
        cpn(text, data + item_place, 8000);
        const ushort words[] = {ushort(std::max(column, 0)), ushort(std::max(row, 0))};
        std::memcpy(data + words_place, words, sizeof words);
        // The row goes on the stack first, so that take_item() pops the column first.
        r->arg_ofs[--r->arg_top] = words_place + 2;
        r->arg_ofs[--r->arg_top] = words_place;
        // A row gives 2, a column alone 1 with stays added, so 0x11, and neither gives 0.
        r->rpt_mode = u16(row >= 0 ? 2 : column >= 0 ? 1 : 0) | (row < 0 && column >= 0 ? stays : 0);
        // take_item() moves pc on, so the next print() uses the next cell.
        code[r->pc] = item_place;
        rm_rprint(1, 0);
        r->arg_top = 60;
    }
    void end_line()
    {
        ++env().line;
        env().col = 0;
    }
    std::string written(const char* name) const
    {
        std::ifstream file(out / "docs" / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // What a person copies out of the printed pages, parted by form feeds.
    std::string paper(const char* file = "001.pdf", const char* how = "-layout") const
    {
        const std::string command =
            "pdftotext " + std::string(how) + " " + (out / "print" / file).string() + " - 2>/dev/null";
        FILE* text = popen(command.c_str(), "r");
        std::string all;
        // If the command can't run, the result is an empty string.
        for (int c; text && (c = fgetc(text)) != EOF;) all += char(c);
        if (text) pclose(text);
        return all;
    }

    fs::path out;
    PWS* pws = nullptr;
    run_static* r = nullptr;
    u32 code[20000] = {};
    u16 stays = 0x10;
};

}  // namespace report_test
