// What a bill does when it is filed: orders are received, seed goes into its lots, and what it costs runs on into what was
// made of it since.
#include "cropbills.h"
#include <ranges>
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/billed.h"
#include "../../trade/goods.h"
#include "../../trade/payments.h"
#include "../lines/sold_seed.h"
#include "../lines/varieties.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace cropbills
{

using namespace document;
using seed::Draws;
using trade::quantity_in;
namespace po = rec::seed_po;

using seed::f_not_here, seed::flags_on, seed::receives_nothing, seed::waits;
constexpr u32 moves_nothing = receives_nothing | f_not_here;  // the seed comes later, or is there

// ---- Orders

static Quantity received_on(MMD* bill, u16 line)
{
    const uchar* const quantity = fdget(bill, pi::received, line);
    if (!is_blank(quantity)) return quantity_in(quantity);
    return is_blank(fdget(bill, pi::ordered, line)) ? quantity_in(quantity) : Quantity();
}

seed::Drawn SeedBill::drawn_by(MMD* bill) const
{
    seed::Drawn drawn;
    if (!bill || kind.status.of(bill) & STATUS_VOID) return drawn;
    for (u16 line = 1; line <= rllin(bill, pi::order); ++line) {
        const DMA order = rlget(bill, pi::order, line), variety = rlget(bill, pi::variety, line);
        const std::string words = text_in(bill, pi::description, line);
        if (!order) continue;
        std::vector<seed::SeedDraw>& lines = drawn[order];  // which lists the invoice also when nothing came on it
        const bool is_tax = !variety && words.find(" commission tax @ ") != words.npos;
        const i64 quantity = flags_on(bill, line) & receives_nothing ? Quantity() : received_on(bill, line);
        const bool is_empty = !variety && words.empty() && is_blank(fdget(bill, pi::unit_price, line));
        if (!quantity || is_tax || is_empty) continue;
        Measure in = seed::measure_in(bill, pi::unit, pi::package, line);
        const bool is_live = !is_blank(fdget(bill, pi::pls_mark, line));
        in.live = s8btd(fdget(bill, pi::pls_factor, line));
        if (is_live && !in.live) in.live = 10000;  // nobody had tested it
        lines.push_back({.seed = {variety, rlget(bill, pi::lot, line)},
                         .quantity = quantity,
                         .measure = in,
                         .words = words,
                         .ship_date = {},
                         .line = u16(sbtol(fdget(bill, pi::po_line, line)))});
        if (is_live) seed::draw_as_typed(lines.back());
    }
    return drawn;
}

seed::Redrawing SeedBill::drawing(MMD* before, MMD* now) const
{
    return {dbcur, Draws::invoice, own_.address, drawn_by(before), drawn_by(now)};
}

void SeedBill::ask_about_draws(MMD* before, MMD* now)
{
    seed::Redrawing all = drawing(before, now);
    remark(*this, all.ask(own_));
    tell_its_freight(before, now);
}

// Seed comes by this bill no more, or into another lot.
void SeedBill::tell_its_freight(MMD* before, MMD* now)
{
    std::set<std::string> bills;
    const std::set<DMA> lots = seed::links_in(now, pi::lot);
    for (const SeedMove& line : moves_on(before))
        if (line.done.quantity > 0 && !lots.contains(line.seed.lot))
            bills.merge(seed::bills_left(dbcur, line.seed.lot, {seed::name_of_load({own_.address})}, own_.address));
    remark(*this, seed::tell_to_correct(bills));
}

// Two who bill the same order would pay for its seed twice.
bool SeedBill::refuses_orders_drawn_on()
{
    const std::set<DMA> orders = seed::links_in(nullptr, p_.p_PO);
    return std::ranges::any_of(own_.taken_over, [&](TakenOrder& one) {
        return orders.contains(one.order) && trade::refuses_order_drawn_on(dbcur, one.order, open_orders, one.as_taken);
    });
}

// What is billed and hasn't come waits on a line of its own. All of it costs as much as before.
void SeedBill::part_rest(u16 line, i64 missing)
{
    const u16 copied = has_commission(line) ? 2 : 1, rest = u16(line + copied);
    const i64 all = counted(line), left = share(all, missing, in_stock(line)), amount = cents_at(p_.p_AM, line);
    for (u16 i = 0; i < copied; ++i) copy_columns(own_, columns(), u16(line + i), u16(rest + i));
    for (const u16 column : {p_.p_QO, p_.p_QR}) {
        if (column == p_.p_QO && is_blank(text_of(column, line))) continue;
        seed::put_counted(column, line, (column == p_.p_QR ? all : quantity_in(text_of(column, line))) - left);
        seed::put_counted(column, rest, left);
    }
    set_line(p_.p_LC, rest, flagtb(btflag(text_of(p_.p_LC, rest)) | pi::f_hold));
    set_line(p_.p_AM, line, "");
    show_amount(line);
    put_cents(p_.p_AM, rest, amount - cents_at(p_.p_AM, line));
    show_amount(rest);
    for (const u16 one : {line, rest}) follow_worth(one);
    show_total();
    remark(*this, "What is still to come waits on line " + std::to_string(rest) +
                      ".\rWhen it is there, take the 7 out of its flags (Ctrl+PgDn twice), and file the bill.");
}

// Nobody waits for what is only weighed otherwise, nor for what is others' on the contract.
i64 SeedBill::missing_on(u16 line) const
{
    seed::Deliveries all = deliveries(stock_on(line), line);
    const seed::Billed its = billed_on(line, all);
    i64 there = 0;
    for (const seed::Load& load : all.of(its).loads) there += load.quantity;
    if (!there) return its.quantity;
    return std::min(all.of(its).missing(), its.quantity);
}

bool SeedBill::ask_about_rest(u16 line, i64 missing)
{
    if (missing <= 0 || lines() >= most_lines ||
        !user_agrees("Less of it has come than is billed. Will the rest come later"))
        return false;
    const std::string receivers = text_in(nullptr, p_.p_RV, line);
    mark_received(line, false);
    part_rest(line, missing);
    mark_received(line, true);
    set_line(p_.p_RV, line, receivers.c_str());
    return true;
}

// Seed goes back on a line with a minus. What was billed and is missing can't: the vendor only takes less for the rest.
bool SeedBill::tells_what_never_came()
{
    const std::vector<SeedMove> filed = moves_on(own_.record);
    const Record now = typed_bill();
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const DMA lot = rlget(nullptr, u16(p_.p_IN + 1), line);
        const i64 credited = -in_stock(line);
        const auto has_gone = [&](const SeedMove& old) { return old.seed.lot == lot && old.done.quantity < 0; };
        if (!lot || credited <= 0 || flags_on(now, line) & moves_nothing || std::ranges::any_of(filed, has_gone))
            continue;
        const DMA vendor = rlget(nullptr, p_.p_NM, 0);
        const seed::Missing missing = seed::missing_of(dbcur, lot, own_.address, {vendor}, credited),
                            waiting = seed::waiting_for(dbcur, lot, own_.address, vendor);
        const bool waits = waiting.quantity > missing.quantity;
        const i64 most = std::max(missing.quantity, waiting.quantity);
        const std::string text = "Is this the seed of " + seed::named((waits ? waiting : missing).bills) +
                                 " that never came?\rAfter No it goes back to the vendor";
        if (most <= 0 || !(yesno(MSGF_BOX | MSGF_QUESTION, text.c_str()) & 0xFF)) continue;
        if (credited > most) {
            const std::string its = trade::quantity_text(share(-counted(line), most, credited));
            const std::string told = "Only " + its + " of it never came.\rType the rest on a line of its own.";
            return !refuse(*this, p_.p_QR, told.c_str(), line);
        }
        if (!waits) {
            const DMA order = rlget(nullptr, p_.p_PO, line);
            mark_received(line, true);
            name_receivers(line, missing.receivers);
            if (missing.orders.contains(order)) set_link(p_.p_PO, line, "", 0);
        } else {  // it waits with what it is for
            set_line(p_.p_LC, line, flagtb(btflag(text_of(p_.p_LC, line)) | pi::f_hold));
        }
        show_variance(line);
    }
    return true;
}

