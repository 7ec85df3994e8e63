// A seed house for each test, with varieties and lots.
#pragma once
#include "../record/company_fixture.h"
#include "rec/lot.h"
#include "rec/variety.h"
#include "seed.h"

// Gives a test a company in the SEED edition and writes varieties and lots into its database.
// Tests hold on to the addresses returned, since change reads a record by its address, edits it
// and writes it back.
class SeedCompany : public Company
{
protected:
    SeedCompany() { edition = "SEED"; }
    DMA make_variety(const char* number, uchar unit, const char* package)
    {
        MMD* record = rcalc(db, rec::variety::file);
        fdput(record, rec::variety::number, 1, number);
        fdput(record, rec::variety::package, 1, package);
        // 'L' has no bit in unit_word, so pounds are stored as 0, which cvtuom reads as 'L'.
        fixput<u16>(record, rec::variety::unit, unit_word(unit));
        return rcwrtd(db, record);
    }
    DMA make_lot(DMA variety, const char* number, uchar unit, const char* package, u32 seed_count = 0)
    {
        MMD* record = rcalc(db, rec::lot::file);
        fdput(record, rec::lot::number, 1, number);
        fdput(record, rec::lot::package, 1, package);
        fixput<u16>(record, rec::lot::unit, unit_word(unit));
        fixput<u32>(record, rec::lot::seed_count, seed_count);
        rlput(record, rec::lot::variety, 1, variety);
        const DMA lot = rcwrtd(db, record);
        change(variety, [lot](MMD* of) { rlput(of, rec::variety::lots, u16(rllin(of, rec::variety::lots) + 1), lot); });
        return lot;
    }
    void change(DMA address, const std::function<void(MMD*)>& how)
    {
        MMD* record = rcredl(db, address);
        ASSERT_TRUE(record);
        how(record);
        rcwrtd(db, record);
    }
    std::string field(DMA address, int slot, u16 line = 1) const
    {
        return text(Record(rcred(db, address)), slot, line);
    }
};
