// Opens screens: finds the record in the open databases, applies what it says about itself, and hands it to a
// thread of its own. Menus and screens of report programs run on the caller's thread instead.
#include "start.h"
#include <optional>
#include "named_records.h"
#include "waiting_events.h"

namespace scr = rec::screen;

// Each start is carried by one Opening, whose Handoff collects the record, name and flags for the
// new screen. screen() checks the limit and keeps half-typed input, then run() finds the record
// first, since menu, popup and library questions are answered from its fields. One of three ways
// follows: run_menu(), run_in_place() or run_pooled(). After the last two, unless no thread takes
// the screen, back_in_caller() readies the workspace again. follow_on() may then ask for another
// screen, which screen() opens in the same way; screen_zel() wraps this path for scripts.
constexpr i16 most_screens = 50;
constexpr u16 first_library = 24;  // databases from here on hold screens that all companies share

// The one word behind StartLock; ask_for_libraries() holds it while it uses a global flag.
static i32 screen_lock;
StartLock::StartLock() : lock_(screen_lock) {}

namespace
{
// An address of 0 means that nothing was found.
struct Found {
    u16 database = 0;
    DMA address = 0;
};

// flags keeps what the caller asked for, while handoff.flags also gathers what the record says of
// itself. handoff.record is this object's to free until the workspace or another thread takes it;
// the failing paths free it and leave null.
class Opening
{
public:
    Opening(PWS* pws, u16 flags, u16 database, u32 number, ctext name)
        : pws(pws), flags(flags), database(database), number(number), name(name)
    {
    }
    void run();

private:
    PWS* pws;
    u16 flags, database;
    u32 number;
    ctext name;
    Handoff handoff{};

    bool find_record();
    void say_missing(const uchar* what) const;
    void take_menu();
    void keep_first_actions() const;
    void register_screen();
    bool is_over_screen() const { return pws->parentPWS && pws->app_handle; }
    void place_popup();
    RECT popup_area() const;
    void ask_for_libraries() const;
    void prepare_caller();
    void run_menu();
    void run_in_place();
    bool is_asked_for() const;
    bool run_pooled();
    void wait_for_end();
    void back_in_caller();
    void close_overlay();
};
}  // namespace

void force_display(PWS* pws) { post_message(pws->app_handle, pws, WM_COMMAND, HOST_PRESENT, 0); }

static bool is_record_of_menu(const uchar* name) { return !cmpbn(name, "VEROREZADIRUZA") || !cmpbn(name, "VEZAVUZ"); }

static DMA find_by_name(u16 db, ctext name) { return record_named(db, rec::dd::k_screen, name); }

// The key is packed so that no padding comes between its parts, and only the low 16 bits of the
// number take part. ixbest() may come back with a neighbour, so its address counts only when
// RES_EXACT is set.
static DMA find_by_number(u16 db, u32 number)
{
#pragma pack(push, 1)
    struct {
        u32 one;
        u16 number;
        u64 none;
        uchar rest[32];
    } key{1, u16(number), 0, {}};
#pragma pack(pop)
    const DMA address = ixbest(db, gbl->db_ix2[db], &key);
    return gbl->G_rckav & RES_EXACT ? address : 0;
}

// Companies from the caller's upwards, then the libraries up to that of the system itself.
template <class Find>
static Found search_databases(const PWS* pws, u16 database, Find&& find)
{
    // With database 0 the search begins at the libraries, otherwise at the caller's company. From
    // company 3 it tries 3 and the databases above it; on reaching 24 or more, database becomes 0,
    // which lets the search end at G_kavlib. A 0 from otherlib() ends it earlier.
    u16 from = database ? pws->G_dbapl : first_library;
    while (u16 db = otherlib(nullptr, from, 0)) {
        if (const DMA address = find(db)) return {db, address};
        if (db >= first_library) database = 0;
        if (!database && db == gbl->G_kavlib) break;
        from = u16(db + 1);
    }
    return {};
}

