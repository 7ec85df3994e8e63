#include "readers.h"
#include "../../document/kept.h"
#include "partners.h"
#include "post.h"
#include "rec/ar.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/item_po.h"
#include "rec/item_so.h"
#include "unseen.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

// A message changes the record with that ID, or makes one. Null: somebody has it just now.
MMD* record_for(u16 dbcur, u16 file, DMA known) { return known ? rcredl(dbcur, known) : rcalc(dbcur, file); }

// ---- Items

struct Carried {  // fields of the message, and where they stand in the item
    i32 from, to;
};
constexpr Carried item_fields[] = {{1, inv::number},    {2, inv::description}, {6, inv::weight},
                                   {7, inv::x23},       {8, inv::x24},         {9, inv::product_line},
                                   {10, inv::category}, {11, inv::unit},       {12, inv::x30}};
// Several values in one line of the message, a line each in the item.
constexpr Carried item_lists[] = {
    {3, inv::codes}, {15, inv::part_text}, {16, inv::part_quantity}, {17, inv::part_extra}};
constexpr i32 sent_prices = 5;

// A nursery sells to others, too: prices of its own stay until somebody there has agreed to those of the broker.
bool has_own_prices(MMD* item, std::string sent)
{
    while (sent.ends_with(by_caret)) sent.pop_back();
    const std::string own = joined(item, inv::price, by_caret);
    return !own.empty() && own != sent;
}

void put_photos(MMD* item, const std::string& names)
{
    const std::string folder = photos_folder();
    fdput(item, inv::photos, 0, "");
    u16 line = 0;
    for (const std::string& given : parts(names, by_caret)) {
        const std::string name = plain_name(given);
        fdputf(item, inv::photos, ++line, name.empty() ? "" : (folder + name).c_str());
    }
}

void put_links(MMD* record, u16 relation, const std::string& ids, const std::function<DMA(const std::string&)>& find)
{
    document::empty_relation(record, relation);
    u16 line = 0;
    for (const std::string& id : parts(ids, by_caret)) {
        ++line;
        if (const DMA found = find(id)) rlput(record, relation, line, found);
    }
}

bool take_item(u16 dbcur, const Arrived& message, u16 line, bool& keeps_prices)
{
    const std::string id = message.text(1, line);
    Record item(record_for(dbcur, inv::file, item_numbered(dbcur, id)));
    if (!item) return false;
    for (const Carried& field : item_fields) fdputf(item, field.to, 1, message.text(field.from, line).c_str());
    for (const Carried& list : item_lists) put_parted(item, list.to, message.text(list.from, line), by_caret);
    const std::string prices = message.text(sent_prices, line);
    if (has_own_prices(item, prices))
        keeps_prices = true;
    else
        put_parted(item, inv::price, prices, by_caret);
    put_links(item, inv::source, message.text(4, line), [&](auto& name) { return name_with_id(dbcur, name.c_str()); });
    put_links(item, inv::part, message.text(14, line), [&](auto& part) { return item_numbered(dbcur, part); });
    put_photos(item, message.text(13, line));
    return rcwrtd(dbcur, item.release()) != 0;
}

// ---- Names

constexpr Carried name_fields[] = {{5, name::city}, {6, name::state}, {7, name::postal_code}, {8, name::country}};
constexpr Carried name_lists[] = {{2, name::full_name}, {3, name::search_names},  {4, name::address},
                                  {9, name::phones},    {10, name::phone_labels}, {11, name::notes},
                                  {13, name::extra_it}};

// Lines with an FTP address hold passwords, and one from outside would lead all that we send elsewhere.
void put_email(MMD* record, const std::string& text)
{
    std::string kept;
    const auto add = [&kept](std::string_view line) { kept += (kept.empty() ? "" : "\xFF") + std::string(line); };
    for (const std::string& line : parts(text, by_mark))
        if (!is_ftp_line(line)) add(line);
    for (u16 line = 1; line <= fdlin(record, name::email); ++line)
        if (const std::string own = document::text_in(record, name::email, line); is_ftp_line(own)) add(own);
    fdput(record, name::email, 0, kept.c_str());
}

void put_name(MMD* record, const std::string& id, const Arrived& message, u16 line)
{
    fdputf(record, name::id, 1, id.c_str());
    for (const Carried& field : name_fields) fdputf(record, field.to, 1, message.text(field.from, line).c_str());
    for (const Carried& list : name_lists) put_parted(record, list.to, message.text(list.from, line), by_mark);
    put_email(record, message.text(12, line));
    // A role needs the record that belongs to it, and only the customer's comes along.
    constexpr u16 roles = name::f_vendor | name::f_customer | name::f_employee;
    const u16 own = fixget<u16>(record, name::flags), sent = u16(s8btd(message.text(14, line).c_str()));
    fixput<u16>(record, name::flags, u16((own & roles) | (sent & ~roles) | name::f_of_broker));
}

// Where the partners themselves are kept: nobody else says who they are.
bool is_partner(u16 dbcur, DMA known)
{
    const Record record(rcred(dbcur, known));
    return record && (known == broker(dbcur) || !address_of(record).server.empty());
}

