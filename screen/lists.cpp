// The function lists of the running screen and of its current prompt, and the occasions on which they run.
#include "internal.h"
#include "selection.h"

namespace
{
// The order of sources, tiles, entries, args and whens is shared by both field tables, both buffer
// arrays and load_lists. The five are parallel: entry n of each belongs to the same function, so a
// change of order must be made everywhere at once.
constexpr i32 screen_fields[] = {rec::screen::sources, rec::screen::tiles, rec::screen::entries, rec::screen::args,
                                 rec::screen::whens};
constexpr i32 prompt_fields[] = {rec::screen::p_sources, rec::screen::p_tiles, rec::screen::p_entries,
                                 rec::screen::p_args, rec::screen::p_whens};

struct Buffer {
    uchar* text;
    int max;
};
}  // namespace

static bool parts(uchar c) { return c == 254 || c == 255; }

// How many whole entries of a list fit into a buffer; all of them when the list itself does.
static size_t entries_that_fit(std::string_view list, int max)
{
    if (list.size() <= size_t(max)) return SIZE_MAX;
    // Looks one character past the limit, because an entry is also whole when its separator stands
    // exactly there. With max 5, a list of "ab", "cd" and "ef" has its second separator at index
    // 5, so two entries fit.
    return size_t(std::count_if(list.begin(), list.begin() + max + 1, [](char c) { return parts(uchar(c)); }));
}

// The count must be at least 1: a 0 would wrap round and return the whole list. load_lists handles
// 0 itself.
static std::string_view first_entries(std::string_view list, size_t count)
{
    for (size_t i = 0; i < list.size(); ++i)
        if (parts(uchar(list[i])) && !--count) return list.substr(0, i);
    return list;
}

// An entry whose when word were lost would run on every key, so a list that is too long ends at the same entry in
// all five buffers.
static void load_lists(const std::array<std::string_view, 5>& lists, const std::array<Buffer, 5>& buffers)
{
    size_t count = SIZE_MAX;
    // The tightest buffer decides for all five: if the whens hold only 12 entries, the sources are
    // cut to 12 too, even when more would fit.
    for (size_t i = 0; i < 5; ++i) count = std::min(count, entries_that_fit(lists[i], buffers[i].max));
    for (size_t i = 0; i < 5; ++i) {
        const std::string_view list = !count              ? std::string_view()
                                      : count == SIZE_MAX ? lists[i]
                                                          : first_entries(lists[i], count);
        uchar* text = buffers[i].text;
        std::copy(list.begin(), list.end(), text);
        text[list.size()] = 0;
        // Both separators become 255, so the readers of the buffers meet only one kind.
        replace(text, 254, 255);
    }
}

template <size_t N>
static Buffer buffer(uchar (&text)[N])
{
    // Leaves room for the terminator that load_lists writes. The parameter is a reference to an
    // array, so that the size comes from the field itself.
    return {text, int(N - 1)};
}

static std::array<Buffer, 5> screen_buffers(PWS* pws)
{
    return {buffer(pws->scr_sources), buffer(pws->scr_tiles), buffer(pws->scr_entries), buffer(pws->scr_args),
            buffer(pws->scr_whens)};
}

static std::array<Buffer, 5> prompt_buffers(PWS* pws)
{
    return {buffer(pws->pmt_sources), buffer(pws->pmt_tiles), buffer(pws->pmt_entries), buffer(pws->pmt_args),
            buffer(pws->pmt_whens)};
}

// Without a record or its buffer nothing changes, and the old lists stay. A screen without sources
// gets five empty lists, whatever its other fields hold.
void loadscrfuncs(MMD* record)
{
    PWS* pws = krt_pws();
    if (!record || !record->MMD_buf) return;
    nullscreenarrays(record);
    clear(pws->G_2control, GC2_REBUILD_PROMPTS);
    pws->scr_idle = 1;
    std::array<std::string_view, 5> lists{};
    if (has_words(fdget(record, rec::screen::sources, 0)))
        for (size_t i = 0; i < 5; ++i) lists[i] = ctext(fdget(record, screen_fields[i], 0)).whole();
    load_lists(lists, screen_buffers(pws));
    // The prompt list still loaded belongs to the screen before; without sources it can't run
    // here.
    empty(pws->pmt_sources);
}

