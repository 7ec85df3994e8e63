// What is typed about an employee's pay: his number, taxes, accounts, deductions, deposits and wage codes.
#include "../../document/history.h"
#include "staffbook.h"

using namespace trade;
namespace emp = rec::emp;

namespace staffbook
{

// The page keys turn through PAGES only; the photo page lies beyond them and is left by a way of
// its own.
constexpr u16 PAGES = 4, PHOTO_PAGE = 5;

void Employee::look_up(u16 prompt_number)
{
    // These prompts take an account, so a lookup on them is the same as entering one. On any other
    // prompt nothing happens here.
    const u16 accounts[] = {p_.p_TG, p_.p_DG, p_.p_CG, p_.p_WGL, p_.p_Y1};
    if (std::find(std::begin(accounts), std::end(accounts), prompt_number) != std::end(accounts)) enter_account();
}

// ---- Who it is

// Two people may have one number on file, by mistake: the clerk is told, and goes on.
void Employee::warn_of_same_ssn()
{
    const std::string typed(ctext(pws->G_kout).line());
    // An empty number is no match for anyone, so employees without one cause no warning.
    if (typed.empty()) return;
    for (Walk others(dbcur, gbl->empix4[dbcur], typed.c_str()); const DMA address : others) {
        // The employee on the screen is in the index too and must not be reported as his own
        // double.
        if (address == own_.role_address) continue;
        const Record other(rcredf(dbcur, address, gbl->empfile[dbcur]));
        // A record that can be read must hold exactly the number typed. One that can't be read
        // still counts, but then only the general message below can be given.
        if (other && text_in(other, emp::ssn) != typed) continue;
        const Record name(other ? rcredf(dbcur, rlget(other, emp::name, 1), file()) : nullptr);
        uchar text[200] = {};
        // A hidden name isn't given away: the clerk learns that there is another employee, but not
        // who. The search ends with the first one found.
        if (name && !is_hidden(name))
            cpcat(199, text, text_in(name, rec::name::full_name).c_str(), " (", text_in(name, rec::name::id).c_str(),
                  ") has the same SS number", nullptr);
        else
            cpn("Another employee has the same SS number", text, 199);
        message(MSGF_NOTE | MSGF_LOG, text);
        return;
    }
}

// Who is known by his number has it as his ID, whichever of the two was typed.
bool Employee::takes_id_from(const uchar* typed)
{
    std::string text(ctext(typed).line());
    const auto begins = [](char c) { return c == 'A' || std::isdigit(uchar(c)); };
    // What precedes the first digit or A is dropped, then all but digits after that first
    // character, and at most nine characters stay: "#123-45-6789" becomes "123456789" and
    // "A12-345" becomes "A12345". The check for empty text in between keeps begin() + 1 within the
    // string.
    text.erase(text.begin(), std::find_if(text.begin(), text.end(), begins));
    if (text.empty()) return false;
    text.erase(std::remove_if(text.begin() + 1, text.end(), [](char c) { return !std::isdigit(uchar(c)); }),
               text.end());
    text.resize(std::min<size_t>(text.size(), 9));
    if (change_refused(*this)) return false;
    set(p_.p_SS, text.c_str());
    set(p_.p_NO, text.c_str());
    return true;
}

void Employee::enter_id()
{
    // document::enter_id may bring another employee to the screen. The address from before shows
    // whether that happened, in which case his number must not be overwritten.
    const DMA before = own_.address;
    const u16 typed_on = pws->G_prompt;
    if (typed_on == p_.p_SS) {
        warn_of_same_ssn();
        if (!own_.id_is_ssn || change_refused(*this)) return;
        // The number was typed at p_SS, but for the length of this call the workspace stands at
        // the ID, so it is handled as an ID.
        const AtPrompt as_id(pws, p_.p_NO, 1);
        document::enter_id(*this);
        return;
    }
    document::enter_id(*this);
    const bool entered = pws->G_action == EXIT_ENTER || pws->G_action == EXIT_DOWN || pws->G_action == EXIT_NEXT;
    const uchar* const id = text_of(p_.p_NO);
    if (!own_.id_is_ssn || typed_on != p_.p_NO || !entered || own_.address != before || is_blank(id)) return;
    // An ID equal to the one on file is no new entry, so the social-security number is left alone.
    if (own_.record && cmpb(id, fdget(own_.record, rec::name::id, 1)) == 0) return;
    takes_id_from(id);
}

// ---- Taxes and deductions

namespace
{

constexpr char TAX_NOTICE[] =
    "NOTICE - Most employees are NOT EXEMPT from these\ntaxes. You are suppressing the withholding of taxes\n"
    "which may be required by law. You should check with\nyour accountant before continuing.";

// None of the three plan values contains 0x80, so a plan's letter never sets the local exemption
// by itself. That is why enter_deduction has to mention it to the user.
constexpr u32 EXEMPT_FROM_LOCAL_TAX = 0x80, IS_401K = 0x22, IS_CAFETERIA = 0x3E, IS_DEPENDENT_CARE = 0x32;

bool has_any(const uchar* text, const char* letters) { return srhm(text, letters) != 0; }

}  // namespace

void Employee::enter_exemption()
{
    if (change_refused(*this)) return;
    const uchar* const typed = pws->G_kout;
    const bool on_deduction = pws->G_prompt == p_.p_TX;
    // The notice is for any entry at p_EX, but at p_TX only for one without a plan's letter;
    // enter_deduction takes care of those letters.
    if (!typed[0] || (!on_deduction && pws->G_prompt != p_.p_EX) || (on_deduction && has_any(typed, "ABCDE"))) return;
    message(MSGF_NOTE | MSGF_LOG, TAX_NOTICE);
    hold_warned_entry(pws);
}

// The type of a deduction decides what its tax status may be; a plan's letter stands for all the taxes it is free of.
void Employee::enter_deduction()
{
    const u16 line = pws->G_fldlin;
    if (change_refused(*this)) return;
    // This is the type on the line. While the type itself is being entered, the typed character is
    // used instead.
    const uchar type = text_of(p_.p_DW, line)[0];
    if (pws->G_prompt == p_.p_DW) {
        const uchar typed = pws->G_kout[0];
        // Type B starts with a status of "0" if there was none, and an existing status is kept. A
        // type other than B, P or W can have no status, so the next line clears it.
        if (typed == 'B' && is_blank(text_of(p_.p_TX, line))) set_line(p_.p_TX, line, "0");
        if (typed != 'B' && typed != 'P' && typed != 'W') set_line(p_.p_TX, line, "");
        return;
    }
    if (pws->G_prompt != p_.p_TX) return;
    if (type != 'B' && type != 'P' && type != 'W') {
        set_line(p_.p_TX, line, "");
        return;
    }
    const uchar* const typed = pws->G_kout;
    const bool pension = has_any(typed, "A");
    // The first match wins: with both A and D typed, the entry counts as a 401K. Without a letter
    // from A to E nothing is freed, and the flags stay as typed.
    const u32 freed = pension                 ? IS_401K
                      : has_any(typed, "BCE") ? IS_CAFETERIA
                      : has_any(typed, "D")   ? IS_DEPENDENT_CARE
                                              : 0;
    if (!freed) return;
    constexpr u32 plans = 0x7C00;  // the letters A to E themselves
    // The letters are taken out and the taxes they stand for put in, while other flags stay. Flag
    // 7 typed with A leaves 0x80 and adds 0x22, giving 0xA2; since 0x80 is set, no hint about
    // local tax follows.
    const u32 flags = (btflag(typed) & ~plans) | freed;
    set_line(p_.p_TX, line, flagtb(flags));
    if (flags & EXEMPT_FROM_LOCAL_TAX) return;
    message(MSGF_TIMED, pension
                            ? "If your locality exempts local income tax from 401K\rdeductions, set status flag #7 "
                              "(exempt from LIT)"
                            : "If your locality exempts local income tax from cafeteria plan\rdeductions, set status "
                              "flag #7 (exempt from LIT)");
}

// ---- Accounts

void Employee::enter_account()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    take_star(pws);
    GL account;
    const Entry entry = document::enter_account(static_cast<Kept&>(*this), account);
    if (entry == Entry::refused || entry == Entry::only_looked) return;
    // This column keeps only the link to the ledger account, so the rules on jobs and types below
    // don't apply.
    if (column == p_.p_Y1) {
        rlput(nullptr, column, line, account.gl);
        return;
    }
    const bool keeps_job = column == p_.p_TG && line == 1;  // time tickets read it
    // The job is removed but the ledger account stays. This branch also stores an account picked
    // from the list, so the next one is needed only when there was no job to remove.
    if (account.job && !keeps_job) {
        account.job = 0;
        set_account(column, line, account);
        message(MSGF_TIMED, "Only gross wages can be charged to a job");
    } else if (entry == Entry::chosen) {
        put_account(column, line, account);
    }
    if (column != p_.p_DG) return;
    const uchar type = text_of(p_.p_DW, line)[0];
    if (type == 'E' && !account.gl) {
        message(MSGF_TIMED, "You must specify a G/L account if Type is E");
    } else if (account.gl && !strchr("EHPW", type ? type : ' ')) {
        put_account(column, line, {}, "");
        message(MSGF_TIMED, "Can't use debit G/L unless Type is E, H, P or W");
    }
}

