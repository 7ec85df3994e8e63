// Typing what a check or receipt pays: the money of its lines, and what is open of the invoices on them.
#include <cmath>
#include <ranges>
#include <set>
#include <unordered_map>
#include "../document/doubled_line.h"
#include "../document/history.h"
#include "../document/proposals.h"
#include "payments.h"
#include "vendors.h"
#include "../document/links.h"
#include "../document/unit_prices.h"
#include "plain_text.h"
#include "rec/cd.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/item_pi.h"
#include "rec/item_si.h"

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

namespace
{

struct MoneyBack {
    i64 amount, discount;
};

// Of a line on which that much was typed, and takes back what others have paid of its invoice. Empty: it pays.
std::optional<MoneyBack> money_back(const Posted& m, const Payments& p, u16 line, u16 typed);

}  // namespace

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
    if (const auto back = was_typed(p_.amounts, line_) ? std::nullopt : money_back(m_, p_, line_, p_.nets))
        put_worth(m_, p_.amounts, line_, back->amount);
    else if (!amount())
        put(p_.amounts, amount_for(net));
    put(p_.discounts, amount() - net);
    from_discount();
}

// The line pays, but its discount is of money that went the other way until now.
bool LineMoney::took_back() const
{
    const i64 discount = cents_at(p_.discounts, line_);
    const bool was_proposed = rlget(nullptr, p_.documents, line_) && !m_.block.record && !was_typed(p_.percents, line_);
    return was_proposed && discount && cents_at(p_.percents, line_) > 0 && (discount < 0) != (amount() < 0);
}

void LineMoney::from_terms()
{
    const Invoice invoice = read_invoice(m_, rlget(nullptr, p_.documents, line_));
    const double rate = invoice ? terms_discount(m_, p_, invoice) : 0;
    put_cents(p_.percents, line_, std::llround(rate * double(hundred_percent)));
    set_line(p_.discounts, line_, "");
}

void LineMoney::from_amount()
{
    keep_worth(m_, p_.amounts, line_);
    const bool is_agreed = was_typed(p_.discounts, line_);  // so much, not a part of whatever is paid
    if (const auto back = money_back(m_, p_, line_, p_.amounts)) {
        put_worth(m_, p_.discounts, line_, back->discount);
        from_discount();
        return;
    }
    if (!is_agreed && took_back()) from_terms();
    if (cents_at(p_.percents, line_) && !is_agreed) {
        from_percent();
    } else if (cents_at(p_.discounts, line_)) {
        from_discount();
    } else {
        put_net(is_blank(text_of(p_.amounts, line_)) ? "" : "0");
    }
}

// ---- What is open

namespace
{

// What the lines on the screen leave of each document, beside what the lines on file took.
class LineEffects
{
public:
    LineEffects(const Posted& m, const Payments& p) : LineEffects(m, p, rllin(nullptr, p.documents)) {}
    static LineEffects on_file(const Posted& m, const Payments& p) { return {m, p, 0}; }
    i64 on(DMA document) const
    {
        const auto found = cents_.find(document);
        return found == cents_.end() ? 0 : found->second;
    }

private:
    LineEffects(const Posted& m, const Payments& p, u16 shown_lines)
    {
        for (u16 line = 1; line <= shown_lines; ++line)
            if (const DMA paid = rlget(nullptr, p.documents, line)) cents_[paid] -= worth_of(p.amounts, line);
        const Filed filed{m.block.record, m.block.entry};
        for (u16 line = 1; filed.document && !m.is_void() && line <= rllin(filed.document, rec::cd::document); ++line)
            if (const DMA paid = rlget(filed.document, rec::cd::document, line))
                cents_[paid] += p.sign() * (posted_amount(filed, rec::cd::line, line) - untaken_by(filed, line));
    }

    std::unordered_map<DMA, i64> cents_;
};

i64 open_amount(const Payments& p, const LineEffects& lines, const Invoice& invoice)
{
    return p.due(invoice, invoice.total() - invoice.paid()) + lines.on(invoice.address());
}

}  // namespace

i64 open_amount(const Posted& m, const Payments& p, const Invoice& invoice)
{
    return open_amount(p, LineEffects(m, p), invoice);
}

void take_sign(const Posted& m, const Payments& p, u16 line, u16 typed)
{
    const Invoice invoice = read_invoice(m, rlget(nullptr, p.documents, line));
    const bool is_money = typed == p.amounts || typed == p.nets || typed == p.discounts;
    if (!is_money || !invoice || !invoice.is_memo() || p.due(invoice, invoice.total()) >= 0) return;
    const i64 money = cents_at(typed, line), stands = worth_of(p.amounts, line);
    const i64 credit = typed == p.discounts ? stands : open_amount(m, p, invoice) + stands;
    if (money > 0 && money <= shown_for(m, -credit)) put_cents(typed, line, -money);
}

namespace
{

struct PartPayment {
    i64 amount = 0, discount = 0, percent = 0;
    bool came_first = false;  // before the one on the screen
};

// What came back, as a bad check does, has paid nothing.
void add_payment(std::vector<PartPayment>& parts, const PartPayment& part)
{
    const auto returned = std::ranges::find_if(parts, [&part](const PartPayment& other) {
        return other.amount == -part.amount && other.discount == -part.discount;
    });
    if (returned == parts.end())
        parts.push_back(part);
    else
        parts.erase(returned);
}

// What other checks and receipts have paid of an invoice, the last one first; of a vendor's own part, what paid him.
std::vector<PartPayment> other_payments(const Posted& m, const Invoice& invoice)
{
    std::vector<PartPayment> parts;
    const i64 sign = invoice.purchase ? 1 : -1;
    std::set<DMA> known{m.block.address};
    for (u16 n = 1; n <= rllin(invoice.record, invoice.payments()); ++n) {
        const DMA address = rlget(invoice.record, invoice.payments(), n);
        const Record payment(address && known.insert(address).second ? rcred(m.dbcur, address) : nullptr);
        if (!payment || fixget<u16>(payment, rec::cd::status) & STATUS_VOID) continue;
        const Record entry = entry_of(m.dbcur, payment);
        const auto is_his = [&](u16 line) {
            const i16 number = sbtos(fdget(payment, rec::cd::line, line));
            return invoice.parts.empty() || (number > 0 && counted_for(entry, u16(number)) == invoice.name());
        };
        for (u16 line = 1; entry && line <= rllin(payment, rec::cd::document); ++line)
            if (rlget(payment, rec::cd::document, line) == invoice.address() && is_his(line))
                add_payment(parts, {sign * posted_amount({payment, entry}, rec::cd::line, line),
                                    -sign * posted_amount({payment, entry}, rec::cd::disc_line, line),
                                    s8btd(fdget(payment, rec::cd::disc_percent, line)),
                                    !m.block.address || address < m.block.address});
    }
    return parts;
}

}  // namespace

