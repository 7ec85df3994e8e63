// Which bills are for which receivers.
#include "deliveries.h"
#include <numeric>
#include <ranges>
#include <sstream>
#include "growers_paid.h"
#include "moving_average.h"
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

bool is_like(i64 quantity, i64 other)
{
    constexpr i64 torn = 10;
    return std::abs(quantity - other) <= other / torn;
}

bool is_same(i64 quantity, i64 other)
{
    constexpr i64 rounding = 100;
    return std::abs(quantity - other) <= other / rounding;
}

std::set<DMA> history_of(u16 dbcur, DMA stock)
{
    if (!stock) return {};  // a line of words
    if (const Record lot(rcredf(dbcur, stock, rec::lot::file)); lot) return links_in(lot, rec::lot::history);
    std::set<DMA> documents;
    for (const DMA name : names_of(dbcur, stock))  // bags have no history
        for (MMD* const index : {gbl->procix8[dbcur], gbl->piix3[dbcur]})
            for (Walk all(dbcur, index, name); const DMA document : all) documents.insert(document);
    return documents;
}

std::set<DMA> receivers_on(u16 dbcur, const std::string& numbers)
{
    std::set<DMA> receivers;
    std::istringstream all(numbers);
    for (std::string one; std::getline(all, one, ',');) {
        std::erase(one, ' ');
        if (const DMA at = one.empty() ? 0 : find_text(dbcur, gbl->procix1[dbcur], one.c_str())) receivers.insert(at);
    }
    return receivers;
}

u32 flags_on(MMD* bill, u16 line)
{
    return fixget<u16>(bill, pi::status) | u32(fixget<u16>(bill, pi::status_high)) << 16 |
           btflag(text_in(bill, pi::line_flags, line).c_str());
}

// Worth that came before its seed would make what is there cost many times as much. What growers got is for seed that came.
bool waits(MMD* bill, u16 line)
{
    const u32 flags = flags_on(bill, line);
    return flags & receives_nothing && !(flags & f_not_here) && is_blank(fdget(bill, pi::paid_as, 1));
}

i64 Billed::cents() const
{
    i64 sum = 0;
    for (const auto& [load, part] : loads) sum += part.cents;
    return sum;
}

BilledLines billed_on(u16 dbcur, MMD* bill)
{
    BilledLines lines;
    const Record entry = bill ? entry_of(dbcur, bill) : Record();
    for (const SeedMove& move : bill ? seed_on(bill, seed_bought) : std::vector<SeedMove>()) {
        const u16 line = move.of.line;
        if (!(flags_on(bill, line) & f_received) || waits(bill, line)) continue;
        Billed& its = lines[line];
        its = {.bill = bill->MMD_RCD->RCD_mlDMA,
               .vendor = entry ? rlget(entry, rec::tj::name, 1) : 0,
               .line = line,
               .receivers = receivers_on(dbcur, text_in(bill, pi::receivers, line)),
               .quantity = stocked(move),
               .for_others = s8btd(fdget(bill, pi::for_others, line))};
        for (const auto& [load, quantity] : loads_paid(bill, line)) its.loads[load].quantity = quantity;
        for (const auto& [load, cents] : taken_back(bill, line)) its.loads[load].cents = cents;
    }
    return lines;
}

void remember(MMD* bill, u16 line, const Billed& its)
{
    Came came, costs;
    for (const auto& [load, part] : its.loads) {
        came[load] = part.quantity;
        costs[load] = part.cents;
    }
    fdput(bill, pi::loads, line, came_text(came, costs).c_str());
    fdput(bill, pi::for_others, line, its.for_others ? std::to_string(its.for_others).c_str() : "");
}

// ---- What belongs together

i64 Delivery::waiting() const
{
    i64 cents = 0;
    for (const Load& load : loads) cents += load.cents;
    for (const Billed& bill : bills) cents -= bill.cents();
    return cents;
}

