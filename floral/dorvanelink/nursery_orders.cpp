// A sales order becomes a purchase order for each nursery that grows or ships it, and the bill that belongs to it. The
// user sees each order before he answers for the nursery.
#include "../../document/kept.h"
#include "../../document/links.h"
#include "../../document/unit_prices.h"
#include "../../trade/box_words.h"
#include "../../trade/delivered.h"
#include "../../trade/freight.h"
#include "../../trade/party_heads.h"
#include "../../trade/sales_orders.h"
#include "accounting.h"
#include "deliveries.h"
#include "entries.h"
#include "mail.h"
#include "new_files.h"
#include "partners.h"
#include "post.h"
#include "printing.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/item_pi.h"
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
namespace bill
{
enum : u16 { p_NUMBER = 9, p_ORDER = 12 };
}
namespace popup
{
enum : u16 { p_ORDER = 3, p_NOTE = 5, p_TEXT = 7, p_ITEM_LABELS = 9, p_BOX_LABELS };
}

constexpr size_t most_nurseries = 6;
constexpr u16 lines_of_comment = 6;

bool begins(const std::string& text, const char* word) { return !cmpbcn(text.c_str(), word, int(strlen(word))); }

std::string dialled(const std::string& number)  // a long distance call begins with 1
{
    return number.size() > 7 && number[0] != '1' ? "1" + number : number;
}

std::string fax_folder(u16 dbcur)
{
    std::string folder = setting("FAX PATH");
    if (folder.empty()) folder = exchange_folder(dbcur) + "..\\FAX";
    while (folder.ends_with('\\') || folder.ends_with('/')) folder.pop_back();
    pf_new_folder(folder.c_str());
    return folder + "\\";
}

// The first address gets it, the others read along. False: he has none.
bool mail_to(MMD* customer, const std::string& number)
{
    std::string to, copies;
    for (u16 line = 1; line <= fdlin(customer, name::email); ++line) {
        const std::string address = document::text_in(customer, name::email, line);
        if (address.empty() || uchar(address[0]) >= 128 || is_ftp_line(address)) continue;
        if (to.empty())
            to = address;
        else
            copies += (copies.empty() ? "" : ",") + address;
    }
    if (!to.empty()) email_document(to.c_str(), copies.c_str(), number.c_str(), MAIL_SALES_ORDER, 1);
    return !to.empty();
}

// To whom the customer's record names by now: a wrong address may be why it failed.
class Letter : public Run
{
public:
    explicit Letter(std::string number) : number_(std::move(number)) {}
    void work() override
    {
        const DMA order = document::numbered_as(dbcur, gbl->soix1[dbcur], number_.c_str(), item_so::f_quote, 0);
        const Record record(rcred(dbcur, order)), customer(rcred(dbcur, rlget(record, item_so::customer, 1)));
        if (customer) mail_to(customer, number_);
    }

private:
    const std::string number_;
};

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
    void send_to_customer();
    bool fax_to(MMD* customer) const;
    void tell_of_others() const;
    std::string dropped(const std::vector<DMA>& nurseries) const;
    DMA grower_of(u16 line) const { return trade::grower_of(dbcur, order_, line); }
    bool is_standing() const { return trade::is_standing(order_, trade::sales_orders); }
    Lines lines_for(DMA nursery) const;
    void order_from(DMA nursery);
    bool wants_again(DMA nursery) const;
    void fill(Desk& desk, DMA nursery, const Lines& lines);
    void open_again(Desk& desk, const Lines& lines);
    void keep_note(Desk& desk);
    void follow_lines(const Desk& desk);
    std::vector<DMA> bills_to_come(DMA order) const;
    std::vector<std::string> earlier_bills() const;
    size_t deliveries_before(const std::vector<std::string>& earlier) const;
    bool keep_delivery(std::vector<std::string> earlier) const;
    bool may_bill_anew();
    bool bill();
    void skip(const Lines& lines);
    void expect_answer();
    std::string fax_of(DMA nursery) const;
    bool has_link(DMA nursery) const;
    void fax_order(const std::string& fax);

    const std::string number_;
    const std::unique_ptr<UnderWay> once_;
    DMA address_ = 0;
    Record order_;
    bool is_olmstar_ = false;
    std::vector<std::string> agreed_;  // of what his earlier bills ask before they go
    bool is_next_delivery_ = false;    // of a standing order: those stay
    std::vector<std::string> done_;    // told after the last one: a box between two of them would take his next key
};

