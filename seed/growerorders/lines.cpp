// Lines of seed: variety and lot, in which unit and package, how much and at what cost.
#include "growerorders.h"
#include <cmath>
#include "../../document/doubled_line.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/pcontract.h"
#include "rec/variety.h"

namespace growerorders
{

using namespace document;
using trade::quantity_in;
using trade::quantity_text;
namespace po = rec::seed_po;

static i64 quantity_at(u16 prompt, u16 line)
{
    return is_blank(text_of(prompt, line)) ? 0 : quantity_in(text_of(prompt, line));
}
static void put_quantity(u16 prompt, u16 line, i64 quantity)
{
    if (on_screen(prompt)) set_line(prompt, line, quantity_text(quantity).c_str());
}
static bool is_empty(u16 prompt, u16 line) { return !on_screen(prompt) || is_blank(text_of(prompt, line)); }

// ---- What a line costs

// Two prompts may show it: as a number, and as it was typed.
void SeedOrder::show_cost(u16 line, i64 cost)
{
    put_exact_price(p_.p_UC, line, cost);
    StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_UC, line);
    if (on_screen(p_.p_CP)) set_line(p_.p_CP, line, quantity_text(cost).c_str());
}

void SeedOrder::show_total()
{
    i64 total = 0;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        total += price_of_all(price_at(p_.p_UC, line), quantity_in(text_of(p_.p_ND, line)));
    put_cents(p_.p_GT, 0, total, "0");
}

static Measure measure_on(const Prompts& p, u16 line)
{
    const uchar unit = text_of(p.p_UM, line)[0];
    return {is_blank(&unit) ? uchar('L') : unit, text_in(nullptr, p.p_HP, line)};
}

// As one costs that is in stock, else as it is sold; in the measure of the line.
void SeedOrder::propose_cost(const Seed& seed, u16 line)
{
    const Measure wanted = measure_on(p_, line);
    const Record variety(rcredf(dbcur, seed.variety, rec::variety::file));
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    i64 cost = 0;
    if (double standard = 0; lot && GetStandardCost(seed.variety, seed.lot, &standard))
        cost = cost_in({seed.variety}, std::llround(standard * 10000), {}, wanted).value_or(0);
    if (lot && !cost) cost = unit_cost_of(seed, wanted);
    if (const DMA master = lot && !cost ? rlget(lot, rec::lot::master, 1) : 0)
        cost = unit_cost_of({seed.variety, master}, wanted);
    if (!cost && variety) {
        const uchar* const standard = fdget(variety, rec::variety::standard_cost, 1);
        const i64 price = s8btd(is_blank(standard) ? fdget(variety, rec::variety::unit_cost, 1) : standard);
        cost = cost_in({seed.variety}, price, {}, wanted).value_or(price);
    }
    if (cost || lot) show_cost(line, cost);
}

void SeedOrder::convert_cost(u16 line, const Measure& from, const Measure& to)
{
    const i64 cost = price_at(p_.p_UC, line);
    const Seed seed = seed::linked_seed(p_.p_IN, line);
    if (cost && seed.variety) show_cost(line, cost_in(seed, cost, from, to).value_or(cost));
    show_total();
}

void SeedOrder::set_account_of(const Seed& seed, u16 line)
{
    const GL own = seed::account_of_seed(dbcur, seed);
    set_account(p_.p_AC, line, own.gl ? own : own_.other_account);
}

// ---- Variety and lot

