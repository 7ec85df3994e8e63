// Works out from the documents what the books must say.
#include "agreement.h"
#include "hay_audit.h"
#include "seed_audit.h"
#include "accounting.h"
#include "host.h"
#include "../../document/document.h"
#include "../../trade/bills.h"
#include "../../trade/checks.h"
#include "../../trade/sold.h"
#include "../../trade/owed_parts.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"

std::string line_of(MMD* record, int field, u16 line) { return std::string(ctext(fdget(record, field, line)).line()); }

i64 typed_quantity(const std::string& text) { return text.empty() ? one_piece : fixed_point(text.c_str(), 4); }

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
    for (const int file : {rec::item_si::file, rec::item_pi::file})
        each(u16(file), [&](DMA at, MMD* invoice) {
            if (const i64 cents = fixget<i64>(invoice, rec::item_si::paid)) all.paid[at] = cents;
        });
    each(rec::inv::file, [&](DMA at, MMD* item) {
        i64 quantity = 0;
        for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
            quantity += s8btd(fdget(item, rec::inv::stock_quantity, line));
        if (quantity) all.stock[at] = quantity;
    });
    return all;
}

static DMA stock_account_of(MMD* item)
{
    const DMA own = rlget(item, rec::inv::accounts, 1);
    return own ? own : rlget(Record(rcone(0, rec::one::company)), rec::company::accounts, rec::company::l_inventory);
}

// In cents, by the account of the goods.
static std::map<DMA, i64> stock_worth()
{
    std::map<DMA, i64> worth;
    each(rec::inv::file, [&](DMA, MMD* item) {
        if (const i64 cents = worth_in_books(item)) worth[stock_account_of(item)] += cents;
    });
    return worth;
}

std::map<DMA, i64> stock_without_account()
{
    krt_end_read();
    std::map<DMA, i64> worth = stock_worth();
    worth.erase(0);
    for (auto& [account, sum] : worth) sum -= krt_balance(get_thread_dbcur(), account);
    std::erase_if(worth, [](const auto& account) { return !account.second; });
    return worth;
}

// What was put by stays where it stands when the company chooses another account for layaways.
static const std::set<DMA>& layaway_accounts()
{
    static std::set<DMA> accounts;
    const Record company(rcone(0, rec::one::company));
    accounts.insert(rlget(company, rec::company::accounts, rec::company::l_layaway));
    return accounts;
}

// What was paid at once stands on an account of its own kind.
static DMA account_of_total(MMD* invoice, bool purchase)
{
    if (purchase && trade::owes_in_parts(get_thread_dbcur())) {  // all on one account
        const std::vector<trade::OwedPart> parts = trade::parts_of(get_thread_dbcur(), invoice);
        return parts.empty() ? 0 : rlget(Record(rcred(0, parts[0].entry)), rec::tj::account, parts[0].payable);
    }
    const i16 total =
        sbtos(fdget(invoice, purchase ? int(rec::item_pi::total_line) : int(rec::item_si::total_line), 1));
    const Record entry(rcred(get_thread_dbcur(), rlget(invoice, rec::item_si::journal, 1)));
    return entry && total > 0 ? rlget(entry, rec::tj::account, u16(total)) : 0;
}

bool settles(MMD* invoice, DMA account)
{
    const bool purchase = invoice->MMD_RCD->RCD_fl == rec::item_pi::file;
    const Record record(rcred(get_thread_dbcur(), account));
    const int settling = purchase ? rec::gl::f_payable : rec::gl::f_receivable;
    return (record && fixget<u32>(record, rec::gl::type) & u32(settling)) || layaway_accounts().contains(account) ||
           account == account_of_total(invoice, purchase);
}

bool was_left_behind(DMA payer, MMD* invoice, DMA account)
{
    const bool is_sale = invoice->MMD_RCD->RCD_fl == rec::item_si::file;
    if (!is_sale || edition() == Edition::brokerage || !layaway_accounts().contains(account)) return false;
    if (fixget<u16>(invoice, rec::item_si::status) & rec::item_si::f_layaway) return false;
    for (u16 n = 1; n <= rllin(invoice, rec::item_si::payments); ++n)
        if (rlget(invoice, rec::item_si::payments, n) == payer) return false;
    return true;
}

