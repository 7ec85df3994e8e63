// What is looked at, and asked, before a bill is filed.
#include "cropbills.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "../../trade/payments.h"
#include "../../trade/seed/sold_seed.h"
#include "../../trade/seed/varieties.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace cropbills
{

using namespace document;
using seed::f_not_here;
using trade::quantity_in;
namespace po = rec::seed_po;

// Whoever lacks something is told so before he is asked anything. What receivers have brought is looked for last: then each
// line says what it is.
bool SeedBill::refuses()
{
    if (Posted::refuses()) return true;
    using Check = bool (SeedBill::*)();
    constexpr Check checks[] = {
        &SeedBill::lacks_vendor,
        &SeedBill::has_wrong_line,
        &SeedBill::lacks_lot,
        &SeedBill::has_others_order,
        &SeedBill::leaves_payer,
        &SeedBill::lacks_total_account,
        &SeedBill::is_paid_by_mistake,
        &SeedBill::refuses_orders_drawn_on,
        &SeedBill::is_billed_twice,
        &SeedBill::ask_about_credits,
        &SeedBill::credits_what_never_came,
        &SeedBill::has_strange_seed,
        &SeedBill::tell_what_came,
        &SeedBill::pays_growers_again,
        &SeedBill::ask_about_orders,
    };
    for (const Check check : checks)
        if ((this->*check)()) return true;
    return false;
}

bool SeedBill::lacks_vendor()
{
    return !rlget(nullptr, p_.p_NM, 0) && refuse(*this, p_.p_NM, "Name error: the vendor is missing");
}

bool SeedBill::has_wrong_line()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (lacks_link(p_.p_IN, line))
            return refuse(*this, p_.p_IN, "Inventory error: * lists the varieties. Without one, leave it empty.", line);
        if (lacks_link(p_.p_PO, line)) return refuse(*this, p_.p_PO, "Order not found", line);
        if (lacks_account(*this, p_.p_AM, p_.p_AC, line)) return true;
        if (const std::string flags = text_in(nullptr, p_.p_LC, line);
            flags.find_first_of("JKLMNOQSUWXYZ") != flags.npos)
            return refuse(*this, p_.p_LC, ("\"" + flags + "\" is no flag. F1 tells which there are.").c_str(), line);
    }
    return false;
}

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
    std::set<DMA> known = is_same ? seed::links_in(own_.record, pi::order) : std::set<DMA>();
    for (u16 line = 1; line <= rllin(nullptr, p_.p_PO); ++line) {
        const DMA address = rlget(nullptr, p_.p_PO, line);
        const Record order(known.insert(address).second ? rcredf(dbcur, address, po::file) : nullptr);
        if (order && !seed::links_in(order, po::vendor).contains(vendor))
            return refuse(*this, p_.p_PO, "Order does not belong to vendor", line);
    }
    return false;
}

bool SeedBill::leaves_payer()
{
    return trade::refuses_to_leave_payer(*this, pi::payments, p_.p_TN, account_at(p_.p_TN, 0));
}

bool SeedBill::lacks_total_account()
{
    show_total();
    return lacks_account(*this, p_.p_FA, p_.p_FC) ||
           (!rlget(nullptr, p_.p_TN, 0) && refuse(*this, p_.p_TN, account_error));
}

bool SeedBill::is_paid_by_mistake()
{
    return trade::refuses_mark_of_paid(*this, is_paid_at_once()) ||
           (is_paid_at_once() && !own_.sure && !user_agrees("This is a CASH purchase invoice. File anyway"));
}

// Two who bill the same order would pay for its seed twice.
bool SeedBill::refuses_orders_drawn_on()
{
    const std::set<DMA> orders = seed::links_in(nullptr, p_.p_PO);
    return std::ranges::any_of(own_.taken_over, [&](TakenOrder& one) {
        return orders.contains(one.order) && trade::refuses_order_drawn_on(dbcur, one.order, open_orders, one.as_taken);
    });
}

bool SeedBill::is_billed_twice() { return trade::refuses_to_bill_twice(*this, bill_head()); }

// A minus before the price, where what goes back has one before its number: no seed comes for less than nothing. It goes
// back, or the vendor gives money back for what stays.
bool SeedBill::ask_about_credits()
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
        if (amount >= 0 || quantity <= 0 || is_free(line) || flags & moves_nothing || had_minus) continue;
        const Record variety = seed.lot ? Record() : seed::stocked_variety(dbcur, seed.variety);
        if (!seed.lot && (!variety || CheckFlagString(fdget(variety, rec::variety::codes, 1), "NDP"))) continue;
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
    return false;
}

// ---- What comes into a lot

