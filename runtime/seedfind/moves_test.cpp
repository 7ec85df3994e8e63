// Seed comes and goes, and is taken back to the last cent.
#include <map>
#include <random>
#include "stock_fixture.h"

// Files seed movements against lots and varieties and reads back what the records then say about
// quantity, worth, unit cost and places. Quantities and unit costs count in ten-thousandths and
// worth in cents: 1000000 for 10000 is 100 pounds for 100.00, which gives a cost of 10000. A test
// makes its records first, moves seed, and may hand the same SeedMove to take_back_seed later, not
// necessarily in the order of filing. The helpers read the record anew at each call, so they show
// what was written and not what a test still holds in memory.
class Moves : public SeedCompany
{
protected:
    i64 on_hand(DMA address) const
    {
        // The record's own file number decides which field is read; an address that isn't a lot's
        // is taken for a variety's.
        const Record record(rcred(db, address));
        return record->MMD_RCD->RCD_fl == rec::lot::file ? fixget<i64>(record, rec::lot::on_hand)
                                                         : fixget<i64>(record, rec::variety::on_hand);
    }
    Worth worth(DMA address) const { return worth_of(db, Record(rcred(db, address))); }
    i64 cents(DMA address) const
    {
        // Worth is split into shares, and their sum is what the tests hold against posted amounts.
        const Worth all = worth(address);
        return std::accumulate(all.begin(), all.end(), i64(0));
    }
    i64 cost(DMA lot) const { return s8btd(field(lot, rec::lot::unit_cost).c_str()); }
    std::map<std::string, i64> places(DMA lot) const
    {
        std::map<std::string, i64> found;
        const Record record(rcred(db, lot));
        // Lines count from 1. Package and quantity belong together by line number, and an emptied
        // place shows up here as long as its line exists.
        for (u16 line = 1; line <= fdlin(record, rec::lot::sub_package); ++line)
            found[text(record, rec::lot::sub_package, line)] = s8btd(fdget(record, rec::lot::sub_quantity, line));
        return found;
    }
    // Without a posted amount the lot's own cost sets the worth. The SeedMove comes back after
    // move_seed has filled in its done part, so keep this one for taking back, not a fresh copy of
    // the inputs.
    SeedMove move(const Seed& seed, i64 quantity, const Measure& measure, std::optional<i64> posted = {},
                  bool stays = false) const
    {
        SeedMove m;
        m.seed = seed;
        m.quantity = quantity;
        m.measure = measure;
        m.posted = posted;
        m.stays = stays;
        EXPECT_TRUE(move_seed(db, m)) << told;
        return m;
    }
};

TEST_F(Moves, ALotThatSleptWakesWhenSeedComesBack)
{
    const DMA variety = make_variety("ALFALFA", 'L', ""), lot = make_lot(variety, "A1", 'L', "");
    const Seed seed{variety, lot};
    move(seed, 1000000, {'L'}, 10000);
    const SeedMove sold = move(seed, -1000000, {'L'});
    // The lot is empty now, and these two changes put it to sleep by hand: DRM among its codes,
    // and its line gone from the variety's list. Taking back the sale must reverse both and leave
    // RLS alone.
    change(lot, [](MMD* record) { fdput(record, rec::lot::codes, 1, "RLS,DRM"); });
    change(variety, [](MMD* record) { rldel(record, rec::variety::lots, 1); });
    EXPECT_TRUE(take_back_seed(db, sold));
    EXPECT_EQ(field(lot, rec::lot::codes), "RLS");
    EXPECT_EQ(rlget(Record(rcred(db, variety)), rec::variety::lots, 1), lot);
}

TEST_F(Moves, ALotWakesAlsoWhenAnotherOneLosesAsMuch)
{
    const DMA variety = make_variety("ALFALFA", 'L', ""), lot = make_lot(variety, "A1", 'L', ""),
              other = make_lot(variety, "A2", 'L', "");
    change(lot, [](MMD* record) { fdput(record, rec::lot::codes, 1, "DRM"); });
    change(variety, [](MMD* record) { rldel(record, rec::variety::lots, 1); });
    SeedStep step(db);
    // Both moves go into one step before anything is written. For the variety they add up to zero,
    // yet the lot that gains must still return to its list.
    for (const auto& [at, quantity] : {std::pair{lot, 1000000}, {other, -1000000}}) {
        SeedMove m;
        m.seed = {variety, at};
        m.quantity = quantity;
        m.measure = {'L'};
        ASSERT_TRUE(step.move(m)) << told;
    }
    ASSERT_TRUE(step.write());
    const Record now(rcred(db, variety));
    EXPECT_EQ(rlget(now, rec::variety::lots, 1), lot);
}