// An invoice whose lines are paid apart may not have taken all of it.
static i64 untaken(MMD* payment, MMD* entry, u16 line)
{
    const std::string taken = line_of(payment, rec::cd::applied, line);
    const i16 number = sbtos(fdget(payment, rec::cd::line, line));
    return taken.empty() ? 0 : s8btd(fdget(entry, rec::tj::amount, u16(number))) + s8btd(taken.c_str());
}

void each_payment(const std::function<void(DMA payer, MMD* invoice, i64 cents)>& use)
{
    const u16 company = get_thread_dbcur();
    for (const int file : {rec::cd::file, rec::cr::file})
        each(u16(file), [&](DMA payer, MMD* payment) {
            if (fixget<u16>(payment, rec::cd::status) & rec::cd::f_void) return;
            const Record entry(rcred(company, rlget(payment, rec::cd::journal, 1)));
            for (u16 line = 1; entry && line <= rllin(payment, rec::cd::document); ++line) {
                const Record invoice(rcred(company, rlget(payment, rec::cd::document, line)));
                const i16 number = sbtos(fdget(payment, rec::cd::line, line));
                if (!invoice || number <= 0) continue;
                const DMA account = rlget(entry, rec::tj::account, u16(number));
                if (!settles(invoice, account) || was_left_behind(payer, invoice, account)) continue;
                const i64 cents = s8btd(fdget(entry, rec::tj::amount, u16(number))) - untaken(payment, entry, line);
                use(payer, invoice, invoice->MMD_RCD->RCD_fl == rec::item_pi::file ? cents : -cents);
            }
        });
}

