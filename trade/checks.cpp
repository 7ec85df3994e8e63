// Starting the check screen: the accounts checks are posted to, and the series of check numbers.
#include "checks.h"
#include "bank_accounts.h"
#include "rec/company.h"

namespace trade::checks
{

Counter Check::counter() const { return {"cd", "no", own_.check_series}; }

// Some installations write checks and paychecks on the same paper.
const char* Check::taken_by(ctext number) const
{
    if (const char* const own = Kept::taken_by(number)) return own;
    const bool shared = gbl->G_environment & ENV_CHECKS_WITH_PAYROLL;
    return shared && find_text(dbcur, gbl->pjix1[dbcur], number) ? "Paycheck" : nullptr;
}

void Check::put_defaults()
{
    own_.recurDMA = 0;
    own_.pays_held = 0;
    take_vendor(own_, nullptr);
    own_.cash_shown = own_.glcash;
    set_account(p_.p_CC, 0, own_.glcash);
    find_check_series();
}

void Check::keep_defaults() { own_.glcash = own_.cash_shown; }

// The bank has it, or soon will, whatever flags are typed now.
const char* Check::why_final() const
{
    const bool stays = status() & rec::cd::f_printed && !(pws->G_4control & GC4_SYSOP);
    return stays ? "Can't change a printed check" : nullptr;
}

void Check::resolve_key(u16 prompt_number)
{
    if (prompt_number != p_.p_PI) return;
    resolve_number(block.sr, dbcur, {gbl->piix1[dbcur], gbl->piix4[dbcur]});
}

void Check::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_payee();
    if (prompt_number == p_.p_IN) enter_item();
    if (prompt_number == p_.p_PI) enter_invoice();
    if (prompt_number == p_.p_CC || prompt_number == p_.p_IA || prompt_number == p_.p_PC) enter_account();
}

void Check::touches(Touched& t) const
{
    Posted::touches(t);
    t.prompt(p_.p_PI);
    for (u16 i = 0; on_screen(p_.p_IN) && i < 2; ++i) t.prompt(u16(p_.p_IN + i));
}

PickList Check::make_list() const
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"Check", COL_TEXT, 90},
                          {"Name", COL_TEXT, 140},
                          {"Description", COL_TEXT, 190},
                          {"Net", COL_MONEY, 90}});
}

Check::Check(PWS* pws, const Kind& kind) : On(kind, pws) {}

// The company's; what it lacks is the line's own, as it was posted before.
static GL discount_account(u16 line)
{
    const u16 dbcur = get_thread_dbcur();
    const Record document(rcredf(dbcur, rlget(nullptr, Check::started()->pmt.p_PI, line), gbl->sifile[dbcur]));
    if (document && Check::started()->glsdisc.gl) return Check::started()->glsdisc;  // it was taken there
    const u16 own = Check::started()->pmt.p_DN;
    GL account = on_screen(own) ? account_at(own, line) : GL{};
    const GL& company = Check::started()->glpdisc;
    if (company.gl) account.gl = company.gl;
    if (company.pc1) account.pc1 = company.pc1;
    return account;
}

Payments payments()
{
    const Prompts& p = Check::started()->pmt;
    return {.pays_purchases = true,
            .run = p.lines(),
            .documents = p.p_PI,
            .amounts = p.p_AM,
            .percents = p.p_DP,
            .discounts = p.p_DA,
            .nets = p.p_NA,
            .accounts = p.p_IA,
            .cash = p.p_CC,
            .address = p.p_OO,
            .discount_account = discount_account,
            .layaway_account = Check::started()->gllay,
            .told_beyond_last_line = {MSGF_TIMED, "Disbursement can't have more than 500 lines"}};
}

Payments Check::columns() const { return payments(); }

// A profit center behind the account, typed or taken over from the check, is the same paper in the printer.
void find_check_series()
{
    const u16 bank = Check::started()->pmt.p_CC;
    const GL account = account_at(bank, 0);
    u16& series = Check::started()->check_series = place_of_bank_account(bank, account);
    if (!series) series = place_of_bank_account(bank, {{account.gl}, 0, 0, 0, 0, 0});
}

void take_number_of_account(Posted& m)
{
    find_check_series();
    uchar number[102];
    next_number(m.dbcur, m.counter(), number, 99);
    if (number[0]) set(m.pmt.p_NO, number);
}

bool prepare(PWS* pws, ctext library)
{
    cashout_static& b = block_in(pws, &PWS::cds, "9.0(A)", library);
    if (cmpb(get_screen_name(0), kind.screen) != 0 || !start_posted(pws, b, kind.right)) return false;
    uchar listed[100];
    b.allow_si = ucl(get_pref(b.company_defaults, 0, "ALLOWSIONCD", listed))[0] != 'N';
    b.glcash = company_account(b.company_defaults, rec::company::l_cash);
    b.glpdisc = company_account(b.company_defaults, rec::company::l_purchase_discount);
    b.glsdisc = company_account(b.company_defaults, rec::company::l_sales_discount);
    b.gllay = company_account(b.company_defaults, rec::company::l_layaway);
    return true;
}

void begin(Check& m, std::span<const Prompt> table)
{
    map_prompts(m, table);
    renew_bank_accounts(m.dbcur, Check::started()->pmt.p_CC, Check::started()->glcash);
    begin_posted(m);
}

}  // namespace trade::checks
