// What a filed purchase invoice posts, and what it does to stock and order.
#include <map>
#include "billdesk.h"
#include "on_file.h"
#include "../../document/history.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/bills.h"
#include "../../trade/freight.h"
#include "../../trade/orders.h"
#include "../../trade/payments.h"
#include "../../trade/priced_lines.h"
#include "../../trade/sold.h"
#include "rec/doc.h"
#include "rec/name.h"

using namespace trade;

namespace billdesk
{

namespace pi = rec::item_pi;

// ---- Lines

// Nothing typed means none where something was ordered.
void Bill::typed(u16 column, u16 line)
{
    if (column == p_.p_QO && !moved_as_said(p_.p_QR, line)) move_all_ordered(p_.p_QO, p_.p_QR, line);
    if (column == p_.p_QR && is_blank(text_of(column, line)) && !is_blank(text_of(p_.p_QO, line)))
        set_line(column, line, "0");
}

void Bill::show_total()
{
    i64 total = cents_at(p_.p_FA, 0);
    if (total && !rlget(nullptr, p_.p_FC, 0)) set_account(p_.p_FC, 0, own_.freight);
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_AM); ++line) total += cents_at(p_.p_AM, line);
    put_cents(p_.p_TT, 0, total, "0");
    put_cents(p_.p_PD, 0, own_.paid + (is_paid_at_once() ? total : 0));
}

// ---- Before filing

using Received = std::map<DMA, i64>;  // how many of each item

static Received received_on(MMD* bill, u16 items, int quantities)
{
    Received all;
    for (u16 line = 1; line <= rllin(bill, items); ++line)
        if (const DMA item = rlget(bill, items, line)) all[item] += quantity_in(fdget(bill, quantities, line));
    return all;
}

// Bills that are made of orders have no number of the vendor's. Who types his paper when it comes would pay him twice.
bool Bill::refuses_what_order_brought()
{
    constexpr size_t newest = 50;
    const Received here = received_on(nullptr, p_.p_IN, p_.p_QR);
    if (own_.record || here.empty() || rlget(nullptr, p_.p_PO, 0)) return false;
    Record waiting;
    for (const DMA entry : journal_of(dbcur, rlget(nullptr, p_.p_NM, 0), newest)) {
        const Record posted(rcred(dbcur, entry));
        Record other(posted ? rcredf(dbcur, rlget(posted, rec::tj::document, 1), gbl->pifile[dbcur]) : nullptr);
        if (!other || kind.status.of(other) & (rec::doc::f_void | rec::doc::f_memo) || is_truckers(other) ||
            received_on(other, pi::item, pi::received) != here)
            continue;
        if (!linked(dbcur, other, pi::order))
            waiting = {};  // whoever filed this beside it was asked
        else if (!waiting && is_blank(fdget(other, pi::vendor_number, 1)))
            waiting = std::move(other);
    }
    return waiting && !user_agrees(("?Invoice " + text_in(waiting, pi::number) + " has the same goods, from order " +
                                    text_in(linked(dbcur, waiting, pi::order), rec::item_po::number) +
                                    ", and waits for the vendor's number - file this one, too")
                                       .c_str());
}

bool Bill::brings_what_goes_back()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const Goods goods = linked_goods(p_.p_IN, line);
        if (!goods.item || counted(line) <= 0 || cents_at(p_.p_AM, line) >= 0 ||
            !has_new_minus(own_.record, pi::unit_cost, line_on_file(p_.p_IN, line)) || !was_bought(dbcur, goods.item) ||
            is_bought_for_use(dbcur, goods, rlget(nullptr, p_.p_AC, line)))
            continue;
        const std::string named = text_in(nullptr, p_.p_IN, line);
        if (agrees_to_move(counted(line), named + " would be in stock", "goes back")) continue;
        go_to(pws, p_.p_QR, line);
        return true;
    }
    return false;
}

// For a new number the list shows those that are here, and Enter takes the first one.
bool Bill::brings_machine_again()
{
    std::vector<Goods> now;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        now.push_back(linked_goods(p_.p_IN, line));
        now.back().quantity = counted(line);
    }
    const std::vector<Goods> before = own_.record ? goods_bought({own_.record, own_.entry}) : std::vector<Goods>();
    for (const Missing& one : missing_goods(before, now, false)) {
        const std::string question = "?Serial number " + one.number + " is here already - file anyway";
        if (!one.is_there_twice || user_agrees(question.c_str())) continue;
        const auto named = std::ranges::find(now, one.address, &Goods::serial);
        go_to(pws, p_.p_IN, u16(named - now.begin() + 1));
        return true;
    }
    return false;
}

