// Days of documents by chance.
#include "day.h"
#include "accounting.h"
#include "agreement.h"
#include "stock.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/cr.h"
#include "../../trade/bills.h"
#include "../../trade/checks.h"
#include "../../trade/priced_lines.h"
#include "../../trade/sold.h"
#include "rec/doc.h"
#include "rec/gj.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/item_pi.h"
#include "rec/po.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/tj.h"
#include "rec/tt.h"

// Where the clerks sit, and what their columns are called.
static constexpr struct {
    const char *program, *screen, *name, *invoice_column, *invoice;
} desks[] = {{"cashout", "CD", "name", "PI", "pi"},
             {"cashin", "CR", "cashin_name", "SI", "si"},
             {"journalbook", "GJ", "journalbook_name", nullptr, nullptr},
             {"journalbook", "IC", "journalbook_name", nullptr, nullptr},
             {"journalbook", "INVJOB", "journalbook_name", nullptr, nullptr},
             {"buyorders", "PO", "name", nullptr, nullptr},
             {"bloominvoice", "SI", "name", nullptr, nullptr},
             {"bloomorders", "SO", "name", nullptr, nullptr},
             {"billdesk", "PI", "names", nullptr, nullptr},
             {"custnotes", "CUSTNOTES", "names", nullptr, nullptr},
             {"vendnotes", "VENDNOTES", "names", nullptr, nullptr},
             {"timecards", "TIMETICKET", "names", nullptr, nullptr},
             {"quote", "QUOTE", "name", nullptr, nullptr},
             {"bloominvoice", "POS", "name", nullptr, nullptr}};
constexpr size_t checks = 0, receipts = 1, journal = 2, stock = 3, jobs = 4, orders = 5, sales = 6, sold = 7, bills = 8;
constexpr size_t customer_memos = 9, vendor_memos = 10, tickets = 11, quotes = 12, counter = 13;
constexpr bool is_memo(size_t desk) { return desk == customer_memos || desk == vendor_memos; }
constexpr bool is_invoice(size_t desk) { return desk == sales || desk == counter || desk == bills || is_memo(desk); }
constexpr bool for_customers(size_t desk) { return desk == sold || desk == quotes; }
constexpr bool is_order(size_t desk) { return desk == orders || for_customers(desk); }  // moves nothing

const Day::Shop Day::hardware = {{"HAMMER", "SAW.EAST", "PAINT.L7.WEST", "NAILS", "BOLTS", "DRILL.S1", "BOXED"},
                                 "TOOLKIT",
                                 "+J100",
                                 {"SAW", "SAW.EAST", "SAW.WEST"}},
                Day::florist = {
                    {"ROSE", "TULIP.T1", "RIBBON", "VASE.V1", "CYMRED", "ORCHID", "BOXED", "CYMBIDIUM", "BOXF"},
                    "BOUQUET",
                    "",
                    {"TULIP", "TULIP.T1", "TULIP.T2"}};

Day::Day(u32 seed, Trade trade)
    : trade_(trade), shop_(trade == Trade::flowers ? florist : hardware), random_(seed), opening_(read_balances())
{
    const u16 company = get_thread_dbcur();
    for (const auto& desk : desks) {
        const bool at_florist = trade == Trade::flowers && &desk == &desks[orders];
        clerks_.push_back(std::make_unique<Clerk>(at_florist ? "bloombuy" : desk.program, desk.screen));
    }
    sales_picker_ = std::make_unique<Clerk>("salespick", "SALESPICK");
    purchase_picker_ = std::make_unique<Clerk>("buypick", "BUYPICK");
    job_clerk_ = std::make_unique<Clerk>("job", "JOB");
    for (DMA at = mlfirst(company, rec::name::file); at; at = mlget(company, at)) {
        const Record name(rcred(company, at));
        if (rlget(name, rec::name::vendor, 1)) names_[checks][at] = line_of(name, rec::name::id);
        if (rlget(name, rec::name::customer, 1)) names_[receipts][at] = line_of(name, rec::name::id);
    }
    const std::tuple<size_t, int, int> ledgers[] = {{checks, rec::item_pi::file, rec::item_pi::number},
                                                    {receipts, rec::item_si::file, rec::item_si::number}};
    for (const auto& [desk, file, number] : ledgers)
        for (DMA at = mlfirst(company, u16(file)); at; at = mlget(company, at)) {
            const Record invoice(rcred(company, at));
            const u16 status = fixget<u16>(invoice, rec::item_si::status);
            const bool layaway = desk == receipts && status & rec::item_si::f_layaway;
            if (layaway) {
                const Record entry(rcred(company, rlget(invoice, 1, 1)));
                const auto at_line = [&](int field) { return u16(sbtos(fdget(invoice, field, 1))); };
                const auto amount = [&](u16 line) { return line ? s8btd(fdget(entry, rec::tj::amount, line)) : 0; };
                const u16 income = at_line(rec::item_si::income_line), total = at_line(rec::item_si::total_line);
                put_by_[at] = {rlget(entry, rec::tj::name, 1), rlget(entry, rec::tj::account, income),
                               rlget(entry, rec::tj::account, total), -amount(income),
                               amount(at_line(rec::item_si::cash_line))};
            }
            if (!(status & rec::doc::f_void) && layaway == (trade == Trade::layaways))
                invoices_[desk][at] = line_of(invoice, number);
        }
    work_in_process_ = account_numbered("1350");
    layaway_ = account_numbered("2110");
    krt_end_read();
}

