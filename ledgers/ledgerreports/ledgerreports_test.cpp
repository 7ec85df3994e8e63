// Financial statements, from their definitions to the columns.
#include "ledgerreports.h"
#include "printed.h"
#include <cmath>
#include <map>
#include <random>
#include "../../runtime/record/company_fixture.h"
#include "rec/budget.h"
#include "rec/cd.h"
#include "rec/one.h"
#include "rec/item_pi.h"
#include "rec/tj.h"

using namespace statements;

namespace
{

// Fixture for whole statements. A test makes accounts, posts entries, builds a form in memory and
// passes it to run, which returns all rows as one string to compare. The workspace's own_statement
// is shared by the tests, so whatever a test sets there beyond the periods must be reset by it.
class Statement : public Company
{
protected:
    // The base class comes first, since account already writes to db. The nine accounts have type
    // 0; a test that depends on a type flag adds its own account.
    void SetUp() override
    {
        Company::SetUp();
        if (!krt_pws()->heap_handle) krt_pws()->heap_handle = HeapCreate(0, 0, 0);
        krt_after_read(txjournal_fill);
        for (const char* number : {"1000", "1010", "1200", "2000", "3000", "4000", "4010", "5000", "6000"})
            account(number, 0);
    }
    // The statement is emptied while the company is still open, hence before the base class tears
    // down.
    void TearDown() override
    {
        get_famt_until_released();
        Company::TearDown();
    }
    static void get_famt_until_released()
    {
        // With last_row at -1 there are no rows, so this one call can only report the end.
        own_statement().last_row = -1;
        Row row;
        row.next(0);
    }

    // Files a new account and remembers its address under its number, which post and the tests
    // look up. Numbers that begin with "." and have type 1 serve as profit centres. Using a number
    // again replaces the remembered address, not the filed record.
    DMA account(const std::string& number, u32 type, const char* name = nullptr)
    {
        MMD* record = rcalc(db, rec::gl::file);
        fdput(record, rec::gl::number, 1, number.c_str());
        // The temporary string lives until the end of this statement, so its c_str is still valid
        // inside fdput.
        fdput(record, rec::gl::description, 1, name ? name : ("Account " + number).c_str());
        fixput<u32>(record, rec::gl::type, type);
        return accounts[number] = rcwrtd(db, record);
    }
    // Each line is an account number, signed cents and a profit centre, "" for none. Both numbers
    // must have gone through account before, as at() throws for an unknown one. Callers pass lines
    // that sum to zero.
    void post(u16 day, std::vector<std::tuple<const char*, i64, const char*>> lines)
    {
        std::vector<TMS_line> map;
        for (const auto& [number, cents, centre] : lines)
            map.push_back({cents, GL{accounts.at(number), *centre ? accounts.at(centre) : 0}});
        // The map has no count; this entry marks its end and must stay last.
        map.push_back({0, GL{END_OF_MAP}});
        TMS entry{0, 0, rec::tj::f_posted, day, rec::tj::k_journal, 0, map.data(), nullptr};
        // A failed assertion leaves only post, before the commit; the calling test goes on.
        ASSERT_TRUE(trnfil(db, rec::tj::file, &entry));
        krt_commit();
    }

    // A form with the given texts, a line for each "|".
    Record form(const std::map<int, std::string>& fields)
    {
        Record record(rctmp());
        for (const auto& [field, text] : fields) {
            std::string value = text;
            std::replace(value.begin(), value.end(), '|', '\xFF');
            fdput(record, field, 0, value.c_str());
        }
        return record;
    }

