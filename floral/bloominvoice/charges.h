// Card payments of this till that stand in no invoice yet. Each is noted before the card is asked for money, and
// crossed out in the commit that files its invoice: whatever breaks in between, none is lost and none is made twice.
#pragma once
#include <optional>
#include "../../document/document.h"

namespace bloominvoice
{

struct Charge {
    std::string name;  // "#...": under which the processor knows it, should it be asked again
    std::string request, invoice, card, reference;  // card: the last four digits; no reference: nobody knows the answer
    i64 cents = 0;
};

class Charges
{
public:
    explicit Charges(u16 dbcur);

    std::vector<Charge> open() const;
    std::optional<Charge> find(const std::string& name) const;
    std::string new_name() const;

    // Committed at once. False: it could not be written, and no card may be asked.
    bool note(const Charge& charge);  // a new one, or what has become of it
    bool drop(const std::string& name);
    bool cross_out(const std::string& name);  // with what the caller is filing

private:
    bool write(const std::function<void(MMD*)>& change, bool makes);

    u16 dbcur_;
    std::string till_;
};

}  // namespace bloominvoice
