// Prompts of the customer screen that do more than take a text: special prices, the location, credit documents.
#include "custledger.h"
#include "../../document/attachments.h"
#include "../../trade/goods.h"
#include "../../trade/party_heads.h"
#include "../../trade/sales_terms.h"
#include "rec/gl.h"
#include "rec/inv.h"

using namespace trade;

namespace
{

uchar kind_at(const ars_pmt& pmt, u16 line) { return text_of(pmt.p_TY, line)[0]; }

std::string number_of(u16 dbcur, DMA address)
{
    const Record record(rcred(dbcur, address));
    return record ? std::string(ctext(fdget(record, 1, 1)).line()) : "";
}

void describe(const ars_pmt& pmt, u16 line, ctext text)
{
    uchar shown[100];
    set_line(pmt.p_DE, line, cpn(text, shown, 99));
}

}  // namespace

// Of two prices for the same the first one is charged, also when the new one was typed below it.
void Customer::tell_earlier_price(u16 line)
{
    const auto about = [this](u16 at) {
        const uchar kind = kind_at(p_, at);
        return std::tuple(is_code(kind) ? kind : uchar('I'), text_in(nullptr, p_.p_IN, at));
    };
    u16 first = 1;
    while (first < line && about(first) != about(line)) ++first;
    if (first == line) return;
    const std::string told = text_in(nullptr, p_.p_IN, line) + " has a price on line " + std::to_string(first) +
                             " already. That one counts: correct it there.";
    message(MSGF_TIMED, told.c_str());
}

void Customer::enter_special_price()
{
    const u16 line = pws->G_fldlin;
    if (change_refused(*this)) return;
    const uchar kind = kind_at(p_, line);
    if (is_code(kind)) {
        describe(p_, line, code_text(kind, pws->G_kout).c_str());
        if (pws->G_kout[0]) tell_earlier_price(line);
        return;
    }
    if (goes_back(pws)) return;
    Goods goods;
    Record item;
    const Entry entry = enter_item(pws, LK_EMPTY_OK | LK_NO_RULES, 0, goods, item);
    if (entry == Entry::only_looked) return;
    if (!item) set_line(p_.p_IN, line, "");  // a text that names no item would be filed as a category
    describe(p_, line, item ? ctext(fdget(item, rec::inv::description, 1)) : "");
    if (item) tell_earlier_price(line);
}

void Customer::enter_price_level()
{
    uchar code[40];
    cpn(text_of(p_.p_PX, pws->G_fldlin), code, 39);
    const Record item(rcred(pws->G_dbapl, rlget(nullptr, p_.p_IN, pws->G_fldlin)));
    if (!code[0] || !item) return;
    const u16 lines = fdlin(item, rec::inv::price_level);
    u16 line = 1;
    while (line <= lines && cmpb(fdget(item, rec::inv::price_level, line), code) != 0) ++line;
    if (line > lines) {
        message(MSGF_TIMED, "That price code not found.");
        return;
    }
    uchar amount[20], text[80] = {};
    rmvled(using_(19, "$$###,###,###^####", amount, fdget(item, rec::inv::price, line), nullptr));
    cpcat(79, text, "Current price for code ", code, " is ", amount, nullptr);
    errmsg(MSGF_BOX_STAYS, text);
}

// A location is typed without the "." that names it as part of an item.
void Customer::enter_location()
{
    if (change_refused(*this)) return;
    const bool looks = only_looks(pws);
    const DMA place_before = rlget(nullptr, p_.p_LO, 0);
    const bool named = pws->G_kout[0] || pws->G_lastkey == KEY_STAR;
    if (named && pws->G_kout[0] != '.') cpn(insert(pws->G_kout, '.', 0), pws->G_kout, 2049);
    DMA item = 0, serial = 0, lot = 0, place = 0;
    {
        const WithBits locations(pws->G_4control, GC4_LOCATION_ONLY);
        pws->l_flag |= ED_TOUCHED;
        getinv(LK_ALONE | LK_NO_RULES | LK_EMPTY_OK, &item, &serial, &lot, &place, nullptr);
    }
    if (!place && looks) {
        set(p_.p_LO, number_of(pws->G_dbapl, place_before).c_str());
        return;
    }
    if (!place) hold_refused_entry(pws);
    uchar text[100];
    cpn(text_of(p_.p_LO), text, 99);
    if (text[0] == '.') set(p_.p_LO, scrnch(text, 1));
    if (!place && pws->G_control & GC_STAY) {  // a text without a location would be filed as none
        const std::string typed = reinterpret_cast<const char*>(text);
        set(p_.p_LO, "");
        if (holds(rights::parts, RIGHT_USE)) message(MSGF_TIMED, (typed + " is not a location").c_str());
    }
    rlput(nullptr, p_.p_LO, 0, place);
}

void Customer::open_item()
{
    const uchar* const kind = text_of(p_.p_TY, pws->G_fldlin);
    if (kind[0] == 'I' || is_blank(kind)) shelp_inv();
}

// ---- Credit documents

void Customer::open_document()
{
    const bool on_list = pws->G_prompt == p_.p_PDF || pws->G_mouse_prompt == p_.p_PDF;
    if (on_list && pws->G_action == EXIT_CHAR && pws->G_lastkey == KEY_STAR) {
        // Into its own line: an added one would move the files below away from their documents.
        if (const std::string chosen = pick_attachment("PDF"); !chosen.empty())
            set_line(p_.p_PDF, pws->G_fldlin, chosen.c_str());
        pws->G_control |= GC_STAY;
        return;
    }
    if (pws->G_prompt != p_.p_PDF || pws->G_action != EXIT_SEARCH) return;
    const std::string typed(ctext(text_of(p_.p_PDF, pws->G_fldlin)).line());
    if (!typed.empty()) show_attachment(typed, true);
}

void Customer::enter_terms()
{
    if (enters_terms(*this, p_.p_TR) || is_looked_for(*this)) enter_agreed_terms(p_.p_TR);
}

// All his invoices follow it: elsewhere they are missing in his balance, and on statements.
const char* Customer::wrong_type(u16 prompt_number, u32 type) const
{
    return prompt_number == p_.p_AR && !(type & rec::gl::f_receivable) ? "Account is not accounts receivable" : nullptr;
}

void Customer::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_SM || prompt_number == p_.p_SH) enter_name_link(*this);
    if (prompt_number == p_.p_GL || prompt_number == p_.p_AR || prompt_number == p_.p_TA)
        document::enter_account(*this);
}
