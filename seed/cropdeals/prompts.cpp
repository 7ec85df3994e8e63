// Who grows it and how they share it, the variety with what is usual for it, and the crops under the contract.
#include "cropdeals.h"
#include "numbered.h"
#include "../../document/proposals.h"
#include "../../trade/goods.h"
#include "../../trade/seed/varieties.h"
#include "rec/ccontract.h"
#include "rec/crop.h"
#include "rec/land.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/screen.h"
#include "rec/variety.h"

namespace cropdeals
{

using namespace document;
namespace pc = rec::pcontract;
namespace rc = rec::crop;

// enter_name takes its column from pws->G_prompt and not from this argument, so the two must
// agree.
void Contract::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_VA) enter_variety();
    for (const u16 named : {p_.p_NM, p_.p_FM, p_.p_CF})
        if (prompt_number == named) enter_name();
}

void Contract::enter_number()
{
    // The number that stood there before is put back, so a look at the list does not leave the
    // typed text in the field.
    if (take_star(pws)) {  // the list has all of them, whatever was typed
        set(p_.p_NO, pws->G_old_kout);
        return browse(*this, Browse::list);
    }
    document::enter_number(*this);
}

// ---- Growers

void Contract::take_grower(u16 line, DMA address, DMA before)
{
    const Record name(rcredf(dbcur, address, rec::name::file));
    set_line(u16(p_.p_NM + 1), line, name ? fdget(name, rec::name::full_name, 1) : nullptr);
    if (line > 1) return;
    set(p_.p_POUND, name ? address_line(name).c_str() : "");
    // Marks are proposed when the grower has changed, so entering the same one again leaves them
    // alone. Callers that fill in an empty grower pass 0 as the former one, and so get the
    // proposal.
    if (const Record vendor = name && address != before ? linked(dbcur, name, rec::name::vendor) : Record(); vendor)
        seed::propose_marks(vendor, growers());
}

void Contract::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {
        if (column == p_.p_NM && line == 1) seed::show_second_grower(dbcur, column, p_.p_POUND);
        return;
    }
    DMA chosen;
    // The other names have no share, address or marks to bring along. p_FM alone asks for an
    // employee.
    if (column != p_.p_NM) {
        document::enter_name(pws, LK_EMPTY_OK, column == p_.p_FM ? u16(rec::name::employee) : u16(0), chosen);
        return;
    }
    Record name;
    // Read before the entry replaces the link; take_grower needs it to tell a new grower from the
    // same one.
    const DMA before = rlget(nullptr, column, line);
    const Entry entry = line == 1 ? enter_party(*this, LK_NO_BOX, rec::name::vendor, name)
                                  : document::enter_name(pws, LK_EMPTY_OK, rec::name::vendor, chosen);
    if (entry == Entry::only_looked) return;
    take_grower(line, rlget(nullptr, column, line), before);
    // His share is the next thing to say; an empty line leads out of the list instead.
    const bool goes_on = pws->G_action == EXIT_ENTER && rlget(nullptr, column, line);
    if (goes_on && on_screen(p_.p_PA)) go_to(pws, p_.p_PA, line);
}

void Contract::enter_share()
{
    if (pws->G_action == EXIT_DELETE_LINE) return void(begin_change(*this));  // whoever stands there goes
    if (!change_refused(*this)) seed::spread_shares(p_.p_PA, pws->G_fldlin);
}

void Contract::enter_flags()
{
    if (is_looked_for(*this) || change_refused(*this)) return;
    constexpr u32 completing = 0x202;
    const u32 typed = btflag(pws->G_kout);
    // Either bit of 0x202 brings f_complete along, unless it stood there before. So a user can
    // take f_complete away and leave the others: the old text still has it, and it is not added
    // again.
    if (typed & completing && !((typed | btflag(pws->G_old_kout)) & pc::f_complete))
        set(p_.p_ST, flagtb(typed | pc::f_complete));
}

// ---- The variety, and the conditions that the screen proposes for it

