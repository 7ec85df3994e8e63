// Typing what a check or receipt pays: the money of its lines, and what is open of the invoices on them.
#include <cmath>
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

// ---- What is open

namespace
{

// How much more of each document is open than it says: what the payment on file gave it is taken back, what the screen
// says is paid.
class MoreOpen
{
public:
    MoreOpen(const Posted& m, const Payments& p) : MoreOpen(m, p, rllin(nullptr, p.documents)) {}
    static MoreOpen on_file(const Posted& m, const Payments& p) { return {m, p, 0}; }
    i64 of(DMA document) const
    {
        const auto found = cents_.find(document);
        return found == cents_.end() ? 0 : found->second;
    }

private:
    MoreOpen(const Posted& m, const Payments& p, u16 shown_lines)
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

i64 open_amount(const Payments& p, const MoreOpen& more, const Invoice& invoice)
{
    return p.due(invoice, invoice.total() - invoice.paid()) + more.of(invoice.address());
}

}  // namespace

i64 open_amount(const Posted& m, const Payments& p, const Invoice& invoice)
{
    return open_amount(p, MoreOpen(m, p), invoice);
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

// Others' payments have covered first what takes no discount.
i64 left_undiscounted(const Posted& m, const Payments& p, const Invoice& invoice, i64 exempt)
{
    const i64 paid = invoice.paid() - p.due(invoice, MoreOpen::on_file(m, p).of(invoice.address()));
    return std::max<i64>(exempt - std::max<i64>(paid, 0), 0);
}

// More money goes back of an invoice than it had got: its check has paid another one, too. Null: it doesn't.
static const char* paid_less(const Payments& p, const MoreOpen& more, const Invoice& invoice)
{
    const i64 total = p.due(invoice, invoice.total()), back = more.of(invoice.address());
    if (!back || (back < 0) != (total < 0)) return nullptr;
    const i64 stays = p.due(invoice, invoice.paid()) - back;
    if (!invoice.paid()) return " was never paid";
    return stays && (stays < 0) != (total < 0) ? " was paid less" : nullptr;
}

// Why an invoice gets too much now. Null: it doesn't, or this document had paid as much before.
static const char* paid_before(const Payments& p, const MoreOpen& more, const Invoice& invoice)
{
    const i64 total = p.due(invoice, invoice.total()), gets = -more.of(invoice.address());
    if (!gets || (gets < 0) != (total < 0)) return nullptr;
    if (invoice.is_void()) return " is void";
    if (invoice.flags() & rec::doc::f_paid) return " is already paid";
    const i64 left = open_amount(p, more, invoice);
    if (!left || (left < 0) == (total < 0)) return nullptr;
    return invoice.paid() ? " is already paid in part" : " comes to less";
}

static bool is_typed_for(const Payments& p, DMA document)  // how much of it is paid
{
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line)
        if (rlget(nullptr, p.documents, line) == document && (was_typed(p.amounts, line) || was_typed(p.nets, line)))
            return true;
    return false;
}

bool refuses_to_pay_again(const Posted& m, const Payments& p, const char* verb, std::string (*number)(const Invoice&),
                          bool asks_of_typed)
{
    const MoreOpen more(m, p);
    std::set<DMA> asked;
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line) {
        const DMA document = rlget(nullptr, p.documents, line);
        if (!document || !asked.insert(document).second) continue;
        const Invoice invoice = read_invoice(m, document);
        const char* paid = invoice ? paid_less(p, more, invoice) : nullptr;
        if (invoice && !paid && (asks_of_typed || !is_typed_for(p, document))) paid = paid_before(p, more, invoice);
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

// Bills are paid with more than he is owed in all: he has the rest on account, as a deposit.
bool refuses_beside_account(const PayingDocument& m, const Payments& p, const char* verb)
{
    constexpr i64 worth_asking = 1000;
    const DMA name = rlget(nullptr, m.pmt.p_NM, 0);
    if (!name || !pays_documents(p)) return false;
    i64 spare = -std::max<i64>(m.balance_of(name), 0);
    const auto is_his = [&](DMA document, DMA account) {
        return account_type(m.dbcur, account) & rec::gl::f_payable &&
               (!document || read_invoice(m, document).name() == name);
    };
    for (u16 line = 1; line <= fdlin(nullptr, p.amounts); ++line)
        if (is_his(rlget(nullptr, p.documents, line), rlget(nullptr, p.accounts, line)))
            spare += worth_of(p.amounts, line);
    const Filed filed{m.block.record, m.block.entry};
    for (u16 line = 1; filed.document && !m.is_void() && line <= fdlin(filed.document, rec::cd::line); ++line)
        if (is_his(rlget(filed.document, rec::cd::document, line), account_posted(filed, rec::cd::line, line).gl))
            spare -= posted_amount(filed, rec::cd::line, line);
    const Record his(spare < worth_asking ? nullptr : rcredf(m.dbcur, name, gbl->namefile[m.dbcur]));
    if (!his) return false;
    const std::string owed = listed_amount(std::max<i64>(m.balance_of(name), 0));
    return !user_agrees(("?" + text_in(his, rec::name::full_name) + " is owed only " +
                         owed.substr(owed.find_first_not_of(' ')) + " - " + verb + " anyway")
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

GL where_owed(const Posted& m, const Payments& p, const GL& usual)
{
    GL account = usual;
    const u32 type = p.pays_purchases ? rec::gl::f_payable : rec::gl::f_receivable;
    each_unpaid(m, p.pays_purchases ? TJ_PURCHASE : TJ_SALES, rlget(nullptr, m.pmt.p_NM, 0),
                [&](const Invoice& invoice) {
                    const GL own = invoice.account();
                    if (account_type(m.dbcur, own.gl) & type && open_amount(m, p, invoice)) account = own;
                    return true;
                });
    return account;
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

void give_account(const Payments& p, u16 line, const Invoice& invoice, const GL& other)
{
    if (rlget(nullptr, p.accounts, line)) return;
    GL account = invoice ? invoice.account() : other;
    if (invoice && invoice.is_layaway()) account = p.layaway_account;
    if (!account.gl) account = other;
    propose_account(p.accounts, line, account);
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

u16 PayingDocument::place_memos(const Invoice& invoice, u16 line)
{
    const Payments p = columns();
    for (const Invoice& memo : memos_to_place(*this, p, invoice, line)) {
        if (rlget(nullptr, p.documents, u16(line + 1)) || refuse_line(*this, p, u16(line + 1))) break;
        make_room(p.run, u16(line + 1));
        if (!place_alone(memo, u16(line + 1))) break;
        note_proposed(p.documents, ++line);
    }
    return line;
}

// The cursor goes on to the next line that waits for an invoice, behind the memos that came along.
static void go_on_behind(const Posted& m, const Payments& p, u16 line)
{
    do ++line;
    while (rlget(nullptr, p.documents, line) && was_proposed(p.documents, line));
    go_to(m.pws, p.documents, line);
}

void drop_companions(const Payments& p, u16 line)
{
    for (const u16 next = u16(line + 1); rlget(nullptr, p.documents, next) && was_proposed(p.documents, next);)
        remove_line(p.run, next);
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

// As the list shows it, and the line: "CN:P201".
static std::string without_mark(std::string number)
{
    for (const std::string_view mark : {"CN:", "SI:", "ARCM:", "ARDM:"})
        if (number.starts_with(mark)) return number.substr(mark.size());
    return number;
}

void PayingDocument::enter_invoice()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return drop_line(line);
    const bool wants_list = pws->G_action == EXIT_CHAR && pws->G_lastkey == KEY_STAR;
    if (!wants_list && !enters_invoice(pws)) return;
    if (wants_list ? !begin_change(*this) : change_refused(*this)) return;
    if (refuse_line(*this, columns(), line)) return;
    uchar typed[32];
    rmvwhite(cpn(pws->G_kout, typed, 29));
    if (wants_list || cmpb(typed, "*") == 0)
        pick_invoices(line);
    else if (!typed[0])
        pay_on_account(line);
    else if (const u16 last = take_number(without_mark(reinterpret_cast<char*>(typed)), line)) {
        if (goes_on(pws)) go_on_behind(*this, columns(), last);
        balance();
    } else {
        rlput(nullptr, columns().documents, line, 0);
        pws->G_control |= GC_STAY;
        hold_refused_entry(pws);
    }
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

// Of what others have paid.
static double rate_taken(const Posted& m, const Invoice& invoice)
{
    i64 paid = 0, discounts = 0;
    std::set<DMA> known{m.block.address};
    for (u16 n = 1; n <= rllin(invoice.record, invoice.payments()); ++n) {
        const DMA address = rlget(invoice.record, invoice.payments(), n);
        const Record payment(address && known.insert(address).second ? rcred(m.dbcur, address) : nullptr);
        if (!payment || fixget<u16>(payment, rec::cd::status) & STATUS_VOID) continue;
        const Record entry = entry_of(m.dbcur, payment);
        for (u16 line = 1; entry && line <= rllin(payment, rec::cd::document); ++line) {
            if (rlget(payment, rec::cd::document, line) != invoice.address()) continue;
            paid += posted_amount({payment, entry}, rec::cd::line, line);
            discounts -= posted_amount({payment, entry}, rec::cd::disc_line, line);
        }
    }
    return paid ? std::clamp(double(discounts) / double(paid), 0., 1.) : 0;
}

// What a memo takes off an invoice is worth what is paid for that. Of one that is paid money can only come back, with the
// discount that it had.
double terms_discount(const Posted& m, const Payments& p, const Invoice& invoice)
{
    const bool is_all_freight = invoice.freight() > 0 && invoice.freight() >= invoice.total();
    if (invoice.flags() & invoice.at->no_discount || is_all_freight) return 0;
    const Invoice corrected = corrected_by(m, invoice);
    const bool stands = corrected && !corrected.is_void();
    if (!stands && invoice.flags() & rec::doc::f_credit_memo) return 0;  // given as it stands, for no invoice
    const Invoice& agreed = stands ? corrected : invoice;
    const bool is_paid = agreed.total() > 0 && agreed.paid() >= agreed.total() && !is_on_lines(p, agreed.address());
    if (is_paid) return rate_taken(m, agreed);
    const i64 freight = stands && agreed.purchase ? std::max<i64>(agreed.freight(), 0) : 0;
    return freight ? rate_today(m, agreed) * (1 - double(freight) / double(agreed.total())) : rate_today(m, agreed);
}

// Discounts that were proposed go by the day on which the money came, also when that is typed last.
void PayingDocument::enter_day()
{
    enter_date(*this);
    const Payments p = columns();
    for (u16 line = 1; !block.record && line <= rllin(nullptr, p.documents); ++line) {
        const Invoice invoice = read_invoice(*this, rlget(nullptr, p.documents, line));
        if (!invoice || invoice.purchase != p.pays_purchases) continue;
        const i64 discount = std::abs(cents_at(p.discounts, line));
        if (terms_discount(*this, p, invoice) == 0 ? discount > let_go : discount == 0) propose_anew(line);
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
          more_(m, p),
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
        const i64 open = open_amount(p_, more_, invoice);
        if (!open || list_.lists(invoice.address())) return;
        list_.add(invoice.address(),
                  {short_date(wanted_.date(invoice)).c_str(), wanted_.number(invoice).c_str(),
                   wanted_.description(invoice).c_str(), listed_amount(open, wanted_.balance_mask).c_str()});
        ++wanted_.listed;
    }

    Posted& m_;
    const Payments& p_;
    OpenDocuments& wanted_;
    const MoreOpen more_;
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

}  // namespace trade
