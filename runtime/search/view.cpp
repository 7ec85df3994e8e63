// User fields as search keys, and the list of what matches.
#include "search.h"
#include "picklist.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/emp.h"
#include "rec/name.h"
#include "rec/screen.h"

namespace
{

ctext label_of(u16 prompt) { return fdget(krt_pws()->screenMMD, rec::screen::label, prompt); }

// "#0" to "#9" are user fields of the document, "=0" to "=9" those of the name.
int user_field(u16 prompt, MMD* record)
{
    const std::string label(label_of(prompt).line());
    if (label.size() != 2 || !std::isdigit(uchar(label[1])) || (label[0] != '#' && label[0] != '=')) return -1;
    if (record && (label[0] == '=') != (record->MMD_RCD->RCD_fl == rec::name::file)) return -1;
    return label[1] - '0';
}

u16 decimals_of(u16 prompt)
{
    const u64 word = action(prompt);
    for (u16 n = 1; n <= 5; ++n)
        if (word & u64(PA_DECIMALS_1) << (n - 1)) return n;
    return 0;
}

}  // namespace

i32 is_var_prompt(SRH* sr, u16 mode, u16 prompt, u16* kind, void*, u16 first, u32, MMD* record)
{
    take_offered(sr);
    const int digit = user_field(prompt, record);
    if (digit < 0) return 0;
    const u16 decimals = decimals_of(prompt);
    if (kind) *kind = decimals;
    if (mode == 1) {
        if (sr->keyid && !fdget(sr->keyid, 1, prompt)[0]) fdputf(sr->keyid, 1, prompt, fdget(nullptr, prompt, 1));
        return 1;
    }
    if (mode == 2) return decimals || action(prompt) & PA_NUMBER;
    if (!record || sr->fldno != prompt) return 1;
    uchar text[2000];
    cpc(fdget(record, first + digit, 0), text, 1999);
    sr->st_test = text;
    sr->mult = 1;
    const bool number = decimals || action(prompt) & PA_NUMBER;
    const i32 answer = mch(sr, number ? MCH_NUMBER : MCH_TEXT);
    return answer == 0 || answer == 2 ? 2 : 0;
}

namespace
{

using Iterator = MMD* (*)(u16 dbcur, u16 restart);

// The program that runs on this screen tells its matching records one by one.
Iterator iterator_of_program(const PWS* pws)
{
    const krt_library* library = krt_library_of_tile(u16(pws->G_tileno));
    for (u16 i = 0; library && i < library->count; ++i) {
        const std::string_view name = library->exports[i].name;
        if (name.size() > 4 && name.substr(name.size() - 4) == "_mmd")
            return reinterpret_cast<Iterator>(library->exports[i].fn);
    }
    return nullptr;
}

std::string keys_in_force(const SRH* sr)
{
    std::string text;
    for (u16 i = 1, last = 0; i < std::size(sr->keys) && sr->keys[i]; last = sr->keys[i++]) {
        if (sr->keys[i] == last) continue;
        text += (text.empty() ? "" : ", ") + std::string(label_of(sr->keys[i]).line()) + " " +
                std::string(ctext(fdget(sr->keyid, 1, sr->keys[i])).line());
    }
    return text;
}

// Customers, vendors and employees are shown by their name.
DMA record_to_show(u16 dbcur, DMA chosen)
{
    const Record record(rcred(dbcur, chosen));
    const u16 file = record ? record->MMD_RCD->RCD_fl : 0;
    return file == rec::ar::file || file == rec::ap::file || file == rec::emp::file ? rlget(record, 1, 1) : chosen;
}

}  // namespace

void vue(SRH* sr)
{
    PWS* pws = krt_pws();
    const u16 dbcur = pws->G_dbapl;
    take_offered(sr);
    const Iterator next = iterator_of_program(pws);
    PickList list(pws, {{"Number", COL_ID, 140}, {"Description", COL_TEXT, 340}});
    list.set_title(keys_in_force(sr).c_str());
    for (u16 restart = 1; next && !list.user_is_done(); restart = 0) {
        const Record record(next(dbcur, restart));
        if (!record) break;
        const DMA address = record->MMD_RCD->RCD_mlDMA, shown = record_to_show(dbcur, address);
        const Record name(shown == address ? nullptr : rcred(dbcur, shown));
        MMD* const source = name ? name.get() : record.get();
        list.add(address, {fdget(source, 1, 1), fdget(source, 2, 1)});
    }
    const DMA chosen = list.choice();
    if (!chosen) return;
    uchar screen_name[82];
    cpn(pws->ScreenName, screen_name, 81);
    pws->G_SuperEditDMA = record_to_show(dbcur, chosen);
    pws->G_SuperEditPrompt = pws->G_SuperEditLine = 0;
    gbl->G_rcusr = HAND_SHOW;
    pws->G_9control |= GC9_WAIT_CHILD;
    screen(SCREEN_BY_NAME, 1, 0, screen_name);
    pws->G_SuperEditDMA = 0;
    gbl->G_rcusr = 0;
}
