// What record offers to screens and other libraries.
#include "background.h"
#include "exports.h"

static const krt_export table[] = {
    SERVICE(1, ini_G_record),     SERVICE(3, rcclr),           SERVICE(8, rcred),
    SERVICE(12, rctmp),           SERVICE(56, ixbest),         SERVICE(57, ixstep),
    SERVICE(101, rcxpd),          SERVICE(102, rcredf),        SERVICE(103, rcredl),
    SERVICE(104, rcredlf),        SERVICE(105, krt_locked_by), SERVICE(106, rcone),
    SERVICE(107, rconel),         SERVICE(108, mlfirst),       SERVICE(109, mlget),
    SERVICE(110, rcalc),          SERVICE(111, rccpy),         SERVICE(112, rcwrt),
    SERVICE(113, rcwrtd),         SERVICE(114, rcdel),         SERVICE(115, TestLock),
    SERVICE(116, WeBrokeLock),    SERVICE(117, rcdlok),        SERVICE(118, rcdunlok),
    SERVICE(119, WarnPWSLockSet), SERVICE(120, krt_post),      SERVICE(121, krt_balance),
    SERVICE(122, krt_balance_on), SERVICE(123, krt_postings),  SERVICE(124, krt_after_read),
    SERVICE(125, dadfil),         SERVICE(126, dadname),       SERVICE(127, open_file),
    SERVICE(128, read_file),      SERVICE(129, write_file),    SERVICE(130, lseek_file),
    SERVICE(131, truncate_file),  SERVICE(132, delete_file),   SERVICE(133, ststs),
    SERVICE(134, ixexac),         SERVICE(135, idxwld),        SERVICE(136, index_sig),
    SERVICE(137, is_subnum),      SERVICE(138, index_sub),     SERVICE(139, ixela),
    SERVICE(140, ixeld),          SERVICE(141, keytext),       SERVICE(142, kavin),
    SERVICE(143, kavout),         SERVICE(144, krt_commit),    SERVICE(145, krt_rollback),
    SERVICE(146, krt_end_read),   SERVICE(147, krt_is_posted), SERVICE(148, krt_lock_ahead),
    SERVICE(149, krt_take_lock_from),
};
EXPORTS("record", 146, 146, table)