TEST_F(Moves, CostFollowsFromWhatTheLotIsWorth)
{
    const DMA variety = make_variety("ALFALFA", 'L', ""), lot = make_lot(variety, "A1", 'L', "50LB");
    const Seed seed{variety, lot};
    move(seed, 1000000, {'L'}, 10000);
    EXPECT_EQ(cost(lot), 10000);
    // Four units of 50 pounds are 200 pounds, or 2000000. The package is typed in small letters
    // and found again in capitals.
    const SeedMove second = move(seed, 40000, {'U', "50 lb:north"}, 40000);
    EXPECT_EQ(on_hand(lot), 3000000);
    EXPECT_EQ(cost(lot), 16667) << "500 for 300 pounds";
    EXPECT_EQ(places(lot), (std::map<std::string, i64>{{"50LB:HERE", 1000000}, {"50LB:NORTH", 2000000}}));
    const SeedMove sold = move(seed, -1000000, {'L'});
    // 100 pounds leave at 1.6667 each, so 166.67 goes with them.
    EXPECT_EQ(sold.done.worth[0], -16667);
    // The older move goes first, though the sale was priced with it in. In cents: 50000 - 16667 -
    // 40000 + 16667 = 10000, because the sale returns the worth it took and isn't priced again.
    EXPECT_TRUE(take_back_seed(db, second));
    EXPECT_TRUE(take_back_seed(db, sold));
    EXPECT_EQ(on_hand(lot), 1000000);
    EXPECT_EQ(cents(lot), 10000);
    EXPECT_EQ(cost(lot), 10000);
    EXPECT_EQ(on_hand(variety), 1000000);
    // NORTH must be gone altogether; a line left there with zero would fail the comparison.
    EXPECT_EQ(places(lot), (std::map<std::string, i64>{{"50LB:HERE", 1000000}}));
}

TEST_F(Moves, OverdrawnLotsKeepTheirCost)
{
    const DMA variety = make_variety("ALFALFA", 'L', ""), lot = make_lot(variety, "A1", 'L', "");
    move({variety, lot}, 10000, {'L'}, 250);
    // Three pounds leave where one was, at the cost of 2.50: 250 - 750 = -500 cents for -2 pounds.
    move({variety, lot}, -30000, {'L'});
    EXPECT_EQ(on_hand(lot), -20000);
    EXPECT_EQ(cost(lot), 25000);
    EXPECT_EQ(cents(lot), -500);
    // This brings the lot to exactly zero pounds with -500 + 600 = 100 cents left over. Nothing
    // can be divided by zero pounds, so the old cost remains.
    move({variety, lot}, 20000, {'L'}, 600);
    EXPECT_EQ(cents(lot), 100) << "stays there, as on its account";
    EXPECT_EQ(cost(lot), 25000);
}

TEST_F(Moves, OnlyTheWorthChangesOfSeedThatStays)
{
    const DMA variety = make_variety("ALFALFA", 'L', ""), lot = make_lot(variety, "A1", 'L', "");
    move({variety, lot}, 100000, {'L'}, 1000);
    // With stays set, the 50000 doesn't reach the quantity. Only the 500 cents count: 1500 cents
    // over 10 pounds make 1.50.
    const SeedMove corrected = move({variety, lot}, 50000, {'L'}, 500, true);
    EXPECT_EQ(on_hand(lot), 100000);
    EXPECT_EQ(cost(lot), 15000);
    take_back_seed(db, corrected);
    EXPECT_EQ(cost(lot), 10000);
}

TEST_F(Moves, SubstitutesAndSeedWithoutLots)
{
    const DMA bags = make_variety("BAG", 'E', ""), other = make_variety("BAG2", 'E', ""),
              fee = make_variety("FEE", 'E', "");
    // What is moved under the substitute is booked on its master: 40 of the 100 bags go, and with
    // them 2000 of the 5000 cents.
    change(other, [bags](MMD* record) { rlput(record, rec::variety::master, 1, bags); });
    change(fee, [](MMD* record) { fdput(record, rec::variety::codes, 1, "NSD,NDP"); });
    move({bags}, 1000000, {'E'}, 5000);
    move({other}, -400000, {'E'});
    EXPECT_EQ(on_hand(bags), 600000);
    EXPECT_EQ(cents(bags), 3000);
    EXPECT_EQ(field(bags, rec::variety::unit_cost), "5000");
    // With these codes on the variety the move still succeeds, but no quantity is kept.
    move({fee}, 10000, {'E'}, 100);
    EXPECT_EQ(on_hand(fee), 0);
}

