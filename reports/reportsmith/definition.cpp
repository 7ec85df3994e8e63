// Reports in memory and in their files.
#include "definition.h"

// ---- Lines

const std::string& Lines::at(u16 prompt, size_t line) const
{
    // The result is a reference, so the empty answer has to outlive the call. A reference to a
    // real line holds only until its prompt is changed.
    static const std::string nothing;
    const auto found = prompts_.find(prompt);
    return found == prompts_.end() || line < 1 || line > found->second.size() ? nothing : found->second[line - 1];
}

size_t Lines::count(u16 prompt) const
{
    const auto found = prompts_.find(prompt);
    // The size is enough, because put and remove cut empty lines off the end.
    return found == prompts_.end() ? 0 : found->second.size();
}

std::string Lines::whole(u16 prompt) const
{
    std::string text;
    // Empty lines in between keep their marks: "A", "" and "B" become A, two marks, B, which
    // put_whole takes apart again.
    for (size_t line = 1; line <= count(prompt); ++line) text += (line > 1 ? "\xFF" : "") + at(prompt, line);
    return text;
}

void Lines::put(u16 prompt, size_t line, std::string text)
{
    std::vector<std::string>& lines = prompts_[prompt];
    if (line > lines.size()) {
        // An empty line behind the end would only be cut off again.
        if (text.empty()) return;
        lines.resize(line);
    }
    lines[line - 1] = std::move(text);
    while (!lines.empty() && lines.back().empty()) lines.pop_back();
}

