// What a customer owes on a day, document by document. All of it together is his balance.
#include "../../document/history.h"
#include "on_file.h"
#include "paper.h"
#include "rec/cd.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/item_si.h"
#include <set>

using namespace trade;

namespace
{

struct Owed {
    DMA document;
    u16 day, due;
    i64 amount, open;
    std::string name, order;
};

struct Statement {
    std::vector<Owed> documents;
    u16 day = 0;
    DMA name = 0;
    bool by_us = false;  // what we owe him
};
thread_local Statement statement;  // of the customer that is printed now

bool is_owed(AccountTypes& types, MMD* entry, u16 line)
{
    return types.of(rlget(entry, rec::tj::account, line)) &
               (statement.by_us ? rec::gl::f_payable : rec::gl::f_receivable) &&
           counted_for(entry, line) == statement.name;
}

bool owes(AccountTypes& types, MMD* entry)
{
    u16 line = rllin(entry, rec::tj::account);
    while (line && !is_owed(types, entry, line)) --line;
    return line != 0;
}

bool is_his(const Invoice& invoice)
{
    const auto& parts = invoice.parts;
    return parts.empty() ? invoice.name() == statement.name
                         : std::ranges::any_of(parts, [](const OwedPart& p) { return p.name == statement.name; });
}

bool lists(const Invoice& invoice, DMA payment)
{
    for (u16 line = 1; line <= rllin(invoice.record, invoice.payments()); ++line)
        if (rlget(invoice.record, invoice.payments(), line) == payment) return true;
    return false;
}

// Lines of its entry by which a check or receipt settles documents of the day, also with money that was put by for
// them. An invoice that has become another customer's since left him the money.
std::set<u16> settling_lines(AccountTypes& types, const Printed& p, MMD* entry)
{
    std::set<u16> settling;
    const auto add = [&](int field, u16 line) { settling.insert(posted_line(p, field, line)); };
    std::vector<std::pair<DMA, bool>> put_by;  // for which layaways, and whether their sales count
    std::set<i64> amounts;                     // put by for those that do: that much was moved when they were closed
    for (u16 line = 1; line <= rllin(p.record, rec::cd::document); ++line) {
        const DMA document = rlget(p.record, rec::cd::document, line);
        if (!document) continue;
        const Invoice invoice = read_invoice(get_thread_dbcur(), document);
        if (invoice && invoice.purchase != statement.by_us) continue;  // who buys from us may sell to us, too
        const bool is_cash = statement.by_us && invoice && !(types.of(invoice.account().gl) & rec::gl::f_payable);
        if (is_cash) continue;  // it was on account when it was paid: now that money is with the vendor
        const u16 posted = posted_line(p, rec::cd::line, line);
        const bool is_put_by =
            !statement.by_us && posted && !(types.of(rlget(entry, rec::tj::account, posted)) & rec::gl::f_receivable);
        // An invoice that was another customer's in between has come back without the money.
        const bool counts = counts_on(invoice, statement.day) && is_his(invoice) &&
                            (!is_put_by || lists(invoice, p.record->MMD_RCD->RCD_mlDMA));
        const bool still_waits = invoice && invoice.is_layaway() && !invoice.is_void();  // nobody has closed it
        if (is_put_by && !still_waits &&
            std::find(put_by.begin(), put_by.end(), std::pair(document, counts)) == put_by.end())
            put_by.emplace_back(document, counts);
        if (!counts) continue;
        if (is_put_by)
            for (const TMS_line& sum :
                 trade::put_by(get_thread_dbcur(), invoice.record, rlget(entry, rec::tj::account, posted)))
                amounts.insert(sum.amount);
        add(rec::cd::line, line);
        add(rec::cd::disc_line, line);
    }
    const auto hands_over = [](const auto& layaway) { return layaway.second; };
    if (settling.empty() || (!put_by.empty() && std::none_of(put_by.begin(), put_by.end(), hands_over)))
        return settling;        // the layaway was given up since
    std::vector<u16> closings;  // in the order of the layaways
    for (u16 line = 1; line <= fdlin(p.record, rec::cd::description); ++line)
        if (text_in(p.record, rec::cd::description, line) == closes_layaway) closings.push_back(u16(line + 1));
    // One that another receipt closed has no line here: then the amount tells whose it is.
    const auto is_for_sale = [&](size_t n) {
        if (closings.size() == put_by.size()) return hands_over(put_by[n]);
        return std::ranges::all_of(put_by, hands_over) ||
               amounts.contains(-s8btd(fdget(entry, rec::tj::amount, posted_line(p, rec::cd::line, closings[n]))));
    };
    for (size_t n = 0; n < closings.size(); ++n)
        if (is_for_sale(n)) add(rec::cd::line, closings[n]);
    return settling;
}

// An entry that counts for him on the day, with what it belongs to.
struct Counted {
    Record entry;
    Printed p;
    u16 day = 0;
    bool is_bill = false;  // what is to be paid on it is open until then
    bool is_own = false;   // else a line of it is for him
    explicit operator bool() const { return entry.get() != nullptr; }
};

// What stands on no document of the day: money on account, for an invoice that is void or still to come, what the journal
// charged, and what a bill keeps back, or takes back, beside its total.
i64 loose_cents(AccountTypes& types, const Counted& c)
{
    const Printed& p = c.p;
    const bool pays = is_payment(p);
    if (c.is_bill && slots_of(p).owes_parts) return 0;
    const std::set<u16> settling = pays        ? settling_lines(types, p, c.entry)
                                   : c.is_bill ? std::set<u16>{posted_line(p, slots_of(p).total_line, 1)}
                                               : std::set<u16>();
    i64 sum = 0;
    for (u16 line = 1; line <= rllin(c.entry, rec::tj::account); ++line)
        if (!settling.contains(line) && is_owed(types, c.entry, line))
            sum += s8btd(fdget(c.entry, rec::tj::amount, line));
    for (u16 line = 1; pays && !settling.empty() && line <= rllin(p.record, rec::cd::document); ++line)
        if (settling.contains(posted_line(p, rec::cd::line, line))) sum += untaken_by(p.filed(), line);
    return sum;
}

// What was paid on his invoice when it was another customer's stands on that one's statement. What was put by for a
// layaway does not: it came over with the goods.
i64 paid_for_others(AccountTypes& types, const Invoice& invoice)
{
    if (!counts_on(invoice, statement.day)) return 0;
    const u16 payments = invoice.payments();
    std::set<DMA> counted;
    i64 sum = 0;
    for (u16 each = 1; each <= rllin(invoice.record, payments); ++each) {
        const DMA address = rlget(invoice.record, payments, each);
        const Printed p = counted.insert(address).second ? read_document(address) : Printed();
        if (!is_payment(p) || !p.entry || p.status & rec::doc::f_void) continue;
        if (fixget<u16>(p.entry, rec::tj::date) > statement.day) continue;
        for (u16 line = 1; line <= rllin(p.record, rec::cd::document); ++line) {
            const u16 posted = posted_line(p, rec::cd::line, line);
            if (rlget(p.record, rec::cd::document, line) == invoice.address() && posted &&
                types.of(rlget(p.entry, rec::tj::account, posted)) & rec::gl::f_receivable &&
                counted_for(p.entry, posted) != statement.name)
                sum -= s8btd(fdget(p.entry, rec::tj::amount, posted)) - untaken_by(p.filed(), line);
        }
    }
    return sum;
}

Counted read_counted(DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    Counted c{Record(rcredf(dbcur, address, gbl->tjfile[dbcur])), {}};
    if (!c || fixget<u16>(c.entry, rec::tj::flags) & rec::tj::f_void) return {};
    c.day = fixget<u16>(c.entry, rec::tj::date);
    if (c.day > statement.day) return {};
    c.p = read_document(rlget(c.entry, rec::tj::document, 1));
    c.is_own = rlget(c.entry, rec::tj::name, 1) == statement.name;
    c.is_bill = is_of(c.p, statement.by_us ? &GBL::pifile : &GBL::sifile);
    return c;
}

struct Loose {
    DMA entry;
    i64 amount, open;
};

// Money on account pays what the journal has charged, and a later receipt takes it: the oldest ones settle each other.
std::vector<Loose> read_loose(AccountTypes& types)
{
    std::vector<Loose> all;
    size_t oldest = 0;  // that is open; all behind it have the same sign
    for (const DMA address : journal_of(get_thread_dbcur(), statement.name, SIZE_MAX)) {
        const Counted c = read_counted(address);
        const i64 amount = c ? loose_cents(types, c) * (statement.by_us ? -1 : 1) : 0;
        i64 open = amount;
        for (; open && oldest < all.size(); ++oldest) {
            i64& other = all[oldest].open;
            if (other && (other < 0) == (open < 0)) break;
            const i64 settled = std::min(std::abs(open), std::abs(other)) * (open < 0 ? -1 : 1);
            open -= settled;
            other += settled;
            if (other) break;
        }
        if (amount) all.push_back({address, amount, open});
    }
    return all;
}

// Aged lists ask for one entry after the other, of one name and another: each name is read once, until somebody files.
Loose loose_of(AccountTypes& types, DMA entry)
{
    struct Known {
        std::string company;
        u64 commits = 0;
        u16 day = 0;
        bool by_us = false;
        bool operator==(const Known&) const = default;
    };
    static thread_local Known known;
    static thread_local std::unordered_map<DMA, std::vector<Loose>> of_names;
    const u16 dbcur = get_thread_dbcur();
    const Known now{text_in(gbl->G_pathnamesMMD, 1, dbcur), krt_commits_read(dbcur), statement.day, statement.by_us};
    if (!now.commits || now != known) of_names.clear();
    known = now;
    const auto [found, is_new] = of_names.try_emplace(statement.name);
    if (is_new) found->second = read_loose(types);
    const auto loose = std::ranges::find(found->second, entry, &Loose::entry);
    return loose == found->second.end() ? Loose{} : *loose;
}

// What is to be paid on a bill.
void add_billed(AccountTypes& types, const Counted& c, Owed& owed)
{
    const DMA address = c.entry->MMD_RCD->RCD_mlDMA;
    if (statement.by_us) {
        if (!owes(types, c.entry)) return;  // paid at once: a check that pays it again takes it from the same account
        owed.open += open_entry(address, statement.day);
        return;
    }
    const Invoice invoice = read_invoice(get_thread_dbcur(), owed.document);
    if (!invoice || rlget(c.p.record, rec::item_si::journal, 1) != address) return;
    owed.amount += invoice.total();
    owed.open += open_on(owed.document, statement.day) + paid_for_others(types, invoice);
    owed.due = due_on(owed.document);
    owed.order = text_in(c.p.record, rec::item_si::customer_po);
}

void add_entry(AccountTypes& types, DMA address)
{
    const Counted c = read_counted(address);
    if (!c) return;
    Owed owed{};
    owed.day = owed.due = c.day;
    owed.document = rlget(c.entry, rec::tj::document, 1);
    if (!c.is_bill || loose_cents(types, c)) {  // few bills have any
        const Loose loose = loose_of(types, address);
        owed.amount = loose.amount;
        owed.open = loose.open;
    }
    if (c.is_bill && c.is_own) add_billed(types, c, owed);
    if (!owed.open) return;
    owed.name = document_name(owed.document);
    statement.documents.push_back(owed);
}

}  // namespace

