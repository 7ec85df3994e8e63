// What growers have delivered under their contracts, what they had of it, and what is still to be paid.
#include "due.h"
#include <cmath>
#include <ranges>
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "../../trade/payments.h"
#include "../../trade/seed/seed_orders.h"
#include "../../trade/seed/varieties.h"
#include "walk.h"
#include "plain_text.h"
#include "rec/gj.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/payreq.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/tj.h"
#include "rec/variety.h"

namespace settleup
{

using namespace document;
using trade::quantity_text;
namespace po = rec::seed_po;
namespace ps = rec::process;
namespace pr = rec::payreq;

i64 Due::pounds() const
{
    i64 all = 0;
    for (const Delivery& one : deliveries) all += one.pounds;
    return payee.part(all);
}

bool Due::waits_for_price(u16 kind) const
{
    const auto has_none = [](const Delivery& one) { return !one.price && one.quantity; };
    return is_advance(kind) ? std::ranges::all_of(deliveries, has_none) : std::ranges::any_of(deliveries, has_none);
}

i64 Due::left(u16 kind, i64 fraction) const
{
    i64 paid = 0;
    for (const Delivery& one : deliveries)
        paid += payee.part(share(one.value_at(one.price), is_advance(kind) ? fraction : 10000, 10000));
    return paid - had - (kind == harvest_advance ? 0 : advanced) - (is_advance(kind) ? 0 : sum_of(charges));
}

namespace
{

// A contract may have the same seed at two prices, by lots. A load of another variety has that of its kind, as which it was
// received.
u16 line_for(u16 dbcur, MMD* contract, const Seed& seed)
{
    if (const std::vector<u16> its = seed::lines_for(dbcur, contract, seed); !its.empty()) return its.front();
    const auto kind_of = [dbcur](DMA variety) {
        const Record record(rcredf(dbcur, variety, rec::variety::file));
        return record ? seed::squeezed(text_in(record, rec::variety::kind)) : "";
    };
    for (u16 line = 1; line <= rllin(contract, po::variety); ++line)
        if (const DMA variety = rlget(contract, po::variety, line);
            variety && kind_of(variety) == kind_of(seed.variety))
            return line;
    return 0;
}

uchar unit_at(MMD* record, int field, u16 line)
{
    const uchar unit = fdget(record, field, line)[0];
    return is_blank(&unit) ? uchar('L') : unit;
}

// Of which one the price on that line is.
Measure priced_in(MMD* contract, u16 line)
{
    const uchar unit = unit_at(contract, po::unit, line);
    return {unit, is_in_bags(unit) ? text_in(contract, po::package, line) : ""};
}

UnitPrice price_on(MMD* contract, u16 line, const Delivery& delivery)
{
    const UnitPrice price = filed_price(fdget(contract, po::unit_cost, line));
    const Measure in = delivery.a_price == 1 ? delivery.in : Measure{'U', std::to_string(delivery.a_price) + "LB"};
    return UnitPrice(cost_in(delivery.seed, price, priced_in(contract, line), in).value_or(UnitPrice()));
}

void add_load(u16 dbcur, MMD* contract, MMD* receiver, u16 load, const seed::HadOn& had, DMA payee,
              std::vector<Delivery>& all)
{
    const Seed seed{rlget(receiver, ps::out_variety, load), rlget(receiver, ps::out_lot, load)};
    if (seed::contract_of(receiver, load) != contract->MMD_RCD->RCD_mlDMA) return;
    const u16 agreed = line_for(dbcur, contract, seed);
    if (!seed.variety || !agreed) return;
    const Quantity loaded(
        had.of(payee, receiver->MMD_RCD->RCD_mlDMA, seed.lot).left(s8btd(fdget(receiver, ps::out_quantity, load))));
    const Measure as_loaded = seed::measure_in(receiver, ps::out_unit, ps::out_package, load);
    Delivery one{.seed = seed, .quantity = loaded, .has_price = true};
    one.pounds = Quantity(counted_in(seed, loaded, as_loaded, {'L'}));
    // Paid as it was agreed: a pound of a bushel at 5.35 has no price in four decimals.
    if (!keeps_whole_numbers())
        one.in = priced_in(contract, agreed);
    else if (is_priced_by_ton(dbcur, seed))
        one.a_price = pounds_a_ton;
    if (!converted(seed, loaded, as_loaded, one.in)) one.in = {measure_of(seed).unit, ""};
    one.quantity = Quantity(counted_in(seed, loaded, as_loaded, one.in));
    one.price = price_on(contract, agreed, one);
    const auto same = std::ranges::find_if(all, [&](const Delivery& other) { return other.is_alike(one); });
    if (same == all.end()) return all.push_back(one);
    same->quantity += one.quantity;
    same->pounds += one.pounds;
}

// Receivers post what cleaning has cost him behind their own entry.
Against charges_on(u16 dbcur, DMA contract, const std::vector<DMA>& receivers, DMA name)
{
    Against charges;
    for (const DMA at : receivers) {
        const Record receiver(rcredf(dbcur, at, ps::file));
        if (!receiver || rlget(receiver, ps::contract, 1) != contract) continue;  // they come off another one
        const Record document = linked(dbcur, receiver, ps::gj);
        for (u16 line = 2; document && line <= rllin(document, rec::gj::journal); ++line)
            if (const Record entry = entry_of(dbcur, document, line);
                entry && rlget(entry, rec::tj::name, 1) == name &&
                !(fixget<u16>(entry, rec::tj::flags) & (TJ_SECOND | TJ_OUT_OF_BOOKS)))
                add_to(charges,
                       {seed::account_in(entry, rec::tj::account, 1), s8btd(fdget(entry, rec::tj::amount, 1))});
    }
    return charges;
}

// His documents of a kind, on an account: cents.
i64 posted_by(u16 dbcur, u16 kind, DMA name, DMA account)
{
    i64 cents = 0;
    std::array<POSTING, 50> rows;
    for (Walk his(dbcur, gbl->tjix3[dbcur], kind, name); const DMA entry : his)
        for (u32 from = 0, found; (found = krt_postings(dbcur, entry, 0, from, rows.data(), u32(rows.size()))) != 0;
             from += found)
            for (u32 i = 0; i < found; ++i)
                if (rows[i].account == account) cents += rows[i].cents;
    return cents;
}

// Some pay for their cleaning by check. That comes off their crop no more, and what comes off another contract only there.
Against still_owed(u16 dbcur, DMA name, Against charges, const std::vector<Due>& others = {})
{
    for (Standing& one : charges) {
        i64 owed = posted_by(dbcur, TJ_RECEIPT, name, one.account.gl);
        if (owed >= 0) continue;
        for (const u16 kind : {TJ_CHECK, TJ_SALES, TJ_PURCHASE, TJ_JOURNAL})
            owed += posted_by(dbcur, kind, name, one.account.gl);
        for (const Due& other : others)
            for (const Standing& charge : other.charges)
                if (other.payee.name == name && charge.account.gl == one.account.gl) owed -= charge.cents;
        one.cents = std::min(one.cents, std::max<i64>(owed, 0));
    }
    return charges;
}

// Everybody once, with all his parts.
std::vector<Payee> payees_of(MMD* contract)
{
    std::vector<Payee> all;
    for (const seed::GrowerShare& one : seed::growers_on(contract)) {
        if (std::ranges::find(all, one.name, &Payee::name) != all.end()) continue;
        Payee payee{one.name, one.flags, {}};
        for (const Payee& part : parts_of_payee(contract, one.name, "the list"))
            payee.of.insert(payee.of.end(), part.of.begin(), part.of.end());
        if (payee.of.empty()) return {};  // told: the contract doesn't say what is whose
        all.push_back(payee);
    }
    return all;
}

// Without what a payee is paid for by bills.
std::vector<Delivery> delivered(u16 dbcur, MMD* contract, const std::vector<DMA>& receivers, const seed::HadOn& had,
                                DMA payee)
{
    std::vector<Delivery> all;
    for (const DMA at : receivers)
        if (const Record receiver(rcredf(dbcur, at, ps::file)); receiver && brings_crop(receiver))
            for (u16 load = 1; load <= rllin(receiver, ps::out_variety); ++load)
                add_load(dbcur, contract, receiver, load, had, payee, all);
    return all;
}

// Nobody is listed for what bills have paid to him, unless a settlement still takes off what he was advanced, or his charges.
bool is_listed(Due& due, u16 kind)
{
    const auto is_billed = [](const Delivery& one) { return !one.quantity; };
    if (std::ranges::all_of(due.deliveries, is_billed))
        return !is_advance(kind) && (due.advanced || sum_of(due.charges));
    if (!due.advanced) std::erase_if(due.deliveries, is_billed);
    return true;
}

void add_due(u16 dbcur, MMD* contract, u16 kind, const std::vector<DMA>& receivers, const seed::HadOn& had,
             std::vector<Due>& all)
{
    const DMA address = contract->MMD_RCD->RCD_mlDMA, one_receiver = kind == harvest_advance ? receivers[0] : 0;
    const std::vector<Delivery> brought = delivered(dbcur, contract, receivers, had, 0);
    if (brought.empty()) return;
    for (const Payee& payee : payees_of(contract)) {
        const bool is_member = payee.is(po::f_member);
        const u16 own = kind == members_settlement && !is_member ? u16(others_settlement) : kind;
        if (is_paid(dbcur, had, contract, payee.name, own, one_receiver)) continue;
        Due due{address, one_receiver, payee,
                had.has_bills ? delivered(dbcur, contract, receivers, had, payee.name) : brought};
        for (const Delivery& one : due.deliveries) due.value += payee.part(one.value_at(one.price));
        if (kind != harvest_advance)  // that pays one receiver, whatever others have brought him
            for (const seed::GrowersStatement& one : seed::statements_on(dbcur, contract, payee.name))
                due.advanced += one.owed;
        for (const DMA one : void_but_paid(dbcur, address, payee.name, one_receiver))
            due.had += fixget<i64>(Record(rcred(dbcur, one)), rec::seed_pi::paid);
        const Against charged = charges_on(dbcur, address, receivers, payee.name);
        due.cleaning = sum_of(charged);
        due.charges = still_owed(dbcur, payee.name, charged, all);
        if (is_listed(due, kind)) all.push_back(std::move(due));
    }
}

}  // namespace

UnitPrice price_agreed(u16 dbcur, MMD* contract, const Delivery& delivery)
{
    const u16 line = std::max<u16>(line_for(dbcur, contract, delivery.seed), 1);
    uchar crop[40];
    cpn(fdget(contract, po::cost_text, line), crop, 39);
    double price = 0;
    GetContractPrice(delivery.seed.lot, 0, 4, crop, &price, 0);
    return price != 0 ? UnitPrice(std::llround(price * 10000)) : price_on(contract, line, delivery);
}

// Until the user breaks it off.
static void each_contract(u16 dbcur, u16 crop_year, const std::function<void(MMD* contract)>& take)
{
    reset_ctrlc();
    for (Walk orders(dbcur, gbl->poix1[dbcur]); const DMA address : orders) {
        if (ctrlc()) break;
        const Record contract(rcredf(dbcur, address, po::file));
        if (!contract || !is_settled_for(contract)) continue;
        const i32 its = sbtol(fdget(contract, po::crop_year, 1));
        if (!crop_year || !its || its == crop_year) take(contract);
    }
}

std::vector<Due> all_due(u16 dbcur, u16 crop_year, u16 kind)
{
    std::vector<Due> all;
    each_contract(dbcur, crop_year, [&](MMD* contract) {
        const std::vector<DMA> receivers = receivers_of(dbcur, contract->MMD_RCD->RCD_mlDMA);
        if (receivers.empty()) return;
        const seed::HadOn had(dbcur, contract);
        if (kind != harvest_advance)
            add_due(dbcur, contract, kind, receivers, had, all);
        else
            for (const DMA one : receivers) add_due(dbcur, contract, kind, {one}, had, all);
    });
    return all;
}

// What it pays for may have been deleted since, or turned out to be another grower's.
static bool has_its_loads(u16 dbcur, const seed::GrowersStatement& statement)
{
    std::set<DMA> there;
    for (const DMA contract : seed::links_in(Record(rcred(dbcur, statement.address)), rec::seed_pi::order))
        for (const DMA receiver : receivers_of(dbcur, contract)) there.insert(receiver);
    return std::ranges::includes(there, statement.paid_for);
}

Unpaid statements_unpaid(u16 dbcur)
{
    struct Open {
        DMA payee;
        u16 due;
        i64 cents;
        std::string number;
    };
    std::vector<Open> owed;
    const auto in_words = [dbcur](const Open& one) {
        return one.number + " (" + text_in(Record(rcred(dbcur, one.payee)), rec::name::full_name) + ") " +
               trimmed(listed_amount(one.cents, "###,###,###^##"));
    };
    Unpaid found;
    std::set<DMA> known;  // a statement may be for several contracts
    each_contract(dbcur, 0, [&](MMD* contract) {
        for (const seed::GrowersStatement& one : seed::statements_on(dbcur, contract)) {
            const trade::Invoice statement = trade::read_invoice(dbcur, one.address);
            const i64 open = statement ? statement.total() - statement.paid() : 0;
            // What was advanced comes off the next payment, as long as there is anything to pay.
            const bool is_lost = open <= 0 && !one.settles() && one.owed > 0 &&
                                 receivers_of(dbcur, contract->MMD_RCD->RCD_mlDMA).empty();
            if ((open <= 0 && !is_lost) || !known.insert(one.address).second) continue;
            const Open its{one.payee, statement.due(), is_lost ? one.owed : open, statement.number()};
            if (!is_lost && has_its_loads(dbcur, one))
                owed.push_back(its);
            else
                found.to_void += (found.to_void.empty() ? "" : ", ") + in_words(its);
        }
    });
    // A check "On Account" names none of them: it has paid the oldest ones.
    std::map<DMA, i64> on_account;
    std::ranges::stable_sort(owed, std::ranges::greater{}, &Open::due);
    for (Open& one : std::views::reverse(owed)) {
        const auto [money, is_first] = found.money.try_emplace(one.payee);
        i64& left = on_account[one.payee];
        if (is_first) money->second = unnamed_money(dbcur, one.payee);
        if (is_first) left = money_on_account(dbcur, one.payee, money->second);
        const i64 paid = std::min(left, one.cents);
        left -= paid;
        money->second.had -= paid;
        one.cents -= paid;
        if (one.cents && one.due <= gbl->G_sys_date)
            found.to_pay = in_words(one) + (found.to_pay.empty() ? "" : ", ") + found.to_pay;
    }
    return found;
}

// Lots of which growers were settled with for other quantities than are theirs by now. One client's settlements don't say.
static std::set<DMA> lots_corrected(u16 dbcur, MMD* contract, std::span<const seed::GrowersStatement> settled,
                                    const seed::HadOn& had)
{
    constexpr i64 rounding = 100;
    std::set<DMA> lots;
    if (keeps_whole_numbers()) return lots;
    const std::vector<DMA> receivers = receivers_of(dbcur, contract->MMD_RCD->RCD_mlDMA);
    for (const Payee& payee : payees_of(contract)) {
        std::map<DMA, i64> more;
        std::set<DMA> paid_for;
        for (const seed::GrowersStatement& one : settled) {
            if (one.payee != payee.name) continue;
            paid_for.insert(one.paid_for.begin(), one.paid_for.end());
            for (const SeedMove& line : seed_on(Record(rcred(dbcur, one.address)), seed_bought))
                more[line.seed.lot] -= stocked(line);
        }
        std::vector<DMA> his = receivers;
        std::erase_if(his, [&](DMA one) { return !paid_for.contains(one); });
        for (const Delivery& one : delivered(dbcur, contract, his, had, payee.name))
            more[one.seed.lot] += counted_in(one.seed, payee.part(one.quantity), one.in, {});
        for (const auto& [lot, quantity] : more)
            if (std::abs(quantity) > rounding) lots.insert(lot);
    }
    return lots;
}

// Settlements of those who were charged more, or less, for cleaning than these have taken off.
static std::vector<seed::GrowersStatement> without_charges(u16 dbcur, MMD* contract, const std::vector<DMA>& receivers,
                                                           std::vector<seed::GrowersStatement> settled)
{
    if (keeps_whole_numbers()) return {};
    std::map<DMA, i64> left;  // by payee
    for (const seed::GrowersStatement& one : settled) {
        i64& cents = left[one.payee];
        const Record statement(rcred(dbcur, one.address)), entry = entry_of(dbcur, statement);
        for (u16 line = 1; line <= fdlin(statement, rec::seed_pi::description); ++line)
            if (text_in(statement, rec::seed_pi::description, line) == charges_taken)
                cents += posted_amount({statement, entry}, rec::seed_pi::entry, line);
    }
    for (auto& [payee, cents] : left) {
        const Against charged = charges_on(dbcur, contract->MMD_RCD->RCD_mlDMA, receivers, payee);
        cents += sum_of(charged);
        if (cents > 0)  // what he has paid by check may be missing on this one, and come off another
            cents = std::min(cents, sum_of(still_owed(dbcur, payee, charged, all_due(dbcur, 0, members_settlement))));
    }
    std::erase_if(settled, [&](const seed::GrowersStatement& one) { return !left[one.payee]; });
    return settled;
}

std::string settled_without(u16 dbcur, u16 crop_year)
{
    std::string text;
    each_contract(dbcur, crop_year, [&](MMD* contract) {
        const DMA address = contract->MMD_RCD->RCD_mlDMA;
        std::vector<seed::GrowersStatement> settled = seed::statements_on(dbcur, contract);
        std::erase_if(settled, [](const seed::GrowersStatement& one) { return !one.settles(); });
        if (settled.empty()) return;
        const seed::HadOn had(dbcur, contract);
        const std::set<DMA> corrected = lots_corrected(dbcur, contract, settled, had);
        const std::vector<DMA> now = receivers_of(dbcur, address);
        std::set<DMA> receivers(now.begin(), now.end());
        for (const seed::GrowersStatement& one : settled) receivers.insert(one.paid_for.begin(), one.paid_for.end());
        const auto is_changed = [](MMD* one) { return fixget<u16>(one, ps::status) & (ps::f_refiled | ps::f_void); };
        std::set<DMA> changed;  // of the others, it is a bill that was
        std::set<DMA> gone = corrected;
        for (const DMA at : receivers)
            if (const Record receiver(rcredf(dbcur, at, ps::file)); receiver)
                for (const SeedMove& load : loads_on(receiver, address)) {
                    gone.erase(load.seed.lot);
                    if (is_changed(receiver)) changed.insert(load.seed.lot);
                }
        const size_t told = text.size();
        for (const DMA at : receivers) {
            const Record receiver(rcredf(dbcur, at, ps::file));
            if (!receiver || !brings_crop(receiver)) continue;
            const bool is_corrected = std::ranges::any_of(loads_on(receiver, address), [&](const SeedMove& load) {
                return corrected.contains(load.seed.lot) && (is_changed(receiver) || !changed.contains(load.seed.lot));
            });
            std::vector<seed::GrowersStatement> without = settled;
            if (!is_corrected)
                std::erase_if(without,
                              [&](const seed::GrowersStatement& one) { return had.of(one.payee, at).is_settled(); });
            if (!without.empty())
                text += (text.empty() ? "" : ", ") + text_in(receiver, ps::number) + " (after " +
                        seed::numbers_of(dbcur, without) + ")";
        }
        // A load that was deleted, or turned out to be another contract's, has no receiver here to be named.
        for (const DMA at : text.size() == told ? gone : std::set<DMA>())
            if (const Record lot(rcredf(dbcur, at, rec::lot::file)); lot)
                text += (text.empty() ? "" : ", ") + ("lot " + text_in(lot, rec::lot::number)) + ", which " +
                        text_in(contract, po::number) + " no longer has (after " + seed::numbers_of(dbcur, settled) +
                        ")";
        if (const auto without = without_charges(dbcur, contract, now, settled); !without.empty())
            text += (text.empty() ? "" : ", ") + ("cleaning on " + text_in(contract, po::number)) + " (after " +
                    seed::numbers_of(dbcur, without) + ")";
    });
    return text;
}

std::string paid_by_bills(u16 dbcur, u16 crop_year)
{
    std::map<DMA, std::set<std::string>> receivers;  // by payee
    each_contract(dbcur, crop_year, [&](MMD* contract) {
        const seed::HadOn all(dbcur, contract);
        for (const DMA payee : all.has_bills ? seed::links_in(contract, po::vendor) : std::set<DMA>())
            for (const DMA receiver : receivers_of(dbcur, contract->MMD_RCD->RCD_mlDMA))
                if (const seed::Had had = all.of(payee, receiver); had.billed)
                    receivers[payee].insert(text_in(Record(rcred(dbcur, receiver)), ps::number) +
                                            (had.is_billed() ? "" : " in part"));
    });
    std::string text;
    for (const auto& [payee, its] : receivers) {
        text += (text.empty() ? "" : ", ") + text_in(Record(rcred(dbcur, payee)), rec::name::full_name) + " (";
        for (const std::string& number : its) text += (number == *its.begin() ? "" : ", ") + number;
        text += ")";
    }
    return text;
}

std::string not_agreed_on(u16 dbcur, u16 crop_year)
{
    std::string text;
    each_contract(dbcur, crop_year, [&](MMD* contract) {
        for (const DMA address : receivers_of(dbcur, contract->MMD_RCD->RCD_mlDMA)) {
            const Record receiver(rcredf(dbcur, address, ps::file));
            const std::vector<SeedMove> loads = loads_on(receiver, contract->MMD_RCD->RCD_mlDMA);
            if (std::ranges::any_of(loads, [&](const SeedMove& load) {
                    return load.quantity && load.seed.variety && !line_for(dbcur, contract, load.seed);
                }))
                text += (text.empty() ? "" : ", ") + text_in(receiver, ps::number) + " (" +
                        text_in(contract, po::number) + ")";
        }
    });
    return text;
}

// Receivers of a year that name him, and no contract. Bills pay for some of them, as for those of dealers.
static std::vector<Record> unpaid_without_contract(u16 dbcur, DMA grower)
{
    constexpr int a_year = 365;
    std::vector<Record> found;
    for (Walk his(dbcur, gbl->tjix3[dbcur], u16(rec::tj::k_journal), grower); const DMA at : his) {
        if (his.column<u16>(2) + a_year < gbl->G_sys_date) continue;
        const Record entry(rcred(dbcur, at)), journal = linked(dbcur, entry, rec::tj::document);
        const DMA address = journal ? find_text(dbcur, gbl->procix1[dbcur], fdget(journal, rec::gj::number, 1)) : 0;
        Record receiver(rcredf(dbcur, address, ps::file));
        if (!receiver || rllin(receiver, ps::contract) || rllin(receiver, ps::in_variety)) continue;
        const auto is_unpaid = [&](const SeedMove& load) {
            if (seed::is_consigned(dbcur, load.seed.lot)) return false;
            const std::vector<seed::Load> all = seed::Deliveries(dbcur, load.seed.lot).unbilled(0);
            return load.done.quantity > 0 && std::ranges::any_of(all, [&](const seed::Load& one) {
                       return one.receiver == address && one.quantity > load.done.quantity / 10;  // by another scale
                   });
        };
        if (std::ranges::any_of(loads_on(receiver, 0), is_unpaid)) found.push_back(std::move(receiver));
    }
    return found;
}

std::string not_on_contract(u16 dbcur, u16 crop_year)
{
    std::map<DMA, std::vector<Record>> known;      // by grower
    std::map<std::string, std::string> receivers;  // each with its contract
    each_contract(dbcur, crop_year, [&](MMD* contract) {
        for (const DMA grower : seed::links_in(contract, po::vendor)) {
            const auto [his, is_new] = known.try_emplace(grower);
            if (is_new) his->second = unpaid_without_contract(dbcur, grower);
            for (const Record& receiver : his->second)
                if (std::ranges::any_of(loads_on(receiver, 0), [&](const SeedMove& load) {
                        return !seed::lines_for(dbcur, contract, load.seed).empty();
                    }))
                    receivers.emplace(text_in(receiver, ps::number), text_in(contract, po::number));
        }
    });
    std::string text;
    for (const auto& [number, contract] : receivers)
        text += (text.empty() ? "" : ", ") + number + " (" + contract + ")";
    return text;
}

// Their numbers, where something of the contract still waits on one of the loads.
static std::string receivers_waiting(u16 dbcur, u16 crop_year, int weights,
                                     const std::function<bool(MMD* receiver, u16 load)>& waits)
{
    std::string text;
    each_contract(dbcur, crop_year, [&](MMD* contract) {
        const DMA address = contract->MMD_RCD->RCD_mlDMA;
        for (const DMA at : receivers_of(dbcur, address)) {
            const Record receiver(rcredf(dbcur, at, ps::file));
            bool is_waiting = false;
            for (u16 load = 1; brings_crop(receiver) && load <= fdlin(receiver, weights); ++load)
                is_waiting |= waits(receiver, load) && seed::contract_of(receiver, load) == address;
            if (is_waiting) text += (text.empty() ? "" : ", ") + text_in(receiver, ps::number);
        }
    });
    return text;
}

std::string not_filed_yet(u16 dbcur, u16 crop_year)
{
    return receivers_waiting(dbcur, crop_year, ps::out_quantity, [](MMD* receiver, u16 load) {
        return !rlget(receiver, ps::out_variety, load) && s8btd(fdget(receiver, ps::out_quantity, load));
    });
}

std::string still_full(u16 dbcur, u16 crop_year)
{
    return receivers_waiting(dbcur, crop_year, ps::gross, [](MMD* receiver, u16 load) {
        return s8btd(fdget(receiver, ps::gross, load)) > 0 && is_blank(fdget(receiver, ps::tare, load));
    });
}

bool is_as_listed(u16 dbcur, const Due& due, u16 kind)
{
    const Record contract(rcredf(dbcur, due.contract, po::file));
    std::vector<Due> now;
    if (contract)
        add_due(dbcur, contract, kind,
                kind == harvest_advance ? std::vector<DMA>{due.receiver} : receivers_of(dbcur, due.contract),
                seed::HadOn(dbcur, contract), now);
    // Beside his other contracts less may come off this one than alone.
    return std::ranges::any_of(now, [&](const Due& one) {
        return one.payee.name == due.payee.name && one.payee.of == due.payee.of && one.deliveries == due.deliveries &&
               one.advanced == due.advanced && one.had == due.had && one.cleaning == due.cleaning &&
               sum_of(one.charges) >= sum_of(due.charges);
    });
}

void fill_request(u16 dbcur, const Due& due, u16 kind, i64 fraction, MMD* request)
{
    const bool whole = keeps_whole_numbers();
    const auto put = [&](int field, i64 cents) {
        if (cents) fdput(request, field, 1, whole ? std::to_string(cents).c_str() : quantity_text(cents * 100).c_str());
    };
    const auto decimals = [whole](i64 value) { return whole ? std::to_string(value) : quantity_text(value); };
    rlput(request, pr::contract, 1, due.contract);
    rlput(request, pr::receiver, 1, due.receiver);
    u16 line = 0;
    for (const Delivery& one : due.deliveries) {
        if (!one.price) continue;  // its advance comes when it has one
        rlput(request, pr::variety, ++line, one.seed.variety);
        rlput(request, pr::lot, line, one.seed.lot);
        fdput(request, pr::quantity, line, decimals(one.quantity).c_str());
        if (!whole) fdput(request, pr::unit, line, std::string(1, char(one.in.unit)).c_str());
        if (!whole) fdput(request, pr::package, line, one.in.package.c_str());
        const bool by_payment = whole && is_advance(kind);  // which has a price of its own there
        fdput(request, pr::price, line, decimals(by_payment ? share(one.price, fraction, 10000) : one.price).c_str());
    }
    if (kind != harvest_advance) put(pr::paid_to_date, due.advanced);
    if (!is_advance(kind)) {
        put(pr::milling, sum_of(due.charges));
        fdput(request, pr::charged, 1, "Y");
        for (u16 at = 1; const auto& [account, cents, name] : due.charges) {
            fdput(request, pr::charge, at, std::to_string(cents).c_str());
            for (u16 relation = pr::charge_account; const DMA part : std::bit_cast<std::array<DMA, 6>>(account))
                rlput(request, relation++, at, part);
            ++at;
        }
    }
    if (is_advance(kind) && fraction) fdput(request, pr::advance, 1, decimals(fraction).c_str());
    owes_us(dbcur, due.payee.name, request, true);
}

}  // namespace settleup
