// What the lines of a check or receipt do to invoices when they are posted or taken back.
#include <set>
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
              rec::cd::cash_line == rec::cr::cash_line && rec::cd::document == rec::cr::document &&
              rec::cd::applied == rec::cr::applied && rec::cd::reconciled_on == rec::cr::reconciled_on);

namespace
{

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
    if (!invoice.parts.empty()) return write_paid_part(m.dbcur, invoice, p.turned(invoice, amount));
    fixput<i64>(invoice.record, invoice.at->paid, invoice.paid() + p.turned(invoice, amount));
    const bool settled = is_settled(p, invoice);
    set_bit<u16>(invoice.record, invoice.at->status, rec::doc::f_paid, settled);
    set_bit<u16>(invoice.entry, rec::tj::flags, rec::tj::f_paid, settled);
    return rcwrt(m.dbcur, invoice.entry) && rcwrt(m.dbcur, invoice.record);
}

}  // namespace

i64 Payments::paid_by(const Filed& filed, u16 line) const
{
    return sign() * (posted_amount(filed, rec::cd::line, line) - untaken_by(filed, line));
}

Invoice without_own_payment(const PayingDocument& m, DMA document)
{
    Invoice sale = read_invoice(m, document);
    if (!sale || !sale.at->line_paid || sale.is_layaway()) return {};
    sale.record = copy_of(sale.record);
    MMD* const filed = m.is_void() ? nullptr : m.block.record;
    for (u16 line = 1; filed && line <= rllin(filed, rec::cr::document); ++line) {
        if (rlget(filed, rec::cr::document, line) != document) continue;
        const i64 taken = s8btd(fdget(filed, rec::cd::applied, line));
        pay_loads(sale, -taken, loads_paid(filed, line), true);
        fixput<i64>(sale.record, sale.at->paid, sale.paid() - taken);
    }
    return sale;
}

bool PayingDocument::pays_as_filed() const
{
    const Payments p = columns();
    for (u16 column = p.run.first; column <= p.run.last; ++column)
        if (block.typed_on.test(column)) return false;
    const Filed filed{block.record, block.entry};
    for (u16 line = 1, last = std::max(line_count(p.run), rllin(filed.document, rec::cd::document)); line <= last;
         ++line)
        if (rlget(filed.document, rec::cd::document, line) != rlget(nullptr, p.documents, line) ||
            p.sign() * posted_amount(filed, rec::cd::line, line) != cents_at(p.amounts, line))
            return false;
    return true;
}

