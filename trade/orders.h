// Purchase and sales orders, on which the invoices for what was ordered draw. An order is closed once nothing is left
// to come, and open again when goods are given back to it.
#pragma once
#include <array>
#include <functional>
#include <optional>
#include <set>
#include <span>
#include "goods.h"
#include "../document/kept.h"
#include "rec/aux.h"
#include "rec/inv.h"
#include "rec/item_po.h"
#include "rec/item_so.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// What a line is says a column that ends with the last kit: lines above that have no code show where the next begins.
inline uchar code_in(const uchar* line) { return is_blank(line) ? uchar(0) : line[0]; }

// Lists of the orders that name an item, a serial number, a lot or a place, which these keep.
struct OrderLists {
    u16 item, of_item;
    u16 parts[3], of_part;
};
constexpr OrderLists purchase_lists = {rec::item_po::item,
                                       rec::inv::orders_in,
                                       {rec::item_po::serial, rec::item_po::lot, rec::item_po::location},
                                       rec::aux::orders_in};
constexpr OrderLists sales_lists = {rec::item_so::item,
                                    rec::inv::orders_out,
                                    {rec::item_so::serial, rec::item_so::lot, rec::item_so::location},
                                    rec::aux::orders_out};

// Keeps the order in these lists, or takes it out. False: one of them could not be written, and the user knows why.
bool list_in_goods(u16 dbcur, MMD* order, const OrderLists& lists, bool listed);

struct OpenOrder {  // where orders of any edition keep what is still to come; 0 = they have no such thing
    u16 file;
    int open, price, ordered, cycle;
    u16 party;
};
struct OrderKind : OpenOrder {  // where both kinds of orders keep what invoices change
    int beyond, drawn, description, invoices_left;
    int expected;        // how many of an item are ordered, in its record
    u16 is_backordered;  // bit of the status; 0 = none
    const OrderLists& lists;
    u16 accounts, centres[3], jobs;  // of the lines
};
constexpr OrderKind purchase_orders = {{rec::item_po::file, rec::item_po::open, rec::item_po::unit_cost,
                                        rec::item_po::ordered, rec::item_po::cycle, rec::item_po::vendor},
                                       rec::item_po::beyond,
                                       rec::item_po::drawn,
                                       rec::item_po::description,
                                       rec::item_po::invoices_left,
                                       rec::inv::on_order,
                                       0,
                                       purchase_lists,
                                       rec::item_po::line_account,
                                       {rec::item_po::line_pc2, rec::item_po::line_pc3, rec::item_po::line_pc4},
                                       rec::item_po::line_job};
constexpr OrderKind sales_orders = {{rec::item_so::file, rec::item_so::open, rec::item_so::unit_price,
                                     rec::item_so::ordered, rec::item_so::cycle, rec::item_so::customer},
                                    rec::item_so::beyond,
                                    rec::item_so::drawn,
                                    rec::item_so::description,
                                    rec::item_so::invoices_left,
                                    rec::inv::on_sales_order,
                                    rec::item_so::f_backordered,
                                    sales_lists,
                                    rec::item_so::line_account,
                                    {rec::item_so::line_pc2, rec::item_so::line_pc3, rec::item_so::line_pc4},
                                    rec::item_so::line_job};

// How many of a line have come, or gone, with those beyond what was ordered; 4 decimals. A standing order doesn't know.
// Below nothing: some came back, and the document that had brought them is void.
i64 came_of(MMD* order, const OrderKind& kind, u16 line);
u16 kit_of(MMD* order, const OrderKind& kind, u16 line);             // of which it is a part; 0 = none
u16 lines_on(MMD* order, const OrderKind& kind);                     // how many lines it has
bool orders_something(MMD* order, const OrderKind& kind, u16 line);  // a price will do, without item or words
bool is_complete(MMD* order, const OrderKind& kind);                 // nothing is to come

// It has a cycle code: each delivery brings the same goods, and none is taken from the order.
bool is_standing(MMD* order, const OpenOrder& kind);
void tell_of_cycle(Kept& order, const OrderKind& kind);  // was typed as a word: it comes up for that alone
i64 cycle_days(const std::string& cycle);                // between its invoices; 0: its cycle code is no number
void begin_delivery(MMD* order);                         // boxes of goods that are sold are packed anew

