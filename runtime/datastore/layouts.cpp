// Where each edition keeps what its orders and invoices have.
#include "layouts.h"
#include "rec/broker_pi.h"
#include "rec/broker_si.h"
#include "rec/doc.h"
#include "rec/hay_pi.h"
#include "rec/hay_si.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_si.h"
#include "rec/seed_so.h"

using namespace rec;

// What pi.h, si.h, po.h and so.h promise for all of them.
template <class... Slots>
static constexpr bool alike(int slot, Slots... others)
{
    // The fold compares each of the others with slot and joins the results with &&: alike(3, 3, 3)
    // is true, alike(3, 3, 4) is false. Being constexpr, it can stand in the static_asserts below,
    // so a slot that moves stops the build.
    return ((slot == others) && ...);
}
// Code may use a pi:: or si:: number on another edition's record only while the numbers agree,
// which is what is checked here. The names need not agree: pi::due is matched with
// broker_pi::date, the same field that brokers_purchases gives as its .due.
static_assert(alike(pi::number, seed_pi::number, hay_pi::number, broker_pi::number) &&
              alike(pi::description, seed_pi::description, hay_pi::description, broker_pi::description) &&
              alike(pi::payments, seed_pi::payments, hay_pi::payments, broker_pi::payments) &&
              alike(pi::terms_code, seed_pi::terms_code, hay_pi::terms_code, broker_pi::terms_code) &&
              alike(pi::status, seed_pi::status, hay_pi::status, broker_pi::status) &&
              alike(pi::due, seed_pi::due, hay_pi::due, broker_pi::date) && alike(si::number, broker_si::number) &&
              alike(si::terms_code, broker_si::terms_code));
// Several pairs share a number under different names: open with open_quantity, invoices_left with
// receipts_left, last_invoice with last_receipt. Whoever renumbers one of the two must renumber
// the other.
static_assert(alike(po::number, seed_po::number) && alike(po::ordered, seed_po::ordered) &&
              alike(po::open, seed_po::open_quantity) && alike(po::description, seed_po::description) &&
              alike(po::unit_cost, seed_po::unit_cost) && alike(po::invoices_left, seed_po::receipts_left) &&
              alike(po::terms, seed_po::terms) && alike(po::ship_via, seed_po::ship_via) &&
              alike(po::user, seed_po::user) && alike(po::date, seed_po::date) &&
              alike(po::last_invoice, seed_po::last_receipt) && alike(po::terms_code, seed_po::terms_code));
// The f_ names are status bits, not slots. document_screen tests so::f_quote without asking for
// the edition, so the bit has to be the same in seed_so.
static_assert(alike(so::number, seed_so::number) && alike(so::customer, seed_so::customer) &&
              alike(so::date, seed_so::date) && alike(so::expires, seed_so::expires) &&
              alike(so::f_void, seed_so::f_void) && alike(so::f_closed, seed_so::f_closed) &&
              alike(so::f_quote, seed_so::f_quote));

