// What filing a process does to others: lots, varieties, contracts and the journal.
#include "conditioning.h"
#include "../../document/proposals.h"
#include "plain_text.h"
#include "../../trade/goods.h"
#include "../../trade/seed/sold_seed.h"
#include "../../trade/seed/varieties.h"
#include "rec/lot.h"
#include "rec/registry.h"
#include "rec/seed_gj.h"
#include "rec/seed_si.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
namespace pr = rec::process;

Operation Process::operation() const
{
    Operation done = Operation::read(ctext(text_of(p_.p_PR)).line());
    done.composes |= is_on(Plant::compose);
    return done;
}

Operation Process::on_line(const Operation& done, const Side& side, u16 line) const
{
    Operation its = done.on_line(ctext(text_of(at(side.codes), line)).line());
    its.only_commits = &side == &in && only_commits(line);
    return its;
}

Operation Process::codes_on(const Side& side, u16 line) const
{
    return Operation::read(ctext(text_of(at(side.codes), line)).line());
}

// Nothing but a line of what goes in can be promised alone: all of a process is by its flag.
bool Process::only_commits(u16 line) const { return has_code(ctext(text_of(p_.p_CF, line)).line(), "CMT"); }

bool Process::stands_still(u32 bits) const { return bits & (pr::f_commits_only | pr::f_template); }

bool Process::is_promised(const Side& side, u16 line) const
{
    return is_still() || (&side == &in && only_commits(line));
}

// ---- Lots

bool Process::needs_lot(const Side& side, u16 line) const
{
    const Seed seed = seed_at(side, line);
    if (!seed.variety || seed.lot || !number_at(side.quantity, line)) return false;
    if (is_still()) return false;
    const Operation done = operation();
    return !done.stays && !(&side == &out && on_line(done, side, line).stays) && !is_supply(seed);
}

// Of the first seed that goes in.
DMA Process::first_lot() const
{
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (const Seed seed = seed_at(in, line); seed.lot && !is_supply(seed)) return seed.lot;
    return 0;
}

DMA Process::lot_named(DMA variety, const std::string& number) const
{
    for (Walk lots(dbcur, gbl->lotix2[dbcur], seed::master_of(dbcur, variety), ctext(number.c_str()));
         const DMA lot : lots)
        return lot;
    return 0;
}

// The clerk has agreed to it. As the lot that goes in, but for what is its own: stock and bags. Tests stay those of the
// seed.
DMA Process::make_lot(DMA variety, const std::string& package)
{
    const Record model = seed::whole_lot(dbcur, first_lot());
    if (!model) return 0;
    const std::string number = text_in(model, rec::lot::number);
    if (const DMA there = lot_named(variety, number)) return there;
    const DMA stocked = seed::master_of(dbcur, variety);
    Record lot(rcalc(dbcur, gbl->lotfile[dbcur]));
    rccpy(model, lot);
    using namespace rec::lot;
    for (const u16 link : {committing, other_lot, history, master, contracts, mother, children, account, pc1})
        empty_relation(lot, link);
    for (const int field : {sub_package, sub_quantity,     cost_0,    cost_1,     cost_2, cost_3,       cost_4,
                            cost_5,      cost_6,           cost_7,    cost_8,     cost_9, cost_10,      cost_11,
                            other_costs, other_cost_texts, unit_cost, cost_basis, worth,  history_date, history_text})
        fdput(lot, field, 0, "");
    if (is_mixture()) {  // tested by nobody
        forget_tests(lot);
        mark_mixture(lot);
    }
    fdput(lot, codes, 1, codes_passed_on(lot).c_str());
    fixput<i64>(lot, on_hand, 0);
    const Record record(rcredf(dbcur, stocked, rec::variety::file));
    fixput<u16>(lot, unit, record ? fixget<u16>(record, rec::variety::unit) : u16(0));
    rlput(lot, rec::lot::variety, 1, stocked);
    if (!package.empty()) {
        fdput(lot, package_shown, 1, "");
        fdput(lot, rec::lot::package, 1, package.c_str());
    }
    seed::say_price_units(dbcur, lot, measure_of({rlget(model, rec::lot::variety, 1), first_lot()}));
    const DMA made = rcwrt(dbcur, lot);
    return made && list_in(dbcur, stocked, rec::variety::lots, made, true) ? made : 0;
}

