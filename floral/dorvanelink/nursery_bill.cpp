#include "partners.h"
#include "nursery_bill.h"
#include "../../trade/delivered.h"
#include "../../trade/deliveries.h"
#include "../../trade/freight.h"
#include "../../trade/orders.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "run.h"
#include "unseen.h"
#include "walk.h"

namespace partners
{

using document::Desk;
using document::text_in;
using namespace rec;

namespace
{

enum : u16 { p_NUMBER = 9, p_ORDER = 12 };

std::vector<std::string> numbers_of(u16 dbcur, const std::vector<DMA>& bills)
{
    std::vector<std::string> numbers;
    for (const DMA at : bills) numbers.push_back(text_in(Record(rcred(dbcur, at)), item_pi::number));
    return numbers;
}

bool drop(Desk& desk, const std::vector<std::string>& bills)
{
    return std::ranges::all_of(bills, [&](const std::string& number) {
        desk.enter(p_NUMBER, 1, number.c_str());
        return desk.end('D');
    });
}

}  // namespace

std::vector<DMA> bills_to_come(u16 dbcur, DMA purchase_order, MMD* sale)
{
    if (!trade::has_deliveries(sale)) return trade::bills_of(dbcur, purchase_order);
    std::vector<DMA> bills;
    for (const auto& [number, one] : trade::deliveries(dbcur, sale))
        for (const trade::Billed& by : one.billed)
            if (one.invoices.empty() && by.order == purchase_order)
                bills.insert(bills.end(), by.bills.begin(), by.bills.end());
    std::erase_if(bills, [dbcur](DMA at) { return trade::is_given_back(dbcur, at); });
    return bills;
}

DMA NurseryBill::purchase_order() const { return order_numbered(dbcur_, order_.number); }

// Bills that make room for the new one: of several deliveries that were sent ahead only that of the last.
std::vector<std::string> NurseryBill::earlier() const
{
    const DMA order = purchase_order();
    if (!order || is_next_delivery_) return {};
    std::vector<DMA> bills = bills_to_come(dbcur_, order, sale_);
    if (trade::is_standing(sale_, trade::sales_orders) && bills.size() > 1) bills = {bills.back()};
    return numbers_of(dbcur_, bills);
}

bool NurseryBill::may_come()
{
    const std::vector<std::string> bills = earlier();
    if (bills.empty()) return true;
    is_next_delivery_ = trade::is_standing(sale_, trade::sales_orders) &&
                        agrees(
                            "What was sent of this standing order is not invoiced yet.\rIs this its next delivery?"
                            "\r\r          [YES] for the next one     [NO] to correct the last one");
    if (is_next_delivery_) return true;
    const Turn turn;
    Desk desk("PI");
    if (rehearse_asking(desk, "Bill for order " + order_.number, [&] { return drop(desk, bills); })) {
        agreed_ = desk.agreed();
        return true;
    }
    krt_tell_user(("Order " + order_.number + " keeps its old bill, and is not sent.\r" + desk.why()).c_str());
    return false;
}

bool NurseryBill::file(bool has_messages)
{
    const std::vector<std::string> before = earlier();
    Desk desk("PI");
    for (const std::string& question : agreed_) desk.agree_to(question.c_str());
    desk.agree_to("Is this a further delivery");
    if (std::ranges::find(order_.lines, order_.nursery, &SentOrder::Line::nursery) == order_.lines.end())
        desk.agree_to("Invoice total is zero");  // who only ships is paid nothing for the goods
    const auto tell_nursery = [&] {
        return post_items(dbcur_, order_) && post_customer(dbcur_, order_) && post_order(dbcur_, order_);
    };
    const auto bill_anew = [&] {
        if (!drop(desk, before)) return false;
        desk.enter(p_ORDER, 1, order_.number.c_str());
        if (!desk.file()) return false;
        const Record order(rcred(dbcur_, purchase_order()));
        const DMA bill = trade::bills_of(dbcur_, purchase_order()).back();
        if (trade::is_standing(order, trade::purchase_orders)) order_.delivery = trade::delivery_of(dbcur_, bill);
        return (!has_messages || tell_nursery()) &&
               trade::name_instead(dbcur_, order, before, text_in(Record(rcred(dbcur_, bill)), item_pi::number));
    };
    if (replace_asking(desk, "Bill for order " + order_.number, bill_anew)) return true;
    const std::string stays = before.empty() ? " has no bill, and" : " keeps its old bill, and";
    krt_tell_user(("Order " + order_.number + stays + " is not sent.\r" + desk.why()).c_str());
    return false;
}

}  // namespace partners
