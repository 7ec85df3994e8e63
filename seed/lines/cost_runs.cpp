// Who has taken of seed whose cost changes.
#include "cost_runs.h"
#include <array>
#include <bit>
#include <mutex>
#include <numeric>
#include <sstream>
#include "../../document/making.h"
#include "bought_seed.h"
#include "growers.h"
#include "on_file.h"
#include "varieties.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;

When load_on(MMD* process, u16 line)
{
    const bool is_load = line && fixget<u16>(process, rec::process::status) & rec::process::f_receiver;
    const u16 day = line ? day_of_load(process, line) : fixget<u16>(process, rec::process::date);
    return load_named(text_in(process, rec::process::came_as, is_load ? line : u16(1)),
                      {process->MMD_RCD->RCD_mlDMA, is_load ? line : u16(0), day});
}

std::string name_of_load(const When& load) { return std::to_string(load.filed) + "/" + std::to_string(load.line); }

When load_named(const std::string& name, When load)
{
    unsigned long long filed = 0;
    if (std::sscanf(name.c_str(), "%llu/%hu", &filed, &load.line) > 0 && filed) load.filed = filed;
    return load;
}

Came by_load(const Came& came, i64 cents)
{
    Came parts;
    i64 all = 0;
    for (const auto& [load, quantity] : came) all += quantity;
    if (all == cents) return came;  // they are the cents of each load
    for (const auto& [load, quantity] : came) {
        parts[load] = share(cents, quantity, all);
        cents -= parts[load];
        all -= quantity;
    }
    return parts;
}

// "46356/81920/1 95000000,46375/90112/0/98304 95000000": the day, which load, and when that has left. Until December 2026 it
// was the day alone.
std::string came_text(const Came& came)
{
    std::string text;
    for (const auto& [load, quantity] : came) {
        text += (text.empty() ? "" : ",") + std::to_string(load.day);
        if (load.filed) text += "/" + name_of_load(load);
        if (load.left) text += "/" + std::to_string(load.left);
        text += " " + std::to_string(quantity);
    }
    return text;
}

static Came came_in(const std::string& text)
{
    Came came;
    std::istringstream loads(text);
    for (std::string one; std::getline(loads, one, ',');) {
        When load;
        unsigned long long filed = 0, left = 0;
        long long quantity = 1;  // without one it all came on that day
        if (std::sscanf(one.c_str(), "%hu/%llu/%hu/%llu", &load.day, &filed, &load.line, &left) < 1 || !load.day)
            continue;
        load.filed = filed;
        load.left = left;
        if (const size_t space = one.find(' '); space != one.npos) quantity = s8btd(one.c_str() + space + 1);
        came[load] = quantity;
    }
    return came;
}

// Until December 2026 a bill on hold gave its lot the worth at once: whoever has taken of that since bears it.
Came came_of(MMD* bill, u16 line)
{
    const Came came = came_in(text_in(bill, rec::seed_pi::ran_from, line));
    const Record entry = came.empty() && waits(bill, line) ? entry_of(get_thread_dbcur(), bill) : Record();
    return entry ? Came{{{.day = fixget<u16>(entry, rec::tj::date)}, 1}} : came;
}

// Each load costs its part of the bill in the end. What it had cost when it came, the bill has taken back.
Came ran_by_load(MMD* bill, u16 line, i64 cents)
{
    Came taken = came_of(bill, line);
    const Came loads = taken;
    const bool is_received = flags_on(bill, line) & f_received;
    std::istringstream all(is_received ? text_in(bill, rec::seed_pi::taken_back, line) : "");
    for (auto& [load, its] : taken) {
        std::string one;
        std::getline(all, one, ',');
        its = s8btd(one.c_str());
        cents += its;
    }
    Came parts = by_load(loads, cents);
    for (const auto& [load, its] : taken) parts[load] -= its;
    return parts;
}

Worth spread_like(i64 cents, const Worth& like)
{
    seedcost shares;
    std::ranges::copy(like, std::begin(shares));
    return spread_over(cents, shares);
}

// What it has cost; out of a lot that owes more than it has, seed may have left for less than nothing.
static Worth cost_of(const SeedMove& line)
{
    return line.done.quantity < 0 ? Worth{} - line.done.worth : line.done.worth;
}
static i64 worth_of(const SeedMove& line) { return std::max<i64>(sum(cost_of(line)), 0); }

static bool is_void_process(MMD* process) { return fixget<u16>(process, rec::process::status) & rec::process::f_void; }

static bool comes_back_whole(u16 dbcur, MMD* process, const Seed& used);

std::string CostRuns::users() const { return users_among(nullptr); }
std::string CostRuns::former_users() const { return former_.empty() ? "" : users_among(&former_); }

std::string CostRuns::users_among(const std::set<DMA>* documents) const
{
    std::set<std::string> users;
    for (const auto& [key, part] : parts_) {
        if (documents && !documents->contains(key.first)) continue;
        const Record document(sum(part.worth) && !part.stays ? rcred(dbcur_, key.first) : nullptr);
        if (!document || (key.second.first == &seed_used && comes_back_whole(dbcur_, document, part.line.seed)) ||
            key.second.first == &seed_made)  // by what it took
            continue;
        const bool is_void = document->MMD_RCD->RCD_fl == rec::process::file
                                 ? is_void_process(document)
                                 : fixget<u16>(document, rec::seed_si::status) & rec::doc::f_void;
        if (!is_void) users.insert(text_in(document, 1));
    }
    return named(users);
}

bool CostRuns::empty() const
{
    return std::ranges::none_of(parts_, [](const auto& one) { return one.second.worth != Worth{}; }) &&
           std::ranges::none_of(lost_, [](const auto& one) { return one.second.second != Worth{}; });
}

std::string CostRuns::named(const std::set<std::string>& numbers)
{
    constexpr size_t room = 120;
    std::string names;
    for (const std::string& one : numbers) names += (names.empty() ? "" : ", ") + one;
    if (names.size() > room) names.replace(room, names.npos, "...");
    return names;
}

constexpr u16 first_day = 10000;  // days are remembered in five figures

DMA stock_of(u16 dbcur, const Seed& seed) { return seed.lot ? seed.lot : master_of(dbcur, seed.variety); }

// Screenings and what else takes no cost keep what was typed for them.
static bool takes_cost(MMD* process, const SeedMove& made)
{
    return made.done.quantity > 0 && !CheckFlagString(fdget(process, rec::process::out_codes, made.of.line), "LOC,T");
}

// All that goes in comes out again, to the cent.
static bool shares_all(MMD* process)
{
    bool shares = CheckFlagString(fdget(process, rec::process::codes, 1), "K,CMP");
    for (u16 line = 1; line <= fdlin(process, rec::process::out_codes); ++line)
        shares |= CheckFlagString(fdget(process, rec::process::out_codes, line), "K") != 0;
    return shares;
}

// Unless all is shared out, a lot that comes out costs what stands beside it; where nothing does, what its lot costs
// anyway. Bags and chemicals are for all.
static bool keeps_lines(MMD* process, const std::vector<SeedMove>& made)
{
    const std::vector<SeedMove> used = seed_on(process, seed_used);
    if (CheckFlagString(fdget(process, rec::process::codes, 1), "K,CMP,0,B")) return false;
    const auto takes_what_is_beside = [&](size_t at) {
        return at < made.size() && takes_cost(process, made[at]) &&
               !CheckFlagString(fdget(process, rec::process::out_codes, u16(at + 1)), "K");
    };
    for (size_t at = 0; at < used.size(); ++at)
        if (used[at].seed.lot && !takes_what_is_beside(at)) return false;
    return true;
}

// Moved, treated or cleaned, all of it is where it was: nobody else bears what it costs.
static bool comes_back_whole(u16 dbcur, MMD* process, const Seed& used)
{
    const std::vector<SeedMove> made = seed_on(process, seed_made);
    const auto is_back = [&](const SeedMove& line) { return stock_of(dbcur, line.seed) == stock_of(dbcur, used); };
    return std::ranges::any_of(made, is_back) &&
           std::ranges::all_of(made, [&](const auto& line) { return is_back(line) || !takes_cost(process, line); });
}

static bool any_takes_cost(MMD* process)
{
    return std::ranges::any_of(seed_on(process, seed_made),
                               [&](const auto& line) { return takes_cost(process, line); });
}

struct CostRuns::History {
    std::deque<Told> moves;  // they stay where they are: a lot may have thousands
    std::set<DMA> sales;
    std::map<Line, Worth> later;
};

// Which processes have made what a process took, and what that was made of. A lot may have hundreds: each is read once.
struct CostRuns::Makers {
    struct Process {
        DMA filed = 0;
        std::map<DMA, DMA> used = {};  // lots, with their varieties
    };
    const u16 dbcur;
    std::map<DMA, DMA> processes = {};  // by what names a load
    std::map<DMA, Process> documents = {};
    std::map<DMA, std::set<std::pair<DMA, DMA>>> makers = {};  // by lot, in the order of their filing
    std::map<DMA, std::set<DMA>> known = {};

