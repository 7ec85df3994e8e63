// What the process knows before the first screen starts, and what a sign-in adds.
#include "kavren.h"
#include "named_records.h"
#include "rec/company.h"
#include "rec/one.h"
#include <ctime>

namespace host
{
namespace
{

// 0xRRGGBB; all different, since a colour's name is that of the first equal slot.
constexpr u32 named_colours[32] = {0x000000, 0x404040, 0x808080, 0xC0C0C0, 0xFFFFFF, 0x000080, 0x0000FF, 0x4080FF,
                                   0x600080, 0x8040C0, 0x008000, 0x00C040, 0x800000, 0xC00000, 0xFF0000, 0xA01040,
                                   0x804020, 0xFF8000, 0xFFFF00, 0xFFFFA0, 0x9ACD32, 0x008080, 0x00FFFF, 0x800080,
                                   0xFF00FF, 0xD0E8FF, 0xFFD700, 0xB8860B, 0xB87333, 0x7A4A20, 0xE8E8E8, 0xF4F4F4};

// "C:\APPS\LIBRARY.APL" gives "C:" and "\APPS\".
void split_path(std::string_view path, uchar* drive, uchar* folder)
{
    const size_t inside = path.size() > 1 && path[1] == ':' ? 2 : 0;
    cpn(std::string(path.substr(0, inside)).c_str(), drive, 7);
    const size_t last = path.find_last_of("\\/");
    if (folder && last != path.npos) cpn(std::string(path.substr(inside, last + 1 - inside)).c_str(), folder, 259);
}

void note_places()
{
    if (!gbl->G_pathnamesMMD) return;
    if (gbl->G_kavlib)
        split_path(ctext(fdget(gbl->G_pathnamesMMD, 1, gbl->G_kavlib)).line(), gbl->G_homedrive, gbl->G_kavpath);
    if (gbl->G_dbacc) split_path(ctext(fdget(gbl->G_pathnamesMMD, 1, gbl->G_dbacc)).line(), gbl->G_datadrive, nullptr);
}

// Nothing is open yet that could show a message, so a box in the bare frame tells why the start ends here.
bool cannot_start(const std::string& why)
{
    std::fprintf(stderr, "kavren: %s\n", why.c_str());
    const pf_window frame{0, {}, 0, "Quenvale", nullptr};
    MessageBoxA(pf_window_create(&frame), why.c_str(), "Quenvale", MB_OK);
    return false;
}

}  // namespace

// Tools and tests link the host without starting it; workspaces can be made in them all the same.
__attribute__((constructor)) static void prepare_process()
{
    GBL* global = KRT_get_global();
    global->threadID[0] = u32(-1);
    global->ExecuteIniFunc = 1;
    global->heap_handle = HeapCreate(HEAP_GENERATE_EXCEPTIONS, 5000, 0);
    global->tls_trace_handle = TlsAlloc();
}

void fill_globals()
{
    gbl->base_threadID = gbl->msg_loop_thread = GetCurrentThreadId();
    gbl->regular_width = 960;
    gbl->regular_depth = 600;
    gbl->window_style = WS_ANY_FRAME | 0x10000000;
    gbl->win_vers_major = 6;
    gbl->win_vers_minor = 1;
    cpn("ARIAL", gbl->G_system_font, 31);
    cpn("ARIAL", gbl->G_system_mask_font, 31);
    gbl->G_font_size = gbl->G_mask_font_size = 16;
    gbl->G_standard_col = 8;
    gbl->G_standard_row = 16;
    for (size_t n = 0; n < std::size(named_colours); ++n) {
        const u32 rgb = named_colours[n];
        gbl->G_colors[n] = rgb >> 16 | (rgb & 0xFF00) | (rgb & 0xFF) << 16;
    }
    gbl->arrow_cursor = gbl->current_cursor = LoadCursorA(0, IDC_ARROW);
    gbl->ibeam_cursor = LoadCursorA(0, IDC_IBEAM);
    pf_computer_name(gbl->computer_name, sizeof gbl->computer_name);
    get_station_setting("STATION ID", gbl->G_station_id, sizeof gbl->G_station_id - 1);
    gbl->printers_init_handle = CreateEventA(nullptr, 0, 0, nullptr);
    keep_time();
}

static std::string open_all()  // what went wrong
{
    char number[40], path[1000];
    for (u32 line = 0; pf_setting_line("databases", line, number, sizeof number, path, sizeof path); ++line) {
        const i32 wanted = std::atoi(number);
        if (wanted < 1 || wanted >= db_slots)
            return "The settings file gives a database the number " + std::string(number) + ".";
        if (!krt_open_database(path, u16(wanted))) return std::string(krt_open_failure().line());
    }
    const u16 library = gbl->G_kavlib;
    if (!library) return "The settings file names no library database (25).";
    // Without its sign-in the session would end before anybody could read why.
    if (Record(rcred(library, record_named(library, rec::dd::k_screen, "LOGIN")))) return "";
    return "The library " + std::string(ctext(fdget(gbl->G_pathnamesMMD, 1, library)).line()) +
           " is damaged: its sign-in cannot be read. Call whoever looks after your backups.";
}

bool open_databases()
{
    std::string why;
    show_waiting([&] { why = open_all(); });
    if (!why.empty()) return cannot_start(why);
    note_places();
    return true;
}

void fill_user(ctext user)
{
    cpn(user, gbl->G_userID, sizeof gbl->G_userID - 1);
    ucl(gbl->G_userID);
    gbl->printers_init = 0;  // everybody has a default printer of his own
    SetEvent(gbl->printers_init_handle);
    get_pref(nullptr, -1, "PDF FOLDER", gbl->PDFFolder, 259);
    get_pref(nullptr, -1, "PHOTO FOLDER", gbl->photo_folder, 259);
    get_station_setting("ACROBAT PATH", gbl->acrobat, 259);

    // The installation's switches, written as flag letters. Unless it says otherwise a typed 5000 is 5,000.00, and
    // serial numbers, lots, locations and kits are in use.
    uchar letters[100];
    const auto switches = [&](const char* key, u32 preset) {
        return *get_pref(nullptr, -1, key, letters) ? btflag(letters) : preset;
    };
    gbl->G_environment = switches("ENVIRONMENT", ENV_DECIMAL_FILL | ENV_ASKED_KIND_FIRST);
    gbl->G_modules[0] = switches("MODULES", MOD0_AUX_AND_KITS);
    gbl->G_modules[1] = btflag(get_pref(nullptr, -1, "MODULES 2", letters));
}

void keep_time()
{
    const i64 now = _time64(nullptr);
    const i64 before = gbl->time_seconds.exchange(now);
    if (before / 60 == now / 60) return;
    const time_t seconds = now;
    tm local;
    localtime_r(&seconds, &local);
    const i64 days = (now + local.tm_gmtoff) / 86400;
    gbl->G_sys_date = u16(days + 25568);  // day 1 is January 1, 1900
}

}  // namespace host
