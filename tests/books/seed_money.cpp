// Bills that are paid and invoices that are settled, by the programs that all firms have.
#include "agreement.h"
#include "seed_day.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"

// Pays bills and settles invoices on the two cash screens, and ends the checks and receipts that
// come of it. One function serves both sides; the moves at the end give it the file, the column
// and the functions to use. An invoice doesn't yield its party directly: whose goes through its
// entry to the name there, and gives 0 when there is no entry.
static DMA whose(MMD* invoice)
{
    const Record entry(rcred(0, rlget(invoice, 1, 1)));
    return entry ? rlget(entry, rec::tj::name, 1) : 0;
}

// Pays some of it, all of it or more, perhaps with a second one of the same name.
static std::string pay(SeedDay& day, Clerk& at, int file, int number, const char* column, const char* function,
                       const char* name)
{
    const auto is_live = [](MMD* invoice) { return !is_void(invoice); };
    const std::string first = day.any_number(file, number, is_live);
    if (first.empty()) return "";
    DMA party = 0;
    // The pick is only a number, so the record is sought again to learn whose it is.
    each(file, [&](DMA, MMD* invoice) {
        if (line_of(invoice, number) == first) party = whose(invoice);
    });
    at.press("clear");
    at.type("NM", 1, line_of(Record(rcred(0, party)), 1), name);
    at.type(column, 1, first, function);
    // The amount is drawn without a look at the invoice, so it may fall short of it or exceed it.
    if (day.chance(60)) at.type("AM", 1, std::to_string(1 + day.any(60000)), "amount");
    if (day.chance(30)) {
        const auto is_his = [&](MMD* invoice) { return is_live(invoice) && whose(invoice) == party; };
        // The first one fits this test too and may be drawn again, so both lines can name the same
        // invoice.
        at.type(column, 2, day.any_number(file, number, is_his), function);
    }
    at.press("file");
    return "pays " + first;
}

static std::string end(SeedDay& day, Clerk& at, int file)
{
    // No filter here, so one that was ended before can be picked again.
    const std::string number = day.any_number(file);
    if (number.empty()) return "";
    at.show(number);
    // One letter of the three is the answer, and it must be set before the press.
    answers.ending = "VUD"[day.any(3)];
    at.press("delet");
    return std::string("ends ") + number + " by " + answers.ending;
}

static Clerk& checks(SeedDay& day) { return day.clerk("cashout", "CD"); }
static Clerk& receipts(SeedDay& day) { return day.clerk("cashin", "CR"); }

static const SeedMove paying("checks", [](SeedDay& day) {
    return pay(day, checks(day), rec::seed_pi::file, rec::seed_pi::number, "PI", "pi", "name");
});
static const SeedMove settling("receipts", [](SeedDay& day) {
    return pay(day, receipts(day), rec::seed_si::file, rec::seed_si::number, "SI", "si", "cashin_name");
});
static const SeedMove ending_check("checks, ended", [](SeedDay& day) { return end(day, checks(day), rec::cd::file); });
static const SeedMove ending_receipt("receipts, ended",
                                     [](SeedDay& day) { return end(day, receipts(day), rec::cr::file); });
