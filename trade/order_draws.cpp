// Goods taken from orders by invoices, and given back.
#include "order_lines.h"
#include "order_rest.h"
#include <set>
#include "../document/links.h"
#include "delivered.h"
#include "deliveries.h"
#include "invoices.h"
#include "priced_lines.h"
#include "sales_orders.h"
#include "rec/doc.h"
#include "rec/item_pi.h"
#include "rec/item_si.h"
#include "rec/tj.h"
#include "walk.h"

namespace trade
{

namespace
{

struct Sought {  // what a line of an invoice names
    const Goods& goods;
    std::string words;
    DMA any_of_kind;          // the item that stands for all of its category
    i64 rest;                 // that no line of the order has yet
    const Sought* kit;        // whose part it is; null: it is sold alone
    std::set<u16> from = {};  // lines of the order
};

// A serial number is one machine, whatever lot and place are said beside it. Where the order says none, any will do.
bool may_be_same(const std::array<DMA, 3>& ordered, const std::array<DMA, 3>& sold)
{
    if (ordered[0] && ordered[0] == sold[0]) return true;
    for (size_t i = 0; i < ordered.size(); ++i)
        if (ordered[i] && ordered[i] != sold[i]) return false;
    return true;
}

// Those that name the order, each with its entries: see(address, invoice, entry).
template <class See>
void see_invoices(u16 dbcur, MMD* order, const OrderKind& kind, See see)
{
    MMD* const index = kind.file == rec::item_so::file ? gbl->siix2[dbcur] : gbl->piix5[dbcur];
    for (Walk its(dbcur, index, order->MMD_RCD->RCD_mlDMA); const DMA address : its) {
        const Record invoice(rcred(dbcur, address)), entry = invoice ? entry_of(dbcur, invoice) : Record();
        if (entry) see(address, invoice, entry);
    }
}

class Order
{
public:
    Order(u16 dbcur, DMA address, const OrderKind& kind)
        : dbcur_(dbcur),
          kind_(kind),
          record_(rcredlf(dbcur, address, kind.file)),
          items_count_it_(record_ && !is_closed() && !is_void())
    {
    }
    // As it would be: it is never written, and its items don't change.
    Order(u16 dbcur, const OrderKind& kind, Record trial)
        : dbcur_(dbcur), kind_(kind), record_(std::move(trial)), items_count_it_(false)
    {
    }
    explicit operator bool() const { return bool(record_); }

    bool is_of_its_kind() const
    {
        const bool is_quote =
            kind_.file == rec::item_so::file && fixget<u16>(record_, rec::item_so::status) & rec::item_so::f_quote;
        return record_->MMD_RCD->RCD_fl == kind_.file && !is_quote;
    }
    bool is_standing() const { return trade::is_standing(record_, kind_); }
    bool is_closed() const { return fixget<u16>(record_, rec::item_po::status) & rec::item_po::f_closed; }
    bool is_void() const { return fixget<u16>(record_, rec::item_po::status) & rec::item_po::f_void; }
    void close(bool closed) { put_flag(record_, rec::item_po::f_closed, closed); }

    bool is_used_up() const  // by as many invoices as it is for
    {
        const uchar* const left = fdget(record_, kind_.invoices_left, 1);
        return !is_blank(left) && !sbtos(left);
    }

    // A clerk has closed it: what had not come, or would have come again, is not wanted any more.
    bool is_given_up() const { return is_closed() && !is_used_up() && (is_standing() || !is_complete()); }

    void mark_backordered(bool on) { put_flag(record_, kind_.is_backordered, on); }

    // Some orders are for a number of invoices. Those without one hold nothing, 0 or -1.
    void count_invoice()
    {
        const i16 left = sbtos(fdget(record_, kind_.invoices_left, 1));
        if (left <= 0) return;
        fdput(record_, kind_.invoices_left, 1, std::to_string(left - 1).c_str());
        if (left == 1) close(true);
    }
    void count_back()
    {
        const uchar* const text = fdget(record_, kind_.invoices_left, 1);
        const i16 left = sbtos(text);
        const bool used_up = !left && !is_blank(text) && is_closed();
        if (left > 0 || used_up) fdput(record_, kind_.invoices_left, 1, std::to_string(left + 1).c_str());
    }

