// Writes a report as a program of the report language.
#pragma once
#include <span>
#include "guards.h"
#include "layout.h"
#include "program.h"
#include "references.h"

struct TypeOf {  // what an expression makes
    u16 type = 0, size = 0;
    std::string fault;  // why it makes nothing
    bool is_text() const { return type == 9 || type == 10; }
};
TypeOf type_of(u16 database, const Definition& report, const std::string& expression);
// Names and sizes of sort columns: "_STRING" 14.
std::pair<const char*, u16> segment_type(u16 type);

// Whether the report's range goes from a day to another one.
bool orders_by_day(u16 database, const Definition& report, const std::string& select_file);

std::string own_company();             // as a report names those that it reads
std::string quoted(std::string text);  // as the compiler reads it back, whatever stands in it
std::vector<std::string> condition_lines(std::string condition);  // parted at its AND and OR

enum : u32 {  // letters of a subtotal's controls: "1" has the first bit above the lowest
    role_footer = 0x2,
    role_finish = 0x4,
    line_before = 0x8,
    line_after = 0x10,
    page_before = 0x20,
    page_after = 0x40,
    role_heading = 0x80,
    clears_totals = 0x100
};

struct Break;  // of a subtotal: its conditions

class Generator
{
public:
    // The report's references are resolved; columns of the sort learn their types here.
    Generator(u16 database, Definition& report, const std::string& select_file);
    std::string program();  // its lines, each with its tag
    std::vector<Complaint> complaints;
    std::string advice;  // on what runs, but hardly as it was meant

private:
    void read_choices();
    void advise_on_whole_amounts();
    void check_expressions();
    void check_masks();

    // One after the other, as they stand in the program
    void set_up();
    void declare();
    void open_selection();
    void start_up();
    void begin_run();
    void loop();
    void collect_sorted();
    void read_sorted();
    void read_directly();
    void print_record();
    void end_run();
    void print_data();
    void print_lines();
    void export_data();
    void stay_in_column(const std::string& value, i32 column, bool is_number);
    void filter();
    void breaks();
    void subtotals();
    void subtotal(size_t number);
    void header();
    void launch_screen();

    void code(const std::string& line);
    void lines(const std::vector<std::string>& all);
    void freeform(int section);
    bool fix_multi(std::string& text, bool use_subfield) const;
    std::string fixed(std::string text, bool use_subfield) const;
    std::vector<std::string> end_tests(const std::string& text) const;
    std::string end_tests(const Lines& lines, std::initializer_list<u16> prompts) const;
    std::string skip_others();
    void test_filter_of_lines();
    void add_to_total(const std::string& total, const std::string& value, bool is_text);
    void begin_empty(const std::string& statement, const std::string& variable, bool is_text);
    void assign_columns(bool only_lines);
    bool has_details() const;  // a line for each record
    bool descends() const { return begins(report_.at(rgp_sort_order), "D") || report_.is_yes(rgp_sort_order); }
    void print_detail(bool only_lines);
    void remember_values();
    void hot_spot(const std::string& data, const std::string& variable, const std::string& old = "");
    void open_databases();
    std::string comparison(const std::string& value, const std::string& how, const std::string& target) const;
    void add_conditions(Break& breaking, const Lines& subtotal, std::string joiner) const;
    std::vector<size_t> order_of_tests(bool headings) const;
    void end_with_larger(Break& breaking, std::span<const size_t> group_and_later) const;
    void end_with_sorted_above(Break& breaking) const;
    void subtotal_tests(const char* label, bool headings);
    bool is_line_column(size_t line) const;
    std::string header_value(const std::string& translation, bool is_grouped);
    bool has_role(size_t subtotal, u32 bit) const { return roles_[subtotal - 1] & bit; }
    size_t last_with(u32 role) const;  // of the subtotals; 0 = none
    struct SubtotalRow {
        std::string mask;
        std::vector<std::string> values;
        std::vector<std::string> printed;  // on this row and those above it
        size_t hot_spots = 0;              // there as well
    };
    void add_item(SubtotalRow& row, size_t subtotal, size_t line);
    std::string label_of(size_t subtotal) const;

    u16 database_;
    Definition& report_;
    std::string select_file_, text_;
    Layout layout_;
    std::vector<u32> roles_;                                   // of the subtotals
    std::vector<std::string> variables_;                       // of the body columns, "dbl_var(1)"
    std::vector<std::string> remembered_;                      // statements that keep values for OLD()
    std::vector<std::pair<size_t, size_t>> remembered_links_;  // subtotal and item whose click opens the last record
    std::map<std::string, size_t> printed_by_;                 // sums, and the first subtotal that prints them
    std::string index_file_, index_name_, range_, range_end_, range_start_;
    u16 range_type_ = 0;
    bool exports_ = false, wraps_ = false, is_sorted_ = false, has_filters_ = false, has_lines_ = false;
    bool sorts_lines_ = false, uses_changed_ = false, has_headings_ = false, many_databases_ = false;
    bool has_index_lines_ = false, prints_lines_ = false;
    char export_type_ = 0;
    size_t header_texts_ = 0;
};

// The report's file: its definition and its program. Without complaints it compiles.
struct Written {
    std::string text, right;  // that its files ask for, as the form has it
    std::vector<Complaint> complaints;
    std::string advice;
};
Written written_report(u16 database, Definition& report);
std::string refused_to_writer(const program::Program& made);  // empty = he may file it
std::string right_for(const program::Program& made, const std::string& select_file);
bool may_run(const Definition& report);
// The line of the form that a complaint is about, in words.
std::string complaint_text(const Complaint& complaint);
