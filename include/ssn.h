// Social-security numbers as lists and boxes show them, outside the employee's own screen.
#pragma once
#include "rights.h"
#include "guards.h"

// Lists and boxes show a social-security number whole only to who holds the payroll right, else its last digits.
inline std::string shown_ssn(ctext number)
{
    const std::string digits(number.line());
    if (digits.size() != 9) return digits.empty() ? "" : "***";
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    const bool whole = priv_ok(rights::employees.area, rights::employees.function, RIGHT_FULL) != 0;
    return (whole ? digits.substr(0, 3) + "-" + digits.substr(3, 2) : "***-**") + "-" + digits.substr(5);
}
