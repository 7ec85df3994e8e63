// Statements on paper: what is printed for each row that the statement hands out.
#include "printed.h"
#include <algorithm>
#include <cmath>
#include <optional>
#include "ledgerreports.h"
#include "months.h"
#include "print.h"
#include "rec/company.h"
#include "rec/one.h"

using namespace statements;

namespace
{

namespace ff = rec::ff;

constexpr int upright_edge = 74, turned_edge = 99, column_width = 12, indent = 2, most_upright = 5;
constexpr int usual_print = 12, small_print = 8, least_print = 4;  // points

struct Printed {
    std::vector<std::string> lines;
    std::string heads, period;
    int right_edge = upright_edge;
    int width = column_width;  // of a column of amounts
    int print = usual_print;
    bool has_cents = true, is_wide = false;
};
thread_local Printed printed;  // of the statement that is printed now

enum : u16 { month_start = 2, month_end = 3, year_start = 6 };  // of datefunc

u16 years_before(u16 day, int years)  // the end of a month stays one, also of February
{
    const std::string expression =
        std::string(ctext(stodt2000(day)).line()) + (years < 0 ? "+" : "-") + std::to_string(std::abs(years)) + "Y";
    const u16 same_day = dtexptos(expression.c_str());
    return datefunc(month_end, day) == day ? datefunc(month_end, same_day) : same_day;
}

std::string shown_day(u16 day)
{
    return std::string(ctext(using_(20, "' /  /   '", nullptr, stodt2000(day), nullptr)).line());
}

struct Column {
    u16 from, to;
    std::string head;
    bool has_own_dates = false;
};

std::string year_of(u16 day) { return std::string(ctext(sinstr(stodt2000(day), 5, 8)).line()); }

// Many columns leave no room for a whole month and its year.
std::string short_month(int month, const std::string& year)
{
    return std::string(month_names[month - 1].substr(0, 3)) + (year.empty() ? "" : " " + year);
}

// "JAN", up to the last day that counts. What a budget plans is known of later days, too.
std::optional<Column> column_of_month(const std::string& word, u16 in_year, bool is_other_year, u16 end, bool is_budget)
{
    const int month = month_named(word);
    if (!month) return {};
    const std::string first = (month < 10 ? "0" : "") + std::to_string(month) + "01" + year_of(in_year);
    const u16 from = dttos(first.c_str()), last = datefunc(month_end, from);
    const std::string head = short_month(month, is_other_year ? year_of(in_year) : "");
    if (is_budget) return Column{from, last, head, true};
    return Column{std::min(from, u16(end + 1)), std::min(last, end), head, true};
}

// "BALANCE", "MONTH", "YTD" or the name of a month, with a year or a number of years behind it, or a date "TO" another.
// Anything else is nothing that could be shown.
std::optional<Column> column_of_text(const std::string& definition, u16 end, bool is_budget)
{
    if (const size_t at = definition.find(" TO "); at != definition.npos) {
        const u16 from = dttos(trimmed(definition.substr(0, at)).c_str()),
                  to = dttos(trimmed(definition.substr(at + 4)).c_str());
        if (!from || !to) return {};
        return Column{from, to, "to " + shown_day(to), true};
    }
    const size_t behind = std::min(definition.find_first_of(" -0123456789"), definition.size());
    const std::string word = definition.substr(0, behind);
    constexpr int first_year = 1900;  // "JAN 2025" is that year's, "JAN -1" last year's
    const int number = std::abs(std::atoi(definition.c_str() + behind));
    const int years = number < first_year ? number : sbtos(year_of(end).c_str()) - number;
    const u16 to = years ? years_before(end, years) : end;
    if (word == "MONTH") {
        const int month = sbtos(sinstr(stodt2000(to), 1, 2));
        return Column{datefunc(month_start, to), to,
                      years ? short_month(month, year_of(to)) : std::string(month_names[month - 1])};
    }
    if (word == "YTD")
        return Column{datefunc(year_start, to), to, years == 0 ? "Year" : years == 1 ? "Last year" : year_of(to)};
    if (word == "BALANCE") return Column{0, to, shown_day(to)};
    return column_of_month(word, to, years != 0, end, is_budget);
}

std::string code(const std::string& elements) { return "{{" + elements + "}}"; }
std::string at_right(int columns_behind)
{
    return "r" + std::to_string(printed.right_edge - columns_behind * printed.width);
}

std::string money(double units)
{
    const std::string number = std::to_string(std::llround(printed.has_cents ? units * 100 : units));
    const char* mask = printed.has_cents ? "##,###,###,###^##" : "##,###,###,###";
    return number == "0" ? "" : std::string(ctext(using_(60, mask, nullptr, number.c_str(), nullptr)).line());
}

int width_of(const std::string& text)  // in thousandths of its print
{
    int width = 0;
    for (const char c : trimmed(text)) width += std::isalnum(uchar(c)) ? 556 : 333;
    return width;
}

// The largest print in which columns of that width stay apart.
int print_for(int widest, int print, int least)
{
    constexpr int gap = 556, column = 7200;
    while (print > least && print * (widest + gap) > printed.width * column) --print;
    return print;
}

int widest_amount(const finance_struct& fs)
{
    int widest = 0;
    for (u32 c = 0; c < fs.amount_columns; ++c)
        for (const statement_amount& amount : column_of(fs, c))
            widest = std::max(widest, width_of(money(amount.units)));
    return widest;
}

// Codes in front of a smaller text, which stands on the same line as others, and behind it.
std::string begin_print(int print)
{
    if (print == usual_print) return "";
    return "v." + std::to_string(100 + (usual_print - print) * 5).substr(1) + ",s=" + std::to_string(print) + ",";
}
std::string end_print(int print)
{
    if (print == usual_print) return "";
    return "v-." + std::to_string(100 + (usual_print - print) * 5).substr(1) + ",s=,";
}

// Letters in a text are all of one size, and its lines as long as they must be.
void make_room_in_text(const finance_struct& fs)
{
    constexpr int gap = 2;
    size_t widest = 0;
    for (u32 c = 0; c < fs.amount_columns; ++c)
        for (const statement_amount& amount : column_of(fs, c))
            widest = std::max(widest, trimmed(money(amount.units)).size());
    for (u16 c = 0; c < fs.column_count; ++c)
        if (fs.column_map[c]) widest = std::max(widest, text_in(fs.form, ff::column_head, u16(c + 1)).size());
    const int more = std::max(int(widest) + gap - printed.width, 0);
    printed.width += more;
    printed.right_edge += more * fs.amount_columns;
}

// Many columns, or large amounts, are in small print. Where that would be too small to read, the cents are left out.
// Files have room for all.
void choose_print(const finance_struct& fs)
{
    const run_static* run = krt_pws()->stt;
    const bool to_file = run && run->to_file;
    if (to_file && !run->to_csv && !run->to_excel && !run->to_word) return make_room_in_text(fs);
    const int usual = printed.width < 8 ? small_print : usual_print;
    printed.print = print_for(widest_amount(fs), usual, small_print - 1);
    if (printed.print >= small_print) return;
    printed.has_cents = to_file;
    printed.print = print_for(widest_amount(fs), small_print, least_print);
    if (!printed.has_cents) printed.period += ", without cents";
}

class Page
{
public:
    explicit Page(u16 columns) : columns_(columns) {}
    ~Page()
    {
        if (!rule_.empty()) printed.lines.push_back(rule_);
    }
    Page(const Page&) = delete;
    Page& operator=(const Page&) = delete;

