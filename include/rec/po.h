// Purchase orders.
#pragma once

namespace rec::po
{
constexpr int file = 22;

// Fields
constexpr int number = 1;              // broker: sales order number "-" nursery ID
constexpr int ordered = 2, open = 11;  // lines of decimal text
constexpr int beyond = 24;             // the same; what came though it was not ordered
// lines; lines, 4 implied decimals; a cost whose prompt shows 5 or 6 decimals is stored with its point and read as
// it stands
constexpr int description = 3, unit_cost = 4;
constexpr int kind = 5, invoices_left = 6;  // number; as SO co header; "-1" when filed blank
// cycle is "cycle code of po" in the report dictionary
constexpr int co = 7, header = 8, terms = 9, ship_via = 10, oo = 22, cycle = 23;
constexpr int user = 12;  // "#0" to "#9"
// lines, 2 implied decimals; prompts 29-31: factors of the quantity
constexpr int case_a = 12, case_b = 13, case_c = 14;
constexpr int box_size = 15, freight_total = 17;  // lines; number; prompts 39, 51

// Relations
constexpr int vendor = 1, ship_to = 9;                      // link NAME
constexpr int item = 2, serial = 5, lot = 7, location = 8;  // links; line n
// account and profit centre of each line; links
constexpr int line_account = 3, line_pc2 = 10, line_pc3 = 11, line_pc4 = 12, line_job = 6;
constexpr int total_account = 4;  // account, profit centres 1-4, job; payable
constexpr int drawn_as = 13;      // as on sales orders

// Fixed values and their widths
// day number
constexpr int date = -2, date_w = 2, sd = -8, sd_w = 2, cd = -10, cd_w = 2, last_invoice = -12, last_invoice_w = 2;
constexpr int terms_code = -6, terms_code_w = 4;
constexpr int status = -14, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_closed = 0x2;
constexpr int f_refiled = 0x4;
constexpr int f_accepted = 0x200;
constexpr int f_refused = 0x400;
constexpr int f_reply_c = 0x800;
constexpr int f_reply_d = 0x1000;
constexpr int f_reply_s = 0x2000;
constexpr int f_warned = 0x4000;
constexpr int sent_at = -18, sent_at_w = 4;  // seconds; set when the order message is written
}  // namespace rec::po
