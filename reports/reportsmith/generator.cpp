// The front of a report's program: pages, variables, and the loop that selects its records.
#include "generator.h"
#include "guards.h"
#include "program.h"

namespace
{

// What declares the names that a report may use, for trying out its expressions.
std::string declarations(const Definition& report)
{
    // These names and types go along with those that Generator::declare writes. A function that is
    // declared only there would make a good expression fail in the trial.
    std::string text =
        "word MULTI,MULT1,DATA_\nstring data[10],date_scr[10]\nlword find_mmd()\ndoubleint "
        "find_gl(),find_inv(),find_name(),find_ap(),find_ar(),find_emp()\nstring "
        "which1(),which2(),whichn(),whichbit(),nonblank()\n";
    for (size_t line = 1; line <= report.count(rgp_declarations); ++line)
        text += report.at(rgp_declarations, line) + "\n";
    for (const std::string& line : variable_lines(report)) text += line + "\n";
    for (const std::string& name : total_names(report)) text += "double " + name + "\n";
    return text;
}

}  // namespace

// The compiler tells the type by the way in which it would print the value.
TypeOf type_of(u16 database, const Definition& report, const std::string& expression)
{
    using namespace program;
    std::vector<Fault> faults;
    const std::string known = declarations(report);
    // The expression stands right behind the declarations, so a fault on a line above this count
    // comes from the expression, and one up to it from the declarations.
    const u32 lines = u32(std::count(known.begin(), known.end(), '\n'));
    const bool is_statement_ = is_statement(expression);
    const std::string probe = is_statement_ ? with_data(expression, "DATA_")
                                            : "?"
                                              "?(" +
                                                  expression + ")";
    const auto made = compile(database, known + probe, faults);
    if (!made) {
        // A fault of the expression itself is told first. If there is none, the first fault of the
        // declarations has to do.
        for (const Fault& fault : faults)
            if (fault.line > lines) return {0, 0, fault.reason};
        return {0, 0, faults.empty() ? "It can't be compiled." : faults[0].reason};
    }
    // A statement shows no type of its own and counts as a number. check_expressions makes it text
    // when its mask says so.
    if (is_statement_) return {t_double, 8, ""};
    const auto& code = made->code;
    // Goes backwards to the last print, which is that of the expression, and looks at the
    // operation before it. A number is turned into text there; a value that is printed without
    // such a step is text already. The low byte of a word holds the operation.
    for (size_t at = code.size(); at-- > 2;) {
        if (Op(code[at] & 255) != Op::print) continue;
        const Op before = Op(code[at - 1] & 255);
        if (before == Op::whole_to_text) return {t_doubleint, 8, ""};
        if (before == Op::real_to_text) return {t_double, 8, ""};
        break;
    }
    return {t_string, 255, ""};
}

// Folder and name in one, the form in which read_choices compares it with the first database of
// the report.
std::string own_company()
{
    const GBL* gbl = KRT_get_global();
    return std::string(ctext(gbl->G_dbpath).line()) + std::string(ctext(gbl->G_dbname).line());
}

// Answers the type and the bytes that a segment takes in the temporary index. collect_sorted
// writes both for the columns and the size again for the values, so they must agree. An unknown
// type gives an empty name and 0.
std::pair<const char*, u16> segment_type(u16 type)
{
    using namespace program;
    switch (type) {
        case t_void:
        case t_char:
        case t_uchar:
        case t_word:
        case t_unsigned:
            return {"_WORD", 2};
        case t_lword:
        case t_handle:
            return {"_LWORD", 4};
        case t_doubleint:
            return {"_DOUBLEINT", 8};
        case t_float:
            return {"_FLOAT", 4};
        case t_double:
            return {"_DOUBLE", 8};
        case t_string:
            return {"_STRING", 14};
        case t_buffer:
            return {"_BUFFER", 14};
        default:
            return {"", 0};
    }
}

// ---- Lines

void Generator::code(const std::string& line) { text_ += "{CODE    } " + line + "\r\n"; }

void Generator::lines(const std::vector<std::string>& all)
{
    for (const std::string& line : all) code(line);
}

// The places where a user's own lines go. One section may stand in several parts.
void Generator::freeform(int section)
{
    const std::string indent(49, ' '), number = std::to_string(section);
    code(indent + "! ZEL Freeform (" + number + ") - your code goes here. <<<<<<<<<<<<<<<<<<<<<<< Section " + number);
    // A section's number holds for the lines below it until another one is typed. With "5", "" and
    // "7" beside three lines, the first two go to section 5 and the third to 7.
    bool is_here = false;
    for (size_t line = 1; line <= report_.count(rgp_freeform_code); ++line) {
        const std::string& where = report_.at(rgp_code_section, line);
        if (!trimmed(where).empty()) is_here = trimmed(where) == number;
        std::string text = report_.at(rgp_freeform_code, line);
        if (!is_here || text.empty()) continue;
        // A line that was copied out of a program brings its tag along. The tag has ten
        // characters, and only what follows is kept, because code() puts a tag in front again.
        if (const size_t tag = text.find("{CODE    }"); tag != text.npos) text = trimmed(text.substr(tag + 10));
        code(indent + text);
    }
}

