// History that is purged leaves what it came to: for each variety the sums of its lines, by lot, unit and package, on
// entries of the general journal that move nothing and are never summed up again.
#include "many.h"
#include "services.h"
#include "walk.h"
#include "../../document/making.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

namespace
{

constexpr Place balance_forward{&GBL::gjfile,
                                &GBL::gjix1,
                                rec::seed_gj::number,
                                "ic",
                                "no",
                                rec::seed_gj::status,
                                rec::gj::f_transfer | rec::gj::f_invjob,
                                rec::seed_gj::f_transfer,
                                &GBL::procix1};

// lines_of() reads three kinds of documents by the same code; what differs between them stands in
// this table.
struct Source {  // a document whose lines count, and where they say what
    db_index GBL::*index;
    u16 line_column;
    int status;
    u16 never, always;  // bits that keep it out, and those that it needs
    u16 lot;
    int quantity, posted, unit, package;
    i64 sign;
    bool typed;  // quantities with their point, an empty one counting as 1
};
// Sales count as minus, purchases and journal entries as plus. Sales and purchases need bit 0x2,
// so a sale with status 0x2 counts, but one with 0x12 is kept out by 0x11. An always of 0 asks for
// no bit.
constexpr Source sources[] = {
    {&GBL::siix3, 2, rec::seed_si::status, 0x11, 0x2, rec::seed_si::lot, rec::seed_si::quantity,
     rec::seed_si::stock_line, rec::seed_si::unit, rec::seed_si::package, -1, true},
    {&GBL::piix3, 1, rec::seed_pi::status, 0x9, 0x2, rec::seed_pi::lot, rec::seed_pi::received, rec::seed_pi::entry,
     rec::seed_pi::unit, rec::seed_pi::package, 1, true},
    {&GBL::gjix2, 1, rec::seed_gj::status, 0x1, 0, rec::seed_gj::lot, rec::seed_gj::quantity, rec::seed_gj::entry,
     rec::seed_gj::unit, rec::seed_gj::package, 1, false}};

// The quantity has four implied decimals: 25000 is two and a half.
struct Sum {
    i64 quantity = 0, value = 0;
};
using Group = std::tuple<DMA, uchar, std::string>;  // lot, unit, package
struct Item {
    DMA variety;
    Group group;
    Sum sum;
};

// Of all lines of a variety, in the order in which they were grouped.
std::map<Group, Sum> lines_of(u16 dbcur, DMA variety, const std::string& number)
{
    // The index gives one entry for each line of a document that names the variety, and its column
    // tells which line. A map keeps the groups sorted by lot, unit and package.
    std::map<Group, Sum> sums;
    u32 count = 0;
    for (const Source& from : sources)
        for (Walk lines(dbcur, (gbl->*from.index)[dbcur], variety); const DMA address : lines) {
            const u16 line = lines.column<u16>(from.line_column);
            const Record document(rcred(dbcur, address));
            const Record journal = document ? linked(dbcur, document, 1) : Record();
            // A document without a journal doesn't count. The exported mark is what write_entry()
            // sets on its own entries, so an earlier balance is not added again.
            if (!journal || fixget<u16>(journal, rec::tj::flags) & rec::tj::f_exported) continue;
            const u16 status = fixget<u16>(document, from.status);
            if (status & from.never || (from.always && !(status & from.always))) continue;
            const std::string typed = text_in(document, from.quantity, line);
            // A typed "2.5" and a journal's "25000" both become 25000. Where quantities are typed,
            // an empty one stands for one piece.
            const i64 quantity = !from.typed     ? i64(s8btd(typed.c_str()))
                                 : typed.empty() ? one_piece
                                                 : fixed_point(typed.c_str(), 4);
            const i16 posted = sbtos(fdget(document, from.posted, line));
            uchar package[21];
            cpn(fdget(document, from.package, line), package, 19);
            // Different spellings of a package have to end in the same group.
            if (package[0]) NormalizeHowpak(package, nullptr);
            const uchar* const unit = fdget(document, from.unit, line);
            Sum& sum = sums[{rlget(document, from.lot, line), is_blank(unit) ? uchar(0) : unit[0],
                             reinterpret_cast<char*>(package)}];
            sum.quantity += from.sign * quantity;
            // Values add up without their sign, quantities with it: ten bought for 500 and four
            // sold for 300 leave a quantity of 60000 and a value of 800. A line that isn't posted
            // still adds its quantity.
            if (posted > 0) sum.value += std::abs(i64(s8btd(fdget(journal, rec::tj::amount, u16(posted)))));
            put_status((number + " " + std::to_string(++count)).c_str());
        }
    return sums;
}

std::string text_of_item(u16 dbcur, const Item& item)
{
    const Record variety(rcredf(dbcur, item.variety, gbl->invfile[dbcur]));
    const Record lot(rcredf(dbcur, std::get<0>(item.group), gbl->lotfile[dbcur]));
    // A variety or lot that can't be read just leaves its part of the text out.
    return (variety ? text_in(variety, rv::kind) : "") + (lot ? " - " + text_in(lot, rec::lot::number) : "");
}

// Writes one entry: a line for each item and a last one that takes the total back from the same
// account. Values of 800 and 200 are followed by -1000, so the account ends where it was.
bool write_entry(u16 dbcur, const purge_request& request, const std::vector<Item>& items)
{
    using namespace rec::seed_gj;
    Making entry(dbcur, balance_forward);
    MMD* const document = entry.record();
    JournalMap map;
    const GL account{{request.account}, 0, 0, 0, 0, 0};
    i64 all = 0;
    u16 line = 0;
    for (const Item& item : items) {
        const auto& [of_lot, letter, packed] = item.group;
        ++line;
        fdputf(document, quantity, line, std::to_string(item.sum.quantity).c_str());
        fdputf(document, description, line, text_of_item(dbcur, item).c_str());
        // A group without a unit has 0 as its letter, which makes this an empty text.
        const uchar unit_text[2] = {letter, 0};
        fdputf(document, unit, line, unit_text);
        fdputf(document, package, line, packed.c_str());
        rlput(document, variety, line, item.variety);
        if (of_lot) rlput(document, lot, line, of_lot);
        // map.add() tells where the amount is posted, and the line keeps that number, as
        // lines_of() expects of a document.
        fdputf(document, rec::seed_gj::entry, line, std::to_string(map.add(item.sum.value, account)).c_str());
        all += item.sum.value;
    }
    ++line;
    fdputf(document, rec::seed_gj::entry, line, std::to_string(map.add(-all, account)).c_str());
    fdputf(document, description, line, request.description);
    // keep() is reached just when posting succeeded.
    return entry.post(map, {.day = request.date,
                            .kind = rec::tj::k_journal,
                            .name = request.journal_link,
                            .flags = rec::tj::f_exported}) &&
           entry.keep();
}

bool sum_up(u16 dbcur, const purge_request& request)
{
    constexpr size_t most = 76;  // lines of an entry
    std::vector<Item> held;
    // Writes what is held once there are at least so many items: 76 while collecting, 0 at the end
    // for the rest. With nothing held it writes no entry and reports success. The list is emptied
    // either way, and a failure ends the whole run.
    const auto write_full = [&](size_t from) {
        if (held.size() < from) return true;
        const bool is_written = held.empty() || write_entry(dbcur, request, held);
        held.clear();
        return is_written;
    };
    for (Walk all(dbcur, gbl->invix1[dbcur]); const DMA variety : all) {
        const Record record(rcredf(dbcur, variety, gbl->invfile[dbcur]));
        if (!record) continue;
        const std::map<Group, Sum> sums = lines_of(dbcur, variety, text_in(record, rv::number));
        for (auto sum = sums.begin(); sum != sums.end(); ++sum) {
            if (std::next(sum) == sums.end() && !sum->second.quantity) continue;
            held.push_back({variety, sum->first, sum->second});
            if (!write_full(most)) return false;
        }
    }
    return write_full(0);
}

}  // namespace

