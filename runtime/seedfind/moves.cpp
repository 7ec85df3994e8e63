// What moves seed, and with it what lots and varieties are worth. Their worth is kept in cents, by the elements of its
// cost, and unit costs follow from it: averages that are averaged again would lose money.
#include <cmath>
#include <numeric>
#include <set>
#include "locked.h"
#include "units.h"
#include "walk.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/places.h"
#include "rec/variety.h"

// Books what comes and goes on lots and varieties: quantity, worth by cost element, unit costs and
// the places where a lot lies. SeedStep keeps the lots it changes in memory as Moving objects;
// write then files them and adds their differences to the varieties. A variety's on hand counts
// its lots and what stands in none, and that loose part is found by subtraction. Corrections,
// screens and renamed warehouses use the same helpers, so the sums over elements, places and lots
// have to agree after each of them.
bool is_never_stocked(MMD* record)
{
    return !is_lot(record) && CheckFlagString(fdget(record, rec::variety::codes, 1), "NDP");
}

Held hold_seed(u16 dbcur, DMA address, Record& record)
{
    // An address of 0, or a record that is missing without anybody holding it, is gone, and the
    // callers below pass over that as done. If somebody else holds it, the user is told and the
    // callers fail.
    record.reset(address ? rcredl(dbcur, address) : nullptr);
    if (record) return Held::yes;
    if (!address || !krt_locked_by()[0]) return Held::gone;
    message(MSGF_TIMED | MSGF_ATTENTION, locked_by(krt_locked_by(), "Nothing was filed.").c_str());
    return Held::by_another;
}

namespace
{

// The last element stands for the lines of other_costs. Those before it have one field each in
// cost_fields, in the same order, so the two must change together.
constexpr size_t elements = std::tuple_size_v<Worth>, others = elements - 1;
constexpr int cost_fields[] = {rec::lot::cost_0, rec::lot::cost_1, rec::lot::cost_2,  rec::lot::cost_3,
                               rec::lot::cost_4, rec::lot::cost_5, rec::lot::cost_6,  rec::lot::cost_7,
                               rec::lot::cost_8, rec::lot::cost_9, rec::lot::cost_10, rec::lot::cost_11};
// A quantity times a cost has eight decimals, and dividing by this leaves two: 2.0000 x 1.5000 is
// 20000 x 15000 / 1000000 = 300 cents.
constexpr i64 cents = 1000000;  // quantities and costs have 4 decimals each

i64 number(MMD* record, int field, u16 line = 1) { return s8btd(fdget(record, field, line)); }
void put_number(MMD* record, int field, u16 line, i64 value)
{
    // A zero is filed as an empty field.
    fdputf(record, field, line, value ? std::to_string(value).c_str() : "");
}
i64 sum(const Worth& worth) { return std::accumulate(worth.begin(), worth.end(), i64(0)); }

i64 other_costs(MMD* lot)
{
    i64 all = 0;
    for (u16 line = 1; line <= fdlin(lot, rec::lot::other_costs); ++line)
        all += number(lot, rec::lot::other_costs, line);
    return all;
}

void put_other_costs(MMD* lot, i64 cost)
{
    const i64 before = other_costs(lot);
    // Without this an unchanged sum would still be shared out anew, and rounding could shift the
    // lines.
    if (cost == before) return;
    i64 rest = cost;
    for (u16 line = fdlin(lot, rec::lot::other_costs); line > 1; --line) {
        const i64 own = before ? times(number(lot, rec::lot::other_costs, line), {cost, before}).value_or(0) : 0;
        put_number(lot, rec::lot::other_costs, line, own);
        rest -= own;
    }
    put_number(lot, rec::lot::other_costs, 1, rest);
}

// ---- Lots, and varieties of which seed stands in no lot (bags, chemicals)

struct Stock {
    // A view of a record that somebody else owns and must keep alive. The unit and package in
    // counted are taken when the view is made, so a later change to those fields needs a new one.
    u16 dbcur;
    MMD* record;
    bool has_lot = is_lot(record);
    InStock counted = in_stock(dbcur, record);