    const Process& read(DMA process)
    {
        const auto [found, is_new] = documents.try_emplace(process);
        const Record document(is_new ? rcred(dbcur, process) : nullptr);
        if (!document) return found->second;
        found->second.filed = load_on(document, 0).filed;
        for (const SeedMove& line : seed_on(document, seed_used))
            if (line.seed.lot) found->second.used[line.seed.lot] = line.seed.variety;
        return found->second;
    }

    const std::set<std::pair<DMA, DMA>>& makers_of(DMA lot, DMA variety)
    {
        const auto [found, is_new] = makers.try_emplace(lot);
        if (is_new)
            each_move_since(dbcur, {variety, lot}, 0, [&](const SeedMove& move) {
                if (move.of.slots == &seed_made && move.seed.lot == lot)
                    found->second.insert({read(move.of.document).filed, move.of.document});
            });
        return found->second;
    }

    const std::set<DMA>& before(DMA process)
    {
        const auto [found, is_new] = known.try_emplace(process);
        std::set<DMA>& all = found->second;
        std::map<DMA, DMA> until;  // lots, whose makers are there until then
        for (std::vector<DMA> next(is_new, process); !next.empty();) {
            const Process& one = read(next.back());
            next.pop_back();
            for (const auto& [lot, variety] : one.used) {
                const auto& its = makers_of(lot, variety);
                DMA& last = until[lot];
                for (auto maker = its.lower_bound({last, 0}); maker != its.end() && maker->first < one.filed; ++maker)
                    if (all.insert(maker->second).second) next.push_back(maker->second);
                last = std::max(last, one.filed);
            }
        }
        return all;
    }
};

CostRuns::Told CostRuns::told_of(u16 dbcur, const SeedMove& move, MMD* document)
{
    const bool is_process = document->MMD_RCD->RCD_fl == rec::process::file, is_sale = move.of.slots == &seed_sold,
               is_bill = move.of.slots == &seed_bought, is_money = is_bill && !move.done.quantity;
    const Record journal = is_process ? linked(dbcur, document, rec::process::gj) : Record();
    const Record entry = is_process && !journal ? Record() : entry_of(dbcur, is_process ? journal : document);
    const When made = is_process ? load_on(document, move.of.slots == &seed_made ? move.of.line : u16(0)) : When();
    const bool comes_back = move.of.slots == &seed_used && comes_back_whole(dbcur, document, move.seed);
    return {.move = move,
            .filed = is_process ? made.filed : move.of.document,
            .comes_back = comes_back,
            .passes_on = comes_back && move.done.quantity < 0 && any_takes_cost(document),
            .is_void = is_process ? is_void_process(document)
                                  : is_sale && fixget<u16>(document, rec::seed_si::status) & rec::doc::f_void,
            .is_sealed = !entry || fixget<u16>(entry, rec::tj::flags) & rec::tj::f_exported,
            .posted = entry ? fixget<u16>(entry, rec::tj::date) : u16(0),
            .received = is_bill ? fixget<u16>(document, rec::seed_pi::received_on) : u16(0),
            .made = made,
            .is_found = is_process && CheckFlagString(fdget(document, rec::process::codes, 1), "E"),
            .contract = is_money         ? rlget(document, rec::seed_pi::order, move.of.line)
                        : made.is_load() ? contract_of(document, move.of.line)
                                         : 0,
            .credited = is_sale && move.done.quantity > 0 ? rlget(document, rec::seed_si::memos, 1) : 0,
            .has_credits = is_sale && move.done.quantity < 0 && rllin(document, rec::seed_si::memos),
            .ran = is_money ? came_of(document, move.of.line) : Came(),
            .paid = is_money ? ran_by_load(document, move.of.line, sum(move.done.worth)) : Came()};
}

// On which side of a document a line stands, in the journal.
static constexpr std::pair<char, const SeedSlots*> sides[] = {{'S', &seed_sold}, {'U', &seed_used}, {'M', &seed_made}};

static char letter_of(const SeedSlots* slots)
{
    return std::ranges::find(sides, slots, &std::pair<char, const SeedSlots*>::second)->first;
}
static char while_void(char side) { return char(side + ('a' - 'A')); }

static std::pair<const SeedSlots*, u16> side_and_line(MMD* document, u16 line)
{
    const std::string on = text_in(document, rec::seed_gj::borne_on, line);
    const auto* const side = std::ranges::find(sides, on[0], &std::pair<char, const SeedSlots*>::first);
    return {side == std::end(sides) ? nullptr : side->second, u16(sbtol(on.c_str() + (on[0] != 0)))};
}

static Worth booked_for(u16 dbcur, const SeedMove& line, char side)
{
    Worth booked{};
    const std::string on = side + std::to_string(line.of.line);
    std::set<DMA> documents;  // each has a line for every sale whose cost changed: thousands
    for (Walk entries(dbcur, gbl->gjix3[dbcur], line.seed.variety, line.seed.lot); const DMA address : entries)
        documents.insert(address);
    for (const DMA address : documents) {
        const Record document(rcred(dbcur, address));
        for (u16 at = 1; document && at <= rllin(document, rec::seed_gj::borne_by); ++at)
            if (rlget(document, rec::seed_gj::borne_by, at) == line.of.document &&
                rlget(document, rec::seed_gj::variety, at) == line.seed.variety &&
                rlget(document, rec::seed_gj::lot, at) == line.seed.lot &&
                text_in(document, rec::seed_gj::borne_on, at) == on)
                booked = booked + seed_on(document, seed_booked)[at - 1u].done.worth;
    }
    return booked;
}

Worth later_cost(u16 dbcur, const SeedMove& line) { return booked_for(dbcur, line, letter_of(line.of.slots)); }
Worth later_cost_while_void(u16 dbcur, const SeedMove& line)
{
    return Worth{} - booked_for(dbcur, line, while_void(letter_of(line.of.slots)));
}

// Nearly all the time goes into reading documents. Whoever corrects one asks several times what follows from it, before he
// holds what changes and afterwards: it is read anew once somebody has filed something.
std::shared_ptr<const CostRuns::History> CostRuns::history_of(const Seed& seed, MMD* record) const
{
    struct Known {
        u64 commits;
        u32 version;  // nobody moves a lot's seed without writing the lot
        std::shared_ptr<const History> history;
    };
    static std::mutex word;
    static std::map<std::pair<u16, DMA>, Known> known;
    const DMA address = record->MMD_RCD->RCD_mlDMA;
    const u64 commits = krt_commits_read(dbcur_);
    const auto is_fresh = [&](const Known& one) { return one.commits == commits; };
    {
        const std::lock_guard guard(word);
        std::erase_if(known, [&](const auto& one) { return commits && !is_fresh(one.second); });
        const auto found = known.find({record->MMD_dbID, address});
        if (found != known.end() && is_fresh(found->second) && found->second.version == record->MMD_age)
            return found->second.history;
    }
    const auto history = std::make_shared<History>();
    Record document;  // the moves of one come together: later costs of a lot may be thousands
    DMA read = 0;
    each_move_since(
        dbcur_, seed, 0,
        [&](const SeedMove& move) {
            if (stock_of(dbcur_, move.seed) != address) return;
            if (std::exchange(read, move.of.document) != move.of.document)
                document.reset(rcred(dbcur_, move.of.document));
            if (!document) return;
            const DMA by = move.of.slots == &seed_booked ? rlget(document, rec::seed_gj::borne_by, move.of.line) : 0;
            if (!by && move.of.slots == &seed_sold && move.done.quantity < 0) history->sales.insert(read);
            if (!by) return void(history->moves.push_back(told_of(dbcur_, move, document)));
            Worth& later = history->later[{by, side_and_line(document, move.of.line)}];
            later = later + move.done.worth;
        },
        true);
    const std::lock_guard guard(word);
    if (commits) known[{record->MMD_dbID, address}] = {commits, record->MMD_age, history};
    return history;
}

// A grower's load, by what changes now. What a bill brought is often only on hold, or typed anew.
bool CostRuns::leaves(const Stock& stock, const When& load)
{
    const auto own = stock.came.find(load), more = stock.more.find(load);
    return load.is_load() && own != stock.came.end() && more != stock.more.end() && own->second.quantity > 0 &&
           own->second.quantity + more->second.quantity <= 0;
}

std::vector<std::pair<const CostRuns::Stock*, const CostRuns::Told*>> CostRuns::paid_for_what_leaves() const
{
    std::vector<std::pair<const Stock*, const Told*>> lines;
    for (const auto& [address, stock] : stocks_) {
        if (!stock.history || stock.more.empty()) continue;
        for (const Told& told : stock.history->moves)
            if (std::ranges::any_of(told.ran, [&](const auto& one) { return leaves(stock, one.first); }))
                lines.emplace_back(&stock, &told);
    }
    return lines;
}

bool CostRuns::remember_what_left(MMD* cause) const
{
    const auto lines = paid_for_what_leaves();
    const DMA now = lines.empty() ? 0 : krt_new_address(dbcur_);
    for (const auto& [stock, told] : lines) {
        const SeedMove& line = told->move;
        Record bill;
        if (line.of.document == cause->MMD_RCD->RCD_mlDMA) continue;
        if (!now || !hold_other(dbcur_, line.of.document, bill) || !bill) return false;
        Came came;
        for (const auto& [its, quantity] : told->ran) {
            When load = its;
            if (leaves(*stock, load)) load.left = now;
            came[load] = quantity;
        }
        fdput(bill, rec::seed_pi::ran_from, line.of.line, came_text(came).c_str());
        if (!rcwrt(dbcur_, bill)) return false;
    }
    return true;
}

