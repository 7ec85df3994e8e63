// Receipts of the hay edition: screen CR. A line may say by its scale ticket or its stack which lines of an invoice it
// pays. With a stack alone it is a deposit on hay that is still in the field.
#pragma once
#include "../../trade/receipts.h"

namespace balecashin
{

constexpr u16 stack_prompt = 26;  // the column has no label

class HayReceipt final : public trade::receipts::Receipt
{
public:
    explicit HayReceipt(PWS* pws);

    void look_up(u16 prompt) override;
    void show_own() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;

    bool pays_for_others() const override { return false; }
    void balance_lines(bool at_filing) override;
    bool keeps_rest() const override { return false; }
    bool is_overspent() const override;
    trade::PaidLines pays_lines(u16 line) const override;

    void enter_stack();

private:
    bool is_sold_on(u16 line, DMA stack) const;
    bool may_stand(MMD* stack);
    u16 line_for_rest(i64 missing) const;
};

HayReceipt current();
void ini();

}  // namespace balecashin
