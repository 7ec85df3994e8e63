// What the field editor and the screen engine tell each other about selected text, and about lines that change with it.
#pragma once
#include "workspace.h"

// A click that slipped by a pixel has begun a selection, too: only its two ends tell whether there is any text in it.
inline bool has_selection(const PWS* pws)
{
    return pws->G_drag_x1 && pws->G_drag_prompt &&
           (pws->G_drag_x1 != pws->G_drag_x2 || pws->G_drag_line1 != pws->G_drag_line2);
}

#pragma GCC visibility push(default)
extern "C" {
// Runs the functions of a line that was changed from another one; answers by how many lines they have moved the next.
i16 line_changed(ushort pmt, ushort line);
}
#pragma GCC visibility pop