Worth CostRuns::later_cost_in(const Stock& stock, const SeedMove& move)
{
    if (!stock.history || stock.history->later.empty()) return {};
    const auto found = stock.history->later.find(line_of(move));
    return found == stock.history->later.end() ? Worth() : found->second;
}

static bool is_there(const Heaps& came, const When& load)
{
    const auto own = came.find(load);
    return own != came.end() && own->second.quantity > 0;
}

// What was paid for a load that has left is for the one that takes its place. It brings as much, and may have been
// typed already: nobody had paid for it then, and it came on the same contract. Else it is the next that comes.
Heap* CostRuns::in_place_of(const When& left, const Paid& paid, Heaps& came, const Money& money)
{
    const auto since = came.upper_bound({left.left, 0, left.day});
    const auto same =
        std::find_if(since, came.end(), [&](const auto& heap) { return heap.second.quantity == paid.quantity; });
    if (paid.quantity && same != came.end()) return &same->second;
    const When last_beside{left.filed, u16(-1)};
    for (auto other = money.upper_bound(last_beside); other != money.end() && other->first.filed < left.left; ++other) {
        const auto& [load, its] = *other;
        const bool was_paid = its.since < left.left && its.worth != Worth{},
                   is_its = !paid.contract || its.came_on == paid.contract;
        if (load.is_load() && !was_paid && is_its && is_there(came, load) && came[load].quantity == paid.quantity)
            return &came[load];
    }
    const auto next = std::find_if(since, came.end(), [](const auto& heap) { return heap.second.quantity > 0; });
    return next == came.end() ? nullptr : &next->second;
}

// With the money for each load. Of one that has left, and has none in its place, it stays in the lot, for whoever takes of
// that since.
// Where only its day is known, that is for all that came on that day; when nothing did, for what came next.
Heaps CostRuns::with_money(Heaps came, const Money& money)
{
    std::map<u16, std::vector<Heap*>> days;
    for (auto& [when, heap] : came)
        if (heap.quantity > 0) days[when.day].push_back(&heap);
    for (const auto& [load, paid] : money) {
        Worth worth = paid.worth;
        if (worth == Worth{}) continue;
        if (load.left && !is_there(came, load)) {
            Heap* const other = in_place_of(load, paid, came, money);
            Heap& rest = other ? *other : came[{load.left, 0, load.day}];
            rest.worth = rest.worth + worth;
            continue;
        }
        const auto own = load.filed ? came.find(load) : came.end();
        auto its = days.lower_bound(load.day);
        if (its == days.end() && !days.empty()) --its;
        const std::vector<Heap*> heaps = own != came.end() && own->second.quantity > 0 ? std::vector{&own->second}
                                         : days.empty() ? std::vector{&came[{.day = load.day}]}
                                                        : its->second;
        i64 all = 0;
        for (const Heap* const heap : heaps) all += heap->quantity;
        for (Heap* const heap : heaps) {
            const Worth part = all ? part_of(worth, heap->quantity, all) : worth;
            heap->worth = heap->worth + part;
            worth = worth - part;
            all -= heap->quantity;
        }
    }
    return came;
}

// A bill that was void when the load left doesn't know that: another one may.
void CostRuns::add_money(Money& money, const When& load, const Paid& more)
{
    const auto known = money.try_emplace(load).first;
    Paid& paid = known->second;
    paid.worth = paid.worth + more.worth;
    if (!paid.contract) paid.contract = more.contract;
    if (!paid.quantity) paid.quantity = more.quantity;
    paid.since = std::min(paid.since, more.since);
    if (!paid.came_on) paid.came_on = more.came_on;
    if (known->first.left >= load.left) return;
    auto same = money.extract(known);
    same.key().left = load.left;
    money.insert(std::move(same));
}

// The record is read as it is before anything changes. What documents don't explain was there from the beginning.
CostRuns::Stock& CostRuns::stock(const Seed& seed)
{
    const DMA address = stock_of(dbcur_, seed);
    const auto [known, is_new] = stocks_.try_emplace(address);
    Stock& stock = known->second;
    if (!is_new) return stock;
    stock.address = address;
    stock.seed = seed;
    const Record record(rcred(dbcur_, address));
    if (!record || is_never_stocked(record) || (!seed.lot && rllin(record, rec::variety::lots))) return stock;
    Heap first{fixget<i64>(record, seed.lot ? rec::lot::on_hand : rec::variety::on_hand), ::worth_of(dbcur_, record)};
    stock.history = history_of(seed, record);
    for (const SeedSlots* const slots : {&seed_used, &seed_made})
        if (before_)
            for (const SeedMove& move : seed_on(before_, *slots))
                if (stock_of(dbcur_, move.seed) == address) stock.own.push_back(told_of(dbcur_, move, before_));
    std::vector<const Told*> all;
    for (const Told& told : stock.history->moves)
        if (!is_written_anew(told.move.of.document)) all.push_back(&told);
    for (const Told& told : stock.own) all.push_back(&told);
    for (const Told* const told : all) add_move(stock, *told, first);
    if (const auto lost = stock.history->later.find({address, {}}); lost != stock.history->later.end()) {
        stock.lost = Worth{} - lost->second;
        first.worth = first.worth + stock.lost;
    }
    stock.came[{.day = first_day}] = first;
    std::ranges::sort(stock.takers, {},
                      [](const Taker& one) { return std::pair(one.taking.filed, one.move->of.line); });
    return stock;
}

bool CostRuns::is_written_anew(DMA document) const { return document && document == (before_ ? filed_ : left_out_); }

bool CostRuns::is_closed_on(const Told& told)
{
    if (told.is_sealed) return true;
    const auto [known, is_new] = days_.try_emplace(told.posted);
    if (is_new) known->second = {is_closed(told.posted) || told.posted < first_open_, told.posted < GetPeriodDates()};
    if (!known->second.is_closed && known->second.is_former) former_.insert(told.move.of.document);
    return known->second.is_closed;
}

void CostRuns::add_move(Stock& stock, const Told& told, Heap& first)
{
    const SeedMove& move = told.move;
    const bool is_sale = move.of.slots == &seed_sold, is_used = move.of.slots == &seed_used;
    const bool is_void = (comes_back_ && move.of.document == filed_) || told.is_void;
    const Worth later = is_void ? Worth() : later_cost_in(stock, move), worth = move.done.worth + later;
    stock.is_taken_anew |= move.of.document == filed_ && move.done.quantity < 0;
    if (!is_void) first = first - Heap{move.done.quantity, worth};
    if (move.of.slots == &seed_bought && !move.done.quantity) {  // where nobody was told, the lot has it
        for (const auto& [load, cents] : told.paid) {
            const Worth its = spread_like(cents, worth);
            if (load.filed == move.of.document) {
                stock.came[load].worth = stock.came[load].worth + its;
                stock.along[load] = stock.along[load] + its;
            } else
                add_money(stock.money, load, {its, told.contract, move.of.document, told.ran.at(load)});
        }
        return;
    }
    const bool is_of_other = told.credited && !stock.history->sales.contains(told.credited);
    if (!makers_) makers_ = std::make_shared<Makers>(dbcur_);
    if (move.of.slots == &seed_made) makers_->processes[told.made.filed] = move.of.document;
    if (move.of.slots == &seed_made || told.comes_back || is_of_other) {
        if (told.passes_on && !told.is_sealed && !is_closed(told.posted))
            stock.back.push_back({.move = &move,
                                  .taking = {.quantity = -move.done.quantity,
                                             .has = cost_of(move) - later,
                                             .is_void = true,
                                             .document = move.of.document,
                                             .filed = told.filed}});
        if (is_void) return;
        const When when = is_of_other ? When{move.of.document, 0, told.posted} : told.made;
        stock.came[when] = stock.came[when] + Heap{move.done.quantity, worth};
        stock.made.push_back({line_of(move), when});
        if (told.is_found) stock.found.insert(when);
        if (when.is_load()) add_money(stock.money, when, {.came_on = told.contract});
        return;
    }
    if (!move.done.quantity) {  // money alone: it stays as it is
        Heap& came = stock.came[{move.of.document, 0, told.posted}];
        if (!is_void) came.worth = came.worth + worth;
        return;
    }
    if (!is_sale && !is_used && (move.done.quantity > 0 || move.of.slots == &seed_bought)) {
        Heap& came = stock.came[{move.of.document, 0, told.received ? told.received : told.posted}];
        came = came + Heap{move.done.quantity, worth};
        return;
    }
    Taker taker{&move, {}, is_closed_on(told) && !is_void && (is_sale || is_used), is_used || told.has_credits};
    taker.taking = {.quantity = -move.done.quantity,
                    .has = cost_of(move) + (move.done.quantity < 0 ? Worth{} - later : later),
                    .stays = move.of.document == filed_ || !(is_sale || is_used),
                    .is_void = is_void,
                    .document = move.of.document,
                    .came_back_of = told.credited,
                    .filed = told.filed};
    if (is_used)
        taker.taking.makes = [makers = makers_, process = move.of.document](DMA filed) {
            const auto by = makers->processes.find(filed);
            return by != makers->processes.end() &&
                   (by->second == process || makers->before(by->second).contains(process));
        };
    stock.takers.push_back(taker);
}

