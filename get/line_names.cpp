// Says in the head of a screen what the current line is about: its item and its account by name, where the line itself
// has only their numbers.
#include "lookup.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"

namespace
{

// What a line names: the first item, account and name on it, as an account has its profit centres behind it.
struct Named {
    std::string item, account, name;

    std::string text() const
    {
        std::string all;
        for (const std::string& one : {item, account, name})
            if (!one.empty()) all += (all.empty() ? "" : "  \xFA  ") + one;
        return all;
    }
    void add(u16 dbcur, DMA address)
    {
        const Record record(rcred(dbcur, address));
        const auto take = [&](std::string& into, u32 file, u16 field) {
            if (record && record->MMD_RCD->RCD_fl == file && into.empty()) into = ctext(fdget(record, field, 1)).line();
        };
        take(item, gbl->invfile[dbcur], rec::inv::description);
        take(account, gbl->glfile[dbcur], rec::gl::description);
        take(name, gbl->namefile[dbcur], rec::name::full_name);
    }
};

std::string names_at(const PWS* pws, u16 prompt_number, u16 line)
{
    const prompt_c* const current = pws->pmtrec[prompt_number];
    const u16 dbcur = get_thread_dbcur();
    Named found;
    if (!current->group) {
        found.add(dbcur, rlget(nullptr, prompt_number, line));
        return found.text();
    }
    for (u16 n = current->group; n <= pws->maxprompt; ++n) {
        const prompt_c* const member = pws->pmtrec[n];
        if (!member || (n != current->group && member->group != current->group)) break;
        found.add(dbcur, rlget(nullptr, n, line));
    }
    return found.text();
}

}  // namespace

static u16 place_of_names(PWS* pws)
{
    const WithBits quiet(pws->G_5control, GC5_QUIET_LABELS);
    const u16 found = pmtlbl("@L");
    return found > 1 ? found : u16(0);
}

bool heading_names_lines(PWS* pws) { return place_of_names(pws); }

void show_line_names(void)
{
    PWS* pws = krt_pws();
    const u16 place = place_of_names(pws);
    if (!place || !pws->G_prompt || pws->G_prompt > pws->maxprompt || !pws->pmtrec[pws->G_prompt]) return;
    const std::string text = names_at(pws, pws->G_prompt, pws->G_fldlin);
    const bool says_done = pws->G_prompt == sbtos(fdget(nullptr, place, 2));  // what was filed last
    if (says_done || !cmpb(fdget(nullptr, place, 1), text.c_str())) return;
    fdput(nullptr, place, 0, text.c_str());
    prompt(PF_VALUE, place);
}
