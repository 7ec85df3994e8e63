// Goods taken from orders by invoices, and given back.
#include "order_lines.h"
#include <set>
#include "../document/links.h"
#include "delivered.h"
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

// How well a line of the order fits one of an invoice, the best first. The same item may stand on several lines: at two
// prices, or alone and as a part of a kit.
enum class Fit {
    as_agreed,         // in the same words, and at the same price
    before_as_agreed,  // exactly what the line named when it was invoiced; now it names another one
    any_as_agreed,     // "any": ordered without saying which serial number, lot or place
    in_words,          // exactly, and under the same description
    any_in_words,
    at_price,
    any_at_price,
    exactly,
    loosely_as_agreed,
    loosely,   // any of them, or any of its kind
    before,    // the same of what the line named then
    in_place,  // of another one that came back on the same invoice
    none
};

constexpr i64 endless = std::numeric_limits<i64>::max();

// As much of what is wanted as there is. Below nothing both count what comes back: one machine for another.
i64 within(i64 wanted, i64 there)
{
    return wanted < 0 ? std::clamp<i64>(there, wanted, 0) : std::clamp<i64>(there, 0, wanted);
}

enum class Same { no, loosely, exactly };
// A serial number is one machine, whatever lot and place are said beside it.
Same same_parts(const OrderedParts& ordered, const OrderedParts& sold)
{
    const bool is_same_machine = ordered[0] && ordered[0] == sold[0];
    for (size_t i = 0; i < ordered.size() && !is_same_machine; ++i)
        if (ordered[i] && ordered[i] != sold[i]) return Same::no;
    return ordered == sold ? Same::exactly : Same::loosely;
}

// A kit may have the same part more than once: which of them a line is, and of how many.
struct Twin {
    u16 place = 1, count = 1;
    // One that is missing here or there is with the last one that there is.
    bool stands_for(const Twin& other) const { return std::min(place, other.count) == std::min(other.place, count); }
};

// same: whether another line, so many behind the first of the kit's parts, is the same part.
template <class Same>
Twin twin_among(size_t parts, size_t own, Same same)
{
    Twin twin{1, 0};
    for (size_t i = 0; i < parts; ++i) {
        if (!same(i)) continue;
        ++twin.count;
        if (i < own) ++twin.place;
    }
    return twin;
}

Twin twin_on(std::span<const Goods> invoiced, size_t line)
{
    if (const u16 place = invoiced[line].twin) return {place, 0xFFFF};  // it knows, however many there are
    size_t first = line, end = line;
    while (first && is_kit_part(invoiced[first - 1].line_code)) --first;
    while (end < invoiced.size() && is_kit_part(invoiced[end].line_code)) ++end;
    return twin_among(end - first, line - first,
                      [&](size_t i) { return invoiced[first + i].item == invoiced[line].item; });
}

Twin twin_in(MMD* order, const OrderKind& kind, u16 kit, u16 line)
{
    size_t parts = 0;
    while (kit_of(order, kind, u16(kit + parts + 1)) == kit) ++parts;
    const DMA item = rlget(order, kind.lists.item, line);
    return twin_among(parts, line - kit - 1u,
                      [&](size_t i) { return rlget(order, kind.lists.item, u16(kit + 1 + i)) == item; });
}

