#include "partners.h"
#include "nursery_bill.h"
#include "../../document/kept.h"
#include "../../trade/freight.h"
#include "../../trade/orders.h"
#include "deliveries.h"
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

DMA NurseryBill::purchase_order() const { return order_numbered(dbcur_, order_.number); }

// Bills that make room for the new one: of several deliveries that were sent ahead only that of the last.
std::vector<std::string> NurseryBill::earlier() const
{
    const DMA order = purchase_order();
    if (!order || is_next_delivery_) return {};
    std::vector<DMA> bills = bills_to_come(dbcur_, order, sale_->MMD_RCD->RCD_mlDMA);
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

// Each delivery has a line on the nursery's order, with the number of its bill. Messages about it replace those that the
// nursery has not read yet, and none about others. One whose bill is void, or deleted, comes again.
size_t NurseryBill::deliveries_before(const std::vector<std::string>& earlier) const
{
    const Record order(rcred(dbcur_, purchase_order()));
    const std::vector<std::string> billed = numbers_of(dbcur_, all_billed(dbcur_, purchase_order()).bills);
    for (u16 line = fdlin(order, item_po::deliveries); line; --line) {
        const std::string number = text_in(order, item_po::deliveries, line);
        if (std::ranges::count(earlier, number)) return line - 1u;
        if (number.empty() || std::ranges::count(billed, number)) return line;
    }
    return 0;
}

// A delivery that is sent again has another bill than before: a trucker who has named the old one has billed this one.
bool NurseryBill::keep_delivery(std::vector<std::string> earlier) const
{
    const std::vector<std::string> bills = numbers_of(dbcur_, all_billed(dbcur_, purchase_order()).bills);
    Record order;
    if (bills.empty() || !document::hold_other(dbcur_, purchase_order(), order) || !order) return false;
    const u16 line = u16(order_.deliveries_before + 1);
    if (const std::string before = text_in(order, item_po::deliveries, line); !before.empty())
        earlier.push_back(before);
    fdput(order, item_po::deliveries, line, bills.back().c_str());
    return trade::name_instead(dbcur_, order, earlier, bills.back()) && rcwrtd(dbcur_, order.release()) != 0;
}

bool NurseryBill::file(bool has_messages)
{
    const std::vector<std::string> before = earlier();
    order_.deliveries_before = deliveries_before(before);
    Desk desk("PI");
    for (const std::string& question : agreed_) desk.agree_to(question.c_str());
    desk.agree_to("Is this a further delivery");
    if (std::ranges::find(order_.lines, order_.nursery, &SentOrder::Line::nursery) == order_.lines.end())
        desk.agree_to("Invoice total is zero");  // who only ships is paid nothing for the goods
    const auto tell_nursery = [&] {
        return !has_messages ||
               (post_items(dbcur_, order_) && post_customer(dbcur_, order_) && post_order(dbcur_, order_));
    };
    const auto bill_anew = [&] {
        if (!drop(desk, before)) return false;
        desk.enter(p_ORDER, 1, order_.number.c_str());
        return desk.file(tell_nursery) && keep_delivery(before);
    };
    if (replace_asking(desk, "Bill for order " + order_.number, bill_anew)) return true;
    const std::string stays = before.empty() ? " has no bill, and" : " keeps its old bill, and";
    krt_tell_user(("Order " + order_.number + stays + " is not sent.\r" + desk.why()).c_str());
    return false;
}

}  // namespace partners
