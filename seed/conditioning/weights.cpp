// Trucks are weighed full and empty. What is left is the load, less what will not stay after cleaning.
#include "conditioning.h"
#include "../../document/proposals.h"
#include "../../trade/goods.h"
#include "../../trade/seed/varieties.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
using trade::quantity_in;

constexpr u16 scale_key = 19;

static i64 pounds_at(u16 prompt_number, u16 line) { return s8btd(text_of(prompt_number, line)); }
static void put_pounds(u16 prompt_number, u16 line, i64 pounds)
{
    if (on_screen(prompt_number)) set_line(prompt_number, line, std::to_string(pounds).c_str());
}
static i64 total_of(u16 prompt_number)
{
    i64 total = 0;
    for (u16 line = 1; line <= fdlin(nullptr, prompt_number); ++line) total += pounds_at(prompt_number, line);
    return total;
}
static i64 hundredths_at(u16 prompt_number, u16 line)
{
    const uchar* const text = text_of(prompt_number, line);
    return on_screen(prompt_number) && !is_blank(text) ? fixed_point(text, 2) : 0;
}

bool Process::is_by_deduction() const { return typed_status(*this) & rec::process::f_by_deduction; }

// How much of a load is clean: typed as that, or as what is taken off.
i64 Process::clean_fraction() const
{
    const u16 from = is_by_deduction() ? p_.p_CP : p_.p_PE;
    return clean_fraction(on_screen(from) ? s8btd(text_of(from)) : 0);
}

i64 Process::clean_fraction(i64 typed) const
{
    const i64 fraction = is_by_deduction() ? whole - typed : typed;
    return fraction ? fraction : whole;
}

// One of the two can be typed.
void Process::show_fraction_prompt() const
{
    if (!on_screen(p_.p_CP)) return;
    vanish(p_.p_CP, is_by_deduction() ? -1 : 1);
    vanish(p_.p_PE, is_by_deduction() ? 1 : -1);
}

void Process::show_load_totals() const
{
    for (const auto& [column, total] : {std::pair{p_.p_GW, p_.p_GT}, {p_.p_TW, p_.p_TT}, {p_.p_NW, p_.p_NT}})
        if (on_screen(column) && on_screen(total) && fdlin(nullptr, column))
            set(total, std::to_string(total_of(column)).c_str());
}

void Process::show_clean_total(i64 pounds) const
{
    if (!on_screen(p_.p_TC)) return;
    set(p_.p_TC, std::to_string(pounds).c_str());
    StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_TC, 1);
}

// One truck after the other brings the same seed, unless somebody says otherwise.
void Process::take_seed_above(u16 line)
{
    if (line < 2 || !is_blank(text_of(p_.p_IT, line)) || !rlget(nullptr, p_.p_IT, u16(line - 1))) return;
    const Seed seed = seed_at(out, u16(line - 1));
    set_link(p_.p_IT, line, text_in(nullptr, p_.p_IT, u16(line - 1)).c_str(), seed.variety);
    rlput(nullptr, u16(p_.p_IT + 1), line, seed.lot);
    place_seed(out, line, {}, seed, "");
}

bool Process::has_tests() const
{
    if (!own_.docks_moisture) return false;
    for (const u16 column : {p_.p_MO, p_.p_DK})
        for (u16 line = 1; on_screen(column) && line <= fdlin(nullptr, column); ++line)
            if (!is_blank(text_of(column, line))) return true;
    return false;
}

// What is too moist or too foul is not paid for.
i64 Process::tested_pounds(u16 line) const
{
    i32 pounds = i32(pounds_at(p_.p_NW, line));
    if (has_tests())
        GetSafflowerCleaning(&pounds, i32(hundredths_at(p_.p_MO, line)), i32(hundredths_at(p_.p_DK, line)), nullptr,
                             nullptr);
    return pounds;
}

// Of that load, until its weight or test was typed anew.
i64 Process::clean_before(u16 column, u16 line) const
{
    const std::string typed = text_in(nullptr, column, line);
    fdput(nullptr, column, line, pws->G_old_kout);
    const i64 clean = share(tested_pounds(line), is_by_deduction() && has_tests() ? whole : clean_fraction(), 100);
    fdput(nullptr, column, line, typed.c_str());
    return clean;
}

