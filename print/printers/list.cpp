// The printer list: one for the process, made by the host, sorted and changed here.
#include "installed_printers.h"
#include "printers.h"

namespace
{

i32 list_lock = 0;
std::atomic<u32> list_age = 1;  // changes whenever lines move

struct Place {  // how a printer is found again after its line has moved
    std::string device, description;
};

Place place_of(u16 line)
{
    return {text_of(gbl->printer_list, listed::device, line), text_of(gbl->printer_list, listed::description, line)};
}

bool same(const std::string& a, const std::string& b) { return !cmpbn(a.c_str(), b.c_str()); }

// Keeps the current printer while the list is made anew.
class CurrentStays
{
public:
    CurrentStays() : there_(gbl->ptr_number)
    {
        if (there_) current_ = place_of(gbl->ptr_number);
    }
    // The current line becomes 0 if its printer is no longer listed. The age goes up in either
    // case, so each workspace looks for its own line again in keep_own_place().
    ~CurrentStays()
    {
        if (there_) gbl->ptr_number = find_listed(current_.device, current_.description);
        ++list_age;
    }

private:
    const bool there_;
    Place current_;
};

}  // namespace

ListLock::ListLock() { take(); }

void ListLock::take()
{
    // The holder's mark is odd, which is what the loop tests: thread 100 is 201. An odd answer
    // means the list is held; if it is this thread's own mark, take() returns with took_ still
    // false, so an inner lock gives nothing back.
    const i32 mine = i32(GetCurrentThreadId() * 2 + 1);
    for (i32 holder; (holder = pf_lock_try(&list_lock)) & 1; pause_ms(1))
        if (holder == mine) return;
    took_ = true;
}

void ListLock::release()
{
    // The exchange lets release() be called before the destructor without freeing the lock twice.
    if (std::exchange(took_, false)) pf_lock_free(&list_lock);
}

std::string text_of(MMD* record, int field, u16 line) { return std::string(ctext(fdget(record, field, line)).line()); }

u16 lines_of_list() { return gbl->printer_list ? u16(fdlin(gbl->printer_list, listed::name)) : u16(0); }

std::string without_session(std::string name)
{
    // srhsn counts from 1 and gives 0 for nothing found. In "Till in session 4" the suffix starts
    // at 5, so 4 characters remain.
    for (const char* suffix : {" (FROM ", " IN SESSION ", "/SESSION ", " (REDIRECTED "})
        if (const int at = srhsn(name.c_str(), suffix)) name.resize(size_t(at) - 1);
    return name;
}

// Only the first 39 characters of a description count, as a workspace has no more to compare with.
// Of several lines that match, the first is taken.
u16 find_listed(const std::string& device, const std::string& description)
{
    constexpr size_t kept = 39;  // characters of a description that a workspace holds
    for (u16 line = 1; line <= lines_of_list(); ++line) {
        const Place there = place_of(line);
        if (same(there.device, device) && there.description.substr(0, kept) == description.substr(0, kept)) return line;
    }
    return 0;
}

u16 find_listed_id(u32 id)
{
    // ID 0 is never looked for, since a line without an ID also reads as 0.
    for (u16 line = 1; id && line <= lines_of_list(); ++line)
        if (u32(sbtol(fdget(gbl->printer_list, listed::id, line))) == id) return line;
    return 0;
}

void sort_list()
{
    MMD* list = gbl->printer_list;
    const u16 count = lines_of_list();
    const CurrentStays stays;
    std::vector<u16> order(count);
    for (u16 i = 0; i < count; ++i) order[i] = u16(i + 1);
    // order holds old line numbers: Zebra, Alpha gives 2, 1. Lines with equal names keep their
    // order.
    std::stable_sort(order.begin(), order.end(), [&](u16 a, u16 b) {
        return cmpbn(text_of(list, listed::name, a).c_str(), text_of(list, listed::name, b).c_str()) < 0;
    });
    // The values are read from a copy, because the list is overwritten field by field.
    const Record before(rctmp());
    rccpy(list, before);
    for (int field = 1; field <= listed::last; ++field) {
        // The whole field is emptied first, so an empty value needs no writing and nothing of the
        // former line stays behind.
        fdput(list, field, 0, "");
        for (u16 i = 0; i < count; ++i)
            if (const std::string text = text_of(before, field, order[i]); !text.empty())
                fdput(list, field, u16(i + 1), text.c_str());
    }
    gbl->printers_sorted = 1;
}

void keep_own_place(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    if (p.list_age == list_age) return;
    if (p.own_line) p.own_line = find_listed(p.device_name, p.description);
    p.list_age = list_age;
}

void reload_list()
{
    const CurrentStays stays;
    // Cleared before the event is set. The other way round, the host's answer could be wiped out
    // and the wait would go on.
    gbl->printers_init = 0;
    gbl->restart_printers = 1;
    SetEvent(gbl->printers_init_handle);
    while (!gbl->printers_init && gbl->quit != 3) pause_ms(1);
}

void drop_kept_context(u16 line)
{
    const HDC kept = HDC(sbtol(fdget(gbl->printer_list, listed::context, line)));
    if (kept) DeleteDC(kept);
    // The handle is taken out of the line as well, so that it can't be deleted a second time.
    fdput(gbl->printer_list, listed::context, line, "");
}

void list_all_stations()
{
    const std::string usual = gbl->default_printerID ? "" : system_default_printer();
    const std::vector<std::string> there = system_printers();
    const Record profiles(rcone(0, rec::one::printers));
    MMD* list = gbl->printer_list;
    const CurrentStays stays;
    rcclr(list);
    u16 line = 1;
    for (; profiles && *fdget(profiles, rec::printers::device, line); ++line) {
        for (const auto& [to, from] : listed::copied) fdput(list, to, line, text_of(profiles, from, line).c_str());
        const std::string device = text_of(profiles, rec::printers::device, line);
        const bool found =
            std::any_of(there.begin(), there.end(), [&](const auto& name) { return same(name, device); });
        fdput(list, listed::state, line, found ? "1" : "0");
        fdput(list, listed::saved, line, "1");
        const u32 id = u32(sbtol(fdget(profiles, rec::printers::id, line)));
        // The station's own default ID decides if there is one, otherwise the name of the system's
        // default printer. In the second case several definitions of that device can be marked.
        const bool is_default = gbl->default_printerID ? gbl->default_printerID == id : same(device, usual);
        // The stored default bit is dropped, as the default is worked out for this station.
        u32 attributes = u32(sbtol(fdget(profiles, rec::printers::attributes, line))) & ~PTR_DEFAULT;
        if (is_default) attributes |= PTR_DEFAULT;
        fdput(list, listed::attributes, line, sltob(i32(attributes)));
    }
    gbl->printers_loaded = u16(line - 1);
    gbl->printers_sorted = 0;
}
