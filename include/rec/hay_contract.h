// Hay contracts of the brokerage.
#pragma once

namespace rec::hay_contract
{
constexpr int file = 34;

// Fields
constexpr int number = 1;

// Relations
constexpr int product_payments = 9, hauling_payments = 10;  // links; disbursements

// Fixed values and their widths
// cents; paid to date; every disbursement adds and takes back its own amount
constexpr int product_paid = -12, product_paid_w = 8, hauling_paid = -20, hauling_paid_w = 8;
}  // namespace rec::hay_contract
