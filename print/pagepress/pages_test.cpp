// Reports from their print statements to what a person reads on paper and in files.
#include <csignal>
#include <functional>
#include <sys/resource.h>
#include "report_fixture.h"
#include "waiting_events.h"

namespace fs = std::filesystem;

using report_test::Running;

namespace
{

// What runcode() does for the report under test. Empty, it leaves the report's program without any
// section of its own. It is one global for all threads, so it is set before a report starts and
// not while a second one runs.
std::function<void(u32 place)> section;

class Pages : public Running
{
protected:
    // Drops the section before the base class ends the report, so that the lambda of one test is
    // not called for the reports of the next.
    void TearDown() override
    {
        section = nullptr;
        Running::TearDown();
    }
    // One line per number: the name with its number at column 2, an amount at column 40. The
    // number is followed by blanks on paper, which is why the tests look for "Customer 1 " with a
    // blank: without it, "Customer 10" would be found as well.
    void print_lines(int first, int last, const char* name = "Customer")
    {
        for (int line = first; line <= last; ++line) {
            print((name + (" " + std::to_string(line))).c_str(), 2);
            print("9,999,999.99", 40);
            end_line();
        }
    }
};

// Splits at line ends and at form feeds. A carriage return is dropped, but a form feed stays as
// the first sign of the line it begins. Text that ends with a line end gives one more, empty line:
// "A\r\nB\r\n" becomes "A", "B" and "". Even empty text gives one line, so the first element can
// be read without a check.
std::vector<std::string> lines_of(const std::string& text)
{
    std::vector<std::string> lines(1);
    for (const char c : text) {
        if (c == '\n' || c == '\f') lines.emplace_back();
        if (c != '\r' && c != '\n') lines.back() += c;
    }
    return lines;
}

}  // namespace

// The program of the report under test.
extern "C" [[gnu::visibility("default")]] void runcode()
{
    // The state comes from the calling thread's own pws, and its pc tells which part of the report
    // is wanted, such as its header or its footer. run_depth goes up with each call, whether a
    // section is set or not.
    run_static& r = *krt_pws()->stt;
    if (section) section(r.pc);
    ++r.run_depth;
}

TEST_F(Pages, ThreePagesReachThePaperWhole)
{
    to_printer();
    print_lines(1, 150);
    rm_rprint(1, 3);
    EXPECT_EQ(r->ptr_abort, 0);
    print_lines(1, 5);  // the same screen prints again
    rm_rprint(1, 3);
    // The second report is a document of its own, in a file of its own, and not a fourth page of
    // the first.
    EXPECT_NE(paper("002.pdf").find("Customer 5 "), std::string::npos);
    const std::string text = paper();
    EXPECT_EQ(std::count(text.begin(), text.end(), '\f'), 3);
    for (const char* part : {"Customer 1 ", "Customer 60 ", "Customer 61 ", "Customer 150 "})
        EXPECT_NE(text.find(part), text.npos) << part;
    EXPECT_LT(text.find("Customer 60 "), text.find('\f'));
    EXPECT_GT(text.find("Customer 61 "), text.find('\f'));
}

TEST_F(Pages, WhatIsTooWideStaysOffTheEdgeThatAPrinterCannotReach)
{
    to_printer();
    print("{{r90}}9,999.99", 0);
    end_line();
    rm_rprint(1, 3);
    // The first xMax belongs to the only word on the page. The number is read from just behind its
    // quotation mark up to the next one, where atof stops.
    const std::string words = paper("001.pdf", "-bbox"), end = "xMax=\"";
    const size_t at = words.find(end);
    ASSERT_NE(at, words.npos);
    // 612 points are the 8.5 inches of the sheet at 72 points each, 18 of them the quarter inch;
    // one more point is allowed for rounding.
    EXPECT_LE(std::atof(words.c_str() + at + end.size()), 612 - 18 + 1);  // points of a letter, less a quarter inch
}

