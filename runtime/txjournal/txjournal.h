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
