// Checks to vendors and everybody else: screen CD. Each edition has a program of its own over them.
#pragma once
#include "payments.h"
#include "rec/cd.h"

#pragma GCC visibility push(default)
namespace trade::checks
{

constexpr GoodsSlots bought_slots = {
    rec::cd::quantity, rec::cd::moved_at, rec::cd::moved, rec::cd::item, rec::cd::serial, 0, 0, 0, rec::cd::line};

struct Prompts : posted_pmt {
    u16 p_OO, p_CA, p_CT, p_CC, p_MM, p_IV, p_DY, p_LI, p_RD;        // the prompt behind p_OO: the payee's own block
    u16 p_QU, p_IN, p_PI, p_DS, p_AM, p_DP, p_DA, p_NA, p_IA, p_DN;  // columns of the lines
    u16 p_SK;                                                        // the same: stacks, in the hay brokerage

    LineRun lines() const { return {p_QU, u16((on_screen(p_DN) ? p_DN : p_IA) + 5)}; }
};

constexpr auto common_prompts()
{
    using namespace slots;
    return std::array{Prompt{"NO:10", &Prompts::p_NO, text(rec::cd::number)},
                      Prompt{"DT", &Prompts::p_DT, entry_date()},
                      Prompt{"NM:11", &Prompts::p_NM, entry_name()},
                      Prompt{"FL", &Prompts::p_FL, status()},
                      Prompt{"BV", &Prompts::p_BV},
                      Prompt{"PC+4", &Prompts::p_PC},
                      Prompt{"OO+1", &Prompts::p_OO, address(rec::cd::name_block)},
                      Prompt{"CA+1", &Prompts::p_CA, amounts(rec::cd::cash_line, -1)},
                      Prompt{"CT", &Prompts::p_CT},
                      Prompt{"CC:16+5", &Prompts::p_CC, posted_account(rec::cd::cash_line)},
                      Prompt{"RD", &Prompts::p_RD, once({As::nothing, Find::fixed_day, rec::cd::reconciled_on})},
                      Prompt{"QU:26", &Prompts::p_QU, numbers(rec::cd::quantity)},
                      Prompt{"PI:29", &Prompts::p_PI, documents(rec::cd::document)},
                      Prompt{"DS:30", &Prompts::p_DS, text(rec::cd::description)},
                      Prompt{"AM:31+1", &Prompts::p_AM, amounts(rec::cd::line)},
                      Prompt{"DP:33", &Prompts::p_DP, numbers(rec::cd::disc_percent)},
                      Prompt{"DA:34+1", &Prompts::p_DA, amounts(rec::cd::disc_line, -1)},
                      Prompt{"NA:36+1", &Prompts::p_NA, own()},
                      Prompt{"IA:38+5", &Prompts::p_IA, posted_account(rec::cd::line)}};
}
// The prompts of a program's own screen, and those that all have.
template <size_t Count>
constexpr auto with_common(const std::array<Prompt, Count>& own)
{
    constexpr auto common = common_prompts();
    return [&]<size_t... I, size_t... J>(std::index_sequence<I...>, std::index_sequence<J...>)
    {
        return std::array{common[I]..., own[J]...};
    }
    (std::make_index_sequence<common.size()>(), std::make_index_sequence<Count>());
}

}  // namespace trade::checks

struct cashout_static : document::posted_static {
    trade::checks::Prompts pmt;
    DMA recurDMA;   // template that this check was started from
    u16 last_paid;  // ... and when it had been used last
    GL glap;        // what is owed to the payee
    GL glcash;      // bank account
    GL cash_shown;  // ... when the screen was emptied
    GL glpdisc, glsdisc;
    GL gllay;          // money put by that is given back
    GL glvendgross;    // of the next line without an invoice
    i64 vendbal;       // what the payee is owed
    u16 is_AP;         // the payee is a vendor
    u16 check_series;  // of the bank account; 0 = accounts without one
    u16 allow_si;      // customers' documents are listed, too
    u16 pays_held;     // somebody has agreed to pay what is on hold
};

