// Takes the seed of a company into stock, and moves it as its documents say, through what programs use for it.
#include "seed_stock.h"
#include "../../trade/seed/sold_seed.h"
#include "accounting.h"
#include "rec/seed_si.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/tj.h"
#include "rec/variety.h"
#include "source.h"

namespace
{

using seed::SeedSlots;

std::vector<DMA> all_of(u16 dbcur, int file)
{
    std::vector<DMA> records;
    for (DMA address = mlfirst(dbcur, u16(file)); address; address = mlget(dbcur, address)) records.push_back(address);
    return records;
}

void write(u16 dbcur, MMD* record)
{
    if (!rcwrt(dbcur, record)) throw refused("seed in stock cannot be written");
}

void move(u16 dbcur, SeedMove line)
{
    if (!move_seed(dbcur, line)) throw refused("seed cannot be taken into stock");
}

void stock_lot(u16 dbcur, DMA address)
{
    Record lot(rcredl(dbcur, address));
    std::vector<SeedMove> places;
    for (u16 line = 1; line <= fdlin(lot, rec::lot::sub_package); ++line) {
        SeedMove place;
        place.seed = {rlget(lot, rec::lot::variety, 1), address};
        place.quantity = s8btd(fdget(lot, rec::lot::sub_quantity, line));
        place.measure.package = ctext(fdget(lot, rec::lot::sub_package, line)).line();
        places.push_back(place);
    }
    fdput(lot, rec::lot::sub_package, 0, "");
    fdput(lot, rec::lot::sub_quantity, 0, "");
    i64 cost = 0;
    for (const int element : {rec::lot::cost_0, rec::lot::cost_1, rec::lot::cost_2, rec::lot::cost_3, rec::lot::cost_4,
                              rec::lot::cost_5, rec::lot::cost_6})
        cost += s8btd(fdget(lot, element, 1));
    fdput(lot, rec::lot::unit_cost, 0, cost ? std::to_string(cost).c_str() : "");
    write(dbcur, lot);
    lot.reset();
    for (const SeedMove& place : places) move(dbcur, place);
}

// Bags and chemicals stand in no lot.
void stock_variety(u16 dbcur, DMA address)
{
    Record variety(rcredl(dbcur, address));
    SeedMove all;
    all.seed = {address, 0};
    all.quantity = fixget<i64>(variety, rec::variety::on_hand);
    if (!all.quantity) return;
    fixput<i64>(variety, rec::variety::on_hand, 0);
    write(dbcur, variety);
    variety.reset();
    move(dbcur, all);
}

// What the line has posted on the account of its seed.
i64 posted_on(u16 dbcur, MMD* document, int journal, int entries, u16 line)
{
    const Record entry(rcred(dbcur, rlget(document, u16(journal), 1)));
    const i16 number = sbtos(fdget(document, entries, line));
    return entry && number > 0 ? s8btd(fdget(entry, rec::tj::amount, u16(number))) : 0;
}

template <class Posted>
void move_lines(u16 dbcur, MMD* document, const SeedSlots& slots, Posted posted)
{
    std::vector<SeedMove> lines = seed::seed_on(document, slots);
    for (size_t i = 0; i < lines.size(); ++i) {
        lines[i].done = {};
        lines[i].stays = false;
        lines[i].posted = posted(u16(i + 1));
    }
    if (!seed::exchange_seed(dbcur, {}, lines)) throw refused("the seed of a document cannot be moved");
    seed::store_seed(document, slots, lines);
}

void move_invoice(u16 dbcur, DMA address, const SeedSlots& slots, int journal, int entries)
{
    const Record invoice(rcredl(dbcur, address));
    if (fixget<u16>(invoice, rec::seed_pi::status) & rec::doc::f_void) return;
    move_lines(dbcur, invoice, slots, [&](u16 line) { return posted_on(dbcur, invoice, journal, entries, line); });
    write(dbcur, invoice);
}

// Its entry has two postings a line; of the first one that belongs to the seed that left, of the others the first.
void move_process(u16 dbcur, DMA address)
{
    using namespace rec::process;
    const Record process(rcredl(dbcur, address));
    if (fixget<u16>(process, status) & (f_void | f_commits_only | f_template)) return;
    const Record entry(rcred(dbcur, rlget(process, gj, 1)));
    const auto posted = [&](int line) {
        return posted_on(dbcur, entry, rec::seed_gj::tj, rec::seed_gj::entry, u16(line));
    };
    const u16 inputs = rllin(process, in_variety);
    move_lines(dbcur, process, seed_used, [&](u16 line) { return posted(2 * line); });
    move_lines(dbcur, process, seed_made, [&](u16 line) { return posted(2 * (inputs + line) - 1); });
    write(dbcur, process);
}

}  // namespace

void stock_seed(u16 dbcur)
{
    for (const DMA lot : all_of(dbcur, rec::lot::file)) stock_lot(dbcur, lot);
    for (const DMA variety : all_of(dbcur, rec::variety::file)) stock_variety(dbcur, variety);
    for (const DMA invoice : all_of(dbcur, rec::seed_pi::file))
        move_invoice(dbcur, invoice, seed_bought, rec::seed_pi::tj, rec::seed_pi::entry);
    for (const DMA process : all_of(dbcur, rec::process::file)) move_process(dbcur, process);
    for (const DMA invoice : all_of(dbcur, rec::seed_si::file))
        move_invoice(dbcur, invoice, seed_sold, rec::seed_si::journal, rec::seed_si::stock_line);
}
