// What a purchase of the brokerage writes: its entry, the stacks that list its lines, and the one that takes the hay.
#include "brokerbuy.h"
#include "../../trade/hay_contracts.h"
#include "../../trade/payments.h"
#include "../../trade/stacks.h"
#include "rec/broker_pi.h"
#include "rec/bstack.h"
#include "rec/gl.h"
#include "rec/hay_pi.h"
#include "rec/name.h"

using namespace trade;

namespace brokerbuy
{

namespace pi = rec::broker_pi;

// Hay that is bought isn't taken off the stack it is bought from, but comes to the one it goes to.
bool Purchase::counts_twice()
{
    // Without a receiving stack the loop doesn't run. The first line that matches settles it: one
    // question covers the whole purchase, and a clerk who declines is put on ST.
    const DMA to = rlget(nullptr, p_.p_ST, 0);
    for (u16 line = 1; to && line <= lines(); ++line) {
        if (rlget(nullptr, p_.p_IN, line) != to) continue;
        const std::string stack = text_in(nullptr, p_.p_ST, 1);
        if (user_agrees(("?This hay lies in " + stack + " already, and would count twice there - file anyway").c_str()))
            return false;
        go_to(pws, p_.p_ST);
        return true;
    }
    return false;
}

bool Purchase::refuses()
{
    // Each check that fails ends the filing at once, so their order decides which message the
    // clerk sees first.
    if (Posted::refuses() || keeps_billed_lines(*this, billed_lines, billed_columns())) return true;
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    const Record name(vendor ? rcredf(dbcur, vendor, gbl->namefile[dbcur]) : nullptr);
    if (!name) return refuse(*this, p_.p_NM, "Name error: the vendor is missing");
    // A vendor record is needed only where money stays owed; what is paid at once may come from
    // any name on file.
    if (!is_paid_at_once() && !rlget(name, rec::name::vendor, 1)) return refuse(*this, p_.p_NM, "Name is not a vendor");
    const u16 last = lines();
    if (last > most_lines) return refuse(*this, p_.p_QR, "Invoice can't have more than 100 lines", most_lines);
    for (u16 line = 1; line <= last; ++line)
        if (lacks_stack(*this, p_.p_IN, line) || lacks_account(*this, p_.p_AM, p_.p_AC, line)) return true;
    if (lacks_stack(*this, p_.p_ST, 1)) return true;
    show_totals();
    if (refuses_mark_of_paid(*this, is_paid_at_once())) return true;
    // The question in counts_twice stands last, so the clerk is asked only when nothing else
    // prevents filing.
    return lacks_total_account() || leaves_paid_names() || refuses_to_bill_twice(*this, head()) || counts_twice();
}

void Purchase::touches(Touched& t) const
{
    HayBill::touches(t);
    t.prompt(p_.p_ST);
}

void Purchase::touches_when_deleted(Touched& t) const
{
    HayBill::touches_when_deleted(t);
    // leave_others changes the contract when a purchase is deleted, so the contract has to be
    // named here as well.
    t.relation(own_.record, pi::contract);
}

bool Purchase::leave_others() { return leave_contract(dbcur, own_.record) && HayBill::leave_others(); }

// ---- Stacks. Those of the vendor list each line that was bought from them.

bool Purchase::list_on_stack(DMA address, u16 line)
{
    Record stack;
    // A stack that can't be held stops the filing, while one that is no longer there is passed
    // over as done.
    if (!hold_other(dbcur, address, stack)) return false;
    if (!stack) return true;
    // Takes the first place without an invoice: with places 1 and 2 filled, the line goes to 3. A
    // purchase with several lines from one stack is listed there once for each.
    u16 place = 1;
    while (rlget(stack, rec::bstack::invoices, place)) ++place;
    rlput(stack, rec::bstack::invoices, place, own_.address);
    fdput(stack, rec::bstack::invoice_line, place, std::to_string(line).c_str());
    return rcwrt(dbcur, stack) != 0;
}

static void unlist(MMD* stack, u16 place)
{
    // Invoices and line numbers belong together by their place, so both must go, or the rest would
    // be paired wrongly.
    rldel(stack, rec::bstack::invoices, place);
    fddel(stack, rec::bstack::invoice_line, place);
}

// "IVC 7001 ..." bills what was sold on that invoice, whose line stands behind the point of our number: the stack lists
// that sale no longer, either.
static void unlist_sale(u16 dbcur, MMD* stack, MMD* bill)
{
    uchar words[40];
    ucl(cpn(fdget(bill, pi::description, 1), words, 39));
    const std::string text = reinterpret_cast<char*>(words), number = text_in(bill, pi::number);
    if (!text.starts_with("IVC")) return;
    const std::string sold = text.substr(3, text.find(' ', 3) - 3);
    const DMA sale = sold.empty() ? 0 : find_text(dbcur, gbl->siix1[dbcur], sold.c_str());
    const size_t point = number.find('.');
    const i16 line = point == number.npos ? i16(0) : sbtos(number.substr(point + 1).c_str());
    for (u16 place = 1; sale && place <= rllin(stack, rec::bstack::invoices); ++place)
        if (rlget(stack, rec::bstack::invoices, place) == sale &&
            sbtos(fdget(stack, rec::bstack::invoice_line, place)) == line)
            return unlist(stack, place);
}

bool Purchase::drop_from_stack(DMA address)
{
    Record stack;
    if (!hold_other(dbcur, address, stack)) return false;
    if (!stack) return true;
    // Runs from the end, because a removal moves later places down and a forward loop would skip
    // the next one. All lines of this purchase go in one call.
    for (u16 place = rllin(stack, rec::bstack::invoices); place; --place)
        if (rlget(stack, rec::bstack::invoices, place) == own_.address) unlist(stack, place);
    unlist_sale(dbcur, stack, own_.record);
    return rcwrt(dbcur, stack) != 0;
}

// By what the record says. A purchase never uses a stack up.
bool Purchase::fill_header_stack(DMA stack, i32 sign)
{
    i32 bales = 0, pounds = 0;
    // The longer of both columns counts, so that a line with pounds but no bales, or the other way
    // round, isn't lost.
    const u16 last = std::max(fdlin(own_.record, pi::bales), fdlin(own_.record, pi::pounds));
    for (u16 line = 1; line <= last; ++line) {
        bales += i32(s8btd(fdget(own_.record, pi::bales, line)));
        pounds += i32(s8btd(fdget(own_.record, pi::pounds, line)));
    }
    // The sign is 1 when the purchase is filed and -1 when it is taken back: lines of 10 and 15
    // bales first add 25 to the stack, and later take the same 25 off.
    return moved(adjust_hay(dbcur, stack, sign * bales, sign * pounds, false));
}

// ---- Filing

bool Purchase::write_own()
{
    MMD* const bill = own_.record;
    store_linked(bill, pi::stack, p_.p_IN);
    // Must be stored before the end of this method, where fill_header_stack gets its stack from
    // the record and not from the screen.
    store_linked(bill, pi::header_stack, p_.p_ST);
    store_billed(bill, billed_lines, billed_columns());
    const Placing placed(*this, account_at(p_.p_TN, 0));
    JournalMap map;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const i64 amount = cents_at(p_.p_AM, line);
        if (const GL account = account_at(p_.p_AC, line); must_be_posted(bill, line, amount, account))
            map.add(bill, pi::entry, line, amount, placed(account));
        const DMA stack = rlget(nullptr, p_.p_IN, line);
        if (stack && !list_on_stack(stack, line)) return false;
    }
    if (const i64 freight = cents_at(p_.p_FA, 0))
        map.add(bill, pi::freight_entry, 1, freight, placed(account_at(p_.p_FC, 0)));
    // Comes after lines and freight, because it balances all that the map holds by then: lines of
    // 300.00 and 150.00 with freight of 50.00 make a payable of -500.00.
    map.add(bill, pi::payable_entry, 1, -map.sum(), placed(account_at(p_.p_TN, 0)));
    add_fund_lines(dbcur, map, own_.company_defaults, bill);
    const u16 flags = u16(TJ_ORDINARY | (is_paid_at_once() ? TJ_PAID : 0));
    // Each step runs only if the one before succeeded, so the receiving stack gets its hay only
    // after the journal is filed and settled.
    return map.file(*this, dttos(text_of(p_.p_DT)), flags) && settle() &&
           fill_header_stack(rlget(bill, pi::header_stack, 1), 1);
}

bool Purchase::take_back(Fate fate)
{
    if (fate == Fate::refiled) comes_back();
    // Goes by the stacks on the record, not by those on the screen, which the clerk may have
    // changed since.
    for (u16 line = 1; line <= rllin(own_.record, pi::stack); ++line) {
        const DMA stack = rlget(own_.record, pi::stack, line);
        if (stack && !drop_from_stack(stack)) return false;
    }
    return fill_header_stack(rlget(own_.record, pi::header_stack, 1), -1);
}

}  // namespace brokerbuy
