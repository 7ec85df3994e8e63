// How much there is of a line, in which unit and package. Who changes one of them still speaks of the same seed.
#include "conditioning.h"
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../trade/goods.h"
#include "../../trade/seed/varieties.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;

// ---- Units and packages

seed::Remeasured Process::cost_on(const Side& side, u16 line, const Measure& in) const
{
    return seed::Remeasured::price(seed_at(side, line), at(side.cost), line, UnitPrice(number_at(side.cost, line)), in);
}

// A usual cost is what one costs in that unit.
void Process::convert_cost(const Side& side, u16 line, const Measure& from, const Measure& to)
{
    const Seed seed = seed_at(side, line);
    const seed::Remeasured cost = cost_on(side, line, from);
    const i64 shown = number_at(side.cost, line);
    const bool is_proposed = was_proposed(at(side.cost), line), may_be_usual = !was_typed(at(side.cost), line) && shown,
               is_usual = may_be_usual && !cost.was_converted() && shown == usual_cost(seed, from);
    show_cost(side, line, is_usual ? usual_cost(seed, to) : UnitPrice(cost.in_or_as_shown(to)));
    if (is_proposed) note_proposed(at(side.cost), line);
    if (!is_usual) cost.note();
}

void Process::enter_unit()
{
    if (line_goes() || is_looked_for(*this) || change_refused(*this)) return;
    const Side& side = side_of(pws->G_prompt);
    const u16 line = pws->G_fldlin;
    const std::string package = text_in(nullptr, at(side.package), line), typed = text_in(nullptr, at(side.unit), line),
                      before(ctext(pws->G_old_kout).line()),
                      own_unit = seed::package_of_own_unit(own_.company_defaults, typed);
    const Seed seed = seed_at(side, line);
    if (typed == before || before.empty() || !seed.variety) return;
    // A unit that counts packages is told by the package beside it; any other text is itself what is in one.
    const auto from = measure_typed({0, package}, before),
               to = own_unit.empty() ? measure_typed({0, package}, typed) : std::optional(Measure{'E', own_unit});
    const bool is_known = from && to;
    const i64 counted = number_at(side.quantity, line);
    const auto as_counted =
        seed::Remeasured::quantity(seed, at(side.quantity), line, counted, from.value_or(Measure()));
    const auto quantity = is_known ? as_counted.in(*to) : std::nullopt;
    if (!quantity || as_counted.vanishes_in(*to) || cost_on(side, line, *from).vanishes_in(*to)) {
        set_line(at(side.unit), line, before.c_str());
        message(MSGF_TIMED, "This seed can't be counted in that unit");
        return go_to(pws, at(side.unit), line);
    }
    if (to->unit) set_line(at(side.unit), line, std::string{char(to->unit)}.c_str());  // as it is filed
    if (to->package != package) set_line(at(side.package), line, to->package.c_str());
    put_number(side.quantity, line, *quantity);
    as_counted.note();
    convert_cost(side, line, *from, *to);
    follow_costs();
    follow_lines();
    // Who has typed 40 and then that they are bags has 40 pounds, and may not see it.
    if (*quantity != counted)
        message(MSGF_TIMED, ("The same seed: " + trade::quantity_text(counted) + " " + before + " are " +
                             trade::quantity_text(*quantity) + " " + (own_unit.empty() ? typed : own_unit))
                                .c_str());
}

bool Process::is_allowed_place(const std::string& place) const
{
    std::string allowed = seed::squeezed(reinterpret_cast<const char*>(own_.places));
    if (allowed.empty()) return true;
    const std::string wanted = seed::squeezed(place);
    return !wanted.empty() && ("," + allowed + ",").find("," + wanted + ",") != std::string::npos;
}

std::string Process::places_allowed() const
{
    return std::string("You are limited to location(s) ") + reinterpret_cast<const char*>(own_.places);
}

