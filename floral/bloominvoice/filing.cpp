// What a filed invoice posts: income, tax, what the customer owes or has paid, and the goods that left at their cost.
#include "bloominvoice.h"
#include "../../trade/sales_orders.h"
#include "charges.h"
#include "rec/doc.h"

using namespace trade;

namespace bloominvoice
{

namespace si = rec::item_si;

// ---- What changes along

void Invoice::touches(Touched& t) const
{
    Posted::touches(t);
    for (u16 i = 0; i <= 3; ++i) t.prompt(u16(p_.p_IN + i));
    if (!own_.record) t.prompt(p_.p_TO);  // behind one that is on file stand its memos, whose clerks wait for it
    if (loses_payments()) t.relation(own_.record, si::payments);
    for (const DMA order : {rlget(nullptr, p_.p_SO, 0), own_.record ? rlget(own_.record, si::order, 1) : 0})
        own_.sells_seed ? seed::touch_committed(t, dbcur, order) : touch_order(t, dbcur, order, sales_orders);
    if (own_.sells_seed && own_.record) seed::touch_seed(t, dbcur, own_.record, seed_sold.variety, seed_sold.lot);
}

// What was put by for a layaway goes with the goods, whoever gets them.
bool Invoice::loses_payments() const { return becomes_anothers(*this, si::payments) && !(status() & si::f_layaway); }

void Invoice::touches_when_deleted(Touched& t) const { t.relation(own_.record, si::payments); }

// A layaway does what it does to others while its entry waits outside the books.
bool Invoice::has_effect() const { return Posted::has_effect() || (status() & si::f_layaway && !is_void()); }

// ---- Goods

bool Invoice::leave_others() { return move_money_put_by(*this, true) && leave_payments(*this, si::payments); }

bool Invoice::take_back(Fate fate)
{
    if (loses_payments() && !leave_former_owner(*this, fate, si::payments)) return false;
    const Filed filed{own_.record, own_.entry};
    if (fate == Fate::refiled && hands_over() && date_of(filed) != dttos(text_of(p_.p_DT))) {
        deposit_ = deposit_on(dbcur, filed, own_.cash);
        put_by_ = document::copy_of(own_.record);
    }
    if (fate != Fate::refiled && !unlist_as_credit()) return false;
    if (fate == Fate::voided && !move_money_put_by(*this, true)) return false;
    if (own_.sells_seed) return take_back_seed(fate);
    if (!give_back_order(fate)) return false;
    std::vector<Goods> lines = goods_sold(own_.record);
    if (fate != Fate::refiled) return take_back_all(lines) && speak_for(spoken_for(own_.record), {});
    goods = std::move(lines);
    spoken_before_ = spoken_for(own_.record);
    return true;
}

// ---- Posting

Placing Invoice::placing() const
{
    const GL owed = account_at(p_.p_TN, 0);
    return Placing(*this, owed.pc1 ? owed : account_at(p_.p_CC, 0));
}

void Invoice::map_lines(JournalMap& map, const std::vector<Goods>& moved)
{
    MMD* const company = own_.company_defaults;
    std::vector<SoldLine> sold;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        i64 own_cost = has_own_cost(line) ? price_of_all(cost_at(p_.p_UC, line), counted(line)) : 0;
        if (line <= seed_.size() && seed_[line - 1u].seed.variety) own_cost = sign() * seed::cost_of(seed_[line - 1u]);
        SoldLine one{sign() * cents_at(p_.p_XP, line), sign() * own_cost, account_at(p_.p_AC, line),
                     own_or_company(account_at(p_.p_HC, line), company, rec::company::l_cost_of_goods),
                     own_or_company(account_at(p_.p_HI, line), company, rec::company::l_inventory)};
        for (GL* const account : {&one.income, &one.cost, &one.stock}) *account = placed_(*account);
        sold.push_back(one);
    }
    post_sold(map, own_.record, sold, moved, {});
}

i64 Invoice::given_now() const { return cents_at(p_.p_CA, 0) - deposit_.cents; }

// On account, at once, or in part; an invoice that comes to nothing is posted, too.
void Invoice::map_totals(JournalMap& map)
{
    MMD* const invoice = own_.record;
    const auto add = [&](int field, u16 prompt_number, i64 amount) {
        map.add(invoice, field, 1, sign() * amount, placed_(account_at(prompt_number, 0)));
    };
    const i64 owed = cents_at(p_.p_TT, 1) + deposit_.cents, at_once = given_now();
    add(si::tax_line, p_.p_TC, -cents_at(p_.p_TA, 0));
    if (owed || !is_paid_at_once()) add(si::total_line, p_.p_TN, owed);
    if (at_once || (!owed && is_paid_at_once())) add(si::cash_line, p_.p_CC, at_once);
    till.map_tenders(map);
}

// What was paid on a layaway waits on an account of its own until the goods are handed over.
bool Invoice::post_deposit(u16 flags)
{
    const i64 deposit = cents_at(p_.p_CA, 0);
    if (!deposit && !till.charged_on_file()) return true;  // else the card has paid, and cash went back
    JournalMap map;
    map.add(deposit, placed_(account_at(p_.p_CC, 0)));
    map.add(-deposit, placed_(own_.layaway));
    till.map_tenders(map);
    return map.file(*this, dttos(text_of(p_.p_DT)), u16(TJ_ORDINARY | TJ_SECOND | flags)) != 0;
}

static bool is_backordered(MMD* invoice)
{
    for (u16 line = 1; line <= fdlin(invoice, si::ordered); ++line)
        if (!is_blank(fdget(invoice, si::ordered, line)) &&
            quantity_in(fdget(invoice, si::ordered, line)) > quantity_in(fdget(invoice, si::shipped, line)))
            return true;
    return false;
}