void Day::join()
{
    const u16 company = get_thread_dbcur();
    deletes_ = false;
    const std::tuple<size_t, int> files[] = {{checks, rec::cd::file},     {receipts, rec::cr::file},
                                             {journal, rec::gj::file},    {orders, rec::po::file},
                                             {sales, rec::item_si::file}, {sold, rec::item_so::file},
                                             {bills, rec::item_pi::file}, {quotes, rec::item_so::file}};
    for (const auto& [desk, file] : files)
        for (DMA at = mlfirst(company, u16(file)); at; at = mlget(company, at)) {
            const Record record(rcred(company, at));
            const u16 status = is_order(desk)     ? u16(0)
                               : is_invoice(desk) ? fixget<u16>(record, rec::item_si::status)
                                                  : fixget<u16>(record, rec::gj::status);
            if (is_invoice(desk) && status & rec::doc::f_memo) continue;
            const bool is_quote =
                for_customers(desk) && fixget<u16>(record, rec::item_so::status) & rec::item_so::f_quote;
            if (is_quote != (desk == quotes)) continue;
            const size_t own = desk != journal                ? desk
                               : status & rec::gj::f_invjob   ? jobs
                               : status & rec::gj::f_transfer ? stock
                                                              : journal;
            const int number = desk == bills ? int(rec::item_pi::number) : 1;
            documents_.push_back({own, line_of(record, number), 0, 0, bool(status & 1), false, {}});
        }
    for (DMA at = mlfirst(company, rec::tt::file); at; at = mlget(company, at)) {
        const Record worker(rcred(company, rlget(Record(rcred(company, at)), rec::tt::employee, 1)));
        documents_.push_back({tickets, line_of(worker, rec::name::id), 0, 0, false, false, {}});
    }
    krt_end_read();
}

// ---- At the screen

static u16 lines_used(const Clerk& at, const char* amounts)
{
    u16 line = 500;
    while (line && !at.cents(amounts, line)) --line;
    return line;
}

static DMA invoice_numbered(const std::string& number, size_t desk = sales)
{
    const u16 company = get_thread_dbcur();
    const bool from_vendor = desk == bills || desk == vendor_memos;
    return find_text(company, from_vendor ? gbl->piix1[company] : gbl->siix1[company], number.c_str());
}

static DMA owner_of(DMA invoice)
{
    const Record record(rcred(0, invoice)), entry(rcred(0, rlget(record, 1, 1)));
    return entry ? rlget(entry, rec::tj::name, 1) : 0;
}

// His own, old ones and those of the day, and now and then another one's.
std::vector<std::string> Day::invoices_to_pay(size_t desk, DMA name)
{
    std::vector<std::string> numbers;
    for (const auto& [invoice, number] : invoices_[desk])
        if (owner_of(invoice) == name || chance(2)) numbers.push_back(number);
    for (const Document& d : documents_) {
        if ((desk == checks ? d.desk != bills : d.desk != sales && d.desk != counter) || d.is_void ||
            trade_ == Trade::layaways)
            continue;
        const Record invoice(rcred(0, invoice_numbered(d.number, d.desk)));
        const bool is_put_by = desk == receipts && fixget<u16>(invoice, rec::item_si::status) & rec::item_si::f_layaway;
        if (!is_put_by && (d.name == name || chance(5))) numbers.push_back(d.number);
    }
    return numbers;
}

void Day::fill_payment_line(Clerk& at, size_t desk, u16 line)
{
    const auto& d = desks[desk];
    if (chance(75)) {
        const std::vector<std::string> numbers = invoices_to_pay(desk, at.link("NM", 1));
        if (!numbers.empty()) at.type(d.invoice_column, line, one_of(numbers), d.invoice);
    }
    if (chance(50) || !at.cents("AM", line)) {
        const i64 cents = chance(10) ? -i64(any(5000)) : i64(any(20000));
        at.type("AM", line, std::to_string(cents), "amount");
    }
    if (desk == checks && chance(10)) fill_item(at, desk, line);
    if (chance(15)) at.type("DP", line, std::to_string(any(5) * 10000), "amount");
    if (chance(15)) at.type("DA", line, std::to_string(any(300)), "amount");
    if (chance(10)) at.type("NA", line, std::to_string(any(20000)), "amount");
    if (trade_ != Trade::layaways && chance(10))
        at.type("IA", line, chance(50) ? "6000.20" : desk == checks ? "2000" : "1200", "account");
}

void Day::fill_payment(Clerk& at, size_t desk)
{
    std::vector<std::string> names;
    for (const auto& [name, id] : names_[desk]) names.push_back(id);
    at.type("NM", 1, one_of(names), desks[desk].name);
    if (desk == receipts && chance(30)) at.type("RA", 1, std::to_string(any(50000)), "amount");
    for (u32 n = 1 + any(4); n; --n) fill_payment_line(at, desk, u16(lines_used(at, "AM") + 1));
}

void Day::change_payment(Clerk& at, size_t desk)
{
    const u16 lines = lines_used(at, "AM");
    const u16 line = u16(1 + any(std::max<u16>(lines, 1)));
    switch (any(5)) {
        case 0:
            return fill_payment_line(at, desk, u16(lines + 1));
        case 1:
            return at.delete_line("AM", line, "amount");
        case 2:
            return at.type("DA", line, std::to_string(any(300)), "amount");
        case 3:
            return fill_payment_line(at, desk, line);
        default:
            return at.type("AM", line, std::to_string(any(20000)), "amount");
    }
}

// Goods that come in, or on the stock screens are issued.
void Day::fill_item(Clerk& at, size_t desk, u16 line)
{
    const char* const quantity = desk > journal && chance(50) ? "QO" : "QU";
    at.type(quantity, line, std::to_string((1 + any(9)) * 10000), desk >= journal ? "amount" : nullptr);
    at.type("IN", line, one_of(shop_.items), desk >= journal ? "inventory" : "inv");
}

// What is ordered, and perhaps for which job.
void Day::fill_order_line(Clerk& at, u16 line)
{
    const std::vector<std::string> accounts = {"1300", "6000.20", std::string("1300") + shop_.job,
                                               std::string("6000") + shop_.job};
    at.type("QO", line, std::to_string(any(30)), "quantity");
    if (chance(80))
        at.type("IN", line, one_of(shop_.items), "inventory");
    else
        at.type("DS", line, "Work", "quantity");
    if (chance(50)) at.type("UC", line, std::to_string(any(200000)), "quantity");
    if (chance(40)) at.type("AC", line, one_of(accounts), "account");
}

