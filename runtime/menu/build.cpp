// What the main menu holds, and what choosing from it starts.
#include "menu.h"
#include <set>
#include "plain_text.h"
#include "rec/company.h"
#include "rec/one.h"
#include "rec/screen.h"
#include "screen.h"
#include "waiting_events.h"

namespace mainmenu
{
namespace
{

// Guards current and at_work. The Contents that current points to are not altered in place: a
// writer builds a new one and swaps the pointer under the lock, so a reader who got it from
// contents() keeps a consistent menu after letting go of the lock.
i32 contents_lock;
std::shared_ptr<const Contents> current = std::make_shared<Contents>();
// Set by build_menu and cleared by menu_empty; while it is null, start() refuses every choice.
PWS* menu_pws = nullptr;

void change_use(PWS* pws, i16 by)
{
    LockWord lock(gbl->in_use_lock);
    pws->in_use = i16(pws->in_use + by);
}

std::string text_of(MMD* record, i32 field, u16 line) { return std::string(ctext(fdget(record, field, line)).line()); }

std::string company_name()
{
    const Record company(rcone(gbl->G_dbacc, rec::one::company));
    return company ? text_of(company, rec::company::values, rec::company::l_company_name) : std::string();
}

// Goes from the bottom up, so that on reaching a heading it is known whether a shown entry stands
// between it and the next heading. With heading A, a hidden entry, heading B and a shown entry, B
// stays and A is hidden. The old state of a heading doesn't matter, so this can run again on a
// changed list.
void hide_empty_headings(std::vector<Entry>& entries)
{
    bool has_entries = false;
    for (size_t i = entries.size(); i-- > 0;) {
        if (entries[i].heading) entries[i].shown = has_entries;
        has_entries = !entries[i].heading && (has_entries || entries[i].shown);
    }
}

// Captions come first: "LOTS" opens "Lots", so "Lots on hand" can't promise it.
void hide_codes_of_others(std::vector<Entry>& entries)
{
    std::multiset<std::string> captions;
    for (const Entry& each : entries) captions.insert(capitals(each.text));
    for (Entry& each : entries) {
        const std::string code = capitals(each.code);
        // The code may equal no caption but the entry's own, so the count must be 1 if its caption
        // is the code and 0 otherwise. Two entries that are both called "Lots" with the code
        // "LOTS" count 2 against 1, and neither shows it.
        each.shows_code = captions.count(code) == size_t(code == capitals(each.text));
    }
}

// The firm's own lists stand behind what the menu names.
void complete(std::vector<Entry>& entries)
{
    add_own_lists(entries);
    hide_empty_headings(entries);
    hide_codes_of_others(entries);
}

// One choice on its way. It belongs to start() until the thread runs, then to run_chosen, which
// deletes it.
struct Chosen {
    u16 prompt;
    std::string screen;  // in place of a prompt
    std::string task;    // likewise
    bool signs_out = false;
    // Null until run_chosen has made its workspace. It is atomic because that thread sets it
    // without contents_lock while menu_at_work may be reading it.
    std::atomic<PWS*> pws = nullptr;
};
// Whoever deletes a Chosen first takes it out of here under the lock, so the pointers found here
// under the lock are valid.
std::vector<Chosen*> at_work;  // contents_lock

void tell_unknown_task(const std::string& task)
{
    {
        LockWord lock(contents_lock);
        if (current->unknown_task == task) return;
        const auto told = std::make_shared<Contents>(*current);
        told->unknown_task = task;
        current = told;
    }
    // Sent after the lock is released: SendMessageA waits for the window's thread, and if that
    // called contents() meanwhile, both would wait for ever.
    SendMessageA(gbl->main_menu_handle, WM_COMMAND, 0, 0);
}

void run_named_task(PWS* own, const std::string& task)
{
    u16 source = 0;
    i16 tile = 0;
    u32 entry = 0, when = 0;
    uchar argument[1024]{};
    if (!func_resolve(task.c_str(), &source, &tile, &entry, &when, argument, 0, 0)) {
        const bool was_listed = own->dirmap.heading[0][0] != 0;  // and left without a choice
        if (!was_listed) tell_unknown_task(task);
        return;
    }
    sstob(i16(source), own->pmt_sources, 19);
    sstob(tile, own->pmt_tiles, 19);
    // Only the low 14 bits are the entry's number here: 0x4005 becomes "5".
    sltob(i32(entry & 0x3FFF), own->pmt_entries, 19);
    cpc(argument, own->pmt_args, 99);
    own->pmt_whens[0] = 0;
    pmtfunc(own->pmt_sources, own->pmt_tiles, own->pmt_entries, own->pmt_args, own->pmt_whens, 0, nullptr);
}

// The screens opened from here are children of a workspace that lives for this choice alone, so that one entry never
// waits for another.
void run_chosen(void* given)
{
    const auto chosen = static_cast<Chosen*>(given);
    // Clears the notice of the previous task before this one runs, since run_named_task may set a
    // new one.
    tell_unknown_task("");
    PWS* menu = krt_pws();
    PWS* own = CreatePWS(menu);
    change_use(own, 1);
    chosen->pws = own;
    if (chosen->signs_out) {
        own->G_2control |= GC2_RESTART;
        idle_lock();
        gbl->idle_lock = 0;
    } else if (!chosen->screen.empty())
        screen(SCREEN_BY_NAME, 1, 0, chosen->screen.c_str());
    else {
        own->screenMMD = gbl->menu_screenMMD;
        own->screenRCD = rctmp();
        own->G_prompt = own->G_fldlin = 1;
        loadscrfuncs(own->screenMMD);
        own->G_action = own->exit_key = EXIT_ENTER;
        if (chosen->task.empty())
            pmt_exec(chosen->prompt, 1, 0);
        else
            run_named_task(own, chosen->task);
        own->screenMMD = nullptr;  // it is the menu's
    }
    // No child workspace means that nothing was opened, so this ends what krt_type_ahead began in
    // start().
    if (!own->childPWS) krt_no_screen_comes(nullptr);
    {
        // Off the list before the deletion and before the use count of the workspace falls,
        // because menu_at_work follows both pointers under this lock.
        LockWord lock(contents_lock);
        std::erase(at_work, chosen);
    }
    delete chosen;
    change_use(own, -1);
    PutPWS(menu);
}

void start(Chosen* chosen)
{
    {
        LockWord lock(contents_lock);
        // Listed before the thread exists, so that menu_at_work counts the choice from the start
        // and run_chosen finds it to erase.
        at_work.push_back(chosen);
    }
    krt_type_ahead(nullptr);
    // krt_thread comes last in the condition, so no thread starts without a menu or while the
    // session is ending. Once it has succeeded, chosen may already be deleted and must not be
    // touched here.
    if (menu_pws && gbl->menu_screenMMD && !gbl->quit && !gbl->restart &&
        krt_thread(TRACE_START, menu_pws, run_chosen, chosen))
        return;
    krt_no_screen_comes(nullptr);
    LockWord lock(contents_lock);
    std::erase(at_work, chosen);
    delete chosen;
}

}  // namespace

std::shared_ptr<const Contents> contents()
{
    LockWord lock(contents_lock);
    return current;
}

// Numbers below first_list are lines of the menu screen and go to pmt_exec. The others are looked
// up in the present contents and run by code; if the list is gone, nothing starts.
void choose(u16 prompt)
{
    if (prompt < first_list) return start(new Chosen{prompt});
    for (const Entry& entry : contents()->entries)
        if (entry.prompt == prompt) return run_task("run " + entry.code);
}
void run_task(const std::string& typed) { start(new Chosen{0, {}, typed}); }
void sign_out_from_menu() { start(new Chosen{0, {}, {}, true}); }

}  // namespace mainmenu

