// Seed on hand, what it is worth, and what orders still expect.
#include "seed_audit.h"
#include "accounting.h"
#include "../../trade/goods.h"
#include "rec/ee.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_si.h"
#include "rec/variety.h"

constexpr SeedColumns of_invoices(int file, u16 variety, u16 lot, int quantity, int unit, int package, int moved)
{
    return {file, variety, lot, quantity, unit, package, moved, true};
}
const SeedColumns bought =
    of_invoices(rec::seed_pi::file, rec::seed_pi::variety, rec::seed_pi::lot, rec::seed_pi::received,
                rec::seed_pi::unit, rec::seed_pi::package, rec::seed_pi::moved);
const SeedColumns sold =
    of_invoices(rec::seed_si::file, rec::seed_si::variety, rec::seed_si::lot, rec::seed_si::quantity,
                rec::seed_si::unit, rec::seed_si::package, rec::seed_si::moved);
const SeedColumns used = {
    rec::process::file,    rec::process::in_variety, rec::process::in_lot,   rec::process::in_quantity,
    rec::process::in_unit, rec::process::in_package, rec::process::in_moved, false};
const SeedColumns made = {
    rec::process::file,     rec::process::out_variety, rec::process::out_lot,   rec::process::out_quantity,
    rec::process::out_unit, rec::process::out_package, rec::process::out_moved, false};

const SeedColumns booked = {rec::seed_gj::file, rec::seed_gj::variety, rec::seed_gj::lot,   rec::seed_gj::quantity,
                            rec::seed_gj::unit, rec::seed_gj::package, rec::seed_gj::moved, false};

bool moves_seed(MMD* document)
{
    if (document->MMD_RCD->RCD_fl != rec::process::file) return !is_void(document);
    using namespace rec::process;
    return !(fixget<u16>(document, status) & (f_void | f_commits_only | f_template));
}

static std::vector<std::string> parted(const std::string& text)
{
    std::vector<std::string> parts{""};
    for (const char c : text)
        if (c == '\xFE')
            parts.emplace_back();
        else
            parts.back() += c;
    return parts;
}

// ---- Lots and varieties

static i64 number_at(const std::vector<std::string>& parts, size_t i)
{
    return i < parts.size() ? s8btd(parts[i].c_str()) : 0;
}

static DMA master_of(DMA variety)
{
    const Record record(rcred(0, variety));
    const DMA master = record ? rlget(record, rec::variety::master, 1) : 0;
    return master ? master : variety;
}

template <class Use>
static void each_move(const SeedColumns& columns, Use use)
{
    each(columns.file, [&](DMA, MMD* document) {
        if (!moves_seed(document)) return;
        for (u16 line = 1; line <= fdlin(document, columns.moved); ++line) {
            const std::string text = line_of(document, columns.moved, line);
            if (text.empty()) continue;
            const DMA lot = rlget(document, columns.lot, line);
            use(document, line, lot ? lot : master_of(rlget(document, columns.variety, line)), parted(text));
        }
    });
}

// The log knows which words and lines of a record were typed, as they were and as they are.
static i64 typed_change(const std::string& values, const std::string& slot)
{
    for (size_t at = 0; at < values.size();) {
        const size_t end = std::min(values.find('\xFF', at), values.size());
        if (values.compare(at, slot.size() + 2, slot + ": ") == 0)
            return s8btd(values.substr(at + slot.size() + 2, end - at - slot.size() - 2).c_str());
        at = end + 1;
    }
    return 0;
}

static i64 typed_fixed(const std::string& values, int slot)  // of 8 bytes, which the log shows as four words
{
    u64 value = 0;
    for (int word = 0; word < 4; ++word)
        value += u64(typed_change(values, "B" + std::to_string(-slot - 6 + 2 * word) + ":2")) << (16 * word);
    return i64(value);
}