std::map<DMA, i64> payments_on_file()
{
    std::map<DMA, i64> paid;
    each_payment([&](DMA, MMD* invoice, i64 cents) { paid[invoice->MMD_RCD->RCD_mlDMA] += cents; });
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

// ---- Numbers

static constexpr struct {
    const char *screen, *prompt;
    int file, series;
} numbered[] = {{"CD", "NO", rec::cd::file, 1},         {"CR", "NO", rec::cr::file, 0},
                {"GJ", "NO", rec::gj::file, 0},         {"IC", "NO", rec::gj::file, 0},
                {"INVJOB", "NO", rec::gj::file, 0},     {"po", "po", rec::po::file, 0},
                {"quote", "qn", rec::item_so::file, 0}, {"so", "so", rec::item_so::file, 0}};

static std::string next_number(size_t screen)
{
    uchar next[100];
    const auto& n = numbered[screen];
    GetModscreenCounter(get_thread_dbcur(), n.screen, n.prompt, u16(n.series), next, 99);
    return reinterpret_cast<char*>(next);
}

// The next number of each counter is free where nobody types numbers. Documents that were deleted leave gaps, others
// don't.
std::string Audit::numbers_fault(bool nothing_deleted) const
{
    std::string fault;
    for (size_t n = 0; n < std::size(numbered); ++n) {
        const std::string next = next_number(n);
        bool follows = next == first_numbers_[n], taken = false;
        each(u16(numbered[n].file), [&](DMA, MMD* document) {
            const bool is_quote = numbered[n].file == rec::item_so::file &&
                                  fixget<u16>(document, rec::item_so::status) & rec::item_so::f_quote;
            if (is_quote != !cmpb(numbered[n].screen, "quote")) return;
            const std::string number = line_of(document, 1);
            taken |= number == next;
            uchar raised[100];
            follows |= !cmpb(incdoc(cpn(number.c_str(), raised, 60)), next.c_str());
        });
        const std::string counter = std::string(numbered[n].screen) + ": the next number " + next;
        if (taken) fault += counter + " is taken\n";
        if (nothing_deleted && !follows) fault += counter + " leaves a gap\n";
    }
    return fault;
}

// Paid in full is what leaves nothing open. Paid too much may be either: that depends on who has paid.
static std::string invoices_fault()
{
    const u16 company = get_thread_dbcur();
    std::string fault;
    std::vector<int> files{rec::item_si::file, rec::item_pi::file};
    if (edition() == Edition::hay) files.pop_back();  // each line owes its own vendor
    for (const int file : files)
        each(u16(file), [&](DMA, MMD* invoice) {
            const bool purchase = file == rec::item_pi::file;
            const u16 status = fixget<u16>(invoice, rec::item_si::status);
            const Record entry(rcred(company, rlget(invoice, 1, 1)));
            if (!entry || status & rec::doc::f_void) return;
            const i64 total = purchase ? -amount_named(invoice, entry, rec::item_pi::total_line)
                                       : amount_named(invoice, entry, rec::item_si::total_line) +
                                             amount_named(invoice, entry, rec::item_si::cash_line);
            const i64 open = total - fixget<i64>(invoice, rec::item_si::paid);
            const bool paid = status & rec::doc::f_paid;
            const std::string which =
                "invoice " + line_of(invoice, purchase ? rec::item_pi::number : rec::item_si::number);
            if (paid != bool(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_paid))
                fault += which + " and its entry differ about being paid\n";
            const bool as_typed = purchase && edition() == Edition::seed;   // a bill for nothing
            if (!total && (status & rec::doc::f_memo || as_typed)) return;  // nobody pays it
            if (open ? paid && (total < 0) == (open < 0) : !paid)
                fault +=
                    which + " has " + std::to_string(open) + " open and is" + (paid ? "" : " not") + " marked paid\n";
        });
    return fault;
}

// What a customer's statement asks for is what he owes.
static std::string statements_fault()
{
    const u16 company = get_thread_dbcur();
    auto* const list = reinterpret_cast<i16 (*)(DMA, u16)>(krt_find("paper", "owed_documents"));
    auto* const sum = reinterpret_cast<i64 (*)(i16, i16)>(krt_find("paper", "owed_cents"));
    constexpr u16 last_day = 0xFFFF;
    constexpr i16 all = 0, open = 2;
    std::map<DMA, i64> stated, owed;
    each(rec::name::file, [&](DMA at, MMD* name) {
        const DMA customer = rlget(name, rec::name::customer, 1);
        if (!customer) return;
        list(at, last_day);
        stated[customer] = sum(all, open);
        owed[customer] = krt_balance(company, customer);
    });
    return unlike("statement", stated, owed);
}

// Aged lists go through the journal, entry by entry, and in each from name to name.
static std::string aged_fault()
{
    const u16 company = get_thread_dbcur();
    auto* const part = reinterpret_cast<i64 (*)(i16, DMA, i16, u16)>(krt_find("paper", "owed_part"));
    auto* const party = reinterpret_cast<const char* (*)(DMA, i16, i16)>(krt_find("paper", "owed_party"));
    constexpr u16 last_day = 0xFFFF;
    constexpr struct {
        const char* list;
        i16 by_us;
        u16 role;
    } ledgers[] = {{"aged receivables", 0, rec::name::customer}, {"aged payables", 1, rec::name::vendor}};
    std::string fault;
    for (const auto& ledger : ledgers) {
        std::map<std::string, i64> open;
        each(rec::tj::file, [&](DMA at, MMD*) {
            for (i16 place = 1;; ++place) {
                const std::string name = party(at, place, 1);
                if (name.empty()) break;
                open[name] += part(ledger.by_us, at, place, last_day);
            }
        });
        std::map<DMA, i64> listed, owed;
        each(rec::name::file, [&](DMA, MMD* name) {
            const DMA role = rlget(name, ledger.role, 1);
            if (!role) return;
            listed[role] = open[line_of(name, rec::name::id)];
            owed[role] = (ledger.by_us ? -1 : 1) * krt_balance(company, role);
        });
        fault += unlike(ledger.list, listed, owed);
    }
    return fault;
}

// What receipts have put by for a layaway stays there when it is voided, until they are given back or moved on.
static i64 left_by_void(DMA at, MMD* layaway, const std::set<DMA>& accounts)
{
    i64 cents = 0;
    std::set<DMA> payers;
    for (u16 n = 1; n <= rllin(layaway, rec::item_si::payments); ++n)
        payers.insert(rlget(layaway, rec::item_si::payments, n));
    for (const DMA payer : payers) {
        const Record receipt(rcred(0, payer)), entry(receipt ? rcred(0, rlget(receipt, 1, 1)) : nullptr);
        for (u16 line = 1; entry && !is_void(receipt) && line <= rllin(receipt, rec::cr::document); ++line) {
            const u16 number = u16(sbtos(fdget(receipt, rec::cr::line, line)));
            if (rlget(receipt, rec::cr::document, line) == at && number &&
                accounts.contains(rlget(entry, rec::tj::account, number)))
                cents -= s8btd(fdget(entry, rec::tj::amount, number));
        }
    }
    return cents;
}

// Customers' money for what is put by, and nothing else, stands on the layaway account. With the last payment deposits
// become receipts; an invoice that hands the goods over itself, on account or for cash, has them as its own cash.
std::string Audit::layaway_fault(std::map<DMA, i64>& paid) const
{
    i64 put_by = 0;
    std::string fault;
    const std::set<DMA>& accounts = layaway_accounts();
    each(rec::item_si::file, [&](DMA at, MMD* invoice) {
        if (fixget<u16>(invoice, rec::item_si::status) & rec::item_si::f_layaway)
            put_by += is_void(invoice) ? left_by_void(at, invoice, accounts) : fixget<i64>(invoice, rec::item_si::paid);
        else if (layaways_.contains(at))
            paid[at] = amount_named(invoice, Record(rcred(0, rlget(invoice, rec::item_si::journal, 1))),
                                    rec::item_si::cash_line);
    });
    const i64 kept = krt_balance(0, *accounts.begin());
    if (accounts.size() == 1 && kept != -put_by)  // another one may hold other money, too
        fault = "the layaway account has " + std::to_string(kept) + ", put by are " + std::to_string(put_by) + "\n";
    return fault;
}

// ---- Stock

// What live documents post for goods, in cents by the account of the goods.
static std::map<DMA, i64> posted_for_goods()
{
    std::map<DMA, i64> posted;
    const auto add = [&](int file, const trade::GoodsSlots& slots) {
        each(file, [&](DMA, MMD* document) {
            if (is_void(document)) return;
            const Record entry(rcred(get_thread_dbcur(), rlget(document, 1, 1)));
            const std::vector<trade::Goods> lines = trade::goods_on(document, slots);
            for (u16 line = 1; entry && line <= lines.size(); ++line) {
                const trade::Goods& goods = lines[line - 1u];
                const Record item(goods.item ? rcred(get_thread_dbcur(), goods.item) : nullptr);
                const auto moves = [](const Moved& one) { return one.quantity || one.cents; };
                if (!item || std::ranges::none_of(goods.moved, moves)) continue;
                i64 cents = amount_named(document, entry, slots.line, line);  // a job's stands on the other side
                if (file == rec::gj::file && goods.quantity)
                    cents = goods.quantity < 0 ? -std::abs(cents) : std::abs(cents);
                for (const Moved& one : goods.moved) cents -= one.stock_line ? 0 : one.cents;
                posted[stock_account_of(item)] += cents;
            }
        });
    };
    add(rec::gj::file, trade::entered_slots);
    add(rec::cd::file, trade::checks::bought_slots);
    add(rec::item_si::file, trade::sold_slots);
    add(rec::item_pi::file, trade::received_slots);
    return posted;
}

// Cents that the stock of each account is worth beside what documents posted for it: nothing they do changes it.
static std::map<DMA, i64> worth_without_documents()
{
    std::map<DMA, i64> cents = stock_worth();
    for (const auto& [account, posted] : posted_for_goods()) cents[account] -= posted;
    return cents;
}

// What gift certificates hold beside what was sold, paid and given back on them.
static std::map<DMA, i64> certificates_without_sales()
{
    std::map<DMA, i64> held;
    each(rec::aux::file, [&](DMA at, MMD* part) {
        if (fixget<u16>(part, rec::aux::flags) & rec::aux::f_amount) held[at] = parts_on_hand(part);
    });
    each(rec::item_si::file, [&](DMA, MMD* invoice) {
        if (is_void(invoice) || fixget<u16>(invoice, rec::item_si::status) & rec::item_si::f_layaway) return;
        for (u16 line = 1; !held.empty() && line <= rllin(invoice, rec::item_si::lot); ++line)
            if (const auto certificate = held.find(rlget(invoice, rec::item_si::lot, line));
                certificate != held.end()) {
                i64 sold = typed_quantity(line_of(invoice, rec::item_si::shipped, line)) *
                           s8btd(line_of(invoice, rec::item_si::unit_price, line).c_str());
                certificate->second -= s8dvr(&sold, one_piece);
            }
    });
    return held;
}

// ---- What stands now is right

// With the sale itself; receipts follow later.
static void add_paid_at_once(std::map<DMA, i64>& paid, int sign)
{
    each(rec::item_si::file, [&](DMA at, MMD* invoice) {
        const Record entry(rcred(get_thread_dbcur(), rlget(invoice, rec::item_si::journal, 1)));
        if (entry) paid[at] += sign * amount_named(invoice, entry, rec::item_si::cash_line);
    });
    each(rec::item_pi::file, [&](DMA at, MMD* bill) {
        const Record entry(rcred(get_thread_dbcur(), rlget(bill, rec::item_pi::journal, 1)));
        const bool is_memo =
            fixget<u16>(bill, rec::item_pi::status) & rec::doc::f_memo;  // its cash comes with a receipt
        const bool at_once = !is_memo && srhs(fdget(bill, rec::item_pi::terms, 1), "CASH");
        if (entry && at_once && edition() != Edition::hay)
            paid[at] -= sign * amount_named(bill, entry, rec::item_pi::total_line);
        // Where each vendor has an entry it ends with what he got; behind it stands its reversal, once it is void.
        for (u16 n = 1; at_once && edition() == Edition::hay && n <= rllin(bill, 1); n = u16(n + 1 + is_void(bill))) {
            const Record each_entry(rcred(get_thread_dbcur(), rlget(bill, 1, n)));
            paid[at] -= sign * s8btd(fdget(each_entry, rec::tj::amount, fdlin(each_entry, rec::tj::amount)));
        }
    });
}

Audit::Audit()
{
    paid_otherwise_ = read_balances().paid;
    for (const auto& [invoice, cents] : payments_on_file()) paid_otherwise_[invoice] -= cents;
    add_paid_at_once(paid_otherwise_, -1);
    each(rec::item_si::file, [&](DMA at, MMD* invoice) {
        if (fixget<u16>(invoice, rec::item_si::status) & rec::item_si::f_layaway) layaways_.insert(at);
    });
    if (edition() == Edition::seed)
        seed_ = std::make_unique<SeedAudit>();
    else
        worth_otherwise_ = worth_without_documents();
    if (edition() == Edition::hay || edition() == Edition::brokerage) hay_ = std::make_unique<HayAudit>();
    certificates_otherwise_ = certificates_without_sales();
    drawn_before_ = drawn_on_orders();
    for (size_t n = 0; n < std::size(numbered); ++n) first_numbers_.push_back(next_number(n));
}

Audit::~Audit() = default;

std::string Audit::worth_fault() const
{
    std::string fault;
    for (const auto& [account, cents] : worth_without_documents()) {
        const auto before = worth_otherwise_.find(account);
        const i64 more = cents - (before == worth_otherwise_.end() ? 0 : before->second);
        if (more)
            fault += "the stock on account " + line_of(Record(rcred(get_thread_dbcur(), account)), 1) + " is worth " +
                     std::to_string(more) + " cents more than its documents say\n";
    }
    return fault;
}

std::string Audit::payments_fault() const
{
    std::map<DMA, i64> paid = paid_otherwise_;
    add_paid_at_once(paid, 1);
    const std::string layaways = layaway_fault(paid);
    for (const auto& [invoice, cents] : payments_on_file()) paid[invoice] += cents;
    return payment_lists_fault() + invoices_fault() + layaways + unlike("paid amount", read_balances().paid, paid);
}

std::string Audit::goods_fault() const
{
    return orders_fault(drawn_before_) + count_fault() + worth_fault() +
           unlike("gift certificate", certificates_without_sales(), certificates_otherwise_);
}

void Audit::watch() const
{
    if (seed_) seed_->watch();
}

std::string Audit::fault(Numbers numbers) const
{
    krt_end_read();
    const Edition kept = edition();
    std::string fault = journal_fault() + doubles_fault() + statements_fault() + aged_fault();
    if (numbers != Numbers::typed) fault += numbers_fault(numbers == Numbers::without_gaps);
    fault += seed_ ? seed_->fault() : order_lists_fault();
    if (hay_) fault += hay_->fault();
    if (kept != Edition::brokerage) fault += payments_fault();
    if (kept != Edition::brokerage && kept != Edition::seed) fault += goods_fault();
    return fault;
}
