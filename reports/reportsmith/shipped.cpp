// Reads the reports that a company is delivered with: a line for each column, question and condition.
//
//   report AGING "Aged receivables"           page 75 x 60 footer 57
//   from SI by NUMBER                         range A to B      sort A, B      descending
//   only BALANCE OF AR # 0 and                ask "Open on" date = TODAY OF SYSTEM "What it is for."
//   head 2 1 "Open on ' /  /   '" = DATA      variable doubleint rest
//   column 62 "Open" ###,###^## R hot total E = DATA
//   break CHANGED(CUSTOMER OF SI) 7           code 21
//     item 1 62 ###,###^## R = DATA             rest = 0
#include "shipped.h"
#include <fstream>
#include <sstream>

namespace
{

// Turns one line of a shipped report at a time into prompts of the Definition it refers to. line()
// picks a handler by the first word, and the handlers eat the remainder from the front with
// word(), take() and data(), so the order of their calls is the grammar. Repeated entries such as
// columns, conditions and headings go one below the last filled line of their prompt. Only
// subtotal and section carry over from one line of text to the next.
struct Reader {
    Definition& report;
    std::string rest;  // of the line
    // The break that item lines belong to, null outside one. It points into report.subtotals, so
    // it holds only until that vector grows; begin_break() sets it anew after each growth.
    Lines* subtotal = nullptr;
    // Empty while no code is being read. Otherwise indented lines are stored as code under this
    // section.
    std::string section;  // of own code

    // "text", `text` and 'text' with their quotes but the first kind's, otherwise up to the next blank.
    std::string word()
    {
        rest = trimmed(rest);
        if (rest.empty()) return {};
        size_t end;
        if (rest[0] == '"') {
            end = std::min(rest.find('"', 1), rest.size());
            const std::string text = rest.substr(1, end - 1);
            rest.erase(0, end + 1);
            return text;
        }
        // The closing quote is taken along, so a mask with blanks inside stays one word and still
        // has both quotes when it is stored.
        end = rest[0] == '`' || rest[0] == '\'' ? rest.find(rest[0], 1) + 1 : std::min(rest.find(' '), rest.size());
        const std::string text = rest.substr(0, end);
        rest.erase(0, end);
        return text;
    }
    // Eats the next word only if it is the expected one. Otherwise rest is put back, which lets a
    // caller try optional words in turn.
    bool take(const char* expected)
    {
        const std::string before = rest;
        if (word() == expected) return true;
        rest = before;
        return false;
    }
    // Takes everything behind the equals sign and leaves rest empty, so it has to be the last
    // thing read from a line. Without an equals sign the data is empty.
    std::string data() { return take("=") ? trimmed(std::exchange(rest, {})) : ""; }

