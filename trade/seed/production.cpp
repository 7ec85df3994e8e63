// Finding a production contract.
#include "production.h"
#include "varieties.h"
#include "rec/pcontract.h"

namespace seed
{

using namespace document;
namespace pc = rec::pcontract;

static DMA choose(PWS* pws, u16 dbcur, DMA grower, DMA variety)
{
    PickList list(
        pws, {{"Contract", COL_ID, 90}, {"Grower", COL_TEXT, 180}, {"Date", COL_DATE, 70}, {"Variety", COL_TEXT, 200}});
    reset_ctrlc();
    const auto add = [&](DMA address) {
        const Record contract(rcredf(dbcur, address, pc::file));
        if (!contract || (variety && !is_same_variety(dbcur, rlget(contract, pc::variety, 1), variety))) return;
        list.add(address, {fdget(contract, pc::number, 1), linked_name(dbcur, contract, pc::growers).c_str(),
                           short_date(fixget<u16>(contract, pc::date)).c_str(),
                           described(dbcur, linked(dbcur, contract, pc::variety)).c_str()});
    };
    constexpr u16 open = 0;
    if (grower) {
        for (Walk his(dbcur, gbl->pcontix3[dbcur], grower, open); const DMA address : his) {
            if (ctrlc() || list.user_is_done()) break;
            add(address);
        }
    } else {
        for (Walk all(dbcur, gbl->pcontix3[dbcur]); const DMA address : all) {
            if (ctrlc() || list.user_is_done()) break;
            if (all.column<u16>(1) == open) add(address);
        }
    }
    if (!list.empty()) return list.choice();
    message(MSGF_NOTE, "Grower has no open contracts for specified variety");
    return 0;
}

Record enter_production(Kept& m, DMA grower, DMA variety)
{
    PWS* const pws = m.pws;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    rlput(nullptr, column, line, 0);
    if (typed.empty()) return {};
    DMA address;
    if (typed.ends_with('*')) {
        address = choose(pws, m.dbcur, grower, variety);
        if (!address) {
            set_link(column, line, "", 0);
            go_to(pws, column, line);
            return {};
        }
    } else {
        address = find_text(m.dbcur, gbl->pcontix1[m.dbcur], typed.c_str());
    }
    Record contract(address ? rcredf(m.dbcur, address, pc::file) : nullptr);
    if (contract) return contract;
    set_link(column, line, typed.c_str(), 0);
    message(MSGF_TIMED, "Contract not found");
    return {};
}

}  // namespace seed
