// The same quantities for scripts and other programs, some with 4 implied decimals, some as they are.
#include <map>
#include "seedfind.h"
#include "units.h"
#include "rec/lot.h"
#include "rec/variety.h"

// Adds up committed, expected, rejected and consigned seed and hands it out through pointers,
// where null means that a figure is not wanted. Integer results keep four implied decimals and
// double results are divided by 10000, so a stored 12500 comes out as 1.25; the put overloads make
// that choice, and one template serves both kinds. Lots are tallied by package, moves by lot and
// place. cutoff_date keeps a mark between calls, so the order of its calls matters.
static DMA address_of(DMA address, MMD* record) { return record ? record->MMD_RCD->RCD_mlDMA : address; }

static void put(i64* place, i64 value)
{
    if (place) *place = value;
}
static void put(double* place, i64 value)
{
    if (place) *place = double(value) / 10000;
}

static uchar unit_in(ctext unit)
{
    const std::string_view text = unit.line();
    return text.empty() ? uchar(0) : uchar(text[0]);
}

template <class Number>
static void count_variety(DMA address, MMD* record, bool all_kinds, Number* consigned, Number* by_us, Number* rejected,
                          Number* not_for_sale, Number* committed, Number* expected, Number* committed_without_lot,
                          Number* expected_without_lot, ctext unit)
{
    const u16 dbcur = get_thread_dbcur();
    const DMA variety = address_of(address, record);
    // A variety that cannot be read leaves the results as they were, so a caller that needs zeros
    // must set them first, as VarOhNsRjExCm does.
    if (!Record(variety ? rcredf(dbcur, variety, gbl->invfile[dbcur]) : nullptr)) return;
    const SeedCount count = count_seed(dbcur, {variety}, {.in = {unit_in(unit)}, .all_kinds = all_kinds});
    put(consigned, count.consigned);
    put(by_us, count.consigned);
    put(rejected, count.rejected);
    put(not_for_sale, count.not_for_sale);
    put(committed, count.committed);
    put(expected, count.expected);
    put(committed_without_lot, count.committed_without_lot);
    put(expected_without_lot, count.expected_without_lot);
}

void get_inv_consigned(DMA address, MMD* record, doubleint* consigned, doubleint* by_us, doubleint* rejected,
                       doubleint* not_for_sale, doubleint* committed, doubleint* expected,
                       doubleint* committed_without_lot, doubleint* expected_without_lot, ctext unit)
{
    count_variety(address, record, false, consigned, by_us, rejected, not_for_sale, committed, expected,
                  committed_without_lot, expected_without_lot, unit);
}

void get_inv_consignedf(DMA address, MMD* record, double* consigned, double* by_us, double* rejected,
                        double* not_for_sale, double* committed, double* expected, double* committed_without_lot,
                        double* expected_without_lot, ctext unit)
{
    // The double call sets all_kinds and the integer call does not, so the two may differ by more
    // than their decimals.
    count_variety(address, record, true, consigned, by_us, rejected, not_for_sale, committed, expected,
                  committed_without_lot, expected_without_lot, unit);
}

// ---- Lots, and their packages in 50 places

constexpr size_t tally_places = 50, tally_width = 100;

template <class Number>
static void tally(uchar* names, Number* quantities, const std::string& package, i64 quantity)
{
    if (!names || !quantities) return;
    Number value{};
    put(&value, quantity);
    for (size_t n = 0; n < tally_places; ++n) {
        uchar* const name = names + n * tally_width;
        // A slot is free only when name and quantity are both empty, because seed without a
        // package is tallied under an empty name. When all fifty slots hold other names, the
        // quantity is left out here, though count_lot still has it in its total.
        const bool is_free = !name[0] && quantities[n] == Number{};
        if (!is_free && cmpbn(name, package.c_str()) != 0) continue;
        if (is_free) cpn(package.c_str(), name, int(tally_width) - 1);
        quantities[n] += value;
        return;
    }
}

template <class Number>
static void clear_tally(uchar* names, Number* quantities)
{
    if (!names || !quantities) return;
    std::memset(names, 0, tally_places * tally_width);
    std::fill(quantities, quantities + tally_places, Number{});
}

static i64 on_hand_as(MMD* lot, const char* codes)
{
    // The codes decide over the whole lot: all it has on hand counts, or nothing.
    return CheckFlagString(fdget(lot, rec::lot::codes, 1), codes) ? fixget<i64>(lot, rec::lot::on_hand) : 0;
}