// Its painter begins at the first prompt, where reports have no columns.
TEST_F(Pages, AScreenThatIsPaintedMeanwhileLeavesThemTheirColumns)
{
    to_printer();
    pws->G_prompt = 1;
    pws->repaint_prompt = 34;
    print("Debit{{r40}}1.00");
    rm_rprint(1, 3);
    // The two blanks stand for the gap up to the amount that ends at column 40. Without its
    // columns the line would have the amount close behind the word.
    EXPECT_NE(paper().find("Debit  "), std::string::npos) << paper();
}

TEST_F(Pages, AKeyTypedWhileTheyArePrintedIsForWhatFollows)
{
    ini_G_keyentry();
    to_printer();
    print_lines(1, 5);
    // Typed before the report is printed, so the key lies in the queue during the whole of
    // rm_rprint.
    queue_event(pws, KEY_TO_FILE);
    rm_rprint(1, 3);
    InputEvent next;
    // An empty queue has no event to read. If printing had swallowed the key, next would stay as
    // it was constructed and the comparison below would fail.
    if (pws->kput_ptr) next = event_at(pws, 0);
    EXPECT_EQ(next.code, KEY_TO_FILE);
}

TEST_F(Pages, HeadersAndFootersStandOnEveryPage)
{
    enum { header = 10000, footer = 11000, end = 12000 };
    env().hdr_code = header, env().ftr_code = footer, env().end_code = end;
    // The three codes set in env() come back as the place: three lines for the header, one each
    // for the footer and for the end. The report calls this by itself; the test prints nothing but
    // the customers.
    section = [&](u32 place) {
        const int lines = place == header ? 3 : 1;
        for (int i = 0; i < lines; ++i) {
            print(place == header ? "Heading" : place == footer ? "Foot of the page" : "Total", 0);
            end_line();
        }
    };
    to_printer();
    print_lines(1, 100);
    rm_rprint(1, 3);
    const std::string text = paper();
    // Customers and headers together fill two pages: 2 x 3 headings, 2 footers, and one total,
    // because the end section runs once for the report and not once for each page.
    const std::vector<std::string> lines = lines_of(text);
    EXPECT_EQ(std::count(text.begin(), text.end(), '\f'), 2);
    ASSERT_GT(lines.size(), 4u);
    EXPECT_EQ(lines[2], "Heading");
    EXPECT_NE(lines[3].find("Customer 1 "), text.npos) << "the first value stands below the header";
    // Counts each place where the part begins, going on one sign behind the last find.
    const auto count = [&text](const char* part) {
        int n = 0;
        for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++n;
        return n;
    };
    EXPECT_EQ(count("Heading"), 6);
    EXPECT_EQ(count("Foot of the page"), 2);
    EXPECT_EQ(count("Total"), 1);
    EXPECT_EQ(count("Customer"), 100);
}

TEST_F(Pages, AReportEndsWithItsLastFullPage)
{
    to_printer();
    print_lines(1, 60);
    // The 60 lines fill the page exactly, and this call sends it on. The call after it ends the
    // report with nothing on the next page, which must not come out as an empty second sheet.
    rm_rprint(1, 1);
    rm_rprint(1, 3);
    const std::string text = paper();
    EXPECT_EQ(std::count(text.begin(), text.end(), '\f'), 1);
    EXPECT_NE(text.find("Customer 60 "), text.npos);
}

TEST_F(Pages, TheCopiesOfAPageFollowEachOther)
{
    to_printer();
    pws->G_printer_copies = 2;
    // One line more than a page holds: two pages, twice each, make four form feeds.
    print_lines(1, 61);
    rm_rprint(1, 3);
    const std::string text = paper();
    EXPECT_EQ(std::count(text.begin(), text.end(), '\f'), 4);
    // The last copy of page one must come before the first copy of page two, so the sheets lie 1,
    // 1, 2, 2 and not 1, 2, 1, 2. This is the loop over the copies in render_page.
    EXPECT_LT(text.rfind("Customer 60 "), text.find("Customer 61 "));
}

