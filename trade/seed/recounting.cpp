// Moves on file, when their seed counts otherwise.
#include "recounting.h"
#include "varieties.h"
#include "walk.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/si.h"

namespace seed
{

using namespace document;

std::set<DMA> documents_with(u16 dbcur, const Seed& seed)
{
    std::set<DMA> found;
    for (const DMA name : names_of(dbcur, seed.variety)) {  // a line may say any of them
        for (MMD* const index : {gbl->piix5[dbcur], gbl->siix5[dbcur]})
            for (Walk lines(dbcur, index, seed.lot, name); const DMA document : lines) found.insert(document);
        for (Walk lines(dbcur, gbl->procix7[dbcur], name, seed.lot); const DMA process : lines) found.insert(process);
        for (Walk lines(dbcur, gbl->gjix3[dbcur], name, seed.lot); const DMA address : lines) {
            found.insert(address);
            const Record journal(rcredf(dbcur, address, gbl->gjfile[dbcur]));  // each process has one of its number
            const uchar* const number = fdget(journal, rec::seed_gj::number, 1);
            if (const DMA process = journal ? find_text(dbcur, gbl->procix1[dbcur], number) : 0) found.insert(process);
        }
    }
    return found;
}

bool recount_moves(u16 dbcur, const std::set<DMA>& documents, const Seed& seed, const Measure& was, MMD* now)
{
    const std::vector<DMA> names = names_of(dbcur, seed.variety);
    const Measure is = measure_of(dbcur, now);
    const auto recount = [&](MMD* document, const SeedSlots& slots) {
        bool is_changed = false;
        for (u16 line = 1, last = fdlin(document, slots.moved); line <= last; ++line) {
            const bool is_its = rlget(document, slots.lot, line) == seed.lot &&
                                (seed.lot || std::ranges::count(names, rlget(document, slots.variety, line)));
            std::string done = is_its ? text_in(document, slots.moved, line) : "";
            const auto quantity = converted(dbcur, now, s8btd(done.c_str()), was, {});
            if (done.empty() || !quantity) continue;
            if (const size_t place = done.rfind('\xFE') + 1; place && seed.lot)
                done.replace(place, done.npos, packed_anew(done.substr(place), was.package, is.package));
            done.replace(0, std::min(done.find('\xFE'), done.size()), std::to_string(*quantity));
            fdput(document, slots.moved, line, done.c_str());
            // Its bags were as large as the lot's: the line goes on speaking of those.
            const char unit = text_in(document, slots.unit, line)[0];
            const std::string package = text_in(document, slots.package, line);
            if (is_in_bags(unit) && was.package != is.package && (package.empty() || package[0] == ':'))
                fdput(document, slots.package, line, (was.package + package).c_str());
            is_changed = true;
        }
        return is_changed;
    };
    for (const DMA address : documents) {
        Record document;
        if (!hold_other(dbcur, address, document)) return false;
        bool is_changed = false;
        for (const auto& [file, slots] : {std::pair{rec::seed_pi::file, &seed_bought},
                                          {rec::si::file, &seed_sold},
                                          {rec::process::file, &seed_used},
                                          {rec::process::file, &seed_made}})
            if (document && document->MMD_RCD->RCD_fl == file) is_changed |= recount(document, *slots);
        if (is_changed && !rcwrt(dbcur, document)) return false;
    }
    return true;
}

}  // namespace seed
