// A posting document on its screen: its journal entry beside it, and the mark of a void one.
#include "posted.h"
#include "rec/gl.h"

namespace document
{

// ---- Start and end

bool start_posted(PWS* pws, posted_static& block, const Right& right)
{
    if (!start(pws, block, right)) return false;
    uchar funds[100];
    block.IsFundAccounting = ucl(get_pref(block.company_defaults, 0, "FUND ACCOUNTING", funds))[0] == 'Y';
    return true;
}

void begin_posted(Posted& m)
{
    if (gbl->G_environment & ENV_POSTING_BATCHES) batch(m.dbcur);
    begin(m);
}

void leave_posted(Posted& m)
{
    if (leave(m)) get_batch()[0] = 0;
}

void Posted::put_further_defaults()
{
    const DMA centre = gbl->G_default_PC;
    const Record account(rcredf(dbcur, centre, gbl->glfile[dbcur]));
    if (account && on_screen(pmt.p_PC)) set_link(pmt.p_PC, 0, fdget(account, rec::gl::number, 1), centre);
}

// ---- The mark of a void document

static void take_void_mark_off(Posted& m)
{
    if (!std::exchange(m.block.big_void, u16(0)) || !std::exchange(m.block.big_void_on, u16(0))) return;
    vanish(i16(m.pmt.p_BV), 1);
    prompt(PF_SCREEN, 0);  // it lay over many others
    if (m.pws->G_prompt) prompt(PF_CURRENT | PF_GROUP, m.pws->G_prompt);
}

// It is painted when everything else has been, and again after whatever the user does on the screen.
void Posted::mark_void()
{
    if (!is_void()) return take_void_mark_off(*this);
    block.big_void = 1;
    pws->scr_idle = 1;
    pws->G_10control |= GC10_INPUT_SEEN;
}

void say_void(Posted& m)
{
    control_word& painting = m.pws->G_10control;
    if (!m.block.record || !m.block.big_void) {
        m.pws->scr_idle = 0;  // nobody is woken for nothing
        return;
    }
    if (!(painting & GC10_INPUT_SEEN)) return;
    painting |= GC10_STRIP_REVEAL;  // over the screen as it is without the mark, else it gets darker each time
    prompt(PF_SHOW, m.pmt.p_BV);
    painting &= ~(GC10_STRIP_REVEAL | GC10_INPUT_SEEN);
    if (prompt_c* const mark = m.pws->pmtrec[m.pmt.p_BV]) mark->vanished = 1;  // other paintings leave it out
    m.block.big_void_on = 1;
}

// ---- What is on file

Record entry_of(u16 dbcur, MMD* document, u16 line)
{
    return Record(rcredf(dbcur, rlget(document, POSTED_ENTRIES, line), gbl->tjfile[dbcur]));
}

Record name_of(u16 dbcur, MMD* entry)
{
    return Record(rcredf(dbcur, rlget(entry, rec::tj::name, 0), gbl->namefile[dbcur]));
}

u16 Posted::date_of(const Filed& filed) const
{
    if (kind.date) return Kept::date_of(filed);
    return filed.entry ? fixget<u16>(filed.entry, rec::tj::date) : u16(0);
}

DMA Posted::party_of(const Filed& filed) const
{
    if (kind.party) return Kept::party_of(filed);
    return filed.entry ? rlget(filed.entry, rec::tj::name, 0) : 0;
}

Record show_posted_name(const Posted& m, const Filed& filed)
{
    Record name = name_of(m.dbcur, filed.entry);
    if (name) set_name(m.pmt.p_NM, 0, name);
    return name;
}

i64 posted_amount(const Filed& filed, int field, u16 line)
{
    const i16 number = sbtos(fdget(filed.document, field, line));
    return filed.entry && number > 0 ? s8btd(fdget(filed.entry, rec::tj::amount, u16(number))) : 0;
}

GL account_posted(const Filed& filed, int field, u16 line)
{
    GL account{};
    uchar text[101] = {};
    const i16 number = sbtos(fdget(filed.document, field, line));
    if (filed.entry && number > 0) trnaccount(filed.entry, u16(number), &account, text, 100, nullptr, 0);
    return account;
}

void show_posted_account(const Filed& filed, int field, u16 line, u16 prompt_number, bool with_text)
{
    const i16 number = sbtos(fdget(filed.document, field, line));
    if (number <= 0) return;
    GL account{};
    uchar text[101] = {};
    trnaccount(filed.entry, u16(number), &account, text, 100, nullptr, 0);
    if (with_text) set_line(prompt_number, line, text);
    put_account(prompt_number, line, account);
}

void show_entry(Posted& m)
{
    m.pws->G_SuperEditDMA = m.block.entry_address;
    if (!m.block.entry_address) return;
    gbl->G_rcusr = HAND_SHOW;
    screen(SCREEN_BY_NAME, 1, 0, "tj");
}

}  // namespace document
