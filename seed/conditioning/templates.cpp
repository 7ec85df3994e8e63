// A process that serves others as a template: its name fills a new one with what it does, and with its lines.
#include "conditioning.h"
#include "../../trade/seed/sold_seed.h"
#include "../../trade/seed/varieties.h"
#include "rec/name.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
namespace pr = rec::process;

static bool is_template(MMD* process)
{
    return process && !(fixget<u16>(process, pr::status) & pr::f_no_template) && !Operation::of(process).blends;
}

// Every name that begins so; others than templates proper only when all are asked for.
std::vector<DMA> Process::templates(const std::string& beginning, bool all) const
{
    std::vector<DMA> found;
    const std::string wanted = seed::squeezed(beginning).substr(0, 20);
    uchar key[64] = {};
    std::memcpy(key, wanted.data(), wanted.size());
    for (DMA at = ixstep(dbcur, gbl->procix3[dbcur], key, 0); at; at = ixstep(dbcur, gbl->procix3[dbcur], key, 1)) {
        constexpr size_t proper = 22;  // behind the name, in the key
        if (std::memcmp(key, wanted.data(), wanted.size()) != 0) break;
        if (!key[0] || (!all && !key[proper]) || std::ranges::find(found, at) != found.end()) continue;
        if (is_template(Record(rcredf(dbcur, at, file())))) found.push_back(at);
    }
    return found;
}

void Process::enter_template()
{
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    if (own_.record || rlget(nullptr, p_.p_IF, 1)) return;
    const bool wants_list = take_star(pws);
    std::string typed(ctext(pws->G_kout).line());
    std::erase(typed, '*');
    const bool all = typed.ends_with("/F");
    if (all) typed.resize(typed.size() - 2);
    typed.resize(std::min(typed.find(','), typed.size()));
    if (typed.empty() && !wants_list) return;
    const std::vector<DMA> found = templates(typed, all);
    DMA chosen = found.size() == 1 && !wants_list ? found[0] : 0;
    if (!chosen && !found.empty()) {
        PickList list(pws, {{"Name", COL_TEXT, 200}, {"Description", COL_TEXT, 400}}, 24);
        for (const DMA address : found) {
            const Record one(rcredf(dbcur, address, file())), entry = beside(one),
                                                              whose = entry ? name_of(dbcur, entry) : Record();
            const std::string words =
                text_in(one, pr::description) + (whose ? ", For: " + text_in(whose, rec::name::full_name) : "");
            list.add(address, {fdget(one, pr::templates, 1), words.c_str()});
        }
        chosen = list.choice();
    }
    if (const Record one(rcredf(dbcur, chosen, file())); one) take_template(one);
}

namespace
{

struct TemplateLines {
    const Side& side;
    u16 variety;
    int quantity, unit, package;
    u16 stock, offset;
};

}  // namespace

// Two lines of the same variety become one.
void Process::take_template(MMD* one)
{
    set(p_.p_PR, fdget(one, pr::codes, 1));
    set(p_.p_TN, fdget(one, pr::templates, 1));
    if (is_blank(text_of(p_.p_CO))) fdput(nullptr, p_.p_CO, 0, fdget(one, pr::comments, 0));
    std::string words = text_in(nullptr, p_.p_DE) + ", " + text_in(one, pr::description) + ", from blend template " +
                        text_in(one, pr::number);
    while (words.starts_with(", ")) words.erase(0, 2);
    set(p_.p_DE, words.c_str());
    const Record entry = beside(one);
    if (const Record name = entry ? name_of(dbcur, entry) : Record()) set_name(p_.p_NM, 0, name);
    const TemplateLines sides[] = {
        {in, pr::in_variety, pr::in_quantity, pr::in_unit, pr::in_package, pr::in_inventory, pr::in_offset},
        {out, pr::out_variety, pr::out_quantity, pr::out_unit, pr::out_package, pr::out_inventory, pr::out_offset}};
    for (const auto& [side, variety, quantity, unit, package, stock, offset] : sides) {
        u16 to = 1;
        for (u16 line = 1; line <= rllin(one, variety); ++line) {
            Seed seed{rlget(one, variety, line), rlget(one, u16(variety + 1), line)};
            const Record its(rcredf(dbcur, seed.variety, rec::variety::file));
            if (!its) continue;
            if (!is_supply(seed)) seed.lot = 0;  // seed comes from another lot each time
            const i64 wanted = s8btd(fdget(one, quantity, line));
            const std::string its_unit = text_in(one, unit, line), its_package = text_in(one, package, line);
            u16 same = 1;
            while (same < to && rlget(nullptr, at(side.seed), same) != seed.variety) ++same;
            if (same < to) {
                const Measure measure = seed::measure_in(one, unit, package, line);
                put_number(side.quantity, same,
                           number_at(side.quantity, same) + counted_in(seed, wanted, measure, measure_at(side, same)));
                continue;
            }
            set_link(at(side.seed), to, seed::seed_text(dbcur, seed).c_str(), seed.variety);
            rlput(nullptr, u16(at(side.seed) + 1), to, seed.lot);
            set_line(at(side.unit), to, its_unit.c_str());
            put_number(side.quantity, to, wanted);
            for (const auto& [column, first] : {std::pair{side.stock, stock}, {side.offset, offset}})
                if (const GL account = seed::account_in(one, first, line); account.gl)
                    set_account(at(column), to, account);
            const auto [packed, place] = seed::parted(its_package);
            set_line(at(side.package), to, packed.c_str());
            if (!place.empty()) set_line(at(side.place), to, place.c_str());
            set_line(u16(at(side.seed) + 1), to, seed::described(dbcur, its).c_str());
            if (is_supply(seed)) place_line(side, to, seed, seed, its_package);  // the rest is told by the lot
            ++to;
        }
        for (u16 line = 1; line < to; ++line) show_value(side, line);
    }
    follow_lines();
}

// Each name belongs to one template.
bool Process::has_taken_name()
{
    if (!on_screen(p_.p_TN) || !(typed_status(*this) & pr::f_template)) return false;
    std::string names = text_in(nullptr, p_.p_TN);
    while (!names.empty()) {
        const size_t end = std::min(names.find(','), names.size());
        const std::string name = seed::squeezed(names.substr(0, end));
        names.erase(0, end + 1);
        for (const DMA other : templates(name, false)) {
            const Record one(other == own_.address ? nullptr : rcredf(dbcur, other, file()));
            for (u16 line = 1; one && !name.empty() && line <= fdlin(one, pr::templates); ++line)
                if (seed::squeezed(text_in(one, pr::templates, line)) == name)
                    return refuse(*this, p_.p_TN,
                                  "Template Name has been used on another template. Select a unique name.");
        }
    }
    return false;
}

}  // namespace conditioning
