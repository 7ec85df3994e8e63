// The journal entries of a document that is filed or ended, and what only posting documents refuse.
#include "posted.h"

namespace document
{

static std::string entry_name(const Posted& m) { return std::string("TJ of ") + m.kind.file_name; }

// ---- Its entries

void Posted::release()
{
    fremod(std::exchange(block.entry, nullptr));
    Kept::release();
}

DMA Posted::entries_of(MMD* document) const { return document->MMD_RCD->RCD_mlDMA; }

Entries::Entries(const Posted& m) : dbcur_(m.dbcur), list_(m.block.record)
{
    const DMA list = m.entries_of(m.block.record);
    if (list == m.block.address) return;
    if (list) hold_other(dbcur_, list, other_);
    list_ = other_;
}

// Documents that are only looked at have an entry, too.
static DMA address_of_entry(const Posted& m, MMD* document, u16 line = 1)
{
    const DMA list = m.entries_of(document);
    if (list == document->MMD_RCD->RCD_mlDMA) return rlget(document, POSTED_ENTRIES, line);
    const Record other(list ? rcred(m.dbcur, list) : nullptr);
    return other ? rlget(other, POSTED_ENTRIES, line) : 0;
}

Record Posted::beside(MMD* document) const
{
    return Record(rcredf(dbcur, address_of_entry(*this, document), gbl->tjfile[dbcur]));
}

void Posted::read_beside()
{
    block.entry = beside(block.record).release();
    block.entry_address = address_of_entry(*this, block.record);
}

bool hold_entry(const Posted& m, u16 line, MMD*& entry)
{
    entry = rcredlf(m.dbcur, address_of_entry(m, m.block.record, line), gbl->tjfile[m.dbcur]);
    if (entry || !krt_locked_by()[0]) return true;
    tell_locked(krt_locked_by());
    return false;
}

bool Posted::hold_beside()
{
    block.entry_address = address_of_entry(*this, block.record);
    return hold_entry(*this, 1, block.entry);
}

bool Posted::withdraw()
{
    if (!block.entry && !hold_entry(*this, 1, block.entry)) return false;
    if (block.entry) trnunpost(dbcur, block.entry);
    const Entries entries(*this);
    while (entries.count() > 1) {
        Record further;
        if (!hold_other(dbcur, rlget(entries.list(), POSTED_ENTRIES, 2), further)) return false;
        trndel(dbcur, further.release());
        rldel(entries.list(), POSTED_ENTRIES, 2);
    }
    return entries.write();
}

bool delete_entries(Posted& m)
{
    fremod(std::exchange(m.block.entry, nullptr));
    Entries entries(m);
    for (u16 line = 1; line <= entries.count(); ++line) {
        Record entry;
        if (!hold_other(m.dbcur, rlget(entries.list(), POSTED_ENTRIES, line), entry)) return false;
        trndel(m.dbcur, entry.release());
    }
    if (entries.stand_elsewhere()) rcdel(m.dbcur, entries.take());
    return true;
}

// What the document did to others is undone only while its entry stands in the books: never twice.
bool Posted::has_effect() const { return block.entry && !(fixget<u16>(block.entry, rec::tj::flags) & rec::tj::f_void); }

// ---- Others that change with it

void Posted::touches(Touched& t) const
{
    for (const u16 relation : kind.line_relations) t.relation(block.record, relation);
    if (const DMA list = block.record ? entries_of(block.record) : 0; list != block.address) t.address(list);
}

// Paying an invoice marks its entry too.
void Posted::lock_further(const std::vector<Record>& held_records)
{
    std::vector<DMA> entries;
    for (const Record& record : held_records) {
        const u16 of = record ? record->MMD_RCD->RCD_fl : u16(0);
        if (of && (of == gbl->sifile[dbcur] || of == gbl->pifile[dbcur]))
            entries.push_back(rlget(record, POSTED_ENTRIES, 1));
    }
    krt_lock_ahead(dbcur, entries.data(), u32(entries.size()));
}

// ---- The document

bool Posted::refuses()
{
    if (!dttos(text_of(pmt.p_DT))) return refuse(*this, pmt.p_DT, "Date error");
    if (is_void()) return refuse(*this, pmt.p_NO, "Can't alter voided document");
    if (block.entry && fixget<u16>(block.entry, rec::tj::flags) & rec::tj::f_exported)
        return refuse(*this, pmt.p_NO, "Transaction has been exported. You can't alter this document");
    return typed_status(*this) & STATUS_VOID && refuse(*this, pmt.p_FL, "You must use F8 to void a document");
}

void Posted::empty_lines()
{
    note_payers();
    for (const int field : kind.line_fields) fddel(block.record, field, 0);
    for (const u16 relation : kind.line_relations) empty_relation(block.record, relation);
}

void Posted::log_refiled(MMD* old_document, MMD* old_entry) const
{
    Kept::log_refiled(old_document, old_entry);
    const Record entry = entry_of(dbcur, block.record);
    if (old_entry && entry) FileExceptionalEvent(old_entry, entry, entry_name(*this).c_str(), EVENT_FILED);
}

void Posted::log_ended(u16 event) const
{
    Kept::log_ended(event);
    if (block.entry) FileExceptionalEvent(block.entry, nullptr, entry_name(*this).c_str(), event);
}

}  // namespace document
