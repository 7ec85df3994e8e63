// What tailorkit offers: steps that two clients have of their own, called where an installation says whose it is.
#include "exports.h"
#include "tailorkit.h"

using namespace tailorkit;

// What programs call where all others have steps of their own.
static const trade::ClientSteps* client_steps()
{
    static constexpr trade::ClientSteps steps = {
        {display_tornel, bldar_tornel, inventory_invoicedesk_tornel, inventory_orderdesk_tornel, inventory_quote_tornel,
         price_line_tornel},
        {display_brenholt, bldpo_brenholt},
    };
    return &steps;
}

static const krt_export table[] = {
    ENTRY(1, inventory_invoicedesk_tornel),
    ENTRY(2, inventory_orderdesk_tornel),
    ENTRY(3, display_tornel),
    ENTRY(4, bldar_tornel),
    ENTRY(5, category_tornel),
    ENTRY(6, contcat_tornel),
    ENTRY(7, catdd_tornel),
    ENTRY(8, special_customer_tornel),
    ENTRY(9, price_case_tornel),
    ENTRY(10, display_brenholt),
    ENTRY(11, bldpo_brenholt),
    ENTRY(12, inventory_quote_tornel),
    SERVICE(13, client_steps),
};
EXPORTS("tailorkit", 94, 94, table)
