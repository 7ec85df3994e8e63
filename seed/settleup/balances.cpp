// What a grower owes us, and what is owed to him: before he is paid, somebody says which of his invoices the payment
// shall settle.
#include "settleup.h"
#include "plain_text.h"
#include "screen.h"
#include "walk.h"
#include "../../trade/payments.h"
#include "../../trade/vendors.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/payreq.h"
#include "rec/tj.h"

namespace settleup
{

using namespace document;
using trade::Invoice;
namespace pr = rec::payreq;

// ---- The request

MMD* new_request(DMA name, double amount)
{
    // The block holds one request at a time. The former one is given up here, so a pointer got
    // from an earlier call must not be used after this.
    SettleupStatic& b = block();
    if (b.request) fremod(b.request);
    b.request = rctmp();
    rlput(b.request, pr::payee, 1, name);
    const Record payee(rcred(krt_pws()->G_dbapl, name));
    if (payee) fdput(b.request, pr::name, 1, fdget(payee, rec::name::full_name, 1));
    fdput(b.request, pr::amount, 1, std::to_string(i64(amount)).c_str());
    return b.request;
}

static std::string units_text(i64 cents)  // currency units, as the request keeps amounts
{
    // 12345 cents become 123.45. The popup later shifts the amount back by two places.
    uchar text[40];
    return std::string(ctext(sftob(double(cents) / 100, text, 30, 2)).line());
}

void list_document(MMD* request, const Invoice& invoice, i64 open)
{
    // The new line is counted from doc_number, and link, text, amount and date all go to that same
    // line. The popup relies on these columns running side by side.
    const u16 line = u16(fdlin(request, pr::doc_number) + 1);
    rlput(request, pr::documents, line, invoice.address());
    fdput(request, pr::doc_number, line, invoice.number().c_str());
    fdput(request, pr::doc_text, line, invoice.description().c_str());
    fdput(request, pr::doc_open, line, units_text(open).c_str());
    fdput(request, pr::doc_date, line, stodt(invoice.date()));
}

// What was paid at once names none. Who has had that money back owes it as others do.
GL account_owed_on(const Invoice& invoice)
{
    const GL own = invoice.account();
    if (own.gl) return own;
    // A bill without an account of its own falls back on the block's owed account, a sale on the
    // company's receivable.
    return invoice.purchase ? block().account[owed] : company_account(block().company, rec::company::l_receivable);
}

// His documents of a kind that are neither void nor paid. Memos stand with the invoice that they correct, as long as that is
// open itself.
std::vector<DMA> open_documents(u16 dbcur, u16 kind, DMA name)
{
    constexpr u16 left_out = rec::doc::f_void | rec::doc::f_paid;
    std::vector<DMA> open;
    for (Walk his(dbcur, gbl->tjix3[dbcur], kind, name); const DMA at : his) {
        const Record entry(rcred(dbcur, at));
        const DMA address = entry ? rlget(entry, rec::tj::document, 1) : 0;
        const Invoice invoice = trade::read_invoice(dbcur, address);
        // Several journal entries may lead to one document, so an address already in the list is
        // passed over; otherwise its amount would count twice.
        if (!invoice || invoice.flags() & left_out || std::ranges::find(open, address) != open.end()) continue;
        const bool is_memo = invoice.is_memo();
        if (is_memo) {
            // A memo whose invoice is still open is skipped here, because that invoice brings its
            // memos along below. If the invoice is void, paid or gone, the memo stands by itself.
            const Invoice corrected = trade::read_invoice(dbcur, rlget(invoice.record, invoice.memos(), 1));
            if (corrected && !(corrected.flags() & left_out)) continue;
        }
        open.push_back(address);
        // Memos are added without a look at their flags. Both owes_us and GetAPBal leave out the
        // void ones themselves.
        for (u16 line = 1; !is_memo && line <= rllin(invoice.record, invoice.memos()); ++line)
            if (const DMA memo = rlget(invoice.record, invoice.memos(), line)) open.push_back(memo);
    }
    return open;
}

// What he was paid too much for another crop is owed like an invoice: its statement stands open below nothing.
i64 owes_us(u16 dbcur, DMA name, MMD* request, bool in_cents)
{
    // Counts in cents. Without a request it only adds up, and with one it also lists each document
    // that counted.
    i64 sum = 0;
    const auto add = [&](const Invoice& invoice, i64 open) {
        if (!open || invoice.is_void()) return;
        sum += open;
        if (!request) return;
        list_document(request, invoice, open);
        // Must follow list_document, which has just made the line: the amount there is replaced by
        // plain cents.
        if (in_cents) fdput(request, pr::doc_open, fdlin(request, pr::doc_number), std::to_string(open).c_str());
    };
    for (const DMA address : open_documents(dbcur, TJ_SALES, name))
        if (const Invoice invoice = trade::read_invoice(dbcur, address)) add(invoice, invoice.total() - invoice.paid());
    // Of the bills only those with paid_as filled are looked at, and only what was paid beyond the
    // total counts. Paid 500.00 on a total of 420.00 gives 80.00; a bill not overpaid gives 0,
    // which add ignores.
    for (const DMA address : open_documents(dbcur, TJ_PURCHASE, name))
        if (const Invoice bill = trade::read_invoice(dbcur, address);
            bill && !is_blank(fdget(bill.record, rec::seed_pi::paid_as, 1)))
            add(bill, std::max<i64>(bill.paid() - bill.total(), 0));
    return sum;
}

Unnamed unnamed_money(u16 dbcur, DMA name)
{
    // Only documents whose account is of the given type are added, since the sum is set against a
    // balance of that kind; a bill owed on another account would distort the difference.
    const auto open_on = [&](u16 kind, u32 type) {
        i64 open = 0;
        for (const DMA address : open_documents(dbcur, kind, name))
            if (const Invoice invoice = trade::read_invoice(dbcur, address);
                invoice && account_type(dbcur, account_owed_on(invoice).gl) & type)
                open += invoice.total() - invoice.paid();
        return open;
    };
    Unnamed money;
    // The balance is added because what we owe stands in it as a negative: with bills of 400.00
    // open and a balance of -350.00, he has had 50.00 that no bill shows.
    if (const Record vendor = trade::partner_of(dbcur, name, rec::name::vendor))
        money.had = fixget<i64>(vendor, rec::ap::balance) + open_on(TJ_PURCHASE, rec::gl::f_payable);
    // Here the signs are the other way round: invoices of 300.00 open against a balance of 250.00
    // mean that he paid 50.00 without naming one.
    if (const Record customer = trade::partner_of(dbcur, name, rec::name::customer))
        money.paid = open_on(TJ_SALES, rec::gl::f_receivable) - fixget<i64>(customer, rec::ar::balance);
    return money;
}

std::string checks_in_words(u16 dbcur, DMA name, u16 since)
{
    namespace cd = rec::cd;
    std::string text;
    for (Walk his(dbcur, gbl->tjix3[dbcur], u16(rec::tj::k_disbursement), name); const DMA at : his) {
        const Record entry(rcred(dbcur, at));
        const Record check(entry ? rcred(dbcur, rlget(entry, rec::tj::document, 1)) : nullptr);
        // A check counts only through the journal entry that it names itself, so other entries
        // leading to it do not repeat it. Void checks and entries dated before since are left out.
        if (!check || rlget(check, cd::journal, 1) != at || fixget<u16>(check, cd::status) & cd::f_void ||
            fixget<u16>(entry, rec::tj::date) < since)
            continue;
        for (u16 line = 1; line <= fdlin(check, cd::line); ++line) {
            const i64 cents = posted_amount({check, entry}, cd::line, line);
            const DMA account = account_posted({check, entry}, cd::line, line).gl;
            // What remains are positive lines that name no document and are not posted to a
            // payable account.
            if (cents <= 0 || rlget(check, cd::document, line) || account_type(dbcur, account) & rec::gl::f_payable)
                continue;
            text += (text.empty() ? "" : ", ") + trimmed(listed_amount(cents, "###,###,###^##")) + " " +
                    text_in(check, cd::description, line);
        }
    }
    return text;
}

MMD* GetARBal(DMA name, double* amount, int)
{
    MMD* const request = new_request(name, amount ? *amount : 0);
    owes_us(krt_pws()->G_dbapl, name, request);
    i64 chosen = 0;
    // The popup works on this same request, and SCREEN_WAIT holds the sum back until it is closed.
    // By then accept_popup has put cents into doc_open, blank where unmarked, or quit_popup has
    // blanked it all, which gives 0.
    if (fdlin(request, pr::doc_open)) {
        screen(SCREEN_BY_NAME | SCREEN_WAIT, 1, 0, "gsetpopup");
        for (u16 line = 1; line <= fdlin(request, pr::doc_open); ++line)
            chosen += s8btd(fdget(request, pr::doc_open, line));
    }
    if (amount) *amount = double(chosen) / 100;
    return request;
}

// Unlike GetARBal this asks nobody: it lists and adds the open bills whose first lot link is the
// given record. The amount goes back in currency units, divided from cents.
MMD* GetAPBal(DMA name, double* amount, DMA record)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    MMD* const request = new_request(name, amount ? *amount : 0);
    i64 sum = 0;
    for (const DMA address : open_documents(dbcur, TJ_PURCHASE, name)) {
        const Invoice invoice = trade::read_invoice(dbcur, address);
        const i64 open = invoice ? invoice.total() - invoice.paid() : 0;
        if (!open || invoice.is_void() || rlget(invoice.record, rec::seed_pi::lot, 1) != record) continue;
        sum += open;
        list_document(request, invoice, open);
    }
    if (amount) *amount = double(sum) / 100;
    return request;
}