// In the order in which a clerk reads his bill.
bool Bill::refuses()
{
    if (!rlget(nullptr, p_.p_NM, 0)) return refuse(*this, p_.p_NM, "Name error: the vendor is missing");
    if (Posted::refuses() || refuses_lines()) return true;
    using Check = bool (Bill::*)();
    constexpr Check checks[] = {
        &Bill::leaves_payer,
        &Bill::has_incomplete_line,
        &Bill::refuses_vendor_on_hold,
        &Bill::refuses_order,
        &Bill::lacks_account,
        &Bill::leaves_billed_lines,
        &Bill::brings_what_goes_back,
        &Bill::brings_machine_again,
        &Bill::refuses_less_than_was_credited,
        &Bill::charges_freight_anew,
        &Bill::refuses_changed_order,
        &Bill::refuses_number_again,
        &Bill::refuses_what_order_brought,
    };
    for (const Check check : checks)
        if ((this->*check)()) return true;
    const bool is_new = !own_.record && cents_at(p_.p_TT, 0) >= 0;
    order_beside_ =
        is_new ? told_of_order_beside(*this, purchase_orders, rlget(nullptr, p_.p_PO, 0), p_.p_IN, p_.p_DS, lines())
               : "";
    return false;
}

bool Bill::leaves_payer()
{
    const GL owed_on = with_centres(centres_of(*this), account_at(p_.p_TN, 0));
    return refuses_to_leave_payer(*this, pi::payments, p_.p_TN, owed_on);
}

bool Bill::has_incomplete_line()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (document::lacks_account(*this, p_.p_AM, p_.p_AC, line)) return true;
        if (counted(line) && lacks_part(linked_goods(p_.p_IN, line)))  // it could never be sold
            return refuse(*this, p_.p_IN, trade::part_is_required(linked_goods(p_.p_IN, line)).c_str(), line);
    }
    count_single(*this, {p_.p_QO, p_.p_QR}, p_.p_IN, p_.p_UP);
    return false;
}

bool Bill::refuses_vendor_on_hold()
{
    const Record vendor = partner_of(dbcur, own_.record ? 0 : rlget(nullptr, p_.p_NM, 0), rec::name::vendor);
    return vendor && !passes_hold(vendor);
}

bool Bill::refuses_order()
{
    if (lacks_link(p_.p_PO, 1)) return refuse(*this, p_.p_PO, "Purchase order not found");
    return !is_for_freight() && is_anothers_order(*this, p_.p_PO, pi::order, purchase_orders) &&
           refuse(*this, p_.p_PO, "Purchase order doesn't belong to vendor");
}

bool Bill::lacks_account()
{
    show_total();
    return document::lacks_account(*this, p_.p_FA, p_.p_FC) || refuses_mark_of_paid(*this, is_paid_at_once()) ||
           (!rlget(nullptr, p_.p_TN, 0) && refuse(*this, p_.p_TN, account_error));
}

bool Bill::leaves_billed_lines() { return keeps_billed_lines(*this, billed_purchases, bought_columns().billed); }

bool Bill::refuses_less_than_was_credited() { return refuses_less_than_credited(*this, cents_at(p_.p_TT, 0)); }

bool Bill::charges_freight_anew()
{
    const bool was_charged = own_.record && rlget(own_.record, pi::order, 1) == rlget(nullptr, p_.p_PO, 0) &&
                             sbtol(fdget(own_.record, pi::freight_line, 1));
    return !was_charged && !is_for_freight() && charges_freight_again("File anyway");
}

bool Bill::refuses_changed_order()
{
    return refuses_order_drawn_on(dbcur, rlget(nullptr, p_.p_PO, 0), purchase_orders, own_.order_as_taken);
}

bool Bill::refuses_number_again() { return refuses_to_bill_twice(*this, head()); }

bool Bill::is_overtaken() const
{
    return refuses_overtaken_order(dbcur, rlget(nullptr, p_.p_PO, 0), purchase_orders, own_.order_as_taken);
}

const char* Bill::says_nothing() const { return cents_at(p_.p_TT, 0) ? nullptr : "Invoice total is zero"; }

