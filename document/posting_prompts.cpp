// What is typed on the prompts that all posting screens have: number, date, flags, names, accounts, profit centres.
#include "posting.h"

namespace document
{

bool something_typed(const Posting& m, u16 besides)
{
    std::bitset<512> typed = m.block.typed_on;
    typed.reset(besides);
    return m.block.locked || typed.any();
}

void enter_number(Posting& m)
{
    PWS* pws = m.pws;
    uchar key[64] = {};
    rmvwhite(cpn(pws->G_kout, key, 20));
    const DMA found = key[0] ? ixexac(m.dbcur, m.index(), key) : 0;
    if (!found) return;
    if (found == m.block.documentDMA) {  // its own number again is no change
        pws->G_control &= ~GC_CHANGED;
        return;
    }
    if (!is_of_screen(m, found)) return;
    pws->G_control &= ~GC_CHANGED;
    if (something_typed(m, m.pmt.p_NO) && !user_abandons()) {
        set(m.pmt.p_NO, pws->G_old_kout);
        return;
    }
    open_posting(m, found);
}

// On an empty screen a value may be what to look for.
static bool is_looked_for(const Posting& m) { return m.pws->G_lastkey == KEY_F6 + KEY_SHIFT && !m.block.documentMMD; }

void enter_date(Posting& m)
{
    if (is_looked_for(m) || change_refused(m)) return;  // else the next document would bear that date
    const uchar* typed = m.pws->G_kout;
    if (check_date(typed)) {
        period_date(typed);
        // The next one bears this date, but not that of an old one that is corrected.
        if (!m.block.documentDMA) stodt2000(dttos(typed), m.block.dateS);
    }
    if (m.block.documentDMA && !(gbl->G_modules[0] & MOD0_PERIODS_RELAXED)) after_date();
}

void enter_flags(Posting& m)
{
    if (is_looked_for(m) || change_refused(m)) return;
    constexpr u32 void_codes = 0x80000001;  // "0", and the "V" that people type
    const u32 typed = btflag(m.pws->G_kout);
    if (!(typed & void_codes) || m.is_void()) return;
    message(MSGF_TIMED, "You must use F8 to void a document");
    set(m.pmt.p_FL, flagtb(typed & ~void_codes));
    hold_warned_entry(m.pws);
}

// ---- Names and accounts

Entry enter_party(Posting& m, u32 flags, u16 kind, Record& name)
{
    const u16 bad_before = std::exchange(m.block.bad_name, u16(0));
    DMA chosen;
    const Entry entry = enter_name(m.pws, flags | LK_EMPTY_OK, kind, chosen);
    const bool is_unknown = entry == Entry::refused && !(gbl->G_rckav & RES_WRONG_ROLE);
    if (entry == Entry::only_looked) m.block.bad_name = bad_before;
    if (is_unknown) m.block.bad_name = 1;
    if (entry == Entry::only_looked || is_unknown) return entry;
    if (!chosen) return Entry::none;
    name.reset(rcredf(m.dbcur, chosen, gbl->namefile[m.dbcur]));
    if (name) {  // also one of another role: the key that ended the entry counts
        m.pws->G_control &= ~GC_STAY;
        m.pws->stopfuncs = 0;
    } else {
        m.pws->G_control |= GC_STAY;
    }
    return Entry::chosen;
}

void mark_bad_account(Posting& m, u16 prompt_number, u16 line)
{
    m.block.bad_account = 1;
    m.block.ba_field = prompt_number;
    m.block.ba_line = line;
}

void refuse_account(Posting& m, u16 prompt_number, u16 line)
{
    mark_bad_account(m, prompt_number, line);
    put_account(prompt_number, line, {});  // not the one that stood there before
}

// Here a number is that of a centre, also without the point that sets centres apart from accounts.
static void mark_centre(const PWS* pws, uchar* typed)
{
    if (typed[0] == '.' || typed[0] == '+' || (!typed[0] && pws->G_lastkey != KEY_STAR)) return;
    const std::string text = reinterpret_cast<const char*>(typed);
    cpn(("." + text).c_str(), typed, 2049);
}

bool choose_centre(Posting& m, GL& account)
{
    mark_centre(m.pws, m.pws->G_kout);
    getgl(LK_EMPTY_OK | LK_ALONE | LK_ONLY_PROFIT_CENTRES, &account);
    return !(gbl->G_rckav & RES_REFUSED);
}

// With the profit centres and the job behind it.
static void enter_centre(Posting& m)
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

Record enter_posted_account(Posting& m, GL& account)
{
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
