// The list of the keys in force and of the records that satisfy them.
#include "exports.h"
#include "keyentry.h"
#include "keys.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/emp.h"
#include "rec/screen.h"
#include "screen.h"

using namespace search;

namespace
{

using Iterator = MMD* (*)(u16 dbcur, u16 restart);

// The running program's walk through its records: the export whose name ends so.
Iterator program_iterator(const PWS* pws)
{
    const krt_library* library = krt_library_of_tile(u16(pws->G_tileno));
    for (u16 i = 0; library && i < library->count; ++i)
        if (std::string_view(library->exports[i].name).ends_with("_mmd"))
            return reinterpret_cast<Iterator>(library->exports[i].fn);
    return nullptr;
}

void cell(dirmap& list, u32 column, ctext text) { cpn(text, list.text[column], sizeof list.text[column] - 1); }

// Screens of customers, vendors and employees are opened for their name.
DMA to_show(u16 dbcur, DMA address)
{
    Record record(rcred(dbcur, address));
    if (!record) return 0;
    const u16 file = record->MMD_RCD->RCD_fl;
    const bool master = file == rec::ar::file || file == rec::ap::file || file == rec::emp::file;
    static_assert(rec::ar::name == rec::ap::name && rec::ar::name == rec::emp::name);
    return master ? rlget(record, rec::ar::name, 1) : address;
}

}  // namespace

void vue(SRH* sr)
{
    if (!sr) return;
    PWS* pws = krt_pws();
    const u16 dbcur = get_thread_dbcur();
    settle(sr);
    dirmap& list = pws->G_dirmap;
    std::memset(static_cast<void*>(&list), 0, sizeof list);
    list.flags = DIR_SET_UP;
    list.lines = 16;
    list.columns = 2;
    cpn("Search", list.title, sizeof list.title - 1);
    cpn("Key", list.heading[0], sizeof list.heading[0] - 1);
    cpn("Text", list.heading[1], sizeof list.heading[1] - 1);
    list.width[0] = 160;
    list.width[1] = 320;
    list.format[0] = COL_ID;
    list.format[1] = COL_TEXT;

    reset_ctrlc();
    u16 last = 0;
    for (u32 i = 1; i <= sr->tot_keys; ++i) {
        const u16 prompt = sr->keys[i];
        if (std::exchange(last, prompt) == prompt) continue;
        const uchar* caption = fdget(pws->screenMMD, rec::screen::caption, prompt);
        cell(list, 0, *caption && *caption != 255 ? caption : fdget(pws->screenMMD, rec::screen::label, prompt));
        cell(list, 1, sr->keyid ? fdget(sr->keyid, 2, prompt) : nullptr);
        list.dma = i;  // below all record addresses
        directory(&list);
    }
    if (const Iterator next = program_iterator(pws)) {
        for (u16 restart = 1; MMD* record = next(dbcur, restart); restart = 0) {
            cell(list, 0, fdget(record, 1, 1));
            cell(list, 1, fdget(record, 2, 1));
            list.dma = record->MMD_RCD->RCD_mlDMA;
            fremod(record);
            directory(&list);
            if (std::atomic_ref(list.state) & DIR_CHOSEN) break;
        }
    }
    list.dma = 0;
    std::atomic_ref(list.flags) |= DIR_COMPLETE;
    directory(&list);
    std::atomic_ref(list.state) |= DIR_FILLED;
    while (!(std::atomic_ref(list.state) & DIR_CLOSED)) pause_ms(10);
    const DMA chosen = list.dma;
    list.state = 0;
    if (chosen <= 50) return;
    pws->G_SuperEditPrompt = pws->G_prompt;
    pws->G_SuperEditLine = pws->G_fldlin;
    pws->G_SuperEditDMA = to_show(dbcur, chosen);
    KRT_get_global()->G_rcusr = HAND_SHOW;
    screen(SCREEN_BY_NAME, 1, 0, pws->ScreenName);
    KRT_get_global()->G_rcusr = 0;
}
