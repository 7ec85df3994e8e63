// The head of a check and the accounts and items of its lines.
#include "checks.h"
#include "../document/proposals.h"
#include "sales_terms.h"
#include "vendors.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/name.h"

namespace trade::checks
{

namespace
{

// The payee was corrected after the invoices: theirs would count as paid.
bool may_take_invoices_along(Posted& m, DMA payee)
{
    const u16 column = Check::started()->pmt.p_PI;
    for (u16 line = 1; line <= rllin(nullptr, column); ++line) {
        const Invoice invoice = read_invoice(m, rlget(nullptr, column, line));
        if (invoice && invoice.purchase && invoice.name() != payee)
            return user_agrees("Purchase invoice has different vendor. Pay anyway");
    }
    return true;
}

// Another payee was meant, whom nobody knows. An address typed by hand stays.
void forget_address(const cashout_static& b)
{
    const u16 shown = b.pmt.p_OO, own = u16(shown + 1);
    if (ctext(text_of(shown, 0)).whole() == ctext(text_of(own, 0)).whole()) set(shown, "");
}

// The check was begun for somebody else: what he was owed is not paid to this one.
void drop_balance(i64 owed_before)
{
    if (!pays_balance(owed_before) || was_typed(Check::started()->pmt.p_AM, 1)) return;
    remove_line(Check::started()->pmt.lines(), 1);
    show_totals();
}

}  // namespace

static Record vendor_named(const Posted& m, DMA name)
{
    const Record payee(rcredf(m.dbcur, name, gbl->namefile[m.dbcur]));
    return Record(payee ? rcredf(m.dbcur, rlget(payee, rec::name::vendor, 0), gbl->apfile[m.dbcur]) : nullptr);
}

bool may_pay(Posted& m, DMA name)
{
    const Record vendor = vendor_named(m, name);
    return !vendor || deals_despite_hold(vendor);
}

i64 owed_to(const Posted& m, DMA name)
{
    const Record vendor = vendor_named(m, name);
    return vendor ? -fixget<i64>(vendor, rec::ap::balance) : 0;
}

i64 Check::balance_of(DMA name) const { return owed_to(*this, name); }

// A customer who has paid too much gets that back: it is no expense.
GL usual_for(u16 dbcur, DMA payee, MMD* company)
{
    const bool is_vendor = partner_of(dbcur, payee, rec::name::vendor);
    const Record customer = is_vendor ? Record() : partner_of(dbcur, payee, rec::name::customer);
    if (!customer || fixget<i64>(customer, rec::ar::balance) >= 0) return expense_of(dbcur, payee, company);
    return agreed_account(customer, rec::ar::receivable_account, company_account(company, rec::company::l_receivable));
}

// The accounts of one payee are not those of the next. Who is no vendor is paid on the company's.
void take_vendor(cashout_static& b, MMD* vendor)
{
    b.glap = company_account(b.company_defaults, rec::company::l_payable);
    b.glvendgross = company_account(b.company_defaults, rec::company::l_expense);
    b.is_AP = vendor != nullptr;
    b.vendbal = vendor ? -fixget<i64>(vendor, rec::ap::balance) : 0;
    if (!vendor) return;
    GL own, owed;
    GetSubrelGL(0, vendor, rec::ap::expense_account, 1, &own, nullptr);
    GetSubrelGL(0, vendor, rec::ap::payable_account, 1, &owed, nullptr);
    if (own.gl) b.glvendgross = own;
    if (owed.gl) b.glap = owed;
}

void forget_payee(cashout_static& b)
{
    set_link(b.pmt.p_NM, 0, "", 0);
    set(b.pmt.p_OO, "");
    set(u16(b.pmt.p_OO + 1), "");
    take_vendor(b, nullptr);
}

// The block that is printed on the check, and behind it the payee's own, to tell whether it was changed.
void show_payee(MMD* name)
{
    const u16 block_prompt = Check::started()->pmt.p_OO;
    const AddressBlock address = address_of(name);
    for (const u16 p : {block_prompt, u16(block_prompt + 1)}) {
        set(p, address.name.c_str());
        set_line(p, 2, address.street.c_str());
        set_line(p, 3, address.city.c_str());
    }
}

// Some vendors have their checks sent elsewhere.
static void show_receiver(Posted& m, MMD* vendor)
{
    const DMA remit_to = rlget(vendor, rec::ap::remit_to, 0);
    if (!remit_to) return;
    message(MSGF_TIMED | MSGF_NOTE, "Using vendor's remit to information");
    const Record receiver(rcredf(m.dbcur, remit_to, gbl->namefile[m.dbcur]));
    if (receiver)
        show_payee(receiver);
    else
        m.pws->G_control |= GC_STAY;
}

void Check::enter_payee()
{
    const bool entered = gbl->G_rckav & 0xFFFF;
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const DMA paid_before = rlget(nullptr, p_.p_NM, 0);
    Record payee;
    const Entry entry = enter_party(*this, LK_DETAILS | LK_NO_BOX, 2, payee);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    const i64 owed_before = own_.vendbal;
    const GL usual_before = usual_for(dbcur, paid_before, own_.company_defaults), next_before = own_.glvendgross;
    take_vendor(own_, nullptr);
    if (entry == Entry::none && pws->G_control & GC_STAY) forget_address(own_);
    if (entry == Entry::none) set(u16(p_.p_OO + 1), "");
    if (rlget(nullptr, p_.p_NM, 0) != paid_before) drop_balance(owed_before);
    if (!payee) return;
    show_payee(payee);
    const Record vendor(rcredf(dbcur, rlget(payee, rec::name::vendor, 0), gbl->apfile[dbcur]));
    const bool wanted = !entered || (may_take_invoices_along(*this, rlget(nullptr, p_.p_NM, 0)) &&
                                     (!vendor || deals_despite_hold(vendor)));
    if (!wanted) {
        forget_payee(own_);
        go_to(pws, p_.p_NM);
        return;
    }
    if (vendor) take_vendor(own_, vendor);
    const GL usual = own_.glvendgross = usual_for(dbcur, rlget(nullptr, p_.p_NM, 0), own_.company_defaults);
    if (account_text(next_before) != account_text(usual_before)) own_.glvendgross = next_before;  // typed above
    if (rlget(nullptr, p_.p_NM, 0) != paid_before) {
        follow_expense(p_.p_IA, {p_.p_PI, p_.p_IN}, usual_before, usual);
        pay_own_parts();
    }
    if (vendor) show_receiver(*this, vendor);
}

// ---- Accounts

namespace
{

void offer_other_checks(Posted& m)
{
    cashout_static& b = *Check::started();
    const u16 before = b.check_series;
    find_check_series();
    uchar number[102];
    next_number(m.dbcur, m.counter(), number, 99);
    if (!number[0] || cmpb(number, text_of(b.pmt.p_NO)) == 0) return;
    if (noyes(MSGF_PLACED, "This account uses different checks. Change the check number") & 0xFF)
        set(b.pmt.p_NO, number);
    else
        b.check_series = before;
    stop_funcs();
}

void take_bank_account(Posted& m, const GL& account, u32 type)
{
    if (!(type & rec::gl::f_cash)) {
        message(MSGF_ATTENTION | MSGF_NOTE, "Account type should be Cash In Bank");
        unhelp();
    }
    if (m.block.record) return;
    Check::started()->glcash = account;  // of the next check, too
    offer_other_checks(m);
}

}  // namespace

void Check::enter_account()
{
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    const Record record = enter_posted_account(*this, account);
    if (!record) return;
    const u32 type = fixget<u32>(record, rec::gl::type);
    if (type & rec::gl::f_payable && !own_.is_AP) {
        message(MSGF_ATTENTION | MSGF_NOTE, not_a_vendor);
        refuse_account(*this, prompt_number, line);
        return;
    }
    put_account(prompt_number, line, account);
    if (prompt_number == p_.p_IA) {
        const Goods goods = linked_goods(p_.p_IN, line, 1);
        if (type & rec::gl::f_payable)
            own_.glap = account;
        else if (!comes_into_stock(dbcur, goods, account.gl))
            own_.glvendgross = account;
        warn_of_stock_for_job(dbcur, goods, account);
    }
    if (prompt_number == p_.p_CC) take_bank_account(*this, account, type);
}

void count_goods(u16 line)
{
    const Prompts& p = Check::started()->pmt;
    if (on_screen(p.p_QU) && rlget(nullptr, p.p_IN, line) && !cents_at(p.p_QU, line))
        put_cents(p.p_QU, line, i64(one_piece));
}

// What is bought into stock is posted there, unless the clerk has said where it goes.
static void take_stock_account(u16 dbcur, u16 line, MMD* item, DMA item_before, const GL& usual)
{
    const u16 column = Check::started()->pmt.p_IA;
    const Record before(item_before ? rcred(dbcur, item_before) : nullptr);
    const bool gives_way = before ? rlget(nullptr, column, line) == account_of_goods(dbcur, before, {}).gl
                                  : is_usual_account(column, line, usual);
    const GL account = account_of_goods(dbcur, item, linked_goods(Check::started()->pmt.p_IN, line, 1));
    if (!account.gl) return;
    const DMA job = account_at(column, line).job;
    if (gives_way) set_account(column, line, {});
    propose_account(column, line, account);
    stay_with_job(column, line, job);
}

// A check keeps serial numbers only. Where a machine that goes back stands is known.
static void tell_dropped_parts(u16 dbcur, u16 line, MMD* item, const Goods& goods)
{
    const Prompts& p = Check::started()->pmt;
    if (!goods.lot && !goods.place) return;
    DMA kept[] = {goods.serial, 0, 0};
    set_line(p.p_IN, line, item_text(dbcur, item, kept).c_str());
    if (!goods.serial || cents_at(p.p_QU, line) >= 0)
        message(MSGF_TIMED, "A check keeps no lot or place of its goods. Enter them on an invoice.");
}

void Check::enter_item()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, p_.p_IN, line);
    Goods goods;
    const Record item = enter_goods(pws, LK_NO_MARKUP_ITEMS | LK_EMPTY_OK, 1, goods);
    if (item) tell_dropped_parts(dbcur, line, item, goods);
    count_goods(line);
    if (item && goods.item != before)
        take_stock_account(dbcur, line, item, before,
                           usual_for(dbcur, rlget(nullptr, p_.p_NM, 0), own_.company_defaults));
}

// On an invoice of the payee that one, elsewhere the journal entry.
void Check::show_what_stands_there()
{
    if (pws->G_prompt != p_.p_PI || !*fdget(nullptr, p_.p_PI, pws->G_fldlin)) {
        show_entry(*this);
        return;
    }
    gbl->G_rcusr = rlget(nullptr, pmt.p_NM, 0);
    shelp_piv();
}

}  // namespace trade::checks
