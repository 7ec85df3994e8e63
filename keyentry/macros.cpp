// Programs drive other screens by typing into them. What is queued for a screen stands in its buffer as a text ended by
// 0, and its key wait takes it from there before it looks at the keyboard.
//
//     b                  a character, 1 to 248
//     253 k  252 k  251 k    the key k, 256 + k, 512 + k
//     250 n  249 n           to prompt n, to line n
//     254 a b c              any other code: 6 bits in each byte, above 192
//     255                    a text begins: it takes the place of the line's value
#include "editing.h"

namespace
{
constexpr int macro_size = 1000, macro_waits = 800;
constexpr uchar text_begins = 255, any_code = 254;
constexpr struct {
    uchar prefix;
    u16 base;
} prefixes[] = {{249, KEY_TO_LINE}, {250, KEY_TO_PROMPT}, {251, 512}, {252, 256}, {253, 0}};
}  // namespace

static std::string entry_of(u16 key)
{
    for (const auto& p : prefixes) {
        if (key < p.base) continue;
        const int rest = key - p.base;
        if (rest > 0 && rest < 256) return {char(p.prefix), char(rest)};
        break;
    }
    return {char(any_code), char(192 | key >> 12), char(192 | (key >> 6 & 63)), char(192 | (key & 63))};
}

// The entry at the start of the buffer, and its length.
static u16 read_entry(const uchar* at, int& length)
{
    length = 1;
    if (*at == text_begins) return KEY_NEW_TEXT;
    if (*at == any_code) {
        for (int i = 1; i < 4; ++i)
            if (!at[i]) return 0;
        length = 4;
        return u16((at[1] & 63) << 12 | (at[2] & 63) << 6 | (at[3] & 63));
    }
    for (const auto& p : prefixes) {
        if (*at != p.prefix) continue;
        if (!at[1]) return 0;
        length = 2;
        return u16(p.base + at[1]);
    }
    return *at;
}

static int queued(PWS* pws)
{
    LockWord lock(pws->autofill_lock);
    return pws->G_auto_buf ? lenstr(pws->G_auto_buf) : 0;
}

// The routine that is running, and whether the user has stopped it: the rest of what it types would land anywhere.
static std::atomic<u32> worker_thread = 0;
static std::atomic<bool> is_broken_off = false;

static bool is_stopped_routine() { return is_broken_off && GetCurrentThreadId() == worker_thread; }

// A function of the screen types, or the report that it shows.
static bool types_for_itself(PWS* pws) { return GetCurrentThreadId() != worker_thread && krt_pws() == pws; }

// A screen that cannot take keys just now must not be waited for, least of all by itself or by the screen that it
// waits for.
static bool can_wait_for(PWS* pws)
{
    return GetCurrentThreadId() != gbl->base_threadID && !types_for_itself(pws) && !pws->waiting_for_screen_exit &&
           pws->app_handle && !(pws->G_11control & GC11_MACRO_NO_WAIT) && gbl->quit != 3;
}

static void wait_while_busy(PWS* pws)
{
    while (pws->G_auto_mode == 255 && gbl->quit != 3) pause_ms(1);
}

// Mode 10: the screen is driven, and the keyboard waits. What a screen types for itself (4) is no macro that Esc could
// stop: the key that closed another screen may still be down.
static void begin_macro(PWS* pws, bool has_keys = true)
{
    wait_while_busy(pws);
    uchar off = 0;
    const uchar mode = has_keys && types_for_itself(pws) ? 4 : 10;
    if (pws->G_auto_mode.compare_exchange_strong(off, mode))
        GetAsyncKeyState(VK_ESCAPE);  // an earlier Esc was not for it
}

// The buffer grows only when its reader cannot be waited for.
static void append(PWS* pws, const std::string& entry)
{
    LockWord lock(pws->autofill_lock);
    const size_t used = pws->G_auto_buf ? size_t(lenstr(pws->G_auto_buf)) : 0, needed = used + entry.size() + 1;
    if (!pws->G_auto_buf || needed > pf_heap_size(pws->heap_handle, pws->G_auto_buf)) {
        const size_t size = std::max<size_t>(macro_size, pws->G_auto_buf ? needed * 2 : needed);
        uchar* grown = static_cast<uchar*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, size));
        if (!grown) return;
        if (pws->G_auto_buf) {
            memcpy(grown, pws->G_auto_buf, used);
            HeapFree(pws->heap_handle, 0, pws->G_auto_buf);
        }
        pws->G_auto_buf = grown;
    }
    memcpy(pws->G_auto_buf + used, entry.data(), entry.size());
    pws->G_auto_buf[used + entry.size()] = 0;
    if (pws->event_handle[0]) SetEvent(pws->event_handle[0]);
}

static void append_when_there_is_room(PWS* pws, const std::string& entry)
{
    while (queued(pws) + entry.size() >= macro_size && queued(pws) && can_wait_for(pws)) pause_ms(1);
    append(pws, entry);
}

void put_auto_wait(PWS* pws)
{
    if (!pws || !can_wait_for(pws)) return;
    InUse alive(pws);
    wait_while_busy(pws);
    while (queued(pws) > macro_waits && can_wait_for(pws)) {
        begin_macro(pws);
        pause_ms(1);
    }
}

