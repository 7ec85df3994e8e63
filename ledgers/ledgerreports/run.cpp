// Makes a statement: rows of accounts, their levels, the columns, and what the formulas say.
#include <algorithm>
#include "keyentry.h"
#include "ledgerreports.h"
#include "rec/company.h"
#include "rec/one.h"

using namespace statements;

namespace
{

namespace ff = rec::ff;

// A report may draw while its statement is made: whoever holds the drawing lock gives it up until then.
class WithoutDrawingLock
{
public:
    // Gives the lock up if this thread holds it. held_ remembers that, so the destructor does not
    // take a lock that was not released here.
    explicit WithoutDrawingLock(PWS* pws) : pws_(pws), held_(pws->DC_lock && pws->DC_lock_id == GetCurrentThreadId())
    {
        if (!held_) return;
        // The owner is cleared before the lock is freed: afterwards another thread may have it,
        // and its id would be wiped out.
        pws->DC_lock_id = 0;
        pf_lock_free(&pws->DC_lock);
    }
    ~WithoutDrawingLock()
    {
        while (held_ && lock_DC(pws_) == 1) Sleep(1);
    }
    WithoutDrawingLock(const WithoutDrawingLock&) = delete;
    WithoutDrawingLock& operator=(const WithoutDrawingLock&) = delete;

private:
    PWS* pws_;
    const bool held_;
};

void name_company(finance_struct& fs)
{
    if (fs.company_list || (fs.company_name[0] && fs.company_file[0])) return;
    if (const Record company(rcone(fs.database, rec::one::company)); company)
        cpn(fdget(company, rec::company::values, rec::company::l_company_name), fs.company_name, 58);
    std::string path(ctext(fdget(KRT_get_global()->G_pathnamesMMD, 1, fs.database)).line());
    cpn(path.substr(path.find_last_of("\\/") + 1).c_str(), fs.company_file, 38);
}

u16 lines_of_form(MMD* form)
{
    return std::max({fdlin(form, ff::accounts), fdlin(form, ff::text), fdlin(form, ff::type_filter)});
}

// Parents are kept as row numbers, so they have to follow when a row is put in or taken out. 0
// means no parent, which is why from must be at least 1.
void shift_parents(std::vector<statement_row>& rows, u32 from, int by)
{
    for (statement_row& row : rows)
        if (row.parent_row >= from) row.parent_row = u32(int(row.parent_row) + by);
}

bool is_of(const statement_row& row, u16 company) { return !row.company || row.company == company; }

// Accounts that roll up into others get a row that sums them, behind the last of them; it rolls up in turn.
void add_summaries(const finance_struct& fs, const std::vector<account_entry>& table, std::vector<statement_row>& rows)
{
    // Works from the end, so a later row with the same roll-up may have its parent already, and
    // this row joins it. Otherwise the account it rolls up into gets a row directly behind this
    // one.
    for (i32 i = i32(rows.size()) - 1; i >= 0; --i) {
        // A copy, because the insert below moves the rows that a reference would point to.
        const statement_row row = rows[size_t(i)];
        if (!row.rollup || row.parent_row) continue;
        const auto later = rows.begin() + i + 1;
        const auto sibling = std::find_if(later, rows.end(), [&](const statement_row& r) {
            return is_of(r, row.company) && r.rollup == row.rollup && r.parent_row;
        });
        const auto summary = std::find_if(later, rows.end(), [&](const statement_row& r) {
            return is_of(r, row.company) && r.account == row.rollup;
        });
        if (sibling != rows.end() || summary != rows.end()) {
            rows[size_t(i)].parent_row = summary != rows.end() ? u32(summary - rows.begin()) : sibling->parent_row;
            continue;
        }
        const auto account = std::find_if(table.begin(), table.end(), [&](const account_entry& e) {
            return e.account == row.rollup && (!fs.company_list || e.company == row.company);
        });
        if (account == table.end() || account->type_flags & rec::gl::f_only_on_request) continue;

        shift_parents(rows, u32(i) + 1, 1);
        rows.insert(rows.begin() + i + 1, {account->account, account->rollup, 0, 0, 0, row.line, row.company,
                                           u8(row.flags | ROW_ACCOUNTS), 0});
        rows[size_t(i)].parent_row = u32(i) + 1;
        // For i = 4 the summary stands at 5 and i becomes 6; the loop's own --i then lands on 5,
        // whose roll-up is handled next. If an earlier row of the same account is removed, the
        // summary moves to 4 and i to 5, so the next turn still meets it.
        i += 2;  // the new row is the next one
        for (i32 before = i - 3; before >= 0; --before)
            if (rows[size_t(before)].account == account->account && is_of(rows[size_t(before)], row.company)) {
                // The earlier row hands its children to the summary before it goes. Row 0 is left
                // out because a parent of 0 means none.
                for (statement_row& r : rows)
                    if (r.parent_row == u32(before) && before) r.parent_row = u32(i) - 1;
                rows.erase(rows.begin() + before);
                shift_parents(rows, u32(before) + 1, -1);
                --i;
                break;
            }
    }
}

u32 base_level(MMD* form, u16 line)
{
    for (; line; --line)
        if (const i32 level = sbtol(fdget(form, ff::level, line)); level > 0) return u32(level);
    return 1;
}

bool is_counted(const statement_row& row) { return row.flags && !(row.flags & ROW_BARE); }

// How deep each row stands, and which one adds it up: a summary, or the last row of its line.
void set_levels(const finance_struct& fs, std::vector<statement_row>& rows)
{
    // The limit also ends a chain of accounts that roll up into each other, on which the two
    // climbing loops below would never stop.
    constexpr u32 deepest_chain = 9;
    for (size_t r = 0; r < rows.size(); ++r) {
        // Starts one short of the form's level, as a row that is not bare gets one back at the
        // end. On a line of level 1, an account under a line total ends at 0 + 1 + 1 = 2 and the
        // total itself at 0 + 1 = 1.
        u32 level = base_level(fs.form, rows[r].line) - 1;
        size_t top = r;
        while (rows[top].parent_row && level < deepest_chain) {
            top = rows[top].parent_row;
            ++level;
        }
        size_t parent = 0;
        if (is_counted(rows[top])) {
            for (size_t at = 0; fs.rollup_rows && rows[top].rollup && at < rows.size() && level < deepest_chain;)
                if (rows[at].account == rows[top].rollup && is_of(rows[at], rows[top].company)) {
                    parent = top = at;
                    ++level;
                    at = 0;
                } else {
                    ++at;
                }
            size_t last = top;
            while (last + 1 < rows.size() && is_counted(rows[last + 1]) && rows[last + 1].line == rows[top].line)
                ++last;
            const bool ends_here = last + 1 == rows.size();
            // At the end of the rows, the last one is the total unless a roll-up row was found.
            // Elsewhere the line has a total if the row behind it is not counted, or if its last
            // row has neither parent nor account.
            const bool is_total = ends_here
                                      ? last > r && !parent
                                      : !is_counted(rows[last + 1]) || (!rows[last].parent_row && !rows[last].account);
            if (is_total && last != r) {
                if (!parent) parent = last;
                ++level;
            }
        }
        if (!(rows[r].flags & ROW_BARE)) ++level;
        level = std::min<u32>(level, most_levels - 1);
        // Pulls up the row just before if it is more than one level deeper: a 4 followed by a 2
        // becomes 3.
        if (r && rows[r - 1].level > level + 1) rows[r - 1].level = u8(level + 1);
        rows[r].level = u8(level);
        if (!rows[r].parent_row && parent != r) rows[r].parent_row = u32(parent);
    }
}

void add_heading(finance_struct& fs, u16 column, int texts, int headings)
{
    const u16 line = u16(fdlin(fs.form, texts) + 1);
    fdputf(fs.form, texts, line, fdget(fs.form, ff::column_def, column));
    fdputf(fs.form, headings, line, fdget(fs.form, ff::column_head, column));
}

void set_columns(finance_struct& fs)
{
    struct {
        u32 letter;
        int texts, headings;
    } constexpr kinds[] = {{1, ff::head1_text, ff::head1},
                           {2, ff::head2_text, ff::head2},
                           {4, ff::head4_text, ff::head4},
                           {8, ff::head8_text, ff::head8}};
    // The lists live in the form, so without this a second run would add its headings behind those
    // of the first.
    for (const auto& kind : kinds) {
        fdput(fs.form, kind.texts, 0, "");
        fdput(fs.form, kind.headings, 0, "");
    }
    fs.column_count = fs.amount_columns = fs.detail_marks = fs.digit_marks = 0;
    // The first column without a definition ends the list, even if others follow.
    for (u16 c = 1; c <= most_columns && len(fdget(fs.form, ff::column_def, c)); ++c) {
        fs.column_count = c;
        const std::string own_letters = text_in(fs.form, ff::column_flags, c);
        const ctext letters = own_letters.c_str();
        u32 flags = btflag(letters);
        const bool is_heading = flags & 0xF;
        // Heading columns map to 0, the others to their place among the amounts, counted from 1:
        // heading, amount, amount gives 0, 1, 2.
        fs.column_map[c - 1] = is_heading ? u16(0) : ++fs.amount_columns;
        u32& own = fs.column_flags[c - 1];
        own = is_heading ? own | COLUMN_HEADING : own & ~COLUMN_HEADING;
        if (is_heading) {
            for (const auto& kind : kinds)
                if (flags & kind.letter) add_heading(fs, c, kind.texts, kind.headings);
            continue;
        }
        if (own & COLUMN_OF_PERIOD)
            flags = (flags | COLUMN_ADDED_UP) & ~COLUMN_WIDENED;
        else if (own & COLUMN_OF_PERIODS)
            flags |= COLUMN_WIDENED;
        const size_t k = fs.amount_columns - 1u;
        fs.amount_flags[k] = flags;
        fs.column_mark[k] = is_flag(letters, 'Y') ? only_positive : is_flag(letters, 'Z') ? only_negative : u8(0);
        fs.column_digits[k] = kinds_in(fdget(fs.form, ff::column_kinds, c));
        fs.column_accounts[k] = len(fdget(fs.form, ff::column_pcs, c)) ? u8(c) : u8(0);
        fs.column_number[k] = u8(c);
        fs.detail_marks |= fs.column_mark[k] != 0;
        fs.digit_marks |= fs.column_digits[k] != 0;
    }
    for (u16 line = 1; line <= fdlin(fs.form, ff::line_flags); ++line)
        fs.detail_marks |= letters_of_line(fs.form, line).find_first_of("UV") != std::string::npos;
    for (u16 line = 1; line <= fdlin(fs.form, ff::line_kinds); ++line)
        fs.digit_marks |= len(fdget(fs.form, ff::line_kinds, line)) > 0;
}

void refuse(finance_struct& fs, ctext why, u16 column)
{
    constexpr u32 flags = 0x100C10;
    constexpr u16 row = 16;
    fs.last_row = -1;  // what an earlier run left is no answer to this one
    errmsg(flags, why, row, column);
    unhelp();
}

// last_line_out and prev_line start at 0 because lines count from 1: lines ahead of the first row
// are then seen as gaps, and the first line reads its letters.
void begin(finance_struct& fs, u16 database, MMD* form)
{
    fs.database = database;
    fs.form = form;
    fs.current_company = 1;
    fs.row_database = 0;
    fs.row_cursor = -1;
    fs.last_line_out = fs.prev_level = fs.prev_line = fs.line_begun = 0;
    fs.marked_count = 0;
    fs.read_tick = fs.read_count = 0;
    fs.broken_off = 0;
    nulls(fs.level_seen, sizeof fs.level_seen);
}

void make(finance_struct& fs)
{
    const ctext options = fdget(fs.form, ff::options, 1);
    fs.index_choice = is_flag(options, '&') ? 2 : 1;
    // The two highest bits are cleared so that the form's size can have them: the next line sets
    // one of the two, 0x40000000 for sizes up to 4 and 0x80000000 beyond.
    fs.form_flags = btflag(text_in(fs.form, ff::options, 1).c_str()) & 0x3FFFFFFF;
    fs.form_flags |= sbtol(fdget(fs.form, ff::size, 1)) <= 4 ? 0x40000000 : 0x80000000;
    fs.percent_form = is_flag(options, '%');
    fs.rollup_rows = (fs.form_flags & FORM_ROLLS_UP) != 0;
    fs.pc_breakdown = 0;
    if (!fs.z_registers) fs.z_registers = getmod((last_register + 1) * sizeof(double));
    choose_profit_centres(fs);
    const u16 lines = lines_of_form(fs.form);
    if (!lines) return refuse(fs, "This form defines no G/L accounts.", 18);

    std::vector<statement_row> rows;
    {
        const std::vector<account_entry> table = all_accounts(fs);
        for (u16 line = 1; line <= lines; ++line) add_line(fs, table, line, rows);
        if (fs.rollup_rows) add_summaries(fs, table, rows);
    }
    break_down(fs, rows);
    if (rows.empty() || (rows.size() == 1 && !rows[0].account)) return refuse(fs, "No G/L Accounts Selected.", 22);
    // set_levels tells the end of the rows by their number, so the blank row must not be there
    // yet.
    set_levels(fs, rows);
    set_columns(fs);
    rows.push_back({});  // the printing looks ahead
    // This is the index of the blank row and also the number of real ones: 12 rows make 13 with
    // it, and last_row is 12.
    fs.last_row = i32(rows.size()) - 1;
    replace_buffer(fs.row_table, rows.data(), rows.size() * sizeof(statement_row));
    const std::vector<statement_amount> cells(rows.size() * std::max<size_t>(fs.amount_columns, 1));
    replace_buffer(fs.amount_table, cells.data(), cells.size() * sizeof(statement_amount));
    if (!fs.row_table || !fs.amount_table || !fs.z_registers)
        return refuse(fs, "There is no memory for the statement.", 18);
    fill_columns(fs);
    if (fs.broken_off) {  // figures of a part of the entries look like those of all
        fs.last_row = -1;
        return put_status("The statement was broken off.");
    }
    add_up(fs);
}

}  // namespace

// The form is kept by address and read again while get_famt hands out the rows, so it has to live
// until the last of them. set_columns also writes its headings into it.
void fin_1(u16 database, MMD* form)
{
    PWS* pws = krt_pws();
    finance_struct& fs = own_statement();
    version_error("8.3(A)", "LEDGERREPORTS");
    const WithoutDrawingLock unlocked(pws);
    if (fs.company_list) close_all_databases();
    // Has to come before name_company, which looks the names up by fs.database.
    begin(fs, database, form);
    name_company(fs);
    if (!form) {
        fs.last_row = -1;
        put_status("Form record not found.");
        return pause_(200);
    }
    make(fs);
}