// In a reference to lines of the selected file: the line that the loop stands on.
bool Generator::fix_multi(std::string& text, bool use_subfield) const
{
    const std::string owner = ") OF " + select_file_;
    bool has_changed = false;
    const auto references = references_in(text);
    // Goes from the last reference to the first: "_SUBFIELD" is longer than "MULTI", and a change
    // further back leaves the positions of the earlier ones right.
    for (auto reference = references.rbegin(); reference != references.rend(); ++reference) {
        const std::string large = capitals(std::string_view(text).substr(0, reference->second));
        const size_t at = large.find("(MULTI", reference->first);
        if (at == large.npos) continue;
        const size_t closing = large.find(')', at);
        // Only lines of the selected file are meant. With TJ selected, "$ITEM(MULTI) OF TJ$"
        // becomes "$ITEM(MULT1) OF TJ$", while a reference to lines of SI stays as it is.
        if (closing == large.npos || large.compare(closing, owner.size(), owner) != 0) continue;
        text.replace(at + 1, 5, use_subfield ? "_SUBFIELD" : "MULT1");
        has_changed = true;
    }
    return has_changed;
}

std::string Generator::fixed(std::string text, bool use_subfield) const
{
    fix_multi(text, use_subfield);
    return text;
}

// Conditions that hold once MULT1 stands behind the last line of what the text reads.
std::vector<std::string> Generator::end_tests(const std::string& text) const
{
    std::vector<std::string> tests;
    for (const auto& [from, to] : references_in(text)) {
        std::string reference = text.substr(from, to - from + 1);
        // What doesn't read lines of the selected file can't tell where they end, and gives no
        // test.
        if (!fix_multi(reference, false)) continue;
        // "$AMOUNT($INCOME LINE(MULT1) OF SI$) OF TJ$" ends with the lines of the invoice.
        const size_t line = reference.find("(MULT1)"), own = reference.rfind('$', line);
        // A plain reference has its $ at 0 and is kept whole. Otherwise the inner one is cut out,
        // here "$INCOME LINE(MULT1) OF SI$", since the outer value says nothing about the end of
        // the lines.
        if (own) reference = reference.substr(own, reference.find('$', line) - own + 1);
        const size_t arrow = reference.find("->", reference.find("(MULT1)"));
        const bool is_link = arrow != reference.npos;
        // Behind an arrow stands a field of another record. The link in front of it tells whether
        // there is a line: "$ITEM(MULT1) OF TJ->NAME$" is tested as "eor($ITEM(MULT1) OF TJ$) #
        // 0".
        if (is_link) reference = reference.substr(0, arrow) + "$";
        const std::string test = is_link ? "eor(" + reference + ") # 0" : "chr(" + reference + ") = chr(0)";
        if (std::find(tests.begin(), tests.end(), test) == tests.end()) tests.push_back(test);
    }
    return tests;
}

// Joins the tests with "and", so the loop goes on as long as one of the values still has a line.
// Two tests make "if A and B break". An empty answer means that nothing here reads lines, and
// callers then write no loop.
std::string Generator::end_tests(const Lines& lines, std::initializer_list<u16> prompts) const
{
    std::vector<std::string> tests;
    for (const u16 prompt : prompts)
        for (size_t line = 1; line <= lines.count(prompt); ++line)
            for (const std::string& test : end_tests(lines.at(prompt, line)))
                if (std::find(tests.begin(), tests.end(), test) == tests.end()) tests.push_back(test);
    std::string condition;
    for (const std::string& test : tests) condition += (condition.empty() ? "if " : " and ") + test;
    return condition.empty() ? "" : condition + " break";
}

// ---- Construction

Generator::Generator(u16 database, Definition& report, const std::string& select_file)
    : database_(database), report_(report), select_file_(select_file), layout_(layout_of(report))
{
    // What is wrong goes into the complaints and doesn't stop the construction, so that one pass
    // gathers the faults of expressions, masks and file together.
    read_choices();
    check_expressions();
    check_masks();
    if (select_file_.empty()) complaints.push_back({rgp_select_file, 1, "Select a file to report on."});
}