// Reads the line numbered like the current prompt, so G_prompt must be set before the call. Prompt
// 0, or a prompt without sources, empties all five buffers.
void loadpmtfuncs(MMD* record)
{
    PWS* pws = krt_pws();
    if (!record || !record->MMD_buf) return;
    std::array<std::string_view, 5> lists{};
    if (pws->G_prompt && has_words(fdget(record, rec::screen::p_sources, pws->G_prompt)))
        for (size_t i = 0; i < 5; ++i) lists[i] = ctext(fdget(record, prompt_fields[i], pws->G_prompt)).line();
    load_lists(lists, prompt_buffers(pws));
}

// Functions reload the buffers while their list runs, so every run has a copy.
static FunctionLists copy_of(ctext sources, ctext tiles, ctext entries, ctext args, ctext whens)
{
    FunctionLists lists;
    cpc(sources, lists.sources, sizeof lists.sources - 1);
    cpc(tiles, lists.tiles, sizeof lists.tiles - 1);
    cpc(entries, lists.entries, sizeof lists.entries - 1);
    cpc(args, lists.args, sizeof lists.args - 1);
    cpc(whens, lists.whens, sizeof lists.whens - 1);
    return lists;
}

static FunctionLists screen_lists(const PWS* pws)
{
    return copy_of(pws->scr_sources, pws->scr_tiles, pws->scr_entries, pws->scr_args, pws->scr_whens);
}

static FunctionLists prompt_lists(const PWS* pws)
{
    return copy_of(pws->pmt_sources, pws->pmt_tiles, pws->pmt_entries, pws->pmt_args, pws->pmt_whens);
}

ushort pmtfunc(ctext sources, ctext tiles, ctext entries, ctext args, ctext whens, ushort type, ushort* result)
{
    return run_lists(krt_pws(), copy_of(sources, tiles, entries, args, whens), type, result);
}

// These runners differ in the lists they copy and in the type: the first two pass list_type as it
// stands, run_prompt_keys a fixed 2 and run_system_list a fixed 0.
ushort run_screen_list(PWS* pws, ushort* result) { return run_lists(pws, screen_lists(pws), pws->list_type, result); }
ushort run_prompt_list(PWS* pws, ushort* result) { return run_lists(pws, prompt_lists(pws), pws->list_type, result); }
ushort run_prompt_keys(PWS* pws) { return run_lists(pws, prompt_lists(pws), 2, nullptr); }

ushort run_system_list(PWS* pws, ushort* result)
{
    return run_lists(pws, copy_of(gbl->G_sourceS, gbl->G_tileS, gbl->G_entryS, gbl->G_argsS, gbl->G_whenS), 0, result);
}

// Runs the entries marked for an occasion, each as a list of its own without a when word.
static ushort run_marked(PWS* pws, const FunctionLists& lists, u32 mark)
{
    const uchar *source = lists.sources, *tile_no = lists.tiles, *entry = lists.entries, *arg = lists.args,
                *when = lists.whens;
    while (has_words(source)) {
        const u32 w = u32(s8btd(when));
        // A word with all bits set would match every occasion, so it is ruled out first.
        if (w != 0xFFFFFFFF && (w & mark)) {
            FunctionLists one{};
            cpn(source, one.sources, 19);
            cpn(tile_no, one.tiles, 19);
            cpn(entry, one.entries, 19);
            cpn(arg, one.args, 99);
            // A result of 0 ends the walk: later entries don't run, and the caller gets the 0.
            if (!run_lists(pws, one, 0, nullptr)) return 0;
            if (mark == WHEN_SCREEN_OPEN && take(pws->G_1control, GC1_START_REFUSED)) return 0;
        }
        // All five step on together, for skipped entries too; otherwise a source would be paired
        // with the arguments of another.
        for (const uchar** list : {&source, &tile_no, &entry, &arg, &when}) *list = fdsub(*list);
    }
    return 1;
}

ushort run_open_funcs(PWS* pws) { return run_marked(pws, screen_lists(pws), WHEN_SCREEN_OPEN); }
ushort run_close_funcs(PWS* pws) { return run_marked(pws, screen_lists(pws), WHEN_SCREEN_CLOSE); }

ushort run_enter_funcs(PWS* pws)
{
    // The prompt's functions come first, and if they return 0 the screen's are not run.
    return run_marked(pws, prompt_lists(pws), WHEN_PROMPT_ENTRY) &&
           run_marked(pws, screen_lists(pws), WHEN_PROMPT_ENTRY);
}