bool Process::make_lots()
{
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        if (!needs_lot(out, line)) continue;
        const DMA variety = rlget(nullptr, p_.p_IT, line), lot = make_lot(variety, text_in(nullptr, p_.p_TH, line));
        if (!lot) return false;
        rlput(nullptr, u16(p_.p_IT + 1), line, lot);
        rlput(own_.record, pr::out_lot, line, lot);
    }
    return true;
}

// The lots that it made aren't there. The text names each that was.
void Process::give_up_own()
{
    for (u16 line = 1, last = lines(out); line <= last; ++line)
        if (text_in(nullptr, p_.p_IT, line).find('.') == std::string::npos) rlput(nullptr, u16(p_.p_IT + 1), line, 0);
}

// ---- Before

// On the receiver and where products are composed, the screen says what is done.
void Process::make_beside()
{
    std::string codes = text_in(nullptr, p_.p_PR);
    if (is_on(Plant::receiver)) {
        for (const char* const code : {"6", "G"}) codes = with_code(codes, code);
        const std::string filed = own_.record ? text_in(own_.record, pr::codes) : "";
        // It came on the other screen. Loads that were only noted have come to nothing yet.
        const bool is_noted = own_.record && home_of(own_.record) == Plant::receiver && has_moved_nothing(own_.record);
        const bool has_worth = !filed.empty() && !has_code(filed, "T") && !is_noted;
        if (!own_.receivers_have_costs && !has_worth) codes = with_code(codes, "T");
    }
    if (is_on(Plant::compose)) codes = with_code(codes, "CMP");
    set(p_.p_PR, codes.c_str());
    if (is_blank(text_of(p_.p_DE))) set(p_.p_DE, operation().described().c_str());
    take_costs_since_asked();
}

Record Process::typed_process() const
{
    Record typed(rctmp());
    store_rows(*this, typed);
    kind.status.put(typed, typed_status(*this));
    store_own(typed);
    if (is_on(Plant::receiver)) fdput(typed, pr::codes, 1, with_code(text_in(typed, pr::codes), "6").c_str());
    return typed;
}

void Process::touches(Touched& t) const
{
    Posted::touches(t);
    const auto touch = [&](MMD* process, u16 used, u16 made, u16 contracts) {
        for (const u16 seeds : {used, made}) seed::touch_seed(t, dbcur, process, seeds, u16(seeds + 1));
        for (const DMA contract : seed::links_in(process, contracts)) seed::touch_draw(t, dbcur, contract);
    };
    if (own_.record) touch(own_.record, pr::in_variety, pr::out_variety, pr::contract);
    touch(nullptr, p_.p_IF, p_.p_IT, p_.p_GC);
    for (const seed::Waiting& one : own_.billed) t.address(one.bill);
}

// ---- Seed that this one made, and later ones have used

std::string Process::users_of(const Seed& seed) const
{
    std::set<std::string> users;
    for (Walk sold(dbcur, gbl->siix5[dbcur], seed.lot); const DMA address : sold)
        if (const Record invoice(rcred(dbcur, address));
            invoice && !(fixget<u16>(invoice, rec::seed_si::status) & STATUS_VOID))
            users.insert(text_in(invoice, 1));
    const DMA own = own_.record ? entries_of(own_.record) : 0;
    for (const DMA name : seed::names_of(dbcur, seed.variety))
        for (Walk used(dbcur, gbl->gjix3[dbcur], name, seed.lot); const DMA address : used) {
            const Record entries(address == own ? nullptr : rcred(dbcur, address));
            if (!entries || fixget<u16>(entries, rec::seed_gj::status) & rec::seed_gj::f_void) continue;
            for (u16 line = 1; line <= rllin(entries, rec::seed_gj::lot); ++line)
                if (rlget(entries, rec::seed_gj::lot, line) == seed.lot &&
                    s8btd(fdget(entries, rec::seed_gj::quantity, line)) < 0)
                    users.insert(text_in(entries, 1));
        }
    return seed::named(users);
}

