// An employee: the table of prompts, and what he shows and keeps beyond it.
#include "ssn.h"
#include "rec/company.h"
#include "staffbook.h"

using namespace trade;
using namespace document::slots;
namespace emp = rec::emp;

namespace staffbook
{

// Prompts wrapped in beside() belong to the employee's own record, the plain ones to his name.
// Those marked own() have no field that can be copied as it stands: MS, WI, 94 and EI are packed
// into bits, so each needs its part in Withholding, show_role, write_withholding and search_own.
// EX is packed in the same way, and the accounts of TG go through show_role and put_accounts.
static constexpr Prompt prompts[] = {
    {"ID:8", &emps_pmt::p_NO, text(rec::name::id)},
    {"NM:9", &emps_pmt::p_NM, text(rec::name::full_name)},
    {"AL:10", &emps_pmt::p_AL, once(text(rec::name::search_names))},
    {"AD:12", &emps_pmt::p_AD, once_on_file(text(rec::name::address))},
    {"CT:13", &emps_pmt::p_CT, text(rec::name::city)},
    {"ST:14", &emps_pmt::p_ST, text(rec::name::state)},
    {"ZP:15", &emps_pmt::p_ZP, text(rec::name::postal_code)},
    {"CN:16", &emps_pmt::p_CN, text(rec::name::country)},
    {"TB:17?", &emps_pmt::p_TB, text(rec::name::phone_labels)},
    {"TN:18?", text(rec::name::extra_tc)},
    {"TL:19", &emps_pmt::p_TL, once_on_file(text(rec::name::phones))},
    {"TE:20?", text(rec::name::extra_te)},
    {"EM:22?", &emps_pmt::p_EM, text(rec::name::email)},
    {"IN:24?", text(rec::name::extra_it)},
    {"CM:25", &emps_pmt::p_CM, once_on_file(text(rec::name::notes))},
    {"FL:27", &emps_pmt::p_FLAGS, letters(rec::name::flags)},
    {"OL:166", &emps_pmt::p_OL, once(own())},

    {"SS:28", &emps_pmt::p_SS, beside(once(text(emp::ssn)))},
    {"JD:29?", beside(text(emp::job_title))},
    {"DP:30?", beside(text(emp::department))},
    {"CC:31?", beside(text(emp::labour_category))},
    {"EP:61?", beside(text(emp::emergency_phone))},
    {"DL:68?", beside(once(text(emp::dl)))},
    {"MS:34", &emps_pmt::p_MS, beside(own())},
    {"WI:35", &emps_pmt::p_WI, beside(own())},
    {"DE:36?", &emps_pmt::p_DE, beside(count(emp::dependants))},
    {"EX:37?", &emps_pmt::p_EX, beside({As::nothing, Find::own_letters})},
    {"94:38?", &emps_pmt::p_94, beside(own())},
    {"EI:39?", &emps_pmt::p_EI, beside(own())},
    {"HD:40", &emps_pmt::p_HD, beside(once(day(emp::hired)))},
    {"TD:41", beside(once(day(emp::ended)))},
    {"RD:42?", beside(once(day(emp::rd)))},
    {"PD:43?", beside(once(day(emp::pd)))},
    {"BD:44?", beside(once(day(emp::birth)))},
    {"PE:46", &emps_pmt::p_PE, beside(text(emp::pay_period))},
    {"UP:47", &emps_pmt::p_UP, beside(count(emp::salary_hours))},
    {"PR:48", &emps_pmt::p_PR, beside(amount(emp::pay_rate))},
    {"SL:49", &emps_pmt::p_SL, beside(amount(emp::salary))},
    {"PS:50", &emps_pmt::p_PS, beside(text(emp::pay_state))},
    {"PL:51?", beside(text(emp::pl))},
    {"AF:52?", beside(once_on_file(numbers(emp::af)))},
    {"AS:53?", beside(once_on_file(numbers(emp::as_)))},
    {"LA:54?", beside(numbers(emp::la))},
    {"AM?", beside(numbers(emp::am))},
    {"9T:56?", beside(once(text(emp::x_9t)))},
    {"9I:57?", beside(once(text(emp::x_9i)))},
    {"9D:58?", beside(once(text(emp::x_9d)))},
    {"9E:59?", beside(once(day(emp::x_9e)))},
    {"DD1:62?", beside(once(text(emp::deposit)))},
    {"DD2:63?", beside(once(text(emp::deposit + 1)))},
    {"DD3:64?", beside(once(text(emp::deposit + 2)))},
    {"DD4?", &emps_pmt::p_DD4, beside(once(text(emp::deposit + 3)))},
    {"DD5?", &emps_pmt::p_DD5, beside(once(text(emp::deposit + 4)))},
    {"DD6?", beside(once(text(emp::deposit + 5)))},
    {"EN:72?", beside(once(text(emp::en)))},
    {"ED:73?", beside(once(day(emp::ed)))},
    {"VH:74?", beside(numbers(emp::vacation_hours))},
    {"SH:77?", beside(numbers(emp::sick_hours))},
    {"HI:80?", beside(once(amount(emp::deposit_amount)))},
    {"HIC:81?", beside(text(emp::hic))},
    {"EF:87?", beside(letters(emp::ef))},
    {"CH?", beside(count(emp::ch))},
    {"BU?", beside(text(emp::burden))},
    {"JC?", beside(numbers(emp::bill_rate))},

    {"YG:91", &emps_pmt::p_YG, beside(once(amount(emp::yg)))},
    {"YP:92", &emps_pmt::p_YP, beside(once(amount(emp::yp)))},
    {"YN:93", &emps_pmt::p_YN, beside(once(amount(emp::yn)))},
    {"XR:103?", beside(once(amount(emp::xr)))},
    {"YB:105", &emps_pmt::p_YB, beside(once(amount(emp::yb)))},
    {"YO:108?", beside(once(amount(emp::yo)))},
    {"YF:109?", beside(once(amount(emp::yf)))},
    {"YS:110?", beside(once(amount(emp::ys)))},
    {"YL:111?", beside(once(amount(emp::yl)))},
    {"YC:112?", beside(once(amount(emp::yc)))},
    {"YM:113?", beside(once(amount(emp::ym)))},
    {"YD:114?", beside(once(amount(emp::yd)))},
    {"YI:115", &emps_pmt::p_YI, beside(once(amount(emp::yi)))},
    {"YE:116", &emps_pmt::p_YE, beside(once(amount(emp::ye)))},
    {"YU?", beside(once(amount(emp::yu)))},
    {"YX?", beside(once(amount(emp::yx)))},
    {"FX?", beside(once(amount(emp::fx)))},
    {"SX?", beside(once(amount(emp::sx)))},
    {"XS?", beside(amount(emp::xs))},
    {"XL?", beside(once(amount(emp::xl)))},
    {"XM?", beside(once(amount(emp::xm)))},
    {"XU?", beside(once(amount(emp::xu)))},
    {"SD?", beside(once(amount(emp::sd)))},
    {"XI?", beside(once(amount(emp::xi)))},
    {"4K?", beside(amount(emp::x_4k))},
    {"O1E?", beside(amount(emp::o1e))},
    {"O1R?", beside(amount(emp::o1r))},
    {"O2E?", beside(amount(emp::o2e))},
    {"O2R?", beside(amount(emp::o2r))},
    {"CA?", &emps_pmt::p_CA},

    {"GD", &emps_pmt::p_GD},
    {"TG:126+5", &emps_pmt::p_TG,
     beside({As::nothing, Find::kept_accounts, emp::tax_account, {emp::tax_pc2, emp::tax_pc3, emp::tax_pc4, 0}})},
    {"DF:132", &emps_pmt::p_DF, beside(text(emp::ded_name))},
    {"DQ:134", &emps_pmt::p_DQ, beside(text(emp::ded_dq))},
    {"DW:135", &emps_pmt::p_DW, beside(text(emp::ded_type))},
    {"TX", &emps_pmt::p_TX, beside(text(emp::ded_tax))},
    {"W2:137?", beside(text(emp::w2))},
    {"DC:138", &emps_pmt::p_DC, beside(numbers(emp::ded_dc))},
    {"DA:139", beside(numbers(emp::ded_da))},
    {"DG:140+5", &emps_pmt::p_DG,
     beside(accounts(emp::ded_debit, emp::ded_debit_pc2, emp::ded_debit_pc3, emp::ded_debit_pc4, 0))},
    {"CG:146+5", &emps_pmt::p_CG,
     beside(accounts(emp::ded_credit, emp::ded_credit_pc2, emp::ded_credit_pc3, emp::ded_credit_pc4, 0))},

    {"WC+3?", &emps_pmt::p_WC, beside(text(emp::wage_code))},
    {"WD?", beside(text(emp::wage_text))},
    {"CP?", beside(text(emp::wage_comp))},
    {"WR?", &emps_pmt::p_WR, beside(numbers(emp::wage_rate))},
    {"WT?", beside(text(emp::wage_pay_code))},
    {"WGL:159+4", &emps_pmt::p_WGL, beside(account_columns(emp::wage_gl))},
    {"WC1?", beside(text(emp::extra_code))},
    {"WC2?", beside(text(emp::extra_amount))},

    {"EC", &emps_pmt::p_EC, beside(once_on_file(text(emp::comments)))},
    {"CD?", &emps_pmt::p_CD, beside(once_on_file(text(emp::comment_dates)))},
    {"CI?", &emps_pmt::p_CI, beside(once_on_file(text(emp::comment_marks)))},
    {"BC?", &emps_pmt::p_BC},
    {"PH?", &emps_pmt::p_PH, beside(once(text(emp::photos)))},
    {"X1?", &emps_pmt::p_X1},
    {"X2?", &emps_pmt::p_X2},
    {"X3+12?", &emps_pmt::p_X3},
    {"Y1?", &emps_pmt::p_Y1},
    {"TO?", beside(text(emp::to_))},
    {"FD?", beside(text(emp::fd))},
    {"Y2?", beside(text(emp::y2))},
    {"DX?", beside(text(emp::dx))},
    {"PI?", beside(text(emp::pi))},
    {"IE?", beside(text(emp::ie))},
    {"NV?", beside(text(emp::nv))},
    {"VD?", beside(text(emp::vd))},
    {"EA?", beside(text(emp::ea))},
    {"D1?", beside(text(emp::d1))},
    {"CX?", beside(text(emp::cx))},
    {"EQ?", beside(text(emp::eq))},
    {"RT?", beside(text(emp::rt))},
};
PROMPTS(prompts)

static constexpr Kind employees = {
    .screen = "EMP",
    .file_name = "NAME",
    .title = "Employee",
    .menu_title = "Employee",
    .taken_word = "ID",
    .numbered = " ",
    .described = " - ",
    .print_kind = HOT_NAME,
    .right = rights::employees,
    .file = &GBL::namefile,
    .index = &GBL::nameix1,
    .number = rec::name::id,
};

// An employee is two records: the name in namefile, described by the kind, and the entry in
// empfile. Below, own_.record is the first and own_.role the second, and the role bit given here
// is the one may_be_mine looks for in the index.
static constexpr NamedKind role_of_employees = {
    .kind = employees,
    .article = "an",
    .link = rec::name::employee,
    .role = rec::name::f_employee,
    .file = &GBL::empfile,
    .index = &GBL::empix1,
    .user = emp::user,
    .canadian_zip = "*** *********",
    .never_with = 0,
    .alpha_name_by_setting = false,
    .list_width = 100,
    .expanded_page = 6,
    .offers_role_everywhere = true,
};

constexpr u16 TAXES = std::size(rec::company::payroll_lines);
static constexpr const char* posted_as[TAXES + 1] = {"Gross Expense", "FICA Employer", "FICA Employee", "Medi Employer",
                                                     "Medi Employee", "SDI Payable",   "FIT Payable",   "SIT Payable",
                                                     "Local IT Pbl",  "FUI Payable",   "SUI Payable",   "FICA Expense",
                                                     "Medi Expense",  "FUI Expense",   "SUI Expense",   "SDI Expense"};

Employee::Employee(PWS* p) : On(role_of_employees, p) {}

// ---- Start

static void choose_decimals(PWS* pws, staffbook_static& own)
{
    const emps_pmt& p = own.pmt;
    own.rate_setting = u16(rate_setting(own.company_defaults));
    own.decimals = u16(rate_decimals(own.company_defaults, p.p_PR));
    // Leaving early keeps the pictures of the screen. Further down anything but 3 is treated as 4
    // decimals, and list_row counts on 2, 3 or 4 as well.
    if (own.decimals == 2) return;  // as the screen has them
    const bool three = own.decimals == 3;
    put_rate_decimals(pws, p.p_PR, own.decimals, three ? ">$######.###" : ">######.####");
    put_rate_decimals(pws, p.p_SL, own.decimals, three ? ">#######.###" : ">######.####");
    put_rate_decimals(pws, p.p_WR, own.decimals, three ? ">####.###" : ">####.####");
}

void ini_G_staffbook()
{
    PWS* pws = krt_pws();
    staffbook_static& own = block_in(pws, &PWS::emps, "8.2(B)", "STAFFBOOK");
    // The block is fetched before this test, but nothing in it is set up unless the screen is the
    // one for employees.
    if (cmpb(get_screen_name(0), employees.screen) != 0) return;
    if (!start(pws, own, employees.right)) return;
    payroll_check_for_admin();
    uchar setting[100];
    // With this setting on, no ID is counted up: counter() gives an empty Counter, and
    // put_further_defaults() leaves out what Named would add.
    own.id_is_ssn = get_pref(own.company_defaults, -1, "ESS", setting)[0] == 'Y';
    // choose_decimals needs these three prompt numbers, so they are looked up by hand before it
    // runs, ahead of start_named.
    own.pmt.p_PR = pmtlbl("PR");
    own.pmt.p_SL = pmtlbl("SL");
    own.pmt.p_WR = pmtlbl("WR");
    choose_decimals(pws, own);
    own.photos.page = own.photos.shown = 0;
    Employee m(pws);
    start_named(m, prompts);
}

// ---- A new one

Counter Employee::counter() const { return own_.id_is_ssn ? Counter() : Named::counter(); }

void Employee::put_defaults()
{
    // A new employee has no photos yet, so the count left by the one shown before must not stay.
    own_.photos.shown = 0;
    Named::put_defaults();
}

void Employee::put_further_defaults()
{
    if (!own_.id_is_ssn) Named::put_further_defaults();
}

static void label_accounts(const emps_pmt& p)
{
    // The loop includes TAXES itself, as there is one line more than there are taxes: the gross
    // wages come first.
    for (u16 line = 0; line <= TAXES; ++line) set_line(p.p_GD, u16(line + 1), posted_as[line]);
}

static void put_company_accounts(MMD* company, u16 relation, u16 prompt_number)
{
    for (u16 line = 1; const DMA account = rlget(company, relation, u16(2 * line - 1)); ++line)
        set_account(prompt_number, line, {{account}, rlget(company, relation, u16(2 * line)), 0, 0, 0, 0});
}

void Employee::put_role_defaults()
{
    using namespace rec::company;
    MMD* const company = own_.company_defaults;
    // The company keeps these defaults as lines of one field, so the l_ constants passed in are
    // line numbers.
    const auto value = [company](int line) { return text_in(company, values, u16(line)); };
    // The text is only ever cut, never lengthened, and then put into capitals in place; an empty
    // default stays empty.
    const auto upper = [](std::string text, size_t length) {
        text.resize(std::min(text.size(), length));
        ucl(reinterpret_cast<uchar*>(text.data()));
        return text;
    };
    set(p_.p_HD, stodt2000(own_.screen_date));
    set(p_.p_PR, value(l_pay_rate).c_str());
    set(p_.p_PS, upper(value(l_state), 2).c_str());
    set(p_.p_PE, upper(value(l_pay_period), 1).c_str());
    set(p_.p_UP, value(l_salary_hours).c_str());
    label_accounts(p_);
    set_account(p_.p_TG, 1, company_account(company, l_gross_wages));
    for (u16 tax = 0; tax < TAXES; ++tax)
        set_account(p_.p_TG, u16(tax + 2), company_account(company, payroll_lines[tax]));
    const struct {
        u16 prompt;
        int field;
    } deductions[] = {
        {p_.p_DF, ded_name}, {p_.p_DQ, ded_dq}, {p_.p_DW, ded_type}, {p_.p_TX, ded_tax}, {p_.p_DC, ded_dc}};
    // The loop takes the deduction's columns only where the screen has them. The debit and credit
    // accounts follow on their own, as they come from relations rather than fields.
    for (const auto& column : deductions)
        if (on_screen(column.prompt)) fdput(nullptr, column.prompt, 0, fdget(company, column.field, 0));
    put_company_accounts(company, ded_debit, p_.p_DG);
    put_company_accounts(company, ded_credit, p_.p_CG);
}

void Employee::keep_copy()
{
    // The photos are forgotten before Named makes its copy, so the copy does not go on with those
    // of the employee it came from.
    photos().forget();
    Named::keep_copy();
}

// ---- From file and back

namespace
{

// The first word holds the allowances in bits 0 to 3, married in bit 4, seven exemptions in bits 5
// to 11, then the two credits and the form. Married with 3 allowances and exemptions 0x5 gives
// 0x10 + 0x3 + 0xA0 = 0xB3.
constexpr u16 MARRIED = 0x10, FORM_3 = 0x4000, ALLOWANCES = 0xF, EXEMPT_BITS = 0x7F, EXEMPT_SHIFT = 5;
// The eighth exemption lies in the second word because the first has no room: 0x80 shifted by 5
// would fall on CREDIT_1.
constexpr u16 HEAD_OF_HOUSEHOLD = 0x1, EXEMPT_8 = 0x2, FLAG_8 = 0x100;  // in the second word, and among the letters
constexpr u16 CREDIT_1 = 0x1000, CREDIT_2 = 0x2000;

// Unpacks both words into what the prompts show, so that showing, writing and searching read the
// bits alike. The pointers are to literals and outlive the record.
struct Withholding {  // as people see it
    const char *married, *form, *credit;
    u16 allowances, exempt;

