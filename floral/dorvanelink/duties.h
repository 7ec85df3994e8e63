// What a partner's station does by itself, from sign-in to the end.
#pragma once
#include "../../document/document.h"

namespace partners
{

void ini_dorvanelink();    // begins its two threads, where the station has a part to play
void nursery_idle_func();  // one look at all of it

}  // namespace partners
