// Purchases of the hay brokerage: screen PI. One vendor sells hay out of his stacks, line by line, into a stack of
// ours.
#pragma once
#include "../../trade/billed.h"
#include "../../trade/hay_bills.h"
#include "rec/broker_pi.h"

namespace brokerbuy
{

struct Prompts : trade::hay_bill_pmt {
    u16 p_PO, p_OB, p_ST;  // order; a note; the stack that takes the hay
    u16 p_WT, p_BR, p_WB;  // further columns
    u16 p_JBD, p_JBR;      // billed to a job

    document::LineRun lines() const;
};

}  // namespace brokerbuy

struct BrokerbuyStatic : trade::hay_bill_static {
    brokerbuy::Prompts pmt;
    u16 owes_several;  // farmer and trucker have entries of their own
};

namespace brokerbuy
{

constexpr u16 most_lines = 100;
constexpr trade::BilledSlots billed_lines = [] {
    trade::BilledSlots slots = trade::billed_hay;
    slots.freight = rec::broker_pi::freight_entry;
    return slots;
}();

class Purchase final : public document::On<trade::HayBill, &PWS::Brokerbuy>
{
public:
    explicit Purchase(PWS* pws);

    void look_up(u16 prompt) override;
    void show_own() override;
    void shown() override { show_totals(); }
    std::string described_by() const override;
    bool is_final() override;  // others have filed it otherwise
    void keep_copy() override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    void touches_when_deleted(document::Touched& t) const override;
    bool leave_others() override;
    bool reverses(u16) const override { return false; }  // a void one leaves the books
    bool has_unvoid() const override { return false; }
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    u16 cursor() const override { return p_.p_NM; }

    // Prompts
    void enter_name();
    void enter_stack();
    void enter_line();
    void double_line();  // when the clerk asked for it

private:
    u16 lines() const { return document::line_count(p_.lines()); }
    void show_totals() override;
    std::vector<DMA> named() const override { return {rlget(nullptr, p_.p_NM, 0)}; }

    trade::BilledColumns billed_columns() const { return {p_.p_JBD, p_.p_JBR, p_.p_AC, p_.p_FC}; }
    i64 pounds_priced(u16 line) const;
    bool keeps_price(u16 line, DMA stack_before) const;
    bool takes_ton_price(u16 line);
    void tell_cut_price(u16 line) const;
    void show_amount(u16 line);
    void weigh_amount(u16 line, i64 weight_before);
    void take_tons(u16 line);
    bool was_on_scale(u16 line) const;
    bool weigh(u16 column, u16 line);
    void typed(u16 column, u16 line);

    bool counts_twice();
    bool list_on_stack(DMA stack, u16 line);
    bool drop_from_stack(DMA stack);
    bool fill_header_stack(DMA stack, i32 sign);
};

void ini();

}  // namespace brokerbuy
