// Seed that growers deliver: the contract on which it comes, and receipts that are still under way.
#include "conditioning.h"
#include <cmath>
#include <functional>
#include <numeric>
#include <set>
#include <sstream>
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "../../trade/seed/came_before.h"
#include "../../trade/seed/varieties.h"
#include "plain_text.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
using trade::quantity_in;
namespace pr = rec::process;
namespace po = rec::seed_po;

bool Process::has_one_contract() const { return !list_of(p_.p_GC); }
DMA Process::contract_at(u16 line) const { return rlget(nullptr, p_.p_GC, has_one_contract() ? u16(1) : line); }

// ---- What is received on them

seed::Redrawing Process::drawing(MMD* before, MMD* now) const
{
    return {dbcur, seed::Draws::receipt, own_.address, seed::loads_drawn(before), seed::loads_drawn(now)};
}

// What growers are paid for and what they are charged, by contract: the same figures, the same money.
std::map<DMA, i64> Process::counts_for_growers(MMD* process, bool charges) const
{
    std::map<DMA, i64> counted;
    for (const auto& [address, loads] : seed::loads_drawn(process))
        for (const seed::SeedDraw& load : loads) counted[address] += load.quantity;
    const DMA charged = charges && process ? rlget(process, pr::contract, 1) : 0;
    for (u16 line = 1; charged && line <= fdlin(process, pr::charge); ++line)
        counted[charged] += s8btd(fdget(process, pr::charge, line));
    return counted;
}

std::map<DMA, i64> Process::counted_so_far() const
{
    if (!own_.record || is_void()) return {};
    return counts_for_growers(own_.record, fixget<u16>(own_.record, pr::status) & pr::f_charges);
}

// Growers' statements on these contracts.
template <class Which>
std::string Process::statements_on(const std::map<DMA, i64>& contracts, Which which) const
{
    std::vector<seed::GrowersStatement> found;
    for (const auto& [address, counted] : contracts)
        if (const Record contract(rcredf(dbcur, address, po::file)); contract)
            std::ranges::copy_if(seed::statements_on(dbcur, contract), std::back_inserter(found), which);
    return seed::numbers_of(dbcur, found);
}

bool Process::was_paid(const std::map<DMA, i64>& contracts, const std::string& verb) const
{
    const bool has_loads = !seed::loads_drawn(own_.record).empty();  // charges come off the settlement alone
    const std::string paid = statements_on(contracts, [&](const seed::GrowersStatement& one) {
        return (has_loads || one.settles()) && one.paid_for.contains(own_.address);
    });
    return !paid.empty() && !user_agrees(("Growers were paid for it by " + paid + " - " + verb + " anyway").c_str());
}

// What growers were paid is the seed's cost, in the lot that its load named then. Only a settlement looks where that is.
bool Process::leaves_cost(MMD* now, const std::string& verb) const
{
    if (!own_.record || is_void()) return false;
    const auto lots_of = [](MMD* process) {
        std::map<std::pair<DMA, DMA>, i64> lots;
        for (const auto& [contract, loads] : seed::loads_drawn(process))
            for (const seed::SeedDraw& load : loads)
                lots[{contract, load.seed.lot ? load.seed.lot : load.seed.variety}] += load.quantity;
        return lots;
    };
    if (lots_of(own_.record) == lots_of(now)) return false;
    bool is_settled = false;
    const std::string paid = statements_on(counted_so_far(), [&](const seed::GrowersStatement& one) {
        const bool is_for_it = one.paid_for.contains(own_.address);
        is_settled |= is_for_it && one.settles();
        return is_for_it;
    });
    const std::string text = (is_settled ? "Growers were settled with by " : "Growers were paid for it by ") + paid +
                             ": what the seed has cost stays with its former lot until " +
                             (is_settled ? "" : "they are settled with, or ") +
                             "these are void and the growers paid anew - " + verb + " anyway";
    return !paid.empty() && !user_agrees(text.c_str());
}

// Growers are settled with once: what comes later is paid, or charged, when the settlement is made anew. Unless it was void
// meanwhile, and comes back to the one that has paid for it.
bool Process::comes_too_late(MMD* now, const std::string& verb) const
{
    std::map<DMA, i64> contracts = counts_for_growers(now, on_screen(p_.p_TG) && text_of(p_.p_TG)[0] == 'Y');
    const std::map<DMA, i64> before = counted_so_far();
    if (contracts == before) return leaves_cost(now, verb);
    std::map<DMA, i64> left = before;  // for whoever had an advance on them, nothing has come any more
    std::erase_if(left, [&](const auto& one) { return contracts.contains(one.first); });
    if (was_paid(left, verb)) return true;
    const std::string settled = statements_on(contracts, [&](const seed::GrowersStatement& one) {
        return one.settles() && !(is_void() && one.paid_for.contains(own_.address));
    });
    return seed::leaves_as_settled(settled, verb);
}

