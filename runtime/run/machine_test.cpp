// Programs as people and the report designer write them, and what they print.
#include "../record/company_fixture.h"
#include <random>
#include "machine.h"
#include "rec/cd.h"
#include "rec/name.h"
#include "rec/repvar.h"
#include "rec/tj.h"

static std::vector<std::string> printed;
static bool key_pressed = false;
static ::Run* running = nullptr;

extern "C" [[gnu::visibility("default")]] ushort ctrlc() { return key_pressed; }

static std::string item(const Run& run)
{
    std::string text;
    u16 place[2];
    std::memcpy(place, run.area() + program::position_place, sizeof place);
    if (run.io->rpt_mode & 2) text = "[" + std::to_string(place[0]) + "," + std::to_string(place[1]) + "]";
    if ((run.io->rpt_mode & 3) == 1) text = "[" + std::to_string(place[1]) + "]";
    text += reinterpret_cast<const char*>(run.area() + run.io->code[run.io->pc]);
    return run.io->rpt_mode & 0x10 ? text + ";" : text;
}

static void keep_item(u16, u16 what)
{
    printed.push_back(what ? "<" + std::to_string(what) + ">" : item(*running));
    if (!what) ++running->io->pc;
}

class Programs : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        printed.clear();
        told.clear();
        key_pressed = false;
        print_step = keep_item;
        PWS* pws = krt_pws();
        if (!pws->heap_handle) pws->heap_handle = HeapCreate(0, 0, 0);
        pws->stt = nullptr;
        ini_G_run();
        running = new ::Run;
        running->io = pws->stt;
    }
    void TearDown() override
    {
        delete running;
        krt_pws()->stt = nullptr;
        Company::TearDown();
    }

    std::string faults_of(const std::string& text)
    {
        std::vector<program::Fault> faults;
        program::compile(db, text, faults);
        std::string all;
        for (const program::Fault& fault : faults) all += std::to_string(fault.line) + ": " + fault.reason + "\n";
        return all;
    }
    // What the main part prints, one item a line.
    std::string run(const std::string& text)
    {
        std::vector<program::Fault> faults;
        const auto made = program::compile(db, text, faults);
        if (!made) return faults_of(text);
        printed.clear();
        EXPECT_TRUE(load_program(*running, made));
        run_from(*running, 1);
        std::string all;
        for (const std::string& line : printed) all += (all.empty() ? "" : "|") + line;
        return all;
    }
};

struct Case {
    const char *text, *prints;
};

TEST_F(Programs, WorkOutExpressions)
{
    const Case cases[] = {
        {"??1+2*3-4/3", "6"},
        {"??7%4<<2", "12"},
        {"?\?(1+2)*-3", "-9"},
        {"??7/0", "0"},
        {"??1.5*2", "3"},
        {"??1/4.0", "0.25"},
        {"??6&3|8", "10"},
        {"??6&2=2", "1"},
        {"??1=1 and 2#2 or 3>=3", "1"},
        {"??#0+#5", "1"},
        {"??\"a\"+1+2", "a12"},
        {"??\"12\"*2", "24"},
        {"??\"10\"<9", "0"},
        {"??\"10\"<\"9\"", "1"},
        {"??\"ab  \"=\"ab\"", "1"},
        {"??0+(\"smith\"=\"SMITH\")+instr(\"Claw hammer\",\"HAMMER\")+(\"b\">\"A\")", "3"},
        {"??\"say \"\"so\"\"\"", "say \"so\""},
        {"??as_signs(\"a {b} \\{{c}}\")", "a \\{b\\} \\{\\{c\\}\\}"},
        {"??\"plain \\# text\"", "plain # text"},
        {"??\"abcdef\"[2,-2]+\"abcdef\"[3;2]+\"abc\"[-1,-1]", "bcdecdc"},
        {"??len(\"abc\")+srhs(\"abc\",\"c\")+instr(\"abc\",\"x\")", "6"},
        {"??ltrim(\"  a \")+rtrim(\"b  \")+\"c\"", "a bc"},
        {"??str(chr(34))+\",\"+chr(34);", "\",\";"},
        {"??word(65537)+word(\" -12.9\")", "-11"},
        {"??stodt(jdate(\"122226\"))", "122226"},
        {"??9007199254740993+0", "9007199254740993"},
        {"??[3,4]\"x\"", "[3,4]x"},
        {"??[7]\"x\"", "[7]x"},
        {"??\"###,###^##\",123456", "  1,234.56"},
    };
    for (const Case& c : cases) EXPECT_EQ(run(c.text), c.prints) << c.text;
}

