// What the side bar looks like, and what the pointer and the keys do in it.
#include "menu.h"

using namespace mainmenu;

namespace
{

constexpr i32 row = 27, head_depth = 76, above_heading = 12, heading_depth = above_heading + row - 3;
constexpr i32 left = 18, width_of_edge = 1;
constexpr struct {
    COLORREF back, edge, ink, quiet, brand, lit, chosen, mark;
} colours = {0xFAF8F6, 0xDDD8D2, 0x33291F, 0x8A7D70, 0x6B4A1E, 0xEFE9E3, 0xF3E3D1, 0xC8702F};

struct Line {
    enum { heading, entry, window } kind;
    std::string text;
    u32 what;  // prompt or window
    i32 y;     // in its list
};

// The menu, and below it the open screens. Where there is no room for both, each turns on its own.
struct List {
    std::vector<Line> lines;
    i32 depth = 0;
    i32 top = 0, bottom = 0;  // on the bar
    i32 scrolled = 0;

    void add(decltype(Line::kind) kind, std::string text, u32 what)
    {
        if (kind == Line::heading) depth += above_heading;
        lines.push_back({kind, std::move(text), what, depth});
        depth += kind == Line::heading ? row - 3 : row;
    }
    i32 place_of(const Line& line) const { return top + line.y - scrolled; }
    void turn(i32 by) { scrolled = std::clamp(scrolled + by, 0, std::max(0, depth - (bottom - top))); }
    void bring_into_view(const Line& line)
    {
        turn(std::max(0, place_of(line) + row - bottom));
        turn(std::min(0, place_of(line) - top));
    }
};

// All of this belongs to the message-loop thread.
List entries, screens;
std::vector<HWND> open_windows;
HWND front_window = 0;
i32 pointed = -1;           // where the pointer is on the bar
const Line* lit = nullptr;  // under it
u16 at_key = 0;             // prompt that the keys have reached
HFONT plain = 0, small_bold = 0, large = 0;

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

List& list_at(i32 y) { return y < entries.bottom ? entries : screens; }

const Line* line_at(i32 y)
{
    const List& list = list_at(y);
    if (y < list.top || y >= list.bottom) return nullptr;
    for (const Line& line : list.lines) {
        const i32 top = list.place_of(line);
        if (line.kind != Line::heading && y >= top && y < top + row) return &line;
    }
    return nullptr;
}

// The menu keeps at least half of the bar.
void arrange()
{
    entries.lines.clear();
    screens.lines.clear();
    entries.depth = screens.depth = 0;
    const auto shared = contents();
    for (const Entry& each : shared->entries)
        entries.add(each.heading ? Line::heading : Line::entry, each.text, each.prompt);
    if (!shared->entries.empty())
        for (const HWND window : open_windows) {
            char title[80];
            GetWindowTextA(window, title, sizeof title);
            screens.add(Line::window, title, window);
        }
    RECT area{};
    GetClientRect(gbl->main_menu_handle, &area);
    const i32 wanted = screens.lines.empty() ? 0 : heading_depth + screens.depth + 4;
    const i32 most = std::max(area.bottom - wanted, (head_depth + area.bottom) / 2);
    entries.top = head_depth;
    entries.bottom = std::min(entries.top + entries.depth, most);
    screens.top = entries.bottom + heading_depth;
    screens.bottom = area.bottom;
    entries.turn(0);
    screens.turn(0);
    lit = line_at(pointed);
}

void paint_list(HDC dc, const List& list, i32 right)
{
    for (const Line& line : list.lines) {
        const i32 y = list.place_of(line);
        if (y + row <= list.top || y >= list.bottom) continue;
        if (line.kind == Line::heading) {
            write(dc, left, y + 7, line.text, small_bold, colours.quiet, right - left - 8);
            continue;
        }
        const bool here = line.kind == Line::window ? line.what == front_window : line.what == at_key;
        if (here || &line == lit) fill_area(dc, {8, y, right - 8, y + row}, here ? colours.chosen : colours.lit);
        if (here && line.kind == Line::window) fill_area(dc, {8, y + 5, 11, y + row - 5}, colours.mark);
        write(dc, left, y + 6, line.text, plain, colours.ink, right - left - 16);
    }
    const i32 room = list.bottom - list.top;
    if (list.depth <= room) return;
    const i32 y = list.top + list.scrolled * room / list.depth;  // how much there is, and which part is seen
    fill_area(dc, {right - 5, y, right - 2, y + room * room / list.depth}, colours.edge);
}

void follow_front_screen()
{
    const PWS* front = gbl->cur_displayPWS;
    if (std::exchange(front_window, front ? front->app_handle.load() : 0) == front_window) return;
    for (const Line& line : screens.lines)
        if (line.what == front_window) screens.bring_into_view(line);
}

// From the bottom up: what a list shows by halves lies under the part above it.
void paint(HWND window)
{
    if (!plain) {
        plain = font(13, 400);
        small_bold = font(11, 700);
        large = font(21, 700);
    }
    RECT area{};
    GetClientRect(window, &area);
    const HDC dc = pf_window_dc(window);
    if (!dc) return;
    follow_front_screen();
    SetBkMode(dc, TRANSPARENT);
    const i32 right = area.right - width_of_edge;
    fill_area(dc, area, colours.back);
    paint_list(dc, entries, right);
    if (!screens.lines.empty()) {
        fill_area(dc, {0, entries.bottom, right, area.bottom}, colours.back);
        paint_list(dc, screens, right);
        fill_area(dc, {0, entries.bottom, right, screens.top}, colours.back);
        write(dc, left, entries.bottom + above_heading + 7, "Open", small_bold, colours.quiet, right - left - 8);
        if (entries.depth > entries.bottom - entries.top)
            fill_area(dc, {8, entries.bottom, right - 8, entries.bottom + 1}, colours.edge);
    }
    fill_area(dc, {0, 0, right, head_depth}, colours.back);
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

void pressed(const Line& line)
{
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
    if (what == MOUSE_WHEEL_UP || what == MOUSE_WHEEL_DOWN)
        list_at(y).turn(what == MOUSE_WHEEL_UP ? -row * 2 : row * 2);
    pointed = y;
    const Line* const over = line_at(y);
    const bool other = std::exchange(lit, over) != over;
    if (other || what >= MOUSE_WHEEL_UP) paint(window);
    if (what == MOUSE_PRESS && over) pressed(*over);
    return 0;
}

void menu_pointer_left()
{
    pointed = -1;
    if (std::exchange(lit, nullptr)) paint(gbl->main_menu_handle);
}

void menu_open_windows(const std::vector<HWND>& windows)
{
    open_windows = windows;
    repaint();
}

// Up and Down move, Enter opens, a letter goes to the next entry that begins with it.
void menu_key_pressed(u16 code)
{
    std::vector<const Line*> choices;
    for (const Line& line : entries.lines)
        if (line.kind == Line::entry) choices.push_back(&line);
    if (choices.empty()) return;
    const auto found =
        std::find_if(choices.begin(), choices.end(), [](const Line* line) { return line->what == at_key; });
    const size_t count = choices.size(), now = found == choices.end() ? count : size_t(found - choices.begin());
    if (code == 13 && now < count) return choose(at_key);
    size_t next = now;
    if (code == KEY_DOWN) next = now == count ? 0 : (now + 1) % count;
    if (code == KEY_UP) next = now == count || !now ? count - 1 : now - 1;
    if (code > ' ' && code < 256)
        for (size_t n = 1; n <= count; ++n) {
            const size_t each = (now == count ? n - 1 : now + n) % count;
            if (std::toupper(uchar(choices[each]->text[0])) == std::toupper(code)) {
                next = each;
                break;
            }
        }
    if (next == count) return;
    at_key = u16(choices[next]->what);
    entries.bring_into_view(*choices[next]);
    paint(gbl->main_menu_handle);
}
