#include "entries.h"

namespace partners
{

void nursery_so_to_si_setup() {}

}  // namespace partners
