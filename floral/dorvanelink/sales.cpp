#include "sales.h"
#include "../../trade/delivered.h"
#include "../../trade/invoices.h"
#include "rec/doc.h"
#include "rec/item_si.h"

namespace partners
{

static bool is_paid(u16 dbcur, const trade::Delivery& one)
{
    const auto has_money = [=](DMA at) { return trade::read_invoice(dbcur, at).flags() & rec::doc::f_paid; };
    return !one.invoices.empty() && std::ranges::all_of(one.invoices, has_money);
}

std::vector<Sale> sales_with(u16 dbcur, const std::set<DMA>& invoices)
{
    std::vector<Sale> sales;
    std::set<DMA> orders;
    for (const DMA at : invoices) {
        const Record order(rcredf(dbcur, rlget(Record(rcred(dbcur, at)), rec::item_si::order, 1), gbl->sofile[dbcur]));
        if (!order) sales.push_back({{{at}, {}}});
        if (!order || !orders.insert(order->MMD_RCD->RCD_mlDMA).second) continue;
        const bool comes_again = trade::has_deliveries(order);
        Sale all;
        for (const auto& [number, one] : trade::deliveries(dbcur, order)) {
            const bool is_meant = std::ranges::any_of(one.invoices, [&](DMA own) { return invoices.contains(own); });
            if (comes_again && is_meant)
                sales.push_back({one});
            else if (!comes_again && (is_meant || is_paid(dbcur, one)))
                all.push_back(one);
        }
        if (!comes_again) sales.push_back(all);
    }
    return sales;
}

Sale paid_of(u16 dbcur, Sale sale)
{
    std::erase_if(sale, [dbcur](const trade::Delivery& one) { return !is_paid(dbcur, one); });
    return sale;
}

}  // namespace partners
