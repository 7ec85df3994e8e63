// Hands a statement out row by row, and tells what has to be printed around each.
#include "ledgerreports.h"

using namespace statements;

namespace
{

namespace ff = rec::ff;

enum : u16 {  // print flags
    TEXT_ABOVE = 0x1,
    TEXT_BESIDE = 0x2,
    TEXT_OF_TOTAL = 0x4,
    IS_DEEPER = 0x8,
    BEGINS_LINE = 0x10,
    BEFORE_SHALLOWER = 0x20,
    GOES_DOWN = 0x40,
    GOES_UP = 0x80,
    IS_BARE = 0x100,
    IS_RULED = 0x200,
    FIRST_OF_LEVEL = 0x400,
    SPACE_BEFORE = 0x800,
    SPACE_BETWEEN = 0x1000,
    IS_CENTRE = 0x2000,
};
enum : u32 {  // letters of a line
    LINE_BARE = 0x1,
    LINE_RULED = 0x2,
    LINE_CLOSES = 0x8,
    LINE_TOTAL_ONLY = 0x10,
    LINE_LEFT_OUT = 0x20,
    LINE_SPACED_BELOW = 0x10000,
    LINE_SPACED_ABOVE_TOTAL = 0x20000,
    LINE_TIGHT = 0x40000,
    LINE_SHOWS_ZEROS = 0x800000,
    LINE_SPACED = 0x2000000,
};
enum : u16 { W = 1, X = 2, Y = 4, Z = 8, AT = 0x10 };  // line_letters

// Packs up to four scattered bits into the low four of the answer. With flags 0x4200, marks_before
// finds 0x200 and 0x4000 and answers 2 + 8 = 10. A mask of 0, as marks_between passes, adds
// nothing.
u16 marks(u32 flags, u32 one, u32 two, u32 four, u32 eight)
{
    return u16((flags & one ? 1 : 0) | (flags & two ? 2 : 0) | (flags & four ? 4 : 0) | (flags & eight ? 8 : 0));
}
u16 marks_before(u32 flags) { return marks(flags, 0x40, 0x200, 0x1000, 0x4000); }
u16 marks_after(u32 flags) { return marks(flags, 0x80, 0x400, 0x2000, 0x8000); }
u16 marks_between(u32 flags) { return marks(flags, 0x100, 0x800, 0, 0); }

// Puts the shared state back to nothing and frees the buffers. The databases are closed first,
// because company_list, which tells whether there are several, is itself among the buffers freed
// below.
void end_of_report(finance_struct& fs)
{
    if (fs.company_list) close_all_databases();
    fs.last_row = fs.row_cursor = -1;
    fs.current_company = 1;
    fs.marked_count = 0;
    fs.read_tick = fs.read_count = 0;
    fs.print_flags = fs.last_line_out = fs.line_begun = fs.prev_level = 0;
    nulls(fs.level_seen, sizeof fs.level_seen);
    for (MMD** buffer : {&fs.row_table, &fs.amount_table, &fs.pc_list, &fs.z_registers, &fs.company_list})
        fremod(std::exchange(*buffer, nullptr));
    statcalc_clear_MMD();
}

void tell_company(MMD* list, u16 company, uchar* name, uchar* heading)  // 0 = all together
{
    cpn(company ? ctext(fdget(list, 3, company)) : ctext("Combined"), name, 58);
    cpn(company ? ctext(fdget(list, 4, company)) : ctext("COMBINED"), heading, 38);
}

// One call of get_famt.
class Hand
{
public:
    Hand(finance_struct& fs, u16 database, double* amounts, MMD** account, u16* level, u16* line, u32* flags,
         u16* print, u16* first, u16* second, uchar* name, uchar* heading)
        : fs_(fs),
          rows_(rows_of(fs)),
          database_(database),
          amounts_(amounts),
          account_(*account),
          level_(*level),
          line_(*line),
          flags_(*flags),
          print_(*print),
          first_(*first),
          second_(*second),
          name_(name),
          heading_(heading)
    {
    }

