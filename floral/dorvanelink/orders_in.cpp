// A purchase order of the broker becomes a sales order here. It is offered until somebody accepts it; from then on it
// goes its way by itself, also after a power cut, and ends in one commit with the answer to the broker.
#include <cmath>
#include <numeric>
#include "../../document/kept.h"
#include "../../trade/delivered.h"
#include "../../trade/deliveries.h"
#include "../../trade/priced_lines.h"
#include "accounting.h"
#include "conversion.h"
#include "entries.h"
#include "labels.h"
#include "partners.h"
#include "plain_text.h"
#include "post.h"
#include "printing.h"
#include "readers.h"
#include "rec/inv.h"
#include "rec/item_so.h"
#include "sales_order.h"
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
        const Record item(rcred(dbcur, item_numbered(dbcur, code)));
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
    // Empty values, too: an order that comes again has no carrier perhaps, and isn't confirmed as shipped any more.
    for (const auto& [at, value] : values) desk.enter(at, 1, value.c_str());
    desk.enter(desk.labelled("CY"), 1, order_.text(f_cycle).c_str());
    constexpr u16 lines_for_papers = 2;
    for (u16 line = 1; line <= lines_for_papers; ++line)
        desk.enter(desk.labelled("PA"), line, order_.text(f_popup_text, line).c_str());
    if (order_.text(f_arrives).empty()) desk.put(prompt::wanted, 1, "");  // else it would be wanted today
}

// With how much of it has gone on all its invoices; a standing one is as it was ordered.
static Record order_sold(u16 dbcur, DMA sales_order)
{
    Record order(rcredf(dbcur, sales_order, gbl->sofile[dbcur]));
    const std::vector<DMA> sold =
        order && !trade::has_deliveries(order) ? trade::invoices_of(dbcur, sales_order) : std::vector<DMA>();
    return sold.empty() ? std::move(order) : trade::order_with(dbcur, sold);
}

// An order may come again with less than has left with its invoices: what isn't wanted any more.
std::string OrderIn::gone_already() const
{
    const Record before(order_sold(dbcur, sale_numbered(dbcur, number_)));
    std::set<DMA> ordered;
    const auto item_on = [&](u16 line) { return item_numbered(dbcur, order_.text(f_item, line)); };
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
    const Record order(rcred(dbcur, sale_numbered(dbcur, number_)));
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

// An order that comes again replaces the one on file: that must be the broker's.
static bool is_of_others(u16 dbcur, const std::string& number, DMA from)
{
    const DMA known = sale_numbered(dbcur, number);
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
    // The order that was accepted last asks about its invoice in a moment, and the key meant for that would answer this offer.
    // It may have waited for the items that came with this one: entered together, the older could take the newer one's place.
    if (lacks_items()) make_nursery_so();
    if (is_any_under_way()) return Reading::waits;
    if (!from) {
        std::string words = no_broker;
        krt_tell_user((words += "\rThis order will retry in 10 minutes.").c_str());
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

// An order's items come in a file of their own, which stays while somebody has one of them open.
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

// Enters the orders that were accepted and aren't entered yet, also those from before a power cut.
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
