// Payments by check and receipt, of invoices and memos of either ledger.
#pragma once
#include <span>
#include "goods.h"
#include "paid_documents.h"
#include "paid_loads.h"
#include "put_by.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

constexpr u16 most_payment_lines = 500;
constexpr i64 hundred_percent = 1000000;
constexpr i64 let_go = 10;  // cents of an invoice that the clerk may let go, without a word of the terms
// On a receipt: the first of the two lines that move what was put by to what the customer owes.
constexpr char closes_layaway[] = "Close layaway";

// The lines of a check or receipt: prompts of their columns, and how they pay. Both kinds of document keep the same
// slots for them.
struct Payments {
    bool pays_purchases;  // checks; receipts pay sales
    LineRun run;
    u16 documents, amounts, percents, discounts, nets;
    u16 accounts, cash;  // with profit centres and job behind them
    u16 address;         // of who pays or is paid; he may have no record
    GL (*discount_account)(u16 line);
    GL layaway_account;  // money on it settles too; empty = none
    struct {
        u32 flags;
        const char* text;
    } told_beyond_last_line;

    int sign() const { return pays_purchases ? 1 : -1; }  // of a line's amount in the entry
    // An invoice of the other ledger has its minus on a line: a check to a customer is less by what he owes. The same turns
    // an amount on a line back into one of its invoice.
    i64 turned(const Invoice& invoice, i64 cents) const { return invoice.purchase == pays_purchases ? cents : -cents; }
    // What a line on file has paid, as it is shown. What found no load of hay to pay is none of it.
    i64 paid_by(const Filed& filed, u16 line) const;
};

struct OwnedMoney {
    DMA owner, account;
    i64 cents;
};

struct OpenDocuments {     // of a name, to choose from. Memos stand beside their invoice.
    u16 kind, other_kind;  // TJ_; the other ledger's, of who stands in both: 0 = they aren't listed
    bool memos_first;
    std::string (*number)(const Invoice&);
    std::string (*number_on_line)(const Invoice&);
    std::string (*description)(const Invoice&);
    u16 (*date)(const Invoice&);
    const char* date_heading;
    const char* balance_mask;
    DMA name = 0;
    u32 listed = 0;  // rows
};

class PayingDocument : public MovingDocument  // a check or receipt
{
public:
    using MovingDocument::MovingDocument;

    std::vector<OwnedMoney> left_with;  // paid for documents that are gone since: it stays with who had owed them
    std::vector<DMA> owners;            // by line: whose debt it settles

    // Sales of hay are paid load by load. When only something else is changed on a filed payment, as a memo, each load keeps
    // what it had got, whatever it costs by now.
    bool pays_as_filed() const;
    Record as_filed;  // its record then; else empty

    virtual Payments columns() const = 0;
    virtual Loads pays_for(u16) const { return {}; }  // a line on the screen
    // The document that a line pays keeps that. False: another user holds it, and was named.
    virtual bool pay(const Payments& p, const FundedLine& posted, u16 line);
    // Somebody else keeps what is paid of the invoice, too; negative cents are taken back.
    virtual bool paid_changed(const Invoice&, i64) { return true; }
    void empty_lines() override;
    std::string described_by() const override;
    bool is_overtaken() const override;
    i32 search_own(const Filed& filed, u16 prompt) override;

    virtual i64 balance_of(DMA name) const = 0;  // what he is owed by the books, or owes

    // Invoices on its lines
    virtual std::string why_refused(u16 line) = 0;  // the number there names none that can be paid
    virtual Invoice invoice_numbered(const std::string& number, u16 line) = 0;  // his own, where there is one
    virtual OpenDocuments open_documents() const = 0;
    // An invoice is placed with its memos, or alone. Answers the last line used; 0, or false: the line stays as it is. One
    // that is_listed was chosen from the list.
    virtual u16 place(const Invoice& invoice, u16 line, bool is_listed) = 0;
    virtual bool place_alone(const Invoice& invoice, u16 line, bool is_listed = false) = 0;
    u16 place_memos(const Invoice& invoice, u16 line);  // behind that line
    virtual void propose_anew(u16 line) = 0;            // unless somebody has said what is paid
    virtual void balance() {}                           // the lines with what was received
    virtual bool is_spent() const { return false; }     // nothing is left of what was received

    // Prompts
    void enter_day();
    void enter_invoice();
    bool is_final() override { return pws->G_prompt != cleared_on() && tells_final(); }
    bool only_marks() const override { return only_clears() && why_final(); }
    void mark() override;
    bool period_allows_filing() override { return only_clears() || MovingDocument::period_allows_filing(); }

protected:
    // Of the column of invoices: its line is being deleted, was left empty, or names one
    virtual void drop_line(u16 line) = 0;
    virtual void pay_on_account(u16 line) = 0;
    virtual u16 take_number(const std::string& number, u16 line) = 0;  // answers the last line used; 0 = refused
    void pick_invoices(u16 line);

    // A printed check, or a receipt that has closed a layaway, is final: only that the bank has cleared it can still be
    // said.
    virtual u16 cleared_on() const = 0;         // prompt
    virtual const char* why_final() const = 0;  // null: it may be changed
    bool tells_final() const;
    bool only_clears() const;
    bool changes_reconciled(u32 flag) const;
    bool refuses_to_end_reconciled(Fate fate, u32 flag);  // asked about
    bool refuses_to_come_back() const;                    // an invoice on it has changed
};

