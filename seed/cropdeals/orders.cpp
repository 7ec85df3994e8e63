// Orders and grower contracts of each year, as the contract of several seasons shows them.
#include "cropdeals.h"
#include "../../document/desk.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "../../trade/seed/seed_orders.h"
#include "../../trade/seed/varieties.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace cropdeals
{

using namespace document;
using trade::quantity_in;
using trade::quantity_text;
namespace pc = rec::pcontract;
namespace po = rec::seed_po;

// One order can have lines under several contracts, and a single matching line is enough. A
// contract with address 0 is named by none: without that test it would match each line that has no
// contract.
static bool names(MMD* order, DMA contract)
{
    for (u16 line = 1; contract && line <= rllin(order, po::pcontract); ++line)
        if (rlget(order, po::pcontract, line) == contract) return true;
    return false;
}

// Nothing comes of it, so its season may have another one.
static bool is_void(u16 dbcur, DMA address)
{
    // A link that leads to no record gives false, so such a line still counts: sum_up_orders adds
    // its figures, and next_season takes its season as made.
    const Record order(rcredf(dbcur, address, po::file));
    return order && CheckFlagString(fdget(order, po::codes, 1), "0");
}

// Each order once, in the order of first appearance. show_orders gives an order a row for each of
// its lines under this contract, so the column can hold the same link twice; read back with the
// repeats, two rows would become four at the next showing.
std::vector<DMA> Contract::orders_shown() const
{
    std::vector<DMA> orders;
    for (u16 line = 1; line <= rllin(nullptr, p_.p_PO); ++line)
        if (const DMA order = rlget(nullptr, p_.p_PO, line); order && std::ranges::find(orders, order) == orders.end())
            orders.push_back(order);
    return orders;
}

// Rebuilds the order columns from the records, not from what the screen says. To add an order,
// link it in p_PO first and then pass orders_shown(). An order whose record is not found loses its
// row.
void Contract::show_orders(const std::vector<DMA>& orders)
{
    struct Line {
        std::string season, land, acres, price, ordered, open, number;
        DMA order;
        bool is_closed;
    };
    std::vector<Line> lines;
    for (const DMA address : orders) {
        const Record order(rcredf(dbcur, address, po::file));
        if (!order) continue;
        // An order that names this contract shows the lines that do. One just typed may not name
        // it yet, and then its first line stands for it.
        const bool is_named = names(order, own_.address);
        const Measure here = seed::measure_in(nullptr, p_.p_UM, p_.p_HP, 1);  // others may have ordered in bags
        const auto seed_on = [&](u16 line) {
            return Seed{rlget(order, po::variety, line), rlget(order, po::lot, line)};
        };
        const auto ordered_in = [&](u16 line) { return seed::order_measure(order, line); };
        // Quantities count ten-thousandths, so 2500 units are held as 25000000 and shown as 2500.
        // They are first converted from the measure of the order's line to that of the contract's
        // first line. A blank stays blank and does not become 0.
        const auto whole_units = [&](int field, u16 line) {
            const uchar* const text = fdget(order, field, line);
            const i64 quantity = counted_in(seed_on(line), quantity_in(text), ordered_in(line), here);
            return is_blank(text) ? "" : std::to_string(share(quantity, 1, 10000));
        };
        // A price that cannot be converted to the contract's measure shows as zero; a blank one
        // stays blank.
        const auto price = [&](u16 line) {
            const uchar* const text = fdget(order, po::unit_cost, line);
            const auto one = cost_in(seed_on(line), UnitPrice(s8btd(text)), ordered_in(line), here);
            return is_blank(text) ? "" : std::to_string(one.value_or(UnitPrice()));
        };
        // The lower bound of 1 gives an order without any contract link its one pass, and so its
        // row.
        for (u16 line = 1; line <= std::max(rllin(order, po::pcontract), u16(1)); ++line)
            if (!is_named ? line == 1 : rlget(order, po::pcontract, line) == own_.address)
                lines.push_back({text_in(order, po::crop_year), text_in(order, po::land_number, line),
                                 text_in(order, po::acres, line), price(line), whole_units(po::ordered, line),
                                 whole_units(po::open_quantity, line), text_in(order, po::number), address,
                                 bool(CheckFlagString(fdget(order, po::codes, 1), "0,1"))});
    }
    // Years are compared as text, which sorts them rightly while they have the same number of
    // digits. Rows of one season keep the order in which their orders were given.
    std::ranges::stable_sort(lines, {}, &Line::season);
    // Clearing comes first because there may be fewer rows than before, and old ones would remain
    // below. p_PO holds links beside its text, and these have to be emptied as well.
    for (const u16 column : {p_.p_PO, p_.p_SE, p_.p_FI, p_.p_AR, p_.p_PP, p_.p_PQ, p_.p_CL, p_.p_AP, p_.p_AQ}) {
        fdput(nullptr, column, 0, "");
        if (column == p_.p_PO) empty_relation(nullptr, column);
    }
    u16 at = 0;
    for (const Line& one : lines) {
        set_link(p_.p_PO, ++at, one.number.c_str(), one.order);
        for (const auto& [column, text] : {std::pair{p_.p_SE, &one.season},
                                           {p_.p_FI, &one.land},
                                           {p_.p_AR, &one.acres},
                                           {p_.p_PP, &one.price},
                                           {p_.p_PQ, &one.ordered},
                                           {p_.p_AP, &one.price},
                                           {p_.p_AQ, &one.open}})
            set_line(column, at, text->c_str());
        if (one.is_closed) set_line(p_.p_CL, at, "Y");
    }
    // The sums are read back from the columns, so this has to follow the last row written.
    sum_up_orders();
}

// Adds up the rows on screen by season, in the contract's measure. The season gets its entry
// before the void test, so a void order adds nothing but still shows its year: 40 acres and a void
// 60 for 2026 give 40, and a year with a void order alone gives zeros.
void Contract::sum_up_orders()
{
    struct Sum {
        i64 acres = 0, ordered = 0, open = 0;
    };
    std::map<std::string, Sum> seasons;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_PO); ++line) {
        Sum& sum = seasons[text_in(nullptr, p_.p_SE, line)];
        if (is_void(dbcur, rlget(nullptr, p_.p_PO, line))) continue;
        if (!is_blank(text_of(p_.p_AR, line))) sum.acres += quantity_in(text_of(p_.p_AR, line));
        sum.ordered += s8btd(text_of(p_.p_PQ, line));
        sum.open += s8btd(text_of(p_.p_AQ, line));
    }
    for (const u16 column : {p_.p_T1, p_.p_T2, p_.p_T3, p_.p_T4}) fdput(nullptr, column, 0, "");
    u16 at = 0;
    for (const auto& [season, sum] : seasons) {
        set_line(p_.p_T1, ++at, season.c_str());
        set_line(p_.p_T2, at, quantity_text(sum.acres).c_str());
        set_line(p_.p_T3, at, std::to_string(sum.ordered).c_str());
        set_line(p_.p_T4, at, std::to_string(sum.open).c_str());
    }
}