// Whether it is filed: the page that asked for it says so.
bool SedPurgeInv(purge_request request)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    constexpr u16 last_mode = 6;
    if (request.mode > last_mode || !may(rights::stock_entries, RIGHT_ADD)) return false;
    // Held until the end and written after the entries. If somebody else has it, the user is told
    // who.
    const Record company(rconel(dbcur, rec::one::company));
    if (!company) return tell_locked(krt_locked_by()), false;
    // Modes 1 to 3 sum nothing up and just write the company's record, so they don't need the
    // index.
    const bool only_touches = request.mode >= 1 && request.mode <= 3;
    if (!only_touches && !gbl->invix1[dbcur]) {
        message(MSGF_NOTE, "INVENTORY index not found in PURGE INV");
        return false;
    }
    put_status("Balance forward entries for inventory...");
    bool is_written;
    {
        const OnePiece purge;
        is_written = (only_touches || sum_up(dbcur, request)) && rcwrt(dbcur, company);
    }
    // Many entries may have been written by now. They are committed together or rolled back
    // together, so no variety is left with its sums while another lacks them.
    if (is_written && krt_commit()) return true;
    krt_rollback();
    message(MSGF_SERIOUS | MSGF_TIMED | MSGF_LOG,
            "The balance forward entries could not be written. Nothing was filed.");
    return false;
}

}  // namespace varietybook