using namespace mainmenu;

// Reads the menu from the screen of the calling workspace, which must therefore be the menu's. The
// finished contents are published in one step, and the window hears of them afterwards.
void build_menu()
{
    PWS* pws = krt_pws();
    auto made = std::make_shared<Contents>();
    made->company = company_name();
    made->user = reinterpret_cast<const char*>(gbl->G_userID);
    const u16 last = fdlin(pws->screenMMD, rec::screen::caption);
    for (u16 line = 1; line <= last; ++line) {
        Entry entry{{text_of(pws->screenMMD, rec::screen::caption, line), ""},
                    text_of(pws->screenMMD, rec::screen::opens, line),
                    line,
                    false};
        // The code is what follows the first ") ": "run  ) STOCK" gives "STOCK". Without that mark
        // the code stays empty, and menu_task passes the entry over.
        if (const size_t name = entry.opens.find(") "); name != entry.opens.npos)
            entry.code = entry.opens.substr(name + 2);
        if (entry.text.empty()) continue;
        entry.heading = entry.opens.empty() && text_of(pws->screenMMD, rec::screen::p_sources, line).empty();
        entry.shown = entry.heading || may_open(entry);
        made->entries.push_back(std::move(entry));
    }
    complete(made->entries);
    menu_pws = pws;
    gbl->menu_screenMMD = pws->screenMMD;
    {
        LockWord lock(contents_lock);
        current = std::move(made);
    }
    SendMessageA(gbl->main_menu_handle, WM_COMMAND, 0, 0);
    gbl->G_control |= GBL_MENU_BUILT;
}

void contents_changed()
{
    const auto made = std::make_shared<Contents>(*contents());
    // Empty before the menu is built and after menu_empty; the own lists alone make no menu.
    if (made->entries.empty()) return;
    made->user = reinterpret_cast<const char*>(gbl->G_userID);
    // The old lists must go first, since add_own_lists drops a list whose code is already there: a
    // deleted one would stay and a renamed one keep its old title.
    std::erase_if(made->entries, [](const Entry& entry) { return entry.prompt >= first_list; });
    complete(made->entries);
    {
        LockWord lock(contents_lock);
        current = made;
    }
    PostMessageA(gbl->main_menu_handle, WM_COMMAND, 0, 0);
}

void menu_open(const std::string& screen) { start(new Chosen{0, screen}); }

// A choice stays in at_work while its screen is open, so being listed is not enough. It counts as
// waiting until its workspace waits for a child and that child has a window.
bool menu_at_work()
{
    LockWord lock(contents_lock);
    return std::any_of(at_work.begin(), at_work.end(), [](const Chosen* chosen) {
        const PWS* pws = chosen->pws;
        const PWS* shown = pws && pws->waiting_for_screen_exit ? pws->childPWS.load() : nullptr;
        return !shown || !shown->app_handle;
    });
}

void menu_empty()
{
    {
        LockWord lock(contents_lock);
        // An empty menu instead of a null pointer, because callers of contents() use the result
        // unchecked.
        current = std::make_shared<Contents>();
    }
    menu_pws = nullptr;
    gbl->menu_screenMMD = nullptr;
    PostMessageA(gbl->main_menu_handle, WM_COMMAND, 0, 0);
}

void set_menu_text(ctext text)
{
    uchar shown[60];
    cpn(text, shown, 59);
    const HWND window = krt_pws()->app_handle;
    if (!window) {  // the first painting opens it under this name
        cpn(shown, krt_pws()->menu_text, 59);
        return;
    }
    pf_window_title(window, shown);
    PostMessageA(gbl->main_menu_handle, WM_COMMAND, 0, 0);
}
