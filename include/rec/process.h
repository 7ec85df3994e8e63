// Process documents: cleaning, receiving, composing. On a receiver the output lines are the weighed loads.
#pragma once

namespace rec::process
{
constexpr int file = 31;

// Fields
constexpr int number = 1;       // document number; one number range with GJ
constexpr int description = 2;  // description; "Receiver", "Shipping Order" from warehouse files
// by line, 4 implied decimals; quantities; on a receiver out_quantity is the load's clean pounds
constexpr int in_quantity = 3, out_quantity = 4;
constexpr int in_cost = 5, out_cost = 6;  // by line, 4 implied decimals; unit costs
// by line, codes; line codes: CMT only commits; T no transaction; S no inventory or cutoff line; LOC takes no cost;
// K shares the input value; ALC; cost entry codes L M N O P Q J ROY TST PKG HND MCA R
constexpr int in_codes = 7, out_codes = 8;
constexpr int comments = 9, t_do = 10;      // lines; "CO", "DO"
constexpr int in_unit = 11, out_unit = 12;  // by line; unit letters
// by line, 4 implied decimals; pure-live-seed mark of an output line; its factor = out_pls_factor2 x out_pls_factor1
// / 100,000,000. Only blend sheets write them
constexpr int out_pls_mark = 16, out_pls_factor1 = 18, out_pls_factor2 = 21;
constexpr int templates = 17;                              // lines; template names
constexpr int in_package = 22, out_package = 23;           // by line; package, and ":" + location
constexpr int t_pc = 28, t_bx = 36, t_we = 37, t_os = 44;  // carried
constexpr int gross = 31, tare = 32;  // by line, 4 implied decimals; weights of a load in pounds; shown as whole pounds
constexpr int t_wt = 33;              // by line; weight ticket text; the lot text on a safflower receiver
constexpr int place = 34;             // "PL": pallet text; beginning with "." a profit-centre code
constexpr int load_date = 35;     // by line, MMDDYY; receiving date of the load; such documents count by these dates
constexpr int grower_price = 38;  // lines, number; "IP": price of each grower line
// cleaning charge lines: text, number, number, cents
constexpr int charge_code = 40, charge_pounds = 41, charge_rate = 49, charge = 39;
constexpr int dockage = 42, moisture = 43;  // by line, decimal text; percentages, always with a point
constexpr int pallet = 45;                  // by line; pallet text of the load ("BI")
// number; cleaning results, whole units; clean = total_in - difference - screenings
constexpr int total_in = 46, difference = 47, screenings = 48;
constexpr int t_sh = 50, type = 56;  // MMDDYYYY; "SH" date from the sales order; type (choice list)
// carried; t_sz, t_tr, t_ccd, t_pri with type fill the lot of one client
constexpr int t_pu = 54, t_ge = 55, t_sz = 57, t_tr = 58, t_cu = 59, t_pt = 60, t_pq = 61, t_dg = 64, t_si = 65,
              t_bw = 66, t_ac = 72, t_ch = 73, t_wh2 = 77, t_sw = 78, t_qto = 79, t_qtb = 80;
constexpr int t_t1 = 62;  // 6 lines, inner breaks 254; "T1" and the five prompts after it
// codes; operation codes: 1 clean, 2 coat, 3 cut, 4 density grade, 5 dump, 6 receive, 7 relocate, 8 repack, 9
// sample, A size, C return, D re-clean, E adjust quantity, F market cost adjustment, G in dirt or in process, H
// condition, I treat, V other, LBL label, X cross (restricted view), PD development, SHP shipping, PRI priming, OUT
// outbound; 0 and B blend or mix; CMP compose; K spread costs; S, T, U, MCA, ORG
constexpr int codes = 69;
// by line, time text; work lines; an empty text is no time (midnight is one)
constexpr int start_time = 74, end_time = 75, deduction = 89, t_wh1 = 76;
constexpr int sales_order = 82;  // sales order number
// carried
constexpr int t_hm = 83, t_fu = 84, t_wd = 85, t_np = 86, t_rd = 90, t_bt = 91, t_bs = 92, t_bl = 93, t_se = 94,
              t_sr = 95, t_cs1 = 96, t_cs2 = 97, t_sv = 98, t_fi = 100, t_tes = 102;
constexpr int hours = 87, hour_labels = 88;  // L ending in hhmm, lines; list of hours and its labels
constexpr int t_ccd = 99, t_pri = 101;       // coating code, priming

// by line; quantity in stock and 13 amounts, split by 254: what the line did
constexpr int in_moved = 103, out_moved = 104;
constexpr int charged_on = 105;  // MMDDYYYY; the day of the cleaning charges, also while it is void
constexpr int was_clean = 106;   // millionths; "PE" as it was typed before a load of safflower came
// number, by line on a receiver; what came later than its document was entered, since it was ordered first or is a truck
// that was added: the address that a new record would have had. "90112/3" of a load: and on which line it stood then
constexpr int came_as = 108;
// by line; of what went in, is only promised, or was received: somebody has typed its cost
constexpr int in_cost_typed = 109, out_cost_typed = 110;
// Relations
constexpr int in_variety = 1, in_lot = 2, out_variety = 3, out_lot = 4;  // by line; variety and lot
// by line, GL each; accounts "G1", "G2" / "G3", "G4"
constexpr int in_offset = 5, in_inventory = 11, out_inventory = 17, out_offset = 23;
constexpr int gj = 30;           // link; its GJ record
constexpr int later_costs = 50;  // links GJ; what seed costs more, or less, by it that came before
// by line; grower contract or order received against; line 1 for the whole document where the screen has one
// contract
constexpr int contract = 33;
constexpr int t_st = 36;                             // link NAME; second name
constexpr int charge_owed = 37, charge_earned = 43;  // GL each; accounts of the cleaning charges, likewise

// Fixed values and their widths
constexpr int status = -2, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_closed = 0x2;
constexpr int f_refiled = 0x4;
constexpr int f_commits_only = 0x8;  // no values, no moves
constexpr int f_unlisted = 0x10;     // with 0x8: not even on the lists
constexpr int f_template = 0x20;
constexpr int f_advanced = 0x40;  // dropped by a copy
constexpr int f_paid = 0x100;
constexpr int f_no_template = 0x800;  // also: counts as committing
constexpr int f_receiver = 0x1000;
constexpr int f_charges = 0x4000;
constexpr int f_by_deduction = 0x8000;
// day number; document date; further dates
constexpr int date = -4, date_w = 2, t_pfd = -6, t_pfd_w = 2, t_sd = -10, t_sd_w = 2, t_fd = -12, t_fd_w = 2;
// millionths; clean fraction "PE", or with f_by_deduction the part taken away "CP"; stored values below 10,000 are
// hundredths of a percent only in "PE"
constexpr int fraction = -16, fraction_w = 4;
}  // namespace rec::process
