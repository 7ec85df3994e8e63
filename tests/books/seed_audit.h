// What must hold in a seed house beside what holds in all books: seed, its worth, orders and who names whom. Read from
// the records, without the programs that write them.
#pragma once
#include "agreement.h"
#include "seed.h"

class SeedAudit
{
public:
    SeedAudit();  // what stands now is right
    std::string fault();
    using Lots = std::vector<std::pair<DMA, DMA>>;  // varieties and lots on the lines of an order
    void watch();                                   // after each step, where several are looked at together

private:
    struct Stock {
        i64 quantity = 0;
        Worth worth{};
        bool operator==(const Stock&) const = default;
    };
    using Stocks = std::map<DMA, Stock>;  // of lots, and of varieties whose seed stands in none
    static Stocks without_documents();
    static std::map<DMA, size_t> recounted();  // how often one was given another unit, package or seed count
    std::string stock_fault();
    std::string orders_fault(bool was_recounted);

    Stocks stock_otherwise_;  // beside what documents moved and people typed
    std::map<DMA, size_t> recounted_;
    std::map<DMA, bool> have_lots_;            // of varieties
    std::map<DMA, i64> places_before_;         // of lots: what their places have less than they
    std::map<DMA, size_t> typed_;              // of orders
    std::map<DMA, std::set<Lots>> lots_seen_;  // of orders, since the last look
    std::map<DMA, std::string> unknown_;       // of orders: documents of which they don't keep what was drawn
    std::map<DMA, i64> drawn_otherwise_;       // of orders, in their own units
    std::map<std::pair<DMA, DMA>, std::string> brought_;  // lines of documents, by order
};

struct SeedColumns {  // of a document's lines
    int file;
    u16 variety, lot;
    int quantity, unit, package, moved;
    bool typed;  // quantities with their point
};
extern const SeedColumns bought, sold, used, made;

bool moves_seed(MMD* document);  // neither void, nor a template, nor only a promise

std::string seed_lists_fault();    // lots, varieties, orders, crops: each once, and both ways
std::string seed_numbers_fault();  // that stand twice