    void add_marks(u16 marks)
    {
        const std::string rule = "x" + std::to_string(printed.right_edge - columns_ * printed.width + 2) + ",hl" +
                                 std::to_string(columns_ * printed.width - 1) + ",.01";
        if (marks & 3) rule_ = code(rule) + (marks & 2 ? code("v.3," + rule) + code("v-.3") : "");
        if (marks & 4) add_empty();
    }
    void add_empty() { printed.lines.push_back(std::exchange(rule_, "")); }
    void add(const std::string& text, u16 level, bool is_bold, const double* amounts)
    {
        const int left = std::max(level - 1, 0) * indent, room = printed.right_edge - columns_ * printed.width - left;
        std::string line = code("x" + std::to_string(left) + ",l" + std::to_string(room)) +
                           code(begin_print(printed.print) + (is_bold ? "a=0" : "a=")) + with_braces(text);
        for (int column = 0; amounts && column < columns_; ++column)
            if (const std::string amount = money(amounts[column]); !amount.empty())
                line += code(at_right(columns_ - 1 - column)) + amount;
        // The rule comes last: in a file of text nothing goes back to the left.
        printed.lines.push_back(line + code(end_print(printed.print) + "a=") + std::exchange(rule_, ""));
    }

private:
    const int columns_;
    std::string rule_;  // stands at the top of the next line
};

void print_rows(finance_struct& fs, u16 database)
{
    enum : u16 {
        text_above = 0x1,
        text_beside = 0x2,
        text_of_total = 0x4,
        bare = 0x100,
        ruled = 0x200,
        spaces = 0x1800
    };
    constexpr u32 closes = 0x8;
    constexpr u16 rule = 1;
    Page page(fs.amount_columns);
    double amounts[most_columns];
    MMD* account;
    u16 level, line, print, first, second;
    u32 flags;
    uchar name[60], heading[40];
    while (get_famt(database, amounts, &account, &level, &line, &flags, &print, &first, &second, name, heading)) {
        const Record own(account);
        const std::string text = text_in(fs.form, ff::text, line);
        if (print == ruled && !own) {  // only what stands below the line
            page.add_marks(second);
            continue;
        }
        if (print & spaces) page.add_empty();
        page.add_marks(first);
        if (print & text_above) page.add(text, level > 1 ? u16(level - 1) : level, true, nullptr);
        if (print & text_beside && !(print & text_above))
            page.add(text, level, true, print & bare ? nullptr : amounts);
        else if (print & text_of_total && !own)
            page.add("Total " + text, level, true, amounts);
        else if (own)
            page.add(
                text_in(own, rec::gl::description, 1) + (fs.company_list ? ", " + std::string(ctext(name).line()) : ""),
                level, false, amounts);
        else
            page.add_empty();
        // A line that shows one account prints no total: its rule would stand above nothing.
        page.add_marks(flags & closes ? u16(second & ~rule) : second);
    }
}

bool is_worked_out(MMD* form, u16 column)
{
    constexpr u32 headings = 0xF;
    return len(fdget(form, ff::column_formula, column)) ||
           btflag(text_in(form, ff::column_flags, column).c_str()) & headings;
}

// Lines of accounts and formulas whose flags don't say what they print show their accounts and a total.
void complete_flags(MMD* form)
{
    constexpr u32 what_is_printed = 0x3F;
    for (const int field : {ff::accounts, ff::formula, ff::type_filter})
        for (u16 line = 1; line <= fdlin(form, field); ++line) {
            const std::string letters = letters_of_line(form, line);
            if (len(fdget(form, field, line)) && !(btflag(letters.c_str()) & what_is_printed))
                fdputf(form, ff::line_flags, line, ("2," + letters).c_str());
        }
}

// What is not on a statement is told on it: each profit centre's looks like that of the whole company otherwise.
std::string limits(ctext centres, ctext others)
{
    std::string told;
    if (len(centres)) told += ", profit centers " + std::string(centres.line());
    if (len(others)) told += ", with " + std::string(others.line());
    if (!leaves_out_marked(1)) told += ", with closing";
    return with_braces(told);
}

// What each column shows, and from when to when the statement is. False: one says nothing known, and the user was told.
bool set_periods(finance_struct& fs, MMD* form, u16 day)
{
    nulls(fs.column_flags, sizeof fs.column_flags);
    u16 from = UINT16_MAX, to = 0;
    bool has_dates = false;
    for (u16 c = 0; c < most_columns && len(fdget(form, ff::column_def, u16(c + 1))); ++c) {
        // A budget of a month is that month's alone; one up to a day goes on from what was posted.
        const bool is_budget = btflag(text_in(form, ff::column_flags, u16(c + 1)).c_str()) & COLUMN_SCHEDULED;
        const std::string definition = text_in(form, ff::column_def, u16(c + 1));
        const std::optional<Column> known = column_of_text(definition, day, is_budget);
        // What stands above other columns, or follows from them, may be called anything.
        if (!known && !is_worked_out(form, u16(c + 1))) {
            message(MSGF_WARNING, ("A column can't be " + definition + ". F1 on Column tells what it can be.").c_str());
            return false;
        }
        const Column column = known.value_or(Column{0, day, definition});
        fs.column_from[c] = column.from;
        fs.column_to[c] = column.to;
        fs.column_flags[c] = is_budget && column.from ? 0u : COLUMN_OF_PERIOD;
        const bool goes_on = has_dates && column.from;  // a year by its months
        if (!c) has_dates = column.has_own_dates;
        if (!c || (goes_on && column.from < from)) from = column.from;
        if (!c || (goes_on && column.to > to)) to = column.to;
        if (!len(fdget(form, ff::column_head, u16(c + 1))))
            fdputf(form, ff::column_head, u16(c + 1), column.head.c_str());
    }
    printed.period = from ? shown_day(from) + " to " + shown_day(to) : shown_day(to);
    return true;
}

// The companies of a combined statement, while it is made.
class Companies
{
public:
    Companies(finance_struct& fs, ctext others) : fs_(fs)
    {
        const std::vector<std::string> paths = parts_of(others.line(), ',');
        if (trimmed(others.line()).empty()) return;
        fs.company_list = rctmp();
        add("(THIS COMPANY)", get_thread_dbcur());
        for (std::string path : paths) {
            if (!all_open_) return;
            path = trimmed(path);
            add(path, open_database(path.c_str(), ""));
        }
    }
    ~Companies()
    {
        if (!fs_.company_list) return;
        close_all_databases();
        fremod(std::exchange(fs_.company_list, nullptr));
        fs_.company_count = 0;
    }
    Companies(const Companies&) = delete;
    Companies& operator=(const Companies&) = delete;
    bool all_open() const { return all_open_; }  // else the user knows which one is missing

private:
    void add(const std::string& path, u16 database)
    {
        constexpr int file_name = 1, name = 3, heading = 4;  // fields of the list
        const bool is_taken = std::find(databases_.begin(), databases_.end(), database) != databases_.end();
        if (is_taken) message(MSGF_WARNING, ("The figures of " + path + " are in it already.").c_str());
        databases_.push_back(database);
        const Record company(database && !is_taken ? rcone(database, rec::one::company) : nullptr);
        all_open_ = company != nullptr;
        const u16 line = ++fs_.company_count;
        fdputf(fs_.company_list, file_name, line, path.c_str());
        fdputf(fs_.company_list, heading, line, path.substr(path.find_last_of("\\/") + 1).c_str());
        if (company)
            fdputf(fs_.company_list, name, line, fdget(company, rec::company::values, rec::company::l_company_name));
    }
    finance_struct& fs_;
    std::vector<u16> databases_;
    bool all_open_ = true;
};

// "Jan 2025" above each of twelve columns is smaller than "Jan".
void put_heads(const finance_struct& fs)
{
    constexpr int least = 7;  // a long heading that somebody typed isn't worth more
    int widest = 0;
    std::string heads;
    for (u16 c = 0; c < fs.column_count; ++c)
        if (const u16 column = fs.column_map[c]) {
            const std::string head = text_in(fs.form, ff::column_head, u16(c + 1));
            widest = std::max(widest, width_of(head));
            heads += code(at_right(fs.amount_columns - column)) + with_braces(head);
        }
    const int print = print_for(widest, usual_print, least);
    printed.heads =
        print == usual_print ? heads : code(begin_print(print) + "a=0") + heads + code(end_print(print) + "a=0");
}

}  // namespace