struct Sought {  // what a line of an invoice names
    const Goods& goods;
    const std::string& words;
    Twin twin;             // which of the same parts of its kit it is
    DMA any_of_kind = 0;   // the item that stands for all of its category
    bool as_part = false;  // sold alone, it was short when its kit went
    // "Hammer for Store 15" says more than the "Hammer" of another line.
    std::string ordered_as = {};
    bool is_ordered = false;  // or any of its kind
    bool is_part() const { return is_kit_part(goods.line_code); }
};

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
        : Order(dbcur, kind, Record(rcredlf(dbcur, address, kind.file)))
    {
    }
    Order(u16 dbcur, const OrderKind& kind, Record record, bool is_counted = true)
        : dbcur_(dbcur),
          kind_(kind),
          record_(std::move(record)),
          was_open_(is_counted && record_ && !is_closed() && !is_void()),
          was_renamed_(record_ && rllin(record_, kind_.drawn_as))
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

    // All that an invoice has. What comes back is as if it had never gone, and another may go in its place: as much is open
    // then as before. So it comes first, to and fro.
    enum class Way { taken, given_back };
    bool draw(std::span<const Goods> invoiced, std::span<const std::string> words, Way way, DMA invoice = 0)
    {
        std::vector<size_t> coming_back, going, paying;
        bool comes_back = false;
        in_words_.clear();
        for (size_t i = 0; i < invoiced.size(); ++i) {
            if (!invoiced[i].item && invoiced[i].quantity && i < words.size()) in_words_.insert(words[i]);
            if (!is_kit_part(invoiced[i].line_code)) comes_back = invoiced[i].quantity < 0;
            (pays(invoiced[i]) ? paying : comes_back ? coming_back : going).push_back(i);
        }
        for (const auto* const lines : {&coming_back, &going, &paying}) {
            next_ = 1;
            for (const size_t i : *lines) {
                if (lines == &paying && way == Way::taken && pays_again(invoiced[i], invoice)) continue;
                const std::string text = i < words.size() ? words[i] : "";
                if (!invoiced[i].item && text.empty() && !invoiced[i].quantity) continue;  // an empty line
                const Sought sought = sought_on(invoiced, i, text);
                if (!(way == Way::taken ? take(sought, i) : give_back(sought, i))) return false;
            }
        }
        return true;
    }

    void begin_delivery() { trade::begin_delivery(record_); }
    void say_on(MMD* invoice) const
    {
        if (kind_.file == sales_orders.file && has_deliveries(record_))
            keep_order_of_delivery(dbcur_, invoice, record_);
    }

    bool is_complete() const { return trade::is_complete(record_, kind_); }

    bool list(bool listed) { return list_in_goods(dbcur_, record_, kind_.lists, listed && !is_void()); }
    bool write() { return rcwrt(dbcur_, record_) != 0; }
    Record released() { return std::move(record_); }

