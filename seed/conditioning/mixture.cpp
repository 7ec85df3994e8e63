// What is known of a mixture before a laboratory has seen it: each seed counts by its weight, and no test is younger than
// the oldest of them.
#include "conditioning.h"
#include "../lines/germination.h"
#include "../lines/varieties.h"
#include "rec/lot.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
using namespace rec::lot;

static constexpr int tests[] = {germ_date,   germ_test,       germination, hard_seed,  germ_24,   purity_date,
                                purity_test, purity,          inert,       other_crop, weed_seed, component,
                                mix_purity,  mix_germination, t_mn,        pls};

bool Process::is_mixture() const
{
    std::set<DMA> mixed;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (const Seed seed = seed_at(in, line); seed.lot && number_at(in.quantity, line) && !is_supply(seed))
            mixed.insert(seed.lot);
    return is_on(Plant::compose) && mixed.size() > 1;
}

void forget_tests(MMD* lot)
{
    for (const int field : tests) fdput(lot, field, 0, "");
}

bool Process::test_mixture() const
{
    const DMA address = rlget(nullptr, u16(p_.p_IT + 1), 1);
    if (!address || !is_mixture()) return true;
    Record mixture;
    if (!hold_other(dbcur, address, mixture)) return false;
    const auto has = [&](int field) { return !is_blank(fdget(mixture, field, 1)); };
    if (!mixture || has(germination) || has(purity)) return true;  // somebody has tested it
    i64 all = 0;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (!is_supply(seed_at(in, line))) all += weight_at(in, line);
    i64 pure = 0, live = 0, strange = 0, weeds = 0;
    u16 germ_tested = 0xFFFF, purity_tested = 0xFFFF;
    bool is_known = all != 0;
    for (u16 line = 1, part = 0, last = lines(in); line <= last && all; ++line) {
        const Seed seed = seed_at(in, line);
        const Record lot = seed::whole_lot(dbcur, seed.lot), its(rcredf(dbcur, seed.variety, rec::variety::file));
        const i64 weight = weight_at(in, line);
        if (!lot || !its || !weight || is_supply(seed)) continue;
        const auto of = [&](int field) { return s8btd(fdget(lot, field, 1)); };
        const i64 own = of(purity) ? of(purity) : 10000, its_pure = share(own, weight, all),
                  its_live = seed::germination_of(dbcur, lot);
        is_known &= its_live != 0;
        pure += its_pure;
        live += its_pure * its_live;
        strange += share(of(other_crop), weight, all);
        weeds += share(of(weed_seed), weight, all);
        for (const auto& [field, oldest] : {std::pair{germ_date, &germ_tested}, {purity_date, &purity_tested}})
            if (const u16 day = dttos(fdget(lot, field, 1))) *oldest = std::min(*oldest, day);
        ++part;
        fdput(mixture, t_mn, part, fdget(its, rec::variety::name, 1));
        fdput(mixture, mix_purity, part, std::to_string(its_pure).c_str());
        fdput(mixture, mix_germination, part, its_live ? std::to_string(its_live).c_str() : "");
    }
    const auto put = [&](int field, i64 value) {
        fdput(mixture, field, 1, value ? std::to_string(value).c_str() : "");
    };
    put(purity, pure);
    put(other_crop, strange);
    put(weed_seed, weeds);
    put(inert, pure ? 10000 - pure - strange - weeds : 0);
    const i64 germinates = is_known ? share(live, 1, pure) : 0;  // one that nobody has tested leaves all unknown
    put(germination, germinates);
    put(pls, germinates ? share(pure, germinates, 10000) : 0);
    if (germinates && germ_tested != 0xFFFF) fdput(mixture, germ_date, 1, stodt2000(germ_tested));
    if (purity_tested != 0xFFFF) fdput(mixture, purity_date, 1, stodt2000(purity_tested));
    return rcwrt(dbcur, mixture) != 0;
}

}  // namespace conditioning
