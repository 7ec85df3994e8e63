// Checks to vendors and everybody else: screen CD.
#pragma once
#include "../../document/payments.h"
#include "rec/cd.h"

struct cds_pmt : document::posting_pmt {
    u16 p_OO, p_CA, p_CT, p_CC, p_MM, p_IV, p_DY, p_LI, p_RD;        // the prompt behind p_OO: the payee's own block
    u16 p_QU, p_IN, p_PI, p_DS, p_AM, p_DP, p_DA, p_NA, p_IA, p_DN;  // columns of the lines

    document::LineRun lines() const { return {p_QU, u16(p_DN + 5)}; }
};

struct cashout_static : document::posting_static {
    cds_pmt pmt;
    DMA recurDMA;   // template that this check was started from
    u16 last_paid;  // ... and when it had been used last
    GL glap;        // what is owed to the payee
    GL glcash;      // bank account
    GL cash_shown;  // ... when the screen was emptied
    GL glpdisc;
    GL gllay;          // money put by that is given back
    GL glvendgross;    // of the next line without an invoice
    i64 vendbal;       // what the payee is owed
    u16 is_AP;         // the payee is a vendor
    u16 check_series;  // of the bank account; 0 = accounts without one
    u16 allow_si;      // customers' documents are listed, too
};

extern const document::PostingKind checks;
constexpr char on_account[] = "On Account";  // a line that pays what the vendor is owed
constexpr char not_a_vendor[] = "Name is not a vendor. Use an expense\naccount, not Accounts Payable";
constexpr Right vendor_holds = {2, 4};  // to pay in spite of them
cashout_static* block();                          // null until the screen has started
document::Posting check();
document::Payments payments();

void take_vendor(cashout_static& b, MMD* vendor);  // null: the payee is none
void forget_payee(cashout_static& b);
void find_check_series();
void take_number_of_account(document::Posting& m);  // its own next check
void show_totals();
void count_goods(u16 line);  // an item without a quantity is one: its money would move without goods
void show_payee(MMD* name);
bool may_pay(document::Posting& m, DMA name);  // a vendor on hold is asked about
i64 owed_to(const document::Posting& m, DMA name);
bool pays_balance(i64 owed);                         // the first line, as Enter on its empty invoice fills it
void take_payee(document::Posting& m, DMA address);  // with the address that the payee wants checks sent to
std::string invoice_number(const document::Invoice& invoice);
void show_like(document::Posting& m, const document::Filed& filed);  // payee, lines and money, without invoices
void stamp_template(document::Posting& m, MMD* original);            // used by the check on the screen

// Steps of the PostingKind
void show_own(document::Posting& m);
bool refuses(document::Posting& m);
bool write_own(document::Posting& m);
bool take_back(document::Posting& m, document::Fate fate);
bool objects(document::Posting& m, document::Fate fate);
void keep_copy(document::Posting& m);
void print_at_once(document::Posting& m);
void list_row(document::Posting& m, PickList& list, DMA address, const document::Filed& filed);

// Entry functions
void ini();
void name();
void account();
void inv();
void did_it_change();
void amount();
void pi();
void recurring();
void superedit_tj();
