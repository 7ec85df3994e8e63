// What ledgerreports offers to the programs that print statements.
#include "exports.h"
#include "ledgerreports.h"
#include "printed.h"

// Pairs each service with its number and hands the table to EXPORTS under the module's name; the
// numbers 7 to 10 are not taken.
static const krt_export table[] = {
    SERVICE(1, fin_1),
    SERVICE(2, get_famt),
    SERVICE(3, get_header_gl),
    SERVICE(4, line_flag),
    SERVICE(5, get_units),
    SERVICE(6, version_info),
    SERVICE(11, statement),
    SERVICE(12, statement_line),
    SERVICE(13, statement_heads),
    SERVICE(14, statement_period),
    SERVICE(15, statement_day),
    SERVICE(16, statement_is_wide),
};
EXPORTS("ledgerreports", 33, 33, table)