void NurseryOrders::work()
{
    address_ = document::numbered_as(dbcur, gbl->soix1[dbcur], number_.c_str(), item_so::f_quote, 0);
    order_.reset(rcred(dbcur, address_));
    if (!order_) return;
    if (goes_to_typed_address())
        return krt_tell_user(("Nurseries read no one-time address: order " + number_ +
                              " wasn't sent.\rType at Ship to who gets it, also a new name.")
                                 .c_str());
    is_olmstar_ = srhsn(name_of(dbcur, rlget(order_, item_so::ship_to, 1)).c_str(), "OLMSTAR");
    send_to_customer();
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

// What is filed while he decides about one of them holds for that one, too. Of an order that is gone nobody grows any.
std::vector<DMA> NurseryOrders::nurseries_by_now()
{
    const DMA now = document::numbered_as(dbcur, gbl->soix1[dbcur], number_.c_str(), item_so::f_quote, 0);
    if (now) order_.reset(rcred(dbcur, now));
    return now ? trade::nurseries_of(dbcur, order_) : std::vector<DMA>();
}

// As its papers say. No message has room for it, and the flowers would go to the customer himself.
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
        const bool is_over = !all_billed(dbcur, at).bills.empty() && bills_to_come(at).empty();
        if (std::ranges::find(nurseries, nursery) == nurseries.end() && !is_over)
            list += "\r" + document::text_in(order, item_po::number) + "  " + name_of(dbcur, nursery);
    }
    return list;
}

// What lies on no shelf of ours comes from nowhere, unless a line names who grows it.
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

// ---- The customer's copy

void NurseryOrders::send_to_customer()
{
    const Record customer(rcred(dbcur, rlget(order_, item_so::customer, 1)));
    bool faxes = false, mails = false;
    for (u16 line = 1; line <= fdlin(customer, name::notes); ++line) {
        const std::string note = document::text_in(customer, name::notes, line);
        faxes |= begins(note, "FAX ORDER");
        mails |= begins(note, "EMAIL ORDER");
    }
    if (!faxes && !mails) return;
    if (!agrees(document::text_in(customer, name::full_name) +
                "\rFax and/or email this order now?\r\r          [YES] to send     [NO] to skip"))
        return;
    std::string missing;
    if (faxes && !fax_to(customer)) missing = "\rPhone of the kind FAX";
    if (mails && !mail_to(customer, number_)) missing += "\rE-mail";
    if (!missing.empty())
        krt_tell_user((document::text_in(customer, name::full_name) + " lacks this, and order " + number_ +
                       " was not sent there:" + missing)
                          .c_str());
}

// Whatever sends faxes reads the number above the text.
void write_fax(const char* form, u16 file, const std::string& number, const std::string& path, const std::string& fax)
{
    PWS* const pws = krt_pws();
    document::set_hot_print(pws, number.c_str(), document::HOT_DOCUMENT, file);
    DeleteFileA(path.c_str());
    const bool is_written = print_form_with(form, {}, "F;" + path);
    pws->s_hot_print[0] = pws->e_hot_print[0] = 0;
    const std::string text = bytes_of(path);
    if (!is_written || !write_file_whole(path, "::" + dialled(fax) + "\r\n" + text))
        krt_tell_user(("The fax for order " + number + " could not be written.").c_str());
}