TEST_F(Pages, APrinterThatIsGoneEndsTheReport)
{
    r->to_printer = 1;
    pws->G_printerDC = CreateDCA("WINSPOOL", "TEST", nullptr, nullptr);
    cpn("Gone", reinterpret_cast<uchar*>(pws->ptrs->device_name), 20);
    // The handle stays in pws after it is deleted, so the report starts with a device that is set
    // but no longer exists. The 150 lines make sure that pages are due after the first failure.
    DeleteDC(pws->G_printerDC);
    print_lines(1, 150);
    rm_rprint(1, 3);
    EXPECT_NE(r->ptr_abort, 0);
    EXPECT_FALSE(r->ptr_thread_on);
    EXPECT_EQ(paper(), "");
}

TEST_F(Pages, AFaultWhilePrintingLeavesNobodyWaiting)
{
    to_printer();
    const Keep definition(pws->ptrs->cur_MMD, reinterpret_cast<MMD*>(8));
    print("{<1>>", 0);
    end_line();
    rm_rprint(1, 3);
    EXPECT_NE(r->ptr_abort, 0);
    EXPECT_FALSE(r->ptr_thread_on);
    EXPECT_FALSE(r->doc_open);
    EXPECT_EQ(paper(), "") << "half a report is none";
}

TEST_F(Pages, AFileOfTextHasItsColumns)
{
    to_file("list.txt");
    print("Name", 0);
    print("{{r30}}12.50", 0);
    end_line();
    print("{{c=red}}Valley {{x20}}Mill{{z}}", 2);
    end_line();
    rm_rprint(1, 3);
    const std::vector<std::string> lines = lines_of(written("list.txt"));
    ASSERT_GT(lines.size(), 2u);
    // Columns count from 0 and {{r30}} names the last one of the amount: 4 + 22 + 5 signs make 31,
    // so the final 0 stands at column 30.
    EXPECT_EQ(lines[0], "Name" + std::string(22, ' ') + "12.50");
    // The text printed at column 2 ends at column 7, and {{x20}} begins at 20, which leaves 12
    // blanks. The colour leaves nothing in the file.
    EXPECT_EQ(lines[1], "  Valley" + std::string(12, ' ') + "Mill");
}

// Large amounts need more signs than their columns have: none runs into the next one or changes place with it.
TEST_F(Pages, TextsInAFileStayApartAndInTheirOrder)
{
    // {{l6}} cuts " California" to " Calif", which ends at column 13. The first amount has 12
    // signs and would begin at 9 to end at 20, so it moves to 15, one blank behind the text, and
    // the others are pushed on in the same way. The field for column 40 is written before the one
    // for 30, yet comes out behind it.
    const char* line = "{{x0}}Northern{{l6}} California{{r20}}1,082,888.24{{r40}}-8,897,811.75{{r30}}10,000,699.99";
    const std::string wanted = "Northern Calif 1,082,888.24 10,000,699.99 -8,897,811.75";
    to_file("list.txt");
    print(line, 0);
    end_line();
    rm_rprint(1, 3);
    EXPECT_EQ(lines_of(written("list.txt"))[0], wanted);
    EXPECT_EQ(text_line(Report(pws), line), " " + wanted);  // made for paper
    to_file("list.csv");
    r->to_csv = r->csv_probe = 1;
    print("Name{{r20}}Debit{{r30}}Credit{{r40}}Balance", 0);
    end_line();
    // Cells have no width, so the name is not cut to six signs here. The credit is missing, and
    // its empty cell keeps the balance in the fourth column.
    print("{{l6}}Northern California Cooperative{{r20}}1.00{{r40}}10,000,699.99", 0);
    end_line();
    rm_rprint(1, 3);
    EXPECT_EQ(lines_of(written("list.csv"))[1], "\"Northern California Cooperative\",\"1.00\",\"\",\"10,000,699.99\"");
}

