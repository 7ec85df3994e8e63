// Costs that turn out to be others than were posted: other programs tell them by document and line.
#include "cropbills.h"
#include <cmath>
#include "../../trade/goods.h"
#include "../../trade/seed/varieties.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/tj.h"
#include "rec/variety.h"

namespace cropbills
{

using namespace document;

namespace
{

constexpr u16 event_corrected = 0x8001;  // in the audit log

// It is told as one costs in the lot.
UnitPrice cost_on_line(MMD* bill, u16 line, const Seed& seed, UnitPrice cost)
{
    const u16 dbcur = get_thread_dbcur();
    const Record variety = seed::stocked_variety(dbcur, seed.variety);
    if (!seed.lot || (variety && CheckFlagString(fdget(variety, rec::variety::codes, 1), "NSD"))) return cost;
    return cost_in(seed, cost, {}, seed::measure_in(bill, pi::unit, pi::package, line)).value_or(cost);
}

i64 amount_of_entry(MMD* entry, MMD* bill, int field, u16 line)
{
    const i16 number = sbtos(fdget(bill, field, line));
    return number > 0 ? s8btd(fdget(entry, rec::tj::amount, u16(number))) : 0;
}

// The line gets its new amount, and the vendor's total follows.
void post_anew(u16 dbcur, MMD* bill, MMD* entry, u16 line, const GL& account, i64 cents)
{
    const bool was_in_books = !(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void);
    trnunpost(dbcur, entry);
    i16 own = sbtos(fdget(bill, pi::entry, line));
    if (own <= 0) {
        own = i16(std::max(fdlin(entry, rec::tj::amount), rllin(entry, rec::tj::account)) + 1);
        rlput(entry, rec::tj::account, u16(own), account.gl);
        rlput(entry, rec::tj::pc, u16(own), account.pc1);
        fdput(bill, pi::entry, line, std::to_string(own).c_str());
    }
    const i64 more = cents - s8btd(fdget(entry, rec::tj::amount, u16(own)));
    fdput(entry, rec::tj::amount, u16(own), std::to_string(cents).c_str());
    const i64 total = amount_of_entry(entry, bill, pi::total_entry, 1) - more;
    if (const i16 at = sbtos(fdget(bill, pi::total_entry, 1)); at > 0)
        fdput(entry, rec::tj::amount, u16(at), std::to_string(total).c_str());
    put_paid(bill, fixget<i64>(bill, pi::paid) + (was_paid_at_once(bill) ? more : 0), -total);
    const bool is_paid = fixget<u16>(bill, pi::status) & pi::f_paid;
    const u16 flags = fixget<u16>(entry, rec::tj::flags);
    fixput<u16>(entry, rec::tj::flags, u16(is_paid ? flags | rec::tj::f_paid : flags & ~rec::tj::f_paid));
    if (was_in_books) trnpost(dbcur, entry);
}

// What a line comes to once it costs so much, and who has taken of its seed.
struct Corrected {
    Corrected(MMD* bill, MMD* entry, u16 line, UnitPrice agreed) : lines(seed_on(bill, seed_bought))
    {
        lines.resize(std::max<size_t>(lines.size(), line));
        const Seed& seed = lines[line - 1u].seed;
        cost = cost_on_line(bill, line, seed, agreed);
        cents = price_of_all(cost, trade::quantity_in(fdget(bill, pi::received, line)));
        more = cents - (entry ? amount_of_entry(entry, bill, pi::entry, line) : 0);
        is_free = seed::flags_on(bill, line) & f_free;
    }
    std::vector<SeedMove> lines;
    UnitPrice cost;
    i64 cents, more;
    bool is_free;
};

bool may_correct(MMD* bill, MMD* entry, u16 line)
{
    if (!bill || line > std::max(rllin(bill, pi::variety), fdlin(bill, pi::description))) return false;
    const char* const reason = entry && is_closed(fixget<u16>(entry, rec::tj::date))
                                   ? "Document date is outside current period\rYou can't make this adjustment"
                               : fixget<u16>(bill, pi::status) & pi::f_void ? "Can't alter voided document"
                               : !is_blank(fdget(bill, pi::paid_as, 1))     ? "A grower's statement stays as it is"
                                                                            : nullptr;
    if (reason) message(MSGF_ATTENTION | MSGF_NOTE | MSGF_LOG, reason);
    return !reason;
}

void fix_bill(DMA address, u16 line, i64 new_cost)
{
    const u16 dbcur = get_thread_dbcur();
    if (!priv_ok(2, 20, RIGHT_REFILE) || !line) return;
    const auto read = [=] { return Record(rcredf(dbcur, address, pi::file)); };
    if (const Record bill = read(); !may_correct(bill, bill ? entry_of(dbcur, bill) : Record(), line)) return;
    const WithBits after_click(krt_pws()->G_6control, GC6_WAIT_BUTTON);
    const std::optional<i64> agreed = ask_new_cost("purchase", new_cost, trade::quantity_text(new_cost).c_str());
    if (!agreed) return;
    const auto corrected = [&](MMD* bill, MMD* entry) { return Corrected(bill, entry, line, UnitPrice(*agreed)); };

    Touched touched;
    const auto all = [&](Touched& t) {  // others may have filed it while the question stood
        const Record bill = read();
        if (!bill) return;
        const Corrected now = corrected(bill, entry_of(dbcur, bill));
        t.address(address);
        t.relation(bill, pi::tj);
        seed::touch_seed(t, dbcur, std::span(&now.lines[line - 1u], 1));
    };
    if (!touched.hold(dbcur, all)) return krt_rollback();
    Record bill, entry;
    if (!hold_other(dbcur, address, bill) || !bill || !hold_other(dbcur, rlget(bill, pi::tj, 1), entry)) return;
    if (!may_correct(bill, entry, line)) return krt_rollback();
    Corrected now = corrected(bill, entry);
    SeedMove& own = now.lines[line - 1u];
    const Record bill_before = copy_of(bill), entry_before = copy_of(entry);
    seed::LaterCosts later(dbcur, bill, bill_before);
    if (own.seed.variety && own.quantity && !now.is_free && !seed::waits(bill, line)) {
        SeedMove worth = own;
        worth.stays = true;
        worth.posted = now.more;
        std::copy(own.done.worth.begin(), own.done.worth.end(), worth.shares);
        if (!::move_seed(dbcur, worth)) return krt_rollback();
        for (size_t i = 0; i < own.done.worth.size(); ++i) own.done.worth[i] += worth.done.worth[i];
        store_seed(bill, seed_bought, now.lines);
    }
    fdput(bill, pi::unit_price, line, std::to_string(now.cost).c_str());
    fixput<u16>(bill, pi::status, fixget<u16>(bill, pi::status) | pi::f_refiled);
    const SeedAccount account = now.is_free ? SeedAccount::cost : SeedAccount::stock;
    if (entry) post_anew(dbcur, bill, entry, line, account_of(dbcur, own.seed, account), now.cents);
    if (!later.settle(bill) || !rcwrt(dbcur, bill) || !commits()) return krt_rollback();
    FileExceptionalEvent(bill_before, bill, "PI", event_corrected);
    if (entry) FileExceptionalEvent(entry_before, entry, "TJ of PI", event_corrected);
}

}  // namespace

// "any text/address/kind/line/cost": each document is corrected where its seed is known.
void fix_seed_cost()
{
    const std::string argument(ctext(krt_pws()->G_arg).whole());
    i64 parts[5] = {};
    for (size_t i = 0, at = 0; i < std::size(parts) && at <= argument.size(); ++i) {
        const size_t end = std::min(argument.find('\xFF', at), argument.size());
        parts[i] = s8btd(argument.substr(at, end - at).c_str());
        at = end + 1;
    }
    const auto [name, document, kind, line, cost] = parts;
    enum : i64 { purchase = 1, process = 2, receipt = 3, sale = 4, journal = 5, seed = 6 };
    const u16 dbcur = get_thread_dbcur();
    const WithBits links_alone(krt_pws()->G_8control, GC8_LINKS_ALONE);
    const DMA address = DMA(document);
    if (kind == purchase) fix_bill(address, u16(line), cost);
    if (kind == process || kind == receipt)
        if (const Record record(rcred(dbcur, address)); record)
            CorrectIC(dbcur, rlget(record, rec::process::gj, 1), u16(line), cost);
    if (kind == sale) CorrectSI(address, u16(line), cost);
    if (kind == journal) CorrectIC(dbcur, address, u16(line), cost);
    if (kind == seed) CorrectLot(address, double(cost) / 10000);
}

}  // namespace cropbills
