// Lots that are taken on, corrected, packed anew, named otherwise and deleted.
#include "agreement.h"
#include "seed_day.h"
#include "rec/lot.h"
#include "rec/variety.h"

// Works on the lot screen: takes lots on, changes them, deletes them and puts empty ones to sleep.
// Correcting and deleting begin with show_any, which picks a lot from the file as it stands now,
// so lots taken on or renamed earlier can come up again. It types the variety before the number,
// because a number means one lot only within its variety. The functions return a phrase that names
// what was done, for the SeedMove constants at the end.
static std::string show_any(SeedDay& day, Clerk& at)
{
    std::string number, variety;
    std::vector<std::pair<std::string, std::string>> all;
    each(rec::lot::file, [&](DMA, MMD* lot) {
        const Record of(rcred(0, rlget(lot, rec::lot::variety, 1)));
        // A lot whose variety can't be read is left out, as it couldn't be called up by name.
        if (of) all.emplace_back(line_of(of, rec::variety::number), line_of(lot, rec::lot::number));
    });
    at.press("clear");
    if (all.empty()) return "";
    const auto& [first, second] = day.one_of(all);
    at.type("IN", 1, first, "inventory");
    at.type("NM", 1, second, "number");
    return first + "." + second;
}

// Shared by take_on and correct, so a corrected lot can move to a variety in which its number is
// already in use.
static const std::vector<std::string> varieties = {"ALF100", "ALF200", "CORN7", "SAF1", "SOY9"};

static std::string take_on(SeedDay& day)
{
    Clerk& at = day.clerk("lotbook", "LOT");
    at.press("clear");
    at.type("IN", 1, day.one_of(varieties), "inventory");
    if (day.chance(50)) at.type("NM", 1, "N" + std::to_string(day.any(9)), "number");
    if (day.chance(30)) at.type("UM", 1, day.chance(50) ? "U" : "K", "unit_of_measure");
    at.type("OH", 1, std::to_string(day.any(900) * 10000), "calc_costs");
    at.type("PR", 1, std::to_string(1000 + day.any(90000)), "calc_costs");
    if (day.chance(40)) at.type("TT", 1, std::to_string(day.any(5000)), "calc_costs");
    for (u16 line = 1; line <= day.any(3); ++line) {
        at.type("QD", line, line == 1 ? "50LB:NORTH" : "50LB:SOUTH", "calc_costs");
        at.type("LQ", line, std::to_string(day.any(500) * 10000), "calc_costs");
    }
    // Read from the screen before filing, so it is what the form shows even if no number was
    // typed.
    const std::string number = at.text("NM");
    at.press("file");
    return "takes on " + number;
}

static std::string correct(SeedDay& day)
{
    Clerk& at = day.clerk("lotbook", "LOT");
    const std::string lot = show_any(day, at);
    std::string what;
    // The text is made by the caller before the chance is drawn, so the draws inside it are used
    // up even when the field isn't typed. What was typed is added to the report, such as " UM=K".
    const auto type = [&](u32 percent, const char* label, const std::string& text, const char* function) {
        if (!day.chance(percent)) return;
        at.type(label, 1, text, function);
        what += std::string(" ") + label + "=" + text;
    };
    type(30, "OH", std::to_string(day.any(900) * 10000), "calc_costs");
    type(30, "CN", std::to_string(day.any(9000)), "calc_costs");
    type(20, "AC", std::to_string(day.any(9000)), "calc_costs");
    type(20, "UM", std::string(1, "LUKB"[day.any(4)]), "unit_of_measure");
    type(10, "HP", day.chance(50) ? "25LB" : "100LB", "unit_of_measure");
    type(20, "LQ", std::to_string(day.any(90) * 10000), "calc_costs");
    type(10, "IN", day.one_of(varieties), "inventory");
    // The type is spelled out because a braced list gives the template nothing to deduce it from.
    type(20, "MOL", day.one_of<std::string>({"ALF100.A2", "ALF100.A5", ""}), "from_lot");
    type(10, "MS", day.one_of<std::string>({"A1", "A7", ""}), "from_lot");
    type(10, "FL", day.one_of<std::string>({"DRM", "RLS", "STP"}), "did_it_change");
    at.press("file");
    return "corrects " + lot + what;
}

static std::string end(SeedDay& day)
{
    Clerk& at = day.clerk("lotbook", "LOT");
    // Leaves seven calls in ten without a deletion, so that lots remain for the other moves.
    if (day.chance(70)) return "";
    const std::string lot = show_any(day, at);
    at.press("delet");
    return "deletes " + lot;
}

static std::string sweep(SeedDay& day)
{
    Clerk& at = day.clerk("lotbook", "LOT");
    // The date that the sweep is to use is handed over in G_kout and must be there before the
    // press. A draw of 30 gives the system date less 30.
    cpn(stodt2000(u16(gbl->G_sys_date - day.any(100))), at.workspace()->G_kout, 99);
    at.press("DormantAllLots");
    return "puts empty lots to sleep";
}

static const SeedMove taking_on("lots", take_on);
static const SeedMove correcting("lots, corrected", correct);
static const SeedMove ending("lots, deleted", end);
static const SeedMove sweeping("lots, empty ones", sweep);
