// Checks of the hay brokerage: screen CD. A farmer is paid for his hay and a trucker for hauling it, on the same
// invoice, and the contract behind it knows both sums.
#pragma once
#include "../../trade/checks.h"

namespace brokercashout
{

class HayCheck final : public trade::checks::Check
{
public:
    explicit HayCheck(PWS* pws);

    void look_up(u16 prompt) override;
    void show_own() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool reverses(u16) const override { return false; }  // a void one leaves the books
    bool pays_for_others() const override { return false; }
    u16 placed(const trade::Invoice& invoice, u16 line) override;
    void drop_hay(u16 line) override { document::set_link(p_.p_SK, line, "", 0); }
    bool paid_changed(const trade::Invoice& invoice, i64 cents) override;

    void enter_stack();

private:
    void say_part(const trade::Invoice& invoice, const trade::OwedPart& part, u16 line);
};

void ini();

}  // namespace brokercashout
