#include "freight.h"
#include "../document/links.h"
#include "delivered.h"
#include "order_lines.h"
#include "rec/doc.h"
#include "rec/item_pi.h"
#include "rec/item_so.h"
#include "sales_orders.h"
#include "walk.h"

namespace trade
{

namespace pi = rec::item_pi;

static constexpr char between[] = ", ";

bool is_truckers(MMD* bill) { return !is_blank(fdget(bill, pi::truckers, 1)); }

static bool stands(MMD* bill) { return !(fixget<u16>(bill, pi::status) & (rec::doc::f_void | rec::doc::f_memo)); }

static i64 agreed_on(MMD* order) { return s8btd(fdget(order, rec::item_po::freight_total, 1)); }

// ---- Orders

bool has_freight(u16 dbcur, MMD* order, MMD* sale)
{
    namespace so = rec::item_so;
    if (agreed_on(order)) return true;
    const DMA nursery = rlget(order, rec::item_po::vendor, 1);
    for (u16 line = 1; sale && line <= rllin(sale, so::item); ++line)
        if (s8btd(fdget(sale, so::agreed_freight, line)) && grower_of(dbcur, sale, line) == nursery) return true;
    return false;
}

bool has_freight(u16 dbcur, MMD* order)
{
    const std::string sale = sale_behind(text_in(order, rec::item_po::number));
    return has_freight(dbcur, order, Record(rcred(dbcur, find_text(dbcur, gbl->soix1[dbcur], sale.c_str()))));
}

std::vector<DMA> orders_brought_with(u16 dbcur, MMD* order)
{
    const DMA own = order->MMD_RCD->RCD_mlDMA;
    std::vector<DMA> all = orders_at_nurseries(dbcur, sale_behind(text_in(order, rec::item_po::number)));
    return std::ranges::find(all, own) == all.end() ? std::vector{own} : all;
}

// ---- Bills

std::vector<std::string> bills_named(const std::string& truckers)
{
    std::vector<std::string> all;
    for (size_t at = 0, end = 0; end != truckers.npos; at = end + std::strlen(between)) {
        end = truckers.find(between, at);
        all.push_back(truckers.substr(at, end == truckers.npos ? end : end - at));
    }
    return all;
}

std::string naming(const std::vector<std::string>& bills)
{
    std::string all;
    for (const std::string& one : bills) all += (all.empty() ? "" : between) + one;
    return all;
}

static bool names_any(MMD* truckers, const std::vector<std::string>& bills)
{
    if (!truckers) return false;
    const std::vector<std::string> named = bills_named(text_in(truckers, pi::truckers));
    return std::ranges::find_first_of(named, bills) != named.end();
}

std::vector<DMA> truckers_bills(u16 dbcur, MMD* order)
{
    if (!order) return {};
    const DMA own = order->MMD_RCD->RCD_mlDMA;
    std::vector<std::string> nurserys;
    std::vector<DMA> all, others;
    for (const DMA brought : orders_brought_with(dbcur, order))
        for (Walk bills(dbcur, gbl->piix5[dbcur], brought); const DMA at : bills) {
            const Record bill(rcred(dbcur, at));
            if (bill && !is_truckers(bill) && brought == own)  // also a void one, which was typed anew
                nurserys.push_back(text_in(bill, pi::number));
            else if (bill && is_truckers(bill) && stands(bill))
                (brought == own ? all : others).push_back(at);
        }
    for (const DMA at : others)
        if (names_any(Record(rcred(dbcur, at)), nurserys)) all.push_back(at);
    std::ranges::sort(all);  // by their age
    return all;
}

Record bill_for_freight(u16 dbcur, MMD* order, DMA but)
{
    if (is_standing(order, purchase_orders) || !has_freight(dbcur, order)) return {};
    for (Walk bills(dbcur, gbl->piix5[dbcur], order->MMD_RCD->RCD_mlDMA); const DMA at : bills)
        if (Record bill(at == but ? nullptr : rcred(dbcur, at));
            bill && stands(bill) && sbtol(fdget(bill, pi::freight_line, 1)))
            return bill;
    for (const DMA at : truckers_bills(dbcur, order))
        if (at != but) return Record(rcred(dbcur, at));
    return {};
}

i64 freight_to_come(u16 dbcur, MMD* order, DMA but)
{
    return order && agreed_on(order) && !bill_for_freight(dbcur, order, but) ? agreed_on(order) : 0;
}

i64 freight_to_come(u16 dbcur, const std::vector<std::string>& bills, DMA but)
{
    i64 sum = 0;
    for (const std::string& number : bills) {
        const Record bill(rcred(dbcur, find_text(dbcur, gbl->piix1[dbcur], number.c_str())));
        if (bill) sum += freight_to_come(dbcur, Record(rcred(dbcur, rlget(bill, pi::order, 1))), but);
    }
    return sum;
}

bool name_instead(u16 dbcur, MMD* order, const std::vector<std::string>& former, const std::string& number)
{
    std::vector<DMA> naming_them;
    for (const DMA brought : orders_brought_with(dbcur, order))
        for (Walk bills(dbcur, gbl->piix5[dbcur], brought); const DMA at : bills)
            if (names_any(Record(rcred(dbcur, at)), former)) naming_them.push_back(at);
    for (const DMA at : naming_them) {
        Record bill;
        if (!hold_other(dbcur, at, bill)) return false;
        if (!bill) continue;
        std::vector<std::string> named;
        for (const std::string& one : bills_named(text_in(bill, pi::truckers))) {
            const std::string& now = std::ranges::find(former, one) == former.end() ? one : number;
            if (std::ranges::find(named, now) == named.end()) named.push_back(now);
        }
        fdput(bill, pi::truckers, 1, naming(named).c_str());
        if (!rcwrtd(dbcur, bill.release())) return false;
    }
    return true;
}

}  // namespace trade
