// Hay that was bought, and the money for it.
#include "hay_audit.h"
#include <sstream>
#include "../../trade/owed_parts.h"
#include "rec/broker_pi.h"
#include "rec/broker_si.h"
#include "rec/bstack.h"
#include "rec/ee.h"
#include "rec/gl.h"
#include "rec/hay_contract.h"
#include "rec/hay_pi.h"
#include "rec/hay_si.h"
#include "rec/name.h"
#include "rec/stack.h"

namespace hay = rec::hay_pi;
namespace broker = rec::broker_pi;

static bool is_brokerage() { return edition() == Edition::brokerage; }
static i64 number_in(MMD* record, int field, u16 line) { return s8btd(fdget(record, field, line)); }

static void each_purchase(const std::function<void(DMA at, MMD* purchase)>& use)
{
    each(rec::pi::file, [&](DMA at, MMD* purchase) {
        if (!is_void(purchase)) use(at, purchase);
    });
}

// ---- Stacks

std::map<DMA, i64> HayAudit::hay_without_purchases(int slot)
{
    const bool counts_bales = slot == rec::stack::bales;
    std::map<DMA, i64> left;
    each(rec::stack::file, [&](DMA at, MMD* stack) { left[at] = fixget<i32>(stack, slot); });
    each_purchase([&](DMA, MMD* purchase) {
        const int field = is_brokerage() ? (counts_bales ? broker::bales : broker::pounds)
                                         : (counts_bales ? hay::bales : hay::pounds);
        for (u16 line = 1; line <= fdlin(purchase, field); ++line) {
            const i64 moved = number_in(purchase, field, line);
            if (is_brokerage()) {
                left[rlget(purchase, broker::header_stack, 1)] -= moved;
            } else {
                left[rlget(purchase, hay::from_stack, line)] += moved;
                left[rlget(purchase, hay::to_stack, line)] -= moved;
            }
        }
    });
    left.erase(0);
    return left;
}

// Which purchases a stack lists, and the deposits on it.
static std::string stack_lists_fault()
{
    Links listed, deposited;
    std::map<DMA, i64> deposits, wanted;
    each_purchase([&](DMA at, MMD* purchase) {
        std::multiset<DMA> named;  // the brokerage lists each line, others each purchase once
        const auto add = [&](u16 relation) {
            for (u16 line = 1; line <= rllin(purchase, relation); ++line)
                if (const DMA stack = rlget(purchase, relation, line); is_brokerage() || !named.contains(stack))
                    named.insert(stack);
        };
        add(is_brokerage() ? broker::stack : hay::from_stack);
        if (!is_brokerage()) add(hay::to_stack);
        for (const DMA stack : named)
            if (stack) listed[stack].insert(at);
    });
    std::string fault = list_fault(rec::stack::file, rec::stack::invoices, listed);
    if (is_brokerage()) return fault;
    each(rec::cr::file, [&](DMA at, MMD* receipt) {
        const Record entry(rcred(0, rlget(receipt, 1, 1)));
        for (u16 line = 1; !is_void(receipt) && line <= rllin(receipt, rec::cr::stack); ++line) {
            const DMA stack = rlget(receipt, rec::cr::stack, line);
            const i16 number = sbtos(fdget(receipt, rec::cr::line, line));
            // What paid an invoice that was deleted since is no deposit until the receipt is filed as one.
            const bool paid =
                rlget(receipt, rec::cr::document, line) || !document::is_blank(fdget(receipt, rec::cr::applied, line));
            if (!stack || paid || number <= 0) continue;
            deposited[stack].insert(at);
            wanted[stack] -= number_in(entry, rec::tj::amount, u16(number));
        }
    });
    each(rec::stack::file, [&](DMA at, MMD* stack) {
        for (u16 line = 1; line <= fdlin(stack, rec::stack::deposit); ++line)
            deposits[at] += number_in(stack, rec::stack::deposit, line);
    });
    return fault + list_fault(rec::stack::file, rec::stack::deposits, deposited) + unlike("deposit", deposits, wanted);
}

// ---- Money

static bool is_payable(MMD* entry, u16 line)
{
    const Record account(rcred(0, rlget(entry, rec::tj::account, line)));
    return account && fixget<u32>(account, rec::gl::type) & rec::gl::f_payable;
}

struct PaidLine {
    DMA name, document;
    i64 cents;  // of the entry
};

