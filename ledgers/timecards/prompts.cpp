// Who worked, on which account and job, and for what rate.
#include "../../trade/goods.h"
#include "../../document/named.h"
#include "../../document/proposals.h"
#include "rec/emp.h"
#include "rec/inv.h"
#include "timecards.h"

using namespace trade;
namespace emp = rec::emp;

namespace timecards
{

void Ticket::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_employee();
    if (prompt_number == p_.p_GL) enter_account();
    if (prompt_number == p_.p_CA) enter_category();
}

// ---- The employee

Record Ticket::employee() const
{
    const Record name(rcredf(dbcur, rlget(nullptr, p_.p_NM, 0), gbl->namefile[dbcur]));
    return linked(dbcur, name, rec::name::employee);
}

// What he is exempt from stands on each line of his.
static u32 marks_of(MMD* employee)
{
    static constexpr struct {
        u16 exempt;
        u32 mark;
    } marks[] = {{0x20, 0x2000},   {0x40, 0x20000},   {0x80, 0x80000}, {0x100, 0xC000},
                 {0x200, 0x10000}, {0x400, 0x100000}, {0x800, 0x40000}};
    const u16 status = fixget<u16>(employee, emp::status);
    u32 code = 0;
    for (const auto& one : marks)
        if (status & one.exempt) code |= one.mark;
    return code;
}

static i64 hourly(const Wages& paid)
{
    return paid.rate ? paid.rate : share(paid.salary, 100, paid.salary_hours);  // no hours: nobody knows
}

// "+2.50" is added to the wage, and so is 15% of it; "*1.25" multiplies it, "23.00" stands for all of it.
static i64 burdened(const Wages& paid, std::string rule, u16 decimals)
{
    const bool is_percent = rule.ends_with('%');
    std::erase_if(rule, [](char sign) { return sign == ' ' || sign == '$' || sign == ',' || sign == '%'; });
    if (rule.empty()) return 0;
    const bool is_factor = rule[0] == '*';
    uchar number[40];
    cpn(rule.c_str() + (is_factor || rule[0] == '+'), number, 30);
    const i64 value = fixed_point(number, i16(decimals)), one = in_rate_decimals(is_percent ? 10000 : 100, decimals);
    if (!is_factor && !is_percent && rule[0] != '+') return value;
    const i64 wage = hourly(paid);
    if (!wage) return 0;
    if (is_factor) return share(wage, value, one);
    return wage + (is_percent ? share(wage, value, one) : value);
}

Record Ticket::category_named(const std::string& code) const
{
    Record item(rcredf(dbcur, find_text(dbcur, gbl->invix1[dbcur], code.c_str()), gbl->invfile[dbcur]));
    if (item && !(fixget<u16>(item, rec::inv::flags) & rec::inv::f_labour)) item.reset();
    return item;
}

std::string work_code(MMD* category)
{
    using namespace rec::inv;
    const bool plain = cmpb(fdget(category, codes, 1), "LABOR") == 0;
    const std::string code = text_in(category, codes, plain ? 2 : 1);
    return code.empty() ? text_in(category, number) : code;
}

Wages Ticket::wages() const
{
    Wages paid;
    const Record record = employee();
    if (!record) return paid;
    paid.rate = fixget<i32>(record, emp::pay_rate);
    paid.salary = fixget<i32>(record, emp::salary);
    paid.salary_hours = paid.salary ? fixget<u16>(record, emp::salary_hours) : 0;
    paid.billed_at = s8btd(fdget(record, emp::bill_rate, 1));
    paid.pay_code = marks_of(record);
    paid.description = text_in(record, emp::job_title);
    paid.category = text_in(record, emp::labour_category);
    GetSubrelGL(0, record, emp::wage_account, 1, &paid.account, nullptr);
    if (!paid.rate)
        if (const Record category = category_named(paid.category))
            paid.rate = share(fixget<i64>(category, rec::inv::cost), scale(), 100);
    std::string rule = text_in(record, emp::burden);
    uchar setting[140];
    if (rule.empty()) rule = std::string(ctext(get_pref(own_.company_defaults, -1, "BURDEN", setting, 139)).line());
    paid.burdened = burdened(paid, rule, own_.decimals);
    if (!paid.rate) paid.of_salary = hourly(paid);
    return paid;
}

