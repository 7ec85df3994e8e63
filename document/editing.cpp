// The first edit of a record, and its number.
#include "document.h"
#include "locked.h"
#include "rec/dd.h"

namespace document
{

bool is_edit(const PWS* pws)
{
    return pws->G_lastkey != KEY_RUN && pws->G_lastkey != KEY_PRINT && pws->G_lastkey != KEY_TO_FILE;
}

void tell_locked(ctext user) { message(MSGF_TIMED, locked_by(user, "Try editing later.").c_str()); }
void tell_not_filed(ctext user) { message(MSGF_TIMED, locked_by(user, "Nothing was filed.").c_str()); }

void tell_deleted() { message(MSGF_TIMED, "This record has been deleted by another user."); }
void tell_filed_meanwhile(u32 flags)
{
    message(flags | MSGF_LOG,
            "Somebody else has filed this record meanwhile. You see it as it stands now; type your change again.");
}

void tell_not_yours() { message(MSGF_TIMED, why_refused("You have insufficient privileges to edit this record.")); }

MMD* lock_for_change(u16 dbcur, DMA address, const Right& right)
{
    if (!holds(right, RIGHT_CHANGE)) {
        tell_not_yours();
        return nullptr;
    }
    uchar user[101] = {};
    MMD* record = nullptr;
    if (!TestLock(dbcur, address, 1, user, 100, &record)) return record;
    if (cmpb(user, "[deleted]") == 0)
        tell_deleted();
    else
        tell_locked(user);
    return nullptr;
}

Record copy_of(MMD* record)
{
    if (!record) return Record();
    Record copy(rctmp());
    rccpy(record, copy);
    copy->MMD_RCD->RCD_fl = record->MMD_RCD->RCD_fl;
    copy->MMD_RCD->RCD_mlDMA = record->MMD_RCD->RCD_mlDMA;
    return copy;
}

const Counter::Place* Counter::giving(u16 dbcur, uchar* number, int max) const
{
    number[0] = 0;
    for (const Place& place : places_)
        if (place.screen && GetModscreenCounter(dbcur, place.screen, place.label, place.subfield, number, max)[0])
            return &place;
    return nullptr;
}

DMA Counter::record(u16 dbcur) const
{
    uchar number[100], key[64] = {};
    const Place* const gives = giving(dbcur, number, 99);
    if (!gives) return 0;
    keytext(krt_screen_name(gives->screen), key, 30);
    const u16 kind = rec::dd::k_modification;
    std::memcpy(key + 30, &kind, sizeof kind);
    return ixexac(dbcur, gbl->db_ix1[dbcur], key);
}

uchar* next_number(u16 dbcur, const Counter& counter, uchar* buffer, int max)
{
    counter.giving(dbcur, buffer, max);
    return buffer;
}

bool follows_counter(ctext current, ctext filed, uchar* next)
{
    if (is_blank(current) || numval(filed) - numval(current) >= 100) return false;
    incdoc(cpn(filed, next, 99));
    return true;
}

void move_counter(u16 dbcur, const Counter& counter, ctext filed)
{
    uchar current[100], next[102];
    const Counter::Place* const gave = counter.giving(dbcur, current, 99);
    if (gave && follows_counter(current, filed, next))
        PutModscreenCounter(dbcur, gave->screen, gave->label, gave->subfield, next);
}

void raise_number(uchar* number, size_t known)
{
    number[known] = 0;
    incdoc(number);
    const std::string raised = reinterpret_cast<char*>(number);
    if (raised.size() <= known) return;
    const size_t last = raised.find_last_of("0123456789"), before = raised.find_last_not_of("0123456789", last),
                 gone = before == raised.npos ? 0 : before;
    cpn((raised.substr(0, gone) + raised.substr(gone + 1)).c_str(), number, int(known));
}

bool make_unique(u16 dbcur, MMD* index, DMA own, uchar* number)
{
    return raise_until_free(number, 20, [&](const uchar* wanted) {
        uchar key[64] = {};
        cpn(wanted, key, 20);
        const DMA other = ixexac(dbcur, index, key);
        return other && other != own;
    });
}

}  // namespace document
