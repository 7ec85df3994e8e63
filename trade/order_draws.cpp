// Goods taken from orders by invoices, and given back.
#include "order_lines.h"
#include <map>
#include <set>
#include "../document/links.h"
#include "priced_lines.h"
#include "rec/doc.h"
#include "rec/pi.h"
#include "rec/si.h"
#include "rec/tj.h"
#include "walk.h"

namespace trade
{

namespace
{

// The same item may stand on several lines: at two prices, or alone and as a part of a kit.
enum class Fit {
    as_agreed,  // in the same words, and at the same price
    in_words,   // exactly, and under the same description
    exactly,
    loosely_as_agreed,
    loosely,           // ordered without saying which serial number, lot or place
    before_as_agreed,  // exactly what the line named when it was invoiced; now it names another one
    before             // the same, but loosely
};
constexpr Fit best_first[] = {Fit::as_agreed,         Fit::before_as_agreed, Fit::in_words, Fit::exactly,
                              Fit::loosely_as_agreed, Fit::loosely,          Fit::before};

// As much of what is wanted as there is. Below nothing both count what comes back: one machine for another.
i64 within(i64 wanted, i64 there)
{
    return wanted < 0 ? std::clamp<i64>(there, wanted, 0) : std::clamp<i64>(there, 0, wanted);
}

enum class Same { no, loosely, exactly };
Same same_parts(const OrderedParts& ordered, const OrderedParts& sold)
{
    for (size_t i = 0; i < ordered.size(); ++i)
        if (ordered[i] && ordered[i] != sold[i]) return Same::no;
    return ordered == sold ? Same::exactly : Same::loosely;
}

// A kit may have the same part more than once: which of them a line is, and of how many.
struct Twin {
    u16 place = 1, count = 1;
    // One that is missing here or there is with the last one that there is.
    bool stands_for(const Twin& other) const
    {
        return std::min(place, other.count) == std::min(other.place, count);
    }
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

class Order
{
public:
    Order(u16 dbcur, DMA address, const OrderKind& kind)
        : dbcur_(dbcur),
          kind_(kind),
          record_(rcredlf(dbcur, address, kind.file)),
          was_open_(record_ && !is_closed()),
          was_renamed_(record_ && rllin(record_, kind.drawn_as)),
          categories_(record_ ? categories_on() : std::map<DMA, std::string>())
    {
    }
    explicit operator bool() const { return bool(record_); }

    bool is_standing() const { return trade::is_standing(record_, kind_); }
    bool is_closed() const { return fixget<u16>(record_, rec::po::status) & rec::po::f_closed; }
    void close(bool closed) { put_flag(record_, rec::po::f_closed, closed); }

    // A clerk has closed it: what had not come, or would have come again, is not wanted any more.
    bool is_given_up() const
    {
        const uchar* const left = fdget(record_, kind_.invoices_left, 1);
        const bool is_used_up = !is_blank(left) && !sbtos(left);
        return is_closed() && !is_used_up && (is_standing() || !is_complete());
    }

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

    void date_invoice(u16 day) { fixput(record_, rec::po::last_invoice, std::max(last_invoice(), day)); }

    // A standing order is due again as if there had never been this one.
    void forget_invoice(DMA gone)
    {
        static_assert(rec::si::order == rec::pi::order);
        const u16 sold = TJ_SALES, bought = TJ_PURCHASE;
        u16 day_gone = 0, latest = 0;
        for (Walk entries(dbcur_, gbl->tjix3[dbcur_], kind_.file == rec::so::file ? sold : bought,
                          link(kind_.party, 1));
             const DMA at : entries) {
            const Record entry(rcredf(dbcur_, at, gbl->tjfile[dbcur_]));
            const DMA address = entry ? rlget(entry, rec::tj::document, 1) : 0;
            const Record invoice(address ? rcred(dbcur_, address) : nullptr);
            if (!invoice || rlget(invoice, rec::si::order, 1) != record_->MMD_RCD->RCD_mlDMA) continue;
            const u16 day = fixget<u16>(entry, rec::tj::date);
            if (address == gone)
                day_gone = day;
            else if (!(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void))
                latest = std::max(latest, day);
        }
        if (last_invoice() == day_gone) fixput<u16>(record_, rec::po::last_invoice, latest);
    }

