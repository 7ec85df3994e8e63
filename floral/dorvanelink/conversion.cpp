#include "conversion.h"
#include <cmath>
#include <set>
#include "../../document/kept.h"
#include "../../document/unit_prices.h"
#include "../../trade/delivered.h"
#include "../../trade/deliveries.h"
#include "../../trade/invoices.h"
#include "../../trade/sales_orders.h"
#include "accounting.h"
#include "entries.h"
#include "partners.h"
#include "rec/doc.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using document::Desk;
using namespace rec;

namespace
{

namespace invoice
{
enum : u16 {
    p_NUMBER = 9,
    p_CUSTOMER = 11,
    p_ORDER = 12,
    p_SHIP_TO = 13,
    p_REFERENCE = 22,
    p_ORDERED = 31,
    p_SHIPPED = 32,
    p_ITEM = 33,
    p_DESCRIPTION = 38,
    p_SHIPPING = 139
};
}

void tell(const std::string& text) { krt_tell_user(text.c_str()); }

bool names(u16 dbcur, DMA name, const char* word) { return srhsn(name_of(dbcur, name).c_str(), word); }

}  // namespace

i64 whole_quantity(const std::string& typed) { return i64(std::llround(sbtof(typed.c_str()))); }

// Called by the order's program when a paper of it was printed; the order is the one it has printed. An invoice's screen
// may call it, too.
void nursery_so_to_si_setup()
{
    if (krt_hearing()) return;  // who works at a Desk begins it himself
    const bool by_key = !cmpbn(krt_pws()->ScreenName, "SI");
    if (!has_role("ASI") && !has_role("NUR")) {
        if (by_key)
            message(MSGF_NOTE | MSGF_TIMED, "This station makes no papers for partners. Its STATION ID says so.");
        return;
    }
    const std::string number = filed_number();
    if (number.empty()) return;
    if (!by_key)
        begin(std::make_unique<Conversion>(number));
    else
        begin(std::make_unique<Conversion>(document::text_in(nullptr, invoice::p_ORDER), number));
}

void Conversion::work()
{
    open_popup("dvn_popup_2");
    if (answer != 'A') return;
    const Turn turn;
    if (!read_order() || !make_invoice()) return;
    if (wants[build] && !labelled.components.empty()) make_boxes();
    if (wants[recipe_list]) print_recipes(false);
    if (wants[recipe_cards]) print_recipes(true);
    const bool as_usual = wants[build] || wants[recipe_list] || wants[recipe_cards];  // loose flowers have no labels
    if (wants[item_labels] && !(as_usual && labelled.components.empty())) print_item_labels(labelled.components);
    if (wants[box_labels] && !(as_usual && labelled.boxes.empty())) print_box_labels(false);
    if (wants[chosen_items]) label_chosen_items();
    if (wants[chosen_boxes] && !labelled.box_label.empty()) {
        chosen.clear();
        open_popup("dvn_popup_4");
        if (!chosen.empty()) print_box_labels(true);
    }
}

bool Conversion::read_order()
{
    to_screen_ = (setting("PRINT TO SCREEN") + " ")[0] == 'Y';
    order_ = sale_numbered(dbcur, order_number);
    const Record order(rcred(dbcur, order_));
    if (!order) return is_at_invoice_;  // one without an order has labels, too
    for (u16 line = 1; line <= fdlin(order, item_so::ordered); ++line)
        if (sbtof(fdget(order, item_so::ordered, line)) != 0 && sbtof(fdget(order, item_so::open, line)) == 0)
            is_invoiced_ = true;
    is_olmstar_ = names(dbcur, rlget(order, item_so::ship_to, 1), "OLMSTAR");
    keeps_invoice_ = wants[file_invoice] || wants[print_invoice] || wants[print_lading] || is_olmstar_;
    return true;
}

void Conversion::enter_order(Desk& desk, const std::string& number)
{
    desk.enter(invoice::p_ORDER, 1, order_number.c_str());
    if (!number.empty()) desk.enter(invoice::p_NUMBER, 1, number.c_str());
    fill(desk);
}

// An invoice that was made anew: its labels are on the boxes already, and packers have scanned them. Boxes of a line that has
// other goods now are missing nowhere.
static bool keep_boxes(u16 dbcur, MMD* earlier, const std::string& number)
{
    if (!earlier || !fdlin(earlier, item_si::box)) return true;
    Record invoice;
    if (!document::hold_other(dbcur, find_text(dbcur, gbl->siix1[dbcur], number.c_str()), invoice) || !invoice)
        return false;
    for (const int field : {item_si::box, item_si::box_packed, item_si::box_shipped, item_si::box_packer})
        fdput(invoice, field, 0, fdget(earlier, field, 0));
    for (u16 n = 1; n <= fdlin(invoice, item_si::box); ++n) {
        const u16 line = u16(std::atoi(document::text_in(invoice, item_si::box, n).c_str()));
        if (rlget(earlier, item_si::item, line) != rlget(invoice, item_si::item, line))
            fdputf(invoice, item_si::box, n, "-");
    }
    return rcwrtd(dbcur, invoice.release()) != 0;
}

