// What the side bar looks like, and what the pointer and the keys do in it.
#include "menu.h"

using namespace mainmenu;

namespace
{

constexpr i32 row = 27, head_depth = 76, left = 18, width_of_edge = 1;
constexpr struct {
    COLORREF back, edge, ink, quiet, brand, lit, chosen, mark;
} colours = {0xFAF8F6, 0xDDD8D2, 0x33291F, 0x8A7D70, 0x6B4A1E, 0xEFE9E3, 0xF3E3D1, 0xC8702F};

struct Line {
    enum { heading, entry, window } kind;
    std::string text;
    u32 what;  // prompt or window
    i32 y;
};

// All of this belongs to the message-loop thread.
std::vector<Line> lines;
std::vector<HWND> open_windows;
i32 scrolled = 0, full_depth = 0;
u32 lit = ~0u;   // line under the pointer
u16 at_key = 0;  // prompt that the keys have reached
HFONT plain = 0, bold = 0, small_bold = 0, large = 0;

HFONT font(i32 size, i32 weight)
{
    LOGFONTA wanted{};
    wanted.lfHeight = -size;
    wanted.lfWeight = weight;
    std::strcpy(wanted.lfFaceName, "ARIAL");
    return CreateFontIndirectA(&wanted);
}

void fill_area(HDC dc, const RECT& area, COLORREF colour)
{
    const HBRUSH brush = CreateSolidBrush(colour);
    FillRect(dc, &area, brush);
    DeleteObject(brush);
}

void write(HDC dc, i32 x, i32 y, std::string text, HFONT with, COLORREF colour, i32 room)
{
    SelectObject(dc, with);
    SetTextColor(dc, colour);
    SIZE size{};
    while (GetTextExtentPoint32A(dc, text.data(), i32(text.size()), &size) && size.cx > room && text.size() > 1)
        text.pop_back();
    TextOutA(dc, x, y, text.data(), i32(text.size()));
}

// Entries from the top, open screens below them.
void arrange()
{
    lines.clear();
    i32 y = head_depth;
    const auto shared = contents();
    const auto add = [&y](decltype(Line::kind) kind, std::string text, u32 what) {
        if (kind == Line::heading) y += 12;
        lines.push_back({kind, std::move(text), what, y});
        y += kind == Line::heading ? row - 3 : row;
    };
    for (const Entry& each : shared->entries) add(each.heading ? Line::heading : Line::entry, each.text, each.prompt);
    if (!open_windows.empty() && !shared->entries.empty()) add(Line::heading, "Open", 0);
    if (!shared->entries.empty())
        for (const HWND window : open_windows) {
            char title[80];
            GetWindowTextA(window, title, sizeof title);
            add(Line::window, title, window);
        }
    full_depth = y + 12;
}

void paint(HWND window)
{
    if (!plain) {
        plain = font(13, 400);
        bold = font(13, 700);
        small_bold = font(11, 700);
        large = font(21, 700);
    }
    RECT area{};
    GetClientRect(window, &area);
    scrolled = std::clamp(scrolled, 0, std::max(0, full_depth - area.bottom));
    const HDC dc = pf_window_dc(window);
    if (!dc) return;
    SetBkMode(dc, TRANSPARENT);
    const i32 right = area.right - width_of_edge;
    fill_area(dc, area, colours.back);
    const PWS* front = gbl->cur_displayPWS;
    const HWND front_window = front ? front->app_handle.load() : 0;
    for (size_t n = 0; n < lines.size(); ++n) {
        const Line& line = lines[n];
        const i32 y = line.y - scrolled;
        if (y + row < head_depth - 20 || y > area.bottom) continue;
        if (line.kind == Line::heading) {
            write(dc, left, y + 7, line.text, small_bold, colours.quiet, right - left - 8);
            continue;
        }
        const bool here = line.kind == Line::window ? line.what == front_window : line.what == at_key;
        if (here || n == lit) fill_area(dc, {8, y, right - 8, y + row}, here ? colours.chosen : colours.lit);
        if (here && line.kind == Line::window) fill_area(dc, {8, y + 5, 11, y + row - 5}, colours.mark);
        write(dc, left, y + 6, line.text, plain, colours.ink, right - left - 16);
    }
    fill_area(dc, {0, 0, right, head_depth - 8}, colours.back);
    const auto shared = contents();
    write(dc, left, 16, "Quenvale", large, colours.brand, right - left);
    write(dc, left, 44, shared->company, plain, colours.quiet, right - left - 8);
    fill_area(dc, {right, 0, area.right, area.bottom}, colours.edge);
    DeleteDC(dc);
}

void repaint()
{
    arrange();
    paint(gbl->main_menu_handle);
}

u32 line_at(i32 y)
{
    if (y < head_depth - 8) return ~0u;
    for (size_t n = 0; n < lines.size(); ++n) {
        const i32 top = lines[n].y - scrolled;
        if (lines[n].kind != Line::heading && y >= top && y < top + row) return u32(n);
    }
    return ~0u;
}

void pressed(u32 n)
{
    if (n >= lines.size()) return;
    const Line line = lines[n];
    if (line.kind == Line::window)
        ShowWindow(line.what, 1);
    else
        choose(u16(line.what));
}

}  // namespace

i64 menu_window(HWND window, u32 message, u64 what, i64 value)
{
    const i32 y = i16(u64(value) >> 16);
    if (message == WM_COMMAND || message == PFM_SIZE) repaint();
    if (message != PFM_MOUSE) return 0;
    if (what == MOUSE_WHEEL_UP || what == MOUSE_WHEEL_DOWN) scrolled += what == MOUSE_WHEEL_UP ? -row * 2 : row * 2;
    const u32 over = line_at(y);
    const bool other = std::exchange(lit, over) != over;
    if (other || what >= MOUSE_WHEEL_UP) paint(window);
    if (what == MOUSE_PRESS) pressed(over);
    return 0;
}

void menu_pointer_left()
{
    if (std::exchange(lit, ~0u) != ~0u) paint(gbl->main_menu_handle);
}

void menu_open_windows(const std::vector<HWND>& windows)
{
    open_windows = windows;
    repaint();
}

// Up and Down move, Enter opens, a letter goes to the next entry that begins with it.
void menu_key_pressed(u16 code)
{
    std::vector<const Line*> entries;
    for (const Line& line : lines)
        if (line.kind == Line::entry) entries.push_back(&line);
    if (entries.empty()) return;
    const auto found =
        std::find_if(entries.begin(), entries.end(), [](const Line* line) { return line->what == at_key; });
    const size_t count = entries.size(), now = found == entries.end() ? count : size_t(found - entries.begin());
    if (code == 13 && now < count) return choose(at_key);
    size_t next = now;
    if (code == KEY_DOWN) next = now == count ? 0 : (now + 1) % count;
    if (code == KEY_UP) next = now == count || !now ? count - 1 : now - 1;
    if (code > ' ' && code < 256)
        for (size_t n = 1; n <= count; ++n) {
            const size_t each = (now == count ? n - 1 : now + n) % count;
            if (std::toupper(uchar(entries[each]->text[0])) == std::toupper(code)) {
                next = each;
                break;
            }
        }
    if (next == count) return;
    at_key = u16(entries[next]->what);
    RECT area{};
    GetClientRect(gbl->main_menu_handle, &area);
    const i32 y = entries[next]->y;
    scrolled = std::clamp(scrolled, y + row - area.bottom, y - head_depth);
    paint(gbl->main_menu_handle);
}