    i64 on_hand() const { return fixget<i64>(record, has_lot ? rec::lot::on_hand : rec::variety::on_hand); }
    void put_quantity(i64 quantity) const
    {
        fixput<i64>(record, has_lot ? rec::lot::on_hand : rec::variety::on_hand, quantity);
    }
    int worth_field() const { return has_lot ? rec::lot::worth : rec::variety::worth; }
    Ratio basis() const  // its costs are those of so many
    {
        // Others divide by this ratio, so a basis that can't be counted falls back to one stock
        // unit instead of leaving an empty ratio.
        const Ratio ratio = has_lot ? costs_in_basis(counted, record, {}) : Ratio{1};
        return ratio ? ratio : Ratio{1};
    }
};

// What one costs by its elements, as the record says it.
Worth costs_of(const Stock& stock)
{
    Worth costs{};
    if (!stock.has_lot) {
        costs[0] = number(stock.record, rec::variety::unit_cost);
        return costs;
    }
    for (size_t i = 0; i < others; ++i) costs[i] = number(stock.record, cost_fields[i]);
    costs[others] = other_costs(stock.record);
    // Makes the elements add up to the unit cost: with 500 on the lot, 300 in the first field and
    // 100 in the second, the first becomes 400.
    costs[0] += number(stock.record, rec::lot::unit_cost) - sum(costs);  // what no element explains was paid for it
    return costs;
}

Worth at_cost(const Stock& stock, i64 quantity)
{
    Worth worth = costs_of(stock);
    // The basis turns stock units into those that the costs are for. 3.0000 pounds at 45.0000 a
    // hundred are 30000 x 450000 / 100 / 1000000 = 135 cents.
    const Ratio each = stock.basis() * Ratio{quantity, cents};
    for (i64& element : worth) element = times(element, each).value_or(0);
    return worth;
}

Worth worth_kept(const Stock& stock, i64 quantity)
{
    const uchar* kept = fdget(stock.record, stock.worth_field(), 1);
    // A record on which no worth was filed yet is valued by its unit costs. Once a worth is there,
    // it goes before them.
    if (ctext(kept).line().empty()) return at_cost(stock, quantity);
    Worth worth{};
    for (i64& element : worth) {
        element = s8btd(kept);
        kept = fdsub(kept, 0, 1);
    }
    return worth;
}

void put_worth(const Stock& stock, const Worth& worth)
{
    std::string text;
    // Zeros are written too. An empty field would read as no worth kept, and worth_kept would
    // value the seed by its unit costs instead.
    for (const i64 element : worth) text += (text.empty() ? "" : "\xFF") + std::to_string(element);
    fdput(stock.record, stock.worth_field(), 0, text.c_str());
}

// While nothing is there, they stay as they last were.
void put_unit_costs(const Stock& stock, const Worth& worth, i64 quantity)
{
    if (quantity <= 0) return;
    // The reverse of at_cost: 300 cents for 2.0000 pieces give 300 x 1000000 / 20000 = 15000, or
    // 1.5000 for one, and dividing by the basis makes it the cost of one basis unit.
    const Ratio each = Ratio{cents, quantity} / stock.basis();
    // A discount makes a lot cheaper for good. What was sold for more than came in leaves no cost below zero.
    const bool costs_something = sum(worth) > 0;
    // A negative element passes while the whole is worth something, and becomes 0 otherwise.
    const auto cost = [&](i64 value) { return value > 0 || costs_something ? times(value, each).value_or(0) : 0; };
    if (!stock.has_lot) {
        // A variety that lists lots keeps the unit cost it has, because the worth here covers just
        // the part in no lot.
        if (!rllin(stock.record, rec::variety::lots))
            put_number(stock.record, rec::variety::unit_cost, 1, cost(sum(worth)));
        return;
    }
    i64 all = 0;
    for (size_t i = 0; i < elements; ++i) {
        const i64 own = worth[i] ? cost(worth[i]) : 0;
        if (i == others)
            put_other_costs(stock.record, own);
        else
            put_number(stock.record, cost_fields[i], 1, own);
        all += own;
    }
    // The unit cost is the sum of the elements after rounding, not the whole worth rounded once,
    // so that costs_of finds nothing unexplained when it reads them back.
    put_number(stock.record, rec::lot::unit_cost, 1, all);
}

Worth worth_moved(const Stock& stock, const SeedMove& move, i64 quantity, i64 on_hand, const Worth& worth)
{
    const bool stands_there = on_hand > 0;
    // Without a posted amount the seed takes its part of the worth along. If 25 of 100 leave and
    // 1000 cents are there, 250 go with them, and when the last leaves, each element goes down to
    // 0. If nothing is there to share, the unit costs decide.
    if (!move.posted) {
        if (move.stays) return {};
        if (!stands_there) return at_cost(stock, quantity);
        Worth share = worth;
        for (i64& element : share) element = times(element, {quantity, on_hand}).value_or(0);
        return share;
    }
    seedcost shares;
    std::copy(std::begin(move.shares), std::end(move.shares), shares);
    // An amount that comes without shares is split like the worth that is there, or like the unit
    // costs if that is nothing.
    if (std::all_of(std::begin(shares), std::end(shares), [](double share) { return share == 0; })) {
        const Worth like = stands_there && sum(worth) ? worth : costs_of(stock);
        std::copy(like.begin(), like.end(), shares);
    }
    return spread_over(*move.posted, shares);
}

// ---- Places

std::string place_on(MMD* lot, u16 line)
{
    return normal_package(ctext(fdget(lot, rec::lot::sub_package, line)).line());
}

u16 line_of_place(MMD* lot, const std::string& place)  // behind the last one: nothing lies there
{
    u16 line = 1;
    const u16 lines = fdlin(lot, rec::lot::sub_package);
    while (line <= lines && place_on(lot, line) != place) ++line;
    return line;
}

i64 on_hand_at(MMD* lot, const std::string& place)
{
    const u16 line = line_of_place(lot, place);
    return line <= fdlin(lot, rec::lot::sub_package) ? number(lot, rec::lot::sub_quantity, line) : 0;
}

bool lies_at(MMD* lot, const std::string& place)
{
    return line_of_place(lot, place) <= fdlin(lot, rec::lot::sub_package);
}

// Orders and open screens may name a warehouse as it was called before, or a new one that is called so by now.
std::string place_today(u16 dbcur, MMD* lot, const std::string& place)
{
    const size_t sign = place.find(':');
    // A place where the lot has a line is known by that name, whatever the list of renamed ones
    // says.
    if (sign == place.npos || lies_at(lot, place)) return place;
    const std::string name = place.substr(sign + 1);
    std::string now = name;
    const Record renamed(rcone(dbcur, rec::one::places));
    // The list is read once from top to bottom, and new entries are added at its end, so a
    // warehouse that went from A to B and later to C is followed to C.
    for (u16 line = 1; line <= fdlin(renamed, rec::places::before); ++line)
        if (ctext(fdget(renamed, rec::places::before, line)).line() == now)
            now = ctext(fdget(renamed, rec::places::now, line)).line();
    if (now == name) return place;
    // A name that somebody bears today is taken as that one, even if a warehouse was called so
    // before.
    for (Walk names(dbcur, gbl->nameix1[dbcur]); const DMA address : names)
        if (const Record one(rcredf(dbcur, address, rec::name::file)); one)
            if (const PlaceNames its = place_names(one); its.full_name == name || its.id == name) return place;
    return place.substr(0, sign + 1) + now;
}

// Documents name a place as it was called when they were filed. Another one may be called so by now, which only lots
// know that were there before.
std::string place_now(u16 dbcur, MMD* lot, const std::string& filed)
{
    std::string place = filed;
    const size_t sign = place.find(':');
    for (u16 line = 1; sign != place.npos && line <= fdlin(lot, rec::lot::place_before); ++line) {
        // Asked before each step, because the lot may lie under a name in the middle of the chain,
        // and going on from there would lead to another warehouse.
        if (lies_at(lot, place)) break;
        if (ctext(fdget(lot, rec::lot::place_before, line)).line() == place.substr(sign + 1))
            place = place.substr(0, sign + 1) + std::string(ctext(fdget(lot, rec::lot::place_now, line)).line());
    }
    // The general list is asked only if the lot's own list changed nothing.
    return place == filed ? place_today(dbcur, lot, place) : place;
}

void move_place(MMD* lot, const std::string& place, i64 quantity)
{
    // Callers may pass a zero or an empty place, and no line is made for either.
    if (!quantity || place.empty()) return;
    const u16 line = line_of_place(lot, place);
    const i64 there = on_hand_at(lot, place) + quantity;
    // The two fields belong together line by line, so a place that comes to 0 must lose its line
    // in both. A quantity below zero keeps its line, and fill_places can even it out later.
    if (!there && line <= fdlin(lot, rec::lot::sub_package)) {
        fddel(lot, rec::lot::sub_package, line);
        fddel(lot, rec::lot::sub_quantity, line);
        return;
    }
    // For a new place this is the line behind the last one, which adds it.
    fdputf(lot, rec::lot::sub_package, line, place.c_str());
    fdputf(lot, rec::lot::sub_quantity, line, std::to_string(there).c_str());
}

// Less is there than one place had: the others have had the rest, those with the same bags first.
void take_from_others(MMD* lot, const std::string& place)
{
    i64 lacks = -on_hand_at(lot, place);
    // The empty text fits any bags, so the second round takes from everybody. If 50LB:NORTH is at
    // -30 with 20 in 50LB:SOUTH and 50 in 25LB:HERE, it gets 20 from the first and 10 from the
    // second.
    for (const std::string& bags : {place.substr(0, place.find(':') + 1), std::string()})
        for (u16 line = fdlin(lot, rec::lot::sub_package); lacks > 0 && line > 0; --line) {
            const std::string other = place_on(lot, line);
            const i64 taken = std::min(lacks, number(lot, rec::lot::sub_quantity, line));
            if (taken <= 0 || other.empty() || !other.starts_with(bags)) continue;
            move_place(lot, other, -taken);
            move_place(lot, place, taken);
            lacks -= taken;
        }
}

void fill_places(MMD* lot)
{
    std::vector<std::string> lacking;
    // The names are gathered first, since the line numbers shift while places are filled. If the
    // lot as a whole is below zero, some place stays so.
    for (u16 line = 1; line <= fdlin(lot, rec::lot::sub_package); ++line)
        if (number(lot, rec::lot::sub_quantity, line) < 0) lacking.push_back(place_on(lot, line));
    for (const std::string& place : lacking) take_from_others(lot, place);
}

// ---- Records that change along

Held hold(u16 dbcur, DMA address, u16 file, Record& record)
{
    const Held held = hold_seed(dbcur, address, record);
    // The address may lead to a record of another file. That one is let go and counts as gone.
    if (held != Held::yes || record->MMD_RCD->RCD_fl == file) return held;
    record.reset();
    return Held::gone;
}

// What can't be counted there doesn't count.
i64 counted_as(Ratio ratio, i64 quantity) { return ratio ? times(quantity, ratio).value_or(0) : 0; }
Ratio ratio_in(const InStock& lot, const InStock& variety) { return pieces(lot, {}, {variety.unit, variety.package}); }
i64 counted_in(const InStock& lot, i64 quantity, MMD* variety)
{
    return quantity ? counted_as(ratio_in(lot, in_stock(lot.dbcur, variety)), quantity) : 0;
}

i64 on_hand_of(MMD* lot) { return fixget<i64>(lot, rec::lot::on_hand); }

template <class Visit>
void each_lot(u16 dbcur, DMA variety, Visit visit)
{
    for (Walk lots(dbcur, gbl->lotix2[dbcur], variety); const DMA lot : lots)
        if (const Record record(rcredf(dbcur, lot, gbl->lotfile[dbcur])); record) visit(record.get());
}

i64 in_lots(u16 dbcur, DMA address, MMD* variety)
{
    i64 all = 0;
    each_lot(dbcur, address, [&](MMD* lot) {
        // Lots are counted beside the variety handed in, which may differ from the one on file:
        // recount_variety asks with a record that it has just changed.
        if (const i64 quantity = on_hand_of(lot))
            all += counted_in(in_stock(dbcur, lot, {nullptr, variety}), quantity, variety);
    });
    return all;
}

bool add_to_variety(u16 dbcur, DMA variety, const std::function<i64(MMD*)>& quantity, bool lists_more = false)
{
    Record record;
    const Held held = hold(dbcur, variety, gbl->invfile[dbcur], record);
    // A variety that is gone has no sum to keep right, so this succeeds. If somebody else holds
    // it, the caller must stop.
    if (held != Held::yes) return held == Held::gone;
    // The quantity is asked for with the record in hand, so it can be counted in the variety's
    // present unit. The callback may change the record too, and lists_more sees that it is written
    // even if the quantity comes to 0.
    const i64 more = quantity(record);
    if (!more && !lists_more) return true;
    fixput<i64>(record, rec::variety::on_hand, fixget<i64>(record, rec::variety::on_hand) + more);
    return rcwrt(dbcur, record);
}

// ---- Moves

// Ten of them are ten, and nobody can say how many pounds.
bool is_bag_of_no_size(const InStock& stock, const Measure& measure)
{
    const uchar unit = measure.unit ? measure.unit : stock.unit;
    // It is enough that one of the two packages says a number or a unit.
    return is_in_bags(unit) && std::ranges::all_of(std::array{measure.package, stock.package}, [](auto& of) {
               const Package package = package_in(of);
               return !package.number && !package.unit;
           });
}

bool tell_unconverted(u16 dbcur, const SeedMove& move)
{
    const Record record = stocked_record(dbcur, move.seed);
    const std::string number(ctext(fdget(record, 1, 1)).line());
    const InStock stock = in_stock(dbcur, record);
    // A seed count doesn't help to convert an area, so no hint is given for one.
    const auto is_area = [](uchar unit) { return unit == 'A' || unit == 'H'; };
    const char* const why = is_bag_of_no_size(stock, move.measure) || is_bag_of_no_size(stock, {})
                                ? ": type on its variety how much is in a bag (Package 50LB, say)"
                            : !stock.seed_count && !is_area(stock.unit) && !is_area(move.measure.unit)
                                ? ": type \"Seeds a lb\" on its variety first"
                                : "";
    message(MSGF_TIMED | MSGF_ATTENTION,
            (number + " can't be counted in " + std::string{char(move.measure.unit ? move.measure.unit : 'L')} +
             (move.measure.package.empty() ? "" : " " + move.measure.package) + why + ". Nothing was filed.")
                .c_str());
    // False in any case, so that a caller can return it as its own result.
    return false;
}

// Of a variety that has lots, the part that stands in none.
i64 loose(u16 dbcur, DMA address, MMD* variety)
{
    // Correct only while the variety and its lots on file agree, so it has to be asked before or
    // after a change to both, not in between.
    return fixget<i64>(variety, rec::variety::on_hand) - in_lots(dbcur, address, variety);
}
i64 loose(u16 dbcur, MMD* variety) { return loose(dbcur, variety->MMD_RCD->RCD_mlDMA, variety); }

// Seed as one line after the other moves it. What it is worth is written when all have.
class Moving
{
public:
    Moving(u16 dbcur, MMD* record)
        : stock{dbcur, record},
          before(stock.on_hand()),
          there_(stock.has_lot ? before : loose(dbcur, record)),
          worth_(worth_kept(stock, there_))
    {
    }

