// The screen of vendors' memos, and what a vendor's record and his goods say on it.
#include "vendnotes.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/inv.h"

using namespace document;

namespace vendnotes
{

using namespace slots;

static constexpr Prompt prompts[] = {
    {"PI:10", &Prompts::p_NO, text(rec::pi::number)},
    {"NM:11", &Prompts::p_NM, entry_name()},
    {"DT:12", &Prompts::p_DT, entry_date()},
    {"TO:13", &Prompts::p_TO, documents(rec::pi::memos)},
    {"FL:14", &Prompts::p_FL, status()},
    {"DC", &Prompts::p_DC},
    {"#", &Prompts::p_POUND},
    {"BV", &Prompts::p_BV},
    {"PC+4", &document::posted_pmt::p_PC},
    {"QA:16", &Prompts::p_QO, {As::nothing, Find::own_decimals}},
    {"IN:17+3", &Prompts::p_IN, item(rec::pi::item, rec::pi::serial, rec::pi::lot, rec::pi::location)},
    {"DS:21", &Prompts::p_DS, text(rec::pi::description)},
    {"UC:22", &Prompts::p_UP, numbers(rec::pi::unit_cost)},
    {"AM:23", &Prompts::p_XP, own()},
    {"AC:24+5", &Prompts::p_AC, posted_account(rec::pi::line)},
    {"TT:31", &Prompts::p_TT, own()},
    {"TN:32+5", &Prompts::p_TN, posted_account(rec::pi::total_line)},
    {"PD:38", &Prompts::p_PD, own()},
    {"GT", &Prompts::p_GT},
};
PROMPTS(prompts)

static constexpr int line_fields[] = {rec::pi::ordered, rec::pi::received, rec::pi::moved_at, rec::pi::line,
                                      rec::pi::total_line};
static constexpr u16 line_relations[] = {rec::pi::item, rec::pi::serial, rec::pi::lot, rec::pi::location,
                                         rec::pi::memos};

static constexpr Kind kind_of(u16 state)
{
    return {.screen = "VENDNOTES",
            .file_name = "PI",
            .title = "Vendor Memo",
            .menu_title = "Vendor Memo",
            .number_word = "memo",
            .right = rights::vendor_memos,
            .refile_right = RIGHT_REFILE,
            .end_right = RIGHT_VOID,
            .file = &GBL::pifile,
            .index = &GBL::piix1,
            .number = rec::pi::number,
            .status = {rec::pi::status},
            .state_mask = rec::doc::f_memo,
            .state = state,
            .in_company_money = true,
            .user = rec::pi::user,
            .entry_kind = TJ_PURCHASE,
            .line_fields = line_fields,
            .line_relations = line_relations};
}

static constexpr MemoLedger purchase_ledger = {
    .credit = kind_of(rec::doc::f_credit_memo),
    .debit = kind_of(rec::doc::f_debit_memo),
    .purchases = true,
    .role = 2,
    .ordered = rec::pi::ordered,
    .quantity = rec::pi::received,
    .description = rec::pi::description,
    .price = rec::pi::unit_cost,
    .line = rec::pi::line,
    .total_line = rec::pi::total_line,
    .cash_line = 0,
    .terms = rec::pi::terms,
    .company_terms = rec::company::l_vendor_terms,
    .due = rec::pi::due,
    .memos = rec::pi::memos,
    .goods = {rec::pi::received, rec::pi::moved_at, rec::pi::item, rec::pi::serial, rec::pi::lot, rec::pi::location,
              -1},
    .invoice = "purchase invoice",
    .party = "vendor",
};

// ---- The screen

vendnotes_static* started() { return krt_pws()->apms; }

VendorMemo current() { return VendorMemo(krt_pws()); }

VendorMemo::VendorMemo(PWS* pws) : Memo(purchase_ledger, pws, *pws->apms, pws->apms->pmt) {}

Counter VendorMemo::counter() const { return {"vendnotes", "pi", "pi", "pi", block.is_debit ? 2 : 1}; }

static vendnotes_static& block_of(PWS* pws)
{
    if (!pws->apms) {
        pws->apms = static_cast<vendnotes_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(vendnotes_static)));
        version_error("8.3(A)", "VENDNOTES");
    }
    return *pws->apms;
}

void ini()
{
    PWS* pws = krt_pws();
    vendnotes_static& b = block_of(pws);
    if (cmpb(get_screen_name(0), purchase_ledger.credit.screen) != 0) return;
    if (!start_posted(pws, b, purchase_ledger.credit.right)) return;
    choose_memo(pws, b, purchase_ledger);
    VendorMemo m(pws);
    map_prompts(m, prompts);
    b.total_account = company_account(b.company_defaults, rec::company::l_payable);
    b.usual_account = company_account(b.company_defaults, rec::company::l_expense);
    begin_posted(m);
}

void start_cr() { start_memo(block_of(krt_pws()), false, current); }
void start_dr() { start_memo(block_of(krt_pws()), true, current); }

// ---- The vendor

static GL account_in(MMD* vendor, u16 relation, const GL& otherwise)
{
    GL account{};
    GetSubrelGL(0, vendor, relation, 1, &account, nullptr);
    return account.gl ? account : otherwise;
}

