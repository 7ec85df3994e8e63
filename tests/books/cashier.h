// A cashier's days by chance: every way to pay, alone and mixed, on sales that are new, corrected, brought back, paid
// later or at an end. In the evening the drawer and the card processor must have what the books say.
#pragma once
#include <map>
#include <random>
#include "../../company/builder/clerk.h"

class Cashier
{
public:
    explicit Cashier(u32 seed);
    void step();
    std::string fault() const;
    const std::string& last() const { return last_; }
    size_t filed() const { return sales_.size(); }

private:
    struct Sale {
        i64 cash = 0;  // that the drawer has for it
        bool is_void = false;
    };

    u32 any(u32 below) { return u32(random_() % below); }
    bool chance(u32 percent) { return any(100) < percent; }
    const std::string& any_sale();
    void show(const std::string& number);  // at the counter; "" = a new one
    void fill_line(Clerk& at, u16 line);
    void change_lines(Clerk& at);
    void pay();
    void ring_up(const char* key);  // files what stands at the counter, perhaps by card
    void sell();
    void correct();
    void copy();
    void correct_elsewhere();
    void take_receipt();
    void end();

    std::mt19937 random_;
    Clerk counter_, invoices_, receipts_;
    std::map<std::string, Sale> sales_;
    DMA cash_, card_;
    i64 cash_before_, card_before_;
    i64 drawer_ = 0, shown_ = 0;  // cash and checks; paid with the sale that is shown
    std::string last_, faults_;
};
