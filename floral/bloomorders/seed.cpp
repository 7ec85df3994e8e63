// Orders of a seed house: varieties and lots, by unit and package. Lots and varieties list what they are promised to.
#include "bloomorders.h"
#include "accounting.h"
#include "rec/seed_so.h"

using namespace trade;

namespace bloomorders
{

namespace so = rec::seed_so;

// The customer's own number stands behind a comma.
void Order::show_seed_order()
{
    const std::string number = text_in(own_.record, so::customer_po);
    set(p_.p_PO, number.c_str() + number.starts_with(','));
}

// Others make orders that only say how many are still to go.
void Order::take_ordered_seed(u16 line)
{
    const i64 before = decimals_in(pws->G_old_kout), now = decimals_in(text_of(p_.p_QO, line));
    const i64 open = decimals_in(text_of(p_.p_ND, line));
    constexpr FiledQuantities at = {so::variety, so::first_ordered, so::quantity};
    const i64 gone = std::max({before - open, open ? 0 : moved_when_filed(own_.record, at, p_.p_IN, line), i64(0)});
    set_line(p_.p_ND, line, quantity_text(std::max<i64>(now - gone, 0)).c_str());
    follow_seed_quantity(line, before);
    show_amount(line);
    if (pws->G_action == EXIT_ENTER && rlget(nullptr, p_.p_IN, line)) go_to(pws, p_.p_IN, u16(line + 1));
}

bool Order::write_seed_order()
{
    MMD* const order = own_.record;
    const std::string number = text_in(nullptr, p_.p_PO);
    fdput(order, so::customer_po, 1, (number.empty() ? "" : "," + number).c_str());
    if (is_blank(fdget(order, so::crop_year, 1)))
        fdput(order, so::crop_year, 1, std::to_string(GetCropYear(dttos(text_of(p_.p_SD)))).c_str());
    own_.written = 1;
    seed::follow_lots(dbcur, order, so::variety, so::lot);
    return seed::list_committed(dbcur, order, true);
}

}  // namespace bloomorders