void Opening::say_missing(const uchar* what) const
{
    if (has(pws->G_2control, GC2_NO_SCREEN_MESSAGE)) return;
    uchar text[240];
    empty(text);
    cpcat(239, text, what, nullptr);
    // By number the text reads like "?Can't find screen 12 in db 3". Eleven characters just hold
    // the longest i32, -2147483648.
    if (flags & SCREEN_BY_NUMBER) {
        uchar digits[12], db[8];
        sltob(i32(number), digits, 11);
        sstob(i16(pws->G_dbapl), db, 7);
        cpcat(239, text, digits, " in db ", db, nullptr);
    } else
        cpcat(239, text, name, nullptr);
    message(MSGF_WARNING, text);
}

// If several bits are set, name goes before number and number before address. By address, number
// is itself the address, taken in the caller's database without a search. False means that no
// record is held; the user has been told, unless messages are off or there is no database to
// search.
bool Opening::find_record()
{
    Found found;
    if (flags & SCREEN_BY_NAME) {
        uchar wanted[160];
        cpn(krt_screen_name(name), wanted, 159);
        found = search_databases(pws, database, [&](u16 db) { return find_by_name(db, wanted); });
    } else if (flags & SCREEN_BY_NUMBER)
        found = search_databases(pws, database, [this](u16 db) { return find_by_number(db, number); });
    else if ((flags & SCREEN_BY_ADDRESS) && number)
        found = {pws->G_dbapl, number};
    if (!found.address) {
        if (!otherlib(nullptr, database ? pws->G_dbapl : first_library, 0)) return false;  // nowhere to look
        say_missing(reinterpret_cast<const uchar*>("?Can't find screen "));
        return false;
    }
    pws->screenDMA = found.address;
    handoff.record = rcred(found.database, found.address);
    // A record with neither caption nor picture lines is refused like one that cannot be read. The
    // exchange leaves null behind, so the record is not used or freed again.
    if (!handoff.record || (!fdlin(handoff.record, scr::caption) && !fdlin(handoff.record, scr::picture))) {
        fremod(std::exchange(handoff.record, nullptr));
        say_missing(reinterpret_cast<const uchar*>("?Can't read screen "));
        return false;
    }
    cpn(fdget(handoff.record, scr::name, 1), handoff.name, 59);
    rmvwhite(handoff.name);
    return true;
}

// An installation may add lines of its own to the main menu.
static void merge_custom_menu(const PWS* pws, MMD* menu_record)
{
    const Found found = search_databases(pws, 1, [](u16 db) { return find_by_name(db, "CUSTOMMENU"); });
    const Record custom(found.address ? rcred(found.database, found.address) : nullptr);
    // Only a record whose second page entry is 1 is merged. Its first line stays out, and each
    // text is cut at 39 characters.
    if (!custom || sbtos(fdget(custom, scr::page, 2)) != 1) return;
    const u16 last = fdlin(custom, scr::caption);
    for (i32 field = 1; field <= 98; ++field)
        for (u16 line = 2; line <= last; ++line) {
            uchar text[40];
            fdaddb(menu_record, field, line, cpn(fdget(custom, field, line), text, 39));
        }
}

void Opening::take_menu()
{
    // Either the name or the record's own flag makes a menu. CUSTOMMENU is turned away even with
    // the flag, as it lends its lines to another menu.
    const bool is_menu = is_record_of_menu(handoff.name) || (fixget<u16>(handoff.record, scr::flags) & SCRREC_MENU);
    if (!is_menu || !cmpbn(handoff.name, "CUSTOMMENU")) return;
    handoff.flags |= SCREEN_MENU;
    if (!cmpbn(handoff.name, "VEROREZADIRUZA")) merge_custom_menu(pws, handoff.record);
}