i16 owed_documents(DMA name, u16 day)
{
    const u16 dbcur = get_thread_dbcur();
    statement = {{}, day, name};
    const Record customer(rcredf(dbcur, name, gbl->namefile[dbcur]));
    if (!customer || !rlget(customer, rec::name::customer, 1)) return 0;
    AccountTypes types(dbcur);
    for (const DMA entry : journal_of(dbcur, name, SIZE_MAX)) add_entry(types, entry);
    std::stable_sort(statement.documents.begin(), statement.documents.end(),
                     [](const Owed& a, const Owed& b) { return a.day < b.day; });
    return i16(std::min<size_t>(statement.documents.size(), INT16_MAX));
}

// A payment has its own name, and others whose invoices its lines have paid.
static std::vector<DMA> names_in(DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    const Record entry(rcredf(dbcur, address, gbl->tjfile[dbcur]));
    std::vector<DMA> names;
    if (const DMA own = entry ? rlget(entry, rec::tj::name, 1) : 0) names.push_back(own);
    for (u16 line = 1; entry && line <= rllin(entry, rec::tj::owner); ++line)
        if (const DMA owner = rlget(entry, rec::tj::owner, line);
            owner && std::ranges::find(names, owner) == names.end())
            names.push_back(owner);
    return names;
}

