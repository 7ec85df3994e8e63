// Receipts of the hay edition: screen CR. A line may say by its scale ticket or its stack which lines of an invoice it
// pays. With a stack alone it is a deposit on hay that is still in the field.
#pragma once
#include "../../trade/hay_receipts.h"

namespace balecashin
{

constexpr u16 stack_prompt = 26;  // the column has no label

class BaleReceipt final : public trade::receipts::HayReceipt
{
public:
    using HayReceipt::HayReceipt;

    void look_up(u16 prompt) override;
    bool refuses() override;
    bool objects(document::Fate fate) override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    void placed(const trade::Invoice& invoice, u16 line) override;
    void begin_rest(u16 line) override;
    bool takes_rest(u16 line) const override;
    trade::Loads pays_for(u16 line) const override;

    void enter_stack();
    void enter_amount();  // or the words that say what it is for

private:
    bool is_sold_on(u16 line, DMA stack) const;
    bool is_refused(MMD* stack);
    bool pays_nothing(document::Fate fate);
    bool names_ticket_alone();
    DMA spent_deposit(u16 line) const;
};

void ini();

}  // namespace balecashin
