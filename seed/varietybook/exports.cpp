// What varietybook offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "many.h"
#include "services.h"

using namespace varietybook;
using document::Photos;
using Shared = KeptEntriesOf<Variety>;

// Publishes the numbered table by which screens and scripts call this library, with a few small
// handlers that stand outside Variety. Many entries go through Shared to the variety that is open:
// to handlers common to such screens, or by Shared::run to one member of Variety. Where another
// screen has a function of the same name, here_or_there chooses at the call, by whether a variety
// is open here. Entries that lead to nothing() can still be called by number and name, and have no
// effect.
static void nothing() {}

// Back from a lot: the variety has on hand what its lots have. What is typed here stays.
static void refresh()
{
    PWS* const pws = krt_pws();
    // The exchange stands first, so the request is used up even when no variety is open, and one
    // request gives one refresh at most.
    if (!std::exchange(pws->RedisplayScreen, u16(0)) || !Shared::opened()) return;
    Variety m(pws);
    // Without a record there is nothing to show anew, and what was typed but not filed would be
    // lost by showing the record again.
    if (!m.block.record || m.would_lose()) return;
    krt_end_read();  // the books as they are by now
    document::show(m);
    redisplay();
}

// Screens of many varieties have functions of the same name.
template <auto Step, auto Elsewhere>
static void here_or_there()
{
    // Asked at each call: entry 15 runs enter_account while a variety is open, and
    // enter_line_account otherwise.
    if (Shared::opened())
        Shared::run<Step>();
    else
        Elsewhere();
}

static void did_it_change()
{
    // A change in the filter chooses lots and passes by Shared::did_it_change, which takes the
    // other prompts.
    if (krt_pws()->G_prompt == at_filter)
        Shared::run<&Variety::filter_lots>();
    else
        Shared::did_it_change();
}

// Whose lots are shown is kept for the next time, and for everybody.
static void quit()
{
    // Filter and database are copied before Shared::quit closes what is open. Afterwards own is
    // only compared with null, not read through.
    const VarietybookStatic* const own = Shared::opened();
    const u16 dbcur = krt_pws()->G_dbapl;
    const std::string filter = own ? reinterpret_cast<const char*>(own->filter) : "";
    Shared::quit();
    if (!document::holds(rights::items, RIGHT_CHANGE)) return;  // the others' lots would be hidden
    uchar kept[100];
    GetModscreenCounter(dbcur, "inventory", "LF", 0, kept, 99);
    // Written only when it differs from what is kept. The buffer has room for 99 characters and
    // the closing zero.
    if (own && filter != reinterpret_cast<char*>(kept))
        PutModscreenCounter(dbcur, "inventory", "LF", 0, filter.c_str());
}

// "3" stands for a unit of the company.
static void GetUoM()
{
    PWS* const pws = krt_pws();
    const std::string typed(ctext(pws->G_kout).line());
    // Just a single digit is looked up; other input stays as typed.
    if (typed.size() != 1 || typed[0] < '0' || typed[0] > '9') return;
    uchar unit[100];
    // For "3" the setting "UOM3" is asked first and then plain "3". If both are empty, the digit
    // stays in the field.
    if (!get_pref(nullptr, -1, ("UOM" + typed).c_str(), unit)[0]) get_pref(nullptr, -1, typed.c_str(), unit);
    if (unit[0]) fdputf(nullptr, pws->G_prompt, pws->G_fldlin, unit);
}

// Scripts have no structures.
static int purge(u16 date, DMA account, u16 mode, const char* description, DMA link, u16 selection)
{
    // The braces fill the structure by position, so the parameters must keep the order of its
    // members. Entry 73 lists SedPurgeInv itself and, for scripts, a caller made from this
    // function.
    return SedPurgeInv({date, account, mode, description, link, selection});
}

