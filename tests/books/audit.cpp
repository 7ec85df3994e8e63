// Works out from the documents what the books must say.
#include "audit.h"
#include "accounting.h"
#include "stock.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/gj.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/one.h"
#include "rec/pi.h"
#include "rec/si.h"
#include "rec/tj.h"

static_assert(rec::cd::line == rec::cr::line && rec::cd::document == rec::cr::document);
static_assert(rec::si::journal == 1 && rec::pi::journal == 1 && rec::si::paid == rec::pi::paid);

template <class Use>
static void each(u16 file, Use use)
{
    const u16 company = get_thread_dbcur();
    for (DMA at = mlfirst(company, file); at; at = mlget(company, at)) {
        const Record record(rcred(company, at));
        if (record) use(at, record.get());
    }
}

std::string line_of(MMD* record, int field, u16 line) { return std::string(ctext(fdget(record, field, line)).line()); }

DMA account_numbered(const char* number)
{
    uchar key[64] = {};
    keytext(number, key, 20);
    const u16 company = get_thread_dbcur();
    return ixexac(company, gbl->glix1[company], key);
}

static i64 amount_named(MMD* document, MMD* entry, int field, u16 line = 1)
{
    const i16 number = sbtos(fdget(document, field, line));
    return number > 0 ? s8btd(fdget(entry, rec::tj::amount, u16(number))) : 0;
}

Balances read_balances()
{
    const u16 company = get_thread_dbcur();
    Balances all;
    for (const char* name : {"GL", "AR", "AP"})
        each(dadfil(company, name), [&](DMA at, MMD*) {
            if (const i64 cents = krt_balance(company, at)) all.kept[at] = cents;
        });
    for (const int file : {rec::si::file, rec::pi::file})
        each(u16(file), [&](DMA at, MMD* invoice) {
            if (const i64 cents = fixget<i64>(invoice, rec::si::paid)) all.paid[at] = cents;
        });
    each(rec::inv::file, [&](DMA at, MMD* item) {
        i64 quantity = 0;
        for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
            quantity += s8btd(fdget(item, rec::inv::stock_quantity, line));
        if (quantity) all.stock[at] = quantity;
    });
    return all;
}

std::map<DMA, i64> stock_without_account()
{
    krt_end_read();
    std::map<DMA, i64> worth;  // with four decimals times four
    each(rec::inv::file, [&](DMA, MMD* item) {
        i64& sum = worth[rlget(item, rec::inv::accounts, 1)];
        for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
            sum += s8btd(fdget(item, rec::inv::stock_quantity, line)) * s8btd(fdget(item, rec::inv::stock_cost, line));
    });
    worth.erase(0);
    for (auto& [account, sum] : worth) {
        s8dvr(&sum, 1000000);
        sum -= krt_balance(get_thread_dbcur(), account);
    }
    std::erase_if(worth, [](const auto& account) { return !account.second; });
    return worth;
}

static DMA layaway_account()
{
    const Record company(rcone(0, rec::one::company));
    return rlget(company, rec::company::accounts, rec::company::l_layaway);
}

std::map<DMA, i64> payments_on_file()
{
    const u16 company = get_thread_dbcur();
    std::map<DMA, i64> paid;
    for (const int file : {rec::cd::file, rec::cr::file})
        each(u16(file), [&](DMA, MMD* payment) {
            if (fixget<u16>(payment, rec::cd::status) & rec::cd::f_void) return;
            const Record entry(rcred(company, rlget(payment, rec::cd::journal, 1)));
            for (u16 line = 1; entry && line <= rllin(payment, rec::cd::document); ++line) {
                const Record invoice(rcred(company, rlget(payment, rec::cd::document, line)));
                const i16 number = sbtos(fdget(payment, rec::cd::line, line));
                if (!invoice || number <= 0) continue;
                const bool purchase = invoice->MMD_RCD->RCD_fl == rec::pi::file;
                const Record account(rcred(company, rlget(entry, rec::tj::account, u16(number))));
                const int settling = purchase ? rec::gl::f_payable : rec::gl::f_receivable;
                if (!(fixget<u32>(account, rec::gl::type) & u32(settling)) &&
                    account->MMD_RCD->RCD_mlDMA != layaway_account())
                    continue;
                const i64 cents = s8btd(fdget(entry, rec::tj::amount, u16(number)));
                paid[invoice->MMD_RCD->RCD_mlDMA] += purchase ? cents : -cents;
            }
        });
    std::erase_if(paid, [](const auto& invoice) { return !invoice.second; });
    return paid;
}

