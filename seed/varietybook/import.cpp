// Varieties of another company, for one that begins with them: without its stock, prices and documents.
#include "many.h"
#include "services.h"
#include "walk.h"
#include "host.h"
#include "rec/company.h"
#include "rec/one.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

// Its addresses mean something else here.
static void forget_company(MMD* variety)
{
    // Relations hold addresses of the other database, which would point to unrelated records in
    // this one. So master, lots, orders and accounts go together.
    for (u16 relation = 1; relation <= rv::t_150; ++relation) empty_relation(variety, relation);
    for (const int field : {rv::unit_cost, rv::price, rv::worth}) fdput(variety, field, 0, "");
    fixput<i64>(variety, rv::on_hand, 0);
    uchar codes[500];
    // ALI goes with the master that was just emptied. The codes are written back only if it was
    // there.
    if (ClearFlagString(cpn(fdget(variety, rv::codes, 1), codes, 499), "ALI")) fdputf(variety, rv::codes, 1, codes);
}

static void put_usual_accounts(MMD* variety, MMD* company)
{
    constexpr int lines[] = {rec::company::l_inventory, rec::company::l_cost_of_goods, rec::company::l_income};
    for (u16 n = 0; n < std::size(lines); ++n) {
        const GL account = company_account(company, lines[n]);
        if (account.gl) rlput(variety, rv::account, u16(n + 1), account.gl);
        if (account.gl && account.pc1) rlput(variety, rv::pc1, u16(n + 1), account.pc1);
    }
}

// False means just that writing failed. A variety that can't be read, or whose number exists here
// already, is passed over and gives true, so a second import adds only what is new.
static bool copy_here(u16 from, u16 to, DMA address, MMD* company, u32& taken_over)
{
    const Record other(rcred(from, address));
    if (!other || find_text(to, gbl->invix1[to], fdget(other, rv::number, 1))) return true;
    errmsg(MSGF_BOX_STAYS, fdget(other, rv::number, 1));
    const Record copy(rcalc(to, gbl->invfile[to]));
    rccpy(other, copy);
    // After rccpy, which brings the foreign addresses along, and before the usual accounts, which
    // it would empty again.
    forget_company(copy);
    put_usual_accounts(copy, company);
    ++taken_over;
    return rcwrt(to, copy) != 0;
}

void ImportVariety()
{
    PWS* const pws = krt_pws();
    const u16 own = pws->G_dbapl;
    if (!may(rights::items, RIGHT_ADD)) return;
    uchar name[204] = {};
    query(MSGF_BOX_STAYS | MSGF_TYPED | MSGF_QUESTION, "Enter database name including path: ", 0, 0, name, 199, "");
    unhelp();
    if (!name[0]) return;
    // Up to 199 characters can be typed; with ".APL" and the closing zero that fills the 204
    // exactly.
    if (!srhc(name, '.')) cpcat(203, name, ".APL", nullptr);
    u16 other = 0;
    const bool is_open = dbopn(name, &other);
    // Set back whether or not opening succeeded, so that what follows works in the user's own
    // company.
    set_thread_dbcur(own);
    if (!is_open) return;
    if (cmpb(krt_edition(other), krt_edition(own)) != 0) {  // what is called an item there has other fields
        dbcls(&other);
        set_thread_dbcur(own);
        message(MSGF_TIMED, "That company keeps no varieties of seed. Nothing was taken over.");
        return;
    }
    bool is_written = true;
    u32 taken_over = 0;
    {
        const OnePiece import;
        const NumberingLock numbers(own, gbl->invfile[own]);
        const Record company(rcone(own, rec::one::company));
        // The first failed write ends the walk.
        for (Walk all(other, gbl->invix1[other]); const DMA address : all)
            if (!(is_written = copy_here(other, own, address, company, taken_over))) break;
    }
    is_written = is_written && commits();
    // All or nothing: one failure takes back the varieties already copied.
    if (!is_written) krt_rollback();
    dbcls(&other);
    set_thread_dbcur(own);
    if (!is_written) return;  // told why
    unhelp();
    message(MSGF_TIMED, ("Varieties taken over: " + std::to_string(taken_over)).c_str());
}

void DoSeedMaintenance()
{
    PWS* const pws = krt_pws();
    constexpr u32 breaks_off = 0x4000;
    for (const char* const step : {"NEWVARSTATUS", "NEWLOTSTATUS", "NEWPROCESSSTATUS"})
        if (!CheckDBFlag(pws->G_dbapl, step) && pws->G_2control & breaks_off) return;
}

}  // namespace varietybook
