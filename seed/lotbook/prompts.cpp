// Names, contracts, prices, marks, comments and photos.
#include "lotbook.h"
#include "../../trade/seed/varieties.h"
#include "../../document/attachments.h"
#include "../../document/enlarged.h"
#include "../../document/history.h"
#include "../../trade/pricing.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/seed_po.h"

using namespace document;

namespace lotbook
{

namespace rl = rec::lot;

// ---- Names, contracts, references

void Lot::enter_name()
{
    if (leads_elsewhere(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt;
    const u16 role = column == p_.p_SO ? 2 : column == p_.p_OW ? 1 : 0;  // bought from a vendor, owned by a customer
    DMA name;
    if (document::enter_name(pws, LK_EMPTY_OK, role, name) == Entry::only_looked || column == p_.p_C3) return;
    // With no name chosen the record is null and the text is emptied. The full name goes to the
    // prompt numbered one above the column, so the number after p_SO and after p_OW has to stay
    // the place for that text.
    const Record record(name ? rcredf(dbcur, name, gbl->namefile[dbcur]) : nullptr);
    set(u16(column + 1), record ? ctext(fdget(record, rec::name::full_name, 1)) : "");
}

// p_GCT is looked up among grower contracts and keeps a link on its line; another column is looked
// up among perennial contracts, where bad_contract remembers the outcome. A mismatch with the lot
// or its variety is told, but stops nothing.
void Lot::enter_contract()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    uchar number[100];
    rmvwhite(cpn(pws->G_kout, number, 99));
    if (column == p_.p_GCT) {
        const DMA found = find_text(dbcur, gbl->poix1[dbcur], number);
        const Record contract(found ? rcred(dbcur, found) : nullptr);
        if (number[0] && !contract) message(MSGF_NOTE | MSGF_LOG, "Grower contract not found");
        if (contract && own_.address && !names(contract, rec::seed_po::lot, own_.address))
            message(MSGF_TIMED, "This lot isn't on the contract");
        return rlput(nullptr, column, line, found);
    }
    const DMA found = find_text(dbcur, gbl->pcontix1[dbcur], number);
    own_.bad_contract = number[0] && !found ? column : u16(0);
    if (own_.bad_contract) message(MSGF_NOTE | MSGF_LOG, "Perennial contract not found");
    const Record contract(found ? rcred(dbcur, found) : nullptr);
    if (contract && !seed::is_same_variety(dbcur, rlget(contract, rec::pcontract::variety, 1), variety()))
        message(MSGF_TIMED, "Lot variety doesn't match perennial contract variety");
}

bool names(MMD* record, u16 relation, DMA link)
{
    for (u16 line = 1; line <= rllin(record, relation); ++line)
        if (rlget(record, relation, line) == link) return true;
    return false;
}

// "DO/P8001" leads to that process.
void Lot::enter_reference()
{
    const u16 line = pws->G_fldlin;
    if (leads_elsewhere(pws) || rlget(nullptr, p_.p_RE, line) || is_blank(text_of(p_.p_RE, line))) return;
    // For a lot on file, the link on the same line of its stored history comes first; the text is
    // searched just when there is none.
    DMA document = own_.record ? rlget(own_.record, rl::history, line) : 0;
    if (!document) {
        const std::string text(ctext(text_of(p_.p_RE, line)).line());
        // In "DO/P8001" the slash is at 2, so the search is for what starts at 3, "P8001". Without
        // a slash, npos + 1 wraps to 0 and the whole text is searched.
        document = find_text(dbcur, gbl->procix1[dbcur], text.substr(text.find('/') + 1).c_str());
    }
    rlput(nullptr, p_.p_RE, line, document);
}

// ---- Prices

// Further lines may say what they take off the first one's price.
void Lot::enter_price()
{
    if (leads_elsewhere(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 line = pws->G_fldlin;
    if (pws->G_prompt == p_.p_PL) return trade::warn_of_price_as_level(p_.p_PL, p_.p_SP, line);
    if (pws->G_prompt == p_.p_PM && !is_blank(text_of(p_.p_PM, line))) {
        if (line == 1) {
            message(MSGF_TIMED, "Can't use a percentage on the first line");
            return set_line(p_.p_PM, 1, "");
        }
        seed::take_off_first(dbcur, as_typed(measure()), {nullptr, p_.p_SP, p_.p_UP}, line, cents_at(p_.p_PM, line));
    }
    StoreBasePrompt(dbcur, 0, p_.p_SP, line);
}

void Lot::enter_money()
{
    if (!change_refused(*this)) StoreBasePrompt(dbcur, 0, pws->G_prompt, pws->G_fldlin);
}

// ---- Marks that a click sets

void Lot::toggle()
{
    const u16 mark = pws->G_last_mouse_prompt, line = std::max<u16>(pws->G_last_mouse_line, 1);
    pws->G_control |= GC_CHANGED;
    if (change_refused(*this)) return;
    // Read before the next step empties the column; read later, a click on a mark that is set
    // would find it blank and set it again instead of clearing it.
    const bool is_set = !is_blank(text_of(mark, line));
    if (mark == p_.p_TG || mark == p_.p_TP) fdput(nullptr, mark, 0, "");  // one test counts
    // These four go between a check mark and blank. The other marks go between signs: "-" becomes
    // "+", and whatever else stands there, blank included, becomes "-".
    if (mark == p_.p_WM || mark == p_.p_TG || mark == p_.p_TP || mark == p_.p_LV)
        set_line(mark, line, is_set ? "" : seed::check_mark);
    else
        set_line(mark, line, text_of(mark, line)[0] == '-' ? "+" : "-");
    if (mark == p_.p_TP) show_details(line);
    prompt(PF_VALUE, mark);
    pws->G_action = EXIT_NONE;
}

// ---- Certificates

void Lot::open_pdf()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column != p_.p_GG && column != p_.p_UG) return;
    // The star key picks a file and writes its name on the line; a search shows the file already
    // named there. Picking nothing leaves the line and the changed flag as they were.
    if (pws->G_action == EXIT_CHAR && pws->G_lastkey == KEY_STAR) {
        const std::string chosen = pick_attachment("PDF");
        if (chosen.empty()) return;
        pws->G_control |= GC_CHANGED;
        if (!change_refused(*this)) set_line(column, line, chosen.c_str());
    } else if (pws->G_action == EXIT_SEARCH && !is_blank(text_of(column, line))) {
        show_attachment(std::string(ctext(text_of(column, line)).line()), true);
    }
}

// ---- Pages

static EnlargedText comments(const Prompts& p) { return {p.p_CO, p.p_BC, comments_page}; }
void Lot::open_comments() { enlarge(*this, comments(p_), own_.comments_from); }
void Lot::close_comments() { put_enlarged(*this, comments(p_), own_.comments_from); }

void Lot::turn_page()
{
    // Both steps come before the page turns: the longer text is put back while comments_from still
    // tells where it was opened, and page(0) still has to answer with the page that is being left.
    if (own_.comments_from) close_comments();
    if (page(0) == photo_page && own_.photos.page) photos().leave();
    document::turn_page(last_page);
}

Photos Lot::photos()
{
    return {*this,
            own_.photos,
            {.page = photo_page,
             .paths = p_.p_GP,
             .first = p_.p_X1,
             .large = p_.p_X2,
             .beside = p_.p_X3,
             .first_beside = 1,
             .most = 14,
             .printer = p_.p_POUND,
             .form = "lot_pix",
             .menu = "HOTLOT_MENU",
             .icon = "pdf_icon.jpg"}};
}

// The form runs in a workspace of its own, opened from that of the lot.
static const PWS* screen_of_form()
{
    // Goes up from the form's workspace through its parents to the first with a lot screen. Null
    // if there is none, or if that screen isn't showing the photo prompt, so both callers check
    // for it.
    const PWS* pws = krt_pws();
    while (pws && !pws->Lotbook) pws = pws->parentPWS;
    return pws && on_screen(pws->Lotbook->pmt.p_GP) ? pws : nullptr;
}

uchar* print_lotpix(uchar* out, uchar* size, uchar* work)
{
    const PWS* const pws = screen_of_form();
    out[0] = 0;
    if (!pws) return out;
    const u16 line = std::max<u16>(pws->Lotbook->photos.enlarged, 1);
    return print_photo(std::string(ctext(fdget(pws->screenRCD, pws->Lotbook->pmt.p_GP, line)).line()), out, size, work);
}

const char* lot_on_screen()
{
    const PWS* const pws = screen_of_form();
    const std::string text = pws ? lot_text(pws->G_dbapl, pws->Lotbook->address) : "";
    return reinterpret_cast<const char*>(cpn(text.c_str(), krt_result_text(), 99));
}

void ShowPix(ctext path, u16 prompt_number, u16 no_viewer)
{
    const LotbookStatic* const block = Lot::started();
    if (!block || block->screen != krt_pws()) return;
    const std::string file(path.line());
    const bool is_pdf = srhsn(file.c_str(), ".PDF");
    // A PDF for the large frame opens as an attachment, unless the caller sets no_viewer; in the
    // other cases the file is placed at the prompt.
    if (prompt_number == block->pmt.p_X2 && is_pdf && !no_viewer) return show_attachment(file);
    Lot(krt_pws()).photos().place(file, prompt_number);
}

}  // namespace lotbook