    // Of a standing order the next delivery ships a cycle later, and behind the invoice.
    void date_invoice(u16 day)
    {
        if (day <= last_invoice()) return;
        fixput(record_, rec::item_po::last_invoice, day);
        if (const i64 days = cycle())
            move_delivery((std::max(day - fixget<u16>(record_, rec::item_so::ship_date), 0) / days + 1) * days);
    }

    // A standing order is due again as if there had never been this one, and freight comes with the first goods again.
    void forget_invoice(DMA gone)
    {
        u16 day_gone = 0, latest = 0;
        see_invoices(dbcur_, record_, kind_, [&](DMA address, MMD*, MMD* entry) {
            const u16 day = fixget<u16>(entry, rec::tj::date);
            if (address == gone)
                day_gone = day;
            else if (!(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void))
                latest = std::max(latest, day);
        });
        if (last_invoice() != day_gone) return;
        fixput<u16>(record_, rec::item_po::last_invoice, latest);
        if (latest < day_gone) move_delivery(-cycle());
    }

    // All that an invoice has, line by line. What comes back may go again, and another one in its place: so it comes
    // first. What is called otherwise stands only for what nothing else on the invoice is.
    void draw(std::span<const Goods> invoiced, std::span<const std::string> words, DMA invoice)
    {
        invoice_ = invoice;
        std::vector<Sought> all = sought_on(invoiced, words);
        for (const bool comes_back : {true, false}) {
            const auto each = [&](const auto& step) {
                next_ = 1;
                for (Sought& one : all)
                    if ((one.goods.quantity < 0) == comes_back) step(one);
            };
            each([this](Sought& one) { draw_open(one, How::as_ordered); });
            each([this](Sought& one) { draw_open(one, How::otherwise); });
            each([this](Sought& one) { draw_beyond(one); });
        }
        follow_certificates();
    }

    u16 line_of_last(std::span<const Goods> invoiced)
    {
        std::vector<Sought> all = sought_on(invoiced, {});
        for (Sought& one : all) draw_open(one, How::as_ordered);
        return all.empty() || all.back().from.empty() ? u16(0) : *all.back().from.begin();
    }

    // What the invoice took of each line, whatever stands there by now.
    void give_back(DMA invoice)
    {
        for (u16 line = 1, last = lines(); line <= last; ++line) {
            DrawnBy drawn = drawn_by(record_, kind_.drawn, line);
            const auto its = drawn.find(invoice);
            if (its == drawn.end()) continue;
            put_came(line, came(line) - std::exchange(its->second, 0));
            put_drawn_by(record_, kind_.drawn, line, drawn);
        }
        follow_certificates();
    }

    void begin_delivery() { trade::begin_delivery(record_); }
    void say_on(const InvoicedLines& invoiced) const
    {
        number_delivery(dbcur_, invoiced, record_, kind_);
        if (kind_.file == sales_orders.file && has_deliveries(record_))
            keep_order_of_delivery(dbcur_, invoiced.record, record_);
    }

    bool is_complete() const { return trade::is_complete(record_, kind_); }

    bool list(bool listed) { return list_in_goods(dbcur_, record_, kind_.lists, listed && !is_void()); }
    bool write() { return !is_held_up_ && rcwrt(dbcur_, record_) != 0; }
    Record released() { return std::move(record_); }

private:
    std::vector<Sought> sought_on(std::span<const Goods> invoiced, std::span<const std::string> words) const
    {
        std::vector<Sought> all;
        all.reserve(invoiced.size());
        for (size_t i = 0; i < invoiced.size(); ++i) {
            const Goods& goods = invoiced[i];
            const Record item(goods.item ? rcredf(dbcur_, goods.item, rec::inv::file) : nullptr);
            const Sought* const before = all.empty() ? nullptr : &all.back();
            const Sought* const kit = !is_kit_part(goods.line_code) || !before ? nullptr
                                      : before->goods.line_code == KIT         ? before
                                                                               : before->kit;
            all.push_back({goods, i < words.size() ? words[i] : "", item ? leader_of(dbcur_, item) : 0,
                           i64(goods.quantity), kit});
        }
        return all;
    }

