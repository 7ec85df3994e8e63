// What the lines of an invoice may promise: no more than there is, where the firm says so, and no more than a gift
// certificate is worth.
#pragma once
#include "../../trade/sold.h"

struct invoicedesk_static;

namespace bloominvoice
{

class Invoice;
struct Prompts;

class Supply
{
public:
    explicit Supply(Invoice& invoice);

    void sell_what_is_there(u16 line);
    void hold_to_certificate(u16 column, u16 line);

    bool refuses_missing_goods();
    bool refuses_sold_meanwhile(const std::vector<trade::Goods>& now) const;
    bool refuses_beyond_part(u16 line);  // more than its lot or place has
    bool refuses_overspent_certificate();
    bool refuses_rest_of_certificate();  // beyond what the sale comes to
    bool refuses_certificate_without_number();
    bool refuses_certificate_as_card();
    bool refuses_spent_certificate();  // that was sold here, for less now
    bool user_sells_anyway(const std::vector<trade::Missing>& missing, const char* question);

private:
    bool user_takes_put_by() const;
    i64 may_leave(MMD* item, u16 line) const;
    bool cut_to_stock(u16 line);
    void tell_cut();
    std::vector<trade::Goods> goods_on_screen() const;
    i64 left_on_certificate(u16 line) const;

    Invoice& m_;
    invoicedesk_static& own_;
    const Prompts& p_;
};

}  // namespace bloominvoice