i64 Delivery::waiting(const Load& load) const
{
    i64 cents = load.cents;
    for (const Billed& bill : bills)
        if (const auto its = bill.loads.find(load.when); its != bill.loads.end()) cents -= its->second.cents;
    return cents;
}

GL Delivery::account() const
{
    const auto own = std::ranges::find_if(loads, [](const Load& load) { return load.cents != 0; });
    return own != loads.end() ? own->against : loads.empty() ? GL{} : loads.back().against;
}

i64 Delivery::missing() const
{
    i64 came = 0, billed = 0;
    for (const Load& load : loads) came += load.quantity;
    for (const Billed& bill : bills) billed += bill.quantity;
    return is_same(came, billed) ? 0 : std::max<i64>(billed - came, 0);
}

std::optional<When> Delivery::awaited() const
{
    When last;
    for (const Billed& bill : bills)
        for (const auto& [load, part] : bill.loads)
            if (last = load; !std::ranges::count(loads, load, &Load::when)) return load;
    return missing() ? std::optional(last) : std::nullopt;
}

std::set<DMA> Delivery::payees() const
{
    std::set<DMA> names{0};
    for (const GrowerShare& one : growers) names.insert(one.name);
    return names;
}

// Each part ends where the next one begins, so nothing is rounded away.
i64 Delivery::part(DMA payee, i64 whole) const
{
    i64 his = 0, all = 0;
    i32 until = 0;
    for (const GrowerShare& one : growers) {
        until += one.share || growers.size() > 1 ? one.share : whole_share;
        const i64 its = share(whole, until, whole_share) - all;
        all += its;
        if (one.name == payee) his += its;
    }
    return payee ? his : whole - all;
}

// How much of a payee's part a bill pays: its vendor's own, and what is others' only where it is for more.
i64 Delivery::paid_by(const Billed& bill, DMA payee) const
{
    const DMA own = payees().contains(bill.vendor) ? bill.vendor : 0;
    if (payee == own) return bill.quantity - bill.for_others;
    return share(bill.for_others, part(payee, whole_share), whole_share - part(own, whole_share));
}

// A bill pays for its own loads, the first ones first. What it is for beyond them came with others that belong together.
// What is credited is open again on the last load.
std::vector<i64> Delivery::unpaid(DMA payee) const
{
    if (loads.empty()) return {};
    std::vector<i64> his;
    for (const Load& load : loads) his.push_back(part(payee, load.quantity));
    std::vector<i64> left = his;
    const auto pay = [&](i64 billed, auto&& is_its) {  // answers what goes beyond these loads
        for (size_t at = 0; at < loads.size(); ++at)
            if (const i64 paid = is_its(loads[at]) ? std::clamp<i64>(billed, 0, left[at]) : 0)
                left[at] -= paid, billed -= paid;
        return billed;
    };
    i64 beyond = 0;
    for (const Billed& bill : bills)
        beyond += pay(paid_by(bill, payee), [&](const Load& load) { return bill.receivers.contains(load.receiver); });
    beyond = pay(beyond, [](const Load&) { return true; });
    if (beyond < 0) left.back() = std::min(left.back() - beyond, his.back());
    // So little was only weighed on another scale: nobody bills that. Half of a load is a rest.
    const i64 all = std::accumulate(his.begin(), his.end(), i64(0)),
              open = std::accumulate(left.begin(), left.end(), i64(0));
    if (is_same(all - open, all) && open * 2 < std::ranges::min(his)) std::ranges::fill(left, 0);
    return left;
}

std::vector<LoadPart> Delivery::unbilled(DMA payee) const
{
    std::vector<LoadPart> parts;
    for (const i64 quantity : unpaid(payee)) {
        const Load& load = loads[parts.size()];
        const i64 cents = part(payee, bills.empty() ? load.cents : load.usual);
        parts.push_back({quantity, share(cents, quantity, part(payee, load.quantity))});
    }
    return parts;
}