    void change(const SeedMove::Done& done)
    {
        // Nothing can be divided by a quantity of 0, so put_unit_costs would leave out what
        // earlier moves in this step did to the costs.
        if (there_ + done.quantity <= 0) put_costs();  // as they were while something was there
        for (size_t i = 0; i < elements; ++i) worth_[i] += done.worth[i];
        there_ += done.quantity;
        has_new_costs_ = true;
        // For a variety this is its whole quantity, lots included, while there_ follows the part
        // in no lot, which is what its worth belongs to.
        stock.put_quantity(stock.on_hand() + done.quantity);
        if (!stock.has_lot) return;
        places_[done.place] += done.quantity;
        // The quantities taken elsewhere are below zero, and home gets the same back. If 100 leave
        // a home that has 70, the other place changes by -30 and home by -100 + 30 = -70.
        for (const auto& [place, quantity] : done.elsewhere) {
            places_[place] += quantity;
            places_[done.place] -= quantity;
        }
    }
    Worth worth_of(const SeedMove& move, i64 quantity)
    {
        // Without any worth, worth_moved goes by the unit costs on the record, so those still
        // waiting must be written there first.
        if (!sum(worth_)) put_costs();
        return worth_moved(stock, move, quantity, there_, worth_);
    }
    const std::string& place_of(const std::string& package, const std::string& left = {})
    {
        // The first answer for a package holds until the lot is written, even if left is another
        // one the next time.
        const auto [known, is_new] = places_named_.try_emplace(package);
        if (is_new)
            known->second = place_today(stock.dbcur, stock.record, place_in(stock.dbcur, stock.record, package, left));
        return known->second;
    }
    // What leaves comes from where there is enough, when nobody has said from where.
    std::string place_of(const std::string& package, i64 quantity, const std::string& left)
    {
        const std::string& home = place_of(package, left);
        // What comes in goes home, and so does what leaves when home has enough.
        if (quantity >= 0 || has_there(home, -quantity)) return home;
        std::vector<std::string> places;
        for (const auto& [place, moved] : places_)  // what a corrected document gives back may have been the last there
            places.push_back(place);
        for (u16 line = 1; line <= fdlin(stock.record, rec::lot::sub_package); ++line)
            places.push_back(place_on(stock.record, line));
        // Relies on the sign that place_in sets between the bags and the warehouse.
        const size_t sign = home.find(':');
        const std::string bags = home.substr(0, sign + 1), where = home.substr(sign);
        // A warehouse that was named is kept to, and only the bags may be others.
        if (package.find(':') != package.npos)
            std::erase_if(places, [&](const std::string& place) { return !place.ends_with(where); });
        // Bags of a size that the lot has not are filled from those that it has.
        const bool has_such = std::ranges::any_of(
            places, [&](const std::string& place) { return place.starts_with(bags) && has_there(place, 1); });
        // One place must have the whole quantity. If 60 leave, with 20 in 50LB:NORTH as home, 100
        // in 50LB:SOUTH and 100 in 25LB:NORTH, it is 50LB:SOUTH, since bags of that size exist.
        std::erase_if(places, [&](const std::string& place) {
            return !has_there(place, -quantity) || (has_such && !place.starts_with(bags));
        });
        // False sorts before true, so a place in the same warehouse wins, and else the first one
        // found.
        const auto nearest = std::ranges::min_element(
            places, {}, [&where](const std::string& place) { return !place.ends_with(where); });
        // With no place that has enough, the seed leaves home all the same, and taken_elsewhere
        // finds who gives the rest.
        return nearest == places.end() ? home : *nearest;
    }
    // Less is there than leaves: the others give the rest, those with the same bags first.
    std::map<std::string, i64> taken_elsewhere(const std::string& home, i64 quantity) const
    {
        std::map<std::string, i64> taken;
        // A home that is below zero already counts as empty: it gives nothing, but its debt is not
        // added to this move.
        i64 lacks = -quantity - std::max<i64>(there_at(home), 0);
        for (const std::string& bags : {home.substr(0, home.find(':') + 1), std::string()})
            for (u16 line = fdlin(stock.record, rec::lot::sub_package); lacks > 0 && line > 0; --line) {
                const std::string other = place_on(stock.record, line);
                const i64 gives = std::min(lacks, there_at(other));
                // The second round meets the places of the first again and must not take from them
                // twice.
                if (gives <= 0 || other.empty() || other == home || !other.starts_with(bags) || taken.contains(other))
                    continue;
                taken[other] = -gives;
                lacks -= gives;
            }
        return taken;
    }
    void put()
    {
        // To be called once for each object. The places are added to what the record has, so a
        // second call would move them again.
        put_worth(stock, worth_);
        put_costs();
        for (const auto& [place, quantity] : places_) move_place(stock.record, place, quantity);
    }