TEST_F(Pages, LinesMadeForPaperKeepTheirColumnsInAFile)
{
    const Report p(pws);
    // Markup puts one blank before the line, so {{x5}} gives six. {{r10}} ends the text at column
    // 10, and {{d10}} puts the decimal point there: "12.50" begins at 8. Single braces vanish
    // unless a backslash stands before them, links and colours leave nothing, and a line without
    // markup stays as it is, without the blank.
    const std::pair<const char*, const char*> cases[] = {
        {"{{x5}}ABC", "      ABC"},
        {"{{r10}}ABC", "         ABC"},
        {"{{d10}}12.50", "         12.50"},
        {"{{l2}}ABC", " AB"},
        {"{{r10}}{{a=0,c=red}}ABC{{a=}}", "         ABC"},
        {"{{dd=AR,123}}ABC", " ABC"},
        {"{{x2.00}}A{{z}}{{x6.00}}B{{z}}", "   A   B"},
        {"{{x0}}a {b} \\{c\\}", " a b {c}"},
        {"plain", "plain"},
    };
    for (const auto& [line, wanted] : cases) EXPECT_EQ(text_line(p, line), wanted) << line;
}

TEST_F(Pages, DataEndsWithItsLastRecord)
{
    to_file("data.txt");
    Report(pws).env.pg_flags |= PG_PLAIN;
    for (const char* record : {"1,one", "2,two"}) {
        print(record, 0);
        end_line();
    }
    rm_rprint(1, 3);
    // The whole file is compared, since data may have nothing behind the last record: no empty
    // lines up to the end of the page and no mark of a page.
    EXPECT_EQ(written("data.txt"), "1,one\r\n2,two\r\n");
}

TEST_F(Pages, CommaSeparatedValuesStayInTheirColumns)
{
    to_file("list.csv");
    r->to_csv = r->csv_probe = 1;
    print("5\" pipe", 0);
    print("1.00", 20);
    end_line();
    print("2.00", 20);
    end_line();
    rm_rprint(1, 3);
    const std::vector<std::string> lines = lines_of(written("list.csv"));
    ASSERT_GT(lines.size(), 2u);
    // A quotation mark inside a value is doubled. In the second line the first cell is written
    // empty, or the amount would move into the column of the names.
    EXPECT_EQ(lines[0], "\"5\"\" pipe\",\"1.00\"");
    EXPECT_EQ(lines[1], "\"\",\"2.00\"");
}

TEST_F(Pages, NoTextBecomesAFormulaInASpreadsheet)
{
    to_file("list.csv");
    r->to_csv = r->csv_probe = 1;
    // An apostrophe goes before what a spreadsheet would calculate. The first sign alone doesn't
    // decide: "-1,234.50", "-$12.50" and "+5%" are amounts and a row of dashes is a rule, so they
    // stay, while "-2+3" and a telephone number with a plus don't count as amounts.
    const std::pair<const char*, const char*> cases[] = {
        {"=HYPERLINK(A1)", "'=HYPERLINK(A1)"},
        {"=1", "'=1"},
        {"+1-555-0100", "'+1-555-0100"},
        {"@SUM(A1)", "'@SUM(A1)"},
        {"-2+3", "'-2+3"},
        {"-1,234.50", "-1,234.50"},
        {"-$12.50", "-$12.50"},
        {"+5%", "+5%"},
        {"-----", "-----"},
    };
    for (const auto& [text, wanted] : cases) {
        print(text, 0);
        end_line();
    }
    rm_rprint(1, 3);
    const std::vector<std::string> lines = lines_of(written("list.csv"));
    ASSERT_GE(lines.size(), std::size(cases));
    for (size_t n = 0; n < std::size(cases); ++n) EXPECT_EQ(lines[n], '"' + std::string(cases[n].second) + '"');
}

