// What the side bar looks like, and what the pointer and the keys do in it.
#include "menu.h"

using namespace mainmenu;

namespace
{

// All measures are at 100 percent. A heading takes 12 of empty space and then 24 for its text, so
// heading_depth comes to 36.
constexpr i32 row = 27, head_depth = 76, above_heading = 12, heading_depth = above_heading + row - 3;
constexpr i32 width = 232, left = 18, width_of_edge = 1, width_of_scroll_bar = 12;
// A COLORREF holds blue in its high byte and red in its low one: back is red F6, green F8, blue
// FA.
constexpr struct {
    COLORREF back, edge, ink, quiet, brand, lit, chosen, mark;
} colours = {0xFAF8F6, 0xDDD8D2, 0x33291F, 0x8A7D70, 0x6B4A1E, 0xEFE9E3, 0xF3E3D1, 0xC8702F};

struct Line : Called {  // its code stands at the right
    enum { heading, entry, window, task, sign_out } kind;
    u32 what;  // prompt or window
    i32 y;     // in its list
};

// The menu, and below it the open screens. Where there is no room for both, each turns on its own.
struct List {
    std::vector<Line> lines;
    // Sum of what the lines take, and so also the y of the next line to be added.
    i32 depth = 0;
    i32 top = 0, bottom = 0;  // on the bar
    i32 scrolled = 0;

