// What staffbook offers to screens and other libraries.
#include "../../document/named_entries.h"
#include "staffbook.h"

using namespace staffbook;
using document::Photos;
using Shared = NamedEntriesOf<Employee>;

// The list leaves out who is no longer employed.
static void group()
{
    // When may_run says no, the entry ends before an Employee is built or a list opened.
    if (!Shared::may_run()) return;
    Employee m(krt_pws());
    // This must be set before browse_named starts, which works from this very object. It is why
    // the entry builds its own Employee instead of going through Shared::run.
    m.for_list = true;
    document::browse_named(m, document::Browse::list);
}

// For screens whose photo page comes behind the comments: the page keys pass it by.
static void ck_page()
{
    // page(0) asks for the current page and changes nothing. Only from page 4 is the number 6
    // stored, one past photo page 5; on other pages G_sc_page stays as it is.
    if (page(0) == 4) krt_pws()->G_sc_page = 6;
}

// The buffers hold 100, 160, 40 and 40 bytes. Without a choice they stay as they are.
static void get_wage_code(u16, uchar* code, uchar* description, uchar* comp, uchar* rate)
{
    const auto chosen = pick_wage_code(krt_pws(), code);
    if (!chosen) return;
    // The code buffer is both question and answer: pick_wage_code has read what was typed in it
    // before this line writes over it. The choice is held by value, so it doesn't depend on the
    // buffer. Each limit is one below the size of its buffer, which leaves a byte for the closing
    // zero.
    cpn(chosen->code.c_str(), code, 99);
    cpn(chosen->text.c_str(), description, 159);
    cpn(chosen->comp.c_str(), comp, 39);
    // The rate goes out as it stands in the wage code, without the step through in_rate_decimals
    // that Employee::enter_wage_code takes.
    cpn(std::to_string(chosen->rate).c_str(), rate, 39);
}

// Each row ties a number to a function, and the _AS forms give it a name of their own, such as
// "ytd" for add_up_year. Shared::run makes a plain function of a method of Employee, while
// print_emppix and get_wage_code, which fill buffers of the caller, are services.
static const krt_export table[] = {
    ENTRY(1, ini_G_staffbook),
    SHARED_ENTRY(2, next),
    SHARED_ENTRY(3, previous),
    ENTRY(4, group),
    SHARED_ENTRY(5, setkey),
    SHARED_ENTRY(6, clear),
    SHARED_ENTRY(7, view),
    SHARED_ENTRY(8, delet),
    SHARED_ENTRY(9, quit),
    SHARED_ENTRY(10, file),
    ENTRY_AS(11, "account", Shared::run<&Employee::enter_account>),
    ENTRY_AS(12, "ytd", Shared::run<&Employee::add_up_year>),
    SHARED_ENTRY(13, savescreen),
    SHARED_ENTRY(14, savefile),
    ENTRY_AS(15, "flag", Shared::run<&Employee::enter_exemption>),
    ENTRY_AS(16, "nameid", Shared::run<&Employee::enter_id>),
    SHARED_ENTRY(17, namefl),
    SHARED_ENTRY(18, alpnam),
    SHARED_ENTRY(19, state),
    SHARED_ENTRY(20, zip),
    SHARED_ENTRY(21, address),
    ENTRY_AS(22, "swappage", Shared::run<&Employee::go_to_payroll>),
    SHARED_ENTRY(23, did_it_change),
    SERVICE_AS(24, "staffbook_mmd", Shared::next_role),
    ENTRY_AS(25, "deduction_when", Shared::run<&Employee::enter_deduction>),
    ENTRY(26, version_info),
    ENTRY_AS(27, "photo", Shared::photos<&Photos::show>),
    ENTRY_AS(28, "big_photo", Shared::photos<&Photos::enlarge>),
    ENTRY_AS(29, "un_pix", Shared::photos<&Photos::leave>),
    ENTRY_AS(30, "staffbook_hotprint", Shared::photos<&Photos::print>),
    ENTRY_AS(31, "staffbook_f5", Shared::photos<&Photos::choose_printer>),
    SERVICE(32, print_emppix),
    ENTRY_AS(33, "pg_updn", Shared::run<&Employee::turn_page>),
    ENTRY_AS(34, "get_photo", Shared::photos<&Photos::enter>),
    ENTRY_AS(35, "expand_comments", Shared::expand),
    ENTRY_AS(36, "shrink_comments", Shared::shrink),
    ENTRY(37, ck_page),
    ENTRY_AS(38, "wage_code", Shared::run<&Employee::enter_wage_code>),
    SERVICE(39, get_wage_code),
    ENTRY_AS(40, "deposit_amt", Shared::run<&Employee::enter_deposit>),
    ENTRY_AS(41, "ToggleImportant", Shared::important),
    ENTRY_AS(42, "SortComments", Shared::sort),
};
EXPORTS("staffbook", 29, 29, table)