    // Gift certificates that pay for it do so on each invoice, until nothing else is to come.
    void follow_certificates()
    {
        std::vector<u16> paying;
        bool is_done = true;
        for (u16 line = 1, last = lines(); line <= last; ++line)
            if (kind_.file == rec::item_so::file && filed_price(fdget(record_, kind_.price, line)) < 0 &&
                is_certificate(linked(dbcur_, record_, kind_.lists.item, line)))
                paying.push_back(line);
            else
                is_done &= !orders_something(record_, kind_, line) || !open(line);
        for (const u16 line : paying) put_came(line, is_done ? ordered(line) : 0);
    }

    enum class How {
        as_ordered,
        otherwise  // goods that the invoice calls otherwise, and a part that was short when its kit went
    };
    // As much as is open, or of what comes back as much as has come, on one line after the other.
    void draw_open(Sought& sought, How how)
    {
        if (how == How::otherwise && !sought.rest) return;
        for (const u16 line : fitting(sought, how)) {
            // A kit may have the same part twice: each is one line of it.
            if (sought.kit && !sought.from.empty() && sought.from.size() >= sought.kit->from.size()) return;
            const i64 there = sought.rest < 0 ? -std::max(came(line), std::max<i64>(-open(line), 0)) : open(line),
                      drawn = std::clamp(there, std::min<i64>(sought.rest, 0), std::max<i64>(sought.rest, 0));
            const bool takes_none = !sought.rest && there;  // where 0 is invoiced, it is of this line, too
            if (!drawn && !takes_none) continue;
            if (how == How::as_ordered) had_.insert(line);
            draw_on(line, sought, drawn);
            if (!sought.rest) return;
        }
    }
    // More than was ordered is kept on the last line it had, or on the one that it fits best. What came back beyond it he
    // had from elsewhere.
    void draw_beyond(Sought& sought)
    {
        if (sought.rest <= 0) return;
        const std::vector<u16> others = sought.from.empty() ? fitting(sought, How::otherwise) : std::vector<u16>();
        if (!sought.from.empty() || !others.empty())
            draw_on(others.empty() ? *sought.from.rbegin() : others.front(), sought, sought.rest);
    }
    void draw_on(u16 line, Sought& sought, i64 quantity)
    {
        if (sought.from.empty()) next_ = u16(line + 1);
        sought.from.insert(line);
        sought.rest -= quantity;
        DrawnBy drawn = drawn_by(record_, kind_.drawn, line);
        drawn[invoice_] += quantity;
        put_drawn_by(record_, kind_.drawn, line, drawn);
        put_came(line, came(line) + quantity);
    }

    i64 came(u16 line) const { return came_of(record_, kind_, line); }
    void put_came(u16 line, i64 quantity)
    {
        const i64 whole = ordered(line), before = open(line);
        const auto [now, beyond] = rest_of(whole, quantity);
        const std::string as_ordered = text_in(record_, kind_.ordered, line);  // words may have none
        fdput(record_, kind_.open, line, (now == whole ? as_ordered : quantity_text(now)).c_str());
        fdput(record_, kind_.beyond, line, beyond ? quantity_text(beyond).c_str() : "");
        const i64 more = std::max<i64>(now, 0) - std::max<i64>(before, 0);
        if (items_count_it_) is_held_up_ |= !expect(dbcur_, link(kind_.lists.item, line), kind_, more);
    }

