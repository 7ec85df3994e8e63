// Buffers, databases by name, the list of running screens, the file picker.
#include "corelink.h"

// Passes buffer requests on to the runtime, opens or looks up databases, keeps the list of running
// screens, and asks for file names. The list is shared, so reg_screen_tracker and
// krt_running_screen both work on it under screens_lock.
MMD* getmod(u32 bytes) { return krt_new_buffer(bytes); }
void fremod(MMD* handle) { krt_release(handle); }

// The table of handles as text, for whoever looks for a buffer that is never released.
void track_MMDs()
{
    // Writes only when the switch is exactly 2, the table exists and a path is set.
    if (gbl->track_mmds_on != 2 || !gbl->G_MMD_base || !gbl->track_mmds_path[0]) return;
    const HANDLE file = CreateFileA(gbl->track_mmds_path, FILE_WRITE, 0, nullptr, FILE_EMPTY, 0, 0);
    if (file == INVALID_HANDLE) return;
    for (u32 i = 1; i < 10000; ++i) {
        const MMD& handle = gbl->G_MMD_base[i];
        if (!handle.MMD_buf) continue;
        char line[200];
        const int length = std::snprintf(line, sizeof line, "%u flags %x database %u screen %s\n", i, handle.MMD_flag,
                                         handle.MMD_dbID, handle.MMD_PWS ? "open" : "none");
        u32 put;
        WriteFile(file, line, u32(length), &put, nullptr);
    }
    CloseHandle(file);
}

void check_MMD_chain() {}
void dump_old_MMDs() {}
void dump_MMDs_from_this_db(u16) {}
u16 test_MMD_leaks() { return 0; }
u16 test_heap_leaks() { return 0; }
u16 test_PWS() { return 0; }
u16 test_cookies() { return 0; }
u16 test_connection() { return 0; }
void bpt(u16) {}

u16 otherlib(ctext name, u16 number, u16)
{
    if (!name.line().empty()) {
        u16 opened = 0;
        return dbopn(name, &opened) ? opened : 0;
    }
    u16 best = 0;
    for (const u16 open : gbl->db_number)
        if (open >= number && open && (!best || open < best)) best = open;
    return best;
}

static i32 screens_lock;
static const uchar* running_screens[500];  // names stand at the start of their workspaces

void reg_screen_tracker(u16 flag, ctext name)
{
    const uchar* text = name;
    LockWord lock(screens_lock);
    // One search serves both ways: a flag looks for this very address to clear it, no flag looks
    // for an empty place. Names are compared by address, so two screens of the same name stay
    // apart; if the list is full, the screen is not entered.
    const auto place = std::find(std::begin(running_screens), std::end(running_screens), flag ? text : nullptr);
    if (place != std::end(running_screens)) *place = flag ? nullptr : text;
}

u16 krt_running_screen(u16 n, uchar* name, u32 size)
{
    LockWord lock(screens_lock);
    for (const uchar* text : running_screens) {
        // n counts from 1 over the filled places only, so numbers shift when a screen ends.
        if (!text || n-- > 1) continue;
        cpn(text, name, int(size));
        return 1;
    }
    return 0;
}

ctext browse_filename(uchar* result, u32 size, ctext start, u16 kind, ctext filter)
{
    constexpr u16 anywhere = 2, save = 6;
    PWS* pws = krt_pws();
    std::vector<uchar> path(size + 1);
    if (pws->G_auto_mode)  // a macro types the name where a person would pick the file
        query(MSGF_TYPED, "File name", 0, 0, path.data(), size, "");
    else if (!pf_pick_file(pws->app_handle, kind == anywhere ? ctext("") : start, filter, kind == save, path.data(),
                           size + 1))
        path[0] = 0;
    // A cancelled choice arrives here as an empty name.
    cpn(path.data(), result, int(size));
    return result;
}
