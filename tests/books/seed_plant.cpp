// What the plant does all day: trucks from the growers, seed cleaned, treated, moved and composed, three levels deep.
#include "agreement.h"
#include "seed_day.h"
#include "rec/process.h"
#include "rec/seed_po.h"

namespace pr = rec::process;

// It is written while the clerk goes on: whoever looks at another one waits for it.
static void file(Clerk& at)
{
    at.press("file");
    at.show("P8001");
    at.press("clear");
}

static const std::vector<std::string> lots = {"ALF100.A1", "ALF100.A2", "ALF100.A2B", "ALF100.A6", "ALFGREEN.A2",
                                              "ALF200.B1", "CORN7.C1",  "SOY9.E1",    "MIX1.M1"};

static std::string few(SeedDay& day, u32 most = 400)  // with four decimals, as the screen keeps them
{
    return std::to_string((1 + day.any(most)) * 10000 + (day.chance(20) ? day.any(10000) : 0));
}

// A contract for nothing but that variety: another one of its kind would be asked about.
static std::string contract_for(SeedDay& day, const std::string& seed)
{
    const std::string variety = seed.substr(0, seed.find('.'));
    return day.any_number(rec::seed_po::file, rec::seed_po::number, [&](MMD* order) {
        for (u16 line = 1; line <= rllin(order, rec::seed_po::variety); ++line)
            if (line_of(Record(rcred(0, rlget(order, rec::seed_po::variety, line))), 1) != variety) return false;
        return rllin(order, rec::seed_po::variety) != 0;
    });
}

static std::string receive(SeedDay& day)
{
    Clerk& at = day.clerk("conditioning", "RECEIVER");
    at.press("clear");
    const std::string seed = day.one_of(lots), contract = day.chance(70) ? contract_for(day, seed) : "";
    if (!contract.empty()) at.type("GC", 1, contract, "contract");
    if (day.chance(60)) at.type("PE", 1, std::to_string(900000 + day.any(100000)), "cleanout");
    for (u16 line = 1, last = u16(1 + day.any(3)); line <= last; ++line) {
        if (line == 1) at.type("IT", line, seed, "inventory");
        at.type("GW", line, std::to_string(20000 + day.any(30000)), "gross_tare");
        at.type("TW", line, std::to_string(9000 + day.any(9000)), "gross_tare");
        if (day.chance(20)) at.type("MO", line, "9.5", "gross_tare");
    }
    file(at);
    return "weighs trucks" + (contract.empty() ? "" : " on " + contract);
}

static void fill_line(SeedDay& day, Clerk& at, u16 line)
{
    if (day.chance(80)) at.type("IF", line, day.chance(90) ? day.one_of(lots) : "COAT1", "inventory");
    if (day.chance(80)) at.type("QF", line, few(day), "quantity");
    if (day.chance(15)) at.type("AF", line, few(day, 4), "SpreadCosts");
    if (day.chance(10)) at.type("CF", line, "CMT", nullptr);
    if (day.chance(60)) at.type("IT", line, day.one_of(lots), "inventory");
    if (day.chance(70)) at.type("QT", line, few(day), "quantity");
    if (day.chance(10)) at.type("AT", line, few(day, 4), "SpreadCosts");
    if (day.chance(10)) at.type("U2", line, day.chance(50) ? "K" : "U", "UoM");
    if (day.chance(20)) at.type("TH", line, day.chance(50) ? "50LB:SOUTH" : "25LB", "HowPak");
}