    bool take(std::span<const Goods> invoiced, size_t at, const std::string& words)
    {
        const Goods& goods = invoiced[at];
        read_category(goods.item);
        twin_ = twin_on(invoiced, at);
        i64 rest = goods.quantity;
        const u16 count = lines(), first = next_;
        find_kit(goods, words, [this](u16 line) { return open(line) != 0; });
        bool is_found = false, is_counted = true;
        const auto take_as = [&](Fit fit, bool alone) {
            for (u16 i = 0; i < count && (rest || !is_found); ++i) {
                const u16 line = from(first, i, count);
                const bool may_go = alone ? goes_alone(goods, line) : came_from(goods, line, true);
                if (!open(line) || !may_go || !fits(goods, words, line, fit)) continue;
                if (!is_found) next_ = u16(line + 1);
                is_found = true;
                const i64 taken = within(rest, open(line));
                if (!taken) continue;
                add_kit(goods, line);
                put_open(line, open(line) - taken);
                is_counted &= come_in(line, std::max<i64>(taken, 0));
                rest -= taken;
            }
        };
        as_part_ = goes_as_part(goods, words);
        for (const bool alone : {as_part_, !as_part_}) {
            if (is_found && is_kit_part(goods.line_code)) break;  // more of them is not what another kit lacks
            try_fits([&](Fit fit) { take_as(fit, alone); });
        }
        change_beyond(goods, words, std::max<i64>(rest, 0));
        return is_counted;
    }

    // What came beyond the order was never taken from it, whichever invoice brought it.
    bool give_back(std::span<const Goods> invoiced, size_t at, const std::string& words)
    {
        const Goods& goods = invoiced[at];
        read_category(goods.item);
        twin_ = twin_on(invoiced, at);
        const auto room_on = [this](u16 line) { return quantity_in(fdget(record_, kind_.ordered, line)) - open(line); };
        find_kit(goods, words, [&](u16 line) { return room_on(line) != 0; });
        const i64 taken = goods.quantity + change_beyond(goods, words, -std::max<i64>(goods.quantity, 0));
        i64 rest = taken;
        bool is_counted = true;
        const u16 count = lines(), first = next_ > 1 ? next_ : u16(at + 1);
        const auto give = [&](Fit fit, bool surely) {
            for (u16 i = 0; i < count && rest; ++i) {
                const u16 line = from(first, i, count);
                const bool was_reworded =
                    !by_job_ && fit == Fit::loosely && !goods.item && !link(kind_.lists.item, line);
                if (!came_from(goods, line, surely) || (!was_reworded && !fits(goods, words, line, fit))) continue;
                const i64 room = room_on(line), given = within(rest, room);
                if (!given) continue;
                add_kit(goods, line);
                if (rest == taken) next_ = u16(line + 1);
                if (given == room)  // words may have had none
                    fdput(record_, kind_.open, line, text_in(record_, kind_.ordered, line).c_str());
                else
                    put_open(line, open(line) + given);
                is_counted &= come_in(line, std::min<i64>(-given, 0));
                rest -= given;
            }
        };
        as_part_ = goes_as_part(goods, words);
        for (const bool any_twin : {false, true}) {  // the order's kit may have been changed since
            any_twin_ = any_twin;
            for (const bool surely : {!as_part_, as_part_}) try_fits([&](Fit fit) { give(fit, surely); });
        }
        any_twin_ = false;
        return is_counted;
    }

    bool is_complete() const { return trade::is_complete(record_, kind_); }

    bool list(bool listed) { return list_in_goods(dbcur_, record_, kind_.lists, listed); }
    bool write() { return rcwrt(dbcur_, record_) != 0; }

private:
    u16 last_invoice() const { return fixget<u16>(record_, rec::po::last_invoice); }
    DMA link(u16 relation, u16 line) const { return rlget(record_, relation, line); }
    // The line that stands so many behind the first one, which may be past the end; then it goes on from the top.
    static u16 from(u16 first, u16 behind, u16 count) { return u16((first - 1 + behind) % count + 1); }
    u16 lines() const
    {
        return std::max(
            {fdlin(record_, kind_.open), rllin(record_, kind_.lists.item), fdlin(record_, kind_.description)});
    }
    i64 open(u16 line) const { return quantity_in(fdget(record_, kind_.open, line)); }
    void put_open(u16 line, i64 quantity) { fdput(record_, kind_.open, line, quantity_text(quantity).c_str()); }

