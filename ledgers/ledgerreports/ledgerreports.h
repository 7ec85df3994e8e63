// Financial statements. The lines of a statement form choose accounts, its columns periods; a run makes a table of
// them, adds it up and carries the form's formulas out. Whoever prints takes the table row by row.
#pragma once
#include <span>
#include <string>
#include <vector>
#include "accounting.h"
#include "data.h"
#include "guards.h"
#include "host.h"
#include "plain_text.h"
#include "rec/ff.h"
#include "rec/gl.h"

constexpr u16 most_columns = 24, most_units = 20, most_levels = 20, most_marked = 100, last_register = 1000;
constexpr DMA line_total = ~DMA(0);  // detail of the row that adds up the profit centres of an account

struct statement_row {
    DMA account;      // 0 = a text or a total
    DMA rollup;       // account whose summary takes this row's amounts
    DMA detail;       // profit centre of a row that shows one alone
    u32 hash_next;    // next row, counted from 1, whose account has the same hash
    u32 parent_row;   // takes this row's amounts; 0 = none
    u16 line;         // of the form; 0 only behind the last row
    u16 company;      // 0 = all together
    u8 flags, level;  // flags: the low byte of the line's
};
enum : u8 { ROW_BARE = 0x1, ROW_RULED = 0x2, ROW_ACCOUNTS = 0x4, ROW_HAS_BALANCE = 0x40 };
constexpr u8 groups = 0x3C;  // lines with one of these flags add up their rows

union statement_amount {
    i64 cents;     // until all columns are filled
    double units;  // for the formulas, and for who prints
};

struct profit_centre {
    DMA address;
    u16 company;
};

// The statement of a workspace. Zeroed before its first run; company_list, company_count, column_from, column_to and
// column_flags are set by who asks for the statement.
struct finance_struct {
    const PWS* owner;
    MMD *form, *company_list;
    u16 company_count, column_from[most_columns], column_to[most_columns];
    u32 column_flags[most_columns];  // COLUMN_

    u16 database, current_company, index_choice;  // of the accounts: 1 by number, 2 by name
    u16 row_database;                             // of the row handed out last, when there are several companies
    i32 last_row, row_cursor;                     // -1 = none. Behind last_row nothing is shown
    u16 column_count, amount_columns;
    u16 column_map[most_columns];  // amount column, from 1; 0 = the column has no amounts
    // Of each amount column
    u8 column_mark[most_columns], column_digits[most_columns], column_accounts[most_columns],
        column_number[most_columns];
    u32 amount_flags[most_columns];
    u32 form_flags;
    u16 percent_form, rollup_rows, pc_breakdown, detail_marks, digit_marks;
    MMD *row_table, *amount_table, *pc_list, *z_registers;
    u32 pc_list_count, row_hash[1024];
    u16 marked_count, marked_company[most_marked];
    DMA marked_accounts[most_marked];
    i32 unit_values[most_units + 1];  // 4 implied decimals
    uchar unit_texts[most_units + 1][20];
    uchar company_name[59], company_file[39];
    u32 read_tick, read_count;
    u8 broken_off;  // by the user: what was added up by then is no statement

    // Where the printing stands
    u8 level_seen[most_levels];
    u16 prev_level, prev_line, last_line_out, line_begun, line_letters, print_flags;
    u32 line_flags;
    DMA last_header_account;
};
enum : u32 {
    COLUMN_HEADING = 0x1,
    COLUMN_OF_PERIOD = 0x2,
    COLUMN_OF_PERIODS = 0x4,
    // letters of a column in the form
    COLUMN_SCHEDULED = 0x20,
    COLUMN_NOT_BY_LINES = 0x40000,
    COLUMN_AT_LINE_ENDS = 0x80000,
    COLUMN_NOT_GROUPED = 0x400000,
    COLUMN_WIDENED = 0x40000000,
    COLUMN_ADDED_UP = 0x80000000,
};
enum : u32 { FORM_NO_ZEROS = 0x40000, FORM_ROLLS_UP = 0x200000, FORM_MARKED_ONLY = 0x1000000 };

