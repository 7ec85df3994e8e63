// What must hold in the books after whatever happened: read from the records, without the programs that wrote them.
#pragma once
#include <map>
#include <set>
#include <string>
#include "pch.h"

struct Balances {
    std::map<DMA, i64> kept;  // of accounts, customers and vendors, 0 left out
    std::map<DMA, i64> paid;  // of sales and purchase invoices
    std::map<DMA, i64> stock;

    bool operator==(const Balances&) const = default;
};
Balances read_balances();
std::string line_of(MMD* record, int field, u16 line = 1);
DMA account_numbered(const char* number);
std::string unlike(const char* what, const std::map<DMA, i64>& found, const std::map<DMA, i64>& wanted);

// Cents by which the goods of each inventory account are worth more than the account says; 0 left out.
std::map<DMA, i64> stock_without_account();

// Money that live checks and receipts have paid on each invoice, signed as the invoice's own total.
std::map<DMA, i64> payments_on_file();

class Audit
{
public:
    Audit();  // what stands now is right
    // What does not agree; empty = all does. Where nothing was deleted, a counter stands right behind a number on file.
    std::string fault(bool nothing_deleted = false) const;

private:
    std::string numbers_fault(bool nothing_deleted) const;
    std::string layaway_fault(std::map<DMA, i64>& paid) const;

    std::map<DMA, i64> paid_otherwise_;  // in cash, or before the programs were there
    std::set<DMA> layaways_;
    std::vector<std::string> first_numbers_;
};
