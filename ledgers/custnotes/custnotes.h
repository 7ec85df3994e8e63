// Credit and debit memos of customers: screen CUSTNOTES. They stand in the file of the sales invoices.
#pragma once
#include "../../trade/memos.h"

namespace custnotes
{

struct Prompts : trade::memo_pmt {
    u16 p_SM;                    // salesman
    u16 p_CA, p_CC, p_TA, p_TC;  // given back in cash, and from where; the tax. p_HC says also what one costs
};

}  // namespace custnotes

struct custnotes_static : trade::memo_static {
    custnotes::Prompts pmt;
    trade::SalesTerms terms;
    GL tax, cash;      // of the company
    u16 cash_follows;  // whatever exceeds what stands on account is given back in cash
    i64 on_account;
    u16 limit_salesman;  // the user sees the memos of his own salesmen only
    uchar tax_district[10];
};

namespace custnotes
{

class CustomerMemo final : public document::On<trade::Memo, &PWS::arms>, public trade::PricedLines
{
public:
    explicit CustomerMemo(PWS* pws);

    document::Counter counter() const override;
    bool is_hidden(MMD* memo) const override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void show_own() override;
    bool refuses() override;
    const char* says_nothing() const override
    {
        return says_nothing_of(document::cents_at(p_.p_GT, 0), Memo::says_nothing());
    }
    bool objects(document::Fate fate) override;
    bool write_own() override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;

    void enter_name();
    void enter_item();
    void enter_account();
    void enter_amount();  // any of them
    void drop_line();     // that is about to be deleted

private:
    using Filed = document::Filed;
    // As a memo
    u16 used_lines() const override { return lines(); }
    void drop_lines() override { PricedLines::drop_lines(); }
    bool brings_lines(const trade::Invoice& invoice) override
    {
        return PricedLines::brings_lines(invoice.record, trade::number_of(invoice).c_str(), own_.lines_of, "invoice");
    }
    void take_party(MMD* customer, DMA before) override;
    GL account_with(MMD* customer) const override;
    void copy_line(const Filed& invoice, u16 from, u16 to) override;
    void copy_rest(const Filed& invoice, u16 last) override;
    void follow_invoice(const trade::Invoice& invoice) override;
    void show_line(const Filed& filed, u16 line) override;
    void shown() override;
    void keep_copy() override;
    void show_totals(bool keeps_tax = false) override;
    i64 tax_on(const trade::SalesTotals& totals) const;
    trade::Goods goods_at(u16 line) const override;
    UnitPrice cost_on(const Filed& filed, u16 line) const override;
    i64 given_in_cash() const override { return document::cents_at(p_.p_CA, 0); }
    i64 given_to_certificates() const override { return paid_by_certificates(); }
    void put_sale(u16 line, const GL& account) override
    {
        put_income(line, account);
        PricedLines::put_sale(line, account);
    }
    void put_goods_account(u16 column, u16 line, const GL& account) override
    {
        document::put_account(column, line, account);  // the text says what one costs
    }
    void post_goods(document::JournalMap& map, u16 line, const trade::Goods& goods) override;
    void post_totals(document::JournalMap& map) override;
    bool allows_account(u16 prompt, u32 type) override;
    // As lines that sell
    void show_total() override { show_totals(); }
    bool takes_back() const override { return !own_.is_debit; }
    u16 take_item(MMD* item, u16 line) override;
    void follow_quantity(u16 line, i64 before, i64 now) override;
    void item_placed(u16 line, MMD* item, const trade::PriceAnswer&) override { take_costs(item, line); }

    void take_costs(MMD* item, u16 line);
    void take_cost_accounts(MMD* item, u16 line);
    void take_from_invoice(const trade::Invoice& invoice, u16 line);
    void keep_kit_price(u16 kit);
    void take_amount(u16 line);
    bool exceeds_limit() const;
};

void ini();
void start_cr();
void start_dr();

}  // namespace custnotes