// Growers are paid for what comes on a contract. Seed that came on it as a load would be paid for again when it is clean,
// whichever of the two is put on the contract first.
bool Process::comes_again(MMD* now, const std::string& verb) const
{
    const seed::Drawn before = seed::loads_drawn(is_void() ? nullptr : own_.record);
    std::vector<Seed> used;
    for (const SeedMove& move : seed_typed(now, seed_used)) used.push_back(move.seed);
    std::set<std::string> behind, after, billed;
    const auto add = [&](std::set<std::string>& numbers, const std::set<DMA>& receivers) {
        for (const DMA address : receivers)
            if (address != own_.address) numbers.insert(text_in(Record(rcred(dbcur, address)), pr::number));
    };
    for (const auto& [contract, loads] : seed::loads_drawn(now)) {
        if (before.contains(contract) || !is_growers(contract)) continue;
        std::map<DMA, u16> lots;
        for (const seed::SeedDraw& load : loads) lots[load.seed.lot] = fixget<u16>(now, pr::date);
        for (u16 line = 1; line <= rllin(now, pr::out_lot); ++line)
            if (const auto lot = lots.find(rlget(now, pr::out_lot, line)); lot != lots.end())
                lot->second = std::min(lot->second, day_of_load(now, line));
        if (!used.empty()) add(behind, seed::receivers_behind(dbcur, contract, used));
        add(after, seed::receivers_after(dbcur, contract, lots));
        billed.merge(seed::bills_with(dbcur, contract, lots));
    }
    const std::pair<const char*, const std::set<std::string>&> doubts[] = {
        {"Seed that goes in", behind}, {"What was made of this seed", after}, {"Seed of this lot", billed}};
    for (const auto& [what, documents] : doubts)
        if (!documents.empty())
            return !user_agrees((what + (" has come on this contract by " + seed::named(documents)) +
                                 " already: growers would be paid for it twice - " + verb + " anyway")
                                    .c_str());
    std::set<std::string> bills, receivers;  // which brought it without a word of this contract
    if (!stands_still(fixget<u16>(now, pr::status)) && seed::brings_crop(now) && used.empty()) {
        std::vector<SeedMove> loads = seed_typed(now, seed_made);
        for (const SeedMove& load : loads)
            if (begins_to_count(load.of.line) && is_growers(seed::contract_of(now, load.of.line)))
                bills.merge(seed::billed_ahead(dbcur, load, seed::links_in(nullptr, p_.p_NM), own_.address).bills);
        std::erase_if(loads, [this](const SeedMove& load) {
            return !load.seed.lot || !begins_to_count(load.of.line) ||
                   std::ranges::count(agreed_, load.seed.lot, &seed::Waiting::stock);
        });
        for (const SeedMove& load : loads) {
            const u16 day = day_of_load(now, load.of.line);
            const std::string other = seed::came_otherwise(dbcur, load, loads, day, false, own_.address);
            if (!other.empty()) receivers.insert(other);
        }
    }
    const auto is_it = [&](const char* what, const std::set<std::string>& documents, const char* then) {
        return !documents.empty() &&
               !user_agrees(("Seed of this lot has come with " + (what + seed::named(documents)) +
                             " already. If that is the same seed, " + then + " - " + verb + " anyway")
                                .c_str());
    };
    constexpr char is_there[] = "it is in stock";
    const bool is_ordered = rllin(now, pr::contract);
    return is_it("bill ", bills, is_there) ||
           is_it("receiver ", receivers, is_ordered ? "type its contract or order there" : is_there);
}

bool Process::is_growers(DMA contract) const
{
    const Record order(rcredf(dbcur, contract, po::file));
    const uchar* const codes = order ? fdget(order, po::codes, 1) : nullptr;
    return codes && CheckFlagString(codes, "5") && !CheckFlagString(codes, "C");  // a request has both
}

bool Process::brings_seed() const
{
    const Operation done = operation();
    return is_on(Plant::receiver) || (done.receives && !done.leaves_contracts);
}

// In its lot, where it may be already. Whoever files again what this one has brought was asked about that; nobody was while
// it was void, only expected, or had come with a bill.
bool Process::begins_to_count(u16 line) const
{
    if (codes_on(out, line).stays) return false;
    MMD* const process = own_.record;
    const u16 filed = process && !is_void() ? line_on_file(p_.p_IT, line) : u16(0);
    return !filed || stands_still(fixget<u16>(process, pr::status)) ||
           rlget(process, pr::out_lot, filed) != seed_at(out, line).lot || Operation::on_made(process, filed).stays;
}

