// TORNEL's customers have further fields and a list of the categories that they buy. Their screen has these prompts
// under fixed numbers.
#include "tailorkit.h"
#include "../document/named.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/screen.h"

using namespace trade;

namespace tailorkit
{

// Each pair ties a field of the customer's record to the prompt that shows it. display_tornel and
// bldar_tornel both walk this table, so a pair added here is shown and stored alike. The two
// numbers don't run in parallel: field 34 stands at prompt 117, field 37 at 111.
constexpr struct {
    int field;
    u16 prompt;
} further[] = {{32, 107}, {33, 108}, {35, 109}, {36, 110}, {34, 117}, {37, 111}, {38, 112}, {39, 116}};
constexpr u16 category_items = 12;   // relation
constexpr int category_levels = 15;  // what he pays for each of them
constexpr u16 p_category = 33, p_drill_down = 50, p_special_customer = 88, p_special_name = 89;

// Null when there is no customer block, and then the callers return at once. The block is read as
// a named_static, so role has to stand where that type puts it.
static MMD* customer_on_screen()
{
    const PWS* const pws = krt_pws();
    return pws->ars ? reinterpret_cast<const named_static*>(pws->ars)->role : nullptr;
}

// Tells a list that the clerk has emptied from a screen that has none: neither has lines at prompt
// 33, but the label there matches "CA" only where the list exists.
static bool has_categories()
{
    MMD* const screen = krt_pws()->screenMMD;
    return screen && !cmpb(fdget(screen, rec::screen::label, p_category), "CA");
}

static Record item_at(DMA address)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    return Record(address ? rcredf(dbcur, address, gbl->invfile[dbcur]) : nullptr);
}

void display_tornel()
{
    MMD* const customer = customer_on_screen();
    if (!customer) return;
    for (const auto& [field, prompt] : further)
        if (const uchar* text = fdget(customer, field, 0); *text) fdput(nullptr, prompt, 0, text);
    // The first line without a link ends the list.
    for (u16 line = 1; const DMA category = rlget(customer, category_items, line); ++line) {
        const Record item = item_at(category);
        set_link(p_category, line, item ? text_in(item, rec::inv::number).c_str() : "", category);
    }
}

// Other screens of customers have no such list, and leave his alone. Each category keeps its level when one above it is
// taken out.
static void put_categories(MMD* customer)
{
    const u16 lines = fdlin(nullptr, p_category);
    if (!lines && !has_categories()) return;
    std::vector<DMA> before, now;
    for (u16 line = 1; line <= rllin(customer, category_items); ++line)
        before.push_back(rlget(customer, category_items, line));
    // A line counts only with both a link and a text, so blanking the text takes the category out
    // and the ones below it move up.
    for (u16 line = 1; line <= lines; ++line)
        if (const DMA category = rlget(nullptr, p_category, line); category && !is_blank(text_of(p_category, line)))
            now.push_back(category);
    // Emptied first, because a shorter list would otherwise leave old links on the last lines.
    empty_relation(customer, category_items);
    for (u16 line = 1; line <= now.size(); ++line) rlput(customer, category_items, line, now[line - 1u]);
    // When nothing changed, or categories were only added at the end, the levels already stand on
    // the right lines.
    if (before.size() <= now.size() && std::equal(before.begin(), before.end(), now.begin())) return;
    std::map<DMA, std::string> levels;
    for (u16 line = 1; line <= before.size(); ++line)
        levels[before[line - 1u]] = text_in(customer, category_levels, line);
    // Has to wait until the levels are read above. A new category finds no level in the map, so
    // its line stays empty.
    fdput(customer, category_levels, 0, "");
    for (u16 line = 1; line <= now.size(); ++line)
        if (const std::string& level = levels[now[line - 1u]]; !level.empty())
            fdput(customer, category_levels, line, level.c_str());
}

void bldar_tornel()
{
    MMD* const customer = customer_on_screen();
    if (!customer) return;
    for (const auto& [field, prompt] : further)
        if (const uchar* text = fdget(nullptr, prompt, 0); *text) fdput(customer, field, 0, text);
    put_categories(customer);
}

