// Finds references in what people type, follows them through the links of the files, and writes them as script.
#include "generator.h"
#include "points.h"
#include <set>

namespace
{

// A pretend file: "1 of screen" is the answer to question 1. Like the system values it has no
// variables in the dictionary, so take_apart accepts both without looking the name up, and
// reference hands them to of_screen and of_system.
constexpr char launch_screen[] = "SCREEN";
// A number or a day counts as compared only when nothing but these characters and blanks stands
// between it and what is before it; with_days and questions_for_days both rely on that.
constexpr std::string_view comparisons = "=<>#";
constexpr const char* system_names[] = {"TODAY", "LM SDATE 8", "LM EDATE 8", "LM SDATE", "LM EDATE"};
// The blank at the end belongs to each word, so that a longer name that merely begins with the
// same letters doesn't match.
constexpr const char* compiler_words[] = {"FIELD ", "RELATION ", "PROMPT ", "INDEX "};

// The cast is needed because isalnum is undefined for negative values, which a char above 127 can
// be.
bool is_word(char c) { return std::isalnum(uchar(c)) || c == '_'; }
// Needs at <= text.size(), as substr throws beyond it. At the very end the piece is empty and the
// answer is no.
bool is_of(std::string_view text, size_t at) { return capitals(text.substr(at, 4)) == " OF "; }

size_t behind_blanks(std::string_view text, size_t at)
{
    while (at < text.size() && text[at] == ' ') ++at;
    return at;
}

bool is_number(const std::string& text)
{
    // Only the characters are looked at, not their order, so 12-31-26 passes as well as -5.00.
    // That is why target tries a day before it tries a number. A lone "-" or "." fails for want of
    // a digit.
    return !text.empty() && text.find_first_not_of("0123456789.-") == text.npos &&
           text.find_first_of("0123456789") != text.npos;
}

std::string scaled(const std::string& number, u32 decimals)
{
    return std::string(ctext(rshift(number.c_str(), int(decimals))).line());
}

// What people write for a day: 12/31/2026, 12-31-26, 123126, TODAY or TODAY - 30, and 0 for none. Empty: it is no day.
std::string day_meant(const std::string& text)
{
    constexpr std::string_view today = "TODAY";
    // Whatever follows the five letters is kept: "TODAY - 30" becomes "$TODAY OF SYSTEM$ - 30".
    // The text must come without blanks in front, or the cut would fall inside the word; target
    // trims it first.
    if (capitals(trimmed(text.substr(0, text.find_first_of("+-")))) == today)
        return "$TODAY OF SYSTEM$" + text.substr(today.size());
    const u16 day = dttos(text.c_str());
    // dttos gives 0 for what it can't read, so a typed 0 has to be told apart by its text.
    // Otherwise "no date" could not be asked for.
    return day || text == "0" ? std::to_string(day) : "";
}

// "1,000.00" and "$50" are numbers as well. Empty: it is none.
std::string number_meant(std::string text)
{
    // Only a dollar sign in front is dropped, but commas anywhere: "$1,000.00" becomes "1000.00",
    // while "50$" still holds a foreign character and gives an empty text.
    if (text.starts_with('$')) text.erase(0, 1);
    std::erase(text, ',');
    return is_number(text) ? text : "";
}

}  // namespace

// Knows capitals only, so the caller has to convert first. with_points uses it to tell the bracket
// in "IF(" from that of a function.
bool is_keyword(const std::string& word) { return word == "IF" || word == "ELSE" || word == "AND" || word == "OR"; }

// Two slashes are asked for because 123126 may just as well be a number. Without them a day is
// read only where the context calls for one, as in day_meant or behind a day in with_days. 0 means
// that it is none.
u16 typed_day(const std::string& text)
{
    return std::count(text.begin(), text.end(), '/') == 2 ? dttos(text.c_str()) : u16(0);
}

// Gives the length from the opening character to its partner, both included, or 0 if the partner
// is missing: "(a(b)c)d" gives 7. Quotes and "$" are closed by the same character that opens them.
// Inside brackets a "$" doesn't close, so "$AMOUNT($SUBFIELD$) OF SI$" is one piece.
size_t match_pair(std::string_view text)
{
    if (text.empty()) return 0;
    const char opening = text[0], closing = opening == '(' ? ')' : opening == '[' ? ']' : opening;
    u32 depth = 0;
    for (size_t i = 1; i < text.size(); ++i) {
        const char c = text[i];
        if (c == closing && !depth) return i + 1;
        if (c == '"') {
            // Brackets between quotes are text and must not be counted, so the whole quotation is
            // jumped over. If it never ends, no partner can be found either.
            i = text.find('"', i + 1);
            if (i == text.npos) return 0;
        } else if (c == '(' || c == '[') {
            ++depth;
        } else if ((c == ')' || c == ']') && depth) {
            --depth;
        }
    }
    return 0;
}

// Gives the places of both "$" of each reference, from left to right and without overlap. The
// second place is that of the closing sign itself, so a length is to - from + 1. Quoted text is
// passed over, and at the first sign without a partner the search ends with what was found so far.
std::vector<std::pair<size_t, size_t>> references_in(std::string_view text)
{
    std::vector<std::pair<size_t, size_t>> found;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '"' && text[i] != '$') continue;
        size_t length = match_pair(text.substr(i));
        if (!length) break;
        if (text[i] == '$' && length == 2) {  // "$$prompt 01 of rg_report$ of screen$" holds another one
            const size_t inner = match_pair(text.substr(i + 1));
            // The first "$" meets the second at once, so the inner reference is measured from the
            // second one, and a "$" is put before the rest to find the outer end. That added sign
            // stands for the first one in the sum: of "$$a$ b$" the inner part has 3 characters
            // and "$ b$" has 4, together the 7 of the whole.
            const size_t outer = inner ? match_pair("$" + std::string(text.substr(i + 1 + inner))) : 0;
            if (!outer) break;
            length = inner + outer;
        }
        if (text[i] == '$') found.emplace_back(i, i + length - 1);
        i += length - 1;
    }
    return found;
}

bool is_statement(const std::string& text)
{
    // IF counts at the beginning or behind a blank or a colon, so "TARIF 5" is no statement though
    // it holds "IF ".
    const std::string large = capitals(text);
    for (size_t at = large.find("IF "); at != large.npos; at = large.find("IF ", at + 1))
        if (!at || large[at - 1] == ' ' || large[at - 1] == ':') return true;
    return large.find("DATA=") != large.npos || large.find("DATA =") != large.npos;
}

// Puts the variable where the word DATA stands by itself; DATABASE stays as it is. The flag may be
// null and is only ever set to true, so a caller who asks for it has to begin with false.
std::string with_data(const std::string& text, const std::string& variable, bool* replaced)
{
    const auto is_letter = [](char c) {
        // Letters beyond plain ASCII have to count too, or DATA would be replaced in the middle of
        // a word that continues with one of them.
        const uchar u = uchar(c);
        return is_word(c) || (u >= 128 && u <= 154) || (u >= 160 && u <= 165) || (u >= 224 && u <= 239);
    };
    constexpr std::string_view data = "DATA";
    std::string result;
    for (size_t i = 0; i < text.size();) {
        if (text[i] == '"' || text[i] == '$') {
            // A sign without a partner has length 0. Taking at least one character copies it alone
            // and keeps the loop moving.
            const size_t length = std::max<size_t>(match_pair(std::string_view(text).substr(i)), 1);
            result += text.substr(i, length);
            i += length;
        } else if (capitals(text.substr(i, data.size())) == data && (!i || !is_letter(text[i - 1])) &&
                   (i + data.size() == text.size() || !is_letter(text[i + data.size()]))) {
            result += variable;
            i += data.size();
            if (replaced) *replaced = true;
        } else {
            result += text[i++];
        }
    }
    return result;
}