void Ticket::enter_employee()
{
    const bool only_shown = own_.record && !own_.changed;  // until now
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const DMA before = rlget(nullptr, p_.p_NM, 0);
    const Wages paid_before = wages();
    Record name;
    const Entry entry = enter_party(*this, 0, 3, name);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    set(p_.p_POUND, "");
    if (!name) return;
    const DMA address = name->MMD_RCD->RCD_mlDMA;
    if (!rlget(name, rec::name::employee, 1) || is_hidden_employee(name)) {
        unhelp();
        message(MSGF_TIMED, "Name must be an employee");
        own_.bad_name = 1;
        return go_to(pws, p_.p_NM);
    }
    const DMA open_ticket = open_ticket_of(dbcur, address);
    const bool is_others = open_ticket && open_ticket != own_.address, leaves = own_.record && before != address;
    if ((is_others || leaves) && !only_shown && user_stays_with(before)) return;
    if (is_others) return go_on_with(open_ticket);
    if (leaves) return begin_ticket_of(name);
    own_.typed_rate = 0;
    set(p_.p_POUND, address_line(name).c_str());
    if (before != address && last_line()) pay_instead(paid_before);
    const Wages paid = wages();
    if (paid.salary && !paid.salary_hours && !paid.rate)
        message(MSGF_TIMED, "This employee has a salary, but no hours that it is paid for");
    go_to(pws, p_.p_DT);
}

// What was typed for somebody else is given up, or he stays.
bool Ticket::user_stays_with(DMA before)
{
    if (!something_typed(*this, p_.p_NM) || user_abandons()) return false;
    keep_name(dbcur, p_.p_NM, before);
    return true;
}

// The hours on file stay with whom they were filed for.
void Ticket::begin_ticket_of(MMD* name)
{
    clear(*this);
    set_name(p_.p_NM, 0, name);
    set(p_.p_POUND, address_line(name).c_str());
    begin_change(*this);
    go_to(pws, p_.p_DT);
}

// Who has a ticket gets a new line on it.
void Ticket::go_on_with(DMA ticket)
{
    open(*this, ticket);
    if (!own_.record || !begin_change(*this)) return;
    own_.changed = 0;  // who only looks at it has nothing to abandon
    const u16 line = u16(last_line() + 1);
    set_line(p_.p_DAY, line, stodt(gbl->G_sys_date));
    go_to(pws, p_.p_DAY, line);
}

// ---- Lines

void Ticket::enter_account()
{
    const u16 line = pws->G_fldlin;
    const bool is_passed = pws->G_action == EXIT_ENTER && !(pws->G_control & GC_CHANGED);
    if (!is_passed) take_account(line);
    if (pws->G_action == EXIT_ENTER && !(pws->G_control & GC_STAY)) pass_overtime(line);
}

void Ticket::take_account(u16 line)
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    take_star(pws);
    const std::string before = account_text(account_at(p_.p_GL, line));
    GL account;
    const Entry entry = document::enter_account(static_cast<Kept&>(*this), account);
    if (entry == Entry::chosen) {
        put_account(p_.p_GL, line, account);
        follow_account(line, before);
    }
    if ((entry != Entry::chosen && entry != Entry::none) || !account.job) return;
    if (entry == Entry::none) {
        GL usual = usual_account();  // "+J100" says where the hours went, and his wages are where they always are
        usual.job = account.job;
        if (!usual.gl) return refuse_account(*this, p_.p_GL, line);
        set_account(p_.p_GL, line, usual);
        follow_account(line, before);
    }
    const bool has_price = rlget(nullptr, p_.p_CA, line) || !is_blank(text_of(p_.p_JAM, line));
    if (work(line).hours && !has_price)
        message(MSGF_TIMED | MSGF_NOTE, "Without a category the job is billed what these hours cost.");
}

void Ticket::enter_rate()
{
    const u16 line = pws->G_fldlin;
    if (is_looked_for(*this, p_.p_GL, p_.p_UN) || change_refused(*this)) return;
    if (work(line).factor() == 10 && !(work(line).pay_code & 1)) own_.typed_rate = work(line).rate;
    value(line);
    follow_rate(line, s8btd(pws->G_old_kout));
    add_up();
}