SeedAudit::Stocks SeedAudit::without_documents()
{
    Stocks stocks;
    const auto read = [](MMD* record, int on_hand, int worth) {
        Stock stock;
        stock.quantity = fixget<i64>(record, on_hand);
        for (size_t i = 0; i < stock.worth.size(); ++i) stock.worth[i] = s8btd(fdget(record, worth, u16(i + 1)));
        return stock;
    };
    each(rec::lot::file, [&](DMA at, MMD* lot) { stocks[at] = read(lot, rec::lot::on_hand, rec::lot::worth); });
    each(rec::variety::file,
         [&](DMA at, MMD* variety) { stocks[at] = read(variety, rec::variety::on_hand, rec::variety::worth); });
    each(rec::lot::file, [&](DMA at, MMD* lot) {  // a variety has what its lots have, in its own measure
        const DMA variety = rlget(lot, rec::lot::variety, 1);
        const i64 there = fixget<i64>(lot, rec::lot::on_hand);
        if (variety && there)
            stocks[variety].quantity -= converted({variety, at}, there, {}, measure_of({variety, 0})).value_or(0);
    });
    for (const SeedColumns* const columns : {&bought, &sold, &used, &made, &booked})
        each_move(*columns, [&](MMD*, u16, DMA moved, const std::vector<std::string>& done) {
            Stock& stock = stocks[moved];
            stock.quantity -= number_at(done, 0);
            for (size_t i = 0; i < stock.worth.size(); ++i) stock.worth[i] -= number_at(done, i + 1);
        });
    each(rec::ee::file, [&](DMA, MMD* event) {
        const DMA about = rlget(event, rec::ee::record, 1);
        const Record record(stocks.contains(about) ? rcred(0, about) : nullptr);
        if (!record || fixget<u16>(event, rec::ee::operation) != rec::ee::o_changed) return;
        const bool is_lot = record->MMD_RCD->RCD_fl == rec::lot::file;
        const std::string before(ctext(fdget(event, rec::ee::old_values, 0)).whole()),
            after(ctext(fdget(event, rec::ee::new_values, 0)).whole());
        const int on_hand = is_lot ? int(rec::lot::on_hand) : int(rec::variety::on_hand);
        Stock& stock = stocks[about];
        stock.quantity -= typed_fixed(after, on_hand) - typed_fixed(before, on_hand);
        for (size_t i = 0; i < stock.worth.size(); ++i) {
            const std::string slot = "F" + std::to_string(is_lot ? int(rec::lot::worth) : int(rec::variety::worth)) +
                                     "." + std::to_string(i + 1);
            stock.worth[i] -= typed_change(after, slot) - typed_change(before, slot);
        }
    });
    return stocks;
}

static std::map<DMA, i64> beside_places()
{
    std::map<DMA, i64> rest;
    each(rec::lot::file, [&](DMA at, MMD* lot) {
        i64& sum = rest[at] = fixget<i64>(lot, rec::lot::on_hand);
        for (u16 line = 1; line <= fdlin(lot, rec::lot::sub_quantity); ++line)
            sum -= s8btd(fdget(lot, rec::lot::sub_quantity, line));
    });
    return rest;
}

// The unit cost is the sum of its elements, and each element what is on hand is worth, shared out.
static std::string costs_fault(DMA, MMD* lot)
{
    constexpr int elements[] = {rec::lot::cost_0, rec::lot::cost_1, rec::lot::cost_2,  rec::lot::cost_3,
                                rec::lot::cost_4, rec::lot::cost_5, rec::lot::cost_6,  rec::lot::cost_7,
                                rec::lot::cost_8, rec::lot::cost_9, rec::lot::cost_10, rec::lot::cost_11};
    std::string fault;
    const i64 on_hand = fixget<i64>(lot, rec::lot::on_hand);
    i64 worth_of_all = 0;
    for (u16 element = 1; element <= 13; ++element) worth_of_all += s8btd(fdget(lot, rec::lot::worth, element));
    const bool is_shared = on_hand > 0 && worth_of_all > 0 && line_of(lot, rec::lot::cost_basis).empty();
    const auto test = [&](i64 cost, u16 element) {
        if (!is_shared || line_of(lot, rec::lot::worth, 1).empty()) return;
        const i64 worth = s8btd(fdget(lot, rec::lot::worth, element));
        if (worth < 0 && !cost) return;  // of a lot that had cost nothing before somebody typed what it costs
        const __int128 each = __int128(worth) * 1000000;  // cents and four decimals twice
        const __int128 off = each - __int128(cost) * on_hand;
        if (off * 2 > on_hand || off * 2 < -on_hand)
            fault += "lot " + line_of(lot, 1) + ": element " + std::to_string(element - 1) + " costs " +
                     std::to_string(cost) + " and is worth " + std::to_string(worth) + "\n";
    };
    i64 sum = 0;
    for (u16 i = 0; i < std::size(elements); ++i) {
        const i64 cost = s8btd(fdget(lot, elements[i], 1));
        test(cost, u16(i + 1));
        sum += cost;
    }
    i64 others = 0;
    for (u16 line = 1; line <= fdlin(lot, rec::lot::other_costs); ++line)
        others += s8btd(fdget(lot, rec::lot::other_costs, line));
    test(others, 13);
    if (const i64 cost = s8btd(fdget(lot, rec::lot::unit_cost, 1)); cost != sum + others)
        fault += "lot " + line_of(lot, 1) + " costs " + std::to_string(cost) + ", its elements " +
                 std::to_string(sum + others) + "\n";
    return fault;
}

