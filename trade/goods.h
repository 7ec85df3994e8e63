// Goods on the lines of documents: entered, and their accounts (goods.cpp); moved when the document is filed, taken back when
// it ends (moved_goods.cpp).
#pragma once
#include <optional>
#include "../document/posted.h"
#include "moves.h"
#include "rec/company.h"
#include "rec/gj.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct Goods {
    // What the line says.
    DMA item = 0, serial = 0, lot = 0, place = 0;
    Quantity quantity = 0;      // negative when they leave
    UnitPrice cost = 0;         // of one that comes in, as the line says; nothing: as its item says
    UnitPrice price = 0;        // where the stock follows it: gift certificates are kept as money
    std::optional<i64> posted;  // cents that the document's line posts for them; none: what they cost
    DMA job = 0;                // whose they are, where an order is drawn on
    u8 line_code = 0;           // where kits are sold: whether it is one, or a part

    // How its document moves them.
    DMA come_on = 0;               // the document, as which the stock remembers them
    bool has_place = true;         // false: the document keeps none
    bool as_bought = false;        // counted and priced as vendors do: a keg is so many pounds in stock
    bool is_used = false;          // they are posted elsewhere than where the stock stands, and never come into it
    DMA corrects = 0;              // the document whose goods these are: a sale's are back, or a vendor's go back
    Moves moved_before = {};       // there, or by the same line until now
    Quantity quantity_before = 0;  // for as many of them

    // What has moved. It is kept with the line, and given back when that ends.
    Moves moved = {};                   // where nothing did, one without a quantity
    std::optional<UnitPrice> moved_at;  // what one cost in stock
    Quantity pieces = 0;                // in stock, of one on the line; 0: as many as the item says today
    i64 cost_before = 0;                // of work, until this bill told another
    bool is_back = false;               // its document is void

    bool moves() const { return item && quantity; }
    bool moves_like(const Goods& other) const;
};

bool may_run_out(MMD* item);     // somebody counts it, and wants to be told; of a kit its parts are on the shelf
bool is_certificate(MMD* item);  // kept as money, with which others are paid
Quantity pieces_in_stock(MMD* item);
void add_moved_along(u16 dbcur, std::set<DMA>& links);  // with the items among them: parts of kits, and their places
// And is counted, or its parts are. A coupon or a discount among the items never was.
bool was_bought(u16 dbcur, DMA item);
// A minus before the price moves as many as any other line does, for less than nothing. True: that is meant.
bool agrees_to_move(i64 quantity, const std::string& moves, const char* returns);
// Where an item, and the company for those that say nothing, keep an account and the profit centre behind it.
struct ItemAccount {
    u16 of_item;
    int of_company;
};
constexpr ItemAccount stock_account = {1, rec::company::l_inventory}, cost_account = {3, rec::company::l_cost_of_goods};
DMA centre_of_parts(const Goods& goods);  // to which their serial number, lot or place belongs; 0: none
// Account and centre, each for itself: the item's own, else the company's. Before that a centre follows from the sale.
// Stock stands where its serial number, lot or place does. Whatever goods come in or leave on asks here: they would else
// come back to another account than they left.
GL account_of_item(MMD* item, const ItemAccount& which, MMD* company, const Goods& goods, const GL& sale = {});
GL account_of_goods(u16 dbcur, MMD* item, const Goods& goods);  // on which they are bought; work has none but its own
// What is bought on an account of costs is used at once, and never comes into stock: it would cost again when it is sold.
bool is_bought_for_use(u16 dbcur, const Goods& goods, DMA account);
bool was_bought_for_use(u16 dbcur, const Goods& goods, DMA account);  // the same of what is on file
// What is in stock changes its account: its worth was posted to the one on file, and what is sold from now on leaves the
// other. Asked about; true when that is not wanted.
bool leaves_stock_behind(u16 dbcur, DMA before, DMA now);
// They stand on a shelf, whose account would no longer say what is there.
bool misses_stock_account(u16 dbcur, const Goods& goods, DMA account);
// Bought on that account. The next line, which may name no goods, isn't bought there.
bool comes_into_stock(u16 dbcur, const Goods& goods, DMA account);
// Who buys for a job on the account of the stock has the goods on the shelf, and the job pays for them all the same.
void warn_of_stock_for_job(u16 dbcur, const Goods& goods, const GL& account);
bool follows_price(MMD* item);  // what is in stock, or what it costs, is a part of what it is sold for
bool lacks_part(const Goods&);  // some goods can't come or go without saying which: a serial number, lot or location
std::string part_is_required(const Goods&, const char* refusal = "Auxiliary record required");
bool lacks_certificate(const Goods&);  // which gift certificate is sold, or pays

