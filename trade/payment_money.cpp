// The money of a line on a check or receipt: amount, discount and what is left, also in another currency.
#include "../document/proposals.h"
#include "payments.h"

namespace trade
{

// ---- Other currencies

constexpr i64 worth_scale = 1000000;

static bool is_foreign() { return krt_pws()->G_6control & GC6_FOREIGN_CURRENCY; }

i64 worth_of(u16 prompt_number, u16 line)
{
    if (!is_foreign() || !cents_at(prompt_number, line)) return cents_at(prompt_number, line);
    i64 worth = s8btd(text_of(u16(prompt_number + 1), line));
    return s8dvr(&worth, worth_scale);
}

i64 total_of(u16 prompt_number)
{
    i64 total = 0;
    for (u16 line = 1; line <= fdlin(nullptr, prompt_number); ++line) total += cents_at(prompt_number, line);
    return total;
}

i64 worth_of_all(u16 prompt_number)
{
    i64 worth = 0;
    for (u16 line = 1; line <= fdlin(nullptr, prompt_number); ++line) worth += worth_of(prompt_number, line);
    return worth;
}

i64 shown_for(const Posted& m, i64 worth)
{
    ExchangeCurrency(m.dbcur, 0, "", &worth, nullptr, 0);
    return worth;
}

void put_worth(const Posted& m, u16 prompt_number, u16 line, i64 worth)
{
    put_cents(prompt_number, line, worth);
    StoreBasePromptThenExchange(m.dbcur, 0, prompt_number, line);
}

void set_worth(u16 prompt_number, u16 line, i64 worth)
{
    if (is_foreign()) put_cents(u16(prompt_number + 1), line, worth * worth_scale);
}

void keep_worth(const Posted& m, u16 prompt_number, u16 line)
{
    const i64 worth = worth_of(prompt_number, line);
    if (!worth || shown_for(m, worth) != cents_at(prompt_number, line))
        StoreBasePrompt(m.dbcur, 0, prompt_number, line);
}

// ---- The money of a line

void LineMoney::put(u16 prompt_number, i64 amount)
{
    put_cents(prompt_number, line_, amount);
    keep_worth(m_, prompt_number, line_);
}

void LineMoney::put_net(const char* zero)
{
    put_cents(p_.nets, line_, amount() - cents_at(p_.discounts, line_), zero);
    set_worth(p_.nets, line_, worth_of(p_.amounts, line_) - worth_of(p_.discounts, line_));
}

// A part payment may be less than what is exempt; then there is nothing to discount.
i64 LineMoney::discounted() const
{
    const i64 rest = amount() - exempt_;
    return (rest < 0) == (amount() < 0) ? rest : 0;
}

void LineMoney::from_percent()
{
    put(p_.discounts, share(cents_at(p_.percents, line_), discounted(), hundred_percent));
    forget_who_said(p_.discounts, line_);
    put_net();
}

void LineMoney::from_discount()
{
    const i64 discount = cents_at(p_.discounts, line_);
    keep_worth(m_, p_.discounts, line_);
    put_cents(p_.percents, line_, share(discount, hundred_percent, discounted() ? discounted() : amount()));
    put_net();
}

// The amount that leaves this net once the discount typed before it is taken off.
i64 LineMoney::amount_for(i64 net) const
{
    if (const i64 discount = cents_at(p_.discounts, line_)) return net + discount;
    const i64 percent = cents_at(p_.percents, line_), rest = net - exempt_;
    if (!percent || percent >= hundred_percent || (rest < 0) != (net < 0)) return net;
    return exempt_ + share(rest, hundred_percent, hundred_percent - percent);
}

void LineMoney::from_net()
{
    const i64 net = cents_at(p_.nets, line_);
    keep_worth(m_, p_.nets, line_);
    if (!amount()) put(p_.amounts, amount_for(net));
    put(p_.discounts, amount() - net);
    from_discount();
}

void LineMoney::from_amount()
{
    keep_worth(m_, p_.amounts, line_);
    const bool is_agreed = was_typed(p_.discounts, line_);  // so much, not a part of whatever is paid
    if (cents_at(p_.percents, line_) && !is_agreed) {
        from_percent();
    } else if (cents_at(p_.discounts, line_)) {
        from_discount();
    } else {
        put_net(is_blank(text_of(p_.amounts, line_)) ? "" : "0");
    }
}

void take_sign(const Posted& m, const Payments& p, u16 line, u16 typed)
{
    const Invoice invoice = read_invoice(m, rlget(nullptr, p.documents, line));
    const bool is_money = typed == p.amounts || typed == p.nets || typed == p.discounts;
    if (!is_money || !invoice || !invoice.is_memo() || p.turned(invoice, invoice.total()) >= 0) return;
    const i64 money = cents_at(typed, line), stands = worth_of(p.amounts, line);
    const i64 credit = typed == p.discounts ? stands : open_amount(m, p, invoice) + stands;
    if (money > 0 && money <= shown_for(m, -credit)) put_cents(typed, line, -money);
}

}  // namespace trade