// ---- Finding them

// A known name may hold blanks, "-" and "/"; an unknown one reaches back to the next operator.
size_t Resolver::phrase_start(const std::string& before, const std::string& file) const
{
    // The text before " OF " may end with a subscript, which is no part of the name. Walking back
    // to the matching bracket makes "AMOUNT(2)" end behind AMOUNT. Where the text is all blanks,
    // npos + 1 wraps to 0 and the end is the beginning.
    size_t end = before.find_last_not_of(' ') + 1;
    if (end && before[end - 1] == ')')
        for (u32 depth = 0; end;) {
            const char c = before[--end];
            depth += c == ')';
            if (c == '(' && !--depth) break;
        }
    end = before.substr(0, end).find_last_not_of(' ') + 1;
    const std::string large = capitals(before.substr(0, end));
    size_t longest = 0;
    // The longest known name wins, so "VENDOR NAME" is preferred to "NAME" where the file has
    // both. The character before it must not belong to a word, or the end of an unknown longer
    // word would be taken for a name.
    const auto try_name = [&](const std::string& name) {
        if (name.size() > longest && large.ends_with(capitals(name)) &&
            (large.size() == name.size() || !is_word(large[large.size() - name.size() - 1])))
            longest = name.size();
    };
    for (const Variable& v : names_.of_file(file)) try_name(v.name);
    if (file == system_values)
        for (const char* name : system_names) try_name(name);
    // take_apart lets ADDRESS pass in files whose dictionary doesn't list it, so its beginning has
    // to be found here in the same way.
    try_name("ADDRESS");
    size_t start = end - longest;
    if (!longest) {
        // Without a known name every minus and slash ends the search, as does a word of a
        // statement. "IF COLOUR" leaves COLOUR, so that the later complaint quotes just the name
        // and not the whole statement.
        for (start = end; start && !std::strchr("(+-*/$><,|&=%\"#:", before[start - 1]); --start)
            for (const char* word : {" AND ", " OR ", " IF ", " ELSE ", ":IF "})
                if (large.substr(0, start).ends_with(word)) return start;
        // An IF at the very beginning, or right behind an operator, has no blank before it, so the
        // words in the loop miss it.
        if (large.compare(start, 3, "IF ") == 0) start += 3;
        return behind_blanks(before, start);
    }
    // These words are kept inside the reference. reference then decides: it drops DATA, and leaves
    // the others to the script unless a field is really called so.
    for (const char* word : {"FIELD ", "RELATION ", "PROMPT ", "INDEX ", "DATA "})
        if (large.substr(0, start).ends_with(word)) return start - std::strlen(word);
    return start;
}

// Gives the place behind the file name and puts the name into file. Expects from behind an " OF ".
// Among known names the longest wins, provided no letter or digit follows it; otherwise the next
// word is taken in capitals, known or not, so that a complaint can name it. If no word is there,
// file is empty.
size_t Resolver::file_end(std::string_view text, size_t from, std::string& file) const
{
    from = behind_blanks(text, from);
    const std::string rest = capitals(text.substr(from));
    std::vector<std::string> known = names_.files();
    known.insert(known.end(), {launch_screen, system_values, "RG_REPORT"});
    file.clear();
    for (const std::string& name : known)
        if (name.size() > file.size() && rest.starts_with(name) &&
            (rest.size() == name.size() || !is_word(rest[name.size()])))
            file = name;
    if (!file.empty()) return from + file.size();
    size_t end = from;
    while (end < text.size() && is_word(text[end])) ++end;
    file = capitals(text.substr(from, end - from));
    return end;
}

// A variable or total of the report hides a value of the file that is called the same.
bool Resolver::is_own_name(const std::string& text) const
{
    // The list is put between commas and freed of blanks, so each name stands between separators:
    // "TOTAL, QTY[12]" becomes ",TOTAL,QTY[12],". Then "qty" is found, as a bracket may follow the
    // name of an array, but "QT" is not, for a Y follows it.
    const auto holds_name = [&](const Lines& lines, u16 prompt) {
        for (size_t line = 1; line <= lines.count(prompt); ++line) {
            std::string names = "," + capitals(lines.at(prompt, line)) + ",";
            names.erase(std::remove(names.begin(), names.end(), ' '), names.end());
            const size_t at = names.find("," + capitals(text));
            if (at != names.npos && std::strchr(",[(", names[at + 1 + text.size()])) return true;
        }
        return false;
    };
    return holds_name(report_, rgp_variable_names) || holds_name(report_, rgp_body_total_names) ||
           std::any_of(report_.subtotals.begin(), report_.subtotals.end(),
                       [&](const Lines& subtotal) { return holds_name(subtotal, rgp_sub_total_names); });
}

// "DAY OF MONTH OF CD": the first "of" leads to no file.
bool Resolver::is_in_name(std::string_view text, size_t of) const
{
    std::string file;
    const size_t end = file_end(text, of + 4, file);
    // In "DAY OF MONTH OF CD" the first " OF " leads to MONTH, which has no variables, and another
    // " OF " follows at once; so it belongs to the name. Both must hold: an unknown file at the
    // end of the text is still a file and earns a complaint.
    return names_.of_file(file).empty() && is_of(text, end);
}

// Puts "$" around each reference. What stands in quotes or between "$" already is copied as it is,
// so a text that is marked passes through unchanged and callers needn't know whether it was.
std::string Resolver::marked(std::string_view text) const
{
    std::string out;
    bool has_reference = false;
    for (size_t i = 0; i < text.size();) {
        if (text[i] == '"' || text[i] == '$') {
            const size_t length = match_pair(text.substr(i));
            has_reference |= text[i] == '$';
            // If the closing sign is missing, the rest is copied unread and the loop ends.
            // translated finds the lone "$" later and complains.
            out += text.substr(i, length ? length : text.npos);
            i += length ? length : text.size();
            continue;
        }
        if (!is_of(text, i) || is_in_name(text, i)) {
            out += text[i++];
            continue;
        }
        std::string file;
        size_t end = file_end(text, i + 4, file);
        // The beginning is looked for in what is already written, not in the typed text: each "$"
        // put in before has moved the places, and the sign is inserted there as well.
        const size_t start = phrase_start(out, file);
        // A way through several links is one reference, so its end moves on to the file behind the
        // last arrow. An " OF " within a subscript is passed over by counting brackets. An arrow
        // that no " OF " follows is left outside.
        while (text.substr(behind_blanks(text, end), 2) == "->") {
            size_t of = end;
            for (u32 depth = 0; of < text.size() && (depth || !is_of(text, of)); ++of)
                depth += u32(text[of] == '(') - u32(text[of] == ')' && depth);
            if (of >= text.size()) break;
            std::string next;
            end = file_end(text, of + 4, next);
        }
        out.insert(start, "$");
        out += std::string(text.substr(i, end - i)) + "$";
        i = end;
        has_reference = true;
    }
    // A text without any reference may be just the name of a value: "AMOUNT" becomes "$AMOUNT OF
    // SI$" when SI is selected. Until a file is selected here, the one noted in the form is asked.
    const std::string& file = select_file_.empty() ? report_.at(rgp_autoselect_file) : select_file_;
    if (!has_reference && names_.find(file, trimmed(text)) && !is_own_name(trimmed(text)))
        return "$" + trimmed(text) + " OF " + file + "$";
    return out;
}

