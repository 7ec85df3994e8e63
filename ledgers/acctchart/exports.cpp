// Card screens: accounts, names, items, journal entries, and the company's own settings.
#include "exports.h"
#include "../../document/kept_entries.h"
#include "acctchart.h"

using document::Browse;

void ini_G_acctchart(void)
{
    PWS* pws = krt_pws();
    if (!pws->gls) pws->gls = static_cast<acctchart_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(acctchart_static)));
}

static acctchart_static& own_block()
{
    ini_G_acctchart();
    PWS* const pws = krt_pws();
    if (pws->gls->owner != pws) {
        nulls(pws->gls, sizeof *pws->gls);
        pws->gls->owner = pws;
    }
    return *pws->gls;
}

// Every card screen starts with ini; on other screens the entries do nothing.
acctchart_static* Card::started()
{
    acctchart_static& block = own_block();
    return block.kind ? &block : nullptr;
}
using Shared = KeptEntriesOf<Card>;

static void ini() { Card::start(krt_pws(), own_block()); }
static void link_to_argument(Card& m) { m.link(krt_pws()->G_arg); }

static const krt_export table[] = {
    SERVICE(1, ini_G_acctchart),
    ENTRY(11, ini),
    ENTRY_AS(12, "next", Shared::run<[](Card& m) { m.walk(Browse::next); }>),
    ENTRY_AS(13, "previous", Shared::run<[](Card& m) { m.walk(Browse::previous); }>),
    ENTRY_AS(14, "group", Shared::run<[](Card& m) { m.walk(Browse::list); }>),
    ENTRY_AS(15, "setkey", Shared::run<&Card::take_key>),
    ENTRY_AS(16, "clear", Shared::run_unless_lost<&Card::begin_next>),
    SHARED_ENTRY(17, view),
    ENTRY_AS(18, "delet", Shared::run<&Card::remove>),
    SHARED_ENTRY(19, quit),
    ENTRY_AS(20, "file", Shared::run<&Card::keep>),
    ENTRY_AS(21, "did_it_change", Shared::run<&Card::change>),
    ENTRY_AS(22, "linked", Shared::run<link_to_argument>),
    SERVICE_AS(23, "acctchart_mmd", Shared::next_record),
    ENTRY_AS(24, "new_line", Shared::run<&Card::begin_line>),
};
EXPORTS("acctchart", 153, 153, table)