    // The order of these members matters: before is read from the stock, there_ needs before, and
    // worth_ needs there_.
    const Stock stock;
    const i64 before;

private:
    i64 there_at(const std::string& place) const
    {
        const auto moved = places_.find(place);
        // What the record has and what this step has moved but not yet written there.
        return on_hand_at(stock.record, place) + (moved == places_.end() ? 0 : moved->second);
    }
    bool has_there(const std::string& place, i64 quantity) const { return there_at(place) >= quantity; }
    void put_costs()
    {
        // Unit costs are rounded from the worth only if a move came since the last time. Otherwise
        // those on the record stay to the last digit.
        if (std::exchange(has_new_costs_, false)) put_unit_costs(stock, worth_, there_);
    }
    // The whole quantity of a lot, but of a variety just what stands in no lot.
    i64 there_;
    Worth worth_;
    std::map<std::string, i64> places_;
    std::map<std::string, std::string> places_named_;
    bool has_new_costs_ = false;
};

// Lots sleep while nothing is there; lists and sums leave them out.
bool wake(const Stock& stock)
{
    uchar codes[1000];
    // A quantity below zero wakes a lot as well, since something about it needs to be seen.
    if (!stock.has_lot || !stock.on_hand()) return false;
    if (!ClearFlagString(cpn(fdget(stock.record, rec::lot::codes, 1), codes, 999), "DRM")) return false;
    fdput(stock.record, rec::lot::codes, 1, codes);
    return true;
}

}  // namespace

// The moving part points into the record, so both live and go together.
struct SeedStep::Lot {
    Record record;
    Moving moving;
    bool wakes = false;
};

SeedStep::SeedStep(u16 dbcur) : dbcur_(dbcur) {}
// Defined down here because the lots are held by unique pointers, which need the whole type to
// delete them. What write has not filed by then is dropped.
SeedStep::~SeedStep() = default;

// Runs what on the seed's Moving. A lot is kept for the next lines and waits for write, but a
// variety without a lot is filed at once. Seed that is gone or not stocked returns true without
// what being run, so a caller that needs a result must set it beforehand.
template <class What>
bool SeedStep::change(const Seed& seed, What what)
{
    if (const auto known = lots_.find(seed.lot); known != lots_.end()) return what(known->second->moving);
    const DMA variety = seed.lot ? 0 : master_of(dbcur_, seed.variety);
    const bool is_rest =
        variety && std::ranges::any_of(lots_, [variety](const auto& lot) {  // of what its lots have by now
            return rlget(lot.second->record, rec::lot::variety, 1) == variety;
        });
    // The loose part is the variety's quantity less that of its lots, so lots of it that still
    // wait are filed first, together with their sums.
    if (is_rest && !write()) return false;
    Record record;
    const Held held = variety ? hold(dbcur_, variety, gbl->invfile[dbcur_], record)
                              : hold(dbcur_, seed.lot, gbl->lotfile[dbcur_], record);
    if (held != Held::yes) return held == Held::gone;
    if (is_never_stocked(record)) return true;
    // Taken before the record is moved into the Lot, because the Moving beside it is built after
    // that.
    MMD* const stocked = record;
    auto lot = std::make_unique<Lot>(Lot{std::move(record), Moving(dbcur_, stocked)});
    // On failure the lot is not kept, so the step holds nothing half done of it.
    if (!what(lot->moving)) return false;
    if (seed.lot) return lots_.emplace(seed.lot, std::move(lot)).second;
    lot->moving.put();
    return rcwrt(dbcur_, lot->record);
}

