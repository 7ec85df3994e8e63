#include "terminals.h"

namespace partners
{

void serve_terminals(u16) {}

}  // namespace partners