void Generator::read_choices()
{
    const auto holds_lines = [this](const Lines& lines, std::initializer_list<u16> prompts) {
        for (const u16 prompt : prompts)
            for (size_t line = 1; line <= lines.count(prompt); ++line) {
                // A copy, because fix_multi writes into the text that it is asked about.
                std::string text = lines.at(prompt, line);
                if (fix_multi(text, false)) return true;
            }
        return false;
    };
    exports_ = report_.is_yes(rgp_data_export);
    // Zero stands for no export, 'F' for an export without a type, otherwise the first letter
    // counts in capitals: "csv" gives 'C'.
    export_type_ = !exports_                             ? '\0'
                   : report_.at(rgp_export_type).empty() ? 'F'
                                                         : char(std::toupper(uchar(report_.at(rgp_export_type)[0])));
    // Only an answer that begins with N turns wrapping off; an empty one leaves it on.
    wraps_ = !begins(report_.at(rgp_wrap_text), "N");
    is_sorted_ = report_.count(rgp_segment_translation) != 0;
    has_filters_ = report_.count(rgp_filter_translation) != 0;
    // Has to be known before the two pieces of advice below, which both depend on whether the
    // report is sorted by lines.
    sorts_lines_ = holds_lines(report_, {rgp_segment_translation});
    has_lines_ = holds_lines(report_, {rgp_body_translation, rgp_segment_translation, rgp_filter_translation,
                                       rgp_filter_target_translation});
    const auto is_of_lines = [this](std::string text) { return fix_multi(text, false); };
    bool adds_lines = false;
    for (size_t line = 1; line <= report_.count(rgp_body_total_names); ++line)
        adds_lines |=
            !report_.at(rgp_body_total_names, line).empty() && is_of_lines(report_.at(rgp_body_translation, line));
    // Looks for a filter on lines only where totals add up lines and the sort doesn't part them.
    // If several filters fit, the last one is named.
    for (size_t line = 1; adds_lines && !sorts_lines_ && line <= report_.count(rgp_filter_translation); ++line)
        if (is_of_lines(report_.at(rgp_filter_translation, line)))
            advice =
                "A document is listed, and added up, with all its lines when one of them fits.\xFE"
                "Sort by " +
                capitals(report_.at(rgp_filter_data, line)) + " to have only those that fit.";
    if (sorts_lines_) advise_on_whole_amounts();
    for (const Lines& subtotal : report_.subtotals) {
        // Stands in the order of the subtotals, so roles_[n - 1] belongs to subtotal n.
        roles_.push_back(btflag(subtotal.at(rgp_sub_controls).c_str()));
        has_headings_ |= (roles_.back() & role_heading) != 0;
        has_lines_ |= holds_lines(subtotal, {rgp_sub_data_translation, rgp_sub_break_translation});
        for (const u16 prompt : {rgp_sub_break_translation, rgp_sub_target_translation})
            uses_changed_ |= holds(subtotal.whole(prompt), "CHANGED(");
    }
    const std::string own = own_company();
    // A single database counts as many when it isn't the company itself, because it has to be
    // opened and closed in the same way. Without a known company, a single name doesn't count.
    many_databases_ = report_.count(rgp_database_names) > 1 ||
                      (report_.count(rgp_database_names) && !own.empty() && report_.at(rgp_database_names) != own);
}

// An invoice with two items has two entries on a list by item, and its amount is in the sum twice. An order has one vendor.
void Generator::advise_on_whole_amounts()
{
    bool by_goods = false;
    for (size_t line = 1; line <= report_.count(rgp_segment_translation); ++line) {
        std::string segment = report_.at(rgp_segment_translation, line);
        // One segment on lines is enough, unless it begins with given_first(, which doesn't part a
        // document into several entries here.
        by_goods |= fix_multi(segment, false) && !begins(segment, "given_first(");
    }
    const auto names = dictionary_of(database_);
    const std::string file = " OF " + select_file_ + "$";
    for (size_t line = 1; by_goods && line <= report_.count(rgp_body_total_names); ++line) {
        const std::string value = capitals(report_.at(rgp_body_translation, line));
        if (report_.at(rgp_body_total_names, line).empty() || !value.starts_with('$') || !value.ends_with(file))
            continue;
        // Cuts the bare name out: "$TOTAL AMOUNT OF TJ$" has 20 characters and " OF TJ$" has 7, so
        // the 12 after the first $ are left, "TOTAL AMOUNT". Only a variable without lines and
        // with two implied decimals brings the advice.
        const Variable* const whole = names->find(select_file_, value.substr(1, value.size() - file.size() - 1));
        if (whole && !whole->is_multi && whole->implied_decimals() == 2) advice = counts_again(*names, select_file_);
    }
}

// What an expression can't be worked out for is told. The others' types say how the program keeps their values.
void Generator::check_expressions()
{
    // Tries each translation that isn't empty, but complains at the prompt where the user typed
    // the expression. The callback gets the type even after a fault, when it is 0.
    const auto check = [this](const Lines& lines, u16 data, u16 translation, auto use) {
        for (size_t line = 1; line <= lines.count(translation); ++line) {
            if (lines.at(translation, line).empty()) continue;
            const TypeOf type = type_of(database_, report_, fixed(lines.at(translation, line), false));
            if (!type.fault.empty()) complaints.push_back({data, line, type.fault});
            use(line, type);
        }
    };
    const auto nothing = [](size_t, const TypeOf&) {};
    // Types of an earlier pass have to go, or lines that have since been emptied would keep
    // theirs.
    report_.clear(rgp_segment_types);
    report_.clear(rgp_segment_sizes);
    check(report_, rgp_index_segments, rgp_segment_translation, [this](size_t line, const TypeOf& type) {
        const auto [name, size] = segment_type(type.type);
        report_.put(rgp_segment_types, line, name);
        report_.put(rgp_segment_sizes, line, std::to_string(size));
    });
    u16 counts[10] = {};
    report_.clear(rgp_body_types);
    check(report_, rgp_body_data, rgp_body_translation, [&](size_t line, const TypeOf& type) {
        // A statement makes what its mask prints.
        const auto fields = fields_of(report_.at(rgp_body_mask, line));
        // type_of answers "number" for any statement. A first place in the mask that isn't of the
        // kind '#' makes it text after all.
        const bool is_text = type.is_text() || (is_statement(report_.at(rgp_body_translation, line)) &&
                                                !fields.empty() && fields[0].kind != '#');
        const u16 kind = is_text ? u16(9) : type.type;
        // Text is written with its length, so it becomes "9255"; a real number becomes "8".
        report_.put(rgp_body_types, line, std::to_string(kind) + (kind == 9 ? "255" : ""));
        const char* name = kind == 9 ? "str_var(" : kind == 8 ? "dbl_var(" : "dint_var(";
        // Lines that were skipped get an empty name, so that the place in variables_ remains the
        // line less one.
        variables_.resize(line);
        if (kind) variables_[line - 1] = name + std::to_string(++counts[kind]) + ")";
    });
    // Pieces of the layout without an expression need a place as well, even if it is empty.
    variables_.resize(std::max(variables_.size(), layout_.pieces.size()));
    check(report_, rgp_header_data, rgp_header_translation, nothing);
    check(report_, rgp_filter_data, rgp_filter_translation, nothing);
    check(report_, rgp_filter_target, rgp_filter_target_translation, nothing);
    check(report_, rgp_start_index_data, rgp_start_index_translation, nothing);
    check(report_, rgp_end_index_data, rgp_end_index_translation, nothing);
    check(report_, rgp_launch_default, rgp_launch_default_translation, nothing);
    for (size_t n = 1; n <= report_.subtotals.size(); ++n) {
        const Lines& subtotal = report_.subtotals[n - 1];
        // Remembers where this subtotal's complaints begin, so that its number is put on these and
        // not on earlier ones.
        const size_t before = complaints.size();
        check(subtotal, rgp_sub_break_data, rgp_sub_break_translation, nothing);
        check(subtotal, rgp_sub_target_data, rgp_sub_target_translation, nothing);
        check(subtotal, rgp_sub_data_item, rgp_sub_data_translation, nothing);
        place_in_subtotal(complaints, before, n);
    }
}

