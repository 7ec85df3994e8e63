/*
 * Makes up reports by chance, gives the lines that design and run them, and works out for itself
 * what they have to print. The lines of whole_files() have to be played first, since next() reads
 * the files they write and takes them as the records to choose from. next() draws a list and
 * returns its lines; once those are played, compare() reads the printed file and holds it against
 * wanted_rows(). The choice made last is kept in the members, so each compare() belongs to the
 * latest next().
 */
#include "lists.h"
#include <algorithm>
#include <fstream>
#include <functional>
#include <map>
#include "system.h"

namespace
{

// Leaves out commas and points, so 1,234.50 becomes 123450. That compares and adds up without
// fractions, but only among values with the same decimals. Empty text gives 0.
long long number_in(const std::string& text)  // a field always has the same decimals
{
    std::string digits;
    std::copy_if(text.begin(), text.end(), std::back_inserter(digits), [](char c) { return c != ',' && c != '.'; });
    return std::atoll(digits.c_str());
}

std::string capitals(std::string text)
{
    // The cast is needed because toupper is undefined for a negative char, which letters beyond
    // ASCII may be.
    for (char& c : text) c = char(std::toupper(static_cast<unsigned char>(c)));
    return text;
}

std::string joined(const std::vector<std::vector<std::string>>& rows)
{
    std::string all;
    for (const auto& row : rows) {
        for (const std::string& value : row) all += value + "|";
        all += "\n";
    }
    // Only for the message of a Miss, so a long list is cut.
    return all.substr(0, 3000);
}

}  // namespace

// The order of the fields matters: for sums, choose() groups by the second field and adds up the
// last, which has to be an amount. A file also needs at least three fields, or choose() would draw
// from none.
std::vector<Lists::File> Lists::all_files()
{
    constexpr Kind text = Kind::text, day = Kind::day, amount = Kind::amount;
    return {
        {"SI",
         {{"number", text},
          {"customer", text},
          {"customer name", text},
          {"day", day},
          {"due", day},
          {"amount", amount},
          {"open", amount}},
         {}},
        {"PI", {{"number", text}, {"vendor", text}, {"day", day}, {"due", day}, {"amount", amount}}, {}},
        {"AR", {{"id", text}, {"name of ar->city of name", text}, {"balance", amount}, {"credit limit", amount}}, {}},
        {"INVENTORY", {{"number", text}, {"description(1)", text}, {"cost", amount}, {"price(1)", amount}}, {}}};
}

std::string Lists::of(const File& file, const Field& field)
{
    const std::string name = field.name;
    // A name with "->" already says which file it belongs to; "number" becomes "number of SI".
    return name.find("->") == name.npos ? name + " of " + file.name : name;
}

std::vector<std::string> Lists::design(const std::string& name, const std::vector<std::string>& columns) const
{
    std::vector<std::string> lines = {"key Shift+F1", "keys report designer", "key Enter", "type FI " + name,
                                      "answer Y",     "type NA " + name};
    if (!adds_up_) lines.insert(lines.end(), {"type 28 Y", "type 29 Q"});
    lines.emplace_back("click Columns");
    for (size_t i = 0; i < columns.size(); ++i) {
        const std::string line = std::to_string(i + 1);
        // Columns start 22 places apart: 1, 23, 45.
        lines.push_back("type BC." + line + " " + std::to_string(i * 22 + 1));
        lines.push_back("type BD." + line + " " + columns[i]);
    }
    return lines;
}

// Runs a report that design() has made and has it written to the file that read() opens, the name
// with .csv behind it.
std::vector<std::string> Lists::run(const std::string& name) const
{
    const std::string shown = "expect screen " + name, file = name + ".csv";
    return {"key Ctrl+F10",
            "expect no message",
            "key F9",
            "key Shift+F1",
            "keys run " + name,
            "key Enter",
            shown,
            "key F4",
            "type FN " + file,
            adds_up_ ? "type FM X" : "expect FN " + file,
            "key F10",
            shown,
            "key F9"};
}

// To be called before next(), because design() and run() go by adds_up_, which is false until
// choose() draws it.
std::vector<std::string> Lists::whole_files()
{
    std::vector<std::string> lines;
    const auto add = [&lines](const std::vector<std::string>& more) {
        lines.insert(lines.end(), more.begin(), more.end());
    };
    for (const File& file : files_) {
        std::vector<std::string> columns;
        // All fields in their own order, so that a value's place in a row is also the place of its
        // field.
        for (const Field& field : file.fields) columns.push_back(of(file, field));
        add(design(std::string("ALL") + file.name, columns));
        add({"click Records", std::string("type SF ") + file.name});
        add(run(std::string("ALL") + file.name));
    }
    return lines;
}

