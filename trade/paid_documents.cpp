#include "paid_documents.h"
#include "../document/links.h"
#include "invoices.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/item_si.h"
#include "rec/tj.h"

namespace trade
{

bool all_lines_paid(MMD* invoice, MMD* receipt)
{
    const auto count = [](MMD* record, u16 relation, MMD* wanted) {
        u16 found = 0;
        for (u16 line = 1; line <= rllin(record, relation); ++line)
            found += rlget(record, relation, line) == wanted->MMD_RCD->RCD_mlDMA;
        return found;
    };
    const u16 listed = count(invoice, rec::item_si::payments, receipt);
    return listed && listed == count(receipt, rec::cr::document, invoice);
}

// What was put by was moved on when its layaway was closed: the line stays tied to that, or its receipt could be
// deleted and the layaway account would lack the money.
static bool was_moved_on(const Posted& m, MMD* payment, u16 line)
{
    if (!payment || fixget<u16>(m.block.record, rec::item_si::status) & rec::item_si::f_layaway) return false;
    const Record entry = entry_of(m.dbcur, payment);
    const i16 number = sbtos(fdget(payment, rec::cr::line, line));
    const DMA account = entry && number > 0 ? rlget(entry, rec::tj::account, u16(number)) : 0;
    return account && account == company_account(m.block.company_defaults, rec::company::l_layaway).gl;
}

// It was on somebody else's invoice, which turns out to be the payer's own: he gets no credit for his money.
static bool give_back_to_payer(const Posted& m, MMD* payment, u16 line)
{
    const i16 number = sbtos(fdget(payment, rec::cr::line, line));
    const DMA address = rlget(payment, POSTED_ENTRIES, 1);
    const auto is_others = [&](MMD* entry) {
        return entry && number > 0 && rlget(entry, rec::tj::owner, u16(number)) &&
               rlget(entry, rec::tj::name, 1) == rlget(nullptr, m.pmt.p_NM, 0) &&
               !(fixget<u16>(entry, rec::tj::flags) & (rec::tj::f_void | rec::tj::f_exported));
    };
    if (!is_others(Record(rcred(m.dbcur, address)))) return true;
    Record entry;
    if (!hold_other(m.dbcur, address, entry) || !entry) return false;
    rlput(entry, rec::tj::owner, u16(number), 0);
    trnpost(m.dbcur, entry);
    return true;
}

// What was paid stays paid, for nothing in particular, when the document is deleted or becomes somebody else's.
// Payments are held only here: a clerk who changes one waits for its invoice, and would never get it from another who
// files that for any other reason.
bool leave_payments(const Posted& m, u16 payments)
{
    static_assert(rec::cr::document == rec::cd::document && rec::cr::line == rec::cd::line);
    for (u16 n = 1; n <= rllin(m.block.record, payments); ++n) {
        Record payment;
        if (!hold_other(m.dbcur, rlget(m.block.record, payments, n), payment)) return false;
        for (u16 line = 1; payment && line <= rllin(payment, rec::cr::document); ++line)
            if (rlget(payment, rec::cr::document, line) == m.block.address && !was_moved_on(m, payment, line)) {
                if (m.has_new_owner && !give_back_to_payer(m, payment, line)) return false;
                rlput(payment, rec::cr::document, line, 0);
            }
        if (payment && !rcwrt(m.dbcur, payment)) return false;
    }
    empty_relation(m.block.record, payments);
    return true;
}

bool has_other_name(const Posted& m)
{
    return m.block.entry && rlget(m.block.entry, rec::tj::name, 1) != rlget(nullptr, m.pmt.p_NM, 0);
}

bool becomes_anothers(const Posted& m, u16 payments) { return has_other_name(m) && rllin(m.block.record, payments); }

bool leave_former_owner(Posted& m, Fate fate, u16 payments)
{
    m.has_new_owner = fate == Fate::refiled && becomes_anothers(m, payments);
    return !m.has_new_owner || leave_payments(m, payments);
}

bool user_changes_paid() { return user_agrees("Document is paid. You should un-pay it first. Continue"); }

bool refuses_terms(bool was_paid_at_once, bool is_paid_at_once, bool has_payments)
{
    if (was_paid_at_once == is_paid_at_once || !has_payments) return false;
    message(MSGF_TIMED, "Document is paid. You should un-pay it first.");
    return true;
}

// What was paid, or put by, stands where the total stood then. Funds are not asked about: they refuse.
static bool leaves_money(const Posted& m, u16 payments, const GL& owed_on)
{
    if (!m.block.record || !rllin(m.block.record, payments) || has_other_name(m)) return false;
    const Invoice filed = read_invoice(m.dbcur, m.block.address);
    const GL before = filed && !filed.is_layaway() ? filed.account() : GL{};
    if (!before.gl || !owed_on.gl) return false;
    return before.gl != owed_on.gl || (!m.block.IsFundAccounting && before.pc1 != owed_on.pc1);
}

// What was credited for it stays with whose it was, too.
bool refuses_to_leave_payer(const Posted& m, u16 payments, u16 total_account, const GL& owed_on)
{
    if (leaves_money(m, payments, owed_on) && !user_changes_paid()) {
        go_to(m.pws, total_account);
        return true;
    }
    const bool is_left =
        (becomes_anothers(m, payments) && !user_changes_paid()) || (has_other_name(m) && refuses_to_leave_memos(m));
    if (!is_left) return false;
    go_to(m.pws, m.pmt.p_NM);
    return true;
}

bool refuses_mark_of_paid(Posted& m, bool is_paid)
{
    const bool is_marked = m.block.typed_on.test(m.pmt.p_FL) && typed_status(m) & ~m.status() & rec::doc::f_paid;
    return is_marked && !is_paid && refuse(m, m.pmt.p_FL, "The flag 1 comes by itself, once all of it is paid.");
}

}  // namespace trade
