/*
 * Turns an order and what belongs to it into messages for its nursery: the items with their parts
 * and photos, the customer with his places, and the order itself. Each writer fills a temporary
 * record with numbered fields, and post_fields() names it after the order and hands it to post();
 * photos go to post() directly, as bytes. Having nothing to send counts as success. Only
 * post_order() changes a record that is filed: it marks the purchase order as sent and waiting for
 * an answer.
 */
#include "writers.h"
#include "../../document/unit_prices.h"
#include "partners.h"
#include "rec/ar.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/item_po.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

std::string whole(MMD* record, i32 field) { return std::string(ctext(fdget(record, field, 0)).whole()); }

// Sent again, an order takes the place of the one that its nursery has not read yet. A further delivery doesn't, and is read
// after those before it.
bool post_fields(u16 dbcur, const SentOrder& order, u16 kind, MMD* fields, const char* group, const char* ending)
{
    char further[24] = "";
    // The first delivery adds nothing to the name, so sending it again gives the same name and
    // replaces the message. Delivery 2 adds 002 and gets a name of its own.
    if (order.delivery > 1) std::snprintf(further, sizeof further, "%03u", order.delivery);
    const std::string name = group + order_part(order.number.c_str()) + ending + further + ".KAV";
    return post(dbcur, {kind, order.nursery, "updates/" + name, order.number, written(kind, fields)});
}

// ---- Items of an order with all that they are made of, each once, parts before what they are part of

class Items
{
public:
    explicit Items(u16 dbcur) : dbcur_(dbcur), fields_(rctmp()) {}

    void add(DMA address)
    {
        // The address is noted before the parts are read. Were it noted afterwards, a recipe that
        // contains itself would never end.
        if (!address || !seen_.insert(address).second) return;  // also where a recipe contains itself
        const Record item(rcred(dbcur_, address));
        if (!item) return;
        for (u16 part = 1; part <= rllin(item, inv::part); ++part) add(rlget(item, inv::part, part));
        add_line(item);
    }

    bool empty() const { return !line_; }
    MMD* fields() const { return fields_; }
    const std::vector<std::string>& photos() const { return photos_; }

private:
    void put(i32 field, const std::string& text) { fdputf(fields_, field, line_, text.c_str()); }

    // One entry for each relation, parted by carets, so that the place in the list tells which one
    // it is.
    std::string ids(MMD* item, u16 relation, i32 field, u16 lines) const
    {
        std::string all;
        for (u16 n = 1; n <= lines; ++n) {
            const Record named(rcred(dbcur_, rlget(item, relation, n)));
            all += (n > 1 ? "^" : "") + document::text_in(named, field);
        }
        return all;
    }

    // Counts by the number of parts and not by the lines of the field, so all lists of parts have
    // equally many entries: with the second of three empty it reads a^^c.
    static std::string of_parts(MMD* item, i32 field)
    {
        std::string all;
        for (u16 n = 1; n <= rllin(item, inv::part); ++n) all += (n > 1 ? "^" : "") + document::text_in(item, field, n);
        return all;
    }

    void add_line(MMD* item)
    {
        ++line_;
        constexpr struct {
            i32 to, from;
        } plain[] = {{1, inv::number},       {2, inv::description}, {6, inv::weight}, {7, inv::x23}, {8, inv::x24},
                     {9, inv::product_line}, {10, inv::category},   {11, inv::unit},  {12, inv::x30}};
        for (const auto& field : plain) put(field.to, document::text_in(item, field.from));
        put(3, joined(item, inv::codes, by_caret));
        put(4, ids(item, inv::source, name::id, rllin(item, inv::source)));
        put(5, joined(item, inv::price, by_caret));
        put(14, ids(item, inv::part, inv::number, rllin(item, inv::part)));
        put(15, of_parts(item, inv::part_text));
        put(16, of_parts(item, inv::part_quantity));
        put(17, of_parts(item, inv::part_extra));
        // The category decides whether photos go along. All other fields are filled by now, so
        // leaving here loses none of them.
        if (cmpbn(fdget(item, inv::category, 1), "BOUQUET")) return;
        put(13, joined(item, inv::photos, by_caret));
        for (u16 n = 1; n <= fdlin(item, inv::photos); ++n) photos_.push_back(document::text_in(item, inv::photos, n));
    }

