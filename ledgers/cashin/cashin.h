// Receipts from customers: screen CR.
#pragma once
#include "../../document/payments.h"
#include "rec/cr.h"

struct crs_pmt : document::posting_pmt {
    u16 p_OO, p_RT, p_CC, p_CN, p_RA, p_CM, p_RD;
    u16 p_SI, p_DS, p_AM, p_DP, p_DA, p_NA, p_IA;  // columns of the lines

    document::LineRun lines() const { return {p_SI, u16(p_IA + 7)}; }
};

struct cashin_static : document::posting_static {
    crs_pmt pmt;
    GL glar, glcash, glsdisc, Rgllay, Rglinc;
    GL cash_shown;    // glcash when the screen was emptied
    GL Rglcustgross;  // of the customer's lines without an invoice
    GL of_customer;   // the same, as long as the clerk typed no other
    i64 custbal;
    u16 is_AR;            // the name is a customer
    u16 fixed_cr_amount;  // the received amount was typed: what the lines leave of it stands on the first one
};

extern const document::PostingKind receipts;
cashin_static* block();  // null until the screen has started
document::Posting receipt();
document::Payments payments();

void keep_discount_account(u16 line, const GL& account);
void show_customer(MMD* name);  // address, and the account of lines without an invoice; null = a stranger
i64 owed_by(const document::Posting& m, DMA name);
bool drop_balance(document::Posting& m, i64 owed);           // that Enter had filled in on the first line
std::string shown_number(const document::Invoice& invoice);  // as its line names it
void tell_invoice_of_another(document::Posting& m, DMA customer);
constexpr char closes_layaway[] = "Close layaway";  // on the first of the two lines that move its money
void update_unapplied_line(document::Posting& m, bool at_filing = false);
bool keeps_rest(const document::Posting& m);    // the first line has what the others leave of the received amount
bool is_overspent(const document::Posting& m);  // it was lowered after the invoices were chosen
bool is_receivable(const document::Posting& m, DMA account);
bool closed_a_layaway(document::Posting& m);
bool close_layaways(document::Posting& m);

// Steps of the PostingKind
void show_own(document::Posting& m);
bool is_final(document::Posting& m);
bool refuses(document::Posting& m);
bool write_own(document::Posting& m);
bool take_back(document::Posting& m, document::Fate fate);
bool objects(document::Posting& m, document::Fate fate);
void keep_copy(document::Posting& m);
void list_row(document::Posting& m, PickList& list, DMA address, const document::Filed& filed);

// Entry functions
void ini();
void cashin_name();
void account();
void did_it_change();
void amount();
void si();
