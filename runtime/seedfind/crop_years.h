// The crop year in which a line of an order or contract counts.
#pragma once
#include <string>
#include "guards.h"
#include "seed.h"

class CropYears
{
public:
    CropYears() = default;
    explicit CropYears(u16 dbcur);
    u16 of(u16 day) const;                     // in which the allocation year ends that holds the day; 0 = none
    i32 ahead(MMD* document, u16 line) const;  // years behind the current one; 0 also where nobody can tell
    i32 ahead(MMD* document, u16 line, i32 year) const;

private:
    u16 dbcur_ = 0;
    std::string last_day_;  // MMDD
    i32 current_ = 0;
};
u32 settings_age(u16 dbcur);  // another number after the company's settings were changed
