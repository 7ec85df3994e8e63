// Sales invoices of the hay edition: the standard layout and three columns.
#pragma once
#include "item_si.h"

namespace rec::hay_si
{
using namespace rec::item_si;

constexpr int ticket = 42;     // by line; weight-ticket number
constexpr int line_paid = 45;  // by line, cents

// Relations
constexpr int stack = 12;  // by line; stack of the line
}  // namespace rec::hay_si