bool is_somebody_else(u16 dbcur, const std::string& id)
{
    const DMA known = name_with_id(dbcur, id.c_str());
    const Record record(rcred(dbcur, known));
    return record && !(fixget<u16>(record, name::flags) & name::f_of_broker) && !is_partner(dbcur, known);
}

bool take_ship_to(u16 dbcur, const Arrived& message, u16 line)
{
    const std::string id = id_here(dbcur, message.text(1, line));
    const DMA known = name_with_id(dbcur, id.c_str());
    if (known && is_partner(dbcur, known)) return true;
    Record record(record_for(dbcur, name::file, known));
    if (!record) return false;
    put_name(record, id, message, line);
    return rcwrtd(dbcur, record.release()) != 0;
}

bool take_customer(u16 dbcur, const Arrived& message)
{
    const std::string id = id_here(dbcur, message.text(1));
    const DMA known = name_with_id(dbcur, id.c_str());
    if (known && is_partner(dbcur, known)) return true;
    Record record(record_for(dbcur, name::file, known));
    if (!record) return false;
    put_name(record, id, message, 1);
    const DMA role = rlget(record, name::customer, 1);
    Record customer(record_for(dbcur, ar::file, role));
    if (!customer) return false;
    put_parted(customer, ar::search_names, message.text(3), by_mark);
    for (u16 line = 2; !message.text(1, line).empty(); ++line)
        if (const DMA ship_to = name_with_id(dbcur, id_here(dbcur, message.text(1, line)).c_str()))
            rlput(customer, ar::ship_to, u16(line - 1), ship_to);
    put_parted(customer, ar::ca, message.text(15), by_mark);
    fdputf(customer, ar::ov, 1, message.text(17).c_str());
    fdputf(customer, ar::ship_via, 1, message.text(16).c_str());
    fdputf(customer, ar::terms, 1, message.text(18).c_str());
    const DMA name = rcwrt(dbcur, record);
    rlput(customer, ar::name, 1, name);
    rlput(record, name::customer, 1, rcwrt(dbcur, customer));
    fixput<u16>(record, name::flags, u16(fixget<u16>(record, name::flags) | name::f_customer));
    return name && rcwrt(dbcur, record);
}

// ---- What nurseries answer

struct Answer {
    char letter;
    u16 clears, sets;
};
constexpr Answer answers[] = {{'A', item_po::f_refused, item_po::f_accepted},
                              {'C', 0, item_po::f_reply_c},
                              {'D', 0, item_po::f_reply_d},
                              {'S', 0, item_po::f_reply_s}};
constexpr Answer refusal{0, item_po::f_accepted, item_po::f_refused};

// False: somebody has the order just now.
bool confirm_line(u16 dbcur, const Arrived& message, u16 line)
{
    const std::string number = message.text(4, line).substr(0, 39);
    const size_t dash = number.find('-');
    const std::string order = number.substr(0, dash), nursery = dash == number.npos ? number : number.substr(dash + 1);
    const DMA from = name_with_id(dbcur, nursery.c_str()), address = sale_numbered(dbcur, order);
    if (!from || !address) return true;
    Record record(rcredl(dbcur, address));
    if (!record) return false;
    for (u16 at = 1; at <= rllin(record, item_so::item); ++at) {  // words stand between the goods
        if (rlget(record, item_so::nursery, at) != from && rlget(record, item_so::ship_from, at) != from) continue;
        constexpr Carried values[] = {
            {11, item_so::confirmed_a}, {12, item_so::confirmed_b}, {13, item_so::confirmed_c}};
        for (const Carried& value : values) fdputf(record, value.to, at, message.text(value.from, line).c_str());
    }
    return rcwrtd(dbcur, record.release()) != 0;
}

}  // namespace

Reading read_items(u16 dbcur, const Arrived& message)
{
    bool keeps_prices = false;
    // Parts come before the kits that name them.
    for (u16 line = 1; !message.text(1, line).empty(); ++line)
        if (!take_item(dbcur, message, line, keeps_prices)) return Reading::waits;
    if (keeps_prices && !keep_bytes(dbcur, message)) return Reading::waits;
    const u16 state = keeps_prices ? message::s_offered : message::s_done;
    const char* const why = keeps_prices ? "your own prices stay" : nullptr;
    return keep_as(dbcur, message, state, broker(dbcur), nullptr, why) ? Reading::done : Reading::waits;
}

std::string offered_price(u16 dbcur, const std::string& item)
{
    std::vector<DMA> offered;  // the oldest first
    const Record index(ixopen(dbcur, message::file, 2));
    for (Walk all(dbcur, index, u16(message::s_offered), broker(dbcur)); const DMA at : all) offered.push_back(at);
    for (; !offered.empty(); offered.pop_back()) {
        const Record record(rcred(dbcur, offered.back()));
        Arrived items;
        if (!record || fixget<u16>(record, message::kind) != message::k_items ||
            !read(bytes_of(exchange_folder(dbcur) + document::text_in(record, message::id)), 0, items))
            continue;
        for (u16 line = 1; !items.text(1, line).empty(); ++line)
            if (items.text(1, line) == item) return with_point(s8btd(items.text(sent_prices, line).c_str()));
    }
    return {};
}