// Another quantity is ordered on a line of the screen: as many more or fewer are still to come, or to go. Whoever has
// corrected that first finds it as he said.
struct OrderedColumns {
    u16 ordered, open, item;
};
void follow_ordered(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line);
void follow_ordered(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line,
                    i64 before);  // for the parts of a kit, on which nobody has typed
// More is open than was ordered, and would be billed: refused, and what was open stands there again.
bool refuses_open(Kept& order, const OrderedColumns& columns, u16 line);
// Of what an invoice or a bill says to be ordered all goes, or has come, unless somebody says otherwise, before or after.
// Then that stays when another quantity is ordered.
bool moved_as_said(u16 moved, u16 line);  // while that quantity is typed
void move_all_ordered(u16 ordered, u16 moved, u16 line);
// Another item was typed on a line: nothing of it has moved. When it is the one on file again, after a slip, as much has
// moved as before. kit: the line of that, for its parts.
void open_anew(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line, u16 kit = 0);

// Goods are named on a line on file that had only words: as much of them has moved.
bool is_named_later(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line);

// A copy is for as many invoices as the order was when nothing had been billed, not for those that are left of them.
void count_anew(const Kept& order, const OrderKind& kind, u16 left);

// The line on file that one on the screen is, while it has the same goods: its column and the ones behind that say what
// these relations keep. 0 = none.
u16 filed_line(MMD* filed, std::initializer_list<u16> relations, u16 column, u16 line);

// What invoices have made of an order outlives its next filing, wherever its lines were moved. Once nothing is to come it
// is closed, and open again when more is ordered.
class DrawnState
{
public:
    // As it was; the columns of the screen that say what its lines are.
    void keep(MMD* order, const OrderKind& kind, u16 items, u16 words);
    void put(MMD* order, const OrderKind& kind) const;  // as it is now

private:
    struct Line {
        i64 came;
        std::string drawn;
    };
    std::vector<Line> lines_;
    bool was_complete_ = false;
};

// ---- An order's lines on an invoice

GL ordered_account(MMD* order, const OrderKind& kind, u16 line);
// Goods that were typed before their order was named are for its job, too, and not for stock where it says so. Empty: they
// stay where they are, as does what somebody has typed, or what is only of the category that was ordered.
GL charged_elsewhere(MMD* order, const OrderKind& kind, u16 from, u16 items, u16 accounts, u16 line);
// The order doesn't name that item, but has words at this price.
bool stands_for_words(MMD* order, const OrderKind& kind, DMA item, UnitPrice price);
Goods ordered_goods(MMD* order, const OrderKind& kind, u16 line);  // as many as are still to come
bool is_to_come(MMD* order, const OrderKind& kind, u16 line);      // standing orders bring the same each time
// Which of those a line of an invoice stands for, at the price agreed there, whenever its item was typed. 0: it is taken
// along beside what was ordered.
u16 line_ordered(MMD* order, const OrderKind& kind, u16 items, u16 prices, const std::function<Quantity(u16)>& counted,
                 u16 line);
// What a gift certificate has paid on invoices for it that stand, but for one of them. 0: any certificate.
i64 paid_on_order(u16 dbcur, MMD* order, DMA certificate, DMA but_for);
// The item that a line of the order names, on a prompt and those of its parts behind it. Empty: none.
Record show_ordered_item(u16 dbcur, MMD* order, const OrderKind& kind, u16 from, u16 prompt, u16 line);

struct InvoicedLines {  // of a filed invoice, as its order knows them
    MMD* record = nullptr;
    std::vector<Goods> goods;
    std::vector<std::string> words;
    using JobOf = std::function<DMA(u16 line)>;
    InvoicedLines(MMD* invoice, const GoodsSlots& slots, int description, int price, const JobOf& job_of);
    explicit InvoicedLines(std::vector<Goods> alone) : goods(std::move(alone)), words(goods.size()) {}
};
InvoicedLines::JobOf jobs_posted(MMD* invoice, MMD* entry, int posted_as);  // the field that numbers the entry's lines