// Clerks type whole and half percents. Where only what is left without the exempt items gives such a rate, these were
// taken out of this payment, at whatever rate.
static bool took_out(const PartPayment& part, i64 exempt)
{
    const auto is_typed_rate = [&part](i64 base) {
        constexpr i64 half_percent = hundred_percent / 200;
        const i64 rate = share(share(part.discount, hundred_percent, base), 1, half_percent) * half_percent;
        return rate && share(rate, base, hundred_percent) == part.discount;
    };
    return exempt > 0 && part.amount > exempt && is_typed_rate(part.amount - exempt) && !is_typed_rate(part.amount);
}

// A discount tells how much of its payment took none, whichever of them was corrected or made void since. Receipts keep
// the percentage that was really taken off.
i64 left_undiscounted(const Posted& m, const Payments& p, const Invoice& invoice, i64 exempt, i64 percent)
{
    if (exempt <= 0) return exempt;
    i64 left = exempt, at_once = invoice.paid() - p.due(invoice, LineEffects::on_file(m, p).on(invoice.address()));
    i64 unclear = 0;  // a discount is rounded to cents
    for (const PartPayment& part : other_payments(m, invoice)) {
        at_once -= part.amount;
        if (!part.discount) {
            if (part.came_first || part.percent) left -= std::max<i64>(part.amount, 0);
            continue;
        }
        if (!invoice.purchase && took_out(part, left)) {
            left = 0;
            continue;
        }
        const i64 rate = std::max<i64>(invoice.purchase ? part.percent : std::max(part.percent, percent), 1);
        const i64 covered = part.amount - share(part.discount, hundred_percent, rate);
        unclear = hundred_percent / rate;
        if (covered > unclear) left -= covered;
    }
    left -= std::max<i64>(at_once, 0);
    return left > unclear ? left : 0;
}

// More money goes back of an invoice than it had got: its check has paid another one, too. Null: it doesn't.
static const char* paid_less(const Payments& p, const LineEffects& lines, const Invoice& invoice)
{
    const i64 total = p.due(invoice, invoice.total()), back = lines.on(invoice.address());
    if (!back || (back < 0) != (total < 0)) return nullptr;
    const i64 stays = p.due(invoice, invoice.paid()) - back;
    if (!invoice.paid()) return " was never paid";
    return stays && (stays < 0) != (total < 0) ? " was paid less" : nullptr;
}

// Why an invoice gets too much now. Null: it doesn't, this document had paid as much before, or somebody wants it so.
static const char* paid_before(const Payments& p, const LineEffects& lines, const Invoice& invoice, bool is_proposed)
{
    const i64 total = p.due(invoice, invoice.total()), more = -lines.on(invoice.address());
    if (!more || (more < 0) != (total < 0)) return nullptr;
    if (invoice.is_void()) return " is void";
    if (invoice.flags() & rec::doc::f_paid) return " is already paid";
    const i64 left = open_amount(p, lines, invoice);
    if (!left || (left < 0) == (total < 0)) return nullptr;
    if (invoice.paid()) return " is already paid in part";
    return is_proposed ? " comes to less by now" : nullptr;
}

// What it was open for when it came onto the lines, and nothing beside that, as a charge for being late.
static bool is_proposed_for(const Posted& m, const Payments& p, DMA document)
{
    if (m.block.record) return false;
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line)
        if (rlget(nullptr, p.documents, line) == document && (was_typed(p.amounts, line) || was_typed(p.nets, line)))
            return false;
    return true;
}

bool refuses_to_pay_again(const Posted& m, const Payments& p, const char* verb, std::string (*number)(const Invoice&),
                          bool asks_of_typed)
{
    const LineEffects lines(m, p);
    std::set<DMA> asked;
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line) {
        const DMA document = rlget(nullptr, p.documents, line);
        if (!document || !asked.insert(document).second) continue;
        const Invoice invoice = read_invoice(m, document);
        if (!invoice) continue;
        const bool is_proposed = is_proposed_for(m, p, document);
        const char* paid = paid_less(p, lines, invoice);
        if (!paid && (is_proposed || asks_of_typed)) paid = paid_before(p, lines, invoice, is_proposed);
        if (paid && !user_agrees(("?Invoice " + number(invoice) + paid + " - " + verb + " anyway").c_str()))
            return true;
    }
    return false;
}

// Invoices of a name whose entries say that they aren't paid, until one of them is enough (false).
static void each_unpaid(const Posted& m, u16 kind, DMA name, const std::function<bool(const Invoice&)>& goes_on)
{
    constexpr u16 flags_column = 3;
    std::set<DMA> known;  // each load of hay on an invoice has an entry of its own
    for (Walk entries(m.dbcur, gbl->tjix3[m.dbcur], kind, name); const DMA address : entries) {
        if (entries.column<u16>(flags_column) & (TJ_PAID | TJ_SECOND | TJ_OUT_OF_BOOKS)) continue;
        const Record entry(rcredf(m.dbcur, address, gbl->tjfile[m.dbcur]));
        const Invoice invoice = read_invoice(m, entry ? rlget(entry, rec::tj::document, 1) : 0);
        if (invoice && known.insert(invoice.address()).second && !goes_on(invoice)) return;
    }
}