private:
    bool pays(const Goods& goods) const
    {
        return goods.price < 0 && goods.quantity > 0 && kind_.file == rec::item_so::file &&
               is_certificate(Record(rcredf(dbcur_, goods.item, rec::inv::file)));
    }

    // A gift certificate is done with the order once it has paid what was agreed, or nothing else is to come.
    bool pays_again(const Goods& goods, DMA invoice) const
    {
        i64 agreed = 0;
        bool has_more = false;
        for (u16 line = 1, last = lines(); line <= last; ++line) {
            const Goods ordered = ordered_goods(record_, kind_, line);
            const bool is_it = ordered.item == goods.item;
            has_more |= !is_it && ordered.quantity && orders_something(record_, kind_, line);
            if (is_it && (!ordered.lot || ordered.lot == goods.lot))
                agreed -= s8btd(fdget(record_, kind_.price, line)) / 100;
        }
        return has_more && paid_on_order(dbcur_, record_, goods.lot, invoice) - goods.price / 100 < agreed;
    }

    bool take(const Sought& sought, size_t at)
    {
        i64 rest = sought.goods.quantity;
        const bool is_counted = take_open(sought, rest);
        if (rest >= 0) {
            change_beyond(sought, rest, endless);
            return is_counted;
        }
        came_back_.insert(sought.goods.item);
        i64 back = -rest;
        const bool is_back = fill_up(sought, at, back);
        change_beyond(sought, -back, -endless);  // he had those from elsewhere
        return is_counted && is_back;
    }

    bool give_back(const Sought& sought, size_t at)
    {
        i64 rest = sought.goods.quantity;
        const bool is_counted = fill_up(sought, at, rest);
        if (rest > 0) {  // it is open already, since as much came back: when it is invoiced again, that still has
            const i64 back = came_back(sought.goods.item);
            change(kind_.returned, sought, std::min(rest, back), back);
        }
        if (rest >= 0) return is_counted;
        came_back_.insert(sought.goods.item);
        i64 again = -rest;
        again -= change_beyond(sought, again, 0);
        const bool has_gone = take_open(sought, again);
        change_beyond(sought, again, endless);
        return is_counted && has_gone;
    }

    i64 came_back(DMA item) const  // on invoices that count
    {
        static_assert(rec::item_si::item == rec::item_pi::item);
        const int moved = kind_.file == rec::item_so::file ? rec::item_si::shipped : rec::item_pi::received;
        i64 back = 0;
        see_invoices(dbcur_, record_, kind_, [&](DMA, MMD* invoice, MMD* entry) {
            if (!item || fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void) return;
            for (u16 line = 1; line <= rllin(invoice, rec::item_si::item); ++line)
                if (rlget(invoice, rec::item_si::item, line) == item)
                    back -= std::min<i64>(quantity_in(fdget(invoice, moved, line)), 0);
        });
        return back;
    }

    bool take_open(const Sought& sought, i64& rest)
    {
        const u16 first = next_;
        find_kit(sought, [this](u16 line) { return open(line) != 0; });
        rest += change(kind_.returned, sought, -std::max<i64>(rest, 0), 0);
        bool is_found = false, is_counted = true;
        for (const bool alone : {sought.as_part, !sought.as_part}) {
            if (is_found && sought.is_part()) break;  // more of them is not what another kit lacks
            const auto rank = [&](u16 line) {
                const bool is_wanted = rest < 0 ? open(line) < 0 : open(line) != 0;
                const bool may_go = is_wanted && (alone ? goes_alone(sought, line) : came_from(sought, line, true));
                return may_go ? rank_of(sought, line) : unfit;
            };
            for (const u16 line : ranked(first, rank)) {
                if (!rest && is_found) break;
                if (!is_found) next_ = u16(line + 1);
                is_found = true;
                const i64 taken = within(rest, open(line));
                if (!taken) continue;
                add_kit(sought, line);
                put_open(line, open(line) - taken);
                is_counted &= come_in(line, std::max<i64>(taken, 0));
                rest -= taken;
            }
        }
        return is_counted;
    }

    // What came beyond the order was never taken from it, whichever invoice brought it.
    bool fill_up(const Sought& sought, size_t at, i64& rest)
    {
        const auto room_on = [this](u16 line) { return quantity_in(fdget(record_, kind_.ordered, line)) - open(line); };
        find_kit(sought, [&](u16 line) { return room_on(line) != 0; });
        rest += change_beyond(sought, -std::max<i64>(rest, 0), 0, true);
        i64 taken = rest;
        bool is_counted = true;
        const u16 first = next_ > 1 ? next_ : u16(at + 1);
        const auto give = [&](bool surely, bool any_twin) {
            const auto rank = [&](u16 line) {
                if (!came_from(sought, line, surely, any_twin)) return unfit;
                const bool was_reworded =
                    !sought.goods.item && (!link(kind_.lists.item, line) || !words_of(line).empty());
                return std::min(rank_of(sought, line), was_reworded ? fits + int(Fit::loosely) : unfit);
            };
            for (const u16 line : ranked(first, rank)) {
                if (link(kind_.lists.item, line) != sought.goods.item) {  // any color: first what came beyond it
                    const i64 beyond = change_beyond(sought, -std::max<i64>(rest, 0), 0);
                    rest += beyond, taken += beyond;
                }
                const i64 room = room_on(line), given = within(rest, room);
                if (!given) continue;
                add_kit(sought, line);
                if (rest == taken) next_ = u16(line + 1);
                if (given == room)  // words may have had none
                    fdput(record_, kind_.open, line, text_in(record_, kind_.ordered, line).c_str());
                else
                    put_open(line, open(line) + given);
                is_counted &= come_in(line, std::min<i64>(-given, 0));
                rest -= given;
            }
        };
        for (const bool any_twin : {false, true})  // the order's kit may have been changed since
            for (const bool surely : {!sought.as_part, sought.as_part})
                if (rest) give(surely, any_twin);
        return is_counted;
    }

    u16 last_invoice() const { return fixget<u16>(record_, rec::item_po::last_invoice); }
    // What a nursery brings for a customer's order, DV1002-01, is billed as it is sent, and wanted on the day of that.
    bool follows_sale() const
    {
        if (kind_.file != purchase_orders.file) return false;
        const std::string number = text_in(record_, rec::item_po::number), sale = sale_behind(number);
        return sale != number && find_text(dbcur_, gbl->soix1[dbcur_], sale.c_str());
    }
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
    // The line that stands so many behind the first one, which may be past the end; then it goes on from the top.
    static u16 from(u16 first, u16 behind, u16 count) { return u16((first - 1 + behind) % count + 1); }
    u16 lines() const { return lines_on(record_, kind_); }
    i64 open(u16 line) const { return quantity_in(fdget(record_, kind_.open, line)); }
    void put_open(u16 line, i64 quantity) { fdput(record_, kind_.open, line, quantity_text(quantity).c_str()); }

    Sought sought_on(std::span<const Goods> invoiced, size_t at, const std::string& words) const
    {
        Sought sought{invoiced[at], words, twin_on(invoiced, at)};
        const Record item(sought.goods.item ? rcredf(dbcur_, sought.goods.item, rec::inv::file) : nullptr);
        if (item) sought.any_of_kind = leader_of(dbcur_, item);
        for (u16 line = 1, last = lines(); item && line <= last; ++line) {
            const DMA ordered = link(kind_.lists.item, line);
            sought.is_ordered |= ordered == sought.goods.item || (ordered && ordered == sought.any_of_kind);
            if (ordered != sought.goods.item) continue;
            const std::string own = text_in(record_, kind_.description, line);
            if (words.starts_with(own) && own.size() > sought.ordered_as.size()) sought.ordered_as = own;
        }
        sought.as_part = goes_as_part(sought);
        return sought;
    }

    // The lower the better; those of another job come last.
    static constexpr int fits = int(Fit::none), unfit = 2 * fits;
    int rank_of(const Sought& sought, u16 line) const
    {
        const Fit fit = fit_of(sought, line);
        return fit == Fit::none ? unfit : int(fit) + (link(kind_.jobs, line) == sought.goods.job ? 0 : fits);
    }

    // The lines that may be meant, the best first. Invoices keep the lines in order: of several that fit alike, the one
    // behind the line before is meant.
    template <class Rank>
    std::vector<u16> ranked(u16 first, Rank rank) const
    {
        std::array<std::vector<u16>, unfit + 1> by_rank;
        for (u16 behind = 0, count = lines(); behind < count; ++behind) {
            const u16 line = from(first, behind, count);
            by_rank[size_t(rank(line))].push_back(line);
        }
        std::vector<u16> all;
        for (size_t i = 0; i < unfit; ++i) all.insert(all.end(), by_rank[i].begin(), by_rank[i].end());
        return all;
    }

    // Parts of a kit follow its own line: which one of the order that is, there or gone.
    void find_kit(const Sought& sought, const std::function<bool(u16)>& counts)
    {
        if (sought.is_part()) return;
        kits_.clear();
        in_kit_ = sought.goods.line_code == KIT;
        if (!in_kit_) return;
        const std::vector<u16> all = ranked(next_, [&](u16 line) { return rank_of(sought, line); });
        const auto there = std::ranges::find_if(all, counts);
        if (!all.empty()) kits_.insert(there == all.end() ? all.front() : *there);
    }

    // More of them than one line has are those of others, too.
    void add_kit(const Sought& sought, u16 line)
    {
        if (sought.goods.line_code == KIT) kits_.insert(line);
    }

    // A part that was short when its kit went.
    bool goes_alone(const Sought& sought, u16 line) const
    {
        const u16 kit = kit_of(record_, kind_, line);
        return kit && !open(kit) && came_from(sought, line, false);
    }

    // At the part's price, which nothing has that was ordered alone.
    bool goes_as_part(const Sought& sought) const
    {
        const Goods& goods = sought.goods;
        bool is_part = false;
        for (u16 line = 1, last = lines(); goods.item && !goods.line_code && line <= last; ++line) {
            if (link(kind_.lists.item, line) != goods.item) continue;
            const bool in_kit = kit_of(record_, kind_, line);
            const int price = in_kit ? int(rec::item_so::part_price) : kind_.price;
            if (s8btd(fdget(record_, price, line)) != goods.price || fit_of(sought, line) == Fit::none) continue;
            if (!in_kit) return false;
            is_part = true;
        }
        return is_part;
    }

    // What is in a kit goes with it: nothing that is sold alone stands for it.
    bool came_from(const Sought& sought, u16 line, bool surely, bool any_twin = false) const
    {
        const u16 kit = kit_of(record_, kind_, line);
        const bool is_part = sought.is_part();
        if (is_part && kit && !any_twin && !sought.twin.stands_for(twin_in(record_, kind_, kit, line))) return false;
        if (surely) return is_part ? kits_.contains(kit) : !kit;
        if (!kit) return !is_part && !sought.as_part;
        const uchar code = fdget(record_, rec::item_so::line_code, line)[0];
        if (is_part) return in_kit_ ? !kits_.empty() : code == sought.goods.line_code;
        return code == PART_PRICED &&
               (!sought.as_part || s8btd(fdget(record_, rec::item_so::part_price, line)) == sought.goods.price);
    }

    // Until there are so many; answers by how much. Below nothing is what came back without having gone. A color that has a
    // line of its own came beyond that one, and not beyond what was ordered in any color.
    i64 change_beyond(const Sought& sought, i64 wanted, i64 until, bool on_own_line = false)
    {
        return change(kind_.beyond, sought, wanted, until, on_own_line);
    }
    i64 change(int field, const Sought& sought, i64 wanted, i64 until, bool on_own_line = false)
    {
        if (!wanted || (!until && !fdlin(record_, field))) return 0;
        i64 rest = wanted;
        bool has_own = false;  // what came beyond a kit is not what came beyond those that are sold alone
        for (u16 line = 1, last = lines(); line <= last && !has_own; ++line)
            has_own = came_from(sought, line, true) && fit_of(sought, line) != Fit::none;
        const auto may_have = [&](u16 line) {
            if (has_own) return came_from(sought, line, true);
            if (wanted > 0) return goes_alone(sought, line);
            return kit_of(record_, kind_, line) && came_from(sought, line, false);  // its kit has just come back, too
        };
        const auto is_own = [&](u16 line) { return link(kind_.lists.item, line) == sought.goods.item; };
        const auto rank = [&](u16 line) {
            const Fit fit = may_have(line) ? fit_of(sought, line) : Fit::none;
            return fit == Fit::none ? unfit : int(fit);
        };
        std::vector<u16> fitting = ranked(1, rank);
        if (on_own_line && std::ranges::any_of(fitting, is_own)) std::erase_if(fitting, std::not_fn(is_own));
        for (const u16 line : fitting) {
            const i64 before = decimals_in(fdget(record_, field, line)),
                      now = wanted < 0 ? std::max(before + rest, std::min(before, until))
                                       : std::min(before + rest, std::max(before, until));
            if (now == before) continue;
            add_kit(sought, line);
            fdput(record_, field, line, now ? quantity_text(now).c_str() : "");
            rest -= now - before;
        }
        return wanted - rest;
    }

    // Where no item was named yet when an invoice drew on it.
    std::string words_of(u16 line) const
    {
        return text_in(record_, link(kind_.lists.item, line) ? kind_.drawn_in_words : kind_.description, line);
    }

    Fit fit_of(const Sought& sought, u16 line) const
    {
        const Goods& goods = sought.goods;
        const DMA item = link(kind_.lists.item, line);
        const bool at_price = s8btd(fdget(record_, kind_.price, line)) == goods.price;
        const std::string ordered_words = goods.item ? text_in(record_, kind_.description, line) : words_of(line);
        if (!goods.item) {  // work that is called otherwise on the invoice costs the same, or its words only say more
            if (ordered_words.empty() && (item || !orders_something(record_, kind_, line))) return Fit::none;
            if (sought.words == ordered_words) return at_price ? Fit::as_agreed : Fit::in_words;
            if (at_price && goods.price) return Fit::loosely_as_agreed;
            const bool says_more = !ordered_words.empty() && sought.words.starts_with(ordered_words);
            return says_more && !in_words_.contains(ordered_words) ? Fit::loosely : Fit::none;
        }
        const bool is_any = item != goods.item;
        if (!item && !sought.is_ordered && goods.quantity > 0 && goods.price > 0 && at_price &&
            !ordered_words.empty() && !in_words_.contains(ordered_words))
            return Fit::loosely_as_agreed;  // ordered in words, and named on the invoice
        if (is_any && (!item || item != sought.any_of_kind)) return Fit::none;
        const bool in_words = !sought.words.empty() && ordered_words == sought.ordered_as;
        const OrderedParts sold = {goods.serial, goods.lot, goods.place};
        OrderedParts ordered;
        for (size_t i = 0; i < ordered.size(); ++i) ordered[i] = link(kind_.lists.parts[i], line);
        const std::optional<OrderedParts> parts = was_renamed_ ? drawn_as(record_, kind_, line) : std::nullopt;
        const Same now = same_parts(ordered, sold), before = parts ? same_parts(*parts, sold) : Same::no;
        const bool is_it = now == Same::exactly, may_be_it = !is_any && now != Same::no;
        if (may_be_it && is_it && at_price && in_words) return Fit::as_agreed;
        if (before == Same::exactly && at_price) return Fit::before_as_agreed;
        if (may_be_it && in_words && at_price) return Fit::any_as_agreed;
        if (may_be_it && in_words) return is_it ? Fit::in_words : Fit::any_in_words;
        if (may_be_it && at_price) return is_it ? Fit::at_price : Fit::any_at_price;
        if (may_be_it && is_it) return Fit::exactly;
        if (now != Same::no) return at_price ? Fit::loosely_as_agreed : Fit::loosely;
        if (before != Same::no) return Fit::before;
        return !is_any && came_back_.contains(goods.item) ? Fit::in_place : Fit::none;
    }

    // Its items count only an order that was open.
    bool come_in(u16 line, i64 quantity)
    {
        return !was_open_ || expect(dbcur_, link(kind_.lists.item, line), kind_, -quantity);
    }

    u16 dbcur_;
    const OrderKind& kind_;
    Record record_;
    const bool was_open_;
    const bool was_renamed_;  // a line names another serial number, lot or place than when it was invoiced
    // From one line of the invoice to the next: two kits may have the same parts, and each is worth what its own are.
    u16 next_ = 1;
    bool in_kit_ = false;      // on the invoice the parts of a kit follow
    std::set<u16> kits_;       // the order's lines of that kit; none: it was not ordered
    std::set<DMA> came_back_;  // items of which the invoice exchanges some
    std::set<std::string> in_words_;  // what the invoice has in words itself: its items are none of that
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

