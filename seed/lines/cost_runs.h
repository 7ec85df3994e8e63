// The way of a cost through the stock: seed that was bought turns out to cost more, or less, when some of it is sold
// already, or made into something else. Whoever took of it since takes on his part, at the average that a lot has; and
// so does what was made of it. A void document remembers its part, for when it comes back.
#pragma once
#include <map>
#include <set>
#include "seed_lines.h"

#pragma GCC visibility push(default)
namespace seed
{

using Came = std::map<u16, i64>;                                     // how much on which day, in whatever it is counted
std::map<u16, i64> by_day(const Came& came, i64 cents);              // shared out, to the last cent
std::string came_text(const Came& came);                             // as a grower's statement remembers it
std::map<u16, i64> ran_by_day(MMD* statement, u16 line, i64 cents);  // of what that line brought

class CostRuns
{
public:
    explicit CostRuns(u16 dbcur) : dbcur_(dbcur) {}

    void add(const Seed& seed, u16 day, i64 cents);  // that came on this day
    // So much more, or less, came on these days, and its cost comes later: what is known of it is that of all. Asked
    // before the lot changes.
    void add_quantity(const Seed& seed, const Came& more);
    // So much comes into a lot from which more was taken than it had: who took that is told what it costs.
    void add_missing(const Seed& seed, i64 quantity, i64 cents);
    void add_back(MMD* statement);  // of a grower, that ends: what it made his seed cost where that went

    bool empty() const { return parts_.empty(); }
    std::string users() const { return named(users_); }    // documents whose cost changes: "7003, P8004"
    std::string closed() const { return named(closed_); }  // those that stay, since the books of their time are closed
    void touches(Touched& t) const;
    bool carry_out() const;  // false: another user holds one of them, and was named

private:
    struct Part {
        SeedMove line;
        i64 cents;
    };
    struct Moved {
        SeedMove move;
        u16 day;
        bool stays;  // as posted: its period is closed
        bool leaves;
        bool is_void;  // it would take part, if it came back
    };
    static std::string named(const std::set<std::string>& numbers);
    void run(const Seed& seed, u16 day, i64 cents, const Came& more);
    std::vector<Moved> moves_since(const Seed& seed, u16 day);
    void take(const SeedMove& line, i64 cents, bool is_void);
    bool give(const Moved& to, i64 cents);  // false: its period is closed
    void run_through(const Moved& used, i64 cents);

    const u16 dbcur_;
    std::map<std::pair<DMA, std::pair<const SeedSlots*, u16>>, Part> parts_;
    std::set<std::string> users_, closed_;
    std::set<DMA> under_way_;  // lots: seed may come back to where it was taken from
};

}  // namespace seed
#pragma GCC visibility pop
