// The screen of vendors' memos, and what a vendor's record and his goods say on it.
#include "vendnotes.h"
#include "../../document/proposals.h"
#include "../../trade/bills.h"
#include "../../trade/orders.h"
#include "../../trade/sold.h"
#include "../../trade/vendors.h"
#include "rec/company.h"

using namespace trade;

namespace vendnotes
{

using namespace slots;

static constexpr Prompt prompts[] = {
    {"PI:10", &Prompts::p_NO, text(rec::item_pi::number)},
    {"NM:11", &Prompts::p_NM, entry_name()},
    {"DT:12", &Prompts::p_DT, entry_date()},
    {"TO:13", &Prompts::p_TO, once(documents(rec::item_pi::memos))},
    {"FL:14", &Prompts::p_FL, status()},
    {"DC", &Prompts::p_DC},
    {"#", &Prompts::p_POUND},
    {"BV", &Prompts::p_BV},
    {"PC+4", &document::posted_pmt::p_PC},
    {"QA:16", &Prompts::p_QO, {As::nothing, Find::own_decimals}},
    {"IN:17+3", &Prompts::p_IN,
     item(rec::item_pi::item, rec::item_pi::serial, rec::item_pi::lot, rec::item_pi::location)},
    {"DS:21", &Prompts::p_DS, text(rec::item_pi::description)},
    {"UC:22", &Prompts::p_UP, numbers(rec::item_pi::unit_cost)},
    {"AM:23", &Prompts::p_XP, own()},
    {"AC:24+5", &Prompts::p_AC, posted_account(rec::item_pi::line)},
    {"JBD:39", &Prompts::p_JBD, once_a_line()},
    {"JBR?", &Prompts::p_JBR, once_a_line()},
    {"TT:31", &Prompts::p_TT, own()},
    {"TN:32+5", &Prompts::p_TN, posted_account(rec::item_pi::total_line)},
    {"PD:38", &Prompts::p_PD, once(own())},
    {"GT", &Prompts::p_GT, own()},
};
PROMPTS(prompts)

static constexpr int line_fields[] = {rec::item_pi::ordered, rec::item_pi::received, rec::item_pi::moved_at,
                                      rec::item_pi::line, rec::item_pi::total_line};
static constexpr u16 line_relations[] = {rec::item_pi::item,     rec::item_pi::serial, rec::item_pi::lot,
                                         rec::item_pi::location, rec::item_pi::memos,  rec::item_pi::moved};

static constexpr Kind kind_of(u16 state)
{
    Kind own = memo_kind(state, rec::item_pi::status);
    own.screen = "VENDNOTES";
    own.file_name = "PI";
    own.title = own.menu_title = "Vendor Memo";
    own.right = rights::vendor_memos;
    own.file = &GBL::pifile;
    own.index = &GBL::piix1;
    own.number = rec::item_pi::number;
    own.user = rec::item_pi::user;
    own.entry_kind = TJ_PURCHASE;
    own.line_fields = line_fields;
    own.line_relations = line_relations;
    return own;
}

static constexpr GoodsSlots returned_slots = [] {
    GoodsSlots own = received_slots;
    own.typed = -1;
    return own;
}();

static constexpr MemoLedger purchase_ledger = {
    .credit = kind_of(rec::doc::f_credit_memo),
    .debit = kind_of(rec::doc::f_debit_memo),
    .purchases = true,
    .role = 2,
    .ordered = rec::item_pi::ordered,
    .quantity = rec::item_pi::received,
    .description = rec::item_pi::description,
    .price = rec::item_pi::unit_cost,
    .line = rec::item_pi::line,
    .total_line = rec::item_pi::total_line,
    .cash_line = 0,
    .terms = rec::item_pi::terms,
    .company_terms = rec::company::l_vendor_terms,
    .due = rec::item_pi::due,
    .memos = rec::item_pi::memos,
    .goods = returned_slots,
    .invoice = "purchase invoice",
    .party = "vendor",
};

// ---- The screen

VendorMemo::VendorMemo(PWS* p) : On(purchase_ledger, p), BoughtLines(*this, own_.line_account, too_many_memo_lines) {}

BoughtColumns VendorMemo::bought_columns() const
{
    return {{p_.p_QO, u16(p_.p_AC + 5)},  p_.p_QO, p_.p_IN, p_.p_DS, p_.p_UP, p_.p_XP, p_.p_AC,
            {p_.p_JBD, p_.p_JBR, p_.p_AC}};
}

Counter VendorMemo::counter() const { return {{"vendnotes", "pi", block.is_debit ? 2 : 1}, {"pi", "pi"}}; }

static vendnotes_static& block_of(PWS* pws) { return block_in(pws, &PWS::apms, "8.3(A)", "VENDNOTES"); }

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

void start_cr() { start_memo<VendorMemo>(block_of(krt_pws()), false); }
void start_dr() { start_memo<VendorMemo>(block_of(krt_pws()), true); }

void VendorMemo::show_own()
{
    Memo::show_own();
    show_billed(block.record, billed_purchases, bought_columns().billed);
}

// What goes back to him should be here.
bool VendorMemo::returns_anyway(const std::vector<Goods>& before, const std::vector<Goods>& now,
                                const char* question) const
{
    const bool counts_items = stops_at_none() || (gbl->G_environment & ENV_STOCK_CHECK && !pws->G_auto_mode);
    const std::vector<Missing> missing = missing_goods(before, now, counts_items);
    const auto says_most =
        std::ranges::max_element(missing, {}, [](const Missing& m) { return 2 * m.is_serial + m.is_item; });
    return says_most == missing.end() || user_agrees(("?" + shortage_of(*says_most) + question).c_str());
}

bool VendorMemo::refuses()
{
    if (Memo::refuses() || keeps_billed_lines(*this, billed_purchases, bought_columns().billed)) return true;
    const bool stands = block.record && has_effect();
    if (returns_anyway(stands ? goods_on_file() : std::vector<Goods>(), goods_typed(), " - file anyway")) return false;
    pws->G_control |= GC_STAY;
    return true;
}

bool VendorMemo::objects(Fate fate)
{
    if (fate == Fate::unvoided && !returns_anyway({}, goods_on_file(), " - continue")) return true;
    return Memo::objects(fate) ||
           (fate != Fate::unvoided && !is_void() && stays_as_billed(dbcur, block.record, billed_purchases, fate));
}

bool VendorMemo::write_own()
{
    store_billed(block.record, billed_purchases, bought_columns().billed);
    return Memo::write_own();
}

// ---- The vendor

void VendorMemo::take_party(MMD* vendor, DMA before)
{
    const Agreed agreed = agreed_with(vendor);
    take_terms(agreed.terms);
    if (stays_on_accounts(before)) return;
    take_usual(usual_expense(agreed, block.company_defaults), expense_of(dbcur, before, block.company_defaults));
    set_account(pmt.p_TN, 0, account_with(vendor));
}

GL VendorMemo::account_with(MMD* vendor) const
{
    const Agreed agreed = agreed_with(vendor);
    return agreed.payable.gl ? agreed.payable : block.total_account;
}

void VendorMemo::look_up(u16 prompt_number)
{
    if (prompt_number == pmt.p_IN) enter_item();
    Memo::look_up(prompt_number);
}

// ---- Lines

// Goods go back at what was paid for them on the bill that is credited, whatever they cost since, and off the account on
// which they were bought: those for the firm's own use never came into stock.
void VendorMemo::take_from_bill(const Invoice& bill, u16 line)
{
    const u16 billed = line_agreed(bill.record, rec::item_pi::item, rec::item_pi::unit_cost, pmt.p_IN, line);
    price_as_on(bill.record, rec::item_pi::unit_cost, billed, line);
    const GL account = billed ? account_posted({bill.record, bill.entry}, ledger.line, billed) : GL{};
    if (account.gl && !was_typed(pmt.p_AC, line)) set_account(pmt.p_AC, line, account);
}

void VendorMemo::enter_item()
{
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, pmt.p_IN, line);
    BoughtLines::enter_item();
    if (rlget(nullptr, pmt.p_IN, line) == before || !rlget(nullptr, pmt.p_TO, 0)) return;
    take_from_bill(credited(), line);
    show_total();
}