static DMA name_in(DMA address, i16 place)
{
    const std::vector<DMA> names = names_in(address);
    const DMA* const name = at_line(names, place);
    return name ? *name : 0;
}

// Who is limited to his own sales reads what his customers owe, and what others do for what he has sold them.
static bool is_owed_to_others(DMA name, DMA document)
{
    if (!limits_sales() || may_see(name)) return false;
    const u16 dbcur = get_thread_dbcur();
    return !Record(rcredf(dbcur, document, gbl->sifile[dbcur])) || !may_see(document);
}

static i64 owed_by(AccountTypes& types, i16 by_us, DMA name, DMA address, u16 day)
{
    statement = {{}, day, name, by_us != 0};
    if (!name) return 0;
    add_entry(types, address);
    const i64 open = owed_cents(0, 2);
    return open && !by_us && is_owed_to_others(name, entry_document(address)) ? 0 : open;
}

i64 owed_part(i16 by_us, DMA address, i16 place, u16 day)
{
    AccountTypes types(get_thread_dbcur());
    return owed_by(types, by_us, name_in(address, place), address, day);
}

i64 owed_entry(i16 by_us, DMA address, u16 day) { return owed_part(by_us, address, 1, day); }

i64 owed_on(i16 by_us, u16 day)
{
    const u16 dbcur = get_thread_dbcur();
    AccountTypes types(dbcur);
    i64 owed = 0;
    if (!by_us && limits_sales()) {  // the accounts would tell him what all others owe
        for (DMA entry = mlfirst(dbcur, gbl->tjfile[dbcur]); entry; entry = mlget(dbcur, entry))
            for (const DMA name : names_in(entry)) owed += owed_by(types, by_us, name, entry, day);
        return owed;
    }
    const u32 kind = by_us ? rec::gl::f_payable : rec::gl::f_receivable;
    for (DMA account = mlfirst(dbcur, gbl->glfile[dbcur]); account; account = mlget(dbcur, account))
        if (types.of(account) & kind) owed += balance_on(account, day);
    return owed;
}

