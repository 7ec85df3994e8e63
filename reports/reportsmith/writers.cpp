// A report is a program. Who writes one reads only files that he may report on, and calls what works on texts, numbers
// and pages; all else, such as changing records or files, is for those who may do everything.
#include <bit>
#include "generator.h"
#include "program.h"
#include "rights.h"

static bool holds(u32 areas, int bits)
{
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    return priv_ok(areas, 0, bits) != 0;
}

static constexpr std::pair<const char*, u32> areas[] = {
    {"AP", 2}, {"AR", 4},        {"BUDGET", 1},        {"CD", 2},   {"CR", 4}, {"EE", 64}, {"EMP", 16}, {"GJ", 1},
    {"GL", 1}, {"INVENTORY", 8}, {"INVENTORY AUX", 8}, {"NAME", 6}, {"PI", 2}, {"PJ", 16}, {"PO", 2},   {"SI", 4},
    {"SO", 4}, {"TAXTABLE", 16}, {"TIMETICKET", 16},   {"TJ", 1}};

bool may_report_on(const std::string& file)
{
    const auto known = std::find_if(std::begin(areas), std::end(areas), [&](auto& area) { return file == area.first; });
    return known == std::end(areas) || holds(known->second, RIGHT_REPORT);
}

std::string not_allowed_on(const std::string& file)
{
    return "You have insufficient privileges to report on " + file + ".";
}

bool may_write_reports()
{
    constexpr u32 all_areas = 0x1000005F;
    return holds(all_areas, RIGHT_REPORT);
}

bool may_replace_forms() { return holds(rights::installation.area, RIGHT_FULL); }

// Wages are nobody else's business, also beside other things; then it is the listed file that counts. Names belong to
// customers and vendors alike, so they ask for nothing.
std::string right_for(const program::Program& made, const std::string& select_file)
{
    constexpr u32 of_employees = 16;
    u32 asked = 0;
    for (const auto& [file, area] : areas) {
        const bool is_read = std::count(made.files.begin(), made.files.end(), dadfil(made.database, file)) != 0;
        if (area == of_employees && is_read) return "5";
        if (file == select_file) asked = area;
    }
    return std::has_single_bit(asked) ? std::to_string(std::countr_zero(asked) + 1) : "";
}

// Who may not run a list neither replaces nor deletes it. The text is the one that the program itself tests.
bool may_run(const Definition& report)
{
    std::string right = report.at(rgp_which_module);
    if (right.empty() || right[0] == '0') return true;
    if (right[0] == '6') return holds(1u << 28, RIGHT_REPORT);
    --right[0];
    return holds(1u << (std::atoi(right.c_str()) & 31), RIGHT_REPORT);
}

static bool is_for_everybody(const program::Function& function)
{
    // A program may have functions of the same name, which delete and file.
    const auto offers = [&](const char* name) {
        const krt_library* library = krt_library_named(name);
        return library && std::any_of(library->exports, library->exports + library->count,
                                      [&](const krt_export& e) { return e.script && e.script == function.call; });
    };
    constexpr std::string_view of_others[] = {
        "PRIV_OK",       "UNHELP",         "MSG_WINDOW",         "PAUSE", "DADFIL", "BTFLAG", "FLAGTB", "IS_SUBNUM",
        "OPEN_DATABASE", "CLOSE_DATABASE", "CLOSE_ALL_DATABASES"};
    // What the lists that come with the system say of documents: whoever may change one may file it.
    constexpr std::string_view of_documents[] = {
        "LETTERHEAD",     "MONEY",      "ASKED",        "ASKED_TEXT",   "DAY_TEXT",      "OPEN_ON",
        "DUE_ON",         "OWED_ON",    "OWED_PART",    "OWED_PARTY",   "OWED_ENTRY",    "ENTRY_DUE",
        "IS_VOID",        "PARTY_NAME", "LINE_TOTAL",   "JOB_CENTS",    "DOCUMENT_NAME", "DOCUMENT_NUMBER",
        "DOCUMENT_CENTS", "OPEN_CENTS", "POSTED_CENTS", "POSTED_PARTY", "COUNTED"};
    constexpr std::string_view of_goods[] = {"LIST_PRICE", "STOCK_CENTS", "STOCK_ON_HAND"};
    if (function.name == "BALANCE_ON") return may_report_on("GL");
    if (std::ranges::find(of_goods, function.name) != std::end(of_goods)) return may_report_on("INVENTORY");
    if (function.name == "SRHS_MMD") return false;  // looks into any record
    constexpr const char* libraries[] = {"string", "using", "reportrunner", "pagepress", "reportsmith"};
    return std::any_of(std::begin(libraries), std::end(libraries), offers) ||
           std::ranges::find(of_others, function.name) != std::end(of_others) ||
           std::ranges::find(of_documents, function.name) != std::end(of_documents);
}

std::string refused_to_writer(const program::Program& made)
{
    if (holds(rights::installation.area, RIGHT_FULL)) return {};
    for (const auto& [file, area] : areas)
        if (std::count(made.files.begin(), made.files.end(), dadfil(made.database, file)) && !may_report_on(file))
            return not_allowed_on(file);
    if (made.names_slots) return not_allowed_on("fields by their numbers");
    for (const program::Function& function : made.functions)
        if (!is_for_everybody(function)) return "You have insufficient privileges to call " + function.name + ".";
    return {};
}