TEST_F(Programs, KeepVariables)
{
    const Case cases[] = {
        {"word n\nn=70000\n??n", "4464"},
        {"unsigned n\nn=-1\n??n", "65535"},
        {"string s[3]\ns=\"abcdef\"\n??s+sizeof(s)", "abc4"},
        {"string s[3]\ns=\"abc\"\nstring s[5]\ns=\"abcdef\"\n??s", "abcde"},
        {"string s(3)[4]\ns(2)=\"two\"\ns(3)=\"three\"\n??s(1)+s(2)+s(3)", "twothre"},
        {"double d(2)\nd(2)=1.25\n??d(1)+d(2)*2", "2.5"},
        {"word x,y\ny=5\nx=y=5\n??x", "1"},
        {"_ROW=18: _DONE=1\n??_ROW+_DONE", "19"},
        {"string s[9]\nlinebreakxc(1,\"one two\",4,s,s)\n??s", "two"},
        {"string s[9],p[20]\ns=\"one two\"\nlinebreakxc(1,s,4,p,s)\n??p+\"/\"+s", "one/two"},
        {"string s[9]\nusing(sizeof(s)-1,\"###\",s,str(7),0L)\n??s", "  7"},
        {"string s[3]\nfill(s,500000000,65)\n??s", "AAA"},
    };
    for (const Case& c : cases) EXPECT_EQ(run(c.text), c.prints) << c.text;
    EXPECT_EQ(run("word n(3)\n??1\n??n(4)\n??2"), "1");
    EXPECT_NE(told.find("Line 3"), told.npos) << told;
    EXPECT_NE(told.find("N has no line 4"), told.npos) << told;
}

TEST_F(Programs, TakeTheirWay)
{
    const Case cases[] = {
        {"word r\nr=0\nif 0 r = 2 else r = 1: ??\"b\"\n??r", "b|1"},
        {"word r\nif 1 r = 2 else r = 1: ??\"b\"\n??r", "2"},
        {"if 1 if 0 ??1 else ??2 else ??3", "2"},
        {"word d\nd=2\nif d == 1 ??1 else &\n &\nif d == 2 ??2 else &\n??3", "2"},
        {"word n\nwhile n < 9\nn=n+1\nif n=2 continue\nif n>4 break\n??n\nendwhile\n??\"end\"", "1|3|4|end"},
        {"word n\nfor n = 1 to 7 step 3\n??n\nnext", "1|4|7"},
        {"word n\nfor n = 3 to 1 step -1: ??n: next", "3|2|1"},
        {"word n\nfor n = 32766 to 32767\n??n\nnext\n??\"end\"", "32766|32767|end"},
        {"word n\nfor n = 2 to 1\n??n\nnext\n??\"end\"", "end"},
        {"call a: ??3\nend\na:\n??1\ncall b\nreturn\nb:\n??2\nreturn", "1|2|3"},
        {"goto a\n??1\na:\n??2", "2"},
        {"{CODE    } ??1 ! comment\r\n{CODE    } ! ??2\r\n{FORM    }!anything $\r\n{CODE    } ??\"!\"", "1|!"},
    };
    for (const Case& c : cases) EXPECT_EQ(run(c.text), c.prints) << c.text;
    EXPECT_EQ(
        run("a:\n??1;\ncall a"), std::string("1;") + [] {
            std::string more;
            for (int i = 0; i < 59; ++i) more += "|1;";
            return more;
        }());
    EXPECT_NE(told.find("too deeply"), told.npos) << told;
}

