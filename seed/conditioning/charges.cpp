// What came out of the cleaner, and what its customer pays for it.
#include "conditioning.h"
#include <cmath>
#include "../../document/proposals.h"
#include "../../trade/sales_terms.h"
#include "../../trade/seed/varieties.h"
#include "rec/ar.h"
#include "rec/charges.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
namespace ch = rec::charges;
namespace pr = rec::process;

constexpr u16 account_parts = 6;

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

// typed: a rate on the line, in place of the table's. fresh: another code has just been typed, which has its own.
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
        charge.rate = has_rate && (fresh || !own) ? s8btd(fdget(table, crop->rate, line)) : own;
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

// Growers of the contract owe it until they are settled with, which takes off nothing else. Without one, a customer owes it
// as he does his invoices, whatever he sells to the house.
GL Process::owed_on() const
{
    const Record customer = is_growers(rlget(nullptr, p_.p_GC, 1)) ? Record() : customer_named();
    return customer ? trade::agreed_account(customer, rec::ar::receivable_account,
                                            company_account(own_.company_defaults, rec::company::l_receivable))
                    : account_set_by(own_.company_defaults, {"GROWERRECEIVABLES"});
}

Record Process::customer_named() const
{
    const Record name(rcredf(dbcur, rlget(nullptr, p_.p_NM, 0), rec::name::file));
    return name ? linked(dbcur, name, rec::name::customer) : Record();
}

// It follows the name and the contract.
void Process::follow_owed() const
{
    if (!on_screen(p_.p_DR)) return;
    if (const GL account = owed_on(); account.gl) propose_account(p_.p_DR, 1, account);
}

// Who owes it, and what it is earned on.
void Process::propose_charge_accounts() const
{
    const GL earned = account_set_by(own_.company_defaults, {"MEMBERCLEANINGINCOME", "CLEANINGINCOME"});
    if (on_screen(p_.p_CR) && !rlget(nullptr, p_.p_CR, 0) && earned.gl) set_account(p_.p_CR, 0, earned);
    if (!rlget(nullptr, p_.p_DR, 0)) follow_owed();
}

// They come back as they were when a process is no longer void. Until something is charged its day is that of the process:
// work is ordered on one day and done on another.
void Process::store_charge_heading(MMD* process) const
{
    if (!on_screen(p_.p_TG)) return;
    const bool is_charged = text_of(p_.p_TG)[0] == 'Y' && !is_still();
    const u16 day = is_blank(text_of(p_.p_DT2)) ? p_.p_DT : p_.p_DT2;
    fdput(process, pr::charged_on, 1, is_charged ? ctext(text_of(day)) : ctext(""));
    for (const auto& [prompt_number, first] : {std::pair{p_.p_DR, int(pr::charge_owed)}, {p_.p_CR, pr::charge_earned}})
        for (u16 part = 0; part < account_parts; ++part)
            if (const DMA address = rlget(nullptr, u16(prompt_number + part), 0))
                rlput(process, u16(first + part), 1, address);
            else
                empty_relation(process, u16(first + part));
}

void Process::show_charge_heading() const
{
    MMD* const process = own_.record;
    if (const uchar* const day = fdget(process, pr::charged_on, 1); !is_blank(day)) set(p_.p_DT2, day);
    for (const auto& [prompt_number, first] : {std::pair{p_.p_DR, int(pr::charge_owed)}, {p_.p_CR, pr::charge_earned}})
        if (const GL account = seed::account_in(process, u16(first), 1); account.gl)
            set_account(prompt_number, 0, account);
}

// Else nobody has said yet whether they are charged: the office often types them when the plant has filed its work.
bool Process::had_charges(MMD* process) const
{
    i64 all = 0;
    for (u16 line = 1; line <= fdlin(process, pr::charge); ++line) all += s8btd(fdget(process, pr::charge, line));
    return all && !stands_still(fixget<u16>(process, pr::status));
}

// Enter passes "Charge them", and a code alone costs nothing.
bool Process::leaves_charges_open()
{
    const bool charges = on_screen(p_.p_TG) && text_of(p_.p_TG)[0] == 'Y';
    bool is_typed = own_.record && stands_still(fixget<u16>(own_.record, pr::status));  // it counts from now on
    for (const u16 column : {p_.p_CD, p_.p_CW, p_.p_RA, p_.p_CC}) is_typed |= block.typed_on[column];
    const i64 total = number_in(p_.p_TC);
    if (!on_screen(p_.p_TG) || !is_typed || charges == (total != 0) || (!charges && !is_blank(text_of(p_.p_TG))))
        return false;
    const std::string text = charges ? "?The charges come to nothing" : "?Nobody is charged for the cleaning";
    if (!fdlin(nullptr, p_.p_CD) || user_agrees((text + " - file anyway").c_str())) return false;
    go_to(pws, charges ? p_.p_CD : p_.p_TG);
    page(ck_whichpage(p_.p_TG));
    return true;
}