    // Receives one row of get_famt. The account it points to belongs to whoever called next, and
    // run hands it to a Record at once so that it is released with each turn of the loop.
    struct Row {
        double amounts[most_columns] = {};
        MMD* account = nullptr;
        u16 level = 0, line = 0, print = 0, first = 0, second = 0;
        u32 flags = 0;
        uchar name[60] = {}, heading[40] = {};
        bool next(u16 db)
        {
            return get_famt(db, amounts, &account, &level, &line, &flags, &print, &first, &second, name, heading);
        }
    };
    // "4000=12.50 Total=3.00": what is handed out, the amounts of each row parted by "/".
    std::string run(MMD* form, std::vector<std::pair<u16, u16>> periods)
    {
        // Periods have to be in place before fin_1, which fills the columns from them. Both days
        // of a period count.
        finance_struct& fs = own_statement();
        for (size_t c = 0; c < periods.size(); ++c) {
            fs.column_from[c] = periods[c].first;
            fs.column_to[c] = periods[c].second;
            fs.column_flags[c] = COLUMN_OF_PERIOD;
        }
        fin_1(db, form);
        std::string all;
        Row row;
        while (row.next(db)) {
            const Record own(row.account);
            all += (all.empty() ? "" : " ") + (own ? text(own, rec::gl::number) : "line " + std::to_string(row.line)) +
                   "=";
            // Amounts arrive as doubles in whole units and are written as rounded cents, so 12.50
            // becomes 1250. Only columns with amounts are listed, which can be fewer than the
            // periods given.
            for (u16 column = 0; column < fs.amount_columns; ++column)
                all += (column ? "/" : "") + std::to_string(std::llround(row.amounts[column] * 100));
        }
        return all;
    }

