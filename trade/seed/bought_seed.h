// Lines that buy seed, on orders, contracts and purchase invoices: in which unit and package it is counted, what one costs
// then, and how much of it is alive. A program derives from BoughtSeed beside Kept.
#pragma once
#include <array>
#include "../../document/kept.h"
#include "seed.h"
#include "varieties.h"

#pragma GCC visibility push(default)
namespace seed
{

struct BoughtSeedColumns {
    u16 seed, unit, package, place, words, price;
    u16 live_mark, live_factor;      // where it is priced by what is alive in it
    std::array<u16, 2> quantities;   // both are counted as the line is priced
    std::array<int, 2> quantity_at;  // and where they are filed: in bulk
    int price_at;
};

class BoughtSeed
{
public:
    BoughtSeed(document::Kept& m, uchar (&user_units)[10][100]) : m_(m), user_units_(user_units) {}
    virtual ~BoughtSeed() = default;

    void enter_unit();    // or the package
    void enter_weight();  // from a scale

protected:
    virtual BoughtSeedColumns seed_columns() const = 0;
    virtual void show_cost(u16 line, UnitPrice cost) = 0;  // of one
    virtual void follow_worth(u16) {}  // what hangs on how much seed a line is, and what it comes to
    virtual void show_total() = 0;
    virtual uchar unit_agreed(const Seed&, u16) const { return 0; }  // 0: none
    virtual std::string open_on(MMD* order, u16 from) const;
    virtual std::vector<SeedMove> filed_moves() const { return {}; }  // of the document on the screen
    virtual bool is_of_order(u16) const { return false; }  // the line came from an order, also where it was filed
    virtual bool stays_live(u16) const { return false; }   // of no tested lot: filed as shown, not in bulk

    Measure measure_on(u16 line) const;
    bool refuses_strange_price(u16 line, UnitPrice usual) const;  // a far cheaper pound may be freight
    Measure quantity_measure(u16 line) const;  // the same, and live seed where the line is priced by that
    UnitPrice usual_cost(const Seed& seed, const Measure& wanted) const;  // as one costs that is in stock, else as sold
    // A lot's price goes with it where it was only proposed. Typed, agreed or filed, it is what the vendor gets.
    bool has_usual_price(const Seed& seed, u16 line) const;  // nobody has typed or agreed on another one
    void leave_price(const Seed& before, const Seed& now, u16 line);
    void propose_price(const Seed& seed, u16 line);  // where none stands, and it has one
    // Words, unit, package and place, and how much of it is alive: of the seed that stands there now, but for what somebody
    // has typed, or an order says. True: it is counted otherwise now.
    bool describe(const Seed& before, const Seed& now, const std::string& package, u16 line, bool is_ordered);
    void show_packages(MMD* document, int field);
    void store_packages(MMD* document, int field, u16 lines) const;

    // Of the vendor's open orders and contracts, by their lines. 0: he has none, or none was chosen. any: he has some.
    DMA choose_open(DMA vendor, const char* price, const std::function<bool(MMD*)>& is_wanted, bool& any);
    // Lines of an order that are open for the seed on a line, in its bags where they are known; all, where none stands there.
    std::vector<u16> open_lines_for(MMD* order, u16 line) const;
    // A line of an order as far as it is open: seed, words, measure and price.
    void take_open_line(MMD* order, u16 from, u16 line);

    i64 pure_live(u16 line) const;  // 10,000 = all of it; 0: the line is not priced so
    void show_pure_live(u16 line, bool on);
    // When another lot is named: 100 bags stay 100 bags. 96.02 of them were alive, 79.60 are in this lot, each at the price
    // that was agreed. What was ordered for any lot is as much alive, whichever one came. True: only one of both was tested:
    // the line is counted otherwise now, and comes to as much.
    bool follow_live_factor(const Seed& before, const Seed& now, u16 line);
    void propose_live_factor(u16 line);
    void show_filed_live(u16 line);                                    // it was filed in bulk
    void store_bulk(MMD* document, MMD* before, u16 last_line) const;  // before: as it was filed last, or null

private:
    bool was_converted(const Seed& seed, const Measure& now, u16 line) const;
    void count_alive(u16 line, i64 factor, bool on);
    void convert_cost(u16 line, const Measure& from, const Measure& to);
    void count_in(u16 line, const Measure& before, const Measure& now);
    void forget_package(u16 line, bool is_others);
    void forget_place(const Seed& before, bool is_its, u16 line);
    void propose_unit(const Seed& seed, u16 line);
    void fill(const Seed& seed, const std::string& package, u16 line);
    bool recount(const Seed& was, const Seed& seed, const Measure& before, u16 line, bool has_bags = false);
    Packed packed_on(u16 line) const;
    void show_packed(const Packed& packed, u16 line);
    bool is_user_unit(std::string& package);

    document::Kept& m_;
    uchar (&user_units_)[10][100];  // what the digits 0 to 9 stand for
};

}  // namespace seed
#pragma GCC visibility pop
