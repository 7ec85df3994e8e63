// The list of card payments that stand in no invoice yet: one named record for each till.
#include "charges.h"
#include <random>
#include "platform.h"
#include "print.h"
#include "walk.h"
#include "rec/morph.h"

using namespace document;

namespace bloominvoice
{

namespace morph = rec::morph;

// note() pairs these with its texts by index, so both lists must keep the same order. remove()
// goes through them too, so that one line number means the same payment in every column.
constexpr int columns[] = {morph::charge_name, morph::charge_request,   morph::charge_invoice,
                           morph::charge_card, morph::charge_reference, morph::charge_cents};

static std::string till_of(const PWS* pws)
{
    // A register without an id falls back on the station's. Register "3" keeps its list under
    // "CARDS 3", and screens with the same id share it.
    const char* const id = pws->ptrs ? pws->ptrs->register_id : "";
    return std::string("CARDS ") + (*id ? id : reinterpret_cast<const char*>(gbl->G_station_id));
}

Charges::Charges(u16 dbcur) : dbcur_(dbcur), till_(till_of(krt_pws())) {}

static DMA address_of_list(u16 dbcur, const std::string& name)
{
    return find_text(dbcur, gbl->morphix1[dbcur], name.c_str());
}

static Charge charge_on(MMD* list, u16 line)
{
    const auto text = [&](int field) { return text_in(list, field, line); };
    return {text(morph::charge_name), text(morph::charge_request),   text(morph::charge_invoice),
            text(morph::charge_card), text(morph::charge_reference), s8btd(fdget(list, morph::charge_cents, line))};
}

std::vector<Charge> Charges::open() const
{
    std::vector<Charge> charges;
    const Record list(rcredf(dbcur_, address_of_list(dbcur_, till_), gbl->morphfile[dbcur_]));
    // Without a list yet, the loop does not run and the answer is empty.
    for (u16 line = 1; list && line <= fdlin(list, morph::charge_name); ++line)
        charges.push_back(charge_on(list, line));
    return charges;
}

std::optional<Charge> Charges::find(const std::string& name) const
{
    for (const Charge& charge : open())
        if (charge.name == name) return charge;
    return {};
}

std::string Charges::new_name() const
{
    // "#", sixteen hex digits and the closing null take 18 of the 20 bytes. find() knows only
    // names still on the list; against those crossed out, the clock and the random digits have to
    // do.
    char name[20];  // never given twice: the processor would answer for the payment that had it before
    std::random_device random;
    do std::snprintf(name, sizeof name, "#%08X%08X", u32(_time64(nullptr)), u32(random()));
    while (find(name));
    return name;
}

static void remove(MMD* list, const std::string& name)
{
    // From the last line up, so that a deletion does not shift lines still to be looked at. A
    // column may end before this line, hence the test of its length.
    for (u16 line = fdlin(list, morph::charge_name); line; --line)
        if (text_in(list, morph::charge_name, line) == name)
            for (const int column : columns)
                if (fdlin(list, column) >= line) fddel(list, column, line);
}

// Commits nothing: note() and drop() do so themselves, while cross_out() leaves it to its caller.
// With no list and makes false there is nothing to change, which counts as success.
bool Charges::write(const std::function<void(MMD*)>& change, bool makes)
{
    const DMA address = address_of_list(dbcur_, till_);
    Record list(address ? rcredl(dbcur_, address) : nullptr);
    if (!list && address) return false;  // another screen of this till writes
    if (!list && !makes) return true;
    if (!list) {
        list.reset(rcalc(dbcur_, gbl->morphfile[dbcur_]));
        fdput(list, morph::name, 1, till_.c_str());
    }
    change(list);
    return rcwrt(dbcur_, list) != 0;
}

bool Charges::note(const Charge& charge)
{
    const auto put = [&charge](MMD* list) {
        remove(list, charge.name);
        const u16 line = u16(fdlin(list, morph::charge_name) + 1);
        const std::string cents = std::to_string(charge.cents);
        const std::string* const texts[] = {&charge.name, &charge.request,   &charge.invoice,
                                            &charge.card, &charge.reference, &cents};
        for (size_t i = 0; i < std::size(columns); ++i) fdput(list, columns[i], line, texts[i]->c_str());
    };
    if (write(put, true) && krt_commit()) return true;
    krt_rollback();
    return false;
}

bool Charges::cross_out(const std::string& name)
{
    return write([&name](MMD* list) { remove(list, name); }, false);
}

bool Charges::drop(const std::string& name)
{
    if (cross_out(name) && krt_commit()) return true;
    krt_rollback();
    return false;
}

}  // namespace bloominvoice
