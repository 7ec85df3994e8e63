// What happens as the fields of the form are typed: data is looked up and tried out at once.
#include "designer.h"
#include "keyentry.h"
#include "picklist.h"
#include "screen.h"

namespace
{

constexpr u16 data_prompts[] = {rgp_header_data,   rgp_body_data,        rgp_sub_break_data, rgp_sub_target_data,
                                rgp_sub_data_item, rgp_start_index_data, rgp_end_index_data, rgp_index_segments,
                                rgp_filter_data,   rgp_filter_target,    rgp_launch_default};

// The report, with the shown subtotal where its columns can be looked up like all others.
Definition report_with_subtotal()
{
    Definition report = report_on_form();
    take_shown_subtotal(report);
    return report;
}

const char* type_name(u16 type)
{
    constexpr const char* names[] = {"",       "BYTE",   "WORD",   "LWORD", "DOUBLEINT", "FLOAT",
                                     "DOUBLE", "BUFFER", "STRING", "",      "DATE",      "RELATION"};
    return type < std::size(names) ? names[type] : "";
}

// The one chosen last stands first: the next column is mostly of the same file.
std::string picked_file(const Dictionary& names, std::vector<std::string> files)
{
    std::string& last = designer().picked_file;
    std::stable_partition(files.begin(), files.end(), [&last](const std::string& file) { return file == last; });
    PickList list(krt_pws(), {{"Filename", COL_TEXT, 0}, {"Description", COL_TEXT, 0}});
    for (size_t i = 0; i < files.size() && !list.user_is_done(); ++i)
        list.add(i + 1, {files[i].c_str(), names.title_of(files[i]).c_str()});
    const size_t chosen = size_t(list.choice());
    if (!chosen || chosen > files.size()) return "";
    return last = files[chosen - 1];
}

const Variable* picked_variable(const std::vector<Variable>& variables)
{
    PickList list(krt_pws(),
                  {{"Field", COL_TEXT, 0}, {"File", COL_TEXT, 0}, {"Type", COL_TEXT, 0}, {"Description", COL_TEXT, 0}});
    for (size_t i = 0; i < variables.size() && !list.user_is_done(); ++i)
        list.add(i + 1, {variables[i].name.c_str(), variables[i].file.c_str(), type_name(variables[i].type),
                         variables[i].description.c_str()});
    const size_t chosen = size_t(list.choice());
    return chosen && chosen <= variables.size() ? &variables[chosen - 1] : nullptr;
}

// The file behind a link: "AR" for "CUST OF SI->NAME OF AR->FULL NAME OF NAME".
std::string target_of(const Variable& link)
{
    if (link.targets.empty()) return {};
    const std::string& way = link.targets[0];
    const size_t arrow = way.find("->"), of = way.find(" OF ", arrow);
    return arrow == way.npos || of == way.npos ? "" : way.substr(of + 4, way.find("->", of) - of - 4);
}

// First a file, then what it holds: "NAME OF FILE", empty when nothing was chosen. Whoever chooses a link means
// something of the record it leads to: on paper the link itself is a meaningless number.
std::string picked(const Dictionary& names)
{
    std::vector<std::string> files;
    for (const std::string& file : names.files())
        if (may_report_on(file)) files.push_back(file);
    std::string data;
    for (std::string file = picked_file(names, files); !file.empty();) {
        const Variable* chosen = picked_variable(names.of_file(file));
        if (!chosen) break;
        data += (data.empty() ? "" : "->") + chosen->name + " OF " + file;
        file = chosen->is_relation() ? target_of(*chosen) : "";
        if (!may_report_on(file)) break;
    }
    return data;
}

void put_typed(const std::string& text)
{
    PWS* pws = krt_pws();
    cpn(text.c_str(), pws->G_kout, 2049);
    fdputf(nullptr, pws->G_prompt, pws->G_fldlin, text.c_str());
    prompt(PF_VALUE, pws->G_prompt);
}

// The field goes on behind what was put into it.
void go_on_at(size_t cursor)
{
    PWS* pws = krt_pws();
    pws->l_edit = u16(cursor + 1);
    pws->aux_inp.start_cursor = i16(pws->l_edit);
    pws->aux_inp.state |= ED_TOUCHED;
    pws->G_control |= GC_STAY | GC_KEEP_COLUMN;
    stop_funcs();  // they follow when it is left
}

// "*" behind a value multiplies it; behind nothing, a sign or "of" it asks what there is.
bool multiplies(const std::string& typed)
{
    const std::string before = trimmed(capitals(typed));
    if (before.empty() || before == "OF" || before.ends_with(" OF")) return false;
    return std::isalnum(uchar(before.back())) || std::strchr(")$\"", before.back());
}

// Figures that are typed now end below one another, unless their writer says otherwise. A sum is typed before its mask.
void align_figures(Definition& report, u16 prompt, size_t line, const std::string& translation)
{
    const bool is_column = prompt == rgp_body_data;
    if (!is_column && prompt != rgp_sub_data_item) return;
    const std::string mask = report.at(is_column ? rgp_body_mask : rgp_sub_mask, line);
    if (mask.empty() && !translation.empty()) {
        const TypeOf type = type_of(get_thread_dbcur(), report, translation);
        if (!type.fault.empty() || type.is_text()) return;
    } else if (!prints_figures(mask)) {
        return;
    }
    for (const u16 place :
         {is_column ? rgp_data_justification : rgp_sub_justify, is_column ? rgp_title_justification : rgp_sub_justify})
        if (report.at(place, line).empty()) report.put(place, line, "R");
}

// The dictionary's answer goes in where the cursor is. False: nothing is looked up yet.
bool choose_into(std::string& typed, const Dictionary& names)
{
    const PWS* pws = krt_pws();
    const bool by_star = pws->G_lastkey == KEY_STAR;
    size_t cursor = std::min<size_t>(std::max<u16>(pws->l_edit, 1) - 1u, typed.size());
    if (by_star && multiplies(typed.substr(0, cursor))) {
        put_typed(typed.insert(cursor, "*"));
        go_on_at(cursor + 1);
        return false;
    }
    reset_ctrlc();
    const std::string chosen = picked(names);
    if (chosen.empty()) {
        if (by_star && typed.empty()) typed = ctext(pws->G_old_kout).line();  // the star took it away
        put_typed(typed);
        go_on_at(typed.size());
        return false;
    }
    if (!by_star && !cursor) {  // entered, or F5 was clicked: a whole value is chosen anew, half a sum goes on
        if (multiplies(typed)) typed.clear();
        cursor = typed.size();
    }
    typed.insert(cursor, chosen);
    put_typed(typed);
    go_on_at(cursor + chosen.size());
    return designer().has_changed = true;
}

void advise_on_column(const Definition& report, size_t line, const std::string& advice)
{
    const i32 width = number_in(report.at(rgp_page_width));
    const auto is_beyond = [&](size_t column) {
        constexpr i32 room = 8;  // that a value needs
        return width && number_in(report.at(rgp_body_column, column)) + room > width;
    };
    if (report.at(rgp_body_column, line).empty())
        message(MSGF_TIMED, "Say at \"Column\" where it begins on the page, else it isn't printed");
    else if (!advice.empty())
        message(MSGF_TIMED, advice.c_str());
    else if (is_beyond(line) && !is_beyond(line - 1u))
        message(MSGF_TIMED, ("The page ends at " + std::to_string(width) +
                             ". A larger \"Page width\" on Report makes it fit the paper")
                                .c_str());
}

}  // namespace

