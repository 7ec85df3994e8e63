// The sections of a report's program that print its lines, and those that decide what is printed.
#include <functional>
#include <numeric>
#include "generator.h"

namespace
{

// Values behind a mask, on lines of their own that stay readable.
std::vector<std::string> value_lines(const std::vector<std::string>& values)
{
    // Starting with one empty line keeps back() valid for the first value. It also means that an
    // empty list still gives one empty line, so callers make sure there are values before they
    // write the result.
    std::vector<std::string> lines(1);
    for (const std::string& value : values) {
        // A line is closed only when it already has more than 20 characters and the next value
        // would carry it past 70: 40 and 35 break, while a value of 90 behind one of 15 stays on
        // the same line. No value is ever split. The ", &" left at the end continues the statement
        // on the next line.
        if (lines.back().size() > 20 && lines.back().size() + value.size() > 70) {
            lines.back() += ", &";
            lines.emplace_back();
        }
        lines.back() += (lines.back().empty() ? "" : ",") + value;
    }
    return lines;
}

// "$NUMBER OF SI$,SI": the record and the screen that shows it.
std::pair<std::string, std::string> parts_of_link(const std::string& link)
{
    // The last comma divides, so commas inside the record's part stay with it. Without a comma the
    // whole link is the record, since substr(0, npos) takes everything.
    const size_t comma = link.rfind(',');
    std::string record = link.substr(0, comma), screen = comma == link.npos ? "" : trimmed(link.substr(comma + 1));
    if (screen.empty()) {
        // With no screen named, what follows the last " OF " serves as one. In "$NUMBER OF SI$"
        // the " OF " is at 7 and the size is 14, so 14 - 7 - 4 - 1 = 2 characters are taken from
        // 11: "SI". Without an " OF " the screen stays empty.
        const size_t of = capitals(record).rfind(" OF ");
        if (of != record.npos) screen = record.substr(of + 4, record.size() - of - 4 - (record.back() == '$'));
    }
    return {record, screen};
}

// Operators outside quoted texts.
size_t find_operator(const std::string& text, std::string_view sign, size_t from = 0)
{
    // The scan begins at 0 even when "from" is further on, because a quote opened before "from"
    // would otherwise be taken for the start of a text instead of its end.
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '"' || text[i] == '$') {
            // The length covers both marks, so i lands on the closing one and the loop steps past
            // it. A mark without a partner ends the search with npos: nothing behind it can be
            // told from quoted text.
            const size_t length = match_pair(std::string_view(text).substr(i));
            if (!length) break;
            i += length - 1;
        } else if (i >= from && text.compare(i, sign.size(), sign) == 0) {
            return i;
        }
    }
    return text.npos;
}

// Finds a name as a whole word in either case. "TOTAL" is not in "TOTAL_A", but it is in "SUBTOTAL
// + TOTAL", where the first hit fails on the letter before it and the search goes on one character
// later.
bool is_name_in(const std::string& text, const std::string& name)
{
    const std::string large = capitals(text), wanted = capitals(name);
    const auto is_letter = [](char c) { return std::isalnum(uchar(c)) || c == '_'; };
    for (size_t at = large.find(wanted); at != large.npos; at = large.find(wanted, at + 1))
        if ((!at || !is_letter(large[at - 1])) &&
            (at + wanted.size() == large.size() || !is_letter(large[at + wanted.size()])))
            return true;
    return false;
}

}  // namespace

std::string quoted(std::string text)
{
    // The new quote goes in front of the old one, so both have to be skipped; a step of 1 would
    // find the old quote again and never end. The text a"b becomes "a""b".
    for (size_t at = 0; (at = text.find('"', at)) != text.npos; at += 2) text.insert(at, 1, '"');
    return "\"" + text + "\"";
}

// "if a AND b OR c &": what stands in front of the first operator of the other kind belongs together.
std::vector<std::string> condition_lines(std::string condition)
{
    // The text has to begin with "if " and end with "&", because the brackets are placed at offset
    // 3 and before the last character. The later of the two first operators is where the kind
    // changes, and the split is made there.
    const size_t both = find_operator(condition, " AND "), either = find_operator(condition, " OR ");
    if (both != condition.npos && either != condition.npos) {
        const size_t second = std::max(both, either), length = second == both ? 5 : 4;
        // The brackets go in from the back to the front, so the offsets still to be used don't
        // move. "if a AND b OR c &" has its AND at 4 and its OR at 10, and becomes "if (a AND b)
        // OR (c )&".
        condition.insert(condition.size() - 1, ")");
        condition.insert(second + length, "(");
        condition.insert(second, ")");
        condition.insert(3, "(");
    }
    std::vector<std::string> lines;
    while (true) {
        const size_t next_and = find_operator(condition, " AND "), next_or = find_operator(condition, " OR ");
        // npos is the largest size_t, so the minimum is the operator that exists when there is
        // just one, and npos when there is none. The example above leaves here as "if (a AND &", "
        // b) OR &" and "  (c )&".
        const size_t next = std::min(next_and, next_or);
        const std::string indent = lines.empty() ? "" : "  ";
        if (next == condition.npos) {
            lines.push_back(indent + condition);
            return lines;
        }
        const size_t length = next == next_and ? 5 : 4;
        lines.push_back(indent + condition.substr(0, next + length) + "&");
        condition.erase(0, next + length);
    }
}

// ---- Detail lines

bool Generator::is_line_column(size_t line) const
{
    // A copy, so the report's own text stays as it is whatever fix_multi does with its argument.
    std::string text = report_.at(rgp_body_translation, line);
    return fix_multi(text, false);
}

void Generator::hot_spot(const std::string& data, const std::string& variable, const std::string& old)
{
    const auto [record, screen] = parts_of_link(data);
    // Without "old" the address is looked up when the line is printed. With it, the address comes
    // from the text that a statement of remember_values() filled while the earlier record was
    // still at hand; by the time a subtotal prints, a new lookup would find the current one.
    const std::string address = old.empty() ? "find_dma(" + record + ")" : "doubleint(old(" + old + "))";
    // A "*" as screen leaves the choice to the running report, which asks screen_of() with the
    // address; any other screen is written as a fixed text.
    const std::string opens = screen == "*" ? "screen_of(" + address + ")" : quoted(screen);
    code(many_databases_ ? "get_hotspot_ex(" + variable + "," + address + "," + opens + ",_DATABASE_ID,0,0)"
                         : "get_hotspot(" + variable + "," + address + "," + opens + ")");
}

// Quantities are texts, which "+" would join.
void Generator::add_to_total(const std::string& total, const std::string& value, bool is_text)
{
    code(total + " = " + total + " + " + (is_text ? "double(" + value + ")" : value));
}

// Braces that people typed are signs on paper, unless the column brings codes of its own.
static std::string text_for_paper(const std::string& value)
{
    // Example: $NAME OF CU$ becomes as_signs($NAME OF CU$), while a value without "$", or with
    // "{{" in it, is passed on unchanged.
    return value.find('$') == value.npos || value.find("{{") != value.npos ? value : "as_signs(" + value + ")";
}

