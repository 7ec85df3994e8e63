// Seed that receivers have brought: it is in stock when its bill comes. That names them, and says what it costs.
#include "cropbills.h"
#include <ranges>
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../trade/goods.h"
#include "../../trade/orders.h"
#include "../../trade/seed/varieties.h"
#include "rec/name.h"
#include "rec/tj.h"

namespace cropbills
{

using namespace document;
using seed::f_not_here, seed::receives_nothing;
using trade::quantity_in, trade::quantity_text;
namespace po = rec::seed_po;

// ---- How a line says it

bool SeedBill::mark_received(u16 line, bool on)
{
    constexpr u32 marks = f_not_here | seed::f_received;
    const u32 flags = btflag(text_of(p_.p_LC, line));
    const u32 now = on ? flags | marks : flags & seed::f_received ? flags & ~marks : flags;
    if (now != flags) set_line(p_.p_LC, line, flagtb(now));
    if (!on) set_line(p_.p_RV, line, "");
    return now != flags;
}

bool SeedBill::is_received(u16 line) const { return btflag(text_of(p_.p_LC, line)) & seed::f_received; }

bool SeedBill::is_received_now(u16 line) const
{
    const u16 own = line_before(line);
    return is_received(line) && !(own && seed::flags_on(filed_last(), own) & seed::f_received);
}

void SeedBill::name_receivers(u16 line, const std::set<std::string>& numbers)
{
    std::string all = text_in(nullptr, p_.p_RV, line);
    for (const std::string& one : numbers)
        if ((" " + all + ",").find(" " + one + ",") == all.npos) all += (all.empty() ? "" : ", ") + one;
    set_line(p_.p_RV, line, all.c_str());
}

// Typed, or chosen among those that have no bill. Without one the seed comes with this bill.
void SeedBill::enter_receivers()
{
    const u16 line = pws->G_fldlin;
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    take_star(pws);
    std::string typed(ctext(ucl(pws->G_kout)).line());
    if (typed.ends_with('*')) {
        PickList list(pws, {{"Receiver", COL_ID, 90}, {"Date", COL_DATE, 70}, {"No bill yet", COL_TEXT, 110}}, 24);
        Received lot = received(stock_on(line));
        for (const seed::Load& load : lot.of(stock_on(line)).unbilled(rlget(nullptr, p_.p_NM, 0)))
            list.add(load.receiver, {text_in(Record(rcred(dbcur, load.receiver)), 1).c_str(),
                                     short_date(load.when.day).c_str(), quantity_text(load.quantity).c_str()});
        const DMA chosen = list.empty() ? DMA(0) : list.choice();
        if (list.empty()) message(MSGF_TIMED, "All that came into this lot has a bill");
        typed = chosen ? text_in(Record(rcred(dbcur, chosen)), 1) : "";
    }
    const bool is_there = !seed::receivers_on(dbcur, typed).empty();
    if (!typed.empty() && !is_there) message(MSGF_TIMED, "Receiver not found");
    mark_received(line, is_there);
    set_line(p_.p_RV, line, typed.c_str());
    show_variance(line);
    show_total();
}

// ---- What it takes back

seed::Deliveries& SeedBill::Received::of(DMA stock)
{
    return lots.try_emplace(stock, bill->dbcur, stock, bill->own_.address).first->second;
}

// Once its receivers are void a line is still for what it was when it was filed.
void SeedBill::Received::add(u16 line, const seed::BilledLines& filed)
{
    const u16 own = bill->line_before(line);
    const auto as_filed = filed.find(own);
    const bool is_its = as_filed != filed.end() &&
                        rlget(bill->filed_last(), pi::lot, own) == rlget(nullptr, u16(bill->p_.p_IN + 1), line);
    const seed::Billed before = is_its ? as_filed->second : seed::Billed();
    seed::Billed its{.bill = bill->own_.address,
                     .vendor = rlget(nullptr, bill->p_.p_NM, 0),
                     .receivers = seed::receivers_on(bill->dbcur, text_in(nullptr, bill->p_.p_RV, line)),
                     .quantity = bill->in_stock(line)};
    seed::Deliveries& lot = of(bill->stock_on(line));
    its.for_others = !before.loads.empty() && before.quantity == its.quantity
                         ? before.for_others
                         : seed::for_others(bill->dbcur, lot.of(its), its);
    lot.take_back(its);
    lines[line] = its;
}

SeedBill::Received SeedBill::received(DMA stock) const
{
    Received all{this};
    std::vector<u16> its;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (is_received(line) && (!stock || stock_on(line) == stock)) its.push_back(line);
    const seed::BilledLines filed = its.empty() ? seed::BilledLines() : seed::billed_on(dbcur, filed_last());
    for (const u16 line : its) all.add(line, filed);
    return all;
}

// ---- Asked before it is filed

// Their names, where this vendor isn't among them. Contracts say who shares them.
std::string SeedBill::brought_by_others(std::span<const seed::Load> loads) const
{
    std::set<std::string> names;
    for (const seed::Load& load : loads) {
        const DMA by = load.contract ? 0 : seed::brought_by(dbcur, load.receiver);
        if (!by || by == rlget(nullptr, p_.p_NM, 0)) return "";
        names.insert(text_in(Record(rcred(dbcur, by)), rec::name::full_name));
    }
    return seed::named(names);
}

// They came on the order that it names, and are just as much as it is for.
bool SeedBill::is_surely_for(u16 line, std::span<const seed::Load> loads) const
{
    const DMA order = is_void() ? 0 : rlget(nullptr, p_.p_PO, line);
    i64 came = 0;
    for (const seed::Load& load : loads) came += load.quantity;
    return order && std::ranges::all_of(loads, [=](const seed::Load& load) { return load.contract == order; }) &&
           seed::is_same(in_stock(line), came);
}

// Who has marked the line himself has said so.
bool SeedBill::is_for(u16 line, std::span<const seed::Load> loads, const std::string& receivers)
{
    if ((is_received_now(line) && is_blank(text_of(p_.p_RV, line))) || is_surely_for(line, loads)) return true;
    const std::string others = brought_by_others(loads);
    const std::string text = "Is this the seed that came on receiver " + receivers +
                             (others.empty() ? "" : " from " + others) +
                             "\rand is in stock already? After No as much comes again";
    const auto [answer, is_new] = answers_.try_emplace(text, false);  // a warehouse's file brings many lots
    if (is_new)
        answer->second =
            (is_void() || !others.empty() ? noyes : yesno)(MSGF_BOX | MSGF_QUESTION, text.c_str(), 0, 0) & 0xFF;
    return answer->second;
}

// By receivers that no bill is for, if the clerk says so: the line names them. Answers how much of it came.
i64 SeedBill::name_what_came(u16 line, i64 missing, const seed::Deliveries& lot)
{
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    std::vector<seed::Load> loads = lot.unbilled(vendor);
    seed::put_paid_last(dbcur, vendor, loads);
    loads = seed::loads_for(std::move(loads), missing, dttos(text_of(p_.p_DT)));
    std::set<std::string> numbers;
    i64 came = 0, his = 0;
    for (const seed::Load& load : loads) {
        numbers.insert(text_in(Record(rcred(dbcur, load.receiver)), 1));
        came += load.quantity;
        his += load.his;
    }
    if (loads.empty() || !is_for(line, loads, seed::named(numbers))) return 0;
    const bool is_new = mark_received(line, true);
    name_receivers(line, numbers);
    if (is_void()) came_meanwhile_[line] = {text_in(nullptr, p_.p_RV, line), false, is_new};
    if (is_received_now(line)) own_.came += std::min(seed::is_like(missing, his) ? his : came, missing);
    return came;
}

// What is billed and hasn't come waits on a line of its own. All of it costs as much as before.
void SeedBill::part_rest(u16 line, i64 missing)
{
    const std::string receivers = text_in(nullptr, p_.p_RV, line);
    mark_received(line, false);
    const u16 copied = has_commission(line) ? 2 : 1, rest = u16(line + copied);
    const i64 all = counted(line), left = share(all, missing, in_stock(line)), amount = cents_at(p_.p_AM, line);
    for (u16 i = 0; i < copied; ++i) copy_columns(own_, columns(), u16(line + i), u16(rest + i));
    for (const u16 column : {p_.p_QO, p_.p_QR}) {
        if (column == p_.p_QO && is_blank(text_of(column, line))) continue;
        seed::put_counted(column, line, (column == p_.p_QR ? all : quantity_in(text_of(column, line))) - left);
        seed::put_counted(column, rest, left);
    }
    set_line(p_.p_LC, rest, flagtb(btflag(text_of(p_.p_LC, rest)) | pi::f_hold));
    set_line(p_.p_AM, line, "");
    show_amount(line);
    put_cents(p_.p_AM, rest, amount - cents_at(p_.p_AM, line));
    show_amount(rest);
    for (const u16 one : {line, rest}) follow_worth(one);
    show_total();
    mark_received(line, true);
    set_line(p_.p_RV, line, receivers.c_str());
    remark(*this, "What is still to come waits on line " + std::to_string(rest) +
                      ".\rWhen it is there, take the 7 out of its flags (Ctrl+PgDn twice), and file the bill.");
}

bool SeedBill::comes_later(u16 line) const
{
    const u16 own = line_before(line);
    const std::vector<SeedMove> filed = own ? moves_on(own_.record) : std::vector<SeedMove>();
    const bool is_more = own > filed.size() || !own || in_stock(line) > stocked(filed[own - 1u]);
    return is_more && !is_void() && lines() < most_lines &&
           user_agrees("Less of it has come than is billed. Will the rest come later");
}

// An order has counted its seed once: by its bill, and later by the truck that names the order,
void SeedBill::leave_order_of_truck(u16 line)
{
    const DMA order = rlget(nullptr, p_.p_PO, line);
    const u16 own = line_before(line);
    if (order && own && rlget(filed_last(), pi::order, own) != order &&
        seed::was_counted_by_truck(dbcur, order, stock_on(line), in_stock(line)))
        set_link(p_.p_PO, line, "", 0);
}

// or by the receiver for which this is the bill.
void SeedBill::leave_order_received(u16 line, const seed::Delivery& its)
{
    const DMA order = rlget(nullptr, p_.p_PO, line);
    if (!order || !std::ranges::count(its.loads, order, &seed::Load::contract)) return;
    if (const auto meanwhile = came_meanwhile_.find(line); meanwhile != came_meanwhile_.end())
        meanwhile->second.is_counted = true;
    set_link(p_.p_PO, line, "", 0);
}

i64 SeedBill::came_now(const Received& all) const
{
    i64 came = 0;
    for (const auto& [line, its] : all.lines)
        if (is_received_now(line) && its.quantity > 0) came += its.came;
    return came;
}

// Its receiver is void since he was asked.
void SeedBill::forget_void_receivers()
{
    const Received all = received();
    for (const auto& [line, its] : all.lines)
        if (is_received_now(line) && its.quantity > 0 && !its.came && !was_typed(p_.p_LC, line))
            mark_received(line, false);
}

// Answers how much of the line is billed and hasn't come. brought: by this bill, as it was filed.
i64 SeedBill::ask_what_came(u16 line, Received& all, const std::set<DMA>& brought)
{
    const DMA stock = stock_on(line);
    const bool was_received = is_received(line);
    if (!was_received) leave_order_of_truck(line);
    const u32 left_out = was_received ? receives_nothing : moves_nothing;
    if (!stock || counted(line) <= 0 || flags_of(line) & left_out || (!was_received && brought.contains(stock)))
        return 0;
    seed::Deliveries& lot = all.of(stock);
    if (lot.all.empty()) return 0;
    const i64 missing = was_received ? all.lines[line].missing : in_stock(line);
    const i64 came = missing ? name_what_came(line, missing, lot) : 0;
    if (came && was_received)
        all = received();
    else if (came)
        all.add(line, {});
    return is_received(line) && !seed::is_same(came, missing) ? missing - came : 0;
}

// What a receiver has brought is in stock: the bill only tells what it costs.
bool SeedBill::tell_what_came()
{
    answers_.clear();
    forget_void_receivers();
    Received all = received();
    own_.came = came_now(all);
    std::set<DMA> brought;
    for (const SeedMove& old : moves_on(own_.record))
        if (old.done.quantity) brought.insert(seed::stock_of(dbcur, old.seed));
    std::map<u16, i64> rests;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (const i64 missing = ask_what_came(line, all, brought); missing > 0 && comes_later(line))
            rests[line] = missing;
    for (const auto& [line, missing] : std::views::reverse(rests)) part_rest(line, missing);
    all = received();
    for (const auto& [line, its] : all.lines) {
        leave_order_received(line, all.of(stock_on(line)).of(its));
        show_variance(line, its);
    }
    return false;
}

// Billed by this vendor, on lines that wait for it.
static std::pair<i64, std::set<std::string>> waits_for(u16 dbcur, DMA lot, DMA without, DMA vendor)
{
    i64 quantity = 0;
    std::set<std::string> bills;
    for (const DMA address : seed::history_of(dbcur, lot)) {
        const Record bill(address == without ? nullptr : rcredf(dbcur, address, pi::file));
        const Record entry = bill && !(fixget<u16>(bill, pi::status) & pi::f_void) ? entry_of(dbcur, bill) : Record();
        if (!entry || rlget(entry, rec::tj::name, 1) != vendor) continue;
        for (const SeedMove& line : seed_on(bill, seed_bought))
            if (line.seed.lot == lot && seed::waits(bill, line.of.line)) {
                quantity += stocked(line);
                bills.insert(text_in(bill, pi::number));
            }
    }
    return {quantity, bills};
}

// Seed goes back on a line with a minus. What was billed and is missing can't: the vendor only takes less for the rest.
bool SeedBill::credits_what_never_came()
{
    const std::vector<SeedMove> filed = moves_on(own_.record);
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const DMA lot = rlget(nullptr, u16(p_.p_IN + 1), line);
        const auto has_gone = [&](const SeedMove& old) { return old.seed.lot == lot && old.done.quantity < 0; };
        if (!lot || counted(line) >= 0 || flags_of(line) & moves_nothing || std::ranges::any_of(filed, has_gone))
            continue;
        const i64 credited = -in_stock(line);
        const DMA vendor = rlget(nullptr, p_.p_NM, 0);
        const seed::Delivery missing = seed::missing_of(dbcur, lot, own_.address, {vendor}, credited);
        const auto [waiting, bills] = waits_for(dbcur, lot, own_.address, vendor);
        const bool waits = waiting > missing.missing();
        const i64 most = std::max(missing.missing(), waiting);
        const std::string text = "Is this the seed of " + (waits ? seed::named(bills) : missing.numbers(dbcur)) +
                                 " that never came?\rAfter No it goes back to the vendor";
        if (most <= 0 || !(yesno(MSGF_BOX | MSGF_QUESTION, text.c_str()) & 0xFF)) continue;
        if (credited > most) {
            const std::string its = quantity_text(share(-counted(line), most, credited));
            return refuse(*this, p_.p_QR,
                          ("Only " + its + " of it never came.\rType the rest on a line of its own.").c_str(), line);
        }
        if (!waits) {
            const DMA order = rlget(nullptr, p_.p_PO, line);
            mark_received(line, true);
            for (const seed::Billed& bill : missing.bills)
                for (const DMA one : bill.receivers) name_receivers(line, {text_in(Record(rcred(dbcur, one)), 1)});
            if (std::ranges::count(missing.loads, order, &seed::Load::contract)) set_link(p_.p_PO, line, "", 0);
        } else {  // it waits with what it is for
            set_line(p_.p_LC, line, flagtb(btflag(text_of(p_.p_LC, line)) | pi::f_hold));
        }
        show_variance(line);
    }
    return false;
}

