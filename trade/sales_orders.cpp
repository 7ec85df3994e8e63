// Quotes and sales orders in lists, and by the number under which the customer has ordered.
#include "sales_orders.h"
#include "delivered.h"
#include "layouts.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/so.h"

namespace trade
{

// Serves the screens that work on the sales order file, and ties sales orders to the purchase
// orders made for them. A customer's own order number enters through enter_customer_order, which
// either lists candidates with choose or looks for the exact number with found_under, and then
// opens what was found. Both go by the CustomerOrders they are given, which names the index, the
// layout of its keys and the balance to show. The purchase orders are tied to a sale by their
// number alone, the sale's number, a dash and the nursery's ID, so the functions at the end build
// that number or take it apart.
void show_sources(u16 dbcur, MMD* filed, SourceColumns columns)
{
    // A line that links to no record is passed over, so whatever its column holds already stays
    // there.
    for (const auto& [column, relation] : columns)
        for (u16 line = 1; on_screen(column) && line <= rllin(filed, relation); ++line)
            if (const Record source = linked(dbcur, filed, relation, line)) set_name(column, line, source);
}

void store_sources(MMD* document, SourceColumns columns)
{
    // A column that is not on this screen must be skipped before its relation is emptied, or
    // saving from a layout without it would wipe the links already stored. The others are emptied
    // first, so that a source cleared on the screen goes from the record too. Each is put back
    // under its own line number, where show_sources looks for it.
    for (const auto& [column, relation] : columns) {
        if (!on_screen(column)) continue;
        empty_relation(document, relation);
        for (u16 line = 1; line <= rllin(nullptr, column); ++line)
            if (const DMA source = rlget(nullptr, column, line)) rlput(document, relation, line, source);
    }
}

// The columns must keep the order in which list_sales_order adds its values.
PickList list_of_sales_orders(PWS* pws, const char* number_title)
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {number_title, COL_ID, 70},
                          {"Name", COL_TEXT, 150},
                          {"Description", COL_TEXT, 180},
                          {"Amount", COL_MONEY, 100}});
}

i64 total_with_tax(const Kept& m, MMD* filed)
{
    const SalesTotals totals = filed_totals(filed);
    // No customer record is passed to read, since only the tax rate is wanted here. That rate
    // comes from the customer's terms and not from the order.
    SalesTerms terms{};
    terms.read(m.dbcur, rlget(filed, rec::so::customer, 1), nullptr);
    return totals.sum + totals.tax(terms.tax_rate);
}

void list_sales_order(const Kept& m, PickList& list, DMA address, MMD* filed)
{
    const DocumentSlots& at = document_slots(m.dbcur, rec::so::file);
    std::string whom = linked_name(m.dbcur, filed, rec::so::customer);
    // An order that is linked to no customer is listed by the address written in it.
    if (whom.empty()) whom = text_in(filed, at.address);
    list.add(address, {short_date(fixget<u16>(filed, rec::so::date)).c_str(), fdget(filed, rec::so::number, 1),
                       whom.c_str(), fdget(filed, at.description, 1), listed_amount(total_with_tax(m, filed)).c_str()});
}

