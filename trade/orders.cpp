// Lines of orders: what is still to come of them, what came beyond, and how they stand on invoices.
#include "order_lines.h"
#include <map>
#include <set>
#include <sstream>
#include "../document/links.h"
#include "../document/proposals.h"
#include "layouts.h"
#include "on_file.h"
#include "order_rest.h"
#include "owed_parts.h"
#include "plain_text.h"
#include "priced_lines.h"
#include "rec/item_si.h"
#include "unseen.h"

namespace trade
{

static_assert(rec::item_po::status == rec::item_so::status && rec::item_po::f_closed == rec::item_so::f_closed &&
              rec::item_po::last_invoice == rec::item_so::last_invoice);

// Each item knows how much of it is to come, or to go. False: somebody holds it, and the user knows who.
bool expect(u16 dbcur, DMA address, const OrderKind& kind, i64 more)
{
    const Record item(address && more ? rcredlf(dbcur, address, rec::inv::file) : nullptr);
    if (!item) return !address || !more || !is_held_elsewhere();
    const i64 now = s8btd(fdget(item, kind.expected, 1)) + more;
    fdput(item, kind.expected, 1, std::to_string(std::max<i64>(now, 0)).c_str());
    return rcwrt(dbcur, item) != 0;
}

// What the orders that an item lists still lack. What is to come back is not among it.
static bool count_open(u16 dbcur, MMD* order, const OrderLists& lists, bool listed)
{
    const OrderKind& kind = order->MMD_RCD->RCD_fl == purchase_orders.file ? purchase_orders : sales_orders;
    std::map<DMA, i64> open;
    for (u16 line = 1; line <= rllin(order, lists.item); ++line)
        if (const DMA item = rlget(order, lists.item, line))
            open[item] += std::max<i64>(quantity_in(fdget(order, kind.open, line)), 0);
    return std::all_of(open.begin(), open.end(), [&](const auto& line) {
        const auto& [address, quantity] = line;
        const Record item(rcredf(dbcur, address, rec::inv::file));
        bool is_counted = false;
        for (u16 at = 1; item && at <= rllin(item, lists.of_item); ++at)
            is_counted |= rlget(item, lists.of_item, at) == order->MMD_RCD->RCD_mlDMA;
        return is_counted == listed || expect(dbcur, address, kind, listed ? quantity : -quantity);
    });
}

bool list_in_goods(u16 dbcur, MMD* order, const OrderLists& lists, bool listed)
{
    if (!count_open(dbcur, order, lists, listed)) return false;
    const DMA address = order->MMD_RCD->RCD_mlDMA;
    const auto list = [&](u16 own, u16 relation) {
        std::set<DMA> others;
        for (u16 line = 1; line <= rllin(order, own); ++line) others.insert(rlget(order, own, line));
        return std::all_of(others.begin(), others.end(),
                           [&](DMA other) { return list_in(dbcur, other, relation, address, listed); });
    };
    return list(lists.item, lists.of_item) && std::all_of(std::begin(lists.parts), std::end(lists.parts),
                                                          [&](u16 own) { return list(own, lists.of_part); });
}

// ---- Another quantity

i64 came_of(MMD* order, const OrderKind& kind, u16 line)
{
    return came_of(quantity_in(fdget(order, kind.ordered, line)),
                   {quantity_in(fdget(order, kind.open, line)), decimals_in(fdget(order, kind.beyond, line))});
}

u16 kit_of(MMD* order, const OrderKind& kind, u16 line)
{
    const auto is_part = [order](u16 at) { return is_kit_part(fdget(order, rec::item_so::line_code, at)[0]); };
    if (kind.file != rec::item_so::file || !is_part(line)) return 0;
    while (line > 1 && is_part(line)) --line;
    return line;
}

u16 lines_on(MMD* order, const OrderKind& kind)
{
    return std::max({fdlin(order, kind.open), rllin(order, kind.lists.item), fdlin(order, kind.description),
                     fdlin(order, kind.price)});
}

// Words alone order nothing, and neither does a number that was typed below the last goods.
bool orders_something(MMD* order, const OrderKind& kind, u16 line)
{
    return rlget(order, kind.lists.item, line) || s8btd(fdget(order, kind.price, line)) ||
           (!is_blank(fdget(order, kind.open, line)) && !is_blank(fdget(order, kind.description, line)));
}

u16 filed_line(MMD* filed, std::initializer_list<u16> relations, u16 column, u16 line)
{
    const auto is_it = [&](u16 was, u16 at) {
        u16 part = column;
        return std::ranges::all_of(
            relations, [&](u16 relation) { return rlget(filed, relation, was) == rlget(nullptr, part++, at); });
    };
    const auto own = [&](u16 at) {
        const u16 was = line_on_file(column, at);
        return was && is_it(was, at) ? was : u16(0);
    };
    if (own(line) || !rlget(nullptr, column, line)) return own(line);
    // Typed again after it was taken out, it is one that no other line is.
    std::vector<u16> left;
    for (u16 at = 1; at <= rllin(filed, *relations.begin()); ++at)
        if (is_it(at, line)) left.push_back(at);
    if (left.empty()) return 0;
    const u16 alike = left.front();
    size_t again = 0;
    for (u16 at = 1; at <= rllin(nullptr, column); ++at)
        if (const u16 was = own(at))
            std::erase(left, was);
        else
            again += at < line && is_it(alike, at);
    return again < left.size() ? left[again] : u16(0);
}

void follow_ordered(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line, i64 before)
{
    const uchar* const typed = text_of(columns.ordered, line);
    if (is_blank(text_of(columns.open, line)))
        return set_line(columns.open, line, text_in(nullptr, columns.ordered, line).c_str());
    MMD* const filed = order.block.record;
    const i64 now = decimals_in(typed), left = decimals_in(text_of(columns.open, line));
    const u16 as_filed = filed ? filed_line(filed, {kind.lists.item}, columns.item, line) : u16(0);
    const i64 came = as_filed ? came_of(filed, kind, as_filed) : 0;
    i64 moved = before - left;
    if (left == now && moved != came) return;  // it was corrected first
    if (!left) moved = std::max(moved, came);  // more came than was ordered
    const i64 open = rest_of(now, moved).open;
    set_line(columns.open, line, is_blank(typed) && !open && !moved ? "" : quantity_text(open).c_str());
}

void follow_ordered(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line)
{
    follow_ordered(order, kind, columns, line, decimals_in(order.pws->G_old_kout));
}

bool refuses_open(Kept& order, const OrderedColumns& columns, u16 line)
{
    const i64 ordered = quantity_in(text_of(columns.ordered, line)), open = decimals_in(text_of(columns.open, line));
    if (std::abs(open) <= std::abs(ordered)) return false;
    set_line(columns.open, line, order.pws->G_old_kout);
    return refuse(order, columns.open, "No more can be open than is ordered", line);
}

// Who has typed what is on file, nobody knows any more: what differs from the quantity ordered was meant so.
bool moved_as_said(u16 moved, u16 line)
{
    const uchar* const ordered_before = krt_pws()->G_old_kout;
    const i64 now = decimals_in(text_of(moved, line));
    const bool differs = !is_blank(text_of(moved, line)) && !was_proposed(moved, line) && !is_blank(ordered_before) &&
                         now != decimals_in(ordered_before);
    return differs || was_typed(moved, line);
}

void move_all_ordered(u16 ordered, u16 moved, u16 line)
{
    set_line(moved, line, text_in(nullptr, ordered, line).c_str());
    note_proposed(moved, line);
}

void open_anew(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line, u16 kit)
{
    const std::string ordered = text_in(nullptr, columns.ordered, line);
    set_line(columns.open, line, ordered.c_str());
    MMD* const filed = order.block.record;
    const u16 first = filed ? filed_line(filed, {kind.lists.item}, columns.item, kit ? kit : line) : u16(0);
    if (!first) return;
    const u16 at = kit ? u16(first + line - kit) : first;
    const bool is_again = rlget(filed, kind.lists.item, at) == rlget(nullptr, columns.item, line) &&
                          kit_of(filed, kind, at) == (kit ? first : 0);
    const i64 came = is_again ? came_of(filed, kind, at) : 0;
    if (came)
        set_line(columns.open, line, quantity_text(rest_of(quantity_in(ctext(ordered.c_str())), came).open).c_str());
}

bool is_named_later(const Kept& order, const OrderKind& kind, const OrderedColumns& columns, u16 line)
{
    const u16 filed = line_on_file(columns.item, line);
    return filed && !rlget(order.block.record, kind.lists.item, filed);
}

// ---- What invoices have made of an order

bool is_complete(MMD* order, const OrderKind& kind)
{
    for (u16 line = 1, last = lines_on(order, kind); line <= last; ++line)
        if (orders_something(order, kind, line) && quantity_in(fdget(order, kind.open, line))) return false;
    return true;
}

bool is_standing(MMD* order, const OpenOrder& kind) { return kind.cycle && !is_blank(fdget(order, kind.cycle, 1)); }

void tell_of_cycle(Kept& order, const OrderKind& kind)
{
    for (const Mapped& row : std::span(order.block.rows, order.block.row_count)) {
        const bool is_cycle = row.slot.as == As::text && row.slot.at == kind.cycle;
        if (!is_cycle || !order.block.typed_on.test(row.prompt) || krt_hearing()) continue;
        const std::string code = trimmed(ctext(text_of(row.prompt)).line());
        if (code.find_first_not_of("0123456789") != code.npos)
            remark(order, "\"" + code + "\" is no number of days, as 30. The order comes up only when " + code +
                              " is typed at Cycle.");
    }
}

i64 cycle_days(const std::string& cycle)
{
    return cycle.find_first_not_of("0123456789") == cycle.npos ? i64(s8btd(cycle.c_str())) : 0;
}

void begin_delivery(MMD* order)
{
    if (order->MMD_RCD->RCD_fl != sales_orders.file) return;
    for (const int mark : {rec::item_so::box_packed, rec::item_so::box_shipped, rec::item_so::box_packer})
        fdput(order, mark, 0, "");
    fdput(order, rec::item_so::came_again, 1, ".");
}

void put_flag(MMD* order, u16 flag, bool on)
{
    const u16 others = fixget<u16>(order, rec::item_po::status) & u16(~flag);
    fixput<u16>(order, rec::item_po::status, u16(others | (on ? flag : 0)));
}

DrawnBy drawn_by(MMD* order, int field, u16 line)
{
    DrawnBy drawn;
    std::istringstream all(text_in(order, field, line));
    char colon = 0, comma = 0;
    i64 quantity = 0;
    for (DMA document = 0; all >> document >> colon >> quantity; all >> comma) drawn[document] = quantity;
    return drawn;
}

void put_drawn_by(MMD* order, int field, u16 line, const DrawnBy& drawn)
{
    std::string text;
    for (const auto& [document, quantity] : drawn)
        text += (text.empty() ? "" : ",") + std::to_string(document) + ":" + std::to_string(quantity);
    fdput(order, field, line, text.c_str());
}

// Another item is another line, unless it is named only now.
void DrawnState::keep(MMD* order, const OrderKind& kind, u16 items)
{
    was_complete_ = is_complete(order, kind);
    lines_.clear();
    for (u16 line = 1, last = lines_in_list(items); line <= last; ++line) {
        u16 was = line_on_file(items, line);
        const DMA item = rlget(order, kind.lists.item, was);
        if (!was || (item && item != rlget(nullptr, items, line)))
            was = filed_line(order, {kind.lists.item}, items, line);
        lines_.push_back(was ? Line{came_of(order, kind, was), text_in(order, kind.drawn, was)} : Line());
    }
}

// Another quantity makes more or less of what has come beyond it.
void DrawnState::put(MMD* order, const OrderKind& kind) const
{
    for (const int field : {kind.beyond, kind.drawn})
        if (!lines_.empty()) fdput(order, field, 0, "");  // a void order that comes back stands as it did
    for (u16 line = 1; const Line& before : lines_) {
        const i64 beyond = rest_of(quantity_in(fdget(order, kind.ordered, line)), before.came).beyond;
        const bool wants_more = beyond > 0 && quantity_in(fdget(order, kind.open, line));
        if (beyond && !wants_more) fdput(order, kind.beyond, line, quantity_text(beyond).c_str());
        if (!before.drawn.empty()) fdput(order, kind.drawn, line, before.drawn.c_str());
        ++line;
    }

    bool has_goods = false;
    for (u16 line = 1; line <= fdlin(order, kind.ordered); ++line)
        has_goods |= decimals_in(fdget(order, kind.ordered, line)) != 0;
    const bool complete = is_complete(order, kind), is_over = complete && has_goods,
               is_ordered_again = !complete && was_complete_;
    if (is_standing(order, kind) || (!is_over && !is_ordered_again)) return;
    put_flag(order, rec::item_po::f_closed, is_over);
    if (is_over) put_flag(order, kind.is_backordered, false);
}

// ---- Lines on an invoice

GL ordered_account(MMD* order, const OrderKind& kind, u16 line)
{
    GL account{};
    DMA* const parts[] = {&account.gl, &account.pc1, &account.pc2, &account.pc3, &account.pc4};
    const DMA links[] = {krt_link_on_file(order, kind.accounts, u16(2 * line - 1)),
                         rlget(order, kind.accounts, u16(2 * line)), rlget(order, kind.centres[0], line),
                         rlget(order, kind.centres[1], line), rlget(order, kind.centres[2], line)};
    for (size_t i = 0; i < std::size(parts) && links[i]; ++i) *parts[i] = links[i];
    account.job = rlget(order, kind.jobs, line);
    return account;
}

GL charged_elsewhere(MMD* order, const OrderKind& kind, u16 from, u16 items, u16 accounts, u16 line)
{
    if (was_typed(accounts, line) || rlget(order, kind.lists.item, from) != rlget(nullptr, items, line)) return {};
    const GL agreed = ordered_account(order, kind, from), now = account_at(accounts, line);
    return agreed.gl != now.gl || agreed.job != now.job ? agreed : GL{};
}

bool stands_for_words(MMD* order, const OrderKind& kind, DMA item, UnitPrice price)
{
    bool in_words = false;
    for (u16 at = 1, last = item && price ? lines_on(order, kind) : u16(0); at <= last; ++at) {
        const DMA ordered = rlget(order, kind.lists.item, at);
        if (ordered == item) return false;
        in_words |= !ordered && filed_price(fdget(order, kind.price, at)) == price;
    }
    return in_words;
}

static Goods ordered_goods(MMD* order, const OrderKind& kind, u16 line)
{
    Goods goods;
    goods.item = rlget(order, kind.lists.item, line);
    DMA* const parts[] = {&goods.serial, &goods.lot, &goods.place};
    for (size_t i = 0; i < std::size(parts); ++i) *parts[i] = rlget(order, kind.lists.parts[i], line);
    goods.quantity = quantity_in(fdget(order, kind.open, line));
    return goods;
}

bool is_to_come(MMD* order, const OrderKind& kind, u16 line)
{
    const uchar* const open = fdget(order, kind.open, line);
    if (is_blank(open) || quantity_in(open)) return true;
    const uchar* const ordered = fdget(order, kind.ordered, line);
    const bool counts = !is_blank(ordered) && quantity_in(ordered);
    return !is_blank(fdget(order, kind.cycle, 1)) && !counts;  // goes out each time
}

Record show_ordered_item(u16 dbcur, MMD* order, const OrderKind& kind, u16 from, u16 prompt, u16 line)
{
    Record item = linked(dbcur, order, kind.lists.item, from);
    if (!item) return item;
    const Goods goods = ordered_goods(order, kind, from);
    DMA parts[] = {goods.serial, goods.lot, goods.place};
    set_link(prompt, line, item_text(dbcur, item, parts).c_str(), goods.item);
    for (u16 i = 0; i < 3; ++i) rlput(nullptr, u16(prompt + 1 + i), line, parts[i]);
    return item;
}

InvoicedLines::JobOf jobs_posted(MMD* invoice, MMD* entry, int posted_as)
{
    return [=](u16 line) -> DMA {
        const u16 posted = u16(sbtol(fdget(invoice, posted_as, line)));
        return entry && posted ? rlget(entry, rec::tj::job, posted) : 0;
    };
}

InvoicedLines::InvoicedLines(MMD* invoice, const GoodsSlots& slots, int description, int price, const JobOf& job_of)
    : record(invoice)
{
    const u16 count = std::max({rllin(invoice, slots.item), fdlin(invoice, slots.quantity), fdlin(invoice, description),
                                fdlin(invoice, price)});
    for (u16 line = 1; line <= count; ++line) {
        Goods g;
        g.item = rlget(invoice, slots.item, line);
        g.serial = rlget(invoice, slots.serial, line);
        g.lot = rlget(invoice, slots.lot, line);
        g.place = rlget(invoice, slots.place, line);
        const uchar* const quantity = fdget(invoice, slots.quantity, line);
        words.push_back(text_in(invoice, description, line));
        g.price = filed_price(fdget(invoice, price, line));
        const bool is_empty = !g.item && !g.price && words.back().empty() && is_blank(quantity);
        g.quantity = is_empty ? Quantity() : quantity_in(quantity);
        g.job = job_of(line);
        if (invoice->MMD_RCD->RCD_fl == rec::item_si::file) {
            const ctext code = fdget(invoice, rec::item_si::line_code, line);
            g.line_code = code_in(code);
        }
        goods.push_back(g);
    }
}

static bool is_quote(MMD* order, const OpenOrder& kind)
{
    return kind.ordered && kind.file == rec::item_so::file &&
           fixget<u16>(order, rec::item_so::status) & rec::item_so::f_quote;
}

constexpr int half = 32;  // of a state: above what is to come, below at which prices

u64 still_to_come(MMD* order, const OpenOrder& kind)
{
    std::string open(ctext(fdget(order, kind.open, 0)).whole());
    if (is_quote(order, kind)) {
        const bool is_taken = fixget<u16>(order, rec::item_so::status) & rec::item_so::f_closed;
        open = is_taken ? "" : "all " + std::string(ctext(fdget(order, kind.ordered, 0)).whole());
    }
    if (is_standing(order, kind)) open += ' ' + std::to_string(fixget<u16>(order, rec::item_po::last_invoice));
    if (document_status(get_thread_dbcur(), order) & rec::so::f_closed) open += " given up";  // the lines stay
    return u64(make_hash(open.c_str()) | 1) << half | make_hash(fdget(order, kind.price, 0));
}

std::set<DMA> items_moved(std::span<const Goods> lines)
{
    std::set<DMA> items;
    for (const Goods& g : lines)
        if (g.item && g.quantity) items.insert(g.item);
    return items;
}

bool refuses_to_draw_twice(u16 dbcur, DMA address, const OpenOrder& kind, u16 items, const std::set<DMA>& invoiced)
{
    static_assert(rec::item_so::number == rec::item_po::number);
    const Record order(address ? rcredf(dbcur, address, kind.file) : nullptr);
    if (!order || is_quote(order, kind) || is_standing(order, kind)) return false;
    std::map<DMA, bool> is_open;
    for (u16 line = 1; line <= rllin(order, items); ++line)
        if (const DMA item = rlget(order, items, line); invoiced.contains(item))
            is_open[item] |= quantity_in(fdget(order, kind.open, line)) > 0;
    if (std::ranges::all_of(is_open, [](const auto& item) { return item.second; })) return false;
    return !user_agrees(("?Not all of this is open on order " + text_in(order, rec::item_so::number) +
                         " any more: it may have been invoiced anew - unvoid anyway")
                            .c_str());
}

bool is_anothers_order(const Kept& m, u16 prompt_number, u16 relation, const OpenOrder& kind)
{
    const DMA address = rlget(nullptr, prompt_number, 0), party = rlget(nullptr, m.pmt.p_NM, 0);
    const Record order(address ? rcredf(m.dbcur, address, kind.file) : nullptr);
    MMD* const filed = m.block.record;
    const bool was_his = filed && address == rlget(filed, relation, 1) && party == m.party_of({filed, m.held_beside()});
    return order && !was_his && rlget(order, kind.party, 1) != party;
}

// What has become of the order since it was taken over, which is as it is now; empty: nothing. The clerk himself may have
// changed it from here.
static std::string changed_since(u16 dbcur, DMA address, const OpenOrder& kind, u64& taken_over)
{
    const Record order(address && taken_over ? rcredf(dbcur, address, kind.file) : nullptr);
    const u64 now = order ? still_to_come(order, kind) : taken_over, before = std::exchange(taken_over, now);
    if (now == before) return {};
    const std::string changed = now >> half == before >> half ? "The prices" : "The open quantities",
                      what = is_quote(order, kind) ? "quote" : "order";
    return changed + " of this " + what + " have changed meanwhile. ";
}

bool refuses_order_drawn_on(u16 dbcur, DMA address, const OpenOrder& kind, u64& taken_over)
{
    u64 now = taken_over;
    const std::string changed = changed_since(dbcur, address, kind, now);
    if (!changed.empty() && !user_agrees((changed + "File anyway").c_str())) return true;
    taken_over = now;
    return false;
}

bool refuses_overtaken_order(u16 dbcur, DMA address, const OpenOrder& kind, u64 taken_over)
{
    const std::string changed = changed_since(dbcur, address, kind, taken_over);
    if (!changed.empty()) message(MSGF_TIMED, (changed + "Nothing was filed.").c_str());
    return !changed.empty();
}

bool user_takes_other_lines(ctext number, const std::string& document)
{
    const std::string other(number.line());
    return user_agrees(("The lines are those of another " + document + ". Replace them by those of " + other).c_str());
}

// Memos give a load of hay without words its ticket's, and freight its own.
static bool is_worded_so(MMD* document, const DocumentSlots& at, const std::string& words)
{
    if (at.freight && words == freight_words && !is_blank(fdget(document, at.freight, 1))) return true;
    for (u16 line = at.ticket ? fdlin(document, at.ticket) : u16(0); line; --line)
        if (words_of(document, at, line) == words) return true;
    return fdfnd(document, at.description, words.c_str());
}

static bool has_line_without_words(MMD* document, const DocumentSlots& at)
{
    for (u16 line = fdlin(document, at.price); line; --line)
        if (filed_price(fdget(document, at.price, line)) && !rlget(document, at.item, line) &&
            is_blank(fdget(document, at.description, line)))
            return true;
    return false;
}

// By its item, which may be one of the category that was ordered, or by its words.
static bool stands_on(u16 dbcur, MMD* document, DMA item, const std::string& words)
{
    const DocumentSlots& at = document_slots(dbcur, document->MMD_RCD->RCD_fl);
    if (!item) return words.empty() ? has_line_without_words(document, at) : is_worded_so(document, at, words);
    if (names(document, at.item, item)) return true;
    const Record goods(rcredf(dbcur, item, rec::inv::file));
    return goods && names(document, at.item, leader_of(dbcur, goods));
}

std::string told_of_order_beside(const Kept& m, const OrderKind& kind, DMA billed, u16 item, u16 words, u16 lines,
                                 u16 stack)
{
    const auto is_hay = [=](u16 line) {  // which orders have in words alone
        return on_screen(stack) && !is_blank(text_of(stack, line));
    };
    const auto are_same = [&](MMD* order, u16 ordered, u16 line) {
        const DMA goods = rlget(order, kind.lists.item, ordered);
        if (goods || rlget(nullptr, item, line)) return rlget(nullptr, item, line) == goods;
        if (is_hay(line)) return true;
        const std::string said = capitals(text_in(order, kind.description, ordered));
        return !said.empty() && capitals(text_in(nullptr, words, line)) == said;
    };
    const Record own(billed ? rcredf(m.dbcur, billed, kind.file) : nullptr);
    std::vector<u16> beside;  // what is not on the order that is billed
    for (u16 line = 1; line <= lines; ++line)
        if (!own ||
            (!is_hay(line) && !stands_on(m.dbcur, own, rlget(nullptr, item, line), text_in(nullptr, words, line))))
            beside.push_back(line);
    if (beside.empty()) return {};
    const auto is_invoiced = [&](MMD* order, u16 ordered) {
        return std::ranges::any_of(beside, [&](u16 line) { return are_same(order, ordered, line); });
    };
    const DMA party = rlget(nullptr, m.pmt.p_NM, 0);
    const auto has_them = [&](DMA at) {
        const Record order(rcredf(m.dbcur, at, kind.file));
        if (!order || is_standing(order, kind) || rlget(order, kind.party, 1) != party) return std::string();
        for (u16 line = lines_on(order, kind); line; --line)
            if (is_to_come(order, kind, line) && is_invoiced(order, line))
                return ". Order " + text_in(order, rec::item_so::number) + " is still open for the same";
        return std::string();
    };
    constexpr u16 open = 0, state = 1;  // of a purchase order; the column that says so of a customer's
    constexpr u16 over = rec::so::f_void | rec::so::f_closed | rec::so::f_quote;
    const bool is_sale = kind.file == rec::item_so::file;
    std::string told;
    for (Walk his(m.dbcur, party && is_sale ? gbl->soix2[m.dbcur] : nullptr, party); const DMA at : his)
        if (!(his.column<u16>(state) & over) && !(told = has_them(at)).empty()) return told;
    for (Walk all(m.dbcur, party && !is_sale ? gbl->poix3[m.dbcur] : nullptr, open); const DMA at : all)
        if (!(told = has_them(at)).empty()) return told;
    return {};
}

// An order that is complete has none to put in their place. Where seed is sold, such an order isn't taken at all.
static bool brings_nothing(MMD* named)
{
    const u16 file = named->MMD_RCD->RCD_fl;
    if (DatabaseIsSeedCompany() || (file != purchase_orders.file && file != sales_orders.file)) return false;
    const OrderKind& kind = file == purchase_orders.file ? purchase_orders : sales_orders;
    return is_complete(named, kind) && !is_standing(named, kind);
}

bool brings_lines(MMD* named, ctext number, DMA& lines_of, const LinesThere& there, const std::string& document)
{
    const u16 dbcur = get_thread_dbcur();
    const DMA address = named->MMD_RCD->RCD_mlDMA;
    const Record before(lines_of && lines_of != address ? rcred(dbcur, lines_of) : nullptr);
    std::vector<u16> others;
    for (u16 line = there.count; line && before; --line)
        if (!is_kit_part(text_of(there.code, line)[0]) &&
            stands_on(dbcur, before, rlget(nullptr, there.item, line), text_in(nullptr, there.words, line)))
            others.push_back(line);
    if (!others.empty() && (brings_nothing(named) || !user_takes_other_lines(number, document))) return false;
    lines_of = address;
    std::ranges::for_each(others, there.drop);
    return !there.count || !others.empty();
}

void keep_order(PWS* pws, u16 prompt, DMA before)
{
    const Record order(before ? rcred(pws->G_dbapl, before) : nullptr);
    set_link(prompt, 0, order ? fdget(order, rec::item_so::number, 1) : ctext(""), order ? before : 0);
    go_to(pws, prompt);
}

void touch_order(Touched& t, u16 dbcur, DMA address, const OrderKind& kind)
{
    const Record order(address ? rcredf(dbcur, address, kind.file) : nullptr);
    if (!order) return;
    t.address(address);
    t.relation(order, kind.lists.item);
    for (const u16 relation : kind.lists.parts) t.relation(order, relation);
}

}  // namespace trade