// No bill has brought it yet.
void Process::begin_load(u16 line)
{
    if (text_in(nullptr, at(out.codes), line).starts_with(seed::came_with_bill)) set_line(at(out.codes), line, "");
}

// It moves nothing, and costs what its bill says.
void Process::mark_billed(u16 line)
{
    set_line(at(out.codes), line, seed::came_with_bill);
    show_cost(out, line, UnitPrice());
}

// An order on which their bills were counted doesn't count loads again, whenever it is named. What it has counted stays so.
void Process::leave_orders_of_bills()
{
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        const DMA order = contract_at(line);
        const u16 filed = own_.record && !is_void() ? line_on_file(p_.p_IT, line) : u16(0);
        const bool was_counted =
            filed && Operation::on_made(own_.record, filed).stays && seed::contract_of(own_.record, filed) == order;
        if (!order || was_counted || is_growers(order) || !codes_on(out, line).stays) continue;
        const bool is_billed = !seed::bills_with(dbcur, order, {{seed_at(out, line).lot, 0}}).empty();
        set_line(at(out.codes), line, is_billed ? seed::counted_with_bill : seed::came_with_bill);
    }
}

// Whose bill may be for what comes on it.
std::set<DMA> Process::vendors_of(DMA contract) const
{
    const Record order(rcredf(dbcur, contract, po::file));
    return order ? seed::links_in(order, po::vendor) : seed::links_in(nullptr, p_.p_NM);
}

// Seed whose bill was first is in stock already, and what has not come of it goes on waiting. True: he is to part a line.
bool Process::repeats_bill()
{
    if (!brings_seed() || lines(in) || is_still()) return false;
    const std::vector<SeedMove> loads = typed_moves(out);
    std::map<std::string, bool> answers;
    std::map<DMA, i64> named;  // of each lot, on this receiver
    for (u16 line = 1; line <= loads.size(); ++line)
        if (codes_on(out, line).stays) named[seed::stock_of(dbcur, loads[line - 1u].seed)] += stocked(loads[line - 1u]);
    for (u16 line = 1; line <= loads.size(); ++line) {
        const SeedMove& load = loads[line - 1u];
        const DMA contract = contract_at(line), stock = seed::stock_of(dbcur, load.seed);
        const i64 quantity = stocked(load);
        if (!begins_to_count(line) || is_growers(contract) || quantity <= 0) continue;
        const std::set<DMA> vendors = vendors_of(contract);
        const seed::BilledAhead billed =
            seed::billed_ahead(dbcur, load, vendors, own_.address, named[stock], contract, day_on(line));
        const i64 left = billed.quantity;
        if (!left) {
            if (!is_void() && !std::ranges::count(agreed_, stock, &seed::Waiting::stock))
                std::ranges::copy(seed::agreed_rest(dbcur, stock, quantity, vendors, own_.address),
                                  std::back_inserter(agreed_));
            continue;
        }
        const bool is_more = quantity - left > left / 10;
        if (is_more && is_on(Plant::receiver) && vendors.empty()) continue;  // nobody has billed it
        const std::string bills = seed::named(billed.bills),
                          text = "Is this the seed that came with bill " + bills +
                                 "\rand is in stock already? After No as much comes again";
        const auto [answer, is_new] = answers.try_emplace(text);
        if (is_new) answer->second = (is_void() ? noyes : yesno)(MSGF_BOX | MSGF_QUESTION, text.c_str(), 0, 0) & 0xFF;
        if (!answer->second) continue;
        if (is_more) {
            const std::string its = trade::quantity_text(share(load.quantity, left, quantity));
            const std::string told = "Only " + its + " of it came with " + bills + ".\rType " +
                                     (is_void() ? "it anew, with " : "") + "the rest on a line of its own.";
            return refuse(*this, at(out.quantity), told.c_str(), line);
        }
        named[stock] += quantity;
        mark_billed(line);
        if (is_void()) billed_meanwhile_.insert(line);
    }
    billed_meanwhile_.empty() ? leave_orders_of_bills() : leave_to_bills();
    return false;
}

