// Seed that is sold, brought back, put by and sold again.
#include "agreement.h"
#include "seed_day.h"
#include "rec/ar.h"
#include "rec/name.h"
#include "rec/seed_si.h"
#include "rec/seed_so.h"

static Clerk& desk(SeedDay& day) { return day.clerk("bloominvoice", "SI"); }

static void fill_line(SeedDay& day, Clerk& at, u16 line)
{
    static const std::vector<std::string> seed = {"ALF100.A1", "ALF100.A2", "ALF100.A1S", "ALF200.B1", "ALFGREEN.A1",
                                                  "SAF1.D1",   "CORN7.C1",  "PALLET",     "ADVICE",    "BAG50"};
    if (day.chance(90))
        at.type("IN", line, day.one_of(seed), "inventory");
    else
        at.type("DS", line, "Work", "quantity");
    at.type("QO", line, std::to_string(1 + day.any(9)), "quantity");
    if (day.chance(30)) at.type("UM", line, day.chance(50) ? "L" : "U", "quantity");
    if (day.chance(20)) at.type("QS", line, std::to_string(day.any(9)) + ".5", "quantity");
    if (day.chance(20)) at.type("UP", line, std::to_string(day.any(300000)), "quantity");
}

static std::string sell(SeedDay& day)
{
    static const std::vector<std::string> customers = {"CUST1", "ACMERTL", "GROW1"},
                                          terms = {"CASH", "NET 10", "CREDIT"};
    Clerk& at = desk(day);
    at.press("clear");
    at.type("NM", 1, day.one_of(customers), "name");
    const std::string order = day.chance(30) ? day.any_number(rec::seed_so::file) : "";
    if (!order.empty()) at.type("SO", 1, order, "order");
    u16 line = 1;
    while (!at.text("DS", line).empty()) ++line;
    for (u16 last = u16(line + day.any(3)); line <= last; ++line) fill_line(day, at, line);
    if (day.chance(20)) at.type("TR", 1, day.one_of(terms), "terms");
    at.press("file");
    return "sells" + (order.empty() ? "" : " from order " + order);
}

static std::string correct(SeedDay& day)
{
    const std::string number = day.any_number(rec::seed_si::file);
    Clerk& at = desk(day);
    at.show(number);
    if (day.chance(70)) fill_line(day, at, u16(1 + day.any(3)));
    if (day.chance(20)) at.delete_line("IN", 1, "quantity");
    at.press("file");
    return "corrects " + number;
}

static std::string end(SeedDay& day)
{
    const std::string number = day.any_number(rec::seed_si::file);
    Clerk& at = desk(day);
    at.show(number);
    answers.ending = day.ending();
    at.press("delet");
    return std::string("ends ") + number + " by " + answers.ending;
}

static std::string order(SeedDay& day)
{
    static const std::vector<std::string> seed = {"ALF100", "ALF100.A1", "ALF200", "SAF1.D1", "ALFGREEN", "PALLET"};
    Clerk& at = day.clerk("bloomorders", "SO");
    const std::string number = day.chance(50) ? day.any_number(rec::seed_so::file) : "";
    at.press("clear");
    if (number.empty())
        at.type("NM", 1, day.chance(50) ? "CUST1" : "ACMERTL", "name");
    else
        at.show(number);
    if (!number.empty() && day.chance(25)) {
        answers.ending = 'D';
        at.press("delet");
        return "ends order " + number;
    }
    for (u16 line = 1, last = u16(1 + day.any(3)); line <= last; ++line) {
        if (number.empty() || day.chance(30)) at.type("IN", line, day.one_of(seed), "inventory");
        at.type("QO", line, std::to_string(1 + day.any(30)), "quantity");
        if (day.chance(30)) at.type("UM", line, day.chance(50) ? "L" : "U", "quantity");
    }
    at.press("file");
    return number.empty() ? "takes an order" : "changes order " + number;
}

static const SeedMove ordering("orders", order);
static const SeedMove selling("invoices", sell);
static const SeedMove correcting("invoices, corrected", correct);
static const SeedMove ending("invoices, ended", end);