// A sale that is paid line by line, as if the payment on the screen had not been filed yet. Empty: it is no such sale.
Invoice without_own_payment(const PayingDocument& m, DMA document);

// ---- Other currencies. Invoices and the journal are kept in the company's own; behind each amount of a screen in
// another one stands what it is worth there, to the cent.
i64 worth_of(u16 prompt, u16 line);
i64 total_of(u16 prompt);  // all lines, as shown
i64 worth_of_all(u16 prompt);
i64 shown_for(const Posted& m, i64 worth);
void put_worth(const Posted& m, u16 prompt, u16 line, i64 worth);  // and shows it in the currency of the screen
void set_worth(u16 prompt, u16 line, i64 worth);                   // what is shown stays
void keep_worth(const Posted& m, u16 prompt, u16 line);            // of an amount that may have been typed anew

// The money of one line: net = amount - discount; the discount is a percentage of what is not exempt from it.
class LineMoney
{
public:
    LineMoney(const Posted& m, const Payments& p, u16 line, i64 exempt) : m_(m), p_(p), line_(line), exempt_(exempt) {}

    void from_amount();
    void from_percent();
    void from_discount();
    void from_net();

private:
    void put(u16 prompt, i64 amount);
    void put_net(const char* zero = "0");
    i64 amount() const { return cents_at(p_.amounts, line_); }
    i64 discounted() const;
    i64 amount_for(i64 net) const;

    const Posted& m_;
    const Payments p_;
    u16 line_;
    i64 exempt_;
};

// People type 5.00 for so much of a credit of 12.50. What was typed on its line gets its minus.
void take_sign(const Posted& m, const Payments& p, u16 line, u16 typed);

// ---- Typing invoices on the lines

// Open in the company's currency, without what other lines on the screen pay; what the shown check or receipt had paid
// counts as open again.
i64 open_amount(const Posted& m, const Payments& p, const Invoice& invoice);
// What others have not covered yet of what takes no discount.
i64 left_undiscounted(const Posted& m, const Payments& p, const Invoice& invoice, i64 exempt);
// Whether such a payment could settle one of a vendor's bills and credits, or of a customer's (kind: their entries).
bool leaves_open(const Posted& m, const Payments& p, u16 kind);
// The account on which his newest open document stands: so does all that he is owed, or owes.
GL where_owed(const Posted& m, const Payments& p, const GL& usual);
// The account of its own on which a payment on file keeps what was paid ahead; what an invoice leaves of that stays there.
// Nothing: it has none.
GL prepaid_on_file(const Posted& m);
// A line without an account gets that of the document it pays, else the given one.
void give_account(const Payments& p, u16 line, const Invoice& invoice, const GL& other);
// Whether the column of invoices is left for the next prompt. Only then an empty one asks for what is open.
bool goes_on(const PWS* pws);
bool refuse_line(Posted& m, const Payments& p, u16 line);  // beyond the last one
bool copy_line(Posted& m, const Payments& p);              // when the clerk asked for it; the totals have changed
// The open memos of an invoice follow it to the lines behind it: they change what is paid.
std::vector<Invoice> memos_to_place(const Posted& m, const Payments& p, const Invoice& invoice, u16 line);
void drop_companions(const Payments& p, u16 line);  // the memos that came along with its invoice

// Fraction for a payment on the day of the document on the screen; 0 = none.
double terms_discount(const Posted& m, const Payments& p, const Invoice& invoice);
// The item on a line, where it takes no discount. Null: it does.
Record undiscounted_item(u16 dbcur, const Invoice& invoice, u16 line);
i64 extension(const Invoice& invoice, u16 line);
i64 undiscounted_goods(u16 dbcur, const Invoice& sale);
Invoice corrected_by(const Posted& m, const Invoice& memo);  // empty: none, or it is no memo

// ---- Filing

bool pays_documents(const Payments& p);
// Somebody without a record can pay or be paid, but an invoice belongs to a name.
bool refuses_without_name(const Posted& m, const Payments& p);
// Who was a customer or vendor when he paid or was paid keeps his documents: their words can still be corrected.
bool has_filed_name(const Posted& m);
// Money on a line, or the cash itself, without an account, or a number that names no invoice: told so, and the cursor
// placed.
bool lacks_account(PayingDocument& m, const Payments& p);
// An invoice gets more than it is open for: asked about; true when that is not wanted. Customers may pay too much: of an
// amount that the clerk of a receipt has typed himself he is not asked.
bool refuses_to_pay_again(const Posted& m, const Payments& p, const char* verb, std::string (*number)(const Invoice&),
                          bool asks_of_typed = true);
// What a vendor was paid on account has settled no bill: all stay open, and one is easily paid a second time. Asked about;
// true when that is not wanted. Customers bring their money themselves, also beside a deposit.
bool refuses_beside_account(const PayingDocument& m, const Payments& p, const char* verb);
// Posts all lines and the cash they move, and records each payment on its document. False: refused, and told why.
bool post_payments(PayingDocument& m, const Payments& p);
bool take_back_payments(PayingDocument& m, const Payments& p, Fate fate);
// ---- Display and search

struct ListedPayment {
    std::string date, name, net;
};
ListedPayment listed_payment(const Posted& m, const Payments& p, const Filed& filed);
void show_payments(const Payments& p, const Filed& filed);  // money and accounts, not the documents

}  // namespace trade
#pragma GCC visibility pop