bool Process::repeats_stock()
{
    if (!brings_seed() || lines(in) || is_still()) return false;
    const std::vector<SeedMove> loads = typed_moves(out);
    std::map<DMA, std::pair<u16, i64>> lots;  // on which line first, and how much of all
    for (u16 line = 1; line <= loads.size(); ++line)
        if (const SeedMove& load = loads[line - 1u]; load.seed.lot && begins_to_count(line))
            lots.try_emplace(load.seed.lot, line, 0).first->second.second += stocked(load);
    return std::ranges::any_of(lots, [&](const auto& lot) {
        const auto [line, quantity] = lot.second;
        return seed::repeats_stock(*this, at(out.seed), line, seed_at(out, line), quantity);
    });
}

// What has come with a bill while this one was void isn't brought back by it.
void Process::leave_to_bills()
{
    std::vector<SeedMove> made = seed_on(own_.record, seed_made);
    for (const u16 line : billed_meanwhile_) {
        mark_billed(line);
        if (line <= made.size()) made[line - 1u].done = {};
    }
    leave_orders_of_bills();
    store_seed(own_.record, seed_made, made);
    follow_bills();
}

void Process::ask_about_draws(MMD* before, MMD* now)
{
    seed::Redrawing all = drawing(before, now);
    remark(*this, all.ask(own_));
    tell_its_bill(before, now);
    tell_warnings_left(before, now);
}

// For seed that comes by this receiver no more, or into another lot.
void Process::tell_its_bill(MMD* before, MMD* now)
{
    if (!before || !seed::brings_crop(before)) return;
    std::map<DMA, std::set<std::string>> left;
    for (const SeedMove& load : moves_on(before).made)
        if (load.seed.lot) left[load.seed.lot].insert(seed::name_of_load(seed::load_on(before, load.of.line)));
    for (u16 line = 1; now && line <= rllin(now, pr::out_lot); ++line)
        if (const auto lot = left.find(rlget(now, pr::out_lot, line)); lot != left.end())
            lot->second.erase(seed::name_of_load(when(line, 0)));
    std::set<std::string> bills;
    for (const auto& [lot, loads] : left) bills.merge(seed::bills_left(dbcur, lot, loads, own_.address));
    remark(*this, seed::tell_to_correct(bills));
}

// Once there is a bill for received seed, that says what it costs: it has taken back what the seed had cost when it came. Just
// that is still to come, however much of it there is.
void Process::follow_bills()
{
    own_.has_bill = 0;
    own_.billed = {};
    std::copy_n(agreed_.begin(), std::min(agreed_.size(), own_.billed.size()), own_.billed.begin());
    if (is_still() || !brings_seed()) return;
    std::map<DMA, std::vector<u16>> stocks;
    for (u16 line = 1, last = lines(out); line <= last; ++line)
        if (const DMA stock = seed::stock_of(dbcur, seed_at(out, line));
            stock && number_at(out.quantity, line) > 0 && !codes_on(out, line).stays)
            if (!lines(in) || contract_at(line)) stocks[stock].push_back(line);
    for (const auto& [stock, its] : stocks) {
        seed::Deliveries all(dbcur, stock, own_.address, own_.billed);
        std::vector<seed::Load> loads;
        for (const u16 line : its)
            loads.push_back(
                {.receiver = own_.address,
                 .contract = contract_at(line),
                 .when = when(line, 0),
                 .quantity = counted_in(seed_at(out, line), number_at(out.quantity, line), measure_at(out, line), {})});
        const seed::Delivery& delivery = all.of(loads);
        if (delivery.bills.empty()) continue;
        own_.has_bill = 1;
        std::vector<i64> values, quantities;
        for (size_t at = 0; at < its.size(); ++at) {
            show_value(out, its[at]);
            values.push_back(loads[at].usual = loads[at].cents = value_on(out, its[at]));
            quantities.push_back(loads[at].quantity);
        }
        const bool has_values = std::accumulate(values.begin(), values.end(), i64(0));
        const std::vector<Worth> parts = seed::by_weight({all.to_bring(loads)}, has_values ? values : quantities);
        for (size_t at = 0; at < its.size(); ++at) {
            put_value(out, its[at], seed::sum(parts[at]));
            const bool is_typed = own_.record && was_typed(this->at(out.cost), its[at]) &&
                                  number_at(out.cost, its[at]) != s8btd(fdget(own_.record, pr::out_cost, its[at]));
            if (is_typed && delivery.is_billed())
                remark(*this, delivery.numbers(dbcur) + " tells what this seed costs. Correct it there.");
        }
    }
}

// Somebody has typed it since it was filed, and no bill says what that seed costs.
bool Process::has_new_price(u16 line) const
{
    const u16 filed = line_on_file(p_.p_IT, line);
    return number_at(out.cost, line) && was_typed(at(out.cost), line) && !codes_on(out, line).stays &&
           !(filed && number_at(out.cost, line) == s8btd(fdget(own_.record, pr::out_cost, filed))) &&
           !seed::has_bill(dbcur, seed_at(out, line).lot, own_.address);
}