// Growers are paid for a load by statements or by bills. Nobody is asked about what this bill was for when it was filed.
bool SeedBill::pays_growers_again()
{
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    const bool was_his = has_effect() && party_of({own_.record, own_.entry}) == vendor;
    const Received all = received();
    seed::BilledLines filed = was_his && !all.lines.empty() ? seed::billed_on(dbcur, own_.record) : seed::BilledLines();
    std::map<DMA, seed::Billed> more;  // by lot
    for (const auto& [line, now] : all.lines) {
        const i64 quantity = now.quantity - filed[line_before(line)].quantity;
        if (now.quantity <= 0 || quantity <= 0) continue;
        seed::Billed& its =
            more.try_emplace(stock_on(line), seed::Billed{.bill = own_.address, .vendor = vendor}).first->second;
        its.receivers.insert(now.receivers.begin(), now.receivers.end());
        its.quantity += quantity;
    }
    std::string paid;
    for (const auto& [lot, its] : more)
        if (const std::string numbers = seed::statements_for(dbcur, lot, its); !numbers.empty())
            paid += (paid.empty() ? "" : ", ") + numbers;
    return !paid.empty() && !user_agrees(("Growers were paid for this seed by statement " + paid +
                                          " already.\rThis bill would pay for it again. Continue")
                                             .c_str());
}

// A receiver is void since the clerk was asked, or another bill is for what it has brought.
bool SeedBill::lacks_what_came() const
{
    if (!own_.came || own_.came - came_now(received()) <= own_.came / 100) return false;  // a truck was weighed again
    message(MSGF_TIMED, "What had come has changed meanwhile. Nothing was filed: file it again.");
    return true;
}

}  // namespace cropbills