// Programs change the prompts' attributes in the record in memory; a later start begins with the first ones.
void Opening::keep_first_actions() const
{
    // An empty action_seen means a first start, which copies action there. Later starts copy it
    // back over action and empty vanished, so what programs hid or changed last time is forgotten.
    const i32 from = *fdget(handoff.record, scr::action_seen, 0) ? scr::action_seen : scr::action;
    // Copied out first, because the text is read from the same record that fdput() then changes.
    const std::string actions(ctext(fdget(handoff.record, from, 0)).whole());
    fdput(handoff.record, from == scr::action ? scr::action_seen : scr::action, 0, actions.c_str());
    if (from == scr::action_seen) fdput(handoff.record, scr::vanished, 0, "");
}

// The entry made with 0 is closed with 1 by run_in_place(), or by run_pooled() when no thread
// takes the screen. A G_is_zel of 255 becomes 1 for this start; other values fall to 0.
void Opening::register_screen()
{
    if (is_record_of_menu(handoff.name)) return;
    reg_screen_tracker(0, handoff.name);
    if (pws->G_is_zel == 255)
        pws->G_is_zel = pws->saved_is_zel = 1;
    else
        pws->G_is_zel = 0;
}

// Where a popup is centred, in the coordinates of the area that holds all screens.
RECT Opening::popup_area() const
{
    RECT area{};
    if (is_over_screen()) {
        // Turning screen point 0,0 into client coordinates gives each origin with its sign
        // reversed, so the difference is the window's place within the MDI area. Origins 300,200
        // and 100,50 give -300,-200 and -100,-50, hence x 200 and y 150.
        POINT window{}, screens{};
        GetClientRect(pws->app_handle, &area);
        ScreenToClient(pws->app_handle, &window);
        ScreenToClient(gbl->mdiclient_handle, &screens);
        const i32 x = screens.x - window.x, y = screens.y - window.y;
        return {x, y, x + area.right, y + area.bottom};
    }
    GetClientRect(gbl->mdiclient_handle, &area);
    if (gbl->main_menu_handle) {
        RECT menu_area{};
        GetClientRect(gbl->main_menu_handle, &menu_area);
        area.left += menu_area.right;  // beside it, also when the menu opens the popup
    }
    return area;
}

void Opening::place_popup()
{
    // Cleared at each start, or a plain screen opened after a popup would take over its place.
    nulls(pws->popup_rect, sizeof pws->popup_rect);
    pws->popup_placed = 0;
    pws->window_style = 0;
    const u16 kind = fixget<u16>(handoff.record, scr::flags);
    if (!(kind & SCRREC_POPUP)) return;
    handoff.flags |= SCREEN_POPUP;
    // A popup menu carries both SCREEN_MENU and SCREEN_POPUP, which keeps run() from taking it for
    // the main menu.
    if ((kind & SCRREC_POPUP_MENU) && !(flags & SCREEN_NO_POPUP_MENU)) {
        pws->launch_run = 1;
        handoff.flags |= SCREEN_MENU;
    }
    set(pws->G_2control, GC2_REBUILD_PROMPTS);

    // Prompt 2 is the popup's frame: its two boxes cover the whole of it.
    auto at = [this](i32 field) { return i32(sbtos(fdget(handoff.record, field, 2))); };
    // From the nearer start to the farther end: a caption at 10 of width 50 and a value at 40 of
    // width 100 make 140 - 10 = 130.
    auto extent = [&](i32 caption, i32 caption_size, i32 value, i32 value_size) {
        return std::max(at(caption) + at(caption_size), at(value) + at(value_size)) - std::min(at(caption), at(value));
    };
    // At least 1, since both extents are divisors below.
    const i32 across = std::max(1, extent(scr::caption_x, scr::caption_w, scr::value_x, scr::value_w));
    const i32 down = std::max(1, extent(scr::caption_y, scr::caption_d, scr::value_y, scr::value_d));
    const RECT area = popup_area();
    // The smaller scale serves both directions, but not below 100 at this point: 125 and 110 give
    // 110, 90 and 95 give 100.
    if (!pws->x_adj || !pws->y_adj) {  // from the menu: its letters are as large as those of the screens
        u16 wide, deep, lines;
        krt_opening_scale(&wide, &deep, &lines);
        pws->x_adj = pws->y_adj = std::max<u16>(std::min(wide, deep), 100);
    }
    if (!is_over_screen()) {  // and no larger than there is room beside it
        // The percentage that fits: a frame of 1000 by 700 in an area of 800 by 600 allows 80 and
        // 85, so a wanted 100 becomes 80. Below 40 it shrinks no further and may reach past the
        // area.
        const i32 fits = std::min((area.right - area.left) * 100 / across, (area.bottom - area.top) * 100 / down);
        if (fits < std::max(pws->x_adj, pws->y_adj)) pws->x_adj = pws->y_adj = u16(std::max(fits, 40));
    }
    const i32 width = percent(across, pws->x_adj), depth = percent(down, pws->y_adj);
    const i32 left = area.left + (area.right - area.left - width) / 2;
    const i32 top = area.top + (area.bottom - area.top - depth) / 2;
    const i32 place[] = {left, top, left + width, top + depth};
    cpbuf(place, pws->popup_rect, sizeof place);
    pws->window_style = gbl->window_style & ~WS_ANY_FRAME;
    pws->popup_placed = 1;
    set(pws->G_8control, GC8_PLACE_POPUP);
}

