// Purchases of hay: screen PI of the hay edition. Each line names the farmer it is bought from, the stack it leaves and
// the one it comes to, and perhaps a trucker. All of them are owed their own part.
#pragma once
#include "../../document/posted.h"
#include "../../trade/owed_parts.h"
#include "../../trade/vendors.h"

namespace balebuy
{

struct Prompts : document::posted_pmt {  // p_NM: column of the farmers
    u16 p_HASH;                          // the first one's address
    u16 p_VI, p_TR, p_DD, p_TN, p_FC, p_PD, p_FA, p_TT, p_PB;
    u16 p_IN, p_TS, p_BA, p_QR, p_TO, p_CT, p_UP, p_AM, p_AC, p_SF, p_DS, p_WT, p_TK, p_HA, p_HH, p_P1, p_P2;

    document::LineRun lines() const;  // from the first column to the last one and its links
};

}  // namespace balebuy

struct BalebuyStatic : document::posted_static {
    balebuy::Prompts pmt;
    trade::PayableAccounts owed;
    GL line_gl, inventory_gl, freight_gl, scalefee_gl;
    term_struct gblterms;
    i64 paid;         // by checks
    DMA checksumDMA;  // typed for scripts of an installation
    u16 hold_flag;    // a farmer's invoices wait for authorization
};

namespace balebuy
{

constexpr u16 most_lines = 500;

class HayPurchase final : public document::On<document::Posted, &PWS::Balebuy>
{
public:
    explicit HayPurchase(PWS* pws);

    document::Counter counter() const override { return {"pi", "pi"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void put_further_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    const char* says_nothing() const override;
    void touches(document::Touched& t) const override;
    void touches_when_deleted(document::Touched& t) const override;
    bool leave_others() override;
    bool has_effect() const override { return own_.record && !is_void(); }
    bool reverses_in_pairs() const override { return true; }
    void comes_back() override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    bool objects(document::Fate fate) override;
    void keep_copy() override;
    u16 cursor() const override { return p_.p_NM; }
    i32 search_own(const document::Filed& filed, u16 prompt) override;
    i32 search_beside(const document::Filed& filed, const document::Mapped& row) override;
    std::vector<DMA> parties_of(const document::Filed& filed) const override;

    // Prompts
    void enter_number();
    void enter_name();
    void enter_stack();
    void enter_line();
    void enter_account();
    void enter_terms();
    void double_line();  // when the clerk asked for it
    void enter_day();
    void keep_checksum();

private:
    u16 lines() const { return document::line_count(p_.lines()); }
    bool is_paid_at_once() const { return own_.gblterms.terms_flags & TERMS_CASH; }

    void take_terms(ctext terms);
    void show_due_day();
    void enter_farmer();
    void enter_trucker();
    bool take_farmer(MMD* name, u16 line);
    bool is_mixed(bool is_vendor, u16 line) const;
    void typed(u16 column, u16 line);
    void price_line(u16 line);
    void follow_amount(u16 line);
    void show_hauling(u16 line);
    void show_totals();

    bool lacks_something(u16 line);
    bool leaves_paid_names();
    bool post_farmer(u16 line);
    bool post_trucker(u16 line);
    bool file_entry(const document::JournalMap& map, DMA name);
    bool settle();
    bool move_stacks();
    bool take_back_stacks();

    document::Placing placed_;
    std::map<DMA, i64> paid_;  // to each name, by what was on file
};

void ini();

}  // namespace balebuy