namespace
{

// Serves the editions without a row of their own, and is the base that seed_sales and hay_sales
// copy: a change here reaches them too unless they override that slot. A slot left out keeps its
// default; document_status and document_screen take 0 in number, status or status_letters to mean
// that there is no such field. Designated initializers must follow the order in which
// DocumentSlots declares its members, so a new slot has to be entered at its declared place.
constexpr DocumentSlots item_sales = {.number = item_si::number,
                                      .their_number = item_si::customer_po,
                                      .address = item_si::one_time_address,
                                      .terms = item_si::terms,
                                      .ship_via = item_si::ship_via,
                                      .description = item_si::description,
                                      .ordered = item_si::ordered,
                                      .quantity = item_si::shipped,
                                      .price = item_si::unit_price,
                                      .taxable = item_si::taxable,
                                      .marks = item_si::markers,
                                      .code = item_si::line_code,
                                      .part_price = item_si::part_price,
                                      .line = item_si::income_line,
                                      .cost = item_si::cost_line,
                                      .stock = item_si::stock_line,
                                      .tax = item_si::tax_line,
                                      .total_line = item_si::total_line,
                                      .cash_line = item_si::cash_line,
                                      .status = item_si::status,
                                      .paid = item_si::paid,
                                      .due = item_si::due,
                                      .item = item_si::item,
                                      .location = item_si::location,
                                      .ship_to = item_si::ship_to,
                                      .salesman = item_si::salesman,
                                      .payments = item_si::payments,
                                      .memos = item_si::memos,
                                      .memo_screen = "CUSTNOTES",
                                      .layaway = item_si::f_layaway};
// The lambda is called on the spot and gives a compile-time copy of item_sales with a few slots
// changed. What is not overridden keeps its item_si number, so those fields must stand at the same
// numbers in a seed invoice.
constexpr DocumentSlots seed_sales = [] {
    DocumentSlots at = item_sales;
    at.unit = seed_si::unit;
    at.package = seed_si::package;
    // In this edition .item leads to the variety and .location to the lot; code that goes by
    // DocumentSlots needs no case of its own for seed.
    at.item = seed_si::variety;
    at.location = seed_si::lot;
    // Without this line the copied "CUSTNOTES" would stay. With null, document_screen passes over
    // the memo test and a seed invoice gets its usual screen even when its memo bit is set.
    at.memo_screen = nullptr;
    return at;
}();
// Adds slots to the item layout and replaces none that item_sales names, so "CUSTNOTES" remains
// the memo screen for hay.
constexpr DocumentSlots hay_sales = [] {
    DocumentSlots at = item_sales;
    at.line_paid = hay_si::line_paid;
    at.ticket = hay_si::ticket;
    at.stack = hay_si::stack;
    // The bit is taken from broker_si, as in brokers_sales, so hay and brokerage invoices must
    // keep it at the same place in their status.
    at.no_discount = broker_si::f_no_discount;
    return at;
}();
// Written out in full, since it has too little in common with item_sales to start from a copy. It
// names no their_number, ship_via or due, and code that reads such a slot must expect the default.
// With no memo_screen, a brokerage invoice with the memo bit still gets its usual screen.
constexpr DocumentSlots brokers_sales = {.number = broker_si::number,
                                         .terms = broker_si::terms,
                                         .description = broker_si::description,
                                         .quantity = broker_si::quantity,
                                         .price = broker_si::value,
                                         .line = broker_si::sales_entry,
                                         .cost = broker_si::cost_entry,
                                         .total_line = broker_si::receivable_entry,
                                         .cash_line = broker_si::second_entry,
                                         .status = broker_si::status,
                                         .paid = broker_si::paid,
                                         .item = broker_si::item,
                                         .payments = broker_si::receipts,
                                         .memos = broker_si::related,
                                         .no_discount = broker_si::f_no_discount};

// The purchase side of the fallback row. Here .price is what the vendor charges,
// item_pi::unit_cost, and .quantity is what was received, where the sales layout has what was
// shipped. There is no .cost or .stock line, but one for freight.
constexpr DocumentSlots item_purchases = {.number = item_pi::number,
                                          .their_number = item_pi::vendor_number,
                                          .terms = item_pi::terms,
                                          .ship_via = item_pi::ship_via,
                                          .description = item_pi::description,
                                          .ordered = item_pi::ordered,
                                          .quantity = item_pi::received,
                                          .price = item_pi::unit_cost,
                                          .line = item_pi::line,
                                          .freight = item_pi::freight_line,
                                          .total_line = item_pi::total_line,
                                          .status = item_pi::status,
                                          .paid = item_pi::paid,
                                          .due = item_pi::due,
                                          .item = item_pi::item,
                                          .location = item_pi::location,
                                          .payments = item_pi::payments,
                                          .memos = item_pi::memos,
                                          .memo_screen = "VENDNOTES"};
// Listed in full instead of being copied from item_purchases, so a slot added there has to be
// added here as well. It has unit, package, tax, ship_to and salesman besides, and no memo_screen,
// so the memo bit does not change the screen.
constexpr DocumentSlots seed_purchases = {.number = seed_pi::number,
                                          .their_number = seed_pi::vendor_numbers,
                                          .terms = seed_pi::terms,
                                          .ship_via = seed_pi::ship_via,
                                          .description = seed_pi::description,
                                          .ordered = seed_pi::ordered,
                                          .quantity = seed_pi::received,
                                          .price = seed_pi::unit_price,
                                          .unit = seed_pi::unit,
                                          .package = seed_pi::package,
                                          .line = seed_pi::entry,
                                          .freight = seed_pi::freight_entry,
                                          .tax = seed_pi::tax_entry,
                                          .total_line = seed_pi::total_entry,
                                          .status = seed_pi::status,
                                          .paid = seed_pi::paid,
                                          .due = seed_pi::due,
                                          .item = seed_pi::variety,
                                          .location = seed_pi::lot,
                                          .ship_to = seed_pi::ship_to,
                                          .salesman = seed_pi::salesman,
                                          .payments = seed_pi::payments,
                                          .memos = seed_pi::memos};
// Quantities are pounds. No .total_line, .freight or .memos is named, so code shared with the
// other purchases has to cope with their defaults. owes_parts is set here and for the brokers, and
// left at its default in the other layouts.
constexpr DocumentSlots hay_purchases = {.number = hay_pi::number,
                                         .their_number = hay_pi::vendor_number,
                                         .terms = hay_pi::terms,
                                         .description = hay_pi::description,
                                         .quantity = hay_pi::pounds,
                                         .price = hay_pi::unit_price,
                                         .line = hay_pi::entry,
                                         .status = hay_pi::status,
                                         .paid = hay_pi::paid,
                                         .due = hay_pi::due,
                                         .payments = hay_pi::payments,
                                         .owes_parts = true,
                                         .ticket = hay_pi::ticket};
// Its .due is the field broker_pi calls date, a pairing that the first static_assert relies on
// too. on_vendors_terms is set in this layout alone, and owes_parts here as in hay_purchases.
constexpr DocumentSlots brokers_purchases = {.number = broker_pi::number,
                                             .their_number = broker_pi::vendor_number,
                                             .terms = broker_pi::terms,
                                             .description = broker_pi::description,
                                             .quantity = broker_pi::pounds,
                                             .price = broker_pi::unit_price,
                                             .line = broker_pi::entry,
                                             .freight = broker_pi::freight_entry,
                                             .total_line = broker_pi::payable_entry,
                                             .status = broker_pi::status,
                                             .paid = broker_pi::paid,
                                             .due = broker_pi::date,
                                             .payments = broker_pi::payments,
                                             .memos = broker_pi::memos,
                                             .owes_parts = true,
                                             .on_vendors_terms = true,
                                             .ticket = broker_pi::ticket,
                                             .stack = broker_pi::stack};

// Shared by the HAY, BROKERAGE and fallback rows, so a change made for one of them reaches all
// three. Orders give .open, what is still to come, where invoices give .quantity, and they fill
// .name, which the invoice layouts leave out.
constexpr DocumentSlots item_sales_orders = {.number = item_so::number,
                                             .their_number = item_so::customer_po,
                                             .address = item_so::one_time_address,
                                             .terms = item_so::terms,
                                             .ship_via = item_so::ship_via,
                                             .description = item_so::description,
                                             .ordered = item_so::ordered,
                                             .open = item_so::open,
                                             .price = item_so::unit_price,
                                             .taxable = item_so::taxable,
                                             .marks = item_so::markers,
                                             .code = item_so::line_code,
                                             .part_price = item_so::part_price,
                                             .unit_cost = item_so::unit_cost,
                                             .status = item_so::status,
                                             .name = item_so::customer,
                                             .item = item_so::item,
                                             .location = item_so::location,
                                             .ship_to = item_so::ship_to,
                                             .salesman = item_so::salesman};
// The field names mislead here: seed_so::quantity fills .open, and the amount first ordered has
// its own field, first_ordered, for .ordered. Matching them by name would mix up the two amounts.
constexpr DocumentSlots seed_sales_orders = {.number = seed_so::number,
                                             .their_number = seed_so::customer_po,
                                             .terms = seed_so::terms,
                                             .ship_via = seed_so::ship_via,
                                             .description = seed_so::description,
                                             .ordered = seed_so::first_ordered,
                                             .open = seed_so::quantity,
                                             .price = seed_so::unit_price,
                                             .unit = seed_so::unit,
                                             .package = seed_so::package,
                                             .taxable = seed_so::taxable,
                                             .status = seed_so::status,
                                             .name = seed_so::customer,
                                             .item = seed_so::variety,
                                             .location = seed_so::lot,
                                             .ship_to = seed_so::ship_to,
                                             .salesman = seed_so::salesman};
// Shared by the same three rows as item_sales_orders. As in the purchase layouts, .price is the
// unit cost. No .their_number is named, so its default stands.
constexpr DocumentSlots item_purchase_orders = {.number = item_po::number,
                                                .address = item_po::oo,
                                                .terms = item_po::terms,
                                                .ship_via = item_po::ship_via,
                                                .description = item_po::description,
                                                .ordered = item_po::ordered,
                                                .open = item_po::open,
                                                .price = item_po::unit_cost,
                                                .status = item_po::status,
                                                .name = item_po::vendor,
                                                .item = item_po::item,
                                                .ship_to = item_po::ship_to};
// Names no .status but .status_letters: the state of a seed purchase order is kept as characters
// in seed_po::codes. document_status turns them into the bits that other documents hold as a
// number, so read the state through it and not straight from at.status, which is 0 here.
constexpr DocumentSlots seed_purchase_orders = {.number = seed_po::number,
                                                .their_number = seed_po::t_bn,
                                                .terms = seed_po::terms,
                                                .ship_via = seed_po::ship_via,
                                                .description = seed_po::description,
                                                .ordered = seed_po::ordered,
                                                .open = seed_po::open_quantity,
                                                .price = seed_po::unit_cost,
                                                .unit = seed_po::unit,
                                                .package = seed_po::package,
                                                .status_letters = seed_po::codes,
                                                .name = seed_po::vendor,
                                                .item = seed_po::variety,
                                                .location = seed_po::lot,
                                                .ship_to = seed_po::ship_to,
                                                .salesman = seed_po::salesman};

// One edition with its four layouts. They are held by value, and document_slots hands out
// references into the table below.
struct Layouts {
    const char* edition;
    DocumentSlots sales, purchases, sales_orders, purchase_orders;
};
// The search in document_slots ends at the first equal name or at the empty one. The empty row
// must therefore stay last: a row placed after it would never be reached.
constexpr Layouts layouts[] = {
    {"SEED", seed_sales, seed_purchases, seed_sales_orders, seed_purchase_orders},
    {"HAY", hay_sales, hay_purchases, item_sales_orders, item_purchase_orders},
    {"BROKERAGE", brokers_sales, brokers_purchases, item_sales_orders, item_purchase_orders},
    {"", item_sales, item_purchases, item_sales_orders, item_purchase_orders}};  // all others

}  // namespace