// A file that can't be opened gives no rows, just as an empty one does.
std::vector<Lists::Row> Lists::read(const std::string& name) const
{
    std::ifstream in(folder_ + "/" + name + ".csv");
    std::vector<Row> rows;
    for (std::string line; std::getline(in, line);) {
        Row row(1);
        bool is_quoted = false;
        for (const char c : line) {
            // Quotes are dropped, and a comma between them belongs to the value: "1,234.50",X
            // gives 1,234.50 and X.
            if (c == '"')
                is_quoted = !is_quoted;
            else if (c == ',' && !is_quoted)
                row.emplace_back();
            else if (c != '\r')
                row.back() += c;
        }
        // Blank lines are no records.
        if (row.size() > 1 || !row[0].empty()) rows.push_back(row);
    }
    return rows;
}

// What somebody wants to see: some columns of a file, perhaps in an order, with up to three conditions.
void Lists::choose()
{
    file_ = &files_[below(files_.size())];
    const auto& fields = file_->fields;
    std::vector<size_t> all(fields.size());
    for (size_t i = 0; i < all.size(); ++i) all[i] = i;
    // Shuffles the fields and takes the first ones, so none comes twice in the same choice.
    const auto some = [&](size_t count) {
        std::shuffle(all.begin(), all.end(), dice_);
        return std::vector<size_t>(all.begin(), all.begin() + long(count));
    };
    adds_up_ = !below(3);
    descends_ = !adds_up_ && !below(3);
    // Sums need the rows in order of their group, as a subtotal is printed wherever the group
    // changes.
    order_ = adds_up_ ? std::vector<size_t>{1} : some(below(3));
    // Of seven fields, 2 + below(5) shows two to six.
    columns_ = adds_up_ ? std::vector<size_t>{1, fields.size() - 1} : some(2 + below(fields.size() - 2));
    conditions_.clear();
    // A condition that is skipped below isn't replaced, so there may be fewer than drawn.
    for (size_t count = below(4); count && !file_->rows.empty(); --count) {
        Condition wanted{below(fields.size()), "=", "", !below(2)};
        // Taken from a record on file, so that the condition has something to meet.
        wanted.value = file_->rows[below(file_->rows.size())][wanted.field];
        if (wanted.value.empty()) continue;
        // Digits are compared as a number, also with a text.
        const bool is_number = std::isdigit(static_cast<unsigned char>(wanted.value[0])) != 0,
                   is_text = fields[wanted.field].kind == Kind::text;
        constexpr const char* ways[] = {"=", "#", "<", ">", "<=", ">="};
        // For a text that begins with a digit only the first two ways are drawn, "=" and "#".
        wanted.how = ways[below(is_text && is_number ? 2 : 6)];
        // Looks for a piece from the middle: SMITH becomes MIT. More than four characters are
        // needed for three after the first, and a piece with a blank in it is given up.
        if (is_text && wanted.value.size() > 4 && !below(2)) {
            wanted.how = "$";
            wanted.value = wanted.value.substr(1, 3);
            if (wanted.value.find(' ') != std::string::npos) continue;
        }
        conditions_.push_back(wanted);
    }
}

std::vector<std::string> Lists::next()
{
    for (File& file : files_) {
        // Read once and kept for all later lists; without any records there would be nothing to
        // compare.
        if (file.rows.empty()) file.rows = read(std::string("ALL") + file.name);
        if (file.rows.empty()) throw Miss{std::string("records in ") + file.name, "none"};
    }
    choose();
    const std::string name = "LIST" + std::to_string(++number_);
    std::vector<std::string> columns;
    for (const size_t column : columns_) columns.push_back(data(column));
    std::vector<std::string> lines = design(name, columns);
    const auto add = [&lines](std::initializer_list<std::string> more) { lines.insert(lines.end(), more); };
    if (adds_up_)
        add({"type BS.2 SUM",
             "click Subtotals",
             "type TB.1 changed(" + columns[0] + ")",
             "type TR.1 1",
             "type TL.1 1",
             "type TM.1 Sub",
             "type TR.2 1",
             "type TL.2 60",
             "type TD.2 SUM",
             "type TT.2 ALL",
             "type TM.2 ###,###,###^##",
             "click Next",
             "type TC 2",
             "type TR.1 1",
             "type TL.1 1",
             "type TM.1 Whole",
             "type TR.2 1",
             "type TL.2 60",
             "type TD.2 ALL",
             "type TM.2 ###,###,###^##"});
    add({"click Records", std::string("type SF ") + file_->name});
    if (descends_) add({"type SO D"});
    for (size_t i = 0; i < order_.size(); ++i) add({"type SS." + std::to_string(i + 1) + " " + data(order_[i])});
    for (size_t i = 0; i < conditions_.size(); ++i) {
        const Condition& wanted = conditions_[i];
        const std::string line = "." + std::to_string(i + 1) + " ";
        std::string typed = wanted.value;
        // Days and amounts are typed without their separators: 12/05/2026 as 12052026, 1,250.00 as
        // 1250.00. The condition itself keeps the full value for holds().
        if (file_->fields[wanted.field].kind != Kind::text)
            std::erase_if(typed, [](char c) { return c == ',' || c == '/'; });
        add({"type FD" + line + data(wanted.field), "type FO" + line + wanted.how, "type FT" + line + typed});
        if (i + 1 < conditions_.size()) add({"type FJ" + line + (wanted.is_or ? "OR" : "AND")});
    }
    const auto rest = run(name);
    lines.insert(lines.end(), rest.begin(), rest.end());
    return lines;
}