    // Moves the cursor on until take accepts a row. The row at last_row is the blank one that make
    // appends, so with last_row 3 the rows 0, 1 and 2 are offered and the call after them answers
    // false. The buffers stay, and further calls answer false again.
    bool next()
    {
        account_ = nullptr;
        for (;;) {
            // A row may be refused after its account was read, so that record is freed before the
            // next try. The one that is handed out is left to the caller.
            fremod(std::exchange(account_, nullptr));
            if (fs_.row_cursor + 1 >= fs_.last_row) {
                fs_.row_cursor = fs_.last_row;
                if (fs_.company_list) close_all_databases();
                fs_.current_company = 1;
                return false;
            }
            ++fs_.row_cursor;
            if (take()) return true;
        }
    }

private:
    const statement_row& row(i32 at) const { return rows_[size_t(std::clamp(at, 0, fs_.last_row))]; }
    bool has_text() const { return len(fdget(fs_.form, ff::text, line_)) > 0; }

    void take_company(u16 company)
    {
        if (!fs_.company_list) {
            cpn(fs_.company_name, name_, 58);
            cpn(fs_.company_file, heading_, 38);
            return;
        }
        tell_company(fs_.company_list, company, name_, heading_);
        if (!company) return;
        // The database stays in use from row to row; another is opened when the row's company is
        // not the current one, or when none has been opened since begin.
        if (!fs_.row_database || company != fs_.current_company) fs_.row_database = open_company(fs_, company);
        database_ = fs_.row_database;
    }

    // A line without rows is handed out like the row before it; the row itself comes with the next call.
    bool take_gap()
    {
        if (line_ <= fs_.last_line_out + 1) {
            fs_.last_line_out = line_;
            return false;
        }
        line_ = ++fs_.last_line_out;
        --fs_.row_cursor;
        return true;
    }

    void begin_line()
    {
        // prev_line changes in hand_out, so a line's letters are read again until one of its rows
        // is handed out. After that line_flags stays, with whatever take and set_level_flags have
        // added to it.
        if (line_ == fs_.prev_line) return;
        const std::string letters = letters_of_line(fs_.form, line_);
        flags_ = fs_.line_flags = line_flag(letters.empty() ? "0" : letters.c_str());
        fs_.line_letters = 0;
        for (const auto& [letter, bit] : {std::pair('W', W), {'X', X}, {'Y', Y}, {'Z', Z}, {'@', AT}})
            if (is_flag(letters.c_str(), letter)) fs_.line_letters |= bit;
        fs_.line_begun = 0;
    }

    bool is_zero(i32 at) const
    {
        for (u32 column = 0; column < fs_.amount_columns; ++column)
            if (column_of(fs_, column)[size_t(at)].units != 0) return false;
        return true;
    }

    // What follows when rows of nothing but zeros are not printed.
    i32 next_shown(i32 at) const
    {
        // Looks past rows of zeros that are at least as deep as this one, but stops at a shallower
        // row even if it is zero, so the end of a level is still noticed. level_ and flags_ must
        // be set before.
        i32 next = at + 1;
        if (!(fs_.form_flags & FORM_NO_ZEROS) || flags_ & LINE_SHOWS_ZEROS) return next;
        while (next + 1 < fs_.last_row && row(next).level >= level_ && is_zero(next)) ++next;
        return next;
    }

    bool is_last_of_line(i32 at, const statement_row& next) const
    {
        if (next.line != line_) return true;
        return row(at + 2).line != line_ && row(at).level > next.level && flags_ & LINE_CLOSES;
    }

    bool take_marks()  // a line's last row without amounts: only its rules are printed
    {
        second_ = marks_after(flags_);
        if (!second_ || !fs_.line_begun) return false;
        fremod(std::exchange(account_, nullptr));
        print_ = IS_RULED;
        return hand_out();
    }

