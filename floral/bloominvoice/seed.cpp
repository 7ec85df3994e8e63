// What seed houses and hay dealers sell: a variety and its lot, by unit and package, in place of an item; the stack from
// which hay came.
#include "bloominvoice.h"
#include "accounting.h"
#include "../../trade/seed/costs_told.h"
#include "../../trade/seed/later_costs.h"
#include "../../trade/seed/varieties.h"
#include "../../document/proposals.h"
#include "../../trade/invoices.h"
#include "../../trade/stacks.h"
#include "on_file.h"
#include "rec/seed_si.h"
#include "rec/doc.h"
#include "rec/hay_si.h"
#include "rec/name.h"
#include "rec/seed_so.h"
#include "rec/stack.h"

using namespace trade;

namespace bloominvoice
{

namespace so = rec::seed_so;

void Invoice::sell_varieties()
{
    if (own_.sells_seed) keep_varieties(own_, p_.p_IN, slots::seed(rec::seed_si::variety, rec::seed_si::lot));
}

// ---- Filing

// What comes back leaves the costs of its sale, and the profit center where they stand. It comes to the warehouse that it
// had left, unless there is more of it elsewhere.
void Invoice::place_as_sold()
{
    const auto invoice = named_under_credit();
    if (!invoice) return;
    const std::vector<SeedMove> sold = seed::seed_on(invoice.record, seed_sold);
    for (u16 line = 1; line <= seed_.size(); ++line) {
        const Seed& own = seed_[line - 1u].seed;
        const auto is_of_it = [&own](const SeedMove& one) { return one.seed.lot == own.lot; };
        const u16 above = u16(std::count_if(seed_.begin(), seed_.begin() + line - 1, is_of_it));
        const u16 from = own.variety ? line_behind(u16(sold.size()), above,
                                                   [&](u16 at) {
                                                       const SeedMove& then = sold[at - 1u];
                                                       if (!then.seed.variety || !is_of_it(then)) return 0;
                                                       return 1 + (then.seed.variety == own.variety);
                                                   })
                                     : u16(0);
        if (!from) continue;
        seed_[line - 1u].left = seed::parted(sold[from - 1u].done.place).place;
        for (const auto& [column, which] : {std::pair{p_.p_HC, SeedAccount::cost}, {p_.p_HI, SeedAccount::stock}})
            if (on_screen(column) && !was_typed(column, line))
                put_account(column, line, account_as_sold(dbcur, invoice.record, from, which));
    }
}

bool Invoice::take_back_seed(Fate fate)
{
    filed_seed_ = document::copy_of(own_.record);
    seed_before_ = seed::seed_on(filed_seed_, seed_sold);
    if (fate == Fate::refiled) return true;
    seed::LaterCosts later(dbcur, own_.record, filed_seed_);
    return seed::take_back_all(dbcur, seed_before_) && later.settle(own_.record, true) &&
           ship_seed_order(rlget(own_.record, rec::item_si::order, 1), nullptr);
}

bool Invoice::move_seed()
{
    if (!own_.sells_seed) return true;
    MMD* const invoice = own_.record;
    seed_ = seed_typed(invoice, seed_sold);
    seed::LaterCosts later(dbcur, invoice, filed_seed_, seed_, is_back_);
    if (is_back_) {  // as much as it had moved, from where it lay, at what that was worth
        for (size_t i = 0; i < std::min(seed_.size(), seed_before_.size()); ++i) {
            seed_[i].posted = seed_before_[i].posted;
            seed_[i].counted = seed_before_[i].done.quantity;
            seed_[i].place = seed_before_[i].done.place;
            std::copy(seed_before_[i].done.worth.begin(), seed_before_[i].done.worth.end(), seed_[i].shares);
        }
        seed_before_.clear();
    } else {
        seed::cost_as_taken(dbcur, filed_seed_, seed_before_, seed_);
        seed::cost_as_sold(dbcur, gives_back() ? rlget(invoice, rec::item_si::memos, 1) : 0, seed_);
        place_as_sold();
    }
    if (!seed::exchange_seed(dbcur, seed_before_, seed_)) return false;
    seed::store_seed(invoice, seed_sold, seed_);
    if (!later.settle(invoice)) return false;
    const DMA before = rlget(invoice, rec::item_si::order, 1), now = gives_back() ? 0 : rlget(nullptr, p_.p_SO, 0);
    empty_relation(invoice, rec::item_si::order);
    if (now) rlput(invoice, rec::item_si::order, 1, now);
    return (before == now || ship_seed_order(before, nullptr)) && ship_seed_order(now, invoice);
}

void Invoice::comes_back()
{
    MovingDocument::comes_back();
    is_back_ = true;
    if (!own_.sells_seed) return;
    filed_seed_ = document::copy_of(own_.record);
    seed_before_ = seed::seed_on(filed_seed_, seed_sold);
}

bool Invoice::is_seed_credit() const { return own_.sells_seed && own_.record && status() & rec::doc::f_credit_memo; }

// What came back stands with its signs turned: typed into again, it would leave.
bool Invoice::stays_as_filed()
{
    if (!is_seed_credit()) return false;
    message(MSGF_TIMED, "A filed credit stays as it is. Void it, and enter another one.");
    return true;
}

// ---- Orders

const OpenOrder& Invoice::open_orders() const
{
    static constexpr OpenOrder seed_orders = {so::file, so::quantity, so::unit_price, 0, 0, so::customer};
    return own_.sells_seed ? seed_orders : sales_orders;
}

bool Invoice::ship_seed_order(DMA address, MMD* invoice) const
{
    if (!address) return true;
    if (!seed::ship_from_order(dbcur, address, filed_seed_, invoice)) return false;
    const Record order(invoice ? rcredf(dbcur, address, so::file) : nullptr);
    if (order && !(fixget<u16>(order, so::status) & so::f_closed)) tell_backordered();
    return true;
}

// By whatever name it was ordered, and for another lot if need be.
std::optional<seed::SeedPrice> Invoice::agreed_price(u16 line, const Seed& seed, const Measure& in) const
{
    namespace si = rec::seed_si;
    // Lots of which it says nothing share what it says of any lot.
    const auto above_in = [&](MMD* agreed, u16 lots) {
        const std::set<DMA> named = agreed ? seed::links_in(agreed, lots) : std::set<DMA>();
        const auto own = [&](DMA lot) { return named.contains(lot) ? lot : 0; };
        u16 above = 0;
        for (u16 other = 1; other < line; ++other) {
            const Seed one = seed_at(other);
            above += one.variety == seed.variety && own(one.lot) == own(seed.lot);
        }
        return above;
    };
    // What was agreed for any lot is more his than another's, and more so under the same name and in the same bags.
    const auto fits = [&](const Seed& agreed, const Measure& of) {
        if (!seed::is_same_variety(dbcur, agreed.variety, seed.variety)) return 0;
        const bool is_as_agreed = agreed.variety == seed.variety && of.unit == in.unit &&
                                  seed::parted(of.package).package == seed::parted(in.package).package;
        if (agreed.lot && agreed.lot != seed.lot) return 1 + is_as_agreed;
        return 3 + (agreed.lot == seed.lot) + 2 * is_as_agreed;
    };
    const std::optional<Paid> paid = paid_for(above_in(credited().record, si::lot), [&](MMD* invoice, u16 at) {
        return fits({rlget(invoice, si::variety, at), rlget(invoice, si::lot, at)},
                    seed::measure_in(invoice, si::unit, si::package, at));
    });
    if (paid) {
        const Record invoice(rcredf(dbcur, rlget(nullptr, p_.p_TO, 1), si::file));
        return seed::SeedPrice{paid->price,
                               seed::measure_in(invoice, si::unit, si::package, paid->line),
                               paid->taxable,
                               paid->income,
                               true,
                               rlget(invoice, si::lot, paid->line) == seed.lot,
                               i64(quantity_in(fdget(invoice, si::quantity, paid->line)))};
    }
    const Record order = order_named(rlget(nullptr, p_.p_SO, 0));
    const u16 found = line_behind(order ? rllin(order, so::variety) : u16(0), above_in(order, so::lot), [&](u16 at) {
        const int own = fits({rlget(order, so::variety, at), rlget(order, so::lot, at)}, seed::ordered_in(order, at));
        return own ? 2 * own + (quantity_in(fdget(order, so::quantity, at)) != 0) : 0;  // rather what is still to go
    });
    const bool is_his = order && rlget(order, so::customer, 1) == rlget(nullptr, p_.p_NM, 0);
    if (!is_his || !found || is_blank(fdget(order, so::unit_price, found))) return {};
    return seed::SeedPrice{filed_price(fdget(order, so::unit_price, found)),
                           seed::ordered_in(order, found),
                           char(fdget(order, so::taxable, found)[0]),
                           {krt_link_on_file(order, so::account, found), rlget(order, so::pc1, found)}};
}

// Of other goods it is told, too: who doesn't name the order has sent its seed, and the next one sends it again.
std::string Invoice::told_of_seed_order() const
{
    std::string told;
    const std::set<DMA> sold = seed::links_in(nullptr, p_.p_IN);
    const DMA party = sold.empty() ? 0 : rlget(nullptr, p_.p_NM, 0);
    constexpr u16 state = 1, over = so::f_void | so::f_closed | so::f_quote;
    for (Walk his(dbcur, party ? gbl->soix2[dbcur] : nullptr, party); const DMA at : his) {
        const Record order(his.column<u16>(state) & over ? nullptr : rcredf(dbcur, at, so::file));
        if (order) told = seed::told_if_open(dbcur, order, so::variety, so::quantity, sold);
        if (!told.empty()) break;
    }
    return told;
}

bool Invoice::may_bill_seed(MMD* order) const
{
    constexpr u16 ended = so::f_void | so::f_closed | so::f_quote;
    const DMA party = rlget(nullptr, p_.p_NM, 0);
    return order && !is_order_hidden(order) && !(fixget<u16>(order, so::status) & ended) &&
           (!party || rlget(order, so::customer, 1) == party);
}

DMA Invoice::choose_seed_order()
{
    PickList list(pws, {{"Order", COL_ID, 80}, {"Date", COL_DATE, 70}, {"Customer", COL_TEXT, 200}});
    const DMA party = rlget(nullptr, p_.p_NM, 0);
    for (Walk orders = party ? Walk(dbcur, gbl->soix2[dbcur], party) : Walk(dbcur, gbl->soix2[dbcur]);
         const DMA at : orders) {
        if (const Record order(rcredf(dbcur, at, gbl->sofile[dbcur])); may_bill_seed(order))
            list.add(at, {fdget(order, so::number, 1), short_date(fixget<u16>(order, so::date)).c_str(),
                          linked_name(dbcur, order, so::customer).c_str()});
        if (list.user_is_done()) break;
    }
    return list.empty() ? 0 : list.choice();
}

void Invoice::enter_seed_order()
{
    if (change_refused(*this)) return;
    const bool wants_list = take_star(pws);
    std::string typed(ctext(ucl(pws->G_kout)).line());
    std::erase_if(typed, [](char c) { return c == ' ' || c == '*'; });
    const DMA before = rlget(nullptr, p_.p_SO, 0), party = rlget(nullptr, p_.p_NM, 0);
    set_link(p_.p_SO, 0, "", 0);
    const std::vector<UsualLine> usual = usual_lines();  // what another order had agreed on stays with its lines
    if (typed.empty() && !wants_list) return;
    const DMA found = wants_list ? choose_seed_order() : numbered_as(dbcur, gbl->soix1[dbcur], typed.c_str(), 0, 0);
    const Record order = order_named(found);
    if (!may_bill_seed(order)) {
        if (!wants_list)
            message(MSGF_TIMED, order && !is_order_hidden(order) ? "This order is closed, or another customer's"
                                                                 : "Order not found");
        return keep_order(pws, p_.p_SO, before);
    }
    if (!party && !adopt_customer(order)) return keep_order(pws, p_.p_SO, before);
    set_link(p_.p_SO, 0, fdget(order, so::number, 1), found);
    const DMA other = before ? before : own_.lines_of;
    if (other != found) forget_order_head(other);
    const bool takes_lines = brings_lines(order, fdget(order, so::number, 1), own_.lines_of);
    take_seed_head(order, other);
    own_.order_as_taken = still_to_come(Record(rcredf(dbcur, found, so::file)), open_orders());
    if (takes_lines) {
        take_seed_lines(order);
        tax_as_ordered(rlget(order, so::ship_to, 1));
    } else {
        read_tax_of_place();
        price_usual_lines(usual);  // as it was agreed
        for (u16 line = 1; line <= usual.size() && own_.terms.taxable != 'N'; ++line)
            if (usual[line - 1u].tax) take_agreed_tax(line, agreed_price(line, seed_at(line), measure_at(line)));
    }
    show_total();
}

void Invoice::take_seed_head(MMD* order, DMA former)
{
    const auto stays = [&](u16 prompt_number) { return stays_beside(*this, order, former, prompt_number); };
    const std::string terms = text_in(order, so::terms);
    if (!terms.empty() && !stays(p_.p_TR) && !is_settled_beside(*this, p_.p_TR, former)) agree_on(terms);
    if (const std::string number = text_in(order, so::customer_po); number.size() > 1 && !stays(p_.p_PO))
        set(p_.p_PO, number.c_str() + (number[0] == ','));
    if (!stays(p_.p_SV)) set(p_.p_SV, fdget(order, so::ship_via, 1));
    for (const auto& [prompt_number, relation] : {std::pair{p_.p_ST, so::ship_to}, {p_.p_SM, so::salesman}})
        if (const Record name = linked(dbcur, order, u16(relation));
            name && on_screen(prompt_number) && !stays(prompt_number))
            set_name(prompt_number, 0, name);
    const GL owed{krt_link_on_file(order, so::receivable, 1), rlget(order, so::receivable, 2)};
    if (owed.gl && !stays(p_.p_TN)) set_account(p_.p_TN, 0, owed);
}

// What is still to go, as it was agreed. Freight and the like go with the first of the seed, words with that above them.
void Invoice::take_seed_lines(MMD* order)
{
    u16 line = lines();
    const u16 last = std::max({rllin(order, so::variety), fdlin(order, so::unit_price), fdlin(order, so::description)});
    bool goes = false;
    for (u16 from = 1; from <= last; ++from)
        goes |= rlget(order, so::variety, from) && quantity_in(fdget(order, so::quantity, from)) > 0;
    for (u16 from = 1; from <= last; ++from) {
        const Seed seed{rlget(order, so::variety, from), krt_link_on_file(order, so::lot, from)};
        const uchar* const count = fdget(order, so::quantity, from);
        const bool is_charge = !seed.variety && !is_blank(fdget(order, so::unit_price, from));
        const i64 open = quantity_in(count);
        if (seed.variety) goes = open > 0;
        if (const std::string words = text_in(order, so::description, from); !seed.variety && !is_charge) {
            if (goes && !words.empty()) set_line(p_.p_DS, ++line, words.c_str());
            continue;
        }
        if (seed.variety ? open <= 0 : !open) continue;
        ++line;
        for (const u16 column : {p_.p_QO, p_.p_ND})
            if (seed.variety || !is_blank(count)) propose(column, line, quantity_text(open).c_str());
        if (seed.variety) {
            set_link(p_.p_IN, line, seed::seed_text(dbcur, seed).c_str(), seed.variety);
            rlput(nullptr, u16(p_.p_IN + 1), line, seed.lot);
            place_seed(line, seed);
            warn_of_lot(seed.lot);  // since it was ordered
        }
        const std::pair<u16, int> agreed[] = {
            {p_.p_DS, so::description}, {p_.p_UM, so::unit}, {p_.p_HP, so::package}, {p_.p_TX, so::taxable}};
        for (const auto& [column, field] : agreed)
            if (const std::string text = text_in(order, field, from); on_screen(column) && !text.empty())
                set_line(column, line, text.c_str());
        const GL sale{krt_link_on_file(order, so::account, from), rlget(order, so::pc1, from)};
        if (sale.gl) put_sale(line, sale);
        put_price(line, filed_price(fdget(order, so::unit_price, from)));
        show_amount(line);
        give_defaults(line);
    }
}

// ---- Hay

void Invoice::show_stacks()
{
    for (u16 line = 1; on_screen(p_.p_SK) && line <= rllin(own_.record, rec::hay_si::stack); ++line)
        if (const Record stack = linked(dbcur, own_.record, rec::hay_si::stack, line))
            set_link(p_.p_SK, line, fdget(stack, rec::stack::number, 1), stack->MMD_RCD->RCD_mlDMA);
}

void Invoice::store_stacks()
{
    if (!on_screen(p_.p_SK)) return;
    empty_relation(own_.record, rec::hay_si::stack);
    for (u16 line = 1; line <= rllin(nullptr, p_.p_SK); ++line)
        if (const DMA stack = rlget(nullptr, p_.p_SK, line)) rlput(own_.record, rec::hay_si::stack, line, stack);
}

void Invoice::enter_stack()
{
    if (is_looked_for(*this) || enters_nothing(pws) || change_refused(*this)) return;
    Record stack;
    trade::enter_stack(*this, {}, stack);
}

}  // namespace bloominvoice