TEST_F(Programs, TellWhatIsWrong)
{
    const Case cases[] = {
        {"??1\n??x", "2: \"X\" is not known.\n"},
        {"word a\nstring a", "2: \"A\" was declared as something else.\n"},
        {"call nowhere", "1: There is no label \"NOWHERE\".\n"},
        {"a:\na:", "2: There are two labels \"A\".\n"},
        {"while 1", "1: This loop has no endwhile.\n"},
        {"?\?(1", "1: \")\" is missing.\n"},
        {"??\"abc", "1: A text lacks its closing quote.\n"},
        {"which1(1)", "1: There is no function \"WHICH1\".\n"},
        {"??$NUMBER OF NOWHERE$", "1: There is no file \"NOWHERE\".\n"},
    };
    for (const Case& c : cases) EXPECT_EQ(faults_of(c.text), c.prints) << c.text;
    EXPECT_EQ(run("string which1()\n??1\n??which1(2)\n??2"), "1");
    EXPECT_NE(told.find("Function WHICH1 is not available."), told.npos) << told;
}

// Whoever presses the break key gets out, whatever the program does.
TEST_F(Programs, EndWithTheBreakKey)
{
    for (const char* text :
         {"a:\ngoto a", "while 1\nendwhile", "word n\nfor n = 1 to 2 step 0: next", "a:\nif 1 goto a"}) {
        key_pressed = true;
        told.clear();
        EXPECT_EQ(run(text), "");
    }
}

// Names as the dictionary of a company has them.
struct Entry {
    const char *file, *name, *slot;
    u16 type;
    const char* expansion = "";
    u16 flags = rec::repvar::f_in_force;
};

class Records : public Programs
{
protected:
    void SetUp() override
    {
        Programs::SetUp();
        using namespace rec::repvar;
        const Entry entries[] = {
            {"CD", "NUMBER", "F1", t_string},
            {"CD", "MEMO", "F19", t_string},
            {"CD", "LINE", "F5", t_doubleint},
            {"CD", "STATUS", "B2:2", t_word},
            {"CD", "RECONCILED ON", "B4:2", t_date, "stodt($FIELD$)"},
            {"CD", "JOURNAL", "R1", t_relation},
            {"CD", "TWICE", "", t_doubleint, "$LINE(MULTI) OF CD$*2"},
            {"CD", "INDEX NUMBER", "I1", t_string, "", f_hidden},
            {"TJ", "NAME", "R2", t_relation},
            {"NAME", "ID", "F1", t_string},
        };
        for (const Entry& entry : entries) {
            MMD* record = rcalc(db, file);
            fdput(record, file_name, 1, entry.file);
            fdput(record, variable, 1, entry.name);
            fdput(record, slot, 1, entry.slot);
            fdput(record, expansion, 1, entry.expansion);
            fixput<u16>(record, type, entry.type);
            fixput<u16>(record, flags, entry.flags);
            ASSERT_TRUE(rcwrtd(db, record));
        }
        const char* payees[] = {"SMITH", "JONES"};
        DMA journals[2];
        for (int i = 0; i < 2; ++i) {
            MMD* name = rcalc(db, rec::name::file);
            fdput(name, rec::name::id, 1, payees[i]);
            MMD* journal = rcalc(db, rec::tj::file);
            rlput(journal, rec::tj::name, 1, rcwrtd(db, name));
            journals[i] = rcwrtd(db, journal);
        }
        for (int i = 0; i < 4; ++i) {
            MMD* check = rcalc(db, rec::cd::file);
            fdput(check, rec::cd::number, 1, std::to_string(1004 - i).c_str());
            fdput(check, rec::cd::memo, 1, "one\xFF\xFFthree");
            fdput(check, rec::cd::memo, 0, "one\xFF\xFFthree");
            fdput(check, rec::cd::line, 1, std::to_string(100 * (i % 2) + 5).c_str());
            fixput<u16>(check, rec::cd::reconciled_on, 46010);
            if (i) rlput(check, rec::cd::journal, 1, journals[i / 2]);
            checks.push_back(rcwrtd(db, check));
            ASSERT_TRUE(checks.back());
        }
        ASSERT_TRUE(krt_commit());
    }
    std::vector<DMA> checks;
};