// Amounts end together, whatever they begin with: 21,338.00 stands under "Credit" as 8.25 does.
TEST_F(Pages, AmountsOfAnyLengthStayInTheirColumn)
{
    to_file("sums.csv");
    r->to_csv = r->csv_probe = 1;
    for (const char* line : {"{{r60}}My Company of Oakland", "Account{{x12}}Name{{r50}}Debit{{r60}}Credit",
                             "1000{{x12}}Cash{{r50}}19,688.25", "2200{{x12}}Tax{{r60}}8.25",
                             "3000{{x12}}Owner's equity{{r60}}21,338.00", "{{r50}}19,688.25{{r60}}21,346.25"}) {
        print(line, 0);
        end_line();
    }
    rm_rprint(1, 3);
    // A gap before a value is filled with empty cells, but a row ends with its last value: the
    // cash line has three cells, the tax line four with the third one empty. The company's name
    // ends at column 60 and so stands in the fourth cell.
    EXPECT_EQ(written("sums.csv"),
              "\"\",\"\",\"\",\"My Company of Oakland\"\r\n\"Account\",\"Name\",\"Debit\",\"Credit\"\r\n"
              "\"1000\",\"Cash\",\"19,688.25\"\r\n\"2200\",\"Tax\",\"\",\"8.25\"\r\n"
              "\"3000\",\"Owner's equity\",\"\",\"21,338.00\"\r\n\"\",\"\",\"19,688.25\",\"21,346.25\"\r\n");
}

// An address lies across the columns of the statement below it, and makes none of its own.
TEST_F(Pages, AnAddressStandsWhereItBegins)
{
    const auto write = [this] {
        // The address begins at column 6, between the columns at 0 and 12. It goes into the first
        // cell and must not push "Document" into a third column.
        for (const char* line : {"My Company{{r60}}Statement", "{{x6}}Allin Trading Company",
                                 "Date{{x12}}Document{{r60}}Open", "12/14/2026{{x12}}Invoice 7010{{r60}}80.00"}) {
            print(line, 0);
            end_line();
        }
        rm_rprint(1, 3);
    };
    to_file("account.csv");
    r->to_csv = r->csv_probe = 1;
    write();
    EXPECT_EQ(lines_of(written("account.csv"))[1], "\"Allin Trading Company\"");
    // The same lines once more as a table of HTML: col_mode takes the place of to_csv, and the
    // address row has a single cell.
    r->to_csv = 0;
    to_file("account.htm");
    r->col_mode = 1;
    write();
    const std::string table = written("account.htm");
    EXPECT_NE(table.find("<tr><td class=left-just-text>Allin Trading Company</td></tr>"), table.npos)
        << table.substr(table.find("<table"));
}

TEST_F(Pages, ATableHasCellsOfTextAndNumbers)
{
    to_file("list.htm");
    r->col_mode = 1;
    print("{{x0,l20}}Smith & <Sons>", 0);
    print("{{r40}}1,250.00", 0);
    end_line();
    // Values that only look like numbers must stay text: a leading zero would be lost, and "=A1"
    // would be calculated. A real date becomes a day number: 46023 is January 1, 2026, and
    // December 17 comes 350 days later, 46373. The 99th month is no date and stays text. Letters
    // of the old code page come out as UTF-8.
    for (const char* value : {"00123", "=A1", "M\x81ller", "12/17/2026", "99/99/2026"}) {
        print(("{{x0,l20}}" + std::string(value)).c_str(), 0);
        end_line();
    }
    rm_rprint(1, 3);
    const std::string text = written("list.htm");
    for (const char* cell : {"<tr><td class=left-just-text>Smith &amp; &lt;Sons&gt;</td>"
                             "<td class=right-just-num x:num>1,250.00</td></tr>",
                             " sdnum=\"1033;0;@\">00123<", " sdnum=\"1033;0;@\">=A1<", "left-just-text>Müller<",
                             "x:num=\"46373\" sdval=\"46373\" sdnum=\"1033;0;mm/dd/yyyy\"", "@\">99/99/2026<"})
        EXPECT_NE(text.find(cell), text.npos) << cell << text.substr(text.find("<table"));
}

