// What is looked at, and asked, before a process is filed.
#include "conditioning.h"
#include "../../document/proposals.h"
#include "../../trade/goods.h"
#include "../../trade/seed/sold_seed.h"
#include "../../trade/seed/varieties.h"
#include "plain_text.h"
#include "rec/lot.h"

namespace conditioning
{

using namespace document;
namespace pr = rec::process;

// Whoever lacks something is told so before he is asked anything.
bool Process::refuses()
{
    using Check = bool (Process::*)();
    const auto any = [this](std::initializer_list<Check> checks) {
        return std::ranges::any_of(checks, [this](Check check) { return (this->*check)(); });
    };
    if (Posted::refuses() || any({&Process::takes_more_than_all, &Process::blends, &Process::lacks_named_record}))
        return true;
    take_costs_of_today();
    drop_empty_lines(in);  // contracts move with their seed: what is asked below is about the lines that are filed
    drop_empty_lines(out);
    if (any({&Process::lacks_account, &Process::lacks_lot, &Process::is_out_of_place, &Process::has_odd_weight,
             &Process::has_filed_ticket, &Process::has_taken_name}))
        return true;
    if (!is_still() &&
        any({&Process::lacks_origin, &Process::takes_figure_for_difference, &Process::takes_pounds_for_bags,
             &Process::has_strange_price, &Process::is_out_of_balance, &Process::leaves_value_behind,
             &Process::is_paid_twice, &Process::loses_all, &Process::gains_weight, &Process::loses_weight}))
        return true;
    if (is_charged_to_nobody()) return true;
    const std::string codes = text_in(nullptr, p_.p_PR);
    ask_whether_it_receives();
    if (any({&Process::repeats_bill, &Process::repeats_stock, &Process::lacks_contract})) return true;
    follow_bills();
    tell_agreed_prices();
    remark(*this, still_full());
    remark(*this, not_weighed());
    // What is left to ask is about a process on file, or about what comes from others.
    const Record now = own_.record || rllin(nullptr, p_.p_GC) || operation().receives ? typed_process() : Record();
    if (now && comes_again(now, "file")) {
        set(p_.p_PR, codes.c_str());
        go_to(pws, p_.p_GC);
        return true;
    }
    if (is_missed(now, "file") || comes_too_late(now, "file")) return true;
    ask_about_draws(own_.record, now);
    return false;
}

// ---- What is missing, or can't be

bool Process::takes_more_than_all()
{
    if (!is_on(Plant::receiver)) return false;
    if (clean_fraction() > whole) return refuse(*this, p_.p_PE, "No more than 100 % of a load can be clean.");
    for (const u16 test : {p_.p_MO, p_.p_DK})  // the next truck's weight was typed there
        for (u16 line = 1; on_screen(test) && line <= fdlin(nullptr, test); ++line)
            if (!is_blank(text_of(test, line)) && fixed_point(text_of(test, line), 4) > whole)
                return refuse(*this, test, "No more than 100 % of a load can be taken off.", line);
    return false;
}

bool Process::blends()
{
    return operation().blends &&
           refuse(*this, p_.p_PR, "You can't create or edit a mix or blend with the process screen");
}

bool Process::lacks_named_record()
{
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = lines(*side); line <= last; ++line)
            if (lacks_link(at(side->seed), line) || (number_at(side->quantity, line) && !seed_at(*side, line).variety))
                return refuse(*this, at(side->seed), "Inventory error: * lists what there is.", line);
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_GC); ++line)
        if (lacks_link(p_.p_GC, line)) return refuse(*this, p_.p_GC, "Contract not found", line);
    return false;
}

bool Process::lacks_account()
{
    if (is_still() || operation().posts_nothing) return false;
    if (is_on(Plant::receiver) && !own_.receivers_have_costs) return false;
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = lines(*side); line <= last; ++line) {
            if (!number_at(side->cost, line)) continue;
            const auto first = side == &in ? side->offset : side->stock,
                       second = side == &in ? side->stock : side->offset;
            for (const auto account : {first, second})
                if (!rlget(nullptr, at(account), line))
                    return refuse(*this, at(account), "G/L account must be specified", line);
        }
    return false;
}

