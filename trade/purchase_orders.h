// Purchase orders, which two editions keep on screens of their own. They post nothing; items, their parts and jobs list
// the orders that name them, and invoices are made from what is still open.
#pragma once
#include "bought_lines.h"
#include "orders.h"
#include "rec/item_po.h"
#include "vendors.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct order_pmt : kept_pmt {
    u16 p_POUND;  // the vendor's address
    u16 p_ST, p_SD, p_LI, p_TR, p_SV, p_TA, p_NC, p_OO, p_GT;
    u16 p_QO, p_ND, p_IN, p_DS, p_UC, p_XC, p_AC;  // columns of the lines
};

struct OrderLabels {  // of the lines, which stand elsewhere in each edition
    const char *ordered, *open, *item, *words, *cost, *amount, *account;
};
constexpr auto purchase_order_prompts(const OrderLabels& l)
{
    using namespace slots;
    return std::array{Prompt{"PO:9", &order_pmt::p_NO, text(rec::item_po::number)},
                      Prompt{"DT:11", &order_pmt::p_DT, day(rec::item_po::date)},
                      Prompt{"NM:10", &order_pmt::p_NM, name(rec::item_po::vendor)},
                      Prompt{"#", &order_pmt::p_POUND},
                      Prompt{"ST:13", &order_pmt::p_ST, name(rec::item_po::ship_to)},
                      Prompt{"SD", &order_pmt::p_SD, once(day(rec::item_po::sd))},
                      Prompt{"CD", once(day(rec::item_po::cd))},
                      Prompt{"LI", &order_pmt::p_LI, once(day(rec::item_po::last_invoice))},
                      Prompt{"TR:20", &order_pmt::p_TR, text(rec::item_po::terms)},
                      Prompt{"SV:21", &order_pmt::p_SV, text(rec::item_po::ship_via)},
                      Prompt{"FL:23", &order_pmt::p_FL, status()},
                      Prompt{l.ordered, &order_pmt::p_QO, quantities(rec::item_po::ordered)},
                      Prompt{l.open, &order_pmt::p_ND, quantities(rec::item_po::open)},
                      Prompt{l.item, &order_pmt::p_IN,
                             item(rec::item_po::item, rec::item_po::serial, rec::item_po::lot, rec::item_po::location)},
                      Prompt{l.words, &order_pmt::p_DS, text(rec::item_po::description)},
                      Prompt{l.cost, &order_pmt::p_UC, prices(rec::item_po::unit_cost)},
                      Prompt{l.amount, &order_pmt::p_XC},
                      Prompt{l.account, &order_pmt::p_AC,
                             accounts(rec::item_po::line_account, rec::item_po::line_pc2, rec::item_po::line_pc3,
                                      rec::item_po::line_pc4, rec::item_po::line_job)},
                      Prompt{"GT", &order_pmt::p_GT, own()},
                      Prompt{"TA:22+5", &order_pmt::p_TA, account(rec::item_po::total_account)},
                      Prompt{"CO:26", text(rec::item_po::co)},
                      Prompt{"OB:15", text(rec::item_po::header)},
                      Prompt{"FR", text(rec::item_po::kind)},
                      Prompt{"NC", &order_pmt::p_NC, text(rec::item_po::invoices_left)},
                      Prompt{"CC:24", text(rec::item_po::cycle)},
                      Prompt{"OO:14", &order_pmt::p_OO, text(rec::item_po::oo)}};
}

}  // namespace trade

struct buyorders_static : document::kept_static {
    trade::order_pmt pmt;
    trade::PayableAccounts owed;
    GL expense;  // of the next line without an account
    term_struct terms;
};

namespace trade
{

class PurchaseOrder final : public On<Kept, &PWS::pos>, public BoughtLines
{
public:
    explicit PurchaseOrder(PWS* pws);

    BoughtColumns bought_columns() const override;

    Counter counter() const override { return {"po", "po"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    const char* says_nothing() const override;
    void touches(Touched& t) const override;
    bool write_own() override;
    bool take_back(Fate) override;
    bool objects(Fate) override { return leaves_bill("Delete"); }
    void begin_copy() override { count_anew(*this, trade::purchase_orders, p_.p_NC); }
    void keep_copy() override;
    i32 search_own(const Filed& filed, u16 prompt) override;
    void show_total() override;

    void enter_name();
    void enter_terms();
    void enter_day() { enter_order_day(*this, {p_.p_SD}); }
    void enter_account();
    void enter_item();
    void double_line();

private:
    VendorHead head() const { return {p_.p_ST, p_.p_TR, p_.p_SV, p_.p_TA}; }
    Quantity counted(u16 line) const override;
    void typed(u16 column, u16 line) override;
    bool is_ordered() const override { return true; }
    bool leaves_bill(const char* verb) const;

    DrawnState drawn_;
};

void start_purchase_orders(std::span<const Prompt> table, ctext version);

}  // namespace trade
#pragma GCC visibility pop

// What their programs offer to screens and other libraries. Order answers the one on the screen.
#define PURCHASE_ORDER_ENTRIES(Order)                                                                              \
    STANDARD_ENTRIES, ENTRY_AS(11, "order", Shared::number), ENTRY_AS(12, "date", Shared::run<&Order::enter_day>), \
        ENTRY_AS(13, "name", Shared::run<&Order::enter_name>),                                                     \
        ENTRY_AS(14, "inventory", Shared::run<&Order::enter_item>),                                                \
        ENTRY_AS(15, "account", Shared::run<&Order::enter_account>),                                               \
        ENTRY_AS(16, "terms", Shared::run<&Order::enter_terms>),                                                   \
        ENTRY_AS(17, "quantity", Shared::run<&Order::enter_line>), SHARED_ENTRY(18, savescreen),                   \
        SHARED_ENTRY(19, savefile), SHARED_ENTRY(20, did_it_change),                                               \
        SERVICE_AS(21, "buyorders_mmd", Shared::next_record)