// Their names, where this vendor isn't among them. Contracts say who shares them.
std::string SeedBill::brought_by_others(std::span<const seed::Load> loads) const
{
    std::set<std::string> names;
    for (const seed::Load& load : loads) {
        const DMA by = load.contract ? 0 : seed::brought_by(dbcur, load.receiver);
        if (!by || by == rlget(nullptr, p_.p_NM, 0)) return "";
        names.insert(text_in(Record(rcred(dbcur, by)), rec::name::full_name));
    }
    return seed::named(names);
}

// They came on the order that it names: just as much as it is for, or as much again isn't open there.
bool SeedBill::is_surely_for(u16 line, std::span<const seed::Load> loads) const
{
    const DMA address = rlget(nullptr, p_.p_PO, line);
    const Record order(is_void() ? nullptr : rcredf(dbcur, address, po::file));
    const auto is_its = [=](const seed::Load& load) { return load.contract == address; };
    if (!order || !std::ranges::all_of(loads, is_its)) return false;
    i64 came = 0;
    for (const seed::Load& load : loads) came += load.quantity;
    const i64 billed = in_stock(line);
    if (billed > came || loads.size() == 1)
        if (seed::is_same(billed, came) || billed > came) return seed::is_same(billed, came);
    i64 open = 0;
    for (const u16 from : open_lines_for(order, line))
        open += converted(seed::linked_seed(p_.p_IN, line), quantity_in(fdget(order, po::open_quantity, from)),
                          seed::order_measure(order, from), {})
                    .value_or(billed);
    return open < billed;
}

// Who has marked the line himself has said so.
bool SeedBill::is_for(u16 line, std::span<const seed::Load> loads, const std::string& receivers)
{
    if ((is_received_now(line) && is_blank(text_of(p_.p_RV, line))) || is_surely_for(line, loads)) return true;
    const std::string others = brought_by_others(loads);
    const std::string text = "Is this the seed that came on receiver " + receivers +
                             (others.empty() ? "" : " from " + others) +
                             "\rand is in stock already? After No as much comes again";
    const auto [answer, is_new] = answers_.try_emplace(text, false);  // a warehouse's file brings many lots
    if (is_new)
        answer->second =
            (is_void() || !others.empty() ? noyes : yesno)(MSGF_BOX | MSGF_QUESTION, text.c_str(), 0, 0) & 0xFF;
    return answer->second;
}

// By receivers that no bill is for, if the clerk says so: the line names them. How much of it is still missing.
i64 SeedBill::name_what_came(u16 line, i64 missing)
{
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    std::vector<seed::Load> loads = deliveries(stock_on(line), u16(lines() + 1)).unbilled(vendor);
    seed::put_paid_last(dbcur, vendor, loads);
    loads = seed::loads_for(std::move(loads), missing, dttos(text_of(p_.p_DT)));
    std::set<std::string> numbers;
    i64 came = 0, his = 0;
    for (const seed::Load& load : loads) {
        numbers.insert(text_in(Record(rcred(dbcur, load.receiver)), 1));
        came += load.quantity;
        his += load.his;
    }
    if (loads.empty() || !is_for(line, loads, seed::named(numbers))) return missing;
    const bool is_new = mark_received(line, true);
    name_receivers(line, numbers);
    if (is_void()) came_meanwhile_[line] = {text_in(nullptr, p_.p_RV, line), false, is_new};
    if (is_received_now(line)) own_.came += std::min(seed::is_like(missing, his) ? his : came, missing);
    return seed::is_same(came, missing) ? 0 : std::max<i64>(missing - came, 0);
}

