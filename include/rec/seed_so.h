// Sales orders of the seed edition.
#pragma once

namespace rec::seed_so
{
constexpr int file = 21;

// Fields
constexpr int number = 1;                // order number
constexpr int customer_po = 2;           // lines; line 1 "," + the customer's order number; line 2 the reference text
constexpr int ship_via = 4, terms = 20;  // from ar::ship_via, ar::terms
constexpr int fob = 7, fob2 = 33;        // FOB text
constexpr int description = 10;  // by line; line 1 comment ("PO# ...", ", For store # ..."); item lines from line 2
constexpr int package = 5, unit = 22;            // by line; package; unit letter
constexpr int quantity = 9, first_ordered = 29;  // by line, decimal text; quantity (empty = 1); as first ordered
// by line, 4 implied decimals, by line, "Y"/"N"; price; 0 = differs from the list price
constexpr int unit_price = 17, taxable = 18;
constexpr int name_text = 34;                  // name (one client)
constexpr int pls_mark = 35, pls_factor = 54;  // by line, 4 implied decimals; pure-live-seed mark and factor
constexpr int line_ship_date = 36;             // by line; ship-date text of the line
constexpr int crop_year = 52;                  // number
constexpr int line_codes = 62;                 // by line, codes; "C" = line closed
constexpr int beyond = 58, drawn = 88;         // by line; as on sales orders

// Relations
constexpr int customer = 1, ship_to = 2, salesman = 3;  // link NAME; customer; ship-to (also the tax address); salesman
constexpr int receivable = 4;                           // lines 1, 2; receivables account and first profit centre
constexpr int variety = 5, lot = 6;                     // by line; variety, lot
constexpr int account = 7, pc1 = 8;                     // by line; line account
constexpr int t_16 = 16, store = 21;                    // link, by line; a name (one client); store of the line

// Fixed values and their widths
// day number; order, ship, delivery, expiry date
constexpr int date = -2, date_w = 2, ship_date = -4, ship_date_w = 2, delivery_date = -6, delivery_date_w = 2,
              expires = -10, expires_w = 2;
constexpr int status = -8, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_closed = 0x2;
constexpr int f_quote = 0x20;
constexpr int f_marked = 0x1000;
}  // namespace rec::seed_so
