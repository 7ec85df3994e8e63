// A layaway is put by until it is paid: its invoice stays out of the books, and what the customer pays stands on the
// layaway account. The receipt that pays the last of it turns it into an ordinary, paid invoice.
#include <set>
#include "priced_lines.h"
#include "receipts.h"
#include "sold.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/item_si.h"

namespace trade::receipts
{

namespace
{

u16 tjfile(const Posted& m) { return gbl->tjfile[m.dbcur]; }

struct Layaway {
    Record invoice, entry;
    GL receivable;

    DMA address() const { return invoice->MMD_RCD->RCD_mlDMA; }
};

void set_amount(MMD* entry, u16 line, i64 amount)
{
    uchar text[32];
    fdput(entry, rec::tj::amount, line, s8dtb(amount, text, 31));
}

u16 line_named(MMD* invoice, int field) { return u16(std::max<i16>(sbtos(fdget(invoice, field, 1)), 0)); }

// What stood apart as deposit is part of what the customer owed. How he gave it, also by card, is the receipt's from
// now on.
bool fold_deposit(Posted& m, Layaway& l)
{
    const u16 apart = line_named(l.invoice, rec::item_si::cash_line),
              total = line_named(l.invoice, rec::item_si::total_line);
    const Deposit deposit = deposit_on(m.dbcur, {l.invoice, l.entry}, Receipt::started()->glcash);
    // Its funds share in what is owed once more, with the costs of the goods.
    for (u16 line = u16(std::max(apart, total) + 1); line <= fdlin(l.entry, rec::tj::amount); ++line)
        set_amount(l.entry, line, 0);
    if (deposit.money.empty()) return true;
    if (deposit.cents) {
        set_amount(l.entry, apart, 0);
        set_amount(l.entry, total, deposit.cents + s8btd(fdget(l.entry, rec::tj::amount, total)));
    }
    for (const int field : {rec::item_si::cash_line, rec::item_si::tender_amount, rec::item_si::tender_kind,
                            rec::item_si::tender_reference, rec::item_si::tender_response})
        fddel(l.invoice, u16(field), 0);
    return file_deposit(m, l.invoice, deposit, Receipt::started()->Rgllay);
}

void forget_layaway_terms(MMD* invoice)
{
    uchar text[101];
    fixput<u16>(invoice, rec::item_si::due, 0);  // it is sold today, and due by its terms
    fixput<u16>(invoice, rec::item_si::status,
                u16(fixget<u16>(invoice, rec::item_si::status) & ~rec::item_si::f_layaway));
    term_struct terms = terms_in(fdget(invoice, rec::item_si::terms, 1));
    terms.terms_flags &= ~TERMS_LAYAWAY;
    fdput(invoice, rec::item_si::terms, 0, cvterms(1, "", &terms, text, sizeof text));
}

// This receipt moves everything that was put by to what the customer owes.
bool move_to_receivables(Posted& m, const Layaway& l)
{
    MMD* const document = m.block.record;
    if (!rcwrt(m.dbcur, document)) return false;
    const Record entry(rcredlf(m.dbcur, rlget(document, rec::cr::journal, 1), tjfile(m)));
    if (!entry) return false;
    // Behind all others, also one that names an invoice or a stack and pays nothing.
    u16 line = u16(1 + std::max({fdlin(document, rec::cr::description), fdlin(document, rec::cr::line),
                                 fdlin(document, rec::cr::disc_line), rllin(document, rec::cr::document),
                                 rllin(document, rec::cr::stack)}));
    const auto move = [&](i64 amount, const GL& account) {
        append(entry, {amount, account});
        fdput(document, rec::cr::line, line++, std::to_string(fdlin(entry, rec::tj::amount)).c_str());
    };
    std::vector<TMS_line> shares;
    for (const TMS_line& sum : put_by(m.dbcur, l.invoice, Receipt::started()->Rgllay.gl)) {
        fdput(document, rec::cr::description, line, closes_layaway);
        move(sum.amount, sum.account);
        move(-sum.amount, l.receivable);
        for (const TMS_line& share : fund_lines(m, l.address(), sum, l.receivable)) shares.push_back(share);
    }
    for (const TMS_line& share : shares) append(entry, share);
    trnpost(m.dbcur, entry);
    return true;
}

// The line of the entry for the sale of a line; what is in a kit is sold on the kit's.
GL sale_of(const Layaway& l, u16 line)
{
    const auto code = [&l](u16 at) { return fdget(l.invoice, rec::item_si::line_code, at)[0]; };
    while (line > 1 && is_kit_part(code(line)) &&
           !account_posted({l.invoice, l.entry}, rec::item_si::income_line, line).gl)
        --line;
    return account_posted({l.invoice, l.entry}, rec::item_si::income_line, line);
}

void post_cost(const Posted& m, Layaway& l, const SalesTerms& terms, u16 line, const Goods& moved)
{
    const Record item(rcredf(m.dbcur, moved.item, gbl->invfile[m.dbcur]));
    const i64 cost = -cents_posted(moved);
    if (!item || !cost) return;
    const GL sale = sale_of(l, line);
    for (const auto& [field, of, amount] :
         {std::tuple{rec::item_si::cost_line, cost_account, cost}, {rec::item_si::stock_line, stock_account, -cost}}) {
        const GL account = terms.masked(account_of_item(item, of, m.block.company_defaults, moved, sale));
        append(l.entry, {amount, account});
        fdput(l.invoice, field, line, std::to_string(fdlin(l.entry, rec::tj::amount)).c_str());
    }
}

// The goods leave at what they cost; they were only spoken for until now.
bool hand_over_goods(const Posted& m, Layaway& l, const std::map<DMA, i64>& spoken_before)
{
    std::vector<Goods> goods = goods_sold(l.invoice);
    if (!exchange_goods({}, goods) || !speak_for(spoken_before, spoken_for(l.invoice))) return false;
    store_goods(l.invoice, sold_slots, goods);
    const DMA buyer = rlget(l.entry, rec::tj::name, 0);
    const Record name(rcredf(m.dbcur, buyer, gbl->namefile[m.dbcur]));
    SalesTerms terms{};
    terms.read(m.dbcur, buyer, name ? linked(m.dbcur, name, rec::name::customer) : Record());
    for (u16 line = 1; line <= goods.size(); ++line)
        if (goods[line - 1u].moves()) post_cost(m, l, terms, line, goods[line - 1u]);
    JournalMap more;
    post_cost_of_sales(more, m.dbcur, goods, [&l](u16 line) { return sale_of(l, line); });
    for (const TMS_line& one : added_lines(more, 0)) append(l.entry, one);
    return true;
}

// From now on its funds have sold it.
void share_among_funds(const Posted& m, const Layaway& l)
{
    JournalMap map;
    const u16 last = fdlin(l.entry, rec::tj::amount);
    for (u16 line = 1; line <= last; ++line) {
        GL account{};
        uchar text[101];
        trnaccount(l.entry, line, &account, text, 100, nullptr, 0);
        map.add(s8btd(fdget(l.entry, rec::tj::amount, line)), account);
    }
    add_fund_lines(m.dbcur, map, m.block.company_defaults, l.invoice);
    for (const TMS_line& share : added_lines(map, last)) append(l.entry, share);
}

bool close_layaway(Posted& m, DMA address)
{
    Layaway l;
    l.invoice.reset(rcredlf(m.dbcur, address, gbl->sifile[m.dbcur]));
    if (l.invoice) l.entry.reset(rcredlf(m.dbcur, rlget(l.invoice, rec::item_si::journal, 1), tjfile(m)));
    if (!l.entry) {
        tell_locked(krt_locked_by());
        return false;
    }
    // What he has put by pays what he owes. Booked to somebody else, he would owe all of it again.
    if (rlget(l.entry, rec::tj::name, 0) != rlget(nullptr, m.pmt.p_NM, 0))
        return !refuse(m, m.pmt.p_NM, "Invoice does not belong to customer");
    l.receivable = Receipt::started()->glar;
    if (const u16 total = line_named(l.invoice, rec::item_si::total_line)) {
        uchar text[101];
        trnaccount(l.entry, total, &l.receivable, text, 100, nullptr, 0);
    }
    if (!fold_deposit(m, l)) return false;
    const std::map<DMA, i64> spoken_before = spoken_for(l.invoice);
    forget_layaway_terms(l.invoice);
    if (!hand_over_goods(m, l, spoken_before)) return false;
    share_among_funds(m, l);
    while (rllin(l.invoice, rec::item_si::journal) > 1) {
        MMD* const deposit = rcredlf(m.dbcur, rlget(l.invoice, rec::item_si::journal, 2), tjfile(m));
        if (!deposit && krt_locked_by()[0]) {
            tell_locked(krt_locked_by());
            return false;
        }
        trndel(m.dbcur, deposit);
        rldel(l.invoice, rec::item_si::journal, 2);
    }
    // An older receipt may have paid ahead what was put by later.
    fixput<u16>(l.entry, rec::tj::date, std::max(dttos(text_of(m.pmt.p_DT)), fixget<u16>(l.entry, rec::tj::date)));
    trnpost(m.dbcur, l.entry);
    return move_to_receivables(m, l) && rcwrt(m.dbcur, l.invoice) != 0;
}

}  // namespace

// Another clerk has taken the last of the money: this would stay put by for nothing.
static bool is_closed_meanwhile(Posted& m, u16 line)
{
    const Prompts& p = Receipt::started()->pmt;
    const DMA account = rlget(nullptr, p.p_IA, line);
    if (!account || account != Receipt::started()->Rgllay.gl || !cents_at(p.p_AM, line)) return false;
    const Record invoice(rcredf(m.dbcur, rlget(nullptr, p.p_SI, line), gbl->sifile[m.dbcur]));
    return invoice && !(fixget<u16>(invoice, rec::item_si::status) & rec::item_si::f_layaway);
}

bool user_hands_over(const Posted& m, const Payments& p)
{
    std::set<DMA> seen;
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line) {
        const DMA address = rlget(nullptr, p.documents, line);
        const Invoice invoice = address && seen.insert(address).second ? read_invoice(m, address) : Invoice();
        const i64 open = invoice && !invoice.purchase && invoice.is_layaway() ? open_amount(m, p, invoice) : 1;
        if (open > 0) continue;
        if (open < 0) {  // it is no sale before it is paid to the cent
            const std::string paid =
                "?More is paid than layaway " + invoice.number() + " comes to, and its goods stay here";
            if (!user_agrees((paid + " - file anyway").c_str())) return false;
            continue;
        }
        const std::vector<Goods> goods = goods_put_by(invoice.record);
        for (const Missing& one : missing_goods({}, goods, stops_at_none()))
            if (!user_agrees(("?" + shortage_of(one) + " - hand over anyway").c_str())) return false;
        if (!user_spends_again({}, goods)) return false;
    }
    return true;
}

