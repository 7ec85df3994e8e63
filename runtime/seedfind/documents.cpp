// Where documents keep their seed, and what they did with it.
#include <map>
#include <numeric>
#include <set>
#include "units.h"
#include "walk.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "rec/variety.h"

const SeedSlots seed_sold{rec::seed_si::variety,
                          rec::seed_si::lot,
                          rec::seed_si::quantity,
                          rec::seed_si::unit,
                          rec::seed_si::package,
                          rec::seed_si::moved_at,
                          rec::seed_si::moved,
                          -1,
                          true,
                          rec::seed_si::pls_mark,
                          rec::seed_si::pls_factor,
                          rec::seed_si::unit_price,
                          rec::seed_si::description,
                          rec::seed_si::taxable};
const SeedSlots seed_bought{rec::seed_pi::variety,
                            rec::seed_pi::lot,
                            rec::seed_pi::received,
                            rec::seed_pi::unit,
                            rec::seed_pi::package,
                            rec::seed_pi::unit_price,
                            rec::seed_pi::moved,
                            1,
                            true};
const SeedSlots seed_used{rec::process::in_variety,
                          rec::process::in_lot,
                          rec::process::in_quantity,
                          rec::process::in_unit,
                          rec::process::in_package,
                          rec::process::in_cost,
                          rec::process::in_moved,
                          -1,
                          false};
const SeedSlots seed_made{rec::process::out_variety,
                          rec::process::out_lot,
                          rec::process::out_quantity,
                          rec::process::out_unit,
                          rec::process::out_package,
                          rec::process::out_cost,
                          rec::process::out_moved,
                          1,
                          false};
const SeedSlots seed_booked{rec::seed_gj::variety,
                            rec::seed_gj::lot,
                            rec::seed_gj::quantity,
                            rec::seed_gj::unit,
                            rec::seed_gj::package,
                            rec::seed_gj::unit_cost,
                            rec::seed_gj::moved,
                            1,
                            false};

static std::string line_of(MMD* record, int field, u16 line = 1)
{
    return std::string(ctext(fdget(record, field, line)).line());
}

// ---- What a line did: the quantity in stock, 13 amounts and the place, parted by 254

static std::string done_text(const SeedMove::Done& done)
{
    std::string text = std::to_string(done.quantity);
    for (const i64 element : done.worth) text += '\xFE' + std::to_string(element);
    text += '\xFE' + done.place;
    for (const auto& [place, quantity] : done.elsewhere) text += '\xFE' + place + '\xFE' + std::to_string(quantity);
    return text;
}

static SeedMove::Done done_in(const std::string& text)
{
    SeedMove::Done done;
    size_t at = 0;
    const auto next = [&] {
        const size_t end = std::min(text.find('\xFE', at), text.size());
        const std::string part = text.substr(std::min(at, text.size()), end - std::min(at, text.size()));
        at = end + 1;
        return part;
    };
    done.quantity = s8btd(next().c_str());
    for (i64& element : done.worth) element = s8btd(next().c_str());
    done.place = next();
    while (at < text.size()) {
        const std::string place = next();
        done.elsewhere[place] = s8btd(next().c_str());
    }
    return done;
}

static SeedMove::Done as_it_says(const SeedMove& line, i64 cost)
{
    SeedMove::Done done;
    done.quantity = converted(line.seed, line.quantity, line.measure, {}).value_or(0);
    const u16 dbcur = get_thread_dbcur();
    const Record lot(rcredf(dbcur, line.seed.lot, gbl->lotfile[dbcur]));
    seedcost shares{};
    if (lot) {
        const Worth like = worth_of(dbcur, lot);
        std::copy(like.begin(), like.end(), shares);
    }
    done.worth = spread_over(times(cost, {line.quantity, 1000000}).value_or(0), shares);
    return done;
}

static SeedMove line_typed(MMD* document, const SeedSlots& slots, u16 n)
{
    SeedMove line;
    line.of = {&slots, document->MMD_RCD ? document->MMD_RCD->RCD_mlDMA : 0, n};
    line.seed = {rlget(document, slots.variety, n), rlget(document, slots.lot, n)};
    if (!line.seed.variety && !line.seed.lot) return line;
    if (const uchar* const price = slots.price ? fdget(document, slots.price, n) : nullptr) {
        line.price = UnitPrice(s8btd(srhc(price, '.') ? rshift(price, 4) : ctext(price)));
        line.words = line_of(document, slots.words, n);
        line.taxable = line_of(document, slots.taxable, n);
    }
    const uchar* const quantity = fdget(document, slots.quantity, n);
    constexpr i64 one = 10000;
    const bool is_empty = quantity[0] == 0 || quantity[0] >= 254;
    line.quantity = !slots.typed ? s8btd(quantity) : is_empty ? one : fixed_point(quantity, 4);
    line.quantity *= slots.sign;
    const std::string unit = line_of(document, slots.unit, n);
    line.measure = {unit.empty() ? uchar(0) : uchar(unit[0]), line_of(document, slots.package, n)};
    return line;
}

