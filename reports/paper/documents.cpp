// Numbers, lines and sums of a document, as its entry in the books has them.
#include "paper.h"
#include "../../document/history.h"
#include "../../trade/box_words.h"
#include "plain_text.h"
#include "rec/cd.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/gj.h"
#include "rec/gl.h"
#include "rec/process.h"
#include "rec/si.h"
#include "rec/so.h"
#include <set>

using namespace trade;

// Turns stored documents and their posted entries into the words, numbers, days and cents that a
// printed page shows. Most functions take a record address, load it with read_document, which
// settles word, number field, status and entry, and then work on the resulting Printed. Amounts
// come from the entry and not from the document: posted_line maps a document line to a line of the
// entry, and 0 from it means there is none. Amounts are whole cents, and texts mostly leave
// through on_paper. The last part finds what was open on a given day by taking today's balance and
// undoing the payments dated later.
u16 posted_line(const Printed& p, int field, u16 line)
{
    const i16 posted = sbtos(fdget(p.record, field, line));
    if (posted > 0) return u16(posted);
    return is_of(p, &GBL::gjfile) && !fdlin(p.record, field) ? line : u16(0);
}

namespace
{

// line_cents takes these as a plain i16, so the order of the names fixes the numbers its callers
// must pass.
enum What : i16 { amount = 1, discount, net, debit, credit, still_open };
enum Text : i16 { paid_document = 1, description, account_number, account_name };

// A line that is not posted, or a document without an entry, counts as 0 and not as an error, so
// sums can run over it.
i64 posted_cents(const Printed& p, int field, u16 line)
{
    const u16 posted = posted_line(p, field, line);
    return posted && p.entry ? s8btd(fdget(p.entry, rec::tj::amount, posted)) : 0;
}

i64 cents_of_line(const Printed& p, u16 line, i16 what)
{
    if (!is_payment(p)) {
        const i64 cents = posted_cents(p, rec::gj::line, line);
        // One signed amount serves both columns: -2500 gives debit 0 and credit 2500, and -2500
        // itself for the other kinds.
        return what == debit ? std::max<i64>(cents, 0) : what == credit ? std::max<i64>(-cents, 0) : cents;
    }
    if (what == still_open) {
        // This is the balance as it stands now, read from the paid document, and not the one on
        // the day of the payment.
        const Invoice paid = read_invoice(get_thread_dbcur(), rlget(p.record, rec::cd::document, line));
        return paid ? paid.total() - paid.paid() : 0;
    }
    // Receipts are posted with the opposite sign of checks, so the sign makes both read as
    // positive. A check line posted as 10000 with a discount of -200 gives whole 10000, off 200
    // and net 9800; a receipt with -10000 and 200 gives the same three.
    const i64 sign = is_of(p, &GBL::cdfile) ? 1 : -1;
    const i64 whole = sign * posted_cents(p, rec::cd::line, line),
              off = -sign * posted_cents(p, rec::cd::disc_line, line);
    return what == discount ? off : what == net ? whole - off : whole;
}

// Handed to krt_when_printed by printed(). The flag is added to the status with an OR, so the
// other bits stay as they were.
void mark_printed(DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcredl(dbcur, address));
    if (record) {
        const u16 status = fixget<u16>(record, rec::cd::status);
        fixput<u16>(record, rec::cd::status, u16(status | rec::cd::f_printed));
        // Only a successful write leaves here. A failed read and a failed write both go on to the
        // message below.
        if (rcwrt(dbcur, record)) return;
    }
    const std::string text = document_name(address) + std::string(" was printed, but is not marked as printed.");
    message(MSGF_NOTE | MSGF_LOG, text.c_str());
}

}  // namespace

// A missing record belongs to no file, so callers may ask this of an empty Printed. The file
// number is looked up for the current database of the thread.
bool is_of(const Printed& p, const db_file GBL::*file)
{
    return p.record && p.record->MMD_RCD->RCD_fl == (gbl->*file)[get_thread_dbcur()];
}

// Where this holds, the rest of the code reads the record with the rec::cd fields, receipts
// included.
bool is_payment(const Printed& p) { return is_of(p, &GBL::cdfile) || is_of(p, &GBL::crfile); }

const DocumentSlots& slots_of(const Printed& p)
{
    return document_slots(get_thread_dbcur(), p ? p.record->MMD_RCD->RCD_fl : u16(0));
}

