// Whom a purchase of hay owes what, in either hay edition.
#include "box_words.h"
#include "owed_parts.h"
#include "rec/broker_pi.h"
#include "rec/doc.h"
#include "rec/hay_pi.h"

namespace trade
{

namespace
{

namespace hay = rec::hay_pi;
namespace broker = rec::broker_pi;
static_assert(hay::paid == broker::paid && hay::status == broker::status && hay::f_paid == rec::doc::f_paid);

constexpr u16 payable_of_hauling = 2;  // behind what the way costs

bool is_brokerage(u16 dbcur) { return cmpb(krt_edition(dbcur), "BROKERAGE") == 0; }
u16 number_in(MMD* record, int field, u16 line) { return u16(std::max<i16>(sbtos(fdget(record, field, line)), 0)); }

// Behind each entry of a void invoice stands its reversal.
u16 place_of_entry(MMD* purchase, u16 number)
{
    return fixget<u16>(purchase, hay::status) & hay::f_void ? u16(2 * number - 1) : number;
}

std::vector<OwedPart> hay_parts(MMD* purchase)
{
    std::vector<OwedPart> parts;
    u16 entries = 0;
    const auto add = [&](u16 line, bool is_hauling, u16 payable) {
        parts.push_back({line, is_hauling, place_of_entry(purchase, ++entries), payable});
    };
    for (u16 line = 1; line <= std::max(fdlin(purchase, hay::entry), fdlin(purchase, hay::payable_entry)); ++line)
        if (const u16 payable = number_in(purchase, hay::payable_entry, line)) add(line, false, payable);
    for (u16 line = 1; line <= fdlin(purchase, hay::haul_entry); ++line)
        if (number_in(purchase, hay::haul_entry, line)) add(line, true, payable_of_hauling);
    for (OwedPart& part : parts)
        part.paid = s8btd(fdget(purchase, part.is_hauling ? hay::paid_trucker : hay::paid_vendor, part.line));
    return parts;
}

// Invoices that this edition files have one entry for all; others one for each line, hay before hauling.
std::vector<OwedPart> broker_parts(MMD* purchase)
{
    std::vector<OwedPart> parts;
    const u16 entries = rllin(purchase, broker::tj);
    const u16 lines = std::max<u16>(fdlin(purchase, broker::entry), 1);
    for (u16 place = 1; place <= entries; ++place) {
        const bool is_hauling = place > lines;
        const u16 line = is_hauling ? u16(place - lines) : place;
        u16 payable = is_hauling ? payable_of_hauling : number_in(purchase, broker::payable_entry, line);
        if (!payable) payable = number_in(purchase, broker::payable_entry, 1);
        parts.push_back({line, is_hauling, place, payable});
        parts.back().paid = s8btd(fdget(purchase, broker::part_paid, place));
    }
    return parts;
}

i64 sum_paid(std::span<const OwedPart> parts)
{
    i64 sum = 0;
    for (const OwedPart& part : parts) sum += part.paid;
    return sum;
}

}  // namespace

std::string words_of(MMD* document, const DocumentSlots& at, u16 line)
{
    const std::string words = without_box_codes(text_in(document, at.description, line));
    const std::string ticket = words.empty() && at.ticket ? text_in(document, at.ticket, line) : "";
    return ticket.empty() ? words : "Ticket " + ticket;
}

bool owes_in_parts(u16 dbcur) { return is_brokerage(dbcur) || cmpb(krt_edition(dbcur), "HAY") == 0; }

bool has_entry_for_all(u16 dbcur, MMD* purchase)
{
    const bool names_total = document_slots(dbcur, hay::file).total_line;
    return !owes_in_parts(dbcur) || (names_total && rllin(purchase, POSTED_ENTRIES) == 1);
}

u16 charged_on(MMD* purchase, const OwedPart& part)
{
    return number_in(purchase, part.is_hauling ? hay::haul_entry : hay::entry, part.line);
}

std::vector<OwedPart> parts_of(u16 dbcur, MMD* purchase)
{
    std::vector<OwedPart> parts = is_brokerage(dbcur) ? broker_parts(purchase) : hay_parts(purchase);
    for (OwedPart& part : parts) {
        part.entry = rlget(purchase, POSTED_ENTRIES, part.place);
        const Record entry(rcredf(dbcur, part.entry, gbl->tjfile[dbcur]));
        if (!entry) {
            part.entry = 0;
            continue;
        }
        part.name = rlget(entry, rec::tj::name, 1);
        part.owed = -s8btd(fdget(entry, rec::tj::amount, part.payable));
    }
    std::erase_if(parts, [](const OwedPart& part) { return !part.entry; });
    // Others say only what was paid in all: that went to those named first.
    i64 untold = fixget<i64>(purchase, hay::paid) - sum_paid(parts);
    for (OwedPart& part : parts) {
        const i64 taken = std::clamp<i64>(untold, 0, std::max<i64>(part.owed - part.paid, 0));
        part.paid += taken;
        untold -= taken;
    }
    if (!parts.empty()) parts.back().paid += untold;
    return parts;
}

std::vector<OwedPart> parts_paid_by_checks(u16 dbcur, MMD* purchase)
{
    std::vector<OwedPart> parts = parts_of(dbcur, purchase);
    if (terms_flags(fdget(purchase, document_slots(dbcur, hay::file).terms, 1)) & TERMS_CASH)
        for (OwedPart& part : parts) part.paid -= part.owed;
    return parts;
}

// What he gives back for wet bales counts once he has got the rest: then all of his is settled.
void spread(std::vector<OwedPart>& parts, DMA name, i64 paid)
{
    OwedPart* last = nullptr;
    i64 owed = 0;
    for (const OwedPart& part : parts) owed += part.name == name ? part.owed : 0;
    const bool is_settled = paid == owed;
    for (OwedPart& part : parts) {
        if (part.name != name) continue;
        last = &part;
        part.paid = is_settled      ? part.owed
                    : part.owed > 0 ? std::clamp<i64>(paid, 0, part.owed)
                                    : std::clamp<i64>(paid, part.owed, 0);
        paid -= part.paid;
    }
    if (last) last->paid += paid;
}

bool store_paid(u16 dbcur, MMD* purchase, std::span<const OwedPart> parts)
{
    const bool brokerage = is_brokerage(dbcur);
    const auto put = [purchase](int field, u16 line, i64 cents) {
        fdput(purchase, field, line, cents ? std::to_string(cents).c_str() : "");
    };
    bool is_settled = true;
    for (const OwedPart& part : parts) {
        if (brokerage)
            put(broker::part_paid, part.place, part.paid);
        else
            put(part.is_hauling ? hay::paid_trucker : hay::paid_vendor, part.line, part.paid);
        const bool is_paid = part.paid == part.owed;
        is_settled &= is_paid;
        const Record entry(rcredlf(dbcur, part.entry, gbl->tjfile[dbcur]));
        if (!entry) return false;
        const u16 flags = fixget<u16>(entry, rec::tj::flags), others = u16(flags & ~rec::tj::f_paid);
        const u16 now = u16(others | (is_paid ? rec::tj::f_paid : 0));
        if (now == flags) continue;
        fixput<u16>(entry, rec::tj::flags, now);
        if (!rcwrt(dbcur, entry)) return false;
    }
    fixput<i64>(purchase, hay::paid, sum_paid(parts));
    const u16 others = fixget<u16>(purchase, hay::status) & u16(~hay::f_paid);
    fixput<u16>(purchase, hay::status, u16(others | (is_settled ? hay::f_paid : 0)));
    return rcwrt(dbcur, purchase) != 0;
}

}  // namespace trade
