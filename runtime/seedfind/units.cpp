// Units: pounds, seeds and acres, and what turns one into another.
#include <numeric>
#include "units.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/variety.h"

// Converts between units with fractions of whole numbers, and finds the unit, package and seed
// count that a stock record goes by. in_stock gathers these from a lot, its master and its
// variety, unit_of turns a measure into a size in pounds, seeds or land, and pieces divides two
// such sizes. An empty Ratio means that there is no answer. common gives at least 1, so dividing
// by it works even when both numbers are 0.
static i128 common(i128 a, i128 b)
{
    if (a < 0) a = -a;
    if (b < 0) b = -b;
    while (b) a = std::exchange(b, a % b);
    return a ? a : 1;
}

Ratio operator*(Ratio a, Ratio b)
{
    // Factors are cancelled crosswise before multiplying, which keeps the products small: 1/16
    // times 32 becomes 1/1 times 2/1. What still overflows gives an empty Ratio instead of a wrong
    // one.
    const i128 left = common(a.over, b.under), right = common(b.over, a.under);
    Ratio result;
    if (__builtin_mul_overflow(a.over / left, b.over / right, &result.over) ||
        __builtin_mul_overflow(a.under / right, b.under / left, &result.under))
        return {};
    return result;
}

Ratio decimal_number(std::string_view text)
{
    Ratio number;
    bool behind_point = false;
    // Commas and other signs are passed over, and "2.5" becomes 25/10. Once the number has reached
    // 1000000000000, further figures are dropped together with their decimal places.
    for (const char c : text) {
        if (c == '.') {
            behind_point = true;
        } else if (c >= '0' && c <= '9' && number.over < 1000000000000) {
            number.over = number.over * 10 + (c - '0');
            if (behind_point) number.under *= 10;
        }
    }
    return number;
}

std::optional<i64> times(i64 value, Ratio factor)
{
    if (factor.under < 0) factor = {-factor.over, -factor.under};  // what leaves costs as much as what comes
    i128 product;
    if (__builtin_mul_overflow(i128(value), factor.over, &product)) return {};
    const i128 half = factor.under / 2;
    // Halves go away from zero on both sides: 5 times 1/2 gives (5 + 1) / 2 = 3, and -5 gives (-5
    // - 1) / 2 = -3. This needs under above 0, hence the change of signs at the top.
    const i128 result = (product < 0 ? product - half : product + half) / factor.under;
    if (result > std::numeric_limits<i64>::max() || result < std::numeric_limits<i64>::min()) return {};
    return i64(result);
}

std::string company_setting(u16 dbcur, ctext key)
{
    const Record company(rcone(dbcur, rec::one::company));
    uchar value[100] = {};
    if (company) get_pref(company, -1, key, value);
    return reinterpret_cast<char*>(value);
}

// ---- As it stands in stock

bool is_lot(MMD* record)
{
    const u16 file = gbl->lotfile[record->MMD_dbID];
    return file && record->MMD_RCD->RCD_fl == file;
}

static std::string text_of(MMD* record, int field) { return std::string(ctext(fdget(record, field, 1)).line()); }

static void add_variety(InStock& stock, MMD* variety)
{
    // package2 is asked before package, and neither replaces what a lot has already told.
    for (const int package : {rec::variety::package2, rec::variety::package})
        if (stock.package.empty()) stock.package = text_of(variety, package);
    if (!stock.seed_count) stock.seed_count = s8btd(fdget(variety, rec::variety::seed_count, 1));
}

static void add_lot(InStock& stock, MMD* lot)
{
    if (stock.package.empty()) stock.package = text_of(lot, rec::lot::package);
    if (!stock.seed_count) stock.seed_count = fixget<u32>(lot, rec::lot::seed_count);
}

InStock in_stock(u16 dbcur, MMD* record, const Beside& beside)
{
    InStock stock{dbcur};
    if (!is_lot(record)) {  // another name of a variety counts as that one does
        const Record master(rcredf(dbcur, rlget(record, rec::variety::master, 1), gbl->invfile[dbcur]));
        MMD* const variety = master ? master.get() : record;
        cvtuom(fixget<u16>(variety, rec::variety::unit), &stock.unit);
        add_variety(stock, variety);
        return stock;
    }
    cvtuom(fixget<u16>(record, rec::lot::unit), &stock.unit);
    add_lot(stock, record);
    // Reads a record only if it was not handed in and something is still missing. stock is seen by
    // reference, so what the master lot adds can spare the read of the variety. The order of the
    // calls makes the lot's own entries win over its master's, and those over the variety's.
    const auto read = [&](MMD* given, u16 relation, u16 file) {
        return Record(given || (!stock.package.empty() && stock.seed_count)
                          ? nullptr
                          : rcredf(dbcur, rlget(record, relation, 1), file));
    };
    const Record master = read(beside.master, rec::lot::master, gbl->lotfile[dbcur]);
    if (MMD* const lot = beside.master ? beside.master : master.get()) add_lot(stock, lot);
    const Record variety = read(beside.variety, rec::lot::variety, gbl->invfile[dbcur]);
    if (MMD* const of = beside.variety ? beside.variety : variety.get()) add_variety(stock, of);
    return stock;
}

