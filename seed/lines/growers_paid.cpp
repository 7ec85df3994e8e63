// Which loads growers were paid for.
#include "growers_paid.h"
#include <ranges>
#include <sstream>
#include "bought_seed.h"
#include "growers.h"
#include "varieties.h"
#include "walk.h"
#include "../../document/posted.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/tj.h"

namespace seed
{

using namespace document;
namespace pi = rec::seed_pi;
namespace ps = rec::process;

bool brings_crop(MMD* process)
{
    const uchar* const codes = fdget(process, ps::codes, 1);
    return CheckFlagString(codes, "6") && !CheckFlagString(codes, "U");
}

bool was_weighed(u16 dbcur, DMA receiver)
{
    const Record process(rcredf(dbcur, receiver, ps::file));
    return process && CheckFlagString(fdget(process, ps::codes, 1), "G");
}

constexpr u16 brings_nothing = ps::f_void | ps::f_commits_only | ps::f_template;

std::vector<DMA> receivers_of(u16 dbcur, DMA contract)
{
    std::vector<DMA> receivers;
    for (Walk all(dbcur, gbl->procix4[dbcur], contract); const DMA address : all) {
        const Record receiver(rcredf(dbcur, address, ps::file));
        if (receiver && !(fixget<u16>(receiver, ps::status) & brings_nothing) &&
            std::ranges::find(receivers, address) == receivers.end())
            receivers.push_back(address);
    }
    return receivers;
}

Drawn loads_drawn(MMD* process)
{
    Drawn drawn;
    if (!process || fixget<u16>(process, ps::status) & (ps::f_commits_only | ps::f_template) || !brings_crop(process))
        return drawn;
    for (u16 line = 1; line <= rllin(process, ps::out_variety); ++line) {
        const Seed seed{rlget(process, ps::out_variety, line), rlget(process, ps::out_lot, line)};
        const DMA contract = seed.variety ? contract_of(process, line) : 0;
        const i64 quantity = s8btd(fdget(process, ps::out_quantity, line));
        if (contract && quantity)
            drawn[contract].push_back({.seed = seed,
                                       .quantity = quantity,
                                       .measure = measure_in(process, ps::out_unit, ps::out_package, line)});
    }
    return drawn;
}

std::vector<SeedMove> loads_on(MMD* receiver, DMA contract)
{
    std::vector<SeedMove> loads = brings_crop(receiver) ? seed_on(receiver, seed_made) : std::vector<SeedMove>();
    std::erase_if(loads, [&](const SeedMove& load) { return contract_of(receiver, load.of.line) != contract; });
    return loads;
}

std::set<DMA> receivers_behind(u16 dbcur, DMA contract, std::span<const Seed> seeds)
{
    std::set<DMA> seen, found;
    const std::vector<DMA> all = receivers_of(dbcur, contract);
    const std::set<DMA> receivers(all.begin(), all.end());
    if (receivers.empty()) return {};
    std::vector<Seed> next(seeds.begin(), seeds.end());
    while (!next.empty()) {
        const Seed seed = next.back();
        next.pop_back();
        if (!seed.lot || !seen.insert(seed.lot).second) continue;
        std::set<DMA> made_by;
        each_move_since(dbcur, seed, 0, [&](const SeedMove& move) {
            if (move.of.slots == &seed_made && move.done.quantity > 0) made_by.insert(move.of.document);
        });
        for (const DMA address : made_by) {
            const Record process(rcredf(dbcur, address, ps::file));
            const auto came = [&](const SeedMove& load) { return load.seed.lot == seed.lot; };
            if (receivers.contains(address) && std::ranges::any_of(loads_on(process, contract), came))
                found.insert(address);
            else
                for (const SeedMove& used : seed_on(process, seed_used)) next.push_back(used.seed);
        }
    }
    return found;
}

std::set<DMA> receivers_after(u16 dbcur, DMA contract, const std::map<DMA, u16>& lots)
{
    std::set<DMA> seen, found;
    const std::vector<DMA> receivers = receivers_of(dbcur, contract);
    std::vector<std::pair<DMA, u16>> next(lots.begin(), lots.end());
    while (!next.empty()) {
        const auto [lot, day] = next.back();
        next.pop_back();
        if (!lot || !seen.insert(lot).second) continue;
        std::set<DMA> used_by;
        each_move_since(dbcur, {0, lot}, u16(std::max<u16>(day, 1) - 1), [&](const SeedMove& move) {
            if (move.of.slots == &seed_used && move.done.quantity < 0) used_by.insert(move.of.document);
        });
        for (const DMA address : used_by) {
            const Record process(rcredf(dbcur, address, ps::file));
            if (std::ranges::count(receivers, address) && !loads_on(process, contract).empty())
                found.insert(address);
            else
                for (const SeedMove& made : seed_on(process, seed_made))
                    next.emplace_back(made.seed.lot, fixget<u16>(process, ps::date));
        }
    }
    return found;
}

std::set<std::string> bills_with(u16 dbcur, DMA contract, const std::map<DMA, u16>& lots)
{
    std::set<std::string> numbers;
    const Record order(rcredf(dbcur, contract, rec::seed_po::file));
    for (const DMA address : links_in(order, rec::seed_po::documents)) {
        const Record bill(rcredf(dbcur, address, pi::file));
        if (!bill || fixget<u16>(bill, pi::status) & pi::f_void || !is_blank(fdget(bill, pi::paid_as, 1))) continue;
        for (u16 line = 1; line <= rllin(bill, pi::order); ++line)
            if (rlget(bill, pi::order, line) == contract && lots.contains(rlget(bill, pi::lot, line)) &&
                !(flags_on(bill, line) & f_not_here))
                numbers.insert(text_in(bill, pi::number));
    }
    return numbers;
}

// Documents that brought its seed, or told what that costs. Comes: some is being received.
static std::set<DMA> history_of(u16 dbcur, DMA stock, bool comes = false)
{
    if (!stock) return {};  // a line of words
    if (const Record lot(rcredf(dbcur, stock, rec::lot::file)); lot) return links_in(lot, rec::lot::history);
    std::set<DMA> documents;
    const std::vector<DMA> names = names_of(dbcur, stock);
    for (const DMA name : names)  // bags have no history
        for (Walk processes(dbcur, gbl->procix8[dbcur], name); const DMA process : processes) documents.insert(process);
    if (documents.empty() && !comes) return documents;  // of years of bills none needs to be read
    for (const DMA name : names)
        for (Walk bills(dbcur, gbl->piix3[dbcur], name); const DMA bill : bills) documents.insert(bill);
    return documents;
}

// One bag of so many may be missing, and it is the same delivery.
static bool is_like(i64 quantity, i64 other)
{
    constexpr i64 torn = 10;
    return std::abs(quantity - other) <= other / torn;
}

// By another scale.
static bool is_same(i64 quantity, i64 other)
{
    constexpr i64 rounding = 100;
    return std::abs(quantity - other) <= other / rounding;
}

// Bags that nobody had ordered may be anybody's, or have no bill at all: only just as many, within two months, are the same.
static bool is_same_bags(i64 quantity, u16 day, i64 other, u16 other_day)
{
    constexpr int between = 60;
    return quantity == other && std::abs(day - other_day) <= between;
}

static bool has_come_with_bill(MMD* process, u16 line)
{
    return CheckFlagString(fdget(process, ps::out_codes, line), "S");
}

bool was_counted_by_truck(u16 dbcur, DMA order, DMA stock, i64 quantity)
{
    return std::ranges::any_of(receivers_of(dbcur, order), [&](DMA address) {
        const Record receiver(rcred(dbcur, address));
        return std::ranges::any_of(loads_on(receiver, order), [&](const SeedMove& load) {
            return stock_of(dbcur, load.seed) == stock && has_come_with_bill(receiver, load.of.line) &&
                   std::abs(stocked(load) - quantity) <= quantity / 100;
        });
    });
}

std::set<std::string> receivers_billed_ahead(u16 dbcur, DMA lot)
{
    std::set<std::string> numbers;
    for (const DMA address : history_of(dbcur, lot)) {
        const Record process(rcredf(dbcur, address, ps::file));
        if (!process || !brings_crop(process) || fixget<u16>(process, ps::status) & brings_nothing) continue;
        for (u16 line = 1; line <= rllin(process, ps::out_lot); ++line)
            if (rlget(process, ps::out_lot, line) == lot && has_come_with_bill(process, line))
                numbers.insert(text_in(process, ps::number));
    }
    return numbers;
}

// Whoever has brought more since was asked, and knew of the bill: only what looks like its delivery is asked about again.
BilledAhead billed_ahead(u16 dbcur, const SeedMove& load, const std::set<DMA>& vendors, DMA receiver, i64 named,
                         DMA order, u16 load_day)
{
    struct Billed {
        std::string number;
        i64 quantity;
        u16 day;
        bool is_known = false;
    };
    const DMA stock = stock_of(dbcur, load.seed);
    std::vector<Billed> billed;
    i64 came = named;  // also of a bill that was made anew since
    const Record ordered(rcredf(dbcur, order, rec::seed_po::file));
    const auto add_bill = [&](MMD* bill) {
        const Record entry = entry_of(dbcur, bill);
        const u16 day = entry ? fixget<u16>(entry, rec::tj::date) : u16(0);
        const bool is_others = entry && !vendors.empty() && !vendors.contains(rlget(entry, rec::tj::name, 1));
        if (fixget<u16>(bill, pi::status) & pi::f_void || is_others) return;
        if (entry && ordered && day < fixget<u16>(ordered, rec::seed_po::date)) return;
        for (const SeedMove& line : seed_on(bill, seed_bought)) {
            const DMA billed_on = rlget(bill, pi::order, line.of.line);
            if (stock_of(dbcur, line.seed) != stock || (order && billed_on && billed_on != order)) continue;
            if (line.done.quantity > 0)
                billed.push_back({text_in(bill, pi::number), line.done.quantity, day});
            else
                came -= line.done.quantity;
        }
    };
    const auto add_receiver = [&](MMD* process) {
        if (!brings_crop(process) || fixget<u16>(process, ps::status) & brings_nothing) return;
        for (const SeedMove& line : seed_on(process, seed_made))
            if (stock_of(dbcur, line.seed) != stock)
                continue;
            else if (has_come_with_bill(process, line.of.line))
                came += stocked(line);
            else if (line.done.quantity > 0 && !rllin(process, ps::in_variety))
                for (Billed& one : billed) one.is_known = true;
    };
    for (const DMA address : history_of(dbcur, stock, true)) {  // as they were filed
        const Record document(address == receiver ? nullptr : rcred(dbcur, address));
        const int file = document ? document->MMD_RCD->RCD_fl : 0;
        if (file == ps::file) add_receiver(document);
        if (file == pi::file) add_bill(document);
    }
    const i64 quantity = stocked(load);
    BilledAhead ahead;
    for (Billed& one : billed) {
        const i64 part = std::min(one.quantity, came);
        one.quantity -= part;
        came -= part;
        if (!one.quantity || quantity <= 0 || (one.is_known && !is_like(one.quantity, quantity))) continue;
        if (!load.seed.lot && !order && !is_same_bags(one.quantity, one.day, quantity, load_day)) continue;
        ahead.bills.insert(one.number);
        ahead.quantity += one.quantity;
    }
    return ahead;
}

// What is a load on the one may be several lines on the other. Whoever has brought such a one since was asked: it is another
// load.
std::string came_otherwise(u16 dbcur, const SeedMove& load, std::span<const SeedMove> loads, u16 day, bool is_of_file,
                           DMA receiver, Meant& meant)
{
    constexpr int between = 7;  // days
    const i64 quantity = stocked(load);
    i64 with_others = 0;
    for (const SeedMove& one : loads)
        if (one.seed.lot == load.seed.lot) with_others += stocked(one);
    struct Other {
        Meant::key_type place;
        i64 quantity;
        std::string number;
    };
    std::vector<Other> others;
    for (const DMA address : history_of(dbcur, load.seed.lot)) {
        const Record process(rcredf(dbcur, address, ps::file));
        if (!process || !brings_crop(process) || fixget<u16>(process, ps::status) & brings_nothing ||
            rllin(process, ps::in_variety))
            continue;
        const Record journal = linked(dbcur, process, ps::gj);
        const bool is_its_way = (journal && !is_blank(fdget(journal, rec::seed_gj::file_mark, 1))) == is_of_file;
        const auto is_it = [&](u16 line, i64 its) {
            if (!is_like(its, quantity) && !is_like(its, with_others)) return false;
            if (is_its_way && !others.empty())
                others.pop_back();
            else if (!is_its_way && address != receiver)
                others.push_back({{address, line}, its, text_in(process, ps::number)});
            return true;
        };
        i64 all = 0;
        bool is_one_line = false;
        for (const SeedMove& one : seed_on(process, seed_made)) {
            const i64 its = stocked(one);
            if (one.seed.lot != load.seed.lot || its <= 0 ||
                std::abs(day_of_load(process, one.of.line) - day) > between)
                continue;
            all += its;
            is_one_line |= is_it(one.of.line, its);
        }
        if (!is_one_line && all) is_it(0, all);
    }
    std::erase_if(others, [&](const Other& other) {
        const auto its = meant.find(other.place);
        return its != meant.end() && quantity - (other.quantity - its->second) > quantity / 10;
    });
    if (others.empty()) return {};
    meant[others.back().place] += quantity;
    return others.back().number;
}

std::span<Unbilled> loads_meant(std::vector<Unbilled>& loads, i64 quantity, u16 day)
{
    const auto others = std::ranges::stable_partition(loads, [=](const Unbilled& load) {
        return !load.is_anybodys || is_same_bags(load.quantity, load.load.day, quantity, day);
    });
    const std::span its(loads.begin(), others.begin());
    const auto one = std::ranges::find(its, quantity, &Unbilled::quantity);
    return one == its.end() ? its : std::span(one, 1);
}

// What a bill has found otherwise than its receiver says goes with that bill: the rest costs what the receiver says.
static Unbilled take_part(Unbilled& load, i64 quantity)
{
    Unbilled part = load;
    if (quantity < load.quantity && !is_same(quantity, load.quantity)) {
        part.quantity = quantity;
        part.usual = share(load.usual, quantity, load.quantity);
        part.cents = load.cents - load.usual + part.usual;
    }
    load.quantity -= part.quantity;
    load.cents -= part.cents;
    load.usual -= part.usual;
    return part;
}

// It comes when the load did, and stands for itself: either may be void, or typed anew, while the other is there.
static When rest_of(When load)
{
    load.line += When::rests;
    return load;
}

std::string name_of_rest(const When& load) { return name_of_load(rest_of(load)); }

std::vector<BilledLoad> loads_on_bill(MMD* bill, u16 line)
{
    std::vector<BilledLoad> its;
    if (!bill || !(flags_on(bill, line) & f_received)) return its;
    std::istringstream taken(text_in(bill, pi::taken_back, line));
    for (const auto& [load, quantity] : came_of(bill, line)) {
        std::string cents;
        std::getline(taken, cents, ',');
        its.push_back({load, quantity, s8btd(cents.c_str())});
    }
    return its;
}

void remember_loads(MMD* bill, u16 line, std::span<const Unbilled> received)
{
    Came came;
    std::map<When, i64> taken;
    for (const Unbilled& part : received) {
        came[part.load] += part.quantity;
        taken[part.load] += part.cents;
    }
    std::string cents;
    for (const auto& [load, its] : taken) cents += (cents.empty() ? "" : ",") + std::to_string(its);
    fdput(bill, pi::ran_from, line, came_text(came).c_str());
    fdput(bill, pi::taken_back, line, cents.c_str());
}

namespace
{

// What a load that was billed is by now, and how much of each: itself; once it is void, what was typed in place of it, which
// has its name, or that of another one.
std::vector<std::pair<Unbilled*, i64>> standing_for(std::vector<Unbilled>& loads, const std::string& name, i64 quantity)
{
    const auto has_name = [&](const Unbilled& load) { return name_of_load(load.load) == name; };
    const bool is_replaced = std::ranges::any_of(loads, [&](const Unbilled& load) {
        const auto its = load.in_place_of.find(name);
        return its != load.in_place_of.end() && its->second > 0;
    });
    for (Unbilled& load : loads)
        if (has_name(load) && !load.in_place_of.contains(name) && (load.in_place_of.empty() || !is_replaced))
            return {{&load, quantity}};
    std::vector<std::pair<Unbilled*, i64>> all;
    const auto take = [&](Unbilled& load, i64& its) {
        const i64 part = is_like(its, quantity) ? its : std::min(its, quantity);
        its -= part;
        quantity -= part;
        if (part) all.emplace_back(&load, part);
    };
    const auto left_of = [&](const Unbilled& load) {
        i64 left = load.quantity;
        for (const auto& [one, part] : all) left -= one == &load ? part : 0;
        return left;
    };
    for (Unbilled& load : loads)
        if (const auto own = load.in_place_of.find(name); own != load.in_place_of.end() && quantity > 0)
            take(load, own->second);
    for (Unbilled& load : loads) {
        if (!has_name(load)) continue;
        for (auto& [other, its] : load.in_place_of)
            if (quantity > 0) take(load, its);
        if (i64 left = left_of(load); quantity > 0 && left > 0) take(load, left);
    }
    const When own = load_named(name, {});
    const auto rest_of = [&](const Unbilled& load) {  // which stands for no other one
        i64 rest = left_of(load);
        for (const auto& [other, its] : load.in_place_of) rest -= its;
        return rest;
    };
    const auto anew = std::ranges::find_if(loads, [&](const Unbilled& load) {  // before the other one was void
        const bool is_free = load.in_place_of.empty() ? !load.is_named && load.load > own : load.receiver > own.filed;
        return is_free && rest_of(load) > 0 && is_like(rest_of(load), quantity);
    });
    if (quantity > 0 && anew != loads.end()) {
        anew->is_named = true;
        all.emplace_back(&*anew, std::max(quantity, rest_of(*anew)));
    }
    return all;
}

struct BilledLine {  // seed that had come
    DMA bill, vendor;
    i64 more;  // than the loads have brought for which it was
    std::vector<BilledLoad> awaited;
    std::vector<std::pair<DMA, Billed::Part>> came = {};  // by its receiver
    std::vector<Unbilled> missing = {};                   // of the loads for which it was
    bool is_waiting = false;                              // on hold until its seed comes
    i64 for_others = 0;                                   // who share the contract
    When last = {};                                       // of the loads for which it was
};

struct Delivered {
    std::vector<Unbilled> loads;  // what no bill is for
    std::vector<BilledLine> bills;
};

void add_loads(u16 dbcur, std::vector<Unbilled>& loads, MMD* process, DMA stock)
{
    const bool has_no_cost = CheckFlagString(fdget(process, ps::codes, 1), "T");
    for (const SeedMove& load : seed_on(process, seed_made)) {
        const u16 line = load.of.line;
        const DMA contract = contract_of(process, line);
        if (stock_of(dbcur, load.seed) != stock || load.done.quantity <= 0 ||
            (!contract && rllin(process, ps::in_variety)))
            continue;
        const i64 cents = sum(load.done.worth);
        const UnitPrice cost(s8btd(fdget(process, ps::out_cost, line)));
        const When when = load_on(process, line);
        auto own = std::ranges::find_if(
            loads, [&](const Unbilled& one) { return one.load == when && one.receiver == load.of.document; });
        if (own == loads.end())
            own = loads.insert(own, {.receiver = load.of.document,
                                     .contract = contract,
                                     .load = when,
                                     .against = account_in(process, ps::out_offset, line),
                                     .is_anybodys = !contract && !load.seed.lot});
        own->quantity += load.done.quantity;
        own->came = own->quantity;
        own->cents += cents;
        own->usual += has_no_cost ? cents : price_of_all(cost, Quantity(s8btd(fdget(process, ps::out_quantity, line))));
        std::istringstream others(text_in(process, ps::in_place_of, line));
        i64 quantity = 0;
        for (std::string name; others >> name >> quantity;) own->in_place_of[name] += quantity;
    }
}

// What a vendor has credited since it never came, his bills aren't for any more.
void leave_credited(std::vector<BilledLine>& bills, DMA vendor, BilledLoad credited)
{
    const std::string name = name_of_load(credited.load);
    for (BilledLine& bill : bills)
        for (BilledLoad& part : bill.awaited) {
            if (bill.vendor != vendor || name_of_load(part.load) != name) continue;
            const i64 more = std::clamp<i64>(bill.more, 0, credited.quantity),
                      its = std::min(credited.quantity - more, part.quantity - 1);
            bill.more -= more;
            part.quantity -= its;
            credited.quantity -= more + its;
        }
}

// What has come since as the rest of a load that was billed: no bill has taken back what that had cost. How much is missing.
// Until December 2026 it had the name of that load.
i64 take_rest(std::vector<Unbilled>& loads, BilledLine& bill, Unbilled missing)
{
    for (Unbilled& load : loads) {
        auto its = load.in_place_of.find(name_of_rest(missing.load));
        if (its == load.in_place_of.end() && load.receiver != missing.receiver)
            its = load.in_place_of.find(name_of_load(missing.load));
        if (its == load.in_place_of.end() || !load.quantity) continue;
        const Unbilled rest = take_part(load, std::min(missing.quantity, its->second));
        load.cents += rest.cents;
        missing.quantity -= rest.quantity;
        bill.came.push_back({load.receiver, {rest.quantity, 0, name_of_load(load.load), its->first}});
    }
    return missing.quantity;
}

// A truck was misread, and the vendor has billed what came: what it lacks was on the others that he bills in part.
void take_from_others(std::vector<Unbilled>& loads, BilledLine& bill)
{
    for (Unbilled& missing : bill.missing) {
        const auto own = std::ranges::find(bill.came, name_of_load(missing.load),
                                           [](const auto& one) { return one.second.billed_as; });
        for (auto& [receiver, part] : bill.came)
            for (Unbilled& load : loads) {
                if (missing.quantity <= 0 || load.quantity <= 0 || name_of_load(load.load) != part.load) continue;
                Unbilled left = load;
                const Unbilled more = take_part(left, missing.quantity);
                if (more.cents > own->second.cents) continue;
                load = left;
                part.quantity += more.quantity;
                part.cents += more.cents;
                own->second.quantity -= more.quantity;
                own->second.cents -= more.cents;
                missing.quantity -= more.quantity;
            }
    }
    std::erase_if(bill.missing, [](const Unbilled& load) { return load.quantity <= 0; });
}

// without: a bill that is typed anew. now: what the loads of a receiver bring that is, by their names.
Delivered delivered(u16 dbcur, DMA stock, DMA without, const std::map<std::string, i64>& now = {})
{
    Delivered all;
    std::set<std::string> named;
    std::vector<std::pair<DMA, BilledLoad>> credited;  // by vendor
    for (const DMA address : history_of(dbcur, stock)) {
        const Record document(rcred(dbcur, address));
        const bool is_process = document && document->MMD_RCD->RCD_fl == ps::file;
        if (is_process && brings_crop(document) && !(fixget<u16>(document, ps::status) & brings_nothing))
            add_loads(dbcur, all.loads, document, stock);
        if (!document || is_process || fixget<u16>(document, pi::status) & pi::f_void) continue;
        const Record entry = entry_of(dbcur, document);
        for (const SeedMove& line : seed_on(document, seed_bought)) {
            if (stock_of(dbcur, line.seed) != stock) continue;
            const std::vector<BilledLoad> awaited = loads_on_bill(document, line.of.line);
            const bool is_waiting = waits(document, line.of.line);
            if (awaited.empty() && !is_waiting) continue;  // as of nearly all that is bought
            BilledLine billed{address, entry ? rlget(entry, rec::tj::name, 1) : 0, stocked(line), awaited};
            for (const BilledLoad& load : billed.awaited) {
                named.insert(name_of_load(load.load));
                billed.more -= load.quantity;
            }
            billed.is_waiting = is_waiting;
            billed.for_others = s8btd(fdget(document, pi::for_others, line.of.line));
            if (address == without) continue;
            if (line.quantity < 0 && !billed.is_waiting)
                for (const BilledLoad& load : billed.awaited) credited.emplace_back(billed.vendor, load);
            else
                all.bills.push_back(std::move(billed));
        }
    }
    for (Unbilled& load : all.loads) {
        const auto its = now.find(name_of_load(load.load));
        if (its != now.end() && load.in_place_of.empty()) load.quantity = its->second;
        load.is_named = named.contains(name_of_load(load.load));
    }
    for (const auto& [vendor, load] : credited) leave_credited(all.bills, vendor, load);
    for (BilledLine& bill : all.bills) {
        if (!bill.awaited.empty()) bill.last = bill.awaited.back().load;
        for (BilledLoad& part : bill.awaited)
            for (const auto& [load, quantity] : standing_for(all.loads, name_of_load(part.load), part.quantity)) {
                const i64 its = std::min(quantity, part.quantity), cents = share(part.cents, its, part.quantity);
                part.quantity -= its;
                part.cents -= cents;
                const Unbilled taken = take_part(*load, quantity);
                load->cents += taken.cents - cents;  // it has taken back just that
                Unbilled rest{load->receiver, load->contract, part.load, its - taken.quantity};
                if (rest.quantity > 0) rest.quantity = take_rest(all.loads, bill, rest);
                if (rest.quantity > 0) bill.missing.push_back(rest);
                bill.came.push_back({load->receiver, {its, cents, name_of_load(load->load), name_of_load(part.load)}});
            }
        std::erase_if(bill.awaited, [](const BilledLoad& part) { return !part.quantity; });
    }
    if (!without && all.bills.size() == 1)  // else another one may be for them
        take_from_others(all.loads, all.bills[0]);
    for (BilledLine& bill : all.bills) {  // what no other one names
        const When last = bill.last;
        for (auto& [receiver, part] : bill.came)
            for (Unbilled& load : all.loads)
                if (bill.more > 0 && load.quantity > 0 && load.receiver == receiver &&
                    name_of_load(load.load) == part.load) {
                    const Unbilled more = take_part(load, bill.more);
                    load.cents += more.cents;
                    part.quantity += more.quantity;
                    bill.more -= more.quantity;
                }
        if (bill.more <= 0 || (bill.awaited.empty() && bill.came.empty())) continue;
        Unbilled rest{.load = last, .quantity = bill.more};
        if (!bill.came.empty()) rest.receiver = bill.came.back().first;
        if (!bill.came.empty())
            rest.contract = std::ranges::find(all.loads, rest.receiver, &Unbilled::receiver)->contract;
        bill.more = rest.quantity = take_rest(all.loads, bill, rest);
        if (bill.more > 0 && !bill.awaited.empty())
            bill.awaited.push_back({rest_of(last), std::exchange(bill.more, 0), 0});
        else if (bill.more > 0)
            bill.missing.push_back(rest);
    }
    return all;
}

}  // namespace

// So much more of its truck. How much that has.
static i64 take_more(std::vector<Unbilled>& loads, Unbilled& part, i64 quantity)
{
    i64 taken = 0;
    for (Unbilled& load : loads)
        if (taken < quantity && load.quantity > 0 && load.load == part.load) {
            const Unbilled more = take_part(load, quantity - taken);
            taken += more.quantity;
            part.quantity += more.quantity;
            part.cents += more.cents;
        }
    return taken;
}

std::vector<Unbilled> take_billed(std::vector<Unbilled>& loads, i64 quantity, std::span<const BilledLoad> before,
                                  bool stands)
{
    std::vector<Unbilled> taken;
    Unbilled elsewhere;  // since it was void, other bills are for so much of its loads
    std::vector<i64> lacking;  // of what is taken
    const bool has_others = std::ranges::any_of(loads, [](const auto& load) { return load.came != load.quantity; });
    i64 all = 0;
    for (const BilledLoad& part : before) all += part.quantity;
    if (is_same(quantity, all)) quantity = std::max(quantity, all);
    for (const BilledLoad& part : before)  // a void bill isn't in its lot's history
        for (Unbilled& load : loads) load.is_named |= load.load == part.load;
    // Corrected to less, it is for what is there, and not for what a void receiver had brought.
    std::vector<BilledLoad> parts(before.begin(), before.end());
    std::ranges::stable_partition(parts, [&](const BilledLoad& part) {
        const std::string name = name_of_load(part.load);
        return std::ranges::any_of(loads, [&](const Unbilled& load) {
            return name_of_load(load.load) == name || load.in_place_of.contains(name);
        });
    });
    const auto same = std::ranges::find(parts, quantity, &BilledLoad::quantity);
    for (const BilledLoad& part : same == parts.end() ? std::span(parts) : std::span(same, 1)) {
        i64 left = std::min(part.quantity, quantity);
        quantity -= left;
        for (const auto& [load, its] : standing_for(loads, name_of_load(part.load), left)) {
            const i64 by_others = stands ? 0 : load->came - load->quantity;
            taken.push_back(take_part(*load, its));
            if (stands && load->quantity && its == part.quantity && taken.back().quantity == its)
                load->cents += std::exchange(taken.back().cents, part.cents) - part.cents;
            const i64 others = std::clamp<i64>(std::min(its, left) - taken.back().quantity, 0, by_others);
            lacking.resize(taken.size());
            lacking.back() = std::min(its, left) - others - taken.back().quantity;
            taken.back().quantity = std::min(its, left) - others;
            left -= taken.back().quantity + others;
            if (others) elsewhere = {.load = part.load, .quantity = elsewhere.quantity + others};
        }
        if (left > 0) taken.push_back({.load = part.load, .quantity = left});  // its receiver is void
    }
    if (stands && has_others) lacking.clear();
    for (size_t at = 0; at < lacking.size(); ++at)  // as take_from_others
        for (Unbilled& part : taken) {
            const i64 more = take_more(loads, part, lacking[at]);
            lacking[at] -= more;
            taken[at].quantity -= more;
        }
    for (Unbilled& part : taken) quantity -= take_more(loads, part, quantity);
    for (size_t at = 0, last = taken.size(); at < last; ++at)
        for (Unbilled& load : loads)
            if (quantity > 0 && load.quantity > 0 && load.load == rest_of(taken[at].load)) {
                taken.push_back(take_part(load, quantity));
                quantity -= taken.back().quantity;
            }
    for (Unbilled& load : loads)
        if (elsewhere.quantity > 0 && load.quantity > 0) {
            taken.push_back(take_part(load, elsewhere.quantity));
            elsewhere.quantity -= taken.back().quantity;
        }
    if (elsewhere.quantity > 0) taken.push_back(elsewhere);
    return taken;
}

std::vector<Unbilled> take_unbilled(std::vector<Unbilled>& loads, i64 quantity, u16 day)
{
    std::vector<Unbilled> taken;
    const i64 billed = quantity;
    i64 came = 0;
    for (Unbilled& load : loads_meant(loads, quantity, day)) {
        if (load.quantity <= 0 || quantity <= 0) continue;
        came += load.quantity;
        taken.push_back(take_part(load, is_same(billed, came) ? load.quantity : quantity));
        quantity -= taken.back().quantity;
    }
    return taken;
}

std::vector<Unbilled> unbilled_loads(u16 dbcur, DMA stock, DMA bill, DMA vendor)
{
    std::vector<Unbilled> loads = delivered(dbcur, stock, bill).loads;
    std::erase_if(loads, [&](const Unbilled& load) {
        const Record contract(rcredf(dbcur, load.contract, rec::seed_po::file));
        return contract && vendor && !links_in(contract, rec::seed_po::vendor).contains(vendor);
    });
    return loads;
}

DMA brought_by(u16 dbcur, DMA address)
{
    const Record receiver(rcredf(dbcur, address, ps::file)),
        document = receiver ? linked(dbcur, receiver, ps::gj) : Record(),
        entry = document ? entry_of(dbcur, document) : Record();
    return entry ? rlget(entry, rec::tj::name, 1) : 0;
}

std::string still_to_pay(u16 dbcur, DMA lot)
{
    const auto growers_wait = reinterpret_cast<bool (*)(DMA, DMA)>(krt_find("settleup", "waits_for_money"));
    std::set<std::string> receivers;
    for (const Unbilled& load : unbilled_loads(dbcur, lot, 0, 0)) {
        const Record order(rcredf(dbcur, load.contract, rec::seed_po::file));
        const bool is_grown = order && CheckFlagString(fdget(order, rec::seed_po::codes, 1), "5");
        if (is_grown && load.quantity > 0 && growers_wait && growers_wait(load.contract, lot))
            return "Growers have delivered it and wait for their money";
        if (is_grown || load.quantity <= 0) continue;
        if (order || load.cents || brought_by(dbcur, load.receiver))  // own produce has no bill
            receivers.insert(text_in(Record(rcred(dbcur, load.receiver)), ps::number));
    }
    return receivers.empty() ? "" : "No bill has come yet for its seed of receiver " + CostRuns::named(receivers);
}

Missing missing_of(u16 dbcur, DMA lot, DMA without, const std::set<DMA>& vendors)
{
    Missing missing;
    for (BilledLine& bill : delivered(dbcur, lot, without).bills) {
        if (!vendors.empty() && !vendors.contains(bill.vendor)) continue;
        i64 came = 0;
        for (const auto& [receiver, part] : bill.came) came += part.quantity;
        std::erase_if(bill.missing, [came](const Unbilled& load) { return is_rounding(load.quantity, came); });
        if (bill.is_waiting) missing.waiting += bill.more;
        for (const BilledLoad& load : bill.awaited) missing.awaited += load.quantity;
        for (const Unbilled& load : bill.missing) missing.quantity += load.quantity;
        std::ranges::copy(bill.missing, std::back_inserter(missing.loads));
        if (bill.is_waiting || !bill.missing.empty())
            missing.bills.insert(text_in(Record(rcred(dbcur, bill.bill)), pi::number));
    }
    return missing;
}

// More was billed than had come: that bill has said what the rest costs.
std::optional<Missing> agreed_rest(u16 dbcur, DMA lot, i64 quantity, const std::set<DMA>& vendors, DMA receiver)
{
    const Missing missing = missing_of(dbcur, lot, 0, vendors);
    const auto is_own = [receiver](const Unbilled& load) { return load.receiver == receiver; };
    const i64 rest = quantity - missing.awaited;
    if (rest <= quantity / 10 || rest - missing.quantity > missing.quantity / 10 ||
        std::ranges::any_of(missing.loads, is_own))
        return {};
    const std::string text = "Is this the seed of " + CostRuns::named(missing.bills) +
                             " that was missing?\rAfter No another bill comes for it";
    return yesno(MSGF_BOX | MSGF_QUESTION, text.c_str()) & 0xFF ? std::optional(missing) : std::nullopt;
}

Billed billed_of(u16 dbcur, DMA lot, DMA receiver, const std::set<DMA>& vendors, const std::map<std::string, i64>& now)
{
    Billed billed;
    for (const BilledLine& bill : delivered(dbcur, lot, 0, now).bills) {
        bool is_its = false;
        for (const auto& [by, part] : bill.came)
            if (by == receiver) billed.loads.push_back(part), is_its = true;
        if (is_its) billed.more += std::max<i64>(bill.more, 0);
        if (vendors.empty() || vendors.contains(bill.vendor))
            for (const BilledLoad& part : bill.awaited) {
                const std::string load = name_of_load(part.load);
                auto its = std::ranges::find(billed.awaited, load, &Billed::Part::load);  // other bills are for it, too
                if (its == billed.awaited.end()) its = billed.awaited.insert(its, {.load = load});
                its->quantity += part.quantity;
                its->cents += part.cents;
                is_its = true;
            }
        if (is_its) billed.bills.insert(text_in(Record(rcred(dbcur, bill.bill)), pi::number));
    }
    return billed;
}

std::set<std::string> bills_left(u16 dbcur, DMA lot, const std::set<std::string>& loads, DMA document)
{
    std::set<std::string> numbers;
    if (loads.empty()) return numbers;
    for (const BilledLine& bill : delivered(dbcur, lot, document).bills)
        for (const auto& [receiver, part] : bill.came)
            if (loads.contains(part.load)) numbers.insert(text_in(Record(rcred(dbcur, bill.bill)), pi::number));
    const auto leaves = [&](const auto& load) { return loads.contains(name_of_load(load.first)); };
    const bool nothing_is_left = std::ranges::all_of(CostRuns(dbcur).came_to({0, lot}), leaves);
    for (const DMA address : history_of(dbcur, lot)) {
        const Record bill(address == document ? nullptr : rcredf(dbcur, address, pi::file));
        if (!bill || fixget<u16>(bill, pi::status) & pi::f_void || !is_blank(fdget(bill, pi::paid_as, 1))) continue;
        for (u16 line = 1; line <= rllin(bill, pi::lot); ++line) {
            const bool is_freight = (flags_on(bill, line) & (f_not_here | f_received)) == f_not_here;
            if (rlget(bill, pi::lot, line) == lot && is_freight &&  // whose bill was first has named no load
                (nothing_is_left || std::ranges::any_of(came_of(bill, line), leaves)))
                numbers.insert(text_in(bill, pi::number));
        }
    }
    return numbers;
}

std::string tell_to_correct(const std::set<std::string>& bills)
{
    if (bills.empty()) return {};
    const bool is_one = bills.size() == 1;
    return (is_one ? "The bill for this seed, " : "The bills for this seed, ") + CostRuns::named(bills) +
           (is_one ? ", stands" : ", stand") + ". Unless it comes into the same lot after all, correct " +
           (is_one ? "that bill, too." : "them, too.") +
           " If it came with another receiver already, type its price on the bill once more, and file that.";
}

Billed::Part Billed::take(const std::string& name, i64 quantity, bool is_last)
{
    Part all;
    const auto name_it = [&](const std::string& billed, i64 its) {
        all.load += (all.load.empty() ? "" : " ") + billed + " " + std::to_string(its);
    };
    const auto take = [&](Part& from, bool whole) {
        const i64 left = quantity - all.quantity;
        Part part = from;
        if (!whole && left < from.quantity) part = {left, share(from.cents, left, from.quantity)};
        from.quantity -= part.quantity;
        from.cents -= part.cents;
        all.quantity += part.quantity;
        all.cents += part.cents;
        return part.quantity;
    };
    const auto is_it = [&](const Part& load) { return load.load == name; };
    if (std::ranges::any_of(loads, is_it)) {
        for (Part& own : loads)
            if (is_it(own)) name_it(own.billed_as, take(own, is_last));
        const i64 anew = std::clamp<i64>(quantity - all.quantity, 0, more);
        more -= anew;
        all.quantity += anew;
        if (is_last && is_same(all.quantity, quantity)) all.quantity = quantity;
        return all;
    }
    std::ranges::stable_partition(awaited, [&](const Part& bill) { return bill.quantity == quantity; });
    std::ranges::stable_partition(awaited, is_it);  // itself, before it was void
    for (Part& bill : awaited) {
        if (all.quantity >= quantity || !bill.quantity) continue;
        const i64 left = quantity - all.quantity;
        const bool is_less = is_it(bill) && bill.quantity > left,  // it was counted anew, or goes on on the next line
            is_all = (is_last || !is_it(bill)) && (is_less || is_like(bill.quantity, left));
        const i64 its = std::max(take(bill, is_all), is_all ? left : 0);
        name_it(bill.load, its);
        if (is_all) all.quantity = std::max(all.quantity, quantity);
    }
    return all;
}

// Lots of which growers have billed what had come by a receiver.
static std::set<DMA> lots_billed(u16 dbcur, const std::set<DMA>& growers)
{
    std::set<DMA> lots;
    for (const DMA grower : growers)
        for (Walk his(dbcur, gbl->tjix3[dbcur], u16(TJ_PURCHASE), grower); const DMA at : his) {
            const Record entry(rcred(dbcur, at)),
                bill(entry ? rcredf(dbcur, rlget(entry, rec::tj::document, 1), pi::file) : nullptr);
            if (!bill || fixget<u16>(bill, pi::status) & pi::f_void) continue;
            for (u16 line = 1; line <= rllin(bill, pi::lot); ++line)
                if (!loads_on_bill(bill, line).empty()) lots.insert(rlget(bill, pi::lot, line));
        }
    return lots;
}

static i64 part_of(const GrowerShare& grower, i64 whole)
{
    return share(whole, grower.share ? grower.share : whole_share, whole_share);
}

namespace
{
struct Load {  // of a contract, into one lot
    DMA receiver;
    i64 came, cents;
};
}  // namespace

static std::vector<Load> loads_into(u16 dbcur, DMA contract, DMA lot)
{
    std::vector<Load> loads;
    for (const DMA address : receivers_of(dbcur, contract)) {
        Load load{address, 0, 0};
        for (const SeedMove& one : loads_on(Record(rcred(dbcur, address)), contract))
            if (one.seed.lot == lot) load.came += one.done.quantity, load.cents += sum(one.done.worth);
        if (load.came > 0) loads.push_back(load);
    }
    return loads;
}

static i64 part_of(std::span<const GrowerShare> growers, DMA name, i64 whole)
{
    i64 his = 0;
    for (const GrowerShare& one : growers)
        if (one.name == name) his += part_of(one, whole);
    return his;
}

namespace
{

constexpr i64 rounded_pound = 1000;  // one of so many is nothing

// What has come on a contract into one lot, and what those who share it had of that by bills and by statements.
class Crop
{
public:
    Crop(u16 dbcur, MMD* contract, DMA lot, DMA without = 0);
    i64 part_of(DMA name) const;
    i64 billed(DMA name) const { return billed_.contains(name) ? billed_.at(name).quantity : 0; }
    i64 unpaid(DMA name, u16 since = harvest_advance) const  // by bills, and by statements of that kind or a later one
    {
        return part_of(name) - billed(name) - stated_to(name, since).quantity;
    }
    i64 for_others(DMA vendor, std::span<const Unbilled> billed) const;
    std::map<DMA, BilledShares::Part> parts_billed(DMA name) const;  // by receiver
    i64 cost_unbilled(DMA name) const;                               // of his part, which no bill has taken back

