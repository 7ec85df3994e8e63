// Lots of seed.
#pragma once

namespace rec::lot
{
constexpr int file = 25;

// Fields
constexpr int number = 1;                       // 40 characters; lot number, unique within its variety
constexpr int package = 2, package_shown = 39;  // package; package_shown, when not empty, is shown instead
constexpr int comments = 6, notes = 57;         // lines; comments; notes of the purity lines
constexpr int unit_cost = 8;                    // 4 implied decimals; unit cost = sum of the elements
// 4 implied decimals; cost elements "PR", "CN", "FI", "MI", "DI", "OV" (0 price paid, 1 to 5 by entry codes M, N, O,
// P, Q)
constexpr int cost_0 = 9, cost_1 = 10, cost_2 = 11, cost_3 = 12, cost_4 = 13, cost_5 = 14;
// 4 implied decimals; elements 6 treatment, 7 royalty, 8 testing, 9 packaging, 10 handling, 11 market cost
// adjustment ("TT", "RO", "TE", "PK", "HA", "MC")
constexpr int cost_6 = 127, cost_7 = 123, cost_8 = 124, cost_9 = 126, cost_10 = 125, cost_11 = 128;
// lines, 4 implied decimals, lines; element 12: all lines of other_costs summed
constexpr int other_costs = 15, other_cost_texts = 16;
// number, then a unit letter; unit_cost is the cost of that many of that unit; no number = 1; empty = the lot's unit
constexpr int cost_basis = 66;
constexpr int place = 17;      // location shown first; default pallet text "PL" of a receiver
constexpr int warehouse = 60;  // warehouse, when nothing else names a location
// lines, lines, 4 implied decimals; quantity by place: "package:location" and its quantity. Processing moves lower
// and raise them; "BOX" and "MINI" entries are not shipped from
constexpr int sub_package = 76, sub_quantity = 77;
// lines, as variety::price, variety::price_percent, variety::price_level, variety::price_break, variety::price_unit,
// variety::price_check; own price array; empty = the master lot's, then the variety's
constexpr int price = 43, price_percent = 50, price_level = 44, price_break = 45, price_unit = 65, price_check = 51;
constexpr int treatment = 31;                   // treatment; "NONE" and "NO" count as none
constexpr int coating_code = 37, coating = 40;  // coating: either sets code CTD, shown "CTD(text)"
constexpr int certificate = 106;                // certification; "NONE..", "UNCE.." and "NO .." count as none
// codes; DRM dormant (counts nowhere); CNS, CTU consigned; RJT, RTN rejected; STP, STK, PRD not for sale (PRD
// production lot, STK seedstock); BRE, FOU breeder, foundation; HLD on hold, TST in test, RLS released; CTD coated;
// TRT treated; CRT certified; REG, UNC, SOD further seed classes; FND (never with CRT); BRN child lot
constexpr int codes = 113;
constexpr int germ_date = 21;  // by line, MMDDYYYY; germination test lines, newest first: date
constexpr int germ_test = 84;  // by line; name of the test; "NAME.1" is a replicate of "NAME"
// by line, 100 % = 10,000; "PE", "HS", "24", "CG", "HG"; shown with up to two decimals. Calculations take the
// hundredths
constexpr int germination = 19, hard_seed = 20, germ_24 = 38, germ_cg = 83, germ_hg = 107;
// by line, decimal text; "SG", "DG": percentages kept as typed, also when taken from the master lot
constexpr int germ_sg = 112, germ_dg = 141;
// by line; further germination columns; cleanout "TQ": first line = clean-out (decimal text), the default output
constexpr int t_lt = 22, t_vi = 23, t_sn = 24, t_bi = 25, t_qt = 58, t_nt = 59, cleanout = 88, t_go = 89, t_mo = 94,
              t_pt = 129, t_oi = 130, t_gc = 134;
constexpr int germ_pdf = 136, germ_check = 138;     // by line; PDF file; "." = checked line
constexpr int purity_date = 26, purity_test = 135;  // by line; purity test lines, newest first: date, name
// by line, 100 % = 10,000; five components, together 10000
constexpr int purity = 27, inert = 30, other_crop = 29, weed_seed = 28, component = 93;
// by line; further purity columns
constexpr int t_ap = 54, t_dp = 55, t_ot = 56, t_ph = 79, t_tc = 85, t_el = 90, t_op = 131, t_ul = 140;
// by line, items split by 254; details of a purity line, one column a detail prompt ("ON" .. "RP")
constexpr int d_on = 68, d_os = 69, d_is = 70, d_ip = 71, d_cw = 62, d_cp = 63, d_wn = 46, d_wp = 47, d_sw = 48,
              d_pw = 49, d_pg = 91, d_rd = 132, d_rp = 133;
constexpr int purity_pdf = 137, purity_check = 139;  // by line; as germ_pdf, germ_check
// lines; mixture: purity and germination of each component
constexpr int mix_purity = 75, mix_germination = 74, t_mn = 73;
constexpr int pls = 72;  // 100 % = 10,000; pure live seed of a lot without master; a sub-lot keeps none
// lines, newest first: MMDDYYYY, 4 implied decimals twice; "VA" shows "PC" - "CC"
constexpr int t_dc = 34, t_pc = 32, t_cc = 33;
// lines, MMDDYYYY; history, oldest first: "DO/" + process number, or the invoice number
constexpr int history_date = 36, history_text = 35;
constexpr int t_ua = 61, t_ub = 64, t_po = 109;  // from variety::lot_ua, variety::lot_ub, variety::lot_po
constexpr int size = 67, priming = 148;          // "BS", "PRI"; filled by processing for one client
constexpr int t_rs = 42, t_od = 53;              // carried; receiving file columns 29, 40
constexpr int user = 96;                         // "#0".."#9"
constexpr int photos = 110;                      // at most 14 lines; photo files
// mark, lines, "+" or "-"; check box; plus and minus columns
constexpr int t_wm = 111, t_blr = 149, t_pse = 150, t_ec = 151, t_sal = 152;
// carried
constexpr int t_ai = 3, t_sh = 4, t_bn = 5, t_sl = 7, t_ml = 41, t_or = 52, t_t1 = 78, t_br = 80, t_cf = 81, t_df = 82,
              t_iv = 86, t_py = 87, t_ed = 92, t_td = 95, t_pa = 108, t_bl = 114, t_sa = 115, t_ea = 116, t_ht = 117,
              t_av = 118, t_gu = 119, t_as = 120, t_bg = 121, t_mm = 122, t_dm = 142, t_gen = 143, t_fd = 144,
              t_fm = 145, t_fnd = 146, t_fc = 147;

constexpr int worth = 153;  // cents; line n = element n - 1 of what is on hand. The unit costs follow from it
// lines; places that are called otherwise by now, as documents of then name them
constexpr int place_before = 154, place_now = 155;
// Relations
// link NAME; location ("LO"), vendor ("SO"), owner ("OW"), grower or producer ("GW"), "C3"
constexpr int location = 1, source = 3, owner = 12, grower = 15, t_c3 = 16;
constexpr int variety = 2;           // link
constexpr int committing = 4;        // links, packed; sales orders and process documents that commit seed of the lot
constexpr int account = 5, pc1 = 6;  // lines 1-3; inventory, cost (offset) and third account with first profit centre
constexpr int other_lot = 11;        // link; another lot ("OL"): the lot it was processed from
// links, parallel to history_text; process documents and purchase invoices of the history lines
constexpr int history = 13;
constexpr int master = 14;     // link; master lot (same variety, itself no sub-lot); a sub-lot stores only what differs
constexpr int contracts = 17;  // links, packed; grower contracts (PO file) with a line of the lot
constexpr int parent1 = 18, parent2 = 19;  // links; parent lots, never the same
constexpr int mother = 20, children = 21;  // link, links, packed; mother lot and child lots, kept in step both ways

// Fixed values and their widths
constexpr int on_hand = -8, on_hand_w = 8;         // 4 implied decimals, signed; on hand in the lot's unit
constexpr int seed_count = -12, seed_count_w = 4;  // number; seeds per pound
constexpr int unit = -14, unit_w = 2;              // unit word
}  // namespace rec::lot