i16 statement(DMA address, u16 day, ctext centres, ctext others)
{
    const u16 database = get_thread_dbcur();
    finance_struct& fs = own_statement();
    printed = {};
    const Record filed(rcredf(database, address, KRT_get_global()->fffile[database])), form(rctmp());
    if (!filed || !form) return 0;
    rccpy(filed, form);  // the run writes into its form
    const Companies companies(fs, others);
    if (!companies.all_open()) return 0;
    if (len(centres)) fdputf(form, ff::form_pcs, 1, centres);
    complete_flags(form);
    if (!set_periods(fs, form, day)) return 0;
    printed.period += limits(centres, others);
    fin_1(database, form);
    if (fs.amount_columns > most_upright) {  // the names of the accounts keep their room
        constexpr int names = 24;
        printed.is_wide = true;
        printed.right_edge = turned_edge;
        printed.width = std::min(column_width, (turned_edge - names) / fs.amount_columns);
    }
    if (fs.last_row > 0) {
        choose_print(fs);
        put_heads(fs);
        print_rows(fs, database);
    }
    fs.last_row = -1;
    fs.form = nullptr;
    return i16(std::min<size_t>(printed.lines.size(), INT16_MAX));
}

const char* statement_line(i16 line)
{
    return line > 0 && size_t(line) <= printed.lines.size() ? printed.lines[size_t(line) - 1].c_str() : "";
}
i16 statement_is_wide() { return printed.is_wide; }
const char* statement_heads() { return printed.heads.c_str(); }
const char* statement_period() { return printed.period.c_str(); }

u16 statement_day()
{
    u16 end = 0;
    GetPeriodDates(&end);
    return end ? std::min(end, kav_date()) : kav_date();
}
