// Seed that is bought, by the order and without, and what it costs in the end.
#include "host.h"
#include "seed_day.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"

namespace pi = rec::seed_pi;

// It is written while the clerk goes on.
static void file(Clerk& at)
{
    at.press("file");
    // The press comes back before the bill is written, so the clerk waits here; a later step that
    // looks for the bill by its number could otherwise miss it.
    at.wait_for_filing("billdesk_mmd");
}

static Clerk& desk(SeedDay& day) { return day.clerk("cropbills", "PI"); }

// The line may be filled already: correct() types over what a bill has, buy() writes below it.
// any(n) stays below n, so 1 + any(60) gives 1 to 60.
static void fill_line(SeedDay& day, Clerk& at, u16 line)
{
    static const std::vector<std::string> seed = {"ALF100.A1", "ALF100.A2",   "ALF100.A1S", "ALF200.B1", "SAF1.D1",
                                                  "CORN7.C1",  "ALFGREEN.A1", "PALLET",     "ADVICE"};
    // One line in ten gets a description and no inventory, so that bills have such lines, too.
    if (day.chance(90))
        at.type("IN", line, day.one_of(seed), "inventory");
    else
        at.type("DS", line, "Sacks sewn", "quantity");
    at.type("QO", line, std::to_string(1 + day.any(60)), "quantity");
    if (day.chance(20)) at.type("QR", line, std::to_string(day.any(60)) + ".5", "quantity");
    if (day.chance(20)) at.type("UM", line, day.chance(50) ? "L" : "U", "unit_of_measure");
    if (day.chance(30)) at.type("UP", line, std::to_string(day.any(1500000)), "quantity");
    if (day.chance(10)) at.type("AM", line, std::to_string(day.any(900000)), "quantity");
    if (day.chance(15)) at.click("PL", line, "pls");
}

static std::string buy(SeedDay& day)
{
    Clerk& at = desk(day);
    at.press("clear");
    at.type("NM", 1, day.chance(80) ? "VEND1" : "GROW1", "name");
    const std::string order = day.chance(50) ? day.any_number(rec::seed_po::file) : "";
    if (!order.empty()) at.type("PO", 1, order, "order");
    // An order may have filled lines by now; the clerk goes on at the first one without a
    // description.
    u16 line = 1;
    while (!at.text("DS", line).empty()) ++line;
    // The last line is this one or up to two further, so one to three are added. Afterwards line
    // stands one past the last, which the next loop needs as its end.
    for (u16 last = u16(line + day.any(3)); line <= last; ++line) fill_line(day, at, line);
    for (u16 i = 1; i < line; ++i)
        if (day.chance(20)) at.type("QR", i, std::to_string(day.any(50)), "quantity");
    if (day.chance(20)) at.type("FA", 1, std::to_string(day.any(9000)), "quantity");
    if (day.chance(15)) at.type("TR", 1, day.chance(50) ? "CASH" : "NET 10", "terms");
    if (day.chance(10)) at.type("FL", 1, "7", "flag");
    file(at);
    return "buys" + (order.empty() ? "" : " on " + order);
}

static std::string correct(SeedDay& day)
{
    const std::string number = day.any_number(pi::file, pi::number);
    Clerk& at = desk(day);
    at.show(number);
    // Drawn without a look at the bill, so it may also lie below its last line.
    const u16 line = u16(1 + day.any(3));
    if (day.chance(50)) fill_line(day, at, line);
    if (day.chance(40)) at.type("UP", line, std::to_string(day.any(1500000)), "quantity");
    if (day.chance(15)) at.delete_line("IN", line, "inventory");
    if (day.chance(10)) at.type("TR", 1, day.chance(50) ? "CASH" : "NET 10", "terms");
    if (day.chance(10)) at.type("FL", 1, day.one_of<std::string>({"7", "", "V", ""}), "flag");
    if (day.chance(10)) at.type("LC", line, day.chance(50) ? "V" : "", "flag");
    file(at);
    return "corrects " + number;
}

static std::string end(SeedDay& day)
{
    const std::string number = day.any_number(pi::file, pi::number);
    Clerk& at = desk(day);
    at.show(number);
    // Must be set before the press, which asks for it. any(3) gives 0 to 2, so the zero that ends
    // the literal is not drawn.
    answers.ending = "VUD"[day.any(3)];
    at.press("delet");
    return std::string("ends ") + number + " by " + answers.ending;
}

// Another program has learned what it costs.
static std::string tell_cost(SeedDay& day)
{
    const std::string number = day.any_number(pi::file, pi::number);
    Clerk& at = desk(day);
    const DMA bill = find_text(1, gbl->piix1[1], number.c_str());
    // Five fields parted by \xFF: SEED, the bill's address, 1, a number from 1 to 3, and the cost.
    // The literal is broken before the 1 because a hex escape takes in every hex digit that
    // follows it.
    const std::string argument = "SEED\xFF" + std::to_string(bill) +
                                 "\xFF"
                                 "1\xFF" +
                                 std::to_string(1 + day.any(3)) + "\xFF" + std::to_string(day.any(1500000));
    cpc(argument.c_str(), at.workspace()->G_arg, 99);
    at.press("FixSeedCost");
    return "tells the cost of " + number;
}

static const SeedMove buying("bills", buy);
static const SeedMove correcting("bills, corrected", correct);
static const SeedMove telling("bills, costs told", tell_cost);
static const SeedMove ending("bills, ended", end);
