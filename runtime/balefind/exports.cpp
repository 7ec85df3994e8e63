// Hay in stacks, looked up by what the user typed, and what purchases do to it.
#include "exports.h"
#include "stacks.h"

void ini_G_balefind() {}  // its lookups keep nothing between calls

DMA getstack(PWS*, u16 dbcur, u32 flags, DMA contract, DMA farmer, DMA dairy)
{
    return find_stack(dbcur, flags, {contract, farmer, dairy});
}

// Told by the signs: hay leaves a source and comes to a destination, and goes the other way when it is taken back.
void stackmod(u16 dbcur, DMA stack, i32 bales, i32 pounds, u16 which, doubleint* price, DMA invoice, u16)
{
    const bool comes = bales > 0 || (!bales && pounds > 0), is_back = comes != (which == 1);
    HayMove move{stack, bales, pounds, invoice, {}};
    if (price) move.price = i32(*price);
    if (is_back) {
        move.bales = -bales;
        move.pounds = -pounds;
    }
    is_back ? take_back_hay(dbcur, move) : move_hay(dbcur, move);
}

static const krt_export table[] = {
    SERVICE(101, ini_G_balefind),
    SERVICE_AS(102, "getstack", static_cast<DMA (*)(PWS*, u16, u32, DMA, DMA, DMA)>(getstack)), SERVICE(103, stackmod)};
EXPORTS("balefind", 163, 163, table)