TEST_F(Records, ReadInOrder)
{
    const std::string all = "word h\nh=open_select(CD by NUMBER)\n";
    const std::string each = "while select(h) # 0\n??$NUMBER OF CD$\nendwhile";
    EXPECT_EQ(run(all + each), "1001|1002|1003|1004");
    EXPECT_EQ(run(all + "restart(h >= \"1003\")\n" + each), "1003|1004");
    EXPECT_EQ(run(all + "restart(h): reverse(h)\n" + each), "1004|1003|1002|1001");
    EXPECT_EQ(run("word h\nh=open_select(CD)\n" + each), "1004|1003|1002|1001");
    EXPECT_EQ(run(all + "restart(h)\nwhile select(h)\n??_KEY[1;20]+$STATUS OF CD$;\nbreak\nendwhile"), "10010;");
}

TEST_F(Records, ReadValues)
{
    const std::string first = "word h\nh=open_select(CD by NUMBER)\nrestart(h >= 1003)\nselect(h)\n";
    const Case cases[] = {
        {"??$MEMO OF CD$+$MEMO(3) OF CD$", "onethree"},
        {"??chr($MEMO(2) OF CD$)=chr(255)", "1"},
        {"??chr($MEMO(4) OF CD$)=chr(0)", "1"},
        {"??len($MEMO(-1) OF CD$)", "10"},
        {"??$FIELD LINE OF CD$+1", "106"},
        {"??$TWICE OF CD$", "210"},
        {"??$RECONCILED ON OF CD$", "122025"},
        {"??$RELATION JOURNAL OF CD->NAME OF TJ->ID OF NAME$", "SMITH"},
        {"??find_dma($RELATION JOURNAL OF CD$)=$JOURNAL OF CD$", "1"},
        {"??$JOURNAL(2) OF CD$+eor($JOURNAL(2) OF CD$)", "1"},
        {"??$NUMBER OF TJ$", "1: \"NUMBER\" is nothing that TJ has.\n"},
        {"$MEMO(2) OF CD$=\"two\": ??$MEMO(2) OF CD$", "two"},
        {"restart(h>=1004): select(h)\n??$JOURNAL OF CD->NAME OF TJ->ID OF NAME$+\".\"", "."},
        {"??$prompt 02 of rg_report$", "34"},
    };
    for (const Case& c : cases) {
        const std::string got = run(first + c.text);
        EXPECT_EQ(got.substr(0, 2) == "5:" ? "1" + got.substr(1) : got, c.prints) << c.text;
    }
    EXPECT_EQ(run("??$NUMBER OF CD$+\".\""), ".");  // nothing was read yet
}

TEST_F(Records, SortAndBreak)
{
    const std::string program = R"(
word h,t
double sum
doubleint at
string id[20]
h = open_select(CD by NUMBER)
t = open_select(CD by temp)
tmpidx(0L, _DOUBLEINT,8, _STRING,14, 0L)
restart(h)
while select(h) # 0
at = $ADDRESS OF CD$
id = $NUMBER OF CD$
tmpidx(&$LINE OF CD$,8, &id,14, &at,8, 0L)
endwhile
restart(t)
while select(t) # 0
hold_changed(-1)
if CHANGED($LINE OF CD$) ?? "sum " + sum + " of " + OLD($LINE OF CD$): sum = 0
sum = sum + $LINE OF CD$
?? $NUMBER OF CD$ + "/" + _KEY[1;8]
sum = OLD($LINE OF CD$,0) * 0 + sum
endwhile
changed(1)
if CHANGED($LINE OF CD$) ?? "sum " + sum + " of " + OLD($LINE OF CD$)
tmpidx(0L,0L)
restart(t)
if select(t) ?? "left"
)";
    EXPECT_EQ(run(program), "1002/5|1004/5|sum 10 of 5|1001/105|1003/105|sum 210 of 105");
}

