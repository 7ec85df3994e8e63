// Every person and firm, once.
#pragma once

namespace rec::name
{
constexpr int file = 4;

// Fields
constexpr int id = 1;         // 20 characters; ID; what name prompts show and take
constexpr int full_name = 2;  // lines; L1 name, L2 second line
// lines; upper-case search names, 10 letters count; L1 made from the name. On a salesman: IDs of the users who may
// see his documents
constexpr int search_names = 3;
constexpr int address = 4;                                        // lines; street lines
constexpr int city = 5, state = 6, postal_code = 7, country = 8;  // state 2 letters; code without hyphen
// lines; 10 digits; label beside it ("FAX" marks a fax number). Only "word + ten digits" is split; other lines stay
// whole
constexpr int phones = 9, phone_labels = 21;
// lines; comment. Floral settings lines: "QS:<ID>", "FAX ORDER", "EMAIL ORDER", "BOXL=", "UPCL="; truckers "CUBE=",
// "BUCKET=", "BOX=", "SURCHARGE="
constexpr int notes = 10;
constexpr int user = 11;  // "=0" to "=9". user+1 "Y": name of the fourth kind; user+3 "INACTIVE": inactive
// lines; addresses; floral: an "FTP://server,user,password" line; L2 own sender address. The password is masked on
// screens and left out of lists and logs
constexpr int email = 22;
constexpr int extra_it = 23, extra_te = 24, extra_tc = 25;  // prompts "IT"/"IN", "TE", "TC"/"TN"
// "UN", "PW", "QU" of the customer screen only; for the others; web_word is never shown; kept by other programs
constexpr int web_user = 28, web_word = 29, web_question = 30;

// Relations
constexpr int customer = 1, vendor = 2, employee = 3;  // link; AR, AP, EMP record
constexpr int fourth = 4;  // link; record of the fourth kind ("/S"); nothing here writes it; kept by other programs

// Fixed values and their widths
constexpr int flags = -2, flags_w = 2;
constexpr int f_inactive_vendor = 0x1;
constexpr int f_inactive_customer = 0x2;
constexpr int f_inactive_employee = 0x4;
constexpr int f_vendor = 0x8;
constexpr int f_customer = 0x10;
constexpr int f_employee = 0x20;
constexpr int f_inactive = 0x40;
constexpr int f_of_broker = 0x80;  // at a nursery: its flower broker keeps it up to date
}  // namespace rec::name