namespace trade::checks
{

constexpr char on_account[] = "On Account";  // a line that pays what the vendor is owed
constexpr char not_a_vendor[] = "Name is not a vendor. Use an expense\naccount, not Accounts Payable";

inline constexpr int line_fields[] = {rec::cd::line, rec::cd::disc_line, rec::cd::cash_line, rec::cd::moved_at,
                                      rec::cd::applied};
inline constexpr u16 line_relations[] = {rec::cd::document, rec::cd::item, rec::cd::serial, rec::cd::moved};
inline constexpr Kind kind = {
    .screen = "CD",
    .file_name = "CD",
    .title = "Cash Disbursement",
    .menu_title = "Cash Disb",
    .number_word = "check",
    .taken_word = "Disbursement",
    .forms = {{{'1', "iat116"}}},
    .right = rights::checks,
    .refile_right = RIGHT_REFILE,
    .end_right = RIGHT_VOID,
    .file = &GBL::cdfile,
    .index = &GBL::cdix1,
    .number = rec::cd::number,
    .status = {.at = rec::cd::status, .once = ~0u},
    .in_company_money = true,
    .user = rec::cd::user,
    .entry_kind = TJ_CHECK,
    .line_fields = line_fields,
    .line_relations = line_relations,
};

class Check : public On<PayingDocument, &PWS::cds>
{
public:
    explicit Check(PWS* pws, const Kind& kind = checks::kind);

    Counter counter() const override;
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    const char* taken_by(ctext number) const override;
    void put_defaults() override;
    void keep_defaults() override;
    void show_own() override;
    Payments columns() const override;
    bool refuses() override;
    void touches(Touched& t) const override;
    bool write_own() override;
    bool take_back(Fate fate) override;
    const GoodsSlots* goods_slots() const override;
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
    void propose_anew(u16 line) override;

    // What each edition has of its own
    virtual bool pays_for_others() const { return true; }          // else their invoices are passed over
    virtual u16 placed(const Invoice&, u16 line) { return line; }  // there; answers the last line used
    virtual void drop_hay(u16) {}                                  // that belonged to another invoice

    void start_recurring();
    void show_what_stands_there();  // the payee's invoices, or the journal entry
    void pay_own_parts();           // of the invoices on the lines, to whom is paid now

    // Prompts
    void did_it_change();
    void enter_payee();
    void enter_account();
    void enter_item();
    void enter_amount();
};

Payments payments();

// A program's screen starts in two steps; between them it may change what the company says.
bool prepare(PWS* pws, ctext library);  // false: it is another screen, or the user lacks the right
void begin(Check& m, std::span<const Prompt> table);

void take_vendor(cashout_static& b, MMD* vendor);  // null: the payee is none
GL usual_for(u16 dbcur, DMA payee, MMD* company);  // of a line that says nothing else
void forget_payee(cashout_static& b);
void find_check_series();
void take_number_of_account(Posted& m);  // its own next check
void show_totals();
void count_goods(u16 line);  // an item without a quantity is one: its money would move without goods
void show_payee(MMD* name);
bool may_pay(Posted& m, DMA name);  // a vendor on hold is asked about
i64 owed_to(const Posted& m, DMA name);
bool pays_balance(i64 owed);              // the first line, as Enter on its empty invoice fills it
void take_payee(Posted& m, DMA address);  // with the address that the payee wants checks sent to
bool may_pay_hold(const Invoice& invoice, const std::string& notice = "Invoice status is HOLD, don't pay");
std::string invoice_number(const Invoice& invoice);
void show_like(Posted& m, const Filed& filed);  // payee, lines and money, without invoices
void stamp_template(Posted& m, MMD* original);  // used by the check on the screen
DMA template_of(Posted& m);                     // whose newest check that is; 0 = of none
bool is_due_again(MMD* original);               // that check is void
void forget_newest(MMD* original);              // as before its newest check
bool make_due_again(Posted& m, Fate fate);      // what the filed check was made from, when it ends

}  // namespace trade::checks
#pragma GCC visibility pop