void Day::fill_entry(Clerk& at, size_t desk)
{
    static const std::vector<std::string> accounts = {"1000", "1200", "2000.10", "4000.20", "6000", "1300"};
    std::vector<std::string> names;
    for (const auto& ledger : names_)
        for (const auto& [name, id] : ledger) names.push_back(id);
    if (chance(60)) at.type("NM", 1, one_of(names), desks[desk].name);
    for (u16 line = 1, last = u16(2 + any(3)); line <= last; ++line) {
        const bool balances = line == last && desk != jobs;
        if (desk >= stock && !balances && chance(70))
            fill_item(at, desk, line);
        else if (!balances)
            at.type(desk == jobs || chance(50) ? "DR" : "CR", line, std::to_string(1 + any(30000)), "amount");
        at.type("AC", line, one_of(accounts) + (desk == jobs ? "+J100" : ""), "account");
    }
    if (chance(20)) at.type("RE", 1, "12312027", "date");
}

// Goods or work, with the item's own price or another one; not all of it is shipped.
void Day::fill_sold_line(Clerk& at, u16 line)
{
    at.type("QO", line, std::to_string(1 + any(9)), "quantity");
    if (chance(85))
        at.type("IN", line, chance(20) ? shop_.kit : something_sold(), "inventory");
    else
        at.type("DS", line, "Work", "quantity");
    if (chance(20)) at.type("QS", line, std::to_string(any(5)), "quantity");
    if (chance(30)) at.type("UP", line, std::to_string(any(300000)), "quantity");
    if (chance(20)) at.type("AM", line, std::to_string(any(30000)), "quantity");
    if (chance(10)) at.type("AC", line, "4000.20", "account");
}

// What a customer orders; sometimes fewer or more of it than he first thought.
void Day::fill_customer_line(Clerk& at, size_t desk)
{
    u16 line = 1;
    while (!at.text("DS", line).empty()) ++line;
    if (line > 1 && chance(30)) line = u16(1 + any(line - 1u));
    if (chance(85))
        at.type("IN", line, chance(20) ? shop_.kit : something_sold(), "inventory");
    else
        at.type("DS", line, "Work", "quantity");
    at.type("QO", line, std::to_string(1 + any(30)), "quantity");
    if (chance(30)) at.type("UP", line, std::to_string(any(300000)), "quantity");
    if (chance(10)) at.type("AC", line, "4000.20", desk == quotes ? "inventory" : "account");
}

// What was ordered without saying which is to come from that lot, or from another one.
bool Day::name_lot(Clerk& at)
{
    for (u16 line = 1; !at.text("DS", line).empty() || !at.text("IN", line).empty(); ++line) {
        if (!at.text("IN", line).starts_with(shop_.lots[0])) continue;
        at.type("IN", line, one_of(shop_.lots), "inventory");
        return true;
    }
    return false;
}

// What was ordered goes out, perhaps not all of it.
void Day::ship_order(Clerk& at)
{
    std::vector<std::string> ordered;
    for (const Document& d : documents_)
        if (d.desk == sold) ordered.push_back(d.number);
    if (ordered.empty()) return;
    at.type("SO", 1, one_of(ordered) + "/O", "order");
    if (lines_used(at, "AM") && chance(40)) at.type("QS", 1, std::to_string(any(5)), "quantity");
}

void Day::fill_sale(Clerk& at)
{
    static const std::vector<std::string> terms = {"CASH", "LAYAWAY", "NET 10", "2 % 10 NET 30", "CARD"};
    std::vector<std::string> names;
    for (const auto& [name, id] : names_[receipts]) names.push_back(id);
    if (chance(25))
        ship_order(at);
    else
        at.type("NM", 1, one_of(names), "name");
    for (u32 n = at.link("SO", 1) ? any(2) : 1 + any(4); n; --n) fill_sold_line(at, u16(lines_used(at, "AM") + 1));
    if (chance(40)) at.type("TR", 1, one_of(terms), "terms");
    if (chance(20)) at.type("CA", 1, std::to_string(any(2000)), "quantity");
}

// Scanned once or several times, and perhaps something off it.
void Day::fill_counter_line(Clerk& at, u16 line)
{
    at.type("IN", line, chance(15) ? shop_.kit : something_sold(), "inventory");
    if (chance(40)) at.type("QS", line, (chance(10) ? "-" : "") + std::to_string(1 + any(9)), "quantity");
    if (chance(20)) at.type("DP", line, std::to_string(any(3000)), "quantity");
    if (chance(10)) at.type("UP", line, std::to_string(any(300000)), "quantity");
}

void Day::fill_counter(Clerk& at)
{
    std::vector<std::string> names;
    for (const auto& [name, id] : names_[receipts]) names.push_back(id);
    if (chance(30)) at.type("NM", 1, one_of(names), "name");
    for (u32 n = 1 + any(4); n; --n) fill_counter_line(at, u16(lines_used(at, "AM") + 1));
    if (chance(15)) at.type("DI", 1, std::to_string(any(1500)), "quantity");
    for (u16 line = 1, last = u16(any(3)); line <= last; ++line) {  // else he pays what it costs
        at.type("TE", line, std::to_string(any(30000)), "by");
        at.type("BY", line, chance(50) ? "0" : "1", "by");
    }
}

// What was bought, on an order or without one.
void Day::fill_bill_line(Clerk& at, u16 line)
{
    at.type("QO", line, std::to_string(1 + any(9)), "quantity");
    if (chance(80))
        at.type("IN", line, one_of(shop_.items), "inventory");
    else
        at.type("DS", line, "Work", "quantity");
    if (chance(40)) at.type("QR", line, std::to_string(any(6)), "quantity");
    if (chance(30)) at.type("UP", line, std::to_string(any(200000)), "quantity");
    if (chance(20)) at.type("AM", line, std::to_string(any(30000)), "quantity");
    if (chance(10)) at.type("AC", line, "6000.20", "account");
}