bool NurseryOrders::fax_to(MMD* customer) const  // false: he has no number for it
{
    bool has_number = false;
    for (u16 line = 1; line <= fdlin(customer, name::phone_labels); ++line) {
        const std::string fax = document::text_in(customer, name::phones, line);
        if (fax.empty() || !document::text_in(customer, name::phone_labels, line).starts_with("FAX")) continue;
        has_number = true;
        write_fax("iat185", gbl->sofile[dbcur], number_,
                  fax_folder(dbcur) + file_safe(number_) + std::to_string(line) + ".TXT", fax);
    }
    return has_number;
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
    return !find_text(dbcur, gbl->poix1[dbcur], sent.number.c_str()) ||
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

void NurseryOrders::fill(Desk& desk, DMA nursery, const Lines& lines)
{
    const auto day = [](u16 value) { return std::string(ctext(value ? stodt2000(value) : nullptr).line()); };
    // Also what is empty: an order that is sent again has none of its old words left.
    const auto enter = [&](u16 prompt, u16 line, const std::string& value) { desk.enter(prompt, line, value.c_str()); };
    const u16 shipped = fixget<u16>(order_, item_so::ship_date);
    enter(order::p_NUMBER, 1, sent.number);
    const std::string flags = desk.text(desk.labelled("FL"));  // "0,1": void and closed
    if (flags.starts_with('0')) enter(desk.labelled("FL"), 1, flags.substr(std::min(flags.size(), size_t(2))));
    enter(order::p_VENDOR, 1, id_of(dbcur, nursery));
    enter(desk.labelled("SD"), 1, day(shipped));
    enter(order::p_ORDERED_BY, 1, document::text_in(order_, item_so::header));
    enter(order::p_SHIP_VIA, 1, document::text_in(order_, item_so::ship_via));
    enter(desk.labelled("CC"), 1, document::text_in(order_, item_so::cycle));
    enter(order::p_SHIP_TO, 1, id_of(dbcur, receiver_of(dbcur, order_)));
    for (u16 line = 1; line <= lines_of_comment; ++line)
        desk.put(order::p_COMMENT, line, document::text_in(order_, item_so::co, line).c_str());
    const std::string theirs = document::text_in(order_, item_so::customer_po);  // he may want it on his boxes
    if (!theirs.empty() && !has_link(nursery)) add_comment(desk, "Customer PO: " + theirs);
    for (u16 line = 500; line; --line)
        if (desk.link(order::p_ITEM, line) || !desk.text(order::p_QUANTITY, line).empty())
            desk.take_out(order::p_QUANTITY, line);
    sent.lines.clear();
    const DMA account = rlget(Record(rcone(dbcur, one::company)), company::accounts, company::l_cost_of_goods);
    const std::string cost_of_goods = document::text_in(Record(rcred(dbcur, account)), 1);
    u16 at = 0;
    for (const u16 line : lines) {
        const DMA grower = grower_of(line);
        const bool is_his = grower == nursery;  // else he only ships it
        const Record item(rcred(dbcur, rlget(order_, item_so::item, line)));
        ++at;
        enter(order::p_QUANTITY, at, document::text_in(order_, item_so::ordered, line));
        enter(order::p_ITEM, at, document::text_in(item, inv::number));
        if (is_standing()) enter(order::p_OPEN, at, document::text_in(order_, item_so::ordered, line));
        const std::string words = document::text_in(order_, item_so::description, line);
        enter(order::p_DESCRIPTION, at, trade::without_box_codes(words));
        const i64 price = is_his ? s8btd(fdget(order_, item_so::unit_price, line)) : 0;
        const i64 cost = document::shows_cents(order::p_COST) ? document::share(price, 1, 100) : price;
        desk.enter(order::p_COST, at, std::to_string(cost).c_str());
        if (grower && !is_his) enter(order::p_ACCOUNT, at, cost_of_goods);  // into stock it comes once, from its grower
        const u16 bouquet = trade::kit_of(order_, trade::sales_orders, line);
        sent.lines.push_back({rlget(order_, item_so::ship_from, line), grower,
                              rlget(order_, item_so::second_source, line), rlget(order_, item_so::cross_dock, line),
                              is_his || is_olmstar_ ? document::text_in(order_, item_so::user + 5, line) : "",
                              std::ranges::find(lines, bouquet) != lines.end()});
        rlput(nullptr, order::p_DESCRIPTION, at, at);  // is filed nowhere, and moves with its line
    }
    desk.put(order::p_REFERENCE, 1, document::text_in(order_, item_so::user).c_str());
}

// As he has corrected it.
void NurseryOrders::open_again(Desk& desk, const Lines& lines)
{
    desk.enter(order::p_NUMBER, 1, sent.number.c_str());
    u16 at = 0;  // he may have taken some out, or put others between them
    for (u16 filled = 1; filled <= lines.size(); ++filled) {
        const DMA item = rlget(order_, item_so::item, lines[filled - 1u]);
        u16 found = u16(at + 1);
        while (found <= rllin(nullptr, order::p_ITEM) && desk.link(order::p_ITEM, found) != item) ++found;
        if (found <= rllin(nullptr, order::p_ITEM)) rlput(nullptr, order::p_DESCRIPTION, at = found, filled);
    }
}

// Behind the order's own, as its paper has it, too.
void NurseryOrders::keep_note(Desk& desk)
{
    if (!sent.note.empty() && add_comment(desk, sent.note)) sent.note.clear();
}

// Its user may have taken lines out meanwhile, or put others between them.
void NurseryOrders::follow_lines(const Desk& desk)
{
    const std::vector<SentOrder::Line> filled = std::exchange(sent.lines, {});
    for (u16 line = 1; line <= fdlin(nullptr, order::p_QUANTITY); ++line) {
        const DMA from = desk.link(order::p_DESCRIPTION, line);
        sent.lines.push_back(from && from <= filled.size() ? filled[from - 1] : SentOrder::Line{});
    }
}

std::string written_on(const Desk& desk)
{
    std::string all;
    for (u16 prompt = order::p_NUMBER; prompt <= order::p_FREIGHT; ++prompt)
        for (u16 line = 1; line <= fdlin(nullptr, prompt); ++line) all += desk.text(prompt, line) + '\r';
    return all;
}

void NurseryOrders::order_from(DMA nursery)
{
    const Lines lines = lines_for(nursery);
    sent = {};
    sent.number = trade::order_at_nursery(dbcur, number_, nursery);
    sent.sales_order = number_;
    sent.nursery = nursery;
    if (!wants_again(nursery) || !may_bill_anew()) return skip(lines);
    PWS* const shown = open_for_user("PO");
    if (!shown) return;
    const InUse alive(shown);
    std::string filled;
    document::at_screen(shown, [&](Desk& desk) {
        fill(desk, nursery, lines);
        filled = written_on(desk);
    });
    answer = 0;
    open_popup("dvn_popup_1");
    const bool is_taken = answer == 'A' || answer == 'P';
    // "Only eight", says the nursery, and he corrects his customer's order. What he has typed into hers stays.
    const u32 age = order_->MMD_age;
    const std::vector<DMA> by_now = nurseries_by_now();
    const bool has_changed = order_->MMD_age != age && std::ranges::find(by_now, nursery) != by_now.end();
    bool is_filed = false, was_sent = false;
    document::at_screen(shown, [&](Desk& desk) {
        if (!is_taken) return desk.give_up();
        // Somebody else may have sent it meanwhile: filed under the next free number this would be another nursery's.
        const document::NumberingLock alone(dbcur, item_po::file);
        const bool is_new = desk.text(desk.labelled("@")) == "Add:";
        const bool is_on_file = is_new && find_text(dbcur, gbl->poix1[dbcur], sent.number.c_str());
        const bool is_cleared = desk.text(order::p_NUMBER) != sent.number;  // he has filed it there himself
        was_sent = is_on_file && !is_cleared;
        if (was_sent) return desk.give_up();
        if (is_on_file) open_again(desk, lines);
        if (has_changed && written_on(desk) == filled) fill(desk, nursery, lines_for(nursery));
        follow_lines(desk);
        keep_note(desk);
        is_filed = desk.file() || (is_on_file && desk.text(order::p_NUMBER) != sent.number);  // nothing was added
    });
    if (is_taken && !is_filed && !was_sent) return krt_tell_user(("Order " + sent.number + " is not filed.").c_str());
    queue_event(shown, KEY_QUIT);
    while (shown->app_handle && gbl->quit != 3) pause_ms(5);
    if (was_sent) return krt_tell_user(("Somebody else has sent order " + sent.number + " meanwhile.").c_str());
    if (!is_taken) return skip(lines_for(nursery));
    sent.is_faxed = !has_link(nursery) && !fax_of(nursery).empty();
    if (answer == 'A' && !sent.is_faxed) expect_answer();
    const Turn turn;
    if (!bill()) return;
    bool has_arrived = true;
    if (answer == 'A') {
        has_arrived = sent.is_faxed || send_now(dbcur, nursery);
        document::set_hot_print(own, sent.number.c_str(), document::HOT_DOCUMENT, gbl->pofile[dbcur]);
        if (!print_form("iat173")) krt_tell_user(("Order " + sent.number + " is not on paper.").c_str());
        fax_order(fax_of(nursery));
    }
    const std::string what = answer == 'A' ? "Update and order have been sent to " + name_of(dbcur, nursery)
                                           : "Purchase order and invoice were processed locally";
    if (has_arrived && std::ranges::find(done_, what) == done_.end()) done_.push_back(what);
}

// From now on it is late without one: also when this station ends before the order is on its way.
void NurseryOrders::expect_answer()
{
    Record order(rcredl(dbcur, find_text(dbcur, gbl->poix1[dbcur], sent.number.c_str())));
    if (!order) return;
    partners::expect_answer(order);
    rcwrtd(dbcur, order.release());
    krt_commit();
}

// Empty: he gets no fax.
std::string NurseryOrders::fax_of(DMA nursery) const
{
    const Record record(rcred(dbcur, nursery));
    for (u16 line = 1; line <= fdlin(record, name::phone_labels); ++line)
        if (document::text_in(record, name::phone_labels, line) == "FAX")
            return document::text_in(record, name::phones, line);
    return {};
}

bool NurseryOrders::has_link(DMA nursery) const { return !address_of(Record(rcred(dbcur, nursery))).server.empty(); }

void NurseryOrders::fax_order(const std::string& fax)
{
    std::string digits;
    for (const char c : sent.number.substr(1))
        if (std::isdigit(uchar(c))) digits += c;
    if (!fax.empty())
        write_fax("iat173", gbl->pofile[dbcur], sent.number, fax_folder(dbcur) + "F" + digits + ".TXT", fax);
}

// What a standing order has brought is over once it was invoiced.
std::vector<DMA> NurseryOrders::bills_to_come(DMA order) const
{
    return trade::has_deliveries(order_) ? partners::bills_to_come(dbcur, order, address_)
                                         : all_billed(dbcur, order).bills;
}

// Those that the new one takes the place of; of several deliveries that were sent ahead only that of the last.
std::vector<std::string> NurseryOrders::earlier_bills() const
{
    std::vector<std::string> numbers;
    const DMA order = find_text(dbcur, gbl->poix1[dbcur], sent.number.c_str());
    if (!order || is_next_delivery_) return numbers;
    std::vector<DMA> bills = bills_to_come(order);
    if (is_standing() && bills.size() > 1) bills = {bills.back()};
    for (const DMA at : bills) numbers.push_back(document::text_in(Record(rcred(dbcur, at)), item_pi::number));
    return numbers;
}

// What a nursery is told of a delivery takes the place of what it has not read of that one yet, and of no other. One whose
// bill was made void, or deleted, comes again.
size_t NurseryOrders::deliveries_before(const std::vector<std::string>& earlier) const
{
    const DMA address = find_text(dbcur, gbl->poix1[dbcur], sent.number.c_str());
    const Record order(rcred(dbcur, address));
    if (!order) return 0;
    std::vector<std::string> standing;
    for (const DMA at : all_billed(dbcur, address).bills)
        standing.push_back(document::text_in(Record(rcred(dbcur, at)), item_pi::number));
    const auto is_among = [](const std::vector<std::string>& bills, const std::string& number) {
        return std::ranges::find(bills, number) != bills.end();
    };
    u16 line = fdlin(order, item_po::deliveries);
    if (!line) return standing.size() - earlier.size();  // sent before that was kept
    for (; line; --line) {
        const std::string number = document::text_in(order, item_po::deliveries, line);
        if (is_among(earlier, number)) return line - 1u;
        if (number.empty() || is_among(standing, number)) return line;
    }
    return 0;
}

// Its bill may be another one than before: what a trucker has billed with that is this delivery's.
bool NurseryOrders::keep_delivery(std::vector<std::string> earlier) const
{
    const DMA address = find_text(dbcur, gbl->poix1[dbcur], sent.number.c_str());
    const std::vector<DMA> bills = all_billed(dbcur, address).bills;
    Record order;
    if (bills.empty() || !document::hold_other(dbcur, address, order) || !order) return false;
    const std::string number = document::text_in(Record(rcred(dbcur, bills.back())), item_pi::number);
    const u16 line = u16(sent.deliveries_before + 1);
    if (const std::string before = document::text_in(order, item_po::deliveries, line); !before.empty())
        earlier.push_back(before);
    fdput(order, item_po::deliveries, line, number.c_str());
    return trade::name_instead(dbcur, order, earlier, number) && rcwrtd(dbcur, order.release()) != 0;
}

bool drop_bills(Desk& desk, const std::vector<std::string>& numbers)
{
    return std::ranges::all_of(numbers, [&](const std::string& number) {
        desk.enter(bill::p_NUMBER, 1, number.c_str());
        return desk.end('D');
    });
}

// Bills of an order that was sent before may be paid, or closed with their period. That is asked before the order
// changes: it says what they were paid for.
bool NurseryOrders::may_bill_anew()
{
    agreed_.clear();
    is_next_delivery_ = false;
    const std::vector<std::string> earlier = earlier_bills();
    if (earlier.empty()) return true;
    is_next_delivery_ =
        is_standing() && agrees(
                             "What was sent of this standing order is not invoiced yet.\rIs this its next delivery?"
                             "\r\r          [YES] for the next one     [NO] to correct the last one");
    if (is_next_delivery_) return true;
    const Turn turn;
    Desk desk("PI");
    if (rehearse_asking(desk, "Bill for order " + sent.number, [&] { return drop_bills(desk, earlier); })) {
        agreed_ = desk.agreed();
        return true;
    }
    krt_tell_user(("Order " + sent.number + " keeps its old bill, and is not sent.\r" + desk.why()).c_str());
    return false;
}

// The nursery's bill comes with its order. One of an order that was sent before goes first, and gives back its quantities.
// The messages are written with the new one.
bool NurseryOrders::bill()
{
    const std::vector<std::string> earlier = earlier_bills();
    sent.deliveries_before = deliveries_before(earlier);
    Desk desk("PI");
    for (const std::string& question : agreed_) desk.agree_to(question.c_str());
    desk.agree_to("Is this a further delivery");
    const bool grows_any = std::ranges::find(sent.lines, sent.nursery, &SentOrder::Line::nursery) != sent.lines.end();
    if (!grows_any) desk.agree_to("Invoice total is zero");  // who only ships is paid nothing for the goods
    const auto tell_nursery = [&] {
        return answer != 'A' || sent.is_faxed ||
               (post_items(dbcur, sent) && post_customer(dbcur, sent) && post_order(dbcur, sent));
    };
    const auto bill_anew = [&] {
        if (!drop_bills(desk, earlier)) return false;
        desk.enter(bill::p_ORDER, 1, sent.number.c_str());
        return desk.file(tell_nursery) && keep_delivery(earlier);
    };
    if (replace_asking(desk, "Bill for order " + sent.number, bill_anew)) return true;
    const std::string before = earlier.empty() ? "has no bill, and" : "keeps its old bill, and";
    krt_tell_user(("Order " + sent.number + " " + before + " is not sent.\r" + desk.why()).c_str());
    return false;
}

void NurseryOrders::skip(const Lines& lines)
{
    constexpr u32 on_an_order = 0x1, skipped = 0x2;
    if (!document::holds(rights::sales_orders, RIGHT_ADD | RIGHT_CHANGE)) return;  // he only looks
    Record record(rcredl(dbcur, address_));
    if (!record) return;
    for (const u16 line : lines) {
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
        run->sent.flag_128 = text(popup::p_ITEM_LABELS) != "Y";
        run->sent.flag_256 = text(popup::p_BOX_LABELS) != "Y";
        if (letter == 'A') run->sent.popup_text = ctext(fdget(nullptr, popup::p_TEXT, 0)).whole();
    }
    pws->G_control |= GC_LEAVE;
}

}  // namespace

void mail_again(const std::string& order) { begin(std::make_unique<Letter>(order)); }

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