// Lines of live checks and receipts on accounts of what is owed to vendors, and whose debt each settles.
static void each_line_to_vendors(const std::function<void(const PaidLine&)>& use)
{
    for (const int file : {rec::cd::file, rec::cr::file})
        each(file, [&](DMA, MMD* payment) {
            const Record entry(rcred(0, rlget(payment, 1, 1)));
            for (u16 line = 1; entry && !is_void(payment) && line <= fdlin(payment, rec::cd::line); ++line) {
                const i16 number = sbtos(fdget(payment, rec::cd::line, line));
                if (number <= 0) continue;
                if (!is_payable(entry, u16(number))) continue;
                const DMA owner = rlget(entry, rec::tj::owner, u16(number));
                use({owner ? owner : rlget(entry, rec::tj::name, 1), rlget(payment, rec::cd::document, line),
                     number_in(entry, rec::tj::amount, u16(number))});
            }
        });
}

// What was paid at once is owed to nobody: whoever pays it again all the same has that money with him.
static bool is_owed(const std::vector<trade::OwedPart>& parts)
{
    return !parts.empty() && is_payable(Record(rcred(0, parts[0].entry)), parts[0].payable);
}

static bool is_owed(DMA document)
{
    const Record purchase(document ? rcred(0, document) : nullptr);
    return purchase && purchase->MMD_RCD->RCD_fl == rec::pi::file && !is_void(purchase) &&
           is_owed(trade::parts_of(get_thread_dbcur(), purchase));
}

std::map<DMA, i64> HayAudit::owed_otherwise()
{
    std::map<DMA, i64> left;
    each(rec::name::file, [&](DMA at, MMD* name) {
        if (const DMA vendor = rlget(name, rec::name::vendor, 1)) left[at] = krt_balance(get_thread_dbcur(), vendor);
    });
    each_purchase([&](DMA, MMD* purchase) {
        for (const trade::OwedPart& part : trade::parts_of(get_thread_dbcur(), purchase))
            if (left.contains(part.name) && is_payable(Record(rcred(0, part.entry)), part.payable))
                left[part.name] += part.owed - part.paid;
    });
    each_line_to_vendors([&](const PaidLine& line) {
        if (left.contains(line.name) && !is_owed(line.document)) left[line.name] -= line.cents;
    });
    return left;
}

std::map<DMA, i64> HayAudit::paid_otherwise()
{
    std::map<DMA, i64> paid;
    each_purchase([&](DMA at, MMD* purchase) {
        if (is_owed(trade::parts_of(get_thread_dbcur(), purchase))) paid[at] = fixget<i64>(purchase, hay::paid);
    });
    each_line_to_vendors([&](const PaidLine& line) {
        if (paid.contains(line.document)) paid[line.document] -= line.cents;
    });
    if (!is_brokerage()) return paid;
    each(rec::item_si::file, [&](DMA at, MMD* sale) { paid[at] = fixget<i64>(sale, rec::broker_si::paid); });
    each_payment([&](DMA, MMD* invoice, i64 cents) {
        if (invoice->MMD_RCD->RCD_fl == rec::item_si::file) paid[invoice->MMD_RCD->RCD_mlDMA] -= cents;
    });
    return paid;
}

std::map<DMA, i64> HayAudit::contracts_otherwise()
{
    std::map<DMA, i64> paid;
    if (!is_brokerage()) return paid;
    each(rec::hay_contract::file, [&](DMA at, MMD* contract) {
        paid[at] = fixget<i64>(contract, rec::hay_contract::product_paid) +
                   fixget<i64>(contract, rec::hay_contract::hauling_paid);
    });
    each_payment([&](DMA, MMD* invoice, i64 cents) {
        const bool purchase = invoice->MMD_RCD->RCD_fl == rec::pi::file;
        const DMA contract = purchase ? rlget(invoice, broker::contract, 1) : 0;
        if (paid.contains(contract)) paid[contract] -= cents;
    });
    return paid;
}