// ---- Writing them as script

void place_in_subtotal(std::vector<Complaint>& complaints, size_t first, size_t subtotal)
{
    for (; first < complaints.size(); ++first) complaints[first].subtotal = subtotal;
}

// Files the complaint under prompt_ and line_, so whoever walks through the form has to set them
// before anything is translated.
void Resolver::complain(const std::string& text)
{
    // One text is often taken apart more than once, and the same complaint should appear once.
    // Those placed in a subtotal are not compared, so that a later subtotal with the same mistake
    // gets its own.
    for (const Complaint& known : complaints)
        if (known.prompt == prompt_ && known.line == line_ && known.text == text && !known.subtotal) return;
    complaints.push_back({prompt_, line_, text});
}

// Splits a reference, without its outer "$", into steps and looks up the value of the last one. It
// stops at the first complaint, and the steps found until then remain in wanted; on false they
// must not be used.
bool Resolver::take_apart(const std::string& text, Wanted& wanted)
{
    std::string rest = text;
    while (!rest.empty()) {
        size_t end = 0;
        // An arrow within a subscript belongs to the subscript. A closing bracket without an
        // opening one is not counted, because the unsigned depth would wrap around.
        for (u32 depth = 0; end < rest.size() && (depth || rest.compare(end, 2, "->") != 0); ++end)
            depth += u32(rest[end] == '(') - u32(rest[end] == ')' && depth);
        const std::string written = trimmed(rest.substr(0, end));
        rest.erase(0, end + 2);
        size_t of = written.size();
        // The last " OF " outside brackets divides name and file: "DAY OF MONTH OF CD" gives the
        // name "DAY OF MONTH" and the file "CD".
        for (size_t i = 0, depth = 0; i < written.size(); ++i) {
            depth += size_t(written[i] == '(') - size_t(written[i] == ')' && depth);
            if (!depth && is_of(written, i)) of = i;
        }
        if (of == written.size()) {
            complain("FIELD OF FILE not properly specified.");
            return false;
        }
        Step step{trimmed(written.substr(0, of)), "", capitals(trimmed(written.substr(of + 4)))};
        // "AMOUNT(2)" gives the name AMOUNT and the subscript 2. Empty brackets leave an empty
        // subscript but still set the flag, which reference needs to tell "()" from nothing.
        const size_t bracket = step.name.find('(');
        if (bracket != step.name.npos && step.name.back() == ')') {
            step.subscript = step.name.substr(bracket + 1, step.name.size() - bracket - 2);
            step.name = trimmed(step.name.substr(0, bracket));
            step.has_subscript = true;
        }
        wanted.steps.push_back(step);
    }
    const auto told = [](const Step& step) {
        return "$" + step.name + (step.has_subscript ? "()" : "") + " OF " + step.file + "$";
    };
    // Each step but the last has to be a link, and one of its targets has to name the file of the
    // next step behind the arrow. Otherwise the script would follow a way that the files don't
    // have.
    for (size_t i = 0; i + 1 < wanted.steps.size(); ++i) {
        const Step &step = wanted.steps[i], &next = wanted.steps[i + 1];
        const Variable* link = names_.find(step.file, step.name);
        if (!link || !link->is_relation()) {
            complain((link ? "Not a Relation; " : "Relation not found; ") + told(step) + ".");
            return false;
        }
        const bool leads_there = std::any_of(link->targets.begin(), link->targets.end(), [&](const std::string& line) {
            const std::string way = capitals(line);
            const size_t arrow = way.find("->"), at = way.find(" OF " + next.file, arrow == way.npos ? 0 : arrow);
            return at != way.npos;
        });
        if (!leads_there) {
            complain(told(step) + " doesn't point to " + next.file + ".");
            return false;
        }
    }
    const Step& last = wanted.steps.back();
    // Neither has variables, so the value stays null; callers have to look at the file before they
    // use it.
    if (last.file == launch_screen || last.file == system_values) return true;
    // Permission comes before the search for the field, so a file that is closed to the user gives
    // the same answer whether the field exists or not.
    if (!may_report_on(last.file)) {
        complain(not_allowed_on(last.file));
        return false;
    }
    wanted.value = names_.find(last.file, last.name);
    // ADDRESS may pass without an entry in the dictionary. Success therefore doesn't promise a
    // value.
    if (wanted.value || capitals(last.name) == "ADDRESS") return true;
    complain("Field not found; " + told(last) + ".");
    return false;
}

// Whether nothing is worked out with a reference: it stands alone, or for the last record in OLD().
bool is_all_of(const std::string& text, size_t from, size_t to)
{
    const std::string before = capitals(trimmed(text.substr(0, from))), behind = trimmed(text.substr(to + 1));
    return (before.empty() && behind.empty()) || (before == "OLD(" && behind == ")");
}

// People mean a customer's ID by him, not the place of his record in the file.
void Resolver::name_record(Wanted& wanted) const
{
    if (!wanted.value || !wanted.value->is_relation()) return;
    // The first target that leads to a record directly and whose file has an ID, or else a NUMBER,
    // decides. "VENDOR OF PO", leading to NAME, then goes on as "VENDOR OF PO->ID OF NAME".
    for (const std::string& line : wanted.value->targets) {
        const std::string way = capitals(line);
        const size_t arrow = way.find("->"), of = way.rfind(" OF ");
        if (arrow == way.npos || way.find("->", arrow + 2) != way.npos) continue;  // it leads further
        const std::string file = way.substr(of + 4);
        for (const char* name : {"ID", "NUMBER"})
            if (const Variable* own = names_.find(file, name); own && may_report_on(file)) {
                wanted.steps.push_back({name, "", file});
                // The value must be that of the last step, since type, decimals and declarations
                // are read from it. Whoever changes one has to change the other.
                wanted.value = own;
                return;
            }
    }
    // Targets without ID or NUMBER leave the link as it was. Only a link without targets is
    // replaced by its name in words, in the same file and so without a further step.
    if (!wanted.value->targets.empty()) return;
    // A link that leads to files of several kinds has a name in words in the dictionary.
    Step& last = wanted.steps.back();
    if (const Variable* words = names_.find(last.file, last.name + " NAME")) {
        last = {words->name, "", last.file};
        wanted.value = words;
    }
}

std::string Resolver::of_screen(const Step& step, Use use, bool stands_alone)
{
    // The number has two digits in the script: "1 of screen" becomes "$$prompt 01 of rg_report$ of
    // screen$", the nested form that references_in can read again.
    const std::string number = (step.name.size() == 1 ? "0" : "") + step.name;
    const std::string value = "$$prompt " + number + " of rg_report$" +
                              (step.has_subscript ? "(" + step.subscript + ")" : "") + " of screen$";
    const size_t line = size_t(std::max(number_in(step.name), 1));
    // resolve_all compares this with the number of questions typed and complains when an answer is
    // used that nobody is asked for.
    last_question_ = std::max(last_question_, line);
    constexpr u32 is_date = 1 << 7;
    const u32 bits = u32(std::strtoul(report_.at(rgp_launch_prompt_action, line).c_str(), nullptr, 10));
    // An action of 130 holds the bit, 128 + 2, so the answer is a date and is turned into a day
    // number for comparing and reckoning. Printed alone it stays as it was typed.
    return bits & is_date && !(use == Use::printed && stands_alone) ? "jdate(" + value + ")" : value;
}

