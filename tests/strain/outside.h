// Trials with input that nobody vouches for.
#pragma once

// What comes from outside may be anything. Feeds changed samples to whatever reads them, a while each; answers the
// number of faults, which it has told.
int feed_outside_input();
