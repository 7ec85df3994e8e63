#include "entries.h"

namespace partners
{

void ship_con_setup() {}
void ship_con_file() {}
void ship_con_quit() {}

}  // namespace partners