TEST_F(Moves, WhatCantBeCountedMovesNothing)
{
    const DMA variety = make_variety("CORN", 'L', ""), lot = make_lot(variety, "A1", 'L', "");
    SeedMove seeds;
    seeds.seed = {variety, lot};
    seeds.quantity = 10000;
    // The lot is given no seed count, so a quantity in thousands of seeds can't be turned into
    // pounds. The refusal must leave the lot untouched.
    seeds.measure = {'M'};
    EXPECT_FALSE(move_seed(db, seeds));
    EXPECT_NE(told.find("Nothing was filed"), std::string::npos);
    EXPECT_EQ(on_hand(lot), 0);
}

// A lot moved to another variety, or packed or counted otherwise, takes its seed along.
TEST_F(Moves, VarietiesFollowTheirLots)
{
    // Only the lot gets a seed count, 1000 to the pound. The sub-lot takes its master's, so 10 and
    // 5 pounds make 15 thousand, or 150000.
    const DMA corn = make_variety("CORN", 'M', ""), sweet = make_variety("SWEET", 'L', ""),
              lot = make_lot(corn, "A1", 'L', "", 1000), sub = make_lot(corn, "A1-B", 'L', "");
    change(sub, [lot](MMD* record) { rlput(record, rec::lot::master, 1, lot); });
    move({corn, lot}, 100000, {'L'}, 1000);
    move({corn, sub}, 50000, {'L'}, 500);
    EXPECT_EQ(on_hand(corn), 150000) << "thousands of seeds";
    const auto file = [&](DMA address, const std::function<void(MMD*)>& how) {
        Record record(rcredl(db, address)), before(rcalc(db, rec::lot::file));
        // The copy has to be taken before the change, since follow_lot works from the difference
        // between the two. It's called once the new record is written.
        rccpy(record, before);
        how(record);
        ASSERT_TRUE(rcwrt(db, record));
        ASSERT_TRUE(follow_lot(db, before, record));
    };
    file(lot, [](MMD* record) { fixput<u32>(record, rec::lot::seed_count, 2000); });
    EXPECT_EQ(on_hand(corn), 300000) << "the sub-lot, too";
    file(lot, [sweet](MMD* record) { rlput(record, rec::lot::variety, 1, sweet); });
    // The sub-lot's 5 pounds at 2000 remain with corn as 10 thousand; sweet counts in pounds and
    // gets 10.
    EXPECT_EQ(on_hand(corn), 100000);
    EXPECT_EQ(on_hand(sweet), 100000);
    Record record(rcredl(db, sweet)), before(rcalc(db, rec::variety::file));
    rccpy(record, before);
    fixput<u16>(record, rec::variety::unit, unit_word('M'));
    // Here the order is the other way round from file(): the recount comes before the write, so
    // that the record written last holds the new figure. 10 pounds at 2000 seeds are 20 thousand.
    recount_variety(db, before, record);
    rcwrtd(db, record.release());
    EXPECT_EQ(on_hand(sweet), 200000);
    file(lot, [corn](MMD* now) {
        fixput<u32>(now, rec::lot::seed_count, 1000);
        rlput(now, rec::lot::variety, 1, corn);
    });
    EXPECT_EQ(on_hand(corn), 150000);
    // Count and variety change in one write. Corn must give up the lot's 10 thousand at the old
    // count, while the sub-lot goes from 5 to 10 thousand at the new one.
    file(lot, [sweet](MMD* now) {
        fixput<u32>(now, rec::lot::seed_count, 2000);
        rlput(now, rec::lot::variety, 1, sweet);
    });
    EXPECT_EQ(on_hand(corn), 100000) << "the sub-lot stays, and counts as its master does now";
    EXPECT_EQ(on_hand(sweet), 200000);
}

