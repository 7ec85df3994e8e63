// The structure that the whole process shares.
#include "workspace.h"

// Stands in the library's own data, so it is there before any other library loads and needs no lock.
static GBL global;

GBL* KRT_get_global() { return &global; }

results& thread_results()
{
    static thread_local results words;
    return words;
}