    // The lines of another job come last.
    void try_fits(const std::function<void(Fit)>& attempt)
    {
        for (const bool by_job : {true, false}) {
            by_job_ = by_job;
            for (const Fit fit : best_first) attempt(fit);
        }
    }

    // Parts of a kit follow its own line: which one of the order that is, there or gone.
    void find_kit(const Goods& goods, const std::string& words, const std::function<bool(u16)>& counts)
    {
        if (is_kit_part(goods.line_code)) return;
        kits_.clear();
        in_kit_ = goods.line_code == KIT;
        const u16 count = in_kit_ ? lines() : u16(0), first = next_;
        for (const bool any : {false, true})
            try_fits([&](Fit fit) {
                for (u16 i = 0; i < count && kits_.empty(); ++i)
                    if (const u16 line = from(first, i, count); (any || counts(line)) && fits(goods, words, line, fit))
                        kits_.insert(line);
            });
    }

    // More of them than one line has are those of others, too.
    void add_kit(const Goods& goods, u16 line)
    {
        if (goods.line_code == KIT) kits_.insert(line);
    }

    // A part that was short when its kit went.
    bool goes_alone(const Goods& goods, u16 line) const
    {
        const u16 kit = kit_of(record_, kind_, line);
        return kit && !open(kit) && came_from(goods, line, false);
    }

    // At the part's price, which nothing has that was ordered alone.
    bool goes_as_part(const Goods& goods, const std::string& words) const
    {
        bool is_part = false;
        for (u16 line = 1, last = lines(); goods.item && !goods.line_code && line <= last; ++line) {
            if (link(kind_.lists.item, line) != goods.item) continue;
            const bool in_kit = kit_of(record_, kind_, line);
            const int price = in_kit ? int(rec::so::part_price) : kind_.price;
            if (s8btd(fdget(record_, price, line)) != goods.price || !fits_at_all(goods, words, line)) continue;
            if (!in_kit) return false;
            is_part = true;
        }
        return is_part;
    }

    // What is in a kit goes with it: nothing that is sold alone stands for it.
    bool came_from(const Goods& goods, u16 line, bool surely) const
    {
        const u16 kit = kit_of(record_, kind_, line);
        const bool is_part = is_kit_part(goods.line_code);
        if (is_part && kit && !any_twin_ && !twin_.stands_for(twin_in(record_, kind_, kit, line))) return false;
        if (surely) return is_part ? kits_.contains(kit) : !kit;
        if (!kit) return !is_part && !as_part_;
        const uchar code = fdget(record_, rec::so::line_code, line)[0];
        if (is_part) return in_kit_ ? !kits_.empty() : code == goods.line_code;
        return code == PART_PRICED && (!as_part_ || s8btd(fdget(record_, rec::so::part_price, line)) == goods.price);
    }

    // Answers by how much: it never falls below nothing.
    i64 change_beyond(const Goods& goods, const std::string& words, i64 wanted)
    {
        if (!wanted || (wanted < 0 && !fdlin(record_, kind_.beyond))) return 0;
        i64 rest = wanted;
        const u16 last = lines();
        bool has_own = false;  // what came beyond a kit is not what came beyond those that are sold alone
        for (u16 line = 1; line <= last && !has_own; ++line)
            has_own = came_from(goods, line, true) && fits_at_all(goods, words, line);
        const auto may_have = [&](u16 line) {
            if (has_own) return came_from(goods, line, true);
            if (wanted > 0) return goes_alone(goods, line);
            return kit_of(record_, kind_, line) && came_from(goods, line, false);  // its kit has just come back, too
        };
        for (const Fit fit : best_first)
            for (u16 line = 1; line <= last && rest; ++line) {
                if (!may_have(line) || !fits(goods, words, line, fit)) continue;
                const uchar* const text = fdget(record_, kind_.beyond, line);
                const i64 before = is_blank(text) ? 0 : quantity_in(text), now = std::max<i64>(before + rest, 0);
                if (now == before) continue;
                add_kit(goods, line);
                fdput(record_, kind_.beyond, line, now ? quantity_text(now).c_str() : "");
                rest -= now - before;
            }
        return wanted - rest;
    }

