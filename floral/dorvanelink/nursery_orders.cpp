#include "entries.h"

namespace partners
{

void nursery_po_setup() {}
void make_nursery_po() {}
void ini_popup_1() {}
void accept_popup_1() {}
void partial_popup_1() {}
void quit_popup_1() {}

}  // namespace partners