TEST_F(Moves, TypedQuantitiesAndCosts)
{
    const DMA variety = make_variety("ALFALFA", 'L', ""), lot = make_lot(variety, "A1", 'L', "");
    change(lot, [this](MMD* record) {
        // Costs are typed per pound and share, before there is any quantity. The 100 pounds put in
        // afterwards turn 2.00 and 0.50 into 20000 and 5000 cents.
        put_cost(db, record, 0, UnitPrice(20000));
        put_cost(db, record, 12, UnitPrice(5000));
        put_on_hand(db, record, 1000000);
    });
    EXPECT_EQ(cost(lot), 25000);
    EXPECT_EQ(worth(lot)[0], 20000);
    EXPECT_EQ(worth(lot)[12], 5000);
    change(lot, [this](MMD* record) { put_cost(db, record, 12, UnitPrice(0)); });
    EXPECT_EQ(cents(lot), 20000);
    EXPECT_EQ(cost(lot), 20000);
}

// Whatever is taken back, in whatever order, leaves lots, places, varieties and their worth as they were.
TEST_F(Moves, ByChance)
{
    // A fixed start and plain remainders give the same run each time, so a failure can be
    // repeated.
    std::mt19937 dice(28);
    const auto upto = [&dice](int n) { return int(dice() % u32(n)); };
    const DMA varieties[] = {make_variety("CORN", 'M', "80M"), make_variety("WHEAT", 'B', "50LB")};
    // The first two entries have no lot, so seed is also moved on the variety alone.
    std::vector<Seed> seeds = {{varieties[0]}, {varieties[1]}};
    const uchar units[] = {'L', 'K', 'U', 'Z', 'G'};
    for (int n = 0; n < 12; ++n) {
        const DMA variety = varieties[n % 2];
        seeds.push_back(
            {variety, make_lot(variety, ("L" + std::to_string(n)).c_str(), units[n % 5], "50LB", u32(900 + n))});
    }
    // Seed without a lot has no count of its own to convert by, as when pounds go into corn, which
    // is kept in thousands.
    for (const DMA variety : varieties)
        change(variety, [](MMD* record) { fdput(record, rec::variety::seed_count, 1, "1100"); });
    struct State {
        i64 on_hand;
        Worth worth;
        std::map<std::string, i64> places;
        bool operator==(const State&) const = default;
    };
    const auto state = [&] {
        std::vector<State> all;
        for (const Seed& seed : seeds) {
            // Places are lot fields, so an entry without a lot gets an empty map.
            const DMA address = seed.lot ? seed.lot : seed.variety;
            all.push_back(
                {on_hand(address), worth(address), seed.lot ? places(address) : std::map<std::string, i64>{}});
        }
        return all;
    };
    for (const Seed& seed : seeds) move(seed, 1000000 + upto(1000000), {'L'}, upto(100000));
    const std::vector<State> before = state();
    std::vector<SeedMove> moves;
    const auto take_back_one = [&] {
        // Any open move may be drawn, not just the latest. The list must not be empty, as upto(0)
        // would divide by zero.
        const size_t n = size_t(upto(int(moves.size())));
        ASSERT_TRUE(take_back_seed(db, moves[n]));
        moves.erase(moves.begin() + i64(n));
    };
    for (int step = 0; step < 4000; ++step) {
        // About one step in three takes back, so the list grows and well over a thousand moves are
        // left for the end.
        if (!moves.empty() && upto(3) == 0) {
            take_back_one();
            continue;
        }
        const i64 quantity = upto(2000000) - 1000000;
        const char* packages[] = {"", "25LB", "50LB:NORTH", "80M:SOUTH"};
        SeedMove one;
        one.seed = seeds[size_t(upto(int(seeds.size())))];
        one.quantity = quantity;
        one.measure = {units[upto(5)], packages[upto(4)]};
        // Half the moves carry an amount, at 0 to 2.99 a unit and with the quantity's sign: 500000
        // with a draw of 150 gives 5000 * 150 / 100 = 7500 cents.
        if (upto(2)) one.posted = quantity / 100 * upto(300) / 100;
        if (upto(3) == 0) one.shares[upto(13)] = 0.4, one.shares[upto(13)] = 0.6;
        one.stays = upto(10) == 0;
        ASSERT_TRUE(move_seed(db, one)) << told;
        // Stored only after move_seed, so that the copy holds what was done.
        moves.push_back(one);
        if (step % 100 == 0) krt_commit();
    }
    while (!moves.empty()) take_back_one();
    EXPECT_TRUE(state() == before);
}
