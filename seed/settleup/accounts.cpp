// Which accounts a settlement posts to.
#include "settleup.h"
#include "rec/company.h"
#include "rec/one.h"

namespace settleup
{

using namespace document;

namespace
{

// The key names a company preference, account is the slot that it fills, and otherwise is the slot
// copied when the preference is blank.
struct Setting {
    const char* key;
    Account account, otherwise;
};
// In this order: one may stand in for another.
constexpr Setting settings[] = {{"SAFFLOWERDRYING", drying, usual},
                                {"SAFFLOWERSCALPING", scalping, usual},
                                {"CLEANINGINCOME", cleaning, usual},
                                {"MEMBERCLEANINGINCOME", members_cleaning, cleaning},
                                {"NONMEMBERCLEANINGINCOME", others_cleaning, cleaning},
                                {"CASHCLEANINGINCOME", cash_cleaning, cleaning},
                                {"RESERVEFORGROWERPAYABLES", reserve, usual},
                                {"GROWERRECEIVABLES", due_from_growers, usual},
                                {"GENERALPURCHASES", purchases, reserve},
                                {"MEMBERPURCHASES", members_purchases, reserve},
                                {"NONMEMBERPURCHASES", others_purchases, reserve},
                                {"CULLSGL", culls, reserve},
                                {"SEEDSTOCKADJUSTMENTSGL", stock_seed_adjusted, stock_seed},
                                {"WCRBGL", checkoff, reserve},
                                {"MEMBERRETAINS", members_retains, owed},
                                {"EARLYSIGNUPGL", early_signup, usual}};

}  // namespace

// Runs once for each PWS: a block that is already there is left as it is, so preferences changed
// later are not seen by it.
void ini()
{
    PWS* const pws = krt_pws();
    if (pws->Settleup) return;
    SettleupStatic& b = block_in(pws, &PWS::Settleup, "8.2(B)", "SETTLEUP");
    b.company = rcone(pws->G_dbapl, rec::one::company);
    constexpr int stock_seed_line = 67;
    // These five come from the company record and must be filled before the settings, since usual,
    // owed and stock_seed stand in for blank preferences there.
    for (const auto& [account, line] : {std::pair{usual, int(rec::company::l_cost_of_goods)},
                                        {owed, rec::company::l_payable},
                                        {cash, rec::company::l_cash},
                                        {inventory, rec::company::l_inventory},
                                        {stock_seed, stock_seed_line}})
        b.account[account] = company_account(b.company, line);
    uchar text[100];
    for (const Setting& setting : settings) {
        GL& account = b.account[setting.account];
        if (get_pref(b.company, 0, setting.key, text)[0])
            defaccount(text, &account);
        else
            account = b.account[setting.otherwise];
    }
    // Only an answer that begins with N turns checks off; a blank one leaves them on.
    b.writes_checks = ucl(get_pref(b.company, 0, "GROWERCHECKS", text))[0] != 'N';
    pws->s_hot_print[0] = 0;
}

// Callers need not run ini first, as the block is made at its first use.
SettleupStatic& block()
{
    if (!krt_pws()->Settleup) ini();
    return *krt_pws()->Settleup;
}

}  // namespace settleup
