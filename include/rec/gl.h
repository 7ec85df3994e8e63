// Accounts and profit centres.
#pragma once

namespace rec::gl
{
constexpr int file = 3;

// Fields
constexpr int number = 1;  // 20 characters; a profit centre begins with "."
constexpr int description = 2, note = 11;
// MMDDYYYY, MMDDYYYY, lines; schedule assignment b; sched_pc_link wins over sched_pc
constexpr int sched_from = 3, sched_to = 4, sched_pc = 5;
constexpr int unit_quantity = 24, unit_name = 25;  // decimal text, lines 1-20; units of a profit centre

// Relations
constexpr int parent = 1;       // link; profit centre: the one above; account: roll-up when children is empty
constexpr int children = 2;     // links; profit centre: those below; account: L1 = roll-up account
constexpr int allowed_pcs = 3;  // links; profit centres allowed with the account; empty = any
constexpr int sched_pc_link = 4, schedule = 5;  // links GL, BUDGET; of assignment b

// Fixed values and their widths
// cents; the same value twice: statements read the second; derived from the journal
constexpr int balance = -16, balance_w = 8, balance2 = -8, balance2_w = 8;
constexpr int type = -20, type_w = 4;
constexpr int f_profit_centre = 0x1;
constexpr int f_prepayment = 0x6;  // either bit
constexpr int f_paid_part = 0x30;  // either bit: statements take the paid parts in payment mode
constexpr int f_not_postable = 0x40;
constexpr int f_payable = 0x100;
constexpr int f_receivable = 0x200;
constexpr int f_cash = 0x400;
constexpr int f_only_on_request = 0x40000;  // statement lines with "Y"
constexpr int f_dormant = 0x4000000;
constexpr int f_needs_pc = 0x8000000;
constexpr int f_inventory = 0x20000000;
}  // namespace rec::gl