// Address 0 or a failed read gives an empty Printed. A record of a file not in the table keeps its
// record, but gets no word, number or entry.
Printed read_document(DMA address)
{
    // Rows without number and status have 0 there, and that 0 sends invoices and orders on to the
    // slots below, because their fields are found per file.
    constexpr struct {
        db_file GBL::*file;
        const char* word;
        int number, status;
    } kinds[] = {{&GBL::cdfile, "Check", rec::cd::number, rec::cd::status},
                 {&GBL::crfile, "Receipt", rec::cr::number, rec::cr::status},
                 {&GBL::gjfile, "Entry", rec::gj::number, rec::gj::status},
                 {&GBL::procfile, "Process", rec::process::number, rec::process::status},
                 {&GBL::sifile, "Invoice"},
                 {&GBL::pifile, "Invoice"},
                 {&GBL::sofile, "Order"},
                 {&GBL::pofile, "Purchase order"}};
    const u16 dbcur = get_thread_dbcur();
    Printed found;
    found.record.reset(address ? rcred(dbcur, address) : nullptr);
    if (!found) return found;
    const auto kind = std::ranges::find_if(kinds, [&](const auto& each) { return is_of(found, each.file); });
    if (kind == std::end(kinds)) return found;
    found.word = kind->word;
    found.entry = entry_of(dbcur, found.record);
    if (kind->number) {
        found.number = kind->number;
        found.status = fixget<u16>(found.record, kind->status);
        if (is_of(found, &GBL::procfile) && found.status & rec::process::f_receiver) found.word = "Receiver";
        return found;
    }
    const DocumentSlots& at = slots_of(found);
    const bool is_bill = is_of(found, &GBL::pifile), is_order = !is_bill && !is_of(found, &GBL::sifile);
    // A bill goes by the vendor's own number if there is one, and otherwise by ours.
    found.number = is_bill && *fdget(found.record, at.their_number, 1) ? at.their_number : at.number;
    found.status = document_status(dbcur, found.record);
    if (is_order && found.status & rec::so::f_quote)
        found.word = is_of(found, &GBL::sofile)    ? "Quote"
                     : IsScreenName(0xFFFF, "RFQ") ? "Request for quotation"
                                                   : "Grower contract";
    // A memo replaces the word "Invoice". With both flags set, "Debit" would stand, as it is
    // tested last.
    if (!is_order && found.status & rec::doc::f_credit_memo) found.word = "Credit";
    if (!is_order && found.status & rec::doc::f_debit_memo) found.word = "Debit";
    return found;
}

const char* document_name(DMA address)
{
    const Printed p = read_document(address);
    return on_paper(p ? p.word + std::string(" ") + text_in(p.record, p.number) : "");
}

const char* document_number(DMA address)
{
    const Printed p = read_document(address);
    return on_paper(p ? text_in(p.record, p.number) : "");
}

// A range that ends before it begins, as from 7005 to 7001, is none: it would be all the documents that follow.
i64 numbers_from(ctext first, ctext last)
{
    // Larger ranges are reported as exactly this many.
    constexpr i64 most = 100'000;
    struct Number {
        std::string in_front, behind;
        i64 count;
    };
    // Splits at the last run of digits, in capitals: "inv-12a" becomes "INV-", 12 and "A". Digits
    // further in front remain part of the text.
    const auto read = [](ctext written) {
        const std::string text = capitals(written.line());
        const size_t end = text.find_last_of("0123456789") + 1;  // 0 = there are none
        if (!end) return Number{text, "", 0};
        // If the digits start the text, the search finds nothing, and npos + 1 wraps to 0, which
        // is the right beginning.
        const size_t begin = text.find_last_not_of("0123456789", end - 1) + 1;
        return Number{text.substr(0, begin), text.substr(end), s8btd(text.substr(begin, end - begin).c_str())};
    };
    const Number from = read(first), to = read(last);
    // Numbers of different series cannot be counted through. The same text without digits on both
    // sides passes and counts as 1.
    if (from.in_front != to.in_front || from.behind != to.behind) return 0;
    return std::clamp<i64>(to.count - from.count + 1, 0, most);
}

// Only here are memos named in full; document_name keeps the short "Credit" or "Debit" before the
// number.
const char* document_word(DMA address)
{
    const std::string word = read_document(address).word;
    return on_paper(word == "Credit" || word == "Debit" ? word + " memo" : word);
}

