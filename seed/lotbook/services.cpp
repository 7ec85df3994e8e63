// What other programs ask about lots, without their screen.
#include "lotbook.h"
#include "host.h"
#include "seedfind.h"
#include "../../trade/seed/codes.h"
#include "../../trade/seed/germination.h"
#include "../../trade/seed/sold_seed.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "rec/variety.h"

using namespace document;

namespace lotbook
{

namespace rl = rec::lot;

// ---- The lot on a line of another screen

namespace line_prompts
{
constexpr u16 lot = 14, variety = 15, places = 16, package = 17, on_hand = 18, available = 19, unit = 20,
              germination = 21;
}

void GetLot()
{
    namespace at = line_prompts;
    PWS* const pws = krt_pws();
    const u16 line = pws->G_fldlin, dbcur = pws->G_dbapl;
    const bool asks = pws->G_action == EXIT_CHAR || pws->G_lastkey == KEY_STAR;
    if (pws->G_action == EXIT_UP || pws->G_action == EXIT_DELETE_LINE || pws->G_action == EXIT_SPLIT_LINE) return;
    if (!pws->G_kout[0] && !asks) return;
    const std::string typed(ctext(pws->G_kout).line());
    // A lot number without a dot gets one in front, "A1" becoming ".A1"; "ALF100.A1" stays as
    // typed. The change is made in G_kout itself, before getvarietybook is called.
    if (typed.find('.') == typed.npos) cpn(("." + typed).c_str(), pws->G_kout, 2049);
    DMA variety = rlget(nullptr, at::variety, line), lot = rlget(nullptr, at::lot, line);
    uchar package[100] = {};
    getvarietybook(LK_EMPTY_OK, &variety, &lot, "", 0, 0, package);
    const Record chosen(lot ? rcredf(dbcur, lot, gbl->lotfile[dbcur]) : nullptr);
    const Record of(variety ? rcredf(dbcur, variety, gbl->invfile[dbcur]) : nullptr);
    set_link(at::variety, line, of ? ctext(fdget(of, rec::variety::number, 1)) : "", variety);
    set_link(at::lot, line, chosen ? ctext(fdget(chosen, rl::number, 1)) : "", lot);
    prompt(PF_VALUE, at::lot);
    go_to(pws, at::lot, line);
    if (!chosen) return;
    constexpr i64 hundredths = 100;
    const auto put = [&](u16 column, const std::string& text) { set_line(column, line, text.substr(0, 39).c_str()); };
    // The count comes in hundredths, so one in a hundred is taken: 1200 is shown as 12.
    const auto in_units = [&](i64 quantity) {
        return std::to_string(share(counted_in({variety, lot}, quantity, {}, {'U'}), 1, hundredths));
    };
    put(at::germination,
        reinterpret_cast<char*>(rmvtrlz(decimal(std::to_string(seed::germination_of(dbcur, chosen)).c_str(), 2))));
    put(at::unit, "U");
    // If the search left a count on hand other than 0, that one is shown; otherwise it is the
    // figure filed in the lot. The available quantity comes from the search whenever its block
    // exists, and repeats the quantity on hand when it doesn't.
    const SeedfindStatic* const found = pws->Seedfind;
    const i64 on_hand = found && found->on_hand ? found->on_hand : fixget<i64>(chosen, rl::on_hand);
    put(at::on_hand, in_units(on_hand));
    put(at::available, in_units(found ? found->available : on_hand));
    const std::string whole = reinterpret_cast<char*>(package);
    put(at::package, whole.substr(0, whole.find(':')));
    std::string places;
    // Takes what follows the colon: "BAG:A1" and "BOX:B2" give "A1,B2". Entries without a colon,
    // or with nothing after it, are left out, and put() cuts the list at 39 characters.
    for (const std::string& place : texts_in(chosen, rl::sub_package))
        if (const size_t sign = place.find(':'); sign != place.npos && sign + 1 < place.size())
            places += (places.empty() ? "" : ",") + place.substr(sign + 1);
    put(at::places, places);
}

// ---- For lists

static Seed seed_of(DMA lot)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcredf(dbcur, lot, gbl->lotfile[dbcur]));
    return {record ? rlget(record, rl::variety, 1) : 0, lot};
}

static const char* result(const std::string& text)
{
    return reinterpret_cast<const char*>(cpn(text.c_str(), krt_result_text(), 99));
}

i64 lot_on_hand(DMA lot, u16 day)
{
    return count_seed(get_thread_dbcur(), seed_of(lot), {.day = day, .only_free = true}).on_hand;
}

