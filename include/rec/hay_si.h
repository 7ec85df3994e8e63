// Sales invoices of the hay edition: the standard layout and three columns.
#pragma once
#include "item_si.h"

namespace rec::hay_si
{
using namespace rec::item_si;

constexpr int ticket = 42;     // by line; weight-ticket number
constexpr int line_paid = 45;  // by line, cents
// By line; "3001=10000 3002=5000=702 -3003=2000": of that, the cents of the payments at these addresses, and what they
// call it. With a minus they were taken back, and may come again.
constexpr int paid_by = 46;

// Relations
constexpr int stack = 12;  // by line; stack of the line
}  // namespace rec::hay_si
