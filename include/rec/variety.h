// Varieties: the seed edition's layout of the inventory file.
#pragma once

namespace rec::variety
{
constexpr int file = 23;

// Fields
constexpr int number = 1;  // 20 characters, no "."; variety number
// lines, line 1 counts; species or description ("SAFFLOWER", "DICHONDRA", "ALFALFA" are searched in it)
constexpr int kind = 2;
constexpr int name = 3;      // lines, at most 20 lines; variety name; further names below it
constexpr int comments = 4;  // lines
// 4 implied decimals; unit cost in the variety's unit; also the price where standard_cost is empty
constexpr int unit_cost = 5;
constexpr int seed_count = 6;  // number; seeds per pound, for lots without their own
constexpr int t_88 = 7;        // carried (prompt 88)
// lines, 4 implied decimals; price array: line n = price Pn (the price screens know P1 to P4 and leave further lines
// alone)
constexpr int price = 8;
// lines; level of the price line; its first character is the ship code "D" or "R" of EDI orders
constexpr int price_level = 9;
constexpr int price_break = 10;  // lines, number; quantity break of the price line
// lines, 100 % = 10,000; taken off line 1's price; searched as a number, not as a date
constexpr int price_percent = 11;
constexpr int price_check = 12;                       // lines, marks; check box of the price line
constexpr int t_15 = 13;                              // carried; searched
constexpr int lot_ua = 14, lot_ub = 34, lot_po = 35;  // copied into a new lot
constexpr int photos = 15;                            // lines; photo files
constexpr int label_name = 16;                        // a label name, chosen from the label definitions
constexpr int price_unit = 17;  // lines; unit letter or package of the price line; empty = the variety's unit
constexpr int package = 18, package2 = 28;  // packages; each use names which comes first
constexpr int commission_rate = 19;         // commission tax: a percentage, or rate "/" unit; empty = none
constexpr int t_84 = 20;                    // cents; carried amount (prompt 84)
// lines, lines, number, lines, cents; discount structure, one entry a line, accounts in discount_account and on
constexpr int discount_text = 21, discount_number = 22, discount_amount = 23;
constexpr int category = 24;  // category, shown with the kind
// carried, named by prompt number
constexpr int t_152 = 25, t_124 = 26, t_92 = 29, t_13 = 30, t_14 = 31, t_91 = 32, t_96 = 33, t_83 = 37, t_97 = 47,
              t_98 = 48, t_99 = 49, t_112 = 51, t_87 = 52, t_119 = 66, t_120 = 67, t_121 = 68, t_122 = 69, t_123 = 70;
constexpr int order_text = 27;  // put on order lines (seed_po::order_text)
// codes; ALI substitute (present exactly when master is set); GMO trait present (exactly when trait is not empty);
// NDP no inventory item, never stocked; NSD no seed: needs no lot; OSM left out of booking lists; NOP not planned;
// PAK, CHM, TRT, TST cost element of a non-seed input
constexpr int codes = 36;
// lines; planned production of a year (first four characters of the year count)
constexpr int plan_year = 38, plan_1 = 40, plan_2 = 39, plan_3 = 41;
constexpr int t_80 = 42, t_82 = 43;                            // date text; carried; searched
constexpr int detail_year = 44, detail_1 = 45, detail_2 = 46;  // lines; planned details of a year, parallel to detail
// 4 implied decimals; standard cost; preferred over unit_cost as price of an order line
constexpr int standard_cost = 50;
constexpr int trait_a = 55, trait = 56, trait_b = 57;  // lines; licensed trait (trait) and two texts beside it
// lines, entries split by 254, their parts by 253; fee table of trait line k: zone, value 1, value 2
constexpr int trait_fees = 58;
// lines; treatments and coatings with two fees each
constexpr int treatment = 59, treatment_fee1 = 60, treatment_fee2 = 61, coating = 62, coating_fee1 = 63,
              coating_fee2 = 64;

constexpr int worth = 71;  // cents; as of a lot, of seed that stands in none (bags, chemicals)
// Relations
constexpr int lots = 1;  // links, newest first; its lots, without dormant ones
// links; sales orders with a line of it, and process documents committing seed out of it; test the file of each link
constexpr int committing = 2;
// links, newest first; open purchase orders and grower contracts with a line of it, and process documents committing
// seed into it
constexpr int expecting = 3;
// lines 1, 2, 3; accounts: 1 inventory, 2 cost of goods, 3 income
constexpr int account = 4, pc1 = 5, pc2 = 6, pc3 = 7, pc4 = 8, job = 9;
constexpr int tax_account = 10;       // line 1; commission-tax account, as a GL
constexpr int discount_account = 16;  // lines; account of each discount entry, as a GL
constexpr int master = 22;            // link; the variety whose lots, lists and cost this substitute uses
constexpr int substitutes = 23;       // links; its substitutes; deleting the variety is refused while there are any
constexpr int t_145 = 24, t_146 = 64, t_149 = 25, t_150 = 65;  // links, parallel; linked records shown by their number
constexpr int t_114 = 26;                                      // links; linked records shown by number and name
constexpr int detail = 27;                                     // links; record of each planned detail
constexpr int trait_account1 = 28, trait_account2 = 34;        // GL each; posting accounts of the trait fees
// lines, GL each; the same for treatments and coatings
constexpr int treatment_account1 = 40, treatment_account2 = 46, coating_account1 = 52, coating_account2 = 58;

// Fixed values and their widths
constexpr int unit = -2, unit_w = 2;          // unit word
constexpr int t_95 = -4, t_95_w = 2;          // number; carried
constexpr int tax_rate = -8, tax_rate_w = 4;  // 4 implied decimals; own sales-tax percentage, 0 = none
// 4 implied decimals; on hand = sum of its lots' on hand, converted to its unit
constexpr int on_hand = -16, on_hand_w = 8;
}  // namespace rec::variety
