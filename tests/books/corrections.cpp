// Any column of whatever is on file is typed once more, as by somebody who had meant something else, and now and then
// typed back.
#include "host.h"
#include "seed_day.h"
#include "rec/cd.h"
#include "rec/cr.h"
#include "rec/hay_pi.h"
#include "rec/seed_pi.h"
#include "rec/seed_so.h"
#include "rec/si.h"

namespace
{

struct Column {
    const char *label, *function;
    std::vector<std::string> values;
    bool in_lines = true;
};

struct Desk {
    const char *program, *screen;
    int file, number;
    std::vector<Column> columns;
};

std::string correct(SeedDay& day, const std::vector<Desk>& desks)
{
    const Desk& desk = day.one_of(desks);
    const std::string number = day.any_number(desk.file, desk.number);
    if (number.empty()) return "";
    Clerk& at = day.clerk(desk.program, desk.screen);
    at.show(number);
    const Column& column = day.one_of(desk.columns);
    u16 lines = 1;
    while (column.in_lines && !at.text(column.label, u16(lines + 1)).empty()) ++lines;
    const u16 line = u16(1 + day.any(lines));
    const std::string before = at.text(column.label, line), now = day.one_of(column.values);
    at.type(column.label, line, now, column.function);
    if (day.chance(30)) at.type(column.label, line, before, column.function);
    at.press("file");
    while (krt_files_apart()) Sleep(1);
    return std::string(desk.screen) + " " + number + ", " + column.label + " " + before + " is " + now;
}

const std::vector<std::string> seed = {"ALF100.A1", "ALF100.A2", "ALF200.B1", "SAF1.D1"}, units = {"L", "U"},
                               quantities = {"3", "12.5", "40"}, days = {"121526", "122026"},
                               terms = {"CASH", "NET 10"}, money = {"250", "9000"};

std::string correct_seed(SeedDay& day)
{
    static const std::vector<Desk> desks = {{"bloominvoice",
                                             "SI",
                                             rec::si::file,
                                             rec::si::number,
                                             {{"NM", "name", {"CUST1", "ACMERTL"}, false},
                                              {"TR", "terms", terms, false},
                                              {"DT", "date", days, false},
                                              {"IN", "inventory", seed},
                                              {"QO", "quantity", quantities},
                                              {"UM", "quantity", units},
                                              {"UP", "quantity", money},
                                              {"AM", "quantity", money}}},
                                            {"cropbills",
                                             "PI",
                                             rec::seed_pi::file,
                                             rec::seed_pi::number,
                                             {{"NM", "name", {"VEND1", "GROW1"}, false},
                                              {"TR", "terms", terms, false},
                                              {"DT", "date", days, false},
                                              {"IN", "inventory", seed},
                                              {"QR", "quantity", quantities},
                                              {"UM", "unit_of_measure", units},
                                              {"UP", "quantity", money},
                                              {"AM", "quantity", money}}},
                                            {"bloomorders",
                                             "SO",
                                             rec::seed_so::file,
                                             rec::seed_so::number,
                                             {{"NM", "name", {"CUST1", "ACMERTL"}, false},
                                              {"IN", "inventory", seed},
                                              {"QO", "quantity", quantities},
                                              {"UM", "quantity", units}}}};
    return correct(day, desks);
}

std::string correct_hay(SeedDay& day, bool is_brokerage)
{
    const std::vector<std::string> stacks =
        is_brokerage ? std::vector<std::string>{"B1", "B2"} : std::vector<std::string>{"S1", "S3"};
    const std::vector<Desk> desks = {
        {is_brokerage ? "brokerbuy" : "balebuy",
         "PI",
         rec::hay_pi::file,
         rec::hay_pi::number,
         {{"TR", "terms", terms, false},
          {"DT", "date", days, false},
          {"IN", "inventory", stacks},
          {"QR", "quantity", {"8000", "12000"}},
          {"AM", "quantity", money}}},
        {is_brokerage ? "brokercashout" : "cashout",
         "CD",
         rec::cd::file,
         1,
         {{"DT", "date", days, false},
          {"PI", "pi", {"P101", "P103"}},
          {"AM", "amount", money},
          {"DA", "amount", {"5"}}}},
        {is_brokerage ? "brokercashin" : "balecashin",
         "CR",
         rec::cr::file,
         1,
         {{"DT", "date", days, false}, {"SI", "si", {"7001", "7002"}}, {"AM", "amount", money}}}};
    return correct(day, desks);
}

const SeedMove in_seed("corrections", correct_seed);
const SeedMove in_hay(
    "corrections", [](SeedDay& day) { return correct_hay(day, false); }, "hay");
const SeedMove at_broker(
    "corrections", [](SeedDay& day) { return correct_hay(day, true); }, "haybroker");

}  // namespace
