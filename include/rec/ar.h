// Customer part of a name.
#pragma once

namespace rec::ar
{
constexpr int file = 5;

// Fields
constexpr int search_names = 1;         // lines; copy of name::search_names
constexpr int price_level = 2;          // L1, first letter = price level
constexpr int credit_limit = 3;         // cents; 0 or empty = none
constexpr int tax_number = 4;           // "RP"; filled = not taxed
constexpr int tax_rate = 5;             // 100 % = 1,000,000; "SR"; 0 = the company's rate
constexpr int ship_via = 6, terms = 8;  // defaults of new documents
// lines; comment list: text, date, "CS", date "ADT", "!" = important
constexpr int comments = 7, comment_dates = 47, comment_cs = 48, comment_adt = 49, comment_marks = 50;
constexpr int discount = 9;                        // 100 % = 1,000,000; general discount
constexpr int ca = 10, re = 27, ov = 31, vm = 44;  // prompts of those labels
constexpr int extra = 11;                          // "S1" to "S4"
constexpr int user = 15;                           // "#0" to "#9"
// special-price lines: level to force; price, 4 implied decimals; kind "C" category, "P" product line, else item;
// code; discount, 100 % = 10,000
constexpr int special_level = 25, special_price = 26, special_kind = 28, special_code = 29, special_discount = 30;
// lines, MMDDYYYY; window of the line, empty = open; on no screen; kept by other programs
constexpr int special_from = 45, special_to = 46;
constexpr int opened = 42;  // MMDDYYYY
// 19 characters; "GM": laid over line accounts: "?" keep, "*" keep the rest, other characters replace
constexpr int account_mask = 43;
// lines; document list "CRX" to "PDF": mark, date, text, date, text, date, date, texts, PDF file name
constexpr int doc_mark = 51, doc_rcd = 52, doc_rcb = 53, doc_rvd = 54, doc_rvb = 55, doc_exd = 56, doc_rnd = 57,
              doc_text = 58, doc_status = 59, doc_comment = 60, doc_pdf = 61;

// Relations
constexpr int name = 1;                   // link NAME
constexpr int ship_to = 2, salesman = 3;  // links, link NAME
// account, profit centres 1-4, job; "GL", "TA", "AR". Line 2 is profit centre 1
constexpr int sales_account = 4, tax_account = 5, receivable_account = 9;
constexpr int special_item = 7;  // links INV; item of the special-price line
constexpr int location = 8;      // link AUX; default stock location

// Fixed values and their widths
constexpr int spare_amount = -8, spare_amount_w = 8;  // cents; shown nowhere; 0; kept by other programs
constexpr int balance = -16, balance_w = 8;           // cents; derived from the journal
constexpr int terms_code = -20, terms_code_w = 4;  // old terms code, used when terms is empty; kept by other programs
constexpr int flags = -22, flags_w = 2;
constexpr int f_inactive = 0x1;
constexpr int f_hold = 0x4;  // sales need authorization
constexpr int f_cash_only = 0x8;
constexpr int f_po_required = 0x10;
constexpr int f_box_pricing = 0x40;
constexpr int rx_date = -24, rx_date_w = 2;  // day number; "RX"
}  // namespace rec::ar
