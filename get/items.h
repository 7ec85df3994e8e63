// Inventory items and the serial numbers, lots and locations behind them.
#pragma once
#include "lookup.h"
#include <span>
#include "rec/aux.h"
#include "rec/inv.h"

struct ItemParts {  // by kind, 0 = not given
    DMA serial, lot, location;
    bool any() const { return serial || lot || location; }
    bool fits(DMA a, DMA b, DMA c) const  // parts not given fit everything
    {
        return (!serial || serial == a) && (!lot || lot == b) && (!location || location == c);
    }
};

struct ItemSearch {
    PWS* pws;
    u16 dbcur;
    u32 flags;
    get_static& state() const { return *pws->gets; }
    bool parts() const { return state().aux_mode != 0; }
    u16 file() const { return parts() ? gbl->invauxfile[dbcur] : gbl->invfile[dbcur]; }
};

ItemParts by_kind(u16 dbcur, std::span<const DMA> records);  // the first of each kind

constexpr char quantity_mask[] = "###,###,###^##";

// Screens of documents offer only items of the installation's categories.
std::string category_filter(PWS* pws);
bool shares_text(const std::string& a, const std::string& b);  // one holds the other, letter case ignored

DMA pick_item(const ItemSearch& search, const uchar* text, bool is_asked_for = true);
void show_item_box(const ItemSearch& search, DMA item, const ItemParts& parts);

// A stock line for a wanted quantity: 0 = none was taken; its parts replace the ones given.
u16 pick_stock_line(const ItemSearch& search, DMA item, ItemParts& parts, i64 quantity);

i64 stock_quantity(MMD* item, u16 line);
std::string number_of(u16 dbcur, DMA record);
std::string quantity_text(i64 four_decimals);  // "1,234.50"
i64 product_by(i64 a, i64 b, i64 divisor);     // rounded; divisor 0: 0

struct OrderSlots {
    u16 documents;
    int quantity;
    u16 item, serial, lot, location;
    bool is_bought;  // by the box, which the item counts by the piece
};
extern const OrderSlots orders_out, orders_in;
i64 pieces_open(MMD* item, MMD* order, u16 line, const OrderSlots& slots);

// Calls visit(order, line, pieces) for every line of the orders linked to the item that names it.
template <class Visit>
void visit_orders(u16 dbcur, MMD* item, const OrderSlots& slots, Visit visit)
{
    const DMA address = item->MMD_RCD->RCD_mlDMA;
    for (u16 n = 1; n <= rllin(item, slots.documents); ++n) {
        const Record order(rcred(dbcur, rlget(item, slots.documents, n)));
        if (!order) continue;
        for (u16 line = 1; line <= rllin(order, slots.item); ++line)
            if (rlget(order, slots.item, line) == address)
                visit(order.get(), line, pieces_open(item, order, line, slots));
    }
}
