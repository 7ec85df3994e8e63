// The list of the records that satisfy the keys in force.
#include "accounting.h"
#include "exports.h"
#include "keys.h"
#include "layouts.h"
#include "picklist.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/emp.h"
#include "rec/lot.h"
#include "rec/screen.h"
#include "screen.h"

using namespace search;

namespace
{

using Iterator = MMD* (*)(u16 dbcur, u16 restart);

// The program that runs on this screen tells its matching records one by one.
Iterator iterator_of_program(const PWS* pws)
{
    const krt_library* library = krt_library_of_tile(u16(pws->G_tileno));
    for (u16 i = 0; library && i < library->count; ++i)
        if (std::string_view(library->exports[i].name).ends_with("_mmd"))
            return reinterpret_cast<Iterator>(library->exports[i].fn);
    return nullptr;
}

std::string keys_in_force(const PWS* pws, const SRH* sr)
{
    std::string text;
    u16 last = 0;
    for (u32 i = 1; i <= sr->tot_keys; ++i) {
        const u16 prompt = key_prompt(*sr, i);
        if (std::exchange(last, prompt) == prompt) continue;
        const std::string_view caption = ctext(fdget(pws->screenMMD, rec::screen::caption, prompt)).line(),
                               label = ctext(fdget(pws->screenMMD, rec::screen::label, prompt)).line();
        text += text.empty() ? "" : ", ";
        text += caption.empty() || caption == " " ? label : caption;
        text += " " + std::string(ctext(fdget(sr->keyid, typed_texts, prompt)).line());
    }
    return text;
}

// Customers, vendors and employees are shown by their name.
DMA record_to_show(MMD* record)
{
    static_assert(rec::ar::name == rec::ap::name && rec::ar::name == rec::emp::name);
    const u16 file = record->MMD_RCD->RCD_fl;
    const bool master = file == rec::ar::file || file == rec::ap::file || file == rec::emp::file;
    return master ? rlget(record, rec::ar::name, 1) : record->MMD_RCD->RCD_mlDMA;
}

std::pair<int, int> number_and_words(u16 dbcur, MMD* record)
{
    const DocumentSlots& at = document_slots(dbcur, record->MMD_RCD->RCD_fl);
    if (at.number) return {at.number, at.description};
    // Checks keep a pay-to block only when it is not the payee's own; their lines say what they were for.
    return {1, *fdget(record, 2, 1) ? 2 : 3};
}

}  // namespace

void vue(SRH* sr)
{
    if (!sr) return;
    PWS* pws = krt_pws();
    const u16 dbcur = get_thread_dbcur();
    settle(sr);
    const Iterator next = iterator_of_program(pws);
    PickList list(pws, {{"Number", COL_ID, 140}, {"Description", COL_TEXT, 340}});
    list.set_title(keys_in_force(pws, sr).c_str());
    for (u16 restart = 1; next && !list.user_is_done(); restart = 0) {
        const Record record(next(dbcur, restart));
        if (!record) break;
        const DMA shown = record_to_show(record);
        const Record name(shown == record->MMD_RCD->RCD_mlDMA ? nullptr : rcred(dbcur, shown));
        MMD* const source = name ? name.get() : record.get();
        const auto [number, words] = number_and_words(dbcur, source);
        const bool is_lot = source->MMD_RCD->RCD_fl == KRT_get_global()->lotfile[dbcur];  // A1 is one of each variety
        const Record variety(is_lot ? rcred(dbcur, rlget(source, rec::lot::variety, 1)) : nullptr);
        list.add(shown, {fdget(source, number, 1), variety ? fdget(variety, 1, 1) : fdget(source, words, 1)});
    }
    const DMA chosen = list.choice();
    if (!chosen) return;
    GBL* global = KRT_get_global();
    const bool is_name = Record(rcredf(dbcur, chosen, global->namefile[dbcur])) != nullptr;
    pws->G_SuperEditDMA = chosen;
    pws->G_SuperEditPrompt = pws->G_SuperEditLine = 0;
    global->G_rcusr = HAND_SHOW;
    pws->G_9control |= GC9_WAIT_CHILD;
    if (is_name)  // as the customer, vendor or employee that was looked for
        screen(SCREEN_BY_NAME, 1, 0, std::string(ctext(pws->ScreenName).line()).c_str());
    else  // some files are shared by several screens
        do_drilldown(("LINKID=" + std::to_string(chosen)).c_str());
    pws->G_SuperEditDMA = 0;
    global->G_rcusr = 0;
}
