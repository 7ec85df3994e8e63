// What the lines of a check or receipt do to invoices when they are posted or taken back.
#include <set>
#include <sstream>
#include "payments.h"
#include "../document/history.h"
#include "../document/links.h"
#include "../document/proposals.h"
#include "rec/ar.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/item_si.h"

namespace trade
{

static_assert(rec::cd::line == rec::cr::line && rec::cd::disc_line == rec::cr::disc_line &&
              rec::cd::cash_line == rec::cr::cash_line && rec::cd::document == rec::cr::document);

namespace
{

// Sales that are paid line by line: what a payment did to them stands with it, so that just that is taken back.
constexpr int applied = rec::cd::applied;
static_assert(rec::cd::applied == rec::cr::applied);

struct PaidLine {
    u16 line;  // 0: what is owed beside the lines, as tax
    i64 cents;
};

i64 sum_of(std::span<const PaidLine> lines)
{
    i64 sum = 0;
    for (const PaidLine& paid : lines) sum += paid.cents;
    return sum;
}

std::string as_text(std::span<const PaidLine> lines)  // "1=10000 2=5000"
{
    std::string text;
    for (const PaidLine& paid : lines)
        text += (text.empty() ? "" : " ") + std::to_string(paid.line) + "=" + std::to_string(paid.cents);
    return text.empty() ? "0=0" : text;
}

std::vector<PaidLine> lines_in(ctext written)
{
    std::vector<PaidLine> lines;
    std::istringstream text{std::string(written.line())};
    for (std::string one; text >> one;)
        if (const size_t equals = one.find('='); equals != one.npos)
            lines.push_back({u16(sbtos(one.c_str())), s8btd(one.substr(equals + 1).c_str())});
    return lines;
}

i64 paid_on(const Invoice& invoice, u16 line) { return s8btd(fdget(invoice.record, invoice.at->line_paid, line)); }

void add_paid(const Invoice& invoice, u16 line, i64 cents)
{
    const i64 paid = paid_on(invoice, line) + cents;
    fdput(invoice.record, invoice.at->line_paid, line, paid ? std::to_string(paid).c_str() : "");
}

i64 due_on(const Invoice& invoice, u16 line)
{
    const i16 number = sbtos(fdget(invoice.record, invoice.at->line, line));
    return number > 0 ? -s8btd(fdget(invoice.entry, rec::tj::amount, u16(number))) : 0;
}

std::vector<u16> lines_meant(const Invoice& invoice, const PaidLines& wanted)
{
    std::vector<u16> lines;
    for (u16 line = 1; line <= fdlin(invoice.record, invoice.at->line); ++line)
        if ((!wanted.stack || rlget(invoice.record, invoice.at->stack, line) == wanted.stack) &&
            (wanted.ticket.empty() || !cmpbn(fdget(invoice.record, invoice.at->ticket, line), wanted.ticket.c_str())))
            lines.push_back(line);
    return lines;
}

// The lines that are meant are paid in turn, as far as they and the invoice are open. What is left stays the customer's.
// What comes back is taken off where too much was paid, then off the one that had got just that, then off the last ones.
std::vector<PaidLine> pay_lines(const Invoice& invoice, i64 amount, const PaidLines& wanted)
{
    const i64 sign = invoice.total() < 0 ? -1 : 1;  // credits are negative on file
    i64 left = sign * amount, open = sign * (invoice.total() - invoice.paid());
    std::vector<PaidLine> taken;
    const auto take = [&](u16 line, i64 cents) {
        if (!cents) return;
        taken.push_back({line, sign * cents});
        if (line) add_paid(invoice, line, sign * cents);
        left -= cents;
        open -= cents;
    };
    std::vector<u16> lines = lines_meant(invoice, wanted);
    if (left < 0) {
        std::ranges::reverse(lines);
        for (const u16 line : lines)
            take(line, -std::clamp<i64>(sign * (paid_on(invoice, line) - due_on(invoice, line)), 0, -left));
        take(0, -std::clamp<i64>(-open, 0, -left));  // paid for a line that is gone
        std::ranges::stable_partition(lines, [&](u16 line) { return sign * paid_on(invoice, line) == -left; });
        for (const u16 line : lines) take(line, -std::clamp<i64>(sign * paid_on(invoice, line), 0, -left));
        take(0, left);
        return taken;
    }
    const auto pay = [&](u16 line, i64 due) { take(line, std::max<i64>(std::min({left, open, due}), 0)); };
    for (const u16 line : lines) pay(line, sign * (due_on(invoice, line) - paid_on(invoice, line)));
    if (wanted.is_any()) pay(0, open);
    return taken;
}

// Lines may have been taken out since: then the others give back what these had.
void unpay_lines(const Invoice& invoice, std::span<const PaidLine> lines)
{
    i64 missing = 0;
    for (const PaidLine& paid : lines)
        if (paid.line && due_on(invoice, paid.line))
            add_paid(invoice, paid.line, -paid.cents);
        else if (paid.line)
            missing += paid.cents;
    for (u16 line = 1; missing && line <= fdlin(invoice.record, invoice.at->line_paid); ++line) {
        const i64 paid = paid_on(invoice, line);
        const i64 back = missing > 0 ? std::clamp<i64>(paid, 0, missing) : std::clamp<i64>(paid, missing, 0);
        if (back) add_paid(invoice, line, -back);
        missing -= back;
    }
}

// A line settles its document only where it posts to the kind of account on which the document stands.
bool settles(u16 dbcur, const Payments& p, const Invoice& invoice, DMA line_account)
{
    if (!line_account) return false;
    if (line_account == p.layaway_account.gl) return true;
    const u16 total = invoice.total_line();  // none: it comes to nothing
    if (total && line_account == rlget(invoice.entry, rec::tj::account, total)) return true;
    return account_type(dbcur, line_account) & (invoice.purchase ? rec::gl::f_payable : rec::gl::f_receivable);
}

// A document of the program's own ledger is settled to the cent, so that money paid too much stays open; one of the
// other ledger also when more was set off against it.
bool is_settled(const Payments& p, const Invoice& invoice)
{
    const i64 open = invoice.total() - invoice.paid();
    if (invoice.purchase == p.pays_purchases) return open == 0;
    return invoice.total() >= 0 ? open <= 0 : open >= 0;
}

template <class T>
void set_bit(MMD* record, int place, T bit, bool on)
{
    const T word = fixget<T>(record, place);
    fixput<T>(record, place, T(on ? word | bit : word & ~bit));
}

enum class Held { yes, no_invoice, refused };

Held refused_or_gone() { return is_held_elsewhere() ? Held::refused : Held::no_invoice; }

Held hold_invoice(Posted& m, DMA address, DMA owner, Invoice& invoice)
{
    const u16 dbcur = m.dbcur;
    invoice.record = m.take_held(address);
    if (!invoice.record) invoice.record.reset(rcredl(dbcur, address));
    if (!invoice.record) return refused_or_gone();
    const DMA entry = recognise_for(dbcur, owner, invoice);
    if (!entry) return Held::no_invoice;
    invoice.entry.reset(rcredlf(dbcur, entry, gbl->tjfile[dbcur]));
    return invoice.entry ? Held::yes : refused_or_gone();
}

// All that he has got covers his parts anew.
bool write_paid_part(u16 dbcur, Invoice& invoice, i64 amount)
{
    std::vector<OwedPart> all = parts_of(dbcur, invoice.record);
    spread(all, invoice.name(), invoice.paid() + amount);
    invoice.entry.reset();
    return store_paid(dbcur, invoice.record, all);
}

bool write_paid(PayingDocument& m, const Payments& p, Invoice& invoice, i64 amount)
{
    if (!m.paid_changed(invoice, amount)) return false;
    if (!invoice.parts.empty()) return write_paid_part(m.dbcur, invoice, p.due(invoice, amount));
    fixput<i64>(invoice.record, invoice.at->paid, invoice.paid() + p.due(invoice, amount));
    const bool settled = is_settled(p, invoice);
    set_bit<u16>(invoice.record, invoice.at->status, rec::doc::f_paid, settled);
    set_bit<u16>(invoice.entry, rec::tj::flags, rec::tj::f_paid, settled);
    return rcwrt(m.dbcur, invoice.entry) && rcwrt(m.dbcur, invoice.record);
}

}  // namespace

bool has_line_for(const Invoice& invoice, const PaidLines& wanted)
{
    return wanted.is_any() || !invoice.at->line_paid ||
           std::ranges::any_of(lines_meant(invoice, wanted), [&](u16 line) { return due_on(invoice, line); });
}

i64 open_on_lines(const Invoice& invoice, const PaidLines& wanted, i64 open)
{
    if (wanted.is_any() || !invoice.at->line_paid || !has_line_for(invoice, wanted)) return open;
    i64 there = 0;
    for (const u16 line : lines_meant(invoice, wanted)) there += due_on(invoice, line) - paid_on(invoice, line);
    return open < 0 ? std::clamp<i64>(there, open, 0) : std::clamp<i64>(there, 0, open);
}

Invoice without_own_payment(const PayingDocument& m, DMA document)
{
    Invoice sale = read_invoice(m, document);
    if (!sale || !sale.at->line_paid || sale.is_layaway()) return {};
    sale.record = copy_of(sale.record);
    MMD* const filed = m.is_void() ? nullptr : m.block.record;
    for (u16 line = 1; filed && line <= rllin(filed, rec::cr::document); ++line) {
        if (rlget(filed, rec::cr::document, line) != document) continue;
        const std::vector<PaidLine> lines = lines_in(fdget(filed, applied, line));
        unpay_lines(sale, lines);
        fixput<i64>(sale.record, sale.at->paid, sale.paid() - sum_of(lines));
    }
    return sale;
}

u16 PayingDocument::unchanged_on_file(u16 line) const
{
    const Payments p = columns();
    for (u16 column = p.run.first; column <= p.run.last; ++column)
        if (was_typed(column, line)) return 0;
    const u16 own = line_on_file(p.nets, line);
    if (!own || rlget(block.record, rec::cd::document, own) != rlget(nullptr, p.documents, line)) return 0;
    const i64 filed = p.sign() * posted_amount({block.record, block.entry}, rec::cd::line, own);
    return filed == cents_at(p.amounts, line) ? own : u16(0);
}

std::set<DMA> PayingDocument::keep_unchanged()
{
    const u16 documents = columns().documents;
    std::set<DMA> all, changed;
    std::set<u16> own;
    for (u16 line = 1; line <= rllin(nullptr, documents); ++line) {
        const u16 filed = unchanged_on_file(line);
        own.insert(filed);
        (filed ? all : changed).insert(rlget(nullptr, documents, line));
        if (filed) as_before[line] = text_in(block.record, applied, filed);
    }
    for (u16 line = 1; line <= rllin(block.record, rec::cr::document); ++line)
        if (!own.contains(line)) changed.insert(rlget(block.record, rec::cr::document, line));
    for (const DMA document : changed) all.erase(document);
    std::erase_if(as_before, [&](const auto& one) { return !all.contains(rlget(nullptr, documents, one.first)); });
    return all;
}

// Sales that are paid line by line: what nobody has changed on file pays what it had paid, whatever that costs by now.
bool PayingDocument::pay(const Payments& p, const FundedLine& posted, u16 line)
{
    if (!posted.document) return true;
    Invoice invoice;
    const Held held = hold_invoice(*this, posted.document, owners[line - 1u], invoice);
    if (held != Held::yes) return held == Held::no_invoice;  // deleted meanwhile: paid for nothing in particular
    if (!settles(dbcur, p, invoice, posted.account.gl)) return true;
    const u16 payments = invoice.payments();
    bool listed = false;
    for (u16 n = 1; invoice.purchase && n <= rllin(invoice.record, payments); ++n)
        listed |= rlget(invoice.record, payments, n) == block.address;
    if (!listed) rladdb(invoice.record, payments, 1, block.address);
    i64 amount = p.sign() * posted.amount;
    if (invoice.at->line_paid && !invoice.is_layaway()) {  // what is put by is put by for all of it
        const auto before = as_before.find(line);
        const std::vector<PaidLine> taken = before != as_before.end()
                                                ? lines_in(before->second.c_str())
                                                : pay_lines(invoice, p.due(invoice, amount), pays_lines(line));
        fdput(block.record, applied, line, as_text(taken).c_str());
        amount = p.due(invoice, sum_of(taken));
    }
    return write_paid(*this, p, invoice, amount);
}

i64 untaken_by(const Filed& payment, u16 line)
{
    const uchar* const text = fdget(payment.document, applied, line);
    return is_blank(text) ? 0 : posted_amount(payment, rec::cd::line, line) + sum_of(lines_in(text));
}

void forget_paid_lines(u16 dbcur, MMD* sale)
{
    if (const int field = document_slots(dbcur, rec::si::file).line_paid) fdput(sale, field, 0, "");
}

bool pays_documents(const Payments& p)
{
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line)
        if (rlget(nullptr, p.documents, line)) return true;
    return false;
}