// ---- The popup, in which he is shown what a grower owes

namespace popup
{
// Field numbers on the popup's own screen; they have to change together with it.
constexpr u16 name = 3, amount = 4, marks = 5, numbers = 6, days = 7, texts = 8, open = 9, total = 10;
}  // namespace popup

// The request belongs to the screen that opened the popup.
static MMD* request_of_opener()
{
    const PWS* const parent = krt_pws()->parentPWS;
    return parent && parent->Settleup ? parent->Settleup->request : block().request;
}

static void show_total()
{
    i64 sum = 0;
    // Marked lines alone count, and the sum is in cents like the open column.
    for (u16 line = 1; line <= fdlin(nullptr, popup::open); ++line)
        if (!is_blank(text_of(popup::marks, line))) sum += s8btd(text_of(popup::open, line));
    set(popup::total, std::to_string(sum).c_str());
}

void ini_popup()
{
    MMD* const request = request_of_opener();
    if (!request) return;
    for (const auto& [to, from] : {std::pair{popup::name, int(pr::name)},
                                   {popup::amount, int(pr::amount)},
                                   {popup::numbers, int(pr::doc_number)},
                                   {popup::days, int(pr::doc_date)},
                                   {popup::texts, int(pr::doc_text)}})
        fdput(nullptr, to, 0, fdget(request, from, 0));
    for (u16 line = 1; line <= fdlin(request, pr::doc_open); ++line) {
        // The request holds units with two decimals, the popup whole cents: 123.45 becomes 12345,
        // which s8btd can then add up.
        fdput(nullptr, popup::open, line, rshift(fdget(request, pr::doc_open, line), 2));
        // Each document starts out marked, so accepting at once settles them all.
        fdput(nullptr, popup::marks, line, seed::check_mark);
    }
    show_total();
}

