// Purchase orders, grower contracts and requests for quotation of the seed edition.
#pragma once

namespace rec::seed_po
{
constexpr int file = 22;

// Fields
constexpr int number = 1;
constexpr int ordered = 2;  // by line, decimal text; quantity ordered, in bulk
// by line, decimal text; quantity still to come (never the received quantity); 0 or less = used up; empty counts as
// 1. Lines end at the first one without open_quantity and description
constexpr int open_quantity = 11;
constexpr int first_ordered = 42;  // by line, decimal text; quantity as first ordered; empty in a line made by a split
constexpr int description = 3;     // by line
constexpr int unit_cost = 4;       // by line, 4 implied decimals
// by line; the cost as typed; on a grower contract the pricing text handed to GetContractPrice
constexpr int cost_text = 45;
constexpr int t_fr = 5, comments = 7, invoice_text = 8;  // invoice_text goes to the invoice's "OB"
// number; receipts still to come; "-1" = not counted; a back-out of an invoice adds one
constexpr int receipts_left = 6;
constexpr int terms = 9, ship_via = 10;        // terms, ship via
constexpr int user = 12;                       // "#0".."#9"
constexpr int unit = 22, package = 27;         // by line; unit letter ("L" when empty); package, and ":" + location
constexpr int order_text = 23;                 // by line; variety::order_text
constexpr int pls_mark = 24, pls_factor = 41;  // by line, 4 implied decimals; pure-live-seed mark and factor
constexpr int ship_date = 25,
              line_ship_date = 32;  // ship-date text, by line; ship date of the document and of the line
// vendor_account_no from ap::ca, ap::codes from ap::fo
constexpr int t_sp = 26, t_so = 28, t_bn = 29, vendor_account_no = 30, fob = 31, t_cc = 33;
constexpr int acres = 34;                       // by line, number; factor of the quantity: ordered = "QA" x acres
constexpr int crop_year = 35;                   // number; crop year of the document
constexpr int land_number = 36;                 // by line; "FI", from pcontract::land_number
constexpr int invoice_text2 = 37;               // goes to the invoice's "WA"
constexpr int t_tt = 38, t_pq = 39, t_ct = 40;  // by line; carried
constexpr int zone = 46;                        // by line; one-letter cleaning zone
constexpr int t_ph = 47, t_ce = 49, t_sq = 50, t_fh = 51, t_qr = 52, t_cf = 53;  // by line; carried
constexpr int changed_on = 48;  // by line, MMDDYY; day of the last quantity change
constexpr int line_no = 54;     // by line, number; contract line that the order line prefers to draw on
// carried
constexpr int t_ld = 55, t_cy = 56, t_sl = 57, t_en = 58, t_pt = 59, t_mr = 60, t_sx = 62, t_fx = 63, t_cs = 64,
              t_gm = 65, t_cr = 66, t_sc = 67, t_su = 68, t_ss = 69, t_sy = 70, t_qc = 71, t_sz = 72, t_p1 = 73,
              t_pf = 74, t_ctp = 75, t_prb = 76;
constexpr int line_codes = 77;  // by line, codes; "C" = line closed
// codes; 0 voided; 1 closed; 2 refiled; 3 reopened; 5 grower contract or request for quotation; 7 never closed by
// receipts; C draws and links nothing; D production order; F early sign-up bonus
constexpr int codes = 78;
constexpr int t_sdt = 79, t_shd = 80, received = 81, pdf_files = 82;  // by line, marks, lines; received box; PDF files
constexpr int grower_flags = 43, share = 44;  // lines, number, lines, 100 % = 10,000; grower lines: flags
constexpr int f_member = 0x1;
constexpr int f_grower = 0x2;          // else landlord
constexpr int f_deferred = 0x4;        // paid later
constexpr int f_contract_price = 0x8;  // else pool price
constexpr int f_gn = 0x10;             // prompt "GN"; share, empty = 10000

constexpr int beyond = 83;  // by line; what invoices brought beyond the open quantity
// by line, marks; parted from the line before it: both count as one line for documents that remember its number
constexpr int parted = 84;
constexpr int lot_given = 85;    // by line; the lot it got when all of it had come: it goes when that is taken back
constexpr int line_number = 87;  // by line; by which documents remember it, once others were put above it or taken out
// by line, "document:quantity", ...; what each document drew on it, in the line's unit: so much goes back
constexpr int drawn = 88;
constexpr int drawers = 89;  // documents of which is kept what they drew, also when they found no line for their seed
constexpr int last_number = 90;  // the highest line_number that was given
// Relations
constexpr int vendor = 1;            // links, packed; line 1 vendor or grower; lines 2 on further growers and landlords
constexpr int variety = 2, lot = 3;  // by line; variety; lot (0 = any lot)
constexpr int account = 4, pc1 = 5, pc2 = 6, pc3 = 7, pc4 = 8, job = 9;  // by line; line account
constexpr int doc_account = 10;                                          // lines 1-6 as a GL; document account
// link NAME; salesman: the user IDs in his description may see the document
constexpr int ship_to = 11, broker = 13, field_man = 16, salesman = 19, t_cl = 21;
// links, newest first; purchase invoices received, grower statements, orders drawn on the contract
constexpr int documents = 12;
constexpr int sales_order = 14;          // by line; sales order served ("ON")
constexpr int pcontract = 15;            // by line; production contract
constexpr int stock_seed = 17;           // by line; lot of the stock seed
constexpr int drawn_on = 18;             // by line; purchase contract (same file) the line draws on
constexpr int producer = 20, crop = 22;  // by line; producer's NAME; crop

// Fixed values and their widths
constexpr int date = -2, date_w = 2;                          // day number; document date
constexpr int terms_code = -6, terms_code_w = 4;              // number; numeric terms, used when terms is empty
constexpr int t_sd = -8, t_sd_w = 2, t_dd = -18, t_dd_w = 2;  // day number; carried dates
constexpr int closing_date = -10, closing_date_w = 2;         // day number; closing date; tested by the purge
constexpr int last_receipt = -12, last_receipt_w = 2;         // day number; date of the last receipt
}  // namespace rec::seed_po
