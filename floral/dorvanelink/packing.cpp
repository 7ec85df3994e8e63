// What goes along with an invoice: packed boxes come into stock, and what is in them leaves it; recipes and labels.
#include <set>
#include "../../trade/delivered.h"
#include "../../trade/deliveries.h"
#include "conversion.h"
#include "partners.h"
#include "rec/gj.h"
#include "rec/inv.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using document::Desk;
using namespace rec;

namespace
{
enum : u16 { p_NUMBER = 9, p_DEBIT = 23, p_RECEIVED = 26, p_ITEM = 27, p_ISSUED = 32 };  // of entries of inventory

void tell(const std::string& text) { krt_tell_user(text.c_str()); }
}  // namespace

// What went out with an order that doesn't name it.
std::vector<Boxed> Conversion::boxes_beside(MMD* order) const
{
    Labelled beside;
    LabelNames names;
    for (const DMA at : trade::invoices_of(dbcur, order_)) {
        const Record sold(rcred(dbcur, at));
        for (u16 line = 1; line <= rllin(sold, item_si::item); ++line)
            if (const DMA item = rlget(sold, item_si::item, line);
                line_of(order, item, 1) > rllin(order, item_so::item))
                beside.add_line(dbcur, names, line, item,
                                whole_quantity(document::text_in(sold, item_si::shipped, line)), "", 0);
    }
    return beside.boxes;
}

// With which those of its entries begin. Each delivery of a standing order has its own, which may be built before it is
// invoiced.
std::string Conversion::number_of_boxes(MMD* order, DMA invoice) const
{
    if (!order) return "SI" + invoice_ + "-";  // an order may have the same number
    const std::vector<DMA> sold = trade::has_deliveries(order) ? trade::invoices_of(dbcur, order_) : std::vector<DMA>();
    const auto before = std::ranges::count_if(sold, [invoice](DMA at) { return !invoice || at < invoice; });
    return order_number + (before ? "/" + std::to_string(before) : "") + "-";
}

static std::vector<std::string> entries_with(u16 dbcur, const std::string& begin)
{
    std::vector<std::string> numbers;
    uchar key[64] = {};
    keytext(begin.c_str(), key, 20);
    for (DMA at = ixstep(dbcur, gbl->gjix1[dbcur], key, 0); at; at = ixstep(dbcur, gbl->gjix1[dbcur], key, 1)) {
        const std::string number = document::text_in(Record(rcred(dbcur, at)), gj::number);
        if (cmpbcn(number.c_str(), begin.c_str(), int(begin.size()))) break;
        numbers.push_back(number);
    }
    return numbers;
}

bool Conversion::build_box(Desk& desk, const std::string& number, const Boxed& box) const
{
    const Record item(rcred(dbcur, box.item));
    const u16 parts = rllin(item, inv::part), last = u16(parts + 1);
    desk.press(KEY_CLEAR);
    desk.enter(p_NUMBER, 1, number.c_str());
    for (u16 part = 1; part <= parts; ++part) {
        const Record one(rcred(dbcur, rlget(item, inv::part, part)));
        const i64 each = s8btd(fdget(item, inv::part_quantity, part));
        desk.enter(p_ISSUED, part, std::to_string(each * box.quantity).c_str());
        desk.enter(p_ITEM, part, document::text_in(one, inv::number).c_str());
    }
    const std::string worth = desk.text(desk.labelled("TC"));
    desk.enter(p_RECEIVED, last, std::to_string(box.quantity * 10000).c_str());
    desk.enter(p_ITEM, last, box.code.c_str());
    desk.enter(p_DEBIT, last, worth.c_str());
    return desk.file();
}

// Those of an order are built together, whatever goes out first.
void Conversion::make_boxes()
{
    const DMA invoice = invoice_.empty() ? 0 : find_text(dbcur, gbl->siix1[dbcur], invoice_.c_str());
    const Record order(rcred(dbcur, order_)), then = ordered_then();
    const bool is_together = order && !trade::has_deliveries(order);
    std::vector<Boxed> boxes = invoice && !is_together ? labelled.boxes : all_ordered({}).boxes;
    if (is_together)
        for (const Boxed& one : boxes_beside(order)) boxes.push_back(one);
    const std::string begin = number_of_boxes(order, invoice);
    const std::vector<std::string> earlier = entries_with(dbcur, begin);
    Desk desk("IC");
    const auto build = [&] {
        for (const std::string& number : earlier) {
            desk.enter(p_NUMBER, 1, number.c_str());
            if (!desk.end('D')) return false;
        }
        for (size_t n = 0; n < boxes.size(); ++n) {
            const Boxed& box = boxes[n];
            const bool is_built = box.quantity > 0 && has_recipe(dbcur, box.item) &&
                                  !only_passes(then, line_of(then, box.item, box.line));
            if (is_built && !build_box(desk, (begin + std::to_string(n + 1)).substr(0, 19), box)) return false;
        }
        return true;
    };
    if (!replace_asking(desk, "Boxes of order " + order_number, build))
        tell("The boxes of order " + order_number + " are not built.\r" + desk.why());
}

