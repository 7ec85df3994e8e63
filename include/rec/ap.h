// Vendor part of a name.
#pragma once

namespace rec::ap
{
constexpr int file = 6;

// Fields
constexpr int search_names = 1;                                                     // lines; copy of name::search_names
constexpr int comments = 2, comment_dates = 28, comment_marks = 29;                 // lines; comment list
constexpr int tn = 3, oi = 4, ca = 6, pr = 13, da = 25, at = 26, re = 27, fo = 30;  // prompts of those labels
constexpr int terms = 5, ship_via = 12;                                             // defaults of purchase documents
constexpr int extra = 8, user = 14;                                                 // "S1" to "S4"; "#0" to "#9"
constexpr int opened = 24;                                                          // MMDDYYYY; "OD"
constexpr int codes = 31;  // code letters; "0" inactive (sets name::f_inactive_vendor), "A" hold on all activity

// Relations
constexpr int name = 1, remit_to = 2;                    // link NAME; remit_to gives the pay-to address of checks
constexpr int expense_account = 3, payable_account = 6;  // account, profit centres 1-4, job; "GL", "AP"
constexpr int ship_to = 4;                               // links NAME; choices of "ST"; the first is the default

// Fixed values and their widths
// cents; journal sign: what we owe is negative; screens turn it; derived from the journal
constexpr int balance = -8, balance_w = 8;
constexpr int terms_code = -12, terms_code_w = 4;  // old terms code; kept by other programs
}  // namespace rec::ap
