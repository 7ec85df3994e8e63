// An order that its user has copied from the page of an order exchange is typed into the empty sales order in front of
// him. He looks at it and files it.
#include "../../document/kept.h"
#include "../../trade/priced_lines.h"
#include "order_page.h"
#include "partners.h"
#include "plain_text.h"
#include "readers.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/item_so.h"
#include "sales_order.h"
#include "terminals.h"
#include "unseen.h"
#include "walk.h"

namespace partners
{

using document::Desk;
using namespace rec;

namespace
{

std::string copied_text()
{
    if (!IsClipboardFormatAvailable(CF_TEXT) || !OpenClipboard(0)) return {};
    const HANDLE block = GetClipboardData(CF_TEXT);
    const char* const bytes = block ? static_cast<const char*>(GlobalLock(block)) : nullptr;
    std::string text = bytes ? bytes : "";
    if (bytes) GlobalUnlock(block);
    CloseClipboard();
    return text;
}

void empty_clipboard()
{
    if (!OpenClipboard(0)) return;
    EmptyClipboard();
    CloseClipboard();
}

// ---- Who is meant

bool names(const std::string& words, const std::string& text) { return words.find(capitals(text)) != words.npos; }

bool is_meant(MMD* name, const std::string& words)
{
    constexpr u16 lines = 3;
    constexpr size_t long_enough = 7;
    bool is_named = false;
    for (u16 line = 1; line <= lines; ++line) {
        const std::string called = document::text_in(name, name::full_name, line),
                          note = document::text_in(name, name::notes, line);
        is_named |= !called.empty() && names(words, called) && names(words, document::text_in(name, name::city));
        is_named |= note.size() >= long_enough && names(words, note);
    }
    const std::string own = capitals(without_blanks(document::text_in(name, name::full_name)));
    for (u16 line = 1; is_named && line <= fdlin(name, name::search_names); ++line) {
        const std::string letters = document::text_in(name, name::search_names, line).substr(0, 10);
        if (!letters.empty() && names(own, letters)) return true;
    }
    return false;
}

std::string find_customer(u16 dbcur, const Party& party)
{
    std::string id;
    each_name(dbcur, party.key.c_str(), [&](MMD* name, const uchar*) {
        if (rlget(name, name::customer, 1) && is_meant(name, party.words)) id = document::text_in(name, name::id);
        return !id.empty();
    });
    return id;
}

// A place of its own comes before a customer of the same name.
std::string find_ship_to(u16 dbcur, const Party& party)
{
    std::string id;
    each_name(dbcur, party.key.c_str(), [&](MMD* name, const uchar*) {
        if (!is_meant(name, party.words)) return false;
        id = document::text_in(name, name::id);
        return rlget(name, name::customer, 1) == 0;
    });
    return id;
}

std::string find_carrier(u16 dbcur, const Party& from)
{
    std::string code;
    each_name(dbcur, from.key.c_str(), [&](MMD* name, const uchar* key) {
        if (!names(from.words, document::text_in(name, name::city))) return false;
        const std::string letters(reinterpret_cast<const char*>(key), strnlen(reinterpret_cast<const char*>(key), 10));
        if (letters == "GREXLO" || letters == "GREX-LO") code = letters;
        return true;
    });
    return code;
}

// ---- What is ordered

struct ItemFound {
    DMA item = 0;
    bool is_alone = true;
};

ItemFound find_item(u16 dbcur, const std::string& code)
{
    ItemFound found;
    if (code.empty()) return found;
    for (Walk same(dbcur, gbl->invix3[dbcur], ctext(code.c_str())); const DMA at : same) {
        if (at == found.item || !cmpbcn(fdget(Record(rcred(dbcur, at)), inv::category, 1), "CASE", 4)) continue;
        if (found.item) found.is_alone = false;
        if (!found.item) found.item = at;
    }
    return found;
}

std::string source_of(u16 dbcur, MMD* item, std::initializer_list<const char*> words)
{
    for (u16 line = 1; line <= fdlin(item, inv::codes); ++line)
        for (const char* word : words)
            if (srhsn(fdget(item, inv::codes, line), word)) return id_of(dbcur, rlget(item, inv::source, line));
    return {};
}

struct Building {
    u16 dbcur;
    Arrived& order;
    std::string complaints;