// Growers are paid for what comes on their contracts. Nobody is asked once more when the next truck is weighed.
bool Process::lacks_contract()
{
    const DMA grower = rlget(nullptr, p_.p_NM, 0);
    if (!is_on(Plant::receiver) || own_.record || !grower || rllin(nullptr, p_.p_GC) || is_still()) return false;
    constexpr u16 open = 0;
    std::string number;
    for (Walk his(dbcur, gbl->poix2[dbcur], grower, open); const DMA address : his) {
        const Record contract(is_growers(address) ? rcredf(dbcur, address, po::file) : nullptr);
        bool suits = false;
        for (u16 line = 1, last = lines(out); contract && line <= last; ++line) {
            const Seed seed = seed_at(out, line);
            suits |= begins_to_count(line) && !seed::is_consigned(dbcur, seed.lot) &&
                     !seed::lines_for(dbcur, contract, seed, seed::Lines::open).empty();
        }
        if (!suits) continue;
        // Not all came last year: that contract is open, too, and isn't meant where there is a new one.
        const bool is_settled =
            std::ranges::any_of(seed::statements_on(dbcur, contract), &seed::GrowersStatement::settles);
        if (number.empty() || !is_settled) number = text_in(contract, po::number);
        if (!is_settled) break;
    }
    const std::string text =
        "Contract " + number + " is open for such seed of this grower: without it he isn't paid - file anyway";
    if (number.empty() || user_agrees(text.c_str())) return false;
    go_to(pws, p_.p_GC);
    return true;
}

// Whoever types another price than was agreed may think that the grower gets it.
void Process::tell_agreed_prices()
{
    std::set<std::string> told;
    for (u16 line = 1, last = lines(out); is_on(Plant::receiver) && line <= last; ++line) {
        const DMA address = contract_at(line);
        const Record contract(has_new_price(line) ? rcredf(dbcur, address, po::file) : nullptr);
        const Seed seed = seed_at(out, line);
        const Measure measure = measure_at(out, line);
        const u16 from = contract ? line_on(contract, seed, measure) : u16(0);
        const UnitPrice agreed = from ? agreed_cost(contract, from, seed, measure) : UnitPrice();
        if (agreed && agreed != number_at(out.cost, line))
            told.insert("Contract " + text_in(contract, po::number) + " says " +
                        trimmed(listed_amount(agreed, "#########^####")) +
                        (is_growers(address) ? ", and growers are paid by that" : "") +
                        ". If another price was agreed, type it there.");
    }
    for (const std::string& one : told) remark(*this, one);
}

bool Process::draw_anew(MMD* before, MMD* now)
{
    seed::Redrawing all = drawing(before, now);
    all.take_answers(own_.answers);
    return all.carry_out([&](const seed::Redrawing::On& on) {
        if (!on.changed) return true;
        if (now) fixput<u16>(on.record, po::last_receipt, fixget<u16>(now, pr::date));
        return rcwrt(dbcur, on.record) != 0;
    });
}

bool Process::is_overtaken() const
{
    if (!own_.answers[0]) return false;
    const Record now = typed_process();
    seed::Redrawing all = drawing(own_.record, now);
    all.take_answers(own_.answers);
    return all.is_overtaken("Contract");
}

// ---- Choosing one

DMA Process::choose_contract()
{
    PickList list(pws,
                  {{"Date", COL_DATE, 70},
                   {"Contract", COL_ID, 90},
                   {"Name", COL_TEXT, 200},
                   {"Variety", COL_TEXT, 150},
                   {"Qty Remaining", COL_TEXT, 110}},
                  24);
    reset_ctrlc();
    constexpr u16 open = 0;
    for (Walk his(dbcur, gbl->poix2[dbcur], rlget(nullptr, p_.p_NM, 0), open); const DMA address : his) {
        if (ctrlc() || list.user_is_done()) break;
        const Record contract(rcredf(dbcur, address, po::file));
        if (!contract) continue;
        const Record variety = linked(dbcur, contract, po::variety);
        list.add(address, {short_date(fixget<u16>(contract, po::date)).c_str(), fdget(contract, po::number, 1),
                           linked_name(dbcur, contract, po::vendor).c_str(),
                           (variety ? text_in(variety, rec::variety::name) : "").c_str(),
                           (text_in(contract, po::open_quantity) + " " + text_in(contract, po::unit)).c_str()});
    }
    if (!list.empty()) return list.choice();
    const bool has_grower = rlget(nullptr, p_.p_NM, 0);
    message(MSGF_NOTE, has_grower ? "No open contracts" : "Type the grower first: * lists his open contracts");
    return 0;
}

