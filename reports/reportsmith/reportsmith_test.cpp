// Reports as files, their data in plain words, and the programs that are made of them.
#include <chrono>
#include <random>
#include "../../runtime/record/company_fixture.h"
#include "designer.h"
#include "rec/repvar.h"
#include "shipped.h"

namespace rv = rec::repvar;

// Gives each test the same small dictionary of SI and AR, from which the expected scripts follow.
// The masks matter most: AMOUNT has two digits after the point and PRICE four, so 12.50 is kept as
// 1250 in the one and 125000 in the other.
class Designed : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        variable("SI", "NUMBER", "F1", rv::t_string);
        // The "Y" makes it a field of several values, which is why its translations read
        // $AMOUNT(MULTI) OF SI$.
        variable("SI", "AMOUNT", "F5", rv::t_doubleint, "###,###^##", "Y");
        variable("SI", "PRICE", "F6", rv::t_doubleint, "###,###^####");
        variable("SI", "PIECES", "F7", rv::t_string);
        variable("SI", "DUE", "B24:2", rv::t_date, "' /  /   '");
        // The only link from SI to AR. NAME OF AR is reached through it when a report selects from
        // SI.
        variable("SI", "CUST", "R2", rv::t_relation, "", "", "CUST OF SI->NAME OF AR");
        // Starts with the name of another variable and holds an AND, so a search that stops at
        // CUST or splits at AND would show up.
        variable("SI", "CUST AND SON", "F9", rv::t_string);
        variable("AR", "NAME", "F1", rv::t_string);
        // Has a hyphen that must not be read as a minus, and ends with the name of another
        // variable.
        variable("AR", "E-OFF NAME", "F3", rv::t_string);
        krt_commit();
    }
    // Writes one record of the dictionary. The flag f_in_force is set on each, and SetUp commits
    // once after the last of them.
    void variable(const char* file, const char* name, const char* slot, u16 type, const char* mask = "",
                  const char* multi = "", const char* target = "")
    {
        MMD* record = rcalc(db, rv::file);
        const std::pair<int, const char*> fields[] = {{rv::file_name, file}, {rv::variable, name},
                                                      {rv::slot, slot},      {rv::mask, mask},
                                                      {rv::multi, multi},    {rv::targets, target}};
        for (const auto& [field, text] : fields) fdput(record, field, 1, text);
        fixput<u16>(record, rv::type, type);
        fixput<u16>(record, rv::flags, rv::f_in_force);
        rcwrtd(db, record);
    }
    // Only the automatic select file is given and choose_select_file is not called, so a name
    // without a file, such as "due", has to be completed from that.
    std::string marked(const std::string& text)
    {
        const Dictionary names(db);
        Definition report;
        report.put(rgp_autoselect_file, 1, "SI");
        return Resolver(names, report).marked(text);
    }
    std::string translated(const std::string& text, Use use, std::string* fault = nullptr)
    {
        const Dictionary names(db);
        Definition report;
        report.put(rgp_select_file, 1, "SI");
        Resolver resolver(names, report);
        // Has to come before the translation, because the way to another file, as CUST OF SI->NAME
        // OF AR, starts at the select file.
        resolver.choose_select_file();
        const std::string script = resolver.translated(text, use);
        // Overwritten on each call, with an empty text if all went well, so that a loop over cases
        // carries no fault into the next one.
        if (fault) *fault = resolver.complaints.empty() ? "" : resolver.complaints[0].text;
        return script;
    }
    // One line of the program for each line given; "..." stands for any number of others.
    std::string program(Definition report)
    {
        // written_report fills translations and the listing into the report it gets. As this one
        // is a copy, the caller can change its own and use it again.
        const Written made = written_report(db, report);
        // ADD_FAILURE does not end the test, so the text is still returned and the later checks
        // show what became of it.
        for (const Complaint& complaint : made.complaints) ADD_FAILURE() << complaint_text(complaint);
        return made.text;
    }
};