// Money on account that would pay one of these bills, or a part of it that is worth a question, as a deposit does, where
// what the lines leave open no longer needs all of it.
i64 spare_on_account(const Posted& m, const Payments& p)
{
    const DMA name = rlget(nullptr, m.pmt.p_NM, 0);
    if (!name || !pays_documents(p)) return 0;
    const i64 balance = p.balance(m, name);
    i64 paid = 0, kept = 0, open = 0, still_open = 0;  // more than on file
    const auto add = [&](DMA document, DMA account, i64 amount) {
        if (document)
            paid += amount;
        else if (account_type(m.dbcur, account) & rec::gl::f_payable)
            kept += amount;
    };
    for (u16 line = 1; line <= fdlin(nullptr, p.amounts); ++line)
        add(rlget(nullptr, p.documents, line), rlget(nullptr, p.accounts, line), worth_of(p.amounts, line));
    const Filed filed{m.block.record, m.block.entry};
    for (u16 line = 1; filed.document && !m.is_void() && line <= fdlin(filed.document, rec::cd::line); ++line)
        add(rlget(filed.document, rec::cd::document, line), account_posted(filed, rec::cd::line, line).gl,
            -p.sign() * posted_amount(filed, rec::cd::line, line));
    const i64 used = std::max<i64>(-kept, 0);
    if (paid - used <= std::max<i64>(balance, 0)) return 0;
    const LineEffects lines(m, p);
    i64 least = 1000;  // that one of them gets, or 10.00
    each_unpaid(m, TJ_PURCHASE, name, [&](const Invoice& invoice) {
        const i64 now = invoice.total() - invoice.paid(), more = -lines.on(invoice.address());
        open += now;
        still_open += std::max<i64>(now - more, 0);
        if (now > 0 && more > 0) least = std::min(least, more);
        return true;
    });
    const i64 on_account = open - balance - used;
    return on_account >= least && on_account > still_open ? on_account : 0;
}

bool refuses_beside_account(const Posted& m, const Payments& p, const char* verb)
{
    const i64 spare = spare_on_account(m, p);
    const Record name(spare ? rcredf(m.dbcur, rlget(nullptr, m.pmt.p_NM, 0), gbl->namefile[m.dbcur]) : nullptr);
    if (!name) return false;
    const std::string amount = listed_amount(spare);
    return !user_agrees(("?" + text_in(name, rec::name::full_name) + " has " +
                         amount.substr(amount.find_first_not_of(' ')) + " on account - " + verb + " anyway")
                            .c_str());
}

// Who gives back what he had paid in part gets no more than that: the rest of its invoice comes along. Empty: he owes
// nothing of it, or never paid it.
static Invoice owed_beside(const Posted& m, const Payments& p, const Invoice& memo)
{
    Invoice corrected = memo.purchase == p.pays_purchases ? Invoice() : corrected_by(m, memo);
    if (!corrected || corrected.is_void() || corrected.name() != memo.name() || !corrected.paid()) return {};
    const i64 owed = open_amount(m, p, corrected), credit = p.due(memo, memo.total() - memo.paid());
    return owed < 0 && owed + credit > 0 ? std::move(corrected) : Invoice();
}

bool leaves_open(const Posted& m, const Payments& p, u16 kind)
{
    const DMA name = rlget(nullptr, m.pmt.p_NM, 0);
    bool is_open = false;
    if (name)  // years of cash sales have none
        each_unpaid(m, kind, name, [&](const Invoice& invoice) {
            is_open = !invoice.is_void() && !invoice.is_layaway() && open_amount(m, p, invoice) > 0;
            return !is_open;
        });
    return is_open;
}

GL where_unapplied(const Posted& m, const Payments& p, i64 amount)
{
    constexpr u16 flags_column = 3;
    const u32 owed = p.pays_purchases ? rec::gl::f_receivable : rec::gl::f_payable;
    const DMA name = rlget(nullptr, m.pmt.p_NM, 0);
    if (!name) return {};
    for (Walk paid(m.dbcur, gbl->tjix3[m.dbcur], u16(p.pays_purchases ? TJ_RECEIPT : TJ_CHECK), name);
         const DMA address : paid) {
        if (paid.column<u16>(flags_column) & TJ_OUT_OF_BOOKS) continue;
        const Record entry(rcredf(m.dbcur, address, gbl->tjfile[m.dbcur]));
        const Record payment(rcred(m.dbcur, entry ? rlget(entry, rec::tj::document, 1) : 0));
        for (u16 line = 1; payment && line <= fdlin(payment, rec::cd::line); ++line) {
            const Filed filed{payment, entry};
            if (rlget(payment, rec::cd::document, line) ||
                posted_amount(filed, rec::cd::line, line) != -p.sign() * amount)
                continue;
            const GL account = account_posted(filed, rec::cd::line, line);
            if (account_type(m.dbcur, account.gl) & (owed | rec::gl::f_prepayment)) return account;
        }
    }
    return {};
}

GL prepaid_on_file(const Posted& m)
{
    MMD* const payment = m.block.record;
    for (u16 line = 1; payment && line <= fdlin(payment, rec::cd::line); ++line) {
        const GL kept = account_posted({payment, m.block.entry}, rec::cd::line, line);
        if (!rlget(payment, rec::cd::document, line) && account_type(m.dbcur, kept.gl) & rec::gl::f_prepayment)
            return kept;
    }
    return {};
}