// What a receiver has brought is in stock: the bill only tells what it costs.
void SeedBill::tell_what_came()
{
    own_.came = 0;
    answers_.clear();
    const std::vector<SeedMove> filed = moves_on(own_.record);
    Record now = typed_bill();
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const DMA stock = stock_on(line);
        if (is_received_now(line) && counted(line) > 0 && !was_typed(p_.p_LC, line) && !billed_on(line).came)
            mark_received(line, false);  // its receiver is void since he was asked
        const bool was_received = is_received(line);
        const auto has_brought = [&](const SeedMove& old) {
            return seed::stock_of(dbcur, old.seed) == stock && old.done.quantity;
        };
        if (!was_received) leave_order_of_truck(line);
        if (!stock || counted(line) <= 0 || flags_on(now, line) & (was_received ? receives_nothing : moves_nothing) ||
            (!was_received && std::ranges::any_of(filed, has_brought)))
            continue;
        i64 missing = was_received ? missing_on(line) : in_stock(line);
        if (missing) missing = name_what_came(line, missing);
        if (!is_received(line)) continue;
        const u16 own = was_received ? line_before(line) : u16(0);
        const bool is_more = !own || own > filed.size() || in_stock(line) > stocked(filed[own - 1u]);
        if (is_more && !is_void() && ask_about_rest(line, missing)) {
            last = lines();
            now = typed_bill();
        }
        leave_order_received(line);
        show_variance(line);
    }
}

// It has counted that seed when it came: by its bill, and later by the truck that names the order,
void SeedBill::leave_order_of_truck(u16 line)
{
    const DMA order = rlget(nullptr, p_.p_PO, line);
    const u16 own = line_before(line);
    if (order && own && rlget(filed_last(), pi::order, own) != order &&
        seed::was_counted_by_truck(dbcur, order, stock_on(line), in_stock(line)))
        set_link(p_.p_PO, line, "", 0);
}

// or by the receiver for which this is the bill.
void SeedBill::leave_order_received(u16 line)
{
    const DMA order = rlget(nullptr, p_.p_PO, line);
    if (!order) return;
    seed::Deliveries all = deliveries(stock_on(line), line);
    const seed::Billed its = billed_on(line, all);
    if (!std::ranges::count(all.of(its).loads, order, &seed::Load::contract)) return;
    if (const auto meanwhile = came_meanwhile_.find(line); meanwhile != came_meanwhile_.end())
        meanwhile->second.is_counted = true;
    set_link(p_.p_PO, line, "", 0);
}

// Growers are paid for a load by statements or by bills. Nobody is asked about what this bill was for when it was filed.
bool SeedBill::pays_growers_again() const
{
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    const bool was_his = has_effect() && party_of({own_.record, own_.entry}) == vendor;
    std::map<DMA, seed::Billed> more;  // by lot
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (!is_received(line) || counted(line) <= 0) continue;
        const seed::Billed now = billed_on(line);
        const u16 own = was_his ? line_before(line) : u16(0);
        const i64 quantity = now.quantity - (own ? seed::billed_on(dbcur, own_.record, own).quantity : 0);
        if (quantity <= 0) continue;
        seed::Billed& its =
            more.try_emplace(stock_on(line), seed::Billed{.bill = own_.address, .vendor = vendor}).first->second;
        its.receivers.insert(now.receivers.begin(), now.receivers.end());
        its.quantity += quantity;
    }
    std::string paid;
    for (const auto& [lot, its] : more)
        if (const std::string numbers = seed::statements_for(dbcur, lot, its); !numbers.empty())
            paid += (paid.empty() ? "" : ", ") + numbers;
    return !paid.empty() && !user_agrees(("Growers were paid for this seed by statement " + paid +
                                          " already.\rThis bill would pay for it again. Continue")
                                             .c_str());
}

// A receiver is void since the clerk was asked, or another bill is for what it has brought.
bool SeedBill::lacks_what_came() const
{
    i64 came = 0;
    for (u16 line = 1, last = lines(); own_.came && line <= last; ++line) came += came_on(line);
    if (own_.came - came <= own_.came / 100) return false;  // a truck was weighed again
    message(MSGF_TIMED, "What had come has changed meanwhile. Nothing was filed: file it again.");
    return true;
}

bool SeedBill::is_overtaken() const
{
    const std::set<DMA> orders = seed::links_in(nullptr, p_.p_PO);
    for (const auto& [order, as_taken] : own_.taken_over)
        if (orders.contains(order) && trade::refuses_overtaken_order(dbcur, order, open_orders, as_taken)) return true;
    if (lacks_what_came()) return true;
    const Record now = typed_bill();
    seed::Redrawing all = drawing(own_.record, now);
    all.take_answers(own_.answers);
    return all.is_overtaken("Order");
}

// An order counts the receipts that are still to come on it, unless it says -1.
static void count_receipt(MMD* order, int change)
{
    const uchar* const left = fdget(order, po::receipts_left, 1);
    if (!change || is_blank(left) || sbtol(left) < 0) return;
    fdput(order, po::receipts_left, 0, std::to_string(std::max(sbtol(left) + change, 0)).c_str());
}