// One place for one value: otherwise the following columns would print each other's.
void Generator::check_masks()
{
    const auto check_places = [this](const Lines& lines, u16 mask, u16 translation) {
        for (size_t line = 1; line <= lines.count(translation); ++line) {
            const std::string& text = lines.at(mask, line);
            // A mask without any place is refused just like one with two. Masks or values that
            // stand alone are passed over.
            if (!text.empty() && !lines.at(translation, line).empty() && fields_of(text).size() != 1)
                complaints.push_back({mask, line, "The mask needs one place for its value: " + text});
        }
    };
    check_places(report_, rgp_body_mask, rgp_body_translation);
    for (size_t n = 1; n <= report_.subtotals.size(); ++n) {
        const size_t before = complaints.size();
        check_places(report_.subtotals[n - 1], rgp_sub_mask, rgp_sub_data_translation);
        place_in_subtotal(complaints, before, n);
    }
}

std::string Generator::program()
{
    text_.clear();
    header_texts_ = 0;
    // Lets a method write into an empty text_ and takes the result out, then puts back what stood
    // there before. In this way a section can be written early and placed late.
    const auto section = [this](void (Generator::*write)()) {
        const std::string before = std::exchange(text_, {});
        (this->*write)();
        return std::exchange(text_, before);
    };
    // Later sections know what the declarations have to hold.
    remember_values();
    // Written before declare(), which needs the number of header texts for the size of hd_str, and
    // added to the program only behind the subtotals.
    const std::string page = section(&Generator::header);
    text_ = "{        }!\r\n{        }!" + std::string(68, '*') +
            "\r\n{        }! *** Report code begins here. ***\r\n{        }!\r\n";
    set_up();
    declare();
    open_selection();
    start_up();
    begin_run();
    // Comes after open_selection(), which finds the index, its file and the type of the range that
    // the loop is built from.
    loop();
    end_run();
    print_data();
    filter();
    breaks();
    subtotals();
    text_ += page;
    launch_screen();
    return std::move(text_);
}

// ---- Declarations

void Generator::set_up()
{
    // An empty prompt takes the usual value. Anything typed counts as at least 1, so that a zero
    // or a word can't make a page without lines.
    const auto number = [this](u16 prompt, int usual) {
        const std::string& text = report_.at(prompt);
        return text.empty() ? usual : std::max(number_in(text), 1);
    };
    layout_.max_width = std::max({layout_.max_width, u32(number(rgp_page_width, 80)), 80u});
    const bool is_wide = export_type_ == 'C' || export_type_ == 'Q';
    const int length = exports_ ? 66 : number(rgp_page_length, 66),
              footer = exports_ ? 66 : number(rgp_footer_line, 58) - 1;
    // Up to 200 columns get a width of 500, and beyond that twice the width and 100 more, so 250
    // columns give 600.
    const u32 width = exports_                   ? (is_wide ? 4000u : 1000u)
                      : layout_.max_width <= 200 ? 500u
                                                 : 2 * layout_.max_width + 100;
    lines({"pagelength(" + std::to_string(length) + ")", "bodylength(" + std::to_string(footer) + ")",
           "pagewidth(" + std::to_string(width) + ")"});
    if (!exports_) code("header(header)");
    if (!exports_ && last_with(role_footer)) code("footer(footer)");
    if (!exports_ && last_with(role_finish)) code("finish(finish)");
    code("screen(screen)");
}

