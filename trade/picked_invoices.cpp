// Chosen orders become invoices, one after the other.
#include "order_picks.h"
#include "on_file.h"
#include "../document/said.h"
#include "layouts.h"
#include "locked.h"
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

// What speaks against some of them is told at once: a list of many orders is read once.
bool OrderPicks::user_files(const std::vector<Picked>& list)
{
    constexpr size_t most = 5;
    std::string doubts;
    size_t count = 0, first = 0;
    for (size_t i = 0; i < list.size() && !pws->G_auto_mode; ++i) {
        const std::string doubt = doubt_about(list[i]);
        if (doubt.empty()) continue;
        if (!count) first = i + 1;
        if (++count <= most) doubts += doubt + "\r";
    }
    if (count > most) doubts += "and " + std::to_string(count - most) + " more\r";
    if (user_agrees(((count ? "?" : "") + doubts + "File now").c_str())) return true;
    if (count) go_to_list(u16(first));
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
