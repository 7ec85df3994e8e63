// Purchase invoices: screen PI. What was bought, on which order, what is owed for it and what came into stock.
#pragma once
#include "../../trade/bought_lines.h"
#include "../../document/posted.h"
#include "../../trade/bills.h"
#include "../../trade/orders.h"

namespace billdesk
{

struct Prompts : document::posted_pmt {
    u16 p_POUND;                                   // the vendor's address
    u16 p_VI, p_PO, p_TR, p_SV;                    // his own number; the order
    u16 p_QO, p_QR, p_IN, p_DS, p_UP, p_AM, p_AC;  // columns of the lines: ordered, received ...
    u16 p_A, p_B, p_C;                             // the same at a florist's: boxes, bunches and stems
    u16 p_OF;                                      // there a trucker may bill the freight of another's order
    u16 p_JBD, p_JBR;                              // billed to a job
    u16 p_FA, p_FC, p_PD, p_TT, p_TN;              // freight and its account, paid, total and where it is owed
};

}  // namespace billdesk

struct billdesk_static : document::posted_static {
    billdesk::Prompts pmt;
    trade::PayableAccounts owed;
    GL expense, freight;  // of lines without an account
    term_struct payment;
    i64 paid;            // by checks and receipts
    DMA allowed;         // he is on hold, and may be dealt with this time
    u64 order_as_taken;  // 0 = none was taken over
    DMA lines_of;        // the order that has brought the lines
};

namespace billdesk
{

class Bill final : public document::On<trade::MovingDocument, &PWS::pis>, public trade::BoughtLines
{
public:
    explicit Bill(PWS* pws);

    trade::BoughtColumns bought_columns() const override;

    document::Counter counter() const override { return {"pi", "pi"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void show_own() override;
    std::string described_by() const override;
    bool refuses() override;
    bool is_overtaken() const override;
    const char* says_nothing() const override;
    void touches(document::Touched& t) const override;
    void touches_when_deleted(document::Touched& t) const override;
    bool leave_others() override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    const trade::GoodsSlots* goods_slots() const override;
    bool objects(document::Fate fate) override;
    void keep_copy() override;
    std::string told_as_filed() const override { return order_beside_; }
    i32 search_own(const document::Filed& filed, u16 prompt) override;
    void show_total() override;

    // Prompts
    void enter_number();
    void enter_vendor_number();
    void enter_name();
    bool passes_hold(MMD* vendor);
    void enter_terms();
    void enter_account();
    void enter_order();
    void enter_item();
    void take_freight();

private:
    trade::BillHead head() const { return {p_.p_VI, p_.p_NM}; }
    void take_terms(ctext terms);
    void change_terms(const std::string& terms);
    void take_vendor(MMD* vendor, DMA before);  // the name that stood there
    void bring_vendor(MMD* vendor, DMA before);
    void typed(u16 column, u16 line) override;
    bool is_paid_at_once() const { return own_.payment.terms_flags & TERMS_CASH; }

    DMA choose_order() const;
    void take_order_head(MMD* order, DMA former);
    void buy_as_ordered(MMD* order, u16 line);
    void take_order(MMD* order, DMA former);
    Record order_named(DMA address) const;
    bool draw_on_order();
    bool is_for_freight() const;
    bool user_bills_freight(MMD* order) const;
    bool user_bills_further(MMD* order) const;
    bool charges_freight_again(ctext what) const;

    // What speaks against filing it
    bool leaves_payer(), has_incomplete_line(), refuses_vendor_on_hold(), refuses_order(), lacks_account();
    bool leaves_billed_lines(), brings_what_goes_back(), brings_machine_again();
    bool refuses_less_than_was_credited(), charges_freight_anew(), refuses_changed_order(), refuses_number_again();
    bool refuses_what_order_brought();

    std::string order_beside_;  // that has the same goods open, as it is told
};

void ini();

}  // namespace billdesk
