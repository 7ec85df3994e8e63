// Jobs.
#pragma once

namespace rec::job
{
constexpr int file = 9;

// Fields
constexpr int number = 1, title = 2, description = 3, comments = 4, tp = 5, ib = 6;  // lines
constexpr int est_quantity = 18, est_text = 19, est_code = 20, est_price = 21;       // lines; estimate
constexpr int document = 22;                                                         // file name
constexpr int user = 37;                                                             // "#0" to "#9"

// Relations
constexpr int customer = 1, lo = 2, architect = 3, gc = 4, st = 19;  // link NAME; "OW" "LO" "AR" "GC" "ST"
constexpr int master = 6, sub_jobs = 18;  // link, links JOB; kept both ways; kept by other programs
// links TT, GJ; documents charged to the job, each once; kept by other programs
constexpr int tickets = 7, journals = 8;
constexpr int purchases = 9;                            // links PI; the same; derived from the journal
constexpr int account = 10;                             // account, profit centres 1-4, job;
constexpr int est_item = 15;                            // links INV; of estimate line n
constexpr int purchase_orders = 16, sales_orders = 17;  // links PO, SO; kept by other programs

// Fixed values and their widths
constexpr int flags = -2, flags_w = 2;  // flag letters
// cents; "AS", "AP" as last shown
constexpr int cost_shown = -10, cost_shown_w = 8, billed_shown = -18, billed_shown_w = 8;
constexpr int bd = -20, bd_w = 2, sd = -22, sd_w = 2, cd = -24, cd_w = 2;                      // day number
constexpr int pa = -32, pa_w = 8, iv = -40, iv_w = 8, ca = -48, ca_w = 8, re = -56, re_w = 8;  // cents
constexpr int pc = -60, pc_w = 4;
}  // namespace rec::job
