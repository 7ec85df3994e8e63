// A scanner types what it reads, behind a character that begins every code. Wherever the cursor stands, the code
// belongs to the next item; the same thing again is one more of it.
#include "bloominvoice.h"
#include "print.h"
#include "rec/screen.h"
#include "waiting_events.h"

using namespace trade;

namespace bloominvoice
{

void Invoice::listen_for_scanner()
{
    const char lead = scan_lead_of(pws->ptrs);
    if (!lead) return;
    pws->ptrs->scanned_column = own_.pos_mode ? p_.p_IN : u16(0);
    const auto listen = [&](u16 prompt_number) {
        std::string ends = text_in(pws->screenMMD, rec::screen::exits, prompt_number);
        if (ends.find(lead) == ends.npos)
            fdput(pws->screenMMD, rec::screen::exits, prompt_number, (lead + ends).c_str());
    };
    for (u16 column = p_.p_QO; column <= p_.p_TX; ++column) listen(column);
    // Where amounts are typed, a code of digits would be one, and elsewhere the goods would go unpaid. Only a card has
    // the same character on it.
    for (const u16 prompt_number : {p_.p_NM, p_.p_NO, p_.p_DT, p_.p_TE, p_.p_BY, p_.p_DI, p_.p_TA, p_.p_CA, p_.p_PD,
                                    p_.p_XR, p_.p_SO, p_.p_PO, p_.p_ST, p_.p_SM, p_.p_TR, p_.p_SV, p_.p_GT, p_.p_TC,
                                    p_.p_CC, p_.p_TN, p_.p_FL, p_.p_BN, p_.p_EX, p_.p_CV, p_.p_OO, p_.p_OD, p_.p_CB})
        if (on_screen(prompt_number)) listen(prompt_number);
}

// The field editor has put the lead in front of a code that came without, and given the field back what it held.
bool Invoice::hears_scanner() const
{
    const char lead = scan_lead_of(pws->ptrs);
    return lead && pws->G_action == EXIT_CHAR && pws->G_lastkey == u8(lead);
}

// A list, a question or another screen that this calls up would take the code for its answer: it waits, also until
// somebody has read that his entry was refused. False = it was.
bool Invoice::enter_before_scan(const std::function<void()>& enter)
{
    const u16 at = pws->G_prompt;
    const std::string typed(ctext(pws->G_kout).line());
    const std::vector<InputEvent> code = rest_of_code(pws);
    prompt(PF_VALUE, at);  // without the code
    pws->G_control &= ~GC_STAY;
    enter();
    const bool stays = pws->G_control & GC_STAY && pws->G_prompt == at && (at < p_.p_QO || at > p_.p_TX);
    const bool is_refused = !typed.empty() && (stays || (own_.bad_account && own_.ba_field == at));
    if (is_refused) message(MSGF_NOTE | MSGF_ATTENTION, ("Not entered: " + typed).c_str());
    put_in_front(pws, code);
    return !is_refused;
}

// Who scans before he has said anything sells for cash. An invoice on which somebody was to be named asks for him when it
// is filed: it would be paid in full.
void Invoice::begin_scan(bool has_said_all)
{
    if (change_refused(*this)) return;
    const bool is_for_anyone = own_.pos_mode || (has_said_all && !own_.cash_only && !lines());
    if (is_for_anyone && !own_.record && !rlget(nullptr, p_.p_NM, 0) && is_blank(text_of(p_.p_OO))) {
        sell_to_anyone();
        sell_for_cash();
    }
    own_.scanning = 1;
    go_to_next_item();
}

// The line under the cursor may have only how many.
void Invoice::go_to_next_item()
{
    const u16 line = pws->G_fldlin, next = u16(lines() + 1);
    const bool waits_for_item = pws->G_prompt >= p_.p_QO && pws->G_prompt <= p_.p_TX && line < next &&
                                is_blank(text_of(p_.p_IN, line)) && is_blank(text_of(p_.p_DS, line));
    go_to(pws, p_.p_IN, waits_for_item ? line : next);
}

static bool asks_price(MMD* item) { return item && fixget<u16>(item, rec::inv::flags) & rec::inv::f_ask_price; }

// The same from another lot or place is something else, and each gift certificate has its own amount.
bool Invoice::was_sold_before(u16 line)
{
    const auto is_plain = [this](u16 n) {
        return !rlget(nullptr, u16(p_.p_IN + 1), n) && is_blank(text_of(p_.p_KT, n)) &&
               (!on_screen(p_.p_DP) || !cents_at(p_.p_DP, n));
    };
    const auto links = [this](u16 n) {
        const Goods goods = linked_goods(p_.p_IN, n);
        return std::array{goods.item, goods.lot, goods.place};
    };
    if (const Record item = item_at(line); !item || is_certificate(item) || asks_price(item)) return false;
    for (u16 n = 1; n < line; ++n) {
        if (links(n) != links(line) || !is_plain(n) || !is_plain(line)) continue;
        set_line(p_.p_ND, n, quantity_text(counted(n) + one_piece).c_str());
        take_counted(n);
        count_scanned(n);
        empty_line(line);
        return true;
    }
    return false;
}

void Invoice::count_scanned(u16 line)
{
    if (own_.pos_mode)
        take_discount(p_.p_ND, line);
    else
        show_amount(line);
    till.show_line_on_pole(line);
}

// A list or a question would take the next code for its answer. What is unknown stays there, and is not filed.
void Invoice::look_up_scanned(u16 line, u32 flags)
{
    const std::string code(ctext(pws->G_kout).line());
    {
        const WithBits asks_nothing(pws->G_6control, GC6_NO_ASKING);
        PricedLines::enter_item(flags | LK_NO_LIST);
    }
    const bool may_name_it = code.find('.') == code.npos || holds(rights::parts, RIGHT_USE);  // else he was told so
    if (!code.empty() && may_name_it && !rlget(nullptr, p_.p_IN, line))
        message(MSGF_ATTENTION | MSGF_TIMED, ("Item not found: " + code).c_str());
}

void Invoice::take_scanned(u16 line)
{
    own_.scanning = 0;
    if (!rlget(nullptr, p_.p_IN, line)) return;
    const bool is_new = is_blank(text_of(p_.p_ND, line));
    const bool is_another = !is_new || !was_sold_before(line);
    if (is_new && is_another)
        for (const u16 column : {p_.p_QO, p_.p_ND}) set_line(column, line, "1");
    if (is_another && (give_general_discount(line) || is_new)) count_scanned(line);
    show_total();
    if (!is_another)
        go_to(pws, p_.p_IN, line);
    else if (pws->G_action == EXIT_ENTER && lacks(item_at(line), line) == p_.p_UP)
        go_to(pws, p_.p_UP, line);
    else if (pws->G_action == EXIT_ENTER && price_at(line))
        go_to(pws, p_.p_IN, u16(lines() + 1));
}

}  // namespace bloominvoice
