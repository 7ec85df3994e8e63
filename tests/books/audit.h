// What must hold in the books after whatever happened: read from the records, without the programs that wrote them.
// Days at the screen ask it with "balanced", the trials of the books after each step.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include "pch.h"

class HayAudit;
class SeedAudit;

struct Balances {
    std::map<DMA, i64> kept;  // of accounts, customers and vendors, 0 left out
    std::map<DMA, i64> paid;  // of sales and purchase invoices
    std::map<DMA, i64> stock;

    bool operator==(const Balances&) const = default;
};
Balances read_balances();
std::string line_of(MMD* record, int field, u16 line = 1);
i64 typed_quantity(const std::string& text);  // with its point; an empty one is one piece
std::string unlike(const char* what, const std::map<DMA, i64>& found, const std::map<DMA, i64>& wanted);

// By order and item; 0 = in words.
struct DrawnItem {
    i64 gone = 0, invoiced = 0;  // no longer open; on live invoices
};
using Drawn = std::map<std::pair<DMA, DMA>, DrawnItem>;
Drawn drawn_on_orders();

// Cents by which the goods of each inventory account are worth more than the account says; 0 left out.
std::map<DMA, i64> stock_without_account();

// Money that live checks and receipts have paid on each invoice, signed as the invoice's own total.
std::map<DMA, i64> payments_on_file();

// All that a document says and what follows from it, but for its words and the mark of being filed again: its links and
// amounts, its entries, and every stock line. Filing it again without a change leaves it as it was.
std::string all_about(DMA document);

class Audit
{
public:
    Audit();  // what stands now is right
    ~Audit();
    // Who types numbers may type the one that comes next. Else it is free, and where nothing was deleted it stands
    // right behind a number on file.
    enum class Numbers { typed, given, without_gaps };
    std::string fault(Numbers numbers = Numbers::given) const;  // what does not agree; empty = all does
    void watch() const;                                         // after each step, where several are looked at together

private:
    std::string payments_fault() const;
    std::string goods_fault() const;
    std::string worth_fault() const;
    std::string numbers_fault(bool nothing_deleted) const;
    std::string layaway_fault(std::map<DMA, i64>& paid) const;

    std::map<DMA, i64> paid_otherwise_;          // in cash, or before the programs were there
    std::map<DMA, i64> worth_otherwise_;         // of goods that no document brought, by their account
    std::map<DMA, i64> certificates_otherwise_;  // what gift certificates held beside what was sold on them
    Drawn drawn_before_;                         // on orders
    std::set<DMA> layaways_;
    std::vector<std::string> first_numbers_;
    std::unique_ptr<SeedAudit> seed_;  // of a seed house
    std::unique_ptr<HayAudit> hay_;    // of a dealer or broker of hay
};
