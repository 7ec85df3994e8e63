// Documents that no screen shows: selections of orders, jobs and time tickets make them of other programs' records.
// Each has a commit of its own, together with all that changes along: who breaks off keeps those made before, and
// nothing of the one that was under way.
#pragma once
#include "places.h"
#include "posted.h"

#pragma GCC visibility push(default)
namespace document
{

class Making
{
public:
    // The new document's number may be that of another record, for which it stands in the journal.
    Making(u16 dbcur, const Place& place, DMA stands_for = 0);
    ~Making();  // not committed: nothing of it stays, and this step makes no more documents
    Making(const Making&) = delete;

    MMD* record() const { return record_; }
    DMA write();                            // as it is so far; what it changes names it by this address
    bool post(const JournalMap&, Heading);  // its next entry; false: refused, and the user knows
    bool commit(ctext wished = "");         // under the first free number from the one wished, or else the counter's
    bool keep(ctext wished = "");           // the same, as part of what is being filed: that commits
    DMA address() const { return record_->MMD_RCD->RCD_mlDMA; }
    const std::string& number() const { return number_; }  // once it is on file

private:
    bool is_taken(const uchar* number) const;
    bool is_taken_in(MMD* index, const uchar* number) const;
    void claim_number(ctext wished);

    const u16 dbcur_;
    const Place& place_;
    const DMA stands_for_;
    Record record_;
    std::string number_;
    bool is_filed_ = false;
};

}  // namespace document
#pragma GCC visibility pop
