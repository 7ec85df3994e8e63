// The invoice as a whole: its table of prompts, an empty one, one from file, and how it looks in lists.
#include "bloominvoice.h"
#include "../../trade/sales_orders.h"
#include "print.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/hay_si.h"
#include "rec/name.h"
#include "rec/seed_si.h"

using namespace trade;

namespace bloominvoice
{

using namespace slots;
namespace si = rec::item_si;

static constexpr Prompt prompts[] = {
    {"SI:9", &Prompts::p_NO, text(si::number)},
    {"DT", &Prompts::p_DT, entry_date()},
    {"NM:11", &Prompts::p_NM, entry_name()},
    {"FL:28", &Prompts::p_FL, status()},
    {"BV?", &Prompts::p_BV},
    {"GP+4?", &posted_pmt::p_PC},
    {"#", &Prompts::p_POUND},
    {"%?", &Prompts::p_PERCENT},
    {"OO", &Prompts::p_OO, address(si::one_time_address)},
    {"SO:12", &Prompts::p_SO, once(documents(si::order))},
    {"PO", &Prompts::p_PO, text(si::customer_po)},
    {"TR", &Prompts::p_TR, text(si::terms)},
    {"SV", &Prompts::p_SV, text(si::ship_via)},
    {"OB?", &Prompts::p_OB, text(si::header)},
    {"OD", &Prompts::p_OD, once(day(si::order_date))},
    {"SD?", &Prompts::p_SD, once(day(si::ship_date))},
    {"DD?", &Prompts::p_DD, once(day(si::due))},
    {"SM:16?", &Prompts::p_SM, name(si::salesman)},
    {"ST:13?", &Prompts::p_ST, name(si::ship_to)},
    {"TO:29?", &Prompts::p_TO, once({As::nothing, Find::documents, si::memos})},
    {"RE?", &Prompts::p_RE, {As::nothing, Find::documents, si::source}},
    {"CR?", &Prompts::p_CR, once({As::nothing, Find::documents, si::payments})},
    {"FO?", &Prompts::p_FO, text(si::fo)},
    {"T1?", &Prompts::p_T1, text(si::t1)},
    {"T2?", text(si::t2)},
    {"T3?", text(si::t3)},
    {"XR?", &Prompts::p_XR, own()},
    {"SID?", &Prompts::p_SID, text(si::station)},

    {"QO:31", &Prompts::p_QO, quantities(si::ordered)},
    {"QS:32", &Prompts::p_ND, quantities(si::shipped)},
    {"IN:33+3", &Prompts::p_IN, item(si::item, si::serial, si::lot, si::location)},
    {"DS:38", &Prompts::p_DS, text(si::description)},
    {"PC", &Prompts::p_PC, text(si::price_level)},
    {"UP:40+1", &Prompts::p_UP, prices(si::unit_price)},
    {"BXP:42?", &Prompts::p_BOXED},
    {"BXN:50?", &Prompts::p_BOX},
    {"AM+1", &Prompts::p_XP, amounts(si::income_line, -1)},
    {"AC:52+5", &Prompts::p_AC, posted_account(si::income_line)},
    {"UC", &Prompts::p_UC, own()},
    {"KT", &Prompts::p_KT, text(si::line_code)},
    {"KP", &Prompts::p_KP, numbers(si::part_price)},
    {"HC:61+5", &Prompts::p_HC, posted_account(si::cost_line)},
    {"HI:67+5", &Prompts::p_HI, posted_account(si::stock_line)},
    {"TX", &Prompts::p_TX, text(si::taxable)},
    {"+-?", &Prompts::p_MARK, text(si::markers)},
    {"FP?", &Prompts::p_FP, prices(si::fp)},
    {"SF:46?", &Prompts::p_SF, {As::nothing, Find::names, si::ship_from}},
    {"XD:47?", &Prompts::p_XD, {As::nothing, Find::names, si::cross_dock}},
    {"S2:48?", &Prompts::p_S2, {As::nothing, Find::names, si::second_source}},
    {"UM?", &Prompts::p_UM, text(rec::seed_si::unit)},
    {"HP?", &Prompts::p_HP, text(rec::seed_si::package)},
    {"TK?", &Prompts::p_TK, once(text(rec::hay_si::ticket))},
    {"SK?", &Prompts::p_SK, documents(rec::hay_si::stack)},
    {"LP?", once_a_line(text(rec::hay_si::line_paid))},

    {"TA", &Prompts::p_TA, amounts(si::tax_line, -1)},
    {"TC:77+5", &Prompts::p_TC, posted_account(si::tax_line)},
    {"TT", &Prompts::p_TT, amounts(si::total_line)},
    {"TN:88+5", &Prompts::p_TN, posted_account(si::total_line)},
    {"CA", &Prompts::p_CA, once(amounts(si::cash_line))},
    {"CC:97+5", &Prompts::p_CC, posted_account(si::cash_line)},
    {"GT", &Prompts::p_GT, own()},
    {"PD", &Prompts::p_PD, own()},
    {"CT?", &Prompts::p_CT},
    {"CU?", &Prompts::p_CU},

    {"TE?", &Prompts::p_TE, once(numbers(si::tender_amount))},
    {"CH?", &Prompts::p_CH, text(si::tender_ch)},
    {"AN?", &Prompts::p_AN, once_a_line(text(si::tender_response))},
    {"BY?", &Prompts::p_BY, once(text(si::tender_kind))},
    {"BN?", &Prompts::p_BN, once_a_line(text(si::tender_reference))},
    {"CS?", &Prompts::p_CS, text(si::tender_cs)},
    {"SU?", &Prompts::p_SU},
    {"CD?", &Prompts::p_CD},
    {"DI?", &Prompts::p_DI},
    {"UD?", &Prompts::p_UD},
    {"DP?", &Prompts::p_DP},
    {"OP?", &Prompts::p_OP},
    {"DN?", &Prompts::p_DN},
    {"CCT?", &Prompts::p_CCT, text(si::card_type)},
    {"CCN?", &Prompts::p_CCN, once(text(si::card_number))},
    {"CN?", &Prompts::p_CN, text(si::card_holder)},
    {"EX?", &Prompts::p_EX},
    {"CV?", &Prompts::p_CV},
    {"ZC?", &Prompts::p_ZC, text(si::card_postal_code)},
    {"AD?", &Prompts::p_AD, text(si::card_address)},
    {"CTR?", &Prompts::p_CTR, once(text(si::card_reference))},
    {"XC?", &Prompts::p_XC},
    {"CB?", &Prompts::p_CB},
};
PROMPTS(prompts)

static constexpr int line_fields[] = {si::income_line, si::cost_line, si::stock_line, si::tax_line,
                                      si::total_line,  si::cash_line, si::moved_at};
static constexpr u16 line_relations[] = {si::item, si::serial, si::lot, si::location, si::moved};

static constexpr Kind invoices = {
    .screen = "SI",
    .file_name = "SI",
    .title = "Sales Invoice",
    .menu_title = "Sales Ivc",
    .number_word = "invoice",
    .right = rights::sales_invoices,
    .refile_right = RIGHT_REFILE,
    .end_right = RIGHT_VOID | RIGHT_DELETE_POSTED,
    .file = &GBL::sifile,
    .index = &GBL::siix1,
    .number = si::number,
    .status = {.at = si::status, .once = rec::doc::f_paid | si::f_backordered},
    .state_mask = rec::doc::f_memo,
    .in_company_money = true,
    .user = si::user,
    .entry_kind = TJ_SALES,
    .line_fields = line_fields,
    .line_relations = line_relations,
};

// The same invoices, rung up at the counter.
static constexpr Kind counter_sales = [] {
    Kind kind = invoices;
    kind.screen = "POS";
    kind.title = "Counter Sale";
    kind.menu_title = "Sale";
    kind.right = rights::counter_sales;
    return kind;
}();

// A seed house has no screen of its own for what comes back: it stands among the invoices.
static constexpr Kind seed_invoices = [] {
    Kind kind = invoices;
    kind.state_mask = 0;
    return kind;
}();

static const Kind& kind_of(const invoicedesk_static& block)
{
    return block.pos_mode ? counter_sales : block.sells_seed ? seed_invoices : invoices;
}

Invoice::Invoice(PWS* p)
    : On(kind_of(*p->sis), p), PricedSeed(*this, own_.pmt, own_.terms, "Invoice can't have more than 500 lines")
{
}

void ini()
{
    PWS* pws = krt_pws();
    invoicedesk_static& b = block_in(pws, &PWS::sis, "8.2(B)", "INVOICEDESK");
    const bool at_counter = !cmpb(get_screen_name(0), counter_sales.screen);
    if (!at_counter && cmpb(get_screen_name(0), invoices.screen) != 0) return;
    b.pos_mode = at_counter;
    b.sells_seed = DatabaseIsSeedCompany();
    Invoice m(pws);
    if (!start_posted(pws, b, m.kind.right)) return;
    map_prompts(m, prompts);
    m.sell_varieties();
    fit_price_decimals(m, b.pmt.p_UP);
    b.limit_salesman = sees_own_sales_only(b, invoices.right);
    const std::pair<GL*, int> accounts[] = {
        {&b.receivable, rec::company::l_receivable}, {&b.receivable2, rec::company::l_receivable2},
        {&b.cash, rec::company::l_receipts_cash},    {&b.card, rec::company::l_card},
        {&b.tax, rec::company::l_sales_tax},         {&b.layaway, rec::company::l_layaway}};
    for (const auto& [account, line] : accounts) *account = company_account(b.company_defaults, line);
    if (!b.receivable2.gl) b.receivable2.gl = b.receivable.gl;
    if (!b.cash.gl) b.cash = company_account(b.company_defaults, rec::company::l_cash);
    pos_setup(pws);
    m.listen_for_scanner();
    begin_posted(m);
    b.has_started = 1;
}

// ---- An empty one

void Invoice::put_defaults()
{
    pws->G_2control &= ~GC2_DELETE_RUNNING;  // whoever drives the screen waits until the invoice is gone
    MMD* const company = own_.company_defaults;
    own_.credit_limit = own_.balance = own_.paid = own_.order_as_taken = 0;
    own_.allowed = own_.lines_of = 0;
    own_.declined = 0;
    own_.paid_typed = own_.number_typed = own_.cash_only = own_.po_required = own_.credit_warned = own_.was_sold =
        own_.scanning = 0;
    own_.terms.put_usual(company);
    own_.charge[0] = own_.owed_on[0] = 0;
    cards.forget_card();
    till.show_idle_pole();
    offer_places(*this, p_.p_ST, nullptr, rec::ar::ship_to);
    set(p_.p_OD, own_.dateS);
    for (const auto& [prompt_number, text, link] : heads_of(nullptr))
        if (on_screen(prompt_number)) set_link(prompt_number, 0, text.c_str(), link);
    set_account(p_.p_TC, 0, own_.tax);
    set_account(p_.p_TN, 0, own_.receivable);
    set_account(p_.p_CC, 0, own_.cash);
    take_terms(agreed_terms(nullptr, company).c_str());
    put_cents(p_.p_XR, 0, own_.terms.tax_rate);
    if (on_screen(p_.p_SID)) set(p_.p_SID, gbl->G_station_id);
}

// What did not go out is still to come on the order, which the copy doesn't name.
void Invoice::begin_copy()
{
    keeps_rate_ = own_.typed_on[p_.p_XR];
    const bool is_to_come = keeps_rest(dbcur, rlget(nullptr, p_.p_SO, 0));
    for (u16 line = 1; is_to_come && line <= lines(); ++line)
        if (const std::string shipped = text_in(nullptr, p_.p_ND, line); !shipped.empty())
            set_line(p_.p_QO, line, shipped.c_str());
}

// Who has sold it and paid it is another matter.
void Invoice::keep_copy()
{
    till.end_sale();
    forget_cost_of_deleted(p_.p_KT);
    own_.paid = own_.paid_typed = 0;
    own_.lines_of = 0;
    own_.charge[0] = 0;
    drop_card_words();
    const std::string terms = text_in(nullptr, p_.p_TR);
    if (terms.find(authorized) != terms.npos)
        take_terms(terms.substr(0, terms.find(authorized)).c_str());
    else if (terms.empty())  // it was a layaway until its goods were fetched
        take_terms(agreed_terms(customer(), own_.company_defaults).c_str());
    const Record buyer = customer();
    if (buyer && fixget<u16>(buyer, rec::ar::flags) & rec::ar::f_cash_only) {  // since then, maybe
        own_.cash_only = CASH_ALWAYS;
        if (!is_paid_at_once()) refuse_credit();
    }
    if (own_.pos_mode && is_paid_at_once()) take_terms("CASH");  // by what card the other one was is another matter
    if (!is_paid_at_once()) show_cash_account();
    if (own_.pos_mode && !terms.empty()) till.follow_terms();
    show_due();
    const bool was_typed = copies_typed_tax(cents_at(p_.p_TA, 0));
    if (!keeps_rate_)
        own_.terms.read_tax_of_copy(dbcur, rlget(nullptr, p_.p_NM, 0), rlget(nullptr, p_.p_ST, 0),
                                    dttos(text_of(p_.p_DT)));
    if (own_.terms.taxable == 'N') {  // he may have been taxed then
        own_.terms.taxable = 'Y';
        tax_elsewhere([this] { own_.terms.taxable = 'N'; });
    }
    put_cents(p_.p_XR, 0, own_.terms.tax_rate);
    show_totals(was_typed);
}

void Invoice::refresh_number()
{
    if (std::exchange(own_.has_started, u16(0))) cards.tell_of_open_charges();  // now that the screen can be seen
    if (!own_.record && !own_.number_typed && pws->G_prompt != p_.p_NO) show_next_number(*this);
}

// ---- From file

bool Invoice::is_hidden(MMD* invoice) const
{
    return own_.limit_salesman && is_sold_by_others(dbcur, invoice, si::salesman);
}

// A sale that was taxed without saying how much is taxed as the customer's others are.
void Invoice::take_filed_rate()
{
    const i64 rate = tax_rate_of(own_.record, own_.terms.tax_rate);
    if (rate || !posted_amount({own_.record, own_.entry}, si::tax_line, 1)) own_.terms.tax_rate = rate;
}

void Invoice::show_own()
{
    const Filed filed{block.record, block.entry};
    MMD* const invoice = filed.document;
    const Record name = filed.entry ? show_posted_name(*this, filed) : Record();
    own_.terms.put_usual(own_.company_defaults);
    read_customer(name, name ? linked(dbcur, name, rec::name::customer) : Record());
    own_.credit_warned = own_.paid_typed = own_.cash_only = 0;
    own_.charge[0] = 0;  // a payment that is still to be filed belongs to another one, as does a card
    cards.forget_card();
    own_.order_as_taken = 0;
    own_.allowed = 0;
    own_.lines_of = rlget(invoice, si::order, 1);

    take_filed_rate();
    put_cents(p_.p_XR, 0, own_.terms.tax_rate);

    std::string terms = text_in(invoice, si::terms);
    if (terms.empty()) terms = reinterpret_cast<const char*>(termtb(fixget<u32>(invoice, si::terms_code)));
    own_.payment = terms_in(terms.c_str());
    if (filed.entry) show_posted(filed);
    const i64 paid = sign() * fixget<i64>(invoice, si::paid);
    own_.paid = paid - cents_at(p_.p_CA, 0);
    put_cents(p_.p_PD, 0, paid);

    show_stacks();
    show_sources(dbcur, invoice, {{p_.p_SF, si::ship_from}, {p_.p_XD, si::cross_dock}, {p_.p_S2, si::second_source}});
    const std::pair<u16, u16> others[] = {
        {p_.p_SO, si::order}, {p_.p_RE, si::source}, {p_.p_TO, si::memos}, {p_.p_CR, si::payments}};
    for (const auto& [prompt_number, relation] : others)
        for (u16 line = 1; on_screen(prompt_number) && line <= rllin(invoice, relation); ++line)
            if (const Record other = linked(dbcur, invoice, relation, line))
                set_link(prompt_number, line, fdget(other, 1, 1), other->MMD_RCD->RCD_mlDMA);
}

// What its entry says line by line. Lines without an amount or cost have none there.
void Invoice::show_posted(const Filed& filed)
{
    MMD* const invoice = filed.document;
    const u16 count = std::max({fdlin(invoice, si::income_line), fdlin(invoice, si::cost_line),
                                fdlin(invoice, si::description), rllin(invoice, si::item)});
    i64 sum = 0;
    for (u16 line = 1; line <= count; ++line) {
        const i64 amount = -sign() * posted_amount(filed, si::income_line, line);
        put_cents(p_.p_XP, line, amount);
        sum += amount;
        show_posted_account(filed, si::income_line, line, p_.p_AC);
        show_posted_account(filed, si::cost_line, line, p_.p_HC);
        show_posted_account(filed, si::stock_line, line, p_.p_HI);
        const Quantity quantity = quantity_in(fdget(invoice, si::shipped, line));
        put_cost(p_.p_UC, line, price_of_one(posted_amount(filed, si::cost_line, line), quantity));
    }
    const i64 tax = -sign() * posted_amount(filed, si::tax_line, 1);
    put_cents(p_.p_TA, 0, tax);
    put_cents(p_.p_GT, 0, sum + tax, "0");
    if (on_screen(p_.p_SU)) put_cents(p_.p_SU, 0, sum, "0");
    put_cents(p_.p_TT, 0, sign() * posted_amount(filed, si::total_line, 1));
    put_cents(p_.p_CA, 0, sign() * posted_amount(filed, si::cash_line, 1));
    const struct {
        int field;
        u16 prompt_number;
        const GL& usual;
    } accounts[] = {{si::tax_line, p_.p_TC, own_.tax},
                    {si::total_line, p_.p_TN, own_.receivable},
                    {si::cash_line, p_.p_CC, is_paid_by_card() ? own_.card : own_.cash}};
    for (const auto& [field, prompt_number, usual] : accounts) {
        show_posted_account(filed, field, 1, prompt_number);
        if (!rlget(nullptr, prompt_number, 0)) set_account(prompt_number, 0, usual);
    }
    show_deposit_account();
}

// What was paid on a layaway lies where its own entry has put it. Behind the entries of a void one stand as many that
// reverse them.
void Invoice::show_deposit_account()
{
    const u16 entries = u16(rllin(own_.record, POSTED_ENTRIES) / (status() & STATUS_VOID ? 2 : 1));
    const Record deposit(status() & si::f_layaway && entries > 1 ? entry_of(dbcur, own_.record, 2) : Record());
    for (u16 line = 1; deposit && line <= fdlin(deposit, rec::tj::amount); ++line) {
        const i64 amount = s8btd(fdget(deposit, rec::tj::amount, line));
        if (!amount || (amount < 0) != (cents_at(p_.p_CA, 0) < 0)) continue;
        GL account{};
        uchar text[101];
        trnaccount(deposit, line, &account, text, 100, nullptr, 0);
        return put_account(p_.p_CC, 0, account, text);
    }
}

// Goods without a cost, or without a price, go on with the accounts of their item.
void Invoice::shown()
{
    if (gives_back()) turn_shown();
    show_one_time_address(p_.p_OO, p_.p_POUND);
    for (u16 line = 1; line <= rllin(nullptr, p_.p_IN); ++line) {
        if (rlget(nullptr, p_.p_HC, line) && rlget(nullptr, p_.p_HI, line)) continue;
        if (const Record item = item_at(line)) give_stock_accounts(line, item);
    }
    if (!own_.sells_seed) keep_cost_of_deleted(own_.record, p_.p_IN, p_.p_KT, p_.p_UC);
    if (on_screen(p_.p_DP)) show_discounts();
    if (own_.pos_mode) till.show_tender();
    if (own_.savscreen) till.end_sale();
    show_cost();
    pws->G_2control &= ~GC2_DELETE_RUNNING;  // for a program that drives the screen
    pws->G_10control |= GC10_READY;
}

std::string Invoice::described_by() const { return name_on(p_.p_POUND); }

i32 Invoice::search_own(const Filed& filed, u16 prompt_number)
{
    KeyTest key(block.sr, dbcur);
    MMD* const invoice = filed.document;
    if (prompt_number == p_.p_XR) return key.number(tax_rate_of(invoice, own_.terms.tax_rate));
    if (prompt_number == p_.p_PD) return key.number(fixget<i64>(invoice, si::paid));
    if (prompt_number == p_.p_GT) return key.number(posted_total(filed));
    if (prompt_number != p_.p_UC) return 1;
    return KeyTest::any_of(fdlin(invoice, si::cost_line), [&](u16 line) {
        return key.number(
            price_of_one(posted_amount(filed, si::cost_line, line), quantity_in(fdget(invoice, si::shipped, line))));
    });
}

// ---- In lists

PickList Invoice::make_list() const
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"Invoice", COL_ID, 80},
                          {"Name", COL_TEXT, 150},
                          {"Description", COL_TEXT, 180},
                          {"Amount", COL_MONEY, 100}});
}

void Invoice::list_row(PickList& list, DMA address, const Filed& filed)
{
    const Record name = filed.entry ? name_of(dbcur, filed.entry) : Record();
    const std::string whom = name ? text_in(name, rec::name::full_name) : text_in(filed.document, si::one_time_address);
    const std::string amount =
        kind.status.of(filed.document) & STATUS_VOID ? "VOID" : listed_amount(posted_total(filed));
    list.add(address, {short_date(date_of(filed)).c_str(), fdget(filed.document, si::number, 1), whom.c_str(),
                       words_of(filed.document, document_slots(dbcur, si::file), 1).c_str(), amount.c_str()});
}

}  // namespace bloominvoice