// What it costs from now on follows from what came, as that is by now; and what was made of it follows alike.
void CostRuns::run(const Seed& seed)
{
    std::vector<Seed> next{seed};
    std::map<DMA, int> turns;    // seed may come back to where it was taken from: each time less of it
    constexpr int enough = 300;  // when nine tenths of it do, it takes 130 to the last cent
    while (!next.empty()) {
        const Seed now = next.front();
        next.erase(next.begin());
        if (++turns[stock_of(dbcur_, now)] > enough) continue;
        for (const DMA document : bear(stock(now)))
            for (const Seed& made : pass_on(document)) {
                const auto same = [&](const Seed& one) { return stock_of(dbcur_, one) == stock_of(dbcur_, made); };
                if (std::ranges::none_of(next, same)) next.push_back(made);
            }
    }
}

std::vector<const Taking*> CostRuns::takings_of(const Stock& stock)
{
    std::vector<const Taking*> takings;
    for (const Taker& taker : stock.takers) takings.push_back(&taker.taking);
    return takings;
}

// An empty lot is worth nothing: who took the last of it has the rest, whatever others were told.
CostRuns::Rest CostRuns::rest_of_empty(Heap rest, std::span<const Taking* const> takings,
                                       std::span<const Worth> costs) const
{
    std::optional<size_t> last;
    for (size_t at = 0; at < takings.size(); ++at) {
        if (takings[at]->is_void) continue;
        const bool leaves = takings[at]->quantity > 0, stays = takings[at]->stays || takings[at]->document == filed_;
        const Worth& cost = stays ? takings[at]->has : costs[at];
        rest = rest - Heap{takings[at]->quantity, leaves ? cost : Worth{} - cost};
        if (leaves && !stays) last = at;
    }
    return last && !rest.quantity && sum(costs[*last] + rest.worth) >= 0 ? Rest{*last, rest.worth} : Rest();
}

std::set<DMA> CostRuns::bear(Stock& stock)
{
    std::set<DMA> documents;
    if (!stock.history) return documents;  // nobody follows it
    const std::vector<const Taking*> takings = takings_of(stock);
    if (stock.before.empty()) {
        const Heaps came = with_money(stock.came, stock.money);
        Worth lost{};
        stock.before = costs_of(came, takings, &lost);
        std::vector<Worth> costs;
        for (const Bears& one : stock.before) costs.push_back(one.all());
        stock.rest_before = rest_of_empty(all_of(came) - Heap{0, lost}, takings, costs);
    }
    Heaps came = stock.came;
    for (const auto& [when, more] : stock.more) came[when] = came[when] + more;
    for (const auto& [line, when] : stock.made)
        if (const auto part = parts_.find(line); part != parts_.end())
            came[when].worth = line.second.first == &seed_used ? came[when].worth - part->second.worth
                                                               : came[when].worth + part->second.worth;
    Money money = stock.money;
    for (const auto& [load, more] : stock.more_money) add_money(money, load, more);
    Worth left{};  // nobody has taken of that yet
    for (const auto& [load, paid] : std::exchange(money, {})) {
        When its = load;
        if (leaves(stock, load)) its.left = being_filed;
        money[its] = paid;
    }
    for (const auto& [load, paid] : money)
        if (!takings.empty() && load.left > takings.back()->filed && !is_there(came, load) &&
            !in_place_of(load, paid, came, money))
            left = left + paid.worth;
    came = with_money(std::move(came), money);
    Worth lost{};
    const std::deque<Bears> bears = costs_of(came, takings, &lost);
    lost_[stock.address] = {stock.seed, lost - stock.lost};
    std::vector<Worth> costs;
    for (size_t at = 0; at < takings.size(); ++at)
        costs.push_back(cost_from_now(*takings[at], stock.before[at], bears[at]));
    if (const auto& [last, rest] = stock.rest_before; rest != Worth{}) {  // he gives that back
        Taking own = *takings[last];
        own.has = own.has - rest;
        if (std::abs(sum(own.has - stock.before[last].all())) <= rounding(own.quantity))
            costs[last] = cost_from_now(own, stock.before[last], bears[last]);
    }
    if (!stock.is_taken_anew && !costs.empty()) {
        const auto [last, rest] = rest_of_empty(all_of(came) - Heap{0, lost + left}, takings, costs);
        costs[last] = costs[last] + rest;
    }
    for (size_t at = 0; at < takings.size(); ++at) {
        const Taker& taker = stock.takers[at];
        const Worth more = costs[at] - taker.taking.has;
        if (taker.is_closed && sum(more)) closed_.insert(text_in(Record(rcred(dbcur_, taker.taking.document)), 1));
        if (taker.taking.stays || taker.taking.document == filed_) continue;
        if (put(*taker.move, more, taker.is_closed) && taker.passes_on) documents.insert(taker.taking.document);
    }
    tell_who_brings_back(stock, came, documents);
    return documents;
}

// What comes back into its own lot costs nobody more. But it may turn out to have come out elsewhere, or share out its cost
// otherwise: its process knows what that is by now.
void CostRuns::tell_who_brings_back(const Stock& stock, const Heaps& came, std::set<DMA>& documents)
{
    if (stock.back.empty()) return;
    std::vector<const Taking*> takings = takings_of(stock);
    for (const Taker& one : stock.back) takings.push_back(&one.taking);
    std::ranges::stable_sort(takings, {}, &Taking::filed);
    const std::deque<Bears> before = costs_of(with_money(stock.came, stock.money), takings),
                            now = costs_of(came, takings);
    for (const Taker& one : stock.back) {
        if (one.taking.document == filed_) continue;
        const size_t at = size_t(std::ranges::find(takings, &one.taking) - takings.begin());
        if (put(*one.move, cost_from_now(one.taking, before[at], now[at]) - one.taking.has, false))
            documents.insert(one.taking.document);
    }
}

CostRuns::Line CostRuns::line_of(const SeedMove& move) { return {move.of.document, {move.of.slots, move.of.line}}; }

bool CostRuns::put(const SeedMove& move, const Worth& worth, bool stays)
{
    const Line line = line_of(move);
    auto known = parts_.find(line);
    if (known == parts_.end()) {
        if (worth == Worth{}) return false;  // as nearly all that a lot ever had
        known = parts_.emplace(line, Part{move, {}, stays}).first;
    }
    return std::exchange(known->second.worth, worth) != worth;
}

std::vector<Seed> CostRuns::pass_on(DMA address)
{
    const Record document(rcred(dbcur_, address));
    return document->MMD_RCD->RCD_fl == rec::process::file ? share_out(document)
                                                           : give_back(document, seed_on(document, seed_sold));
}

static bool was_sold_from(std::span<const SeedMove> sold, const Seed& seed)
{
    return std::ranges::any_of(sold, [&](const SeedMove& one) { return one.seed.lot == seed.lot; });
}

// So much of it, in stock where it comes back. Nothing: there was none.
static std::optional<Worth> cost_when_sold(u16 dbcur, std::span<const SeedMove> sold, const Seed& back, i64 quantity)
{
    const bool into_other = !was_sold_from(sold, back);  // returns may have a lot of their own
    i64 all = 0;
    Worth worth{};
    for (const SeedMove& one : sold) {
        if (!is_same_variety(dbcur, one.seed.variety, back.variety) || !(into_other || one.seed.lot == back.lot))
            continue;
        all += counted_in(back, -one.done.quantity, measure_of(one.seed), {});
        worth = worth - one.done.worth;
    }
    return all > 0 ? std::optional(part_of(worth, quantity, all)) : std::nullopt;
}

// What came back into its own lot is told there.
std::vector<Seed> CostRuns::give_back(MMD* invoice, std::vector<SeedMove> before)
{
    std::vector<SeedMove> now = seed_on(invoice, seed_sold);
    std::vector<Seed> changed;
    bool are_told = false;
    const auto tell = [&](SeedMove& one) { one.done.worth = one.done.worth + later_cost_in(stock(one.seed), one); };
    for (u16 line = 1; line <= rllin(invoice, rec::seed_si::memos); ++line) {
        const Record credit = linked(dbcur_, invoice, rec::seed_si::memos, line);
        for (const SeedMove& back : credit ? seed_on(credit, seed_sold) : std::vector<SeedMove>()) {
            if (back.done.quantity <= 0 || was_sold_from(now, back.seed)) continue;
            if (!std::exchange(are_told, true)) {
                std::ranges::for_each(before, tell);
                std::ranges::for_each(now, tell);
                for (SeedMove& one : now)
                    if (const auto part = parts_.find(line_of(one)); part != parts_.end())
                        one.done.worth = one.done.worth - part->second.worth;
            }
            const auto cost = [&](const std::vector<SeedMove>& of) {
                return cost_when_sold(dbcur_, of, back.seed, back.done.quantity);
            };
            const std::optional<Worth> is = cost(now), was = cost(before);
            if (!is || !was) continue;  // none of it is on the invoice: it costs what it usually does
            const Worth has = back.done.worth + later_cost_in(stock(back.seed), back),
                        more = or_nothing(has + *is - *was, back.done.quantity) - has;
            const bool stays = is_closed_on(told_of(dbcur_, back, credit));
            if (stays && sum(more)) closed_.insert(text_in(credit, 1));
            if (put(back, more, stays)) changed.push_back(back.seed);
        }
    }
    return changed;
}

