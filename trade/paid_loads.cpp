#include "paid_loads.h"
#include <sstream>
#include "rec/cr.h"
#include "rec/si.h"
#include "rec/tj.h"

namespace trade
{

i64 cents_paid(std::span<const PaidLoad> loads)
{
    i64 sum = 0;
    for (const PaidLoad& paid : loads) sum += paid.cents;
    return sum;
}

std::string paid_in_words(std::span<const PaidLoad> loads)  // "1=10000 2=5000"
{
    std::string text;
    for (const PaidLoad& paid : loads)
        text += (text.empty() ? "" : " ") + std::to_string(paid.line) + "=" + std::to_string(paid.cents);
    return text.empty() ? "0=0" : text;
}

std::vector<PaidLoad> paid_loads_in(ctext written)
{
    std::vector<PaidLoad> loads;
    std::istringstream text{std::string(written.line())};
    for (std::string one; text >> one;)
        if (const size_t equals = one.find('='); equals != one.npos)
            loads.push_back({u16(sbtos(one.c_str())), s8btd(one.substr(equals + 1).c_str())});
    return loads;
}

namespace
{

i64 paid_on(const Invoice& invoice, u16 line) { return s8btd(fdget(invoice.record, invoice.at->line_paid, line)); }

void add_paid(const Invoice& invoice, u16 line, i64 cents)
{
    const i64 paid = paid_on(invoice, line) + cents;
    fdput(invoice.record, invoice.at->line_paid, line, paid ? std::to_string(paid).c_str() : "");
}

i64 due_on(const Invoice& invoice, u16 line)
{
    const i16 number = sbtos(fdget(invoice.record, invoice.at->line, line));
    return number > 0 ? -s8btd(fdget(invoice.entry, rec::tj::amount, u16(number))) : 0;
}

std::vector<u16> loads_meant(const Invoice& invoice, const Loads& wanted)
{
    std::vector<u16> loads;
    for (u16 line = 1; line <= fdlin(invoice.record, invoice.at->line); ++line)
        if ((!wanted.stack || rlget(invoice.record, invoice.at->stack, line) == wanted.stack) &&
            (wanted.ticket.empty() || !cmpbn(fdget(invoice.record, invoice.at->ticket, line), wanted.ticket.c_str())))
            loads.push_back(line);
    return loads;
}

}  // namespace

// The loads that are meant are paid in turn, as far as they and the invoice are open. What is left stays the customer's.
// Money that goes back is taken off where too much was paid, then off the one that had got just that, then off the last ones.
std::vector<PaidLoad> pay_loads(const Invoice& invoice, i64 amount, const Loads& wanted)
{
    const i64 sign = invoice.total() < 0 ? -1 : 1;  // credits are negative on file
    i64 left = sign * amount, open = sign * (invoice.total() - invoice.paid());
    std::vector<PaidLoad> taken;
    const auto take = [&](u16 line, i64 cents) {
        if (!cents) return;
        taken.push_back({line, sign * cents});
        if (line) add_paid(invoice, line, sign * cents);
        left -= cents;
        open -= cents;
    };
    std::vector<u16> loads = loads_meant(invoice, wanted);
    if (left < 0) {
        std::ranges::reverse(loads);
        for (const u16 line : loads)
            take(line, -std::clamp<i64>(sign * (paid_on(invoice, line) - due_on(invoice, line)), 0, -left));
        take(0, -std::clamp<i64>(-open, 0, -left));  // paid for a load that is gone
        std::ranges::stable_partition(loads, [&](u16 line) { return sign * paid_on(invoice, line) == -left; });
        for (const u16 line : loads) take(line, -std::clamp<i64>(sign * paid_on(invoice, line), 0, -left));
        take(0, left);
        return taken;
    }
    const auto pay = [&](u16 line, i64 due) { take(line, std::max<i64>(std::min({left, open, due}), 0)); };
    for (const u16 line : loads) pay(line, sign * (due_on(invoice, line) - paid_on(invoice, line)));
    if (wanted.are_all()) pay(0, open);
    return taken;
}

// Loads may have been taken out since: then the others give back what these had.
void unpay_loads(const Invoice& invoice, std::span<const PaidLoad> loads)
{
    i64 missing = 0;
    for (const PaidLoad& paid : loads)
        if (paid.line && due_on(invoice, paid.line))
            add_paid(invoice, paid.line, -paid.cents);
        else if (paid.line)
            missing += paid.cents;
    for (u16 line = 1; missing && line <= fdlin(invoice.record, invoice.at->line_paid); ++line) {
        const i64 paid = paid_on(invoice, line);
        const i64 back = missing > 0 ? std::clamp<i64>(paid, 0, missing) : std::clamp<i64>(paid, missing, 0);
        if (back) add_paid(invoice, line, -back);
        missing -= back;
    }
}

bool has_load(const Invoice& invoice, const Loads& wanted)
{
    return wanted.are_all() || !invoice.at->line_paid ||
           std::ranges::any_of(loads_meant(invoice, wanted), [&](u16 line) { return due_on(invoice, line); });
}

i64 open_on_loads(const Invoice& invoice, const Loads& wanted, i64 open)
{
    if (wanted.are_all() || !invoice.at->line_paid || !has_load(invoice, wanted)) return open;
    i64 there = 0;
    for (const u16 line : loads_meant(invoice, wanted)) there += due_on(invoice, line) - paid_on(invoice, line);
    return open < 0 ? std::clamp<i64>(there, open, 0) : std::clamp<i64>(there, 0, open);
}

i64 untaken_by(const Filed& payment, u16 line)
{
    const uchar* const text = fdget(payment.document, rec::cr::applied, line);
    return is_blank(text) ? 0 : posted_amount(payment, rec::cr::line, line) + cents_paid(paid_loads_in(text));
}

void forget_paid_loads(u16 dbcur, MMD* sale)
{
    if (const int field = document_slots(dbcur, rec::si::file).line_paid) fdput(sale, field, 0, "");
}

}  // namespace trade