    void page();
    void selection();
    void only();
    void question();
    void heading();
    void column();
    void begin_break();
    void item();
    bool line(const std::string& text);
};

void Reader::page()
{
    report.put(rgp_page_width, 1, word());
    take("x");
    report.put(rgp_page_length, 1, word());
    if (take("footer")) report.put(rgp_footer_line, 1, word());
}

void Reader::selection()
{
    // Divided by position and not by word(), because either side may hold several words. Without "
    // by " the whole text is the file and no index is put.
    const size_t by = rest.find(" by ");
    report.put(rgp_select_file, 1, trimmed(rest.substr(0, by)));
    if (by != rest.npos) report.put(rgp_select_index, 1, trimmed(rest.substr(by + 4)));
}

// Splits a condition into data, operator, target and the joiner to the next condition. "BALANCE OF
// AR # 0 and" gives "BALANCE OF AR", "#", "0" and "AND". The joiner comes off first, else it would
// end up in the target.
void Reader::only()
{
    const size_t line = report.count(rgp_filter_data) + 1;
    for (const char* joiner : {" and", " or"})
        if (rest.ends_with(joiner)) {
            report.put(rgp_filter_and_or, line, capitals(trimmed(joiner)));
            rest = rest.substr(0, rest.rfind(joiner));
        }
    size_t at = rest.size(), length = 0, depth = 0;
    // The first operator that stands as a word of its own outside parentheses divides the
    // condition: in "SUM(A = B) > 5" that is ">", since depth is 1 at the equals sign. A surplus
    // closing parenthesis leaves depth at 0 instead of wrapping round.
    for (size_t i = 0; i < rest.size() && !length; ++i) {
        depth += size_t(rest[i] == '(') - size_t(rest[i] == ')' && depth);
        if (depth || rest[i] != ' ') continue;
        const std::string sign = rest.substr(i + 1, rest.find(' ', i + 1) - i - 1);
        for (const char* known : {"=", "#", "<", ">", "<=", ">=", "$", "#$"})
            if (sign == known) at = i, length = sign.size();
    }
    report.put(rgp_filter_data, line, trimmed(rest.substr(0, at)));
    // Without an operator the whole condition has gone into the data, and operator and target stay
    // unset.
    if (!length) return;
    report.put(rgp_filter_operator, line, rest.substr(at + 1, length));
    report.put(rgp_filter_target, line, trimmed(rest.substr(at + 1 + length)));
}

void Reader::question()
{
    const std::string caption = word(), kind = word();
    std::string preset, help;
    if (take("=")) {
        // The last quote after a blank begins the help, so the preset may contain blanks and
        // quoted texts itself. A preset that ends in a quoted text therefore needs a help behind
        // it.
        const size_t quote = rest.rfind(" \"");
        preset = trimmed(rest.substr(0, quote));
        if (quote != rest.npos) {
            rest.erase(0, quote);
            help = word();
        }
    } else {
        help = word();
    }
    add_question(report, caption, kind, preset, help);
}

void Reader::heading()
{
    // The longer of the two prompts decides, so that a new item does not land beside one that has
    // only a row or only a mask.
    const size_t line = std::max(report.count(rgp_header_mask), report.count(rgp_header_row)) + 1;
    report.put(rgp_header_row, line, word());
    report.put(rgp_header_col, line, word());
    report.put(rgp_header_mask, line, word());
    report.put(rgp_header_data, line, data());
}

void Reader::column()
{
    const size_t line = report.count(rgp_body_column) + 1;
    report.put(rgp_body_column, line, word());
    const std::string title = word();
    if (!title.empty()) report.put(rgp_body_title, line, "<<a=0>>" + title);
    report.put(rgp_body_mask, line, word());
    // Options may come in any order before the equals sign. What is neither total nor hot is taken
    // as a justification without a check and applies to the data and the title alike.
    while (!trimmed(rest).empty() && trimmed(rest)[0] != '=') {
        const std::string option = word();
        if (option == "total")
            report.put(rgp_body_total_names, line, word());
        else if (option == "hot")
            report.put(rgp_body_hot_spot, line, "Y");
        else
            for (const u16 prompt : {rgp_data_justification, rgp_title_justification}) report.put(prompt, line, option);
    }
    report.put(rgp_body_data, line, data());
}

void Reader::begin_break()
{
    subtotal = &report.subtotals.emplace_back();
    std::string controls;
    // Peels numbers off the end, the last one first, and puts each in front of those already
    // found: "X 2 7" leaves "X" and the controls "27". It stops at the first word that is not all
    // digits, so numbers inside the condition stay there.
    while (true) {
        const std::string text = trimmed(rest);
        const size_t blank = text.rfind(' '), from = blank == text.npos ? 0 : blank + 1;
        if (text.empty() || text.find_first_not_of("0123456789", from) != text.npos) break;
        controls = text.substr(from) + controls;
        rest = text.substr(0, from);
    }
    subtotal->put(rgp_sub_controls, 1, controls);
    subtotal->put(rgp_sub_break_data, 1, trimmed(rest));
}

void Reader::item()
{
    // An item without a break above it is passed over, and line() still reports it as understood.
    if (!subtotal) return;
    const size_t line = subtotal->count(rgp_sub_row) + 1;
    subtotal->put(rgp_sub_row, line, word());
    subtotal->put(rgp_sub_col, line, word());
    subtotal->put(rgp_sub_mask, line, word());
    while (!trimmed(rest).empty() && trimmed(rest)[0] != '=') {
        const std::string option = word();
        if (option == "total")
            subtotal->put(rgp_sub_total_names, line, word());
        else if (option == "hot")
            subtotal->put(rgp_sub_hot_spot, line, "Y");
        else
            subtotal->put(rgp_sub_justify, line, option);
    }
    subtotal->put(rgp_sub_data_item, line, data());
}

// False only for an unknown first word. Missing or odd values behind a known word are not
// reported.
bool Reader::line(const std::string& text)
{
    if (trimmed(text).empty() || trimmed(text).starts_with("//")) return true;
    rest = text;
    // Has to come before the first word is looked at, as code may begin with a word like page or
    // item. Outside a code section indentation means nothing, which is why items may be indented
    // below their break.
    if (text[0] == ' ' && !section.empty()) {
        const size_t line = report.count(rgp_freeform_code) + 1;
        report.put(rgp_freeform_code, line, trimmed(text));
        report.put(rgp_code_section, line, section);
        return true;
    }
    const std::string what = word();
    // Blank lines and // lines have returned by now, so they part neither items from their break
    // nor code from its section. Any other line does, apart from item for the break.
    if (what != "item") subtotal = nullptr;
    section.clear();
    if (what == "report") {
        report.put(rgp_file_name, 1, word());
        report.put(rgp_report_name, 1, word());
    } else if (what == "page") {
        page();
    } else if (what == "right") {
        report.put(rgp_which_module, 1, word());
    } else if (what == "from") {
        selection();
    } else if (what == "range") {
        const size_t to = rest.find(" to ");
        report.put(rgp_start_index_data, 1, trimmed(rest.substr(0, to)));
        if (to != rest.npos) report.put(rgp_end_index_data, 1, trimmed(rest.substr(to + 4)));
    } else if (what == "sort") {
        // Only a comma followed by a blank separates: "A, B" adds two segments, "A,B" a single
        // one.
        for (size_t at; !rest.empty(); rest.erase(0, at + 2)) {
            at = std::min(rest.find(", "), rest.size());
            report.add(rgp_index_segments, trimmed(rest.substr(0, at)));
            if (at == rest.size()) break;
        }
    } else if (what == "descending") {
        report.put(rgp_sort_order, 1, "D");
    } else if (what == "only") {
        only();
    } else if (what == "ask") {
        question();
    } else if (what == "head") {
        heading();
    } else if (what == "column") {
        column();
    } else if (what == "break") {
        begin_break();
        return true;
    } else if (what == "item") {
        item();
    } else if (what == "variable") {
        // The type is added first, and its line number then places the name beside it.
        report.add(rgp_variable_types, word());
        report.put(rgp_variable_names, report.count(rgp_variable_types), trimmed(rest));
    } else if (what == "code") {
        section = word();
    } else {
        return false;
    }
    return true;
}

}  // namespace

