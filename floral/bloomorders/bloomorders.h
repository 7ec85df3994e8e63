// Sales orders: screen SO. They post nothing; items and their parts list the orders that take them, and invoices are made
// from what is still open.
#pragma once
#include "../../document/priced_lines.h"
#include "rec/so.h"

namespace bloomorders
{

struct Prompts : document::sales_pmt {
    u16 p_POUND;    // the customer's address
    u16 p_PERCENT;  // the page
    u16 p_OO, p_PO, p_SM, p_ST, p_BR, p_SV, p_TR, p_FR, p_NC, p_SD, p_CD, p_LI, p_TA, p_QT, p_SU, p_SX, p_GT;
    u16 p_MA, p_SF, p_XD, p_S2;  // columns: where the goods of a line come from
};

}  // namespace bloomorders

struct orderdesk_static : document::kept_static {
    bloomorders::Prompts pmt;
    document::SalesTerms terms;
    GL receivable;              // of orders whose customer has no account of his own
    GL customer_receivable;     // he has
    i64 credit_limit, balance;  // 0 = no limit
    DMA place;                  // from which he is usually served
    u16 limit_salesman;         // the user sees the orders of his own salesmen only
    u16 po_required, credit_warned, box_pricing;
    u16 written;  // now, and not only looked at: it goes to the printer
};

namespace bloomorders
{

class Order final : public document::Kept, public document::PricedLines
{
public:
    explicit Order(PWS* pws);

    document::Counter counter() const override { return {"so", "so", nullptr, nullptr}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    const char* taken_by(ctext number) const override;
    bool is_hidden(MMD* order) const override;
    void put_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    void keep_copy() override;
    void after_filing() override;

    void show_total() override;

    // Prompts
    void enter_number();
    void enter_name();
    void enter_terms();
    void enter_account();
    void enter_customer_order();
    void enter_quote();
    void enter_interval();
    void enter_item();
    void enter_line();  // a column of the lines

private:
    // The customer
    void read_customer(MMD* name, MMD* customer);
    void take_customer(MMD* customer);
    bool passes_hold(MMD* customer);
    void offer_ship_to(MMD* customer, bool may_fill);
    void take_tax_rate();
    void show_terms(ctext terms);
    void show_receivable();
    // Where an order comes from
    DMA chosen_quote();
    DMA named_quote();
    void take_quote(DMA quote);

    // Lines
    void show_amount(u16 line) override;
    void item_placed(u16 line, MMD* item, const document::PriceAnswer& answer) override;
    DMA usual_place() const override { return own_.place; }
    void take_column(u16 column, u16 line);
    void take_ordered(u16 line);
    void find_sources(u16 line, MMD* item);
    void warn_of_limit();

    bool list_on_quote(bool listed);

    orderdesk_static& own_;
    const Prompts& p_;
};

orderdesk_static* started();  // null until the screen has started
Order current();
void ini();
void launch_ship();

}  // namespace bloomorders