static std::string plain(std::string text)
{
    // The variety's kind and each choice both pass through here, so that they compare in the same
    // form. The copy stops at 1999 to leave the buffer room for the closing zero.
    uchar plain[2000];
    ucl(rmvwhite(cpn(text.c_str(), plain, 1999)));
    return reinterpret_cast<char*>(plain);
}

// "98;ALFALFA;CLOVER" among the choices of a prompt: 98 is usual for both.
static std::string usual_for(const std::string& kind, const std::string& choices)
{
    // Choices end at a byte FE or FF, the last one at the end of the text. A slash counts as a
    // semicolon, so "98;ALFALFA/CLOVER" serves CLOVER too and gives 98. The semicolon put before
    // the kind keeps it from matching inside the code or in the middle of a word. The first choice
    // that fits wins.
    size_t at = 0;
    while (at < choices.size()) {
        const size_t end = std::min(choices.find_first_of("\xFE\xFF", at), choices.size());
        std::string choice = plain(choices.substr(at, end - at));
        std::ranges::replace(choice, '/', ';');
        if (choice.find(";" + kind) != choice.npos) return choice.substr(0, choice.find(';'));
        at = end + 1;
    }
    return {};
}

// The usual value replaces what stands in a condition; one without a fitting choice keeps what it
// has. The choices come from the presets of the screen on show, by prompt number, so another
// screen's are not to be read.
void Contract::take_usual_conditions(MMD* variety)
{
    if (std::string(ctext(get_screen_name(0)).whole()) != kind.screen) return;
    const std::string seed_kind = plain(text_in(variety, rec::variety::kind));
    // With an empty kind usual_for would look for a bare semicolon and take the first choice that
    // has one.
    if (seed_kind.empty()) return;
    for (const u16 condition : {p_.p_PU, p_.p_WE, p_.p_OC, p_.p_IN, p_.p_GE, p_.p_EN, p_.p_OR}) {
        if (!on_screen(condition)) continue;
        const std::string choices(ctext(fdget(pws->screenMMD, rec::screen::preset, condition)).line());
        if (const std::string usual = usual_for(seed_kind, choices); !usual.empty()) set(condition, usual.c_str());
    }
}

void Contract::enter_variety()
{
    if (enters_nothing(pws) || change_refused(*this)) return;
    if (const Record variety = seed::enter_variety(pws, p_.p_VA)) take_usual_conditions(variety);
}

// ---- Whom it serves

void Contract::enter_customer_contract()
{
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE || change_refused(*this)) return;
    const u16 line = pws->G_fldlin;
    const std::string typed(ctext(pws->G_kout).line());
    const DMA found = typed.empty() ? 0 : find_text(dbcur, gbl->scontix1[dbcur], typed.c_str());
    // The link is written even when nothing was found, so a mistyped number does not keep the
    // former contract behind it. An emptied line clears it without a message.
    rlput(nullptr, p_.p_CC, line, found);
    if (found || typed.empty()) return;
    message(MSGF_TIMED, "Contract not found");
    go_to(pws, p_.p_CC, line);
}

// ---- Crops

bool Contract::is_of_other_grower(MMD* crop)
{
    // More than a question: a contract without a grower takes the crop's grower, with address and
    // marks, and the answer is then no. If the contract has one and the crop none, the two differ
    // and the answer is yes.
    const DMA his = rlget(crop, rc::grower, 1), ours = rlget(nullptr, p_.p_NM, 1);
    if (ours || !his) return his != ours;
    const Record name(rcredf(dbcur, his, rec::name::file));
    if (name) bring_name(p_.p_NM, 1, name, rec::name::vendor);
    take_grower(1, his, 0);
    return false;
}

// Lines that grow under no contract yet can come under this one.
std::vector<seed::Season> Contract::seasons_of(MMD* crop) const
{
    std::vector<seed::Season> own = seed::seasons_with(seed::seasons_of_crop(crop), own_.address);
    return own.empty() ? seed::seasons_with(seed::seasons_of_crop(crop), 0) : own;
}