// Two names may share one function, as 51 and 67 do with mark_changed. The extra parentheses
// around here_or_there keep the comma between its template arguments from splitting the macro's
// arguments.
static const krt_export table[] = {
    ENTRY(1, ini),
    SHARED_ENTRY(2, next),
    SHARED_ENTRY(3, previous),
    SHARED_ENTRY(4, group),
    SHARED_ENTRY(5, setkey),
    SHARED_ENTRY(6, clear),
    SHARED_ENTRY(7, view),
    SHARED_ENTRY(8, delet),
    ENTRY(9, quit),
    SHARED_ENTRY(10, file),
    SHARED_ENTRY(11, savescreen),
    SHARED_ENTRY(12, savefile),
    ENTRY_AS(13, "number", Shared::run<&Variety::enter_number>),
    ENTRY_AS(14, "desc", Shared::run<&Variety::enter_description>),
    ENTRY_AS(15, "account", (here_or_there<&Variety::enter_account, enter_line_account>)),
    SERVICE(16, cutoff_date),
    ENTRY(17, did_it_change),
    SERVICE(18, get_lot_committed),
    SERVICE(19, get_inv_consigned),
    ENTRY_AS(20, "price_pc", Shared::run<&Variety::enter_price>),
    ENTRY_AS(21, "QuikAdd", nothing),
    ENTRY_AS(22, "AllocationYear", nothing),
    ENTRY(23, version_info),
    ENTRY_AS(24, "photo", Shared::photos<&Photos::show>),
    ENTRY_AS(25, "big_photo", Shared::photos<&Photos::enlarge>),
    ENTRY_AS(26, "un_pix", Shared::photos<&Photos::leave>),
    ENTRY_AS(27, "inv_hotprint", Shared::photos<&Photos::print>),
    ENTRY_AS(28, "inv_f5", Shared::photos<&Photos::choose_printer>),
    SERVICE(29, print_invpix),
    ENTRY_AS(30, "pg_updn", Shared::run<&Variety::turn_page>),
    ENTRY_AS(31, "get_photo", Shared::run<&Variety::enter_photo>),
    SERVICE(32, GetAllocation),
    SERVICE(33, IsVarietyLocked),
    ENTRY_AS(34, "CopyDiscounts", Shared::run<&Variety::copy_prices>),
    ENTRY(35, ImportVariety),
    ENTRY_AS(36, "GetMonthlyProj", nothing),
    ENTRY_AS(37, "PutMonthlyProj", nothing),
    ENTRY_AS(38, "SumMonthlyProj", nothing),
    ENTRY_AS(39, "SumAllocs", nothing),
    ENTRY_AS(40, "inventory", (here_or_there<&Variety::enter_seed, enter_line_variety>)),
    ENTRY_AS(41, "customer", nothing),
    ENTRY(42, GetUoM),
    SERVICE(43, GetPrimaryUoM),
    SERVICE(44, LotOhExCm),
    SERVICE(45, VarOhNsRjExCm),
    SERVICE(46, LotNsRjCn),
    ENTRY_AS(47, "NewVarStatus", nothing),
    ENTRY(48, DoSeedMaintenance),
    ENTRY_AS(49, "FillPlanned", fill_planned),
    ENTRY_AS(50, "FilePlanned", file_planned),
    ENTRY_AS(51, "PlannedChanged", mark_changed),
    ENTRY_AS(52, "PlannedExit", leave_unless_changed),
    ENTRY_AS(53, "PlannedIni", start_planned),
    ENTRY_AS(54, "PlannedVariety", enter_planned_variety),
    ENTRY_AS(55, "NewProcessStatus", nothing),
    ENTRY_AS(56, "status", Shared::run<&Variety::enter_codes>),
    ENTRY_AS(57, "SortLines", sort_planned),
    SERVICE(58, GetVarietyAvailable),
    ENTRY_AS(59, "StoreCurrency", Shared::run<&Variety::store_currency>),
    ENTRY(60, refresh),
    SERVICE(61, CompareCropYearToDocYear),
    ENTRY_AS(62, "SelectPrices", select_varieties),
    ENTRY_AS(63, "SortPrices", sort_prices),
    ENTRY_AS(64, "RecalcPrices", recalculate),
    ENTRY_AS(65, "FilePrices", file_prices),
    ENTRY_AS(66, "ExitPrices", leave_unless_changed),
    ENTRY_AS(67, "ChangedPrices", mark_changed),
    SERVICE(68, get_lot_committedf),
    SERVICE(69, get_inv_consignedf),
    ENTRY_AS(70, "trait", (here_or_there<&Variety::enter_trait, enter_fee_table>)),
    ENTRY_AS(71, "ToggleCheckMark", Shared::run<&Variety::toggle_check>),
    SERVICE(72, GetTrait),
    {73, "SedPurgeInv", reinterpret_cast<void (*)()>(SedPurgeInv), false, script::caller<purge>(purge)},
    ENTRY_AS(74, "ExpandComments", Shared::run<&Variety::open_comments>),
    ENTRY_AS(75, "ShrinkComments", Shared::run<&Variety::close_comments>),
    SERVICE(76, seed_price),
    SERVICE(77, seed_price_unit),
    SERVICE_AS(78, "varietybook_mmd", Shared::next_record),
    SERVICE(79, seed_cents),
    SERVICE(80, seed_unit),
    SERVICE(81, seed_gone),
};
EXPORTS("varietybook", 111, 111, table)