std::string Resolver::of_system(const Step& step, Use use, bool stands_alone)
{
    std::string name = capitals(step.name);
    // Both spellings mean the same day, and the script knows only the short one; how many digits
    // are shown is settled below.
    if (name.ends_with(" 8")) name.resize(name.size() - 2);  // a date with eight digits
    if (std::none_of(std::begin(system_names), std::end(system_names), [&](const char* n) { return name == n; })) {
        complain("Field not found; $" + step.name + " OF SYSTEM$.");
        return {};
    }
    const std::string day = "$" + name + " OF SYSTEM$";
    // Printed alone, the day is written as a date here. "TODAY OF SYSTEM - 30" must stay a number
    // until the 30 are taken off; translated then wraps the whole, because is_later_day says so.
    return use == Use::printed && stands_alone ? "stodt2000(" + day + ")" : day;
}

// The record that a click on the printed value opens, and its screen.
std::string Resolver::hot_spot(const Wanted& wanted, const std::string& way)
{
    const Step& last = wanted.steps.back();
    // No value, yet no complaint: that is ADDRESS, which opens the record it belongs to.
    if (!wanted.value) return "$" + way + "$," + last.file;
    // A link opens the screen of the record that it leads to: behind a customer stands he, not the order that names him.
    const std::string screen = !wanted.value->hot_screen.empty() ? wanted.value->hot_screen
                               : wanted.value->is_relation()     ? "*"
                                                                 : last.file;
    if (wanted.value->hot_spot.empty()) return "$" + way + "$," + screen;
    return marked(wanted.value->hot_spot) + "," + screen;
}

void Resolver::declare(const std::string& declaration)
{
    // Capitals don't matter here, so a function asked for by several values is declared once.
    // resolve_all empties the list first, or declarations of an earlier run would stay.
    for (size_t line = 1; line <= report_.count(rgp_declarations); ++line)
        if (capitals(report_.at(rgp_declarations, line)) == capitals(declaration)) return;
    report_.add(rgp_declarations, declaration);
}

// Which line of the entry belongs to a line of the document: whatever adds up these lines knows it.
std::string Resolver::posting_of_line(const Variable& posted) const
{
    constexpr std::string_view before = "->AMOUNT(", behind = ") OF TJ$";
    const bool is_of_line = posted.file == "TJ" && posted.name != "DOCUMENT";
    for (const Variable& v : names_.of_file(select_file_)) {
        const size_t from = v.expansion.find(before), to = v.expansion.find(behind);
        if (is_of_line && v.is_multi && from < to && to != v.expansion.npos)
            return v.expansion.substr(from + before.size(), to - from - before.size());
    }
    return "1";
}

// Where one purchase is of several farmers, each line has its own.
void Resolver::name_party_of_line(Wanted& wanted) const
{
    const Step& step = wanted.steps.front();
    if (wanted.steps.size() != 1 || step.file != "NAME") return;
    const std::string name = capitals(step.name);
    const Variable* const own = name == "FULL NAME" ? names_.find(select_file_, "VENDOR NAME")
                                : name == "ID"      ? names_.find(select_file_, "VENDOR")
                                                    : nullptr;
    // Only a value that each line has, and that is text rather than a link, takes the place of the
    // party. As it belongs to the selected file, reference needs no way to NAME afterwards; this
    // must therefore happen before the way is looked for.
    if (!own || !own->is_multi || own->is_relation()) return;
    wanted.steps = {{own->name, "", own->file}};
    wanted.value = own;
}

// The lines of an order or contract are all its first name's. Growers' contracts name others below him, who have a share.
const Resolver::Parted* Resolver::parted_file(const Wanted& wanted) const
{
    static constexpr Parted files[] = {{"PO", "VENDOR", "ORDERED"}, {"CONTRACT", "GROWERS", "SEASON"}};
    const Step& first = wanted.steps.front();
    const Variable* const link = names_.find(first.file, first.name);
    // A typed subscript already says whose name is meant, so nothing needs filling in. The link
    // must also be many times in the selected file, for only then has each line a name of its own.
    if (!link || !link->is_relation() || !link->is_multi || first.file != select_file_ || first.has_subscript)
        return nullptr;
    for (const Parted& parted : files)
        if (first.file == parted.file && link->name == parted.names) return &parted;
    return nullptr;
}

// Each load adds a line to a grower's contract, and each season one to what is planned. Beside these stands he, and the
// landlord whom that line names only beside his share.
bool Resolver::lists_goods(const Parted& parted)
{
    bool has_goods = false;
    for (size_t line = 1; line <= report_.count(rgp_body_data); ++line) {
        const std::string text = marked(report_.at(rgp_body_data, line));
        for (const auto& place : references_in(text)) {
            // known leaves no complaints behind, so the columns can be read here while another
            // line of the form is being translated.
            const Wanted wanted = known(text, place);
            if (wanted.steps.empty() || wanted.steps.front().file != parted.file) continue;
            const Variable* const of_line = names_.find(parted.file, wanted.steps.front().name);
            // A column for the share settles it at once, whatever the other columns hold.
            // Otherwise one column that differs from line to line, apart from the names
            // themselves, is enough.
            if (of_line && of_line->name == "SHARE") return false;
            has_goods |= of_line && of_line->is_multi && of_line->name != parted.names;
        }
    }
    return has_goods;
}

// Letters that another program writes need the suite as well, unless each line has a column. Empty: it is no such address.
std::string Resolver::address_in_letters(const std::string& whole) const
{
    constexpr std::string_view street = "ADDRESS(1) OF NAME";
    const size_t at = report_.is_yes(rgp_data_export) ? capitals(whole).find(street) : whole.npos;
    if (at == whole.npos || holds(capitals(report_.whole(rgp_body_data)), "ADDRESS(")) return {};
    // Eight characters, "ADDRESS(", come before the digit, so only the 1 is exchanged. Each call
    // works on a copy, and the three lines share the same way to the record.
    const auto of_line = [&](const char* number) { return "$" + std::string(whole).replace(at + 8, 1, number) + "$"; };
    return "joined(" + of_line("1") + "," + of_line("2") + "," + of_line("3") + ")";
}