void scr_exec(ushort exit)
{
    PWS* pws = krt_pws();
    if (!*pws->scr_tiles) return;
    // The functions see the given exit code only during this run; the old one returns afterwards.
    const Keep asked(pws->aux_inp.exit_code, exit);
    run_screen_list(pws);
}

void _did_it_change(void)
{
    PWS* pws = krt_pws();
    set(pws->G_control, GC_CHANGED);
    if (*pws->scr_tiles) run_screen_list(pws);
}

// Only raises the flag. idlefunc lowers it after its lists, and line_changed puts back the value
// it found.
void stop_funcs(void) { krt_pws()->stopfuncs = 1; }
void sreentryfncOBS(void) {}

namespace
{
// Runs one prompt's functions while the cursor may stand elsewhere, and decides where it stands afterwards.
class PromptRun
{
public:
    // Takes down the cursor and the stay bit as they are now, so it must be built before anything
    // moves the prompt.
    PromptRun(PWS* pws, u16 pmt, u16 line, u32 bits)
        : pws(pws),
          pmt(pmt),
          line(line),
          bits(bits),
          prompt_before(pws->G_prompt),
          line_before(pws->G_fldlin),
          stayed_before(has(pws->G_control, GC_STAY))
    {
    }
    ushort run();

private:
    PWS* pws;
    u16 pmt, line;
    u32 bits;
    u16 prompt_before, line_before;
    bool stayed_before;

    // Tells what the caller asked for, whereas list_member in run tells what the prompt is. The
    // two can differ.
    bool in_list() const { return bits & PA_LIST_ROW; }
    void cursor_back();
    void run_functions();
    void follow_cursor();
    void settle();
};
}  // namespace

// Moves the numbers only. The loaded lists still belong to the other prompt until loadpmtfuncs is
// called.
void PromptRun::cursor_back()
{
    pws->G_prompt = prompt_before;
    pws->G_fldlin = line_before;
}

void PromptRun::run_functions()
{
    pws->exit_key = pws->aux_inp.exit_code;
    if (!has_prompt_lists(pws)) return;
    if (gbl->caret_on) ShowCaretKeyentry(0);
    const bool touched = has(pws->G_6control, GC6_TOUCH_LISTS);
    // With the touch bit set, the entry functions are left out and the prompt's list runs as type
    // 4.
    if (!touched) {
        const Keep exit(pws->aux_inp.exit_code);
        // The entry functions see 0 in place of the release code; the true code is back before the
        // prompt's own list runs.
        if (pws->aux_inp.exit_code == EXIT_RELEASE) pws->aux_inp.exit_code = 0;
        run_enter_funcs(pws);
    }
    ushort none_called = 1;
    if (touched) pws->list_type = 4;
    run_prompt_list(pws, &none_called);
    pws->list_type = 0;
    if (!none_called) set(pws->G_1control, GC1_PROMPT_RAN);
}

// A function moved the cursor, or asked to stay: the input goes on at the new place.
void PromptRun::follow_cursor()
{
    // A move counts only together with the stay bit and a prompt other than 0. Otherwise the
    // cursor returns, and the text, lists and box below are loaded for the old place.
    if (!has(pws->G_control, GC_STAY) || !pws->G_prompt) cursor_back();
    cpn(fdget(nullptr, pws->G_prompt, pws->G_fldlin), pws->G_kout, 2049);
    set(pws->G_3control, GC3_LISTS_RELOADED);
    loadpmtfuncs(pws->screenMMD);
    prompt_c* p = record_of(pws, pws->G_prompt);
    if (!p) return;
    pws->aux_inp.xyz = &p->value_box;
    if (in_list() && !pws->G_lbuttondown && !pws->G_mouse_funcval && !pws->G_mouse_menu && !p->group)
        display_prompt(CF_LABEL | CF_VALUE | CF_CURRENT);
}

void PromptRun::settle()
{
    const bool stays = has(pws->G_control, GC_STAY);
    // A stay bit that was already set before the run is no request by these functions, so it
    // doesn't count as a move.
    const bool unmoved = pws->G_prompt == pmt && (stayed_before || !stays);
    if (!unmoved && !has(pws->G_6control, GC6_TOUCH_LISTS)) return follow_cursor();
    cursor_back();
    loadpmtfuncs(pws->screenMMD);
}

