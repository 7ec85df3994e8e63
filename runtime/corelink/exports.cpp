// The dispatcher: finds the library and function behind a number or a name, and offers what every library needs to
// run one: buffers, waits, worker threads, pieces of the window, 64-bit numbers.
#include "exports.h"

static const krt_export table[] = {
    SERVICE(1, tile),
    SERVICE(2, trace_setup),
    SERVICE(3, bpt),
    SERVICE(4, fremod),
    SERVICE(5, getmod),
    SERVICE(8, pshpop),
    SERVICE(16, pause_ms),
    SERVICE_AS(17, "pause", pause_),
    SERVICE(20, entrypoint),
    SERVICE(21, browse_filename),
    SERVICE(30, s8btd),
    SERVICE(31, s8dtb),
    SERVICE(32, s8dvr),
    SERVICE(40, inval_rect),
    SERVICE(41, TransBlt),
    SERVICE(42, outpos),
    SERVICE(43, outstr),
    SERVICE(46, otherlib),
    SERVICE(47, track_MMDs),
    SERVICE(60, pause_ms_safe),
    SERVICE(65, reg_screen_tracker),
    SERVICE(101, check_MMD_chain),
    SERVICE(102, dump_old_MMDs),
    SERVICE(103, dump_MMDs_from_this_db),
    SERVICE(104, test_MMD_leaks),
    SERVICE(105, test_heap_leaks),
    SERVICE(106, test_PWS),
    SERVICE(107, test_cookies),
    SERVICE(108, test_connection),
};
EXPORTS("corelink", 133, 133, table)