// Turns one marked reference, with its "$", into script. The order matters: names are exchanged
// first, then the way from the selected file is put in front, then subscripts are filled in, and
// only then is the value wrapped for its use. An empty text means that it could not be resolved
// and a complaint was made.
std::string Resolver::reference(const std::string& text, Use use, bool stands_alone, bool is_named)
{
    std::string inner = trimmed(text.substr(1, text.size() - 2));
    const auto starts_with = [&inner](const char* word) {
        // A field may itself be called INDEX: in "INDEX OF SI" the word is followed by "OF ", so
        // it is a name and not the compiler's word.
        return begins(inner, word) && !begins(trimmed(inner.substr(std::strlen(word))), "OF ");
    };
    // A second "$" inside means script such as "$$prompt 01 of rg_report$ of screen$", which is
    // finished and passes as it is.
    if (inner.empty() || inner[0] == '$') return text;
    for (const char* word : compiler_words)
        if (starts_with(word) && !known(text, {0, text.size() - 1}).value) return text;  // a FIELD MAN is no field
    if (starts_with("DATA ")) inner = trimmed(inner.substr(5));
    Wanted wanted;
    if (!take_apart(inner, wanted)) return {};
    if (use != Use::linked) name_party_of_line(wanted);
    const std::string target = trimmed(report_.at(rgp_filter_target, line_));
    // A filter on a link with no target, or with 0, asks whether the link leads anywhere. Then the
    // link itself has to be compared, not the ID of its record. The target is read from the same
    // line_, so that has to be right.
    const bool is_tested = prompt_ == rgp_filter_data && (target.empty() || target == "0");  // whether there is one
    if (use != Use::linked && (is_named || parted_file(wanted)) && !is_tested) name_record(wanted);
    const Step& last = wanted.steps.back();
    if (last.file == launch_screen) return of_screen(last, use, stands_alone);
    if (last.file == system_values) return of_system(last, use, stands_alone);
    if (wanted.value)
        for (const std::string& line : wanted.value->declarations) declare(line);

    // The way from the selected record to the first file named; every link of many is followed line by line.
    const std::string& first = wanted.steps.front().file;
    if (!select_file_.empty() && first != select_file_) {
        const std::string path = names_.path_between(select_file_, first);
        Wanted way;
        if (path.empty()) {
            complain("Can't resolve:\xFE{" + inner + "}\xFEwhen selecting from file: {" + select_file_ + "}");
            return {};
        }
        // The way is written like a typed reference and taken apart by the same rules, so its
        // links and the permission for the file it ends in are checked too.
        if (!take_apart(path, way)) return {};
        wanted.steps.insert(wanted.steps.begin(), way.steps.begin(), way.steps.end());
    }
    std::string whole;
    for (size_t i = 0; i < wanted.steps.size(); ++i) {
        // A copy on purpose: the subscripts filled in here must not reach wanted, because
        // parted_file is asked again below and refuses a step that has one.
        Step step = wanted.steps[i];
        const Variable* v = names_.find(step.file, step.name);
        const std::string asked = capitals(step.subscript);
        if (v && v->is_multi && (!step.has_subscript || asked.empty() || asked == "$SUBFIELD$" || asked == "MULTI")) {
            step.has_subscript = true;
            // In the selected file the current line is meant. In another file that line number
            // would mean nothing, so the posting that belongs to the line is looked up.
            step.subscript = step.file == select_file_ || select_file_.empty() ? "MULTI" : posting_of_line(*v);
        } else if (holds(step.subscript, " OF ")) {
            // A subscript may hold references of its own, which go through the whole translation
            // again before they are put between the brackets.
            step.subscript = translated(step.subscript, Use::compared);
        }
        whole +=
            (i ? "->" : "") + step.name + (step.has_subscript ? "(" + step.subscript + ")" : "") + " OF " + step.file;
    }
    if (use == Use::linked) return hot_spot(wanted, whole);
    // A field whose name begins with such a word would be read as the compiler's word, so "FIELD
    // MAN OF PO" is written "$FIELD FIELD MAN OF PO$".
    const bool begins_like_word = std::any_of(std::begin(compiler_words), std::end(compiler_words),
                                              [&whole](const char* word) { return begins(whole, word); });
    const std::string value = (begins_like_word ? "$FIELD " : "$") + whole + "$";
    if (!wanted.value) return value;
    if (use == Use::printed)
        if (const std::string address = address_in_letters(whole); !address.empty()) return address;
    const size_t line = whole.find("(MULTI)");
    const Parted* const parted = parted_file(wanted);
    if (parted && wanted.value->type == rec::repvar::t_string && !is_tested && line != whole.npos) {
        std::string own = value;
        if (prompt_ != rgp_filter_data && lists_goods(*parted))
            own = std::string("without_goods($") + parted->goods + "(MULTI) OF " + parted->file + "$," + value + ")";
        // A line without a name falls back on the first: "VENDOR(MULTI) OF PO->ID OF NAME" gets
        // the same with VENDOR(1) as its second argument. "(MULTI)" has seven characters, hence
        // the 7.
        return "given_first(" + own + ",$" + std::string(whole).replace(line, 7, "(1)") + "$)";
    }
    // Two quantities are compared as numbers, as one is with a number.
    const bool is_ordered = prompt_ == rgp_index_segments ||
                            ((prompt_ == rgp_filter_data || prompt_ == rgp_filter_target) && holds(target, " OF "));
    // A filter is ordered this way only if its target is itself a reference; against a typed
    // number the value stays as it is.
    if (wanted.value->is_quantity && use == Use::compared && is_ordered) return "double(" + value + ")";
    if (!wanted.value->tells_day()) return value;
    // Stored as a day number or as a text of six or eight digits, a date is shown with eight.
    const bool is_read = use == Use::printed && is_named, is_stored = wanted.value->expansion.empty();
    // A date that is worked out and printed alone is already in the form to be shown. In every
    // other case it goes through a day number: a stored one is that already, anything else needs
    // jdate, and printing turns it back into a date.
    if (is_read && !is_stored) return value;
    const std::string day = wanted.value->is_day() && is_stored ? value : "jdate(" + value + ")";
    return is_read ? "stodt2000(" + day + ")" : day;
}

// "OLD(...)", and nothing behind it
static bool is_call(const std::string& text, std::string_view name)
{
    // The bracket behind the name has to close at the very end. In "OLD(A)+OLD(B)" it closes after
    // 6 of 13 characters, so that is no single call.
    return begins(text, name) && text[name.size()] == '(' &&
           match_pair(std::string_view(text).substr(name.size())) + name.size() == text.size();
}

// "due of si+10" is a day as well, and so is the first one of a month, "datefunc(2,day of si)".
bool Resolver::is_later_day(const std::string& text)
{
    std::string call = trimmed(text);
    if (is_call(call, "OLD")) call = trimmed(call.substr(4, call.size() - 5));
    if (is_call(call, "DATEFUNC")) return true;
    const auto found = references_in(text);
    if (found.size() != 1 || !trimmed(text.substr(0, found[0].first)).empty()) return false;
    const std::string days = trimmed(text.substr(found[0].second + 1));
    // Behind the reference a sign and a number are needed. A reference alone fails here, which
    // matters: reference has already turned it into a date, and translated must not do so twice.
    if (days.size() < 2 || !std::strchr("+-", days[0]) || !is_number(trimmed(days.substr(1)))) return false;
    const Wanted wanted = known(text, found[0]);
    if (wanted.steps.empty()) return false;
    if (wanted.steps.back().file == system_values) return true;
    return wanted.value && wanted.value->tells_day();
}

// "DATA = 0: IF DAY OF SI > 100 DATA = AMOUNT OF SI" prints an amount and no day.
bool is_given_to_data(const std::string& text, size_t at)
{
    const std::string before = capitals(text.substr(0, at));
    // The nearest DATA decides. In the example above, DAY OF SI has ": IF" between itself and DATA
    // and is only asked about, while AMOUNT OF SI has nothing but "=" before it and is given.
    const size_t data = before.rfind("DATA");
    if (data == before.npos) return false;
    const std::string between = trimmed(before.substr(data + 4));
    return between.starts_with('=') && between.find(':') == between.npos && !holds(between, "IF ") &&
           !holds(between, "ELSE ");
}

