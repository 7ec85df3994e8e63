// Old orders and contracts that a purge takes away.
#include "growerorders.h"
#include "host.h"
#include "printing.h"
#include "rec/lot.h"
#include "rec/pcontract.h"

namespace growerorders
{

using namespace document;
namespace po = rec::seed_po;

namespace
{

// Whoever names it forgets it. What it drew on its contracts stays drawn: that seed has come.
bool leave(u16 dbcur, MMD* order)
{
    const DMA own = order->MMD_RCD->RCD_mlDMA;
    const auto leaves = [&](u16 relation, u16 listed_in) {
        for (u16 line = 1; line <= rllin(order, relation); ++line)
            if (const DMA other = rlget(order, relation, line); other && !list_in(dbcur, other, listed_in, own, false))
                return false;
        return true;
    };
    return seed::unlist_expected(dbcur, order) && leaves(po::drawn_on, po::documents) &&
           leaves(po::pcontract, rec::pcontract::orders) && leaves(po::lot, rec::lot::contracts);
}

bool is_over(MMD* order, u16 cutoff)
{
    if (!CheckFlagString(fdget(order, po::codes, 1), "1")) return false;
    const u16 day = fixget<u16>(order, po::date), closed = fixget<u16>(order, po::closing_date);
    return day ? day <= cutoff && closed <= cutoff : closed && closed <= cutoff;
}

void list_for_purge(MMD* record, int number)
{
    uchar text[21] = {};
    const DMA address = record->MMD_RCD->RCD_mlDMA;
    cpn(fdget(record, number, 1), text, 20);
    put_status(text);
    put_work_row(text, 20, &address, 8, nullptr);
}

}  // namespace

void SedPurgePO(u16 cutoff)
{
    constexpr u16 progress = 19;
    const u16 dbcur = get_thread_dbcur();
    put_work_row(nullptr, COLUMN_TEXT, 20, COLUMN_ADDRESS, 8, 1, nullptr);
    put_prompt(progress, "{Purging purchase order records...}");
    for (Walk all(dbcur, gbl->poix2[dbcur]); const DMA address : all) {
        const Record order(rcredf(dbcur, address, po::file));
        if (order && is_over(order, cutoff) && leave(dbcur, order)) list_for_purge(order, po::number);
    }
    for (Walk all(dbcur, gbl->pcontix1[dbcur]); const DMA address : all) {
        const Record contract(rcredf(dbcur, address, rec::pcontract::file));
        if (contract && fixget<u16>(contract, rec::pcontract::date) <= cutoff &&
            fixget<u16>(contract, rec::pcontract::status) & rec::pcontract::f_complete)
            list_for_purge(contract, rec::pcontract::number);
    }
}

}  // namespace growerorders