static std::string process(SeedDay& day)
{
    static const std::vector<std::string> operations = {"1", "7",   "8",   "I", "I,K", "4",   "2",
                                                        "K", "1,K", "1,T", "F", "E,S", "6,M", "H,L"};
    Clerk& at = day.clerk("conditioning", "PROCESS");
    at.press("clear");
    const std::string codes = day.one_of(operations);
    at.type("PR", 1, codes, "procflag");
    if (day.chance(50)) at.type("NA", 1, day.chance(50) ? "GROW1" : "CUST1", "name");
    for (u16 line = 1, last = u16(1 + day.any(3)); line <= last; ++line) fill_line(day, at, line);
    if (day.chance(15)) at.type("FL", 1, day.chance(80) ? "3" : "5", "flag");
    if (day.chance(15)) at.type("GC", 1, contract_for(day, at.text("IT", 1)), "contract");
    if (day.chance(30)) {
        at.type("CD", 1, "CL1", "CalcCleaning");
        at.type("CW", 1, std::to_string(day.any(5000)), "CalcCleaning");
        at.type("TG", 1, "Y", nullptr);
    }
    file(at);
    return "does " + codes;
}

static std::string compose(SeedDay& day)
{
    Clerk& at = day.clerk("conditioning", "COMPOSE");
    at.press("clear");
    at.type("IT", 1, day.chance(70) ? "MIX1.M1" : "ALF200", "inventory");
    at.type("QT", 1, few(day), "quantity");
    for (u16 line = 1, last = u16(1 + day.any(3)); line <= last; ++line) {
        at.type("IF", line, day.one_of(lots), "inventory");
        if (day.chance(50)) at.type("QF", line, few(day), "quantity");
    }
    file(at);
    return "composes";
}

static const char* screen_of(MMD* document)
{
    const uchar* const codes = fdget(document, pr::codes, 1);
    if (fixget<u16>(document, pr::status) & pr::f_receiver) return "RECEIVER";
    return CheckFlagString(codes, "CMP") ? "COMPOSE" : "PROCESS";
}

static Clerk& open(SeedDay& day, std::string& number)
{
    const char* screen = "PROCESS";
    number = day.any_number(pr::file);
    each(pr::file, [&](DMA, MMD* one) {
        if (line_of(one, pr::number) == number) screen = screen_of(one);
    });
    Clerk& at = day.clerk("conditioning", screen);
    at.press("clear");
    at.show(number);
    return at;
}

static std::string correct(SeedDay& day)
{
    std::string number;
    Clerk& at = open(day, number);
    const u16 line = u16(1 + day.any(2));
    if (at.prompt("GW")) {
        at.type("GW", line, std::to_string(20000 + day.any(30000)), "gross_tare");
    } else if (day.chance(70)) {
        fill_line(day, at, line);
    }
    if (day.chance(15)) at.delete_line("IT", line, "inventory");
    if (day.chance(20)) at.type("CO", 1, "Again", nullptr);
    file(at);
    return "corrects " + number;
}

static std::string end(SeedDay& day)
{
    std::string number;
    Clerk& at = open(day, number);
    answers.ending = "VUD"[day.any(3)];
    at.press("delet");
    at.press("clear");
    return "ends " + number + " by " + answers.ending;
}

// The same once more: with what its seed costs by now, and on no contract.
static std::string copy(SeedDay& day)
{
    std::string number;
    Clerk& at = open(day, number);
    at.press("savescreen");
    if (day.chance(50)) at.type("CO", 1, "Once more", nullptr);
    file(at);
    return "copies " + number;
}

// Two lines change places with a third one.
static std::string rearrange(SeedDay& day)
{
    std::string number;
    Clerk& at = open(day, number);
    at.delete_line(day.chance(50) ? "IF" : "IT", 1, "inventory");
    if (day.chance(60)) fill_line(day, at, u16(2 + day.any(3)));
    file(at);
    return "rearranges " + number;
}

static const SeedMove copying("plant, copied", copy);
static const SeedMove rearranging("plant, rearranged", rearrange);
static const SeedMove receiving("plant, trucks", receive);
static const SeedMove processing("plant, processes", process);
static const SeedMove composing("plant, products", compose);
static const SeedMove correcting("plant, corrected", correct);
static const SeedMove ending("plant, ended", end);
