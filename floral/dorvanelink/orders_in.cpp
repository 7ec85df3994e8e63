// A purchase order of the broker becomes a sales order here. It is offered until somebody accepts it; from then on it
// goes its way by itself, also after a power cut, and ends in one commit with the answer to the broker.
#include <cmath>
#include <numeric>
#include "../../document/kept.h"
#include "../../document/unit_prices.h"
#include "../../trade/orders.h"
#include "../../trade/priced_lines.h"
#include "accounting.h"
#include "conversion.h"
#include "deliveries.h"
#include "entries.h"
#include "labels.h"
#include "partners.h"
#include "plain_text.h"
#include "post.h"
#include "printing.h"
#include "readers.h"
#include "rec/inv.h"
#include "rec/item_so.h"
#include "unseen.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

constexpr i64 until_next_offer = 600;  // seconds

struct Offer {  // of the station's thread alone
    i64 set_aside = 0;
    bool notice_shown = false;
} offer;

i64 now() { return _time64(nullptr); }

bool is_on_menu() { return !gbl->cur_displayPWS; }  // not between two screens either

Reading set_aside()
{
    offer.set_aside = now();
    return Reading::waits;
}

// False: not yet.
bool is_time()
{
    if (!offer.set_aside) return true;
    if (!(offer.notice_shown && is_on_menu())) {
        if (std::abs(now() - offer.set_aside) <= until_next_offer) return false;  // the clock may be set back
        offer.notice_shown = false;
    }
    offer.set_aside = 0;
    return true;
}

// ---- The box

u16 buttons[2];

void show_buttons()
{
    PWS* const pws = krt_pws();
    for (u16& handle : buttons)
        if (const u16 old = std::exchange(handle, u16(0))) kill_button(old);
    if (pws->G_kill_buttons) return void(pws->G_kill_buttons = 0);
    constexpr const char* captions[] = {"[{A}]ccept", "[{W}]ait"};
    for (u16 n = 0; n < 2; ++n) {
        BS face{};
        face.x = u16(245 + 80 * n), face.y = 550, face.w = 80, face.d = 30;
        face.key = "AW"[n];
        face.flags = n ? 0 : BTN_MODE4;
        face.text = reinterpret_cast<const uchar*>(captions[n]);
        buttons[n] = button(&face);
    }
}

std::string words(const std::string& typed) { return with_braces(typed); }

std::string offered_lines(u16 dbcur, const Arrived& order, u16 room)
{
    const std::string own = own_code(dbcur);
    std::vector<std::string> lines;
    for (u16 n = 1; n <= fdlin(order.fields, f_item); ++n) {
        const std::string code = order.text(f_item, n);
        if (code.empty() || order.text(f_nursery, n) != own) continue;
        const Record item(rcred(dbcur, find_text(dbcur, gbl->invix1[dbcur], code.c_str())));
        if (!item) continue;
        lines.push_back("  " + words(code) + "{{x120,l180}}" + words(document::text_in(item, inv::description)) +
                        "{{r340}}" + words(order.text(f_quantity, n)) + " \xFE");
    }
    if (lines.size() > room) {
        const size_t more = lines.size() - room + 1u;
        lines.resize(room);
        lines.back() = "  and " + std::to_string(more) + " more\xFE";
    }
    return std::accumulate(lines.begin(), lines.end(), std::string());
}

std::string box_text(u16 dbcur, const Arrived& order)
{
    u16 room = 15;  // lines between the top and the buttons, beside what is always said
    std::string notes;
    for (u16 line : {1, 2})
        if (const std::string note = order.text(f_notes, line); !note.empty())
            notes += (line == 1 ? "\xFE  " : "  ") + words(note) + "\xFE";
    if (!notes.empty()) notes += "\xFE";
    room -= u16(std::ranges::count(notes, '\xFE'));
    return " {{s=16,a=0}}An order is pending from DV Rodira Riverudid {{s=,a=}}\xFE\xFE  For: " +
           words(order.text(f_ship_to_name)) + "\xFE  Customer PO: " + words(order.text(f_their_number)) +
           "    DV Rivuvu PO: " + words(order.text(f_number)) + "\xFE" + notes +
           "  Item No{{x120}}Description{{r340}}Quantity{{x342}}    \xFE" + offered_lines(dbcur, order, room) +
           "\xFE Please select an option:\xFE {Accept}: Create and print the order\xFE"
           " {Wait}: This message will display again in 10 minutes\xFE \xFE \xFE{{c=white}}*";
}

