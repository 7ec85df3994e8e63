// Who names whom in a seed house.
#include "seed_audit.h"
#include "accounting.h"
#include "rec/crop.h"
#include "rec/land.h"
#include "rec/lot.h"
#include "rec/pcontract.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"
#include "rec/variety.h"

namespace
{

// Links of one file, turned round: who is named, and by whom.
Links named_by(int file, u16 relation, const std::function<bool(MMD*)>& counts = {})
{
    // Without a filter each record of the file counts; an empty std::function tests as false, so
    // it is never called.
    Links links;
    each(file, [&](DMA at, MMD* record) {
        if (!counts || counts(record)) take_links(links, at, record, relation);
    });
    return links;
}

// Merges more into all. A document that already stands under a record isn't inserted again, so a
// process that uses one lot on two lines is still listed once for that lot.
void add(Links& all, const Links& more)
{
    for (const auto& [record, documents] : more)
        for (const DMA document : documents)
            if (!all[record].contains(document)) all[record].insert(document);
}

// A substitute stands in the lists of its master.
Links by_master(const Links& links)
{
    // If variety 7 has master 3, the documents of 7 and those of 3 both end up under 3. A variety
    // without a master, or one that can't be read, keeps its own. Only one step is taken: the
    // master of a master isn't looked up.
    Links all;
    for (const auto& [variety, documents] : links) {
        const Record record(rcred(0, variety));
        const DMA master = record ? rlget(record, rec::variety::master, 1) : 0;
        add(all, {{master ? master : variety, documents}});
    }
    return all;
}

// One bit of the first mask is enough, and one bit of the second undoes it: 0x008 commits, 0x808
// does too, 0x809 doesn't because of its lowest bit.
bool commits_seed(MMD* process)
{
    constexpr u16 commits = 0x808, does_not = 0x31;
    const u16 status = fixget<u16>(process, rec::process::status);
    return status & commits && !(status & does_not);
}

// Any single bit of the mask ends an order: 0x002 is ended, while 0x010 lies outside the mask and
// leaves it live.
bool is_live_order(MMD* order)
{
    constexpr u16 ended = 0x423;
    return !(fixget<u16>(order, rec::seed_so::status) & ended);
}

// A process may promise some of its lines only.
Links promised(u16 relation)
{
    using namespace rec::process;
    Links links;
    // Void, unlisted and template processes are passed over before their lines are looked at, so a
    // CMT on a line can't bring them back. In the others a line counts if the whole process
    // commits, or if the line itself carries CMT. Lines that name no seed are left out.
    each(file, [&](DMA at, MMD* process) {
        if (fixget<u16>(process, status) & (f_void | f_unlisted | f_template)) return;
        for (u16 line = 1; line <= rllin(process, relation); ++line)
            if (const DMA seed = rlget(process, relation, line);
                seed && (commits_seed(process) || CheckFlagString(fdget(process, in_codes, line), "CMT")))
                add(links, {{seed, {at}}});
    });
    return links;
}

// Expects in the lists of lots and varieties both the live sales orders and the processes that
// promise seed. Varieties go through by_master first, since a substitute's commitments stand with
// its master; lots are compared as they are named.
std::string committed_fault()
{
    using namespace rec;
    Links lots = named_by(seed_so::file, seed_so::lot, is_live_order),
          varieties = named_by(seed_so::file, seed_so::variety, is_live_order);
    add(lots, promised(process::in_lot));
    add(varieties, promised(process::in_variety));
    return list_fault(lot::file, lot::committing, lots) +
           list_fault(variety::file, variety::committing, by_master(varieties));
}

// Orders that are still open, by the varieties of the lines on which something is to come.
std::string expected_fault()
{
    using namespace rec;
    // Seed is also expected from processes, by what they put out, under the same status test that
    // commits what they take in.
    Links varieties = named_by(process::file, process::out_variety, commits_seed);
    each(seed_po::file, [&](DMA at, MMD* order) {
        if (CheckFlagString(fdget(order, seed_po::codes, 1), "0,1,C")) return;
        for (u16 line = 1; line <= rllin(order, seed_po::variety); ++line)
            if (const DMA wanted = rlget(order, seed_po::variety, line);
                wanted && typed_quantity(line_of(order, seed_po::open_quantity, line)))
                add(varieties, {{wanted, {at}}});
    });
    return list_fault(variety::file, variety::expecting, by_master(varieties));
}

// What came on an order: bills, statements of growers, and orders that draw on it.
std::string received_fault()
{
    using namespace rec;
    // Code 1 doesn't rule an order out here, though it does in expected_fault: what was drawn
    // stays a document of the order it was drawn on.
    const auto is_live = [](MMD* order) { return !CheckFlagString(fdget(order, seed_po::codes, 1), "0,C"); };
    Links documents = named_by(seed_pi::file, seed_pi::order, [](MMD* bill) { return !is_void(bill); });
    add(documents, named_by(seed_po::file, seed_po::drawn_on, is_live));
    return list_fault(seed_po::file, seed_po::documents, documents);
}

// Checks the ties between crops and production contracts from both ends. The first pass asks
// whether the contract has a line for the crop and season with the same acres, the second whether
// the crop knows the contract's line. One pass alone would miss a tie that is kept only on the
// other side.
std::string seasons_fault()
{
    std::string fault;
    each(rec::crop::file, [&](DMA at, MMD* crop) {
        for (u16 line = 1; line <= rllin(crop, rec::crop::contract); ++line) {
            const Record contract(rcred(0, rlget(crop, rec::crop::contract, line)));
            // A season without a contract is in order and has nothing to compare.
            if (!contract) continue;
            const std::string season = line_of(crop, rec::crop::season, line);
            u16 there = 0;
            for (u16 i = 1; i <= rllin(contract, rec::pcontract::crop); ++i) {
                const std::string own = line_of(contract, rec::pcontract::season, i);
                const int first = fixget<u16>(contract, rec::pcontract::first_season);
                if (rlget(contract, rec::pcontract::crop, i) == at &&
                    (own.empty() ? std::to_string(first + i - 1) : own) == season)
                    there = i;
            }
            // Brought to the scale that typed_quantity gives, so 125 acres are compared as 12500.
            const i64 acres = s8btd(fdget(crop, rec::crop::acres, line)) * 100;
            if (!there)
                fault += "crop " + line_of(crop, 1) + ": contract " + line_of(contract, 1) + " has no season " +
                         season + " with it\n";
            else if (typed_quantity(line_of(contract, rec::pcontract::acres, there)) != acres)
                fault += "crop " + line_of(crop, 1) + " and contract " + line_of(contract, 1) +
                         " differ about the acres of " + season + "\n";
        }
    });
    each(rec::pcontract::file, [&](DMA at, MMD* contract) {
        for (u16 line = 1; line <= rllin(contract, rec::pcontract::crop); ++line) {
            const Record crop(rcred(0, rlget(contract, rec::pcontract::crop, line)));
            // A line without a crop passes at once, and the loop below then ends before it reads
            // anything. With a crop, one fitting line among its seasons is enough.
            bool names_it = !crop;
            for (u16 i = 1; crop && i <= rllin(crop, rec::crop::contract); ++i)
                names_it |= rlget(crop, rec::crop::contract, i) == at &&
                            line_of(crop, rec::crop::season, i) == line_of(contract, rec::pcontract::season, line);
            if (!names_it)
                fault += "crop " + line_of(crop, 1) + " doesn't know line " + std::to_string(line) + " of contract " +
                         line_of(contract, 1) + "\n";
        }
    });
    return fault;
}

}  // namespace