void VendorMemo::follow_invoice(const Invoice& bill)
{
    for (u16 line = 1, last = lines(); !block.record && line <= last; ++line) take_from_bill(bill, line);
    show_total();
}

void VendorMemo::propose_freight(u16 line, i64 freight)
{
    put_cents(pmt.p_UP, line, freight * 100, "0");
    put_cents(pmt.p_XP, line, freight, "0");
    note_proposed(pmt.p_UP, line);
}

// As much of it as of the goods that it was for.
std::optional<i64> VendorMemo::share_of_freight(u16 line) const
{
    const Invoice bill = line ? read_invoice(dbcur, block.lines_of) : Invoice();
    if (!bill) return {};
    const Filed filed{bill.record, bill.entry};
    i64 all = 0, back = 0;
    for (u16 billed = fdlin(filed.document, ledger.line); billed; --billed)
        all += posted_amount(filed, ledger.line, billed);
    for (u16 other = lines(); other; --other)
        if (other != line) back += cents_at(pmt.p_XP, other);
    if (all <= 0) return {};
    return share(posted_amount(filed, rec::item_pi::freight_line, 1), std::clamp<i64>(back, 0, all), all);
}

void VendorMemo::share_freight()
{
    u16 line = lines();
    while (line && (!was_proposed(pmt.p_UP, line) || was_typed(pmt.p_XP, line) || was_typed(pmt.p_QO, line))) --line;
    if (const std::optional<i64> freight = share_of_freight(line)) propose_freight(line, *freight);
}

// On file the freight follows its goods as before, unless the clerk had said how much of it comes back.
void VendorMemo::shown()
{
    const u16 line = lines();
    if (text_in(nullptr, pmt.p_DS, line) == freight_words && share_of_freight(line) == cents_at(pmt.p_XP, line))
        note_proposed(pmt.p_UP, line);
}

void VendorMemo::show_total()
{
    share_freight();
    i64 sum = 0;
    for (u16 line = 1; line <= fdlin(nullptr, pmt.p_XP); ++line) sum += cents_at(pmt.p_XP, line);
    put_cents(pmt.p_GT, 0, sum, "0");
    put_cents(pmt.p_TT, 0, sum, "0");
}

void VendorMemo::copy_rest(const Filed& invoice, u16 last)
{
    if (const i64 freight = posted_amount(invoice, rec::item_pi::freight_line, 1)) {
        const u16 line = u16(last + 1);
        set_line(pmt.p_DS, line, freight_words);
        propose_freight(line, freight);
        set_account(pmt.p_AC, line, account_posted(invoice, rec::item_pi::freight_line, 1));
    }
    Memo::copy_rest(invoice, last);
}

// What goes back to the vendor leaves the stock at what he gives for it: so much leaves the account, too.
Goods VendorMemo::goods_at(u16 line) const
{
    Goods goods = Memo::goods_at(line);
    if (!goods.item) return goods;
    goods.cost = cost_at(pmt.p_UP, line);
    goods.posted = -stored() * cents_at(pmt.p_XP, line);
    return goods;
}

UnitPrice VendorMemo::cost_on(const Filed& filed, u16 line) const
{
    return UnitPrice(s8btd(fdget(filed.document, rec::item_pi::unit_cost, line)));
}

}  // namespace vendnotes