template <class Number>
static void count_lot(DMA address, MMD* record, Number* committed, Number* expected, ctext unit, uchar* package,
                      uchar* names, Number* quantities, uchar* expected_names, Number* expected_quantities,
                      Number* rejected, Number* not_for_sale)
{
    const u16 dbcur = get_thread_dbcur();
    // These two are set before the lot is read, so they are 0 even if it cannot be; rejected and
    // not_for_sale are then left as they were.
    put(committed, 0);
    put(expected, 0);
    const DMA own = address_of(address, record);
    const Record lot(own ? rcredf(dbcur, own, gbl->lotfile[dbcur]) : nullptr);
    if (!lot) return;
    const bool only_package = package && package[0];
    if (only_package) {
        // The package is rewritten in the caller's own buffer, in the form normal_package gives.
        // In this case the tables are not cleared, and tally adds to what they hold.
        NormalizeHowpak(package, lot);
    } else {
        clear_tally(names, quantities);
        clear_tally(expected_names, expected_quantities);
    }
    put(rejected, on_hand_as(lot, "RJT,RTN"));
    put(not_for_sale, on_hand_as(lot, "STP,STK,PRD"));
    if (!committed && !expected) return;
    // only_free hangs on the pointer for expected, so passing null there can change what is walked
    // and not just what is handed out.
    const Counting how{.in = {unit_in(unit), only_package ? reinterpret_cast<char*>(package) : ""},
                       .only_package = only_package,
                       .only_free = !expected};
    const std::string own_package = normal_package(ctext(fdget(lot, rec::lot::package, 1)).line());
    i64 out = 0, in = 0;
    each_use(dbcur, {rlget(lot, rec::lot::variety, 1), own}, how, [&](const SeedUse& use) {
        if (use.expected) {
            in += use.quantity;
            tally(expected_names, expected_quantities, use.package, use.quantity);
        } else {
            out += use.quantity;
            // A use in the very unit asked for is tallied under the lot's own package, others
            // under the package they name. Asked for 'M', a use in 'M' from a "50LB" lot goes
            // under "50LB".
            const bool counts_so = how.in.unit && use.unit == how.in.unit;
            tally(names, quantities, counts_so ? own_package : use.package, use.quantity);
        }
        return true;
    });
    put(committed, out);
    put(expected, in);
}

void get_lot_committed(DMA address, MMD* record, doubleint* committed, doubleint* expected, ctext unit, uchar* package,
                       uchar* names, doubleint* quantities, uchar* expected_names, doubleint* expected_quantities,
                       doubleint* rejected, doubleint* not_for_sale)
{
    count_lot(address, record, committed, expected, unit, package, names, quantities, expected_names,
              expected_quantities, rejected, not_for_sale);
}

void get_lot_committedf(DMA address, MMD* record, double* committed, double* expected, ctext unit, uchar* package,
                        uchar* names, double* quantities, uchar* expected_names, double* expected_quantities,
                        double* rejected, double* not_for_sale)
{
    count_lot(address, record, committed, expected, unit, package, names, quantities, expected_names,
              expected_quantities, rejected, not_for_sale);
}

void LotNsRjCn(DMA variety, DMA address, double* not_for_sale, double* rejected, double* consigned)
{
    const u16 dbcur = get_thread_dbcur();
    const Record lot(address ? rcredf(dbcur, address, gbl->lotfile[dbcur]) : nullptr);
    if (!lot) {
        get_inv_consignedf(variety, nullptr, consigned, nullptr, rejected, not_for_sale, nullptr, nullptr, nullptr,
                           nullptr, nullptr);
        return;
    }
    const bool is_dormant = CheckFlagString(fdget(lot, rec::lot::codes, 1), "DRM");
    put(rejected, is_dormant ? 0 : on_hand_as(lot, "RJT,RTN"));
    // BRE and FOU count as not for sale here but not in count_lot, so the two can differ for the
    // same lot.
    put(not_for_sale, is_dormant ? 0 : on_hand_as(lot, "STK,STP,PRD,BRE,FOU"));
    put(consigned, is_dormant ? 0 : on_hand_as(lot, "CNS,CTU"));
}

void VarOhNsRjExCm(DMA variety, double* on_hand, double* not_for_sale, double* rejected, double* expected,
                   double* committed)
{
    // Zeros go in first, so a variety that cannot be read gives 0 everywhere.
    for (double* const place : {on_hand, not_for_sale, rejected, expected, committed}) put(place, 0);
    const u16 dbcur = get_thread_dbcur();
    const Record record(variety ? rcredf(dbcur, variety, gbl->invfile[dbcur]) : nullptr);
    if (!record) return;
    get_inv_consignedf(variety, nullptr, nullptr, nullptr, rejected, not_for_sale, committed, expected, nullptr,
                       nullptr, nullptr);
    put(on_hand, count_seed(dbcur, {variety}, {.only_free = true}).on_hand);
}

