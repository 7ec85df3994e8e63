// Seed that is ordered, on contracts and without, and grown for the house.
#include "host.h"
#include "seed_day.h"
#include "rec/seed_po.h"

namespace po = rec::seed_po;

// It is written while the clerk goes on.
static void file(Clerk& at)
{
    at.press("file");
    // Without the wait the next move might pick from the file before this order is in it.
    at.wait_for_filing("buyorders_mmd");
}

static void fill_line(SeedDay& day, Clerk& at, u16 line)
{
    // Whole varieties stand beside single lots, written as variety, dot and number, so lines are
    // filled in both ways.
    static const std::vector<std::string> seed = {"ALF100",   "ALF100.A1", "ALF100.A2", "ALF200",
                                                  "ALFGREEN", "SAF1.D1",   "PALLET"},
                                          units = {"L", "U", "K"};
    // An empty line is given a seed for certain; one that has its seed keeps it one time in five.
    if (at.text("IN", line).empty() || day.chance(80)) at.type("IN", line, day.one_of(seed), "inventory");
    at.type("QO", line, std::to_string(1 + day.any(300)) + (day.chance(20) ? ".25" : ""), "quantity");
    if (day.chance(20)) at.type("UM", line, day.one_of(units), "unit_of_measure");
    if (day.chance(20)) at.click("PL", line, "pls");
}

// Code 5 marks the grower contracts, which share this file with the purchases. is_agreed narrows
// the purchases further, to those without 0 or 1, and order draws its contracts from these.
static bool is_purchase(MMD* order) { return !CheckFlagString(fdget(order, po::codes, 1), "5"); }
static bool is_agreed(MMD* order) { return is_purchase(order) && !CheckFlagString(fdget(order, po::codes, 1), "0,1"); }

static std::string order(SeedDay& day)
{
    Clerk& at = day.clerk("growerorders", "PO");
    at.press("clear");
    at.type("NM", 1, day.chance(80) ? "VEND1" : "GROW1", "name");
    const std::string contract = day.chance(60) ? day.any_number(po::file, po::number, is_agreed) : "";
    // Typed before the lines, so that the quantity test in the loop sees whatever this brought
    // onto the screen.
    if (!contract.empty() && day.chance(50)) at.type("PC", 1, contract, "contract");
    for (u16 line = 1, last = u16(1 + day.any(3)); line <= last; ++line) {
        // A line is filled for certain without a contract or while its quantity is empty;
        // otherwise half the time, which changes what already stood there.
        if (contract.empty() || at.text("QO", line).empty() || day.chance(50)) fill_line(day, at, line);
        if (!contract.empty() && day.chance(60)) at.type("PC", line, contract, "contract");
    }
    file(at);
    return "orders" + (contract.empty() ? "" : " on " + contract);
}

static std::string correct(SeedDay& day)
{
    const std::string number = day.any_number(po::file, po::number, is_purchase);
    Clerk& at = day.clerk("growerorders", "PO");
    at.show(number);
    // May lie past the last line of the order; fill_line then finds no seed there and types one,
    // so the order grows.
    const u16 line = u16(1 + day.any(3));
    if (day.chance(60)) fill_line(day, at, line);
    if (day.chance(10)) at.type("ND", line, std::to_string(day.any(100)), "quantity");
    if (day.chance(15)) at.delete_line("IN", line, "inventory");
    // Types a 0 or empties the field, so a later correction can take back what an earlier one set.
    if (day.chance(15)) at.type("FL", 1, day.chance(50) ? "0" : "", nullptr);
    if (day.chance(15)) at.type("CO", 1, "Call first", nullptr);
    file(at);
    return "corrects " + number;
}

// Any purchase can be picked, also one on which others draw, as there is no test for that.
static std::string end(SeedDay& day)
{
    const std::string number = day.any_number(po::file, po::number, is_purchase);
    Clerk& at = day.clerk("growerorders", "PO");
    at.show(number);
    answers.ending = 'D';
    at.press("delet");
    return "gives up " + number;
}

static std::string contract(SeedDay& day)
{
    Clerk& at = day.clerk("growerorders", "GROWER CONTRACT");
    const std::string number =
        day.chance(50) ? day.any_number(po::file, po::number, [](MMD* one) { return !is_purchase(one); }) : "";
    if (number.empty()) {
        at.press("clear");
        at.type("NM", 1, "GROW1", "name");
        at.type("PY", 1, "2027", nullptr);
        // A new contract gets its year and quantity here; seed lines are filled only when an
        // existing one is changed.
        at.type("PD", 1, "500", "multicontract");
    } else {
        at.show(number);
        if (day.chance(20)) {
            answers.ending = 'D';
            at.press("delet");
            return "gives up contract " + number;
        }
        fill_line(day, at, u16(1 + day.any(2)));
    }
    if (day.chance(40)) at.type("PA", 1, std::to_string(day.any(10000)), "alloc_by_grower");
    if (day.chance(40)) at.type("NM", 2, day.chance(50) ? "LAND1" : "GROW2", "name");
    // The deletion above returns earlier, so only new and changed contracts come to this wait.
    file(at);
    return number.empty() ? "agrees with a grower" : "changes contract " + number;
}

static const SeedMove ordering("growers, orders", order);
static const SeedMove correcting("growers, orders corrected", correct);
static const SeedMove ending("growers, orders ended", end);
static const SeedMove contracting("growers, contracts", contract);
