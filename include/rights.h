// What of an installation's rights each kind of record asks: an area, and a function in it.
#pragma once
#include "reading.h"
#include "text.h"

struct Right {
    u32 area;
    int function;
    const Right* or_else = nullptr;  // another one that does as well
    bool operator==(const Right&) const = default;
};

enum : int {  // what a user may do there
    RIGHT_USE = 0x1,
    RIGHT_ADD = 0x2,
    RIGHT_CHANGE = 0x4,
    RIGHT_VOID = 0x8,
    RIGHT_DELETE = 0x10,
    RIGHT_REPORT = 0x20,  // on what the files of an area hold
    RIGHT_REFILE = 0x40,
    RIGHT_DELETE_POSTED = 0x80,
    RIGHT_LIMITED = 0x100,  // limits the user to his own documents
    RIGHT_FULL = 0x8000
};

namespace rights
{
constexpr Right accounts{1, 3}, journal{1, 7}, closed_periods{1, 15};
constexpr Right vendors{2, 4}, checks{2, 18}, purchase_invoices{2, 20}, purchase_orders{2, 26}, vendor_memos{2, 44};
constexpr Right picked_purchases{2, 29}, picked_sales{4, 28};  // orders that become invoices, many at a time
constexpr Right customers{4, 5}, sales_invoices{4, 9}, receipts{4, 19}, counter_sales{4, 22}, sales_orders{4, 27},
    quotes{4, 42}, customer_memos{4, 43};
constexpr Right crops{8, 0}, items{8, 10}, parts{8, 11}, stock_entries{8, 41}, processing{8, 46}, contracts{8, 47};
constexpr Right employees{16, 6}, time_tickets{16, 14};
constexpr Right jobs{2048, 35}, jobs_billed{4, 35};
constexpr Right installation{0x10000000, 0};
constexpr Right sales{sales_invoices.area, sales_invoices.function, &counter_sales};
constexpr Right certificates{sales_orders.area, sales_orders.function, &sales};  // a new one begins with its sale
constexpr Right names{customers.area, customers.function, &vendors};  // they get post for one as well as for the other
}  // namespace rights

// Whose rights could not be read may well have them.
inline const char* why_refused(const char* lacks = "You have insufficient privileges for this function.")
{
    return krt_read_failed() ? "Your rights could not be read. Try again." : lacks;
}

inline bool has_right(const Right& right, int bits)
{
    if (right.or_else) {
        const WithBits quiet(krt_pws()->G_control, GC_QUIET);
        if (has_right(*right.or_else, bits)) return true;
    }
    return priv_ok(right.area, right.function, bits) != 0;
}
inline bool may_use(const Right& right) { return has_right(right, RIGHT_USE); }
