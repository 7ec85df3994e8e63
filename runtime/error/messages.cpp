// Texts that are shown: most wait for a key, some go by themselves.
#include "error.h"
#include "warned.h"

namespace
{

constexpr u32 notice_seconds = 3;
constexpr i32 far_away = 10000;
constexpr u32 found_seconds = 60, found_ms_after_key = 2000;

struct Timed {
    PWS* pws;
    MMD* record;
    u32 number, ms, ms_after_key;
};

// A notice goes when its time is up or when the next key has been taken; others stay a moment for a quick typist.
void watch_notice(void* given)
{
    const std::unique_ptr<Timed> timed(static_cast<Timed*>(given));
    PWS* pws = timed->pws;
    const u32 start = timeGetTime();
    // A later box, which may be a question, can get the same handle.
    const auto still_shown = [&] {
        return pws->G_hlpmsgMMD == timed->record && timed->record->MMD_age == timed->number && gbl->quit != 3;
    };
    const auto wait = [&](u32 since, u32 ms, bool until_key) {
        while (still_shown() && timeGetTime() - since < ms && !(until_key && pws->G_12control & GC12_PRESSED))
            Sleep(20);
    };
    wait(start, timed->ms, true);
    wait(timeGetTime(), timed->ms_after_key, false);
    if (still_shown()) unhelp_notice(timed->record, timed->number);
}

MMD* show_help_of_prompt(PWS* pws)
{
    constexpr i32 help = 18, help_y = 19, help_x = 20;
    const u16 prompt = pws->G_prompt;
    if (!pws->screenMMD || !prompt) return nullptr;
    uchar text[2000], row[12], column[12];
    cpn(fdget(pws->screenMMD, help, prompt), text, sizeof text - 1);
    cpn(fdget(pws->screenMMD, help_y, prompt), row, sizeof row - 1);
    cpn(fdget(pws->screenMMD, help_x, prompt), column, sizeof column - 1);
    if (!text[0]) return nullptr;
    Notice box = notice(MSGF_NOTE, text);
    if (row[0] || column[0]) {
        box.flags |= MSGF_PIXELS;
        place(pws, box, u16(sbtos(row)), u16(sbtos(column)));
    } else if (const prompt_c* owner = prompt <= pws->maxprompt ? pws->pmtrec[prompt] : nullptr) {
        box.x = owner->value_box.x;  // under the field that it explains
        box.y = owner->value_box.y + owner->value_box.d + 4;
        box.keeps_aside = true;
    }
    MMD* shown = show_box(pws, box);
    pws->G_hlppmt = shown ? prompt : u16(0);
    return shown;
}

// In the middle of a filing nobody waits for a key: that would land the half of it. The notice goes by itself.
bool is_filing() { return krt_unwritten() != 0; }

bool runs(u32 function)
{
    const auto* trace = static_cast<krt_trace*>(gbl->tls_trace_handle ? TlsGetValue(gbl->tls_trace_handle) : nullptr);
    return trace && trace->function[0] == function;
}

// It writes what a screen has filed, whose user goes on elsewhere, or it is a report that has no window yet, and may
// end without one.
bool works_apart(const PWS* pws)
{
    return runs(TRACE_FILING) ||
           (!pws && (runs(TRACE_PROGRAM) || runs(TRACE_START)) && !(krt_pws()->G_control & GC_QUIET));
}

// What was found for an entry, for whoever wants to make sure: nothing that anybody has to answer.
bool only_tells(u32 flags)
{
    constexpr u32 matters = MSGF_PLACED | MSGF_PIXELS | MSGF_SERIOUS | MSGF_ATTENTION | MSGF_ERROR | MSGF_QUESTION;
    return (flags & MSGF_BOX_STAYS) == MSGF_BOX_STAYS && !(flags & matters);
}

// What is wrong with one line of a report is wrong with the next thousand, too.
bool is_new_on_paper(ctext text)
{
    constexpr u32 same_report_ms = 60'000;
    thread_local size_t told = 0;
    thread_local u32 when = 0;
    const size_t now = std::hash<std::string_view>()(text.whole()) | 1;
    const bool is_new = told != now || timeGetTime() - when > same_report_ms;
    told = now;
    when = timeGetTime();
    return is_new;
}

}  // namespace

void take_away_later(PWS* pws, u32 seconds, u32 ms_after_key)
{
    static std::atomic<u32> notices;
    MMD* const record = pws->G_hlpmsgMMD;
    if (!record) return;
    pws->G_10control &= ~GC10_INPUT_SEEN;  // no VOID mark over it
    pws->G_12control &= ~GC12_PRESSED;     // the release of the button that called it up takes nothing away
    auto* timed = new Timed{pws, record, record->MMD_age = ++notices, seconds * 1000, ms_after_key};
    if (!krt_thread(TRACE_LOOP, pws, watch_notice, timed)) delete timed;
}