bool is_accepted(u16 dbcur, const Arrived& order)
{
    uchar answer[2] = {'A'};
    const std::string text = box_text(dbcur, order);
    in_popup(
        [&] {
            PWS* const pws = krt_pws();
            const Keep callback(pws->G_button_callback, &show_buttons);
            remove_keystrokes();
            query(MSGF_BUTTONS | MSGF_PRESET | MSGF_BOX, text.c_str(), 0, 0, answer, 1, "ARW");
            if (pws->G_lastkey == KEY_ESC || pws->G_action == EXIT_ESC) *answer = 'W';
        },
        "dvn_order");
    return *answer == 'A';
}

// ---- The sales order

namespace prompt
{
enum : u16 {
    order = 9,
    date = 11,
    wanted = 13,
    customer = 14,
    ship_to = 17,
    salesman = 18,
    their_order = 20,
    ordered_by = 21,
    reference = 23,
    fo = 25,
    ship_via = 26,
    flags = 28,
    note = 34,
    item = 38,
    quantity = 42,
    open = 43,
    description = 44,
    price = 46,
    freight = 47,
    nursery = 53,
    ship_from = 54,
    cross_dock = 55,
    second = 56
};
}

class OrderIn : public Run
{
public:
    OrderIn(Arrived order, std::unique_ptr<UnderWay> once)
        : order_(std::move(order)), number_(order_.text(f_number)), once_(std::move(once))
    {
    }
    void work() override;

private:
    void enter_header(document::Desk& desk);
    std::string gone_already() const;
    bool answer_broker();
    bool has_recipes() const;
    void print();

    const Arrived order_;
    const std::string number_;
    const std::unique_ptr<UnderWay> once_;
};

void OrderIn::enter_header(document::Desk& desk)
{
    const std::string to = id_here(dbcur, order_.text(f_ship_to));
    uchar letters[64] = {};
    flagtb(u32(s8btd(order_.text(f_flags).c_str())), letters);
    const std::pair<u16, std::string> values[] = {{prompt::order, number_},
                                                  {prompt::customer, "DVFLORAL"},
                                                  {prompt::date, order_.text(f_ships)},
                                                  {prompt::ship_to, to.empty() ? order_.text(f_ship_to_name) : to},
                                                  {prompt::their_order, order_.text(f_their_number)},
                                                  {prompt::ordered_by, order_.text(f_customer)},
                                                  {prompt::fo, order_.text(f_routing)},
                                                  {prompt::reference, order_.text(f_reference)},
                                                  {prompt::ship_via, order_.text(f_carrier)},
                                                  {prompt::flags, reinterpret_cast<char*>(letters)},
                                                  {prompt::salesman, "DVFLORAL"},
                                                  {prompt::wanted, order_.text(f_arrives)}};
    // Also what is empty: one that comes again has no carrier perhaps, and isn't confirmed as shipped any more.
    for (const auto& [at, value] : values) desk.enter(at, 1, value.c_str());
    desk.enter(desk.labelled("CY"), 1, order_.text(f_cycle).c_str());
    constexpr u16 lines_for_papers = 2;
    for (u16 line = 1; line <= lines_for_papers; ++line)
        desk.enter(desk.labelled("PA"), line, order_.text(f_popup_text, line).c_str());
    if (order_.text(f_arrives).empty()) desk.put(prompt::wanted, 1, "");  // else it would be wanted today
}

