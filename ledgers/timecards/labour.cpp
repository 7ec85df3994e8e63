// Labour in the books: what jobs are charged leaves the wages and what they cost beside, and becomes work in process.
#include "../../document/making.h"
#include "rec/company.h"
#include "rec/emp.h"
#include "rec/job.h"
#include "timecards.h"

using namespace trade;
namespace tt = rec::tt;

namespace timecards
{

constexpr u16 JOB = 5;  // behind an account

bool Ticket::charges_jobs() const
{
    const u16 jobs = u16(p_.p_GL + JOB);
    for (u16 line = 1; line <= rllin(nullptr, jobs); ++line)
        if (rlget(nullptr, jobs, line)) return true;
    return false;
}

// Asked before anything is written: without these accounts the entry could not be made.
bool Ticket::finds_accounts()
{
    MMD* const company = own_.company_defaults;
    own_.wip = account_set_by(company, {"WIP LABOR G/L", "WIP LABOR GL", "WIP G/L", "WIP GL"});
    own_.overhead = account_set_by(company, {"OVERHEAD G/L", "OVERHEAD GL"});
    if (!own_.overhead.gl) own_.overhead = company_account(company, rec::company::l_cost_of_goods);
    if (own_.wip.gl) return true;
    message(MSGF_NOTE | MSGF_LOG, "The setting WIP LABOR G/L names no account. Nothing was filed.");
    return false;
}

GL Ticket::usual_account() const
{
    const Record worker = this->employee();
    GL usual{};
    if (worker) GetSubrelGL(0, worker, rec::emp::wage_account, 1, &usual, nullptr);
    const Record account(rcredf(dbcur, usual.gl, gbl->glfile[dbcur]));  // it may have been deleted since
    return account ? usual : company_account(own_.company_defaults, rec::company::l_gross_wages);
}

bool Ticket::post_labour()
{
    const GL usual = usual_account();
    Making labour(dbcur, places::journal_documents);
    JournalMap map;
    for (u16 line = 1; line <= last_line(); ++line) {
        GL account = account_at(p_.p_GL, line);
        const i64 cost = cents_at(p_.p_JCS, line);
        if (!account.job || !cost) continue;
        if (!account.gl) account = usual;
        account.job = 0;
        const i64 paid = wage(work(line));
        const u16 first = map.add(cost, {{own_.wip.gl}, 0, 0, 0, 0, 0});
        const u16 second = map.add(-paid, account), third = map.add(paid - cost, own_.overhead);
        for (const u16 posted : {first, second, third})
            fdput(labour.record(), rec::gj::line, posted, std::to_string(posted).c_str());
        fdput(labour.record(), rec::gj::description, first,
              ("From timeticket dated:" + short_date(dttos(text_of(p_.p_DAY, line)))).c_str());
    }
    const Heading heading{dbcur, dttos(text_of(p_.p_DT)), TJ_JOURNAL, rlget(nullptr, p_.p_NM, 0), 0};
    if (!labour.post(map, heading) || !labour.keep(own_.Sgjno)) return false;
    rlput(own_.record, tt::labour_journal, 1, labour.address());
    return true;
}

bool Ticket::list_in_jobs(MMD* ticket, bool listed)
{
    std::set<DMA> jobs;
    for (u16 line = 1; line <= rllin(ticket, tt::line_job); ++line) jobs.insert(rlget(ticket, tt::line_job, line));
    return std::all_of(jobs.begin(), jobs.end(),
                       [&](DMA job) { return list_in(dbcur, job, rec::job::tickets, own_.address, listed); });
}

// The labour document goes with its entries; the next one gets its number.
bool Ticket::take_back(Fate)
{
    if (!list_in_jobs(own_.record, false)) return false;
    if (const Record labour = linked(dbcur, own_.record, tt::labour_journal))
        cpn(fdget(labour, rec::gj::number, 1), own_.Sgjno, 39);
    if (!delete_entries(*this)) return false;
    rlput(own_.record, tt::labour_journal, 1, 0);
    return true;
}

}  // namespace timecards
