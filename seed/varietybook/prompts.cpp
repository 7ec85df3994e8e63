// What is typed on a variety: its number, other varieties that belong to it, prices, discounts and comments.
#include "varietybook.h"
#include <atomic>
#include "../../document/history.h"
#include "../../trade/pricing.h"
#include "../../trade/seed/codes.h"
#include "../../trade/seed/varieties.h"
#include "screen.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

// The two entry methods read the prompt from pws and serve several fields, so this decides just
// which of them is meant. On other prompts nothing happens.
void Variety::look_up(u16 prompt)
{
    if (prompt == at_master || prompt == at_related || prompt == at_parts1 || prompt == at_parts2) enter_seed();
    if (prompt == at_account1 || prompt == at_account2 || prompt == at_account3) enter_account();
}

// ---- Which variety

// "*" lists them, old ones too. The one that is chosen takes the place of what the screen shows.
bool Variety::picks_other()
{
    // Asked for by the star key, or by a "*" or "?" anywhere in what was typed. True tells the
    // caller that the entry is dealt with, also when the user chose nothing.
    const bool is_asked = (pws->G_action == EXIT_CHAR && pws->G_lastkey == KEY_STAR) ||
                          ctext(pws->G_kout).line().find_first_of("*?") != std::string_view::npos;
    if (!is_asked) return false;
    const u16 prompt = pws->G_prompt;
    // What stood before is kept here, since the star is no number and must not stay in the field.
    const std::string stood(ctext(pws->G_old_kout).line());
    DMA chosen = 0;
    {
        // The braces end the scope of this bit: old ones are to be shown in this one list and not
        // in later ones.
        const WithBits old_ones(pws->G_1control, GC1_SHOW_DORMANT);
        getvarietybook(LK_ALONE | LK_KEEP_TEXT | LK_NO_BOX | LK_EMPTY_OK, &chosen, nullptr, "", 0, 0, nullptr);
    }
    // Without the two bits the field counts as untouched when its former text is put back.
    pws->G_control &= ~(GC_CHANGED | GC_STAY);
    set(prompt, stood.c_str());
    if (!chosen || chosen == own_.address) return true;
    // Other entries on the screen would be lost by opening another variety, so the user has to
    // give them up first.
    if (something_typed(*this, prompt) && !user_abandons()) return true;
    open(*this, chosen);
    return true;
}

// Who typed a beginning and meant one of those learns how to get at them.
static void tell_how_to_list(u16 dbcur, const std::string& typed)
{
    const std::string beginning = typed + "*";
    // Tries one index after the other and speaks once, at the first that has something with this
    // beginning. An index that isn't there is passed over.
    for (MMD* const index : {gbl->invix3[dbcur], gbl->invix2[dbcur]}) {
        WILD like{};
        like.index = index;
        cpn(beginning.c_str(), like.key, 99);
        if (!index || !idxwld(dbcur, &like)) continue;
        return void(message(MSGF_TIMED, (typed + " is a new number. " + beginning + " lists what begins so.").c_str()));
    }
}

void Variety::enter_number()
{
    // The order matters: an entry that leads elsewhere or is a search must not be taken for a
    // number, and a pick from the list leaves nothing more to do here.
    if (leads_elsewhere(pws) || is_looked_for(*this) || picks_other()) return;
    const std::string typed(ctext(pws->G_kout).line());
    if (typed.find('.') != typed.npos) return void(message(MSGF_NOTE, "Decimal is not allowed in inventory number"));
    // Has to be found out before the call below, which may change own_. It is true when a variety
    // that is on file gets a number that is not yet taken.
    const bool is_new_number = !typed.empty() && own_.record && !numbered(pws->G_kout);
    document::enter_number(*this);
    if (is_new_number && !change_refused(*this)) seed::tell_number_changes();
    // Still without a record, the typed text was a new number. The hint comes as long as nothing
    // else is typed, for then the user may have meant a search.
    if (!typed.empty() && !own_.record && !something_typed(*this, at_number)) tell_how_to_list(dbcur, typed);
}

void Variety::enter_description()
{
    // Nothing follows here, so it makes no difference whether a variety was picked.
    if (!leads_elsewhere(pws) && !is_looked_for(*this)) picks_other();
}