// Files the lots first and then each variety once, however many of its lots have moved. When it
// returns false, some records may be written already; seedinvmod rolls back then.
bool SeedStep::write(bool fills_places)
{
    std::map<DMA, std::vector<Lot*>> varieties;
    for (const auto& [address, lot] : lots_) {
        lot->moving.put();
        if (fills_places) fill_places(lot->record);
        lot->wakes = wake(lot->moving.stock);
        if (!rcwrt(dbcur_, lot->record)) return false;
        // A lot whose worth or places alone have changed leaves its variety's quantity as it is.
        if (lot->moving.before != lot->moving.stock.on_hand())
            varieties[rlget(lot->record, rec::lot::variety, 1)].push_back(lot.get());
    }
    for (const auto& [address, lots] : varieties) {
        const bool wakes_any = std::ranges::any_of(lots, &Lot::wakes);
        const auto add = [&](MMD* variety) {
            const InStock in = in_stock(dbcur_, variety);
            i64 more = 0;
            for (const Lot* const lot : lots) {
                if (lot->wakes) rladdb(variety, rec::variety::lots, 1, lot->record->MMD_RCD->RCD_mlDMA);
                const Ratio ratio = ratio_in(lot->moving.stock.counted, in);
                // Both totals are converted and then subtracted, as in_lots rounds lot by lot.
                // With three to one, going from 10 to 11 is 4 - 3 = 1, while the 1 by itself would
                // round to 0 and the sums would drift apart.
                more += counted_as(ratio, lot->moving.stock.on_hand()) - counted_as(ratio, lot->moving.before);
            }
            return more;
        };
        if (!add_to_variety(dbcur_, address, add, wakes_any)) return false;
    }
    lots_.clear();
    return true;
}

static bool is_one_of(const std::set<std::string>& places, const std::string& name)
{
    // The sign makes normal_package read the text as a place, and substr takes it off again:
    // "north" becomes "NORTH".
    return places.contains(normal_package(":" + name).substr(1));
}

// Where a lot is said to lie: by the name under which some of it is there already. Empty: nobody says.
static std::string home_said(u16 dbcur, MMD* lot, const std::set<std::string>& places)
{
    std::vector<std::string> names;
    const auto add = [&names](MMD* record, int field) {
        if (const std::string text(ctext(fdget(record, field, 1)).line()); !text.empty()) names.push_back(text);
    };
    if (const Record location(rcred(dbcur, rlget(lot, rec::lot::location, 1))); location)
        for (const int field : {rec::name::full_name, rec::name::id, rec::name::city}) add(location, field);
    add(lot, rec::lot::warehouse);
    // The first name that is among the places wins, so the lot doesn't get a second line for the
    // same warehouse. If none is, the first one said holds: the location's before the lot's own.
    for (const std::string& name : names)
        if (is_one_of(places, name)) return name;
    return names.empty() ? "" : names.front();
}

// When the document doesn't say: at its location, else at the only place that it has, else at the one that it has just
// left, else where its master lies.
static std::string home_of(u16 dbcur, MMD* lot, const std::string& left)
{
    std::set<std::string> places;
    // The first round takes the places that have something, and the second, if there were none,
    // those at zero or below.
    for (const bool has_any : {true, false}) {
        if (!places.empty()) break;  // else more has left it than it had
        for (u16 line = 1; line <= fdlin(lot, rec::lot::sub_package); ++line) {
            if (has_any == (number(lot, rec::lot::sub_quantity, line) <= 0)) continue;
            const std::string there = place_on(lot, line);
            if (const size_t sign = there.find(':'); sign != there.npos) places.insert(there.substr(sign + 1));
        }
    }
    std::string home = home_said(dbcur, lot, places);
    if (!is_one_of(places, home) && places.contains(left)) home = left;  // it was moved from where it is said to lie
    if (home.empty()) home = places.size() == 1 ? *places.begin() : left;
    if (!home.empty()) return home;
    // The master is asked just for what it says of its location, not for the places where it has
    // seed.
    if (const Record master(rcredf(dbcur, rlget(lot, rec::lot::master, 1), gbl->lotfile[dbcur])); master)
        home = home_said(dbcur, master, places);
    return home.empty() ? "HERE" : home;
}

std::string place_in(u16 dbcur, MMD* lot, std::string_view package, const std::string& left)
{
    std::string bags, place;
    // Bags and warehouse are each taken from the first that says them, the package asked for and
    // then the lot's own. "25LB" on a lot with "50LB:NORTH" gives 25LB:NORTH, and ":SOUTH" gives
    // 50LB:SOUTH.
    for (const std::string& said : {normal_package(package), normal_package(in_stock(dbcur, lot).package)}) {
        const size_t sign = std::min(said.find(':'), said.size());
        if (bags.empty()) bags = said.substr(0, sign);
        if (place.empty() && sign < said.size()) place = said.substr(sign + 1);
    }
    return normal_package(bags + ":" + (place.empty() ? home_of(dbcur, lot, left) : place));
}

bool SeedStep::move(SeedMove& move)
{
    // Starts from nothing, so the same move can be made again after a correction.
    move.done = {};
    // Nobody counts what was deleted; what its document posts stays on the line all the same.
    if (move.seed.lot && move.posted) move.done.worth = spread_over(*move.posted, move.shares);
    return change(move.seed, [&](Moving& moving) {
        const InStock& counted = moving.stock.counted;
        // If one side is in bags of no known size and the other is not, no ratio between them
        // would mean anything.
        const bool is_known =
            !moving.stock.has_lot || is_bag_of_no_size(counted, move.measure) == is_bag_of_no_size(counted, {});
        const Ratio ratio = is_known ? pieces(counted, move.measure, {}) : Ratio();
        // A quantity already counted in the stock unit goes before the conversion. Otherwise
        // 2.0000 bags of 50 pounds are 100.0000 in a lot kept in pounds.
        const std::optional<i64> quantity = move.counted ? move.counted
                                            : ratio      ? times(move.quantity, ratio)
                                                         : std::nullopt;
        if (!quantity) return tell_unconverted(dbcur_, move);
        // Must come before the change, as the part of the worth is reckoned from what is there
        // now.
        move.done.worth = moving.worth_of(move, *quantity);
        // Seed that stays changes in worth and not in quantity, and needs no place either.
        if (!move.stays) move.done.quantity = *quantity;
        std::string package = move.measure.package;
        // What comes back without a named place goes to the one it had left.
        if (move.is_back && !move.left.empty() && package.find(':') == package.npos) package += ":" + move.left;
        if (moving.stock.has_lot && !move.stays)
            move.done.place = move.place.empty() ? moving.place_of(package, *quantity, move.left)
                                                 : place_now(dbcur_, moving.stock.record, move.place);
        if (moving.stock.has_lot && !move.stays && *quantity < 0)
            move.done.elsewhere = moving.taken_elsewhere(move.done.place, *quantity);
        moving.change(move.done);
        return true;
    });
}