void Day::fill_bill(Clerk& at)
{
    static const std::vector<std::string> terms = {"CASH", "NET 10", "2 % 10 NET 30", "CARD"};
    std::vector<std::string> numbers, vendors;
    for (const Document& d : documents_)
        if (d.desk == orders) numbers.push_back(d.number);
    for (const auto& [name, id] : names_[checks]) vendors.push_back(id);
    if (!numbers.empty() && chance(60)) at.type("PO", 1, one_of(numbers), "order");
    if (!at.link("NM", 1)) at.type("NM", 1, one_of(vendors), "names");
    const u32 least = lines_used(at, "AM") ? 0 : 1;
    for (u32 n = least + any(3); n; --n) fill_bill_line(at, u16(lines_used(at, "AM") + 1));
    if (chance(20)) at.type("FA", 1, std::to_string(any(3000)), "quantity");
    if (chance(30)) at.type("TR", 1, one_of(terms), "terms");
}

void Day::change_bill(Clerk& at)
{
    const u16 lines = lines_used(at, "AM"), line = u16(1 + any(std::max<u16>(lines, 1)));
    switch (any(4)) {
        case 0:
            return fill_bill_line(at, u16(lines + 1));
        case 1:
            return at.delete_line("AM", line, "quantity");
        case 2:
            return at.type("QR", line, std::to_string(any(9)), "quantity");
        default:
            return at.type("AM", line, std::to_string(any(30000)), "quantity");
    }
}

void Day::change_sale(Clerk& at)
{
    const u16 lines = lines_used(at, "AM"), line = u16(1 + any(std::max<u16>(lines, 1)));
    switch (any(4)) {
        case 0:
            return fill_sold_line(at, u16(lines + 1));
        case 1:
            return at.delete_line("AM", line, "quantity");
        case 2:
            return at.type("QO", line, std::to_string(1 + any(9)), "quantity");
        default:
            return at.type("AM", line, std::to_string(any(30000)), "quantity");
    }
}

// ---- What was typed is what must stand in the books

static i64 quantity_that_came(const Clerk& at, u16 line)
{
    const i64 received = at.cents("QU", line);
    return received || !at.prompt("QO") ? received : -at.cents("QO", line);
}

Day::Document Day::on_screen(Clerk& at, size_t desk) const
{
    Document d{desk, at.text("NO"), at.link("NM", 1), 0, false, false, {}};
    constexpr u16 most = 40;
    if (is_order(desk) || desk == counter) return d;  // what the counter posts is taken from file
    if (desk == sales) {
        take_sale(at, d);
        return d;
    }
    if (desk == bills) {
        take_bill(at, d);
        return d;
    }
    if (is_memo(desk) || desk == tickets) {
        is_memo(desk) ? take_memo(at, desk == vendor_memos, d) : take_ticket(at, d);
        return d;
    }
    const i64 sign = desk == receipts ? -1 : 1;
    if (desk < journal)
        d.cash = at.link("CC", 1);
    else
        d.reverses = !at.text("RE").empty();
    for (u16 line = 1; line <= most && at.text("DS", line) != "Close layaway"; ++line) {
        Line l{};
        l.account = at.link(desk < journal ? "IA" : "AC", line);
        if (desk < journal) {
            l.invoice = at.link(desks[desk].invoice_column, line);
            l.owner = l.invoice ? owner_of(l.invoice) : 0;
            l.amount = sign * at.cents("AM", line);
            l.discount = -sign * at.cents("DA", line);
        } else {
            l.amount = at.cents("DR", line) - at.cents("CR", line);
        }
        if (desk != receipts) {
            l.item = at.link("IN", line);
            l.quantity = l.item ? quantity_that_came(at, line) : 0;
        }
        if (desk == jobs && l.amount) {  // from the line's account to work in process
            d.lines.push_back({0, work_in_process_, l.amount, 0});
            l.amount = -l.amount;
        }
        if (l.amount || l.discount || l.quantity) d.lines.push_back(l);
    }
    return d;
}

// Income, tax, and what is owed or paid. What the goods have cost is known when they have left. Layaways post their
// deposit only, and nothing leaves.
void Day::take_sale(Clerk& at, Document& d) const
{
    const bool put_by = at.text("TR").find("LAYAWAY") != std::string::npos;
    d.paid = at.cents("CA", 1);
    if (put_by) {
        d.post(at.link("CC", 1), at.cents("CA", 1));
        d.post(layaway_, -at.cents("CA", 1));
        return;
    }
    constexpr u16 most = 200;  // jobs are billed line by line
    for (u16 line = 1; line <= most; ++line) {
        d.post(at.link("AC", line), -at.cents("AM", line));
        if (at.text("KT", line) != "1") d.move(at.link("IN", line), -typed_quantity(at.text("QS", line)));
    }
    d.post(at.link("TC", 1), -at.cents("TA", 1));
    d.post(at.link("TN", 1), at.cents("TT", 1));
    d.post(at.link("CC", 1), at.cents("CA", 1));
}

void Day::take_bill(Clerk& at, Document& d) const
{
    constexpr u16 most = 200;  // jobs are billed line by line
    for (u16 line = 1; line <= most; ++line) {
        d.post(at.link("AC", line), at.cents("AM", line));
        d.move(at.link("IN", line), typed_quantity(at.text("QR", line)));
    }
    d.post(at.link("FC", 1), at.cents("FA", 1));
    d.post(at.link("TN", 1), -at.cents("TT", 1));
    if (at.text("TR").find("CASH") != std::string::npos) d.paid = at.cents("TT", 1);
}

static void post(Balances& all, DMA name, DMA account, i64 cents)
{
    const Record who(rcred(0, name)), record(rcred(0, account));
    const u32 type = record ? fixget<u32>(record, rec::gl::type) : 0;
    all.kept[account] += cents;
    if (who && type & rec::gl::f_receivable) all.kept[rlget(who, rec::name::customer, 1)] += cents;
    if (who && type & rec::gl::f_payable) all.kept[rlget(who, rec::name::vendor, 1)] += cents;
}