// Two clerks who take over the same order would deliver or receive it twice. What is still to come, and at which
// prices, as a number that changes with them; the second one is asked. True: he thinks better of it.
u64 still_to_come(MMD* order, const OpenOrder& kind);
bool refuses_order_drawn_on(u16 dbcur, DMA order, const OpenOrder& kind, u64& taken_over);
bool refuses_overtaken_order(u16 dbcur, DMA order, const OpenOrder& kind, u64 taken_over);  // since he was asked; told
// An invoice comes back, and of something on it the order has none open any more: another one has most likely taken that
// meanwhile, and both would be owed. Asked about; true: it stays void. items: the relation that names them on the order.
bool refuses_to_draw_twice(u16 dbcur, DMA order, const OpenOrder& kind, u16 items, const std::set<DMA>& invoiced);
std::set<DMA> items_moved(std::span<const Goods> lines);
// The order on a prompt of an invoice is not his whom that is about. Once it was filed so, another one may deliver, or
// get, the rest. The relation keeps the order on the invoice.
bool is_anothers_order(const Kept& invoice, u16 prompt, u16 relation, const OpenOrder& kind);
// The invoice on the screen has goods that are not of the order that it bills, if any, and another one of the same party
// still has some of them open: they would be invoiced once more with that. Told behind its number, or empty. The columns
// of what its lines are; orders have hay, which names its stack, in words alone.
std::string told_of_order_beside(const Kept& invoice, const OrderKind& kind, DMA billed, u16 item, u16 words, u16 lines,
                                 u16 stack = 1);
// An invoice draws on one order: goods of another one would never be taken from it.
bool user_takes_other_lines(ctext number, const std::string& document = "order");
constexpr char freight_words[] = "Shipping";  // of a bill, as a line of its memo
// What was named on the screen brings its lines where there are none, or where those of another one make room for them, on
// a filed document as on a new one. Whatever the clerk has added himself stays, and all of them where it has none to bring.
struct LinesThere {
    u16 count, item, words, code;  // code: of parts, which go with their kit; 1 = there are no kits
    std::function<void(u16 line)> drop;
};
bool brings_lines(MMD* named, ctext number, DMA& lines_of, const LinesThere& there,
                  const std::string& document = "order");
// No order was found, or another's: the lines are still those of the one before.
void keep_order(PWS* pws, u16 prompt, DMA before);

// ---- Drawing on it

void touch_order(Touched& t, u16 dbcur, DMA order, const OrderKind& kind);  // and what lists it
// All that one invoice has, line by line as it stands there. What a standing order says of this delivery stays on it.
enum class Drawn {
    refused,  // the user knows why, and nothing may be filed
    partly,   // more is to come
    wholly    // or all that a standing order brings each time
};
Drawn take_from_order(u16 dbcur, DMA order, const InvoicedLines& invoiced, u16 day,
                      const OrderKind& kind = purchase_orders,
                      bool draws_again = false);  // the invoice is filed again: that is no further delivery
// As much as it took of each line. draws_again: it is filed again; who gave up the rest of the order still does.
bool give_back_to_order(u16 dbcur, DMA order, DMA invoice, const OrderKind& kind = purchase_orders,
                        bool draws_again = false);

// The order as it would be without an invoice on file, whose lines are taken from it anew.
Record order_without(u16 dbcur, DMA order, DMA invoice, const OrderKind& kind);
// And as it would be with nothing but that: what has come of it is what the invoice holds.
Record order_with_only(u16 dbcur, Record order, const InvoicedLines& invoiced, const OrderKind& kind);

// A quote is done once something was made from it, and open again when nothing of that stands any more. False: another
// user has it, and was named.
bool reopen_quote(u16 dbcur, DMA quote, DMA gone);
// "Order 4101", the last one that was made from it and stands; empty: none, or the quote is done only by hand.
std::string made_from(u16 dbcur, MMD* quote, bool only_open_orders);

}  // namespace trade
#pragma GCC visibility pop