// Of an order that comes again with less: what has left with an invoice, and isn't wanted any more.
std::string OrderIn::gone_already() const
{
    const Record before(
        order_sold(dbcur, document::numbered_as(dbcur, gbl->soix1[dbcur], number_.c_str(), item_so::f_quote, 0)));
    std::set<DMA> ordered;
    const auto item_on = [&](u16 line) {
        return find_text(dbcur, gbl->invix1[dbcur], order_.text(f_item, line).c_str());
    };
    for (u16 line = 1; line <= fdlin(order_.fields, f_item); ++line) ordered.insert(item_on(line));
    std::map<std::string, i64> gone;
    const auto of = [&](DMA at) -> i64& {  // flowers of any color may have been ordered
        const Record item(rcred(dbcur, at));
        const DMA leader = item ? trade::leader_of(dbcur, item) : 0;
        const Record any(ordered.contains(leader) ? rcred(dbcur, leader) : nullptr);
        return gone[any ? document::text_in(any, inv::number) : item ? document::text_in(item, inv::number) : ""];
    };
    for (u16 line = 1; line <= fdlin(order_.fields, f_item); ++line)
        of(item_on(line)) -= quantity_at(order_.fields, f_quantity, line);
    for (u16 line = 1; before && line <= rllin(before, item_so::item); ++line)
        if (const DMA item = rlget(before, item_so::item, line);
            item && !trade::kit_of(before, trade::sales_orders, line))
            of(item) += trade::came_of(before, trade::sales_orders, line);
    std::string list;
    for (const auto& [item, quantity] : gone)
        if (quantity > 0) list += "\r" + item + "  " + trade::quantity_text(quantity);
    return list;
}

bool OrderIn::answer_broker()
{
    std::string name = number_;
    if (!cmpbcn(name.c_str(), "DV", 2)) name.erase(0, 2);
    const std::string to = id_here(dbcur, order_.text(f_ship_to));
    const bool is_known = to.empty() || name_with_id(dbcur, to.c_str());
    const std::string why = is_known ? "" : "ask where it goes, " + to + " is not on file";
    return post(dbcur, {message::k_reply, broker(dbcur), "updates/" + file_safe(name) + ".KAV", number_,
                        written_reply(number_.c_str(), 'A')}) &&
           keep_as(dbcur, order_, message::s_done, broker(dbcur), number_.c_str(), why.c_str());
}

bool OrderIn::has_recipes() const
{
    const Record order(
        rcred(dbcur, document::numbered_as(dbcur, gbl->soix1[dbcur], number_.c_str(), item_so::f_quote, 0)));
    for (u16 line = 1; order && line <= rllin(order, item_so::item); ++line)
        if (has_recipe(dbcur, rlget(order, item_so::item, line))) return true;
    return false;
}

void OrderIn::print()
{
    const std::string skipped = setting("DV SKIP PRINT");
    document::set_hot_print(own, number_.c_str(), document::HOT_DOCUMENT, gbl->sofile[dbcur]);
    bool is_whole = true;
    if (skipped.find('1') == skipped.npos && !document::is_printed_at_once('5')) is_whole &= print_form("iat185");
    if (skipped.find('2') == skipped.npos && has_recipes())
        is_whole &= print_form_with("recipe", {{28, 1, number_}, {29, 1, "1"}, {30, 1, "F"}}, "P;RECIPE LIST");
    if (!is_whole) krt_tell_user(("Not all papers of order " + number_ + " are printed.").c_str());
}

