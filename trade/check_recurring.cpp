// Checks that are written again and again: those due are listed, and the one chosen starts a new check.
#include "checks.h"
#include "rec/name.h"

namespace trade::checks
{

namespace
{

struct Interval {
    char letter;
    i16 days, lead;  // listed so many days before it is due
    i16 months;      // whole ones, when it is paid on the same day of the month every time
};
constexpr Interval intervals[] = {{'W', 7, 3, 0}, {'B', 14, 5, 0}, {'S', 15, 5, 0}, {'M', 30, 10, 1}, {'Q', 91, 20, 3}};
constexpr Interval yearly = {0, 365, 30, 12};

const Interval& interval_of(MMD* original)
{
    const uchar letter = *fdget(original, rec::cd::interval, 1);
    const auto found = std::find_if(std::begin(intervals), std::end(intervals),
                                    [letter](const Interval& i) { return uchar(i.letter) == letter; });
    return found == std::end(intervals) ? yearly : *found;
}

u16 last_day_of_month(u16 day)
{
    uchar date[10];
    stodt2000(day, date);
    u16 last = day;
    for (uchar next[10]; stodt2000(u16(last + 1), next), cmpbc(next, date, 2) == 0;) ++last;
    return last;
}

u16 day_in_month(u16 any_day, i16 wanted)  // short months end earlier
{
    const u16 last = last_day_of_month(any_day);
    uchar date[10];
    stodt2000(last, date);
    const i16 days = i16((date[2] - '0') * 10 + date[3] - '0');
    return u16(last - days + std::min(wanted, days));
}

u16 last_used(MMD* original, MMD* entry)
{
    const u16 day = dttos(fdget(original, rec::cd::last_used, 1));
    return day || !entry ? day : fixget<u16>(entry, rec::tj::date);
}

u16 months_later(u16 day, i16 months)  // the first of that month
{
    for (; months; --months) day = u16(last_day_of_month(day) + 1);
    return day;
}

// One interval after the last one, on the wanted day of that month, or of the month before when it would come later. What
// is paid more often than once a month has no day of the month.
// Once it was paid on the wanted day whole months count, since days would bring a quarter or a leap year to its end too
// early.
u16 date_after(MMD* original, u16 last)
{
    const Interval& interval = interval_of(original);
    const u16 due = u16(last + interval.days);
    const i16 wanted = sbtos(fdget(original, rec::cd::day_of_month, 1));
    if (wanted <= 0 || !interval.months) return due;
    if (last == day_in_month(last, wanted))
        return day_in_month(months_later(last, interval.months), wanted);
    u16 day = day_in_month(due, wanted);
    if (day > due) day = day_in_month(u16(last_day_of_month(due) - 31), wanted);
    return day > last ? day : day_in_month(u16(last_day_of_month(last) + 1), wanted);
}

// A check that was dated before the day it was due on has paid that day. So has the first one, written when the list
// would have offered it: the rent for December, on the last of November.
u16 last_paid_day(MMD* original, MMD* entry)
{
    const u16 last = std::max(last_used(original, entry), dttos(fdget(original, rec::cd::last_used, 2)));
    const bool is_first = entry && last == fixget<u16>(entry, rec::tj::date);
    const bool has_day = sbtos(fdget(original, rec::cd::day_of_month, 1)) > 0;
    const u16 next = is_first && has_day ? date_after(original, last) : last;
    return next - last < interval_of(original).lead ? next : last;
}

u16 next_date(MMD* original, MMD* entry) { return date_after(original, last_paid_day(original, entry)); }

class DueList
{
public:
    explicit DueList(Posted& m)
        : m_(m),
          list_(m.pws, {{"Vendor", COL_TEXT, 160},
                        {"Interval", COL_TEXT, 60},
                        {"Description", COL_TEXT, 200},
                        {"Due", COL_TEXT, 70},
                        {"Amount", COL_MONEY, 100}})
    {
    }

    DMA choice()
    {
        uchar key[64] = {1};
        const uchar* const interval = text_of(Check::started()->pmt.p_IV);
        const uchar wanted = is_blank(interval) ? 0 : interval[0];
        reset_ctrlc();
        for (DMA address = ixstep(m_.dbcur, gbl->cdix2[m_.dbcur], key, 0); address && !list_.user_is_done();
             address = ixstep(m_.dbcur, gbl->cdix2[m_.dbcur], key, 1))
            offer(address, wanted);
        if (!list_.empty()) return list_.choice();
        message(MSGF_TIMED, "No recurring disbursements are due");
        return 0;
    }

private:
    void offer(DMA address, uchar wanted)
    {
        const Record original(rcredf(m_.dbcur, address, m_.file()));
        if (!original) return;
        const Record entry = entry_of(m_.dbcur, original);
        const u16 last = last_used(original, entry), today = gbl->G_sys_date;
        const Interval& interval = interval_of(original);
        if (last == today || (wanted && *fdget(original, rec::cd::interval, 1) != wanted)) return;
        const u16 dated = next_date(original, entry), due = std::max(u16(last + interval.days), dated);
        if (i16(today + interval.lead - due) <= 0) return;
        uchar amount[40] = {}, letter[2] = {*fdget(original, rec::cd::interval, 1)};
        std::string payee = text_in(original, rec::cd::name_block);
        if (entry) {
            const Record name = name_of(m_.dbcur, entry);
            if (name) payee = text_in(name, rec::name::full_name);
            const i16 cash = sbtos(fdget(original, rec::cd::cash_line, 1));
            if (cash > 0)
                using_(39, "#########^##", amount, negstring(fdget(entry, rec::tj::amount, u16(cash))), nullptr);
        }
        list_.add(address,
                  {payee.c_str(), letter, fdget(original, rec::cd::description, 1), short_date(dated).c_str(), amount});
    }

