// The prompts of a name: ID, full name, search names, city, state and postal code.
#include "named.h"
#include "plain_text.h"
#include "rec/screen.h"

namespace document
{

namespace
{

// Takes what was typed at the prompts of a name and either fills in other prompts from it or
// brings another name to the screen. The typed text is in G_kout, its place in G_prompt and
// G_fldlin, and G_action tells how the user left the field. A pattern typed as full name or search
// name is passed to enter_id, which lists, looks up and opens names. A state is brought to its
// code, and a known zip brings city and state along. A refused link stays in the block's
// wrong_link, where filing finds it.
constexpr std::pair<std::string_view, std::string_view> states[] = {{"AB", "ALBERTA"},
                                                                    {"AL", "ALABAMA"},
                                                                    {"AK", "ALASKA"},
                                                                    {"AZ", "ARIZONA"},
                                                                    {"AR", "ARKANSAS"},
                                                                    {"BC", "BRITISHCOLUMBIA"},
                                                                    {"CA", "CALIFORNIA"},
                                                                    {"CO", "COLORADO"},
                                                                    {"CT", "CONNECTICUT"},
                                                                    {"DE", "DELAWARE"},
                                                                    {"DC", "DISTRICTOFCOLUMBIA"},
                                                                    {"FL", "FLORIDA"},
                                                                    {"GA", "GEORGIA"},
                                                                    {"GU", "GUAM"},
                                                                    {"HI", "HAWAII"},
                                                                    {"ID", "IDAHO"},
                                                                    {"IL", "ILLINOIS"},
                                                                    {"IN", "INDIANA"},
                                                                    {"IA", "IOWA"},
                                                                    {"KS", "KANSAS"},
                                                                    {"KY", "KENTUCKY"},
                                                                    {"LA", "LOUISIANA"},
                                                                    {"ME", "MAINE"},
                                                                    {"MD", "MARYLAND"},
                                                                    {"MA", "MASSACHUSETTS"},
                                                                    {"MB", "MANITOBA"},
                                                                    {"MI", "MICHIGAN"},
                                                                    {"MN", "MINNESOTA"},
                                                                    {"MS", "MISSISSIPPI"},
                                                                    {"MO", "MISSOURI"},
                                                                    {"MT", "MONTANA"},
                                                                    {"NB", "NEWBRUNSWICK"},
                                                                    {"NC", "NORTHCAROLINA"},
                                                                    {"ND", "NORTHDAKOTA"},
                                                                    {"NE", "NEBRASKA"},
                                                                    {"NF", "NEWFOUNDLAND"},
                                                                    {"NH", "NEWHAMPSHIRE"},
                                                                    {"NJ", "NEWJERSEY"},
                                                                    {"NM", "NEWMEXICO"},
                                                                    {"NS", "NOVASCOTIA"},
                                                                    {"NV", "NEVADA"},
                                                                    {"NY", "NEWYORK"},
                                                                    {"OH", "OHIO"},
                                                                    {"OK", "OKLAHOMA"},
                                                                    {"ON", "ONTARIO"},
                                                                    {"OR", "OREGON"},
                                                                    {"PA", "PENNSYLVANIA"},
                                                                    {"PE", "PRINCEEDWARDISLAND"},
                                                                    {"PQ", "QUEBEC"},
                                                                    {"PR", "PUERTORICO"},
                                                                    {"RI", "RHODEISLAND"},
                                                                    {"SC", "SOUTHCAROLINA"},
                                                                    {"SD", "SOUTHDAKOTA"},
                                                                    {"SK", "SASKATCHEWAN"},
                                                                    {"TN", "TENNESSEE"},
                                                                    {"TX", "TEXAS"},
                                                                    {"UT", "UTAH"},
                                                                    {"VI", "VIRGINISLANDS"},
                                                                    {"VT", "VERMONT"},
                                                                    {"VA", "VIRGINIA"},
                                                                    {"WA", "WASHINGTON"},
                                                                    {"WV", "WESTVIRGINIA"},
                                                                    {"WI", "WISCONSIN"},
                                                                    {"WY", "WYOMING"},
                                                                    {"YU", "YUKON"}};

// A star or question mark makes the text a pattern to look for instead of a value to keep.
bool is_pattern(const uchar* text) { return srhm(text, "*?") != 0; }

// ---- Search names

using Appendages = std::vector<std::pair<std::string, bool>>;  // text, stands in front

// Reads the list as texts one after the other, each ended by a null, with an empty one as the end.
// The last sign of an entry is no part of its text: F says that it stands in front, so "THE F"
// gives "THE " in front.
Appendages appendages()
{
    // Filled with nulls, so that an empty list ends at its first byte.
    uchar list[485] = {};
    lodapp(list);
    Appendages result;
    for (const uchar* entry = list; *entry; entry += lenstr(entry) + 1) {
        const std::string text = reinterpret_cast<const char*>(entry);
        result.emplace_back(text.substr(0, text.size() - 1), text.back() == 'F');
    }
    return result;
}

// Keeps the length, so a position found in the copy is good for the original as well.
std::string upper(const std::string& text)
{
    std::string copy = text;
    ucl(reinterpret_cast<uchar*>(copy.data()));
    return copy;
}

// Takes off one appendage at a time and starts over until none fits. With "THE " in front and "
// CO" and " INC" behind, "The Rose Co Inc" ends as "Rose". The result can be empty, which callers
// check.
std::string without_appendages(std::string name)
{
    const Appendages known = appendages();
    for (bool found = true; found;) {
        found = false;
        // Made anew in each round, because the name has become shorter.
        const std::string plain = upper(name);
        for (const auto& [text, front] : known) {
            // A text longer than what is left can't fit, and the position below would wrap around.
            if (text.size() > plain.size()) continue;
            const size_t at = front ? 0 : plain.size() - text.size();
            if (plain.compare(at, text.size(), text) != 0) continue;
            name.erase(at, text.size());
            found = true;
            break;
        }
    }
    return name;
}

std::string letters(const std::string& text)
{
    std::string copy = text;
    rmvnan(reinterpret_cast<uchar*>(copy.data()));
    // The signs are taken out in place, so the string still has its old size. It is cut at the new
    // end, or stray bytes would follow when something is appended.
    copy.resize(std::strlen(copy.c_str()));
    return copy;
}

// The first ten letters and digits: "Rose Garden Shop" gives ROSEGARDEN.
std::string as_written(const std::string& name) { return upper(letters(name).substr(0, 10)); }

// The last word, then the whole name from its start, ten signs in all: "John Smith" gives
// SMITHJOHNS.
std::string last_word_first(const std::string& name)
{
    const size_t blank = name.find_last_of(' ');
    // Nine signs at most leave room for one of the first word, so "Anna Featherstone" gives
    // FEATHERSTA. A single word is cut to nine as well.
    std::string result = letters(blank == std::string::npos ? name : name.substr(blank + 1)).substr(0, 9);
    if (blank != std::string::npos) result += letters(name);
    return upper(result.substr(0, 10));
}

// Both must agree: the role has to heed the setting, and the setting has to be on.
bool prefers_as_written(const Named& m)
{
    return m.role.alpha_name_by_setting && gbl->G_environment & ENV_ALPHA_NAME_A;
}

std::string name_line(const Named& m, u16 line)
{
    return std::string(ctext(text_of(m.pmt.p_NM, line)).line().substr(0, 199));
}

}  // namespace

// Uses the first line of the full name only. enter_full_name calls it after each entry, and the
// check before filing calls it when the search name is still blank.
void add_search_name(Named& m)
{
    const std::string name = without_appendages(name_line(m, 1));
    if (name.empty()) return;
    const std::string found_by = prefers_as_written(m) ? as_written(name) : last_word_first(name);
    // Asked only when there is a search name to add, so a blank name raises no complaint.
    if (change_refused(m)) return;
    const u16 search = m.pmt.p_AL;
    if (!fdlin(nullptr, search))
        set_line(search, 1, found_by.c_str());
    else if (!fdfnd(nullptr, search, found_by.c_str()))
        fdadda(nullptr, search, 1, found_by.c_str());
}

// A pattern looks for a name on file; anything else is the name itself and gets its search name.
void enter_full_name(Named& m)
{
    take_star(m.pws);
    if (is_pattern(m.pws->G_kout)) {
        enter_id(m);
        return;
    }
    add_search_name(m);
}

void enter_search_name(Named& m)
{
    PWS* pws = m.pws;
    take_star(pws);
    if (is_pattern(pws->G_kout)) {
        enter_id(m);
        return;
    }
    // Plain typing needs nothing more. From here on it is about the key that makes a search name
    // from the full name.
    if (pws->G_action != EXIT_KEY || pws->G_lastkey != KEY_ALPHA_NAME) return;
    // The key is used up here and must not be served again afterwards.
    pws->G_lastkey = 0;
    const u16 search = m.pmt.p_AL;
    const u16 line = pws->G_prompt == search || pws->G_prompt == m.pmt.p_NM ? pws->G_fldlin : 1;
    const u16 target = pws->G_prompt == search || line <= fdlin(nullptr, search) + 1 ? line : 1;
    // There may be more search names than lines of the name. The line is held to the last one of
    // the name, and to 1 when the name has none.
    const std::string written = name_line(m, std::min(line, std::max<u16>(fdlin(nullptr, m.pmt.p_NM), 1)));
    const std::string name = without_appendages(written);
    if (name.empty()) return;
    // What add_search_name would not have chosen comes first, so that the first press of the key
    // already changes something.
    const std::vector<std::string> candidates =
        prefers_as_written(m)
            ? std::vector<std::string>{last_word_first(name), as_written(written)}
            : std::vector<std::string>{as_written(name), last_word_first(written), as_written(written)};
    const std::string shown(ctext(text_of(search, target)).line());
    std::string chosen;
    // Takes the first candidate that differs from what is shown, so pressing again goes on to
    // another. For "John Smith", JOHNSMITH is followed by SMITHJOHNS and then by JOHNSMITH again.
    // If none differs, the last one is left, and the next check ends it.
    for (const std::string& candidate : candidates) {
        chosen = candidate;
        if (candidate != shown) break;
    }
    // A search name that stands on any line already is not entered twice, and no change is begun
    // for it.
    if (fdfnd(nullptr, search, chosen.c_str())) return;
    if (!begin_change(m)) return;
    set_line(search, fdlin(nullptr, search) ? target : 1, chosen.c_str());
}

// ---- The ID

namespace
{

void remember_key(Named& m, ctext text)
{
    // Cleared in full first, so that a short key has no rest of a longer one behind it.
    nulls(m.block.sr.index_key, sizeof m.block.sr.index_key);
    cpn(text, m.block.sr.index_key, 10);
}

ctext next_id(const Named& m, uchar (&id)[102]) { return next_number(m.dbcur, m.counter(), id, 99); }

bool has_typed_more_than_id(const Named& m)
{
    const named_static& block = m.block;
    if (!block.changed) return false;
    // On a new name the ID alone is no loss. Only the ID typed is 1 against 1 and doesn't count;
    // ID and name are 2 against 1, and the name alone is 1 against 0, and both do.
    return block.record || block.typed_on.count() > block.typed_on[m.pmt.p_NO];
}

// A pattern, or the ID of who was picked by it, never stays where the name on the screen has its own text.
void put_back_text(Named& m)
{
    // Restores just the line the cursor is on. Without a record, the ID prompt gets the next
    // number and the others become blank.
    PWS* pws = m.pws;
    MMD* const name = m.block.record;
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    uchar id[102] = {};
    if (prompt_number == m.pmt.p_NO)
        set(prompt_number, name ? ctext(fdget(name, rec::name::id, 1)) : next_id(m, id));
    else
        set_line(prompt_number, line,
                 name ? ctext(fdget(name, prompt_number == m.pmt.p_AL ? rec::name::search_names : rec::name::full_name,
                                    line))
                      : "");
    // The typed text is replaced along with the prompt and no longer counts as changed, or the
    // pattern would be taken for an entry after all.
    cpn(text_of(prompt_number, line), pws->G_kout, 2049);
    pws->G_control &= ~GC_CHANGED;
}

// Lists the names that match the typed pattern. False when none was picked.
bool pick(Named& m)
{
    PWS* pws = m.pws;
    getnam(LK_NO_BOX, m.role.link);
    // A choice from the list takes the pattern's place in the prompt. If a pattern still stands
    // there, nobody was picked.
    if (!is_pattern(text_of(pws->G_prompt, pws->G_fldlin))) {
        cpn(text_of(pws->G_prompt, pws->G_fldlin), pws->G_kout, 2049);
        return true;
    }
    put_back_text(m);
    return false;
}

// Who is on file under these words, letter by letter.
DMA named_so(const Named& m, const std::string& words)
{
    // The bit holds while this object lives, so the lookup by words doesn't offer to add a name.
    const WithBits no_question(m.pws->G_1control, GC1_NO_ADD_QUESTION);
    const DMA name = getnam(LK_SILENT | LK_NO_BOX | LK_KEEP_TEXT, 0);
    const Record found(rcredf(m.dbcur, name, gbl->namefile[m.dbcur]));
    // The lookup may bring somebody who is only similar. Only the same full name counts; otherwise
    // the result is 0, as for nobody.
    return found && cmpbn(fdget(found, rec::name::full_name, 1), words.c_str()) == 0 ? name : 0;
}

}  // namespace

constexpr int longest_id = 20;

static bool leads_on(const PWS* pws)  // F10 files; another key looks for it, perhaps
{
    return pws->G_action != EXIT_KEY || pws->G_lastkey == KEY_F10;
}

// An ID is cut to 20 signs, and what is left may belong to somebody else. This finds that out
// before take_typed_id cuts it; true means that the entry was refused and the old ID put back.
bool is_others_id(const Kept& m)
{
    PWS* const pws = m.pws;
    uchar id[sizeof pws->G_kout];
    rmvwhite(ucl(cpn(pws->G_kout, id, sizeof id - 1)));
    if (len(id) <= longest_id || !leads_on(pws)) return false;
    // Taken before the cut below, because the comparison needs all that was typed.
    const std::string typed = letters(reinterpret_cast<char*>(id));
    id[longest_id] = 0;
    const Record other(rcredf(m.dbcur, find_text(m.dbcur, gbl->nameix1[m.dbcur], id), gbl->namefile[m.dbcur]));
    const std::string name = other ? text_in(other, rec::name::full_name) : "";
    // GREENFIELDFLOWERSWHOLESALE is cut to GREENFIELDFLOWERSWHO. If that ID is of "Greenfield
    // Flowers Wholesale Inc", whose name begins with all that was typed, he is the one meant.
    // "Greenfield Flowers Whole Market" is another one.
    if (!other || letters(upper(name)).starts_with(typed)) return false;
    cpn(m.block.record ? fdget(m.block.record, rec::name::id, 1) : ctext(""), pws->G_kout, longest_id);
    set(m.pmt.p_NO, pws->G_kout);
    pws->G_control &= ~GC_CHANGED;
    go_to(pws, m.pmt.p_NO);
    errmsg(MSGF_BOX, ("?" + text_in(other, rec::name::id) + " is " + name + ". An ID has 20 signs at most").c_str());
    hold_refused_entry(pws);
    return true;
}

std::string take_typed_id(Kept& m, u16 full_name)
{
    PWS* const pws = m.pws;
    // Kept before G_kout is changed below, as the full name needs the words with their blanks and
    // small letters.
    std::string words(ctext(pws->G_kout).line());
    while (words.ends_with(' ')) words.pop_back();
    const bool is_key = !leads_on(pws);
    // A blank between words makes it a name; blanks in front don't count, and those at the end are
    // gone already.
    const bool is_name = words.find(' ', words.find_first_not_of(' ')) != words.npos && !is_pattern(pws->G_kout);
    if (is_name && !is_key) rmvwhite(pws->G_kout);
    cpn(ucl(pws->G_kout), pws->G_kout, longest_id);
    set(m.pmt.p_NO, pws->G_kout);
    // On a new name with no full name yet, "Rose Garden" gives the ID ROSEGARDEN and the full name
    // as typed. The words are returned so that enter_id can look for them if the ID finds nobody.
    if (!is_name || is_key || m.block.record || !is_blank(text_of(full_name))) return {};
    set_line(full_name, 1, words.c_str());
    return words;
}

bool is_of_other_ledger(const Named& m, MMD* name)
{
    // All of it must hold: the setting keeps the two ledgers apart, this role has an opposite, and
    // the name has that one. No name at all is of no other ledger.
    return m.block.no_ap_ar_overlap && m.role.never_with && name && rlget(name, m.role.never_with, 1);
}

void tell_other_ledger(const Named& m, MMD* name)
{
    // The role that bars the name tells which screen this is: a vendor is refused where customers
    // are entered, and the other way round.
    const bool vendor = m.role.never_with == rec::name::vendor;
    uchar text[200] = {};
    cpcat(199, text, fdget(name, rec::name::full_name, 1), vendor ? " is a vendor" : " is a customer",
          "\rand can't be changed to a ", vendor ? "customer." : "vendor.", nullptr);
    message(MSGF_NOTE | MSGF_LOG, text);
}

// To the next field, or with a click to any other field or page. What stands for a key finds from there, or clears.
static bool goes_on_with_it(const PWS* pws)
{
    // A click counts only if the prompt clicked on has no key of its own. One that has a key is
    // served like that key.
    const u16 exit = pws->G_action, clicked = pws->G_mouse_prompt;
    const bool is_click =
        exit == EXIT_PRESS && clicked && is_blank(fdget(pws->screenMMD, rec::screen::key_map, clicked));
    return exit == EXIT_ENTER || exit == EXIT_DOWN || exit == EXIT_NEXT || is_click;
}

// Looks for the name by ID and then by the words typed, and opens it in place of the one on the
// screen. On every way out without opening, either the typed text stays as that of a new name, or
// the old text is put back, or the prompt is cleared.
void enter_id(Named& m)
{
    PWS* pws = m.pws;
    named_static& block = m.block;
    take_star(pws);
    const bool on_id = pws->G_prompt == m.pmt.p_NO;
    if (on_id && is_others_id(m)) return;
    const std::string words = on_id ? take_typed_id(m, m.pmt.p_NM) : std::string();
    if (!goes_on_with_it(pws)) {  // the keys that find go on from there
        // The key that follows can start from what was typed, but only from something new.
        if (pws->G_control & GC_CHANGED) remember_key(m, pws->G_kout);
        return;
    }
    if (on_id) {
        set(m.pmt.p_NO, rmvwhite(pws->G_kout));
        // The same ID again means the name on the screen. With unfiled changes nothing happens, as
        // reading it again would lose them.
        if (block.record && cmpb(pws->G_kout, fdget(block.record, rec::name::id, 1)) == 0) {
            if (!block.changed) open(m, block.address);  // asked for again, to see what others have filed
            return;
        }
    }
    if (is_pattern(pws->G_kout) && !pick(m)) return;
    DMA name = find_text(m.dbcur, gbl->nameix1[m.dbcur], pws->G_kout);
    // The ID comes first; the words are tried only if it finds nobody.
    if (!name && !words.empty()) name = named_so(m, words);
    if (!name) {
        // Nobody has this ID, so it stays for a new name.
        remember_key(m, pws->G_kout);
        return;
    }
    // A pattern led back to the name on the screen. Its own text returns, and nothing is opened.
    if (name == block.address) {
        if (!on_id) put_back_text(m);
        return;
    }
    // Typing another ID replaces what is on the screen, so unfiled changes are asked about.
    if (has_typed_more_than_id(m) && !user_abandons()) {
        put_back_text(m);
        return;
    }
    {
        // Read only to check it. The braces let go of this record before open reads the name
        // again.
        const Record found(rcredf(m.dbcur, name, gbl->namefile[m.dbcur]));
        if (is_of_other_ledger(m, found)) {
            // Text and link are both cleared here, so that the refused name leaves nothing behind
            // in the prompt.
            set_link(pws->G_prompt, pws->G_fldlin, "", 0);
            tell_other_ledger(m, found);
            return;
        }
        // A name that can't be read is passed over in silence, while a hidden one is explained.
        if (!found || m.is_hidden(found)) {
            put_back_text(m);
            if (found) m.tell_hidden();
            return;
        }
    }
    open(m, name);
    pws->G_2control &= ~GC2_FILLED_BY_LIST;
    // Opening may have left no record on the screen, and then the remembered key stays as it was.
    if (block.record) remember_key(m, fdget(block.record, rec::name::search_names, 1));
}

// ---- Address

void enter_address(Named& m)
{
    // The zip comes next, ahead of city and state, because a known one fills in both.
    if (!change_refused(m)) go_to(m.pws, m.pmt.p_ZP);
}

// "New York", "N.Y." and "Calif." are what two letters say. Empty: none, or it might be two of them.
static std::string_view code_of_state(const uchar* text)
{
    uchar letters[41];
    const std::string_view typed = ctext(ucl(rmvnan(cpn(text, letters, 40)))).line();
    // Points into the table and not into the local letters, so the result is good after the
    // return.
    std::string_view found;
    for (const auto& [code, name] : states) {
        // Blanks and dots are gone by now, which is why the names in the table have none. A full
        // match wins at once.
        if (typed == code || typed == name) return code;
        // A beginning needs three letters, as two are meant for a code.
        if (typed.size() < 3 || !name.starts_with(typed)) continue;
        // "CALIF" fits only California and gives CA. "NEW" fits New Brunswick and Newfoundland,
        // and the second hit gives up.
        if (!found.empty()) return {};
        found = code;
    }
    return found;
}

void take_state(PWS* pws)
{
    unhelp();  // the complaint about what stood there before
    // A blank state is allowed and raises no complaint.
    if (!pws->G_kout[0]) return;
    const std::string code(code_of_state(pws->G_kout));
    if (code.empty()) errmsg(MSGF_BOX, "?Unknown state abbreviation");
    if (!code.empty()) cpn(code.c_str(), pws->G_kout, 2);
    // Two signs stay in any case: "Texas" becomes TX, and an unknown text keeps its first two
    // after the complaint.
    pws->G_kout[std::min(2, len(pws->G_kout))] = 0;
    set_line(pws->G_prompt, pws->G_fldlin, pws->G_kout);
}

void enter_state(Named& m) { take_state(m.pws); }

void choose_zip_picture(Named& m, const uchar* code)
{
    if (!on_screen(m.pmt.p_ZP)) return;  // line 0 would be the picture of every prompt
    const std::string typed = trimmed(ctext(code).line());
    // The first sign decides, and a sign beyond ASCII counts as a letter unless the code is blank.
    // "K1A0B1" gets the role's picture for letters, "75201" the one with the dash.
    const bool letter = std::isalpha(code[0]) || (code[0] >= 128 && !typed.empty());
    m.block.IsCanadian = letter;
    // Who types the blank of "K1A 0B1" or "1012 AB" wants no other sign there.
    const char* picture = typed.find(' ') != typed.npos ? "************"
                          : letter                      ? m.role.canadian_zip
                                                        : "*****|-*******";
    // The picture is part of the screen's own record, which is written only when it differs.
    if (cmpb(fdget(m.pws->screenMMD, 13, m.pmt.p_ZP), picture)) fdput(m.pws->screenMMD, 13, m.pmt.p_ZP, picture);
}

// Acts as if Enter had been pressed at the state, so the cursor goes on behind city and state
// without stopping at them.
static void go_on_from_state(const Named& m)
{
    if (m.pws->G_action == EXIT_KEY) return;  // the key, to file perhaps, is still to be served
    m.pws->G_prompt = m.pmt.p_ST;
    m.pws->G_action = EXIT_ENTER;
}

// A postal code that another name has brings its city along.
void enter_zip(Named& m)
{
    using namespace rec::name;
    PWS* pws = m.pws;
    const named_pmt& pmt = m.pmt;
    const uchar* typed = pws->G_kout;
    if (change_refused(m)) return;
    // From the city, the way leads to the state, and no code is looked up.
    if (pws->G_prompt == pmt.p_CT) {
        go_to(pws, pmt.p_ST);
        return;
    }
    const bool city_known = !is_blank(text_of(pmt.p_CT));
    // With neither zip nor city there is nothing to look up, so the city is asked for, unless a
    // key is still to be served.
    if (!typed[0] && !city_known) {
        if (pws->G_action != EXIT_KEY) go_to(pws, pmt.p_CT);
        return;
    }
    if (pws->G_prompt == pmt.p_ZP) choose_zip_picture(m, typed);
    // A zip that was only passed through must not overwrite a city that was corrected by hand.
    if (gbl->G_rckav & RES_CHANGED) {
        uchar key[64] = {}, code[6];
        // Only the first five signs are looked for, so "75201-1234" finds a name with 75201.
        keytext(cpn(typed, code, 5), key, 10);
        const Record twin(rcredf(m.dbcur, ixexac(m.dbcur, gbl->nameix3[m.dbcur], key), gbl->namefile[m.dbcur]));
        if (twin) {
            // The twin's city replaces the one that stood there, so the user is told when they
            // differ.
            if (city_known && cmpb(text_of(pmt.p_CT), fdget(twin, city, 1)) != 0)
                msg_window("The City was changed", 6, 24, 0);
            set(pmt.p_CT, fdget(twin, city, 1));
            set(pmt.p_ST, fdget(twin, state, 1));
            // A twin without a country leaves the one on the screen.
            if (!is_blank(fdget(twin, country, 1))) set(pmt.p_CN, fdget(twin, country, 1));
            go_on_from_state(m);
            return;
        }
    }
    if (city_known)
        go_on_from_state(m);
    else if (pws->G_action != EXIT_KEY)
        go_to(pws, pmt.p_CT);
}

// ---- Links to names and accounts

void enter_name_link(Named& m)
{
    if (leads_elsewhere(m.pws) || change_refused(m)) return;
    // The mark is taken off before the entry is judged, and the old one is kept in case the user
    // only looked and changed nothing.
    const u16 bad_before = std::exchange(m.block.wrong_link, u16(0));
    DMA name;
    const Entry entry = enter_name(m.pws, LK_EMPTY_OK, 0, name);
    if (entry == Entry::only_looked) m.block.wrong_link = bad_before;
    if (entry != Entry::refused) return;
    // Where the role allows it, a name that is merely of the wrong role lets the cursor leave. Any
    // other refusal marks the prompt, and lacks_something stops the filing there until it is
    // mended.
    if (m.role.other_role_may_leave && gbl->G_rckav & RES_WRONG_ROLE)
        m.pws->G_control &= ~GC_STAY;
    else
        m.block.wrong_link = m.pws->G_prompt;
}

void enter_account(Named& m)
{
    if (leads_elsewhere(m.pws) || change_refused(m)) return;
    GL account;
    // Noted before the entry is judged, so that the refusal and the account go to the prompt it
    // was typed at.
    const u16 prompt_number = m.pws->G_prompt;
    const Entry entry = enter_account(m.pws, m.role.account_flags, account);
    if (entry == Entry::only_looked) return;
    if (entry == Entry::refused) {
        refuse_account(m, prompt_number, 0);
        return;
    }
    if (m.block.ba_field == prompt_number) m.block.bad_account = 0;  // another field may still be wrong
    put_account(prompt_number, 0, account);
    // A blank account has no type to compare. The warning doesn't refuse anything: the account has
    // been put in already.
    const char* const warning = account.gl ? m.wrong_type(prompt_number, account_type(m.dbcur, account.gl)) : nullptr;
    if (warning) message(MSGF_TIMED, warning);
}

}  // namespace document