i16 is_void(DMA address)
{
    const Printed p = read_document(address);
    return p && p.status & rec::doc::f_void;
}

// Nothing is to go or to come any more of an order that was given up, and not yet of a quote. Contracts of growers bear
// the mark of quotes.
bool is_over(const Printed& p)
{
    const bool is_sold = is_of(p, &GBL::sofile), is_order = is_sold || is_of(p, &GBL::pofile);
    // Multiplying by a bool drops a flag where it does not apply: void counts for each kind,
    // closed for both kinds of orders, and quote for sales orders alone.
    return p.status & (rec::so::f_void | is_order * rec::so::f_closed | is_sold * rec::so::f_quote);
}

// What went back to a vendor stands on his credit without a minus, and what he charges later has one.
const char* counted(ctext quantity, DMA address)
{
    // A blank quantity needs no document, so the read is spared and the blank comes back.
    const Printed p = is_blank(quantity) ? Printed{} : read_document(address);
    if (is_over(p)) return "0";
    const bool is_memo = is_of(p, &GBL::pifile) && p.status & rec::doc::f_memo;
    return on_paper(is_memo ? trade::quantity_text(-trade::decimals_in(quantity)) : std::string(quantity.line()));
}

// Three screens keep their documents in the journal's file, each with numbers of its own.
i16 is_asked_for(DMA address)
{
    const Printed p = read_document(address);
    const PWS* opener = krt_pws()->parentPWS;
    // The choice concerns journal documents only; others, and those that cannot be read, pass.
    if (!opener || !is_of(p, &GBL::gjfile)) return true;
    const std::pair<const char*, int> screens[] = {
        {"GJ", 0}, {"IC", rec::gj::f_transfer}, {"INVJOB", rec::gj::f_invjob}};
    // Both flags are compared at once, so "GJ" takes only entries with neither of them, and the
    // other two screens only those with exactly their own.
    for (const auto& [screen, kind] : screens)
        if (!cmpbn(screen, opener->ScreenName)) return (p.status & (rec::gj::f_transfer | rec::gj::f_invjob)) == kind;
    return true;
}

i16 lines_of(DMA address)
{
    const Printed p = read_document(address);
    if (!p) return 0;
    if (!is_payment(p))
        return i16(fdlin(p.record, rec::gj::line) ? fdlin(p.record, rec::gj::line)
                   : p.entry                      ? rllin(p.entry, rec::tj::account)
                                                  : 0);
    // The three fields may differ in length, and the longest decides, so a line with only a
    // description is counted too.
    const u16 lines = std::max(
        {fdlin(p.record, rec::cd::line), fdlin(p.record, rec::cd::disc_line), fdlin(p.record, rec::cd::description)});
    for (u16 line = 1; line <= lines; ++line)  // what follows moves his money in our books only
        if (text_in(p.record, rec::cd::description, line) == trade::closes_layaway) return i16(line - 1);
    return i16(lines);
}

i64 line_cents(DMA address, i16 line, i16 what)
{
    const Printed p = read_document(address);
    if (!p) return 0;
    if (line > 0) return cents_of_line(p, u16(line), what);
    i64 sum = 0;
    for (u16 each = 1; each <= u16(lines_of(address)); ++each) sum += cents_of_line(p, each, what);
    return sum;
}

static std::string words_on(const Printed& p, i16 line)
{
    const int field = is_payment(p) ? rec::cd::description : rec::gj::description;
    return without_box_codes(text_in(p.record, field, u16(line)));
}

const char* line_text(DMA address, i16 line, i16 what)
{
    const Printed p = read_document(address);
    if (!p || line < 1) return "";
    if (what == account_number || what == account_name) {
        // The account is taken from the entry, so an unposted line has neither number nor name.
        const u16 posted = posted_line(p, is_payment(p) ? rec::cd::line : rec::gj::line, u16(line));
        if (!posted || !p.entry) return "";
        GL account{};
        uchar number[101] = {};  // with its profit center and job
        // Fills both the account, whose gl is used to read the name, and the number as text. The
        // length passed is one less than the buffer.
        trnaccount(p.entry, posted, &account, number, 100, nullptr, 0);
        if (what == account_number) return on_paper(reinterpret_cast<char*>(number));
        const Record named(rcredf(get_thread_dbcur(), account.gl, rec::gl::file));
        return on_paper(named ? text_in(named, rec::gl::description) : "");
    }
    if (what == description) return on_paper(words_on(p, line));
    Invoice paid;
    // Only payments name a paid document; for others the record stays null and the result is
    // empty.
    paid.record.reset(is_payment(p) ? rcred(get_thread_dbcur(), rlget(p.record, rec::cd::document, u16(line)))
                                    : nullptr);
    const u16 posted = paid.record && p.entry ? posted_line(p, rec::cd::line, u16(line)) : u16(0);
    const DMA owner = posted ? counted_for(p.entry, posted) : 0;  // several may have a part of it
    const bool is_paid = paid.record && recognise_for(get_thread_dbcur(), owner, paid);
    return on_paper(is_paid ? number_of(paid) : "");
}

