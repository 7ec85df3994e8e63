// What is planned to be grown of each variety in a year: screen PLANNED PRODUCTION.
#include "many.h"
#include "walk.h"
#include "rec/one.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

namespace
{

constexpr u16 at_mode = 4, at_year = 9;
// The values are in columns 13 to 15 and their filed state in 17 to 19, in the same order. Where
// the two differ, the user has changed something.
constexpr u16 at_value1 = 13, at_details = 16, at_filed1 = 17;  // as they stood on file, hidden
constexpr Sheet plan{10, 19};
// In the order of the columns from at_value1 on, as both are counted with the same index.
constexpr int value_fields[] = {rv::plan_1, rv::plan_2, rv::plan_3};
// Other bytes than the FF between the rows of a column, since all entries of a variety share one
// text there.
constexpr char between_entries = '\xFE', between_parts = '\xFD';

std::string year_on_screen()
{
    uchar year[20];
    return reinterpret_cast<const char*>(rmvwhite(cpn(text_of(at_year), year, 19)));
}
// The first four characters decide, so "2024" and "2024/25" are the same year. Two empty texts are
// alike as well, which is why callers refuse an empty year.
bool is_year(const std::string& text, const std::string& year) { return text.substr(0, 4) == year.substr(0, 4); }

void tell(const char* what)
{
    set(at_mode, what);
    prompt(PF_VALUE, at_mode);
}

// Packs the year's details into the one hidden column: link, first and second text of each entry.
// put_details() takes them apart again, so the two have to agree on order and separators.
std::string details_of(MMD* variety, const std::string& year)
{
    std::string all;
    for (u16 line = 1; line <= fdlin(variety, rv::detail_year); ++line) {
        if (!is_year(text_in(variety, rv::detail_year, line), year)) continue;
        if (!all.empty()) all += between_entries;
        all += std::to_string(rlget(variety, rv::detail, line)) + between_parts + text_in(variety, rv::detail_1, line) +
               between_parts + text_in(variety, rv::detail_2, line);
    }
    return all;
}

using Plan = std::array<std::string, 3>;

// If several lines are of this year, the last one decides, even where its values are empty.
Plan plan_of(MMD* variety, const std::string& year)
{
    Plan values;
    for (u16 line = 1; line <= fdlin(variety, rv::plan_year); ++line)
        for (u16 i = 0; i < values.size() && is_year(text_in(variety, rv::plan_year, line), year); ++i)
            values[i] = text_in(variety, value_fields[i], line);
    return values;
}

Sheet::Row row_of(MMD* variety, MMD* company, const std::string& year)
{
    Sheet::Row row;
    row.variety = variety->MMD_RCD->RCD_mlDMA;
    row.texts = {text_in(variety, rv::number), described(variety, company), text_in(variety, rv::name)};
    row.texts.resize(size_t(plan.last - plan.first) + 1);
    const Plan values = plan_of(variety, year);
    // Both columns start alike; is_changed() and put_plan() compare them later.
    for (u16 i = 0; i < values.size(); ++i)
        row.texts[plan.place(u16(at_value1 + i))] = row.texts[plan.place(u16(at_filed1 + i))] = values[i];
    row.texts[plan.place(at_details)] = details_of(variety, year);
    return row;
}

}  // namespace

void start_planned()
{
    PWS* const pws = krt_pws();
    // No list is loaded yet, so no year belongs to it.
    block_of(pws).year[0] = 0;
    if (!may_start(pws, rights::items)) return;
    const Record company(rcone(pws->G_dbapl, rec::one::company));
    title(company);
}

