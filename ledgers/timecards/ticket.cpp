// A time ticket: its table of prompts, how it is shown, found, filed and deleted.
#include "../../document/named.h"
#include "rec/company.h"
#include "rec/gj.h"
#include "rec/job.h"
#include "timecards.h"

using namespace trade;
using namespace document::slots;
namespace tt = rec::tt;

namespace timecards
{

static constexpr Prompt prompts[] = {
    {"NM:9", &Prompts::p_NM, entry_name()},
    {"SD:10", &Prompts::p_DT, day(tt::start)},
    {"ED:11", &Prompts::p_ED, day(tt::end)},
    {"#", &Prompts::p_POUND},
    {"FI:12?", &Prompts::p_FI, once(own())},
    {"CH:14?", &Prompts::p_CH, own()},
    {"FL:38?", &Prompts::p_FLAGS, once({As::nothing, Find::own_letters})},
    {"GJ?", &Prompts::p_GJ, once()},
    {"TH:36", &Prompts::p_TH, own()},
    {"TW?", &Prompts::p_TW},
    {"DT:16", &Prompts::p_DAY, {As::text, Find::day, tt::date}},
    {"WC:17", &Prompts::p_WC, text(tt::work_code)},
    {"CA", &Prompts::p_CA, {As::item, Find::item, tt::category}},
    {"TF:19", &Prompts::p_TF, text(tt::from)},
    {"TT:20", &Prompts::p_TT, text(tt::to)},
    {"UN:21", &Prompts::p_UN, numbers(tt::hours)},
    {"RT:22", &Prompts::p_RT, numbers(tt::rate)},
    {"CD:23", &Prompts::p_CD, text(tt::pay_code)},
    {"CW:24?", &Prompts::p_CW, text(tt::wage_code)},
    {"DS:25", &Prompts::p_DS, text(tt::description)},
    {"GL:27+5", &Prompts::p_GL, accounts(tt::line_account, tt::line_pc2, tt::line_pc3, tt::line_pc4, tt::line_job)},
    {"JCS", &Prompts::p_JCS, numbers(tt::cost)},
    {"JAM", &Prompts::p_JAM, numbers(tt::bill_amount)},
    {"JBD?", &Prompts::p_JBD, once_a_line({As::nothing, Find::day, tt::bill_date})},
    {"JBR?", &Prompts::p_JBR, once_a_line()},
    {"AD?", &Prompts::p_AD, text(tt::ad)},
};
PROMPTS(prompts)

static constexpr Kind tickets = {
    .screen = "TIMETICKET",
    .file_name = "TIMETICKET",
    .title = "Time ticket",
    .menu_title = "Time Ticket",
    .print_kind = HOT_NAME,
    .right = rights::time_tickets,
    .file = &GBL::ttfile,
    .index = &GBL::ttix1,
    .number = 0,  // known by the employee
    .date = tt::start,
    .party = tt::employee,
    .user = tt::user,
    .taken = Taken::refused,
    .entry_kind = TJ_JOURNAL,
};

Ticket::Ticket(PWS* p) : On(tickets, p) {}

// ---- Start

// "800/1200/4000": hours of a day before overtime and before double time, hours of a week before overtime.
static void read_limits(timecards_static& own)
{
    constexpr i64 never = INT64_MAX;
    uchar setting[100];
    std::string_view rest = ctext(get_pref(own.company_defaults, -1, "OVE", setting)).line();
    if (rest.empty()) rest = "800/1200/4000";
    for (i64* const limit : {&own.day_until_overtime, &own.day_until_double, &own.week_until_overtime}) {
        const size_t end = std::min(rest.find('/'), rest.size());
        *limit = s8btd(std::string(rest.substr(0, end)).c_str());
        if (*limit <= 0) *limit = never;
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

static void choose_decimals(PWS* pws, timecards_static& own)
{
    const u16 rate = pmtlbl("RT");
    own.rate_setting = u16(rate_setting(own.company_defaults));
    own.decimals = u16(rate_decimals(own.company_defaults, rate));
    if (own.decimals > 2) put_rate_decimals(pws, rate, own.decimals, own.decimals == 3 ? ">######.###" : ">#####.####");
}

// Taxes that end with a yearly sum would be withheld by the sums of last year.
static bool year_is_open(MMD* company)
{
    const std::string rebooked = text_in(company, rec::company::values, rec::company::l_ytd_rebooked),
                      year = std::string(ctext(stodt2000(gbl->G_sys_date)).line()).substr(4);
    if (rebooked.empty() || (rebooked.size() > 4 && rebooked.substr(4) == year)) return true;
    scrndspl(7);  // the notice needs a window
    message(MSGF_NOTE | MSGF_LOG,
            ("Employee YTD totals have not been rebooked for " + year +
             ". Use\rPayroll Maintenance, Rebook Employee YTD Totals to post\rthe year " + year +
             " now. Otherwise, withholdings based on\rcutoffs reached last year may be incorrect.")
                .c_str());
    return false;
}

void ini_G_timecards()
{
    PWS* pws = krt_pws();
    timecards_static& own = block_in(pws, &PWS::tts, "8.2(B)", "TIMECARDS");
    if (cmpb(get_screen_name(0), tickets.screen) != 0) return;
    if (!start_posted(pws, own, tickets.right)) return;
    payroll_check_for_admin();
    if (!year_is_open(own.company_defaults)) {
        pws->G_control |= GC_LEAVE;
        pws->G_1control |= GC1_START_REFUSED;
        fremod(std::exchange(own.company_defaults, nullptr));
        return;
    }
    read_limits(own);
    choose_decimals(pws, own);
    own.refile_warned = 0;
    own.wip = own.overhead = {};
    own.pmt.p_BV = own.pmt.p_PC = own.pmt.p_FL = 1;
    Ticket m(pws);
    map_prompts(m, prompts);
    own.pmt.p_NO = own.pmt.p_NM;
    begin_posted(m);
    pws->DatePrompt = own.pmt.p_DAY;
}

void Ticket::put_defaults()
{
    own_.typed_rate = own_.passed_hours = 0;
    own_.Sgjno[0] = 0;
}

// Tickets that follow one another are about the same days.
void Ticket::put_further_defaults()
{
    set(p_.p_ED, own_.Send[0] ? ctext(own_.Send) : ctext(stodt2000(gbl->G_sys_date)));
}

// ---- Showing

std::string without_century(const uchar* date)
{
    std::string text(ctext(date).line());
    if (text.size() == 8) text.erase(4, 2);
    return text;
}

void Ticket::show_own()
{
    own_.typed_rate = 0;
    const Record name(rcredf(dbcur, rlget(own_.record, tt::employee, 1), gbl->namefile[dbcur]));
    own_.bad_name = !name;
    if (name) {
        set_name(p_.p_NM, 0, name);
        set(p_.p_POUND, address_line(name).c_str());
    }
    const auto show_link = [&](u16 prompt_number, u16 relation) {
        const Record record = on_screen(prompt_number) ? linked(dbcur, own_.record, relation) : Record();
        if (record) set_link(prompt_number, 0, fdget(record, 1, 1), record->MMD_RCD->RCD_mlDMA);
    };
    show_link(p_.p_GJ, tt::labour_journal);
    show_link(p_.p_CH, tt::job);
    const u16 flags = fixget<u16>(own_.record, tt::status);
    if (flags && on_screen(p_.p_FLAGS)) set(p_.p_FLAGS, flagtb(flags));
    if (flags & tt::f_fi && on_screen(p_.p_FI)) set(p_.p_FI, "Y");
}

// Rates that were filed with other decimals than the company has now.
static void convert_rates(u16 column, u16 flags, int decimals)
{
    const int filed = flags & tt::f_rate4 ? 4 : flags & tt::f_rate3 ? 3 : 2;
    for (u16 line = 1; filed != decimals && line <= fdlin(nullptr, column); ++line) {
        const uchar* const text = text_of(column, line);
        if (is_blank(text)) continue;
        set_line(column, line, std::to_string(in_other_decimals(s8btd(text), filed, decimals)).c_str());
    }
}

void Ticket::shown()
{
    convert_rates(p_.p_RT, fixget<u16>(own_.record, tt::status), own_.decimals);
    for (u16 line = 1; line <= last_line(); ++line) {
        set_line(p_.p_DAY, line, without_century(text_of(p_.p_DAY, line)).c_str());
        if (!rlget(nullptr, p_.p_CA, line)) set_line(p_.p_CA, line, fdget(own_.record, tt::work_code, line));
    }
    show_billed(own_.record, billed_hours, billed_columns());
    add_up();
}

std::string Ticket::described_by() const { return short_date(dttos(text_of(p_.p_DT))); }

// ---- Finding

// Tickets stand in the order of their employees' addresses.
std::string Ticket::place_in_index() const
{
    const DMA name = rlget(own_.record, tt::employee, 1);
    return own_.record ? std::string(reinterpret_cast<const char*>(&name), sizeof name) : std::string();
}

bool Ticket::is_hidden(MMD* ticket) const
{
    const Record name = linked(dbcur, ticket, tt::employee);
    return name && is_hidden_employee(name);
}

PickList Ticket::make_list() const
{
    return PickList(
        pws,
        {{"ID No.", COL_ID, 110}, {"Name", COL_TEXT, 200}, {"Start Date", COL_DATE, 90}, {"End Date", COL_DATE, 90}});
}

void Ticket::list_row(PickList& list, DMA address, const Filed& filed)
{
    const Record name = linked(dbcur, filed.document, tt::employee);
    const auto text = [&name](int field) { return name ? text_in(name, field) : std::string(); };
    const auto date = [&filed](int at) {
        uchar shown[12];
        return std::string(
            ctext(using_(11, "' /  /   '", shown, stodt2000(fixget<u16>(filed.document, at)), nullptr)).line());
    };
    list.add(address, {text(rec::name::id).c_str(), text(rec::name::full_name).c_str(), date(tt::start).c_str(),
                       date(tt::end).c_str()});
}

i32 Ticket::search_own(const Filed& filed, u16 prompt_number)
{
    MMD* const ticket = filed.document;
    KeyTest key(own_.sr, dbcur);
    const u16 flags = fixget<u16>(ticket, tt::status);
    if (prompt_number == p_.p_FLAGS) return key.flags(flags);
    if (prompt_number == p_.p_FI) return key.text(reinterpret_cast<const uchar*>(flags & tt::f_fi ? "Y" : ""), 0);
    if (prompt_number == p_.p_CH) {
        const Record job = linked(dbcur, ticket, tt::job);
        return key.text(job ? fdget(job, rec::job::number, 1) : nullptr, 0);
    }
    i64 hours = 0;
    for (u16 line = 1; line <= fdlin(ticket, tt::hours); ++line) hours += s8btd(fdget(ticket, tt::hours, line));
    return key.number(hours);
}

// ---- Filing

bool Ticket::refuses()
{
    if (is_blank(text_of(p_.p_NM))) return refuse(*this, p_.p_NM, "Name error: the employee is missing");
    if (has_old_decimals(dbcur, own_.rate_setting)) return true;
    if (own_.record && fixget<u16>(own_.record, tt::status) & tt::f_paid && !std::exchange(own_.refile_warned, u16(1)))
        message(MSGF_NOTE | MSGF_LOG, "You MUST refile the paycheck\nafter altering the timeticket");
    if (dttos(text_of(p_.p_ED)) < dttos(text_of(p_.p_DT))) return refuse(*this, p_.p_ED, "Date error");
    for (u16 line = 1; line <= last_line(); ++line)
        if (!is_blank(text_of(p_.p_TT, line)) && minutes_worked(line) <= 0)
            return refuse(*this, p_.p_TT, "Time error", line);
    ask_about_passed();
    if (Posted::refuses() || keeps_billed_lines(*this, billed_hours, billed_columns())) return true;
    return charges_jobs() && !finds_accounts();
}

bool Ticket::period_allows_filing() { return (!own_.entry && !charges_jobs()) || Posted::period_allows_filing(); }

// A line that was begun and then left.
void Ticket::empty_lines()
{
    const u16 last = last_line();
    const Work left = work(last);
    if (!last || left.hours || left.rate) return;
    for (const u16 column : columns()) remove_line({column, column}, last);
}

void Ticket::touches(Touched& t) const
{
    Posted::touches(t);
    t.relation(own_.record, tt::line_job);
    t.prompt(u16(p_.p_GL + 5));
}

bool Ticket::write_own()
{
    MMD* const ticket = own_.record;
    const DMA name = rlget(nullptr, p_.p_NM, 0);
    const DMA other = open_ticket_of(dbcur, name);
    const bool is_final = on_screen(p_.p_FI) && text_of(p_.p_FI)[0] == 'Y';
    if (other && other != own_.address && !is_final) {  // filed by another clerk meanwhile
        message(MSGF_NOTE | MSGF_LOG, "This employee has another time ticket. Nothing was filed.");
        return false;
    }
    rlput(ticket, tt::employee, 1, name);
    if (on_screen(p_.p_CH)) rlput(ticket, tt::job, 1, rlget(nullptr, p_.p_CH, 0));
    store_billed(ticket, billed_hours, billed_columns());
    u16 flags = on_screen(p_.p_FLAGS) ? u16(btflag(text_of(p_.p_FLAGS))) : fixget<u16>(ticket, tt::status);
    flags &= u16(~(tt::f_rate3 | tt::f_rate4));
    flags |= own_.decimals == 3 ? tt::f_rate3 : own_.decimals == 4 ? tt::f_rate4 : 0;
    if (on_screen(p_.p_FI)) flags = u16((flags & ~tt::f_fi) | (text_of(p_.p_FI)[0] == 'Y' ? tt::f_fi : 0));
    fixput<u16>(ticket, tt::status, flags);
    return list_in_jobs(ticket, true) && (!charges_jobs() || post_labour());
}

// ---- Deleting

const Ending* Ticket::choose_ending()
{
    if (fixget<u16>(own_.record, tt::status) & tt::f_paid)
        message(MSGF_NOTE | MSGF_LOG, "You MUST refile the paycheck\nafter deleting the timeticket");
    if (own_.entry && !period_allows(fixget<u16>(own_.entry, rec::tj::date), "Date", "delete")) return nullptr;
    if (!(noyes(MSGF_BOX, "Delete this record") & 0xFF)) return nullptr;
    return stays_as_billed(dbcur, own_.record, billed_hours, deletes.fate) ? nullptr : &deletes;
}

}  // namespace timecards