// ---- Deposits, wages, the year

// An amount, or a part of the pay.
void Employee::enter_deposit()
{
    const u16 line = pws->G_fldlin;
    // A line holds either the one or the other, so an entry in one column empties its counterpart.
    if (!change_refused(*this)) set_line(pws->G_prompt == p_.p_DD4 ? p_.p_DD5 : p_.p_DD4, line, "");
}

std::optional<WageCode> pick_wage_code(PWS* pws, ctext typed)
{
    const std::vector<WageCode> codes = company_wage_codes(pws->G_dbapl);
    uchar key[101];
    // The cut at 98 leaves room for the star and the closing zero.
    ucl(cpn(typed, key, 98));
    // The star asks for whatever begins with the text. If nothing was typed the key becomes "*",
    // and the test for empty comes first so that key[-1] is never read.
    if (!key[0] || key[len(key) - 1] != '*') cpcat(100, key, "*", nullptr);
    PickList list(pws, {{"Wage Code", COL_TEXT, 140},
                        {"Description", COL_TEXT, 260},
                        {"Work Comp", COL_TEXT, 100},
                        {"Rate", COL_MONEY, 80}});
    // Each round lists the codes whose code or description fits. If there are none, the key loses
    // its last letter and the search is repeated, so a mistyped ending still leads to a list.
    for (;;) {
        for (size_t i = 0; i < codes.size() && !list.user_is_done(); ++i) {
            const WageCode& one = codes[i];
            uchar text[200];
            ucl(cpn(one.text.c_str(), text, 199));
            if (cmpbz(key, one.code.c_str()) != 0 && cmpbz(key, text) != 0) continue;
            uchar rate[40];
            using_(39, "#,###,###^##", rate, std::to_string(one.rate).c_str(), nullptr);
            // Rows are numbered from 1, because a choice of 0 means none; the return takes the 1
            // off again.
            list.add(DMA(i + 1), {one.code.c_str(), one.text.c_str(), one.comp.c_str(), rmvled(rate)});
        }
        const int size = lenstr(key);
        if (!list.empty() || size <= 2 || key[0] == '*') break;  // a single letter is all that was typed
        // The star moves one place to the left: "WELX*" has size 5, so it is written at index 3
        // and gives "WEL*".
        cpn("*", key + size - 2, 1);
    }
    const DMA chosen = list.empty() ? 0 : list.choice();
    if (!chosen) return {};
    return codes[size_t(chosen - 1)];
}

