#include "entries.h"

namespace partners
{

void put_id_on_po() {}
void po_qty_cols() {}
void pi_qty_cols() {}
void pi_order() {}
void make_freight_pi() {}
void calc_freight() {}

}  // namespace partners
