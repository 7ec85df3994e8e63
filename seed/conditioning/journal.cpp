// The general journal has a document for each process, with two postings for each of its lines. What cleaning costs the
// growers are entries of their own.
#include "conditioning.h"
#include "../../document/making.h"
#include "rec/seed_gj.h"
#include "rec/seed_po.h"

namespace conditioning
{

using namespace document;
namespace pr = rec::process;
namespace gj = rec::seed_gj;

bool Process::post(const Operation& done)
{
    MMD* const process = own_.record;
    if (!entries_of(process)) {
        Making in_journal(dbcur, places::journal_documents, own_.address);
        if (!in_journal.keep(text_of(p_.p_NO))) return false;
        rlput(process, pr::gj, 1, in_journal.address());
    }
    Record entries;
    if (!hold_other(dbcur, entries_of(process), entries) || !entries) return false;
    for (const int field : {gj::description, gj::quantity, gj::entry, gj::unit, gj::package, gj::unit_cost, gj::value})
        fddel(entries, field, 0);
    for (const u16 relation : {gj::variety, gj::lot}) empty_relation(entries, relation);
    fdput(entries, gj::number, 1, text_of(p_.p_NO));
    fdput(entries, gj::description, 1, "PROCESS");
    const bool is_still = stands_still(fixget<u16>(process, pr::status));
    JournalMap map;
    u16 row = 1;
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = rllin(nullptr, at(side->seed)); line <= last; ++line, row = u16(row + 2)) {
            const bool goes_in = side == &in;
            const Seed seed = seed_at(*side, line);
            if (seed.variety) rlput(entries, gj::variety, row, seed.variety);
            if (seed.lot) rlput(entries, gj::lot, row, seed.lot);
            const i64 quantity = number_at(side->quantity, line);
            fdput(entries, gj::quantity, row, std::to_string(goes_in ? -quantity : quantity).c_str());
            fdput(entries, gj::unit, row, text_of(at(side->unit), line));
            fdput(entries, gj::package, row, fdget(process, goes_in ? pr::in_package : pr::out_package, line));
            fdput(entries, gj::unit_cost, row, text_of(at(side->cost), line));
            const Operation its = on_line(done, *side, line);
            const i64 value = is_still || its.only_commits ? 0 : value_on(*side, line);
            const u16 columns[] = {goes_in ? at(side->offset) : at(side->stock),
                                   goes_in ? at(side->stock) : at(side->offset)};
            for (u16 i = 0; i < 2; ++i) {
                const i64 amount = i ? -value : value;
                if (done.posts_nothing || (!goes_in && its.posts_nothing)) {
                    fdput(entries, gj::value, u16(row + i), std::to_string(amount).c_str());
                    continue;
                }
                const GL account = account_at(columns[i], line);
                if (amount || account.gl) map.add(entries, gj::entry, u16(row + i), amount, account);
            }
        }
    u16 status = fixget<u16>(entries, gj::status) | gj::f_transfer;
    if (own_.altered) status |= gj::f_refiled;
    status = u16(done.posts_nothing ? status | gj::f_text_only : status & ~gj::f_text_only);
    fixput<u16>(entries, gj::status, u16(status & ~gj::f_void));
    if (!rcwrt(dbcur, entries)) return false;
    entries.reset();
    return map.file(*this, dttos(text_of(p_.p_DT))) != 0 && post_charges(u16(row - 1));
}

// ---- What cleaning costs the growers

GL Process::cash_income() const
{
    GL account = account_set_by(own_.company_defaults, {"CASHCLEANINGINCOME"});
    const GL income = account_at(p_.p_CR, 0);
    if (!account.gl) return income;
    if (!account.pc1) {
        const DMA own = account.gl;
        account = income;
        account.gl = own;
    }
    return account;
}

// By their shares of the contract; what is left over is the last one's. Discounts go to who has earned them.
std::vector<Process::Share> Process::shares_of_charges(MMD* contract) const
{
    std::vector<Share> shares;
    const GL cash = cash_income(), income = account_at(p_.p_CR, 0);
    i64 charged = 0, discounts = 0, total = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_CC); ++line) {
        const i64 cents = s8btd(text_of(p_.p_CC, line));
        (cents < 0 ? discounts : charged) += cents;
    }
    i64 rest = charged + discounts;
    for (const seed::GrowerShare& grower : seed::growers_on(contract)) {
        if (total >= seed::whole_share) break;
        const i64 own = grower.share ? grower.share : seed::whole_share;
        total += own;
        i64 part = share(own, charged, seed::whole_share);
        if (total >= seed::whole_share)
            part = rest;
        else if (grower.flags & rec::seed_po::f_grower)
            part += discounts;
        rest -= part;
        GL account = cash;
        if (grower.flags & rec::seed_po::f_member) {
            account.gl = income.gl;
            account.pc1 = income.pc1;
        }
        shares.push_back({grower.name, part, account});
    }
    return shares;
}

bool Process::post_charges(u16 rows)
{
    MMD* const process = own_.record;
    const bool charges = on_screen(p_.p_TG) && text_of(p_.p_TG)[0] == 'Y';
    const u16 status = fixget<u16>(process, pr::status);
    fixput<u16>(process, pr::status, u16(charges ? status | pr::f_charges : status & ~pr::f_charges));
    if (!charges || stands_still(status)) return true;
    const u16 day = on_screen(p_.p_DT2) ? dttos(text_of(p_.p_DT2)) : u16(0);
    const Record contract = linked(dbcur, process, pr::contract);
    std::vector<Share> shares;
    if (contract)
        shares = shares_of_charges(contract);
    else
        shares = {{rlget(nullptr, p_.p_NM, 0), s8btd(text_of(p_.p_TC)), account_at(p_.p_CR, 0)}};
    Record entries;
    if (!hold_other(dbcur, entries_of(process), entries) || !entries) return false;
    for (const Share& one : shares) {
        if (!one.cents) continue;
        JournalMap map;
        map.add(one.cents, account_at(p_.p_DR, 0));
        map.add(-one.cents, one.account);
        Heading heading{dbcur, day ? day : dttos(text_of(p_.p_DT)), kind.entry_kind, one.name, entries_of(process)};
        const DMA entry = map.file(heading, this);
        if (!entry) return false;
        rlput(entries, POSTED_ENTRIES, u16(std::max<u16>(rllin(entries, POSTED_ENTRIES), 1) + 1), entry);
    }
    if (!contract)
        for (u16 i = 1; i <= 2; ++i) fdput(entries, gj::entry, u16(rows + i), std::to_string(i).c_str());
    return rcwrt(dbcur, entries) != 0;
}

}  // namespace conditioning