bool refuses_without_name(const Posted& m, const Payments& p)
{
    return !rlget(nullptr, m.pmt.p_NM, 0) && (pays_documents(p) || is_blank(text_of(p.address)));
}

bool has_filed_name(const Posted& m)
{
    return m.block.entry && rlget(m.block.entry, rec::tj::name, 0) == rlget(nullptr, m.pmt.p_NM, 0);
}

static_assert(rec::cd::reconciled_on == rec::cr::reconciled_on);

// By the flag of its kind, or by the day on which it was cleared.
static bool is_reconciled(const Posted& m, u32 flag)
{
    return btflag(text_of(m.pmt.p_FL)) & flag || fixget<u16>(m.block.record, rec::cd::reconciled_on);
}

// It was still open when its number was typed.
static bool is_voided_meanwhile(const Posted& m, DMA document)
{
    MMD* const filed = m.block.record;
    for (u16 line = 1; filed && line <= rllin(filed, rec::cd::document); ++line)
        if (rlget(filed, rec::cd::document, line) == document) return false;  // it was paid before
    const Invoice invoice = read_invoice(m.dbcur, document);
    return invoice.record && invoice.flags() & rec::doc::f_void;
}

bool pays_void_invoice(const Posted& m, const Payments& p)
{
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line) {
        if (!is_voided_meanwhile(m, rlget(nullptr, p.documents, line))) continue;
        go_to(m.pws, p.documents, line);
        message(MSGF_TIMED, "Invoice is voided");
        return true;
    }
    return false;
}

