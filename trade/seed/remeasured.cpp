#include "remeasured.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"

namespace seed
{

using namespace document;

// "1100000 U50LB"; a unit that nobody has named is a blank.
static std::pair<i64, Measure> read_said(const std::string& text)
{
    const size_t unit = std::min(text.find(' '), text.size()) + 1;
    if (unit >= text.size()) return {};
    return {s8btd(ctext(text.substr(0, unit - 1).c_str())),
            {text[unit] == ' ' ? uchar(0) : uchar(text[unit]), text.substr(unit + 1)}};
}

// What was said counts as long as it comes to what stands there: other figures, seed or bags may have taken its place.
Remeasured::Remeasured(u16 column, u16 line, i64 shown, const Measure& in, Turn turn)
    : column_(column), line_(line), shown_(shown), said_(shown), said_in_(in), turn_(std::move(turn))
{
    const auto [said, said_in] = read_said(converted_from(column, line));
    const i64 comes_to = said ? turn_(said, said_in, in).value_or(0) : 0;
    const bool in_cents = shows_cents(column) && share(comes_to, 1, 100) * 100 == shown;
    was_converted_ = comes_to && (comes_to == shown || in_cents) && said != shown;
    if (!was_converted_) return;
    said_ = said;
    said_in_ = said_in;
}

Remeasured Remeasured::price(const Seed& seed, u16 column, u16 line, UnitPrice shown, const Measure& in)
{
    return {column, line, shown, in, [seed](i64 price, const Measure& from, const Measure& to) -> std::optional<i64> {
                return cost_in(seed, UnitPrice(price), from, to);
            }};
}

Remeasured Remeasured::quantity(const Seed& seed, u16 column, u16 line, i64 shown, const Measure& in)
{
    return {column, line, shown, in, [seed](i64 quantity, const Measure& from, const Measure& to) {
                return converted(seed, quantity, from, to);
            }};
}

std::optional<i64> Remeasured::of(const Seed& seed, const Measure& to) const
{
    return converted(seed, said_, said_in_, to);
}

i64 Remeasured::in_or_as_shown(const Measure& to) const
{
    const i64 there = in(to).value_or(0);
    return there ? there : shown_;
}

void Remeasured::note() const
{
    const std::string said = std::to_string(said_) + " " + char(said_in_.unit ? said_in_.unit : ' ') + said_in_.package;
    note_converted(column_, line_, said.c_str());
}

}  // namespace seed
