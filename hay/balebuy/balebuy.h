// Purchases of hay: screen PI of the hay edition. Each line names the farmer it is bought from, the stack it leaves and
// the one it comes to, and perhaps a trucker. All of them are owed their own part.
#pragma once
#include "../../trade/billed.h"
#include "../../trade/hay_bills.h"

namespace balebuy
{

struct Prompts : trade::hay_bill_pmt {  // p_NM: column of the farmers; p_HASH: the first one's address
    u16 p_DD;
    u16 p_TS, p_BA, p_TO, p_CT, p_SF, p_WT, p_TK, p_HA, p_HH, p_P1, p_P2;  // further columns
    u16 p_JBD, p_JBR, p_JHD, p_JHR;                                        // billed to a job, and so its hauling

    document::LineRun lines() const;  // from the first column to the last one and its links
};

}  // namespace balebuy

struct BalebuyStatic : trade::hay_bill_static {
    balebuy::Prompts pmt;
    GL scalefee_gl;
    DMA checksumDMA;  // typed for scripts of an installation
};

namespace balebuy
{

constexpr u16 most_lines = 500;

class HayPurchase final : public document::On<trade::HayBill, &PWS::Balebuy>
{
public:
    explicit HayPurchase(PWS* pws);

    void look_up(u16 prompt) override;
    void put_further_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool reverses_in_pairs() const override { return true; }
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    u16 cursor() const override { return p_.p_NM; }
    i32 search_beside(const document::Filed& filed, const document::Mapped& row) override;

    // Prompts
    void enter_name();
    void enter_stack();
    void enter_line();
    void double_line();  // when the clerk asked for it
    void enter_day();
    void keep_checksum();

private:
    u16 lines() const { return document::line_count(p_.lines()); }
    void show_totals() override;
    std::vector<DMA> named() const override;
    void terms_changed() override { show_due_day(); }

    trade::BilledColumns billed_columns() const { return {p_.p_JBD, p_.p_JBR, p_.p_AC, p_.p_FC, p_.p_JHD, p_.p_JHR}; }
    void show_due_day();
    void enter_farmer();
    void enter_trucker();
    bool take_farmer(MMD* name, u16 line, DMA before);
    void leave_others_stack(u16 line);
    void propose_price(u16 line, i64 price);
    void forget_stack(u16 line, DMA gone);
    bool is_mixed(bool is_vendor) const;
    void typed(u16 column, u16 line);
    i64 price_of_stacks(u16 line, DMA source) const;
    void price_line(u16 line);
    void follow_amount(u16 line);
    void show_hauling(u16 line);

    bool lacks_something(u16 line);
    bool is_too_light(u16 line);
    bool pays_farmer_nothing(u16 line);
    bool post_farmer(u16 line);
    bool post_trucker(u16 line);
    bool file_entry(const document::JournalMap& map, u16 payable, DMA name);
    bool move_stacks();
    bool take_back_stacks();

    bool leaves_payer();

    document::Placing placed_;
    std::map<DMA, document::FundShares> paid_by_, owed_by_;  // of each name: when he was paid, and now
};

void ini();

}  // namespace balebuy