// In another unit, package or variety. From then on its documents say in the new measure what they have moved.
std::map<DMA, size_t> SeedAudit::recounted()
{
    const auto slot = [](char kind, int number) { return std::string("\xFF") + kind + std::to_string(number); };
    const std::map<int, std::vector<std::string>> measures = {
        {rec::lot::file,
         {slot('B', -rec::lot::unit), slot('B', -rec::lot::seed_count), slot('F', rec::lot::package),
          slot('R', rec::lot::variety), slot('R', rec::lot::master)}},
        {rec::variety::file,
         {slot('B', -rec::variety::unit), slot('F', rec::variety::seed_count), slot('F', rec::variety::package),
          slot('F', rec::variety::package2), slot('R', rec::variety::master)}}};
    std::map<DMA, size_t> times;
    each(rec::ee::file, [&](DMA, MMD* event) {
        const DMA about = rlget(event, rec::ee::record, 1);
        const Record record(rcred(0, about));
        const auto slots = record ? measures.find(record->MMD_RCD->RCD_fl) : measures.end();
        if (slots == measures.end()) return;
        const std::string values = "\xFF" + std::string(ctext(fdget(event, rec::ee::new_values, 0)).whole());
        times[about] += std::ranges::any_of(slots->second, [&values](const std::string& typed) {
            return values.find(typed + ":") != values.npos || values.find(typed + ".") != values.npos;
        });
    });
    return times;
}

// A master that was moved to another variety still says how large the bags of its sub-lots are, and only its own variety
// hears when it says otherwise.
static std::set<DMA> varieties_left_by_masters()
{
    std::set<DMA> left;
    each(rec::lot::file, [&](DMA, MMD* lot) {
        const Record master(rcred(0, rlget(lot, rec::lot::master, 1)));
        const DMA variety = rlget(lot, rec::lot::variety, 1);
        if (master && rlget(master, rec::lot::variety, 1) != variety) left.insert(variety);
    });
    return left;
}

std::string SeedAudit::stock_fault()
{
    std::string fault;
    for (const DMA variety : varieties_left_by_masters()) stock_otherwise_.erase(variety);
    for (const auto& [record, stock] : without_documents()) {
        const Stock before = stock_otherwise_.try_emplace(record, stock).first->second;  // a new one was typed
        if (stock == before) continue;
        i64 cents = 0;
        for (size_t i = 0; i < stock.worth.size(); ++i) cents += stock.worth[i] - before.worth[i];
        const Record about(rcred(0, record));
        if (!about) continue;  // deleted, whoever names it
        fault += std::string(about->MMD_RCD->RCD_fl == rec::lot::file ? "lot " : "variety ") + line_of(about, 1) +
                 " has " + std::to_string(stock.quantity - before.quantity) +
                 " more on hand than its documents say, worth " + std::to_string(cents) + " cents more" +
                 (cents || stock.quantity != before.quantity ? "" : ", or other elements") + "\n";
    }
    for (const auto& [lot, rest] : beside_places())
        if (rest && rest != places_before_[lot])
            fault += "lot " + line_of(Record(rcred(0, lot)), 1) + " has " + std::to_string(rest) + " at no place\n";
    each(rec::lot::file, [&](DMA at, MMD* lot) { fault += costs_fault(at, lot); });
    return fault;
}

// ---- The books

static i64 posted_at(MMD* document, u16 journal, int lines, u16 line)
{
    const Record entry(document ? rcred(0, rlget(document, journal, 1)) : nullptr);
    const i16 number = document ? sbtos(fdget(document, lines, line)) : i16(0);
    return entry && number > 0 ? s8btd(fdget(entry, rec::tj::amount, u16(number))) : 0;
}

// All of a bill may wait, or one line for what is still to come.
static u32 flags_on(MMD* bill, u16 line)
{
    return fixget<u16>(bill, rec::seed_pi::status) | u32(fixget<u16>(bill, rec::seed_pi::status_high)) << 16 |
           btflag(line_of(bill, rec::seed_pi::line_flags, line).c_str());
}