void Ticket::enter_pay_code()
{
    const u16 line = pws->G_fldlin;
    if (is_looked_for(*this, p_.p_GL, p_.p_UN) || change_refused(*this)) return;
    const Work now = work(line);
    Work before = now;  // its wage code may pay more than the usual rate
    before.pay_code = btflag(pws->G_old_kout);
    const i64 rate = now.rate ? now.rate : own_.typed_rate ? own_.typed_rate : wages().rate;
    if (rate) put_cents(p_.p_RT, line, share(rate, now.factor(), now.rate ? before.factor() : 10));
    value(line);
    add_up();
}

// An hour of such work, for whom it is paid at all by the hour.
std::optional<i64> Ticket::rate_by(MMD* category, const Wages& paid) const
{
    using namespace rec::inv;
    const i64 cost = fixget<i64>(category, rec::inv::cost), own = share(cost, scale(), 100);
    if (!paid.rate) return paid.salary ? std::nullopt : std::optional(own);
    if (!cost) return {};
    return fixget<u32>(category, flags2) & f2_labour_adds ? paid.rate + own : share(paid.rate, cost, one_piece);
}

// "Work" comes first and takes any word: the name of a category is meant as one, or the job would pay what the hours cost.
void Ticket::enter_work()
{
    const u16 line = pws->G_fldlin;
    const Record category = category_named(std::string(ctext(pws->G_kout).line()));
    if (!category || is_looked_for(*this) || change_refused(*this)) return;
    const DMA address = category->MMD_RCD->RCD_mlDMA, before = rlget(nullptr, p_.p_CA, line);
    if (before == address) return;
    set_link(p_.p_CA, line, fdget(category, rec::inv::number, 1), address);
    take_category(category, line, before);
}

void Ticket::enter_category()
{
    using namespace rec::inv;
    const u16 line = pws->G_fldlin;
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const bool lists = pws->G_action == EXIT_CHAR && pws->G_lastkey == KEY_STAR;
    const DMA before = rlget(nullptr, p_.p_CA, line);
    Goods goods;
    Record category;
    const u32 rules = lists ? LK_EMPTY_OK : LK_EMPTY_OK | LK_NO_LIST | LK_NO_BOX;
    const Entry entry = enter_item(pws, rules, 0, goods, category, "LABOR");
    if (entry == Entry::only_looked) return;
    if (category && !(fixget<u16>(category, rec::inv::flags) & f_labour)) {
        message(MSGF_TIMED, "Category must have type of LABOR");
        set_link(p_.p_CA, line, "", 0);
        set_line(p_.p_WC, line, "");
        return go_to(pws, p_.p_CA, line);
    }
    if (!category) {
        set_line(p_.p_WC, line, text_of(p_.p_CA, line));
        return;
    }
    pws->G_control &= ~GC_STAY;  // work has no serial number that would still be typed
    take_category(category, line, before);
}

// What a labour item says about the lines that name it. The rate that came with another one, or without any, goes.
void Ticket::take_category(MMD* category, u16 line, DMA before)
{
    using namespace rec::inv;
    Wages paid = wages();
    if (own_.typed_rate) paid.rate = own_.typed_rate;
    const Work done = work(line);
    const Record former(rcredf(dbcur, before, gbl->invfile[dbcur]));
    const i64 usual = former ? rate_by(former, paid).value_or(paid.rate) : paid.rate;
    const bool takes_cost = is_proposal(p_.p_RT, line, done.rate == share(usual, done.factor(), 10));
    const std::optional<i64> rate = rate_by(category, paid);
    if (takes_cost && rate) put_cents(p_.p_RT, line, share(*rate, done.factor(), 10));
    if (takes_cost && !is_blank(text_of(p_.p_RT, line))) note_proposed(p_.p_RT, line);
    set_line(p_.p_WC, line, work_code(category).c_str());
    if (is_blank(text_of(p_.p_GL, line))) {
        GL account;
        GetSubrelGL(2, category, accounts, 37, &account, nullptr);
        if (account.gl) set_account(p_.p_GL, line, account);
    }
    const bool was_its = former && text_in(nullptr, p_.p_DS, line) == text_in(former, description);
    if (was_its || is_blank(text_of(p_.p_DS, line))) set_line(p_.p_DS, line, fdget(category, description, 1));
    value(line);
    for (const u16 below : split_off(line, done.day)) {
        if (rlget(nullptr, p_.p_CA, below) != before) continue;
        set_link(p_.p_CA, below, fdget(category, number, 1), category->MMD_RCD->RCD_mlDMA);
        take_category(category, below, before);
        set_line(p_.p_DS, below, "");  // without any words it is the work of its day
    }
    add_up();
    constexpr i64 triple_time = 3 * one_piece;
    const i64 cost = fixget<i64>(category, rec::inv::cost);
    if (takes_cost && done.factor() == 10 && paid.rate && !(fixget<u32>(category, flags2) & f2_labour_adds) &&
        cost > triple_time)  // somebody took it for the wage of an hour
        message(MSGF_NOTE, (text_in(category, number) + " pays " + quantity_text(cost) +
                            " times the usual rate.\nThat is what its cost says: 1.00 is the usual rate.")
                               .c_str());
}

