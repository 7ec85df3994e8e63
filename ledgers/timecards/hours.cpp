// Hours and what they come to: totals, overtime and double time, what a line costs its job.
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../trade/pricing.h"
#include "rec/inv.h"
#include "rec/tt.h"
#include "timecards.h"

using namespace trade;

namespace timecards
{

constexpr u32 AMOUNT = 0x1, OVERTIME = 0x2, DOUBLE_TIME = 0x4, TRIPLE_TIME = 0x8, NO_RATE = 0x400;  // pay codes
constexpr u32 WITHOUT_HOURS = 0xFF0;
constexpr i64 ONE = 100;  // hours have two decimals

// ---- Lines

i64 Work::factor() const
{
    return pay_code & OVERTIME ? 15 : pay_code & DOUBLE_TIME ? 20 : pay_code & TRIPLE_TIME ? 30 : 10;
}

bool Work::is_regular() const { return !(pay_code & (AMOUNT | OVERTIME | DOUBLE_TIME | TRIPLE_TIME | NO_RATE)); }
bool Work::is_overtime() const { return pay_code & OVERTIME && !(pay_code & AMOUNT); }

bool Work::is_salary(const Wages& paid) const { return pay_code & AMOUNT && paid.salary && rate == paid.salary; }

// Some codes make the rate an amount.
i64 Work::quantity() const { return pay_code & AMOUNT || (!has_hours && pay_code & WITHOUT_HOURS) ? ONE : hours; }

std::vector<u16> Ticket::columns() const
{
    std::vector<u16> found;
    for (const u16 column : {p_.p_DAY, p_.p_TF, p_.p_TT, p_.p_UN, p_.p_RT, p_.p_CD, p_.p_WC, p_.p_CA, p_.p_CW, p_.p_DS,
                             p_.p_AD, p_.p_JCS, p_.p_JAM, p_.p_JBD, p_.p_JBR})
        if (on_screen(column)) found.push_back(column);
    for (u16 i = 0; i < 6; ++i) found.push_back(u16(p_.p_GL + i));
    return found;
}

u16 Ticket::last_line() const
{
    return std::max({fdlin(nullptr, p_.p_DAY), fdlin(nullptr, p_.p_UN), fdlin(nullptr, p_.p_RT)});
}

Work Ticket::work(u16 line) const
{
    const uchar* const hours = text_of(p_.p_UN, line);
    Work work;
    work.has_hours = !is_blank(hours);
    work.hours = s8btd(hours);
    work.rate = s8btd(text_of(p_.p_RT, line));
    work.pay_code = btflag(std::string(ctext(text_of(p_.p_CD, line)).line()).c_str());  // not those of later lines
    work.day = dttos(text_of(p_.p_DAY, line));
    return work;
}

i64 Ticket::scale() const { return in_rate_decimals(1, own_.decimals); }

i64 Ticket::wage(const Work& work) const { return share(work.rate, work.quantity(), ONE * scale()); }

// ---- Sums

// It still stands while its functions run.
u16 Ticket::deleted_line() const { return pws->G_action == EXIT_DELETE_LINE ? pws->G_fldlin : u16(0); }

void Ticket::add_up()
{
    const u16 deleted = deleted_line();
    if (deleted > 1) value_salary();
    i64 hours = 0, cents = 0;
    for (u16 line = 1; line <= last_line(); ++line) {
        if (line == deleted) continue;
        const Work one = work(line);
        hours += one.hours;
        cents += wage(one);
    }
    put_cents(p_.p_TH, 1, hours, "0");
    if (on_screen(p_.p_TW)) put_cents(p_.p_TW, 1, cents, "0");
}

void Ticket::double_line()
{
    if (pws->G_action == EXIT_DELETE_LINE) return add_up();  // whatever column the cursor is in
    if (!wants_double(pws, {p_.p_DAY, std::max(p_.p_JAM, u16(p_.p_GL + 5))})) return;
    for (const u16 column : columns()) double_columns(own_, {column, column}, pws->G_fldlin);
    value_salary();
    add_up();
}

// A salary stands on the first line. Those that stand below without a rate are paid with it.
static i64 hours_with_salary(MMD* ticket, u16 hours, u16 rates, u16 deleted)
{
    i64 sum = 0;
    for (u16 line = 2; line <= fdlin(ticket, hours); ++line)
        if (line != deleted && !s8btd(fdget(ticket, rates, line))) sum += s8btd(fdget(ticket, hours, line));
    return sum;
}

// Of the first line's hours, which may be all that it pays or only those that are not told below.
static i64 left_of_salary(const Wages& paid, i64 hours, i64 below)
{
    return std::clamp<i64>(std::max(hours, paid.salary_hours) - below, 0, hours);
}

bool Ticket::is_salary(u16 line, const Wages& paid) const
{
    const Work one = work(line);
    return line == 1 && one.hours && one.is_salary(paid);
}

void Ticket::value_salary()
{
    if (is_salary(1, wages())) value(1);
}

// With a burden an hour costs the same whatever is paid for it, but for the premium of overtime; without one, and
// without hours, the job costs what is paid.
void Ticket::value(u16 line)
{
    Work one = work(line);
    const Wages paid = wages();
    const bool has_salary = is_salary(line, paid);
    const i64 below = has_salary ? hours_with_salary(nullptr, p_.p_UN, p_.p_RT, deleted_line()) : 0;
    if (has_salary) one.hours = left_of_salary(paid, one.hours, below);
    const i64 base = share(one.rate, 10, one.factor());
    const i64 hour = one.rate || paid.burdened ? paid.burdened : paid.of_salary;
    const i64 cost = hour && one.hours ? share(one.hours, one.rate - base + hour, ONE * scale())
                     : has_salary      ? std::max<i64>(wage(one) - share(below, paid.of_salary, ONE * scale()), 0)
                                       : wage(one);
    i64 billed_at = paid.billed_at;
    const Record category(rcredf(dbcur, rlget(nullptr, p_.p_CA, line), gbl->invfile[dbcur]));
    if (category && !billed_at) billed_at = share(trade::usual_price(dbcur, category), 1, 100);
    put_cents(p_.p_JCS, line, cost, "0");
    if (line > 1) value_salary();
    if (was_typed(p_.p_JAM, line)) return;  // as was agreed
    const u16 filed = line_on_file(list_of(p_.p_UN), line);
    const i64 filed_hours = s8btd(fdget(own_.record, rec::tt::hours, filed)),
              filed_at = s8btd(fdget(own_.record, rec::tt::bill_amount, filed));
    const auto was_agreed = [&] {  // hours of a salary follow those below
        const i64 below_then = hours_with_salary(own_.record, rec::tt::hours, rec::tt::rate, 0);
        return filed_at != share(billed_at, left_of_salary(paid, filed_hours, below_then), ONE);
    };
    const bool is_as_filed = filed && (has_salary ? was_agreed() : filed_hours == one.hours) &&
                             rlget(own_.record, rec::tt::category, filed) == rlget(nullptr, p_.p_CA, line) &&
                             rlget(own_.record, rec::tt::employee, 1) == rlget(nullptr, p_.p_NM, 0);
    put_cents(p_.p_JAM, line, is_as_filed ? filed_at : share(billed_at, one.hours, ONE));
}

// ---- Overtime

void Ticket::put_usual_rate(u16 line)
{
    const Work one = work(line);
    if (one.pay_code & NO_RATE || one.rate) return;
    const Wages paid = wages();
    if (line == 1 && paid.salary && !own_.typed_rate) {  // the whole of it, whatever hours it was worked in
        const std::string worked = text_in(nullptr, p_.p_UN, line);
        put_cents(p_.p_UN, line, paid.salary_hours);
        note_proposed(p_.p_UN, line);
        note_converted(p_.p_UN, line, worked.c_str());
        set_line(p_.p_CD, line, flagtb(AMOUNT));
        put_cents(p_.p_RT, line, paid.salary);
        return;
    }
    const i64 rate = own_.typed_rate ? own_.typed_rate : paid.rate;
    if (rate) put_cents(p_.p_RT, line, share(rate, one.factor(), 10));
}

// Who was typed by mistake leaves the hours that were worked, but not what he is paid for them, nor those of a salary.
// Rates that were typed stay, and what is paid more for its work is that for him, too.
void Ticket::pay_instead(const Wages& before)
{
    const std::string title = wages().description;
    for (u16 line = 1; line <= last_line(); ++line) {
        if (!before.description.empty() && text_in(nullptr, p_.p_DS, line) == before.description)
            set_line(p_.p_DS, line, title.c_str());
        const Work one = work(line);
        const bool was_salary = one.is_salary(before);
        const Record category(rcredf(dbcur, rlget(nullptr, p_.p_CA, line), gbl->invfile[dbcur]));
        const bool is_usual = one.rate == share(before.rate, one.factor(), 10);  // a salary has no rate
        const bool had_no_rate = was_salary || (is_usual && !one.rate),
                   is_own_work = category && text_in(category, rec::inv::number) == before.category;
        const i64 by_work = category ? rate_by(category, before).value_or(0) : 0;
        const bool is_by_work = had_no_rate ? category && !is_own_work
                                            : !is_usual && !was_typed(p_.p_RT, line) && by_work &&
                                                  one.rate == share(by_work, one.factor(), 10);
        if (!was_salary && !is_usual && !is_by_work) continue;
        set_line(p_.p_RT, line, "");
        if (was_salary) set_line(p_.p_CD, line, "");
        if (was_salary && was_proposed(p_.p_UN, line)) set_line(p_.p_UN, line, converted_from(p_.p_UN, line).c_str());
        put_usual_rate(line);
        if (const auto rate =
                is_by_work && !(work(line).pay_code & (AMOUNT | NO_RATE)) ? rate_by(category, wages()) : std::nullopt) {
            put_cents(p_.p_RT, line, share(*rate, one.factor(), 10));
            note_proposed(p_.p_RT, line);
        }
        if (!was_salary && one.has_hours) put_cents(p_.p_UN, line, one.hours);  // they were worked, whatever he is paid
        value(line);
    }
    add_up();
}

// Hours beyond the limit become a line of their own behind this one, or take its place.
void Ticket::make_overtime_line(u16 line, i64 hours, i64 factor, u32 pay_code)
{
    const Work before = work(line);
    const i64 left = before.hours - hours;
    const u16 added = u16(line + 1);
    for (const u16 column : columns()) open_line({column, column}, added);
    const u16 same[] = {p_.p_DAY, p_.p_WC, p_.p_CA, p_.p_CW, p_.p_GL};
    const u16 same_when_alone[] = {p_.p_TF, p_.p_TT, p_.p_DS, p_.p_JBD, p_.p_JBR};
    const auto copy = [line, added](u16 column) {
        if (!on_screen(column)) return;
        const std::string text(ctext(text_of(column, line)).line());
        set_line(column, added, text.c_str());
    };
    for (const u16 column : same) copy(column);
    if (!left) {
        for (const u16 column : same_when_alone) copy(column);
        if (on_screen(p_.p_JBD)) rlput(nullptr, p_.p_JBD, added, rlget(nullptr, p_.p_JBD, line));
        if (was_typed(p_.p_UN, line)) note_typed(p_.p_UN, added);
    }
    rlput(nullptr, p_.p_CA, added, rlget(nullptr, p_.p_CA, line));
    for (u16 i = 0; i < 6; ++i) rlput(nullptr, u16(p_.p_GL + i), added, rlget(nullptr, u16(p_.p_GL + i), line));
    put_cents(p_.p_UN, line, left);
    put_cents(p_.p_UN, added, hours);
    put_cents(p_.p_RT, added, share(before.rate, factor, before.factor()));
    set_line(p_.p_CD, added, flagtb(pay_code));
    value(line);
    value(added);
    if (!left)
        for (const u16 column : columns()) remove_line({column, column}, line);
}

// Midnight ends a day, but work that starts with it begins the next one.
static i32 minutes_between(u16 from, u16 to)
{
    constexpr u16 midnight = 1440;
    return i32(to) - from % midnight;
}

static i64 hours_between(u16 from, u16 to) { return share(std::max(minutes_between(from, to), 0), ONE, 60); }

bool Ticket::is_overtime_on(u16 day, u16 line) const
{
    const Work one = work(line);
    const bool has_times = !is_blank(text_of(p_.p_TF, line)) || !is_blank(text_of(p_.p_TT, line));
    return one.day == day && one.factor() != 10 && !has_times;
}

bool Ticket::is_overtime_of(u16 line, u16 below) const { return is_overtime_on(work(line).day, below); }

// Other work of that day, which was overtime altogether, has words of its own, or its hours were typed.
std::vector<u16> Ticket::split_off(u16 line, u16 day) const
{
    std::vector<u16> found;
    for (u16 below = u16(line + 1); work(line).factor() == 10 && is_overtime_on(day, below); ++below)
        if (is_blank(text_of(p_.p_DS, below)) && !was_typed(p_.p_UN, below)) found.push_back(below);
    return found;
}

// It is paid by the rate of the line that it came from, unless somebody has said otherwise.
void Ticket::follow_rate(u16 line, i64 before)
{
    const Work own = work(line);
    if (own.factor() != 10 || own.rate == before) return;
    for (u16 below = u16(line + 1); is_overtime_of(line, below); ++below) {
        const Work one = work(below);
        if (one.rate != share(before, one.factor(), 10)) continue;
        put_cents(p_.p_RT, below, share(own.rate, one.factor(), 10));
        value(below);
    }
}

// The account is typed behind the hours, when their overtime has its line already: it was done for the same job.
void Ticket::follow_account(u16 line, const std::string& before)
{
    for (const u16 below : split_off(line, work(line).day))
        if (!was_typed(p_.p_GL, below) && account_text(account_at(p_.p_GL, below)) == before)
            set_account(p_.p_GL, below, account_at(p_.p_GL, line));
}

// Whoever types on means the next day, and not the overtime that was made of this one.
void Ticket::pass_overtime(u16 line)
{
    u16 next = u16(line + 1);
    while (is_overtime_of(line, next) && !line_on_file(list_of(p_.p_UN), next)) ++next;
    if (next > line + 1) go_to(pws, p_.p_DAY, next);
}

// Times that are corrected bring all their hours again, also those that became overtime lines behind this one.
void Ticket::take_back_overtime(u16 line, i64 hours_before)
{
    i64 left = hours_before - work(line).hours;
    u16 last = line;
    while (left > 0) {
        if (!is_overtime_of(line, u16(last + 1))) return;
        left -= work(++last).hours;
    }
    for (; !left && last > line; --last)
        for (const u16 column : columns()) remove_line({column, column}, last);
}

// Hours before overtime on the day of that line, and in its week, and the day's overtime.
Ticket::Worked Ticket::worked_with(u16 line) const
{
    const u16 start = dttos(text_of(p_.p_DT));
    const auto week_of = [start](const Work& one) {  // days before its start belong to earlier weeks
        const i32 days = i32(one.day) - start;
        return (days < 0 ? days - 6 : days) / 7;
    };
    const Work now = work(line);
    Worked sum;
    for (u16 n = 1; n <= last_line(); ++n) {
        const Work one = work(n);
        if (one.is_regular()) {
            if (one.day == now.day) sum.day += one.quantity();
            if (week_of(one) == week_of(now)) sum.week += one.quantity();
        } else if (one.day == now.day && one.pay_code & OVERTIME) {
            sum.overtime += one.quantity();
        }
    }
    return sum;
}

// More than is left before overtime are all the hours of that line: what was split off of fewer, or more, is in them.
void Ticket::take_in_overtime(u16 line, i64 hours_before)
{
    const Work own = work(line);
    const Worked sum = worked_with(line);
    const bool is_over = sum.day > own_.day_until_overtime || sum.week > own_.week_until_overtime;
    if (own.hours <= hours_before || !is_over) return;
    const std::string account = account_text(account_at(p_.p_GL, line));
    u16 last = line;
    for (const u16 below : split_off(line, own.day))  // on file only its account tells that it was for another job
        if (below == last + 1 && account_text(account_at(p_.p_GL, below)) == account) last = below;
    for (; last > line; --last)
        for (const u16 column : columns()) remove_line({column, column}, last);
}

// Asked again each time the hours are left, until the clerk agrees.
bool Ticket::propose_overtime(u16 line)
{
    const Work now = work(line);
    auto [day, week, overtime] = worked_with(line);
    const bool regular = now.is_regular();
    if (!regular && !now.is_overtime()) return false;
    const Wages paid = wages();
    if (paid.salary && !now.rate) return false;  // it is paid for, however long the day was
    const u32 own_code = paid.pay_code;
    i64 left = now.hours;
    bool made = false;
    u16 from = line;
    const auto offer = [&](i64 excess, const char* question, i64 factor, u32 code) {
        excess = std::min(excess, left);  // what the lines before are over was declined there
        if (excess <= 0 || !(noyes(MSGF_BOX, question) & 0xFF)) return false;
        left -= excess;
        day -= excess;
        week -= excess;
        make_overtime_line(from, excess, factor, own_code | code);
        return made = true;
    };
    offer(day + overtime - own_.day_until_double, "Doubletime this date - make O/T line", 20, DOUBLE_TIME);
    if (!regular) return made;
    offer(day - own_.day_until_overtime, "Overtime this date - make O/T line", 15, OVERTIME);
    offer(week - own_.week_until_overtime, "Overtime this week - make O/T line", 15, OVERTIME);
    return made;
}

// The cursor stays on its line when one is added above.
void Ticket::ask_about_passed()
{
    const u16 line = std::exchange(own_.passed_hours, u16(0)), lines = last_line();
    if (!line || line > lines || !propose_overtime(line)) return;
    if (pws->G_fldlin > line) pws->G_fldlin = u16(pws->G_fldlin + last_line() - lines);
    add_up();
}

// ---- Prompts of days and times

void Ticket::enter_day()
{
    const u16 line = pws->G_fldlin;
    if (is_looked_for(*this)) return;
    if (pws->G_prompt == p_.p_DT) return enter_own_day(*this);
    if (change_refused(*this)) return;
    if (pws->G_prompt == p_.p_ED) {
        if (!check_date(pws->G_kout)) return;
        stodt2000(dttos(pws->G_kout), own_.Send);
        if (dttos(own_.Send) < dttos(text_of(p_.p_DT))) message(MSGF_TIMED, "End Date can't be less than Start Date");
        return;
    }
    if (pws->G_action == EXIT_DELETE_LINE) return add_up();
    const bool begins = is_blank(text_of(p_.p_DAY, line)) && rlget(nullptr, p_.p_NM, 0);
    if (!(pws->G_control & GC_CHANGED) && (!begins || !begin_change(*this))) return;
    enter_line_date(line);
    if (const u16 before = dttos(pws->G_old_kout))
        for (const u16 below : split_off(line, before))
            set_line(p_.p_DAY, below, text_in(nullptr, p_.p_DAY, line).c_str());
    if (is_blank(text_of(p_.p_UN, line))) begin_line(line);
}

// A day without its year has that of the one typed last: on a ticket over New Year, that of the week's end. Whatever year
// stands there, the day nearest to the ticket's first one is meant.
static std::string in_year_of(const std::string& date, u16 start)
{
    constexpr int year = 365;
    const auto distance = [start](const std::string& day) { return std::abs(i32(dttos(day.c_str())) - start); };
    if (date.size() != 6 || !start) return date;
    std::string nearest = date;
    for (const int days : {-year, 0, year}) {
        const std::string other = date.substr(0, 4) + without_century(stodt2000(u16(start + days))).substr(4);
        if (distance(other) < distance(nearest)) nearest = other;
    }
    return nearest;
}

// Today, or where the ticket begins, when it is for other days.
std::string Ticket::usual_day() const
{
    const u16 start = dttos(text_of(p_.p_DT)), end = dttos(text_of(p_.p_ED)), today = gbl->G_sys_date;
    const bool is_for_today = !start || !end || (today >= start && today <= end);
    return reinterpret_cast<const char*>(stodt(is_for_today ? today : start));
}

void Ticket::enter_line_date(u16 line)
{
    std::string date = in_year_of(without_century(text_of(p_.p_DAY, line)), dttos(text_of(p_.p_DT)));
    if (date.empty() && line > 1) date = without_century(text_of(p_.p_DAY, u16(line - 1)));
    set_line(p_.p_DAY, line, (date.empty() ? usual_day() : date).c_str());
}

void Ticket::put_work(u16 line, MMD* category)
{
    set_link(p_.p_CA, line, fdget(category, rec::inv::number, 1), category->MMD_RCD->RCD_mlDMA);
    const std::string code = work_code(category);
    if (!code.empty() && is_blank(text_of(p_.p_WC, line))) set_line(p_.p_WC, line, code.c_str());
}

// As the line above; the first one as the employee's record says.
void Ticket::begin_line(u16 line)
{
    const Wages usual = wages();
    if (!usual.description.empty() && is_blank(text_of(p_.p_DS, line)))
        set_line(p_.p_DS, line, usual.description.c_str());
    if (const Record category = is_blank(text_of(p_.p_CA, line)) ? category_named(usual.category) : Record())
        put_work(line, category);
    if (rlget(nullptr, p_.p_GL, line)) return;
    set_account(p_.p_GL, line, line > 1 ? account_at(p_.p_GL, u16(line - 1)) : usual.account);
    if (line > 1) go_on_with_work(line, usual);
}

// Whose job goes on is billed for the same kind of work, or the next day would bring in only what it costs. What is paid
// more, as at night, is said for each day.
void Ticket::go_on_with_work(u16 line, const Wages& paid)
{
    const Record category(rcredf(dbcur, rlget(nullptr, p_.p_CA, u16(line - 1)), gbl->invfile[dbcur]));
    const bool has_work = !is_blank(text_of(p_.p_CA, line)) || !is_blank(text_of(p_.p_WC, line));
    if (!category || has_work || !account_at(p_.p_GL, line).job) return;
    if (rate_by(category, paid).value_or(paid.rate) == paid.rate) put_work(line, category);
}

// "P" behind the digits, or a plus, means the afternoon.
static bool ends_with_letter(const PWS* pws)
{
    const uchar key = uchar(pws->G_lastkey);
    return key && strchr("+-Pp", key);
}

static u16 typed_time(const PWS* pws)
{
    const std::string typed(ctext(pws->G_kout).line());
    return tmtos(((ends_with_letter(pws) ? "P" : "") + typed).c_str());
}

i32 Ticket::minutes_worked(u16 line) const
{
    return minutes_between(tmtos(text_of(p_.p_TF, line)), tmtos(text_of(p_.p_TT, line)));
}

// Whoever clicks on, or presses F10, leaves the hours as well, or never comes to them behind the times.
static bool passes_hours(const PWS* pws)
{
    return (pws->G_action == EXIT_PRESS || pws->G_action == EXIT_KEY) && !leads_elsewhere(pws);
}

// Hours that are only passed by propose overtime once more, and with Enter who has a salary gets it. A ticket that is
// looked at stays as it is.
bool Ticket::goes_on_from_hours(u16 line) const
{
    if (own_.record && !own_.locked) return false;
    const bool enters = pws->G_action == EXIT_ENTER;
    if (!is_blank(text_of(p_.p_UN, line))) return enters || passes_hours(pws);
    return enters && line == 1 && wages().salary;
}

void Ticket::enter_time()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (is_looked_for(*this, p_.p_GL, p_.p_UN) || change_refused(*this)) return;
    if (pws->G_action == EXIT_DELETE_LINE) {
        own_.passed_hours = 0;
        return add_up();
    }
    if (!(pws->G_control & GC_CHANGED) && (column != p_.p_UN || !goes_on_from_hours(line))) return;
    if (column != p_.p_UN) {
        const u16 typed = typed_time(pws);
        const bool has_text = pws->G_kout[0];
        const u16 before = tmtos(pws->G_old_kout);
        if (has_text) set_line(column, line, stotm(typed));
        const u16 from = tmtos(text_of(p_.p_TF, line)), to = tmtos(text_of(p_.p_TT, line));
        if (column == p_.p_TT && (from || to) && minutes_between(from, to) <= 0 && has_text) {
            message(MSGF_TIMED, "Time To must be later than Time From");
            return;
        }
        take_back_overtime(line, column == p_.p_TT ? hours_between(from, before) : hours_between(before, to));
        put_cents(p_.p_UN, line, hours_between(from, to));
    } else if (pws->G_control & GC_CHANGED) {
        take_in_overtime(line, s8btd(pws->G_old_kout));
    }
    if (is_blank(text_of(p_.p_DAY, line))) enter_line_date(line);
    begin_line(line);
    put_usual_rate(line);
    bool made = false;
    if (own_.passed_hours == line) own_.passed_hours = 0;
    if (column == p_.p_UN || passes_hours(pws)) {
        made = propose_overtime(line);
        if (!made && is_blank(text_of(p_.p_CD, line)))
            if (const u32 code = wages().pay_code) set_line(p_.p_CD, line, flagtb(code));
    }
    value(line);
    add_up();
    if (!made && column == p_.p_UN && !(work(line).pay_code & NO_RATE) && is_blank(text_of(p_.p_RT, line)))
        go_to(pws, p_.p_RT, line);
    ask_about_passed();
    const bool has_times = column == p_.p_TT || (column == p_.p_TF && !is_blank(text_of(p_.p_TT, line)));
    if (has_times && !passes_hours(pws)) own_.passed_hours = pws->G_fldlin;
}

}  // namespace timecards
