// Hay stacks.
#pragma once

namespace rec::stack
{
constexpr int file = 33;

// Fields
constexpr int number = 1;    // stack text shown on lines
constexpr int deposit = 13;  // lines, cents; deposits of a customer
// lines, cents; beside "invoices": what the stack cost before that one brought hay, empty where it brought none
constexpr int price_before = 15;

// Relations
// link; filters of getstack: farmer, dairy (customer), contract (farmer and contract open)
constexpr int farmer = 1, customer = 2, contract = 4;
constexpr int invoices = 3;  // links; purchase invoices that moved it, kept by stackmod
constexpr int deposits = 9;  // links; receipt of each deposit; removal goes on to the end of the list

// Fixed values and their widths
// signed number; on the stack; stackmod adds signed bales and pounds
constexpr int bales = -4, bales_w = 4, pounds = -8, pounds_w = 4;
constexpr int ton_price = -18, ton_price_w = 4;  // cents; price per ton; the destination stack takes the line's price
}  // namespace rec::stack
