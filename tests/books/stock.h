// What must hold in the stock, for the trials of the books and for days at the screen.
#pragma once
#include <map>
#include <string>
#include "get.h"
#include "rec/aux.h"
#include "rec/inv.h"

template <class Use>
void each(int file, Use use)
{
    const u16 company = get_thread_dbcur();
    for (DMA at = mlfirst(company, u16(file)); at; at = mlget(company, at)) {
        const Record record(rcred(company, at));
        if (record) use(at, record.get());
    }
}

inline std::string stock_lines()
{
    krt_end_read();
    std::string text;
    each(rec::inv::file, [&](DMA, MMD* item) {
        const auto part = [item](int field, u16 line) { return std::string(ctext(fdget(item, field, line)).line()); };
        for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
            text += part(rec::inv::number, 1) + " " + part(rec::inv::stock_quantity, line) + "@" +
                    part(rec::inv::stock_cost, line) + " ";
    });
    return text;
}

// Serial numbers, lots and places have on hand what the stock lines of all items name them for.
inline std::string count_fault()
{
    std::map<DMA, i64> counts;
    each(rec::inv::file, [&](DMA, MMD* item) {
        for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
            for (const u16 part : {rec::inv::stock_serial, rec::inv::stock_lot, rec::inv::stock_location})
                counts[rlget(item, part, line)] += s8btd(fdget(item, rec::inv::stock_quantity, line));
    });
    std::string fault;
    each(rec::aux::file, [&](DMA at, MMD* part) {
        if (fixget<u16>(part, rec::aux::flags) & rec::aux::f_amount || parts_on_hand(part) == counts[at]) return;
        fault += std::string(ctext(fdget(part, rec::aux::number, 1)).line()) + " has " +
                 std::to_string(parts_on_hand(part)) + " on hand, its stock lines " + std::to_string(counts[at]) + "\n";
    });
    return fault;
}
