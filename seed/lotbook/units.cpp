// The unit in which a lot is kept, and what one of it costs.
#include "lotbook.h"
#include "../../document/doubled_line.h"
#include "../../document/unit_prices.h"
#include "rec/variety.h"

using namespace document;

namespace lotbook
{

namespace rl = rec::lot;

// Carries a lot from one unit or package to another and keeps amounts, prices, costs and their
// sums in step with it. own_.unit and own_.package remember the measure in which the figures on
// the screen stand. enter_unit compares them with what is typed now, asks whether a price would
// vanish, converts, and only then notes the new measure. Conversions work on scratch records
// filled from the prompts, so they count with what is typed. Changed costs end in show_sum;
// changed places end in add_up_places, which renews what is on hand and what follows from it.
const char* caption_of(uchar unit)
{
    static constexpr std::pair<char, const char*> captions[] = {
        {'K', "= KILOGRAMS"},   {'G', "= GRAMS"},        {'O', "= OUNCES"},        {'S', "= PER SEED"},
        {'M', "= PER 1M SEED"}, {'X', "= PER 10M SEED"}, {'C', "= PER 100M SEED"}, {'E', "= EACH"},
        {'U', "= UNIT"},        {'B', "= BUSHELS"},      {'A', "= ACRES"},         {'Z', "= PER 1,000M SEED"},
        {'H', "= HECTARES"}};
    for (const auto& [letter, caption] : captions)
        if (letter == unit) return caption;
    // Pounds have no entry of their own: 'L', and also a letter that the list lacks, ends here.
    return "= POUNDS";
}

Measure Lot::measure() const
{
    const uchar letter = text_of(p_.p_UM)[0];
    // An empty unit means pounds, so callers get a letter in either case.
    return {is_blank(&letter) || !letter ? uchar('L') : letter, std::string(ctext(text_of(p_.p_HP)).line())};
}

// Hands measure_of and converted the variety, package, unit and seed count of the screen under the
// given measure, so that a measure can be tried without touching own_.record.
Record Lot::as_typed(const Measure& in) const
{
    Record lot(make_record());
    rlput(lot, rl::variety, 1, variety());
    if (const DMA master = rlget(nullptr, p_.p_MS, 0)) rlput(lot, rl::master, 1, master);
    fdput(lot, rl::package, 1, in.package.c_str());
    fixput<u16>(lot, rl::unit, unit_word(in.unit));
    fixput<u32>(lot, rl::seed_count, u32(seeds_typed()));
    return lot;
}

// In a pound.
i64 Lot::seeds_typed() const
{
    const i64 typed = cents_at(p_.p_SC, 1);
    // With counts_grams the typed number is a divisor: twice the number gives about half the seeds
    // in a pound.
    return own_.settings.counts_grams ? share(grams_in_pounds, 1, typed) : typed;
}

// Ten of "1 TON" are ten of whatever is typed in its place.
static bool is_bag_of_a_word(const Measure& in) { return is_in_bags(in.unit) && !is_package(in.package); }

// Sets the measure from which the next enter_unit converts. If it ran before enter_unit had read
// the old one, both would be equal and convert would return without changing a figure.
void Lot::note_unit()
{
    const Measure now = measure();
    // No unit of the company's, or no package: what is on file still counts as before.
    if (std::isdigit(now.unit) || (!is_new() && is_bag_of_a_word(now))) return;
    own_.unit = now.unit;
    cpn(now.package.c_str(), own_.package, 99);
}

// Replaces a digit typed as unit by the company's package for it, kept as "E" of that package.
// False leaves both prompts as they were, and enter_unit sends the cursor back.
bool Lot::takes_own_unit(uchar digit)
{
    const std::string package = seed::package_of_own_unit(own_.company_defaults, std::string{char(digit)});
    if (package.empty()) return false;
    set(p_.p_UM, "E");
    cpn("E", pws->G_kout, 2049);
    set(p_.p_HP, package.c_str());
    return true;
}

// Of pounds that became bags on this screen nobody has said yet how large these are.
bool Lot::counts_as_pounds(const Measure& in) const
{
    const auto is_unsized_bag = [](const Measure& of) { return is_in_bags(of.unit) && of.package.empty(); };
    // The second half leaves out lots that are on file as bags without a size: their number stays
    // one of bags.
    return is_unsized_bag(measure_of(dbcur, as_typed(in))) && !is_unsized_bag(measure_of(dbcur, own_.record));
}

void Lot::enter_unit()
{
    if (leads_elsewhere(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt;
    // Taken from own_ because the prompts already hold the new entry.
    Measure before = {own_.unit, reinterpret_cast<char*>(own_.package)};
    if (!is_new() && !has_typed(p_.p_OH) && counts_as_pounds(before)) before.unit = 'L';
    // Has to come before the unit is read below, since takes_own_unit rewrites the prompt to "E".
    if (const uchar digit = text_of(p_.p_UM)[0]; std::isdigit(digit) && !takes_own_unit(digit)) {
        message(MSGF_NOTE | MSGF_LOG, "No definition for that unit of measure");
        return go_to(pws, p_.p_UM);
    }
    const std::string typed = text_in(nullptr, p_.p_UM);
    if (column == p_.p_UM && typed.size() > 1 && !seed::unit_typed(typed)) {  // a "BAG" is no bushel
        set(p_.p_UM, std::string{char(before.unit)}.c_str());
        message(MSGF_NOTE | MSGF_LOG, seed::no_unit);
        return go_to(pws, p_.p_UM);
    }
    Measure now = measure();
    // A bag whose package is only a word gives nothing to convert by. Neither the check nor the
    // conversion runs, the figures stay, and on a filed lot note_unit keeps the older measure for
    // the next try.
    const bool is_measured = !is_bag_of_a_word(before) && !is_bag_of_a_word(now),  // else F10 refuses it
        costs_nothing = is_measured && would_cost_nothing(before, now);
    // would_cost_nothing goes first because it writes nothing, whereas convert changes prices as
    // it goes and could not be taken back here.
    if (costs_nothing || (is_measured && !convert(before, now))) {
        const std::string why = "What is in " + std::string{char(before.unit)} + " can't be counted in " +
                                std::string{char(now.unit)} + ". Nothing was converted.";
        message(MSGF_NOTE | MSGF_LOG, costs_nothing ? seed::costs_nothing : why.c_str());
        set(p_.p_UM, std::string{char(before.unit)}.c_str());
        set(p_.p_HP, before.package.c_str());
        // The rest then runs with the old measure, so caption, packages and sum fit the unit that
        // was put back.
        now = before;
        go_to(pws, column);
    }
    own_.typed_on.set(p_.p_UM);
    note_unit();
    set(p_.p_MD, caption_of(now.unit));
    show_in_packages(now.package);
    show_sum();
}

// Couples a price with the way to convert it, so that would_cost_nothing can ask and convert_price
// can write by the same rule. The converter keeps the pointer: lot must outlive the result.
seed::Remeasured Lot::price_on(MMD* lot, u16 column, u16 line, const Measure& in) const
{
    const auto turn = [this, lot](i64 price, const Measure& from, const Measure& to) -> std::optional<i64> {
        return cost_in(dbcur, lot, UnitPrice(price), from, to);
    };
    return {column, line, cost_at(column, line), in, turn};
}

void Lot::convert_price(MMD* lot, u16 column, u16 line, const Measure& from, const Measure& to)
{
    const seed::Remeasured price = price_on(lot, column, line, from);
    put_cost(column, line, UnitPrice(price.in_or_as_shown(to)), "0");
    price.note();
    StoreBasePrompt(dbcur, 0, column, line);
}

// The costs that go by the lot's unit. A filled CU yields none, so they are neither tested nor
// converted.
std::vector<u16> Lot::costs_by_unit() const
{
    std::vector<u16> columns;
    if (!is_blank(text_of(p_.p_CU))) return columns;
    for (const auto& [column, field] : cost_prompts) columns.push_back(p_.*column);
    columns.push_back(p_.p_AC);
    std::erase_if(columns, [](u16 column) { return !on_screen(column); });
    return columns;
}

// The measure of the lot as its price goes by it. Nothing: the price is for a package that it names.
std::optional<Measure> Lot::priced_in(u16 line, Measure in) const
{
    const std::string unit = on_screen(p_.p_UP) ? text_in(nullptr, p_.p_UP, line) : "";
    if (is_blank(text_of(p_.p_SP, line)) || unit.size() > 1) return {};
    // A single letter replaces the lot's unit but keeps its package: in a lot of {'U', p} a line
    // with 'C' is priced in {'C', p}.
    if (!unit.empty()) in.unit = uchar(unit[0]);
    return in;
}

// A dry run over the prices and costs, so that enter_unit can refuse a unit while the screen is
// still unchanged.
bool Lot::would_cost_nothing(const Measure& before, const Measure& to) const
{
    const Measure from = measure_of(dbcur, as_typed(before));
    const Record lot = as_typed(to);
    const Measure now = measure_of(dbcur, lot);
    for (u16 line = 1, last = fdlin(nullptr, p_.p_SP); on_screen(p_.p_SP) && line <= last; ++line)
        if (const auto in = priced_in(line, from);
            in && price_on(lot, p_.p_SP, line, *in).vanishes_in(*priced_in(line, now)))
            return true;
    return std::ranges::any_of(costs_by_unit(), [&](u16 column) {
        return !is_blank(text_of(column)) && price_on(lot, column, 1, from).vanishes_in(now);
    });
}

// Those of a package that they name stay; one of a bag is that of the lot's bags. What holds from ten bags on does so from
// 500 pounds on.
void Lot::convert_prices(MMD* lot, const Measure& before, const Measure& now)
{
    // Both are asked before the loop overwrites the prompts; afterwards the converted figures
    // would be judged instead.
    const bool are_masters = follows_master(rl::price, p_.p_SP),
               begin_as_his = follows_master(rl::price_break, p_.p_QB);
    for (u16 line = 1, last = fdlin(nullptr, p_.p_SP); on_screen(p_.p_SP) && line <= last; ++line) {
        // Whether there is a result depends on the line's own prompts and not on the measure, so
        // "to" is filled whenever "from" is. Both are found before convert_price writes.
        const auto from = priced_in(line, before), to = priced_in(line, now);
        if (!from) continue;
        convert_price(lot, p_.p_SP, line, *from, *to);
        const i64 begins = on_screen(p_.p_QB) ? s8btd(text_of(p_.p_QB, line)) : 0;
        if (begins <= 0) continue;
        const seed::Remeasured first(p_.p_QB, line, begins, *from, [&](i64 pieces, auto& of, auto& in) {
            return std::optional(seed::begins_in(dbcur, lot, pieces, of, in));
        });
        set_line(p_.p_QB, line, std::to_string(first.in_or_as_shown(*to)).c_str());
        first.note();
    }
    if (are_masters) note_masters(rl::price, p_.p_SP);  // they go on following him
    if (begin_as_his) note_masters(rl::price_break, p_.p_QB);
}

// All that is counted or priced by that unit on the screen. False: nobody can say how much it would be.
bool Lot::convert(const Measure& before, const Measure& to)
{
    if (before.unit == to.unit && before.package == to.package) return true;
    const Measure from = measure_of(dbcur, as_typed(before));  // bags may be as large as the variety says
    const Record lot = as_typed(to);
    constexpr i64 one = 10000;
    // A trial amount: it matters only whether there is a result, not how much it is.
    const auto ratio = converted(dbcur, lot, one, from, to);
    const auto has_amounts = [this] {
        return cents_at(p_.p_OH, 1) || cents_at(p_.p_UC, 1) || *fdget(nullptr, p_.p_SP, 0);
    };
    // Without a ratio the unit may still change as long as OH, UC and SP hold nothing that would
    // have to be converted.
    if (!ratio) return !has_amounts();
    const auto turn = [&](u16 column) {
        i64 counted = 0, until = 0;
        for (u16 line = 1, last = fdlin(nullptr, column); on_screen(column) && line <= last; ++line) {
            if (is_blank(text_of(column, line))) continue;
            counted += cents_at(column, line);  // what rounding takes from one place the next one gets
            const i64 now_until = converted(dbcur, lot, counted, from, to).value_or(counted);
            put_cents(column, line, now_until - std::exchange(until, now_until), "0");
        }
    };
    const Measure now = measure_of(dbcur, lot);
    convert_prices(lot, from, now);
    // These lines are text that can name a package, so they are rewritten; the quantities in LQ go
    // through turn below.
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_QD); ++line)
        set_line(p_.p_QD, line, packed_anew(text_in(nullptr, p_.p_QD, line), from.package, now.package).c_str());
    for (const u16 column : costs_by_unit())
        for (u16 line = 1, last = fdlin(nullptr, column); line <= last; ++line)
            if (!is_blank(text_of(column, line))) convert_price(lot, column, line, from, to);
    for (const u16 column : {p_.p_OH, p_.p_PV, p_.p_EX, p_.p_CM, p_.p_CQ, p_.p_LQ}) turn(column);
    return true;
}

// On hand in another package, to look at.
void Lot::show_in_packages(const std::string& package)
{
    if (package.empty()) return set(p_.p_OQ, "");
    const Measure now = measure();
    // If the package can't be counted in, the result is 0 and no number of an earlier package
    // stays.
    const auto packages = converted(dbcur, as_typed(now), cents_at(p_.p_OH, 1), now, {'U', package});
    put_cents(p_.p_OQ, 1, packages.value_or(0));
}

void Lot::show_in_package()
{
    if (leads_elsewhere(pws) || !pws->G_kout[0]) return;
    pws->G_control &= ~GC_CHANGED;  // it is only looked at
    uchar package[100];
    NormalizeHowpak(cpn(pws->G_kout, package, 99), nullptr);
    // The conversion gets the whole package, the prompt only what stands before the colon: "A:50"
    // is shown as "A".
    const std::string whole = reinterpret_cast<char*>(package);
    set(pws->G_prompt, whole.substr(0, whole.find(':')).c_str());
    show_in_packages(whole);
}

// ---- Costs

// Of several places the quantities are typed: what is on hand follows from them.
void Lot::add_up_places()
{
    i64 all = 0;
    // Tells a typed 0 from no entry: a 0 at a place sets OH to 0, while an empty column leaves OH
    // as it is.
    bool has_some = false;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_LQ); ++line) {
        all += cents_at(p_.p_LQ, line);
        has_some |= !is_blank(text_of(p_.p_LQ, line));
    }
    if (!has_some) return;
    put_cents(p_.p_OH, 1, all);
    own_.typed_on.set(p_.p_OH);
    show_quantities();
}