OwedOn where_owed(const Posted& m, const Payments& p, DMA name, i64 balance, const GL& usual)
{
    constexpr u16 flags_column = 3;
    const u32 type = p.pays_purchases ? rec::gl::f_payable : rec::gl::f_receivable;
    std::vector<DMA> entries;
    for (Walk his(m.dbcur, gbl->tjix3[m.dbcur], u16(p.pays_purchases ? TJ_PURCHASE : TJ_SALES), name);
         const DMA address : his)
        if (!(his.column<u16>(flags_column) & (TJ_PAID | TJ_SECOND | TJ_OUT_OF_BOOKS))) entries.push_back(address);
    OwedOn owed{};
    bool is_on_several = false;
    std::set<DMA> known;  // each load of hay on an invoice has an entry of its own
    for (; balance > 0 && !entries.empty(); entries.pop_back()) {
        const Record entry(rcredf(m.dbcur, entries.back(), gbl->tjfile[m.dbcur]));
        const Invoice invoice = read_invoice(m, entry ? rlget(entry, rec::tj::document, 1) : 0);
        if (!invoice || invoice.is_void() || !known.insert(invoice.address()).second) continue;
        const i64 open = open_amount(m, p, invoice);
        const GL own = invoice.account();
        if (!open || !(account_type(m.dbcur, own.gl) & type)) continue;
        is_on_several |= owed.account.gl && account_text(own) != account_text(owed.account);
        owed.account = own;
        owed.documents.push_back(invoice.address());
        balance -= open;
    }
    if (!is_on_several || balance) owed.documents.clear();
    if (is_on_several || balance > 0 || !owed.account.gl) owed.account = usual;
    return owed;
}

void give_account(const Payments& p, u16 line, const Invoice& invoice, const GL& other)
{
    if (rlget(nullptr, p.accounts, line)) return;
    GL account = invoice ? invoice.account() : other;
    if (invoice && invoice.is_layaway()) account = p.layaway_account;
    if (!account.gl) account = other;
    propose_account(p.accounts, line, account);
}

void lead_accounts(const Payments& p, u16 items, u16 line, const GL& before, const GL& account)
{
    for (u16 below = u16(line + 1); before.gl && below <= rllin(nullptr, p.accounts); ++below) {
        if (was_typed(p.accounts, below)) return;  // what comes next was proposed from there
        const bool has_own = rlget(nullptr, p.documents, below) || (on_screen(items) && rlget(nullptr, items, below));
        if (!has_own && was_proposed(p.accounts, below) &&
            account_text(account_at(p.accounts, below)) == account_text(before))
            propose_account(p.accounts, below, account);
    }
}

void stop_leading(const Payments& p, u16 items, u16 line, const GL& gone, const GL& usual, GL& next)
{
    u16 above = u16(line - 1);
    while (above && !was_typed(p.accounts, above)) --above;
    const GL leading = above ? account_at(p.accounts, above) : usual;
    lead_accounts(p, items, line, gone, leading);
    if (gone.gl && account_text(next) == account_text(gone)) next = leading;
}

GL typed_account(u16 prompt_number, u16 line)
{
    return was_typed(prompt_number, line) ? account_at(prompt_number, line) : GL{};
}

static bool is_on_lines(const Payments& p, DMA document)
{
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line)
        if (rlget(nullptr, p.documents, line) == document) return true;
    return false;
}

bool goes_on(const PWS* pws) { return pws->G_action <= EXIT_NEXT && pws->G_action != EXIT_UP; }

// A number that was typed counts however its prompt is left, also by a click or F10: else it would stand there and pay
// nothing.
static bool enters_invoice(const PWS* pws)
{
    switch (pws->G_action) {
        case EXIT_ESC:
        case EXIT_SPLIT_LINE:
        case EXIT_HELP:
        case EXIT_JOIN_LINE:
        case EXIT_COPY_ROW:
        case EXIT_COPY_LINE:
        case EXIT_SEARCH:
            return false;
        default:
            return goes_on(pws) || (pws->G_control & GC_CHANGED && !leads_elsewhere(pws));
    }
}

bool refuse_line(Posted& m, const Payments& p, u16 line)
{
    if (line <= most_payment_lines) return false;
    message(p.told_beyond_last_line.flags, p.told_beyond_last_line.text);
    clear_line(p.run, line);
    go_to(m.pws, m.pws->G_prompt, u16(line - 1));
    return true;
}

std::vector<Invoice> memos_to_place(const Posted& m, const Payments& p, const Invoice& invoice, u16 line)
{
    std::vector<Invoice> wanted;
    if (rlget(nullptr, p.documents, u16(line + 1))) return wanted;
    if (invoice.is_memo()) {
        if (Invoice owed = owed_beside(m, p, invoice); owed && !is_on_lines(p, owed.address()))
            wanted.push_back(std::move(owed));
        return wanted;
    }
    const u16 memos = invoice.memos();
    for (u16 i = 1; i <= rllin(invoice.record, memos); ++i) {
        Invoice memo = read_invoice(m.dbcur, rlget(invoice.record, memos, i));
        if (!memo || memo.is_void() || memo.flags() & rec::doc::f_paid || is_on_lines(p, memo.address())) continue;
        if (memo.name() != invoice.name()) continue;  // the invoice became another's since
        wanted.push_back(std::move(memo));
    }
    return wanted;
}

u16 place_memos(Posted& m, const Payments& p, const Invoice& invoice, u16 line,
                bool (*place)(Posted&, const Invoice&, u16 line))
{
    for (const Invoice& memo : memos_to_place(m, p, invoice, line)) {
        if (rlget(nullptr, p.documents, u16(line + 1)) || refuse_line(m, p, u16(line + 1))) break;
        make_room(p.run, u16(line + 1));
        if (!place(m, memo, u16(line + 1))) break;
        note_proposed(p.documents, ++line);
    }
    return line;
}

void go_on_behind(const Posted& m, const Payments& p, u16 line)
{
    do ++line;
    while (rlget(nullptr, p.documents, line) && was_proposed(p.documents, line));
    go_to(m.pws, p.documents, line);
}

