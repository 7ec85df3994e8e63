// Goods that are missing and gift certificates that are spent, while lines are typed and when they are filed.
#include "bloominvoice.h"
#include "../../trade/invoices.h"
#include "../../trade/sold.h"
#include "rec/aux.h"
#include "rec/inv.h"
#include "rec/item_si.h"

using namespace trade;

namespace bloominvoice
{

Supply::Supply(Invoice& invoice) : m_(invoice), own_(*invoice.pws->sis), p_(own_.pmt) {}

// What stands on file has left already, and comes back when the invoice is filed again.
i64 Invoice::in_stock(MMD* item) const
{
    i64 there = pieces_in_stock(item);
    if (own_.record && has_effect())
        for (const Goods& g : goods_sold(own_.record))
            if (g.item == item->MMD_RCD->RCD_mlDMA) there -= g.quantity;
    return there;
}

i64 Supply::may_leave(MMD* item, u16 line) const
{
    const DMA address = item->MMD_RCD->RCD_mlDMA;
    i64 there = m_.in_stock(item);
    for (u16 n = 1; n <= rllin(nullptr, p_.p_IN); ++n)
        if (n != line && rlget(nullptr, p_.p_IN, n) == address) there -= m_.counted(n);
    return there;
}

// Answers whether it is less than was typed.
bool Supply::cut_to_stock(u16 line)
{
    const Record item = m_.item_at(line);
    if (!item || m_.gives_back() || !may_run_out(item) || text_of(p_.p_KT, line)[0] == KIT) return false;
    const i64 there = std::max<i64>(may_leave(item, line), 0);
    if (m_.counted(line) <= there) return false;
    set_line(p_.p_ND, line, there ? quantity_text(there).c_str() : "0");
    m_.show_amount(line);
    return true;
}

void Supply::tell_cut()
{
    message(MSGF_NOTE | MSGF_LOG,
            "Insufficient quantity on hand\rCan't sell negative quantity\rQuantity Shipped will be adjusted");
    m_.show_total();
}

void Supply::sell_what_is_there(u16 line)
{
    if (stops_at_none() && cut_to_stock(line)) tell_cut();
}

// Between typing and filing others sell, too; and orders bring lines that nobody has typed here.
bool Supply::refuses_missing_goods()
{
    if (own_.charge[0]) return false;  // the card has paid for them
    const bool stops = stops_at_none(), stands = own_.record && m_.has_effect();
    const std::vector<Missing> missing =
        missing_goods(stands ? goods_sold(own_.record) : std::vector<Goods>(), goods_on_screen(),
                      stops || (gbl->G_environment & ENV_STOCK_CHECK && !m_.pws->G_auto_mode));
    u16 first_cut = 0;
    for (u16 line = stops && !missing.empty() ? m_.lines() : u16(0); line; --line)
        if (cut_to_stock(line)) first_cut = line;
    if (first_cut) {
        tell_cut();
        go_to(m_.pws, p_.p_ND, first_cut);
        return true;
    }
    return !user_sells_anyway(missing, " - file anyway") || !user_takes_put_by();
}

// It stands on the shelf, so nothing is missing until its customer brings the rest of his money.
bool Supply::user_takes_put_by() const
{
    const u16 serials = u16(p_.p_IN + 1);
    for (u16 line = 1; !own_.sells_seed && !m_.gives_back() && line <= rllin(nullptr, serials); ++line) {
        const DMA serial = rlget(nullptr, serials, line);
        const bool is_filed = names(own_.record, rec::item_si::serial, serial);
        const std::string waits = serial && !is_filed ? put_by_for(m_.dbcur, serial, own_.address) : "";
        if (!waits.empty() && !user_agrees(("?Serial number " + waits + " - file anyway").c_str())) return false;
    }
    return true;
}

bool Supply::user_sells_anyway(const std::vector<Missing>& missing, const char* question)
{
    for (const Missing& one : missing) {
        if (own_.terms.is_known_short(one.address)) continue;
        if (!user_agrees(("?" + shortage_of(one) + question).c_str())) return false;
        own_.terms.keep_short(one.address);
    }
    return true;
}

std::vector<Goods> Supply::goods_on_screen() const
{
    std::vector<Goods> all;
    const bool stays = own_.payment.terms_flags & TERMS_LAYAWAY;
    for (u16 line = 1; !stays && line <= rllin(nullptr, p_.p_IN); ++line)
        if (text_of(p_.p_KT, line)[0] != KIT) {
            all.push_back(m_.leaving(line));
            all.back().price = m_.price_at(line);
            if (m_.gives_back()) all.back().quantity = -all.back().quantity;
        }
    return all;
}

// Now that nobody else can sell them, and nobody can be asked.
bool Supply::refuses_sold_meanwhile(const std::vector<Goods>& now) const
{
    if (own_.charge[0]) return false;
    for (const Missing& one : missing_goods(m_.goods, now, stops_at_none())) {
        if (own_.terms.is_known_short(one.address) || !(one.is_item || one.is_serial)) continue;
        message(MSGF_TIMED | MSGF_ATTENTION, (shortage_of(one) + ". Nothing was filed.").c_str());
        return true;
    }
    return false;
}

// A lot or a place holds what it holds.
bool Supply::refuses_beyond_part(u16 line)
{
    const Record item = m_.item_at(line);
    if (!item || !may_run_out(item) || own_.record) return false;
    for (const u16 behind : {2, 3}) {
        const Record part(rcredf(m_.dbcur, rlget(nullptr, u16(p_.p_IN + behind), line), gbl->invauxfile[m_.dbcur]));
        if (!part || parts_on_hand(part) >= m_.counted(line)) continue;
        own_.terms.keep_short(part->MMD_RCD->RCD_mlDMA);
        message(MSGF_TIMED, "Insufficient quantity of Lot/Location");
        go_to(m_.pws, p_.p_ND, line);
        return true;
    }
    return false;
}

// What this invoice has taken before comes back when it is filed again. A credit gives, and takes nothing.
i64 Supply::left_on_certificate(u16 line) const
{
    if (m_.gives_back() && rlget(nullptr, u16(p_.p_IN + 2), line)) return std::numeric_limits<i64>::max();
    return m_.left_of_certificate(line,
                                  own_.record && m_.has_effect() ? goods_sold(own_.record) : std::vector<Goods>());
}

// One certificate a line, or one that is given back. It pays no more than is left of it.
void Supply::hold_to_certificate(u16 column, u16 line)
{
    const Record item = m_.item_at(line);
    if (!is_certificate(item)) return;
    const bool counts = column == p_.p_QO || column == p_.p_ND,  // what pays has its minus before the price
        is_returned = (counts || (column == p_.p_UP && m_.price_at(line) > 0)) &&
                      quantity_in(text_of(counts ? column : p_.p_ND, line)) < 0;
    if (counts && !quantity_in(text_of(column, line))) return;
    for (const u16 quantity : {p_.p_QO, p_.p_ND}) set_line(quantity, line, is_returned ? "-1" : "1");
    const i64 asked = column == p_.p_XP ? cents_at(column, line) * 100
                      : is_returned     ? -m_.price_at(line)
                                        : m_.price_at(line);
    const i64 left = left_on_certificate(line);
    if (asked >= 0 || left >= -asked) return;
    if (column == p_.p_XP)
        put_cents(column, line, share(-left, 1, 100));
    else
        m_.put_price(line, UnitPrice(is_returned ? left : -left));
    const bool is_named = rlget(nullptr, u16(p_.p_IN + 2), line);
    message(MSGF_NOTE | MSGF_LOG, is_named
                                      ? m_.certificate_left(left).c_str()
                                      : "Which gift certificate pays? Type its number behind the item, as in GIFT.25");
}

// Others may have spent it since. What it has paid already stays paid.
bool Supply::refuses_overspent_certificate()
{
    const bool stands = own_.record && m_.has_effect();
    for (u16 line = 1, last = m_.gives_back() ? u16(0) : m_.lines(); line <= last; ++line) {
        const i64 amount = cents_at(p_.p_XP, line);
        const bool is_filed =
            stands && -posted_amount({own_.record, own_.entry}, rec::item_si::income_line, line) == amount;
        if (amount < 0 && !is_filed && left_on_certificate(line) < -amount * 100)
            return refuse(m_, p_.p_UP, m_.certificate_left(left_on_certificate(line)).c_str(), line);
    }
    return false;
}

// Nothing would be taken off it, and he could spend it once more.
bool Supply::refuses_certificate_as_card()
{
    const u16 last = own_.pos_mode && !own_.record ? fdlin(nullptr, p_.p_BN) : u16(0);
    for (u16 line = 1; line <= last; ++line) {
        const std::string number = text_in(nullptr, p_.p_BN, line);
        if (m_.till.kind_of_tender(line) != '4' || number.empty()) continue;
        const DMA found = find_text(m_.dbcur, gbl->invauxix1[m_.dbcur], number.c_str());
        const Record part(found ? rcredf(m_.dbcur, found, gbl->invauxfile[m_.dbcur]) : nullptr);
        if (part && fixget<u16>(part, rec::aux::flags) & rec::aux::f_amount)
            return refuse(
                m_, p_.p_BN,
                (number + " is a gift certificate. It pays as an item, with a minus before its price.").c_str(), line);
    }
    return false;
}

// It pays the sale and keeps the rest, which would be taken out of the drawer or off what he owes; also when some of the
// goods come back. What memos have given back of the sale, he must have paid otherwise. Who wants the rest in cash gives
// the certificate back for it, and buys nothing with it.
bool Supply::refuses_rest_of_certificate()
{
    const auto sale = own_.record ? read_invoice(m_.dbcur, own_.address) : trade::Invoice();
    const i64 before = sale ? standing_total(sale) : 0, total = cents_at(p_.p_GT, 0);
    if (m_.gives_back() || before < 0 || own_.charge[0]) return false;
    const i64 credited = sale && total < before ? before - left_by_memos(m_, sale, standing_total) : 0;
    i64 rest = credited - total;
    const i64 paid = rest > 0 ? m_.paid_by_certificates() : 0;
    if (!paid || (!own_.record && rest >= paid)) return false;
    const char* const goes_on = rest == paid && !credited ? "F8 voids the sale." : "F10 files the sale.";
    rest = std::min(rest, paid);
    const std::string kept = "$" + quantity_text(rest * 100) + " stay on the gift certificate. " + goes_on;
    const u16 line = m_.pay_less_by_certificate(rest);
    m_.till.forget_given_back();
    m_.show_totals(true);
    return refuse(m_, p_.p_UP, kept.c_str(), line);
}

// Nobody could pay with it. What was sold so before stays as it is.
bool Supply::refuses_certificate_without_number()
{
    const std::vector<Goods> before = own_.record ? goods_sold(own_.record) : std::vector<Goods>();
    for (u16 line = 1, last = m_.gives_back() ? u16(0) : m_.lines(); line <= last; ++line) {
        const Goods goods = m_.leaving(line);
        const auto is_same = [&goods](const Goods& g) { return g.item == goods.item && !g.lot; };
        if (lacks_certificate(goods) && std::ranges::none_of(before, is_same))
            return refuse(m_, p_.p_IN, "Which gift certificate is it? Type its number behind the item, as in GIFT.25",
                          line);
    }
    return false;
}

bool Supply::refuses_spent_certificate()
{
    if (m_.gives_back()) return m_.refuses_spent_credit({});
    return own_.record && m_.has_effect() && !user_spends_again(goods_sold(own_.record), goods_on_screen());
}

}  // namespace bloominvoice
