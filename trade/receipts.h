// Receipts from customers: screen CR. Each edition has a program of its own over them, which says where the columns of
// its lines stand and how a line pays its document.
#pragma once
#include "payments.h"
#include "rec/cr.h"

#pragma GCC visibility push(default)
namespace trade::receipts
{

struct Prompts : posted_pmt {
    u16 p_OO, p_RT, p_CC, p_CN, p_RA, p_CM, p_RD;
    u16 p_SI, p_DS, p_AM, p_DP, p_DA, p_NA, p_IA;  // columns of the lines
    u16 p_SK;                                      // the same: stacks, in the hay editions

    LineRun lines() const { return {p_SI, u16(p_IA + 7)}; }
};

struct Labels {  // of the lines, which stand elsewhere in each edition
    const char *words, *amount, *percent, *discount, *net, *account;
    const char* stack = "SK?";  // in the hay editions
};
constexpr auto prompts_with(const Labels& l)
{
    using namespace slots;
    return std::array{Prompt{"NO:8", &Prompts::p_NO, text(rec::cr::number)},
                      Prompt{"DT:9", &Prompts::p_DT, entry_date()},
                      Prompt{"NM:11", &Prompts::p_NM, entry_name()},
                      Prompt{"FL:21", &Prompts::p_FL, status()},
                      Prompt{"BV", &Prompts::p_BV},
                      Prompt{"PC+4", &Prompts::p_PC},
                      Prompt{"OO:12", &Prompts::p_OO, address(rec::cr::name_block)},
                      Prompt{"RT", &Prompts::p_RT, amounts(rec::cr::cash_line)},
                      Prompt{"CC:15+5", &Prompts::p_CC, posted_account(rec::cr::cash_line)},
                      Prompt{"CN:13", &Prompts::p_CN, text(rec::cr::customer_check)},
                      Prompt{"RA:22", &Prompts::p_RA, amounts(rec::cr::cash_line)},
                      Prompt{"CM", &Prompts::p_CM, text(rec::cr::memo)},
                      Prompt{"RD", &Prompts::p_RD, once({As::nothing, Find::fixed_day, rec::cr::reconciled_on})},
                      Prompt{"SI:25", &Prompts::p_SI, documents(rec::cr::document)},
                      Prompt{l.words, &Prompts::p_DS, text(rec::cr::description)},
                      Prompt{l.amount, &Prompts::p_AM, amounts(rec::cr::line, -1)},
                      Prompt{l.percent, &Prompts::p_DP, numbers(rec::cr::disc_percent)},
                      Prompt{l.discount, &Prompts::p_DA, amounts(rec::cr::disc_line)},
                      Prompt{l.net, &Prompts::p_NA, own()},
                      Prompt{l.account, &Prompts::p_IA, posted_account(rec::cr::line)},
                      Prompt{l.stack, &Prompts::p_SK, documents(rec::cr::stack)}};
}

}  // namespace trade::receipts

struct cashin_static : document::posted_static {
    trade::receipts::Prompts pmt;
    GL glar, glcash, glsdisc, Rgllay, Rglinc;
    GL cash_shown;    // glcash when the screen was emptied
    GL Rglcustgross;  // of the customer's lines without an invoice
    GL of_customer;   // the same, as long as the clerk typed no other
    i64 custbal;
    u16 is_AR;            // the name is a customer
    u16 fixed_cr_amount;  // the received amount was typed: what the lines leave of it stands on the first one
};

namespace trade::receipts
{

inline constexpr int line_fields[] = {rec::cr::line, rec::cr::disc_line, rec::cr::cash_line, rec::cr::applied};
inline constexpr u16 line_relations[] = {rec::cr::document};
inline constexpr Kind kind = {
    .screen = "CR",
    .file_name = "CR",
    .title = "Cash Receipt",
    .menu_title = "Cash Receipt",
    .number_word = "receipt",
    .right = rights::receipts,
    .refile_right = RIGHT_REFILE,
    .end_right = RIGHT_VOID | RIGHT_DELETE_POSTED,
    .file = &GBL::crfile,
    .index = &GBL::crix1,
    .number = rec::cr::number,
    .status = {.at = rec::cr::status, .once = ~0u},
    .in_company_money = true,
    .user = rec::cr::user,
    .entry_kind = TJ_RECEIPT,
    .line_fields = line_fields,
    .line_relations = line_relations,
};

class Receipt : public On<PayingDocument, &PWS::crs>
{
public:
    explicit Receipt(PWS* pws, const Kind& kind = receipts::kind);

