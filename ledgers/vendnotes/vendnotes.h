// Credit and debit memos of vendors: screen VENDNOTES. They stand in the file of the purchase invoices.
#pragma once
#include "../../trade/bought_lines.h"
#include "../../trade/memos.h"

namespace vendnotes
{

struct Prompts : trade::memo_pmt {
    u16 p_JBD, p_JBR;  // columns of the lines: billed to a job
};

}  // namespace vendnotes

struct vendnotes_static : trade::memo_static {
    vendnotes::Prompts pmt;
};

namespace vendnotes
{

class VendorMemo final : public document::On<trade::Memo, &PWS::apms>, public trade::BoughtLines
{
public:
    explicit VendorMemo(PWS* pws);

    trade::BoughtColumns bought_columns() const override;

    document::Counter counter() const override;
    void look_up(u16 prompt) override;
    void show_own() override;
    void shown() override;
    bool refuses() override;
    bool objects(document::Fate fate) override;
    bool write_own() override;

    void enter_item();

private:
    void take_from_bill(const trade::Invoice& bill, u16 line);
    void propose_freight(u16 line, i64 freight);
    std::optional<i64> share_of_freight(u16 line) const;
    void share_freight();
    bool returns_anyway(const std::vector<trade::Goods>& before, const std::vector<trade::Goods>& now,
                        const char* question) const;
    using Filed = document::Filed;
    u16 used_lines() const override { return lines(); }
    void drop_lines() override { BoughtLines::drop_lines(); }
    bool brings_lines(const trade::Invoice& invoice) override
    {
        return BoughtLines::brings_lines(invoice.record, trade::number_of(invoice).c_str(), own_.lines_of, "invoice");
    }
    void take_party(MMD* vendor, DMA before) override;
    GL account_with(MMD* vendor) const override;
    void show_totals(bool = false) override { show_total(); }
    void show_total() override;
    void copy_rest(const Filed& invoice, u16 last) override;
    void follow_invoice(const trade::Invoice& bill) override;
    trade::Goods goods_at(u16 line) const override;
    UnitPrice cost_on(const Filed& filed, u16 line) const override;
    bool is_chosen_account(u16) const override { return false; }  // it came with the line of the credited invoice
};

void ini();
void start_cr();
void start_dr();

}  // namespace vendnotes
