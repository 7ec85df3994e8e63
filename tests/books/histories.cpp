// The history of each name, beside the entries about it.
#include "histories.h"
#include "agreement.h"
#include "layouts.h"
#include "rights.h"
#include "rec/name.h"

namespace
{

struct Ledger {
    u16 page, kind;  // with the history; of entries
    const char *fill, *listed;
    int sign;
};
constexpr Ledger bought = {3, rec::tj::k_purchase, "VendorSnapshot", "P", -1},
                 sold = {5, rec::tj::k_sales, "SnapShot", "I", 1};

struct Sum {
    i64 cents = 0;
    bool has_open = false;
};
using Sums = std::map<DMA, Sum>;  // by document

// Stands with its deposit in the books, and with its total in the history.
bool is_layaway(MMD* document)
{
    const DocumentSlots& at = document_slots(get_thread_dbcur(), document->MMD_RCD->RCD_fl);
    return fixget<u16>(document, at.status) & at.layaway;
}

i64 total_in(MMD* entry, MMD* document)
{
    const DocumentSlots& at = document_slots(get_thread_dbcur(), document->MMD_RCD->RCD_fl);
    const auto line_at = [&](int field) { return field ? u16(sbtos(fdget(document, field, 1))) : u16(0); };
    const u16 total = line_at(at.total_line), cash = line_at(at.cash_line);
    i64 cents = 0;
    for (u16 line = 1; line <= rllin(entry, rec::tj::account); ++line)
        if (at.owes_parts ? settles(document, rlget(entry, rec::tj::account, line)) : line == total || line == cash)
            cents += s8btd(fdget(entry, rec::tj::amount, line));
    return cents;
}

std::map<DMA, Sums> posted(const Ledger& ledger)
{
    std::map<DMA, Sums> all;
    each(rec::tj::file, [&](DMA, MMD* entry) {
        const u16 flags = fixget<u16>(entry, rec::tj::flags);
        const DMA address = rlget(entry, rec::tj::document, 1);
        const Record document(fixget<u16>(entry, rec::tj::kind) == ledger.kind ? rcred(0, address) : nullptr);
        if (flags & rec::tj::f_void || !document || is_void(document) || is_layaway(document)) return;
        Sum& sum = all[rlget(entry, rec::tj::name, 1)][address];
        sum.cents += ledger.sign * total_in(entry, document);
        sum.has_open |= !(flags & rec::tj::f_paid);
    });
    all.erase(0);
    return all;
}

Sums told(Clerk& at, const Ledger& ledger, const std::string& id)
{
    at.type("ID", 1, id, "nameid");
    at.workspace()->G_sc_page = ledger.page;
    at.press(ledger.fill);
    Sums sums;
    for (u16 line = 1; !at.text("TP", line).empty(); ++line) {
        const std::string remark = at.text("RK", line);
        if (at.text("TP", line) != ledger.listed || remark.starts_with("Void")) continue;
        if (is_layaway(Record(rcred(0, at.link("DO", line))))) continue;
        Sum& sum = sums[at.link("DO", line)];
        sum.cents += at.cents("AM", line);
        sum.has_open |= remark.starts_with("Unpaid") || remark.starts_with("Partially");
    }
    at.workspace()->G_sc_page = 1;
    at.press("clear");
    return sums;
}

std::string fault_in(Clerk& at, const Ledger& ledger)
{
    std::string fault;
    for (const auto& [name, right] : posted(ledger)) {
        const std::string id = line_of(Record(rcred(0, name)), rec::name::id);
        std::map<DMA, i64> shown, wanted;
        for (const auto& [document, sum] : right) wanted[document] = sum.cents;
        for (const auto& [document, sum] : told(at, ledger, id)) {
            shown[document] = sum.cents;
            const auto same = right.find(document);
            if (sum.has_open && same != right.end() && !same->second.has_open)
                fault += "the history of " + id + " says that " + called(Record(rcred(0, document))) + " is open\n";
        }
        fault += unlike(("history of " + id + ": amount").c_str(), shown, wanted);
    }
    return fault;
}

}  // namespace

std::string Histories::fault()
{
    krt_end_read();
    const Keep told(answers.told);
    const Keep agrees(answers.says_yes);
    const Keep may(answers.may);
    answers.says_yes = nullptr;
    answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };  // he sees others' customers, too
    if (!vendors_) vendors_.emplace("vendledger", "AP"), customers_.emplace("custledger", "AR");
    return fault_in(*vendors_, bought) + fault_in(*customers_, sold);
}
