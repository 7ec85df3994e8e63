// Name entry: the search for a name, its list and its box.
#pragma once
#include "lookup.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/emp.h"
#include "rec/name.h"

// The kind of name a prompt takes is the relation of the name record that gives it its role.
enum : u16 { NAME_ANY = 0, NAME_CUSTOMER = 1, NAME_VENDOR = 2, NAME_EMPLOYEE = 3, NAME_FOURTH = 4 };

struct NameSearch {
    PWS* pws;
    u16 dbcur;
    u32 flags;
    u16 kind;
    u16 listed_first = 0;  // the kind that is likely, where any name will do
    bool inactive_too = false;
    std::string typed = {};  // without the letter for the kind
};

DMA match_name(const NameSearch& search, const uchar* text);
DMA pick_name(const NameSearch& search, const uchar* text, bool shortened = false);
DMA show_or_add_name(const NameSearch& search, DMA name);
