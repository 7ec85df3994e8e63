// Screens by name, in every open database.
#include "funcnames.h"
#include "rec/dd.h"
#include "rec/screen.h"
#include "rights.h"

namespace
{

// Finds screens by name or by heading in the open databases, and lets the user pick one from a
// list. walk_screens goes through the index and hands each screen to a callback, which ends the
// walk by returning false. Names are compared in the form that krt_screen_name gives them.
// choose_task shows the list in the workspace's dirmap and waits until it is closed.
struct Key {  // of the index of screens, programs and pictures
    uchar name[30];
    u16 kind, number;
    uchar rest[30];
};

// Screens that only some users may open, with the area and function whose first right opens them.
struct Guarded {
    const char* screen;
    Right right;
};
constexpr Guarded guarded[] = {
    {"GJ", rights::journal},
    {"AP", rights::vendors},
    {"CD", rights::checks},
    {"PI", rights::purchase_invoices},
    {"PO", rights::purchase_orders},
    {"VENDNOTES", rights::vendor_memos},
    {"AR", rights::customers},
    {"SI", rights::sales_invoices},
    {"CR", rights::receipts},
    {"POS", rights::counter_sales},
    {"SO", rights::sales_orders},
    {"QUOTE", rights::quotes},
    {"CUSTNOTES", rights::customer_memos},
    {"INVENTORY", rights::items},
    {"LOT", rights::parts},
    {"IC", rights::stock_entries},
    {"INVJOB", rights::stock_entries},
    {"PROCESS", rights::processing},
    {"APMULTICONTRACT", rights::contracts},
    {"EMP", rights::employees},
    {"TIMETICKET", rights::time_tickets},
    {"JOB", rights::jobs},
};

// A screen that is not in the table is open to everyone. Names are compared whole, so the table
// must hold screen names, not program names such as "CUSTLEDGER".
bool may_open(std::string_view screen)
{
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    for (const Guarded& known : guarded)
        if (same_letters(known.screen, screen)) return may_use(known.right);
    return true;
}

// What menu, heading and window call it.
std::string title_of(MMD* screen)
{
    constexpr u16 heading = 3;
    // The third label must be "!" for the preset beside it to be a title. Otherwise the screen has
    // none.
    if (ctext(fdget(screen, rec::screen::label, heading)).line() != "!") return {};
    return std::string(ctext(fdget(screen, rec::screen::preset, heading)).line());
}

// Hands over name, number and title of every screen whose name begins so; each database in turn, until one is taken.
template <class Each>
void walk_screens(std::string_view beginning, Each&& each)
{
    Key first{};
    keytext(std::string(beginning).c_str(), first.name, sizeof first.name);
    // Bounded, as a name of 30 letters may fill the field. An empty beginning has length 0, which
    // every key matches, so all screens are walked.
    const size_t length = strnlen(reinterpret_cast<const char*>(first.name), sizeof first.name);
    for (u16 db = otherlib(nullptr, 1, 0); db; db = otherlib(nullptr, u16(db + 1), 0)) {
        MMD* index = gbl->db_ix1[db];
        // A fresh copy for each database, since ixstep moves the key along.
        Key key = first;
        // Step 0 starts at the key itself, step 1 goes on to the next one.
        for (i32 step = 0; DMA address = ixstep(db, index, &key, step); step = 1) {
            // Keys come in order, so the first that begins differently ends the search in this
            // database. The next database still follows.
            if (std::memcmp(key.name, first.name, length)) break;
            // Records of other kinds share the index, often under the same name, as the
            // modification of a screen does.
            if (key.kind != rec::dd::k_screen) continue;
            const Record record(rcred(db, address));  // the key holds only the name's beginning
            if (!record || fixget<u16>(record, rec::screen::flags) & SCRREC_MENU) continue;
            const u16 number = fixget<u16>(record, rec::dd::number);  // the key has none for screens
            if (!each(std::string(ctext(fdget(record, rec::dd::name, 1)).line()), number, title_of(record))) return;
        }
    }
}

}  // namespace