bool Bill::objects(Fate fate)
{
    if (fate == Fate::unvoided) {
        const DMA order = is_truckers(own_.record) ? 0 : rlget(own_.record, pi::order, 1);
        return refuses_same_bill(*this, head()) || charges_freight_again("Bring this one back anyway") ||
               refuses_to_draw_twice(dbcur, order, purchase_orders, rec::item_po::item,
                                     items_moved(goods_bought({own_.record, own_.entry})));
    }
    if (has_effect() && !user_goes_without(goods_bought({own_.record, own_.entry}))) return true;
    if (own_.paid && !user_changes_paid()) return true;
    return !is_void() && (refuses_to_leave_memos(*this) || stays_as_billed(dbcur, own_.record, billed_purchases, fate));
}

void Bill::touches(Touched& t) const
{
    Posted::touches(t);
    for (u16 i = 0; i <= 3; ++i) t.prompt(u16(p_.p_IN + i));
    touch_order(t, dbcur, rlget(nullptr, p_.p_PO, 0), purchase_orders);
    if (own_.record) touch_order(t, dbcur, rlget(own_.record, pi::order, 1), purchase_orders);
    if (becomes_anothers(*this, pi::payments)) t.relation(own_.record, pi::payments);
}

void Bill::touches_when_deleted(Touched& t) const { t.relation(own_.record, pi::payments); }

// ---- Filing

bool Bill::draw_on_order()
{
    const DMA address = rlget(nullptr, p_.p_PO, 0), before = rlget(own_.record, pi::order, 1);
    if (!address && before && !krt_is_on_file(dbcur, before)) return true;  // the order is gone: nothing to draw on
    empty_relation(own_.record, pi::order);
    if (address != before) fdput(own_.record, pi::delivery, 0, "");
    if (!address) return true;
    rlput(own_.record, pi::order, 1, address);
    if (is_truckers(own_.record)) return true;
    const InvoicedLines received(own_.record, received_slots, pi::description, pi::unit_cost,
                                 [this](u16 line) { return account_at(p_.p_AC, line).job; });
    const u16 day = dttos(text_of(p_.p_DT));
    const Drawn drawn = take_from_order(dbcur, address, received, day);
    if (drawn == Drawn::partly) message(MSGF_TIMED, "Purchase Order contains backordered items");
    return drawn != Drawn::refused;
}

bool Bill::leave_others() { return leave_payments(*this, pi::payments); }

const GoodsSlots* Bill::goods_slots() const { return &received_slots; }

// What this bill has brought of it on file may come on it again.
Record Bill::order_named(DMA address) const
{
    const bool is_on_file =
        own_.record && address && rlget(own_.record, pi::order, 1) == address && !is_truckers(own_.record);
    return is_on_file ? order_without(dbcur, address, own_.address, purchase_orders)
                      : Record(rcredf(dbcur, address, rec::item_po::file));
}

bool Bill::take_back(Fate fate)
{
    const DMA order = is_truckers(own_.record) ? 0 : rlget(own_.record, pi::order, 1);
    const bool draws_again = fate == Fate::refiled && rlget(nullptr, p_.p_PO, 0) == order;
    if (order && !give_back_to_order(dbcur, order, own_.address, purchase_orders, draws_again)) return false;
    if (!leave_former_owner(*this, fate, pi::payments)) return false;
    std::vector<Goods> lines = goods_bought({own_.record, own_.entry});
    if (fate != Fate::refiled) return take_back_all(lines);
    goods = std::move(lines);
    return true;
}

bool Bill::write_own()
{
    MMD* const bill = own_.record;
    if (!draw_on_order()) return false;
    store_billed(bill, billed_purchases, bought_columns().billed);
    std::vector<BillLine> bought;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        Goods g = linked_goods(p_.p_IN, line);
        g.quantity = counted(line);
        bought.push_back({g, cents_at(p_.p_AM, line), account_at(p_.p_AC, line)});
    }
    const GL centres = centres_of(*this);
    JournalMap map;
    if (!post_bought(map, bill, bought, goods, centres)) return false;
    if (const i64 freight = cents_at(p_.p_FA, 0))
        map.add(bill, pi::freight_line, 1, freight, with_centres(centres, account_at(p_.p_FC, 0)));
    const i64 total = map.sum();
    map.add(bill, pi::total_line, 1, -total, with_centres(centres, account_at(p_.p_TN, 0)));
    add_fund_lines(dbcur, map, own_.company_defaults, bill);
    const u16 day = dttos(text_of(p_.p_DT));
    return map.file(*this, day, settle_bill(bill, own_.payment, day, total, has_new_owner ? 0 : own_.paid)) != 0;
}

}  // namespace billdesk
