// Which sales orders bill the lines of tickets, entries and purchase invoices, and how much of them.
#include "billed.h"
#include <cstdlib>
#include <set>
#include "goods.h"
#include "layouts.h"
#include "owed_parts.h"
#include "../document/links.h"
#include "orders.h"
#include "rec/job.h"
#include "rec/item_so.h"

namespace trade
{

bool must_be_posted(MMD* document, u16 line, i64 amount, const GL& account)
{
    const DocumentSlots& at = document_slots(get_thread_dbcur(), document->MMD_RCD->RCD_fl);
    // A slot of 0 means that this kind of document has no such field.
    const auto says = [&](int field) { return field && !is_blank(fdget(document, field, line)); };
    // An amount is reason enough. Without one, a line still counts if it has an account and names
    // a quantity, a price or an item, such as 5 units whose price is yet to come.
    return amount ||
           (account.gl && (says(at.quantity) || says(at.price) || (at.item && rlget(document, at.item, line))));
}

// ---- On the document

// Lines of the document from the first one on, and the columns that show them.
static void show_billed(MMD* document, const BilledSlots& slots, u16 first, u16 last, u16 date, u16 reference)
{
    for (u16 from = first; from <= last; ++from) {
        const DMA order = rlget(document, slots.order, from);
        if (!order) continue;
        const u16 line = u16(from - first + 1);
        set_link(date, line, fdget(document, slots.date, from), order);
        if (on_screen(reference)) set_line(reference, line, fdget(document, slots.reference, from));
    }
}

static void store_billed(MMD* document, const BilledSlots& slots, u16 first, u16 date, u16 reference)
{
    // The way back from show_billed: row 1 goes to line first. It only adds, so the caller has to
    // empty the fields before.
    for (u16 line = 1; line <= rllin(nullptr, date); ++line) {
        const DMA order = rlget(nullptr, date, line);
        if (!order) continue;
        const u16 to = u16(first + line - 1);
        rlput(document, slots.order, to, order);
        fdput(document, slots.date, to, text_of(date, line));
        if (on_screen(reference)) fdput(document, slots.reference, to, text_of(reference, line));
    }
}

void show_billed(MMD* document, const BilledSlots& slots, const BilledColumns& columns)
{
    if (!on_screen(columns.date)) return;
    const u16 lines = rllin(document, slots.order);
    const bool has_freight = on_screen(columns.freight_date);
    // If there is freight, the goods end one line before line_of_freight; otherwise all lines are
    // goods.
    const u16 last = slots.freight || has_freight ? std::min<u16>(lines, line_of_freight - 1) : lines;
    show_billed(document, slots, 1, last, columns.date, columns.reference);
    if (has_freight)
        show_billed(document, slots, line_of_freight, lines, columns.freight_date, columns.freight_reference);
}

void store_billed(MMD* document, const BilledSlots& slots, const BilledColumns& columns)
{
    if (!on_screen(columns.date)) return;
    // The fields are emptied as a whole below, which would take the freight line along. It is
    // therefore copied first, the texts as strings of their own, and put back last. If there was
    // none, what the freight columns stored stays.
    const DMA of_freight = slots.freight ? rlget(document, slots.order, line_of_freight) : 0;
    const std::string date = text_in(document, slots.date, line_of_freight),
                      reference = text_in(document, slots.reference, line_of_freight);
    empty_relation(document, slots.order);
    for (const int field : {slots.date, slots.reference}) fdput(document, field, 0, "");
    store_billed(document, slots, 1, columns.date, columns.reference);
    if (on_screen(columns.freight_date))
        store_billed(document, slots, line_of_freight, columns.freight_date, columns.freight_reference);
    if (!of_freight) return;
    rlput(document, slots.order, line_of_freight, of_freight);
    fdput(document, slots.date, line_of_freight, date.c_str());
    fdput(document, slots.reference, line_of_freight, reference.c_str());
}

// ---- On sales orders

void put_billed(MMD* order, u16 line, DMA source, const std::string& reference, const BilledPart& part)
{
    // The order keeps the source as a link and the rest as one text, such as "T12 500 1000 1250"
    // for reference, quantity, cost and amount. SalesBills::read splits it at the first blank, so
    // a reference must not contain one, and the order of the numbers has to be the same there.
    rlput(order, rec::item_so::billed_source, line, source);
    std::string text = reference;
    for (const i64 number : {i64(part.quantity), part.cost, part.amount}) text += ' ' + std::to_string(number);
    fdput(order, rec::item_so::billed_part, line, text.c_str());
}

void show_bills(MMD* order, u16 column)
{
    if (!on_screen(column)) return;
    for (u16 line = 1; line <= rllin(order, rec::item_so::billed_source); ++line)
        if (const DMA source = rlget(order, rec::item_so::billed_source, line))
            set_link(column, line, fdget(order, rec::item_so::billed_part, line), source);
}

// A line that was doubled bills once, and one that says nothing any more bills nothing.
void store_bills(MMD* order, u16 column)
{
    if (!on_screen(column)) return;
    // Both fields are rebuilt from the screen, or bills of removed lines would stay behind.
    empty_relation(order, rec::item_so::billed_source);
    fdput(order, rec::item_so::billed_part, 0, "");
    std::set<std::pair<DMA, std::string>> billed;
    for (u16 line = 1; line <= rllin(nullptr, column); ++line) {
        const DMA source = rlget(nullptr, column, line);
        const std::string part = text_in(nullptr, column, line);
        // Looks at the order's record and not at the screen, so the description and price have to
        // be stored before this is called.
        const bool says_nothing = is_blank(fdget(order, rec::item_so::description, line)) &&
                                  is_blank(fdget(order, rec::item_so::unit_price, line));
        // emplace fails for a source and text that an earlier line has already brought, so the
        // first of the doubled lines keeps the bill.
        if (!source || says_nothing || !billed.emplace(source, part).second) continue;
        rlput(order, rec::item_so::billed_source, line, source);
        fdput(order, rec::item_so::billed_part, line, part.c_str());
    }
}

// Answers whether the order counts: it exists, isn't void and, if a job was given, bills that job.
// Its bills are added to bills_ on the way.
bool SalesBills::read(DMA address)
{
    if (!address) return false;
    // Remembers the answer for each address. A second pass over the same order would add its
    // quantities and amounts twice.
    const auto [known, is_new] = orders_.try_emplace(address, false);
    if (!is_new) return known->second;
    const Record order(rcredf(dbcur_, address, gbl->sofile[dbcur_]));
    const bool stands = order && !(fixget<u16>(order, rec::item_so::status) & rec::item_so::f_void);
    known->second = stands && (!job_ || rlget(order, rec::item_so::billing_job, 1) == job_);
    if (!known->second) return false;
    const std::string texts(ctext(fdget(order, rec::item_so::billed_part, 0)).whole());
    size_t at = 0;
    for (u16 line = 1; at < texts.size(); ++line) {
        // Entries are parted by \xFF, and the position in the text gives the line, so empty ones
        // must be counted as well. After the last one, find gives npos and the rest is taken.
        const std::string text = texts.substr(at, texts.find('\xFF', at) - at);
        at += text.size() + 1;
        // A text without a blank has no numbers behind its reference and is passed over.
        const size_t end = text.find(' ');
        const DMA source = end == text.npos ? 0 : rlget(order, rec::item_so::billed_source, line);
        if (!source) continue;
        // Several lines, also of different orders, can bill parts of the same thing; they add up
        // under one key. For "T12 500 1000 1250" the quantity grows by 500, the cost by 1000 and
        // the amount by 1250, as strtoll moves rest along behind each number.
        Bill& bill = bills_[{source, text.substr(0, end)}];
        char* rest = const_cast<char*>(text.c_str()) + end;
        bill.quantity += Quantity(std::strtoll(rest, &rest, 10));
        for (i64 BilledPart::*cents : {&BilledPart::cost, &BilledPart::amount})
            bill.*cents += std::strtoll(rest, &rest, 10);
        // The first order read that bills this stays the one that order_of names.
        if (!bill.order) bill.order = address;
    }
    return true;
}

void SalesBills::read_all(MMD* job)
{
    for (u16 n = 1; n <= rllin(job, rec::job::sales_orders); ++n) read(rlget(job, rec::job::sales_orders, n));
}

// Without a reference it was billed whole.
DMA SalesBills::order_of(DMA document, const std::string& reference, DMA last)
{
    // Read even when there is a reference, because this adds the bills of that order before they
    // are searched. The answer may still be another order than last.
    const bool is_there = read(last);
    if (reference.empty()) return is_there ? last : 0;
    const auto bill = bills_.find({document, reference});
    return bill == bills_.end() ? 0 : bill->second.order;
}

const BilledPart& SalesBills::billed_of(DMA document, const std::string& reference) const
{
    // Throws if nothing bills this, so ask order_of first and come here only when it gave an
    // order.
    return bills_.at({document, reference});
}

// ---- Questions

// Farmers and truckers name it in entries of their own.
static std::map<u16, DMA> jobs_in_parts(u16 dbcur, MMD* purchase)
{
    std::map<u16, DMA> jobs;
    for (const OwedPart& part : parts_of(dbcur, purchase))
        if (const u16 posted = charged_on(purchase, part))
            jobs[u16(part.is_hauling ? line_of_freight + part.line - 1 : part.line)] =
                rlget(Record(rcred(dbcur, part.entry)), rec::tj::job, posted);
    return jobs;
}

// The first order that bills a line of the document which counts.
template <class Counts>
static std::string order_billing(u16 dbcur, MMD* document, const BilledSlots& slots, Counts counts)
{
    // The journal link is read below through the purchase invoice's field number, whatever the
    // document is; this holds the two numbers together.
    static_assert(rec::gj::journal == rec::item_pi::journal);
    const Record entry = slots.posted ? linked(dbcur, document, rec::item_pi::journal) : Record();
    const auto posted_job = jobs_posted(document, entry, slots.posted);
    const bool in_parts = document->MMD_RCD->RCD_fl == rec::pi::file && !has_entry_for_all(dbcur, document);
    std::map<u16, DMA> of_parts = in_parts ? jobs_in_parts(dbcur, document) : std::map<u16, DMA>();
    // Where the job of a line stands depends on the document: in the entries of its parts, in the
    // posted freight, in the posted line, or on the line itself if nothing is posted. A line that
    // no part names gives job 0.
    const auto job_of = [&](u16 line) {
        if (in_parts) return of_parts[line];
        if (slots.freight && line == line_of_freight) return jobs_posted(document, entry, slots.freight)(1);
        return slots.posted ? posted_job(line) : rlget(document, rec::tt::line_job, line);
    };
    SalesBills bills(dbcur);
    std::set<DMA> jobs;
    for (u16 line = 1; line <= rllin(document, slots.order); ++line) {
        const DMA last = rlget(document, slots.order, line), address = job_of(line);
        const std::string reference = text_in(document, slots.reference, line);
        if (!last || !counts(address, reference)) continue;
        // The bill may stand on another order of the job than the one noted on the line, so all
        // orders of the job are read, once for each job.
        if (address && jobs.insert(address).second)
            if (const Record job(rcredf(dbcur, address, gbl->jobfile[dbcur])); job) bills.read_all(job);
        const DMA billing = bills.order_of(document->MMD_RCD->RCD_mlDMA, reference, last);
        if (const Record order(billing ? rcredf(dbcur, billing, gbl->sofile[dbcur]) : nullptr); order)
            return "?Order " + text_in(order, rec::item_so::number) + " bills ";
    }
    return {};
}

// True means that the document has to stay: an order bills it, and the user did not agree to go
// on. Without such an order nobody is asked.
bool stays_as_billed(u16 dbcur, MMD* document, const BilledSlots& slots, Fate fate)
{
    const std::string order = order_billing(dbcur, document, slots, [](DMA, const std::string&) { return true; });
    const char* const verb = fate == Fate::voided ? "void" : "delete";
    return !order.empty() && !user_agrees((order + "this to a customer - " + verb + " anyway").c_str());
}

bool keeps_billed_lines(const Kept& m, const BilledSlots& slots, const BilledColumns& columns)
{
    // A document that was not filed before has no lines that could have gone.
    MMD* const filed = m.block.record;
    if (!filed || !on_screen(columns.reference)) return false;
    std::set<std::pair<std::string, DMA>> shown;
    // Pairs each reference with its job, so a line that is still there but moved to another job
    // counts as gone from the old one.
    for (u16 line = 1; line <= fdlin(nullptr, columns.reference); ++line)
        shown.emplace(text_in(nullptr, columns.reference, line), account_at(columns.account, line).job);
    for (u16 line = 1; on_screen(columns.freight_reference) && line <= fdlin(nullptr, columns.freight_reference);
         ++line)
        shown.emplace(text_in(nullptr, columns.freight_reference, line), account_at(columns.freight, 0).job);
    // The freight has no column for its reference here, so it can't be seen to go; only its job
    // can change. The filed reference is therefore paired with the job now on the screen.
    if (on_screen(columns.freight) && !on_screen(columns.freight_reference))
        shown.emplace(text_in(filed, slots.reference, line_of_freight), account_at(columns.freight, 0).job);
    const auto is_gone = [&](DMA job, const std::string& reference) {  // lines without one can't be told apart
        return !reference.empty() && !shown.contains({reference, job});
    };
    const std::string order = order_billing(m.dbcur, filed, slots, is_gone);
    return !order.empty() && !user_agrees((order + "its job for a line that is gone - file anyway").c_str());
}

// True keeps the order from being filed: a bill has left the screen although its line was invoiced
// in part or whole, and the user did not agree.
bool keeps_invoiced_bills(MMD* filed, u16 column)
{
    namespace so = rec::item_so;
    if (!filed || !on_screen(column)) return false;
    std::set<std::string> shown;
    for (u16 line = 1; line <= fdlin(nullptr, column); ++line) shown.insert(text_in(nullptr, column, line));
    // Compares the whole text of a bill, not its line, so a bill that merely moved to another line
    // isn't missed. A line with 10 ordered and 4 open has 6 invoiced; if the two are equal,
    // nothing was. The first such line asks, and its answer holds for all.
    for (u16 line = 1; line <= fdlin(filed, so::billed_part); ++line)
        if (const std::string part = text_in(filed, so::billed_part, line);
            !part.empty() && !shown.contains(part) &&
            quantity_in(fdget(filed, so::open, line)) != quantity_in(fdget(filed, so::ordered, line)))
            return !user_agrees("A line that was invoiced is gone. Its job bills the same again. File anyway");
    return false;
}

}  // namespace trade