bool SeedBill::draw_anew(MMD* before, MMD* now)
{
    const seed::Drawn was = drawn_by(before), is = drawn_by(now);
    seed::Redrawing all = drawing(before, now);
    all.take_answers(own_.answers);
    return all.carry_out([&](const seed::Redrawing::On& on) {
        const bool stands = is.contains(on.order);
        if (stands) fixput<u16>(on.record, po::last_receipt, dttos(text_of(p_.p_DT)));
        count_receipt(on.record, int(was.contains(on.order)) - int(stands));
        return rcwrt(dbcur, on.record) && list_in(dbcur, on.order, po::documents, own_.address, stands, true);
    });
}

// ---- Before

bool SeedBill::lacks_lot()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const Seed seed = seed::linked_seed(p_.p_IN, line);
        const Record variety = seed.lot ? Record() : seed::stocked_variety(dbcur, seed.variety);
        if (variety && counted(line) && !CheckFlagString(fdget(variety, rec::variety::codes, 1), "NSD,NDP"))
            return refuse(*this, p_.p_IN, "Lot number required.\r(Non-seed items require\ra variety status of NSD.)",
                          line);
    }
    return false;
}

// Whoever changes the vendor would receive what another one owes us.
bool SeedBill::has_others_order()
{
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    const bool is_same = own_.record && own_.entry && party_of({own_.record, own_.entry}) == vendor;
    const std::set<DMA> filed = is_same ? seed::links_in(own_.record, pi::order) : std::set<DMA>();
    for (u16 line = 1; line <= rllin(nullptr, p_.p_PO); ++line) {
        const DMA address = rlget(nullptr, p_.p_PO, line);
        const bool is_filed = filed.contains(address);
        const Record order(address && !is_filed ? rcredf(dbcur, address, po::file) : nullptr);
        bool is_his = !order;
        for (u16 i = 1; order && i <= rllin(order, po::vendor); ++i) is_his |= rlget(order, po::vendor, i) == vendor;
        if (!is_his) return refuse(*this, p_.p_PO, "Order does not belong to vendor", line);
    }
    return false;
}

// What its growers are to get, as their receiver says.
static UnitPrice cost_received(u16 dbcur, const Seed& seed, const Measure& in)
{
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    for (const DMA address : seed::links_in(lot, rec::lot::history)) {
        const Record receiver(rcredf(dbcur, address, rec::process::file));
        for (const SeedMove& load : receiver ? seed_on(receiver, seed_made) : std::vector<SeedMove>())
            if (const UnitPrice cost(s8btd(fdget(receiver, rec::process::out_cost, load.of.line)));
                cost && load.seed.lot == seed.lot)
                return cost_in(seed, cost, load.measure, in).value_or(UnitPrice());
    }
    return UnitPrice();
}

// Of what is there; of new seed, or where nothing but freight was paid so far, what it is sold for. What grows for the
// first time has no such price yet.
UnitPrice SeedBill::expected_cost(u16 line, const Seed& seed, bool& has_come) const
{
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    const Measure in = measure_on(line);
    has_come = lot && (fixget<i64>(lot, rec::lot::on_hand) > 0 || rllin(lot, rec::lot::history));
    if (const UnitPrice cost = seed::cost_paid(dbcur, seed, in); cost) return cost;
    if (!has_come && rlget(nullptr, p_.p_PO, line)) return UnitPrice();
    const seed::SeedPrice sold = seed::price_of(dbcur, seed, "", counted(line), in);
    const UnitPrice price = cost_in(seed, sold.price, sold.in, in).value_or(UnitPrice());
    return price ? price : cost_received(dbcur, seed, in);
}

// A minus before the price, where what goes back has one before its number: no seed comes for less than nothing. It goes
// back, or the vendor gives money back for what stays.
void SeedBill::ask_about_credits()
{
    constexpr u32 discount = 0x2000;  // where it stands in the lot's cost
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const Seed seed = seed::linked_seed(p_.p_IN, line);
        const u32 flags = btflag(text_of(p_.p_LC, line));
        const i64 amount = cents_at(p_.p_AM, line), quantity = counted(line);
        const u16 own = line_before(line);
        const bool had_minus = !has_new_minus(filed_last(), pi::unit_price, own);
        const bool is_move = amount && (amount < 0) == (quantity < 0);
        const bool may_be_slip = (had_minus || !own) && !was_typed(p_.p_LC, line);  // asked about before, or copied
        if (may_be_slip && is_move && flags & f_not_here && flags & discount) {
            set_line(p_.p_LC, line, flagtb(flags & ~(f_not_here | discount)));
            show_variance(line);
        }
        const Record variety = seed.lot ? Record() : seed::stocked_variety(dbcur, seed.variety);
        const bool is_stocked =
            seed.lot || (variety && !CheckFlagString(fdget(variety, rec::variety::codes, 1), "NDP"));
        if (!is_stocked || amount >= 0 || quantity <= 0 || is_free(line) || flags & moves_nothing || had_minus)
            continue;
        const bool is_counted = !is_blank(text_of(p_.p_QO, line)) || !is_blank(text_of(p_.p_QR, line));
        const bool may_go = price_of_all(usual_cost(seed, measure_on(line)), Quantity(quantity)) < -2 * amount;
        const std::string text = "Does " + trade::quantity_text(quantity) + " of " + seed::seed_text(dbcur, seed) +
                                 " go back to the vendor?\rAfter No it stays, and costs less";
        if (is_counted && (may_go ? yesno : noyes)(MSGF_BOX | MSGF_QUESTION, text.c_str(), 0, 0) & 0xFF) {
            for (const u16 column : {p_.p_QO, p_.p_QR})
                if (!is_blank(text_of(column, line)))
                    seed::put_counted(column, line, -i64(quantity_in(text_of(column, line))));
            show_cost(line, UnitPrice(-i64(price_at(p_.p_UP, line))));
        } else {
            set_line(p_.p_LC, line, flagtb(flags | f_not_here | (flags & f_elements ? 0 : discount)));
            set_link(p_.p_PO, line, "", 0);  // it was counted there when it came
        }
        show_variance(line);
    }
}