// "IF ... DATA = DAY OF SI" gives the value as it would be printed alone.
bool is_read_alone(const std::string& text, std::pair<size_t, size_t> place)
{
    const auto [from, to] = place;
    const std::string behind = trimmed(text.substr(to + 1));
    // The "=" must stand right before the reference, and behind it only the end, a colon or ELSE
    // may follow. In "DATA = DAY OF SI + 5" the day is still reckoned with and has to stay a
    // number.
    return is_all_of(text, from, to) || (is_given_to_data(text, from) && trimmed(text.substr(0, from)).ends_with('=') &&
                                         (behind.empty() || behind[0] == ':' || begins(behind, "ELSE ")));
}

// What stands between references: "if day of si >= 12/31/2026" means that day, and so does 12312026 behind a day.
static std::string with_days(const std::string& text, bool follows_day)
{
    std::string made;
    for (size_t i = 0; i < text.size();) {
        const size_t quoted = text[i] == '"' ? match_pair(std::string_view(text).substr(i)) : 0;
        size_t end = i + std::max<size_t>(quoted, 1);
        std::string part = text.substr(i, end - i);
        const std::string before = trimmed(made);
        // A number is looked at only right behind a comparison, judged by what has been written so
        // far. Digits, slashes and points are then taken as one piece, so 12/31/2026 isn't
        // mistaken for two divisions.
        if (std::isdigit(uchar(text[i])) && !before.empty() && comparisons.find(before.back()) != comparisons.npos) {
            end = std::min(text.find_first_not_of("0123456789/.", i), text.size());
            part = text.substr(i, end - i);
            // Only with nothing but a comparison between the day and the number may plain digits
            // be read as a date. Elsewhere it takes two slashes, and what gives no day is kept as
            // typed.
            const bool is_behind = follows_day && before.find_first_not_of(comparisons) == before.npos;
            if (const u16 day = is_behind ? dttos(part.c_str()) : typed_day(part)) part = std::to_string(day);
        }
        made += part;
        i = end;
    }
    return made;
}

std::vector<Working> Resolver::workings_of(const std::string& text)
{
    return workings_in(text, [&](const std::pair<size_t, size_t>& place) -> Kept {
        const Wanted wanted = known(text, place);
        const Variable* const value = wanted.value;
        // A link or an unknown name gives an empty Kept with is_known false, and an expression
        // with it keeps its points as they are rather than getting wrong ones.
        if (!value || value->is_relation()) return {};
        const bool is_day = value->tells_day(), is_amount = !is_day && value->implied_decimals() == 2;
        // An amount counts as that of a line only if it has many values and no subscript was
        // typed. Days have no decimals here, even where they are stored as numbers.
        const bool is_of_line = value->is_multi && !wanted.steps.back().has_subscript;
        return {.decimals = is_day ? 0 : value->implied_decimals(),
                .is_day = is_day,
                .is_text = value->type == rec::repvar::t_string && !is_day,
                .is_quantity = value->is_quantity,
                .is_known = true,
                .is_of_line = is_amount && is_of_line,
                .is_of_whole = is_amount && !is_of_line};
    });
}

std::string counts_again(const Dictionary& names, const std::string& file)
{
    return std::string("The amount of the whole record counts again for each of its lines") +
           (names.find(file, "LINE TOTAL") ? ": take LINE TOTAL" : "");
}

// The profit of an invoice of three lines isn't its amount less the cost of each.
std::string Resolver::advice(const std::string& column)
{
    const std::string text = marked(column);
    const std::vector<Working> workings = workings_of(text);
    if (std::ranges::none_of(workings, &Working::is_repeated)) return {};
    // The file of the first reference decides whether LINE TOTAL can be recommended. The advice is
    // empty when no amount is repeated.
    const Wanted wanted = known(text, references_in(text)[0]);
    return counts_again(names_, wanted.steps.empty() ? "" : wanted.steps.back().file);
}

// What stands between the brackets of a function is worked out as it would be alone. CHANGED compares: whoever asks it
// for AMOUNT/10000 wants a group for each hundred.
std::string Resolver::with_points(std::string text)
{
    for (size_t i = 0; i < text.size(); ++i) {
        // For a bracket, name moves back to the beginning of the function's name. A bracket
        // without a name gives no length, so its contents are read on as part of the same
        // expression, and so are those behind IF or AND.
        size_t name = i;
        while (text[i] == '(' && name && is_word(text[name - 1])) --name;
        const size_t length = name < i || text[i] == '"' || text[i] == '$' ? match_pair(text.substr(i)) : 0;
        if (!length) continue;
        const std::string function = capitals(text.substr(name, i - name));
        if (is_keyword(function)) continue;
        if (name == i || function == "CHANGED") {
            i += length - 1;
            continue;
        }
        const std::string inside = with_points(text.substr(i + 1, length - 2));
        text.replace(i + 1, length - 2, inside);
        // Lands on the closing bracket, counted with the new length of the contents, and the loop
        // steps behind it. The contents were finished by the inner call and need no second walk.
        i += inside.size() + 1;
    }
    const std::vector<Working> workings = workings_of(text);
    // From right to left, because a script may be longer than what it replaces, and the places of
    // the workings before it have to stay valid.
    for (auto working = workings.rbegin(); working != workings.rend(); ++working)
        text.replace(working->from, working->to - working->from, working->script);
    return text;
}

// The way from typed text to script: mark the references, put the points right, then write each
// reference and the pieces between them. For a click only the first reference counts, and a text
// without one gives nothing.
std::string Resolver::translated(const std::string& text, Use use)
{
    const std::string with_marks = use == Use::linked ? marked(text) : with_points(marked(text));
    const auto found = references_in(with_marks);
    // A "$" but no reference means that its partner is missing. With quotes in the text the sign
    // may be part of a quotation, so nothing is said then.
    if (found.empty() && with_marks.find('$') != with_marks.npos && with_marks.find('"') == with_marks.npos)
        complain("Missing ending '$'.");
    if (use == Use::linked && found.empty()) return {};
    std::string result;
    size_t at = 0;
    bool is_behind_day = false;
    for (const auto& [from, to] : found) {
        const std::string written = with_marks.substr(from, to - from + 1);
        const bool stands_alone =
            trimmed(with_marks.substr(0, from)).empty() && trimmed(with_marks.substr(to + 1)).empty();
        const std::string script = reference(written, use, stands_alone, is_read_alone(with_marks, {from, to}));
        if (use == Use::linked) return script;
        // Looked up without complaints, since reference has made them. Whether this was a day
        // tells with_days how to read a number at the beginning of the next piece.
        const Variable* const value = known(with_marks, {from, to}).value;
        result += with_days(with_marks.substr(at, from - at), is_behind_day) + script;
        is_behind_day = value && value->tells_day();
        at = to + 1;
    }
    result += with_days(with_marks.substr(at), is_behind_day);
    return use == Use::printed && is_later_day(with_marks) ? "stodt2000(" + result + ")" : result;
}

// ---- The whole form

