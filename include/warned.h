// Who is warned of what he has just typed reads it before the key that ended it files: the screen engine holds that key
// once. A notice (MSGF_TIMED) is such a warning, wherever it comes from; with MSGF_NOTE it is only news.
#pragma once
#include "controls.h"

constexpr u32 GC12_WARNED = 0x40;  // G_12control: since the functions of the entry began

constexpr bool key_leads_elsewhere(u16 key)  // runs, prints, clears or leaves: nothing is entered with it
{
    return key_passes_by(key) || key == KEY_TO_FILE || key == KEY_QUIT;
}
