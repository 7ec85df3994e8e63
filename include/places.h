// Where documents stand and which counter numbers them: for the program that keeps them on its screen, and for those
// that make them of other programs' records.
#pragma once
#include <array>
#include "rec/gj.h"
#include "rec/lot.h"
#include "rec/pi.h"
#include "rec/po.h"
#include "rec/process.h"
#include "rec/si.h"
#include "rec/item_so.h"
#include "workspace.h"

struct Place {
    db_file GBL::*file;
    db_index GBL::*index;
    int number;                             // field
    const char *counter_of, *counter_name;  // screen and label
    int status = 0;                         // fixed value that tells the kinds of a shared file, each with its numbers
    u16 kinds = 0, kind = 0;                // bits of it
    db_index GBL::*shares_numbers = nullptr;                       // with the records of another file
    db_file GBL::*numbered_by = nullptr;                           // whose lock gives them then; null: its own
    std::array<std::array<const char*, 2>, 3> further_counters{};  // asked where the first one keeps none
    int number_length = 20;
    u16 within = 0;  // relation: numbers are unique only within that record
};

namespace places
{
constexpr Place sales_invoices{&GBL::sifile, &GBL::siix1, rec::si::number, "si", "si"};
constexpr Place purchase_invoices{&GBL::pifile, &GBL::piix1, rec::pi::number, "pi", "pi"};
constexpr Place sales_orders{&GBL::sofile, &GBL::soix1,          rec::item_so::number, "so",
                             "so",         rec::item_so::status, rec::item_so::f_quote};
constexpr Place purchase_orders{&GBL::pofile, &GBL::poix1, rec::po::number, "po", "po"};
constexpr Place journal_documents{
    &GBL::gjfile, &GBL::gjix1, rec::gj::number, "gj", "no", rec::gj::status, rec::gj::f_transfer | rec::gj::f_invjob, 0,
    &GBL::procix1};
// What the plant does. The journal has a document of the same number for each.
constexpr Place processes{.file = &GBL::procfile,
                          .index = &GBL::procix1,
                          .number = rec::process::number,
                          .counter_of = "process",
                          .counter_name = "pn",
                          .shares_numbers = &GBL::gjix1,
                          .numbered_by = &GBL::gjfile,
                          .further_counters = {{{"ic", "no"}, {"gj", "no"}}}};
constexpr Place receivers{.file = &GBL::procfile,
                          .index = &GBL::procix1,
                          .number = rec::process::number,
                          .counter_of = "receiver",
                          .counter_name = "pn",
                          .shares_numbers = &GBL::gjix1,
                          .numbered_by = &GBL::gjfile,
                          .further_counters = {{{"process", "pn"}, {"ic", "no"}, {"gj", "no"}}}};
constexpr Place lots{.file = &GBL::lotfile,
                     .index = &GBL::lotix1,
                     .number = rec::lot::number,
                     .counter_of = "lot",
                     .counter_name = "nm",
                     .number_length = 40,
                     .within = rec::lot::variety};
}  // namespace places
