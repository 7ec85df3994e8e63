// What is open of the invoices that a check or receipt could pay, and the list of them.
#include "../document/proposals.h"
#include "payments.h"
#include "rec/cd.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/name.h"

namespace trade
{

// ---- What is open

namespace
{

// How much more of each document is open than it says: what the payment on file gave it is taken back, what the screen
// says is paid.
class MoreOpen
{
public:
    MoreOpen(const Posted& m, const Payments& p) : MoreOpen(m, p, rllin(nullptr, p.documents)) {}
    static MoreOpen on_file(const Posted& m, const Payments& p) { return {m, p, 0}; }
    i64 of(DMA document) const
    {
        const auto found = cents_.find(document);
        return found == cents_.end() ? 0 : found->second;
    }

private:
    MoreOpen(const Posted& m, const Payments& p, u16 shown_lines)
    {
        for (u16 line = 1; line <= shown_lines; ++line)
            if (const DMA paid = rlget(nullptr, p.documents, line)) cents_[paid] -= worth_of(p.amounts, line);
        const Filed filed{m.block.record, m.block.entry};
        for (u16 line = 1; filed.document && !m.is_void() && line <= rllin(filed.document, rec::cd::document); ++line)
            if (const DMA paid = rlget(filed.document, rec::cd::document, line)) cents_[paid] += p.paid_by(filed, line);
    }

    std::unordered_map<DMA, i64> cents_;
};

i64 open_amount(const Payments& p, const MoreOpen& more, const Invoice& invoice)
{
    return p.turned(invoice, invoice.total() - invoice.paid()) + more.of(invoice.address());
}

}  // namespace

i64 open_amount(const Posted& m, const Payments& p, const Invoice& invoice)
{
    return open_amount(p, MoreOpen(m, p), invoice);
}

// Others' payments have covered first what takes no discount.
i64 left_undiscounted(const Posted& m, const Payments& p, const Invoice& invoice, i64 exempt)
{
    const i64 paid = invoice.paid() - p.turned(invoice, MoreOpen::on_file(m, p).of(invoice.address()));
    return std::max<i64>(exempt - std::max<i64>(paid, 0), 0);
}

// More money goes back of an invoice than it had got: its check has paid another one, too. Null: it doesn't.
static const char* paid_less(const Payments& p, const MoreOpen& more, const Invoice& invoice)
{
    const i64 total = p.turned(invoice, invoice.total()), back = more.of(invoice.address());
    if (!back || (back < 0) != (total < 0)) return nullptr;
    const i64 stays = p.turned(invoice, invoice.paid()) - back;
    if (!invoice.paid()) return " was never paid";
    return stays && (stays < 0) != (total < 0) ? " was paid less" : nullptr;
}

// Why an invoice gets too much now. Null: it doesn't, or this document had paid as much before.
static const char* paid_before(const Payments& p, const MoreOpen& more, const Invoice& invoice)
{
    const i64 total = p.turned(invoice, invoice.total()), gets = -more.of(invoice.address());
    if (!gets || (gets < 0) != (total < 0)) return nullptr;
    if (invoice.is_void()) return " is void";
    if (invoice.flags() & rec::doc::f_paid) return " is already paid";
    const i64 left = open_amount(p, more, invoice);
    if (!left || (left < 0) == (total < 0)) return nullptr;
    return invoice.paid() ? " is already paid in part" : " comes to less";
}

static bool is_typed_for(const Payments& p, DMA document)  // how much of it is paid
{
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line)
        if (rlget(nullptr, p.documents, line) == document && (was_typed(p.amounts, line) || was_typed(p.nets, line)))
            return true;
    return false;
}

bool refuses_to_pay_again(const Posted& m, const Payments& p, const char* verb, std::string (*number)(const Invoice&),
                          bool asks_of_typed)
{
    const MoreOpen more(m, p);
    std::set<DMA> asked;
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line) {
        const DMA document = rlget(nullptr, p.documents, line);
        if (!document || !asked.insert(document).second) continue;
        const Invoice invoice = read_invoice(m, document);
        const char* paid = invoice ? paid_less(p, more, invoice) : nullptr;
        if (invoice && !paid && (asks_of_typed || !is_typed_for(p, document))) paid = paid_before(p, more, invoice);
        if (paid && !user_agrees(("?Invoice " + number(invoice) + paid + " - " + verb + " anyway").c_str()))
            return true;
    }
    return false;
}