// What left has cost what the entry says; that it says so rightly is asked of the stock.
static void post_costs(Balances& all, const std::string& number)
{
    const Record invoice(rcred(0, invoice_numbered(number))), entry(rcred(0, rlget(invoice, rec::item_si::journal, 1)));
    if (fixget<u16>(invoice, rec::item_si::status) & rec::item_si::f_layaway) return;
    for (const int field : {rec::item_si::cost_line, rec::item_si::stock_line})
        for (u16 line = 1; line <= fdlin(invoice, field); ++line)
            if (const i16 at = sbtos(fdget(invoice, field, line)); at > 0)
                post(all, 0, rlget(entry, rec::tj::account, u16(at)), s8btd(fdget(entry, rec::tj::amount, u16(at))));
}

// So does what goods have cost beside that: visit(account, cents).
static void each_cost_of_sales(const std::vector<trade::Goods>& filed, const std::function<void(DMA, i64)>& visit)
{
    const Record company(rcone(0, rec::one::company));
    for (const trade::Goods& goods : filed)
        for (const Moved& one : goods.moved) {
            const Record item(!one.stock_line && one.cents ? rcred(0, goods.item) : nullptr), own(rcred(0, one.item));
            if (!item) continue;
            const bool is_work = one.item != goods.item && rlget(own, rec::inv::accounts, 1);
            visit(trade::account_of_item(own, is_work ? trade::stock_account : trade::cost_account, company, goods).gl,
                  one.cents);
            visit(trade::account_of_item(item, trade::stock_account, company, goods).gl, -one.cents);
        }
}

// Items may have been made of something else, or not been counted, when their document was filed: it says what moved.
static std::vector<trade::Goods> goods_filed(size_t desk, const std::string& number)
{
    using trade::goods_on, trade::received_slots;
    trade::GoodsSlots returned = received_slots;
    returned.typed = -1;
    const u16 company = get_thread_dbcur();
    if (desk == checks)
        return goods_on(Record(rcred(0, find_text(company, gbl->cdix1[company], number.c_str()))),
                        trade::checks::bought_slots);
    if (is_invoice(desk)) {
        const Record invoice(rcred(0, invoice_numbered(number, desk)));
        return goods_on(invoice, desk == bills ? received_slots : desk == vendor_memos ? returned : trade::sold_slots);
    }
    if (desk != journal && desk != stock && desk != jobs) return {};
    return goods_on(Record(rcred(0, find_text(company, gbl->gjix1[company], number.c_str()))), trade::entered_slots);
}

static void move_stock(Balances& all, std::vector<trade::Goods>& filed, DMA item, i64 quantity)
{
    const auto line = std::find_if(filed.begin(), filed.end(), [&](const trade::Goods& g) {
        return g.item == item && g.quantity == quantity && !g.moved.empty();
    });
    if (line == filed.end()) {  // nothing moved: the stock will tell
        all.stock[item] += quantity;
        return;
    }
    for (const Moved& one : line->moved)
        if (one.stock_line) all.stock[one.item] += one.quantity;
    filed.erase(line);
}

static bool is_put_by(DMA invoice)
{
    const Record record(rcred(0, invoice));
    return record && fixget<u16>(record, rec::item_si::status) & rec::item_si::f_layaway;
}

// With the last of its money a layaway is sold: income, and a customer who owes nothing more.
void Day::post_sold(Balances& all) const
{
    for (const auto& [invoice, goods] : put_by_) {
        if (is_put_by(invoice)) continue;
        post(all, goods.name, goods.income, -goods.total);
        post(all, goods.name, goods.receivable, goods.total - goods.deposit);
        post(all, goods.name, layaway_, goods.deposit);
    }
}

Balances Day::wanted() const
{
    Balances all = opening_;
    post_sold(all);
    const Record company(rcone(0, rec::one::company));
    for (const Document& d : documents_) {
        if (is_invoice(d.desk)) all.paid[invoice_numbered(d.number, d.desk)] += d.paid;
        if (d.is_void) continue;
        if (d.desk == sales || d.desk == counter || d.desk == customer_memos) post_costs(all, d.number);
        std::vector<trade::Goods> filed = goods_filed(d.desk, d.number);
        each_cost_of_sales(filed, [&all](DMA account, i64 cents) { post(all, 0, account, cents); });
        for (const Line& line : d.lines)
            if (line.item && line.quantity) move_stock(all, filed, line.item, line.quantity);
        if (d.reverses) continue;
        const int discounts = d.desk == checks ? rec::company::l_purchase_discount : rec::company::l_sales_discount;
        for (const Line& line : d.lines) {
            const auto goods = put_by_.find(line.invoice);
            const bool sold = line.account == layaway_ && goods != put_by_.end() && !is_put_by(line.invoice);
            post(all, line.owner ? line.owner : d.name, sold ? goods->second.receivable : line.account, line.amount);
            if (!d.cash) continue;
            post(all, d.name, rlget(company, rec::company::accounts, u16(discounts)), line.discount);
            post(all, d.name, d.cash, -line.amount - line.discount);
            const Record invoice(rcred(0, line.invoice));
            if (invoice && settles(invoice, line.account))
                all.paid[line.invoice] += invoice->MMD_RCD->RCD_fl == rec::item_pi::file ? line.amount : -line.amount;
        }
    }
    each(rec::gj::file, [&](DMA, MMD* journal) {  // nobody has typed it
        const Record entry(trade::says_later_cost(journal) ? rcred(0, rlget(journal, 1, 1)) : nullptr);
        for (u16 line = 1; entry && line <= fdlin(entry, rec::tj::amount); ++line)
            post(all, 0, rlget(entry, rec::tj::account, line), s8btd(fdget(entry, rec::tj::amount, line)));
    });
    all.kept.erase(0);
    all.stock.erase(0);
    std::erase_if(all.kept, [](const auto& balance) { return !balance.second; });
    std::erase_if(all.paid, [](const auto& invoice) { return !invoice.second; });
    std::erase_if(all.stock, [](const auto& item) { return !item.second; });
    return all;
}

