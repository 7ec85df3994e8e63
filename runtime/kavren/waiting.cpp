// After an update the first start may take a while: a window says what is being done, and how far it is.
#include "../record/databases.h"
#include "kavren.h"

namespace host
{
namespace
{

constexpr u32 patience = 300;  // a small company is ready before anybody could read a word
constexpr COLORREF back = 0xEFEBE6, ink = 0x33291F, track = 0xD4CCC4, done_colour = 0xC8602A;

void fill(HDC dc, const RECT& area, COLORREF colour)
{
    const HBRUSH brush = CreateSolidBrush(colour);
    FillRect(dc, &area, brush);
    DeleteObject(brush);
}

void write_centred(HDC dc, i32 middle, i32 y, const std::string& text)
{
    SIZE size{};
    GetTextExtentPoint32A(dc, text.data(), i32(text.size()), &size);
    TextOutA(dc, middle - size.cx / 2, y, text.data(), i32(text.size()));
}

void paint(HWND window, i32 percent)
{
    RECT area{};
    GetClientRect(window, &area);
    const HDC dc = pf_window_dc(window);
    const LOGFONTA wanted{-20, 0, 0, 0, 400, 0, 0, 0, "ARIAL"};
    const HFONT font = CreateFontIndirectA(&wanted), old = SelectObject(dc, font);
    fill(dc, area, back);
    SetTextColor(dc, ink);
    SetBkMode(dc, TRANSPARENT);
    const i32 middle = area.right / 2, y = area.bottom / 2 - 60, half = std::min(200, area.right / 3);
    write_centred(dc, middle, y, "The program is new: your company file is being prepared for it.");
    write_centred(dc, middle, y + 30, "This happens once. Please leave the computer on.");
    const i32 end = middle - half + 2 * half * percent / 100;
    fill(dc, {middle - half, y + 74, middle + half, y + 82}, track);
    fill(dc, {middle - half, y + 74, end, y + 82}, done_colour);
    write_centred(dc, middle, y + 94, std::to_string(percent) + " %");
    SelectObject(dc, old);
    DeleteObject(font);
    DeleteDC(dc);
}

struct Opening {
    const std::function<void()>& open;
    std::atomic<bool> done = false;
};

u32 run(void* given)
{
    auto& opening = *static_cast<Opening*>(given);
    opening.open();
    close_database();  // this thread's connections; others have their own
    opening.done = true;
    return 0;
}

}  // namespace

void show_waiting(const std::function<void()>& open)
{
    Opening opening{open};
    const HANDLE thread = CreateThread(nullptr, 0, run, &opening, 0, nullptr);
    if (!thread) return open();
    CloseHandle(thread);
    HWND window = 0;
    i32 shown = -1;
    for (const u32 begun = timeGetTime(); !opening.done;) {
        const i32 percent = books::rebuilt_percent();
        if (!window && (percent < 0 || timeGetTime() - begun < patience)) {
            Sleep(1);
            continue;
        }
        const pf_window frame{0, {}, 0, "Quenvale", nullptr};
        if (!window) window = pf_window_create(&frame);
        if (percent >= 0 && std::exchange(shown, percent) != percent) paint(window, percent);
        pf_pump(20);
    }
    if (window) pf_window_destroy(window);
}

}  // namespace host