    bool fits_at_all(const Goods& goods, const std::string& words, u16 line) const
    {
        return std::ranges::any_of(best_first, [&](Fit fit) { return fits(goods, words, line, fit); });
    }

    bool fits(const Goods& goods, const std::string& words, u16 line, Fit fit) const
    {
        if (by_job_ && link(kind_.jobs, line) != goods.job) return false;
        const bool by_parts_before = fit >= Fit::before_as_agreed;
        if (by_parts_before && !was_renamed_) return false;
        const bool as_agreed = fit == Fit::as_agreed || fit == Fit::loosely_as_agreed || fit == Fit::before_as_agreed;
        const bool in_words = fit <= Fit::in_words;
        if (as_agreed && s8btd(fdget(record_, kind_.price, line)) != goods.price) return false;
        const std::string ordered_words = text_in(record_, kind_.description, line);
        if (!goods.item && link(kind_.lists.item, line)) return false;
        if (!goods.item)  // work that is called otherwise on the invoice costs the same
            return in_words ? words == ordered_words : fit == Fit::loosely_as_agreed && goods.price;
        if (in_words && (words.empty() || !words.starts_with(ordered_words))) return false;
        const OrderedParts sold = {goods.serial, goods.lot, goods.place};
        const bool is_member = link(kind_.lists.item, line) != goods.item;
        if (is_member && !stands_for_category(line)) return false;
        if (by_parts_before) {
            const std::optional<OrderedParts> parts = drawn_as(record_, kind_, line);
            const Same same = parts ? same_parts(*parts, sold) : Same::no;
            return fit == Fit::before ? same != Same::no : same == Same::exactly;
        }
        OrderedParts ordered;
        for (size_t i = 0; i < ordered.size(); ++i) ordered[i] = link(kind_.lists.parts[i], line);
        const Same same = same_parts(ordered, sold);
        if (is_member) return fit >= Fit::loosely_as_agreed && same != Same::no;
        return same == (fit < Fit::loosely_as_agreed ? Same::exactly : Same::loosely);
    }

    // Its items count only an order that was open.
    bool come_in(u16 line, i64 quantity)
    {
        return !was_open_ || expect(dbcur_, link(kind_.lists.item, line), kind_, -quantity);
    }

    // Items of the order that stand for their whole category: what goes, or comes, is one of that.
    std::map<DMA, std::string> categories_on() const
    {
        const u16 items = kind_.lists.item;
        std::map<DMA, std::string> all;
        for (u16 line = 1; line <= rllin(record_, items); ++line)
            if (const Record item = linked(dbcur_, record_, items, line); item && leads_category(item))
                all[link(items, line)] = text_in(item, rec::inv::category);
        return all;
    }
    void read_category(DMA sold)
    {
        const Record item(sold && !categories_.empty() ? rcredf(dbcur_, sold, rec::inv::file) : nullptr);
        category_ = item ? text_in(item, rec::inv::category) : "";
    }
    bool stands_for_category(u16 line) const
    {
        if (category_.empty()) return false;
        const auto head = categories_.find(link(kind_.lists.item, line));
        return head != categories_.end() && head->second == category_;
    }

