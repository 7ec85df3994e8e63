// Which loads growers were paid for.
#include "growers_paid.h"
#include <ranges>
#include <sstream>
#include "growers.h"
#include "moving_average.h"
#include "operation.h"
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
    const Operation done = Operation::of(process);
    return done.receives && !done.leaves_contracts;
}

constexpr u16 brings_nothing = ps::f_void | ps::f_commits_only | ps::f_template;

bool has_brought_crop(MMD* process)
{
    return brings_crop(process) && !(fixget<u16>(process, ps::status) & brings_nothing);
}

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

bool has_bill(u16 dbcur, DMA lot, DMA receiver)
{
    return std::ranges::any_of(Deliveries(dbcur, lot).all, [&](const Delivery& one) {
        return !one.bills.empty() && std::ranges::count(one.loads, receiver, &Load::receiver);
    });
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
    for (const Load& load : Deliveries(dbcur, lot).unbilled(0)) {
        const Record order(rcredf(dbcur, load.contract, rec::seed_po::file));
        const bool is_grown = order && CheckFlagString(fdget(order, rec::seed_po::codes, 1), "5");
        if (is_grown && load.quantity > 0 && growers_wait && growers_wait(load.contract, lot))
            return "Growers have delivered it and wait for their money";
        if (is_grown || load.quantity <= 0) continue;
        if (order || load.cents || brought_by(dbcur, load.receiver))  // own produce has no bill
            receivers.insert(text_in(Record(rcred(dbcur, load.receiver)), ps::number));
    }
    return receivers.empty() ? "" : "No bill has come yet for its seed of receiver " + named(receivers);
}

std::set<std::string> bills_left(u16 dbcur, DMA lot, const std::set<std::string>& loads, DMA document)
{
    std::set<std::string> numbers;
    if (loads.empty()) return numbers;
    for (const Delivery& its : Deliveries(dbcur, lot).all)
        if (std::ranges::any_of(its.loads, [&](const Load& one) { return loads.contains(name_of_load(one.when)); }))
            for (const Billed& bill : its.bills)
                if (bill.bill != document) numbers.insert(text_in(Record(rcred(dbcur, bill.bill)), pi::number));
    const auto leaves = [&](const auto& load) { return loads.contains(name_of_load(load.first)); };
    const bool nothing_is_left = std::ranges::all_of(came_to(dbcur, {0, lot}), leaves);
    for (const DMA address : history_of(dbcur, lot)) {
        const Record bill(address == document ? nullptr : rcredf(dbcur, address, pi::file));
        if (!bill || fixget<u16>(bill, pi::status) & pi::f_void || !is_blank(fdget(bill, pi::paid_as, 1))) continue;
        for (u16 line = 1; line <= rllin(bill, pi::lot); ++line) {
            const bool is_freight = (flags_on(bill, line) & (f_not_here | f_received)) == f_not_here;
            if (rlget(bill, pi::lot, line) == lot && is_freight &&  // whose bill was first has named no load
                (nothing_is_left || std::ranges::any_of(loads_paid(bill, line), leaves)))
                numbers.insert(text_in(bill, pi::number));
        }
    }
    return numbers;
}

std::string tell_to_correct(const std::set<std::string>& bills)
{
    if (bills.empty()) return {};
    const bool is_one = bills.size() == 1;
    return (is_one ? "The bill for this seed, " : "The bills for this seed, ") + named(bills) +
           (is_one ? ", stands" : ", stand") + ". Unless it comes into the same lot after all, correct " +
           (is_one ? "that bill, too." : "them, too.") +
           " If it came with another receiver already, type its price on the bill once more, and file that.";
}

std::vector<GrowersStatement> statements_on(u16 dbcur, MMD* contract, DMA payee)
{
    std::vector<GrowersStatement> all;
    for (u16 line = 1; line <= rllin(contract, rec::seed_po::documents); ++line) {
        const DMA address = rlget(contract, rec::seed_po::documents, line);
        const Record statement(rcredf(dbcur, address, pi::file));
        const u16 kind = statement ? u16(sbtol(fdget(statement, pi::paid_as, 1))) : u16(0);
        if (!kind || fixget<u16>(statement, pi::status) & pi::f_void) continue;
        const Record entry = entry_of(dbcur, statement);
        const DMA own = entry ? rlget(entry, rec::tj::name, 1) : 0;
        if (own && (!payee || own == payee))
            all.push_back({address, own, kind, -posted_amount({statement, entry}, pi::total_entry, 1),
                           rlget(statement, pi::receiver, 1), links_in(statement, pi::paid_for)});
    }
    return all;
}

HadOn::HadOn(u16 dbcur, MMD* contract) : HadOn(statements_on(dbcur, contract))
{
    const DMA address = contract->MMD_RCD->RCD_mlDMA;
    std::map<DMA, Delivery> lots;  // brought on this contract, which are few of all that a lot has seen
    for (const DMA receiver : receivers_of(dbcur, address))
        for (const SeedMove& load : loads_on(Record(rcred(dbcur, receiver)), address))
            if (load.done.quantity > 0)
                lots[stock_of(dbcur, load.seed)].loads.push_back({.receiver = receiver,
                                                                  .contract = address,
                                                                  .lot = load.seed.lot,
                                                                  .line = load.of.line,
                                                                  .quantity = load.done.quantity,
                                                                  .cents = sum(load.done.worth)});
    for (auto& [lot, own] : lots) {
        own.growers = growers_on(contract);
        if (bills_for(dbcur, lot).empty())
            add(own, address);
        else
            for (const Delivery& its : Deliveries(dbcur, lot).all) add(its, address);
    }
}