// Lots change by the cents that stand on the account of their seed.
static std::string worth_fault()
{
    std::string fault;
    const auto compare = [&](MMD* document, u16 line, const std::vector<std::string>& done, i64 posted) {
        i64 worth = 0;
        for (size_t i = 1; i <= std::tuple_size_v<Worth>; ++i) worth += number_at(done, i);
        if (worth != posted)
            fault += called(document) + ", line " + std::to_string(line) + ", moves " + std::to_string(worth) +
                     " cents and posts " + std::to_string(posted) + "\n";
    };
    using Done = const std::vector<std::string>&;
    constexpr u32 f_not_here = 0x8000, f_free = 0x80000000;
    each_move(bought, [&](MMD* bill, u16 line, DMA, Done done) {
        using namespace rec::seed_pi;
        if (!rlget(bill, lot, line) && !number_at(done, 0)) return;  // work, which nobody stocks
        // What growers are advanced has the same mark, and brings the seed its worth.
        const u32 flags = flags_on(bill, line);
        const bool is_free = flags & f_free && line_of(bill, paid_as).empty();
        const bool waits = flags & (f_hold | f_unposted) && !(flags & f_not_here) && line_of(bill, paid_as).empty();
        compare(bill, line, done,
                is_free || waits ? 0 : posted_at(bill, tj, entry, line) + posted_at(bill, tj, variance_offset, line));
    });
    each_move(sold, [&](MMD* invoice, u16 line, DMA, Done done) {
        compare(invoice, line, done, posted_at(invoice, rec::seed_si::journal, rec::seed_si::stock_line, line));
    });
    each_move(booked, [&](MMD* document, u16 line, DMA, Done done) {
        compare(document, line, done, posted_at(document, rec::seed_gj::tj, rec::seed_gj::entry, line));
    });
    const auto process = [&](bool is_input) {
        each_move(is_input ? used : made, [&](MMD* document, u16 line, DMA, Done done) {
            using namespace rec::seed_gj;
            if (CheckFlagString(fdget(document, rec::process::codes, 1), "T")) return;
            const Record entries(rcred(0, rlget(document, rec::process::gj, 1)));
            const u16 before = is_input ? u16(0) : rllin(document, used.variety);
            const u16 at = u16(2 * (before + line) - (is_input ? 0 : 1));
            compare(document, line, done, posted_at(entries, tj, entry, at));
        });
    };
    process(true);
    process(false);
    return fault;
}

// ---- Orders

// In thousandths of a pound, since receipts and orders count in units of their own. What can't be weighed counts nothing,
// but words count pieces.
static i64 weight(const Seed& seed, i64 quantity, const std::string& unit, const std::string& package)
{
    const Measure measure{unit.empty() ? uchar('L') : uchar(unit[0]), package};
    return (seed.variety ? counted_in(seed, quantity, measure, {'L', ""}) : quantity) / 10;
}

// What was never agreed in a contract is drawn from none of its lines. Without a variety it is known by its words.
static bool is_agreed(DMA contract, DMA variety, const std::string& words = "")
{
    const Record record(rcred(0, contract));
    const u16 last =
        record ? std::max(rllin(record, rec::seed_po::variety), fdlin(record, rec::seed_po::description)) : u16(0);
    for (u16 line = 1; line <= last; ++line)
        if (master_of(rlget(record, rec::seed_po::variety, line)) == master_of(variety) &&
            (variety || line_of(record, rec::seed_po::description, line) == words))
            return true;
    return false;
}

// A bill may bring something else on the line that it names, as long as that stands: one in its place has a new number.
static u16 line_named(MMD* order, const std::string& number)
{
    namespace po = rec::seed_po;
    // Of a line without seed and words the clerk may have typed what is open.
    const u16 last = order ? std::max(fdlin(order, po::open_quantity), rllin(order, po::variety)) : u16(0);
    for (u16 line = 1, place = 0; line <= last; ++line) {
        place = u16(place + line_of(order, po::parted, line).empty());
        const std::string typed = rlget(order, po::drawn_on, line) ? "" : line_of(order, po::line_no, line),
                          own = typed.empty() ? line_of(order, po::line_number, line) : typed;
        if (number == (own.empty() ? std::to_string(place) : own)) return line;
    }
    return 0;
}

