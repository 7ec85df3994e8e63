// Growers and landlords are paid for what they have delivered: harvest advance, second and third advance, settlement.
// Each payment is a statement, which stands among the purchase invoices, and a check that pays it less what he owes us.
#pragma once
#include <array>
#include "../../document/document.h"
#include "../../document/posted.h"
#include "../../trade/invoices.h"
#include "../../trade/seed/growers.h"
#include "../../trade/seed/growers_paid.h"
#include "../../trade/seed/varieties.h"
#include "rec/seed_pi.h"
#include "seed.h"

namespace settleup
{

enum Account : u8 {  // by what they are used for; settings name them
    usual,
    owed,
    cash,
    inventory,
    stock_seed,
    drying,
    scalping,
    cleaning,
    members_cleaning,
    others_cleaning,
    cash_cleaning,
    reserve,
    due_from_growers,
    purchases,
    members_purchases,
    others_purchases,
    culls,
    stock_seed_adjusted,
    checkoff,
    members_retains,
    early_signup,
    account_count
};

using enum seed::PaidAs;
using seed::is_advance, seed::brings_crop, seed::receivers_of, seed::loads_on;

}  // namespace settleup

struct SettleupStatic {
    GL account[settleup::account_count];
    MMD* company;
    MMD* request;  // what is to be paid (rec::payreq)
    u16 writes_checks;
    MMD* left_out;                                  // relation 1: invoices that the next payment shall not settle
    uchar variety_name[100];                        // of a safflower receiver
    uchar next_check[40];                           // of harvest advances, where those have checks
    uchar first_statement[40], last_statement[40];  // of a run, for who prints them
};

namespace settleup
{

SettleupStatic& block();  // of the running screen, made by its first use
void ini();

// ---- Whom it is for

struct Payee {
    DMA name = 0;
    u16 flags = 0;                        // rec::seed_po::f_member and on
    std::vector<std::pair<i32, i32>> of;  // the whole is 10,000: from where to where is his

    bool is(u16 flag) const { return flags & flag; }
    i32 share() const;
    i64 part(i64 whole) const;  // all parts together are the whole, to the last cent
};
// Each line of the contract that is his. Without a share he has all, when he is alone. Empty, and told: they don't say
// what is whose.
std::vector<Payee> parts_of_payee(MMD* contract, DMA name, const char* driver);

// ---- The statement

struct Payment {
    u16 dbcur;
    u16 kind;
    bool deferred;  // until his day of payment
    bool on_indirt;
    MMD *contract, *receiver, *request;  // held; the receiver only of a harvest advance
    Payee payee;
    i64 drying = 0, scalping = 0;  // cents
    i64 paid_back = 0;             // what was held back from him, on a statement of its own: due in five years
};
struct Made {
    DMA statement = 0;  // 0: refused, and the user knows
    std::string number, title, text;
    i64 owes = 0;
    i64 had = 0;        // of that already, for statements that are void now
    i64 held_back = 0;  // until then
    u16 day = 0;
    GL account{};  // on which we owe it
};
Made make_statement(const Payment& p);

// ---- Which statements there are

// That were voided while his checks for them stood: it is money he has had. For a harvest advance, those of its receiver.
// Without a contract, those of all.
std::vector<DMA> void_but_paid(u16 dbcur, DMA contract, DMA payee, DMA receiver);
// Whether this payment was made: a station that waited for the contract must not make it once more.
bool is_paid(u16 dbcur, const seed::HadOn& had, MMD* contract, DMA payee, u16 kind, DMA receiver);
// What is still to be paid on his statements before this one, which takes them off as payments to date: cents.
i64 earlier_unpaid(DMA statement);
// Somebody who has delivered on this contract, into this lot or any (0), was not settled with yet, and will be.
bool waits_for_money(DMA contract, DMA lot);
bool is_settled_for(MMD* contract);  // and wasn't given up

// ---- Drivers, for programs that fill the request

u16 pay_harvest_advance(u16 kind, u16 defer);
u16 pay_2_progress(u16 kind, u16 defer);
constexpr u16 was_paid = 9;   // by another station, or before it was broken off
constexpr u16 not_filed = 8;  // somebody has what would change, or the books are closed
constexpr u16 has_changed = 7;
// The same for who has worked out what is due: asked when nobody can change it any more.
using StillDue = std::function<bool()>;
u16 advance_harvest(u16 kind, bool deferred, const StillDue& is_still_due);
u16 pay_progress(u16 kind, bool deferred, const StillDue& is_still_due);
void remember_loads(u16 dbcur, MMD* statement, DMA payee);  // for which it pays

MMD* new_request(DMA name, double amount);
GL account_owed_on(const trade::Invoice& invoice);
// Listed in the request, unless it is null; in cents as the popup leaves them, else in units.
i64 owes_us(u16 dbcur, DMA name, MMD* request, bool in_cents = false);
// Money that he had, and that he paid, without a document that it is for: it comes off no payment by itself.
struct Unnamed {
    i64 had = 0, paid = 0;
};
Unnamed unnamed_money(u16 dbcur, DMA name);
// What has paid his open statements without naming them. What he had for void ones comes off what he gets for their loads.
i64 money_on_account(u16 dbcur, DMA payee, const Unnamed& money);
// Of those that he had from that day on, what pays no document and isn't owed by him on an account payable: freight, or an
// advance. Only people can tell.
std::string checks_in_words(u16 dbcur, DMA name, u16 since);
MMD* GetARBal(DMA name, double* amount, int flag);
MMD* GetAPBal(DMA name, double* amount, DMA record);
void ini_popup();
void calc_popup();
void accept_popup();
void quit_popup();

// ---- The screens from which they are run: who is to get what, and all of them paid

void start_payments();
struct Doubt {  // what isn't on the list, or may be wrong there
    const char* what;
    std::string which;
    const char* remedy;
};
std::string in_words(const std::vector<Doubt>& doubts);  // however long one of them is, the others are told, too
void list_due();
void change_terms();  // of the list
void mark_due();      // who is taken out, and back
void show_owed();     // which invoices the payment settles
void pay_due();
void print_payments();    // checks with their statements, where there are any
void print_statements();  // of all who were paid last
void leave_payments();
void clear_payments();

void enter_lot();
void enter_contract();
void enter_safflower_day();
void enter_safflower_weight();
void FileSafReceiver();
void SafIni();
void SafClear();
void SafQuit();

}  // namespace settleup
