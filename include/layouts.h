// What the orders and invoices of all editions have, and where each keeps it: for whoever reads them beside the program
// that keeps them.
#pragma once
#include "data.h"

struct DocumentSlots {  // 0 = it keeps none
    // Fields. What the goods on it are stands line by line.
    int number, their_number;  // our own; the other side's
    int address;               // typed in place of a name's
    int terms, ship_via;
    int description, ordered;
    int open;      // of an order: what is still to come
    int quantity;  // of an invoice: what came or went
    int price, unit, package, taxable, marks;
    int code, part_price;  // of a kit and its parts
    int unit_cost;         // of an order: what one costs us
    // Numbers of lines of the entry
    int line, cost, stock;  // of each of its own
    int freight, tax, total_line, cash_line;
    // Fixed values. Who keeps letters for the bits of the status has them in a field.
    int status, status_letters, paid, due;
    // Relations
    u16 name;  // of orders; that of an invoice stands in its entry
    u16 item, location, ship_to, salesman;
    u16 payments, memos;
    const char* memo_screen;  // where memos have one of their own
    // Bits of the status
    u16 layaway, no_discount;
    // what documents of hay have beside that
    bool owes_parts;        // each vendor and trucker on it has an entry, and is paid for that alone
    bool on_vendors_terms;  // whoever is paid has agreed on a discount of his own
    int line_paid, ticket;  // of sales that are paid line by line
    u16 stack;
};

#pragma GCC visibility push(default)
// Files that keep no documents have no slots at all.
const DocumentSlots& document_slots(u16 dbcur, u16 file);
u16 document_status(u16 dbcur, MMD* document);  // with the bits of doc.h and so.h
ctext document_screen(u16 dbcur, MMD* record);  // which shows it; of other files the one of their name
#pragma GCC visibility pop

// Orders that came from elsewhere may only say what is still to go, or what was ordered. Work that is ordered without a
// number is one piece, also when nothing of it is open any more: only seed always has one.
inline int ordered_of(const DocumentSlots& at, MMD* order)
{
    return fdlin(order, at.ordered) || !at.package ? at.ordered : at.open;
}
inline int open_of(const DocumentSlots& at, MMD* order) { return fdlin(order, at.open) ? at.open : at.ordered; }

// Whether a line is taxed, by its mark. Nothing but an N says that it is not.
inline bool is_taxed(const uchar* mark) { return *mark != 'N'; }