std::vector<LoadPart> Delivery::unbilled() const
{
    std::vector<LoadPart> all(loads.size());
    for (const DMA payee : payees()) {
        const std::vector<LoadPart> his = unbilled(payee);
        for (size_t at = 0; at < all.size(); ++at) all[at].quantity += his[at].quantity, all[at].cents += his[at].cents;
    }
    return all;
}

static i64 cents_of(std::span<const LoadPart> parts)
{
    i64 cents = 0;
    for (const LoadPart& one : parts) cents += one.cents;
    return cents;
}

bool Delivery::is_billed() const
{
    return !bills.empty() && std::ranges::all_of(unbilled(), [](const LoadPart& one) { return !one.quantity; });
}

std::string Delivery::numbers(u16 dbcur) const
{
    std::set<std::string> all;
    for (const Billed& bill : bills) all.insert(text_in(Record(rcred(dbcur, bill.bill)), pi::number));
    return named(all);
}

// ---- What is on file

// Both are listed by the names of the variety, and by the lot where there is one.
template <class Add>
static void under_names(u16 dbcur, DMA stock, Add&& add)
{
    const Record lot(rcredf(dbcur, stock, rec::lot::file));
    for (const DMA name : names_of(dbcur, lot ? rlget(lot, rec::lot::variety, 1) : stock)) add(name, lot ? stock : 0);
}

std::set<DMA> bills_for(u16 dbcur, DMA stock)
{
    std::set<DMA> bills;
    under_names(dbcur, stock, [&](DMA name, DMA lot) {
        for (const DMA bill : Walk(dbcur, gbl->piix6[dbcur], name, lot)) bills.insert(bill);
    });
    return bills;
}

static std::set<DMA> receivers_into(u16 dbcur, DMA stock)
{
    std::set<DMA> receivers;
    under_names(dbcur, stock, [&](DMA name, DMA lot) {
        for (const DMA one : lot ? Walk(dbcur, gbl->procix7[dbcur], name, lot) : Walk(dbcur, gbl->procix8[dbcur], name))
            receivers.insert(one);
    });
    return receivers;
}

Deliveries::Deliveries(u16 dbcur, DMA stock, DMA typed, std::span<const Waiting> naming) : dbcur_(dbcur), stock_(stock)
{
    std::set<DMA> documents = bills_for(dbcur, stock);
    documents.merge(receivers_into(dbcur, stock));
    for (const DMA address : documents) {
        const Record document(address == typed ? nullptr : rcred(dbcur, address));
        if (!document) continue;
        if (document->MMD_RCD->RCD_fl != ps::file)
            add_bill(document, typed, naming);
        else if (has_brought_crop(document))
            add_loads(document);
    }
    for (Delivery& one : all) std::ranges::stable_sort(one.loads, {}, &Load::when);
}

Delivery& Deliveries::join(const std::set<DMA>& ties)
{
    Delivery* own = nullptr;
    for (const DMA tie : ties) {
        const auto known = tied_.find(tie);
        Delivery* const other = known == tied_.end() ? own : known->second;
        if (!own) own = other;
        if (other == own) continue;
        std::ranges::move(other->loads, std::back_inserter(own->loads));
        std::ranges::move(other->bills, std::back_inserter(own->bills));
        if (own->growers.empty()) own->growers = other->growers;
        for (auto& [document, its] : tied_)
            if (its == other) its = own;
        std::erase_if(all, [other](const Delivery& one) { return &one == other; });
    }
    if (!own) own = &all.emplace_back();
    for (const DMA tie : ties) tied_[tie] = own;
    return *own;
}

std::set<DMA> Deliveries::ties_of(const Load& load)
{
    const auto [known, is_new] = orders_.try_emplace(load.contract);
    if (const Record order(is_new ? rcredf(dbcur_, load.contract, rec::seed_po::file) : nullptr); order) {
        known->second.vendors = links_in(order, rec::seed_po::vendor);
        if (CheckFlagString(fdget(order, rec::seed_po::codes, 1), "5")) known->second.growers = growers_on(order);
    }
    if (known->second.growers.empty()) return {load.receiver};
    return {load.receiver, load.contract};
}