bool lacks_account(Posted& m, const Payments& p)
{
    const bool has_suspense = company_account(m.block.company_defaults, rec::company::l_suspense).gl != 0;
    for (u16 line = 1, last = line_count(p.run); line <= last; ++line) {
        if (lacks_link(p.documents, line)) return refuse(m, p.documents, p.why_refused(m, line).c_str(), line);
        if (is_voided_meanwhile(m, rlget(nullptr, p.documents, line)))
            return refuse(m, p.documents, "Invoice is voided", line);
        if (lacks_account(m, p.amounts, p.accounts, line)) return true;
        if (cents_at(p.discounts, line) && !has_suspense && !p.discount_account(line).gl)
            return refuse(m, p.discounts, "The company defaults name no account for discounts. Nothing was filed.",
                          line);
    }
    return !rlget(nullptr, p.cash, 0) && refuse(m, p.cash, account_error);
}

// What is owed on an invoice falls when it is paid, whoever pays or gets the money: a vendor's bill is paid to his
// bank, one customer pays for another.
static DMA other_owner(PayingDocument& m, const FundedLine& posted, const Invoice& invoice)
{
    if (!posted.document) {
        const auto was_left = [&posted](const OwnedMoney& money) {
            return money.account == posted.account.gl && money.cents == posted.amount;
        };
        const auto left = std::find_if(m.left_with.begin(), m.left_with.end(), was_left);
        return left == m.left_with.end() ? 0 : std::exchange(*left, OwnedMoney{}).owner;
    }
    const DMA owner = invoice ? invoice.name() : 0;
    return owner != rlget(nullptr, m.pmt.p_NM, 0) ? owner : 0;
}