const char* lot_unit(DMA lot)
{
    const char unit[] = {char(measure_of(seed_of(lot)).unit), 0};
    return result(unit);
}

i64 lot_cost(DMA lot) { return i64(unit_cost_of(seed_of(lot), {})); }

const char* lot_package(DMA lot) { return result(measure_of(seed_of(lot)).package); }

static std::string said_of(DMA lot, int field)
{
    const Record whole = seed::whole_lot(get_thread_dbcur(), lot);
    return whole ? text_in(whole, field) : "";
}

i64 lot_purity(DMA lot) { return s8btd(said_of(lot, rl::purity).c_str()); }
i64 lot_germination(DMA lot) { return s8btd(said_of(lot, rl::germination).c_str()); }
i64 lot_germinates(DMA lot)
{
    const u16 dbcur = get_thread_dbcur();
    return seed::germination_of(dbcur, Record(rcredf(dbcur, lot, rl::file)));
}
const char* lot_tested(DMA lot) { return result(said_of(lot, rl::germ_date)); }

const char* lot_part(DMA lot, u16 n)
{
    const Record whole = seed::whole_lot(get_thread_dbcur(), lot);
    const std::vector<std::string> names = whole ? texts_in(whole, rl::t_mn) : std::vector<std::string>();
    // Lots of one variety that were put together are none.
    const bool is_blend = std::ranges::any_of(names, [&](auto& name) { return name != names[0]; });
    if (!is_blend || !n || n > names.size()) return result("");
    // 5880 becomes "58.80 %". An empty figure stays empty, without a percent sign, which lets the
    // words about germination be dropped below.
    const auto percent = [&](int field) {
        const std::string cents = text_in(whole, field, n);
        return cents.empty() ? cents : reinterpret_cast<const char*>(decimal(cents.c_str(), 2)) + std::string(" %");
    };
    const std::string germinates = percent(rl::mix_germination);
    return result(percent(rl::mix_purity) + " " + names[n - 1u] +
                  (germinates.empty() ? "" : ", germinates " + germinates));
}

// Bags that are sold under another name of the variety bear that one.
const char* lot_called(DMA lot, ctext asked)
{
    const u16 dbcur = get_thread_dbcur();
    const DMA other = find_text(dbcur, gbl->invix1[dbcur], asked);
    const Record own(rcredf(dbcur, seed_of(lot).variety, gbl->invfile[dbcur])),
        named(rcredf(dbcur, other, gbl->invfile[dbcur]));
    if (!own) return result("");
    // The kind may be blank on the record of the other name; then the kind of the lot's own
    // variety is used, beside the other name.
    const std::string kind = named ? text_in(named, rec::variety::kind) : "";
    return result(text_in(named ? named : own, rec::variety::name) + " " +
                  (kind.empty() ? text_in(own, rec::variety::kind) : kind));
}

const char* lot_treatment(DMA lot)
{
    const std::string with = said_of(lot, rl::treatment);
    return result(seed::says_none(with) ? "" : with);
}

const char* variety_before_lot(ctext typed)
{
    const u16 dbcur = get_thread_dbcur();
    const std::string text(typed.line()), number = text.substr(0, text.find('.'));
    // With a dot, the part before it differs from the text: "ALF100.C1" gives "ALF100" if a
    // variety has that number. "26.15" is split the same way, and the answer is empty as long as
    // no variety is numbered "26". Without a dot both are equal and the answer is empty too.
    return result(number != text && find_text(dbcur, gbl->invix1[dbcur], number.c_str()) ? number : "");
}

u16 lot_is_of(DMA lot, ctext variety)
{
    if (variety.line().empty()) return 1;
    const u16 dbcur = get_thread_dbcur();
    const DMA named = find_text(dbcur, gbl->invix1[dbcur], variety);
    return named && seed::is_same_variety(dbcur, named, seed_of(lot).variety);
}

// ---- Lots that nobody needs any more

