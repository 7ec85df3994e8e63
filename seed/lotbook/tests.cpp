// Laboratory tests: replicates and their average, the parts that make up all of the seed, and what of it is pure and
// lives.
#include "lotbook.h"
#include "../../document/posted.h"

using namespace document;

namespace lotbook
{

constexpr i64 all_of_it = 10000;  // hundredths of a percent

// An empty line in front, in all columns of the list.
static void open_first_line(const std::vector<u16>& columns)
{
    for (const u16 column : columns) {
        fdaddb(nullptr, column, 1);
        rladdb(nullptr, column, 1, 0);
    }
}

// "STATE.1" and "STATE.2" are replicates of the test "STATE", whose own line has their average and their latest day.
void Lot::average(const std::string& name, u16 names, u16 dates, std::vector<u16> columns)
{
    const size_t point = name.find('.');
    const u16 typed = pws->G_prompt;
    const bool is_taken_out = pws->G_action == EXIT_DELETE_LINE;
    if (!is_taken_out) std::erase_if(columns, [typed](u16 column) { return column != typed; });
    const bool concerns =
        is_taken_out ? std::ranges::count(columns_beside(names), typed) : typed == dates || !columns.empty();
    if (point == name.npos || !concerns) return;
    const std::string test = name.substr(0, point), replicate = test + ".";
    std::vector<u16> replicates;
    u16 own_line = 0, latest = 0;
    for (u16 line = 1; line <= fdlin(nullptr, names); ++line) {
        const std::string other(ctext(text_of(names, line)).line());
        if (other == test) own_line = line;
        if (!other.starts_with(replicate)) continue;
        replicates.push_back(line);
        latest = std::max(latest, dttos(text_of(dates, line)));
    }
    if (!own_line && is_taken_out) return;
    const bool has_point = names == p_.p_TN;
    for (const u16 column : columns) {
        i64 total = 0;
        u16 count = 0;
        for (const u16 line : replicates) {
            if (is_blank(text_of(column, line))) continue;
            total += has_point ? fixed_point(text_of(column, line), 4) : cents_at(column, line);
            ++count;
        }
        if (!count) {  // what stood there was mistyped
            if (own_line && !replicates.empty()) set_line(column, own_line, "");
            continue;
        }
        if (!own_line) {
            open_first_line(columns_beside(names));
            set_line(names, own_line = 1, test.c_str());
            for (u16& line : replicates) ++line;
            ++pws->G_fldlin;
            if (names == p_.p_PS) ++own_.purity_line;
        }
        const std::string average = std::to_string(share(total, 1, has_point ? count * 100 : count));
        set_line(column, own_line, has_point ? ctext(rmvtrlz(decimal(average.c_str(), 2))) : ctext(average.c_str()));
    }
    if (own_line && latest) set_line(dates, own_line, stodt2000(latest));
    if (own_line && names == p_.p_PS && cents_at(p_.p_PU, own_line))
        balance(own_line, typed == p_.p_IR ? p_.p_WS : p_.p_IR);
}

// Numbers below 1 % keep a digit before the point.
static void put_part(u16 column, u16 line, i64 part)
{
    std::string text = std::to_string(std::abs(part));
    if (text.size() < 3) text.insert(0, 3 - text.size(), '0');
    set_line(column, line, ((part < 0 ? "-" : "") + text).c_str());
}

// The parts of a line are all of it; what is missing goes into one of them.
void Lot::balance(u16 line, u16 rest)
{
    i64 sum = 0;
    for (const u16 part : {p_.p_PU, p_.p_OC, p_.p_IR, p_.p_WS, p_.p_C}) sum += cents_at(part, line);
    if (sum != all_of_it) put_part(rest, line, cents_at(rest, line) + all_of_it - sum);
}

// Of a mixture each seed has its own purity and germination.
void Lot::mix()
{
    i64 pure = 0, live = 0;
    for (u16 line = 1, last = std::max(fdlin(nullptr, p_.p_MP), fdlin(nullptr, p_.p_MG)); line <= last; ++line) {
        pure += cents_at(p_.p_MP, line);
        live += cents_at(p_.p_MP, line) * cents_at(p_.p_MG, line);
    }
    put_cents(p_.p_PU, 1, pure);
    const std::string germination = std::to_string(share(live, 1, pure));
    set_line(p_.p_PE, 1, pure && live ? ctext(rmvtrlz(decimal(germination.c_str(), 2))) : "");
    for (const u16 typed : {p_.p_PU, p_.p_PE, p_.p_IR}) own_.typed_on.set(typed);
    if (pure) balance(1, p_.p_IR);
}

void Lot::enter_test()
{
    if (leads_elsewhere(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt;
    const bool is_deleted = pws->G_action == EXIT_DELETE_LINE;
    const std::string germination = text_in(nullptr, p_.p_TN, pws->G_fldlin),
                      purity = text_in(nullptr, p_.p_PS, pws->G_fldlin);
    empty_deleted_line();
    const auto is_one_of = [column](std::initializer_list<u16> columns) {
        return std::find(columns.begin(), columns.end(), column) != columns.end();
    };
    if (own_.settings.averages) {
        average(germination, p_.p_TN, p_.p_GD, {p_.p_PE, p_.p_24, p_.p_HS, p_.p_DG, p_.p_CG, p_.p_HG, p_.p_SG});
        average(purity, p_.p_PS, p_.p_PD, {p_.p_PU, p_.p_PH, p_.p_OC, p_.p_IR, p_.p_WS, p_.p_C});
    }
    if (is_deleted && std::ranges::count(columns_beside(p_.p_PS), column)) {  // the next one takes its place
        show_details(u16(pws->G_fldlin + 1));
        own_.purity_line = pws->G_fldlin;
    }
    if (column == p_.p_PP) return show_live_quantity();
    if (std::ranges::count(columns_beside(p_.p_MP), column)) {
        mix();
        return show_pure_live(1, 1);  // where the mixture stands, whatever was tested later
    }
    if (is_one_of({p_.p_PU, p_.p_OC, p_.p_IR, p_.p_WS, p_.p_C}) && !is_deleted) enter_part(pws->G_fldlin);
    if (is_one_of({p_.p_WS, p_.p_OC, p_.p_IR}) && !is_deleted) return;
    show_pure_live();
    if (cents_at(p_.p_PP, 1) > all_of_it)
        message(MSGF_NOTE, "More than all of it would be pure and alive. 94.5 is typed with its point.");
}

void Lot::enter_part(u16 line)
{
    const u16 column = pws->G_prompt;
    if (cents_at(p_.p_PU, line)) {
        balance(line, column == p_.p_IR ? p_.p_WS : p_.p_IR);
    } else {
        for (const u16 part : {p_.p_IR, p_.p_OC, p_.p_WS, p_.p_C}) set_line(part, line, "");
    }
    if (column != p_.p_PU || *fdget(nullptr, p_.p_PD, 0)) return;
    u16 latest = 0;
    for (u16 test = 1; test <= fdlin(nullptr, p_.p_GD); ++test)
        latest = std::max(latest, dttos(text_of(p_.p_GD, test)));
    if (latest) set_line(p_.p_PD, line, stodt2000(latest));
}

// ---- What the impurities of a line are

struct Detail {
    u16 Prompts::*list, Prompts::*column;  // on the screen line by line, in the column all on the line of the test
};
static constexpr Detail details[] = {
    {&Prompts::p_ON, &Prompts::p_ONM}, {&Prompts::p_OS, &Prompts::p_OSM}, {&Prompts::p_IS, &Prompts::p_ISM},
    {&Prompts::p_IP, &Prompts::p_IPM}, {&Prompts::p_CW, &Prompts::p_CWM}, {&Prompts::p_CP, &Prompts::p_CPM},
    {&Prompts::p_WN, &Prompts::p_WNM}, {&Prompts::p_WP, &Prompts::p_WPM}, {&Prompts::p_SW, &Prompts::p_SWM},
    {&Prompts::p_PW, &Prompts::p_PWM}, {&Prompts::p_PG, &Prompts::p_PGM}, {&Prompts::p_RD, &Prompts::p_RDM},
    {&Prompts::p_RP, &Prompts::p_RPM}};

void Lot::show_details(u16 line)
{
    own_.purity_line = line;
    for (const auto& [list, column] : details) {
        std::string text(ctext(text_of(p_.*column, line)).line());
        std::replace(text.begin(), text.end(), '\xFE', '\xFF');
        fdput(nullptr, p_.*list, 0, text.c_str());
    }
}

// Also where the cursor has stayed: another line may have moved there. Enter leads on to an empty one: what a test has found
// is typed then.
void Lot::show_details() { show_details(std::min(pws->G_fldlin, std::max<u16>(line_count({p_.p_TP, p_.p_UG}), 1))); }

void Lot::keep_details()
{
    const u16 line = own_.purity_line;
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const std::vector<u16> beside =
        pws->G_action == EXIT_DELETE_LINE ? columns_beside(pws->G_prompt) : std::vector<u16>();
    for (const auto& [list, column] : details) {
        const bool is_shorter = std::find(beside.begin(), beside.end(), p_.*list) != beside.end();
        const std::string deleted = text_in(nullptr, p_.*list, pws->G_fldlin);
        if (is_shorter) fddel(nullptr, p_.*list, pws->G_fldlin);
        std::string text(ctext(fdget(nullptr, p_.*list, 0)).whole());
        if (is_shorter) fdaddb(nullptr, p_.*list, pws->G_fldlin, deleted.c_str());  // the screen takes it out itself
        std::replace(text.begin(), text.end(), '\xFF', '\xFE');
        set_line(p_.*column, line, text.c_str());
    }
}

// Also one that nobody has on file.
void Lot::enter_weed()
{
    if (leads_elsewhere(pws)) return;
    if (pws->G_action == EXIT_DELETE_LINE) return keep_details();
    const std::string typed(ctext(pws->G_kout).line());
    if (!getweed(LK_EMPTY_OK | LK_NO_BOX)) {
        cpn(typed.c_str(), pws->G_kout, 2049);
        set_line(pws->G_prompt, pws->G_fldlin, typed.c_str());
    }
    keep_details();
}

}  // namespace lotbook