// It counts there as what was ordered, whose thousand seeds weigh something else.
static bool drew_as_another(MMD* order, u16 line, DMA document, DMA variety)
{
    const std::string drawn = "," + line_of(order, rec::seed_po::drawn, line);
    return master_of(rlget(order, rec::seed_po::variety, line)) != master_of(variety) &&
           drawn.find("," + std::to_string(document) + ":") != drawn.npos;
}

// Another variety of the same kind may stand for what was agreed: the clerk is asked.
static bool was_asked_about(MMD* order, const Seed& seed)
{
    const auto kind_of = [](DMA variety) { return line_of(Record(rcred(0, variety)), rec::variety::kind); };
    for (u16 line = 1; order && line <= rllin(order, rec::seed_po::variety); ++line)
        if (const DMA variety = rlget(order, rec::seed_po::variety, line);
            variety && master_of(variety) != master_of(seed.variety) && kind_of(variety) == kind_of(seed.variety))
            return true;
    return false;
}

// A contract for other lots leaves what comes of this one alone.
static bool takes_lot(const SeedAudit::Lots& ordered, const Seed& seed)
{
    const auto master_lot = [](DMA lot) {
        const Record record(lot ? rcred(0, lot) : nullptr);
        return record ? rlget(record, rec::lot::master, 1) : 0;
    };
    return std::ranges::any_of(ordered, [&](const auto& line) {
        const auto& [variety, lot] = line;
        return master_of(variety) == master_of(seed.variety) &&
               (!lot || lot == seed.lot || master_lot(seed.lot) == lot || (seed.lot && master_lot(lot) == seed.lot));
    });
}

// What comes of a lot gives it to its contract until it goes. A load in between met that lot there, which no record
// tells afterwards.
void SeedAudit::watch()
{
    each(rec::seed_po::file, [this](DMA at, MMD* order) {
        Lots lots;
        for (u16 line = 1; line <= rllin(order, rec::seed_po::variety); ++line)
            lots.emplace_back(rlget(order, rec::seed_po::variety, line), rlget(order, rec::seed_po::lot, line));
        lots_seen_[at].insert(lots);
    });
}

// What was ordered by live seed of any lot counts that: more came in bulk. Of seed that nobody has tested all counts.
static i64 in_bulk(MMD* order, u16 line, DMA lot, i64 pounds)
{
    const double live = line_of(order, rec::seed_po::pls_mark, line) == "." ? GetLotPLS(lot) : 0;
    return live > 0 ? i64(double(pounds) / live) : pounds;
}

// What a document that stands brings on an order, as its lines say.
struct Brought {
    i64 agreed = 0;               // of varieties on the order
    std::vector<i64> fitting;     // of these what its lots allow, each time that they were others
    bool is_for_another = false;  // variety, or may be
    std::string lines;
    std::map<DMA, std::set<DMA>> lots;  // by variety: seeds of one may be larger than those of another
};
using BroughtBy = std::map<std::pair<DMA, DMA>, Brought>;  // by order and document