u16 twin_on_order(MMD* order, u16 line)
{
    const u16 kit = kit_of(order, sales_orders, line);
    const Twin twin = kit ? twin_in(order, sales_orders, kit, line) : Twin();
    return twin.count > 1 ? twin.place : u16(0);
}

Drawn take_from_order(u16 dbcur, DMA address, const InvoicedLines& invoiced, u16 day, const OrderKind& kind,
                      bool draws_again)
{
    Order order(dbcur, address, kind);
    if (!order) return is_held_elsewhere() ? Drawn::refused : Drawn::wholly;  // deleted meanwhile: nothing is to come
    if (!expects(order.is_of_its_kind(), "what an invoice draws on is an order of its side")) return Drawn::refused;
    order.say_on(invoiced.record);
    order.date_invoice(day);
    const bool was_given_up = order.is_given_up(), was_closed = order.is_closed(), was_complete = order.is_complete();
    order.count_invoice();
    if (order.is_standing()) {
        if (!draws_again) order.begin_delivery();
        const bool is_kept = order.write() && (!order.is_closed() || order.list(false));
        return is_kept ? Drawn::wholly : Drawn::refused;
    }
    const DMA invoice = invoiced.record ? invoiced.record->MMD_RCD->RCD_mlDMA : 0;
    if (!order.draw(invoiced.goods, invoiced.words, Order::Way::taken, invoice)) return Drawn::refused;
    const bool complete = order.is_complete();
    if (complete) order.close(true);
    if (was_complete && !complete && !order.is_used_up()) order.close(false);  // some has come back
    const bool is_over = order.is_closed();                                    // also after the last of its invoices
    order.mark_backordered(!complete && !was_given_up);
    if (!order.write() || ((was_closed || is_over) && !order.list(!is_over))) return Drawn::refused;
    return complete || was_given_up ? Drawn::wholly : Drawn::partly;
}