    std::map<std::string, DMA> accounts;
};

constexpr int accounts_of = rec::ff::accounts, texts = rec::ff::text, flags = rec::ff::line_flags,
              formulas = rec::ff::formula, columns = rec::ff::column_def;

TEST_F(Statement, AccountsAreAddedUpByPeriod)
{
    post(100, {{"1000", 5000, ""}, {"4000", -3000, ""}, {"4010", -2000, ""}});
    post(130, {{"1000", 700, ""}, {"4000", -700, ""}});
    post(131, {{"6000", 250, ""}, {"1000", -250, ""}});
    const Record income = form({{columns, "A|B"},
                                {accounts_of, "4*||5 TO 9|"},
                                {texts, "Income||Costs|Net"},
                                {flags, "2||2|2"},
                                {formulas, "-$$|||$1-$3"}});
    EXPECT_EQ(
        run(income, {{101, 131}, {0, 130}}),
        "4000=700/3700 4010=0/2000 line 1=700/5700 line 2=-700/-5700 5000=0/0 6000=250/0 line 3=250/0 line 4=450/5700");
}

TEST_F(Statement, LinesChooseTheirAccounts)
{
    // Nothing is posted here: accounts are listed even with zero amounts, and only their choice
    // and order are compared. "4010,4000" has to keep the order of the list, and "<A" leaves out
    // what "A" would choose.
    account("1350", rec::gl::f_cash);
    const struct {
        const char *wanted, *types, *chosen;
    } cases[] = {
        {"1000 TO 1999<1200,101*>", "", "1000 1350"},
        {"10?0", "", "1000 1010"},
        {"4010,4000", "", "4010 4000"},
        {"*", "A", "1350"},  // the letter of cash accounts
        {"1*", "<A", "1000 1010 1200"},
        {"120,3000", "", "1200 3000"},  // a longer number that begins so
        {"1210,3000", "", "3000"},
    };
    for (const auto& c : cases) {
        std::string found;
        const std::string all = run(form({{columns, "A"},
                                          {accounts_of, std::string(c.wanted) + "|"},
                                          {flags, "2|2"},
                                          {texts, "Some|x"},
                                          {rec::ff::type_filter, c.types}}),
                                    {{0, 999}});
        for (const std::string& part : parts_of(all, ' '))
            if (const std::string number = part.substr(0, part.find('=')); accounts.contains(number))
                found += (found.empty() ? "" : " ") + number;
        EXPECT_EQ(found, c.chosen) << c.wanted;
    }
}

TEST_F(Statement, FormulasWork)
{
    post(100, {{"1000", 12000, ""}, {"1010", 500, ""}, {"2000", -12500, ""}});
    const struct {
        const char* formula;
        double value;
    } cases[] = {
        {"(A1+A2)/2", 62.5},
        {"-A1", -120},
        {"A1+A2*2", 130},
        {"A2-A1 MIN 0", 0},
        {"A1 MAX 100", 100},
        {"@SUM(A1..A3)", 0},
        {"@ABS(A3)+1", 126},
        {"2*(-3)", -6},
        {"A1/A9", 0},
        {"1E3", 1000},
        {"$1 ! as above", 120},
        {"@FORMFEED(2)A1", 120},
        {"B1", 0},
        {"2*3*4-1", 23},
        {"8/2/2", 2},
        {"2*-3", 7},  // malformed: the cell stays as it was
        {"A1 A2", 7},
        {"a1", 7},
        {"@XYZ(1)", 7},
        {"(A1", 7},
        {"", 7},
    };
    run(form({{columns, "A|B"},
              {rec::ff::column_flags, "|0"},
              {accounts_of, "1000|1010|2000|"},
              {texts, "a|b|c|d"},
              {flags, "2|2|2|2"}}),
        {{0, 999}, {0, 999}});
    // The cases work on the table that run leaves behind, so it has to outlast the row that
    // reported the end.
    finance_struct& fs = own_statement();
    for (const auto& c : cases) {
        // The entry at last_row is the one behind the last row, so the last real row is one before
        // it.
        const u32 row = u32(fs.last_row) - 1;
        // Set anew for every case: a formula that is refused must leave the 7, and no earlier
        // result can pass for a new one.
        column_of(fs, 0)[row].units = 7;
        if (Formula formula; tokenize_formula(c.formula, formula)) evaluate_formula(fs, formula, {0, row, false});
        EXPECT_DOUBLE_EQ(column_of(fs, 0)[row].units, c.value) << c.formula;
    }
    Formula formula;
    ASSERT_TRUE(tokenize_formula("A1*2", formula));
    // Puts 120 * 2 = 240 into register 12. Register 13 was never set and counts as 0, so the sum
    // written to the first row, over A1 itself, is 240.
    evaluate_formula(fs, formula, {0, 12, true});
    ASSERT_TRUE(tokenize_formula("Z12+Z13", formula));
    evaluate_formula(fs, formula, {0, 0, false});
    EXPECT_DOUBLE_EQ(column_of(fs, 0)[0].units, 240);
}

TEST_F(Statement, ProfitCentresLimitAndBreakDown)
{
    account(".100", 1);
    account(".150", 1);
    account(".200", 1);
    post(100, {{"6000", 100, ".100"}, {"6000", 20, ".150"}, {"6000", 3, ".200"}, {"1000", -123, ""}});
    // The same entries seen through a choice for the whole form, for the column, or for each line.
    // The first two only limit the amounts; the 123 on 1000 has no centre and drops to 0. A choice
    // on a line also shows a row for each centre: 100 + 20 = 120, without the 3 of .200.
    const auto all = [&](const char* form_choice, const char* column_choice, const char* line_choice) {
        return run(form({{columns, "A"},
                         {accounts_of, "6000|1000"},
                         {texts, "x|y"},
                         {flags, "2|2"},
                         {rec::ff::form_pcs, form_choice},
                         {rec::ff::column_pcs, column_choice},
                         {rec::ff::line_pcs, line_choice}}),
                   {{0, 999}});
    };
    EXPECT_EQ(all("", "", ""), "6000=123 1000=-123");
    EXPECT_EQ(all("100 TO 199<150>", "", ""), "6000=100 1000=0");
    EXPECT_EQ(all("", ".100 TO .199, <.150>", ""), "6000=100 1000=0");
    EXPECT_EQ(all("700", "", ""), "6000=0 1000=0") << "a choice that names none";
    EXPECT_EQ(all("", "", "1*"), ".100=100 .150=20 6000=120 1000=-123");

    // A field of 60 acres on a farm of 100: together they are no 160.
    for (const auto& [number, acres] : {std::pair(".100", "100"), {".150", "60"}}) {
        MMD* record = rcredl(db, accounts[number]);
        fdput(record, rec::gl::unit_quantity, 1, acres);
        // The comparison needs a std::string, since two plain pointers would be compared by
        // address. With .100 as its parent, .150 is now included when only 100 is chosen: 100 + 20
        // = 120.
        if (number == std::string(".150")) rlput(record, rec::gl::parent, 1, accounts[".100"]);
        rcwrtd(db, record);
    }
    EXPECT_EQ(all("100", "", ""), "6000=120 1000=0");
    // Four decimals are implied, so 1000000 is 100 acres: the part is not added to the whole.
    EXPECT_EQ(get_units(1, nullptr), 1000000);
}

// Accounts that roll up into another one stand above it, and it shows their sum.
TEST_F(Statement, AccountsRollUp)
{
    // The form never names 4900; it appears behind its last part because the parts point to it.
    const DMA total = account("4900", 0);
    for (const char* number : {"4000", "4010"}) {
        MMD* record = rcredl(db, accounts[number]);
        rlput(record, rec::gl::parent, 1, total);
        rcwrtd(db, record);
    }
    post(100, {{"1000", 5000, ""}, {"4000", -3000, ""}, {"4010", -2000, ""}});
    const auto all = [&](const char* line_choice) {
        return run(form({{columns, "A"},
                         {rec::ff::options, "L"},
                         {accounts_of, "4000|4010|1000"},
                         {texts, "x|y|z"},
                         {flags, "2|2|2"},
                         {rec::ff::line_pcs, line_choice}}),
                   {{0, 999}});
    };
    EXPECT_EQ(all(""), "4000=-3000 4010=-2000 4900=-5000 1000=5000");
    account(".10", 1);
    account(".20", 1);
    post(101, {{"4000", -100, ".10"}, {"4010", -20, ".10"}, {"4010", -3, ".20"}, {"1000", 123, ""}});
    // Lines broken down by centre count only what was posted with one, so the 3000 and 2000 of day
    // 100 are missing there, while 1000 still shows 5000 + 123.
    EXPECT_EQ(all("*|*"), ".10=-100 .20=0 4000=-100 .10=-20 .20=-3 4010=-23 .10=-120 .20=-3 4900=-123 1000=5123");
    MMD* record = rcredl(db, total);
    // Now both sides name each other, and each part must still be added only once: 3100 + 2023 =
    // 5123.
    rlput(record, rec::gl::children, 1, accounts["4000"]);
    rlput(record, rec::gl::children, 2, accounts["4010"]);
    rcwrtd(db, record);
    EXPECT_EQ(all(""), "4000=-3100 4010=-2023 4900=-5123 1000=5123");
}

// Each account's figure, and what a statement of all accounts adds up to, for whatever was posted.
TEST_F(Statement, AgreesWithTheJournal)
{
    // The fixed seed gives the same entries in every run, so a failure can be repeated.
    std::mt19937 chance(7);
    struct Line {
        u16 day;
        const char* account;
        i64 cents;
    };
    std::vector<Line> lines;
    const char* numbers[] = {"1000", "1200", "2000", "4000", "5000", "6000"};
    for (int n = 0; n < 300; ++n) {
        // Days reach to 900 but the columns end at 700, so some entries must be in neither. Both
        // sides of an entry may hit the same account and cancel out.
        const u16 day = u16(1 + chance() % 900);
        const i64 cents = i64(chance() % 2'000'000) - 1'000'000;
        const char *a = numbers[chance() % 6], *b = numbers[chance() % 6];
        post(day, {{a, cents, ""}, {b, -cents, ""}});
        lines.push_back({day, a, cents});
        lines.push_back({day, b, -cents});
    }
    const auto posted = [&](const std::string& number, u16 from, u16 to) {
        i64 sum = 0;
        for (const Line& line : lines)
            if (line.account == number && line.day >= from && line.day <= to) sum += line.cents;
        return std::to_string(sum);
    };
    for (const char* kinds : {"", "6"}) {  // by kept balances, and by reading the journal
        const std::string found = run(form({{columns, "A|B"},
                                            {accounts_of, "1000|1200|2000|4000|5000|6000"},
                                            {texts, "a|b|c|d|e|f"},
                                            {flags, "2|2|2|2|2|2"},
                                            {rec::ff::column_kinds, std::string(kinds) + "|" + kinds}}),
                                      {{0, 400}, {401, 700}});
        std::string expected;
        for (const char* number : numbers)
            expected += (expected.empty() ? "" : " ") + std::string(number) + "=" + posted(number, 0, 400) + "/" +
                        posted(number, 401, 700);
        EXPECT_EQ(found, expected) << kinds;
    }
}

// Each account of both companies, and what they have together. The second one is a copy of the first.
TEST_F(Statement, CompaniesAreCombined)
{
    post(100, {{"1000", 5000, ""}, {"4000", -5000, ""}});
    krt_commit();
    // The company is closed while its file is copied, so that the copy is complete.
    close();
    std::filesystem::copy_file(path, folder / "OTHER.APL");
    open();
    Record list(rctmp());
    fdput(list, 1, 1, "(THIS COMPANY)");
    fdput(list, 1, 2, ("Z:" + (folder / "OTHER.APL").string()).c_str());
    // The statement holds the list from here on, and the test must release it. EXPECT_EQ below
    // doesn't leave the test on failure, so the list is released and the count reset even then,
    // and later statements are of one company again.
    own_statement().company_list = list.release();
    own_statement().company_count = 2;
    const Record all = form({{columns, "A"}, {accounts_of, "1000|4000"}, {texts, "a|b"}, {flags, "2|2"}});
    EXPECT_EQ(run(all, {{0, 200}}), "1000=5000 1000=5000 line 1=10000 4000=-5000 4000=-5000 line 2=-10000");
    fremod(std::exchange(own_statement().company_list, nullptr));
    own_statement().company_count = 0;
}

// Ten of a schedule's thirty days are a third of it. What was posted before the first one counts, too.
TEST_F(Statement, SchedulesCountByDays)
{
    Record schedule(rcalc(db, rec::budget::file));
    fdput(schedule, rec::budget::name, 1, "SEASON");
    fdput(schedule, rec::budget::from, 1, "01012026");
    fdput(schedule, rec::budget::to, 1, "01302026");
    fdput(schedule, rec::budget::amount, 1, "$3,000");
    const DMA season = rcwrtd(db, schedule.release());
    Record expenses(rcredl(db, accounts["6000"]));
    fdput(expenses, rec::gl::sched_from, 1, "01012026");
    fdput(expenses, rec::gl::sched_to, 1, "12312026");
    rlput(expenses, rec::gl::schedule, 1, season);
    rcwrtd(db, expenses.release());
    const u16 from = dttos("01212026"), to = dttos("01302026");
    // A hundred days before January 21 lies ahead of both the schedule and the column. The result
    // is 3,000.00 * 10 / 30 = 1,000.00 plus these 50.00, or 105000 cents. Account 1000 has no
    // schedule and shows just what was posted.
    post(u16(from - 100), {{"6000", 5000, ""}, {"1000", -5000, ""}});
    const Record planned = form(
        {{columns, "A"}, {rec::ff::column_flags, "5"}, {accounts_of, "6000|1000"}, {texts, "a|b"}, {flags, "2|2"}});
    EXPECT_EQ(run(planned, {{from, to}}), "6000=105000 1000=-5000");
}

// A check of 80.00 pays 100.00 of a bill and uses up a credit of 20.00: that much was spent, where bill and credit say.
TEST_F(Statement, CountsWhatWasPaid)
{
    account("2050", rec::gl::f_payable);
    for (const char* number : {"5050", "6050"}) account(number, rec::gl::f_paid_part & 0x10);
    // The document is filed first because the entry carries its address; then it is read again to
    // take the address of the entry. Each can be found from the other.
    const auto post_document = [this](int file, u16 kind, int journal, std::vector<std::pair<const char*, i64>> lines) {
        const DMA document = rcwrtd(db, rcalc(db, u16(file)));
        std::vector<TMS_line> map;
        for (const auto& [number, cents] : lines) map.push_back({cents, GL{accounts.at(number)}});
        map.push_back({0, GL{END_OF_MAP}});
        TMS entry{0, document, rec::tj::f_posted, 100, kind, 0, map.data(), nullptr};
        const DMA posted = trnfil(db, rec::tj::file, &entry);
        MMD* record = rcredl(db, document);
        rlput(record, u16(journal), 1, posted);
        rcwrtd(db, record);
        return document;
    };
    const DMA bill = post_document(rec::item_pi::file, rec::tj::k_purchase, rec::item_pi::journal,
                                   {{"5050", 6000}, {"6050", 7000}, {"2050", -13000}}),
              credit = post_document(rec::item_pi::file, rec::tj::k_purchase, rec::item_pi::journal,
                                     {{"5050", -2000}, {"2050", 2000}}),
              check = post_document(rec::cd::file, rec::tj::k_disbursement, rec::cd::journal,
                                    {{"2050", 10000}, {"2050", -2000}, {"1000", -8000}});
    MMD* paying = rcredl(db, check);
    for (const auto& [line, document] : {std::pair(u16(1), bill), {u16(2), credit}}) {
        fdputf(paying, rec::cd::line, line, std::to_string(line).c_str());
        rlput(paying, rec::cd::document, line, document);
        MMD* paid = rcredl(db, document);
        rlput(paid, rec::item_pi::payments, 1, check);
        rcwrtd(db, paid);
    }
    rcwrtd(db, paying);
    krt_commit();
    const Record spent = form({{rec::ff::options, "%"},
                               {columns, "A"},
                               {accounts_of, "1000|2050|5050|6050"},
                               {texts, "a|b|c|d"},
                               {flags, "2|2|2|2"}});
    // The 100.00 covers the bill's lines in their order: 60.00 on 5050, then 40.00 of the 70.00 on
    // 6050. The credit takes 20.00 off 5050, leaving 40.00 on each, together the 80.00 that left
    // account 1000.
    EXPECT_EQ(run(spent, {{0, 999}}), "1000=-8000 2050=0 5050=4000 6050=4000");
}

// Six columns and more have no room on an upright sheet.
TEST_F(Statement, ManyColumnsTurnTheSheet)
{
    post(100, {{"1000", 5000, ""}, {"4000", -5000, ""}});
    // The statement function reads its form from the file named here, so this must be set before
    // the call.
    KRT_get_global()->fffile[db] = rec::ff::file;
    for (const int count : {5, 6}) {
        Record filed(rcalc(db, rec::ff::file));
        for (u16 c = 1; c <= count; ++c) fdput(filed, columns, c, "BALANCE");
        for (const u16 line : {1, 2}) {
            fdput(filed, accounts_of, line, line == 1 ? "1000" : "4000");
            fdput(filed, texts, line, "Account");
            fdput(filed, flags, line, "2");
        }
        told.clear();
        // Zero lines would mean that the form was not read or a column not understood. The width
        // is known only after this call, which starts from a fresh result each time.
        EXPECT_GT(statement(rcwrtd(db, filed.release()), 200, "", ""), 0) << told;
        EXPECT_EQ(statement_is_wide(), count == 6);
    }
}

TEST(LineFlags, DependOnTheReportLevel)
{
    // A number sets the bit of that position: 2 and 8 give 0x4 + 0x100 = 0x104. What follows LEVEL
    // 1 doesn't count at level 0, and LEVEL with nothing behind its number adds nothing.
    const struct {
        const char* text;
        u32 flags;  // at level 0
    } cases[] = {
        {"2,8", 0x104}, {"2 LEVEL 0 8", 0x104}, {"2 LEVEL 1 8", 0x4}, {"LEVEL 0 2 LEVEL 0 3", 0xC}, {"2 LEVEL 0", 0x4}};
    for (const auto& c : cases) EXPECT_EQ(line_flag(c.text), c.flags) << c.text;
    // The word LEVEL has a V of its own, so it must be cut out together with the W that belongs to
    // level 1, or its letters would be taken for flags.
    EXPECT_EQ(letters_at_level("2 LEVEL 1 W").find_first_of("VW"), std::string::npos) << "V keeps amounts below zero";
}

}  // namespace