// Returns whether the prompt is a list row, and 0 without running anything if the action has none
// of the wanted bits or is a control. With bits of 0, the first test is left out.
ushort PromptRun::run()
{
    const prompt_c* p = record_of(pws, pmt);
    const u64 word = p ? p->action : 0;
    if ((bits && !(word & bits)) || (word & PA_CONTROL)) return 0;
    DrawingLock drawing(pws);
    // What was typed stands in another prompt: this one's password protects nothing now.
    const Keep password(pws->in_password, u16(pws->in_password || pmt != prompt_before));
    pws->G_prompt = pmt;
    pws->G_fldlin = line;
    if (in_list() && !pws->G_lbuttondown && !pws->G_mouse_menu && p && !p->group) display_prompt(CF_LABEL | CF_VALUE);
    loadpmtfuncs(pws->screenMMD);
    const bool list_member = word & PA_LIST_ROW;
    // Done after the lists are loaded: the functions of the row run while the cursor stands where
    // it was.
    if (list_member && !pws->G_mouse_menu) cursor_back();
    run_functions();
    if (in_list()) pws->aux_inp.exit_code = 0;
    // Comes after the reset above, so this exit code wins over the 0 for a list row.
    if (take(pws->G_2control, GC2_EXIT_NOTHING)) pws->aux_inp.exit_code = EXIT_NOTHING;
    settle();
    if (in_list()) pws->aux_inp.cursor = pws->l_edit = u16(pws->aux_inp.start_cursor);
    return list_member;
}

ushort pmt_exec(ushort pmt, ushort line, u32 action)
{
    PWS* pws = krt_pws();
    InUse use(pws);
    return PromptRun(pws, pmt, line, action).run();
}

// Runs an armed list. One that calls nothing, or ends the event, is not asked again until the next prompt.
// False = the event has been dealt with.
template <class Armed>
static bool run_armed(Armed& armed, bool filled, PWS* pws, ushort (*run)(PWS*, ushort*))
{
    // Starts at 1, so an unarmed or empty list, which isn't run at all, also ends up disarmed and
    // lets the next level go on.
    ushort none_called = 1;
    const bool goes_on = !armed || !filled || run(pws, &none_called);
    if (none_called || !goes_on) armed = 0;
    return goes_on;
}

namespace
{
// The editor's own work on the text, which an idle function that shows a field would spoil.
struct KeepEditedText {
    explicit KeepEditedText(PWS* pws) : area(pws->inps ? pws->inps->work_area : nullptr)
    {
        // There may be no editor at work; then area is null and both copies are left out.
        if (area) cpbuf(area, kept, sizeof kept);
    }
    ~KeepEditedText()
    {
        if (area) cpbuf(kept, area, sizeof kept);
    }
    uchar *area, kept[sizeof(keyentry_static::work_area)];
};

// What the event must leave as it was.
struct EditorState {
    // Each value is kept without a new one being set, so the callers may overwrite the exit code
    // and key freely.
    explicit EditorState(PWS* pws)
        : exit(pws->aux_inp.exit_code), key(pws->exit_key), x(pws->G_caret_x), y(pws->G_caret_y)
    {
    }
    Keep<u16> exit, key;
    Keep<i16> x, y;
};
}  // namespace

