// What stands above the lines: what is done, for whom, on which accounts.
#include "conditioning.h"
#include "../../document/proposals.h"
#include "plain_text.h"
#include "rec/name.h"
#include "rec/screen.h"
#include "rec/seed_so.h"

namespace conditioning
{

using namespace document;

void Process::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM || prompt_number == p_.p_ST) enter_name();
    if (prompt_number == p_.p_IF || prompt_number == p_.p_IT) enter_seed();
    for (const u16 account : {p_.p_G1, p_.p_G2, p_.p_G3, p_.p_G4, p_.p_DR, p_.p_CR})
        if (prompt_number == account) enter_account();
}

void keep_types(const PWS* pws, u16 prompt_number, uchar (&types)[1000])
{
    if (!on_screen(prompt_number) || !QuenvaleClient("VANTREX")) return;
    const std::string all(ctext(fdget(pws->screenMMD, rec::screen::preset, prompt_number)).whole());
    std::snprintf(reinterpret_cast<char*>(types), sizeof types, "%s", all.c_str());
}

// At one client some types are for organic seed only.
void Process::offer_types() const
{
    if (!on_screen(p_.p_TY) || !QuenvaleClient("VANTREX")) return;
    const bool is_organic = operation().is_organic;
    std::string offered;
    const std::string all = reinterpret_cast<const char*>(own_.types);
    for (size_t from = 0; from < all.size();) {
        const size_t end = std::min(all.find('\xFE', from), all.size());
        std::string one = all.substr(from, end - from);
        from = end + 1;
        const size_t mark = capitals(one).find("[ORG]");
        const bool is_heading = one.starts_with(';') || one.size() == 1;
        if (is_organic ? mark == one.npos && !is_heading : mark != one.npos) continue;
        if (is_organic && mark != one.npos) one.resize(mark ? mark - 1 : 0);
        offered += (offered.empty() ? "" : "\xFE") + one.substr(0, 99);
    }
    fdput(pws->screenMMD, rec::screen::preset, p_.p_TY, offered.c_str());
}

// What a line had as its share goes to the others, once it takes none.
void Process::leave_share(const std::string& before, u16 line) const
{
    const Operation was = Operation::read(before), is = codes_on(out, line);
    if (!operation().gives_share(was) || !is.leaves_value()) return;
    put_number(out.cost, line, 0);
    put_value(out, line, 0);
}

void Process::enter_codes()
{
    if (is_looked_for(*this) || change_refused(*this)) return;
    if (pws->G_prompt == p_.p_CT) leave_share(std::string(ctext(pws->G_old_kout).line()), pws->G_fldlin);
    const auto tell_unknown = [](const std::string& typed, const char* what) {
        if (const std::string unknown = seed::unknown_code(typed); !unknown.empty())
            message(MSGF_TIMED, ("\"" + unknown + "\" is no " + what + ". F1 tells which there are.").c_str());
    };
    if (pws->G_prompt == p_.p_CF || pws->G_prompt == p_.p_CT) {
        tell_unknown(text_in(nullptr, pws->G_prompt, pws->G_fldlin), "code");
        follow_costs();
        return follow_lines();
    }
    std::string codes = text_in(nullptr, p_.p_PR);
    const std::string before(ctext(pws->G_old_kout).line());
    if (Operation::read(codes).blends) {
        message(MSGF_TIMED, "Process can't be used for blends or mixes.\rUse Blend Sheet instead.");
        return go_to(pws, p_.p_PR);
    }
    if (has_code(codes, "MCA") || has_code(codes, "F"))  // a new cost for what is in stock
        for (const char* const code : {"MCA", "F", "S"})
            if (!has_code(before, code)) codes = with_code(codes, code);
    set(p_.p_PR, codes.c_str());
    tell_unknown(codes, "operation");
    const Operation done = operation();
    const Operation was = Operation::read(before);
    if (is_proposal(p_.p_DE, 1, text_in(nullptr, p_.p_DE) == was.described())) {
        set(p_.p_DE, done.described().c_str());
        note_proposed(p_.p_DE, 1);
    }
    if (!is_on(Plant::receiver)) follow_operation(was);
    if (was.cleans || was.cleans_again) forget_cleaned();
    for (u16 line = 1, last = lines(in); done.cleans != was.cleans && !has_one_contract() && line <= last; ++line)
        find_contract_of(seed_at(in, line), line);
    follow_costs();
    if (QuenvaleClient("STELLHOFF") && !own_.locked && (done.coats || done.repacks || done.treats))
        set(p_.p_FL, with_code(text_in(nullptr, p_.p_FL), "3").c_str());
    offer_types();
    follow_lines();
}