bool Process::lacks_lot()
{
    static constexpr char required[] = "Lot number required.\r(Non-seed items require\ra variety status of NSD.)";
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (needs_lot(in, line)) return refuse(*this, p_.p_IF, required, line);
    const Record model(rcredf(dbcur, first_lot(), rec::lot::file));
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        if (!needs_lot(out, line)) continue;
        const std::string number = model ? text_in(model, rec::lot::number) : "";
        const char* const verb = is_on(Plant::compose) ? "Compose with " : "Move to ";
        if (!model || !user_agrees((verb + ("lot #" + number)).c_str())) return refuse(*this, p_.p_IT, required, line);
        follow_lines();
        const DMA variety = rlget(nullptr, p_.p_IT, line);
        if (const DMA lot = lot_named(variety, number)) {
            rlput(nullptr, u16(p_.p_IT + 1), line, lot);
            set_line(p_.p_IT, line, seed::seed_text(dbcur, {variety, lot}).c_str());
        }
    }
    return false;
}

// Loads go where the truck was sent.
std::string Process::place_at(const Side& side, u16 line) const
{
    if (!is_on(Plant::receiver)) return text_in(nullptr, at(side.place), line);
    const std::string own = on_screen(p_.p_BI) ? text_in(nullptr, p_.p_BI, line) : "";
    return own.empty() && on_screen(p_.p_PL) ? text_in(nullptr, p_.p_PL) : own;
}

bool Process::is_out_of_place()
{
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = lines(*side); own_.places[0] && line <= last; ++line) {
            if (!seed_at(*side, line).lot || is_allowed_place(place_at(*side, line))) continue;
            if (is_on(Plant::receiver)) return refuse(*this, p_.p_PL, places_allowed().c_str());
            return refuse(*this, at(side->place), places_allowed().c_str(), line);
        }
    return false;
}

// The two weights were taken for each other, unless seed goes back to its grower; or the percentages of a slip were typed
// where the next truck stands.
bool Process::has_odd_weight()
{
    constexpr i64 percentages = 100;
    const u16 last = std::max(fdlin(nullptr, p_.p_GW), fdlin(nullptr, p_.p_TW));
    for (u16 line = 1; on_screen(p_.p_GW) && line <= last; ++line) {
        const i64 full = s8btd(text_of(p_.p_GW, line)), empty = s8btd(text_of(p_.p_TW, line));
        const bool is_light = full > 0 && full <= percentages;
        if (full >= empty && !is_light) continue;
        const std::string text =
            "Truck " + std::to_string(line) +
            (full < empty ? " is heavier empty than full" : " weighs " + std::to_string(full) + " pounds") +
            " - file anyway";
        if (user_agrees(text.c_str())) continue;
        go_to(pws, p_.p_GW, line);
        return true;
    }
    return false;
}

// Full trucks are filed while the next ones stand on the scale. What another screen has noted so has no clean pounds yet.
std::string Process::still_full() const
{
    std::string trucks;
    bool counts = false;
    for (u16 line = 1; on_screen(p_.p_GW) && line <= fdlin(nullptr, p_.p_GW); ++line) {
        if (s8btd(text_of(p_.p_GW, line)) <= 0 || !is_blank(text_of(p_.p_TW, line))) continue;
        trucks += (trucks.empty() ? "truck " : ", truck ") + std::to_string(line);
        counts |= number_at(out.quantity, line) > 0;
    }
    if (trucks.empty()) return "";
    return "Still to be weighed empty: " + trucks + ". Until then " + (counts ? "all" : "none") +
           " of it counts as seed.";
}

