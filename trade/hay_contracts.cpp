// What contracts know of the money that was paid on them.
#include "hay_contracts.h"
#include "../document/links.h"
#include "rec/broker_pi.h"
#include "rec/cd.h"
#include "rec/hay_contract.h"

namespace trade
{

namespace pi = rec::broker_pi;
namespace contract = rec::hay_contract;

DMA contract_of(u16 dbcur, DMA purchase)
{
    const Record bill(rcredf(dbcur, purchase, gbl->pifile[dbcur]));
    return bill ? rlget(bill, pi::contract, 1) : 0;
}

static bool is_for_hauling(MMD* purchase, const OwedPart& part)
{
    return part.is_hauling || text_in(purchase, pi::description).find("Haul -") != std::string::npos;
}

bool change_contract(u16 dbcur, MMD* purchase, const OwedPart& part, i64 cents, DMA check)
{
    const DMA address = rlget(purchase, pi::contract, 1);
    if (!address || !cents) return true;
    Record record;
    if (!hold_other(dbcur, address, record)) return false;
    if (!record) return true;
    const bool hauled = is_for_hauling(purchase, part);
    const int paid = hauled ? contract::hauling_paid : contract::product_paid;
    const u16 payments = hauled ? contract::hauling_payments : contract::product_payments;
    fixput<i64>(record, paid, fixget<i64>(record, paid) + cents);
    return rcwrt(dbcur, record) && (!check || list_in(dbcur, address, payments, check, cents > 0));
}

// It may pay another purchase of the same contract, too.
static bool pays_another(u16 dbcur, DMA check, DMA purchase, DMA address)
{
    const Record record(rcredf(dbcur, check, gbl->cdfile[dbcur]));
    for (u16 line = 1; record && line <= rllin(record, rec::cd::document); ++line)
        if (const DMA other = rlget(record, rec::cd::document, line);
            other && other != purchase && contract_of(dbcur, other) == address)
            return true;
    return false;
}

bool leave_contract(u16 dbcur, MMD* purchase)
{
    const DMA address = rlget(purchase, pi::contract, 1), own = purchase->MMD_RCD->RCD_mlDMA;
    if (!address) return true;
    for (const OwedPart& part : parts_paid_by_checks(dbcur, purchase))
        if (!change_contract(dbcur, purchase, part, -part.paid, 0)) return false;
    for (u16 n = 1; n <= rllin(purchase, pi::payments); ++n) {
        const DMA check = rlget(purchase, pi::payments, n);
        if (pays_another(dbcur, check, own, address)) continue;
        for (const u16 list : {contract::product_payments, contract::hauling_payments})
            if (!list_in(dbcur, address, list, check, false)) return false;
    }
    return true;
}

}  // namespace trade
