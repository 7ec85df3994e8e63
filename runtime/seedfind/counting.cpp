// How much seed there is, is promised, and is on order.
#include <map>
#include <set>
#include "crop_years.h"
#include "units.h"
#include "walk.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"
#include "rec/variety.h"

namespace
{

std::string line_of(MMD* record, int field, u16 line = 1)
{
    return std::string(ctext(fdget(record, field, line)).line());
}
bool has_code(MMD* record, int field, const char* codes, u16 line = 1)
{
    return CheckFlagString(fdget(record, field, line), codes);
}

struct Settings {
    CropYears years;
    bool all_committed, all_expected, no_production;
    std::string stop_places;  // ",NORTH,SOUTH,"
};

bool is_on(u16 dbcur, ctext key) { return company_setting(dbcur, key).starts_with('Y'); }

// A list asks them for each of its lots.
const Settings& settings_of(u16 dbcur)
{
    static thread_local std::map<u16, std::pair<std::array<u32, 2>, Settings>> known;
    const std::array<u32, 2> now = {settings_age(dbcur), gbl->G_sys_date};
    auto& [age, settings] = known[dbcur];
    if (age == now && now[0]) return settings;
    age = now;
    settings = {CropYears(dbcur), is_on(dbcur, "INCLUDEALLCOMMITTED"), is_on(dbcur, "INCLUDEALLEXPECTED"),
                is_on(dbcur, "NOPRODINEXPECTED"), ""};
    uchar places[200];
    cpn(company_setting(dbcur, "STOPSALELOCATION").c_str(), places, 199);
    if (*ucl(rmvwhite(places))) settings.stop_places = "," + std::string(reinterpret_cast<char*>(places)) + ",";
    return settings;
}

// "50LB" is a package at any place, ":NORTH" any package there.
bool is_wanted(const std::string& package, const std::string& wanted)
{
    const size_t place = wanted.find(':');
    if (package.empty()) return false;
    if (place == wanted.npos) return package.substr(0, package.find(':')).starts_with(wanted);
    if (place == 0) return package.find(':') != package.npos && package.substr(package.find(':')) == wanted;
    return package == wanted;
}

class Counter
{
public:
    Counter(u16 dbcur, const Seed& seed, const Counting& how)
        : dbcur_(dbcur), seed_(seed), how_(how), set_(settings_of(dbcur)), names_(names_of(dbcur, seed)), in_(how.in)
    {
        const InStock& own = stock_of(seed.lot);
        if (!in_.unit) in_ = {own.unit, in_.package.empty() ? own.package : in_.package};
        if (how.only_package) package_ = normal_package(how.in.package);
    }

    SeedCount count()
    {
        SeedCount all{};
        const Record record = stocked_record(dbcur_, {names_[0], seed_.lot});
        if (!record) return all;
        if (seed_.lot)
            add_lot(all, record);
        else
            add_variety(all, record);
        if (how_.day) all.on_hand -= moved_since();
        uses([&all](const SeedUse& use) {
            (use.expected ? all.expected : all.committed) += use.quantity;
            if (!use.lot) (use.expected ? all.expected_without_lot : all.committed_without_lot) += use.quantity;
            return true;
        });
        return all;
    }

    void uses(const std::function<bool(const SeedUse&)>& use)
    {
        use_ = &use;
        const Record record = stocked_record(dbcur_, {names_[0], seed_.lot});
        if (!record) return;
        for_each_linked(rec::lot::committing, rec::variety::committing, record, [this](MMD* document) {
            const u16 file = document->MMD_RCD->RCD_fl;
            return file == gbl->sofile[dbcur_] ? sold(document) : file != gbl->procfile[dbcur_] || used(document);
        });
        if (!goes_on_ || how_.only_free) return;
        for (const DMA variety : names_)
            if (goes_on_) ordered(variety);
        if (goes_on_ && (how_.all_kinds || seed_.lot)) expected_elsewhere(record);
    }

private:
    // ---- On hand

    const InStock& stock_of(DMA lot)
    {
        auto [known, is_new] = stocks_.try_emplace(lot, InStock{dbcur_});
        if (is_new) known->second = in_stock(dbcur_, {names_[0], lot});
        return known->second;
    }

    i64 counted(const InStock& stock, i64 quantity, const Measure& from = {}) const
    {
        if (!quantity) return 0;
        const Ratio ratio = pieces(stock, from, in_);
        return ratio ? times(quantity, ratio).value_or(0) : 0;
    }

    i64 at_places(MMD* lot, const std::function<bool(const std::string&)>& wanted) const
    {
        i64 all = 0;
        for (u16 line = 1; line <= fdlin(lot, rec::lot::sub_package); ++line)
            if (wanted(normal_package(line_of(lot, rec::lot::sub_package, line))))
                all += s8btd(fdget(lot, rec::lot::sub_quantity, line));
        return all;
    }

    bool is_stop_place(const std::string& package) const
    {
        const size_t sign = package.find(':');
        return sign != package.npos &&
               set_.stop_places.find("," + package.substr(sign + 1, package.find(';') - sign - 1) + ",") !=
                   std::string::npos;
    }

