// Sold goods of the demonstration, as the programs file them.
#pragma once
#include "types.h"

// A clerk opens each invoice and credit memo that a text has written, and files it again. Void ones can't be.
void file_invoices(u16 dbcur);
