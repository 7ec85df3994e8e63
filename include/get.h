// Lookups and search help: what every screen program calls to enter accounts, names and items.
//
// The entry lookups work on the current prompt and the text just typed (G_kout). They clear G_rckav and leave
// RES_ bits there, keep the cursor in the field (GC_STAY) when they refuse, and answer the record's address, 0 =
// none. Their flag word is made of the LK_ bits. Quantities, costs and prices have four implied decimals; a null
// pointer means that a value is not given.
#pragma once
#include <algorithm>
#include <limits>
#include <optional>
#include "figures.h"
#include "rec/aux.h"
#include "rights.h"
#include "workspace.h"

constexpr Quantity one_piece{10000};
constexpr i64 whole_share = 10000;  // discounts and margins are hundredths of a per cent

#pragma GCC visibility push(default)
extern "C" {

void ini_G_get(void);
void AdjustJob(...);  // nothing to do: jobs follow from the journal

// ---- accounts: "account.profit centre.profit centre+job"
uchar* dspaccount(GL* gl, uchar* text, ushort size);  // at most size - 1 characters; drops what no longer exists
uchar* straccount(GL* gl, uchar* text);
DMA defaccount(ctext text, GL* gl);
uchar* GetRelGL(ushort flag, MMD* record, ushort relation, ushort line, GL* gl, uchar* text);
uchar* GetSubrelGL(ushort flag, MMD* record, ushort relation, ushort line, GL* gl, uchar* text);
void PutRelGL(ushort flag, MMD* record, ushort relation, ushort line, const GL* gl);
void PutSubrelGL(ushort flag, MMD* record, ushort relation, ushort line, const GL* gl);
uchar* trnaccount(MMD* journal, ushort line, GL* gl, uchar* text, ushort size, uchar* text2, ushort size2);
DMA getgl(u32 flag, GL* gl);
void showgl(void);   // entry
void showjob(void);  // entry

// ---- names
// With LK_LISTED_FIRST those of the kind come first in the list, and nobody needs to be one.
constexpr u32 LK_LISTED_FIRST = 0x80000;
DMA getnam(u32 flag, ushort kind);  // 0 any, 1 customer, 2 vendor, 3 employee
// "Cash only!" must not be overlooked by who deals with somebody: nothing where the company doesn't want notes read.
void show_name_notes(DMA name, ushort kind);
DMA getar(void);
DMA getap(void);
DMA getemp(void);
void showname(void);            // entry
void showname_staffbook(void);  // entry
void FindPrepayReceipts(PWS* pws, DMA customer);

// ---- items: "item.serial, lot or location"
DMA getinv(u32 flag, DMA* item, DMA* serial, DMA* lot, DMA* location, doubleint* quantity);
void showinv(void);                                                             // entry
void world_inventory_dir(void);                                                 // entry
uchar* dspinventory(DMA item, DMA serial, DMA lot, DMA location, uchar* text);  // at least 40 bytes
void make_dir_record(MMD* target, ctext key, ushort flag);
// Quantity and cost are in the units in which the item is bought. What comes in says what the item costs from now on,
// unless the second flag stands there, too.
constexpr ushort STOCK_AS_BOUGHT = 0x4, STOCK_KEEPS_COST = 0x20;
constexpr ushort STOCK_FROM_VENDOR = 0x1;  // he is paid for the goods in a kit, not for the work
DMA invmod(ushort flag, DMA* item, DMA* serial, DMA* lot, DMA* location, doubleint* on_hand, doubleint* in_transit,
           doubleint* committed, doubleint* cost, doubleint* cost_adjustment, doubleint* price, DMA document);
void invadd(ushort dbcur, ushort flag, doubleint* on_hand, doubleint* cost, doubleint* cost_adjustment, MMD* record,
            DMA* item, DMA* serial, DMA* lot, DMA* location, DMA document);
bool has_no_stock(MMD* item);           // nobody counts it
u16 stock_flags(u16 dbcur, MMD* item);  // an item that doesn't say how it is costed is as the company says
i64 worth_in_books(MMD* item);          // cents, of what is in stock of it: so much stands on its account
ushort compose(ushort dbcur, doubleint* on_hand, doubleint* cost, MMD* kit, DMA* item, DMA* serial, DMA* lot,
               DMA* location, ushort line);  // line 0 = all parts

// ---- the line in the head of a screen that says what the cursor's line is about; a screen without it stays as it is
void show_line_names(void);

// ---- search help: opens the screen of the record that the prompt names
void superhelp(ushort dbcur, ushort kind);  // 0xFFFF = the typed text names the screen
void shelp_any(void);                       // entries, these and the following
void shelp_acctchart(void);
void shelp_inv(void);
void shelp_name(void);
void shelp_cust(void);
void shelp_vend(void);
void shelp_staffbook(void);
void shelp_invaux(void);
void shelp_billdesk(void);
void shelp_piv(void);
void shelp_buyorders(void);
void shelp_orderdesk(void);
void shelp_cashout(void);
void shelp_invoicedesk(void);
void shelp_pj(void);
void shelp_timecards(void);
void shelp_cashin(void);
void shelp_siv(void);
void shelp_journalbook(void);

// ---- pickers
void getfont(void);                                   // entry
i16 FillStyleBox(ctext report, ushort style_prompt);  // -1: there is no file of styles
}
#pragma GCC visibility pop

// How much there is of a serial number, lot or location. Other programs know the short count alone: what they write
// there holds, and the long one only where it agrees.
constexpr i32 short_count(i64 count)
{
    return i32(std::clamp<i64>(count, std::numeric_limits<i32>::min(), std::numeric_limits<i32>::max()));
}
inline i64 parts_on_hand(MMD* part)
{
    const i64 count = fixget<i64>(part, rec::aux::long_on_hand);
    const i32 known = fixget<i32>(part, rec::aux::on_hand);
    return short_count(count) == known ? count : known;
}

// Said wherever an item can't come or go without its serial number, lot or location.
inline std::string where_part_is_typed(const std::string& item)
{
    return "behind the item: " + item + ".S1, or " + item + ".* for a list.";
}