// Names that begin alike stand in their order all the same.
TEST_F(Records, SortByTheWholeText)
{
    const std::string program = R"(
word h,t
doubleint at
string name[40]
h = open_select(CD by NUMBER)
t = open_select(CD by temp)
tmpidx(0L, _STRING,14, 0L)
restart(h)
while select(h) # 0
at = $ADDRESS OF CD$
name = "Morrison Lumber, " + (9999 - $NUMBER OF CD$)
tmpidx(&name,14, &at,8, 0L)
endwhile
restart(t)
while select(t) # 0
?? $NUMBER OF CD$
endwhile
)";
    EXPECT_EQ(run(program), "1004|1003|1002|1001");
}

TEST_F(Records, SortLettersWithAccentsAmongTheOthers)
{
    const std::string program = R"(
word h,t
doubleint at
string name[40]
h = open_select(CD by NUMBER)
t = open_select(CD by temp)
tmpidx(0L, _STRING,14, 0L)
restart(h)
while select(h) # 0
at = $ADDRESS OF CD$
name = "Fan"
if $NUMBER OF CD$ = "1002" name = chr(144) + "lan"
if $NUMBER OF CD$ = "1003" name = "Dan"
if $NUMBER OF CD$ = "1004" name = "Eland"
tmpidx(&name,14, &at,8, 0L)
endwhile
restart(t)
while select(t) # 0
?? $NUMBER OF CD$
endwhile
)";
    EXPECT_EQ(run(program), "1003|1002|1004|1001");
}

// A program as the report designer writes it.
TEST_F(Records, RunAGeneratedReport)
{
    const std::string program = R"(
{FORM    }!definition
{CODE    } pagelength(66)
{CODE    } bodylength(57)
{CODE    } pagewidth(500)
{CODE    } header(header)
{CODE    } screen(screen)
{CODE    } void screen(),repaint(),tmpidx(),ini_report(),unhelp(),msg_window(),pause()
{CODE    } void put_prompt(),put_scr_title(),put_scr_pmt(),put_status(),rcwrt(),rcwrtd()
{CODE    } void fdput(),lock_title()
{CODE    } word priv_ok(),get_file_id(),srhs(),rpt_dest(),sel_handle,idx_handle,tmp_handle
{CODE    } word reject_data,prompts_loaded,group_headings,data_selected,gb_row,device
{CODE    } unsigned datefunc()
{CODE    } lword selMMD,find_mmd()
{CODE    } doubleint selDMA,find_gl(),find_inv(),find_name()
{CODE    } string which1(),which2(),whichn(),whichbit(),nonblank(),stodt(),date_scr[10]
{CODE    } string print_detail[1],scr[200],export_type[1],hd_str(10)[60],ofd_str(10)[20]
{CODE    } double dbl_var(1)
{CODE    } _CENTER = 40
{CODE    } sel_handle = open_select(CD)
{CODE    } prompts_loaded = 0
{CODE    } call run_report
{CODE    } end
{CODE    } run_report:
{CODE    } if rpt_dest() & 62 = 0 device = 1 else device = 2
{CODE    } data_selected = 0
{CODE    } changed(0)
{CODE    } restart(sel_handle)
{CODE    } while select(sel_handle) # 0
{CODE    } ! ZEL Freeform (15) - your code goes here.
{CODE    } call print_data
{CODE    } endwhile
{CODE    } _DONE = 1
{CODE    } changed(0)
{CODE    } formfeed(1)
{CODE    } return
{CODE    } print_data:
{CODE    } dbl_var(1) = $FIELD LINE OF CD$
{CODE    } ??"{{x0}}#,###.##", &
{CODE    } dbl_var(1)
{CODE    } data_selected = 1
{CODE    } return
{CODE    } header:
{CODE    } string title1[12]
{CODE    } title1 = "{{x0}}Amount"
{CODE    } ??[0,0]title1
{CODE    } lock_title(title1,1)
{CODE    } _ROW = 1
{CODE    } return
{CODE    } build_screen:
{CODE    } put_scr_title("Invoices")
{CODE    } return
{CODE    } preload_pmts:
{CODE    } return
{CODE    } screen:
{CODE    } goto build_screen
{CODE    } goto preload_pmts
{CODE    } goto run_report
)";
    EXPECT_EQ(run(program), "{{x0}}    5.00|{{x0}}  105.00|{{x0}}    5.00|{{x0}}  105.00|<1>");
    ASSERT_EQ(running->program->entries.size(), 3u);
    printed.clear();
    run_from(*running, running->program->entries[2]);
    EXPECT_EQ(printed.size(), 5u);
    printed.clear();
    run_from(*running, running->page().hdr_code);
    EXPECT_EQ(printed, std::vector<std::string>{"[0,0]{{x0}}Amount"});
    EXPECT_EQ(running->io->title_lines, 1);
}

