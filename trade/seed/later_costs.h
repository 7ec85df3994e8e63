// Seed turns out to cost something else, or to be more or less of it, when some is gone. Sales keep the cost they had. What
// is there is worth what it would be, had all been right from the beginning, and so is what was made of the rest. What that
// leaves is a cost of the day on which it became known, in a document of the journal that the cause lists.
//
// So all that has moved a lot is replayed, without the change and with it. A process that took its seed at another cost than
// it says passes the difference on to its products, whose lots are replayed along.
#pragma once
#include <array>
#include <optional>
#include <span>
#include "later_document.h"
#include "products.h"
#include "turns.h"

#pragma GCC visibility push(default)
namespace seed
{

class LaterCosts
{
public:
    // Before a document moves anything. before: as it was filed last, or null; now: what it is about to move. One that
    // comes back, or in place of another, has moved nothing until now.
    LaterCosts(u16 dbcur, MMD* document, MMD* before, std::span<const SeedMove> now = {}, bool comes_back = false);
    // Once it has. False: another user holds a lot, and was named.
    bool settle(MMD* document, bool ends = false);

private:
    enum : size_t { was, is };  // without the change, and with it
    template <class Of>
    using Both = std::array<Of, 2>;
    struct Stock {
        Seed seed;
        bool is_counted = false;
        Worth worth{};   // when it was read
        Worth posted{};  // more, by the journal
        Both<Average> averages{};
    };

    Stock& stock(const Seed& seed);
    void change(MMD* document, bool comes);
    void replay(const Turn& turn, const Both<Heap>& heaps);
    Both<Products>& products_of(DMA process);
    Turn turn_of(const Product& product) const;
    void pass_on(Stock& used, const Taker& by, const Both<Worth>& more);
    void post(Stock& stock, DMA process, const When& came, const Worth& more);

    const u16 dbcur_;
    const DMA address_;               // of the document
    MMD* document_;                   // as it has moved its seed; null: it has moved none
    bool is_held_elsewhere_ = false;  // a lot that was made of it
    std::map<DMA, Stock> stocks_;
    std::map<Turn, Both<Heap>> turns_;
    std::optional<Turn> turn_;                // until which all are replayed
    std::map<DMA, Both<Products>> products_;  // by processes
    LaterLines lines_;
};

}  // namespace seed
#pragma GCC visibility pop