    // The space above a heading is added before its y is taken, so that y is where its own text
    // area begins. In an empty list a heading gets y 12 and leaves depth at 36; an entry after it
    // gets y 36 and leaves 63.
    void add(decltype(Line::kind) kind, std::string text, std::string code, u32 what)
    {
        if (kind == Line::heading) depth += above_heading;
        lines.push_back({{std::move(text), std::move(code)}, kind, what, depth});
        depth += kind == Line::heading ? row - 3 : row;
    }
    i32 place_of(const Line& line) const { return top + line.y - scrolled; }
    i32 room() const { return bottom - top; }
    // Keeps scrolled between 0 and what does not fit: with depth 500 and room 300 it ends at 200.
    // The inner max keeps the upper bound from falling below 0 when everything fits. turn(0) only
    // brings an old position back into range.
    void turn(i32 by) { scrolled = std::clamp(scrolled + by, 0, std::max(0, depth - room())); }
    // Depth must not be 0 here; paint_list and takes_scroll_bar return first when the list fits
    // its room. With room 300, depth 600 and scrolled 100 the thumb begins 50 below top and is 150
    // deep.
    i32 thumb() const { return top + scrolled * room() / depth; }
    i32 thumb_depth() const { return room() * room() / depth; }
    // The first turn moves down just far enough to show the line's lower edge, the second moves up
    // if its upper edge is still hidden. With bottom 376, a line at 476 needs 476 + 27 - 376 =
    // 127. The second call has to read place_of anew, since the first may have changed scrolled.
    void bring_into_view(const Line& line)
    {
        turn(std::max(0, place_of(line) + row - bottom));
        turn(std::min(0, place_of(line) - top));
    }
};

// All of this belongs to the message-loop thread.
List entries, screens, foot;
bool in_task = false;   // keys go to the Task line at the foot
std::string typed;      // there, or the beginning of an entry
u32 typed_at = 0;       // ms
bool explains = false;  // F1 was the last key
std::vector<HWND> open_windows;
HWND front_window = 0;
i32 pointed = -1;           // where the pointer is on the bar
// Points into the lines of one of the lists, so it does not outlive their rebuilding; arrange
// looks it up again from pointed.
const Line* lit = nullptr;  // under it
List* held = nullptr;       // its scroll bar's thumb follows the pointer
i32 held_at = 0;            // how far below the top of the thumb
u16 at_key = 0;             // prompt that the keys have reached
HFONT plain = 0, small = 0, small_bold = 0, large = 0;
i32 percent = 100;  // how large it is shown; all places here are those at 100

i32 shown(i32 place) { return place * percent / 100; }
// Rounds up because shown rounds down, so a place comes back unchanged: at 150 percent 13 is shown
// at 19, and 19 gives 13 again, where rounding down would give 12.
i32 from_shown(i32 place) { return (place * 100 + percent - 1) / percent; }

RECT bar_area()
{
    RECT area{};
    GetClientRect(gbl->main_menu_handle, &area);
    return {0, 0, width, from_shown(area.bottom)};
}

// The negative height asks for the size of the characters without the leading. It depends on
// percent, so a font is of use only until the scale changes.
HFONT font(i32 size, i32 weight)
{
    LOGFONTA wanted{};
    wanted.lfHeight = -shown(size);
    wanted.lfWeight = weight;
    std::strcpy(wanted.lfFaceName, "ARIAL");
    return CreateFontIndirectA(&wanted);
}

void fill_area(HDC dc, const RECT& area, COLORREF colour)
{
    const HBRUSH brush = CreateSolidBrush(colour);
    // Each edge is scaled by itself, not the width or depth, so areas that share an edge still
    // meet without a gap at any scale.
    const RECT place{shown(area.left), shown(area.top), shown(area.right), shown(area.bottom)};
    FillRect(dc, &place, brush);
    DeleteObject(brush);
}

// Room is at 100 percent, like x and y. Text that is too wide loses characters from its end until
// it fits together with three dots, or one character is left. If measuring fails the text counts
// as fitting and is written whole.
void write(HDC dc, i32 x, i32 y, std::string text, HFONT with, COLORREF colour, i32 room)
{
    SelectObject(dc, with);
    SetTextColor(dc, colour);
    SIZE size{};
    const auto fits = [&](const std::string& part) {
        return !GetTextExtentPoint32A(dc, part.data(), i32(part.size()), &size) || size.cx <= shown(room);
    };
    if (!fits(text)) {
        while (text.size() > 1 && !fits(text + "...")) text.pop_back();
        text += "...";
    }
    TextOutA(dc, shown(x), shown(y), text.data(), i32(text.size()));
}

i32 width_of(HDC dc, const std::string& text, HFONT with)
{
    SIZE size{};
    SelectObject(dc, with);
    return !text.empty() && GetTextExtentPoint32A(dc, text.data(), i32(text.size()), &size) ? from_shown(size.cx) : 0;
}

// The gaps count too: the head belongs to entries, and the "Open" heading to screens. The wheel
// therefore works there, while line_at and takes_scroll_bar check top and bottom themselves.
List& list_at(i32 y) { return y < entries.bottom ? entries : y < foot.top ? screens : foot; }

const Line* line_at(i32 y)
{
    const List& list = list_at(y);
    // Lines scrolled out of sight still have places beyond the list's edges, and must not be hit
    // there. A y of -1, for no pointer, also ends here.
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
    // Rebuilds all three lists but leaves their scrolled alone, so the reader's position survives.
    // Clearing the lines makes lit worthless until it is set again at the end.
    entries.lines.clear();
    screens.lines.clear();
    foot.lines.clear();
    entries.depth = screens.depth = foot.depth = 0;
    const auto shared = contents();
    for (const Entry& each : shared->entries)
        if (each.shown)
            entries.add(each.heading ? Line::heading : Line::entry, each.text, each.shows_code ? each.code : "",
                        each.prompt);
    // Without entries there are neither open screens nor a foot, and an empty foot is what makes
    // menu_takes_keys refuse keys.
    if (!shared->entries.empty())
        for (const HWND window : open_windows) {
            char title[80];
            GetWindowTextA(window, title, sizeof title);
            screens.add(Line::window, title, "", window);
        }
    if (!shared->entries.empty()) {
        const std::string& unknown = shared->unknown_task;
        if (explains)
            foot.add(Line::task, "Type a name: Enter opens it", "", 0);
        else
            foot.add(Line::task, unknown.empty() ? "Task line" : "There is no " + unknown, "Shift+F1", 0);
        foot.add(Line::sign_out, "Sign out", shared->user, 0);
    }
    const RECT area = bar_area();
    const i32 wanted = screens.lines.empty() ? 0 : heading_depth + screens.depth + 4;
    constexpr i32 below_foot = 6, above_foot = 5;
    foot.bottom = area.bottom - below_foot;
    foot.top = foot.bottom - foot.depth;
    const i32 end = foot.top - above_foot;
    // With end at 895 and two windows, wanted is 36 + 54 + 4 = 94 and the menu may reach 801. With
    // twenty, wanted is 580, so the half-way mark (76 + 895) / 2 = 485 wins and the screens have
    // to scroll.
    const i32 most = std::max(end - wanted, (head_depth + end) / 2);
    entries.top = head_depth;
    entries.bottom = std::min(entries.top + entries.depth, most);
    screens.top = entries.bottom + heading_depth;
    screens.bottom = end;
    // The lists may have become shorter or their room larger, so the old positions are clamped
    // again before line_at uses them.
    entries.turn(0);
    screens.turn(0);
    lit = line_at(pointed);
    held = nullptr;
}

void paint_list(HDC dc, const List& list, i32 right)
{
    for (const Line& line : list.lines) {
        const i32 y = list.place_of(line);
        constexpr i32 above_text = 6, below_text = 6;  // half a word is none, and no heading without an entry
        // A heading at y has its first entry at y + 24, whose text ends at y + 45; that is what
        // this sum gives.
        const i32 needs = y + row - below_text + (line.kind == Line::heading ? row - 3 : 0);
        if (y + above_text < list.top || needs > list.bottom) continue;
        if (line.kind == Line::heading) {
            write(dc, left, y + 7, line.text, small_bold, colours.quiet, right - left - 8);
            continue;
        }
        const bool here = line.kind == Line::window  ? line.what == front_window
                          : line.kind == Line::entry ? line.what == at_key
                                                     : false;
        if (here || &line == lit) fill_area(dc, {8, y, right - 8, y + row}, here ? colours.chosen : colours.lit);
        if (here && line.kind == Line::window) fill_area(dc, {8, y + 5, 11, y + row - 5}, colours.mark);
        const bool is_typed = line.kind == Line::task && in_task;
        const i32 end = right - 16;
        const i32 beside_text = end - left - width_of(dc, line.text, plain) - 8;
        const bool has_room = width_of(dc, line.code, small) <= beside_text;
        // An entry's code is left out altogether when it does not fit beside the text. On the Task
        // line the code stays and the text is cut instead.
        const std::string code = is_typed || (line.kind == Line::entry && !has_room) ? "" : line.code;
        i32 code_width = width_of(dc, code, small);
        if (line.kind == Line::sign_out) code_width = std::min(code_width, beside_text);  // a long name ends in dots
        write(dc, left, y + 6, is_typed ? "Task: " + typed + "_" : line.text, plain, colours.ink,
              end - left - code_width - (code_width ? 8 : 0));
        if (code_width) write(dc, end - code_width, y + 8, code, small, colours.quiet, code_width);
    }
    if (list.depth <= list.room()) return;
    const i32 y = list.thumb();  // how much there is, and which part is seen
    fill_area(dc, {right - 7, y, right - 2, y + list.thumb_depth()}, colours.edge);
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
    // Made on first use, and again after menu_width has dropped them for a new scale.
    if (!plain) {
        plain = font(13, 400);
        small = font(11, 400);
        small_bold = font(11, 700);
        large = font(21, 700);
    }
    const RECT area = bar_area();
    const HDC dc = pf_window_dc(window);
    if (!dc) return;
    // Has to come before the lists are drawn, since it may scroll screens, and front_window
    // decides which line is marked.
    follow_front_screen();
    SetBkMode(dc, TRANSPARENT);
    const i32 right = area.right - width_of_edge;
    fill_area(dc, area, colours.back);
    paint_list(dc, entries, right);
    if (!screens.lines.empty()) {
        fill_area(dc, {0, entries.bottom, right, area.bottom}, colours.back);
        paint_list(dc, screens, right);
        // Covers the part of a scrolled line that reaches above the list, before the heading is
        // written there.
        fill_area(dc, {0, entries.bottom, right, screens.top}, colours.back);
        write(dc, left, entries.bottom + above_heading + 7, "Open", small_bold, colours.quiet, right - left - 8);
        if (entries.depth > entries.bottom - entries.top)
            fill_area(dc, {8, entries.bottom, right - 8, entries.bottom + 1}, colours.edge);
    }
    if (!foot.lines.empty()) {
        fill_area(dc, {0, screens.bottom, right, area.bottom}, colours.back);
        fill_area(dc, {8, screens.bottom, right - 8, screens.bottom + 1}, colours.edge);
        paint_list(dc, foot, right);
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

// Over the screen in front, or here while there is none.
void open_task_line()
{
    // front_window is otherwise renewed only by painting, and it decides here who gets the key.
    follow_front_screen();
    typed.clear();
    if (!screens.lines.empty() && front_window) {
        PostMessageA(front_window, PFM_KEY, KEY_TASK_LINE, 0);
        return;
    }
    in_task = true;
    paint(gbl->main_menu_handle);
}

// Beside the thumb lies a page, as on the bars of lists: nothing is passed unseen.
bool takes_scroll_bar(i32 x, i32 y)
{
    List& list = list_at(y);
    // The strip is the rightmost 12 of the bar, from x 220 on.
    const bool on_it = x >= width - width_of_scroll_bar && y >= list.top && y < list.bottom;
    if (!on_it || list.depth <= list.room()) return false;
    const i32 below_top = y - list.thumb(), thumb = list.thumb_depth();
    if (below_top >= 0 && below_top < thumb) {
        held = &list;
        held_at = below_top;
    } else {
        // Two rows stay in view from one page to the next: a room of 300 turns by 246. A very
        // small room still turns by one row.
        const i32 page = std::max(row, list.room() - 2 * row);
        list.turn(below_top < 0 ? -page : page);
    }
    return true;
}

// Unsteady hands take their time for a double click, which opens one screen.
bool is_pressed_again(const Line& line)
{
    constexpr u32 slow_ms = 900;
    static std::pair<int, u32> last;
    static u32 last_when;
    const bool same = std::exchange(last, {int(line.kind), line.what}) == last;
    const u32 now = timeGetTime();
    // The exchange stands left of the && so that the time is kept for every press, also on another
    // line. Unsigned subtraction stays right when the clock wraps. Each press restarts the 900 ms,
    // so a quick third one is held back too.
    return now - std::exchange(last_when, now) < slow_ms && same;
}

void pressed(const Line& line)
{
    switch (line.kind) {
        case Line::window:
            ShowWindow(line.what, 1);
            break;
        case Line::task:
            open_task_line();
            break;
        case Line::sign_out:
            sign_out_from_menu();
            break;
        default:
            choose(u16(line.what));
    }
}

void task_key(u16 code)
{
    constexpr size_t longest = 199;
    constexpr u16 backspace = 8, enter = 13, escape = 27;
    if (code == backspace && !typed.empty()) typed.pop_back();
    if (code >= ' ' && code < 256 && typed.size() < longest) typed += char(code);
    // An asterisk ends the line as Enter does, but has already been added to typed above and goes
    // along to run_task. Escape drops everything.
    in_task = code != enter && code != escape && code != '*';
    if (!in_task && code != escape && !typed.empty()) run_task(typed);
    if (!in_task) typed.clear();
    paint(gbl->main_menu_handle);
}

// What is typed without a pause belongs together, and means the same wherever one is. One letter again and again leads
// from entry to entry; a word that no entry has changes nothing.
size_t entry_typed(const std::vector<const Called*>& choices, char letter, size_t now)
{
    constexpr u32 pause = 1500;
    const u32 time = timeGetTime();
    if (time - std::exchange(typed_at, time) > pause) typed.clear();
    typed += letter;
    // A single letter is not looked up as a word; found is then count, which stands for nothing
    // found.
    const size_t count = choices.size(), found = typed.size() > 1 ? entry_called(choices, typed, 0) : count;
    if (found < count) return found;
    // Different letters that match no entry leave the choice at now. Only repeats of one letter go
    // on, starting after the present entry and wrapping to the first.
    if (typed.find_first_not_of(letter) != typed.npos) return now;
    return entry_called(choices, std::string(1, letter), now == count ? 0 : (now + 1) % count);
}

}  // namespace

i32 menu_width()
{
    RECT frame{};
    GetClientRect(gbl->frame_handle, &frame);
    constexpr i32 usual_width = 1600, usual_depth = 960;  // of a display, on which it has its designed size
    // The tighter direction decides: 1920 by 1080 gives 120 and 112, so 112 percent and a bar of
    // 259 pixels. A frame below the usual size stays at 100.
    const i32 fitting =
        std::clamp(std::min(frame.right * 100 / usual_width, frame.bottom * 100 / usual_depth), 100, 400);
    if (std::exchange(percent, fitting) != fitting)
        for (HFONT* old : {&plain, &small, &small_bold, &large})
            if (*old) DeleteObject(std::exchange(*old, 0));
    return shown(width);
}

i64 menu_window(HWND window, u32 message, u64 what, i64 value)
{
    // Both halves are taken as signed 16-bit numbers, so places left of or above the bar stay
    // negative.
    const i32 x = from_shown(i16(u64(value))), y = from_shown(i16(u64(value) >> 16));
    if (message == WM_COMMAND || message == PFM_SIZE) repaint();
    if (message != PFM_MOUSE) return 0;
    if (what == MOUSE_WHEEL_UP || what == MOUSE_WHEEL_DOWN)
        list_at(y).turn(what == MOUSE_WHEEL_UP ? -row * 2 : row * 2);
    if (what == MOUSE_RELEASE || what == MOUSE_MOVE) held = nullptr;
    if (((what == MOUSE_PRESS || what == MOUSE_DOUBLE) && takes_scroll_bar(x, y)) || held) {
        // Solves the formula in thumb() for scrolled, then turns by the difference. With room 300
        // and depth 600, a thumb dragged to 50 below top means scrolled 100.
        if (held) held->turn((y - held_at - held->top) * held->depth / held->room() - held->scrolled);
        // Returns before any line is looked up, so a press on the scroll bar opens nothing.
        return paint(window), 0;
    }
    pointed = y;
    const Line* const over = line_at(y);
    const bool other = std::exchange(lit, over) != over;
    if (other || what >= MOUSE_WHEEL_UP) paint(window);
    if (what == MOUSE_PRESS && over && !is_pressed_again(*over)) pressed(*over);
    return 0;
}

void menu_pointer_left()
{
    // Keeps a later arrange from lighting the line where the pointer was last.
    pointed = -1;
    if (std::exchange(lit, nullptr)) paint(gbl->main_menu_handle);
}

void menu_open_windows(const std::vector<HWND>& windows)
{
    open_windows = windows;
    explains = false;
    repaint();
}

bool menu_takes_keys() { return !foot.lines.empty(); }

// The arrows, Home, End and the page keys move, Enter opens, letters go to the entry that is called so.
void menu_key_pressed(u16 code)
{
    const bool asks = code == KEY_F1 && !in_task;
    if (std::exchange(explains, asks) != asks) repaint();
    if (in_task) return task_key(code);
    if (code == KEY_TASK_LINE && !foot.lines.empty()) return open_task_line();
    // Gathered only after the possible repaint above, which rebuilds the lines these pointers lead
    // to.
    std::vector<const Line*> choices;
    for (const Line& line : entries.lines)
        if (line.kind == Line::entry) choices.push_back(&line);
    if (choices.empty()) return;
    const auto found =
        std::find_if(choices.begin(), choices.end(), [](const Line* line) { return line->what == at_key; });
    // now equal to count means that at_key names no entry in the list; the steps below treat it as
    // a case of its own.
    const size_t count = choices.size(), now = found == choices.end() ? count : size_t(found - choices.begin());
    if (code == 13) typed.clear();
    if (code == 13 && now < count) return choose(at_key);
    size_t next = now;
    // Down and Up wrap round the ends. With nothing chosen yet, Down takes the first entry and Up
    // the last.
    if (code == KEY_DOWN) next = now == count ? 0 : (now + 1) % count;
    if (code == KEY_UP) next = now == count || !now ? count - 1 : now - 1;
    constexpr size_t page = 10;
    const size_t from = now == count ? 0 : now;
    if (code == KEY_HOME) next = 0;
    if (code == KEY_END) next = count - 1;
    // Page keys stop at the ends. The min keeps the unsigned difference from wrapping: from entry
    // 4 a page up gives 0.
    if (code == KEY_PGUP) next = from - std::min(from, page);
    if (code == KEY_PGDN) next = std::min(from + page, count - 1);
    // A space counts only inside a word already begun; otherwise it would start a search of its
    // own.
    const bool goes_on = code == ' ' && !typed.empty();  // "aged receivables"
    if ((code > ' ' && code < 256) || goes_on) next = entry_typed({choices.begin(), choices.end()}, char(code), now);
    if (next == count) return;
    // The prompt is kept, not the line, so the choice survives a rebuilt list.
    at_key = u16(choices[next]->what);
    entries.bring_into_view(*choices[next]);
    paint(gbl->main_menu_handle);
}