    bool hand_out()
    {
        fs_.prev_level = level_;
        fs_.print_flags = print_;
        fs_.prev_line = line_;
        return true;
    }

    bool take()
    {
        const i32 here = fs_.row_cursor;
        take_company(row(here).company);
        print_ = first_ = second_ = 0;
        line_ = row(here).line;
        bool is_gap = take_gap();
        const i32 shown = std::max(fs_.row_cursor, 0);  // a gap stands on the row before
        const bool before_all = fs_.row_cursor < 0;
        level_ = before_all ? u16(0) : row(shown).level;
        flags_ = fs_.line_flags;
        begin_line();
        flags_ = fs_.line_flags;
        // A bare or ruled line is handed out without an account even if it has a row, so it counts
        // as a gap from here on. Other lines without rows are passed over.
        if (flags_ & (LINE_BARE | LINE_RULED))
            is_gap = true;
        else if (is_gap)
            return false;

        const statement_row& next = row(next_shown(before_all ? -1 : shown));
        // The caller's array must have room for amount_columns figures; heading columns have no
        // place in it.
        for (u32 column = 0; column < fs_.amount_columns; ++column)
            amounts_[column] = before_all ? 0 : column_of(fs_, column)[size_t(shown)].units;
        const bool is_last = is_last_of_line(shown, next);
        if (!is_gap && next.line != line_ && line_ == fs_.prev_line && flags_ & LINE_CLOSES) return take_marks();
        // A row of zeros is dropped, but if it ends its line the rules below the line are still
        // due.
        if (!is_gap && is_zero(shown) && fs_.form_flags & FORM_NO_ZEROS && !(flags_ & LINE_SHOWS_ZEROS))
            return is_last && take_marks();

        const DMA detail = row(shown).detail, address = is_gap                           ? 0
                                                        : detail && detail != line_total ? detail
                                                                                         : row(shown).account;
        const bool is_centre = !is_gap && detail && detail != line_total;
        if (flags_ & LINE_LEFT_OUT) return false;
        account_ = address ? rcred(database_, address) : nullptr;

        const bool begins = line_ != fs_.prev_line, goes_on = next.line == line_;
        // One account's total says nothing new; the account that it rolls up into does.
        if (begins && goes_on && next.level < level_ && !next.account) flags_ = fs_.line_flags |= LINE_CLOSES;
        // A line that prints just its total drops the rows before the last, except those of a
        // profit centre when the line has the letter W.
        if (flags_ & LINE_TOTAL_ONLY && !is_last && !(is_centre && fs_.line_letters & W)) return false;
        if (begins) {
            print_ |= BEGINS_LINE;
            if (has_text() && goes_on) print_ |= TEXT_ABOVE;
            if (has_text() && !(goes_on && next.level >= level_)) print_ |= TEXT_BESIDE;
            first_ = marks_before(flags_);
        }
        if (!set_level_flags(is_gap, is_last, is_centre, address, next)) return false;
        // Set after set_level_flags has agreed, because take_marks relies on it to know that a row
        // of this line has been handed out.
        if (begins) fs_.line_begun = 1;
        return hand_out();
    }