// A trucker names the lot, and how much he has carried, or only what he gets, as does a vendor who bills the way of his seed
// later. Hardly anything else costs so little beside what is there, or says what all of it comes to and not how much that is.
void SeedBill::ask_about_freight()
{
    constexpr u32 freight = 0x800;  // where it stands in the lot's cost
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const Seed seed = seed::linked_seed(p_.p_IN, line);
        const u32 flags = btflag(text_of(p_.p_LC, line));
        const i64 amount = cents_at(p_.p_AM, line), quantity = counted(line);
        if (!seed.lot || amount <= 0 || quantity <= 0 || is_free(line) || flags & moves_nothing || had_seed(line))
            continue;
        bool has_come = false;
        const UnitPrice cost = expected_cost(line, seed, has_come);
        const int times = has_come ? 5 : 20;  // a first bill may be for seed that is cheap
        const i64 worth = price_of_all(cost, Quantity(quantity));
        const bool is_uncounted = is_blank(text_of(p_.p_QO, line)) && is_blank(text_of(p_.p_QR, line)) &&
                                  (was_typed(p_.p_AM, line) || worth * times < amount);
        if (!is_uncounted && worth / times <= amount) continue;
        const std::string where = seed::seed_text(dbcur, seed),
                          text = (has_come ? "Is this freight for what is in " + where + " already?\rAfter No "
                                           : "Is this freight for seed that is still to come into " + where +
                                                 "?\rAfter No ") +
                                 (is_uncounted ? "one pound or bag comes"
                                  : has_come   ? "as much seed comes again"
                                               : "it comes with this bill");
        if (!((is_uncounted ? yesno : noyes)(MSGF_BOX | MSGF_QUESTION, text.c_str(), 0, 0) & 0xFF)) continue;
        set_line(p_.p_LC, line, flagtb(flags | f_not_here | freight));
        show_variance(line);
    }
}

bool SeedBill::has_strange_price()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const Seed seed = seed::linked_seed(p_.p_IN, line);
        const bool comes = counted(line) > 0 && !(btflag(text_of(p_.p_LC, line)) & moves_nothing);
        bool has_come = false;
        if (seed.lot && comes && !had_seed(line) && refuses_strange_price(line, expected_cost(line, seed, has_come)))
            return true;
    }
    return false;
}

bool SeedBill::repeats_stock()
{
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (const Seed seed = seed::linked_seed(p_.p_IN, line);
            seed.lot && in_stock(line) > 0 && !had_seed(line) && !(btflag(text_of(p_.p_LC, line)) & moves_nothing) &&
            seed::repeats_stock(*this, p_.p_QR, line, seed, in_stock(line)))
            return true;
    return false;
}

// A new bill names none, so that it stays open. What was in stock already hasn't come on one.
std::string SeedBill::told_of_order() const
{
    std::set<DMA> billed;
    for (u16 line = 1; line <= lines(); ++line)
        if (!(btflag(text_of(p_.p_LC, line)) & seed::f_not_here)) billed.insert(rlget(nullptr, p_.p_IN, line));
    billed.erase(0);
    const bool names_order = !seed::links_in(nullptr, p_.p_PO).empty();
    if (own_.record || billed.empty() || names_order || cents_at(p_.p_TT, 0) < 0) return {};
    constexpr u16 open = 0;
    for (Walk his(dbcur, gbl->poix2[dbcur], rlget(nullptr, p_.p_NM, 0), open); const DMA at : his) {
        const Record order(rcredf(dbcur, at, po::file));
        if (!order || CheckFlagString(fdget(order, po::codes, 1), "0,1,5")) continue;
        std::string told = seed::told_if_open(dbcur, order, po::variety, po::open_quantity, billed);
        if (!told.empty()) return told;
    }
    return {};
}

bool SeedBill::refuses()
{
    if (!rlget(nullptr, p_.p_NM, 0)) return refuse(*this, p_.p_NM, "Name error: the vendor is missing");
    if (Posted::refuses()) return true;
    const u16 last = lines();
    for (u16 line = 1; line <= last; ++line) {
        if (lacks_link(p_.p_IN, line))
            return refuse(*this, p_.p_IN, "Inventory error: * lists the varieties. Without one, leave it empty.", line);
        if (lacks_link(p_.p_PO, line)) return refuse(*this, p_.p_PO, "Order not found", line);
        if (lacks_account(*this, p_.p_AM, p_.p_AC, line)) return true;
        if (const std::string flags = text_in(nullptr, p_.p_LC, line);
            flags.find_first_of("JKLMNOQSUWXYZ") != flags.npos)
            return refuse(*this, p_.p_LC, ("\"" + flags + "\" is no flag. F1 tells which there are.").c_str(), line);
    }
    if (lacks_lot() || has_others_order() ||
        trade::refuses_to_leave_payer(*this, pi::payments, p_.p_TN, account_at(p_.p_TN, 0)))
        return true;
    show_total();
    if (lacks_account(*this, p_.p_FA, p_.p_FC) || trade::refuses_mark_of_paid(*this, is_paid_at_once())) return true;
    if (!rlget(nullptr, p_.p_TN, 0)) return refuse(*this, p_.p_TN, account_error);
    if ((is_paid_at_once() && !own_.sure && !user_agrees("This is a CASH purchase invoice. File anyway")) ||
        refuses_orders_drawn_on() || trade::refuses_to_bill_twice(*this, bill_head())) {
        pws->G_control |= GC_STAY;
        return true;
    }
    ask_about_credits();
    if (!tells_what_never_came()) return true;
    ask_about_freight();
    if (has_strange_price() || repeats_stock()) return true;
    tell_what_came();
    if (pays_growers_again()) {
        pws->G_control |= GC_STAY;
        return true;
    }
    const Record now = typed_bill();
    ask_about_draws(own_.record, now);
    order_beside_ = told_of_order();
    return false;
}

