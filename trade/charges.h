// What other documents charge to a job.
#pragma once
#include <string>
#include <vector>
#include "billed.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// A line of another document that names the job. What has changed since it was billed is a charge of its own, which may
// give something back.
struct Charge {
    enum Kind : u8 { labour, items, purchase } kind;
    u16 line;  // of the document
    DMA item;
    Quantity quantity;
    i64 cost, to_bill;  // cents
    std::string caption, description;
    DMA document = 0, billed_on = 0;  // the sales order; 0 = it is open
    DMA last_order = 0;               // that the line names, there or gone
    std::string reference = {};       // by which orders know the line; empty: none has billed it
    bool has_own_amount = false;      // to be billed, whatever it cost
    bool is_rest = false;             // it has changed since it was billed by so much
};

const BilledSlots& billed_slots(u16 dbcur, Charge::Kind kind);

// Document by document. Those that are gone, or name it no more, are left out.
std::vector<Charge> charges_to(u16 dbcur, MMD* job);
i64 billed_by(MMD* sales_order);  // cents; one that is void asks nobody for anything

}  // namespace trade
#pragma GCC visibility pop