    u16 last_invoice() const { return fixget<u16>(record_, rec::item_po::last_invoice); }
    // What a nursery brings for a customer's order, DV1002-01, is billed as it is sent, and wanted on the day of that.
    bool follows_sale() const { return kind_.file == purchase_orders.file && sale_behind(dbcur_, record_); }
    i64 cycle() const
    {
        constexpr i64 most = 9999;  // a longer number is a code of the firm's own
        const i64 days = cycle_days(text_in(record_, kind_.cycle));
        return days > most || follows_sale() ? 0 : days;
    }
    void move_delivery(i64 days)
    {
        const u16 ships = fixget<u16>(record_, rec::item_so::ship_date),
                  until = fixget<u16>(record_, rec::item_so::expires);
        if (!days || !ships) return;
        fixput<u16>(record_, rec::item_so::ship_date, u16(ships + days));
        const bool ends_all = kind_.file == purchase_orders.file && until >= ships + cycle();  // and no delivery
        if (until && !ends_all) fixput<u16>(record_, rec::item_so::expires, u16(until + days));
    }
    DMA link(u16 relation, u16 line) const { return rlget(record_, relation, line); }
    u16 lines() const { return lines_on(record_, kind_); }
    i64 open(u16 line) const { return quantity_in(fdget(record_, kind_.open, line)); }
    i64 ordered(u16 line) const { return quantity_in(fdget(record_, kind_.ordered, line)); }

    // The lines that may be meant, the best first. Invoices keep the lines in order: of several that fit alike, the one
    // behind the line before is meant.
    std::vector<u16> fitting(const Sought& sought, How how) const
    {
        std::vector<std::tuple<Unlikeness, bool, u16>> ranked;
        for (u16 line = 1, last = lines(); line <= last; ++line)
            if (goes_with(sought, line, how) &&
                (is_as_ordered(sought, line) || (how == How::otherwise && is_called_otherwise(sought, line))))
                ranked.emplace_back(unlikeness(sought, line), line < next_, line);
        std::ranges::sort(ranked);
        std::vector<u16> all;
        for (const auto& one : ranked) all.push_back(std::get<u16>(one));
        return all;
    }

    // What is in a kit goes with it. A part that was short then goes alone.
    bool goes_with(const Sought& sought, u16 line, How how) const
    {
        const u16 kit = kit_of(record_, kind_, line);
        if (sought.kit) return kit && sought.kit->from.contains(kit);
        return !kit || (how == How::otherwise && !open(kit));
    }

    // Its item or one of the same kind, of the parts that are said; else the same words.
    bool is_as_ordered(const Sought& sought, u16 line) const
    {
        if (!sought.goods.item)
            return !link(kind_.lists.item, line) && orders_something(record_, kind_, line) &&
                   text_in(record_, kind_.description, line) == sought.words;
        return is_its_item(sought, link(kind_.lists.item, line)) &&
               (may_be_same(parts_on(line), parts_of(sought.goods)) || was_drawn_on(line));
    }
    static bool is_its_item(const Sought& sought, DMA ordered)
    {
        return ordered && (ordered == sought.goods.item || ordered == sought.any_of_kind);
    }
    bool was_drawn_on(u16 line) const  // by this invoice, when it was filed before
    {
        return drawn_by(record_, kind_.drawn, line).contains(invoice_);
    }

    // "Planting" has become "Planting, two days", or another text or an item at the same price. But more of an item than was
    // ordered is none of the work beside it.
    bool is_called_otherwise(const Sought& sought, u16 line) const
    {
        const std::string words = text_in(record_, kind_.description, line);
        const bool is_in_words = !link(kind_.lists.item, line) && orders_something(record_, kind_, line);
        if (is_in_words && !sought.goods.item && !words.empty() && sought.words.starts_with(words)) return true;
        const UnitPrice price = sought.goods.price;
        if (price <= 0 || had_.contains(line) || s8btd(fdget(record_, kind_.price, line)) != price) return false;
        if (!sought.goods.item) return is_in_words || was_drawn_on(line);
        return is_in_words && !words.empty() && !is_named(sought);
    }
    bool is_named(const Sought& sought) const
    {
        for (u16 line = rllin(record_, kind_.lists.item); line; --line)
            if (is_its_item(sought, link(kind_.lists.item, line))) return true;
        return false;
    }

    // What tells lines of the same goods apart, the weightiest first.
    using Unlikeness = std::array<int, 5>;
    Unlikeness unlikeness(const Sought& sought, u16 line) const
    {
        const Goods& goods = sought.goods;
        const std::string words = text_in(record_, kind_.description, line);
        return {link(kind_.jobs, line) != goods.job, link(kind_.lists.item, line) != goods.item,
                sought.words == words             ? 0
                : sought.words.starts_with(words) ? 1
                                                  : 2,
                s8btd(fdget(record_, kind_.price, line)) != goods.price, parts_on(line) != parts_of(goods)};
    }
    std::array<DMA, 3> parts_on(u16 line) const
    {
        return {link(kind_.lists.parts[0], line), link(kind_.lists.parts[1], line), link(kind_.lists.parts[2], line)};
    }
    static std::array<DMA, 3> parts_of(const Goods& goods) { return {goods.serial, goods.lot, goods.place}; }