// What follows from the quantity on hand.
void Lot::show_quantities()
{
    show_in_packages(measure().package);
    if (cents_at(p_.p_PP, 1))
        show_live_quantity();
    else
        show_pure_live();
}

// The line is still in the list while its handler runs. Emptied here, it drops out of the sums, so
// this has to come before them.
void Lot::empty_deleted_line()
{
    if (pws->G_action != EXIT_DELETE_LINE) return;
    for (const u16 column : columns_beside(pws->G_prompt)) set_line(column, pws->G_fldlin, "");
}

// "NORTH" alone would be seed in packages of that name, at no place.
static void tell_packages(std::string_view typed)
{
    // One digit or colon is enough for no message: "NORTH 5" and ":NORTH" both pass.
    if (typed.empty() || typed.find_first_of(":0123456789") != typed.npos) return;
    const std::string word(typed);
    message(MSGF_TIMED, (word + " is taken for a package. As a place it is typed :" + word).c_str());
}

// Sends a change to the sums that depend on it: places lead to OH and on to the quantities, OH to
// the quantities alone, other columns to the costs.
void Lot::add_up()
{
    if (leads_elsewhere(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt;
    empty_deleted_line();
    if (column == p_.p_QD) tell_packages(ctext(text_of(column, pws->G_fldlin)).line());
    if (column == p_.p_LQ || column == p_.p_QD) return add_up_places();
    if (column == p_.p_OH) return show_quantities();
    if (column != p_.p_AD) StoreBasePrompt(dbcur, 0, column, pws->G_fldlin);
    show_sum();
}

void Lot::double_line()
{
    const u16 column = pws->G_prompt;
    const bool is_cost = column == p_.p_AC || column == p_.p_AD, is_place = column == p_.p_QD || column == p_.p_LQ;
    // The column is tested first, so double_in_list isn't called in columns that neither sum takes
    // in.
    if ((!is_cost && !is_place) || !double_in_list(*this)) return;
    if (is_place) add_up_places();
    show_sum();
}

// MA gets the sum of the AC lines, UC that sum plus the first line of each cost prompt. With costs
// of 1.00 and 0.50 and AC lines of 0.20 and 0.05, MA is 0.25 and UC 1.75.
void Lot::show_sum()
{
    i64 all = 0, others = 0;
    for (const auto& [column, field] : cost_prompts) all += cents_at(p_.*column, 1);
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_AC); ++line) others += cents_at(p_.p_AC, line);
    put_cents(p_.p_MA, 1, others);
    put_cents(p_.p_UC, 1, all + others, is_blank(text_of(p_.p_PR)) && is_blank(text_of(p_.p_CN)) ? "" : "0");
    StoreBasePrompt(dbcur, 0, p_.p_UC, 1);
}

void Lot::enter_account()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    GL account{};
    // Only a chosen account is written; otherwise the zeros of the empty one would replace what
    // stands in the prompt.
    if (document::enter_account(*this, account) != Entry::chosen) return;
    set_account(pws->G_prompt, 1, {account.gl, account.pc1, 0, 0, 0, 0});  // a lot knows no more of it
}

}  // namespace lotbook