// Makes two lists of growers comparable. Lines of one name add up, so 30 and 20 for him equal a
// single 50, and the order of the lines does not matter.
static std::map<DMA, i64> shares_of(const std::vector<seed::GrowerShare>& growers)
{
    std::map<DMA, i64> shares;
    for (const seed::GrowerShare& one : growers) shares[one.name] += one.share;
    if (shares.size() == 1) shares.begin()->second = 0;  // all of it, whether he says so or not
    return shares;
}

static std::string price_agreed(MMD* contract, int years, int prices, const std::string& season)
{
    for (u16 line = 1; line <= fdlin(contract, prices); ++line)
        if (text_in(contract, years, line) == season && !is_blank(fdget(contract, prices, line)))
            return text_in(contract, prices, line);
    return text_in(contract, prices);
}

// Growers are paid by the contract of their season, as this one was when that was made.
std::string Contract::orders_left_behind() const
{
    // There must be a filed contract to compare with, and both columns on screen. A column that
    // the screen lacks would read as blank and look like a change.
    if (!own_.record || !on_screen(p_.p_UP) || !on_screen(p_.p_PA)) return "";
    const std::map<DMA, i64> shares = shares_of(seed::growers_typed(growers()));
    const bool are_shared_anew = shares != shares_of(seed::growers_on(own_.record, seed::production_growers));
    const Seed seed{rlget(nullptr, p_.p_VA, 0), 0};
    const Measure here = seed::measure_in(nullptr, p_.p_UM, p_.p_HP, 1);
    std::set<std::string> orders;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_SE); ++line) {
        const Record order(rcredf(dbcur, rlget(nullptr, p_.p_PO, line), po::file));
        if (!order || CheckFlagString(fdget(order, po::codes, 1), "0")) continue;
        const std::string season = text_in(nullptr, p_.p_SE, line),
                          words = price_agreed(nullptr, p_.p_YR, p_.p_UP, season);
        const auto [price, in] = seed::price_said(words, here);
        // Two things must hold: the price was changed since filing, and the order does not have
        // the new one. With 0.40 filed and 0.45 typed, an order at 0.40 is told and one at 0.45 is
        // not. An order that had a price of its own stays unmentioned while the contract's price
        // is left alone. p_PP is already in the contract's measure, as show_orders converted it.
        const bool has_other_price = words != price_agreed(own_.record, pc::season, pc::price, season) &&
                                     cost_in(seed, price, in, here) != price_at(p_.p_PP, line);
        if (has_other_price || (are_shared_anew && shares != shares_of(seed::growers_on(order))))
            orders.insert(text_in(order, po::number));
    }
    std::string all;
    for (const std::string& order : orders) all += (all.empty() ? "" : ", ") + order;
    return all.empty() ? ""
                       : "Already made, and paid by the price and shares there: " + all +
                             ".\rIf the new ones are for that, too, type them there.";
}

