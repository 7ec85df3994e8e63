// A sales order becomes a purchase order for each nursery that grows or ships it, and the bill that belongs to it. The
// user sees each order before he answers for the nursery.
#include "../../document/kept.h"
#include "../../document/links.h"
#include "../../document/unit_prices.h"
#include "../../trade/box_words.h"
#include "../../trade/delivered.h"
#include "../../trade/deliveries.h"
#include "../../trade/freight.h"
#include "../../trade/party_heads.h"
#include "../../trade/sales_orders.h"
#include "accounting.h"
#include "copies.h"
#include "entries.h"
#include "nursery_bill.h"
#include "partners.h"
#include "post.h"
#include "printing.h"
#include "rec/company.h"
#include "rec/inv.h"
#include "rec/one.h"
#include "rec/item_po.h"
#include "rec/item_so.h"
#include "run.h"
#include "unseen.h"
#include "waiting_events.h"
#include "walk.h"
#include "writers.h"

namespace partners
{

using document::Desk;
using namespace rec;

namespace
{

namespace order
{
enum : u16 {
    p_NUMBER = 9,
    p_VENDOR,
    p_SHIP_TO = 13,
    p_ORDERED_BY = 15,
    p_SHIP_VIA = 21,
    p_COMMENT = 26,
    p_QUANTITY = 32,
    p_OPEN,
    p_ITEM = 34,
    p_DESCRIPTION = 38,
    p_REFERENCE = 40,
    p_COST,
    p_ACCOUNT = 44,
    p_FREIGHT = 51,
    p_FAX = 71
};
}
namespace popup
{
enum : u16 { p_ORDER = 3, p_NOTE = 5, p_TEXT = 7, p_ITEM_LABELS = 9, p_BOX_LABELS };
}

constexpr size_t most_nurseries = 6;
constexpr u16 lines_of_comment = 6;

class NurseryOrders : public Run
{
public:
    NurseryOrders(std::string number, std::unique_ptr<UnderWay> once)
        : number_(std::move(number)), once_(std::move(once))
    {
    }
    void work() override;

    SentOrder sent;   // the one that popup 1 is about
    char answer = 0;  // 'A' accepted, 'P' processed here alone, 'R' refused

private:
    using Lines = std::vector<u16>;  // of the sales order

    std::vector<DMA> nurseries_by_now();
    bool goes_to_typed_address() const;
    void tell_of_others() const;
    std::string dropped(const std::vector<DMA>& nurseries) const;
    DMA grower_of(u16 line) const { return trade::grower_of(dbcur, order_, line); }
    Lines lines_for(DMA nursery) const;
    void order_from(DMA nursery);
    bool wants_again(DMA nursery) const;
    bool files_order(DMA nursery);
    void fill(Desk& desk, DMA nursery);
    void add_line(Desk& desk, DMA nursery, u16 line);
    bool finds_own(Desk& desk);
    void follow_lines(const Desk& desk);
    bool send(DMA nursery, bool has_messages);
    void skip(DMA nursery);
    bool has_link(DMA nursery) const;

