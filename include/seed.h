// Seed in stock: how it counts, what moves it, how much there is. Quantities and unit costs have 4 decimals, money is
// in cents. Nobody is asked here. The functions of seedfind in accounting.h are the same for scripts and other libraries.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>
#include "accounting.h"
#include "figures.h"

#pragma GCC visibility push(default)
struct Seed {
    DMA variety = 0, lot = 0;
};
struct Measure {
    uchar unit = 0;            // letter; 0 = as it is in stock
    std::string package = {};  // with ":" and its place; empty: the lot's, its master's, the variety's
    bool counts_live = false;  // only what of it is pure and germinates
    i64 live = 0;              // how much that is, where a document has said it; 0: as its lot was tested
};
inline bool is_in_bags(uchar unit) { return unit == 'U' || unit == 'E'; }  // so that the package says how much it is
DMA master_of(u16 dbcur, DMA variety);              // which has the lots and costs of its substitutes; else itself
std::vector<DMA> names_of(u16 dbcur, DMA variety);  // that, then all its substitutes
Measure measure_of(const Seed& seed);               // in which it is in stock
// What people type for that of which something is the price or the cost: "L", "U" for a bag as it is kept there, "50LB" for
// one of fifty pounds. Nothing: a word of which nobody can say how much it is.
std::optional<Measure> measure_typed(const Measure& own, std::string_view text);
bool is_package(
    std::string_view text);  // the same for bags and cases: "50LB", "10/50LB", with or without a place; or none
// Rounded once. Nothing: there is no seed count, or one doesn't turn acres into pounds.
std::optional<i64> converted(const Seed& seed, i64 quantity, const Measure& from, const Measure& to);
std::optional<i64> converted(const Seed&, UnitPrice, const Measure&, const Measure&) = delete;  // costs go inversely
// The same for whoever adds up bags and pounds: what has no quantity there counts nothing.
i64 counted_in(const Seed& seed, i64 quantity, const Measure& from, const Measure& to);
// For whoever has to go on with some number: a bag of which nobody says how much it is counts as a pound.
i64 counted_at_least(const Seed& seed, i64 quantity, const Measure& from, const Measure& to);
std::optional<UnitPrice> cost_in(const Seed& seed, UnitPrice cost, const Measure& from, const Measure& to);
// The same for a lot as it is being typed, or as it was.
Measure measure_of(u16 dbcur, MMD* lot);
std::optional<i64> converted(u16 dbcur, MMD* lot, i64 quantity, const Measure& from, const Measure& to);
std::optional<UnitPrice> cost_in(u16 dbcur, MMD* lot, UnitPrice cost, const Measure& from, const Measure& to);
// What a cost of the other lot is in this one, by the units in which both are kept and priced.
UnitPrice cost_as_in(u16 dbcur, MMD* lot, MMD* other, UnitPrice cost);
bool says_cost_basis(u16 dbcur, MMD* lot);                    // so that one can count by it
u16 unit_word(uchar letter);                                  // as lots and varieties keep it; cvtuom reads it
UnitPrice unit_cost_of(const Seed& seed, const Measure& in);  // a substitute costs what its master does
// The lot's or its master's, else the variety's, else the company's. Sales stand where the variety says.
enum class SeedAccount : u16 { stock = 1, cost, sale };
// Cost and stock of what is sold stand in the profit centre of its sale, unless they have one of their own.
GL account_of(u16 dbcur, const Seed& seed, SeedAccount which, const GL& sale = {});
// What is corrected, or comes back. before: stood on that line until another lot was meant.
GL account_as_sold(u16 dbcur, MMD* invoice, u16 line, SeedAccount which, const Seed& before = {});
GL own_account_of(u16 dbcur, const Seed& seed,
                  SeedAccount which);  // without the company's: empty, none of them says one

using Worth = std::array<i64, 13>;  // cents, by the elements of a lot's cost