    void put(i32 field, const std::string& value, u16 line = 1)
    {
        if (!value.empty()) fdputf(order.fields, field, line, value.c_str());
    }
    void complain(const std::string& words) { complaints += (complaints.empty() ? "" : "\r\r") + words; }
    void add_line(u16 n, const PageLine& line, const std::string& carrier);
    void find_earlier();
};

void Building::add_line(u16 n, const PageLine& line, const std::string& carrier)
{
    fdputf(order.fields, f_quantity, n, line.quantity.c_str());
    put(f_price, line.price, n);
    const auto [address, is_alone] = find_item(dbcur, line.code);
    if (!address || !is_alone) {
        const std::string what =
            (address ? "***DUPLICATE ITEM CODE*** ITEM: " : "***BAD ITEM CODE*** ITEM: ") + line.code;
        complain(what + "\rDesc: " + line.description);
        return put(f_words, what + " Desc: " + line.description, n);
    }
    const Record item(rcred(dbcur, address));
    const std::string nursery = source_of(dbcur, item, {"NURSERY", "MAKE AT", "MAKEAT"}),
                      from = source_of(dbcur, item, {"SHIP FROM", "SHIPFROM"}),
                      dock = source_of(dbcur, item, {"X DOCK", "XDOCK"});
    put(f_item, document::text_in(item, inv::number), n);
    put(f_nursery, nursery, n);
    put(f_ship_from, from.empty() ? nursery : from, n);
    put(f_cross_dock, dock.empty() ? carrier : dock, n);
}

// The customer's number may stand on an order already: then that one is changed.
void Building::find_earlier()
{
    const std::string number = order.text(f_their_number), customer = order.text(f_bill_to);
    if (number.empty() || customer.empty()) return;
    for (const u8 done : {0, 1})
        for (Walk same(dbcur, gbl->soix4[dbcur], done, ctext(number.c_str())); const DMA at : same) {
            const Record earlier(rcred(dbcur, at));
            if (!earlier || fixget<u16>(earlier, item_so::status) & (item_so::f_quote | item_so::f_void)) continue;
            if (id_of(dbcur, rlget(earlier, item_so::customer, 1)) != customer) continue;
            put(f_number, document::text_in(earlier, item_so::number));
            return put(f_date, ctext(stodt2000(fixget<u16>(earlier, item_so::date))).line().data());
        }
}

std::string build(u16 dbcur, const OrderPage& page, Arrived& order)
{
    order.fields.reset(rctmp());
    Building made{dbcur, order, {}};
    const std::string bill_to = find_customer(dbcur, page.bill_to), ship_to = find_ship_to(dbcur, page.ship_to),
                      carrier = find_carrier(dbcur, page.ship_from);
    if (bill_to.empty()) made.complain("Quorra: Can't find BILL TO:\r" + page.bill_to.key + "\r" + page.bill_to.words);
    if (ship_to.empty()) made.complain("Quorra: Can't find SHIP TO:\r" + page.ship_to.key + "\r" + page.ship_to.words);
    made.put(f_bill_to, bill_to);
    made.put(f_ship_to, ship_to);
    made.put(f_their_number, page.their_number);
    made.put(f_customer, page.customer);
    made.put(f_routing, page.routing);
    made.put(f_carrier, carrier.empty() ? page.carrier : "GREXLO TRANSPORT");
    made.put(f_ships, page.ships.empty() ? page.arrives : page.ships);
    made.put(f_arrives, page.arrives);
    made.put(f_reference, "P");
    made.find_earlier();
    for (u16 n = 0; n < std::min<size_t>(page.lines.size(), most_lines); ++n)
        made.add_line(u16(n + 1), page.lines[n], carrier);
    return made.complaints;
}

// ---- On the screen

// An order that is half typed, or changed and not filed, stays as it is.
bool is_free(const Desk& desk)
{
    const std::string state = desk.text(desk.labelled("@"));
    if (state == "Select:") return true;
    return state == "Add:" && desk.text(prompt::customer).empty() && !desk.link(prompt::item) &&
           desk.text(prompt::quantity).empty() && desk.text(prompt::description).empty();
}

// What a page never tells, and a clerk has typed: it stays with its item when the order comes again. So does who grows it:
// the item names only who usually does.
constexpr std::array<u16, 7> typed_columns = {prompt::nursery,      prompt::ship_from,      prompt::second,
                                              prompt::description,  prompt::agreed_freight, prompt::agreed_price,
                                              prompt::agreed_broker};
struct TypedLine {
    DMA item;  // 0: none, or it is a flower of a bouquet
    std::array<std::string, typed_columns.size()> texts;
};

std::vector<TypedLine> typed_lines(const Desk& desk)
{
    std::vector<TypedLine> lines(fdlin(nullptr, prompt::quantity));
    const u16 codes = desk.labelled("KT");
    for (u16 line = 1; line <= lines.size(); ++line) {
        TypedLine& one = lines[line - 1u];
        one.item = trade::is_kit_part(uchar(desk.text(codes, line)[0])) ? 0 : desk.link(prompt::item, line);
        for (size_t n = 0; n < typed_columns.size(); ++n) one.texts[n] = desk.text(typed_columns[n], line);
    }
    return lines;
}

void put_back(Desk& desk, std::vector<TypedLine> before)
{
    const std::vector<TypedLine> now = typed_lines(desk);
    for (u16 line = 1; line <= now.size(); ++line) {
        const DMA item = now[line - 1u].item;
        const auto known = std::ranges::find(before, item, &TypedLine::item);
        if (!item || known == before.end()) continue;
        const bool has_nursery = !known->texts.front().empty();  // which ships it, too, where nobody else is named
        for (size_t n = 0; n < typed_columns.size(); ++n) {
            const std::string& typed = known->texts[n];
            const bool holds = !typed.empty() || (typed_columns[n] == prompt::ship_from && has_nursery);
            if (holds && typed != desk.text(typed_columns[n], line)) desk.enter(typed_columns[n], line, typed.c_str());
        }
        known->item = 0;
    }
}

void type_order(Desk& desk, const Arrived& order)
{
    desk.press(KEY_CLEAR);
    constexpr std::pair<u16, i32> header[] = {
        {prompt::order, f_number},        {prompt::customer, f_bill_to}, {prompt::ordered_on, f_date},
        {prompt::date, f_ships},          {prompt::ship_to, f_ship_to},  {prompt::their_order, f_their_number},
        {prompt::ordered_by, f_customer}, {prompt::fo, f_routing},       {prompt::reference, f_reference},
        {prompt::ship_via, f_carrier},    {prompt::wanted, f_arrives}};
    for (const auto& [at, field] : header)
        if (const std::string value = order.text(field); !value.empty()) desk.enter(at, 1, value.c_str());
    fdput(order.fields, f_notes, 0, std::string(ctext(fdget(nullptr, prompt::note, 0)).whole()).c_str());
    const std::vector<TypedLine> before = typed_lines(desk);
    enter_lines(desk, order);
    put_back(desk, before);
}

struct Copied {  // of the station's thread alone
    Arrived order;
    std::string complaints;  // told when he sees the order
    i64 next_try = 0;
    bool is_told = false;
};

}  // namespace

void import_order_page(u16 dbcur)
{
    constexpr i64 until_next_try = 5;
    static std::unique_ptr<Copied> waiting;
    static i64 last_look = 0;
    const i64 now = _time64(nullptr);
    if (std::exchange(last_look, now) == now) return;
    if (OrderPage page; read_page(copied_text(), page)) {
        empty_clipboard();
        waiting = std::make_unique<Copied>();
        waiting->complaints = build(dbcur, page, waiting->order);
    }
    PWS* const front = gbl->cur_displayPWS;
    if (!waiting || now < waiting->next_try) return;
    if (!front || !front->app_handle || cmpbn(front->ScreenName, "SO")) return;
    bool is_typed = false;
    document::at_screen(front, [&](Desk& desk) {
        if (!is_free(desk)) return;
        type_order(desk, waiting->order);
        is_typed = true;
        if (waiting->complaints.empty()) return;
        scrndspl(7);  // he sees what it is about
        ::message(MSGF_WARNING, waiting->complaints.c_str());
    });
    if (is_typed) return waiting.reset();
    waiting->next_try = now + until_next_try;
    if (!std::exchange(waiting->is_told, true))
        krt_tell_user("The order that was copied waits until this one is filed or left.");
}

}  // namespace partners
