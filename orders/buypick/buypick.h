// Open purchase orders that become purchase invoices, many at a time: screen BUYPICK.
#pragma once
#include "../../trade/bought_lines.h"
#include "../../trade/order_picks.h"
#include "../../trade/vendors.h"

namespace buypick
{

struct Prompts : trade::picks_pmt {
    u16 p_ID, p_VI, p_VN;  // whose orders; his number of the shown invoice; ours, in the list
    u16 p_A, p_B, p_C;     // boxes, bunches and stems of a line
    u16 p_FA;              // the trucker's freight
};

}  // namespace buypick

struct buypick_static : trade::picks_static {
    buypick::Prompts pmt;
    GL expense;  // of lines without an account, as on the vendor's other bills
};

namespace buypick
{

// Links of a line in the list: the item, its account with centres and job, serial number, lot and place.
enum : size_t { l_item, l_account, l_parts = l_account + 6, links_of_line = l_parts + 3 };

class Selection final : public document::On<trade::OrderPicks, &PWS::ppos>, public trade::BoughtLines
{
public:
    explicit Selection(PWS* pws);

    trade::BoughtColumns bought_columns() const override;

    document::Counter counter() const override { return {"pi", "pi"}; }
    void show_total() override;
    void enter_amount();  // a column of the lines, or the head of the invoice

private:
    using Picked = trade::Picked;
    u16 role() const override { return 2; }
    DMA vendor() const override { return own_.shown_party; }
    u16 first_prompt() const override { return p_.p_ID; }
    u16 day_prompt() const override { return p_.p_DT; }
    u16 item_prompt() const override { return p_.p_IN; }
    void enter_column() override { enter_amount(); }
    void take_account(u16 line, const GL& account) override;
    std::vector<std::pair<u16, int>> columns() const override;
    std::vector<std::pair<u16, int>> list_columns() const override;
    std::vector<u16> links() const override;
    std::array<u16, 4> goods() const override { return {l_item, l_parts, l_parts + 1, l_parts + 2}; }
    Picked take_order(MMD* order) override;
    bool takes(MMD* order) const override;
    i64 freight_of(MMD* order) const;
    i64 invoice_total(MMD* order) const;  // with its freight
    void propose_numbers(std::vector<Picked>& list) const override;
    std::string why_not(const Picked& picked) const override;
    std::string doubt_about(const Picked& picked) const override;
    bool make(const Picked& picked, document::Making& invoice) override;
    void print() override;
};

void ini_G_buypick();

}  // namespace buypick