// A partner's file of which it was made may have made another one while this was void.
std::string Process::read_again_as() const
{
    namespace gj = rec::seed_gj;
    const Record entries(rcred(dbcur, entries_of(own_.record)));
    const std::string mark = entries ? text_in(entries, gj::file_mark) : "";
    if (mark.empty()) return {};
    for (Walk same(dbcur, gbl->gjix4[dbcur], mark.c_str()); const DMA address : same)
        if (const Record other(rcred(dbcur, address));
            other && !(fixget<u16>(other, gj::status) & gj::f_void) && text_in(other, gj::file_mark) == mark)
            return text_in(other, gj::number);
    return {};
}

// now: null when it ends. True: the clerk thought better of it.
bool Process::is_missed(MMD* now, const char* verb)
{
    if (!own_.record || is_void()) return false;
    std::map<DMA, std::pair<Seed, i64>> less;
    for (const SeedMove& line : moves_on(own_.record).made)
        if (line.seed.lot) {
            less[line.seed.lot].first = line.seed;
            less[line.seed.lot].second += line.done.quantity;
        }
    for (u16 line = 1; now && line <= rllin(now, pr::out_variety); ++line) {
        const Seed seed = seed_at(out, line);
        const auto found = less.find(seed.lot);
        if (found == less.end() || stands_still(fixget<u16>(now, pr::status))) continue;
        const i64 quantity = number_at(out.quantity, line);
        found->second.second -= counted_in(seed, quantity, measure_at(out, line), {});
    }
    for (const auto& [address, what] : less) {
        const auto& [seed, quantity] = what;
        const Record lot(quantity > 0 ? rcredf(dbcur, address, rec::lot::file) : nullptr);
        if (!lot || fixget<i64>(lot, rec::lot::on_hand) >= quantity) continue;
        const std::string users = users_of(seed);
        if (users.empty()) continue;
        const i64 missing = quantity - std::max<i64>(fixget<i64>(lot, rec::lot::on_hand), 0);
        const std::string rest = now ? ", and " + trimmed(listed_amount(share(missing, 1, 100), "#,###,###,###^##")) +
                                           " " + char(measure_of(seed).unit) +
                                           " will be missing until less is typed there, too"
                                     : "",
                          text = "Seed of " + seed::seed_text(dbcur, seed) + " has been used by " + users + rest +
                                 " - " + verb + " anyway";
        if (!user_agrees(text.c_str())) return true;
    }
    return false;
}

bool Process::objects(Fate fate)
{
    const bool ends = fate != Fate::unvoided;
    const std::string verb = fate == Fate::voided ? "void" : "delete";
    if (ends && is_missed(nullptr, verb.c_str())) return true;
    if (ends ? was_paid(counted_so_far(), verb) : comes_too_late(own_.record, "unvoid")) return true;
    const Moves moves = moves_on(own_.record);
    if (seed::misses_seed(*this, fate, {moves.used, moves.made})) return true;
    if (!ends) {
        if (has_known_ticket("unvoid") || repeats_bill()) return true;
        const std::string again = read_again_as();
        if (again.empty() ? comes_again(own_.record, "unvoid")
                          : !user_agrees((again + " was made of the same file - unvoid anyway").c_str()))
            return true;
    }
    const Record now = billed_meanwhile_.empty() ? Record() : typed_process();
    ask_about_draws(ends && !is_void() ? own_.record : nullptr, ends ? nullptr : now ? now.get() : own_.record);
    return false;
}

// ---- Who lists it

// Lots know which documents made them.
bool Process::keep_history(MMD* process, bool stands) const
{
    if (!process || stands_still(fixget<u16>(process, pr::status))) return true;
    if (stands && !Operation::of(process).makes_history()) return true;
    const std::string words = text_in(process, pr::t_do) + "/" + text_in(process, pr::number);
    for (u16 line = 1; line <= rllin(process, pr::out_lot); ++line)
        if (const DMA lot = rlget(process, pr::out_lot, line);
            lot && !seed::in_history(dbcur, lot, own_.address, fixget<u16>(process, pr::date), words, stands))
            return false;
    return true;
}

// Who corrects the process that has made it corrects the recipe; of one that is void or gone the next one is it.
bool Process::has_other_recipe(MMD* recipe) const
{
    const DMA maker = rlget(recipe, rec::registry::made_by, 1);
    if (maker == own_.address) return false;
    const Record process(rcredf(dbcur, maker, pr::file));
    if (!maker || !process) return !maker;
    return !(fixget<u16>(process, pr::status) & pr::f_void) &&
           rlget(process, pr::out_variety, 1) == rlget(recipe, rec::registry::product, 1);
}

