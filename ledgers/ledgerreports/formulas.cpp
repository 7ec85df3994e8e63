// The formulas of a statement form: cells by column letter and line, registers, figures typed on the screen.
//
//     value  = "(" sum ")" | "-" value | operand [ ".." operand ] | "@AB" value ...
//     sum    = products parted by "+" and "-", then by MIN and MAX; "!" begins a comment
#include <cctype>
#include <cmath>
#include <cstdlib>
#include "ledgerreports.h"
#include "walk.h"

namespace statements
{

namespace
{

// Works out formulas in two steps. tokenize_formula cuts the text into signs and operands, and
// evaluate_formula walks these tokens for one place, a Z-register or an amount in a row, and
// stores the result there. The tokens hold no amounts, so one Formula can serve many places.
// Amounts are read from the same columns that results go into, so a formula sees what earlier ones
// have stored, and the order of evaluation matters.
constexpr size_t longest = 80, most_tokens = 56;
enum : char { NEGATION = 'N', ABSOLUTE = 'A', RANGE = ':', AT_LEAST = 'm', AT_MOST = 'M', OPERAND = 0 };

// Marks "Z$", which names no register; is_register turns it down with a message of its own.
constexpr u16 no_register = 0xFFFF;

Operand operand_of(const std::string& text)
{
    const auto number = [&](size_t from) { return u16(std::strtoul(text.c_str() + from, nullptr, 10)); };
    const char first = text[0], second = text.size() > 1 ? text[1] : '\0';
    const bool has_number = std::isdigit(uchar(second));
    if (first == '^') return {Operand::typed, 0, number(1), 0};
    if (first == '%') return {Operand::units, 0, number(1), 0};
    if (first == '$' && second == '$') return {Operand::current_cell, 0, 0, 0};
    if (first == '$' && has_number) return {Operand::current_column, 0, number(1), 0};
    if (first == 'Z' && (has_number || second == '$'))
        return {Operand::z_register, 0, second == '$' ? no_register : number(1), 0};
    if (std::isupper(uchar(first)) && second == '$') return {Operand::current_row, u16(first - 'A'), 0, 0};
    if (std::isupper(uchar(first)) && has_number) return {Operand::cell, u16(first - 'A'), number(1), 0};
    return {Operand::constant, 0, 0, std::strtod(text.c_str(), nullptr)};
}

// A function word behind "@"; "text" stands behind the sign. False: there is no such function.
bool take_word(std::string_view text, size_t& at, Formula& formula)
{
    const std::string_view rest = text.substr(at);
    const size_t closing = std::min(rest.find(')'), rest.size());
    for (const char* control : {"FORMFEED(", "LINEFEED(", "TAB(", "ROW(", "COL("})
        if (rest.starts_with(control)) {  // of the printing
            at += std::min(closing + 1, rest.size());
            return true;
        }
    const std::string_view word = rest.substr(0, 2);
    // Rewrites the argument as an operand with a sign in front: for "UNITS(2)" the text from
    // position 6 up to the ")" is "2", which gives "%2". Both ends are held to the closing
    // bracket, so a short text gives number 0.
    const auto argument = [&](size_t from, const char* kind) {
        formula.push_back({OPERAND, operand_of(kind + std::string(rest.substr(std::min(from, closing),
                                                                              closing - std::min(from, closing))))});
        at += std::min(closing + 1, rest.size());
        return true;
    };
    if (word == "MU") return argument(5, "^");
    if (word == "UN") return argument(6, "%");
    if (word != "AB" && word != "NE" && word != "SU") return false;
    if (word != "SU") formula.push_back({word == "AB" ? ABSOLUTE : NEGATION, {}});
    // Skips just the three letters of the word. The bracket behind it stays in the text and
    // becomes a token, so the argument is worked out like any other bracket; SU therefore needs no
    // token of its own.
    at += std::min<size_t>(3, rest.size());
    return true;
}

// A recursive descent in which limited, sum, product and factor, from the loosest binding to the
// tightest, share at_, the next token to read. An error clears is_sound_, which is never set
// again, but the walk goes on. So call value once for each object, and ask is_sound only
// afterwards.
class Evaluation
{
public:
    Evaluation(finance_struct& fs, const Formula& formula, Place place) : fs_(fs), formula_(formula), place_(place) {}

    double value()
    {
        const double result = limited();
        // Tokens left over make the formula unsound: "C5 7" stops behind C5 with the 7 unread.
        is_sound_ &= at_ == formula_.size();
        return result;
    }
    bool is_sound() const { return is_sound_; }

private:
    // Behind the last token this gives ")", which is no operand, so factor reports a formula that
    // breaks off, such as "C5+".
    char sign() const { return at_ < formula_.size() ? formula_[at_].sign : ')'; }
    bool take(char wanted)
    {
        if (at_ >= formula_.size() || formula_[at_].sign != wanted) return false;
        ++at_;
        return true;
    }

