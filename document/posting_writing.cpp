// The journal entries of a document that is filed or ended, and what only posting documents refuse.
#include "posting.h"

namespace document
{

// Adds to what Kept does for a document the care for its journal entries, and the refusals that
// posting documents share. The first entry is held in block.tjMMD: read_beside just reads it,
// hold_beside and withdraw hold it for a change, and release frees it. Methods that also exist in
// Kept call that one first or last and add their own part. What differs between programs is
// reached through kind.
static std::string entry_name(const Posting& m) { return std::string("TJ of ") + m.kind.file_name; }

// ---- Its entries

void Posting::release()
{
    // The pointer is nulled as the record is freed, so that the block keeps none to freed memory.
    fremod(std::exchange(block.tjMMD, nullptr));
    Kept::release();
}

void Posting::read_beside()
{
    // The block takes over the record from its holder here, so release has to free it.
    block.tjMMD = entry_of(dbcur, block.record).release();
    block.lasttjDMA = rlget(block.record, POSTING_ENTRIES, 1);
}

// Answers false only if someone else holds the entry. One that is simply not there counts as
// success and leaves entry null, so callers must test it.
bool hold_entry(const Posting& m, u16 line, MMD*& entry)
{
    entry = rcredlf(m.dbcur, rlget(m.block.record, POSTING_ENTRIES, line), gbl->tjfile[m.dbcur]);
    if (entry || !krt_locked_by()[0]) return true;
    tell_locked(krt_locked_by());
    return false;
}

bool Posting::hold_beside()
{
    block.lasttjDMA = rlget(block.record, POSTING_ENTRIES, 1);
    return hold_entry(*this, 1, block.tjMMD);
}

bool Posting::withdraw()
{
    if (!block.tjMMD && !hold_entry(*this, 1, block.tjMMD)) return false;
    if (block.tjMMD) trnunpost(dbcur, block.tjMMD);
    while (rllin(block.record, POSTING_ENTRIES) > 1) {
        MMD* second;
        if (!hold_entry(*this, 2, second)) return false;
        trndel(dbcur, second);
        rldel(block.record, POSTING_ENTRIES, 2);
    }
    return true;
}

// What the document did to others is undone only while its entry stands in the books: never twice.
bool Posting::take_back(Fate fate)
{
    const bool in_books = block.tjMMD && !(fixget<u16>(block.tjMMD, rec::tj::flags) & rec::tj::f_void);
    // A document without an entry in the books has nothing to undo, which counts as success.
    return !in_books || kind.take_back(*this, fate);
}

// ---- Others that change with it

void Posting::touches(Touched& t) const
{
    if (kind.touched)
        for (const u16 prompt_number : kind.touched(*this)) t.prompt(prompt_number);
    for (const u16 relation : kind.line_relations) t.relation(block.record, relation);
}

// Paying an invoice marks its entry too.
void Posting::lock_further(const std::vector<Record>& held_records)
{
    std::vector<DMA> entries;
    for (const Record& record : held_records) {
        const u16 of = record ? record->MMD_RCD->RCD_fl : u16(0);
        // The test for zero comes first, since a null record gives 0 and must not match a file
        // number that is 0.
        if (of && (of == gbl->sifile[dbcur] || of == gbl->pifile[dbcur]))
            entries.push_back(rlget(record, POSTING_ENTRIES, 1));
    }
    krt_lock_ahead(dbcur, entries.data(), u32(entries.size()));
}

// ---- The document

const char* Posting::taken_by(ctext number) const
{
    // The document's own file goes first, so its word is the one reported if the number is taken
    // in both.
    if (const char* const own = Kept::taken_by(number)) return own;
    MMD* const shared = kind.shared_numbers ? kind.shared_numbers(*this) : nullptr;
    uchar key[64] = {};
    cpn(number, key, 20);
    return shared && ixexac(dbcur, shared, key) ? kind.shared_word : nullptr;
}

// Answers true once refuse has shown the reason. The program's own checks come last and can rely
// on a valid date and a document that isn't void.
bool Posting::refuses()
{
    if (!dttos(text_of(pmt.p_DT))) return refuse(*this, pmt.p_DT, "Date error");
    if (is_void()) return refuse(*this, pmt.p_NO, "Can't alter voided document");
    if (block.tjMMD && fixget<u16>(block.tjMMD, rec::tj::flags) & rec::tj::f_exported)
        return refuse(*this, pmt.p_NO, "Transaction has been exported. You can't alter this document");
    if (btflag(text_of(pmt.p_FL)) & STATUS_VOID) return refuse(*this, pmt.p_FL, "You must use F8 to void a document");
    return kind.refuses(*this);
}

void Posting::empty_lines()
{
    // Without this, a document written again with fewer lines would keep the last of its old ones.
    for (const int field : kind.line_fields) fddel(block.record, field, 0);
    for (const u16 relation : kind.line_relations) empty_relation(block.record, relation);
}

void Posting::log_refiled(MMD* old_document, MMD* old_entry) const
{
    Kept::log_refiled(old_document, old_entry);
    const Record entry = entry_of(dbcur, block.record);
    if (old_entry && entry) FileExceptionalEvent(old_entry, entry, entry_name(*this).c_str(), EVENT_FILED);
}

void Posting::log_ended(u16 event) const
{
    Kept::log_ended(event);
    // An ended entry has no new state to set beside the old one, hence the null.
    if (block.tjMMD) FileExceptionalEvent(block.tjMMD, nullptr, entry_name(*this).c_str(), event);
}

// ---- Steps that a program may leave out

void Posting::list_row(PickList& list, DMA address, const Filed& filed) { kind.list_row(*this, list, address, filed); }

void Posting::look_up(u16 prompt_number)
{
    // This and the steps below test for a missing function, so callers need not. list_row has no
    // such test: each program must supply it.
    if (kind.look_up) kind.look_up(prompt_number);
}

void Posting::keep_defaults()
{
    if (kind.keep_defaults) kind.keep_defaults(*this);
}

void Posting::after_filing()
{
    if (kind.after_filing) kind.after_filing(*this);
}

void Posting::resolve_key(u16 prompt_number)
{
    if (kind.resolve_key) kind.resolve_key(*this, prompt_number);
}

}  // namespace document