void Deliveries::add_loads(MMD* process)
{
    const bool has_no_cost = CheckFlagString(fdget(process, ps::codes, 1), "T");
    std::vector<Load> loads;
    for (const SeedMove& load : seed_on(process, seed_made)) {
        const u16 line = load.of.line;
        const DMA contract = contract_of(process, line);
        const bool is_made_here = !contract && rllin(process, ps::in_variety);  // of other seed: nobody bills it
        if (stock_of(dbcur_, load.seed) != stock_ || load.done.quantity <= 0 || is_made_here) continue;
        const When when = load_on(process, line);
        auto own = std::ranges::find(loads, when, &Load::when);
        if (own == loads.end())
            own = loads.insert(own, {.receiver = load.of.document,
                                     .contract = contract,
                                     .lot = load.seed.lot,
                                     .line = line,
                                     .when = when,
                                     .against = account_in(process, ps::out_offset, line),
                                     .is_anybodys = !contract && !load.seed.lot});
        const i64 cents = sum(load.done.worth);
        const UnitPrice cost(s8btd(fdget(process, ps::out_cost, line)));
        own->quantity += load.done.quantity;
        own->cents += cents;
        own->usual += has_no_cost ? cents : price_of_all(cost, Quantity(s8btd(fdget(process, ps::out_quantity, line))));
    }
    for (const Load& load : loads) of({&load, 1}).loads.push_back(load);
}

void Deliveries::add_bill(MMD* bill, DMA typed, std::span<const Waiting> naming)
{
    if (fixget<u16>(bill, pi::status) & pi::f_void) return;
    for (auto& [line, its] : billed_on(dbcur_, bill)) {
        if (stock_of(dbcur_, {rlget(bill, pi::variety, line), rlget(bill, pi::lot, line)}) != stock_) continue;
        if (std::ranges::any_of(naming, [&](const Waiting& one) { return one.bill == its.bill && one.line == line; }))
            its.receivers.insert(typed);
        join(its.receivers).bills.push_back(std::move(its));
    }
}

// ---- What is typed

Delivery& Deliveries::of(const Billed& its) { return join(its.receivers); }

// All that waits on the account, but for what no bill is for yet.
void Deliveries::take_back(Billed& its)
{
    Delivery& delivery = join(its.receivers);
    const std::vector<LoadPart> before = delivery.unbilled();
    delivery.bills.push_back(its);
    const std::vector<LoadPart> after = delivery.unbilled();
    for (size_t at = 0; at < delivery.loads.size(); ++at) {
        const Load& load = delivery.loads[at];
        const i64 quantity = before[at].quantity - after[at].quantity;
        if (!quantity) continue;
        LoadPart& part = its.loads[load.when];
        part.quantity += quantity;
        part.cents += delivery.waiting(load) - after[at].cents;
        its.came += quantity;
    }
    if (!delivery.loads.empty()) {  // what is weighed otherwise by now, or paid already, is the last one's
        if (its.loads.empty()) its.loads[delivery.loads.back().when].quantity = std::abs(its.quantity);
        its.loads.rbegin()->second.cents += delivery.waiting() - cents_of(after) - its.cents();
    }
    its.against = delivery.account();
    its.missing = std::min(delivery.missing(), its.quantity);
    delivery.bills.back() = its;
}

Delivery& Deliveries::of(std::span<const Load> own)
{
    std::set<DMA> ties;
    for (const Load& load : own) ties.merge(ties_of(load));
    Delivery& delivery = join(ties);
    if (delivery.growers.empty() && !own.empty()) delivery.growers = orders_[own[0].contract].growers;
    return delivery;
}

i64 Deliveries::to_bring(std::span<const Load> own)
{
    Delivery& delivery = of(own);
    const i64 waiting = delivery.waiting();
    for (const Load& load : own) {
        const auto same = std::ranges::find_if(
            delivery.loads, [&](const Load& one) { return one.receiver == load.receiver && one.when == load.when; });
        if (same == delivery.loads.end()) {
            delivery.loads.push_back(load);
            continue;
        }
        same->quantity += load.quantity;
        same->usual += load.usual;
    }
    return cents_of(delivery.unbilled()) - waiting;
}

