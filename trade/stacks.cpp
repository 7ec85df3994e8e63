// Entry and display of stacks.
#include "stacks.h"

namespace trade
{

// Lets a user enter stacks and carries links between record and screen. enter_stack fills its
// record only when a stack was chosen; show_linked and store_linked both keep a link on its own
// line number.
Entry enter_stack(const Kept& m, const StackFilter& filter, Record& stack)
{
    DMA chosen;
    const Entry entry = enter_linked(
        m.pws, [&] { return find_stack(m.dbcur, LK_EMPTY_OK, filter); }, chosen);
    if (entry == Entry::chosen) stack.reset(rcred(m.dbcur, chosen));
    return entry;
}

bool lacks_stack(Kept& m, u16 prompt_number, u16 line)
{
    return lacks_link(prompt_number, line) &&
           refuse(m, prompt_number, "Inventory error: * lists the stacks. Without one, leave it empty.", line);
}

bool moved(bool done)
{
    if (!done) tell_not_filed(krt_locked_by());
    return done;
}

void show_linked(u16 dbcur, MMD* record, u16 relation, u16 prompt_number)
{
    for (u16 line = 1; on_screen(prompt_number) && line <= rllin(record, relation); ++line) {
        const DMA link = rlget(record, relation, line);
        // A link whose record can't be read leaves its line as it is, and later ones don't move
        // up.
        const Record other(link ? rcred(dbcur, link) : nullptr);
        if (other) set_link(prompt_number, line, fdget(other, known_by, 1), link);
    }
}

void store_linked(MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    // Emptied first, or links removed on the screen would stay in the record.
    empty_relation(record, relation);
    for (u16 line = 1; line <= rllin(nullptr, prompt_number); ++line)
        if (const DMA link = rlget(nullptr, prompt_number, line)) rlput(record, relation, line, link);
}

}  // namespace trade