static BroughtBy brought_on_orders(const std::map<DMA, std::set<SeedAudit::Lots>>& lots_seen)
{
    namespace po = rec::seed_po;
    BroughtBy all;
    const auto add = [&](DMA on, MMD* document, const Seed& seed, i64 quantity, const std::string& unit,
                         const std::string& package, bool is_agreed, bool needs_lot, u16 ordered_on = 0) {
        Brought& brought = all[{on, document->MMD_RCD->RCD_mlDMA}];
        const i64 weighs = is_agreed ? weight(seed, quantity, unit, package) : 0,
                  pounds = ordered_on ? in_bulk(document, ordered_on, seed.lot, weighs) : weighs;
        brought.agreed += pounds;
        const auto seen = lots_seen.find(on);
        if (seen != lots_seen.end()) {
            brought.fitting.resize(seen->second.size());
            for (size_t i = 0; const SeedAudit::Lots& lots : seen->second)
                brought.fitting[i++] += !needs_lot || takes_lot(lots, seed) ? pounds : 0;
        }
        brought.lots[master_of(seed.variety)].insert(seed.lot);
        brought.is_for_another |= was_asked_about(Record(rcred(0, on)), seed);
        // Live seed of any lot, or of one that nobody has tested, is as much in bulk as that of the lot for which its
        // contract is. So it was when a lot came on the order since.
        const bool any_lot = ordered_on && (!seed.lot || GetLotPLS(seed.lot) <= 0 ||
                                            !line_of(document, rec::seed_po::lot_given, ordered_on).empty());
        brought.is_for_another |= any_lot && line_of(document, rec::seed_po::pls_mark, ordered_on) == ".";
        for (const i64 part : {i64(seed.variety), i64(seed.lot), quantity}) brought.lines += std::to_string(part) + " ";
        brought.lines += unit + " " + package + "\n";
    };
    each(po::file, [&](DMA, MMD* order) {
        if (CheckFlagString(fdget(order, po::codes, 1), "0,C")) return;
        for (u16 line = 1; line <= rllin(order, po::drawn_on); ++line) {
            const DMA contract = rlget(order, po::drawn_on, line), variety = rlget(order, po::variety, line);
            if (contract && (variety || !line_of(order, po::description, line).empty()))
                add(contract, order, {variety, rlget(order, po::lot, line)},
                    typed_quantity(line_of(order, po::ordered, line)), line_of(order, po::unit, line),
                    line_of(order, po::package, line),
                    is_agreed(contract, variety, line_of(order, po::description, line)), false, line);
        }
    });
    each(rec::seed_pi::file, [&](DMA, MMD* bill) {
        using namespace rec::seed_pi;
        if (is_void(bill)) return;
        for (u16 line = 1; line <= rllin(bill, order); ++line) {
            const DMA on = rlget(bill, order, line), its = rlget(bill, variety, line);
            const i64 quantity = typed_quantity(line_of(bill, received, line));
            if (!on || !quantity || (!its && line_of(bill, description, line).empty()) ||
                flags_on(bill, line) & (f_hold | f_unposted))
                continue;
            const Record ordered(rcred(0, on));
            const u16 named = line_named(ordered, line_of(bill, po_line, line));
            add(on, bill, {its, rlget(bill, lot, line)}, quantity, line_of(bill, unit, line),
                line_of(bill, package, line), named || is_agreed(on, its, line_of(bill, description, line)), false);
            const DMA own = bill->MMD_RCD->RCD_mlDMA;
            all[{on, own}].is_for_another |= named && drew_as_another(ordered, named, own, its);
        }
    });
    each(rec::process::file, [&](DMA, MMD* receipt) {
        using namespace rec::process;
        const uchar* const operations = fdget(receipt, codes, 1);
        if (!moves_seed(receipt) || !CheckFlagString(operations, "6") || CheckFlagString(operations, "U")) return;
        for (u16 line = 1; line <= rllin(receipt, out_variety); ++line) {
            const bool is_load = fixget<u16>(receipt, status) & f_receiver;
            const DMA own = rlget(receipt, contract, line), on = own || !is_load ? own : rlget(receipt, contract, 1);
            const Seed seed{rlget(receipt, out_variety, line), rlget(receipt, out_lot, line)};
            const i64 quantity = s8btd(fdget(receipt, out_quantity, line));
            const Record lot(seed.lot ? rcred(0, seed.lot) : nullptr);
            if (!on || !seed.variety || !quantity) continue;
            const bool counts = !lot || !CheckFlagString(fdget(lot, rec::lot::codes, 1), "PRD");
            add(on, receipt, seed, quantity, line_of(receipt, out_unit, line), line_of(receipt, out_package, line),
                counts && is_agreed(on, seed.variety), true);
        }
    });
    return all;
}

struct OnOrder {
    i64 otherwise = 0;  // what is no longer open and what came beyond, less what documents drew: as typed
    // By document, in thousandths of a pound: the least and the most, as nobody knows which of its lots came on a line.
    std::map<DMA, std::pair<i64, i64>> drawn;
    std::set<DMA> drawers;
    bool has_weight = true;  // who orders by the thousand seeds, or pallets, may get nothing by the pound
    bool is_live = false;    // what came of that counts by the tests of its day; its lots may be tested anew
};

