// Hours, goods and bills that were charged to a job, and the lines of sales orders that bill its customer for them.
// Either side may be moved, changed or taken out later: a reference that both keep tells which belong together, and the
// line of the order knows how much of the charge it bills.
#pragma once
#include <map>
#include <string>
#include <unordered_map>
#include "../document/kept.h"
#include "rec/gj.h"
#include "rec/hay_pi.h"
#include "rec/item_pi.h"
#include "rec/tt.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// ---- On the document that was charged, line by line

struct BilledSlots {
    int amount, date;  // to be billed; when it was
    u16 order;         // the last one that billed it
    int reference;
    int posted;       // on which line of the entry, which names the job; 0: the document does
    int freight = 0;  // the same of that, where it is charged
};
constexpr BilledSlots billed_hours = {rec::tt::bill_amount, rec::tt::bill_date, rec::tt::billed_on,
                                      rec::tt::bill_reference, 0},
                      billed_goods = {rec::gj::bill_amount, rec::gj::bill_date, rec::gj::billed_on,
                                      rec::gj::bill_reference, rec::gj::line},
                      billed_purchases = {rec::item_pi::bill_amount, rec::item_pi::bill_date,
                                          rec::item_pi::billed_on,   rec::item_pi::bill_reference,
                                          rec::item_pi::line,        rec::item_pi::freight_line};

constexpr BilledSlots billed_hay = {rec::hay_pi::bill_amount, rec::hay_pi::bill_date, rec::hay_pi::billed_on,
                                    rec::hay_pi::bill_reference, rec::hay_pi::entry};
// The line of freight, where what bills it is noted: a purchase invoice has none for it, so behind all that it can have.
// The hauling of each line of hay stands from there on.
constexpr u16 line_of_freight = 501;

// Columns that keep the same on its screen, where they move with the lines: the order is the link behind the date.
struct BilledColumns {
    u16 date = 0, reference = 0, account = 0;  // and whose link says for which job the line is
    u16 freight = 0;                           // the account of that, too
    // Where each line has freight of its own. Elsewhere what is noted of it stays on file.
    u16 freight_date = 0, freight_reference = 0;
};
void show_billed(MMD* document, const BilledSlots& slots, const BilledColumns& columns);
void store_billed(MMD* document, const BilledSlots& slots, const BilledColumns& columns);

// The entry alone knows on which account a line stands, and for which job: also of what hasn't come yet, or turned out to
// cost nothing. Mere words have none.
bool must_be_posted(MMD* document, u16 line, i64 amount, const GL& account);

// ---- On sales orders

struct BilledPart {  // of a charge
    Quantity quantity = 0;
    i64 cost = 0, amount = 0;  // cents
};
// The line of an order that bills so much of what stands on a line of the source.
void put_billed(MMD* order, u16 line, DMA source, const std::string& reference, const BilledPart& part);

// On the order's screen it moves with the line, in a hidden column.
void show_bills(MMD* order, u16 column);
void store_bills(MMD* order, u16 column);

// What the orders that were read bill, those of one job or of any.
class SalesBills
{
public:
    explicit SalesBills(u16 dbcur, DMA job = 0) : dbcur_(dbcur), job_(job) {}
    bool read(DMA order);  // once; false: there is none, it is gone, or another job's
    void read_all(MMD* job);
    // Which order bills the line of a document that has this reference; 0 = none. last: the one that the line names.
    DMA order_of(DMA document, const std::string& reference, DMA last);
    const BilledPart& billed_of(DMA document, const std::string& reference) const;

private:
    struct Bill : BilledPart {
        DMA order = 0;
    };
    u16 dbcur_;
    DMA job_;
    std::unordered_map<DMA, bool> orders_;
    std::map<std::pair<DMA, std::string>, Bill> bills_;
};

// ---- Questions. True: the clerk thinks better of it.

// A document ends that an order bills to a job's customer: he would pay for what the job never got.
bool stays_as_billed(u16 dbcur, MMD* document, const BilledSlots& slots, Fate fate);
// So he would for a line that is taken out, or given to another job.
bool keeps_billed_lines(const Kept& document, const BilledSlots& slots, const BilledColumns& columns);
// A line of an order that was invoiced is gone: its job would bill the same again.
bool keeps_invoiced_bills(MMD* filed, u16 column);

}  // namespace trade
#pragma GCC visibility pop