i64 drop_companions(const Posted& m, const Payments& p, DMA invoice, u16 line, bool with_parts)
{
    std::vector<DMA> credits;
    if (const Invoice dropped = read_invoice(m.dbcur, invoice))
        for (u16 n = 1; n <= rllin(dropped.record, dropped.memos()); ++n)
            credits.push_back(rlget(dropped.record, dropped.memos(), n));
    const auto came_along = [&](u16 other) {
        const DMA link = rlget(nullptr, p.documents, other);
        if (!link || was_typed(p.documents, other)) return false;
        if (link == invoice) return with_parts && was_proposed(p.documents, other);
        // Of what is on file nobody knows who has placed it, but a credit beside its invoice is there for that one.
        return std::ranges::find(credits, link) != credits.end();
    };
    i64 dropped = 0;
    for (; came_along(u16(line + 1)); remove_line(p.run, u16(line + 1))) dropped += cents_at(p.nets, u16(line + 1));
    return dropped;
}

void drop_credits(const Posted& m, const Payments& p, u16 line)
{
    const DMA invoice = rlget(nullptr, p.documents, line);
    u16 paid_on = 0;
    for (u16 other = 1; other <= rllin(nullptr, p.documents); ++other)
        paid_on += rlget(nullptr, p.documents, other) == invoice;
    if (invoice && paid_on == 1) drop_companions(m, p, invoice, line, false);
}

bool copy_line(Posted& m, const Payments& p)
{
    PWS* const pws = m.pws;
    const u16 line = pws->G_fldlin, next = u16(line + 1);
    if (!wants_double(pws, p.run)) return false;
    if (line_count(p.run) >= most_payment_lines) {
        message(p.told_beyond_last_line.flags, p.told_beyond_last_line.text);
        return true;
    }
    double_columns(m.block, p.run, line);
    if (rlget(nullptr, p.documents, line)) {  // an invoice is paid once
        clear_line({p.documents, p.documents}, next);
        clear_line({p.amounts, u16(p.accounts - 1)}, next);
    }
    return true;
}

bool is_said_beforehand(const Payments& p, u16 line)
{
    return !rlget(nullptr, p.documents, line) && (was_typed(p.amounts, line) || was_typed(p.nets, line));
}

void PayingDocument::place_refused()
{
    const Payments p = columns();
    for (u16 line = 1; line <= fdlin(nullptr, p.documents); ++line) {
        const std::string number = text_in(nullptr, p.documents, line);
        if (number.empty() || rlget(nullptr, p.documents, line)) continue;
        const Invoice invoice = invoice_numbered(number, line);
        if (!invoice || invoice.name() != rlget(nullptr, pmt.p_NM, 0)) continue;
        if (const u16 last = place(invoice, line, false)) line = last;
    }
    balance();
}

void PayingDocument::share_anew(DMA invoice, u16 above)
{
    const u16 column = columns().documents;
    for (u16 line = u16(above + 1); invoice && line <= rllin(nullptr, column); ++line)
        if (rlget(nullptr, column, line) == invoice) propose_anew(line);
}

// As the list shows it, and the line: "CN:P201".
static std::string without_mark(std::string number)
{
    for (const std::string_view mark : {"CN:", "SI:", "ARCM:", "ARDM:"})
        if (number.starts_with(mark)) return number.substr(mark.size());
    return number;
}

void enter_invoices(PayingDocument& m, const Payments& p, const InvoiceEntry& entry)
{
    const u16 line = m.pws->G_fldlin;
    const DMA before = rlget(nullptr, p.documents, line);
    if (m.pws->G_action == EXIT_DELETE_LINE) {
        entry.drop_line(m, line);
        return;
    }
    const bool wants_list = m.pws->G_action == EXIT_CHAR && m.pws->G_lastkey == KEY_STAR;
    if (!wants_list && !enters_invoice(m.pws)) return;
    if (wants_list ? !begin_change(m) : change_refused(m)) return;
    if (refuse_line(m, p, line)) return;
    uchar typed[32];
    rmvwhite(cpn(m.pws->G_kout, typed, 29));
    if (wants_list || cmpb(typed, "*") == 0)
        m.pick_invoices(line);
    else if (!typed[0])
        entry.pay_on_account(m, line);
    else
        entry.enter(m, without_mark(reinterpret_cast<char*>(typed)), line);
    if (rlget(nullptr, p.documents, line) != before) m.share_anew(before, 0);
}

Invoice corrected_by(const Posted& m, const Invoice& memo)
{
    return memo.is_memo() ? read_invoice(m.dbcur, rlget(memo.record, memo.memos(), 1)) : Invoice();
}

i64 extension(const Invoice& invoice, u16 line)
{
    return price_of_all(filed_price(fdget(invoice.record, invoice.at->price, line)),
                        quantity_in(fdget(invoice.record, invoice.at->quantity, line)));
}

Record undiscounted_item(u16 dbcur, const Invoice& invoice, u16 line)
{
    Record item(rcredf(dbcur, rlget(invoice.record, invoice.at->item, line), gbl->invfile[dbcur]));
    const bool takes_none = item && fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_no_discount;
    return takes_none ? std::move(item) : Record();
}

i64 undiscounted_goods(u16 dbcur, const Invoice& sale)
{
    i64 sum = 0;
    for (u16 line = 1; !sale.purchase && line <= rllin(sale.record, sale.at->item); ++line)
        if (undiscounted_item(dbcur, sale, line)) sum += extension(sale, line);
    return sum;
}

// What a memo gives back of the freight of its bill: it stands among the lines there.
static i64 freight_credited(const Posted& m, const Invoice& memo)
{
    const Invoice bill = corrected_by(m, memo);
    const i64 freight = bill ? bill.entry_amount(bill.at->freight) : 0;
    if (freight <= 0 || memo.total() >= 0) return 0;
    const Filed charged{bill.record, bill.entry}, credited{memo.record, memo.entry};
    const DMA account = account_posted(charged, bill.at->freight, 1).gl;
    i64 back = 0;
    for (u16 line = 1; line <= fdlin(memo.record, memo.at->line); ++line)
        if (!rlget(memo.record, memo.at->item, line) && account_posted(credited, memo.at->line, line).gl == account)
            back += posted_amount(credited, memo.at->line, line);
    return std::clamp<i64>(back, -freight, 0);
}

static i64 discounts_on(const Posted& m, const Invoice& invoice)
{
    i64 sum = 0;
    for (const PartPayment& part : other_payments(m, invoice)) sum += part.discount;
    return sum;
}

