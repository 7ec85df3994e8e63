// What other programs ask about one variety.
#include "services.h"
#include "../../document/lent.h"
#include "many.h"
#include "../../trade/goods.h"
#include "../../trade/seed/moving_average.h"
#include "../../trade/seed/sold_seed.h"
#include "../../trade/seed/varieties.h"
#include "rec/lot.h"
#include "rec/seed_si.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

// A lot that is filed changes its variety, which may stand on the screen from which the lot was opened.
void IsVarietyLocked(DMA variety) { lend_from_screens<Variety, &PWS::Varietybook>(variety); }

// Writes what is on hand less what is committed, as a number in text. Quantities are whole numbers
// with four implied decimals, so 150000 on hand and 25000 committed come out as 12.5. A number
// that isn't found gives -9999999999 rather than zero, so that a caller can tell it from a variety
// that is sold out.
void GetVarietyAvailable(ctext number, uchar* out, int size)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    constexpr double not_on_file = -9999999999;
    const DMA variety = find_text(dbcur, gbl->invix1[dbcur], number);
    const SeedCount count = variety ? count_seed(dbcur, {variety}, {}) : SeedCount{};
    // One less than the size of the buffer is passed on as the limit.
    sftob(variety ? double(count.on_hand - count.committed) / 10000 : not_on_file, out, size - 1);
}

// Works for a variety and for a lot alike; the file of the record decides which fields are read.
// Either result may be left out by passing null. Without a record, both buffers stay untouched.
void GetPrimaryUoM(DMA address, MMD* given, uchar* unit, uchar* package)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    // A record that is given wins over the address. Only one read here belongs to own and is
    // released at the end.
    const Record own(given || !address ? nullptr : rcred(dbcur, address));
    MMD* const record = given ? given : own.get();
    if (!record) return;
    const bool is_lot = record->MMD_RCD->RCD_fl == gbl->lotfile[dbcur];
    const uchar* text = fdget(record, is_lot ? int(rec::lot::package) : int(rv::package), 1);
    // Only a variety has a second package to fall back on when the first is blank.
    if (!is_lot && is_blank(text)) text = fdget(record, rv::package2, 1);
    if (package) cpn(text, package, 3);
    if (!unit) return;
    cvtuom(fixget<u16>(record, is_lot ? int(rec::lot::unit) : int(rv::unit)), unit);
    // Cut to its first letter, whatever cvtuom wrote behind it.
    unit[1] = 0;
}

// Price and unit both come from here, so that seed_price and seed_price_unit speak of the same
// listed price for one piece.
static seed::SeedPrice listed_price(DMA variety, ctext level)
{
    return seed::price_of(krt_pws()->G_dbapl, {variety}, level, one_piece, {});
}

i64 seed_price(DMA variety, ctext level) { return listed_price(variety, level).price; }

const char* seed_price_unit(DMA variety, ctext level)
{
    // Unit and package fall back separately on the measure in which the variety is stocked, when
    // the price names none of its own.
    const Measure in = listed_price(variety, level).in, stock = measure_of({variety});
    const uchar unit = in.unit ? in.unit : stock.unit;
    const std::string package = in.package.empty() ? stock.package : in.package;
    // For the unit U the package says more than the letter: U with package BAG gives BAG, U
    // without a package gives U, and any other unit gives its own letter.
    std::string text = unit == 'U' && !package.empty() ? package : std::string{char(unit)};
    // The text lies in the buffer of krt_result_text, not in the local string, which ends with
    // this call.
    return reinterpret_cast<const char*>(cpn(text.c_str(), krt_result_text(), 40));
}

// Adds the worth of the variety's own record to that of each lot linked to it. A link whose lot
// can't be read adds nothing.
i64 seed_cents(DMA variety)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    const Record record(rcredf(dbcur, variety, rv::file));
    if (!record) return 0;
    i64 all = seed::sum(worth_of(dbcur, record));  // bags and chemicals have no lots
    for (const DMA address : seed::links_in(record, rv::lots))
        if (const Record lot(rcredf(dbcur, address, rec::lot::file)); lot) all += seed::sum(worth_of(dbcur, lot));
    return all;
}

const char* seed_unit(DMA variety)
{
    const char unit[] = {char(measure_of({variety}).unit), 0};
    return reinterpret_cast<const char*>(cpn(unit, krt_result_text(), 1));
}

// Takes the quantity on an invoice line in the line's own unit and package, and converts it to the
// unit in which the variety is stocked.
i64 seed_gone(DMA invoice, u16 line)
{
    namespace si = rec::seed_si;
    const Record record(rcredf(krt_pws()->G_dbapl, invoice, si::file));
    // An invoice that can't be read leaves the variety at zero, so the next line covers both that
    // case and a line without a variety.
    const Seed seed{record ? rlget(record, si::variety, line) : 0, record ? rlget(record, si::lot, line) : 0};
    if (!seed.variety) return 0;
    const i64 quantity = trade::quantity_in(fdget(record, si::quantity, line));
    return counted_in(seed, quantity, seed::measure_in(record, si::unit, si::package, line),
                      {measure_of({seed.variety}).unit});
}

// Prints the photo that is enlarged on the variety's screen, and leaves an empty text if no such
// screen is open above this one.
uchar* print_invpix(uchar* out, uchar* size, uchar* work)
{
    const PWS* pws = krt_pws();  // the form's own, opened from that of the variety
    while (pws && !(pws->Varietybook && pws->Varietybook->screen == pws)) pws = pws->parentPWS;
    out[0] = 0;
    if (!pws) return out;
    // Enlarged is zero while no photo has been chosen; the first one is taken then.
    const u16 line = std::max<u16>(pws->Varietybook->photos.enlarged, 1);
    return print_photo(std::string(ctext(fdget(pws->screenRCD, at_photos, line)).line()), out, size, work);
}

}  // namespace varietybook