    const u16 dbcur_;
    const Record fields_;
    std::set<DMA> seen_;
    std::vector<std::string> photos_;
    u16 line_ = 0;
};

// The picture lies where the item says, or among the photos.
bool post_photo(u16 dbcur, const SentOrder& order, const std::string& given)
{
    const std::string name = plain_name(given);
    if (name.empty()) return true;
    std::string bytes = bytes_of(photos_folder() + name);
    // Tried only when the item gave a path and the photos folder had nothing under the plain name.
    if (bytes.empty() && name != given) bytes = bytes_of(given);
    // A picture that can't be found, or is empty, doesn't fail the sending; only a failed post()
    // does.
    return bytes.empty() || post(dbcur, {message::k_photo, order.nursery, "photos/" + name, order.number, bytes});
}

// ---- The customer, and behind him the places he is shipped to

void put_name(MMD* fields, u16 line, MMD* record)
{
    constexpr struct {
        i32 to, from;
    } of_name[] = {{1, name::id},     {2, name::full_name},     {3, name::search_names}, {4, name::address},
                   {5, name::city},   {6, name::state},         {7, name::postal_code},  {8, name::country},
                   {9, name::phones}, {10, name::phone_labels}, {11, name::notes},       {13, name::extra_it}};
    // The lines of a field are joined into one, because each name has just a single line in the
    // message.
    for (const auto& field : of_name) fdputf(fields, field.to, line, joined(record, field.from, by_mark).c_str());
    std::string email;  // without the lines that hold passwords
    for (u16 n = 1; n <= fdlin(record, name::email); ++n)
        if (const std::string text = document::text_in(record, name::email, n); !is_ftp_line(text))
            email += (email.empty() ? "" : std::string(1, by_mark)) + text;
    fdputf(fields, 12, line, email.c_str());
    fdputf(fields, 14, line, std::to_string(fixget<u16>(record, name::flags)).c_str());
}

}  // namespace

bool post_items(u16 dbcur, const SentOrder& order)
{
    const Record sales_order(rcred(dbcur, sale_numbered(dbcur, order.sales_order)));
    // Without a sales order there is nothing to tell about items, which is no failure.
    if (!sales_order) return true;
    Items items(dbcur);
    for (u16 line = 1; line <= fdlin(sales_order, item_so::description); ++line)
        items.add(rlget(sales_order, item_so::item, line));
    if (items.empty()) return true;
    // Photos follow only when the items were posted, and the first that fails ends the sending.
    return post_fields(dbcur, order, message::k_items, items.fields(), "A", "I") &&
           std::ranges::all_of(items.photos(),
                               [&](const std::string& photo) { return post_photo(dbcur, order, photo); });
}

bool post_customer(u16 dbcur, const SentOrder& order)
{
    const Record sales_order(rcred(dbcur, sale_numbered(dbcur, order.sales_order)));
    const Record name(rcred(dbcur, rlget(sales_order, item_so::customer, 1)));
    if (!name) return true;
    const Record fields(rctmp()), customer(rcred(dbcur, rlget(name, name::customer, 1)));
    put_name(fields, 1, name);
    fdputf(fields, 15, 1, joined(customer, ar::ca, by_mark).c_str());
    fdputf(fields, 16, 1, fdget(customer, ar::ship_via, 1));
    fdputf(fields, 17, 1, fdget(customer, ar::ov, 1));
    fdputf(fields, 18, 1, fdget(customer, ar::terms, 1));
    std::vector<DMA> places;
    for (u16 n = 1; n <= rllin(customer, ar::ship_to); ++n) places.push_back(rlget(customer, ar::ship_to, n));
    // Flowers also go to somebody who is not among his places.
    const Record purchase(rcred(dbcur, order_numbered(dbcur, order.number)));
    const DMA receiver = rlget(purchase, item_po::ship_to, 1);
    if (receiver != name->MMD_RCD->RCD_mlDMA && std::ranges::find(places, receiver) == places.end())
        places.push_back(receiver);
    u16 line = 1;
    for (const DMA place : places)
        if (const Record ship_to(rcred(dbcur, place)); ship_to) put_name(fields, ++line, ship_to);
    return post_fields(dbcur, order, message::k_customer, fields, "A", "C");
}

