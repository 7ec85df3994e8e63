// What a line may not promise: more than there is, where the firm says so, and more than a gift certificate is worth.
#include "bloominvoice.h"
#include "../../document/sold.h"
#include "rec/inv.h"

using namespace document;

namespace bloominvoice
{

// What stands on file has left already, and comes back when the invoice is filed again.
i64 Invoice::may_leave(MMD* item, u16 line) const
{
    const DMA address = item->MMD_RCD->RCD_mlDMA;
    i64 there = pieces_in_stock(item);
    if (own_.record && has_effect())
        for (const Goods& g : goods_sold(own_.record))
            if (g.item == address) there -= g.quantity;
    for (u16 n = 1; n <= rllin(nullptr, p_.p_IN); ++n)
        if (n != line && rlget(nullptr, p_.p_IN, n) == address) there -= counted(n);
    return there;
}

void Invoice::sell_what_is_there(u16 line)
{
    uchar wanted[100];
    if (get_pref(own_.company_defaults, -1, "STOP NEGATIVE INVENTORY", wanted)[0] != 'Y') return;
    const Record item = item_at(line);
    if (!item || !may_run_out(item) || text_of(p_.p_KT, line)[0] == KIT) return;
    const i64 there = std::max<i64>(may_leave(item, line), 0);
    if (counted(line) <= there) return;
    message(MSGF_NOTE | MSGF_LOG,
            "Insufficient quantity on hand\rCan't sell negative quantity\rQuantity Shipped will be adjusted");
    set_line(p_.p_ND, line, there ? quantity_text(there).c_str() : "0");
    show_amount(line);
    show_total();
}

// A lot or a place holds what it holds.
bool Invoice::exceeds_part(u16 line)
{
    const Record item = item_at(line);
    if (!item || !may_run_out(item) || own_.record) return false;
    for (const u16 behind : {2, 3}) {
        const Record part(rcredf(dbcur, rlget(nullptr, u16(p_.p_IN + behind), line), gbl->invauxfile[dbcur]));
        if (!part || parts_on_hand(part) >= counted(line)) continue;
        message(MSGF_TIMED, "Insufficient quantity of Lot/Location");
        go_to(pws, p_.p_ND, line);
        return true;
    }
    return false;
}

// One certificate a line. It pays no more than is left of it.
void Invoice::hold_to_certificate(u16 column, u16 line)
{
    const Record item = item_at(line);
    if (!item || !(fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount)) return;
    for (const u16 quantity : {p_.p_QO, p_.p_ND}) set_line(quantity, line, "1");
    const i64 asked = column == p_.p_XP ? cents_at(column, line) * 100 : price_at(line);
    const Record certificate(rcredf(dbcur, rlget(nullptr, u16(p_.p_IN + 2), line), gbl->invauxfile[dbcur]));
    if (asked >= 0 || !certificate) return;
    const i64 left = parts_on_hand(certificate);
    if (left >= -asked) return;
    if (column == p_.p_XP)
        put_cents(column, line, share(-left, 1, 100));
    else
        put_price(line, -left);
    message(MSGF_NOTE | MSGF_LOG, ("Gift Certificate has only $" + quantity_text(left) + " remaining").c_str());
}

}  // namespace bloominvoice
