// Starting the receipt screen: its labels and the accounts receipts are posted to.
#include "cashin.h"
#include "rec/company.h"

using namespace trade;

namespace cashin
{

using namespace slots;

// Binds the receipt's prompts to its record fields and tells the shared posting and payment code
// what a receipt is. ini gets the state block, checks the screen and the right to it, maps the
// prompts, loads the company's default accounts and then begins. The methods and the free
// functions share that block, which started() finds through the current PWS. put_defaults copies
// accounts out of the block, so they are loaded before begin_posted.
static constexpr Prompt prompts[] = {
    {"NO:8", &Prompts::p_NO, text(rec::cr::number)},
    {"DT:9", &Prompts::p_DT, entry_date()},
    {"NM:11", &Prompts::p_NM, entry_name()},
    {"FL:21", &Prompts::p_FL, status()},
    {"BV", &Prompts::p_BV},
    {"PC+4", &Prompts::p_PC},
    {"OO:12", &Prompts::p_OO, address(rec::cr::name_block)},
    {"RT", &Prompts::p_RT, amounts(rec::cr::cash_line)},
    {"CC:15+5", &Prompts::p_CC, posted_account(rec::cr::cash_line)},
    {"CN:13", &Prompts::p_CN, text(rec::cr::customer_check)},
    {"RA:22", &Prompts::p_RA, amounts(rec::cr::cash_line)},
    {"CM", &Prompts::p_CM, text(rec::cr::memo)},
    {"RD", &Prompts::p_RD, {As::nothing, Find::fixed_day, rec::cr::reconciled_on}},
    {"SI:25", &Prompts::p_SI, documents(rec::cr::document)},
    {"DS:26", &Prompts::p_DS, text(rec::cr::description)},
    {"AM:27+1", &Prompts::p_AM, amounts(rec::cr::line, -1)},
    {"DP:29", &Prompts::p_DP, numbers(rec::cr::disc_percent)},
    {"DA:30+1", &Prompts::p_DA, amounts(rec::cr::disc_line)},
    {"NA:32+1", &Prompts::p_NA, own()},
    {"IA:34+5", &Prompts::p_IA, posted_account(rec::cr::line)},
};
PROMPTS(prompts)

void Receipt::put_defaults()
{
    cashin_static& b = *started();
    // Until a customer is known, the company's income account stands in all three places.
    b.Rglcustgross = b.of_customer = b.Rglinc;
    b.custbal = 0;
    b.is_AR = b.fixed_cr_amount = 0;
    b.cash_shown = b.glcash;
    set_account(b.pmt.p_CC, 0, b.glcash);
}

// The cash account now shown becomes the one put_defaults offers next. It is kept in the block
// only, and ini sets it from the company record again.
void Receipt::keep_defaults() { started()->glcash = started()->cash_shown; }

std::string Receipt::described_by() const { return std::string(ctext(text_of(started()->pmt.p_OO)).line()); }

void Receipt::look_up(u16 prompt_number)
{
    const Prompts& p = started()->pmt;
    if (prompt_number == p.p_NM) enter_name();
    if (prompt_number == p.p_SI) enter_invoice();
    if (prompt_number == p.p_CC || prompt_number == p.p_IA || prompt_number == p.p_PC) enter_account();
}

// Only the invoice prompt is handled. Its key is first tried as a number in three indexes, and
// becomes a pattern when none of them has it.
void Receipt::resolve_key(u16 prompt_number)
{
    SRH& sr = block.sr;
    if (prompt_number != started()->pmt.p_SI) return;
    if (resolve_number(sr, dbcur, {gbl->siix1[dbcur], gbl->piix1[dbcur], gbl->piix4[dbcur]})) return;
    sr.key_mod |= KEY_PATTERN;  // not on file: invoices that begin so
    // The new end is written before the star replaces the old one: "12" becomes "12*". In the
    // other order lenstr would find no end where it expects one. The key's buffer needs a spare
    // byte for this.
    sr.ck_ptr[lenstr(sr.ck_ptr) + 1] = 0;
    sr.ck_ptr[lenstr(sr.ck_ptr)] = '*';
}

i32 Receipt::search_own(const Filed& filed, u16) { return match_nets(*this, payments(), filed); }

void Receipt::touches(Touched& t) const
{
    Posted::touches(t);
    t.prompt(started()->pmt.p_SI);
}

PickList Receipt::make_list() const
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"No.", COL_TEXT, 70},
                          {"Check", COL_TEXT, 70},
                          {"Name", COL_TEXT, 140},
                          {"Description", COL_TEXT, 170},
                          {"Net", COL_MONEY, 90}});
}