bool Process::is_charged_to_nobody()
{
    if (!is_still() && leaves_charges_open()) return true;
    const bool charges = on_screen(p_.p_TG) && text_of(p_.p_TG)[0] == 'Y' && number_in(p_.p_TC);
    if (!charges || is_still()) return false;
    if (!rlget(nullptr, p_.p_GC, 1) && !rlget(nullptr, p_.p_NM, 0))
        return refuse(*this, p_.p_NM, "Who owes what the cleaning costs? Type the customer, or take the charges off.");
    if (charges_others() || is_asked_of_nobody()) return true;
    const u16 day = on_screen(p_.p_DT2) ? dttos(text_of(p_.p_DT2)) : u16(0);
    return day && day != dttos(text_of(p_.p_DT)) && !day_allows_run(day, "Date of the charges", "file");
}

// Settlements go by contract, and statements to customers.
bool Process::is_asked_of_nobody() const
{
    if (rlget(nullptr, p_.p_GC, 1) || customer_named()) return false;
    const bool was_charged = own_.record && fixget<u16>(own_.record, pr::status) & pr::f_charges;
    const Record named(rcred(dbcur, rlget(nullptr, p_.p_NM, 0))),
        before = was_charged && own_.entry ? name_of(dbcur, own_.entry) : Record();
    if (before && before->MMD_RCD->RCD_mlDMA == named->MMD_RCD->RCD_mlDMA) return false;
    const std::string text = text_in(named, rec::name::full_name) +
                             " is no customer, and no contract is named: nobody would ever ask for these charges." +
                             "\xFE" + "File anyway";
    return !user_agrees(text.c_str());
}

// Growers of the first contract owe all of it, whoever the clerk has named, and also what the seed of others has cost that
// was cleaned with theirs: in a lot of its own, or in the same one.
bool Process::charges_others() const
{
    const DMA first = rlget(nullptr, p_.p_GC, 1), named = rlget(nullptr, p_.p_NM, 0);
    if (!first || (own_.record && fixget<u16>(own_.record, pr::status) & pr::f_charges)) return false;
    const auto growers_of = [this](DMA contract) {
        return seed::growers_on(Record(rcredf(dbcur, contract, rec::seed_po::file)));
    };
    const std::vector<seed::GrowerShare> growers = growers_of(first);
    const auto is_refused = [&](const std::string& who, const char* instead) {
        const std::string text = "Growers of " + text_in(nullptr, p_.p_GC, 1) + " would owe all charges, " + who +
                                 " none.\xFETo charge " + instead + ". File anyway";
        return !user_agrees(text.c_str());
    };
    if (named && std::ranges::find(growers, named, &seed::GrowerShare::name) == growers.end())
        return is_refused(text_in(Record(rcred(dbcur, named)), rec::name::full_name), "him, take out the contract");
    std::vector<DMA> others;
    for (u16 line = 2; line <= rllin(nullptr, p_.p_GC); ++line) others.push_back(rlget(nullptr, p_.p_GC, line));
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        for (const Record& contract : contracts_behind(seed_at(in, line)))
            others.push_back(contract->MMD_RCD->RCD_mlDMA);
    for (const DMA other : others)
        if (other && other != first && growers_of(other) != growers)
            return is_refused("those of " + text_in(Record(rcredf(dbcur, other, rec::seed_po::file)), 1),
                              "both, file a process for each");
    return false;
}

// ---- What came out

// By weight, whatever it is packed in. Bags and chemicals are no seed.
i64 Process::pounds_on(const Side& side) const
{
    i64 weight = 0;
    for (u16 line = 1, last = lines(side); line <= last; ++line)
        if (number_at(side.quantity, line) && !is_supply(seed_at(side, line))) weight += weight_at(side, line);
    return share(weight, 1, 10000);
}

void Process::show_cleaned() const
{
    const Operation done = operation();
    if (!on_screen(p_.p_TI) || (!done.cleans && !done.cleans_again)) return;
    const i64 all = pounds_on(in), clean = pounds_on(out);
    put(p_.p_TI, all);
    if (clean || !own_.lets_quantity_open) {
        put(p_.p_CL, clean);
        put(p_.p_DI, clean ? all - clean - number_in(p_.p_SC) : 0);
    }
}

// Something else is done to it.
void Process::forget_cleaned() const
{
    const Operation done = operation();
    if (!on_screen(p_.p_TI) || done.cleans || done.cleans_again || number_in(p_.p_TI) != pounds_on(in)) return;
    for (const u16 total : {p_.p_TI, p_.p_CL, p_.p_DI}) set(total, "");
}

