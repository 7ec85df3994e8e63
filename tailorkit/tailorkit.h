// Steps of other programs that two clients have of their own.
#pragma once
#include "../trade/client_prices.h"

namespace tailorkit
{

// TORNEL: customers and categories
void display_tornel();
void bldar_tornel();
void category_tornel();
void contcat_tornel();
void catdd_tornel();
void special_customer_tornel();
void price_case_tornel();

// TORNEL: lines that sell, in cases and at prices of their group
void inventory_invoicedesk_tornel();
void inventory_orderdesk_tornel();
void inventory_quote_tornel();
trade::PriceAnswer price_line_tornel(const trade::ClientLine& line);

// Brenholt: purchase orders
void display_brenholt();
void bldpo_brenholt();

// What TORNEL keeps on its items besides.
namespace tornel
{
constexpr int part_of_case = 33;  // what less than a case costs of the usual price, as a share
constexpr int break_unit = 37;    // of each price: "C" = its break counts cases, "U" = pieces, else what they are worth
constexpr int weight_of_case = 38;  // 4 implied decimals
constexpr int pack_size = 39;       // how many are in a case, 4 implied decimals
constexpr int own_prices = 40;      // of the customers that relation 15 names
constexpr u16 own_customers = 15;
}  // namespace tornel

i64 pack_size_of(MMD* item);      // 0 = it comes in no cases
std::string group_of(MMD* item);  // the first letters of its category; empty: in none
i64 full_cases(i64 quantity, i64 pack);

}  // namespace tailorkit