void Process::enter_package()
{
    if (line_goes() || is_looked_for(*this) || change_refused(*this)) return;
    const Side& side = side_of(pws->G_prompt);
    const u16 line = pws->G_fldlin;
    if (pws->G_prompt == at(side.package) && !seed::takes_package(pws, seed_at(side, line))) return;
    uchar typed[100];
    cpn(text_of(at(side.package), line), typed, 99);
    std::string package = reinterpret_cast<char*>(NormalizeHowpak(typed, nullptr));
    const std::string place_before = text_in(nullptr, at(side.place), line), before(ctext(pws->G_old_kout).line());
    set_line(at(side.package), line, before.c_str());
    const bool comes_out =
        &side == &in && !is_on(Plant::compose) && follows_input(operation(), line, number_at(in.quantity, line));
    if (const size_t colon = package.find(':'); colon != package.npos) {
        set_line(at(side.place), line, package.substr(colon + 1).c_str());
        package.resize(colon);
    }
    set_line(at(side.package), line, package.c_str());
    const Seed seed = seed_at(side, line);
    // A move leaves the bags as they are.
    if (&side == &in && operation().relocates && seed.lot && seed_at(out, line).lot == seed.lot &&
        text_in(nullptr, p_.p_TH, line) == before)
        set_line(p_.p_TH, line, package.c_str());
    if (&side == &in && text_in(nullptr, p_.p_FLO, line) != place_before) follow_place(line, comes_out);
    if (const std::string place = text_in(nullptr, at(side.place), line);
        seed.lot && !place.empty() && !is_allowed_place(place)) {
        message(MSGF_TIMED, places_allowed().c_str());
        return go_to(pws, at(side.place), line);
    }
    if (&side == &out) show_grams();
    const uchar unit = text_of(at(side.unit), line)[0];
    if ((unit != 'U' && unit != 'E') || !seed.variety) return;
    if (is_on(Plant::compose) && &side == &out && line == 1) {
        follow_product();
    } else if (&side == &out && !before.empty()) {
        follow_bags(line, seed, seed, {unit, before});
    } else {
        const bool goes_in = &side == &in && before != package;
        if (goes_in && is_on(Plant::compose)) keep_part(line, {unit, before});
        convert_cost(side, line, {unit, before}, {unit, package});
        if (goes_in && comes_out) propose_output_quantity(line);
    }
    follow_costs();
    follow_lines();
}

// ---- Quantities

// As far as the parts don't make up the product yet.
i64 Process::lacking(u16 line, i64 rest) const
{
    i64 weight = weight_at(out, 1);
    const i64 own = weight_at(in, line), quantity = number_at(in.quantity, line);
    if (!weight || !own) return rest;
    for (u16 other = 1, last = lines(in); other <= last; ++other)
        if (!is_supply(seed_at(in, other))) weight -= weight_at(in, other);
    return std::clamp<i64>(share(weight, quantity, own), 0, rest);
}

// Of seed that a composition needs, a part may come from another lot: the rest goes on on a line of its own.
void Process::split_line(u16 line, i64 rest)
{
    if (!rest) return;
    for (const u16 column : columns(in)) double_columns(own_, {column, column}, line);
    const u16 fresh = u16(line + 1);
    const std::string text = text_in(nullptr, p_.p_IF, line);
    set_link(p_.p_IF, fresh, text.substr(0, text.find('.')).c_str(), rlget(nullptr, p_.p_IF, line));
    rlput(nullptr, u16(p_.p_IF + 1), fresh, 0);
    put_number(in.quantity, fresh, rest);
    for (const u16 left_out : {p_.p_QTO, p_.p_QTB, p_.p_WH2, p_.p_AF, p_.p_XF, p_.p_CF})
        if (on_screen(left_out)) set_line(left_out, fresh, "");
    for (const u16 column : columns(in)) {
        forget_who_said(column, fresh);  // nobody has typed it yet: Enter leads there
        prompt(PF_VALUE, column);
    }
}

i64 Process::weight_at(const Side& side, u16 line) const
{
    const i64 quantity = number_at(side.quantity, line);
    return quantity ? converted(seed_at(side, line), quantity, measure_at(side, line), {'L', ""}).value_or(0) : 0;
}

// The parts of a recipe stay in their proportion: all seed in them weighs what the product does. Bags and chemicals go
// along. Where nobody has said how much it takes, it takes as much as there is of the product. While that is typed anew
// they wait: nothing would say any more in which proportion they stood.
void Process::follow_product()
{
    const i64 product = number_at(out.quantity, 1), weight = weight_at(out, 1);
    if (!product) return;
    const Measure of_product = measure_at(out, 1);
    i64 parts = 0;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (!is_supply(seed_at(in, line))) parts += weight_at(in, line);
    for (u16 line = 1, last = lines(in); line <= last; ++line) {
        const Seed seed = seed_at(in, line);
        if (!seed.variety) continue;
        const i64 part = number_at(in.quantity, line);
        put_number(in.quantity, line,
                   parts && part ? share(part, weight, parts)
                                 : counted_in({seed.variety, 0}, product, of_product, measure_at(in, line)));
        show_value(in, line);
    }
    show_speed();
}

