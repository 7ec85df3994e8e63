// The palette of displays with few colours. Today's displays show every colour as it is.
#include "exports.h"

void set_palette_entry(u16, u16, u16, u16) {}
u32 change_palette(const u32*, u32, u32) { return 0; }
void set_palette() {}

static const krt_export table[] = {SERVICE(1, set_palette_entry), SERVICE(2, change_palette), SERVICE(3, set_palette)};
EXPORTS("kavini", 143, 143, table)