// What was named to come out beside its seed, and was never weighed. Where several lots are cleaned into the first one,
// more comes out there than went in beside it.
std::string Process::not_weighed() const
{
    if (!is_on(Plant::process) || !operation().makes_seed()) return "";
    std::string lots;
    i64 more = 0;
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        const i64 used = weight_at(in, line), made = weight_at(out, line);
        if (number_at(out.quantity, line))
            more += made - used;
        else if (used && seed_at(out, line).lot && !is_promised(in, line))
            lots += (lots.empty() ? "" : ", ") + text_in(nullptr, at(out.seed), line);
    }
    return lots.empty() || more > 0 ? "" : "No quantity was typed for " + lots + ": nothing comes out there.";
}

// The same truck was typed before, by its ticket and weight: its grower would be paid twice.
std::string Process::came_on(u16 line) const
{
    const auto load = [&](u16 at) { return std::pair(text_in(nullptr, p_.p_WT, at), s8btd(text_of(p_.p_GW, at))); };
    const auto its = load(line);
    const auto times_on = [&](MMD* receiver) {
        u16 times = 0;
        for (u16 at = 1; receiver && at <= fdlin(receiver, pr::t_wt); ++at)
            times += its == std::pair(text_in(receiver, pr::t_wt, at), s8btd(fdget(receiver, pr::gross, at)) / 10000);
        return times;
    };
    u16 times = 0;
    for (u16 at = 1; at <= line; ++at) times += load(at) == its;
    if (its.first.empty() || times <= times_on(is_void() ? nullptr : own_.record)) return {};
    if (times > 1) return is_void() ? "" : "this receiver";  // he was asked when it was filed
    for (u16 at = 1, last = lines(out); at <= last; ++at) {
        const Seed seed = seed_at(out, at);
        for (const DMA name : seed.lot ? seed::names_of(dbcur, seed.variety) : std::vector<DMA>())
            for (Walk receipts(dbcur, gbl->procix7[dbcur], name, seed.lot); const DMA address : receipts)
                if (const Record one(rcredf(dbcur, address, file()));
                    times_on(one) && !(fixget<u16>(one, pr::status) & pr::f_void))
                    return text_in(one, pr::number);
    }
    return {};
}

bool Process::has_filed_ticket() { return has_known_ticket("file"); }

bool Process::has_known_ticket(const std::string& verb)
{
    for (u16 line = 1; on_screen(p_.p_WT) && on_screen(p_.p_GW) && line <= fdlin(nullptr, p_.p_WT); ++line) {
        const std::string other = came_on(line);
        if (other.empty()) continue;
        const std::string what = "?Ticket " + text_in(nullptr, p_.p_WT, line) + " came already, on " + other;
        if (user_agrees((what + " - " + verb + " anyway").c_str())) continue;
        go_to(pws, p_.p_WT, line);
        return true;
    }
    return false;
}

// The first place that the cursor comes to is where it lies. Who types there where it goes means that.
bool Process::lacks_target(MMD* lot, u16 line)
{
    const std::string from = text_in(nullptr, p_.p_FLO, line);
    if (!is_blank(text_of(p_.p_TLO, line)) || !seed::parted(text_in(nullptr, p_.p_TH, line)).place.empty())
        return false;
    if (from.empty()) return refuse(*this, p_.p_TLO, "To which place does it go?", line);
    bool lies_there = false;  // from there it goes back among what has no place of its own
    for (u16 at = 1; at <= fdlin(lot, rec::lot::sub_package); ++at)
        lies_there |=
            seed::squeezed(seed::parted(text_in(lot, rec::lot::sub_package, at)).place) == seed::squeezed(from);
    if (lies_there) return false;
    set_line(p_.p_TLO, line, from.c_str());
    set_line(p_.p_FLO, line, "");
    return false;
}