#pragma GCC visibility push(default)
extern "C" {
void fin_1(u16 database, MMD* form);
// The next row: 1, or 0 at the end. Its account belongs to the caller.
u16 get_famt(u16 database, double* amounts, MMD** account, u16* level, u16* line, u32* line_flags, u16* print_flags,
             u16* first_marks, u16* second_marks, uchar* company_name, uchar* company_heading);
// Of the row handed out last; which 1: its account, else its profit centre. The record belongs to the caller.
void get_header_gl(u16 database, u16 which, MMD** account, uchar* number, uchar* name, uchar* company_name,
                   uchar* company_heading);
i32 get_units(u16 n, uchar* text);
u32 line_flag(ctext text);
}
#pragma GCC visibility pop

namespace statements
{

finance_struct& own_statement();  // of the calling workspace

inline std::span<statement_row> rows_of(const finance_struct& fs)  // with the one behind the last
{
    if (!fs.row_table || fs.last_row < 0) return {};
    return {reinterpret_cast<statement_row*>(fs.row_table->MMD_buf), size_t(fs.last_row) + 1};
}
inline std::span<statement_amount> column_of(const finance_struct& fs, u32 column)
{
    const size_t rows = size_t(fs.last_row) + 1;
    return {reinterpret_cast<statement_amount*>(fs.amount_table->MMD_buf) + column * rows, rows};
}
inline std::span<profit_centre> centres_of(const finance_struct& fs)
{
    if (!fs.pc_list) return {};
    return {reinterpret_cast<profit_centre*>(fs.pc_list->MMD_buf), fs.pc_list_count};
}
void replace_buffer(MMD*& buffer, const void* bytes, size_t size);  // null: only releases

// ---- companies.cpp: the running company alone, or those of a list
u16 companies(const finance_struct& fs);
u16 open_company(finance_struct& fs, u16 company);  // makes it current; 0 = it is left out or does not open
std::vector<u16> chosen_companies(const finance_struct& fs, std::string_view choice, bool* all = nullptr);

// ---- accounts.cpp: what a form's lines choose
struct account_entry {
    std::string key;
    DMA account, rollup;
    u32 type_flags;
    i64 balance;
    u16 company;
};
bool profit_centre_test(std::string_view selection, std::string_view key);  // whether it is selected
bool excluded_account(std::string_view list, std::string_view key);
// First entry of the current company that answers the key; the end of the table when there is none.
size_t find_account_entry(const finance_struct& fs, const std::vector<account_entry>& table, std::string_view key);
void choose_profit_centres(finance_struct& fs);
std::vector<account_entry> all_accounts(finance_struct& fs);
void add_line(finance_struct& fs, const std::vector<account_entry>& table, u16 line, std::vector<statement_row>& rows);
void break_down(finance_struct& fs, std::vector<statement_row>& rows);
struct centre_entry {
    DMA address;
    std::string number;  // without its "."
};
std::vector<centre_entry> profit_centres(u16 database);
// And those below them, but for what a selection leaves out.
std::vector<DMA> with_related(u16 database, std::vector<DMA> centres, const std::string& left_out);

// ---- columns.cpp, totals.cpp
constexpr u8 only_positive = 1, only_negative = 2;  // column_mark: the amounts that count; 0 = all
u8 kinds_in(ctext digits);                          // column_digits: the entries that count, by kind; 0 = all
// Entries such as those that close a year are no income or cost of what began on that day, unless the user wants them.
// From 0: what accounts hold, which is what was left.
bool leaves_out_marked(u16 from);
void fill_columns(finance_struct& fs);
void add_up(finance_struct& fs);

// ---- formulas.cpp
struct Operand {
    enum Kind { constant, cell, current_row, current_column, current_cell, z_register, typed, units } kind;
    u16 column, number;  // column from 0; line or number
    double value;
};
struct Token {
    char sign;  // 0 = operand
    Operand operand;
};
using Formula = std::vector<Token>;
struct Place {
    u16 column;  // of the form, from 0
    u32 row;     // or the number of the register
    bool is_register;
};
bool tokenize_formula(std::string_view text, Formula& formula);  // false: nothing to evaluate
void evaluate_formula(finance_struct& fs, const Formula& formula, Place place);

// ---- small things
std::string text_in(MMD* record, i32 field, u16 line, size_t most = 4000);  // one line
std::vector<std::string> parts_of(std::string_view text, char separator);
bool is_flag(ctext flags, char letter);
std::string letters_at_level(std::string_view text);  // of a line's flags: without what other report levels take
std::string letters_of_line(MMD* form, u16 line);

}  // namespace statements