static OnOrder kept_on(MMD* order, const BroughtBy& brought)
{
    namespace po = rec::seed_po;
    OnOrder kept;
    const auto each_part = [](std::string list, auto use) {
        for (size_t end; !list.empty(); list.erase(0, end == list.npos ? end : end + 1))
            use(list.substr(0, end = list.find(',')));
    };
    for (u16 line = 1, last = std::max(fdlin(order, po::open_quantity), rllin(order, po::variety)); line <= last;
         ++line) {
        const Seed seed{rlget(order, po::variety, line), rlget(order, po::lot, line)};
        constexpr i64 many = 1000 * 10000;
        kept.has_weight &=
            !seed.variety || weight(seed, many, line_of(order, po::unit, line), line_of(order, po::package, line)) != 0;
        kept.is_live |= line_of(order, po::pls_mark, line) == ".";
        const bool any_lot = !seed.lot || !line_of(order, po::lot_given, line).empty() ||
                             !line_of(order, po::parted, line).empty();  // also when others had filled it
        const std::string beyond = line_of(order, po::beyond, line);
        kept.otherwise += typed_quantity(line_of(order, po::ordered, line)) -
                          typed_quantity(line_of(order, po::open_quantity, line)) +
                          (beyond.empty() ? 0 : typed_quantity(beyond));
        each_part(line_of(order, po::drawn, line), [&](const std::string& one) {
            const i64 quantity = s8btd(one.substr(one.find(':') + 1).c_str());
            kept.otherwise -= quantity;
            const DMA document = DMA(s8btd(one.substr(0, one.find(':')).c_str()));
            std::set<DMA> lots{seed.lot};
            if (const auto by = brought.find({order->MMD_RCD->RCD_mlDMA, document}); by != brought.end())
                if (const auto came = by->second.lots.find(master_of(seed.variety));
                    came != by->second.lots.end() && (any_lot || !came->second.contains(seed.lot)))
                    lots = came->second;
            std::set<i64> weights;
            for (const DMA lot : lots)
                weights.insert(in_bulk(order, line, lot,
                                       weight({seed.variety, lot}, quantity, line_of(order, po::unit, line),
                                              line_of(order, po::package, line))));
            auto& [least, most] = kept.drawn[document];
            least += *weights.begin();
            most += *weights.rbegin();
        });
    }
    each_part(line_of(order, po::drawers),
              [&](const std::string& one) { kept.drawers.insert(DMA(s8btd(one.c_str()))); });
    return kept;
}

// What has come of an order is what documents that stand have drawn on it, and they drew what they brought.
std::string SeedAudit::orders_fault(bool was_recounted)
{
    std::map<DMA, size_t> typed;  // how often something was typed on the order itself
    each(rec::ee::file, [&](DMA, MMD* event) { ++typed[rlget(event, rec::ee::record, 1)]; });
    constexpr i64 rounded = 100;  // a tenth of a pound: each line is turned into the order's unit once
    std::string fault;
    const BroughtBy brought = brought_on_orders(lots_seen_);
    const bool is_first = drawn_otherwise_.empty();
    const std::map<DMA, size_t> typed_before = typed_;
    each(rec::seed_po::file, [&](DMA at, MMD* order) {
        const std::string name = "order " + line_of(order, 1);
        const bool was_typed = std::exchange(typed_[at], typed[at]) != typed[at];
        const OnOrder kept = kept_on(order, brought);
        std::string unknown;  // of documents that were never filed here, only when they end or are corrected
        for (auto one = brought.lower_bound({at, 0}); one != brought.end() && one->first.first == at; ++one) {
            if (kept.drawers.contains(one->first.second)) continue;
            unknown += std::to_string(one->first.second) + " " + one->second.lines;
            if (!is_first && !brought_.contains(one->first))
                fault += name + " knows nothing of " + called(Record(rcred(0, one->first.second))) + "\n";
        }
        const bool gave_back = std::exchange(unknown_[at], unknown) != unknown;
        i64& otherwise = drawn_otherwise_.try_emplace(at, kept.otherwise).first->second;
        if (!was_typed && !gave_back && kept.otherwise != otherwise)
            fault += name + " has " + std::to_string(kept.otherwise - otherwise) + " less open than documents drew\n";
        otherwise = kept.otherwise;
        for (const DMA document : kept.drawers)
            if (!brought.contains({at, document}))
                fault += name + " keeps what " + called(Record(rcred(0, document))) + " drew, which brings nothing\n";
        for (const auto& [document, drawn] : kept.drawn)
            if (!kept.drawers.contains(document)) fault += name + " keeps what a document drew that it doesn't know\n";
        for (auto one = brought.lower_bound({at, 0}); one != brought.end() && one->first.first == at; ++one) {
            const auto& [agreed, fitting, is_for_another, lines, lots] = one->second;
            const DMA document = one->first.second;
            const bool is_known = brought_.contains(one->first);
            if (std::exchange(brought_[one->first], lines) == lines) continue;
            // What is drawn on an order gives it lots and parts its lines. It draws anew only when it is filed itself.
            const auto before = typed_before.find(document);
            if (is_known && before != typed_before.end() && before->second == typed[document]) continue;
            if (!kept.drawers.contains(document)) continue;
            const auto found = kept.drawn.find(document);
            const auto [least, most] = found == kept.drawn.end() ? std::pair<i64, i64>() : found->second;
            const i64 off = kept.is_live ? most / 5 : rounded;
            const auto is_drawn = [&](i64 pounds) { return pounds >= least - off && pounds <= most + off; };
            if (!kept.has_weight || was_typed || was_recounted || is_for_another || is_drawn(agreed) ||
                std::ranges::any_of(fitting, is_drawn))
                continue;
            fault += called(Record(rcred(0, document))) + " brings " + std::to_string(agreed) +
                     " thousandths of a pound on " + name + " and drew " + std::to_string(least) + "\n";
        }
    });
    return fault;
}

