// Old orders and contracts that a purge takes away.
#include "growerorders.h"
#include "host.h"
#include "printing.h"
#include "rec/crop.h"
#include "rec/lot.h"
#include "rec/pcontract.h"
#include "rec/seed_pi.h"

namespace growerorders
{

using namespace document;
namespace po = rec::seed_po;

namespace
{

// Where others name a record: in lists that they keep, or beside their lines, which stay.
struct Named {
    u16 relation, in;
    bool by_line = false;
};
constexpr Named by_orders[] = {{po::drawn_on, po::documents},
                               {po::pcontract, rec::pcontract::orders},
                               {po::lot, rec::lot::contracts},
                               {po::documents, po::drawn_on, true},
                               {po::documents, rec::seed_pi::order, true}};
constexpr Named by_contracts[] = {{rec::pcontract::orders, po::pcontract, true},
                                  {rec::pcontract::crop, rec::crop::contract, true}};

bool is_forgotten(u16 dbcur, MMD* record, std::span<const Named> places)
{
    const DMA own = record->MMD_RCD->RCD_mlDMA;
    for (const Named& place : places)
        for (u16 line = 1; line <= rllin(record, place.relation); ++line)
            if (const DMA other = rlget(record, place.relation, line);
                other &&
                !(place.by_line ? forget_in(dbcur, other, place.in, own) : list_in(dbcur, other, place.in, own, false)))
                return false;
    return true;
}

// What an order drew on its contracts stays drawn: that seed has come. One that somebody works with waits for the next
// purge.
bool take_out(u16 dbcur, MMD* record, std::span<const Named> places)
{
    const bool is_order = record->MMD_RCD->RCD_fl == po::file;
    Touched touched;
    const auto list = [&](Touched& t) {
        t.address(record->MMD_RCD->RCD_mlDMA);
        for (const Named& place : places) t.relation(record, place.relation);
        if (is_order) seed::touch_varieties(t, dbcur, record, po::variety);
    };
    return touched.hold(dbcur, list, {}, false) && is_forgotten(dbcur, record, places) &&
           (!is_order || seed::unlist_expected(dbcur, record));
}

bool is_over(MMD* order, u16 cutoff)
{
    if (!CheckFlagString(fdget(order, po::codes, 1), "1")) return false;
    const u16 day = fixget<u16>(order, po::date), closed = fixget<u16>(order, po::closing_date);
    return day ? day <= cutoff && closed <= cutoff : closed && closed <= cutoff;
}

// Contracts that stay, since nobody would pay their growers.
std::string waiting_for_money(u16 dbcur, u16 cutoff)
{
    constexpr size_t room = 100;
    std::string numbers;
    for (Walk all(dbcur, gbl->poix2[dbcur]); const DMA address : all)
        if (const Record order(rcredf(dbcur, address, po::file));
            order && numbers.size() < room && is_over(order, cutoff) && growers_wait(order))
            numbers += (numbers.empty() ? "" : ", ") + text_in(order, po::number);
    return numbers.size() < room ? numbers : numbers + " ...";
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
    put_work_row(nullptr, COLUMN_TEXT, 20, COLUMN_ADDRESS, 8, 1, nullptr);
    if (!may(rights::purchase_orders, RIGHT_DELETE)) return;
    // Who only wants to see the page would lose them, too.
    const u16 dbcur = get_thread_dbcur();
    std::string question =
        "Closed orders and completed contracts up to " + short_date(cutoff) + "\xFEleave the file for good. ";
    if (const std::string waiting = waiting_for_money(dbcur, cutoff); !waiting.empty())
        question += "Growers were not settled with yet on " + waiting +
                    ":\xFEthat stays. If they were paid otherwise, give it the code C first. ";
    if (!user_agrees((question + "Go on").c_str())) return;
    constexpr u16 progress = 19;
    put_prompt(progress, "{Purging purchase order records...}");
    for (Walk all(dbcur, gbl->poix2[dbcur]); const DMA address : all) {
        const Record order(rcredf(dbcur, address, po::file));
        if (order && is_over(order, cutoff) && !growers_wait(order) && take_out(dbcur, order, by_orders))
            list_for_purge(order, po::number);
    }
    for (Walk all(dbcur, gbl->pcontix1[dbcur]); const DMA address : all) {
        const Record contract(rcredf(dbcur, address, rec::pcontract::file));
        if (contract && fixget<u16>(contract, rec::pcontract::date) <= cutoff &&
            fixget<u16>(contract, rec::pcontract::status) & rec::pcontract::f_complete &&
            take_out(dbcur, contract, by_contracts))
            list_for_purge(contract, rec::pcontract::number);
    }
}

}  // namespace growerorders
