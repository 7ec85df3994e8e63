// What a sales invoice does to the stock: goods that leave, and those that are spoken for until they do.
#pragma once
#include <map>
#include "goods.h"
#include "../document/posted.h"
#include "rec/item_si.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

constexpr GoodsSlots sold_slots = {
    rec::item_si::shipped,   rec::item_si::moved_at, rec::item_si::moved,    rec::item_si::item,
    rec::item_si::serial,    rec::item_si::lot,      rec::item_si::location, -1,
    rec::item_si::stock_line};

constexpr char own_cost[] = ",3";  // behind the code of a line: what it costs is said there, and no goods tell
// Goods whose item is gone have cost what they did: filed again, their line would else cost nothing, and the stock's
// account hold what nobody has.
void keep_cost_of_deleted(MMD* invoice, u16 items, u16 codes, u16 costs);
void forget_cost_of_deleted(u16 codes);  // a copy sells none of them

struct SoldLine {
    i64 amount, own_cost;  // what it costs where no goods leave
    GL income, cost, stock;
};
// Income, and what left the stock at its cost.
void post_sold(JournalMap& map, MMD* invoice, std::span<const SoldLine> lines, const std::vector<Goods>& moved,
               const GL& centres);

// Line by line. The parts of a kit on the lines below it leave, not the kit; what is put by stays on its shelf.
std::vector<Goods> goods_sold(MMD* invoice);
std::vector<Goods> goods_put_by(MMD* layaway);  // as they will leave
// For whom a machine waits on another invoice than this one, in words; empty: for nobody.
std::string put_by_for(u16 dbcur, DMA serial, DMA invoice = 0);
bool is_put_by(u16 dbcur, DMA item);  // on any layaway

// What a payment by card writes among the lines. It is no part of what was sold.
constexpr char card_not_paid[] = "!!! INVOICE NOT PAID !!!", card_voided[] = "Void $",
               card_authorized[] = "Pre-authorize $";
constexpr const char* card_words[] = {"Paid $",        "Refund $",   card_voided, "Adjust $", "Received Cash Back $",
                                      card_authorized, card_not_paid};

// What there is too little of for the lines, beside what the document has taken before: others may have sold it since
// it was typed.
struct Missing {
    DMA address;
    std::string number;
    bool is_item, is_serial;      // neither: a lot or a place
    bool is_there_twice = false;  // a machine that comes back has done so before
};
std::vector<Missing> missing_goods(const std::vector<Goods>& before, const std::vector<Goods>& now, bool counts_items);
std::string shortage_of(const Missing& one);  // in words
// What came in by a document may have been sold since, and would leave a second time when that ends. False: he keeps it.
bool user_goes_without(const std::vector<Goods>& came);
// Gift certificates that are worth less with the goods of now than with those before: others may have spent them since.
bool user_spends_again(const std::vector<Goods>& before, const std::vector<Goods>& now);
bool stops_at_none();  // the firm sells nothing that is not there

bool keeps_rest(u16 dbcur, DMA order);  // what didn't go is still to come on it; a quote is done with
// Put by, or still to come; orders speak for theirs themselves. By item, 4 decimals.
std::map<DMA, i64> spoken_for(MMD* invoice);
// False: an item could not be written, and the user knows why.
bool speak_for(const std::map<DMA, i64>& before, const std::map<DMA, i64>& now);

// A machine comes back to the lot and the place that it was sold from, unless the clerk names others behind the item.
void comes_back_as_sold(u16 item, u16 line, MMD* invoice, u16 sold);

}  // namespace trade
#pragma GCC visibility pop