static double agreed_rate(const Invoice& invoice)  // for who pays at once
{
    uchar date[10];
    const term_struct terms = terms_in(invoice.terms().c_str());
    double rate = 0;
    calc_discount(&terms, stodt2000(invoice.date(), date), date, &rate);
    return rate;
}

static double rate_today(const Posted& m, const Invoice& agreed)  // for a payment on the day of the screen
{
    uchar date[10];
    term_struct terms = terms_in(agreed.terms().c_str());
    if (agreed.at->on_vendors_terms) {
        const Record name(rcredf(m.dbcur, agreed.name(), gbl->namefile[m.dbcur]));
        const Record vendor = name ? linked(m.dbcur, name, rec::name::vendor) : Record();
        terms = terms_in(agreed_with(vendor).terms.c_str());
    }
    double rate = 0;
    calc_discount(&terms, stodt2000(agreed.date(), date), text_of(m.pmt.p_DT), &rate);
    return rate;
}

// Where one was allowed on all of the invoice, here or when it was paid, what comes back of it had one, too.
static bool has_discount_on_all(const Posted& m, const Payments& p, const Invoice& invoice)
{
    if (!invoice) return false;
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line)
        if (const i64 discount = cents_at(p.discounts, line); rlget(nullptr, p.documents, line) == invoice.address())
            return discount && discount >= i64(double(cents_at(p.amounts, line)) * rate_today(m, invoice));
    const i64 taken = discounts_on(m, invoice);
    return taken > 0 && taken >= std::llround(agreed_rate(invoice) * double(invoice.total()));
}

// What a memo leaves to be given back: cash that it gave at once had no discount.
static i64 left_to_give(const Invoice& memo) { return memo.cash() - memo.total(); }

// Cash covers first what takes no discount, as it does on an invoice.
i64 undiscounted_credit(const Posted& m, const Payments& p, const Invoice& memo)
{
    if (has_discount_on_all(m, p, corrected_by(m, memo))) return 0;
    const i64 exempt = memo.purchase ? freight_credited(m, memo) : undiscounted_goods(m.dbcur, memo);
    return std::clamp<i64>(memo.cash() - exempt, 0, std::max<i64>(left_to_give(memo), 0));
}

// What is given back of an invoice that was paid is worth what was paid for it: some of it may have come too late for
// the discount.
static double discount_taken(const Posted& m, const Invoice& invoice, const Invoice& memo, i64 credit)
{
    i64 left = discounts_on(m, invoice);
    for (u16 line = 1; line <= rllin(invoice.record, invoice.memos()); ++line)
        if (const Invoice other = read_invoice(m.dbcur, rlget(invoice.record, invoice.memos(), line));
            other && (!memo || other.address() != memo.address()) && !other.is_void())
            left += discounts_on(m, other);
    return left > 0 && credit > 0 ? std::min(agreed_rate(invoice), double(left) / double(credit)) : 0;
}

// What was paid at once had none, and goes back first.
bool gives_back_discount(const Posted& m, const Invoice& sale, i64 cash, i64 exempt)
{
    const i64 discounted = sale && !m.block.record ? cash - std::max(sale.cash(), exempt) : 0;
    const i64 off =
        std::llround(discounted > 0 ? discount_taken(m, sale, Invoice(), discounted) * double(discounted) : 0);
    if (off <= 0) return false;
    const auto words = [](i64 cents) { return trimmed(listed_amount(cents)); };
    const std::string question = "?Invoice " + sale.number() +
                                 " was paid with a discount. On account, and settled on a " +
                                 "receipt, this credit gives back " + words(cash - off) + ", and not " + words(cash);
    return !user_agrees((question + " - file anyway").c_str());
}

namespace
{

// What others have paid of an invoice, of which some goes back. A payment that came back, as a bad check does, takes its
// own discount along. Of any other sum, what stays paid keeps its discount, and the rest of that goes back.
class PaidBack
{
public:
    PaidBack(const Posted& m, const Payments& p, const Invoice& invoice) : parts_(other_payments(m, invoice))
    {
        const i64 paid = invoice.paid() - p.due(invoice, LineEffects::on_file(m, p).on(invoice.address()));
        sign_ = paid < 0 ? -1 : 1;
        paid_ = sign_ * paid;
        beyond_ = std::max<i64>(paid_ - sign_ * invoice.total(), 0);
        i64 by_parts = 0;
        for (PartPayment& part : parts_) {
            by_parts += part.amount *= sign_;
            taken_ += part.discount *= sign_;
        }
        const i64 at_once = std::max<i64>(paid_ - by_parts, 0);  // without a discount
        const i64 exempt = invoice.purchase ? invoice.freight() : undiscounted_goods(m.dbcur, invoice);
        rate_ = invoice.is_memo() ? 0 : agreed_rate(invoice);
        const bool is_on_all = by_parts > 0 && double(taken_) >= rate_ * double(by_parts);  // he was allowed one
        if (is_on_all) rate_ = double(taken_) / double(by_parts);
        discounted_ = paid_ - (is_on_all ? at_once : std::max(at_once, exempt));
    }

    i64 paid() const { return sign_ * paid_; }
    i64 beyond() const { return beyond_; }  // what the invoice comes to

    i64 discount_on(i64 amount) const
    {
        const PartPayment* const own = returned(amount, [](const PartPayment& part) { return part.amount; });
        if (own) return own->discount;
        return std::max<i64>(taken_ - std::llround(rate_ * double(std::max<i64>(discounted_ - amount, 0))), 0);
    }

    i64 amount_for(i64 net) const
    {
        const PartPayment* const own =
            returned(net, [](const PartPayment& part) { return part.amount - part.discount; });
        if (own) return own->amount;
        const i64 most = net + std::max<i64>(taken_, 0);
        if (rate_ >= 1) return most;
        const double amount = (double(net + taken_) - rate_ * double(discounted_)) / (1 - rate_);
        return std::clamp<i64>(std::llround(amount), net, most);
    }

private:
    // The last one that brought as much: a bank is quick with them.
    template <class Money>
    const PartPayment* returned(i64 money, Money money_of) const
    {
        if (money <= beyond_) return nullptr;
        const auto own = std::ranges::find(parts_, money, money_of);
        return own == parts_.end() ? nullptr : &*own;
    }

