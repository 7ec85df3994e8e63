// Varieties and lots on the lines of documents: how they are entered and called, and on which account they stand.
#pragma once
#include <set>
#include <span>
#include "../../document/kept.h"
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

constexpr char check_mark[] = "{{b=checkmark,w.16,d.08}}";  // in lists
inline bool counts_seeds(uchar unit) { return std::string_view("MXCZS").find(char(unit)) != std::string_view::npos; }
constexpr char live_mark[] = ".";  // on file, where a line that is priced by live seed counts that, not bulk

// The seed typed under the cursor: the variety is linked there, its lot on the prompt behind. package: in which the
// lot was chosen, with its place.
document::Entry enter_seed(PWS* pws, u32 flags, ctext unit, Seed& seed, std::string& package);
// One Enter too many, and the lot stands among the words of its line: that sells, or orders, a text.
void tell_seed_in_words(u16 seed_column, u16 words, u16 line);
// A variety without a lot, as contracts and crops have one: its number, and behind it what it is. Empty: none.
Record enter_variety(PWS* pws, u16 prompt);
void show_variety(u16 prompt, MMD* variety);   // null: none
bool is_shared(int field);                     // which a sub-lot leaves to its master, where it says nothing else
bool is_left_out(ctext column);                // blanks of a sub-lot keep its master's out
std::string price_unit_of(const Measure& in);  // as a price names it: bags by their size
Measure priced_in(const Measure& own, const std::string& unit);  // what it names; own: how the seed is kept
// What begins with so many pieces, counted otherwise; with one at least.
i64 begins_in(u16 dbcur, MMD* record, i64 pieces, const Measure& from, const Measure& to);
// A price of a bag is none of a pound, nor of another bag: where a lot counts or is packed otherwise than its prices.
void say_price_units(u16 dbcur, MMD* lot, const Measure& in);
struct PriceColumns {
    MMD* record;  // null: on the screen
    u16 price, unit;
};
// The same for prices that stand there. False: it counts and is packed alike.
bool say_price_units(u16 dbcur, MMD* lot, const Measure& in, const PriceColumns& at);
// On the screen a further price may be the first one less so many hundredths of a percent, in whatever unit it is.
void take_off_first(u16 dbcur, MMD* record, const PriceColumns& at, u16 line, i64 percent);
std::string package_of(u16 dbcur, MMD* lot);               // its own, else its master's; null: none
std::string usual_package(u16 dbcur, const Seed& seed);    // ten bags come in those of the lot, else of the variety
std::string other_bags_left(u16 dbcur, const Seed& seed);  // with their place, where none of the usual ones are there
std::string usual_place(u16 dbcur, DMA lot);               // where the seed of a lot lies; null: nowhere
Record whole_lot(u16 dbcur, DMA lot);                      // as its screen shows it, with what its master says for it
bool is_consigned(u16 dbcur, DMA lot);                     // a customer's, whom nobody pays for what he brings
i64 pure_live_of(DMA lot);               // 10,000 = all of it is pure and germinates; 0: nobody has tested it
Seed linked_seed(u16 prompt, u16 line);  // as it was entered there

// "3" stands for a unit of the company's own: each in a package of its setting. Empty: it has none of that name.
std::string package_of_own_unit(MMD* company, std::string_view typed);

// To whom types one that nobody can measure.
constexpr char no_measure[] = "Nobody can say how much that is. Type 100L for a hundred pounds.",
               no_package[] = "Nobody can say how much is in that. Type 50LB for a bag of fifty pounds.",
               no_unit[] = "Nobody can say how much that is. Type U for bags, L for pounds: F1 tells the others.",
               costs_nothing[] = "One of those would cost less than 0.0001. Count them in a larger unit.";

// Null: it says how much is in a bag of seed that is counted in this unit.
const char* why_no_package(const std::string& typed, uchar unit);

struct Packed {
    std::string package, place;
};
// The one that was typed under the cursor. False: nobody can say how much is in it, and the one before stands there again.
bool takes_package(PWS* pws, const Seed& seed);
// The same; "LB" becomes L. Words without seed may have any. Seed with a price has none in which one costs nothing.
bool takes_unit(PWS* pws, const Seed& seed, u16 price, const std::string& package);
// A pound for the price of a bag, or a bag for that of a pound: what is typed in "column" is far from what is usual.
bool refuses_price(document::Kept& m, u16 column, u16 line, UnitPrice usual, uchar unit);
// A hundred bags leave a lot that has fewer, and a hundred pounds: these were meant. filed: what the document had moved.
bool refuses_pounds(document::Kept& m, u16 unit_column, u16 line, const Seed& seed, i64 quantity, const Measure& in,
                    std::span<const SeedMove> filed);
// Who has opened a lot by hand may have typed there what comes into it only now. True: it isn't filed, and he was told.
bool repeats_stock(document::Kept& m, u16 column, u16 line, const Seed& seed, i64 comes);
uchar unit_typed(std::string_view text);                           // 0: none, or none that anybody can measure
Packed parted(const std::string& packed);                          // "50LB:BARN 2" is a package, and where it stands
Measure measure_in(MMD* record, int unit, int package, u16 line);  // pounds where it says none; null: on the screen
void put_counted(u16 column, u16 line, i64 quantity);              // otherwise than before; what was proposed still is
// In another unit, or other bags, what an order says is as much seed. Who has typed how many there are, in the first of the
// columns, means those that stand there in the end. Of filed bags nobody knows who had said it: they stay as many.
void follow_measure(const document::Kept& m, const Seed& seed, std::span<const u16> quantities, u16 line,
                    bool is_ordered, const Measure& before, const Measure& now);
GL account_in(MMD* record, u16 first, u16 line);  // its parts stand in neighbouring relations

GL variance_account(MMD* company);  // where it stands what seed has cost beside what it should

struct NamingOrder {
    bool name_first, shows_category, category_last;
};
std::string described(const NamingOrder& order, MMD* variety);
std::string described(u16 dbcur, MMD* variety);  // in the order that the company wants
std::string squeezed(const std::string& words);  // as kinds are compared: in capitals, without blanks
// Before a line gets another lot, which may have an account of its own. One that was typed stays.
void leave_account(u16 dbcur, u16 prompt, u16 line, const Seed& before);

bool is_same_seed(u16 dbcur, DMA lot, DMA other);  // one lot, or a lot and its sub-lot
using ::master_of, ::names_of;
Record stocked_variety(u16 dbcur, DMA variety);       // that one: what its substitutes show but for their names
bool is_same_variety(u16 dbcur, DMA one, DMA other);  // under whatever names

// Those of them that leave it to their master or variety how large their bags are. Before that one says otherwise, they
// say it themselves: their seed stays in the bags in which it is.
std::vector<DMA> packed_as_told(u16 dbcur, std::span<const DMA> lots);
bool stay_packed(u16 dbcur, std::span<const DMA> lots, const char* unsaid = "");  // false: another user has one

// Other records that a document names, by their numbers and line by line.
void show_numbers(u16 dbcur, MMD* record, u16 relation, u16 prompt);
std::set<DMA> links_in(MMD* record, u16 relation);

// For who files a document that doesn't name this order: some of its seed is open there, under whatever name.
std::string told_if_open(u16 dbcur, MMD* order, u16 varieties, int open, const std::set<DMA>& on_document);

}  // namespace seed
#pragma GCC visibility pop
