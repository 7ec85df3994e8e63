// The boxes that ask for a file or an answer, painted by ourselves.
#include "dialog.h"
#include "headless.h"
#include "settings.h"
#include "thread.h"
#include "workspace.h"

namespace pf
{
namespace
{

// Draws and runs modal boxes whose controls are a plain vector, painted and hit-tested here.
// Dialog::run has open() executed on the display thread, then waits for the answer. Meanwhile
// procedure() hands keys, mouse and closing to the dialog, which changes its controls, tells the
// derived class through changed() and repaints the whole box. end() stores the answer and releases
// the waiting thread; since changed() may lead there, done_ is tested before painting again.
// MessageBoxA builds on this with Question, sized from text that was broken into lines beforehand.
constexpr struct {
    COLORREF back, ink, quiet, line, focus, lit, main, main_ink;
} colours = {0xFFFFFF, 0x33291F, 0x7A6E62, 0xD4CCC4, 0xDE6F2F, 0xF8EEE3, 0xC8602A, 0xFFFFFF};

void fill(HDC dc, const RECT& area, COLORREF colour)
{
    const HBRUSH brush = CreateSolidBrush(colour);
    FillRect(dc, &area, brush);
    DeleteObject(brush);
}

void frame(HDC dc, const RECT& r, COLORREF line, COLORREF inside)
{
    // The whole area gets the line colour and the inside is painted over it one pixel smaller,
    // which leaves a border of one pixel.
    fill(dc, r, line);
    fill(dc, {r.left + 1, r.top + 1, r.right - 1, r.bottom - 1}, inside);
}

// Measures in the font now selected into the dc, so paint() and broken() select frame_font before
// anything is measured.
i32 text_width(HDC dc, std::string_view text)
{
    SIZE size{};
    GetTextExtentPoint32A(dc, text.data(), i32(text.size()), &size);
    return size.cx;
}

void write(HDC dc, i32 x, i32 y, std::string_view text, COLORREF colour)
{
    SetTextColor(dc, colour);
    TextOutA(dc, x, y, text.data(), i32(text.size()));
}

// The end of a long text is what tells files apart, its start what tells sentences apart.
std::string fitted(HDC dc, std::string text, i32 width, bool keep_end)
{
    if (text_width(dc, text) <= width) return text;
    // The dots count in the width being tested. If not even they fit, the text runs empty, the
    // loop stops and the dots alone come back.
    while (!text.empty() && text_width(dc, text + "...") > width)
        keep_end ? text.erase(0, 1) : text.erase(text.size() - 1);
    return keep_end ? "..." + text : text + "...";
}

}  // namespace

void Dialog::open(HWND owner)
{
    const WindowRef asks = std::static_pointer_cast<Window>(look(owner, Kind::window));
    RECT around{0, 0, desk.width, desk.depth};
    if (asks) {
        Tree held(tree);
        around = on_frame(*asks);
    }
    // Centred on the asking window, or on the desk without one: a box 420 wide over 100 to 900
    // starts at (1000 - 420) / 2 = 290. The inner max keeps the upper limit from falling below 0,
    // which std::clamp does not allow; a box larger than the desk starts at 0.
    const i32 x = std::clamp((around.left + around.right - width_) / 2, 0, std::max(0, desk.width - width_));
    const i32 y = std::clamp((around.top + around.bottom - depth_ - caption_depth) / 2, 0,
                             std::max(0, desk.depth - depth_ - caption_depth));
    // width_ and depth_ measure the inside only, so borders and caption are added here. Control
    // areas and painting use inside coordinates.
    const pf_window wanted{0,
                           {x, y, x + width_ + 2 * border, y + depth_ + caption_depth + border},
                           WS_CAPTION | WS_CLOSE_BOX,
                           title_.c_str(),
                           procedure};
    // The first control that isn't a label gets the keys. key() indexes controls with focus, so a
    // box needs at least one such control.
    for (; focus < controls.size() && controls[focus].piece == Piece::label;) ++focus;
    window_ = pf_window_create(&wanted);
    // procedure() finds its Dialog through this value and answers 0 to whatever arrives before it
    // is set.
    SetWindowLongA(window_, GWL_USERDATA, reinterpret_cast<i64>(this));
    // owner_ is kept only if the asking window was found; otherwise it stays 0 and end() activates
    // nothing.
    if (asks) {
        Tree held(tree);
        asks->dialog = window_;
        owner_ = owner;
    }
    paint();
}

i32 Dialog::run(HWND owner)
{
    const bool displays = GetCurrentThreadId() == display_thread;
    // Must exist before open() is handed over, because end() looks at ended_ on the display thread
    // to see whether somebody waits.
    if (!displays) ended_ = CreateEventA(nullptr, 1, 0, nullptr);
    on_display([&] { open(owner); }, true);
    while (displays && !done_) pf_pump(1000);
    if (!displays) {
        WaitForSingleObject(ended_, INFINITE);
        CloseHandle(ended_);
    }
    return answer_;
}

void Dialog::end(i32 answer)
{
    // The first answer counts; a later call changes nothing.
    if (done_) return;
    answer_ = answer;
    // Cut before the window is destroyed, so that a message still coming in finds no Dialog.
    SetWindowLongA(window_, GWL_USERDATA, 0);
    if (const WindowRef asks = std::static_pointer_cast<Window>(look(owner_, Kind::window))) {
        Tree held(tree);
        asks->dialog = 0;
    }
    pf_window_destroy(window_);
    if (owner_) activate(owner_);
    done_ = true;
    // Signalled here directly, run() could return on its thread and the Dialog be destroyed while
    // key() or mouse() still has to read done_. The lambda copies the handle and not "this", for
    // the same reason.
    if (ended_) later([ended = ended_] { SetEvent(ended); });  // the dialog is gone then, but still at work now
}

i64 Dialog::procedure(HWND window, u32 message, u64 what, i64 value)
{
    auto* dialog = reinterpret_cast<Dialog*>(GetWindowLongA(window, GWL_USERDATA));
    if (!dialog) return 0;
    if (message == PFM_KEY) dialog->key(u32(what), u32(value));
    if (message == PFM_MOUSE) dialog->mouse(u32(what), low_of(value), high_of(value));
    if (message == PFM_CLOSE) dialog->end(0);
    return 0;
}

// Adding count keeps the remainder from going negative: from control 0 of 3, a step of -1 gives (0
// - 1 + 3) % 3 = 2. Labels are passed over, and the loop makes one round at most. An edited line
// reached this way is selected, so typing replaces it.
void Dialog::step_focus(i32 by)
{
    const i32 count = i32(controls.size());
    for (i32 n = 0; n < count; ++n) {
        focus = size_t((i32(focus) + by + count) % count);
        if (controls[focus].piece != Piece::label) break;
    }
    if (controls[focus].piece == Piece::edit) controls[focus].selected = true;
}

// Takes any row number and clamps it, so callers may pass -1 or the row count. A list scrolls just
// far enough to show the row: with 10 rows visible, top 0 and row 12 chosen, top becomes 12 - 10 +
// 1 = 3.
void Dialog::choose(Control& control, i32 row)
{
    if (control.rows.empty()) return;
    const i32 last = i32(control.rows.size()) - 1, seen = (control.area.bottom - control.area.top - 2) / dialog_row;
    control.chosen = std::clamp(row, 0, last);
    if (control.piece == Piece::list)
        control.top = std::clamp(control.top, std::max(0, control.chosen - seen + 1), control.chosen);
}

void Dialog::key(u32 code, u32 bits)
{
    if (code == 27) return end(0);
    Control& at = controls[focus];
    // step_focus() may move focus below, but changed() has to name the control that took the key.
    const size_t here = focus;
    // A page is one row less than fits, so one row stays in sight: an area 242 deep gives 242 / 24
    // - 1 = 9. A choice 28 deep would give 0, hence the minimum of 1.
    const i32 seen = std::max(1, (at.area.bottom - at.area.top) / dialog_row - 1);
    if (code == 9) {
        step_focus(bits & 2 ? -1 : 1);
        return paint();
    }
    if (at.piece == Piece::button) {
        if (code == 13 || code == ' ') return press(here, false, 0);
        if (code == KEY_LEFT || code == KEY_UP) step_focus(-1);
        if (code == KEY_RIGHT || code == KEY_DOWN) step_focus(1);
        // Clearing 0x20 turns 'y' (0x79) into 'Y' (0x59), so button texts must start with a
        // capital to be found. Codes from 256 up are keys such as arrows and can't match.
        for (const Control& each : controls)  // a question is answered by its letter
            if (each.piece == Piece::button && each.answer && code < 256 && (code & ~0x20u) == uchar(each.text[0]))
                return end(each.answer);
        return paint();
    }
    if (code == 13) {
        // Enter tells the derived class that the value is taken, and that may already end the box.
        // Only a choice goes on to give the first button's answer; for lines and lists the derived
        // class decides.
        changed(here, true);
        if (!done_ && at.piece == Piece::choice) end(first_button);
        return;
    }
    if (at.piece == Piece::edit) {
        if (code == 8 || code == KEY_DEL) {
            if (at.selected)
                at.text.clear();
            else if (!at.text.empty())
                at.text.pop_back();
        } else if (code >= ' ' && code < 256 && at.text.size() < 255) {
            if (at.selected) at.text.clear();
            at.text += char(code);
        } else if (code == KEY_UP || code == KEY_DOWN)
            step_focus(code == KEY_UP ? -1 : 1);
        // "at" is still the line that was left, so a selection that step_focus() made on the next
        // line stays.
        at.selected = false;
        changed(here, false);
    } else {
        // The row may leave the range here, for instance with End, which asks for one past the
        // last; choose() brings it back.
        i32 row = at.chosen;
        if (code == KEY_UP || code == KEY_LEFT) --row;
        if (code == KEY_DOWN || code == KEY_RIGHT) ++row;
        if (code == KEY_PGUP) row -= seen;
        if (code == KEY_PGDN) row += seen;
        if (code == KEY_HOME) row = 0;
        if (code == KEY_END) row = i32(at.rows.size());
        if (code > ' ' && code < 256)
            for (size_t n = 1; n <= at.rows.size(); ++n) {
                // The search starts behind the chosen row and wraps, so repeating a letter walks
                // through its rows. With three rows and row 2 chosen, it looks at 0, 1 and then 2.
                const size_t next = (size_t(std::max(at.chosen, 0)) + n) % at.rows.size();
                if (!at.rows[next].empty() && same_name(at.rows[next].substr(0, 1), std::string(1, char(code)))) {
                    row = i32(next);
                    break;
                }
            }
        choose(at, row);
        changed(here, false);
    }
    if (!done_) paint();
}

void Dialog::press(size_t n, bool twice, i32 y)
{
    Control& at = controls[n];
    // Buttons other than the first end the box at once, without changed() or accepts(), so a
    // derived class can't hold up a cancel. The first one passes both below and may be refused.
    if (at.piece == Piece::button && at.answer && at.answer != first_button) return end(at.answer);
    if (at.piece == Piece::list) {
        // The 1 is the border. With top 3 and the list starting at 40, a click at 90 gives 3 + (90
        // - 40 - 1) / 24 = 5. A click below the last row is ignored, and changed() isn't called.
        const i32 row = at.top + (y - at.area.top - 1) / dialog_row;
        if (row >= i32(at.rows.size())) return;
        choose(at, row);
    }
    // A click goes round to the first row after the last, while the arrow keys stop at either end
    // because choose() clamps.
    if (at.piece == Piece::choice && !at.rows.empty()) at.chosen = (at.chosen + 1) % i32(at.rows.size());
    if (at.piece == Piece::edit) at.selected = false;
    changed(n, twice || at.piece == Piece::button);
    if (!done_ && at.piece == Piece::button && at.answer && accepts()) end(at.answer);
}

void Dialog::mouse(u32 code, i32 x, i32 y)
{
    for (size_t n = 0; n < controls.size(); ++n) {
        Control& at = controls[n];
        // Right and bottom edges are outside, so of two controls that touch only one gets the
        // click.
        if (at.piece == Piece::label || x < at.area.left || y < at.area.top || x >= at.area.right ||
            y >= at.area.bottom)
            continue;
        if (at.piece == Piece::list && (code == MOUSE_WHEEL_UP || code == MOUSE_WHEEL_DOWN)) {
            const i32 seen = (at.area.bottom - at.area.top - 2) / dialog_row;
            // The wheel moves the view by three rows and leaves the chosen row alone. With 20 rows
            // and 10 visible, top stays within 0 and 10.
            at.top = std::clamp(at.top + (code == MOUSE_WHEEL_UP ? -3 : 3), 0, std::max(0, i32(at.rows.size()) - seen));
            return paint();
        }
        if (code == MOUSE_PRESS || code == MOUSE_DOUBLE) {
            focus = n;
            press(n, code == MOUSE_DOUBLE, y);
            if (!done_) paint();
            return;
        }
    }
}

void Dialog::paint_control(HDC dc, size_t n)
{
    const Control& c = controls[n];
    const RECT& r = c.area;
    const bool here = n == focus;
    const i32 middle = (r.top + r.bottom) / 2 - 8;
    switch (c.piece) {
        case Piece::label:
            // "<=" lets the last line through, which has no line break behind it; start then
            // becomes size + 1 and ends the loop. Question reckons with the same 20 pixels a line.
            for (size_t start = 0, y = size_t(r.top); start <= c.text.size(); y += 20) {
                const size_t stop = std::min(c.text.find('\n', start), c.text.size());
                write(dc, r.left, i32(y), std::string_view(c.text).substr(start, stop - start), colours.ink);
                start = stop + 1;
            }
            break;
        case Piece::edit: {
            frame(dc, r, here ? colours.focus : colours.line, colours.back);
            // The end of the text is kept because the caret stands there. The 18 are 9 pixels of
            // margin on either side.
            const std::string text = fitted(dc, c.text, r.right - r.left - 18, true);
            const i32 end = r.left + 9 + text_width(dc, text);
            if (here && c.selected && !text.empty()) fill(dc, {r.left + 8, r.top + 5, end + 1, r.bottom - 5}, 0xF0D8B8);
            write(dc, r.left + 9, middle, text, colours.ink);
            if (here) fill(dc, {end + 1, r.top + 6, end + 2, r.bottom - 6}, colours.ink);
            break;
        }
        case Piece::list:
            frame(dc, r, here ? colours.focus : colours.line, colours.back);
            // Only whole rows are drawn. An area 242 deep shows 10, the same number that choose()
            // and mouse() work out for scrolling.
            for (i32 row = c.top, y = r.top + 1; row < i32(c.rows.size()) && y + dialog_row < r.bottom;
                 ++row, y += dialog_row) {
                if (row == c.chosen) fill(dc, {r.left + 1, y, r.right - 1, y + dialog_row}, colours.lit);
                const std::string& text = c.rows[size_t(row)];
                i32 x = r.left + 10;
                if (c.folder_signs) {
                    // A row that ends in a backslash gets the filled folder sign, any other the
                    // outline of a sheet.
                    if (!text.empty() && text.back() == '\\') {
                        fill(dc, {x, y + 7, x + 6, y + 9}, 0x5CB4E8);
                        fill(dc, {x, y + 9, x + 14, y + 18}, 0x5CB4E8);
                    } else
                        frame(dc, {x + 2, y + 5, x + 12, y + 19}, 0xB0A69C, colours.back);
                    x += 22;
                }
                write(dc, x, y + 4, fitted(dc, text, r.right - x - 8, false), colours.ink);
            }
            break;
        case Piece::choice: {
            write(dc, r.left, middle, c.text, colours.ink);
            const RECT box{r.left + 130, r.top, r.right, r.bottom};
            frame(dc, box, here ? colours.focus : colours.line, colours.back);
            if (c.chosen >= 0 && c.chosen < i32(c.rows.size()))
                write(dc, box.left + 9, middle, fitted(dc, c.rows[size_t(c.chosen)], box.right - box.left - 32, false),
                      colours.ink);
            pf_line_alpha(dc, 1, box.right - 18, middle + 6, box.right - 14, middle + 10, 255, colours.quiet);
            pf_line_alpha(dc, 1, box.right - 14, middle + 10, box.right - 10, middle + 6, 255, colours.quiet);
            break;
        }
        case Piece::button: {
            // The answer is tested first, or a button with answer 0 would count as the main one
            // where first_button is still 0.
            const bool main = c.answer && c.answer == first_button;
            frame(dc, r, main ? colours.main : here ? colours.focus : colours.line, main ? colours.main : colours.back);
            if (here)
                frame(dc, {r.left + 2, r.top + 2, r.right - 2, r.bottom - 2}, main ? 0xE8B898 : colours.lit,
                      main ? colours.main : colours.lit);
            write(dc, (r.left + r.right - text_width(dc, c.text)) / 2, middle, c.text,
                  main ? colours.main_ink : colours.ink);
        }
    }
}

void Dialog::paint()
{
    const HDC dc = pf_window_dc(window_);
    if (!dc) return;
    const HANDLE font = SelectObject(dc, frame_font(false));
    SetBkMode(dc, TRANSPARENT);
    fill(dc, {0, 0, width_, depth_}, colours.back);
    for (size_t n = 0; n < controls.size(); ++n) paint_control(dc, n);
    SelectObject(dc, font);
    DeleteDC(dc);
}

namespace
{

// Lines of at most that width, broken at blanks.
std::string broken(std::string_view text, i32 width, i32& widest, i32& count)
{
    // There is no window yet, so a surface of one pixel serves to measure the text.
    const auto store = std::make_shared<Surface>(1, 1);
    const HDC dc = dc_on(store);
    SelectObject(dc, frame_font(false));
    std::string lines, line;
    widest = count = 0;
    const auto finish = [&] {
        widest = std::max(widest, text_width(dc, line));
        lines += (count++ ? "\n" : "") + line;
        line.clear();
    };
    // Going up to text.size() inclusive gives even an empty text one line, so count is at least 1.
    for (size_t n = 0; n <= text.size();) {
        size_t end = text.find_first_of(" \r\n", n);
        if (end == text.npos) end = text.size();
        const std::string word(text.substr(n, end - n));
        // A word wider than the limit isn't split but gets a line of its own. So widest can exceed
        // width, and the caller must size the box by widest.
        if (!line.empty() && text_width(dc, line + " " + word) > width) finish();
        line += (line.empty() ? "" : " ") + word;
        if (end == text.size() || text[end] != ' ') finish();
        // "\r\n" is one line break, not two: the '\n' is skipped along with the '\r'.
        if (end + 1 < text.size() && text[end] == '\r' && text[end + 1] == '\n') ++end;
        n = end + 1;
    }
    DeleteDC(dc);
    return lines;
}

class Question : public Dialog
{
public:
    Question(const std::string& title, const std::string& text, i32 width, i32 lines, u32 flags)
        : Dialog(title, width, lines * 20 + 92)
    {
        // 24 pixels above the text and 20 below it make 44. Buttons of 30 and a margin of 18 bring
        // the depth to lines * 20 + 92, so one line gives buttons at 64 and a box 112 deep.
        const i32 y = lines * 20 + 44;
        controls.push_back({Piece::label, {24, 24, width - 24, y}, text, {}});
        const bool asks = flags & MB_YESNO;
        const auto add = [&](const char* name, i32 answer, i32 x) {
            controls.push_back({Piece::button, {x, y, x + 92, y + 30}, name, {}, -1, 0, answer});
        };
        const bool no_first = flags & MB_DEFAULT_NO;
        first_button = !asks ? ID_OK : no_first ? ID_NO : ID_YES;
        if (!asks) {
            add("OK", ID_OK, width - 116);
            return;
        }
        add("Yes", ID_YES, width - 216);
        add("No", ID_NO, width - 116);
        // Only the order in the vector changes; each button keeps its area, so Yes still stands on
        // the left.
        if (no_first) std::swap(controls[1], controls[2]);  // the first button has the focus
    }
};

}  // namespace
}  // namespace pf

using namespace pf;

i32 MessageBoxA(HWND owner, TEXT text, TEXT caption, u32 flags)
{
    const bool asks = flags & MB_YESNO;
    std::string answer;
    // With a prepared answer, or without a display, no box opens. An empty answer to a question
    // gives its default button; otherwise a first letter of y or Y means yes and anything else no.
    if (prepared_answer(answer) || headless()) {
        if (!asks) return ID_OK;
        if (answer.empty()) return flags & MB_DEFAULT_NO ? ID_NO : ID_YES;
        return (answer[0] | 0x20) == 'y' ? ID_YES : ID_NO;
    }
    i32 width = 0, lines = 0;
    const std::string whole = broken(static_cast<const char*>(text), 420, width, lines);
    // 48 is the margin of 24 on both sides. The minimum of 260 leaves room for both buttons, which
    // start 216 from the right edge.
    Question question(caption ? static_cast<const char*>(caption) : "", whole, std::max(width + 48, 260), lines, flags);
    const i32 given = question.run(owner);
    // 0 means the box was closed or left with Escape, which counts as No to a question and as OK
    // to a notice.
    return given ? given : asks ? ID_NO : ID_OK;
}