// An earlier one goes in the same moment in which the new one comes, under its number.
bool Conversion::file_anew(Desk& desk, const std::string& number)
{
    const Record earlier(rcred(dbcur, number.empty() ? 0 : find_text(dbcur, gbl->siix1[dbcur], number.c_str())));
    if (!number.empty()) {
        desk.enter(invoice::p_NUMBER, 1, number.c_str());
        if (!desk.end('D')) return false;
    }
    enter_order(desk, number);
    const u16 terms = desk.labelled("TR");
    if (desk.text(terms).empty()) desk.enter(terms, 1, "Net 30");
    invoice_ = desk.text(invoice::p_NUMBER);
    return desk.file() && keep_boxes(dbcur, earlier, invoice_);
}

u16 line_of(MMD* order, DMA item, u16 line)
{
    while (order && line <= rllin(order, item_so::item) && rlget(order, item_so::item, line) != item) ++line;
    return line;
}

// The broker has agreed on another price: that holds for what went before, too.
bool Conversion::follow_prices(Desk& desk)
{
    const Record order(rcred(dbcur, order_));
    if (rlget(order, item_so::customer, 1) != broker(dbcur) || trade::has_deliveries(order)) return true;
    const u16 column = desk.labelled("UP");
    for (const DMA at : trade::invoices_of(dbcur, order_)) {
        const trade::Invoice sold = trade::read_invoice(dbcur, at);
        if (sold.number() == invoice_ || sold.flags() & doc::f_paid) continue;
        std::map<u16, i64> others;
        for (u16 line = 1; line <= rllin(sold.record, item_si::item); ++line) {
            const u16 ordered = line_of(order, rlget(sold.record, item_si::item, line), line);
            const i64 price = s8btd(fdget(order, item_so::unit_price, ordered));
            if (ordered <= rllin(order, item_so::item) && price != s8btd(fdget(sold.record, item_si::unit_price, line)))
                others[line] = document::shows_cents(column) ? document::share(price, 1, 100) : price;
        }
        if (others.empty()) continue;
        desk.enter(invoice::p_NUMBER, 1, sold.number().c_str());
        for (const auto& [line, price] : others) desk.enter(column, line, std::to_string(price).c_str());
        if (!desk.file()) return false;
    }
    return true;
}

// Filed when it is to stay; else it only says what there is to label.
bool Conversion::make_invoice()
{
    if (is_at_invoice_) return file_shown();
    const std::vector<DMA> sold = is_invoiced_ ? trade::invoices_of(dbcur, order_) : std::vector<DMA>();
    const DMA earlier = sold.empty() ? 0 : sold.back();  // the latest, where it went in parts
    const std::string number = document::text_in(Record(rcred(dbcur, earlier)), item_si::number);
    Desk desk("SI");
    if (!desk.is_open()) return tell(desk.why()), false;
    if (earlier && !keeps_invoice_) {
        desk.enter(invoice::p_NUMBER, 1, number.c_str());
        invoice_ = number;
        fill(desk);
        return true;
    }
    if (!keeps_invoice_) return enter_order(desk, number), true;
    if (is_invoiced_) desk.agree_to("hasn't been sent");  // asked about when it was billed first
    if (!replace_asking(desk, "Invoice for order " + order_number,
                        [&] { return file_anew(desk, number) && follow_prices(desk); })) {
        const std::string before = earlier ? "\rInvoice " + number + " stays as it was." : "";
        return tell("Order " + order_number + " is not invoiced." + before + "\r" + desk.why()), false;
    }
    print_invoices(&desk);
    return true;
}

// The invoice on the screen: its user may have changed it, and what is printed is what he sees.
bool Conversion::file_shown()
{
    bool is_filed = false;
    {
        const Turn::GivenBack to_others;  // he may be at another screen for an hour
        document::at_screen(asked_by, [&](Desk& shown) {
            if (shown.text(invoice::p_NUMBER) != invoice_) return;
            fill(shown);
            is_filed = shown.text(shown.labelled("@")) == "Select:" || shown.file();
        });
    }
    if (!is_filed) return tell("Invoice " + invoice_ + " is not filed, and nothing is printed."), false;
    keeps_invoice_ = true;
    print_invoices(nullptr);
    return true;
}

void Conversion::print_invoices(Desk* desk)
{
    const auto invoices = gbl->sifile[dbcur];
    if (wants[print_lading]) print("iat115", invoices, {{36, 1, "5"}}, "P;BILL OF LADING");
    if (desk && has_role("NUR") && !is_olmstar_) leave_out_others(*desk);
    if (wants[print_invoice]) print("iat115", invoices, {}, "");
}

// Goods that come to a nursery in boxes which another one has packed.
bool Conversion::only_passes(MMD* order, u16 line) const
{
    const DMA nursery = order && has_role("NUR") && !is_olmstar_ ? rlget(order, item_so::nursery, line) : 0;
    return nursery && nursery != own_name(dbcur);
}