bool PayingDocument::pay(const Payments& p, const FundedLine& posted, u16 line)
{
    if (!posted.document) return true;
    Invoice invoice;
    const Held held = hold_invoice(*this, posted.document, owners[line - 1u], invoice);
    if (held != Held::yes) return held == Held::no_invoice;  // deleted meanwhile: paid for nothing in particular
    if (!settles(dbcur, p, invoice, posted.account.gl)) return true;
    if (invoice.at->line_paid && as_filed) {  // it was not taken back
        fdput(block.record, rec::cd::applied, line, fdget(as_filed, rec::cd::applied, line));
        return true;
    }
    const u16 payments = invoice.payments();
    bool listed = false;
    for (u16 n = 1; invoice.purchase && n <= rllin(invoice.record, payments); ++n)
        listed |= rlget(invoice.record, payments, n) == block.address;
    if (!listed) rladdb(invoice.record, payments, 1, block.address);
    i64 amount = p.sign() * posted.amount;
    if (invoice.at->line_paid && !invoice.is_layaway()) {  // what is put by is put by for all of it
        const i64 taken = pay_loads(invoice, p.turned(invoice, amount), loads_paid(block.record, line));
        fdput(block.record, rec::cd::applied, line, std::to_string(taken).c_str());
        amount = p.turned(invoice, taken);
    }
    return write_paid(*this, p, invoice, amount);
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

bool PayingDocument::is_overtaken() const
{
    const u16 documents = columns().documents;
    for (u16 line = 1; line <= rllin(nullptr, documents); ++line) {
        if (!is_voided_meanwhile(*this, rlget(nullptr, documents, line))) continue;
        go_to(pws, documents, line);
        message(MSGF_TIMED, "Invoice is voided");
        return true;
    }
    return false;
}

bool lacks_account(PayingDocument& m, const Payments& p)
{
    const bool has_suspense = company_account(m.block.company_defaults, rec::company::l_suspense).gl != 0;
    for (u16 line = 1, last = line_count(p.run); line <= last; ++line) {
        if (lacks_link(p.documents, line)) return refuse(m, p.documents, m.why_refused(line).c_str(), line);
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

static FundedLine line_to_post(const Payments& p, const Placing& placed, const Invoice& invoice, u16 line)
{
    const i64 discount = -p.sign() * cents_at(p.discounts, line);
    FundedLine posted{placed(account_at(p.accounts, line)), p.sign() * cents_at(p.amounts, line),
                      discount ? placed(p.discount_account(line)) : GL{}, discount, rlget(nullptr, p.documents, line)};
    for (const OwedPart& part : invoice.parts) posted.owed.push_back({part.entry, part.payable});
    if (!invoice) return posted;
    const i64 at_once = invoice.entry_amount(invoice.at->cash_line);
    posted.before = p.sign() * p.turned(invoice, invoice.paid() - (invoice.purchase ? -at_once : at_once));
    return posted;
}

bool post_payments(PayingDocument& m, const Payments& p)
{
    MMD* const document = m.block.record;
    const Placing placed(m, account_at(p.cash, 0));
    const GL cash = placed(account_at(p.cash, 0));
    JournalMap map;
    std::vector<FundedLine> lines;
    m.owners.clear();
    for (u16 line = 1, last = line_count(p.run); line <= last; ++line) {
        const DMA paid = rlget(nullptr, p.documents, line);
        const Invoice invoice = paid ? read_invoice(m, paid) : Invoice();
        const FundedLine& posted = lines.emplace_back(line_to_post(p, placed, invoice, line));
        const DMA owner = posted.amount ? other_owner(m, posted, invoice) : 0;
        m.owners.push_back(owner ? owner : rlget(nullptr, m.pmt.p_NM, 0));
        const bool waits = !paid && posted.account.gl;  // for its amount, as on a check of every month
        if (posted.amount || waits) map.add(document, rec::cd::line, line, posted.amount, posted.account, owner);
        if (posted.discount) map.add(document, rec::cd::disc_line, line, posted.discount, posted.discount_account);
        if (paid) rlput(document, rec::cd::document, line, paid);
    }
    map.add(document, rec::cd::cash_line, 1, -map.sum(), cash);
    add_fund_lines(m, map, lines, cash);
    if (!map.file(m, dttos(text_of(m.pmt.p_DT)))) return false;
    for (u16 line = 1; line <= lines.size(); ++line)
        if (!m.pay(p, lines[line - 1u], line)) return false;
    return true;
}

std::string PayingDocument::described_by() const { return text_in(nullptr, columns().address); }

// The clerk has said that the bank has it, and nothing else: what it says, and the books, stay as they are.
bool PayingDocument::only_clears() const
{
    auto typed = block.typed_on;
    for (const u16 prompt : {pmt.p_FL, cleared_on()}) typed.reset(prompt);
    return block.record && block.typed_on.any() && typed.none();
}

void PayingDocument::mark() { fixput<u16>(block.record, rec::cd::reconciled_on, dttos(text_of(cleared_on()))); }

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

static void unlist_payment(const Invoice& invoice, DMA payment)
{
    const u16 payments = invoice.payments();
    for (u16 k = rllin(invoice.record, payments); k; --k)
        if (const DMA payer = rlget(invoice.record, payments, k); !payer || payer == payment)
            rldel(invoice.record, payments, k);
}

bool take_back_payments(PayingDocument& m, const Payments& p, Fate fate)
{
    const Filed filed{m.block.record, m.block.entry};
    std::set<DMA> paid_by_all;  // sales; known only while they still list this payment
    if (fate == Fate::refiled && m.pays_as_filed()) m.as_filed = copy_of(filed.document);
    for (u16 line = 1; line <= rllin(filed.document, rec::cd::document); ++line) {
        const DMA document = rlget(filed.document, rec::cd::document, line);
        const i16 number = sbtos(fdget(filed.document, rec::cd::line, line));  // none: listed, though it paid nothing
        if (!document) continue;
        Invoice invoice;
        const Held held = hold_invoice(m, document, number > 0 ? counted_for(filed.entry, u16(number)) : 0, invoice);
        if (held == Held::refused) return false;
        if (held == Held::no_invoice || (invoice.at->line_paid && m.as_filed)) continue;
        if (!invoice.purchase && all_lines_paid(invoice.record, filed.document)) paid_by_all.insert(document);
        unlist_payment(invoice, m.block.address);
        const bool has_paid =
            number > 0 && (paid_by_all.contains(document) ||
                           settles(m.dbcur, p, invoice, rlget(filed.entry, rec::tj::account, u16(number))));
        if (has_paid && invoice.at->line_paid)
            pay_loads(invoice, -s8btd(fdget(filed.document, rec::cd::applied, line)), loads_paid(filed.document, line),
                      true);
        if (!write_paid(m, p, invoice, has_paid ? -p.paid_by(filed, line) : 0)) return false;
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

i32 PayingDocument::search_own(const Filed& filed, u16)
{
    KeyTest key(block.sr, dbcur);
    const int sign = columns().sign();
    return KeyTest::any_of(fdlin(filed.document, rec::cd::line), [&](u16 line) {
        return key.number(sign *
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
