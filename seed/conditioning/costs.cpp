// What went in is what comes out, to the last cent: its value is shared out by weight, or as the codes say. Values count,
// and unit costs show them.
#include "conditioning.h"
#include <cmath>
#include "../../document/proposals.h"
#include "rec/lot.h"

namespace conditioning
{

using namespace document;

static double in_unit(const Seed& seed, double quantity, const Measure& from, const Measure& to)
{
    if (from.unit == to.unit && from.package == to.package) return quantity;
    const uchar there[] = {from.unit, 0}, here[] = {to.unit, 0};
    to_uomf(&quantity, there, here, nullptr, seed.lot ? seed.lot : seed.variety, 0, nullptr, nullptr,
            from.package.c_str(), to.package.c_str(), 0);
    return quantity;
}

i64 Process::value_on(const Side& side, u16 line) const { return share(number_at(side.value, line), 1, 100); }

void Process::put_value(const Side& side, u16 line, i64 cents) const { put_number(side.value, line, cents * 100); }

void Process::show_value(const Side& side, u16 line) const
{
    put_value(side, line,
              price_of_all(UnitPrice(number_at(side.cost, line)), Quantity(number_at(side.quantity, line))));
}

// What is taken back from a lot costs what that does, and the others have it, too: no weight is left to share by where as
// much is taken back as comes out.
bool Process::takes_share(const Operation& done, u16 line) const
{
    return done.gives_share(codes_on(out, line)) && seed_at(out, line).variety && number_at(out.quantity, line) >= 0;
}

// A cost that is typed on a line stands, also on file, and the others share the rest. Emptied, it has its share again.
void Process::keep_typed_cost(u16 line) const
{
    const std::string codes = text_in(nullptr, p_.p_CT, line);
    uchar others[1000];
    if (number_at(out.cost, line) && takes_share(operation(), line))
        set_line(p_.p_CT, line, with_code(codes, "LOC").c_str());
    else if (!number_at(out.cost, line) && ClearFlagString(cpn(codes.c_str(), others, 999), "LOC"))
        set_line(p_.p_CT, line, others);
}

i64 Process::value_in() const
{
    i64 all = 0;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (!only_commits(line)) all += value_on(in, line);
    return all;
}

// What goes in, less what comes out.
i64 Process::value_left() const
{
    i64 left = value_in();
    for (u16 line = 1, last = lines(out); line <= last; ++line)
        if (!codes_on(out, line).posts_nothing) left -= value_on(out, line);
    return left;
}

void Process::share_out() const
{
    const Operation done = operation();
    const Measure common = done.shares_all() ? measure_at(out, 1) : measure_at(in, 1);
    std::vector<u16> sharing;
    std::vector<i64> weights;
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        if (!takes_share(done, line)) continue;
        const double quantity = double(number_at(out.quantity, line));
        sharing.push_back(line);
        const double counted = in_unit(seed_at(out, line), quantity, measure_at(out, line), common);
        weights.push_back(std::llround(counted * 10000));  // in tons a quantity's last digit is still some ounces
        put_value(out, line, 0);
    }
    if (sharing.empty()) return;
    // Less went in than the journal has charged since its books were closed: that is taken off here.
    const i64 value = std::max(value_left(), std::min<i64>(value_in(), 0));
    const std::vector<Worth> parts = seed::by_weight({value}, weights);
    for (size_t i = 0; i < parts.size(); ++i) {
        const u16 line = sharing[i];
        const i64 own = seed::sum(parts[i]);
        put_value(out, line, own);
        put_number(out.cost, line, price_of_one(own, Quantity(number_at(out.quantity, line))));
        note_proposed(at(out.cost), line);  // without its share it costs what others do
        StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_AT, line);
    }
}