// Whether a statement goes on from what DATA was for the record before, as a running balance does.
static bool reads_data(const std::string& text)
{
    // In "DATA = DATA + 1" the first DATA is followed by "=" and is being set, the second is read,
    // so the answer is true. In "IF DATA = 0 ..." the "=" compares, which the IF, AND or OR before
    // it shows. "IF X = 1 DATA = 5" only sets DATA and gives false.
    const std::string large = capitals(text);
    for (size_t at = find_operator(large, "DATA"); at != large.npos; at = find_operator(large, "DATA", at + 1)) {
        const std::string before = trimmed(large.substr(0, at)), behind = trimmed(large.substr(at + 4));
        const bool is_compared = before.ends_with("IF") || before.ends_with("AND") || before.ends_with("OR");
        if (is_name_in(large.substr(at, 5), "DATA") && (is_compared || !behind.starts_with('='))) return true;
    }
    return false;
}

// "IF ... DATA = ..." says nothing of the other records: they have no value, not that of the last one that had.
void Generator::begin_empty(const std::string& statement, const std::string& variable, bool is_text)
{
    // A statement that reads DATA keeps the variable untouched, since clearing it would wipe out
    // the balance it goes on from.
    if (!reads_data(statement)) code(variable + (is_text ? " = \"\"" : " = 0"));
}

// Writes the assignments for one record in three passes over the same columns: the values, then
// the links, then the sums. print_detail() prints these variables and links, so its code has to
// come after this. With only_lines just the columns that is_line_column() accepts are written.
void Generator::assign_columns(bool only_lines)
{
    for (size_t line = 1; line <= variables_.size(); ++line) {
        const std::string& variable = variables_[line - 1];
        const std::string text = fixed(report_.at(rgp_body_translation, line), sorts_lines_);
        if (variable.empty() || text.empty() || (only_lines && !is_line_column(line))) continue;
        bool has_data = false;
        // The variable takes the place of DATA. Only when with_data() reports through has_data
        // that this happened is the statement itself written; otherwise the text is assigned like
        // a plain expression.
        const std::string statement = is_statement(text) ? with_data(text, variable, &has_data) : "";
        // The name alone tells texts from numbers: str_var(...) holds a text. The pass over the
        // totals goes by the same prefix to decide about double().
        const bool is_text = variable.starts_with("str_var(");
        if (has_data) begin_empty(text, variable, is_text);
        code(has_data ? statement : variable + " = " + (is_text ? text_for_paper(text) : text));
    }
    size_t number = 0;
    for (size_t line = 1; line <= variables_.size(); ++line) {
        if (!report_.is_yes(rgp_body_hot_spot, line) || number_in(report_.at(rgp_body_column, line)) < 1) continue;
        // Counted before the test on only_lines, so that a hot spot keeps its number when its
        // column is left out. print_detail() counts in the same way, and both must agree, or a
        // link would open another column's record.
        ++number;
        const std::string data = fixed(report_.at(rgp_body_hotspot_data, line), sorts_lines_);
        if (!data.empty() && (!only_lines || is_line_column(line)))
            hot_spot(data, "hot_var(" + std::to_string(number) + ")");
    }
    // The sums come last because they add the variables, which must hold this record's values by
    // then. Columns that only_lines leaves out are not added here.
    for (size_t line = 1; line <= variables_.size(); ++line) {
        const std::string& total = report_.at(rgp_body_total_names, line);
        if (!total.empty() && !variables_[line - 1].empty() && (!only_lines || is_line_column(line)))
            add_to_total(total, variables_[line - 1], variables_[line - 1].starts_with("str_var("));
    }
}

// Makes the statement that prints one line of the body, from the mask pieces in layout_ and the
// variables that assign_columns() filled. If a column wraps, the text is first cut to its width,
// and a loop behind the line prints what is left over until all such columns are used up.
void Generator::print_detail(bool only_lines)
{
    struct Column {
        size_t line;
        // 0 means that the column doesn't wrap.
        u32 wraps = 0;  // at this width
        std::string variable, hot;
    };
    std::vector<Column> columns;
    std::string mask;
    size_t hot_spots = 0;
    for (size_t line = 1; line <= layout_.pieces.size(); ++line) {
        const bool is_hot = report_.is_yes(rgp_body_hot_spot, line) && number_in(report_.at(rgp_body_column, line)) > 0;
        hot_spots += is_hot;
        // A piece without a variable still goes into the mask, as fixed text, but makes no Column
        // because it brings no value. The order of the columns is therefore the order in which the
        // mask asks for values.
        if (layout_.pieces[line - 1].empty() || (only_lines && !is_line_column(line))) continue;
        mask += layout_.pieces[line - 1];
        if (variables_[line - 1].empty()) continue;
        Column column{line, 0, variables_[line - 1], is_hot ? "hot_var(" + std::to_string(hot_spots) + ")" : ""};
        const auto fields = fields_of(report_.at(rgp_body_mask, line));
        // Only the first field of the mask decides, and only while wraps_ is on: its kind has to
        // be '/', and its width is where lines are broken.
        if (wraps_ && !fields.empty() && fields[0].kind == '/') column.wraps = u32(fields[0].width());
        columns.push_back(column);
    }
    if (mask.empty()) return;
    // Brackets count columns from 0 and title_col from 1, so 5 gives "[4]"; for 1 no position is
    // needed.
    const std::string where = layout_.title_col > 1 ? "[" + std::to_string(layout_.title_col - 1) + "]" : "";
    // The number comes from where the element lies in the vector, so this works only on references
    // into columns, not on copies, and only once the vector has stopped growing.
    const auto number = [&columns](const Column& c) { return std::to_string(&c - columns.data() + 1); };
    const auto broken = [&](const Column& c) {
        const std::string lb = "lb" + number(c);
        // The text is cut into str2, the piece that gets printed, and str1 is named last again to
        // take the rest. Each further call therefore goes on where the one before stopped.
        return "linebreakxc(device," + lb + "_str1," + std::to_string(c.wraps) + "," + lb + "_str2," + lb + "_str1)";
    };
    const bool any_wraps = std::any_of(columns.begin(), columns.end(), [](const Column& c) { return c.wraps != 0; });
    for (const Column& c : columns) {
        if (!c.wraps) continue;
        const std::string lb = "lb" + number(c);
        // The room depends on the width: 30 gives lb1_str1[600] for the whole text and
        // lb1_str2[60] for one piece. The first piece is cut right away, because the main line
        // prints it.
        lines({"string " + lb + "_str1[" + std::to_string(20 * c.wraps) + "]," + lb + "_str2[" +
                   std::to_string(2 * c.wraps) + "]",
               lb + "_str1 = " + c.variable, broken(c)});
    }
    // The same code is made for print_data and print_multi_data, so the numbers come in two sets,
    // 23 to 25 and 29 to 31; only the 26 at the end of the loop is shared.
    if (any_wraps) freeform(only_lines ? 29 : 23);
    std::vector<std::string> values;
    for (const Column& c : columns) {
        // The link goes in front of the value it belongs to, in the same order as add_item() uses
        // for subtotals.
        if (!c.hot.empty()) values.push_back(c.hot);
        values.push_back(c.wraps ? "lb" + number(c) + "_str2" : c.variable);
    }
    // The ", &" may stand only where values follow, since it makes the next line part of this
    // statement.
    code("??" + where + quoted(mask) + (values.empty() ? "" : ", &"));
    if (!values.empty()) lines(value_lines(values));
    if (!any_wraps) return;
    // The rest of long texts, under their columns.
    freeform(only_lines ? 30 : 24);
    // "#" means "not equal" in the generated program, so this runs until the break below.
    code("while 1 # 0");
    std::string rest;
    values.clear();
    bool is_first = true;
    for (const Column& c : columns) {
        if (!c.wraps) continue;
        // The results of all cuts are joined in lb_test, which the first column sets afresh in
        // each round. It is empty only when no column has anything left, so a long column goes on
        // beside one that is already finished, and the break comes before an empty line is
        // printed.
        code(std::string(is_first ? "lb_test = " : "lb_test = lb_test + ") + broken(c));
        is_first = false;
        const std::string& piece = report_.at(rgp_body_mask, c.line);
        // The mask of the main line can't be used again, because the columns that don't wrap are
        // missing here. Each piece gets its own position code instead, so it stands under its
        // column.
        rest += position_code(justification(report_, rgp_data_justification, c.line),
                              number_in(report_.at(rgp_body_column, c.line)), piece) +
                item_mask(piece, false, layout_.max_width);
        // Only the texts are repeated here, without their hot_var().
        values.push_back("lb" + number(c) + "_str2");
    }
    code("if lb_test = \"\" break");
    freeform(only_lines ? 31 : 25);
    code("??" + where + quoted(rest) + ", &");
    lines(value_lines(values));
    freeform(26);
    code("endwhile");
}