    // Works from left to right on whole sums: "5 MIN 8 MAX 6" goes from 5 up to 8 and then down to
    // 6.
    double limited()  // "x MIN 0" is never below 0, "x MAX 100" never above 100
    {
        double left = sum();
        for (;;)
            if (take(AT_LEAST))
                left = std::fmax(left, sum());
            else if (take(AT_MOST))
                left = std::fmin(left, sum());
            else
                return left;
    }
    double sum()
    {
        double left = product();
        for (;;)
            if (take('+'))
                left += product();
            else if (take('-'))
                left -= product();
            else
                return left;
    }
    double product()
    {
        double left = factor();
        for (;;)
            if (take('*')) {
                left *= factor();
            } else if (take('/')) {
                const double right = factor();
                // Division by zero counts as 0, so an empty base column leaves a ratio of 0 and
                // not an infinite amount.
                left = right == 0 ? 0 : left / right;
            } else {
                return left;
            }
    }
    double factor()
    {
        // Subtracting from 0 keeps a zero positive, where a plain minus would give -0.
        if (take(NEGATION)) return 0 - factor();
        if (take(ABSOLUTE)) return std::fabs(factor());
        if (take('(')) {
            const double inner = limited();
            is_sound_ &= take(')');
            return inner;
        }
        if (sign() != OPERAND) {
            is_sound_ = false;
            return 0;
        }
        const Operand& first = formula_[at_++].operand;
        if (!take(RANGE)) return value_of(first);
        if (sign() != OPERAND) {
            is_sound_ = false;
            return 0;
        }
        return total(first, formula_[at_++].operand);
    }

    // The last of the rows that the line has next to each other.
    double cell(u16 column, u16 line) const
    {
        // column_map holds 0 for a heading, otherwise the number of the amount column counted from
        // 1; hence the "- 1u" wherever column_of is called.
        if (column >= most_columns || !fs_.column_map[column]) return 0;  // a heading has no amounts
        const auto rows = rows_of(fs_);
        size_t at = 0;
        while (at < rows.size() && rows[at].line != line) ++at;
        if (!line || at == rows.size()) return 0;
        while (at + 1 < rows.size() && rows[at + 1].line == line) ++at;
        return column_of(fs_, fs_.column_map[column] - 1u)[at].units;
    }
    double at_row(u16 column) const
    {
        // For a register, place_.row is the number of the register and must not be used to index
        // the rows.
        if (place_.is_register || column >= most_columns || !fs_.column_map[column]) return 0;
        return column_of(fs_, fs_.column_map[column] - 1u)[place_.row].units;
    }

    double value_of(const Operand& o)
    {
        switch (o.kind) {
            case Operand::constant:
                return o.value;
            case Operand::cell:
                return cell(o.column, o.number);
            case Operand::current_column:
                return cell(place_.column, o.number);
            case Operand::current_row:
                return at_row(o.column);
            case Operand::current_cell:
                return at_row(place_.column);
            case Operand::typed:
                return std::strtod(std::string(ctext(fdget(nullptr, typed_values, o.number)).line()).c_str(), nullptr);
            case Operand::units:
                return units(o.number);
            case Operand::z_register:
                if (is_register(o)) return reinterpret_cast<double*>(fs_.z_registers->MMD_buf)[o.number];
        }
        return 0;
    }
    // Has to be asked before z_registers is indexed, since the number comes straight from the
    // formula.
    bool is_register(const Operand& o)
    {
        if (o.number <= last_register) return true;
        if (o.number == no_register) errmsg(MSGF_BOX | MSGF_WARNING, "Can't use {$} for row in Z-register");
        return is_sound_ = false;
    }

    double total(const Operand& first, const Operand& last)
    {
        double sum = 0;
        if (first.kind == Operand::z_register && last.kind == Operand::z_register) {
            if (!is_register(first) || !is_register(last)) return 0;
            for (u16 n = std::min(first.number, last.number); n <= std::max(first.number, last.number); ++n)
                sum += value_of({Operand::z_register, 0, n, 0});
            return sum;
        }
        const auto column = [&](const Operand& o) {
            // An end that names no column, such as "$5", takes the column being worked out.
            const u16 named = o.kind == Operand::cell || o.kind == Operand::current_row ? o.column : place_.column;
            return named < most_columns ? fs_.column_map[named] : u16(0);
        };
        const auto line = [&](const Operand& o) {
            return o.number || place_.is_register ? o.number : rows_of(fs_)[place_.row].line;
        };
        for (const Operand* o : {&first, &last})
            is_sound_ &= o->kind >= Operand::cell && o->kind <= Operand::current_cell;
        if (!is_sound_ || !column(first) || !column(last)) return 0;
        for (u16 c = 0; c < fs_.column_count; ++c) {
            // Compares amount columns and not letters. Headings have 0 here and fall below the
            // lower end, which is at least 1.
            if (fs_.column_map[c] < std::min(column(first), column(last)) ||
                fs_.column_map[c] > std::max(column(first), column(last)))
                continue;
            // The counter is wider than a line number, so the loop also ends when the last line is
            // 65535.
            for (u32 n = std::min(line(first), line(last)); n <= std::max(line(first), line(last)); ++n)
                sum += cell(c, u16(n));
        }
        return sum;
    }