namespace
{

bool may_be_shown(const Kept& m, MMD* filed, OfFile shown)
{
    // Only the bits under the mask count. If mask and state were both 4, a status of 5 would be
    // the screen's own and a status of 1 would not. OfFile::all lifts this test, but never the one
    // for hidden records.
    const bool is_own = (m.kind.status.of(filed) & m.kind.state_mask) == m.kind.state;
    return (is_own || shown == OfFile::all) && !m.is_hidden(filed);
}

// What he ordered under numbers that begin so and is not yet done.
DMA choose(Kept& m, const uchar* wanted, const CustomerOrders& orders)
{
    const DMA party = rlget(nullptr, m.pmt.p_NM, 0);
    if (!party) {
        message(MSGF_NOTE | MSGF_LOG, "Customer must be specified");
        return 0;
    }
    PickList list(m.pws, {{"Date", COL_DATE, 70},
                          {orders.number_title, COL_ID, 90},
                          {"Description", COL_TEXT, 220},
                          {"Balance", COL_MONEY, 100}});
    uchar key[260] = {}, begins[21] = {};
    // open_first serves as an offset here: 0 when the key is the number alone, 1 when a byte that
    // tells open from done stands before it. That byte stays 0, so the walk starts among the open
    // ones.
    uchar* const number = key + orders.open_first;
    keytext(wanted, begins, 20);
    std::memcpy(number, begins, 20);
    // Only this many characters are compared. For "AB*" that is 2, so AB1 and AB7 are taken and AC
    // ends the walk; for "*" alone it is 0 and every number fits.
    const size_t length = std::strlen(reinterpret_cast<char*>(begins));
    MMD* const by_number = (gbl->*orders.index)[m.dbcur];
    for (DMA at = ixbest(m.dbcur, by_number, key); at; at = ixstep(m.dbcur, by_number, key, 1)) {
        // The done ones sort behind all open ones, so the first of them ends the walk, as does the
        // first number that begins otherwise. Records that merely don't suit are passed over
        // further down, since suitable ones may follow.
        const bool is_done = orders.open_first && key[0];
        if (is_done || std::memcmp(number, begins, length) || list.user_is_done()) break;
        const Record record(rcredf(m.dbcur, at, m.file()));
        if (!record || !may_be_shown(m, record, orders.shown)) continue;
        const Record beside = m.beside(record);
        const Filed filed{record, beside};
        // The balance is asked for only if the order is this customer's. No value means that it is
        // not to be listed, which is not the same as a balance of 0.
        const std::optional<i64> balance = m.party_of(filed) == party ? orders.balance(filed) : std::nullopt;
        if (balance)
            list.add(
                at, {short_date(m.date_of(filed)).c_str(), fdget(record, m.kind.number, 1),
                     fdget(record, document_slots(m.dbcur, m.file()).description, 1), listed_amount(*balance).c_str()});
    }
    if (!list.empty()) return list.choice();
    message(MSGF_TIMED, "No unpaid orders");
    return 0;
}

DMA found_under(const Kept& m, ctext typed, const CustomerOrders& orders)
{
    MMD* const by_number = (gbl->*orders.index)[m.dbcur];
    const auto first = [&](Walk&& same) -> DMA {
        for (const DMA at : same) {
            // The record now on the screen is not read, so its own number doesn't count as used
            // already.
            const Record filed(at == m.block.address ? nullptr : rcredf(m.dbcur, at, m.file()));
            if (filed && may_be_shown(m, filed, orders.shown)) return at;
        }
        return 0;
    };
    // Where the keys begin with the open or done byte, the same number can stand in two places.
    // The open ones are tried first, and a done one is the answer only if there is none.
    if (!orders.open_first) return first({m.dbcur, by_number, typed});
    const DMA open = first({m.dbcur, by_number, uchar(0), typed});
    return open ? open : first({m.dbcur, by_number, uchar(1), typed});
}

}  // namespace

CustomerOrders sales_orders_by_number(const char* number_title, OfFile shown)
{
    // This must capture nothing, because CustomerOrders holds a plain function pointer. The sum is
    // without tax, unlike that of list_sales_order.
    const auto sum = [](const Filed& order) {
        const bool is_done =
            document_status(get_thread_dbcur(), order.document) & (rec::so::f_void | rec::so::f_closed);
        return is_done ? std::nullopt : std::optional(filed_totals(order.document).sum);
    };
    // The two indexes differ in their keys: only soix4 begins with the open or done byte, so index
    // and open_first must be changed together.
    const bool sells_seed = DatabaseIsSeedCompany();
    return {sells_seed ? &GBL::soix5 : &GBL::soix4, !sells_seed, number_title, sum, shown};
}

void enter_customer_order(Kept& m, const CustomerOrders& orders)
{
    PWS* const pws = m.pws;
    if (is_looked_for(m) || leads_elsewhere(pws)) return;
    take_star(pws);
    uchar typed[22];
    rmvled(cpn(pws->G_kout, typed, 20));
    if (is_blank(typed)) return;
    const u16 prompt_number = pws->G_prompt;
    DMA found = 0;
    // srhc counts from 1 and gives 0 for none. In "AB*" the star is at 3, so typed[2] is cut and
    // "AB" is left; whatever follows the star is dropped too.
    if (const int star = srhc(typed, '*')) {
        typed[star - 1] = 0;
        set_line(prompt_number, 1, pws->G_old_kout);  // the star is none of his numbers
        found = choose(m, typed, orders);
        if (!found) return go_to(pws, prompt_number);
    } else {
        found = found_under(m, typed, orders);
        // A number that is new, or one the user doesn't care to examine, simply stays as typed.
        // The question warns and forbids nothing.
        if (!found || !noyes(MSGF_BOX | MSGF_QUESTION,
                             "Customer PO number has been used.\xFE"
                             "Examine it."))
            return;
    }
    // Opening the other record replaces what is on the screen, so the user is asked before typed
    // work is lost.
    if (something_typed(m, prompt_number) && !user_abandons()) return;
    open(m, found);
}

// Behind it stands the nursery's ID.
std::string sale_behind(const std::string& purchase_order)
{
    // The cut is at the last dash, so that a sale's number may contain dashes itself: "DV-7-01"
    // gives "DV-7". Without a dash rfind finds nothing and the whole number comes back, which the
    // other sale_behind relies on.
    return purchase_order.substr(0, purchase_order.rfind('-'));
}