// Some screens work only with libraries made for one client. The user is told, and may go on.
void Opening::ask_for_libraries() const
{
    // The second line of the name field may read "DLL: ABC, XYZ". Without that prefix nothing is
    // checked, and at most 159 characters after it are looked at.
    const std::string_view line = ctext(fdget(handoff.record, scr::name, 2)).line();
    if (!line.starts_with("DLL: ")) return;
    std::string_view rest = line.substr(5, 159);
    std::string missing;
    while (!rest.empty()) {
        // When no comma is left, the rest is the last name. Empty names between commas are
        // skipped.
        const size_t comma = std::min(rest.find(','), rest.size());
        std::string library(rest.substr(0, comma));
        rest.remove_prefix(std::min(comma + 1, rest.size()));
        library.erase(0, library.find_first_not_of(" \t"));
        if (library.empty()) continue;
        // G_version_flag is global, so clearing it, calling the library and reading the answer
        // happen under one lock. A failed call and an answer without 0x2 both count as missing.
        StartLock one_at_a_time;
        gbl->G_version_flag = 0;
        if (entrypoint(library.c_str(), "version_info", "") || !(gbl->G_version_flag & 0x2))
            missing += "\r" + library + ".DLL";
    }
    if (missing.empty()) return;
    const std::string text =
        "This installation of Quenvale requires one or more\r"
        "customized .DLL programs. A search of your computer\r"
        "found only standard (uncustomized) .DLL files. You\r"
        "should exit now and reinstall your custom programs.\r"
        "The following file(s) should be installed:" +
        missing.substr(0, 79);
    // The list of files is cut at 79 characters, and the start goes on after the message.
    message(MSGF_WARNING, text.c_str());
}

void Opening::prepare_caller()
{
    pws->is_submenu = 0;
    unhelp();
    handoff.record->MMD_flag |= MMDF_SCREEN;
    clear(pws->G_2control, GC2_LISTS_OFF);
    if (pws->G_touch_bitmap) zap_bitmap();
    // take() clears the bit in the caller and hands on its old state. GC4_SYSOP_KEPT remembers it
    // for back_in_caller(); the other branch removes a mark left by an earlier start.
    handoff.keeps_sysop = take(pws->G_4control, GC4_SYSOP);
    if (handoff.keeps_sysop)
        set(pws->G_4control, GC4_SYSOP_KEPT);
    else
        clear(pws->G_4control, GC4_SYSOP_KEPT);
    if (!(handoff.flags & SCREEN_POPUP)) SetCursorKeyentry(LoadCursorA(0, IDC_WAIT));
    if (pws->do_get_keyentry) pws->do_get_keyentry = 2;
    ShowCaretKeyentry(0);
    clear(pws->G_2control, GC2_SIZE_CHANGING);
}