// The file whose records reach most of what the report names. Of an order an item knows the number, but not which of its
// lines is meant: how many are open is asked of the order, and hours are asked of the ticket, not of the job. Otherwise the
// first one named wins a tie.
void Resolver::choose_select_file()
{
    // A file chosen by the user is final, and nothing is counted. It is left out of the autoselect
    // entry, which holds only what is worked out below.
    select_file_ = capitals(trimmed(report_.at(rgp_select_file)));
    if (!select_file_.empty()) return;
    std::vector<std::string> named;
    std::set<std::string> wanted;
    std::set<std::string> with_figures;  // on their lines
    const auto collect = [&](const Lines& lines, std::initializer_list<u16> prompts) {
        for (const u16 prompt : prompts)
            for (size_t line = 1; line <= lines.count(prompt); ++line) {
                const std::string text = marked(lines.at(prompt, line));
                for (const auto& [from, to] : references_in(text)) {
                    std::string reference = capitals(text.substr(from + 1, to - from - 1));
                    const size_t arrow = reference.find("->");
                    // Only the first file of a way matters: the selected file has to reach that
                    // one, and the typed way leads on from there.
                    reference = trimmed(reference.substr(0, arrow));
                    const size_t of = reference.rfind(" OF ");
                    if (of == reference.npos) continue;
                    const std::string file = trimmed(reference.substr(of + 4));
                    if (!names_.of_file(file).empty() && wanted.insert(file).second) named.push_back(file);
                    const Variable* const value = names_.find(file, trimmed(reference.substr(0, of)));
                    if (value && value->is_multi && value->is_number() &&
                        (names_.find(file, "LINE TOTAL") || file == "TIMETICKET"))
                        with_figures.insert(file);
                }
            }
    };
    // The order of this list is the order of named, and with it what wins a tie: a file in the
    // header goes before one that only a filter mentions.
    collect(report_, {rgp_header_data, rgp_body_data, rgp_index_segments, rgp_filter_data, rgp_filter_target,
                      rgp_start_index_data, rgp_end_index_data});
    for (const Lines& subtotal : report_.subtotals)
        collect(subtotal, {rgp_sub_break_data, rgp_sub_target_data, rgp_sub_data_item});
    // More than can usually be missed, so the first candidate has a chance. With nothing named the
    // loop doesn't run and the selected file stays empty.
    size_t fewest = named.size() * 2;
    for (const std::string& candidate : named) {
        size_t misses = size_t(std::count_if(named.begin(), named.end(), [&](const std::string& file) {
            return names_.path_between(candidate, file).empty();
        }));
        if (candidate == "INVENTORY" || candidate == "LOT")
            misses += with_figures.size() - with_figures.count("TIMETICKET");
        if (candidate == "JOB") misses += with_figures.count("TIMETICKET");
        if (misses >= fewest) continue;
        fewest = misses;
        select_file_ = candidate;
    }
    report_.put(rgp_autoselect_file, 1, select_file_);
}

void Resolver::translate_lines(Lines& lines, u16 data, u16 translation, Use use)
{
    // Emptied first, so that a line deleted from the form leaves no old script behind. Blank lines
    // and the title bar get none.
    lines.clear(translation);
    for (size_t line = 1; line <= lines.count(data); ++line) {
        prompt_ = data;
        line_ = line;
        const std::string& text = lines.at(data, line);
        if (trimmed(text).empty() || (data == rgp_header_data && begins(text, "TITLE BAR"))) continue;
        lines.put(translation, line, translated(text, use));
    }
}

// "5\" pipe", "Bolts (M8)": nothing that could be worked out.
static bool is_plain_text(const std::string& text)
{
    // An odd number of quotes is a sign for inches. A bracket behind a word and a blank is a
    // remark, as in "Bolts (M8)", while that of a function follows its name directly.
    if (std::count(text.begin(), text.end(), '"') % 2) return true;
    const size_t bracket = text.find(" (");
    return text.find_first_of("\"$") == text.npos && bracket != text.npos && bracket && is_word(text[bracket - 1]);
}

// Half of 20 is as much as 10.
static std::string in_decimals_of(const Variable& with, const std::string& figures)
{
    const u32 decimals = with.implied_decimals();
    // With two decimals "(20/2)" becomes "100.0*((20/2))", which is 1000 and so what the record
    // holds for 10.00.
    return decimals ? "1" + std::string(decimals, '0') + ".0*(" + figures + ")" : figures;
}

// What a value is compared with: a date and an amount as people write them, a plain word as a text.
std::string Resolver::target(const std::string& typed, const Variable* with, bool is_day)
{
    const std::string written = trimmed(typed);
    // The order of these attempts matters: names of the report first, then a day or number as the
    // field calls for it, then references, then expressions, and a quoted text when nothing else
    // fits.
    if (is_own_name(written)) return written;
    if (is_day) {
        if (const std::string day = day_meant(written); !day.empty()) return day;
    } else if (with && with->is_number()) {
        if (const std::string number = number_meant(written); !number.empty())
            return with->implied_decimals() ? scaled(number, with->implied_decimals()) : number;
    }
    const std::string text = marked(written);
    if (text.find('$') != text.npos) return in_units_of(with, text, translated(text, Use::compared));
    // A date with slashes is understood even where the field isn't known to be one, since as a sum
    // it would be two divisions.
    if (const u16 day = typed_day(text)) return std::to_string(day);
    const bool is_worked_out = text[0] == '_' || text.find_first_of("\"$()") != text.npos;
    if ((is_number(text) && !is_day) || (is_worked_out && !is_plain_text(text))) {
        const std::string script = translated(text, Use::compared);
        const bool is_amount = with && with->is_number() && !is_day && text.find('"') == text.npos;
        return is_amount && value_in(text).empty() ? in_decimals_of(*with, script) : script;
    }
    if (is_day)
        complain("\"" + text + "\" is no date: type 12/31/2026, or TODAY OF SYSTEM.");
    else if (with && with->is_number() && !with->is_quantity)
        complain("\"" + text + "\" is no number.");
    // Even after a complaint a quoted text is returned, so the form has something in every line
    // and the remaining lines can be checked as well.
    return quoted(text);
}

// An answer is compared with a number as it was typed: 100, 100.00 and $100 are the same amount.
std::string Resolver::in_units_of(const Variable* with, const std::string& text, const std::string& translation)
{
    constexpr u32 has_decimals = PA_DECIMALS_1 | PA_DECIMALS_2 | PA_DECIMALS_3 | PA_DECIMALS_4 | PA_DECIMALS_5;
    const size_t question = alone(text).question();
    // Only a question that stands alone is converted. In an expression, or where the question
    // itself takes care of decimals, the answer is used as it is.
    if (!with || !with->is_number() || !question) return translation;
    if (std::strtoul(report_.at(rgp_launch_prompt_action, question).c_str(), nullptr, 10) & has_decimals)
        return translation;
    declare("string rmvchr()");
    const std::string number = "rmvchr(str(" + translation + "),\",$\")";
    if (!with->implied_decimals()) return "double(" + number + ")";
    declare("string rshift()");
    // Commas and dollar signs are gone by now, and the point is moved by the decimals of the
    // field: for two of them 100, 100.00 and $100 all give 10000.
    return "doubleint(rshift(" + number + "," + std::to_string(with->implied_decimals()) + "))";
}

size_t Resolver::Wanted::question() const
{
    // 0 means that this is no answer from the screen; a question counts from 1, even if its name
    // holds no number.
    return steps.empty() || steps.back().file != launch_screen ? 0 : size_t(std::max(number_in(steps.back().name), 1));
}

// A reference taken apart without a word, should it be none.
Resolver::Wanted Resolver::known(const std::string& text, std::pair<size_t, size_t> place)
{
    // Taking apart complains when it fails, so the list is put back as it was. The steps are
    // emptied then too, and callers can test steps or value instead of a flag.
    const std::vector<Complaint> before = complaints;
    Wanted wanted;
    if (!take_apart(trimmed(text.substr(place.first + 1, place.second - place.first - 1)), wanted)) wanted = {};
    complaints = before;
    return wanted;
}

