// What is done with varieties by chance: they are taken on, counted otherwise, priced, renamed and ended.
#include "agreement.h"
#include "seed_day.h"
#include "rec/variety.h"

namespace
{

constexpr char program[] = "varietybook";
Clerk& desk(SeedDay& day) { return day.clerk(program, "INVENTORY"); }

// Filing goes on behind the clerk. Whatever is asked for next waits for it.
void file(Clerk& at)
{
    at.press("file");
    at.press("clear");
    at.show("ADVICE");
}

void change(SeedDay& day, Clerk& at)
{
    static const std::vector<std::string> units = {"L", "L", "U", "K", "M", "E"},
                                          packages = {"50LB", "25LB", "80M", ""}, codes = {"", "NSD", "OSM", "GMO"};
    if (day.chance(30)) at.type("UM", 1, day.one_of(units), nullptr);
    if (day.chance(20)) at.type("P2", 1, day.one_of(packages), nullptr);
    if (day.chance(20)) at.type("PK", 1, day.one_of(packages), nullptr);
    if (day.chance(20)) at.type("SC", 1, day.chance(80) ? std::to_string(1000 + day.any(200000)) : "", nullptr);
    if (day.chance(30)) at.type("PR", u16(1 + day.any(5)), std::to_string(day.any(3000000)), "price_pc");
    if (day.chance(20)) at.type("PP", u16(2 + day.any(4)), std::to_string(day.any(5000)), "price_pc");
    if (day.chance(20)) at.type("UC", 1, std::to_string(day.any(90000)), "price_pc");
    if (day.chance(20)) at.type("OH", 1, std::to_string(day.any(9000000)), "price_pc");
    if (day.chance(10)) at.type("FL", 1, day.one_of(codes), "status");
    if (day.chance(10)) at.type("A1", 1, day.chance(80) ? "1300" : "5000", "account");
    if (day.chance(15)) at.type("MV", 1, day.chance(70) ? "ALF100" : day.any_number(rec::variety::file), "inventory");
}

std::string any_variety(SeedDay& day) { return day.any_number(rec::variety::file); }

std::string add(SeedDay& day)
{
    Clerk& at = desk(day);
    at.press("clear");
    at.type("KD", 1, "CLOVER", nullptr);
    if (day.chance(30)) at.type("NO", 1, any_variety(day) + "X", "number");
    change(day, at);
    const std::string number = at.text("NO");
    file(at);
    return "takes on " + number;
}

std::string correct(SeedDay& day)
{
    const std::string number = any_variety(day);
    Clerk& at = desk(day);
    at.show(number);
    change(day, at);
    file(at);
    return "changes " + number;
}

std::string copy(SeedDay& day)
{
    const std::string number = any_variety(day);
    Clerk& at = desk(day);
    at.show(number);
    at.press("savescreen");
    at.type("NO", 1, number, nullptr);
    file(at);
    return "copies " + number;
}

// Who ends one that was used is warned, and orders and stock that name it are lost all the same.
std::string end(SeedDay& day)
{
    const std::string number = day.any_number(rec::variety::file, rec::variety::number, [](MMD* variety) {
        return line_of(variety, rec::variety::kind) == "CLOVER";
    });
    if (number.empty()) return "";
    Clerk& at = desk(day);
    at.show(number);
    at.press("delet");
    return "ends " + number;
}

std::string raise_prices(SeedDay& day)
{
    static const std::vector<std::string> formulas = {"P1*1.1", "P1+2.5", "P2", "P1*0.9+P2*0.1"};
    Clerk& at = day.clerk(program, "PRICES P1 TO P4");
    at.type("9", 1, day.chance(50) ? "ALFALFA" : "", nullptr);
    at.press("SelectPrices");
    at.type(day.chance(50) ? "13" : "14", 1, day.one_of(formulas), "RecalcPrices");
    at.type("21", 1, std::to_string(day.any(3000000)), "RecalcPrices");
    at.press("FilePrices");
    return "raises prices";
}

std::string plan(SeedDay& day)
{
    Clerk& at = day.clerk(program, "PLANNED PRODUCTION");
    at.type("9", 1, std::to_string(2026 + day.any(3)), "FillPlanned");
    for (u16 line = u16(1 + day.any(5)); line < 9; line = u16(line + 2))
        at.type("13", line, day.chance(70) ? std::to_string(day.any(900)) : "", "PlannedChanged");
    at.press("FilePlanned");
    return "plans";
}

const SeedMove adding("varieties", add), correcting("varieties, changed", correct), copying("varieties, copied", copy),
    ending("varieties, ended", end), pricing("varieties, priced", raise_prices), planning("varieties, planned", plan);

}  // namespace