void VendorMemo::take_party(MMD* vendor)
{
    if (block.record) return;  // it keeps what was agreed
    const uchar* const usual = fdget(vendor, rec::ap::terms, 1);
    cvterms(0, is_blank(usual) ? termtb(fixget<u32>(vendor, rec::ap::terms_code)) : usual, &block.payment, nullptr, 0);
    block.line_account = account_in(vendor, rec::ap::expense_account, block.usual_account);
    set_account(pmt.p_TN, 0, account_in(vendor, rec::ap::payable_account, block.total_account));
}

void VendorMemo::look_up(u16 prompt_number)
{
    if (prompt_number == pmt.p_IN) enter_item();
    Memo::look_up(prompt_number);
}

// ---- Lines

bool VendorMemo::is_beyond_last(u16 line)
{
    if (line <= most_payment_lines) return false;
    message(MSGF_TIMED, too_many_memo_lines);
    clear_line(columns(), line);
    go_to(pws, pws->G_prompt, most_payment_lines);
    return true;
}

void VendorMemo::show_amount(u16 line)
{
    put_cents(pmt.p_XP, line, price_of_all(cents_at(pmt.p_UP, line), quantity_in(text_of(pmt.p_QO, line))));
}

void VendorMemo::show_totals(bool)
{
    i64 sum = 0;
    for (u16 line = 1; line <= fdlin(nullptr, pmt.p_XP); ++line) sum += cents_at(pmt.p_XP, line);
    put_cents(pmt.p_GT, 0, sum, "0");
    put_cents(pmt.p_TT, 0, sum, "0");
}

// An amount that was typed says what one costs, else the cost of one what all do.
void VendorMemo::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return drop_line();
    if (is_looked_for(*this) || change_refused(*this) || is_beyond_last(line)) return;
    if (column == pmt.p_XP && cents_at(column, line))
        put_cents(pmt.p_UP, line, price_of_one(cents_at(column, line), quantity_in(text_of(pmt.p_QO, line))));
    else if (!is_blank(text_of(pmt.p_UP, line)))
        show_amount(line);
    if (cents_at(pmt.p_XP, line) && !rlget(nullptr, pmt.p_AC, line)) set_account(pmt.p_AC, line, block.line_account);
    show_totals();
    if (column == pmt.p_UP && !cents_at(column, line) && pws->G_action == EXIT_ENTER) go_to(pws, pmt.p_XP, line);
}

// At what is paid for one purchase unit, on the account of the goods.
void VendorMemo::take_item(MMD* item, u16 line)
{
    const i64 factor = fixget<i32>(item, rec::inv::unit_factor);
    const bool asks = fixget<u16>(item, rec::inv::flags) & rec::inv::f_ask_cost;
    i64 cost = asks ? 0 : fixget<i64>(item, rec::inv::cost);
    if (factor) cost = share(cost, factor, one_piece);
    set_line(pmt.p_DS, line, fdget(item, rec::inv::description, 1));
    put_cents(pmt.p_UP, line, cost);
    show_amount(line);
    GL account{};
    account.gl = rlget(item, rec::inv::accounts, 1);
    account.pc1 = rlget(item, rec::inv::accounts, 2);
    set_account(pmt.p_AC, line, account.gl ? account : block.line_account);
}

void VendorMemo::enter_item()
{
    if (pws->G_action == EXIT_DELETE_LINE) return drop_line();
    if (leads_elsewhere(pws) || pws->G_action == EXIT_ESC || pws->G_action == EXIT_BACK || change_refused(*this))
        return;
    const u16 line = pws->G_fldlin;
    if (is_beyond_last(line)) return;
    const DMA before = rlget(nullptr, pmt.p_IN, line);
    Goods goods;
    Record item;
    if (document::enter_item(pws, LK_EMPTY_OK, 3, goods, item) == Entry::only_looked || !item) return;
    DMA parts[] = {goods.serial, goods.lot, goods.place};
    set_line(pmt.p_IN, line, item_text(dbcur, item, parts).c_str());
    if (goods.item != before || is_blank(text_of(pmt.p_DS, line))) take_item(item, line);
    show_totals();
    if (pws->G_action != EXIT_ENTER) return;
    if (cents_at(pmt.p_UP, line))
        go_to(pws, pmt.p_QO, u16(line + 1));
    else
        go_to(pws, pmt.p_UP, line);
}

void VendorMemo::copy_rest(const Filed& invoice, u16 last)
{
    if (const i64 freight = posted_amount(invoice, rec::pi::freight_line, 1)) {
        const u16 line = u16(last + 1);
        set_line(pmt.p_DS, line, "Shipping");
        put_cents(pmt.p_UP, line, freight * 100);
        put_cents(pmt.p_XP, line, freight);
        set_account(pmt.p_AC, line, account_posted(invoice, rec::pi::freight_line, 1));
    }
    Memo::copy_rest(invoice, last);
}

// What goes back to the vendor leaves the stock at what he gives for it: so much leaves the account, too.
Goods VendorMemo::goods_at(u16 line) const
{
    Goods goods = Memo::goods_at(line);
    goods.cost = cents_at(pmt.p_UP, line);
    goods.at_cost = true;
    return goods;
}

i64 VendorMemo::cost_on(const Filed& filed, u16 line) const
{
    return s8btd(fdget(filed.document, rec::pi::unit_cost, line));
}

}  // namespace vendnotes