static i64 pounds_of(const SeedMove& line)
{
    return converted(line.seed, line.done.quantity, {}, {'L', ""}).value_or(line.done.quantity);
}

// A pound costs what it did when it went in: what was lost on the way is no part of it, unless somebody has typed another
// cost.
static Worth part_in(const SeedMove& made, const SeedMove& used, const Worth& worth)
{
    const i64 went_in = -pounds_of(used), came_out = pounds_of(made);
    if (came_out >= went_in) return worth;
    const i64 alike = share(worth_of(used), came_out, went_in);
    return std::abs(worth_of(made) - alike) <= rounding(made.done.quantity) ? part_of(worth, came_out, went_in) : worth;
}

// What a count has found is not made of what it misses, unless that lay elsewhere. As an index; none: the size.
static size_t found_again(u16 dbcur, MMD* process, const std::vector<SeedMove>& made, const Seed& missing)
{
    const auto is_it = [&](const SeedMove& found) {
        return takes_cost(process, found) && stock_of(dbcur, found.seed) == stock_of(dbcur, missing);
    };
    return size_t(std::ranges::find_if(made, is_it) - made.begin());
}

// What came out of it, each by its weight; by what it was worth where somebody has typed that.
std::vector<Seed> CostRuns::share_out(MMD* process)
{
    const DMA address = process->MMD_RCD->RCD_mlDMA;
    std::vector<SeedMove> made = seed_on(process, seed_made);
    const bool is_count = CheckFlagString(fdget(process, rec::process::codes, 1), "E") && !shares_all(process),
               is_beside = is_count || keeps_lines(process, made);
    bool stays = false;
    Worth rest{};
    std::vector<Worth> beside(made.size());
    for (const auto& [line, part] : parts_)
        if (line.first == address && line.second.first == &seed_used) {
            const std::optional<size_t> element = element_of(dbcur_, part.line.seed);
            const bool has_own = is_beside && (is_count || part.line.seed.lot);
            const size_t own = is_count ? found_again(dbcur_, process, made, part.line.seed) : line.second.second - 1u;
            if (has_own && own == made.size()) continue;  // the loss bears it
            Worth& whose = has_own ? beside[own] : rest;
            const Worth more = has_own ? part_in(made[own], part.line, part.worth) : part.worth;
            for (size_t i = 0; i < whose.size(); ++i) whose[element.value_or(i)] += more[i];
            stays |= part.stays;
        }
    for (SeedMove& line : made) line.done.worth = line.done.worth + later_cost_in(stock(line.seed), line);
    if (stays)
        for (auto& [line, part] : parts_)
            if (line.first == address) part.stays = true;  // also what comes back into its lot
    const auto takes = [&](const SeedMove& line) { return takes_cost(process, line); };
    const bool any_takes = std::ranges::any_of(made, takes);
    if (shares_all(process)) {  // what was typed stays when nothing pays for it, and is paid first when something does
        i64 went_in = 0, came_out = 0;
        for (const SeedMove& line : made) came_out += sum(line.done.worth);
        for (const SeedMove& line : seed_on(process, seed_used))
            went_in -= sum(line.done.worth) + sum(later_cost_in(stock(line.seed), line));
        const i64 more = sum(rest), unpaid = std::clamp<i64>(came_out - went_in, 0, std::max<i64>(more, 0));
        if (!any_takes && went_in + more <= 0)
            rest = {};
        else if (unpaid)
            rest = rest - part_of(rest, unpaid, more);
    }
    i64 cost = 0, pounds = 0;
    for (const SeedMove& line : made)
        if (takes(line)) cost += worth_of(line), pounds += pounds_of(line);
    const auto by_weight = [&](i64 all) {  // as it is shared out on the screen
        std::vector<i64> parts;
        i64 counted = 0, given = 0;
        for (const SeedMove& line : made) {
            if (takes(line)) counted += pounds_of(line);
            const i64 until = share(all, counted, pounds);
            parts.push_back(until - std::exchange(given, until));
        }
        return parts;
    };
    const auto is_alike = [&](const SeedMove& line, i64 part) {
        return !takes(line) || std::abs(worth_of(line) - part) <= 1;
    };
    const bool is_by_weight = any_takes && std::ranges::equal(made, by_weight(cost), is_alike);
    const std::vector<i64> now = by_weight(cost + sum(rest));
    const auto weight = [&](const SeedMove& line) {
        if (!takes(line)) return any_takes ? i64(0) : worth_of(line);
        return is_by_weight ? now[size_t(&line - made.data())] - worth_of(line) : worth_of(line);
    };
    i64 all = 0;
    for (const SeedMove& line : made) all += weight(line);
    std::vector<Seed> changed;
    for (const SeedMove& line : made) {
        const i64 own = weight(line);
        const Worth& its = beside[size_t(&line - made.data())];
        Worth part = its + part_of(rest, own, all);
        part = or_nothing(line.done.worth + part, line.done.quantity) - line.done.worth;
        all -= own;
        rest = rest - (part - its);
        if ((own || is_beside || (is_by_weight && takes(line))) && put(line, part, stays) && !is_void_process(process))
            changed.push_back(line.seed);
    }
    return changed;
}

void CostRuns::add(const Seed& seed, const Heaps& came)
{
    if (std::ranges::all_of(came, [](const auto& one) { return one.second == Heap(); })) return;
    Heaps& more = stock(seed).more;
    for (const auto& [when, heap] : came) more[when] = more[when] + heap;
    run(seed);
}

void CostRuns::add_money(const Seed& seed, const std::map<When, Worth>& more)
{
    if (more.empty()) return;
    for (const auto& [load, worth] : more) add_money(stock(seed).more_money, load, {worth});
    run(seed);
}

void CostRuns::exchange(const Seed& seed, const Heaps& before, const Heaps& now)
{
    Heaps more = now;
    for (const auto& [when, heap] : before) more[when] = more[when] - heap;
    add(seed, more);
}

void CostRuns::add_missing(const Seed& seed, const Heaps& more)
{
    const Record stock(rcred(dbcur_, stock_of(dbcur_, seed)));
    const bool comes = std::ranges::any_of(more, [](const auto& one) { return one.second.quantity > 0; });
    if (comes && stock && fixget<i64>(stock, seed.lot ? rec::lot::on_hand : rec::variety::on_hand) < 0) add(seed, more);
}

Came CostRuns::came_to(const Seed& seed, const Worth& such)
{
    Came came;
    const Stock& its = stock(seed);
    for (const auto& [when, heap] : its.came) {
        if (such != Worth{} && its.found.contains(when)) continue;
        const auto paid = its.money.find(when);
        const auto along = its.along.find(when);
        const Worth worth = (paid == its.money.end() ? Worth() : paid->second.worth) +
                            (along == its.along.end() ? Worth() : along->second);
        const i64 bears = std::inner_product(such.begin(), such.end(), worth.begin(), i64(0));
        if (heap.quantity > 0 && (sum(such) < 0 ? bears < 0 : !bears))
            came[{when.filed, when.line, std::max(when.day, first_day)}] += heap.quantity;
    }
    return came;
}

// While nobody takes more than there is, others keep their cost when a sale is corrected.
static bool is_short_since(const std::deque<Bears>& costs, size_t at)
{
    return std::any_of(costs.begin() + i64(at), costs.end(), [](const Bears& one) { return one.was_short; });
}

std::optional<Worth> CostRuns::cost_had_it_taken(const SeedMove& line, i64 quantity)
{
    const Stock& from = stock(line.seed);
    const auto own = std::ranges::find_if(from.takers, [&](const Taker& taker) {
        const auto& of = taker.move->of;
        return of.document == line.of.document && of.slots == line.of.slots && of.line == line.of.line;
    });
    if (own == from.takers.end() || own->taking.stays || own->taking.quantity <= 0 || quantity <= 0) return {};
    const size_t at = size_t(own - from.takers.begin());
    std::vector<const Taking*> takings = takings_of(from);
    const Heaps came = with_money(from.came, from.money);
    const std::deque<Bears> all_before = costs_of(came, takings);
    const Bears& before = all_before[at];
    Taking other = own->taking;
    other.quantity = quantity;
    takings[at] = &other;
    const std::deque<Bears> all_now = costs_of(came, takings);
    const Bears& now = all_now[at];
    const Taking& was = own->taking;
    const Worth later = later_cost_in(from, *own->move);  // stays in the journal
    const Record stock(rcred(dbcur_, stock_of(dbcur_, line.seed)));
    const i64 there = fixget<i64>(stock, line.seed.lot ? rec::lot::on_hand : rec::variety::on_hand);
    const Worth rest = ::worth_of(dbcur_, stock);
    const bool is_short =
        line.of.slots == &seed_sold && (is_short_since(all_before, at) || is_short_since(all_now, at));
    const auto is_own = [&](const auto& made) { return made.first.first == line.of.document; };
    const bool comes_back = std::ranges::any_of(from.made, is_own);  // some of it: what is left isn't of what it took
    if (!is_short && !comes_back && there > 0 && there + was.quantity == quantity)
        return rest + was.has;  // nothing is left of it, nor of its cost
    const bool took_all = !there && rest == Worth{};
    // Whoever paid more for a pound than moves tell did so for each pound.
    const auto of_each = [&](const Worth& more) {
        if (took_all) return Worth{};
        return std::abs(sum(more)) <= rounding(was.quantity) ? more : part_of(more, quantity, was.quantity);
    };
    const auto with_missing = [&](const Bears& bears) {
        return bears.worth + part_of(was.has, bears.missing, was.quantity);
    };
    const Worth cost = before.is_known() && now.is_known()
                           ? now.all() + of_each(was.has - before.all())
                           : with_missing(now) + of_each(was.has - with_missing(before));
    if (!is_short) return cost + later;
    // Others have more or less of what came later. What they made of it may lie here again, and be part of this sale.
    CostRuns others(dbcur_);
    Stock& stock_then = others.stock(line.seed);
    stock_then.before = all_before;
    stock_then.before[at] = now;
    stock_then.takers[at].taking.quantity = quantity;
    stock_then.takers[at].taking.has = cost;
    others.run(line.seed);
    const auto part = others.parts_.find(line_of(line));
    return cost + (part == others.parts_.end() ? Worth() : part->second.worth) + later;
}