// What OLD() asks for is kept when a record is done.
void Generator::remember_values()
{
    // Fills two lists from the subtotals: statements that print_data() writes for each record, and
    // the links that add_item() later looks up by subtotal and line.
    remembered_.clear();
    remembered_links_.clear();
    const auto add = [this](const std::string& statement) {
        // Several subtotals may ask for the same OLD(); it is enough to store the value once.
        if (std::find(remembered_.begin(), remembered_.end(), statement) == remembered_.end())
            remembered_.push_back(statement);
    };
    const auto collect = [&](const std::string& text) {
        const std::string large = capitals(text);
        for (size_t at = large.find("OLD("); at != large.npos; at = large.find("OLD(", at + 1)) {
            // Skips longer names that merely end in OLD, such as THRESHOLD(.
            if (at && (std::isalnum(uchar(large[at - 1])) || large[at - 1] == '_')) continue;
            // The match starts at the bracket, 3 behind the O. For "OLD(X)" its length is 3, so 5
            // characters, "OLD(X", are copied, and with ",0)" they become "OLD(X,0)". The search
            // then goes on one character later and so also finds an OLD( inside another.
            const size_t length = match_pair(std::string_view(text).substr(at + 3));
            if (length) add(text.substr(at, length + 2) + ",0)");
        }
    };
    for (size_t n = 0; n < report_.subtotals.size(); ++n) {
        const Lines& subtotal = report_.subtotals[n];
        for (const u16 prompt : {rgp_sub_break_translation, rgp_sub_target_translation, rgp_sub_data_translation})
            for (size_t line = 1; line <= subtotal.count(prompt); ++line) collect(subtotal.at(prompt, line));
        for (size_t line = 1; line <= subtotal.count(rgp_sub_data_translation); ++line) {
            if (!subtotal.is_yes(rgp_sub_hot_spot, line) || !holds(subtotal.at(rgp_sub_data_translation, line), "OLD("))
                continue;
            // n counts from 0 here and the line from 1; add_item() has to search with the same
            // pair. The place in this list, counted from 1, is the number of the ofd_str() that
            // keeps the address.
            remembered_links_.emplace_back(n, line);
            const std::string kept = "ofd_str(" + std::to_string(remembered_links_.size()) + ")";
            // Two statements in one: the address of the current record goes into ofd_str(n), and
            // old(...,0) stores that. A link on an OLD() value can then open the record the value
            // came from.
            add(kept + " = find_dma(" + parts_of_link(subtotal.at(rgp_sub_hotspot_data, line)).first + "): old(" +
                kept + ",0)");
        }
    }
}

bool Generator::has_details() const
{
    // An empty answer counts as yes, so details are left out only by something typed that begins
    // with neither "D" nor "Y".
    const std::string& detail = report_.at(rgp_print_detail);
    return detail.empty() || begins(detail, "D") || begins(detail, "Y");
}

void Generator::print_data()
{
    lines({"", "print_data:"});
    freeform(21);
    // export_data() writes the rest of the routine itself, including its "return". Nothing is
    // remembered here, as exports have no subtotals that could ask for it.
    if (exports_) return export_data();
    assign_columns(false);
    // Behind the columns, so that a column which asks for OLD() still gets the earlier record's
    // value before the new one replaces it.
    for (const std::string& statement : remembered_) code(fixed(statement, sorts_lines_));
    freeform(22);
    if (has_details()) print_detail(false);
    if (report_.is_yes(rgp_doublespace) && has_details()) code("linefeed(1)");
    freeform(27);
    lines({"data_selected = 1", "return"});
    if (prints_lines_) print_lines();
}

// The shorter sister of print_data: only the columns that is_line_column() accepts are assigned
// and printed, and neither the remembered values nor data_selected are touched.
void Generator::print_lines()
{
    lines({"", "print_multi_data:"});
    freeform(28);
    assign_columns(true);
    if (has_details()) print_detail(true);
    freeform(32);
    if (report_.is_yes(rgp_doublespace) && has_details()) code("linefeed(1)");
    code("return");
}

// ---- Data for other programs

// Who reads fixed columns counts characters. A text too long is cut, with a blank behind it; of a number no part is right.
void Generator::stay_in_column(const std::string& value, i32 column, bool is_number)
{
    // The next column is the nearest one to the right, wherever it stands in the list. If there is
    // none, the value may be of any length.
    i32 next = 0;
    for (size_t line = 1; line <= report_.count(rgp_body_column); ++line)
        if (const i32 other = number_in(report_.at(rgp_body_column, line)); other > column && (!next || other < next))
            next = other;
    if (!next) return;
    // With columns at 1 and 11 the width is 10. A longer text becomes value[1,9], leaving the
    // tenth place blank; a longer number becomes ten asterisks. Exactly 10 characters still pass.
    // With a width of 1 no room remains beside the blank, so the text is emptied.
    const i32 width = next - column;
    const std::string shorter = is_number   ? quoted(std::string(size_t(width), '*'))
                                : width > 1 ? value + "[1," + std::to_string(width - 1) + "]"
                                            : quoted("");
    code("if len(" + value + ") > " + std::to_string(width) + " " + value + " = " + shorter);
}