    std::vector<PartPayment> parts_;
    i64 sign_, paid_, beyond_, discounted_, taken_ = 0;
    double rate_;
};

std::optional<MoneyBack> money_back(const Posted& m, const Payments& p, u16 line, u16 typed)
{
    const i64 money = worth_of(typed, line);
    const DMA document = rlget(nullptr, p.documents, line);
    if (!money || !document || was_typed(p.percents, line) || was_typed(p.discounts, line)) return {};
    const Invoice invoice = read_invoice(m, document);
    const bool was_agreed = LineEffects::on_file(m, p).on(document) != 0;  // when this one was filed
    if (!invoice || was_agreed || (invoice.purchase && !p.pays_purchases)) return {};
    const PaidBack paid(m, p, invoice);
    const i64 before = p.due(invoice, paid.paid()), sign = money < 0 ? -1 : 1;
    if (!before || (before < 0) == (money < 0)) return {};
    const i64 amount = typed == p.nets ? paid.amount_for(sign * money) : sign * money;
    return MoneyBack{sign * amount, sign * paid.discount_on(amount)};
}

}  // namespace

std::optional<i64> discount_given_back(const Posted& m, const Payments& p, const Invoice& invoice)
{
    if ((invoice.purchase && !p.pays_purchases) || invoice.is_memo() || invoice.total() < 0) return {};
    const PaidBack paid(m, p, invoice);
    if (!paid.beyond()) return {};
    return -p.due(invoice, paid.discount_on(paid.beyond()));
}

i64 discount_on_refund(const Posted& m, const Payments& p, const Invoice& sale)
{
    if (!sale.is_memo()) return discount_given_back(m, p, sale).value_or(0);
    const Invoice corrected = corrected_by(m, sale);
    const bool was_paid = corrected && !corrected.is_void() && open_amount(m, p, corrected) >= 0;  // he owes none of it
    const i64 open = open_amount(m, p, sale);
    if (!was_paid || open <= 0 || !(sale.flags() & rec::doc::f_credit_memo)) return 0;
    const i64 exempt = undiscounted_credit(m, p, sale);
    const i64 discounted = std::max<i64>(open - exempt, 0);
    return std::llround(discount_taken(m, corrected, sale, left_to_give(sale) - exempt) * double(discounted));
}

static i64 discount_here(const Payments& p, DMA document, u16 last = most_payment_lines)
{
    i64 discount = 0;
    for (u16 line = 1; line <= std::min(last, rllin(nullptr, p.documents)); ++line)
        if (rlget(nullptr, p.documents, line) == document) discount += worth_of(p.discounts, line);
    return discount;
}

// What is left of the discount on an invoice once others, on file or above this one, have given back theirs.
static i64 discount_left(const Posted& m, const Payments& p, const Invoice& invoice, const Invoice& memo)
{
    u16 own = 1;
    while (own <= rllin(nullptr, p.documents) && rlget(nullptr, p.documents, own) != memo.address()) ++own;
    i64 left = discount_here(p, invoice.address());
    if (!left) return 0;
    left += discounts_on(m, invoice);
    for (u16 n = 1; n <= rllin(invoice.record, invoice.memos()); ++n)
        if (const Invoice other = read_invoice(m.dbcur, rlget(invoice.record, invoice.memos(), n));
            other && other.address() != memo.address() && !other.is_void())
            left += discounts_on(m, other) + discount_here(p, other.address(), u16(own - 1));
    return std::max<i64>(left, 0);
}

double terms_discount(const Posted& m, const Payments& p, const Invoice& invoice)
{
    const bool is_all_freight = invoice.freight() > 0 && invoice.freight() >= invoice.total();
    if (invoice.flags() & invoice.at->no_discount || is_all_freight) return 0;
    // What a memo takes off an invoice that is still to be paid takes no more discount than that does.
    const Invoice corrected = corrected_by(m, invoice);
    const bool is_credit = invoice.flags() & rec::doc::f_credit_memo, stands = corrected && !corrected.is_void();
    if (is_credit && !stands) return 0;  // given as it stands, for no invoice
    const bool is_open = stands && (!(corrected.flags() & rec::doc::f_paid) || is_on_lines(p, corrected.address()));
    const i64 credit = is_credit ? left_to_give(invoice) - undiscounted_credit(m, p, invoice) : 0;
    if (is_credit && !is_open) return discount_taken(m, corrected, invoice, credit);
    const Invoice& agreed = is_open ? corrected : invoice;
    double rate = rate_today(m, agreed);
    // No more comes back than the invoice gets: nothing where too little is paid for a discount.
    if (is_credit && is_on_lines(p, agreed.address())) {
        const i64 open = -open_amount(m, p, invoice);
        rate = std::min(
            rate, double(discount_left(m, p, agreed, invoice)) / double(open > 0 ? std::min(open, credit) : credit));
    }
    if (rate != 0 || !is_credit) return rate;
    // Too late for a discount on the rest; but what it credits beyond that was paid with one.
    const i64 beyond = std::min(credit, corrected.paid() - corrected.total() + left_to_give(invoice));
    return beyond > 0 ? discount_taken(m, corrected, invoice, beyond) * double(beyond) / double(credit) : 0;
}