// Who counts stock, or what it is worth, has the new figure on his list; typed is by how much it differs.
bool Process::takes_figure_for_difference()
{
    const Operation done = operation();
    if (own_.record || !(done.adjusts || done.revalues)) return false;
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = lines(*side); line <= last; ++line) {
            const Seed seed = seed_at(*side, line);
            const Measure measure = measure_at(*side, line);
            const i64 there = seed.lot ? count_seed(dbcur, seed, {.in = measure}).on_hand : 0,
                      quantity = number_at(side->quantity, line);
            const UnitPrice cost = unit_cost_of(seed, measure), more(number_at(side->cost, line));
            const i64 now = side == &in ? there - quantity : there + quantity;
            std::string text;
            if (done.adjusts && there > 0 && now && quantity * 2 > there)
                text = trade::quantity_text(now) + " would be there instead of " + trade::quantity_text(there);
            else if (done.revalues && cost && more * 2 > cost)
                text = "One would cost " + trimmed(listed_amount(share(i64(cost + more), 1, 100))) + " instead of " +
                       trimmed(listed_amount(share(i64(cost), 1, 100)));
            if (text.empty()) continue;
            if (user_agrees(("?" + text + ".\rOnly the difference is typed - file anyway").c_str())) continue;
            go_to(pws, at(done.adjusts ? side->quantity : side->cost), line);
            return true;
        }
    return false;
}

bool Process::takes_pounds_for_bags()
{
    const std::vector<SeedMove> filed = moves_on(own_.record).used;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (!is_promised(in, line) && was_typed(at(in.quantity), line) &&
            seed::refuses_pounds(*this, p_.p_U1, line, seed_at(in, line), number_at(in.quantity, line),
                                 measure_at(in, line), filed))
            return true;
    return false;
}

// A bag for the price of a pound.
bool Process::has_strange_price()
{
    for (u16 line = 1, last = operation().receives ? lines(out) : u16(0); line <= last; ++line) {
        const Seed seed = seed_at(out, line);
        const Measure measure = measure_at(out, line);
        if (!has_new_price(line) || unpaid_seed_of(seed).lot) continue;
        const UnitPrice usual = own_.record ? usual_cost(seed, measure) : seed::cost_paid(dbcur, seed, measure);
        if (seed::refuses_price(*this, p_.p_AT, line, usual, measure.unit)) return true;
    }
    return false;
}

// Seed that lies at several places and is moved to one: nobody can tell which of them has less from then on. Where it came
// from is kept, since it lies elsewhere when the move is corrected.
bool Process::lacks_origin()
{
    if (!operation().relocates) return false;
    const std::vector<SeedMove> filed = moves_on(own_.record).used;
    for (u16 line = 1, last = lines(in); line <= last; ++line) {
        const Seed seed = seed_at(in, line);
        const Record lot(seed.lot == seed_at(out, line).lot ? rcredf(dbcur, seed.lot, rec::lot::file) : nullptr);
        if (lot && !own_.record && lacks_target(lot, line)) return true;
        if (!lot || !is_blank(text_of(p_.p_FLO, line)) || is_blank(text_of(p_.p_TLO, line))) continue;
        std::set<std::string> places;
        for (const SeedMove& move : filed)
            if (move.of.line == line && move.seed.lot == seed.lot && !move.done.place.empty())
                places.insert(seed::parted(move.done.place).place);
        const u16 there = places.empty() ? fdlin(lot, rec::lot::sub_package) : u16(0);
        for (u16 at = 1; at <= there; ++at) places.insert(seed::parted(text_in(lot, rec::lot::sub_package, at)).place);
        if (places.size() > 1) return refuse(*this, p_.p_FLO, "This lot lies at several places. From which one?", line);
        if (!places.empty()) set_line(p_.p_FLO, line, places.begin()->c_str());
    }
    return false;
}

bool Process::is_shared_out() const
{
    bool is_shared = operation().shares_all();
    for (u16 line = 1, last = lines(out); line <= last; ++line) is_shared |= codes_on(out, line).spreads;
    return is_shared;
}

// Also beside the few pounds that are left of a paid one.
bool Process::has_unpaid_load() const
{
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (const Seed seed = seed_at(in, line);
            seed.lot && !was_typed(at(in.cost), line) && !seed::still_to_pay(dbcur, seed.lot).empty())
            return true;
    return false;
}

