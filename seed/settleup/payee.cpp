// Whose part of a contract is paid, and what has been paid of it.
#include "settleup.h"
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
        bool is_of_contract = !contract;
        for (u16 line = 1; line <= rllin(statement, pi::order); ++line)
            is_of_contract |= rlget(statement, pi::order, line) == contract;
        if (is_of_contract && std::ranges::find(found, address) == found.end()) found.push_back(address);
    }
    return found;
}

// A later advance pays for the receivers that had come by then, too. So does a void one whose check stands, unless this
// payment has such a check itself: it is stated anew.
bool is_paid(u16 dbcur, const seed::HadOn& had, MMD* contract, DMA payee, u16 kind, DMA receiver)
{
    const auto pays = [&](const seed::GrowersStatement& one) {
        return one.payee == payee && (one.settles() || (!receiver && one.kind == kind && !one.receiver));
    };
    if (std::ranges::any_of(had.statements, pays) || (receiver && had.of(payee, receiver).stated >= kind)) return true;
    if (!receiver) return false;
    const std::vector<DMA> void_ones = void_but_paid(dbcur, contract->MMD_RCD->RCD_mlDMA, payee, 0);
    const auto is_for = [&](DMA one) { return rlget(Record(rcred(dbcur, one)), pi::receiver, 1) == receiver; };
    return std::ranges::none_of(void_ones, is_for) && std::ranges::any_of(void_ones, [&](DMA one) {
               return seed::links_in(Record(rcred(dbcur, one)), pi::paid_for).contains(receiver);
           });
}

i64 money_on_account(u16 dbcur, DMA payee, const Unnamed& money)
{
    i64 left = money.had;
    for (const DMA one : void_but_paid(dbcur, 0, payee, 0)) left -= fixget<i64>(Record(rcred(dbcur, one)), pi::paid);
    return std::max<i64>(left, 0);
}

i64 earlier_unpaid(DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    const Record statement(rcredf(dbcur, address, pi::file));
    DMA order = 0;
    for (u16 line = 1; statement && !order && line <= rllin(statement, pi::order); ++line)
        order = rlget(statement, pi::order, line);
    const Record contract(rcredf(dbcur, order, po::file));
    if (!contract) return 0;
    const std::vector<seed::GrowersStatement> all = seed::statements_on(dbcur, contract);
    const auto own = std::ranges::find(all, address, &seed::GrowersStatement::address);
    i64 cents = 0;
    for (auto one = own; one != all.end(); ++one)
        if (one != own && one->payee == own->payee)
            cents += one->owed - fixget<i64>(Record(rcredf(dbcur, one->address, pi::file)), pi::paid);
    if (cents <= 0) return 0;
    return std::max<i64>(cents - money_on_account(dbcur, own->payee, unnamed_money(dbcur, own->payee)), 0);
}

bool is_settled_for(MMD* contract)
{
    const uchar* const codes = fdget(contract, po::codes, 1);
    return CheckFlagString(codes, "5") && !CheckFlagString(codes, "0,C");
}

bool waits_for_money(DMA address, DMA lot)
{
    const u16 dbcur = get_thread_dbcur();
    const Record contract(rcredf(dbcur, address, po::file));
    if (!contract || !is_settled_for(contract)) return false;
    std::vector<DMA> brought = receivers_of(dbcur, address);
    std::erase_if(brought, [&](DMA one) {
        const Record receiver(rcredf(dbcur, one, rec::process::file));
        return !brings_crop(receiver) || (lot && !seed::links_in(receiver, rec::process::out_lot).contains(lot));
    });
    const seed::HadOn had(dbcur, contract);
    return std::ranges::any_of(seed::growers_on(contract), [&](const seed::GrowerShare& grower) {
        return std::ranges::any_of(brought, [&](DMA one) { return !had.of(grower.name, one).is_settled(); });
    });
}

}  // namespace settleup