void Generator::export_data()
{
    // 'C' and 'Q' make lists with delimiters, where columns serve only to leave out lines below 1.
    // The other types put each value at its column.
    const bool is_list = export_type_ == 'C' || export_type_ == 'Q';
    const auto delimiter = [this](u16 prompt, const char* usual) {
        const std::string& text = report_.at(prompt);
        if (text.empty()) return quoted(usual);
        // One character stands for itself, so "9" is the digit; two or more are read as a
        // character's number, so "09" is a tab. Either way the delimiter is one character long,
        // and the cut behind the loop of joined values relies on that.
        return quoted(text.size() < 2 ? text : std::string(1, char(number_in(text))));
    };
    const std::string fields = delimiter(rgp_field_delimiter, ","), parts = delimiter(rgp_subfield_delimiter, " ");
    // Where joining stops: 1000 is the declared size of exp2_str, and fixed columns end sooner.
    const std::string ends = is_list ? "1000" : "250";
    code("string exp1_str[250],exp2_str[1000],exp3_str[250]");
    bool is_first = true;
    // This mark is printed before each value, before each delimiter behind a value, and once more
    // after the last, so two values come out as "a","b".
    const std::string quote = export_type_ == 'Q' ? "??str(chr(34));" : "";
    // The larger of both counts, because a line may have only a mask, which is fixed text, or only
    // a value.
    for (size_t line = 1; line <= std::max(report_.count(rgp_body_translation), report_.count(rgp_body_mask)); ++line) {
        const i32 column = number_in(report_.at(rgp_body_column, line));
        std::string value = report_.at(rgp_body_translation, line);
        std::string mask = report_.at(rgp_body_mask, line);
        if (column < 1 || (value.empty() && mask.empty())) continue;
        // A text of a width keeps its whole length where no columns stand.
        const bool is_padded = is_list && mask.size() > 2 && mask.front() == '`' && mask.back() == '`' &&
                               mask.find_first_not_of("` ") == mask.npos;
        if (is_padded) mask = "~";
        const std::string where = is_list ? "" : "[" + std::to_string(column - 1) + "]";
        if (!is_first && is_list) {
            if (!quote.empty()) code(quote);
            code("??" + fields + ";");
        }
        if (!quote.empty()) code(quote);
        // Set before the branch for fixed text leaves the loop early, so that a fixed text is also
        // followed by a delimiter, and its quote gets closed.
        is_first = false;
        if (value.empty()) {
            code("??" + where + quoted(mask) + ";");
            continue;
        }
        // A value with an end test is made of several parts: MULT1 counts through them and the
        // first test breaks the loop. The test is taken from the text before fixed() changes it.
        // With sorts_lines_ on, no such loop is made.
        const std::string ended =
            end_tests(value).empty() || sorts_lines_ ? "" : "if " + end_tests(value)[0] + " break";
        value = fixed(value, sorts_lines_);
        if (!ended.empty()) lines({"exp2_str = \"\"", "for MULT1 = 1 to 32000", ended});
        bool has_data = false;
        const std::string statement = is_statement(value) ? with_data(value, "exp3_str", &has_data) : "";
        // Like the columns in assign_columns(), but the variable is always exp3_str and therefore
        // always a text.
        if (has_data) {
            begin_empty(value, "exp3_str", true);
            code(statement);
            value = "exp3_str";
        }
        // The value is formatted through its mask, or "~" when it has none, then trimmed, so that
        // padding from the mask doesn't reach the other program.
        lines({"using(sizeof(exp1_str)-1," + quoted(mask.empty() ? "~" : mask) + ",exp1_str,str(" + value + "),0L)",
               "exp1_str = ltrim(rtrim(exp1_str))"});
        // Each part is followed by the delimiter, so one is left over at the end: [1,-2] turns "a
        // b " into "a b". MULT1 goes back to 1 so that what follows doesn't start from where the
        // loop stopped.
        if (!ended.empty())
            lines({"exp2_str = exp2_str + exp1_str + " + parts, "if len(exp2_str) >= " + ends + " break", "next",
                   "exp2_str = exp2_str[1,-2]", "MULT1 = 1"});
        std::string result = ended.empty() ? "exp1_str" : "exp2_str";
        if (!is_list)
            stay_in_column(result, column, !mask.empty() && !fields_of(mask).empty() && fields_of(mask)[0].kind == '#');
        // This has to come after the cut for fixed columns and just before printing: quotes inside
        // a value are doubled for 'Q', while 'C' hands the value to parted_value() together with
        // the delimiter.
        if (export_type_ == 'Q') result = "quotes_doubled(" + result + ")";
        if (export_type_ == 'C') result = "parted_value(" + result + "," + fields + ")";
        code("??" + where + result + ";");
    }
    // Closes the last value, and only if there was one; otherwise a lone quote would be printed.
    if (!quote.empty() && !is_first) code(quote);
    freeform(27);
    lines({"linefeed(1)", "data_selected = 1", "return"});
}

// ---- Filters and breaks

std::string Generator::comparison(const std::string& value, const std::string& how, const std::string& target) const
{
    // A "$" as first or second character asks whether the value contains the target. "$" gives
    // "instr(A,B) # 0", and "#$" turns it round to "instr(A,B) == 0".
    const bool holds_text = how.starts_with("$") || (how.size() > 1 && how[1] == '$');
    if (holds_text && !target.empty())
        return "instr(" + value + "," + target + ")" + (how[0] == '#' || how[0] == '"' ? " == 0" : " # 0");
    // Without an operator or a target the value is a condition in itself, as with CHANGED(X),
    // which becomes "CHANGED(X) # 0".
    if (how.empty() || target.empty()) return value + " # 0";
    // The generated program writes "==" for "=" and "#" for "<>"; other operators are the same in
    // both.
    return value + " " + (how == "=" ? "==" : how == "<>" ? "#" : how) + " " + target;
}

// Writes the routine that decides on a record. Lines linked by AND or OR form one test, and a line
// with nothing behind it ends the test. The tests follow one another, and the first that fails
// sets reject_data to 1 and returns, so a record has to pass them all.
void Generator::filter()
{
    if (!has_filters_) return;
    lines({"", "test_filter:"});
    freeform(33);
    std::string condition, joiner;
    const size_t last = report_.count(rgp_filter_translation);
    for (size_t line = 1; line <= last; ++line) {
        if (report_.at(rgp_filter_translation, line).empty()) continue;
        condition += condition.empty() ? "if " : " " + joiner + " ";
        condition += comparison(fixed(report_.at(rgp_filter_translation, line), false),
                                trimmed(report_.at(rgp_filter_operator, line)),
                                fixed(report_.at(rgp_filter_target_translation, line), false));
        // The joiner is typed on the line before the one it joins, so it is kept for the next
        // round. On the last line it is ignored, since nothing follows.
        joiner = capitals(trimmed(report_.at(rgp_filter_and_or, line)));
        if (!joiner.empty() && line < last) continue;
        // The " &" is needed twice: condition_lines() puts a bracket in front of the final
        // character, and the sign joins the test to the line with its results.
        lines(condition_lines(condition + " &"));
        code("  reject_data = 2 else reject_data = 1: return");
        condition.clear();
    }
    freeform(34);
    code("return");
}