// ---- The checks

std::string unlike(const char* what, const std::map<DMA, i64>& found, const std::map<DMA, i64>& wanted)
{
    std::map<DMA, i64> differences = found;
    std::string fault;
    for (const auto& [record, cents] : wanted) differences[record] -= cents;
    for (const auto& [record, cents] : differences)
        if (cents) {
            const Record about(rcred(0, record));
            fault += std::string(what) + " of " + line_of(about, 1) + " (" + std::to_string(record) + ") is wrong by " +
                     std::to_string(cents) + "\n";
        }
    return fault;
}

// Nothing that stands in the books may hang in the air, and nothing may be missing there.
static std::string journal_fault()
{
    const u16 company = get_thread_dbcur();
    std::string fault;
    std::set<DMA> named;  // by their documents
    const int documents[] = {rec::cd::file, rec::cr::file, rec::gj::file, rec::si::file, rec::pi::file};
    for (const int file : documents)
        each(u16(file), [&](DMA at, MMD* document) {
            if (!rllin(document, 1)) fault += "document " + std::to_string(at) + " has no entry\n";
            for (u16 line = 1; line <= rllin(document, 1); ++line)
                if (!named.insert(rlget(document, 1, line)).second)
                    fault += "two documents share entry " + std::to_string(rlget(document, 1, line)) + "\n";
        });
    i64 all = 0;
    each(rec::tj::file, [&](DMA at, MMD* entry) {
        i64 sum = 0;
        for (u16 line = 1; line <= fdlin(entry, rec::tj::amount); ++line)
            sum += s8btd(fdget(entry, rec::tj::amount, line));
        if (sum) fault += "entry " + std::to_string(at) + " is out of balance by " + std::to_string(sum) + "\n";
        if (!named.erase(at)) fault += "entry " + std::to_string(at) + " belongs to no document\n";
        POSTING rows[600];
        const u32 count = krt_postings(company, at, 0, 0, rows, u32(std::size(rows)));
        const bool counts = !(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void);
        if (count != (counts ? fdlin(entry, rec::tj::amount) : 0u))
            fault += "entry " + std::to_string(at) + " has " + std::to_string(count) + " lines in the books\n";
        for (u32 i = 0; i < count; ++i) all += rows[i].cents;
    });
    for (const DMA entry : named) fault += "entry " + std::to_string(entry) + " is gone, its document is there\n";
    if (all) fault += "the books are out of balance by " + std::to_string(all) + "\n";
    return fault;
}

static constexpr struct {
    const char* screen;
    int file, series;
} numbered[] = {{"CD", rec::cd::file, 1},
                {"CR", rec::cr::file, 0},
                {"GJ", rec::gj::file, 0},
                {"IC", rec::gj::file, 0},
                {"INVJOB", rec::gj::file, 0}};

static std::string next_number(size_t screen)
{
    uchar next[100];
    GetModscreenCounter(get_thread_dbcur(), numbered[screen].screen, "NO", numbered[screen].series, next, 99);
    return reinterpret_cast<char*>(next);
}

// No number twice, and the next one of each counter is free. Documents that were deleted leave gaps, others don't.
std::string Audit::numbers_fault(bool nothing_deleted) const
{
    std::string fault;
    for (size_t n = 0; n < std::size(numbered); ++n) {
        const std::string next = next_number(n);
        std::set<std::string> seen;
        bool follows = next == first_numbers_[n];
        each(u16(numbered[n].file), [&](DMA, MMD* document) {
            const std::string number = line_of(document, 1);
            if (!seen.insert(number).second) fault += "number " + number + " stands twice\n";
            uchar raised[100];
            follows |= !cmpb(incdoc(cpn(number.c_str(), raised, 60)), next.c_str());
        });
        const std::string counter = std::string(numbered[n].screen) + ": the next number " + next;
        if (seen.contains(next)) fault += counter + " is taken\n";
        if (nothing_deleted && !follows) fault += counter + " leaves a gap\n";
    }
    return fault;
}

