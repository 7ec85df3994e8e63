// Sales orders and quotes that become an invoice: found by number or from a list, and copied line by line as far as
// something is still to come.
#include "bloominvoice.h"
#include "../../document/proposals.h"
#include "../../trade/delivered.h"
#include "../../trade/sold.h"
#include "layouts.h"
#include "rec/ar.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/item_so.h"
#include "rec/seed_so.h"

using namespace trade;

namespace bloominvoice
{

namespace so = rec::item_so;

static u16 status_of(MMD* order) { return fixget<u16>(order, so::status); }
static bool is_quote(MMD* order) { return status_of(order) & so::f_quote; }

static bool has_expired(MMD* order, u16 today)
{
    const u16 last_day = fixget<u16>(order, so::expires);
    return is_quote(order) && last_day && last_day < today;
}

// ---- Finding one

// "4001/Q" is the quote of that number, "4001/O" the order; without a mark an order comes before a quote.
Invoice::Wanted Invoice::wanted_order(std::string& typed)
{
    for (const auto& [mark, wanted] : {std::pair{"/O", Wanted::order}, {"/Q", Wanted::quote}}) {
        const size_t at = typed.find(mark);
        if (at == typed.npos) continue;
        typed.resize(at);
        return wanted;
    }
    return Wanted::any;
}

static bool is_wanted(MMD* order, bool orders, bool quotes) { return is_quote(order) ? quotes : orders; }

bool Invoice::is_order_hidden(MMD* order) const
{
    return own_.limit_salesman && is_sold_by_others(dbcur, order, document_slots(dbcur, so::file).salesman);
}

// What this customer, or anybody, has open.
DMA Invoice::choose_order(Wanted wanted)
{
    const DMA party = rlget(nullptr, p_.p_NM, 0);
    PickList list(pws, {{"Order", COL_ID, 80},
                        {"Date", COL_DATE, 70},
                        {"O/Q", COL_TEXT, 40},
                        {"CycleCd", COL_TEXT, 60},
                        {"Exp", COL_TEXT, 60},
                        {"Description", COL_TEXT, 220}});
    const auto add = [&](DMA at) {
        const Record order(rcredf(dbcur, at, gbl->sofile[dbcur]));
        if (!order || status_of(order) & (so::f_void | so::f_closed) || is_order_hidden(order) ||
            !is_wanted(order, wanted != Wanted::quote, wanted != Wanted::order))
            return !list.user_is_done();
        const ctext cycle = fdget(order, so::cycle, 1);
        list.add(at, {fdget(order, so::number, 1), short_date(fixget<u16>(order, so::date)).c_str(),
                      is_quote(order) ? "Q" : "O", cycle,
                      has_expired(order, gbl->G_sys_date) ? "{{c=ired}}expired{{c=}}" : "",
                      fdget(order, so::description, 1)});
        return !list.user_is_done();
    };
    if (party) {
        for (Walk his(dbcur, gbl->soix2[dbcur], party); const DMA at : his)
            if (!add(at)) break;
    } else {
        for (Walk all(dbcur, gbl->soix2[dbcur]); const DMA at : all)
            if (!add(at)) break;
    }
    if (!list.empty()) return list.choice();
    message(MSGF_TIMED, wanted == Wanted::quote ? "Customer has no open quotes" : "Customer has no open orders");
    return 0;
}

DMA Invoice::order_numbered(const std::string& number, Wanted wanted) const
{
    DMA quote = 0;
    for (Walk same(dbcur, gbl->soix1[dbcur], ctext(number.c_str())); const DMA at : same) {
        const bool is_a_quote = same.column<u16>(1) & so::f_quote;
        if (!is_a_quote && wanted != Wanted::quote) return at;
        if (is_a_quote && wanted != Wanted::order) quote = at;
    }
    return quote;
}

// ---- Taking it over

// Whose it is; a quote may serve somebody else. Answers false when it is left alone.
bool Invoice::user_takes_order(MMD* order, bool& lent)
{
    const DMA party = rlget(nullptr, p_.p_NM, 0), owner = rlget(order, so::customer, 1);
    lent = false;
    if (!party || owner == party) return true;
    if (is_quote(order) && owner)
        return lent = noyes(MSGF_BOX | MSGF_QUESTION, "Quote does not belong to customer. Use anyway") != 0;
    message(MSGF_TIMED, "Order does not belong to customer");
    return false;
}

// False: he may not buy.
bool Invoice::adopt_customer(MMD* order)
{
    if (rlget(nullptr, p_.p_NM, 0)) return true;
    const Record name = linked(dbcur, order, so::customer);
    if (!name) {  // who buys once pays at once
        if (terms_flags(fdget(order, document_slots(dbcur, so::file).terms, 1)) & owed_later) tell_cash_sale();
        sell_for_cash();
        return true;
    }
    const Record customer = linked(dbcur, name, rec::name::customer);
    if (customer && !user_passes_hold(customer)) return false;
    const Owner owner = owner_shown();
    const std::vector<UsualLine> usual = usual_lines();
    bring_name(p_.p_NM, 0, name, rec::name::customer);
    read_customer(name, customer);
    take_party(owner, customer, true);
    price_usual_lines(usual);
    return true;
}

// It was named by mistake, and with it where its goods go and under which number he had ordered them.
void Invoice::forget_order_head(DMA former)
{
    const Record order(rcredf(dbcur, former, so::file));
    if (!order) return;
    const DocumentSlots& at = document_slots(dbcur, so::file);
    const std::string number = text_in(order, at.their_number);
    PartyHeads usual = heads_of(partner_of(dbcur, rlget(nullptr, p_.p_NM, 0), rec::name::customer)),
               said = {{p_.p_SV, text_in(order, at.ship_via)},
                       head_name(dbcur, p_.p_ST, order, at.ship_to),
                       head_name(dbcur, p_.p_SM, order, at.salesman),
                       {p_.p_PO, number.substr(number.starts_with(','))}};
    for (const auto& [prompt_number, field] :
         {std::pair{p_.p_OO, so::one_time_address}, {p_.p_OB, so::header}, {p_.p_FO, so::fo}, {p_.p_T1, so::tn}}) {
        usual.push_back({prompt_number, ""});
        said.push_back({prompt_number, own_.sells_seed ? "" : text_in(order, field)});
    }
    forget_heads(*this, usual, said);
}

// Somebody else was named for a moment, or nobody.
void Invoice::find_order_head()
{
    const DMA address = rlget(nullptr, p_.p_SO, 0);
    const Record order(rcredf(dbcur, address, so::file));
    if (!order || rlget(order, so::customer, 1) != rlget(nullptr, p_.p_NM, 0)) return;
    own_.sells_seed ? take_seed_head(order, address) : take_order_head(order, address);
}

// What was agreed may have been what is usual with whoever was named for that moment.
void Invoice::find_ordered_lines()
{
    const DMA address = own_.record || own_.sells_seed ? 0 : rlget(nullptr, p_.p_SO, 0);
    const Record order(rcredf(dbcur, address, so::file));
    if (!order || rlget(order, so::customer, 1) != party()) return;
    for (u16 line = 1; line <= lines(); ++line) sell_as_ordered(order, line);
    tax_as_ordered(rlget(order, so::ship_to, 1));
}

// What was agreed on the order holds, not what is usual.
void Invoice::take_order_head(MMD* order, DMA former)
{
    const auto stays = [&](u16 prompt_number) { return stays_beside(*this, order, former, prompt_number); };
    const std::string terms = terms_of_sale(fdget(order, so::terms, 1));
    if (!terms.empty() && own_.cash_only != CASH_ALWAYS && !stays(p_.p_TR) &&
        !is_settled_beside(*this, p_.p_TR, former)) {
        agree_on(terms);
        show_cash_account();
    }
    const std::pair<u16, int> texts[] = {
        {p_.p_OO, so::one_time_address}, {p_.p_SV, so::ship_via}, {p_.p_PO, so::customer_po},
        {p_.p_OB, so::header},           {p_.p_FO, so::fo},       {p_.p_T1, so::tn}};
    for (const auto& [prompt_number, field] : texts)
        if (const uchar* text = fdget(order, field, 0); on_screen(prompt_number) && *text && !stays(prompt_number))
            fdput(nullptr, prompt_number, 0, text);
    show_one_time_address(p_.p_OO, p_.p_POUND);
    // Whoever fetches it at the counter takes it along, and it was sold by whoever took the order.
    for (const auto& [prompt_number, relation] : {std::pair{p_.p_ST, so::ship_to}, {p_.p_SM, so::salesman}})
        if (const Record name = linked(dbcur, order, relation);
            name && on_screen(prompt_number) && !(is_rung_up() && relation == so::ship_to) && !stays(prompt_number))
            set_name(prompt_number, 0, name);
    const bool is_standing = !is_blank(fdget(order, so::cycle, 1));
    const std::tuple<u16, int, bool> days[] = {{p_.p_SD, so::ship_date, true}, {p_.p_OD, so::date, !is_standing}};
    for (const auto& [prompt_number, place, wanted] : days)
        if (const u16 day = fixget<u16>(order, place);
            day && wanted && on_screen(prompt_number) && !stays(prompt_number))
            set(prompt_number, stodt2000(day));
    GL total;
    GetSubrelGL(0, order, so::total_account, 1, &total, nullptr);
    if (total.gl && !stays(p_.p_TN)) set_account(p_.p_TN, 0, total);
}

// The quote that he has accepted, also where an order came between or it was another customer's.
void Invoice::show_quote(MMD* order)
{
    if (!on_screen(p_.p_RE)) return;
    const Record behind = order && !is_quote(order) ? linked(dbcur, order, so::made) : Record();
    MMD* const quote = order && is_quote(order) ? order : static_cast<MMD*>(behind);
    set_link(p_.p_RE, 0, quote ? fdget(quote, so::number, 1) : ctext(""), quote ? quote->MMD_RCD->RCD_mlDMA : 0);
}

void Invoice::line_taken(MMD* order, u16 from, u16 line)
{
    if (on_screen(p_.p_MARK)) set_line(p_.p_MARK, line, text_in(order, so::markers, from).c_str());
    take_sources(order, from, line);
}

void Invoice::take_sources(MMD* order, u16 from, u16 line)
{
    for (const auto& [column, relation] :
         {std::pair{p_.p_SF, so::ship_from}, {p_.p_XD, so::cross_dock}, {p_.p_S2, so::second_source}})
        if (const Record source = on_screen(column) ? linked(dbcur, order, relation, from) : Record())
            set_name(column, line, source);
}

// ---- What filing the invoice does to them

// A quote is taken by what its own customer buys, and lists it.
bool Invoice::take_quote(DMA address)
{
    Record quote;
    if (!hold_other(dbcur, address, quote)) return false;
    if (!quote) return true;
    const bool stays_open =
        status_of(quote) & so::f_keep_open || rlget(quote, so::customer, 1) != rlget(nullptr, p_.p_NM, 0);
    if (stays_open) return true;
    fixput<u16>(quote, so::status, u16(status_of(quote) | so::f_closed));
    return rcwrt(dbcur, quote) && list_in(dbcur, address, so::made, own_.address, true);
}

void Invoice::tell_backordered() { message(MSGF_TIMED, "Sales Order contains backordered items"); }

bool Invoice::draw_on_order()
{
    if (own_.sells_seed) return true;  // once its seed is known
    const DMA address = rlget(nullptr, p_.p_SO, 0), before = rlget(own_.record, rec::item_si::order, 1);
    if (!address && before && !Record(rcred(dbcur, before))) return true;  // the order is gone: nothing to draw on
    empty_relation(own_.record, rec::item_si::order);
    if (address != before) forget_order_of_delivery(own_.record);
    if (!address || gives_back()) return true;
    rlput(own_.record, rec::item_si::order, 1, address);
    const Record order(rcredf(dbcur, address, gbl->sofile[dbcur]));
    if (is_quote(order)) return take_quote(address);
    const InvoicedLines shipped(own_.record, sold_slots, rec::item_si::description, rec::item_si::unit_price,
                                [this](u16 line) { return account_at(p_.p_AC, line).job; });
    const u16 day = dttos(text_of(p_.p_DT));
    const Drawn drawn =
        take_from_order(dbcur, address, shipped, day, sales_orders, own_.altered && std::exchange(draws_again_, false));
    if (drawn == Drawn::partly) tell_backordered();
    return drawn != Drawn::refused;
}

bool Invoice::refuses_to_ship_twice() const
{
    const DMA address = rlget(own_.record, rec::item_si::order, 1);
    if (!own_.sells_seed)
        return refuses_to_draw_twice(dbcur, address, sales_orders, so::item, items_moved(goods_sold(own_.record)));
    std::set<DMA> varieties;
    for (const SeedMove& line : seed_on(own_.record, seed_sold))
        if (line.quantity) varieties.insert(line.seed.variety);
    return refuses_to_draw_twice(dbcur, address, open_orders(), rec::seed_so::variety, varieties);
}

// What this invoice has taken from it on file may go on it again.
Record Invoice::order_named(DMA address) const
{
    if (!own_.record || !address || rlget(own_.record, rec::item_si::order, 1) != address)
        return Record(rcredf(dbcur, address, so::file));
    return own_.sells_seed ? seed::order_without(dbcur, address, own_.record)
                           : order_without(dbcur, address, own_.address, sales_orders);
}

bool Invoice::give_back_order(Fate fate)
{
    const DMA address = rlget(own_.record, rec::item_si::order, 1);
    const Record order(address ? rcredf(dbcur, address, gbl->sofile[dbcur]) : nullptr);
    if (!order) return true;
    if (is_quote(order)) {
        const bool stays_listed =  // one that is void may come back
            fate != Fate::deleted && (fate != Fate::refiled || rlget(nullptr, p_.p_SO, 0) == address);
        return reopen_quote(dbcur, address, own_.address) &&
               (stays_listed || list_in(dbcur, address, so::made, own_.address, false));
    }
    draws_again_ = fate == Fate::refiled && rlget(nullptr, p_.p_SO, 0) == address && !gives_back();
    return give_back_to_order(dbcur, address, own_.address, sales_orders, draws_again_);
}

// ---- What is typed

// Whoever drives the screen waits until the order is taken, or refused.
class TellsDriver
{
public:
    explicit TellsDriver(PWS* pws) : pws_(pws) {}
    ~TellsDriver()
    {
        pws_->G_2control &= ~GC2_DELETE_RUNNING;
        pws_->G_10control |= GC10_READY;
    }
    TellsDriver(const TellsDriver&) = delete;
    TellsDriver& operator=(const TellsDriver&) = delete;

private:
    PWS* const pws_;
};

// Whatever is typed first, the goods or their order: they are sold as was agreed there.
void Invoice::sell_as_ordered(MMD* order, u16 line)
{
    const u16 from = line_ordered(
        order, sales_orders, p_.p_IN, p_.p_UP, [this](u16 at) { return counted(at); }, line);
    if (!from || is_kit_part(text_of(p_.p_KT, line)[0])) return;
    if (is_blank(text_of(p_.p_SF, line))) take_sources(order, from, line);
    const GL account = charged_elsewhere(order, sales_orders, from, p_.p_IN, p_.p_AC, line);
    if (account.gl) put_sale(line, account);
    const std::string tax = text_in(order, so::taxable, from);
    const bool is_his = rlget(order, so::customer, 1) == party();  // else another's tax
    if (is_his && !tax.empty() && !was_typed(p_.p_TX, line)) set_line(p_.p_TX, line, tax.c_str());
    const auto is_priced_by_parts = [](uchar kit, uchar part) { return kit == KIT && part == PART_PRICED; };
    const bool costs_its_parts =
        !was_typed(p_.p_UP, line) && is_priced_by_parts(text_of(p_.p_KT, line)[0], text_of(p_.p_KT, u16(line + 1))[0]);
    if (costs_its_parts
            ? is_priced_by_parts(fdget(order, so::line_code, from)[0], fdget(order, so::line_code, u16(from + 1))[0])
            : !has_usual_price(line))
        return;
    put_price(line, filed_price(fdget(order, so::unit_price, from)));
    if (costs_its_parts) agree_on_kit(line);
    show_amount(line);
}

// A quote says whether its own customer is taxed.
void Invoice::tax_as_usual()
{
    for (u16 line = 1; line <= lines(); ++line) {
        if (is_blank(text_of(p_.p_TX, line))) continue;
        set_line(p_.p_TX, line, "");
        give_defaults(line);
    }
}

// What was to go to another place than it does now was taxed as is usual there.
void Invoice::tax_as_ordered(DMA place)
{
    const i64 rate = own_.terms.tax_rate;  // somebody may have typed it
    own_.terms.read_tax(dbcur, rlget(nullptr, p_.p_NM, 0), place, 0);
    own_.terms.tax_rate = rate;
    tax_elsewhere([this] { read_tax_of_place(); });
}

// Typed, or chosen from the list. Empty: the user knows why.
Record Invoice::order_wanted()
{
    std::string typed(ctext(ucl(pws->G_kout)).line());
    std::erase(typed, ' ');
    const Wanted wanted = wanted_order(typed);
    const bool asks_list = typed.find('*') != typed.npos;
    Record order = order_named(asks_list ? choose_order(wanted) : order_numbered(typed, wanted));
    if (order && !is_order_hidden(order)) return order;
    if (!asks_list) message(MSGF_TIMED, wanted == Wanted::quote ? "Quote not found" : "Order not found");
    return {};
}

bool Invoice::user_bills_quote_again(MMD* order) const
{
    const std::string made = made_from(dbcur, order, true);
    return made.empty() ||
           user_agrees(
               ("?" + made + " was made from this quote, and stays open beside it - bill the quote anyway").c_str());
}

// What was agreed with its own customer is not another one's to whom it is lent.
void Invoice::bill_order(MMD* order, DMA former, bool lent)
{
    tax_elsewhere([&] {
        if (former != order->MMD_RCD->RCD_mlDMA) forget_order_head(former);
        if (!lent) take_order_head(order, former);
        read_tax_of_place();
    });
    show_quote(order);
    const bool takes_lines = brings_lines(order, fdget(order, so::number, 1), own_.lines_of);
    if (takes_lines) take_ordered_lines(order);
    for (u16 line = 1; !takes_lines && !own_.record && line <= lines(); ++line) sell_as_ordered(order, line);
    if (takes_lines && lent) tax_as_usual();
    if ((takes_lines || !own_.record) && !lent) tax_as_ordered(rlget(order, so::ship_to, 1));
    for (u16 line = 1; takes_lines && line <= lines(); ++line)  // nobody knew them when it was ordered
        if (lacks_part(line)) choose_parts(line);
}

void Invoice::enter_order()
{
    const TellsDriver when_done(pws);
    if (is_looked_for(*this) || leads_elsewhere(pws) || goes_back(pws)) return;
    if (own_.sells_seed) return enter_seed_order();
    take_star(pws);
    if (change_refused(*this)) return;
    const DMA before = rlget(nullptr, p_.p_SO, 0);
    set_link(p_.p_SO, 0, "", 0);
    if (is_blank(pws->G_kout)) return show_quote(nullptr);
    const Record order = order_wanted();
    const DMA found = order ? order->MMD_RCD->RCD_mlDMA : 0;
    bool lent = false;
    if (!order || (found != before && !user_bills_quote_again(order)) || !user_takes_order(order, lent) ||
        !adopt_customer(order))
        return keep_order(pws, p_.p_SO, before);
    const bool is_done = status_of(order) & so::f_closed, has_run_out = has_expired(order, gbl->G_sys_date);
    bill_order(order, before ? before : own_.lines_of, lent);
    own_.order_as_taken = still_to_come(Record(rcredf(dbcur, found, so::file)), sales_orders);
    if (!lent) set_link(p_.p_SO, 0, fdget(order, so::number, 1), found);
    show_total();
    if (is_done)
        message(MSGF_TIMED, is_quote(order) ? "This quote has been completed" : "This sales order has been completed");
    else if (has_run_out)
        message(MSGF_TIMED, "This quote has expired");
}

}  // namespace bloominvoice
