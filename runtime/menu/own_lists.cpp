// Lists that the firm has made itself stand in the menu behind those that came with it.
#include "menu.h"
#include "named_records.h"
#include "rec/report.h"

namespace mainmenu
{
namespace
{

std::string line_of(MMD* record, i32 field, u16 line) { return std::string(ctext(fdget(record, field, line)).line()); }

// What somebody has filed with the designer names its source.
std::vector<Entry> own_lists()
{
    struct {
        uchar name[30];
        u16 kind;
        uchar rest[32];
    } key{};
    std::vector<Entry> found;
    const u16 db = gbl->G_dbacc;
    MMD* const index = gbl->db_ix1[db];
    // The first call has step 0 and a zeroed key; later ones go on with step 1 from the key that
    // the last call filled in, so the loop must not change it. No index or address 0 ends it.
    for (i32 step = 0; const DMA address = index ? ixstep(db, index, &key, step) : 0; step = 1) {
        if (key.kind != rec::dd::k_report) continue;
        const Record record(rcred(db, address));
        if (!record || line_of(record, rec::report::path, 1).empty()) continue;
        const std::string name = line_of(record, rec::report::name, 1), title = line_of(record, rec::report::title, 1);
        // The "run " in front marks a report for menu_task and for the search in add_own_lists.
        // Prompt 0 stands only until that function numbers the list.
        found.push_back({{title.empty() ? name : title, name}, "run  ) " + name, 0, false});
    }
    return found;
}

}  // namespace

void add_own_lists(std::vector<Entry>& entries)
{
    std::vector<Entry> own = own_lists();
    std::erase_if(own, [&](const Entry& list) {
        return std::any_of(entries.begin(), entries.end(), [&](const Entry& e) { return e.code == list.code; });
    });
    for (size_t i = 0; i < own.size(); ++i) {
        // Numbered after the duplicates are gone, so without gaps: the third list gets 0x8002.
        own[i].prompt = u16(first_list + i);
        own[i].shown = may_open(own[i]);
    }
    // Searched from the end, so base() is the place just behind the last report. If there is none,
    // it is the beginning, and the lists come first.
    const auto last = std::find_if(entries.rbegin(), entries.rend(),
                                   [](const Entry& entry) { return entry.opens.starts_with("run "); });
    entries.insert(last.base(), own.begin(), own.end());
}

}  // namespace mainmenu