void put_auto_data(PWS* pws, ctext text)
{
    if (is_stopped_routine()) return;
    if (!pws) pws = krt_pws();
    InUse alive(pws);
    const bool only_routine = !pws->G_auto_mode && !queued(pws) && text.line().empty();
    begin_macro(pws, !only_routine);
    if (only_routine) {
        if (pws->event_handle[0]) SetEvent(pws->event_handle[0]);
        return;
    }
    std::string entry(1, char(text_begins));
    for (const char c : text.line()) {
        if (uchar(c) < 249)
            entry += c;
        else
            entry += entry_of(uchar(c));
        if (entry.size() > macro_size / 2) {  // longer than the buffer: in pieces
            append_when_there_is_room(pws, entry);
            entry.clear();
        }
    }
    append_when_there_is_room(pws, entry);
    put_auto_wait(pws);
}

// Where the cursor will be when all that is queued has been typed; 0 = nobody knows.
static u16 prompt_to_come(PWS* pws, bool line)
{
    LockWord lock(pws->autofill_lock);
    u16 place = line ? pws->G_fldlin : pws->G_prompt;
    const uchar* at = pws->G_auto_buf;
    for (int length; at && *at; at += length) {
        const u16 key = read_entry(at, length);
        if (key == KEY_NEW_TEXT || (key >= 32 && key < 249)) continue;
        if (key < KEY_TO_PROMPT)
            place = 0;
        else if (line == (key >= KEY_TO_LINE))
            place = u16(key - (line ? KEY_TO_LINE : KEY_TO_PROMPT));
    }
    return place;
}

void put_auto_spec_key(PWS* pws, ushort key)
{
    if (is_stopped_routine()) return;
    if (!pws) pws = krt_pws();
    InUse alive(pws);
    const bool to_line = key >= KEY_TO_LINE, to_prompt = !to_line && key >= KEY_TO_PROMPT;
    const u16 place = u16(to_line ? key - KEY_TO_LINE : key - KEY_TO_PROMPT);
    if ((to_line || to_prompt) && prompt_to_come(pws, to_line) == place) return;
    begin_macro(pws);
    append_when_there_is_room(pws, entry_of(key));
    put_auto_wait(pws);
    if (!to_line && !to_prompt) return;
    const u16& now = to_line ? pws->G_fldlin : pws->G_prompt;
    for (int i = 0; i < 10 && now != place && can_wait_for(pws); ++i) pause_ms(1);
}

void remove_auto_spec_key(PWS* pws, ushort key, ushort reps)
{
    if (!pws) pws = krt_pws();
    InUse alive(pws);
    LockWord lock(pws->autofill_lock);
    if (!pws->G_auto_mode || !pws->G_auto_buf) return;
    for (uchar* at = pws->G_auto_buf; *at && reps;) {
        int length;
        const bool found = read_entry(at, length) == key && length > 1;
        if (!found) {
            at += length;
            continue;
        }
        memmove(at, at + length, size_t(lenstr(at + length)) + 1);
        --reps;
    }
}

void auto_mode_on(PWS* pws)
{
    if (!pws) pws = krt_pws();
    GetAsyncKeyState(VK_ESCAPE);
    const uchar mode = uchar(sbtos(pws->G_arg));
    pws->G_auto_mode = mode ? mode : uchar(10);
    start_auto_data();
    pws->kctrl = 0;
}

// Keys queued for one screen before the other one stood.
void krt_hand_keys(PWS* from, PWS* to)
{
    std::string keys;
    {
        LockWord lock(from->autofill_lock);
        if (!from->G_auto_buf || !*from->G_auto_buf) return;
        keys = reinterpret_cast<char*>(from->G_auto_buf);
        *from->G_auto_buf = 0;
        from->G_auto_mode = 0;
    }
    begin_macro(to);
    append(to, keys);
}

// ---- the driven screen's side

bool has_macro_keys(PWS* pws) { return queued(pws) > 0; }

void forget_macro(PWS* pws)
{
    LockWord lock(pws->autofill_lock);
    if (pws->G_auto_buf) *pws->G_auto_buf = 0;
    pws->G_auto_mode = 0;
    pws->auto_data_routine = nullptr;
    is_broken_off = worker_thread != 0;
}

bool take_macro_key(PWS* pws, u16& key)
{
    LockWord lock(pws->autofill_lock);
    uchar* buffer = pws->G_auto_buf;
    const bool taken = buffer && *buffer;
    if (taken) {
        int length;
        key = read_entry(buffer, length);
        memmove(buffer, buffer + length, size_t(lenstr(buffer + length)) + 1);
    }
    const bool drives = pws->G_auto_mode >= 10 && gbl->G_control & GBL_MACRO_WORKER;  // there may be more
    const bool over = (!buffer || !*buffer) && !drives;
    if (over && (taken || pws->G_auto_mode == 10)) pws->G_auto_mode = 0;
    return taken;
}

// Only one macro routine runs in the process; whatever ends it lets the next one begin.
static void worker_ended(void*)
{
    worker_thread = 0;
    is_broken_off = false;
    gbl->G_control &= ~GBL_MACRO_WORKER;
}

static void run_routine(void* workspace)
{
    pf_hold(worker_ended, gbl);
    worker_thread = GetCurrentThreadId();
    if (void (*routine)() = static_cast<PWS*>(workspace)->auto_data_routine) routine();
    pf_drop(gbl);
    worker_ended(nullptr);
}

void start_macro_worker(PWS* pws)
{
    if (!pws->auto_data_routine || has_macro_keys(pws)) return;
    if (gbl->G_control.fetch_or(GBL_MACRO_WORKER) & GBL_MACRO_WORKER) return;
    constexpr u32 trace = 690;
    if (!krt_thread(trace, pws, run_routine, pws)) return worker_ended(nullptr);
    for (int i = 0; i < 100 && !has_macro_keys(pws) && (gbl->G_control & GBL_MACRO_WORKER); ++i) pause_ms(1);
}