// What is shared out arrives somewhere. Before its load is paid, what was typed comes out at that, if others take the rest.
bool Process::is_out_of_balance()
{
    const Operation done = operation();
    const i64 left = is_shared_out() && !done.posts_nothing ? value_left() : 0;
    if (!left) return false;
    bool any_takes = false;
    for (u16 line = 1, last = lines(out); line <= last; ++line) any_takes |= takes_share(done, line);
    const bool was_filed_so = !has_moved_nothing(own_.record);  // the journal has paid for it since
    if (left < 0 && any_takes && (was_filed_so || seed_without_cost().lot || has_unpaid_load())) return false;
    const std::string text = "What comes out is worth " + trimmed(listed_amount(std::abs(left), "#,###,###,###^##")) +
                             (left > 0 ? " less" : " more") + " than what goes in.\rCorrect a quantity or a cost.";
    return refuse(*this, lines(out) ? p_.p_AT : p_.p_IT, text.c_str());
}

// Whoever cleans seed means it to bear what was lost, and forgets to say so.
bool Process::leaves_value_behind()
{
    const bool is_posted = operation().makes_seed() && !operation().posts_nothing && !is_shared_out();
    const i64 left = is_posted && has_moved_nothing(own_.record) && pounds_on(out) ? value_left() : 0;
    if (left <= lines(in) + lines(out)) return false;  // unit costs are rounded
    const std::string text = trimmed(listed_amount(left, "#,###,###,###^##")) + " would stay on account " +
                             text_in(nullptr, at(in.offset), 1) +
                             ": what comes out costs less than what goes in.\rK under \"Operation\" shares all of it "
                             "out - file anyway";
    if (user_agrees(text.c_str())) return false;
    go_to(pws, p_.p_PR);
    return true;
}

// The first that waits for its bill, or settlement, where nothing else that goes in has a price.
Seed Process::seed_without_cost() const
{
    Seed found;
    for (u16 line = 1, last = lines(in); line <= last; ++line) {
        const Seed seed = seed_at(in, line);
        if (is_supply(seed) || only_commits(line)) continue;
        const Seed waits = unpaid_seed_of(seed);
        if (value_on(in, line) && (!waits.lot || was_typed(at(in.cost), line))) return {};
        if (!found.lot) found = waits;
    }
    return found;
}

// What comes later is added to what stands there, but where costs are shared out, or all of a lot goes in.
bool Process::is_paid_twice()
{
    const auto is_typed = [this](const Side& side, u16 line) {
        return was_typed(at(side.cost), line) && value_on(side, line) > 0;
    };
    const auto is_meant = [this](const Side& side, u16 line, const Seed& waits) {
        const std::string text = seed::seed_text(dbcur, waits) + ": " + seed::still_to_pay(dbcur, waits.lot) +
                                 ",\rwhich adds its cost. Is the cost that you have typed to come on top";
        if (user_agrees(text.c_str())) return true;
        go_to(pws, at(side.cost), line);
        return false;
    };
    for (u16 line = 1, last = lines(in); !own_.record && line <= last; ++line) {
        const Seed seed = seed_at(in, line);
        Seed waits = is_typed(in, line) ? unpaid_seed_of(seed) : Seed();
        if (!waits.lot && seed.lot && is_typed(in, line) && !seed::still_to_pay(dbcur, seed.lot).empty())
            waits = seed;  // a part of it, which makes the rest look cheap
        if (!waits.lot) continue;
        const i64 goes_in = counted_in(seed, number_at(in.quantity, line), measure_at(in, line), {});
        if (goes_in < fixget<i64>(Record(rcred(dbcur, seed.lot)), rec::lot::on_hand)) return !is_meant(in, line, waits);
    }
    if (is_shared_out()) return false;
    u16 line = 1, last = lines(out);
    while (line <= last && !is_typed(out, line)) ++line;
    const Seed waits = line <= last ? seed_without_cost() : Seed();
    return waits.lot && !is_meant(out, line, waits);
}