u16 message(u32 flags, ctext text)
{
    if (is_heard(text)) return 1;
    write_log(flags, text);
    PWS* pws = screen_of_thread();
    const bool objection = flags & MSGF_OBJECTION;
    if (is_quiet(pws)) {
        // Damage found while the menu is read, or behind a quiet search, is told once only: somebody must see it.
        const bool matters = flags & MSGF_SERIOUS || works_apart(pws) || (is_printing(pws) && is_new_on_paper(text));
        if (matters && gbl->frame_handle && gbl->quit != 3) tell_later(std::string(text.whole()));
        return 1;
    }
    if (flags & MSGF_SERIOUS) MessageBeep(0);
    Notice box = notice(objection ? flags | MSGF_WARNING : flags, text);
    box.is_plain = true;
    if (!objection && is_filing()) flags |= MSGF_TIMED;
    if (flags & (MSGF_TIMED | MSGF_GO_ON) || pws->G_auto_mode) {  // a macro has nobody who could acknowledge
        box.keeps_aside = true;
        if (flags & MSGF_TIMED && !(flags & MSGF_NOTE)) pws->G_12control |= GC12_WARNED;
        if (show_box(pws, box) && !(flags & MSGF_GO_ON && !(flags & MSGF_TIMED))) take_away_later(pws, notice_seconds);
        return 1;
    }
    if (objection)
        box.choices = {{KEY_ENTER, "Accept"}, {KEY_ESC, "Change"}};
    else
        box.choices = {{KEY_ENTER, "OK"}};
    const u16 key = ask(pws, box);
    if (!objection || key == KEY_ENTER) return 1;
    gbl->G_rckav |= RES_REFUSED;
    return 0;
}

MMD* errmsg(u32 flags, ctext text, u16 row, u16 col, ctext, ctext)
{
    if (is_heard(only_tells(flags) ? ctext(nullptr) : text)) return nullptr;
    PWS* pws = screen_of_thread();
    if (!text.given() && (flags & MSGF_PROMPT_HELP) == MSGF_PROMPT_HELP)
        return is_quiet(pws) ? nullptr : show_help_of_prompt(pws);
    write_log(flags, text);
    if (is_quiet(pws)) return nullptr;
    Notice box = notice(flags, text);
    if (flags & (MSGF_PLACED | MSGF_PIXELS)) place(pws, box, row, col);
    if (only_tells(flags) && !pws->G_auto_mode) {
        box.keeps_aside = true;
        box.x = box.y = far_away;  // all come at one place, the lower right corner
        MMD* shown = show_box(pws, box);
        take_away_later(pws, found_seconds, found_ms_after_key);
        return shown;
    }
    if (!(flags & MSGF_ERROR) || flags & MSGF_BOX || pws->G_auto_mode || is_filing()) {
        MMD* shown = show_box(pws, box);
        if (shown && (flags & MSGF_BOX_STAYS) == MSGF_BOX) {
            pws->G_hlppmt = pws->G_prompt;
            pws->G_5control |= GC5_HELP_FOLLOWS;
            pws->G_12control |= GC12_WARNED;
        }
        return shown;
    }
    ask(pws, box);  // any key; the caller takes the box away
    return pws->G_hlpmsgMMD;
}

u16 kaverr(u32 flags, u16 row, u16 col, ctext text, u16, u16)
{
    return errmsg(flags, text.given() ? text : ctext("End of list."), row, col) != nullptr;
}

void msg_window(ctext text, u16 row, u16 col, u16 seconds)
{
    PWS* pws = screen_of_thread();
    if (is_heard(text) || is_quiet(pws)) return;
    Notice box = notice(MSGF_NOTE, text);
    place(pws, box, row, col);
    if (show_box(pws, box) && seconds) take_away_later(pws, seconds);
}

// A link in a text carries data behind its first ";": a task to open, or what else there is to say.
u16 do_hotdata(u16 show)
{
    PWS* pws = krt_pws();
    const MMD* link = pws->G_help_hotdata;
    if (!link || !link->MMD_buf[0]) return 0;
    std::string text(reinterpret_cast<const char*>(link->MMD_buf));
    size_t cut = text.find(';');
    while (cut != text.npos && cut && text[cut - 1] == '\\') cut = text.find(';', cut + 1);
    if (cut == text.npos) return 0;
    const std::string data = text.substr(cut + 1);
    if (!show) {
        i16 tile_number = 0;
        u32 entry = 0;
        uchar argument[100] = {};
        u16 source = 0;
        u32 when = 0;
        const WithBits quiet(pws->G_control, GC_QUIET);
        if (func_resolve(data.c_str(), &source, &tile_number, &entry, &when, argument, 0, 0) && tile_number == -1) {
            screen(SCREEN_BY_NUMBER, 0, entry, "");
            return 1;
        }
    }
    Notice box = notice(MSGF_NOTE, data.c_str());
    box.x = pws->G_hot_x;
    box.y = pws->G_hot_y + 20;
    show_box(pws, box);
    return 0;
}

void noerrormsg_on() { krt_pws()->G_control |= GC_QUIET; }
void noerrormsg_off() { krt_pws()->G_control &= ~GC_QUIET; }