// The main menu belongs to the host. This thread waits until it is told to take it down.
void Opening::run_menu()
{
    pws->screenMMD = handoff.record;
    handoff.record->MMD_PWS = pws;
    set(pws->G_8control, GC8_STARTING);
    loadscrfuncs(pws->screenMMD);
    build_menu();
    // From here the thread only looks ten times a second whether the menu is to end, so it gives
    // way to threads that work.
    SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_LOWEST);
    set(gbl->G_control, GBL_MENU_UP);
    while (!has(gbl->G_control, GBL_END_MENU)) pause_ms_safe(100);
    SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_NORMAL);
    // HOST_CLOSE is sent without a window of its own, so app_handle is pointed at each one in turn
    // and set to 0 after the last.
    for (HWND window : {gbl->open_items_handle, gbl->sub_menu_handle, gbl->vspacer_handle, gbl->h1spacer_handle,
                        gbl->h2spacer_handle, gbl->main_menu_handle, gbl->template_handle.load()}) {
        if (!window) continue;
        pws->app_handle = window;
        send_message(gbl->background_handle, pws, WM_COMMAND, HOST_CLOSE, 0);
    }
    pws->app_handle = 0;
    // The request is used up, or the next menu would end as soon as it was built.
    clear(gbl->G_control, GBL_END_MENU);
}

// The next screen of the workspace gets a window, and pictures, of its own.
static void give_up_window(PWS* pws, HWND next = 0)
{
    close_window(pws, next);
    release_window_images(pws);
    // The closed window's device contexts must not be drawn on any more, so the global one stands
    // in.
    pws->screenDC = pws->hDC = gbl->screenDC;
    pws->G_drag_prompt = pws->G_mouse_touching = pws->G_mouse_pressing = pws->G_mouse_prompt = 0;
}

// The screen lives in the caller's own workspace, so the old window is given up and a waiting
// parent released before the new record, name and type go in. The same clean-up follows
// scrnexec(), and only then is the screen signed off.
void Opening::run_in_place()
{
    PutPWS(pws);
    close_database();
    give_up_window(pws);
    release_waiting_parent(pws);
    fresh_value_record(pws);
    pws->window_handle = pws->app_handle;
    pws->window_style = gbl->window_style;
    pws->screenMMD = handoff.record;
    pws->screenMMD->MMD_PWS = pws;
    cpn(handoff.name, pws->ScreenName, 80);
    pws->ScreenType = handoff.flags;
    pws->can_stretch = len(fdget(handoff.record, scr::stretch, 1)) != 0;
    if (!pws->can_stretch) pws->more_lines = 0;
    {
        InUse use(pws);
        load_screen_mods(pws->ScreenName);
        if (!starts_no_more(pws)) run_guarded(scrnexec);
        close_database();
        give_up_window(pws, next_screen(pws));
        release_waiting_parent(pws);
        reg_screen_tracker(1, pws->ScreenName);
    }
    pws->window_original_w = gbl->regular_width;
    pws->window_original_d = gbl->regular_depth;
    // The loop relies on prompts filling the table without gaps, as the first null ends it.
    // Exchanging each image with null keeps it from being released twice.
    for (u16 i = 1; i <= 512 && pws->pmtrec[i]; ++i)
        for (MMD*& image : pws->pmtrec[i]->saved_images)
            if (image) pshpop(17, std::exchange(image, nullptr), 0, 0, 0, 0);
}