// Leaving a field with data: it is looked up in the dictionary. F5 and "*" list what there is.
void doldol_res()
{
    PWS* pws = krt_pws();
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin;
    const bool is_chosen = pws->G_lastkey == KEY_PICKER || pws->G_lastkey == KEY_STAR;
    if (std::find(std::begin(data_prompts), std::end(data_prompts), prompt) == std::end(data_prompts)) {
        if (pws->G_lastkey == KEY_PICKER) message(MSGF_TIMED, "Click a field named Data first, as on Columns");
        return;
    }
    const auto names = dictionary_of(get_thread_dbcur());
    std::string typed(ctext(pws->G_kout).line());
    if (is_chosen && !choose_into(typed, *names)) return;
    Definition report = report_with_subtotal();
    report.put(prompt, line, typed);
    if (prompt == rgp_header_data && capitals(typed).find("TITLE") == 0 && holds(typed, "BAR")) {
        put_typed("TITLE BAR");
        fdputf(nullptr, rgp_header_mask, line, "TITLE BAR");
        return;
    }
    auto& refused = designer().refused;
    if (refused.prompt != prompt || refused.line != line)
        refused = {prompt, line, std::string(ctext(pws->G_old_kout).line())};
    Resolver resolver(*names, report);
    const std::string translation = trimmed(typed).empty() ? "" : resolver.resolve_line(prompt, line);
    if (!resolver.complaints.empty()) {
        tell(resolver.complaints[0].text);
        pws->G_control |= GC_STAY;
        return;
    }
    fdputf(nullptr, prompt + 1, line, translation.c_str());
    resolver.forget_suggested(prompt, line, std::exchange(refused, {}).stood);
    resolver.suggest(prompt, line);
    if (is_chosen || (pws->G_control & GC_CHANGED)) align_figures(report, prompt, line, translation);
    for (const u16 suggested : {rgp_header_mask, rgp_body_mask, rgp_body_title, rgp_data_justification,
                                rgp_title_justification, rgp_sub_mask, rgp_sub_justify})
        show_lines(suggested, report.whole(suggested));
    paint_picture();
    if (prompt == rgp_body_data && !trimmed(typed).empty()) advise_on_column(report, line, resolver.advice(typed));
}

