#include "entries.h"

namespace partners
{

void ini_popup_2() {}
void popup_2_dots() {}
void accept_popup_2() {}
void quit_popup_2() {}
void ini_popup_3() {}
void accept_popup_3() {}
void ini_popup_4() {}
void accept_popup_4() {}

}  // namespace partners
