// What get offers to screens and other libraries.
#include "exports.h"
#include "get.h"

// This is the standard library: no client's own stands in its place.
static void version_info()
{
    entrypoint("GET", "", "");
    cpn("NONE", gbl->G_version, 9);
    gbl->G_version_flag |= 1;
}

static const krt_export table[] = {
    SERVICE(1, ini_G_get),
    ENTRY(2, version_info),
    SERVICE(3, AdjustJob),
    SERVICE(4, dspaccount),
    SERVICE(5, straccount),
    SERVICE(6, defaccount),
    SERVICE(7, GetRelGL),
    SERVICE(8, GetSubrelGL),
    SERVICE(9, PutRelGL),
    SERVICE(10, PutSubrelGL),
    SERVICE(11, trnaccount),
    SERVICE(12, getgl),
    ENTRY(13, showgl),
    ENTRY(14, showjob),
    SERVICE(15, getnam),
    SERVICE(16, getar),
    SERVICE(17, getinv),
    ENTRY(18, showinv),
    SERVICE(19, invmod),
    SERVICE(20, invadd),
    SERVICE(21, compose),
    SERVICE(22, dspinventory),
    SERVICE(23, getap),
    SERVICE(24, getemp),
    ENTRY(25, showname),
    ENTRY(26, showname_staffbook),
    SERVICE(27, superhelp),
    ENTRY(28, shelp_any),
    ENTRY(29, shelp_acctchart),
    ENTRY(30, shelp_inv),
    ENTRY(31, shelp_name),
    ENTRY(32, shelp_cust),
    ENTRY(33, shelp_vend),
    ENTRY(34, shelp_staffbook),
    ENTRY(35, shelp_invaux),
    ENTRY(36, shelp_billdesk),
    ENTRY(37, shelp_piv),
    ENTRY(38, shelp_buyorders),
    ENTRY(39, shelp_orderdesk),
    ENTRY(40, shelp_cashout),
    ENTRY(41, shelp_invoicedesk),
    ENTRY(42, shelp_pj),
    ENTRY(43, shelp_timecards),
    ENTRY(44, shelp_cashin),
    ENTRY(45, shelp_siv),
    ENTRY(46, shelp_journalbook),
    SERVICE(47, make_dir_record),
    ENTRY(48, world_inventory_dir),
    ENTRY(49, getfont),
    SERVICE(50, FillStyleBox),
    SERVICE(51, FindPrepayReceipts),
    SERVICE(52, show_line_names),
};
EXPORTS("get", 40, 40, table)
