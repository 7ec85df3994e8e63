// What other documents charge to a job.
#pragma once
#include <string>
#include <vector>
#include "guards.h"

#pragma GCC visibility push(default)
namespace document
{

enum class Fate : uchar;

// A line of another document that names the job. Quantities have 4 decimals, amounts 2.
struct Charge {
    enum Kind : u8 { labour, items, purchase } kind;
    u16 line;                       // of the document
    DMA document, item, billed_on;  // the sales order; 0 = it is open
    i64 quantity, cost, to_bill;
    std::string caption, description;
};

// Document by document. Those that are gone, or name it no more, are left out.
std::vector<Charge> charges_to(u16 dbcur, MMD* job);
bool is_billed(u16 dbcur, DMA order);  // by the order that a line names: it may be deleted since

// Asks before a document ends that an order bills to a job's customer: he would pay for what the job never got. The
// relation names the order of each line. True: the document stays.
bool stays_as_billed(u16 dbcur, MMD* document, u16 billed_on, Fate fate);

}  // namespace document
#pragma GCC visibility pop