// Below the one before it.
void add_question(Definition& report, const std::string& caption, const std::string& kind, const std::string& preset,
                  const std::string& help)
{
    const QuestionKind* found = question_kind(kind);
    // An unknown kind is no fault: the first entry of question_kinds serves instead.
    if (!found) found = question_kinds;
    // Counted by rows, because complete_question() leaves no question without one, while a caption
    // may be empty.
    const size_t line = report.count(rgp_launch_patch_row) + 1;
    report.put(rgp_launch_patch, line, caption);
    report.put(rgp_launch_default, line, preset);
    report.put(rgp_launch_help, line, help);
    report.put(rgp_launch_prompt_action, line, std::to_string(found->action));
    report.put(rgp_launch_action_codes, line, action_codes(u32(found->action)));
    complete_question(report, line, *found);
}

void complete_question(Definition& report, size_t line, const QuestionKind& kind)
{
    const QuestionPlace place{int(line)};
    const std::pair<u16, std::string> values[] = {{rgp_launch_patch_row, std::to_string(place.y)},
                                                  {rgp_launch_patch_col, std::to_string(place.caption_x)},
                                                  {rgp_launch_patch_width, std::to_string(place.caption_width)},
                                                  {rgp_launch_patch_depth, std::to_string(place.depth)},
                                                  {rgp_launch_mask_row, std::to_string(place.y)},
                                                  {rgp_launch_mask_col, std::to_string(place.value_x)},
                                                  {rgp_launch_mask_width, std::to_string(kind.width)},
                                                  {rgp_launch_mask_depth, std::to_string(place.depth)},
                                                  {rgp_launch_mask, kind.mask},
                                                  {rgp_launch_scroll_width, std::to_string(kind.width)},
                                                  {rgp_launch_prompt_action, std::to_string(kind.action)},
                                                  {rgp_launch_help_row, std::to_string(place.help_y)},
                                                  {rgp_launch_help_col, std::to_string(place.help_x)}};
    // Only gaps are filled, so values put before the call win and a second call changes nothing.
    for (const auto& [prompt, value] : values)
        if (report.at(prompt, line).empty()) report.put(prompt, line, value);
}

