// The same conversions in place, for scripts and programs that work with texts and buffers.
#include <cmath>
#include "units.h"
#include "rec/lot.h"
#include "rec/variety.h"

static thread_local bool tells_errors = true;

void ConvertErrorOff() { tells_errors = false; }
void ConvertErrorOn() { tells_errors = true; }

static void tell_impossible(uchar from, uchar to, bool lacks_count)
{
    if (!tells_errors) return;
    std::string text = "Unit " + std::string{char(from)} + " can't be converted to " + std::string{char(to)} + ".";
    text += lacks_count ? "\rThe lot and its variety have no seed count." : "\rThe quantity stays as it is.";
    message(MSGF_TIMED, text.c_str());  // a filing may be on its way: nobody is waited for
}

static uchar letter_in(ctext unit)
{
    const uchar letter = ctext(unit).line().empty() ? uchar(0) : *static_cast<const uchar*>(unit);
    return letter >= 'a' && letter <= 'z' ? uchar(letter - 32) : letter;
}

static InStock asked(DMA address, MMD* record)
{
    const u16 dbcur = get_thread_dbcur();
    if (record) return in_stock(dbcur, record);
    const Record read(address ? rcred(dbcur, address) : nullptr);
    return read ? in_stock(dbcur, read) : InStock{dbcur};
}

static Ratio told_pieces(const InStock& stock, const Measure& from, const Measure& to)
{
    const Ratio ratio = pieces(stock, from, to);
    if (!ratio) tell_impossible(from.unit, to.unit, !stock.seed_count && from.unit != 'A' && to.unit != 'A');
    return ratio;
}

static void multiply(i64* value, Ratio ratio)
{
    if (value) *value = times(*value, ratio).value_or(*value);
}
static void multiply(double* value, Ratio ratio)
{
    if (value)
        *value = double(static_cast<long double>(*value) * static_cast<long double>(ratio.over) /
                        static_cast<long double>(ratio.under));
}

template <class Number>
static void convert(const InStock& stock, Number* quantity, Number* price, ctext from, ctext to, ctext from_package,
                    ctext to_package, Ratio live = {1})
{
    const Measure a{letter_in(from), std::string(from_package.line())},
        b{letter_in(to), std::string(to_package.line())};
    if (!a.unit || !b.unit) return;  // a line without a unit is in the wanted one
    const Ratio ratio = told_pieces(stock, a, b);
    if (!ratio) return;
    multiply(quantity, ratio / live);
    multiply(price, live / ratio);
}

void to_uom(doubleint* quantity, ctext from, ctext to, doubleint* price, DMA lot, DMA, MMD* record,
            doubleint* seed_count, ctext from_package, ctext to_package, doubleint factor)
{
    InStock stock = asked(lot, record);
    if (seed_count && *seed_count > 0) stock.seed_count = *seed_count;
    convert(stock, quantity, price, from, to, from_package, to_package, factor > 0 ? Ratio{factor, 10000} : Ratio{1});
}

static Ratio live_part(double factor) { return factor > 0 ? Ratio{std::llround(factor * 1e8), 100000000} : Ratio{1}; }

void to_uomf(double* quantity, ctext from, ctext to, double* price, DMA lot, DMA, MMD* record, double* seed_count,
             ctext from_package, ctext to_package, double factor)
{
    InStock stock = asked(lot, record);
    if (seed_count && *seed_count >= 1) stock.seed_count = std::llround(*seed_count);
    convert(stock, quantity, price, from, to, from_package, to_package, live_part(factor));
}

static const uchar* own_unit(const InStock& stock)
{
    uchar* text = krt_result_text();
    text[0] = stock.unit;
    text[1] = 0;
    return text;
}

void ToLotUOMf(double* quantity, ctext unit, MMD* record, DMA lot, DMA, ctext package)
{
    const InStock stock = asked(lot, record);
    convert<double>(stock, quantity, nullptr, unit, own_unit(stock), package, stock.package.c_str());
}

