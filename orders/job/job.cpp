// The job as a whole: its table of prompts, an empty one, one from file, and the jobs it belongs to.
#include "job.h"
#include "rec/company.h"
#include "rec/name.h"

using namespace trade;

namespace job
{

using namespace slots;
namespace rj = rec::job;

static constexpr Prompt prompts[] = {
    {"NU:8", &Prompts::p_NO, once(text(rj::number))},
    {"TI", &Prompts::p_TI, text(rj::title)},
    {"DE", &Prompts::p_DE, text(rj::description)},
    {"OW:10", &Prompts::p_NM, name(rj::customer)},
    {"LO:13", &Prompts::p_LO, name(rj::lo)},
    {"AR:23", &Prompts::p_AR, name(rj::architect)},
    {"GC:25", &Prompts::p_GC, name(rj::gc)},
    {"ST", &Prompts::p_ST, name(rj::st)},
    {"MJ+1", &Prompts::p_MJ},
    {"SJ+1", &Prompts::p_SJ, once()},
    {"PT", &Prompts::p_PT, text(rj::comments)},
    {"PTX", &Prompts::p_PTX},
    {"BD", &Prompts::p_DT, day(rj::bd)},
    {"SD", once(day(rj::sd))},
    {"CD", once(day(rj::cd))},
    {"PA", &Prompts::p_PA},
    {"CA", &Prompts::p_CA, once()},
    {"PL", &Prompts::p_PL},
    {"IV", &Prompts::p_IV, once()},
    {"RE", &Prompts::p_RE, once()},
    {"PC", &Prompts::p_PC, once()},
    {"AC", &Prompts::p_AC, once()},
    {"AS", &Prompts::p_AS, once()},
    {"AP", &Prompts::p_AP, once()},
    {"GL:41+4", &Prompts::p_GL, account(rj::account)},
    {"TP", text(rj::tp)},
    {"IB", text(rj::ib)},
    {"FL:45", letters(rj::flags)},
    {"PDF", &Prompts::p_PDF, text(rj::document)},
    {"QO", &Prompts::p_QO, quantities(rj::est_quantity)},
    {"IN", &Prompts::p_IN, item(rj::est_item, 0)},
    {"DS", &Prompts::p_DS, text(rj::est_text)},
    {"PCD", text(rj::est_code)},
    {"UP", &Prompts::p_UP, numbers(rj::est_price)},
    {"XP", &Prompts::p_XP},
    {"PAR", &Prompts::p_PAR},
    {"LAB", &Prompts::p_LAB},
    {"OTH", &Prompts::p_OTH},
    {"EST", &Prompts::p_EST},
    {"TT", &Prompts::p_TT, once()},
    {"TTD", &Prompts::p_TTD, once()},
    {"TTH", &Prompts::p_TTH, once()},
    {"TTC", &Prompts::p_TTC, once()},
    {"TTA", &Prompts::p_TTA, once()},
    {"TTB", &Prompts::p_TTB, once()},
    {"GJ", &Prompts::p_GJ, once()},
    {"GJD", &Prompts::p_GJD, once()},
    {"GJC", &Prompts::p_GJC, once()},
    {"GJA", &Prompts::p_GJA, once()},
    {"GJB", &Prompts::p_GJB, once()},
    {"PI", &Prompts::p_PI, once()},
    {"PID", &Prompts::p_PID, once()},
    {"PIC", &Prompts::p_PIC, once()},
    {"PIA", &Prompts::p_PIA, once()},
    {"PIB", &Prompts::p_PIB, once()},
    {"PO", &Prompts::p_PO, once()},
    {"POR", &Prompts::p_POR, once()},
    {"SO", &Prompts::p_SO, once()},
    {"BA", &Prompts::p_BA, once()},
    {"TTX", &Prompts::p_TTX},
    {"TXD", &Prompts::p_TXD},
    {"TXH", &Prompts::p_TXH},
    {"TXC", &Prompts::p_TXC},
    {"TXA", &Prompts::p_TXA},
    {"TXB", &Prompts::p_TXB},
    {"GJX", &Prompts::p_GJX},
    {"GXD", &Prompts::p_GXD},
    {"GXQ", &Prompts::p_GXQ},
    {"GXC", &Prompts::p_GXC},
    {"GXA", &Prompts::p_GXA},
    {"GXB", &Prompts::p_GXB},
    {"PIX", &Prompts::p_PIX},
    {"PXD", &Prompts::p_PXD},
    {"PXC", &Prompts::p_PXC},
    {"PXA", &Prompts::p_PXA},
    {"PXB", &Prompts::p_PXB},
    {"BDT", &Prompts::p_BDT},
    {"BLN", &Prompts::p_BLN},
    {"BDC", &Prompts::p_BDC},
    {"BDS", &Prompts::p_BDS},
    {"BHR", &Prompts::p_BHR},
    {"BCS", &Prompts::p_BCS},
    {"BBA", &Prompts::p_BBA},
    {"BBL", &Prompts::p_BBL},
    {"LAR", &Prompts::p_LAR},
    {"INR", &Prompts::p_INR},
    {"PUR", &Prompts::p_PUR},
    {"BIR", &Prompts::p_BIR},
    {"SA", &Prompts::p_SA},
};
PROMPTS(prompts)

static constexpr Kind jobs = {
    .screen = "JOB",
    .file_name = "JOB",
    .title = "Job",
    .menu_title = "Job",
    .number_word = "job",
    .described = " - ",
    .print_kind = 4,
    .right = rights::jobs,
    .file = &GBL::jobfile,
    .index = &GBL::jobix1,
    .number = rj::number,
    .date = rj::bd,
    .party = rj::customer,
    .user = rj::user,
    .taken = Taken::refused,
};

Job::Job(PWS* p) : On(job::jobs, p) {}

void ini()
{
    PWS* pws = krt_pws();
    job_static& own = block_in(pws, &PWS::jobs, "9.0(A)", "JOB");
    if (cmpb(get_screen_name(0), jobs.screen) != 0) return;
    if (!start(pws, own, jobs.right)) return;
    Job m(pws);
    map_prompts(m, prompts);
    begin(m);
}

// ---- On the screen

// Amounts that the record keeps in its fixed part.
static constexpr struct {
    u16 Prompts::*prompt;
    int at;
} amounts[] = {{&Prompts::p_PA, rj::pa}, {&Prompts::p_CA, rj::ca}, {&Prompts::p_IV, rj::iv}, {&Prompts::p_RE, rj::re}};

void Job::put_defaults()
{
    set(pmtlbl("SD"), own_.dateS);
    begin_billing();
}

static void show_job(u16 dbcur, u16 prompt, u16 line, DMA address)
{
    const Record other(rcredf(dbcur, address, gbl->jobfile[dbcur]));
    if (!other) return;
    set_line(prompt, line, fdget(other, rj::number, 1));
    rlput(nullptr, prompt, line, address);
    set_line(u16(prompt + 1), line, fdget(other, rj::title, 1));
}

void Job::show_own()
{
    for (const auto& [prompt, relation] :
         {std::pair{p_.p_NM, rj::customer}, {p_.p_LO, rj::lo}, {p_.p_AR, rj::architect}, {p_.p_GC, rj::gc}})
        if (const Record name = linked(dbcur, own_.record, u16(relation)))
            set(u16(prompt + 1), fdget(name, rec::name::full_name, 1));
    show_job(dbcur, p_.p_MJ, 1, rlget(own_.record, rj::master, 1));
    u16 line = 0;
    for (u16 n = 1; n <= rllin(own_.record, rj::sub_jobs); ++n)
        if (const DMA part = rlget(own_.record, rj::sub_jobs, n); Record(rcredf(dbcur, part, file())))
            show_job(dbcur, p_.p_SJ, ++line, part);
    for (const auto& [prompt, at] : amounts)
        if (const i64 cents = fixget<i64>(own_.record, at)) put_cents(p_.*prompt, 0, cents);
    if (const i32 done = fixget<i32>(own_.record, rj::pc)) set(p_.p_PC, sltob(done));
}

void Job::shown()
{
    show_price();
    // The first change reads the job again; its comment is still being written on the page of its own.
    if (page(0) != comments_page || !own_.locked) own_.expanded = 0;
    begin_billing();
    show_estimate();
    const std::vector<Charge> charges = all_charges();
    show_charges(charges);
    show_orders();
    const u16 open_page = page(0);
    if (open_page == billing_page && !own_.IsDeleting) fill_billing_lines(charges);
    if (open_page >= details_page) show_details(Charge::Kind(open_page - details_page), charges);
}

std::string Job::described_by() const { return std::string(ctext(text_of(p_.p_TI)).line()); }

// ---- In lists

PickList Job::make_list() const
{
    return PickList(pws, {{"Number", COL_ID, 90}, {"Title", COL_TEXT, 200}, {"Customer", COL_TEXT, 160}});
}

void Job::list_row(PickList& list, DMA address, const Filed& filed)
{
    list.add(address, {fdget(filed.document, rj::number, 1), fdget(filed.document, rj::title, 1),
                       linked_name(dbcur, filed.document, rj::customer).c_str()});
}

// ---- Filing

bool Job::refuses()
{
    if (own_.expanded == p_.p_PT) close_comments();  // what was written there belongs to the job
    const std::string number(ctext(text_of(p_.p_NO)).line());
    if (number.find('+') != number.npos) return refuse(*this, p_.p_NO, "Plus is not allowed in the job number");
    if (number.find('.') != number.npos) return refuse(*this, p_.p_NO, "Dot is not allowed in the job number");
    if (taken_by(number.c_str())) return refuse(*this, p_.p_NO, "Job number has been used");
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_IN); ++line)
        if (lacks_item(*this, p_.p_IN, line)) return true;
    return false;
}

