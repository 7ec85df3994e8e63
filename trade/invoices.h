// Invoices and memos of either ledger and of all editions, as whoever pays, counts or prints them reads them. A
// document's total and what is open of it are positive when its customer owes, or its vendor is owed; memos that
// give money back are negative.
#pragma once
#include "layouts.h"
#include "owed_parts.h"
#include "../document/posted.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// A sales or purchase document with its journal entry. False when it can't be read or never was posted.
struct Invoice {
    Record record, entry;
    bool purchase = false;
    const DocumentSlots* at = nullptr;
    std::vector<OwedPart> parts;  // of whom it is read for, where each has his own

    explicit operator bool() const { return record && entry; }
    DMA address() const { return record->MMD_RCD->RCD_mlDMA; }
    u16 flags() const;
    bool is_void() const;  // a layaway's entry is out of the books until it is paid; that is no void
    bool is_layaway() const;
    bool is_memo() const;
    bool is_on_hold() const;  // and not to be paid
    i64 total() const;
    i64 cash() const;  // of that, what changed hands at once
    i64 paid() const;
    u16 total_line() const;             // of the entry; 0 = paid in cash from the start
    GL account() const;                 // of its total
    i64 entry_amount(int field) const;  // of the entry's line that a field of the document names
    i64 freight() const;                // that no terms discount
    DMA name() const;
    u16 date() const;
    u16 due() const;
    std::string text(int field) const;
    std::string number() const;         // our own
    std::string vendor_number() const;  // of several vendors the first one's
    std::string description() const;
    std::string terms() const;
    u16 memos() const { return at->memos; }
    u16 payments() const { return at->payments; }
};
u16 due_day(MMD* document, const DocumentSlots& at, u16 invoiced);  // as agreed, else by its terms
Invoice read_invoice(u16 dbcur, DMA address);                       // all of it
Invoice read_posted(u16 dbcur, MMD* entry);  // what this entry says of it: where each vendor has his own, that alone
std::vector<DMA> entries_for(u16 dbcur, MMD* document, DMA name);  // his; where it has one for everybody, that
// What the name on the screen is owed of it. Of others' invoices the first one who is still to be paid.
Invoice read_invoice(const Posted& m, DMA address);
// The same of one whose record is held already; answers the entry that goes with it. 0: it is no invoice.
DMA recognise_for(u16 dbcur, DMA name, Invoice& invoice);
std::string number_of(const Invoice& invoice);  // the vendor's own, where it has one
// An amount of an invoice, and what the memos for it have left of that; but for the one on the screen.
i64 left_by_memos(const Kept& m, const Invoice& invoice, const std::function<i64(const Invoice&)>& amount);
// Goods that never left can't come back. null: they can.
const char* why_not_credited(const Invoice& invoice);
// What stands on this line of the screen was agreed there, on an invoice, at a price; 0: it wasn't.
u16 line_agreed(MMD* agreed, u16 items, int prices, u16 column, u16 line);

// What is given back may stand on its invoice at several prices: so many lines above have taken theirs. The next of those
// that fit best, else the last; 0: none fits.
template <class Fits>
u16 line_behind(u16 last, u16 above, Fits fits)
{
    int best = 0;
    u16 found = 0, left = 0;
    for (u16 line = 1; line <= last; ++line) {
        const int own = fits(line);
        if (!own || own < best || (own == best && !left)) continue;
        left = own > best ? above : u16(left - 1);
        best = own;
        found = line;
    }
    return found;
}
i64 standing_total(const Invoice& invoice);  // 0: somebody has voided it
// What a gift certificate has paid of it; of a credit, as less than nothing, what has gone back there. 0: any of them.
i64 paid_with(const Invoice& invoice, DMA certificate);
// More money at once than it still comes to: he may have had his change.
bool refuses_overpaid(Kept& m, u16 total, u16 paid, i64 paid_before = 0);
// Two clerks, or one who has forgotten, would give the same goods back twice. Asked about; true: not wanted. What gift
// certificates pay of them is no part of any total.
bool refuses_too_much_credit(const Kept& m, const Invoice& invoice, i64 credited, i64 to_certificates = 0);
// The same for the invoice on the screen, which comes to less than on file.
bool refuses_less_than_credited(const Kept& m, i64 total, i64 by_certificates = 0);
bool has_memos(const Kept& m);  // the invoice on the screen, and some of them stand
// The invoice on the screen, about to be voided or deleted. Asked about; true when it is not wanted then.
bool refuses_to_leave_memos(const Kept& m);
// Whoever pays before he has the goods owes nothing.
inline bool needs_credit(ctext terms) { return !(terms_flags(terms) & (TERMS_CASH | TERMS_CARD | TERMS_LAYAWAY)); }
i64 owed_now(const Kept& m);  // by the customer on the screen: others may have sold to him since his name was typed
// By our own number or the vendor's. Vendors number their bills alike: those of the given name come first. 0 = none.
DMA bill_numbered(u16 dbcur, ctext number, DMA name, bool may_be_memo = true);

}  // namespace trade
#pragma GCC visibility pop
