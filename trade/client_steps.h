// Steps that single clients have of their own, where all others have the usual ones. tailorkit hands them over once.
#pragma once
#include "pricing.h"

#pragma GCC visibility push(default)
namespace trade
{

struct ClientLine;

struct TornelSteps {
    void (*display_tornel)();  // of a customer
    void (*bldar_tornel)();
    void (*inventory_invoicedesk_tornel)();  // what was typed on a line
    void (*inventory_orderdesk_tornel)();
    void (*inventory_quote_tornel)();
    PriceAnswer (*price_line_tornel)(const ClientLine& line);
};
struct BrenholtSteps {
    void (*display_brenholt)();  // of a purchase order
    void (*bldpo_brenholt)();
};
struct ClientSteps {
    TornelSteps tornel;
    BrenholtSteps brenholt;
};

// null: this is another's installation.
const TornelSteps* tornel_steps();
const BrenholtSteps* brenholt_steps();

}  // namespace trade
#pragma GCC visibility pop
