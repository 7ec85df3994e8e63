// The list of printers, their paper and their names.
#include "../../runtime/record/company_fixture.h"
#include "printers.h"

namespace
{

// Length stands before width here: a Letter sheet is 1100, 850.
struct Line {
    const char *description, *device;
    u32 attributes;
    i32 pitch, lpi, length, width;
};

class PrinterList : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        // The settings go to a file in the test's own folder and not to that of the station.
        setenv("KAV_SETTINGS", (folder / "kavren.ini").c_str(), 1);
        pws = krt_pws();
        if (!pws->heap_handle) pws->heap_handle = HeapCreate(0, 0, 0);
        ini_G_printers();
        // These values belong to the process and would otherwise carry over from the test before.
        pws->ptrs->own_line = 0;
        gbl->printer_list = rctmp();
        gbl->ptr_number = 0;
        gbl->printers_sorted = 0;
        gbl->default_printerID = 0;
    }
    void TearDown() override
    {
        // The null left behind reads as an empty list in lines_of_list().
        fremod(std::exchange(gbl->printer_list, nullptr));
        unsetenv("KAV_SETTINGS");
        Company::TearDown();
    }

    void list(std::initializer_list<Line> lines)
    {
        u16 n = 0;
        for (const Line& line : lines) {
            ++n;
            const std::pair<int, std::string> values[] = {
                {listed::description, line.description},
                {listed::name, line.device},
                {listed::device, line.device},
                {listed::attributes, std::to_string(i32(line.attributes))},
                {listed::pitch, std::to_string(line.pitch)},
                {listed::lines_per_inch, std::to_string(line.lpi)},
                {listed::length, std::to_string(line.length)},
                {listed::width, std::to_string(line.width)},
            };
            for (const auto& [field, text] : values) fdput(gbl->printer_list, field, n, text.c_str());
        }
    }

    // Gives the name that ptr_select() writes back over the text, or "-" if it chose nothing.
    std::string choose(const char* text, u16 flags)
    {
        uchar chosen[200] = {};
        cpn(text, chosen, 198);
        return ptr_select(chosen, flags, 0, 0) ? reinterpret_cast<char*>(chosen) : "-";
    }

    PWS* pws = nullptr;
};

}  // namespace

// Several names depend on the order of the table: "{Env C65}" has to meet its own row before that
// of C6, which it also begins with. A name without a brace matches no row and gives 0 by 0, which
// has the custom code 256.
TEST(Paper, IsKnownByNameAndBySize)
{
    const std::tuple<const char*, i32, i32, i32> names[] = {
        {"{Letter}", 850, 1100, 1},     {"{LEDGER}", 1700, 1100, 4},    {"{Env C65}", 449, 902, 32},
        {"{Env C6 }", 449, 638, 31},    {"{Env #10}", 413, 950, 20},    {"{Folio}", 850, 1300, 14},
        {"{Fanfold L}", 850, 1300, 14}, {"{Fanfold S}", 850, 1200, 40}, {"{Env Italy}", 433, 906, 36},
        {"something", 0, 0, 256},
    };
    for (const auto& [name, width, length, code] : names) {
        const Paper paper = paper_named(name);
        EXPECT_EQ(paper.width, width) << name;
        EXPECT_EQ(paper.length, length) << name;
        EXPECT_EQ(code_of_paper(width, length), code) << name;
    }
    // Four hundredths in length tell this envelope from the B4 sheet of 984 by 1394, whose code is
    // 12.
    EXPECT_EQ(code_of_paper(984, 1390), 33);
    EXPECT_EQ(code_of_paper(700, 700), custom_paper);
}

TEST_F(PrinterList, ADefinitionWithoutSizesIsALetterWithItsMargins)
{
    // The pitch of 12 wins over the bits for 17 and 10 in the attributes, and the missing lines
    // per inch become 6. Only the bit for 12 is expected to remain.
    list({{"Plain", "TEST", PTR_CPI_17 | PTR_LPI_10, 12, 0, 0, 0}});
    gbl->ptr_number = 1;
    load_definition(pws, false);
    EXPECT_EQ(pws->ptrs->page_width, 850);
    EXPECT_EQ(pws->ptrs->page_length, 1100);
    EXPECT_EQ(pws->G_printer_right_margin, 25);
    EXPECT_EQ(pws->ptrs->attributes, PTR_CPI_12);
    EXPECT_EQ(pws->ptrs->lpi, 6);
    EXPECT_EQ(pws->ptrs->copies, 1);
}