// Whoever names a lot has all of it as what goes in. Supplies are there to be used up, and pallets that are moved hold none.
bool Process::loses_all()
{
    bool any_goes_in = false;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        any_goes_in |= !is_promised(in, line) && !is_supply(seed_at(in, line));
    if (!operation().makes_seed() || !any_goes_in) return false;
    for (u16 line = 1, last = lines(out); line <= last; ++line)
        if (number_at(out.quantity, line) && !(operation().relocates && is_supply(seed_at(out, line)))) return false;
    return !user_agrees("Nothing comes out: what goes in is gone - file anyway");
}

// Chemicals weigh something, and scales differ.
bool Process::gains_weight()
{
    if (!(operation().makes_seed() || is_on(Plant::compose)) || !pounds_on(in)) return false;
    i64 used = 0;
    for (u16 line = 1, last = lines(in); line <= last; ++line) used += weight_at(in, line);
    const i64 more = pounds_on(out) - share(used, 1, 10000);
    if (more * 20 <= pounds_on(in)) return false;
    return !user_agrees(("More comes out than goes in: " + std::to_string(more) + " pounds - file anyway").c_str());
}

// Cleaning takes some off, moving and packing hardly anything. Whoever counts bags and leaves the unit at pounds would
// lose nearly all of it.
bool Process::loses_weight()
{
    const Operation done = operation();
    if (!done.makes_seed() && !is_on(Plant::compose)) return false;
    i64 used = 0;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (!is_promised(in, line) && !is_supply(seed_at(in, line))) used += weight_at(in, line);
    const i64 made = pounds_on(out) * 10000;
    const bool keeps_weight =
        done.keeps_weight() || is_on(Plant::compose);  // else a part was typed anew, or the product
    if (!made || (keeps_weight ? (used - made) * 20 <= used : made * 10 >= used)) return false;
    const auto may_be_bags = [&](u16 line) {
        const Measure bags{'U', text_in(nullptr, p_.p_TH, line)};
        const i64 quantity = number_at(out.quantity, line);
        return quantity > 0 && measure_at(out, line).unit == 'L' && !bags.package.empty() &&
               converted(seed_at(out, line), quantity, bags, {'L'}).value_or(used * 2) <= used + used / 20;
    };
    u16 line = 1, last = lines(out);
    while (line <= last && !may_be_bags(line)) ++line;
    const bool is_counted = line <= last;
    const std::string text = "Only " + std::to_string(share(made, 1, 10000)) + " of " +
                             std::to_string(share(used, 1, 10000)) + " pounds come out" +
                             (is_counted ? ".\rIf " + trade::quantity_text(number_at(out.quantity, line)) +
                                               " are bags, type U as their unit, and then their number"
                                         : "") +
                             " - file anyway";
    if (user_agrees(text.c_str())) return false;
    go_to(pws, is_counted ? p_.p_U2 : p_.p_QT, is_counted ? line : u16(1));
    return true;
}

// A number alone, which isn't on file, was meant to call one up.
const char* Process::says_nothing() const
{
    const bool is_begun = own_.record || lines(in) || lines(out) || something_typed(*this, p_.p_NO);
    return is_begun ? nullptr : "Nothing was typed";
}

// Who comes back to a cleaning, for its hours or charges, has said so when it was filed.
bool Process::was_received_before() const
{
    MMD* const process = own_.record;
    return process && !is_void() && !stands_still(fixget<u16>(process, pr::status)) && lines(in) &&
           rllin(process, pr::in_variety) && seed::links_in(process, pr::contract) == seed::links_in(nullptr, p_.p_GC);
}

// What comes out of the house's own seed has mostly been received before: Enter doesn't take it off again.
void Process::ask_whether_it_receives()
{
    const Operation done = operation();
    if (!rlget(nullptr, p_.p_GC, 1) || is_on(Plant::receiver) || done.receives || done.leaves_contracts || is_still() ||
        was_received_before())
        return;
    const auto asks = lines(in) ? noyes : yesno;
    if (asks(MSGF_BOX | MSGF_QUESTION, "Are you receiving against a contract/order", 0, 0) & 0xFF)
        set(p_.p_PR, with_code(text_in(nullptr, p_.p_PR), "6").c_str());
}

}  // namespace conditioning