// One line of a document. What it did is kept there, so that it is taken back to the last cent, whatever the lot
// costs or is packed in by then.
struct SeedMove {
    Seed seed;
    i64 quantity = 0;  // as the line says, negative when it leaves
    Measure measure;
    std::optional<i64> posted;        // cents, signed as the quantity; none: its share of what the lot is worth
    seedcost shares{};                // how they spread over the elements; all 0: as the lot's, else the first one
    bool stays = false;               // in stock already, or not yet: only the worth changes
    std::optional<i64> counted = {};  // in stock, where that is known
    std::string place = {};           // to or from which it went before it was corrected
    std::string left = {};            // the place that it has just left: an empty lot can't tell
    bool is_back = false;             // in the lot that it has left: it lies there still, whatever that lot says
    struct Done {
        i64 quantity = 0;  // in stock
        Worth worth{};
        std::string place = {};                     // package and place of the lot from or to which it went
        std::map<std::string, i64> elsewhere = {};  // of that quantity, what other places had to give
    } done;
    struct {
        const struct SeedSlots* slots = nullptr;
        DMA document = 0;
        u16 line = 0;
    } of = {};            // where it stands on file
    UnitPrice price = 0;  // for which it is sold, and as what
    std::string words = {}, taxable = {};
};
// How much of it that is in stock; 0: nobody can say.
inline i64 stocked(const SeedMove& line) { return counted_in(line.seed, line.quantity, line.measure, {}); }
// False: another user holds the lot or its variety, or the quantity can't be converted. The user was told, and nothing may
// be filed.
bool move_seed(u16 dbcur, SeedMove& move);
bool take_back_seed(u16 dbcur, const SeedMove& move);
// The moves of all lines of a document at once: each lot and variety is read and written once, when all have moved.
class SeedStep
{
public:
    explicit SeedStep(u16 dbcur);
    ~SeedStep();
    SeedStep(const SeedStep&) = delete;
    SeedStep& operator=(const SeedStep&) = delete;

    bool move(SeedMove& line);
    bool take_back(const SeedMove& line) { return move_as_done(line, -1); }
    bool repeat(const SeedMove& line) { return move_as_done(line, 1); }
    // No place lacks what others have: seed may lie elsewhere since it came, or was sold before its bill said where. What
    // is only taken back leaves that open: it may come back, and then all lies where it did.
    bool write(bool fills_places = false);

private:
    struct Lot;
    template <class What>
    bool change(const Seed& seed, What what);
    bool move_as_done(const SeedMove& line, int sign);

    const u16 dbcur_;
    std::map<DMA, std::unique_ptr<Lot>> lots_;
};
// A line on file turns out to be worth so much more: what it posted, and its lot. A void one only remembers it, for
// when it comes back. False: as above.
bool add_worth(u16 dbcur, const SeedMove& line, const Worth& more);
Worth spread_over(i64 cents, const seedcost& shares);  // to the last cent; without any share all is what was paid
// Whoever writes a lot's quantity, unit, package, seed count or variety calls it with the lot as it was: a variety has
// on hand what its lots have.
bool follow_lot(u16 dbcur, MMD* before, MMD* now);  // null: there was none, or there is none any more
// The same for who changes a variety's unit, package or seed count: what is on hand counts anew in the one that is about
// to be written.
void recount_variety(u16 dbcur, MMD* before, MMD* now);
bool can_recount_variety(u16 dbcur, MMD* before, MMD* now);  // false: some of its seed has no quantity there
// Files the company's settings. Where a bushel weighs otherwise from now on, varieties have on hand what their lots have by
// that. False: another user holds one, and was named.
bool write_settings(u16 dbcur, MMD* company);
// And of a lot: what it is worth stays, to the last cent.
void recount_lot(u16 dbcur, MMD* before, MMD* now);
// A place of a lot ("50LB:NORTH"), when the lot's own bags are others from now on. Another size stays what it is.
std::string packed_anew(const std::string& place, const std::string& was, const std::string& now);
// What was typed on a lot that is about to be written: its quantity, at the cost it has, or one element of the cost.
void put_on_hand(u16 dbcur, MMD* lot, i64 quantity);
void put_cost(u16 dbcur, MMD* lot_or_variety, int element, UnitPrice cost);  // a variety has only one
struct SeedPlace {
    std::string package;  // with ":" and the place
    i64 quantity;
};
void put_places(u16 dbcur, MMD* lot, std::span<const SeedPlace> places);  // what they lack lies where the lot does
// A warehouse is a name, and places are known by what it is called: its full name, or its ID. What lies there goes along
// when that changes. False: another user holds a lot, and was named.
struct PlaceNames {
    std::string full_name, id;
};
PlaceNames place_names(MMD* name);
bool places_follow(u16 dbcur, MMD* name, const PlaceNames& before);
Worth worth_of(u16 dbcur, MMD* lot_or_variety);
i64 in_no_lot(u16 dbcur, MMD* variety);      // of what it has on hand
bool is_never_stocked(MMD* lot_or_variety);  // documents move nothing of it: work