void LotOhExCm(DMA address, double* on_hand, double* expected, double* committed)
{
    put(on_hand, 0);
    get_lot_committedf(address, nullptr, committed, expected, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                       nullptr, nullptr);
    const u16 dbcur = get_thread_dbcur();
    if (const Record lot(address ? rcredf(dbcur, address, gbl->lotfile[dbcur]) : nullptr); lot)
        put(on_hand, fixget<i64>(lot, rec::lot::on_hand));
}

// ---- What has moved since a day, place by place

namespace
{

using Places = std::map<std::pair<DMA, std::string>, i64>;  // by lot and place

// Moves of one lot and place are added up under one key, so a place whose moves cancel out stays
// in the map with 0. Keys are sorted by lot and then place, which cutoff_date needs to go on from
// its mark. A move with neither place nor lot is put under its package: "50 lbs" becomes
// "50LB:HERE".
Places moved_since(u16 dbcur, const Seed& seed, u16 day)
{
    Places places;
    each_move_since(dbcur, seed, day, [&](const SeedMove& move) {
        std::string place = move.done.place;
        if (place.empty()) {
            const Record lot(move.seed.lot ? rcredf(dbcur, move.seed.lot, gbl->lotfile[dbcur]) : nullptr);
            place = lot ? place_in(dbcur, lot, move.measure.package) : normal_package(move.measure.package);
            if (place.find(':') == place.npos) place = normal_package(place + ":HERE");
        }
        places[{move.seed.lot, place}] += move.done.quantity;
    });
    return places;
}

bool is_wanted(const std::string& place, const std::string& wanted)
{
    const size_t sign = place.find(':');
    if (wanted.empty() || wanted == place) return true;
    // ":A1" asks for that place with whatever package, "50LB" for that package in whatever place.
    // "50LB:A1" can match only as a whole, in the test above.
    return wanted[0] == ':' ? place.substr(sign) == wanted
                            : wanted.find(':') == wanted.npos && place.substr(0, sign) == wanted;
}

i64 counted_in(const Seed& seed, i64 quantity, ctext unit) { return ::counted_in(seed, quantity, {}, {unit_in(unit)}); }

}  // namespace

int cutoff_date(int one_by_one, u16 day, DMA lot, doubleint* moved, ctext unit, DMA variety, uchar* package)
{
    PWS* const pws = krt_pws();
    if (!pws->Seedfind) ini_seedfind();
    SeedfindStatic& block = *pws->Seedfind;
    // A call with neither day nor lot only clears the mark. It is needed before a new walk if the
    // last one was left before its end, or the new one would start in the middle.
    if (!day && !lot) {
        block.cutoff_lot = 0;
        block.cutoff_place[0] = 0;
        return 0;
    }
    put(moved, 0);
    const u16 dbcur = get_thread_dbcur();
    if (const Record record(lot && !variety ? rcredf(dbcur, lot, gbl->lotfile[dbcur]) : nullptr); record)
        variety = rlget(record, rec::lot::variety, 1);
    if (!variety) return 0;
    const Places places = moved_since(dbcur, {variety, lot}, day);
    if (one_by_one) {  // each call tells the next place, the one behind the last the end
        const bool goes_on = block.cutoff_place[0];
        // The map is built anew in each call, so the mark is a key and not an iterator.
        // upper_bound finds the next place even if the marked one is gone: behind "50LB:A" of a
        // lot comes its "50LB:B", or else the next lot.
        const auto next = goes_on ? places.upper_bound({block.cutoff_lot, block.cutoff_place}) : places.begin();
        // Cleared before the test, so that the call behind the last place returns 0 and the one
        // after it begins anew.
        block.cutoff_place[0] = 0;
        if (next == places.end()) return 0;
        block.cutoff_lot = next->first.first;
        cpn(next->first.second.c_str(), reinterpret_cast<uchar*>(block.cutoff_place), 39);
        put(moved, counted_in({variety, next->first.first}, next->second, unit));
        if (package) cpn(next->first.second.c_str(), package, 40);
        return 1;
    }
    const std::string wanted = package ? normal_package(ctext(package).line()) : "";
    i64 all = 0;
    // Each place is converted with its own lot before the sum, as seeds to the pound can differ
    // from lot to lot.
    for (const auto& [place, quantity] : places)
        if (is_wanted(place.second, wanted)) all += counted_in({variety, place.first}, quantity, unit);
    put(moved, all);
    // If all moves fall in a single place and the caller's buffer is empty, the buffer tells which
    // one.
    if (package && !package[0] && places.size() == 1) cpn(places.begin()->first.second.c_str(), package, 40);
    return 1;
}