    u16 dbcur_;
    const OrderKind& kind_;
    Record record_;
    const bool items_count_it_;  // they know how many are to come on open orders
    bool is_held_up_ = false;    // somebody else has one of them
    DMA invoice_ = 0;
    u16 next_ = 1;            // behind the line of the order that the invoice's last one had
    std::set<u16> had_ = {};  // lines that the invoice has as they were ordered: nothing else stands for them
};

}  // namespace

i64 paid_on_order(u16 dbcur, MMD* order, DMA certificate, DMA but_for)
{
    i64 paid = 0;
    see_invoices(dbcur, order, sales_orders, [&](DMA address, MMD*, MMD*) {
        const Invoice invoice = address == but_for ? Invoice() : read_invoice(dbcur, address);
        if (invoice) paid += paid_with(invoice, certificate);
    });
    return paid;
}

u16 line_ordered(MMD* order, const OrderKind& kind, u16 items, u16 prices, const std::function<Quantity(u16)>& counted,
                 u16 line)
{
    const u16 dbcur = get_thread_dbcur();
    const DMA item = order ? rlget(nullptr, items, line) : 0;
    const Record ordered(item ? rcredf(dbcur, item, rec::inv::file) : nullptr);
    if (!ordered) return 0;
    const bool is_any_ordered = names(order, kind.lists.item, leader_of(dbcur, ordered));  // then others take it, too
    std::vector<Goods> lines;
    for (u16 own = 1; own <= line; ++own) {
        const bool is_alike = is_any_ordered || rlget(nullptr, items, own) == item;
        if (own != line && (!is_alike || is_blank(text_of(prices, own)))) continue;  // parts of kits have no price
        Goods& goods = lines.emplace_back(linked_goods(items, own));
        goods.quantity = Quantity(std::abs(i64(counted(own))));  // what comes back costs what it did
        goods.price = filed_price(text_of(prices, own));
    }
    return Order(dbcur, kind, copy_of(order)).line_of_last(lines);
}

Drawn take_from_order(u16 dbcur, DMA address, const InvoicedLines& invoiced, u16 day, const OrderKind& kind,
                      bool draws_again)
{
    Order order(dbcur, address, kind);
    if (!order) return is_held_elsewhere() ? Drawn::refused : Drawn::wholly;  // deleted meanwhile: nothing is to come
    if (!expects(order.is_of_its_kind(), "what an invoice draws on is an order of its side")) return Drawn::refused;
    order.say_on(invoiced);
    order.date_invoice(day);
    const bool was_closed = order.is_closed(), was_given_up = order.is_given_up();
    order.count_invoice();
    if (order.is_standing()) {
        if (!draws_again) order.begin_delivery();
        const bool is_kept = order.write() && (!order.is_closed() || order.list(false));
        return is_kept ? Drawn::wholly : Drawn::refused;
    }
    order.draw(invoiced.goods, invoiced.words, invoiced.record ? invoiced.record->MMD_RCD->RCD_mlDMA : 0);
    // Goods that come back open a complete order again. One that its clerk has closed, or that has had all its invoices, stays so.
    const bool complete = order.is_complete(), has_rest = !complete && !was_given_up,
               is_over = complete || was_given_up || (order.is_closed() && order.is_used_up());
    order.close(is_over);
    order.mark_backordered(has_rest);
    if (!order.write() || ((was_closed || is_over) && !order.list(!is_over))) return Drawn::refused;
    return has_rest ? Drawn::partly : Drawn::wholly;
}

static void give_back(Order& order, DMA invoice, bool draws_again)
{
    const bool stays_closed = draws_again && order.is_given_up();
    order.count_back();
    if (order.is_standing() || !draws_again) order.forget_invoice(invoice);
    if (!order.is_standing()) order.give_back(invoice);
    const bool is_over = !order.is_standing() && order.is_complete();  // only more than was ordered is gone
    order.close(is_over || stays_closed);
    if (is_over) order.mark_backordered(false);
}

bool give_back_to_order(u16 dbcur, DMA address, DMA invoice, const OrderKind& kind, bool draws_again)
{
    Order order(dbcur, address, kind);
    if (!order) return !is_held_elsewhere();
    const bool was_closed = order.is_closed();
    give_back(order, invoice, draws_again);
    return order.write() && (was_closed == order.is_closed() || order.list(was_closed));
}

Record order_without(u16 dbcur, DMA address, DMA invoice, const OrderKind& kind)
{
    Order order(dbcur, kind, Record(rcredf(dbcur, address, kind.file)));
    if (order && order.is_of_its_kind()) give_back(order, invoice, false);
    return order.released();
}

Record order_with_only(u16 dbcur, Record whole, const InvoicedLines& invoiced, const OrderKind& kind)
{
    if (!whole) return whole;
    const std::string ordered(ctext(fdget(whole, kind.ordered, 0)).whole());
    fdput(whole, kind.open, 0, ordered.c_str());
    for (const int field : {kind.beyond, kind.drawn}) fdput(whole, field, 0, "");
    Order order(dbcur, kind, std::move(whole));
    order.draw(invoiced.goods, invoiced.words, 0);
    return order.released();
}

void count_anew(const Kept& m, const OrderKind& kind, u16 left)
{
    const Record order(on_screen(left) ? rcredf(m.dbcur, m.block.address, kind.file) : nullptr);
    const std::string filed = order ? text_in(order, kind.invoices_left) : "";
    if (filed.empty() || filed != text_in(nullptr, left) || sbtos(filed.c_str()) < 0) return;
    std::set<DMA> made;
    see_invoices(m.dbcur, order, kind, [&made](DMA address, MMD* invoice, MMD*) {
        if (!(fixget<u16>(invoice, rec::item_si::status) & rec::doc::f_void)) made.insert(address);
    });
    const int count = sbtos(filed.c_str()) + int(made.size());
    set(left, std::to_string(std::max(count, 1)).c_str());  // none would be as many as there are days
}

bool reopen_quote(u16 dbcur, DMA address, DMA gone)
{
    static_assert(rec::item_so::status == rec::item_si::status && rec::item_so::f_void == rec::doc::f_void);
    Record quote;
    if (!hold_other(dbcur, address, quote)) return false;
    if (!quote) return true;
    bool was_taken = false;
    for (u16 line = 1; line <= rllin(quote, rec::item_so::made); ++line) {
        const DMA made = rlget(quote, rec::item_so::made, line);
        was_taken |= made == gone;
        const Record other(made && made != gone ? rcred(dbcur, made) : nullptr);
        if (other && !(fixget<u16>(other, rec::item_so::status) & rec::item_so::f_void)) return true;
    }
    const u16 flags = fixget<u16>(quote, rec::item_so::status);
    if (!was_taken || !(flags & rec::item_so::f_closed) || flags & rec::item_so::f_keep_open) return true;
    fixput<u16>(quote, rec::item_so::status, u16(flags & ~rec::item_so::f_closed));
    return rcwrt(dbcur, quote) != 0;
}

std::string made_from(u16 dbcur, MMD* quote, bool only_open_orders)
{
    namespace so = rec::item_so;
    const u16 flags = fixget<u16>(quote, so::status);
    if (!(flags & so::f_quote) || !(flags & so::f_closed) || flags & so::f_keep_open) return "";
    for (u16 line = rllin(quote, so::made); line; --line) {
        const Record made(rcred(dbcur, rlget(quote, so::made, line)));
        const u16 status = made ? fixget<u16>(made, so::status) : u16(so::f_void);
        const bool is_order = made && get_file_id(made) == gbl->sofile[dbcur];
        if (status & so::f_void || (only_open_orders && (!is_order || status & so::f_closed))) continue;
        return (is_order ? "Order " : "Invoice ") + text_in(made, is_order ? so::number : rec::item_si::number);
    }
    return "";
}

}  // namespace trade
