// Orders and contracts on which receipts, invoices and other orders draw. It works on the record in memory and asks
// nobody: refuses() runs it on a copy and asks what it wants to know, write_own() on the order itself.
#pragma once
#include <span>
#include "../../document/kept.h"
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

using document::Touched;

enum class Draws : u8 { receipt, invoice, order };
struct SeedDraw {
    Seed seed;
    i64 quantity;
    Measure measure;
    std::string words, ship_date;
    u16 line = 0;  // number of the order's line, when one is preferred
    bool operator==(const SeedDraw&) const;
};
struct DrawResult {
    std::string asks, tells;  // the first question without an answer: species, or closed; what went beyond
    bool closed = false, changed = false;
    bool stays_closed = false;  // to growers, though something is open
};
// The order keeps how much a document has of each line. That goes back first, and its lines as they are now take the place:
// none gives all of it back. answers: "Y" or "N" to each question, in their order; each line of another variety is asked
// about. may_close: false where the document that draws never closes an order.
DrawResult draw(MMD* order, Draws by, std::span<const SeedDraw> lines, const std::string& answers,
                bool may_close = true, DMA document = 0);
bool found_nothing(MMD* order, DMA document);  // of what it brought
// On which line one that draws would begin; 0: on none, or only if the clerk agrees.
u16 line_drawn_on(MMD* order, Draws by, const SeedDraw& line);
// The question that is asked once for all orders of an invoice: who draws on several answers it for the others.
inline constexpr char reopens_orders[] =
    "Closed purchase order(s) on this invoice contain unreceived lines. Re-open order(s)";

// In which a line counts what is ordered, open and drawn: unit and package, and live seed where it was priced by that for
// any lot, or for one that nobody had tested. So it stays when a lot comes, or is named or tested later; what was ordered
// of a tested lot is filed in bulk.
Measure order_measure(MMD* order, u16 line);
// What one costs, counted so, of seed that comes for a line which says that cost. Live seed is paid as such, also where
// another lot comes than the one that was ordered.
UnitPrice cost_agreed(MMD* order, u16 line, UnitPrice cost, const Seed& seed, const Measure& in);
void draw_as_typed(SeedDraw& line);  // live seed that is filed in bulk: ten bags of it were rounded there

// Documents remember lines of an order by these numbers. They stay when a part that was received, or ordered, becomes a
// line of its own.
u16 number_of(MMD* order, u16 line);
u16 line_numbered(MMD* order, u16 number);  // 0: there is none

u16 lines_on(MMD* order);  // how many lines it has
bool is_line_open(MMD* order, u16 line);
bool has_open_lines(MMD* order);  // other than words and charges beside its seed
enum class Lines : u8 { all, open };
// Those for its lot; where there is none, those for any lot, else for others of its variety. Without a lot: for all of them.
// Of these, the ones under its own name, and in its own bags if they are given, where the same seed stands there twice.
std::vector<u16> lines_for(u16 dbcur, MMD* order, const Seed& seed, Lines which = Lines::all,
                           const Measure& counted_in = {});
u16 whole_of(MMD* order, u16 part);  // the line from which one was parted for its lot, which says field and acres

// The lot goes to another variety. Where it only came on a line for any lot, what was ordered stays what it was; but growers
// are paid for what they have grown.
void move_lot(MMD* order, DMA lot, DMA variety);

void touch_draw(Touched& t, u16 dbcur, DMA order);                       // and what lists it
void touch_varieties(Touched& t, u16 dbcur, MMD* record, u16 relation);  // null: of a prompt
// In the varieties of its open lines, and in no other. before: the order as its lines were, when it is filed again.
bool list_expected(u16 dbcur, MMD* order, MMD* before = nullptr);
bool unlist_expected(u16 dbcur, MMD* order);  // it ends
// What came on a grower's contract may have given its lots to lines that had none, or taken them back.
bool list_lots(u16 dbcur, MMD* order, const std::set<DMA>& lots);

// The clerk may open, close and move lines on a screen that has not all of their columns: the others stay with their
// lines. on_file: which one each of them was there; 0 = none. is_typed answers for a field, or for a relation.
void follow_lines(MMD* before, MMD* order, const std::vector<u16>& on_file,
                  const std::function<bool(int number, bool is_link)>& is_typed);
// An order that is corrected to what has come has as much less beyond it. What documents drew counts in its line's unit.
struct DrawnFields {
    u16 variety, lot;
    int ordered, open, beyond, drawn;
    Measure (*measure)(MMD* order, u16 line);
};
void follow_drawn(MMD* before, MMD* order, const std::vector<u16>& on_file, const DrawnFields& at);

}  // namespace seed
#pragma GCC visibility pop
