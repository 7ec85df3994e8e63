#include "freight.h"
#include "paid.h"
#include "partners.h"
#include "post.h"
#include "rec/item_so.h"
#include "so_far.h"

namespace partners
{

using document::share;
using document::text_in;
using namespace rec;

namespace
{

class Settling
{
public:
    Settling(u16 dbcur, SoFar sale) : dbcur_(dbcur), sale_(std::move(sale)) {}

    Settled settle()
    {
        own_.words = sale_.week.empty() ? "order " + sale_.number : "invoice " + sale_.week;
        if (sale_.is_known) {
            i64 left = sale_.received - (sale_.order ? pay_others() : 0);
            for (const Grower& one : sale_.growers) {
                if (!one.name) continue;
                left -= pay_bills(one);
                left += bear_credits(one);
            }
            pay_us(left);
        }
        for (Due& one : own_.due) one.line.invoice = sale_.invoice;
        own_.errors.insert(own_.errors.end(), sale_.errors.begin(), sale_.errors.end());
        return own_;
    }

private:
    // ---- Truckers, brokers and we ourselves

    i64 had_by(DMA name, char step) const  // on checks that stand
    {
        return had(dbcur_, remembered(dbcur_, "FOR" + sale_.number, key_of(name, step)),
                   words_of_sale(sale_.number, sale_.week));
    }

    void add(DMA to, char step, i64 due)
    {
        const std::string words = words_of_sale(sale_.number, sale_.week) + sale_.their_number;
        own_.due.push_back({to, step, {{}, words, due, 0, 0, sale_.number}});
    }

    // Answers what he has then: who has had more than all that is his keeps it.
    i64 pay_other(DMA to, char step, i64 all)
    {
        const i64 before = had_by(to, step);
        if (all > before) add(to, step, all - before);
        return std::max(all, before);
    }

    // Answers what they have then. More than is theirs goes off the nurseries, as the rest of it does.
    i64 pay_others()
    {
        i64 freight = 0, brokers = 0, all = 0, paid = 0, theirs = 0;
        for (const Grower& one : sale_.growers) {
            freight += one.has_truckers_bill ? 0 : one.freight;
            brokers += one.for_others - one.freight;
            all += one.for_others;
        }
        const std::string carrier = text_in(sale_.order, item_so::ship_via);
        const bool has_trucker = !carrier.empty() && !srhsn(carrier.c_str(), "OWN TRUCK");
        if (const DMA name = has_trucker ? trucker(dbcur_, carrier.c_str()) : 0)
            paid += pay_other(name, 'F', freight), theirs += freight;
        else if (has_trucker && freight)
            own_.errors.push_back(sale_.number + "\rNobody on file is called " + carrier + ": its freight is not paid");
        if (const DMA broker = name_with_id(dbcur_, setting("BROKER ID").c_str()))
            paid += pay_other(broker, 'B', brokers), theirs += brokers;
        for (Grower& one : sale_.growers) one.for_others += share(paid - theirs, one.for_others, all);
        return paid;
    }

    void pay_us(i64 left)
    {
        const i64 before = had_by(own_name(dbcur_), 'E'), due = left - before;
        own_.left = left;
        if (due <= -few_cents)
            own_.to_put_back = std::min(before, -due);
        else if (due)
            add(own_name(dbcur_), 'E', due);
    }

    // ---- Nurseries

    // One gets what was agreed with it, less what others get of that, and its part of a customer's discount: so much comes off
    // its bills. Answers what it has then.
    i64 pay_bills(const Grower& one)
    {
        const i64 its = one.agreed - one.for_others - one.discount,
                  all_off = std::max<i64>(std::min(one.billed, one.cost) - its, 0) - one.taken_off;
        i64 off = all_off;
        for (CheckLine line : one.bills) {
            if (!line.amount) continue;
            line.credit = std::clamp(off, std::min<i64>(line.amount, 0), std::max<i64>(line.amount, 0));
            off -= line.credit;
            own_.due.push_back({one.name, 'N', line});
        }
        const i64 off_now = one.is_held ? all_off : all_off - off;  // what is on hold is still to be paid, less that
        return one.billed - one.gave_back - one.taken_off - off_now;
    }

    // Of customers' credits for its flowers it bears what they took off their receipts, but for what it has given back itself.
    // What they were refunded by check it bears as far as it has a credit memo for that.
    static i64 borne_by(const Grower& one)
    {
        i64 credited = one.gave_back;
        for (const CheckLine& credit : one.credits) credited -= credit.amount;
        const i64 refunds = std::clamp<i64>(credited - one.taken, 0, one.refunded);
        return std::max<i64>(one.taken + refunds - one.gave_back, 0);
    }

    // Off its next check: its own credit memos first, then a line for what they leave. With a minus it has borne too much.
    void take_off_check(const Grower& one, i64 due, const std::string& sale)
    {
        for (CheckLine credit : one.credits) {
            credit.sale = sale;
            credit.amount = -std::clamp<i64>(due, 0, -credit.amount);
            credit.short_by = one.percent;
            due += credit.amount;
            if (credit.amount) own_.due.push_back({one.name, 'N', credit});
        }
        if (!due) return;
        CheckLine line{{}, "Credit taken on " + sale_.words, 0, one.percent, 0, sale};
        (one.percent ? line.amount : line.credit) = one.percent ? -due : due;
        own_.due.push_back({one.name, 'N', line});
    }

    // Answers all that it bears, with what came off earlier checks.
    i64 bear_credits(const Grower& one)
    {
        const std::string sale = sale_.week.empty() ? sale_.number : sale_.week;
        const i64 all = borne_by(one);
        take_off_check(one, all - credit_borne(dbcur_, sale, one.name), sale);
        // It may have given back more than its customer has taken yet: that is his.
        const i64 not_taken = std::max<i64>(one.covered() - one.taken - one.refunded, 0);
        return share(all, whole - one.percent, whole) -
               share(not_taken, one.came_back - one.discount_back, one.came_back);
    }

    const u16 dbcur_;
    SoFar sale_;
    Settled own_;
};

}  // namespace

Settled settle(u16 dbcur, const Sale& sale) { return Settling(dbcur, so_far(dbcur, sale)).settle(); }

}  // namespace partners
