// Stacks of hay on the lines of documents.
#pragma once
#include "../document/kept.h"
#include "../include/stacks.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// The stack typed under the cursor, linked to its line. Who only looked at the list finds everything as it was.
Entry enter_stack(const Kept& m, const StackFilter& filter, Record& stack);
bool lacks_stack(Kept& m, u16 prompt, u16 line);  // what stands there names none; refused

constexpr i64 pounds_a_ton = 2000;
bool moved(bool done);  // hay: false when somebody has its stack, and he is named

// Records of any kind, each on its own line and known by its number.
void show_linked(u16 dbcur, MMD* record, u16 relation, u16 prompt);
void store_linked(MMD* record, u16 relation, u16 prompt);

}  // namespace trade
#pragma GCC visibility pop
