// Whatever is on file is copied: what has happened to it must not happen twice.
#include "host.h"
#include "seed_day.h"
#include "rec/cd.h"
#include "rec/hay_pi.h"
#include "rec/process.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"
#include "rec/si.h"

namespace
{

struct Desk {
    const char *program, *screen;
    int file, number;
};

// Answers what was done, or "" when any_number() found no document, in which case no key is
// pressed.
std::string copy(SeedDay& day, const Desk& desk)
{
    Clerk& at = day.clerk(desk.program, desk.screen);
    const std::string number = day.any_number(desk.file, desk.number);
    if (number.empty()) return "";
    at.show(number);
    if (day.chance(50) || desk.program == std::string("cropbills"))
        at.press("savefile", KEY_FILE_COPY);  // filed again, and its values stay for a new one
    else
        at.press("savescreen");
    // This files what the copy key left on the screen. The wait behind it lasts until
    // krt_files_apart() is zero, so the move does not end while that is still under way.
    at.press("file");
    while (krt_files_apart()) Sleep(1);
    return "copies " + number;
}

std::string copy_seed(SeedDay& day)
{
    static const std::vector<Desk> desks = {{"bloominvoice", "SI", rec::si::file, rec::si::number},
                                            {"cropbills", "PI", rec::seed_pi::file, rec::seed_pi::number},
                                            {"bloomorders", "SO", rec::seed_so::file, rec::seed_so::number}};
    return copy(day, day.one_of(desks));
}

std::string copy_hay(SeedDay& day, const char* bills)
{
    // Not static as in copy_seed(): the list depends on bills, and a static one would keep the
    // program of the first call for the other firm too.
    const std::vector<Desk> desks = {{bills, "PI", rec::hay_pi::file, rec::hay_pi::number}};
    return copy(day, day.one_of(desks));
}

const SeedMove seed("copies", copy_seed);
const SeedMove hay(
    "copies", [](SeedDay& day) { return copy_hay(day, "balebuy"); }, "hay");
const SeedMove broker(
    "copies", [](SeedDay& day) { return copy_hay(day, "brokerbuy"); }, "haybroker");

}  // namespace