// The third of full, empty and load follows from the other two.
void Process::take_weight(u16 column, u16 line)
{
    take_seed_above(line);
    const i64 gross = pounds_at(p_.p_GW, line), tare = pounds_at(p_.p_TW, line), net = pounds_at(p_.p_NW, line),
              before = clean_before(column, line);
    if (column == p_.p_GW || (column == p_.p_TW && gross))
        put_pounds(p_.p_NW, line, gross - tare);
    else if (column == p_.p_TW || !gross)
        put_pounds(p_.p_GW, line, tare + net);
    else
        put_pounds(p_.p_TW, line, gross - net);
    if (column == p_.p_NW && is_blank(text_of(p_.p_TW, line))) put_pounds(p_.p_TW, line, 0);  // it needs no scale
    show_load_totals();
    if (has_tests()) return take_tests(line, before);
    put_clean_load(line, before, share(pounds_at(p_.p_NW, line), clean_fraction(), whole) * 10000);
    show_clean_total(share(total_of(p_.p_QT), 1, 10000));
}

// Of all loads.
i64 Process::taken_by_tests() const
{
    const i64 net = total_of(p_.p_NW);
    return net ? whole - share(total_of(p_.p_QT), 100, net) : 0;
}

bool Process::is_average() const
{
    return on_screen(p_.p_CP) && is_by_deduction() && has_tests() && s8btd(text_of(p_.p_CP)) == taken_by_tests();
}

// On file: what neither its tests nor what is taken off in all would say.
void Process::find_typed_clean() const
{
    const i64 fraction = is_by_deduction() && has_tests() ? whole : clean_fraction();
    for (u16 line = 1, loads = fdlin(nullptr, p_.p_NW); line <= loads; ++line) {
        const auto comes_of = [&](i64 pounds, i64 part) {
            return std::abs(number_at(out.quantity, line) - share(pounds, part, 100)) < 10000;
        };
        if (!comes_of(tested_pounds(line), fraction) && !comes_of(pounds_at(p_.p_NW, line), clean_fraction()))
            note_typed(at(out.quantity), line);
    }
}

void Process::put_clean(u16 line, i64 quantity) const
{
    if (was_typed(at(out.quantity), line)) forget_who_said(at(out.quantity), line);
    put_number(out.quantity, line, quantity);
    show_value(out, line);
}

// They come off a load besides what is typed as clean; what is taken off in all is told by them. Who weighs or tests one load
// says nothing of the others, but for the first test: from then on nothing else is taken off.
void Process::take_tests(u16 changed, i64 before)
{
    const i64 fraction = is_by_deduction() ? whole : clean_fraction();
    const bool all = !changed || (is_by_deduction() && !was_proposed(p_.p_CP, 1));
    for (u16 line = 1, loads = fdlin(nullptr, p_.p_NW); line <= loads; ++line)
        if (line == changed || (all && !was_typed(at(out.quantity), line)))
            put_clean_load(line, line == changed ? before : 0, share(tested_pounds(line), fraction, whole) * 10000);
    show_clean_total(share(total_of(p_.p_QT), 1, 10000));
    if (!on_screen(p_.p_CP) || !total_of(p_.p_NW)) return;
    set(p_.p_CP, std::to_string(taken_by_tests()).c_str());
    note_proposed(p_.p_CP, 1);
}

// What the tests have taken off in all comes off no load without one: then it is as clean as was said.
void Process::forget_average() const
{
    if (!on_screen(p_.p_CP) || !was_proposed(p_.p_CP, 1) || has_tests()) return;
    set(p_.p_CP, own_.was_clean ? std::to_string(whole - own_.was_clean).c_str() : "");
}

