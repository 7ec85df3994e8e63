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
    SERVICE(1, ini_G_get),  ENTRY(2, version_info),   SERVICE(3, AdjustJob),   SERVICE(4, dspaccount),
    SERVICE(5, straccount), SERVICE(6, defaccount),   SERVICE(7, GetRelGL),    SERVICE(8, GetSubrelGL),
    SERVICE(9, PutRelGL),   SERVICE(10, PutSubrelGL), SERVICE(11, trnaccount), SERVICE(12, getgl),
    ENTRY(13, showgl),      ENTRY(14, showjob),       SERVICE(15, getnam),     SERVICE(16, getar),
    SERVICE(23, getap),     SERVICE(24, getemp),      ENTRY(25, showname),     ENTRY(26, showname_staffbook),
};
EXPORTS("get", 40, 40, table)
