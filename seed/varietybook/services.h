// What other programs, forms and scripts ask about varieties. All of it works without the screen INVENTORY.
#pragma once
#include "workspace.h"

struct purge_request {
    u16 date;
    DMA account;
    u16 mode;
    const char* description;
    DMA journal_link;
    u16 selection;
};

namespace varietybook
{
#pragma GCC visibility push(default)
void IsVarietyLocked(DMA variety);
void GetAllocation(DMA variety, MMD* record, DMA customer, double* committed, double* shipped, double* allocated,
                   uchar* unit, u16 end);
void GetVarietyAvailable(ctext number, uchar* out, int size);
void GetPrimaryUoM(DMA lot, MMD* record, uchar* unit, uchar* package);
void GetTrait(MMD* variety, int end_user, int ship_to, int name, int line, int zone, int trait, int treatment,
              int coating, int male, int female, int unit_price, double* fee);
bool SedPurgeInv(purge_request request);
void ImportVariety();
void DoSeedMaintenance();
// For price lists: what one costs without any agreement, and one of what. No level: the first price.
i64 seed_price(DMA variety, ctext level);
const char* seed_price_unit(DMA variety, ctext level);
i64 seed_cents(DMA variety);  // what is in stock of it is worth, in all its lots
const char* seed_unit(DMA variety);
i64 seed_gone(DMA invoice, u16 line);  // counted as its variety is
uchar* print_invpix(uchar* out, uchar* size, uchar* work);
#pragma GCC visibility pop
}  // namespace varietybook
