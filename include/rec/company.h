// Company defaults: singleton 10 of a company database.
#pragma once

namespace rec::company
{
// Fields
// lines; used when no counter gives a number
constexpr int last_numbers = 1;
constexpr int values = 2;                                                       // lines l_vendor_terms and on
constexpr int ded_name = 5, ded_dq = 6, ded_type = 7, ded_tax = 8, ded_dc = 9;  // lines; default deductions
constexpr int settings = 10;                                                    // lines "KEY=value"

// Relations
constexpr int accounts = 1;                   // lines l_cash and on: account, behind it profit centre 1
constexpr int ded_debit = 2, ded_credit = 3;  // account and profit centre of each line; of default deduction n

// Lines of last_numbers
constexpr int l_last_id = 1;
constexpr int l_last_receipt = 3;

// Lines of values
constexpr int l_vendor_terms = 1, l_customer_terms = 2;                 // defaults
constexpr int l_today = 3;                                              // MMDDYYYY, for statistics; empty = the clock
constexpr int l_state = 5;                                              // home state
constexpr int l_tax_rate = 11;                                          // 100 % = 1,000,000
constexpr int l_price_level = 12, l_ship_via = 13;                      // defaults
constexpr int l_pay_rate = 14, l_pay_period = 15, l_salary_hours = 16;  // new employees
constexpr int l_credit_limit = 17;                                      // new customers
constexpr int l_company_name = 18;
constexpr int l_period_start = 24, l_period_end = 25;  // MMDDYYYY; empty = no limit
constexpr int l_own_id = 40;                           // name ID of the installation itself
constexpr int l_allocation_end = 41;                   // last day of the allocation year, MMDDYYYY; empty = December 31
constexpr int l_costing = 42;                          // 0, 1 -> 1; 2 -> 2; 3 -> 64; 4 -> 128; 5 -> 32; else 1
constexpr int l_supervisor = 44;                       // salted hash; an old clear text is accepted once and replaced
constexpr int l_pos = 45;  // point-of-sale settings when the station has none; "WANLED=" + character code
constexpr int l_screen_font = 47, l_mask_font = 48, l_screen_sizes = 49;  // "screen size,mask size"
constexpr int l_report_font = 50, l_report_size = 51;                     // size 12 when empty
constexpr int l_output_file = 55;                                         // default file name of reports
constexpr int l_ytd_rebooked = 57;  // date of the last year-to-date rebooking; empty = no check

// Lines of accounts; profit centre 1 stands on the line behind
constexpr int l_cash = 1, l_payable = 5, l_receivable = 7, l_inventory = 9;
constexpr int l_cost_of_goods = 11;  // also overhead, settlement default
constexpr int l_income = 13;
constexpr int l_expense = 15;   // also lines of purchase documents
constexpr int l_suspense = 17;  // balancing lines
constexpr int l_freight = 49;
constexpr int l_sales_tax = 51;  // also commission tax
constexpr int l_purchase_discount = 53, l_sales_discount = 55, l_layaway = 59;
constexpr int l_receivable2 = 61;    // empty: l_receivable
constexpr int l_receipts_cash = 65;  // receipts, memos, invoices; empty: l_cash
constexpr int l_clearing = 67;       // cost variance, seed stock, warehouse
constexpr int l_payable_alt = 73;
constexpr int l_card = 81;  // cards; alternate total of sales
constexpr int l_gross_wages = 21;
constexpr int l_fit = 23, l_sit = 29, l_local_tax = 35;  // payable, as those of the next three lines
constexpr int l_fica_employer = 25, l_fica_employee = 71, l_medi_employer = 83, l_medi_employee = 85;
constexpr int l_fui = 27, l_sui = 33, l_sdi = 31;
constexpr int l_medi_expense = 87, l_fica_expense = 39, l_fui_expense = 41, l_sui_expense = 47, l_sdi_expense = 45;
// The order in which payroll screens list them, and emp::tax_account counts them
constexpr int payroll_lines[15] = {l_fica_employer, l_fica_employee, l_medi_employer, l_medi_employee, l_sdi,
                                   l_fit,           l_sit,           l_local_tax,     l_fui,           l_sui,
                                   l_fica_expense,  l_medi_expense,  l_fui_expense,   l_sui_expense,   l_sdi_expense};
}  // namespace rec::company
