// Which loads money is for.
#include "paid_loads.h"
#include <algorithm>
#include <numeric>
#include <sstream>
#include "moving_average.h"
#include "operation.h"
#include "varieties.h"
#include "rec/process.h"
#include "rec/seed_pi.h"

namespace seed
{

using namespace document;

When load_on(MMD* process, u16 line)
{
    const bool is_load = line && fixget<u16>(process, rec::process::status) & rec::process::f_receiver;
    const u16 day = line ? day_of_load(process, line) : fixget<u16>(process, rec::process::date);
    return load_named(text_in(process, rec::process::came_as, is_load ? line : u16(1)),
                      {process->MMD_RCD->RCD_mlDMA, is_load ? line : u16(0), day});
}

std::string name_of_load(const When& load) { return std::to_string(load.filed) + "/" + std::to_string(load.line); }

When load_named(const std::string& name, When load)
{
    unsigned long long filed = 0;
    if (std::sscanf(name.c_str(), "%llu/%hu", &filed, &load.line) > 0 && filed) load.filed = filed;
    return load;
}

Came by_load(const Came& came, i64 cents)
{
    std::vector<i64> quantities;
    for (const auto& [load, quantity] : came) quantities.push_back(quantity);
    if (std::accumulate(quantities.begin(), quantities.end(), i64(0)) == cents) return came;  // the cents of each load
    const std::vector<Worth> parts = by_weight({cents}, quantities);
    Came shared = came;
    for (auto part = parts.begin(); auto& [load, its] : shared) its = sum(*part++);
    return shared;
}

// "46356/81920/1 95000000 1250": the day, which load, how much of it, and what that had cost.
std::string came_text(const Came& came, const Came& costs)
{
    std::string text;
    for (const auto& [load, quantity] : came) {
        text += (text.empty() ? "" : ",") + std::to_string(load.day);
        if (load.filed) text += "/" + name_of_load(load);
        text += " " + std::to_string(quantity);
        if (const auto cost = costs.find(load); cost != costs.end()) text += " " + std::to_string(cost->second);
    }
    return text;
}

static Came came_in(const std::string& text, bool costs)
{
    Came came;
    std::istringstream loads(text);
    for (std::string one; std::getline(loads, one, ',');) {
        When load;
        unsigned long long filed = 0;
        long long quantity = 0, cost = 0;
        const size_t space = std::min(one.find(' '), one.size());
        if (std::sscanf(one.c_str(), "%hu/%llu/%hu", &load.day, &filed, &load.line) < 1 || !load.day) continue;
        std::sscanf(one.c_str() + space, "%lld %lld", &quantity, &cost);
        load.filed = filed;
        came[load] = costs ? cost : quantity;
    }
    return came;
}

Came loads_paid(MMD* bill, u16 line) { return came_in(text_in(bill, rec::seed_pi::loads, line), false); }
Came taken_back(MMD* bill, u16 line) { return came_in(text_in(bill, rec::seed_pi::loads, line), true); }

// Each load costs its part of the bill in the end. What it had cost when it came, the bill has taken back.
Came ran_by_load(MMD* bill, u16 line, i64 cents)
{
    const Came taken = taken_back(bill, line);
    for (const auto& [load, its] : taken) cents += its;
    Came parts = by_load(loads_paid(bill, line), cents);
    for (const auto& [load, its] : taken) parts[load] -= its;
    return parts;
}

Worth spread_like(i64 cents, const Worth& like)
{
    seedcost shares;
    std::ranges::copy(like, std::begin(shares));
    return spread_over(cents, shares);
}

std::string named(const std::set<std::string>& numbers)
{
    constexpr size_t room = 120;
    std::string names;
    for (const std::string& one : numbers) names += (names.empty() ? "" : ", ") + one;
    if (names.size() > room) names.replace(room, names.npos, "...");
    return names;
}

DMA stock_of(u16 dbcur, const Seed& seed) { return seed.lot ? seed.lot : master_of(dbcur, seed.variety); }

Came came_to(u16 dbcur, const Seed& seed, const Worth& such)
{
    Came came, paid;
    each_move(dbcur, seed, [&](const SeedMove& move, MMD* document) {
        if (stock_of(dbcur, move.seed) != stock_of(dbcur, seed)) return;
        const bool is_process = document->MMD_RCD->RCD_fl == rec::process::file;
        if (is_process && such != Worth{} && Operation::of(document).adjusts)
            return;  // found by a count: nobody has carried that
        if (move.done.quantity > 0)
            came[is_process ? load_on(document, move.of.line) : When{move.of.document, 0, 1}] += move.done.quantity;
        i64 cents = 0;
        for (size_t i = 0; i < such.size(); ++i) cents += such[i] * move.done.worth[i];
        if (!move.done.quantity && move.of.slots == &seed_bought && cents)
            for (const auto& [load, its] : ran_by_load(document, move.of.line, cents)) paid[load] += its;
    });
    const i64 sign = std::accumulate(such.begin(), such.end(), i64(0));
    if (sign)
        std::erase_if(came, [&](const auto& one) { return sign < 0 ? paid[one.first] >= 0 : paid[one.first] != 0; });
    return came;
}

}  // namespace seed