void OrderIn::work()
{
    const std::string gone = gone_already();
    {
        const Turn turn;
        document::Desk desk("SO");
        if (!desk.is_open()) return krt_tell_user(desk.why().c_str());
        enter_header(desk);
        enter_lines(desk, order_);
        desk.why();
        if (!file_asking(desk, "Order " + number_, [this] { return answer_broker(); }))
            return krt_tell_user(
                ("Order " + number_ + " is accepted, and can't be entered yet:\r" + desk.why()).c_str());
    }
    send_now(dbcur, broker(dbcur));
    print();
    if (!gone.empty())
        in_popup([&] {
            const std::string less = "Order " + number_ + " has come again with less than is invoiced already:";
            ::message(MSGF_WARNING, (less + gone).c_str());
        });
    begin(std::make_unique<Conversion>(number_));
}

}  // namespace

namespace
{

constexpr u16 most_rows = 500;

struct OrderedGoods {
    std::string item, quantity;
};

// Which colors had been found for flowers of any. When the same order comes again they may have gone.
class ColorsFound
{
public:
    ColorsFound(document::Desk& desk, const Arrived& order)
    {
        const u16 dbcur = get_thread_dbcur(), codes = desk.labelled("KT");
        for (u16 row = 1; row <= most_rows; ++row) {
            const Record item(rcred(dbcur, desk.link(prompt::item, row)));
            const Record any(item ? rcred(dbcur, trade::leader_of(dbcur, item)) : nullptr);
            if (!any || trade::is_kit_part(uchar(desk.text(codes, row)[0]))) continue;
            const i64 ordered = trade::quantity_in(ctext(desk.text(prompt::quantity, row).c_str())),
                      open = trade::quantity_in(ctext(desk.text(prompt::open, row).c_str()));
            rows_.push_back(
                {desk.text(prompt::item, row), document::text_in(any, inv::number), ordered, ordered - open});
        }
        for (u16 line = 1; !rows_.empty() && line <= fdlin(order.fields, f_item); ++line)
            leave_named(order.text(f_item, line), quantity_at(order.fields, f_quantity, line));
    }

    // What has gone comes first. The rest is of any color again.
    std::vector<OrderedGoods> take(const std::string& any, i64 wanted)
    {
        std::vector<std::pair<Row*, i64>> found;  // each color once: what follows was found for another line
        for (Row& row : rows_) {
            if (row.is_taken || row.any != any) continue;
            if (std::ranges::any_of(found, [&](const auto& own) { return own.first->item == row.item; })) break;
            found.emplace_back(&row, std::min(row.gone, wanted));
            wanted -= found.back().second;
            row.is_taken = true;
        }
        std::vector<OrderedGoods> goods;
        for (auto& [row, quantity] : found) {
            const i64 more = std::min(row->ordered - row->gone, wanted);
            wanted -= more;
            if (quantity + more > 0) goods.push_back({row->item, trade::quantity_text(quantity + more)});
        }
        if (wanted > 0) goods.push_back({any, trade::quantity_text(wanted)});
        return goods;
    }

private:
    struct Row {
        std::string item, any;
        i64 ordered, gone;
        bool is_taken = false;
    };

    // A line that names its color has its own row, also when more of it is ordered by now.
    void leave_named(const std::string& item, i64 quantity)
    {
        const auto is_it = [&](const Row& row) { return !row.is_taken && row.item == item; };
        auto own = std::ranges::find_if(rows_, [&](const Row& row) { return is_it(row) && row.ordered == quantity; });
        if (own == rows_.end() && std::ranges::count_if(rows_, is_it) > 1) own = std::ranges::find_if(rows_, is_it);
        if (own != rows_.end()) own->is_taken = true;
    }

    std::vector<Row> rows_;
};

// What stands on an order of a broker, line by line, as somebody would type it.
class OrderedLines
{
public:
    OrderedLines(document::Desk& desk, const Arrived& order)
        : desk_(desk), order_(order), codes_(desk.labelled("KT")), colors_(desk, order)
    {
    }