void Generator::declare()
{
    size_t hot_spots = 0;
    // A hot spot in the body counts only when its value has a column to stand in.
    for (size_t line = 1; line <= report_.count(rgp_body_hot_spot); ++line)
        hot_spots += report_.is_yes(rgp_body_hot_spot, line) && number_in(report_.at(rgp_body_column, line));
    for (const Lines& subtotal : report_.subtotals) {
        size_t own = 0;
        for (size_t line = 1; line <= subtotal.count(rgp_sub_hot_spot); ++line)
            own += subtotal.is_yes(rgp_sub_hot_spot, line);
        // The body and the subtotals share hot_var, which is made for the largest of them and not
        // for their sum: 3 in the body and 5 in a subtotal give 5.
        hot_spots = std::max(hot_spots, own);
    }
    lines({"", "void screen(),repaint(),tmpidx(),ini_report(),unhelp(),msg_window(),pause()",
           "void put_prompt(),put_scr_title(),put_scr_pmt(),put_status(),rcwrt(),rcwrtd()",
           std::string("void fdput(),lock_title()") + (uses_changed_ ? ",hold_changed()" : "") +
               (many_databases_ ? ",close_database(),close_all_databases()" : "")});
    std::string used;
    if (report_.count(rgp_printer_setup) || report_.count(rgp_printer_exit)) used += ",ptr_set_string()";
    if (exports_)
        used += ",using()";
    else if (hot_spots)
        used += ",get_hotspot(),get_hotspot_ex()";
    // Every name was added with a comma in front, and the first comma is dropped here.
    if (!used.empty()) code("void " + used.substr(1));
    lines({"word priv_ok(),get_file_id(),srhs(),rpt_dest(),sel_handle,idx_handle,tmp_handle",
           "word reject_data,prompts_loaded,group_headings,data_selected,gb_row,device",
           "word open_database(),dadfil(),selfile_id,db_id,MULTI,MULT1", "unsigned datefunc()",
           "lword selMMD,find_mmd()", "doubleint selDMA,find_gl(),find_inv(),find_name()",
           "doubleint find_ap(),find_ar(),find_emp(),find_dma()",
           "string which1(),which2(),whichn(),whichbit(),nonblank(),stodt(),date_scr[10]",
           "string print_detail[1],field_del[10],subfield_del[10],scr[200]",
           "string export_type[1],hd_str(" + std::to_string(std::max<size_t>(header_texts_, 10)) + ")[60],ofd_str(" +
               std::to_string(std::max<size_t>(remembered_links_.size(), 10)) + ")[20]"});
    for (size_t line = 1; line <= report_.count(rgp_declarations); ++line)
        if (!report_.at(rgp_declarations, line).empty()) code(report_.at(rgp_declarations, line));
    if (wraps_) code("string linebreakxc(),lb_test[10]");
    // An export keeps no values for printing, so it needs neither these variables nor hot_var.
    if (!exports_) {
        const struct {
            const char *type, *name;
        } kinds[] = {{"double", "dbl_var("}, {"doubleint", "dint_var("}, {"string", "str_var("}};
        for (const auto& kind : kinds) {
            // The numbers of a kind run from 1 without gaps, so the count of its names is also the
            // size of its array.
            const auto count = std::count_if(variables_.begin(), variables_.end(),
                                             [&](const std::string& name) { return name.starts_with(kind.name); });
            if (count)
                code(std::string(kind.type) + " " + kind.name + std::to_string(count) + ")" +
                     (kind.name[0] == 's' ? "[255]" : ""));
        }
        if (hot_spots) code("string hot_var(" + std::to_string(hot_spots) + ")[60]");
    }
    // Totals are numbers, whatever is added to them.
    for (const std::string& name : total_names(report_)) code("double " + name);
    lines(variable_lines(report_));
    freeform(1);
    const std::string& module = report_.at(rgp_which_module);
    if (!module.empty() && module[0] != '0') {
        std::string area = "1L<<" + module;
        // Modules count from 1 and bits from 0, so the digit behind "1L<<" goes down by one:
        // module 3 asks for "1L<<2". Module 6 has a bit of its own.
        if (module[0] == '6')
            area = "1L<<28";
        else
            --area[4];
        lines({"", "if priv_ok(" + area + ",0,32) = 0 unhelp(): end"});
    }
    code(exports_ ? "_ENVIRONMENT = (1<<10)" : "_CENTER = " + std::to_string(layout_.max_width / 2));
}

static Record opened_index(u16 database, const WrittenIndex& index)  // empty: there is none
{
    const std::string name = "INDEX " + index.name + " OF " + index.file;
    // Both the file and the index must be known in the dictionary before ixopen is tried;
    // otherwise the answer is empty.
    const u16 file = dadfil(database, index.file.c_str()), number = doldol(database, name.c_str());
    return Record(file && number ? ixopen(database, file, number) : nullptr);
}

// A range is compared with the first segment of the index only, so its type decides how the limits
// are converted. The index has to be open.
static u16 type_of_range(MMD* index) { return reinterpret_cast<const IXD*>(index->MMD_buf)->type[0]; }

bool orders_by_day(u16 database, const Definition& report, const std::string& select_file)
{
    const WrittenIndex order = written_index(trimmed(report.at(rgp_select_index)), select_file);
    const Record index = order.name.empty() ? Record() : opened_index(database, order);
    // No order, or an index that can't be opened, answers false.
    return index && type_of_range(index) == COLUMN_DATE;
}

