// What all lookups have alike: patterns, shorter keys, and the question to add what is missing.
#include "lookup.h"
#include "print.h"
#include "reading.h"

// Decides how an entry moves through a lookup: which keys make it do nothing, how typed text
// becomes a pattern and is shortened, whether a near match is a real one, and when a missing
// record may be added. All of it works on the workspace: the typed text in G_kout, the key in
// G_lastkey, the way out in G_action and the wish to stay in GC_STAY. add_on_screen opens another
// screen in the middle of an entry, so it saves this state first and puts it back.
bool key_leads_elsewhere(const PWS* pws)
{
    if (pws->G_action != EXIT_KEY) return false;
    // Quit counts even where GC3_KEYS_DONT_SKIP holds back the other keys.
    if (pws->G_lastkey == KEY_QUIT) return true;
    return !(pws->G_3control & GC3_KEYS_DONT_SKIP) && key_passes_by(u16(pws->G_lastkey));
}

void turn_star_key_into_pattern(PWS* pws, u32 flags, bool keep_marked_text)
{
    if (pws->G_lastkey != KEY_STAR || flags & LK_NO_LIST) return;
    uchar* text = pws->G_kout;
    const bool marked = keep_marked_text && (text[0] == '.' || text[0] == '+');
    // Untouched "4015" thus becomes "*", touched "40" becomes "40*", and untouched ".4015" stays
    // and becomes ".4015*" if marked text is kept.
    if (!(pws->l_flag & ED_TOUCHED) && !marked) text[0] = 0;
    if (!ends_in_star(text)) cpcat(sizeof pws->G_kout - 1, text, "*", nullptr);
    pws->G_lastkey = 0;
    pws->G_action = EXIT_ENTER;
}

// The key needs room for one more character. A single leading letter is the last stem: "4*"
// answers false and is not cut to "*", which would match everything.
bool widen(uchar* key, bool& shortened)
{
    const int size = lenstr(key);
    if (size == 0 || key[1] == '*') return false;
    if (!srhc(key, '*')) {
        key[size] = '*';
        key[size + 1] = 0;
        return true;
    }
    if (size < 2) return false;
    scrnch(key + size - 2, 1);
    shortened = true;
    return true;
}

bool has_all_letters(ctext text, u32 letters_in_index, const uchar* key)
{
    uchar typed[200] = {}, whole[200] = {};
    keytext(key, typed, 199);
    const size_t end = std::strcspn(reinterpret_cast<char*>(typed), "*?");
    // The index has already compared this many letters.
    if (end <= letters_in_index) return true;
    keytext(text, whole, 199);
    // With 5 letters indexed, "SMITHS" does not fit "SMITHSON", as the text goes on behind it, but
    // "SMITHS*" does.
    return !std::memcmp(whole, typed, end) && (typed[end] || !whole[end]);
}

bool may_ask_to_add(const PWS* pws, u32 flags)
{
    return !(pws->G_1control & GC1_NO_ADD_QUESTION || pws->G_6control & GC6_NO_ASKING || is_silent(flags));
}

// A scanned code that was none of the rows has left the list, and waits for a line of its own.
static bool has_left_list_by_code(const PWS* pws)
{
    const char lead = scan_lead_of(pws->ptrs);
    return lead && is_pattern(pws->G_kout) && pws->kchar_buf[0] == uchar(lead);
}

bool wants_to_add(const PWS* pws, u32 flags, ctext question)
{
    // The question comes last, so nobody is asked after a failed read, which does not prove the
    // record missing.
    return !has_left_list_by_code(pws) && may_ask_to_add(pws, flags) && !krt_read_failed() &&
           noyes((flags & ~LK_NO_BOX) | MSGF_BOX | MSGF_QUESTION, question) & 0xFF;
}

DMA add_on_screen(PWS* pws, ctext screen_name, ctext number, u16 behind)
{
    uchar from[100], to[100], argument[sizeof pws->G_arg];
    std::memcpy(argument, pws->G_arg, sizeof argument);
    cpn(number, pws->G_arg, sizeof argument - 1);
    cpn(pws->s_hot_print, from, 99);
    cpn(pws->e_hot_print, to, 99);
    const u16 action = pws->G_action;
    pws->G_2control &= ~GC2_FILLED_BY_LIST;
    pws->G_control &= ~GC_CHANGED;
    // Cleared so that an older record is not taken for the answer.
    pws->G_SuperEditDMA = 0;
    pws->G_SuperEditPrompt = pws->G_prompt;
    pws->G_SuperEditLine = pws->G_fldlin;
    gbl->G_rcusr = HAND_ADD;
    pws->G_9control |= GC9_WAIT_CHILD;  // the answer is read as soon as the call returns
    {
        const FreeLine line(pws, behind);
        const Keep clicked(pws->G_mouse_prompt), clicked_line(pws->G_mouse_line);  // where he goes on afterwards
        screen(SCREEN_BY_NAME, 1, 0, screen_name);
    }
    pws->G_control |= GC_CHANGED | GC_STAY;
    cpn(from, pws->s_hot_print, 99);
    cpn(to, pws->e_hot_print, 99);
    pws->G_action = action;
    std::memcpy(pws->G_arg, argument, sizeof argument);
    gbl->G_rcusr = 0;
    const DMA added = pws->G_SuperEditDMA.exchange(0);
    gbl->G_rckav = added ? 0 : RES_NOT_ADDED;
    return added;
}

void close_entry(PWS* pws, bool stay)
{
    if (stay)
        pws->G_control |= GC_STAY;
    else
        pws->G_control &= ~GC_STAY;
}

// Reads the GC_STAY that close_entry sets, so it belongs after it.
void accept_as_enter(PWS* pws)
{
    if (!(pws->G_control & GC_STAY) && pws->G_action == EXIT_NONE) pws->G_action = EXIT_ENTER;
}

bool names_record(const PWS* pws, const uchar* typed, bool zero_too)
{
    const uchar* text = pws->G_kout;
    const bool range = cmpb(text, "(FIRST)") == 0 || cmpb(text, "(LAST)") == 0 || cmpb(text, "(ALL)") == 0;
    return pws->G_action != EXIT_NONE && pws->G_action != EXIT_ESC && !range && typed[0] &&
           (zero_too || cmpb(typed, "0") != 0) && !(gbl->G_rckav & RES_REFUSED);
}