bool post_payments(PayingDocument& m, const Payments& p)
{
    MMD* const document = m.block.record;
    JournalMap map;
    std::vector<FundedLine> lines;
    m.owners.clear();
    const Placing placed(m, account_at(p.cash, 0));
    uchar number[12];
    const auto keep = [&](int field, u16 line, u16 entry_line) {
        fdput(document, field, line, sstob(i16(entry_line), number, 11));
    };
    for (u16 line = 1, last = line_count(p.run); line <= last; ++line) {
        const DMA paid = rlget(nullptr, p.documents, line);
        const i64 discount = -p.sign() * cents_at(p.discounts, line);
        const Invoice invoice = paid ? read_invoice(m, paid) : Invoice();
        FundedLine posted{placed(account_at(p.accounts, line)), p.sign() * cents_at(p.amounts, line),
                          discount ? placed(p.discount_account(line)) : GL{}, discount, paid};
        if (invoice) {
            const i64 at_once = invoice.entry_amount(invoice.at->cash_line);
            posted.before = p.sign() * p.due(invoice, invoice.paid() - (invoice.purchase ? -at_once : at_once));
        }
        for (const OwedPart& part : invoice.parts) posted.owed.push_back({part.entry, part.payable});
        const DMA owner = posted.amount ? other_owner(m, posted, invoice) : 0;
        m.owners.push_back(owner ? owner : rlget(nullptr, m.pmt.p_NM, 0));
        const bool waits = !paid && posted.account.gl;  // for its amount, as on a check of every month
        if (posted.amount || waits) keep(rec::cd::line, line, map.add(posted.amount, posted.account, owner));
        if (posted.discount) keep(rec::cd::disc_line, line, map.add(posted.discount, posted.discount_account));
        if (paid) rlput(document, rec::cd::document, line, paid);
        lines.push_back(posted);
    }
    const GL cash = placed(account_at(p.cash, 0));
    keep(rec::cd::cash_line, 0, map.add(-map.sum(), cash));
    add_fund_lines(m, map, lines, cash);
    if (!map.file(m, dttos(text_of(m.pmt.p_DT)))) return false;
    for (u16 line = 1; line <= lines.size(); ++line)
        if (!m.pay(p, lines[line - 1u], line)) return false;
    return true;
}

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

