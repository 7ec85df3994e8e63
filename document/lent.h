// Lending a record to a program that is about to change it, where a screen from which that one was opened holds it.
#pragma once
#include "kept.h"

namespace document
{

// Program: over its own block, which the workspace keeps at that place. What is typed there stays.
template <class Program, auto Place>
void lend_from_screens(DMA record)
{
    PWS* const own = krt_pws();
    for (PWS* pws = own; pws; pws = pws->parentPWS) {
        const auto* const block = pws->*Place;
        if (!block || block->screen != pws || !block->locked || block->address != record) continue;
        PutPWS(pws);
        Program m(pws);
        lend_lock(m);
        PutPWS(own);
    }
}

}  // namespace document
