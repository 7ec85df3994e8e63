// Ending a document that stands in the books: void, unvoid, delete.
#include "posted.h"

namespace document
{

namespace
{

constexpr Ending endings[] = {{Fate::voided, "void", "Voiding...", RIGHT_VOID, EVENT_VOIDED},
                              {Fate::unvoided, "unvoid", "Un-Voiding...", RIGHT_VOID, EVENT_UNVOIDED},
                              {Fate::deleted, "delete", "Deleting...", RIGHT_DELETE_POSTED, EVENT_DELETED}};

// The day on which the books would change, whatever date was typed since. Entries of the general journal are only kept
// to a period that has a beginning.
bool period_allows_ending(const Posted& m, const char* verb)
{
    if (m.kind.entry_kind == TJ_JOURNAL && !GetPeriodDates(nullptr)) return true;
    const u16 day = m.block.entry ? fixget<u16>(m.block.entry, rec::tj::date) : dttos(text_of(m.pmt.p_DT));
    return period_allows(day, "Date", verb);
}

bool make_void(Posted& m)
{
    MMD* const document = m.block.record;
    const u16 entries = rllin(document, POSTED_ENTRIES);
    for (u16 line = 1; line <= entries; ++line) {
        MMD* held;
        if (!hold_entry(m, line, held)) return false;
        const Record entry(held);
        const DMA reversal = entry ? trnreverse(m.dbcur, entry) : 0;
        if (!reversal) return false;
        rlput(document, POSTED_ENTRIES, u16(entries + line), reversal);
    }
    m.kind.status.put(document, m.status() | STATUS_VOID);
    return rcwrt(m.dbcur, document) != 0;
}

// Files the document again as it stands on the screen.
bool make_unvoid(Posted& m)
{
    show(m);  // changes that were typed but never filed don't count
    if (!m.block.locked) return false;
    m.comes_back();
    ScreenToBaseCurrency();
    const bool written = m.withdraw() && write_record(m, m.status() & ~u32(STATUS_VOID));
    FromBaseCurrency();
    return written;
}

bool remove(Posted& m)
{
    fremod(std::exchange(m.block.entry, nullptr));
    for (u16 line = 1; line <= rllin(m.block.record, POSTED_ENTRIES); ++line) {
        MMD* entry;
        if (!hold_entry(m, line, entry)) return false;
        trndel(m.dbcur, entry);
    }
    rcdel(m.dbcur, std::exchange(m.block.record, nullptr));
    return true;
}

}  // namespace

const Ending* Posted::choose_ending()
{
    const uchar answer = is_void() ? qud() : qvd();
    const auto ending =
        std::find_if(std::begin(endings), std::end(endings), [&](const Ending& e) { return uchar(e.fate) == answer; });
    if (ending == std::end(endings) || !may(kind.right, ending->right) || objects(ending->fate)) return nullptr;
    return period_allows_ending(*this, ending->verb) ? ending : nullptr;
}

bool Posted::carry_out(const Ending& ending)
{
    switch (ending.fate) {
        case Fate::voided:
            return make_void(*this);
        case Fate::unvoided:
            return make_unvoid(*this);
        default:
            return remove(*this);
    }
}

}  // namespace document