std::vector<Load> Deliveries::unbilled(DMA vendor) const
{
    std::vector<Load> found;
    for (const Delivery& one : all) {
        const std::vector<LoadPart> parts = one.unbilled(),
                                    his = one.unbilled(one.payees().contains(vendor) ? vendor : 0);
        for (size_t at = 0; at < parts.size(); ++at) {
            Load load = one.loads[at];
            const std::set<DMA>& owners = orders_.at(load.contract).vendors;
            if (parts[at].quantity <= 0 || (vendor && load.contract && !owners.contains(vendor))) continue;
            load.quantity = parts[at].quantity;
            load.cents = parts[at].cents;
            load.his = his[at].quantity;
            found.push_back(std::move(load));
        }
    }
    std::ranges::stable_sort(found, {}, &Load::when);
    return found;
}

bool is_same_bags(i64 quantity, u16 day, i64 other, u16 other_day)
{
    constexpr int between = 60;
    return quantity == other && std::abs(day - other_day) <= between;
}

std::vector<Load> loads_for(std::vector<Load> loads, i64 quantity, u16 day)
{
    std::erase_if(loads, [=](const Load& load) {
        return load.is_anybodys && !is_same_bags(load.quantity, load.when.day, quantity, day);
    });
    for (const auto& just : {&Load::his, &Load::quantity})
        if (const auto one = std::ranges::find(loads, quantity, just); one != loads.end()) return {*one};
    i64 left = quantity;
    std::erase_if(loads, [&](const Load& load) {
        if (left <= quantity / 100) return true;
        left -= load.his;
        return false;
    });
    return loads;
}

// ---- What hasn't come

Delivery missing_of(u16 dbcur, DMA lot, DMA without, const std::set<DMA>& vendors, i64 wanted, DMA receiver)
{
    const auto is_his = [&](const Billed& bill) { return vendors.empty() || vendors.contains(bill.vendor); };
    const auto names_it = [=](const Billed& bill) { return bill.receivers.contains(receiver); };
    Delivery found;
    for (Delivery& one : Deliveries(dbcur, lot, without).all) {
        if (!one.awaited() || std::ranges::none_of(one.bills, is_his) || std::ranges::any_of(one.bills, names_it))
            continue;
        const i64 missing = one.missing(), most = found.missing();
        if (found.bills.empty() || (most != wanted && (missing == wanted || missing > most))) found = std::move(one);
    }
    return found;
}

std::vector<Waiting> agreed_rest(u16 dbcur, DMA lot, i64 quantity, const std::set<DMA>& vendors, DMA receiver)
{
    const Delivery its = missing_of(dbcur, lot, 0, vendors, quantity, receiver);
    const std::string text =
        "Is this the seed of " + its.numbers(dbcur) + " that was missing?\rAfter No another bill comes for it";
    if (its.bills.empty() || !(yesno(MSGF_BOX | MSGF_QUESTION, text.c_str()) & 0xFF)) return {};
    std::vector<Waiting> lines;
    for (const Billed& bill : its.bills) lines.push_back({lot, bill.bill, bill.line, *its.awaited()});
    return lines;
}

bool name_receiver(u16 dbcur, std::span<const Waiting> lines, const std::string& number)
{
    return std::ranges::all_of(lines, [&](const Waiting& one) {
        Record bill;
        if (one.bill && !hold_other(dbcur, one.bill, bill)) return false;
        if (!bill) return true;  // it was deleted since
        const std::string others = text_in(bill, pi::receivers, one.line);
        fdput(bill, pi::receivers, one.line, (others + (others.empty() ? "" : ", ") + number).c_str());
        return rcwrt(dbcur, bill) != 0;
    });
}

}  // namespace seed
