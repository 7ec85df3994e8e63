// Payment request of the grower payments, a temporary record. Amounts and quantities are currency units and pounds
// as decimal text. A value counts when its first character is a character.
#pragma once

namespace rec::payreq
{
constexpr int name = 1, amount = 6;
// open documents, one a line: number, text, open amount (cents after the popup), check mark, MMDDYY
constexpr int doc_number = 2, doc_text = 3, doc_open = 4, doc_check = 5, doc_date = 8;
constexpr int safflower = 7;                                   // line 1 scalping, line 2 drying
constexpr int quantity = 9, price = 10, priced_quantity = 12;  // payment lines; priced quantity 0 = none
constexpr int paid_to_date = 11, milling = 13, hauling = 14;
constexpr int seedstock_pounds = 15, seedstock_value = 16;
constexpr int culls = 18, culls_price = 19, checkoff = 20, cleaned_quantity = 21;
constexpr int advance = 22;             // a fraction; 0.75 when empty here and in the settings
constexpr int unit = 24, package = 25;  // in which a line is counted and priced; empty: as its lot is
constexpr int charged = 23;             // "Y": the receivers have posted what milling costs, and he owes it
constexpr int charge = 26;              // by line, cents; of "milling", what he owes on the account beside it

// Relations
constexpr int payee = 1, documents = 2;
constexpr int receiver = 3, contract = 4;  // line 1: receiver of a harvest advance; contract of later payments
constexpr int variety = 5, lot = 6;        // per payment line
constexpr int charge_account = 7;          // by line, to 12; account, its profit centres and job
}  // namespace rec::payreq