TEST_F(Designed, ComeBackWholeFromTheirFiles)
{
    Definition report;
    report.put(rgp_file_name, 1, "STOCK");
    report.put(rgp_report_name, 1, "What is \"there\"");
    // The text is split because "\xFF5" would be read as one long hexadecimal escape. The same
    // goes for "\4" and "5" below, where "\45" would be a single character.
    report.put_whole(rgp_header_row,
                     "1\xFF\xFF"
                     "5");
    report.put(rgp_written_by, 2, "Alice");
    report.put(rgp_written_by, 1, "Bob");
    // Longer than 65535, so a length kept in 16 bits would cut it.
    report.put(rgp_comments, 1, std::string(70000, 'x'));
    report.put(rgp_page_width, 1, "75");
    report.put(rgp_launch_prompt_action, 1, "72");
    report.put(rgp_freeform_code, 3, "third");
    report.put(rgp_freeform_code, 1, "first");
    // The first subtotal stays empty and must still be counted when read, or the second would move
    // into its place.
    report.subtotals.resize(2);
    report.subtotals[1].put(rgp_sub_mask, 2, "Total:");
    const std::string text = written_definition(report);
    EXPECT_NE(text.find("{R1-1    }! 1\4\4"
                        "5\r\n"),
              text.npos);
    Definition read;
    ASSERT_TRUE(read_definition(text, read));
    for (const u16 prompt : {rgp_report_name, rgp_header_row, rgp_written_by, rgp_comments, rgp_freeform_code})
        EXPECT_EQ(read.whole(prompt), report.whole(prompt)) << prompt;
    // Never put above: the words are derived from the 72 in rgp_launch_prompt_action.
    EXPECT_EQ(read.at(rgp_launch_action_codes), "UCS,REQ");
    // An ASSERT, because the next line would reach past the end if a subtotal were lost.
    ASSERT_EQ(read.subtotals.size(), 2u);
    EXPECT_EQ(read.subtotals[1].at(rgp_sub_mask, 2), "Total:");
    const Lines unpacked = unpacked_subtotal(packed_subtotal(report.subtotals[1], 2));
    EXPECT_EQ(unpacked.at(rgp_sub_mask, 2), "Total:");
    EXPECT_FALSE(read_definition("no report at all", read));
    // Without its first 100 characters the definition has lost its beginning and must be refused,
    // not read in part.
    EXPECT_FALSE(read_definition(text.substr(100), read));
}

TEST_F(Designed, FindDataInPlainWords)
{
    // Names are found in small letters too, and the longest one wins: "cust and son of si" is one
    // reference, not CUST and a rest. Texts in quotes, unknown words and what already stands
    // between "$" stay as they are, even if no such field exists.
    const std::pair<const char*, const char*> cases[] = {
        {"NUMBER OF SI + 1", "$NUMBER OF SI$ + 1"},
        {"if cust and son of si = 3", "if $cust and son of si$ = 3"},
        {"CUST OF SI->E-OFF NAME OF AR", "$CUST OF SI->E-OFF NAME OF AR$"},
        {"\"NAME OF AR\"+NAME OF AR", "\"NAME OF AR\"+$NAME OF AR$"},
        {"due", "$due OF SI$"},
        {"something", "something"},
        {"$FIELD X OF Y$", "$FIELD X OF Y$"},
        {"f(AMOUNT(2) OF SI,1)", "f($AMOUNT(2) OF SI$,1)"},
    };
    for (const auto& [typed, expected] : cases) EXPECT_EQ(marked(typed), expected) << typed;
    // The inner pair is skipped, so the bracket that closes the first is the 7th character. In the
    // next case the only closing bracket stands inside quotes and does not count.
    EXPECT_EQ(match_pair("(a(b)c)"), 7u);
    EXPECT_EQ(match_pair("(\")\""), 0u);
}

TEST_F(Designed, FollowTheLinksToOtherFiles)
{
    std::string fault;
    // The same date becomes readable text when printed and stays a day number when compared; a
    // linked value gets its file after a comma. Question 1 of the screen is written with two
    // digits, and the length in LM SDATE 8 is dropped. Where a fault is expected the script is
    // empty.
    const struct {
        const char* typed;
        Use use;
        const char *script, *fault;
    } cases[] = {
        {"NAME OF AR", Use::printed, "$CUST OF SI->NAME OF AR$", ""},
        {"DUE OF SI", Use::printed, "stodt2000($DUE OF SI$)", ""},
        {"DUE OF SI", Use::compared, "$DUE OF SI$", ""},
        {"AMOUNT OF SI", Use::printed, "$AMOUNT(MULTI) OF SI$", ""},
        {"1 OF SCREEN", Use::printed, "$$prompt 01 of rg_report$ of screen$", ""},
        {"LM SDATE 8 OF SYSTEM", Use::printed, "stodt2000($LM SDATE OF SYSTEM$)", ""},
        {"NUMBER OF SI", Use::linked, "$NUMBER OF SI$,SI", ""},
        {"NICE OF SI", Use::printed, "", "Field not found; $NICE OF SI$."},
        {"NUMBER OF SI->NAME OF AR", Use::printed, "", "Not a Relation; $NUMBER OF SI$."},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(translated(c.typed, c.use, &fault), c.script) << c.typed;
        EXPECT_EQ(fault, c.fault) << c.typed;
    }
}