// One that only names its order bills nothing yet. Seed may be given away.
const char* SeedBill::says_nothing() const
{
    const bool bills_something = cents_at(p_.p_TT, 0) || fdlin(nullptr, p_.p_IN) || fdlin(nullptr, p_.p_DS);
    return bills_something ? nullptr : "Invoice has no lines";
}

// Later payments to the same grower that are less by this advance.
std::string SeedBill::counted_on_by() const
{
    const u16 kind = u16(sbtol(fdget(own_.record, pi::paid_as, 1)));
    const DMA grower = party_of({own_.record, own_.entry});
    const std::set<DMA> paid = seed::receivers_paid(dbcur, own_.record);
    std::vector<seed::GrowersStatement> later;
    for (const DMA address : seed::links_in(own_.record, pi::order))
        if (const Record contract(rcredf(dbcur, address, po::file)); contract && seed::is_advance(kind))
            std::ranges::copy_if(seed::statements_on(dbcur, contract), std::back_inserter(later), [&](const auto& one) {
                return one.kind > kind && one.payee == grower &&
                       std::ranges::any_of(paid, [&](DMA receiver) { return one.paid_for.contains(receiver); });
            });
    return seed::numbers_of(dbcur, later);
}

bool SeedBill::keeps_statement(Fate fate) const
{
    if (fate == Fate::deleted && fixget<i64>(own_.record, pi::paid)) {
        message(MSGF_NOTE, "Its check stands. Void the statement, and keep it: the next payment is less by that.");
        return true;
    }
    const std::string later = is_void() ? "" : counted_on_by();
    return !later.empty() && !user_agrees(("Statement " + later +
                                           " is less by this advance. Void that first, or the grower lacks this money. "
                                           "Continue")
                                              .c_str());
}

bool SeedBill::objects(Fate fate)
{
    if (is_statement() && keeps_statement(fate)) return true;
    if (fate == Fate::unvoided && trade::refuses_same_bill(*this, bill_head())) return true;
    if (fate != Fate::unvoided && status() & STATUS_CLOSED && !is_paid_at_once() && !trade::user_changes_paid())
        return true;
    if (seed::misses_seed(*this, fate, {seed_on(own_.record, seed_bought)})) return true;
    if (fate == Fate::unvoided) {
        came_meanwhile_.clear();
        tell_what_came();
        if (pays_growers_again()) return true;
        const Record back = came_meanwhile_.empty() ? copy_of(own_.record) : typed_bill();
        kind.status.put(back, status() & ~u32(STATUS_VOID));
        ask_about_draws(nullptr, back);
    } else if (!is_void()) {
        ask_about_draws(own_.record, nullptr);
        std::set<std::string> receivers;
        for (const SeedMove& line : moves_on(own_.record))
            if (line.done.quantity > 0) receivers.merge(seed::receivers_billed_ahead(dbcur, line.seed.lot));
        if (!receivers.empty())
            remark(*this, "What came on " + seed::named(receivers) +
                              " was in stock by this bill. Until another one brings it, it isn't.");
    }
    return false;
}

void SeedBill::touches(Touched& t) const
{
    Posted::touches(t);
    const auto touch = [&](MMD* bill, u16 seeds, u16 lots, u16 orders) {
        seed::touch_seed(t, dbcur, bill, seeds, lots);
        for (const DMA order : seed::links_in(bill, orders)) seed::touch_draw(t, dbcur, order);
    };
    if (own_.record) touch(own_.record, pi::variety, pi::lot, pi::order);
    touch(nullptr, p_.p_IN, u16(p_.p_IN + 1), p_.p_PO);
    if (trade::becomes_anothers(*this, pi::payments)) t.relation(own_.record, pi::payments);
}

void SeedBill::touches_when_deleted(Touched& t) const { t.relation(own_.record, pi::payments); }
bool SeedBill::leave_others() { return trade::leave_payments(*this, pi::payments); }

// ---- Seed

std::vector<SeedMove> SeedBill::moves_on(MMD* bill) const
{
    return bill && !(kind.status.of(bill) & STATUS_VOID) ? seed_on(bill, seed_bought) : std::vector<SeedMove>();
}

// As the lines on the screen say; the bill has their rows already.
std::vector<SeedMove> SeedBill::moves_typed(MMD* bill) const
{
    std::vector<SeedMove> moves = seed_typed(bill, seed_bought);
    for (u16 line = 1; line <= moves.size(); ++line) {
        SeedMove& move = moves[line - 1u];
        const u32 flags = flags_on(bill, line);
        move.quantity = received_on(bill, line);
        move.stays = flags & moves_nothing;
        move.posted =
            flags & (f_free | pi::f_unposted) || waits(bill, line) ? 0 : cents_at(p_.p_AM, line) - variance_of(line);
        const auto* const element = std::ranges::find_if(elements, [flags](u32 bit) { return flags & bit; });
        move.shares[element == std::end(elements) ? 0 : element - std::begin(elements) + 1] = 1;
    }
    return moves;
}