void FromLotUOMf(double* quantity, ctext unit, MMD* record, DMA lot, DMA, ctext package)
{
    const InStock stock = asked(lot, record);
    convert<double>(stock, quantity, nullptr, own_unit(stock), unit, stock.package.c_str(), package);
}

void FromLotCostf(double* cost, double* price, ctext unit, ctext package, DMA lot, ctext price_package)
{
    const InStock stock = asked(lot, nullptr);
    convert<double>(stock, nullptr, cost, own_unit(stock), unit, stock.package.c_str(), package);
    convert<double>(stock, nullptr, price, own_unit(stock), unit, stock.package.c_str(), price_package);
}

doubleint to_lot_uom(doubleint quantity, ctext unit, doubleint* cost, DMA lot, MMD* record, ctext package)
{
    const InStock stock = asked(lot, record);
    convert(stock, &quantity, cost, unit, own_unit(stock), package, stock.package.c_str());
    return quantity;
}

doubleint from_lot_uom(doubleint quantity, ctext unit, doubleint* cost, DMA lot, MMD* record, ctext package)
{
    const InStock stock = asked(lot, record);
    convert(stock, &quantity, cost, own_unit(stock), unit, stock.package.c_str(), package);
    return quantity;
}

// ---- Pure live seed: the part of the bulk that is pure and germinates

// A sub-lot has tests of its own, or those of its master.
static i64 live_share_of(MMD* sub_lot, MMD* master)
{
    using namespace rec::lot;
    constexpr i64 all = 10000;
    const auto has_own = [sub_lot](int field) { return *fdget(sub_lot, field, 0) != 0; };
    if (!has_own(germination) && !has_own(hard_seed) && !has_own(germ_24) && !has_own(purity))
        return s8btd(fdget(master, pls, 1));
    const auto newest = [&](int field) { return s8btd(fdget(has_own(field) ? sub_lot : master, field, 1)); };
    i64 live = newest(germination) + newest(hard_seed);
    if (!live) live = newest(germ_24);
    const i64 pure = newest(purity);
    return times(live ? live : all, {pure ? pure : all, all}).value_or(0);
}

i64 live_share(DMA lot, MMD* record)
{
    const u16 dbcur = get_thread_dbcur();
    const Record read(record || !lot ? nullptr : rcredf(dbcur, lot, gbl->lotfile[dbcur]));
    MMD* const found = record ? record : read.get();
    if (!found || !is_lot(found)) return 0;
    if (const i64 own = s8btd(fdget(found, rec::lot::pls, 1))) return own;
    const Record master(rcredf(dbcur, rlget(found, rec::lot::master, 1), gbl->lotfile[dbcur]));
    return master ? live_share_of(found, master) : 0;
}

double GetLotPLS(DMA lot) { return double(live_share(lot, nullptr)) / 10000; }

template <class Number>
static void to_bulk(DMA lot, MMD* record, Number* quantity, Number* price, Ratio live, bool back)
{
    if (live.over <= 0) live = {live_share(lot, record), 10000};
    if (live.over <= 0) return;
    multiply(quantity, back ? live : Ratio{1} / live);
    multiply(price, back ? Ratio{1} / live : live);
}

void PureliveToBulk(DMA lot, MMD* record, doubleint* quantity, doubleint* price, doubleint factor)
{
    to_bulk(lot, record, quantity, price, {factor, 10000}, false);
}
void BulkToPurelive(DMA lot, MMD* record, doubleint* quantity, doubleint* price, doubleint factor)
{
    to_bulk(lot, record, quantity, price, {factor, 10000}, true);
}
void PureliveToBulkf(DMA lot, MMD* record, double* quantity, double* price, double factor)
{
    to_bulk(lot, record, quantity, price, {std::llround(factor * 1e8), 100000000}, false);
}
void BulkToPurelivef(DMA lot, MMD* record, double* quantity, double* price, double factor)
{
    to_bulk(lot, record, quantity, price, {std::llround(factor * 1e8), 100000000}, true);
}