void Process::enter_contract()
{
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE || is_looked_for(*this) || change_refused(*this))
        return;
    const u16 line = pws->G_fldlin;
    const bool wants_list = take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    DMA address = 0;
    if (wants_list || typed.ends_with('*')) {
        address = choose_contract();
        if (!address) {
            set_link(p_.p_GC, line, "", 0);
            return go_to(pws, p_.p_GC, line);
        }
    } else if (!typed.empty()) {
        address = find_text(dbcur, gbl->poix1[dbcur], typed.c_str());
        if (!address) message(MSGF_TIMED, "Contract not found");
    }
    const Record before(rcredf(dbcur, rlget(nullptr, p_.p_GC, line), po::file)),
        contract(rcredf(dbcur, address, po::file));
    rlput(nullptr, p_.p_GC, line, contract ? address : 0);
    if (!contract) return follow_owed();
    const uchar* const codes = fdget(contract, po::codes, 1);
    if (CheckFlagString(codes, "0")) message(MSGF_NOTE, "Contract is voided");
    if (CheckFlagString(codes, "1")) message(MSGF_NOTE, "Contract is already completed");
    const DMA typed_name = rlget(nullptr, p_.p_NM, 0);  // his own contract tells who shares it
    const bool is_of_other = before && typed_name == rlget(before, po::vendor, 1);
    if (is_proposal(p_.p_NM, 1, is_of_other) || (on_screen(p_.p_PA) && typed_name == rlget(contract, po::vendor, 1))) {
        for (u16 grower = rllin(nullptr, p_.p_NM); grower; --grower)
            for (const u16 column : columns_of_list(p_.p_NM)) remove_line({column, column}, grower);
        seed::show_growers(dbcur, seed::growers_on(contract), growers());
        if (const Record name = linked(dbcur, contract, po::vendor); name) set(p_.p_POUND, address_line(name).c_str());
        note_proposed(p_.p_NM, 1);
        own_.bad_name = 0;
    }
    set_link(p_.p_GC, line, fdget(contract, po::number, 1), address);
    follow_owed();
    if (is_on(Plant::receiver)) tell_owner_of_contract();
    if (is_on(Plant::receiver) && on_screen(p_.p_PA) && !own_.record)
        if (const std::string open = choose_open_receipt(); !open.empty()) return go_on_with(open);
    if (!before || before->MMD_RCD->RCD_mlDMA != address) {
        if (before && is_on(Plant::receiver)) exchange_loads(before, contract);
        follow_contract(before, contract);
    }
    if (is_on(Plant::receiver))
        take_load(contract);
    else if (!rlget(nullptr, p_.p_IT, line))
        take_open_lines(contract, line);
    show_zone(contract);
}

// ---- What it says about a line

UnitPrice Process::agreed_cost(MMD* contract, u16 from, const Seed& seed, const Measure& wanted) const
{
    double price = 0;
    GetContractPrice(seed.lot, 0, 4, text_in(contract, po::cost_text, from).c_str(), &price, 0);
    const UnitPrice cost =
        price != 0 ? UnitPrice(std::llround(price * 10000)) : filed_price(fdget(contract, po::unit_cost, from));
    return seed::cost_agreed(contract, from, cost, seed, wanted);
}

i64 Process::open_on(MMD* contract, u16 from, const Seed& seed, const Measure& wanted) const
{
    const i64 open = quantity_in(fdget(contract, po::open_quantity, from));
    return counted_at_least(seed, open, seed::order_measure(contract, from), wanted);
}

// Usual costs don't take its place any more.
void Process::show_agreed(u16 line, UnitPrice cost)
{
    show_cost(out, line, cost);
    forget_who_said(at(out.cost), line);
}

// As much is open whichever lot comes and in whatever bags, for as much: what was ordered alive is more in bulk, and one
// of that costs less. False: the cost isn't that of an order.
bool Process::follow_order(u16 line, const Seed& before, const Seed& now, const Measure& was_in)
{
    const Record order(rcredf(dbcur, contract_at(line), po::file));
    const std::vector<u16> its = seed::lines_for(dbcur, order, before);
    const Measure is_in = measure_at(out, line);
    const i64 quantity = number_at(out.quantity, line), cost = number_at(out.cost, line);
    const auto open = std::ranges::find_if(
        its, [&](u16 from) { return quantity && quantity == open_on(order, from, before, was_in); });
    const auto agreed =
        std::ranges::find_if(its, [&](u16 from) { return cost && cost == agreed_cost(order, from, before, was_in); });
    const auto is_told = [line](u16 column) { return was_typed(column, line) || was_proposed(column, line); };
    const auto line_now = [&](u16 from) {  // 0: other goods came, and weren't ordered
        return seed::is_same_variety(dbcur, before.variety, now.variety) ? from : line_on(order, now, is_in);
    };
    if (open != its.end() && !own_.record && !is_told(at(out.quantity)))
        if (const u16 from = line_now(*open)) put_number(out.quantity, line, open_on(order, from, now, is_in));
    if (agreed == its.end() || was_proposed(at(out.cost), line)) return false;  // as what goes in does
    const u16 from = line_now(*agreed);
    show_agreed(line, from ? agreed_cost(order, from, now, is_in) : usual_cost(now, is_in));
    return true;
}

