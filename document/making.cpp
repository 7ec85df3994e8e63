// Making one record with its entry, to the commit or not at all.
#include "making.h"

namespace document
{

Making::Making(u16 dbcur, const Place& place, DMA stands_for)
    : dbcur_(dbcur),
      place_(place),
      stands_for_(stands_for),
      record_(rcalc(dbcur, (KRT_get_global()->*place.file)[dbcur]))
{
    if (place.status) fixput<u16>(record_, place.status, place.kind);
}

// The rollback also takes back other records that were changed since the last commit. After keep
// it doesn't run, because the surrounding filing decides then.
Making::~Making()
{
    if (!is_filed_) krt_rollback();
}

DMA Making::write() { return record_ ? rcwrt(dbcur_, record_) : 0; }

// Writes the document first, because the entry needs its address. The link back to the entry is
// put only into the record in memory, so another post, keep or commit has to follow to file it.
bool Making::post(const JournalMap& map, Heading heading)
{
    heading.dbcur = dbcur_;
    heading.document = write();
    const DMA entry = heading.document ? map.file(heading) : 0;
    if (entry) rlput(record_, POSTED_ENTRIES, u16(rllin(record_, POSTED_ENTRIES) + 1), entry);
    return entry != 0;
}

bool Making::is_taken(const uchar* number) const
{
    if (place_.within) {
        const DMA other = numbered_within(dbcur_, (KRT_get_global()->*place_.index)[dbcur_], number,
                                          rlget(record_, place_.within, 1));
        // post may already have written this document, which must not block its own number.
        return other && other != record_->MMD_RCD->RCD_mlDMA;
    }
    const GBL* const global = KRT_get_global();
    if (is_taken_in((global->*place_.index)[dbcur_], number)) return true;
    const DMA other = place_.shares_numbers ? find_text(dbcur_, (global->*place_.shares_numbers)[dbcur_], number) : 0;
    return other && other != stands_for_;
}

bool Making::is_taken_in(MMD* index, const uchar* number) const
{
    uchar key[64] = {}, wanted[21] = {};
    keytext(number, wanted, 20);
    std::memcpy(key, wanted, 20);
    // Several records can bear one number, so the walk goes on until the first 20 bytes of the key
    // differ.
    for (DMA other = ixstep(dbcur_, index, key, 0); other; other = ixstep(dbcur_, index, key, 1)) {
        if (std::memcmp(key, wanted, 20) != 0) return false;
        const Record record(other == record_->MMD_RCD->RCD_mlDMA ? nullptr : rcred(dbcur_, other));
        // Where the place has a status field, only records of the same kind block a number.
        if (record && (!place_.status || (fixget<u16>(record, place_.status) & place_.kinds) == place_.kind))
            return true;
    }
    return false;
}

void Making::claim_number(ctext wished)
{
    uchar number[102] = {};
    rmvwhite(cpn(wished, number, place_.number_length));
    const auto& [second, third, fourth] = place_.further_counters;
    const Counter counter{
        {place_.counter_of, place_.counter_name}, {second[0], second[1]}, {third[0], third[1]}, {fourth[0], fourth[1]}};
    if (!number[0]) next_number(dbcur_, counter, number, 99);
    if (!number[0]) cpn("1", number, 99);
    // A wished number is only a start: if 300 is taken, the next ones are tried until one is free.
    raise_until_free(number, size_t(place_.number_length), [this](const uchar* wanted) { return is_taken(wanted); });
    number_ = reinterpret_cast<char*>(number);
    fdput(record_, place_.number, 1, number);
    if (!stands_for_) move_counter(dbcur_, counter, number);  // else it bears the number of that one
}

// Numbers come last: who waits for them holds all else that changes.
bool Making::keep(ctext wished)
{
    if (!record_) return false;
    // Taken before the search for a free number and kept until the record is written, so that two
    // users can't settle on the same one. numbered_by names the file to lock where it isn't the
    // record's own.
    const NumberingLock numbers(
        dbcur_, place_.numbered_by ? (KRT_get_global()->*place_.numbered_by)[dbcur_] : record_->MMD_RCD->RCD_fl);
    claim_number(wished);
    is_filed_ = write() != 0;
    return is_filed_;
}

bool Making::commit(ctext wished)
{
    // keep has already set the flag; a failed commit must clear it again, or the destructor would
    // not roll back.
    is_filed_ = keep(wished) && commits();
    return is_filed_;
}

}  // namespace document