void place_questions(Definition& report)
{
    const size_t last = std::max(report.count(rgp_launch_patch), report.count(rgp_launch_mask));
    for (size_t line = 1; line <= last; ++line) {
        if (!report.at(rgp_launch_patch_row, line).empty()) continue;
        // The kind is worked out from the action codes, a date before yes or no, and everything
        // else counts as text. The result is used unchecked, so these three names must stay in
        // question_kinds.
        const u32 bits = action_bits(report.at(rgp_launch_action_codes, line));
        complete_question(report, line, *question_kind(bits & PA_DATE ? "date" : bits & PA_YES_NO ? "yes_no" : "text"));
    }
}

// The report is filled while reading, so after false it may hold the lines before the fault.
bool read_shipped(const std::string& path, Definition& report, std::string& fault)
{
    std::ifstream in(path);
    Reader reader{report, {}, nullptr, {}};
    std::string text;
    for (int number = 1; std::getline(in, text); ++number)
        if (!reader.line(text)) {
            fault = path + ":" + std::to_string(number) + ": unknown line \"" + trimmed(text) + "\"";
            return false;
        }
    // A file that cannot be opened yields no lines and ends here too, with the same fault.
    if (report.at(rgp_file_name).empty()) {
        fault = path + ": begins with: report NAME \"Title\"";
        return false;
    }
    if (report.at(rgp_page_width).empty()) {
        report.put(rgp_page_width, 1, "75");
        report.put(rgp_page_length, 1, "60");
        report.put(rgp_footer_line, 1, "58");
    }
    // Comes last because the rule needs the page width, and the usual items go below the headings
    // the text brought along.
    add_usual_heading(report);
    return true;
}

void add_usual_heading(Definition& report)
{
    // For a width of 75 this is "LINE(75)". The table below borrows its characters, so the string
    // has to outlive it.
    const std::string rule = "LINE(" + report.at(rgp_page_width) + ")";
    const struct {
        const char *row, *column, *mask, *data;
    } items[] = {{"1", "1", "<<s=14,a=0>>~", "report_title()"},
                 {"1", "R", "~", "letterhead(1)"},
                 {"3", "R", "Page ~", "_PAGE"},
                 {"5", "1", "TITLE BAR", "TITLE BAR"},
                 {"6", "1", rule.c_str(), ""}};
    // Appends without looking for items already there, so a second call would double the heading.
    for (const auto& item : items) {
        const size_t line = std::max(report.count(rgp_header_mask), report.count(rgp_header_row)) + 1;
        report.put(rgp_header_row, line, item.row);
        report.put(rgp_header_col, line, item.column);
        report.put(rgp_header_mask, line, item.mask);
        report.put(rgp_header_data, line, item.data);
    }
}
