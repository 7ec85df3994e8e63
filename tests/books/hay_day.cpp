// What is done by chance in the hay editions: hay comes and is paid, sales are paid, and any of it is taken back.
#include "agreement.h"
#include "seed_day.h"
#include "rec/hay_pi.h"
#include "rec/hay_si.h"
#include "rec/name.h"
#include "rec/stack.h"

namespace
{

bool is_brokerage() { return edition() == Edition::brokerage; }
const char* bills() { return is_brokerage() ? "brokerbuy" : "balebuy"; }
const char* checks() { return is_brokerage() ? "brokercashout" : "cashout"; }
const char* receipts() { return is_brokerage() ? "brokercashin" : "balecashin"; }

std::string any_vendor(SeedDay& day)
{
    return day.any_number(rec::name::file, rec::name::id, [](MMD* name) {
        return rlget(name, rec::name::vendor, 1) && line_of(name, rec::name::id) != "FREIGHT";  // he is on hold
    });
}
std::string any_stack(SeedDay& day) { return day.chance(80) ? day.any_number(rec::stack::file) : ""; }

void type_line(SeedDay& day, Clerk& at, u16 line)
{
    if (!is_brokerage()) at.type("NM", line, any_vendor(day), "name");
    at.type("IN", line, any_stack(day), "inventory");
    if (!is_brokerage()) at.type("TS", line, any_stack(day), "inventory");
    at.type(is_brokerage() ? "BR" : "BA", line, std::to_string(day.any(60)), "quantity");
    at.type("QR", line, std::to_string(day.any(50000)), "quantity");
    if (day.chance(60)) at.type(is_brokerage() ? "UP" : "CT", line, std::to_string(day.any(25000)), "quantity");
    if (day.chance(30)) at.type("AM", line, std::to_string(day.any(90000)), "quantity");
    if (is_brokerage()) return;
    if (day.chance(30)) at.type("SF", line, std::to_string(day.any(1000)), "quantity");
    if (day.chance(50)) {
        at.type("TK", line, any_vendor(day), "name");
        at.type("HA", line, std::to_string(day.any(3000)), "quantity");
    }
}

std::string buy(SeedDay& day)
{
    Clerk& at = day.clerk(bills(), "PI");
    at.press("clear");
    if (is_brokerage()) {
        at.type("NM", 1, any_vendor(day), "name");
        at.type("ST", 1, any_stack(day), "inventory");
        if (day.chance(40)) at.type("FA", 1, std::to_string(day.any(20000)), "quantity");
    }
    const u16 lines = u16(1 + day.any(3));
    for (u16 line = 1; line <= lines; ++line) type_line(day, at, line);
    if (day.chance(15)) at.type("TR", 1, "CASH", "terms");
    const std::string number = at.text("PI");
    at.press("file");
    return "buys on " + number;
}

std::string change(SeedDay& day)
{
    Clerk& at = day.clerk(bills(), "PI");
    const std::string number = day.any_number(rec::hay_pi::file, rec::hay_pi::number);
    at.show(number);
    const u16 line = u16(1 + day.any(3));
    if (day.chance(25))
        at.delete_line("QR", line, "quantity");
    else if (day.chance(40))
        type_line(day, at, line);
    else if (day.chance(80))
        at.type("QR", line, std::to_string(day.any(40000)), "quantity");
    at.press("file");
    return "changes " + number;
}

// Money put by for a layaway stays on its account when that is given up against the program's advice.
bool is_paid_layaway(int file, MMD* record)
{
    return file == rec::item_si::file && fixget<u16>(record, rec::item_si::status) & rec::item_si::f_layaway &&
           rllin(record, rec::item_si::payments);
}

std::string end(SeedDay& day, Clerk& at, int file, int number_at = 1)
{
    const std::string number =
        day.any_number(file, number_at, [file](MMD* record) { return !is_paid_layaway(file, record); });
    if (number.empty()) return "";
    at.show(number);
    answers.ending = day.ending();
    at.press("delet");
    return "ends " + number + " by " + answers.ending;
}

// Who stands on a document, and its number: on hay that came each farmer and trucker has an entry of his own.
using Partners = std::vector<std::pair<std::string, std::string>>;

Partners partners_on(int file, int number)
{
    constexpr u16 entries = 1;
    Partners all;
    each(u16(file), [&](DMA, MMD* document) {
        for (u16 line = 1; !is_void(document) && line <= rllin(document, entries); ++line) {
            const Record entry(rcred(0, rlget(document, entries, line)));
            const Record name(entry ? rcred(0, rlget(entry, rec::tj::name, 1)) : nullptr);
            if (name) all.emplace_back(line_of(name, rec::name::id), line_of(document, number));
        }
    });
    return all;
}

// Somebody's own documents, now and then another's.
std::string any_of(SeedDay& day, const Partners& all, const std::string& name)
{
    Partners his = all;
    if (!day.chance(5)) std::erase_if(his, [&](const auto& one) { return one.first != name; });
    return his.empty() ? "" : day.one_of(his).second;
}

std::string pay(SeedDay& day)
{
    Clerk& at = day.clerk(checks(), "CD");
    at.press("clear");
    const Partners owed = partners_on(rec::hay_pi::file, rec::hay_pi::number);
    if (owed.empty()) return "";
    const std::string vendor = day.one_of(owed).first;
    if (day.chance(85)) at.type("NM", 1, vendor, "name");
    std::string paid;
    for (u16 line = 1, last = u16(1 + day.any(3)); line <= last; ++line) {
        const std::string number = any_of(day, owed, vendor);
        at.type("PI", line, number, "pi");
        if (day.chance(30)) at.type("AM", line, std::to_string(1 + day.any(60000)), "amount");
        paid += " " + number;
    }
    at.press("file");
    return "pays" + paid + " to " + vendor;
}

std::string receive(SeedDay& day)
{
    Clerk& at = day.clerk(receipts(), "CR");
    at.press("clear");
    const Partners sold = partners_on(rec::item_si::file, rec::item_si::number);
    if (sold.empty()) return "";
    const std::string customer = day.one_of(sold).first;
    at.type("NM", 1, customer, "name");
    if (day.chance(40)) at.type("RA", 1, std::to_string(1 + day.any(30000)), "amount");
    const u16 last = u16(1 + day.any(2));
    for (u16 line = 1; line <= last; ++line) {
        at.type("SI", line, day.chance(80) ? any_of(day, sold, customer) : "", "si");
        if (!is_brokerage() && day.chance(30)) at.type("26", line, any_stack(day), "stack");  // it has no label
        if (day.chance(40)) at.type("DS", line, day.chance(50) ? "TK#501" : "for TK#502 ", nullptr);
        if (day.chance(40)) at.type("AM", line, std::to_string(1 + day.any(20000)), "amount");
    }
    at.press("file");
    return "receives from " + customer;
}

std::string again(SeedDay& day, Clerk& at, int file, const char* column)
{
    const std::string number = day.any_number(file);
    if (number.empty()) return "";
    at.show(number);
    if (day.chance(60)) at.type(column, 1, std::to_string(1 + day.any(40000)), "amount");
    at.press("file");
    return "files " + number + " again";
}

// ---- Sold by the ticket, on the program that all firms have

void type_sale(SeedDay& day, Clerk& at, u16 line)
{
    at.type("DS", line, "Hay", "quantity");
    at.type("QO", line, std::to_string(1 + day.any(9)), "quantity");
    at.type("UP", line, std::to_string(1 + day.any(2000000)), "quantity");
    at.type("TK", line, day.chance(50) ? "501" : "502", "quantity");
    at.type("SK", line, any_stack(day), "stack");
}

std::string sell(SeedDay& day)
{
    Clerk& at = day.clerk("bloominvoice", "SI");
    at.press("clear");
    const std::string customer = day.chance(50) ? "DAIRY1" : "DAIRY2";
    at.type("NM", 1, customer, "name");
    const u16 last = u16(1 + day.any(4));
    for (u16 line = 1; line <= last; ++line) type_sale(day, at, line);
    if (day.chance(15)) at.type("TR", 1, "LAYAWAY", "terms");
    at.press("file");
    return "sells to " + customer;
}

std::string correct(SeedDay& day)
{
    const std::string number = day.any_number(rec::item_si::file);
    Clerk& at = day.clerk("bloominvoice", "SI");
    at.show(number);
    if (day.chance(10)) at.type("NM", 1, day.chance(50) ? "DAIRY1" : "DAIRY2", "name");
    const u16 line = u16(1 + day.any(4));
    if (day.chance(30))
        at.delete_line("QO", line, "quantity");
    else
        type_sale(day, at, line);
    at.press("file");
    return "corrects " + number;
}

const SeedMove selling("sales", sell, "hay");
const SeedMove correcting("sales, changed", correct, "hay");
const SeedMove ending(
    "sales, ended", [](SeedDay& day) { return end(day, day.clerk("bloominvoice", "SI"), rec::item_si::file); }, "hay");

struct Both {  // in each of the two companies
    Both(const char* name, SeedMove::Do what) : hay(name, what, "hay"), broker(name, what, "haybroker") {}
    SeedMove hay, broker;
};
const Both moves[] = {
    {"purchases", buy},
    {"purchases, changed", change},
    {"purchases, ended",
     [](SeedDay& day) { return end(day, day.clerk(bills(), "PI"), rec::hay_pi::file, rec::hay_pi::number); }},
    {"checks", pay},
    {"checks, changed", [](SeedDay& day) { return again(day, day.clerk(checks(), "CD"), rec::cd::file, "AM"); }},
    {"checks, ended", [](SeedDay& day) { return end(day, day.clerk(checks(), "CD"), rec::cd::file); }},
    {"receipts", receive},
    {"receipts, changed", [](SeedDay& day) { return again(day, day.clerk(receipts(), "CR"), rec::cr::file, "AM"); }},
    {"receipts, ended", [](SeedDay& day) { return end(day, day.clerk(receipts(), "CR"), rec::cr::file); }},
};

}  // namespace