    std::string units_of(DMA record, u16 n) const
    {
        return record && record != line_total
                   ? text_in(Record(rcred(fs_.database, record)), rec::gl::unit_quantity, n, 59)
                   : "";
    }
    // The first source with text wins, even if that text is "0": the row's detail record, the
    // record named for the column on the form, the figure in unit_values, then the row's account.
    // A register has no row and uses only the middle two.
    double units(u16 n) const
    {
        const statement_row* row = place_.is_register ? nullptr : &rows_of(fs_)[place_.row];
        std::string text = row ? units_of(row->detail, n) : "";
        if (text.empty())
            if (const std::string centre = text_in(fs_.form, rec::ff::column_pcs, u16(place_.column + 1));
                !centre.empty())
                text = units_of(find_text(fs_.database, KRT_get_global()->glix1[fs_.database], centre.c_str()), n);
        // These figures are whole numbers with four decimals implied: 125000 stands for 12.5.
        if (text.empty() && n >= 1 && n <= most_units && fs_.unit_values[n]) return fs_.unit_values[n] / 10000.0;
        if (text.empty() && row) text = units_of(row->account, n);
        return std::strtod(text.c_str(), nullptr);
    }

    static constexpr int typed_values = 40;  // on the statement's screen
    finance_struct& fs_;
    const Formula& formula_;
    const Place place_;
    size_t at_ = 0;
    bool is_sound_ = true;
};

}  // namespace

// False means that the formula cannot be used, and it may then be half filled. Only the signs are
// checked here; whether they stand in a sensible order shows when the formula is evaluated.
bool tokenize_formula(std::string_view text, Formula& formula)
{
    formula.clear();
    text = text.substr(0, std::min(longest, text.find('!')));
    bool begins = true, has_operand = false;  // at the start of the formula or behind "("
    for (size_t at = 0; at < text.size();) {
        const char c = text[at];
        if (c == ' ') {
            ++at;
            continue;
        }
        const bool is_first = std::exchange(begins, c == '(');
        if (c == '@') {
            if (!take_word(text, ++at, formula)) {
                put_status(("No such function - @" + std::string(text.substr(at, 4))).c_str());
                return false;
            }
            // A printing word adds no token, so in "@TAB(5)-C3" the minus still stands at the
            // start and negates.
            begins = formula.empty();
        } else if (std::string_view("()*/+-").find(c) != std::string_view::npos) {
            ++at;
            // A leading "+" is dropped and a leading "-" becomes NEGATION. Behind another sign a
            // minus stays a subtraction, so "C3*-2" gets through here but is unsound when
            // evaluated.
            if (!is_first || (c != '+' && c != '-'))
                formula.push_back({c, {}});
            else if (c == '-')
                formula.push_back({NEGATION, {}});
        } else if (text.substr(at, 3) == "MIN" || text.substr(at, 3) == "MAX") {
            // Has to come before the operands, which would take in the capital letters. For the
            // same reason a blank is needed in front: "C5MIN" is read as one operand.
            formula.push_back({text[at + 1] == 'I' ? AT_LEAST : AT_MOST, {}});
            at += 3;
        } else if (text.substr(at, 2) == "..") {
            formula.push_back({RANGE, {}});
            at += 2;
        } else {
            const size_t from = at;
            // A single dot belongs to a number, two dots end the operand: "1.5" stays whole,
            // "C5..C9" is cut behind C5.
            while (at < text.size() &&
                   (std::isupper(uchar(text[at])) || std::isdigit(uchar(text[at])) || text[at] == '$' ||
                    text[at] == '&' || (text[at] == '.' && text.substr(at, 2) != "..")))
                ++at;
            if (at == from) return false;  // a sign that means nothing here
            formula.push_back({OPERAND, operand_of(std::string(text.substr(from, at - from)))});
        }
        if (formula.size() > most_tokens) return false;
    }
    for (const Token& token : formula) has_operand |= token.sign == OPERAND;
    return has_operand;
}

// An unsound formula stores nothing, so the place keeps the value it had. The same goes for a
// column that is a heading.
void evaluate_formula(finance_struct& fs, const Formula& formula, Place place)
{
    Evaluation evaluation(fs, formula, place);
    const double value = evaluation.value();
    if (!evaluation.is_sound()) return;
    if (place.is_register)
        reinterpret_cast<double*>(fs.z_registers->MMD_buf)[place.row] = value;
    else if (const u16 column = fs.column_map[place.column])
        column_of(fs, column - 1u)[place.row].units = value;
}

}  // namespace statements