void SeedOrder::enter_seed()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return enter_line();
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const Seed before = seed::linked_seed(p_.p_IN, line);
    Seed now;
    std::string package;
    const Entry entry = seed::enter_seed(pws, LK_EMPTY_OK, text_of(p_.p_UM, line), now, package);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    const bool other_lot = now.lot != before.lot, other = now.variety != before.variety;
    if (other_lot && on_screen(p_.p_PS)) set_line(p_.p_PS, line, "");
    if (other && on_screen(p_.p_VP)) set_line(p_.p_VP, line, "");
    if (entry == Entry::none) {  // a line in words
        if (other) set_account(p_.p_AC, line, {});
        if (pws->G_action == EXIT_ENTER) go_to(pws, p_.p_DS, line);
        return show_total();
    }
    if (other)
        for (const u16 column : {p_.p_DS, p_.p_UC, p_.p_CP, p_.p_UM})
            if (on_screen(column)) set_line(column, line, "");
    if (other || other_lot)
        for (const u16 column : {p_.p_HP, p_.p_LOC})
            if (on_screen(column)) set_line(column, line, "");
    const Record variety(rcredf(dbcur, now.variety, rec::variety::file)), lot(rcredf(dbcur, now.lot, rec::lot::file));
    if (!variety) return;
    if (is_empty(p_.p_DS, line)) set_line(p_.p_DS, line, seed::described(dbcur, variety).c_str());
    if (is_empty(p_.p_UM, line)) {
        uchar letter[2] = "L";
        const u16 of_lot = lot ? fixget<u16>(lot, rec::lot::unit) : u16(0);
        cvtuom(of_lot ? of_lot : fixget<u16>(variety, rec::variety::unit), letter);
        letter[1] = 0;
        set_line(p_.p_UM, line, letter);
    }
    if (on_screen(p_.p_VP) && is_empty(p_.p_VP, line))
        set_line(p_.p_VP, line, fdget(variety, rec::variety::order_text, 1));
    const size_t colon = std::min(package.find(':'), package.size());
    const auto propose = [&](u16 column, const std::string& text) {
        if (on_screen(column) && is_empty(column, line) && !text.empty()) set_line(column, line, text.c_str());
    };
    propose(p_.p_HP, package.substr(0, colon));
    for (const int field : {rec::variety::package, rec::variety::package2}) propose(p_.p_HP, text_in(variety, field));
    if (colon < package.size()) propose(p_.p_LOC, package.substr(colon + 1));
    if (is_empty(p_.p_UC, line)) propose_cost(now, line);
    if (other || !rlget(nullptr, p_.p_AC, line)) set_account_of(now, line);
    if (lot && on_screen(p_.p_PS) && is_empty(p_.p_PS, line))
        if (const i64 factor = seed::pure_live_of(now.lot)) set_line(p_.p_PS, line, std::to_string(factor).c_str());
    const DMA grower = lot ? rlget(lot, rec::lot::grower, 1) : 0;
    if (grower && on_screen(p_.p_PR) && !rlget(nullptr, p_.p_PR, line))
        if (const Record name(rcred(dbcur, grower)); name) set_name(p_.p_PR, line, name);
    const DMA production = on_screen(p_.p_PD) ? rlget(nullptr, p_.p_PD, line) : 0;
    const Record contract(production ? rcred(dbcur, production) : nullptr);
    if (contract && rlget(contract, rec::pcontract::variety, 1) != now.variety)
        message(MSGF_NOTE, "Variety doesn't match production contract");
    show_total();
}

// ---- Units and packages

// A digit stands for a unit that the company has named: so many in a package.
static bool is_user_unit(const Kept& m, GrowerordersStatic& own, std::string& package)
{
    const std::string typed(ctext(m.pws->G_kout).line());
    const bool is_one = typed.size() == 1;
    uchar* const text = own.user_units[is_one ? typed[0] - '0' : 0];
    if (is_one && !text[0]) get_pref(own.company_defaults, -1, ("UOM" + typed).c_str(), text, 99);
    package = is_one ? reinterpret_cast<char*>(text) : "";
    if (!package.empty()) return true;
    message(MSGF_ATTENTION | MSGF_TIMED, is_one ? "No definition for that unit of measure" : "Use 0 through 9");
    go_to(m.pws, m.pws->G_prompt, m.pws->G_fldlin);
    return false;
}

void SeedOrder::enter_unit()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE || is_looked_for(*this) || change_refused(*this)) return;
    const Measure now = measure_on(p_, line);
    const std::string before(ctext(pws->G_old_kout).line());
    if (column == p_.p_HP) {
        std::string package = now.package;
        const size_t colon = std::min(package.find(':'), package.size());
        if (colon < package.size() && on_screen(p_.p_LOC)) {
            set_line(p_.p_LOC, line, package.substr(colon + 1).c_str());
            package.resize(colon);
            set_line(p_.p_HP, line, package.c_str());
        }
        return convert_cost(line, {now.unit, before}, {now.unit, package});
    }
    Measure to = now;
    if (std::isdigit(now.unit)) {
        if (!is_user_unit(*this, own_, to.package)) return set_line(column, line, before.c_str());
        to.unit = 'E';
        set_line(p_.p_UM, line, "E");
        set_line(p_.p_HP, line, to.package.c_str());
    }
    const uchar from = before.empty() ? uchar('L') : uchar(std::toupper(uchar(before[0])));
    if (from != to.unit) convert_cost(line, {from, now.package}, to);
}

// ---- Quantities

// With lots parted from its first line, a contract is for the same in all.
void SeedOrder::follow_first_line(i64 ordered, i64 open)
{
    uchar parts[100];
    if (!is_contract() || pws->G_fldlin == 1) return;
    if (ctext(get_pref(own_.company_defaults, -1, "SPLITPOLINE", parts)).whole() != "Y") return;
    put_quantity(p_.p_QO, 1, quantity_at(p_.p_QO, 1) + ordered);
    put_quantity(p_.p_ND, 1, quantity_at(p_.p_ND, 1) + open);
}

