// What is put by for layaways, and receipts that programs write for it.
#include <set>
#include "paid_documents.h"
#include "put_by.h"
#include "invoices.h"
#include "../document/links.h"
#include "rec/company.h"
#include "rec/cr.h"
#include "rec/gl.h"
#include "rec/item_si.h"
#include "rec/tj.h"

namespace trade
{

static void add_to(std::vector<TMS_line>& sums, const GL& account, i64 cents)
{
    for (TMS_line& sum : sums)
        if (!std::memcmp(&sum.account, &account, sizeof account)) {
            sum.amount += cents;
            return;
        }
    sums.push_back({cents, account});
}

// Another account may be used for such money by now.
bool was_put_by(u16 dbcur, MMD* invoice, MMD* receipt, DMA account, DMA layaway)
{
    const bool is_receivable = account_type(dbcur, account) & rec::gl::f_receivable;
    return account == layaway || (!is_receivable && all_lines_paid(invoice, receipt));
}

// A receipt may also pay other layaways: theirs stays where it is.
std::vector<TMS_line> put_by(u16 dbcur, MMD* invoice, DMA layaway)
{
    std::set<DMA> counted;
    std::vector<TMS_line> sums;
    for (u16 k = 1; k <= rllin(invoice, rec::item_si::payments); ++k) {
        const DMA address = rlget(invoice, rec::item_si::payments, k);
        const Record payer(counted.insert(address).second ? rcred(dbcur, address) : nullptr);  // checks give it back
        const Record entry = payer ? entry_of(dbcur, payer) : Record();
        for (u16 line = 1; entry && line <= rllin(payer, rec::cr::document); ++line) {
            const u16 number = u16(std::max<i16>(sbtos(fdget(payer, rec::cr::line, line)), 0));
            if (!number || rlget(payer, rec::cr::document, line) != invoice->MMD_RCD->RCD_mlDMA) continue;
            GL account{};
            uchar text[101];
            trnaccount(entry, number, &account, text, 100, nullptr, 0);
            if (was_put_by(dbcur, invoice, payer, account.gl, layaway))
                add_to(sums, account, -s8btd(fdget(entry, rec::tj::amount, number)));
        }
    }
    return sums;
}

std::vector<TMS_line> added_lines(JournalMap& map, u16 behind)
{
    std::vector<TMS_line> added;
    for (u16 line = u16(behind + 1), end = map.add(0, {}); line < end; ++line) added.push_back(map.line(line));
    return added;
}

std::vector<TMS_line> fund_lines(Posted& m, DMA invoice, const TMS_line& from, const GL& to)
{
    JournalMap map;
    add_fund_lines(m, map, {{from.account, from.amount, {}, 0, invoice}}, to);
    return added_lines(map, 0);
}

void append(MMD* entry, const TMS_line& line)
{
    const u16 number = u16(fdlin(entry, rec::tj::amount) + 1);
    fdput(entry, rec::tj::amount, number, std::to_string(line.amount).c_str());
    PutRelGL(0, entry, rec::tj::account, number, &line.account);
}

// The deposit stays in the till, at the bank and with the cards that took it, wherever today's money goes. So does what
// came by card and was given back in cash.
Deposit deposit_on(u16 dbcur, const Filed& layaway, const GL& usual)
{
    Deposit d{rlget(layaway.entry, rec::tj::name, 0),
              fixget<u16>(layaway.entry, rec::tj::date),
              document::posted_amount(layaway, rec::item_si::cash_line, 1),
              {}};
    const Record entry = entry_of(dbcur, layaway.document, 2);
    bool is_put_by = !d.cents;
    for (u16 line = 1; entry && line <= fdlin(entry, rec::tj::amount); ++line) {
        GL account{};
        uchar text[101];
        trnaccount(entry, line, &account, text, 100, nullptr, 0);
        const i64 cents = s8btd(fdget(entry, rec::tj::amount, line));
        if (!is_put_by && cents == -d.cents)
            is_put_by = true;
        else if (account.gl && cents)
            add_to(d.money, account, cents);
    }
    std::erase_if(d.money, [](const TMS_line& sum) { return !sum.amount; });
    if (d.cents && (!is_put_by || d.money.empty())) d.money = {{d.cents, usual}};
    return d;
}

bool file_deposit(Posted& m, MMD* invoice, const Deposit& d, const GL& waits_on)
{
    const DMA address = invoice->MMD_RCD->RCD_mlDMA;
    std::vector<TMS_line> money = d.money;
    for (const TMS_line& one : d.money)
        for (const TMS_line& share : fund_lines(m, address, {-one.amount, waits_on}, one.account))
            money.push_back(share);
    const DMA receipt = file_receipt(m.dbcur, {d.name,
                                               d.day,
                                               "Payment on layaway invoice #" + text_in(invoice, rec::item_si::number),
                                               {{-d.cents, waits_on}},
                                               money,
                                               address});
    if (receipt) rladdb(invoice, rec::item_si::payments, 1, receipt);
    return receipt != 0;
}

bool move_money_put_by(Posted& m, bool is_given_up)
{
    const Invoice layaway = read_invoice(m.dbcur, m.block.address);
    if (!layaway || !layaway.is_layaway()) return true;
    const DMA waits_on = company_account(m.block.company_defaults, rec::company::l_layaway).gl,
              now_on = is_given_up ? layaway.account().gl : waits_on;
    for (u16 n = 1; now_on && n <= rllin(layaway.record, layaway.payments()); ++n) {
        const Record payer(rcred(m.dbcur, rlget(layaway.record, layaway.payments(), n)));
        Record entry;
        if (payer && !hold_other(m.dbcur, rlget(payer, rec::cr::journal, 1), entry)) return false;
        for (u16 line = 1; entry && line <= rllin(payer, rec::cr::document); ++line) {
            const u16 number = u16(std::max<i16>(sbtos(fdget(payer, rec::cr::line, line)), 0));
            if (!number || rlget(payer, rec::cr::document, line) != layaway.address()) continue;
            TMS_line sum{-s8btd(fdget(entry, rec::tj::amount, number)), {}};
            uchar text[101];
            trnaccount(entry, number, &sum.account, text, 100, nullptr, 0);
            const bool waits = was_put_by(m.dbcur, layaway.record, payer, sum.account.gl, waits_on);
            if (waits != is_given_up || (!waits && !(account_type(m.dbcur, sum.account.gl) & rec::gl::f_receivable)))
                continue;
            GL now = sum.account;
            now.gl = now_on;
            rlput(entry, rec::tj::account, number, now_on);
            for (const TMS_line& share : fund_lines(m, layaway.address(), sum, now)) append(entry, share);
            trnpost(m.dbcur, entry);
        }
    }
    return true;
}

DMA file_receipt(u16 dbcur, const OwnReceipt& r)
{
    const NumberingLock numbers(dbcur, gbl->crfile[dbcur]);
    uchar number[102] = {};
    next_number(dbcur, {"cr", "no"}, number, 99);
    make_unique(dbcur, gbl->crix1[dbcur], 0, number);
    Record receipt(rcalc(dbcur, gbl->crfile[dbcur]));
    fdput(receipt, rec::cr::number, 0, number);
    JournalMap map;
    for (const TMS_line& own : r.lines) {
        const u16 line = map.add(own.amount, own.account);
        if (line % 2) fdput(receipt, rec::cr::description, line, r.words.c_str());
        fdput(receipt, rec::cr::line, line, std::to_string(line).c_str());
    }
    if (!r.money.empty()) fdput(receipt, rec::cr::cash_line, 0, std::to_string(r.lines.size() + 1).c_str());
    for (const std::vector<TMS_line>* more : {&r.money, &r.shares})
        for (const TMS_line& own : *more) map.add(own.amount, own.account);
    const u16 pays = r.money.empty() ? u16(r.lines.size() + 1) : u16(1);  // without money, a line that only names it
    rlput(receipt, rec::cr::document, pays, r.invoice);
    const DMA address = rcwrt(dbcur, receipt);
    const DMA entry = address ? map.file({dbcur, r.day, TJ_RECEIPT, r.name, address}) : 0;
    if (!entry) return 0;
    rlput(receipt, rec::cr::journal, 1, entry);
    PutModscreenCounter(dbcur, "cr", "no", 0, incdoc(number));
    return rcwrt(dbcur, receipt);
}

}  // namespace trade