// Invoices of a name whose entries say that they aren't paid, until one of them is enough (false).
static void each_unpaid(const Posted& m, u16 kind, DMA name, const std::function<bool(const Invoice&)>& goes_on)
{
    constexpr u16 flags_column = 3;
    std::set<DMA> known;  // each load of hay on an invoice has an entry of its own
    for (Walk entries(m.dbcur, gbl->tjix3[m.dbcur], kind, name); const DMA address : entries) {
        if (entries.column<u16>(flags_column) & (TJ_PAID | TJ_SECOND | TJ_OUT_OF_BOOKS)) continue;
        const Record entry(rcredf(m.dbcur, address, gbl->tjfile[m.dbcur]));
        const Invoice invoice = read_invoice(m, entry ? rlget(entry, rec::tj::document, 1) : 0);
        if (invoice && known.insert(invoice.address()).second && !goes_on(invoice)) return;
    }
}

// Bills are paid with more than he is owed in all: he has the rest on account, as a deposit.
bool refuses_beside_account(const PayingDocument& m, const Payments& p, const char* verb)
{
    constexpr i64 worth_asking = 1000;
    const DMA name = rlget(nullptr, m.pmt.p_NM, 0);
    if (!name || !pays_documents(p)) return false;
    i64 spare = -std::max<i64>(m.balance_of(name), 0);
    const auto is_his = [&](DMA document, DMA account) {
        return account_type(m.dbcur, account) & rec::gl::f_payable &&
               (!document || read_invoice(m, document).name() == name);
    };
    for (u16 line = 1; line <= fdlin(nullptr, p.amounts); ++line)
        if (is_his(rlget(nullptr, p.documents, line), rlget(nullptr, p.accounts, line)))
            spare += worth_of(p.amounts, line);
    const Filed filed{m.block.record, m.block.entry};
    for (u16 line = 1; filed.document && !m.is_void() && line <= fdlin(filed.document, rec::cd::line); ++line)
        if (is_his(rlget(filed.document, rec::cd::document, line), account_posted(filed, rec::cd::line, line).gl))
            spare -= posted_amount(filed, rec::cd::line, line);
    const Record his(spare < worth_asking ? nullptr : rcredf(m.dbcur, name, gbl->namefile[m.dbcur]));
    if (!his) return false;
    const std::string owed = listed_amount(std::max<i64>(m.balance_of(name), 0));
    return !user_agrees(("?" + text_in(his, rec::name::full_name) + " is owed only " +
                         owed.substr(owed.find_first_not_of(' ')) + " - " + verb + " anyway")
                            .c_str());
}

bool leaves_open(const Posted& m, const Payments& p, u16 kind)
{
    const DMA name = rlget(nullptr, m.pmt.p_NM, 0);
    bool is_open = false;
    if (name)  // years of cash sales have none
        each_unpaid(m, kind, name, [&](const Invoice& invoice) {
            is_open = !invoice.is_void() && !invoice.is_layaway() && open_amount(m, p, invoice) > 0;
            return !is_open;
        });
    return is_open;
}

GL where_owed(const Posted& m, const Payments& p, const GL& usual)
{
    GL account = usual;
    const u32 type = p.pays_purchases ? rec::gl::f_payable : rec::gl::f_receivable;
    each_unpaid(m, p.pays_purchases ? TJ_PURCHASE : TJ_SALES, rlget(nullptr, m.pmt.p_NM, 0),
                [&](const Invoice& invoice) {
                    const GL own = invoice.account();
                    if (account_type(m.dbcur, own.gl) & type && open_amount(m, p, invoice)) account = own;
                    return true;
                });
    return account;
}

GL prepaid_on_file(const Posted& m)
{
    MMD* const payment = m.block.record;
    for (u16 line = 1; payment && line <= fdlin(payment, rec::cd::line); ++line) {
        const GL kept = account_posted({payment, m.block.entry}, rec::cd::line, line);
        if (!rlget(payment, rec::cd::document, line) && account_type(m.dbcur, kept.gl) & rec::gl::f_prepayment)
            return kept;
    }
    return {};
}