// ---- Categories are items whose numbers begin with that word

// The Task line runs any entry on any screen.
static bool may_look_up() { return holds(rights::customers, RIGHT_USE) || holds(rights::items, RIGHT_USE); }

// False means that nothing was looked up, and the caller must not store item. True may also come
// with 0, which then clears the link of the line.
static bool look_up_category(DMA& item)
{
    if (!may_look_up()) return false;
    PWS* const pws = krt_pws();
    constexpr char word[] = "CATEGORY";
    if (pws->G_action == EXIT_DELETE_LINE) return false;
    if (take_star(pws)) {
        const std::string typed = reinterpret_cast<const char*>(pws->G_kout);
        constexpr size_t most = 39;
        // "BULBS" becomes "CATEGORYBULBS"; what already begins with the word stays as typed.
        if (!typed.starts_with(word)) cpn((word + typed.substr(0, most)).c_str(), pws->G_kout, 2049);
    }
    if (pws->G_action == EXIT_UP || pws->G_action == EXIT_BACK) return false;
    // The bit is set aside during the lookup and put back afterwards, whatever getinv does to it.
    const bool was_changed = pws->G_control & GC_CHANGED;
    pws->G_control &= ~GC_CHANGED;
    DMA serial = 0, lot = 0, place = 0;
    item = getinv(LK_EMPTY_OK | LK_NO_RULES, &item, &serial, &lot, &place, nullptr);
    if (was_changed)
        pws->G_control |= GC_CHANGED;
    else
        pws->G_control &= ~GC_CHANGED;
    return true;
}

void category_tornel()
{
    DMA item = 0;
    if (look_up_category(item)) rlput(nullptr, p_category, krt_pws()->G_fldlin, item);
}

void contcat_tornel()
{
    DMA item = 0;
    look_up_category(item);
}

void catdd_tornel()
{
    PWS* const pws = krt_pws();
    if (pws->G_prompt != p_drill_down) return;
    const Record item = item_at(rlget(nullptr, p_category, pws->G_fldlin));
    if (!item) return;
    // shelp_inv takes no arguments, so the number and the action have to be set before it is
    // called.
    cpn(fdget(item, rec::inv::number, 1), pws->G_kout, 2049);
    pws->G_action = EXIT_SEARCH;
    shelp_inv();
}

// ---- Prompts of special prices

void special_customer_tornel()
{
    if (!may_look_up()) return;
    PWS* const pws = krt_pws();
    const u16 line = pws->G_fldlin;
    DMA name;
    {
        // The bit is off for this lookup alone; the braces end that before anything else runs.
        const WithBits may_add(pws->G_1control, GC1_NO_ADD_QUESTION, false);
        name = getnam(LK_EMPTY_OK, rec::name::customer);
    }
    rlput(nullptr, p_special_customer, line, name);
    // The link is already on the line by now, so a name with the wrong role has to be taken off
    // again.
    if (gbl->G_rckav & RES_WRONG_ROLE) {
        message(MSGF_NOTE | MSGF_LOG, "This name is not a customer.\xFEThe name must be in A/R customer list.");
        set_link(p_special_customer, line, "", 0);
        return;
    }
    const Record record(name ? rcredf(pws->G_dbapl, name, gbl->namefile[pws->G_dbapl]) : nullptr);
    if (record) set_line(p_special_name, line, fdget(record, rec::name::full_name, 1));
}

// One key says it: "P" is the price, "C" the case.
void price_case_tornel()
{
    PWS* const pws = krt_pws();
    if (pws->G_action != EXIT_CHAR || !pws->invs) return;
    const char* const word = pws->G_lastkey == 'P' ? "PRICE" : pws->G_lastkey == 'C' ? "CASE" : nullptr;
    if (!word) return;
    // The key now counts as a finished entry, with the whole word as what was typed. Other keys
    // return above and are left as they were.
    pws->G_action = EXIT_ENTER;
    cpn(word, pws->G_kout, 2049);
    // The block begins with the number of the prompt whose column gets the word.
    set_line(*reinterpret_cast<const u16*>(pws->invs), pws->G_fldlin, word);
}

}  // namespace tailorkit