// As many more or fewer are still to come.
void SeedOrder::take_ordered(u16 line)
{
    const i64 before = is_blank(pws->G_old_kout) ? 0 : quantity_in(pws->G_old_kout), now = quantity_at(p_.p_QO, line);
    const i64 open_before = quantity_at(p_.p_ND, line);
    if (is_empty(p_.p_ND, line))
        set_line(p_.p_ND, line, text_in(nullptr, p_.p_QO, line).c_str());
    else
        put_quantity(p_.p_ND, line, std::max<i64>(open_before - before + now, 0));
    if (on_screen(p_.p_AD) && own_.record) set_line(p_.p_AD, line, stodt(gbl->G_sys_date));
    follow_factor(p_.p_QO, line);
    follow_first_line(before - now, open_before - quantity_at(p_.p_ND, line));
}

// Acres and their yield, say: the third of quantity, factor and their product follows from the other two.
void SeedOrder::follow_factor(u16 column, u16 line)
{
    if (!on_screen(p_.p_QA)) return;
    const i64 factor = quantity_at(p_.p_AR, line), times = quantity_at(p_.p_QA, line), all = quantity_at(p_.p_QO, line);
    if (column == p_.p_QA && factor) {
        const i64 product = share(times, factor, 10000);
        for (const u16 quantity : {p_.p_QO, p_.p_ND}) put_quantity(quantity, line, product);
        if (is_empty(p_.p_OQ, line)) put_quantity(p_.p_OQ, line, product);
    } else if (factor) {
        put_quantity(p_.p_QA, line, share(all, 10000, factor));
    } else if (times) {
        put_quantity(p_.p_AR, line, share(all, 10000, times));
    }
}

void SeedOrder::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {  // it still stands
        if (!begin_change(*this)) return;
        set_line(p_.p_UC, line, "");
        return show_total();
    }
    if (is_looked_for(*this, p_.p_DS, p_.p_UC) || change_refused(*this)) return;
    if (!(pws->G_control & GC_CHANGED)) return;
    if (column == p_.p_DS && !is_empty(column, line)) {
        if (!rlget(nullptr, p_.p_AC, line)) set_account(p_.p_AC, line, own_.line_account);
        if (is_empty(p_.p_UC, line) && pws->G_action == EXIT_ENTER)
            go_to(pws, on_screen(p_.p_CP) ? p_.p_CP : p_.p_UC, line);
    }
    if (column == p_.p_QO) take_ordered(line);
    if (column == p_.p_OQ)
        for (const u16 quantity : {p_.p_QO, p_.p_ND})
            if (is_empty(quantity, line)) set_line(quantity, line, text_in(nullptr, p_.p_OQ, line).c_str());
    if (column == p_.p_CP) {
        std::string digits = text_in(nullptr, p_.p_CP, line);
        std::erase_if(digits, [](char c) { return !std::isdigit(uchar(c)) && c != '.'; });
        put_exact_price(p_.p_UC, line,
                        digits.empty() ? 0 : quantity_in(reinterpret_cast<const uchar*>(digits.c_str())));
        StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_UC, line);
    }
    if (column == p_.p_UC) show_cost(line, price_at(p_.p_UC, line));
    if (column == p_.p_AR || column == p_.p_QA) follow_factor(column, line);
    if (column == p_.p_ID) {
        uchar text[100];
        u16 from = 0, to = 0;
        cpn(text_of(column, line), text, 99);
        InterpretShipdte(0, dttos(text_of(p_.p_DT)), text, &from, &to, "");
        set_line(column, line, text);
    }
    show_total();
}

// ---- Boxes that are ticked

void SeedOrder::tick()
{
    const bool by_key = pws->G_action == EXIT_CHAR || pws->G_action == EXIT_KEY;
    const u16 box = by_key ? pws->G_prompt : pws->G_last_mouse_prompt,
              line = by_key ? pws->G_fldlin : pws->G_last_mouse_line;
    if (!on_screen(box) || (box != p_.p_PL && box != p_.p_RCV) || !line || line > lines()) return;
    pws->G_control |= GC_CHANGED;
    if (!begin_change(*this)) return;
    const bool on = is_blank(text_of(box, line));
    if (box == p_.p_PL && !on) show_pure_live(line, false);
    set_line(box, line, on ? checked : "");
    if (box == p_.p_PL && on) show_pure_live(line, true);
    if (box == p_.p_PL) show_total();
    prompt(PF_VALUE, box);
    pws->G_control |= GC_STAY;
}

// ---- A line once more

// Nothing of the new one has come yet.
void SeedOrder::double_line()
{
    const std::vector<u16> all = columns();
    const u16 current = pws->G_prompt, line = pws->G_fldlin, fresh = u16(line + 1);
    if (std::ranges::find(all, current) == all.end() || !wants_double(pws, {current, current})) return;
    for (const u16 column : all) double_columns({column, column}, line);
    set_line(p_.p_ND, fresh, text_in(nullptr, p_.p_QO, fresh).c_str());
    show_total();
}

}  // namespace growerorders
