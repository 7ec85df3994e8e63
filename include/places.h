// Where documents stand and which counter numbers them: for the program that keeps them on its screen, and for those
// that make them of other programs' records.
#pragma once
#include "rec/gj.h"
#include "rec/pi.h"
#include "rec/po.h"
#include "rec/si.h"
#include "rec/so.h"
#include "workspace.h"

struct Place {
    db_file GBL::*file;
    db_index GBL::*index;
    int number;                             // field
    const char *counter_of, *counter_name;  // screen and label
    int status = 0;                         // fixed value that tells the kinds of a shared file, each with its numbers
    u16 kinds = 0, kind = 0;                // bits of it
    db_index GBL::*shares_numbers = nullptr;  // with the records of another file
};

namespace places
{
constexpr Place sales_invoices{&GBL::sifile, &GBL::siix1, rec::si::number, "si", "si"};
constexpr Place purchase_invoices{&GBL::pifile, &GBL::piix1, rec::pi::number, "pi", "pi"};
constexpr Place sales_orders{&GBL::sofile, &GBL::soix1, rec::so::number, "so", "so", rec::so::status, rec::so::f_quote};
constexpr Place purchase_orders{&GBL::pofile, &GBL::poix1, rec::po::number, "po", "po"};
constexpr Place journal_documents{
    &GBL::gjfile, &GBL::gjix1, rec::gj::number, "gj", "no", rec::gj::status, rec::gj::f_transfer | rec::gj::f_invjob, 0,
    &GBL::procix1};
}  // namespace places
