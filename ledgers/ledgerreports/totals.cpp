// Adds the rows of a statement up, and carries the form's formulas out.
#include <algorithm>
#include "ledgerreports.h"

namespace statements
{

namespace
{

// The row that takes another one's amounts: of an account shown by profit centres, that of the same centre. 0 = none.
u32 parent_of(std::span<const statement_row> rows, u32 at)
{
    // Index 0 doubles as "none", so row 0 never takes another row's amounts, and an index past the
    // end is treated the same way.
    u32 parent = rows[at].parent_row;
    if (parent >= rows.size()) return 0;
    if (!rows[at].detail || rows[parent].detail != line_total) return parent;
    // The parent given here is the line_total row, and the walk goes back from it through the rows
    // of the same account and line. With centre 1 in row 4, centre 2 in row 5 and the total in row
    // 6, a child of centre 1 goes from 6 to 5 to 4. Testing parent first keeps parent - 1 from
    // wrapping below row 0.
    while (parent && rows[parent].detail != rows[at].detail && rows[parent].account == rows[parent - 1].account &&
           rows[parent].line == rows[parent - 1].line)
        --parent;
    // The walk can also stop at the account's first row without a match, and then the amount is
    // not passed on. A child that is a line_total itself matches at once and keeps the total row.
    return rows[parent].detail == rows[at].detail ? parent : 0;
}

void add_to_parents(finance_struct& fs)
{
    const auto rows = rows_of(fs);
    for (u32 column = 0; column < fs.amount_columns; ++column) {
        const auto cells = column_of(fs, column);
        // One pass from top to bottom is enough only while children stand before their parents.
        // With 100 in row 1, whose parent is row 2, whose parent is row 3, row 2 already holds the
        // 100 when its own turn comes to be added to row 3.
        for (u32 at = 0; at < rows.size(); ++at)
            if (const u32 parent = parent_of(rows, at); parent && rows[parent].account != rows[at].account)
                cells[parent].cents += cells[at].cents;
    }
}

// The rows of a line that lie one level below its last one add up in the row behind the line, unless that one shows an
// account of its own; those of profit centres in the one that shows them all.
void add_lines(finance_struct& fs)
{
    const auto rows = rows_of(fs);
    for (size_t first = 0, next; first < rows.size() && rows[first].line; first = next) {
        for (next = first; next < rows.size() && rows[next].line == rows[first].line; ++next) {}
        if (next - first < 2 || !(rows[first].flags & groups)) continue;
        // If the last row of the line is at level 1, the rows at level 2 are added up. The 0 is
        // only a filler: without a row behind the line that belongs to a line itself, the sum is
        // not stored below.
        const u32 level = next < rows.size() && rows[next].line ? rows[next - 1].level + 1u : 0;
        for (u32 column = 0; column < fs.amount_columns; ++column) {
            const auto cells = column_of(fs, column);
            i64 centres = 0, group = 0;
            for (size_t at = first; at < next; ++at) {
                // The total is replaced, not added to, so whatever add_to_parents left in it is
                // dropped: centres of 300 and 200 make it 500. The exchange sets the running sum
                // back to 0 for the next account in the same line.
                if (rows[at].detail == line_total)
                    cells[at].cents = std::exchange(centres, 0);
                else if (rows[at].detail)
                    centres += cells[at].cents;
                // Single centre rows stay out, as their line_total already holds them and they
                // would count twice. This test has to follow the assignment above, so that the new
                // total is the one added.
                if (rows[at].level == level && (!rows[at].detail || rows[at].detail == line_total))
                    group += cells[at].cents;
            }
            if (next < rows.size() && rows[next].line && !rows[next].account) cells[next].cents = group;
        }
    }
}

void turn_into_units(finance_struct& fs)
{
    // 12345 cents become 123.45 units. From here on the steps work on units, so a later change to
    // cents would no longer reach them.
    for (u32 column = 0; column < fs.amount_columns; ++column)
        for (statement_amount& cell : column_of(fs, column)) cell.units = double(cell.cents) / 100;
}

// The sum of a line's rows for the same profit centre as the given one goes into the last of them.
static void gather_centre(std::span<const statement_row> rows, std::span<statement_amount> cells, size_t first,
                          u16 line, u8 level)
{
    double sum = 0;
    statement_amount* last = nullptr;
    // Rows of 10, 20 and 5 for one centre, all deep enough, end as 0, 0 and 35. A row above the
    // given level gets the running sum at once, its own amount included, and clears last, so
    // nothing more is stored unless a deeper row follows.
    for (size_t at = first; at < rows.size() && rows[at].line && rows[at].line <= line; ++at) {
        if (rows[at].detail != rows[first].detail) continue;
        sum += cells[at].units;
        cells[at].units = rows[at].level >= level ? 0 : sum;
        last = rows[at].level >= level ? &cells[at] : nullptr;
    }
    if (last) last->units = sum;
}

// Lines with "W" show, in place of each profit centre's rows, their sum in the last of them.
void gather_centres(finance_struct& fs)
{
    constexpr u32 shows_totals = 0x10;
    const auto rows = rows_of(fs);
    for (u16 line = 1; line <= fdlin(fs.form, rec::ff::line_flags); ++line) {
        const std::string letters = letters_of_line(fs.form, line);
        if (!is_flag(letters.c_str(), 'W') || !(btflag(letters.c_str()) & shows_totals)) continue;
        // The search may land on a later line when this one has no detail rows; the loop's test of
        // first->line then ends it before anything is changed.
        auto first = std::find_if(rows.begin(), rows.end(),
                                  [line](const statement_row& row) { return row.line >= line && row.detail; });
        // The level comes from the first detail row and stays fixed while first moves on. Meeting
        // a centre again further down does no harm: its earlier rows are behind first, and the
        // last one just gets its own sum back.
        for (const u8 level = first != rows.end() ? first->level : u8(0);
             first != rows.end() && first->line == line && first->detail && first->level >= level; ++first)
            for (u32 column = 0; column < fs.amount_columns; ++column)
                if (!(fs.amount_flags[column] & COLUMN_NOT_GROUPED))
                    gather_centre(rows, column_of(fs, column), size_t(first - rows.begin()), line, level);
    }
}

bool is_last_of_line(std::span<statement_row> rows, size_t at)
{
    return at + 1 >= rows.size() || rows[at + 1].line != rows[at].line;
}

void carry_out_line_formulas(finance_struct& fs)
{
    const auto rows = rows_of(fs);
    Formula formula;
    bool is_sound = false;
    for (u32 at = 0; at < rows.size() && rows[at].line; ++at) {
        // The formula is read once, at the first row of each line, and formula and is_sound then
        // serve the line's other rows. One that can't be read skips the whole line.
        if (!at || rows[at].line != rows[at - 1].line)
            is_sound = tokenize_formula(text_in(fs.form, rec::ff::formula, rows[at].line), formula);
        for (u16 c = 0; is_sound && c < fs.column_count; ++c) {
            // column_map counts from 1 and 0 means that the form's column has no amounts, hence
            // the - 1 when it is used as an index.
            if (!fs.column_map[c]) continue;
            const u32 flags = fs.amount_flags[fs.column_map[c] - 1];
            if (flags & COLUMN_NOT_BY_LINES || (flags & COLUMN_AT_LINE_ENDS && !is_last_of_line(rows, at))) continue;
            evaluate_formula(fs, formula, {c, at, false});
        }
    }
}

void carry_out_column_formulas(finance_struct& fs)
{
    constexpr u32 never = 0x10000000, at_line_ends = 0x20000000;
    const auto rows = rows_of(fs);
    for (u16 c = 0; c < fs.column_count; ++c) {
        Formula formula;
        if (!fs.column_map[c] || !tokenize_formula(text_in(fs.form, rec::ff::column_formula, u16(c + 1)), formula))
            continue;
        // Here one column is carried out down all rows before the next column starts, while the
        // line formulas go across the columns row by row.
        for (u32 at = 0; at < rows.size() && rows[at].line; ++at) {
            const u32 flags = btflag(letters_of_line(fs.form, rows[at].line).c_str());
            if (flags & never || (flags & at_line_ends && !is_last_of_line(rows, at))) continue;
            evaluate_formula(fs, formula, {c, at, false});
        }
    }
}

bool is_due(u32 condition, double value)  // the first of the letters decides
{
    // The tests run from the lowest bit up and the first one set settles it: with 0xA, which is
    // 0x2 and 0x8 together, a value of 5 is not due, as 0x2 asks for zero. No bit set means due.
    if (condition & 0x1) return false;
    if (condition & 0x2) return value == 0;
    if (condition & 0x4) return value != 0;
    if (condition & 0x8) return value > 0;
    if (condition & 0x10) return value >= 0;
    if (condition & 0x20) return value < 0;
    if (condition & 0x40) return value <= 0;
    return true;
}

void carry_out_register_formulas(finance_struct& fs)
{
    const auto rows = rows_of(fs);
    double* const registers = reinterpret_cast<double*>(fs.z_registers->MMD_buf);
    for (u16 n = 1; n <= fdlin(fs.form, rec::ff::reg_formula); ++n) {
        Formula formula;
        const std::string target = trimmed(text_in(fs.form, rec::ff::reg_target, n));
        if (target.size() < 2 || !tokenize_formula(text_in(fs.form, rec::ff::reg_formula, n), formula)) continue;
        const u32 condition = btflag(text_in(fs.form, rec::ff::reg_condition, n).c_str());
        const i32 number = sbtol(target.c_str() + 1);
        if (target[0] == 'Z') {
            // The range is tested before is_due reads the register, since the number comes from
            // the form and could point outside the buffer.
            if (number >= 0 && number <= last_register && is_due(condition, registers[number]))
                evaluate_formula(fs, formula, {0, u32(number), true});
            continue;
        }
        const int column = target[0] - 'A';
        if (column < 0 || column >= fs.column_count || !fs.column_map[column]) continue;
        // The number is a line, not a row, so each row of that line is evaluated, and its own
        // present value decides whether it is due.
        for (u32 at = 0; at < rows.size() && rows[at].line; ++at)
            if (rows[at].line == number && is_due(condition, column_of(fs, fs.column_map[column] - 1u)[at].units))
                evaluate_formula(fs, formula, {u16(column), at, false});
    }
}

}  // namespace

// The order matters: parents and lines are summed in cents, which keeps the sums exact, and only
// then turned into units. Centres are gathered on units, and the formulas come last so that they
// start from finished totals.
void add_up(finance_struct& fs)
{
    add_to_parents(fs);
    add_lines(fs);
    turn_into_units(fs);
    gather_centres(fs);
    carry_out_line_formulas(fs);
    carry_out_column_formulas(fs);
    carry_out_register_formulas(fs);
}

}  // namespace statements