// When the groups and subtotals break; every CHANGED() is asked once a record, also behind a condition that holds
// already.
struct Break {
    // "condition" is the test, beginning with "if ". "others" is a row of statements such as "
    // CHANGED(X):" that run when the test holds.
    std::string condition, others;
    // Whether the condition contains an AND or an OR. With both in it, a further OR could no
    // longer be added without changing what belongs together.
    bool has_and = false, has_or = false;

    void add(const std::string& joiner, const std::string& comparison, std::initializer_list<std::string> values)
    {
        condition += condition.empty() ? "if " : " " + joiner + " ";
        condition += comparison;
        has_and |= joiner == "AND";
        // What stands behind an OR may go unasked once the part before it holds. CHANGED() has to
        // be asked all the same, or it would compare with an older record next time, so it is
        // repeated in "others".
        if (joiner != "OR") return;
        has_or = true;
        for (const std::string& text : values)
            if (holds(text, "CHANGED(")) others += "  " + text + ":";
    }
};

// Adds the break lines of one subtotal to a condition. The joiner passed in links its first line
// to what is there already; after that, each line's own AND or OR links the next one. An empty one
// means AND here, whereas in filter() it ends the test.
void Generator::add_conditions(Break& breaking, const Lines& subtotal, std::string joiner) const
{
    for (size_t line = 1; line <= subtotal.count(rgp_sub_break_translation); ++line) {
        const std::string value = fixed(subtotal.at(rgp_sub_break_translation, line), sorts_lines_);
        const std::string target = fixed(subtotal.at(rgp_sub_target_translation, line), sorts_lines_);
        if (value.empty()) continue;
        breaking.add(joiner, comparison(value, trimmed(subtotal.at(rgp_sub_operator, line)), target), {value, target});
        joiner = capitals(trimmed(subtotal.at(rgp_sub_and_or, line)));
        if (joiner.empty()) joiner = "AND";
    }
}

// Whether a subtotal adds up or prints what another one hands on.
static bool takes_from(const Lines& taker, const Lines& giver)
{
    // Example: a giver that totals into T1 and a taker whose data is "T1 / 2" give true. Names are
    // compared as whole words, and empty ones are skipped.
    for (size_t given = 1; given <= giver.count(rgp_sub_total_names); ++given)
        for (size_t line = 1; line <= taker.count(rgp_sub_data_translation); ++line)
            if (const std::string name = trimmed(giver.at(rgp_sub_total_names, given));
                !name.empty() && is_name_in(taker.at(rgp_sub_data_translation, line), name))
                return true;
    return false;
}

// The subtotals that are tested here, each behind all that it takes from.
std::vector<size_t> Generator::order_of_tests(bool headings) const
{
    const std::vector<Lines>& all = report_.subtotals;
    std::vector<size_t> order;
    // Subtotals are numbered from 1 here, hence one element more; the lists themselves count from
    // 0.
    std::vector<bool> is_seen(all.size() + 1);
    const std::function<void(size_t)> put = [&](size_t n) {
        const bool is_tested = !has_role(n, role_footer | role_finish) && has_role(n, role_heading) == headings;
        if (!is_tested || is_seen[n]) return;
        // Marked before going deeper, so that subtotals that take from themselves or from each
        // other don't call put() forever.
        is_seen[n] = true;
        // What a subtotal takes from goes first: if 1 takes from 2, the order is 2, 1. The sums of
        // the smaller group are then added before the larger one prints them. Headings keep the
        // order of their numbers.
        for (size_t giver = 1; !headings && giver <= all.size(); ++giver)
            if (takes_from(all[n - 1], all[giver - 1])) put(giver);
        order.push_back(n);
    };
    for (size_t n = 1; n <= all.size(); ++n) put(n);
    return order;
}

// A group ends with the larger one that it belongs to, and before it: else its sum would be missing there, and be in
// the next one.
void Generator::end_with_larger(Break& breaking, std::span<const size_t> group_and_later) const
{
    const std::vector<Lines>& all = report_.subtotals;
    // The list grows on the way, so the chain is followed: if 2 takes from 1 and 3 takes from 2,
    // then 1 ends with 3 as well. One pass is enough because order_of_tests() puts takers behind
    // their givers.
    std::vector<size_t> givers = {group_and_later[0]};
    for (const size_t later : group_and_later.subspan(1)) {
        const Lines& taker = all[later - 1];
        if (std::none_of(givers.begin(), givers.end(), [&](size_t n) { return takes_from(taker, all[n - 1]); }))
            continue;
        // Entered before its conditions are looked at, so that a taker whose conditions can't be
        // added still passes the chain on.
        givers.push_back(later);
        Break larger;
        // Built apart first, to see whether it has an AND. One that has can't be added behind an
        // OR. A group with only ANDs can still take an OR, since condition_lines() then brackets
        // "a AND b" and what follows separately.
        add_conditions(larger, taker, "");
        // AND and OR have no brackets: what mixes them already stays as it was written.
        if (!larger.has_and && !(breaking.has_and && breaking.has_or)) add_conditions(breaking, taker, "OR");
    }
}

// Each customer has his own groups of items, also when he bought what the one before him did.
void Generator::end_with_sorted_above(Break& breaking) const
{
    const auto plain = [](const std::string& text) {  // blanks behind commas are typed in one place, and not in another
        std::string all = capitals(text);
        std::erase(all, ' ');
        return all;
    };
    const auto asks = [](const std::string& condition, const std::string& value) {
        // A value "$A->B$" also counts as asked when the condition has "$A$".
        const size_t link = value.rfind("->");  // CHANGED(ITEM OF SI) sorts by the item's number
        return holds(condition, value) || (link != value.npos && holds(condition, value.substr(0, link) + "$"));
    };
    // Only breaks that ask CHANGED() follow the sorting, and those with an AND are left as they
    // were written.
    if (breaking.has_and || !holds(breaking.condition, "CHANGED(")) return;
    std::vector<std::string> sorted_by;
    std::string asked = plain(breaking.condition);
    // Becomes the place of the lowest sort value that the condition asks for. Only the values
    // above it have to be added; those below change within a group.
    size_t last = 0;
    for (size_t line = 1; line <= report_.count(rgp_segment_translation); ++line) {
        // Empty lines are entered too, so that places in this list stay those of the sort lines.
        sorted_by.push_back(capitals(fixed(report_.at(rgp_segment_translation, line), sorts_lines_)));
        const std::string value = plain(sorted_by.back());
        if (value.empty() || !asks(asked, value)) continue;
        last = sorted_by.size();
        // who sorts by months, and by days further down, asks for no day with them
        for (size_t at; (at = asked.find(value)) != asked.npos;) asked.erase(at, value.size());
    }
    // If the condition asks for no sort value, last is 0, the list is emptied and nothing is
    // added.
    sorted_by.resize(last);
    // Sorted by customer and then item, "changed(item) # 0" becomes "changed(item) # 0 OR
    // changed(customer) # 0". The test looks at the condition as it grows, so a value that sorts
    // twice is added once.
    for (const std::string& value : sorted_by) {
        const std::string change = "changed(" + value + ")";
        if (!value.empty() && !asks(plain(breaking.condition), plain(value)))
            breaking.add("OR", comparison(change, "", ""), {change});
    }
}

