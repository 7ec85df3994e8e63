// The workspace's block of the seed lookups. Children get a byte copy, so it owns no handles.
#pragma once
#include "workspace.h"

struct SeedfindStatic {
    char new_lot[40];              // number for the lot screen to start with
    char package[40];              // that a lookup on COMPOSE prefers
    doubleint on_hand, available;  // of the lot that was chosen last, in its unit
    struct {
        u16 package, place;
    } package_prompts[4];  // prompts that belong together
};
