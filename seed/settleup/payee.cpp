// Whose part of a contract is paid, and what has been paid of it.
#include "settleup.h"
#include "../lines/varieties.h"
#include "walk.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/tj.h"

namespace settleup
{

using namespace document;
namespace po = rec::seed_po;
namespace pi = rec::seed_pi;

i32 Payee::share() const
{
    i32 sum = 0;
    for (const auto& [from, to] : of) sum += to - from;
    return sum;
}

static i64 share_until(i64 whole, i32 until) { return document::share(whole, until, seed::whole_share); }

// Each part ends where the next one begins, so nothing is rounded away.
i64 Payee::part(i64 whole) const
{
    i64 sum = 0;
    for (const auto& [from, to] : of) sum += share_until(whole, to) - share_until(whole, from);
    return sum;
}

std::vector<Payee> parts_of_payee(MMD* contract, DMA name, const char* driver)
{
    const std::vector<seed::GrowerShare> all = seed::growers_on(contract);
    const auto refused = [&](const char* what) {
        const std::string text = what + std::string(" on PO #") + text_in(contract, po::number) + " in " + driver;
        message(MSGF_LOG, text.c_str());
        return std::vector<Payee>{};
    };
    std::vector<Payee> his;
    i32 from = 0;
    for (const seed::GrowerShare& one : all) {
        const i32 own = !one.share && all.size() == 1 ? seed::whole_share : one.share;
        if (one.name == name && own <= 0) return refused("Share percent is missing from grower/landlord");
        const i32 to = from + std::max(own, 0);
        if (one.name == name) his.push_back({name, one.flags, {{from, to}}});
        from = to;
    }
    if (from > seed::whole_share) return refused("Share percents total to over 100%");
    return his.empty() ? refused("Share percent is missing from grower/landlord") : his;
}

std::vector<Earlier> earlier_statements(u16 dbcur, MMD* contract, DMA payee)
{
    std::vector<Earlier> earlier;
    for (u16 line = 1; line <= rllin(contract, po::documents); ++line) {
        const DMA address = rlget(contract, po::documents, line);
        const Record statement(rcredf(dbcur, address, pi::file));
        const u16 kind = statement ? u16(sbtol(fdget(statement, pi::paid_as, 1))) : u16(0);
        if (!kind || fixget<u16>(statement, pi::status) & pi::f_void) continue;
        const Record entry = entry_of(dbcur, statement);
        if (!entry || rlget(entry, rec::tj::name, 1) != payee) continue;
        earlier.push_back(
            {address, kind, -posted_amount({statement, entry}, pi::total_entry, 1), rlget(statement, pi::receiver, 1),
             seed::links_in(statement, pi::paid_for)});
    }
    return earlier;
}

std::vector<DMA> void_but_paid(u16 dbcur, DMA contract, DMA payee, DMA receiver)
{
    std::vector<DMA> found;
    for (Walk his(dbcur, gbl->tjix3[dbcur], u16(TJ_PURCHASE), payee); const DMA at : his) {
        const Record entry(rcred(dbcur, at));
        const DMA address = entry ? rlget(entry, rec::tj::document, 1) : 0;
        const Record statement(rcredf(dbcur, address, pi::file));
        if (!statement || !(fixget<u16>(statement, pi::status) & pi::f_void) || !fixget<i64>(statement, pi::paid) ||
            is_blank(fdget(statement, pi::paid_as, 1)) || (receiver && rlget(statement, pi::receiver, 1) != receiver))
            continue;
        bool is_of_contract = false;
        for (u16 line = 1; line <= rllin(statement, pi::order); ++line)
            is_of_contract |= rlget(statement, pi::order, line) == contract;
        if (is_of_contract && std::ranges::find(found, address) == found.end()) found.push_back(address);
    }
    return found;
}

bool is_paid(u16 dbcur, MMD* contract, DMA payee, u16 kind, DMA receiver)
{
    return std::ranges::any_of(earlier_statements(dbcur, contract, payee), [&](const Earlier& one) {
        return !is_advance(one.kind) || (one.kind == kind && one.receiver == receiver) ||
               (receiver && one.paid_for.contains(receiver));
    });
}

bool waits_for_money(DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    const Record contract(rcredf(dbcur, address, po::file));
    const auto brings = [dbcur](DMA receiver) {
        return brings_crop(Record(rcredf(dbcur, receiver, rec::process::file)));
    };
    if (!contract || !std::ranges::any_of(receivers_of(dbcur, address), brings)) return false;
    return std::ranges::any_of(seed::growers_on(contract), [&](const seed::GrowerShare& grower) {
        return !is_paid(dbcur, contract, grower.name, members_settlement, 0);
    });
}

std::vector<DMA> receivers_of(u16 dbcur, DMA contract)
{
    std::vector<DMA> receivers;
    for (Walk all(dbcur, gbl->procix4[dbcur], contract); const DMA address : all) {
        const Record receiver(rcredf(dbcur, address, rec::process::file));
        constexpr u16 nothing = rec::process::f_void | rec::process::f_commits_only | rec::process::f_template;
        if (receiver && !(fixget<u16>(receiver, rec::process::status) & nothing) &&
            std::ranges::find(receivers, address) == receivers.end())
            receivers.push_back(address);
    }
    return receivers;
}

std::vector<SeedMove> loads_on(MMD* receiver, DMA contract)
{
    std::vector<SeedMove> loads = brings_crop(receiver) ? seed_on(receiver, seed_made) : std::vector<SeedMove>();
    std::erase_if(loads, [&](const SeedMove& load) { return seed::contract_of(receiver, load.of.line) != contract; });
    return loads;
}

bool brings_crop(MMD* process)
{
    const uchar* const codes = fdget(process, rec::process::codes, 1);
    return CheckFlagString(codes, "6") && !CheckFlagString(codes, "U");
}

}  // namespace settleup
