// Starting the receipt screen: the accounts receipts are posted to, and what its prompts lead to.
#include "receipts.h"
#include "bank_accounts.h"
#include "on_server.h"
#include "rec/company.h"
#include "rec/gl.h"

namespace trade::receipts
{

static GL usual_cash(MMD* company)
{
    const GL own = company_account(company, rec::company::l_receipts_cash);
    return own.gl ? own : company_account(company, rec::company::l_cash);
}

void Receipt::put_defaults()
{
    own_.Rglcustgross = own_.of_customer = own_.Rglinc;
    own_.custbal = 0;
    own_.is_AR = own_.fixed_cr_amount = 0;
    // What went to no bank, as a balance from former books, leads no other money there.
    if (!(account_type(dbcur, own_.glcash.gl) & rec::gl::f_cash)) own_.glcash = usual_cash(block.company_defaults);
    own_.cash_shown = own_.glcash;
    set_account(p_.p_CC, 0, own_.glcash);
}

// Before there is a counter, numbers follow from the company's last one.
void Receipt::put_further_defaults()
{
    PayingDocument::put_further_defaults();
    if (!is_blank(text_of(pmt.p_NO))) return;
    uchar number[102];
    cpn(fdget(block.company_defaults, rec::company::last_numbers, rec::company::l_last_receipt), number, 39);
    set(pmt.p_NO, incdoc(number));
}

void Receipt::keep_defaults() { own_.glcash = own_.cash_shown; }

void Receipt::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_name();
    if (prompt_number == p_.p_SI) enter_invoice();
    if (prompt_number == p_.p_CC || prompt_number == p_.p_IA || prompt_number == p_.p_PC) enter_account();
}

void Receipt::resolve_key(u16 prompt_number)
{
    SRH& sr = block.sr;
    if (prompt_number != p_.p_SI) return;
    if (resolve_number(sr, dbcur, {gbl->siix1[dbcur], gbl->piix1[dbcur], gbl->piix4[dbcur]})) return;
    sr.key_mod |= KEY_PATTERN;  // not on file: invoices that begin so
    sr.ck_ptr[lenstr(sr.ck_ptr) + 1] = 0;
    sr.ck_ptr[lenstr(sr.ck_ptr)] = '*';
}

void Receipt::touches(Touched& t) const
{
    Posted::touches(t);
    t.prompt(p_.p_SI);
}

// Paying an invoice marks its journal entry, too, which lock_further would ask for in another turn.
void Receipt::touches_along(std::set<DMA>& links) const
{
    if (!krt_on_server(dbcur)) return;
    for (const DMA link : std::vector<DMA>(links.begin(), links.end())) {
        const Record invoice(rcred(dbcur, link));
        const u16 of = invoice ? invoice->MMD_RCD->RCD_fl : u16(0);
        if (!of || (of != gbl->sifile[dbcur] && of != gbl->pifile[dbcur])) continue;
        if (const DMA entry = rlget(invoice, POSTED_ENTRIES, 1)) links.insert(entry);
    }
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

Receipt::Receipt(PWS* pws, const Kind& kind) : On(kind, pws) {}

// The last two parts of a discount's account have places of their own: behind its amount stands the line's account.
static GL discount_account(u16 line)
{
    const Prompts& p = Receipt::started()->pmt;
    GL account = account_at(p.p_DA, line);
    account.pc4 = account.pc3 ? rlget(nullptr, u16(p.p_IA + 6), line) : 0;
    account.job = rlget(nullptr, u16(p.p_IA + 7), line);
    if (!account.gl) account.gl = Receipt::started()->glsdisc.gl;
    if (!account.pc1) account.pc1 = Receipt::started()->glsdisc.pc1;
    return account;
}

void keep_discount_account(u16 line, const GL& account)
{
    const Prompts& p = Receipt::started()->pmt;
    const DMA parts[] = {account.gl, account.pc1, account.pc2, account.pc3};
    for (u16 i = 0; i < std::size(parts); ++i) rlput(nullptr, u16(p.p_DA + i), line, parts[i]);
    rlput(nullptr, u16(p.p_IA + 6), line, account.pc4);
    rlput(nullptr, u16(p.p_IA + 7), line, account.job);
}

Payments payments()
{
    const cashin_static& b = *Receipt::started();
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
            .address = p.p_OO,
            .discount_account = discount_account,
            .layaway_account = b.Rgllay,
            .told_beyond_last_line = {MSGF_NOTE | MSGF_LOG, "Receipt can't have more than 500 lines"}};
}

Payments Receipt::columns() const { return payments(); }

bool prepare(PWS* pws, ctext library)
{
    cashin_static& b = block_in(pws, &PWS::crs, "9.0(A)", library);
    if (cmpb(get_screen_name(0), kind.screen) != 0 || !start_posted(pws, b, kind.right)) return false;
    b.Rglinc = company_account(b.company_defaults, rec::company::l_income);
    b.glar = company_account(b.company_defaults, rec::company::l_receivable);
    b.glcash = usual_cash(b.company_defaults);
    b.glsdisc = company_account(b.company_defaults, rec::company::l_sales_discount);
    b.Rgllay = company_account(b.company_defaults, rec::company::l_layaway);
    return true;
}

void begin(Receipt& m, std::span<const Prompt> table, u16 stacks)
{
    map_prompts(m, table);
    renew_bank_accounts(m.dbcur, Receipt::started()->pmt.p_CC, Receipt::started()->glcash);
    if (stacks) add_row(m, {Receipt::started()->pmt.p_SK = stacks, 0, slots::documents(rec::cr::stack)});
    begin_posted(m);
}

}  // namespace trade::receipts
