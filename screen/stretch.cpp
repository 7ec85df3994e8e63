// Deeper windows show more lines of a list, not only larger letters: it grows, and what stands below it moves down.
// This happens in the screen's own copy of its record, from which everything else takes its places.
#include "internal.h"

static void add(MMD* record, i32 field, u16 prompt, i32 more)
{
    fdput(record, field, prompt, sltob(std::max(i32(sbtos(fdget(record, field, prompt))) + more, 1)));
}

void stretch_lists(PWS* pws, MMD* record, i32 wanted)
{
    namespace f = rec::screen;
    if (record != pws->screenMMD || !pws->can_stretch) return;
    const i32 more = wanted - sbtos(fdget(record, f::stretched, 1));
    if (!more) return;
    fdput(record, f::stretched, 1, sltob(wanted));
    const i32 by = more * f::stretch_step;
    const u16 last = fdlin(record, f::stretch);
    for (u16 i = 1; i <= last; ++i) {
        const i32 how = sbtos(fdget(record, f::stretch, i));
        if (how & f::STRETCH_MOVE_CAPTION) add(record, f::caption_y, i, by);
        if (how & f::STRETCH_GROW_CAPTION) add(record, f::caption_d, i, by);
        if (how & f::STRETCH_MOVE_VALUE) add(record, f::value_y, i, by);
        if (how & f::STRETCH_GROW_VALUE) add(record, f::value_d, i, by);
        if (how & f::STRETCH_LINES) add(record, f::lines_shown, i, more);
    }
}
