// Vendors, as purchases see them.
#include "vendors.h"
#include "../document/proposals.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/name.h"

namespace trade
{

// Fills a purchase with what is agreed with its vendor: terms, shipping, and the accounts for
// expense and for what is owed. agreed_with reads the vendor's own values, and the functions after
// it fall back on the company's where he has none. When the vendor changes, take_vendor and
// follow_expense compare the screen with what the former one would have proposed, so that
// proposals follow the new vendor and the clerk's own entries stay. Holds and the kind of account
// are checked here too.
Agreed agreed_with(MMD* vendor)
{
    Agreed agreed{};
    if (!vendor) return agreed;
    agreed.terms = text_in(vendor, rec::ap::terms);
    // Terms written out win; the code is looked up only when there are none.
    if (const u32 code = fixget<u32>(vendor, rec::ap::terms_code); agreed.terms.empty() && code)
        agreed.terms = reinterpret_cast<const char*>(termtb(code));
    agreed.ship_via = text_in(vendor, rec::ap::ship_via);
    GetSubrelGL(0, vendor, rec::ap::expense_account, 1, &agreed.expense, nullptr);
    GetSubrelGL(0, vendor, rec::ap::payable_account, 1, &agreed.payable, nullptr);
    return agreed;
}

std::string terms_of(const Agreed& agreed, MMD* company)
{
    return agreed.terms.empty() ? text_in(company, rec::company::values, rec::company::l_vendor_terms) : agreed.terms;
}

GL usual_expense(const Agreed& agreed, MMD* company)
{
    return own_or_company(agreed.expense, company, rec::company::l_expense);
}

GL expense_of(u16 dbcur, DMA name, MMD* company)
{
    return usual_expense(agreed_with(partner_of(dbcur, name, rec::name::vendor)), company);
}

bool is_usual_account(u16 accounts, u16 line, const GL& usual)
{
    // The accounts are compared as text, in the form that account_text gives both.
    return is_proposal(accounts, line, account_text(account_at(accounts, line)) == account_text(usual));
}

void follow_expense(u16 accounts, std::initializer_list<u16> goods, const GL& before, const GL& now)
{
    for (u16 line = 1; line <= rllin(nullptr, accounts); ++line) {
        const bool is_filed = std::ranges::any_of(goods, [line](u16 column) { return line_on_file(column, line); });
        // The first unfiled line with a typed account ends the whole pass, not just this step.
        if (!is_filed && was_typed(accounts, line)) return;  // what comes next was proposed from there
        const auto names = [line](u16 column) { return rlget(nullptr, column, line) != 0; };
        // Lines without an account, or with goods named on them, keep what they have.
        if (!rlget(nullptr, accounts, line) || std::ranges::any_of(goods, names)) continue;
        if (!is_usual_account(accounts, line, before)) {
            if (is_filed) note_typed(accounts, line);  // it may be usual for the next one who is named
            continue;
        }
        set_account(accounts, line, now);
        // Marked as a proposal again, so that it can follow the next change of vendor too.
        note_proposed(accounts, line);
    }
}

bool takes_off_prepaid(MMD* account, i64 amount)
{
    return amount < 0 && fixget<u32>(account, rec::gl::type) & rec::gl::f_prepayment;
}

static bool has_hold(MMD* vendor) { return vendor && CheckFlagString(fdget(vendor, rec::ap::codes, 0), "A"); }
bool is_on_hold(u16 dbcur, DMA name) { return has_hold(partner_of(dbcur, name, rec::name::vendor)); }

bool deals_despite_hold(MMD* vendor, const std::string& who)
{
    const std::string whose = who.empty() ? "" : who + ":\xFE";
    // Most of the work is skipped without a hold. With one, a user who lacks the right is told and
    // turned away, and one who has it must still confirm.
    if (!has_hold(vendor)) return true;
    if (!holds(rights::vendors, RIGHT_CHANGE)) {
        message(MSGF_ATTENTION | MSGF_NOTE | MSGF_LOG,
                (whose + "Vendor has a hold on all activity.\nYou are not authorized to proceed.").c_str());
        return false;
    }
    // Only the low byte of the answer counts.
    return noyes(MSGF_ATTENTION | MSGF_BOX | MSGF_QUESTION, (whose + "Vendor has a hold on all activity.\xFE"
                                                                     "Are you authorized to proceed")
                                                                .c_str()) &
           0xFF;
}

void LastVendor::keep(MMD* name)
{
    // The number is guarded by the lock, as keep and repeat may run in different threads.
    const std::lock_guard guard(lock_);
    id_ = text_in(name, known_by);
}

void LastVendor::repeat(PWS* pws)
{
    // Only a plus sign that ended the entry goes further. The last vendor's number then takes its
    // place, and the entry is passed on as if it had been typed and closed with Enter.
    if (pws->G_action != EXIT_CHAR || pws->G_lastkey != '+') return;
    const std::lock_guard guard(lock_);
    cpn(id_.c_str(), pws->G_kout, 2049);
    pws->G_action = EXIT_ENTER;
    pws->l_flag |= ED_TOUCHED;
}

void PayableAccounts::read(MMD* company, const Agreed& agreed)
{
    // Only the payable account can be the vendor's own; the other two come from the company. of()
    // hands out what is stored here, so this has to run first.
    payable = own_or_company(agreed.payable, company, rec::company::l_payable);
    alternate = company_account(company, rec::company::l_payable_alt);
    cash = company_account(company, rec::company::l_cash);
}

GL& PayableAccounts::of(const term_struct& terms)
{
    // Card is tested before cash and wins if both flags are set. The result refers to a member, so
    // changing it changes the stored account.
    return terms.terms_flags & TERMS_CARD ? alternate : terms.terms_flags & TERMS_CASH ? cash : payable;
}

bool PayableAccounts::suits(u16 dbcur, const term_struct& terms, const GL& account)
{
    // With card terms any account will do, so refuses() needs messages only for cash and payable.
    if (terms.terms_flags & TERMS_CARD) return true;
    return account_type(dbcur, account.gl) & (terms.terms_flags & TERMS_CASH ? rec::gl::f_cash : rec::gl::f_payable);
}

bool PayableAccounts::refuses(Kept& m, const term_struct& terms, const GL& account)
{
    if (suits(m.dbcur, terms, account)) return false;
    message(MSGF_TIMED,
            terms.terms_flags & TERMS_CASH ? "Account type must be CASH" : "Account type must be ACCOUNTS PAYABLE");
    // Column and line are noted before refuse_account, so that the cursor returns to the field
    // that was refused.
    const u16 column = m.pws->G_prompt, line = m.pws->G_fldlin;
    refuse_account(m, column, line);
    go_to(m.pws, column, line);
    return true;
}

void offer_ship_to(Kept& order, const VendorHead& head, MMD* vendor)
{
    offer_places(order, head.ship_to, vendor, rec::ap::ship_to);
}

PartyHeads vendor_heads(u16 dbcur, const VendorHead& head, MMD* vendor)
{
    // A place is proposed only if the vendor has exactly one; with several, none is picked for the
    // clerk.
    const bool has_one_place = vendor && rllin(vendor, rec::ap::ship_to) == 1;
    return {head_name(dbcur, head.ship_to, has_one_place ? vendor : nullptr, rec::ap::ship_to),
            {head.ship_via, agreed_with(vendor).ship_via}};
}

void read_terms(const VendorHead& head, term_struct& terms)
{
    uchar text[101];
    // Fills terms from the text on the screen and puts the text that cvterms returns back into the
    // field.
    cvterms(0, text_of(head.terms), &terms, text, sizeof text);
    set(head.terms, ucl(text));
}

static GL usually_owed_on(const Agreed& agreed, const term_struct& terms, PayableAccounts& owed)
{
    // The vendor's own payable account counts only for terms that are neither card nor cash;
    // otherwise the terms decide through of().
    const bool is_owed = !(terms.terms_flags & (TERMS_CARD | TERMS_CASH));
    return is_owed && agreed.payable.gl ? agreed.payable : owed.of(terms);
}

void show_owed(const VendorHead& head, const Agreed& agreed, const term_struct& terms, PayableAccounts& owed)
{
    set_account(head.owed_on, 0, usually_owed_on(agreed, terms, owed));
}

Agreed take_vendor(Kept& order, const VendorHead& head, DMA before, MMD* vendor, term_struct& terms,
                   PayableAccounts& owed)
{
    offer_ship_to(order, head, vendor);
    const Agreed agreed = agreed_with(vendor);
    const std::string his = terms_of(agreed, order.block.company_defaults);
    const PartyHeads his_heads = vendor_heads(order.dbcur, head, vendor);
    // If the terms already agreed with this vendor stand, only the other heads follow his record;
    // terms and account are left alone.
    if (is_agreed_with(order, head.terms, his)) {
        follow_record(order, his_heads);
        return agreed;
    }
    const Record former = partner_of(order.dbcur, before, rec::name::vendor);
    const auto heads = [&](MMD* of) {
        PartyHeads all = vendor_heads(order.dbcur, head, of);
        // Terms settled on for this order go into the lists of both vendors, so a change of vendor
        // doesn't replace them.
        const std::string settled = settled_on(order, head.terms);
        all.push_back(
            {head.terms, settled.empty() ? terms_of(agreed_with(of), order.block.company_defaults) : settled});
        return all;
    };
    // Must be found out before read_terms changes terms: the account on the screen is compared
    // with the one usual for the former vendor under the old terms. A new order always counts as
    // usual.
    const bool is_owed_as_usual =
        !order.block.record ||
        account_text(account_at(head.owed_on, 0)) == account_text(usually_owed_on(agreed_with(former), terms, owed));
    take_heads(order, heads(former), heads(vendor));
    // Reads the field that take_heads may just have changed, and show_owed needs the result to
    // pick the account.
    read_terms(head, terms);
    if (is_owed_as_usual) show_owed(head, agreed, terms, owed);
    agree_with(order, head.terms, his, his_heads);
    return agreed;
}

}  // namespace trade