static bool give_back(Order& order, std::span<const Goods> invoiced, std::span<const std::string> words, DMA invoice,
                      bool draws_again)
{
    const bool stays_closed = draws_again && order.is_given_up();
    order.count_back();
    if (order.is_standing() || !draws_again) order.forget_invoice(invoice);
    const bool was_closed = order.is_closed(), was_complete = order.is_complete();
    if (!order.is_standing() && !order.draw(invoiced, words, Order::Way::given_back)) return false;
    // Only more than was ordered is gone, or what had come back has not.
    const bool is_over = !order.is_standing() && order.is_complete() && (was_closed || !was_complete);
    order.close(is_over || stays_closed);
    if (is_over) order.mark_backordered(false);
    return true;
}

bool give_back_to_order(u16 dbcur, DMA address, std::span<const Goods> invoiced, const OrderKind& kind,
                        std::span<const std::string> words, DMA invoice, bool draws_again)
{
    Order order(dbcur, address, kind);
    if (!order) return !is_held_elsewhere();
    const bool was_closed = order.is_closed();
    return give_back(order, invoiced, words, invoice, draws_again) && order.write() &&
           (was_closed == order.is_closed() || order.list(was_closed));
}

Record order_without(u16 dbcur, DMA address, const InvoicedLines& invoiced, const OrderKind& kind, DMA invoice)
{
    Order order(dbcur, kind, Record(rcredf(dbcur, address, kind.file)), false);
    if (order && order.is_of_its_kind()) give_back(order, invoiced.goods, invoiced.words, invoice, false);
    return order.released();
}

Record order_with_only(u16 dbcur, Record whole, const InvoicedLines& invoiced, const OrderKind& kind)
{
    if (!whole) return whole;
    const std::string ordered(ctext(fdget(whole, kind.ordered, 0)).whole());
    fdput(whole, kind.open, 0, ordered.c_str());
    fdput(whole, kind.beyond, 0, "");
    fdput(whole, kind.returned, 0, "");
    Order order(dbcur, kind, std::move(whole), false);
    order.draw(invoiced.goods, invoiced.words, Order::Way::taken);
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