// A nursery bills the broker what it has grown itself: he pays each of them, and bills all of it to his customer. Its own
// customers are billed what it has bought for them, too.
void Conversion::leave_out_others(Desk& desk)
{
    const Record order(rcred(dbcur, order_));
    if (rlget(order, item_so::customer, 1) != broker(dbcur)) return;
    desk.enter(invoice::p_NUMBER, 1, invoice_.c_str());
    bool any = false;
    for (u16 line = 1; line <= rllin(order, item_so::item); ++line) {
        const DMA item = desk.link(invoice::p_ITEM, line);
        if (!item || !only_passes(order, line_of(order, item, line))) continue;
        desk.enter(invoice::p_ORDERED, line, "0");
        any = true;
    }
    if (any && !file_asking(desk, "Invoice " + invoice_))
        tell("Invoice " + invoice_ + " still bills what other nurseries grow.\r" + desk.why());
}

// All goods of the order, also those that are invoiced already.
Labelled Conversion::all_ordered(LabelNames names) const
{
    const Record order(rcred(dbcur, order_));
    Labelled all;
    for (u16 line = 1; order && line <= rllin(order, item_so::item); ++line) {
        if (is_olmstar_ && rlget(order, item_so::nursery, line) != own_name(dbcur)) continue;
        const i64 pieces =
            trade::came_of(order, trade::sales_orders, line) + trade::quantity_in(fdget(order, item_so::open, line));
        all.add_line(dbcur, names, line, rlget(order, item_so::item, line), document::share(pieces, 1, 10'000),
                     document::text_in(order, item_so::description, line), fdget(order, item_so::line_code, line)[0]);
    }
    all.end(names);
    return all;
}

// A standing order says something else by now than when an invoice on file was made.
Record Conversion::ordered_then() const
{
    Record order(rcred(dbcur, order_));
    if (!is_at_invoice_ || !order || !trade::has_deliveries(order)) return order;
    const Record sold(rcred(dbcur, find_text(dbcur, gbl->siix1[dbcur], invoice_.c_str())));
    return sold ? trade::order_of_delivery(dbcur, sold) : std::move(order);
}

void Conversion::fill(Desk& desk)
{
    const Record order = ordered_then();
    customer_ = desk.text(invoice::p_CUSTOMER);
    ship_to_ = desk.text(invoice::p_SHIP_TO);
    if (keeps_invoice_ && !is_at_invoice_) {
        desk.put(invoice::p_REFERENCE, 1, document::text_in(order, item_so::user).c_str());
        desk.put(invoice::p_SHIPPING, 1, document::text_in(order, item_so::confirmed_a).c_str());
    }
    const DMA to = desk.link(invoice::p_SHIP_TO);
    const auto day = [&](const char* label) {
        const u16 value = dttos(desk.text(desk.labelled(label)).c_str());
        return value ? document::short_date(value) : std::string();
    };
    const std::string their_order = desk.text(desk.labelled("PO")), shipped = day("SD");
    reference_ = names(dbcur, to, "FENWORTH") ? shipped : !their_order.empty() ? their_order : shipped;
    if (reference_.empty()) reference_ = day("DT");
    reference_ = reference_.substr(0, 9);

    LabelNames usual{setting("BOXL").substr(0, 39), setting("UPCL").substr(0, 39), desk.link(invoice::p_CUSTOMER), to};
    usual.take_from_notes(Record(rcred(dbcur, to)));
    usual.take_from_notes(Record(rcred(dbcur, usual.customer)));
    labelled = {};  // each answered question begins it anew
    if (!keeps_invoice_ && invoice_.empty()) return void(labelled = all_ordered(usual));
    const u16 codes = desk.labelled("KT");
    for (u16 line = 1; line <= rllin(nullptr, invoice::p_ITEM); ++line) {
        const DMA item = desk.link(invoice::p_ITEM, line);
        const u16 at = line_of(order, item, line);
        if (is_olmstar_ && rlget(order, item_so::nursery, at) != own_name(dbcur)) continue;
        i64 quantity = whole_quantity(desk.text(invoice::p_SHIPPED, line));
        if (!quantity && only_passes(order, at))  // and isn't billed here
            quantity = whole_quantity(document::text_in(order, item_so::ordered, at));
        if (quantity > 0)
            labelled.add_line(dbcur, usual, line, item, quantity, desk.text(invoice::p_DESCRIPTION, line),
                              uchar(desk.text(codes, line)[0]));
    }
    labelled.end(usual);
}

void Conversion::print(const char* name, u16 file, const std::vector<FormValue>& values, const char* destination)
{
    document::set_hot_print(own, invoice_.c_str(), document::HOT_DOCUMENT, file);
    if (!print_form_with(name, values, destination)) tell("Invoice " + invoice_ + " is not on paper.");
    own->s_hot_print[0] = own->e_hot_print[0] = 0;
}

}  // namespace partners