std::string PayingDocument::described_by() const { return text_in(nullptr, columns().address); }
bool PayingDocument::is_overtaken() const { return pays_void_invoice(*this, columns()); }
i32 PayingDocument::search_own(const Filed& filed, u16) { return match_nets(*this, columns(), filed); }

// The clerk has said that the bank has it, and nothing else: what it says, and the books, stay as they are.
bool PayingDocument::only_clears() const
{
    auto typed = block.typed_on;
    for (const u16 prompt : {pmt.p_FL, cleared_on()}) typed.reset(prompt);
    return block.record && block.typed_on.any() && typed.none();
}

void PayingDocument::mark()
{
    static_assert(rec::cd::reconciled_on == rec::cr::reconciled_on);
    fixput<u16>(block.record, rec::cd::reconciled_on, dttos(text_of(cleared_on())));
}

bool PayingDocument::tells_final() const
{
    const char* const why = why_final();
    if (why) message(MSGF_NOTE | MSGF_LOG, why);
    return why;
}

bool PayingDocument::changes_reconciled(u32 flag) const { return !only_clears() && is_reconciled(*this, flag); }

bool PayingDocument::refuses_to_end_reconciled(Fate fate, u32 flag)
{
    std::string question = "?" + std::string(kind.number_word) + " has been reconciled - ";
    question[1] = char(std::toupper(question[1]));
    question += fate == Fate::voided ? "void anyway" : "delete anyway";
    return is_reconciled(*this, flag) && !user_agrees(question.c_str());
}

void PayingDocument::empty_lines()
{
    const Filed filed{block.record, block.entry};
    for (u16 line = 1; filed.entry && line <= fdlin(filed.document, rec::cd::line); ++line) {
        const i16 number = sbtos(fdget(filed.document, rec::cd::line, line));
        const DMA owner = number > 0 ? rlget(filed.entry, rec::tj::owner, u16(number)) : 0;
        // A void payment is not told when its invoice is deleted.
        if (owner && !read_invoice(dbcur, rlget(filed.document, rec::cd::document, line)))
            left_with.push_back(
                {owner, rlget(filed.entry, rec::tj::account, u16(number)), posted_amount(filed, rec::cd::line, line)});
    }
    Posted::empty_lines();
}

// Another name has it since, or a layaway was given up, or came back: its money would go where nobody owes it.
static bool has_changed(const PayingDocument& m, const Invoice& invoice, MMD* entry, u16 number)
{
    const DMA owner = counted_for(entry, number), account = rlget(entry, rec::tj::account, number);
    const std::vector<OwedPart> parts = invoice.purchase ? parts_of(m.dbcur, invoice.record) : std::vector<OwedPart>();
    const auto is_his = [owner](const OwedPart& part) { return part.name == owner; };
    if (parts.empty() ? invoice.name() != owner : std::ranges::none_of(parts, is_his)) return true;
    if (invoice.purchase || !invoice.is_layaway()) return false;
    return invoice.is_void() ? account == m.columns().layaway_account.gl
                             : bool(account_type(m.dbcur, account) & rec::gl::f_receivable);
}

