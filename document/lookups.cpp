// Names and accounts typed on a prompt, with what the lookups leave to the program.
#include "document.h"
#include "rec/name.h"
#include "warned.h"

namespace document
{

bool leads_elsewhere(const PWS* pws) { return pws->G_action == EXIT_KEY && key_leads_elsewhere(pws->G_lastkey); }

// Who only goes back over a field has nothing looked up. What he has typed there would stand beside the old record.
bool goes_back(const PWS* pws)
{
    return (pws->G_action == EXIT_UP || pws->G_action == EXIT_BACK) && !(pws->G_control & GC_CHANGED);
}

bool enters_nothing(const PWS* pws) { return leads_elsewhere(pws) || pws->G_action == EXIT_ESC || goes_back(pws); }

// Functions of a line that is being deleted run while it still stands: its text is no entry any more.
static void drop_deleted(PWS* pws)
{
    if (pws->G_action == EXIT_DELETE_LINE) pws->G_kout[0] = 0;
}

Entry enter_linked(PWS* pws, const std::function<DMA()>& look_up, DMA& found)
{
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    const bool looks = only_looks(pws);
    take_star(pws);
    drop_deleted(pws);
    const DMA before = rlget(nullptr, prompt_number, line);
    rlput(nullptr, prompt_number, line, 0);  // a record that is added now comes back only to a free line
    {
        const WithBits may_add(pws->G_1control, GC1_NO_ADD_QUESTION, false);
        found = look_up();
    }
    if ((looks || gbl->G_rckav & RES_NOT_ADDED) && !found && before) {
        const Record record(rcred(pws->G_dbapl, before));
        set_link(prompt_number, line, record ? ctext(fdget(record, known_by, 1)) : "", before);
        if (!looks) hold_refused_entry(pws);
        return Entry::only_looked;
    }
    rlput(nullptr, prompt_number, line, found);
    if (!found) set_line(prompt_number, line, "");
    hold_refused_entry(pws);
    if (gbl->G_rckav & RES_REFUSED) return Entry::refused;
    return found ? Entry::chosen : Entry::none;
}

// Who sells or watches over fields is most often one of our own people, and who grows flowers or seed a vendor. Anybody
// may be typed there, but the list begins with them.
static u16 likely_role(const PWS* pws)
{
    constexpr struct {
        const char *label, *screen;
        u16 role;
    } known[] = {{"SM", "", rec::name::employee}, {"FM", "", rec::name::employee},
                 {"MA", "", rec::name::vendor},   {"SF", "", rec::name::vendor},
                 {"S2", "", rec::name::vendor},   {"NA", "RECEIVER", rec::name::vendor}};
    const WithBits quiet(krt_pws()->G_5control, GC5_QUIET_LABELS);
    for (const auto& [label, screen, role] : known)
        if (pmtlbl(label) == pws->G_prompt && (!*screen || !cmpbn(pws->ScreenName, screen))) return role;
    return 0;
}

Entry enter_name(PWS* pws, u32 flags, u16 kind, DMA& name)
{
    static_assert(rec::name::id == known_by);
    if (!kind && (kind = likely_role(pws))) flags |= LK_LISTED_FIRST;
    const Entry entry = enter_linked(
        pws, [&] { return getnam(flags, kind); }, name);
    if (name && flags & LK_NO_BOX) show_name_notes(name, kind);  // his address stands on the screen, they don't
    return entry;
}

DMA RefusedItem::stood_on(const PWS* pws, DMA linked) const
{
    const bool stands_refused = !linked && pws->G_fldlin == line && !is_blank(pws->G_old_kout);
    return stands_refused ? item : linked;
}

void RefusedItem::note(const PWS* pws, Entry entry, DMA stood)
{
    line = entry == Entry::refused ? pws->G_fldlin : u16(0);
    item = stood;
}

Entry enter_account(PWS* pws, u32 flags, GL& account)
{
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    const bool looks = only_looks(pws);
    drop_deleted(pws);
    const GL before = account_at(prompt_number, line);
    DMA found;
    {
        const WithBits may_add(pws->G_1control, GC1_NO_ADD_QUESTION, false);
        found = getgl(flags, &account);
    }
    if (looks && !account.gl && !account.pc1) {
        account = account_at(prompt_number, line);
        set_line(prompt_number, line, account_text(account).c_str());
        return Entry::only_looked;
    }
    hold_refused_entry(pws);
    // Not postable, say; the user was told. Without a centre or job that nobody knows, the rest counts as it stands.
    const bool against_rules = account.gl && !found;
    if (gbl->G_rckav & RES_REFUSED || against_rules) return Entry::refused;
    if (account.gl || account.pc1) return Entry::chosen;
    if (!account.job || !before.gl) return Entry::none;
    const DMA job = account.job;  // "+J100" gives the line to a job, on the account that it has
    account = before;
    account.job = job;
    set_line(prompt_number, line, account_text(account).c_str());
    return Entry::chosen;
}

}  // namespace document
