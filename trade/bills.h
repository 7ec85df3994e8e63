// Purchase invoices: what they post, the goods that came with them, and how they are listed. For the programs that keep
// them, and for the one that makes them of orders.
#pragma once
#include "goods.h"
#include "../document/posted.h"
#include "vendors.h"
#include "paid_documents.h"
#include "places.h"
#include "rec/doc.h"
#include "rec/item_pi.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

constexpr GoodsSlots received_slots = {
    rec::item_pi::received, rec::item_pi::moved_at, rec::item_pi::moved,    rec::item_pi::item,
    rec::item_pi::serial,   rec::item_pi::lot,      rec::item_pi::location, 1,
    rec::item_pi::line};

// What all of them are, without what each edition keeps in its own places.
inline constexpr Kind purchase_bills = {
    .screen = "PI",
    .file_name = "PI",
    .title = "Purchase Invoice",
    .menu_title = "Purch Ivc",
    .number_word = "invoice",
    .right = rights::purchase_invoices,
    .refile_right = RIGHT_REFILE,
    .end_right = RIGHT_VOID | RIGHT_DELETE_POSTED,
    .file = places::purchase_invoices.file,
    .index = places::purchase_invoices.index,
    .number = places::purchase_invoices.number,
    .status = {.at = rec::item_pi::status, .once = rec::doc::f_paid},
    .state_mask = rec::doc::f_memo,
    .in_company_money = true,
    .entry_kind = TJ_PURCHASE,
};

struct BillLine {
    Goods goods;  // without a cost: the amount says it
    i64 amount;
    GL account;
};
// The goods come in, in place of those that the invoice brought before. False: somebody holds them, and the user knows.
bool post_bought(JournalMap& map, MMD* bill, std::span<BillLine> lines, const std::vector<Goods>& before,
                 const GL& centres);
std::vector<Goods> goods_bought(const Filed& bill);  // by its lines on file

// When it is due, and what is paid: by others, and all of it where the terms say cash. Answers the flags of its entry.
u16 settle_bill(MMD* bill, const term_struct& terms, u16 day, i64 total, i64 paid_by_others);

struct ListedBill {
    std::string number, words;
    i64 total;
    bool is_settled;
};
PickList list_of_bills(PWS* pws);
void list_bill(const Posted& m, PickList& list, DMA address, const Filed& filed, const ListedBill& bill);

// The index that lists bills by their vendors' numbers knows the first 20 signs.
bool bears_number(u16 dbcur, MMD* bill, const std::string& number);
// A bill that comes twice would be paid twice. The vendor's own number tells; own: the bill on the screen.
std::string same_bill(u16 dbcur, ctext number, DMA vendor, DMA own = 0);  // as it is told; empty: there is none
bool warn_of_same_bill(u16 dbcur, ctext number, DMA vendor, DMA own = 0);

// ---- What a bill says at its head of whom it is from, whoever enters it

struct BillHead {
    u16 number, vendors;  // prompts: his own number of it, and he himself, or the column of all that are owed
};
void enter_vendor_number(Posted& bill, const BillHead& head);
// Which was typed anew while this one was void, say. verb: what is done to this one.
bool refuses_same_bill(const Posted& bill, const BillHead& head, ctext verb = "unvoid");
bool refuses_to_bill_twice(const Posted& bill, const BillHead& head);  // who was told as he typed may have missed it
// Bills of vendors on hold wait for authorization, as long as one of those stands there. left: who stood on that line
// before. False: the clerk thinks better of it.
bool follow_hold(Posted& bill, const BillHead& head, u16 line, DMA left);
// Those of whoever it is from now. What was paid at once stays that.
std::string terms_from(const Posted& bill, u16 terms, const Agreed& agreed);
// What checks have paid isn't paid at once as well, and what was paid at once is on another account than what they pay:
// then its terms stay.
template <class Take, class AtOnce>
void change_terms(const std::string& before, const std::string& now, bool has_payments, Take take,
                  AtOnce is_paid_at_once);

template <class Take, class AtOnce>
void change_terms(const std::string& before, const std::string& now, bool has_payments, Take take,
                  AtOnce is_paid_at_once)
{
    const bool was_paid_at_once = is_paid_at_once();
    take(now);
    if (refuses_terms(was_paid_at_once, is_paid_at_once(), has_payments)) take(before);
}

}  // namespace trade
#pragma GCC visibility pop