bool PayingDocument::refuses_to_come_back() const
{
    for (u16 line = 1; line <= rllin(block.record, rec::cd::document); ++line) {
        const i16 number = sbtos(fdget(block.record, rec::cd::line, line));
        const Invoice invoice =
            number > 0 ? read_invoice(*this, rlget(block.record, rec::cd::document, line)) : Invoice();
        if (!invoice || !has_changed(*this, invoice, block.entry, u16(number))) continue;
        const std::string own = kind.number_word;
        message(MSGF_ERROR, ("Invoice " + number_of(invoice) + " isn't what it was when this " + own +
                             " paid it. Enter a new " + own + ".")
                                .c_str());
        return true;
    }
    return false;
}

bool take_back_payments(PayingDocument& m, const Payments& p, Fate fate)
{
    const Filed filed{m.block.record, m.block.entry};
    std::set<DMA> paid_by_all;
    const std::set<DMA> unchanged = fate == Fate::refiled ? m.keep_unchanged() : std::set<DMA>();
    for (u16 line = 1; line <= rllin(filed.document, rec::cd::document); ++line) {
        const DMA document = rlget(filed.document, rec::cd::document, line);
        const i16 number = sbtos(fdget(filed.document, rec::cd::line, line));  // none: listed, though it paid nothing
        if (!document) continue;
        Invoice invoice;
        const Held held = hold_invoice(m, document, number > 0 ? counted_for(filed.entry, u16(number)) : 0, invoice);
        if (held == Held::refused) return false;
        if (held == Held::no_invoice) continue;
        if (!invoice.purchase && all_lines_paid(invoice.record, filed.document)) paid_by_all.insert(document);
        const u16 payments = invoice.payments();
        for (u16 k = rllin(invoice.record, payments); k; --k)
            if (const DMA payer = rlget(invoice.record, payments, k); !payer || payer == m.block.address)
                rldel(invoice.record, payments, k);
        const bool settled =
            number > 0 && (paid_by_all.contains(document) ||
                           settles(m.dbcur, p, invoice, rlget(filed.entry, rec::tj::account, u16(number))));
        const i64 amount = p.sign() * (posted_amount(filed, rec::cd::line, line) - untaken_by(filed, line));
        if (settled && invoice.at->line_paid && !unchanged.contains(document))
            unpay_lines(invoice, lines_in(fdget(filed.document, applied, line)));
        if (!write_paid(m, p, invoice, settled ? -amount : 0)) return false;
    }
    return true;
}

void show_payments(const Payments& p, const Filed& filed)
{
    const u16 lines = std::max(fdlin(filed.document, rec::cd::line), fdlin(filed.document, rec::cd::disc_line));
    for (u16 line = 1; line <= lines; ++line) {
        const i64 amount = p.sign() * posted_amount(filed, rec::cd::line, line);
        const i64 discount = -p.sign() * posted_amount(filed, rec::cd::disc_line, line);
        const bool has_amount = sbtos(fdget(filed.document, rec::cd::line, line)) > 0;
        if (has_amount) put_cents(p.amounts, line, amount);
        put_cents(p.discounts, line, discount);
        put_cents(p.nets, line, amount - discount, has_amount ? "0" : "");
        show_posted_account(filed, rec::cd::line, line, p.accounts);
    }
    show_posted_account(filed, rec::cd::cash_line, 1, p.cash);
}

i32 match_nets(Posted& m, const Payments& p, const Filed& filed)
{
    KeyTest key(m.block.sr, m.dbcur);
    return KeyTest::any_of(fdlin(filed.document, rec::cd::line), [&](u16 line) {
        return key.number(p.sign() *
                          (posted_amount(filed, rec::cd::line, line) + posted_amount(filed, rec::cd::disc_line, line)));
    });
}

ListedPayment listed_payment(const Posted& m, const Payments& p, const Filed& filed)
{
    static_assert(rec::cd::name_block == rec::cr::name_block);
    ListedPayment listed;
    if (filed.entry) {
        const Record name = name_of(m.dbcur, filed.entry);
        if (name) listed.name = text_in(name, rec::name::full_name);
        listed.date = short_date(fixget<u16>(filed.entry, rec::tj::date));
        listed.net = listed_amount(-p.sign() * posted_amount(filed, rec::cd::cash_line, 1));
    }
    if (listed.name.empty()) listed.name = text_in(filed.document, rec::cd::name_block);
    if (m.kind.status.of(filed.document) & STATUS_VOID) listed.net = "   **VOID.**";
    return listed;
}

}  // namespace trade