// The other screen hands its answer back while this one waits.
void Opening::wait_for_end()
{
    auto mark = [this](u16 waits) {
        LockWord hand(pws->hand_lock);
        pws->in_wait = waits;
    };
    // Each wait in the loop below lasts at most 1000 ms, so the flag and a quit of 3 are looked at
    // again even if no event comes.
    mark(1);
    while (pws->waiting_for_screen_exit && gbl->quit != 3) krt_wait(pws->event_handle[0], 1000);
    mark(0);
    if (gbl->quit != 3) thread_results() = pws->waited_results;
}

// What comes by itself, while the user thinks or as his screen starts, takes no keys from the fields that he sees.
bool Opening::is_asked_for() const
{
    const u16 exit = pws->aux_inp.exit_code;
    return exit != EXIT_START && exit != EXIT_IDLE && pws->G_auto_mode < 10 && !has(pws->G_12control, GC12_BEHIND) &&
           !(handoff.flags & SCREEN_LOAD_ONLY);
}

bool Opening::run_pooled()
{
    const bool waits = flags & SCREEN_WAIT;
    handoff.parent = pws;
    handoff.keeps_run = flags & SCREEN_KEEP_RUN;
    handoff.words = thread_results();
    // Set before the hand-over, since the other screen may end before this thread begins to wait.
    pws->waiting_for_screen_exit = waits;
    // Created once for the workspace and reset by the wait itself, so a signal that comes early is
    // kept until then.
    if (!pws->event_handle[0]) pws->event_handle[0] = CreateEventA(nullptr, 0, 0, nullptr);
    if (is_asked_for()) krt_type_ahead(pws->app_handle ? pws : nullptr);
    // On success the record is no longer this thread's to free. On failure the waiting flag,
    // record and tracker entry are taken back, and false makes run() skip back_in_caller().
    if (!hand_to_pool(handoff)) {
        krt_no_screen_comes(pws);
        pws->waiting_for_screen_exit = 0;
        fremod(std::exchange(handoff.record, nullptr));
        reg_screen_tracker(1, handoff.name);
        if (gbl->quit != 3) message(MSGF_WARNING, "Maximum number of screens already open");
        return false;
    }
    // place_popup() set this for the new screen; left up, it would make force_paint_invalid()
    // empty the caller's own arrays.
    clear(pws->G_2control, GC2_REBUILD_PROMPTS);
    if (waits) wait_for_end();
    while (has(pws->G_7control, GC7_HOLD_SCREEN) && gbl->quit != 3) pause_ms(1);
    return true;
}

void Opening::close_overlay()
{
    const u16 kind = pws->screenMMD ? fixget<u16>(pws->screenMMD, scr::flags) : 0;
    if (!(kind & SCRREC_POPUP)) return;
    // The image of the present level is released before the level goes down by one. A level past
    // the array has no image, and level 0 stays 0.
    if (pws->G_submenu_level < std::size(pws->ovl_screens))
        if (MMD* image = std::exchange(pws->ovl_screens[pws->G_submenu_level], nullptr)) {
            pshpop(13, image, 0, 0, 0, 0);
            if (kind & SCRREC_POPUP_MENU) pws->G_pop_submenu = 2;
        }
    if (pws->G_submenu_level) --pws->G_submenu_level;
    clear(pws->G_1control, ~GC1_PAINTED);
}

void Opening::back_in_caller()
{
    pws->screen_font = pws->printer_font = pws->measure_scr_font = pws->measure_ptr_font = 0;
    reset_ctrlc();
    pws->G_lastkey = 0;
    pws->G_action = 0;
    // A workspace that is stopping needs no more than the resets above.
    if (has(pws->G_2control, GC2_STOP)) return;
    pws->G_prompt_pwd_ok = 0;
    // Cleared first, so the bit comes back only if prepare_caller() kept it, not because it was
    // set in the meantime.
    clear(pws->G_4control, GC4_SYSOP | GC4_TEXT_AT_TOP);
    if (take(pws->G_4control, GC4_SYSOP_KEPT)) set(pws->G_4control, GC4_SYSOP);
    if (pws->G_touch_bitmap) zap_bitmap();
    pws->G_drag_prompt = pws->G_mouse_touching = pws->G_mouse_pressing = pws->G_mouse_prompt = 0;
    pws->G_want_mouse_msg = 1;
    close_overlay();
    pws->G_kout[0] = 0;
}

