// Ending a document that stands in the books: void, unvoid, delete.
#include "posted.h"
#include "rec/gj.h"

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

// The entry on each line with its reversal, where there is one. The first one always stays: unvoiding posts it again.
// Where a void document is only looked at, all of them still say whom it owed what.
bool take_out_of_books(Posted& m, MMD* list)
{
    std::vector<DMA> entries, reversals;
    for (u16 line = 1; line <= rllin(list, POSTED_ENTRIES); ++line) {
        Record entry;
        const DMA address = rlget(list, POSTED_ENTRIES, line);
        if (!hold_other(m.dbcur, address, entry) || !entry) return false;
        if (m.reverses(line)) {
            const DMA reversal = trnreverse(m.dbcur, entry);
            if (!reversal) return false;
            entries.push_back(address);
            (m.reverses_in_pairs() ? entries : reversals).push_back(reversal);
        } else if (line == 1 || !m.has_unvoid()) {
            trnunpost(m.dbcur, entry);
            entries.push_back(address);
        } else {
            trndel(m.dbcur, entry.release());
        }
    }
    entries.insert(entries.end(), reversals.begin(), reversals.end());
    empty_relation(list, POSTED_ENTRIES);
    for (const DMA entry : entries) rlput(list, POSTED_ENTRIES, u16(rllin(list, POSTED_ENTRIES) + 1), entry);
    return true;
}

bool make_void(Posted& m)
{
    const Entries entries(m);
    if (entries.count() && !take_out_of_books(m, entries.list())) return false;
    if (entries.stand_elsewhere()) {
        const u16 status = fixget<u16>(entries.list(), rec::gj::status);
        fixput<u16>(entries.list(), rec::gj::status, status | STATUS_VOID);
    }
    m.kind.status.put(m.block.record, m.status() | STATUS_VOID);
    return entries.write() && rcwrt(m.dbcur, m.block.record);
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
    if (!delete_entries(m)) return false;
    rcdel(m.dbcur, std::exchange(m.block.record, nullptr));
    return true;
}

}  // namespace

const Ending* Posted::choose_ending()
{
    const uchar answer = !is_void() ? qvd() : has_unvoid() ? qud() : qd();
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