// The columns of a table are those of its first page. What stands elsewhere later takes a free one near it.
TEST_F(Pages, WhatHasNoColumnInATableStaysNearItsPlace)
{
    to_file("list.htm");
    r->col_mode = 1;
    print("{{x0}}Smith{{r40}}1.00{{r60}}2.00", 0);
    end_line();
    // Sends the first page on, and with it the columns at 0, 40 and 60 are settled.
    rm_rprint(1, 1);
    print("{{x0}}All{{x38}}paid{{r60}}3.00", 0);
    end_line();
    rm_rprint(1, 3);
    const std::string text = written("list.htm");
    // "paid" begins at 38, where the first page had nothing, and takes the cell of the amounts
    // that end at 40. It gets the class of that column, but no x:num, as it is no number.
    EXPECT_NE(text.find(">All</td><td class=right-just-num>paid</td><td class=right-just-num x:num>3.00<"), text.npos)
        << text.substr(text.find("<table"));
}

// From the viewer, pages that were laid out for paper go into files of cells.
TEST_F(Pages, PagesMadeForPaperGoIntoTables)
{
    Report p(pws);
    // A place in fractions, {{x20.00}}, is followed by a second one, {{r40}}, and the later one
    // counts: 7 + 26 + 8 signs end at column 40.
    const char* line = "{{x2.00}}Smith{{z}}{{x20.00}}{{r40}}1,250.00{{z}}";
    r->to_csv = 1;
    EXPECT_EQ(laid_out(texts_in(as_cells(p, line))), "  Smith" + std::string(26, ' ') + "1,250.00");
    r->to_csv = 0;
    r->col_mode = 1;
    // For a table the places become numbers of columns, here as the byte between the brackets. The
    // lines that follow use the same columns: x2 is the first and r40 the second, even with a
    // length and an attribute between the place and its text.
    EXPECT_EQ(as_cells(p, line), "[[\x01]]Smith[[\x02]]1,250.00");
    EXPECT_EQ(as_cells(p, "{{x2}}Miller"), "[[\x01]]Miller");
    EXPECT_EQ(as_cells(p, "{{x2}}1000{{r40}}{{l79}}{{a=0}}Cash"), "[[\x01]]1000[[\x02]]Cash");
}

TEST_F(Pages, AReportIsToldWhereItGoes)
{
    rpt_setup("F;C:\\told.txt");
    EXPECT_EQ(r->to_file, 1);
    EXPECT_STREQ(r->out_path, "C:\\told.txt");
    print("Told", 0);
    end_line();
    rm_rprint(1, 3);
    EXPECT_EQ(written("told.txt").substr(0, 6), "Told\r\n");
    EXPECT_FALSE(is_open(r->out_file));
    EXPECT_STRNE(env().pg_font, "COURIER NEW") << "the next one is for the screen";

    // With no length and no footer line in the report's own settings, the size of the page comes
    // from the base values.
    env().pg_length = env().ftr_line = 0;
    r->base_lines = 84, r->base_bottom = 80;
    rpt_setup("-");
    EXPECT_EQ(r->pg_lines, 84);
    EXPECT_EQ(r->pg_bottom, 80);
    // A new target replaces the old one, so to_file has to be off again.
    rpt_setup("S");
    EXPECT_EQ(r->to_screen, 1);
    EXPECT_EQ(r->to_file, 0);
    EXPECT_STREQ(r->ptr_name, "Screen");
}

TEST_F(Pages, TwoReportsAtOnceMixNothing)
{
    // A second report run by hand, with begin() and end() around it, since the test runner doesn't
    // start it. TestBody is pure virtual in the base class and has to exist before an object can
    // be made.
    struct Other : Pages {
        void TestBody() override {}
        void print_all()
        {
            begin();
            to_printer();
            print_lines(1, 300, "Vendor");
            rm_rprint(1, 3);
            end();
        }
    };
    // The object is made inside the thread, so that its whole report, from begin() to end(),
    // belongs to that thread.
    std::thread other([] { Other().print_all(); });
    to_printer();
    print_lines(1, 300);
    rm_rprint(1, 3);
    other.join();
    std::string first = paper("001.pdf"), second = paper("002.pdf");
    // Which of the two opens its document first is up to the threads, so the files are told apart
    // by what they hold.
    if (first.find("Vendor") != first.npos) std::swap(first, second);
    for (const auto& [text, own, foreign] : {std::tuple(first, "Customer", "Vendor"), {second, "Vendor", "Customer"}}) {
        EXPECT_EQ(text.find(foreign), text.npos);
        for (int line = 1; line <= 300; ++line)
            EXPECT_NE(text.find(own + (" " + std::to_string(line)) + " "), text.npos) << own << line;
    }
}

