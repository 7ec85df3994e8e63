// The printers this station may use: the saved definitions and the system's own, one line each in GBL printer_list.
// It is made in the background, since some print systems take seconds to answer.
#include "kavren.h"
#include "installed_printers.h"
#include "rec/one.h"
#include "rec/printerlist.h"
#include "rec/printers.h"

namespace host
{
namespace
{

namespace listed = rec::listed;

bool same(ctext a, ctext b) { return !cmpbn(a, b); }

// The first answer wins: the station's own setting, then the saved default whose user and station
// both match, then the line of the new list whose device is the system's default. 0 means that
// none was found.
u32 id_of_default(MMD* saved, MMD* list, const std::string& system)
{
    uchar text[40];
    // A setting that converts to 0 counts as not set, and the search goes on.
    if (const i32 own = sbtol(get_station_setting("DEFAULT PRINTER", text, 39))) return u32(own);
    for (u16 line = 1; saved && line <= fdlin(saved, rec::printers::default_key); ++line) {
        const bool ours = same(fdget(saved, rec::printers::default_key, line), gbl->G_userID) &&
                          same(fdget(saved, rec::printers::default_station, line), gbl->G_station_id);
        if (ours) return u32(sbtol(fdget(saved, rec::printers::default_id, line)));
    }
    for (u16 line = 1; line <= fdlin(list, listed::name); ++line)
        if (same(fdget(list, listed::device, line), system.c_str())) return u32(sbtol(fdget(list, listed::id, line)));
    return 0;
}

void load_printers()
{
    const Record saved(rcone(gbl->G_dbacc, rec::one::printers));
    std::string hidden = hidden_printers();
    // The bars make the whole name match: with "|Laser 2|" hidden, "|Laser|" is not found and
    // stays listed.
    const auto is_hidden = [&](ctext name) {
        return srhsn(hidden.c_str(), ("|" + std::string(name.line()) + "|").c_str()) != 0;
    };
    std::vector<std::string> system = system_printers();
    const auto is_left_out = [&](const std::string& name) { return is_hidden(name.c_str()); };
    // This also holds when the system reports no printers at all, so hidden saved definitions are
    // then listed too.
    if (std::all_of(system.begin(), system.end(), is_left_out)) hidden.clear();  // else none could be brought back
    MMD* list = rctmp();
    u16 count = 0;
    // The first line without a device ends the saved definitions.
    for (u16 from = 1; saved && *fdget(saved, rec::printers::device, from); ++from) {
        const ctext device = fdget(saved, rec::printers::device, from);
        const ctext station = fdget(saved, rec::printers::station, from);
        // A definition without a station is for every station.
        if ((!station.line().empty() && !same(station, gbl->G_station_id)) || is_hidden(device)) continue;
        // Counted only once a printer is accepted, so the new list has no empty lines.
        ++count;
        for (const auto& [to, slot] : listed::copied) fdput(list, to, count, fdget(saved, slot, from));
        const auto there = std::find_if(system.begin(), system.end(),
                                        [&](const std::string& name) { return same(name.c_str(), device); });
        fdput(list, listed::saved, count, "1");
        fdput(list, listed::state, count, there == system.end() ? "0" : "1");
        // Taken out here, or the loop below would list the same printer a second time.
        if (there != system.end()) system.erase(there);
    }
    for (const std::string& name : system) {
        if (is_hidden(name.c_str())) continue;
        ++count;
        for (const int field : {listed::description, listed::name, listed::device})
            fdput(list, field, count, name.c_str());
        fdput(list, listed::state, count, "1");
    }
    // Needs the finished list, since the system's default is looked up in it by device.
    gbl->default_printerID = id_of_default(saved, list, system_default_printer());
    // The new list is in place before the old one is freed, so printer_list is not left pointing
    // at a freed record.
    MMD* old = std::exchange(gbl->printer_list, list);
    gbl->printers_loaded = count;
    gbl->printers_sorted = 0;
    gbl->printers_init = 1;
    if (old) fremod(old);
}

}  // namespace

void list_printers(void*)
{
    PWS* pws = krt_pws();
    {
        LockWord lock(gbl->in_use_lock);
        ++pws->in_use;  // the list belongs to this workspace as long as the process lives
    }
    // One pass at the start, then another whenever the event is set, as fill_user does at each
    // sign-in because the default depends on the user.
    do {
        gbl->restart_printers = 0;
        load_printers();
        close_database();
        while (!krt_wait(gbl->printers_init_handle, -1) && gbl->quit != ending) {}
    } while (gbl->quit != ending);
}

}  // namespace host