static constexpr int line_fields[] = {rec::cr::line, rec::cr::disc_line, rec::cr::cash_line};
static constexpr u16 line_relations[] = {rec::cr::document};
static constexpr Kind receipts = {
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
    .status = {rec::cr::status},
    .in_company_money = true,
    .user = rec::cr::user,
    .entry_kind = TJ_RECEIPT,
    .line_fields = line_fields,
    .line_relations = line_relations,
};

cashin_static* started() { return krt_pws()->crs; }

Receipt receipt() { return Receipt(krt_pws()); }

// Binds to the block behind pws->crs, so that block has to exist already; ini calls block_in
// before it makes a Receipt.
Receipt::Receipt(PWS* pws) : PayingDocument(receipts, pws, pws->G_dbapl, *pws->crs, pws->crs->pmt) {}

// The last two parts of a discount's account have places of their own: behind its amount stands the line's account.
static GL discount_account(u16 line)
{
    const Prompts& p = started()->pmt;
    GL account = account_at(p.p_DA, line);
    // Without a pc3 the pc4 is 0, whatever stands in its place.
    account.pc4 = account.pc3 ? rlget(nullptr, u16(p.p_IA + 6), line) : 0;
    account.job = rlget(nullptr, u16(p.p_IA + 7), line);
    // Each gap is filled by itself from the default sales discount account: a line with its own gl
    // but no pc1 still takes the default's pc1.
    if (!account.gl) account.gl = started()->glsdisc.gl;
    if (!account.pc1) account.pc1 = started()->glsdisc.pc1;
    return account;
}

// The counterpart of discount_account: four parts go to p_DA and the three places after it, the
// last two to p_IA + 6 and p_IA + 7. Both functions must agree on these places, or a discount
// would be read back with another account.
void keep_discount_account(u16 line, const GL& account)
{
    const Prompts& p = started()->pmt;
    const DMA parts[] = {account.gl, account.pc1, account.pc2, account.pc3};
    for (u16 i = 0; i < std::size(parts); ++i) rlput(nullptr, u16(p.p_DA + i), line, parts[i]);
    rlput(nullptr, u16(p.p_IA + 6), line, account.pc4);
    rlput(nullptr, u16(p.p_IA + 7), line, account.job);
}

// Put together from the block at each call, so it gives the prompts and the layaway account as
// they stand then. The block must be set up first. discount_account is handed over as a function
// because a discount's parts don't lie side by side.
Payments payments()
{
    const cashin_static& b = *started();
    const Prompts& p = b.pmt;
    return {.pays_purchases = false,
            .run = p.lines(),
            .documents = p.p_SI,
            .amounts = p.p_AM,
            .percents = p.p_DP,
            .discounts = p.p_DA,
            .nets = p.p_NA,
            .accounts = p.p_IA,
            .cash = p.p_CC,
            .discount_account = discount_account,
            .layaway_account = b.Rgllay,
            .told_beyond_last_line = {MSGF_NOTE | MSGF_LOG, "Receipt can't have more than 500 lines"}};
}

void ini()
{
    PWS* pws = krt_pws();
    cashin_static& b = block_in(pws, &PWS::crs, "9.0(A)", "CASHIN");
    // On another screen the block is there, but no prompts are mapped and no defaults loaded.
    if (cmpb(get_screen_name(0), receipts.screen) != 0) return;
    if (!start_posted(pws, b, receipts.right)) return;
    Receipt m(pws);
    map_prompts(m, prompts);
    b.Rglinc = company_account(b.company_defaults, rec::company::l_income);
    b.glar = company_account(b.company_defaults, rec::company::l_receivable);
    b.glcash = company_account(b.company_defaults, rec::company::l_receipts_cash);
    // A company that names no cash account for receipts gets its general cash account.
    if (!b.glcash.gl) b.glcash = company_account(b.company_defaults, rec::company::l_cash);
    b.glsdisc = company_account(b.company_defaults, rec::company::l_sales_discount);
    b.Rgllay = company_account(b.company_defaults, rec::company::l_layaway);
    begin_posted(m);
}

}  // namespace cashin