// ---- Typing one

DMA Contract::choose_order()
{
    // Offers the orders of the first grower, without those already on screen and those with flag 0
    // or 1, which show_orders marks with Y.
    PickList list(pws, {{"Order", COL_ID, 75}, {"Date", COL_DATE, 60}, {"Description", COL_TEXT, 200}}, 24);
    const std::vector<DMA> shown = orders_shown();
    reset_ctrlc();
    for (Walk his(dbcur, gbl->poix2[dbcur], rlget(nullptr, p_.p_NM, 1)); const DMA address : his) {
        if (ctrlc() || list.user_is_done()) break;
        const Record order(rcredf(dbcur, address, po::file));
        if (!order || CheckFlagString(fdget(order, po::codes, 1), "0,1") ||
            std::ranges::find(shown, address) != shown.end())
            continue;
        list.add(address, {fdget(order, po::number, 1), short_date(fixget<u16>(order, po::date)).c_str(),
                           fdget(order, po::description, 1)});
    }
    if (!list.empty()) return list.choice();
    message(MSGF_NOTE, "Grower has no open orders");
    return 0;
}

// Checks the grower and the variety before it fills in either, so a refused order leaves the
// contract as it was. An empty grower or variety is no conflict and is taken from the order: on a
// contract of A an order of B is refused, on one without a grower it brings B.
bool Contract::suits(MMD* order)
{
    const DMA his = rlget(order, po::vendor, 1), ours = rlget(nullptr, p_.p_NM, 1);
    if (ours && ours != his) {
        message(MSGF_TIMED, "Purchase contract does not belong to grower");
        return false;
    }
    const std::set<DMA> its = seed::links_in(order, po::variety);
    const DMA variety = rlget(nullptr, p_.p_VA, 1);
    // The variety may stand on any line of the order.
    if (variety && std::ranges::none_of(its, [&](DMA one) { return seed::is_same_variety(dbcur, one, variety); })) {
        message(MSGF_TIMED, "Purchase contract does not contain this variety");
        return false;
    }
    if (const Record name = linked(dbcur, order, po::vendor); name && !ours) {
        bring_name(p_.p_NM, 1, name, rec::name::vendor);
        take_grower(1, his, 0);
    }
    if (!variety && !its.empty()) seed::show_variety(p_.p_VA, linked(dbcur, order, po::variety));
    return true;
}