bool refuses_closed_layaway(Posted& m)
{
    const u16 documents = Receipt::started()->pmt.p_SI;
    for (u16 line = 1; line <= rllin(nullptr, documents); ++line)
        if (is_closed_meanwhile(m, line))
            return refuse(m, documents, "Invoice is no longer a layaway. Enter it again.", line);
    return false;
}

bool close_layaways(Posted& m)
{
    if (refuses_closed_layaway(m)) return false;
    const u16 documents = Receipt::started()->pmt.p_SI;
    for (u16 line = 1; line <= rllin(nullptr, documents); ++line) {
        const DMA address = rlget(nullptr, documents, line);
        const bool paid = [&] {
            const Record invoice(rcredf(m.dbcur, address, gbl->sifile[m.dbcur]));
            const u16 flags = invoice ? fixget<u16>(invoice, rec::item_si::status) : u16(0);
            return flags & rec::item_si::f_layaway && flags & rec::doc::f_paid && !(flags & rec::doc::f_void);
        }();
        if (paid && !close_layaway(m, address)) return false;
    }
    return true;
}

// Money on the layaway account whose invoice is no layaway any more has been moved on. So it has by a receipt whose own
// money went straight to what the customer owes.
bool closed_a_layaway(const Posted& m)
{
    const Filed filed{m.block.record, m.block.entry};
    for (u16 line = 1; filed.entry && line <= fdlin(filed.document, rec::cr::description); ++line)
        if (text_in(filed.document, rec::cr::description, line) == closes_layaway) return true;
    for (u16 line = 1; filed.entry && line <= rllin(filed.document, rec::cr::document); ++line) {
        const i16 number = sbtos(fdget(filed.document, rec::cr::line, line));
        const DMA account = number > 0 ? rlget(filed.entry, rec::tj::account, u16(number)) : 0;
        if (!account || is_receivable(m, account)) continue;
        const DMA address = rlget(filed.document, rec::cr::document, line);
        const Invoice invoice = read_invoice(m, address);
        if (!invoice && address && account == Receipt::started()->Rgllay.gl) return true;  // it was deleted after that
        if (!invoice || invoice.purchase || invoice.is_layaway()) continue;
        if (was_put_by(m.dbcur, invoice.record, filed.document, account, Receipt::started()->Rgllay.gl)) return true;
    }
    return false;
}

}  // namespace trade::receipts
