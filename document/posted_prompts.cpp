// What is typed on the prompts that only posting screens have: their date and flags, accounts, profit centres.
#include "posted.h"

namespace document
{

void enter_date(Posted& m)
{
    if (is_looked_for(m) || change_refused(m)) return;  // else the next document would bear that date
    const uchar* typed = m.pws->G_kout;
    if (check_date(typed)) {
        period_date(typed);
        // The next one bears this date, but not that of an old one that is corrected.
        if (!m.block.address) stodt2000(dttos(typed), m.block.dateS);
        warn_of_year(m.pws, dttos(typed));
    }
    if (m.block.address && !(gbl->G_modules[0] & MOD0_PERIODS_RELAXED)) after_date();
}

void enter_flags(Posted& m)
{
    if (is_looked_for(m) || change_refused(m)) return;
    const u32 void_codes = m.kind.status.high ? 0x1 : 0x80000001;  // "0", and the "V" that people type
    const u32 typed = btflag(m.pws->G_kout);
    if (!(typed & void_codes) || m.is_void()) return;
    message(MSGF_TIMED, "You must use F8 to void a document");
    set(m.pmt.p_FL, flagtb(typed & ~void_codes));
}

// ---- Accounts

// Here a number is that of a centre, also without the point that sets centres apart from accounts.
static void mark_centre(const PWS* pws, uchar* typed)
{
    if (typed[0] == '.' || typed[0] == '+' || (!typed[0] && pws->G_lastkey != KEY_STAR)) return;
    const std::string text = reinterpret_cast<const char*>(typed);
    cpn(("." + text).c_str(), typed, 2049);
}

bool choose_centre(Posted& m, GL& account)
{
    mark_centre(m.pws, m.pws->G_kout);
    getgl(LK_EMPTY_OK | LK_ALONE | LK_ONLY_PROFIT_CENTRES, &account);
    return !(gbl->G_rckav & RES_REFUSED);
}

// With the profit centres and the job behind it.
static void enter_centre(Posted& m)
{
    GL account{};
    m.block.bad_account = 0;
    if (!choose_centre(m, account)) {
        refuse_account(m, m.pmt.p_PC, m.pws->G_fldlin);
        return;
    }
    const DMA parts[] = {account.pc1, account.pc2, account.pc3, account.pc4, account.job};
    for (u16 i = 0; i < std::size(parts); ++i) rlput(nullptr, u16(m.pmt.p_PC + i), 0, parts[i]);
}

Record enter_posted_account(Posted& m, GL& account)
{
    if (leads_elsewhere(m.pws) || change_refused(m)) return {};
    const u16 prompt_number = m.pws->G_prompt, line = m.pws->G_fldlin;
    if (prompt_number == m.pmt.p_PC) {
        enter_centre(m);
        return {};
    }
    const u16 bad_before = std::exchange(m.block.bad_account, u16(0));
    const Entry entry = enter_account(m.pws, LK_EMPTY_OK, account);
    if (entry == Entry::only_looked) m.block.bad_account = bad_before;
    if (entry == Entry::none) put_account(prompt_number, line, account);
    Record record(entry == Entry::chosen ? rcredf(m.dbcur, account.gl, gbl->glfile[m.dbcur]) : nullptr);
    if (entry == Entry::refused || (entry == Entry::chosen && !record)) refuse_account(m, prompt_number, line);
    return record;
}

}  // namespace document
