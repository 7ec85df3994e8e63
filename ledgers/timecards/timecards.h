// Time tickets: what an employee has worked, line by line, and on which jobs: screen TIMETICKET. Each employee has one
// open ticket. The labour of jobs stands in the books, with a journal document of its own.
#pragma once
#include "../../trade/billed.h"
#include "../../trade/payroll.h"
#include "../../document/posted.h"
#include "rec/tt.h"

namespace timecards
{

struct Prompts : document::posted_pmt {  // p_NM is the employee, p_DT the first day of the ticket
    u16 p_POUND, p_ED, p_FLAGS, p_FI, p_CH, p_GJ, p_TH, p_TW;
    u16 p_DAY, p_TF, p_TT, p_UN, p_RT, p_CD, p_WC, p_CA, p_CW, p_DS, p_AD, p_JCS, p_JAM, p_JBD, p_JBR, p_GL;  // lines
};

}  // namespace timecards

struct timecards_static : document::posted_static {
    timecards::Prompts pmt;
    i64 day_until_double, day_until_overtime, week_until_overtime;  // hundredths of hours
    u16 decimals;                                                   // of pay rates
    u16 rate_setting;                                               // what the company says of them
    u16 refile_warned;  // a paycheck that was made of a ticket must be made again
    u16 passed_hours;   // the line whose times lead to its hours: whoever clicks on from there was not asked about them
    i64 typed_rate;     // the one that was typed last counts for the lines that follow
    uchar Send[12];     // the next ticket is about the same days
    uchar Sgjno[40];    // number of the labour document, while that is made anew
    GL wip, overhead;
};

namespace timecards
{

// What an employee earns and costs, by his record. Rates have the decimals of pay rates.
struct Wages {
    i64 rate = 0, salary = 0, salary_hours = 0;
    i64 burdened = 0;   // an hour with all that it costs beyond the wage; 0: it costs what is paid
    i64 of_salary = 0;  // an hour's share of it
    i64 billed_at = 0;  // cents an hour
    u32 pay_code = 0;   // marks that his lines bear
    std::string description, category;
    GL account{};
};

struct Work {  // one line
    i64 hours = 0, rate = 0;
    u32 pay_code = 0;
    u16 day = 0;
    bool has_hours = false;
    i64 quantity() const;
    i64 factor() const;  // of the rate, in tenths
    bool is_regular() const;
    bool is_overtime() const;
    bool is_salary(const Wages& paid) const;
};

class Ticket final : public document::On<document::Posted, &PWS::tts>
{
public:
    explicit Ticket(PWS* pws);

    document::Counter counter() const override { return {}; }
    std::string place_in_index() const override;
    void look_up(u16 prompt) override;
    bool is_hidden(MMD* ticket) const override;
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void put_defaults() override;
    void put_further_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    const char* says_nothing() const override { return last_line() ? nullptr : "Time ticket has no lines"; }
    bool would_lose() const override { return own_.changed; }  // a new line that was only offered is no loss
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;

    DMA entries_of(MMD* ticket) const override { return rlget(ticket, rec::tt::labour_journal, 1); }
    bool has_effect() const override { return true; }  // jobs name it, also without an entry
    bool period_allows_filing() override;
    void empty_lines() override;
    void log_refiled(MMD* old_ticket, MMD* old_entry) const override { Kept::log_refiled(old_ticket, old_entry); }
    void log_ended(u16 event) const override { Kept::log_ended(event); }
    const document::Ending* choose_ending() override;

    // Prompts
    void enter_employee();
    void enter_day();
    void enter_time();
    void enter_account();
    void enter_work();
    void enter_category();
    void enter_rate();
    void enter_pay_code();
    void offer_wage_codes();
    void enter_wage_code();
    void double_line();  // when the clerk asked for it; adds up, too, when one is deleted

private:
    // Lines
    std::vector<u16> columns() const;  // with the links behind them
    trade::BilledColumns billed_columns() const { return {p_.p_JBD, p_.p_JBR, p_.p_GL}; }
    u16 last_line() const;
    Work work(u16 line) const;
    i64 wage(const Work& work) const;  // cents
    u16 deleted_line() const;
    void add_up();
    void value(u16 line);  // what it costs the job, and what is billed for it
    bool is_salary(u16 line, const Wages& paid) const;
    void value_salary();
    void enter_line_date(u16 line);
    std::string usual_day() const;
    void begin_line(u16 line);
    void go_on_with_work(u16 line, const Wages& paid);
    void put_work(u16 line, MMD* category);
    i32 minutes_worked(u16 line) const;
    bool goes_on_from_hours(u16 line) const;
    void put_usual_rate(u16 line);
    void pay_instead(const Wages& before);
    bool propose_overtime(u16 line);
    void ask_about_passed();
    bool is_overtime_on(u16 day, u16 line) const;
    bool is_overtime_of(u16 line, u16 below) const;  // made of its hours
    std::vector<u16> split_off(u16 line, u16 day) const;  // lines made of its hours, which were of that day
    void follow_rate(u16 line, i64 before);
    void follow_account(u16 line, const std::string& before);
    void pass_overtime(u16 line);
    void take_back_overtime(u16 line, i64 hours_before);  // by the times that stood there
    struct Worked {
        i64 day = 0, week = 0, overtime = 0;
    };
    Worked worked_with(u16 line) const;
    void take_in_overtime(u16 line, i64 hours_before);  // by the hours that are typed there
    void make_overtime_line(u16 line, i64 hours, i64 factor, u32 pay_code);

    // The employee
    Record employee() const;
    Wages wages() const;
    Record category_named(const std::string& code) const;  // empty: there is no such labour
    void take_category(MMD* category, u16 line, DMA before);
    void take_account(u16 line);
    std::optional<i64> rate_by(MMD* category, const Wages& paid) const;
    i64 scale() const;  // units of a pay rate in a cent
    bool user_stays_with(DMA before);
    void begin_ticket_of(MMD* name);
    void go_on_with(DMA ticket);

    // Labour
    bool charges_jobs() const;
    bool finds_accounts();
    GL usual_account() const;  // of his wages
    bool post_labour();
    bool list_in_jobs(MMD* ticket, bool listed);
};

std::string work_code(MMD* category);
std::string without_century(const uchar* date);  // as lines show their day

void ini_G_timecards();

}  // namespace timecards