void calc_popup()
{
    PWS* const pws = krt_pws();
    if (const auto [box, line] = ticked_box(pws); box == popup::marks) {
        const bool is_on = !is_blank(text_of(popup::marks, line));
        if (line && line <= fdlin(nullptr, popup::open)) set_line(popup::marks, line, is_on ? "" : seed::check_mark);
        prompt(PF_VALUE, popup::marks);
        pws->G_control |= GC_STAY;
        pws->G_lastkey = 0;
    }
    show_total();
}

void accept_popup()
{
    MMD* const request = request_of_opener();
    // The bound comes from the popup's field, as the loop itself blanks lines in the request. An
    // unmarked document keeps its line and loses amount and link, so the other columns still
    // match.
    for (u16 line = 1; request && line <= fdlin(nullptr, popup::open); ++line) {
        const bool is_on = !is_blank(text_of(popup::marks, line));
        fdput(request, pr::doc_open, line, is_on ? ctext(text_of(popup::open, line)) : ctext(""));
        fdput(request, pr::doc_check, line, text_of(popup::marks, line));
        if (!is_on) rlput(request, pr::documents, line, 0);
    }
    krt_pws()->G_control |= GC_LEAVE;
}

void quit_popup()
{
    MMD* const request = request_of_opener();
    // The line count is taken once, before anything is blanked, and the loop runs from the last
    // line up. With amounts and links gone, GetARBal finds nothing chosen.
    for (u16 line = request ? fdlin(request, pr::doc_open) : u16(0); line; --line) {
        fdput(request, pr::doc_open, line, "");
        rlput(request, pr::documents, line, 0);
    }
    pause_ms(100);
    reset_ctrlc();
    krt_pws()->G_control |= GC_LEAVE;
}

}  // namespace settleup