static size_t first_filed_after(std::span<const Taking* const> takings, DMA filed)
{
    const auto since = std::ranges::find_if(takings, [&](const Taking* one) { return one->filed > filed; });
    return size_t(since - takings.begin());
}

Bears CostRuns::bears_among(const Seed& seed, const Taking& another)
{
    const Stock& from = stock(seed);
    std::vector<const Taking*> takings = takings_of(from);
    const size_t at = first_filed_after(takings, another.filed);
    takings.insert(takings.begin() + i64(at), &another);
    return costs_of(with_money(from.came, from.money), takings)[at];
}

static std::optional<Worth> known_cost(const Bears& bears)
{
    return bears.is_known() && sum(bears.all()) > 0 ? std::optional(bears.all()) : std::nullopt;
}

std::optional<Worth> CostRuns::cost_had_it_named(const Seed& seed, i64 quantity, const SeedMove& in_place_of)
{
    const Record document(rcred(dbcur_, in_place_of.of.document)), lot(rcredf(dbcur_, seed.lot, rec::lot::file));
    if (!document || !lot) return {};
    const Told told = told_of(dbcur_, in_place_of, document);
    const bool comes_back = quantity < 0;
    if (!comes_back && fixget<i64>(lot, rec::lot::on_hand) <= quantity && !told.has_credits)
        return {};  // it takes all that there is
    const Bears bears =
        bears_among(seed, {.quantity = quantity, .document = in_place_of.of.document, .filed = told.filed});
    if (comes_back) return known_cost(bears);
    const Worth today = part_of(::worth_of(dbcur_, lot), quantity, fixget<i64>(lot, rec::lot::on_hand));
    // But for rounding it costs the same today: then that is what it had cost when it was typed first.
    if (bears.missing || std::abs(sum(bears.worth - today)) <= rounding(quantity)) return {};
    return bears.worth;
}

Bears CostRuns::come_back(const Seed& seed, i64 quantity, DMA sold)
{
    return bears_among(seed,
                       {.quantity = -quantity, .document = being_filed, .came_back_of = sold, .filed = being_filed});
}

// Nothing: all of it was there when it was sold, or has come since.
std::optional<Worth> CostRuns::cost_while_short(const Seed& seed, i64 quantity, DMA sold)
{
    const Bears bears = come_back(seed, quantity, sold);
    return bears.was_short && bears.is_known() ? std::optional(bears.all()) : std::nullopt;
}

std::optional<Worth> CostRuns::cost_of_last(const Seed& seed, i64 quantity)
{
    return known_cost(come_back(seed, quantity, 0));
}

Heap CostRuns::price_of_missing(const Seed& seed)
{
    const Stock& from = stock(seed);
    return seed::price_of_missing(with_money(from.came, from.money), takings_of(from));
}

static Heap heap_of(u16 dbcur, const Seed& seed)
{
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    return lot ? Heap{fixget<i64>(lot, rec::lot::on_hand), ::worth_of(dbcur, lot)} : Heap();
}

// What is there takes its worth along. Nothing: all costs what the lot does.
static std::optional<Worth> cost_of_more(CostRuns& runs, const Seed& seed, i64 quantity, const Heap& there)
{
    const Heap own = there.quantity > 0 ? there : Heap(),
               price = seed.lot && own.quantity < quantity ? runs.price_of_missing(seed) : Heap();
    if (!price.quantity) return {};
    return own.worth + part_of(price.worth, quantity - own.quantity, price.quantity);
}

void cost_as_taken(u16 dbcur, std::span<const SeedMove> before, std::vector<SeedMove>& now)
{
    CostRuns runs(dbcur), runs_without(dbcur);
    if (!before.empty()) runs_without.leave_out(before.front().of.document);
    std::vector<bool> known(before.size());
    std::vector<SeedMove*> others;
    const auto find = [&](auto&& is_it) {
        for (size_t i = 0; i < before.size(); ++i)
            if (!known[i] && is_it(before[i])) return known[i] = true, &before[i];
        return static_cast<const SeedMove*>(nullptr);
    };
    for (SeedMove& is : now)
        if (!find([&](const SeedMove& was) { return is_as_much(is, was); })) others.push_back(&is);
    std::map<DMA, Heap> lots;  // as the lines above leave them
    for (const SeedMove* const is : others) lots.try_emplace(is->seed.lot, heap_of(dbcur, is->seed));
    for (size_t i = 0; i < before.size(); ++i)
        if (const auto lot = lots.find(before[i].seed.lot); !known[i] && lot != lots.end())
            lot->second = lot->second - Heap{before[i].done.quantity, before[i].done.worth};
    for (SeedMove* const is : others) {
        if (!is->quantity || is->posted) continue;
        const bool comes_back = is->quantity > 0;
        const SeedMove* const was = find([&](const SeedMove& one) {
            return one.seed.lot == is->seed.lot && one.seed.variety == is->seed.variety && one.done.quantity &&
                   (one.done.quantity > 0) == comes_back;
        });
        const std::optional<i64> quantity = converted(is->seed, std::abs(is->quantity), is->measure, {});
        if (!quantity) continue;
        Heap& there = lots[is->seed.lot];
        std::optional<Worth> cost;
        if (was && comes_back)
            cost = part_of(was->done.worth, *quantity, was->done.quantity);
        else if (was)
            cost = runs.cost_had_it_taken(*was, *quantity);
        else if (!before.empty())
            cost = runs_without.cost_had_it_named(is->seed, comes_back ? -*quantity : *quantity, before.front());
        if (!cost && comes_back) continue;  // its sale may tell
        if (!cost) cost = cost_of_more(runs, is->seed, *quantity, there);
        const Heap moved{*quantity, cost ? *cost : part_of(there.worth, *quantity, there.quantity)};
        there = comes_back ? there + moved : there - moved;
        if (!cost) continue;
        is->posted = comes_back ? sum(*cost) : -sum(*cost);
        std::ranges::copy(*cost, std::begin(is->shares));
    }
}

// A lot whose seed is sold before its price is known costs nothing yet, and is told once it is.
static bool has_never_had_any(u16 dbcur, const Seed& seed)
{
    const Record stock(rcred(dbcur, stock_of(dbcur, seed)));
    if (!stock || unit_cost_of(seed, {}) || fixget<i64>(stock, seed.lot ? rec::lot::on_hand : rec::variety::on_hand))
        return false;
    bool has_moved = false;
    each_move_since(dbcur, seed, 0, [&](const SeedMove&) { has_moved = true; });
    return !has_moved;
}

// What it usually costs: as the variety says, else as the newest of its lots that costs something.
static UnitPrice usual_cost(u16 dbcur, const Seed& seed)
{
    UnitPrice cost = cost_of_others(dbcur, seed, {});
    const Record variety = stocked_variety(dbcur, seed.variety);
    for (u16 line = 1; !cost && variety && line <= rllin(variety, rec::variety::lots); ++line)
        cost = unit_cost_of({seed.variety, rlget(variety, rec::variety::lots, line)}, measure_of(seed));
    return cost;
}

void cost_as_sold(u16 dbcur, DMA address, std::vector<SeedMove>& back)
{
    const Record invoice(address ? rcred(dbcur, address) : nullptr);
    std::vector<SeedMove> sold = invoice ? seed_on(invoice, seed_sold) : std::vector<SeedMove>();
    for (SeedMove& line : sold)
        if (line.seed.variety) line.done.worth = line.done.worth + later_cost(dbcur, line);
    CostRuns runs(dbcur);
    for (SeedMove& line : back) {
        const std::optional<i64> own =
            line.quantity > 0 && !line.posted ? converted(line.seed, line.quantity, line.measure, {}) : std::nullopt;
        if (!own) continue;
        std::optional<Worth> cost = cost_when_sold(dbcur, sold, line.seed, *own);
        const Heap there = heap_of(dbcur, line.seed);
        if (cost && there.quantity < 0 && was_sold_from(sold, line.seed))
            cost = runs.cost_while_short(line.seed, *own, address).value_or(*cost);
        if (!cost && there.quantity <= 0) cost = runs.cost_of_last(line.seed, *own);
        if (!cost && there.quantity <= 0) cost = cost_of_more(runs, line.seed, *own, there);
        if (cost) {
            line.posted = sum(*cost);
            std::ranges::copy(*cost, std::begin(line.shares));
        } else if (has_never_had_any(dbcur, line.seed))
            line.posted = price_of_all(usual_cost(dbcur, line.seed), Quantity(*own));
    }
}