Record stocked_record(u16 dbcur, const Seed& seed)
{
    Record record(seed.lot ? rcredf(dbcur, seed.lot, gbl->lotfile[dbcur]) : nullptr);
    // A lot that cannot be read falls back to the variety.
    if (!record && seed.variety) record.reset(rcredf(dbcur, seed.variety, gbl->invfile[dbcur]));
    return record;
}

InStock in_stock(u16 dbcur, const Seed& seed)
{
    const Record record = stocked_record(dbcur, seed);
    return record ? in_stock(dbcur, record) : InStock{dbcur};
}

// ---- Units

struct UnitBit {
    uchar letter;
    u16 bit;
};
static constexpr UnitBit unit_bits[] = {{'K', 0x1},   {'G', 0x2},   {'O', 0x4},   {'S', 0x8},
                                        {'M', 0x10},  {'X', 0x20},  {'C', 0x40},  {'E', 0x80},
                                        {'U', 0x100}, {'B', 0x200}, {'A', 0x400}, {'Z', 0x800}};

void cvtuom(u16 word, uchar* letter)
{
    *letter = 'L';
    // There is no break: with several bits set the last in the table wins, so 0x3 gives 'G'.
    for (const UnitBit& unit : unit_bits)
        if (word & unit.bit) *letter = unit.letter;
}

u16 unit_word(uchar letter)
{
    for (const UnitBit& unit : unit_bits)
        if (letter == unit.letter) return unit.bit;
    return 0;
}

// The order matters: pieces takes what stands behind seeds as land, which no seed count can
// convert.
enum class Counts : u8 { pounds, seeds, acres, hectares };
struct Unit {
    Ratio size;
    Counts counts = Counts::pounds;
};

static Unit plain_unit(u16 dbcur, uchar letter)
{
    switch (letter) {
        case 'K':
            return {{10000000, 4535924}};
        case 'G':
            return {{10000, 4535924}};
        case 'O':
            return {{1, 16}};
        case 'B': {
            const Ratio weight = decimal_number(company_setting(dbcur, "BUSHEL WEIGHT"));
            // 60 pounds stand in when the company has no bushel weight or one without a value.
            return {weight ? weight : Ratio{60}};
        }
        case 'S':
            return {{1}, Counts::seeds};
        case 'M':
            return {{1000}, Counts::seeds};
        case 'X':
            return {{10000}, Counts::seeds};
        case 'C':
            return {{100000}, Counts::seeds};
        case 'Z':
            return {{1000000}, Counts::seeds};
        case 'A':
            return {{1}, Counts::acres};
        case 'H':
            return {{1}, Counts::hectares};
        default:
            return {{1}};
    }
}

// An each is what its package says, a unit a case of them.
static Unit unit_of(const InStock& stock, const Measure& measure)
{
    const uchar letter = measure.unit ? measure.unit : stock.unit;
    if (letter != 'E' && letter != 'U') return plain_unit(stock.dbcur, letter);
    Package package = package_in(measure.package);
    // The stock's package steps in only when the measure's tells neither number nor unit. With
    // "10/50LB" an 'E' is 50 pounds and a 'U' 500.
    if (!package.number && !package.unit) package = package_in(stock.package);
    Unit unit = plain_unit(stock.dbcur, package.unit);
    if (package.number) unit.size = unit.size * package.number;
    if (letter == 'U') unit.size = unit.size * package.pieces;
    return unit;
}

Ratio pieces(const InStock& stock, const Measure& one, const Measure& of)
{
    const Unit a = unit_of(stock, one), b = unit_of(stock, of);
    const Ratio ratio = a.size / b.size;
    if (a.counts == b.counts) return ratio;
    // Pounds and seeds meet only through a known seed count. At 1600 seeds to the pound, 50 pounds
    // in 'M' are 50 / 1000 * 1600 = 80, and 80 'M' in pounds are 80000 / 1600 = 50.
    if (a.counts > Counts::seeds || b.counts > Counts::seeds || stock.seed_count <= 0) return {};
    const Ratio in_a_pound{stock.seed_count};
    return a.counts == Counts::seeds ? ratio / in_a_pound : ratio * in_a_pound;
}