Quantity quantity_in(const uchar* text);                    // as typed, with its point; an empty one is one piece
Quantity paid_for(Quantity counted, const uchar* ordered);  // by an amount: all, while none have come or gone
i64 decimals_in(const uchar* text);                         // 4 of them, of whatever it says; an empty one says 0
std::string quantity_text(i64 quantity);

// Where a document keeps them, line by line. 0 = it doesn't.
struct GoodsSlots {
    int quantity, moved_at;
    u16 moved;  // links of what moved
    u16 item, serial, lot = 0, place = 0;
    // Invoices and memos keep their quantities as typed, with their point: 1 where goods that come in count as
    // positive, -1 where those that leave do. 0: numbers, stored with the goods.
    int typed = 0;
    int line = 0;  // of the entry, which says on which account they stand
};
constexpr GoodsSlots entered_slots = {rec::gj::quantity, rec::gj::moved_at, rec::gj::moved,    rec::gj::item,
                                      rec::gj::serial,   rec::gj::lot,      rec::gj::location, 0,
                                      rec::gj::line};

// The item typed under the cursor, and its links: its own and those of the parts that have a prompt behind it. Who only
// looked at the list finds everything as it was. A "*" alone lists the items that "listed" finds, else all.
Entry enter_item(PWS* pws, u32 flags, u16 prompts_behind, Goods& goods, Record& item, ctext listed = nullptr);
// The same for programs that go on only with another item. Empty: none.
Record enter_goods(PWS* pws, u32 flags, u16 prompts_behind, Goods& goods);
Goods linked_goods(u16 prompt, u16 line, u16 prompts_behind = 3);  // as they were entered there
// A line that was doubled is about another machine: which one must still be said. False: it names none.
bool drop_machine(const Kept& m, u16 prompt, u16 line);
UnitPrice cost_of(const Goods& goods);                // of one, were they moved now
i64 cost_of_taken(const Goods& goods, i64 quantity);  // cents that so many of those that left cost by now
i64 cents_posted(const Goods& goods);  // that the account of the stock has gained for them, and lost where they left

std::vector<Goods> goods_on(MMD* document, const GoodsSlots& slots);
// As many pieces and the same parts move as for the others, whatever the item says by now.
void move_as(Goods& goods, const Goods& others);
// A document that the system files when goods are back and cost something else by now.
bool says_later_cost(MMD* journal);
void store_goods(MMD* document, const GoodsSlots& slots, const std::vector<Goods>& lines);
// What no goods bear of what their lines post. "where" tells the profit centre of a line.
void post_cost_of_sales(JournalMap& map, u16 dbcur, const std::vector<Goods>& lines,
                        const std::function<GL(u16 line)>& where);
void post_cost_of_sales(JournalMap& map, MMD* document, const GoodsSlots& slots, const GL& centres);
// False, here and below: somebody else holds what must change. The clerk was told, and nothing may be filed.
bool take_back_all(const std::vector<Goods>& lines);
// The new lines of a document take the place of the old ones. Those that are the same move nothing.
bool exchange_goods(const std::vector<Goods>& before, std::vector<Goods>& now);

class MovingDocument : public Posted  // its lines move goods
{
public:
    using Posted::Posted;

    std::vector<Goods> goods;  // moved by the lines on file, until the new lines are known

    virtual const GoodsSlots* goods_slots() const { return nullptr; }  // none: it moves none after all
    void comes_back() override;
    void post_further(JournalMap& map) const override;
    const Ending* choose_ending() override;
    void touches_along(std::set<DMA>& links) const override { add_moved_along(dbcur, links); }
};

}  // namespace trade
#pragma GCC visibility pop