ctext krt_screen_name(ctext name)
{
    static constexpr std::pair<const char*, const char*> programs[] = {
        {"CUSTLEDGER", "AR"},  {"VENDLEDGER", "AP"},  {"STAFFBOOK", "EMP"}, {"CASHOUT", "CD"},   {"CASHIN", "CR"},
        {"JOURNALBOOK", "GJ"}, {"INVOICEDESK", "SI"}, {"BILLDESK", "PI"},   {"ORDERDESK", "SO"}, {"BUYORDERS", "PO"},
    };
    uchar* result = krt_result_text();
    cpn(name, result, 79);
    // "cust ledger" becomes "CUSTLEDGER" here and "AR" in the loop. No screen name in the table is
    // also a program name, so nothing is replaced twice.
    ucl(rmvwhite(result));
    for (const auto& [program, screen] : programs)
        if (!cmpb(result, program)) cpn(screen, result, 79);
    return result;
}

u16 find_screen(std::string_view name)
{
    // Copied into a string, because the callback calls krt_screen_name again during the walk.
    const std::string wanted(krt_screen_name(std::string(name).c_str()).line());
    u16 found = 0;
    if (wanted.empty()) return 0;
    walk_screens(wanted, [&](const std::string& screen, u16 number, const std::string&) {
        // The walk brings names that only begin so, hence the whole name is compared here. The
        // first match with a number other than 0 ends the walk.
        if (krt_screen_name(screen.c_str()).line() == wanted) found = number;
        return !found;
    });
    return found;
}

u16 find_screen_titled(std::string_view wanted)
{
    u16 found = 0;
    // An empty beginning, since the index is ordered by name and cannot help to find a title.
    walk_screens("", [&](const std::string&, u16 number, const std::string& title) {
        if (same_letters(title, wanted)) found = number;
        return !found;
    });
    return found;
}

std::string choose_screen(std::string_view beginning)
{
    std::vector<std::string> names, titles;
    walk_screens("", [&](const std::string& screen, u16 number, const std::string& title) {
        const auto begins_at = [&](std::string_view text, size_t at) {
            // Near the end of the text substr gives fewer letters, and same_letters then fails by
            // length.
            return same_letters(text.substr(at, beginning.size()), beginning);
        };
        bool is_meant = begins_at(screen, 0) || begins_at(title, 0);
        // Tries the start of each further word: in "Customer Ledger" the blank is at 8, so "led"
        // is compared at 9.
        for (size_t blank = 0; !is_meant && (blank = title.find(' ', blank)) != title.npos;)
            is_meant = begins_at(title, ++blank);
        // A screen that an earlier database already gave is not listed twice. Rights are asked
        // last, only for screens that fit.
        if (number && is_meant && std::find(names.begin(), names.end(), screen) == names.end() && may_open(screen)) {
            names.push_back(screen);
            titles.push_back(title);
        }
        // Goes on through all databases, as the list needs every screen that fits.
        return true;
    });
    if (names.empty()) {
        // Said here, because func_resolve returns without a message when the choice is empty.
        message(MSGF_WARNING, ("?Task not found: " + std::string(beginning) + "*").c_str());
        return {};
    }
    return choose_task(names, titles);
}

std::string choose_task(const std::vector<std::string>& names, const std::vector<std::string>& titles)
{
    dirmap& list = krt_pws()->dirmap;
    std::memset(&list, 0, sizeof list);
    list.flags = DIR_SET_UP;
    list.lines = 16;
    list.columns = 2;
    list.format[0] = list.format[1] = COL_TEXT;
    cpn("Task", list.heading[0], 39);
    cpn("Screen", list.heading[1], 39);
    // The list is already on show while it is being filled, so a choice made early ends the
    // filling.
    for (size_t i = 0; i < names.size() && !(std::atomic_ref(list.state).load() & DIR_CHOSEN); ++i) {
        cpn(names[i].c_str(), list.text[0], 399);
        cpn(titles[i].c_str(), list.text[1], 399);
        // Counts from 1, so that 0 can mean that nothing was chosen.
        list.dma = i + 1;
        directory(&list);
    }
    list.dma = 0;
    // This flag and the state are handled as atomics, since the list changes its state while this
    // function waits.
    std::atomic_ref(list.flags).fetch_or(DIR_COMPLETE);
    directory(&list);
    while (!(std::atomic_ref(list.state).load() & DIR_CLOSED) && gbl->quit != 3) pause_ms(10);
    // Reads the state and clears it in one step. If the wait ended because the program quits, the
    // list is not closed and nothing counts as chosen.
    const DMA chosen = std::atomic_ref(list.state).exchange(0) & DIR_CLOSED ? list.dma : 0;
    return chosen && chosen <= names.size() ? names[chosen - 1] : std::string();
}