// Finds the edition's row first and then picks the layout by file. The reference leads to static
// storage, so it is good for the life of the program and there is no null to test for.
const DocumentSlots& document_slots(u16 dbcur, u16 file)
{
    // Stands for every file that is not one of the four kinds of document. Its slots have their
    // defaults, and callers can tell it by a number of 0, as document_screen does.
    static constexpr DocumentSlots none{};
    // A string_view, so that the loop below compares characters; two plain char pointers would be
    // compared as addresses.
    const std::string_view edition = krt_edition(dbcur).line();
    // "BROKERAGE" passes SEED and HAY and stops at the third row. "STANDARD" equals none of the
    // names, so it stops at the empty one and gets the item layouts, as an empty edition does.
    const Layouts* of = layouts;
    while (*of->edition && of->edition != edition) ++of;
    // The generic file numbers are enough here, since the row already settles the edition: a sales
    // invoice is si::file whether its slots come from seed_si or broker_si.
    return file == si::file   ? of->sales
           : file == pi::file ? of->purchases
           : file == so::file ? of->sales_orders
           : file == po::file ? of->purchase_orders
                              : none;
}

// The first rule that fits decides: the memo screen, then the screen for a quote or a grower's
// contract, and last the file's usual name from dadname. An invoice with the memo bit gets
// "CUSTNOTES" or "VENDNOTES" where its layout names one.
ctext document_screen(u16 dbcur, MMD* record)
{
    const u16 file = record->MMD_RCD->RCD_fl;
    const DocumentSlots& at = document_slots(dbcur, file);
    // A file without a layout has number 0. Its status counts as 0, so none of the tests below
    // hold and dadname answers.
    const u16 status = at.number ? document_status(dbcur, record) : u16(0);
    // & binds tighter than &&, so this asks for a memo screen and for the memo bit. Both are
    // needed: a layout may have no such screen, and then returning memo_screen would return null.
    if (at.memo_screen && status & doc::f_memo) return at.memo_screen;
    if (file == so::file && status & so::f_quote) return "QUOTE";
    // The quote bit of sales orders is used for purchase orders too. For SEED it comes out of the
    // letters in seed_po::codes, which is why the status was fetched through document_status and
    // not read from the field.
    if (file == po::file && status & so::f_quote) return "GROWERCONTRACT";
    return dadname(dbcur, file);
}

// Gives the status as bits however the edition keeps it: a number, a field of characters, or both
// joined by |. A layout that names neither gives 0.
u16 document_status(u16 dbcur, MMD* document)
{
    const DocumentSlots& at = document_slots(dbcur, document->MMD_RCD->RCD_fl);
    // Slot 0 means that the layout has no such field, so the record is not asked for it.
    u16 status = at.status ? fixget<u16>(document, at.status) : u16(0);
    // Stays null when the layout names no letters, and the loop then ends before its first round.
    const uchar* const letters = at.status_letters ? fdget(document, at.status_letters, 1) : nullptr;
    // Character '0' stands for bit 0 and '7' for bit 7. A field bearing '0' and '3' adds 1 and 8,
    // which makes 9. Bits above the eighth can come from a numeric status alone. The test takes a
    // string, hence the little array that ends in zero.
    for (char bit = '0'; letters && bit <= '7'; ++bit)  // an order for all that a field bears is marked as a quote is
        if (const char code[] = {bit, 0}; CheckFlagString(letters, code)) status = u16(status | 1 << (bit - '0'));
    return status;
}
