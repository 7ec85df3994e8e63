// Goods that a customer gives back, for themselves or for one of his invoices, and the numbers under which he orders.
// What is given back is typed as it was sold; on file it stands the other way round, among his memos.
#include "bloominvoice.h"
#include "../../document/proposals.h"
#include "../../trade/payments.h"
#include "../../trade/sales_orders.h"
#include "on_file.h"
#include "rec/ar.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/tj.h"

using namespace trade;

namespace bloominvoice
{

namespace si = rec::item_si;

// ---- Given back

bool Invoice::gives_back() const { return own_.payment.terms_flags & TERMS_CREDIT_MEMO; }

void Invoice::turn_quantities()
{
    MMD* const invoice = own_.record;
    for (const int field : {si::ordered, si::shipped})
        for (u16 line = 1, last = lines(); line <= last; ++line) {
            const uchar* const quantity = fdget(invoice, field, line);
            const bool is_one = rlget(invoice, si::item, line) && is_blank(fdget(invoice, si::shipped, line));
            if (is_blank(quantity) && !is_one) continue;
            fdput(invoice, field, line, quantity_text(-quantity_in(quantity)).c_str());
        }
}

void Invoice::turn_shown()
{
    for (const u16 column : {p_.p_QO, p_.p_ND})
        for (u16 line = 1; line <= fdlin(nullptr, column); ++line)
            if (!is_blank(text_of(column, line)))
                set_line(column, line, quantity_text(-quantity_in(text_of(column, line))).c_str());
}

// The invoice that is credited lists what credits it.
bool Invoice::list_as_credit()
{
    const DMA credited = on_screen(p_.p_TO) ? rlget(nullptr, p_.p_TO, 1) : 0;
    if (!credited || !gives_back()) return true;
    rlput(own_.record, si::memos, 1, credited);
    return list_in(dbcur, credited, si::memos, own_.address, true);
}

// A void credit doesn't credit anything.
bool Invoice::unlist_as_credit()
{
    const DMA credited = status() & rec::doc::f_credit_memo ? rlget(own_.record, si::memos, 1) : 0;
    return !credited || list_in(dbcur, credited, si::memos, own_.address, false);
}

trade::Invoice Invoice::named_under_credit() const
{
    return read_invoice(dbcur, gives_back() && on_screen(p_.p_TO) ? rlget(nullptr, p_.p_TO, 1) : 0);
}

trade::Invoice Invoice::credited() const { return own_.record ? trade::Invoice() : named_under_credit(); }

// He gets what he has paid for it on the invoice that is credited, whatever it costs today, from the income of that.
std::optional<Invoice::Paid> Invoice::paid_for(u16 above, const Fits& fits) const
{
    const auto invoice = credited();
    if (!invoice) return {};
    const auto sold_on = [&](u16 line) { return quantity_in(fdget(invoice.record, si::shipped, line)); };
    const u16 line = line_behind(fdlin(invoice.record, si::unit_price), above, [&](u16 at) {
        const bool was_paid = !is_blank(fdget(invoice.record, si::unit_price, at)) && sold_on(at) &&
                              !is_kit_part(fdget(invoice.record, si::line_code, at)[0]);
        return was_paid ? fits(invoice.record, at) : 0;
    });
    if (!line) return {};
    const Cents worth(-posted_amount({invoice.record, invoice.entry}, si::income_line, line));
    const UnitPrice one = filed_price(fdget(invoice.record, si::unit_price, line));
    const bool is_whole = price_of_all(one, sold_on(line)) == worth;  // else something was given off
    return Paid{line, is_whole ? one : price_of_one(worth, sold_on(line)),
                char(fdget(invoice.record, si::taxable, line)[0]),
                account_posted({invoice.record, invoice.entry}, si::income_line, line)};
}

// Fees and the like have no number: who gives one back calls it as it was called.
std::optional<Invoice::Paid> Invoice::paid_in_words(u16 line) const
{
    const std::string words = rlget(nullptr, p_.p_IN, line) ? "" : text_in(nullptr, p_.p_DS, line);
    if (words.empty()) return {};
    return paid_for(0, [&](MMD* invoice, u16 at) {
        return int(!rlget(invoice, si::item, at) && text_in(invoice, si::description, at) == words);
    });
}

GL Invoice::usual_income(u16 line) const
{
    const std::optional<Paid> paid = paid_in_words(line);
    return paid && krt_is_on_file(dbcur, paid->income.gl) ? paid->income : PricedSeed::usual_income(line);
}

char Invoice::usual_tax(u16 line) const
{
    const std::optional<Paid> paid = paid_in_words(line);
    return paid && paid->taxable ? paid->taxable : PricedSeed::usual_tax(line);
}

// One for another: as many as come back to their order on lines above go at the price of those.
std::optional<UnitPrice> Invoice::price_of_exchanged(u16 line) const
{
    if (gives_back() || !rlget(nullptr, p_.p_SO, 0)) return {};
    i64 back = 0;
    UnitPrice price;
    for (u16 other = 1; other < line; ++other) {
        if (rlget(nullptr, p_.p_IN, other) != rlget(nullptr, p_.p_IN, line) || text_of(p_.p_KT, other)[0]) continue;
        const Quantity sold = quantity_in(text_of(p_.p_QO, other));
        if (sold < 0) price = price_at(other);
        back = std::max<i64>(back - sold, 0);
    }
    const Quantity own = quantity_in(text_of(p_.p_QO, line));
    return own > 0 && own <= back ? std::optional(price) : std::nullopt;
}

void Invoice::give_back_as_paid(u16 line, MMD* item, PriceAnswer& answer) const
{
    if (const std::optional<UnitPrice> exchanged = price_of_exchanged(line)) answer.price = *exchanged;
    const DMA wanted = item->MMD_RCD->RCD_mlDMA;
    u16 above = 0;
    for (u16 other = 1; other < line; ++other)
        above += rlget(nullptr, p_.p_IN, other) == wanted && !is_kit_part(text_of(p_.p_KT, other)[0]);
    const DMA machine = rlget(nullptr, u16(p_.p_IN + 1), line);
    const std::optional<Paid> paid = paid_for(above, [&](MMD* invoice, u16 at) {
        return rlget(invoice, si::item, at) == wanted ? 1 + (rlget(invoice, si::serial, at) == machine) : 0;
    });
    if (!paid) return;
    comes_back_as_sold(p_.p_IN, line, credited().record, paid->line);
    answer.price = paid->price;
    answer.was_sold = true;
    if (paid->taxable) answer.taxable = paid->taxable;
    if (krt_is_on_file(dbcur, paid->income.gl)) answer.income = paid->income;
}

// On its shelf it is worth what it was when it left, whatever such goods cost by now, and that leaves the account of
// costs on which it stands.
void Invoice::cost_as_sold(std::vector<Goods>& back)
{
    const auto invoice = named_under_credit();
    const std::vector<Goods> sold = invoice ? goods_on(invoice.record, sold_slots) : std::vector<Goods>();
    const auto is_part = [](MMD* document, size_t line) {
        return is_kit_part(fdget(document, si::line_code, u16(line))[0]);
    };
    for (size_t line = 1; line <= back.size() && !sold.empty(); ++line) {
        Goods& own = back[line - 1];
        if (!own.moves()) continue;
        u16 above = 0;
        for (size_t other = 1; other < line; ++other)
            above += back[other - 1].item == own.item && is_part(own_.record, other) == is_part(own_.record, line);
        const u16 from = line_behind(u16(sold.size()), above, [&](u16 at) {
            const Goods& then = sold[at - 1u];
            if (then.item != own.item || !then.moved_at) return 0;
            return 1 + (then.serial == own.serial) + 2 * (is_part(invoice.record, at) == is_part(own_.record, line));
        });
        if (!from) continue;
        own.cost = *sold[from - 1u].moved_at;
        for (const auto& [column, field] : {std::pair{p_.p_HC, si::cost_line}, {p_.p_HI, si::stock_line}})
            if (const GL account = account_posted({invoice.record, invoice.entry}, field, from);
                krt_is_on_file(dbcur, account.gl) && !was_typed(column, u16(line)))
                put_account(column, u16(line), account);
    }
}

// A credit is posted in the profit centers of its sale.
GL Invoice::placed_as_sold(const GL& account) const
{
    const auto invoice = credited();
    if (!invoice) return account;
    const Filed sale{invoice.record, invoice.entry};
    const GL owed = account_posted(sale, si::total_line, 1);
    return with_centres(owed.gl ? owed : account_posted(sale, si::cash_line, 1), account);
}

// What is taken off what he owes is taken off where he owes it.
void Invoice::take_credited_accounts()
{
    const auto invoice = credited();
    const GL owed = invoice ? account_posted({invoice.record, invoice.entry}, si::total_line, 1) : GL{};
    const bool is_owed = account_type(dbcur, krt_is_on_file(dbcur, owed.gl) ? owed.gl : 0) & rec::gl::f_receivable;
    const GL usual = agreed_account(customer(), rec::ar::receivable_account, own_.receivable);
    if (!own_.typed_on[p_.p_TN]) set_account(p_.p_TN, 0, is_owed ? owed : placed_as_sold(usual));
    show_cash_account();
}

void Invoice::enter_credited()
{
    if (is_looked_for(*this) || leads_elsewhere(pws)) return;
    if (own_.record) return set_line(p_.p_TO, pws->G_fldlin, pws->G_old_kout);  // what has credited it says so itself
    std::string number(ctext(pws->G_kout).line());
    std::erase(number, ' ');
    const u16 row = pws->G_fldlin;
    if (row > 1 && !number.empty() && rlget(nullptr, p_.p_TO, 1)) {  // an invoice lists there what has credited it
        set_line(p_.p_TO, row, "");
        message(MSGF_TIMED, "A credit is for one invoice. File it, and then credit the other one.");
        return;
    }
    const std::vector<UsualLine> usual = usual_lines();
    set_link(p_.p_TO, 1, number.c_str(), 0);
    const auto count_seed = [&] {
        for (u16 line = 1; own_.sells_seed && line <= usual.size(); ++line) count_as_agreed(line);
    };
    if (number.empty()) {
        take_credited_accounts();
        read_tax();
        count_seed();
        price_usual_lines(usual);
        return show_totals(was_typed(p_.p_TA, 1));
    }
    const DMA found = numbered(number.c_str());
    const auto invoice = read_invoice(dbcur, found);
    const DMA customer = rlget(nullptr, p_.p_NM, 0);  // 0: named later, and compared when it is filed
    const char* const reason = !invoice                                 ? "Invoice not found"
                               : customer && customer != invoice.name() ? "Invoice doesn't belong to customer"
                                                                        : why_not_credited(invoice);
    if (reason) {
        message(MSGF_TIMED, reason);
        return go_to(pws, p_.p_TO);
    }
    set_link(p_.p_TO, 1, invoice.number().c_str(), found);
    if (!gives_back()) take_terms((text_in(nullptr, p_.p_TR) + ",CRMEMO").c_str());
    name_seller(*this, p_.p_SM, invoice.record);
    take_credited_accounts();
    read_tax();
    count_seed();
    price_usual_lines(usual);
    show_totals(was_typed(p_.p_TA, 1));
}

// ---- His own numbers

static std::optional<i64> open_balance(const Filed& filed)
{
    const i64 open = posted_total(filed) - fixget<i64>(filed.document, si::paid);
    return open ? std::optional(open) : std::nullopt;
}

void Invoice::enter_customer_order()
{
    trade::enter_customer_order(*this, {&GBL::siix4, true, "Invoice", open_balance, OfFile::own});
}

}  // namespace bloominvoice