// ---- Wage codes: the employee's own, else those of the company

namespace
{

struct OwnCode {
    std::string key, text, rate, pay_code;
    bool has_code;
};

std::vector<OwnCode> own_codes(MMD* employee)
{
    std::vector<OwnCode> codes;
    const bool coded = !is_blank(fdget(employee, emp::wage_code, 1));
    const int field = coded ? emp::wage_code : emp::wage_text;
    for (u16 line = 1; !is_blank(fdget(employee, field, line)); ++line)
        codes.push_back({text_in(employee, field, line), text_in(employee, emp::wage_text, line),
                         text_in(employee, emp::wage_rate, line), text_in(employee, emp::wage_pay_code, line), coded});
    return codes;
}

constexpr u16 HEADING = 0x20 | 1, ADD = 4;  // operations of the list box

}  // namespace

void Ticket::offer_wage_codes()
{
    const Record record = employee();
    if (!record || !on_screen(p_.p_CW)) return;
    const auto begin = [this](const char* heading) {
        load_listbox(HEADING, p_.p_CW, reinterpret_cast<const uchar*>(heading));
    };
    const auto add = [this](const std::string& code, const std::string& text) {
        const std::string row = (code + (code.empty() ? "" : "; - ") + text).substr(0, 199);
        load_listbox(ADD, p_.p_CW, reinterpret_cast<const uchar*>(row.c_str()));
    };
    if (const std::vector<OwnCode> codes = own_codes(record); !codes.empty()) {
        begin(codes[0].has_code ? "Wage Code - Desc" : "Wage Code Desc");
        for (const OwnCode& one : codes) add(one.has_code ? one.key : "", one.text);
        return;
    }
    const std::vector<WageCode> codes = company_wage_codes(dbcur);
    if (codes.empty()) return;
    begin("Wage Code - Desc");
    for (const WageCode& one : codes) add(one.code, one.text);
}

void Ticket::enter_wage_code()
{
    const u16 line = pws->G_fldlin;
    if (is_looked_for(*this, p_.p_GL, p_.p_UN) || change_refused(*this)) return;
    const Record record = employee();
    const std::string typed(ctext(pws->G_kout).line());
    if (!record || typed.empty()) return;
    const i64 factor = work(line).factor(), before = work(line).rate;  // overtime stays that, whatever was done in it
    const auto take = [&](i64 rate, const std::string& text) {
        put_cents(p_.p_RT, line, share(rate, factor, 10));
        set_line(p_.p_DS, line, text.c_str());
    };
    if (const std::vector<OwnCode> codes = own_codes(record); !codes.empty()) {
        const auto one = std::find_if(codes.begin(), codes.end(), [&](const OwnCode& c) { return c.key == typed; });
        if (one != codes.end()) {
            take(s8btd(one->rate.c_str()), one->text);
            if (!one->pay_code.empty()) set_line(p_.p_RT, line, one->rate.c_str());  // the code says how it is paid
            if (!one->pay_code.empty() || factor == 10) set_line(p_.p_CD, line, one->pay_code.c_str());
        }
    } else {
        const std::vector<WageCode> all = company_wage_codes(dbcur);
        const auto one = std::find_if(all.begin(), all.end(), [&](const WageCode& c) { return c.code == typed; });
        if (one != all.end()) take(in_rate_decimals(one->rate, own_.decimals), one->text);
    }
    value(line);
    follow_rate(line, before);
    add_up();
}

}  // namespace timecards