// Gathers the faults of the lists into one text, a line for each fault found by the checks here.
// Each list_fault gets the file and relation that hold a list, and the links found by reading the
// other side, so a new list needs a pair of both. Lots that carry DRM aren't expected among the
// lots of their variety, and contracts of a lot are orders with code 5 that carry neither 0 nor C.
std::string seed_lists_fault()
{
    using namespace rec;
    const auto is_awake = [](MMD* record) { return !CheckFlagString(fdget(record, lot::codes, 1), "DRM"); };
    const auto is_contract = [](MMD* order) {
        const uchar* const codes = fdget(order, seed_po::codes, 1);
        return CheckFlagString(codes, "5") && !CheckFlagString(codes, "0,C");
    };
    return list_fault(variety::file, variety::lots, named_by(lot::file, lot::variety, is_awake)) +
           list_fault(variety::file, variety::substitutes, named_by(variety::file, variety::master)) +
           list_fault(lot::file, lot::children, named_by(lot::file, lot::mother)) +
           list_fault(lot::file, lot::contracts, named_by(seed_po::file, seed_po::lot, is_contract)) +
           list_fault(pcontract::file, pcontract::orders, named_by(seed_po::file, seed_po::pcontract)) +
           list_fault(land::file, land::crops, named_by(crop::file, crop::land)) + committed_fault() +
           expected_fault() + received_fault() + seasons_fault();
}

// Lots have theirs within a variety; processes share one range with the journal, and stand there as they are called.
std::string seed_numbers_fault()
{
    std::string fault;
    std::set<std::string> seen;
    // The kind is part of the key, so lot and process numbers can't clash. An empty number is let
    // through, and a number that stands three times is reported twice.
    const auto once = [&](const std::string& kind, const std::string& number) {
        if (!number.empty() && !seen.insert(kind + " " + number).second)
            fault += kind + " " + number + " stands twice\n";
    };
    std::map<DMA, std::string> entries;  // of processes
    each(rec::lot::file, [&](DMA, MMD* lot) {
        // The variety's record stands before the number, so A1 may occur in two varieties but not
        // twice in one.
        once("lot", std::to_string(rlget(lot, rec::lot::variety, 1)) + "." + line_of(lot, rec::lot::number));
    });
    // Must run before the journal is read, since it notes which entries belong to processes.
    each(rec::process::file, [&](DMA, MMD* process) {
        once("process", line_of(process, rec::process::number));
        if (const DMA entry = rlget(process, rec::process::gj, 1)) entries[entry] = line_of(process, 1);
    });
    each(rec::seed_gj::file, [&](DMA at, MMD* entry) {
        // An entry that belongs to a process bears its number, which has been counted already;
        // counting it again would report every such pair as a double. So only its agreement is
        // checked, and entries without a process join the shared range.
        const auto process = entries.find(at);
        if (process == entries.end())
            once("process", line_of(entry, rec::seed_gj::number));
        else if (process->second != line_of(entry, rec::seed_gj::number))
            fault += "process " + process->second + " is called otherwise in the journal\n";
    });
    return fault;
}