    explicit Withholding(MMD* employee)
    {
        const u16 word = fixget<u16>(employee, emp::status), more = fixget<u16>(employee, emp::status2);
        // Head of household wins over married if both bits are set, and neither means single.
        // write_withholding sets at most one of them.
        married = more & HEAD_OF_HOUSEHOLD ? "H" : word & MARRIED ? "M" : "S";
        form = word & FORM_3 ? "3" : "1";
        credit = word & CREDIT_1 ? "1" : word & CREDIT_2 ? "2" : "";
        allowances = word & ALLOWANCES;
        // For a first word of 0xB3 the shift gives 5; with EXEMPT_8 set in the second word the
        // result is 0x105. flagtb and btflag turn such a number into letters and back.
        exempt = u16((word >> EXEMPT_SHIFT & EXEMPT_BITS) | (more & EXEMPT_8 ? FLAG_8 : 0));
    }
};

// Taxes count from 1 here; with 0 the place 2 * tax - 1 would wrap round.
GL tax_account_on(MMD* employee, u16 tax)
{
    GL account{{rlget(employee, emp::tax_account, u16(2 * tax - 1))}, 0, 0, 0, 0, 0};
    DMA GL::*const parts[] = {&GL::pc1, &GL::pc2, &GL::pc3, &GL::pc4};
    const u16 relations[] = {emp::tax_account, emp::tax_pc2, emp::tax_pc3, emp::tax_pc4};
    for (u16 i = 0; i < std::size(parts) && account.gl; ++i) {
        // Account and first centre share one relation in pairs, the other centres have one
        // relation each with a place per tax. Tax 3 has its account at place 5, pc1 at 6, and pc2
        // to pc4 at 3.
        account.*parts[i] = rlget(employee, relations[i], i ? tax : u16(2 * tax));
        // A centre means something only below the one before it, so the first empty part ends the
        // reading.
        if (!(account.*parts[i])) break;
    }
    return account;
}

}  // namespace

void Employee::show_role()
{
    MMD* const employee = own_.role;
    const Withholding told(employee);
    set(p_.p_MS, told.married);
    set(p_.p_WI, std::to_string(told.allowances).c_str());
    if (on_screen(p_.p_EX)) set(p_.p_EX, flagtb(told.exempt));
    if (on_screen(p_.p_94)) set(p_.p_94, told.form);
    if (on_screen(p_.p_EI)) set(p_.p_EI, told.credit);
    // A blank number of dependants is shown as 0; one that is filled in stays as it is.
    if (on_screen(p_.p_DE) && is_blank(text_of(p_.p_DE))) set(p_.p_DE, "0");

    label_accounts(p_);
    GL account;
    GetSubrelGL(0, employee, emp::wage_account, 1, &account, nullptr);
    set_account(p_.p_TG, 1, account);
    for (u16 tax = 1; tax <= TAXES; ++tax)
        if (const GL posted = tax_account_on(employee, tax); posted.gl) set_account(p_.p_TG, u16(tax + 1), posted);

    if (on_screen(p_.p_CA)) {
        // The four parts are 32 bits each and are added in 64, so the sum can't overflow.
        i64 sum = 0;
        for (const int part : {emp::ca1, emp::ca2, emp::ca3, emp::ca4}) sum += fixget<i32>(employee, part);
        put_cents(p_.p_CA, 1, sum);
    }
    for (u16 line = 1; on_screen(p_.p_Y1) && line <= rllin(employee, emp::y1); ++line) {
        const Record record = linked(dbcur, employee, emp::y1, line);
        // A link whose record can't be had is passed over and its line is left alone, while the
        // others keep their line numbers.
        if (record) set_link(p_.p_Y1, line, fdget(record, 1, 1), record->MMD_RCD->RCD_mlDMA);
    }
}

void Employee::shown()
{
    Named::shown();
    photos().show_record();
}

static void write_withholding(const emps_pmt& p, MMD* employee)
{
    const auto first = [](u16 prompt_number) {
        return on_screen(prompt_number) ? text_of(prompt_number)[0] : uchar(0);
    };
    // The state on file is read before anything is written. EX, 94 and EI may be missing from the
    // screen and then keep what the record has, where an empty prompt would wipe it; MS and WI are
    // taken straight from the screen.
    const Withholding before(employee);
    const u16 exempt = on_screen(p.p_EX) ? u16(btflag(text_of(p.p_EX))) : before.exempt;
    const uchar married = first(p.p_MS), form = on_screen(p.p_94) ? first(p.p_94) : uchar(before.form[0]),
                credit = on_screen(p.p_EI) ? first(p.p_EI) : uchar(before.credit[0]);
    // The mask keeps four bits, so 18 would be stored as 2; lacks_more refuses more than 15 for
    // this reason. The word starts anew here, so each part of it has to be put in again below.
    u16 word = u16(sbtos(text_of(p.p_WI)) & ALLOWANCES);
    if (married == 'M') word |= MARRIED;
    if (form == '3') word |= FORM_3;
    if (credit == '1') word |= CREDIT_1;
    if (credit == '2') word |= CREDIT_2;
    // Masking before the shift drops FLAG_8, which goes into the second word further down.
    word |= u16((exempt & EXEMPT_BITS) << EXEMPT_SHIFT);
    fixput<u16>(employee, emp::status, word);
    // Unlike the first word, the second is changed in place: only the two bits known here are
    // cleared, and the rest are written back as they were.
    const u16 others = u16(fixget<u16>(employee, emp::status2) & ~(HEAD_OF_HOUSEHOLD | EXEMPT_8));
    fixput<u16>(employee, emp::status2,
                u16(others | (married == 'H' ? HEAD_OF_HOUSEHOLD : 0) | (exempt & FLAG_8 ? EXEMPT_8 : 0)));
}

void Employee::put_accounts()
{
    MMD* const employee = own_.role;
    const GL wages = account_at(p_.p_TG, 1);
    PutSubrelGL(0, employee, emp::wage_account, 1, &wages);
    // The loop writes only parts that are there, so without emptying the relations first, an
    // account or centre removed on the screen would stay on file.
    for (const u16 relation : {emp::tax_account, emp::tax_pc2, emp::tax_pc3, emp::tax_pc4})
        empty_relation(employee, relation);
    for (u16 tax = 1; tax <= TAXES; ++tax) {
        const GL account = account_at(p_.p_TG, u16(tax + 1));
        // A tax without an account leaves its places empty instead of letting the next one move
        // up, since the place tells which tax it is. The places are those tax_account_on reads:
        // tax 2 uses 3 and 4 in the first relation and 2 in the others.
        if (!account.gl) continue;
        rlput(employee, emp::tax_account, u16(2 * tax - 1), account.gl);
        if (account.pc1) rlput(employee, emp::tax_account, u16(2 * tax), account.pc1);
        if (account.pc2) rlput(employee, emp::tax_pc2, tax, account.pc2);
        if (account.pc3) rlput(employee, emp::tax_pc3, tax, account.pc3);
        if (account.pc4) rlput(employee, emp::tax_pc4, tax, account.pc4);
    }
}

// What the name is follows from its records, whatever letters were typed.
static u16 flags_of_name(MMD* name, bool has_left)
{
    using namespace rec::name;
    const u16 roles = f_customer | f_vendor | f_employee;
    // The role bits and the inactive one are cleared first and set again from the links below, so
    // a bit without a record behind it does not survive. Other flags stay as typed.
    u16 flags = u16(fixget<u16>(name, rec::name::flags) & ~(roles | f_inactive_employee));
    if (rlget(name, customer, 1)) flags |= f_customer;
    if (rlget(name, vendor, 1)) flags |= f_vendor;
    return u16(flags | f_employee | (has_left ? f_inactive_employee : 0));
}

void Employee::write_role()
{
    MMD* const employee = own_.role;
    write_withholding(p_, employee);
    put_accounts();
    if (on_screen(p_.p_Y1)) {
        // Emptied first for the same reason as the tax accounts: the loop skips blank lines and
        // would leave old links in place.
        empty_relation(employee, emp::y1);
        for (u16 line = 1; line <= rllin(nullptr, p_.p_Y1); ++line)
            if (const DMA link = rlget(nullptr, p_.p_Y1, line)) rlput(employee, emp::y1, line, link);
    }
    const i32 deposit = fixget<i32>(employee, emp::deposit_amount);
    // The amount also goes into the first extra line with the code "DD", and the break leaves
    // further ones alone. An amount of 0 skips the loop, so an existing line keeps its figure.
    for (u16 line = 1; deposit && line <= fdlin(employee, emp::extra_code); ++line) {
        if (cmpb(fdget(employee, emp::extra_code, line), "DD") != 0) continue;
        fdput(employee, emp::extra_amount, line, std::to_string(deposit).c_str());
        break;
    }
    // The date of leaving is read from the record, not from the screen, so it must already have
    // been stored there when the flags are worked out.
    fixput<u16>(own_.record, rec::name::flags, flags_of_name(own_.record, fixget<u16>(employee, emp::ended) != 0));
}

// True keeps the employee from being saved. The checks stop at the first one that fails, so one
// thing is reported at a time.
bool Employee::lacks_more()
{
    if (has_old_decimals(dbcur, own_.rate_setting)) return true;
    if (is_blank(text_of(p_.p_PE))) return refuse(*this, p_.p_PE, "Period must be specified");
    if (is_blank(text_of(p_.p_SS))) return refuse(*this, p_.p_SS, "SSNo must be specified");
    if (is_blank(text_of(p_.p_PS))) return refuse(*this, p_.p_PS, "State must be specified");
    return s8btd(text_of(p_.p_WI)) > ALLOWANCES && refuse(*this, p_.p_WI, "No more than 15 allowances can be kept");
}

// ---- Finding

// The index repeats the flags of the name. Who has left is found on the payroll pages, by what was typed and by his ID.
bool Employee::may_be_mine(const uchar* key) const
{
    constexpr size_t id_length = 20;
    u16 flags;
    // The flags stand right behind the 20 bytes of the ID. They are copied out because an address
    // inside the key need not be aligned for a u16.
    std::memcpy(&flags, key + id_length, sizeof flags);
    if (!(flags & rec::name::f_employee)) return false;
    // Someone who has left is passed over in every list and on page 1, and found only by a search
    // outside a list on another page.
    return !(flags & rec::name::f_inactive_employee) || !(for_list || page(0) == 1);
}

i32 Employee::search_own(const Filed& filed, u16 prompt_number)
{
    MMD* const employee = filed.entry;
    if (prompt_number == p_.p_OL) return Named::search_own(filed, prompt_number);
    // A name without an employee entry has nothing to compare, so this answers before Withholding
    // would read the missing record.
    if (!employee) return 1;
    KeyTest key(own_.sr, dbcur);
    const Withholding told(employee);
    const auto text = [&key](const char* value) { return key.text(reinterpret_cast<const uchar*>(value), 0); };
    if (prompt_number == p_.p_MS) return text(told.married);
    if (prompt_number == p_.p_94) return text(told.form);
    if (prompt_number == p_.p_EI) return text(told.credit);
    if (prompt_number == p_.p_WI) return key.number(told.allowances);
    // Whatever prompt is not named above ends here and is compared as exemption letters, which is
    // meant for EX. Another own() prompt needs its branch before this line.
    return key.flags(told.exempt);
}

PickList Employee::make_list() const
{
    if (page(0) == 1) return Named::make_list();
    // list_row gives its cells in the order of these columns and makes the same test of the page;
    // a change to one needs the same change in the other.
    return PickList(pws, {{"ID No.", COL_ID, 100},
                          {"SS No.", COL_TEXT, 90},
                          {"Name", COL_TEXT, 150},
                          {"Dept", COL_TEXT, 60},
                          {"Job Desc", COL_TEXT, 110},
                          {"Emrg Phn", COL_TEXT, 100},
                          {"Pay Rt", COL_MONEY, 70}});
}

void Employee::list_row(PickList& list, DMA address, const Filed& filed)
{
    if (page(0) == 1) return Named::list_row(list, address, filed);
    MMD *const name = filed.document, *const employee = filed.entry;
    uchar phone[40], rate[40] = {};
    using_(39, "'(   )   -   '", phone, fdget(employee, emp::emergency_phone, 1), nullptr);
    // The index is the number of decimals less 2, so 2, 3 and 4 pick the three pictures and any
    // other number would read outside the array.
    static constexpr const char* pictures[] = {"###,###^##", "###,###^###", "###,###^####"};
    const i32 paid = fixget<i32>(employee, emp::pay_rate);
    // rate starts out empty and stays so for a rate of 0 or when the user's figures are hidden,
    // which leaves the cell blank.
    if (paid && !(pws->G_3control & GC3_HIDE_FIGURES))
        using_(39, pictures[own_.decimals - 2], rate, std::to_string(paid).c_str(), nullptr);
    list.add(address, {fdget(name, rec::name::id, 1), shown_ssn(fdget(employee, emp::ssn, 1)).c_str(),
                       fdget(name, rec::name::full_name, 1), fdget(employee, emp::department, 1),
                       fdget(employee, emp::job_title, 1),
                       is_blank(fdget(employee, emp::emergency_phone, 1)) ? ctext("") : ctext(phone), rate});
}

// ---- Comments

std::vector<CommentList> Employee::lists() const
{
    return {{{{p_.p_CD, Column::date}, {p_.p_CI, Column::text}, {p_.p_EC, Column::plain_text}}, {p_.p_EC}, p_.p_CI}};
}

// The two functions answer each other: page 1 expands the notes of the name, any other page the
// employee's comments, and page_of leads back to page 1 or 4. Expanding from page 2 therefore
// leads to page 4.
u16 Employee::expand_source(u16 on_page) const { return on_page == 1 ? p_.p_CM : p_.p_EC; }
u16 Employee::page_of(u16 source) const { return source == p_.p_CM ? 1 : 4; }

}  // namespace staffbook