bool SeedStep::move_as_done(const SeedMove& move, int sign)
{
    // Uses the figures noted when the move was made instead of reckoning anew. With a sign of -1
    // the same quantity and the same cents go back, whatever the costs have become since.
    SeedMove::Done done = move.done;
    done.quantity *= sign;
    for (i64& element : done.worth) element *= sign;
    done.elsewhere.clear();
    return change(move.seed, [&](Moving& moving) {
        MMD* const lot = moving.stock.has_lot ? moving.stock.record : nullptr;
        for (const auto& [place, quantity] : move.done.elsewhere)
            done.elsewhere[lot ? place_now(dbcur_, lot, place) : place] += quantity * sign;
        if (lot) done.place = place_now(dbcur_, lot, done.place);
        // If no place was noted, one is found as for a new move.
        if (moving.stock.has_lot && done.place.empty()) done.place = moving.place_of(move.measure.package);
        moving.change(done);
        return true;
    });
}

bool move_seed(u16 dbcur, SeedMove& move)
{
    SeedStep step(dbcur);
    // The caller's move keeps in done what was booked, and it needs that to take the move back
    // later.
    return step.move(move) && step.write();
}
bool take_back_seed(u16 dbcur, const SeedMove& move)
{
    SeedStep step(dbcur);
    return step.take_back(move) && step.write();
}

Worth spread_over(i64 amount, const seedcost& shares)
{
    const double all = std::accumulate(std::begin(shares), std::end(shares), 0.0);
    Worth worth{};
    // Shares that cancel out can't divide anything, so the amount goes to the first element.
    // Written with a not, this catches a sum that is no number as well.
    if (!(std::abs(all) > 1e-9)) {
        worth[0] = amount;
        return worth;
    }
    i64 given = 0;
    double counted = 0;
    for (size_t i = 0; i < elements; ++i) {
        counted += shares[i];
        // Rounds the running total and not each part, so the cents add up: 100 over three equal
        // shares goes 33, 67, 100 and gives 33, 34 and 33.
        const i64 until = std::llround(double(amount) * (counted / all));
        worth[i] = until - given;
        given = until;
    }
    // Whatever the floating point sum still leaves at the end goes to the first element, so the
    // parts come to the amount exactly.
    worth[0] += amount - given;
    return worth;
}

// ---- Lots and varieties that are filed on their own screens

Worth worth_of(u16 dbcur, MMD* record)
{
    const Stock stock{dbcur, record};
    // The same quantity that Moving starts from: all of a lot, but of a variety only what stands
    // in no lot.
    return worth_kept(stock, stock.has_lot ? stock.on_hand() : loose(dbcur, record));
}

i64 in_no_lot(u16 dbcur, MMD* variety) { return loose(dbcur, variety); }

void put_on_hand(u16 dbcur, MMD* lot, i64 quantity)
{
    // The record must still have its old quantity here, as the difference is booked like a move
    // without a posted amount. The caller files the record.
    Moving moving(dbcur, lot);
    const i64 more = quantity - moving.before;
    if (!more) return;
    SeedMove typed;
    typed.quantity = more;
    moving.change({more, moving.worth_of(typed, more), place_in(dbcur, lot, "")});
    moving.put();
    fill_places(lot);
}

Worth costs_by_element(u16 dbcur, MMD* record) { return costs_of({dbcur, record}); }

void put_cost(u16 dbcur, MMD* record, int element, UnitPrice one)
{
    i64 cost = one;
    const Stock stock{dbcur, record};
    const i64 there = stock.has_lot ? stock.on_hand() : loose(dbcur, record);
    // Read before any cost field changes, since a record without a kept worth is valued by those
    // fields.
    Worth worth = worth_kept(stock, there);
    const std::optional<i64> cents_now = times(cost, stock.basis() * Ratio{there, cents});
    if (!stock.has_lot) {
        seedcost shares;
        std::copy(worth.begin(), worth.end(), shares);
        put_number(record, rec::variety::unit_cost, 1, cost);
        // The new amount is split among the elements as the old worth was.
        if (there > 0) put_worth(stock, spread_over(cents_now.value_or(0), shares));
        return;
    }
    const i64 before = costs_of(stock)[size_t(element)];
    // Goes back from whole cents to the cost: 0.3340 for 3 pieces is 100 cents, and 100 cents make
    // 0.3333 for one, which is what gets filed.
    if (cents_now && there > 0)  // of a few pieces only so many cents can be shared out
        cost = times(*cents_now, Ratio{cents, there} / stock.basis()).value_or(cost);
    if (element == int(others))
        put_other_costs(record, cost);
    else
        put_number(record, cost_fields[element], 1, cost);
    // The unit cost moves by the difference, so it stays the sum of its elements, with what no
    // field explains still in it.
    put_number(record, rec::lot::unit_cost, 1, number(record, rec::lot::unit_cost) + cost - before);
    const bool cost_nothing = sum(worth) <= 0;
    if (there > 0) worth[size_t(element)] = cents_now.value_or(0);
    put_worth(stock, worth);
    // While the whole was worth nothing, put_unit_costs wrote a negative element as 0. Now that it
    // is worth something, the costs have to be reckoned again from the worth.
    if (cost_nothing && sum(worth) > 0) put_unit_costs(stock, worth, there);  // a discount that came first counts now
}

void put_places(u16 dbcur, MMD* lot, std::span<const SeedPlace> places)
{
    fdput(lot, rec::lot::sub_package, 0, "");
    fdput(lot, rec::lot::sub_quantity, 0, "");
    // The lot's new quantity must be on the record already. With 100 on hand, 60 at one place and
    // a second named without a quantity, the second gets 40; if none is named so, the rest goes to
    // the lot's home.
    i64 rest = fixget<i64>(lot, rec::lot::on_hand);
    std::string of_rest;  // named without a quantity
    for (const SeedPlace& place : places) {
        if (place.package.empty()) continue;
        if (!place.quantity && of_rest.empty()) of_rest = place.package;
        if (!place.quantity) continue;
        move_place(lot, place_in(dbcur, lot, place.package), place.quantity);
        rest -= place.quantity;
    }
    // The rest is below zero when the places say more than is on hand, and fill_places then takes
    // it from the others.
    move_place(lot, place_in(dbcur, lot, of_rest), rest);
    fill_places(lot);
}

static std::string as_place(const std::string& name)
{
    // Brought into the form that places on lots have, as names are compared with them letter by
    // letter.
    return name.empty() ? "" : normal_package(":" + name).substr(1);
}

PlaceNames place_names(MMD* name)
{
    const auto line = [name](int field) { return std::string(ctext(fdget(name, field, 1)).line()); };
    return {as_place(line(rec::name::full_name)), as_place(line(rec::name::id))};
}