void Employee::enter_wage_code()
{
    if (pws->G_action != EXIT_CHAR) return;
    const u16 line = pws->G_fldlin;
    // Both texts are copied before the list opens, so they don't depend on what the workspace
    // holds afterwards.
    const std::string typed(ctext(pws->G_kout).line()), before(ctext(pws->G_old_kout).line());
    const std::optional<WageCode> chosen = pick_wage_code(pws, typed.c_str());
    if (!chosen) {
        set_line(p_.p_WC, line, before.c_str());  // the line as it was
        return;
    }
    pws->G_control |= GC_CHANGED;
    if (change_refused(*this)) return;
    const std::string rate = std::to_string(in_rate_decimals(chosen->rate, own_.decimals));
    const char* const values[] = {chosen->code.c_str(), chosen->text.c_str(), chosen->comp.c_str(), rate.c_str()};
    // The four prompts from p_WC on must have consecutive numbers in the order of values: code,
    // description, comp and rate.
    for (u16 i = 0; i < std::size(values); ++i) {
        set_line(u16(p_.p_WC + i), line, values[i]);
        prompt(PF_VALUE, u16(p_.p_WC + i));
    }
}

void Employee::add_up_year()
{
    if (change_refused(*this)) return;
    i64 net = cents_at(p_.p_YG, 1) + cents_at(p_.p_YP, 1) + cents_at(p_.p_YE, 1);
    // Every prompt numbered from p_YB to p_YI is taken as an amount withheld, both ends included,
    // so one placed between them would be subtracted too. With 5000.00 of pay and 800.00 withheld,
    // the net is 4200.00.
    for (u16 withheld = p_.p_YB; withheld <= p_.p_YI; ++withheld) net -= cents_at(withheld, 1);
    put_cents(p_.p_YN, 1, net, "0");
}

