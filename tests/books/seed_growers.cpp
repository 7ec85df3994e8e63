// Growers: what they sow, and what they have promised for several seasons.
#include "seed_day.h"
#include "rec/crop.h"
#include "rec/pcontract.h"

// Plays growers who sow crops and sign production contracts, and a clerk who pays them, by typing
// random entries into the program's screens. Each SeedMove at the end pairs a label with a
// function that takes the day, picks a clerk's screen, fills it and presses a button. The function
// returns a phrase for what was done, or an empty string when there was nothing to work on. Crops
// and contracts name each other, so fill_seasons picks from the contracts on file and
// fill_contract from the crops.
static void show(Clerk& at, const char* label, const std::string& number, const char* function)
{
    at.press("clear");
    at.type(label, 1, number, function);
}

// A draw of 2 gives 2027. Crops and contracts draw from the same few years, so their seasons often
// meet.
static std::string year(SeedDay& day) { return std::to_string(2025 + day.any(6)); }

static void fill_seasons(SeedDay& day, Clerk& at)
{
    // NORTH40 stands twice so that it is drawn twice as often as SOUTH.
    static const std::vector<std::string> land = {"NORTH40", "SOUTH", "NORTH40"};
    for (u16 line = 1, last = u16(1 + day.any(3)); line <= last; ++line) {
        at.type("SE", line, year(day), "quantity");
        // Acres go in steps of fifty: draws of 12 and 1 type 1250.
        at.type("AC", line, std::to_string(100 * day.any(90) + 50 * day.any(2)), "quantity");
        if (day.chance(70)) at.type("RA", line, "60000", "quantity");
        const std::string contract = day.any_number(rec::pcontract::file);
        if (day.chance(50) && !contract.empty()) at.type("CT", line, contract, "multicontract");
    }
    if (day.chance(40)) at.type("LA", u16(1 + day.any(2)), day.one_of(land), "land");
}

static std::string sow(SeedDay& day)
{
    Clerk& at = day.clerk("plantings", "CROP");
    at.press("clear");
    if (day.chance(60)) at.type("GR", 1, day.chance(60) ? "GROW1" : "GROW2", "name");
    if (day.chance(60)) at.type("VA", 1, day.chance(60) ? "ALF100" : "ALF200", "plant");
    fill_seasons(day, at);
    at.press("file");
    return "a crop";
}

static std::string change_crop(SeedDay& day)
{
    const std::string number = day.any_number(rec::crop::file);
    Clerk& at = day.clerk("plantings", "CROP");
    show(at, "NO", number, "id_number");
    // Tested only after the screen was cleared, so with no crop on file the clerk is left with an
    // empty form and nothing is filed.
    if (number.empty()) return "";
    if (day.chance(15)) {
        // The answer must stand before the button is pressed, as the press is what uses it.
        answers.ending = 'D';
        at.press("delet");
        return "gives up crop " + number;
    }
    fill_seasons(day, at);
    at.press("file");
    return "changes crop " + number;
}

static void fill_contract(SeedDay& day, Clerk& at)
{
    for (u16 line = 1, last = u16(1 + day.any(4)); line <= last; ++line) {
        at.type("YR", line, year(day), nullptr);
        at.type("AC", line, std::to_string(day.any(90)) + (day.chance(20) ? ".5" : ""), nullptr);
        if (day.chance(60)) at.type("QN", line, std::to_string(1000 * day.any(30)), nullptr);
        const std::string crop = day.any_number(rec::crop::file);
        if (day.chance(30) && !crop.empty()) {
            // The crop function is to find this word in G_arg while it runs. It is emptied right
            // after, or the next function typed on this screen would find it too.
            cpn("FROMCROP", at.workspace()->G_arg, 20);
            at.type("CR", line, crop, "crop");
            at.workspace()->G_arg[0] = 0;
        }
    }
}

static std::string agree(SeedDay& day)
{
    Clerk& at = day.clerk("cropdeals", "AP MULTI CONTRACT");
    // Empty by chance or because no contract is on file; both lead to a new contract.
    const std::string number = day.chance(50) ? day.any_number(rec::pcontract::file) : "";
    at.press("clear");
    if (number.empty()) {
        at.type("GR", 1, day.chance(60) ? "GROW1" : "GROW2", "grower");
        at.type("VA", 1, day.chance(60) ? "ALF100" : "ALF200", "variety");
    } else {
        at.type("NM", 1, number, "number");
        if (day.chance(15)) {
            answers.ending = 'D';
            at.press("delet");
            return "gives up production contract " + number;
        }
    }
    if (day.chance(40)) at.type("FS", 1, year(day), nullptr);
    if (day.chance(40)) at.type("NS", 1, std::to_string(1 + day.any(4)), nullptr);
    if (day.chance(40)) at.type("PA", 1, std::to_string(day.any(10000)), "alloc_by_grower");
    if (day.chance(40)) at.type("GR", 2, "LAND1", "grower");
    fill_contract(day, at);
    at.press("file");
    return number.empty() ? "agrees for several seasons" : "changes production contract " + number;
}

// Whoever is listed, or some of them; a second run finds only those who are left.
static std::string pay(SeedDay& day)
{
    const bool first = day.chance(40);
    Clerk& at = day.clerk("settleup", first ? "INDIRT" : "LATER PAYMENTS");
    at.press("clear");
    // Half the runs put 4; the other half is shared evenly by 2 and 3, as the second chance is
    // drawn only when the first fails.
    if (!first) fdput(nullptr, at.prompt("KD"), 1, day.chance(50) ? "4" : day.chance(50) ? "2" : "3");
    fdput(nullptr, at.prompt("FR"), 1, std::to_string(1000 * (1 + day.any(9))).c_str());
    at.press("list_due");
    // Nobody is due, so pay_due isn't pressed on an empty list.
    if (at.text("NM").empty()) return "";
    if (day.chance(40)) at.click("PY", u16(1 + day.any(2)), "mark_due");
    // Read before the press, which may change what the screen shows.
    const std::string whom = at.text("NM") + " for " + at.text("LF");
    at.press("pay_due");
    return std::string(first ? "advances " : "pays ") + whom;
}

static const SeedMove paying("growers, paid", pay);
static const SeedMove sowing("growers, crops", sow);
static const SeedMove changing("growers, crops changed", change_crop);
static const SeedMove agreeing("growers, production contracts", agree);
