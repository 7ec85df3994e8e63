// The report designer: its screen's functions, and what the builder of companies and generated programs call.
#include "exports.h"
#include "designer.h"
#include "shipped.h"

// A report that comes with a company, filed as if its user had designed it. False: "text" says what is wrong.
static bool build_report(u16 database, const std::string& path, std::string& name, std::string& title,
                         std::string& text)
{
    Definition report;
    if (!read_shipped(path, report, text)) return false;
    name = report.at(rgp_file_name);
    title = report.at(rgp_report_name);
    Written made = written_report(database, report);
    text = std::move(made.text);
    if (made.complaints.empty()) {  // opened and filed again without a change it is the same
        Definition again;
        const bool is_read = read_definition(text, again);
        again.put(rgp_file_name, 1, name);
        if (is_read && written_report(database, again).text == text) return true;
        text = path + ": the report changes when it is opened and filed again";
        return false;
    }
    text.clear();
    for (const Complaint& complaint : made.complaints) text += path + ": " + complaint_text(complaint) + "\n";
    return false;
}

// For files whose values stand between quotes.
static const char* quotes_doubled(ctext text)
{
    auto* result = reinterpret_cast<char*>(krt_result_text());
    size_t size = 0;
    for (const char c : text.line()) {
        if (size > 4090) break;
        if (c == '"') result[size++] = c;
        result[size++] = c;
    }
    result[size] = 0;
    return result;
}

// For files whose values are only parted: what holds the delimiter itself stands between quotes.
static const uchar* parted_value(ctext text, ctext delimiter)
{
    const std::string_view value = text.line();
    if (!value.starts_with('"') && value.find(delimiter.line()) == value.npos) return text;
    const std::string quoted = '"' + std::string(ctext(quotes_doubled(text)).line()) + '"';
    return cpn(quoted.c_str(), krt_result_text(), 4095);
}

// As it stands on the launch screen of the running report; its braces are signs on paper.
static const uchar* report_title()
{
    constexpr u16 title = 3;
    return cpn(with_braces(ctext(fdget(nullptr, title, 1)).line()).c_str(), krt_result_text(), 200);
}

// The screen that keeps a record; its files bear the names of their screens.
static const uchar* screen_of(DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(address ? rcred(dbcur, address) : nullptr);
    return record ? dadname(dbcur, record->MMD_RCD->RCD_fl) : reinterpret_cast<const uchar*>("");
}

static u16 rg_match_pair(ctext text) { return u16(match_pair(text.whole())); }

static void path_between(ctext from, ctext to, uchar* out)
{
    const auto names = dictionary_of(get_thread_dbcur());
    cpn(names->path_between(std::string(from.line()), std::string(to.line())).c_str(), out, 199);
}

// The Task line runs any entry on any screen.
template <auto Step>
static void on_form()
{
    if (is_designing()) Step();
}
#define FORM_ENTRY(ordinal, function) ENTRY_AS(ordinal, #function, on_form<function>)

static const krt_export table[] = {
    ENTRY(1, ini_G_reportsmith),  FORM_ENTRY(2, setkey),
    FORM_ENTRY(3, clear),         FORM_ENTRY(4, next),
    FORM_ENTRY(5, previous),      FORM_ENTRY(6, group),
    FORM_ENTRY(7, delet),         ENTRY(8, quit),
    FORM_ENTRY(9, file),          FORM_ENTRY(10, did_it_change),
    FORM_ENTRY(11, working_dir),  FORM_ENTRY(12, change_margins),
    ENTRY(13, paint_page),        ENTRY(14, plus_minus),
    FORM_ENTRY(15, doldol_res),   FORM_ENTRY(16, get_subtot),
    FORM_ENTRY(17, test_compil),  ENTRY(18, paint_help),
    ENTRY(19, enter_help),        ENTRY(20, show_screen),
    ENTRY(21, load_screen),       ENTRY(22, prompt_action),
    SERVICE(25, rg_match_pair),   FORM_ENTRY(26, filename),
    ENTRY(27, nextpage),          ENTRY(28, chk_row_col),
    ENTRY(29, did_help_chg),      FORM_ENTRY(31, resolve_index),
    ENTRY(32, idle_paint),        ENTRY(33, drag_window),
    ENTRY(34, arrow_keys),        ENTRY(35, load_sample_screen),
    ENTRY(36, green_dot),         SERVICE(42, path_between),
    SERVICE(101, build_report),   ENTRY(103, pg_updn),
    SERVICE(102, quotes_doubled), SERVICE(104, screen_of),
    SERVICE(105, report_title),   SERVICE(106, parted_value),
    FORM_ENTRY(107, drag_page),
};
EXPORTS("reportsmith", 73, 73, table)