void Invoice::store_status()
{
    MMD* const invoice = own_.record;
    const i64 total = cents_at(p_.p_TT, 1) + cents_at(p_.p_CA, 0);
    const i64 paid = cents_at(has_new_owner ? p_.p_CA : p_.p_PD, 0);
    const u32 terms = own_.payment.terms_flags;
    u16 status = kind.status.of(invoice);
    const auto put = [&status](int bit, bool holds) { status = u16(holds ? status | bit : status & ~bit); };
    put(rec::doc::f_paid, paid == total && (total || !gives_back()));  // what was paid beyond it is still his
    put(rec::doc::f_credit_memo, gives_back());
    put(rec::doc::f_debit_memo, !gives_back() && terms & TERMS_DEBIT_MEMO);
    put(si::f_backordered, is_backordered(invoice));
    put(si::f_layaway, terms & TERMS_LAYAWAY);
    kind.status.put(invoice, status);
    fixput<i64>(invoice, si::paid, sign() * paid);
    fixput<u16>(invoice, si::tax_rate, filed_tax_rate(own_.terms.tax_rate));
    if (!own_.altered) fdput(invoice, si::tax_district, 0, own_.terms.tax_district);
}

// What receipts have put by pays the goods once they are handed over. The last of those receipts would have moved it.
bool Invoice::move_put_by()
{
    if (!rcwrt(dbcur, own_.record)) return false;  // its funds are read from there
    if (!deposit_.money.empty() && !file_deposit(*this, own_.record, deposit_, placed_(own_.layaway))) return false;
    OwnReceipt moves{rlget(nullptr, p_.p_NM, 0), dttos(text_of(p_.p_DT)), closes_layaway, {}, {}, own_.address};
    for (const TMS_line& sum : trade::put_by(dbcur, own_.record, own_.layaway.gl)) {
        if (!sum.amount) continue;
        const GL owed = placed_(account_at(p_.p_TN, 0));
        moves.lines.push_back(sum);
        moves.lines.push_back({-sum.amount, owed});
        for (const TMS_line& share : fund_lines(*this, own_.address, sum, owed)) moves.shares.push_back(share);
    }
    return moves.lines.empty() || file_receipt(dbcur, moves) != 0;
}

void Invoice::store_links()
{
    MMD* const invoice = own_.record;
    store_sources(invoice, {{p_.p_SF, si::ship_from}, {p_.p_XD, si::cross_dock}, {p_.p_S2, si::second_source}});
    store_stacks();
    if (!on_screen(p_.p_RE)) return;
    empty_relation(invoice, si::source);
    if (const DMA quote = rlget(nullptr, p_.p_RE, 0)) rlput(invoice, si::source, 1, quote);
}

// Now that the invoice says what the card has paid, nobody looks for that payment any more.
bool Invoice::store_charge()
{
    const char* const name = reinterpret_cast<const char*>(own_.charge);
    if (const auto charge = Charges(dbcur).find(name)) till.keep_charge(*charge);
    return !*name || Charges(dbcur).cross_out(name);
}

bool Invoice::move_goods(std::vector<Goods>& now)
{
    cost_as_sold(now);
    if ((!lacks_knowingly_ && supply.refuses_sold_meanwhile(now)) || !exchange_goods(goods, now) ||
        !speak_for(spoken_before_, spoken_for(own_.record)) || !move_seed())
        return false;
    store_goods(own_.record, sold_slots, now);
    return true;
}

bool Invoice::post(const std::vector<Goods>& moved, bool was_put_by)
{
    placed_ = placing();
    JournalMap map;
    map_lines(map, moved);
    map_totals(map);
    add_fund_lines(dbcur, map, own_.company_defaults, own_.record);
    const bool put_by = status() & si::f_layaway;
    const u16 paid = status() & rec::doc::f_paid ? u16(TJ_PAID) : u16(0);
    if (put_by && paid)  // a receipt would have handed them over
        message(MSGF_TIMED,
                "This layaway is paid. Its goods stay here until its terms are changed, to CASH for example.");
    const u16 flags = u16(TJ_ORDINARY | paid | (put_by ? u16(TJ_OUT_OF_BOOKS) : 0));
    return map.file(*this, dttos(text_of(p_.p_DT)), flags) && (!put_by || post_deposit(paid)) &&
           (!is_back_ || (rcwrt(dbcur, own_.record) && move_money_put_by(*this, false))) &&
           (put_by || !was_put_by || move_put_by());
}

bool Invoice::write_own()
{
    const bool was_put_by = status() & si::f_layaway;
    if (gives_back()) turn_quantities();
    if (!draw_on_order() || !list_as_credit()) return false;
    store_links();
    if (put_by_) till.take_off_deposit(put_by_);
    if (!store_charge()) return false;
    if (has_new_owner) forget_paid_loads(dbcur, own_.record);
    own_.was_sold = 1;
    own_.change = own_.pos_mode ? cents_at(p_.p_CD, 0) : 0;
    store_status();
    std::vector<Goods> now = goods_sold(own_.record);
    return move_goods(now) && post(now, was_put_by);
}

// ---- On paper

void Invoice::after_filing()
{
    till.end_sale();
    print_if_wanted(*this, {'8', form_of_invoice(pws)});
    const std::string order(ctext(text_of(p_.p_SO)).line());
    if (order.empty()) return;
    print_if_wanted(*this, {'9', "iat155", "I1"}, order.c_str());
    print_if_wanted(*this, {'A', "iat155", "I2"}, order.c_str());
}

}  // namespace bloominvoice