// What comes on the bill itself has its freight there, whatever had come into the lot before.
seed::Came SeedBill::brought_along(MMD* bill, const std::vector<SeedMove>& lines, const Seed& seed) const
{
    seed::Came own;
    const DMA stock = seed::stock_of(dbcur, seed);
    const seed::When load{own_.address ? own_.address : seed::being_filed, 0, dttos(text_of(p_.p_DT))};
    for (u16 line = 1; line <= lines.size(); ++line)
        if (const SeedMove& its = lines[line - 1u]; its.seed.variety && its.quantity > 0 &&
                                                    !(flags_on(bill, line) & f_not_here) &&
                                                    seed::stock_of(dbcur, its.seed) == stock)
            own[load] += stocked(its);
    return own;
}

// A trucker says how much he has carried: the load that is as much, else the last ones. Who says what all of it comes to
// names no quantity to speak of.
static seed::Came last_loads(const seed::Came& came, i64 quantity)
{
    constexpr i64 torn = 10;  // one bag of so many
    if (came.empty() || quantity <= came.rbegin()->second / torn) return came;
    const auto same =
        std::find_if(came.rbegin(), came.rend(), [quantity](const auto& load) { return load.second == quantity; });
    if (same != came.rend()) return {*same};
    seed::Came its;
    const i64 enough = quantity / torn;
    for (const auto& [load, its_own] : std::views::reverse(came)) {
        if (!its.empty() && quantity <= std::max(enough, its_own / 2)) break;  // he is paid for what isn't clean, too
        its[load] = its_own;
        quantity -= its_own;
    }
    return its;
}

seed::Came SeedBill::received_of(const Seed& seed) const
{
    seed::Came own;
    const DMA stock = seed::stock_of(dbcur, seed);
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (stock_on(line) == stock)
            for (const auto& [load, part] : billed_on(line).loads) own[load] += part.quantity;
    return own;
}

// Freight for more of a lot, or less, is for as many of its loads, the last first, unless it was for part of each. What has
// left is among them only where nothing else is, but known: it may be typed anew, or the bill put right again.
static seed::Came loads_for(const SeedMove& was, const SeedMove& now, const seed::Came& loads, const seed::Came& there)
{
    i64 all = 0, left = stocked(now);
    for (const auto& [load, quantity] : loads) all += quantity;
    const bool has_names = std::ranges::all_of(loads, [](const auto& load) { return load.first.filed != 0; });
    constexpr i64 torn = 10;  // one bag of so many
    if (!has_names || left <= 0 || (all - stocked(was) > all / torn && left <= all)) return loads;
    const i64 enough = left / torn;
    seed::Came its;
    for (const seed::Came* const from : {&loads, &there})
        for (const auto& [load, quantity] : std::views::reverse(*from))
            if (left > std::max(enough, from == &there ? quantity / 2 : i64(0)) &&
                its.try_emplace(load, quantity).second)
                left -= quantity;
    return its;
}

// For what it was when it was filed, it is still. Where another lot is typed, it has gone there with its load, or was for
// another one.
seed::Came SeedBill::carried_as_filed(MMD* filed, const std::vector<SeedMove>& before, const SeedMove& now,
                                      u16 line) const
{
    const auto is_alike = [&now](const SeedMove& old) {
        return old.seed.variety == now.seed.variety && old.seed.lot == now.seed.lot;
    };
    const u16 own = line_before(line);
    if (!own || own > before.size() || is_blank(fdget(filed, pi::ran_from, own))) return {};
    const SeedMove& was = before[own - 1u];
    seed::Came loads = seed::came_of(filed, own);
    if (is_alike(was))
        return was.quantity == now.quantity ? loads : loads_for(was, now, loads, seed::came_to(dbcur, now.seed));
    std::set<std::string> names;
    for (const auto& [load, quantity] : loads) names.insert(seed::name_of_load(load));
    seed::Came moved = seed::came_to(dbcur, now.seed);
    std::erase_if(moved, [&](const auto& load) { return !names.contains(seed::name_of_load(load.first)); });
    return moved;
}

void SeedBill::remember_freight(MMD* bill, const std::vector<SeedMove>& now) const
{
    MMD* const filed = filed_last();
    const std::vector<SeedMove> before = filed ? seed_on(filed, seed_bought) : std::vector<SeedMove>();
    for (u16 line = 1; line <= now.size(); ++line) {
        const Seed& seed = now[line - 1u].seed;
        if (!seed.variety || !(flags_on(bill, line) & f_not_here)) continue;
        if (const seed::Billed its = billed_on(line); !its.loads.empty()) {
            seed::remember(bill, line, its);
            continue;
        }
        const seed::Came received = received_of(seed);
        // The rest of a load that a receiver has brought has its freight there.
        seed::Came came = received.empty() ? brought_along(bill, now, seed) : seed::Came();
        if (came.empty()) came = carried_as_filed(filed, before, now[line - 1u], line);
        if (came.empty()) came = received;
        if (came.empty()) {
            const SeedMove& freight = now[line - 1u];
            // Money comes back to those that had paid. Truckers' bills may be late.
            if (freight.posted.value_or(0) < 0) came = seed::came_to(dbcur, seed, spread_over(-1, freight.shares));
            if (came.empty()) came = seed::came_to(dbcur, seed, spread_over(1, freight.shares));
            if (came.empty()) came = seed::came_to(dbcur, seed);
            came = last_loads(came, std::abs(stocked(freight)));
        }
        if (came.empty()) came[{.day = dttos(text_of(p_.p_DT))}] = 1;  // the trucker's bill was first
        fdput(bill, pi::ran_from, line, seed::came_text(came).c_str());
    }
}

