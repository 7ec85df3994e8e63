// Exact quantities of seed: how many of one unit another one is, in whatever package it lies.
#pragma once
#include <string>
#include "guards.h"
#include "seed.h"

using i128 = __int128;

struct Ratio {
    i128 over = 0, under = 1;  // over 0: nobody can say
    explicit operator bool() const { return over != 0; }
};
Ratio operator*(Ratio a, Ratio b);
inline Ratio operator/(Ratio a, Ratio b) { return b ? a * Ratio{b.under, b.over} : Ratio{}; }
Ratio decimal_number(std::string_view text);        // "12.5"
std::optional<i64> times(i64 value, Ratio factor);  // rounded; nothing when it is too large

struct InStock {  // how some seed is counted there
    u16 dbcur;
    uchar unit = 'L';
    std::string package = {};
    i64 seed_count = 0;  // in a pound; 0 = unknown
};
struct Beside {  // records that are about to be written, in place of those on file
    MMD *master = nullptr, *variety = nullptr;
};
InStock in_stock(u16 dbcur, MMD* record, const Beside& beside = {});  // of a lot or a variety
InStock in_stock(u16 dbcur, const Seed& seed);
Record stocked_record(u16 dbcur, const Seed& seed);  // the lot, else the variety; empty when neither is on file
bool is_lot(MMD* record);

Ratio pieces(const InStock& stock, const Measure& one, const Measure& of);  // how many of the second the first is
i64 live_share(DMA lot, MMD* record);  // of the record, if there is one; 10,000 = all of it, 0: nobody has tested it

Ratio costs_in_basis(const InStock& stock, MMD* lot, const Measure& in);  // how many times the lot's costs one costs

struct Package {           // "10/50LB": ten pieces of 50 pounds
    std::string text;      // of one piece, without its place
    Ratio pieces, number;  // number 0: it says none
    uchar unit;            // 0 = it says none
};
Package package_in(std::string_view text);
std::string normal_package(std::string_view text);
struct Size {
    Ratio number;  // 0: it says none
    uchar unit;    // the same; U or E: bags of whatever size
};
std::optional<Size> size_typed(std::string_view text);  // nothing: nobody can say how much that is
// Package and place, also where the text says none. left: the place that it comes back to, when its lot names none.
std::string place_in(u16 dbcur, MMD* lot, std::string_view package, const std::string& left = {});
std::vector<DMA> names_of(u16 dbcur, const Seed& seed);  // the variety that has it on hand, then its substitutes
enum class Held : u8 { yes, gone, by_another };          // by another: he was named
Held hold_seed(u16 dbcur, DMA address, Record& record);
Worth costs_by_element(u16 dbcur, MMD* lot_or_variety);  // of one, 4 decimals
std::string company_setting(u16 dbcur, ctext key);
