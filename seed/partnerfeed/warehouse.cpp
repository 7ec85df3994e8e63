// Files of the warehouse.
#include "partnerfeed.h"
namespace partnerfeed
{
void take_in() {}
void send_out() {}
}  // namespace partnerfeed