    Posted& m_;
    PickList list_;
};

// What the template paid for each time: its invoice is not paid again, so the money goes where the invoice's went.
void show_accounts_of_invoices(Posted& m, MMD* original)
{
    for (u16 line = 1; line <= rllin(original, rec::cd::document); ++line) {
        const Invoice invoice = read_invoice(m, rlget(original, rec::cd::document, line));
        if (!invoice || sbtos(fdget(original, rec::cd::line, line)) <= 0) continue;
        GL account{};
        uchar text[101] = {};
        trnaccount(invoice.entry, 1, &account, text, 100, nullptr, 0);
        put_account(Check::started()->pmt.p_IA, line, account, text);
    }
}

// A new check like the template: payee, lines, items, accounts and amounts, but no invoices.
void start_from(Posted& m, MMD* original, MMD* entry)
{
    cashout_static& b = *Check::started();
    const Prompts& p = b.pmt;
    empty_screen(m);
    if (entry) show_like(m, {original, entry});
    show_accounts_of_invoices(m, original);
    show_rows(m, original);
    take_number_of_account(m);
    for (const u16 plan : {p.p_IV, p.p_DY, p.p_LI}) set(plan, "");
    set(p.p_DT, stodt2000(next_date(original, entry)));
    constexpr u16 of_the_old_one =
        rec::cd::f_void | rec::cd::f_refiled | rec::cd::f_reconciled | 0x10 | rec::cd::f_printed;
    set(p.p_FL, flagtb(u16(fixget<u16>(original, rec::cd::status) & ~of_the_old_one)));
    FromBaseCurrency();
    b.changed = 1;
    b.typed_on.set(p.p_NM);
}

// Behind the days that a template has paid: the last one before its newest check, and where that is on file, since its
// number may be put right or given to another one.
constexpr u16 paid_before = 3, newest_check = 4;

}  // namespace

void stamp_template(Posted& m, MMD* original)
{
    const Record entry = entry_of(m.dbcur, original);
    const u16 planned = next_date(original, entry), before = last_paid_day(original, entry);
    const uchar* const date = text_of(m.pmt.p_DT);
    fdput(original, rec::cd::last_used, 0, date);
    if (sbtos(fdget(original, rec::cd::day_of_month, 1)) > 0 && dttos(date) < planned)
        fdput(original, rec::cd::last_used, 2, stodt2000(planned));
    fdput(original, rec::cd::last_used, paid_before, stodt2000(before));
    fdput(original, rec::cd::last_used, newest_check, std::to_string(m.block.address).c_str());
}

DMA template_of(Posted& m)
{
    const std::string check = std::to_string(m.block.address);
    uchar key[64] = {1};
    for (DMA address = ixstep(m.dbcur, gbl->cdix2[m.dbcur], key, 0); address;
         address = ixstep(m.dbcur, gbl->cdix2[m.dbcur], key, 1)) {
        const Record original(rcredf(m.dbcur, address, m.file()));
        if (original && !cmpb(fdget(original, rec::cd::last_used, newest_check), check.c_str())) return address;
    }
    return 0;
}

bool is_due_again(MMD* original) { return is_blank(fdget(original, rec::cd::last_used, paid_before)); }

void forget_newest(MMD* original)
{
    const std::string before = text_in(original, rec::cd::last_used, paid_before);
    fdput(original, rec::cd::last_used, 0, before.c_str());
}

bool make_due_again(Posted& m, Fate fate)
{
    const DMA address = template_of(m);
    Record original;
    if (address && !hold_other(m.dbcur, address, original)) return false;
    if (!original) return true;
    if (!is_due_again(original)) forget_newest(original);
    const std::string check = fate == Fate::voided ? std::to_string(m.block.address) : "";  // it may come back
    fdput(original, rec::cd::last_used, newest_check, check.c_str());
    return rcwrt(m.dbcur, original) != 0;
}

void Check::start_recurring()
{
    if (something_typed(*this, p_.p_IV) && !user_abandons()) return;
    const DMA chosen = DueList(*this).choice();
    const Record original(rcredf(dbcur, chosen, file()));
    if (!original) return;
    const Record entry = entry_of(dbcur, original);
    if (entry && !may_pay(*this, rlget(entry, rec::tj::name, 0))) return;
    release();
    block.address = 0;
    start_from(*this, original, entry);
    own_.recurDMA = chosen;
    own_.last_paid = dttos(fdget(original, rec::cd::last_used, 1));
    go_to(pws, pmt.p_NO);
}

}  // namespace trade::checks