// Writes one test for each subtotal that has break conditions, in the order of order_of_tests();
// one without any gets no test. The calls run in that order too, which is what brings a group's
// sum to the larger one in time.
void Generator::subtotal_tests(const char* label, bool headings)
{
    const std::vector<size_t> order = order_of_tests(headings);
    for (size_t at = 0; at < order.size(); ++at) {
        Break breaking;
        add_conditions(breaking, report_.subtotals[order[at] - 1], "");
        if (breaking.condition.empty()) continue;
        // The rest of the order, beginning with this subtotal, is exactly what can take from it.
        if (!headings) end_with_larger(breaking, std::span(order).subspan(at));
        end_with_sorted_above(breaking);
        lines(condition_lines(breaking.condition + " &"));
        // Three parts make one statement: the test, the CHANGED() calls that have to be made
        // anyway, and the call of the subtotal.
        lines({breaking.others + " &", label + std::to_string(order[at])});
    }
}

void Generator::breaks()
{
    if (exports_) return;
    if (has_headings_) {
        lines({"", "test_gheadings:"});
        freeform(35);
        subtotal_tests("  call print_ghead", true);
        freeform(36);
        code("return");
    }
    if (!roles_.empty()) {
        lines({"", "test_subtots:"});
        freeform(37);
        subtotal_tests("  call print_subtot", false);
        freeform(38);
        code("return");
    }
    // Unlike test_gheadings, the routine that follows calls all headings, without asking whether
    // anything changed.
    if (!has_headings_) return;
    lines({"", "print_gheadings:"});
    for (size_t n = 1; n <= roles_.size(); ++n)
        if (has_role(n, role_heading)) code("call print_ghead" + std::to_string(n));
    code("return");
}

// ---- Subtotals

size_t Generator::last_with(u32 role) const
{
    // Gives 0 when no subtotal has the role; as numbers start at 1, label_of() then matches none.
    size_t n = roles_.size();
    while (n && !has_role(n, role)) --n;
    return n;
}

std::string Generator::label_of(size_t number) const
{
    // Only the last subtotal of a role gets its plain label; earlier ones keep a numbered label
    // and are called from the last. One that is last in both roles is named "footer".
    if (number == last_with(role_footer)) return "footer";
    if (number == last_with(role_finish)) return "finish";
    return (has_role(number, role_heading) ? "print_ghead" : "print_subtot") + std::to_string(number);
}

void Generator::subtotals()
{
    if (exports_) return;
    for (size_t n = 1; n <= report_.subtotals.size(); ++n) subtotal(n);
    const size_t end = last_with(role_finish);
    // When one subtotal is last in both roles, its code stands under "footer", so a "finish" that
    // calls it is written here; otherwise calls of that label would lead nowhere.
    if (end && end == last_with(role_footer)) lines({"", "finish:", "call footer", "return"});
}

static std::pair<i32, i32> place_of(const Lines& items, size_t line)
{
    // The row comes first, so pairs sort by row and then by column.
    return {number_in(items.at(rgp_sub_row, line)), number_in(items.at(rgp_sub_col, line))};
}

static std::vector<size_t> lines_by_place(const Lines& items)
{
    const size_t last = std::max({items.count(rgp_sub_mask), items.count(rgp_sub_data_translation),
                                  items.count(rgp_sub_row), items.count(rgp_sub_col)});
    std::vector<size_t> order(last);
    std::iota(order.begin(), order.end(), size_t(1));
    // Stable, so that items typed at the same place keep their order, and so do the statements
    // without a row.
    std::ranges::stable_sort(order, {}, [&items](size_t line) { return place_of(items, line); });
    return order;
}

void Generator::add_item(SubtotalRow& row, size_t subtotal, size_t line)
{
    const Lines& items = report_.subtotals[subtotal - 1];
    const i32 column = place_of(items, line).second;
    const std::string& text = items.at(rgp_sub_mask, line);
    const char justify = justification(items, rgp_sub_justify, line);
    // A rule is drawn by codes in the mask and brings no value. With column 5 and length 10 it
    // starts at x4, or for 'R' ends at r13, both counted from 0.
    if (const Rule rule = rule_in(text); rule.length) {
        row.mask += rule_codes(rule, justify == 'C'   ? "x" + hundredths(column * 100 - 100, false)
                                     : justify == 'R' ? "r" + std::to_string(column + i32(rule.length) - 2)
                                                      : "x" + std::to_string(column - 1));
        return;
    }
    const bool is_hot = items.is_yes(rgp_sub_hot_spot, line);
    row.mask += position_code(justify, column, text) + subtotal_mask(report_, items, line, is_hot, layout_);
    const std::string data = fixed(items.at(rgp_sub_data_translation, line), sorts_lines_);
    if (data.empty()) return;
    if (is_hot) {
        // The count lives in the row's record but is not cleared between rows, so the numbers run
        // on through the subtotal. hot_spot() writes its call at once, ahead of the line that
        // prints the variable.
        const std::string variable = "hot_var(" + std::to_string(++row.hot_spots) + ")";
        // The list counts subtotals from 0. A link found there uses the address kept in its
        // ofd_str(); any other is looked up when printed.
        const auto kept = std::ranges::find(remembered_links_, std::pair(subtotal - 1, line));
        hot_spot(items.at(rgp_sub_hotspot_data, line), variable,
                 kept == remembered_links_.end()
                     ? ""
                     : "ofd_str(" + std::to_string(kept - remembered_links_.begin() + 1) + ")");
        row.values.push_back(variable);
    }
    row.values.push_back(data);
    // "values" is cleared after each row, while "printed" is kept for the whole subtotal, which
    // needs it to decide which totals begin anew.
    row.printed.push_back(data);
}