// Turns a value into text that sorts as the value does. The day 12/05/2026 becomes 202612/05, year
// first, and one that is too short becomes empty and comes before the others. Amounts are moved up
// by a large number so that all have 16 digits, also below zero: -1.50 gives 4999999999999850 and
// 1.50 gives 5000000000000150.
std::string Lists::value_for_order(Kind kind, const std::string& text)
{
    if (kind == Kind::day) return text.size() < 10 ? "" : text.substr(6) + text.substr(0, 5);
    if (kind == Kind::text) return text;
    return std::to_string(5'000'000'000'000'000 + number_in(text));
}

bool Lists::holds(const Condition& wanted, const Row& row) const
{
    if (wanted.how == "$") return row[wanted.field].find(wanted.value) != std::string::npos;
    const Kind kind = file_->fields[wanted.field].kind;
    const int order = value_for_order(kind, row[wanted.field]).compare(value_for_order(kind, wanted.value));
    // Equal values satisfy "=", "<=" and ">=", which all end in "=". Unequal ones satisfy "#", or
    // the sign that points their way; a plain "=" matches neither sign.
    if (!order) return wanted.how.ends_with('=');
    return wanted.how == "#" || wanted.how[0] == (order < 0 ? '<' : '>');
}

// Where AND and OR stand together, the one that comes in later parts the whole.
bool Lists::is_chosen(const Row& row) const
{
    const size_t count = conditions_.size();
    // Conditions joined by AND form a group, and one group that holds throughout is enough. An OR,
    // or the end of the range, closes a group; what the last condition leads to doesn't count. An
    // empty range gives false, so having no conditions is handled apart.
    const auto plainly = [&](size_t from, size_t to) {
        bool any = false, each = true;
        for (size_t i = from; i < to; ++i) {
            each = each && holds(conditions_[i], row);
            if (i + 1 < to && !conditions_[i].is_or) continue;
            any = any || each;
            each = true;
        }
        return any;
    };
    for (size_t i = 1; i + 1 < count; ++i)
        if (conditions_[i].is_or != conditions_[0].is_or) {
            // Splits behind the condition whose joining word differs from the first: A OR B AND C
            // is (A OR B) AND C, and A AND B OR C is (A AND B) OR C. With at most three conditions
            // there is one such place.
            const bool first = plainly(0, i + 1), second = plainly(i + 1, count);
            return conditions_[i].is_or ? first || second : first && second;
        }
    return !count || plainly(0, count);
}

std::vector<Lists::Row> Lists::wanted_rows() const
{
    std::vector<Row> rows;
    std::copy_if(file_->rows.begin(), file_->rows.end(), std::back_inserter(rows),
                 [this](const Row& row) { return is_chosen(row); });
    const auto key = [this](const Row& row) {
        std::vector<std::string> values;
        for (const size_t field : order_)
            values.push_back(capitals(value_for_order(file_->fields[field].kind, row[field])));
        return values;
    };
    // Records with equal keys stay as they are in the file, and without any order all keys are
    // equal.
    std::stable_sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) { return key(a) < key(b); });
    // Turned round as a whole, so equal ones come in reverse too, which sorting the other way
    // wouldn't do.
    if (descends_) std::reverse(rows.begin(), rows.end());
    return rows;
}

void Lists::compare()
{
    const std::vector<Row> rows = wanted_rows();
    std::vector<Row> wanted, found = read("LIST" + std::to_string(number_));
    if (!adds_up_) {
        for (const Row& row : rows) {
            Row& printed = wanted.emplace_back();
            for (const size_t column : columns_) printed.push_back(row[column]);
        }
    } else {
        std::map<std::string, long long> sums;
        long long whole = 0;
        for (const Row& row : rows) {
            const long long amount = number_in(row[columns_[1]]);
            // Capitals make one group of names that differ only in that, and the map gives the
            // groups in the same order as wanted_rows() sorts them.
            sums[capitals(row[columns_[0]])] += amount;
            whole += amount;
        }
        for (const auto& [group, sum] : sums) wanted.push_back({"Sub", std::to_string(sum)});
        if (!rows.empty()) wanted.push_back({"Whole", std::to_string(whole)});
        std::ifstream in(folder_ + "/LIST" + std::to_string(number_) + ".csv");
        // A report with sums is read line by line instead, by the word it starts with: "Sub"
        // followed by blanks and 1,234.50 gives Sub and 123450. Other lines are passed over.
        found.clear();
        for (std::string line; std::getline(in, line);)
            for (const std::string start : {"Sub ", "Whole "})
                if (line.starts_with(start))
                    found.push_back(
                        {start.substr(0, start.size() - 1),
                         std::to_string(number_in(line.substr(line.find_first_not_of(' ', start.size()))))});
    }
    // The order of the rows counts as well as their values.
    if (found != wanted) throw Miss{"\n" + joined(wanted), "\n" + joined(found)};
}