// What one reference names, and nothing else.
Resolver::Wanted Resolver::alone(const std::string& data)
{
    const std::string text = marked(data);
    const auto found = references_in(text);
    // The reference has to fill the text from the first character to the last. "OLD(...)" or a sum
    // therefore names nothing here, and target and the subtotals treat it as having no known type.
    const bool is_alone = found.size() == 1 && found[0].first == 0 && found[0].second + 1 == text.size();
    return is_alone ? known(text, found[0]) : Wanted{};
}

// Gives the numbers of the questions whose answers are compared with a day, so that a date can be
// asked for. A question used twice is in the list twice.
std::vector<size_t> Resolver::questions_for_days(bool orders_by_day)
{
    if (select_file_.empty()) choose_select_file();
    std::vector<size_t> found;
    const auto add = [&found](const Wanted& with, const Wanted& answer) {
        if (with.value && with.value->tells_day() && answer.question()) found.push_back(answer.question());
    };
    for (size_t line = 1; line <= report_.count(rgp_filter_target); ++line)
        add(alone(report_.at(rgp_filter_data, line)), alone(report_.at(rgp_filter_target, line)));
    for (const u16 prompt : {rgp_body_data, rgp_filter_data})  // "if day of si >= 1 of screen"
        for (size_t line = 1; line <= report_.count(prompt); ++line) {
            const std::string text = marked(report_.at(prompt, line));
            const auto places = references_in(text);
            for (size_t n = 1; n < places.size(); ++n) {
                const size_t behind = places[n - 1].second + 1;
                // Two neighbours belong together only if a comparison alone is between them. In
                // "day of si >= 1 of screen" that is ">=", while an AND or a bracket breaks the
                // pair.
                const std::string sign = trimmed(text.substr(behind, places[n].first - behind));
                if (!sign.empty() && sign.find_first_not_of(comparisons) == sign.npos)
                    add(known(text, places[n - 1]), known(text, places[n]));
            }
        }
    for (const u16 end : {rgp_start_index_data, rgp_end_index_data})
        if (const size_t question = orders_by_day ? alone(report_.at(end)).question() : 0) found.push_back(question);
    return found;
}

bool Resolver::resolve_all(bool orders_by_day)
{
    complaints.clear();
    // Before any translation, because translating adds declarations as it goes.
    report_.clear(rgp_declarations);
    choose_select_file();
    prompt_ = rgp_select_file;
    line_ = 1;
    // The work goes on after this complaint, so the user sees everything that is wrong at once.
    if (!select_file_.empty() && names_.of_file(select_file_).empty())
        complain("There is no file \"" + select_file_ + "\".");

    translate_lines(report_, rgp_header_data, rgp_header_translation, Use::printed);
    translate_lines(report_, rgp_body_data, rgp_body_translation, Use::printed);
    report_.clear(rgp_body_hotspot_data);
    for (size_t line = 1; line <= report_.count(rgp_body_data); ++line)
        if (report_.is_yes(rgp_body_hot_spot, line))
            report_.put(rgp_body_hotspot_data, line, translated(report_.at(rgp_body_data, line), Use::linked));
    translate_lines(report_, rgp_index_segments, rgp_segment_translation, Use::compared);
    translate_lines(report_, rgp_filter_data, rgp_filter_translation, Use::compared);
    translate_lines(report_, rgp_launch_default, rgp_launch_default_translation, Use::printed);

    // With 0 for data there is no field to compare with, as for the beginning and end of the
    // index; whether a day is meant is then told by orders_by_day.
    const auto targets = [&](Lines& lines, u16 data, u16 typed, u16 translation) {
        lines.clear(translation);
        for (size_t line = 1; line <= lines.count(typed); ++line) {
            prompt_ = typed;
            line_ = line;
            if (trimmed(lines.at(typed, line)).empty()) continue;
            const Variable* const with = data ? alone(lines.at(data, line)).value : nullptr;
            const bool is_day = data ? with && with->tells_day() : orders_by_day;
            lines.put(translation, line, target(lines.at(typed, line), with, is_day));
        }
    };
    targets(report_, rgp_filter_data, rgp_filter_target, rgp_filter_target_translation);
    targets(report_, 0, rgp_start_index_data, rgp_start_index_translation);
    targets(report_, 0, rgp_end_index_data, rgp_end_index_translation);
    for (size_t n = 1; n <= report_.subtotals.size(); ++n) {
        Lines& subtotal = report_.subtotals[n - 1];
        // Everything complained of from here on belongs to this subtotal and gets its number at
        // the end of the loop. They count from 1, as 0 stands for the main form.
        const size_t before = complaints.size();
        translate_lines(subtotal, rgp_sub_break_data, rgp_sub_break_translation, Use::compared);
        targets(subtotal, rgp_sub_break_data, rgp_sub_target_data, rgp_sub_target_translation);
        for (size_t line = 1; line <= subtotal.count(rgp_sub_break_data); ++line) {
            const std::string& data = subtotal.at(rgp_sub_break_data, line);
            const Variable* const value = alone(data).value;
            const bool is_text = value && (value->tells_day() || value->type == rec::repvar::t_string);
            // A day or a text without an operator can't say when a group ends, so the user is told
            // to ask for the change instead.
            if (!is_text || !subtotal.at(rgp_sub_operator, line).empty()) continue;
            prompt_ = rgp_sub_break_data;
            line_ = line;
            complain("Say CHANGED(" + capitals(data) + "): a new group begins when it does.");
        }
        translate_lines(subtotal, rgp_sub_data_item, rgp_sub_data_translation, Use::printed);
        subtotal.clear(rgp_sub_hotspot_data);
        for (size_t line = 1; line <= subtotal.count(rgp_sub_data_item); ++line)
            if (subtotal.is_yes(rgp_sub_hot_spot, line))
                subtotal.put(rgp_sub_hotspot_data, line, translated(subtotal.at(rgp_sub_data_item, line), Use::linked));
        place_in_subtotal(complaints, before, n);
    }
    const size_t questions = std::max(report_.count(rgp_launch_patch), report_.count(rgp_launch_patch_row));
    if (last_question_ > questions)
        complaints.push_back({rgp_launch_patch, questions + 1,
                              "The answer to question " + std::to_string(last_question_) + " is used: type it here."});
    return complaints.empty();
}

// Translates one line without writing the script into the form. Complaints are added to those
// already there, and prompt_ and line_ stay on this line afterwards.
std::string Resolver::resolve_line(u16 prompt, size_t line)
{
    if (select_file_.empty()) choose_select_file();
    prompt_ = prompt;
    line_ = line;
    if (prompt == rgp_filter_target || prompt == rgp_sub_target_data) {
        const u16 data = prompt == rgp_filter_target ? rgp_filter_data : rgp_sub_break_data;
        const Variable* const with = alone(report_.at(data, line)).value;
        return target(report_.at(prompt, line), with, with && with->tells_day());
    }
    const bool is_compared = prompt == rgp_index_segments || prompt == rgp_filter_data ||
                             prompt == rgp_start_index_data || prompt == rgp_end_index_data ||
                             prompt == rgp_sub_break_data;
    return translated(report_.at(prompt, line), is_compared ? Use::compared : Use::printed);
}
