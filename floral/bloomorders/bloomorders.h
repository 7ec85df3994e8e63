// Sales orders: screen SO. They post nothing; items and their parts list the orders that take them, and invoices are
// made from what is still open.
#pragma once
#include "../../trade/orders.h"
#include "../../trade/party_heads.h"
#include "../../trade/seed/priced_seed.h"
#include "../../trade/seed/shipped_seed.h"
#include "../../trade/sales_blocks.h"
#include "rec/so.h"

namespace bloomorders
{

class Order final : public document::On<document::Kept, &PWS::sos>, public seed::PricedSeed
{
public:
    explicit Order(PWS* pws);

    document::Counter counter() const override { return {"so", "so"}; }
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
    bool is_overtaken() const override;
    const char* says_nothing() const override { return lines() ? nullptr : "Order has no lines"; }
    bool objects(document::Fate fate) override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    void begin_copy() override
    {
        if (!own_.sells_seed) trade::count_anew(*this, trade::sales_orders, p_.p_NC);
    }
    void keep_copy() override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;
    void after_filing() override;

    void show_total() override;

    // Prompts
    void enter_number();
    void enter_name();
    void enter_terms();
    void enter_day();
    void enter_account();
    void enter_customer_order();
    void enter_quote();
    void enter_interval();
    void enter_item();
    void enter_line();  // a column of the lines
    void double_line();

private:
    // The customer
    void read_customer(MMD* name, MMD* customer);
    void read_tax();
    void take_customer(MMD* customer);
    bool passes_hold(MMD* customer);
    bool passes_hold_of(DMA quote);
    bool user_takes_quote(DMA quote) const;
    bool stays_for_nurseries(const char* verb) const;  // theirs do, and the user thinks better of it
    // Where an order comes from
    DMA chosen_quote();
    DMA named_quote();
    trade::PartyHeads heads_for(DMA quote) const;
    void take_quote(DMA quote);

    // Lines
    bool has_gone(u16 line) const;  // some of it
    void open_item_anew(u16 line);  // or kit, with its parts
    void item_placed(u16 line, MMD* item, const trade::PriceAnswer& answer) override;
    DMA usual_place() const override { return own_.place; }
    bool shares_boxes() const override { return own_.box_pricing; }
    void take_column(u16 column, u16 line);
    bool has_own_price(u16 line) const;
    Shared terms_for_any(u16 line) const;
    void take_ordered(u16 line);
    void begin_next_line();
    void follow_kit(u16 part, i64 before) override;
    void take_open(u16 line);
    void find_sources(u16 line, MMD* item);
    void leave_sources(u16 line, DMA before);  // of the item that stood there
    void take_along(u16 column, u16 line, DMA former);
    void warn_of_limit();
    i64 still_to_bill() const;

    bool list_on_quote(bool listed);

    // Seed
    void show_seed_order();
    bool write_seed_order();
    i64 gone_when_filed(u16 line) const;  // as the line counts now
    std::vector<u16> seed_lines_on_file() const;
    void enter_ordered_seed();
    void open_seed_anew(u16 line, u16 was);  // as which it was filed; 0: it is new
    void take_ordered_seed(u16 line);
    void take_measure(u16 line);

    trade::DrawnState drawn_;
    bool was_complete_ = false;  // an order of seed
    Record filed_seed_;
    std::vector<u16> seed_lines_;  // where each stood on it
};

void ini();
void launch_ship();

}  // namespace bloomorders