static void start_program(ctext command)
{
    // WinExec() reports success with a number above 31.
    if (WinExec(command, 1) > 31) return;
    uchar text[240];
    empty(text);
    cpcat(239, text, "?Can't start ", command, nullptr);
    message(MSGF_WARNING, text);
}

void Opening::run()
{
    // take() uses the request up, so it holds for this start only.
    if (take(pws->G_9control, GC9_WAIT_CHILD)) flags |= SCREEN_WAIT;
    const PWS* parent = pws->parentPWS;
    // Under a parent that is only loading, this start inherits the bit but still runs. Asked for
    // by the caller alone, it ends further down with the record left in screenMMD.
    const bool starts_unpainted = parent && has(parent->G_11control, GC11_LOAD_ONLY);
    if (starts_unpainted) flags |= SCREEN_LOAD_ONLY;
    handoff.flags = flags;
    pws->G_source = database;
    // A name without one of the three ways to find a record is taken as a command line.
    if ((flags & SCREEN_PROGRAM) && !(flags & (SCREEN_BY_NAME | SCREEN_BY_NUMBER | SCREEN_BY_ADDRESS)))
        return start_program(name);
    if (!find_record()) return;
    take_menu();
    // follow_on() goes back to these, so they are saved before the new screen can move the cursor
    // or turn the page.
    pws->saved_prompt = pws->G_prompt;
    pws->saved_fldlin = pws->G_fldlin;
    pws->saved_sc_page = pws->G_sc_page;
    keep_first_actions();
    if ((flags & SCREEN_LOAD_ONLY) && !starts_unpainted) {
        pws->screenMMD = handoff.record;
        return;
    }
    register_screen();
    place_popup();
    ask_for_libraries();
    prepare_caller();
    krt_commit();  // the other screen reads what this one has written
    // take_menu() and place_popup() must both have run by now, as only a menu that is no popup is
    // the main one. Once a main menu is up, a further one starts like other screens.
    const bool is_main = (handoff.flags & (SCREEN_MENU | SCREEN_POPUP)) == SCREEN_MENU;
    if (is_main && !has(gbl->G_control, GBL_MENU_UP)) return run_menu();
    while (has(gbl->G_control, GBL_MENU_UP) && !has(gbl->G_control, GBL_MENU_BUILT) && gbl->quit != 3) Sleep(1);
    pws->change_size = 0;
    if (take(pws->G_7control, GC7_IN_PLACE))
        run_in_place();
    else if (!run_pooled())
        return;
    back_in_caller();
}

// After a screen that asks for it the one named in G_arg opens, as if the caller had asked for both.
static bool follow_on(PWS* pws)
{
    // The bit is used up, so each request opens one screen.
    if (!take(pws->G_1control, GC1_FOLLOW_ON)) return false;
    --pws->level;
    pws->G_prompt = pws->saved_prompt;
    pws->G_fldlin = pws->saved_fldlin;
    pws->G_sc_page = uchar(pws->saved_sc_page);
    pws->G_is_zel = pws->saved_is_zel;
    gbl->G_default_PC = pws->screenPC;
    return true;
}

