// What went in is what comes out: its value is shared out by weight, or as the codes say.
#include "conditioning.h"
#include <cmath>

namespace conditioning
{

using namespace document;

namespace
{

double in_unit(const Seed& seed, double quantity, const Measure& from, const Measure& to)
{
    if (from.unit == to.unit && from.package == to.package) return quantity;
    const uchar there[] = {from.unit, 0}, here[] = {to.unit, 0};
    to_uomf(&quantity, there, here, nullptr, seed.lot ? seed.lot : seed.variety, 0, nullptr, nullptr,
            from.package.c_str(), to.package.c_str(), 0);
    return quantity;
}

}  // namespace

bool Process::takes_share(const Operation& done, u16 line) const
{
    const Operation its = Operation::read(ctext(text_of(p_.p_CT, line)).line());
    const bool is_asked = done.spreads || is_on(Plant::compose) || its.spreads;
    return seed_at(out, line).variety && !its.takes_no_cost && is_asked;
}

i64 Process::worth_on(const Side& side, u16 line) const
{
    return price_of_all(UnitPrice(number_at(side.cost, line)), Quantity(number_at(side.quantity, line)));
}

// In cents. Unit costs have four decimals: of a value that was shared out they leave a little over, or take too much.
// The largest share settles that, or it would stay on the account between what goes in and what comes out.
std::vector<i64> Process::values_out(const Operation& done) const
{
    std::vector<i64> values(lines(out));
    i64 rest = 0, rounding = lines(in);
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (!only_commits(line)) rest += worth_on(in, line);
    i64* largest = nullptr;
    for (u16 line = 1; line <= values.size(); ++line) {
        const i64 quantity = number_at(out.quantity, line);
        i64& value = values[line - 1u];
        value = worth_on(out, line);
        if (!quantity || !takes_share(done, line)) continue;
        rest -= value;
        rounding += 1 + std::abs(quantity) / 2000000;
        if (!largest || value > *largest) largest = &value;
    }
    if (largest && std::abs(rest) <= rounding) *largest += rest;
    return values;
}

// Which lines share, in common units. A cost that is typed on one of them stands: the others share the rest.
std::vector<Process::Sharer> Process::sharers(const Operation& done, const Measure& common, double& value) const
{
    const bool on_all = done.spreads || is_on(Plant::compose);
    std::vector<Sharer> all;
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        const Seed seed = seed_at(out, line);
        if (!takes_share(done, line)) continue;
        const double quantity = double(number_at(out.quantity, line)) / 10000;
        if (on_all && pws->G_prompt == p_.p_AT && line == pws->G_fldlin) {
            value -= quantity * double(number_at(out.cost, line)) / 10000;
            continue;
        }
        all.push_back({line, quantity, in_unit(seed, quantity, measure_at(out, line), common)});
    }
    return all;
}

void Process::spread_costs()
{
    const Operation done = operation();
    const bool on_all = done.spreads || is_on(Plant::compose);
    double value = 0;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (!only_commits(line))
            value += double(number_at(in.quantity, line)) / 10000 * (double(number_at(in.cost, line)) / 10000);
    const std::vector<Sharer> all = sharers(done, on_all ? measure_at(out, 1) : measure_at(in, 1), value);
    double weight = 0;
    for (const Sharer& one : all) weight += one.weight;
    for (const auto& [line, quantity, own] : all) {
        const double cost = weight != 0 && quantity != 0 ? std::max(value, 0.0) / weight * own / quantity : 0;
        put_number(out.cost, line, std::llround(cost * 10000));
        put_number(out.value, line, std::llround(cost * quantity * 10000));
        StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_AT, line);
    }
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column == p_.p_QF || column == p_.p_AF) show_value(in, line);
    if (column == p_.p_AT || (column == p_.p_QT && all.empty())) show_value(out, line);
}

void Process::enter_cost()
{
    if (line_goes() || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt;
    if (column == p_.p_AF || column == p_.p_AT) StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), column, pws->G_fldlin);
    spread_costs();
}

}  // namespace conditioning
