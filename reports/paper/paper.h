// What printed forms say about the books: they name a record by its address and never repeat a rule of their own.
#pragma once
#include "../../trade/payments.h"

// Braces in what people typed are signs, no codes. The text is good until the thread's next call but seven.
const char* on_paper(const std::string& text);

// Forms count lines from 1. Null: there is none.
template <class T>
const T* at_line(const std::vector<T>& lines, i16 line)
{
    return line > 0 && size_t(line) <= lines.size() ? &lines[size_t(line) - 1] : nullptr;
}
const char* line_on_paper(const std::vector<std::string>& lines, i16 line);  // "" behind the last

// Too long for its column, a text goes on below. It has so many characters at most, and fits into so many columns of a
// sheet, which letters in capitals fill sooner; 0 points = as large as the company prints.
std::vector<std::string> broken(const std::string& text, u16 characters, u16 columns, i32 points = 0);

// A document as it stands on file, whatever program keeps it.
struct Printed {
    const char* word = "";  // what people call it
    int number = 1;         // field
    u16 status = 0;
    Record record, entry;
    document::Filed filed() const { return {record, entry}; }
    explicit operator bool() const { return record.get() != nullptr; }
};
Printed read_document(DMA address);
bool is_of(const Printed& document, const db_file GBL::*file);
bool is_payment(const Printed& document);
bool is_over(const Printed& document);                   // nothing more comes of it, or goes
const DocumentSlots& slots_of(const Printed& document);  // of orders and invoices
// The journal line of a document's line; old journal entries have as many lines as their document. 0 = none.
u16 posted_line(const Printed& document, int field, u16 line);

bool counts_on(const trade::Invoice& invoice, u16 day);  // else nothing is open of it, whatever was paid

struct Address {
    std::string name;  // payable to, billed to
    std::vector<std::string> lines;
};
Address address_of_document(const Printed& document);
std::vector<std::string> ship_lines(const Printed& document);

// ---- What forms call, by these names. A line of 0 stands for the whole document.
const char* letterhead(i16 line);
const char* sender_line(i16 line);  // the same without the telephone
const char* party_name(DMA document);
const char* address_line(DMA document, i16 line);
const char* document_name(DMA document);
const char* document_number(DMA document);
const char* document_word(DMA document);  // the name without its number
i16 is_void(DMA document);
i16 may_see(DMA document);  // or customer, or his name: a salesman who is limited to his own sales
i16 limits_sales();
i16 is_asked_for(DMA document);  // by the screen that opened the form
i16 lines_of(DMA document);
const char* line_text(DMA document, i16 line, i16 what);
const char* line_words(DMA payment, i16 line, i16 part, i16 columns);  // what it pays, broken into parts that fit
u16 line_day(DMA document, i16 line);
i64 line_cents(DMA document, i16 line, i16 what);
const char* in_words(i64 cents);
const char* money(i64 cents);   // nothing for 0, as in columns of many
const char* day_text(u16 day);  // nothing for no day
i64 open_on(DMA document, u16 day);
u16 due_on(DMA document);
DMA entry_document(DMA entry);
i64 open_entry(DMA entry, u16 day);  // of the one whose entry it is, where a purchase owes several
// The same of any entry, with what stands on account or was charged by the journal; by us: what its name is owed.
i64 owed_entry(i16 by_us, DMA entry, u16 day);
// The same for each name in an entry: its own is the first one, others are those whose invoices it has paid.
i64 owed_part(i16 by_us, DMA entry, i16 place, u16 day);
const char* owed_party(DMA entry, i16 place, i16 what);  // 1 its ID, 2 its name
u16 entry_due(DMA entry);                                // the day of those that are no invoices
i64 balance_on(DMA account, u16 day);
i64 owed_on(i16 by_us, u16 day);  // what the books have on all accounts payable, or receivable
void printed(DMA document);
void shown(DMA document);                   // a sheet of it begins
i64 numbers_from(ctext first, ctext last);  // how many a range of documents has
i64 asked(i16 number);
const char* asked_text(i16 number);