void Generator::open_selection()
{
    const WrittenIndex index = written_index(trimmed(report_.at(rgp_select_index)), select_file_);
    index_file_ = capitals(index.file);
    index_name_ = index.name;
    const bool has_range = report_.count(rgp_start_index_translation) || report_.count(rgp_end_index_translation);
    if (index_name_.empty() && has_range) index_name_ = "1";  // a range needs an order
    const std::string order = index_name_.empty() ? "" : " by " + index_name_;
    // An index of another file needs two handles: idx_handle walks through the entries, and
    // sel_handle reads the records that they lead to. The id of the selected file is kept to
    // recognize those records.
    if (index_file_ != select_file_)
        lines({"sel_handle = open_select(" + select_file_ + ")",
               "idx_handle = open_select(" + index_file_ + order + ")",
               "selfile_id = dadfil(_DBAPL," + quoted(select_file_) + ")"});
    else
        code("sel_handle = open_select(" + select_file_ + order + ")");
    if (is_sorted_) code("tmp_handle = open_select(" + select_file_ + " by temp)");

    if (index_name_.empty()) return;
    // Opened while the program is being written, to learn the type of the range and whether the
    // index has entries for lines. A missing index is a complaint here instead of a failure in the
    // report.
    const Record handle = opened_index(database_, {index_file_, index_name_});
    if (!handle) {
        complaints.push_back(
            {rgp_select_index, 1, "Index " + index_name_ + " of file " + index_file_ + " Doesn't exist."});
        return;
    }
    range_type_ = type_of_range(handle);
    has_index_lines_ = is_subnum(handle) != 0;
}

void Generator::start_up()
{
    freeform(2);
    lines({"prompts_loaded = 0", "screen(1|64,1,0L,\"RG_REPORT\")"});
    if (is_sorted_) code("tmpidx(0L,0L)");
    if (many_databases_) code("close_all_databases()");
    freeform(3);
    // Ends what runs when the program starts. The part from run_report on is a subroutine, which
    // end_run() closes with "return".
    code("end");
}

void Generator::begin_run()
{
    lines({"", "run_report:", "ini_report()", "if rpt_dest() & 62 = 0 device = 1 else device = 2"});
    if (export_type_ == 'C' || export_type_ == 'Q') code("strsiz(256)");
    constexpr int letter = 75;  // what is wider would lose its last columns
    if (!exports_ && number_in(report_.at(rgp_page_width)) > letter) code("set_fit_to_page(1)");
    for (size_t line = 1; line <= report_.count(rgp_variable_names); ++line) {
        std::string names = report_.at(rgp_variable_names, line) + ",";
        // The comma added above lets the last name end like the others. "A[20],B,C(5)" sets A and
        // B to empty text: the length in brackets is cut off, and an array is left out.
        for (size_t end; (end = names.find(',')) != names.npos; names.erase(0, end + 1)) {
            const std::string name = trimmed(names.substr(0, std::min(names.find('['), end)));
            if (!name.empty() && name.find('(') == name.npos) code(name + " = \"\"");
        }
    }
    // The subscripts must point to a first line before anything reads a value of lines.
    if (has_lines_) lines({"MULTI = 1", "MULT1 = 1"});
    for (const std::string& name : total_names(report_)) code(name + " = 0");
    freeform(4);
    lines({"data_selected = 0", "changed(0)", "put_status(\"Processing...\")"});
    if (report_.count(rgp_printer_setup)) code("ptr_set_string(" + quoted(report_.at(rgp_printer_setup)) + ")");
}

// ---- Selecting

namespace
{

// What is written before and after a limit or a key, so that both sides of a comparison have the
// type of the index. Both parts are empty for a type that needs no conversion.
struct Conversion {
    const char *open, *close;
};

Conversion conversion_of(u16 column)
{
    switch (column) {
        case COLUMN_WORD:
            return {"word(", ")"};
        case COLUMN_LONG:
            return {"lword(", ")"};
        case COLUMN_DOUBLEINT:
        case COLUMN_ADDRESS:
            return {"doubleint(", ")"};
        case 5:
            return {"float(", ")"};
        case 6:
            return {"double(", ")"};
        case COLUMN_TEXT:
            return {"str(", ")"};
        case COLUMN_DATE:
            return {"unsigned(", ")"};
        default:
            return {"", ""};
    }
}

}  // namespace

// Both forms of the loop read only what lies between the start and the end of the range. An empty end, 0 and "(LAST)"
// mean the last entry.
void Generator::loop()
{
    const Conversion as = conversion_of(range_type_);
    const std::string start = report_.at(rgp_start_index_translation), end = report_.at(rgp_end_index_translation);
    const std::string handle = index_file_ != select_file_ ? "idx_handle" : "sel_handle", key = "_KEY[1;14]";
    // Only direct reading walks the index backwards. A sorted report collects forwards, whatever
    // its order, and read_sorted() turns the temporary index round.
    const bool is_backwards = !is_sorted_ && descends();
    const bool is_text = range_type_ == COLUMN_TEXT;
    const auto beyond = [&](const std::string& limit, const char* how, const char* then) {
        // An empty text, "(LAST)" and "(FIRST)" set no limit. Typed text is put in capitals and
        // loses its blanks before it is compared with the key.
        if (is_text)
            return "if len(" + limit + ") # 0 and str(" + limit + ") # \"(LAST)\" and str(" + limit +
                   ") # \"(FIRST)\" and str(" + key + ")" + how + "rmvwhite(ucl(str(" + limit + ")))" + then;
        const std::string value = as.open + limit + as.close;
        // A date of 0 means that none was given, and the test must not apply then.
        const std::string given = range_type_ == COLUMN_DATE ? value + " # 0 and " : "";
        return "if " + given + as.open + key + as.close + how + value + then;
    };
    // Reading forwards, restart goes straight to the start of the range. Backwards there is no
    // such jump, and the start becomes the test that ends the loop.
    range_ = start.empty() || is_backwards ? handle : handle + " >= " + as.open + start + as.close;
    range_end_.clear();
    // For a range from 10 to 20: forwards begins at 10 and breaks at the first key over 20.
    // Backwards comes from the far end, so it passes over keys above 20 with "continue" and breaks
    // at the first below 10.
    if (is_backwards && !end.empty()) range_end_ = beyond(end, " > ", " continue");
    if (!is_backwards && !end.empty()) range_end_ = beyond(end, " > ", " break");
    range_start_ = is_backwards && !start.empty() ? beyond(start, " < ", " break") : "";
    if (is_sorted_) collect_sorted();
    // Either one opens a "while" in the program, which print_record() closes.
    is_sorted_ ? read_sorted() : read_directly();
    print_record();
}