const char* owed_party(DMA address, i16 place, i16 what)
{
    const Record name(rcred(get_thread_dbcur(), name_in(address, place)));
    return on_paper(name ? text_in(name, what == 2 ? rec::name::full_name : rec::name::id) : "");
}

u16 entry_due(DMA address)
{
    const u16 dbcur = get_thread_dbcur(), due = due_on(entry_document(address));
    return due ? due : fixget<u16>(Record(rcredf(dbcur, address, gbl->tjfile[dbcur])), rec::tj::date);
}

const char* owed_text(i16 line, i16 what)
{
    const Owed* owed = at_line(statement.documents, line);
    return on_paper(!owed ? "" : what == 2 ? owed->order : owed->name);
}

u16 owed_day(i16 line, i16 what)
{
    const Owed* owed = at_line(statement.documents, line);
    return !owed ? u16(0) : what == 2 ? owed->due : owed->day;
}

i64 owed_cents(i16 line, i16 what)
{
    i64 sum = 0;
    if (const Owed* owed = at_line(statement.documents, line)) return what == 2 ? owed->open : owed->amount;
    for (const Owed& each : statement.documents) sum += what == 2 ? each.open : each.amount;
    return sum;
}

// 1 not due, 2 to 5 late by up to 30, 60, 90 and more days.
i64 owed_since(i16 column)
{
    constexpr int month = 30;
    i64 sum = 0;
    for (const Owed& owed : statement.documents) {
        const int late = int(statement.day) - owed.due;
        const int place = late <= 0 ? 1 : std::min((late - 1) / month + 2, 5);
        if (place == column) sum += owed.open;
    }
    return sum;
}
