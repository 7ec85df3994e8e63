// Vendors, as purchases see them.
#include "vendors.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/gl.h"

namespace trade
{

Agreed agreed_with(MMD* vendor)
{
    Agreed agreed{};
    if (!vendor) return agreed;
    agreed.terms = text_in(vendor, rec::ap::terms);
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

bool deals_despite_hold(MMD* vendor)
{
    if (!CheckFlagString(fdget(vendor, rec::ap::codes, 0), "A")) return true;
    if (!holds(vendor_holds, RIGHT_CHANGE)) {
        message(MSGF_ATTENTION | MSGF_NOTE | MSGF_LOG,
                "Vendor has a hold on all activity.\nYou are not authorized to proceed.");
        return false;
    }
    return noyes(MSGF_ATTENTION | MSGF_BOX | MSGF_QUESTION,
                 "Vendor has a hold on all activity.\xFE"
                 "Are you authorized to proceed") &
           0xFF;
}

void PayableAccounts::read(MMD* company, const Agreed& agreed)
{
    payable = own_or_company(agreed.payable, company, rec::company::l_payable);
    alternate = company_account(company, rec::company::l_payable_alt);
    cash = company_account(company, rec::company::l_cash);
}

GL& PayableAccounts::of(const term_struct& terms)
{
    return terms.terms_flags & TERMS_CARD ? alternate : terms.terms_flags & TERMS_CASH ? cash : payable;
}

bool PayableAccounts::suits(u16 dbcur, const term_struct& terms, const GL& account)
{
    if (terms.terms_flags & TERMS_CARD) return true;
    return account_type(dbcur, account.gl) & (terms.terms_flags & TERMS_CASH ? rec::gl::f_cash : rec::gl::f_payable);
}

bool PayableAccounts::fits(u16 dbcur, const term_struct& terms, const GL& account) const
{
    if (suits(dbcur, terms, account)) return true;
    message(MSGF_TIMED,
            terms.terms_flags & TERMS_CASH ? "Account type must be CASH" : "Account type must be ACCOUNTS PAYABLE");
    return false;
}

}  // namespace trade