static SeedMove line_on(MMD* document, const SeedSlots& slots, u16 n)
{
    SeedMove line = line_typed(document, slots, n);
    if (!line.seed.variety && !line.seed.lot) return line;
    const std::string moved = slots.moved ? line_of(document, slots.moved, n) : "";
    if (moved.empty() && slots.live_mark && !line_of(document, slots.live_mark, n).empty())
        PureliveToBulk(line.seed.lot, nullptr, &line.quantity, nullptr, s8btd(fdget(document, slots.live_factor, n)));
    line.done = moved.empty() ? as_it_says(line, s8btd(fdget(document, slots.cost, n))) : done_in(moved);
    line.posted = std::accumulate(line.done.worth.begin(), line.done.worth.end(), i64(0));
    line.stays = line.quantity && !line.done.quantity;
    return line;
}

static u16 lines_on(MMD* document, const SeedSlots& slots)
{
    return std::max({rllin(document, slots.variety), rllin(document, slots.lot), fdlin(document, slots.quantity)});
}

std::vector<SeedMove> seed_on(MMD* document, const SeedSlots& slots)
{
    std::vector<SeedMove> lines(lines_on(document, slots));
    for (u16 n = 1; n <= lines.size(); ++n) lines[n - 1u] = line_on(document, slots, n);
    return lines;
}

std::vector<SeedMove> seed_typed(MMD* document, const SeedSlots& slots)
{
    std::vector<SeedMove> lines(lines_on(document, slots));
    for (u16 n = 1; n <= lines.size(); ++n) lines[n - 1u] = line_typed(document, slots, n);
    return lines;
}

void store_seed(MMD* document, const SeedSlots& slots, std::span<const SeedMove> lines)
{
    fdput(document, slots.moved, 0, "");
    for (u16 n = 1; n <= lines.size(); ++n)
        if (const SeedMove& line = lines[n - 1u]; line.seed.variety || line.seed.lot)
            fdput(document, slots.moved, n, done_text(line.done).c_str());
}

// ---- Back to a day

namespace
{

class Since
{
public:
    Since(u16 dbcur, u16 day, const OnMove& use) : dbcur_(dbcur), day_(day), use_(use) {}

    void run(const Seed& seed)
    {
        lot_ = seed.lot;
        names_ = names_of(dbcur_, seed);
        for (const DMA variety : names_) {
            each(gbl->siix3, gbl->siix5, variety, [this](DMA invoice) { sold(invoice); });
            each(gbl->piix3, gbl->piix5, variety, [this](DMA invoice) { bought(invoice); });
            journal(variety);
            if (lot_) {
                for (Walk made(dbcur_, gbl->procix7[dbcur_], variety, lot_); const DMA document : made)
                    processed(document);
            } else {
                for (Walk made(dbcur_, gbl->procix7[dbcur_], variety); const DMA document : made) processed(document);
            }
        }
    }

private:
    template <class Visit>
    void each(const db_index& by_variety, const db_index& by_lot, DMA variety, Visit visit)
    {
        if (lot_)
            for (Walk lines(dbcur_, by_lot[dbcur_], lot_, variety); const DMA document : lines) visit(document);
        else
            for (Walk lines(dbcur_, by_variety[dbcur_], variety); const DMA document : lines) visit(document);
    }

    bool is_new(DMA document) { return seen_.insert(document).second; }

    // What was in a lot that is deleted is no longer the variety's.
    bool is_gone(DMA lot)
    {
        if (!lot || lot_) return false;
        const auto [known, is_new] = lots_.try_emplace(lot, false);
        if (is_new) known->second = !Record(rcredf(dbcur_, lot, gbl->lotfile[dbcur_]));
        return known->second;
    }

    u16 day_of_entry(MMD* document, u16 relation) const
    {
        const Record entry(rcred(dbcur_, rlget(document, relation, 1)));
        return entry ? fixget<u16>(entry, rec::tj::date) : u16(0);
    }

    void add(MMD* document, const SeedSlots& slots, const std::function<bool(u16 line)>& counts)
    {
        for (u16 line = 1; line <= lines_on(document, slots); ++line) {
            const DMA variety = rlget(document, slots.variety, line);
            const bool is_asked = lot_ ? rlget(document, slots.lot, line) == lot_
                                       : std::find(names_.begin(), names_.end(), variety) != names_.end();
            if (!is_asked || !counts(line) || is_gone(rlget(document, slots.lot, line))) continue;
            const SeedMove move = line_on(document, slots, line);
            if (move.done.quantity || move.done.worth != Worth{}) use_(move, document);
        }
    }

    // Invoices that were imported, and hold or post nothing, have no seed moved.
    static bool has_moved(MMD* document, const SeedSlots& slots, u32 status, u32 waits)
    {
        return !(status & waits) || fdlin(document, slots.moved) > 1 || !line_of(document, slots.moved).empty();
    }