    i64 on_hand_of(MMD* lot) const
    {
        if (!how_.only_package || package_.empty()) return fixget<i64>(lot, rec::lot::on_hand);
        return at_places(lot, [this](const std::string& package) { return is_wanted(package, package_); });
    }

    // A lot counts in the first of these.
    void add_by_codes(SeedCount& all, MMD* lot, i64 quantity, const InStock& stock) const
    {
        if (has_code(lot, rec::lot::codes, "CNS,CTU"))
            all.consigned += quantity;
        else if (has_code(lot, rec::lot::codes, "RJT,RTN"))
            all.rejected += quantity;
        else if (has_code(lot, rec::lot::codes, "STP,STK,PRD"))
            all.not_for_sale += quantity;
        else if (how_.all_kinds && !set_.stop_places.empty())
            all.not_for_sale +=
                counted(stock, at_places(lot, [this](const std::string& p) { return is_stop_place(p); }));
    }

    void add_lot(SeedCount& all, MMD* lot)
    {
        const InStock& stock = stock_of(seed_.lot);
        all.on_hand = counted(stock, on_hand_of(lot));
        if (!has_code(lot, rec::lot::codes, "DRM")) add_by_codes(all, lot, all.on_hand, stock);
    }

    void add_variety(SeedCount& all, MMD* variety)
    {
        all.on_hand = counted(stock_of(0), fixget<i64>(variety, rec::variety::on_hand));
        i64 in_package = 0;
        for (Walk lots(dbcur_, gbl->lotix2[dbcur_], names_[0]); const DMA address : lots) {
            const Record lot(rcredf(dbcur_, address, gbl->lotfile[dbcur_]));
            if (!lot || !fixget<i64>(lot, rec::lot::on_hand) || has_code(lot, rec::lot::codes, "DRM")) continue;
            const InStock stock = in_stock(dbcur_, lot, {nullptr, variety});
            const i64 quantity = counted(stock, on_hand_of(lot));
            in_package += quantity;
            add_by_codes(all, lot, quantity, stock);
        }
        if (how_.only_package) all.on_hand = in_package;
    }

    i64 moved_since()
    {
        std::map<DMA, i64> moved;
        each_move_since(dbcur_, seed_, how_.day, [&](const SeedMove& move) {
            if (how_.only_package && !package_.empty() && !is_wanted(move.done.place, package_)) return;
            moved[move.seed.lot] += move.done.quantity;
        });
        i64 all = 0;
        for (const auto& [lot, quantity] : moved) all += counted(stock_of(lot), quantity);
        return all;
    }

    // ---- Committed and expected

    bool names(DMA variety) const { return std::find(names_.begin(), names_.end(), variety) != names_.end(); }

    template <class Visit>
    void for_each_linked(u16 of_lot, u16 of_variety, MMD* record, Visit visit)
    {
        std::set<DMA> seen;
        const auto each = [&](MMD* from, u16 relation) {
            for (u16 line = 1; from && goes_on_ && line <= rllin(from, relation); ++line) {
                const DMA address = rlget(from, relation, line);
                if (!address || !seen.insert(address).second) continue;
                const Record document(rcred(dbcur_, address));
                if (document && !visit(document.get())) goes_on_ = false;
            }
        };
        if (seed_.lot && of_lot) return each(record, of_lot);
        for (const DMA variety : names_) each(Record(rcredf(dbcur_, variety, gbl->invfile[dbcur_])), of_variety);
    }

    struct Line {
        DMA variety, lot;
        i64 quantity;
        std::string unit, package;
        i64 live = -1;  // its factor, when it counts pure live seed; 0: the lot's own
    };
    bool tell(MMD* document, u16 number, bool expected, const Line& line)
    {
        if (!line.quantity || (seed_.lot ? line.lot != seed_.lot : !names(line.variety))) return true;
        const std::string package = normal_package(line.package);
        if (how_.only_package && !package_.empty() && !is_wanted(package, package_)) return true;
        i64 quantity = line.quantity;
        if (line.live >= 0) PureliveToBulk(line.lot, nullptr, &quantity, nullptr, line.live);
        if (!line.unit.empty()) quantity = counted(stock_of(line.lot), quantity, {uchar(line.unit[0]), package});
        return (*use_)({document->MMD_RCD->RCD_mlDMA, number, expected, quantity, line.lot, package,
                        line.unit.empty() ? uchar(0) : uchar(line.unit[0])});
    }

    static i64 typed(MMD* record, int field, u16 line, i64 when_empty)
    {
        const std::string text = line_of(record, field, line);
        return text.empty() ? when_empty : fixed_point(text.c_str(), 4);
    }
    static i64 live_factor(MMD* record, int mark, int factor, u16 line)
    {
        return line_of(record, mark, line).starts_with('.') ? i64(s8btd(fdget(record, factor, line))) : -1;
    }

