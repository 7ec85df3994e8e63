// A posting document on its screen: its journal entry beside it, and the mark of a void one.
#include "posted.h"
#include "layouts.h"
#include "rec/gl.h"

namespace document
{

// ---- Start and end

bool start_posted(PWS* pws, posted_static& block, const Right& right)
{
    if (!start(pws, block, right)) return false;
    block.IsFundAccounting = keeps_funds(block.company_defaults);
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

static VoidMark mark_of(Posted& m) { return {m.pmt.p_BV, m.block.big_void, m.block.big_void_on}; }

void Posted::mark_void() { mark_of(*this).put(pws, is_void()); }

void say_void(Posted& m)
{
    if (m.block.record)
        mark_of(m).paint(m.pws);
    else
        m.pws->scr_idle = 0;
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
    const i16 number = field ? sbtos(fdget(filed.document, field, line)) : i16(0);
    return filed.entry && number > 0 ? s8btd(fdget(filed.entry, rec::tj::amount, u16(number))) : 0;
}

i64 posted_total(const Filed& invoice)
{
    const DocumentSlots& at = document_slots(get_thread_dbcur(), invoice.document->MMD_RCD->RCD_fl);
    return posted_amount(invoice, at.total_line, 1) + posted_amount(invoice, at.cash_line, 1);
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
    if (!m.block.entry_address)
        return void(message(MSGF_TIMED, m.block.record ? "Nothing is posted for it" : "It is posted when it is filed"));
    gbl->G_rcusr = HAND_SHOW;
    screen(SCREEN_BY_NAME, 1, 0, "tj");
}

}  // namespace document