// A product needs as much of it in whatever bags it lies, unless somebody has counted them.
void Process::keep_part(u16 line, const Measure& before)
{
    const i64 part = number_at(in.quantity, line);
    if (!part || was_typed(at(in.quantity), line)) return;
    put_number(in.quantity, line, counted_at_least(seed_at(in, line), part, before, measure_at(in, line)));
}

// In the bags of what comes out.
i64 Process::as_it_comes_out(u16 line, i64 quantity) const
{
    return counted_in(seed_at(out, line), quantity, measure_at(in, line), measure_at(out, line));
}

// What is moved or packed anew comes out as it goes in, also where both were typed; what is treated, graded or sized does
// until somebody says more. Another quantity than went in is what somebody has counted, or belongs to another line.
// Bags that are used up come out of nothing but a move.
bool Process::follows_input(const Operation& done, u16 line, i64 before) const
{
    if (!done.relocates && is_supply(seed_at(in, line))) return false;
    if (!seed_at(out, line).variety) return false;                 // it comes out with another line
    if (done.cleans) return was_proposed(at(out.quantity), line);  // by the test of its lot
    const i64 there = number_at(out.quantity, line);
    const bool is_as_much = before && there == as_it_comes_out(line, before);
    if (done.relocates || done.repacks) return is_as_much || !there;
    return (done.treats || done.grades || done.sizes) && is_proposal(at(out.quantity), line, is_as_much);
}

UnitPrice Process::cost_of_input(u16 line) const
{
    const UnitPrice cost(number_at(in.cost, line));
    return cost_in(seed_at(in, line), cost, measure_at(in, line), measure_at(out, line)).value_or(cost);
}

// ---- What comes out of a line stands beside it: what happens to the lines that go in happens to those, too

// Nobody has said that something else comes out of that line, nor how much.
bool Process::is_only_proposed(u16 line) const
{
    const Seed made = seed_at(out, line);
    const bool is_as_much = number_at(out.quantity, line) == as_it_comes_out(line, number_at(in.quantity, line));
    return !made.variety || (!was_typed(p_.p_IT, line) && made.lot == seed_at(in, line).lot &&
                             is_proposal(at(out.quantity), line, is_as_much));
}

// Column by column, and then all of it is shown.
void Process::change_output(const std::function<void(u16)>& change) const
{
    if (!is_on(Plant::process)) return;
    for (const u16 column : columns(out)) change(column);
    for (const u16 column : columns(out)) prompt(PF_VALUE, column);
}

void Process::open_output(u16 line) const
{
    change_output([line](u16 column) { open_line({column, column}, line); });
}

void Process::close_output(u16 line) const
{
    change_output([line](u16 column) { remove_line({column, column}, line); });
}

// What goes in beside it is used up, or taken out.
void Process::empty_output(u16 line) const
{
    close_output(line);
    open_output(line);
}

// It goes with its seed. What somebody has typed in place of that stays, and so does what was weighed of a lot that goes
// in below once more: nothing else comes out of the seed that moves up to it.
void Process::drop_output(u16 line)
{
    const u16 next = u16(line + 1);
    const Seed seed = seed_at(in, line), made = seed_at(out, line), below = seed_at(in, next);
    const bool is_its = made.variety == seed.variety && made.lot == seed.lot, is_open_below = is_only_proposed(next);
    if (is_only_proposed(line) || (is_its && !(below.lot == seed.lot && is_open_below))) return empty_output(line);
    if (is_open_below) close_output(next);
    open_output(line);
    if (!has_one_contract()) find_contract_of(below, next);
}

// As much goes in once more. What somebody has weighed isn't there twice.
void Process::double_output(u16 line)
{
    if (!is_only_proposed(line)) return open_output(u16(line + 1));
    change_output([&](u16 column) { double_columns(block, {column, column}, line); });
}

// The lines beside bags go when it is filed, or was to be.
void Process::stand_beside()
{
    for (u16 line = 1, last = lines(in); !operation().relocates && line < last; ++line) {
        u16 seed = line;
        while (seed <= last && is_supply(seed_at(in, seed))) ++seed;
        const Seed made = seed_at(out, line);
        if (seed == line || seed > last || !made.variety) continue;
        if (lines(out) < last || made.lot == seed_at(in, seed).lot) open_output(line);
    }
}