// What the wrong contract had agreed on; and what was only proposed for a lot before any was named, unless it comes of
// other seed.
void Process::follow_contract(MMD* before, MMD* now)
{
    const bool takes_price = !own_.record && !is_on(Plant::receiver) && !lines(in);
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        if (!has_one_contract() && rlget(nullptr, p_.p_GC, line) != now->MMD_RCD->RCD_mlDMA) continue;
        const Seed seed = seed_at(out, line);
        const Measure measure = measure_at(out, line);
        const u16 was = line_on(before, seed, measure), is = line_on(now, seed, measure);
        if (!is) continue;
        const UnitPrice agreed = agreed_cost(now, is, seed, measure);
        if ((was && number_at(out.cost, line) == agreed_cost(before, was, seed, measure)) ||
            (takes_price && agreed && !has_own_cost(line) && is_proposal(at(out.cost), line)))
            show_agreed(line, agreed);
    }
}

u16 Process::line_on(MMD* contract, const Seed& seed, const Measure& counted_in) const
{
    const std::vector<u16> its = seed::lines_for(dbcur, contract, seed, seed::Lines::all, counted_in);
    return its.empty() ? u16(0) : its.front();
}

void Process::take_line(MMD* contract, u16 from, u16 line)
{
    Seed seed{rlget(contract, po::variety, from), rlget(contract, po::lot, from)};
    if (const Seed typed = seed_at(out, line); seed::is_same_variety(dbcur, typed.variety, seed.variety)) seed = typed;
    const Record variety(rcredf(dbcur, seed.variety, rec::variety::file)), lot(rcredf(dbcur, seed.lot, rec::lot::file));
    if (!variety) return;
    if (!rlget(nullptr, p_.p_IT, line)) {
        set_link(p_.p_IT, line,
                 (text_in(variety, rec::variety::number) + (lot ? "." + text_in(lot, rec::lot::number) : "")).c_str(),
                 seed.variety);
        rlput(nullptr, u16(p_.p_IT + 1), line, lot ? seed.lot : 0);
    }
    place_seed(out, line, {}, seed, text_in(contract, po::package, from));
}

// Trucks are weighed for a contract of one variety: what comes is known.
void Process::take_load(MMD* contract)
{
    if (rllin(contract, po::variety) != 1) return;
    take_line(contract, 1, 1);
    const UnitPrice agreed = agreed_cost(contract, 1, seed_at(out, 1), measure_at(out, 1));
    if (agreed && is_proposal(at(out.cost), 1)) show_agreed(1, agreed);
    if (on_screen(p_.p_PL) && is_blank(text_of(p_.p_PL))) {
        const Record lot = seed::whole_lot(dbcur, rlget(contract, po::lot, 1));
        const std::string place = lot ? text_in(lot, rec::lot::place) : "";
        set(p_.p_PL, (!place.empty() ? place : seed::parted(text_in(contract, po::package)).place).c_str());
    }
    go_to(pws, on_screen(p_.p_GW) ? p_.p_GW : p_.p_IF);
}

// What the trucks bring was told by the wrong contract.
void Process::exchange_loads(MMD* before, MMD* now)
{
    if (rllin(before, po::variety) != 1 || rllin(now, po::variety) != 1) return;
    const Seed told{rlget(before, po::variety, 1), rlget(before, po::lot, 1)};
    if (seed::is_same_variety(dbcur, told.variety, rlget(now, po::variety, 1))) return;
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        const Seed seed = seed_at(out, line);
        if (was_typed(p_.p_IT, line) || seed.variety != told.variety || seed.lot != told.lot) continue;
        rlput(nullptr, p_.p_IT, line, 0);
        set_line(at(out.cost), line, "");
        take_line(now, 1, line);
    }
}

