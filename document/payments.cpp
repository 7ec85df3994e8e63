#include "payments.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/pi.h"
#include "rec/si.h"

namespace document
{

// ---- Invoices and memos

static_assert(rec::si::paid == rec::pi::paid && rec::si::status == rec::pi::status &&
              rec::si::journal == POSTING_ENTRIES && rec::pi::journal == POSTING_ENTRIES);

u16 Invoice::flags() const { return fixget<u16>(record, rec::si::status); }
bool Invoice::is_layaway() const { return !purchase && flags() & rec::si::f_layaway; }
bool Invoice::is_memo() const { return flags() & rec::doc::f_memo; }
i64 Invoice::paid() const { return fixget<i64>(record, rec::si::paid); }
DMA Invoice::name() const { return rlget(entry, rec::tj::name, 0); }
int Invoice::memos() const { return purchase ? rec::pi::memos : rec::si::memos; }
std::string Invoice::text(int field) const { return std::string(ctext(fdget(record, field, 1)).line()); }

bool Invoice::is_void() const
{
    if (flags() & rec::doc::f_void) return true;
    return !is_layaway() && fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void;
}

u16 Invoice::total_line() const
{
    const i16 line = sbtos(fdget(record, purchase ? rec::pi::total_line : rec::si::total_line, 1));
    return line > 0 ? u16(line) : u16(0);
}

i64 Invoice::entry_amount(int field) const
{
    const i16 line = sbtos(fdget(record, field, 1));
    return line > 0 ? s8btd(fdget(entry, rec::tj::amount, u16(line))) : 0;
}

i64 Invoice::total() const
{
    return purchase ? -entry_amount(rec::pi::total_line)
                    : entry_amount(rec::si::total_line) + entry_amount(rec::si::cash_line);
}

Invoice read_invoice(u16 dbcur, DMA address)
{
    Invoice invoice;
    invoice.record.reset(rcred(dbcur, address));
    if (!invoice.record) return invoice;
    const u16 file = invoice.record->MMD_RCD->RCD_fl;
    invoice.purchase = file == gbl->pifile[dbcur];
    if (invoice.purchase || file == gbl->sifile[dbcur])
        invoice.entry.reset(rcredf(dbcur, rlget(invoice.record, POSTING_ENTRIES, 1), gbl->tjfile[dbcur]));
    return invoice;
}

// ---- What is open

i64 open_amount(const Posting& m, const Payments& p, const Invoice& invoice)
{
    i64 amount = p.due(invoice, invoice.total() - invoice.paid());
    const DMA address = invoice.address();
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line)
        if (rlget(nullptr, p.documents, line) == address) amount -= s8btd(text_of(p.amounts, line));
    MMD* const filed = m.block.documentMMD;
    for (u16 line = 1; filed && m.block.tjMMD && line <= rllin(filed, p.document_relation); ++line) {
        if (rlget(filed, p.document_relation, line) != address || m.is_void()) continue;
        const i16 number = sbtos(fdget(filed, p.line_field, line));
        if (number > 0) amount += p.filed_sign * s8btd(fdget(m.block.tjMMD, rec::tj::amount, u16(number)));
    }
    return amount;
}

// ---- Paying

