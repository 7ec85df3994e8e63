// Figures for statements. Nothing is kept between runs, so there is nothing to let go.
#include "exports.h"

void statcalc_clear_MMD(void) {}

static const krt_export table[] = {SERVICE(101, statcalc_clear_MMD)};
EXPORTS("statcalc", 171, 171, table)