// Writes the routine of one subtotal: calls of earlier ones in its role, additions to totals,
// printing row by row, and last the totals that go back to 0. The additions have to come before
// that, as they may read a total that is cleared there.
void Generator::subtotal(size_t number)
{
    Lines& items = report_.subtotals[number - 1];
    const u32 controls = roles_[number - 1];
    const bool is_finish = controls & role_finish;
    const std::string label = label_of(number);
    lines({"", label + ":"});
    freeform(label == "footer"   ? 39
             : label == "finish" ? 40
                                 : int(number) + (has_role(number, role_heading) ? 100 : 200));
    // Several may stand at the foot or at the end: the last one prints those before it.
    for (const auto& [role, name] : {std::pair(role_footer, "footer"), {role_finish, "finish"}})
        for (size_t before = 1; before < number && label == name; ++before)
            if (has_role(before, role)) code("call " + label_of(before));
    for (size_t line = 1; line <= items.count(rgp_sub_total_names); ++line)
        if (!items.at(rgp_sub_total_names, line).empty() && !items.at(rgp_sub_data_translation, line).empty()) {
            const std::string value = fixed(items.at(rgp_sub_data_translation, line), sorts_lines_);
            add_to_total(items.at(rgp_sub_total_names, line), value, type_of(database_, report_, value).is_text());
        }
    // Where the report prints totals only at its end, the other subtotals still add up, run their
    // statements and clear their totals; they just print nothing.
    const bool prints = !begins(report_.at(rgp_print_detail), "T") || is_finish;
    // If both a line and a page are asked for, the line wins; the same holds behind the subtotal.
    if (prints && controls & (line_before | page_before)) code(controls & line_before ? "linefeed(1)" : "formfeed(1)");

    SubtotalRow made;
    i32 next_row = 1;
    const std::vector<size_t> order = lines_by_place(items);
    for (size_t i = 0; i < order.size(); ++i) {
        const auto [row, column] = place_of(items, order[i]);
        // Items without a row sort first, so their statements run before anything of this subtotal
        // is printed. Values without a row that are no statements are left out.
        if (row < 1) {
            const std::string data = fixed(items.at(rgp_sub_data_translation, order[i]), sorts_lines_);
            if (is_statement(data)) code(data);
            continue;
        }
        if (column > 0) add_item(made, number, order[i]);
        // The row is complete only when the next item stands in another one; until then its items
        // gather in "made".
        if (i + 1 < order.size() && place_of(items, order[i + 1]).first == row) continue;
        if (prints && !made.mask.empty()) {
            // Rows 1 and 4: after the first next_row is 2, so linefeed(2) leaves rows 2 and 3
            // empty. A line that is printed moves on by one itself.
            if (row > next_row) code("linefeed(" + std::to_string(row - next_row) + ")");
            code("??" + quoted(made.mask) + (made.values.empty() ? "" : ", &"));
            if (!made.values.empty()) lines(value_lines(made.values));
            next_row = row + 1;
        }
        made.mask.clear();
        made.values.clear();
    }
    if (prints && controls & (line_after | page_after)) code(controls & line_after ? "linefeed(1)" : "formfeed(1)");

    // What was printed begins anew, or everything.
    for (const std::string& name : total_names(report_)) {
        // "printed" is also filled when nothing goes to paper, so totals are cleared at the same
        // places either way.
        const bool is_printed = std::ranges::any_of(made.printed, [&](auto& text) { return is_name_in(text, name); });
        if (is_printed || controls & clears_totals) code(name + " = 0");
        // emplace() keeps the first subtotal that prints a name and says whether this is it. For
        // names not printed here a true stands in, so the end iterator is never looked into.
        const auto [first, is_first] =
            is_printed ? printed_by_.emplace(name, number) : std::pair(printed_by_.end(), true);
        // Only the first clash is reported; later ones would overwrite it.
        if (is_first || !advice.empty()) continue;
        advice = "Subtotals " + std::to_string(first->second) + " and " + std::to_string(number) + " both print " +
                 name +
                 ", which begins anew behind each.\xFE"
                 "In the group's, type another name at \"Total\" beside " +
                 name +
                 ",\xFE"
                 "and print that name in the one that adds up all groups.";
    }
    code("return");
}

// ---- Page header

// Values of a heading pass through texts of their own: a page begins in the middle of a line that is being printed.
std::string Generator::header_value(const std::string& translation, bool is_grouped)
{
    // The result begins with a comma, or is empty, so that callers can put it straight behind the
    // mask.
    if (translation.empty() || begins(translation, "TITLE BAR")) return {};
    const auto next_text = [this] { return "hd_str(" + std::to_string(++header_texts_) + ")"; };
    if (is_statement(translation) || holds(translation, "DATA")) {
        bool has_data = false;
        const std::string text = next_text(), statement = with_data(translation, text, &has_data);
        if (has_data) {
            begin_empty(translation, text, true);
            code(statement);
            return "," + text;
        }
        // The number was taken before it was known whether DATA is in the text; it is given back
        // so that the next value uses it.
        --header_texts_;
    }
    // An item at a place of its own puts its value straight into the print statement. Only rows
    // joined from several items go through the hd_str() texts.
    if (!is_grouped) return "," + translation;
    std::string values;
    size_t depth = 0, from = 0;
    // Splits at commas outside brackets and quotes: "a,mid(b,2)" fills hd_str(1) with a and
    // hd_str(2) with mid(b,2), and gives ",hd_str(1),hd_str(2)". The loop runs one step past the
    // end, where a comma is assumed, so the last value is taken too, even if a bracket was left
    // open.
    for (size_t i = 0; i <= translation.size(); ++i) {
        if (i < translation.size() && (translation[i] == '"' || translation[i] == '$')) {
            // A mark without a partner has length 0; max() makes that 1, so i stays and the mark
            // counts as an ordinary character.
            i += std::max<size_t>(match_pair(std::string_view(translation).substr(i)), 1) - 1;
            continue;
        }
        const char c = i < translation.size() ? translation[i] : ',';
        // depth has no sign, so a closing bracket too many must not take it below 0.
        depth += size_t(c == '(' || c == '[') - size_t((c == ')' || c == ']') && depth);
        if (c != ',' || (depth && i < translation.size())) continue;
        const std::string text = next_text();
        code(text + " = " + text_for_paper(translation.substr(from, i - from)));
        values += "," + text;
        from = i + 1;
    }
    return values;
}