void Job::touches(Touched& t) const
{
    t.prompt(p_.p_MJ);
    t.relation(own_.record, rj::master);
}

// Whoever filed the same number since it was asked for has it: two jobs of one number would be charged for one another.
bool Job::number_was_taken() const
{
    for (Walk same(dbcur, index(), ctext(text_of(p_.p_NO))); const DMA other : same)
        if (other != own_.address) return true;
    return false;
}

bool Job::write_own()
{
    if (number_was_taken()) {
        message(MSGF_TIMED, "Job number has been used");
        return false;
    }
    for (const auto& [prompt, at] : amounts) fixput<i64>(own_.record, at, cents_at(p_.*prompt, 0));
    fixput<i64>(own_.record, rj::cost_shown, cents_at(p_.p_AS, 0));
    fixput<i64>(own_.record, rj::billed_shown, cents_at(p_.p_AP, 0));
    fixput<i32>(own_.record, rj::pc, sbtol(text_of(p_.p_PC)));
    rlput(own_.record, rj::account, 6, 0);  // a job's account belongs to no other job
    const DMA master = rlget(nullptr, p_.p_MJ, 1);
    rlput(own_.record, rj::master, 1, master);
    return !master || list_in(dbcur, master, rj::sub_jobs, own_.address, true);
}

bool Job::take_back(Fate)
{
    const DMA master = rlget(own_.record, rj::master, 1);
    return !master || list_in(dbcur, master, rj::sub_jobs, own_.address, false);
}

// Its documents would no longer say what they were for.
bool Job::objects(Fate)
{
    POSTING any;
    return krt_postings(dbcur, 0, own_.address, 0, &any, 1) && !user_agrees("Job has transactions. Delete anyway");
}

// What was charged to the one that is copied is not charged to the copy, nor do its changes add to the price.
void Job::keep_copy()
{
    begin_billing();
    show_price();
}

}  // namespace job
