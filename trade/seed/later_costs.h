// Seed turns out to cost something else, or to be more or less of it, when some is gone. Sales keep the cost they had. What
// is there is worth what it would be, had all been right from the beginning, and so is what was made of the rest. What that
// leaves is a cost of the day on which it became known, in a document of the journal that the cause lists.
#pragma once
#include <array>
#include <map>
#include <span>
#include <vector>
#include "../../document/posted.h"
#include "moving_average.h"
#include "paid_loads.h"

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

    // What so much would have cost when a document was filed: more of a line, or less, or another lot.
    static std::optional<Worth> cost_then(u16 dbcur, MMD* filed, const SeedMove* line, const Seed& seed, i64 quantity);

private:
    LaterCosts(u16 dbcur, MMD* filed) : dbcur_(dbcur), document_(filed->MMD_RCD->RCD_mlDMA), before_(filed) {}
    enum : size_t { was, is };  // as documents say it without the change, and with it
    template <class Of>
    using Both = std::array<Of, 2>;
    struct Turn {  // of a stock to move: in the order of filing; what goes into a process leaves first
        DMA filed = 0;
        bool comes = false;
        When when = {};
        DMA stock = 0, process = 0;  // which takes it
        u16 line = 0;
        bool is_typed = false;  // its cost stands, whatever the stock's is
        auto operator<=>(const Turn&) const = default;
        static Turn of_load(const When& load, DMA stock) { return {load.filed, true, load, stock}; }
        static Turn behind(DMA filed, DMA stock) { return {filed, true, {filed, 65535}, stock}; }  // all its loads
    };
    struct Stock {
        Seed seed;
        bool is_counted = false;
        Worth worth{};  // on file
        Both<Average> averages{};
    };
    struct Product {  // of a process
        Seed seed;
        When when;
        u16 line;
        i64 weight;             // by which it shares costs with the others
        i64 came_out, went_in;  // what was lost on the way is no part of it
    };
    struct Products {
        std::vector<Product> list = {};
        enum { all_inputs, input_beside, itself } made_of = all_inputs;  // itself: a count has found it
        // They were typed to cost so much more than what went in did then: so much of its later costs is in them already.
        i64 above_inputs = 0;
        bool is_made_of(const Product& product, const Turn& taken, const Seed& used) const;
        std::vector<std::pair<Product, Worth>> shares_of(const Turn& taken, const Seed& used, Worth more);
    };
    struct Line {  // of the journal
        DMA variety, lot;
        DMA process;  // that has passed it on; 0: it is gone
        DMA came;     // out of that, when this was filed; 0: it went in
        auto operator<=>(const Line&) const = default;
    };
    using Lines = std::map<Line, Worth>;

    Stock& stock(const Seed& seed);
    void read(DMA address, Stock& stock);
    void catch_up(DMA stock);
    void add(const Turn& turn, const Heap& heap, Both<bool> counts);
    void add(const SeedMove& move, MMD* document, Both<bool> counts);
    void replay(const Turn& turn, const Both<Heap>& heaps);
    static Products products_of(MMD* process);
    Turn turn_of(const Product& product) const;
    void pass_on(const Turn& taken, const Both<Worth>& more);
    void add_to(const Product& product, const Seed& used, DMA process, const Worth& more);
    static Lines lines_on(MMD* journal);
    document::JournalMap write(MMD* journal, const Lines& lines) const;
    bool move(const Lines& before, const Lines& now) const;
    bool post(MMD* cause, const Lines& more) const;

    const u16 dbcur_;
    const DMA document_;
    MMD* const before_;               // null: it has moved nothing until now
    bool is_written_ = false;         // by now
    bool is_held_elsewhere_ = false;  // a lot that was made of it
    std::map<DMA, Stock> stocks_;
    std::map<Turn, Both<Heap>> turns_;
    Turn turn_;                               // until which all have moved
    std::vector<Turn> takers_{1};             // as the averages number them
    std::map<DMA, Both<Products>> products_;  // by processes
    Lines passed_;                            // from what went into a process to what came out
};

std::string later_documents(u16 dbcur, MMD* document);  // that it lists: " - J1003, J1004"

// Lines on which another quantity or lot is typed by now cost what they would have, whatever that has come to cost since.
void cost_as_taken(u16 dbcur, MMD* filed, std::span<const SeedMove> before, std::vector<SeedMove>& now);
// What comes back costs what it left at, where its invoice is known. Else it costs what its lot does; a new one, what such
// seed usually does.
void cost_as_sold(u16 dbcur, DMA invoice, std::vector<SeedMove>& back);

}  // namespace seed
#pragma GCC visibility pop