// A line that is taken out still stands, and counts no more: the others share what is left.
bool Process::line_goes()
{
    if (pws->G_action != EXIT_DELETE_LINE) return false;
    if (!begin_change(*this)) return true;
    const u16 line = pws->G_fldlin;
    const bool is_load = is_on(Plant::receiver);
    const Side& side = is_load ? out : side_of(pws->G_prompt);
    if (is_gone(at(side.quantity), line)) return true;  // a key that changes something calls twice
    if (&side == &in) drop_output(line);
    set_line(at(side.quantity), line, "");
    note_gone(at(side.quantity), line);
    show_value(side, line);
    for (const u16 weight : {p_.p_GW, p_.p_TW, p_.p_NW, p_.p_MO, p_.p_DK})
        if (is_load && on_screen(weight)) set_line(weight, line, "");
    follow_costs();
    follow_lines();
    if (&side == &in) {
        close_output(line);
    } else if (const u16 next = u16(line + 1); is_on(Plant::process) && seed_at(out, line).variety &&
                                               seed_at(in, next).variety && seed_at(in, lines(out)).lot) {
        empty_output(line);  // those below stay beside their seed, and the same key takes out the next one
        open_output(next);
        note_gone(at(out.quantity), next);
        go_to(pws, pws->G_prompt, next);
    } else if (is_on(Plant::process)) {
        close_output(line);  // its seed was taken out before: those below move up to theirs, and cost what that does
        follow_costs();
        open_output(line);
        note_gone(at(out.quantity), line);
    }
    if (is_load) {
        const bool was_by_deduction = is_by_deduction();
        follow_safflower();
        follow_loads();
        if (has_tests())
            take_tests(is_by_deduction() == was_by_deduction ? line : u16(0));
        else if (is_by_deduction() != was_by_deduction)
            follow_fraction();
    }
    return true;
}

// On file it has taken its seed at the cost of that day, also when another lot was meant.
void Process::show_value_taken(u16 line) const
{
    show_value(in, line);
    const auto [filed, made] = moves_on(own_.record);
    const std::vector<SeedMove> typed = typed_moves(in);
    if (line > filed.size() || line > typed.size() || was_typed(at(in.cost), line)) return;
    const SeedMove& was = filed[line - 1u];
    std::vector<SeedMove> now{typed[line - 1u]};
    const auto is_in_it = [&now](const SeedMove& one) { return one.seed.lot == now[0].seed.lot; };
    if (now[0].seed.lot != was.seed.lot && std::ranges::any_of(made, is_in_it))
        return;  // that tells nothing of the lot
    seed::cost_as_taken(dbcur, own_.record, std::span(&was, 1), now);
    if (seed::is_as_much(now[0], was)) now[0].posted = seed::sum(was.done.worth);
    if (!now[0].posted) return;
    put_value(in, line, -*now[0].posted);
    const bool is_as_filed = number_at(in.cost, line) == s8btd(fdget(own_.record, rec::process::in_cost, line));
    if (typed[line - 1u].seed.lot == was.seed.lot && is_as_filed) return;
    put_number(in.cost, line, price_of_one(-*now[0].posted, Quantity(number_at(in.quantity, line))));
    note_proposed(at(in.cost), line);
}

void Process::enter_quantity()
{
    if (line_goes()) return;
    if (is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_control & GC_CHANGED) {
        if (column == p_.p_QF) stand_beside();
        const i64 typed = s8btd(text_of(column, line)), before = s8btd(pws->G_old_kout);
        const Operation done = operation();
        if (column == p_.p_FLO)
            follow_place(line, follows_input(done, line, number_at(in.quantity, line)));
        else if (is_on(Plant::compose) && column == p_.p_QF && typed < before && !is_supply(seed_at(in, line)))
            split_line(line, lacking(line, before - typed));
        else if (is_on(Plant::compose) && column == p_.p_QT)
            follow_product();
        else if (column == p_.p_QF && typed != before && follows_input(done, line, before))
            propose_output_quantity(line);
    }
    if (column == p_.p_QF) show_value_taken(line);
    if (column == p_.p_QT) show_value(out, line);
    follow_costs();
    follow_lines();
    if (is_on(Plant::receiver)) follow_loads();
}

}  // namespace conditioning
