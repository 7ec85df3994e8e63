// What a check writes: its record, its entry, the stock it bought, and the invoices it pays.
#include "cashout.h"
#include "rec/doc.h"
#include "rec/gl.h"

using namespace document;

namespace
{

constexpr u32 MAY_CHANGE = rec::cd::f_printed | rec::cd::f_reconciled;
constexpr GoodsSlots goods_slots = {rec::cd::quantity, rec::cd::moved_at, rec::cd::item, rec::cd::serial};

// An item bought on a line comes into stock at the line's net price; one that is returned leaves.
bool move_stock(Posting& m)
{
    const cds_pmt& p = block()->pmt;
    std::vector<Goods> lines(rllin(nullptr, p.p_IN));
    for (u16 line = 1; line <= lines.size(); ++line) {
        Goods& g = lines[line - 1u];
        g.has_place = false;
        g.item = rlget(nullptr, p.p_IN, line);
        g.serial = rlget(nullptr, u16(p.p_IN + 1), line);
        g.quantity = cents_at(p.p_QU, line);
        if (g.quantity) g.cost = price_of_one(cents_at(p.p_AM, line) - cents_at(p.p_DA, line), g.quantity);
    }
    if (!exchange_goods(m.goods, lines)) return false;
    store_goods(m.block.documentMMD, goods_slots, lines);
    return true;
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

// The payee was corrected after the line was typed: what is owed to vendors would fall, but nobody's balance.
bool owes_nobody(Posting& m)
{
    const cashout_static& b = *block();
    if (b.is_AP || has_filed_name(m)) return false;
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
    if (lacks_name(m, payments(), p.p_OO)) return refuse(m, p.p_NM, "Name error: who is paid is missing");
    if (m.block.locked && btflag(text_of(p.p_FL)) & MAY_CHANGE &&
        !user_agrees("?Check has been printed or reconciled - proceed with change")) {
        m.pws->G_control |= GC_STAY;
        return true;
    }
    for (u16 line = 1; line <= fdlin(nullptr, p.p_IN); ++line)
        if (lacks_link(p.p_IN, line)) return refuse(m, p.p_IN, "Inventory error", line);
    for (u16 line = 1; line <= rllin(nullptr, p.p_IN); ++line)
        if (!m.block.documentMMD || m.block.typed_on.test(p.p_IN) || m.block.typed_on.test(p.p_QU)) count_goods(line);
    show_totals();
    if (lacks_account(m, payments()) || owes_nobody(m)) return true;
    const bool wanted = !pays_again(m, payments(), "file", invoice_number) &&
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
    return move_stock(m) && post_payments(m, payments()) && mark_template(m);
}

bool take_back(Posting& m, Fate fate)
{
    MMD* const document = m.block.documentMMD;
    const Filed filed{document, m.block.tjMMD};
    std::vector<Goods> lines = goods_on(document, goods_slots);
    for (u16 line = 1; line <= lines.size(); ++line) {
        const i64 net = posted_amount(filed, rec::cd::line, line) + posted_amount(filed, rec::cd::disc_line, line);
        Goods& g = lines[line - 1u];
        if (g.quantity) g.cost = price_of_one(net, g.quantity);
    }
    if (fate == Fate::refiled)
        m.goods = std::move(lines);
    else if (!take_back_all(lines))
        return false;
    return take_back_payments(m, payments());
}

bool objects(Posting& m, Fate fate)
{
    if (fate == Fate::unvoided) return pays_again(m, payments(), "unvoid", invoice_number);
    if (!(btflag(text_of(m.pmt.p_FL)) & rec::cd::f_reconciled)) return false;
    return !user_agrees(fate == Fate::voided ? "?Check has been reconciled - void anyway"
                                             : "?Check has been reconciled - delete anyway");
}

// What paid an invoice stays behind: it is paid.
void keep_copy(Posting& m)
{
    const cds_pmt& p = block()->pmt;
    for (u16 line = line_count(p.lines()); line; --line)
        if (rlget(nullptr, p.p_PI, line) || !is_blank(text_of(p.p_PI, line))) remove_line(p.lines(), line);
    for (const u16 prompt_number : {p.p_RD, p.p_FL, p.p_LI}) set(prompt_number, "");
    take_number_of_account(m);
    block()->recurDMA = 0;
    show_totals();
    if (!may_pay(m, rlget(nullptr, p.p_NM, 0))) forget_payee(*block());
}