// Amounts are kept without their points, and whole numbers are divided without a rest.
TEST_F(Designed, WorkWithThePointsThatPeopleMean)
{
    // With amount 12.50 and price 3.0000, kept as 1250 and 30000, the difference is 1250 -
    // 30000/100.0 = 950, that is 9.50. The quotient needs 100.0 in front: 100.0*1250/30000 = 4.17.
    // A product of two prices has eight digits after the point, so it is divided by 10000.0, but
    // not a second time if the user typed /10000. The factor 1.0 keeps 1/4 from becoming 0.
    const std::pair<const char*, const char*> cases[] = {
        {"amount of si + 500", "$amount(MULTI) OF SI$ + 500"},
        {"amount of si - price of si", "$amount(MULTI) OF SI$-$price OF SI$/100.0"},
        {"price of si * price of si", "$price OF SI$*$price OF SI$/10000.0"},
        {"price of si*price of si*2/10000", "$price OF SI$*$price OF SI$/10000.0*2"},
        {"pieces of si * price of si", "$pieces OF SI$ * $price OF SI$"},
        {"(amount of si - price of si) / amount of si * 100",
         "1.0*($amount(MULTI) OF SI$-$price OF SI$/100.0)/$amount(MULTI) OF SI$*100"},
        {"amount of si / price of si", "100.0*$amount(MULTI) OF SI$/$price OF SI$"},
        {"if amount of si > 15000 data = price of si / 3 else data = 0",
         "if $amount(MULTI) OF SI$ > 15000 data = 1.0*$price OF SI$/3 else data = 0"},
        {"rest * 100 / amount of si", "rest * 100 / $amount(MULTI) OF SI$"},  // whose points only its user knows
        {"due of si + 10", "stodt2000($due OF SI$ + 10)"},
        {"price of si*(1+5/100)", "$price OF SI$*(1+1.0*5/100)"},
        {"15/100*price of si", "1.0*15/100*$price OF SI$"},
        {"(due of si-30)/365*amount of si", "1.0*($due OF SI$-30)/365*$amount(MULTI) OF SI$"},
        {"total*(1/4)", "total*(1.0*1/4)"},
        {"if pieces of si > 10*(3/2) data = 1", "if $pieces OF SI$ > 10*(1.0*3/2) data = 1"},
        {"if due of si >= 12/31/2026 data = 1", "if $due OF SI$ >= 46386 data = 1"},
        {"(due of si-30)/7", "($due OF SI$-30)/7"},  // whole weeks
        {"float(1/3)*pieces of si", "float(1.0*1/3)*$pieces OF SI$"},
        {"if(old(5/100*price of si, 0) > 1/4) data = 1", "if(old(1.0*5/100*$price OF SI$, 0) > 1.0*1/4) data = 1"},
        {"changed(amount of si/10000)", "changed($amount(MULTI) OF SI$/10000)"},
    };
    // All are printed, but a day inside an "if" is still compared as a number; only a day that is
    // the result itself goes through stodt2000.
    for (const auto& [typed, script] : cases) EXPECT_EQ(translated(typed, Use::printed), script) << typed;
}

TEST_F(Designed, GroupConditionsOutsideTexts)
{
    // The "|" marks where each line ends, so that one text shows both the breaks and the brackets.
    const auto joined = [](const std::string& condition) {
        std::string all;
        for (const std::string& line : condition_lines(condition)) all += line + "|";
        return all;
    };
    EXPECT_EQ(joined("if x = 1 AND y = 2 OR z = 3 X"), "if (x = 1 AND &|  y = 2) OR &|  (z = 3 )X|");
    // The AND belongs to the name in quotes, so it neither breaks the line nor brings brackets.
    EXPECT_EQ(joined("if n = \"SMITH AND SON\" &"), "if n = \"SMITH AND SON\" &|");
}