std::string Day::list(const Document& d)
{
    std::string text;
    for (const Line& line : d.lines)
        text += "  " + std::to_string(line.invoice) + " " + std::to_string(line.account) + " " +
                std::to_string(line.amount) + " discount " + std::to_string(line.discount) + " item " +
                std::to_string(line.item) + " " + std::to_string(line.quantity) + "\n";
    return text;
}

std::string Day::fault() const
{
    krt_end_read();
    const Balances found = read_balances(), right = wanted();
    return moved_by_words_ + unlike("what was typed: balance", found.kept, right.kept) +
           unlike("what was typed: paid amount", found.paid, right.paid) +
           unlike("what was typed: stock", found.stock, right.stock);
}

// ---- Filing and what follows

static bool is_filed(size_t desk, const std::string& number, DMA name)
{
    const u16 company = get_thread_dbcur();
    if (desk == tickets) return name && ixexac(company, gbl->ttix1[company], &name);
    if (is_memo(desk)) return invoice_numbered(number, desk) != 0;
    MMD* const index = desk == checks                      ? gbl->cdix1[company]
                       : desk == receipts                  ? gbl->crix1[company]
                       : desk == orders                    ? gbl->poix1[company]
                       : is_invoice(desk) && desk != bills ? gbl->siix1[company]
                       : for_customers(desk)               ? gbl->soix1[company]
                       : desk == bills                     ? gbl->piix1[company]
                                                           : gbl->gjix1[company];
    return find_text(company, index, number.c_str()) != 0;
}

void Day::file_new(size_t desk)
{
    Clerk& at = *clerks_[desk];
    at.press("clear");
    if (desk == sales) {
        fill_sale(at);
    } else if (desk == counter) {
        fill_counter(at);
    } else if (desk == bills) {
        fill_bill(at);
    } else if (is_memo(desk)) {
        fill_memo(at, desk == vendor_memos);
    } else if (desk == tickets) {
        fill_ticket(at);
    } else if (for_customers(desk)) {
        std::vector<std::string> customers;
        for (const auto& [name, id] : names_[receipts]) customers.push_back(id);
        at.type("NM", 1, one_of(customers), "name");
        for (u32 n = 1 + any(4); n; --n) fill_customer_line(at, desk);
    } else if (desk == orders) {
        std::vector<std::string> vendors;
        for (const auto& [name, id] : names_[checks]) vendors.push_back(id);
        at.type("NM", 1, one_of(vendors), "name");
        for (u16 line = 1, last = u16(1 + any(4)); line <= last; ++line) fill_order_line(at, line);
    } else if (desk >= journal) {
        fill_entry(at, desk);
    } else {
        fill_payment(at, desk);
    }
    take_new(at, desk);
}

// What stands for a category is not what goes, and the counter posts more than it shows.
Day::Document Day::as_it_went(const Document& d) const
{
    const bool names_any = std::ranges::any_of(d.lines, [](const Line& line) {
        const Record item(rcred(0, line.item));
        return item && trade::leads_category(item);
    });
    if (d.desk == customer_memos && names_any) {
        Document came = d;
        for (Line& line : came.lines) line.item = 0, line.quantity = 0;
        for (const trade::Goods& goods : goods_filed(d.desk, d.number))
            if (!goods.moved.empty()) came.move(goods.item, goods.quantity);
        return came;
    }
    if (d.desk != counter && (d.desk != sales || !names_any)) return d;
    Document went = filed_as(d.desk, Record(rcred(0, invoice_numbered(d.number))));
    if (names_any) went.paid = d.paid;  // beside what receipts have brought
    return went;
}

void Day::take_new(Clerk& at, size_t desk)
{
    Document d = on_screen(at, desk);
    last_ = std::string("file ") + desks[desk].screen + " " + d.number;
    answers.told += "on the screen\n" + list(d);
    const bool was_taken = is_filed(desk, d.number, d.name);  // invoices reach the numbers of memos
    at.press("file");
    static const std::string raised = "Assigning ";
    if (const size_t at_word = answers.told.rfind(raised); at_word != std::string::npos) {
        const size_t number = at_word + raised.size();
        d.number = answers.told.substr(number, answers.told.find(' ', number) - number);
    } else if (was_taken) {
        return;
    }
    if (!is_filed(desk, d.number, d.name)) return;
    documents_.push_back(as_it_went(d));
}

void Day::copy(size_t which)
{
    if (documents_[which].desk == tickets) return;  // nobody has two
    Clerk& at = *clerks_[documents_[which].desk];
    at.show(documents_[which].number);
    at.press("savefile", KEY_FILE_COPY);
    if (at.text("NO") == documents_[which].number) return;  // wanted no copy
    take_new(at, documents_[which].desk);
}