// Each part says whether it is paid, as its entry does, and the invoice when all are.
static std::string marks_fault()
{
    std::string fault;
    each_purchase([&](DMA, MMD* purchase) {
        bool is_settled = true;
        i64 paid = 0;
        const std::vector<trade::OwedPart> parts = trade::parts_of(get_thread_dbcur(), purchase);
        for (const trade::OwedPart& part : parts) {
            const bool is_open = part.owed != part.paid;
            is_settled &= !is_open;
            paid += part.paid;
            const bool marked = fixget<u16>(Record(rcred(0, part.entry)), rec::tj::flags) & rec::tj::f_paid;
            if (marked == is_open && part.owed)
                fault += called(purchase) + ", line " + std::to_string(part.line) + ": its entry is" +
                         (marked ? "" : " not") + " marked paid, open are " + std::to_string(part.owed - part.paid) +
                         "\n";
        }
        const bool marked = fixget<u16>(purchase, hay::status) & hay::f_paid;
        i64 owed = 0;
        for (const trade::OwedPart& part : parts) owed += part.owed;
        if (marked != is_settled && owed) fault += called(purchase) + " is" + (marked ? "" : " not") + " marked paid\n";
        if (paid != fixget<i64>(purchase, hay::paid)) fault += called(purchase) + ": its parts are paid otherwise\n";
    });
    return fault;
}

// The loads of a sale have got what was paid of it. Less, where it owes more than them, or was paid more than it owes, and where
// all of it was put by.
static std::string paid_lines_fault()
{
    std::string fault;
    std::set<DMA> put_by;
    each(rec::cr::file, [&](DMA, MMD* receipt) {
        for (u16 line = 1; line <= rllin(receipt, rec::cr::document); ++line)
            if (line_of(receipt, rec::cr::applied, line).empty())
                put_by.insert(rlget(receipt, rec::cr::document, line));
    });
    std::set<DMA> unvoided;
    each(rec::ee::file, [&](DMA, MMD* event) {
        if (fixget<u16>(event, rec::ee::operation) == rec::ee::o_unvoided)
            unvoided.insert(rlget(event, rec::ee::record, 1));
    });
    each(rec::item_si::file, [&](DMA at, MMD* sale) {
        const u16 status = fixget<u16>(sale, rec::item_si::status);
        const i64 sign = status & rec::doc::f_credit_memo ? -1 : 1;
        const Record entry(rcred(0, rlget(sale, 1, 1)));
        const auto posted = [&](int field, u16 line) {
            const i16 number = sbtos(fdget(sale, field, line));
            return number > 0 ? sign * number_in(entry, rec::tj::amount, u16(number)) : 0;
        };
        i64 on_loads = 0, due = 0;
        for (u16 line = 1; line <= fdlin(sale, rec::item_si::income_line); ++line) {
            on_loads += sign * number_in(sale, rec::hay_si::line_paid, line);
            due -= posted(rec::item_si::income_line, line);
        }
        const i64 paid = sign * fixget<i64>(sale, rec::item_si::paid) - posted(rec::item_si::cash_line, 1),
                  beside = posted(rec::item_si::total_line, 1) - due;
        const bool may_be_less = put_by.contains(at) || status & rec::doc::f_refiled || unvoided.contains(at);
        if (on_loads > std::max<i64>(paid, 0) || (!may_be_less && on_loads < std::min(paid - beside, due)))
            fault += called(sale) + ": its lines are paid " + std::to_string(on_loads) + " of " + std::to_string(paid) +
                     "\n";
    });
    return fault;
}

HayAudit::HayAudit()
    : bales_(hay_without_purchases(rec::stack::bales)),
      pounds_(hay_without_purchases(rec::stack::pounds)),
      owed_(owed_otherwise()),
      paid_(paid_otherwise()),
      contracts_(contracts_otherwise())
{
}

// Stacks that came since began with what was counted.
static std::map<DMA, i64> known(std::map<DMA, i64> now, const std::map<DMA, i64>& before)
{
    std::erase_if(now, [&](const auto& one) { return !before.contains(one.first); });
    return now;
}

// Documents that came since began with nothing; of those that are gone nobody asks.
static std::string changed(const char* what, std::map<DMA, i64> now, const std::map<DMA, i64>& before)
{
    std::map<DMA, i64> same;
    for (const auto& [at, amount] : before)
        if (now.contains(at)) same[at] = amount;
    return unlike(what, now, same);
}

std::string HayAudit::fault() const
{
    std::string fault =
        changed("bales of the stack", known(hay_without_purchases(rec::stack::bales), bales_), bales_) +
        changed("pounds of the stack", known(hay_without_purchases(rec::stack::pounds), pounds_), pounds_) +
        changed("what is owed to", owed_otherwise(), owed_) + changed("paid amount", paid_otherwise(), paid_) +
        changed("paid on the contract", contracts_otherwise(), contracts_) + stack_lists_fault() + marks_fault();
    return is_brokerage() ? fault : fault + paid_lines_fault();
}
