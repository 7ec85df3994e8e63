// Drawing anew on orders, when a document that did is filed again: its new lines take the place of the old ones. What is
// the same draws on the same lines. The clerk answers before anything is held; written is what he agreed to, or nothing.
#pragma once
#include <map>
#include "seed_orders.h"

#pragma GCC visibility push(default)
namespace seed
{

using Drawn = std::map<DMA, std::vector<SeedDraw>>;  // by order

// What the clerk has answered for each order. He has gone on when his document is written.
struct Answered {
    uchar answers[4000];
};

class Redrawing
{
public:
    // document: whose draws the orders keep. A new one has no address before it is written.
    Redrawing(u16 dbcur, Draws by, DMA document, const Drawn& before, const Drawn& now, bool may_close = true);

    std::string ask(Answered& clerk);  // on copies of the orders; what came up

    void take_answers(ctext answers);
    bool is_overtaken(const char* word);  // others have drawn since he was asked; told so

    struct On {
        DMA order;
        MMD* record;
        bool changed;  // else it stands as before
    };
    // On each order, held, as answered. False: another user has one, or then couldn't write.
    bool carry_out(const std::function<bool(const On&)>& then);

private:
    std::string answers() const;
    struct Exchange {
        std::vector<SeedDraw> before, now;
        std::string answers;  // of the clerk
    };
    DrawResult draw_on(MMD* order, const Exchange& exchange) const;

    const u16 dbcur_;
    const Draws by_;
    const DMA document_;
    const bool may_close_;
    std::map<DMA, Exchange> all_;
};

// The order as it would be without a document on file, which draws on it anew.
Record order_without(u16 dbcur, DMA order, Draws by, DMA document);

}  // namespace seed
#pragma GCC visibility pop