    bool set_level_flags(bool is_gap, bool is_last, bool is_centre, DMA address, const statement_row& next)
    {
        if (flags_ & LINE_BARE) print_ |= IS_BARE;
        if (flags_ & LINE_RULED) print_ |= IS_RULED;
        // Meeting a level for the first time forgets the deeper ones, so they count as new below
        // it. For levels 3, 2, 3, 2, 3 the first three rows get FIRST_OF_LEVEL; the last two do
        // not, as level 2 is already known by then.
        if (!is_gap && !fs_.level_seen[level_]) {
            fs_.level_seen[level_] = 1;
            print_ |= FIRST_OF_LEVEL;
            nulls(fs_.level_seen + level_ + 1, most_levels - level_ - 1);
        }
        if (level_ > fs_.prev_level) {
            print_ |= IS_DEEPER | GOES_DOWN;
            if (flags_ & LINE_SPACED_BELOW) print_ |= SPACE_BEFORE;
            if (is_centre && !(flags_ & LINE_TOTAL_ONLY)) print_ |= IS_CENTRE;
        }
        if (level_ >= fs_.prev_level && flags_ & LINE_SPACED) print_ |= SPACE_BETWEEN;
        if (is_last) {
            if (flags_ & LINE_SPACED_ABOVE_TOTAL) print_ |= SPACE_BEFORE;
            if (address && address == fs_.last_header_account && level_ == fs_.prev_level && line_ == fs_.prev_line) {
                flags_ = fs_.line_flags |= LINE_LEFT_OUT;  // a line never repeats its last account
                return false;
            }
            if (has_text()) print_ |= TEXT_OF_TOTAL;
            second_ = marks_after(flags_);
        } else if (next.level < level_) {
            print_ |= BEFORE_SHALLOWER;
            second_ = marks_between(flags_);
        }
        fs_.last_header_account = address;
        if (level_ < fs_.prev_level) print_ |= GOES_UP;
        // Has to come after the tests above, since it takes back flags that they set;
        // SPACE_BETWEEN stays.
        if (flags_ & LINE_TIGHT) print_ &= u16(~(FIRST_OF_LEVEL | SPACE_BEFORE));
        return true;
    }

    finance_struct& fs_;
    const std::span<statement_row> rows_;
    u16 database_;
    double* const amounts_;
    MMD*& account_;
    u16 &level_, &line_;
    u32& flags_;
    u16 &print_, &first_, &second_;
    uchar *const name_, *const heading_;
};

}  // namespace

u16 get_famt(u16 database, double* amounts, MMD** account, u16* level, u16* line, u32* line_flags, u16* print_flags,
             u16* first_marks, u16* second_marks, uchar* company_name, uchar* company_heading)
{
    finance_struct& fs = own_statement();
    *account = nullptr;
    // A refused or broken-off run leaves last_row at -1, while a statement of a single row has 1,
    // so the buffers are released here when there is nothing to hand out.
    if (fs.last_row <= 0) {
        end_of_report(fs);
        return 0;
    }
    return Hand(fs, database, amounts, account, level, line, line_flags, print_flags, first_marks, second_marks,
                company_name, company_heading)
        .next();
}

// Tells about the row under the cursor, so it belongs between one call of get_famt and the next;
// after a gap that is the row before it. If there is no account to read, number and name are left
// as they were.
void get_header_gl(u16 database, u16 which, MMD** account, uchar* number, uchar* name, uchar* company_name,
                   uchar* company_heading)
{
    constexpr int longest_number = 20, longest_name = 59;
    const finance_struct& fs = own_statement();
    *account = nullptr;
    if (fs.row_cursor < 0 || fs.row_cursor >= fs.last_row) return;
    const statement_row& row = rows_of(fs)[size_t(fs.row_cursor)];
    const DMA address = which == 1 ? row.account : row.detail;
    if (fs.company_list) database = fs.row_database;
    if (address && address != line_total && (*account = rcred(database, address))) {
        cpn(fdget(*account, rec::gl::number, 1), number, longest_number);
        cpn(fdget(*account, rec::gl::description, 1), name, longest_name);
    }
    if (fs.company_list) tell_company(fs.company_list, row.company, company_name, company_heading);
}

// Units count from 1. Any other n gives 0 and no text to copy; text may be null if just the value
// is wanted.
i32 get_units(u16 n, uchar* text)
{
    const finance_struct& fs = own_statement();
    const bool is_one = n >= 1 && n <= most_units;
    if (text) cpn(is_one ? fs.unit_texts[n] : nullptr, text, 19);
    return is_one ? fs.unit_values[n] : 0;
}
