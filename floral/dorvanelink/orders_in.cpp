#include "entries.h"
#include "readers.h"

namespace partners
{

Reading read_order(u16, const Arrived&) { return Reading::waits; }

void make_nursery_so() {}

}  // namespace partners