// ---- Back to a day

static u16 day_of(MMD* document, u16 line)
{
    const auto of_entry = [](MMD* posted, u16 relation) {
        const Record entry(posted ? rcred(0, rlget(posted, relation, 1)) : nullptr);
        return entry ? fixget<u16>(entry, rec::tj::date) : u16(0);
    };
    const u16 file = document->MMD_RCD->RCD_fl;
    if (file == rec::seed_pi::file)
        if (const u16 received = fixget<u16>(document, rec::seed_pi::received_on)) return received;
    if (file != rec::process::file) return of_entry(document, rec::seed_si::journal);
    const u16 load = dttos(fdget(document, rec::process::load_date, line));
    return load ? load : of_entry(Record(rcred(0, rlget(document, rec::process::gj, 1))), rec::seed_gj::tj);
}

// What was on hand at the end of a day is what there is now, less what documents moved since.
static std::string counting_fault()
{
    u16 last = 0;
    each(rec::tj::file, [&last](DMA, MMD* entry) { last = std::max(last, fixget<u16>(entry, rec::tj::date)); });
    const u16 days[] = {last, u16(last - 6), u16(last - 100)};
    std::map<DMA, std::array<i64, std::size(days)>> moved;
    for (const SeedColumns* const columns : {&bought, &sold, &used, &made})
        each_move(*columns, [&](MMD* document, u16 line, DMA of, const std::vector<std::string>& done) {
            const u16 day = day_of(document, line);
            for (size_t i = 0; i < std::size(days); ++i)
                if (day > days[i]) moved[of][i] += number_at(done, 0);
        });
    std::string fault;
    const auto compare = [&](const Seed& seed, MMD* record, i64 on_hand) {
        const DMA at = seed.lot ? seed.lot : seed.variety;
        for (size_t i = 0; i < std::size(days); ++i) {
            const i64 wanted = on_hand - moved[at][i],
                      found = count_seed(get_thread_dbcur(), seed, {.day = days[i]}).on_hand;
            if (found != wanted)
                fault += line_of(record, 1) + " is counted as " + std::to_string(found) + " " +
                         std::to_string(last - days[i]) + " days ago, and had " + std::to_string(wanted) + "\n";
        }
    };
    std::set<DMA> in_lots;  // also in those that sleep, which no variety lists
    each(rec::lot::file, [&](DMA at, MMD* lot) {
        in_lots.insert(rlget(lot, rec::lot::variety, 1));
        compare({rlget(lot, rec::lot::variety, 1), at}, lot, fixget<i64>(lot, rec::lot::on_hand));
    });
    each(rec::variety::file, [&](DMA at, MMD* variety) {
        const i64 on_hand = fixget<i64>(variety, rec::variety::on_hand);
        const bool is_other_name = rlget(variety, rec::variety::master, 1);
        if (!is_other_name && !in_lots.contains(at)) return compare({at, 0}, variety, on_hand);
        if (!is_other_name && count_seed(get_thread_dbcur(), {at, 0}, {}).on_hand != on_hand)
            fault += line_of(variety, 1) + " is counted otherwise than it says\n";
    });
    return fault;
}

// ---- All of it

SeedAudit::SeedAudit() : stock_otherwise_(without_documents()), places_before_(beside_places())
{
    watch();
    orders_fault(true);
}

std::string SeedAudit::fault()
{
    watch();
    bool was_recounted = false;
    for (const auto& [lot, times] : recounted()) {
        if (std::exchange(recounted_[lot], times) == times) continue;
        stock_otherwise_.erase(lot);
        was_recounted = true;
    }
    const std::string fault = stock_fault() + worth_fault() + orders_fault(was_recounted) + seed_lists_fault() +
                              seed_numbers_fault() + counting_fault();
    lots_seen_.clear();
    watch();
    return fault;
}
