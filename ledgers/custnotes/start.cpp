// Starting the screen of customers' memos: its prompts, and the accounts that its memos are posted to.
#include "custnotes.h"
#include "../../trade/sold.h"
#include "rec/company.h"

using namespace trade;

namespace custnotes
{

using namespace slots;

static constexpr Slot own_amount = own();
static constexpr Prompt prompts[] = {
    {"SI:10", &Prompts::p_NO, text(rec::item_si::number)},
    {"NM:11", &Prompts::p_NM, entry_name()},
    {"DT:12", &Prompts::p_DT, entry_date()},
    {"SM:13", &Prompts::p_SM, name(rec::item_si::salesman)},
    {"TO:14", &Prompts::p_TO, once(documents(rec::item_si::memos))},
    {"FL:16", &Prompts::p_FL, status()},
    {"DC", &Prompts::p_DC},
    {"#", &Prompts::p_POUND},
    {"BV", &Prompts::p_BV},
    {"PC+4", &document::posted_pmt::p_PC},
    {"QA:17", &Prompts::p_QO, {As::nothing, Find::own_decimals}},
    {"IN:18+3", &Prompts::p_IN,
     item(rec::item_si::item, rec::item_si::serial, rec::item_si::lot, rec::item_si::location)},
    {"HI:22+5", &Prompts::p_HI},
    {"DS:28", &Prompts::p_DS, text(rec::item_si::description)},
    {"HC:29+5", &Prompts::p_HC},
    {"UP:35", &Prompts::p_UP, numbers(rec::item_si::unit_price)},
    {"AM:36", &Prompts::p_XP, own_amount},
    {"AC:37+5", &Prompts::p_AC, posted_account(rec::item_si::income_line)},
    {"TX:43", &Prompts::p_TX, text(rec::item_si::taxable)},
    {"LV:67", &Prompts::p_PC, text(rec::item_si::price_level)},
    {"KT:68", &Prompts::p_KT, text(rec::item_si::line_code)},
    {"KP:69", &Prompts::p_KP, numbers(rec::item_si::part_price)},
    {"TA:45", &Prompts::p_TA, own_amount},
    {"TC:46+5", &Prompts::p_TC, posted_account(rec::item_si::tax_line)},
    {"CA:52", &Prompts::p_CA, own_amount},
    {"CC:53+5", &Prompts::p_CC, posted_account(rec::item_si::cash_line)},
    {"TT:59", &Prompts::p_TT, own_amount},
    {"TN:60+5", &Prompts::p_TN, posted_account(rec::item_si::total_line)},
    {"PD:66", &Prompts::p_PD, once(own_amount)},
    {"GT", &Prompts::p_GT, own_amount},
};
PROMPTS(prompts)

static constexpr int line_fields[] = {rec::item_si::ordered,     rec::item_si::shipped,    rec::item_si::moved_at,
                                      rec::item_si::income_line, rec::item_si::cost_line,  rec::item_si::stock_line,
                                      rec::item_si::tax_line,    rec::item_si::total_line, rec::item_si::cash_line};
static constexpr u16 line_relations[] = {rec::item_si::item,     rec::item_si::serial, rec::item_si::lot,
                                         rec::item_si::location, rec::item_si::memos,  rec::item_si::moved};

static constexpr Kind kind_of(u16 state)
{
    Kind own = memo_kind(state, rec::item_si::status);
    own.screen = "CUSTNOTES";
    own.file_name = "SI";
    own.title = own.menu_title = "Customer Memo";
    own.right = rights::customer_memos;
    own.file = &GBL::sifile;
    own.index = &GBL::siix1;
    own.number = rec::item_si::number;
    own.user = rec::item_si::user;
    own.entry_kind = TJ_SALES;
    own.line_fields = line_fields;
    own.line_relations = line_relations;
    return own;
}

static constexpr MemoLedger sales_ledger = {
    .credit = kind_of(rec::doc::f_credit_memo),
    .debit = kind_of(rec::doc::f_debit_memo),
    .purchases = false,
    .role = 1,
    .ordered = rec::item_si::ordered,
    .quantity = rec::item_si::shipped,
    .description = rec::item_si::description,
    .price = rec::item_si::unit_price,
    .line = rec::item_si::income_line,
    .total_line = rec::item_si::total_line,
    .cash_line = rec::item_si::cash_line,
    .terms = rec::item_si::terms,
    .company_terms = rec::company::l_customer_terms,
    .due = rec::item_si::due,
    .memos = rec::item_si::memos,
    .goods = sold_slots,
    .invoice = "sale",
    .party = "customer",
};

CustomerMemo::CustomerMemo(PWS* p)
    : On(sales_ledger, p), PricedLines(*this, own_.pmt, own_.terms, too_many_memo_lines, most_payment_lines)
{
}

Counter CustomerMemo::counter() const { return {{"custnotes", "si", own_.is_debit ? 2 : 1}, {"si", "si"}}; }

static custnotes_static& block_of(PWS* pws) { return block_in(pws, &PWS::arms, "9.0(A)", "CUSTNOTES"); }

void ini()
{
    PWS* pws = krt_pws();
    custnotes_static& b = block_of(pws);
    if (cmpb(get_screen_name(0), sales_ledger.credit.screen) != 0) return;
    if (!start_posted(pws, b, sales_ledger.credit.right)) return;
    choose_memo(pws, b, sales_ledger);
    CustomerMemo m(pws);
    map_prompts(m, prompts);
    b.limit_salesman = sees_own_sales_only(b, sales_ledger.credit.right);
    b.total_account = company_account(b.company_defaults, rec::company::l_receivable);
    b.usual_account = company_account(b.company_defaults, rec::company::l_income);
    b.tax = company_account(b.company_defaults, rec::company::l_sales_tax);
    b.cash = company_account(b.company_defaults, rec::company::l_receipts_cash);
    if (!b.cash.gl) b.cash = company_account(b.company_defaults, rec::company::l_cash);
    begin_posted(m);
}

void start_cr() { start_memo<CustomerMemo>(block_of(krt_pws()), false); }
void start_dr() { start_memo<CustomerMemo>(block_of(krt_pws()), true); }

}  // namespace custnotes