void Process::follow_loads()
{
    const bool had_tests = on_screen(p_.p_CP) && was_proposed(p_.p_CP, 1) && !has_tests();
    forget_average();
    if (had_tests && own_.was_clean) follow_fraction();
    for (const u16 total : {p_.p_GT, p_.p_TT, p_.p_NT})
        if (on_screen(total)) set(total, "");
    show_load_totals();
    show_clean_total(share(total_of(p_.p_QT), 1, 10000));
}

void Process::enter_weight()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column == p_.p_LD) {
        if (pws->G_control & GC_CHANGED) warn_of_year(pws, dttos(pws->G_kout));
        if (pws->G_action != EXIT_CHAR || pws->G_lastkey != '+' || change_refused(*this)) return;
        set_line(column, line, stodt(gbl->G_sys_date));
        pws->G_action = EXIT_ENTER;
        return;
    }
    if (line_goes() || is_looked_for(*this) || change_refused(*this)) return;
    if (!(pws->G_control & GC_CHANGED)) return;
    if (column == p_.p_DK || column == p_.p_MO) {
        seed::take_test(pws, p_.p_MO, p_.p_DK);
        return take_tests(line, clean_before(column, line));
    }
    take_weight(column, line);
    const bool goes_on = column == p_.p_TW && pws->G_action == EXIT_ENTER;  // to the next truck
    if (goes_on && !seed_at(out, line).variety) go_to(pws, p_.p_IT, line);
}

void Process::enter_fraction()
{
    if (is_looked_for(*this) || change_refused(*this)) return;
    constexpr i64 one_percent = 10000;  // no load has less that is clean: .92 is 92 %
    if (const i64 typed = s8btd(text_of(p_.p_PE)); !is_by_deduction() && typed > 0 && typed < one_percent)
        set(p_.p_PE, std::to_string(typed * 100).c_str());
    for (u16 line = 1, last = lines(out); line <= last; ++line) forget_who_said(at(out.quantity), line);
    const i64 before = clean_fraction(s8btd(pws->G_old_kout));
    for (u16 line = 1, loads = fdlin(nullptr, p_.p_NW); line <= loads; ++line)
        if (const i64 load = tested_pounds(line))
            put_clean_load(line, share(load, before, 100), share(load, clean_fraction(), 100));
    follow_fraction();
}

// A truck that went into several lots is weighed on the line of the first one. Those below it have no load of their own,
// and together they have what was clean of it: so they do when that turns out to be more or less.
void Process::put_clean_load(u16 line, i64 before, i64 now) const
{
    i64 clean = number_at(out.quantity, line);
    u16 end = u16(line + 1);
    for (; on_screen(p_.p_NW) && !pounds_at(p_.p_NW, end) && number_at(out.quantity, end); ++end)
        clean += number_at(out.quantity, end);
    if (end == line + 1 || !before || std::abs(clean - before) >= 10000) return put_clean(line, now);
    for (u16 part = line; part < end; ++part) {
        put_clean(part, share(number_at(out.quantity, part), now, clean));
        note_typed(at(out.quantity), part);
    }
}

void Process::follow_fraction()
{
    if (!on_screen(p_.p_NW)) return;
    if (!is_by_deduction() && has_tests()) return take_tests();
    for (u16 line = 1, loads = fdlin(nullptr, p_.p_NW); line <= loads; ++line)
        if (!was_typed(at(out.quantity), line)) put_clean(line, share(pounds_at(p_.p_NW, line), clean_fraction(), 100));
    show_clean_total(share(total_of(p_.p_QT), 1, 10000));
}

// 95 % clean is 5 % taken off: who changes the way of saying it changes no load.
void Process::turn_fraction() const
{
    const u16 from = is_by_deduction() ? p_.p_PE : p_.p_CP, to = is_by_deduction() ? p_.p_CP : p_.p_PE;
    const bool is_average = from == p_.p_CP && has_tests();  // the tests take it off themselves
    if (is_blank(text_of(to)) && !is_blank(text_of(from)) && !is_average)
        set(to, std::to_string(whole - s8btd(text_of(from))).c_str());
    set(from, "");
    show_fraction_prompt();
    prompt(PF_SCREEN, 0);
}

