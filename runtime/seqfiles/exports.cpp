// What seqfiles offers to screens and other libraries.
#include "exports.h"

// Ties the functions for text files, folder searches and registry lookups to their entry numbers
// and hands the table over as seqfiles.
static const krt_export table[] = {
    SERVICE(13, ini_G_seqfiles), SERVICE(101, sopenr),   SERVICE(102, sopenw),    SERVICE(103, sreadl),
    SERVICE(104, swritel),       SERVICE(105, sclose),   SERVICE(106, sfind),     SERVICE(107, sfindn),
    SERVICE(108, slookup),       SERVICE(109, copyfile), SERVICE(110, dir_first), SERVICE(111, dir_next),
    SERVICE(112, GetRegistry),
};
EXPORTS("seqfiles", 151, 151, table)