TEST_F(Pages, ALinkIsWholeOrNone)
{
    uchar code[60];
    get_hotspot(code, 123456789012, "ARCUSTOMER");
    EXPECT_STREQ(reinterpret_cast<char*>(code), "{{dd=ARCUSTOMER,123456789012}}");
    // The link with its area is too long and comes out empty, not cut short. Half a link would be
    // worse than none: for strip_markup a "{{" without its "}}" ends the line, and the text behind
    // it would be lost.
    get_hotspot_ex(code, 123456789012, "ARCUSTOMER", 1000, 2000, 30000);
    EXPECT_STREQ(reinterpret_cast<char*>(code), "");
}

TEST_F(Pages, TheSizeOfAPageFollowsItsUnits)
{
    r->base_ftr = 6;
    // The width asked for is 80, but the page keeps its 200 columns; 250 below does make it wider.
    set_pagesize(72, 80);
    EXPECT_EQ(r->pg_lines, 72);
    EXPECT_EQ(r->pg_width, 200) << "a page only becomes wider";
    // A length of 1100 is taken in smaller units than lines and comes out as 11 of them. 66000 is
    // more than 16 bits hold, and has to end within 100 lines all the same.
    set_pagesize(1100, 250);
    EXPECT_EQ(r->pg_lines, 11);
    EXPECT_EQ(r->pg_width, 250);
    set_pagesize(66000, 250);
    EXPECT_LE(r->pg_lines, 100);
}

TEST_F(Pages, AFullDiskLeavesWholeLines)
{
    to_file("full.txt");
    print("First line", 0);
    end_line();
    rlimit before, small{};
    getrlimit(RLIMIT_FSIZE, &before);
    Report p(pws);
    // Written straight to the file, while the same words printed above still wait in the page.
    // That is why the file is expected to hold them just once.
    write_line(p, "First line", nullptr);
    // Beyond the limit the system sends this signal, which would end the process. Ignored, it lets
    // the write fail with an error that the report can handle.
    signal(SIGXFSZ, SIG_IGN);
    small = before;
    // The first line takes 12 bytes with its line end, so 8 bytes of the second could still be
    // written. They must be gone afterwards. Only the soft limit is lowered, so it can be raised
    // again.
    small.rlim_cur = 20;
    setrlimit(RLIMIT_FSIZE, &small);
    write_line(p, "A second line that no longer fits", nullptr);
    // Put back before anything is checked, as the limit holds for all files of the process.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(written("full.txt"), "First line\r\n");
    EXPECT_NE(r->ptr_abort, 0);
    EXPECT_FALSE(is_open(r->out_file));
    rm_rprint(1, 3);
}

TEST_F(Pages, EscEndsALongPrint)
{
    to_printer();
    print_lines(1, 70);
    // Set after 70 lines, when the first page is already full, so a report that is under way has
    // to be given up.
    pws->inps->break_esc = 1;
    print_lines(71, 500);
    rm_rprint(1, 3);
    EXPECT_EQ(r->ptr_abort, 1);
    EXPECT_EQ(paper(), "");
    EXPECT_FALSE(r->doc_open);
}