// ---- What a customer owes on a day. The first call names him; the others tell of the lines it has found, or of their
// sum when the line is 0. "what" 1: number, date, amount; 2: customer's order, due date, what is open.
i16 owed_documents(DMA name, u16 day);
const char* owed_text(i16 line, i16 what);
u16 owed_day(i16 line, i16 what);
i64 owed_cents(i16 line, i16 what);
i64 owed_since(i16 column);
const char* name_line(DMA name, i16 line);   // of his own address
const char* label_line(DMA name, i16 line);  // the same, on a label
i16 is_listed(DMA name, ctext kinds);  // letters of the parts that are asked for: C customers, V vendors, E employees
i16 is_single_label();                 // the chosen printer has labels one behind the other, not sheets of them

// ---- Orders, quotes and invoices for goods. The first call names one and answers how many lines it has; the others
// tell of them, or of the whole when the line is 0.
i16 goods_of(DMA document);
i16 goods_to_pack(DMA order, i16 is_invoiced, i16 by_place);  // the same for what is put into boxes
// What a line says: 1 item, quantity, what is left of it, price, place, account. What the whole says: 1 the other side's number,
// terms, way of shipping, salesman; what tax, payments and the rest are called.
const char* goods_text(i16 line, i16 what);
const char* goods_words(i16 line, i16 part);  // description, broken into parts that fit its column
i64 goods_cents(i16 line, i16 what);          // 1 amount; of the whole: 1 without tax, tax, total, paid, still to pay
// What lists say of a document, without one being printed: its total; a credit is below 0, and what is void has none.
i64 document_cents(DMA document);
i64 open_cents(DMA order);                                   // of what is still to go, or to come
i64 posted_cents(ctext posted, i16 line, DMA document);      // of a line that says where in its entry it stands
const char* joined(ctext first, ctext second, ctext third);  // with a blank between them
const char* postal_code(ctext code);
const char* given_first(ctext text, ctext otherwise);
const char* without_goods(ctext quantity, ctext text);                     // what stands on a line that has none
const char* posted_party(ctext posted, i16 line, DMA document, i16 what);  // whose entry it is: 1 his ID, 2 his name
const char* counted(ctext quantity, DMA document);  // as lists add it up: nothing once it is void, or given up
i64 line_total(ctext quantity, i64 price);          // cents, of a line that nothing was posted for yet
const char* ship_line(i16 line);                    // where they go, broken into lines of half a sheet
const char* bill_line(DMA document, i16 line);      // who it is for, broken alike

// How a counter sale was paid: cash, card, and how much of it was handed over. Line 0 is all of it.
const char* tender_text(i16 line);
i64 tender_cents(i16 line);
const char* till_printer();  // of this station; "" = it has none

// What one of an item costs anybody who takes so many of them; 4 decimals. No level: the usual price.
i64 list_price(DMA item, ctext level, i16 quantity);
i64 stock_cents(DMA item);    // what is in stock of it is worth in the books
i64 stock_on_hand(DMA item);  // of all that came at one cost or another; 4 decimals

// ---- What was charged to a job; the first call names it. Line 0 stands for all of them.
i16 charged_to(DMA job);
i16 charge_kind(i16 line);                    // 1 hours, 2 goods, 3 purchases
const char* charge_text(i16 line, i16 what);  // 1 document, what it was for, quantity
// 1 cost, what the customer pays for it, what of that is billed; of all: what the job's sales orders come to
i64 charge_cents(i16 line, i16 what);
i64 job_cents(DMA job, i16 what);

// ---- The time ticket of an employee. The first call names him and answers how many lines it has. Line 0: 1 the first
// day, 2 the last one; all hours.
i16 worked_by(DMA name);
const char* worked_text(i16 line, i16 what);  // 1 date, from, to, job, what was done, kind of hours
i64 worked_hours(i16 line);
const char* hours_word(i16 kind);  // 1 to 5
i64 hours_of_kind(i16 kind);