// Databases that can't be opened are named, and the next one is read.
void Generator::open_databases()
{
    // The loop is closed with "next" by collect_sorted() in a sorted report and by print_record()
    // in the others.
    code("for db_id = 1 to 1000");
    int number = 0;
    for (size_t line = 1; line <= report_.count(rgp_database_names); ++line)
        if (holds(report_.at(rgp_db_dot, line), "GREEN"))
            code("if db_id == " + std::to_string(++number) + " scr = " + quoted(report_.at(rgp_database_names, line)) +
                 " else &");
    const bool by_index = index_file_ != select_file_;
    const std::string order = index_name_.empty() ? "" : " by " + index_name_;
    // The handles belong to the database read before, so they are closed before the next one is
    // opened and selected from.
    lines({"  break", "close_select(sel_handle)"});
    if (by_index) code("close_select(idx_handle)");
    lines({"if #open_database(scr,\"0\") msg_window(scr+\" can't be opened and is left out.\"): continue",
           "sel_handle = open_select(" + select_file_ + (by_index ? "" : order) + ")"});
    if (by_index) code("idx_handle = open_select(" + index_file_ + order + ")");
}

void Generator::test_filter_of_lines()
{
    std::string ended = end_tests(report_, {rgp_filter_translation, rgp_filter_target_translation});
    // One test is enough when no filter reads lines. In a report sorted by lines, the loop around
    // this already sets MULT1, and a second one would spoil it.
    if (ended.empty() || sorts_lines_) {
        code("call test_filter");
        freeform(9);
        return;
    }
    // Goes in behind "if ", which gives "if MULT1 > 1 and chr(...) = chr(0) break". The first pass
    // is thus tested in any case.
    ended.insert(3, "MULT1 > 1 and ");  // what has no lines may satisfy by something else
    // One line that satisfies is enough, unless all that is asked of lines is what must not occur there.
    bool none_may = true;
    for (size_t line = 1; line <= report_.count(rgp_filter_translation); ++line) {
        const std::string how = trimmed(report_.at(rgp_filter_operator, line));
        const bool asks_lines = !end_tests(report_.at(rgp_filter_translation, line)).empty() ||
                                !end_tests(report_.at(rgp_filter_target_translation, line)).empty();
        // Stays true only if every filter that reads lines has an operator that excludes. A single
        // other one makes it false, and then one line that fits is enough.
        none_may &= !asks_lines || how.starts_with("#") || how.starts_with("\"") || how == "<>";
    }
    lines({"for MULT1 = 1 to 32000", ended, "call test_filter"});
    freeform(9);
    // Where something must not occur, the first rejected line decides and ends the loop. Otherwise
    // the first accepted one does. MULT1 goes back to 1 for whatever follows.
    lines({none_may ? "if reject_data = 1 break" : "if reject_data # 1 break", "next", "MULT1 = 1"});
}

// Passes over entries that stand for no record of their own, or for one of another file. Answers what names the record.
std::string Generator::skip_others()
{
    // An index on lines has several entries for one record, and only the first is let through.
    // With a start in range_ or an end set, the first entry may lie outside the range, so the
    // others have to count too.
    if (has_index_lines_ && range_end_.empty() && range_ == "sel_handle") code("if _SUBFIELD > 1 continue");
    if (index_file_ == select_file_) return "selDMA";
    const std::string record = "$" + dictionary_of(database_)->path_between(index_file_, select_file_) + "$";
    // Entries whose link is empty, or leads to a record of another file, are passed over before
    // anything is read from the record.
    lines({"if " + record + " = 0 continue", "selMMD = dma(sel_handle," + record + ")",
           "if get_file_id(selMMD) # selfile_id continue"});
    return record;
}

