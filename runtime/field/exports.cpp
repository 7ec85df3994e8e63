// What field offers to screens and other libraries.
#include "exports.h"

// Lists the calls on fields, fixed values, links and remembered lines, each with the number it is
// exported under, and hands the table to EXPORTS as "field".
static const krt_export table[] = {
    SERVICE(5, fdget),    SERVICE(6, fdlin),    SERVICE(8, fdaddb),    SERVICE(11, fdput),  SERVICE(101, fdputf),
    SERVICE(102, fddel),  SERVICE(103, fdadda), SERVICE(104, fdsub),   SERVICE(105, fdfnd), SERVICE(106, fdbin),
    SERVICE(107, rlget),  SERVICE(108, rlput),  SERVICE(109, rlget_s), SERVICE(110, rllin), SERVICE(111, rldel),
    SERVICE(112, rladdb), SERVICE(113, rladda), SERVICE(114, rlgt),    SERVICE(115, hndl),  SERVICE(116, fdrclr),
};
EXPORTS("field", 147, 147, table)
