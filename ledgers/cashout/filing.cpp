// What a check writes: its record, its entry, the stock it bought, and the invoices it pays.
#include "cashout.h"
#include "rec/doc.h"
#include "rec/gl.h"

using namespace document;

namespace
{

constexpr u32 MAY_CHANGE = rec::cd::f_printed | rec::cd::f_reconciled;

// An item bought on a line comes into stock at the line's net price, and leaves again when the line is taken back.
// When somebody else holds the item, that fails the whole filing.
void move_stock(MMD* document, u16 line, i64 net, i64 direction)
{
    DMA item = rlget(document, rec::cd::item, line), serial = rlget(document, rec::cd::serial, line);
    i64 quantity = s8btd(fdget(document, rec::cd::quantity, line));
    if (!item || !quantity) return;
    i64 cost = price_of_one(net, quantity);
    quantity *= direction;
    invmod(direction > 0 ? 0 : 2, &item, &serial, nullptr, nullptr, &quantity, nullptr, nullptr, &cost, nullptr,
           nullptr, 0);
}

void store_block(Posting& m)
{
    const cds_pmt& p = block()->pmt;
    if (!rlget(nullptr, p.p_NM, 0)) return;  // nobody to make it from
    if (cmpbuf(text_of(p.p_OO, 0), text_of(u16(p.p_OO + 1), 0), lenstr(text_of(p.p_OO, 0)) + 1) == 0)
        fddel(m.block.documentMMD, rec::cd::name_block, 0);  // made anew from the payee whenever it is shown
}

// The next check from this template is due one interval after this one.
bool mark_template(Posting& m)
{
    const DMA address = block()->recurDMA;  // kept until the check is on file, for another try
    if (!address) return true;
    const Record original(rcredl(m.dbcur, address));
    if (!original) {
        if (krt_locked_by()[0]) tell_locked(krt_locked_by());
        return !krt_locked_by()[0];
    }
    stamp_template(m, original);
    return rcwrt(m.dbcur, original) != 0;
}

// Two clerks may have started the same due check, or pay the whole balance of the same vendor.
bool is_paid_meanwhile(Posting& m)
{
    const cashout_static& b = *block();
    if (pays_balance(b.vendbal) && owed_to(m, rlget(nullptr, b.pmt.p_NM, 0)) < b.vendbal) return true;
    const Record original(rcredf(m.dbcur, b.recurDMA, m.file()));
    return original && dttos(fdget(original, rec::cd::last_used, 1)) != b.last_paid;
}

// How far others have paid an invoice that gets too much with this check. Null: it doesn't.
const char* paid_before(const Posting& m, const Invoice& invoice)
{
    if (invoice.flags() & rec::doc::f_paid) return " is already paid";
    const Payments p = payments();
    const i64 left = open_amount(m, p, invoice);
    const bool is_too_much = left && (left < 0) != (p.due(invoice, invoice.total()) < 0);
    return invoice.paid() && is_too_much ? " is already paid in part" : nullptr;
}

// Another check has paid it since it was typed here, or since this one was made void: the vendor would get it twice.
bool pays_again(Posting& m, const char* verb)
{
    const cds_pmt& p = block()->pmt;
    MMD* const filed = m.is_void() ? nullptr : m.block.documentMMD;
    for (u16 line = 1; line <= rllin(nullptr, p.p_PI); ++line) {
        const Invoice invoice = read_invoice(m.dbcur, rlget(nullptr, p.p_PI, line));
        const char* const paid = invoice && cents_at(p.p_AM, line) ? paid_before(m, invoice) : nullptr;
        if (!paid) continue;
        bool by_this_one = false;
        for (u16 own = 1; filed && own <= rllin(filed, rec::cd::document); ++own)
            by_this_one |= rlget(filed, rec::cd::document, own) == invoice.address();
        if (by_this_one) continue;
        if (!user_agrees(("?Invoice " + invoice_number(invoice) + paid + " - " + verb + " anyway").c_str()))
            return true;
    }
    return false;
}

// The payee was corrected after the line was typed: what is owed to vendors would fall, but nobody's balance.
bool owes_nobody(Posting& m)
{
    const cashout_static& b = *block();
    if (b.is_AP) return false;
    for (u16 line = 1; line <= rllin(nullptr, b.pmt.p_IA); ++line) {
        if (!cents_at(b.pmt.p_AM, line) || rlget(nullptr, b.pmt.p_PI, line)) continue;
        if (account_type(m.dbcur, rlget(nullptr, b.pmt.p_IA, line)) & rec::gl::f_payable)
            return refuse(m, b.pmt.p_IA, not_a_vendor, line);
    }
    return false;
}

}  // namespace

bool refuses(Posting& m)
{
    const cds_pmt& p = block()->pmt;
    if (lacks_name(m, payments(), p.p_OO)) return refuse(m, p.p_NM, "Name error");
    if (m.block.locked && btflag(text_of(p.p_FL)) & MAY_CHANGE &&
        !user_agrees("?Check has been printed or reconciled - proceed with change")) {
        m.pws->G_control |= GC_STAY;
        return true;
    }
    for (u16 line = 1; line <= fdlin(nullptr, p.p_IN); ++line)
        if (lacks_link(p.p_IN, line)) return refuse(m, p.p_IN, "Inventory error", line);
    show_totals();
    if (lacks_account(m, payments()) || owes_nobody(m)) return true;
    const bool wanted = !pays_again(m, "file") &&
                        (!is_paid_meanwhile(m) || user_agrees("?This disbursement was paid meanwhile - file anyway"));
    if (wanted && (cents_at(p.p_CA, 0) > 0 || user_agrees("?Check total is less than or equal to zero - file anyway")))
        return false;
    m.pws->G_control |= GC_STAY;
    return true;
}

bool write_own(Posting& m)
{
    const cds_pmt& p = block()->pmt;
    MMD* const document = m.block.documentMMD;
    store_block(m);
    fixput<u16>(document, rec::cd::reconciled_on, dttos(text_of(p.p_RD)));
    for (u16 line = 1; line <= rllin(nullptr, p.p_IN); ++line) {
        rlput(document, rec::cd::item, line, rlget(nullptr, p.p_IN, line));
        rlput(document, rec::cd::serial, line, rlget(nullptr, u16(p.p_IN + 1), line));
        move_stock(document, line, cents_at(p.p_AM, line) - cents_at(p.p_DA, line), 1);
    }
    return post_payments(m, payments()) && mark_template(m);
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
    if (fate == Fate::unvoided) return pays_again(m, "unvoid");
    if (!(btflag(text_of(m.pmt.p_FL)) & rec::cd::f_reconciled)) return false;
    return !user_agrees(fate == Fate::voided ? "?Check has been reconciled - void anyway"
                                             : "?Check has been reconciled - delete anyway");
}

// What paid an invoice stays behind: it is paid.
void keep_copy(Posting& m)
{
    const cds_pmt& p = block()->pmt;
    for (u16 line = line_count(p.lines()); line; --line)
        if (rlget(nullptr, p.p_PI, line) || *text_of(p.p_PI, line)) remove_line(p.lines(), line);
    for (const u16 prompt_number : {p.p_RD, p.p_FL, p.p_LI}) set(prompt_number, "");
    take_number_of_account(m);
    block()->recurDMA = 0;
    show_totals();
    if (!may_pay(m, rlget(nullptr, p.p_NM, 0))) forget_payee(*block());
}
