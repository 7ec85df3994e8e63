// Links between records. Elsewhere a null record would mean the screen; here it never does.
#pragma once
#include "document.h"
#include "walk.h"

#pragma GCC visibility push(default)
namespace document
{

Record linked(u16 dbcur, MMD* record, u16 relation, u16 line = 1);  // empty when there is none, or it is gone
std::string linked_name(u16 dbcur, MMD* record, u16 relation);      // of whom it is about, in full; or nothing
bool names(MMD* record, u16 relation, DMA link);                    // on any line

// Why the record that was just to be locked isn't there: another user has it, and is named. False: it is gone.
bool is_held_elsewhere();
// What a filing changes along, held until its commit; empty when it was deleted meanwhile. False: another user has it,
// and was named.
bool hold_other(u16 dbcur, DMA address, Record& other);

// Keeps the list in which another record names this one: once and without gaps, or not at all. A new one comes last, or
// first. False: it could not be written, and the user knows why.
bool list_in(u16 dbcur, DMA other, u16 relation, DMA own, bool listed, bool newest_first = false);

// Lines of another record that name this one name none any more, but stay.
bool forget_in(u16 dbcur, DMA other, u16 relation, DMA own);

// Has a company's or installation's only record of its kind say something else, where it has to: it is held just then.
// False: it could not be written, and the user knows why.
bool mend_only(u16 dbcur, u16 singleton, const std::function<bool(MMD*)>& mends);

}  // namespace document
#pragma GCC visibility pop