static void list_renamed(MMD* record, int before, int now, const std::map<std::string, std::string>& renamed)
{
    for (const auto& [was, is] : renamed) {
        // Both fields grow by the same line, and later entries stand behind earlier ones, which
        // place_now and place_today need to follow a chain.
        const u16 line = u16(fdlin(record, before) + 1);
        fdputf(record, before, line, was.c_str());
        fdputf(record, now, line, is.c_str());
    }
}

static void rename_places(MMD* lot, const std::map<std::string, std::string>& renamed)
{
    // Copied first, because moving changes the lines. So two warehouses can exchange names: with
    // 10 in A and 5 in B, A ends with 5 and B with 10.
    std::map<std::string, i64> there;
    for (u16 line = 1; line <= fdlin(lot, rec::lot::sub_package); ++line)
        there[place_on(lot, line)] += number(lot, rec::lot::sub_quantity, line);
    for (const auto& [place, quantity] : there) {
        const size_t sign = place.find(':');
        const auto found = sign == place.npos ? renamed.end() : renamed.find(place.substr(sign + 1));
        if (found == renamed.end()) continue;
        move_place(lot, place, -quantity);
        move_place(lot, normal_package(place.substr(0, sign + 1) + found->second), quantity);
    }
    const auto home = renamed.find(as_place(std::string(ctext(fdget(lot, rec::lot::warehouse, 1)).line())));
    if (home != renamed.end()) fdputf(lot, rec::lot::warehouse, 1, home->second.c_str());
    // Written also when nothing lies there, so that older documents of this lot find the new name.
    list_renamed(lot, rec::lot::place_before, rec::lot::place_now, renamed);
}

bool places_follow(u16 dbcur, MMD* name, const PlaceNames& before)
{
    const PlaceNames now = place_names(name);
    std::map<std::string, std::string> renamed;
    // An old name that the record still bears in its other field is not given up and so not
    // renamed. If both old names were alike, the full name decides.
    for (const auto& [was, is] : {std::pair{before.full_name, now.full_name}, {before.id, now.id}})
        if (!was.empty() && !is.empty() && was != now.full_name && was != now.id) renamed.emplace(was, is);
    if (!gbl->lotix1[dbcur] || renamed.empty()) return true;
    const auto is_renamed = [&](const std::string& place) {
        const size_t sign = place.find(':');
        return sign != place.npos && renamed.contains(place.substr(sign + 1));
    };
    std::vector<DMA> lots;
    bool is_warehouse = false;  // others may only be called like one
    for (Walk all(dbcur, gbl->lotix1[dbcur]); const DMA address : all) {
        const Record lot(rcredf(dbcur, address, gbl->lotfile[dbcur]));
        if (!lot) continue;
        // The location is what proves that this record is a warehouse. Lots that merely have a
        // place called so are gathered, but don't prove it.
        bool lies_there = rlget(lot, rec::lot::location, 1) == name->MMD_RCD->RCD_mlDMA;
        is_warehouse |= lies_there;
        lies_there |= !CheckFlagString(fdget(lot, rec::lot::codes, 1), "DRM");  // more may come there, or come back
        for (u16 line = 1; line <= fdlin(lot, rec::lot::sub_package); ++line)
            lies_there |= is_renamed(place_on(lot, line));
        if (lies_there) lots.push_back(address);
    }
    if (!is_warehouse) return true;
    const Record known(rconel(dbcur, rec::one::places));  // for lots that are made later
    if (!known) return false;
    list_renamed(known, rec::places::before, rec::places::now, renamed);
    if (!rcwrt(dbcur, known)) return false;
    // The lots are held one by one after the walk. One that is gone is passed over, and one that
    // somebody else holds ends it with false, though earlier ones are written.
    return std::ranges::all_of(lots, [&](DMA address) {
        Record lot;
        const Held held = hold(dbcur, address, gbl->lotfile[dbcur], lot);
        if (held == Held::yes) rename_places(lot, renamed);
        return held == Held::gone || (held == Held::yes && rcwrt(dbcur, lot));
    });
}

std::string packed_anew(const std::string& place, const std::string& was, const std::string& now)
{
    const auto bags = [](const std::string& package) { return normal_package(package.substr(0, package.find(':'))); };
    const std::string normal = normal_package(place);
    const size_t sign = normal.find(':');
    // Just the bags that the lot was packed in are exchanged: with 50LB before and 25LB now,
    // 50LB:NORTH becomes 25LB:NORTH, while 10LB:NORTH stays.
    return sign != normal.npos && normal.substr(0, sign) == bags(was) ? normal_package(bags(now) + normal.substr(sign))
                                                                      : place;
}

// Its costs count the other way round. They follow from what it is worth only while something is there.
void recount_lot(u16 dbcur, MMD* before, MMD* now)
{
    const Stock was{dbcur, before}, is{dbcur, now};
    // How many of the new stock unit one of the old makes. Without such a number nothing on the
    // record is touched.
    const Ratio ratio = pieces(is.counted, {was.counted.unit, was.counted.package}, {});
    if (!ratio) return;
    const i64 on_hand = fixget<i64>(before, rec::lot::on_hand);
    const Worth worth = worth_kept(was, on_hand), costs = costs_of(was);
    const bool counts_alike = ratio.over == ratio.under;
    if (!counts_alike) {
        is.put_quantity(times(on_hand, ratio).value_or(on_hand));
        // Counting otherwise doesn't change what the seed is worth, so the same cents are filed
        // again.
        put_worth(is, worth);
    }
    std::vector<SeedPlace> places;
    i64 counted = 0, until = 0;  // what rounding takes from one place the next one gets
    for (u16 line = 1; line <= fdlin(before, rec::lot::sub_package); ++line) {
        counted += number(before, rec::lot::sub_quantity, line);
        // Rounds the running total: three places of 10 at one to three come to 3, 7 and 10, so
        // they get 3, 4 and 3.
        const i64 now_until = times(counted, ratio).value_or(0);
        places.push_back({packed_anew(place_on(before, line), was.counted.package, is.counted.package),
                          now_until - std::exchange(until, now_until)});
    }
    // Comes after the new quantity was written, because put_places reads from it what is left for
    // the rest.
    if (!counts_alike || was.counted.package != is.counted.package) put_places(dbcur, now, places);
    if (counts_alike) {  // but its costs may be those of a bag, which is smaller now
        // With "U" as basis and bags going from 50 to 25 pounds, 1/50 by 1/25 is a half, so the
        // costs are reckoned anew for the smaller bag.
        const Ratio bags = was.basis() / is.basis();
        if (bags.over != bags.under && on_hand > 0) put_unit_costs(is, worth, on_hand);
        return;
    }
    if (is.on_hand() > 0) return put_unit_costs(is, worth, is.on_hand());
    if (!ctext(fdget(now, rec::lot::cost_basis, 1)).line().empty()) return;  // they are those of so many of their own
    // With nothing there, the costs are converted themselves, the other way than a quantity:
    // 2.0000 a kilo is 0.0020 a gram.
    for (size_t i = 0; i < elements; ++i)
        put_cost(dbcur, now, int(i), UnitPrice(times(costs[i], Ratio{1} / ratio).value_or(0)));
}

