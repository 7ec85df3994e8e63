// Receipts from customers: screen CR.
#pragma once
#include "../../trade/payments.h"
#include "rec/cr.h"

namespace cashin
{

struct Prompts : document::posted_pmt {
    u16 p_OO, p_RT, p_CC, p_CN, p_RA, p_CM, p_RD;
    u16 p_SI, p_DS, p_AM, p_DP, p_DA, p_NA, p_IA;  // columns of the lines

    document::LineRun lines() const { return {p_SI, u16(p_IA + 7)}; }
};

}  // namespace cashin

struct cashin_static : document::posted_static {
    cashin::Prompts pmt;
    GL glar, glcash, glsdisc, Rgllay, Rglinc;
    GL cash_shown;    // glcash when the screen was emptied
    GL Rglcustgross;  // of the customer's lines without an invoice
    GL of_customer;   // the same, as long as the clerk typed no other
    i64 custbal;
    u16 is_AR;            // the name is a customer
    u16 fixed_cr_amount;  // the received amount was typed: what the lines leave of it stands on the first one
};

namespace cashin
{

class Receipt final : public trade::PayingDocument
{
public:
    explicit Receipt(PWS* pws);

    document::Counter counter() const override { return {"cr", "no", nullptr, nullptr}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void keep_defaults() override;
    void show_own() override;
    std::string described_by() const override;
    bool is_final() override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate) override;
    bool objects(document::Fate fate) override;
    void keep_copy() override;
    void resolve_key(u16 prompt) override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;

    // Prompts
    void did_it_change();
    void enter_name();
    void enter_account();
    void enter_amount();
    void enter_invoice();
};

cashin_static* started();  // null until the screen has started
Receipt receipt();
void ini();
trade::Payments payments();

void keep_discount_account(u16 line, const GL& account);
void show_customer(MMD* name);  // address, and the account of lines without an invoice; null = a stranger
i64 owed_by(const document::Posted& m, DMA name);
bool drop_balance(document::Posted& m, i64 owed);         // that Enter had filled in on the first line
std::string shown_number(const trade::Invoice& invoice);  // as its line names it
void tell_invoice_of_another(document::Posted& m, DMA customer);
void update_unapplied_line(document::Posted& m, bool at_filing = false);
bool keeps_rest(const document::Posted& m);    // the first line has what the others leave of the received amount
bool is_overspent(const document::Posted& m);  // it was lowered after the invoices were chosen
bool is_receivable(const document::Posted& m, DMA account);
bool closed_a_layaway(document::Posted& m);
bool close_layaways(document::Posted& m);

}  // namespace cashin