// A load came with the one above it; the first on the day of the receiver.
void Process::propose_day(u16 line)
{
    const u16 above = line > 1 ? dttos(text_of(p_.p_LD, u16(line - 1))) : u16(0);
    propose(p_.p_LD, line, stodt(above ? above : dttos(text_of(p_.p_DT))));
}

void Process::enter_day()
{
    if (is_looked_for(*this) || change_refused(*this)) return;
    warn_of_year(pws, dttos(pws->G_kout));
    const u16 before = dttos(pws->G_old_kout);
    if (on_screen(p_.p_DT2) && before && dttos(text_of(p_.p_DT2)) == before && !was_typed(p_.p_DT2, 0))
        set(p_.p_DT2, stodt2000(dttos(text_of(p_.p_DT))));  // work is charged when it is done
    if (!on_screen(p_.p_LD)) return;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_LD); ++line)
        if (was_proposed(p_.p_LD, line))
            propose_day(line);
        else if (own_.record && before && dttos(text_of(p_.p_LD, line)) == before && !was_typed(p_.p_LD, line))
            set_line(p_.p_LD, line, stodt(dttos(text_of(p_.p_DT))));  // it came on that of the receiver
}

// What is done for an order bears its date and its customer.
void Process::enter_sales_order()
{
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const std::string typed(ctext(pws->G_kout).line());
    const DMA found = typed.empty() ? 0 : find_text(dbcur, gbl->soix1[dbcur], typed.c_str());
    const Record order(rcredf(dbcur, found, rec::seed_so::file));
    if (!order) {
        if (typed.empty())
            rlput(nullptr, p_.p_SO, 0, 0);
        else
            message(MSGF_TIMED, "Sales order not found");
        return;
    }
    set_link(p_.p_SO, 0, fdget(order, rec::seed_so::number, 1), found);
    if (const u16 day = fixget<u16>(order, rec::seed_so::date); day && on_screen(p_.p_SH) && is_blank(text_of(p_.p_SH)))
        set(p_.p_SH, stodt2000(day));
    for (const auto& [prompt_number, relation] : {std::pair{p_.p_ST, 2}, {p_.p_NM, 1}})
        if (on_screen(prompt_number) && !rlget(nullptr, prompt_number, 0))
            if (const Record name = linked(dbcur, order, u16(relation))) set_name(prompt_number, 0, name);
}

// He is paid for the load, though somebody without a part in the contract is named for it.
bool Process::tell_owner_of_contract() const
{
    const Record contract(rcredf(dbcur, rlget(nullptr, p_.p_GC, 1), rec::seed_po::file));
    const DMA name = rlget(nullptr, p_.p_NM, 0);
    const auto is_he = [name](const seed::GrowerShare& grower) { return grower.name == name; };
    if (!contract || !name || std::ranges::any_of(seed::growers_on(contract), is_he)) return false;
    const Record owner = linked(dbcur, contract, rec::seed_po::vendor);
    if (owner) message(MSGF_TIMED, ("Contract belongs to " + text_in(owner, rec::name::full_name)).c_str());
    return owner != nullptr;
}

void Process::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt != p_.p_NM || pws->G_fldlin > 1) {
        DMA chosen;
        document::enter_name(pws, LK_EMPTY_OK, 0, chosen);
        return;
    }
    Record name;
    if (enter_party(*this, 0, 0, name) != Entry::chosen || !name) return;
    follow_owed();
    set(p_.p_POUND, address_line(name).c_str());
    if (!is_on(Plant::receiver)) return;
    if (tell_owner_of_contract()) return go_to(pws, p_.p_GC);
    if (!rlget(nullptr, p_.p_GC, 1) && pws->G_action == EXIT_ENTER) go_to(pws, p_.p_GC);
}

void Process::enter_account()
{
    if (leads_elsewhere(pws) || pws->G_action == EXIT_DELETE_LINE || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    if (document::enter_account(*this, account) == Entry::chosen) put_account(column, line, account);
}

}  // namespace conditioning