    void sold(DMA address)
    {
        if (!is_new(address)) return;
        const Record invoice(rcred(dbcur_, address));
        if (!invoice) return;
        const u16 status = fixget<u16>(invoice, rec::seed_si::status);
        if (status & rec::doc::f_void || !has_moved(invoice, seed_sold, status, 0x480)) return;
        if (day_of_entry(invoice, rec::seed_si::journal) > day_) add(invoice, seed_sold, [](u16) { return true; });
    }

    void bought(DMA address)
    {
        if (!is_new(address)) return;
        const Record invoice(rcred(dbcur_, address));
        if (!invoice) return;
        const u16 status = fixget<u16>(invoice, rec::seed_pi::status);
        if (status & rec::seed_pi::f_void || !has_moved(invoice, seed_bought, status, 0x8280)) return;
        const u16 received = fixget<u16>(invoice, rec::seed_pi::received_on);
        if ((received ? received : day_of_entry(invoice, rec::seed_pi::tj)) > day_)
            add(invoice, seed_bought, [](u16) { return true; });
    }

    void journal(DMA variety)
    {
        const auto visit = [this](DMA address) {
            if (!is_new(address)) return;
            const Record document(rcred(dbcur_, address));
            if (!document) return;
            if (const DMA process = find_text(dbcur_, gbl->procix1[dbcur_], fdget(document, rec::seed_gj::number, 1)))
                processed(process);
            else
                booked(document);
        };
        if (lot_)
            for (Walk lines(dbcur_, gbl->gjix3[dbcur_], variety, lot_); const DMA document : lines) visit(document);
        else
            for (Walk lines(dbcur_, gbl->gjix2[dbcur_], variety); const DMA document : lines) visit(document);
    }

    // Of a document that is known in the journal alone. What a purge sums up may still be on file, and counts itself.
    void booked(MMD* document)
    {
        const Record entry(rcred(dbcur_, rlget(document, rec::seed_gj::tj, 1)));
        if (!entry || fixget<u16>(document, rec::seed_gj::status) & rec::seed_gj::f_void ||
            fixget<u16>(entry, rec::tj::flags) & rec::tj::f_exported || fixget<u16>(entry, rec::tj::date) <= day_)
            return;
        add(document, seed_booked, [](u16) { return true; });
    }

    void processed(DMA address)
    {
        if (!is_new(address)) return;
        const Record document(rcred(dbcur_, address));
        if (!document) return;
        const u16 status = fixget<u16>(document, rec::process::status);
        constexpr u16 only_commits =
            rec::process::f_commits_only | rec::process::f_no_template | rec::process::f_template;
        if (status & rec::process::f_void || (!has_moved(document, seed_made, status, only_commits) &&
                                              !has_moved(document, seed_used, status, only_commits)))
            return;
        const u16 day = fixget<u16>(document, rec::process::date);
        if (day > day_) add(document, seed_used, [](u16) { return true; });
        add(document, seed_made, [&](u16 line) { return day_of_load(document, line) > day_; });
    }

    const u16 dbcur_, day_;
    const OnMove& use_;
    DMA lot_ = 0;
    std::vector<DMA> names_;
    std::set<DMA> seen_;
    std::map<DMA, bool> lots_;  // whether they are gone
};

}  // namespace

DMA master_of(u16 dbcur, DMA variety)
{
    const Record named(variety ? rcredf(dbcur, variety, gbl->invfile[dbcur]) : nullptr);
    const DMA master = named ? rlget(named, rec::variety::master, 1) : 0;
    return master ? master : variety;
}

std::vector<DMA> names_of(u16 dbcur, DMA variety)
{
    std::vector<DMA> names{master_of(dbcur, variety)};
    const Record master(rcredf(dbcur, names[0], gbl->invfile[dbcur]));
    for (u16 line = 1; master && line <= rllin(master, rec::variety::substitutes); ++line)
        if (const DMA other = rlget(master, rec::variety::substitutes, line)) names.push_back(other);
    return names;
}

std::vector<DMA> names_of(u16 dbcur, const Seed& seed)
{
    const Record lot(seed.lot ? rcredf(dbcur, seed.lot, gbl->lotfile[dbcur]) : nullptr);
    return names_of(dbcur, lot ? rlget(lot, rec::lot::variety, 1) : seed.variety);
}

u16 day_of_load(MMD* process, u16 line)
{
    const u16 own = dttos(fdget(process, rec::process::load_date, line));
    return own ? own : fixget<u16>(process, rec::process::date);
}

void each_move_since(u16 dbcur, const Seed& seed, u16 day, const std::function<void(const SeedMove&)>& move)
{
    const OnMove use = [&move](const SeedMove& one, MMD*) {
        if (one.done.quantity) move(one);
    };
    Since(dbcur, day, use).run(seed);
}

void each_move(u16 dbcur, const Seed& seed, const OnMove& use) { Since(dbcur, 0, use).run(seed); }