void Process::take_open_lines(MMD* contract, u16 line)
{
    const std::string number = text_in(contract, po::number);
    for (u16 from = 1; from <= rllin(contract, po::variety); ++from) {
        const i64 open = quantity_in(fdget(contract, po::open_quantity, from));
        if (open <= 0 || is_blank(fdget(contract, po::open_quantity, from)) || !rlget(contract, po::variety, from))
            continue;
        if (!has_one_contract()) set_link(p_.p_GC, line, number.c_str(), contract->MMD_RCD->RCD_mlDMA);
        if (is_blank(text_of(p_.p_U2, line))) set_line(p_.p_U2, line, text_in(contract, po::unit, from).c_str());
        take_line(contract, from, line);
        const Seed seed = seed_at(out, line);
        const Measure measure = measure_at(out, line);
        put_number(out.quantity, line, open_on(contract, from, seed, measure));
        if (const UnitPrice agreed = agreed_cost(contract, from, seed, measure)) show_agreed(line, agreed);
        show_value(out, line);
        ++line;
    }
    follow_lines();
}

// Cleaning is priced by the zone in which the seed has grown.
void Process::show_zone(MMD* contract) const
{
    if (!on_screen(p_.p_CD) || !operation().cleans) return;
    const u16 from = line_on(contract, seed_at(in, 1));
    const std::string zone = from ? text_in(contract, po::zone, from) : "";
    for (u16 line = 1; !zone.empty() && line <= fdlin(nullptr, p_.p_CD); ++line)
        if (text_in(nullptr, p_.p_CD, line).starts_with("ZONE"))
            return set_line(p_.p_CD, line, ("ZONE " + zone.substr(0, 1)).c_str());
}

// ---- Receipts that are still open

std::string Process::choose_open_receipt()
{
    const DMA name = rlget(nullptr, p_.p_NM, 0), contract = rlget(nullptr, p_.p_GC, 1);
    PickList list(pws,
                  {{"Date", COL_DATE, 60},
                   {"Receiver", COL_ID, 100},
                   {"Name", COL_TEXT, 300},
                   {"Lot", COL_TEXT, 150},
                   {"Variety", COL_TEXT, 200}},
                  24);
    if (pws->G_prompt == p_.p_GC) list.comes_unasked();  // whoever has said the contract types what the truck weighs
    reset_ctrlc();
    const auto add = [&](DMA address) {
        const Record receipt(rcredf(dbcur, address, file()));
        if (!receipt || fixget<u16>(receipt, pr::status) & (pr::f_void | pr::f_closed) || was_settled(address)) return;
        const Operation done = Operation::of(receipt);
        const Record entry = beside(receipt), whose = entry ? name_of(dbcur, entry) : Record();
        if (!done.receives || !done.in_process || !whose || (name && whose->MMD_RCD->RCD_mlDMA != name)) return;
        const Record lot = linked(dbcur, receipt, pr::out_lot), variety = linked(dbcur, receipt, pr::out_variety);
        const std::string seed =
            variety ? text_in(variety, rec::variety::name) + " " + text_in(variety, rec::variety::kind) : "";
        list.add(address, {short_date(fixget<u16>(receipt, pr::date)).c_str(), fdget(receipt, pr::number, 1),
                           fdget(whose, rec::name::full_name, 1), (lot ? text_in(lot, 1) : "").c_str(), seed.c_str()});
    };
    const auto goes_on = [&] { return !ctrlc() && !list.user_is_done(); };
    constexpr u16 open = 0;
    if (contract) {
        std::set<DMA> listed;  // with each of its loads
        for (Walk on_it(dbcur, gbl->procix4[dbcur], contract); const DMA address : on_it)
            if (goes_on() && listed.insert(address).second) add(address);
    } else {
        for (Walk all(dbcur, gbl->procix5[dbcur], open); const DMA address : all)
            if (goes_on()) add(address);
    }
    const Record chosen(list.empty() ? nullptr : rcredf(dbcur, list.choice(), file()));
    return chosen ? text_in(chosen, pr::number) : "";
}

}  // namespace conditioning

// Its growers were settled with: no truck comes on it any more. Who pays no harvest advances would have all of them open.
i16 was_settled(DMA address)
{
    using namespace conditioning;
    const u16 dbcur = get_thread_dbcur();
    const Record receipt(rcredf(dbcur, address, pr::file));
    for (const DMA one : receipt ? seed::links_in(receipt, pr::contract) : std::set<DMA>())
        if (const Record contract(rcredf(dbcur, one, po::file)); contract)
            for (const seed::GrowersStatement& statement : seed::statements_on(dbcur, contract))
                if (statement.settles() && statement.paid_for.contains(address)) return 1;
    return 0;
}
