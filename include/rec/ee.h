// Audit records: what was changed, by whom. A database without the file logs nothing.
#pragma once

namespace rec::ee
{
constexpr int file = 11;

constexpr int user = 1;
constexpr int old_values = 2, new_values = 3;  // lines "Name: value"
constexpr int kind = 4;                        // "PRINTER", "AR", "TJ of CD" ...

// Relations
constexpr int record = 1;

constexpr int time = -2, time_w = 2;
constexpr int date = -4, date_w = 2;
constexpr int operation = -6, operation_w = 2;
constexpr int o_changed = 1;  // changed or refiled
constexpr int o_deleted = 2;
constexpr int o_voided = 8;
constexpr int o_unvoided = 128;
constexpr int o_cost_corrected = 0x8001;
}  // namespace rec::ee
