// What a bill does when it is filed: orders are received, and seed goes into its lots.
#include "cropbills.h"
#include "../../trade/billed.h"
#include "../../trade/goods.h"
#include "../../trade/payments.h"
#include "../../trade/seed/varieties.h"
#include "rec/seed_po.h"

namespace cropbills
{

using namespace document;
using seed::Draws;
using trade::quantity_in;
namespace po = rec::seed_po;

using seed::f_not_here, seed::flags_on, seed::receives_nothing, seed::waits;

// ---- Orders

static Quantity received_on(MMD* bill, u16 line)
{
    const uchar* const quantity = fdget(bill, pi::received, line);
    if (!is_blank(quantity)) return quantity_in(quantity);
    return is_blank(fdget(bill, pi::ordered, line)) ? quantity_in(quantity) : Quantity();
}

seed::Drawn SeedBill::drawn_by(MMD* bill) const
{
    seed::Drawn drawn;
    if (!bill || kind.status.of(bill) & STATUS_VOID) return drawn;
    for (u16 line = 1; line <= rllin(bill, pi::order); ++line) {
        const DMA order = rlget(bill, pi::order, line), variety = rlget(bill, pi::variety, line);
        const std::string words = text_in(bill, pi::description, line);
        if (!order) continue;
        std::vector<seed::SeedDraw>& lines = drawn[order];  // which lists the invoice also when nothing came on it
        const bool is_tax = !variety && words.find(" commission tax @ ") != words.npos;
        const i64 quantity = flags_on(bill, line) & receives_nothing ? Quantity() : received_on(bill, line);
        const bool is_empty = !variety && words.empty() && is_blank(fdget(bill, pi::unit_price, line));
        if (!quantity || is_tax || is_empty) continue;
        Measure in = seed::measure_in(bill, pi::unit, pi::package, line);
        const bool is_live = !is_blank(fdget(bill, pi::pls_mark, line));
        in.live = s8btd(fdget(bill, pi::pls_factor, line));
        if (is_live && !in.live) in.live = 10000;  // nobody had tested it
        lines.push_back({.seed = {variety, rlget(bill, pi::lot, line)},
                         .quantity = quantity,
                         .measure = in,
                         .words = words,
                         .ship_date = {},
                         .line = u16(sbtol(fdget(bill, pi::po_line, line)))});
        if (is_live) seed::draw_as_typed(lines.back());
    }
    return drawn;
}

seed::Redrawing SeedBill::drawing(MMD* before, MMD* now) const
{
    return {dbcur, Draws::invoice, own_.address, drawn_by(before), drawn_by(now)};
}

void SeedBill::ask_about_draws(MMD* before, MMD* now)
{
    seed::Redrawing all = drawing(before, now);
    remark(*this, all.ask(own_));
    tell_its_freight(before, now);
}

// Seed comes by this bill no more, or into another lot.
void SeedBill::tell_its_freight(MMD* before, MMD* now)
{
    std::set<std::string> bills;
    const std::set<DMA> lots = seed::links_in(now, pi::lot);
    for (const SeedMove& line : moves_on(before))
        if (line.done.quantity > 0 && !lots.contains(line.seed.lot))
            bills.merge(seed::bills_left(dbcur, line.seed.lot, {seed::name_of_load({own_.address})}, own_.address));
    remark(*this, seed::tell_to_correct(bills));
}

bool SeedBill::is_overtaken() const
{
    const std::set<DMA> orders = seed::links_in(nullptr, p_.p_PO);
    for (const auto& [order, as_taken] : own_.taken_over)
        if (orders.contains(order) && trade::refuses_overtaken_order(dbcur, order, open_orders, as_taken)) return true;
    if (lacks_what_came()) return true;
    const Record now = typed_bill();
    seed::Redrawing all = drawing(own_.record, now);
    all.take_answers(own_.answers);
    return all.is_overtaken("Order");
}

// An order counts the receipts that are still to come on it, unless it says -1.
static void count_receipt(MMD* order, int change)
{
    const uchar* const left = fdget(order, po::receipts_left, 1);
    if (!change || is_blank(left) || sbtol(left) < 0) return;
    fdput(order, po::receipts_left, 0, std::to_string(std::max(sbtol(left) + change, 0)).c_str());
}

bool SeedBill::draw_anew(MMD* before, MMD* now)
{
    const seed::Drawn was = drawn_by(before), is = drawn_by(now);
    seed::Redrawing all = drawing(before, now);
    all.take_answers(own_.answers);
    return all.carry_out([&](const seed::Redrawing::On& on) {
        const bool stands = is.contains(on.order);
        if (stands) fixput<u16>(on.record, po::last_receipt, dttos(text_of(p_.p_DT)));
        count_receipt(on.record, int(was.contains(on.order)) - int(stands));
        return rcwrt(dbcur, on.record) && list_in(dbcur, on.order, po::documents, own_.address, stands, true);
    });
}

// One that only names its order bills nothing yet. Seed may be given away.
const char* SeedBill::says_nothing() const
{
    const bool bills_something = cents_at(p_.p_TT, 0) || fdlin(nullptr, p_.p_IN) || fdlin(nullptr, p_.p_DS);
    return bills_something ? nullptr : "Invoice has no lines";
}

// Later payments to the same grower that are less by this advance.
std::string SeedBill::counted_on_by() const
{
    const u16 kind = u16(sbtol(fdget(own_.record, pi::paid_as, 1)));
    const DMA grower = party_of({own_.record, own_.entry});
    const std::set<DMA> paid = seed::links_in(own_.record, pi::paid_for);
    std::vector<seed::GrowersStatement> later;
    for (const DMA address : seed::links_in(own_.record, pi::order))
        if (const Record contract(rcredf(dbcur, address, po::file)); contract && seed::is_advance(kind))
            std::ranges::copy_if(
                seed::statements_on(dbcur, contract, grower), std::back_inserter(later), [&](const auto& one) {
                    return one.kind > kind &&
                           std::ranges::any_of(paid, [&](DMA receiver) { return one.paid_for.contains(receiver); });
                });
    return seed::numbers_of(dbcur, later);
}

bool SeedBill::keeps_statement(Fate fate) const
{
    if (fate == Fate::deleted && fixget<i64>(own_.record, pi::paid)) {
        message(MSGF_NOTE, "Its check stands. Void the statement, and keep it: the next payment is less by that.");
        return true;
    }
    const std::string later = is_void() ? "" : counted_on_by();
    return !later.empty() && !user_agrees(("Statement " + later +
                                           " is less by this advance. Void that first, or the grower lacks this money. "
                                           "Continue")
                                              .c_str());
}

bool SeedBill::objects(Fate fate)
{
    if (is_statement() && keeps_statement(fate)) return true;
    if (fate == Fate::unvoided && trade::refuses_same_bill(*this, bill_head())) return true;
    if (fate != Fate::unvoided && status() & STATUS_CLOSED && !is_paid_at_once() && !trade::user_changes_paid())
        return true;
    if (seed::misses_seed(*this, fate, {seed_on(own_.record, seed_bought)})) return true;
    if (fate == Fate::unvoided) {
        came_meanwhile_.clear();
        tell_what_came();
        if (pays_growers_again()) return true;
        const Record back = came_meanwhile_.empty() ? copy_of(own_.record) : typed_bill();
        kind.status.put(back, status() & ~u32(STATUS_VOID));
        ask_about_draws(nullptr, back);
    } else if (!is_void()) {
        ask_about_draws(own_.record, nullptr);
        std::set<std::string> receivers;
        for (const SeedMove& line : moves_on(own_.record))
            if (line.done.quantity > 0) receivers.merge(seed::receivers_billed_ahead(dbcur, line.seed.lot));
        if (!receivers.empty())
            remark(*this, "What came on " + seed::named(receivers) +
                              " was in stock by this bill. Until another one brings it, it isn't.");
    }
    return false;
}

void SeedBill::touches(Touched& t) const
{
    Posted::touches(t);
    const auto touch = [&](MMD* bill, u16 seeds, u16 lots, u16 orders) {
        seed::touch_seed(t, dbcur, bill, seeds, lots);
        for (const DMA order : seed::links_in(bill, orders)) seed::touch_draw(t, dbcur, order);
    };
    if (own_.record) touch(own_.record, pi::variety, pi::lot, pi::order);
    touch(nullptr, p_.p_IN, u16(p_.p_IN + 1), p_.p_PO);
    if (trade::becomes_anothers(*this, pi::payments)) t.relation(own_.record, pi::payments);
}

void SeedBill::touches_when_deleted(Touched& t) const { t.relation(own_.record, pi::payments); }
bool SeedBill::leave_others() { return trade::leave_payments(*this, pi::payments); }

// ---- Seed

std::vector<SeedMove> SeedBill::moves_on(MMD* bill) const
{
    return bill && !(kind.status.of(bill) & STATUS_VOID) ? seed_on(bill, seed_bought) : std::vector<SeedMove>();
}

// As the lines on the screen say; the bill has their rows already.
std::vector<SeedMove> SeedBill::moves_typed(MMD* bill, seed::BilledLines& received) const
{
    std::vector<SeedMove> moves = seed_typed(bill, seed_bought);
    for (u16 line = 1; line <= moves.size(); ++line) {
        SeedMove& move = moves[line - 1u];
        const u32 flags = flags_on(bill, line);
        move.quantity = received_on(bill, line);
        move.stays = flags & moves_nothing;
        move.posted = flags & (f_free | pi::f_unposted) || waits(bill, line)
                          ? 0
                          : cents_at(p_.p_AM, line) - variance_of(line, received[line]);
        const auto* const element = std::ranges::find_if(elements, [flags](u32 bit) { return flags & bit; });
        move.shares[element == std::end(elements) ? 0 : element - std::begin(elements) + 1] = 1;
    }
    return moves;
}

bool SeedBill::move_seed(seed::BilledLines& received)
{
    MMD* const bill = own_.record;
    const std::vector<SeedMove> before = moves_on(before_);
    std::vector<SeedMove> now = moves_typed(bill, received);
    seed::LaterCosts later(dbcur, bill, before_, now, is_back_);
    if (is_back_ && !seed::repeat_all(dbcur, before)) return false;
    remember_freight(bill, now, received);
    if (!seed::exchange_seed(dbcur, before, now)) return false;
    store_seed(bill, seed_bought, now);
    return later.settle(bill);
}

// Lots know on which bills they came.
bool SeedBill::keep_history(MMD* bill, bool stands) const
{
    const u16 day = dttos(text_of(p_.p_DT));
    return !bill || std::ranges::all_of(seed::links_in(bill, pi::lot), [&](DMA lot) {
        return seed::in_history(dbcur, lot, own_.address, day, text_in(bill, pi::number), stands);
    });
}

// ---- The books

void put_paid(MMD* bill, i64 paid, i64 total)
{
    fixput<i64>(bill, pi::paid, paid);
    const u16 status = fixget<u16>(bill, pi::status);
    if (paid || total) fixput<u16>(bill, pi::status, u16(paid == total ? status | pi::f_paid : status & ~pi::f_paid));
}

bool SeedBill::post(seed::BilledLines& received)
{
    MMD* const bill = own_.record;
    JournalMap map;
    const u16 last = lines();
    std::vector<i64> variances;
    for (u16 line = 1; line <= last; ++line) {
        const GL account = account_at(p_.p_AC, line);
        const i64 amount = cents_at(p_.p_AM, line);
        variances.push_back(variance_of(line, received[line]));
        if (trade::must_be_posted(bill, line, amount, account)) map.add(bill, pi::entry, line, amount, account);
    }
    for (u16 line = 1; line <= last; ++line) {
        const i64 variance = variances[line - 1u];
        if (!variance) continue;
        map.add(bill, pi::variance_entry, line, variance, account_at(p_.p_VG, line));
        map.add(bill, pi::variance_offset, line, -variance, account_at(p_.p_AC, line));
        const i64 price = beside_standard(line, variance, received[line]);
        if (const GL usual = seed::variance_account(own_.company_defaults); price && usual.gl) {
            map.add(price, usual);
            map.add(-price, account_at(p_.p_VG, line));
        }
    }
    if (const i64 freight = cents_at(p_.p_FA, 0)) map.add(bill, pi::freight_entry, 1, freight, account_at(p_.p_FC, 0));
    if (const i64 tax = on_screen(p_.p_TO) ? cents_at(p_.p_TO, 0) : 0) map.add(bill, pi::tax_entry, 1, tax, own_.tax);
    const i64 total = map.sum(), at_once = is_paid_at_once() ? total : 0,
              by_others = cents_at(p_.p_PD, 0) - (is_paid_at_once() ? cents_at(p_.p_TT, 0) : 0),
              paid = at_once + (has_new_owner ? 0 : by_others);
    map.add(bill, pi::total_entry, 1, -total, account_at(p_.p_TN, 0));
    add_fund_lines(dbcur, map, own_.company_defaults, bill);
    put_paid(bill, paid, total);
    const u32 bits = kind.status.of(bill);
    const u16 flags = u16(TJ_ORDINARY | (bits & pi::f_paid ? TJ_PAID : 0));
    const DMA address = map.file(*this, dttos(text_of(p_.p_DT)), flags);
    if (!address || !(bits & pi::f_unposted)) return address != 0;
    Record entry;  // it waits outside the books
    if (!hold_other(dbcur, address, entry) || !entry) return false;
    trnunpost(dbcur, entry);
    return true;
}

// ---- All of it

bool SeedBill::write_own()
{
    MMD* const bill = own_.record;
    store_own(bill);
    seed::BilledLines its = received().lines;
    MMD* const before = is_back_ ? nullptr : before_.get();  // a void one has given everything back
    return move_seed(its) && post(its) && keep_history(before, false) && keep_history(bill, true) &&
           draw_anew(before, bill);
}

// Filed again, only what differs is taken back: by write_own.
bool SeedBill::take_back(Fate fate)
{
    before_ = copy_of(own_.record);
    if (!trade::leave_former_owner(*this, fate, pi::payments)) return false;
    if (fate == Fate::refiled) return true;
    seed::LaterCosts later(dbcur, own_.record, before_);
    return keep_history(before_, false) && draw_anew(before_, nullptr) &&
           seed::take_back_all(dbcur, moves_on(before_)) && later.settle(own_.record, true);
}

bool SeedBill::carry_out(const Ending& ending)
{
    return !(ending.fate == Fate::unvoided && lacks_what_came()) && Posted::carry_out(ending);
}

void SeedBill::comes_back()
{
    before_ = copy_of(own_.record);
    kind.status.put(before_, status() & ~u32(STATUS_VOID));
    is_back_ = true;
    // On hold it brings nothing yet, whatever it had been worth to its lot; nor what a receiver has brought meanwhile.
    std::vector<SeedMove> moves = moves_on(before_);
    for (u16 line = 1; line <= moves.size(); ++line)
        if (waits(before_, line) || (came_meanwhile_.contains(line) && came_meanwhile_[line].is_new))
            moves[line - 1u].done = {};
    store_seed(before_, seed_bought, moves);
    for (const auto& [line, its] : came_meanwhile_) {
        mark_received(line, true);
        set_line(p_.p_RV, line, its.receivers.c_str());
        if (its.is_counted) set_link(p_.p_PO, line, "", 0);
        show_variance(line);
    }
}

}  // namespace cropbills