// A number cut in its middle would be another one.
const char* line_words(DMA address, i16 line, i16 part, i16 columns)
{
    const Printed p = read_document(address);
    // Negative values must stop here, since the casts to u16 below would make -1 into 65535.
    if (!p || line < 1 || columns < 1) return "";
    return line_on_paper(broken(words_on(p, line), u16(2 * columns), u16(columns)), part);
}

// The day is that of the paid document's entry, not of the payment. 0 means there is none, and
// day_text shows that as blank.
u16 line_day(DMA address, i16 line)
{
    const Printed p = read_document(address);
    if (!p || line < 1 || !is_payment(p)) return 0;
    const Printed paid = read_document(rlget(p.record, rec::cd::document, u16(line)));
    return paid.entry ? fixget<u16>(paid.entry, rec::tj::date) : u16(0);
}

const char* in_words(i64 cents)
{
    char text[32];
    // The sign is written apart because -50 / 100 is 0 and would lose it: -50 becomes "-0.50". Two
    // digits are forced, so 1205 gives "12.05".
    std::snprintf(text, sizeof text, "%s%lld.%02lld", cents < 0 ? "-" : "", std::abs((long long)cents) / 100,
                  std::abs((long long)cents) % 100);
    return on_paper(std::string(ctext(numtowords(text)).line()));
}

// Columns have room for hundreds of millions; what is more is written smaller.
const char* money(i64 cents)
{
    // Counted in cents, so this is 1,000,000,000.00.
    constexpr i64 billion = 100'000'000'000;
    if (!cents) return "";
    const std::string amount(
        ctext(using_(60, "##,###,###,###^##", nullptr, std::to_string(cents).c_str(), nullptr)).line());
    if (std::abs(cents) < billion) return on_paper(amount);
    // Keeps the text alive after the return, but only until the next amount of this size on the
    // same thread.
    static thread_local std::string small;
    return (small = "{{s=9}}" + amount + "{{s=}}").c_str();
}

const char* day_text(u16 day)
{
    return on_paper(day ? std::string(ctext(using_(20, "' /  /   '", nullptr, stodt2000(day), nullptr)).line()) : "");
}

// ---- What customers and vendors owe

u16 due_on(DMA address)
{
    const Invoice invoice = read_invoice(get_thread_dbcur(), address);
    return invoice ? invoice.due() : u16(0);
}

// An invoice dated on the day itself counts already.
bool counts_on(const Invoice& invoice, u16 day)
{
    return invoice && !invoice.is_void() && !invoice.is_layaway() && invoice.date() <= day;
}

// A charge for being late may name the invoice, too, and pays nothing of it.
static bool settles(const Printed& payment, u16 line, const Invoice& invoice)
{
    const u16 dbcur = get_thread_dbcur(), posted = posted_line(payment, rec::cd::line, line);
    // The entry is read without a test of its own, so a caller must have made sure that the
    // payment has one, as open_on does.
    const DMA account = posted ? rlget(payment.entry, rec::tj::account, posted) : 0;
    constexpr u32 owed = rec::gl::f_receivable | rec::gl::f_payable;
    // A line without an account counts as paying. Otherwise it must be the invoice's own account,
    // a receivable or payable one, or, for sales only, one that was_put_by confirms.
    return !account || account == invoice.account().gl || account_type(dbcur, account) & owed ||
           (!invoice.purchase && was_put_by(dbcur, invoice.record, payment.record, account, 0));
}

