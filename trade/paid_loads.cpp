#include "paid_loads.h"
#include "rec/cr.h"
#include "rec/si.h"
#include "rec/tj.h"

namespace trade
{

Loads loads_named(std::string words, DMA stack)
{
    constexpr std::string_view mark = "TK#";
    ucl(reinterpret_cast<uchar*>(words.data()));
    const size_t at = words.find(mark);
    const std::string behind = at == words.npos ? "" : words.substr(at + mark.size(), 19);
    return {behind.substr(0, behind.find(' ')), stack};
}

Loads loads_paid(MMD* payment, u16 line)
{
    return loads_named(text_in(payment, rec::cr::description, line), rlget(payment, rec::cr::stack, line));
}

namespace
{

// Of a sale whose customer owes; credits, negative on file, are turned round.
class SoldLoads
{
public:
    explicit SoldLoads(const Invoice& sale) : sign(sale.total() < 0 ? -1 : 1), sale_(sale) {}

    const i64 sign;

    std::vector<u16> meant(const Loads& wanted) const
    {
        std::vector<u16> lines;
        const DocumentSlots& at = *sale_.at;
        for (u16 line = 1; line <= fdlin(sale_.record, at.line); ++line)
            if ((!wanted.stack || rlget(sale_.record, at.stack, line) == wanted.stack) &&
                (wanted.ticket.empty() || !cmpbn(fdget(sale_.record, at.ticket, line), wanted.ticket.c_str())))
                lines.push_back(line);
        return lines;
    }
    i64 due(u16 line) const
    {
        const i16 number = sbtos(fdget(sale_.record, sale_.at->line, line));
        return number > 0 ? -sign * s8btd(fdget(sale_.entry, rec::tj::amount, u16(number))) : 0;
    }
    i64 paid(u16 line) const { return sign * s8btd(fdget(sale_.record, sale_.at->line_paid, line)); }
    i64 open(u16 line) const { return due(line) - paid(line); }
    i64 open() const { return sign * (sale_.total() - sale_.paid()); }

    // The loads get it in turn, as far as they and the sale are open. Answers what of the money is taken.
    // Where a refund is taken back, others may have given it than those that it named.
    i64 pay(const Loads& wanted, i64 money, bool is_back) const
    {
        const i64 taken = std::clamp<i64>(open(), 0, money);
        i64 left = std::clamp<i64>(taken + paid_beside(), 0, taken);  // more may have gone back than it had got
        const auto fill = [&](const Loads& loads) {
            for (const u16 line : meant(loads)) left -= add(line, std::clamp<i64>(open(line), 0, left));
        };
        fill(wanted);
        if (is_back) fill({});
        return wanted.are_all() ? taken : taken - left;  // all of it is more than its loads, as tax
    }

    // What is too much goes back first, then all of a load that had got just that, then what the last ones have.
    void give_back(const Loads& wanted, i64 money) const
    {
        const auto take_off = [&](u16 line, i64 most) { money += add(line, -std::clamp<i64>(most, 0, money)); };
        std::vector<u16> lines = meant(wanted);
        std::ranges::reverse(lines);
        money -= std::min(money, paid_for_gone());
        for (const u16 line : lines) take_off(line, -open(line));
        std::ranges::stable_partition(lines, [&](u16 line) { return paid(line) == money; });
        for (const u16 line : lines) take_off(line, paid(line));
        for (const u16 line : meant({})) take_off(line, paid(line));  // its ticket was corrected since
    }

private:
    i64 paid_beside() const  // of tax and the like, or for a load that is gone
    {
        i64 sum = sign * sale_.paid();
        for (const u16 line : meant({})) sum -= paid(line);
        return sum;
    }
    i64 paid_for_gone() const  // the sale has got too much, and the loads on it haven't
    {
        i64 too_much = -open();
        for (const u16 line : meant({})) too_much += std::min<i64>(open(line), 0);
        return std::max<i64>(too_much, 0);
    }
    i64 add(u16 line, i64 cents) const
    {
        const i64 now = sign * (paid(line) + cents);
        if (cents) fdput(sale_.record, sale_.at->line_paid, line, now ? std::to_string(now).c_str() : "");
        return cents;
    }

    const Invoice& sale_;
};

}  // namespace

i64 pay_loads(const Invoice& sale, i64 cents, const Loads& wanted, bool is_back)
{
    const SoldLoads loads(sale);
    const i64 money = loads.sign * cents;
    if (money > 0) return loads.sign * loads.pay(wanted, money, is_back);
    loads.give_back(wanted, -money);
    return cents;
}

bool has_load(const Invoice& sale, const Loads& wanted)
{
    if (wanted.are_all() || !sale.at->line_paid) return true;
    const SoldLoads loads(sale);
    return std::ranges::any_of(loads.meant(wanted), [&](u16 line) { return loads.due(line); });
}

i64 open_on_loads(const Invoice& sale, const Loads& wanted, i64 open)
{
    if (wanted.are_all() || !has_load(sale, wanted)) return open;
    const SoldLoads loads(sale);
    i64 there = 0;
    for (const u16 line : loads.meant(wanted)) there += loads.open(line);
    return loads.sign * std::clamp<i64>(there, 0, std::max<i64>(loads.sign * open, 0));
}

i64 untaken_by(const Filed& payment, u16 line)
{
    const uchar* const taken = fdget(payment.document, rec::cr::applied, line);
    return is_blank(taken) ? 0 : posted_amount(payment, rec::cr::line, line) + s8btd(taken);
}

void forget_paid_loads(u16 dbcur, MMD* sale)
{
    if (const int field = document_slots(dbcur, rec::si::file).line_paid) fdput(sale, field, 0, "");
}

}  // namespace trade