DMA sale_behind(u16 dbcur, MMD* purchase_order)
{
    const std::string number = text_in(purchase_order, rec::item_po::number), sale = sale_behind(number);
    // An unchanged number had no dash, so no sale stands behind it.
    return sale == number ? 0 : numbered_as(dbcur, gbl->soix1[dbcur], sale.c_str(), rec::item_so::f_quote, 0);
}

// By the ID that the nursery had then. Somebody else's order is no nursery's.
static bool is_numbered_after(u16 dbcur, const std::string& id, DMA nursery)
{
    // An ID that nobody bears any more is accepted, since the nursery may have been given another
    // since. One that now belongs to somebody else is not.
    const DMA called = find_text(dbcur, gbl->nameix1[dbcur], id.c_str());
    return !id.empty() && (!called || called == nursery);
}

std::vector<DMA> orders_at_nurseries(u16 dbcur, const std::string& sales_order)
{
    std::vector<DMA> all;
    uchar key[64] = {};
    keytext((sales_order + "-").c_str(), key, 20);
    // A copy is needed, because ixstep overwrites key with each entry it finds. The dash is part
    // of it, so that DV1001 doesn't pick up the orders of DV10012.
    const std::string beginning(reinterpret_cast<char*>(key));
    MMD* const index = gbl->poix1[dbcur];
    for (DMA at = ixstep(dbcur, index, key, 0); at && !std::memcmp(key, beginning.data(), beginning.size());
         at = ixstep(dbcur, index, key, 1)) {
        const Record order(rcred(dbcur, at)), nursery(order ? linked(dbcur, order, rec::item_po::vendor) : Record());
        const std::string number = text_in(order, rec::item_po::number);
        if (nursery && !(fixget<u16>(order, rec::item_po::status) & rec::item_po::f_void) &&
            is_numbered_after(dbcur, number.substr(sales_order.size() + 1), nursery->MMD_RCD->RCD_mlDMA))
            all.push_back(at);
    }
    return all;
}

std::string bills_of_order(u16 dbcur, DMA purchase_order, bool also_paid)
{
    // These flags keep a bill out. Asking for the paid ones too merely takes f_paid from the set;
    // void bills and memos stay out either way.
    const int others = rec::doc::f_void | rec::doc::f_memo | (also_paid ? 0 : rec::doc::f_paid);
    std::string numbers;
    for (Walk bills(dbcur, gbl->piix5[dbcur], purchase_order); const DMA at : bills)
        if (const Record bill(rcred(dbcur, at)); bill && !(fixget<u16>(bill, rec::item_pi::status) & others))
            numbers += (numbers.empty() ? "" : ", ") + text_in(bill, rec::item_pi::number);
    return numbers;
}

std::string order_at_nursery(u16 dbcur, const std::string& sales_order, DMA nursery)
{
    const std::string usual = sales_order + "-" + text_in(Record(rcred(dbcur, nursery)), rec::name::id);
    // The number made with the present ID is tried first. If the nursery's ID was 01 and is now
    // 07, DV1001-07 is not on file, and the search by vendor below finds DV1001-01. If that fails
    // too, the usual number is returned as the one a new order would get, so a result is no proof
    // that the order exists.
    if (find_text(dbcur, gbl->poix1[dbcur], usual.c_str())) return usual;
    for (const DMA at : orders_at_nurseries(dbcur, sales_order))
        if (const Record order(rcred(dbcur, at)); rlget(order, rec::item_po::vendor, 1) == nursery)
            return text_in(order, rec::item_po::number);
    return usual;
}

std::string unsent_order(u16 dbcur, MMD* order)
{
    if (!order || order->MMD_RCD->RCD_fl != rec::so::file || !srhsn(gbl->G_station_id, "ASI") ||
        fixget<u16>(order, rec::item_so::last_invoice))
        return {};
    const Record company(rcone(dbcur, rec::one::company));
    const std::string own = text_in(company, rec::company::values, rec::company::l_own_id),
                      number = text_in(order, rec::item_so::number);
    std::string untold;
    for (const DMA address : nurseries_of(dbcur, order)) {
        const Record nursery(rcred(dbcur, address));
        // Since order_at_nursery answers even when there is no order, its number must be looked up
        // again here. The company's own ID among the nurseries is passed over.
        if (text_in(nursery, rec::name::id) == own ||
            find_text(dbcur, gbl->poix1[dbcur], order_at_nursery(dbcur, number, address).c_str()))
            continue;
        untold += (untold.empty() ? "" : ", ") + text_in(nursery, rec::name::full_name);
    }
    return untold.empty() ? "" : "Order " + number + " hasn't been sent (F7 there) to " + untold;
}

}  // namespace trade