void Generator::collect_sorted()
{
    // The two calls must name the same parts in the same order and size. One _DOUBLEINT segment
    // with lines gives "_DOUBLEINT,8, _SUBNUM,2" in the first and "&value,8, &MULT1,2" in the
    // second.
    std::string columns = "tmpidx(0L, ", row = "tmpidx(";
    for (size_t line = 1; line <= report_.count(rgp_segment_translation); ++line) {
        if (report_.at(rgp_segment_translation, line).empty()) continue;
        const std::string& size = report_.at(rgp_segment_sizes, line);
        columns += report_.at(rgp_segment_types, line) + "," + size + ", ";
        row += "&" + fixed(report_.at(rgp_segment_translation, line), false) + "," + size + ", ";
    }
    if (sorts_lines_) {
        columns += "_SUBNUM,2, ";
        row += "&MULT1,2, ";
    }
    if (many_databases_) {
        columns += "_DBNUM,2, ";
        row += "&_DATABASE_ID,2, ";
    }
    code(columns + "0L)");
    if (many_databases_) open_databases();
    code("restart(" + range_ + ")");
    freeform(5);
    lines({"while 1 # 0",
           std::string("selDMA = select(") + (index_file_ != select_file_ ? "idx_handle" : "sel_handle") + ")",
           "if selDMA = 0 break"});
    // range_start_ needs no test here, since it is filled only for reading backwards, which a
    // sorted report doesn't do.
    if (!range_end_.empty()) code(range_end_);
    const std::string record = skip_others();
    if (sorts_lines_) {
        code("for MULT1 = 1 to 32000");
        freeform(8);
        // A sale without an item is sold as well: the lines end with the last one that has anything to print or to count.
        // Whatever has none, as goods that name no vendor, is there all the same, once.
        std::string ended = end_tests(report_, {rgp_segment_translation, rgp_body_translation, rgp_filter_translation,
                                                rgp_filter_target_translation});
        if (!ended.empty()) ended.insert(3, "MULT1 > 1 and ");
        code(ended);
    }
    if (has_filters_) {
        test_filter_of_lines();
        // Inside the loop over lines this goes on with the next line; without that loop, with the
        // next entry of the index.
        code("if reject_data = 1 continue");
    }
    // The record itself comes last, so that the entry leads back to it when the sorted index is
    // read.
    code(row + "&" + record + ",8, 0L)");
    freeform(10);
    // Closed from the inside out: lines, then entries, then databases. The temporary index is
    // complete only after the last database.
    if (sorts_lines_) code("next");
    code("endwhile");
    if (many_databases_) code("next");
    code("");
    freeform(12);
}

void Generator::read_sorted()
{
    code("restart(tmp_handle)");
    if (descends()) code("reverse(tmp_handle)");
    if (has_headings_) code("group_headings = 0");
    lines({"data_selected = 0", "while select(tmp_handle) # 0", "data_selected = 1"});
    // Brings back the number of the line that was stored with the entry as _SUBNUM, so that this
    // line is printed and not the first.
    if (sorts_lines_) code("MULTI = _SUBFIELD");
    if (has_lines_) code("MULT1 = 1");
    // Waits for the first record, so that a report that selects nothing prints no group headings.
    if (has_headings_) code("if group_headings = 0 call print_gheadings: group_headings = 1");
    if (uses_changed_) code("hold_changed(-1)");
}

void Generator::read_directly()
{
    if (many_databases_) open_databases();
    code("restart(" + range_ + ")");
    if (descends()) code("reverse(sel_handle)");
    // Stands inside the loop over databases, so the group headings are printed anew for each one.
    if (has_headings_) code("group_headings = 0");
    code(index_file_ != select_file_ ? "while select(idx_handle) # 0" : "while select(sel_handle) # 0");
    freeform(11);
    // The range is tested on the key alone, before skip_others() and the filter take the trouble
    // to read the record.
    for (const std::string& test : {range_end_, range_start_})
        if (!test.empty()) code(test);
    skip_others();
    if (has_lines_) code("MULT1 = 1");
    if (has_filters_) {
        test_filter_of_lines();
        // Jumps to the label that print_record() writes, and doesn't use "continue", so that the
        // user's section 18 runs for rejected records too. The label is written under the same two
        // conditions: filters and no sorting.
        code("if reject_data = 1 goto rr10");
    }
    if (has_headings_) code("if group_headings = 0 call print_gheadings: group_headings = 1");
    if (uses_changed_) code("hold_changed(-1)");
}

void Generator::print_record()
{
    if (!exports_ && !roles_.empty()) {
        freeform(13);
        // Comes before the record is printed, because a change in it closes the group of the
        // records before it.
        code("call test_subtots");
    }
    if (!exports_ && has_headings_) {
        freeform(14);
        code("call test_gheadings");
    }
    freeform(15);
    code("call print_data");
    freeform(16);
    prints_lines_ = false;
    // Sorted by lines, each line has an entry of its own and is printed by print_data; a loop here
    // would print it again.
    if (!exports_ && !sorts_lines_) {
        const std::string ended = end_tests(report_, {rgp_body_translation});
        prints_lines_ = !ended.empty();
        if (prints_lines_) {
            // print_data has printed the first line, so this begins with the second and needs no
            // exception for MULT1 = 1.
            lines({"for MULT1 = 2 to 32000", ended});
            freeform(17);
            lines({"call print_multi_data", "next", "MULT1 = 1"});
        }
    }
    if (has_filters_ && !is_sorted_) {
        code("rr10:");
        freeform(18);
    }
    code("endwhile");
    // A sorted report has left its loop over databases already, when the collecting was done.
    if (many_databases_ && !is_sorted_) code("next");
    code("");
}

void Generator::end_run()
{
    if (!roles_.empty() && !exports_) {
        code("changed(1)");
        freeform(19);
        // The last group has no record after it that would close it, so its subtotals are asked
        // for once more, unless nothing was selected.
        code("if data_selected = 1 call test_subtots");
    }
    lines({"_DONE = 1", "changed(0)"});
    freeform(20);
    // What ends a report has a page only when something begins one.
    if (!exports_ && !has_details()) code("if data_selected = 1 ??\"\";");
    // The message comes before the last formfeed, and the printer's exit string after it, when the
    // pages are out.
    lines({"if #data_selected put_status(\"Nothing to print\") else put_status(\"Done\")", "formfeed(1)"});
    if (report_.count(rgp_printer_exit)) code("ptr_set_string(" + quoted(report_.at(rgp_printer_exit)) + ")");
    if (many_databases_) code("close_all_databases()");
    lines({"repaint($prompt 01 of rg_report$)", "return"});
}