void Generator::header()
{
    if (exports_) return;
    lines({"", "header:"});
    freeform(41);
    const auto& items = layout_.header_items;
    const u32 width = std::max({layout_.max_width, u32(std::max(number_in(report_.at(rgp_page_width)), 0)), 80u});
    // The last column for right-aligned and centred items. With neither a layout width nor a page
    // width the page is 80 wide, and this is 79.
    const i32 right = i32(layout_.max_width ? layout_.max_width : width - 1);
    for (size_t i = 0; i < items.size(); ++i) {
        const std::string row = std::to_string(items[i].row - 1), column = std::to_string(items[i].col - 1);
        std::string mask = report_.at(rgp_header_mask, items[i].line);
        const Rule rule = rule_in(mask);
        // 'A' items have a column of their own and are printed one by one; the others are placed
        // by the width of the page.
        if (items[i].justify == 'A') {
            if (rule.length) {
                code("??[" + row + ",0]" + quoted(rule_codes(rule, "x" + column)));
            } else {
                const std::string value = header_value(report_.at(rgp_header_translation, items[i].line), false);
                code("??[" + row + "," + column + "]" + quoted(with_markup(mask)) + value);
            }
            continue;
        }
        std::string values = header_value(report_.at(rgp_header_translation, items[i].line), true);
        mask = with_markup(mask);
        // Neighbours in the same row with the same alignment are joined into one text with a blank
        // between them, as they would otherwise be centred or aligned on top of each other. This
        // works because only items next to each other in header_items are compared.
        while (i + 1 < items.size() && items[i + 1].row == items[i].row && items[i + 1].justify == items[i].justify) {
            ++i;
            mask += " " + with_markup(report_.at(rgp_header_mask, items[i].line));
            values += header_value(report_.at(rgp_header_translation, items[i].line), true);
        }
        const char justify = items[i].justify;
        if (rule.length) {
            // Half of the space left, in hundredths, hence times 50: with right 79 and a length of
            // 40 it is 38 * 50 = 1900, which is column 19. A text is centred on a point instead:
            // 80 * 50 - 50 = 3950, or 39.5.
            const std::string from = justify == 'C'   ? "x" + hundredths((right - 1 - i32(rule.length)) * 50, false)
                                     : justify == 'R' ? "r" + std::to_string(right - 1)
                                                      : "x0";
            code("??[" + row + ",0]" + quoted(rule_codes(rule, from)));
            continue;
        }
        const std::string where = justify == 'C'   ? "{{cn" + hundredths((right + 1) * 50 - 50, false) + "}}"
                                  : justify == 'R' ? "{{r" + std::to_string(right) + "}}"
                                                   : "";
        code("??[" + row + ",0]" + quoted(where + mask) + values);
    }
    const std::string column = std::to_string(layout_.title_col - 1), indent(layout_.title_col - 1, ' ');
    // Both counters move only for titles that have a text, so an empty one leaves no gap on the
    // page or among the locked titles. The variable's name keeps the place in the list.
    u32 row = layout_.title_row, locked = 1;
    for (size_t k = 0; k < std::size(layout_.titles); ++k) {
        const std::string& title = layout_.titles[k];
        if (title.empty()) continue;
        if (!k) freeform(42);
        const std::string name = "title" + std::to_string(k + 1);
        const size_t size = title.size() + indent.size();
        // The declared size is rounded up to an even number: 41 characters get string[42].
        lines({"string " + name + "[" + std::to_string(size + size % 2) + "]", name + " = " + quoted(indent + title),
               "??[" + std::to_string(row++ - 1) + "," + column + "]" + name,
               "lock_title(" + name + "," + std::to_string(locked++) + ")"});
    }
    const std::string body = std::to_string(layout_.first_body_row - 1);
    // One strip on every second row, starting at the first row of the body.
    if (report_.is_yes(rgp_graybar))
        lines({"_ROW = " + body, "for gb_row = _ROW to _BODYLENGTH step 2",
               "??[gb_row,0]\"{{c=palegray,ht" + std::to_string(width) + ",1}}{{c=}}\"", "next"});
    // Set again behind the strips, so the body starts at its first row whether or not they were
    // drawn.
    code("_ROW = " + body);
    freeform(43);
    code("return");
}

// ---- The screen that asks before the report runs

void Generator::launch_screen()
{
    // Writes the prompts screen: build_screen describes each prompt, preload_pmts fills in
    // defaults that have to be worked out, "screen" is the list of entries, and one scr_pmt
    // routine follows for each prompt.
    const std::string& title = report_.at(rgp_report_name);
    lines({"", "build_screen:", "put_scr_title(" + quoted(title.empty() ? "Report Generator" : title) + ")"});
    const size_t count = report_.count(rgp_launch_patch_row);
    const auto prompt = [](size_t line) {
        // Numbers below 10 get a leading zero: "$prompt 03 of rg_report$".
        return "$prompt " + std::string(line < 10 ? "0" : "") + std::to_string(line) + " of rg_report$";
    };
    bool preloads = false;
    for (size_t line = 1; line <= count; ++line) {
        const std::string& written = report_.at(rgp_launch_default_translation, line);
        std::string shown;
        // A quoted default is shown without its quotes, and a single character or something in "("
        // as it stands. Other defaults are expressions, whose value is known only when the report
        // runs.
        if (written.size() > 1 && written[0] == '"')
            shown = written.substr(1, written.size() - 2);
        else if (written.size() == 1 || written.starts_with("("))
            shown = written;
        else
            preloads = true;
        // The last prompt alone gets a minus sign in front. The arguments go by position, so the
        // order of the fields below must stay, with the default between the prompt's fields and
        // those for help.
        std::string call = std::string("put_scr_pmt(") + (line == count ? "-" : "") + prompt(line);
        for (const u16 field :
             {rgp_launch_patch_row, rgp_launch_patch_col, rgp_launch_patch_width, rgp_launch_patch_depth,
              rgp_launch_patch, rgp_launch_mask_row, rgp_launch_mask_col, rgp_launch_mask_width, rgp_launch_mask_depth,
              rgp_launch_mask, rgp_launch_scroll_width, rgp_launch_patch_display, rgp_launch_mask_display,
              rgp_launch_prompt_action, rgp_launch_chars_allowed})
            call += "," + quoted(report_.at(field, line));
        call += "," + quoted(shown);
        for (const u16 field : {rgp_launch_help_row, rgp_launch_help_col, rgp_launch_help})
            call += "," + quoted(report_.at(field, line));
        code(call + ")");
    }
    if (preloads) code("call preload_pmts");
    // The label is written even when there is nothing to preload, because "screen" names it.
    lines({"return", "", "preload_pmts:"});
    freeform(44);
    if (preloads) {
        // A second call returns here, so defaults don't overwrite what has been entered since.
        code("if prompts_loaded = 1 return");
        for (size_t line = 1; line <= count; ++line) {
            const std::string& value = report_.at(rgp_launch_default_translation, line);
            if (value.size() > 1 && value[0] != '(') code("fdput(0L," + prompt(line) + ",0,str(" + value + "))");
        }
        code("prompts_loaded = 1");
    }
    lines({"return", "", "screen:", "goto build_screen", "goto preload_pmts", "goto run_report"});
    // These entries follow the three fixed ones in the order of the prompts, and each needs its
    // label. That is why the loop below also writes a routine for prompts without a function.
    for (size_t line = 1; line <= count; ++line) code("goto scr_pmt" + std::to_string(line));
    for (size_t line = 1; line <= count; ++line) {
        lines({"", "scr_pmt" + std::to_string(line) + ":"});
        freeform(int(line) + 300);
        if (!report_.at(rgp_launch_prompt_function, line).empty()) code(report_.at(rgp_launch_prompt_function, line));
        code("return");
    }
    code("");
}
