// What a check writes: its record, its entry, the stock it bought, and the invoices it pays.
#include "checks.h"
#include "../document/proposals.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/gl.h"

namespace trade::checks
{

namespace
{

// Goods come in at what their account gets: a discount is posted beside it. Those that are returned leave at that.
void take_cost(Goods& g, i64 amount)
{
    if (!g.quantity) return;
    g.cost = price_of_one(amount, g.quantity);
    g.posted = amount;
}

bool move_stock(MovingDocument& m)
{
    const Prompts& p = Check::started()->pmt;
    std::vector<Goods> lines(rllin(nullptr, p.p_IN));
    for (u16 line = 1; line <= lines.size(); ++line) {
        Goods& g = lines[line - 1u];
        g.has_place = false;
        g.come_on = m.block.address;
        g.item = rlget(nullptr, p.p_IN, line);
        g.serial = rlget(nullptr, u16(p.p_IN + 1), line);
        g.quantity = Quantity(cents_at(p.p_QU, line));
        take_cost(g, cents_at(p.p_AM, line));
        g.is_used = is_bought_for_use(m.dbcur, g, rlget(nullptr, p.p_IA, line));
    }
    if (!exchange_goods(m.goods, lines)) return false;
    store_goods(m.block.record, bought_slots, lines);
    return true;
}

void store_block(Posted& m)
{
    const Prompts& p = Check::started()->pmt;
    if (!rlget(nullptr, p.p_NM, 0)) return;  // nobody to make it from
    if (cmpbuf(text_of(p.p_OO, 0), text_of(u16(p.p_OO + 1), 0), lenstr(text_of(p.p_OO, 0)) + 1) == 0)
        fddel(m.block.record, rec::cd::name_block, 0);  // made anew from the payee whenever it is shown
}

// The next check from this template is due one interval after this one, also when the date of this one is put right.
bool mark_template(Posted& m)
{
    const DMA started_from = Check::started()->recurDMA;  // kept until the check is on file, for another try
    const DMA address = started_from ? started_from : template_of(m);
    if (!address) return true;
    Record original;
    if (!hold_other(m.dbcur, address, original)) return false;
    if (!original) return true;
    if (!started_from && !is_due_again(original)) {
        if (dttos(fdget(original, rec::cd::last_used, 1)) == dttos(text_of(m.pmt.p_DT))) return true;
        forget_newest(original);
    }
    stamp_template(m, original);
    return rcwrt(m.dbcur, original) != 0;
}

// Two clerks may have started the same due check, or pay the whole balance of the same vendor.
bool is_paid_meanwhile(Posted& m)
{
    const cashout_static& b = *Check::started();
    if (pays_balance(b.vendbal) && owed_to(m, rlget(nullptr, b.pmt.p_NM, 0)) < b.vendbal) return true;
    const Record original(rcredf(m.dbcur, b.recurDMA, m.file()));
    return original && dttos(fdget(original, rec::cd::last_used, 1)) != b.last_paid;
}

// The payee was corrected after the line was typed: what is owed to vendors would fall, but nobody's balance.
bool owes_nobody(Posted& m)
{
    const cashout_static& b = *Check::started();
    if (b.is_AP || has_filed_name(m)) return false;
    for (u16 line = 1; line <= rllin(nullptr, b.pmt.p_IA); ++line) {
        if (!cents_at(b.pmt.p_AM, line) || rlget(nullptr, b.pmt.p_PI, line)) continue;
        if (account_type(m.dbcur, rlget(nullptr, b.pmt.p_IA, line)) & rec::gl::f_payable)
            return refuse(m, b.pmt.p_IA, not_a_vendor, line);
    }
    return false;
}

// Only a receipt hands over the goods that it pays the last of.
bool settles_layaway(Posted& m)
{
    const u16 documents = Check::started()->pmt.p_PI;
    for (u16 line = 1; line <= rllin(nullptr, documents); ++line) {
        const Invoice invoice = read_invoice(m, rlget(nullptr, documents, line));
        if (invoice && invoice.is_layaway() && invoice.total() && !open_amount(m, payments(), invoice))
            return refuse(m, documents, "The last of a layaway is paid on a receipt, which hands over the goods.",
                          line);
    }
    return false;
}

// What was put by goes to what the customer owes when the goods are fetched, less what checks had given back by then.
bool gave_back_put_by(const Posted& m)
{
    const Filed filed{m.block.record, m.block.entry};
    const DMA put_by_on = company_account(m.block.company_defaults, rec::company::l_layaway).gl;
    for (u16 line = 1; put_by_on && line <= rllin(filed.document, rec::cd::document); ++line) {
        const DMA address = rlget(filed.document, rec::cd::document, line);
        if (!address || account_posted(filed, rec::cd::line, line).gl != put_by_on) continue;
        if (const Invoice invoice = read_invoice(m, address); !invoice || !invoice.is_layaway()) return true;
    }
    return false;
}

bool lacks_goods(Check& m)
{
    const Prompts& p = Check::started()->pmt;
    for (u16 line = 1; line <= fdlin(nullptr, p.p_IN); ++line)
        if (lacks_item(m, p.p_IN, line)) return true;
    const bool new_goods = !m.block.record || m.block.typed_on.test(p.p_IN) || m.block.typed_on.test(p.p_QU);
    for (u16 line = 1; new_goods && line <= rllin(nullptr, p.p_IN); ++line) {
        count_goods(line);
        const Goods goods = linked_goods(p.p_IN, line, 1);
        if (cents_at(p.p_QU, line) && lacks_part(goods))  // it could never be sold
            return refuse(m, p.p_IN, part_is_required(goods).c_str(), line);
    }
    return false;
}

// Somebody has put a bill on hold since it was typed here: it had been paid all the same.
bool pays_held_since(const Check& m)
{
    const cashout_static& b = *Check::started();
    for (u16 line = 1; !m.block.record && !b.pays_held && line <= rllin(nullptr, b.pmt.p_PI); ++line)
        if (const Invoice bill = read_invoice(m, rlget(nullptr, b.pmt.p_PI, line));
            bill && bill.purchase && !may_pay_hold(bill))
            return true;
    return false;
}

// Who types only an amount, and files, may have meant what is open: a bill, or a customer's credit.
void tell_unpaid(Check& m)
{
    const cashout_static& b = *Check::started();
    const Prompts& p = b.pmt;
    const bool says_more =
        (b.is_AP && !is_blank(text_of(p.p_DS, 1))) || was_typed(p.p_IA, 1) || rlget(nullptr, p.p_IN, 1);
    if (m.block.record || says_more || line_count(p.lines()) > 1 || pays_documents(payments())) return;
    const bool owes = b.is_AP && leaves_open(m, payments(), TJ_PURCHASE);
    if (owes || leaves_open(m, payments(), TJ_SALES))
        remark(m, std::string("This check ") + (owes ? "pays no bill" : "settles no credit") +
                      ".\rOn the check, * under Invoice lists what is open.");
}

}  // namespace

bool Check::refuses()
{
    if (Posted::refuses()) return true;
    if (only_marks()) return false;
    if (refuses_without_name(*this, payments())) return refuse(*this, p_.p_NM, "Name error: who is paid is missing");
    const bool was_handed_out = block.locked && changes_reconciled(rec::cd::f_printed | rec::cd::f_reconciled);
    if (refuses_choice(*this, p_.p_IV) ||
        (was_handed_out && !user_agrees("?Check has been printed or reconciled - proceed with change")) ||
        lacks_goods(*this))
        return true;
    show_totals();
    if (lacks_account(*this, payments()) || owes_nobody(*this) || settles_layaway(*this) || pays_held_since(*this) ||
        refuses_to_pay_again(*this, payments(), "file", invoice_number) ||
        refuses_beside_account(*this, payments(), "file") ||
        (is_paid_meanwhile(*this) && !user_agrees("?This disbursement was paid meanwhile - file anyway")))
        return true;
    const bool pays_nobody = cents_at(p_.p_CA, 0) <= 0 && !only_clears();
    if (pays_nobody && !user_agrees("?Check total is less than or equal to zero - file anyway")) return true;
    tell_unpaid(*this);
    return false;
}

bool Check::write_own()
{
    MMD* const document = block.record;
    store_block(*this);
    fixput<u16>(document, rec::cd::reconciled_on, dttos(text_of(p_.p_RD)));
    return move_stock(*this) && post_payments(*this, payments()) && mark_template(*this);
}

const GoodsSlots* Check::goods_slots() const { return &bought_slots; }

bool Check::take_back(Fate fate)
{
    MMD* const document = block.record;
    const Filed filed{document, block.entry};
    std::vector<Goods> lines = goods_on(document, bought_slots);
    for (u16 line = 1; line <= lines.size(); ++line) {
        Goods& own = lines[line - 1u];
        own.come_on = block.address;
        take_cost(own, posted_amount(filed, rec::cd::line, line));
        own.is_used = was_bought_for_use(dbcur, own, account_posted(filed, rec::cd::line, line).gl);
    }
    if (fate == Fate::refiled)
        goods = std::move(lines);
    else if (!take_back_all(lines) || !make_due_again(*this, fate))
        return false;
    return take_back_payments(*this, payments(), fate);
}

bool Check::objects(Fate fate)
{
    const bool does_nothing = is_void() && fate == Fate::deleted;
    if (!does_nothing && gave_back_put_by(*this)) {
        const std::string gave = "This check gave back money of a layaway that is sold by now. Enter a ";
        message(MSGF_ERROR, (gave + (is_void() ? "new check." : "receipt for what comes back.")).c_str());
        return true;
    }
    if (fate == Fate::unvoided)
        return refuses_to_come_back() || refuses_to_pay_again(*this, payments(), "unvoid", invoice_number) ||
               refuses_beside_account(*this, payments(), "unvoid");
    return refuses_to_end_reconciled(fate, rec::cd::f_reconciled);
}

// What paid an invoice stays behind: it is paid.
void Check::keep_copy()
{
    for (u16 line = line_count(p_.lines()); line; --line)
        if (rlget(nullptr, p_.p_PI, line) || !is_blank(text_of(p_.p_PI, line))) remove_line(p_.lines(), line);
    take_number_of_account(*this);
    own_.recurDMA = 0;
    show_totals();
    if (!may_pay(*this, rlget(nullptr, p_.p_NM, 0))) forget_payee(own_);
}

}  // namespace trade::checks
