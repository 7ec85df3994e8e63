// What other documents charge to a job, and what was ordered for it.
#include "job.h"
#include "rec/item_po.h"
#include "rec/item_so.h"

using namespace trade;

namespace job
{

namespace
{

namespace rj = rec::job;

struct Sum {  // of one document
    const Charge* first;
    i64 quantity = 0, cost = 0, to_bill = 0;
    u32 lines = 0, billed = 0;
};

}  // namespace

std::vector<Charge> Job::all_charges() const
{
    return own_.record ? charges_to(dbcur, own_.record) : std::vector<Charge>();
}

void Job::show_charges(const std::vector<Charge>& charges)
{
    std::vector<Sum> sums;
    i64 cost = 0, to_bill = 0;
    for (const Charge& charge : charges) {
        if (sums.empty() || sums.back().first->document != charge.document) sums.push_back({&charge});
        Sum& sum = sums.back();
        sum.quantity += charge.quantity;
        sum.cost += charge.cost;
        sum.to_bill += charge.to_bill;
        ++sum.lines;
        sum.billed += charge.billed_on != 0;
        cost += charge.cost;
        to_bill += charge.to_bill;
    }
    const struct {
        Charge::Kind kind;
        u16 caption, description, cost, to_bill, billed;
    } groups[] = {{Charge::labour, p_.p_TT, p_.p_TTD, p_.p_TTC, p_.p_TTA, p_.p_TTB},
                  {Charge::items, p_.p_GJ, p_.p_GJD, p_.p_GJC, p_.p_GJA, p_.p_GJB},
                  {Charge::purchase, p_.p_PI, p_.p_PID, p_.p_PIC, p_.p_PIA, p_.p_PIB}};
    for (const auto& group : groups) {
        Columns columns;
        for (const Sum& sum : sums) {
            if (sum.first->kind != group.kind) continue;
            columns.begin_row();
            columns.add(group.caption, sum.first->caption);
            columns.link(group.caption, sum.first->document);
            columns.add(group.description, sum.first->description);
            columns.add(group.cost, std::to_string(sum.cost));
            columns.add(group.to_bill, std::to_string(sum.to_bill));
            columns.add(group.billed, sum.billed == sum.lines ? "Yes" : sum.billed ? "Part" : "No");
            if (group.kind == Charge::labour) columns.add(p_.p_TTH, std::to_string(sum.quantity / 100));
        }
    }
    put_cents(p_.p_AS, 0, cost, "0");
    put_cents(p_.p_AC, 0, to_bill, "0");
}

void Job::show_orders()
{
    namespace po = rec::item_po;
    namespace so = rec::item_so;
    MMD* const job = own_.record;
    Columns bought;
    for (const bool done : {false, true})  // what is still expected comes first
        for (u16 n = 1; n <= rllin(job, rj::purchase_orders); ++n) {
            const DMA address = rlget(job, rj::purchase_orders, n);
            const Record order(address ? rcredf(dbcur, address, gbl->pofile[dbcur]) : nullptr);
            const bool is_done = order && fixget<u16>(order, po::status) & (STATUS_VOID | STATUS_CLOSED);
            if (!order || is_done != done || !names(order, po::line_job, own_.address)) continue;
            bought.begin_row();
            bought.add(p_.p_PO, text_in(order, po::number) + "-" + linked_name(dbcur, order, po::vendor));
            bought.link(p_.p_PO, address);
            bought.add(p_.p_POR, done ? checked_box : open_box);
        }
    Columns billed;
    i64 total = 0;
    for (u16 n = 1; n <= rllin(job, rj::sales_orders); ++n) {
        const DMA address = rlget(job, rj::sales_orders, n);
        const Record order(address ? rcredf(dbcur, address, gbl->sofile[dbcur]) : nullptr);
        if (!order) continue;
        const i64 amount = billed_by(order);
        billed.begin_row();
        billed.add(p_.p_SO, text_in(order, so::number));
        billed.link(p_.p_SO, address);
        billed.add(p_.p_BA, std::to_string(amount));
        total += amount;
    }
    put_cents(p_.p_AP, 0, total, "0");
}

// ---- Line by line

void Job::open_details(Charge::Kind kind)
{
    if (own_.expanded) return close_details();
    const u16 sources[] = {p_.p_TT, p_.p_GJ, p_.p_PI};
    own_.expanded = sources[kind];
    show_details(kind, all_charges());
    page(u16(details_page + u16(kind)));
}

void Job::show_details(Charge::Kind kind, const std::vector<Charge>& charges)
{
    const struct {
        u16 caption, description, quantity, cost, to_bill, billed;
    } pages[] = {{p_.p_TTX, p_.p_TXD, p_.p_TXH, p_.p_TXC, p_.p_TXA, p_.p_TXB},
                 {p_.p_GJX, p_.p_GXD, p_.p_GXQ, p_.p_GXC, p_.p_GXA, p_.p_GXB},
                 {p_.p_PIX, p_.p_PXD, 0, p_.p_PXC, p_.p_PXA, p_.p_PXB}};
    const auto& shown = pages[kind];
    Columns columns;
    for (const Charge& charge : charges) {
        if (charge.kind != kind) continue;
        const Record item(kind == Charge::items && charge.item ? rcred(dbcur, charge.item) : nullptr);
        columns.begin_row();
        columns.add(shown.caption, kind == Charge::items ? (item ? text_in(item, 1) : "") : charge.caption);
        columns.link(shown.caption, kind == Charge::items ? charge.item : charge.document);
        columns.add(shown.description, charge.description);
        if (shown.quantity) columns.add(shown.quantity, std::to_string(charge.quantity / 100));
        columns.add(shown.cost, std::to_string(charge.cost));
        columns.add(shown.to_bill, std::to_string(charge.to_bill));
        columns.add(shown.billed, charge.billed_on ? checked_box : open_box);
    }
}

void Job::close_details()
{
    page(charges_page);
    own_.expanded = 0;
    pws->G_action = EXIT_NONE;
}

}  // namespace job
