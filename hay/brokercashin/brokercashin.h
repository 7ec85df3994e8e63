// Receipts of the hay brokerage: screen CR.
#pragma once
#include "../../trade/hay_receipts.h"

namespace brokercashin
{

class SaleReceipt final : public trade::receipts::HayReceipt
{
public:
    using HayReceipt::HayReceipt;

    void look_up(u16 prompt) override;
    bool lists_bills() const override { return false; }  // typed by their number they are taken
    void placed(const trade::Invoice& invoice, u16 line) override;

    void enter_stack();
};

void ini();

}  // namespace brokercashin