void give_account(const Payments& p, u16 line, const Invoice& invoice, const GL& other)
{
    if (rlget(nullptr, p.accounts, line)) return;
    GL account = invoice ? invoice.account() : other;
    if (invoice && invoice.is_layaway()) account = p.layaway_account;
    if (!account.gl) account = other;
    propose_account(p.accounts, line, account);
}

// ---- The list

namespace
{

class OpenList
{
public:
    OpenList(Posted& m, const Payments& p, OpenDocuments& wanted)
        : m_(m),
          p_(p),
          wanted_(wanted),
          more_(m, p),
          list_(m.pws, {{wanted.date_heading, COL_DATE, 70},
                        {"Invoice", COL_TEXT, 120},
                        {"Description", COL_TEXT, 250},
                        {"Balance", COL_MONEY, 120}})
    {
        list_.comes_back();
    }

    DMA choice()
    {
        for (const u16 kind : {wanted_.kind, wanted_.other_kind})
            if (kind) walk(kind);
        return wanted_.listed ? list_.choice() : 0;
    }

private:
    void walk(u16 kind)
    {
        constexpr u16 flags_column = 3;
        reset_ctrlc();
        for (Walk entries(m_.dbcur, gbl->tjix3[m_.dbcur], kind, wanted_.name); const DMA entry : entries) {
            if (list_.user_is_done() || ctrlc()) return;
            if (entries.column<u16>(flags_column) & (TJ_PAID | TJ_SECOND)) continue;
            const Record record(rcredf(m_.dbcur, entry, gbl->tjfile[m_.dbcur]));
            if (record) offer(rlget(record, rec::tj::document, 0));
        }
    }

    void offer(DMA address)
    {
        const Invoice invoice = read_invoice(m_, address);
        if (!invoice || invoice.is_void()) return;
        if (!wanted_.memos_first) add(invoice);
        for (u16 line = 1; !invoice.is_memo() && line <= rllin(invoice.record, invoice.memos()); ++line) {
            const Invoice memo = read_invoice(m_.dbcur, rlget(invoice.record, invoice.memos(), line));
            if (memo && !memo.is_void()) add(memo);
        }
        if (wanted_.memos_first) add(invoice);
    }

    void add(const Invoice& invoice)
    {
        const i64 open = open_amount(p_, more_, invoice);
        if (!open || list_.lists(invoice.address())) return;
        list_.add(invoice.address(),
                  {short_date(wanted_.date(invoice)).c_str(), wanted_.number(invoice).c_str(),
                   wanted_.description(invoice).c_str(), listed_amount(open, wanted_.balance_mask).c_str()});
        ++wanted_.listed;
    }

    Posted& m_;
    const Payments& p_;
    OpenDocuments& wanted_;
    const MoreOpen more_;
    PickList list_;
};

}  // namespace

// The list comes back line after line until the money is spent, the clerk leaves it, or it held a single invoice.
void PayingDocument::pick_invoices(u16 line)
{
    const Payments p = columns();
    for (bool is_first = true;; is_first = false) {
        OpenDocuments wanted = open_documents();
        const Record name(rcredf(dbcur, rlget(nullptr, pmt.p_NM, 0), gbl->namefile[dbcur]));
        if (name) wanted.name = name->MMD_RCD->RCD_mlDMA;
        if (name && !rlget(name, p.pays_purchases ? rec::name::customer : rec::name::vendor, 0)) wanted.other_kind = 0;
        const Invoice invoice = read_invoice(*this, name ? OpenList(*this, p, wanted).choice() : 0);
        if (!wanted.listed && is_first) message(MSGF_NOTE, "No unpaid invoices");
        // What was left for the next one gives way to it.
        if (invoice && !is_first && !was_proposed(p.amounts, line)) make_room(p.run, line);
        const u16 last = invoice ? place(invoice, line, true) : u16(0);
        if (!last) {  // what stood there was only looked at
            const Invoice before = read_invoice(*this, rlget(nullptr, p.documents, line));
            set_line(p.documents, line, before ? wanted.number_on_line(before).c_str() : "");
            break;
        }
        line = u16(last + 1);
        if (wanted.listed < 2 || line > most_payment_lines || is_spent()) break;
        redisplay();
    }
    go_to(pws, p.documents, std::min(line, most_payment_lines));
    balance();
}

}  // namespace trade