// The last day on which a document has moved it, by any name of its variety; 0 = there was none.
static u16 last_used(u16 dbcur, const Seed& seed, u16 until)
{
    u16 latest = 0;
    const auto day_of = [&](MMD* document, u16 entry) {
        const Record journal = linked(dbcur, document, entry);
        return journal ? fixget<u16>(journal, rec::tj::date) : u16(0);
    };
    const auto look = [&](MMD* index, DMA first, DMA second, const std::function<u16(MMD*)>& day) {
        for (Walk lines(dbcur, index, first, second); const DMA address : lines) {
            // Once a day at or after until is found the search stops, so the answer is exact just
            // when it lies before until. That is enough for may_sleep, which then keeps the lot
            // awake, and it saves walking through the rest of the documents.
            if (latest >= until) return;
            const Record document(rcred(dbcur, address));
            if (document) latest = std::max(latest, day(document));
        }
    };
    for (const DMA name : seed::names_of(dbcur, seed.variety)) {
        look(gbl->piix5[dbcur], seed.lot, name, [&](MMD* bill) {
            // A bill counts by the day it was received; without one, by the date of its journal,
            // and without that, by date2.
            const u16 received = fixget<u16>(bill, rec::seed_pi::received_on),
                      posted = received ? received : day_of(bill, rec::seed_pi::tj);
            return posted ? posted : fixget<u16>(bill, rec::seed_pi::date2);
        });
        look(gbl->siix5[dbcur], seed.lot, name, [&](MMD* sale) { return day_of(sale, rec::seed_si::journal); });
        look(gbl->gjix3[dbcur], name, seed.lot, [&](MMD* entry) { return day_of(entry, rec::seed_gj::tj); });
    }
    return latest;
}

static bool may_sleep(u16 dbcur, MMD* lot, u16 until)
{
    // Read from the lot alone, so it comes before the walk through documents. A quantity below 0
    // keeps a lot awake as well.
    if (fixget<i64>(lot, rl::on_hand) || CheckFlagString(fdget(lot, rl::codes, 1), "DRM")) return false;
    const Seed seed{rlget(lot, rl::variety, 1), lot->MMD_RCD->RCD_mlDMA};
    const u16 used = last_used(dbcur, seed, until);
    // With until at 100, a lot last used on 99 may sleep and one used on 100 may not. 0 means that
    // no dated document was found, and such a lot stays awake too.
    if (!used || used >= until) return false;
    const SeedCount count =
        count_seed(dbcur, seed, {.all_years = true});  // promised or still to come, it counted nowhere
    return !count.committed && !count.expected;
}

static bool put_to_sleep(u16 dbcur, DMA address, u16 until)
{
    const OnePiece marking;
    const Record lot(rcredlf(dbcur, address, gbl->lotfile[dbcur]));
    // Asked again on the record read here: the lot may have been used between the first look in
    // put_lots_to_sleep and the moment it was held.
    if (!lot || !may_sleep(dbcur, lot, until)) return false;
    put_status(fdget(lot, rl::number, 1));
    uchar codes[1000];
    cpn(fdget(lot, rl::codes, 1), codes, 999);
    SetFlagString(codes, 999, "DRM");
    fdput(lot, rl::codes, 1, codes);
    // The lot's mark and its variety's list of lots change together. If either step fails the
    // answer is false and put_lots_to_sleep rolls back, so that one doesn't stand without the
    // other.
    return rcwrt(dbcur, lot) && list_in(dbcur, rlget(lot, rl::variety, 1), rec::variety::lots, address, false);
}

u32 put_lots_to_sleep(u16 until)
{
    if (!may(rights::parts, RIGHT_CHANGE)) return 0;
    put_status("Working...");
    const u16 dbcur = krt_pws()->G_dbapl;
    u32 sleeping = 0;
    for (DMA address = mlfirst(dbcur, gbl->lotfile[dbcur]); address; address = mlget(dbcur, address)) {
        const Record lot(rcredf(dbcur, address, gbl->lotfile[dbcur]));
        // A first look without holding anything, so that only lots that pass it are held.
        if (!lot || !may_sleep(dbcur, lot, until)) continue;
        const DMA variety = rlget(lot, rl::variety, 1);
        Touched held;  // what somebody works on is awake
        // Lot and variety are both held, since put_to_sleep changes both. If they can't be had the
        // lot is passed over; a later run can take it.
        const bool is_free = held.hold_if_free(dbcur, [&](Touched& t) {
            t.address(address);
            t.address(variety);
        });
        if (!is_free) continue;
        // Each lot is a transaction of its own: a failure undoes that one, and those put to sleep
        // before it stay so.
        if (put_to_sleep(dbcur, address, until) && krt_commit())
            ++sleeping;
        else
            krt_rollback();
    }
    put_status("Done");
    return sleeping;
}

void DormantAllLots()
{
    // A 0 here means no date. With 0 no lot would pass may_sleep, so a message is shown instead of
    // a walk that changes nothing.
    if (const u16 until = dttos(krt_pws()->G_kout))
        put_lots_to_sleep(until);
    else
        message(MSGF_TIMED, "Enter a cutoff date");
}

}  // namespace lotbook