// What went in and what is clean is told by the lines, where there are any: then a typed loss leaves the rest for the
// screenings, and the other way round.
void Process::take_cleaned(u16 column)
{
    const i64 all = number_in(p_.p_TI), clean = number_in(p_.p_CL), screenings = number_in(p_.p_SC),
              lost = number_in(p_.p_DI);
    const bool is_told = (column == p_.p_SC || column == p_.p_DI) && pounds_on(in) && pounds_on(out);
    if (column == p_.p_TI)
        put(p_.p_CL, all - screenings - lost);
    else if (is_told)
        put(column == p_.p_SC ? p_.p_DI : p_.p_SC, all - clean - number_in(column));
    else
        put(p_.p_TI, screenings + lost + clean);
    if (number_in(p_.p_TI) && !is_told) {
        set_line(p_.p_CW, 1, text_in(nullptr, p_.p_TI).c_str());
        if (!was_typed(p_.p_CC, 1)) charge_line(1);
    }
    charge_screenings();
}

void Process::charge_screenings()
{
    if (number_in(p_.p_SC) <= 0) return;
    const Record name(rcredf(dbcur, rlget(nullptr, p_.p_NM, 0), rec::name::file));
    const std::string whose = name ? seed::squeezed(text_in(name, rec::name::state).substr(0, 19)) : "";
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_CD); ++line) {
        const std::string code = seed::squeezed(text_in(nullptr, p_.p_CD, line));
        if ((code.find("SCREENING") == code.npos && code != "S") || code.find(whose) == code.npos) continue;
        set_line(p_.p_CW, line, text_in(nullptr, p_.p_SC).c_str());
        if (!was_typed(p_.p_CC, line)) charge_line(line);
        return;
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

// By pounds and rate; nothing: there is no rate.
std::optional<Process::Charged> Process::charged_for(u16 line, bool is_fresh) const
{
    const Record variety(rcredf(dbcur, rlget(nullptr, p_.p_IF, 1), rec::variety::file));
    const i64 pounds = number_in(p_.p_CW, line), rate = number_in(p_.p_RA, line);
    const Charge charge = cleaning_charge(dbcur, text_in(nullptr, p_.p_CD, line),
                                          variety ? text_in(variety, rec::variety::kind) : "", pounds, rate, is_fresh);
    if (charge.is_known) return Charged{share(charge.price, 1, 100), share(charge.rate, 1, 10)};
    if (!rate) return {};
    return Charged{share(is_blank(text_of(p_.p_CW, line)) ? 1000000 : pounds * 10000, rate, 10000000), rate};
}

// On file: a sum that was agreed on.
void Process::find_typed_charges() const
{
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_CC); ++line)
        if (const i64 own = number_in(p_.p_CC, line); own && own != charged_for(line).value_or(Charged{}).cents)
            note_typed(p_.p_CC, line);
}

void Process::charge_line(u16 line, bool is_fresh)
{
    if (!Record(rcredf(dbcur, rlget(nullptr, p_.p_IF, 1), rec::variety::file))) return;
    const auto show = [&](u16 prompt_number, i64 value) {
        put(prompt_number, value, line);
        StoreBasePromptThenExchange(dbcur, dttos(text_of(p_.p_DT)), prompt_number, line);
    };
    const bool has_neither = !number_in(p_.p_CW, line) && !number_in(p_.p_RA, line);
    if (has_neither && is_fresh && was_typed(p_.p_CC, line)) return;  // a sum that was agreed on, for something else
    forget_who_said(p_.p_CC, line);
    if (has_neither) {
        for (const u16 amount : {p_.p_CC, p_.p_RA}) set_line(amount, line, "");
        return show_charges();
    }
    if (const std::optional<Charged> its = charged_for(line, is_fresh)) {
        show(p_.p_CC, its->cents);
        if (its->rate != number_in(p_.p_RA, line)) show(p_.p_RA, its->rate);
    }
    show_charges();
}

// Charged for all that went in, or came out, it is so for what that turns out to be: pounds are corrected where they stand,
// and a copy is made for the next ones.
void Process::follow_weighed()
{
    if (!on_screen(p_.p_CW)) return;
    for (const Side* const side : {&in, &out}) {
        i64& weighed = own_.weighed[side == &out];
        const i64 now = pounds_on(*side), before = std::exchange(weighed, now ? now : weighed);
        if (!now || !before || now == before || (side == &out && before == own_.weighed[0])) continue;
        for (u16 line = 1; line <= fdlin(nullptr, p_.p_CW); ++line) {
            if (number_in(p_.p_CW, line) != before) continue;
            put(p_.p_CW, now, line);
            if (!was_typed(p_.p_CC, line)) charge_line(line);
        }
    }
}

void Process::enter_charge()
{
    if (pws->G_action == EXIT_DELETE_LINE || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column == p_.p_QT) return follow_lines();
    if (column == p_.p_CW && pws->G_action == EXIT_CHAR && pws->G_lastkey == '+') {
        set_line(column, line, text_in(nullptr, p_.p_CL).c_str());
        pws->G_action = EXIT_ENTER;
    }
    for (const u16 result : {p_.p_TI, p_.p_CL, p_.p_DI, p_.p_SC})
        if (column == result) return take_cleaned(column);
    if (column == p_.p_CC && !is_blank(text_of(column, line))) {
        StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), column, line);
        return show_charges();
    }
    charge_line(line, column == p_.p_CD && pws->G_control & GC_CHANGED);
}

}  // namespace conditioning