void Lines::put_whole(u16 prompt, std::string_view text)
{
    // The old lines go first, so the text must not be a view into this same prompt.
    clear(prompt);
    for (size_t line = 1; !text.empty(); ++line) {
        // Both limits serve the last line, which has no mark behind it: end becomes the size, and
        // the whole rest is removed. A mark at the very end adds no line.
        const size_t end = std::min(text.find(line_mark), text.size());
        put(prompt, line, std::string(text.substr(0, end)));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

void Lines::remove(u16 prompt, size_t line)
{
    const auto found = prompts_.find(prompt);
    if (found == prompts_.end() || line < 1 || line > found->second.size()) return;
    // The lines below move up by one, in this prompt only. Prompts whose lines belong together
    // need the same call each.
    found->second.erase(found->second.begin() + long(line - 1));
    while (!found->second.empty() && found->second.back().empty()) found->second.pop_back();
}

bool Lines::is_yes(u16 prompt, size_t line) const { return begins(at(prompt, line), "Y"); }

std::vector<std::string> variable_lines(const Definition& report)
{
    std::vector<std::string> lines;
    std::string type;
    for (size_t line = 1; line <= report.count(rgp_variable_names); ++line) {
        // A type stays in force until another one is given: types "int", "", "double" beside names
        // "a", "b", "c" give "int a", "int b", "double c". Names above the first type are left
        // out.
        if (!report.at(rgp_variable_types, line).empty()) type = report.at(rgp_variable_types, line);
        if (!type.empty() && !report.at(rgp_variable_names, line).empty())
            lines.push_back(type + " " + report.at(rgp_variable_names, line));
    }
    return lines;
}

std::vector<std::string> total_names(const Definition& report)
{
    std::vector<std::string> names;
    const auto add = [&names](const Lines& lines, u16 prompt) {
        for (size_t line = 1; line <= lines.count(prompt); ++line) {
            const std::string name = trimmed(lines.at(prompt, line));
            // Names keep the order in which they are first met, columns before subtotals. Blanks
            // around a name do not make it another one, but letter case does.
            if (!name.empty() && std::find(names.begin(), names.end(), name) == names.end()) names.push_back(name);
        }
    };
    add(report, rgp_body_total_names);
    for (const Lines& subtotal : report.subtotals) add(subtotal, rgp_sub_total_names);
    return names;
}

// ---- Subtotals

std::string packed_subtotal(const Lines& subtotal, size_t number)
{
    std::string packed = std::to_string(number);
    // Every part gets its mark, even an empty one, because unpacked_subtotal knows the parts by
    // position alone. Changing the order of subtotal_parts would therefore misread what is packed
    // already.
    for (const u16 part : subtotal_parts) {
        std::string text = subtotal.whole(part);
        // The packed text is itself one line of a prompt, so the marks between its inner lines
        // have to be different ones.
        std::replace(text.begin(), text.end(), line_mark, subtotal_line_mark);
        packed += subtotal_mark + text;
    }
    return packed;
}

Lines unpacked_subtotal(std::string_view packed)
{
    Lines subtotal;
    size_t at = packed.find(subtotal_mark);  // behind its number
    for (const u16 part : subtotal_parts) {
        // If the text ends early, the remaining parts stay empty.
        if (at == packed.npos) break;
        const size_t end = packed.find(subtotal_mark, at + 1);
        // In "2", mark, "AB", mark the marks stand at 1 and 4, so the part has 4 - 1 - 1 = 2
        // characters. The last part has no mark behind it and runs to the end.
        std::string text(packed.substr(at + 1, end == packed.npos ? end : end - at - 1));
        std::replace(text.begin(), text.end(), subtotal_line_mark, line_mark);
        subtotal.put_whole(part, text);
        at = end;
    }
    return subtotal;
}

bool is_subtotal(const Lines& subtotal)
{
    // A number alone does not count, as it is no part of the lines.
    return std::any_of(std::begin(subtotal_parts), std::end(subtotal_parts),
                       [&](u16 part) { return subtotal.count(part) != 0; });
}

WrittenIndex written_index(const std::string& text, const std::string& select_file)
{
    // A comma goes before " OF ". In "NUMBER OF SI" the " OF " stands at 6, so the name is the
    // first 6 characters and the file begins at 6 + 4 = 10. The place is found in capitals but cut
    // from the text as written.
    const size_t comma = text.find(','), of = capitals(text).find(" OF ");
    if (comma != text.npos) return {trimmed(text.substr(0, comma)), trimmed(text.substr(comma + 1))};
    if (of != text.npos) return {trimmed(text.substr(of + 4)), trimmed(text.substr(0, of))};
    return {select_file, trimmed(text)};
}

// ---- Attributes of launch prompts

constexpr const char* attribute_codes[] = {"IMG", "NIP", "NEC", "UCS", "ULC", "INS", "REQ", "DTE", "NRD", "YN",
                                           "UNI", "KBL", "MSG", "EDT", "FIL", "NGP", "SKP", "VAN", "MUL", "TME",
                                           "DC1", "DC2", "DC3", "DC4", "DC5", "GL",  "NSH", "UCL", "DIM", "NCR"};

// A code's bit is its place in the table: "NIP,REQ" gives 2 + 64 = 66. These numbers are filed
// with the report, so codes must keep their places and new ones go at the end, up to 32. Codes are
// found anywhere in the text, so none may be contained in another.
u32 action_bits(std::string_view codes)
{
    u32 bits = 0;
    for (u32 bit = 0; bit < std::size(attribute_codes); ++bit)
        if (codes.find(attribute_codes[bit]) != codes.npos) bits |= 1u << bit;
    return bits;
}

std::string action_codes(u32 bits)
{
    std::string codes;
    // The codes come out in the order of the table, whatever order they were typed in. Bits 30 and
    // 31 have no code and are dropped.
    for (u32 bit = 0; bit < std::size(attribute_codes); ++bit)
        if (bits >> bit & 1) codes += (codes.empty() ? "" : ",") + std::string(attribute_codes[bit]);
    return codes;
}

// ---- The file. Every line begins with a tag; captions and rules have an empty one

namespace
{

// One row serves both directions: section writes by it and read_definition finds the value again
// by the same tag.
struct Item {
    u16 prompt;
    const char *tag, *caption;
    bool is_read = true;  // translations are made anew at every filing
};
// The order of rows is the order in the file, while reading goes by tag alone. Tags must differ
// across all tables, since the first line with a tag wins. PW has to stay, because a text without
// PW-1 is refused.
constexpr Item globals[] = {
    {rgp_page_width, "PW", "Page width:"},           {rgp_page_length, "PL", "Page length:"},
    {rgp_footer_line, "FL", "Footer line:"},         {rgp_printer_setup, "PS", "Printer setup:"},
    {rgp_printer_exit, "PE", "Printer exit:"},       {rgp_which_module, "MO", "Which module:"},
    {rgp_print_detail, "DT", "Print detail:"},       {rgp_wrap_text, "WT", "Wrap text:"},
    {rgp_doublespace, "DS", "Doublespace text:"},    {rgp_graybar, "GB", "Graybar text:"},
    {rgp_data_export, "DE", "Data export:"},         {rgp_export_type, "ET", "Export type:"},
    {rgp_field_delimiter, "FD", "Field delimiter:"}, {rgp_subfield_delimiter, "SD", "Subfield delimiter:"},
};
// A table of its own, because the database names are written between it and the other globals.
constexpr Item dots[] = {{rgp_db_dot, "GD", "DB Dot:"}};
constexpr Item header[] = {
    {rgp_header_row, "R1", "Row:"},
    {rgp_header_col, "C1", "Col:"},
    {rgp_header_mask, "M1", "Mask:"},
    {rgp_header_data, "D1", "Data:"},
    {rgp_header_translation, "E1", "Translation:", false},
};
constexpr Item body[] = {
    {rgp_body_title, "T1", "Title:"},
    {rgp_body_mask, "M2", "Mask:"},
    {rgp_body_data, "D2", "Data:"},
    {rgp_body_translation, "E2", "Translation:", false},
    {rgp_body_hotspot_data, "HD", "Hotspot Data:"},
    {rgp_body_total_names, "A1", "Total names:"},
    {rgp_body_column, "C6", "Column:"},
    {rgp_body_hot_spot, "H1", "Hot Spot:"},
    {rgp_data_justification, "J1", "Data Justification:"},
    {rgp_title_justification, "J2", "Title Justification:"},
};
// Written once for each subtotal with its number behind the tag, so the controls of the second one
// are N1-2.
constexpr Item subtotal[] = {
    {rgp_sub_controls, "N1", "Controls:"},
    {rgp_sub_break_data, "D3", "Break on data:"},
    {rgp_sub_break_translation, "E3", "Translation:", false},
    {rgp_sub_operator, "O1", "Operator:"},
    {rgp_sub_target_data, "D4", "Target data:"},
    {rgp_sub_target_translation, "E4", "Translation:", false},
    {rgp_sub_and_or, "O3", "And/Or:"},
    {rgp_sub_row, "R2", "Row:"},
    {rgp_sub_col, "C2", "Col:"},
    {rgp_sub_data_item, "D5", "Data item:"},
    {rgp_sub_data_translation, "E5", "Translation:", false},
    {rgp_sub_hotspot_data, "HE", "Hotspot Data:"},
    {rgp_sub_total_names, "A2", "Total names:"},
    {rgp_sub_mask, "M3", "Mask:"},
    {rgp_sub_hot_spot, "H2", "Hot Spot:"},
    {rgp_sub_justify, "J3", "Justify:"},
};
constexpr Item selection[] = {
    {rgp_select_file, "S1", "Select file:"},
    {rgp_autoselect_file, "S6", "Autoselect file:"},
    {rgp_select_index, "S2", "Select index:"},
    {rgp_start_index_data, "S4", "Start Index Data:"},
    {rgp_start_index_translation, "E9", "Translation:", false},
    {rgp_end_index_data, "S5", "End Index Data:"},
    {rgp_end_index_translation, "EA", "Translation:", false},
    {rgp_index_segments, "D6", "Index segments:"},
    {rgp_segment_translation, "E6", "Translation:", false},
    {rgp_segment_types, "TA", "Segment types:"},
    {rgp_segment_sizes, "SA", "Segment sizes:"},
    {rgp_sort_order, "S3", "Sort order:"},
};
constexpr Item filters[] = {
    {rgp_filter_data, "D7", "Filter data:"},
    {rgp_filter_translation, "E7", "Translation:", false},
    {rgp_filter_operator, "O2", "Operator:"},
    {rgp_filter_target, "D8", "Target value:"},
    {rgp_filter_target_translation, "E8", "Translation:", false},
    {rgp_filter_and_or, "O4", "And/Or:"},
};
constexpr Item variables[] = {{rgp_variable_types, "VT", "Variable types:"},
                              {rgp_variable_names, "VN", "Variable names:"}};
// The action codes have no row: they are worked out from the prompt action after reading. The
// translation here is the one that is read back.
constexpr Item launch[] = {
    {rgp_launch_prompt_number, "NO", "Prompt number:"},
    {rgp_launch_patch_row, "R3", "Patch row:"},
    {rgp_launch_patch_col, "C3", "Patch col:"},
    {rgp_launch_patch_width, "WP", "Patch width:"},
    {rgp_launch_patch_depth, "DP", "Patch depth:"},
    {rgp_launch_patch, "M4", "Patch:"},
    {rgp_launch_mask_row, "R4", "Mask row:"},
    {rgp_launch_mask_col, "C4", "Mask col:"},
    {rgp_launch_mask_width, "WM", "Mask width:"},
    {rgp_launch_mask_depth, "DM", "Mask depth:"},
    {rgp_launch_mask, "M5", "Mask:"},
    {rgp_launch_scroll_width, "SW", "Scroll Width:"},
    {rgp_launch_patch_display, "PD", "Patch display:"},
    {rgp_launch_mask_display, "MD", "Mask display:"},
    {rgp_launch_prompt_action, "PA", "Prompt action:"},
    {rgp_launch_chars_allowed, "AL", "Characters allowed:"},
    {rgp_launch_default, "DF", "Default value:"},
    {rgp_launch_default_translation, "EF", "Translation:"},
    {rgp_launch_prompt_function, "PF", "Prompt function:"},
    {rgp_launch_help_row, "R5", "Help row:"},
    {rgp_launch_help_col, "C5", "Help col:"},
    {rgp_launch_help, "M6", "Help:"},
};
constexpr char end_of_line = '\4';  // in place of the mark between lines

class HeaderText
{
public:
    void banner() { text_ += "{        }!" + std::string(68, '*') + "\r\n"; }
    void gap() { text_ += "{        }!\r\n"; }
    // The empty tag makes read_definition pass over the line, so captions can be reworded freely.
    void caption(const char* what) { line("", " ", what); }
    // A field of the report: nothing in it may end its line.
    void line(std::string_view tag, const char* before, std::string value)
    {
        // The marks between lines are turned back on reading. Line breaks and zero bytes become
        // blanks for good, as the reader would take a break for the end of the line.
        for (char& c : value) {
            if (c == line_mark) c = end_of_line;
            if (c == '\r' || c == '\n' || !c) c = ' ';
        }
        // The tag field takes 10 characters, then come "!" and one blank, and read_definition
        // takes the value from the 12th position on. What stands before the value must therefore
        // begin with exactly one blank.
        text_ += tag_field(tag) + "!" + before + value + "\r\n";
    }
    template <size_t n>
    void section(const Lines& report, const Item (&items)[n], const std::string& number = "1")
    {
        // Empty prompts are written too, so PW-1 is there even in a report that has no page width.
        for (const Item& item : items) {
            caption(item.caption);
            line(item.tag + ("-" + number), " ", report.whole(item.prompt));
        }
    }
    void numbered(const Lines& report, const char* tag, u16 prompt)
    {
        // Empty lines in between are written as well: the reader stops at the first number that is
        // missing.
        for (size_t k = 1; k <= report.count(prompt); ++k) line(tag + std::to_string(k), " ", report.at(prompt, k));
    }
    std::string text_;
};

std::string with_slashes(const std::string& date)
{
    // "03152024" becomes "03/15/2024". A shorter text stays as it is; anything behind the eighth
    // character is dropped.
    return date.size() < 8 ? date : date.substr(0, 2) + "/" + date.substr(2, 2) + "/" + date.substr(4, 4);
}

}  // namespace

std::string tag_field(std::string_view name)
{
    std::string field = "{" + std::string(name.substr(0, 8));
    // Nine characters with the opening brace, so the closing one always stands at index 9, where
    // read_definition looks for it. A longer name is cut to 8.
    field.resize(9, ' ');
    return field + "}";
}

std::string written_definition(const Definition& report)
{
    HeaderText out;
    out.banner();
    out.line("B1", " ", report.at(rgp_file_name));
    out.line("B2", " ", report.at(rgp_report_name));
    out.gap();
    // The caption is part of the value here, and the reader cuts off as many characters as its own
    // caption has. The two must stay equally long, and the 13 blanks before the further lines are
    // one blank and the 12 characters of "Written By: ".
    out.line("B3-1", " Written By: ", report.at(rgp_written_by));
    for (size_t k = 2; k <= report.count(rgp_written_by); ++k)
        out.line("B3-" + std::to_string(k), "             ", report.at(rgp_written_by, k));
    out.gap();
    out.line("B4", " Version: ", report.at(rgp_version));
    out.gap();
    out.line("B5", " Written: ", with_slashes(report.at(rgp_written)));
    out.line("B6", " Revised: ", with_slashes(report.at(rgp_revised)));
    out.banner();
    out.caption(" Comments:");
    out.numbered(report, "B7-", rgp_comments);
    out.banner();
    out.gap();
    out.caption(" *** Global Parameters ***");
    out.section(report, globals);
    out.caption(" Database Names:");
    out.numbered(report, "DB-", rgp_database_names);
    out.section(report, dots);
    out.caption(" *** Header ***");
    out.section(report, header);
    out.gap();
    out.caption(" *** Body ***");
    out.section(report, body);
    out.gap();
    out.caption(" *** Subtotals ***");
    for (size_t n = 1; n <= report.subtotals.size(); ++n) {
        out.caption("Number:");
        // The reader counts subtotals by these lines, so a subtotal without one would be lost.
        out.line("TN-" + std::to_string(n), " ", std::to_string(n));
        out.section(report.subtotals[n - 1], subtotal, std::to_string(n));
    }
    out.gap();
    out.caption(" *** Select and sort ***");
    out.section(report, selection);
    out.gap();
    out.caption(" *** Data filters ***");
    out.section(report, filters);
    out.gap();
    out.caption(" *** Variable declaration ***");
    out.section(report, variables);
    out.caption(" *** Launch screen ***");
    out.section(report, launch);
    out.caption(" *** Freeform code ***");
    out.caption("Code Section:");
    out.line("FF-1", " ", report.whole(rgp_code_section));
    out.caption("Freeform Code:");
    // These lines all bear the same tag, so only their order tells them apart. The code section,
    // by contrast, goes into a single line.
    for (size_t line = 1; line <= report.count(rgp_freeform_code); ++line)
        out.line("FF-2", " ", report.at(rgp_freeform_code, line));
    // A member is not moved on return by itself, so without std::move the whole text would be
    // copied.
    return std::move(out.text_);
}

// All tags are gathered first and the prompts filled afterwards. The report should come in empty,
// because listing lines and subtotals are added behind those it has. On false it may already hold
// some lines of the listing.
bool read_definition(std::string_view text, Definition& report)
{
    std::map<std::string, std::string, std::less<>> tagged;
    std::vector<std::string> freeform;
    bool is_program = false;
    const auto next_line = [&text] {
        const size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
        return line;
    };
    while (!text.empty()) {
        const std::string_view line = next_line();
        // The shortest good line has 11 characters: the tag field and one more. Blank lines are
        // skipped, anything else without a tag field makes the text damaged. This holds for the
        // program's lines as well.
        if (line.size() < 11 || line[0] != '{' || line[9] != '}') {
            if (!trimmed(line).empty()) return false;
            continue;
        }
        const std::string tag = trimmed(line.substr(1, 8));
        // Once set it stays set: this line and all below belong to the listing, whole and with
        // their tags.
        is_program |= tag == "CODE" || line.find("*** Report code begins here. ***") != line.npos;
        if (is_program) {
            report.add(rgp_code_listing, std::string(line));
            continue;
        }
        // Only after the test for the program, whose lines may have empty tags and must be kept.
        if (tag.empty()) continue;
        if (line[10] != '!') return false;
        // A line that ends right behind its "!" has an empty value.
        const std::string_view value = line.substr(std::min<size_t>(12, line.size()));
        // The map keeps only the first value of a tag, so the lines of freeform code that share
        // this one are gathered apart.
        if (tag == "FF-2")
            freeform.emplace_back(value);
        else
            tagged.emplace(tag, value);
    }
    // B1 must be present but is not taken over: the file name in the report is left as the caller
    // has it.
    if (!tagged.contains("B1") || !tagged.contains("B2") || !tagged.contains("PW-1")) return false;

    const auto value_of = [&](const std::string& tag, const char* caption = "") -> std::string {
        const auto found = tagged.find(tag);
        if (found == tagged.end()) return {};
        std::string value = found->second;
        std::replace(value.begin(), value.end(), end_of_line, line_mark);
        // The caption is cut by its length, without a look at what stands there. A tag that is
        // missing gives an empty value.
        return value.substr(std::min(std::strlen(caption), value.size()));
    };
    const auto numbered = [&](const std::string& tag, u16 prompt, const char* caption = "") {
        for (size_t k = 1; tagged.contains(tag + std::to_string(k)); ++k)
            report.put(prompt, k, value_of(tag + std::to_string(k), caption));
    };
    const auto section = [&](Lines& lines, const auto& items, const std::string& number = "1") {
        for (const Item& item : items)
            if (item.is_read) lines.put_whole(item.prompt, value_of(item.tag + ("-" + number)));
    };
    report.put(rgp_report_name, 1, value_of("B2"));
    numbered("B3-", rgp_written_by, "Written By: ");
    report.put(rgp_version, 1, value_of("B4", "Version: "));
    std::string written = value_of("B5", "Written: ");
    // Undoes with_slashes: "03/15/2024" is kept as "03152024".
    written.erase(std::remove_if(written.begin(), written.end(), [](char c) { return c == '/' || c == ' '; }),
                  written.end());
    report.put(rgp_written, 1, written);
    numbered("B7-", rgp_comments);
    numbered("DB-", rgp_database_names);
    section(report, globals);
    section(report, dots);
    section(report, header);
    section(report, body);
    // Numbers have to run from 1 without a gap, so that subtotal n lands at n - 1 in the vector.
    for (size_t n = 1; tagged.contains("TN-" + std::to_string(n)); ++n)
        section(report.subtotals.emplace_back(), subtotal, std::to_string(n));
    section(report, selection);
    section(report, filters);
    section(report, variables);
    section(report, launch);
    // The file holds only the bits as a number, and the letters are made from it: 66 becomes
    // "NIP,REQ". Text that is no number counts as 0 and gives no codes.
    for (size_t line = 1; line <= report.count(rgp_launch_prompt_action); ++line)
        report.put(rgp_launch_action_codes, line,
                   action_codes(u32(std::strtoul(report.at(rgp_launch_prompt_action, line).c_str(), nullptr, 10))));
    report.put_whole(rgp_code_section, value_of("FF-1"));
    // Each line is put at its own place, because add does nothing with an empty text, and blank
    // lines within the code would vanish.
    for (size_t line = 0; line < freeform.size(); ++line) report.put(rgp_freeform_code, line + 1, freeform[line]);
    return true;
}