HadOn::HadOn(u16 dbcur, const Delivery& its)
    : HadOn(its.growers.empty() || its.loads.empty()
                ? std::vector<GrowersStatement>()
                : statements_on(dbcur, Record(rcred(dbcur, its.loads[0].contract))))
{
    if (!its.loads.empty()) add(its, its.loads[0].contract);
}

// Also for what turned out to be another contract's.
HadOn::HadOn(std::vector<GrowersStatement> all) : statements(std::move(all))
{
    for (const GrowersStatement& one : statements)
        for (const DMA receiver : one.paid_for) {
            u16& stated = stated_[{one.payee, receiver}];
            stated = std::max(stated, one.kind);
        }
}

void HadOn::add(const Delivery& its, DMA contract)
{
    for (const DMA payee : its.payees()) {
        const std::vector<LoadPart> left = its.unbilled(payee);
        for (size_t at = 0; at < left.size(); ++at) {
            const Load& load = its.loads[at];
            if (load.contract != contract) continue;
            Had& had = all_[{payee, load.receiver, load.lot}];
            const i64 his = its.part(payee, load.quantity);
            had.his += his;
            had.billed += his - left[at].quantity;
            had.cost_left += left[at].cents;
            had.line = had.line ? std::min(had.line, load.line) : load.line;
            had.shares = its.part(payee, whole_share);
            has_bills |= !its.bills.empty();
        }
    }
}

Had HadOn::of(DMA payee, DMA receiver, DMA lot) const
{
    Had all;
    for (auto at = all_.lower_bound({payee, receiver, lot}); at != all_.end(); ++at) {
        const auto& [who, by, into] = at->first;
        if (who != payee || by != receiver || (lot && into != lot)) break;
        const Had& one = at->second;
        all.his += one.his;
        all.billed += one.billed;
        all.cost_left += one.cost_left;
        all.line = one.line;
        all.shares = one.shares;
    }
    all.stated = stated(payee, receiver);
    return all;
}

u16 HadOn::stated(DMA payee, DMA receiver) const
{
    const auto its = stated_.find({payee, receiver});
    return its == stated_.end() ? u16(0) : its->second;
}

i64 HadOn::left(DMA payee, u16 kind) const
{
    i64 all = 0;
    for (const auto& [load, had] : all_)
        if (const auto& [who, receiver, lot] = load; who == payee && (!kind || stated(who, receiver) < kind))
            all += had.his - had.billed;
    return all;
}

std::string numbers_of(u16 dbcur, std::span<const GrowersStatement> statements)
{
    std::string numbers;
    for (const GrowersStatement& one : std::views::reverse(statements))
        numbers += (numbers.empty() ? "" : ", ") + text_in(Record(rcred(dbcur, one.address)), pi::number);
    return numbers;
}

void put_paid_last(u16 dbcur, DMA payee, std::vector<Load>& loads)
{
    std::map<DMA, std::set<DMA>> paid;  // receivers, by contract
    for (const Load& load : loads)
        if (const auto [its, is_new] = paid.try_emplace(load.contract); is_new && load.contract)
            for (const GrowersStatement& one : statements_on(dbcur, Record(rcred(dbcur, load.contract)), payee))
                its->second.insert(one.paid_for.begin(), one.paid_for.end());
    std::ranges::stable_partition(loads,
                                  [&](const Load& load) { return !paid[load.contract].contains(load.receiver); });
}

// Whoever sends a bill is paid by it for what is his, also where that was advanced. Only where it is for more does it pay
// others: for whole trucks, or for what goes beyond all that is his.
i64 for_others(u16 dbcur, const Delivery& its, const Billed& bill)
{
    if (its.growers.size() < 2) return 0;
    i64 came = 0, theirs = 0;
    for (const Load& load : its.loads)
        if (bill.receivers.contains(load.receiver))
            came += load.quantity, theirs += load.quantity - its.part(bill.vendor, load.quantity);
    const HadOn had(dbcur, its);
    const i64 quantity = bill.quantity, left = had.left(bill.vendor), own = had.left(bill.vendor, members_settlement);
    if (quantity <= own || is_same(quantity, own)) return 0;
    return std::max(is_same(quantity, came) ? std::min(theirs, quantity - own) : 0,
                    is_like(quantity, left) ? 0 : std::max<i64>(quantity - left, 0));
}

std::string statements_for(u16 dbcur, DMA lot, const Billed& more)
{
    Deliveries all(dbcur, lot);
    const Delivery& its = all.of(more);
    const HadOn had(dbcur, its);
    const i64 theirs = for_others(dbcur, its, more);
    i64 others = 0;
    for (const DMA name : its.payees())
        if (name != more.vendor) others += had.left(name, harvest_advance);
    const auto covers = [](i64 left, i64 billed) { return is_like(std::min(left, billed), billed); };
    const bool is_his = !covers(had.left(more.vendor, harvest_advance), more.quantity - theirs);
    if (!is_his && covers(others, theirs)) return {};
    std::vector<GrowersStatement> found = had.statements;
    std::erase_if(found, [&](const GrowersStatement& one) { return (one.payee == more.vendor) != is_his; });
    return numbers_of(dbcur, found);
}

bool leaves_as_settled(const std::string& numbers, const std::string& verb)
{
    const std::string text = "Growers were settled with by " + numbers + ", which stays as it is - " + verb + " anyway";
    return !numbers.empty() && !user_agrees(text.c_str());
}

}  // namespace seed