    bool sold(MMD* order)
    {
        constexpr u16 counts_nothing = 0x423;
        if (fixget<u16>(order, rec::seed_so::status) & counts_nothing) return true;
        for (u16 line = 1; line <= rllin(order, rec::seed_so::variety); ++line) {
            if (has_code(order, rec::seed_so::line_codes, "C", line)) continue;
            if (!how_.all_years && !set_.all_committed && set_.years.ahead(order, line) > 0) continue;
            if (!tell(order, line, false,
                      {rlget(order, rec::seed_so::variety, line), rlget(order, rec::seed_so::lot, line),
                       typed(order, rec::seed_so::quantity, line, 0), line_of(order, rec::seed_so::unit, line),
                       line_of(order, rec::seed_so::package, line),
                       live_factor(order, rec::seed_so::pls_mark, rec::seed_so::pls_factor, line)}))
                return false;
        }
        return true;
    }

    static bool commits(u16 status)
    {
        constexpr u16 out = rec::process::f_void | rec::process::f_unlisted | rec::process::f_template;
        return !(status & out) && status & (rec::process::f_commits_only | rec::process::f_no_template);
    }

    bool used(MMD* document)
    {
        const u16 status = fixget<u16>(document, rec::process::status);
        if (status & rec::process::f_void) return true;
        const bool all = commits(status) && status & rec::process::f_commits_only;
        for (u16 line = 1; line <= rllin(document, rec::process::in_variety); ++line) {
            if (!all && !has_code(document, rec::process::in_codes, "CMT", line)) continue;
            if (!tell(document, line, false,
                      {rlget(document, rec::process::in_variety, line), rlget(document, rec::process::in_lot, line),
                       s8btd(fdget(document, rec::process::in_quantity, line)),
                       line_of(document, rec::process::in_unit, line),
                       line_of(document, rec::process::in_package, line)}))
                return false;
        }
        return true;
    }

    void ordered(DMA variety)
    {
        constexpr uchar open = 0;
        constexpr u16 line_column = 3;
        const auto each = [this](Walk& lines) {
            Record order;
            for (const DMA address : lines) {
                if (!order || order->MMD_RCD->RCD_mlDMA != address) order.reset(rcred(dbcur_, address));
                if (order && !(goes_on_ = is_ordered(order, lines.column<u16>(line_column)))) return;
            }
        };
        if (seed_.lot) {
            Walk lines(dbcur_, gbl->poix5[dbcur_], open, variety, seed_.lot);
            each(lines);
        } else {
            Walk lines(dbcur_, gbl->poix5[dbcur_], open, variety);
            each(lines);
        }
    }

    bool is_ordered(MMD* order, u16 line)
    {
        if (set_.no_production && has_code(order, rec::seed_po::codes, "D")) return true;
        if (!how_.all_years && !set_.all_expected && set_.years.ahead(order, line) > 0) return true;
        constexpr i64 one = 10000;
        return tell(order, line, true,
                    {rlget(order, rec::seed_po::variety, line), rlget(order, rec::seed_po::lot, line),
                     typed(order, rec::seed_po::open_quantity, line, one), line_of(order, rec::seed_po::unit, line),
                     line_of(order, rec::seed_po::package, line),
                     live_factor(order, rec::seed_po::pls_mark, rec::seed_po::pls_factor, line)});
    }

    // Seed that process documents are going to make.
    void expected_elsewhere(MMD* record)
    {
        for_each_linked(0, rec::variety::expecting, record, [this](MMD* document) {
            if (document->MMD_RCD->RCD_fl != gbl->procfile[dbcur_] ||
                !commits(fixget<u16>(document, rec::process::status)))
                return true;
            for (u16 line = 1; line <= rllin(document, rec::process::out_variety); ++line) {
                const i64 factor = s8btd(fdget(document, rec::process::out_pls_factor2, line)) *
                                   s8btd(fdget(document, rec::process::out_pls_factor1, line)) / 10000;
                const bool live = line_of(document, rec::process::out_pls_mark, line).starts_with('.');
                if (!tell(
                        document, line, true,
                        {rlget(document, rec::process::out_variety, line), rlget(document, rec::process::out_lot, line),
                         s8btd(fdget(document, rec::process::out_quantity, line)),
                         line_of(document, rec::process::out_unit, line),
                         line_of(document, rec::process::out_package, line), live ? factor : -1}))
                    return false;
            }
            return true;
        });
    }

    const u16 dbcur_;
    const Seed seed_;
    const Counting& how_;
    const Settings& set_;
    const std::vector<DMA> names_;  // a substitute is another name of its master
    Measure in_;
    std::string package_;
    std::map<DMA, InStock> stocks_;
    const std::function<bool(const SeedUse&)>* use_ = nullptr;
    bool goes_on_ = true;
};

}  // namespace

SeedCount count_seed(u16 dbcur, const Seed& seed, const Counting& how) { return Counter(dbcur, seed, how).count(); }

void each_use(u16 dbcur, const Seed& seed, const Counting& how, const std::function<bool(const SeedUse&)>& use)
{
    Counter(dbcur, seed, how).uses(use);
}
