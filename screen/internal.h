// What the running half of the screen engine shares among its files: workspaces, the start of a screen, its loop
// and its function lists. painting.h holds the painting half.
#pragma once
#include "painting/painting.h"
#include "printing.h"
#include "rec/screen.h"

// Walks the chain of workspaces, none of which is freed meanwhile.
class ChainLock
{
public:
    ChainLock();

private:
    OwnerLock lock_;
};

inline bool has(const control_word& word, u32 bits) { return word.load() & bits; }
inline void set(control_word& word, u32 bits) { word.fetch_or(bits); }
inline void clear(control_word& word, u32 bits) { word.fetch_and(~bits); }
inline bool take(control_word& word, u32 bits) { return word.fetch_and(~bits) & bits; }  // reads bits and clears them

// Screens are still asked, one after the other, and what prints for one of them goes on.
inline bool starts_no_more(const PWS* pws)
{
    const u16 quit = KRT_get_global()->quit;
    return quit == 3 || (quit && !has(pws->G_12control, GC12_BEHIND));
}

template <size_t N>
void empty(uchar (&text)[N])
{
    text[0] = 0;
}

// Walks the lines of a field. Behind the last line it answers empty texts.
class Column
{
public:
    explicit Column(const uchar* text) : next_(text) {}
    Column(MMD* record, i32 field) : next_(fdget(record, field, 0)) {}
    bool ended() const { return !*next_; }
    const uchar* next()
    {
        const uchar* line = next_;
        while (*next_ && *next_ != 255) ++next_;
        if (*next_) ++next_;
        return line;
    }

private:
    const uchar* next_;
};

// prompts.cpp
bool is_reserved_default(const uchar* preset);    // marks that keep every default away
void stretch_lists(PWS* pws, MMD* record, i32 more);  // by so many lines than were laid out
void work_out_dates(u16 pmt);                     // "[TODAY+30]" becomes a date
u16 prompt_with_label(MMD* record, ctext label);  // 0 = none, never a message

// lists.cpp. Five parallel lists; byte 255 parts their entries.
struct FunctionLists {
    uchar sources[500], tiles[800], entries[1200], args[1000], whens[1400];
};
ushort run_lists(PWS* pws, const FunctionLists& lists, u16 type, ushort* result);  // dispatch.cpp

// Runners answer 0 when a function ended the list for good.
ushort run_screen_list(PWS* pws, ushort* result = nullptr);
ushort run_prompt_list(PWS* pws, ushort* result = nullptr);
ushort run_system_list(PWS* pws, ushort* result = nullptr);
ushort run_prompt_keys(PWS* pws);  // functions for the key that leaves the prompt
ushort run_open_funcs(PWS* pws);   // when the screen opens
ushort run_close_funcs(PWS* pws);  // when it is left
ushort run_enter_funcs(PWS* pws);  // when a prompt is entered
inline bool has_prompt_lists(const PWS* pws) { return has_words(pws->pmt_sources); }
inline bool has_screen_lists(const PWS* pws) { return *pws->scr_sources; }

// Lets others paint while this thread works elsewhere, and takes the drawing lock back when it had it.
class DrawingPause
{
public:
    explicit DrawingPause(PWS* pws) : pws_(pws), had_(pws->DC_lock_id == GetCurrentThreadId())
    {
        if (!had_) return;
        pws->DC_lock_id = 0;
        pf_lock_free(&pws->DC_lock);
    }
    ~DrawingPause()
    {
        if (had_)
            while (lock_DC(pws_) == 1) Sleep(1);
    }
    DrawingPause(const DrawingPause&) = delete;
    DrawingPause& operator=(const DrawingPause&) = delete;

private:
    PWS* pws_;
    bool had_;
};

// loop.cpp
void take_drawing_lock(PWS* pws);
void free_drawing_lock(PWS* pws);  // when this thread has it

// unseen.cpp
bool carry_out_work(PWS* pws);  // what another thread wants done on this screen; false = nothing

// lines.cpp
void delete_line(PWS* pws);
bool lacks_line(const PWS* pws, u16 key);  // it works on a line, and the cursor is in none: told so
void split_line(PWS* pws);
void join_line(PWS* pws);
bool means_line_above(PWS* pws);
void copy_line(PWS* pws, bool whole_row);

// moves.cpp
void screen_keys(PWS* pws);  // from the way the input ended to the next place of the cursor
u16 nearest_prompt_horz(PWS* pws, bool right);
u16 nearest_prompt_vert(PWS* pws, bool down);

// pages.cpp
void scrollbar_to_prompt(PWS* pws);
HWND next_screen(PWS* pws);
bool lists_page(const uchar* pages, u16 page);  // "2,3" names whole pages: 1 is not in "10,12"

bool is_color(ctext text);  // a word, or numbers, that trans_color knows
