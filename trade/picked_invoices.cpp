// Chosen orders become invoices, one after the other.
#include "order_picks.h"
#include "on_file.h"
#include "../document/said.h"
#include "bills.h"
#include "layouts.h"
#include "locked.h"
#include "rec/doc.h"
#include "rec/item_pi.h"
#include "rec/item_si.h"
#include "rec/tj.h"
#include "sales_orders.h"
#include "sold.h"
#include "walk.h"
#include <map>
#include <ranges>
#include <set>

namespace trade
{

std::vector<std::string> OrderPicks::lines_at(const Picked& picked, u16 column) const
{
    const auto texts = columns();
    return lines_of(text(picked, std::ranges::find(texts, column, &std::pair<u16, int>::first)->second));
}

// What has none would be posted to suspense.
bool OrderPicks::lacks_account(const Picked& picked) const
{
    const std::vector<u16> prompts = links();
    const size_t account = size_t(std::ranges::find(prompts, pmt.p_AC) - prompts.begin());
    size_t line = 0;
    for (const std::string& amount : lines_at(picked, pmt.p_XP))
        if (!picked.link(account, line++) && s8btd(amount.c_str())) return true;
    return false;
}

// Whoever types 0 on each line says that nothing has come, or goes: there is nothing to pay.
bool OrderPicks::moves_nothing(const Picked& picked) const
{
    bool is_none = false;
    for (const std::string& quantity : lines_at(picked, pmt.p_QO)) {
        if (quantity.empty()) continue;
        if (quantity_in(ctext(quantity.c_str()))) return false;
        is_none = true;
    }
    return is_none && !s8btd(text(picked, picks.places.total).c_str());
}

// All that changes is held before the first write: whatever somebody else has leaves out this order, not the run.
OrderPicks::Outcome OrderPicks::make_one(const Picked& picked, std::string& number)
{
    const std::string named = "Order " + text(picked, picks.places.number);
    Touched touched;
    const auto list = [&](Touched& t) {
        touch_order(t, dbcur, picked.order(), picks.orders);
        for (const u16 place_in_block : goods())
            for (const DMA link : picked.links[place_in_block]) t.address(link);
    };
    const auto along = [this](std::set<DMA>& links) { add_moved_along(dbcur, links); };
    if (!touched.hold(dbcur, list, along, false)) return {locked_by(krt_locked_by(), "", named.c_str()), false};
    const Record order(rcredf(dbcur, picked.order(), picks.orders.file));
    // Another customer or price counts as much as what is still open, and a standing order looks the same each time.
    if (!order || std::to_string(order->MMD_age) != text(picked, picks.places.version))
        return {named + " was changed since it was listed.", false, true};
    std::set<DMA> named_on_lines;  // accounts and jobs, too: what is posted to none of them would be in suspense
    for (const std::vector<DMA>& column : picked.links) named_on_lines.insert(column.begin(), column.end());
    named_on_lines.erase(0);
    if (!std::all_of(named_on_lines.begin(), named_on_lines.end(), [&](DMA at) { return krt_is_on_file(dbcur, at); }))
        return {named + " names what was deleted meanwhile.", false};
    if (lacks_account(picked)) return {named + " has a line without an account.", false};
    if (moves_nothing(picked)) return {named + " has nothing to be invoiced.", false};
    if (const std::string reason = why_not(picked); !reason.empty()) return {named + " " + reason, false};
    Making invoice(dbcur, picks.invoices);
    if (!make(picked, invoice) || !invoice.commit(number.c_str())) return {named + " could not be invoiced.", true};
    number = invoice.number();
    return {};
}

// No reason: the user broke it off.
void OrderPicks::tell_left_out(const std::string& why_not, size_t made, size_t left) const
{
    const size_t others = left - 1;
    const std::string rest = others == 0   ? "It stays in the list."
                             : others == 1 ? "This and another order stay in the list."
                                           : "This and " + std::to_string(others) + " other orders stay in the list.";
    const std::string done = "Invoiced: " + std::to_string(made) + " of " + std::to_string(made + left) +
                             " orders.\nThe others stay in the list.";
    message(MSGF_NOTE | MSGF_LOG, (why_not.empty() ? done : why_not + "\n" + rest).c_str());
}

void OrderPicks::print_made(const std::string& first, const std::string& last, const std::string& wished)
{
    const GBL* gbl = KRT_get_global();
    set_hot_print(pws, last.c_str(), HOT_DOCUMENT, (role() == 1 ? gbl->sifile : gbl->pifile)[dbcur]);
    cpn(first.c_str(), pws->s_hot_print, 99);
    if (!last.empty()) print();
    if (!first.empty() && !wished.empty() && first != wished)
        message(MSGF_TIMED,
                ("Document number " + wished + " has been used.\rAssigning " + first + " instead.").c_str());
}

// What was billed of an item beyond an order may be another order's.
enum class Billed { for_another, beyond, for_it };

static i64 quantity_on(MMD* document, const GoodsSlots& slots, DMA item)
{
    i64 all = 0;
    for (u16 line = 1; line <= rllin(document, slots.item); ++line)
        if (rlget(document, slots.item, line) == item) all += quantity_in(fdget(document, slots.quantity, line));
    return all;
}

// What went back with credits on the invoice, whichever sign they keep it with.
static i64 credited_of(u16 dbcur, MMD* invoice, u16 memos, const GoodsSlots& slots, DMA item)
{
    i64 back = 0;
    for (u16 n = 1; n <= rllin(invoice, memos); ++n) {
        const Record memo = linked(dbcur, invoice, memos, n);
        if (memo && !(document_status(dbcur, memo) & (STATUS_VOID | rec::doc::f_debit_memo)))
            back += std::abs(quantity_on(memo, slots, item));
    }
    return back;
}

// The item itself, or what stands for all of its category. An order that is gone had whatever was billed for it.
static Billed billed_for(u16 dbcur, DMA address, const OrderKind& kind, DMA item, i64 credited = 0)
{
    const Record order(rcredf(dbcur, address, kind.file)), goods(rcredf(dbcur, item, rec::inv::file));
    if (!order || !goods) return Billed::for_it;
    const DMA leader = leader_of(dbcur, goods);
    Billed billed = Billed::for_another;
    for (u16 line = 1; line <= rllin(order, kind.lists.item); ++line) {
        const DMA ordered = rlget(order, kind.lists.item, line);
        if (!ordered || (ordered != item && ordered != leader)) continue;
        if (decimals_in(fdget(order, kind.beyond, line)) > credited) return Billed::beyond;
        billed = Billed::for_it;
    }
    return billed;
}

// Since it was ordered, on an invoice that has left this order open: it names none, or one that never had these goods,
// or fewer. Empty: nothing.
std::string OrderPicks::billed_by_hand(const Picked& picked) const
{
    const Record order(rcredf(dbcur, picked.order(), picks.orders.file));
    if (!order) return {};
    const std::vector<std::string> quantities = lines_at(picked, pmt.p_QO);
    std::set<DMA> items;
    for (size_t line = 0; line < picked.links[0].size(); ++line)
        if (line >= quantities.size() || quantities[line].empty() || quantity_in(ctext(quantities[line].c_str())) > 0)
            items.insert(picked.link(0, line));
    items.erase(0);
    const bool sells = picks.orders.file == sales_orders.file, stands = is_standing(order, picks.orders);
    const GoodsSlots& slots = sells ? sold_slots : received_slots;
    const u16 kind_of_entry = sells ? TJ_SALES : TJ_PURCHASE, memos = sells ? rec::item_si::memos : rec::item_pi::memos;
    const u16 ordered = fixget<u16>(order, rec::item_so::date), last = fixget<u16>(order, rec::item_so::last_invoice),
              since = stands && last ? u16(last + 1) : ordered;
    constexpr u16 day = 2;  // column of the index
    constexpr u16 no_bill = STATUS_VOID | rec::doc::f_credit_memo | rec::doc::f_debit_memo;
    using Ordered = std::pair<DMA, DMA>;  // order and item
    std::vector<std::pair<Ordered, std::string>> beyond_others;
    std::map<Ordered, i64> credited;
    for (Walk his(dbcur, gbl->tjix3[dbcur], kind_of_entry, picked.party()); const DMA at : his) {
        if (items.empty() || his.column<u16>(day) < since) continue;
        const Record entry(rcredf(dbcur, at, gbl->tjfile[dbcur]));
        const Record invoice = entry ? linked(dbcur, entry, rec::tj::document) : Record();
        const DMA named = invoice ? rlget(invoice, rec::item_si::order, 1) : 0;
        if (!invoice || named == picked.order() || document_status(dbcur, invoice) & no_bill) continue;
        const bool is_older = rlget(entry, rec::tj::document, 1) < picked.order();  // of the same day
        for (const DMA item : items) {
            const i64 quantity = quantity_on(invoice, slots, item);
            if (quantity <= 0) continue;
            const i64 back = credited_of(dbcur, invoice, memos, slots, item);
            const Billed billed = named ? billed_for(dbcur, named, picks.orders, item) : Billed::for_another;
            credited[{named, item}] += back;
            if (billed == Billed::for_it || back >= quantity || is_older) continue;
            const std::string told = "Order " + text(picked, picks.places.number) + ": " +
                                     text_in(Record(rcred(dbcur, item)), rec::inv::number) + " is on invoice " +
                                     text_in(invoice, picks.invoices.number);
            if (billed == Billed::for_another) return told;
            beyond_others.push_back({{named, item}, told});
        }
    }
    for (const auto& [ordered, told] : std::views::reverse(beyond_others))  // the last one has brought it
        if (billed_for(dbcur, ordered.first, picks.orders, ordered.second, credited[ordered]) == Billed::beyond)
            return told;
    return {};
}

// Whoever bills an order by hand and doesn't name it pays, or is paid, twice for the same goods.
bool OrderPicks::user_files(const std::vector<Picked>& list)
{
    size_t first = list.size();  // that is asked about
    const auto named = [&](const auto& doubt) {
        constexpr size_t most = 5;
        std::string all;
        size_t count = 0;
        for (size_t i = 0; i < list.size() && !pws->G_auto_mode; ++i) {
            const std::string one = doubt(list[i]);
            if (one.empty()) continue;
            first = std::min(first, i + 1);
            if (++count <= most) all += one + "\r";
        }
        return count > most ? all + "and " + std::to_string(count - most) + " more\r" : all;
    };
    const std::string billed = named([this](const Picked& one) { return billed_by_hand(one); });
    const std::string unsent =
        named([this](const Picked& one) { return unsent_order(dbcur, Record(rcredf(dbcur, one.order(), file()))); });
    if (billed.empty() && unsent.empty()) return user_agrees("File now");
    const std::string heading = billed.empty() ? "" : "These may be billed by hand already.\r";
    if (user_agrees(("?" + heading + billed + unsent + "File now").c_str())) return true;
    go_to_list(u16(first));
    return false;
}

void OrderPicks::make_invoices()
{
    pws->G_control |= GC_STAY;
    if (has_none() || !store_order()) return;
    std::vector<Picked> list = read_list(), left;
    if (!user_files(list)) return;
    std::set<u16> days;
    for (const Picked& picked : list) days.insert(day_of(picked));
    if (days.contains(0)) {
        message(MSGF_TIMED, "Date is missing from some invoice lines");
        return go_to(pws, pmt.p_SI);
    }
    if (!std::all_of(days.begin(), days.end(), [](u16 day) { return day_allows_run(day, "Document date", "file"); }))
        return;
    show_mode(pmt.p_ATSIGN, "Filing...");
    std::string next(ctext(text_of(pmt.p_SI)).line()), first, last;
    std::erase(next, ' ');
    const std::string wished = next;
    std::string why_not, gone;  // of the first one that stays, and of the first one that doesn't
    bool is_broken_off = false, is_over = false;
    size_t made = 0;
    reset_ctrlc();
    for (Picked& picked : list) {
        if (!is_over && ctrlc()) {
            is_broken_off = is_over = noyes(MSGF_BOX | MSGF_QUESTION, "\\^C interrupt - abort") & 0xFF;
            reset_ctrlc();
        }
        std::string number = next;
        Outcome outcome = is_over ? Outcome{} : make_one(picked, number);
        if (is_over || !outcome.why_not.empty()) {
            const bool stays = !outcome.was_changed || list_anew(picked);
            if (outcome.was_changed)
                outcome.why_not += stays ? "\nIt is listed as it stands now." : "\nIt is no longer to be invoiced.";
            std::string& reason = stays ? why_not : gone;
            if (reason.empty()) reason = outcome.why_not;
            is_over |= outcome.is_over;
            if (stays) left.push_back(std::move(picked));
            continue;
        }
        ++made;
        if (first.empty()) first = number;
        last = number;
        uchar raised[102];
        next = reinterpret_cast<char*>(incdoc(cpn(number.c_str(), raised, 60)));
    }
    set(pmt.p_SI, next.c_str());  // from which those that stay are numbered
    write_list(left);
    open_order(0);
    if (left.empty() && day_prompt() == pmt.p_DT) set(pmt.p_DT, block.dateS);
    print_made(first, last, wished);
    if (is_backordered) message(MSGF_TIMED, picks.backordered);
    if (!left.empty()) {
        light_order(1);  // what stays is seen beside the message, and opened after it: that may ask something
        if (!gone.empty()) gone += "\n";
        tell_left_out(is_broken_off ? "" : gone + why_not, made, left.size());
        go_to_list(1);
    } else {
        if (!gone.empty()) message(MSGF_NOTE | MSGF_LOG, gone.c_str());
        show_area(true);
        go_to(pws, first_prompt());
    }
    if (made)
        say_filed(made == 1 ? "Invoice " + last + " filed"
                            : std::to_string(made) + " invoices filed: " + first + " to " + last);
}

}  // namespace trade
