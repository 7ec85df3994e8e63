// Memos and time tickets, by chance like all else.
#include "accounting.h"
#include "day.h"
#include "rec/doc.h"
#include "rec/name.h"
#include "rec/tj.h"

// Types random memos and time tickets on a clerk's screen, and works out from such a screen what
// they should post. The fill methods start a document and change_memo() alters one; the line
// methods under them type behind the last used line, which is found here, or on one of the first.
// The take methods only read the screen and give a Document its amounts by account and, for memos,
// the quantities by item. Lines run from 1 to 59.
static u16 free_line(const Clerk& at, std::initializer_list<const char*> columns)
{
    u16 line = 1;
    for (u16 n = 1; n < 60; ++n)
        for (const char* column : columns)
            if (!at.text(column, n).empty()) line = u16(n + 1);
    return line;
}

static std::string id_of(DMA name) { return line_of(Record(rcred(0, name)), rec::name::id); }

// ---- Memos

void Day::fill_memo_line(Clerk& at, bool vendors)
{
    // A line taken by chance may type over what stands there or leave a gap.
    const u16 line = chance(25) ? u16(1 + any(3)) : free_line(at, {"QA", "IN", "DS", "AM"});
    if (chance(80)) at.type("QA", line, std::to_string(1 + any(9)) + (chance(20) ? ".5" : ""), "quantity");
    if (chance(70))
        at.type("IN", line,
                !vendors && chance(15) ? shop_.kit
                : vendors              ? one_of(shop_.items)
                                       : something_sold(),
                "inventory");
    else
        at.type("DS", line, "Late", nullptr);
    if (chance(30)) at.type(vendors ? "UC" : "UP", line, std::to_string(any(300000)), "quantity");
    if (chance(50)) at.type("AM", line, std::to_string(any(30000)), "quantity");
    if (chance(10)) at.type("AC", line, vendors ? "6000.20" : std::string("4000.20") + shop_.job, "account");
}

void Day::fill_memo(Clerk& at, bool vendors)
{
    const size_t ledger = vendors ? 0 : 1;
    std::vector<std::string> names, invoices;
    for (const auto& [name, id] : names_[ledger]) names.push_back(id);
    at.type("DC", 1, chance(50) ? "CREDIT" : "DEBIT", "c_d_flag");
    at.type("NM", 1, one_of(names), "names");
    // NM must be typed before this loop, because its link picks the invoices whose entry has the
    // same name.
    for (const auto& [invoice, number] : invoices_[ledger]) {
        const Record record(rcred(0, invoice)), entry(rcred(0, rlget(record, 1, 1)));
        if (rlget(entry, rec::tj::name, 1) == at.link("NM", 1)) invoices.push_back(number);
    }
    if (!invoices.empty() && chance(50)) at.type("TO", 1, one_of(invoices), "credit_invoice");
    for (u32 n = 1 + any(3); n; --n) fill_memo_line(at, vendors);
    if (!vendors && chance(20)) at.type("CA", 1, std::to_string(any(2000)), "quantity");
}

void Day::change_memo(Clerk& at, bool vendors)
{
    // line may be the free one, where nothing can be deleted or altered. Then, or when neither
    // chance comes, fill_memo_line() chooses a line of its own.
    const u16 lines = free_line(at, {"QA", "IN", "DS", "AM"}), line = u16(1 + any(lines));
    if (line < lines && chance(30)) return at.delete_line("AM", line, "quantity");
    if (line < lines && chance(50)) return at.type("AM", line, std::to_string(any(30000)), "quantity");
    fill_memo_line(at, vendors);
}

// On the screen all of it is positive. A customer's credit and a vendor's debit lower what is owed.
void Day::take_memo(const Clerk& at, bool vendors, Document& d) const
{
    // A customer's CREDIT has sign -1: a line of 500 posts 500 to AC, and a total of 500 posts
    // -500 to TN. A vendor's CREDIT has sign 1 and posts the reverse. For a customer all of it
    // sums to zero when TT is the lines plus TA less CA.
    const i64 owed = at.text("DC")[0] == 'D' ? 1 : -1, sign = vendors ? -owed : owed;
    for (u16 line = 1; line < 60; ++line) {
        d.post(at.link("AC", line), -sign * at.cents("AM", line));
        // A customer's line with 1 in KT posts its amount but moves no quantity.
        if (vendors || at.text("KT", line) != "1")
            d.move(at.link("IN", line), -sign * typed_quantity(at.text("QA", line)));
    }
    d.post(at.link("TN", 1), sign * at.cents("TT", 1));
    if (vendors) return;
    d.post(at.link("TC", 1), -sign * at.cents("TA", 1));
    d.post(at.link("CC", 1), sign * at.cents("CA", 1));
    d.paid = owed * at.cents("CA", 1);
}

// ---- Time tickets

void Day::fill_ticket_line(Clerk& at)
{
    static const std::vector<std::string> accounts = {"6100+J100", "6100+J101", "6000.20+J100", "6100"};
    const u16 line = chance(30) ? u16(1 + any(3)) : free_line(at, {"UN", "RT"});
    if (chance(40)) at.type("DT", line, "12" + std::to_string(10 + any(18)) + "26", "date");
    if (chance(20)) at.type("CA", line, chance(50) ? "NIGHT" : "HOUR", "category");
    at.type("UN", line, std::to_string(25 * (1 + any(60))), "time");
    if (chance(20)) at.type("RT", line, std::to_string(any(9000)), "rate");
    if (chance(10)) at.type("CD", line, std::to_string(any(4)), "cd");
    // Where nothing may be deleted, the labour document stays, too.
    if (chance(60) || !deletes_) at.type("GL", line, deletes_ ? one_of(accounts) : "6100+J100", "account");
}

// Each employee has one ticket: those of others go on.
void Day::fill_ticket(Clerk& at)
{
    std::vector<std::string> employees;
    for (DMA name = mlfirst(0, rec::name::file); name; name = mlget(0, name)) {
        const u16 flags = fixget<u16>(Record(rcred(0, name)), rec::name::flags);
        const bool works = flags & rec::name::f_employee && !(flags & rec::name::f_inactive_employee);
        const std::string id = works ? id_of(name) : "";
        const bool has_ticket = ixexac(get_thread_dbcur(), gbl->ttix1[get_thread_dbcur()], &name);
        if (works && !has_ticket) employees.push_back(id);
    }
    // When each active employee has a ticket already, nothing is typed at all.
    if (employees.empty()) return;
    at.type("NM", 1, one_of(employees), "names");
    for (u32 n = 1 + any(4); n; --n) fill_ticket_line(at);
}

// What jobs are charged leaves the wages and the overhead.
void Day::take_ticket(const Clerk& at, Document& d) const
{
    const DMA overhead = account_numbered("6000");
    for (u16 line = 1; line < 60; ++line) {
        const i64 cost = at.cents("JCS", line);
        if (!at.link("GL", line, 5) || !cost) continue;
        const bool is_amount = at.text("CD", line).find('0') != std::string::npos;
        // A rate of 2000 and 150 units make 300000, and 3000 once divided. With a 0 in CD, RT is
        // the wage itself, and the factor 100 only offsets the division.
        i64 wage = at.cents("RT", line) * (is_amount ? 100 : at.cents("UN", line));
        s8dvr(&wage, 100);
        // The three lines sum to zero: a cost of 3600 and a wage of 3000 give 3600, -3000 and
        // -600.
        d.lines.push_back({0, work_in_process_, cost, 0});
        d.lines.push_back({0, at.link("GL", line), -wage, 0});
        d.lines.push_back({0, overhead, wage - cost, 0});
    }
}
