// What is known of a mixture before a laboratory has seen it: each seed that went into it counts by its weight, and no test
// is younger than the oldest of them.
#include "conditioning.h"
#include "walk.h"
#include "../../trade/seed/codes.h"
#include "../../trade/seed/germination.h"
#include "../../trade/seed/sold_seed.h"
#include "../../trade/seed/varieties.h"
#include "rec/lot.h"

namespace conditioning
{

using namespace document;
using namespace rec::lot;
namespace pr = rec::process;

static constexpr int tests[] = {germ_date,   germ_test,       germination, hard_seed,  germ_24,   purity_date,
                                purity_test, purity,          inert,       other_crop, weed_seed, component,
                                mix_purity,  mix_germination, t_mn,        pls};

// Bags that were taken out of a lot as a part of it are the same seed.
bool Process::is_mixture() const
{
    std::set<DMA> wholes;
    for (const DMA lot : lots_mixed()) {
        const Record record(rcredf(dbcur, lot, rec::lot::file));
        const DMA master = record ? rlget(record, rec::lot::master, 1) : 0;
        wholes.insert(master ? master : lot);
    }
    return wholes.size() > 1;
}

// Seed that comes out in its own lot has only passed through the plant beside the others, unless they are too little for
// what is made anew.
std::set<DMA> Process::lots_mixed() const
{
    std::map<DMA, i64> went_in, came_out;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (const Seed seed = seed_at(in, line); seed.lot && number_at(in.quantity, line) && !is_supply(seed))
            went_in[seed.lot] += weight_at(in, line);
    i64 made = 0;
    for (u16 line = 1, last = lines(out); line <= last; ++line)
        if (number_at(out.quantity, line))
            (went_in.contains(seed_at(out, line).lot) ? came_out[seed_at(out, line).lot] : made) +=
                weight_at(out, line);
    for (const auto& [lot, weight] : went_in)
        if (!came_out.contains(lot)) made -= weight;
    std::set<DMA> mixed;
    for (const auto& [lot, weight] : went_in)
        if (!came_out.contains(lot) || (made > 0 && came_out[lot] != weight)) mixed.insert(lot);
    return mixed;
}

void forget_tests(MMD* lot)
{
    for (const int field : tests) fdput(lot, field, 0, "");
}

static constexpr const char* warnings[] = {"TRT", "HLD", "RJT"};

static void add_treatment(std::string& all, const std::string& one)
{
    if (one.empty()) return;
    if (all.empty() || seed::says_none(all))
        all = one;
    else if (!seed::says_none(one) && all.find(one) == all.npos)
        all += ", " + one;
}

// It is what all of its seed is, and treated as soon as some of it was.
void Process::mark_mixture(MMD* lot) const
{
    std::string codes, treatments;
    const auto says = [](const std::string& all, const std::string& code) {
        return CheckFlagString(ctext(all.c_str()), code.c_str()) != 0;
    };
    bool is_first = true;
    for (const DMA address : lots_mixed()) {
        const Record part = seed::whole_lot(dbcur, address);
        if (!part) continue;
        const std::string own = text_in(part, rec::lot::codes);
        std::string kept;
        for (const std::string& all : {codes, own})
            for (size_t at = 0; at < all.size();) {
                const size_t end = std::min(all.find(',', at), all.size());
                const std::string code = all.substr(at, end - at);
                at = end + 1;
                const bool is_warning = std::ranges::count(warnings, code);
                if (is_warning || is_first || (says(codes, code) && says(own, code))) kept = with_code(kept, code);
            }
        codes = kept;
        is_first = false;
        add_treatment(treatments, text_in(part, treatment));
        if (text_in(part, certificate) != text_in(lot, certificate)) fdput(lot, certificate, 1, "");
        for (const u16 link : {source, owner, grower, parent1, parent2})
            if (seed::links_in(part, link) != seed::links_in(lot, link)) empty_relation(lot, link);
    }
    fdput(lot, rec::lot::codes, 1, codes.c_str());
    fdput(lot, treatment, 1, treatments.c_str());
}

// Of the seed, without what its lot is alone.
std::string Process::codes_passed_on(MMD* lot) const
{
    uchar codes[1000];
    cpn(fdget(lot, rec::lot::codes, 1), codes, sizeof codes - 1);
    for (const char* const own : {"DRM", "BRN"}) ClearFlagString(codes, own);
    if (!operation().keeps_weight()) ClearFlagString(codes, "PRD");  // what is clean is for sale
    return reinterpret_cast<char*>(codes);
}

SeedLike Process::seed_going_in() const
{
    const Record lot = copy_of(seed::whole_lot(dbcur, first_lot()));
    SeedLike all{};
    if (!lot) return all;
    if (is_mixture()) mark_mixture(lot);
    all.source = rlget(lot, source, 1);
    all.owner = rlget(lot, owner, 1);
    all.grower = rlget(lot, grower, 1);
    uchar codes[sizeof all.codes];
    cpn(codes_passed_on(lot).c_str(), codes, sizeof codes - 1);
    for (const char* const said : {"CTD", "CRT"}) ClearFlagString(codes, said);  // by what is typed on the new lot
    cpn(codes, reinterpret_cast<uchar*>(all.codes), sizeof all.codes - 1);
    if (!operation().treats || !seed::says_none(text_in(lot, treatment)))  // "NONE" ends here
        cpn(fdget(lot, treatment, 1), reinterpret_cast<uchar*>(all.treatment), sizeof all.treatment - 1);
    return all;
}

// More of a mixture that is there already.
bool Process::warn_of_parts(DMA address) const
{
    Record mixture;
    if (!address || !is_on(Plant::compose) || is_still()) return true;
    if (!hold_other(dbcur, address, mixture)) return false;
    if (!mixture) return true;
    std::string codes = text_in(mixture, rec::lot::codes), treatments = text_in(mixture, treatment);
    for (const DMA one : lots_mixed()) {
        const Record part = seed::whole_lot(dbcur, one);
        if (!part) continue;
        for (const char* const code : warnings)
            if (CheckFlagString(fdget(part, rec::lot::codes, 1), code)) codes = with_code(codes, code);
        add_treatment(treatments, text_in(part, treatment));
    }
    const SeedLike all = seed_going_in();
    const std::vector<SeedMove> made = moves_on(own_.record).made;
    const bool is_all_there = !made.empty() && made[0].done.quantity == fixget<i64>(mixture, on_hand);
    if (is_all_there && CheckFlagString(all.codes, "CNS")) {  // whoever has brought all of it for that
        codes = with_code(codes, "CNS");
        if (all.owner) rlput(mixture, owner, 1, all.owner);
    }
    if (codes == text_in(mixture, rec::lot::codes) && treatments == text_in(mixture, treatment)) return true;
    fdput(mixture, rec::lot::codes, 1, codes.c_str());
    fdput(mixture, treatment, 1, treatments.c_str());
    return rcwrt(dbcur, mixture) != 0;
}

// What a part had brought may have been on the mixture before: who takes that part out again decides.
void Process::tell_warnings_left(MMD* before, MMD* now)
{
    if (!before || !is_on(Plant::compose) || stands_still(fixget<u16>(before, pr::status))) return;
    const DMA address = rlget(before, pr::out_lot, 1);
    const auto warn = [this](const std::set<DMA>& lots, const std::string& code) {
        const auto says = [&](DMA one) {
            const Record lot = seed::whole_lot(dbcur, one);
            return lot && CheckFlagString(fdget(lot, rec::lot::codes, 1), code.c_str());
        };
        // A mixture is a customer's where all of it is.
        return code == "CNS" ? !lots.empty() && std::ranges::all_of(lots, says) : std::ranges::any_of(lots, says);
    };
    const bool stays = now && rlget(now, pr::out_lot, 1) == address;
    const std::set<DMA> parts = stays ? seed::links_in(now, pr::in_lot) : std::set<DMA>();
    std::string left;
    for (const char* const code : {"TRT", "HLD", "RJT", "CNS"})
        if (warn({address}, code) && warn(seed::links_in(before, pr::in_lot), code) && !warn(parts, code))
            left = with_code(left, code);
    if (!left.empty())
        remark(*this, seed::seed_text(dbcur, {rlget(before, pr::out_variety, 1), address}) + " is still marked " +
                          left + ". If it was only for what is taken out, change it on the lot.");
}

// What a composition takes of each lot, in pounds.
void Process::add_parts(MMD* process, std::map<DMA, i64>& parts) const
{
    for (u16 line = 1; line <= rllin(process, pr::in_variety); ++line) {
        const Seed seed{rlget(process, pr::in_variety, line), rlget(process, pr::in_lot, line)};
        if (!seed.lot || is_supply(seed)) continue;
        const i64 weight = converted(seed, s8btd(fdget(process, pr::in_quantity, line)),
                                     seed::measure_in(process, pr::in_unit, pr::in_package, line), {'L', ""})
                               .value_or(0);
        if (weight > 0) parts[seed.lot] += weight;
    }
}

std::map<DMA, i64> Process::parts_of(MMD* mixture, MMD* process) const
{
    std::map<DMA, i64> parts;
    if (process && !stands_still(fixget<u16>(process, pr::status))) add_parts(process, parts);
    const DMA lot = mixture->MMD_RCD->RCD_mlDMA;
    std::set<DMA> seen{own_.address};
    for (const DMA variety : seed::names_of(dbcur, rlget(mixture, rec::lot::variety, 1)))
        for (Walk made(dbcur, gbl->procix7[dbcur], variety, lot); const DMA address : made) {
            const Record other(seen.insert(address).second ? rcredf(dbcur, address, file()) : nullptr);
            const u16 status = other ? fixget<u16>(other, pr::status) : u16(pr::f_void);
            if (status & pr::f_void || stands_still(status) || rlget(other, pr::out_lot, 1) != lot) continue;
            if (Operation::of(other).composes) add_parts(other, parts);
        }
    return parts;
}

static i64 total(MMD* lot, int field)
{
    i64 all = 0;
    for (u16 line = 1; line <= fdlin(lot, field); ++line) all += s8btd(fdget(lot, field, line));
    return all;
}

static i64 germination_of_parts(MMD* lot)
{
    i64 live = 0;
    for (u16 line = 1; line <= fdlin(lot, mix_purity); ++line) {
        const i64 its_live = s8btd(fdget(lot, mix_germination, line));
        if (!its_live) return 0;  // one that nobody has tested leaves all unknown
        live += s8btd(fdget(lot, mix_purity, line)) * its_live;
    }
    return share(live, 1, total(lot, mix_purity));
}

// Somebody has, where it isn't what follows from its parts. One of them that nobody has analysed leaves its purity open.
static bool is_tested(MMD* lot)
{
    const i64 pure = s8btd(fdget(lot, purity, 1));
    return (pure && pure != total(lot, mix_purity)) || s8btd(fdget(lot, germination, 1)) != germination_of_parts(lot);
}

struct PureSeed {
    std::string name;
    i64 purity, germinates;
};

// Of a mixture that was mixed once more, each seed in it: bags have to name them.
static std::vector<PureSeed> seeds_in(u16 dbcur, MMD* lot)
{
    const i64 pure = s8btd(fdget(lot, purity, 1)), germinates = seed::germination_of(dbcur, lot);
    const i64 parts = total(lot, mix_purity);
    const bool is_known_by_parts = germinates == germination_of_parts(lot);
    std::vector<PureSeed> all;
    for (u16 line = 1; line <= fdlin(lot, mix_purity); ++line)
        all.push_back({text_in(lot, t_mn, line), share(s8btd(fdget(lot, mix_purity, line)), pure ? pure : parts, parts),
                       is_known_by_parts ? s8btd(fdget(lot, mix_germination, line)) : germinates});
    if (std::ranges::any_of(all, [&](const PureSeed& one) { return one.name != all[0].name; })) return all;
    return {{seed::words_for(dbcur, {rlget(lot, rec::lot::variety, 1)}), pure ? pure : 10000, germinates}};
}

// Bags name each seed once, from however many lots it was.
static void add_seed(std::vector<PureSeed>& all, const PureSeed& more)
{
    const auto same = std::ranges::find(all, more.name, &PureSeed::name);
    if (same == all.end()) return all.push_back(more);
    const i64 both = same->purity + more.purity;
    const bool is_known = same->germinates && more.germinates;
    same->germinates =
        is_known ? share(same->purity * same->germinates + more.purity * more.germinates, 1, both) : i64(0);
    same->purity = both;
}

// process: null when it ends.
bool Process::test_mixture(DMA address, MMD* process) const
{
    Record mixture;
    if (!address || !is_on(Plant::compose)) return true;
    if (!hold_other(dbcur, address, mixture)) return false;
    if (!mixture || is_tested(mixture)) return true;
    const std::map<DMA, i64> parts = parts_of(mixture, process);
    if (parts.size() < 2 && !total(mixture, mix_purity)) return true;
    forget_tests(mixture);
    if (parts.size() < 2) return rcwrt(dbcur, mixture) != 0;  // no mixture any more: nothing is told by its parts
    i64 all = 0, strange = 0, weeds = 0;
    u16 germ_tested = 0xFFFF, purity_tested = 0xFFFF;
    bool is_analysed = true;
    std::vector<PureSeed> seeds;
    for (const auto& [lot, weight] : parts) all += weight;
    for (const auto& [one, weight] : parts) {
        const Record lot = seed::whole_lot(dbcur, one);
        if (!lot) continue;
        const auto of = [&](int field) { return s8btd(fdget(lot, field, 1)); };
        is_analysed &= of(purity) != 0;
        strange += share(of(other_crop), weight, all);
        weeds += share(of(weed_seed), weight, all);
        for (const auto& [field, oldest] : {std::pair{germ_date, &germ_tested}, {purity_date, &purity_tested}})
            if (const u16 day = dttos(fdget(lot, field, 1))) *oldest = std::min(*oldest, day);
        for (const PureSeed& seed : seeds_in(dbcur, lot))
            add_seed(seeds, {seed.name, share(seed.purity, weight, all), seed.germinates});
    }
    for (u16 part = 1; part <= seeds.size(); ++part) {
        const PureSeed& seed = seeds[part - 1u];
        fdput(mixture, t_mn, part, seed.name.c_str());
        fdput(mixture, mix_purity, part, std::to_string(seed.purity).c_str());
        fdput(mixture, mix_germination, part, seed.germinates ? std::to_string(seed.germinates).c_str() : "");
    }
    const auto put = [&](int field, i64 value) {
        fdput(mixture, field, 1, value ? std::to_string(value).c_str() : "");
    };
    const i64 pure = total(mixture, mix_purity), germinates = germination_of_parts(mixture);
    if (is_analysed) {
        put(purity, pure);
        put(other_crop, strange);
        put(weed_seed, weeds);
        put(inert, pure ? 10000 - pure - strange - weeds : 0);
        if (purity_tested != 0xFFFF) fdput(mixture, purity_date, 1, stodt2000(purity_tested));
    }
    put(germination, germinates);
    fdput(mixture, hard_seed, 1, germinates ? "0" : "");  // it is in there: none of a master's comes on top
    put(pls, germinates ? share(pure, germinates, 10000) : 0);
    if (germinates && germ_tested != 0xFFFF) fdput(mixture, germ_date, 1, stodt2000(germ_tested));
    return rcwrt(dbcur, mixture) != 0;
}

}  // namespace conditioning
