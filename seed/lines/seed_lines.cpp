// Seed on the lines of documents.
#include "seed_lines.h"
#include <numeric>
#include "rec/lot.h"
#include "rec/variety.h"

GBL* gbl = KRT_get_global();  // no load routine: nothing is exported by number here

namespace seed
{

using namespace document;

void touch_seed(Touched& t, u16 dbcur, std::span<const SeedMove> lines)
{
    for (const SeedMove& line : lines) {
        t.address(line.seed.lot);
        t.address(line.seed.variety);
        if (const Record lot(rcredf(dbcur, line.seed.lot, gbl->lotfile[dbcur])); lot)
            t.address(rlget(lot, rec::lot::variety, 1));
        else if (const Record variety(rcredf(dbcur, line.seed.variety, gbl->invfile[dbcur])); variety)
            t.address(rlget(variety, rec::variety::master, 1));
    }
}

// ---- What a line did: the quantity in stock, 13 amounts and the place, parted by 254

static std::string done_text(const SeedMove::Done& done)
{
    std::string text = std::to_string(done.quantity);
    for (const i64 element : done.worth) text += '\xFE' + std::to_string(element);
    return text + '\xFE' + done.place;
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
    done.worth = spread_over(price_of_all(cost, line.quantity), shares);
    return done;
}

std::vector<SeedMove> seed_on(MMD* document, const SeedSlots& slots)
{
    std::vector<SeedMove> lines(
        std::max({rllin(document, slots.variety), rllin(document, slots.lot), fdlin(document, slots.quantity)}));
    for (u16 n = 1; n <= lines.size(); ++n) {
        SeedMove& line = lines[n - 1u];
        line.seed = {rlget(document, slots.variety, n), rlget(document, slots.lot, n)};
        if (!line.seed.variety && !line.seed.lot) continue;
        const uchar* const quantity = fdget(document, slots.quantity, n);
        constexpr i64 one = 10000;
        line.quantity = !slots.typed ? s8btd(quantity) : is_blank(quantity) ? one : s8btd(rshift(quantity, 4));
        line.quantity *= slots.sign;
        const std::string unit = text_in(document, slots.unit, n), moved = text_in(document, slots.moved, n);
        line.measure = {unit.empty() ? uchar(0) : uchar(unit[0]), text_in(document, slots.package, n)};
        line.done = moved.empty() ? as_it_says(line, s8btd(fdget(document, slots.cost, n))) : done_in(moved);
        line.posted = std::accumulate(line.done.worth.begin(), line.done.worth.end(), i64(0));
        line.stays = line.quantity && !line.done.quantity;
    }
    return lines;
}

void store_seed(MMD* document, const SeedSlots& slots, std::span<const SeedMove> lines)
{
    fdput(document, slots.moved, 0, "");
    for (u16 n = 1; n <= lines.size(); ++n)
        if (const SeedMove& line = lines[n - 1u]; line.seed.variety || line.seed.lot)
            fdput(document, slots.moved, n, done_text(line.done).c_str());
}

// ---- Moves

static std::string package_of(const SeedMove& line)
{
    uchar text[100];
    cpn(line.measure.package.c_str(), text, 99);
    std::string normal = reinterpret_cast<char*>(NormalizeHowpak(text, nullptr));
    if (normal.ends_with(':')) normal.pop_back();
    return normal;
}

static bool moves(const SeedMove& line) { return (line.seed.variety || line.seed.lot) && line.quantity; }

static bool is_same(const SeedMove& line, const SeedMove& old)
{
    const bool same_worth =
        !line.posted || (line.posted == old.posted && (std::all_of(std::begin(line.shares), std::end(line.shares),
                                                                   [](double s) { return s == 0; }) ||
                                                       spread_over(*line.posted, line.shares) == old.done.worth));
    return line.seed.variety == old.seed.variety && line.seed.lot == old.seed.lot && line.quantity == old.quantity &&
           line.measure.unit == old.measure.unit && line.stays == old.stays && same_worth &&
           package_of(line) == package_of(old);
}

// The last one first: what one line brought, a later one may have taken.
bool take_back_all(u16 dbcur, std::span<const SeedMove> lines)
{
    return std::all_of(lines.rbegin(), lines.rend(),
                       [dbcur](const SeedMove& line) { return !moves(line) || take_back_seed(dbcur, line); });
}

bool repeat_all(u16 dbcur, std::span<const SeedMove> lines)
{
    return std::all_of(lines.begin(), lines.end(),
                       [dbcur](const SeedMove& line) { return !moves(line) || repeat_seed(dbcur, line); });
}

bool exchange_seed(u16 dbcur, const std::vector<SeedMove>& before, std::vector<SeedMove>& now)
{
    std::vector<SeedMove> gone = before;
    std::vector<SeedMove*> come;
    for (SeedMove& line : now) {
        if (!moves(line)) continue;
        const auto same =
            std::find_if(gone.begin(), gone.end(), [&line](const SeedMove& old) { return is_same(line, old); });
        if (same == gone.end()) {
            come.push_back(&line);
        } else {
            line.done = same->done;
            gone.erase(same);
        }
    }
    return take_back_all(dbcur, gone) &&
           std::all_of(come.begin(), come.end(), [dbcur](SeedMove* line) { return move_seed(dbcur, *line); });
}

bool in_history(u16 dbcur, DMA lot, DMA document, u16 day, const std::string& words, bool listed)
{
    Record record;
    if (!hold_other(dbcur, lot, record)) return false;
    if (!record) return true;
    u16 found = 0;
    for (u16 line = rllin(record, rec::lot::history); line; --line) {
        if (rlget(record, rec::lot::history, line) != document) continue;
        if (listed && !found) {
            found = line;
            continue;
        }
        fddel(record, rec::lot::history_text, line);
        fddel(record, rec::lot::history_date, line);
        rldel(record, rec::lot::history, line);
        if (found) --found;
    }
    if (listed) {
        const u16 line =
            found ? found : u16(std::max(fdlin(record, rec::lot::history_text), rllin(record, rec::lot::history)) + 1);
        fdput(record, rec::lot::history_text, line, words.substr(0, 38).c_str());
        fdput(record, rec::lot::history_date, line, stodt2000(day));
        rlput(record, rec::lot::history, line, document);
    }
    return rcwrt(dbcur, record);
}

}  // namespace seed