// What one costs is rounded, or a standard: whoever takes the last pound of a lot takes its last cent, too, as a sale does.
void Process::take_last_cents() const
{
    if (!has_moved_nothing(own_.record)) return;  // it took what it did
    struct Taken {
        i64 quantity = 0, cents = 0;
    };
    std::map<DMA, Taken> lots;
    for (u16 line = 1, last = lines(in); line <= last; ++line) {
        const Seed seed = seed_at(in, line);
        const Record lot(only_commits(line) ? nullptr : rcredf(dbcur, seed.lot, rec::lot::file));
        if (!lot) continue;
        Taken& taken = lots[seed.lot];
        taken.quantity += converted(seed, number_at(in.quantity, line), measure_at(in, line), {}).value_or(0);
        if (was_proposed(at(in.cost), line)) {
            show_value(in, line);
            const i64 left = seed::sum(::worth_of(dbcur, lot)) - taken.cents,
                      rounded = 1 + std::max(weight_at(in, line), number_at(in.quantity, line)) / 1000000;
            const bool is_last = taken.quantity > 0 && taken.quantity == fixget<i64>(lot, rec::lot::on_hand);
            double standard = 0;
            const bool is_standard = is_last && left > 0 && GetStandardCost(seed.variety, seed.lot, &standard);
            if (is_standard || (is_last && std::abs(left - value_on(in, line)) <= rounded)) put_value(in, line, left);
        }
        taken.cents += value_on(in, line);
    }
}

// Others may have filed the seed's bill, or corrected it, since the line was typed. What somebody has said stands, also
// that it costs nothing.
void Process::take_costs_of_today()
{
    if (!has_moved_nothing(own_.record)) return;  // it took what it did
    bool any_changed = false;
    for (u16 line = 1, last = lines(in); line <= last; ++line) {
        if (!is_proposal(at(in.cost), line) || was_emptied(at(in.cost), line)) continue;
        const i64 before = number_at(in.cost, line);
        show_cost_of_today(in, line);
        any_changed |= number_at(in.cost, line) != before;
    }
    if (any_changed) follow_costs();
    follow_values();  // pounds may have been typed since
}

// The same while a question was open. What comes out may have a bill, which says what that costs.
void Process::take_costs_since_asked()
{
    if (own_.has_bill || !has_moved_nothing(before_)) return;
    bool any_changed = false;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        any_changed |= seed_at(in, line).variety && is_proposal(at(in.cost), line) && !was_typed(at(in.cost), line) &&
                       !was_emptied(at(in.cost), line) &&
                       usual_cost(seed_at(in, line), measure_at(in, line)) != number_at(in.cost, line);
    if (!any_changed) return;
    take_costs_of_today();
}

// What comes out as it went in is worth that, to the last cent.
void Process::keep_values() const
{
    for (u16 line = 1, last = std::min(lines(in), lines(out)); line <= last; ++line) {
        const i64 weight = weight_at(in, line);
        if (!weight || has_own_cost(line) || !is_proposal(at(out.cost), line)) continue;
        if (number_at(out.cost, line) != cost_of_input(line)) continue;
        if (weight == weight_at(out, line))
            put_value(out, line, value_on(in, line));
        else if (has_moved_nothing(own_.record))
            show_value(out, line);
    }
}

void Process::follow_values()
{
    follow_packed();
    take_last_cents();
    keep_values();
    share_out();
}

// All that follows from the lines. Whatever changes them ends with it.
void Process::follow_lines()
{
    follow_values();
    show_cleaned();
    follow_weighed();
    follow_owed();
}

void Process::enter_cost()
{
    if (line_goes() || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column == p_.p_AF || column == p_.p_AT) {
        StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), column, line);
        show_value(side_of(column), line);
        if (column == p_.p_AT) keep_typed_cost(line);
    }
    follow_costs();
    follow_lines();
    const bool lacks_weight = on_screen(p_.p_TW) && s8btd(text_of(p_.p_GW, line)) && is_blank(text_of(p_.p_TW, line));
    if (column == p_.p_AT && lacks_weight && pws->G_control & GC_CHANGED && pws->G_action == EXIT_ENTER)
        go_to(pws, p_.p_TW, line);  // it was typed on the way
}

}  // namespace conditioning
