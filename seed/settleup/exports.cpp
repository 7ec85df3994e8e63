// What settleup offers to screens and other libraries.
#include "exports.h"
#include "settleup.h"

using namespace settleup;

static const krt_export table[] = {
    ENTRY(16, start_payments),
    SERVICE(1, pay_harvest_advance),
    SERVICE(2, pay_2_progress),
    ENTRY(3, ini_popup),
    ENTRY(4, accept_popup),
    ENTRY(5, quit_popup),
    SERVICE(6, GetARBal),
    ENTRY(7, calc_popup),
    ENTRY_AS(8, "lot", enter_lot),
    ENTRY_AS(9, "contract", enter_contract),
    ENTRY(10, FileSafReceiver),
    ENTRY(11, SafIni),
    ENTRY(12, SafClear),
    ENTRY(13, SafQuit),
    SERVICE(14, GetAPBal),
    ENTRY(15, ini),
    ENTRY(17, list_due),
    ENTRY(18, mark_due),
    ENTRY(19, show_owed),
    ENTRY(20, pay_due),
    ENTRY(21, leave_payments),
    ENTRY_AS(22, "clear", clear_payments),
    ENTRY(23, print_payments),
    ENTRY(24, print_statements),
    ENTRY(25, change_terms),
    ENTRY(26, enter_safflower_weight),
    SERVICE(27, waits_for_money),
    SERVICE(28, earlier_unpaid),
    ENTRY(29, enter_safflower_day),
};
EXPORTS("settleup", 108, 108, table)
