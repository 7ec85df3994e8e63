// What a memo posts, the goods that move with it, and the invoice that lists it.
#include "memos.h"
#include "billed.h"
#include "bills.h"
#include "party_heads.h"
#include "sold.h"
#include "rec/name.h"
#include "rec/one.h"

namespace trade
{

// ---- Before filing

bool Memo::refuses_too_much_credit() const
{
    const Invoice corrected = credited();
    return corrected && owed() < 0 &&
           trade::refuses_too_much_credit(*this, corrected, cents_at(pmt.p_GT, 0), given_to_certificates());
}

// Who buys once has no name but an address, and only invoices have room for that. His credit stays his.
bool Memo::lacks_name()
{
    if (rlget(nullptr, pmt.p_NM, 0) || (block.record && !party_of({block.record, block.entry}))) return false;
    const Invoice invoice = credited();
    const bool has_address_only = !ledger.purchases && invoice && !invoice.name();
    return refuse(*this, pmt.p_NM,
                  has_address_only ? "He bought once, and has no name here. Credit him on the screen Invoices."
                                   : "Name error: the name is missing");
}

// The name under which everybody buys for cash is no customer's.
const char* Memo::why_name_refused() const
{
    const Invoice invoice = credited();
    const bool is_cash_sale =
        !ledger.purchases && invoice && invoice.name() && !partner_of(dbcur, invoice.name(), rec::name::customer);
    return is_cash_sale ? "This was sold for cash, to no customer on file. Credit it on the screen Invoices."
                        : Posted::why_name_refused();
}

bool Memo::refuses()
{
    if (Posted::refuses()) return true;
    if (lacks_name()) return true;
    const GL owed = account_at(pmt.p_TN, 0);
    if (refuses_to_leave_payer(*this, ledger.payments(), pmt.p_TN, Placing(*this, owed)(owed))) return true;
    const u16 last = used_lines();
    if (last > most_payment_lines) return refuse(*this, pmt.p_QO, too_many_memo_lines, most_payment_lines);
    for (u16 line = 1; line <= last; ++line) {
        if (lacks_item(*this, pmt.p_IN, line)) return true;
        if (lacks_account(*this, pmt.p_XP, pmt.p_AC, line)) return true;
        if (const Goods goods = goods_at(line); goods.quantity && lacks_part(goods))
            return refuse(*this, pmt.p_IN, part_is_required(goods).c_str(), line);
    }
    if (has_bare_quantity(*this, pmt.p_QO, pmt.p_IN, pmt.p_DS, pmt.p_XP, last)) return true;
    count_single(*this, {pmt.p_QO}, pmt.p_IN, pmt.p_UP);
    if (lacks_link(pmt.p_TO, 1)) return refuse(*this, pmt.p_TO, "Invoice not found");
    // Another name may have been typed since.
    if (const Invoice corrected = credited(); corrected && corrected.name() != rlget(nullptr, pmt.p_NM, 0))
        return refuse(*this, pmt.p_TO, (std::string("Invoice doesn't belong to this ") + ledger.party).c_str());
    if (lacks_account(*this, pmt.p_TT, pmt.p_TN)) return true;
    if (!refuses_too_much_credit()) return false;
    go_to(pws, pmt.p_TO);
    return true;
}

const char* Memo::says_nothing() const
{
    const i64 total = cents_at(pmt.p_GT, 0);
    if (ledger.purchases && total < 0)
        return owed() < 0 ? "With a minus, this credit is owed to the vendor"
                          : "With a minus, this charge is taken off what the vendor gets";
    return total ? nullptr : "Memo total is zero";
}

// What others have paid is no matter of a memo that was given back in cash.
bool Memo::objects(Fate fate)
{
    const i64 by_others =
        fixget<i64>(block.record, rec::item_si::paid) - posted_amount({block.record, block.entry}, ledger.cash_line, 1);
    if (fate == Fate::unvoided) return refuses_too_much_credit();  // others may have credited it meanwhile
    return (has_effect() && !user_goes_without(goods_on_file())) || (by_others && !user_changes_paid());
}

void Memo::touches(Touched& t) const
{
    Posted::touches(t);
    for (u16 i = 0; i < 4; ++i) t.prompt(u16(pmt.p_IN + i));
    t.prompt(pmt.p_TO);
    if (const Invoice invoice = credited()) t.relation(invoice.record, ledger.goods.moved);
    if (becomes_anothers(*this, ledger.payments())) t.relation(block.record, ledger.payments());
}

void Memo::touches_when_deleted(Touched& t) const { t.relation(block.record, ledger.payments()); }

// ---- Goods

// A customer's come back with a credit memo; a vendor gets his own back.
Goods Memo::goods_at(u16 line) const
{
    Goods goods = linked_goods(pmt.p_IN, line);
    if (!goods.item) return goods;
    goods.quantity = Quantity(-stored() * quantity_in(text_of(pmt.p_QO, line)));
    goods.as_bought = ledger.purchases;
    return goods;
}

std::vector<Goods> Memo::goods_typed() const
{
    std::vector<Goods> lines;
    for (u16 line = 1, last = rllin(nullptr, pmt.p_IN); line <= last; ++line) lines.push_back(goods_at(line));
    return lines;
}

// What the invoice moved goes back: as many pieces to a keg, and the flowers that were in the bouquet.
std::vector<Goods> Memo::goods_invoiced() const
{
    const Invoice invoice = credited();
    return invoice ? goods_on(invoice.record, ledger.purchases ? received_slots : sold_slots) : std::vector<Goods>();
}

// Lines that don't say what their goods cost moved none.
std::vector<Goods> Memo::goods_on_file() const
{
    const Filed filed{block.record, block.entry};
    std::vector<Goods> lines = goods_on(filed.document, ledger.goods);
    for (u16 line = 1; line <= lines.size(); ++line) {
        Goods& g = lines[line - 1u];
        const bool is_kit = !ledger.purchases && fdget(filed.document, rec::item_si::line_code, line)[0] == KIT;
        if (is_kit || !g.moved_at) g.quantity = 0;
        g.as_bought = ledger.purchases;
        g.corrects = rlget(block.record, ledger.memos, 1);
        if (g.moves()) g.cost = cost_on(filed, line);
        const Record item(g.moves() && !ledger.purchases ? rcred(dbcur, g.item) : nullptr);
        if (item && follows_price(item)) g.price = filed_price(fdget(filed.document, ledger.price, line));
        if (!ledger.purchases) continue;
        g.posted = posted_amount(filed, ledger.line, line);
        g.is_used = was_bought_for_use(dbcur, g, account_posted(filed, ledger.line, line).gl);
    }
    return lines;
}

bool Memo::take_back(Fate fate)
{
    if (!list_in(dbcur, rlget(block.record, ledger.memos, 1), ledger.memos, block.address, false)) return false;
    if (!leave_former_owner(*this, fate, ledger.payments())) return false;
    std::vector<Goods> lines = goods_on_file();
    if (fate != Fate::refiled) return take_back_all(lines);
    goods = std::move(lines);
    return true;
}

// ---- Posting

void Memo::empty_lines()
{
    const Filed filed{block.record, block.entry};
    paid_by_others_ = fixget<i64>(filed.document, rec::item_si::paid) - posted_amount(filed, ledger.cash_line, 1);
    Posted::empty_lines();
}

void Memo::post(JournalMap& map, int field, u16 line, i64 amount, const GL& account)
{
    if (amount) map.add(block.record, field, line, amount, placed_(account));
}

void Memo::post_totals(JournalMap& map)
{
    post(map, ledger.total_line, 0, stored() * cents_at(pmt.p_TT, 0), account_at(pmt.p_TN, 0));
}

// A debit memo is due like an invoice of its day; one for an invoice goes with that.
void Memo::store_terms(const Invoice& corrected)
{
    term_struct terms = corrected ? terms_in(corrected.terms().c_str()) : block.payment;
    terms.terms_flags &= ~u32(TERMS_CREDIT_MEMO | TERMS_DEBIT_MEMO);
    terms.terms_flags |= block.is_debit ? TERMS_DEBIT_MEMO : TERMS_CREDIT_MEMO;
    uchar text[101], due[10];
    fdput(block.record, ledger.terms, 0, cvterms(1, "", &terms, text, sizeof text));
    const u16 day = corrected ? corrected.due() : dttos(get_duedate(&terms, cpn(text_of(pmt.p_DT), due, 9)));
    fixput<u16>(block.record, ledger.due, day);
}

// A vendor's money for goods that stay where they are leaves the stock as it is, too: they have cost less. What he bills
// before it comes is on its way there instead.
static void post_cost_alone(JournalMap& map, const Goods& goods, i64 amount, const GL& account)
{
    const u16 dbcur = get_thread_dbcur();
    if (DatabaseIsSeedCompany() || goods.quantity || !amount || account.job) return;
    if (!comes_into_stock(dbcur, goods, account.gl)) return;
    const Record item(rcredf(dbcur, goods.item, gbl->invfile[dbcur]));
    map.add(amount, account_of_item(item, cost_account, Record(rcone(dbcur, rec::one::company)), goods, account));
    map.add(-amount, account);
}

// Each as its invoice had moved it.
std::vector<Goods> Memo::goods_to_move(const std::vector<Goods>& invoiced) const
{
    const Invoice corrected = credited();
    std::vector<Goods> moved;
    for (u16 line = 1, last = used_lines(); line <= last; ++line) {
        Goods& own = moved.emplace_back(goods_at(line));
        own.corrects = corrected ? corrected.address() : 0;
        const auto same =
            std::ranges::find_if(invoiced, [&own](const Goods& g) { return g.moves() && g.item == own.item; });
        if (same != invoiced.end()) move_as(own, *same);
        own.is_used = ledger.purchases && is_bought_for_use(dbcur, own, rlget(nullptr, pmt.p_AC, line));
        // What was bought for use came into no stock. Posted as stock it leaves there all the same.
        if (ledger.purchases && !own.is_used && moved_no_goods(own.moved_before)) own.moved_before.clear();
    }
    return moved;
}

void Memo::store_quantities(const std::vector<Goods>& moved)
{
    for (u16 line = 1; line <= moved.size(); ++line) {
        const uchar* const quantity = text_of(pmt.p_QO, line);
        // An empty one is one piece: where pieces count as negative it must be written down.
        if (is_blank(quantity) && (stored() > 0 || !moved[line - 1u].moves())) continue;
        fdput(block.record, ledger.quantity, line, quantity_text(stored() * quantity_in(quantity)).c_str());
    }
    fdput(block.record, ledger.ordered, 0, fdget(block.record, ledger.quantity, 0));
}

void Memo::post_lines(JournalMap& map, const std::vector<Goods>& moved, const std::vector<Goods>& invoiced)
{
    for (u16 line = 1; line <= moved.size(); ++line) {
        const i64 amount = -stored() * cents_at(pmt.p_XP, line);
        const GL account = account_at(pmt.p_AC, line);
        if (must_be_posted(block.record, line, amount, account))
            map.add(block.record, ledger.line, line, amount, placed_(account));
        const Goods& own = moved[line - 1u];
        const auto never_came = [&own](const Goods& billed) { return billed.item == own.item && !billed.quantity; };
        if (ledger.purchases && std::ranges::none_of(invoiced, never_came))
            post_cost_alone(map, own, amount, placed_(account));
        post_goods(map, line, own);
    }
}

bool Memo::store_paid()
{
    const i64 cash = owed() * given_in_cash(), total = owed() * cents_at(pmt.p_TT, 0) + cash;
    const i64 paid = (has_new_owner ? 0 : paid_by_others_) + cash;
    const bool is_paid = total && paid == total;
    fixput<i64>(block.record, rec::item_si::paid, paid);
    if (!ledger.purchases && has_new_owner) forget_paid_loads(dbcur, block.record);
    const int follows = rec::doc::f_paid | (ledger.purchases ? 0 : rec::item_si::f_layaway);  // whatever was typed
    kind.status.put(block.record, u16((status() & ~follows) | (is_paid ? rec::doc::f_paid : 0)));
    return is_paid;
}

bool Memo::write_own()
{
    const std::vector<Goods> invoiced = goods_invoiced();
    std::vector<Goods> moved = goods_to_move(invoiced);
    store_quantities(moved);
    if (!exchange_goods(goods, moved)) return false;
    store_goods(block.record, ledger.goods, moved);

    JournalMap map;
    placed_ = Placing(*this, account_at(pmt.p_TN, 0));
    post_lines(map, moved, invoiced);
    post_totals(map);
    add_fund_lines(dbcur, map, block.company_defaults, block.record);

    const u16 flags = u16(TJ_ORDINARY | (store_paid() ? TJ_PAID : 0));
    const Invoice corrected = credited();
    store_terms(corrected);
    if (corrected.record) rlput(block.record, ledger.memos, 1, corrected.address());
    return map.file(*this, dttos(text_of(pmt.p_DT)), flags) &&
           (!corrected.record || list_in(dbcur, corrected.address(), ledger.memos, block.address, true));
}

}  // namespace trade
