// Locks, entries and the commit of a document that is filed or ended.
#include <set>
#include "posting_writing.h"

namespace document
{

std::string entry_name(const Posting& m) { return std::string("TJ of ") + m.kind.file_name; }

// ---- Others that change with it

static void take_links(MMD* record, u16 relation, std::set<DMA>& links)
{
    for (u16 line = 1; line <= rllin(record, relation); ++line)
        if (const DMA link = rlget(record, relation, line)) links.insert(link);
}

Touched::Touched(const Posting& m)
{
    std::set<DMA> links;
    if (m.kind.touched)
        for (const u16 prompt_number : m.kind.touched(m)) take_links(nullptr, prompt_number, links);
    for (const u16 relation : m.kind.line_relations)
        if (m.block.documentMMD) take_links(m.block.documentMMD, relation, links);
    const std::vector<DMA> in_order(links.begin(), links.end());
    krt_lock_ahead(m.dbcur, in_order.data(), u32(in_order.size()));
    for (const DMA link : in_order) {
        held_.emplace_back(rcredl(m.dbcur, link));
        if (held_.back() || !krt_locked_by()[0]) continue;
        locked_by_ = reinterpret_cast<const char*>(krt_locked_by());
        return;
    }
    lock_entries(m.dbcur);
}

// Paying an invoice marks its entry too.
void Touched::lock_entries(u16 dbcur) const
{
    std::vector<DMA> entries;
    for (const Record& record : held_) {
        const u16 file = record ? record->MMD_RCD->RCD_fl : u16(0);
        if (file && (file == gbl->sifile[dbcur] || file == gbl->pifile[dbcur]))
            entries.push_back(rlget(record, POSTING_ENTRIES, 1));
    }
    krt_lock_ahead(dbcur, entries.data(), u32(entries.size()));
}

bool Touched::all_held() const
{
    if (locked_by_.empty()) return true;
    tell_not_filed(locked_by_.c_str());
    return false;
}

Record Posting::take_held(DMA address)
{
    if (held)
        for (Record& record : *held)
            if (record && record->MMD_RCD->RCD_mlDMA == address) return std::move(record);
    return {};
}

// ---- Its entries

bool hold_entry(const Posting& m, u16 line, MMD*& entry)
{
    entry = rcredlf(m.dbcur, rlget(m.block.documentMMD, POSTING_ENTRIES, line), gbl->tjfile[m.dbcur]);
    if (entry || !krt_locked_by()[0]) return true;
    tell_locked(krt_locked_by());
    return false;
}

bool unpost(Posting& m)
{
    posting_static& block = m.block;
    if (!block.tjMMD && !hold_entry(m, 1, block.tjMMD)) return false;
    if (block.tjMMD) trnunpost(m.dbcur, block.tjMMD);
    while (rllin(block.documentMMD, POSTING_ENTRIES) > 1) {
        MMD* second;
        if (!hold_entry(m, 2, second)) return false;
        trndel(m.dbcur, second);
        rldel(block.documentMMD, POSTING_ENTRIES, 2);
    }
    return true;
}

static bool in_books(const Posting& m)
{
    return m.block.tjMMD && !(fixget<u16>(m.block.tjMMD, rec::tj::flags) & rec::tj::f_void);
}

bool take_back(Posting& m, Fate fate) { return !in_books(m) || m.kind.take_back(m, fate); }

// ---- The document

static void empty_lines(const Posting& m)
{
    for (const int field : m.kind.line_fields) fddel(m.block.documentMMD, field, 0);
    for (const u16 relation : m.kind.line_relations)
        while (rllin(m.block.documentMMD, relation)) rldel(m.block.documentMMD, relation, 1);
}

bool write_document(Posting& m, u16 flags)
{
    posting_static& block = m.block;
    MMD* const document = block.documentMMD;
    empty_lines(m);
    store_fields(document, block.plist, block.flist, block.NumPrompts);
    fixput<u16>(document, POSTING_STATUS, flags);
    block.documentDMA = rcwrt(m.dbcur, document);
    return block.documentDMA && m.kind.write_own(m) && rcwrt(m.dbcur, document);
}

// What could not be written stays on the screen. Whoever refuses earlier says why.
bool commits()
{
    if (krt_commit()) return true;
    message(MSGF_SERIOUS | MSGF_TIMED | MSGF_LOG, "The document could not be written. Nothing was filed.");
    return false;
}

void give_up(Posting& m, bool existing)
{
    krt_rollback();
    m.release_records();
    if (existing) {
        m.block.documentMMD = lock_for_change(m.dbcur, m.block.documentDMA, m.kind.right);
        m.block.locked = m.block.documentMMD != nullptr;
        if (m.block.locked)
            m.block.tjMMD = rcredlf(m.dbcur, rlget(m.block.documentMMD, POSTING_ENTRIES, 1), gbl->tjfile[m.dbcur]);
    } else {
        m.block.documentDMA = 0;
    }
}

}  // namespace document