// The first one of its kind is the recipe for all that follow.
bool Process::keep_recipe() const
{
    const DMA product = rlget(nullptr, p_.p_IT, 1);
    if (!is_on(Plant::compose) || !product) return true;
    namespace rg = rec::registry;
    const DMA kept = recipe_kept();
    if (kept && has_other_recipe(Record(rcred(dbcur, kept)))) return true;
    Record recipe;
    if (kept && !hold_other(dbcur, kept, recipe)) return false;
    if (!recipe) recipe.reset(rcalc(dbcur, gbl->registryfile[dbcur]));
    for (const int field : {rg::unit, rg::package, rg::quantity}) fddel(recipe, field, 0);
    empty_relation(recipe, rg::inputs);
    fdput(recipe, rg::key, 1, "COMPOSE");
    fdput(recipe, rg::description, 1, text_of(u16(p_.p_IT + 1)));
    rlput(recipe, rg::product, 1, product);
    rlput(recipe, rg::made_by, 1, own_.address);
    for (u16 line = 1, last = lines(in); line <= last; ++line) {
        rlput(recipe, rg::inputs, line, rlget(nullptr, p_.p_IF, line));
        fdput(recipe, rg::unit, line, text_of(p_.p_U1, line));
        fdput(recipe, rg::package, line, fdget(own_.record, pr::in_package, line));
        fdput(recipe, rg::quantity, line, text_of(p_.p_QF, line));
    }
    return rcwrt(dbcur, recipe) != 0;
}

// One client's lots tell what was made of their seed.
bool Process::describe_lot() const
{
    constexpr u16 line = 2;
    const DMA address = rlget(nullptr, u16(p_.p_IT + 1), line);
    if (!address || !QuenvaleClient("VANTREX") || stands_still(fixget<u16>(own_.record, pr::status))) return true;
    Record lot;
    if (!hold_other(dbcur, address, lot)) return false;
    if (!lot) return true;
    using namespace rec::lot;
    const std::pair<int, u16> words[] = {
        {coating, p_.p_TY}, {size, p_.p_SZ}, {coating_code, p_.p_CCD}, {treatment, p_.p_TR}, {priming, p_.p_PRI}};
    for (const auto& [field, prompt_number] : words)
        if (on_screen(prompt_number) && is_blank(fdget(lot, field, 1))) fdput(lot, field, 1, text_of(prompt_number));
    empty_relation(lot, other_lot);
    if (const DMA from = rlget(nullptr, u16(p_.p_IF + 1), 1)) rlput(lot, other_lot, 1, from);
    return rcwrt(dbcur, lot) != 0;
}

// ---- All of it

bool Process::write_own()
{
    MMD* const process = own_.record;
    const Operation done = operation();
    if (!make_lots()) return false;
    store_own(process);
    MMD* const before = is_back_ ? nullptr : before_.get();  // a void one has given everything back
    return seed::list_promised(dbcur, before, process, own_.address) && keep_history(before, false) &&
           move_seed(done) && seed::name_receiver(dbcur, own_.billed, text_in(process, pr::number)) && post(done) &&
           keep_history(process, true) && draw_anew(before, process) && keep_recipe() && describe_lot() &&
           warn_of_parts(rlget(nullptr, u16(p_.p_IT + 1), 1)) &&
           test_mixture(rlget(nullptr, u16(p_.p_IT + 1), 1), process);
}

// Filed again, only what differs is taken back: by write_own.
bool Process::take_back(Fate fate)
{
    before_ = copy_of(own_.record);
    if (fate == Fate::refiled) return true;
    const Moves moves = moves_on(own_.record);
    seed::LaterCosts later(dbcur, own_.record, before_);
    return seed::list_promised(dbcur, before_, nullptr, own_.address) && keep_history(before_, false) &&
           draw_anew(before_, nullptr) && seed::take_back_all(dbcur, moves.made) &&
           seed::take_back_all(dbcur, moves.used) && later.settle(own_.record, true) &&
           test_mixture(rlget(before_, pr::out_lot, 1), nullptr);
}

void Process::comes_back()
{
    if (!billed_meanwhile_.empty()) leave_to_bills();
    before_ = copy_of(own_.record);
    is_back_ = true;
}

}  // namespace conditioning