// The master, and what else belongs to it. Names stand beside most of them.
void Variety::enter_seed()
{
    // One method for four fields. The prompt after each of them, except the master, takes the name
    // of the chosen variety, and for the two parts lists the relation with that same number takes
    // the lot.
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin;
    const bool has_lot = prompt == at_parts1 || prompt == at_parts2;
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    DMA variety = 0, lot = 0;
    const auto look_up = [&] {
        const WithBits old_ones(pws->G_1control, GC1_SHOW_DORMANT);
        // A lot is asked for just where there is a place to keep it.
        return getvarietybook(LK_EMPTY_OK | LK_NO_BOX, &variety, has_lot ? &lot : nullptr, "", 0, 0, nullptr);
    };
    const Entry entry = enter_linked(pws, look_up, variety);
    // Looking without choosing must leave link and name as they are.
    if (entry == Entry::only_looked) return;
    const Record other(rcredf(dbcur, variety, file()));
    if (prompt == at_master) {
        uchar codes[500];
        // Once the master is taken away the variety is no substitute any more, so its code ALI
        // goes too.
        if (entry == Entry::none && ClearFlagString(cpn(text_of(at_codes), codes, 499), "ALI")) set(at_codes, codes);
        const bool is_other_name = other && rlget(other, rv::master, 1);
        // Masters are kept one level deep. If B has A as its master, C can't name B but has to
        // name A; nor can a variety name itself.
        if (!variety || (variety != own_.address && !is_other_name)) return;
        set_link(at_master, 0, "", 0);
        go_to(pws, at_master);
        message(MSGF_NOTE, is_other_name ? "This variety is a substitute itself. Name its master."
                                         : "A variety can't be its own substitute.");
        return;
    }
    // Written even when the variety was emptied: lot is 0 then and the name becomes empty, so
    // nothing of the former one stays beside the field.
    if (has_lot) rlput(nullptr, u16(prompt + 1), line, lot);
    set_line(u16(prompt + 1), line, other ? ctext(fdget(other, rv::name, 1)) : "");
}

// ---- Prices

// What was counted before the first lot came, or sold without one, can still be put right.
bool Variety::may_type_on_hand(MMD* record) const
{
    return !has_lots(dbcur, record->MMD_RCD->RCD_mlDMA) || in_no_lot(dbcur, record);
}

void Variety::enter_on_hand()
{
    // A variety that is not on file yet has no lots, so its quantity may be typed freely.
    if (leads_elsewhere(pws) || is_looked_for(*this) || !own_.record) return;
    // The quantity can be typed where the stock is this variety's own and no lot accounts for all
    // of it. Otherwise the old figure is put back and the entry forgotten.
    if (stock() == own_.address && may_type_on_hand(own_.record)) return;
    pws->G_control &= ~GC_CHANGED;
    set(at_on_hand, pws->G_old_kout);
    message(MSGF_TIMED, "What is on hand follows from the lots. Change it there.");
}

// Who thinks in bags has typed what a bag costs: each sale would take only a pound.
void Variety::tell_what_is_priced(u16 line) const
{
    const std::string bag = text_in(nullptr, at_package), unit = text_in(nullptr, at_unit);
    // A blank unit means pounds, like L. The hint needs a named bag, no unit beside the price and
    // a price other than zero; a price that says what it is for needs no hint.
    const bool is_by_pound = unit.empty() || unit == "L";
    if (!is_by_pound || bag.empty() || !is_blank(text_of(at_price_unit, line)) || !cents_at(at_price, line)) return;
    message(MSGF_TIMED, ("This is for a pound. With U beside it, it is for a bag of " + bag + ".").c_str());
}