void fill_planned()
{
    PWS* const pws = krt_pws();
    const u16 dbcur = pws->G_dbapl;
    const std::string year = year_on_screen();
    if (year.empty()) {
        message(0, "Enter a 4 digit year");
        return go_to(pws, at_year);
    }
    VarietybookStatic& block = block_of(pws);
    // When the user stays, the field gets back the year of the list that is still shown.
    if (!user_leaves_changes(pws)) return set(at_year, block.year);  // else they would be filed for another one
    block.list_changed = 0;
    // Remembered for that case: the year the rows were read for.
    cpn(year.c_str(), block.year, 19);
    tell("Populating screen...");
    const Record company(rcone(dbcur, rec::one::company));
    title(company);
    std::vector<Sheet::Row> rows;
    for (Walk all(dbcur, gbl->invix1[dbcur]); const DMA address : all) {
        const Record variety(rcredf(dbcur, address, gbl->invfile[dbcur]));
        // Varieties with the code NOP or NDP aren't planned.
        if (variety && !CheckFlagString(fdget(variety, rv::codes, 1), "NOP,NDP"))
            rows.push_back(row_of(variety, company, year));
    }
    plan.put(rows);
    tell("");
    go_to(pws, 14);
    redisplay();
}

// ---- Filing

static bool is_changed(const Sheet::Row& row)
{
    for (u16 i = 0; i < 3; ++i)
        if (row.texts[plan.place(u16(at_value1 + i))] != row.texts[plan.place(u16(at_filed1 + i))]) return true;
    return false;
}

static void drop_year(MMD* variety, const std::string& year, int years, std::initializer_list<int> beside)
{
    // From the last line upwards, as taking out a line moves up those behind it and going down
    // would miss one.
    for (u16 line = fdlin(variety, years); line; --line) {
        const std::string there = text_in(variety, years, line);
        // Among the plans a line without a year is taken out as well; among the details it is
        // kept.
        const bool is_left_over = there.empty() && years == rv::plan_year;
        if (!is_left_over && (there.empty() || !is_year(there, year))) continue;
        fddel(variety, years, line);
        // The fields beside the year are parallel, so each loses the same line, and the details
        // their link too. Otherwise values would slip to another year.
        for (const int field : beside) fddel(variety, field, line);
        if (years == rv::detail_year) rldel(variety, rv::detail, line);
    }
}

static void put_details(MMD* variety, const std::string& year, const std::string& entries)
{
    // New entries go behind those of other years; drop_year() has taken out the old ones of this
    // year before.
    u16 line = fdlin(variety, rv::detail_year);
    for (size_t from = 0, end; from < entries.size(); from = end + 1) {
        end = std::min(entries.find(between_entries, from), entries.size());
        const std::string entry = entries.substr(from, end - from);
        const auto part = [&entry](int n) { return GetSeg(entry.c_str(), n, uchar(between_parts)); };
        fdputf(variety, rv::detail_year, ++line, year.c_str());
        rlput(variety, rv::detail, line, DMA(s8btd(part(1))));
        fdputf(variety, rv::detail_1, line, part(2));
        fdputf(variety, rv::detail_2, line, part(3));
    }
}

// What was changed here is written, beside what others have planned since. Where both changed the same, this is looked
// at again.
static std::string put_plan(MMD* variety, Sheet::Row& row, const std::string& year)
{
    static constexpr const char* names[] = {"The first value", "The second value", "The third value"};
    Plan values = plan_of(variety, year);
    std::string why;
    for (u16 i = 0; i < values.size(); ++i) {
        const std::string& typed = row.texts[plan.place(u16(at_value1 + i))];
        std::string& filed = row.texts[plan.place(u16(at_filed1 + i))];
        // What the user left alone keeps the value now on file, even if somebody else has changed
        // it.
        if (typed == filed) continue;
        // Filed 100, typed 120, but 110 on file by now: the row stays, and 110 becomes its filed
        // value. If the user files again, 110 is what was expected and 120 is written. If the
        // other one typed 120 too, there is nothing to settle.
        if (values[i] != filed && values[i] != typed) {
            filed = values[i];
            why =
                std::string(names[i]) + (filed.empty() ? " was taken out" : " was changed to " + filed) + " meanwhile";
        }
        values[i] = typed;
    }
    // Left before anything in the record is touched, so one conflict keeps back all three values.
    if (!why.empty()) return why;
    drop_year(variety, year, rv::plan_year, {rv::plan_1, rv::plan_2, rv::plan_3});
    // When all three values were cleared, the year has no line any more, and its details are left
    // as they are.
    if (values == Plan()) return "";
    const u16 line = u16(fdlin(variety, rv::plan_year) + 1);
    fdputf(variety, rv::plan_year, line, year.c_str());
    for (u16 i = 0; i < values.size(); ++i)
        if (!values[i].empty()) fdputf(variety, value_fields[i], line, values[i].c_str());
    drop_year(variety, year, rv::detail_year, {rv::detail_1, rv::detail_2});
    put_details(variety, year, row.texts[plan.place(at_details)]);
    return "";
}

