#include "kavren.h"
namespace host
{
i32 probe(TEXT, BUF, u32) { return 0; }
}  // namespace host
