// Receipts of both hay editions: each line may name a stack, and what no invoice takes stands behind the others.
#pragma once
#include "receipts.h"

#pragma GCC visibility push(default)
namespace trade::receipts
{

inline constexpr u16 hay_relations[] = {rec::cr::document, rec::cr::stack};
inline constexpr Kind hay_kind = [] {
    Kind own = kind;
    own.line_relations = hay_relations;
    return own;
}();

class HayReceipt : public Receipt
{
public:
    explicit HayReceipt(PWS* pws) : Receipt(pws, hay_kind) {}

    void show_own() override;
    void touches(Touched& t) const override;
    bool write_own() override;
    bool pays_for_others() const override { return false; }
    u16 line_for_rest() override;
    virtual bool takes_rest(u16) const { return true; }  // what the other lines leave
};

}  // namespace trade::receipts
#pragma GCC visibility pop