// The letter F says that what is taken off is typed.
void Process::enter_flags()
{
    document::enter_flags(*this);
    if (!on_screen(p_.p_CP) || is_looked_for(*this)) return;
    const bool was = btflag(pws->G_old_kout) & rec::process::f_by_deduction;
    if (was == is_by_deduction()) return;
    turn_fraction();
    follow_fraction();
}

static bool is_safflower(u16 dbcur, DMA address)
{
    const Record variety(rcredf(dbcur, address, rec::variety::file));
    return variety && seed::squeezed(text_in(variety, rec::variety::kind)).find("SAFFLOWER") != std::string::npos;
}

// Safflower is paid by what is taken off for moisture and dirt. What was taken for it by mistake is not.
void Process::follow_safflower()
{
    if (!on_screen(p_.p_CP)) return;
    bool any = false, any_filed = false;
    for (u16 line = 1, last = lines(out); line <= last; ++line)
        any |= !is_gone(at(out.quantity), line) && is_safflower(dbcur, seed_at(out, line).variety);
    for (u16 line = 1; own_.record && line <= rllin(own_.record, rec::process::out_variety); ++line)
        any_filed |= is_safflower(dbcur, rlget(own_.record, rec::process::out_variety, line));
    const bool is_due_to_it = was_proposed(p_.p_FL, 1) || (any_filed && !was_typed(p_.p_FL, 1));
    if (any == is_by_deduction() || (!any && !is_due_to_it)) return;
    forget_average();
    set(p_.p_FL, flagtb(typed_status(*this) ^ rec::process::f_by_deduction));
    note_proposed(p_.p_FL, 1);
    const i64 clean = std::exchange(own_.was_clean, any ? s8btd(text_of(p_.p_PE)) : 0);
    turn_fraction();
    if (!any && clean && is_blank(text_of(p_.p_PE))) set(p_.p_PE, std::to_string(clean).c_str());
}

// ---- The scale

void Process::weigh()
{
    if (pws->G_lastkey != scale_key) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    uchar value[12] = "", unit[12] = "";
    get_weight(value, unit);
    if (is_blank(value)) return go_to(pws, column, line);  // nothing there: it is typed
    const Side& side = column == p_.p_QF ? in : out;
    const Seed seed = seed_at(side, line);
    const uchar from = is_blank(unit) ? uchar('L') : unit[0], typed = text_of(at(side.unit), line)[0];
    const std::string package = text_in(nullptr, at(side.package), line);
    const auto counted = is_blank(&typed) || !seed.variety
                             ? std::nullopt
                             : converted(seed, quantity_in(value), {from, package}, {typed, package});
    i64 weight = counted.value_or(quantity_in(value));
    if (is_on(Plant::receiver)) weight = share(weight, 1, 10000);  // whole pounds
    const std::string text = std::to_string(weight);
    cpn(text.c_str(), pws->G_kout, 2049);
    set_line(column, line, text.c_str());
    if (!counted) set_line(at(side.unit), line, std::string(1, char(from)).c_str());  // as the scale says it
    pws->G_control |= GC_CHANGED | GC_KEEP_COLUMN | GC_STAY;
}

// What one package should weigh, and what the one on the table does.
void Process::check_sample()
{
    const Seed seed = seed_at(out, 1);
    const std::string package = text_in(nullptr, p_.p_TH);
    uchar unit = text_of(p_.p_U2)[0];
    if (unit == 'M') unit = 'G';
    if (is_in_bags(unit)) unit = ParseHowpak(package.c_str());
    if (unit == 'M' || on_screen(p_.p_GM)) unit = 'G';  // as the one beside it is told
    const i64 weight = s8btd(pws->G_kout), wanted = converted(seed, 10000, {'U', package}, {unit, package}).value_or(0);
    if (!weight || !wanted || !seed.variety) return;  // nobody knows what it should weigh
    const i64 off = 100 - wanted * 100 / weight;
    if (off > 10) message(MSGF_NOTE, "Sample weight is too high");
    if (off < -10) message(MSGF_NOTE, "Sample weight is too low");
}

}  // namespace conditioning
