// Purchase invoices on their way into the books.
#include "bills.h"
#include "billed.h"
#include "orders.h"
#include "plain_text.h"
#include "payments.h"
#include "rec/doc.h"
#include "rec/name.h"
#include "rec/pi.h"
#include <sstream>

namespace trade
{

// What goes back to the vendor leaves the stock at what he gives for it, and what he gives away comes in for nothing.
static void take_cost(Goods& goods, i64 amount, DMA bill)
{
    goods.cost = price_of_one(amount, goods.quantity);
    goods.posted = amount;
    goods.as_bought = true;
    goods.come_on = bill;
}

std::string terms_from(const Posted& bill, u16 terms, const Agreed& agreed)
{
    if (const std::string settled = settled_on(bill, terms); !settled.empty()) return settled;
    bill.block.typed_on.reset(terms);
    const int at = document_slots(bill.dbcur, bill.file()).terms;
    const std::string filed = bill.block.record && at ? text_in(bill.block.record, at) : "";
    const bool is_his = !filed.empty() && bill.block.entry && !has_other_name(bill);  // he was lost for a moment
    return is_his || terms_flags(filed.c_str()) & (TERMS_CASH | TERMS_CARD)
               ? filed
               : terms_of(agreed, bill.block.company_defaults);
}

bool post_bought(JournalMap& map, MMD* bill, std::span<BillLine> lines, const std::vector<Goods>& before,
                 const GL& centres)
{
    std::vector<Goods> now;
    u16 number = 0;
    for (BillLine& line : lines) {
        ++number;
        take_cost(line.goods, line.amount, bill->MMD_RCD->RCD_mlDMA);
        line.goods.is_used = is_bought_for_use(get_thread_dbcur(), line.goods, line.account.gl);
        now.push_back(line.goods);
        if (must_be_posted(bill, number, line.amount, line.account))
            map.add(bill, rec::item_pi::line, number, line.amount, with_centres(centres, line.account));
    }
    if (!exchange_goods(before, now)) return false;
    store_goods(bill, received_slots, now);
    return true;
}

std::vector<Goods> goods_bought(const Filed& filed)
{
    std::vector<Goods> goods = goods_on(filed.document, received_slots);
    for (u16 line = 1; line <= goods.size(); ++line) {
        Goods& own = goods[line - 1u];
        take_cost(own, posted_amount(filed, rec::item_pi::line, line), filed.document->MMD_RCD->RCD_mlDMA);
        own.is_used = was_bought_for_use(get_thread_dbcur(), own, account_posted(filed, rec::item_pi::line, line).gl);
    }
    return goods;
}

u16 settle_bill(MMD* bill, const term_struct& terms, u16 day, i64 total, i64 paid_by_others)
{
    uchar date[12];
    stodt2000(day, date);
    fixput<u16>(bill, rec::item_pi::due, dttos(get_duedate(&terms, date)));
    const i64 paid = paid_by_others + (terms.terms_flags & TERMS_CASH ? total : 0);
    fixput<i64>(bill, rec::item_pi::paid, paid);
    const u16 others = fixget<u16>(bill, rec::item_pi::status) & u16(~rec::doc::f_paid);
    fixput<u16>(bill, rec::item_pi::status, u16(others | (paid == total ? rec::doc::f_paid : 0)));
    return u16(TJ_ORDINARY | (paid == total ? TJ_PAID : 0));
}

PickList list_of_bills(PWS* pws)
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"Invoice", COL_ID, 80},
                          {"Name", COL_TEXT, 160},
                          {"Description", COL_TEXT, 180},
                          {"", COL_TEXT, 56},
                          {"Amount", COL_MONEY, 100}});
}

void list_bill(const Posted& m, PickList& list, DMA address, const Filed& filed, const ListedBill& bill)
{
    const std::string whom = filed.entry ? linked_name(m.dbcur, filed.entry, rec::tj::name) : "",
                      amount = m.kind.status.of(filed.document) & STATUS_VOID ? "VOID" : listed_amount(bill.total);
    list.add(address, {short_date(m.date_of(filed)).c_str(), bill.number.c_str(), whom.c_str(), bill.words.c_str(),
                       bill.is_settled ? "PAID" : "OPEN", amount.c_str()});
}