namespace
{

// A line settles its document only where it posts to the kind of account on which the document stands.
bool settles(u16 dbcur, const Payments& p, const Invoice& invoice, DMA line_account)
{
    if (!line_account || !invoice.total_line()) return false;
    if (line_account == p.other_account) return true;
    if (line_account == rlget(invoice.entry, rec::tj::account, invoice.total_line())) return true;
    const Record account(rcredf(dbcur, line_account, gbl->glfile[dbcur]));
    const u32 type = account ? fixget<u32>(account, rec::gl::type) : 0;
    return type & (invoice.purchase ? rec::gl::f_payable : rec::gl::f_receivable);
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

u16 payments_of(const Invoice& invoice) { return invoice.purchase ? rec::pi::payments : rec::si::payments; }

enum class Held { yes, no_invoice, refused };

Held refused_or_gone()
{
    if (!krt_locked_by()[0]) return Held::no_invoice;
    uchar text[200];
    text[0] = 0;
    cpcat(199, text, "User ", krt_locked_by(), " has this record locked. Nothing was filed.", nullptr);
    message(MSGF_TIMED, text);
    return Held::refused;
}

Held hold_invoice(u16 dbcur, DMA address, Invoice& invoice)
{
    invoice.record.reset(rcredl(dbcur, address));
    if (!invoice.record) return refused_or_gone();
    const u16 file = invoice.record->MMD_RCD->RCD_fl;
    invoice.purchase = file == gbl->pifile[dbcur];
    if (!invoice.purchase && file != gbl->sifile[dbcur]) return Held::no_invoice;
    invoice.entry.reset(rcredlf(dbcur, rlget(invoice.record, POSTING_ENTRIES, 1), gbl->tjfile[dbcur]));
    return invoice.entry ? Held::yes : refused_or_gone();
}

bool write_paid(Posting& m, const Payments& p, Invoice& invoice, i64 amount)
{
    fixput<i64>(invoice.record, rec::si::paid, invoice.paid() + p.due(invoice, amount));
    const bool settled = is_settled(p, invoice);
    set_bit<u16>(invoice.record, rec::si::status, rec::doc::f_paid, settled);
    set_bit<u16>(invoice.entry, rec::tj::flags, rec::tj::f_paid, settled);
    return rcwrt(m.dbcur, invoice.entry) && rcwrt(m.dbcur, invoice.record);
}

}  // namespace

bool pay(Posting& m, const Payments& p, DMA document, DMA line_account, i64 amount)
{
    if (!document) return true;
    Invoice invoice;
    const Held held = hold_invoice(m.dbcur, document, invoice);
    if (held != Held::yes) return held != Held::refused;
    if (!settles(m.dbcur, p, invoice, line_account)) return true;
    const u16 payments = payments_of(invoice);
    bool listed = false;
    for (u16 line = 1; invoice.purchase && line <= rllin(invoice.record, payments); ++line)
        listed |= rlget(invoice.record, payments, line) == m.block.documentDMA;
    if (!listed) rladdb(invoice.record, payments, 1, m.block.documentDMA);
    return write_paid(m, p, invoice, amount);
}

bool take_back_payments(Posting& m, const Payments& p)
{
    MMD* const filed = m.block.documentMMD;
    for (u16 line = 1; line <= rllin(filed, p.document_relation); ++line) {
        const DMA document = rlget(filed, p.document_relation, line);
        const i16 number = sbtos(fdget(filed, p.line_field, line));
        if (!document || number <= 0) continue;
        Invoice invoice;
        const Held held = hold_invoice(m.dbcur, document, invoice);
        if (held == Held::refused) return false;
        if (held == Held::no_invoice) continue;
        const u16 payments = payments_of(invoice);
        for (u16 k = rllin(invoice.record, payments); k; --k)
            if (const DMA payer = rlget(invoice.record, payments, k); !payer || payer == m.block.documentDMA)
                rldel(invoice.record, payments, k);
        const bool settled = settles(m.dbcur, p, invoice, rlget(m.block.tjMMD, rec::tj::account, u16(number)));
        const i64 amount = p.filed_sign * s8btd(fdget(m.block.tjMMD, rec::tj::amount, u16(number)));
        if (!write_paid(m, p, invoice, settled ? -amount : 0)) return false;
    }
    return true;
}

// ---- The list

namespace
{

class OpenList
{
public:
    OpenList(Posting& m, const Payments& p, OpenDocuments& wanted)
        : m_(m),
          p_(p),
          wanted_(wanted),
          list_(m.pws, {{"Date", COL_DATE, 60},
                        {"Invoice", COL_TEXT, 120},
                        {"Description", COL_TEXT, 250},
                        {"Balance", COL_MONEY, 120}})
    {
    }

    DMA choice()
    {
        for (const u16 kind : wanted_.kinds) walk(kind);
        return wanted_.listed ? list_.choice() : 0;
    }

private:
    void walk(u16 kind)
    {
        MMD* const index = gbl->tjix3[m_.dbcur];
        uchar key[64] = {};
        std::memcpy(key, &kind, 2);
        std::memcpy(key + 2, &wanted_.name, 8);
        uchar wanted[10];
        std::memcpy(wanted, key, sizeof wanted);
        reset_ctrlc();
        for (DMA entry = ixstep(m_.dbcur, index, key, 0); entry && std::memcmp(key, wanted, sizeof wanted) == 0;
             entry = ixstep(m_.dbcur, index, key, 1)) {
            if (list_.user_is_done() || ctrlc()) return;
            u16 flags;
            std::memcpy(&flags, key + 12, 2);
            if (flags & (TJ_PAID | TJ_SECOND)) continue;
            const Record record(rcredf(m_.dbcur, entry, gbl->tjfile[m_.dbcur]));
            if (record) offer(rlget(record, rec::tj::document, 0));
        }
    }

    void offer(DMA address)
    {
        const Invoice invoice = read_invoice(m_.dbcur, address);
        if (!invoice || invoice.is_void()) return;
        if (!wanted_.memos_first) add(invoice);
        for (u16 line = 1; !invoice.is_memo() && line <= rllin(invoice.record, u16(invoice.memos())); ++line) {
            const Invoice memo = read_invoice(m_.dbcur, rlget(invoice.record, u16(invoice.memos()), line));
            if (memo && !memo.is_void()) add(memo);
        }
        if (wanted_.memos_first) add(invoice);
    }

    void add(const Invoice& invoice)
    {
        const i64 open = open_amount(m_, p_, invoice);
        if (!open || list_.lists(invoice.address())) return;
        uchar date[12], balance[40], cents[32];
        s8dtb(open, cents, 31);
        list_.add(invoice.address(),
                  {using_(11, "' /  / '", date, stodt(wanted_.date(invoice)), nullptr), wanted_.number(invoice).c_str(),
                   wanted_.description(invoice).c_str(), using_(39, wanted_.balance_mask, balance, cents, nullptr)});
        ++wanted_.listed;
    }

    Posting& m_;
    const Payments& p_;
    OpenDocuments& wanted_;
    PickList list_;
};

}  // namespace

DMA pick_open_document(Posting& m, const Payments& p, OpenDocuments& wanted)
{
    wanted.listed = 0;
    return OpenList(m, p, wanted).choice();
}

}  // namespace document
