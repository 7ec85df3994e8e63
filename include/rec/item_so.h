// Sales orders and quotes of the editions that deal in items.
#pragma once
#include "so.h"

namespace rec::item_so
{
using namespace rec::so;

// Fields
// lines of decimal text; open still to ship; a quote copies ordered there at filing
constexpr int ordered = 2, open = 14;
constexpr int beyond = 58;  // lines; what went out though it was not ordered
constexpr int drawn = 88;   // lines; "4711:50000,4712:0", the invoices that drew on it, and how much each has of it
constexpr int description = 3, price_level = 4, unit_price = 5, taxable = 6;  // 4 implied decimals, Y/N lines
constexpr int kind = 7;  // order: invoice type code; floral interval code, "E..." = no backorder
// number; counted down by each invoice, closed at 0; 0 and "-1" (65535) are not counted
constexpr int invoices_left = 8;
constexpr int co = 9, header = 10, ship_via = 12, terms = 13;  // co "CO", on quotes "FN"
constexpr int customer_po = 11;                                // also of quotes
constexpr int user = 15;                                       // "#0" to "#9"
// Of a flower broker: lines, cents; what of one is for its way, for its nursery and for him
constexpr int agreed_freight = user + 4, agreed_price = user + 5, agreed_broker = user + 6;
constexpr int cycle = 25;                       // cycle code; digits = days between invoices; filled = standing order
constexpr int came_again = 60;                  // "." = it has brought its goods as a standing order
constexpr int line_code = 26, part_price = 27;  // lines; as on invoices
constexpr int fo = 28, ph = 29, fd = 31;
constexpr int unit_cost = 30;         // lines, 4 implied decimals; quotes, progress billing
constexpr int one_time_address = 32;  // lines; "OO"
// letters per line; "+-" column; the broker keeps flag letters: 0x1 on a purchase order, 0x2 skipped or refused
constexpr int markers = 33;
constexpr int box = 34, box_packed = 35, box_shipped = 36, box_packer = 38;  // lines; prompts 73-75
// lines; what line n bills of its billed_source: the reference there, quantity, cost and amount
constexpr int billed_part = 59;
// lines; three values that a nursery reports for what it has shipped
constexpr int confirmed_a = 16, confirmed_b = 17, confirmed_c = 18;
constexpr int tn = 39, tl = 40, sn = 41, popup_answer = 57;

// Relations
constexpr int salesman = 5, ship_to = 6;                     // link NAME
constexpr int item = 2, serial = 7, lot = 9, location = 10;  // links; line n
// account and profit centre of each line; links; account of line n
constexpr int line_account = 3, line_pc2 = 17, line_pc3 = 18, line_pc4 = 19, line_job = 8;
constexpr int total_account = 4;  // account, profit centres 1-4, job; receivable
constexpr int made = 11;  // links SO, SI; quote: documents made from it; order: L1 its quote; kept by other programs
constexpr int billing_job = 20, billed_source = 21;  // link JOB; links; progress billing; source document of line n
constexpr int ship_from = 12, second_source = 13, nursery = 14, cross_dock = 15;  // links NAME; line n
constexpr int broker = 16;                                                        // link NAME

// Fixed values and their widths
// day number; "SD"; "LI", on quotes "NC"
constexpr int ship_date = -8, ship_date_w = 2, last_invoice = -12, last_invoice_w = 2;
constexpr int status = -14, status_w = 2;
constexpr int f_refiled = 0x4;
constexpr int f_no_backorder = 0x8;
constexpr int f_backordered = 0x10;
constexpr int f_keep_open = 0x80;  // out of selection
constexpr int f_confirmed = 0x400;
constexpr int f_progress = 0x800;
}  // namespace rec::item_so