bool bears_number(u16 dbcur, MMD* bill, const std::string& number)
{
    const auto plain = [](const std::string& text) { return capitals(without_blanks(text)); };
    const std::string wanted = plain(number);
    if (wanted.size() < 20) return true;
    return bill && std::ranges::any_of(texts_in(bill, document_slots(dbcur, rec::pi::file).their_number),
                                       [&](const std::string& own) { return plain(own) == wanted; });
}

std::string same_bill(u16 dbcur, ctext number, DMA vendor, DMA own)
{
    const std::string typed(number.line());
    if (typed.empty() || !vendor) return {};
    const auto is_his = [=](DMA address) {
        const Record entry(rcredf(dbcur, address, gbl->tjfile[dbcur]));
        return entry && rlget(entry, rec::tj::name, 1) == vendor;
    };
    for (Walk same(dbcur, gbl->piix4[dbcur], ctext(typed.c_str())); const DMA at : same) {
        const Record other(at == own ? nullptr : rcredf(dbcur, at, gbl->pifile[dbcur]));
        if (!other || fixget<u16>(other, rec::pi::status) & (rec::doc::f_void | rec::doc::f_memo)) continue;
        if (!bears_number(dbcur, other, typed)) continue;
        if (!std::ranges::any_of(entries_for(dbcur, other, vendor), is_his)) continue;
        return "Invoice " + typed + " of this vendor is on file already: " + text_in(other, rec::pi::number);
    }
    return {};
}

bool warn_of_same_bill(u16 dbcur, ctext number, DMA vendor, DMA own)
{
    const std::string same = same_bill(dbcur, number, vendor, own);
    if (!same.empty()) message(MSGF_TIMED, same.c_str());
    return !same.empty();
}

bool refuses_same_bill(const Posted& bill, const BillHead& head, ctext verb)
{
    std::istringstream numbers(on_screen(head.number) ? text_in(nullptr, head.number) : "");
    for (std::string number; std::getline(numbers, number, ',');)
        for (u16 line = 1; line <= rllin(nullptr, head.vendors); ++line) {
            const std::string same = same_bill(bill.dbcur, without_blanks(number).c_str(),
                                               rlget(nullptr, head.vendors, line), bill.block.address);
            if (!same.empty()) return !user_agrees((same + " - " + std::string(verb.line()) + " anyway").c_str());
        }
    return false;
}

bool refuses_to_bill_twice(const Posted& bill, const BillHead& head)
{
    const std::bitset<512>& typed = bill.block.typed_on;
    if (bill.block.record && !typed.test(head.number) && !typed.test(head.vendors)) return false;
    if (!refuses_same_bill(bill, head, "file")) return false;
    go_to(bill.pws, head.number);
    return true;
}

// ---- Its head

void enter_vendor_number(Posted& bill, const BillHead& head)
{
    if (!on_screen(head.number) || is_looked_for(bill) || change_refused(bill)) return;
    for (u16 line = 1; line <= rllin(nullptr, head.vendors); ++line)
        if (warn_of_same_bill(bill.dbcur, text_of(head.number), rlget(nullptr, head.vendors, line), bill.block.address))
            return;
}

bool follow_hold(Posted& bill, const BillHead& head, u16 line, DMA left)
{
    const DMA now = rlget(nullptr, head.vendors, line);
    if (now == left) return true;
    bool others = false;
    for (u16 other = 1; other <= rllin(nullptr, head.vendors); ++other)
        others |= other != line && is_on_hold(bill.dbcur, rlget(nullptr, head.vendors, other));
    u32 letters = typed_status(bill);
    if (!others && is_on_hold(bill.dbcur, left)) letters &= ~u32(rec::pi::f_hold);
    const bool asks = !(letters & rec::pi::f_hold) && is_on_hold(bill.dbcur, now);
    const bool agrees = !asks || user_agrees(
                                     "?All invoices for this vendor will be flagged 'Hold for\xFE"
                                     "authorization'. Continue with this vendor");
    if (asks && agrees) letters |= rec::pi::f_hold;
    if (letters != typed_status(bill)) set(bill.pmt.p_FL, letters ? ctext(flagtb(letters)) : "");
    return agrees;
}

}  // namespace trade