// A price is typed, or follows from the first one.
void Variety::enter_price()
{
    if (pws->G_prompt == at_on_hand) return enter_on_hand();
    if (leads_elsewhere(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin;
    // A level and a percentage have their own ways out of here; the other prompts are stored as
    // typed by StoreBasePrompt.
    if (prompt == at_price_level) return trade::warn_of_price_as_level(at_price_level, at_price, line);
    if (prompt == at_price) tell_what_is_priced(line);
    if (prompt != at_price_percent) return StoreBasePrompt(dbcur, 0, prompt, line);
    if (is_blank(text_of(prompt, line))) return;
    // The percentage is taken from the price on the first line, so that line has nothing to count
    // from.
    if (line == 1) {
        set_line(prompt, 1, "");
        message(MSGF_TIMED, "Can't use a percentage on the first line");
        return;
    }
    seed::take_off_first(dbcur, as_counted_now(), {nullptr, at_price, at_price_unit}, line, cents_at(prompt, line));
    // The price follows from the percentage and was not typed, so it is stored here under its own
    // prompt, as a typed one would be.
    StoreBasePrompt(dbcur, 0, at_price, line);
}

void Variety::store_currency()
{
    if (!change_refused(*this)) StoreBasePrompt(dbcur, 0, pws->G_prompt, pws->G_fldlin);
}

void Variety::toggle_check()
{
    if (pws->G_prompt != at_price_check) return;
    const u16 line = pws->G_fldlin;
    // A click types nothing, so the field is marked as changed by hand before change_refused is
    // asked, and the mark is taken off again once the new value stands.
    pws->G_control |= GC_CHANGED;
    if (change_refused(*this)) return;
    set_line(at_price_check, line, is_blank(text_of(at_price_check, line)) ? seed::check_mark : "");
    prompt(PF_VALUE, at_price_check);
    pws->G_control &= ~GC_CHANGED;
    go_to(pws, at_price_check, line);  // the field is entered anew, with what stands there now
}

static void copy_columns(MMD* other, std::initializer_list<std::pair<u16, int>> columns)
{
    for (const auto& [prompt, field] : columns) fdput(nullptr, prompt, 0, fdget(other, field, 0));
}

void Variety::copy_discounts(MMD* other)
{
    copy_columns(other, {{at_discount_text, rv::discount_text},
                         {at_discount_number, rv::discount_number},
                         {at_discount_amount, rv::discount_amount}});
    // The columns were copied past the prompts, so each amount still has to go through
    // StoreBasePrompt.
    for (u16 line = 1; line <= fdlin(nullptr, at_discount_amount); ++line)
        if (!is_blank(text_of(at_discount_amount, line))) StoreBasePrompt(dbcur, 0, at_discount_amount, line);
    for (u16 line = 1, last = std::max(rllin(nullptr, at_discount_account), rllin(other, rv::discount_account));
         line <= last; ++line)
        put_account_on(at_discount_account, line,
                       {{rlget(other, rv::discount_account, line)}, rlget(other, rv::discount_account + 1, line)});
}

void Variety::copy_price_lines(MMD* other)
{
    copy_columns(other, {{at_price_percent, rv::price_percent},
                         {at_price_level, rv::price_level},
                         {at_price_check, rv::price_check},
                         {at_price, rv::price},
                         {at_price_unit, rv::price_unit},
                         {at_price_break, rv::price_break}});
    // The price of its bag is none of a pound of this one.
    const Measure in = measure_of({other->MMD_RCD->RCD_mlDMA});
    const std::string package = text_in(nullptr, at_package2);
    // Both count alike when the units are the same and, for bags, the packages too. A blank unit
    // here counts as L, and an empty second package falls back on the first.
    const bool is_packed = is_in_bags(in.unit), is_unit_blank = is_blank(text_of(at_unit)),
               counts_so = in.unit == (is_unit_blank ? uchar('L') : text_of(at_unit)[0]) &&
                           (!is_packed || in.package == (package.empty() ? text_in(nullptr, at_package) : package));
    const std::string unit = seed::price_unit_of(in);
    for (u16 line = 1; line <= fdlin(nullptr, at_price); ++line) {
        if (is_blank(text_of(at_price, line))) continue;
        const std::string named = text_in(nullptr, at_price_unit, line);
        // A price without a unit, or with just the letter of the bag, is meant in the other
        // variety's own measure. Where this one counts differently, that measure is spelled out
        // beside it; a unit of another kind is clear as it stands.
        if (!counts_so && (named.empty() || (is_packed && named[0] == char(in.unit) && named.size() == 1)))
            set_line(at_price_unit, line, unit.c_str());
        StoreBasePrompt(dbcur, 0, at_price, line);
    }
}

// On the first line the number of another variety brings what that one has.
void Variety::copy_prices()
{
    if (pws->G_fldlin != 1 || leads_elsewhere(pws) || is_looked_for(*this)) return;
    uchar number[100];
    ucl(rmvwhite(cpn(pws->G_kout, number, 99)));
    // The number of a substitute leads to its master, since that is the one with prices and
    // discounts.
    const DMA found = number[0] ? seed::master_of(dbcur, find_text(dbcur, index(), number)) : 0;
    const Record other(found != own_.address ? rcredf(dbcur, found, file()) : nullptr);
    if (!other || change_refused(*this)) return;
    const std::string stood(ctext(pws->G_old_kout).line());
    const bool takes_discounts = noyes(MSGF_QUESTION, "Copy discount structure") & 0xFF;
    if (takes_discounts) copy_discounts(other);
    // When both questions are answered with no, the typed text stays as a discount's text. Where
    // discounts were copied, their first line has already replaced it.
    if (!(noyes(MSGF_QUESTION, "Copy price array") & 0xFF)) return;
    copy_price_lines(other);
    if (!takes_discounts) set_line(at_discount_text, 1, stood.c_str());  // the number was no discount
}

// ---- Pages

Photos Variety::photos()
{
    return {*this,
            own_.photos,
            {.page = photo_page,
             .paths = at_photos,
             .first = at_first_photo,
             .large = at_large_photo,
             .beside = at_small_photos,
             .first_beside = 1,
             .most = 15,
             .printer = at_printer,
             .form = "SEED_PIX",
             .menu = "HOTINV_MENU",
             .icon = "pdf_logo.bmp",
             .in_folder = true}};
}

// With its whole path a photo is found on this station only. Told once, behind the choice, where it can be read.
void Variety::enter_photo()
{
    static std::atomic<bool> is_told;
    // Read before enter(), which may change the action.
    const bool picks = pws->G_action == EXIT_CHAR;
    photos().enter();
    // The order of the tests counts: is_told is set just when the message is really due, so a
    // choice made while a folder is set doesn't use it up.
    if (!picks || gbl->photo_folder[0] || is_told.exchange(true)) return;
    message(MSGF_TIMED,
            "You need to set a PHOTO FOLDER.\r"
            "Inventory photos should be placed in a separate folder\r"
            "identified in Preferences with the key \"PHOTO FOLDER\".\r"
            "Then, omit the path and put just the photo file name.");
}

void Variety::turn_page()
{
    // The text in the window has to go back to its own field before the page changes.
    if (own_.comments_open) close_comments();
    constexpr u16 pages = 4;
    document::turn_page(pages);
}

void Variety::open_comments()
{
    // The same call opens and closes. Opening works from the data page, on which at_comments
    // stands.
    if (own_.comments_open) return close_comments();
    if (page(0) != data_page) return;
    own_.comments_open = 1;
    const bool is_there = pws->G_prompt == at_comments;
    const u16 line = is_there ? pws->G_fldlin : u16(1), top = is_there ? get_topline(at_comments) : u16(0);
    const std::string text(ctext(fdget(nullptr, at_comments, 0)).whole());
    fdput(nullptr, at_comments_window, 0, text.c_str());
    hide_prompt(pmt.p_TIME);
    page(comments_page);
    pws->G_fldlin = line;
    if (top) put_topline(at_comments_window, top);
}

void Variety::close_comments()
{
    if (!own_.comments_open) return;
    const Keep no_run(pws->G_lastkey, decltype(pws->G_lastkey)(0));  // the key runs nothing here, what was typed counts
    const std::string text(ctext(fdget(nullptr, at_comments_window, 0)).whole());
    // Text that was merely read begins no change. If begin_change refuses, the field keeps its
    // former text and that of the window is dropped.
    if (text != ctext(fdget(nullptr, at_comments, 0)).whole() && begin_change(*this))
        fdput(nullptr, at_comments, 0, text.c_str());
    show_prompt(pmt.p_TIME);
    page(data_page);
    own_.comments_open = 0;
    pws->G_fldlin = 1;
    put_topline(at_comments_window, 0);
    pws->G_action = EXIT_NONE;
}

// ---- Traits: the zones and fees of the line under the cursor stand in two lists of their own

constexpr char between_parts = '\xFE', between_lines = '\xFD';

// Zones and fees have several lines each but are kept within one line of at_trait_fees. Their line
// sign \xFF is therefore exchanged for \xFD there, and \xFE parts the zones from the fees.
static std::string with_signs(std::string text, char from, char to)
{
    std::replace(text.begin(), text.end(), from, to);
    return text;
}

void Variety::open_trait(u16 line)
{
    own_.trait_line = line;
    const std::string table = text_in(nullptr, at_trait_fees, line);
    // "A\xFDB\xFE5\xFD7" opens as zones A and B with fees 5 and 7. Without a sign the whole text
    // is zones and the fees are empty.
    const size_t sign = table.find(between_parts);
    fdput(nullptr, at_zone1, 0, with_signs(table.substr(0, sign), between_lines, '\xFF').c_str());
    fdput(nullptr, at_zone2, 0,
          sign == table.npos ? "" : with_signs(table.substr(sign + 1), between_lines, '\xFF').c_str());
}

void Variety::enter_trait()
{
    // Up to at_trait_fees the cursor is in the table and its line is opened; beyond it, in one of
    // the two lists, what was typed is written back.
    if (pws->G_prompt <= at_trait_fees) {
        const bool is_deleted = pws->G_action == EXIT_DELETE_LINE;  // the next one takes its place
        if (is_deleted && change_refused(*this)) return;
        const u16 last = std::max<u16>(line_count({at_trait - 1, at_trait + 1}), 1),
                  line = std::min(pws->G_fldlin, last);  // Enter leads on to an empty one
        // The line is still there while its deletion is handled, so the lists are filled from the
        // one after it. trait_line then goes back to the line itself, where that one will stand.
        open_trait(u16(line + is_deleted));
        own_.trait_line = line;
        return;
    }
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const auto column = [](u16 prompt) {
        return with_signs(std::string(ctext(fdget(nullptr, prompt, 0)).whole()), '\xFF', between_lines);
    };
    set_line(at_trait_fees, std::max<u16>(own_.trait_line, 1),
             (column(at_zone1) + between_parts + column(at_zone2)).c_str());
}

}  // namespace varietybook