// Paid in full is what leaves nothing open. Paid too much may be either: that depends on who has paid.
static std::string invoices_fault()
{
    const u16 company = get_thread_dbcur();
    std::string fault;
    for (const int file : {rec::si::file, rec::pi::file})
        each(u16(file), [&](DMA at, MMD* invoice) {
            const bool purchase = file == rec::pi::file;
            const u16 status = fixget<u16>(invoice, rec::si::status);
            const Record entry(rcred(company, rlget(invoice, 1, 1)));
            if (!entry || status & rec::doc::f_void) return;
            const i64 total = purchase ? -amount_named(invoice, entry, rec::pi::total_line)
                                       : amount_named(invoice, entry, rec::si::total_line) +
                                             amount_named(invoice, entry, rec::si::cash_line);
            const i64 open = total - fixget<i64>(invoice, rec::si::paid);
            const bool paid = status & rec::doc::f_paid;
            const std::string which = "invoice " + line_of(invoice, purchase ? rec::pi::number : rec::si::number);
            if (paid != bool(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_paid))
                fault += which + " and its entry differ about being paid\n";
            if (open ? paid && (total < 0) == (open < 0) : !paid)
                fault +=
                    which + " has " + std::to_string(open) + " open and is" + (paid ? "" : " not") + " marked paid\n";
            const u16 payments = u16(purchase ? rec::pi::payments : rec::si::payments);
            for (u16 line = 1; line <= rllin(invoice, payments); ++line) {
                const Record payment(rcred(company, rlget(invoice, payments, line)));
                bool names_it = false;
                for (u16 k = 1; payment && k <= rllin(payment, rec::cd::document); ++k)
                    names_it |= rlget(payment, rec::cd::document, k) == at;
                if (!names_it) fault += which + " names a payment that does not pay it\n";
            }
        });
    return fault;
}

Audit::Audit()
{
    paid_otherwise_ = read_balances().paid;
    for (const auto& [invoice, cents] : payments_on_file()) paid_otherwise_[invoice] -= cents;
    each(rec::si::file, [&](DMA at, MMD* invoice) {
        if (fixget<u16>(invoice, rec::si::status) & rec::si::f_layaway) layaways_.insert(at);
    });
    for (size_t n = 0; n < std::size(numbered); ++n) first_numbers_.push_back(next_number(n));
}

// Customers' money for what is put by, and nothing else, stands on the layaway account. Deposits become receipts when
// the goods are handed over.
std::string Audit::layaway_fault(std::map<DMA, i64>& paid) const
{
    i64 put_by = 0;
    std::string fault;
    each(rec::si::file, [&](DMA at, MMD* invoice) {
        if (fixget<u16>(invoice, rec::si::status) & rec::si::f_layaway)
            put_by += fixget<i64>(invoice, rec::si::paid);
        else if (layaways_.contains(at))
            paid.erase(at);
    });
    const i64 kept = krt_balance(0, layaway_account());
    if (kept != -put_by)
        fault = "the layaway account has " + std::to_string(kept) + ", put by are " + std::to_string(put_by) + "\n";
    return fault;
}

std::string Audit::fault(bool nothing_deleted) const
{
    const u16 company = get_thread_dbcur();
    krt_end_read();
    std::map<DMA, i64> paid = paid_otherwise_;
    const std::string layaways = layaway_fault(paid);
    for (const auto& [invoice, cents] : payments_on_file()) paid[invoice] += cents;
    const Balances before = read_balances();
    std::string fault = journal_fault() + numbers_fault(nothing_deleted) + invoices_fault() + layaways + count_fault() +
                        unlike("paid amount", before.paid, paid);
    txjournal_rebuild(company);
    return fault + unlike("balance", before.kept, read_balances().kept);
}
