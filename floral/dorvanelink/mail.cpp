#include "mail.h"
#include "entries.h"

namespace partners
{

void email_document(ctext, ctext, ctext, u16, u16) {}
void nursery_email_side() {}

}  // namespace partners
