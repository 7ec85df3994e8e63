// Purchase orders of the editions that deal in items. A flower broker numbers his by the sales order, "-" and the
// nursery's ID.
#pragma once
#include "po.h"

namespace rec::item_po
{
using namespace rec::po;

// Fields
constexpr int beyond = 24;  // lines of decimal text; what came though it was not ordered
constexpr int drawn = 88;   // lines; as on sales orders
constexpr int kind = 5;     // number
// cycle is "cycle code of po" in the report dictionary
constexpr int co = 7, header = 8, oo = 22, cycle = 23;
// lines, 2 implied decimals; prompts 29-31: factors of the quantity
constexpr int case_a = 12, case_b = 13, case_c = 14;
constexpr int box_size = 15, freight_total = 17;  // lines; number; prompts 39, 51

// Relations
constexpr int vendor = 1, ship_to = 9;                      // link NAME
constexpr int item = 2, serial = 5, lot = 7, location = 8;  // links; line n
// account and profit centre of each line; links
constexpr int line_account = 3, line_pc2 = 10, line_pc3 = 11, line_pc4 = 12, line_job = 6;
constexpr int total_account = 4;  // account, profit centres 1-4, job; payable

// Fixed values and their widths
// day number
constexpr int sd = -8, sd_w = 2, cd = -10, cd_w = 2;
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
}  // namespace rec::item_po