// The expression behind the field is tried out, so that a fault shows while the user is still there.
void test_compil()
{
    PWS* pws = krt_pws();
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin;
    const bool is_variable = prompt == rgp_variable_names || prompt == rgp_variable_types;
    const bool is_total = prompt == rgp_body_total_names || prompt == rgp_sub_total_names;
    const Definition report = report_with_subtotal();
    if (is_variable || is_total) {
        const std::string type = is_total ? "double" : report.at(rgp_variable_types, line),
                          name = report.at(is_total ? prompt : u16(rgp_variable_names), line);
        if (!type.empty() && !name.empty() && cmpil(get_thread_dbcur(), (type + " " + name).c_str(), 3))
            pws->G_control |= GC_STAY;
        return;
    }
    std::string text = line_on_form(prompt + 1, line);
    if (text.empty()) return;
    const TypeOf type = type_of(get_thread_dbcur(), report, text);
    if (!type.fault.empty()) {
        tell(type.fault);
        pws->G_control |= GC_STAY;
        return;
    }
    const bool has_place = prompt == rgp_body_data && number_in(report.at(rgp_body_column, line));
    if (has_place && report.at(rgp_body_mask, line).empty() && !is_statement(text)) {  // else it would not be printed
        fdputf(nullptr, rgp_body_mask, line, usual_mask(type.is_text()).c_str());
        ::prompt(PF_VALUE, rgp_body_mask);
        paint_picture();
    }
    if (prompt != rgp_index_segments) return;
    const auto [name, size] = segment_type(type.type);
    fdputf(nullptr, rgp_segment_types, line, name);
    fdputf(nullptr, rgp_segment_sizes, line, std::to_string(size).c_str());
}

void resolve_index()
{
    const std::string index = trimmed(line_on_form(rgp_select_index));
    if (index.empty()) return;
    Definition report = report_on_form();
    const auto names = dictionary_of(get_thread_dbcur());
    Resolver resolver(*names, report);
    resolver.choose_select_file();
    const auto [file, name] = written_index(index, resolver.select_file());
    std::string fault;
    if (!doldol(get_thread_dbcur(), ("INDEX " + name + " OF " + file).c_str())) {
        fault = "Index " + name + " of file " + file + " Doesn't exist.";
    } else if (capitals(file) != resolver.select_file()) {
        if (names->path_between(capitals(file), resolver.select_file()).empty())
            fault = "No path between " + file + " and " + resolver.select_file() + ".";
        else if (!report.count(rgp_index_segments))
            fault =
                "Index file is different from select\xFE"
                "file, so you must also set a sort\xFEvalue in {Sort Data On}.";
    }
    if (fault.empty()) return;
    tell(fault);
    krt_pws()->G_control |= GC_STAY;
}

// "+" and "-" in a row or column.
void plus_minus()
{
    PWS* pws = krt_pws();
    i32 number = number_in(line_on_form(pws->G_prompt, pws->G_fldlin));
    if (pws->G_lastkey == '+') ++number;
    if (pws->G_lastkey == '-') --number;
    put_typed(std::to_string(std::max(number, 1)));
    pws->G_control |= GC_STAY;
    designer().has_changed = true;
    paint_picture();
}

void chk_row_col()
{
    PWS* pws = krt_pws();
    if (!*pws->G_kout) return;
    for (const u16 place : {rgp_header_row, rgp_header_col})
        if (line_on_form(place, pws->G_fldlin).empty()) {
            fdputf(nullptr, place, pws->G_fldlin, "1");
            prompt(PF_VALUE, place);
        }
}

void prompt_action()
{
    PWS* pws = krt_pws();
    const u32 bits = action_bits(ctext(pws->G_kout).line());
    fdputf(nullptr, rgp_launch_prompt_action, pws->G_fldlin, std::to_string(bits).c_str());
}

// A green dot marks a company that the report reads.
void green_dot()
{
    PWS* pws = krt_pws();
    const auto dot = [](const char* colour) { return "{{b=dot_" + std::string(colour) + ",h1,v1,w=.115}}"; };
    const u16 line = pws->G_fldlin;
    if (pws->G_prompt == rgp_db_dot) {
        const bool was_green = holds(line_on_form(rgp_db_dot, line), "GREEN");
        fdputf(nullptr, rgp_db_dot, line, dot(was_green ? "gray" : "green").c_str());
        pws->G_prompt = rgp_database_names;
        pws->G_control |= GC_STAY;
    } else if (pws->G_control & GC_CHANGED) {
        fdputf(nullptr, rgp_db_dot, line, dot("green").c_str());
    }
    prompt(PF_VALUE, rgp_db_dot);
}
