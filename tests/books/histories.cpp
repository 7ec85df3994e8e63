// What the screens of customers and vendors tell of their documents is what the journal says. Programs that all firms
// have read the documents of every edition there.
#include "agreement.h"
#include "layouts.h"
#include "seed_day.h"
#include "rec/name.h"

namespace
{

struct Card {
    const char *program, *screen;
    u16 role, page, kind;  // of a name; with the history; of entries
    const char* listed;
};
constexpr Card vendors = {"vendledger", "AP", rec::name::vendor, 3, rec::tj::k_purchase, "P"},
               customers = {"custledger", "AR", rec::name::customer, 5, rec::tj::k_sales, "I"};

struct Sum {
    i64 cents = 0;
    bool has_open = false;
};

// What the entries of a name say of each document.
std::map<DMA, Sum> posted_for(DMA name, const Card& card)
{
    std::map<DMA, Sum> sums;
    each(rec::tj::file, [&](DMA, MMD* entry) {
        const u16 flags = fixget<u16>(entry, rec::tj::flags);
        if (fixget<u16>(entry, rec::tj::kind) != card.kind || rlget(entry, rec::tj::name, 1) != name) return;
        const DMA address = rlget(entry, rec::tj::document, 1);
        const Record document(rcred(0, address));
        if (flags & rec::tj::f_void || !document || is_void(document)) return;
        Sum& sum = sums[address];
        sum.has_open |= !(flags & rec::tj::f_paid);
        const DocumentSlots& at = document_slots(get_thread_dbcur(), document->MMD_RCD->RCD_fl);
        const auto line_at = [&](int field) { return field ? u16(sbtos(fdget(document, field, 1))) : u16(0); };
        const bool in_parts = at.owes_parts;  // each names its line where it is paid
        const u16 total = line_at(at.total_line), cash = line_at(at.cash_line);
        for (u16 line = 1; line <= rllin(entry, rec::tj::account); ++line)
            if (in_parts ? settles(document, rlget(entry, rec::tj::account, line)) : line == total || line == cash)
                sum.cents += s8btd(fdget(entry, rec::tj::amount, line)) * (&card == &vendors ? -1 : 1);
    });
    return sums;
}

// Of those with documents of this kind.
DMA any_name(SeedDay& day, const Card& card)
{
    std::set<DMA> names;
    each(rec::tj::file, [&](DMA, MMD* entry) {
        const Record name(fixget<u16>(entry, rec::tj::kind) == card.kind ? rcred(0, rlget(entry, rec::tj::name, 1))
                                                                         : nullptr);
        if (name && rlget(name, card.role, 1)) names.insert(name->MMD_RCD->RCD_mlDMA);
    });
    return names.empty() ? 0 : day.one_of(std::vector<DMA>(names.begin(), names.end()));
}

std::string look_at(SeedDay& day, const Card& card)
{
    const DMA name = any_name(day, card);
    if (!name) return "";
    const std::string id = line_of(Record(rcred(0, name)), rec::name::id);
    Clerk& at = day.clerk(card.program, card.screen);
    at.workspace()->G_sc_page = 1;
    at.press("clear");
    at.type("ID", 1, id, "nameid");
    at.workspace()->G_sc_page = card.page;
    at.press(&card == &vendors ? "VendorSnapshot" : "SnapShot");
    std::map<DMA, Sum> told;
    for (u16 line = 1; !at.text("TP", line).empty(); ++line) {
        const std::string remark = at.text("RK", line);
        if (at.text("TP", line) != card.listed || remark.starts_with("Void")) continue;
        Sum& sum = told[at.link("DO", line)];
        sum.cents += at.cents("AM", line);
        sum.has_open |= remark.starts_with("Unpaid") || remark.starts_with("Partially");
    }
    std::map<DMA, i64> shown, posted;
    const std::map<DMA, Sum> all = posted_for(name, card);
    for (const auto& [document, sum] : all) posted[document] = sum.cents;
    for (const auto& [document, sum] : told) {
        shown[document] = sum.cents;
        const auto same = all.find(document);
        if (same != all.end() && sum.cents && sum.has_open && !same->second.has_open)
            day.wrong("the history of " + id + " says that " + called(Record(rcred(0, document))) + " is open");
    }
    if (const std::string fault = unlike(("history of " + id + ": amount").c_str(), shown, posted); !fault.empty())
        day.wrong(fault);
    at.workspace()->G_sc_page = 1;
    at.press("clear");
    return "looks at " + id;
}

struct Everywhere {
    Everywhere(const char* name, SeedMove::Do what)
        : seed(name, what), hay(name, what, "hay"), broker(name, what, "haybroker")
    {
    }
    SeedMove seed, hay, broker;
};
const Everywhere moves[] = {{"histories of vendors", [](SeedDay& day) { return look_at(day, vendors); }},
                            {"histories of customers", [](SeedDay& day) { return look_at(day, customers); }}};

}  // namespace