    Counter counter() const override { return {"cr", "no"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void put_further_defaults() override;
    void keep_defaults() override;
    void show_own() override;
    Payments columns() const override;
    bool refuses() override;
    bool refuses_invoice_of_another();
    void touches(Touched& t) const override;
    void touches_along(std::set<DMA>& links) const override;
    bool write_own() override;
    bool take_back(Fate) override;
    bool objects(Fate fate) override;
    void keep_copy() override;
    void resolve_key(u16 prompt) override;
    Invoice invoice_numbered(const std::string& number, u16 line) override;
    u16 place(const Invoice& invoice, u16 line, bool is_listed) override;
    bool place_alone(const Invoice& invoice, u16 line, bool is_listed = false) override;
    void drop_line(u16 line) override;
    void pay_on_account(u16 line) override;
    u16 take_number(const std::string& number, u16 line) override;
    std::string why_refused(u16 line) override;
    i64 balance_of(DMA name) const override;
    OpenDocuments open_documents() const override;
    u16 cleared_on() const override { return p_.p_RD; }
    const char* why_final() const override;
    bool is_spent() const override;
    void balance() override;
    void propose_anew(u16 line) override;

    // What each edition has of its own
    virtual bool lists_bills() const { return true; }      // of customers who are vendors, too
    virtual void placed(const Invoice&, u16) {}            // on a line
    virtual bool pays_for_others() const { return true; }  // else their invoices are refused
    virtual u16 line_for_rest();                           // that has what the others leave of the received amount
    virtual void begin_rest(u16 line);                     // on a new line

    // Who gets what of the money (receipt_money.cpp)
    i64 money_left(u16 except = 0) const;  // of what was received, by all lines but this one
    std::optional<i64> money_for(u16 line) const;
    bool is_rest(u16 line) const;  // what the others leave stands there
    bool keeps_rest() const;
    bool is_unapplied(u16 line) const;  // it is called so, also where nobody is named, and the money is income
    bool keeps_money(u16 line) const;   // it is still the customer's, whatever the clerk has called it
    bool is_overspent() const;          // less was received than the lines take
    bool is_money_said(u16 line) const;
    Invoice sharing(u16 line) const;
    void pay_named(const Invoice& invoice, u16 line);
    void share_left();
    void carry_rest();
    void receive_all();      // what the lines come to
    u16 line_typed() const;  // whose money the clerk is at; 0 = none
    void move_cursor(int lines);
    bool pays_balance() const;    // the first line, as Enter on its empty invoice fills it
    bool drop_balance();          // takes that line out; false: it is none
    void take_percent(u16 line);  // as it was typed
    void take_account(u16 line);

    // Prompts
    void did_it_change();
    void enter_name();
    void enter_account();
    void enter_amount();  // received, or of a line
    void enter_received();
    void enter_money(u16 column, u16 line);
    void pay_with_discount(u16 line);
    void correct_filed(u16 line, const std::function<void()>& change);
    void enter_invoice();
};

Payments payments();

// A program's screen starts in two steps; between them it may change what the company says.
bool prepare(PWS* pws, ctext library);  // false: it is another screen, or the user lacks the right
void begin(Receipt& m, std::span<const Prompt> table, u16 stacks = 0);  // their prompt, where it has no label

void keep_discount_account(u16 line, const GL& account);
void show_customer(MMD* name);  // address, and the account of lines without an invoice; null = a stranger
GL account_without_invoice(const Posted& m, bool comes_back);  // of a line; the money was taken back, or comes in
i64 owed_by(const Posted& m, DMA name);
std::string shown_number(const Invoice& invoice);  // as its line names it
void tell_invoice_of_another(Posted& m, DMA customer);
constexpr char unapplied[] = "Unapplied";
bool is_receivable(const Posted& m, DMA account);
bool is_for_customers(const Posted& m, DMA account);  // or what they have paid ahead
bool closed_a_layaway(const Posted& m);
bool refuses_closed_layaway(Posted& m);
bool close_layaways(Posted& m);
bool user_hands_over(const Posted& m, const Payments& p);  // what is paid now; somebody else may have bought it

}  // namespace trade::receipts
#pragma GCC visibility pop