void file_planned()
{
    PWS* const pws = krt_pws();
    const std::string year = year_on_screen();
    if (year.empty()) return void(message(MSGF_TIMED, "Type the year first"));
    if (!may_change_varieties()) return;
    tell("Filing...");
    std::vector<Sheet::Row> rows = plan.rows();
    // Varieties nobody changed here are neither locked nor written.
    std::erase_if(rows, [](const Sheet::Row& row) { return !is_changed(row); });
    const std::vector<Sheet::Row> staying =
        change_all(rows, [&year](MMD* variety, Sheet::Row& row) { return put_plan(variety, row, year); });
    tell("");
    // With rows left, leaving the screen asks again; with none it closes.
    block_of(pws).list_changed = !staying.empty();
    if (staying.empty()) return popscreen();
    // From here on the list has just the rows that weren't filed, with the filed values put_plan()
    // has brought up to date.
    plan.put(staying);
    redisplay();
}

void enter_planned_variety()
{
    PWS* const pws = krt_pws();
    if (leads_elsewhere(pws)) return;
    // Dormant varieties are offered while this object lives, that is until the end of this method.
    const WithBits old_ones(pws->G_1control, GC1_SHOW_DORMANT);
    DMA variety = 0;
    getvarietybook(LK_EMPTY_OK, &variety, nullptr, "", 0, 0, nullptr);
    rlput(nullptr, pws->G_prompt, pws->G_fldlin, variety);
}

// ---- A click on a heading sorts by that column; the ones before decide among equals

static int order_of(const Sheet::Row& a, const Sheet::Row& b, i16 key)
{
    // The sign of a key is its direction, its absolute value the column.
    const u16 column = u16(std::abs(key));
    const std::string &x = a.texts[plan.place(column)], &y = b.texts[plan.place(column)];
    int order;
    if (column >= at_value1) {
        // Values are compared as numbers with four decimals, so 90 goes before 100. The larger one
        // gives -1, the same way round as cmpb answers.
        const i64 one = fixed_point(x.c_str(), 4), other = fixed_point(y.c_str(), 4);
        order = one == other ? 0 : one > other ? -1 : 1;
    } else {
        order = column == plan.first ? cmpb(x.c_str(), y.c_str()) : cmpbn(x.c_str(), y.c_str());
    }
    // The comparisons answer above zero when a goes first, so a positive key turns the sign for
    // the sort, which wants less than zero.
    return key > 0 ? -order : order;
}

void sort_planned()
{
    PWS* const pws = krt_pws();
    const i16 column = i16(pws->G_prompt);
    constexpr i16 on_heading = 3;
    // One click may call this more than once; the list is sorted when the button is released on
    // the heading of the current prompt.
    if (pws->where_click != on_heading || pws->G_mouse_prompt != pws->G_prompt || pws->G_action != EXIT_RELEASE) return;
    // The details and the hidden filed values can't be sorted by.
    if (column < plan.first || column >= at_details) return;
    i16(&keys)[3] = block_of(pws).sorted_by;
    // A second click on the same heading turns the order round. Another one moves the older keys
    // back: 10, then 13, then 12 gives the keys 12, 13, 10.
    if (std::abs(keys[0]) == column) {
        keys[0] = i16(-keys[0]);
    } else {
        if (keys[1]) keys[2] = keys[1];
        if (keys[0]) keys[1] = keys[0];
        keys[0] = column;
    }
    std::vector<Sheet::Row> rows = plan.rows();
    std::stable_sort(rows.begin(), rows.end(), [&keys](const Sheet::Row& a, const Sheet::Row& b) {
        // Keys of zero aren't set yet and decide nothing.
        for (const i16 key : keys)
            if (const int order = key ? order_of(a, b, key) : 0) return order < 0;
        return false;
    });
    plan.put(rows);
    redisplay();
}

}  // namespace varietybook