bool sell_anew(u16 dbcur, MMD* invoice, const std::vector<SeedMove>& before)
{
    if (before.empty() || !rllin(invoice, rec::seed_si::memos)) return true;
    CostRuns runs(dbcur);
    if (!rcwrt(dbcur, invoice)) return false;
    runs.add_sold(invoice, before);
    return runs.carry_out(invoice);
}

void CostRuns::add_sold(MMD* invoice, const std::vector<SeedMove>& before)
{
    for (const Seed& back : give_back(invoice, before)) run(back);
    for (const SeedMove& sold : seed_on(invoice, seed_sold))
        if (sold.seed.lot && !was_sold_from(before, sold.seed)) come_to_own_lot(sold);
}

// What comes back costs what it did, though its lot got dearer since.
static bool has_only_cost(u16 dbcur, const Seed& seed)
{
    const Heap left = heap_of(dbcur, seed);
    return !left.quantity && left.worth != Worth{};
}

void CostRuns::take_otherwise(const Seed& seed, std::span<const SeedMove> before)
{
    Stock& own = stock(seed);
    std::vector<const Taking*> takings = takings_of(own);
    const Heaps came = with_money(own.came, own.money);
    for (Taker& one : own.takers)
        if (one.taking.document == filed_) one.taking.stays = false;
    const std::deque<Bears> now = costs_of(came, takings);
    std::deque<Taking> former;
    size_t first = takings.size();
    for (size_t at = 0; at < takings.size(); ++at) {
        if (takings[at]->document != filed_) continue;
        first = std::min(first, at);
        const u16 line = own.takers[at].move->of.line;
        const auto was = std::ranges::find(before, line, [](const SeedMove& one) { return one.of.line; });
        Taking& taking = former.emplace_back(*takings[at]);
        taking.is_void = was == before.end();
        if (!taking.is_void) taking.quantity = -was->done.quantity, taking.has = cost_of(*was);
        takings[at] = &taking;
    }
    // What is another lot's by now isn't among them any more. Others lacked seed for it all the same.
    const size_t since = first_filed_after(takings, filed_);
    size_t gone = 0;
    for (const SeedMove& was : before) {
        const bool is_there = std::ranges::any_of(own.takers, [&](const Taker& one) {
            return one.taking.document == filed_ && one.move->of.line == was.of.line;
        });
        if (is_there || was.done.quantity >= 0) continue;
        const Taking& taking = former.emplace_back(
            Taking{.quantity = -was.done.quantity, .has = cost_of(was), .document = filed_, .filed = filed_});
        takings.insert(takings.begin() + i64(since + gone++), &taking);
        first = std::min(first, since);
    }
    own.before = costs_of(came, takings);
    const bool was_short = is_short_since(own.before, first);
    own.before.erase(own.before.begin() + i64(since), own.before.begin() + i64(since + gone));
    own.is_taken_anew = false;
    if (has_only_cost(dbcur_, seed) || was_short || is_short_since(now, first)) run(seed);
}

bool share_missing(u16 dbcur, MMD* invoice, std::span<const SeedMove> before, std::span<const SeedMove> now)
{
    std::map<DMA, std::pair<Seed, i64>> lots;  // so much more was in them
    const auto add = [&](std::span<const SeedMove> lines, int sign) {
        for (const SeedMove& line : lines)
            if (line.seed.lot)
                lots.try_emplace(line.seed.lot, line.seed, 0).first->second.second += sign * line.done.quantity;
    };
    add(before, 1);
    add(now, -1);
    CostRuns runs(dbcur, invoice->MMD_RCD->RCD_mlDMA, now.empty());
    runs.leave_before(GetPeriodDates());
    const bool is_process = invoice->MMD_RCD->RCD_fl == rec::process::file;  // others keep what they cost
    for (const auto& [address, lot] : lots) {
        if (!lot.second || (is_process && !has_only_cost(dbcur, lot.first))) continue;
        std::vector<SeedMove> own;
        std::ranges::copy_if(before, std::back_inserter(own),
                             [&](const SeedMove& line) { return line.seed.lot == address; });
        runs.take_otherwise(lot.first, own);
    }
    return runs.carry_out(invoice);
}

// What came back of a sale lies in the lot of which that turns out to have been: until now it had a cost of its own there,
// and the sale none.
void CostRuns::come_to_own_lot(const SeedMove& sold)
{
    Stock& own = stock(sold.seed);
    if (!own.before.empty()) return;
    std::vector<const Taking*> takings = takings_of(own);
    std::deque<Taking> other;
    std::vector<size_t> back;
    for (size_t at = 0; at < takings.size(); ++at) {
        const bool is_back = takings[at]->quantity < 0 && takings[at]->came_back_of == sold.of.document;
        if (!is_back && takings[at]->document != sold.of.document) continue;
        if (is_back) back.push_back(at);
        takings[at] = &other.emplace_back(*takings[at]);
        (is_back ? other.back().stays : other.back().is_void) = true;
    }
    if (back.empty()) return;
    own.before = costs_of(with_money(own.came, own.money), takings);
    for (const size_t at : back) own.before[at] = {.worth = takings[at]->has, .taken = own.before[at].taken};
    run(sold.seed);
}

void CostRuns::add_remembered(MMD* bill, bool ends)
{
    const std::vector<SeedMove> lines = seed_on(bill, seed_bought);
    for (u16 line = 1; line <= lines.size(); ++line) {
        std::map<When, Worth> money;
        for (const auto& [load, cents] : ran_by_load(bill, line, lines[line - 1u].posted.value_or(0)))
            if (load.filed != bill->MMD_RCD->RCD_mlDMA)  // else it comes and goes with its seed
                money[load] = spread_like(ends ? -cents : cents, lines[line - 1u].done.worth);
        add_money(lines[line - 1u].seed, money);
    }
}

static int field_of_former(MMD* document)
{
    return document->MMD_RCD->RCD_fl == rec::process::file ? rec::process::left_before : rec::seed_pi::left_before;
}

// Until December 2026 growers' statements didn't say in which period that was answered: it holds.
FormerPeriods FormerPeriods::of(MMD* document)
{
    if (!document) return {};
    const std::string day = text_in(document, field_of_former(document), 1),
                      period = text_in(document, field_of_former(document), 2);
    if (day.empty()) return {};
    return {u16(sbtol(day.c_str())), period.empty() ? GetPeriodDates() : u16(sbtol(period.c_str()))};
}

void FormerPeriods::remember(MMD* document) const
{
    if (!answered_in) return;
    fdput(document, field_of_former(document), 1, std::to_string(left_before).c_str());
    fdput(document, field_of_former(document), 2, std::to_string(answered_in).c_str());
}

void FormerPeriods::ask(const char* what, const char* when, std::span<const CostRuns> runs)
{
    std::string former;
    for (const CostRuns& one : runs)
        if (const std::string more = one.former_users(); !more.empty()) former += (former.empty() ? "" : ", ") + more;
    const u16 start = GetPeriodDates();
    const auto stay = [&](const std::string& then, const std::string& users) {
        const std::string question =
            what + (" was sold or used " + then) + " by " + users + ". Correct its cost there, too";
        return !(yesno(MSGF_BOX | MSGF_QUESTION, question.c_str()) & 0xFF);
    };
    if (!former.empty()) {
        if (std::exchange(answered_in, start) != start && stay("before this period", former)) left_before = start;
        return;
    }
    if (!when) return;
    const std::string users = runs[0].users(), closed = runs[0].closed();
    if (left_before && !closed.empty()) return;
    if (!users.empty() && stay(when, users)) {
        left_before = u16(gbl->G_sys_date + 1);
        answered_in = start;
    } else if (!closed.empty()) {
        message(MSGF_NOTE | MSGF_LOG, ("The books of their time are closed: the cost on " + closed +
                                       " stays, and the difference is posted today.")
                                          .c_str());
    }
}

void CostRuns::touches(Touched& t) const
{
    for (const auto& [stock, told] : paid_for_what_leaves()) t.address(told->move.of.document);
    std::vector<SeedMove> lines;
    for (const auto& [key, part] : parts_) {
        if (part.worth == Worth{}) continue;
        lines.push_back(part.line);
        if (part.stays) continue;
        const Record document(rcred(dbcur_, key.first));
        t.address(key.first);
        if (!document) continue;
        const DMA entries = document->MMD_RCD->RCD_fl == rec::process::file ? rlget(document, rec::process::gj, 1) : 0;
        t.address(entries);
        const Record journal(entries ? rcred(dbcur_, entries) : nullptr);
        t.address(rlget(journal ? journal.get() : document.get(), POSTED_ENTRIES, 1));
    }
    touch_seed(t, dbcur_, lines);
}