bool SeedBill::move_seed()
{
    MMD* const bill = own_.record;
    const std::vector<SeedMove> before = moves_on(before_);
    std::vector<SeedMove> now = moves_typed(bill);
    seed::LaterCosts later(dbcur, bill, before_, now, is_back_);
    if (is_back_ && !seed::repeat_all(dbcur, before)) return false;
    remember_freight(bill, now);
    if (!seed::exchange_seed(dbcur, before, now)) return false;
    store_seed(bill, seed_bought, now);
    return later.settle(bill);
}

// Lots know on which bills they came.
bool SeedBill::keep_history(MMD* bill, bool stands) const
{
    const u16 day = dttos(text_of(p_.p_DT));
    return !bill || std::ranges::all_of(seed::links_in(bill, pi::lot), [&](DMA lot) {
        return seed::in_history(dbcur, lot, own_.address, day, text_in(bill, pi::number), stands);
    });
}

// ---- The books

void put_paid(MMD* bill, i64 paid, i64 total)
{
    fixput<i64>(bill, pi::paid, paid);
    const u16 status = fixget<u16>(bill, pi::status);
    if (paid || total) fixput<u16>(bill, pi::status, u16(paid == total ? status | pi::f_paid : status & ~pi::f_paid));
}

bool SeedBill::post()
{
    MMD* const bill = own_.record;
    JournalMap map;
    const u16 last = lines();
    std::vector<i64> variances;
    for (u16 line = 1; line <= last; ++line) {
        const GL account = account_at(p_.p_AC, line);
        const i64 amount = cents_at(p_.p_AM, line);
        variances.push_back(variance_of(line));
        if (trade::is_posted(bill, line, amount, account)) map.add(bill, pi::entry, line, amount, account);
    }
    for (u16 line = 1; line <= last; ++line) {
        const i64 variance = variances[line - 1u];
        if (!variance) continue;
        map.add(bill, pi::variance_entry, line, variance, account_at(p_.p_VG, line));
        map.add(bill, pi::variance_offset, line, -variance, account_at(p_.p_AC, line));
        const i64 price = beside_standard(line, variance);
        if (const GL usual = seed::variance_account(own_.company_defaults); price && usual.gl) {
            map.add(price, usual);
            map.add(-price, account_at(p_.p_VG, line));
        }
    }
    if (const i64 freight = cents_at(p_.p_FA, 0)) map.add(bill, pi::freight_entry, 1, freight, account_at(p_.p_FC, 0));
    if (const i64 tax = on_screen(p_.p_TO) ? cents_at(p_.p_TO, 0) : 0) map.add(bill, pi::tax_entry, 1, tax, own_.tax);
    const i64 total = map.sum(), at_once = is_paid_at_once() ? total : 0,
              by_others = cents_at(p_.p_PD, 0) - (is_paid_at_once() ? cents_at(p_.p_TT, 0) : 0),
              paid = at_once + (has_new_owner ? 0 : by_others);
    map.add(bill, pi::total_entry, 1, -total, account_at(p_.p_TN, 0));
    add_fund_lines(dbcur, map, own_.company_defaults, bill);
    put_paid(bill, paid, total);
    const u32 bits = kind.status.of(bill);
    const u16 flags = u16(TJ_ORDINARY | (bits & pi::f_paid ? TJ_PAID : 0));
    const DMA address = map.file(*this, dttos(text_of(p_.p_DT)), flags);
    if (!address || !(bits & pi::f_unposted)) return address != 0;
    Record entry;  // it waits outside the books
    if (!hold_other(dbcur, address, entry) || !entry) return false;
    trnunpost(dbcur, entry);
    return true;
}

// ---- All of it

bool SeedBill::write_own()
{
    MMD* const bill = own_.record;
    store_own(bill);
    MMD* const before = is_back_ ? nullptr : before_.get();  // a void one has given everything back
    return move_seed() && post() && keep_history(before, false) && keep_history(bill, true) && draw_anew(before, bill);
}

// Filed again, only what differs is taken back: by write_own.
bool SeedBill::take_back(Fate fate)
{
    before_ = copy_of(own_.record);
    if (!trade::leave_former_owner(*this, fate, pi::payments)) return false;
    if (fate == Fate::refiled) return true;
    seed::LaterCosts later(dbcur, own_.record, before_);
    return keep_history(before_, false) && draw_anew(before_, nullptr) &&
           seed::take_back_all(dbcur, moves_on(before_)) && later.settle(own_.record, true);
}

bool SeedBill::carry_out(const Ending& ending)
{
    return !(ending.fate == Fate::unvoided && lacks_what_came()) && Posted::carry_out(ending);
}

void SeedBill::comes_back()
{
    before_ = copy_of(own_.record);
    kind.status.put(before_, status() & ~u32(STATUS_VOID));
    is_back_ = true;
    // On hold it brings nothing yet, whatever it had been worth to its lot; nor what a receiver has brought meanwhile.
    std::vector<SeedMove> moves = moves_on(before_);
    for (u16 line = 1; line <= moves.size(); ++line)
        if (waits(before_, line) || (came_meanwhile_.contains(line) && came_meanwhile_[line].is_new))
            moves[line - 1u].done = {};
    store_seed(before_, seed_bought, moves);
    for (const auto& [line, its] : came_meanwhile_) {
        mark_received(line, true);
        set_line(p_.p_RV, line, its.receivers.c_str());
        if (its.is_counted) set_link(p_.p_PO, line, "", 0);
        show_variance(line);
    }
}

}  // namespace cropbills
