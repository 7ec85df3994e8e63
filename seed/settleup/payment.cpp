// Paying one grower or landlord: his statement, the check for it, and what he owes us taken off that. All of it is
// written together, or nothing: a run that is broken off goes on with those who have nothing yet.
#include <cmath>
#include "settleup.h"
#include "expects.h"
#include "../../document/making.h"
#include "../../document/unit_prices.h"
#include "../../trade/payments.h"
#include "../../trade/seed/seed_lines.h"
#include "rec/cd.h"
#include "rec/payreq.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace settleup
{

using namespace document;
using trade::Invoice;
namespace po = rec::seed_po;
namespace pi = rec::seed_pi;
namespace pr = rec::payreq;
namespace cd = rec::cd;

static constexpr Place checks{&GBL::cdfile, &GBL::cdix1, cd::number, "cd", "no"};

// ---- The check

namespace
{

struct Applied {  // of an invoice that he owes, or of a statement by which he had too much
    Invoice invoice;
    i64 cents;
};

i64 open_of(const Invoice& invoice) { return invoice.total() - invoice.paid(); }
i64 owed_on(const Invoice& invoice) { return invoice.purchase ? -open_of(invoice) : open_of(invoice); }

// What was chosen. Credits come on top; invoices are settled as far as that reaches: nobody gets a check for less than
// nothing.
bool take_applied(u16 dbcur, MMD* request, i64 owes, std::vector<Applied>& all)
{
    for (const bool credits : {true, false})
        for (u16 line = 1; line <= rllin(request, pr::documents); ++line) {
            const DMA address = rlget(request, pr::documents, line);
            const i64 chosen = s8btd(fdget(request, pr::doc_open, line));
            if (!address || !chosen || (chosen < 0) != credits) continue;
            Invoice invoice = trade::read_invoice(dbcur, address);
            if (!invoice || invoice.is_void()) continue;
            const i64 open = owed_on(invoice),
                      cents = credits ? std::clamp<i64>(open, chosen, 0) : std::min({chosen, open, owes});
            if (credits ? !cents : cents <= 0) continue;
            invoice.record.reset(rcredl(dbcur, address));
            if (invoice.record) invoice.entry.reset(rcredl(dbcur, rlget(invoice.record, POSTED_ENTRIES, 1)));
            if (!invoice) {
                tell_not_filed(krt_locked_by());
                return false;
            }
            owes -= cents;
            all.push_back({std::move(invoice), cents});
        }
    return true;
}

bool mark_paid(u16 dbcur, Invoice& invoice, i64 cents, DMA check)
{
    if (check) rladdb(invoice.record, invoice.payments(), 1, check);
    fixput<i64>(invoice.record, invoice.at->paid, invoice.paid() + cents);
    if (const i64 open = open_of(invoice); !open || (!invoice.purchase && (open < 0) != (invoice.total() < 0))) {
        fixput<u16>(invoice.record, invoice.at->status, u16(invoice.flags() | pi::f_paid));
        fixput<u16>(invoice.entry, rec::tj::flags, u16(fixget<u16>(invoice.entry, rec::tj::flags) | TJ_PAID));
    }
    return rcwrt(dbcur, invoice.entry) && rcwrt(dbcur, invoice.record);
}

bool take_over_payments(u16 dbcur, DMA address, Made& made)
{
    Record old;
    if (!hold_other(dbcur, address, old) || !old) return false;
    Invoice statement = trade::read_invoice(dbcur, made.statement);
    for (u16 n = rllin(old, pi::payments); n; --n) {
        const DMA payer = rlget(old, pi::payments, n);
        Record payment;
        if (!hold_other(dbcur, payer, payment)) return false;
        for (u16 line = 1; payment && line <= rllin(payment, cd::document); ++line)
            if (rlget(payment, cd::document, line) == address) rlput(payment, cd::document, line, made.statement);
        if (payment && !rcwrt(dbcur, payment)) return false;
        rladdb(statement.record, pi::payments, 1, payer);
    }
    const i64 cents = fixget<i64>(old, pi::paid);
    empty_relation(old, pi::payments);
    fixput<i64>(old, pi::paid, 0);
    fixput<u16>(old, pi::status, u16(fixget<u16>(old, pi::status) & ~pi::f_paid));
    made.had += cents;
    return rcwrt(dbcur, old) && mark_paid(dbcur, statement, cents, 0);
}

// His checks for void statements pay the new ones. Who has several parts of a crop has a statement for each: the largest
// payment goes where most is missing, or one would be paid twice and another one stay open.
bool take_over_payments(const Payment& p, std::span<Made> made)
{
    const DMA contract = p.contract->MMD_RCD->RCD_mlDMA, receiver = p.receiver ? p.receiver->MMD_RCD->RCD_mlDMA : 0;
    std::vector<DMA> old = void_but_paid(p.dbcur, contract, p.payee.name, receiver);
    const auto paid = [&](DMA address) { return fixget<i64>(Record(rcred(p.dbcur, address)), pi::paid); };
    std::ranges::stable_sort(old, std::ranges::greater{}, paid);
    return std::ranges::all_of(old, [&](DMA address) {
        Made& neediest = *std::ranges::max_element(made, {}, [](const Made& one) { return one.owes - one.had; });
        return take_over_payments(p.dbcur, address, neediest);
    });
}

// Each bank account numbers its own checks: the counter that stands at this number goes on behind it.
void move_series(u16 dbcur, const std::string& number)
{
    uchar next[102];
    for (int series = 0; series <= 9; ++series)
        if (GetModscreenCounter(dbcur, "cd", "no", series, next, 99)[0] && !cmpb(next, number.c_str()))
            return void(PutModscreenCounter(dbcur, "cd", "no", series, incdoc(next)));
}

struct CheckHead {
    std::string number;  // wished; empty: the next one
    u16 day;
    bool shows_contract;
};

// "Contract: G601, Valley Green" becomes "Contract: G601": the stub says the rest.
std::string contract_of(const std::string& text)
{
    return text.find("Receiver:") == text.npos ? text.substr(0, text.find(',')) : text;
}

std::string write_check(const Payment& p, const Made& made, const CheckHead& head)
{
    std::vector<Applied> applied;
    const i64 owes = made.owes - made.had;
    if (!take_applied(p.dbcur, p.request, owes, applied)) return {};
    Invoice statement = trade::read_invoice(p.dbcur, made.statement);
    Making making(p.dbcur, checks);
    MMD* const check = making.record();
    fdput(check, cd::description, 1, made.title.c_str());
    rlput(check, cd::document, 1, made.statement);
    JournalMap map;
    std::vector<FundedLine> funded{{made.account, owes, {}, 0, made.statement}};
    map.add(check, cd::line, 1, owes, made.account);
    u16 line = 1;
    for (const Applied& one : applied) {
        rlput(check, cd::document, ++line, one.invoice.address());
        fdput(check, cd::description, line,
              ((one.invoice.purchase ? "Statement " : "Invoice ") + one.invoice.number()).c_str());
        const GL account = account_owed_on(one.invoice);
        map.add(check, cd::line, line, -one.cents, account);
        funded.push_back({account, -one.cents, {}, 0, one.invoice.address()});
    }
    if (head.shows_contract) fdput(check, cd::description, ++line, contract_of(made.text).c_str());
    map.add(check, cd::cash_line, 1, -map.sum(), block().account[cash]);
    if (keeps_funds(block().company)) add_fund_lines(p.dbcur, map, funded, block().account[cash]);
    if (!making.post(map, {p.dbcur, head.day, TJ_CHECK, p.payee.name, 0}) || !making.keep(head.number.c_str()))
        return {};
    for (Applied& one : applied)
        if (!mark_paid(p.dbcur, one.invoice, one.invoice.purchase ? -one.cents : one.cents, making.address()))
            return {};
    if (!statement || !mark_paid(p.dbcur, statement, owes, making.address())) return {};
    move_series(p.dbcur, making.number());
    return making.number();
}

// ---- What both payments begin with

bool is_indirt() { return IsScreenName(0, "INDIRT"); }

// Two stations that pay the same crop would both make a statement; so the contract is held first, and asked then.
class Held
{
public:
    Held(u16 dbcur, MMD* request, DMA contract, DMA receiver)
    {
        const Touched::List list = [&](Touched& t) {
            t.address(contract);
            t.address(receiver);
            for (const u16 relation : {pr::variety, pr::lot, pr::documents}) t.relation(request, relation);
            if (const Record its(rcredf(dbcur, contract, po::file)); its && !receiver)
                for (const seed::GrowersStatement& one : seed::statements_on(dbcur, its, rlget(request, pr::payee, 1)))
                    t.relation(Record(rcred(dbcur, one.address)), pi::lot);
            for (const DMA one : void_but_paid(dbcur, contract, rlget(request, pr::payee, 1), receiver)) {
                t.address(one);
                t.relation(Record(rcred(dbcur, one)), pi::payments);
            }
        };
        if (!touched_.hold(dbcur, list)) return;
        for (Record& record : touched_.records()) {
            const DMA address = record ? record->MMD_RCD->RCD_mlDMA : 0;
            if (address && address == contract) this->contract = std::move(record);
            if (address && address == receiver) this->receiver = std::move(record);
        }
        is_held = true;
    }
    Record contract, receiver;
    bool is_held = false;

private:
    Touched touched_;
};

bool may_pay(PWS* pws)
{
    if (priv_ok(rights::receipts.area, rights::receipts.function, RIGHT_ADD)) return true;
    pws->G_control |= GC_LEAVE;
    pws->G_1control |= GC1_START_REFUSED;
    return false;
}

u16 failed(const char* text, u16 code)
{
    message(MSGF_LOG, text);
    return code;
}

// Who has had more than his crop is worth gets no check: his statement stays open, as what he owes.
bool needs_check(const Made& made) { return made.owes > made.had; }

bool close_empty(u16 dbcur, const Made& made)
{
    if (made.owes || made.had) return true;
    Invoice statement = trade::read_invoice(dbcur, made.statement);
    return statement && mark_paid(dbcur, statement, 0, 0);
}

constexpr u16 first_check = 41;  // on the screen of later payments; from there on they are numbered

u16 prompt_day(u16 number) { return dttos(text_of(number)); }

// The first and the last paper of a run, for who prints them.
void note(uchar* first, uchar* last, int size, const std::string& number)
{
    if (!first[0]) cpn(number.c_str(), first, size);
    cpn(number.c_str(), last, size);
}

// All papers of one payee. They are known only when they are on file: a refused payment leaves no numbers behind.
class Papers
{
public:
    Made state(const Payment& p)
    {
        const Made made = make_statement(p);
        if (made.statement) statements_.push_back(made.number);
        return made;
    }
    bool pay(const Payment& p, const Made& made, const CheckHead& head)
    {
        checks_.push_back(write_check(p, made, head));
        return !checks_.back().empty();
    }
    // Locks end with it, too, also where nothing was written.
    u16 finish(PWS* pws, u16 result) const
    {
        if (result || !commits()) {
            krt_rollback();
            return result ? result : not_filed;
        }
        for (const std::string& number : statements_) note(block().first_statement, block().last_statement, 39, number);
        for (const std::string& number : checks_) note(pws->s_hot_print, pws->e_hot_print, 99, number);
        return 0;
    }
    std::string last_check() const { return checks_.empty() ? "" : checks_.back(); }

private:
    std::vector<std::string> statements_;
    std::vector<std::string> checks_;
};

// Each run of later payments goes on behind its last check, and so do the screens that begin one.
void number_next(u16 dbcur, const std::string& check)
{
    uchar next[102];
    if (GetModscreenCounter(dbcur, "grwrstmt", "cn", 0, next, 99)[0]) {
        incdoc(cpn(check.c_str(), next, 99));
        for (const char* const screen : {"grwrstmt", "indirt"}) PutModscreenCounter(dbcur, screen, "cn", 0, next);
    }
}

// ---- The harvest advance of one receiver

bool advance(const Held& held, const Payment& payment, std::span<const Payee> parts, u16 check_prompt, Papers& papers)
{
    constexpr u16 advanced = rec::process::f_closed | rec::process::f_advanced | rec::process::f_paid;
    const OnePiece paying;
    Payment p = payment;
    std::vector<Made> all;
    for (const Payee& part : parts) {
        p.payee = part;
        all.push_back(papers.state(p));
        if (!all.back().statement) return false;
    }
    if (!take_over_payments(p, all)) return false;
    i64 due = 0;  // his shares may have changed since: what one part has had too much, the others lack
    for (const Made& one : all) due += one.owes - one.had;
    for (size_t i = 0; i < all.size(); ++i) {
        all[i].had = std::max(all[i].had, all[i].owes - due);
        if (!QuenvaleClient("HALSTRO") || p.deferred || !needs_check(all[i])) continue;
        due -= all[i].owes - all[i].had;
        p.payee = parts[i];
        const u16 typed = prompt_day(check_prompt);
        const std::string number = reinterpret_cast<const char*>(block().next_check);
        if (!papers.pay(p, all[i], {number, typed ? typed : all[i].day, true})) return false;
    }
    const u16 status = fixget<u16>(held.receiver, rec::process::status);
    fixput<u16>(held.receiver, rec::process::status, u16(status | advanced));
    return rcwrt(payment.dbcur, held.receiver) != 0;
}

// ---- Later advances, and the settlement

bool settle(const Payment& p, Papers& papers)
{
    const OnePiece paying;
    Made made = papers.state(p);
    if (!made.statement || !take_over_payments(p, std::span(&made, 1))) return false;
    if (made.held_back) {
        Payment later = p;
        later.paid_back = made.held_back;
        if (!papers.state(later).statement) return false;
    }
    if (!needs_check(made)) return close_empty(p.dbcur, made);
    if (p.deferred || !block().writes_checks) return true;
    const u16 typed = prompt_day(p.on_indirt ? 45 : 40);
    if (!papers.pay(p, made, {text_in(nullptr, first_check), typed ? typed : made.day, false})) return false;
    number_next(p.dbcur, papers.last_check());
    return true;
}

}  // namespace

u16 advance_harvest(u16 kind, bool deferred, const StillDue& is_still_due)
{
    PWS* const pws = krt_pws();
    const u16 dbcur = pws->G_dbapl;
    MMD* const request = block().request;
    if (!may_pay(pws)) return 1;
    const DMA receiver = request ? rlget(request, pr::receiver, 1) : 0;
    const Record first(rcredf(dbcur, receiver, rec::process::file));
    if (!first) return failed("Can't read process record in PAY_HARVEST_ADVANCE", 2);
    const DMA asked = rlget(request, pr::contract, 1),  // it may have brought seed for several
        contract = asked ? asked : rlget(first, rec::process::contract, 1), name = rlget(request, pr::payee, 1);
    if (!Record(rcredf(dbcur, contract, po::file)))
        return failed("Can't read contract PO record in PAY_HARVEST_ADVANCE", 3);
    const u16 invoice_prompt = is_indirt() ? 44 : 39, check_prompt = is_indirt() ? 45 : 40;
    if (is_blank(text_of(invoice_prompt))) set(invoice_prompt, text_of(check_prompt));
    Papers papers;
    const auto pay = [&]() -> u16 {
        const Held held(dbcur, request, contract, receiver);
        if (!held.is_held || !held.contract || !held.receiver) return not_filed;
        if (is_paid(dbcur, seed::HadOn(dbcur, held.contract), held.contract, name, kind, receiver)) return was_paid;
        if (is_still_due && !is_still_due()) return has_changed;
        const std::vector<Payee> parts = parts_of_payee(held.contract, name, "PAY_HARVEST_ADVANCE");
        if (parts.empty()) return 4;
        const Payment p{dbcur, kind, deferred, is_indirt(), held.contract, held.receiver, request, {}};
        return advance(held, p, parts, check_prompt, papers) ? u16(0) : not_filed;
    };
    const u16 result = papers.finish(pws, pay());
    if (const std::string check = papers.last_check(); !result && !check.empty())
        incdoc(cpn(check.c_str(), block().next_check, 39));
    return result;
}

u16 pay_progress(u16 kind, bool deferred, const StillDue& is_still_due)
{
    PWS* const pws = krt_pws();
    const u16 dbcur = pws->G_dbapl;
    MMD* const request = block().request;
    if (!may_pay(pws)) return 1;
    const DMA contract = request ? rlget(request, pr::contract, 1) : 0,
              name = request ? rlget(request, pr::payee, 1) : 0;
    if (!Record(rcredf(dbcur, contract, po::file))) return failed("Can't read contract PO record in PAY_2_PROGRESS", 2);
    if (!name) return failed("Can't read grower/landlord name in PAY_2_PROGRESS", 3);
    Papers papers;
    const auto pay = [&]() -> u16 {
        const Held held(dbcur, request, contract, 0);
        if (!held.is_held || !held.contract) return not_filed;
        std::vector<Payee> parts = parts_of_payee(held.contract, name, "PAY_2_PROGRESS");
        if (parts.empty()) return 3;
        for (size_t i = 1; i < parts.size(); ++i) parts[0].of.push_back(parts[i].of[0]);  // all of his in one check
        const bool is_member = parts[0].is(po::f_member);
        if ((kind == members_settlement && !is_member) || (kind == others_settlement && is_member)) return 0;
        if (is_paid(dbcur, seed::HadOn(dbcur, held.contract), held.contract, name, kind, 0)) return was_paid;
        if (is_still_due && !is_still_due()) return has_changed;
        const Payment p{dbcur, kind, deferred, is_indirt(), held.contract, nullptr, request, parts[0]};
        return settle(p, papers) ? u16(0) : not_filed;
    };
    if (const u16 result = papers.finish(pws, pay())) return result;
    uchar next[102];
    const std::string check = papers.last_check();
    if (!check.empty() && on_screen(first_check) && !is_blank(text_of(first_check)))
        set(first_check, incdoc(cpn(check.c_str(), next, 99)));
    return 0;
}

u16 pay_harvest_advance(u16 kind, u16 defer) { return advance_harvest(kind, defer != 0, {}); }
u16 pay_2_progress(u16 kind, u16 defer) { return pay_progress(kind, defer != 0, {}); }

}  // namespace settleup