bool CostRuns::carry_out(MMD* cause) const
{
    return std::ranges::all_of(parts_,
                               [this](const auto& part) {
                                   return part.second.stays || part.second.worth == Worth{} ||
                                          add_worth(dbcur_, part.second.line, part.second.worth);
                               }) &&
           remember_what_left(cause) && post_later_costs(cause);
}

static u16 list_of_later_costs(MMD* document)
{
    return document->MMD_RCD->RCD_fl == rec::process::file ? rec::process::later_costs : rec::seed_pi::later_costs;
}

std::string later_documents(u16 dbcur, MMD* document)
{
    std::string text;
    const u16 list = document ? list_of_later_costs(document) : u16(0);
    for (u16 line = 1; document && line <= rllin(document, list); ++line)
        if (const Record journal = linked(dbcur, document, list, line); journal)
            text += (text.empty() ? " - " : ", ") + text_in(journal, rec::seed_gj::number);
    return text;
}

static u16 today_in_period()
{
    u16 end = 0;
    const u16 start = GetPeriodDates(&end), today = std::max<u16>(gbl->G_sys_date, start);
    return end ? std::min(today, end) : today;
}

// A document of the journal that says whose cost it is: what comes later counts it with that.
class LaterCosts
{
public:
    explicit LaterCosts(u16 dbcur) : dbcur_(dbcur), making_(dbcur, places::journal_documents), step_(dbcur) {}

    // So much more its lot is worth.
    bool add(char side, const SeedMove& line, const Worth& more)
    {
        namespace gj = rec::seed_gj;
        SeedMove move{.seed = line.seed, .stays = true};
        move.done.worth = more;
        const i64 cents = sum(more);
        const u16 own = post(cents, line, SeedAccount::stock);
        rlput(making_.record(), gj::variety, own, line.seed.variety);
        if (line.seed.lot) rlput(making_.record(), gj::lot, own, line.seed.lot);
        rlput(making_.record(), gj::borne_by, own, line.of.document);
        fdput(making_.record(), gj::borne_on, own, (side + std::to_string(line.of.line)).c_str());
        if (!step_.repeat(move)) return false;
        moves_.back() = move;
        if (line.of.slots == &seed_sold) return post(-cents, line, SeedAccount::cost) != 0;
        post_against(-cents, line);
        return true;
    }

    // An empty lot has none of it.
    bool lose(DMA stock, const Seed& seed, const Worth& lost)
    {
        namespace gj = rec::seed_gj;
        SeedMove move{.seed = seed, .stays = true};
        move.done.worth = Worth{} - lost;
        const u16 own = post(-sum(lost), "Cost variance", account_of(dbcur_, seed, SeedAccount::stock));
        rlput(making_.record(), gj::variety, own, seed.variety);
        if (seed.lot) rlput(making_.record(), gj::lot, own, seed.lot);
        rlput(making_.record(), gj::borne_by, own, stock);
        if (!step_.repeat(move)) return false;
        moves_.back() = move;
        const GL variance = variance_account(Record(rcone(dbcur_, rec::one::company)));
        return post(sum(lost), "Cost variance", variance.gl ? variance : account_of(dbcur_, seed, SeedAccount::cost)) !=
               0;
    }

    bool keep()
    {
        for (const auto& [own, rest] : against_)
            if (rest)
                post(rest, "Later cost: " + text_in(Record(rcred(dbcur_, own.first)), 1),
                     std::bit_cast<GL>(own.second));
        store_seed(making_.record(), seed_booked, moves_);
        return step_.write() && making_.post(map_, {.day = today_in_period(), .kind = TJ_JOURNAL}) && making_.keep();
    }
    DMA address() const { return making_.address(); }

private:
    // What went into a process has left its value there, and what came out has taken its own from there. Mostly nothing stays.
    void post_against(i64 cents, const SeedMove& line)
    {
        const Record process(rcred(dbcur_, line.of.document));
        const int accounts = line.of.slots == &seed_used ? rec::process::in_offset : rec::process::out_offset;
        GL account = account_in(process, u16(accounts), line.of.line);
        if (!account.gl) account = account_in(process, u16(accounts), 1);  // its line stands elsewhere by now
        if (!account.gl) account = account_of(dbcur_, line.seed, SeedAccount::cost);
        against_[{line.of.document, std::bit_cast<Parts>(account)}] += cents;
    }
    u16 post(i64 cents, const SeedMove& line, SeedAccount which)
    {
        const Record document(rcred(dbcur_, line.of.document));
        const bool is_sale = line.of.slots == &seed_sold;
        const GL account = is_sale ? account_as_sold(dbcur_, document, line.of.line, which, line.seed)
                                   : account_of(dbcur_, line.seed, which);
        return post(cents, "Later cost: " + text_in(document, 1), account);
    }
    u16 post(i64 cents, const std::string& words, const GL& account)
    {
        moves_.emplace_back();
        const u16 own = u16(moves_.size());
        fdput(making_.record(), rec::seed_gj::description, own, words.c_str());
        map_.add(making_.record(), rec::seed_gj::entry, own, cents, account);
        return own;
    }

    const u16 dbcur_;
    Making making_;
    SeedStep step_;
    JournalMap map_;
    std::vector<SeedMove> moves_;
    using Parts = std::array<DMA, 6>;  // of an account
    std::map<std::pair<DMA, Parts>, i64> against_;
};

bool CostRuns::post_later_costs(MMD* cause) const
{
    const auto is_left = [](const auto& one) { return one.second.stays && one.second.worth != Worth{}; };
    const auto is_lost = [](const auto& one) { return one.second.second != Worth{}; };
    if (std::ranges::none_of(parts_, is_left) && std::ranges::none_of(lost_, is_lost)) return true;
    LaterCosts later(dbcur_);
    for (const auto& [line, part] : parts_)
        if (part.stays && part.worth != Worth{} &&
            !later.add(letter_of(line.second.first), part.line,
                       part.line.done.quantity < 0 ? Worth{} - part.worth : part.worth))
            return false;
    for (const auto& [address, one] : lost_)
        if (is_lost(std::pair(address, one)) && !later.lose(address, one.first, one.second)) return false;
    if (!later.keep()) return false;
    if (cause->MMD_RCD->RCD_fl == rec::seed_si::file) return true;
    const u16 list = list_of_later_costs(cause);
    return rlput(cause, list, u16(rllin(cause, list) + 1), later.address()), true;
}

// Void, it has cost nothing: also what the journal says of it is taken back, and remembered for when it returns.
bool take_later_costs(u16 dbcur, MMD* document, bool ends)
{
    std::optional<LaterCosts> later;
    for (const auto& [letter, slots] : sides) {
        if ((document->MMD_RCD->RCD_fl == rec::process::file) != (slots != &seed_sold)) continue;
        for (const SeedMove& line : seed_on(document, *slots)) {
            if (!line.seed.variety) continue;
            const Worth taken = booked_for(dbcur, line, while_void(letter)),
                        wanted = ends ? Worth{} - booked_for(dbcur, line, letter) : Worth{};
            if (taken == wanted) continue;
            if (!later) later.emplace(dbcur);
            if (!later->add(while_void(letter), line, wanted - taken)) return false;
        }
    }
    return !later || later->keep();
}

// Where each line of before stands by now; nowhere, when its lot was not meant.
static std::vector<std::optional<size_t>> lines_now(std::span<const SeedMove> before, std::span<const SeedMove> now)
{
    const auto are_alike = [](const Seed& a, const Seed& b) { return a.lot == b.lot && a.variety == b.variety; };
    std::vector<std::optional<size_t>> places(before.size());
    std::vector<bool> taken(now.size());
    for (size_t at = 0; at < std::min(before.size(), now.size()); ++at)
        if (are_alike(before[at].seed, now[at].seed)) places[at] = at, taken[at] = true;
    for (size_t at = 0; at < before.size(); ++at)
        for (size_t other = 0; !places[at] && other < now.size(); ++other)
            if (!taken[other] && are_alike(now[other].seed, before[at].seed)) places[at] = other, taken[other] = true;
    return places;
}

const SeedMove* left_with_later_cost(u16 dbcur, std::span<const SeedMove> before, std::span<const SeedMove> now)
{
    const std::vector<std::optional<size_t>> places = lines_now(before, now);
    for (size_t at = 0; at < before.size(); ++at)
        if (!places[at] && before[at].seed.variety && later_cost(dbcur, before[at]) != Worth{}) return &before[at];
    return nullptr;
}

bool move_later_costs(u16 dbcur, std::span<const SeedMove> before, std::span<const SeedMove> now)
{
    const std::vector<std::optional<size_t>> places = lines_now(before, now);
    std::optional<LaterCosts> later;
    for (size_t at = 0; at < before.size(); ++at) {
        const SeedMove& was = before[at];
        const Worth booked = places[at] == at || !was.seed.variety ? Worth() : later_cost(dbcur, was);
        if (booked == Worth{}) continue;
        const char side = letter_of(was.of.slots);
        if (!later) later.emplace(dbcur);
        if (!later->add(side, was, Worth{} - booked)) return false;
        if (!places[at]) continue;
        SeedMove is = was;
        is.of.line = u16(*places[at] + 1);
        if (!later->add(side, is, booked)) return false;
    }
    return !later || later->keep();
}

}  // namespace seed
