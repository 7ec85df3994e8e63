// What an employee has worked, as he signs it. What he earns stands elsewhere.
#include <array>
#include <tuple>
#include "../../document/named.h"
#include "accounting.h"
#include "paper.h"
#include "rec/job.h"
#include "rec/tt.h"
#include "walk.h"

using namespace trade;
namespace tt = rec::tt;

namespace
{

// The order matters: kind_of returns an index into this list, Sheet::hours keeps one total per
// entry, and hours_word and hours_of_kind count the same entries from 1. A new or moved kind has
// to be followed up there, as their upper limit of 5 is written out.
constexpr std::array kinds_of_hours = {"Regular hours", "Overtime", "Double time", "Triple time", "Fixed amounts"};

struct Worked {
    std::vector<std::string> text;  // date, from, to, job, what was done, kind of hours
    i64 hours;                      // hundredths
};
struct Sheet {
    std::vector<Worked> lines;
    std::array<i64, kinds_of_hours.size()> hours{};
    u16 start = 0, end = 0;
};
// worked_by fills it and the functions at the end read it, so they need worked_by to have run
// before them on the same thread.
thread_local Sheet sheet;  // of the employee that is printed now

size_t kind_of(u32 pay_code)
{
    constexpr u32 amount = 0x1, overtime = 0x2, twice = 0x4, three_times = 0x8;
    // The first bit that matches decides, so 0x6 (overtime and twice) is overtime, 1. With none of
    // the four bits it is regular time, 0.
    return pay_code & amount ? 4 : pay_code & overtime ? 1 : pay_code & twice ? 2 : pay_code & three_times ? 3 : 0;
}

// Times as on the ticket's screen.
std::string as_shown(const std::string& time)
{
    return time.empty() ? "" : std::string(ctext(using_(20, "' :  '", nullptr, time.c_str(), nullptr)).line());
}

struct Asked {
    u16 start = 0, end = 0;
    bool is_final = false;
};

// The days on the screen of time tickets, where the sheet is printed from there.
Asked asked_by_screen()
{
    PWS *const pws = krt_pws(), *const opener = pws->parentPWS;
    if (!opener || !opener->screenMMD || cmpbn("TIMETICKET", opener->ScreenName)) return {};
    // The opener has to be current while its prompts are looked up, and pws is put back before the
    // return.
    PutPWS(opener);
    const auto shown = [](const char* label) {
        const u16 prompt = pmtlbl(label);
        return ctext(prompt > 1 ? fdget(nullptr, prompt, 1) : nullptr);
    };
    Asked asked;
    {
        const WithBits quiet(opener->G_control, GC_QUIET);
        asked = {dttos(shown("SD")), dttos(shown("ED")), shown("FI").line() == "Y"};
    }
    PutPWS(pws);
    return asked;
}

// That of the days asked for; else the one that is open, or that of his last days.
Record ticket_of(u16 dbcur, DMA name, const Asked& asked)
{
    Record best;
    const auto fits = [&](MMD* ticket) {
        const u16 start = fixget<u16>(ticket, tt::start);
        const bool has_days = start == asked.start && fixget<u16>(ticket, tt::end) == asked.end,
                   is_final = fixget<u16>(ticket, tt::status) & tt::f_fi;
        // Tuples compare from left to right: matching days outweigh the final mark, and that
        // outweighs a later start. With nothing asked, an unfinished ticket that starts on day 100
        // beats a final one of day 107.
        return std::tuple(has_days, is_final == asked.is_final, start);
    };
    for (Walk his(dbcur, gbl->ttix1[dbcur], name); const DMA at : his) {
        Record ticket(rcredf(dbcur, at, gbl->ttfile[dbcur]));
        // With >= the later ticket of the walk wins a tie. Records that could not be read are
        // passed over.
        if (ticket && (!best || fits(ticket) >= fits(best))) best = std::move(ticket);
    }
    return best;
}

}  // namespace

i16 worked_by(DMA name)
{
    const u16 dbcur = get_thread_dbcur();
    const Asked asked = asked_by_screen();
    // Emptied before the lookups, so that an early return leaves no lines of the employee before.
    sheet = {};
    payroll_check_for_admin();
    const Record worker(rcredf(dbcur, name, gbl->namefile[dbcur]));
    const Record ticket = worker ? ticket_of(dbcur, name, asked) : Record();
    if (!ticket || is_hidden_employee(worker)) return 0;
    sheet.start = fixget<u16>(ticket, tt::start);
    sheet.end = fixget<u16>(ticket, tt::end);
    // The longer of the two columns sets the end, so a line that lacks its date or its hours still
    // counts.
    for (u16 line = 1; line <= std::max(fdlin(ticket, tt::date), fdlin(ticket, tt::hours)); ++line) {
        const auto text = [&](int field) { return text_in(ticket, field, line); };
        const Record job(rcredf(dbcur, rlget(ticket, tt::line_job, line), gbl->jobfile[dbcur]));
        const size_t kind = kind_of(btflag(text(tt::pay_code).c_str()));
        const i64 hours = s8btd(text(tt::hours).c_str());
        sheet.hours[kind] += hours;
        sheet.lines.push_back(
            {{day_text(dttos(text(tt::date).c_str())), as_shown(text(tt::from)), as_shown(text(tt::to)),
              job ? text_in(job, rec::job::number) : "", text(tt::description), kind ? kinds_of_hours[kind] : ""},
             hours});
    }
    return i16(sheet.lines.size());
}

const char* worked_text(i16 line, i16 what)
{
    if (line == 0) return day_text(what == 1 ? sheet.start : sheet.end);
    const Worked* worked = at_line(sheet.lines, line);
    return worked ? line_on_paper(worked->text, what) : "";
}

i64 worked_hours(i16 line)
{
    if (const Worked* worked = at_line(sheet.lines, line)) return worked->hours;
    // A positive line that is not there has no hours; 0 or less falls through to the sum of all
    // kinds.
    if (line > 0) return 0;
    i64 sum = 0;
    for (const i64 hours : sheet.hours) sum += hours;
    return sum;
}

// Callers count kinds from 1, so 2 is "Overtime", which kind_of calls 1.
const char* hours_word(i16 kind) { return kind > 0 && kind <= 5 ? kinds_of_hours[size_t(kind) - 1] : ""; }
i64 hours_of_kind(i16 kind) { return kind > 0 && kind <= 5 ? sheet.hours[size_t(kind) - 1] : 0; }