// Where a document keeps its seed, line by line.
struct SeedSlots {
    u16 variety, lot;
    int quantity, unit, package, cost, moved;  // moved: what each line did
    int sign;                                  // 1 where lines bring seed, -1 where they take it
    bool typed;                                // quantities with their point; else 4 implied decimals
    int live_mark = 0, live_factor = 0;        // where a line may count pure live seed
    int price = 0, words = 0, taxable = 0;     // of what is sold
};
extern const SeedSlots seed_sold, seed_bought, seed_used, seed_made;  // on SI and PI; in and out on PROCESS
extern const SeedSlots seed_booked;                                   // in the journal alone
// Line by line, with what it did. Lines that were imported did what they say, at the cost they say.
std::vector<SeedMove> seed_on(MMD* document, const SeedSlots& slots);
std::vector<SeedMove> seed_typed(MMD* document, const SeedSlots& slots);  // the same before it has moved anything
// Writes what each line did; its columns are the program's rows. One that moves nothing stands there without a quantity.
void store_seed(MMD* document, const SeedSlots& slots, std::span<const SeedMove> lines);
u16 day_of_load(MMD* process, u16 line);  // loads come on days of their own
// What documents have done since the end of a day: to a variety, with all its lots and under its other names, or to a lot.
void each_move_since(u16 dbcur, const Seed& seed, u16 day, const std::function<void(const SeedMove&)>& move);
// All that they ever did, also where only money came.
using OnMove = std::function<void(const SeedMove&, MMD* document)>;
void each_move(u16 dbcur, const Seed& seed, const OnMove& use);

struct Counting {
    Measure in;
    u16 day = 0;                // on hand at its end; 0 = now
    bool all_years = false;     // INCLUDEALLCOMMITTED, INCLUDEALLEXPECTED; else up to this crop year
    bool only_package = false;  // of "in"
    bool all_kinds = true;      // false: as the fixed-point calls of scripts count, which know less
    bool only_free = false;     // without what is expected, for lists that show no more
};
struct SeedCount {
    i64 on_hand, committed, committed_without_lot, expected, expected_without_lot, consigned, rejected, not_for_sale;
    // What can be promised: a variety, a lot and each list say it alike.
    i64 available() const { return on_hand - committed - consigned - rejected - not_for_sale; }
};
SeedCount count_seed(u16 dbcur, const Seed& seed, const Counting& how);
// The lines behind these figures, for lists and boxes: the same rules, so that they add up.
struct SeedUse {
    DMA document;
    u16 line;
    bool expected;
    i64 quantity;  // in the wanted measure, in bulk
    DMA lot;
    std::string package;  // of the line, with its place
    uchar unit;           // of the line; 0: it says none
};
// As long as it answers true.
void each_use(u16 dbcur, const Seed& seed, const Counting& how, const std::function<bool(const SeedUse&)>& use);

// ---- The same for scripts: varietybook, lotbook and cropbills show them under these names
extern "C" {
void get_inv_consigned(DMA variety, MMD* record, doubleint* consigned, doubleint* by_us, doubleint* rejected,
                       doubleint* not_for_sale, doubleint* committed, doubleint* expected,
                       doubleint* committed_without_lot, doubleint* expected_without_lot, ctext unit);
void get_inv_consignedf(DMA variety, MMD* record, double* consigned, double* by_us, double* rejected,
                        double* not_for_sale, double* committed, double* expected, double* committed_without_lot,
                        double* expected_without_lot, ctext unit);
// names: 50 places of 100 characters for packages, beside each its quantity
void get_lot_committed(DMA lot, MMD* record, doubleint* committed, doubleint* expected, ctext unit, uchar* package,
                       uchar* names, doubleint* quantities, uchar* expected_names, doubleint* expected_quantities,
                       doubleint* rejected, doubleint* not_for_sale);
void get_lot_committedf(DMA lot, MMD* record, double* committed, double* expected, ctext unit, uchar* package,
                        uchar* names, double* quantities, uchar* expected_names, double* expected_quantities,
                        double* rejected, double* not_for_sale);
void LotNsRjCn(DMA variety, DMA lot, double* not_for_sale, double* rejected, double* consigned);
void VarOhNsRjExCm(DMA variety, double* on_hand, double* not_for_sale, double* rejected, double* expected,
                   double* committed);
void LotOhExCm(DMA lot, double* on_hand, double* expected, double* committed);
int cutoff_date(int one_by_one, u16 day, DMA lot, doubleint* moved, ctext unit, DMA variety, uchar* package);
void GetLotCost(u16 dbcur, MMD* record, DMA address, double* cost, ctext unit, ctext package);  // x 10,000
void CorrectLot(DMA lot_or_variety, double cost);                                               // asks the user
void VendAllocation(DMA variety, double* quantity, MMD* invoice, DMA invoice_address, ctext unit);
}
#pragma GCC visibility pop
