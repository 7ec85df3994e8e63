// What the lookups for accounts, names and items have in common.
#pragma once
#include "pch.h"
#include "get.h"
#include "picklist.h"
#include "keyentry.h"
#include "screen.h"

// The library's block in each workspace. Children get a byte copy, so it owns no handles between calls.
struct get_static {
    MMD* found_mmd;      // record read by the last lookup, released before the lookup returns
    MMD* index_used[5];  // index handles of the running scan
    u16 name_pass;       // 1: names of the asked kind first, then the others
    u16 item_kind;       // kind word of the item last found; the asked kind during name entry
    u16 pc_mode;         // 1 while a profit-centre part is looked up
    u16 font_index;
    u16 font_count;
    u16 cost_by_count;  // set while an item is costed by count
    MMD* font_list;
    DMA owner_item;    // item that auxiliary lookups are restricted to
    DMA aux_dir_item;  // item whose auxiliary records are listed
    DMA added_dma;     // account made through the add path
    u32 acct_flags;    // type word of the account last fetched outside pc_mode
    u16 aux_mode;      // 1 while the parts behind an item are looked up
    u16 composing;     // how many kits deep parts are being moved
    u16 employee_box;  // the name box shows the employee part
    u16 box_nowait;    // the name box never waits
    uchar font_pattern[33];
};

struct LookupSettings {
    uchar category_key[40];
    bool hide_empty;  // the item list leaves out items without stock
    bool floral_list;
    bool asked_kind_only;  // the name list shows nothing but the asked kind
};
LookupSettings lookup_settings();

// How a person is told that an entry can't stand. An objection (MSGF_OBJECTION) would offer to accept it.
constexpr u32 refusal = MSGF_NOTE | MSGF_LOG;

// A key that leads elsewhere (run, print, clear, leave) is no entry: the lookup does nothing.
bool key_leads_elsewhere(const PWS* pws);

// The "*" key asks for the list of everything that begins with the typed text. Text shown before, which the user
// has not touched, does not count as typed; accounts keep a leading "." or "+".
void turn_star_key_into_pattern(PWS* pws, u32 flags, bool keep_marked_text);

bool heading_names_lines(PWS* pws);  // the account typed on a line needs no box of its own

inline bool ends_in_star(const uchar* text) { return text[0] && *fndend(const_cast<uchar*>(text)) == '*'; }
inline bool is_pattern(const uchar* text) { return srhm(text, "*?") != 0; }
inline bool is_silent(u32 flags) { return (flags & LK_SILENT) == LK_SILENT; }
// Nothing is fetched for a screen that is being left. With the whole window a list closes first, and the screen that opened it is only asked then.
inline bool fetches_nothing(const PWS* pws)
{
    return KRT_get_global()->quit || pws->G_2control & (GC2_STOP | GC2_CLOSE_ASKED);
}

// A key text that finds nothing is widened: "4015", "4015*", "401*" ... Answers false when nothing is left.
bool widen(uchar* key, bool& shortened);

// An index holds the first letters of a text alone, and what was typed may differ behind them: a check to Johnsonbrook
// is none for the Johnson Brothers.
bool has_all_letters(ctext text, u32 letters_in_index, const uchar* key);

// Asks whether a missing record is to be added. Never asked by driven screens, nor in silent checks. Who only looked
// at the list of all there is in the file missed nothing.
bool may_ask_to_add(const PWS* pws, u32 flags);
bool wants_to_add(const PWS* pws, u32 flags, ctext question);

// What is filed on a screen opened from a field comes back only to a line without a record: while such a screen is
// open, the line forgets the one it had.
class FreeLine
{
public:
    FreeLine(const PWS* pws, u16 behind)
        : prompt_(u16(pws->G_prompt + behind)), line_(pws->G_fldlin), record_(rlget(nullptr, prompt_, line_))
    {
        if (record_) rlput(nullptr, prompt_, line_, 0);
    }
    ~FreeLine()
    {
        if (record_ && !rlget(nullptr, prompt_, line_)) rlput(nullptr, prompt_, line_, record_);
    }
    FreeLine(const FreeLine&) = delete;

private:
    u16 prompt_, line_;
    DMA record_;
};

// Opens a screen to add a record and answers the record it hands back, 0 = none. The number stands there already.
// behind: so many prompts further its link stands.
DMA add_on_screen(PWS* pws, ctext screen_name, ctext number = "", u16 behind = 0);

// Leaves the prompt or stays in it, and reports an accepted entry as Enter.
void close_entry(PWS* pws, bool stay);
void accept_as_enter(PWS* pws);

// Report-selection screens: the lookup shows in its box what was typed, and the typed text stays. Empty fields, "0" and
// words for a range name nothing.
bool names_record(const PWS* pws, const uchar* typed, bool zero_too = false);
template <class Lookup>
void show_typed(const char* prefix, Lookup&& look_up)
{
    PWS* pws = krt_pws();
    uchar typed[200];
    cpn(fdget(nullptr, pws->G_prompt, pws->G_fldlin), typed, 199);
    if (!names_record(pws, typed, *prefix)) return;
    pws->G_kout[0] = 0;
    cpcat(2049, pws->G_kout, typed[0] == *prefix ? "" : prefix, typed, nullptr);
    look_up(pws);
    fdput(nullptr, pws->G_prompt, pws->G_fldlin, typed);
}

// The next match of a wild-card scan.
class Scan
{
public:
    Scan(u16 dbcur, MMD* index, ctext key) : dbcur_(dbcur)
    {
        wild_.index = index;
        cpn(key, wild_.key, 99);
    }
    DMA next() { return wild_.index ? idxwld(dbcur_, &wild_) : 0; }
    const uchar* entry() const { return wild_.entry; }
    MMD* index() const { return wild_.index; }

private:
    u16 dbcur_;
    WILD wild_{};
};

// The list of a lookup reports what happened in RES_LISTED and RES_FOUND.
class LookupList : public PickList
{
public:
    LookupList(PWS* pws, std::initializer_list<ListedColumn> columns)
        : LookupList(pws, std::span(columns.begin(), columns.size()))
    {
    }
    LookupList(PWS* pws, std::span<const ListedColumn> columns) : PickList(pws, columns)
    {
        gbl->G_rckav |= RES_LISTED;
        pws->G_2control |= GC2_FILLED_BY_LIST;
        reset_ctrlc();
    }
    DMA choice()
    {
        const DMA chosen = PickList::choice();
        gbl->G_rckav = chosen ? gbl->G_rckav | RES_FOUND : u32(gbl->G_rckav) & ~RES_FOUND;
        return chosen;
    }
};
