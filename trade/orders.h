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

// The code of a line says whether it is a kit or a part of one; 0: neither.
inline uchar code_in(const uchar* line) { return is_blank(line) ? uchar(0) : line[0]; }

// Items, serial numbers, lots and places list the open orders that name them: relations of the order, and theirs.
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

// A standing order has a cycle code: each delivery brings the same goods, and none is taken from the order.
bool is_standing(MMD* order, const OpenOrder& kind);
i64 cycle_days(const std::string& cycle);  // between two deliveries; 0: the code is no number
void begin_delivery(MMD* order);           // the boxes of a customer's order are packed anew
// A code that is no number brings the order up only when it is asked for.
void tell_of_cycle(Kept& order, const OrderKind& kind);

// When another quantity is ordered on a line of the screen, as many more or fewer are open. An open quantity that was
// corrected before stays.
struct OrderedColumns {
    u16 ordered, open, item;
};
void follow_ordered(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line);
void follow_ordered(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line,
                    i64 before);  // for the parts of a kit, on which nobody has typed
// No more can be open than is ordered. Refused: the quantity that was open stands there again.
bool refuses_open(Kept& order, const OrderedColumns& columns, u16 line);
// On an invoice or a bill the quantity that goes, or has come, is the one that was ordered, until somebody types another.
// That one stays when the ordered quantity is typed anew.
bool moved_as_said(u16 moved, u16 line);
void move_all_ordered(u16 ordered, u16 moved, u16 line);
// Another item was typed on a line: all of it is open. After a slip, when it is the item on file again, as much as before
// has come. kit: the line of its kit, for a part.
void open_anew(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line, u16 kit = 0);

// A line on file that had only words names an item now: it is still the same line.
bool is_named_later(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line);

// An order may be for so many invoices. Its copy is for as many as the order was in the beginning.
void count_anew(const Kept& order, const OrderKind& kind, u16 left);

// Which line on file stands on this line of the screen, and has the same goods still: what these relations keep on file
// stands in the column, and in those behind it. 0 = none.
u16 filed_line(MMD* filed, std::initializer_list<u16> relations, u16 column, u16 line);

// An order that is filed again keeps what has come of each line, wherever that stands now. It is closed once nothing is
// open, and open again when more is ordered.
class DrawnState
{
public:
    void keep(MMD* order, const OrderKind& kind, u16 items);  // before; the column of the screen
    void put(MMD* order, const OrderKind& kind) const;        // afterwards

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
// Goods that were typed before their order was named go to the account and the job that the order says. Empty: they stay
// where they are, because somebody has typed that, or because the order names another item of their category.
GL charged_elsewhere(MMD* order, const OrderKind& kind, u16 from, u16 items, u16 accounts, u16 line);
// The order doesn't name the item, but has a line in words at its price.
bool stands_for_words(MMD* order, const OrderKind& kind, DMA item, UnitPrice price);
bool is_to_come(MMD* order, const OrderKind& kind, u16 line);  // standing orders bring the same each time
// The line of the order that a line of the invoice on the screen bills, at the price that was agreed there. 0: none.
u16 line_ordered(MMD* order, const OrderKind& kind, u16 items, u16 prices, const std::function<Quantity(u16)>& counted,
                 u16 line);
// What a gift certificate has paid on the order's invoices, but for one of them. certificate 0: any.
i64 paid_on_order(u16 dbcur, MMD* order, DMA certificate, DMA but_for);
// Shows the item of an order's line with its serial number, lot and place on a prompt. Empty: the line names none.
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

// Two clerks who take over the same order would deliver or receive it twice. still_to_come is a number that changes with
// what is open and at which prices: when it has changed since the order was taken over, the second clerk is asked before
// he files (true: he thinks better of it), or refused once nobody can be asked any more.
u64 still_to_come(MMD* order, const OpenOrder& kind);
bool refuses_order_drawn_on(u16 dbcur, DMA order, const OpenOrder& kind, u64& taken_over);
bool refuses_overtaken_order(u16 dbcur, DMA order, const OpenOrder& kind, u64 taken_over);
// A void invoice comes back whose goods are no longer open on its order: another invoice may have them, and both would be
// owed. True: it stays void. items: the relation that names them on the order.
bool refuses_to_draw_twice(u16 dbcur, DMA order, const OpenOrder& kind, u16 items, const std::set<DMA>& invoiced);
std::set<DMA> items_moved(std::span<const Goods> lines);
// The order on a prompt of an invoice is another party's, and wasn't there when the invoice was filed. relation: keeps the
// order on the invoice.
bool is_anothers_order(const Kept& invoice, u16 prompt, u16 relation, const OpenOrder& kind);
// A new invoice has goods that aren't on the order which it bills, and another order of the same party still has them open:
// they would be invoiced a second time with that one. Answers what is told behind the invoice's number; empty: nothing.
// item, words and stack are columns of the screen.
std::string told_of_order_beside(const Kept& invoice, const OrderKind& kind, DMA billed, u16 item, u16 words, u16 lines,
                                 u16 stack = 1);
// An invoice draws on one order: goods of another one would never be taken from it.
bool user_takes_other_lines(ctext number, const std::string& document = "order");
constexpr char freight_words[] = "Shipping";  // of a bill, as a line of its memo
// An order or invoice that is named on the screen brings its lines, unless some are there. Those of the one named before
// make room when the clerk agrees; lines that he has typed himself stay.
struct LinesThere {
    u16 count, item, words, code;  // code: of parts, which go with their kit; 1 = there are no kits
    std::function<void(u16 line)> drop;
};
bool brings_lines(MMD* named, ctext number, DMA& lines_of, const LinesThere& there,
                  const std::string& document = "order");
// The order that was typed isn't taken: the one before stands there again.
void keep_order(PWS* pws, u16 prompt, DMA before);

// ---- Drawing on it

void touch_order(Touched& t, u16 dbcur, DMA order, const OrderKind& kind);  // and the items that list it
// Takes all lines of an invoice from its order. A standing order loses nothing by it.
enum class Drawn {
    refused,  // the user knows why, and nothing may be filed
    partly,   // more is to come
    wholly
};
Drawn take_from_order(u16 dbcur, DMA order, const InvoicedLines& invoiced, u16 day,
                      const OrderKind& kind = purchase_orders,
                      bool draws_again = false);  // the invoice is filed again: that is no further delivery
// Gives back what the invoice took of each line. draws_again: it is filed again at once, and an order that was closed by
// hand stays closed.
bool give_back_to_order(u16 dbcur, DMA order, DMA invoice, const OrderKind& kind = purchase_orders,
                        bool draws_again = false);

// The order as it would be without an invoice on file.
Record order_without(u16 dbcur, DMA order, DMA invoice, const OrderKind& kind);
// The order as it would be with nothing but these lines.
Record order_with_only(u16 dbcur, Record order, const InvoicedLines& invoiced, const OrderKind& kind);

// A quote is closed once something was made from it, and open again when nothing of that stands any more. False: another
// user has it, and was named.
bool reopen_quote(u16 dbcur, DMA quote, DMA gone);
// The last document that was made from the quote and stands, as "Order 4101"; empty: none.
std::string made_from(u16 dbcur, MMD* quote, bool only_open_orders);

}  // namespace trade
#pragma GCC visibility pop