    void enter()
    {
        for (u16 row = most_rows; row; --row)
            if (is_taken(row)) desk_.take_out(prompt::quantity, row);
        u16 last_flower = 0;  // that is listed of the bouquet above
        for (u16 line = 1, row = 1; line <= fdlin(order_.fields, f_quantity); ++line, ++row) {
            // The flowers of a bouquet stand below it. Where the broker lists them, too, they are the same, unless his
            // customer wants others in it: then there are as many.
            const bool is_flower = line <= last_flower;
            const std::string item = order_.text(f_item, line);
            const bool is_any = leads(item);
            for (const OrderedGoods& goods : is_any ? colors_.take(item, quantity_at(order_.fields, f_quantity, line))
                                                    : std::vector{OrderedGoods{item, order_.text(f_quantity, line)}}) {
                while (!is_flower && is_taken(row) && !is_listed_again(line, row)) ++row;
                enter_goods(row, line, goods);
            }
            if (is_flower) continue;
            u16 own = 0, listed = 0;
            while (is_part_at(u16(row + own + 1))) ++own;
            while (is_part(u16(line + listed + 1))) ++listed;
            if (own == listed) last_flower = u16(line + listed);
        }
    }

private:
    bool is_taken(u16 row)
    {
        return desk_.link(prompt::item, row) || !desk_.text(prompt::quantity, row).empty() ||
               !desk_.text(prompt::description, row).empty();
    }
    bool is_part_at(u16 row) { return trade::is_kit_part(uchar(desk_.text(codes_, row)[0])); }
    bool is_part(u16 line) const  // of a broker who doesn't say so yet: what costs nothing
    {
        const std::string said = order_.text(f_part, line), price = order_.text(f_price, line);
        return said.empty() ? !price.empty() && sbtof(price.c_str()) == 0 : said == "Y";
    }
    bool is_listed_again(u16 line, u16 row)
    {
        return is_part(line) && desk_.text(prompt::item, row) == order_.text(f_item, line);
    }

    static Record item_called(const std::string& number)
    {
        const u16 dbcur = get_thread_dbcur();
        return Record(rcred(dbcur, find_text(dbcur, gbl->invix1[dbcur], number.c_str())));
    }
    static bool leads(const std::string& item)
    {
        const Record named = item_called(item);
        return named && trade::leads_category(named);
    }

    void enter_said(u16 column, u16 row, const std::string& value)
    {
        if (!value.empty()) desk_.enter(column, row, value.c_str());
    }
    void enter_terms(u16 row, u16 line)
    {
        constexpr std::pair<u16, i32> columns[] = {{prompt::freight, f_freight},
                                                   {prompt::ship_from, f_ship_from},
                                                   {prompt::second, f_second_source},
                                                   {prompt::nursery, f_nursery},
                                                   {prompt::cross_dock, f_cross_dock}};
        for (const auto& [at, field] : columns) enter_said(at, row, order_.text(field, line));
        if (!order_.text(f_cycle).empty())  // all of it, though the first ones went before it was a standing order
            enter_said(prompt::open, row, desk_.text(prompt::quantity, row));
        if (const std::string price = order_.text(f_price, line); !price.empty()) {
            const i64 whole = document::shows_cents(prompt::price) ? 100 : 10000;
            desk_.enter(prompt::price, row, std::to_string(std::llround(sbtof(price.c_str()) * double(whole))).c_str());
        }
    }
    // What was agreed for any color holds for each that is found for it. Each has its own words, unless the broker says more.
    void enter_goods(u16 row, u16 line, const OrderedGoods& goods)
    {
        const std::string ordered = order_.text(f_item, line);
        std::string words = order_.text(f_words, line);
        if (goods.item != ordered && words == document::text_in(item_called(ordered), inv::description)) words.clear();
        enter_said(prompt::item, row, goods.item);
        if (leads(goods.item)) {
            enter_said(prompt::description, row, words);
            enter_terms(row, line);
            return enter_said(prompt::quantity, row, goods.quantity);
        }
        enter_said(prompt::quantity, row, goods.quantity);
        enter_said(prompt::description, row, words);
        enter_terms(row, line);
    }

    document::Desk& desk_;
    const Arrived& order_;
    const u16 codes_;
    ColorsFound colors_;
};

}  // namespace