// ---- Papers

void Conversion::print_recipes(bool as_cards)
{
    const std::string copies = as_cards ? setting("RECIPE CARD COPIES") : "1";
    const Record order(rcred(dbcur, order_));
    bool is_on_paper = true;
    const auto card = [&](DMA item, const std::string& code) {
        if (!has_recipe(dbcur, item)) return;
        const bool is_ordered = line_of(order, item, 1) <= rllin(order, item_so::item);  // else its usual one has to do
        const std::vector<FormValue> values = {{27, 1, code},
                                               {28, 1, order_number},
                                               {29, 1, copies.empty() ? "1" : copies},
                                               {30, 1, as_cards || !is_ordered ? "R" : "M"}};
        is_on_paper &= print_form_with("recipe", values, as_cards ? "P;RECIPE CARD" : "P;RECIPE LIST");
    };
    if (as_cards)
        for (const Component& one : labelled.components) card(one.item, one.code);
    else
        for (std::set<DMA> listed; const Boxed& box : labelled.boxes)  // with all lines of the order that have it
            if (listed.insert(box.item).second) card(box.item, box.code);
    if (!is_on_paper)
        tell("Not all recipes of " + (order ? "order " + order_number : "invoice " + invoice_) + " are on paper.");
}

void Conversion::print_item_labels(const std::vector<Component>& items)
{
    if (items.empty()) return tell("!!!!!Err, should print UPC but can't find labels B");
    if (items[0].label.empty()) return tell("!!!!!Err, should print UPC but can't find labels A");
    const bool counted = &items != &labelled.components;  // he has said how many
    for (const Component& one : items) {
        const i64 count = counted ? one.quantity : labels_for(one.quantity);
        const std::vector<FormValue> values = {
            {form::p_LABEL, 1, one.label},      {form::p_FROM, 1, one.code},
            {form::p_TO, 1, one.code},          {form::p_CUSTOMER, 1, customer_},
            {form::p_SHIP_TO, 1, ship_to_},     {form::p_COUNT, 1, std::to_string(count)},
            {form::p_REFERENCE, 1, reference_}, {form::p_CD, 1, one.cd}};
        if (!print_form_with("iat202", values, to_screen_ ? "S" : "")) tell("!!!!!Err, label print failed A");
    }
}

void Conversion::label_chosen_items()
{
    open_popup("dvn_popup_3");
    std::vector<Component> items;
    for (const LabelChoice& one : chosen) {
        const std::string number = document::text_in(Record(rcred(dbcur, one.item)), inv::number);
        items.push_back({one.item, s8btd(one.count.c_str()), number, one.label, one.cd});
    }
    if (!items.empty()) print_item_labels(items);
}

void Conversion::print_box_labels(bool only_chosen)
{
    if (labelled.box_label.empty()) return tell("!!!!!Err, should print BOX but can't find labels A");
    const bool of_invoice = !invoice_.empty();
    std::vector<FormValue> values = {{form::p_LABEL, 1, labelled.box_label},
                                     {form::p_COUNT, 1, "1"},
                                     {of_invoice ? form::p_OF_INVOICE : form::p_OF_ORDER, 1, "X"},
                                     {form::p_NUMBER, 1, of_invoice ? invoice_ : order_number},
                                     {form::p_REFERENCE, 1, reference_}};
    const auto add = [&](const Boxed& box, const std::string& count, bool is_marked) {
        const Record item(rcred(dbcur, box.item));
        const auto put = [&](u16 prompt, const std::string& text) { values.push_back({prompt, box.line, text}); };
        if (is_marked) put(form::p_ONLY, ".");
        put(form::p_LINE_COUNT, count);
        put(form::p_ITEM, box.code);
        put(form::p_DESCRIPTION, document::text_in(item, inv::description));
        put(form::p_LINE_LABEL, labelled.box_labels[box.line]);
    };
    for (const Boxed& box : labelled.boxes) {
        const auto choice =
            std::find_if(chosen.begin(), chosen.end(), [&](const LabelChoice& c) { return c.line == box.line; });
        if (!only_chosen)
            add(box, std::to_string(box.quantity), false);
        else if (choice != chosen.end())
            add(box, choice->count, true);
    }
    if (!print_form_with("iat202", values, to_screen_ ? "S" : "")) tell("!!!!!Err, label print failed A");
}

}  // namespace partners
