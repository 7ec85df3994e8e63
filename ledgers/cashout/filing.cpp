// What a check writes: its record, its entry, the stock it bought, and the invoices it pays.
#include "cashout.h"

using namespace document;

namespace
{

constexpr u32 MAY_CHANGE = rec::cd::f_printed | rec::cd::f_reconciled;

// An item bought on a line comes into stock at the line's net price, and leaves again when the line is taken back.
// When somebody else holds the item, that fails the whole filing.
void move_stock(MMD* document, u16 line, i64 net, i64 direction)
{
    DMA item = rlget(document, rec::cd::item, line), serial = rlget(document, rec::cd::serial, line), none = 0;
    i64 quantity = s8btd(fdget(document, rec::cd::quantity, line));
    if (!item || !quantity) return;
    i64 cost = net * 1000000;
    s8dvr(&cost, quantity);
    quantity *= direction;
    invmod(direction > 0 ? 0 : 2, &item, &serial, &none, &none, &quantity, nullptr, nullptr, &cost, nullptr, nullptr,
           0);
}

void store_block(Posting& m)
{
    const cds_pmt& p = block()->pmt;
    if (cmpbuf(text_of(p.p_OO, 0), text_of(u16(p.p_OO + 1), 0), lenstr(text_of(p.p_OO, 0)) + 1) == 0)
        fddel(m.block.documentMMD, rec::cd::name_block, 0);  // made anew from the payee whenever it is shown
}

// The next check from this template is due one interval after this one.
bool mark_template(Posting& m)
{
    const DMA address = std::exchange(block()->recurDMA, 0);
    if (!address) return true;
    const Record original(rcredl(m.dbcur, address));
    if (!original) {
        if (krt_locked_by()[0]) tell_locked(krt_locked_by());
        return !krt_locked_by()[0];
    }
    fdput(original, rec::cd::last_used, 0, text_of(m.pmt.p_DT));
    return rcwrt(m.dbcur, original) != 0;
}

}  // namespace

bool refuses(Posting& m)
{
    const cds_pmt& p = block()->pmt;
    if (is_blank(text_of(p.p_OO)) && !rlget(nullptr, p.p_NM, 1)) return refuse(m, p.p_NM, "Name error");
    if (m.block.locked && btflag(text_of(p.p_FL)) & MAY_CHANGE &&
        !(noyes(MSGF_BOX | MSGF_QUESTION, "?Check has been printed or reconciled - proceed with change") & 0xFF)) {
        m.pws->G_control |= GC_STAY;
        return true;
    }
    show_totals();
    if (cents_at(p.p_CA, 0) > 0 ||
        noyes(MSGF_BOX | MSGF_QUESTION, "?Check total is less than or equal to zero - file anyway") & 0xFF)
        return false;
    m.pws->G_control |= GC_STAY;
    return true;
}

bool write_own(Posting& m)
{
    const cashout_static& b = *block();
    const cds_pmt& p = b.pmt;
    MMD* const document = m.block.documentMMD;
    store_block(m);
    fixput<u16>(document, rec::cd::reconciled_on, dttos(text_of(p.p_RD)));
    JournalMap map;
    std::vector<FundedLine> lines;
    uchar number[12];
    for (u16 line = 1; line <= line_count(p.lines()); ++line) {
        const i64 amount = cents_at(p.p_AM, line), discount = cents_at(p.p_DA, line);
        const DMA paid = rlget(nullptr, p.p_PI, line);
        FundedLine posted{with_centres(m, account_at(p.p_IA, line)), amount, b.glpdisc, -discount, paid};
        const GL own = account_at(p.p_DN, line);
        if (!posted.discount_account.gl) posted.discount_account = own;
        if (!posted.discount_account.pc1) posted.discount_account.pc1 = own.pc1;
        if (amount) fdput(document, rec::cd::line, line, sstob(i16(map.add(amount, posted.account)), number, 11));
        if (discount) {
            posted.discount_account = with_centres(m, posted.discount_account);
            fdput(document, rec::cd::disc_line, line,
                  sstob(i16(map.add(-discount, posted.discount_account)), number, 11));
        }
        lines.push_back(posted);
        if (paid) rlput(document, rec::cd::document, line, paid);
        if (const DMA item = rlget(nullptr, p.p_IN, line)) rlput(document, rec::cd::item, line, item);
        if (const DMA serial = rlget(nullptr, u16(p.p_IN + 1), line)) rlput(document, rec::cd::serial, line, serial);
        move_stock(document, line, amount - discount, 1);
    }
    const GL cash = with_centres(m, account_at(p.p_CC, 0));
    fdput(document, rec::cd::cash_line, 0, sstob(i16(map.add(-map.sum(), cash)), number, 11));
    add_fund_lines(m, map, lines, cash);
    if (!map.file(m, dttos(text_of(p.p_DT)))) return false;
    for (u16 line = 1; line <= u16(lines.size()); ++line)
        if (!pay(m, payments(), lines[line - 1].document, lines[line - 1].account.gl, lines[line - 1].amount))
            return false;
    return mark_template(m);
}

bool take_back(Posting& m, Fate)
{
    MMD* const document = m.block.documentMMD;
    const Filed filed{document, m.block.tjMMD};
    for (u16 line = 1; line <= rllin(document, rec::cd::item); ++line)
        move_stock(document, line,
                   posted_amount(filed, rec::cd::line, line) + posted_amount(filed, rec::cd::disc_line, line), -1);
    return take_back_payments(m, payments());
}

bool objects(Posting& m, Fate fate)
{
    if (fate == Fate::unvoided || !(btflag(text_of(m.pmt.p_FL)) & rec::cd::f_reconciled)) return false;
    return !(noyes(MSGF_BOX | MSGF_QUESTION, fate == Fate::voided ? "?Check has been reconciled - void anyway"
                                                                  : "?Check has been reconciled - delete anyway") &
             0xFF);
}

// What paid an invoice stays behind: it is paid.
void keep_copy(Posting&)
{
    const cds_pmt& p = block()->pmt;
    for (u16 line = line_count(p.lines()); line; --line)
        if (rlget(nullptr, p.p_PI, line) || *text_of(p.p_PI, line)) remove_line(p.lines(), line);
    set(p.p_RD, "");
    show_totals();
}