std::vector<SeedBill::Coming> SeedBill::coming() const
{
    std::vector<Coming> all;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const Seed seed = seed::linked_seed(p_.p_IN, line);
        if (!seed.lot || counted(line) <= 0 || flags_of(line) & moves_nothing || had_seed(line)) continue;
        const Measure in = quantity_measure(line);
        auto known = std::ranges::find_if(all, [&](const Coming& one) {
            return one.seed.lot == seed.lot && one.in.unit == in.unit && one.in.package == in.package &&
                   one.in.counts_live == in.counts_live && one.in.live == in.live;
        });
        if (known == all.end()) known = all.insert(known, {.seed = seed, .in = in});
        known->lines.push_back(line);
        known->quantity += counted(line);
    }
    return all;
}

// What its growers are to get, as their receivers say.
static UnitPrice cost_received(u16 dbcur, const Seed& seed, const Measure& in)
{
    namespace ps = rec::process;
    for (const seed::Delivery& one : seed::Deliveries(dbcur, seed.lot).all)
        for (const seed::Load& load : one.loads) {
            const Record receiver(rcred(dbcur, load.receiver));
            if (const UnitPrice cost(s8btd(fdget(receiver, ps::out_cost, load.line))); cost)
                return cost_in(seed, cost, seed::measure_in(receiver, ps::out_unit, ps::out_package, load.line), in)
                    .value_or(UnitPrice());
        }
    return UnitPrice();
}

// Of what is there; of new seed, or where nothing but freight was paid so far, what it is sold for. What grows for the
// first time has no such price yet.
UnitPrice SeedBill::expected_cost(const Coming& its, bool has_come) const
{
    if (const UnitPrice cost = seed::cost_paid(dbcur, its.seed, its.in); cost) return cost;
    if (!has_come && rlget(nullptr, p_.p_PO, its.lines[0])) return UnitPrice();
    const seed::SeedPrice sold = seed::price_of(dbcur, its.seed, "", its.quantity, its.in);
    const UnitPrice price = cost_in(its.seed, sold.price, sold.in, its.in).value_or(UnitPrice());
    return price ? price : cost_received(dbcur, its.seed, its.in);
}

// A trucker names the lot, and how much he has carried, or only what he gets, as does a vendor who bills the way of his seed
// later. Hardly anything else costs so little beside what is there, or says what all of it comes to and not how much that is.
bool SeedBill::is_freight(u16 line, const Seed& seed, UnitPrice cost, bool has_come)
{
    constexpr u32 freight = 0x800;        // where it stands in the lot's cost
    const int times = has_come ? 5 : 20;  // a first bill may be for seed that is cheap
    const i64 worth = price_of_all(cost, counted(line)), amount = cents_at(p_.p_AM, line);
    const bool is_uncounted = is_blank(text_of(p_.p_QO, line)) && is_blank(text_of(p_.p_QR, line)) &&
                              (was_typed(p_.p_AM, line) || worth * times < amount);
    if (amount <= 0 || is_free(line) || (!is_uncounted && worth / times <= amount)) return false;
    const std::string where = seed::seed_text(dbcur, seed),
                      text =
                          (has_come ? "Is this freight for what is in " + where + " already?\rAfter No "
                                    : "Is this freight for seed that is still to come into " + where + "?\rAfter No ") +
                          (is_uncounted ? "one pound or bag comes"
                           : has_come   ? "as much seed comes again"
                                        : "it comes with this bill");
    if (!((is_uncounted ? yesno : noyes)(MSGF_BOX | MSGF_QUESTION, text.c_str(), 0, 0) & 0xFF)) return false;
    set_line(p_.p_LC, line, flagtb(btflag(text_of(p_.p_LC, line)) | f_not_here | freight));
    show_variance(line);
    return true;
}

bool SeedBill::has_strange_seed()
{
    for (Coming& its : coming()) {
        const Record lot(rcredf(dbcur, its.seed.lot, rec::lot::file));
        const bool has_come = lot && (fixget<i64>(lot, rec::lot::on_hand) > 0 || rllin(lot, rec::lot::history));
        const UnitPrice cost = expected_cost(its, has_come);
        std::erase_if(its.lines, [&](u16 line) { return is_freight(line, its.seed, cost, has_come); });
        if (std::ranges::any_of(its.lines, [&](u16 line) { return refuses_strange_price(line, cost); })) return true;
        if (!its.lines.empty() &&
            seed::repeats_stock(*this, p_.p_QR, its.lines[0], its.seed, counted_in(its.seed, its.quantity, its.in, {})))
            return true;
    }
    return false;
}

// ---- Orders

bool SeedBill::ask_about_orders()
{
    ask_about_draws(own_.record, typed_bill());
    order_beside_ = told_of_order();
    return false;
}

// A new bill names none, so that it stays open. What was in stock already hasn't come on one.
std::string SeedBill::told_of_order() const
{
    std::set<DMA> billed;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (!(btflag(text_of(p_.p_LC, line)) & f_not_here)) billed.insert(rlget(nullptr, p_.p_IN, line));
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

}  // namespace cropbills
