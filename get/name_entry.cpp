// Name entry: an ID, a name or a pattern becomes a customer, vendor or employee, or the cursor stays.
#include "names.h"
#include "walk.h"

// Turns the text in a prompt into the address of a name record and decides whether the cursor may
// leave. getnam runs the entry: find_name cuts off a kind suffix and chooses between a direct
// match and a list, then the result is shown or added and checked for its role. One NameSearch
// carries the state, and find_name may change its kind on the way. The bits in gbl->G_rckav are
// cleared first, gathered during the search, and read by get_role once getnam is back.
static constexpr int kinds_by_letter(uchar letter)
{
    return letter == 'V'   ? NAME_VENDOR
           : letter == 'C' ? NAME_CUSTOMER
           : letter == 'E' ? NAME_EMPLOYEE
           : letter == 'S' ? NAME_FOURTH
                           : 0;
}

// "SMITH/V": the letter chooses the kind; any other letter lists inactive names too.
static void take_kind_suffix(NameSearch& search, uchar* text)
{
    // The position counts from 1: in "SMITH/V" slash is 6, so text[6] is the letter and text[5]
    // the slash itself.
    const int slash = srhc(text, '/');
    if (!slash) return;
    const int kind = kinds_by_letter(text[slash]);
    if (kind) {
        search.kind = u16(kind);
        search.pws->gets->name_pass = 1;
    } else {
        search.pws->gets->name_pass = 0;
        search.inactive_too = true;
    }
    text[slash - 1] = 0;
    search.typed.resize(std::min(search.typed.size(), size_t(slash - 1)));
}

// "A/C" may be somebody's own ID.
static bool is_id(u16 dbcur, const uchar* text)
{
    return lenstr(text) <= 20 && find_text(dbcur, gbl->nameix1[dbcur], text);
}

static DMA find_name(NameSearch& search)
{
    PWS* pws = search.pws;
    uchar* text = pws->G_kout;
    // Kept before ucl, so the typed text retains its own capitals.
    search.typed = ctext(text).line();
    ucl(text);
    if (search.flags & LK_NO_LIST) return match_name(search, text);
    const bool star = ends_in_star(text);
    // Cutting at the slash would drop the star too, so it comes off here and is put back later:
    // "SMITH/C*", "SMITH/C", "SMITH", "SMITH*".
    if (star) text[lenstr(text) - 1] = 0;
    search.inactive_too = pws->G_1control & GC1_SHOW_DORMANT;
    pws->gets->name_pass = gbl->G_environment & ENV_ASKED_KIND_FIRST ? 1 : 0;
    if (star || !is_id(search.dbcur, text)) take_kind_suffix(search, text);
    if (star) cpcat(sizeof pws->G_kout - 1, text, "*", nullptr);
    rmvwhite(text);
    if (!is_pattern(text)) return match_name(search, text);
    return pws->G_action == EXIT_ESC ? 0 : pick_name(search, text);
}

DMA getnam(u32 flag, u16 ol)
{
    PWS* pws = krt_pws();
    if (!pws->gets) ini_G_get();
    // With LK_LISTED_FIRST the kind is a mere preference: flag LK_LISTED_FIRST and ol 1 become
    // flag 0, ol 0 and likely 1, so no role is demanded below.
    const u16 likely =
        std::exchange(flag, flag & ~LK_LISTED_FIRST) & LK_LISTED_FIRST ? std::exchange(ol, u16(0)) : u16(0);
    NameSearch search{pws, get_thread_dbcur(), flag, ol, likely};
    pws->gets->item_kind = ol;
    gbl->G_rckav = 0;
    DMA name = 0;
    if (!key_leads_elsewhere(pws)) {
        turn_star_key_into_pattern(pws, flag, false);
        bool bad = false;
        if (pws->G_kout[0]) {
            name = show_or_add_name(search, find_name(search));
            const Record record(rcredf(search.dbcur, name, gbl->namefile[search.dbcur]));
            if (!record)
                bad = !is_silent(flag);
            else if (search.kind && !rlget(record, search.kind, 1))
                gbl->G_rckav |= RES_WRONG_ROLE | RES_REFUSED;
            if (!(flag & (LK_EMPTY_OK | LK_NO_RULES)) && !(gbl->G_rckav & RES_FOUND)) gbl->G_rckav |= RES_REFUSED;
        } else if (!(flag & LK_EMPTY_OK)) {
            gbl->G_rckav |= RES_REFUSED;
        }
        // LK_NO_RULES lets a refused entry go, but a name that was not found still counts as bad
        // unless the flags are silent.
        close_entry(pws, bad || (gbl->G_rckav & RES_REFUSED && !(flag & LK_NO_RULES)));
    }
    gbl->G_rcusr = 0;
    accept_as_enter(pws);
    return name;
}

static DMA get_role(u16 kind, const char* complaint)
{
    PWS* pws = krt_pws();
    if (pws->G_lastkey == KEY_STAR) {
        pws->G_action = EXIT_ENTER;
        cpcat(sizeof pws->G_kout - 1, pws->G_kout, "*", nullptr);
    }
    const DMA name = getnam(0, kind);
    // A name of the wrong role is still returned after the message; callers learn of the refusal
    // from G_rckav.
    if (!name || !(gbl->G_rckav & RES_WRONG_ROLE)) return name;
    uchar text[100];
    // cpcat appends, so the buffer must begin as an empty string.
    text[0] = 0;
    {
        const Record record(rcred(get_thread_dbcur(), name));
        cpcat(99, text, fdget(record, rec::name::id, 1), complaint, nullptr);
    }
    message(refusal, text);
    return name;
}

DMA getar(void) { return get_role(NAME_CUSTOMER, " is not a customer"); }
DMA getap(void) { return get_role(NAME_VENDOR, " is not a vendor"); }
DMA getemp(void) { return get_role(NAME_EMPLOYEE, " is not an employee"); }

void showname(void)
{
    show_typed("", [](PWS* pws) {
        const WithBits no_question(pws->G_1control, GC1_NO_ADD_QUESTION);
        const uchar kind = pws->G_arg[0];
        pws->gets->box_nowait = 1;
        getnam(LK_DETAILS | LK_NO_RULES | LK_EMPTY_OK | LK_NO_LIST, kind >= '0' && kind <= '3' ? kind - '0' : 0);
        pws->gets->box_nowait = 0;
    });
}

void showname_staffbook(void)
{
    PWS* pws = krt_pws();
    pws->gets->employee_box = 1;
    showname();
    pws->gets->employee_box = 0;
}
