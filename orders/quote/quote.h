// Quotes: screen QUOTE. They stand in the file of the sales orders and post nothing; orders and invoices made from one
// are listed on it.
#pragma once
#include "../../trade/priced_lines.h"
#include "../../trade/sales_blocks.h"
#include "rec/so.h"

namespace quote
{

class Quote final : public document::On<document::Kept, &PWS::qus>, public trade::PricedLines
{
public:
    explicit Quote(PWS* pws);

    document::Counter counter() const override { return {"quote", "qn"}; }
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
    const char* says_nothing() const override { return lines() ? nullptr : "Quote has no lines"; }
    void touches_when_deleted(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    void keep_copy() override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;
    std::string handed_back() const override;

    // Prompts
    void enter_number();
    void enter_day();
    void enter_name();
    void enter_customer_order();
    void enter_item();
    void enter_line();  // quantity, price level, price, cost or profit

private:
    bool is_order() const;  // looked at here, but kept by another screen
    // The customer
    void read_customer(DMA name, MMD* customer, DMA ship_to);
    // Lines
    void tell_dropped_parts(const std::string& typed, u16 line) const;
    void show_amount(u16 line) override;  // its profit
    void take_profit(u16 line);
    void cost_kit_of(u16 part);
    void show_total() override;
    void enter_account();
};

void ini();
void launch_ship();
void tell_order();  // that a number is that of one

}  // namespace quote