// Damaged programs are refused or run to an end; nothing else happens.
TEST_F(Records, SurviveDamage)
{
    const std::string sound = R"(string s[20],a(3)[5]: word n,h: double d
h = open_select(CD by NUMBER)
for n = 1 to 3 step 1
a(n) = "x" + n * -2 + (d / 1.5)[1,-2]
if CHANGED(a(n)) and not_there = 0 ?? [1,n]"##~",n,s else call sub: d = d << 1
next
while select(h) # 0 : ?? $JOURNAL(n) OF CD->NAME OF TJ->ID OF NAME$ + chr($MEMO(2) OF CD$)
tmpidx(0L,_DOUBLE,8,_SUBNUM,2,0L): tmpidx(&d,8,&_SUBFIELD,2,&n,8,0L): OLD(d,0): restart(h >= s[1;2])
endwhile
goto sub
sub:
using(9,"##",s,n,0L): linebreakxc(1,s,3,s,a(2)): return
)";
    const std::string signs = "()[]\"$&:=#,;<>+-*/%|.!? \n019azAZ_\xFF\x80";
    std::mt19937 random{7};
    u32 sound_ones = 0;
    for (int round = 0; round < 4000; ++round) {
        std::string text = sound;
        for (u32 n = random() % 4; n < 4; ++n) {
            const size_t at = random() % text.size(), length = random() % 12;
            switch (random() % 4) {
                case 0:
                    text.erase(at, length);
                    break;
                case 1:
                    text.insert(at, 1, signs[random() % signs.size()]);
                    break;
                case 2:
                    text.insert(at, text.substr(random() % text.size(), length));
                    break;
                default:
                    text[at] = signs[random() % signs.size()];
            }
        }
        std::vector<program::Fault> faults;
        const auto made = program::compile(db, text, faults);
        ASSERT_NE(!made, faults.empty());
        if (!made) continue;
        ++sound_ones;
        ASSERT_TRUE(load_program(*running, made));
        key_pressed = true;
        run_from(*running, 1);
    }
    EXPECT_GT(sound_ones, 0u);
    for (const std::string& deep :
         std::vector<std::string>{std::string(100000, 0x28), "1" + std::string(100000, 0x2D), std::string(99999, 0x24)})
        EXPECT_NE(faults_of("??" + deep), "");
    std::string conditions;
    for (int i = 0; i < 100000; ++i) conditions += "if 1 ";
    EXPECT_NE(faults_of(conditions), "");
}