// "PEONY 3 in place of 1.2", for each item that has other prices.
static std::string other_prices(u16 dbcur, const Arrived& items)
{
    constexpr size_t most = 700;
    std::string list;
    for (u16 line = 1; !items.text(1, line).empty() && list.size() < most; ++line) {
        const Record item(rcred(dbcur, item_numbered(dbcur, items.text(1, line))));
        const std::string sent = items.text(sent_prices, line);
        if (item && has_own_prices(item, sent))
            list += "\r" + items.text(1, line) + "  " + with_point(s8btd(sent.c_str())) + " in place of " +
                    with_point(s8btd(fdget(item, inv::price, 1)));
    }
    return list;
}

void take_prices(u16 dbcur, DMA address, const std::string& bytes)
{
    Arrived items;
    if (!read(bytes, 0, items)) return void(::message(MSGF_NOTE, "They came long ago."));
    const std::string others = other_prices(dbcur, items);
    if (!others.empty() &&
        !(noyes(MSGF_BOX | MSGF_QUESTION, ("Take over the broker's prices" + others).c_str()) & 0xFF))
        return;
    for (u16 line = 1; !others.empty() && !items.text(1, line).empty(); ++line) {
        Record item(rcredl(dbcur, item_numbered(dbcur, items.text(1, line))));
        if (!item) return document::tell_locked(krt_locked_by()), krt_rollback();
        put_parted(item, inv::price, items.text(sent_prices, line), by_caret);
        rcwrtd(dbcur, item.release());
    }
    if (MMD* const record = rcredl(dbcur, address)) {
        fixput<u16>(record, message::state, message::s_done);
        fdputf(record, message::why, 1, "");
        rcwrtd(dbcur, record);
    }
    krt_commit();
}

std::string id_here(u16 dbcur, const std::string& sent)
{
    std::string id = sent.substr(0, 19);
    while (is_somebody_else(dbcur, id)) id = ("DV" + id).substr(0, 19);
    return id;
}

// "your own 1001 stays, the broker's is DV1001"
static std::string told_apart(u16 dbcur, const Arrived& message)
{
    std::string list;
    for (u16 line = 1; !message.text(1, line).empty(); ++line)
        if (const std::string sent = message.text(1, line).substr(0, 19), id = id_here(dbcur, sent); id != sent)
            list += (list.empty() ? "your own " : ", your own ") + sent + " stays, the broker's is " + id;
    return list;
}

Reading read_customer(u16 dbcur, const Arrived& message)
{
    if (message.text(1).empty()) return Reading::refused;
    for (u16 line = 2; !message.text(1, line).empty(); ++line)
        if (!take_ship_to(dbcur, message, line)) return Reading::waits;
    if (!take_customer(dbcur, message)) return Reading::waits;
    const std::string id = id_here(dbcur, message.text(1)), why = told_apart(dbcur, message);
    return keep_as(dbcur, message, message::s_done, broker(dbcur), id.c_str(), why.c_str()) ? Reading::done
                                                                                            : Reading::waits;
}

Reading read_reply(u16 dbcur, const Arrived& message)
{
    // An answer always says "DV", also about a number without.
    DMA address = order_numbered(dbcur, message.order);
    if (!address && message.order.size() > 2) address = order_numbered(dbcur, message.order.substr(2));
    if (!address) {
        krt_tell_user(("Can't find PO #" + message.order + " to mark it as confirmed.").c_str());
        return Reading::done;
    }
    Record order(rcredl(dbcur, address));
    if (!order) return Reading::waits;
    if (!fixget<u32>(order, item_po::sent_at)) return Reading::refused;  // nobody was asked
    const auto known = std::find_if(std::begin(answers), std::end(answers),
                                    [&](const Answer& answer) { return answer.letter == message.letter; });
    const Answer& answer = known == std::end(answers) ? refusal : *known;
    if (&answer == &refusal) {
        const Record vendor(rcred(dbcur, rlget(order, item_po::vendor, 1)));
        const std::string name = document::text_in(vendor, name::full_name).substr(0, 99);
        krt_tell_user(("PO #" + message.order + " was refused by " + name).c_str());
    }
    const u16 status = fixget<u16>(order, item_po::status);
    fixput<u16>(order, item_po::status, u16((status & ~answer.clears) | answer.sets));
    return rcwrtd(dbcur, order.release()) ? Reading::done : Reading::waits;
}

Reading read_confirmations(u16 dbcur, const Arrived& message)
{
    for (u16 line = 1; !message.text(4, line).empty(); ++line)
        if (!confirm_line(dbcur, message, line)) return Reading::waits;
    return keep_as(dbcur, message, message::s_done, 0, message.text(4).c_str()) ? Reading::done : Reading::waits;
}

}  // namespace partners
