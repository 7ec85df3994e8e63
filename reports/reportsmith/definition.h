// A report as its user describes it: the prompts of the designer's form, each with its lines.
#pragma once
#include <map>
#include <string>
#include <vector>
#include "plain_text.h"
#include "workspace.h"

enum : u16 {  // prompts of the form. A translation stands behind the data that it was made from
    rgp_fixed_text = 3,
    rgp_mode,
    rgp_today,
    rgp_now,
    rgp_report_name = 8,
    rgp_directory,
    rgp_file_name,
    rgp_written_by,
    rgp_db_dot,
    rgp_database_names,
    rgp_version = 15,
    rgp_written,
    rgp_revised,
    rgp_page_width,
    rgp_page_length,
    rgp_footer_line,
    rgp_printer_setup,
    rgp_printer_exit,
    rgp_which_module,
    rgp_print_detail,
    rgp_wrap_text,
    rgp_doublespace,
    rgp_graybar,
    rgp_data_export,
    rgp_export_type,
    rgp_field_delimiter,
    rgp_subfield_delimiter,
    rgp_comments,
    rgp_header_row = 34,
    rgp_header_col,
    rgp_header_data,
    rgp_header_translation,
    rgp_header_mask,
    rgp_body_column = 40,
    rgp_body_data,
    rgp_body_translation,
    rgp_body_types,
    rgp_body_hotspot_data,
    rgp_body_total_names,
    rgp_body_mask,
    rgp_data_justification,
    rgp_body_hot_spot,
    rgp_body_title,
    rgp_title_justification,
    rgp_subtotal_number = 52,
    rgp_subtotal_loaded,
    rgp_subtotal_store,
    rgp_subtotal_count,
    rgp_sub_controls = 62,
    rgp_sub_break_data,
    rgp_sub_break_translation,
    rgp_sub_operator,
    rgp_sub_target_data,
    rgp_sub_target_translation,
    rgp_sub_and_or,
    rgp_sub_row = 70,
    rgp_sub_col,
    rgp_sub_data_item,
    rgp_sub_data_translation,
    rgp_sub_hotspot_data,
    rgp_sub_total_names,
    rgp_sub_mask,
    rgp_sub_hot_spot,
    rgp_sub_justify,
    rgp_select_file = 80,
    rgp_autoselect_file,
    rgp_select_index,
    rgp_start_index_data,
    rgp_start_index_translation,
    rgp_end_index_data,
    rgp_end_index_translation,
    rgp_sort_order,
    rgp_index_segments,
    rgp_segment_translation,
    rgp_segment_types,
    rgp_segment_sizes,
    rgp_variable_types = 93,
    rgp_variable_names,
    rgp_filter_data = 96,
    rgp_filter_translation,
    rgp_filter_operator,
    rgp_filter_target,
    rgp_filter_target_translation,
    rgp_filter_and_or,
    rgp_declarations = 103,
    rgp_launch_prompt_number,
    rgp_launch_patch_row,
    rgp_launch_patch_col,
    rgp_launch_patch_width,
    rgp_launch_patch_depth,
    rgp_launch_patch,
    rgp_launch_mask_row,
    rgp_launch_mask_col,
    rgp_launch_mask_width,
    rgp_launch_mask_depth,
    rgp_launch_mask,
    rgp_launch_scroll_width,
    rgp_launch_patch_display,
    rgp_launch_mask_display,
    rgp_launch_action_codes,
    rgp_launch_prompt_action,
    rgp_launch_chars_allowed,
    rgp_launch_default,
    rgp_launch_default_translation,
    rgp_launch_prompt_function,
    rgp_launch_help_row = 125,
    rgp_launch_help_col,
    rgp_launch_help,
    rgp_code_section = 129,
    rgp_freeform_code,
    rgp_code_listing = 132,
    rgp_last = rgp_code_listing
};

constexpr char line_mark = '\xFF', subtotal_mark = '\xFE', subtotal_line_mark = '\xFD';

class Lines
{
public:
    const std::string& at(u16 prompt, size_t line = 1) const;  // lines count from 1, those behind the last are empty
    size_t count(u16 prompt) const;                            // up to the last line with text
    std::string whole(u16 prompt) const;
    void put(u16 prompt, size_t line, std::string text);
    void add(u16 prompt, std::string text) { put(prompt, count(prompt) + 1, std::move(text)); }
    void put_whole(u16 prompt, std::string_view text);
    void clear(u16 prompt) { prompts_.erase(prompt); }
    void remove(u16 prompt, size_t line);
    bool is_yes(u16 prompt, size_t line = 1) const;

private:
    std::map<u16, std::vector<std::string>> prompts_;
};

struct Definition : Lines {
    std::vector<Lines> subtotals;  // their prompts 62 to 78
};
std::vector<std::string> variable_lines(const Definition& report);  // "doubleint rest,early"; a type holds on below
std::vector<std::string> total_names(const Definition& report);     // each once, of columns and subtotals

// All subtotals live in one prompt, a line each.
constexpr u16 subtotal_parts[] = {rgp_sub_controls,
                                  rgp_sub_break_data,
                                  rgp_sub_break_translation,
                                  rgp_sub_operator,
                                  rgp_sub_target_data,
                                  rgp_sub_target_translation,
                                  rgp_sub_and_or,
                                  rgp_sub_row,
                                  rgp_sub_col,
                                  rgp_sub_data_item,
                                  rgp_sub_data_translation,
                                  rgp_sub_hotspot_data,
                                  rgp_sub_total_names,
                                  rgp_sub_mask,
                                  rgp_sub_hot_spot,
                                  rgp_sub_justify};
std::string packed_subtotal(const Lines& subtotal, size_t number);
Lines unpacked_subtotal(std::string_view packed);
bool is_subtotal(const Lines& subtotal);  // something stands in it

// The text of a report begins with its definition. False: it is no report, or its lines are damaged.
std::string written_definition(const Definition& report);
bool read_definition(std::string_view text, Definition& report);
std::string tag_field(std::string_view name);  // "{PW-1    }"

// An index as people write it: "NUMBER", "NUMBER OF SI" or "SI,NUMBER". Without a file it is one of the selected file.
struct WrittenIndex {
    std::string file, name;
};
WrittenIndex written_index(const std::string& text, const std::string& select_file);

// The attribute codes of a launch prompt, as letters parted by commas and as bits.
u32 action_bits(std::string_view codes);
std::string action_codes(u32 bits);

inline i32 number_in(const std::string& text) { return i32(std::strtol(text.c_str(), nullptr, 10)); }
inline bool begins(const std::string& text, std::string_view start)  // letter case ignored
{
    return capitals(text.substr(0, start.size())) == start;
}
inline bool holds(const std::string& text, std::string_view part) { return capitals(text).find(part) != text.npos; }