// A line that was changed from another one, as by a paste over several: its functions find it as if just left.
i16 line_changed(ushort pmt, ushort line)
{
    PWS* pws = krt_pws();
    InUse use(pws);
    EditorState state(pws);
    const Keep flag(pws->l_flag), edit(pws->l_edit), stop(pws->stopfuncs);
    KeepEditedText text(pws);
    const bool stays = has(pws->G_control, GC_STAY);
    const u16 prompt_before = pws->G_prompt, line_before = pws->G_fldlin;
    pws->G_prompt = pmt;
    pws->G_fldlin = line;
    if (pmt != prompt_before) loadpmtfuncs(pws->screenMMD);
    cpn(fdget(nullptr, pmt, line), pws->G_kout, 2049);
    set(pws->G_control, GC_CHANGED);
    gbl->G_rckav = RES_CHANGED;
    // Cleared first, so that finding it set after the run means that a function of this line asked
    // for it.
    clear(pws->G_control, GC_STAY);
    pws->exit_key = pws->aux_inp.exit_code = EXIT_ENTER;
    const u16 lines = fdlin(nullptr, pmt);
    // A copy of its own, since the functions may rewrite the text that fdget points to.
    const std::string next(ctext(fdget(nullptr, pmt, u16(line + 1))).line());
    if (has_prompt_lists(pws)) run_prompt_list(pws);
    // Where a function sends the cursor next says nothing about the lines.
    const bool is_sent = has(pws->G_control, GC_STAY);
    i16 moved = !is_sent && pws->G_prompt == pmt ? i16(pws->G_fldlin - line) : i16(0);
    const i16 opened = i16(fdlin(nullptr, pmt) - lines);  // under it, too: a kit brings its parts
    if (opened > 0 && !next.empty() && next == ctext(fdget(nullptr, pmt, u16(line + 1 + opened))).line())
        moved = opened;
    pws->G_prompt = prompt_before;
    pws->G_fldlin = line_before;
    // Follows the return of G_prompt, as loadpmtfuncs reads the lists of the current prompt.
    if (pmt != prompt_before) loadpmtfuncs(pws->screenMMD);
    stays ? set(pws->G_control, GC_STAY) : clear(pws->G_control, GC_STAY);
    set(pws->G_control, GC_CHANGED);
    return moved;
}

ushort keypress_when(void)
{
    PWS* pws = krt_pws();
    EditorState state(pws);
    const Keep flag(pws->l_flag), prompt(pws->G_prompt), line(pws->G_fldlin);
    pws->G_prompt_save = pws->G_prompt;
    pws->G_fldlin_save = pws->G_fldlin;
    pws->exit_key = pws->aux_inp.exit_code = EXIT_KEYPRESS;
    // Prompt, screen and system follow in this order, and a level that deals with the event keeps
    // the later ones from running. Those stay armed and count in the result, which is the number
    // of levels to ask again, 0 to 3.
    if (run_armed(pws->pmt_keypress, has_prompt_lists(pws), pws, run_prompt_list) &&
        run_armed(pws->scr_keypress, *pws->scr_tiles, pws, run_screen_list))
        run_armed(gbl->gbl_keypress, *gbl->G_tileS, pws, run_system_list);
    return u16((pws->pmt_keypress != 0) + (pws->scr_keypress != 0) + (gbl->gbl_keypress != 0));
}

ushort idlefunc(void)
{
    PWS* pws = krt_pws();
    auto armed = [pws] { return u16(pws->scr_idle + pws->pmt_idle + gbl->gbl_idle); };
    // Returns 0 in both cases. The off bit is also set by light in links.cpp, so idle functions
    // rest while a link is lit.
    if (has(pws->G_1control, GC1_IDLE_OFF) || !armed()) return has(pws->G_1control, GC1_IDLE_OFF) ? 0 : armed();
    EditorState state(pws);
    const Keep edit(pws->l_edit);
    KeepEditedText text(pws);
    WithBits idle(pws->G_3control, GC3_IDLE_OR_BAR);
    pws->aux_inp.exit_code = EXIT_IDLE;
    if (run_armed(pws->pmt_idle, has_prompt_lists(pws), pws, run_prompt_list) &&
        run_armed(pws->scr_idle, *pws->scr_tiles, pws, run_screen_list))
        run_armed(gbl->gbl_idle, *gbl->G_tileS, pws, run_system_list);
    // A stop asked for during this run must not reach the next one.
    pws->stopfuncs = 0;
    return armed();
}

// Loads the current screen again by name and runs it with the two marks set, then takes both away.
// The result is the shared G_kout, which follow_cursor and line_changed also write, so it must be
// used or copied before other functions run. G_prompt is left at pmt.
uchar* get_keyentry(ushort pmt)
{
    PWS* pws = krt_pws();
    InUse use(pws);
    set(pws->G_7control, GC7_IN_GET_KEYENTRY);
    pws->G_prompt = pmt;
    pws->do_get_keyentry = 1;
    pws->G_still_lit = 0;
    uchar name[100]{};
    cpn(pws->ScreenName, name, 80);
    load_screen_mods(name);
    scrnexec();
    clear(pws->G_7control, GC7_IN_GET_KEYENTRY);
    pws->do_get_keyentry = 0;
    return pws->G_kout;
}