    u16 dbcur_;
    const OrderKind& kind_;
    Record record_;
    const bool was_open_;
    const bool was_renamed_;  // a line names another serial number, lot or place than when it was invoiced
    const std::map<DMA, std::string> categories_;
    std::string category_;  // of what goes or comes
    // Invoices keep the lines in order: of several that fit, the one behind the line before is meant. Two kits may have
    // the same parts, and each is worth what its own are.
    u16 next_ = 1;
    bool by_job_ = false;   // only lines of the same job fit
    bool as_part_ = false;  // what is sold alone was short when its kit went
    bool in_kit_ = false;   // on the invoice the parts of a kit follow
    Twin twin_;             // which of the same parts of its kit goes
    bool any_twin_ = false;
    std::set<u16> kits_;    // the order's lines of that kit; none: it was not ordered
};

// Lines of words count where the caller says what they read.
bool draws(const Goods& goods, const std::string& words) { return goods.item || !words.empty(); }
std::string words_of(std::span<const std::string> words, size_t line) { return line < words.size() ? words[line] : ""; }

bool is_held_elsewhere()
{
    if (!krt_locked_by()[0]) return false;
    tell_not_filed(krt_locked_by());
    return true;
}

}  // namespace

u16 twin_on_order(MMD* order, u16 line)
{
    const u16 kit = kit_of(order, sales_orders, line);
    const Twin twin = kit ? twin_in(order, sales_orders, kit, line) : Twin();
    return twin.count > 1 ? twin.place : u16(0);
}

Drawn take_from_order(u16 dbcur, DMA address, std::span<const Goods> invoiced, u16 day, const OrderKind& kind,
                      std::span<const std::string> words)
{
    Order order(dbcur, address, kind);
    if (!order) return is_held_elsewhere() ? Drawn::refused : Drawn::wholly;  // deleted meanwhile: nothing is to come
    order.date_invoice(day);
    const bool was_given_up = order.is_given_up();
    order.count_invoice();
    if (order.is_standing()) {
        const bool is_kept = order.write() && (!order.is_closed() || order.list(false));
        return is_kept ? Drawn::wholly : Drawn::refused;
    }
    for (size_t i = 0; i < invoiced.size(); ++i)
        if (const std::string text = words_of(words, i); draws(invoiced[i], text) && !order.take(invoiced, i, text))
            return Drawn::refused;
    const bool complete = order.is_complete();
    if (complete) order.close(true);
    const bool is_over = order.is_closed();  // also after the last of its invoices
    order.mark_backordered(!complete && !was_given_up);
    if (!order.write() || (is_over && !order.list(false))) return Drawn::refused;
    return complete || was_given_up ? Drawn::wholly : Drawn::partly;
}

bool give_back_to_order(u16 dbcur, DMA address, std::span<const Goods> invoiced, const OrderKind& kind,
                        std::span<const std::string> words, DMA invoice, bool draws_again)
{
    Order order(dbcur, address, kind);
    if (!order) return !is_held_elsewhere();
    const bool stays_closed = draws_again && order.is_given_up();
    order.count_back();
    if (order.is_standing()) order.forget_invoice(invoice);
    const bool was_closed = order.is_closed();
    for (size_t i = 0; i < invoiced.size() && !order.is_standing(); ++i)
        if (const std::string text = words_of(words, i); draws(invoiced[i], text))
            if (!order.give_back(invoiced, i, text)) return false;
    const bool is_over =
        was_closed && !order.is_standing() && order.is_complete();  // only more than was ordered is gone
    order.close(is_over || stays_closed);
    return order.write() && (!was_closed || order.is_closed() || order.list(true));
}

bool reopen_quote(u16 dbcur, DMA address, DMA gone)
{
    static_assert(rec::so::status == rec::si::status && rec::so::f_void == rec::doc::f_void);
    Record quote;
    if (!hold_other(dbcur, address, quote)) return false;
    if (!quote) return true;
    bool was_taken = false;
    for (u16 line = 1; line <= rllin(quote, rec::so::made); ++line) {
        const DMA made = rlget(quote, rec::so::made, line);
        was_taken |= made == gone;
        const Record other(made && made != gone ? rcred(dbcur, made) : nullptr);
        if (other && !(fixget<u16>(other, rec::so::status) & rec::so::f_void)) return true;
    }
    const u16 flags = fixget<u16>(quote, rec::so::status);
    if (!was_taken || !(flags & rec::so::f_closed) || flags & rec::so::f_keep_open) return true;
    fixput<u16>(quote, rec::so::status, u16(flags & ~rec::so::f_closed));
    return rcwrt(dbcur, quote) != 0;
}

}  // namespace trade
