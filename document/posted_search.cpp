// Finding documents by what their journal entries say.
#include "posted.h"

namespace document
{

i32 Posted::search_beside(const Filed& filed, const Mapped& row)
{
    KeyTest key(block.sr, dbcur);
    MMD* const document = filed.document;
    const int at = row.slot.at;
    switch (row.slot.find) {
        case Find::amounts:
            return KeyTest::any_of(fdlin(document, at), [&](u16 line) {
                return key.number(row.slot.sign * posted_amount(filed, at, line));
            });
        case Find::account:
            return mch_gl(dbcur, &block.sr, document, POSTED_ENTRIES, u16(at));
        default:
            return 1;
    }
}

std::optional<std::unordered_set<DMA>> Posted::about(DMA name) const
{
    if (kind.party) return {};           // the entry may be about another name, or there is none
    constexpr size_t very_many = 20000;  // then the walk over all is as quick
    std::unordered_set<DMA> found;
    for (Walk entries(dbcur, gbl->tjix3[dbcur], kind.entry_kind, name); const DMA entry : entries) {
        if (found.size() == very_many) return {};
        found.insert(rlget(Record(rcred(dbcur, entry)), rec::tj::document, 1));
    }
    return found;
}

}  // namespace document