TEST_F(Designed, CompareWithWhatPeopleWrite)
{
    // What is typed is read by the type of the data beside it: "today" is a word next to NUMBER,
    // but the system's day next to DUE. Next to PRICE, 1,000.5 is multiplied by 10000 and gives
    // 10005000; double(1/2)*20 gets that factor too, but double(1/2)*PRICE OF SI does not, since a
    // price already has its points. The day 46386 counts from 1/1/1900 as day 1: 127 years of 365
    // days and 31 leap days.
    const struct {
        const char *data, *typed, *script, *fault;
    } cases[] = {
        {"NUMBER OF SI", "5\" pipe", "\"5\"\" pipe\"", ""},
        {"NUMBER OF SI", "Bolts (M8)", "\"Bolts (M8)\"", ""},
        {"NUMBER OF SI", "ltrim(\" x\")", "ltrim(\" x\")", ""},
        {"NUMBER OF SI", "2 * (3 + 4)", "2 * (3 + 4)", ""},
        {"NUMBER OF SI", "10*(3/2)", "10*(1.0*3/2)", ""},
        {"NUMBER OF SI", "SMITH", "\"SMITH\"", ""},
        {"NUMBER OF SI", "today", "\"today\"", ""},
        {"PRICE OF SI", "1,000.5", "10005000", ""},
        {"PRICE OF SI", "$50", "500000", ""},
        {"PRICE OF SI", "double(1/2)*20", "10000.0*(double(1.0*1/2)*20)", ""},
        {"PRICE OF SI", "double(1/2)*PRICE OF SI", "double(1.0*1/2)*$PRICE OF SI$", ""},
        {"PRICE OF SI", "abc", "", "\"abc\" is no number."},
        {"DUE OF SI", "12312026", "46386", ""},
        {"DUE OF SI", "12-31-26", "46386", ""},
        {"DUE OF SI", "today - 30", "$TODAY OF SYSTEM$ - 30", ""},
        {"DUE OF SI", "0", "0", ""},
        {"DUE OF SI", "12/31", "", "\"12/31\" is no date: type 12/31/2026, or TODAY OF SYSTEM."},
        {"DUE OF SI", "2026-12-31", "", "\"2026-12-31\" is no date: type 12/31/2026, or TODAY OF SYSTEM."},
    };
    const Dictionary names(db);
    for (const auto& c : cases) {
        // A new report for each case, because resolve_all writes the translation into it.
        Definition report;
        report.put(rgp_select_file, 1, "SI");
        report.put(rgp_filter_data, 1, c.data);
        report.put(rgp_filter_target, 1, c.typed);
        Resolver resolver(names, report);
        // The result is not looked at, since the complaints compared next say more.
        resolver.resolve_all();
        EXPECT_EQ(resolver.complaints.empty() ? "" : resolver.complaints[0].text, c.fault) << c.typed;
        if (!*c.fault) {
            EXPECT_EQ(report.at(rgp_filter_target_translation), c.script) << c.typed;
        }
    }
}

TEST_F(Designed, BecomePrograms)
{
    Definition report;
    report.put(rgp_file_name, 1, "LIST");
    report.put(rgp_report_name, 1, "The \"best\" ones");
    report.put(rgp_body_column, 1, "1");
    report.put(rgp_body_column, 2, "20");
    report.put(rgp_body_title, 1, "Number");
    report.put(rgp_body_mask, 1, "`        `");
    report.put(rgp_body_mask, 2, "###,###^##");
    report.put(rgp_body_data, 1, "NUMBER OF SI");
    report.put(rgp_body_data, 2, "AMOUNT OF SI");
    report.put(rgp_body_total_names, 2, "TOTAL");
    report.put(rgp_filter_data, 1, "NAME OF AR");
    report.put(rgp_filter_operator, 1, "$");
    // Holds an AND that must stay part of the text and not split the condition.
    report.put(rgp_filter_target, 1, "SMITH AND SON");
    report.subtotals.resize(1);
    report.subtotals[0].put(rgp_sub_controls, 1, "2");
    for (const u16 place : {rgp_sub_row, rgp_sub_col}) report.subtotals[0].put(place, 1, "1");
    report.subtotals[0].put(rgp_sub_mask, 1, "###,###^##");
    // The name given to the total of column 2 above; the subtotal prints what is added up under
    // it.
    report.subtotals[0].put(rgp_sub_data_item, 1, "TOTAL");
    const std::string text = program(report);
    // Quotes in the title are doubled, and the operator "$" becomes an instr that must not be 0.
    // AMOUNT has several values, so a loop runs from the second one on and stops at the first
    // empty one.
    for (const char* line :
         {"put_scr_title(\"The \"\"best\"\" ones\")", "sel_handle = open_select(SI)", "finish(finish)",
          "if instr($CUST OF SI->NAME OF AR$,\"SMITH AND SON\") # 0 &", "if reject_data = 1 goto rr10",
          "for MULT1 = 2 to 32000", "if chr($AMOUNT(MULT1) OF SI$) = chr(0) break", "TOTAL = TOTAL + dint_var(1)"})
        EXPECT_NE(text.find("{CODE    } " + std::string(line) + "\r\n"), text.npos) << line << "\n" << text;

    report.put(rgp_print_detail, 1, "S");
    // If the label were missing, substr would throw and the test would fail, so the check below
    // cannot pass on an empty text.
    const std::string sums = program(report), lines = sums.substr(sums.find("} print_multi_data:"));
    EXPECT_EQ(lines.substr(0, lines.find("} return")).find("??"), lines.npos) << "only sums were asked for";

    report.put(rgp_body_data, 2, "AMOUNT OF SI +");
    // Called directly, because program() would count the expected complaint as a failure. The
    // complaint has to lead back to the line the user typed, column 2, and not to one of the
    // program.
    const Written made = written_report(db, report);
    ASSERT_FALSE(made.complaints.empty());
    EXPECT_EQ(made.complaints[0].prompt, rgp_body_data);
    EXPECT_EQ(made.complaints[0].line, 2u);
}

