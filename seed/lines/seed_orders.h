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
    u16 line = 0;  // of the order, when one is preferred
};
struct DrawResult {
    std::string asks, tells;  // the first question without an answer: species, or closed; what went beyond
    bool closed = false, changed = false;
};
// answers: "Y" or "N" to each question, in their order. Each line of another variety is asked about, both ways.
DrawResult draw(MMD* order, Draws by, std::span<const SeedDraw> lines, const std::string& answers);
DrawResult give_back(MMD* order, Draws by, std::span<const SeedDraw> lines, const std::string& answers);
void touch_draw(Touched& t, u16 dbcur, DMA order);  // and what lists it
bool list_expected(u16 dbcur, MMD* order);          // in the varieties of its open lines, and in no other

}  // namespace seed
#pragma GCC visibility pop
