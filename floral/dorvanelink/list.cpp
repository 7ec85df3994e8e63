#include "entries.h"

namespace partners
{

void partners_setup() {}
void partners_open() {}
void partners_again() {}

}  // namespace partners