    const std::string number_;
    const std::unique_ptr<UnderWay> once_;
    DMA address_ = 0;
    Record order_;
    bool is_olmstar_ = false;
    Lines lines_;                    // of the order that its user sees
    std::string filled_;             // and all that stood there when it opened
    std::vector<std::string> done_;  // told after the last one: a box between two of them would take his next key
};

void NurseryOrders::work()
{
    address_ = sale_numbered(dbcur, number_);
    order_.reset(rcred(dbcur, address_));
    if (!order_) return;
    if (goes_to_typed_address())
        return krt_tell_user(("Nurseries read no one-time address: order " + number_ +
                              " wasn't sent.\rType at Ship to who gets it, also a new name.")
                                 .c_str());
    is_olmstar_ = srhsn(name_of(dbcur, rlget(order_, item_so::ship_to, 1)).c_str(), "OLMSTAR");
    if (const std::string unsent = send_to_customer(dbcur, order_); !unsent.empty()) done_.push_back(unsent);
    std::vector<DMA> asked, all, left;
    for (;;) {
        left = all = nurseries_by_now();
        std::erase_if(left, [&](DMA nursery) { return std::ranges::find(asked, nursery) != asked.end(); });
        if (left.empty() || asked.size() == most_nurseries) break;
        asked.push_back(left.front());
        order_from(left.front());
    }
    const std::string without_goods = dropped(all);
    if (all.empty() && without_goods.empty())
        krt_tell_user(("No line of order " + number_ + " names a nursery. None has an order now.").c_str());
    for (const std::string& what : done_) krt_tell_user(what.c_str());
    std::string left_out;
    for (const DMA nursery : left) left_out += "\r" + name_of(dbcur, nursery);
    if (!left_out.empty()) krt_tell_user(("Six nurseries have their orders. Order by hand from" + left_out).c_str());
    if (!all.empty()) tell_of_others();
    if (!without_goods.empty())
        krt_tell_user(("Nothing on order " + number_ +
                       " comes from these nurseries any more.\rTheir orders and bills still stand:" + without_goods)
                          .c_str());
}

// Reads the order again: it may have been filed anew while its user decided about a nursery. Of one that is gone nobody grows
// any.
std::vector<DMA> NurseryOrders::nurseries_by_now()
{
    const DMA now = sale_numbered(dbcur, number_);
    if (now) order_.reset(rcred(dbcur, now));
    return now ? trade::nurseries_of(dbcur, order_) : std::vector<DMA>();
}

// The order's papers show a one-time address. No message has room for it, and the flowers would go to the customer himself.
bool NurseryOrders::goes_to_typed_address() const
{
    const DMA place = rlget(order_, item_so::ship_to, 1);
    return !document::text_in(order_, item_so::one_time_address).empty() &&
           (!place || place == trade::usual_place(dbcur, rlget(order_, item_so::customer, 1)));
}

// Orders that went out while their nursery still had something to grow.
std::string NurseryOrders::dropped(const std::vector<DMA>& nurseries) const
{
    std::string list;
    for (const DMA at : trade::orders_at_nurseries(dbcur, number_)) {
        const Record order(rcred(dbcur, at));
        const DMA nursery = rlget(order, item_po::vendor, 1);
        const bool is_over = !trade::bills_of(dbcur, at).empty() && bills_to_come(dbcur, at, order_).empty();
        if (std::ranges::find(nurseries, nursery) == nurseries.end() && !is_over)
            list += "\r" + document::text_in(order, item_po::number) + "  " + name_of(dbcur, nursery);
    }
    return list;
}

// Goods that no line names a nursery for, and that we don't have either, come from nowhere.
void NurseryOrders::tell_of_others() const
{
    std::string without;
    for (u16 line = 1; line <= rllin(order_, item_so::item); ++line) {
        const Record item(rcred(dbcur, rlget(order_, item_so::item, line)));
        if (!item || grower_of(line) || rlget(order_, item_so::ship_from, line) || rllin(item, inv::part)) continue;
        if (trade::may_run_out(item) &&
            trade::pieces_in_stock(item) < trade::decimals_in(fdget(order_, item_so::open, line)))
            without += "\r" + document::text_in(item, inv::number);
    }
    if (!without.empty())
        krt_tell_user(("No nursery is named for these, and none has an order for them:" + without).c_str());
}

// ---- Who grows what

NurseryOrders::Lines NurseryOrders::lines_for(DMA nursery) const
{
    Lines lines;
    for (u16 line = 1; line <= rllin(order_, item_so::item); ++line)
        if (rlget(order_, item_so::item, line) &&
            (is_olmstar_ || grower_of(line) == nursery || rlget(order_, item_so::ship_from, line) == nursery))
            lines.push_back(line);
    return lines;
}

// ---- One order

bool NurseryOrders::wants_again(DMA nursery) const
{
    return !order_numbered(dbcur, sent.number) ||
           agrees(name_of(dbcur, nursery) +
                  "\rThis order has been sent to this nursery already.\rSend it again?\r\r          [YES] to resend"
                  "     [NO] to skip");
}

static bool add_comment(Desk& desk, const std::string& words)
{
    u16 line = lines_of_comment;
    while (line && desk.text(order::p_COMMENT, line).empty()) --line;
    if (line < lines_of_comment) desk.enter(order::p_COMMENT, u16(line + 1), words.c_str());
    return line < lines_of_comment;
}

std::string written_on(const Desk& desk)
{
    std::string all;
    for (u16 prompt = order::p_NUMBER; prompt <= order::p_FREIGHT; ++prompt)
        for (u16 line = 1; line <= fdlin(nullptr, prompt); ++line) all += desk.text(prompt, line) + '\r';
    return all;
}

// Empty values are entered, too: an order that is sent again has none of its old words left.
void NurseryOrders::fill(Desk& desk, DMA nursery)
{
    Lines lines = lines_for(nursery);
    if (lines.empty()) return;  // nothing comes from there any more: the order stays as it is, and that is told
    lines_ = std::move(lines);
    const auto enter = [&](u16 prompt, const std::string& value) { desk.enter(prompt, 1, value.c_str()); };
    const u16 shipped = fixget<u16>(order_, item_so::ship_date);
    enter(order::p_NUMBER, sent.number);
    const std::string flags = desk.text(desk.labelled("FL"));  // "0,1": void and closed
    if (flags.starts_with('0')) enter(desk.labelled("FL"), flags.substr(std::min(flags.size(), size_t(2))));
    enter(order::p_VENDOR, id_of(dbcur, nursery));
    enter(desk.labelled("SD"), std::string(ctext(shipped ? stodt2000(shipped) : nullptr).line()));
    enter(order::p_ORDERED_BY, document::text_in(order_, item_so::header));
    enter(order::p_SHIP_VIA, document::text_in(order_, item_so::ship_via));
    enter(desk.labelled("CC"), document::text_in(order_, item_so::cycle));
    enter(order::p_SHIP_TO, id_of(dbcur, receiver_of(dbcur, order_)));
    for (u16 line = 1; line <= lines_of_comment; ++line)
        desk.put(order::p_COMMENT, line, document::text_in(order_, item_so::co, line).c_str());
    const std::string theirs = document::text_in(order_, item_so::customer_po);  // he may want it on his boxes
    if (!theirs.empty() && !has_link(nursery)) add_comment(desk, "Customer PO: " + theirs);
    for (u16 line = 500; line; --line)
        if (desk.link(order::p_ITEM, line) || !desk.text(order::p_QUANTITY, line).empty())
            desk.take_out(order::p_QUANTITY, line);
    sent.lines.clear();
    for (const u16 line : lines_) add_line(desk, nursery, line);
    desk.put(order::p_REFERENCE, 1, document::text_in(order_, item_so::user).c_str());
    filled_ = written_on(desk);
}

void NurseryOrders::add_line(Desk& desk, DMA nursery, u16 line)
{
    const u16 at = u16(sent.lines.size() + 1);
    const auto enter = [&](u16 prompt, const std::string& value) { desk.enter(prompt, at, value.c_str()); };
    const DMA grower = grower_of(line);
    const bool is_his = grower == nursery;  // else he only ships it
    const std::string quantity = document::text_in(order_, item_so::ordered, line);
    enter(order::p_QUANTITY, quantity);
    enter(order::p_ITEM, document::text_in(Record(rcred(dbcur, rlget(order_, item_so::item, line))), inv::number));
    if (trade::is_standing(order_, trade::sales_orders)) enter(order::p_OPEN, quantity);
    enter(order::p_DESCRIPTION, trade::without_box_codes(document::text_in(order_, item_so::description, line)));
    const i64 price = is_his ? s8btd(fdget(order_, item_so::unit_price, line)) : 0;
    enter(order::p_COST, std::to_string(document::shows_cents(order::p_COST) ? document::share(price, 1, 100) : price));
    if (grower && !is_his) {  // into stock it comes once, from its grower
        const DMA account = rlget(Record(rcone(dbcur, one::company)), company::accounts, company::l_cost_of_goods);
        enter(order::p_ACCOUNT, document::text_in(Record(rcred(dbcur, account)), 1));
    }
    sent.lines.push_back({rlget(order_, item_so::ship_from, line), grower, rlget(order_, item_so::second_source, line),
                          rlget(order_, item_so::cross_dock, line),
                          is_his || is_olmstar_ ? document::text_in(order_, item_so::agreed_price, line) : "",
                          std::ranges::count(lines_, trade::kit_of(order_, trade::sales_orders, line)) > 0});
    rlput(nullptr, order::p_DESCRIPTION, at, at);  // is filed nowhere, and moves with its line
}

// The user may have filed the nursery's order himself: then it opens again as it is. False: somebody else has sent it
// meanwhile. Filed under the next free number this one would be another nursery's.
bool NurseryOrders::finds_own(Desk& desk)
{
    const bool is_new = desk.text(desk.labelled("@")) == "Add:";
    if (!is_new || !order_numbered(dbcur, sent.number)) return true;
    if (desk.text(order::p_NUMBER) == sent.number) return false;
    desk.enter(order::p_NUMBER, 1, sent.number.c_str());
    u16 at = 0;  // he may have taken some lines out, or put others between them
    for (u16 filled = 1; filled <= lines_.size(); ++filled) {
        const DMA item = rlget(order_, item_so::item, lines_[filled - 1u]);
        u16 found = u16(at + 1);
        while (found <= rllin(nullptr, order::p_ITEM) && desk.link(order::p_ITEM, found) != item) ++found;
        if (found <= rllin(nullptr, order::p_ITEM)) rlput(nullptr, order::p_DESCRIPTION, at = found, filled);
    }
    return true;
}

// The user may have taken lines out of the nursery's order, or put others between them.
void NurseryOrders::follow_lines(const Desk& desk)
{
    const std::vector<SentOrder::Line> filled = std::exchange(sent.lines, {});
    for (u16 line = 1; line <= fdlin(nullptr, order::p_QUANTITY); ++line) {
        const DMA from = desk.link(order::p_DESCRIPTION, line);
        sent.lines.push_back(from && from <= filled.size() ? filled[from - 1] : SentOrder::Line{});
    }
}

void NurseryOrders::order_from(DMA nursery)
{
    sent = {};
    sent.number = trade::order_at_nursery(dbcur, number_, nursery);
    sent.sales_order = number_;
    sent.nursery = nursery;
    NurseryBill bill(dbcur, order_, sent);
    if (!wants_again(nursery) || !bill.may_come()) return skip(nursery);
    if (!files_order(nursery)) return;
    const bool is_local = answer == 'P',
               has_messages = !is_local && (has_link(nursery) || fax_of(dbcur, nursery).empty());
    const Turn turn;
    if (!bill.file(has_messages)) return;
    const std::string what = is_local ? "Purchase order and invoice were processed locally"
                                      : "Update and order have been sent to " + name_of(dbcur, nursery);
    if ((is_local || send(nursery, has_messages)) && !std::ranges::count(done_, what)) done_.push_back(what);
}

// The user looks at the nursery's order, corrects it perhaps, and answers for the nursery. False: it has none now.
bool NurseryOrders::files_order(DMA nursery)
{
    PWS* const shown = open_for_user("PO");
    if (!shown) return false;
    const InUse alive(shown);
    document::at_screen(shown, [&](Desk& desk) { fill(desk, nursery); });
    answer = 0;
    open_popup("dvn_popup_1");
    const bool is_taken = answer == 'A' || answer == 'P';
    const u32 age = order_->MMD_age;
    nurseries_by_now();
    bool is_filed = false, is_anothers = false;
    document::at_screen(shown, [&](Desk& desk) {
        if (!is_taken) return desk.give_up();
        const document::NumberingLock alone(dbcur, item_po::file);
        is_anothers = !finds_own(desk);
        if (is_anothers) return desk.give_up();
        // "Only eight", says the nursery, and he corrects his customer's order. What he has typed into hers stays.
        if (order_->MMD_age != age && written_on(desk) == filled_) fill(desk, nursery);
        follow_lines(desk);
        if (!sent.note.empty() && add_comment(desk, sent.note)) sent.note.clear();  // its paper has it, too
        is_filed = desk.file() || desk.text(order::p_NUMBER) != sent.number;        // it was on file as it is
    });
    if (is_taken && !is_filed && !is_anothers)
        return krt_tell_user(("Order " + sent.number + " is not filed.").c_str()), false;
    queue_event(shown, KEY_QUIT);
    while (shown->app_handle && gbl->quit != 3) pause_ms(5);
    if (is_anothers) krt_tell_user(("Somebody else has sent order " + sent.number + " meanwhile.").c_str());
    if (!is_taken) skip(nursery);
    return is_filed;
}

// The nursery's messages, paper and fax. False: the messages go later.
bool NurseryOrders::send(DMA nursery, bool has_messages)
{
    const bool has_arrived = !has_messages || send_now(dbcur, nursery);
    document::set_hot_print(own, sent.number.c_str(), document::HOT_DOCUMENT, gbl->pofile[dbcur]);
    if (!print_form("iat173")) krt_tell_user(("Order " + sent.number + " is not on paper.").c_str());
    if (const std::string fax = fax_of(dbcur, nursery); !fax.empty()) fax_to_nursery(dbcur, sent.number, fax);
    return has_arrived;
}

bool NurseryOrders::has_link(DMA nursery) const { return !address_of(Record(rcred(dbcur, nursery))).server.empty(); }

void NurseryOrders::skip(DMA nursery)
{
    constexpr u32 on_an_order = 0x1, skipped = 0x2;
    if (!document::holds(rights::sales_orders, RIGHT_ADD | RIGHT_CHANGE)) return;  // he only looks
    Record record(rcredl(dbcur, address_));
    if (!record) return;
    for (const u16 line : lines_for(nursery)) {
        uchar letters[64] = {};
        flagtb(u32(btflag(fdget(record, item_so::markers, line))) | on_an_order | skipped, letters);
        fdputf(record, item_so::markers, line, letters);
    }
    rcwrtd(dbcur, record.release());
    krt_commit();
}

std::string text(u16 prompt) { return document::text_in(nullptr, prompt); }

void answered(char letter)
{
    PWS* const pws = krt_pws();
    if (NurseryOrders* const run = run_of_popup<NurseryOrders>()) {
        run->answer = letter;
        run->sent.note = text(popup::p_NOTE);
        run->sent.has_item_labels = text(popup::p_ITEM_LABELS) == "Y";
        run->sent.has_box_labels = text(popup::p_BOX_LABELS) == "Y";
        if (letter == 'A') run->sent.popup_text = ctext(fdget(nullptr, popup::p_TEXT, 0)).whole();
    }
    pws->G_control |= GC_LEAVE;
}

}  // namespace

// On the screen of sales orders, for the order that it shows.
void nursery_po_setup()
{
    const std::string number = number_as_shown();
    if (number.empty()) return;
    if (auto once = UnderWay::by_key("SEND" + number)) begin(std::make_unique<NurseryOrders>(number, std::move(once)));
}

void make_nursery_po() { nursery_po_setup(); }

void ini_popup_1()
{
    if (const NurseryOrders* const run = run_of_popup<NurseryOrders>())
        document::set(popup::p_ORDER, run->sent.number.c_str());
    else
        krt_pws()->G_control |= GC_LEAVE;
}

void accept_popup_1() { answered('A'); }
void partial_popup_1() { answered('P'); }
void quit_popup_1()
{
    reset_ctrlc();
    answered('R');
}

}  // namespace partners
