// With which numbers a firm goes on: they stand with the screens whose documents get them.
#include "acctchart.h"

using namespace document;

// In the order of their labels: N1, N2...
constexpr Counter::Place next_numbers[] = {{"ar", "id"}, {"ap", "id"}, {"so", "so"},    {"si", "si"},   {"cr", "no"},
                                           {"po", "po"}, {"pi", "pi"}, {"cd", "no", 1}, {"cd", "no", 2}};

const Counter::Place* counter_of(const CardSlot& slot)
{
    return slot.kind == 'N' && slot.number <= std::size(next_numbers) ? next_numbers + slot.number - 1 : nullptr;
}

std::string next_number_of(u16 dbcur, const Counter::Place& counter)
{
    uchar number[102];
    return reinterpret_cast<char*>(
        GetModscreenCounter(dbcur, counter.screen, counter.label, counter.subfield, number, 99));
}

bool keep_next_number(u16 dbcur, const Counter::Place& counter, ctext typed)
{
    const std::string now = next_number_of(dbcur, counter);
    if (now == typed.line()) return true;
    if (now.empty() && !counter.subfield)
        return BeginModscreenCounter(dbcur, counter.screen, counter.label, typed) != 0;
    return PutModscreenCounter(dbcur, counter.screen, counter.label, counter.subfield, typed) != 0;
}