std::string Contract::brought(const seed::Season& season, const Measure& in) const
{
    // Acres and rate are both held in hundredths, so their product is already a quantity in
    // ten-thousandths: 40 acres are 4000, and at a rate of 12, held as 1200, they make 4800000,
    // which is 480. Nothing brought gives an empty text and not a zero.
    const i64 comes = counted_in({rlget(nullptr, p_.p_VA, 1), 0}, season.acres * season.rate, {'L'}, in);
    return comes ? trade::quantity_text(comes) : "";
}

// Tells a quantity worked out from the crop from one that was agreed, by comparing the text with
// what brought would write for the line's year. A year that the crop does not have gives false.
bool Contract::says_brought(const std::vector<seed::Season>& sown, u16 line, const Measure& in) const
{
    const auto its = std::ranges::find(sown, u16(sbtol(text_of(p_.p_YR, line))), &seed::Season::year);
    return its != sown.end() && text_in(nullptr, p_.p_QN, line) == brought(*its, in);
}

// What the former crop was to bring goes with it. Another quantity was agreed, and stays.
void Contract::take_seasons(MMD* crop, u16 line, DMA former)
{
    const Record left(rcredf(dbcur, former, rc::file));
    const std::vector<seed::Season> before = left ? seed::seasons_of_crop(left) : std::vector<seed::Season>();
    const std::vector<seed::Season> taken = seasons_of(crop);
    const DMA address = crop->MMD_RCD->RCD_mlDMA;
    for (const seed::Season& season : taken) {
        // This has to come before the year is overwritten, since says_brought looks up the former
        // crop's season by the year still on the line. If that crop brought 480 and 480 stands
        // there untyped, it is cleared and the new crop's quantity proposed; 500 would stay.
        if (!was_typed(p_.p_QN, line) && says_brought(before, line, agreed_in(line))) set_line(p_.p_QN, line, "");
        set_link(p_.p_CR, line, fdget(crop, rc::number, 1), address);
        set_line(p_.p_YR, line, std::to_string(season.year).c_str());
        // From hundredths to the ten-thousandths of a quantity: 40 acres go from 4000 to 400000.
        set_line(p_.p_AC, line, trade::quantity_text(season.acres * 100).c_str());
        const std::string comes = brought(season, agreed_in(line));
        if (!comes.empty() && !was_typed(p_.p_QN, line)) propose(p_.p_QN, line, comes.c_str());
        ++line;
    }
    if (is_blank(text_of(p_.p_FS)) && !taken.empty()) set(p_.p_FS, std::to_string(taken.front().year).c_str());
}

