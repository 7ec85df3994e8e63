// Open sales orders that become invoices, many at a time: screen SALESPICK.
#pragma once
#include "../../trade/order_picks.h"
#include "../../trade/priced_lines.h"
#include "../../trade/sales_orders.h"

namespace salespick
{

struct Prompts : trade::picks_pmt {
    u16 p_DI, p_LI;  // date of all invoices; when the shown order was made
    u16 p_TA;        // tax in the list
};

}  // namespace salespick

struct salespick_static : trade::picks_static {
    salespick::Prompts pmt;
    trade::SalesTerms terms;         // of the customer whose order is shown
    GL receivable, cash, card, tax;  // the company's
    u16 parts_told;                  // that some goods need serial numbers
    u16 limit_salesman;              // to his own orders
};

namespace salespick
{

// Texts of the list.
enum : int {
    f_ship_via = 64,
    f_header,
    f_customer_po,
    f_quantities,
    f_words,
    f_levels,
    f_prices,
    f_taxable,
    f_amounts,
    f_level,
    f_tax_rate,
    f_terms,
    f_tax,
    f_date,
    f_total,
    f_number,
    f_ordered_on,
    f_codes,
    f_part_prices,
    f_open,
    f_version
};
// Relations of the list: the order, whom it is for, salesman, where it goes; accounts of the tax and of the total.
enum : size_t { h_salesman = 2, h_ship_to, h_tax, h_tax_centre, h_receivable, h_receivable_centre };
// Links of a line there: the item; accounts of the sale, the cost and the stock, each with centres and job; serial
// number, lot and place.
enum : size_t {
    l_item,
    l_account,
    l_cost = l_account + 6,
    l_stock = l_cost + 6,
    l_parts = l_stock + 6,
    links_of_line = l_parts + 3
};

class Selection final : public document::On<trade::OrderPicks, &PWS::psos>, public trade::PricedLines
{
public:
    explicit Selection(PWS* pws);

    document::Counter counter() const override { return {"si", "si"}; }
    void show_total() override;
    void enter_line();  // a column of the lines, or the date of one invoice or of all
    void enter_wanted_item();

private:
    using Picked = trade::Picked;
    // As a list of orders
    u16 role() const override { return 1; }
    u16 first_prompt() const override { return p_.p_ED; }
    u16 day_prompt() const override { return p_.p_DI; }
    u16 item_prompt() const override { return p_.p_IN; }
    void enter_column() override { enter_line(); }
    std::vector<std::pair<u16, int>> columns() const override;
    std::vector<std::pair<u16, int>> list_columns() const override;
    std::vector<u16> links() const override;
    std::array<u16, 4> goods() const override { return {l_item, l_parts, l_parts + 1, l_parts + 2}; }
    bool takes(MMD* order) const override;
    Picked take_order(MMD* order) override;
    void order_opened() override;
    void take_account(u16 line, const GL& account) override { put_income(line, account); }
    std::string overspent_certificate(const Picked& picked) const;
    std::string unpaid_kit(const Picked& picked) const;
    std::string why_not_to_customer(const Picked& picked) const;
    std::string why_not(const Picked& picked) const override;
    std::string doubt_about(const Picked& picked) const override
    {
        return trade::unsent_order(dbcur, Record(rcredf(dbcur, picked.order(), file())));
    }
    bool make(const Picked& picked, document::Making& invoice) override;
    void print() override;
    // As lines that sell
    DMA party() const override { return own_.shown_party; }
    void item_placed(u16 line, MMD* item, const trade::PriceAnswer&) override;
    bool is_agreed(u16, Sold) const override { return true; }

    void date_listed();
    void read_customer();
    trade::SalesTotals totals();
    void put_picked_totals(Picked& picked);
    std::vector<u16> lines_without_parts() const;

    std::vector<DMA> packed_;  // orders of this run, whose goods leave now
};

void ini_G_salespick();

}  // namespace salespick