void enter_lines(document::Desk& desk, const Arrived& order)
{
    OrderedLines(desk, order).enter();
    constexpr u16 most_notes = 6;
    for (u16 line = 1; line <= std::max(fdlin(order.fields, f_notes), most_notes); ++line)
        if (const std::string note = order.text(f_notes, line); note != desk.text(prompt::note, line))
            desk.enter(prompt::note, line, note.c_str());
}

// An order that comes again replaces the one on file: that must be the broker's.
static bool is_of_others(u16 dbcur, const std::string& number, DMA from)
{
    const DMA known = document::numbered_as(dbcur, gbl->soix1[dbcur], number.c_str(), item_so::f_quote, 0);
    const Record record(rcred(dbcur, known));
    return record && rlget(record, item_so::customer, 1) != from;
}

Reading read_order(u16 dbcur, const Arrived& order)
{
    const DMA from = broker(dbcur);
    if (from && is_of_others(dbcur, order.text(f_number), from)) return Reading::of_others;
    if (updates_folder().empty() || !is_time()) return Reading::waits;
    if (!is_on_menu()) {
        if (std::exchange(offer.notice_shown, true)) return Reading::waits;
        krt_tell_user(
            "  \r  \r    {{s=18}}Please exit to the Quenvale Main Menu to receive an order from DV Rivuvu{{s=}}"
            "    \r  \r  ");
        return set_aside();
    }
    // What was accepted last asks about its invoice in a moment, and the key meant for that would answer this offer. It may
    // have waited for the items that came with this one: entered together, the older of two could take the newer one's place.
    if (lacks_items()) make_nursery_so();
    if (is_any_under_way()) return Reading::waits;
    if (!from) {
        krt_tell_user(
            "DV Rivuvu name record not found.\rAdd it now, with correct FTP address,\r"
            "login and password in the email field.\rThis order will retry in 10 minutes.");
        return set_aside();
    }
    offer.notice_shown = false;
    if (!is_accepted(dbcur, order)) return set_aside();
    const document::NumberingLock alone(dbcur, message::file);
    if (was_done(dbcur, order)) return Reading::done;  // at another station
    if (!keep_bytes(dbcur, order)) return set_aside();
    if (!keep_as(dbcur, order, message::s_accepted, from, order.text(f_number).c_str()) || !krt_commit())
        return set_aside();
    make_nursery_so();
    return Reading::done;
}

// They come in a file of their own, which stays while somebody has one of them open.
static bool waits_for_items(const Arrived& order)
{
    const std::string items = updates_folder() + "A" + order_part(order.text(f_number).c_str()) + "I*.KAV";
    WIN32_FIND_DATAA found;
    const HANDLE search = FindFirstFileA(items.c_str(), &found);
    if (search) FindClose(search);
    return search;
}

static std::atomic<bool> has_too_early;

// Asked where it was accepted: another station may take in the last of its items, and somebody types there.
bool lacks_items() { return has_too_early; }

// What was accepted and isn't entered yet goes on: also after a power cut, and as soon as what stood against it is gone.
void make_nursery_so()
{
    has_too_early = false;
    const u16 dbcur = get_thread_dbcur();
    const Record index(ixopen(dbcur, message::file, 2));
    for (Walk accepted(dbcur, index, u16(message::s_accepted)); const DMA at : accepted) {
        const Record record(rcred(dbcur, at));
        if (!record || fixget<u16>(record, message::kind) != message::k_order) continue;
        Arrived order;
        const std::string id = document::text_in(record, message::id);
        if (!read(bytes_of(exchange_folder(dbcur) + id), 0, order)) continue;
        if (waits_for_items(order)) {
            has_too_early = true;
            continue;
        }
        order.id = id;
        if (auto once = UnderWay::begin(id)) begin(std::make_unique<OrderIn>(std::move(order), std::move(once)));
    }
}

}  // namespace partners
