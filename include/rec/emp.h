// Employee part of a name.
#pragma once

namespace rec::emp
{
constexpr int file = 7;

// Fields
constexpr int search_names = 1;  // lines; copy of name::search_names; include the user ID
// 9 digits; required; with setting ESS = "Y" also the name ID. Lists show the last digits only, unless the payroll
// right is held
constexpr int ssn = 2;
constexpr int emergency_phone = 3, job_title = 5, department = 6;  // job_title = default line description of tickets
constexpr int pay_period = 11, pay_state = 12;                     // letter; 2 letters; required
constexpr int vacation_hours = 7, sick_hours = 8, af = 14, as_ = 15, la = 16, am = 17;  // number
constexpr int labour_category = 18;                                                     // default category of tickets
// lines; deductions; a line exists while ded_name has text; type E H P W B ...; tax-status letters
constexpr int ded_name = 9, ded_dq = 10, ded_type = 19, ded_dc = 20, ded_da = 21, ded_tax = 22;
constexpr int comments = 13, comment_dates = 64, comment_marks = 65;  // lines; comment list
// prompts of those labels
constexpr int dl = 4, pl = 23, to_ = 34, fd = 36, y2 = 37, en = 38, x_9t = 39, x_9i = 40, x_9d = 41, dx = 42, pi = 43,
              ie = 44, nv = 45, vd = 46, ea = 47, d1 = 48, cx = 49, eq = 50, rt = 51, w2 = 52;
constexpr int user = 24;    // "#0" to "#9"
constexpr int photos = 35;  // at most 14 lines; file names
// lines; own wage codes
constexpr int wage_code = 53, wage_text = 54, wage_comp = 55, wage_rate = 56, wage_pay_code = 57;
// lines; "DD1" to "DD6"; 4 and 5 exclude each other. A copy of an employee starts without them
constexpr int deposit = 58;
constexpr int extra_code = 66, extra_amount = 67;     // lines; the line "DD" repeats deposit_amount
constexpr int burden = 68, bill_rate = 69, hic = 70;  // "+n", "*n" or "n"; billing rate per hour, cents

// Relations
constexpr int name = 1;          // link NAME
constexpr int wage_account = 2;  // account, profit centres 1-4, job; gross wages
// account and profit centre of each line; links; deduction line n: account and pc1; pc2-pc4
constexpr int ded_debit = 3, ded_debit_pc2 = 10, ded_debit_pc3 = 11, ded_debit_pc4 = 12;
constexpr int ded_credit = 5, ded_credit_pc2 = 13, ded_credit_pc3 = 14, ded_credit_pc4 = 15;  // the same
// the same; payroll tax k = 1-15, in the order of the company's payroll accounts from "FICA Employer" on
constexpr int tax_account = 4, tax_pc2 = 7, tax_pc3 = 8, tax_pc4 = 9;
constexpr int y1 = 6;        // links; records shown by their search_names
constexpr int wage_gl = 24;  // links; own wage line n: account, pc1-pc4 in five relations

// Fixed values and their widths
// day number; ended sets name::f_inactive_employee and clears it when emptied
constexpr int ended = -2, ended_w = 2, birth = -4, birth_w = 2, hired = -6, hired_w = 2, pd = -8, pd_w = 2, ed = -128,
              ed_w = 2, x_9e = -130, x_9e_w = 2, rd = -148, rd_w = 2;
// bits 0-3 allowances; 0x10 married; 0x20-0x800 exemptions 0-6; 0x1000, 0x2000 "EI" 1, 2; 0x4000 "94" = 3
constexpr int status = -10, status_w = 2;
constexpr int status2 = -152, status2_w = 2;                               // 0x1 head of household; 0x2 exemption 8
constexpr int pay_rate = -14, pay_rate_w = 4, salary = -18, salary_w = 4;  // 2, 3 or 4 decimals by PAY_RATE_DECIMAL
constexpr int ch = -20, ch_w = 2, salary_hours = -54, salary_hours_w = 2, dependants = -126, dependants_w = 2;
// cents; year to date; yg gross, yn net
constexpr int yg = -24, yg_w = 4, yf = -28, yf_w = 4, ys = -32, ys_w = 4, yl = -36, yl_w = 4, yc = -40, yc_w = 4,
              yd = -44, yd_w = 4, yo = -48, yo_w = 4, yn = -52, yn_w = 4;
constexpr int ef = -56, ef_w = 2;  // flag letters
// cents; seventeen values, every 4 bytes
constexpr int fx = -60, fx_w = 4, yp = -64, yp_w = 4, ym = -68, ym_w = 4, yb = -72, yb_w = 4, sx = -76, sx_w = 4,
              xm = -80, xm_w = 4, xu = -84, xu_w = 4, xs = -88, xs_w = 4, sd = -92, sd_w = 4, xi = -96, xi_w = 4,
              xl = -100, xl_w = 4, yi = -104, yi_w = 4, ye = -108, ye_w = 4, xr = -112, xr_w = 4, x_4k = -116,
              x_4k_w = 4, yu = -120, yu_w = 4, yx = -124, yx_w = 4;
// cents; totalled into "CA"; kept by other programs
constexpr int ca1 = -134, ca1_w = 4, ca2 = -138, ca2_w = 4, ca3 = -142, ca3_w = 4, ca4 = -146, ca4_w = 4;
constexpr int o1e = -156, o1e_w = 4, o1r = -160, o1r_w = 4, o2e = -164, o2e_w = 4, o2r = -168, o2r_w = 4;
constexpr int deposit_amount = -172, deposit_amount_w = 4;  // cents; "HI"
}  // namespace rec::emp
