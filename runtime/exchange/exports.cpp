// What exchange offers to screens and other libraries.
#include "exports.h"

static const krt_export table[] = {
    SERVICE(101, ExchangeCurrency), SERVICE(102, StoreBasePrompt),      SERVICE(103, StoreBasePromptThenExchange),
    SERVICE(104, FromBaseCurrency), SERVICE(105, ScreenToBaseCurrency), SERVICE(106, CanWeFile),
    ENTRY(107, NewCurrency),
};
EXPORTS("exchange", 157, 157, table)
