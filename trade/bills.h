// Purchase invoices: what they post, the goods that came with them, and how they are listed. For the programs that keep
// them, and for the one that makes them of orders.
#pragma once
#include "goods.h"
#include "../document/posted.h"
#include "rec/item_pi.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

constexpr GoodsSlots received_slots = {
    rec::item_pi::received, rec::item_pi::moved_at, rec::item_pi::moved,    rec::item_pi::item,
    rec::item_pi::serial,   rec::item_pi::lot,      rec::item_pi::location, 1};

struct BillLine {
    Goods goods;  // without a cost: the amount says it
    i64 amount;
    GL account;
};
// The goods come in, in place of those that the invoice brought before. False: somebody holds them, and the user knows.
bool post_bought(JournalMap& map, MMD* bill, std::span<BillLine> lines, const std::vector<Goods>& before,
                 const GL& centres);
std::vector<Goods> goods_bought(const Filed& bill);  // by its lines on file

// When it is due, and what is paid: by others, and all of it where the terms say cash. Answers the flags of its entry.
u16 settle_bill(MMD* bill, const term_struct& terms, u16 day, i64 total, i64 paid_by_others);

struct ListedBill {
    std::string number, words;
    i64 total;
    bool is_settled;
};
PickList list_of_bills(PWS* pws);
void list_bill(const Posted& m, PickList& list, DMA address, const Filed& filed, const ListedBill& bill);

// A bill that comes twice would be paid twice. The vendor's own number tells; own: the bill on the screen.
void warn_of_same_bill(u16 dbcur, ctext number, DMA vendor, DMA own = 0);

}  // namespace trade
#pragma GCC visibility pop
