// The workspace's block of the seed lookups. Children get a byte copy, so it owns no handles.
#pragma once
#include "workspace.h"

struct SeedLike {  // what a lot has from the seed that it is made of
    DMA source, owner, grower;
    char codes[200], treatment[200];
};

struct SeedfindStatic {
    char new_lot[40];              // number for the lot screen to start with
    SeedLike made_of;              // and its seed, where that is known
    char package[40];              // that a lookup on COMPOSE prefers
    doubleint on_hand, available;  // of the lot that was chosen last, in its unit
    DMA cutoff_lot;                // the lot and place that cutoff_date told last
    char cutoff_place[40];
    struct {
        u16 package, place;
    } package_prompts[4];  // prompts that belong together
};