bool PayingDocument::discount_credits(u16 line)
{
    const Payments p = columns();
    const Invoice invoice = read_invoice(*this, rlget(nullptr, p.documents, line));
    if (block.record || !invoice || invoice.is_memo()) return false;
    if (cents_at(p.amounts, line) < 0 && invoice.total() > 0) {  // as a bounced check: it takes no credit along
        drop_credits(*this, p, line);
        return false;
    }
    bool any = false;
    for (u16 at = 1; at <= rllin(nullptr, p.documents); ++at) {
        const bool is_said = was_typed(p.percents, at) || was_typed(p.discounts, at) || was_typed(p.nets, at);
        if (cents_at(p.amounts, at) >= 0 || is_said) continue;
        const Invoice memo = read_invoice(*this, rlget(nullptr, p.documents, at));
        if (!memo || !memo.is_memo() || rlget(memo.record, memo.memos(), 1) != invoice.address()) continue;
        const i64 before = cents_at(p.nets, at);
        put_rate(at, terms_discount(*this, p, memo));
        any = any || cents_at(p.nets, at) != before;
    }
    return any;
}

// Discounts that were proposed go by the day on which the money came, also when that is typed last.
void PayingDocument::enter_day()
{
    enter_date(*this);
    const Payments p = columns();
    const auto is_typed = [this](u16 prompt_number) { return block.typed_on.test(prompt_number); };
    if (block.record || is_typed(p.percents) || is_typed(p.discounts) || is_typed(p.nets)) return;
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line) {
        const Invoice invoice = read_invoice(*this, rlget(nullptr, p.documents, line));
        const i64 amount = cents_at(p.amounts, line);
        if (!invoice || invoice.purchase != p.pays_purchases || !amount || (amount < 0) != (invoice.total() < 0))
            continue;
        const double rate = terms_discount(*this, p, invoice);
        constexpr i64 let_go = 10;  // cents, which no terms have to grant
        const i64 discount = cents_at(p.discounts, line);
        if (rate == 0 ? std::abs(discount) > let_go : discount == 0) discount_anew(line, rate);
    }
}

// ---- The list

namespace
{

class OpenList
{
public:
    OpenList(Posted& m, const Payments& p, OpenDocuments& wanted)
        : m_(m),
          p_(p),
          wanted_(wanted),
          lines_(m, p),
          list_(m.pws, {{wanted.date_heading, COL_DATE, 70},
                        {"Invoice", COL_TEXT, 120},
                        {"Description", COL_TEXT, 250},
                        {"Balance", COL_MONEY, 120}})
    {
        list_.comes_back();
    }

    DMA choice()
    {
        for (const u16 kind : {wanted_.kind, wanted_.other_kind})
            if (kind) walk(kind);
        return wanted_.listed ? list_.choice() : 0;
    }

private:
    void walk(u16 kind)
    {
        constexpr u16 flags_column = 3;
        reset_ctrlc();
        for (Walk entries(m_.dbcur, gbl->tjix3[m_.dbcur], kind, wanted_.name); const DMA entry : entries) {
            if (list_.user_is_done() || ctrlc()) return;
            if (entries.column<u16>(flags_column) & (TJ_PAID | TJ_SECOND)) continue;
            const Record record(rcredf(m_.dbcur, entry, gbl->tjfile[m_.dbcur]));
            if (record) offer(rlget(record, rec::tj::document, 0));
        }
    }

    void offer(DMA address)
    {
        const Invoice invoice = read_invoice(m_, address);
        if (!invoice || invoice.is_void()) return;
        if (!wanted_.memos_first) add(invoice);
        for (u16 line = 1; !invoice.is_memo() && line <= rllin(invoice.record, invoice.memos()); ++line) {
            const Invoice memo = read_invoice(m_.dbcur, rlget(invoice.record, invoice.memos(), line));
            if (memo && !memo.is_void()) add(memo);
        }
        if (wanted_.memos_first) add(invoice);
    }

    void add(const Invoice& invoice)
    {
        const i64 open = open_amount(p_, lines_, invoice);
        if (!open || list_.lists(invoice.address())) return;
        list_.add(invoice.address(),
                  {short_date(wanted_.date(invoice)).c_str(), wanted_.number(invoice).c_str(),
                   wanted_.description(invoice).c_str(), listed_amount(open, wanted_.balance_mask).c_str()});
        ++wanted_.listed;
    }

    Posted& m_;
    const Payments& p_;
    OpenDocuments& wanted_;
    const LineEffects lines_;
    PickList list_;
};

}  // namespace

// The list comes back line after line until the money is spent, the clerk leaves it, or it held a single invoice.
void PayingDocument::pick_invoices(u16 line)
{
    const Payments p = columns();
    for (bool is_first = true;; is_first = false) {
        OpenDocuments wanted = open_documents();
        const Record name(rcredf(dbcur, rlget(nullptr, pmt.p_NM, 0), gbl->namefile[dbcur]));
        if (name) wanted.name = name->MMD_RCD->RCD_mlDMA;
        if (name && !rlget(name, p.pays_purchases ? rec::name::customer : rec::name::vendor, 0)) wanted.other_kind = 0;
        const Invoice invoice = read_invoice(*this, name ? OpenList(*this, p, wanted).choice() : 0);
        if (!wanted.listed && is_first) message(MSGF_NOTE, "No unpaid invoices");
        // What was left for the next one gives way to it.
        if (invoice && !is_first && !was_proposed(p.amounts, line)) make_room(p.run, line);
        const u16 last = invoice ? place(invoice, line, true) : u16(0);
        if (!last) {  // what stood there was only looked at
            const Invoice before = read_invoice(*this, rlget(nullptr, p.documents, line));
            set_line(p.documents, line, before ? wanted.number_on_line(before).c_str() : "");
            break;
        }
        line = u16(last + 1);
        if (wanted.listed < 2 || line > most_payment_lines || is_spent()) break;
        redisplay();
    }
    go_to(pws, p.documents, std::min(line, most_payment_lines));
    balance();
}

void PayingDocument::pay_each(const std::vector<DMA>& documents)
{
    const Payments p = columns();
    u16 line = 1;
    for (const DMA address : std::views::reverse(documents)) {
        if (line > most_payment_lines || is_on_lines(p, address)) continue;  // a credit, with its invoice
        if (const u16 last = place(read_invoice(*this, address), line, true)) line = u16(last + 1);
    }
    go_to(pws, p.documents, std::min(line, most_payment_lines));
    balance();
}

}  // namespace trade
