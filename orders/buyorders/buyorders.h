// Purchase orders: screen PO. They post nothing; items, their parts and jobs list the orders that name them, and
// invoices are made from what is still open.
#pragma once
#include "../../document/kept.h"
#include "rec/po.h"

namespace buyorders
{

struct Prompts : document::kept_pmt {
    u16 p_POUND;  // the vendor's address
    u16 p_ST, p_SD, p_TR, p_SV, p_TA, p_NC, p_OO, p_GT;
    u16 p_QO, p_ND, p_IN, p_DS, p_UC, p_XC, p_AC;  // columns of the lines

    document::LineRun lines() const { return {p_QO, u16(p_AC + 5)}; }
};

}  // namespace buyorders

struct buyorders_static : document::kept_static {
    buyorders::Prompts pmt;
    GL payable, alternate, cash;  // accounts of the total, by the kind of terms
    GL expense;                   // of the next line without an account
    term_struct terms;
};

namespace buyorders
{

constexpr u16 most_lines = 500;

class Order final : public document::Kept
{
public:
    explicit Order(PWS* pws);

    document::Counter counter() const override { return {"po", "po", nullptr, nullptr}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate) override;
    void keep_copy() override;

    // Prompts
    void enter_name();
    void enter_terms();
    void enter_account();
    void enter_item();
    void enter_line();  // quantity, cost, amount or words

private:
    // The vendor
    void take_vendor(MMD* vendor);
    void offer_ship_to(MMD* vendor, bool may_fill);
    // The total's account
    void read_terms();
    GL& account_of_terms();
    bool fits_terms(const GL& account);
    // Lines
    void open_item(MMD* item, const DMA (&parts)[3], u16 line);
    void go_on_from_item(MMD* item, u16 line);
    void show_amount(u16 line);
    void show_total();

    buyorders_static& own_;
    const Prompts& p_;
};

buyorders_static* started();  // null until the screen has started
Order order();
void ini();

}  // namespace buyorders