// Its answer is late in half an hour.
static void expect_answer(MMD* order)
{
    constexpr u16 answers =
        item_po::f_accepted | item_po::f_refused | item_po::f_reply_c | item_po::f_reply_d | item_po::f_reply_s;
    fixput<u32>(order, item_po::sent_at, u32(now()));
    // Answers to an earlier sending and the warning about a late one are cleared, so that the wait
    // begins anew.
    fixput<u16>(order, item_po::status, u16(fixget<u16>(order, item_po::status) & ~(answers | item_po::f_warned)));
}

bool post_order(u16 dbcur, const SentOrder& order)
{
    Record record(rcredl(dbcur, order_numbered(dbcur, order.number)));
    const Record sales_order(rcred(dbcur, sale_numbered(dbcur, order.sales_order)));
    if (!record) return document::tell_locked(krt_locked_by()), false;
    const Record fields(rctmp());
    const auto put = [&](i32 field, const std::string& text) { fdput(fields, field, 0, text.c_str()); };
    const auto day = [](MMD* of, int fixed) {
        // A day of 0 means that none is set and is sent as an empty text, not as a date.
        const u16 value = fixget<u16>(of, fixed);
        return value ? std::string(ctext(stodt2000(value)).line()) : std::string();
    };
    put(f_number, document::text_in(record, item_po::number));
    put(f_ships, day(record, item_po::sd));
    put(f_ship_to, id_of(dbcur, rlget(record, item_po::ship_to, 1)));
    put(f_their_number, whole(sales_order, item_so::customer_po));
    put(f_customer, document::text_in(record, item_po::header));
    put(f_routing, document::text_in(sales_order, item_so::fo));
    put(f_carrier, document::text_in(record, item_po::ship_via));
    put(f_quantity, whole(record, item_po::ordered));
    const std::string notes = whole(record, item_po::co);
    // The note becomes a further line of the notes. The separator is put in only when both have
    // text, so no empty line arises.
    put(f_notes, notes + (notes.empty() || order.note.empty() ? "" : "\xFF") + order.note);
    constexpr int no_item_labels = 0x80, no_box_labels = 0x100;  // flags of the sales order that it becomes
    // The flags say what is left out, so an order with both kinds of labels sends 0 and one with
    // neither sends 128 + 256 = 384.
    put(f_flags,
        std::to_string((order.has_item_labels ? 0 : no_item_labels) + (order.has_box_labels ? 0 : no_box_labels)));
    put(f_ship_to_name, name_of(dbcur, receiver_of(dbcur, sales_order)).substr(0, 59));
    put(f_words, whole(record, item_po::description));
    put(f_arrives, day(sales_order, item_so::expires));
    put(f_reference, document::text_in(sales_order, item_so::user));
    put(f_popup_text, order.popup_text);
    put(f_cycle, document::text_in(record, item_po::cycle));
    // Each stands beside its quantity, also behind a line without an item.
    for (u16 line = 1; line <= fdlin(record, item_po::ordered); ++line) {
        const Record item(rcred(dbcur, rlget(record, item_po::item, line)));
        fdputf(fields, f_item, line, document::text_in(item, inv::number).c_str());
        const i64 price = i64(document::filed_price(fdget(record, item_po::unit_cost, line)));
        if (item) fdputf(fields, f_price, line, with_point(price).c_str());
        // The order can have more lines than came with the call. Those still send their item and
        // price, but no sources, freight or part mark.
        if (line > order.lines.size()) continue;
        const SentOrder::Line& from = order.lines[line - 1u];
        for (const auto& [field, name] : {std::pair{f_ship_from, from.ship_from},
                                          {f_nursery, from.nursery},
                                          {f_second_source, from.second_source},
                                          {f_cross_dock, from.cross_dock}})
            fdputf(fields, field, line, id_of(dbcur, name).c_str());
        fdputf(fields, f_freight, line, from.agreed.c_str());
        fdputf(fields, f_part, line, from.is_part ? "Y" : "N");
    }
    expect_answer(record);
    // The message goes first and the order is written only if that worked. When posting fails, the
    // changes of expect_answer() are not filed, and the order keeps its former time and answers.
    return post_fields(dbcur, order, message::k_order, fields, "B", "P") && rcwrtd(dbcur, record.release());
}

}  // namespace partners