bool can_recount_variety(u16 dbcur, MMD* before, MMD* now)
{
    const InStock was = in_stock(dbcur, before), is = in_stock(dbcur, now);
    const DMA address = now->MMD_RCD->RCD_mlDMA;
    // Nothing counts in any unit, so a ratio is needed just where something stands, loose or in a
    // lot.
    bool counts = !loose(dbcur, address, before) || pieces(is, {was.unit, was.package}, {});
    each_lot(dbcur, address, [&](MMD* lot) {
        counts =
            counts && (!on_hand_of(lot) || pieces(in_stock(dbcur, lot, {nullptr, now}), {}, {is.unit, is.package}));
    });
    return counts;
}

void recount_variety(u16 dbcur, MMD* before, MMD* now)
{
    const InStock was = in_stock(dbcur, before), is = in_stock(dbcur, now);
    const DMA address = now->MMD_RCD->RCD_mlDMA;  // the record as it was may be a copy
    const i64 without_lot = loose(dbcur, address, before);
    const Ratio ratio = pieces(is, {was.unit, was.package}, {});
    // The lots are counted again one by one in the new unit, as in_lots does elsewhere, and the
    // loose part is converted by itself. Converting the old total would round differently from the
    // sum of the lots.
    fixput<i64>(now, rec::variety::on_hand,
                in_lots(dbcur, address, now) + (ratio ? times(without_lot, ratio).value_or(0) : without_lot));
}

static std::string bushel_weight(MMD* company)
{
    uchar value[100] = {};
    if (company) get_pref(company, -1, "BUSHEL WEIGHT", value);
    return reinterpret_cast<char*>(value);
}

bool write_settings(u16 dbcur, MMD* company)
{
    std::map<DMA, i64> without_lot;
    // The loose parts must be worked out while the old bushel weight is still on file, because the
    // lots convert by it. The company handed in has the new one.
    if (gbl->lotix2[dbcur] && bushel_weight(company) != bushel_weight(Record(rcone(dbcur, rec::one::company))))
        for (Walk all(dbcur, gbl->invix1[dbcur]); const DMA address : all)
            if (const Record variety(rcredf(dbcur, address, gbl->invfile[dbcur])); variety)
                without_lot[address] = loose(dbcur, variety);
    return rcwrt(dbcur, company) && std::ranges::all_of(without_lot, [dbcur](const auto& one) {
               const Record variety(rcredf(dbcur, one.first, gbl->invfile[dbcur]));
               // With 60 in lots and 40 loose, lots that count as 64 by the new weight make 104,
               // and 4 are added.
               const i64 there = in_lots(dbcur, one.first, variety) + one.second,
                         more = there - fixget<i64>(variety, rec::variety::on_hand);
               return !more || add_to_variety(dbcur, one.first, [more](MMD*) { return more; });
           });
}

// Sub-lots count as their master says, where they say nothing themselves: also those that it left in another variety.
static std::vector<Record> sub_lots(u16 dbcur, MMD* master)
{
    std::vector<Record> found;
    for (Walk parts(dbcur, gbl->lotix3[dbcur], master->MMD_RCD->RCD_mlDMA); const DMA part : parts)
        if (Record lot(rcredf(dbcur, part, gbl->lotfile[dbcur])); lot && on_hand_of(lot))
            found.push_back(std::move(lot));
    return found;
}

bool follow_lot(u16 dbcur, MMD* before, MMD* now)
{
    // Either record may be null, for a lot that is new or one that goes, and then it belongs to no
    // variety.
    const auto variety_of = [](MMD* lot) { return lot ? rlget(lot, rec::lot::variety, 1) : 0; };
    const DMA was_in = variety_of(before), is_in = variety_of(now);
    std::vector<Record> parts;
    if (before && now) {
        const InStock a = in_stock(dbcur, before), b = in_stock(dbcur, now);
        // The sub-lots can count otherwise only if the package or seed count of their master has
        // changed.
        if (a.package != b.package || a.seed_count != b.seed_count) parts = sub_lots(dbcur, now);
    }
    // A set, so a lot that stays in its variety gives one difference and one write.
    std::set<DMA> varieties{was_in, is_in};
    for (const Record& part : parts) varieties.insert(variety_of(part));
    varieties.erase(0);
    const auto counted = [dbcur](MMD* lot, MMD* in, const Beside& beside = {}) {
        return counted_in(in_stock(dbcur, lot, beside), on_hand_of(lot), in);
    };
    return std::ranges::all_of(varieties, [&](DMA in) {
        return add_to_variety(dbcur, in, [&](MMD* variety) {
            // A lot that goes from one variety to another is taken from the first as it was
            // counted and added to the second as it counts now.
            i64 more = (in == is_in ? counted(now, variety) : 0) - (in == was_in ? counted(before, variety) : 0);
            for (const Record& part : parts)
                if (variety_of(part) == in) more += counted(part, variety, {now}) - counted(part, variety, {before});
            return more;
        });
    });
}

// ---- The same for scripts and other libraries

void seedinvmod(u32 flags, DMA* variety, DMA* lot, double* quantity, const seedcost* in, seedcost* out, ctext,
                ctext unit, ctext package)
{
    constexpr u32 keeps_cost = 0x1, stays = 0x100;
    const u16 dbcur = get_thread_dbcur();
    SeedMove move;
    move.seed = {variety ? *variety : 0, lot ? *lot : 0};
    // The costs are read before the move, so they are those that held until then.
    if (out) {
        std::fill(std::begin(*out), std::end(*out), 0.0);
        if (const Record record = stocked_record(dbcur, move.seed); record) {
            const Worth costs = costs_of({dbcur, record});
            std::transform(costs.begin(), costs.end(), std::begin(*out), [](i64 cost) { return double(cost) / 10000; });
        }
    }
    // Without a quantity the call just asks for the costs.
    if (!quantity) return;
    const uchar* const letter = unit;
    move.quantity = std::llround(*quantity * 10000);
    // Characters from 254 up are no unit letters and become 0, which leaves the unit open.
    move.measure = {letter[0] < 254 ? letter[0] : uchar(0), std::string(package.line())};
    move.stays = flags & stays;
    if (in && !(flags & keeps_cost)) {
        std::copy(std::begin(*in), std::end(*in), std::begin(move.shares));
        // The costs are for one, and the posted amount is in cents for the whole: 1.50 with a
        // quantity of -4 posts -600.
        move.posted = std::llround(std::accumulate(std::begin(*in), std::end(*in), 0.0) * *quantity * 100);
    }
    if (!move_seed(dbcur, move)) krt_rollback();  // stock left wrong in silence would be worse
}
