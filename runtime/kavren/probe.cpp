// What somebody who plays a day at the screen asks the running system: which screen is in front, what a prompt shows,
// where to click. Everything it does goes through the same keys and windows as for a person.
#include "kavren.h"
#include "../menu/menu.h"
#include "rec/screen.h"
#include <charconv>

namespace host
{
namespace
{

// The screens may come and go meanwhile, so the loop's own thread is asked.
Front front()
{
    Front found;
    send_message(gbl->frame_handle, nullptr, WM_COMMAND, HOST_FRONT, u64(reinterpret_cast<std::uintptr_t>(&found)));
    return found;
}

bool waits_for_key(PWS* pws)
{
    if (pws->waiting_for_screen_exit) {  // for one that is open, not for one that comes or goes
        const PWS* child = pws->childPWS;
        return child && child->app_handle;
    }
    {
        LockWord lock(pws->key_lock);
        if (pws->kput_ptr && pws->kchar_buf[0]) return false;
    }
    return pf_test_waits(pws->event_handle[0]);
}

// Every screen has painted itself and waits for a key, or for another screen.
bool settled()
{
    // In this order: what the menu has started is handed to a screen's thread, and that opens a window.
    if (menu_at_work() || (gbl->G_control & GBL_MACRO_WORKER)) return false;
    lock_thread_pool(1);
    const i32 busy = gbl->thread_pool_count - gbl->threads_are_available;
    lock_thread_pool(0);
    if (!busy) return gbl->G_control & GBL_MENU_BUILT;
    std::vector<PWS*> open;
    send_message(gbl->frame_handle, nullptr, WM_COMMAND, HOST_SCREENS, u64(reinterpret_cast<std::uintptr_t>(&open)));
    // A form that prints behind the screens waits for its keys, too, and is none of those that are busy.
    const PWS* const shown = front().pws;
    return std::count_if(open.begin(), open.end(), waits_for_key) >= busy &&
           std::all_of(open.begin(), open.end(), [shown](PWS* pws) { return pws != shown || waits_for_key(pws); });
}

struct Place {
    u16 prompt = 0, line = 1;
};

u16 named_in(i32 field, PWS* pws, std::string_view name)
{
    const u16 last = pws->screenMMD ? fdlin(pws->screenMMD, field) : 0;
    const std::string wanted(name);
    for (u16 n = 1; n <= last; ++n)
        if (pws->pmtrec[n] && pws->pmtrec[n]->vanished != 1 && !cmpbn(fdget(pws->screenMMD, field, n), wanted.c_str()))
            return n;
    return 0;
}

u16 labelled(PWS* pws, std::string_view name) { return named_in(rec::screen::label, pws, name); }

// "NM" or "QO.3", a prompt's number, or the caption of a button: "F10 File". Some labels hold a point of their own, and
// some are numbers: "=42.3" is always the prompt of that number.
Place place_of(PWS* pws, std::string_view name)
{
    const bool is_number = name.starts_with('=');
    if (is_number) name.remove_prefix(1);
    Place place{is_number ? u16(0) : labelled(pws, name)};
    const size_t dot = name.rfind('.');
    if (!place.prompt && dot != name.npos && dot + 1 < name.size()) {
        std::from_chars(name.data() + dot + 1, name.data() + name.size(), place.line);
        name = name.substr(0, dot);
    }
    if (!place.prompt && !is_number) place.prompt = labelled(pws, name);
    if (!place.prompt && !is_number && !name.empty()) place.prompt = named_in(rec::screen::caption, pws, name);
    if (!place.prompt && !name.empty() && std::isdigit(uchar(name[0])))
        std::from_chars(name.data(), name.data() + name.size(), place.prompt);
    if (place.prompt > 512 || !pws->pmtrec[place.prompt]) place.prompt = 0;
    return place;
}

// The line's part of the value box, or the caption of a prompt that has none.
RECT box_of(PWS* pws, const Place& place)
{
    const prompt_c* prompt = pws->pmtrec[place.prompt];
    if (prompt->action & PA_LIST_ROW && prompt->lines == 1 && place.line > 1) return {};  // a list of one row
    const pcoord& box = prompt->value_box.w ? prompt->value_box : prompt->label_box;
    if (prompt->lines <= 1 || !prompt->value_box.w) return {box.x, box.y, box.x + box.w, box.y + box.d};
    const u16 group = prompt->group ? prompt->group : place.prompt;
    const u16 top = std::max<u16>(pws->pmtrec[group] ? pws->pmtrec[group]->topline : 1, 1);
    const i32 depth = (box.d - box.top_margin - box.bottom_margin) / prompt->lines;  // what is left lies below them all
    const i32 y = box.y + box.top_margin + (place.line - top) * depth;
    return {box.x, y, box.x + box.w, y + depth};
}

// While its user thinks a screen may paint something, and is at other prompts meanwhile.
std::string cursor()
{
    for (u32 ms = 0;; ++ms) {
        PWS* const pws = front().pws;
        if (!pws) return {};
        const bool waited = waits_for_key(pws);
        const std::string place = std::to_string(pws->G_prompt) + " " + std::to_string(pws->G_fldlin);
        if ((waited && waits_for_key(pws)) || ms == 500) return place;
        Sleep(1);
    }
}

i32 answer_with(BUF answer, u32 size, const std::string& text)
{
    cpn(("=" + text).c_str(), static_cast<uchar*>(answer), i32(size) - 1);  // never empty, so that "ok" differs
    return 1;
}

std::string box_text(const Front& at)
{
    const PWS* pws = at.pws;
    if (!pws->G_hlpmsgMMD || !pws->G_hlp_w) return {};
    const RECT area{pws->G_hlp_x, pws->G_hlp_y, pws->G_hlp_x + pws->G_hlp_w, pws->G_hlp_y + pws->G_hlp_d};
    char text[8000];
    pf_test_text_in(at.window, &area, text, sizeof text);
    return text;
}

// A notice goes by itself, on a busy machine before anybody has asked for it. It counts until the next key is taken.
struct {
    const PWS* pws = nullptr;
    std::string text;
} last_notice;

void remember_notice(const Front& at)
{
    const bool is_over = !at.pws || at.pws->G_12control & GC12_PRESSED;
    if (is_over || at.pws != last_notice.pws) last_notice = {at.pws, ""};
    if (is_over) return;
    if (const std::string shown = box_text(at); !shown.empty()) last_notice.text = shown;
}

bool wait_until_settled(u32 ms)
{
    const u32 start = timeGetTime();
    while (!settled()) {
        if (timeGetTime() - start > ms) return false;
        Sleep(1);
    }
    remember_notice(front());
    return true;
}

// Where a text ends in dots for want of room: what stands in front of them.
std::string cut_text(const Front& at)
{
    constexpr char dots = 31;
    RECT whole{};
    GetClientRect(at.window, &whole);
    std::string text(60000, 0);
    text.resize(pf_test_text_in(at.window, &whole, text.data(), u32(text.size())));
    std::string found;
    for (size_t end = 0; (end = text.find(dots, end)) != text.npos; ++end)
        found += (found.empty() ? "" : "; ") + text.substr(end - std::min<size_t>(end, 30), std::min<size_t>(end, 30));
    std::replace(found.begin(), found.end(), '\n', ' ');
    return found;
}

// "451,254" on the window: red, green and blue in hexadecimal. Pictures have no text to be asked for.
std::string colour_at(const PWS* pws, const std::string& spot)
{
    int x = 0, y = 0;
    if (std::sscanf(spot.c_str(), "%d,%d", &x, &y) != 2) return {};
    const u32 colour = GetPixel(pws->screenDC, x, y);
    char text[8];
    std::snprintf(text, sizeof text, "%02x%02x%02x", colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
    return text;
}

}  // namespace

i32 probe(TEXT text, BUF answer, u32 size)
{
    std::string_view line = static_cast<const char*>(text);
    const std::string_view word = line.substr(0, line.find(' '));
    line.remove_prefix(std::min(line.size(), word.size() + 1));
    const std::string rest(line);
    if (word == "written") {  // what was filed behind a clerk who went on
        for (u32 ms = u32(std::atoi(rest.c_str())); krt_files_apart() && ms; --ms) Sleep(1);
        return !krt_files_apart();
    }
    if (word == "settled") return wait_until_settled(u32(std::atoi(rest.c_str())));
    const Front at = front();
    if (word == "screen")
        return answer_with(answer, size,
                           at.pws                            ? reinterpret_cast<const char*>(at.pws->ScreenName)
                           : gbl->G_control & GBL_MENU_BUILT ? "MENU"
                                                             : "");
    if (word == "open") {  // without a screen in front there is no Task line
        if (!at.pws) menu_open(rest);
        return !at.pws;
    }
    if (!at.pws) return 0;
    if (word == "message") return answer_with(answer, size, box_text(at));
    if (word == "told") {
        remember_notice(at);
        const std::string now = box_text(at);
        return answer_with(answer, size, now.empty() ? last_notice.text : now);
    }
    if (word == "question")  // what is typed before it waits is no answer
        return answer_with(answer, size,
                           at.pws->G_8control & GC8_QUESTION_WAITS && waits_for_key(at.pws) ? box_text(at) : "");
    if (word == "cursor") return answer_with(answer, size, cursor());
    if (word == "cut") return answer_with(answer, size, cut_text(at));
    if (word == "colour") return answer_with(answer, size, colour_at(at.pws, rest));
    const Place place = place_of(at.pws, rest);
    if (!place.prompt) return 0;
    const RECT box = box_of(at.pws, place);
    if (word == "place")
        return answer_with(answer, size,
                           std::to_string((box.left + box.right) / 2) + " " +
                               std::to_string((box.top + box.bottom) / 2) + " " + std::to_string(place.prompt) + " " +
                               std::to_string(place.line));
    if (word == "value") {
        char shown[4000];
        pf_test_text_in(at.window, &box, shown, sizeof shown);
        return answer_with(answer, size, shown);
    }
    return 0;
}

}  // namespace host
