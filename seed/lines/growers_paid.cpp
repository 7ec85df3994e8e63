// Which loads growers were paid for.
#include "growers_paid.h"
#include <ranges>
#include "bought_seed.h"
#include "growers.h"
#include "varieties.h"
#include "walk.h"
#include "../../document/posted.h"
#include "rec/lot.h"
#include "rec/process.h"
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

static std::set<DMA> history_of(u16 dbcur, DMA lot)  // documents that brought its seed, or told what that costs
{
    const Record record(rcredf(dbcur, lot, rec::lot::file));
    return record ? links_in(record, rec::lot::history) : std::set<DMA>();
}

constexpr i64 torn = 10;  // one bag of so many may be missing, and it is the same delivery

static bool has_come_with_bill(MMD* process, u16 line)
{
    return CheckFlagString(fdget(process, ps::out_codes, line), "S");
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
BilledAhead billed_ahead(u16 dbcur, const SeedMove& load, const std::set<DMA>& vendors, DMA receiver)
{
    struct Billed {
        std::string number;
        i64 quantity;
        bool is_known = false;
    };
    std::vector<Billed> billed;
    i64 came = 0;  // also of a bill that was made anew since
    const auto add_bill = [&](MMD* bill) {
        const Record entry = vendors.empty() ? Record() : entry_of(dbcur, bill);
        if (fixget<u16>(bill, pi::status) & pi::f_void || (entry && !vendors.contains(rlget(entry, rec::tj::name, 1))))
            return;
        for (const SeedMove& line : seed_on(bill, seed_bought))
            if (line.seed.lot == load.seed.lot && line.done.quantity > 0)
                billed.push_back({text_in(bill, pi::number), line.done.quantity});
            else if (line.seed.lot == load.seed.lot)
                came -= line.done.quantity;
    };
    const auto add_receiver = [&](MMD* process) {
        if (!brings_crop(process) || fixget<u16>(process, ps::status) & brings_nothing) return;
        for (const SeedMove& line : seed_on(process, seed_made))
            if (line.seed.lot != load.seed.lot)
                continue;
            else if (has_come_with_bill(process, line.of.line))
                came += converted(line.seed, line.quantity, line.measure, {}).value_or(0);
            else if (line.done.quantity > 0 && !rllin(process, ps::in_variety))
                for (Billed& one : billed) one.is_known = true;
    };
    for (const DMA address : history_of(dbcur, load.seed.lot)) {  // as they were filed
        const Record document(address == receiver ? nullptr : rcred(dbcur, address));
        if (document) document->MMD_RCD->RCD_fl == ps::file ? add_receiver(document) : add_bill(document);
    }
    const i64 quantity = converted(load.seed, load.quantity, load.measure, {}).value_or(0);
    BilledAhead ahead;
    for (Billed& one : billed) {
        const i64 part = std::min(one.quantity, came);
        one.quantity -= part;
        came -= part;
        const bool is_like = std::abs(one.quantity - quantity) <= quantity / torn;
        if (!one.quantity || quantity <= 0 || (one.is_known && !is_like)) continue;
        ahead.bills.insert(one.number);
        ahead.quantity += one.quantity;
    }
    return ahead;
}

std::span<Unbilled> loads_meant(std::vector<Unbilled>& loads, i64 quantity)
{
    const auto one = std::ranges::find(loads, quantity, &Unbilled::quantity);
    return one == loads.end() ? std::span(loads) : std::span(one, 1);
}

// What a bill has found otherwise than its receiver says goes with that bill: the rest costs what the receiver says.
static Unbilled take_part(Unbilled& load, i64 quantity)
{
    Unbilled part = load;
    part.quantity = std::clamp<i64>(quantity, 0, load.quantity);
    if (!part.quantity) return part;
    part.usual = share(load.usual, part.quantity, load.quantity);
    part.cents = load.cents - load.usual + part.usual;
    load.quantity -= part.quantity;
    load.cents -= part.cents;
    load.usual -= part.usual;
    return part;
}

namespace
{

std::map<std::string, i64> loads_of_bill(MMD* bill, DMA lot)
{
    std::map<std::string, i64> its;
    for (u16 line = 1; bill && line <= rllin(bill, pi::lot); ++line)
        if (rlget(bill, pi::lot, line) == lot && flags_on(bill, line) & f_received)
            for (const auto& [load, quantity] : came_of(bill, line))
                if (load.filed) its[name_of_load(load)] = quantity;
    return its;
}

struct Taken {
    std::vector<Unbilled> parts;
    i64 awaited = 0;  // since its receivers are void
    std::string void_load = {};
};

Taken take_of_bill(std::vector<Unbilled>& loads, DMA lot, i64 quantity, MMD* bill)
{
    Taken taken;
    const auto take = [&](Unbilled& load, i64 most) {
        const Unbilled part = take_part(load, std::min(quantity, most));
        if (part.quantity) taken.parts.push_back(part);
        quantity -= part.quantity;
        return part.quantity;
    };
    std::map<std::string, i64> its = loads_of_bill(bill, lot);
    if (its.empty()) {
        for (Unbilled& load : loads_meant(loads, quantity)) take(load, quantity);
        return taken;
    }
    const std::map<std::string, i64> all = its;
    i64 more = quantity;
    for (const auto& [load, part] : all) more -= part;
    for (Unbilled& load : loads)
        if (const auto own = its.find(name_of_load(load.load)); own != its.end()) {
            take(load, own->second);
            if (more > 0) more -= take(load, more);
            its.erase(own);
        }
    for (const auto& [load, part] : its) taken.awaited += part;
    if (its.empty()) return taken;
    taken.void_load = its.begin()->first;
    i64& left = taken.awaited;
    for (Unbilled& load : loads) {  // typed anew
        const size_t space = load.in_place_of.find(' ');
        if (space != load.in_place_of.npos && all.contains(load.in_place_of.substr(0, space)))
            left -= take(load, s8btd(load.in_place_of.c_str() + space + 1));
    }
    const auto is_like = [&](const Unbilled& load) {  // before the other one was void
        return load.in_place_of.empty() && std::abs(load.quantity - left) <= left / torn;
    };
    if (const auto anew = std::ranges::find_if(loads, is_like); left > 0 && anew != loads.end())
        left -= take(*anew, std::max(left, anew->quantity));
    if (left <= quantity / torn) left = 0;  // nobody waits for the last bag
    return taken;
}

struct BilledLot {  // seed that had come
    DMA bill, vendor;
    i64 quantity = 0, cents = 0;
};
struct Delivered {
    std::vector<Unbilled> loads;
    std::vector<BilledLot> bills;
};

Delivered delivered(u16 dbcur, DMA lot, DMA without)
{
    Delivered all;
    for (const DMA address : history_of(dbcur, lot)) {
        const Record document(address == without ? nullptr : rcred(dbcur, address));
        const bool is_process = document && document->MMD_RCD->RCD_fl == ps::file;
        if (is_process && brings_crop(document) && !(fixget<u16>(document, ps::status) & brings_nothing)) {
            const bool has_no_cost = CheckFlagString(fdget(document, ps::codes, 1), "T");
            for (const SeedMove& load : seed_on(document, seed_made)) {
                const u16 line = load.of.line;
                const DMA contract = contract_of(document, line);
                if (load.seed.lot != lot || load.done.quantity <= 0 || (!contract && rllin(document, ps::in_variety)))
                    continue;
                const i64 cents = sum(load.done.worth),
                          usual = price_of_all(UnitPrice(s8btd(fdget(document, ps::out_cost, line))),
                                               Quantity(s8btd(fdget(document, ps::out_quantity, line))));
                all.loads.push_back({address, contract, load_on(document, line), load.done.quantity, cents,
                                     account_in(document, ps::out_offset, line), has_no_cost ? cents : usual,
                                     text_in(document, ps::in_place_of, line)});
            }
        } else if (document && !is_process && !(fixget<u16>(document, pi::status) & pi::f_void)) {
            const Record entry = entry_of(dbcur, document);
            BilledLot billed{address, entry ? rlget(entry, rec::tj::name, 1) : 0};
            for (const SeedMove& line : seed_on(document, seed_bought)) {
                if (line.seed.lot != lot || !(flags_on(document, line.of.line) & f_received)) continue;
                billed.quantity += converted(line.seed, line.quantity, line.measure, {}).value_or(0);
                billed.cents += posted_amount({document, entry}, pi::variance_entry, line.of.line);
            }
            if (billed.quantity) all.bills.push_back(billed);
        }
    }
    return all;
}

}  // namespace

std::vector<Unbilled> take_billed(std::vector<Unbilled>& loads, DMA lot, i64 quantity, MMD* bill)
{
    return take_of_bill(loads, lot, quantity, bill).parts;
}

std::vector<Unbilled> unbilled_loads(u16 dbcur, DMA lot, DMA bill, DMA vendor)
{
    auto [loads, bills] = delivered(dbcur, lot, bill);
    for (const BilledLot& one : bills) take_billed(loads, lot, one.quantity, Record(rcred(dbcur, one.bill)));
    std::erase_if(loads, [&](const Unbilled& load) {
        const Record contract(rcredf(dbcur, load.contract, rec::seed_po::file));
        return contract && !links_in(contract, rec::seed_po::vendor).contains(vendor);
    });
    return loads;
}

Billed billed_of(u16 dbcur, DMA lot, DMA receiver, const std::set<DMA>& vendors)
{
    Billed billed;
    double standard = 0;
    const bool has_standard = GetStandardCost(0, lot, &standard);  // then it comes at that, and its bill says the rest
    auto [loads, bills] = delivered(dbcur, lot, 0);
    for (const BilledLot& its : bills) {
        const Record bill(rcred(dbcur, its.bill));
        const auto [parts, awaited, void_load] = take_of_bill(loads, lot, its.quantity, bill);
        Billed::Part rest{its.quantity - awaited, its.cents};
        bool is_its = false;
        for (const Unbilled& part : parts) {
            rest.quantity -= part.quantity;
            rest.cents -= part.cents;
            if (part.receiver != receiver) continue;
            is_its = true;
            billed.loads.push_back({part.quantity, part.cents, name_of_load(part.load)});
        }
        const bool is_awaited = awaited > 0 && !has_standard && (vendors.empty() || vendors.contains(its.vendor));
        if (is_its) billed.more += std::max<i64>(rest.quantity, 0);
        if (is_awaited) billed.awaited.push_back({awaited, rest.cents, void_load});
        if (is_its || is_awaited) billed.bills.insert(text_in(bill, pi::number));
    }
    return billed;
}

Billed::Part Billed::take(const std::string& name, i64 quantity, bool is_last)
{
    Part all;
    const auto take = [&](Part& from, bool whole) {
        const i64 left = quantity - all.quantity;
        Part part = from;
        if (!whole && left < from.quantity) part = {left, share(from.cents, left, from.quantity)};
        from.quantity -= part.quantity;
        from.cents -= part.cents;
        all.quantity += part.quantity;
        all.cents += part.cents;
    };
    const auto is_it = [&](const Part& load) { return load.load == name; };
    if (std::ranges::any_of(loads, is_it)) {
        for (Part& own : loads)
            if (is_it(own)) take(own, is_last);
        const i64 anew = std::clamp<i64>(quantity - all.quantity, 0, more);
        more -= anew;
        all.quantity += anew;
        return all;
    }
    for (Part& bill : awaited) {
        if (all.quantity >= quantity || !bill.quantity) continue;
        const bool is_like = std::abs(bill.quantity - quantity) <= quantity / torn;  // nobody waits for the last bag
        take(bill, is_like);
        all.load = bill.load;
        if (is_like) all.quantity = quantity;
    }
    return all;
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

bool leaves_as_settled(const std::string& numbers, const std::string& verb)
{
    const std::string text = "Growers were settled with by " + numbers + ", which stays as it is - " + verb + " anyway";
    return !numbers.empty() && !user_agrees(text.c_str());
}

}  // namespace seed