// ---- Photos

Photos Employee::photos()
{
    return {*this,
            own_.photos,
            {.page = PHOTO_PAGE,
             .paths = p_.p_PH,
             .first = p_.p_X1,
             .large = p_.p_X2,
             .beside = p_.p_X3,
             .first_beside = 2,
             .most = 14,
             .printer = p_.p_ATSIGN,
             .form = "emp_pix",
             .menu = "hotemp_menu"}};
}

// The form runs in a workspace of its own, opened from that of the employee.
uchar* print_emppix(uchar* out, uchar* size, uchar* work)
{
    const PWS* pws = krt_pws();
    while (pws && !pws->emps) pws = pws->parentPWS;
    out[0] = 0;
    if (!pws || !on_screen(pws->emps->pmt.p_PH)) return out;
    // Zero means that none was enlarged, and then the first photo is printed.
    const u16 line = std::max<u16>(pws->emps->photos.enlarged, 1);
    return print_photo(std::string(ctext(fdget(pws->screenRCD, pws->emps->pmt.p_PH, line)).line()), out, size, work);
}

// ---- Pages

void Employee::go_to_payroll()
{
    // Only keys that lead onward change the page. From p_FLAGS the way goes to page 2, from
    // elsewhere to page 3, and the page is changed before the cursor is sent to a prompt on it.
    if (pws->G_action != EXIT_ENTER && pws->G_action != EXIT_DOWN && pws->G_action != EXIT_NEXT) return;
    const bool on_first = pws->G_prompt == p_.p_FLAGS;
    page(on_first ? 2 : 3);
    go_to(pws, on_first ? p_.p_SS : p_.p_PR);
}

void Employee::turn_page()
{
    // If this closes an enlarged page, the key has done its work and no page is turned.
    if (leave_enlarged_page(*this)) return;
    // The photo page is left first, since the turning below knows only pages 1 to 4.
    if (page(0) == PHOTO_PAGE) photos().leave();
    ::document::turn_page(PAGES);
}

}  // namespace staffbook