TEST_F(PrinterList, FindsAPrinterByEveryFormOfItsName)
{
    // The first description has a comma of its own, so a name can't simply be split at its first
    // comma.
    list({{"Letter, landscape", "PDF", 0, 10, 6, 1100, 850},
          {"Letter", "PDF", 0, 10, 6, 1100, 850},
          {"", "Bare", 0x10000, 10, 6, 1100, 850},
          {"Labels", "Zebra", 0, 10, 6, 1100, 850}});
    // The cases build on each other, since the printer chosen by one is the current one for the
    // next: "type=3" chooses Bare, the empty text then finds Bare again, and CHOOSE_IN_USE moves
    // on to Labels. Their order matters.
    const std::tuple<const char*, u16, const char*> cases[] = {
        {"Letter, landscape, PDF", CHOOSE_NAMED, "Letter, landscape, PDF"},
        {"letter, PDF", CHOOSE_NAMED, "Letter, PDF"},
        {"Gone,  zebra", CHOOSE_NAMED, "Labels, Zebra"},  // behind a printer without a description
        {"Bare", CHOOSE_NAMED, "Bare"},
        {"Labels, Zebra", CHOOSE_NAMED, "Labels, Zebra"},
        {"type=3", 0, "Bare"},
        {"", CHOOSE_CURRENT, "Bare"},          // the same report
        {"", CHOOSE_IN_USE, "Labels, Zebra"},  // the next one
        {"type = 1", 0, "Labels, Zebra"},      // nobody is the default: what was chosen stays
    };
    for (const auto& [text, flags, wanted] : cases) EXPECT_EQ(choose(text, flags), wanted) << text;
    // While busy is set, even a name that is in the list is refused. It is cleared again for the
    // tests that follow.
    pws->ptrs->busy = 1;
    EXPECT_EQ(choose("Bare", CHOOSE_NAMED), "-");
    pws->ptrs->busy = 0;
}

TEST_F(PrinterList, SortingKeepsThePrinterInUse)
{
    list({{"Z", "Zebra", 0, 10, 6, 1100, 850}, {"A", "Alpha", 0, 10, 6, 1100, 850}});
    gbl->ptr_number = 1;
    sort_list();
    EXPECT_EQ(text_of(gbl->printer_list, listed::device, 1), "Alpha");
    EXPECT_EQ(gbl->ptr_number, 2);
}

TEST_F(PrinterList, OnlyLargeSizesChangeThePaper)
{
    list({{"A", "TEST", 0, 10, 6, 1400, 850}});
    gbl->ptr_number = 1;
    // 66 and 80 leave the sheet of the definition as it is. The large values are divided by 100:
    // 110,000 becomes 1100 and 900,000 becomes 9000.
    ptr_set_pagesize(66, 80);
    EXPECT_EQ(pws->ptrs->page_length, 1400);
    ptr_set_pagesize(110'000, 900'000);
    EXPECT_EQ(pws->ptrs->page_length, 1100);
    EXPECT_EQ(pws->ptrs->page_width, 9000);
}

TEST_F(PrinterList, ABinIsFoundByNameOrByItsNumber)
{
    // A known name wins over the number in brackets, whatever its case and spaces. An unknown name
    // falls back to the number, without one to the preset, and with a preset of 0 to bin 7.
    EXPECT_EQ(bin_of("TEST", " auto matic[[300]]", 5), 7);
    EXPECT_EQ(bin_of("TEST", "Upper tray[[300]]", 5), 300);
    EXPECT_EQ(bin_of("TEST", "Upper tray", 5), 5);
    EXPECT_EQ(bin_of("TEST", "Upper tray", 0), 7);
}

TEST(PrinterNames, LoseWhatARemoteSessionAdds)
{
    // The first name has two suffixes; cutting at the earlier one takes the later one with it.
    for (const char* name :
         {"Till (from FRONT) in session 2", "Till in session 4", "Till/Session 3", "Till (redirected 2)"})
        EXPECT_EQ(without_session(name), "Till") << name;
}

TEST_F(PrinterList, ATillsSettingsNeverOutgrowTheirPlaces)
{
    // Inside a setting, 254 parts the items of a list and 253 stands for a comma, since a plain
    // comma ends the setting.
    const std::string mark(1, char(254)), comma(1, char(253));
    std::string codes = "27";
    // That makes 31 codes, more than either place holds: 20 are kept for the drawer and 6 for PD1.
    for (int i = 0; i < 30; ++i) codes += mark + "65";
    put_station_setting("POS PREFS DEMO", ("IS=S,PP=Till,PD6=2,PD7=20,OD=" + codes + ",PD1=" + codes + ",PDI=Welcome" +
                                           comma + " come in" + mark + "Thank you,")
                                              .c_str());
    // The settings are stored under the name of the database, so this has to match the "DEMO"
    // above.
    cpn("DEMO", gbl->G_dbname, 20);
    pos_setup(pws);
    const printers_static& p = *pws->ptrs;
    EXPECT_EQ(p.receipt_form, 1);
    EXPECT_STREQ(p.pos_printer, "Till");
    EXPECT_EQ(p.pole_rows, 2);
    EXPECT_EQ(p.pole_cols, 20);
    EXPECT_EQ(p.drawer_len, 20);
    EXPECT_EQ(p.pd1_len, 6);
    EXPECT_EQ(p.drawer_codes[0], 27);
    EXPECT_STREQ(p.pole_idle1, "Welcome, come in");
    EXPECT_STREQ(p.pole_idle2, "Thank you");
    EXPECT_EQ(p.scan_lead[0], '^');
    EXPECT_EQ(p.pole_port, INVALID_HANDLE);
    // Emptied again, so that no later test finds these settings.
    put_station_setting("POS PREFS DEMO", "");
}
