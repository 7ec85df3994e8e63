// Quotes: screen QUOTE. They stand in the file of the sales orders and post nothing; orders and invoices made from one
// are listed on it.
#pragma once
#include "../../document/goods.h"
#include "../../document/kept.h"
#include "../../document/orders.h"
#include "../../document/pricing.h"
#include "rec/so.h"

namespace quote
{

struct Prompts : document::kept_pmt {
    u16 p_POUND;    // the customer's address
    u16 p_PERCENT;  // the page
    u16 p_OO, p_SM, p_ST, p_EX, p_NC, p_TR, p_SV, p_SO, p_GT, p_TT, p_TP, p_TA;
    u16 p_QO, p_IN, p_DS, p_PC, p_UC, p_UP, p_PP, p_TX, p_AC;  // columns of the lines
    u16 p_KT, p_KP;                                            // kind of a kit's line, price of its part

    document::LineRun lines() const { return {p_QO, u16(p_AC + 5)}; }
    document::LineRun kit_lines() const { return {std::min(p_KT, p_KP), std::max(p_KT, p_KP)}; }
};

}  // namespace quote

struct quote_static : document::kept_static {
    quote::Prompts pmt;
    GL receivable, income;    // of the total; of the next line
    i64 after_discount;       // of the customer's prices
    i64 usual_tax, tax_rate;  // 100 % = 1,000,000
    u16 limit_salesman;       // the user sees the quotes of his own salesmen only
    uchar price_level[10], cust_taxable;
};

namespace quote
{

constexpr u16 most_lines = 500;

// Lines of a kit, as KT names them. One priced as a whole has parts without prices.
enum : uchar { KIT = '1', PART_OF_WHOLE = '2', PART_OF_GIFT = '3', PART_PRICED = '4', PART_BY_HAND = '5' };

class Quote final : public document::Kept
{
public:
    explicit Quote(PWS* pws);

    document::Counter counter() const override { return {"quote", "qn", nullptr, nullptr}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    const char* taken_by(ctext number) const override;
    bool is_hidden(MMD* quote) const override;
    bool is_final() override;
    bool objects(document::Fate) override;
    void put_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    void keep_copy() override;
    std::string handed_back() const override;
    u16 cursor() const override { return p_.p_NM; }

    // Prompts
    void enter_number();
    void enter_name();
    void enter_customer_order();
    void enter_item();
    void enter_line();  // quantity, price level, price, cost or profit

private:
    bool is_order() const;  // looked at here, but kept by another screen
    // The customer
    Record customer() const;
    void read_customer(MMD* customer);
    void take_customer(MMD* customer);
    DMA listed_by_customer_order(const uchar* wanted);
    i64 tax_rate_of(MMD* customer) const;
    // Lines
    void price_line(u16 line, MMD* item, bool is_new);
    void price_again(u16 line);
    document::Goods leaving(u16 line) const;
    void place_price(u16 line, const document::PriceAnswer& answer);
    void warn_of_shortage(MMD* item, i64 quantity);
    void show_profit(u16 line);
    void take_profit(u16 line);
    void show_total();
    void insert_line(u16 line);
    void remove_parts(u16 line);
    u16 expand_kit(MMD* kit, u16 header);
    bool is_beyond_last(u16 line);
    void give_defaults(u16 line);
    void enter_account();
    u16 take_item(MMD* item, u16 line);
    void go_on_from_item(MMD* item, u16 line, u16 last);

    quote_static& own_;
    const Prompts& p_;
};

quote_static* started();  // null until the screen has started
Quote current();
void ini();
void launch_ship();

// What a quote comes to. One column each, read by line; both the screen's and a filed one's.
struct Totals {
    i64 sum = 0, taxable = 0, cost = 0;
    i64 tax(i64 rate) const { return document::share(taxable, rate, 1'000'000); }
};
struct LineValues {
    i64 quantity, price, cost, part_price;
    uchar kind;
    bool is_taxed;
};
// A kit sold by its parts comes to what they come to; set_kit_price hears of it.
Totals add_up(u16 lines, const std::function<LineValues(u16)>& at,
              const std::function<void(u16, i64)>& set_kit_price = {});

}  // namespace quote