// As it stands on file: that it follows from the order is asked of the order and the stock.
Day::Document Day::filed_as(size_t desk, MMD* record)
{
    const bool is_sale = desk == sales || desk == counter;
    const Record entry(rcred(0, rlget(record, 1, 1)));
    Document d{desk,
               line_of(record, is_sale ? int(rec::item_si::number) : int(rec::item_pi::number)),
               rlget(entry, rec::tj::name, 1),
               0,
               false,
               false,
               {}};
    std::set<i16> of_goods;
    if (is_sale)
        for (const int field : {rec::item_si::cost_line, rec::item_si::stock_line})
            for (u16 line = 1; line <= fdlin(record, field); ++line) of_goods.insert(sbtos(fdget(record, field, line)));
    for (u16 line = 1; line <= fdlin(entry, rec::tj::amount); ++line)
        if (!of_goods.contains(i16(line)))
            d.lines.push_back({0, rlget(entry, rec::tj::account, line), s8btd(fdget(entry, rec::tj::amount, line)), 0});
    each_cost_of_sales(trade::goods_on(record, is_sale ? trade::sold_slots : trade::received_slots),
                       [&d](DMA account, i64 cents) {
                           d.lines.push_back({0, account, -cents, 0});
                       });
    const u16 items = is_sale ? rec::item_si::item : rec::item_pi::item;
    for (u16 line = 1; line <= rllin(record, items); ++line) {
        const bool is_kit = is_sale && line_of(record, rec::item_si::line_code, line) == "1";
        const int field = is_sale ? int(rec::item_si::shipped) : int(rec::item_pi::received);
        const i64 quantity = typed_quantity(line_of(record, field, line));
        if (!is_kit) d.move(rlget(record, items, line), is_sale ? -quantity : quantity);
    }
    const i16 cash = desk == counter ? sbtos(fdget(record, rec::item_si::cash_line, 1)) : i16(0);
    d.paid = desk != counter ? fixget<i64>(record, rec::item_si::paid)
             : cash > 0      ? s8btd(fdget(entry, rec::tj::amount, u16(cash)))
                             : 0;
    return d;
}

std::set<DMA> Day::on_file(int file) const
{
    std::set<DMA> all;
    for (DMA at = mlfirst(0, u16(file)); at; at = mlget(0, at)) all.insert(at);
    return all;
}

void Day::bill_job()
{
    Clerk& at = *job_clerk_;
    const std::set<DMA> before = on_file(rec::item_so::file);
    last_ = "bill a job";
    at.press("clear");
    at.type("NU", 1, chance(50) ? "J100" : "J101", "number");
    at.press("LoadBillPage");
    if (chance(50)) at.click("SA", 1, "ToggleBill");
    for (u32 n = any(5); n; --n) at.click("BBL", u16(1 + any(8)), "ToggleBill");
    at.press("MakeSO");
    at.press("clear");
    krt_end_read();
    for (const DMA made : on_file(rec::item_so::file))
        if (!before.contains(made))
            documents_.push_back({sold, line_of(Record(rcred(0, made)), rec::item_so::number), 0, 0, false, false, {}});
}

// Less has come or goes than was ordered, or at another price.
void Day::change_picked(Clerk& at, bool is_sale)
{
    const auto rows_of = [&at](const char* label) {
        u16 rows = 0;
        while (!at.text(label, u16(rows + 1)).empty()) ++rows;
        return rows;
    };
    const u16 orders = rows_of("LD");
    for (u32 times = orders ? any(6) : 0; times; --times) {
        at.click("LD", u16(1 + any(orders)), "leave_hilited");
        const u16 lines = rows_of("QO");
        if (!lines) continue;
        const u16 line = u16(1 + any(lines));
        const bool is_price = chance(20);
        const char* const column = is_price ? (is_sale ? "UP" : "UC") : chance(20) ? "LA" : "QO";
        at.type(column, line, std::to_string(any(is_price ? 90000 : 12)), "amount");
    }
}

void Day::pick(size_t desk)
{
    const bool is_sale = desk == sales;
    const u16 file = is_sale ? rec::item_si::file : rec::item_pi::file;
    const std::set<DMA> before = on_file(file);
    Clerk& at = is_sale ? *sales_picker_ : *purchase_picker_;
    last_ = std::string("invoice all ") + (is_sale ? "sales" : "purchase") + " orders";
    for (const char* const key : {"clear", "select"}) at.press(key);
    change_picked(at, is_sale);
    for (const char* const key : {"file", "clear"}) at.press(key);
    krt_end_read();
    for (const DMA made : on_file(file))
        if (!before.contains(made)) documents_.push_back(filed_as(desk, Record(rcred(0, made))));
}

// What was paid for an invoice that is gone stays with whose that was, as long as nobody touches the line.
void Day::keep_owners(const Document& before, Document& now)
{
    std::vector<Line> left;
    std::copy_if(before.lines.begin(), before.lines.end(), std::back_inserter(left),
                 [](const Line& line) { return line.owner && !Record(rcred(0, line.invoice)); });
    for (Line& line : now.lines) {
        const auto same = [&line](const Line& old) { return old.account == line.account && old.amount == line.amount; };
        const auto old = line.invoice ? left.end() : std::find_if(left.begin(), left.end(), same);
        if (old == left.end()) continue;
        line.owner = old->owner;
        left.erase(old);
    }
}

void Day::change(size_t which)
{
    Document& d = documents_[which];
    Clerk& at = *clerks_[d.desk];
    at.show(d.number);
    if (d.desk == sales) {
        change_sale(at);
    } else if (d.desk == counter) {
        const u16 lines = lines_used(at, "AM");
        if (lines && chance(30))
            at.delete_line("AM", u16(1 + any(lines)), "quantity");
        else
            fill_counter_line(at, u16(lines + (lines && chance(50) ? 0 : 1)));
    } else if (d.desk == bills) {
        change_bill(at);
    } else if (is_memo(d.desk)) {
        change_memo(at, d.desk == vendor_memos);
    } else if (d.desk == tickets) {
        fill_ticket_line(at);
    } else if (is_order(d.desk) && chance(30) && name_lot(at)) {
        // that is all
    } else if (for_customers(d.desk)) {
        fill_customer_line(at, d.desk);
    } else if (d.desk == orders) {
        u16 line = 1;
        while (!at.text("QO", line).empty()) ++line;
        if (line > 1 && chance(50))
            at.type("QO", u16(1 + any(line - 1u)), std::to_string(1 + any(30)), "quantity");
        else
            fill_order_line(at, line);
    } else if (d.desk >= stock) {
        fill_item(at, d.desk, 1);
    } else if (d.desk == journal) {
        const i64 cents = 1 + any(30000);
        at.type("DR", 1, std::to_string(cents), "amount");
        at.type("CR", 2, std::to_string(cents), "amount");
        for (u16 line = 3; line < 12; ++line)
            if (at.cents("DR", line) || at.cents("CR", line))
                at.type(at.cents("DR", line) ? "DR" : "CR", line, "0", "amount");
    } else {
        for (u32 n = 1 + any(3); n; --n) change_payment(at, d.desk);
    }
    if (chance(15)) {  // also outside the period, which is asked about
        const auto day = u16(gbl->G_sys_date - any(1200));
        at.type("DT", 1, reinterpret_cast<const char*>(stodt2000(day)), "date");
    }
    Document now = on_screen(at, d.desk);
    keep_owners(d, now);
    last_ = std::string("change ") + desks[d.desk].screen + " " + d.number;
    answers.told += "on the screen\n" + list(now);
    at.press("file");
    const bool closed_a_layaway = answers.told.find("can't be changed") != std::string::npos;
    if (at.block().address || d.is_void || closed_a_layaway) return;  // refused
    d = as_it_went(now);
}

