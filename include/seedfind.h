// The workspace's block of the seed lookups. Children get a byte copy, so it owns no handles.
#pragma once
#include "workspace.h"

struct SeedfindStatic {
    char new_lot[40];              // number for the lot screen to start with
    char package[40];              // that a lookup on COMPOSE prefers
    doubleint on_hand, available;  // of the lot that was chosen last, in its unit
    DMA cutoff_lot;                // the lot and place that cutoff_date told last
    char cutoff_place[40];
    struct {
        u16 package, place;
    } package_prompts[4];  // prompts that belong together
};
