// Checks and receipts pay invoices and memos of either ledger. A document's total and what is open of it are positive
// when its customer owes, or its vendor is owed; memos that give money back are negative.
#pragma once
#include "posting.h"

#pragma GCC visibility push(default)
namespace document
{

// A sales or purchase document with its journal entry. False when it can't be read or never was posted.
struct Invoice {
    Record record, entry;
    bool purchase = false;

    explicit operator bool() const { return record && entry; }
    DMA address() const { return record->MMD_RCD->RCD_mlDMA; }
    u16 flags() const;
    bool is_void() const;  // a layaway's entry is out of the books until it is paid; that is no void
    bool is_layaway() const;
    bool is_memo() const;
    i64 total() const;
    i64 paid() const;
    u16 total_line() const;             // of the entry; 0 = paid in cash from the start
    i64 entry_amount(int field) const;  // of the entry's line that a field of the document names
    DMA name() const;
    std::string text(int field) const;
    int memos() const;  // relation
};
Invoice read_invoice(u16 dbcur, DMA address);

// How a program's lines pay: which ledger's documents they settle in their own sense, and where the lines stand.
struct Payments {
    bool pays_purchases;     // checks; receipts pay sales
    u16 documents, amounts;  // prompts
    int filed_sign;          // a line's amount times this stands in its entry
    int line_field;          // names the entry's line of each line
    u16 document_relation;
    DMA other_account;  // beside receivables and payables, money on this account settles: layaways. 0 = none

    // What pays the whole document, as a line of this check or receipt would show it.
    i64 due(const Invoice& invoice, i64 of) const { return invoice.purchase == pays_purchases ? of : -of; }
};
// Open, without what other lines on the screen pay; what the shown check or receipt had paid counts as open again.
i64 open_amount(const Posting& m, const Payments& p, const Invoice& invoice);

// Records a line's payment on its document, or takes it back. False: another user has it, and was named.
bool pay(Posting& m, const Payments& p, DMA document, DMA line_account, i64 amount);
bool take_back_payments(Posting& m, const Payments& p);

// The name's documents that are not settled, in a list; 0 = nothing chosen. Memos stand beside their invoice.
struct OpenDocuments {
    DMA name;
    std::vector<u16> kinds;  // TJ_, in this order
    bool memos_first;
    std::string (*number)(const Invoice&);
    std::string (*description)(const Invoice&);
    u16 (*date)(const Invoice&);
    const char* balance_mask;
    u32 listed;  // answers the number of rows
};
DMA pick_open_document(Posting& m, const Payments& p, OpenDocuments& wanted);

}  // namespace document
#pragma GCC visibility pop
