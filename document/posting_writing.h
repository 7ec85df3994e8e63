// Steps that filing a document and ending it have in common. Whatever answers false has told the user why.
#pragma once
#include "posting.h"

namespace document
{

// In the audit log: what happened, and to which entry.
constexpr u16 EVENT_FILED = 1, EVENT_DELETED = 2, EVENT_VOIDED = 8, EVENT_UNVOIDED = 128;
std::string entry_name(const Posting& m);

bool period_allows(const Posting& m, u16 day, const char* what, const char* verb);
bool period_allows_filing(const Posting& m);

// Invoices, items and jobs that this document changes, or has changed as it stands on file. Clerks who pay the same
// invoices in different orders would wait for one another, so all of them are locked first, in one order.
class Touched
{
public:
    explicit Touched(const Posting& m);

    std::vector<Record>& records() { return held_; }
    bool all_held() const;

private:
    void lock_entries(u16 dbcur) const;

    std::vector<Record> held_;
    std::string locked_by_;
};

// Holds an entry of the document; null when it has none there.
bool hold_entry(const Posting& m, u16 line, MMD*& entry);
// What the document did to others is undone only while its entry stands in the books: never twice.
bool take_back(Posting& m, Fate fate);
bool unpost(Posting& m);  // the entry leaves the books; second entries and reversals go
// Everything the screen says, the entry, and what the document does to others. What the screen does not carry stays.
bool write_document(Posting& m, u16 flags);
// What went to suspense must be read, and a cleared screen takes boxes away. The bits that keep one which came up while
// the document was written.
inline u32 told_by_books(const Posting& m) { return m.pws->G_hlpmsgMMD ? GC2_KEEP_HELP : 0; }
bool commits();
void give_up(Posting& m, bool existing);  // as on file, held again for the next try; the prompts keep what was typed

}  // namespace document