// Who bought it is asked of one line; who never did, of all of them. Other conditions change nothing in that.
TEST_F(Designed, AskAsManyLinesAsTheyMust)
{
    // The first condition is on AMOUNT, which has several values. With ">" one line that fits is
    // enough, so the loop ends at the first not rejected; with "#" or "<>" a single line that does
    // not fit decides, so it ends at the first rejected. The second condition, on NUMBER, uses
    // other operators to show that they do not turn this round.
    const struct {
        const char *first, *second, *expected;
    } cases[] = {{">", "#", "if reject_data # 1 break"},
                 {"#", "=", "if reject_data = 1 break"},
                 {"<>", "=", "if reject_data = 1 break"}};
    for (const auto& c : cases) {
        Definition report;
        report.put(rgp_file_name, 1, "LIST");
        report.put(rgp_body_column, 1, "1");
        report.put(rgp_body_data, 1, "NUMBER OF SI");
        report.put(rgp_filter_data, 1, "AMOUNT OF SI");
        report.put(rgp_filter_operator, 1, c.first);
        report.put(rgp_filter_target, 1, "5");
        report.put(rgp_filter_and_or, 1, "AND");
        report.put(rgp_filter_data, 2, "NUMBER OF SI");
        report.put(rgp_filter_operator, 2, c.second);
        report.put(rgp_filter_target, 2, "7");
        const std::string text = program(report);
        EXPECT_NE(text.find(c.expected), text.npos) << c.first << "\n" << text;
    }
}

// Reports are files that people send each other and open in editors.
TEST_F(Designed, MayComeFromFilesThatHoldAnything)
{
    Definition report;
    report.put(rgp_file_name, 1, "LIST");
    report.put(rgp_report_name, 1, "All of them");
    const std::pair<u16, const char*> columns[] = {
        {rgp_body_column, "1"},          {rgp_body_title, "Number"},
        {rgp_body_mask, "###,###^##"},   {rgp_body_data, "AMOUNT OF SI"},
        {rgp_body_total_names, "TOTAL"}, {rgp_filter_data, "NAME OF AR"},
        {rgp_filter_operator, "$"},      {rgp_freeform_code, "x = $DUE OF SI$"}};
    for (const auto& [prompt, text] : columns) report.put(prompt, 1, text);
    report.subtotals.resize(1);
    report.subtotals[0].put(rgp_sub_data_item, 1, "TOTAL");
    const std::string sound = written_definition(report);
    // A fixed seed gives the same changes in the same order on each run; only how far it gets in
    // two seconds depends on the machine.
    std::mt19937 random(1);
    // Gives 0 up to below - 1, so below must not be 0.
    const auto any = [&random](size_t below) { return size_t(random()) % below; };
    // None of them is empty, so a replacement never leaves the text empty and any(text.size())
    // always has something to choose from.
    const std::string pieces[] = {"\4", "\xFF", "$", "\"", "(", "{B2      }", "99999999999", "-1", " OF ", "->"};
    for (const auto begin = std::chrono::steady_clock::now();
         std::chrono::steady_clock::now() - begin < std::chrono::seconds(2);) {
        // Each round starts again from the sound text, so damage does not pile up beyond one to
        // four changes.
        std::string text = sound;
        for (size_t changes = 1 + any(4); changes; --changes) {
            const size_t at = any(text.size()), size = any(40);
            // Two times in three something is overwritten, mostly a single character and otherwise
            // up to 39; the third time a stretch of the text is repeated elsewhere.
            if (any(3))
                text.replace(at, any(3) ? 1 : size, pieces[any(std::size(pieces))]);
            else
                text.insert(at, text.substr(any(text.size()), size));
        }
        Definition read;
        // Nothing is expected of the result, as complaints are welcome here. The test fails if
        // reading or writing crashes or throws.
        if (read_definition(text, read)) written_report(db, read);
    }
}