namespace
{
// A link, an idle function or the window's menu opens a screen while something is being typed: the editor finds its
// text, cursor and selection as they were.
class KeptInput
{
public:
    explicit KeptInput(PWS* pws)
        : pws(pws),
          input(pws->aux_inp),
          prompt(pws->G_prompt),
          place(pws->G_fldlin),
          changed(pws->G_control & (GC_CHANGED | GC_STAY))
    {
        // These are raw copies of the editor's line fields, its output text and its work area.
        // inps must be set, which screen() checks before making this object.
        memcpy(line, line_block(), sizeof line);
        memcpy(text, pws->G_kout, sizeof text);
        memcpy(work_area, pws->inps->work_area, sizeof work_area);
    }
    ~KeptInput()
    {
        // A stopping workspace gets nothing back.
        if (has(pws->G_2control, GC2_STOP)) return;
        memcpy(line_block(), line, sizeof line);
        memcpy(pws->G_kout, text, sizeof text);
        memcpy(pws->inps->work_area, work_area, sizeof work_area);
        pws->aux_inp = input;
        pws->G_prompt = prompt;
        pws->G_fldlin = place;
        // Both bits are cleared first, so one raised by the other screen does not outlive it.
        clear(pws->G_control, GC_CHANGED | GC_STAY);
        set(pws->G_control, changed);
        loadpmtfuncs(pws->screenMMD);
    }
    KeptInput(const KeptInput&) = delete;
    KeptInput& operator=(const KeptInput&) = delete;

private:
    // The block runs from l_beg up to but not including G_raw_char, so the order of members in PWS
    // matters: a field moved out of that stretch is no longer kept.
    static constexpr size_t first = offsetof(PWS, l_beg), end = offsetof(PWS, G_raw_char);
    uchar* line_block() const { return reinterpret_cast<uchar*>(pws) + first; }

    PWS* const pws;
    uchar line[end - first], text[sizeof PWS::G_kout], work_area[sizeof keyentry_static::work_area];
    const INP input;
    const u16 prompt, place;
    const u32 changed;
};
}  // namespace

void screen(ushort flags, ushort database, u32 number, ctext name)
{
    PWS* pws = krt_pws();
    {
        InUse use(pws);
        std::optional<KeptInput> typed;
        if (pws->inps && pws->inps->editing) typed.emplace(pws);
        DrawingPause drawing(pws);
        if (!pws->screen_inited) ini_G_screen();
        gbl->f12_count = 0;
        if (!pws->G_dbapl) pws->G_dbapl = gbl->G_dbapl;
        // With a count of 48 one more may open; at 49 the sum reaches 50 and the start is refused.
        if (pws->screen_ctr + 1 >= most_screens)
            message(MSGF_WARNING, "Maximum number of screens already open");
        else {
            Opening(pws, flags, database, number, name).run();
            uchar next[1024];
            while (!has(pws->G_2control, GC2_STOP) && follow_on(pws)) {
                // Copied, because the next screen may write to G_arg while its own name is still
                // in use.
                cpn(pws->G_arg, next, 1023);
                Opening(pws, SCREEN_BY_NAME, 0, 0, next).run();
            }
        }
        if (!has(pws->G_2control, GC2_STOP)) {
            if (has(pws->G_control, GC_LIBRARY_AFTER)) set_thread_dbcur(gbl->G_kavlib);
            SetCursorKeyentry(LoadCursorA(0, IDC_ARROW));
        }
    }
    // The block above has ended by now, so kept input is restored and the use of the workspace
    // given up before the clean-up.
    CleanupPWS();
    PutPWS(pws);
}

// For report scripts: the screen takes over the report that is running, and the script goes on when it has ended.
void screen_zel(ushort flags, ushort database, u32 number, ctext name)
{
    PWS* pws = krt_pws();
    InUse use(pws);
    set(pws->G_8control, GC8_HAND_RUN_STATE);
    // Read now, because run() takes the bit away while the screen opens.
    const bool in_place = has(pws->G_7control, GC7_IN_PLACE);
    screen(u16(flags | SCREEN_KEEP_RUN | SCREEN_WAIT), database, number, name);
    PutPWS(pws);
    if (!in_place) return;
    if (!gbl->quit) {
        idle_lock();
        while (has(pws->G_8control, GC8_HOST_BUSY) && gbl->quit != 3) pause_ms(1);
    }
    close_database();
    close_window(pws, next_screen(pws));
    // Given back last, after the database and the window are closed.
    gbl->idle_lock = 0;
}
