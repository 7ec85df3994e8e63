// Keys that the system presses for the user.
#include "exports.h"
#include "waiting_events.h"

void set_function(u16 key) { queue_event(krt_pws(), key); }

static const krt_export table[] = {SERVICE(1, set_function)};
EXPORTS("mousekit", 137, 137, table)