// Filed again with other words, or with the same, a document leaves everything as it is.
void Day::reword(size_t which)
{
    const Document& d = documents_[which];
    if (d.is_void || d.desk == tickets) return;  // the labour of a ticket is posted anew
    Clerk& at = *clerks_[d.desk];
    at.show(d.number);
    if ((is_invoice(d.desk) || for_customers(d.desk)) && at.text("DS").empty()) return;  // words would begin a line
    if (d.desk == bills && at.text("AC").empty()) return;                                // other words get an account
    const DMA address = at.block().address;
    const std::string before = all_about(address);
    const bool names_goods = is_order(d.desk) && at.text("IN").empty();  // what came of them stands by their words
    const std::string words = chance(50) || names_goods ? at.text("DS") : "Words " + std::to_string(any(1000));
    at.type("DS", 1, words,
            is_memo(d.desk)     ? nullptr
            : d.desk >= orders  ? "quantity"
            : d.desk >= journal ? "amount"
                                : nullptr);
    last_ = std::string("reword ") + desks[d.desk].screen + " " + d.number;
    at.press("file");
    if (const std::string after = all_about(address); after != before)
        moved_by_words_ += last_ + " changed something else:\n  " + before + "\n  " + after + "\n";
}

void Day::end(size_t which)
{
    Document& d = documents_[which];
    if (d.desk == tickets && !deletes_) return;
    Clerk& at = *clerks_[d.desk];
    at.show(d.number);
    answers.ending = deletes_ && chance(30) ? 'D' : is_order(d.desk) ? 'Q' : d.is_void ? 'U' : 'V';
    last_ = std::string(1, answers.ending) + " " + desks[d.desk].screen + " " + d.number;
    if (chance(20) && d.desk < journal) change_payment(at, d.desk);  // typed, and never filed
    at.press("delet");
    if (at.block().address) return;
    if (answers.ending == 'D' || d.desk == tickets)  // which are never void
        documents_.erase(documents_.begin() + std::ptrdiff_t(which));
    else
        d.is_void = answers.ending == 'V';
}

// Another part in place of one, or more of it.
void Day::change_recipe(MMD* kit, const std::vector<DMA>& items)
{
    using namespace rec::inv;
    const u16 line = u16(1 + any(rllin(kit, part)));
    fdput(kit, part_quantity, line, std::to_string(any(50000)).c_str());
    const DMA other = one_of(items);
    const Record item(rcred(0, other));
    if (!rllin(item, part) && rlget(item, accounts, 1) == rlget(kit, accounts, 1)) rlput(kit, part, line, other);
}

// The owner thinks better of what an item costs, of its tax, and of how it leaves the stock.
void Day::change_item()
{
    const u16 company = get_thread_dbcur();
    if (Record defaults(chance(30) ? rconel(company, rec::one::company) : nullptr); defaults) {
        fdput(defaults, rec::company::values, rec::company::l_costing, std::to_string(1 + any(5)).c_str());
        rcwrtd(company, defaults.release());
    }
    std::vector<DMA> items;
    each(rec::inv::file, [&](DMA at, MMD*) { items.push_back(at); });
    Record item(rcredlf(company, one_of(items), rec::inv::file));
    if (!item) return;
    using namespace rec::inv;
    static const std::vector<int> ways = {f_average, f_last_first, f_markup, f_not_taxable, f_no_stock};
    const int way = one_of(ways);
    const bool has_places = !std::count(shop_.items.begin(), shop_.items.end(), line_of(item, number));
    if (way != f_no_stock || !has_places) fixput<u16>(item, flags, u16(fixget<u16>(item, flags) ^ way));
    if (rllin(item, part)) change_recipe(item, items);
    fixput<i64>(item, cost, any(200000));
    if (chance(30)) fixput<i32>(item, unit_factor, i32(any(5) * 20000));
    fdput(item, price, 1, std::to_string(any(300000)).c_str());
    fdput(item, markup, 1, ("*" + std::to_string(80 + any(80))).c_str());
    rcwrtd(company, item.release());
    krt_commit();
}

size_t Day::any_desk()
{
    if (trade_ == Trade::layaways) return receipts;
    size_t desk = any(u32(std::size(desks)));
    while (trade_ == Trade::flowers && (desk == jobs || desk == tickets)) desk = any(u32(std::size(desks)));
    return desk;
}

void Day::step()
{
    // Others wait for what was refused: nobody keeps it.
    for (const auto& clerk : clerks_)
        if (clerk->block().locked) clerk->press("clear");
    answers.told.clear();
    answers.says_yes = [this] { return !chance(5); };
    if (chance(10)) change_item();
    const u32 what = any(100);
    if (documents_.empty() || what < 35)
        file_new(any_desk());
    else if (what < 65)
        change(any(u32(documents_.size())));
    else if (what < 70)
        copy(any(u32(documents_.size())));
    else if (what < 76)
        reword(any(u32(documents_.size())));
    else if (what < 78 && trade_ == Trade::everything)
        bill_job();
    else if (what < 81 && trade_ != Trade::layaways && deletes_)
        pick(chance(50) ? sales : bills);
    else
        end(any(u32(documents_.size())));
}