// Each payment counts once, with all its lines for this document: a memo that pays others is no payment.
i64 open_on(DMA address, u16 day)
{
    const u16 dbcur = get_thread_dbcur();
    const Invoice invoice = read_invoice(dbcur, address);
    if (!counts_on(invoice, day)) return 0;
    // Starts from today's balance; the loop adds back what was paid after the day. With 50000
    // billed and all paid, 20000 of it later, 20000 was open.
    i64 open = invoice.total() - invoice.paid();
    const u16 payments = invoice.payments();
    std::set<DMA> counted;
    for (u16 each = 1; each <= rllin(invoice.record, payments); ++each) {
        const DMA payment = rlget(invoice.record, payments, each);
        // A payment listed twice is taken once, because the inner loop already goes through all
        // its lines.
        if (!payment || !counted.insert(payment).second) continue;
        const Printed p = read_document(payment);
        if (!p.entry || p.status & rec::doc::f_void) continue;
        // Payments up to and including the day stay deducted.
        if (fixget<u16>(p.entry, rec::tj::date) <= day) continue;
        // A check for a purchase or a receipt for a sale lowered the balance and is added back.
        // The other way round, as with a check on a sale, money returned, and it is taken off.
        const i64 sign = is_of(p, &GBL::cdfile) == invoice.purchase ? 1 : -1;
        for (u16 line = 1; line <= rllin(p.record, rec::cd::document); ++line)
            if (rlget(p.record, rec::cd::document, line) == address && settles(p, line, invoice))
                open += sign * cents_of_line(p, line, amount) + untaken_by(p.filed(), line);
    }
    return open;
}

// ---- What each of several vendors is owed, who have an entry of their own on one purchase

DMA entry_document(DMA entry)
{
    // An entry that cannot be read gives 0, and so does one without a document.
    const Record record(rcredf(get_thread_dbcur(), entry, gbl->tjfile[get_thread_dbcur()]));
    return record ? rlget(record, rec::tj::document, 1) : 0;
}

i64 open_entry(DMA entry, u16 day)
{
    const u16 dbcur = get_thread_dbcur();
    const DMA address = entry_document(entry);
    const Invoice invoice = read_invoice(dbcur, address);
    if (!invoice || !invoice.purchase || !counts_on(invoice, day)) return 0;
    // Without parts the purchase is owed as a whole, and only its first posted entry answers for
    // it. Others give 0, so that the sum is not counted twice.
    if (invoice.parts.empty()) return rlget(invoice.record, POSTED_ENTRIES, 1) == entry ? open_on(address, day) : 0;
    // A copy to work on. The iterator own points into it and is read again after spread, so the
    // vector must not grow or shrink in between.
    std::vector<OwedPart> parts = invoice.parts;
    const auto own =
        std::find_if(parts.begin(), parts.end(), [&](const OwedPart& part) { return part.entry == entry; });
    if (own == parts.end()) return 0;
    i64 paid = 0;
    // Payments are matched by vendor and not by entry, so the parts of the same name are pooled
    // first and divided again by spread.
    for (const OwedPart& part : parts) paid += part.name == own->name ? part.paid : 0;
    std::set<DMA> counted;
    for (u16 n = 1; n <= rllin(invoice.record, invoice.payments()); ++n) {  // those that came later
        const DMA payment = rlget(invoice.record, invoice.payments(), n);
        // No payment, or one already seen, becomes an empty Printed, which the next test drops.
        const Printed p = payment && counted.insert(payment).second ? read_document(payment) : Printed();
        if (!p.entry || p.status & rec::doc::f_void) continue;
        if (fixget<u16>(p.entry, rec::tj::date) <= day) continue;
        for (u16 line = 1; line <= rllin(p.record, rec::cd::document); ++line)
            if (rlget(p.record, rec::cd::document, line) == address &&
                counted_for(p.entry, posted_line(p, rec::cd::line, line)) == own->name)
                paid -= posted_amount(p.filed(), rec::cd::line, line);
    }
    spread(parts, own->name, paid);
    return own->owed - own->paid;
}

i64 balance_on(DMA account, u16 day)
{
    // The call fills two results; the second is needed for the call only and is not used.
    doubleint balance = 0, other = 0;
    get_gl_bal(get_thread_dbcur(), 0, account, 0, 0, day, &balance, &other);
    return balance;
}

// Passes mark_printed along, so the document can get its printed flag. shown passes no function,
// and so leaves the status alone.
void printed(DMA document) { krt_when_printed(mark_printed, document); }
void shown(DMA document) { krt_when_printed(nullptr, document); }