    const std::set<DMA> names;
    const std::vector<GrowersStatement> statements;

private:
    struct Stated {
        i64 quantity = 0;
        std::set<DMA> receivers = {};
    };
    Stated stated_to(DMA name, u16 since = harvest_advance) const;
    void add_bills(DMA without);

    struct Billed {
        i64 quantity = 0, cents = 0;  // that the bills have taken back

        Billed take(i64 its)
        {
            const Billed part{its, share(cents, its, quantity)};
            quantity -= part.quantity;
            cents -= part.cents;
            return part;
        }
        void add(const Billed& more) { quantity += more.quantity, cents += more.cents; }
    };

    const u16 dbcur_;
    const DMA contract_, lot_;
    const std::vector<GrowerShare> growers_;
    const std::vector<Load> loads_;
    std::map<DMA, Billed> billed_;
};

Crop::Crop(u16 dbcur, MMD* contract, DMA lot, DMA without)
    : names(links_in(contract, rec::seed_po::vendor)),
      statements(statements_on(dbcur, contract)),
      dbcur_(dbcur),
      contract_(contract->MMD_RCD->RCD_mlDMA),
      lot_(lot),
      growers_(growers_on(contract)),
      loads_(loads_into(dbcur, contract_, lot))
{
    add_bills(without);
}

i64 Crop::part_of(DMA name) const
{
    i64 his = 0;
    for (const Load& load : loads_) his += seed::part_of(growers_, name, load.came);
    return his;
}

// Which truck a bill names says nothing: it takes what is left of the oldest one, also where that is a landlord's.
void Crop::add_bills(DMA without)
{
    std::map<DMA, Billed> others;  // by who was paid for them
    for (const BilledLine& bill : delivered(dbcur_, lot_, without).bills) {
        Billed all;
        for (const auto& [receiver, part] : bill.came)
            if (std::ranges::count(loads_, receiver, &Load::receiver)) all.add({part.quantity, part.cents});
        others[bill.vendor].add(all.take(std::min(all.quantity, bill.for_others)));
        billed_[bill.vendor].add(all);
    }
    for (auto& [vendor, its] : billed_) {
        const i64 more = its.quantity - std::min(its.quantity, part_of(vendor));
        if (is_like(its.quantity, its.quantity - more))
            its.quantity -= more;
        else
            others[vendor].add(its.take(more));
    }
    for (auto& [vendor, theirs] : others) {
        std::map<DMA, i64> left;
        i64 all = 0;
        for (const DMA name : names)
            if (name != vendor) all += left[name] = part_of(name) - billed(name);
        const i64 quantity = theirs.quantity;
        for (const auto& [name, its] : left) billed_[name].add(theirs.take(std::min(its, share(quantity, its, all))));
    }
}

// A later advance, or the settlement, is for what earlier ones were for, too.
Crop::Stated Crop::stated_to(DMA name, u16 since) const
{
    Stated all;
    for (const GrowersStatement& one : statements) {
        if (one.payee != name || one.kind < since || std::ranges::includes(all.receivers, one.paid_for)) continue;
        const Record statement(rcred(dbcur_, one.address));
        i64 quantity = 0;
        for (const SeedMove& line : seed_on(statement, seed_bought))
            if (line.seed.lot == lot_ && rlget(statement, pi::order, line.of.line) == contract_)
                quantity += stocked(line);
        if (quantity) all.receivers.insert(one.paid_for.begin(), one.paid_for.end());
        all.quantity += quantity;
    }
    return all;
}

// Whoever sends a bill is paid by it for what is his, also where that was advanced. Only where it is for more does it pay
// others: for whole trucks, or for what goes beyond all that is his.
i64 Crop::for_others(DMA vendor, std::span<const Unbilled> billed) const
{
    i64 quantity = 0, came = 0, theirs = 0;
    std::set<DMA> trucks;
    for (const Unbilled& part : billed) {
        quantity += part.quantity;
        const auto load = std::ranges::find(loads_, part.receiver, &Load::receiver);
        if (load == loads_.end() || !trucks.insert(load->receiver).second) continue;
        came += load->came;
        theirs += load->came - seed::part_of(growers_, vendor, load->came);
    }
    const i64 left = part_of(vendor) - this->billed(vendor), own = unpaid(vendor, members_settlement);
    if (quantity <= own || is_same(quantity, own)) return 0;
    return std::max(is_same(quantity, came) ? std::min(theirs, quantity - own) : 0,
                    is_like(quantity, left) ? 0 : std::max<i64>(quantity - left, 0));
}

// The oldest truck first; what statements have paid of one, no bill has.
std::map<DMA, BilledShares::Part> Crop::parts_billed(DMA name) const
{
    const Stated stated = stated_to(name);
    std::map<DMA, BilledShares::Part> parts;
    i64 left = billed(name), beside = -stated.quantity;
    for (const Load& load : loads_) {
        parts[load.receiver] = {0, seed::part_of(growers_, name, load.came)};
        if (stated.receivers.contains(load.receiver)) beside += parts[load.receiver].his;
    }
    const auto spread = [&](bool is_stated, i64 most) {
        for (const Load& load : loads_) {
            if (stated.receivers.contains(load.receiver) != is_stated) continue;
            BilledShares::Part& part = parts[load.receiver];
            const i64 its = std::min({left, most, part.his - part.billed});
            part.billed += its;
            left -= its;
            most -= its;
        }
    };
    spread(true, std::max<i64>(beside, 0));
    spread(false, left);
    spread(true, left);
    for (auto& [receiver, part] : parts)
        if (part.billed >= part.his - part.his / rounded_pound) part.billed = part.his;
    std::erase_if(parts, [](const auto& one) { return one.second.billed <= one.second.his / rounded_pound; });
    // Other trucks may have come since he was paid for it: what they cost, his bills haven't taken back.
    i64 more = billed_.contains(name) ? billed_.at(name).cents : 0;
    for (const Load& load : loads_)
        if (const auto its = parts.find(load.receiver); its != parts.end()) {
            BilledShares::Part& part = its->second;
            part.cost = seed::part_of(growers_, name, load.cents);
            part.taken_back = share(part.cost, part.billed, part.his);
            more -= part.taken_back;
        }
    for (auto& [receiver, part] : std::views::reverse(parts))
        if (part.cost) part.taken_back += std::exchange(more, 0);
    return parts;
}

i64 Crop::cost_unbilled(DMA name) const
{
    const std::map<DMA, BilledShares::Part> parts = parts_billed(name);
    i64 cents = 0;
    for (const Load& load : loads_) {
        const auto its = parts.find(load.receiver);
        const i64 his = seed::part_of(growers_, name, load.cents);
        cents += its == parts.end() ? his : his - its->second.taken_back;
    }
    return cents;
}

}  // namespace

// Null: nobody shares it.
static Record shared_contract(u16 dbcur, std::span<const Unbilled> received)
{
    const auto known = std::ranges::find_if(received, [](const Unbilled& part) { return part.contract != 0; });
    Record contract(known == received.end() ? nullptr : rcredf(dbcur, known->contract, rec::seed_po::file));
    return contract && links_in(contract, rec::seed_po::vendor).size() > 1 ? std::move(contract) : Record();
}

void remember_others_billed(u16 dbcur, BillLine now, BillLine before, DMA vendor, std::span<const Unbilled> received)
{
    const auto [bill, line] = now;
    i64 others = 0;
    if (before.bill && before.line && came_of(before.bill, before.line) == came_of(bill, line))
        others = s8btd(fdget(before.bill, pi::for_others, before.line));  // what has come since changes nothing
    else if (const Record contract = shared_contract(dbcur, received); contract)
        others =
            Crop(dbcur, contract, rlget(bill, pi::lot, line), bill->MMD_RCD->RCD_mlDMA).for_others(vendor, received);
    fdput(bill, pi::for_others, line, others ? std::to_string(others).c_str() : "");
}

i64 part_unbilled(u16 dbcur, const OwnBill& bill, std::span<const Unbilled> loads)
{
    const Record contract = shared_contract(dbcur, loads);
    if (!contract) return 0;
    const Crop crop(dbcur, contract, bill.lot, bill.address);
    return crop.part_of(bill.vendor) - crop.billed(bill.vendor);
}

void leave_cost_to_others(u16 dbcur, const OwnBill& bill, std::span<const Unbilled> left, std::vector<Unbilled>& taken)
{
    const Record contract = shared_contract(dbcur, taken);
    if (!contract) return;
    const Crop crop(dbcur, contract, bill.lot, bill.address);
    const auto is_on_it = [&](const Unbilled& load) { return load.contract == contract->MMD_RCD->RCD_mlDMA; };
    i64 quantity = 0, cents = 0;  // that others would lack
    for (const DMA name : crop.names)
        if (name != bill.vendor) quantity += crop.part_of(name) - crop.billed(name), cents += crop.cost_unbilled(name);
    for (const Unbilled& load : left)
        if (is_on_it(load)) quantity -= load.quantity, cents -= load.cents;
    if (-quantity > crop.part_of(bill.vendor) / rounded_pound) return;  // some of it is his
    std::vector<Unbilled> billed = unbilled_loads(dbcur, bill.lot, bill.address, bill.vendor);
    for (size_t at = 0; at < left.size(); ++at) billed[at].quantity -= left[at].quantity;
    std::erase_if(billed, [&](const Unbilled& load) { return !load.quantity || !is_on_it(load); });
    if (crop.for_others(bill.vendor, billed)) return;
    for (Unbilled& part : std::views::reverse(taken)) {
        const i64 its = std::min(cents, std::max<i64>(part.cents, 0));
        part.cents -= its;
        cents -= its;
    }
    taken.back().cents -= cents;  // an earlier bill of his has taken too much
}

BilledShares::BilledShares(u16 dbcur, MMD* contract) : contract_(contract->MMD_RCD->RCD_mlDMA)
{
    for (const DMA lot : lots_billed(dbcur, links_in(contract, rec::seed_po::vendor))) {
        const Crop crop(dbcur, contract, lot);
        for (const DMA name : crop.names)
            for (const auto& [receiver, part] : crop.parts_billed(name)) all[{name, receiver, lot}] = part;
    }
}

i64 BilledShares::unpaid(const BilledShare& whose, i64 whole) const
{
    const auto its = all.find(whose);
    return its == all.end() ? whole : whole - share(whole, its->second.billed, its->second.his);
}

i64 BilledShares::not_taken_back(const BilledShare& whose, i64 whole) const
{
    const auto its = all.find(whose);
    return its == all.end() ? whole : whole - share(whole, its->second.taken_back, its->second.cost);
}

bool BilledShares::has_all(DMA payee, MMD* receiver) const
{
    if (all.empty() || !receiver) return false;
    const std::vector<SeedMove> loads = loads_on(receiver, contract_);
    return !loads.empty() && std::ranges::all_of(loads, [&](const SeedMove& load) {
        const auto its = all.find({payee, load.of.document, load.seed.lot});
        return its != all.end() && its->second.is_all();
    });
}

// Older statements don't name them: a settlement was for all, an advance for what had come by its day.
static std::set<DMA> receivers_then(u16 dbcur, MMD* statement)
{
    if (const DMA one = rlget(statement, pi::receiver, 1)) return {one};
    const bool settles = !is_advance(u16(sbtol(fdget(statement, pi::paid_as, 1))));
    const Record entry = entry_of(dbcur, statement);
    const u16 day = entry ? fixget<u16>(entry, rec::tj::date) : u16(0);
    std::set<DMA> then;
    for (const DMA contract : links_in(statement, pi::order))
        for (const DMA address : receivers_of(dbcur, contract))
            if (settles || fixget<u16>(Record(rcred(dbcur, address)), ps::date) <= day) then.insert(address);
    return then;
}

std::set<DMA> receivers_paid(u16 dbcur, MMD* statement)
{
    const std::set<DMA> named = links_in(statement, pi::paid_for);
    return named.empty() ? receivers_then(dbcur, statement) : named;
}

std::vector<GrowersStatement> statements_on(u16 dbcur, MMD* contract)
{
    std::vector<GrowersStatement> all;
    for (u16 line = 1; line <= rllin(contract, rec::seed_po::documents); ++line) {
        const DMA address = rlget(contract, rec::seed_po::documents, line);
        const Record statement(rcredf(dbcur, address, pi::file));
        const u16 kind = statement ? u16(sbtol(fdget(statement, pi::paid_as, 1))) : u16(0);
        if (!kind || fixget<u16>(statement, pi::status) & pi::f_void) continue;
        if (const Record entry = entry_of(dbcur, statement); entry)
            all.push_back({address, rlget(entry, rec::tj::name, 1), kind,
                           -posted_amount({statement, entry}, pi::total_entry, 1), rlget(statement, pi::receiver, 1),
                           receivers_paid(dbcur, statement)});
    }
    return all;
}

std::string numbers_of(u16 dbcur, std::span<const GrowersStatement> statements)
{
    std::string numbers;
    for (const GrowersStatement& one : std::views::reverse(statements))
        numbers += (numbers.empty() ? "" : ", ") + text_in(Record(rcred(dbcur, one.address)), pi::number);
    return numbers;
}

std::string statements_for(u16 dbcur, DMA vendor, std::span<const Unbilled> loads)
{
    std::map<std::pair<DMA, DMA>, std::vector<Unbilled>> billed;  // by contract and lot
    for (const Unbilled& load : loads) {
        const Record receiver(rcred(dbcur, load.receiver));
        if (!receiver || !load.contract) continue;
        const std::vector<SeedMove> its = loads_on(receiver, load.contract);
        const auto own =
            std::ranges::find_if(its, [&](const SeedMove& one) { return load_on(receiver, one.of.line) == load.load; });
        if (own != its.end()) billed[{load.contract, own->seed.lot}].push_back(load);
    }
    std::map<DMA, GrowersStatement> found;
    for (const auto& [from, its] : billed) {
        const Record contract(rcredf(dbcur, from.first, rec::seed_po::file));
        if (!contract) continue;
        const Crop crop(dbcur, contract, from.second);
        const i64 theirs = crop.for_others(vendor, its);
        i64 own = -theirs, others = 0;
        for (const Unbilled& load : its) own += load.quantity;
        for (const DMA name : crop.names)
            if (name != vendor) others += std::max<i64>(crop.unpaid(name), 0);
        const auto covers = [](i64 left, i64 billed) { return is_like(std::clamp<i64>(left, 0, billed), billed); };
        const bool is_his = !covers(crop.unpaid(vendor), own);
        if (!is_his && covers(others, theirs)) continue;
        for (const GrowersStatement& one : crop.statements)
            if ((one.payee == vendor) == is_his) found.emplace(one.address, one);
    }
    std::vector<GrowersStatement> all;
    for (const auto& [address, one] : found) all.insert(all.begin(), one);
    return numbers_of(dbcur, all);
}

bool leaves_as_settled(const std::string& numbers, const std::string& verb)
{
    const std::string text = "Growers were settled with by " + numbers + ", which stays as it is - " + verb + " anyway";
    return !numbers.empty() && !user_agrees(text.c_str());
}

}  // namespace seed
