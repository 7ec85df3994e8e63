// The books of a company.
#pragma once
#include "pch.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/job.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/pi.h"
#include "rec/tj.h"

struct txjournal_static {
    u32 none;  // balances and entries live in the database; the block only says that the library is there
};

#pragma GCC visibility push(default)
extern "C" {
// As trnfil. owners[n - 1], when not 0, is the name whose invoice line n of the map settles: his balance moves, not that
// of the entry's name.
DMA trnfil_owned(u16 dbcur, u16 file, TMS* map, const DMA* owners, u16 count);
}
#pragma GCC visibility pop
