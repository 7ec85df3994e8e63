// What else reaches a station from outside, while its user works at something else.
#pragma once
#include "../../document/document.h"

namespace partners
{

void serve_terminals(u16 dbcur);    // handheld ones, over a serial port
void import_order_page(u16 dbcur);  // copied from a web page into the clipboard

}  // namespace partners