// What a crop brings is as much seed in another unit, or in other bags. Seasons that say none have that of the first one.
void Contract::enter_measure()
{
    if (pws->G_action == EXIT_DELETE_LINE || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, own = column == p_.p_UM ? pws->G_fldlin : u16(1);
    const std::string typed = text_in(nullptr, column, own);
    std::vector<Measure> before;
    // agreed_in reads the screen, so the old text is put back for as long as it takes to note the
    // former measure of each season. All lines are noted because a change on the first also
    // reaches those that say none of their own.
    set_line(column, own, pws->G_old_kout);
    for (u16 line = 1, last = seasons(); line <= last; ++line) before.push_back(agreed_in(line));
    set_line(column, own, typed.c_str());
    for (u16 line = 1; line <= before.size(); ++line) {
        const Record crop(rcredf(dbcur, rlget(nullptr, p_.p_CR, line), rc::file));
        const std::vector<seed::Season> sown = crop ? seasons_of(crop) : std::vector<seed::Season>();
        const Measure& was = before[line - 1u];
        seed::follow_measure(*this, {rlget(nullptr, p_.p_VA, 1), 0}, std::array{p_.p_QN}, line,
                             says_brought(sown, line, was), was, agreed_in(line));
    }
}

trade::PartyHeads Contract::said_by(MMD* crop) const
{
    // Used both to fill the headings and to recognise them when the crop leaves, so a heading
    // added here is handled both ways. Without land there is just p_SN.
    trade::PartyHeads all{{p_.p_SN, text_in(crop, rc::t_23)}};
    if (const Record land = linked(dbcur, crop, rc::land); land)
        all.insert(all.end(), {{p_.p_FD, text_in(land, rec::land::number)},
                               {p_.p_LO, text_in(land, rec::land::location)},
                               {p_.p_CY, text_in(land, rec::land::t_cy)}});
    return all;
}

void Contract::take_what_is_empty(MMD* crop, u16 line)
{
    // Hides the propose of document within this method: it fills a blank prompt directly and
    // leaves any other text alone.
    const auto propose = [](u16 prompt_number, u16 at, const std::string& text) {
        if (on_screen(prompt_number) && is_blank(text_of(prompt_number, at)) && !text.empty())
            set_line(prompt_number, at, text.c_str());
    };
    if (const Record man = linked(dbcur, crop, rc::field_man); man && !rlget(nullptr, p_.p_FM, 0))
        set_name(p_.p_FM, 0, man);
    if (const Record variety = linked(dbcur, crop, rc::variety); variety && !rlget(nullptr, p_.p_VA, 1))
        seed::show_variety(p_.p_VA, variety);
    for (const trade::PartyHead& head : said_by(crop)) propose(head.prompt, 1, head.text);
    propose(p_.p_FD, line, text_in(crop, rc::t_14));
}

// The wrong crop stood there: where that grows goes with it. The heading is about the first one.
void Contract::leave_crop(DMA address, u16 line) const
{
    const Record crop(rcredf(dbcur, address, rc::file));
    for (u16 above = 1; above < line; ++above)
        if (rlget(nullptr, p_.p_CR, above)) return;
    if (!crop) return;
    trade::PartyHeads said = said_by(crop);
    // p_FM is not in said_by, because take_what_is_empty fills it as a link, so it is added here.
    said.push_back(trade::head_name(dbcur, p_.p_FM, crop, rc::field_man));
    trade::leave_heads(*this, said);
}

// After a number was typed ("FROMCROP"), or the crop's own screen has handed it back.
void Contract::enter_crop()
{
    const bool is_typed = std::string(ctext(pws->G_arg).whole()) == "FROMCROP";
    if (!is_typed && gbl->G_rcusr1 != HAND_CROP) return;
    if (is_typed && (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE)) return void(begin_change(*this));
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    // The crop's screen has left its number in the column, while the code below reads G_kout, as
    // after typing.
    if (!is_typed) cpn(text_of(column, line), pws->G_kout, 2049);
    gbl->G_rcusr1 = 0;
    if (change_refused(*this)) return;
    using Lookup = DMA(u32 flags, DMA grower, DMA variety, u16 crop_year);
    // Found by name at run time, so the cast is not checked: Lookup has to match what plantings
    // exports. If it is not found, the method ends with the link cleared.
    const auto getcrop = reinterpret_cast<Lookup*>(krt_find("plantings", "getcrop"));
    take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    // Must be read before the link is cleared; both leave_crop and take_seasons need to know which
    // crop stood here.
    const DMA before = link_left(*this);
    rlput(nullptr, column, line, 0);
    if (typed.empty() || !getcrop) return;
    const DMA found = getcrop(0, rlget(nullptr, p_.p_NM, 1), rlget(nullptr, p_.p_VA, 1), u16(sbtol(text_of(p_.p_FS))));
    const Record crop(rcredf(dbcur, found, rc::file));
    if (!crop) return;
    set_link(column, line, fdget(crop, rc::number, 1), found);
    // The former crop's headings go first, because take_what_is_empty fills only blanks and would
    // leave the old land standing. The same crop entered again keeps them.
    if (before != found) leave_crop(before, line);
    if (is_of_other_grower(crop) && user_agrees("Does this contract have sub-contract growers"))
        set(p_.p_ST, flagtb(btflag(text_of(p_.p_ST)) | pc::f_growers));
    take_what_is_empty(crop, line);
    take_seasons(crop, line, before);
}

}  // namespace cropdeals
