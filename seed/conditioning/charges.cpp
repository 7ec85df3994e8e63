// What came out of the cleaner, and what its customer pays for it.
#include "conditioning.h"
#include <cmath>
#include "../lines/varieties.h"
#include "rec/charges.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
namespace ch = rec::charges;

static i64 number_in(u16 prompt_number, u16 line = 1)
{
    return on_screen(prompt_number) ? s8btd(text_of(prompt_number, line)) : 0;
}
static void put(u16 prompt_number, i64 value, u16 line = 1)
{
    if (on_screen(prompt_number)) set_line(prompt_number, line, std::to_string(value).c_str());
}

// ---- What it costs

namespace
{

struct Crop {
    const char* name;
    int rate;
};
constexpr Crop crops[] = {{"ALFALFA", ch::alfalfa},
                          {"LADINOCLOVER", ch::ladino_clover},
                          {"REDCLOVER", ch::red_clover},
                          {"BERSEEMCLOVER", ch::berseem_clover},
                          {"SUDAN", ch::sudan},
                          {"VETCH", ch::vetch},
                          {"SALINACLOVER", ch::salina_clover},
                          {"DICHONDRA", ch::dichondra}};

}  // namespace

// typed: a rate on the line, in place of the table's. fresh: the code has just been typed.
Charge cleaning_charge(u16 dbcur, const std::string& code_typed, const std::string& product, i64 pounds, i64 typed,
                       bool fresh)
{
    Charge charge;
    const Record table(rcone(dbcur, rec::one::charges));
    if (!table || is_blank(fdget(table, ch::code, 1))) return charge;
    std::string code = seed::squeezed(code_typed);
    code.resize(std::min(code.find('/'), code.size()));
    const i64 own = typed * 10;
    if (code.starts_with("ZONE")) {
        charge.rate = fresh || !own ? -std::llround(GetZone(code.substr(4).c_str())) : own;
        charge.price = share(charge.rate, pounds, 100);
        charge.is_known = true;
        return charge;
    }
    const std::string kind = seed::squeezed(product);
    const auto* const crop =
        std::ranges::find_if(crops, [&](const Crop& one) { return kind.find(one.name) != kind.npos; });
    for (u16 line = 1; line <= fdlin(table, ch::code); ++line) {
        if (seed::squeezed(text_in(table, ch::code, line)) != code) continue;
        const bool has_rate = crop != std::end(crops);
        charge.rate = own ? own : has_rate ? s8btd(fdget(table, crop->rate, line)) : 0;
        const std::string basis = text_in(table, has_rate ? crop->rate + 1 : int(ch::code), line);
        const bool by_pound = basis.find('0') != basis.npos;
        charge.price = by_pound ? charge.rate * pounds : share(charge.rate, pounds, 100);
        charge.is_known = true;
        return charge;
    }
    charge.rate = own;
    charge.price = share(own, pounds, 100);
    return charge;
}

// Who owes it, and what it is earned on.
void Process::propose_charge_accounts() const
{
    const auto propose = [this](u16 prompt_number, std::initializer_list<const char*> settings) {
        if (!on_screen(prompt_number) || rlget(nullptr, prompt_number, 0)) return;
        if (const GL account = account_set_by(own_.company_defaults, settings); account.gl)
            set_account(prompt_number, 0, account);
    };
    propose(p_.p_CR, {"MEMBERCLEANINGINCOME", "CLEANINGINCOME"});
    propose(p_.p_DR, {"GROWERRECEIVABLES"});
}

// ---- What came out

void Process::show_cleaned() const
{
    const Operation done = operation();
    if (!on_screen(p_.p_TI) || (!done.cleans && !done.cleans_again)) return;
    i64 clean = 0, all = 0;
    for (u16 line = 1, last = lines(out); line <= last; ++line) clean += number_at(out.quantity, line);
    for (u16 line = 1, last = lines(in); line <= last; ++line) all += number_at(in.quantity, line);
    put(p_.p_CL, share(clean, 1, 10000));
    put(p_.p_TI, share(all, 1, 10000));
    put(p_.p_DI, share(all, 1, 10000) - share(clean, 1, 10000));
}

void Process::take_cleaned(u16 column)
{
    const i64 screenings = number_in(p_.p_SC), lost = number_in(p_.p_DI);
    if (column == p_.p_TI)
        put(p_.p_CL, number_in(p_.p_TI) - screenings - lost);
    else
        put(p_.p_TI, screenings + lost + number_in(p_.p_CL));
    if (number_in(p_.p_TI)) set_line(p_.p_CW, 1, text_in(nullptr, p_.p_TI).c_str());
    if (!screenings) return;
    const Record name(rcredf(dbcur, rlget(nullptr, p_.p_NM, 0), rec::name::file));
    const std::string whose = name ? seed::squeezed(text_in(name, rec::name::state).substr(0, 19)) : "";
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_CD); ++line) {
        const std::string code = seed::squeezed(text_in(nullptr, p_.p_CD, line));
        if ((code.find("SCREENING") == code.npos && code != "S") || code.find(whose) == code.npos) continue;
        return set_line(p_.p_CW, line, text_in(nullptr, p_.p_SC).c_str());
    }
}

void Process::show_charges() const
{
    i64 all = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_CC); ++line) all += number_in(p_.p_CC, line);
    if (!on_screen(p_.p_TC)) return;
    set(p_.p_TC, all ? std::to_string(all).c_str() : "");
    StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_TC, 1);
}

void Process::charge_line(u16 column, u16 line)
{
    const Record variety(rcredf(dbcur, rlget(nullptr, p_.p_IF, 1), rec::variety::file));
    if (!variety) return;
    const auto show = [&](u16 prompt_number, i64 value) {
        put(prompt_number, value, line);
        StoreBasePromptThenExchange(dbcur, dttos(text_of(p_.p_DT)), prompt_number, line);
    };
    const i64 pounds = number_in(p_.p_CW, line), rate = number_in(p_.p_RA, line);
    if (!pounds && !rate) {
        for (const u16 amount : {p_.p_CC, p_.p_RA}) set_line(amount, line, "");
        return show_charges();
    }
    const Charge charge = cleaning_charge(dbcur, text_in(nullptr, p_.p_CD, line), text_in(variety, rec::variety::kind),
                                          pounds, rate, column == p_.p_CD);
    if (charge.is_known) {
        show(p_.p_CC, share(charge.price, 1, 100));
        show(p_.p_RA, share(charge.rate, 1, 10));
    } else if (rate) {
        const bool has_weight = !is_blank(text_of(p_.p_CW, line));
        show(p_.p_CC, share(has_weight ? pounds * 10000 : 1000000, rate, 10000000));
    }
    show_charges();
}

void Process::enter_charge()
{
    if (pws->G_action == EXIT_DELETE_LINE || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column == p_.p_QT) return show_cleaned();
    if (column == p_.p_CW && pws->G_action == EXIT_CHAR && pws->G_lastkey == '+') {
        set_line(column, line, text_in(nullptr, p_.p_CL).c_str());
        pws->G_action = EXIT_ENTER;
    }
    for (const u16 result : {p_.p_TI, p_.p_CL, p_.p_DI, p_.p_SC})
        if (column == result) {
            take_cleaned(column);
            return charge_line(column, 1);
        }
    charge_line(column, line);
}

}  // namespace conditioning