void Contract::enter_order()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return void(begin_change(*this));
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    // The link goes before anything is looked up, so orders_shown no longer finds the former order
    // here. If the line was emptied, the redraw then closes the gap.
    rlput(nullptr, p_.p_PO, line, 0);
    if (typed.empty()) return show_orders(orders_shown());
    const bool is_list = typed.ends_with('*');
    const DMA found = is_list ? choose_order() : find_text(dbcur, gbl->poix1[dbcur], typed.c_str());
    const Record order(rcredf(dbcur, found, po::file));
    // After the list there is no "Order not found": either choose_order has said why there is
    // none, or the user picked nothing.
    if (!order || !suits(order)) {
        if (!order && !is_list) message(MSGF_TIMED, "Order not found");
        set_line(p_.p_PO, line, "");
        return go_to(pws, p_.p_PO, line);
    }
    // orders_shown reads the links, so the new one must stand there before the redraw.
    rlput(nullptr, p_.p_PO, line, found);
    show_orders(orders_shown());
}

// Each order says under which contract a line of it stands, and lists itself here when it is filed.
void Contract::store_orders(MMD* contract) const
{
    // The record's links and the typed ones are gathered before the relation is emptied. Each is
    // then checked against the order itself, so one that has dropped this contract goes, and one
    // typed here is kept if a line of it already names the contract.
    std::vector<DMA> orders;
    for (u16 line = 1; line <= rllin(contract, pc::orders); ++line) orders.push_back(rlget(contract, pc::orders, line));
    for (const DMA typed : orders_shown())
        if (std::ranges::find(orders, typed) == orders.end()) orders.push_back(typed);
    empty_relation(contract, pc::orders);
    u16 at = 0;
    for (const DMA address : orders)
        if (names(Record(rcredf(dbcur, address, po::file)), own_.address)) rlput(contract, pc::orders, ++at, address);
}

// ---- The grower contract of a season, from what was agreed for all of them

// Those that have no line of their own are as the first one.
std::string Contract::next_season() const
{
    // The first year without a grower contract, counted from the filed record and not from years
    // just typed. With seasons 2025 to 2027, an order for 2025 and a void one for 2026, it gives
    // 2026. Empty when none is lacking, but also when no season runs at all.
    std::set<std::string> made;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_SE); ++line)
        if (!is_void(dbcur, rlget(nullptr, p_.p_PO, line))) made.insert(text_in(nullptr, p_.p_SE, line));
    for (u16 year = fixget<u16>(own_.record, pc::first_season); seed::runs_in(own_.record, year); ++year)
        if (!made.contains(std::to_string(year))) return std::to_string(year);
    return {};
}

// Fills in the grower contract's own screen with grower, season and this contract's number, and
// files it there. The contract has to be filed first, because the new one refers to it by number
// and the season comes from its record.
void Contract::make_grower_contract()
{
    if (!own_.record || own_.locked)
        return void(message(MSGF_NOTE, "File this contract first. Then the season's is made."));
    const std::string season = next_season(), grower = text_in(nullptr, p_.p_NM);
    // This must be asked before the test for an empty season, which would otherwise tell a
    // contract without seasons that each has its grower contract.
    if (!seasons())
        return void(message(MSGF_NOTE, "No season is agreed yet. Type its year, acres and pounds, and file it."));
    if (season.empty()) return void(message(MSGF_NOTE, "Each season has its grower contract"));
    std::string made, why;
    {
        // The block ends the desk before PutPWS brings back this contract's own PWS and refresh
        // redraws it.
        Desk desk("GROWER CONTRACT");
        if (!desk.is_open()) return;
        desk.enter(desk.labelled("NM"), 1, grower.c_str());
        desk.enter(desk.labelled("PY"), 1, season.c_str());
        desk.enter(desk.labelled("PD"), 1, text_in(own_.record, pc::number).c_str());
        // The number is read before filing and emptied if filing fails, so made also tells which
        // message to show. Reasons are gathered both before and after the attempt.
        made = desk.text(desk.labelled("PO"));
        why = desk.why();
        if (!desk.file()) {
            why += desk.why();
            made.clear();
        }
    }
    PutPWS(pws);
    refresh();
    message(MSGF_NOTE, made.empty() ? ("The grower contract is not filed.\r" + why).c_str()
                                    : ("Grower contract " + made + " is made for " + season + ".").c_str());
}

}  // namespace cropdeals