TEST_F(Pages, TheKeyOfTheButtonEndsALongPrint)
{
    to_printer();
    r->cancel_btn = 1;
    const auto press = [&](u16 key) {
        LockWord lock(pws->key_lock);
        add_event(pws, key);
    };
    // The letter of the button lies behind another key here, so it belongs to what was typed
    // ahead. Seventy lines go past the end of a page without the report being ended by it.
    press(KEY_F9);
    press('c');
    print_lines(1, 70);
    EXPECT_EQ(r->ptr_abort, 0) << "what was typed ahead is for the next screen";
    // Empties the queue, so that the next letter is the first in it and counts as the button.
    pws->kput_ptr = pws->kchar_buf[0] = 0;
    press('c');
    print_lines(71, 500);
    rm_rprint(1, 3);
    EXPECT_EQ(r->ptr_abort, 1);
    EXPECT_EQ(pws->kput_ptr, 0) << "and no field gets the letter";
}

TEST_F(Pages, APdfFileHasItsOwnFreeName)
{
    fs::create_directories(out / "docs/pdf995/res");
    std::ofstream(out / "docs/pdf995/res/pdf995.ini") << "[Parameters]\nOutput File=C:\\other.pdf\nAutolaunch=0\n";
    std::ofstream(out / "docs/varno_pdf_00001.pdf") << "of yesterday";
    gbl->printer_list = rctmp();
    for (const auto& [field, text] : {std::pair(1, "Writer"), std::pair(2, "PDF995"), std::pair(3, "PDF995")})
        fdput(gbl->printer_list, field, 1, text);
    gbl->printers_sorted = gbl->printers_init = gbl->printers_loaded = 1;
    rpt_setup("A");
    EXPECT_EQ(r->to_pdf, 1);
    // This name is taken only after the printer was chosen. The report has to look for a free one
    // when it begins, and so arrives at 00003.
    std::ofstream(out / "docs/varno_pdf_00002.pdf") << "of another station";
    ini_report();
    print_lines(1, 3);
    rm_rprint(1, 3);
    EXPECT_EQ(r->ptr_abort, 0);
    EXPECT_EQ(written("varno_pdf_00001.pdf"), "of yesterday");
    EXPECT_EQ(written("varno_pdf_00002.pdf"), "of another station");
    EXPECT_EQ(written("varno_pdf_00003.pdf").substr(0, 4), "%PDF");
    // The printer's settings name the report's file while it prints; afterwards the user's own
    // entry must stand there again.
    EXPECT_NE(written("pdf995/res/pdf995.ini").find("Output File=C:\\other.pdf"), std::string::npos);
    rpt_setup("A");
    ini_report();
    print_lines(1, 100);
    // Given up with pages already made, the report must leave no file under the next free name.
    r->ptr_abort = 1;
    rm_rprint(1, 3);
    EXPECT_FALSE(fs::exists(out / "docs/varno_pdf_00004.pdf")) << "an abandoned one leaves nothing";
    // The global is null before the record is released, so nothing that runs later finds the old
    // pointer in it.
    fremod(std::exchange(gbl->printer_list, nullptr));
}

// From the choice of a printer on, as F3 on a report's screen does it.
TEST_F(Pages, AChosenPrinterPrints)
{
    gbl->printer_list = rctmp();
    for (const auto& [field, text] : {std::pair(1, "Office"), std::pair(2, "TEST"), std::pair(3, "TEST")})
        fdput(gbl->printer_list, field, 1, text);
    gbl->printers_sorted = gbl->printers_init = gbl->printers_loaded = 1;
    pws->G_lastkey = KEY_PRINT;
    // The name behind the semicolon is the first field of the list filled above, not the name of
    // the device, which is "TEST".
    rpt_setup("P;Office");
    EXPECT_EQ(r->to_printer, 1);
    EXPECT_NE(pws->G_printerDC, 0u);
    EXPECT_GT(r->pg_lines, 50);
    // The size of the page is known from the chosen printer before the first line is printed.
    ini_report();
    print_lines(1, 3);
    rm_rprint(1, 3);
    EXPECT_EQ(r->ptr_abort, 0);
    EXPECT_NE(paper().find("Customer 3 "), std::string::npos);
    fremod(std::exchange(gbl->printer_list, nullptr));
}
