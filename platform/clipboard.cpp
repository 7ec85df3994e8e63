// Text on its way between this system and other programs.
#include "window.h"
#include "codepage.h"
#include "settings.h"
#include "thread.h"

namespace pf
{
namespace
{

// Zero while nobody has the clipboard open, otherwise the id of the thread that does. The calls
// that read, write or close compare it with their own thread and return 0 when it differs.
std::atomic<u32> opened_by = 0;  // thread
// Kept beside the text so that IsClipboardFormatAvailable can answer without opening or reading
// the clipboard.
std::atomic<bool> has_text = false;
HGLOBAL given = 0;  // what GetClipboardData handed out; good until the clipboard is closed
SpinLock kept_lock;
std::string kept;  // headless: the whole clipboard

// The variable is zeroed before the block goes, so a second call cannot take out the same handle
// again.
void close_given() { take_out(std::exchange(given, 0), Kind::block); }

std::string read_all()
{
    if (headless()) {
        std::lock_guard held(kept_lock);
        return kept;
    }
    std::string text;
    // The lambda writes into a local of this frame, so the call must not return before it has run.
    on_display([&text] { text = desktop_clipboard(); }, true);
    return text;
}

void write_all(const std::string& text)
{
    has_text = !text.empty();
    if (headless()) {
        std::lock_guard held(kept_lock);
        kept = text;
    } else
        on_display([text] { desktop_clipboard(text); }, true);
}

}  // namespace

void clipboard_changed(bool text) { has_text = text; }

}  // namespace pf

using namespace pf;

i32 OpenClipboard(HWND)
{
    const u32 own = GetCurrentThreadId();
    for (u32 round = 0; round < 1000; ++round) {
        u32 nobody = 0;
        if (opened_by.compare_exchange_strong(nobody, own)) {
            pf_hold([](void*) { CloseClipboard(); }, &opened_by);  // also after a fault
            return 1;
        }
        // A failed exchange leaves the holder's id in "nobody". Opening twice on one thread
        // succeeds, but nothing is counted: the first CloseClipboard ends both.
        if (nobody == own) return 1;
        Sleep(1);
    }
    return fail(ERROR_IN_USE);
}

i32 CloseClipboard()
{
    if (opened_by != GetCurrentThreadId()) return 0;
    pf_drop(&opened_by);
    // Must come before opened_by is cleared: from then on another thread may open the clipboard
    // and set "given" itself.
    close_given();
    opened_by = 0;
    return 1;
}

i32 EmptyClipboard()
{
    if (opened_by != GetCurrentThreadId()) return 0;
    write_all("");
    return 1;
}

HANDLE SetClipboardData(u32 format, HGLOBAL block)
{
    if (format != CF_TEXT || opened_by != GetCurrentThreadId()) return 0;
    const char* text = static_cast<const char*>(GlobalLock(block));
    if (!text) return 0;
    std::string plain;  // line ends go out as single line feeds
    // "a\r\nb\rc" becomes "a\nb\nc": a CR before an LF is skipped, a lone one turns into an LF.
    for (const char* c = text; *c; ++c)
        if (*c != 13)
            plain += *c;
        else if (c[1] != 10)
            plain += '\n';
    GlobalUnlock(block);
    write_all(to_utf8(plain));
    // Success uses up the caller's block. The early returns above leave it with the caller.
    take_out(block, Kind::block);
    return 1;
}

HANDLE GetClipboardData(u32 format)
{
    if (format != CF_TEXT || opened_by != GetCurrentThreadId()) return 0;
    std::string lines;
    const std::string utf8 = read_all();
    if (utf8.empty()) return 0;
    for (size_t n = 0; n < utf8.size(); ++n) {
        if (utf8[n] == '\r' && n + 1 < utf8.size() && utf8[n + 1] == '\n') continue;
        if (utf8[n] == '\r' || utf8[n] == '\n')
            lines += "\r\n";
        else
            lines += utf8[n];
    }
    const std::string text = from_utf8(lines);
    // Only the newest block stays valid; one from an earlier call ends here.
    close_given();
    given = GlobalAlloc(0x42, text.size() + 1);
    if (void* room = GlobalLock(given)) {
        std::memcpy(room, text.c_str(), text.size() + 1);
        GlobalUnlock(given);
    }
    return given;
}

i32 IsClipboardFormatAvailable(u32 format) { return format == CF_TEXT && has_text; }

i32 pf_test_clipboard(TEXT text)
{
    write_all(to_utf8(static_cast<const char*>(text)));
    return 1;
}
